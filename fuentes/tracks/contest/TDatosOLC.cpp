// The route of a claim, and its score.
#include "tracks/contest/TDatosOLC.h"

#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr double kLeastPolygon = 1, kWidestFixedGap = 3000;  // metres
// Stands in for the gap ratio when there is no figure to divide by; it counts as a gap of 10000 %.
constexpr double kRatioOfNoPolygon = 100;

struct Factors {
    double fai_triangle, other_polygon, free_distance;
};

Factors FactorsOf(int rule_set) {
    return rule_set == TDatosOLC::kFixedGap ? Factors{1.4, 1.2, 1.0} : Factors{2.0, 1.75, 1.5};
}

// The last word is the surname and the others are first names, with underscores taken as spaces:
// "A_B C" gives "A B" and "C". A single word counts as a first name.
void SplitName(const DString& pilot, DString& first_names, DString& surname) {
    const TPalabrasStr words(pilot, "_ ");
    const int first_words = words.Numero > 1 ? words.Numero - 1 : words.Numero;
    first_names = "", surname = words[first_words];
    for (int i = 0; i < first_words; i++) first_names.AddCommaSical(" "), first_names << words[i];
}

}  // namespace

void TDatosOLC::Init(TVolGPS& flight, TRuta& its_route, TVolGPS*) {
    track = &flight, route = &its_route;
    // Track and route are set even for a flight this short, but the other fields keep their
    // values.
    if (flight.NumeroPuntos() < 2) return;
    SplitName(flight.piloto, first_names, surname);
    birth_date = Config->_Default.Default_Birth_Date.GetValor();
    glider_type = flight.tipo_ala, glider_id = flight.id_concurso;
    contest_class = flight.clase_concurso, site = flight.despegue;
    igc_file = flight.nombre;
    igc_file.Cambia_Ext("IGC");
    first_fix = flight.Temps_Punt_UTC(0), last_fix = flight.Temps_Punt_UTC(flight.NumeroPuntos() - 1);
    // Must be set before MeasureRoute(), which chooses the way of scoring by it. A declared task
    // thus counts as a free distance.
    kind = OLC_FreeOver5;
    // The waypoints of a declared task are no points of the track, and -1 keeps MeasureRoute()
    // from looking up times for them.
    track_points.fill(-1);
    route->ClearWaypoints();
    if (flight.tarea) *route = *flight.tarea;
    MeasureRoute();
}

void TDatosOLC::Calcula_Ruta(int of_kind, int, TMonitorProc& monitor, bool) {
    // Comes first, as Nom_Tipo_Ruta() reads it.
    kind = ETrackRutaOLC(of_kind);
    monitor.Process = Nom_Tipo_Ruta();
    route->ClearWaypoints();
    // MeasureRoute() leaves both times alone if nothing was found, so those of an earlier route
    // would remain.
    start = finish = {};
    Calcula_Ruta_Track(*track, *route, kind, monitor, track_points);
    NameWaypoints();
    route->TeGuarde();
    MeasureRoute();
}

void TDatosOLC::Calcula_Mejor_Ruta(int rules, TMonitorProc& monitor) {
    constexpr int kSearches = 4;
    rule_set = rules;
    if (rule_set != kBestOfThree) return Calcula_Ruta(OLC_FreeOver6, 0, monitor);
    monitor.Numero = kSearches, monitor.Position = 0;
    const auto points_as = [&](ETrackRutaOLC tried) {
        TMonitorProcHijo search(&monitor, 1);
        Calcula_Ruta(tried, 0, search);
        return score.points;
    };
    const double flat = points_as(OLC_FlatTriangle), fai = points_as(OLC_FaiTriangle);
    const double free = points_as(OLC_FreeOver5);
    // Each search replaces the route and the score of the one before, so the winner is searched
    // once more to leave its result behind; hence four searches. With 150 points for flat, 160 for
    // FAI and 140 for free, the FAI triangle is repeated.
    points_as(flat > std::max(fai, free)   ? OLC_FlatTriangle
              : fai > std::max(flat, free) ? OLC_FaiTriangle
                                           : OLC_FreeOver5);
}

DString TDatosOLC::Nom_Tipo_Ruta() const {
    if (rule_set == kFreeDistance) return Nombre_Ruta_Optimizada(OLC_FreeOver5);
    const bool named = (kind >= OLC_FlatTriangle && kind <= OLC_FreeOver5) || kind == OLC_Quadrilateral;
    return named && (rule_set == kBestOfThree || rule_set == kFixedGap) ? Nombre_Ruta_Optimizada(kind)
                                                                        : "_!!!!";
}

void TDatosOLC::Guarda_a_IGC(TVolGPS& flight) const {
    // The task is assigned through the pointer, so there must be one; the flight then holds its
    // own copy of the route.
    if (!flight.tarea) flight.tarea = std::make_unique<TRuta>(&flight);
    *flight.tarea = *route;
    flight.piloto = DString(first_names) << " " << surname;
    flight.id_concurso = glider_id, flight.tipo_ala = glider_type;
    flight.despegue = site, flight.clase_concurso = contest_class;
    flight.CancelaFirmaIGC_PropsPiloto();
    flight.MarkModified();
}

TTempsUTC TDatosOLC::TimeAtWaypoint(int i) const {
    // A waypoint outside the array is treated like one without a point, as -1. The track may be
    // null too, when the claim was made from a route alone.
    const int point = i >= 0 && i < std::ssize(track_points) ? track_points[size_t(i)] : -1;
    return track && track->PuntoExiste(point) ? track->Temps_Punt_UTC(point) : TTempsUTC();
}

// Replaces the names given by the search with translated ones: five waypoints become start, turn
// points 1 to 3 and finish. The finish is tested first, so a lone waypoint gets that name.
void TDatosOLC::NameWaypoints() {
    const auto& texts = PtrIdiomaDef->OLC;
    for (int i = 0; i < route->Numero(); i++) {
        // "Finish", "Start", "Turn point "
        DString name = texts[i == route->Numero() - 1 ? 23 : i == 0 ? 21 : 22];
        if (i > 0 && i < route->Numero() - 1) name << i;
        (*route)[i].SetSubString(TBaliza::Name, name);
    }
}

void TDatosOLC::MeasureRoute() {
    score = {};
    const int count = route->Numero();
    if (count < 2) return;
    route->contestTriangle = false;
    const int corners = kind == OLC_FreeOver6 ? 3 : TurnPointsOf(kind);  // that one only lists the legs
    if (corners && count >= corners + 2) MeasurePolygon(corners);
    if (TurnPointsOf(kind)) {
        ScorePolygon();
    } else {
        score.route_distance = score.scored_distance = route->Distancia_Total();
        score.points = FactorsOf(rule_set).free_distance * score.scored_distance;
        // For OLC_FreeOver6, MeasurePolygon() has just filled in a length and a gap. They are
        // overwritten here, so this must come after it; only the legs stay.
        score.polygon_length = score.gap_ratio = score.closing_gap = -1;
    }
    if (track_points[0] < 0 || count > std::ssize(track_points)) return;
    start = TimeAtWaypoint(0), finish = TimeAtWaypoint(count - 1);
}

// Waypoint 0 is the start, 1 to `corners` are the turn points, and the next is the finish, so the
// route needs corners + 2 waypoints. Three corners give the legs 1-2, 2-3 and 1-3, and the gap
// 0-4. Two corners give 1-2 twice, there and back: 50 km apart makes a length of 100 km.
void TDatosOLC::MeasurePolygon(int corners) {
    const auto straight = [&](int a, int b) { return Distancia((*route)[a].Coord, (*route)[b].Coord); };
    for (int i = 1; i < corners; i++) score.legs.push_back(route->Distancia_entre_wpt(i, i + 1));
    score.legs.push_back(straight(1, corners));
    score.polygon_length = std::accumulate(score.legs.begin(), score.legs.end(), 0.0);
    score.closing_gap = straight(0, corners + 1);
}

void TDatosOLC::ScorePolygon() {
    const double length = score.polygon_length;
    const bool valid = length > kLeastPolygon, fixed_gap = rule_set == kFixedGap;
    // A length of 100 km with a gap of 5 km gives 0.05, which is compared as 5 % with the limit in
    // the settings. Under kFixedGap the same gap is too large by its metres alone.
    score.gap_ratio = valid ? score.closing_gap / length : kRatioOfNoPolygon;
    score.gap_too_large = fixed_gap ? score.closing_gap > kWidestFixedGap
                                    : 100 * score.gap_ratio > Config->Tracks.Guilty_Triangle_Percent;
    if (kind == OLC_FlatTriangle && !valid) {
        score.message = PtrIdiomaDef->OLC[28];  // "The route is no triangle."
        return;
    }
    score.route_distance = -1;
    // The test of `valid` must come first: a route with too few waypoints has no legs, and the
    // minimum of an empty range is undefined.
    if (kind == OLC_FaiTriangle && (!valid || std::ranges::min(score.legs) < kLeastFaiSide * length)) {
        score.message = PtrIdiomaDef->OLC[29];  // "The route is no FAI triangle..."
        score.polygon_length = 0;
        return;
    }
    route->contestTriangle = true;
    score.scored_distance = length - (fixed_gap ? 0 : score.closing_gap);
    const Factors factors = FactorsOf(rule_set);
    const double factor = kind == OLC_FaiTriangle ? factors.fai_triangle : factors.other_polygon;
    // A flat triangle of 100 km with an allowed gap of 5 km scores 95000 * 1.75 = 166250 points;
    // under kFixedGap, with a gap of 2 km, it scores 100000 * 1.2 = 120000. Too large a gap takes
    // the points but leaves the scored distance, and sets no message.
    score.points = score.gap_too_large ? 0 : factor * score.scored_distance;
}
