/*
 * Paints features into an 800 x 600 picture and checks single pixels, given as metres from the
 * origin, against the expected colours. The fixture supplies a layer of parks and one of roads
 * whose colours are easy to tell apart. Most tests add features, place the view, call Paint and
 * then look at the picture, which keeps the last painting until the next one. At the fixture's
 * scale of 1 a metre is a pixel, and tests that change the scale look up pixels through the view,
 * so the same places still apply.
 */
#include "WithFeatures.h"
#include "drawing/MapNames.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"
#include "support/GLContext.h"
#include "support/Looks.h"
#include "support/Pictures.h"
#include "waypoints/routes/TRuta.h"

class Painting : public WithFeatures {
protected:
    static constexpr TColorIG kPaper = 0xFFFFFF, kCasing = 0x505050, kTar = 0x80D0FF, kWater = 0xFFD0A0,
                              kGrass = 0xC0F0D0;

    Painting() {
        FontRender.Init();
        set.capas.Anyade("Parks", true, 0, &TColoresIG::DarkGreen, &kGrass, 1, 1);
        set.capas.Anyade("Roads", true, 0, &kCasing, &kTar, 1, 2);
        // Day and night have separate styles, so both need the double line of 14 metres; otherwise
        // the roads would change shape at night.
        for (TAttrLines* style : {&Roads().attr_dia, &Roads().attr_noche})
            style->estilo_linea = 6, style->ancho_metros = 14;
    }
    ~Painting() override { FontRender.Delete(); }
    TCapaPolilineas& Roads() { return *set.capas.Busca(2); }

    // With PICTURES set to a folder, leaves the picture there.
    void Paint() {
        // A failed assertion only leaves Paint, not the test that called it.
        ASSERT_TRUE(picture.Crea(800, 600) && view.BeginPaint(picture));
        view.RestoreAll();
        // Labels noted in an earlier picture would otherwise keep their places and could push out
        // names in this one.
        view.ClearLabels();
        view.Clear(kPaper);
        view.CalculaZonaRect0();
        set.Pinta(view);
        set.Pinta__Sels(view, PAINT_Editing);
        view.EndPaint();
        KeepPicture(picture);
    }
    uint32_t ColourAt(double east, double north) const {
        // The mask 0xFFFFFF drops the top byte, so that only the three colour channels are
        // compared.
        return picture.GetPixel(Pixel(east, north).x, Pixel(east, north).y).color & kPaper.color;
    }
    // Looks at 3 x 3 pixels, since rounding may put a thin line one pixel beside its place. The
    // step is a pixel's size in metres, so it holds at every scale.
    bool InkNear(double east, double north) const {
        const double pixel = view.EscalaMpix();
        for (const int x : {-1, 0, 1})
            for (const int y : {-1, 0, 1})
                if (ColourAt(east + x * pixel, north + y * pixel) != kPaper.color) return true;
        return false;
    }

    // The ink of a name on a street that leads east.
    std::vector<Spot> Letters() const {
        constexpr int kDark = 0x60;
        std::vector<Spot> dark;
        // The street is 14 metres wide, so 4 metres to either side stay clear of its outline,
        // whose grey 0x50 would pass as ink below 0x60. The loops give the spots in ascending
        // order, as comparing and std::ranges::includes need.
        for (int east = -290; east < 90; east++)
            for (int north = -4; north <= 4; north++)
                if (TColorIG(ColourAt(east, north)).MediaGris() < kDark) dark.emplace_back(east, north);
        return dark;
    }

    TDibIGrasterizable picture;
};

TEST_F(Painting, ATownLooksLikeAMap) {
    Line({{-200, 0}, {5000, 0}}, 2, "High Street").sentido = 1;
    Line({{0, -200}, {0, 5000}}, 2, "North Road");
    Line({{-380, -250}, {-150, -120}, {0, -100}}, 2, "Carrer de l'Església");
    // The two inner squares are holes: (125, 125) lies in the first and must show paper, while
    // (70, 150) lies between the rings and is filled.
    Polygon({Square(50, 50, 220), Square(100, 100, 50), Square(180, 180, 50)});
    // Attributes of its own take precedence over those of the parks layer.
    Polygon({Square(-300, 80, 150)}).Act_AttrLines() = {.color = kWater, .color_relleno = kWater};
    Line({{-200, 40}}, 3, "Town hall| |Open daily"), Line({{-198, 42}}, 3, "Bank"), Line({{-100, 40}}, 3);
    Line({{-120, 150}}, 3, "Hill").Act_AttrFont() = {nullptr, 12, 30, 0};
    TPolilineaCoords& edited = Line({{0, -200}, {150, -220}, {250, -150}, {350, -200}}, 2, "New Lane");
    edited.RoutingInfo().left_start_adress = 1, edited.ext_routing->right_end_adress = 24;
    set.Crea_Rects();
    set.OrdenarPoligs_Por_Capa();
    // Sorting by layer may change indices, so the edited line is looked up by its address only
    // afterwards.
    set.Set_Modo_Edit_Polilinea(set.Busca_Polilinea(&edited), 1, view);
    Paint();
    // North Road's outlines run at about 7 metres either side of 0. Painted road by road they
    // would cut through this row; the fill of all roads has to come after all outlines.
    for (int east = -12; east <= 12; east++)
        EXPECT_EQ(ColourAt(east, 2), kTar.color) << "no outline crosses the junction";
    EXPECT_EQ(ColourAt(70, 150), kGrass.color);
    EXPECT_EQ(ColourAt(125, 125), kPaper.color);
    EXPECT_EQ(ColourAt(-200, 150), kWater.color);

    Config->Windows.Vision_Nocturna = 1;
    // At night the change goes to the night style alone; the day's fill is checked below to be
    // still kTar.
    Change(Roads(), CAMPO_LayerFillColour, 0x102030);
    set.capas.Busca(1)->bits.visible = false;
    Paint();
    EXPECT_EQ(ColourAt(300, 0), 0x102030u);
    EXPECT_EQ(ColourAt(70, 150), kPaper.color);
    EXPECT_EQ(Roads().attr_dia.color_relleno, kTar);

    Config->Windows.Vision_Nocturna = 0;
    set.capas.SetAllVisible();
    // Pixel goes through the view's own transformation, so the same places are found in the tilted
    // picture too.
    view.Cancela_Vista_3D(false);
    view.IncreAngloVista3Dx(0.9f);
    view.Posiciona_Centro_y_Escala(At(0, 0), 1);
    Paint();
    EXPECT_EQ(ColourAt(70, 150), kGrass.color);
    EXPECT_NE(ColourAt(0, -150), kPaper.color);
}

TEST_F(Painting, ASelectedPieceOfAStreetLeavesItsNameWhereItStands) {
    TPolilineaCoords& piece = Line({{-300, 0}, {100, 0}}, 2, "High Street");
    Line({{100, 0}, {300, 0}}, 2, "High Street");
    set.Crea_Rects();
    set.OrdenarPoligs_Por_Capa();
    const auto letters = [&] {
        // Has to live while Paint runs, as names are gathered for the whole picture.
        const MapNames ofPicture(view);
        Paint();
        return Letters();
    };
    const std::vector<Spot> before = letters();
    // Without this, two pictures with no name at all would count as equal.
    EXPECT_GT(before.size(), 50u);
    set.Set_Modo_Edit_Polilinea(set.Busca_Polilinea(&piece), -1, view);
    EXPECT_EQ(letters(), before);
}

TEST_F(Painting, ARouteAlongAStreetLeavesItsNameReadable) {
    Line({{-300, 0}, {300, 0}}, 2, "High Street");
    set.Crea_Rects();
    TRuta route;
    route.color = TColoresIG::LtGreen;
    route.width = 7;
    route.Anyade_coord(At(-300, 0), ""), route.Anyade_coord(At(300, 0), "");
    auto way = std::make_unique<TPolilineaCoords>();
    way->SetVertices(std::array{At(-300, 0), At(300, 0)});
    way->nombre = "High Street";
    route.Inserta_Polilinea(way.release(), 0, false);

    const MapNames ofPicture(view);
    ASSERT_TRUE(picture.Crea(800, 600) && view.BeginPaint(picture));
    view.Clear(kPaper);
    view.CalculaZonaRect0();
    {
        // The inner scope ends the names of the maps before the route is painted, while those of
        // the picture go on, so that the route meets names already written.
        MapNames ofMaps(view);
        ofMaps.BeginMap(1);
        set.Pinta(view);
        ofMaps.Write();
    }
    const std::vector<Spot> before = Letters();
    // Counts paper pixels along the middle of the street, looking at whatever the picture holds
    // when it is called.
    const auto gaps = [&] {
        int count = 0;
        for (int east = -290; east < 290; east++) count += ColourAt(east, 0) == kPaper.color;
        return count;
    };
    route.Pinta_(view, nullptr, 0, -1, true);
    KeepPicture(picture);
    EXPECT_GT(before.size(), 50u);
    // Every dark pixel from before must still be there. The size is compared too, since a second
    // copy of the name elsewhere would roughly double it.
    EXPECT_TRUE(std::ranges::includes(Letters(), before));
    EXPECT_NEAR(double(Letters().size()), double(before.size()), 0.3 * double(before.size()));  // once
    EXPECT_EQ(gaps(), 0) << "the route looks interrupted";
    EXPECT_EQ(ColourAt(-250, 0), TColorIG(TColoresIG::LtGreen).color);

    const MapNames ofMapWithoutNames(view);
    // Street and names are wiped, so now the route has to write the name itself.
    view.Clear(kPaper);
    view.ClearLabels();
    route.Pinta_(view, nullptr, 0, -1, true);
    view.EndPaint();
    KeepPicture(picture);
    EXPECT_GT(Letters().size(), 50u) << "the route names its street";
    EXPECT_EQ(gaps(), 0);
}

TEST_F(Painting, APictureHidesNamesThatReachIntoTheView) {
    ASSERT_TRUE(picture.Crea(800, 600) && view.BeginPaint(picture));
    const TRectIG all(0, 0, 800, 600), right(400, 0, 800, 600);
    for (const TRectIG& painted : {all, right}) {
        MapNames names(view);
        names.BeginMap(1);
        MapNames::WhenAllIsPainted(view, [] {});
        names.Hide(all, TMatriz3(), painted, {});
        // The point is 20 pixels left of the view. A picture painted from x = 0 hides it, one that
        // starts at 400 doesn't; both reach the right edge and hide the point beyond it.
        EXPECT_EQ(MapNames::IsHidden(view, {-20, 300}), painted == all);
        EXPECT_TRUE(MapNames::IsHidden(view, {820, 300}));
    }
    view.EndPaint();
}

TEST_F(Painting, ALongCoastLiesWhereItIsAtEveryScale) {
    // A vertex every 10 metres over 300 km, swinging 80 metres north and south; i = 15000 lies at
    // east 0.
    const auto coast = [](int i) { return Spot(i * 10 - 150000, int(80 * std::sin(i / 5.0))); };
    Spots ring;
    for (int i = 0; i <= 30000; i++) ring.push_back(coast(i));
    TPolilineaCoords& line = Line(ring, 3);
    // Closes the coast far to the south, so the land is below it and the checks expect grass 8
    // metres south and paper 8 metres north.
    ring.insert(ring.end(), {{150000, -90000}, {-150000, -90000}});
    for (const float scale : {1.f, 0.05f, 0.002f}) {
        view.Posiciona_Centro_y_Escala(At(0, 0), scale);
        Paint();
        // These vertices span 300 metres either side of the middle, which is in view at each of
        // the three scales.
        for (int i = 14970; i < 15030; i++)
            ASSERT_TRUE(InkNear(coast(i).first, coast(i).second)) << scale << ' ' << i;
    }
    // The line's own ink could cover the pixels that tell land from sea.
    line.bits.visible = false;
    Polygon({ring});
    for (const float scale : {1.f, 20.f}) {
        view.Posiciona_Centro_y_Escala(At(0, coast(15000).second), scale);
        Paint();
        EXPECT_EQ(ColourAt(0, coast(15000).second - 8), kGrass.color);
        EXPECT_EQ(ColourAt(0, coast(15000).second + 8), kPaper.color);
    }
}

TEST_F(Painting, ScaleLimitsAndLevelsHideAndSpecksShow) {
    // The first line is limited by its own attributes, the second by its level; 40 and 60 metres
    // per pixel lie either side of the limit of 50.
    Line({{0, 0}, {3000, 0}}, 3).Act_AttrLines().max_mpix = 50;
    Line({{0, 1000}, {3000, 1000}}, 3).nivel = 4;
    Change(*set.niveles.Busca(4), CAMPO_LayerShowUpToScale, 50);
    // One metre is at most 1/40 of a pixel here, yet such features must leave a mark.
    Line({{0, -1000}, {1, -1000}}, 3), Polygon({Square(0, -2000, 1)});
    for (const float metresPerPixel : {40.f, 60.f}) {
        view.Posiciona_Centro_y_Escala(At(0, 0), 1 / metresPerPixel);
        Paint();
        EXPECT_EQ(InkNear(1500, 0), metresPerPixel < 50);
        EXPECT_EQ(InkNear(1500, 1000), metresPerPixel < 50);
        EXPECT_TRUE(InkNear(0, -1000) && InkNear(0, -2000));
    }
}

TEST_F(Painting, ADoubleLineWithoutAFillColourIsWhiteInside) {
    TAttrLines& style = Line({{-200, 0}, {200, 0}}, 3).Act_AttrLines();
    style.estilo_linea = 7, style.ancho_pix = 16;
    view.Posiciona_Centro_y_Escala(At(0, 0), 1);
    Paint();
    // The line is 16 pixels wide, so 0 is in its middle and 5 pixels off is already in one of its
    // two edges.
    EXPECT_EQ(ColourAt(0, 0), kPaper.color);
    EXPECT_NE(ColourAt(0, 5), kPaper.color);
}

TEST_F(Painting, LinesAndBordersAreWiderOnADenseScreen) {
    constexpr int kWidth = 8, kLine = 0, kBorder = 100;
    Line({{-200, kLine}, {200, kLine}}, 3).Act_AttrLines().ancho_pix = kWidth;
    // The fill is paper, so in the column counted below only the border is black, not the inside.
    Polygon({Square(-100, kBorder, 150)}).Act_AttrLines() = {
        .color = TColoresIG::Black, .color_relleno = kPaper, .ancho_pix = kWidth};
    for (const int scale : {1, 2}) {
        // Here scale is the density of the screen: 8 pixels become 16 at 2, while a metre of the
        // map stays a pixel.
        view.screen_scale = float(scale);
        view.Posiciona_Centro_y_Escala(At(0, 0), 1);
        Paint();
        for (const int north : {kLine, kBorder}) {
            int inked = 0;
            for (int y = -30; y < 30; y++)
                inked += picture.GetPixel(Pixel(0, north).x, Pixel(0, north).y + y) == TColoresIG::Black;
            EXPECT_NEAR(inked, kWidth * scale, 2) << north;
        }
    }
}

TEST_F(Painting, In3DAPolygonIsItsClosedOutline) {
    GLContext context(800, 600);
    ASSERT_TRUE(context.ok);
    // The ring is left open: its south side, checked at (0, -100), exists only if the last vertex
    // is joined to the first.
    TPolilineaCoords& polygon = Polygon({{{-100, -100}, {-100, 100}, {100, 100}, {100, -100}}});
    view.opengl = context.dc.opengl, view.opengl_active = true;
    view.Set_Vista_3D(2, At(0, -600), At(0, 0), 0, 0.6f);
    const auto inked = [&](double east, double north) {
        const TPointIG p = Pixel(east, north);
        // Five pixels on a diagonal cross a thin line whether it runs across or up the screen.
        return std::ranges::any_of(std::array{-2, -1, 0, 1, 2},
                                   [&](int d) { return !Looks(context.At(p.x + d, p.y + d), kPaper); });
    };
    for (const bool withItsMap : {true, false}) {
        context.gl().IniPaint();
        context.gl().SetClearColor(kPaper);
        if (withItsMap) {
            view.Activa_Matrix4x4_OpenGL(0, false);
            set.Pinta(view);
            view.Desactiva_Matrix4x4_OpenGL();
        } else {
            polygon.Pinta(view, PAINT_Normal, -1, -1, nullptr, false);
        }
        EXPECT_TRUE(inked(0, -100) && inked(0, 100) && inked(100, 0) && inked(-100, 0)) << withItsMap;
        // Inside there is no fill in 3D, only paper.
        EXPECT_FALSE(inked(20, 0));
    }
    // The view outlives the local context and is closed in the fixture's destructor, so it must
    // let go of the pointer first.
    view.opengl_active = false, view.opengl = nullptr;
}
