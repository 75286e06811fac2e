/*
 * Checks the way from world to pixels and back for flat, tilted and camera views, and the clipping
 * of what lies behind the viewer. A small View fills in the matrices and their inverses, and the
 * mode chosen by each test must fit the matrix it sets. Points that can't be seen are refused,
 * whereas absurd ones in a flat view still give a pixel. Local transformations are stacked on top
 * of the view and must leave no trace once removed.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

#include "geo/clipping/PerspectiveClip.h"
#include "geo/views/ViewTransform.h"
#include "support/Near.h"

namespace {
struct View : TInterfaceGraficoCVAR {
    double Escala() const override { return 2; }

    // Sets both directions together, so that they can't disagree. It returns void because
    // ASSERT_TRUE leaves the function with a plain return.
    void Set(const TMatriz3& m) {
        world_to_screen = m;
        // Marks the inverse as projective too before it is calculated.
        screen_to_world.projective = m.projective;
        ASSERT_TRUE(m.Inversa(screen_to_world));
    }
    void Set(const TMatriz4& m) {
        world_to_screen4 = m;
        ASSERT_TRUE(m.Inversa(screen_to_world4));
    }
};

// A camera 100 above the ground that looks north and down at 45 degrees, 400 x 300 pixels.
TMatriz4 Camera() {
    constexpr double kNear = 1, kFar = 10000;
    // Relies on new matrices being the identity; only the entries that differ are filled in.
    TMatriz4 lens, screen;
    lens.m[2][2] = -(kNear + kFar) / (kFar - kNear);
    lens.m[2][3] = -2 * kFar * kNear / (kFar - kNear);
    // Makes w the depth in front of a camera that looks along negative z, so w is negative behind
    // it.
    lens.m[3][2] = -1;
    lens.m[3][3] = 0;
    screen.Set_Fila(0, {200, 0, 0, 200});
    // Pixels count downwards, hence the minus sign; the 150 puts the centre in the middle of the
    // height.
    screen.Set_Fila(1, {0, -200, 0, 150});
    // Read from right to left: first move the camera to the origin, then tilt, then apply the
    // lens.
    TMatriz4 view = lens * TMatriz4Giro(0, -std::atan(1)) * TMatriz4Desp({0, 0, -100});
    // Scales the matrix so that w is 1 at (0, 100), where the depth is about 141.4. A common
    // factor cancels in the division and moves no pixel.
    return screen * view * (1 / (view * vector4D{0, 100, 0, 1}).w);
}

}  // namespace

TEST(View, FlatThereAndBack) {
    View view;
    // The scale acts before the shift: (3.3, 4) goes to (16.6, 28), which rounds to 17, and (3, 4)
    // to (16, 28).
    view.Set(TMatriz3Desp({10, 20}) * TMatrizEscala(2));
    TPointIG pixel;
    vector2D world;
    EXPECT_TRUE(view.cvar_matrix(vector2D(3.3, 4), pixel));
    EXPECT_EQ(pixel, TPointIG(17, 28));
    EXPECT_TRUE(view.cvar_matrixInt({3, 4}, pixel));
    EXPECT_EQ(pixel, TPointIG(16, 28));
    EXPECT_TRUE(view.cvar_inv_matrix(TPointIG(16, 28), world));
    EXPECT_TRUE(Near(world, 3, 4));
    EXPECT_TRUE(view.cvar_matrix(vector2D(1e300, NAN), pixel));  // far off, not undefined
    const vector2D many[] = {{3.3, 4}, {-1e300, 4}, {NAN, 4}};
    TPointIG pixels[3];
    // The array call must agree with the single one even for huge and undefined coordinates.
    EXPECT_TRUE(view.cvar_matrix(many, pixels));
    for (int i = 0; i < 3; i++) {
        view.cvar_matrix(many[i], pixel);
        EXPECT_EQ(pixels[i], pixel);
    }
    // The scale 2 with 16 bits of fraction, 2 * 65536.
    EXPECT_EQ(view.EscalaPuntY16(7), 131072);
}

TEST(View, TiltedPlane) {
    TMatriz3 tilt;
    tilt.projective = 1;
    // Makes w = 1 - 0.01 y. At y = 50 it is 0.5, which doubles (10, 50) to (20, 100); at y = 150
    // it is -0.5, behind the viewer.
    tilt.Set_Fila_2D(2, {0, -0.01}, 1);
    View view;
    view.modo = 1;
    view.Set(tilt);
    TPointIG pixel;
    EXPECT_TRUE(view.cvar_matrix(vector2D(10, 50), pixel));
    EXPECT_EQ(pixel, TPointIG(20, 100));
    EXPECT_FALSE(view.cvar_matrix(vector2D(10, 150), pixel));  // behind the viewer
    vector2D world;
    EXPECT_TRUE(view.cvar_inv_matrix(TPointIG(20, 100), world));
    EXPECT_TRUE(Near(world, 10, 50));
    vector3D undivided;
    EXPECT_FALSE(view.cvarw_matrix({10, 150, 0}, undivided));
    // The undivided w is handed out in z even when the point is refused.
    EXPECT_NEAR(undivided.z, -0.5, 1e-12);
}

TEST(View, GroundSeenByACamera) {
    View view;
    view.modo = 2;
    view.modo3D = true;
    view.Set(Camera());
    TPointIG pixel;
    vector2D world;
    // From a height of 100, the ground 100 to the north lies 45 degrees down, exactly where the
    // camera points.
    EXPECT_TRUE(view.cvar_matrix(vector3D(0, 100, 0), world));  // the middle of the picture
    EXPECT_TRUE(Near(world, 200, 150));
    EXPECT_FALSE(view.cvar_matrix(vector3D(0, -500, 0), pixel));
    EXPECT_TRUE(view.cvar_inv_matrix(vector2D(200, 150), world));
    EXPECT_NEAR(world.x, 0, 1e-6);
    EXPECT_NEAR(world.y, 100, 1e-6);
    // This pixel is 200 above the centre, 45 degrees up from the axis, so its ray runs level and
    // never meets the ground.
    EXPECT_FALSE(view.cvar_inv_matrix(vector2D(200, -50), world));  // the horizon shows no ground

    TPointIG peak, exact;
    view.cvar_matrix(vector3D(50, 150, 20), exact);
    EXPECT_TRUE(view.cvar_matrixInt4({50, 150}, 20, peak));
    // A squared distance of 2 allows one pixel of rounding in each direction.
    EXPECT_LE(Distancia2(exact, peak), 2);
}

TEST(View, LocalTransformations) {
    View view;
    TMatriz3 before = TMatrizEscala(3);
    view.Set(before);
    // With compose the view's scale of 3 stays in force: the shift comes before it by default,
    // giving 18, or after it if first is set, giving 8. Without compose the shift replaces the
    // view and gives 6.
    struct {
        bool first, compose;
        double x;
    } cases[] = {{false, true, 3 * (1 + 5)}, {true, true, 3 * 1 + 5}, {false, false, 1 + 5}};
    for (const auto& c : cases) {
        vector2D out;
        EXPECT_TRUE(view.Empila_Transformacion(TMatriz3Desp({5, 0}), c.first, c.compose, 1));
        view.cvar_matrix(vector2D(1, 0), out);
        EXPECT_NEAR(out.x, c.x, 1e-12);
        view.Desempila_Transformacion();
        // Compares bytes, so the old matrix must return exactly; undoing the shift by calculation
        // could leave rounding errors.
        EXPECT_EQ(std::memcmp(view.world_to_screen.m, before.m, sizeof before.m), 0);
    }
    // One removal too many throws here, while the 4 x 4 version below answers false.
    EXPECT_THROW(view.Desempila_Transformacion(), TXErrorVectoresDG);

    view.modo = 2;
    EXPECT_TRUE(view.Empila_Transformacion4(TMatriz3Desp({5, 0}), false, true));
    vector2D out;
    view.cvar_matrix(vector3D(1, 0, 9), out);
    EXPECT_NEAR(out.x, 6, 1e-12);
    EXPECT_TRUE(view.Desempila_Transformacion4());
    EXPECT_FALSE(view.Desempila_Transformacion4());
}

TEST(PerspectiveClip, SegmentAcrossTheViewer) {
    // Points are x, y and w before the division. In the last case y/w reaches the limit of 300 at
    // 5/13 of the way, where x/w is -66.67, cut to -66.
    struct {
        vector3D a, b;
        bool visible;
        TPointIG pa, pb;
    } cases[] = {
        {{10, 10, -1}, {10, 10, -2}, false, {}, {}},
        {{20, 40, 2}, {30, 60, 3}, true, {10, 20}, {10, 20}},
        // From (100, 50) through the viewer: (200, -100) on the other side, so down to the left.
        {{100, 50, 1}, {-200, 100, -1}, true, {100, 50}, {-66, 300}},
    };
    for (const auto& c : cases) {
        TPointIG pa, pb;
        EXPECT_EQ(ClipSegmentW(c.a, c.b, false, 300, pa, pb), c.visible);
        EXPECT_EQ(pa, c.pa);
        EXPECT_EQ(pb, c.pb);
    }
}

TEST(PerspectiveClip, PolygonAndPolyline) {
    const TPointIG square[] = {{0, 0}, {100, 0}, {100, -100}, {0, 100}};
    for (bool room : {true, false}) {
        // Clipping works in place, so each round needs a fresh copy, with a fifth element for the
        // point that may be added.
        TPointIG points[5];
        char flags[5] = {1, 1, 0, 1};
        std::copy(square, square + 4, points);
        int n = 4;
        ClipPerspectiveYDownW(n, 50, true, points, flags, room);
        ASSERT_EQ(n, room ? 5 : 4);
        // The corner with flag 0 gives way to cuts at y = 50 on its two sides, x = 100 and x = 25.
        // Without room for both, a single point halfway, 62.5 cut to 62, takes their place.
        EXPECT_EQ(points[2], room ? TPointIG(100, 50) : TPointIG(62, 50));
        EXPECT_EQ(points[3], room ? TPointIG(25, 50) : TPointIG(0, 100));
    }
    TPointIG line[] = {{0, 0}, {100, 200}, {100, 0}};
    char flags[] = {1, 1, 1};
    int n = 3;
    ClipPerspectiveYDownW(n, 50, false, line, flags, false);
    // The segment from (0, 0) to (100, 200) reaches y = 50 after a quarter of its length, at x =
    // 25.
    EXPECT_EQ(line[1], TPointIG(25, 50));
}
