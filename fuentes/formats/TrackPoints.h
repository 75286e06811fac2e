#pragma once

#include <string_view>

#include "formats/TrackAltitudes.h"
#include "geo/datums/DatumShift.h"
#include "geo/positions/TPuntoCoord.h"

class DString;
class TBaliza;
class TContenedor;
class TFitxCont;
class TStringNomFitx;
class TVolGPS;
struct TrackHeader;

// What the track formats share about points and texts.

inline constexpr int kWgs84 = 0, kInternalDatum = -1;

bool HasTime(const TPuntVol& point);
bool HasClimbRate(const TPuntVol& point);  // an instrument's

// Positions on their way out to WGS 84.
class ExportedPositions {
public:
    ExportedPositions();

    bool Has(const TPuntoCoord& position) const;  // it is neither empty nor the stand-in of files without any
    bool Get(const TPuntoCoord& position, double& longitude, double& latitude) const;

private:
    DatumShift shift_{kInternalDatum, kWgs84};
    TPuntoCoord standIn_;
};

// Degrees of a file become the position, whose altitude stays. False: they can't be converted.
bool ImportPosition(const DatumShift& shift, double longitude, double latitude, TPuntoCoord& position);

// What a point's file holds of it beside what the program understands, as text of that format: see
// gpx/KeptGpx.h and igc/IgcPoints.h. Points without any cost nothing.
std::string_view KeptText(const TPuntVol& point);
void SetKeptText(TPuntVol& point, std::string_view text);

const TBaliza* StoredWaypoint(const TPuntVol& point);           // null too for the flag of a start or end
bool IsBeside(const TBaliza& waypoint, const TPuntVol& point);  // it has a place of its own

// The attachment lines of a point's section or waypoint, in TRK or IGC form, without a last line end; or "".
using AttachmentWriter = void (TContenedor::*)(DString&, bool, const TStringNomFitx&, const TFitxCont*) const;
DString SectionAttachments(const TPuntVol& point, AttachmentWriter write, const TStringNomFitx& file);
// The first line of a waypoint beside its point ends with ",latitude,longitude,altitude" in WGS 84, which
// other readers pass over.
DString WaypointAttachments(const TPuntVol& point, AttachmentWriter write, const TStringNomFitx& file);
void TakePlaceBeside(TPuntVol& point, std::string_view line);

// A file may hold a break at the point whose joined copy starts a section: it belongs to the copy.
void MoveBreaksToSections(TVolGPS& track);

// For tables of a track's texts: TextOf<&TrackHeader::piloto>.
using TrackText = DString& (*)(TrackHeader&);
template <auto member>
DString& TextOf(TrackHeader& header) {
    return header.*member;
}
