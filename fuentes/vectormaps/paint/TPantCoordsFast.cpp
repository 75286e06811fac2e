/*
 * Carries the grid points of a cell's features over into the projection of a view. Each feature
 * becomes a Shape that marks its stretch of three parallel arrays: points, cuts and rings. Long
 * edges get points in between, so that they bend with the projection or follow the hills.
 */
#include "vectormaps/paint/TPantCoordsFast.h"

#include <map>

namespace {

constexpr int kLatticeStep = 128;  // of the cell's grid
constexpr double kVastCellMetres = 100000;

// Calls visit(x, y) where the edge crosses the lattice along its longer direction.
template <class Visit>
void DivideEdge(GridPoint a, GridPoint b, Visit visit) {
    const int dx = b.x - a.x, dy = b.y - a.y;
    const bool wide = std::abs(dx) > std::abs(dy);
    const int from = wide ? a.x : a.y, length = wide ? dx : dy;
    if (std::abs(length) <= kLatticeStep) return;
    const int step = length > 0 ? kLatticeStep : -kLatticeStep;
    // Neighbours that share an edge divide it at the same places, as the lattice belongs to the
    // cell. From 100 to 400 these are 128, 256 and 384; the way back gives the same in reverse.
    // The ends themselves are never visited.
    for (int at = (length > 0 ? from + kLatticeStep : from - 1) / kLatticeStep * kLatticeStep;
         std::abs(at - from) < std::abs(length); at += step) {
        const double share = double(at - from) / length;
        visit(a.x + dx * share, a.y + dy * share);
    }
}

// Far from its centre a projection may fold places over others: those don't come back where they were.
bool IsFaithful(const TProyeccion& view, const TPuntoCoord& place, const vector2D& p) {
    constexpr double kDegrees = 0.5;
    TPuntoCoord back;
    return view.Proyeccion_a_Coords(p, back, -1) && std::abs(back.Lat() - place.Lat()) < kDegrees &&
           std::abs(std::remainder(back.Lon() - place.Lon(), 360)) < kDegrees;
}

// Takes a polygon apart where a cut is walked there and back; -> how many rings. Such a way may cross what
// the polygon doesn't cover, and would be painted as a hairline.
int FindRings(const TDibVect& cell, const TPolilineaFast& f, std::vector<int16_t>& ringOfEdge) {
    ringOfEdge.assign(f.NumPunts, 0);
    if (!f.IsPolygon()) return 1;
    const std::span<const GridPoint> grid = cell.Points(f);
    const auto key = [](GridPoint p) { return p.x << 16 | p.y; };
    std::map<std::pair<int, int>, int> ways;  // walked once so far
    int16_t rings = 1;
    for (int i = 0; i < f.NumPunts; i++) {
        const GridPoint from = grid[i], to = grid[(i + 1) % f.NumPunts];
        if (from == to || !cell.IsCutEdge(f, i)) continue;
        const auto there = ways.find({key(to), key(from)});
        if (there == ways.end() || ringOfEdge[there->second]) {
            ways[{key(from), key(to)}] = i;
            continue;
        }
        // Only edges still in ring 0 are renumbered, so rings found inside keep their numbers. If
        // edge 6 walks back along edge 2, edges 3 to 5 become ring 1, and 2 and 6 get -1, which
        // belongs to no ring.
        std::replace(&ringOfEdge[there->second], &ringOfEdge[i], int16_t{0}, rings++);
        ringOfEdge[there->second] = ringOfEdge[i] = -1;
        ways.erase(there);
    }
    return rings;
}

}  // namespace

TPantCoordsFast::TPantCoordsFast(const TDibVect& cell, const MapPlane& plane, const TProyeccion& view,
                                 bool overHills)
    : projection(view.GetHandle()), overHills(overHills) {
    const bool samePlane = plane.IsThatOf(view), vast = cell.rect.Ancho() > kVastCellMetres;
    points.reserve(cell.points.size());
    shapes.reserve(cell.features.size());
    std::vector<int16_t> ringOfEdge;
    for (const TPolilineaFast& f : cell.features) {
        Shape shape;
        shape.rings = FindRings(cell, f, ringOfEdge);
        shape.first = int(points.size());
        const std::span<const GridPoint> grid = cell.Points(f);
        bool placed = true;
        for (int i = 0; i < f.NumPunts && placed; i++) {
            const bool cut = f.IsPolygon() && cell.IsCutEdge(f, i);
            const auto add = [&](double x, double y) {
                vector2D p = cell.ToProjected(x, y);
                // A single point that fails drops the whole feature.
                if (TPuntoCoord place; !samePlane)
                    placed &= plane.Unproject(p, place) && view.Coords_a_Proyeccion(place, p, -1) &&
                              (!vast || IsFaithful(view, place, p));
                if (int(points.size()) == shape.first) shape.box = {p, p};
                shape.box.Crece_Incluyendo(p.x, p.y);
                points.push_back(p);
                cutFollows.push_back(cut);
                ringOf.push_back(ringOfEdge[i]);
            };
            add(grid[i].x, grid[i].y);
            shape.hasCuts |= cut;
            // Buildings stay undivided, because their stored heights and texels are counted by
            // corner.
            if ((!samePlane || overHills) && f.building < 0 && (f.IsPolygon() || i + 1 < f.NumPunts))
                DivideEdge(grid[i], grid[(i + 1) % f.NumPunts], add);
        }
        // The arrays must shrink together, or the cuts and rings of later features would belong to
        // the wrong points. The shape itself remains, empty, so that shapes and features keep the
        // same index.
        if (!placed) points.resize(shape.first), cutFollows.resize(shape.first), ringOf.resize(shape.first);
        shape.count = int(points.size()) - shape.first;
        shapes.push_back(shape);
    }
}
