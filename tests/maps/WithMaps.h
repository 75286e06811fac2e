/*
 * Gives the map tests a picture whose colours tell where a pixel belongs, map files around it, and
 * a view to paint them in. A test typically writes a map with UsualMap, opens it with Open, sets
 * centre and scale with Look, calls Paint and asks Seen for colours. These steps share maps, view
 * and picture, so Look has to come before Paint and Paint before Seen.
 */
#pragma once
#include <gmock/gmock.h>

#include <thread>

#include "base/TMonitorProc.h"
#include "canvas/IDC_VarnoGPS.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/raster/CellPixels.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "settings/TConfig.h"
#include "support/Near.h"
#include "support/Output.h"
#include "support/Pictures.h"
#include "support/TestFolder.h"
#include "support/WithProjections.h"

using testing::ElementsAre;
using testing::HasSubstr;

// Needs a variable called error in scope, whose text is read after the call has failed. A failed
// ASSERT_TRUE returns from the function, so this fits functions that return void.
#define ASSERT_WORKS(call) ASSERT_TRUE(call) << error.c_str()

// The channel that is furthest off decides: (99, 49, 50) against (100, 50, 50) misses by 1.
inline testing::AssertionResult Shows(TColorIG seen, TColorIG wanted, int tolerance = 6) {
    const int miss = std::max({std::abs(seen.Red() - wanted.Red()), std::abs(seen.Green() - wanted.Green()),
                               std::abs(seen.Blue() - wanted.Blue())});
    if (miss <= tolerance) return testing::AssertionSuccess();
    return testing::AssertionFailure() << std::hex << seen.color << " instead of " << wanted.color;
}

template <class Condition>
bool Eventually(Condition condition) {
    // Waits up to 4000 times 5 ms, 20 seconds, plus the time the condition itself takes. After a
    // success the condition is asked once more, so it has to stay true.
    for (int i = 0; i < 4000 && !condition(); i++) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return condition();
}

// A picture whose red grows to the right and whose green grows downwards.
struct Sheet {
    int width = 600, height = 400, blue = 40;

    // Pixel (450, 100) of the default sheet is (191, 63, 40). The divisions round down, and as x
    // stays below width, red doesn't reach 255.
    TColorIG At(int x, int y) const { return TColorIG(x * 255 / width, y * 255 / height, blue); }
    void Fill(TDibIG& dib) const {
        // With a negative height the top row is row 0, as in At. The bytes of a pixel go in as
        // blue, green, red.
        ASSERT_TRUE(PixelFormat().Create(dib, width, -height));
        for (int y = 0; y < height; y++) {
            uint8_t* pixel = dib.mem->Row(y);
            for (int x = 0; x < width; x++)
                for (const int byte : {blue, y * 255 / height, x * 255 / width}) *pixel++ = uint8_t(byte);
        }
    }
    void Save(const TStringNomFitx& file) const {
        TDibIGformat dib;
        DString error;
        Fill(dib);
        ASSERT_WORKS(dib.Guarda(file, error));
    }
};

// A set of maps, a folder for their files, and a view of 800 x 600 pixels.
class WithMaps : public WithProjections {
protected:
    static constexpr int kViewWidth = 800, kViewHeight = 600;
    static constexpr double kWest = 400000, kNorth = 4600000;  // of the usual map, in UTM 31N
    static constexpr TColorIG kPaper = 0xFFFFFF;

    WithMaps() {
        Config->Mapa.MapsMaxNumber = 10;
        view.width = kViewWidth, view.height = kViewHeight;
    }
    ~WithMaps() override {
        // This runs before the members are destroyed: the maps are emptied first, then the view is
        // closed and the global cache deleted. Config gets fresh settings, so what a test changed
        // doesn't reach the next one.
        maps.Vacia();
        view.Cerrar();
        TVisorVarnoGPSFormat_Cache::DeleteGlobals();
        delete std::exchange(Config, new TConfig);
    }

    // The map file of 600 x 400 pixels of 10 m.
    static std::string MapText(const std::string& mapKeys, const std::string& more = "",
                               double west = kWest) {
        // The two calibration points set the scale: 600 pixels span 6000 m and 400 span 4000 m.
        // The northing 4600000 is kNorth written out, and the two have to agree.
        return "VarnoGPS MAP "
               "File\r\n<Header>\r\nVersion=2\r\nProjection=0,UTM,31,\r\nCoordinates=0\r\nDatum=WGS 84\r\n"
               "</Header>\r\n<Map>\r\nBitmapWidth=600\r\nBitmapHeight=400\r\n" +
               mapKeys + "\r\n</Map>\r\n<Calibration>\r\nP0=0,0,31T," + std::to_string(west) +
               ",4600000\r\nP1=600,400,31T," + std::to_string(west + 6000) +
               ",4596000\r\n</Calibration>\r\n" + more;
    }
    TStringNomFitx UsualMap(const std::string& name, int blue = 40, double west = kWest,
                            const std::string& kind = ".bmp") {
        // The map file names its image without a folder, as the two are written side by side.
        const std::string bare = std::filesystem::path(name).filename();
        const TStringNomFitx file = files.Set(name + ".imp", MapText("Bitmap=" + bare + kind, "", west));
        Sheet{.blue = blue}.Save(files / (name + kind));
        return file;
    }

    TMapa& Open(const TStringNomFitx& file) {
        // Once Anyade_Chart has accepted the map it belongs to maps, and the reference is good
        // until maps is emptied. On failure it is deleted here. A function that returns a value
        // can't use ASSERT, so the reason is thrown.
        auto* map = new TMapa(&maps);
        if (!map->Lee(file, error, &monitor) || !maps.Anyade_Chart(map, error, &monitor, nullptr)) {
            delete map;
            throw std::runtime_error(error.c_str());
        }
        return *map;
    }
    std::string Refusal(const TStringNomFitx& file) {
        DString reason;
        EXPECT_FALSE(TMapa().Lee(file, reason, &monitor)) << file.c_str();
        return reason.c_str();
    }

    static TPuntoCoord Place(const TMapa& map, double x, double y) {
        TPuntoCoord place;
        EXPECT_TRUE(map.bitmap_a_Coord(vector2D(x, y), place));
        return place;
    }
    // Longitude goes into x and latitude into y.
    static vector2D Degrees(const TMapa& map, double x, double y) {
        return {Place(map, x, y).Lon(), Place(map, x, y).Lat()};
    }
    // Undoes the usual calibration: Ground(4500, 1000) is 404500 east and 4599000 north, which is
    // pixel (450, 100) of the usual map.
    TPuntoCoord Ground(double east, double south) const {
        TPuntoCoord place;
        utm.Proyeccion_a_Coords(vector2D(kWest + east, kNorth - south), place, -1);
        return place;
    }

    // At 0.1, a map pixel of 10 m takes one pixel of the view.
    void Look(const TProyeccion& projection, const TPuntoCoord& centre, float pixelsPerMetre) {
        view.Set_Proyeccion(projection);
        view.Posiciona_Centro_y_Escala(centre, pixelsPerMetre);
    }
    // The work that is still pending.
    int PaintOnce() {
        // The background is cleared to kPaper below, before the maps are painted.
        TParamsPintarCharts params{.clearBackground = false};
        EXPECT_TRUE(picture.Crea(kViewWidth, kViewHeight) && view.BeginPaint(picture));
        view.RestoreAll();
        view.Clear(kPaper);
        view.CalculaZonaRect0();
        maps.Pinta(view, params);
        view.EndPaint();
        return params.pendingWork;
    }
    // Until it is sharp. With PICTURES set to a folder, leaves the picture there.
    void Paint() {
        EXPECT_TRUE(Eventually([&] { return PaintOnce() == 0; }));
        KeepPicture(picture);
    }
    TPointIG Pixel(const TPuntoCoord& place) const {
        TPointIG pixel;
        EXPECT_TRUE(view.cvar(place, pixel));
        return pixel;
    }
    // Finds the pixel with the view as it is now, so a Look after the last Paint would give the
    // wrong spot.
    TColorIG Seen(const TPuntoCoord& place) const { return picture.GetPixel(Pixel(place).x, Pixel(place).y); }

    const TProyeccion utm = Named("UTM 31N");
    TestFolder files;
    TCjtoCharts maps{nullptr};
    IDC_VarnoGPS view;
    TDibIGrasterizable picture;
    TMonitorProc monitor;
    DString error;
};
