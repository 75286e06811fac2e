/*
 * Paints tracks into an 800 by 600 picture, or an OpenGL context for the view in space, and judges
 * the result by its pixels. A test fills the inherited track, aims the view with Look, draws with
 * Paint and then asks Ink for the colour at a place on the ground. Places are turned into pixels
 * by the view as it stands at that moment, so it must not be moved between painting and asking.
 * Some tests compare with a plain walk over the points instead, or read colours and heights
 * without painting.
 */
#include "canvas/IDC_VarnoGPS.h"
#include "canvas/TAltServer.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "elements/colours/TColorVariableParams.h"
#include "elements/fields/Fields.h"
#include "geo/plane/Segments.h"
#include "support/GLContext.h"
#include "support/Looks.h"
#include "support/Pictures.h"
#include "tracks/TrackCache.h"
#include "tracks/WithTracks.h"
#include "tracks/fields/FieldTexts.h"
#include "tracks/painting/ScreenTransform.h"
#include "tracks/painting/TrackLayer.h"

class Painting : public WithTracks {
protected:
    static constexpr int kWidth = 800, kHeight = 600;

    Painting() {
        view.width = kWidth, view.height = kHeight;
        track.color = TColoresIG::LtRed;
    }
    // The view is closed in the body, before the members go: the picture is declared after it and
    // so is destroyed first.
    ~Painting() override { view.Cerrar(); }

    // The scale fixes how much ground is seen: at 0.5 pixels per metre the 600 rows cover 1200 m,
    // from -150 to 1050 m north around a centre at 450.
    void Look(const TPuntoCoord& centre, double pixels_per_metre, const char* projection = "UTM 31N") {
        view.Set_Proyeccion(Named(projection));
        view.Posiciona_Centro_y_Escala(centre, float(pixels_per_metre));
    }
    void Paint(const std::function<void()>& paint) {
        // The picture is created anew for each paint. If that fails, the assertion leaves only
        // this method and the test goes on with its next line.
        ASSERT_TRUE(picture.Crea(kWidth, kHeight) && view.BeginPaint(picture));
        view.RestoreAll();
        // Ink takes whatever isn't white for something drawn, so the ground has to be white.
        view.Clear(TColoresIG::White);
        paint();
        view.EndPaint();
    }
    void Paint(TDatosPintarTrack request = {}) {
        Paint([&] { track.Pinta(view, request); });
    }
    TPointIG Pixel(const TPuntoCoord& place) const {
        vector2D pixel;
        view.cvar(place, pixel);
        return {int(std::lround(pixel.x)), int(std::lround(pixel.y))};
    }
    // Of the first pixel around the place that isn't white.
    TColorIG Ink(const TPuntoCoord& place, int reach = 1) const {
        // The search is cut to the picture. For a place well outside, the loops have nothing to
        // visit and the answer is white, the same as for a place without ink. Rows are read from
        // the top, so the pixel found need not be the nearest.
        const TPointIG p = Pixel(place);
        for (int y = std::max(p.y - reach, 0); y <= std::min(p.y + reach, kHeight - 1); y++)
            for (int x = std::max(p.x - reach, 0); x <= std::min(p.x + reach, kWidth - 1); x++)
                if (picture.GetPixel(x, y) != TColoresIG::White) return picture.GetPixel(x, y);
        return TColoresIG::White;
    }
    bool InWindow(const TPuntoCoord& place) const {
        // The margin of 9 leaves room for a search with a reach of 8 around a place that passes.
        return TRectIG(9, 9, kWidth - 9, kHeight - 9).Contains({Pixel(place), Pixel(place)});
    }

    IDC_VarnoGPS view;
    TDibIGrasterizable picture;
};

TEST_F(Painting, APauseIsAGapAndSectionsHaveTheirColours) {
    FillStraight(track, 10);
    // The points are 100 m apart and the flag belongs to the end of a segment, so the line is
    // missing from 200 to 300 m. The section that starts at point 6 is blue from 600 m on.
    track.puntos[3].Estado.joined = false;
    track.Crea_Nuevo_Tramo(6)->Datos()->Color = TColoresIG::LtBlue;
    Look(At(0, 450), 0.5);
    Paint();
    for (auto [north, colour] : {std::pair(150, TColoresIG::LtRed),
                                 {250, TColoresIG::White},
                                 {350, TColoresIG::LtRed},
                                 {650, TColoresIG::LtBlue}})
        EXPECT_TRUE(Looks(Ink(At(0, north)), colour)) << north;
    Paint([&] { track.Pinta_Elemento(view, nullptr, nullptr); });  // a layer of a hyper map
    EXPECT_TRUE(Looks(Ink(At(0, 150)), TColoresIG::LtRed));
    // The limits are fractions of point numbers: 3.5 is 350 m and 4.25 is 425 m. The places asked
    // for lie 10 m, or 5 pixels, to either side of them.
    Paint({.inicio = 3.5, .fin = 4.25});
    for (auto [north, inked] : {std::pair(340, false), {360, true}, {415, true}, {435, false}})
        EXPECT_EQ(Ink(At(0, north)) != TColoresIG::White, inked) << north;
}

TEST_F(Painting, DoubleLinesAreAsWideAsPlainOnesOnADenseScreen) {
    constexpr int kPlain = 0, kDouble = 7;
    FillStraight(track, 10);
    track.ancho = 8;
    // A width of 8 at a screen scale of 2 should cover 16 pixels in both styles.
    view.screen_scale = 2;
    Look(At(0, 450), 0.5);
    for (const int style : {kPlain, kDouble}) {
        track.estilo_linea = style;
        Paint();
        const auto [x, y] = Pixel(At(0, 430));
        // Both ends start at the middle of the line, so a line that isn't drawn measures 0 and
        // fails.
        int first = x, last = x;
        for (int i = x - 30; i < x + 30; i++)
            if (picture.GetPixel(i, y) != TColoresIG::White) first = std::min(first, i), last = i;
        EXPECT_NEAR(last - first, 16, 2) << style;
    }
}

TEST_F(Painting, ASegmentThatOnlyCutsACornerIsDrawnAtAnyZoom) {
    track.puntos.Anyade(Point(At(-300, -300), 0));
    track.puntos.Anyade(Point(At(300, 300), 100));
    track.Recalculate();
    const TPuntoCoord middle = Between(track.puntos[0].Coord, track.puntos[1].Coord, 0.5);
    for (double scale : {1.0, 50.0}) {
        Look(middle, scale);
        // With the middle at pixel (20, 20), both ends are outside even at scale 1, near (-280,
        // 320) and (320, -280). The line just cuts the top left corner, and leaving out segments
        // whose ends are both out of sight would lose it.
        view.Posiciona(middle, {20, 20}, float(scale), nullptr);
        Paint();
        EXPECT_TRUE(Looks(Ink(middle, 2), TColoresIG::LtRed)) << scale;
    }
}

TEST_F(Painting, EveryPointInSightIsNearInkAndFewVerticesAreDrawn) {
    Wanderer(11, true).Fill(track, 40000);
    for (int mode : {0, 1}) {
        for (double scale : {0.002, 0.02, 0.3}) {
            const TPuntoCoord centre = track.puntos[20000].Coord;
            Look(centre, scale);
            // The fraction shrinks as the scale grows, from 0.5 at 0.002 to 0.0033 at 0.3, which
            // brings the viewpoint closer in step with the zoom.
            if (mode) view.Set_Vista_3D(1, Between(centre, At(0, -1e6), 0.001 / scale), centre, 0, 0.8f);
            // The count runs on from one paint to the next, so only the difference tells what this
            // one drew. The limit is a quarter of the 40000 points.
            const long long before = track.Cache().painted_vertices;
            Paint();
            KeepPicture(picture, "wander" + std::to_string(mode) + "-" + std::to_string(scale));
            EXPECT_LT(track.Cache().painted_vertices - before, 10000) << scale;
            for (int i = 0; i < track.NumeroPuntos(); i += 7) {
                const TPuntoCoord& place = track.puntos[i].Coord;
                // Points out of sight pass at once. The others may be up to 8 pixels from ink in
                // each direction, which lets the drawn line leave out vertices but not stray far.
                ASSERT_TRUE(!InWindow(place) || Ink(place, 8) != TColoresIG::White)
                    << mode << ' ' << scale << ' ' << i;
            }
            view.Cancela_Vista_3D(true);
        }
    }
}

TEST_F(Painting, AStepAcrossTheDateLineDoesntCrossTheWorld) {
    // From 179 to -179 is a step of 2 degrees, but taken as plain numbers it is 358 and would run
    // through longitude 0, where the last check wants white.
    for (double lon : {170.0, 179.0, -179.0, -170.0})
        track.puntos.Anyade(Point(TPuntoCoord(TPuntoGrados(lon, 10)), lon));
    track.Recalculate();
    // The equator, some 40000 km, takes about 720 of the 800 pixels at this scale, so both sides
    // of the date line are in the picture.
    Look(TPuntoCoord(TPuntoGrados(0, 0)), 1.8e-5, "Mercator");
    Paint();
    EXPECT_TRUE(Looks(Ink(TPuntoCoord(TPuntoGrados(-175, 10))), TColoresIG::LtRed));
    EXPECT_TRUE(Looks(Ink(TPuntoCoord(TPuntoGrados(0, 10)), 5), TColoresIG::White));
}

TEST_F(Painting, AStraightRoadKeepsItsColours) {
    for (int i = 0; i < 2000; i++)
        track.puntos.Anyade(Point(At(0, i * 5), i < 900 ? i : i < 1100 ? 900 + (i - 900) * 5 : i + 800));
    track.Recalculate();
    TColorVariableParams scale;
    scale.SetDegradadoNormal();
    scale.SetExtremos(3.6, 18);  // km/h
    track.color_scale = &scale;
    Config->Campos.Colorear = CAMPO_GroundSpeed;
    Look(At(0, 5000), 0.05);
    Paint();
    // 2000 m is point 400, on the fast stretch, and 5000 m is point 1000, in the middle of the
    // slow one.
    EXPECT_TRUE(Looks(Ink(At(0, 2000)), scale.ColorParam(18), 8));
    EXPECT_TRUE(Looks(Ink(At(0, 5000)), scale.ColorParam(3.6), 8));
    EXPECT_TRUE(Looks(track.ColorVar(1000), scale.ColorParam(3.6), 8));
}

TEST_F(Painting, ASteepStepOfADrawnTourHasTheColourOfItsSlope) {
    // Only the second step climbs, 300 m in 600 m, which is 50 %. A point has the slope of the
    // step that leads to it, so point 2 gets the colour of 50 and its neighbours that of 0.
    for (const auto& [north, altitude] : {std::pair(0, 1000), {600, 1000}, {1200, 1300}, {1800, 1300}})
        track.puntos.Anyade(Point(At(0, north), north, float(altitude)));
    track.Recalculate();
    TColorVariableParams scale;
    scale.SetDegradadoNormal();
    scale.SetExtremos(0, 50);  // %
    track.color_scale = &scale;
    Config->Campos.Colorear = CAMPO_LiveSlope;
    for (const auto& [point, slope] : {std::pair(1, 0), {2, 50}, {3, 0}})
        EXPECT_TRUE(Looks(track.ColorVar(point), scale.ColorParam(slope), 8)) << point;
}

TEST_F(Painting, HighlightsArrowsAndMarksShow) {
    Wanderer(5).Fill(track, 400);
    track.Crea_PuntoRoadbook(150);
    Config->Tracks.DrawTrackArrows = true;
    TRectCoord extent;
    ASSERT_TRUE(track.Incre_Extremos(extent));
    Look(extent.Centro(), 500 / extent.Tamanyo());
    // All the marks are painted together for the kept picture. No pixel of this one is tested,
    // only one of the navigated track further down.
    Paint({.resalte = TDatosPintarTrack::kSelected,
           .punto_senyalado = 30,
           .sel_primero = 60,
           .subtrack_inicio = 250,
           .subtrack_fin = 330,
           .antialias = true});
    KeepPicture(picture, "highlights");
    Paint({.resalte = TDatosPintarTrack::kNavigated});
    KeepPicture(picture, "navigated");
    EXPECT_TRUE(Looks(Ink(track.puntos[100].Coord, 4), TColoresIG::LtGreen));
}

TEST_F(Painting, PicksAndRectanglesFindWhatAWalkFinds) {
    // The generator keeps a name because it also gives the mouse positions below.
    Wanderer way(9);
    way.Fill(track, 4000);
    for (int mode : {0, 1, 2}) {
        const TPuntoCoord centre = track.puntos[2000].Coord;
        Look(centre, 0.2);
        if (mode) view.Set_Vista_3D(mode, Between(centre, At(0, -1e6), 0.005), centre, 0.3f, 0.9f);
        // The screen positions have to be worked out for this view before PuntoPantalla reads
        // them.
        track.Calcula_pant(view);
        const TRectIG area(300, 200, 520, 390);
        std::vector<bool> inside, selected;
        std::vector<TPointIG> pixels;
        for (int i = 0; i < track.NumeroPuntos(); i++) {
            const TPointIG p = pixels.emplace_back(track.PuntoPantalla(i));
            // Left and top belong to the rectangle, right and bottom don't: a point at x = 519 is
            // inside, one at 520 is not.
            inside.push_back(p.x >= area.left && p.x < area.right && p.y >= area.top && p.y < area.bottom);
        }
        // The selection of the previous mode would otherwise be counted in this one.
        track.Deselecciona();
        EXPECT_TRUE(track.Selecciona_Puntos_Rect(area));
        for (const TPuntVol& point : track.puntos) selected.push_back(point.Estado.selected);
        EXPECT_EQ(selected, inside);

        for (int round = 0; round < 25; round++) {
            const TPointIG mouse(way.Below(kWidth), way.Below(kHeight));
            // Of several points equally near, min_element gives the first, so PickPoint must
            // choose the lowest number too.
            const auto closest =
                std::ranges::min_element(pixels, {}, [&](auto& p) { return DistanciaTx(p, mouse); });
            float distance = -1;
            int point = -1, segment = -1;
            ASSERT_TRUE(track.PickPoint(view, mouse, distance, point));
            EXPECT_EQ(point, closest - pixels.begin()) << mode;
            if (!track.PickSegment(view, mouse, distance, segment)) continue;
            EXPECT_TRUE(track.puntos[segment].Estado.joined);
            // A segment has the number of its end point: it joins segment - 1 to segment, and the
            // flag tested above is that of its end.
            const segmento2D found(pixels[segment].vec2D(), (pixels[segment - 1] - pixels[segment]).vec2D());
            EXPECT_NEAR(distance, Distancia_Punto_Segmento_X(mouse.vec2D(), found), 1);
        }
    }
    // The points are counted before the deletion, as the declarations run from left to right. The
    // selection is the one left by the last mode.
    const int before = track.NumeroPuntos(), gone = track.DeleteSelectedPoints();
    EXPECT_TRUE(gone > 0 && gone < before && track.NumeroPuntos() == before - gone);
}

TEST_F(Painting, TheKeptPictureHasNoSeams) {
    std::vector<std::unique_ptr<TVolGPS>> tracks;
    std::vector<TrackLayer::Item> items;
    for (unsigned seed = 0; seed < 12; seed++) {
        // Each track is held by its own pointer, so the addresses kept in the items stay good
        // while the vector grows.
        Wanderer(seed).Fill(*tracks.emplace_back(std::make_unique<TVolGPS>()), 1500);
        items.push_back({tracks.back().get(), {.antialias = true}});
    }
    TrackLayer layer;
    layer.min_vertices = 100;
    Look(At(0, 0), 0.2);
    // Nothing moves for the first two paints, then the view goes along one axis and along both.
    // The last picture is thus reached through several moves.
    for (TPointIG move : {TPointIG(0, 0), {0, 0}, {37, 0}, {-90, 55}, {3, -120}}) {
        view.Realizando_Panning3({double(move.x), double(move.y), 0}, true, nullptr);
        Paint([&] { layer.Paint(view, items); });
    }
    EXPECT_TRUE(layer.KeepsPicture());
    KeepPicture(picture, "layer");
    // A copy of the pixels, row by row, because the next Paint creates the picture again.
    std::vector<TColorIG> kept;
    for (int i = 0; i < kWidth * kHeight; i++) kept.push_back(picture.GetPixel(i % kWidth, i / kWidth));

    const auto different = [&](int tolerance) {
        int count = 0;
        for (int i = 0; i < kWidth * kHeight; i++)
            count += !Compara_Colores(kept[i], picture.GetPixel(i % kWidth, i / kWidth), uint8_t(tolerance));
        return count;
    };
    const auto inked = std::ssize(kept) - std::ranges::count(kept, TColoresIG::White);
    EXPECT_GT(inked, 10000);

    // This layer has no earlier picture to build on, so it shows what the moved one should look
    // like. With 20000 inked pixels, fewer than 20 may differ at all.
    TrackLayer fresh;
    fresh.min_vertices = 0;
    Paint([&] { fresh.Paint(view, items); });
    EXPECT_LT(different(0), inked / 1000);
    Paint([&] {
        for (auto& [each, request] : items) each->Pinta(view, request);
    });
    EXPECT_LT(different(12), inked / 20);  // long lines are drawn in pieces there
}

TEST_F(Painting, InThreeDimensionsItFliesOverItsShadow) {
    // Flat ground at 50 m that counts how often it is asked. With known off it gives no altitude
    // and leaves the point as it was.
    struct Plain : TAltServer {
        bool FillAltsHayDems() override { return models; }
        bool FillAltsProys(vector3D*, int, int&) override { return false; }
        bool GetCoordsPantallaSuperf(const TPointIG&, TPuntoCoord&) override { return false; }
        bool FillAltsCoord(TPuntoCoord& point, int&) override {
            asked++;
            if (known) point.alt = 50;
            return known;
        }
        int asked = 0;
        bool models = true, known = true;
    } ground;
    // A level line at 400 m from -1000 to 1000 m east, with a point every 0.1 m. Its 20000 points
    // must be painted with fewer than 500 questions about the ground.
    for (int i = 0; i < 20000; i++) track.puntos.Anyade(Point(At(i * 0.1 - 1000, 0), i * 0.1, 400));
    track.Recalculate();
    track.ancho = 4;
    Config->_3D.Modo_Pintar_Track_Suelo_3D = 1;
    Config->_3D.Use_3D_Fog = false;

    GLContext context(kWidth, kHeight);
    ASSERT_TRUE(context.ok);
    Look(At(0, 0), 0.2);
    view.opengl = context.dc.opengl, view.opengl_active = true;
    view.Set_Vista_3D(2, At(0, -3000), At(0, 0), 0, 1.1f);
    view.alt_server = &ground;
    context.gl().IniPaint();
    context.gl().SetClearColor(TColoresIG::White);
    TDatosPintarTrack request;
    track.Pinta(view, request);
    const auto seen_at = [&](float altitude) {
        TPuntoCoord place = At(200, 0);
        place.alt = altitude;
        return context.At(Pixel(place).x, Pixel(place).y);
    };
    EXPECT_TRUE(Looks(seen_at(400), TColoresIG::LtRed));
    // Halfway between the line at 400 and its shadow at 50, so the two are separate and nothing
    // fills the space between them.
    EXPECT_TRUE(Looks(seen_at(225), TColoresIG::White));
    EXPECT_TRUE(Looks(seen_at(50), TColoresIG::Gray));
    EXPECT_LT(ground.asked, 500);

    const int mode = std::exchange(modo_idc_opengl, 1);  // the foot of a point's symbol stands on the line
    TPuntVol& marked = track.puntos[12000];
    const TPointIG foot = Pixel(marked.Coord);
    for (const bool shown : {false, true}) {
        // Each round looks at the picture of the paint before it: the first has no waypoint yet,
        // the second shows the one made at the end of the first. Six pixels up is clear of the
        // line, which is 4 wide.
        EXPECT_NE(bool(Looks(context.At(foot.x, foot.y - 6), TColoresIG::White)), shown);
        marked.CreateWaypoint().SetSubString(TBaliza::Name, "Hut");
        marked.Baliza()->SetTextColour(TColoresIG::LtBlue);
        marked.Baliza()->Modo.FondoTransp = false;
        track.TeModifique();
        track.Recalculate();
        context.gl().SetClearColor(TColoresIG::White);
        track.Pinta(view, request);
    }
    EXPECT_GT(marked.Baliza()->TextColour().Blue(), 200);  // black only while it is painted
    EXPECT_FALSE(marked.Baliza()->Modo.FondoTransp);
    marked.QuitaContenedor();
    modo_idc_opengl = mode;

    for (int i = 0; i < track.NumeroPuntos(); i++)  // what a view makes do with is none of its figures
        ASSERT_FALSE(track.PointValue(CAMPO_GroundAltitude, i)) << i;

    ground.known = false;  // and the map a plain at 0, where a walk belongs
    Config->_3D.Modo_Pintar_Track_Suelo_3D = 0;
    for (int i = 0; i < track.NumeroPuntos(); i++) track.puntos[i].AlturaSuelo = -1;
    for (const bool models : {true, false})
        for (const auto& [activity, altitude] : {std::pair(kActivityWalking, 0), {kActivityFlying, 400}}) {
            ground.models = models;
            *track.Category(CAMPO_CategoryActivity) = activity;
            context.gl().SetClearColor(TColoresIG::White);
            track.Pinta(view, request);
            // Both heights are looked at in every case, so a line drawn at the wrong one, or at
            // both, fails.
            for (const int height : {0, 400})
                EXPECT_EQ(bool(Looks(seen_at(float(height)), TColoresIG::LtRed)), height == altitude)
                    << activity << ground.models;
        }
    // The context ends with this test, but the view is closed later by the fixture and must not
    // keep its pointer.
    view.opengl_active = false, view.opengl = nullptr;
}

TEST_F(Painting, InThreeDimensionsALineGoesStraightOnWhereAltitudesAreMissing) {
    constexpr int kCount = 5000, kLastKnown = 4899;
    for (int i = 0; i < kCount; i++) {
        // Missing are every tenth point from 5, all from 2001 to 2999 and all after 4899. The
        // others are at 1000 + i, so a straight line over a gap gives the same sum: 2100, between
        // 3000 m at point 2000 and 4000 m at point 3000, is at 3100. After the last known one its
        // 5899 m holds.
        const bool missing = i % 10 == 5 || (i > 2000 && i < 3000) || i > kLastKnown;
        track.puntos.Anyade(Point(At(0, i), i, missing ? TPuntVol::kNoAltitude : 1000 + float(i)));
    }
    track.Recalculate();
    Config->_3D.Modo_Pintar_Track_Suelo_3D = kAltitudesOrGround;
    Look(At(0, 0), 0.2);
    view.Set_Vista_3D(2, At(0, -3000), At(0, 0), 0, 1.1f);
    const auto view_now = ScreenTransform::Of(view);
    for (const auto& [i, height] :
         {std::pair(5, 1005), {14, 1014}, {15, 1015}, {2100, 3100}, {2995, 3995}, {4999, 1000 + kLastKnown}})
        EXPECT_NEAR(view_now->Height(track.puntos[i]), height, 0.5) << i;
    for (const auto& [ground, height] : {std::pair(700, 1015), {1100, 1100}}) {  // it never dives, nor digs
        // Ground at 700 is below the 1015 between the neighbours and changes nothing, while ground
        // at 1100 lifts the point to it.
        track.puntos[15].AlturaSuelo = float(ground);
        EXPECT_NEAR(view_now->Height(track.puntos[15]), height, 0.5);
    }
}

TEST_F(Painting, AViewLargerThanTheWorldSeesItsMiddle) {
    // The 800 pixels span from 16000 km, less than the way round the world, to 80000 km, about
    // twice that.
    for (const double metresPerPixel : {20000, 40000, 50000, 60000, 100000}) {
        for (const double latitude : {-30, -1, 20}) {
            const TPuntoCoord place(TPuntoGrados(-1, latitude));
            Look(place, 1 / metresPerPixel, "Lat/Long");
            ASSERT_TRUE(view.CalculaZonaRect0());
            EXPECT_TRUE(view.visible_rect.Punto_Interior(place)) << metresPerPixel << ", " << latitude;
        }
    }
}
