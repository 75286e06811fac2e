/*
 * Cuts out of a map line the stretch that a link follows, and finds the point of a line nearest to
 * a place. The constructor copies and completes the line once. Stretch then has Passes find the
 * vertices that stand for each node and keeps the shortest way between them, measured in metres.
 * DistanciaPolyGr takes any vertices and compares squared degrees, so its distances can't be set
 * against those of Stretch.
 */
#include "routing/network/RoadShape.h"

#include "polylines/feature/TPolilineaCoords.h"
#include "routing/network/TDataCeldaNodos.h"

namespace {

constexpr double kMetresPerUnit = 40030174.0 / (1u << 31);
constexpr double kSamePlaceMetres = 1.5;
constexpr double kFarthestNodeMetres = 200;  // from its vertex, on the coarsest grid of a fast map

// Measures on the plane that touches the earth at one place.
class Ruler {
public:
    explicit Ruler(const TPuntoCoord& place) : across_(std::cos(place.Lat() * std::numbers::pi / 180)) {}

    double operator()(const TPuntoCoord& a, const TPuntoCoord& b) const {
        // The coordinates become doubles before they are subtracted, so that a large difference
        // can't overflow. Longitudes are narrowed by the cosine of the latitude.
        return vector2D((double(a.lon) - b.lon) * across_, double(a.lat) - b.lat).norma() * kMetresPerUnit;
    }

private:
    double across_;
};

// The nearest vertex of each time that the line passes the node.
std::vector<int> Passes(std::span<const TPuntoCoord> line, const TPuntoCoord& node, const Ruler& metres) {
    std::vector<double> distances(line.size());
    std::ranges::transform(line, distances.begin(), [&](const TPuntoCoord& p) { return metres(p, node); });
    // With the nearest vertex at 4 m the limit is 8 m; with one at 0.5 m it is 2 m. Neighbouring
    // vertices within the limit count as one pass. The line mustn't be empty, which Stretch sees
    // to.
    const double nearest = std::ranges::min(distances), limit = nearest + std::max(nearest, kSamePlaceMetres);
    std::vector<int> passes;
    for (int i = 0; nearest <= kFarthestNodeMetres && i < std::ssize(line); i++) {
        if (distances[i] > limit) continue;
        if (i == 0 || distances[i - 1] > limit)
            passes.push_back(i);
        else if (distances[i] < distances[passes.back()])
            passes.back() = i;
    }
    return passes;
}

}  // namespace

RoadShape::RoadShape(const TPolilineaCoords& line)
    : vertices(line.Vertices().begin(), line.Vertices().end()),
      name(line.nombre),
      layer(line.capa_id),
      tunnel(line.ext_routing && line.ext_routing->flags & TExtRoutingInfo::Tunnel) {
    // A closed line may leave out its last side; repeating the first vertex lets links follow that
    // too.
    if (line.IsClosedKind() && !vertices.empty() && vertices.front() != vertices.back())
        vertices.push_back(line.Vertices().front());
    if (const size_t end = name.View().find('|'); end != std::string_view::npos)
        name = std::string(name.View().substr(0, end)).c_str();
    for (TPuntoCoord& vertex : vertices) vertex = PlaceAt({vertex.lon, vertex.lat});
}

std::vector<TPuntoCoord> RoadShape::Stretch(const TPuntoCoord& a, const TPuntoCoord& b) const {
    if (vertices.size() < 2) return {};
    const Ruler metres(a);
    const int last = int(vertices.size()) - 1;
    const bool ring = last > 2 && metres(vertices.front(), vertices.back()) < kSamePlaceMetres;
    std::vector<TPuntoCoord> shortest;
    double least = HUGE_VAL;
    // Across the seam of a ring the vertices count on from its other end.
    const auto consider = [&](int from, int to) {
        std::vector<TPuntoCoord> way;
        double length = 0;
        // A way is given up as soon as it is no shorter than the best one.
        for (int i = from; length < least; i += from < to ? 1 : -1) {
            const TPuntoCoord& vertex = vertices[i > last ? i - last : i];
            if (!way.empty()) length += metres(way.back(), vertex);
            way.push_back(vertex);
            if (i == to) break;
        }
        if (length < least) least = length, shortest = std::move(way);
    };
    const std::vector<int> ends = Passes(vertices, b, metres);
    for (const int from : Passes(vertices, a, metres))
        for (const int to : ends) {
            consider(from, to);
            // On a ring the other way round is tried as well. With `last` 10, from 8 to 2 also
            // runs as 8 to 12, where 11 and 12 stand for vertices 1 and 2; vertex 0 is skipped, as
            // 10 is the same place.
            if (ring) from < to ? consider(from + last, to) : consider(from, to + last);
        }
    // One vertex alone means that both nodes fall on it, so the link becomes the straight line
    // between them.
    return shortest.size() == 1 ? std::vector{a, b} : shortest;
}

bool DistanciaPolyGr(std::span<const TPuntoCoord> line, const TPuntoCoord& point, double& distance2,
                     TPuntoCoord& nearest, float& position) {
    const vector2D p = DegreesOf(point);
    bool found = false;
    const auto consider = [&](const vector2D& place, float at) {
        if (Distancia2(p, place) >= distance2) return;
        distance2 = Distancia2(p, place), position = at, found = true;
        nearest.SetDegrees(place.x, place.y);
    };
    for (size_t i = 0; i < line.size(); i++) {
        const vector2D end = DegreesOf(line[i]), start = DegreesOf(line[i ? i - 1 : 0]), along = end - start;
        consider(end, float(i));
        const double share = (p - start) * along;
        // The foot of the perpendicular counts only inside the stretch. For the first vertex, or
        // two equal ones, `share` is 0, so nothing is divided by zero.
        if (share > 0 && share < along.norma2()) consider(start + along * (share / along.norma2()), i + 0.5f);
    }
    return found;
}
