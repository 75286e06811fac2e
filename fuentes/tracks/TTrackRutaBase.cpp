/*
 * Follows a mobile along a track or route, fix by fix, and holds the geometry and small services
 * that both kinds of line share. Avanza_Posicion wraps the caller's place in a Follower, whose
 * references write straight back into the caller's variables. Lines with polylines go through
 * SearchLegs, which picks the nearest leg in a window; the others go through FollowStraightLegs,
 * which decides by radius or bisector whether a waypoint is passed. What lasts between fixes is
 * the caller's index, distance and fix time, plus leg_skipped_ in the line, so the same variables
 * have to be handed in each time.
 */
#include "tracks/TTrackRutaBase.h"

#include "base/Platform.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "geo/plane/Segments.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "geo/projections/TProyeccion.h"
#include "polylines/feature/TDatosBuscarPunto.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"

namespace {

// The setting "Algoritmo_Rutas": when a waypoint counts as passed.
enum Algorithm {
    // These numbers are compared with the stored setting, so they can't be renumbered.
    kWithinRadius = 0,
    kOverBisector = 1,
    kOverBisectorOrJump = 2,  // also jumps to any waypoint that is very near
    kNever = 3,
    kWithinRadiusOrJump = 4,  // also jumps forward to any within the default radius
    kCurrentIsTarget = 5,
};

// Added to a waypoint's number so that int(index) names the leg just begun: passing waypoint 3
// gives 3.001.
constexpr float kJustPast = 0.001f;
constexpr double kAtWaypoint = 20;  // metres
constexpr float kLookAhead = 100;
using enum TDatosBuscarPunto::Flags;
constexpr int kSearchSegments = Segments | WantPosition | WantDistance;
constexpr int kSearchAll = kSearchSegments | Vertices | SegmentsIfNoVertex;
constexpr const char* kReportPicture = "report.png";

// The offset is measured from `origin` and added to its UTM position, so places on both sides of a
// zone border land on one plane. Results can be compared only if they share the same `origin`.
vector2D InZoneOf(const TPuntoCoord& origin, const TPuntoCoord& place) {
    TPuntoUTM utm;
    vector2D offset(0, 0);
    origin.A_UTM(utm);
    DistanciaXY(origin, place, offset);
    return vector2D(utm.x, utm.y) + offset;
}

}  // namespace

// One fix, on its way through Avanza_Posicion.
class TTrackRutaBase::Follower {
public:
    TTrackRutaBase& line;
    const TPuntoCoord& position;
    float& index;
    double& distance;
    bool& on_line;
    TPuntoCoord& nearest;
    unsigned short projection;
    // Initialised through `line`, so it must stay declared after it. The waypoints may belong to
    // another object than the line.
    const TBalizasBase& waypoints = *line.waypoint_holder;

    struct LegSearch {
        int first, end;
        bool check_last;
        float tolerance, look_ahead, course;
        unsigned fix_time;
    };

    // False: nothing was found.
    bool SearchLegs(const LegSearch& legs, float& heading) {
        // Kept apart because a hit overwrites `distance`, while later legs must still be judged
        // from the previous place.
        const double expected = distance;
        double best = -1;
        for (int leg = legs.first; leg < legs.end; leg++) {
            if (!line.HayPolilinea_Tras_wpt(leg)) {
                // A leg without a line of its own can be matched only by its waypoint, and only as
                // the last leg searched with check_last set. Otherwise the distance is infinite
                // and both tests below fail.
                const double away = leg == legs.end - 1 && legs.check_last ? To(leg) : INFINITY;
                // Within 20 m the waypoint wins outright; farther off it must match the best line
                // so far to within 0.1 m. While nothing is found `best` is -1, so the 20 m rule
                // alone decides.
                if (best > away - 0.1 || away < kAtWaypoint) index = float(leg), best = away;
                continue;
            }
            const double start = line.Distancia_hasta_wpt(leg);
            TDatosBuscarPunto search = Search(kSearchAll, legs.tolerance, legs.look_ahead);
            // The last place counted from this leg's start: 1250 m on a leg that begins at 1000 m
            // gives 250. It is negative for legs that start farther on.
            search.dist_ref = float(expected - start);
            search.valor_aux = int(legs.fix_time);
            search.rumbo_ref = legs.course;
            if (!line.Localiza_Punto_Polilinea(leg, position, search)) continue;
            if (legs.course >= 0 && !search.rumbo_ok) continue;
            const bool held_back = IsHeldBack(leg, search.dist_origen, leg == legs.first);
            const double away = Distancia(position, search.punto);
            if (best >= 0 && away >= best) continue;
            best = away, on_line = true;
            // The half tells which leg counts, not the progress in it: leg 4 gives 4.5, or 3.5
            // while held back. `distance` is the measured one in both cases, so it may already lie
            // in leg 4.
            index = float(leg) + (held_back ? -0.5f : 0.5f);
            distance = start + search.dist_origen;
            nearest = search.punto, heading = search.rumbo;
        }
        return best >= 0;
    }

    // True: another leg has begun.
    bool FollowStraightLegs() {
        const double radius = RadiusOf(int(index + 1));
        bool changed = false;
        // Before the start, the first waypoint has to come within its radius. Then index and
        // distance both become 0.001; otherwise both are -1.
        if (index < 0) {
            changed = To(0) < radius;
            distance = index = changed ? kJustPast : -1;
        }
        // This can lift the index from -1 without the first waypoint having been reached, hence
        // the second test for a negative index.
        JumpToNearWaypoint();
        if (index < 0) return changed;
        int leg = int(index);
        const int target = algorithm_ == kCurrentIsTarget ? leg : leg + 1;
        if (leg < waypoints.Numero() - 1) changed |= Approach(leg, target, radius);
        if (waypoints.Existe(leg) && waypoints.Existe(target)) FindFoot(leg, target);
        return changed;
    }

    // Public because Avanza_Posicion fills the class with braces: a private data member would stop
    // it from being an aggregate.
    const int algorithm_ = Config->Rutas.Algoritmo_Rutas;
    const float default_radius_ = Config->Rutas.Radio_Default_Balizas_Ruta;

private:
    double To(int waypoint) const { return Distancia(position, waypoints[waypoint].Coord); }

    TDatosBuscarPunto Search(int flags, float tolerance, float look_ahead) const {
        TDatosBuscarPunto search;
        search.proyeccion = projection, search.flags = flags;
        search.dist_max = tolerance, search.dist_rumbo = look_ahead;
        return search;
    }

    // The mobile still counts as on the leg before until it has gone some way into this one.
    bool IsHeldBack(int leg, double along, bool is_first) {
        const int most = Config->Tracks.MaximumAdvanceDistanceToChangeWPT2;
        if (Config->TiempoReal.XX_OffRoadOnRoadMode != 0 || most <= 0 || !waypoints.Existe(leg + 1))
            return false;
        const double length = line.Distancia_hasta_wpt(leg + 1) - line.Distancia_hasta_wpt(leg);
        // A quarter of the leg, but no more than the setting: with 50 m set, a leg of 120 m holds
        // back for 30 m and one of 1000 m for 50 m.
        const bool early = along < std::min<double>(most, length / 4);
        // A skip stays in force until the mobile is beyond that stretch of the first leg searched;
        // after that, new legs are held back again.
        if (is_first && !early) line.leg_skipped_ = false;
        return early && !line.leg_skipped_;
    }

    // The default one ends half way to the neighbours, so that no short leg is skipped.
    double RadiusOf(int waypoint) const {
        constexpr double kLastResort = 400, kLeast = 10;
        const double own = waypoints.Existe(waypoint) ? waypoints[waypoint].Radio.AsFloat() : 0;
        if (own >= 0.01) return own;
        double radius = default_radius_ >= 0.01 ? default_radius_ : kLastResort;
        // With a default of 100 m and neighbours at 60 m and 300 m the radius is 30 m. Half of a
        // very short leg counts as 10 m, so the circle doesn't shrink to nothing.
        for (const int leg : {waypoint - 1, waypoint})
            if (waypoints.Existe(leg) && waypoints.Existe(leg + 1))
                radius = std::min(
                    radius, std::max(Distancia(waypoints[leg].Coord, waypoints[leg + 1].Coord) / 2, kLeast));
        return radius;
    }

    void JumpToNearWaypoint() {
        const bool anywhere = algorithm_ == kOverBisectorOrJump;
        if (!anywhere && algorithm_ != kWithinRadiusOrJump && algorithm_ != kCurrentIsTarget) return;
        const int near = waypoints.Localiza_Proxima_Baliza(position);
        // No leg ends at the first waypoint, so 0 is no place to jump to, and the two ends of the
        // current leg are left to Approach.
        if (near <= 0 || near == int(index) || near == int(index + 1)) return;
        if (To(near) >= default_radius_ * (anywhere ? 0.1 : 1)) return;
        // Takes the leg that ends at the waypoint found: waypoint 6 gives index 5. Only
        // kOverBisectorOrJump may go back; the other modes keep a larger index.
        index = anywhere ? float(near - 1) : std::max(float(near - 1), index);
    }

    bool HasCrossedBisector(int target) const {
        segmento2D bisector;
        if (!line.Calcula_Bisectriz_UTM(target, bisector)) return false;
        const TPuntoCoord& origin = waypoints[target].Coord;
        // Crossed means being on the other side from the waypoint before. That one exists, as the
        // bisector modes aim at leg + 1.
        return bisector.Esta_Derecha(InZoneOf(origin, waypoints[target - 1].Coord)) !=
               bisector.Esta_Derecha(InZoneOf(origin, position));
    }

    bool PlaceOnLegLine(int leg) {
        TDatosBuscarPunto search = Search(kSearchSegments, 1000, kLookAhead);
        // An answer that names neither a point nor a segment counts as a miss, and index and
        // distance stay as they were.
        if (!line.HayPolilinea_Tras_wpt(leg) || !line.Localiza_Punto_Polilinea(leg, position, search) ||
            (search.idx_punto < 0 && search.idx_segmento < 0))
            return false;
        index = float(leg) + 0.5f;
        distance = line.Distancia_hasta_wpt(leg) + search.dist_origen;
        return on_line = true;
    }

    // True: the target has been passed.
    bool Approach(int& leg, int target, double radius) {
        const double away = To(target);
        const bool inside = away < radius;
        const bool by_radius = algorithm_ == kWithinRadius || algorithm_ == kWithinRadiusOrJump;
        const bool by_bisector = algorithm_ == kOverBisector || algorithm_ == kOverBisectorOrJump;
        if (inside ? by_radius : algorithm_ == kCurrentIsTarget && index > float(leg)) {
            index = float(target) + kJustPast;
            return true;
        }
        // Being inside the radius isn't enough in these modes. The bisector lets a mobile that
        // cuts the corner pass without coming within 20 m.
        if (inside && by_bisector && (away < kAtWaypoint || HasCrossedBisector(target))) {
            index = float(target) + kJustPast;
            distance = line.Distancia_hasta_wpt(target);
            // `leg` is the caller's variable and now equals the target, so FindFoot gets the same
            // waypoint twice. The distance is set beforehand because this call changes it only on
            // a hit.
            PlaceOnLegLine(++leg);
            return true;
        }
        if (PlaceOnLegLine(leg)) return false;
        // Without a line, progress comes from what is left to the target: 250 m left of 1000 m in
        // leg 2 gives index 2.7501. If more is left than the leg is long, progress is 0.
        const double length = line.Distancia_entre_wpt(leg, target), done = std::max(length - away, 0.0);
        // The largest float below the next whole number, so that rounding can't move int(index) to
        // the next leg before the target is passed.
        const float next_leg = std::nextafter(float(leg + 1), 0.0f);
        index = std::min(float(leg + (length > 0.001 ? done / length : 0) + 0.0001), next_leg);
        distance = done + line.Distancia_hasta_wpt(leg);
        return false;
    }

    void FindFoot(int from, int to) {
        TProyeccion mercator;
        vector2D a, b, p;
        if (!mercator.Set_Proyeccion(PROY_Mercator) ||
            !mercator.Coords_a_Proyeccion(waypoints[from].Coord, a, -1) ||
            !mercator.Coords_a_Proyeccion(waypoints[to].Coord, b, -1) ||
            !mercator.Coords_a_Proyeccion(position, p, -1))
            return;
        const double gap = GapAtDateLine(mercator, position);
        const vector2D leg = WayAcrossGap(a, b, gap), gone = WayAcrossGap(a, p, gap);
        // Clamped to the leg: a mobile beyond its end, at 1.3 of its length, gets the end
        // waypoint. If both ends coincide the share is 0, which avoids a division by zero and
        // yields that waypoint.
        const double share = leg.norma2() > 0 ? std::clamp(gone * leg / leg.norma2(), 0.0, 1.0) : 0;
        mercator.Proyeccion_a_Coords(a + leg * share, nearest, -1);
        nearest = WithinHalfTurn(nearest);
    }
};

TTrackRutaBase::TTrackRutaBase(TTipoObjetoGPS type, TElementoGPS* parent) : TBalizasBase(type, parent) {
    kind = TB_TrackOrRoute;
}

TTrackRutaBase::~TTrackRutaBase() = default;

int TTrackRutaBase::Posicion_TiempoI(const TTempsUTC& t, bool outside) const {
    const double position = Posicion_TiempoF(t, outside);
    // Rounds up, with a little slack for rounding errors: 4.2 gives 5, while 4.0000005 still gives
    // 4.
    return position < -0.5 ? -1 : int(position + 0.999999);
}

double TTrackRutaBase::Distancia_desde_wpt(int i) const {
    return Distancia_entre_wpt(i, waypoint_holder->Numero() - 1);
}

bool TTrackRutaBase::Avanza_Posicion(float& index, double& distance, unsigned& fix_time,
                                     const TPuntoCoord& position, bool& on_line, TPuntoCoord& nearest,
                                     unsigned short projection, int check_last, float& heading, int window,
                                     float tolerance, int offset) {
    constexpr float kDefaultTolerance = 10000;
    on_line = false;
    const int count = waypoint_holder->Numero();
    if (!count) return false;
    Follower follower{*this, position, index, distance, on_line, nearest, projection};
    if (!RutaPolilinea()) {
        index += float(offset);
        return follower.FollowStraightLegs();
    }

    // Without this, IsHeldBack would put the mobile back on the leg that was just skipped.
    if (offset) leg_skipped_ = true;
    // `offset` is ignored before the start, where the search begins at leg 0.
    const int first = index < 0 ? 0 : std::max(int(index + float(offset)), 0);
    const int end = window == 0            ? first + 1
                    : window == 1          ? first + 3
                    : window > kWindowUpTo ? window - kWindowUpTo
                                           : count;
    const float look_ahead = std::abs(heading - kCourseOfLeg) < 0.1 ? 0 : kLookAhead;
    Follower::LegSearch legs{first,           std::min(end, count),
                             check_last != 0, tolerance < 0 ? kDefaultTolerance : tolerance,
                             look_ahead,      heading,
                             fix_time};
    // A leg that fits the course is preferred; if there is none, or no course is known, the search
    // runs again on position alone. A failed first search leaves `distance` as it was.
    if (heading < 0 || !follower.SearchLegs(legs, heading)) {
        legs.course = kNoCourse;
        follower.SearchLegs(legs, heading);
    }
    if (on_line) fix_time = GetTickCountAdv();
    // `first` already contains the offset, so a skip alone isn't reported as a change.
    return int(index) != first;
}

bool TTrackRutaBase::Calcula_Bisectriz_UTM(int i, segmento2D& line) const {
    const TBalizasBase& waypoints = *waypoint_holder;
    if (waypoints.Numero() < 2 || !waypoints.Existe(i)) return false;
    const TPuntoCoord& here = waypoints[i].Coord;
    line.origen = InZoneOf(here, here);
    const auto away_from = [&](int other) { return line.origen - InZoneOf(here, waypoints[other].Coord); };
    // An end waypoint has a single neighbour, so the line stands at right angles to that leg.
    if (i == 0 || i == waypoints.Numero() - 1) {
        line.direccion = away_from(i ? i - 1 : 1).perpendicular();
        return true;
    }
    vector2D in = away_from(i - 1), out = away_from(i + 1);
    // With unit vectors the longer leg doesn't pull the bisector towards itself.
    in.Normalizate(), out.Normalizate();
    // On a straight stretch the two vectors cancel out, (1, 0) and (-1, 0), and their sum has no
    // usable direction.
    line.direccion = (in + out).norma2() < 0.01 ? in.perpendicular() : in + out;
    return true;
}

TWptsOverRoute* TTrackRutaBase::GetWptsOverRoute(bool create) {
    if (create && !waypoints_ahead_) waypoints_ahead_ = std::make_unique<TWptsOverRoute>();
    return waypoints_ahead_.get();
}

void TTrackRutaBase::Reset_WptOverRoute() {
    if (!waypoints_ahead_) return;
    // Only the state is reset; the waypoint and distance of the last search stay in the slot.
    for (TWptOverRoute& slot : *waypoints_ahead_) slot.state = TWptOverRoute::Due;
}

bool TTrackRutaBase::Generar_Report_HTML(TStringNomFitx& name) {
    name = nombre;
    name.Cambia_Ext("html");
    TStringNomFitx picture = TStringNomFitx::Ret_Path_Exe(), copy = name;
    copy.Set_nom_fitx_ext(kReportPicture);
    // The page refers to its picture by bare name, so both must lie in the same folder. Reports in
    // one folder share the picture.
    TFitxUtils::Copy_File(picture << "symbols/internal" << kReportPicture, copy);

    DString page;
    page << "<html>\r\n<body>\r\n<p><IMG SRC=\"" << kReportPicture << "\"/></p>\r\n</body>\r\n</html>\r\n";
    TFicheroZKV file;
    // Closing is part of the answer: true means that the page was opened, written and closed
    // without failure.
    return file.Abre(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary) &&
           file.PonTokenBin(page.c_str(), page.strlen()) && file.CierraEx();
}
