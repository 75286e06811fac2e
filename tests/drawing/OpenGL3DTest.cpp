/*
 * Draws small scenes with IDCOpenGL and reads single pixels back to see whether shapes, layers,
 * fog and signs are where they belong. GLScene adds a camera with simple numbers to GLContext, and
 * Painted turns a point of the scene into a pixel and tests it against the white ground. Tests
 * that need another matrix use GLContext directly. As white means empty, a scene has to be cleared
 * before the next shape is checked.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "drawing/opengl/GLTranslucent.h"
#include "support/GLContext.h"
#include "support/Looks.h"

namespace {

const TColorIG kWhite = TColoresIG::White, kRed(255, 0, 0), kBlue(0, 0, 255);

// A scene of 100 x 100 pixels seen from above z = 10, 8 units wide at z = 0, x to the right and y upwards.
struct GLScene : GLContext {
    GLScene() {
        // Without a context nothing is set up, so a test has to assert ok before it draws.
        if (!ok) return;
        gl().perspective = true;
        // Half the width, 4, at a distance of 10 gives a tangent of 0.4, about 43.6 degrees in
        // full. One unit at z = 0 is then 12.5 pixels.
        gl().field_of_view = 2 * std::atan(0.4) * 180 / std::numbers::pi;
        gl().near_plane = 1;
        gl().far_plane = 100;
        gl().SetMatrizOpenGL(TMatriz4Desp({0, 0, -10}), TMatriz4(), false, true);
        gl().SetDepthTest(true);
        Empty();
    }
    void Empty() { gl().SetClearColor(kWhite); }
    // Any colour but white counts. The visible flag is ignored, so the point has to be one inside
    // the window.
    bool Painted(double x, double y) {
        vector2D p;
        bool visible = false;
        gl().cvar_a2D({x, y, 0}, p, visible, true);
        return !Looks(At(int(p.x), int(p.y)), kWhite);
    }
};

}  // namespace

TEST(OpenGL3D, ProjectsAndBack) {
    GLScene scene;
    ASSERT_TRUE(scene.ok);
    vector3D p, back;
    bool visible = false;
    scene.gl().cvar_a2D({2, 1, 0}, p, visible, true);
    // 50 + 2 * 12.5 = 75, and 50 - 1 * 12.5 = 37.5 because window rows count downwards.
    EXPECT_NEAR(p.x, 75, 1e-3);
    EXPECT_NEAR(p.y, 37.5, 1e-3);
    EXPECT_TRUE(visible);
    // The way back needs the depth in p.z as well as the pixel, hence a vector3D.
    EXPECT_TRUE(scene.gl().cvar_inv(p, back, true));
    EXPECT_NEAR(distancia(back, {2, 1, 0}), 0, 1e-3);
    scene.gl().cvar_a2D({-5, 0, 0}, p, visible, true);
    EXPECT_FALSE(visible);  // left of the window

    // Something in front of the point hides it.
    const vector3D wall[] = {{1, 0, 2}, {3, 0, 2}, {3, 3, 2}, {1, 3, 2}};
    // The view line to (2, 1, 0) passes z = 2 at (1.6, 0.8), inside the wall. The one to (-2, 1,
    // 0) passes at the left of it.
    scene.gl().Polygon(wall, 4, nullptr, 0, false);
    for (bool in_window : {true, false}) {
        scene.gl().cvar_a2D({2, 1, 0}, p, visible, in_window);
        EXPECT_FALSE(visible);
        scene.gl().cvar_a2D({-2, 1, 0}, p, visible, in_window);
        EXPECT_TRUE(visible);
    }
    // From the last pass, outside window units: x = -2 is half of the 4 units from the middle to
    // the edge.
    EXPECT_NEAR(p.x, -0.5, 1e-3);
}

TEST(OpenGL3D, LayersBecomeTranslucentAsAWhole) {
    GLScene scene;
    ASSERT_TRUE(scene.ok);
    scene.gl().SetColor(kRed);
    const vector3D left[] = {{-4, -4, 0}, {0, -4, 0}, {0, 4, 0}, {-4, 4, 0}};
    scene.gl().Polygon(left, 4, nullptr, 0, false);
    {
        // The layers take effect as one when this object goes at the end of the block, so the
        // pixels may be read only after it.
        const GLTranslucent half(scene.gl(), 128);
        scene.gl().SetColor(kBlue);
        for (const double z : {1, 2}) {
            // The upper edge is at y = 0, in the middle of the view, so it stays on the same row
            // at both heights.
            const vector3D below[] = {{-4, -4, z}, {4, -4, z}, {4, 0, z}, {-4, 0, z}};
            scene.gl().Polygon(below, 4, nullptr, 0, false);
        }
    }
    EXPECT_TRUE(Looks(scene.At(25, 25), kRed));
    EXPECT_TRUE(Looks(scene.At(75, 25), kWhite));
    // Blue at 128 of 255 leaves 127 of the red. If the two layers were blended one by one, only
    // about 63 would be left.
    EXPECT_TRUE(Looks(scene.At(25, 75), {127, 0, 128}));
    EXPECT_TRUE(Looks(scene.At(75, 75), {127, 127, 255}));
}

TEST(OpenGL3D, WhatIsTooNearShowsWithoutClipping) {
    GLScene scene;
    ASSERT_TRUE(scene.ok);
    const vector3D near[] = {{-0.1, -0.1, 9.5}, {0.1, -0.1, 9.5}, {0.1, 0.1, 9.5}, {-0.1, 0.1, 9.5}};
    // The clipped pass must come first, as the window isn't cleared in between. The square is 0.5
    // from the eye, nearer than the near plane at 1.
    for (const bool clips : {true, false}) {
        scene.gl().SetNearClipping(clips);
        scene.gl().SetColor(kRed);
        scene.gl().Polygon(near, 4, nullptr, 0, false);
        EXPECT_NE(scene.Painted(0, 0), clips);
    }
}

TEST(OpenGL3D, TilesUseTheirPartOfAnAncestor) {
    GLContext context;
    ASSERT_TRUE(context.ok);
    // OpenGL stores matrices by columns, so the scales are at 0 and 5 and the shifts at 12 and 13.
    auto at = [&](double u, double v) {
        double m[16];
        glGetDoublev(GL_TEXTURE_MATRIX, m);
        return vector2D(m[0] * u + m[12], m[5] * v + m[13]);
    };
    EXPECT_TRUE(context.gl().SetMatrixTextureCyCx(1, 256, 1, 0));
    EXPECT_NEAR(distancia(at(0, 0), {0, 0.5}), 0, 1e-6);
    EXPECT_NEAR(distancia(at(256, 256), {0.5, 1}), 0, 1e-6);
    // Three levels up, a tile is an eighth of its ancestor. Row 14 is row 6 within it, so v = 6/8,
    // and half of column 5 gives u = 5.5/8.
    EXPECT_TRUE(context.gl().SetMatrixTextureCyCx(3, 256, 8 + 6, 5));
    EXPECT_NEAR(distancia(at(128, 0), {5.5 / 8, 6 / 8.0}), 0, 1e-6);
    EXPECT_FALSE(context.gl().SetMatrixTextureCyCx(0, 256, 1, 0));
    EXPECT_FALSE(context.gl().SetMatrixTextureCyCx(21, 256, 1, 0));
}

TEST(OpenGL3D, SolidsStandWhereTheyShould) {
    GLScene scene;
    ASSERT_TRUE(scene.ok);
    IDCOpenGL& gl = scene.gl();
    const vector3D light = gl.light.direction;
    // Each tube has a point that it must cover and one that it must leave free, in several
    // directions and both ways round.
    const struct {
        vector3D a, b;
        vector2D in, out;
    } tubes[] = {{{-2, 0, 0}, {2, 0, 0}, {1.5, 0}, {0, 1}},
                 {{0, -2, 0}, {0, 2, 0}, {0, -1.5}, {1, 0}},
                 {{2, 2, 0}, {-1, -1, 0}, {-0.8, -0.8}, {-1, 1}},
                 {{1, 1, -3}, {1, 1, 0}, {0.55, 0.8}, {-1, -1}},  // along the view
                 {{1, 1, 0}, {1, 1, -3}, {1.3, 1}, {-1, -1}}};
    for (const auto& t : tubes) {
        scene.Empty();
        gl.Cilindro(t.a, t.b, 0.5, 0.25, kRed, 0, nullptr);
        EXPECT_TRUE(scene.Painted(t.in.x, t.in.y)) << t.b.x;
        EXPECT_FALSE(scene.Painted(t.out.x, t.out.y)) << t.b.x;
    }
    // Drawing tubes must leave the light as it was, or later shapes would be lit differently.
    EXPECT_EQ(distancia(gl.light.direction, light), 0);

    scene.Empty();
    gl.Esfera({1, 0, 0}, 1, kRed, 0, 6);
    EXPECT_TRUE(scene.Painted(1.8, 0));
    EXPECT_FALSE(scene.Painted(-0.2, 0));
    scene.Empty();
    gl.Esfera3({0, 0, 0}, {}, 2, {}, 1, 1, kRed, 0, nullptr, false, 8, nullptr);
    // Pixel 70 is x = 1.6, inside the half axis of 2, while y = 1.3 below is beyond the half axis
    // of 1.
    EXPECT_TRUE(Looks(scene.At(70, 50), kRed));
    EXPECT_FALSE(scene.Painted(0, 1.3));
    scene.Empty();
    gl.SemiDisco({0, 0, 0}, {}, 1, 2, kRed, kRed, 5);
    EXPECT_TRUE(scene.Painted(0, 1.5));
    // The disc starts at radius 1, so its middle stays open.
    EXPECT_FALSE(scene.Painted(0, 0.5));

    vector3D p;
    IDCOpenGL::Esfericas_a_XYZ3(0, 0, 2, 1, 1, p);
    EXPECT_NEAR(distancia(p, {2, 0, 0}), 0, 1e-9);
    IDCOpenGL::Esfericas_a_XYZ3(std::numbers::pi / 2, 0, 2, 1, 3, p);
    EXPECT_NEAR(distancia(p, {0, 0, 3}), 0, 1e-9);
}

TEST(OpenGL3D, SignsStandInTheScene) {
    GLContext context;
    ASSERT_TRUE(context.ok);
    TDibIG dib;
    dib.Crea(10, -10, 24, 321);
    for (int i = 0; i < 100; i++) dib.SetPixel(i % 10, i / 10, i < 50 ? kRed : kBlue, -1);
    // Seen from the front: x to the right, z upwards, a pixel to a unit.
    TMatriz4 front;
    // The window spans 2 units over 100 pixels, so 0.02 is one pixel. Height comes from z, and y
    // only gives a small depth.
    front.m[0][0] = 0.02;
    front.m[1][1] = 0, front.m[1][2] = 0.02;
    front.m[2][2] = 0, front.m[2][1] = 0.001;
    context.gl().SetMatrizOpenGL(front, {}, false, false);
    auto paint = [&](float scale, int flags) {
        context.dc.Clear(kWhite);
        context.gl().PintaSenyal3D({0, 0, 0}, scale, 0, 1, 1, dib, flags);
    };
    paint(1, 0);  // from 10 to 22 above the ground, on a post
    EXPECT_TRUE(Looks(context.At(50, 50 - 20), kRed));
    EXPECT_TRUE(Looks(context.At(50, 50 - 12), kBlue));
    EXPECT_TRUE(Looks(context.At(50, 50 - 5), TColoresIG::Black));
    // 7 pixels to the side is past the edge of a sign 10 wide.
    EXPECT_TRUE(Looks(context.At(57, 50 - 20), kWhite));
    // With flag 2 the post is left out.
    paint(1, 2);
    EXPECT_TRUE(Looks(context.At(50, 50 - 5), kWhite));
    paint(0, 0);
    EXPECT_TRUE(Looks(context.At(50, 50 - 20), kWhite));
}

TEST(OpenGL3D, FogHidesWhatIsFarAheadOfAGroundThatAlsoLiesFarBehind) {
    GLScene scene;
    ASSERT_TRUE(scene.ok);
    TFogOpenGL fog;
    fog.color = kBlue;
    fog.start = 10, fog.end = 20;
    scene.gl().SetFog(true, fog);
    fog.start = fog.end = 1;
    // Had this call counted, the ground 6 ahead would be beyond the end of the fog and no longer
    // red.
    scene.gl().SetFog(true, fog);  // changes nothing
    // The ground reaches from 290 behind the eye to 70 ahead, 2 below it. A row r pixels under the
    // middle sees it at 250 / r: 40.5 gives about 6, before the fog starts, and 5.5 gives 45, past
    // its end.
    const vector3D ground[] = {{-99, -2, 300}, {99, -2, 300}, {99, -2, -60}, {-99, -2, -60}};
    scene.gl().SetColor(kRed);
    scene.gl().Polygon(ground, 4, nullptr, 0, false);
    EXPECT_TRUE(Looks(scene.At(50, 90), kRed));   // 6 ahead
    EXPECT_TRUE(Looks(scene.At(50, 55), kBlue));  // 45 ahead
    scene.gl().SetFog(false, fog);
    EXPECT_FALSE(glIsEnabled(GL_FOG));
}

TEST(OpenGL3D, RecordedListsAreForTheirContext) {
    GLScene scene;
    ASSERT_TRUE(scene.ok);
    TListaIG list;
    EXPECT_FALSE(list.Has());
    scene.gl().StartRecLista(list, false);
    scene.gl().Esfera({0, 0, 0}, 1, kRed, 0, 4);
    scene.gl().EndRecLista(list);
    // Recording alone paints nothing; the sphere appears when the list is played.
    EXPECT_FALSE(scene.Painted(0, 0));
    scene.gl().PlayLista(list);
    EXPECT_TRUE(scene.Painted(0, 0));
    // After this the list no longer counts as recorded, though nobody touched the list itself.
    IDCOpenGL::Incrementa_idgl();
    EXPECT_FALSE(list.Has());
}

TEST(OpenGL3D, ColoursBetweenPointsOfALine) {
    TPolilinea3DEx line;
    for (int i = 0; i < 3; i++) {
        vector3Dex& p = line.Anyade(i);
        // The cast assigns the position only, so colour and parameter are set on their own.
        static_cast<vector3D&>(p) = {10.0 * i, 0, 5};
        p.color = TColorIG(100 * i, 200 - 50 * i, 0);
        // The parameters are 0, 1 and 1, so the second stretch has no length to divide by and
        // Interpola refuses it below.
        p.parameter = i < 2 ? i : 1;
    }
    vector3Dex out;
    ASSERT_TRUE(line.Interpola(0, 0.25, out));
    EXPECT_EQ(distancia(out, {2.5, 0, 5}), 0);
    // A quarter of the way, green is 200 - 12.5 = 187.5, cut to 187.
    EXPECT_EQ(out.color, TColorIG(25, 187, 0));
    EXPECT_FALSE(line.Interpola(1, 1, out));
}
