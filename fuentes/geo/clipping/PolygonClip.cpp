/*
 * Combines two polygons by difference, intersection, exclusive or or union through the Clipper
 * library, and slices a polygon into triangle strips. gpc_polygon_clip copies the operands without
 * their non-finite vertices, thins out what can't matter to the result, lays the rest on a
 * whole-number Grid and turns the library's tree back into contours. The strips build on it: a
 * union with nothing resolves the crossings, then a sweep from the lowest vertex upwards pairs
 * neighbouring sides. No state outlives a call.
 */
#include "geo/clipping/PolygonClip.h"

#include <algorithm>
#include <clipper.hpp>
#include <cmath>
#include <limits>
#include <map>

#include "geo/plane/TRectIGd.h"

namespace {
using Contours = std::vector<std::vector<vector2D>>;

// Without vertices that are no numbers.
Contours FiniteOnly(const gpc_polygon& polygon) {
    Contours out;
    for (const gpc_contour& contour : polygon) {
        auto& v = out.emplace_back(contour.vertex);
        // Rounding to the grid has no defined result for such a vertex, and an infinite one would
        // leave the box without a usable size.
        std::erase_if(v, [](const vector2D& p) { return !std::isfinite(p.x) || !std::isfinite(p.y); });
    }
    return out;
}

// Empty at first: everything lies outside of it.
struct Box : TRectIGd {
    static constexpr double kInf = std::numeric_limits<double>::infinity();
    // The sides are reversed, so a finite point is beyond all four. Against a box that never grew,
    // ForgetOutside keeps at most two vertices of a contour and then drops it.
    Box() : TRectIGd(kInf, -kInf, -kInf, kInf) {}
    void GrowRoom(const Contours& contours) {
        for (const auto& contour : contours)
            for (const vector2D& p : contour) Crece_Incluyendo(p.x, p.y);
    }
};

// Drops most vertices outside the box, which doesn't change what lies inside: where three in a row lie
// beyond the same side, the middle one is needless.
void ForgetOutside(Contours& contours, const TRectIGd& box) {
    auto beyond = [&](const vector2D& p) {
        return (p.x < box.left) | (p.x > box.right) << 1 | (p.y < box.bottom) << 2 | (p.y > box.top) << 3;
    };
    for (auto& contour : contours) {
        size_t kept = 0;
        int last = 0, beforeLast = 0;
        for (const vector2D& p : contour) {
            int side = beyond(p);
            // The vertex kept last gives way to this one; beforeLast stays, since the vertex it
            // describes is still there. For sides 0, 1, 1, 1, 0 the third 1 overwrites the second
            // and four vertices remain. A run isn't followed across the contour's end, which costs
            // a few needless vertices but no accuracy.
            if (last & beforeLast & side) {
                kept--;
            } else {
                beforeLast = last;
            }
            last = side;
            contour[kept++] = p;
        }
        contour.resize(kept);
    }
    std::erase_if(contours, [](const auto& contour) { return contour.size() < 3; });
}

// The library computes in whole numbers. They count from near the polygons' middle in steps of a power
// of two, so that vertices come back as they were, and stay below 2^50, where doubles still hold them.
class Grid {
public:
    explicit Grid(const TRectIGd& box) {
        // The extent is below 2^bits: 10 gives 4 bits and a step of 2^-46. The 1e-200 is for a box
        // of no size, which has no logarithm to take a step from.
        int bits = std::ilogb(std::max({box.Ancho(), box.Alto(), 1e-200})) + 1;
        step_ = std::ldexp(1.0, bits - 50);
        // A middle with few digits: differences from it are exact.
        double coarse = std::ldexp(1.0, bits);
        // For x from 10 to 20, coarse is 16 and the middle moves from 15 to 16, so offsets run
        // from -6 to 4. Rounding shifts the middle by at most half of coarse and the box reaches
        // less than another half from its centre, hence the bound of 2^50.
        middle_ = {std::round(box.Centro().x / coarse) * coarse,
                   std::round(box.Centro().y / coarse) * coarse};
    }

    ClipperLib::Paths ToGrid(const Contours& contours) const {
        ClipperLib::Paths paths(contours.size());
        for (size_t i = 0; i < contours.size(); i++) {
            paths[i].reserve(contours[i].size());
            for (const vector2D& p : contours[i])
                paths[i].emplace_back(std::llround((p.x - middle_.x) / step_),
                                      std::llround((p.y - middle_.y) / step_));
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
    double step_;
    vector2D middle_;
};
}  // namespace

bool gpc_polygon_clip(gpc_op op, const gpc_polygon& subject, const gpc_polygon& clip, gpc_polygon& result) {
    // Indexed by gpc_op, so the order has to follow that enum.
    constexpr ClipperLib::ClipType kOperation[] = {ClipperLib::ctDifference, ClipperLib::ctIntersection,
                                                   ClipperLib::ctXor, ClipperLib::ctUnion};
    // These copies are taken before result is cleared, which is what lets result be an operand.
    Contours a = FiniteOnly(subject), b = FiniteOnly(clip);
    Box aroundA, aroundB, around;
    // An intersection lies within both boxes, so each operand can be thinned by the other's. A
    // difference keeps the subject's far parts, so there only the clip is thinned; the other two
    // operations need everything.
    if (op == GPC_INT) {
        aroundB.GrowRoom(b);
        ForgetOutside(a, aroundB);
    }
    if (op == GPC_INT || op == GPC_DIFF) {
        aroundA.GrowRoom(a);
        ForgetOutside(b, aroundA);
    }
    around.GrowRoom(a);
    around.GrowRoom(b);
    result.clear();
    // Without a vertex the box is still reversed, and Grid would find no middle in it.
    if (a.empty() && b.empty()) return true;

    try {
        Grid grid(around);
        // The library turns outer contours anticlockwise by itself, hence the reversal. Without
        // ioPreserveCollinear it would drop vertices in the middle of straight edges.
        ClipperLib::Clipper clipper(ClipperLib::ioReverseSolution | ClipperLib::ioPreserveCollinear);
        clipper.AddPaths(grid.ToGrid(a), ClipperLib::ptSubject, true);
        clipper.AddPaths(grid.ToGrid(b), ClipperLib::ptClip, true);
        // A tree rather than plain paths, because only its nodes know whether they are holes.
        ClipperLib::PolyTree tree;
        if (!clipper.Execute(kOperation[op], tree, ClipperLib::pftEvenOdd)) return false;
        for (ClipperLib::PolyNode* node = tree.GetFirst(); node; node = node->GetNext())
            result.push_back(grid.Sale(*node));
        return true;
    } catch (const ClipperLib::clipperException&) {
        result.clear();
        return false;
    }
}

bool gpc_polygon_to_tristrip(const gpc_polygon& polygon, gpc_tristrip& strips) {
    strips.clear();
    gpc_polygon simple;  // without crossings
    // The sweep below relies on sides that meet only at vertices.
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
            // Level sides are left out: they bound no width, and X would divide by zero for them.
            if (a.y != b.y) sides.push_back(a.y < b.y ? Side{a, b} : Side{b, a});
        }
    std::sort(sides.begin(), sides.end(), [](const Side& a, const Side& b) { return a.low.y < b.low.y; });
    std::sort(levels.begin(), levels.end());
    levels.erase(std::unique(levels.begin(), levels.end()), levels.end());

    // Between two levels no sides end or cross: two and two they bound the inside. A pair that stays
    // together over several levels makes one strip.
    std::map<std::pair<const Side*, const Side*>, double> open;  // and where the strip began
    std::vector<const Side*> active;
    size_t next = 0;
    for (size_t i = 0; i < levels.size(); i++) {
        // At the topmost level no side remains active, so the strips still open are written out
        // there.
        double from = levels[i], to = i + 1 < levels.size() ? levels[i + 1] : from;
        std::erase_if(active, [&](const Side* s) { return s->high.y <= from; });
        while (next < sides.size() && sides[next].low.y <= from) active.push_back(&sides[next++]);
        // Sides that start from a common vertex have the same x at the level itself and only
        // differ further up, so they are compared halfway.
        std::sort(active.begin(), active.end(), [middle = (from + to) / 2](const Side* a, const Side* b) {
            return a->X(middle) < b->X(middle);
        });
        std::map<std::pair<const Side*, const Side*>, double> still;
        for (size_t k = 0; k + 1 < active.size(); k += 2) {
            std::pair pair(active[k], active[k + 1]);
            auto known = open.find(pair);
            still[pair] = known == open.end() ? from : known->second;
            if (known != open.end()) open.erase(known);
        }
        // What is left in open found no partner at this level and ends here. Its corners go left,
        // right, left, right, as a strip needs them. At a tip two coincide and one is skipped: the
        // triangle (0,0), (4,0), (2,2) gives three vertices.
        for (const auto& [pair, began] : open) {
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
