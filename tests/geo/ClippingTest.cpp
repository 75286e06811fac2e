/*
 * Checks polygon clipping and what builds on it (removing holes, triangle strips, inflating), then
 * the clipping of lines and rings to a window. Results are judged mainly by area and number of
 * contours, because the order and starting point of the corners are up to the clipper. The helpers
 * build rectangles with y pointing up, so top is the larger number.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "geo/clipping/Tgpc_polygon.h"
#include "geo/clipping/WindowClip.h"
#include "support/Near.h"

namespace {
// Sums half the cross product of neighbouring corners, the modulo closing the ring. The result is
// positive for counterclockwise rings, negative for clockwise ones and zero for an empty one.
double Area(const std::vector<vector2D>& v) {
    double area = 0;
    for (size_t i = 0; i < v.size(); i++) area += Producto_Vectorial(v[i], v[(i + 1) % v.size()]) / 2;
    return area;
}

// Outer contours run clockwise and holes the other way, so the sum is the area without the holes.
double Area(const Tgpc_polygon& p) {
    double area = 0;
    for (const gpc_contour& c : p.polygon) area -= Area(c.vertex);
    return area;
}

Tgpc_polygon Rect(double left, double right, double top, double bottom) {
    Tgpc_polygon p;
    p.CreaRect({left, right, top, bottom});
    return p;
}

// The first less all the others.
Tgpc_polygon WithHoles(Tgpc_polygon p, std::initializer_list<Tgpc_polygon> holes) {
    // The polygon is both operand and result, so this also relies on the clipper allowing that.
    for (const Tgpc_polygon& hole : holes) EXPECT_TRUE(gpc_polygon_clip(GPC_DIFF, p, hole, p));
    return p;
}
}  // namespace

TEST(Clipping, Operations) {
    // Two squares of 10 that share a quarter, in the metres of a projection.
    Tgpc_polygon a = Rect(450000, 450010, 4600010, 4600000), b = Rect(450005, 450015, 4600015, 4600005), out;
    // Each square has 100 and they share 25: the difference is 75, the union 175, and the
    // exclusive or 150 in two separate contours.
    for (auto [op, area, contours] :
         {std::tuple(GPC_DIFF, 75, 1), {GPC_INT, 25, 1}, {GPC_XOR, 150, 2}, {GPC_UNION, 175, 1}}) {
        ASSERT_TRUE(gpc_polygon_clip(op, a, b, out));
        EXPECT_NEAR(Area(out), area, 1e-6) << op;
        EXPECT_EQ(out.Num_Contours(), contours) << op;
    }
    // Operands that do not meet are no failure: the call succeeds with an empty result.
    ASSERT_TRUE(gpc_polygon_clip(GPC_INT, a, Rect(0, 1, 1, 0), out));
    EXPECT_EQ(out.Num_Contours(), 0);
}

// A building inside its map cell comes back with the very same corners, straight ones too.
TEST(Clipping, KeepsVertices) {
    Tgpc_polygon house, out;
    int five = 5;
    house.Crea(1, &five);
    // The second corner lies on the straight line between its neighbours, so a clipper that tidies
    // up such points would lose it.
    const vector2D corners[] = {{2.123456789012345, 41.39},
                                {2.1235, 41.39},
                                {2.1236, 41.39},
                                {2.1236, 41.3912345},
                                {2.12345, 41.391}};
    for (int i = 0; i < 5; i++) house.Anyade(0, i, corners[i]);
    ASSERT_TRUE(gpc_polygon_clip(GPC_INT, house, Rect(2, 3, 42, 41), out));
    ASSERT_EQ(out.Num_Contours(), 1);
    ASSERT_EQ(out.Num_Points(0), 5);
    for (const vector2D& corner : corners) {
        // The result may start at another corner or run the other way, so each corner is sought
        // among all the points.
        double nearest = 1;
        for (int i = 0; i < 5; i++) {
            vector2D p;
            out.GetPoint(0, i, p);
            nearest = std::min(nearest, distancia(p, corner));
        }
        // Doubles near 41 lie 7e-15 apart, so this leaves room for hardly more than the last bit.
        EXPECT_LT(nearest, 1e-14);
    }
}

TEST(Clipping, DamagedCoordinatesAreLeftOut) {
    Tgpc_polygon p = Rect(0, 10, 10, 0), out;
    // Put straight into the contour. Once both points are dropped the square of 10 remains, and it
    // shares 5 by 5 with the window.
    p.polygon[0].vertex.push_back({std::nan(""), 5});
    p.polygon[0].vertex.push_back({INFINITY, 5});
    ASSERT_TRUE(gpc_polygon_clip(GPC_INT, p, Rect(5, 20, 20, 5), out));
    EXPECT_NEAR(Area(out), 25, 1e-9);
}

TEST(Clipping, PiecesWithoutHoles) {
    VectorP<Tgpc_polygon> list;
    list.Anyade(new Tgpc_polygon(Rect(0, 5, 5, 0)));
    list.Anyade(new Tgpc_polygon(WithHoles(Rect(0, 10, 10, 0), {Rect(4, 6, 6, 4)})));
    list.Anyade(new Tgpc_polygon(
        WithHoles(Rect(0, 10, 20, 0), {Rect(4, 6, 3, 2), Rect(4, 6, 9, 8), Rect(1, 2, 19, 1)})));
    // Makes sure there is a hole to begin with, or the checks after the removal would prove
    // nothing.
    ASSERT_TRUE(list[1].EsHole(1));
    Elimina_Holes(list);
    double area = 0;
    for (const Tgpc_polygon& piece : list) {
        // The pieces may run in either direction, hence the absolute value.
        area += std::fabs(Area(piece));
        for (int i = 0; i < piece.Num_Contours(); i++) EXPECT_FALSE(piece.EsHole(i));
    }
    EXPECT_EQ(list[0].Num_Contours(), 1);
    // The second polygon is 100 - 4 = 96; the third is 200 less holes of 2 by 1, 2 by 1 and 1 by
    // 18.
    EXPECT_NEAR(area, 25 + 96 + 200 - 2 - 2 - 18, 1e-9);
}

TEST(Clipping, TriangleStrips) {
    Tgpc_polygon p = WithHoles(Rect(0, 10, 10, 0), {Rect(4, 6, 6, 4)});
    p.ConvertToTristrip();
    double area = 0;
    // Until Free_TT the contours counted are the strips; afterwards they are the outline and its
    // hole again.
    for (int i = 0; i < p.Num_Contours(); i++) {
        EXPECT_FALSE(p.EsHole(i));
        for (int k = 2; k < p.Num_Points(i); k++) {
            const auto& s = p.tristrip[i];
            // Each point from the third on closes a triangle with the two before it. Their
            // direction alternates along a strip, so signed areas would cancel out.
            area += std::fabs(Area({s[k - 2], s[k - 1], s[k]}));
        }
    }
    EXPECT_NEAR(area, 96, 1e-9);
    p.Free_TT();
    EXPECT_EQ(p.Num_Contours(), 2);
}

TEST(Clipping, InflateMovesCornersOutwards) {
    Tgpc_polygon clockwise = WithHoles(Rect(0, 10, 10, 0), {}), out;
    // A union with nothing leaves the shape alone but gives it the clipper's own order of corners,
    // which Inflate depends on.
    ASSERT_TRUE(gpc_polygon_clip(GPC_UNION, clockwise, {}, out));
    // A corner moves by the root of 2 along the diagonal, which is 1 on each axis: the side grows
    // from 10 to 12 and the area to 144.
    out.Inflate(std::sqrt(2));
    TRectIGd around;
    out.GetRectExterior(around);
    EXPECT_NEAR(around.left, -1, 1e-9);
    EXPECT_NEAR(around.top, 11, 1e-9);
    EXPECT_NEAR(Area(out), 144, 1e-9);

    Tgpc_polygon other = Rect(0, 10, 10, 0);  // the corners move at right angles to the side before
    // Here the corner at (10, 0) goes straight down to (10, -1) and not outwards along the
    // diagonal.
    other.Inflate(1);
    vector2D p;
    other.GetPoint(0, 1, p);
    EXPECT_NEAR(p.x, 10, 1e-9);
    EXPECT_NEAR(p.y, -1, 1e-9);
}

TEST(WindowClipping, KeepsWhatLiesInside) {
    const TRectIGd window(0, 10, 10, 0);
    const struct {
        const char* what;
        std::vector<vector2D> line;
        std::vector<std::vector<vector2D>> pieces;
    } lines[] = {
        {"inside", {{1, 1}, {2, 2}, {10, 2}}, {{{1, 1}, {2, 2}, {10, 2}}}},
        {"outside", {{-1, 1}, {-5, 20}}, {}},
        {"round a corner", {{-3, 8}, {3, 14}}, {}},
        {"across", {{-10, 5}, {20, 5}}, {{{0, 5}, {10, 5}}}},
        {"out and in again", {{5, 5}, {15, 5}, {15, 8}, {5, 8}}, {{{5, 5}, {10, 5}}, {{10, 8}, {5, 8}}}},
        {"across, then inside", {{-5, 5}, {15, 5}, {5, 5}}, {{{0, 5}, {10, 5}}, {{10, 5}, {5, 5}}}},
        {"one point", {{5, 5}}, {}},
    };
    for (const auto& c : lines) {
        ClippedStretches t;
        ClipToWindow(c.line, window, t);
        ASSERT_EQ(t.finales.size(), c.pieces.size()) << c.what;
        // The points of all pieces lie end to end in puntos, and finales holds the index just past
        // each piece: two pieces of two points give 2 and 4. So k runs on from piece to piece.
        size_t k = 0;
        for (size_t i = 0; i < c.pieces.size(); i++) {
            for (const vector2D& p : c.pieces[i]) EXPECT_TRUE(Near(t.puntos.at(k++), p.x, p.y)) << c.what;
            EXPECT_EQ(t.finales[i], k) << c.what;
        }
    }

    // The slanted square just touches the window's four corners, so the whole window of 100
    // remains; the ring that starts at x = 11 leaves nothing.
    const struct {
        std::vector<vector2D> ring;
        double area;
    } rings[] = {{{{1, 1}, {2, 1}, {2, 2}, {1, 2}}, 1},
                 {{{-5, -5}, {5, -5}, {5, 5}, {-5, 5}}, 25},
                 {{{-50, -50}, {50, -50}, {50, 50}, {-50, 50}}, 100},
                 {{{11, 0}, {20, 0}, {20, 9}}, 0},
                 {{{5, -5}, {15, 5}, {5, 15}, {-5, 5}}, 100},
                 {{}, 0}};
    for (const auto& c : rings) {
        std::vector<vector2D> inside;
        ClipRing(c.ring, window, inside);
        // No absolute value here: the rings run counterclockwise, and a clip that turned one round
        // would give a negative area.
        EXPECT_NEAR(Area(inside), c.area, 1e-9);
        // Points on the border must count as inside, since cut corners lie exactly there.
        for (const vector2D& p : inside) EXPECT_TRUE(window.Contains(p));
    }
}
