// How far a mobile has come along its line, and how far it is from its target.
#include "base/Platform.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "geo/plane/Segments.h"
#include "geo/projections/DateLine.h"
#include "geo/projections/TProyeccion.h"
#include "geocoding/TGeoCode.h"
#include "navigation/mobile/MobileParts.h"
#include "navigation/services/TThreadPitidos.h"
#include "routing/guidance/NavigationSymbols.h"
#include "waypoints/routes/TRuta.h"

namespace {

// After a skip by hand the search keeps to the leg for this long, or a wide one would undo the
// choice at once.
constexpr unsigned kNoWideSearchMs = 3000;
// Metres on the ground; FollowLine stretches them with MetreAt before searching.
constexpr float kNearRadius = 1000, kWideRadius = 10000, kWidestRadius = 100000;
constexpr unsigned kWidestEvery = 256;
constexpr int kThisLeg = 0, kThreeLegs = 1, kWholeLine = 1999;  // windows of the search
// 5 km/h, about 1.4 m/s. Slower than that a course may be mere wander.
constexpr float kSlowestWrongWay = 5 / kKmhPerMs;
constexpr double kOnTheLine = 20;
constexpr double kEndOfVirtualRoute = 300;
constexpr float kSlowestWithCourse = 0.5f;
// Puts the index just inside a leg: 3.001 is the leg after waypoint 3, and waypoint 4 lies ahead.
constexpr float kJustBegun = 0.001f;              // of a leg
constexpr double kAgrees = std::numbers::pi / 3;  // who tacks goes that way, too
constexpr double kShareOfLeg = 0.1;               // that one may be beside it
constexpr double kShareOfTour = 0.1;              // that one may be from its start when he sets out
constexpr unsigned kLongestExtrapolationMs = 1000;
constexpr float kHighestAcceleration = 11.11f;

TProyeccion Mercator() {
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    return mercator;
}

unsigned short SearchProjection() {
    // Made once and shared; later calls return the same handle.
    static const auto kHandle = static_cast<unsigned short>(Mercator().GetHandle());
    return kHandle;
}

// In that projection, which stretches what lies far from the equator.
float MetreAt(const TPuntoCoord& place) {
    constexpr double kNearPole = 0.01;
    // At 60 degrees of latitude a metre takes 2 units. The lower bound of the cosine holds the
    // factor at 100 near a pole, where it would grow without end.
    return float(1 / std::max(std::cos(place.Lat() * M_PI / 180), kNearPole));
}

TBalizasBase& WaypointsOf(const TTrackRutaBase& line) { return *line.waypoint_holder; }

// A maximum that the user has set as an alarm comes before the general setting.
double OffRouteDistance(TControlFlota& fleet) {
    const TAlarmaCampo* const alarm = fleet.Busca_Alarma(CAMPO_NavDistanceToRoute);
    return alarm && alarm->maximumOn ? alarm->maximum : double(Config->TiempoReal.Dist_To_Recalc_OnRoad2);
}

bool Agrees(float course, const vector2D& way) {
    // With x before y, atan2 counts from north clockwise, as courses do: a way due east gives half
    // of pi.
    return std::abs(Diferencia_Rumbos(double(course), std::atan2(way.x, way.y))) < kAgrees;
}

// The plane on which painted legs are straight. All ways on it take the short side of the world.
class ChartPlane {
public:
    explicit ChartPlane(const TPuntoCoord& here)
        : metres(std::cos(here.Lat() / 90 * kRightAngle)), gap_(GapAtDateLine(mercator_, here)) {}

    const double metres;  // that a unit of the plane is, around here

    bool Find(const TPuntoCoord& place, vector2D& on) const {
        return mercator_.Coords_a_Proyeccion(place, on, -1);
    }
    // From 179 degrees east to 179 west is a way of 2 degrees, not of 358.
    vector2D Way(const vector2D& from, const vector2D& to) const { return WayAcrossGap(from, to, gap_); }

private:
    // Has to stay above gap_: members are initialised in the order of their declaration, and gap_
    // is found with this projection.
    const TProyeccion mercator_ = Mercator();
    const double gap_;
};

// Both from where the leg begins.
double DistanceToLeg(const vector2D& gone, const vector2D& leg) {
    return Distancia_Punto_Segmento_X(gone, {vector2D(0, 0), leg});
}

// A round tour passes its start again at its end. Who sets out near there has all of it before him.
bool IsAtStartOfTour(const TTrackRutaBase& line, const TPuntoCoord& position, double along) {
    // What remains after the first waypoint is the whole length. On a tour of 10 km, somebody
    // placed at 9.8 km but 300 m from the start is taken to be setting out.
    const double length = line.Distancia_desde_wpt(0);
    return along > length / 2 &&
           Distancia(position, (*line.waypoint_holder)[0].Coord) < length * kShareOfTour;
}

// The straight leg that one is on, if his course agrees; else -1. Where several are as near, as at the start
// of a round trip, it is the first one. `leg` and `last`: where the search begins and ends.
int LegUnderWay(const TTrackRutaBase& line, const TPuntoCoord& position, float course, double within, int leg,
                int last = INT_MAX) {
    const TBalizasBase& waypoints = *line.waypoint_holder;
    const ChartPlane plane(position);
    vector2D here, from, to;
    // A missing leg, or a place that the projection can't show, gives -1.
    if (!waypoints.Existe(leg) || !plane.Find(position, here) || !plane.Find(waypoints[leg].Coord, from))
        return -1;
    int found = -1;
    double nearest = INFINITY;
    // The end of one leg is the start of the next, so each waypoint is projected once. The search
    // stops at the first leg that isn't better than the one found, so later legs through the same
    // street aren't considered.
    for (; leg <= last && leg + 1 < waypoints.Numero(); leg++, from = to) {
        const TPuntoCoord& end = waypoints[leg + 1].Coord;
        if (!plane.Find(end, to)) return found;
        const vector2D way = plane.Way(from, to), gone = plane.Way(from, here);
        const double away = DistanceToLeg(gone, way) * plane.metres;
        // Both products are positive when the foot of the perpendicular falls between the ends of
        // the leg.
        const bool agrees = Agrees(course, way), beside = gone * way >= 0 && (way - gone) * way >= 0;
        // Beside a leg of 2000 m, a limit of 50 m widens to 200 m. Before or behind the leg the
        // plain limit holds.
        const double room = std::max(within, beside ? kShareOfLeg * way.norma() * plane.metres : 0);
        // The strict comparison leaves an equally near leg to the earlier one. How far along he is
        // gets estimated from the leg's end, as he hasn't been placed on the line yet.
        if (agrees && away < std::min(nearest, room) &&
            !IsAtStartOfTour(line, position, line.Distancia_hasta_wpt(leg + 1) - Distancia(position, end)))
            found = leg, nearest = away;
        else if (found >= 0)
            break;
    }
    return found;
}

// The route is painted whole, whichever leg lies ahead.
double DistanceToStraightLegs(const TTrackRutaBase& line, const TPuntoCoord& position) {
    const TBalizasBase& waypoints = *line.waypoint_holder;
    const ChartPlane plane(position);
    vector2D here, from, to;
    double nearest = INFINITY;
    // Infinity as the answer leaves the caller's own distance standing, since he takes the smaller
    // one.
    if (!plane.Find(position, here)) return nearest;
    for (int i = 0; i < waypoints.Numero(); i++, from = to) {
        if (!plane.Find(waypoints[i].Coord, to)) return nearest;
        // Legs with a polyline aren't painted straight, so they don't count here. The first
        // waypoint has no leg before it.
        if (i && !line.HayPolilinea_Tras_wpt(i - 1))
            nearest = std::min(nearest, DistanceToLeg(plane.Way(from, here), plane.Way(from, to)));
    }
    return nearest * plane.metres;
}

// The legs at a waypoint, and the way from it to the mobile. At either end of the route the only leg there
// counts for both.
struct AtWaypoint {
    AtWaypoint(const TTrackRutaBase& line, int waypoint, const TPuntoCoord& position) : plane(position) {
        const TBalizasBase& waypoints = *line.waypoint_holder;
        const int last = waypoints.Numero() - 1;
        vector2D here, before, after;
        isEnd = waypoint == 0 || waypoint == last;
        // At an end the missing neighbour is replaced by the waypoint itself, so the indices stay
        // valid. The vectors mean something only when this is true, and both questions below test
        // it first.
        isKnown = last >= 1 && plane.Find(position, here) && plane.Find(waypoints[waypoint].Coord, at) &&
                  plane.Find(waypoints[std::max(waypoint - 1, 0)].Coord, before) &&
                  plane.Find(waypoints[std::min(waypoint + 1, last)].Coord, after);
        // A first waypoint has no leg arriving, so the one leaving serves for both; at the last it
        // is the other way round.
        arriving = waypoint > 0 ? plane.Way(before, at) : plane.Way(at, after);
        leaving = waypoint < last ? plane.Way(at, after) : arriving;
        gone = plane.Way(at, here);
    }

    // Outside its radius: it lies behind him, and he goes along the straight leg after it.
    bool IsLeftAlongNextLeg(float course, double within) const {
        if (!isKnown) return false;
        const double beside = DistanceToLeg(gone, leaving) * plane.metres,
                     shorter = std::min(arriving.norma(), leaving.norma()) * plane.metres;
        // He must be past it in the direction of both legs. The tenth of the shorter leg is
        // allowed only between two legs; at an end there is just the plain limit.
        return gone * arriving > 0 && gone * leaving > 0 && Agrees(course, leaving) &&
               beside < std::max(within, isEnd ? 0 : shorter * kShareOfLeg);
    }

    // He has just had it abeam, and may go straight on where the route turns.
    bool IsPassed(const TPuntoCoord& placeBefore, double within) const {
        vector2D before;
        // An end is left to the other test, and without a former place there is no line of travel
        // to examine.
        if (!isKnown || isEnd || !placeBefore.Rellenado() || !plane.Find(placeBefore, before)) return false;
        before = plane.Way(at, before);
        const double from = before * arriving, to = gone * arriving;
        // He crosses the line abeam when he was before it, or on it, and is now beyond. This also
        // keeps the divisor below from being 0.
        if (from > 0 || to <= 0) return false;
        // Interpolated between the two places: from 30 before to 10 beyond, the crossing lies at
        // three quarters of the way.
        const vector2D abeam = before + (gone - before) * (from / (from - to));
        return abeam.norma() * plane.metres < within;
    }

    const ChartPlane plane;
    vector2D at, arriving, leaving, gone;
    bool isKnown, isEnd;
};

// A pilot's turnpoint has to be reached, and so has a waypoint with a radius of its own.
bool MayBeLeftAbeam(const TBaliza& waypoint) {
    constexpr int kOncePassed = 1;  // the last setting that neither jumps nor keeps to the line
    // Waypoints that fail this are left to the line's own search.
    return !Registro.EsVarnoGPS_Ulsen() && waypoint.Radio.AsFloat() <= 0 &&
           Config->Rutas.Algoritmo_Rutas <= kOncePassed;
}

bool WasTold(TBaliza& waypoint) {
    const TContenedor* const attached = waypoint.GetContenedor();
    return attached && attached->ya_ejecutado;
}

}  // namespace

// What one fix has found out.
struct TDatosMovilMovingMap::Progress {
    TPuntoCoord position, nearest;
    bool arrives = false;  // the last waypoint has just been left abeam
    // onLine tells that the search found a place on the line; the distances are then measured
    // along it instead of straight to the target.
    bool onLine = false, extrapolated = false;
    float bearing = -1;  // of the line there
    // From the target to the end of the line; it stays 0 when a single waypoint is the goal.
    double beyondTarget = 0;
};

// ---- Start and end

void TDatosMovilMovingMap::Reset_Navegacion() {
    // Gives the whole navigation its first values at once, so a field added to that base is reset
    // too. What lies outside it has to be cleared by hand.
    static_cast<MobileNavigation&>(*this) = {};
    lookTakenFrom_ = {};
    if (!EsPrimario()) return;  // the alarms are the user's
    // The member is emptied before the alarm is reset, so nobody finds a training that has ended.
    if (Alarma_Entrenamiento && Alarma_Entrenamiento->field != CAMPO_None)
        std::exchange(Alarma_Entrenamiento, nullptr)->Reset();
    fleet.OwnAlarm(CAMPO_NavDistanceToDestination).Reset();
}

void TDatosMovilMovingMap::Ini_Navegacion(TBaliza& waypoint) {
    RegistraComun("TDatosMovilMovingMap::Ini_Navegacion");
    // A waypoint of the present route keeps that route. Any other one ends it and becomes a goal
    // by itself.
    const int index = Ruta_Nav ? WaypointsOf(*Ruta_Nav).Busca(&waypoint) : -1;
    if (index < 0) Reset_Navegacion();
    // Has to follow the reset, which would clear it again.
    Wpt_Destino = Wpt_Anterior = &waypoint;
    // The index tells the leg, and the target is the next waypoint: for waypoint 3 it becomes 2.
    // The remembered ends are dropped, or StayOnLeg would pull him back to the old leg.
    if (index >= 0) Indice_Ruta = float(index - 1), resumes = false, legStart = legEnd = nullptr;
    ArmArrival();
    Calcula_Navegacion();
}

void TDatosMovilMovingMap::Ini_Navegacion(TTrackRutaBase* line, int waypoint) {
    RegistraComun(DString().Dsprintf("TDatosMovilMovingMap::Ini_Navegacion (%s, %d)",
                                     line ? line->nombre.nom_fitx_ext().c_str() : "", waypoint));
    // Starting anew on the same line would lose his place on it, and the track being recorded
    // can't lead anybody.
    if (line && (line == Ruta_Nav || line == Track_Grabacion)) return;
    const MobileNavigation before = std::exchange(static_cast<MobileNavigation&>(*this), {});
    // A new way to the next stop replaces the line while the itinerary goes on.
    Itinerario = before.Itinerario, Itinerario_Paso = before.Itinerario_Paso;
    turnsBack = before.turnsBack, wrongMetres = before.wrongMetres;  // it is planned anew all the time
    lookTakenFrom_ = {};
    Ruta_Nav = line;
    Indice_Ruta = float(waypoint - 1);
    // Without a line the navigation has simply been ended by the exchange above.
    if (!line) return;
    line->Reset_WptOverRoute();
    ArmArrival();
}

void TDatosMovilMovingMap::Ini_Navegacion_Itinerario(TTrackRutaBase* line, int step) {
    Itinerario = line;
    Itinerario_Paso = step;
    Itinerario_Terminado = false;
}

void TDatosMovilMovingMap::Navegacion_Cambia_Baliza(int skip) {
    // In an itinerary the skip changes the stop and is used up by that, so the present road route
    // isn't moved along as well.
    if (Itinerario)
        Ini_Navegacion_Itinerario(Itinerario, Itinerario_Paso + std::exchange(skip, 0));
    else if (!Ruta_Nav && skip)
        return;
    // -1 stands for "before the first waypoint", and nothing lies below it.
    Indice_Ruta = std::max(Indice_Ruta, -1.0f);
    // Starts the time of the narrow search and ends the automatic joining, both of which could
    // overrule the user's choice.
    if (skip) Tick_Busqueda = std::max(GetTickCountAdv(), 1u), joinsAnyLeg = resumes = false;
    Calcula_Navegacion(skip);
}

// The route may be edited while he follows it. The remembered waypoints at the ends of the leg
// tell where that leg is now, and the index is moved there.
void TDatosMovilMovingMap::StayOnLeg() {
    if (!Ruta_Nav) return;
    const int start = WaypointsOf(*Ruta_Nav).Busca(legStart), end = WaypointsOf(*Ruta_Nav).Busca(legEnd);
    // The former start now lies after the former end: the route has been reversed.
    const bool turnedRound = end >= 0 && start > end;
    // With start at 5 and end at 4 the leg is 4. If the start has been removed, the one leading to
    // the end is taken.
    const int leg = turnedRound ? start - 1 : start >= 0 ? start : end - 1;
    // The share already covered is kept: 2.4 becomes 4.4 when the leg is now 4. If both ends are
    // gone, the index stays.
    if (start >= 0 || end >= 0) Indice_Ruta += float(leg) - std::floor(Indice_Ruta);
}

// Who stands may as well be at home, between two stops of his route, and drive to the first one. So may he
// who drives beside a later leg: stops in a town lie so close that he often does, and none may be left out.
bool TDatosMovilMovingMap::HasSetOutByRoad(const TTrackRutaBase& line) {
    // Looks at the first leg and no other.
    return Velocidad >= kSlowestWithCourse &&
           LegUnderWay(line, Ultimo(false, SNAP_None), Rumbo_Real, OffRouteDistance(fleet), 0, 0) == 0;
}

void TDatosMovilMovingMap::Crea_Wpt_Home() {
    if (!Wpt_Home) Wpt_Home = std::make_unique<TBaliza>(this);
    Wpt_Home->Coord = Ultimo();
    Wpt_Home->SetAllSubStrings("Home", nullptr, "Residence 2");
    // Ends any other navigation; the goal is set after it, since it would be cleared here.
    Reset_Navegacion();
    Wpt_Destino = Wpt_Home.get();
    Calcula_Navegacion();
}

// ---- Questions

bool TDatosMovilMovingMap::Navegacion_Activada() const {
    // A line with route_flag doesn't count as navigation that the user has asked for.
    return Ruta_Nav ? !Ruta_Nav->route_flag : Wpt_Destino != nullptr;
}

bool TDatosMovilMovingMap::Puede_Navegar_Atras() const {
    if (!Ruta_Nav) return false;
    if (Itinerario) return Itinerario_Paso > 0;
    // A road route is planned from where he is, so there is nothing to go back to. An index below
    // 0 means that no waypoint has been passed.
    return !Ruta_Nav->EsRutaOnRoad() && Indice_Ruta >= 0;
}

bool TDatosMovilMovingMap::Puede_Navegar_Siguiente() const {
    if (!Ruta_Nav) return false;
    if (Itinerario) return Itinerario_Paso < WaypointsOf(*Itinerario).Numero() - 1;
    // With four waypoints there is a next one up to an index below 2. From there on the last one
    // is the target already.
    return !Ruta_Nav->EsRutaOnRoad() && float(WaypointsOf(*Ruta_Nav).Numero() - 2) > Indice_Ruta;
}

TPuntoCoord TDatosMovilMovingMap::Destino() const {
    // An empty route has no last waypoint, so the single goal is asked next.
    if (const int count = Ruta_Nav ? WaypointsOf(*Ruta_Nav).Numero() : 0)
        return WaypointsOf(*Ruta_Nav)[count - 1].Coord;
    return Wpt_Destino ? Wpt_Destino->Coord : TPuntoCoord();
}

TBaliza* TDatosMovilMovingMap::WaypointAhead(int more) const {
    // Rounded down and not towards 0: an index of -0.5 still has waypoint 0 ahead, where a plain
    // cast would give 1.
    const int index = int(std::floor(Indice_Ruta)) + 1 + more;
    return Ruta_Nav && WaypointsOf(*Ruta_Nav).Existe(index) ? &WaypointsOf(*Ruta_Nav)[index] : nullptr;
}

const TWptOverRoute* TDatosMovilMovingMap::GetWptOverRoute(int slot) const {
    const TWptsOverRoute* const slots = Ruta_Nav ? Ruta_Nav->GetWptsOverRoute(false) : nullptr;
    if (!slots || size_t(slot) >= slots->size() || slot > Config->TiempoReal.DistToNext_Poi_Types.Numero())
        return nullptr;
    // A slot still being searched, or searched in vain, gives nothing.
    return (*slots)[slot].state == TWptOverRoute::Found ? &(*slots)[slot] : nullptr;
}

// ---- A fix

bool TDatosMovilMovingMap::Calcula_Navegacion(int skip) {
    // True asks for a repaint, as there is nothing to reckon.
    if (!Tiene_Posicion) return true;
    // The place without any magnet; one already drawn to the line would hide how far he is from
    // it.
    Progress progress{.position = Ultimo(false, SNAP_None), .nearest = {}};
    if (const TRuta* cut = Corte_DEM.route.get()) {
        const TPuntoCoord& start = (*cut)[0].Coord;
        // Projected on the direction of the cut: 1000 m away at 60 degrees from it is 500 m along
        // it.
        Corte_DEM.position = Distancia(start, progress.position) *
                             std::cos(Demora_Coords(start, progress.position, false) - Corte_DEM.course);
    }

    if (Ruta_Nav) FollowLine(*Ruta_Nav, skip, progress);
    // Read after the line has been followed, as that sets the target and may end the navigation.
    const TBaliza* const target = Wpt_Destino;
    if (!target && !Alarma_Entrenamiento) return true;

    const float meanSpeed = TravellingSpeed();
    bool timed = false;
    if (target) {
        // Off the line the straight distance has to do, and at a waypoint just left abeam as the
        // last there is nothing left to go.
        if (!progress.onLine)
            Dist_Siguiente = progress.arrives ? 0 : Distancia(progress.position, target->Coord);
        // Found on the line, the target's place is that on it.
        const TBaliza* const ahead = progress.onLine ? WaypointAhead() : nullptr;
        Demora = float(Demora_Coords(progress.position, (ahead ? ahead : target)->Coord, false));
        Dist_Destino = std::max(progress.beyondTarget + Dist_Siguiente, 0.0);
    } else {
        timed = MeasureTraining(meanSpeed);
    }
    if (target && !Ruta_Nav) {
        // Minus what remains: the figure grows towards 0 as he comes nearer, so it rises along the
        // way like one measured on a line.
        Trail.puntos.Last().SetDistanceSoFar2(float(-Dist_Siguiente));
        Wpt_Anterior = Wpt_Destino;
        Dist_A_Ruta = -1;
    }
    // Ruta_Nav is tested anew because arriving may have cleared it. Far from a detailed line the
    // arrow leads back to it; near it the arrow follows its direction.
    if (Ruta_Nav && Ruta_Nav->EsDetallada() && progress.onLine) {
        if (Dist_A_Ruta >= Config->Rutas.MaxDistanceTangentArrow)
            Demora = float(Demora_Coords(progress.position, progress.nearest, false));
        else if (progress.bearing >= 0)
            Demora = progress.bearing;
    }
    MeasureTimes(meanSpeed, timed);
    return true;
}

// Finds the leg he is on in three stages: joining or resuming a later leg, passing a waypoint
// abeam, then the line's own search. Only after that are the distances measured, all from the
// index that results.
void TDatosMovilMovingMap::FollowLine(TTrackRutaBase& line, int skip, Progress& progress) {
    const auto& live = Config->TiempoReal;
    StayOnLeg();
    // Unknown until this fix has measured it again, and the former value decides how widely to
    // search.
    const double away = std::exchange(Dist_A_Ruta, -1);
    const bool near = away >= 0 && away <= kNearRadius;
    const bool hasBegun = Indice_Ruta >= 0;
    // The widest search is costly, so it runs when the distance is unknown or large, else at each
    // 256th fix that isn't near the line.
    const bool widest = !near && (mucho_mas++ % kWidestEvery == 0 || away < 0 || away > kWideRadius);
    const bool mayLookAhead = !Tick_Busqueda || GetTickCountAdv() - Tick_Busqueda >= kNoWideSearchMs;
    const bool keepsStop = awaitsRoads && hasBegun && !line.EsTrack();  // a later leg may be nearer
    // The limits come first: a fresh skip or a stop to be kept holds the search to the present
    // leg, even if the line is far away.
    const int window = !mayLookAhead || keepsStop ? kThisLeg : widest || !hasBegun ? kWholeLine : kThreeLegs;
    // He hasn't reached the first waypoint and may begin beside any leg. It takes some speed,
    // since the course of one who stands tells nothing.
    if (joinsAnyLeg && Indice_Ruta < 0 && Velocidad >= kSlowestWithCourse && !line.RutaPolilinea()) {
        const int last = Registro.EsVarnoGPS_Ulsen() ? 0 : INT_MAX;  // no pilot's turnpoint is left out
        if (const int leg =
                LegUnderWay(line, progress.position, Rumbo_Real, OffRouteDistance(fleet), 0, last);
            leg >= 0)
            Indice_Ruta = float(leg) + kJustBegun, fleet.RememberLeg(*this);
    }
    // By road he may as well drive beside a later leg: see HasSetOutByRoad.
    if (resumes && !awaitsRoads && Velocidad >= kSlowestWithCourse && !line.RutaPolilinea()) {
        // Tried once. Setting comesNear lets him leave the waypoint ahead even if he passed it
        // while the program wasn't following.
        resumes = false, comesNear = true;
        const int known = std::max(int(Indice_Ruta), 0);
        // The search begins at the known leg, so resuming doesn't take him back.
        if (const int leg = LegUnderWay(line, progress.position, Rumbo_Real, OffRouteDistance(fleet), known);
            leg > known && MayBeLeftAbeam(WaypointsOf(line)[known + 1]))
            Indice_Ruta = float(leg) + kJustBegun, fleet.RememberLeg(*this);
    }
    // Taken after the jumps above, so that waypoints left out by them aren't announced as passed.
    const int legBefore = int(std::floor(Indice_Ruta));
    // The last one is reached within a smaller circle than the one in which it counts as passed.
    const int last = WaypointsOf(line).Numero() - 1, next = std::min(legBefore + 1, last);
    if (next >= 0 && !skip && !line.RutaPolilinea() && MayBeLeftAbeam(WaypointsOf(line)[next])) {
        // At least twice the usual radius, else a wide turn round the waypoint would not count.
        const double within =
            std::max<double>(OffRouteDistance(fleet), 2 * Config->Rutas.Radio_Default_Balizas_Ruta);
        const AtWaypoint there(line, next, progress.position);
        const bool moves = Velocidad >= kSlowestWithCourse,
                   left = moves && there.IsLeftAlongNextLeg(Rumbo_Real, within);
        // Having left it counts if an earlier fix saw him on the near side, or if he joins at the
        // start. Crossing abeam between two fixes counts by itself.
        if ((left && (comesNear || (joinsAnyLeg && next == 0))) ||
            (moves && there.IsPassed(placeBefore, within))) {
            Indice_Ruta = float(next) + kJustBegun;
            progress.arrives = next == last;
        }
        // A fix that doesn't lie beyond the waypoint is the sign that he is approaching it.
        comesNear = !left;
    }
    // Kept for the next fix, and so set after the test above has used the old one.
    placeBefore = progress.position;

    // On a road the leg's own direction is asked for. Elsewhere his course helps to choose between
    // legs, but not while he stands.
    progress.bearing = IsOnRoad() ? TTrackRutaBase::kCourseOfLeg
                       : Parado   ? TTrackRutaBase::kNoCourse
                                  : Rumbo_Real;
    line.Avanza_Posicion(Indice_Ruta, Dist_Ruta, tickOnLine_, progress.position, progress.onLine,
                         progress.nearest, SearchProjection(),
                         Itinerario || (line.EsRutaOnRoad() && (IsOnRoad() || Navegacion_Ruteada)),
                         progress.bearing, window,
                         (near     ? kNearRadius
                          : widest ? kWidestRadius
                                   : kWideRadius) *
                             MetreAt(progress.position),
                         skip);
    Indice_Ruta = std::max(Indice_Ruta, -1.0f);
    // The search has put him at the end of a round tour that he is just beginning. He is set back
    // to before the first waypoint and treated as not yet on the line.
    if (!hasBegun && !skip && progress.onLine && !IsOnRoad() &&
        IsAtStartOfTour(line, progress.position, Dist_Ruta))
        Indice_Ruta = -1, Dist_Ruta = -1, progress.onLine = false;
    // Level with the route's end on another road: its end is the nearest place, but he hasn't come there.
    if (const float last = float(WaypointsOf(line).Numero() - 1);
        line.EsRutaOnRoad() && !skip && last > 0 && Indice_Ruta >= last && progress.onLine &&
        Distancia(progress.position, progress.nearest) >= live.Dist_To_Recalc_OnRoad2)
        Indice_Ruta = last - 0.5f;
    // Without a place on the line, the direction handed in for the search must not pass for that
    // of the line.
    if (!progress.onLine) progress.bearing = -1;
    if (IsOnRoad() && progress.bearing >= 0) Rumbo_Tramo = progress.bearing;
    Dist_Ruta_Mostrada = Dist_Ruta;
    // Starts the time for the positions between two fixes; 0 would mean that there are none to
    // reckon.
    Tick_Extrapolacion = std::max(GetTickCountAdv(), 1u);
    Trail.puntos.Last().SetDistanceSoFar2(float(Dist_Ruta));

    const int leg = int(std::floor(Indice_Ruta)), count = WaypointsOf(line).Numero();
    if (leg != legBefore) comesNear = false;
    // A changed line is remembered as well as a changed leg, since the same index may then mean
    // another place.
    if (const ContentState state = StateOf(line); leg != legBefore || state != lineState)
        lineState = state, fleet.RememberLeg(*this);
    // These are what StayOnLeg looks for at the next fix.
    legStart = WaypointAhead(-1), legEnd = WaypointAhead();
    // What the user has skipped by hand isn't announced.
    TBaliza* const passed = leg > legBefore && !skip ? WaypointAhead(-1) : nullptr;
    if (TBaliza* next = WaypointAhead()) {
        progress.beyondTarget = std::max(line.Distancia_desde_wpt(leg + 1), 0.0);
        MeasureAgainstLine(line, *next, progress);
        // This distance belongs to the line before the roads are known, and he would seem to have
        // strayed from it.
        if (std::exchange(awaitsRoads, false)) Dist_A_Ruta = -1;  // of the line he may be far
        if (passed && leg > 0 && !line.EsRutaOnRoad()) Alarma_Pasando_Baliza(*passed, true, 0);
        // Not at the fix that passes a waypoint, so the two announcements don't meet.
        if (!passed) Sonido_Siguiente_Maniobra(false);
        // Moves the place on the line ahead by the set time at the fix itself, too. A position
        // still being averaged is too uncertain for that.
        if (live.Future_Extrapolating && Tipo_Movil != MOBILE_Player && line.EsRutaOnRoad() &&
            !Promedio.isAveraging())
            Extrapola_Posicion(0);
    } else if (count > (line.EsRutaOnRoad() ? 0 : 1)) {  // a road route of one: he stands where it leads
        // No waypoint lies ahead: he is at the end. The last one is announced unless that was done
        // as he came near.
        if (passed && !WasTold(*passed)) Alarma_Pasando_Baliza(*passed, true, 0);
        progress.onLine = false;
        Wpt_Destino = &WaypointsOf(line)[count - 1];
        // An ordinary route stays, with its last waypoint as the target.
        if (!Itinerario && !line.EsRutaOnRoad()) return;
        // Copied because the reset clears everything, including the itinerary that is asked for
        // next.
        const MobileNavigation before = *this;
        Reset_Navegacion();
        if (before.Itinerario) {  // its figures stand until the way to the next stop is known
            static_cast<MobileNavigation&>(*this) = before;
            Itinerario_Terminado = true;
            return;
        }
        // The end of a line with route_flag isn't an arrival, so nothing is announced or
        // forgotten.
        if (line.route_flag || !MayArrive()) return;
        fleet.ForgetNavigation();
        Datos.AlertPopup(PtrIdiomaDef->MovingMap[22202], "", "", 0);  // "You have reached your goal."
    }
}

void TDatosMovilMovingMap::MeasureAgainstLine(TTrackRutaBase& line, TBaliza& next, Progress& progress) {
    const auto& live = Config->TiempoReal;
    // Without a usable nearest place the distance stays -1, which others read as unknown.
    if (progress.nearest.Verifica_NoAberrante()) {
        Dist_A_Ruta = Distancia(progress.position, progress.nearest);
        if (!line.RutaPolilinea())
            Dist_A_Ruta = std::min(Dist_A_Ruta, DistanceToStraightLegs(line, progress.position));
    }
    const bool far = Dist_A_Ruta >= live.Dist_To_Recalc_OnRoad2;
    // Away from the line the waypoint itself is the target, and whether he goes the wrong way
    // can't be told.
    if (!progress.onLine) {
        Wpt_Destino = &next;
        turnsBack = goesAgainstWay_ = false;
        return CountOffRoute(far || line.RutaPolilinea());
    }

    // With the waypoint at 1500, himself at 1200 and 10 beside the line, 310 remain.
    Dist_Siguiente = line.Distancia_hasta_wpt(int(std::floor(Indice_Ruta)) + 1) - Dist_Ruta + Dist_A_Ruta;
    FindWhetherTurnsBack(Dist_Siguiente + progress.beyondTarget);
    turnsBack ? LookLikeTurnRound() : TakeLookOf(next);
    Pos_Ruta.Coord = progress.nearest;
    Pos_Ruta.Coord.alt = next.Coord.alt;
    Wpt_Destino = &Pos_Ruta;

    goesAgainstWay_ =
        IsOnRoad() && Rumbo_Tramo >= 0 && Velocidad > kSlowestWrongWay && AreOpposed(Rumbo_Real, Rumbo_Tramo);
    // A line with route_flag is counted as left shortly before it ends, so that a new one is ready
    // in time.
    const bool runsOut = line.route_flag && Dist_Siguiente + progress.beyondTarget < kEndOfVirtualRoute;
    CountOffRoute(far || goesAgainstWay_ || runsOut);
    // Announces early by the way of the set seconds: 3 s at 20 m/s take off 60 m.
    if (const float early = live.Avanzar_DistNext_ANULADO_PASIEMPRE; early > 0 && Tipo_Movil != MOBILE_Player)
        Dist_Siguiente = std::max(Dist_Siguiente - Velocidad * early, 0.0);
}

// Nobody comes nearer to his destination while he does. A curve or a poor fix doesn't take him further away.
void TDatosMovilMovingMap::FindWhetherTurnsBack(double toEnd) {
    constexpr double kAtStart = 15, kWrong = 30;
    const double before = std::exchange(wayToEnd, toEnd);
    if (!Navegacion_Ruteada || before < 0 || Velocidad < kSlowestWithCourse) return;
    // Sums up how much longer the way has become, within 0 and 30. Each metre gained takes one off
    // again, and beyond the first 15 m of the route the sum is dropped.
    wrongMetres = Dist_Ruta > kAtStart ? 0 : std::clamp(wrongMetres + toEnd - before, 0.0, kWrong);
    // It begins at 30 and ends below 15, so the advice doesn't flicker. Three times 10 m away
    // turns it on, 10 m back leaves 20 and keeps it, and 10 more end it.
    turnsBack = wrongMetres >= (turnsBack ? kWrong / 2 : kWrong);
}

void TDatosMovilMovingMap::LookLikeTurnRound() {
    // Already looks like that, so the symbol needn't be made again at each fix.
    if (Pos_Ruta.Codigo == NAV_TurnRound) return;
    Pos_Ruta.SetAllSubStrings(PtrIdiomaDef->MovingMap[22217], "", "");  // "Turn round"
    Pos_Ruta.Codigo = NAV_TurnRound, Pos_Ruta.SubCodigo = 0;
    SetNavigationSymbolWpt(Pos_Ruta);
    Pos_Ruta.DeleteContenedor();
}

void TDatosMovilMovingMap::TakeLookOf(TBaliza& next) {
    if (std::exchange(lookTakenFrom_, &next) == &next && Pos_Ruta.Codigo == next.Codigo) return;
    Pos_Ruta.SetAllSubStrings(next.GetSubString(TBaliza::Name), next.GetSubString(TBaliza::Description),
                              next.GetSubString(TBaliza::Symbol), next.GetSubString(TBaliza::Overlay));
    Pos_Ruta.Codigo = next.Codigo, Pos_Ruta.SubCodigo = next.SubCodigo;
    // What belonged to the former waypoint has to go, even if the new one has no attachments.
    Pos_Ruta.DeleteContenedor();
    TContenedor* const attached = next.GetContenedor();
    if (!attached) return;
    // A picture of the junction takes the place of the plain symbol.
    if (const TStringNomFitx picture = attached->Busca(ATTACHMENT_NavigationPicture); picture.strlen())
        Pos_Ruta.SetSubString(TBaliza::Symbol, picture);
    if (attached->Busca(ATTACHMENT_LargeLogo).strlen()) *Pos_Ruta.CreateContenedor() = *attached;
}

void TDatosMovilMovingMap::CountOffRoute(bool off) {
    // The count rises with each fix in a row that is off; the first one sets the time from which
    // the straying is reckoned.
    if (!off)
        Cuenta_Fuera_Ruta = 0;
    else if (Cuenta_Fuera_Ruta++ == 0)
        Hora_Fuera_Ruta = UtcNow();
}

void TDatosMovilMovingMap::Sonido_Siguiente_Maniobra(bool now) {
    TBaliza* const next = WaypointAhead();
    // Noted at each call, so the advice is spoken when it begins and not repeated unless asked
    // for. While it holds, no other manoeuvre is announced.
    if (const bool wasTold = std::exchange(turnRoundTold_, turnsBack); turnsBack) {
        VectorS<TStringNomFitx> words;
        if (EsPrimario() && (now || !wasTold) && GetNavigateSounds(NAV_TurnRound, words, NAV_None))
            ThreadPitidos->Ejecuta_WAVs(words, WAV_Voice);
        return;
    }
    if (goesAgainstWay_ && !now) return;
    // Unknown or large distances to the line, and a route hardly begun, make the distance to the
    // manoeuvre too doubtful to speak of.
    if (!next || Dist_A_Ruta < 0 || Dist_A_Ruta >= kOnTheLine || Indice_Ruta <= 0.001f) return;
    // The way from the pavement to the line, or a poor fix, would outweigh the few metres of a walker.
    const double beside = Dist_A_Ruta - AtPaceOfTravel(Dist_A_Ruta);
    Alarma_Pasando_Baliza(*next, now, std::max(Dist_Siguiente - beside, 0.0));
}

// What is left of a training. True: that is a time.
bool TDatosMovilMovingMap::MeasureTraining(float meanSpeed) {
    const TEnumCampo field = Alarma_Entrenamiento->field;
    // The alarm's maximum is the goal, in the unit of its field.
    const double goal = Alarma_Entrenamiento->maximum, power = Odometros[ODO_AveragePower].Speed(false);
    double seconds = -1;
    // A goal of 3600 s with 3000 gone leaves 600; at a mean of 5 m/s this shows as 3000 m.
    if (field == CAMPO_TripTime) seconds = std::max(goal - Odometros[ODO_Trip].total.Seconds(), 0.0);
    // The energy that is left, divided by the mean power, gives the time. Without power it stays
    // unknown.
    if (field == CAMPO_NavEnergySpent && power > 0)
        seconds = std::max(goal - Odometros[ODO_Energy].GetValue(), 0.0) / power;
    Dist_Siguiente = field == CAMPO_TripDistance ? std::max(goal - Odometros[ODO_Trip].GetValue(), 0.0)
                     : seconds >= 0              ? meanSpeed * seconds
                                                 : -1;
    Dist_Destino = Dist_Siguiente;
    Tiempo_Siguiente = Tiempo_Destino = seconds;
    return seconds >= 0;
}

void TDatosMovilMovingMap::MeasureTimes(float meanSpeed, bool timed) {
    const auto& live = Config->TiempoReal;
    const float cruise = live.CruiseSpeed, here = float(Dist_Ruta);
    if (const TTrackRutaBase* line = Ruta_Nav) {
        // Before the first waypoint the index is -1, but the times are asked for from leg 0.
        const int leg = std::max(int(Indice_Ruta), 0);
        // -1 instead of a mean speed lets the line use its own times. Without a recorded track
        // there is no mean to rely on.
        const bool ownTimes = !Track_Grabacion || (IsOnRoad() ? live.Velocidad_Media_Usar_Vel_Routing
                                                              : live.Velocidad_Media_Usar_Tiempo_Track);
        // Both pairs have to succeed. If one fails, all four times are reckoned again below from
        // distance and speed.
        timed = line->CalculaTiempos_Ruta(leg, Dist_Siguiente, Tiempo_Siguiente, Tiempo_Destino,
                                          ownTimes ? -1 : meanSpeed, here) &&
                line->CalculaTiempos_Ruta(leg, Dist_Siguiente, Tiempo_Crucero_Siguiente,
                                          Tiempo_Crucero_Destino, cruise, here);
        line->CalculaPendientes_Ruta(leg, Dist_Siguiente, Dist_Destino, Dist_Ruta, Pendiente_1, Pendiente_2,
                                     Pendiente_3);
    }
    if (timed) return;
    const auto time = [](double metres, float speed) {
        // -1 for an unknown distance, and for a speed so low that the time would be endless.
        return metres < 0 || speed < 0.0001f ? -1 : metres / speed;
    };
    Tiempo_Siguiente = time(Dist_Siguiente, meanSpeed), Tiempo_Destino = time(Dist_Destino, meanSpeed);
    Tiempo_Crucero_Siguiente = time(Dist_Siguiente, cruise),
    Tiempo_Crucero_Destino = time(Dist_Destino, cruise);
}

// ---- Between two fixes

bool TDatosMovilMovingMap::TimerPlay_Extrapola() {
    // The tick is tested first, so nothing is moved before a line has been followed.
    return Tick_Extrapolacion && IsOnRoad() && Extrapola_Posicion(GetTickCountAdv() - Tick_Extrapolacion);
}

bool TDatosMovilMovingMap::Extrapola_Posicion(unsigned msSinceFix) {
    const auto& live = Config->TiempoReal;
    if (msSinceFix < unsigned(int(live.MinRefresh_Extrapolating))) return false;
    // After a second without a fix he is no longer moved on, except where road_flag is set.
    if (msSinceFix > kLongestExtrapolationMs && !Direccion->road_flag) return false;
    // Moves along a line that he is known to be on: close to it, not counted as off it, and fast
    // enough.
    if (!Ruta_Nav || !live.Animate_Extrapolating || Indice_Ruta < 0 || Dist_A_Ruta < 0 || Cuenta_Fuera_Ruta ||
        Dist_A_Ruta > live.OnRoadMagnet_RouteDist || Velocidad <= live.MinSpeed_Extrapolating)
        return false;

    // A played track shows where he was, so nothing is added to its time.
    const int lookAheadMs = Tipo_Movil == MOBILE_Player ? 0 : int(live.Future_Extrapolating);
    const double seconds = (msSinceFix + lookAheadMs) / 1000.0;
    float radius = 0, sideways = 0, forward = 0, course = -1;
    vector3D acceleration;
    Trail.AceleracionesRadios_Punto(Trail.NumeroPuntos() - 1, radius, sideways, forward, false, acceleration);
    // An impossible acceleration, NaN included, is left out, and so is one that is over a second
    // old.
    if (!(std::abs(forward) <= kHighestAcceleration) || msSinceFix > kLongestExtrapolationMs) forward = 0;
    // 10 m/s, slowing by 2, give 9 m in the first second. Strong braking can't move him backwards.
    const double along = Dist_Ruta + std::max(Velocidad * seconds + forward * seconds * seconds / 2, 0.0);

    // A copy, so that a failure below leaves the shown place alone.
    TPuntoCoord ahead = Pos_Ruta.Coord;
    if (!Ruta_Nav->Extrapola_Posicion(Indice_Ruta, float(along), ahead, course)) return false;
    ahead.alt = Pos_Ruta.Coord.alt;
    Pos_Ruta.Coord = ahead;
    Dist_Ruta_Mostrada = along;
    // At the fix itself the distances have just been measured; they are reckoned anew only between
    // fixes.
    if (msSinceFix) {
        const double early = std::max<float>(live.Avanzar_DistNext_ANULADO_PASIEMPRE, 0) * Velocidad;
        // Taken before Dist_Siguiente changes, so the part after the next waypoint stays the same.
        const double beyond = Dist_Destino - Dist_Siguiente;
        Dist_Siguiente = std::max(Ruta_Nav->Distancia_hasta_wpt(int(Indice_Ruta) + 1) - along - early, 0.0);
        Dist_Destino = beyond + Dist_Siguiente;
    }
    // A direction against his own course is not taken over; he may be driving the wrong way.
    if (lookAheadMs && !AreOpposed(course, Rumbo_Real)) Rumbo_Tramo = course;
    return true;
}
