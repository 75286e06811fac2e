/*
 * Plays mouse, finger, key, timer and scroll bar input into TZoomScrolls and checks how the
 * picture moved and what was called back. View takes the place of a window: its overrides do the
 * arithmetic of a flat picture with corner and scale, and some of them add a short mark to log.
 * The gesture tests press, move and release in this order and compare corner, scale, mode or log
 * in between. Most expected numbers follow from the start at corner (800, 400) and scale 1.
 */
#include <gtest/gtest.h>

#include <string>

#include "base/Platform.h"
#include "geo/plane/TTransformacionRects.h"
#include "geo/views/TZoomScrolls.h"
#include "support/Near.h"

namespace {
// A picture of 2000 x 1000 world units in a window of 400 x 200 pixels. Notes what it gets to know.
struct View : TZoomScrolls {
    vector2D corner{800, 400};  // the world point at the window's top left
    double scale = 1;           // pixels per unit
    std::string log;
    // Scroll positions here run from 0 to 1 and a disabled bar has page -1, so -9 shows that no
    // call came.
    double v = -9, vPage = -9, h = -9;

    // The calls stand here because the constructor of the base can't reach the overrides of View;
    // corner and scale, which they read, are initialized by then.
    View() {
        Obten_Tamanyo_Viewport();
        Obten_Extension_Imagen();
        default_mode = PAN;
    }
    vector2D World(const TPointIG& p) {
        vector2D w;
        zooms_cvar_inv(p, w);
        return w;
    }
    std::string Log() { return std::exchange(log, ""); }

    void Obten_Tamanyo_Viewport() override { viewport = {0, 0, 400, 200}; }
    void Obten_Extension_Imagen() override {
        TPointIG topLeft;
        zooms_cvar({0, 0}, topLeft);
        image_extent = {topLeft, TSizeIG{int(2000 * scale), int(1000 * scale)}};
    }
    void Realizando_Panning3(const vector3D& d, bool, const TTipoInvalidate*) override {
        // The picture follows the mouse, so the corner goes the other way: 30 pixels to the right
        // at scale 2 take 15 units off corner.x.
        corner = corner - d.vec2D() / scale;
        log += "p";
    }
    void Realizado_Panning(bool moved) override { log += moved ? "P" : "click"; }
    void Realizando_GirosA(const vector2D&, bool) override { log += "g"; }
    void Realizando_Multitouch(float zoom, const vector2D&, const vector2D&) override { scale *= zoom; }
    void Realizado_Select(const TRectIG&, const TPointIG&) override { log += "S"; }
    void Realizado_Zoom_Ventana(bool zoomed) override { log += zoomed ? "Z" : "z"; }
    void Modifica_Escala(float k, const TTipoInvalidate*) override { scale *= k; }
    void PosicionaP(const vector3D& p, const TPointIG*, float, const TTipoInvalidate*) override {
        // Puts p in the middle of the window. It divides by the present scale, so a new scale must
        // be set before: at scale 2, p = (1000, 500) gives the corner (900, 450).
        corner = p.vec2D() - vector2D(200, 100) / scale;
    }
    void ActuScrollV(double position, double page) override { v = position, vPage = page; }
    void ActuScrollH(double position, double) override { h = position; }
    void zooms_cvar_inv(const TPointIG& p, vector2D& out) override { out = corner + p.vec2D() / scale; }
    void zooms_cvar(const vector2D& w, vector2D& out) override { out = (w - corner) * scale; }
    void zooms_cvar(const vector2D& w, TPointIG& out) override { out = TPointIG((w - corner) * scale); }
    void PaintRubberBand(const TRectIG&, TColorIG, int width, bool veil) override {
        log += veil ? "veil" : "line";
        log += std::to_string(width);
    }
    void EraseRubberBand() override {}

    // Leaves the button pressed, so that a test can look at the view in mid-drag.
    void Drag(const TPointIG& from, const TPointIG& to, bool inertial = false) {
        LButtonDown(0, from, 0, 0);
        MouseMove(0, to, true, 0, inertial);
    }
};
}  // namespace

TEST(Gestures, DragPansAndAShortOneIsAClick) {
    View view;
    view.Drag({100, 100}, {130, 90});
    EXPECT_TRUE(view.LButtonUp(0, {130, 90}, 4, false));
    EXPECT_TRUE(Near(view.corner, 770, 410));
    EXPECT_EQ(view.Log(), "pP");
    view.Drag({100, 100}, {102, 97});
    EXPECT_FALSE(view.LButtonUp(0, {102, 97}, 4, false));
    EXPECT_EQ(view.Log(), "pclick");
    EXPECT_FALSE(view.MouseMove(0, {150, 150}, true, 0, false));  // no press before
    view.Desplaza({-10, 0});
    view.Tecla_Down(-1);
    // The short drag ended as a click but had already panned by (2, -3), and this stays. Desplaza
    // adds 10, the key a quarter of the window's height, 50.
    EXPECT_TRUE(Near(view.corner, 770 - 2 + 10, 410 + 3 + 50));
}

TEST(Gestures, ZoomWindow) {
    // Both sides must reach 40 pixels, so 39 x 100 doesn't zoom. The smaller ratio to the 400 x
    // 200 window counts: 40 x 40 gives min(10, 5) = 5.
    struct {
        TPointIG to;
        bool zooms;
        double scale;
    } drags[] = {
        {{139, 200}, false, 1}, {{200, 139}, false, 1}, {{140, 140}, true, 5}, {{200, 120 + 30}, true, 4}};
    for (const auto& drag : drags) {
        View view;
        view.default_mode = TZoomScrolls::ZOOM;
        view.Drag({100, 100}, drag.to);
        view.Pinta_Elementos_ZoomScrooll(TColoresIG::Black);
        EXPECT_EQ(view.Log(), drag.zooms ? "veil2" : "line1");
        // Taken before the release, which changes corner and scale and so the answer of World.
        vector2D middle = view.World(TRectIG({100, 100}, drag.to).Centro());
        EXPECT_EQ(view.LButtonUp(0, drag.to, 4, false), drag.zooms);
        EXPECT_EQ(view.Log(), drag.zooms ? "Z" : "z");
        EXPECT_NEAR(view.scale, drag.scale, 0.01);
        if (drag.zooms) {
            EXPECT_TRUE(Near(view.World({200, 100}), middle.x, middle.y, 0.01));
        }
    }
}

TEST(Gestures, ZoomKeepsThePointUnderTheCursor) {
    for (TPointIG cursor : {TPointIG(200, 100), TPointIG(30, 180)}) {
        View view;
        vector2D under = view.World(cursor);
        // Under the cursor (30, 180) lies (830, 580); at scale 1.25 it stays there only if the
        // corner goes to (806, 436).
        view.ZoomDins(&cursor);
        EXPECT_NEAR(view.scale, 1 / 0.8, 1e-6);
        EXPECT_TRUE(Near(view.World(cursor), under.x, under.y, 1e-4));
        view.ZoomFora(&cursor);
        EXPECT_NEAR(view.scale, 1, 1e-6);
        // The factor is the share of the world that stays in view, so 0.5 doubles the scale.
        view.ZoomProp(0.5, nullptr, false);
        EXPECT_NEAR(view.scale, 2, 1e-6);
    }
}

TEST(Gestures, TwoFingers) {
    View view;
    view.LButtonDown(0, {100, 100}, 0, 0);
    view.LButtonDown(1, {200, 100}, 0, 0);
    EXPECT_TRUE(view.MouseMove(1, {300, 100}, true, 0, false));
    EXPECT_NEAR(view.scale, 2, 1e-6);
    EXPECT_TRUE(view.LButtonUp(1, {300, 100}, 4, false));
    // Lifting one finger ends the gesture, though the other is still down.
    EXPECT_EQ(view.mode, TZoomScrolls::NONE);
}

// The timer moves the view while the mouse drags it, and afterwards until it has slowed down.
TEST(Gestures, Glide) {
    View view;
    view.Drag({300, 100}, {299, 100}, true);
    view.last_mouse = {0, 100};
    double now = GetTickCountAdvD() + 15;
    view.TimerPanningInercia(now, 100);  // 300 pixels in 100 ms: held at 2 a millisecond
    EXPECT_TRUE(view.inertia_active);
    EXPECT_FALSE(view.LButtonUp(0, {0, 100}, 4, true));
    double start = now;
    while (view.inertia_active) view.TimerPanningInercia(now += 20, 100);
    // Losing 0.000248 of its 2 pixels a millisecond in each millisecond, the glide lasts 2 /
    // 0.000248 = 8065 ms and covers half of 2 * 8065 pixels. The tolerances leave room for the
    // steps of 20 ms.
    EXPECT_NEAR(now - start, 2 / 0.000248, 200);
    EXPECT_NEAR(view.corner.x, 800 + 2 * 2 / 0.000248 / 2, 100);
    EXPECT_EQ(view.log.back(), 'P');

    view.Drag({300, 100}, {200, 100}, true);
    now = GetTickCountAdvD() + 15;
    view.TimerPanningInercia(now, 100);
    view.MouseMove(0, {290, 100}, true, 0, true);  // back again
    view.TimerPanningInercia(now + 20, 100);
    EXPECT_FALSE(view.inertia_active);

    view.Drag({300, 100}, {200, 100}, true);
    view.TimerPanningInercia(GetTickCountAdvD() + 1100, 100);  // the program was busy
    EXPECT_FALSE(view.inertia_active);
}

TEST(Gestures, ScrollBars) {
    View view;
    view.Actualiza_Scrolls();
    // The corner can travel 2000 - 400 units across and 1000 - 200 down, and stands at 800 and
    // 400. The page is 200 of 1000.
    EXPECT_NEAR(view.h, 0.5, 1e-9);
    EXPECT_NEAR(view.v, 0.5, 1e-9);
    EXPECT_NEAR(view.vPage, 0.2, 1e-9);
    view.scroll_callback = [&](float, float, float, float) { view.MovidoScrollH(1); };  // ignored
    view.Actualiza_Scrolls();
    view.MovidoScrollH(0.25);
    view.MovidoScrollV(1);
    EXPECT_TRUE(Near(view.corner, 400, 800));
    view.DisableScrolls(1);
    EXPECT_EQ(view.vPage, -1);
}

TEST(Gestures, Thumbnail) {
    View view;
    TRectIG fitted, part;
    view.Calcula_Rect_Minatura({0, 0, 100, 100}, fitted, part, {});
    // 2000 x 1000 fits at 1 / 20, which takes the visible 800 to 1200 by 400 to 600 to 40 to 60 by
    // 20 to 30.
    EXPECT_EQ(fitted, TRectIG(0, 0, 100, 50));
    EXPECT_EQ(part, TRectIG(40, 20, 60, 30));

    TTranformacionIntervals none;
    none.Init(5, 5, 0, 10);
    EXPECT_EQ(none(7), 0);
    TTranformacionIntervals_i fast;
    fast.Init(100, 300, 0, 50);
    EXPECT_EQ(fast(200), 25);
}
