/*
 * Checks that a map keeps its place on the ground when it is read, saved in another format and
 * read again. The fixture writes small pictures and map files into the test's folder, lets the
 * program open them, and compares positions with those GDAL computes and colours with the sheet
 * that was drawn. Some tests end with damaged copies of a good file, where reading only has to
 * come back. The shell commands need GDAL's tools and ImageMagick.
 */
#include <sstream>

#include "WithMaps.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/TFicheroZKV.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "maps/mapfiles/MapLosses.h"
#include "support/Mutations.h"

namespace {

constexpr double kMetre = 1e-5;  // in degrees, roughly

class MapFiles : public WithMaps {
protected:
    std::string Run(const std::string& command) const {
        return Output("cd " + files.Ruta() + " && " + command);
    }

    // Where GDAL puts that pixel of the file, in degrees of that system.
    vector2D GdalDegrees(const std::string& name, double x, double y,
                         const std::string& system = "EPSG:4326") const {
        // The name is pasted into the command, so it may carry options such as -s_srs before the
        // file. Only the first two numbers that gdaltransform prints are read: longitude and
        // latitude, for the default system.
        vector2D place;
        std::istringstream(Run("echo " + std::to_string(x) + " " + std::to_string(y) +
                               " | gdaltransform -t_srs " + system + " " + name)) >>
            place.x >> place.y;
        return place;
    }
    // Each step needs what the one before left in the map: the calibration found for the image,
    // its coordinates, the matrix, then the pixels. The && stops at the first failure.
    void Import(TMapa& map, const std::string& image) {
        ASSERT_WORKS(map.Busca_Calibraciones(files / image, error) &&
                     map.Calcula_Coordenadas_Calibracion(error) && map.Crea_Matriz() &&
                     map.Crea__TDib(error, false, &monitor, nullptr));
    }

    // 600 pixels span 400000 to 406000 m and 400 rows span 4600000 down to 4596000 m, so a pixel
    // is 10 m. The tests save scan.bmp beside this file, so the picture must be found without its
    // Windows folder and whatever the case of its name. Point04 is blank and must not count as a
    // point.
    static std::string WindowsMapFile() {
        return "OziExplorer Map Data File Version 2.2\r\nScan\r\nD:\\Maps\\SCAN.BMP\r\n1 ,Map Code,\r\n"
               "WGS 84,WGS 84,   0.0000,   0.0000,WGS 84\r\nReserved 1\r\nReserved 2\r\nMagnetic "
               "Variation,,,E\r\n"
               "Map Projection,(UTM) Universal Transverse Mercator,PolyCal,No,AutoCalOnly,No,BSBUseWPX,No\r\n"
               "Point01,xy,    0,    0,in, deg,    ,        ,N,    ,        ,W, grid, 31,     400000,    "
               "4600000,N\r\n"
               "Point02,xy,  600,  400,in, deg,    ,        ,N,    ,        ,W, grid, 31,     406000,    "
               "4596000,N\r\n"
               "Point03,xy,  600,    0,in, deg,    ,        ,N,    ,        ,W, grid, 31,     406000,    "
               "4600000,N\r\n"
               "Point04,xy,     ,     ,in, deg,    ,        ,N,    ,        ,W, grid,   ,           ,        "
               "   ,N\r\n"
               "Projection Setup,,,,,,,,,,\r\nIWH,Map Image Width/Height,600,400\r\n";
    }
    // Pixel 450,100 at 10 m a pixel is 4500 m east and 1000 m south of the corner. The first check
    // goes from pixel to ground, the second from ground to pixel.
    void ExpectUsualPlace(const TMapa& map) const {
        EXPECT_TRUE(Near(Degrees(map, 450, 100), Ground(4500, 1000).Lon(), Ground(4500, 1000).Lat(), kMetre));
        EXPECT_TRUE(Shows(map.GetColor(Ground(4500, 1000), nullptr), Sheet().At(450, 100)));
    }
};

TEST_F(MapFiles, WorldFilesPutPixelsWhereGdalDoes) {
    struct Case {
        const char *system, *numbers;
    };
    Sheet().Save(files / "scan.jpg");
    // World file order: x and y per column, x and y per row, then the middle of the first pixel.
    // The cases cover unequal pixel sides, the southern half, degrees, another datum and a turned
    // sheet, where 8 and 6 make a pixel of 10 m, the root of 64 + 36.
    for (const Case& c : {Case{"EPSG:32631", "10 0 0 -10 400000 4600000"},
                          {"EPSG:32719", "5 0 0 -7 300000 6200000"},
                          {"EPSG:4326", "0.001 0 0 -0.002 -70.5 -33"},
                          {"EPSG:32631", "8 6 6 -8 400000 4600000"},
                          {"EPSG:23030", "10 0 0 -10 370000 4065000"}}) {
        SCOPED_TRACE(std::string(c.system) + " " + c.numbers);
        // The numbers are unquoted so that the shell splits them and printf puts each on its own
        // line. The side files differ in case from scan.jpg and must be found all the same.
        Run(std::string("printf '%s\\n' ") + c.numbers +
            " > scan.JGW && gdalsrsinfo --single-line -o wkt_esri " + c.system + " > Scan.Prj");
        TMapa map;
        Import(map, "scan.jpg");
        // The extension picks the format: here the map writes a world file of its own, which then
        // gets copies of the picture and projection to be judged like the first.
        ASSERT_WORKS(map.GravateComo(files / "ours.jgw", error, nullptr, nullptr));
        Run("cp scan.jpg ours.jpg && cp Scan.Prj ours.prj");
        for (const char* image : {"scan.jpg", "ours.jpg"}) {
            const vector2D wanted = GdalDegrees(std::string("-s_srs ") + c.system + " " + image, 450, 100);
            EXPECT_TRUE(Near(Degrees(map, 450, 100), wanted.x, wanted.y, kMetre)) << image;
            TMapa opened;
            ASSERT_WORKS(opened.Lee(files / image, error, &monitor));
            EXPECT_TRUE(Near(Degrees(opened, 450, 100), wanted.x, wanted.y, kMetre)) << image;
            for (const char* copy : {"copy.imp", "copy.map"}) {
                ASSERT_WORKS(opened.GravateComo(files / copy, error, nullptr, nullptr));
                TMapa again;
                ASSERT_WORKS(again.Lee(files / copy, error, &monitor));
                EXPECT_TRUE(Near(Degrees(again, 450, 100), wanted.x, wanted.y, kMetre)) << copy;
            }
        }
    }
}

TEST_F(MapFiles, AChartOnAnOldDatumLiesWhereGdalPutsIt) {
    Sheet().Save(files / "scan.bmp");
    for (const char* projection : {"30,Elliptical Mercator,", "2,Mercator,"}) {
        std::string text = MapText("Bitmap=scan.bmp");
        text.replace(text.find("0,UTM,31,"), 9, projection);
        text.replace(text.find("WGS 84"), 6, "European 1950");
        TMapa map;
        ASSERT_WORKS(map.Lee(files.Set("scan.imp", text), error, nullptr) &&
                     map.Crea__TDib(error, false, &monitor, nullptr));
        ASSERT_WORKS(map.GravateComo(files / "chart.png", error, nullptr, nullptr));
        const vector2D wanted = GdalDegrees("chart.png", 450, 100);
        EXPECT_TRUE(Near(Degrees(map, 450, 100), wanted.x, wanted.y, kMetre)) << projection;
        // Without an .imp beside it, the picture can only be placed by what else was saved with
        // it, as GDAL did above without -s_srs.
        std::filesystem::remove((files / "chart.imp").c_str());
        TMapa opened;
        ASSERT_WORKS(opened.Lee(files / "chart.png", error, &monitor));
        EXPECT_TRUE(Near(Degrees(opened, 450, 100), wanted.x, wanted.y, kMetre)) << projection;
    }
}

TEST_F(MapFiles, WithoutAProjectionAWorldFileHoldsDegreesOrTheUserIsAsked) {
    Sheet().Save(files / "scan.png");
    files.Set("scan.tfw", "1\n0\n0\n-1\n0\n0\n");  // another picture's
    files.Set("scan.pgw", "0.001\n0\n0\n-0.002\n-70.5\n-33\n");
    TMapa map;
    ASSERT_WORKS(map.Lee(files / "scan.png", error, &monitor));
    // World files give the middle of the first pixel, hence the halves: -70.5 + 450 * 0.001 =
    // -70.05 and -33 - 100 * 0.002 = -33.2.
    EXPECT_TRUE(Near(Degrees(map, 450.5, 100.5), -70.05, -33.2, kMetre));
    // 400000 and 4600000 can't be degrees, so with no projection at hand the file is refused with
    // a message.
    files.Set("scan.pgw", "10\n0\n0\n-10\n400000\n4600000\n");
    EXPECT_THAT(Refusal(files / "scan.png"), HasSubstr(kForTheProgram));
}

TEST_F(MapFiles, AGifIsCalibratedByItsCorners) {
    Sheet().Save(files / "sheet.bmp");
    files.Set("sheet.inf", "42.00.00N, 001.00.00E\r\n41.00.00N, 003.00.00E\r\n");
    for (const char* options : {"", "-interlace GIF", "-fill black -draw 'point 0,0' -transparent black"}) {
        Run(std::string("convert sheet.bmp +dither ") + options + " sheet.gif");
        TMapa map;
        // The two corners in the .inf come without a projection, so it is set before the import.
        // 600 pixels over 2 degrees and 400 over 1 put pixel 450,100 at 1 + 1.5 = 2.5 east and 42
        // - 0.25 = 41.75 north. The tolerance of 16 allows for the GIF's palette.
        map.projection.Set_Proyeccion(PROY_LatLon);
        Import(map, "sheet.gif");
        EXPECT_TRUE(
            Shows(map.GetColor(TPuntoCoord(TPuntoGrados(2.5, 41.75)), nullptr), Sheet().At(450, 100), 16))
            << options;
    }
    Run("convert sheet.bmp -resize 20x20 small.gif");
    ForEachMutatedFile("a.gif", files.Lee("small.gif"), 100, [&](const TStringNomFitx& name) {
        // A damaged header can claim a huge picture, so only small ones are decoded; the height is
        // negative for rows stored from the top. Whether Lee succeeds doesn't matter.
        if (int width, height, bits;
            TDibIGformat::Lee_Cabecera_File(name, width, height, bits) && width < 1000 && height > -1000)
            TDibIGformat().Lee(name, error);
    });
}

TEST_F(MapFiles, AMapFileFromWindowsOpensAndGdalReadsOurs) {
    Sheet().Save(files / "scan.bmp");
    TMapa& map = Open(files.Set("scan.map", WindowsMapFile()));
    ExpectUsualPlace(map);

    EXPECT_STREQ(LostInMapFile(map, map.nombre), "parts of the file that this program doesn't read");
    ASSERT_WORKS(map.GravateComo(files / "ours.map", error, nullptr, nullptr));
    TMapa& ours = Open(files / "ours.map");
    ExpectUsualPlace(ours);
    EXPECT_STREQ(LostInMapFile(ours, ours.nombre), "");
    const vector2D wanted = GdalDegrees("ours.map", 450, 100);
    EXPECT_TRUE(Near(Degrees(map, 450, 100), wanted.x, wanted.y, kMetre));

    for (const std::string pixel : {"600,400", "0,400", "600,0"}) {
        std::string askew = MapText("Bitmap=scan.bmp");
        // The first replace may shorten the text, as 0,400 does; the second find runs after it,
        // since C++17 fixes that order. 4596300 leaves 3700 m for 400 rows, 9.25 m each against 10
        // m across, and the other two pixels turn the sheet as well. GDAL must still agree with
        // the program.
        askew.replace(askew.find("600,400"), 7, pixel).replace(askew.find("4596000"), 7, "4596300");
        const std::string name = "askew" + pixel;
        TMapa& byTwoPoints = Open(files.Set(name + ".imp", askew));
        ASSERT_WORKS(byTwoPoints.GravateComo(files / (name + ".map"), error, nullptr, nullptr));
        const vector2D corner = GdalDegrees(name + ".map", 600, 10);
        EXPECT_TRUE(Near(Degrees(byTwoPoints, 600, 10), corner.x, corner.y, kMetre)) << pixel;
    }
}

TEST_F(MapFiles, WhatWasReadIsWrittenBackAlsoIntoAnotherFolder) {
    Sheet().Save(files / "scan.bmp");
    // Orientation=90 comes back as half of pi, and the range of 40 degrees as a half range of 20,
    // which is pi / 9. The triangle M0 to M2 contains pixel 450,100, where ExpectUsualPlace looks.
    std::string text = MapText(
        "Bitmap=SCAN.bmp\r\nOrientation=90\r\nOrientationRange=40\r\nTransparentColor=255\r\nRemote=1",
        "<MainPolygonBitmap>\r\nM0=10,10\r\nM1=590,10\r\nM2=590,390\r\n</MainPolygonBitmap>\r\n");
    text.insert(text.find("</Header>"), "Name=Montseny\r\nMaxZoomLevel=50\r\n");
    files.Set("other/empty", "");
    ASSERT_WORKS(
        Open(files.Set("scan.imp", text)).GravateComo(files / "other/scan.imp", error, nullptr, nullptr));

    const TMapa& map = Open(files / "other/scan.imp");
    ExpectUsualPlace(map);
    EXPECT_STREQ(map.displayName.c_str(), "Montseny");
    EXPECT_NEAR(map.orientation, M_PI / 2, 1e-5);
    EXPECT_NEAR(map.orientationHalfRange, M_PI / 9, 1e-5);
    EXPECT_EQ(map.coarsestScale, 50);
    EXPECT_EQ(map.transparentColour, 255);
    EXPECT_TRUE(map.remote && map.explicitZone);
    EXPECT_EQ(map.zonePixels.Numero(), 3);
}

TEST_F(MapFiles, AnEditedImageIsSavedWithItsMapFile) {
    TMapa& map = Open(UsualMap("scan"));
    ASSERT_WORKS(map.ResizeImage(300, 200, true, error) &&
                 map.GravateComo(map.nombre, error, nullptr, nullptr));
    ASSERT_WORKS(map.ResizeImage(150, 100, true, error) &&
                 map.GravateComo(files / "small.imp", error, nullptr, nullptr));
    // The second save goes to another name, so scan.bmp must keep the 300x200 of the first one.
    EXPECT_EQ(Run("identify -format '%wx%h ' scan.bmp small.bmp"), "300x200 150x100 ");
}

TEST_F(MapFiles, AFailedSaveSaysSo) {
    TMapa& map = Open(UsualMap("scan"));
    // scan.bmp is a file, so nothing can be created below it, whatever rights the user has.
    for (const char* extension : {"imp", "map", "jgw", "rmap", "png", "xyz"}) {
        error = "";
        EXPECT_FALSE(
            map.GravateComo(files / (std::string("scan.bmp/below.") + extension), error, nullptr, nullptr))
            << extension;
        EXPECT_GT(error.strlen(), 0) << extension;
    }
    EXPECT_EQ(map.nombre, files / "scan.imp");
}

TEST_F(MapFiles, TheIndexRecordKeepsASouthernMapInTheSouth) {
    for (const char* zone : {"31T", "31H"}) {
        std::string text = MapText("Bitmap=scan.bmp");
        // Stepping on by at++ matters for 31T, which is replaced by itself and would be found
        // again for ever. Band H lies south of the equator, band T north of it.
        for (size_t at = 0; (at = text.find("31T", at)) != text.npos; at++) text.replace(at, 3, zone);
        TMapa map, back;
        TFicheroZKV file;
        ASSERT_WORKS(map.LeeEx(files.Set("scan.imp", text), error, nullptr, true, nullptr) &&
                     file.Abre(files / "index", TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary) &&
                     map.Guarda_IMP_Binario(file, error) && file.CierraEx(true));
        // The index has to be closed before it is opened for reading. The two calls after reading
        // prepare the coordinates and the matrix that Degrees relies on.
        ASSERT_WORKS(file.Abre(files / "index", TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary) &&
                     back.Lee_IMP_Binario(file, error) && back.Calcula_Coordenadas_Calibracion(error) &&
                     back.Crea_Matriz());
        EXPECT_EQ(Degrees(map, 450, 100).y < 0, zone[2] == 'H');
        EXPECT_TRUE(
            Near(Degrees(back, 450, 100), Degrees(map, 450, 100).x, Degrees(map, 450, 100).y, kMetre));
    }
    ForEachMutatedFile("index", files.Lee("index"), 200, [&](const TStringNomFitx& name) {
        if (TFicheroZKV file; file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary))
            TMapa().Lee_IMP_Binario(file, error);
    });
}

TEST_F(MapFiles, AHyperMapIsPackedAndOpensFromAnotherFolder) {
    UsualMap("work/a/near", 40, kWest, ".jpg"), UsualMap("work/b/far", 200, kWest, ".jpg");
    TMapa& joined = *maps.Crea_Hipermapa();
    for (const char* name : {"work/a/near.imp", "work/b/far.jpg"})
        ASSERT_WORKS(joined.Lee_HLayer(files / name, false, nullptr, error));
    // Both maps lie on the same ground. With this limit the first shows at scale 0.1, 10 m a
    // pixel, and gives way to the second at 0.04, 25 m a pixel.
    joined.subMaps->maps[0].coarsestScale = 20;
    ASSERT_WORKS(joined.GravateComo(files / "work/b/both.hmap", error, &monitor, nullptr));
    const std::string packed = files.Lee("work/b/both.hmap");
    maps.Vacia();
    // With the folder gone, the pictures can only come from the packed file itself.
    std::filesystem::remove_all(files.Ruta() + "/work");

    TMapa& both = Open(files.Set("elsewhere/both.hmap", packed));
    TValCampo size;
    both.Retorna_Val_Campo_Global1(CAMPO_MapSizeOnGround, size, true, false);
    EXPECT_NEAR(size.texto.atof(), 6000, 100) << size.texto.c_str();
    TValCampo name;
    both.Retorna_Val_Campo_Global1(CAMPO_MapName, name, true, false);
    EXPECT_EQ(name.texto, files / "elsewhere/both.hmap");
    for (const auto& [scale, blue] : {std::pair{0.1f, 40}, {0.04f, 200}}) {
        Look(utm, Ground(3000, 2000), scale);
        Paint();
        EXPECT_TRUE(Shows(Seen(Ground(4500, 1000)), Sheet{.blue = blue}.At(450, 100)));
    }
}

TEST_F(MapFiles, BadFilesAreRefusedWithAReason) {
    const std::string title = "VarnoGPS MAP File\r\n";
    std::string otherDatum = MapText("Bitmap=scan.bmp");
    otherDatum.replace(otherDatum.find("WGS 84"), 6, "Atlantis");
    const struct {
        const char* name;
        std::string text;
        const char* reason;
    } cases[] = {
        {"self.imp", title + "File=self.imp\r\n", "includes itself"},
        {"all/all.imp",
         title + "<HiperMapLayers>\r\n<HLayer><File>*.imp</File></HLayer>\r\n</HiperMapLayers>\r\n",
         "all.imp"},
        {"atlas.imp",
         title + "<HiperMapLayers>\r\n<HLayer><File>away.imp</File></HLayer>\r\n</HiperMapLayers>\r\n",
         "File not found"},
        {"lost.imp", MapText("Bitmap=lost.bmp"), "lost.bmp"},
        {"blank.imp", MapText(""), "image file name"},
        {"datum.imp", otherDatum, "Atlantis"},
        {"other.map", "Something else", "OziExplorer"},
        {"a.top50", "", "TOP50"},
    };
    for (const auto& c : cases) EXPECT_THAT(Refusal(files.Set(c.name, c.text)), HasSubstr(c.reason));

    // Called this way, LeeEx reads a map file without needing its picture, so the damaged text is
    // what gets tested.
    const auto read = [&](const TStringNomFitx& name) { TMapa().LeeEx(name, error, nullptr, true, nullptr); };
    ForEachMutatedFile("a.imp", MapText("Bitmap=scan.bmp"), 300, read);
    ForEachMutatedFile("a.map", WindowsMapFile(), 300, read);
}

}  // namespace
