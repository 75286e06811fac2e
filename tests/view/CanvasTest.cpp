/*
 * Checks how the map view turns ground coordinates, projected coordinates and pixels into one
 * another, and how zooming, dragging, gliding, tilting and restoring change that mapping. A test
 * usually calls Look to set projection, place and scale, moves the view through one of its own
 * methods, then asks where a known place has landed. The window is 1920 by 1080 pixels, so the
 * place looked at belongs at (960, 540). Pixel rows grow downwards, while projected y grows to the
 * north.
 */
#include "canvas/TAltServer.h"
#include "support/Near.h"
#include "view/TBrujula.h"
#include "view/WithView.h"

class View : public WithView {
protected:
    // The result of cvar is not checked here: without a projection it leaves -10000 in both
    // fields, so a comparison with a real pixel then fails.
    vector2D Pixel(double lon, double lat) {
        vector2D p;
        view.cvar(Place(lon, lat), p);
        return p;
    }
    // An ASSERT leaves only this helper, so the caller goes on with its next pixel. The tolerance
    // is a twentieth of a pixel.
    void Expect_Back(const TPointIG& pixel) {  // there and back again
        TPuntoCoord p;
        vector2D again;
        ASSERT_TRUE(view.cvar_inv(pixel, p) && view.cvar(p, again));
        EXPECT_TRUE(Near(again, pixel.x, pixel.y, 0.05));
    }
};

TEST_F(View, TheTargetIsAtTheCentrePixelAndTheScaleHolds) {
    Look("UTM 31N", 3, 41, 0.05);
    EXPECT_TRUE(Near(Pixel(3, 41), 960, 540, 0.01));
    vector3D p;
    ASSERT_TRUE(view.Coord_a_Proy(Place(3, 41), p));
    vector2D pixel;
    // At 0.05 pixels a metre, 2000 m east is 100 pixels to the right and 1000 m north is 50 pixels
    // up: (960 + 100, 540 - 50).
    view.cvar_matrix(p.vec2D() + vector2D(2000, 1000), pixel);
    EXPECT_TRUE(Near(pixel, 1060, 490, 0.01));
    const TPointIG corner(100, 50);
    view.Posiciona(Place(3, 41), corner, 0.1f, nullptr);
    EXPECT_TRUE(Near(Pixel(3, 41), 100, 50, 0.01));
    EXPECT_NEAR(view.EscalaMpix(), 10, 1e-4);

    // A heading turns the map clockwise: what lies north is to the right.
    view.SetRumboVista(float(M_PI / 2));
    // p stays usable because Look chooses the same projection again. With the quarter turn, 2000 m
    // north becomes 100 pixels to the right.
    Look("UTM 31N", 3, 41, 0.05);
    view.cvar_matrix(p.vec2D() + vector2D(0, 2000), pixel);
    EXPECT_TRUE(Near(pixel, 1060, 540, 0.01));
    view.Realizando_Panning3({30, -20, 0}, true, nullptr);
    EXPECT_TRUE(Near(Pixel(3, 41), 990, 520, 0.01));
}

TEST_F(View, PixelsComeBackFromTheGroundInAllModes) {
    for (int mode : {0, 1, 2}) {
        SCOPED_TRACE(mode);
        Look("UTM 31N", 3, 41, 0.05);
        // Mode 0 is looked at without tilt, the two others with a tilt of 1.0. The target must
        // stay at the centre in all three.
        view.Set_Vista_3D(mode, Place(3, 40.9), Place(3, 41), 0.4f, mode ? 1.0f : 0.0f);
        EXPECT_TRUE(Near(Pixel(3, 41), 960, 540, 0.1));
        // The two outer pixels lie in the lower half, where a tilted view still shows ground.
        for (TPointIG pixel : {TPointIG(960, 540), TPointIG(100, 900), TPointIG(1800, 700)})
            Expect_Back(pixel);
        // visible_rect is read only after CalculaZonaRect0 has succeeded for the present view.
        ASSERT_TRUE(view.CalculaZonaRect0());
        EXPECT_TRUE(view.visible_rect.Punto_Interior(Place(3, 41)));
    }
    // The horizon of a tilted view hides the ground.
    view.Set_Vista_3D(1, Place(3, 40.9), Place(3, 41), 0, 1.3f);
    TPuntoCoord sky;
    // A horizon above 0 means that the top row shows sky, so the pixel (960, 0) has no ground and
    // its coordinate stays unfilled. The visible zone must still be found.
    EXPECT_GT(view.horizon, 0);
    EXPECT_FALSE(view.cvar_inv(TPointIG(960, 0), sky));
    EXPECT_FALSE(sky.Rellenado());
    EXPECT_TRUE(view.CalculaZonaRect0());
    EXPECT_GT(view.EscalaPuntY(1000), view.EscalaPuntY(600));  // nearer
    // Row 0 lies above the horizon, yet its scale must not fall below 1.
    EXPECT_GE(view.EscalaPuntY16(0), 1);
    view.Cancela_Vista_3D(true);
    EXPECT_EQ(view.AnguloX(), 0);
}

TEST_F(View, WithoutProjectionNothingConverts) {
    vector2D pixel;
    TPointIG kept(7, 7);
    TPuntoCoord p;
    TRectIG r;
    // The two overloads fail differently: the vector2D gets -10000 in both fields, the TPointIG
    // keeps what it held.
    EXPECT_FALSE(view.cvar(Place(1, 1), pixel));
    EXPECT_TRUE(Near(pixel, -10000, -10000));
    EXPECT_FALSE(view.cvar(Place(1, 1), kept));
    EXPECT_EQ(kept, TPointIG(7, 7));
    EXPECT_FALSE(view.cvar_inv(TPointIG(1, 1), p) || view.CalculaZonaRect0() || view.cvar(TRectCoord(), r));
    EXPECT_EQ(view.hProyeccion(), 0);
    // While calibrating, Proyeccion supplies Lat/Long although none was ever set.
    view.calibrating = true;
    EXPECT_EQ(view.Proyeccion()->Get_Proyeccion(), PROY_LatLon);
}

TEST_F(View, FormerProjectionsStayAliveForTenChanges) {
    view.Set_Proyeccion(Named("UTM 31N"));
    const TProyeccion* first = view.Proyeccion();
    // Setting an equal projection keeps the present object, so it does not count as a change.
    view.Set_Proyeccion(Named("UTM 31N"));
    EXPECT_EQ(view.Proyeccion(), first);
    // The loop begins with Mercator and alternates, so each of the ten calls is a real change. The
    // first object must still be readable after them, as others may hold its pointer; one more
    // change follows.
    for (int i = 0; i < 10; i++) view.Set_Proyeccion(Named(i % 2 ? "UTM 31N" : "Mercator"));
    EXPECT_EQ(first->Get_Zona_UTM().numero, 31);  // the address checker watches
    view.Set_Proyeccion(Named("Mercator"));
}

TEST_F(View, ZoomStopsAtItsLimitsAndKeepsThePointUnderTheMouse) {
    Look("Lat/Long", 2, 41, 0.02);
    const TPointIG mouse(301, 777);
    const vector2D place = Pixel(2.1, 41.1);
    for (int i = 0; i < 5; i++) view.ZoomDins(&mouse);
    for (int i = 0; i < 5; i++) view.ZoomFora(&mouse);
    EXPECT_TRUE(Near(Pixel(2.1, 41.1), place.x, place.y, 0.1));

    struct {
        bool in;
        double limit;
    } ends[] = {{true, 50}, {false, 0.00002}};
    // A hundred steps are more than enough to reach either end from 0.02. There, only the way back
    // stays enabled.
    for (const auto& end : ends) {
        for (int i = 0; i < 100; i++) end.in ? view.ZoomDins(&mouse) : view.ZoomFora(&mouse);
        EXPECT_NEAR(view.Escala(), end.limit, end.limit * 1e-5);
        EXPECT_EQ(view.Is_Zoom_In_Enabled(), !end.in);
        EXPECT_EQ(view.Is_Zoom_Out_Enabled(), end.in);
        const vector3D before = view.target;
        end.in ? view.ZoomDins(&mouse) : view.ZoomFora(&mouse);
        // One more step at the limit may move the target by a hundredth of a pixel at most: 0.01 /
        // 50 = 0.0002 projected units when near, 0.01 / 0.00002 = 500 when far.
        EXPECT_LT(distancia(view.target, before), 0.01 / end.limit);  // the map stays where it is
        Look("Lat/Long", 2, 41, 0.02);
        EXPECT_TRUE(view.Is_Zoom_In_Enabled() && view.Is_Zoom_Out_Enabled());
    }
    // This scale is below the zoom limit of 0.00002. Zooming out must not pull it up to that
    // limit, and after one step in, a step out must lead back to it.
    constexpr float kWholeWorld = 1e-5f;
    Look("Lat/Long", 2, 41, kWholeWorld);
    view.Modifica_Escala(1, nullptr);  // as when it is turned
    view.ZoomFora(&mouse);
    EXPECT_FLOAT_EQ(view.Escala(), kWholeWorld);
    view.ZoomDins(&mouse);
    EXPECT_TRUE(view.Is_Zoom_Out_Enabled());
    view.ZoomFora(&mouse);
    EXPECT_FLOAT_EQ(view.Escala(), kWholeWorld);
}

TEST_F(View, FollowingIsSuspendedByDrags) {
    Look("UTM 31N", 3, 41, 0.05);
    struct {
        // A drag of 5 pixels is still too short to suspend following; 6 pixels set the counter to
        // 3. Panning itself goes on in both cases.
        int drag, suspended;
    } drags[] = {{5, 0}, {6, 3}};
    for (const auto& d : drags) {
        view.follow_suspended = 0;
        view.LButtonDown(0, {100, 100}, 0, TZoomScrolls::PAN);
        view.MouseMove(0, {100 + d.drag, 100}, true, TZoomScrolls::PAN, false);
        EXPECT_EQ(view.follow_suspended, d.suspended);
        EXPECT_TRUE(view.IsPanning());
        view.LButtonUp(0, {100 + d.drag, 100}, 4, false);
        EXPECT_FALSE(view.IsPanning());
    }
    TTempsUTC now;
    now.Set_Ahora();
    // The clock is read after the drags, so the tolerance of 5 covers the time they took.
    EXPECT_NEAR(view.recentre_time - now, 100000, 5);
}

TEST_F(View, ShowsARectangle) {
    view.Set_Proyeccion(Named("UTM 31N"));
    const TRectCoord r(Place(2, 40), Place(4, 42));
    TRectIGd pixels;
    for (bool margin : {false, true}) {
        view.Set_Rect_Vista(r, margin);
        ASSERT_TRUE(view.cvar(r, pixels));
        // The tighter direction decides: the larger of the two ratios is 1 when the rectangle just
        // fits and 0.9 with a margin.
        EXPECT_NEAR(std::max(pixels.Alto() / 1080, pixels.Ancho() / 1920), margin ? 0.9 : 1, 0.01);
    }
    EXPECT_TRUE(view.Rect_Visible(r));
    EXPECT_FALSE(view.Rect_Visible(TRectCoord(Place(10, 40), Place(11, 41))));
    EXPECT_FALSE(view.Rect_Visible(TRectCoord()));
    const double scale = view.Escala();
    // A rectangle without extent gives no scale to fit, so the old one must stay.
    view.Set_Rect_Vista(TRectCoord(Place(2, 40), Place(2, 40)), false);
    EXPECT_EQ(view.Escala(), scale);
}

TEST_F(View, GlidesToAPixel) {
    Look("UTM 31N", 3, 41, 0.05);
    // The place is already at that pixel and no new scale is asked for, so no timer starts.
    view.Posiciona_Anim(Place(3, 41), {960, 540}, -1, nullptr, 1);
    EXPECT_FALSE(view.EvTimer_IsOn());
    view.Posiciona_Anim(Place(3, 41), {1260, 540}, 0.1f, nullptr, 3);
    EXPECT_TRUE(view.EvTimer_IsOn());
    EXPECT_TRUE(Near(Pixel(3, 41), 960, 540, 0.1));
    usleep(60000);
    // The same call again carries the glide on instead of restarting it. After 60 ms the place has
    // covered more than 3 of its 300 pixels, and the scale lies between 0.0525 and its goal of
    // 0.1.
    view.Posiciona_Anim(Place(3, 41), {1260, 540}, 0.1f, nullptr, 3);
    EXPECT_GT(Pixel(3, 41).x, 963);
    EXPECT_GT(view.Escala(), 0.0525);
    EXPECT_LT(view.Escala(), 0.1);
}

TEST_F(View, ComesBackToASavedView) {
    Look("UTM 31N", 3, 41, 0.05);
    TVistaIDRudu saved;
    view.Guarda_Vista(saved);
    // Another projection is set as well, so the restored view must bring back its projection, not
    // only place and scale.
    Look("Mercator", 20, 10, 0.7);
    view.Restaura_Vista(saved);
    EXPECT_TRUE(Near(Pixel(3, 41), 960, 540, 0.1));
    // Eye and matrices worked out afresh must agree with what was restored.
    view.Calcula_Ojo();
    view.Calcula_Matrices();
    EXPECT_TRUE(Near(Pixel(3, 41), 960, 540, 0.1));
}

// A plateau of 1000 m below the camera.
TEST_F(View, TheEyeStaysAboveTheGround) {
    // The comma operator makes FillAltsProys set the height and return true. It writes only the
    // first vector.
    struct : TAltServer {
        bool FillAltsHayDems() override { return true; }
        bool FillAltsProys(vector3D* p, int, int&) override { return p->z = 1000, true; }
        bool GetCoordsPantallaSuperf(const TPointIG&, TPuntoCoord&) override { return false; }
    } plateau;
    Look("UTM 31N", 3, 41, 0.05);
    view.alt_server = &plateau;
    view.Set_Vista_3D(2, Place(3, 40.999), Place(3, 41), 0, 1.0f);
    EXPECT_EQ(view.ground_under_eye, 1000);
    // The eye is lifted to 5 above the ground reported beneath it.
    EXPECT_EQ(view.eye.z, 1005);
    // A point 50 ahead on the plateau is very near, so its scale is capped at 3.
    EXPECT_LE(view.EscalaPunt3Di(int(view.eye.x), int(view.eye.y) + 50, 1000, 0), 3);
    EXPECT_EQ(view.EscalaPunt3Di(int(view.eye.x), int(view.eye.y) - 5000, 1000, 0), 1e-6);  // behind
}

TEST_F(View, ZoomsByTheDistanceOrTheSpeed) {
    // This is a reference into the shared settings, hence the reset at the end; otherwise later
    // tests would inherit the last mode.
    auto& mode = Config->TiempoReal.Autozoom_MovingMap;
    bool limited = false;
    mode = 3;  // 52.8 km in half of the 1080 pixels, less a margin
    // 52800 m at 0.01 pixels a metre take 528 of the 540 pixels in half the height, which leaves
    // 12 for the margin.
    EXPECT_NEAR(view.GetPixelsMetro_AutoZoom(10, limited, 52800, 0, 0, 0), 0.01, 1e-6);
    EXPECT_TRUE(limited);
    mode = 1;  // 2.78 metres a pixel at 100 km/h
    EXPECT_NEAR(view.GetPixelsMetro_AutoZoom(27.7778f, limited, 0, 0, 0, 0), 0.36, 1e-4);
    EXPECT_FALSE(limited);
    mode = 0;
    // With mode 0 there is no automatic scale, and -1 says so.
    EXPECT_EQ(view.GetPixelsMetro_AutoZoom(10, limited, 0, 0, 0, 0), -1);
    mode.ResetValor();
}

TEST_F(View, AScaleBarStandsBesideTheWorld) {
    Look("Mercator", 0, 0, 0.00001);  // 400 of 1920 pixels
    ASSERT_TRUE(picture.Crea(int(view.width), int(view.height)) && view.BeginPaint(picture));
    view.RestoreAll();
    view.Clear(TColoresIG::White);
    TBrujulaEscala().Pinta(view, true);
    view.EndPaint();
    // The world covers only columns 760 to 1160, so this corner at the lower left is off the map.
    // Of its 120 by 20 pixels more than 500 must be painted.
    EXPECT_GT(PaintedPixels({20, 1050, 140, 1070}), 500);
}
