/*
 * Gives tests a raster map whose colours tell the place, so that a painted pixel can be checked
 * against its coordinates with ColourAt and Shows. SavedSheet writes the picture and the text file
 * that calibrates it. SetUp also puts scripts before the desktop's programs in PATH; they append
 * their arguments to a file, which tells what would have been opened.
 */
#pragma once
#include <fstream>

#include "WithController.h"
#include "drawing/imagefiles/TDibIGformat.h"

// A controller with a raster map under its usual track, and a desktop that only notes what it is to open.
//
// The map has 600 x 800 pixels of 10 m, in UTM. Its red grows eastwards and its green southwards, from 0 to
// 255.
class WithSheet : public WithController {
protected:
    static constexpr int kColumns = 600, kRows = 800, kBlue = 40;
    static constexpr double kWest = 414000, kNorth = 4546000, kPixel = 10;

    void SetUp() override {
        WithController::SetUp();
        const Path bin = raiz / "bin";
        std::filesystem::create_directories(bin);
        for (const char* tool : {"xdg-open", "xdg-email", "dbus-send"}) {
            // The stream is a temporary, so the script is written out and closed before its rights
            // are set.
            std::ofstream(bin / tool) << "#!/bin/sh\necho \"$@\" >> " << raiz / "opened"
                                      << "\n";
            std::filesystem::permissions(bin / tool, std::filesystem::perms::owner_all);
        }
        setenv("PATH", (bin.string() + ":" + path_).c_str(), 1);
    }
    void TearDown() override {
        setenv("PATH", path_.c_str(), 1);
        WithController::TearDown();
    }

    // At 417000 east and 4542000 north, column 300 and row 400, red and green are both 127, as
    // 127.5 is cut.
    static TColorIG ColourAt(double east, double north) {
        return TColorIG(int((east - kWest) / kPixel * 255 / kColumns),
                        int((kNorth - north) / kPixel * 255 / kRows), kBlue);
    }
    static testing::AssertionResult Shows(TColorIG seen, TColorIG wanted) {
        // Red grows by 0.425 a column, so 5 levels allow for a shift of nearly 12 columns.
        if (std::max({std::abs(seen.Red() - wanted.Red()), std::abs(seen.Green() - wanted.Green()),
                      std::abs(seen.Blue() - wanted.Blue())}) <= 5)
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << std::hex << seen.color << " instead of " << wanted.color;
    }

    TStringNomFitx SavedSheet() {
        TDibIGformat image;
        EXPECT_TRUE(image.Crea(kColumns, -kRows, 24, 321));
        for (int y = 0; y < kRows; y++)
            for (uint8_t* pixel = image.mem->Row(y); const int x : std::views::iota(0, kColumns))
                for (const int byte : {kBlue, y * 255 / kRows, x * 255 / kColumns}) *pixel++ = uint8_t(byte);
        EXPECT_TRUE(image.Guarda(File("sheet.png"), error));
        // The calibration points are opposite corners and repeat the constants above: 414000 + 600
        // x 10 = 420000 and 4546000 - 800 x 10 = 4538000. Whoever changes those has to change this
        // text too.
        std::ofstream(docs / "sheet.imp")
            << "VarnoGPS MAP File\n<Header>\nVersion=2\nProjection=0,UTM,31,\nCoordinates=0\nDatum=WGS "
               "84\n</Header>\n"
               "<Map>\nBitmap=sheet.png\nBitmapWidth=600\nBitmapHeight=800\n</Map>\n"
               "<Calibration>\nP0=0,0,31T,414000,4546000\nP1=600,800,31T,420000,4538000\n</Calibration>\n";
        return File("sheet.imp");
    }
    TStringNomFitx File(const std::string& name) const { return (docs / name).c_str(); }
    intptr_t Run(int id, const char* param = nullptr, TElementoGPS* e = nullptr) {
        return view->Ejecuta_Comanda_Obj(id, e, false, param);
    }

private:
    // Read when the fixture is made, before SetUp changes PATH, so that TearDown can put it back.
    const std::string path_ = getenv("PATH");
};
