/*
 * Small rules about track points that the formats share, so that they agree on what counts as
 * present. Some tell whether a time, climb rate or position is real or a mark for none; others
 * convert positions on their way out and in, and keep text that only the original format
 * understands. WaypointAttachments and TakePlaceBeside belong together: the one writes the place
 * of a waypoint beside the track into its line, the other reads it back.
 */
#include "formats/TrackPoints.h"

#include <climits>

#include "elements/attachments/TContenedor.h"
#include "elements/fields/TDatosExtraCampos.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/gpx/KeptGpx.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackCache.h"

namespace {

constexpr TEnumCampo kKeptText = TEnumCampo(-2);  // no field: nothing lists it
constexpr int kPlaceDecimals = 8;

}  // namespace

// A climb rate of -100 or less is the mark for none.
bool HasClimbRate(const TPuntVol& point) { return point.Vario > -100; }

bool HasTime(const TPuntVol& point) {
    // 31,536,000 seconds: a time within the first year of the count is taken for none.
    constexpr double kYear1971 = 365 * 86400.0;  // as TTemps::Es_Valido
    return point.Temps.segs >= kYear1971;
}

float StoredAltitude(const TPuntVol& point, AltitudeSource source) {
    const float altitude = point.Altura(source);
    return IsAltitude(altitude) && IsAltitudeValid(point) ? altitude : kMissingAltitude;
}

float FilledAltitude(const TPuntVol& point, AltitudeSource source) {
    const float altitude = StoredAltitude(point, source);
    if (IsAltitude(altitude)) return altitude;
    // Two tries, the second only if the first finds nothing; kMissingAltitude is left when both
    // fail.
    const std::optional<float> within = AltitudeFromOthers(point);
    return within ? *within : AltitudeFromOthers(point, true).value_or(kMissingAltitude);
}

ExportedPositions::ExportedPositions() {
    // A point without a position gets default coordinates, which look like any others. A scratch
    // point shows what they are, so that Has can tell them from a real place.
    TPuntVol point;
    point.Set_Coord_PorDefecto();
    standIn_ = point.Coord;
}

bool ExportedPositions::Has(const TPuntoCoord& position) const {
    return position.Rellenado() && position != standIn_;
}

bool ExportedPositions::Get(const TPuntoCoord& position, double& longitude, double& latitude) const {
    // Both are set before the tests, and the shift works on them in place, so they mean something
    // only if the result is true.
    longitude = position.Lon(), latitude = position.Lat();
    return Has(position) && (shift_.Null() || shift_(longitude, latitude));
}

bool ImportPosition(const DatumShift& shift, double longitude, double latitude, TPuntoCoord& position) {
    // Longitude and latitude are copies, which the shift may change. If it fails, `position` is as
    // it was.
    if (!shift.Null() && !shift(longitude, latitude)) return false;
    position.SetDegrees(longitude, latitude);
    return true;
}

std::string_view KeptText(const TPuntVol& point) {
    const TDatosExtraCampos* extra = point.ExtraCampos();
    const int at = extra ? extra->Busca(kKeptText) : -1;
    return at < 0 ? std::string_view() : extra->datos[at].texto.View();
}

void SetKeptText(TPuntVol& point, std::string_view text) {
    // Comes before CreateExtraFields, so that an empty text doesn't give extra fields to a point
    // that has none.
    if (text == KeptText(point)) return;
    auto& values = point.CreateExtraFields().datos;
    const int at = point.ExtraCampos()->Busca(kKeptText);
    values[at >= 0 ? at : values.Anyade({kKeptText, 0, {}})].texto.Set(text.data(), int(text.size()));
}

const TBaliza* StoredWaypoint(const TPuntVol& point) { return IsEndMark(point) ? nullptr : point.Baliza(); }

bool IsBeside(const TBaliza& waypoint, const TPuntVol& point) { return !(waypoint.Coord == point.Coord); }

DString SectionAttachments(const TPuntVol& point, AttachmentWriter write, const TStringNomFitx& file) {
    DString lines;
    const TDatosTramoTrack* section = point.DatosTramo();
    if (section && section->Contenedor) ((*section->Contenedor).*write)(lines, true, file, nullptr);
    return lines;
}

DString WaypointAttachments(const TPuntVol& point, AttachmentWriter write, const TStringNomFitx& file) {
    DString lines;
    const TBaliza* waypoint = StoredWaypoint(point);
    if (!waypoint) return lines;
    TFitxCont logo(nullptr, nullptr);
    point.Baliza_to_OldContenedor_Logo(logo);
    // A waypoint without attachments may still have a logo, so the writer then runs on an empty
    // container.
    const TContenedor none(nullptr);
    ((waypoint->Contenedor ? *waypoint->Contenedor : none).*write)(lines, false, file, &logo);
    double longitude = 0, latitude = 0;
    // The place is added only if it differs from the point's and can be expressed as an exported
    // position.
    if (!IsBeside(*waypoint, point) || !ExportedPositions().Get(waypoint->Coord, longitude, latitude))
        return lines;
    RecordText place;
    (place << ',').Fixed(latitude, kPlaceDecimals) << ',';
    place.Fixed(longitude, kPlaceDecimals) << ',';
    place.Fixed(waypoint->Coord.alt, 1);
    // The place goes at the end of the first line, before its '\r', or at the very end if there is
    // none. Latitude 42.5, longitude 1.25 and altitude 900 add ",42.50000000,1.25000000,900.0".
    const int end = int(std::min(lines.View().find('\r'), lines.View().size()));
    return lines.SubString(0, end) << ToText(place.View()) << lines.SubString(end);
}

void TakePlaceBeside(TPuntVol& point, std::string_view line) {
    std::string_view words[8];
    // Five fields come before latitude, longitude and altitude. A shorter line names no place, and
    // the waypoint stays where it is. The point must already have its waypoint, which is used
    // below without a test.
    if (SplitFields(line, ',', words) < std::size(words)) return;
    TPuntoCoord place;
    // The line has latitude first, while ImportPosition takes longitude first, hence 6 before 5.
    if (!ImportPosition(DatumShift(kWgs84, kInternalDatum), ParseReal(words[6]), ParseReal(words[5]), place))
        return;
    if (!place.Rellenado()) return;
    place.alt = float(ParseReal(words[7]));
    point.Baliza()->Coord = place;
    KeepListing(point, *point.Baliza(), INT_MAX);  // the points of a GPX file have no room for it
}

// Where a break is followed by a copy of the same point, in place and time, that begins a section,
// the break moves to the copy. Of A, B and its copy, with a gap before B, B is then joined to A
// and the gap lies before the copy.
void MoveBreaksToSections(TVolGPS& track) {
    const std::span<TPuntVol> points = track.puntos.Block();
    for (size_t i = 1; i + 1 < points.size(); i++) {
        TPuntVol &point = points[i], &copy = points[i + 1];
        if (point.Estado.joined || !copy.Estado.joined || !copy.DatosTramo()) continue;
        if (point.Coord != copy.Coord || point.Temps.segs != copy.Temps.segs) continue;
        point.Estado.joined = true;
        copy.Estado.joined = false;
        // The copy now has the break itself; looked at next, it could pass it on to a further
        // copy.
        i++;
    }
}
