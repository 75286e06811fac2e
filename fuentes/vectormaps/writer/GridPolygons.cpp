/*
 * Turns the polygons of a cell into single rings of grid points. Gather takes them island by
 * island: each is rounded to the grid, joined to its holes and marked where its cuts end. A ring
 * that is still too long has its island halved across the longer side of its box, and both halves
 * go through Gather again. The line of each halving is passed down in Cuts, so that edges along it
 * are known as no outline.
 */
#include "vectormaps/writer/GridPolygons.h"

namespace {

using Ring = std::vector<GridPoint>;

struct Vertex {
    GridPoint at;
    bool cutFollows = false;  // the edge to the next one
};

// The lines of the grid along which a polygon was cut for its length.
struct Cuts {
    // In steps of the grid, and compared exactly.
    std::vector<int> columns, rows;

    bool Along(GridPoint a, GridPoint b) const {
        return (a.x == b.x && std::ranges::count(columns, a.x)) ||
               (a.y == b.y && std::ranges::count(rows, a.y));
    }
};

// Counts the edges that a ray from `p` towards greater x crosses; an odd number means inside. The
// test of the y values takes a shared corner once and passes over level edges, so the division is
// never by zero.
bool Surrounds(const std::vector<vector2D>& ring, const vector2D& p) {
    bool inside = false;
    vector2D a = ring.back();
    for (const vector2D& b : ring) {
        if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (p.y - a.y) / (b.y - a.y) * (b.x - a.x))
            inside = !inside;
        a = b;
    }
    return inside;
}

// Each outer ring, followed by its holes.
std::vector<gpc_polygon> Islands(const gpc_polygon& rings) {
    std::vector<gpc_polygon> islands;
    std::vector<TRectIGd> boxes;
    for (const gpc_contour& ring : rings)
        if (!ring.hole && ring.vertex.size() >= 3)
            islands.push_back({ring}), boxes.push_back(BoxOf(ring.vertex));
    for (const gpc_contour& ring : rings) {
        if (!ring.hole || ring.vertex.size() < 3) continue;
        // A corner of a hole may touch the ring around it, where the test could go either way; the
        // middle of an edge is less apt to.
        const vector2D probe = (ring.vertex[0] + ring.vertex[1]) / 2;
        // Islands may lie in the holes of others, so the narrowest one around the probe is taken.
        // With a single island its box is enough. A hole without an owner is dropped.
        int owner = -1;
        for (int i = 0; i < int(islands.size()); i++) {
            if (!boxes[i].Contains(probe) || (owner >= 0 && boxes[i].Ancho() > boxes[owner].Ancho()))
                continue;
            if (islands.size() == 1 || Surrounds(islands[i][0].vertex, probe)) owner = i;
        }
        if (owner >= 0) islands[owner].push_back(ring);
    }
    return islands;
}

// Empty when less than a triangle is left.
std::vector<Vertex> Quantised(const gpc_contour& ring, const TDibVect& cell, const Cuts& cuts) {
    std::vector<Vertex> out;
    for (const vector2D& p : ring.vertex)
        if (const GridPoint at = cell.ToGrid(p); out.empty() || out.back().at != at) out.push_back({at});
    // The ring closes by itself, so a last point equal to the first would be an edge of no length.
    // Callers pass rings of three points or more, so `out` has at least one here.
    if (out.front().at == out.back().at) out.pop_back();
    if (out.size() < 3) return {};
    for (size_t i = 0; i < out.size(); i++)
        out[i].cutFollows = cuts.Along(out[i].at, out[(i + 1) % out.size()].at);
    return out;
}

// With the ring A B C and the holes P Q R and S T U, the path is A B C, A, P Q R P, A, S T U S.
// The ways A-P, P-A, A-S and the closing S-A are cuts. An island that vanishes on the grid takes
// its holes with it.
std::vector<Vertex> WithHoles(const gpc_polygon& island, const TDibVect& cell, const Cuts& cuts) {
    std::vector<Vertex> path = Quantised(island[0], cell, cuts);
    if (path.empty()) return path;
    const Vertex door{path[0].at, true};
    for (const gpc_contour& ring : std::span(island).subspan(1)) {
        std::vector<Vertex> hole = Quantised(ring, cell, cuts);
        if (hole.empty()) continue;
        // A hole that begins at the door would make a way of no length. Its next point is a
        // different one, as Quantised leaves no equal neighbours.
        if (hole[0].at == door.at) std::ranges::rotate(hole, hole.begin() + 1);
        path.push_back(door);
        path.insert(path.end(), hole.begin(), hole.end());
        path.push_back({hole[0].at, true});
    }
    return path;
}

// The ends of cuts are stored twice. A true edge between two such ends gets a point in its middle.
Ring WithMarks(const std::vector<Vertex>& path) {
    const size_t count = path.size();
    const auto endsCut = [&](size_t i) {
        return path[i % count].cutFollows || path[(i + count - 1) % count].cutFollows;
    };
    Ring ring;
    for (size_t i = 0; i < count; i++) {
        const GridPoint a = path[i].at, b = path[(i + 1) % count].at;
        ring.insert(ring.end(), 1 + endsCut(i), a);
        // Two doubled ends stand for a cut, so an outline edge between them needs a single point
        // to tell it apart: A A M B B.
        if (endsCut(i) && endsCut(i + 1) && !path[i].cutFollows)
            ring.push_back({uint16_t((a.x + b.x) / 2), uint16_t((a.y + b.y) / 2)});
    }
    return ring;
}

void Gather(const gpc_polygon& rings, const TDibVect& cell, const Cuts& cuts, std::vector<Ring>& out) {
    for (const gpc_polygon& island : Islands(rings)) {
        Ring ring = WithMarks(WithHoles(island, cell, cuts));
        // Counted with the marks and the ways to the holes, as these are stored too.
        if (ring.size() <= TPolilineaFast::kMostPoints) {
            if (!ring.empty()) out.push_back(std::move(ring));
            continue;
        }
        TRectIGd first = BoxOf(island[0].vertex);
        const GridPoint low = cell.ToGrid({first.left, first.bottom}),
                        high = cell.ToGrid({first.right, first.top});
        // Such a box can't be halved: between 10 and 11 the middle is 10 again, and the recursion
        // would not end.
        if (std::max(high.x - low.x, high.y - low.y) < 2) continue;  // a scribble within one step of the grid
        const int column = (low.x + high.x) / 2, row = (low.y + high.y) / 2;
        TRectIGd second = first;
        Cuts more = cuts;
        if (high.x - low.x > high.y - low.y)
            first.right = second.left = cell.ToProjected(column, row).x, more.columns.push_back(column);
        else
            first.top = second.bottom = cell.ToProjected(column, row).y, more.rows.push_back(row);
        for (const TRectIGd& half : {first, second}) Gather(PartInside(island, half), cell, more, out);
    }
}

}  // namespace

std::vector<std::vector<GridPoint>> GridPolygons(const gpc_polygon& rings, const TDibVect& cell) {
    std::vector<Ring> out;
    Gather(rings, cell, {}, out);
    return out;
}

TRectIGd BoxOf(std::span<const vector2D> points) {
    TRectIGd box(points[0], points[0]);
    for (const vector2D& p : points) box.Crece_Incluyendo(p.x, p.y);
    return box;
}

TRectIGd BoxOf(const gpc_polygon& rings) {
    TRectIGd box = BoxOf(rings[0].vertex);
    for (const gpc_contour& ring : std::span(rings).subspan(1)) box.Crece_Incluyendo(BoxOf(ring.vertex));
    return box;
}

// The answer may have more rings than went in, or none. Its hole flags are what Islands goes by.
gpc_polygon PartInside(const gpc_polygon& rings, const TRectIGd& rect) {
    gpc_polygon window(1), part;
    window[0].vertex.resize(4);
    rect.Exporta_Perimetro(window[0].vertex.data());
    gpc_polygon_clip(GPC_INT, rings, window, part);
    return part;
}
