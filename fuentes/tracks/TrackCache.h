#pragma once
#include <atomic>
#include <climits>
#include <mutex>

#include "tracks/BoxTree.h"
#include "tracks/TVolGPS.h"
#include "tracks/analysis/ClimbCounter.h"
#include "tracks/analysis/EnergyPass.h"
#include "tracks/analysis/PointsReplaced.h"
#include "tracks/analysis/StepPass.h"

class ThermalScan;
class WindPass;

// What a track keeps to answer quickly, and what the sources of this room share. Others don't need it.
struct TrackCache {
    // `version` changes with the track, `epoch` too unless points were only appended or a text was edited.
    std::atomic<unsigned long long> version = 0, epoch = 0;
    std::atomic<bool> in_job = false;  // a worker recalculates: nothing is painted or recalculated meanwhile
    unsigned long long cancelled = 0;  // the version whose slow job the user cancelled

    std::mutex lock;  // for bringing the boxes up to date
    BoxTree boxes;
    bool boxes_due = true;
    unsigned boxes_layout = 0;

    // The passes as they stood before the last points, which later ones can still change.
    std::optional<StepSums> settled_steps;
    StepSums steps;              // over all points; valid with the former
    std::vector<StepSums> runs;  // ... over neighbouring points, but for some at the end
    unsigned steps_layout = 0;
    std::optional<EnergyPass> settled_energy;
    double timeless_way = 0;  // metres, of the second pass, as the totals are
    std::optional<ClimbCounter> ascent, descent;
    std::shared_ptr<ThermalScan> thermals;  // these two may be null
    std::shared_ptr<WindPass> wind;

    struct Polar {
        DString name;
        std::shared_ptr<TPolar> own;      // null: it has none that can be read
        unsigned long long asked_in = 0;  // the epoch in which the default was last looked for
    } polar;

    struct FieldRange {
        TEnumCampo field{-1};  // none
        unsigned long long epoch = 0, version = 0;
        int settled = 0;  // points
        std::optional<std::pair<double, double>> of_settled, of_all;
    };
    std::vector<FieldRange> ranges;

    TEnumCampo leg_means_field{-1};  // none
    unsigned long long leg_means_epoch = 0;
    std::vector<std::pair<int, double>> leg_means;  // each leg's last point and mean

    std::atomic<long long> painted_vertices = 0;  // counts on

    int points_in_file = 0;     // so many at the start of the list are in the track's file
    bool edited_since = false;  // ... and more has changed than new points behind them

    void Changed(bool only_appended);
};

constexpr double kSameMoment = 0.001;    // seconds
constexpr int kLeapReach = 10;           // points each way, by which a speed is judged
constexpr double kLongestRepeat = 10;    // seconds for which a recorder may repeat a place
constexpr double kYear1990 = 631152000;  // earlier times are no dates
constexpr double kWrongDate = 60;        // seconds: so far off the others
constexpr double kGravity = 9.8;
constexpr double kRadiansPerDegree = M_PI / 180;

// Whether the sums hold for the points as they are now.
const StepSums* CurrentSums(const TVolGPS& track);
bool TimesRise(const TVolGPS& track);  // known to; else they must be walked
bool DistancesRise(const TVolGPS& track);

// The first, or last, point of a range with one of TrackBox's flags; -1: none.
int FindPoint(const TVolGPS& track, int flags, int first, int last, bool backwards = false);

// For who only asks a figure: recalculates a track with points, unless the user has just cancelled that.
bool CatchUp(TVolGPS& track);
void NotifyLater(TVolGPS& track);     // its points have changed; it is recalculated by the caller
void UpdateAppended(TVolGPS& track);  // ... only by new ones at the end: marks it and catches up
// Watches write the readings of the pulse so, in a burst after each fix: such a point is a sensor row.
bool RepeatsPlaceEarlier(const TPuntVol& point, const TPuntVol& fix);
std::vector<bool> FindSensorRows(const PointBlock& points);  // empty: there are none
// What says 0 m until the height is known gets none. Only at the start of a track it is seen to be unknown.
void ForgetUnknownAltitudes(PointBlock& points);
// Of files that mark every point as a start. It also finds out whether any fix and altitude is valid.
void MendStructure(PointBlock& points);
void ExtendThermals(TVolGPS& track);  // over appended points
// The flags of start and end, and nowhere else.
void PlaceEndMarks(TVolGPS& track, int first_changed, int last_changed = INT_MAX);
void ListWaypoints(TVolGPS& track, int first_changed);  // those of its points, in the base list
bool IsEndMark(const TPuntVol& point);                  // its waypoint is only the mark of the start or end
void MoveWaypointToPoint(TPuntVol& point);
// ... from `from`, where the point was. What stands beside the way stays there.
void TakeWaypointAlong(TPuntVol& point, const TPuntoCoord& from);
// False: the recorder marked it invalid, but not those of all points.
bool IsAltitudeValid(const TPuntVol& point);
// It says 0 m, as its recorder didn't know that height yet.
bool IsAltitudeUnknown(const TPuntVol& point, AltitudeSource source);
// For a point without an altitude: that of the line between those before and after it in its stretch, or with
// `over_breaks` in the track.
std::optional<float> AltitudeFromOthers(const TPuntVol& point, bool over_breaks = false);
// As the open elevation models tell it, or its file; also when nobody has given it to the point.
std::optional<float> GroundBelow(const TPuntVol& point);
// Another number when a field's values may have changed though no point was appended.
unsigned long long EpochOf(const TVolGPS& track, TEnumCampo field);
DString PointComment(const TPuntVol& point);  // the name of its waypoint, else the comment of its files
// As Importa_Puntos, without telling the track. `at`: before that point; -1: at the end.
void ImportPoints(TVolGPS& track, const TVolGPS& other, int first, int last, int at, bool reversed,
                  bool headers);
void TakePoints(TVolGPS& track, TVolGPS& other, int at);  // all of the other's, which is left empty
constexpr const char* kSpeedPerCadenceKey = "TrkPnt:velcad";
void RegisterTrackFields();  // does nothing on other threads than the main one

float ClimbRate(const PointBlock& points, int i, int reach, AltitudeSource source);
// Widens the range of climb rates by that at a point, unless its altitude leaps there.
void AddClimbRate(const PointBlock& points, int i, AltitudeSource source, float& lowest, float& highest);
// From the point before. Its slope alone is that of the point, so that a steep step of a drawn tour isn't
// lost between gentle legs.
bool IsLongLeg(const PointBlock& points, int i, double reach);
float SlopeBetween(const PointBlock& points, int back, int ahead, AltitudeSource source);
vector2D MetresBetween(const TPuntoCoord& a, const TPuntoCoord& b);  // east and north, for near places
double CourseBetween(const TPuntoCoord& a, const TPuntoCoord& b);    // ... in [-π, π]; 0 at the same place
TPuntoCoord Between(const TPuntoCoord& a, const TPuntoCoord& b, double fraction);  // the short way round
