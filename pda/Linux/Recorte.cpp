/*
 * Combines polygons through Clipper and cuts a polygon into triangle strips. Both operands of an
 * operation share one grid: their vertices go in as whole numbers, and the resulting contours come
 * back by the same step and middle. The strip maker first unites its polygon with an empty one,
 * then sweeps upwards from vertex height to vertex height, pairing sides from left to right.
 */
#include "geo/Recorte.h"

#include <algorithm>
#include <clipper.hpp>
#include <cmath>
#include <map>

#include "geo/RectIGd.h"

namespace {
// The library computes in whole numbers. They count from near the polygons' middle in steps of a power
// of two, so that vertices come back as they were, and stay below 2^50, where doubles still hold them.
class Rejilla {
public:
    Rejilla(const gpc_polygon& a, const gpc_polygon& b) {
        bool first = true;
        TRectIGd box;
        for (const gpc_polygon* p : {&a, &b})
            for (const gpc_contour& contour : *p)
                for (const vector2D& v : contour.vertex) {
                    if (!Finito(v)) continue;
                    if (std::exchange(first, false)) box = {v, v};
                    box.Crece_Incluyendo(v.x, v.y);
                }
        // A single point has no size, and zero has no usable logarithm; hence the tiny least size.
        double size = std::max({box.Ancho(), box.Alto(), 1e-200});
        // Example for x from 2200 to 3200: size 1000 gives bits 10, a step of 2^-40 and a coarse
        // of 1024. The centre 2700 rounds to 3072, so 3200 becomes 128 * 2^40 = 2^47. Half of
        // coarse plus half the size stays below 2^bits, hence below 2^50 steps.
        int bits = std::ilogb(size) + 1;
        step_ = std::ldexp(1.0, bits - 50);
        // A middle with few digits: differences from it are exact.
        double coarse = std::ldexp(1.0, bits);
        middle_ = {std::round(box.Centro().x / coarse) * coarse,
                   std::round(box.Centro().y / coarse) * coarse};
    }

    ClipperLib::Paths Entra(const gpc_polygon& polygon) const {
        // Contours keep their places; hole flags are left behind, since the fill rule works holes
        // out anew.
        ClipperLib::Paths paths(polygon.size());
        for (size_t i = 0; i < polygon.size(); i++) {
            paths[i].reserve(polygon[i].vertex.size());
            for (const vector2D& v : polygon[i].vertex)
                if (Finito(v))
                    paths[i].emplace_back(std::llround((v.x - middle_.x) / step_),
                                          std::llround((v.y - middle_.y) / step_));
        }
        return paths;
    }
    gpc_contour Sale(const ClipperLib::PolyNode& node) const {
        gpc_contour contour;
        contour.hole = node.IsHole();
        contour.vertex.reserve(node.Contour.size());
        for (const ClipperLib::IntPoint& p : node.Contour)
            contour.vertex.emplace_back(middle_.x + double(p.X) * step_, middle_.y + double(p.Y) * step_);
        return contour;
    }

private:
    static bool Finito(const vector2D& v) { return std::isfinite(v.x) && std::isfinite(v.y); }

    double step_;
    vector2D middle_;
};
}  // namespace

bool gpc_polygon_clip(gpc_op op, const gpc_polygon& subject, const gpc_polygon& clip, gpc_polygon& result) {
    // Indexed by op, so the order must follow the values of gpc_op.
    constexpr ClipperLib::ClipType OPERATION[] = {ClipperLib::ctDifference, ClipperLib::ctIntersection,
                                                  ClipperLib::ctXor, ClipperLib::ctUnion};
    // Built apart, so result may be the same object as subject or clip; it is overwritten even on
    // failure.
    gpc_polygon out;
    bool done = false;
    try {
        Rejilla grid(subject, clip);
        ClipperLib::Clipper clipper(ClipperLib::ioReverseSolution | ClipperLib::ioPreserveCollinear);
        clipper.AddPaths(grid.Entra(subject), ClipperLib::ptSubject, true);
        clipper.AddPaths(grid.Entra(clip), ClipperLib::ptClip, true);
        ClipperLib::PolyTree tree;
        // Even-odd: a contour within another is a hole, and one within that is solid again,
        // whatever their order or direction.
        done = clipper.Execute(OPERATION[op], tree, ClipperLib::pftEvenOdd);
        for (ClipperLib::PolyNode* node = tree.GetFirst(); node; node = node->GetNext())
            out.push_back(grid.Sale(*node));
    } catch (const ClipperLib::clipperException&) {
        done = false;
        out.clear();
    }
    result = std::move(out);
    return done;
}

bool gpc_polygon_to_tristrip(const gpc_polygon& polygon, gpc_tristrip& strips) {
    strips.clear();
    gpc_polygon simple;  // without crossings
    if (!gpc_polygon_clip(GPC_UNION, polygon, {}, simple)) return false;

    struct Side {
        vector2D low, high;
        double X(double y) const { return low.x + (high.x - low.x) * ((y - low.y) / (high.y - low.y)); }
    };
    std::vector<Side> sides;
    std::vector<double> levels;
    for (const gpc_contour& contour : simple)
        for (size_t i = 0; i < contour.vertex.size(); i++) {
            const vector2D &a = contour.vertex[i], &b = contour.vertex[(i + 1) % contour.vertex.size()];
            levels.push_back(a.y);
            // Level sides bound nothing between two levels, and X() would divide by zero for them.
            if (a.y != b.y) sides.push_back(a.y < b.y ? Side{a, b} : Side{b, a});
        }
    std::sort(sides.begin(), sides.end(), [](const Side& a, const Side& b) { return a.low.y < b.low.y; });
    std::sort(levels.begin(), levels.end());
    levels.erase(std::unique(levels.begin(), levels.end()), levels.end());

    // Between two levels no sides end or cross: two and two they bound the inside. A pair that stays
    // together over several levels makes one strip.
    std::map<std::pair<const Side*, const Side*>, double> open;  // and where the strip began
    // Both maps and this list point into sides, which must not change from here on.
    std::vector<const Side*> active;
    size_t next = 0;
    for (size_t i = 0; i < levels.size(); i++) {
        // At the topmost level every side has ended: active becomes empty and the last loop closes
        // all strips left.
        double from = levels[i], to = i + 1 < levels.size() ? levels[i + 1] : from;
        std::erase_if(active, [&](const Side* s) { return s->high.y <= from; });
        while (next < sides.size() && sides[next].low.y <= from) active.push_back(&sides[next++]);
        // Compared halfway up, since sides that meet at a vertex have the same x there.
        std::sort(active.begin(), active.end(), [middle = (from + to) / 2](const Side* a, const Side* b) {
            return a->X(middle) < b->X(middle);
        });
        std::map<std::pair<const Side*, const Side*>, double> still;
        for (size_t k = 0; k + 1 < active.size(); k += 2) {
            std::pair pair(active[k], active[k + 1]);
            // A pair known from the level below keeps its beginning and leaves open; what stays in
            // open ended at this level.
            auto known = open.find(pair);
            still[pair] = known == open.end() ? from : known->second;
            if (known != open.end()) open.erase(known);
        }
        for (const auto& [pair, began] : open) {
            // Left and right in turn, bottom then top. For the triangle (0,0), (4,0), (0,3) the
            // points are (0,0), (4,0), (0,3) and (0,3) again; the repeated one is dropped and
            // three remain.
            std::vector<vector2D> strip;
            for (vector2D v : {vector2D(pair.first->X(began), began), vector2D(pair.second->X(began), began),
                               vector2D(pair.first->X(from), from), vector2D(pair.second->X(from), from)})
                if (strip.empty() || distancia(strip.back(), v) > 0) strip.push_back(v);
            if (strip.size() > 2) strips.push_back(std::move(strip));
        }
        open = std::move(still);
    }
    return true;
}
