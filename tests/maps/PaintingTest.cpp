/*
 * Paints maps into a picture and checks the colours at known places on the ground. A test opens
 * map files, aims the view with Look, calls Paint and asks Seen what lies at a place; the expected
 * colour comes from the sheet, from arithmetic or from gdalwarp. The last tests paint through
 * OpenGL, flat and over an invented hill, where the view borrows the context and the height server
 * and must let go of them before they are destroyed.
 */
#include "WithMaps.h"
#include "canvas/TAltServer.h"
#include "geo/projections/DateLine.h"
#include "maps/element/TVecSubMapas.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "support/GLContext.h"

namespace {

class MapPainting : public WithMaps {
protected:
    void ExpectSheet() const {
        for (const auto& [x, y] : {std::pair{150, 100}, {450, 100}, {300, 300}})
            EXPECT_TRUE(Shows(Seen(Ground(10 * x, 10 * y)), Sheet().At(x, y))) << x << " " << y;
    }
};

TEST_F(MapPainting, EveryKindOfImageLiesOnItsGround) {
    ASSERT_WORKS(Open(UsualMap("scan")).GravateComo(files / "scan.rmap", error, nullptr, nullptr));
    Output("cd " + files.Ruta() + " && convert scan.bmp BMP3:upwards.bmp");
    for (const TStringNomFitx& file : {files.Set("upwards.imp", MapText("Bitmap=upwards.bmp")),
                                       UsualMap("photo", 40, kWest, ".jpg"), files / "scan.rmap"}) {
        maps.Vacia();
        Open(file);
        // 0.1 screen pixels a metre show the sheet pixel for pixel, and 0.03 shrinks it to about a
        // third. The place north of the sheet is 2200 m from the centre, 264 pixels at 0.12, so it
        // stays inside the view.
        for (const auto& [scale, heading] : {std::pair{0.1f, 0.f}, {0.03f, 0.f}, {0.12f, 0.7f}}) {
            SCOPED_TRACE(file.c_str() + std::to_string(scale));
            Look(utm, Ground(3000, 2000), scale);
            view.SetRumboVista(heading);
            Paint();
            ExpectSheet();
            EXPECT_TRUE(Shows(Seen(Ground(3000, -200)), kPaper));
        }
    }
}

TEST_F(MapPainting, FineLinesMixWhenAScanIsShownSmallAndItIsDimmedByNight) {
    Output("cd " + files.Ruta() + " && convert -size 600x400 pattern:gray50 -type TrueColor BMP3:fine.bmp");
    Open(files.Set("fine.imp", MapText("Bitmap=fine.bmp")));
    // A screen pixel now covers about 4 by 4 image pixels, black and white by turns, so their mean
    // is 128; a single sample would give 0 or 255. By night 128 * 0.47 makes 60.
    Look(utm, Ground(3000, 2000), 0.024f);
    for (const bool night : {false, true}) {
        Config->Windows.Vision_Nocturna = night;
        Paint();
        for (const int x : {2000, 2050, 3010, 4040}) {
            const int grey = Seen(Ground(x, 2000)).Green();
            EXPECT_NEAR(grey, night ? 60 : 128, night ? 25 : 8) << x;
        }
    }
}

TEST_F(MapPainting, AScanShownSmallerKeepsItsThinLines) {
    Output("cd " + files.Ruta() +
           " && convert -size 600x400 xc: -fx 'i%10!=5' -type TrueColor BMP3:grid.bmp");
    Open(files.Set("grid.imp", MapText("Bitmap=grid.bmp")));
    for (const float scale : {0.07f, 0.0505f, 0.037f, 0.0253f}) {
        Look(utm, Ground(3000, 2000), scale);
        Paint();
        // Columns 5, 15 and so on are black, so 1050 m is column 105. At 0.0253 a column is a
        // quarter of a screen pixel; split evenly over two it leaves about 223 in each, just below
        // the limit. The neighbours are tried because the line may fall there.
        for (int line = 1050; line < 5000; line += 100) {
            int darkest = 255;
            for (int pixel = -1; pixel <= 1; pixel++)
                darkest = std::min<int>(darkest, Seen(Ground(line + pixel / scale, 2000)).Green());
            EXPECT_LT(darkest, 225) << line << " " << scale;
        }
    }
}

TEST_F(MapPainting, WhatAMapHoldsBesidesMapsLiesOverAllMaps) {
    auto* line = new TPolilineaCoords;
    line->AddVertex(Ground(1000, 2000)), line->AddVertex(Ground(5000, 2000));
    line->Act_AttrLines() = {.color = TColoresIG::LtRed, .ancho_pix = 9};
    for (const char* name : {"one", "two"}) Open(UsualMap(name));
    // The line is given to the map painted beneath the other. If it were painted together with its
    // own map, the front one would cover it.
    TMapa& behind = *maps.GetChartsPintar().back();
    behind.subMaps = std::make_unique<TVecSubMapas>();
    behind.subMaps->others.Anyade(line);
    Look(utm, Ground(3000, 2000), 0.1f);
    Paint();
    EXPECT_TRUE(Shows(Seen(Ground(3000, 2000)), TColoresIG::LtRed));
}

// In the middle between two pixels of a fine board lies their mean, also where the cells of the map meet.
TEST_F(MapPainting, EnlargedPixelsFadeIntoThoseOfTheNextCell) {
    Output("cd " + files.Ruta() + " && convert -size 600x400 pattern:gray50 -type TrueColor BMP3:fine.bmp");
    const TStringNomFitx scan = files.Set("fine.imp", MapText("Bitmap=fine.bmp"));
    ASSERT_WORKS(Open(scan).GravateComo(files / "fine.rmap", error, nullptr, nullptr));
    maps.Vacia();
    Open(files / "fine.rmap");
    for (const int border : {128, 256}) {
        Look(utm, Ground(10 * border, 10 * border), 3.2f);
        Paint();
        for (int i = -3; i <= 3; i++) {
            // The first is an edge between two image pixels, the second the middle of the last
            // pixel before the border. On such an edge black meets white, hence 128; i = 0 falls
            // on the border itself.
            const int there = 10 * border + 10 * i, between = 10 * border - 5;
            EXPECT_NEAR(Seen(Ground(between, there)).Green(), 128, 20) << border << " " << i;
            EXPECT_NEAR(Seen(Ground(there, between)).Green(), 128, 20) << border << " " << i;
        }
    }
}

// Each square of the board has its place to within a pixel, as gdalwarp paints it.
TEST_F(MapPainting, ACountryInAnotherProjectionMatchesGdal) {
    const std::string here = "cd " + files.Ruta() + " && ";
    Output(here + "convert -size 15x10 pattern:gray50 -scale 600x400 -type TrueColor BMP3:board.bmp");
    files.Set("board.bpw", "2000\n0\n0\n-2000\n-99000\n4799000\n");  // GDAL counts from the pixel's middle
    std::string text = MapText("Bitmap=board.bmp");
    // Matrix counts from the corner of the first pixel, so -100000 and 4800000 here match -99000
    // and 4799000 in the .bpw, half of 2000 m apart.
    text.replace(text.find("P0="), text.npos, "Matrix=2000 0 0 -2000 -100000 4800000\r\n</Calibration>\r\n");
    const TMapa& map = Open(files.Set("board.imp", text));

    TProyeccion zone30 = Named("UTM 30N");
    Look(zone30, Place(map, 300, 200), 0.0005f);
    Paint();
    // The bottom left and top right of the screen give gdalwarp its extent, so its 800 by 600
    // pixels are those of the view. -et 0 turns off its approximation, and INIT_DEST=255 leaves
    // white around the board.
    const vector2D low = view.screen_to_world * vector2D(0, kViewHeight),
                   high = view.screen_to_world * vector2D(kViewWidth, 0);
    std::string extent;
    for (const double number : {low.x, low.y, high.x, high.y}) extent += " " + std::to_string(number);
    Output(here + "gdalwarp -q -et 0 -s_srs EPSG:32631 -t_srs EPSG:32630 -wo INIT_DEST=255 -ts 800 600 -te" +
           extent + " board.bmp w.tif && gdal_translate -q w.tif warped.png");
    TDibIGformat warped;
    ASSERT_WORKS(warped.Lee(files / "warped.png", error));

    int dark = 0, wrong = 0;
    for (int y = 2; y < kViewHeight - 2; y++) {
        for (int x = 2; x < kViewWidth - 2; x++) {
            const bool ours = picture.GetPixel(x, y).Red() < 128;
            bool near = false;
            // Looks through the nine pixels around, i % 3 - 1 across and i / 3 - 1 down. The
            // margin of 2 in the outer loops keeps these reads inside the picture.
            for (int i = 0; i < 9 && !near; i++)
                near = ours == (ColourAt(warped, x + i % 3 - 1, y + i / 3 - 1).Red() < 128);
            dark += ours, wrong += !near;
        }
    }
    // Two blank pictures would agree too, so enough dark must have been painted.
    EXPECT_GT(dark, 100000);
    EXPECT_EQ(wrong, 0);
}

TEST_F(MapPainting, TheWholeEarthShowsInAnyProjection) {
    Config->_3D.Space_3D_Enabled = true;
    maps.Carga_Mapa_Mundial();
    ASSERT_TRUE(maps.WorldMap());
    ASSERT_WORKS(maps.WorldMap()->GravateComo(files / "world.imp", error, nullptr, nullptr));
    const TMapa& world = Open(files / "world.imp");
    const TPuntoCoord sahara(TPuntoGrados(10, 23)), atlantic(TPuntoGrados(-25, 35));
    for (const TProyeccion& projection : {Named("Mercator"), utm}) {
        Look(projection, sahara, 0.00005f);
        Paint();
        for (const TPuntoCoord& place : {sahara, atlantic})
            EXPECT_TRUE(Shows(Seen(place), world.GetColor(place, nullptr), 50));
    }
}

// As its points are written, on paper, by other programs or for a view in the west.
TEST_F(MapPainting, AChartGoesOnAcrossTheDateLine) {
    Sheet().Save(files / "chart.bmp");
    const char* const kPoints[][2] = {{"176", "-174"}, {"176", "186"}, {"-184", "-174"}};
    for (const char* projection : {"Mercator", "Lat/Long", "Automatic"}) {
        for (const auto& [west, east] : kPoints) {
            SCOPED_TRACE(DString(projection) << " " << west << " " << east);
            std::string text = MapText("Bitmap=chart.bmp");
            text.replace(text.find("0,UTM,31,"), 9, std::string("0,") + projection + ",");
            text.replace(text.find("Coordinates=0"), 13, "Coordinates=1");
            text.replace(text.find("P0="), text.npos,
                         std::string("P0=0,0,A,") + west + ",-16\r\nP1=600,400,A," + east +
                             ",-22.3\r\n</Calibration>\r\n");
            TMapa& chart = Open(files.Set("chart.imp", text));
            TProyeccion across;
            across.Set_Proyeccion_TM_en(180);
            for (const TProyeccion& plane : {Named("Mercator"), across}) {
                for (const int x : {100, 500}) {
                    const TPuntoCoord place = WithinHalfTurn(Place(chart, x, 200));
                    // 10 degrees over 600 pixels put pixel 100 at 177.67 and pixel 500 at 184.33,
                    // which WithinHalfTurn turns into -175.67.
                    EXPECT_NEAR(place.Lon(), x < 300 ? 177.67 : -175.67, 0.2);
                    EXPECT_TRUE(chart.Punto_Interior(place, 0));
                    Look(plane, place, 0.001f);
                    Paint();
                    EXPECT_TRUE(Shows(Seen(place), Sheet().At(x, 200)));
                }
            }
            maps.Vacia();
        }
    }
}

TEST_F(MapPainting, NothingOfAMapShowsOnTheOtherSideOfTheWorld) {
    Sheet().Save(files / "half.bmp");
    std::string text = MapText("Bitmap=half.bmp");
    text.replace(text.find("0,UTM,31,"), 9, "0,Lat/Long,");
    text.replace(text.find("Coordinates=0"), 13, "Coordinates=1");
    text.replace(text.find("P0="), text.npos, "P0=0,0,A,0,60\r\nP1=600,400,A,180,-60\r\n</Calibration>\r\n");
    Open(files.Set("half.imp", text));
    // At 20 km a pixel the view reaches about 72 degrees to either side, from 172 to 28 west. The
    // map runs from 0 to 180 east, so nothing of it belongs here.
    Look(Named("Mercator"), TPuntoCoord(TPuntoGrados(-100, 20)), 0.00005f);
    Paint();
    for (int x = 0; x < kViewWidth; x++) EXPECT_TRUE(Shows(picture.GetPixel(x, 300), kPaper)) << x;
}

TEST_F(MapPainting, MapsLieOverEachOtherInTheirOrder) {
    TMapa& lower = Open(UsualMap("lower", 0));
    TMapa& upper = Open(UsualMap("upper", 200, kWest + 3000));
    Look(utm, Ground(4500, 2000), 0.08f);
    const auto blue = [&] { return Paint(), Seen(Ground(4500, 2000)).Blue(); };
    EXPECT_EQ(blue(), 200);

    // Half opaque, the upper map lets the lower one's blue of 0 through: 200 * 128 / 255 makes
    // 100.
    upper.opacity = 128;
    upper.RecalcTransparente();
    EXPECT_NEAR(blue(), 100, 2);

    maps.Pon_Delante(&lower);
    EXPECT_EQ(blue(), 0);

    // Scale 0.08 is 12.5 m a pixel, finer than 20, so lower drops out, and half of upper's 200
    // mixes with half of the paper's 255, about 227.
    lower.finestScale = 20;
    EXPECT_NEAR(blue(), 227, 2);
}

TEST_F(MapPainting, OneColourAndTheMarginAreLeftOut) {
    Sheet().Save(files / "scan.bmp");
    Open(files.Set(
        "scan.imp",
        MapText("Bitmap=scan.bmp\r\nTolTransparentColor=20\r\nTransparentColor=" +
                    std::to_string(Sheet().At(450, 100).color),
                "<MainPolygonBitmap>\r\nM0=10,10\r\nM1=590,10\r\nM2=590,390\r\n</MainPolygonBitmap>\r\n")));
    Look(utm, Ground(3000, 2000), 0.1f);
    Paint();
    // This place is left out by its colour and the next by the polygon: pixel 150,300 lies below
    // the slanting side from 10,10 to 590,390, while 250,50 lies above it.
    EXPECT_TRUE(Shows(Seen(Ground(4500, 1000)), kPaper));
    EXPECT_TRUE(Shows(Seen(Ground(1500, 3000)), kPaper));
    EXPECT_TRUE(Shows(Seen(Ground(2500, 500)), Sheet().At(250, 50)));
}

TEST_F(MapPainting, ATiltedViewShowsTheSameGround) {
    ASSERT_WORKS(Open(UsualMap("scan")).GravateComo(files / "scan.rmap", error, nullptr, nullptr));
    Look(utm, Ground(3000, 2000), 0.1f);
    view.Set_Vista_3D(1, Ground(3000, 8000), Ground(3000, 2000), 0, 0.9f);
    Paint();
    ExpectSheet();
}

// A hill of 600 m, at first in the middle of the usual map.
struct Hill : TAltServer {
    // The height falls with the squared distance: where that equals spread, about 1225 m from the
    // top at first, it is 600 / e, some 221 m.
    double Height(const vector2D& p) const { return 600 * std::exp(-(p - top).norma2() / spread); }

    bool FillAltsHayDems() override { return true; }
    bool FillAltsProys(vector3D* points, int, int&) override {
        return points->z = Height({points->x, points->y}), true;
    }
    bool GetCoordsPantallaSuperf(const TPointIG&, TPuntoCoord&) override { return false; }
    bool FillAltsDem(TDibIG& grid, const TMatriz3& cellToView, int width, int height, int, int,
                     unsigned& retry, int&) override {
        // 32 steps need 33 points, so the grid includes both edges of a cell. cellToView takes
        // them to the metres that Height expects; step 16 is the cell's middle. Heights are cut to
        // whole metres.
        constexpr int kSteps = 32;
        grid.Crea(kSteps + 1, -kSteps - 1, 16);
        for (int y = 0; y <= kSteps; y++)
            for (int x = 0; x <= kSteps; x++)
                grid.SetPixel(x, y, int(Height(cellToView * (vector2D(x * width, y * height) / kSteps))));
        retry = 0;
        // Lets a test see that a second painting asks for no new heights.
        grids++;
        return true;
    }
    vector2D top{403000, 4598000};
    double spread = 1.5e6;  // square metres
    int grids = 0;
};

TEST_F(MapPainting, OpenGLDimsTheFlatMapByNightToo) {
    GLContext context(kViewWidth, kViewHeight);
    ASSERT_TRUE(context.ok);
    Open(UsualMap("scan"));
    Look(utm, Ground(3000, 2000), 0.1f);
    view.opengl = context.dc.opengl, view.opengl_active = true;
    int brightness[2];
    for (const bool night : {false, true}) {
        Config->Windows.Vision_Nocturna = night;
        TParamsPintarCharts params{.clearBackground = false};
        context.gl().SetClearColor(TColoresIG::White);
        view.CalculaZonaRect0();
        maps.Pinta(view, params);
        brightness[night] = context.At(kViewWidth / 2, kViewHeight / 2).MediaGris();
    }
    EXPECT_NEAR(brightness[1], brightness[0] * 0.47, 6);
    // The background was cleared to white, so this shows that the map itself was painted.
    EXPECT_LT(brightness[0], 240);
    // The view outlives context, which ends with this test. The maps are closed while it still
    // exists, and then the view lets go of it.
    maps.Vacia();
    view.opengl_active = false, view.opengl = nullptr;
}

class TerrainPainting : public MapPainting {
protected:
    TerrainPainting() {
        Config->_3D.Shading = 0;
        Config->_3D.Use_3D_Fog = false;
        // GoogleTest's ASSERT macros can't be used in a constructor, hence EXPECT. Shading and fog
        // are off because they would change the colours compared with the sheet.
        EXPECT_TRUE(context.ok);
        Open(UsualMap("scan"));
        Look(utm, Ground(3000, 2000), 0.1f);
        view.opengl = context.dc.opengl, view.opengl_active = true;
        view.alt_server = &hill;
    }
    ~TerrainPainting() override {
        // The body of the destructor runs before context and hill are destroyed, so the maps still
        // have both while closing.
        maps.Vacia();
        view.opengl_active = false, view.opengl = nullptr, view.alt_server = nullptr;
    }

    bool PaintScene() {
        TParamsPintarCharts params{.clearBackground = false};
        context.gl().IniPaint();
        context.gl().SetClearColor(TColoresIG::White);
        hill.ResetTimer();
        view.CalculaZonaRect0();
        view.Calcula_Matrices();
        view.CalculaZonaRect0();
        maps.Pinta(view, params);
        // False as long as work is pending, so callers repeat the painting with Eventually until
        // the scene is complete.
        return params.pendingWork == 0;
    }
    void ExpectOnTerrain(std::initializer_list<TPointIG> pixels) {
        PixelFormat().Create(picture, kViewWidth, kViewHeight);
        glReadPixels(0, 0, kViewWidth, kViewHeight, GL_BGR, GL_UNSIGNED_BYTE, picture.GetBits());
        KeepPicture(picture);
        for (const auto& [x, y] : pixels) {
            TPuntoCoord place = Ground(10 * x, 10 * y);
            // The place needs the hill's height, or Pixel would project a point beneath the
            // surface. The coordinates passed to Height are those of Ground(10 * x, 10 * y).
            place.alt = float(hill.Height({kWest + 10 * x, kNorth - 10 * y}));
            EXPECT_TRUE(Shows(context.At(Pixel(place).x, Pixel(place).y), Sheet().At(x, y))) << x << " " << y;
        }
    }

    GLContext context{kViewWidth, kViewHeight};
    Hill hill;
};

TEST_F(TerrainPainting, TheMapLiesOnIt) {
    view.Set_Vista_3D(2, Ground(3000, 8000), Ground(3000, 2000), 0, 1.0f);
    EXPECT_TRUE(Eventually([&] { return PaintScene(); }));
    const int grids = hill.grids;
    PaintScene();
    EXPECT_EQ(hill.grids, grids);
    // The pixels lie at different heights: 300,220 is 200 m from the top, at about 584 m, and
    // 150,200 is 1500 m away, at about 134 m.
    ExpectOnTerrain({{150, 200}, {300, 220}, {400, 350}});

    const auto brightness = [&](bool night) {
        Config->Windows.Vision_Nocturna = night;
        PaintScene();
        return context.At(kViewWidth / 2, kViewHeight / 2).MediaGris();
    };
    EXPECT_NEAR(brightness(true), brightness(false) * 0.47, 6);
}

TEST_F(TerrainPainting, AHillHidesWhatLiesBehindItAlsoFromCloseBy) {
    constexpr float kSouthEast = -2.36f, kLow = 1.35f;
    // This hill drops to 221 m within 447 m of its top. It is set before the first painting, as
    // the heights are kept afterwards. The eye is north-west of the top and the three pixels
    // checked lie in line between them, on the near slope.
    hill.top = {kWest + 4700, kNorth - 2100}, hill.spread = 2e5;  // within one cell, and so is the eye
    TPuntoCoord slope = Ground(4700, 2100);
    slope.alt = 400;
    view.Set_Vista_3D(2, Ground(4130, 1530), slope, kSouthEast, kLow);
    EXPECT_TRUE(Eventually([&] { return PaintScene(); }));
    ExpectOnTerrain({{440, 180}, {450, 190}, {460, 200}});
}

}  // namespace
