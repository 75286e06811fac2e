/*
 * Fills the record of a logged flight from an open track, from an index entry or with blank
 * figures, and shows it on the map and in the tree. Rellenate does the most: it copies the times,
 * has TakeFigures read the other figures and works out the contest route. Drawing, hit testing and
 * the map extent all use that route rather than the track's points. While a track is attached, the
 * line isn't drawn, and the icon and menu are those for a track.
 */
#include "document/logbook/TCabeceraVol.h"

#include "base/TMonitorProc.h"
#include "base/TRegistroUsuario.h"
#include "canvas/IDCcoord.h"
#include "commands/Commands.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "geo/plane/Segments.h"
#include "mapindex/index/IndexContents.h"
#include "tracks/TVolGPS.h"
#include "tracks/contest/TDatosOLC.h"
#include "tracks/fields/FieldTexts.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kIconLoggedFlight = 16;

// Points that cvar refuses are dropped, so the result can be shorter than the route and its
// positions don't match the route's. The line then joins the neighbours of a dropped point
// directly.
std::vector<TPointIG> OnScreen(const std::vector<TPuntVol>& route, const IDCcoord& dc) {
    std::vector<TPointIG> pixels;
    for (const TPuntVol& point : route)
        if (TPointIG pixel; dc.cvar(point.Coord, pixel)) pixels.push_back(pixel);
    return pixels;
}

DString FirstLetters(const DString& text, int count) {
    // count is in characters, but end is in the units of strlen, where one character may take
    // several. With lengths 1, 2 and 1, a count of 2 stops at 3, so no character is cut. The
    // minimum of 1 keeps the loop moving.
    int end = 0;
    while (count-- > 0 && end < text.strlen()) end += std::max(text.GetNextChar(end).strlen(), 1);
    return text.SubString(0, end);
}

}  // namespace

// The inner cast gets the plain pointer out of the reference. The dynamic one gives null both when
// nothing is attached and when the element isn't a track.
TVolGPS* TCabeceraVol::Track() const { return dynamic_cast<TVolGPS*>(static_cast<TElementoGPS*>(attached)); }

// ---- Filling and naming

void TCabeceraVol::Rellenate(TVolGPS& track, int its_id, const char* its_mobile, const TTempsLocal* date) {
    if (its_id >= 0) id = its_id;
    // An empty track has no first point to read, so the take-off and its place stay as they were.
    // A given date must come after this, as it replaces the track's.
    if (track.NumeroPuntos()) take_off = track.Hora__Salida_Local(), take_off_point = track.puntos[0].Coord;
    if (date) take_off = *date;
    if (its_mobile) mobile = its_mobile;
    duration = track.Duracion();
    TakeFigures(track);
    FindContestRoute(track);
}

void TCabeceraVol::FindContestRoute(TVolGPS& track) {
    // Cleared before the test, so a track with fewer than two points leaves no old line on the
    // map.
    route.clear();
    if (track.NumeroPuntos() < 2) return;
    TRuta best;
    TDatosOLC claim;
    TMonitorProc monitor;
    claim.Init(track, best);
    claim.Calcula_Ruta(OLC_FreeOver5, 0, monitor);
    contest_distance = claim.score.scored_distance, contest_score = claim.score.points;
    for (int i = 0; i < best.Numero(); i++) {
        TPuntVolZ& point = route.emplace_back();
        point.Set_Pos(best[i].Coord);
        // track_points holds, for each point of the best route, its position in the track: with 0,
        // 120 and 300, the second route point takes the time of puntos[120].
        point.Temps = track.puntos[claim.track_points[size_t(i)]].Temps;
    }
}

void TCabeceraVol::Rellenate_Vacio(int its_id) {
    if (its_id >= 0) id = its_id;
    take_off.Set_Ahora();
    // Five minutes, well over the one second up to which DescribeTime shows a duration as unknown.
    duration = kUnrecordedDuration;
    mobile = "";
    counter = altitude_to_end = altitude_range = total_climb = gain_over_start = 0;
    highest_altitude = lowest_altitude = 0;
    highest_climb_rate = highest_sink_rate = highest_speed = average_speed = 0;
    straight_distance = distance = contest_distance = 0;
    average_heart_rate = average_wheel_speed = average_cadence = 0;
}

void TCabeceraVol::Leer_Datos_Index(const TIndexElemRect& entry) {
    // Set before the test, so an entry without a summary still gives the flight a name.
    title = entry.file.nom_fitx_ext();
    if (!entry.summary) return;
    const TVolGPSresum& summary = *entry.summary;
    // Negative figures become 0: -1 gives 0, and 12.5 stays.
    const auto known = [](float figure) { return std::max(figure, 0.0f); };
    take_off = TTempsLocal(summary.salida);
    duration = summary.Duracion();
    total_climb = TruncInt(known(summary.ascenso));
    distance = known(summary.distancia), average_speed = known(summary.vel_media2);
}

void TCabeceraVol::Crea_Vuelo_Vacio(TVolGPS& track) { track.sin_track = true; }

void TCabeceraVol::Modifica_Nombre_Vuelo(TVolGPS& track, const TStringNomFitx& book) const {
    // The short name must be taken first, because the next line replaces the file name it comes
    // from.
    if (!track.nombre_corto.strlen()) track.nombre_corto = track.nombre.nom_fitx_sinext();
    track.nombre = DString("FBK:") << book << "|" << id;
    track.indice_libro = id;
    track.mobile_id = mobile;
}

bool TCabeceraVol::Pertenece_Vuelo(const TVolGPS& track) const {
    const double own = take_off.Segs1970(), other = track.Hora__Salida_Local().Segs1970();
    // Flights that only touch count as overlapping: 1000 to 1300 and 1300 to 1500 belong together,
    // but a start at 1301 would not.
    return own + duration >= other && other + track.Duracion() >= own;
}

DString TCabeceraVol::GetTitul() {
    constexpr int kLongestTitle = 40;
    // Falls back from the title to the first 40 characters of the description, then to the
    // duration or distance as text.
    if (title.strlen()) return title;
    if (description.strlen()) return FirstLetters(description, kLongestTitle);
    const TEnumCampo field = Registro.EsVarnoGPS_Ulsen() ? CAMPO_TrackDuration : CAMPO_TrackDistance;
    TValCampo value;
    return Retorna_Val_Campo_Global1(field, value, false, true) ? value.texto : DString("Track");
}

// ---- On the map

void TCabeceraVol::Pinta(IDCcoord& dc, bool selected) const {
    constexpr int kSelectedWidth = 3, kRimWidth = 2, kEndRadius = 4;
    const std::vector<TPointIG> pixels = OnScreen(route, dc);
    if (pixels.size() < 2 || Track()) return;
    const int width = selected ? kSelectedWidth : 1;
    dc.SetPen(TColoresIG::LtRed, width);
    dc.Polyline(pixels.data(), int(pixels.size()), nullptr, width);
    dc.SetPen(TColoresIG::LtRed, kRimWidth);
    dc.SetBrush(TColoresIG::Black);
    // Black marks the start and white the end, but of the points that reached the screen, which
    // need not be those of the whole route.
    dc.CircleSolid(pixels.front(), kEndRadius);
    dc.SetBrush(TColoresIG::White);
    dc.CircleSolid(pixels.back(), kEndRadius);
}

bool TCabeceraVol::Localiza_Vuelo(const IDCcoord& dc, int tolerance, const TPointIG& pixel) const {
    const std::vector<TPointIG> pixels = OnScreen(route, dc);
    const vector2D tested = pixel.vec2D();
    for (size_t k = 0; k < pixels.size(); k++) {
        const vector2D here = pixels[k].vec2D();
        // Near a point, the horizontal and vertical offsets are added up: with a tolerance of 5,
        // offsets of 6 and 3 make 9, under 10, and hit. Unlike drawing, this works with a single
        // point.
        if (std::abs(here.x - tested.x) + std::abs(here.y - tested.y) < 2 * tolerance) return true;
        const double beside =
            k > 0 ? Distancia_Punto_Segmento(tested, pixels[k - 1].vec2D(), here, nullptr) : -1;
        // The first point has no segment before it and gets -1, which must not pass as a close
        // hit.
        if (beside >= 0 && beside < tolerance) return true;
    }
    return false;
}

bool TCabeceraVol::Incre_Extremos(TRectCoord& r) {
    for (const TPuntVolZ& point : route) r.Incrementa(point.Coord);
    return true;
}

// ---- As an element

TDibIG* TCabeceraVol::GetIcon(int& index, TStringNomFitx& file) {
    index = Track() ? kIconTrack : kIconLoggedFlight, file = "";
    return nullptr;
}

int TCabeceraVol::Dragable(int kind, int) {
    constexpr int kAsFile = 2;
    return kind == kAsFile ? kAsFile : 0;
}

int TCabeceraVol::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) {
    if (TVolGPS* track = Track()) return track->SetMenuPopup(menu, flags, index);
    menu.Anyade_Comanda(CMD_PropertiesOfFlight);
    return true;
}
