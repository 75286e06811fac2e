#pragma once
#include <initializer_list>

#include "base/TTemps.h"
#include "elements/fields/FieldCatalogue.h"

// What the fields of tracks, points and sections share.

class TContenedor;
class TValCampo;
class TVolGPS;

enum TrackIcon : int {
    kIconTrack = 3,
    kIconGlide = 17,
    kIconPoint = 19,
    kIconSection = 20,
    kIconLiveTrack = 26,
    kIconClimb = 68
};
enum TrackActivity : int {  // values of CAMPO_CategoryActivity
    kActivityNotSet = -1,
    kActivityCycling = 1,
    kActivityMountainBike,
    kActivityRoadBike,
    kActivityWalking,
    kActivityRunning,
    kActivityHiking,
    kActivityMountaineering,
    kActivityClimbing,
    kActivityDownhillSkiing,
    kActivityCrossCountrySkiing,
    kActivitySnowshoeing,
    kActivityCycleTouring,
    kActivityHorseRiding,
    kActivityMotorcycle,
    kActivityQuad,
    kActivityOffRoad,
    kActivityBoat,
    kActivityCanoeing,
    kActivityParagliding,
    kActivityHangGliding,
    kActivityFlying,
    kActivityCar,
    kActivityOther,
    kActivityTrailRunning,
    kActivityElectricBike
};
bool IsFlight(const TVolGPS& track);       // by its activity, or as it names an aircraft
bool StaysOnGround(const TVolGPS& track);  // in the pilots' edition only if its activity says so

constexpr double kRowsWithSummary = 2.6;  // the height of an entry of the data tree

// Bits of EFlagsContextMenuElemGPS that only tracks know.
constexpr unsigned kMenuToNavigate = 0x008, kMenuOnlyProperties = 0x040, kMenuOfPreview = 0x200;

DString WithoutMenuKey(const char* text);
DString YesNoText(bool yes);
DString DurationText(double seconds);  // hh:mm:ss
DString DateText(const TTemps& t);
DString MomentText(const TTemps& t, bool time_only = true);
DString TimeZoneText(const TVolGPS& track);
bool ReadTimeZone(const CDString& text, TDifTemps& offset);  // what that writes, or its last word
// A time that the user typed as the track's own are shown: in its zone, else the computer's on that day.
TTempsUTC TypedMoment(const TVolGPS& track, const TTemps& typed);
bool IsGrowing(const TVolGPS& track);   // not once its recording has been stopped
bool IsLeftOpen(const TVolGPS& track);  // ... but its GPS is off

void DescribeLineStyle(TVolGPS& track, TValCampo& value);  // the name and picture of its number
void DescribeAttachments(TContenedor* files, TValCampo& value);

bool IsOneOf(TEnumCampo field, std::initializer_list<TEnumCampo> fields);
void AddFields(TCampos& list, std::initializer_list<TEnumCampo> fields, bool wanted = true);
TCampos FieldList(const char* setting);  // "34,35,6"
