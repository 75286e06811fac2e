// Distances, areas, positions and times along a route.
#include <numbers>

#include "geo/positions/Distances.h"
#include "polylines/feature/TDatosBuscarPunto.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "tracks/TDatosPuntoTrack.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Measures a route from a table of running sums: the first question makes FromStart fill it, and
// lengths, point numbers and searches by metres are then read from it. A leg begins at a waypoint
// and runs straight or along that waypoint's own polyline; points are numbered waypoint first,
// then the vertices behind it. Questions about a time find the leg by the waypoints' times and go
// on in metres along it. The table is filled only while it is empty, so a change of the waypoints
// shows in the figures once it has been emptied.
constexpr double kEarthRadius = 6'371'000, kRadiansPerDegree = std::numbers::pi / 180;
constexpr double kRewindSeconds = 10, kShortestLegSeconds = 0.1;
constexpr float kPathSearchMetres = 1000;

int Vertices(const TBaliza& waypoint) { return waypoint.Polilinea ? waypoint.Polilinea->puntos.Numero() : 0; }

double LengthUpTo(TPolilineaCoords& path, int vertex) {
    // Longitud_Tramo needs the section lengths, so they are worked out here at the first need.
    // Vertices below 0 count as 0 and those behind the last as the last.
    if (!path.longitudes) path.Calcula_Longitud_Tramos();
    return vertex > 0 ? path.Longitud_Tramo(0, std::min(vertex, path.puntos.Numero() - 1)) : 0;
}

// Metres east and north of `origin`, true in distance and direction from there.
vector2D Seen(const TPuntoCoord& origin, const TPuntoCoord& point) {
    const double distance = Distancia(origin, point),
                 bearing = distance > 0 ? Demora_Coords(origin, point, false) : 0;
    return {distance * std::sin(bearing), distance * std::cos(bearing)};
}

double DistanceFromOrigin(const vector2D& a, const vector2D& b) {
    const double dx = b.x - a.x, dy = b.y - a.y, square = dx * dx + dy * dy;
    // The share of the way from a to b at which the nearest point lies, held within 0 and 1 so
    // that it stays on the line. From (-3, 4) to (3, 4) it is 18 / 36 = 0.5, the point (0, 4), 4
    // away. If a and b are equal, a itself is measured.
    const double along = square > 0 ? std::clamp(-(a.x * dx + a.y * dy) / square, 0.0, 1.0) : 0;
    return std::hypot(a.x + along * dx, a.y + along * dy);
}

std::pair<float, float> AltitudeRange(const TRuta& route) {
    std::optional<std::pair<float, float>> range;
    for (const TBaliza& w : route)
        if (w.HasAltitude())
            range = range
                        ? std::pair(std::min(range->first, w.Coord.alt), std::max(range->second, w.Coord.alt))
                        : std::pair(w.Coord.alt, w.Coord.alt);
    // Without a known altitude both ends are 0, which looks like sea level; the fields tell the
    // two apart by LacksAltitudes.
    return range.value_or(std::pair(0.f, 0.f));
}

TTempsUTC TimeOf(const TRuta& route, int i) {
    return route.Existe(i) && route[i].Temps >= 1 ? TTemps(route[i].Temps) : TTemps();
}

}  // namespace

// One entry for each waypoint, and one behind the last.
const std::vector<TRuta::Progress>& TRuta::FromStart() const {
    if (!fromStart_.empty()) return fromStart_;
    Progress so{0, 0};
    for (int i = 0; i < Numero(); i++) {
        // Pushed before this leg is added, so entry i holds what lies before waypoint i. With
        // three waypoints and 4 vertices behind the first, points read 0, 5, 6 and the extra entry
        // 7. An empty route still gets one entry of zeros, which lets NumeroPuntos call back().
        fromStart_.push_back(so);
        const TBaliza& from = (*this)[i];
        so.points += 1 + Vertices(from);
        if (!Existe(i + 1)) break;
        const double plain = !roadPath             ? Distancia(from.Coord, (*this)[i + 1].Coord)
                             : roadPath->Existe(i) ? (*roadPath)[i].leg.distance
                                                   : 0;
        // The greater of both lengths counts, and the 0 keeps the sums from falling, since the
        // search by metres needs them ascending.
        so.metres += std::max<double>({0, plain, from.Polilinea ? from.Polilinea->longitud : 0});
    }
    fromStart_.push_back(so);
    return fromStart_;
}

double TRuta::Distancia_entre_wpt(int from, int to) const {
    from = std::max(from, 0);
    to = std::min(to, Numero() - 1);
    return from < to ? FromStart()[to].metres - FromStart()[from].metres : 0;
}

double TRuta::Distancia_Triangilo_Fai_Restando() const {
    double metres = Distancia_Total();
    // An inner radius comes off both legs that meet there, the first and the last one off a single
    // leg. Radii of 2500, 400 and 2500 metres take 5800 off the total, so a short route can end
    // below 0.
    for (int i = 0; i < Numero(); i++) metres -= (i && i < Numero() - 1 ? 2 : 1) * (*this)[i].Radio.AsFloat();
    return metres;
}

// On the sphere, by the triangles that the legs make with the pole.
double TRuta::Area_Signed() const {
    constexpr double kTurn = 2 * std::numbers::pi;
    // Each leg adds the area between itself and the equator, signed by whether it runs east or
    // west, so that what lies outside the route cancels out. The modulo closes the ring from the
    // last waypoint to the first. Clockwise routes come out positive, and a leg with an unfilled
    // end is left out.
    double excess = 0;
    for (int i = 0; i < Numero(); i++) {
        const TPuntoCoord &a = (*this)[i].Coord, &b = (*this)[(i + 1) % Numero()].Coord;
        if (!a.Rellenado() || !b.Rellenado()) continue;
        // Takes the shorter way round: from 179 to -179 degrees the difference of -358 becomes 2.
        const double east = std::remainder((b.Lon() - a.Lon()) * kRadiansPerDegree, kTurn);
        const double ta = std::tan(a.Lat() * kRadiansPerDegree / 2),
                     tb = std::tan(b.Lat() * kRadiansPerDegree / 2);
        excess += 2 * std::atan2(std::tan(east / 2) * (ta + tb), 1 + ta * tb);
    }
    return Numero() > 2 ? excess * kEarthRadius * kEarthRadius : 0;
}

double TRuta::Area() const { return std::abs(Area_Signed()); }
float TRuta::Altura_Max() const { return AltitudeRange(*this).second; }
float TRuta::Altura_Min() const { return AltitudeRange(*this).first; }

float TRuta::Ascension_Acumulada() const {
    float climb = 0;
    const TBaliza* previous = nullptr;
    for (const TBaliza& w : *this) {
        if (!w.HasAltitude()) continue;
        // Compared with the last waypoint that had an altitude, so a gap is bridged: 100, unknown,
        // 300, 250 gives 200.
        if (previous) climb += std::max(w.Coord.alt - previous->Coord.alt, 0.f);
        previous = &w;
    }
    return climb;
}

float TRuta::Rumbo_Tramo(int i) const {
    return Existe(i) && Existe(i - 1)
               ? float(std::max(Demora_Coords((*this)[i - 1].Coord, (*this)[i].Coord, false), 0.0))
               : 0;
}

vector2D TRuta::Vector_Director(int i, int k) const {
    vector2D way;
    return Existe(i) && Existe(i + k) && DistanciaXY((*this)[i].Coord, (*this)[i + k].Coord, way)
               ? vector2D(-way.x, -way.y)
               : vector2D(-1, -1);
}

bool TRuta::Incre_Extremos(TRectCoord& r) {
    for (TBaliza& waypoint : *this)
        if (waypoint.Polilinea) waypoint.Polilinea->Incre_Extremos(r);
    return TBalizasBase::Incre_Extremos(r);
}

bool TRuta::Incre_Extremos_2(TRectCoord& r, int first, int last) {
    for (int i = std::max(first, 0); i <= last && i < Numero(); i++) {
        (*this)[i].Incre_Extremos(r);
        if ((*this)[i].Polilinea) (*this)[i].Polilinea->Incre_Extremos(r);
    }
    return r.filled;
}

// ---- Points

int TRuta::NumeroPuntos() const { return FromStart().back().points; }

bool TRuta::BuscaTramoPunto(int point, int& leg, int& inLeg) const {
    leg = inLeg = 0;
    if (point < 0 || point >= NumeroPuntos()) return !point;
    // Finds the last entry at or before the point. With entries 0, 5, 6 and 7, point 3 is leg 0
    // and inLeg 3; inLeg 0 is the waypoint itself, and k is vertex k - 1.
    leg = int(std::ranges::upper_bound(FromStart(), point, {}, &Progress::points) - FromStart().begin()) - 1;
    inLeg = point - FromStart()[leg].points;
    return true;
}

double TRuta::Distancia_Total_Hasta(int point) const {
    int leg, inLeg;
    if (BuscaTramoPunto(point, leg, inLeg)) return Distancia_Total_Hasta_2(leg, inLeg - 1);
    return point < 0 ? 0 : Distancia_Total();
}

double TRuta::Distancia_Total_Hasta_2(int leg, int inLeg) const {
    return Distancia_hasta_wpt(leg) +
           (HayPolilinea_Tras_wpt(leg) ? LengthUpTo(*(*this)[leg].Polilinea, inLeg) : 0);
}

int TRuta::Posicion_Distancia(double metres) const {
    if (!(metres > 0) || !Numero()) return 0;
    if (metres >= Distancia_Total()) return NumeroPuntos() - 1;
    const auto before = std::ranges::upper_bound(FromStart(), metres, {}, &Progress::metres) - 1;
    const TBaliza& from = (*this)[int(before - FromStart().begin())];
    const auto vertices = std::views::iota(0, Vertices(from));
    const auto passed = [&](int vertex) {
        return LengthUpTo(*from.Polilinea, vertex) <= metres - before->metres;
    };
    const int reached = int(std::ranges::partition_point(vertices, passed) - vertices.begin());
    // This is the point ahead, not the one just passed. With vertices at 0, 100 and 250 metres,
    // 120 has passed two, so the third is given; a straight leg has none and gives the waypoint it
    // starts from.
    return before->points + std::min(reached + 1, Vertices(from));
}

bool TRuta::Localiza_Punto_Polilinea(int leg, const TPuntoCoord& position, TDatosBuscarPunto& search) {
    return HayPolilinea_Tras_wpt(leg) && (*this)[leg].Polilinea->Localiza_Punto_Polilinea(position, search);
}

bool TRuta::Localiza_Punto_Ruta(const TPuntoCoord& position, int& leg, int& vertex, int& next) {
    leg = vertex = next = -1;
    double least = std::numeric_limits<double>::infinity();
    for (int i = 0; i + 1 < Numero(); i++) {
        int near = -1;
        const TPuntoCoord *a = &(*this)[i].Coord, *b = &(*this)[i + 1].Coord;
        if (const TPolilineaCoords* path = (*this)[i].Polilinea.get()) {
            TDatosBuscarPunto search;
            search.flags = search.Vertices | search.Segments;
            search.dist_max = kPathSearchMetres;
            // A path that the search doesn't find within its reach drops its leg, whereas a
            // straight leg competes from any distance.
            if (!Localiza_Punto_Polilinea(i, position, search)) continue;
            near = search.idx_segmento >= 0 ? search.idx_segmento : search.idx_punto;
            a = &path->puntos[near];
            b = &path->puntos[std::min(near + 1, path->puntos.Numero() - 1)];
            // Done only now, as a and b had to be the ends of the nearest section; the caller gets
            // the nearest vertex if one was found.
            if (search.idx_punto >= 0) near = search.idx_punto;
        }
        const double distance = DistanceFromOrigin(Seen(position, *a), Seen(position, *b));
        if (distance >= least) continue;
        least = distance;
        leg = i;
        vertex = near;
        next = near < 0 ? -1 : near + 1;
    }
    return leg >= 0;
}

// The heading turns smoothly from the leg before and into the leg after.
bool TRuta::AlongLeg(int leg, double metres, TPuntoCoord& position, float& heading) {
    if (!HayPolilinea_Tras_wpt(leg)) return false;
    TRuta& route = *this;
    const auto vertexOr = [&](int i, int vertex, int waypoint) -> const TPuntoCoord& {
        // In a neighbour with at least two vertices, a negative number counts from the back: -2 of
        // 5 is vertex 3. Otherwise a waypoint is taken, clamped because the first and last legs
        // lack a neighbour.
        if (Existe(i) && Vertices(route[i]) > 1)
            return route[i].Polilinea->puntos[vertex < 0 ? Vertices(route[i]) + vertex : vertex];
        return route[std::clamp(waypoint, 0, Numero() - 1)].Coord;
    };
    return route[leg].Polilinea->Extrapola_Posicion(
        float(metres), position, heading, vertexOr(leg - 1, -2, leg - 1), vertexOr(leg + 1, 1, leg + 2));
}

bool TRuta::Extrapola_Posicion(float index, float distance, TPuntoCoord& position, float& heading) {
    int leg = TruncInt(std::floor(index));
    if (!Existe(leg)) return false;
    // The index may lag behind the distance. It moves on by one leg at most, and not past the last
    // leg.
    if (leg + 2 < Numero() && distance > Distancia_hasta_wpt(leg + 1)) leg++;
    return AlongLeg(leg, distance - Distancia_hasta_wpt(leg), position, heading);
}

// ---- Times

TTempsUTC TRuta::Hora__Salida() const { return TimeOf(*this, 0); }
TTempsUTC TRuta::Hora__Llegada() const { return TimeOf(*this, Numero() - 1); }

void TRuta::SetTemps(const TTempsUTC& start) {
    if (!roadPath || Numero() < 2) return;
    TTemps64_UTC now = start;
    for (int i = 0; i < Numero(); i++) {
        (*this)[i].Temps = now;
        if (roadPath->Existe(i)) now += (*roadPath)[i].leg.duration;
    }
}

bool TRuta::CalculaTiempos_Ruta(int leg, double toNext, TDifTemps& next, TDifTemps& end, float speed,
                                float) const {
    if (!roadPath || !roadPath->Existe(leg) || !roadPath->Existe(leg + 1)) return false;
    // The planned speed is held to at least 1 metre a second, as a stored 0 would divide by zero.
    // With 500 metres left at speed 10, next is 50 seconds; a further leg of 2000 metres makes end
    // 250.
    end = next = toNext / (speed > 0 ? speed : std::max((*roadPath)[leg].leg.speed, 1.f));
    for (int i = leg + 1; i < roadPath->Numero(); i++)
        end += speed > 0 ? (*roadPath)[i].leg.distance / speed : (*roadPath)[i].leg.duration;
    return true;
}

// The first leg whose times hold it; -1: none. They are taken to ascend.
int TRuta::LegAtTime(const TTempsUTC& t) const {
    const double seconds = t.Segs1970();
    const auto legs = std::views::iota(0, std::max(Numero() - 1, 0));
    // A time that equals a waypoint's belongs to the leg that ends there: with times 100, 200 and
    // 300, 200 is on leg 0.
    const auto leg =
        std::ranges::partition_point(legs, [&](int i) { return (*this)[i + 1].Temps < seconds; });
    return leg != legs.end() && (*this)[*leg].Temps <= seconds ? *leg : -1;
}

bool TRuta::Datos_Por_Tiempo(const TTempsUTC& t, TDatosPuntoTrack& data) {
    const int leg = LegAtTime(t);
    if (!HayPolilinea_Tras_wpt(leg)) return false;
    const TBaliza& from = (*this)[leg];
    const double seconds = (*this)[leg + 1].Temps - from.Temps;
    // Nearly equal times would make the speed on the leg enormous or infinite.
    if (seconds < kShortestLegSeconds) return false;
    data.speed = float(from.Polilinea->longitud / seconds);
    data.vario = data.bank = 0;
    const double metres = data.speed * (t.Segs1970() - from.Temps);
    data.distance = Distancia_hasta_wpt(leg) + metres;
    return AlongLeg(leg, metres, data.position, data.course);
}

void TRuta::Rew_Previus(TTempsUTC& t) {
    // Lands shortly before the start of the leg, so that the next call can go on to the leg
    // before. On the first leg the time stays.
    if (const int leg = LegAtTime(t); leg > 0) t = TimeOf(*this, leg) - TDifTemps(kRewindSeconds);
}

void TRuta::FF_Next(TTempsUTC& t) {
    if (const int leg = LegAtTime(t); leg >= 0) t = TimeOf(*this, leg + 1);
}
