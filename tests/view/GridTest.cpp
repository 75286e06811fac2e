/*
 * Paints coordinate grids into a picture in memory and checks them by counting lines and painted
 * pixels. A test sets the grid options in the shared Config with AskGrid, places the view with
 * Look, paints with Pinta and then reads the picture through Has, Crosses and PaintedPixels. The
 * options must be set before Pinta, since what is read is what was painted last. The cases cover
 * the number of lines, their place, other datums and projections, the border of two zones, and
 * labels that give way when they are too many.
 */
#include "canvas/TGestorTags.h"
#include "view/WithView.h"

class Grid : public WithView {
protected:
    // Switches on exactly one of the two grids, so that what an earlier case asked for can't be
    // painted as well. The step goes to the chosen grid alone; the other one keeps its old step.
    void AskGrid(bool degrees, float step, bool labels = false) {
        auto& map = Config->Mapa;
        map.Pinta_Rejilla_Grados = degrees;
        map.Pinta_Rejilla_UTM = !degrees;
        map.Pinta_Labels_Rejilla_Grad = map.Pinta_Labels_Rejilla_Proy = labels;
        (degrees ? map.Escala_Rejilla_Grados : map.Escala_Rejilla_UTM) = step;
    }
    // How many lines cross a row or a column of the picture.
    int Crosses(bool row, int at) const {
        int n = 0;
        bool before = false;
        // The height of the picture may be negative, hence its absolute value.
        for (int i = 0; i < (row ? picture.Width() : std::abs(picture.Height())); i++) {
            const bool now = row ? Has(i, at) : Has(at, i);
            // Counts where a run of painted pixels begins, so a line two pixels thick counts once.
            // A line at pixel 0 counts too, as nothing is taken to lie before it.
            n += now && !before;
            before = now;
        }
        return n;
    }
};

// A degree of latitude, and of longitude in this projection, is 111.19 km.
TEST_F(Grid, MeridiansAndParallels) {
    struct {
        const char* projection;
        double lon, lat, scale;
        float step;
        int meridians, parallels;
    } cases[] = {
        {"Lat/Long", 2.05, 41.05, 0.009, 0.5, 4, 2},     // 1.92 x 1.08 degrees
        {"Lat/Long", 2.05, 41.05, 0.0009, 0.5, 19, 11},  // wide views: whole degrees
        {"Lat/Long", 0, 0, 0.00004, 10, 37, 19},         // the world, smaller than the window
        {"Lat/Long", 179.3, 41.05, 0.009, 0.5, 4, 2},    // ends at the edge of the world
        {"Mercator", 5, 0, 0.00002, 10, 37, 17},         // no parallel beyond 85
        {"Lat/Long", 2.05, 41.05, 0.009, 0, 12, 6},      // without a step: every 10 minutes
    };
    // In the first case 1920 pixels at 0.009 pixels per metre are 1.92 degrees, from 1.09 to 3.01:
    // the meridians 1.5, 2, 2.5 and 3. From 40.51 to 41.59 there are two parallels, 41 and 41.5.
    for (const auto& c : cases) {
        AskGrid(true, c.step);
        Look(c.projection, c.lon, c.lat, c.scale);
        Pinta();
        int row = 0, column = 0;
        // The best of several neighbouring rows is taken, since one of them may run along a
        // parallel, where the meridians don't stand out. A count of 100 or more is taken as none.
        for (int i = 533; i < 545; i++) row = std::max(row, Crosses(true, i) < 100 ? Crosses(true, i) : 0);
        for (int i = 953; i < 966; i++)
            column = std::max(column, Crosses(false, i) < 100 ? Crosses(false, i) : 0);
        EXPECT_EQ(row, c.meridians) << c.projection << " " << c.lon << " " << c.scale;
        EXPECT_EQ(column, c.parallels) << c.projection << " " << c.lon << " " << c.scale;
    }
}

TEST_F(Grid, LinesStandWhereTheirCoordinatesAre) {
    AskGrid(true, 0.5);
    Look("Lat/Long", 2, 41, 0.009);
    Pinta();
    // The view is centred on 2, 41, so that meridian must be column 960 and that parallel row 540.
    EXPECT_TRUE(Has(960, 100) && Has(100, 540));
    TPointIG p;
    ASSERT_TRUE(view.cvar(TPuntoGrados(2.5, 41.5), p));
    // The rectangle is two pixels wide and 20 high. A line one pixel wide paints 20 of its 40
    // pixels, whichever of the two columns rounding puts it in.
    EXPECT_EQ(PaintedPixels({p.x, 100, p.x + 2, 120}), 20);
    EXPECT_EQ(PaintedPixels({100, p.y, 120, p.y + 2}), 20);
}

// The origin of the Swiss grid, 600000 200000, as in PointsTest.cpp.
TEST_F(Grid, KilometresAreCountedOnTheGivenDatum) {
    // The step is in kilometres: 0.1 km at 0.5 pixels per metre gives 50 pixels. The centre has
    // round coordinates, so one line each way must pass near pixel 960, 540.
    AskGrid(false, 0.1f);
    Config->Coordenadas.Sistema = PROY_Swiss;
    GeoHooks.Sistema = PROY_Swiss;
    Look("Lat/Long", 7.438632, 46.951083, 0.5);
    Pinta("swiss", Datums->Obten_Datum_Str("CH-1903"));
    EXPECT_GT(PaintedPixels({957, 510, 964, 512}), 0);  // a line every 50 pixels
    EXPECT_GT(PaintedPixels({930, 537, 932, 544}), 0);
}

TEST_F(Grid, ThePoleIsSurroundedByAllMeridians) {
    AskGrid(true, 30);
    TProyeccion polar = Named("Lambert AzimuthalEqualArea");
    TParamsProy params;
    polar.GetParams(params);
    *params[0].valor = 80;
    // The new value was written through the pointer that GetParams gave, so the projection is
    // calculated again before the view takes it.
    ASSERT_TRUE(polar.Calculos());
    view.Set_Proyeccion(polar);
    view.Posiciona_Centro_y_Escala(Place(0, 89.999), 0.0001f);
    Pinta("polo");
    int around = 0;
    // Starts with what lies at angle 0, or else a meridian there would be counted at the start and
    // again at the end of the circle.
    bool before = Has(960 + 300, 540);
    // The circle of 300 pixels is about 1885 pixels long, so 7200 samples are nearly four per
    // pixel and no thin line is jumped over. A step of 30 degrees gives 360 / 30 = 12 meridians.
    for (int i = 0; i < 7200; i++) {
        const double a = i * M_PI / 3600;
        const bool now = Has(int(960 + 300 * std::cos(a)), int(540 + 300 * std::sin(a)));
        around += now && !before;
        before = now;
    }
    EXPECT_NEAR(around, 12, 1);
}

TEST_F(Grid, KilometricLines) {
    struct {
        const char* what;
        double lon, lat, scale;
        float step;
        int system, across, down, width = 1920;
    } cases[] = {
        {"20 pixels apart", 3, 41, 0.0201, 1, PROY_UTM, 40, 54, 800},
        {"19 pixels apart", 3, 41, 0.0190, 1, PROY_UTM, 0, 0, 800},
        {"more than 50 lines", 3, 41, 0.0201, 1, PROY_UTM, 0, 0},
        {"wider than 700 km", 3, 41, 0.0030, 100, PROY_UTM, 0, 0},
        {"without a step", 3, 41, 0.0201, 0, PROY_UTM, 19, 11},  // every 5 km
        {"beside the military grid", 3, 41, 0.0201, 1, PROY_MGRS, 40, 54, 800},
        {"far in the north", 3, 70, 0.0200, 10, PROY_UTM, 10, 5},
        {"in the user's projection", 3, 46.5, 0.0200, 10, PROY_Lambert_93, 10, 5},
    };
    // At 0.0201 pixels per metre a kilometre is 20.1 pixels: 800 / 20.1 is about 40 lines across
    // and 1080 / 20.1 about 54 down. At 0.0190 it is 19 pixels, and no line is painted.
    for (const auto& c : cases) {
        AskGrid(false, c.step);
        Config->Coordenadas.Sistema = c.system;
        GeoHooks.Sistema = c.system;
        view.width = float(c.width);
        Look("UTM 31N", c.lon, c.lat, c.scale);
        Pinta(c.what);
        int row = 0, column = 0;
        for (int i = 530; i < 545; i++) row = std::max(row, Crosses(true, i));
        // The middle is that of the width of this case, as the view may be narrower than the
        // picture.
        for (int i = 0; i < 12; i++) column = std::max(column, Crosses(false, c.width / 2 - 6 + i));
        EXPECT_NEAR(row, c.across, 1) << c.what;
        EXPECT_NEAR(column, c.down, 1) << c.what;
    }
}

// Two zones meet at 0 degrees: each has its own lines up to there.
TEST_F(Grid, ZonesMeetAtTheirMeridian) {
    AskGrid(false, 10);
    Look("Lat/Long", 0, 41, 0.02);
    Pinta("zonas");
    EXPECT_EQ(PaintedPixels({960, 0, 961, 1080}), 1080);
    // The bounds leave room for the three rows above and below that are looked at on the other
    // side.
    for (int y = 3; y < 1076; y++) {  // northings of both zones come to the same place there
        // Goes on only at the upper edge of a line, so that each line left of the border is
        // compared once.
        if (!Has(955, y) || Has(955, y - 1)) continue;
        EXPECT_GT(PaintedPixels({965, y - 3, 966, y + 4}), 0) << y;
    }
}

TEST_F(Grid, Labels) {
    const TRectIG top(0, 0, 1920, 12);
    AskGrid(true, 0.5, true);
    Look("Lat/Long", 2.05, 41.05, 0.009);
    Pinta();
    const int labelled = PaintedPixels(top);
    AskGrid(true, 0.5, false);
    Pinta();
    // Both pictures differ in their labels alone, so the labels must account for the additional
    // pixels at the upper edge.
    EXPECT_GT(labelled, PaintedPixels(top) + 50);

    // Without a step, the numbers of the lines find room on all screens and papers.
    for (const float pixelsOfPoint : {1.f, 2.f}) {
        view.screen_scale = pixelsOfPoint;
        const auto painted = [&](bool labels) {
            AskGrid(false, 0, labels);
            Look("UTM 31N", 3, 41, 0.0201);
            Pinta();
            return PaintedPixels(top);
        };
        EXPECT_GT(painted(true), painted(false) + 50) << pixelsOfPoint;
    }
    view.screen_scale = 1;

    // A line may have a point just where its label belongs.
    std::vector<TPointIG> every_pixel;
    for (int x = 0; x < 100; x++) every_pixel.emplace_back(x, 500);
    ASSERT_TRUE(view.BeginPaint(picture));
    view.Clear(TColoresIG::White);
    TGestorTags tags(view.GetClientRectV(), "129o", view);
    tags.Anyade(every_pixel.data(), int(every_pixel.size()), "41");
    tags.Pinta(view);
    view.EndPaint();
    EXPECT_GT(PaintedPixels({0, 490, 60, 510}), 10);

    // 20 meridians and 11 parallels would need 62 labels.
    AskGrid(true, 1, true);
    Look("Lat/Long", 2.05, 41.05, 0.0009);
    Pinta();
    const int crowded = PaintedPixels(top);
    AskGrid(true, 1, false);
    Pinta();
    // With that many labels none is painted: the upper edge is the same as without them.
    EXPECT_EQ(crowded, PaintedPixels(top));
}
