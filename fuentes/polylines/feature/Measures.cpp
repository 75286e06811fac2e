/*
 * Measures polylines in metres and finds positions and headings along them. Placement mostly works
 * on `longitudes`, the running distance at each vertex: Calcula_Longitud_Tramos() prepares it,
 * SegmentAt() finds the segment and the Between functions interpolate in it. Kilometre searches
 * instead walk the vertices from a post, whose value is kept in the vertices' auxiliary data.
 */
#include <numbers>

#include "base/TRegistroUsuario.h"
#include "geo/positions/Distances.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {

using Line = std::span<const TPuntoCoord>;

constexpr double kFullTurn = 2 * std::numbers::pi;
constexpr double kShortestSegment = 0.1;  // metres; nothing is placed within a shorter one
constexpr double kNoKilometre = -1;

// Kilometre 0 is a valid post, so the limit lies just below zero; kNoKilometre falls under it.
bool HasKilometre(const TPuntoCoord& p) { return p.GetDatoAux(TPolilineaCoords::kKilometreValues) > -0.01; }

// `share` 0 is at a, 1 at b. The rest comes from b.
TPuntoCoord Between(const TPuntoCoord& a, const TPuntoCoord& b, double share) {
    TPuntoCoord p = b;
    // Calculated in double because the difference of two int32_t coordinates can overflow.
    p.lon = int32_t(std::lround(a.lon + (double(b.lon) - a.lon) * share));
    p.lat = int32_t(std::lround(a.lat + (double(b.lat) - a.lat) * share));
    return p;
}

TPuntoCoord BetweenWithAltitude(const TPuntoCoord& a, const TPuntoCoord& b, double share) {
    TPuntoCoord p = Between(a, b, share);
    p.alt = float(a.alt + (b.alt - a.alt) * share);
    // Drops the auxiliary data copied from b; otherwise the new point could pass for a kilometre
    // post.
    p.SetAux(TPuntoCoord().Aux());
    return p;
}

// The first segment that reaches the distance; the last one when none does. There must be one.
int SegmentAt(std::span<const float> lengths, double distance) {
    // With lengths 0, 100, 250, a distance of 100 gives segment 0 and 120 gives segment 1. Leaving
    // the last entry out of the search makes larger distances end in the last segment.
    return int(std::lower_bound(lengths.begin() + 1, lengths.end() - 1, distance) - lengths.begin()) - 1;
}

double BearingOr(const TPuntoCoord& from, const TPuntoCoord& to, double fallback) {
    constexpr double kTooNear = 5;
    return from.Rellenado() && to.Rellenado() && Distancia(from, to) > kTooNear
               ? Demora_Coords(from, to, false)
               : fallback;
}

// From heading a towards b, the short way round.
double Turn(double a, double b, double share) {
    // remainder() yields at most half a turn either way: in degrees, from 350 to 10 is +20, not
    // -340. The next line brings the result back to between 0 and a full turn.
    const double heading = a + std::remainder(b - a, kFullTurn) * share;
    return heading - kFullTurn * std::floor(heading / kFullTurn);
}

bool Walk(Line line, double metres, TPuntoCoord& position) {
    for (size_t i = 1; i < line.size() && metres >= 0; i++) {
        const double step = Distancia(line[i - 1], line[i]);
        // Strictly less, so a distance equal to the whole line fails and `position` stays
        // unchanged. The second test avoids dividing by a tiny step.
        if (metres < step && step > 0.001) {
            position = Between(line[i - 1], line[i], metres / step);
            return true;
        }
        metres = std::max(metres - step, 0.0);
    }
    return false;
}

}  // namespace

float TPolilineaCoords::Calcula_Longitud(bool withAltitudes) {
    constexpr float kLowestGround = -1000;
    const Line line = Vertices();
    double total = 0;
    // Going ring by ring leaves out the jump from one ring to the next.
    ForEachRing([&](int first, int count) {
        for (int i = first + 1; i < first + count; i++) {
            const TPuntoCoord &a = line[i - 1], &b = line[i];
            // A segment counts its climb only if both ends have a plausible altitude: 30 m flat
            // and 40 m up give 50 m.
            const bool climbs = withAltitudes && a.alt > kLowestGround && b.alt > kLowestGround;
            const double flat = Distancia(a, b);
            total += climbs ? std::hypot(flat, b.alt - a.alt) : flat;
        }
    });
    return longitud = float(total);
}

double TPolilineaCoords::Perimeter() const {
    const Line line = Vertices();
    double total = 0;
    ForEachRing([&](int first, int count) {
        // The modulo adds the closing side: with 4 vertices the last step runs from 3 back to 0.
        for (int i = 0; i < count; i++) total += Distancia(line[first + i], line[first + (i + 1) % count]);
    });
    return total;
}

void TPolilineaCoords::MeasureSegments() {
    const Line line = Vertices();
    longitudes = std::make_unique<VectorQ<float>>(int(line.size()), 1, true, true);
    double total = 0;
    for (size_t i = 0; i < line.size(); i++) {
        if (i) total += Distancia(line[i - 1], line[i]);
        // Steps of 100 and 150 m give 0, 100, 250. Summing in double keeps float rounding from
        // building up.
        longitudes->Anyade() = float(total);
    }
    longitud = float(total);
}

void TPolilineaCoords::Calcula_Longitud_Tramos(unsigned short) {
    // Compares counts only, so moving a vertex in place doesn't cause a new measurement here.
    if (!longitudes || int(longitudes->Block().size()) != puntos.Numero()) MeasureSegments();
}

double TPolilineaCoords::Longitud_Tramo(int from, int to) const {
    // Doesn't build the table itself: without a prior Calcula_Longitud_Tramos() the result may be
    // 0.
    if (!longitudes || !longitudes->Existe(from) || !longitudes->Existe(to)) return 0;
    return double((*longitudes)[to]) - (*longitudes)[from];
}

double TPolilineaCoords::RumboPunto(int fromEnd, float distance) const {
    constexpr float kUsualDistance = 20, kTooShort = 0.5;
    const Line line = Vertices();
    const int last = int(line.size()) - 1;
    if (last < 1) return 0;
    if (distance < 0) distance = kUsualDistance;
    if (!fromEnd) {
        // Distances are straight from the end vertex, not along the line. At the start the result
        // is the bearing of the segment that reaches the distance; at the end it is that of the
        // chord to the last vertex.
        int i = 1;
        while (i < last && Distancia(line[0], line[i]) < distance) i++;
        return Demora_Coords(line[i - 1], line[i], false);
    }
    if (distance == 0) return 0;
    int i = last - 1;
    while (i > 0 && Distancia(line[i], line[last]) < distance) i--;
    return Distancia(line[i], line[last]) < kTooShort ? 0 : Demora_Coords(line[i], line[last], false);
}

bool TPolilineaCoords::Extrapola_Posicion(float distance, TPuntoCoord& position, float& heading,
                                          const TPuntoCoord& before, const TPuntoCoord& after) {
    const Line line = Vertices();
    if (line.size() < 2) return false;
    Calcula_Longitud_Tramos();
    const std::span<const float> lengths = longitudes->Block();
    // Written as a negation so that NaN is rejected too.
    if (!(distance >= 0 && distance <= lengths.back())) return false;

    const int i = SegmentAt(lengths, distance);
    const double own = Demora_Coords(line[i], line[i + 1], false), length = lengths[i + 1] - lengths[i];
    if (length < kShortestSegment) {
        position = line[i];
        heading = float(own);
        return true;
    }
    const double share = (distance - lengths[i]) / length;
    // The heading turns gradually, to avoid a jump at vertices. Coming from 0 degrees into a
    // segment of 90, it is 45 at the start, 67.5 at a quarter and 90 in the middle; the second
    // half turns towards the next segment. `before` and `after` stand in beyond the line's ends.
    if (share < 0.5)
        heading = float(Turn(BearingOr(i ? line[i - 1] : before, line[i], own), own, share + 0.5));
    else
        heading = float(Turn(own, BearingOr(line[i + 1], i + 2 < int(line.size()) ? line[i + 2] : after, own),
                             share - 0.5));
    position = BetweenWithAltitude(line[i], line[i + 1], share);
    return true;
}

void TPolilineaCoords::CopiaTramoA(TPolilineaCoords& target, float from, float to) {
    constexpr double kSlack = 0.01;
    Calcula_Longitud_Tramos();
    const Line line = Vertices();
    const std::span<const float> lengths = longitudes->Block();
    // The slack makes vertices lying exactly at `from` or `to` count as inside. With lengths 0,
    // 100, 250, a piece from 50 to 150 has a cut at 49.99, the vertex at 100 and a cut at 150.01.
    const double start = from - kSlack, end = to + kSlack;
    if (line.empty() || !(start < end) || end <= 0 || start >= lengths.back()) return;

    std::vector<TPuntoCoord> piece;
    const auto addPlace = [&](double distance) {
        const int i = SegmentAt(lengths, distance);
        const double length = lengths[i + 1] - lengths[i];
        if (length > kSlack)
            piece.push_back(BetweenWithAltitude(line[i], line[i + 1], (distance - lengths[i]) / length));
    };
    if (start >= 0) addPlace(start);
    for (size_t i = std::ranges::upper_bound(lengths, start) - lengths.begin();
         i < line.size() && lengths[i] < end; i++)
        piece.push_back(line[i]);
    if (end <= lengths.back()) addPlace(end);
    target.InsertVertices(target.puntos.Numero(), piece);
    target.VerticesChanged();
}

bool TPolilineaCoords::Get_Coords_Pk(double kilometre, TPuntoCoord& position) {
    const Line line = Vertices();
    for (size_t i = tipo_dato_aux == kKilometreValues ? line.size() : 0; i-- > 0;) {
        const double post = line[i].GetDatoAux(kKilometreValues);
        // Searching backwards finds the last post not beyond the kilometre: for 12.3 with posts 10
        // and 12, the walk goes 300 m on from 12. If that fails, the distance is taken from the
        // line's start.
        if (!HasKilometre(line[i]) || post > kilometre) continue;
        if (Walk(line.subspan(i), (kilometre - post) * 1000, position)) return true;
        break;
    }
    return Walk(line, kilometre * 1000, position);
}

bool TPolilineaCoords::Get_Coords_Prop_Geocoding(float fraction, bool, TPuntoCoord& position) {
    const Line line = Vertices();
    if (line.empty()) return false;
    position = line[0];
    if (!(fraction >= 0.00001f) || line.size() == 1) return true;
    Calcula_Longitud_Tramos();
    const std::span<const float> lengths = longitudes->Block();
    const float target = fraction * lengths.back();
    // Half of lengths 0, 100, 250 is 125, which lies in segment 1 at 25/150 of its length.
    const int i = SegmentAt(lengths, target);
    const double length = lengths[i + 1] - lengths[i];
    position = line[i + 1];
    if (length < kShortestSegment) return true;
    position = Between(line[i], line[i + 1], (target - lengths[i]) / length);
    position.alt = 0;
    return true;
}

bool TPolilineaCoords::KilometrePostAt(int vertex, int& post, double& metresPast) const {
    if (tipo != POLIL__LINEA || !EsModoProto() || !puntos.Existe(vertex)) return false;
    const Line line = Vertices();
    const auto isPost = [&](int i) { return tipo_dato_aux == kKilometreValues && HasKilometre(line[i]); };
    metresPast = 0;
    // Goes back to the nearest post, adding up the metres. Without one it stops at the first
    // vertex, and the post is 0.
    for (; vertex > 0 && !isPost(vertex); vertex--) metresPast += Distancia(line[vertex - 1], line[vertex]);
    post = isPost(vertex) ? TruncInt(line[vertex].GetDatoAux(kKilometreValues) + 0.001) : 0;
    return true;
}

void TPolilineaCoords::SetTipoDatoAux(int kind) {
    // Setting the same kind again must not erase kilometres already entered.
    if (kind != kKilometreValues || tipo_dato_aux == kKilometreValues) return;
    tipo_dato_aux = kKilometreValues;
    // Marks the vertices as having no post, so earlier auxiliary values aren't read as kilometres.
    for (TPuntoCoord& p : Vertices()) p.SetDatoAux(kKilometreValues, kNoKilometre);
}
