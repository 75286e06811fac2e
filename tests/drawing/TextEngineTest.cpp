/*
 * Checks drawn text by its ink: the tests draw with the engine, then read back the rectangle of
 * changed pixels or single pixels and compare them with the box, the letter or a second drawing.
 * Later tests follow a font from its name to a loaded file, a replacement or a saved record. The
 * engine, its settings and the warning callback are globals shared by the tests. A test that hangs
 * a lambda on one of them takes it off again before its own locals go out of scope.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "drawing/Lettering.h"
#include "drawing/Scene.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/text/TPDAUIEngineFontRendererTTF.h"
#include "drawing/text/TextEngineSettings.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "support/GLContext.h"

using namespace TextFormat;
namespace fs = std::filesystem;

namespace {

constexpr TColorIG kBlack = TColoresIG::Black, kWhite = TColoresIG::White;

// A folder with copies of the program's font under other names.
struct TFontFolder {
    // The process number in the name keeps test processes that run at the same time out of each
    // other's folder.
    fs::path path = fs::temp_directory_path() / ("varno-fonts-" + std::to_string(getpid()));

    explicit TFontFolder(std::initializer_list<const char*> names) {
        for (const char* name : names) {
            // Names such as base/Hidden.ttf need their subfolder first, because copy_file doesn't
            // create it.
            fs::create_directories((path / name).parent_path());
            fs::copy_file(BUILD_DATA "/Fonts/arial.ttf", path / name);
        }
    }
    ~TFontFolder() { fs::remove_all(path); }
    TStringNomFitx operator/(const char* name) const { return (path / name).c_str(); }
};

}  // namespace

TEST(TextEngine, OpenGLDrawsTheSamePixels) {
    LetterSamples l(kNamesWidth, kNamesHeight);
    PaintNames(l.dc, l.Manager());
    ShowScene(l.dib, "nombres");
    GLContext context(kNamesWidth, kNamesHeight);
    ASSERT_TRUE(context.ok);
    context.dc.Clear(kWhite);
    context.dc.SetBkMode(4);
    PaintNames(context.dc, l.Manager());
    TDibIG dib;
    ASSERT_TRUE(context.dc.SavePaintDBuffer(dib, false));
    ShowScene(dib, "nombres_gl");
    // Counts the pixels where the two drawings differ by more than the tolerance of 4. Up to 99 of
    // the kNamesWidth * kNamesHeight pixels may differ, which leaves room for rounding at the
    // edges of letters.
    int apart = 0;
    for (int y = 0; y < kNamesHeight; y++)
        for (int x = 0; x < kNamesWidth; x++)
            apart += !Compara_Colores(l.dib.GetPixel(x, y), dib.GetPixel(x, y), 4);
    EXPECT_LT(apart, 100);

    context.dc.avoid_color = kWhite;  // of the map below; the box around a text keeps its own
    // The single x ends well before column 45, so the pixel read at (45, 10) shows the background
    // of the box and not the letter.
    TRectIG box(0, 0, 50, 20);
    l.Manager().Draw(context.dc, TPDAUIEngineFont("arial", 12), kBlack, &kWhite, "x", box, 0);
    EXPECT_TRUE(Compara_Colores(context.At(45, 10), kWhite, 4));
}

TEST(TextEngine, AlignsInTheRectangle) {
    LetterSamples l;
    const TRectIG box(50, 10, 250, 90);
    // Clears the picture before drawing, so that the ink returned belongs to this text alone. Draw
    // gets a copy of the box because it writes to the rectangle it is given, as the kOnlyMeasure
    // case below shows.
    const auto ink = [&](const char* text, int format, int orientation = 0) {
        l.dc.Clear(kWhite);
        TPDAUIEngineFont font("arial", 20);
        font.orientation = int16_t(orientation);
        TRectIG r = box;
        l.Manager().Draw(l.dc, font, kBlack, nullptr, text, r, format);
        return l.Ink();
    };
    const TRectIG left = ink("HHH", 0), center = ink("HHH", kCenter | kMiddleVertical),
                  right = ink("HHH", kRight | kBottom);
    EXPECT_EQ(left.left, 50);
    EXPECT_NEAR(center.left - box.left, box.right - center.right, 3);
    EXPECT_NEAR(center.top - box.top, box.bottom - center.bottom, 3);
    EXPECT_NEAR(right.right, 250, 3);
    EXPECT_GT(right.top, 70);
    // A second line adds one line step, which is 21 pixels for size 20; the height of the letter
    // itself cancels out.
    EXPECT_EQ(ink("H\nH", kBreakLines).Alto(), left.Alto() + 21);

    const TRectIG cut = ink("HHHHHHHH HHHHHHHH HHHHHHHH", kCenter);  // too long: it begins at the left
    EXPECT_EQ(cut.left, 50);
    EXPECT_LE(cut.right, 250);

    // At -90 the text climbs and starts at the bottom of the box, whose last row is 89 because the
    // edge at 90 is outside. At 90 it descends from row 10. At 45 nothing is drawn, so the ink is
    // empty.
    const TRectIG up = ink("HI", kMiddleVertical, -90), down = ink("HI", kMiddleVertical, 90);
    EXPECT_GT(up.Alto(), up.Ancho());
    EXPECT_NEAR(up.bottom, 89, 1);
    EXPECT_NEAR(down.top, 10, 1);
    EXPECT_NEAR(up.Centro().x, box.Centro().x, 3);
    EXPECT_EQ(ink("HI", 0, 45), TRectIG());

    // Justified lines reach both edges, the last one doesn't.
    const TRectIG justified = ink("HH HH HH HH HHH HHHHHHHHHH", kBreakLines | kJustify);
    EXPECT_NEAR(justified.right, 249, 3);

    TPDAUIEngineFont font("arial", 20);
    TRectIG r = box;
    l.dc.Clear(kWhite);
    // Measuring leaves the picture untouched and returns the height in r: the text breaks into two
    // lines, 2 * 21 = 42.
    l.Manager().Draw(l.dc, font, kBlack, nullptr, "HHH HHH HHH HHH HHH", r, kBreakLines | kOnlyMeasure);
    EXPECT_EQ(r.Alto(), 42);
    EXPECT_EQ(l.Ink(), TRectIG());
    r = box;
    // Five lines of text with a limit of two: the ink has to end above 10 + 42 = 52.
    l.Manager().Draw(l.dc, font, kBlack, nullptr, "H\nH\nH\nH\nH", r, kBreakLines, 2);
    EXPECT_LT(l.Ink().bottom, 10 + 42);
}

TEST(TextEngine, ColoursHaloAndShadow) {
    LetterSamples l(100, 60);
    TPDAUIEngineFont font("arial", 40);
    // The background is grey so that a white halo shows as well as a black one, and the ink is
    // whatever differs from that grey.
    const auto draw = [&](const TColorIG& color, const char* text = "I") {
        const TColorIG grey(120, 160, 90);
        l.dc.Clear(grey);
        TRectIG r(10, 5, 90, 55);
        l.Manager().Draw(l.dc, font, color, nullptr, text, r, 0);
        return l.Ink({0, 0, 100, 60}, grey);
    };
    // Drops the top byte of the pixel, which isn't part of the colour, so that it can be compared
    // with plain RGB values.
    const auto at = [&](int x, int y) { return l.dib.GetPixel(x, y).color & 0xFFFFFF; };
    const TRectIG plain = draw(kBlack);
    const TPointIG middle = plain.Centro();
    EXPECT_EQ(at(middle.x, middle.y), kBlack.color);
    font.bordered = true;
    const TRectIG black = draw(kBlack);
    // The halo adds one pixel on each side of the letter and takes the contrasting colour: white
    // around black, black around white.
    EXPECT_EQ(black.left, plain.left - 1);
    EXPECT_EQ(black.top, plain.top - 1);
    EXPECT_EQ(black.bottom, plain.bottom + 1);
    EXPECT_EQ(at(middle.x, plain.top - 1), kWhite.color);
    draw(kWhite);
    EXPECT_EQ(at(middle.x, plain.top - 1), kBlack.color);
    // Measured with the halo, two letters are 4 pixels wider: one pixel on the left and one on the
    // right of both.
    const int wide = l.Manager().Measure(font, "II").cx;
    font.bordered = false;
    EXPECT_EQ(wide, l.Manager().Measure(font, "II").cx + 4);
    font.shadowed = true;
    draw(kWhite);
    // The shadow is read one row below the letter. It is dark under white text and light under
    // black text, with a wide tolerance because it is blended with the grey.
    EXPECT_TRUE(Compara_Colores(at(middle.x, plain.bottom + 1), 0x323232, 40));
    draw(kBlack);
    EXPECT_TRUE(Compara_Colores(at(middle.x, plain.bottom + 1), 0xE1E1E1, 50));
    font.shadowed = false;

    const TRectIG two = draw(kBlack, "\\varnorichtext;\\color:FF0000;I\\color:reset;I");
    EXPECT_EQ(at(middle.x, middle.y), TColorIG(255, 0, 0).color);
    EXPECT_EQ(at(two.right - 1, middle.y), kBlack.color);
    draw(kBlack, "\\varnorichtext;\\bgcolor:00FF00;I");  // one style from the start
    EXPECT_EQ(at(plain.right + 1, middle.y), TColorIG(0, 255, 0).color);
    // With simplified characters the accent is dropped, so the ink is exactly that of a plain I.
    font.simplify_characters = true;
    const TRectIG accent = draw(kBlack, "Í");
    EXPECT_EQ(accent, plain);
}

TEST(TextEngine, MissingFontsGiveWay) {
    LetterSamples l;
    int warnings = 0;
    // Counts one warning code only. The missing font is asked for three times, yet the count has
    // to end at 1.
    CallbackWarningsVarnoGPS.Func = [&](int code, const char*, int) { warnings += code == 35001; };
    for (int i = 0; i < 3; i++) {
        l.dc.SetFont("Some Font That Nobody Has", 20);
        l.dc.TextOut(10, 10 + 30 * i, "Ávila", 65001);
        EXPECT_NE(l.Ink({0, 10 + 30 * i, 400, 35 + 30 * i}), TRectIG());
    }
    CallbackWarningsVarnoGPS.Func = nullptr;
    EXPECT_EQ(warnings, 1);
    // Measured with the font that replaced the missing one. The same width for "ARIAL" shows that
    // the replacement is arial and that case doesn't matter in a font's name.
    const TSizeIG size = l.dc.GetTextExtent("Ávila", -1, 65001);
    l.dc.SetFont("ARIAL", 20);
    EXPECT_EQ(l.dc.GetTextExtent("Ávila", -1, 65001).cx, size.cx);
    l.dc.SetFont("Arial", 20, 0, 0, 0, 33);
    EXPECT_GT(l.dc.GetTextExtent("Ávila", -1, 65001).cx, size.cx);

    TRectIG rect;
    int advance = 0, offset = 0;
    const TDibIGyMask* letter = l.dc.GetFontCharBitmap(L'I', rect, advance, offset);
    ASSERT_TRUE(letter && letter->is_mask);
    // In this mask 255 is empty and low values are ink. The halo is drawn into the same mask, so
    // the last column inside HaloOfLetter has some ink and the next one has none.
    EXPECT_EQ(letter->GetPixelIndex(rect.left - 1, rect.top), 255);
    EXPECT_LT(letter->GetPixelIndex(rect.Centro().x, rect.Centro().y), 60);
    const TRectIG halo = IDC::HaloOfLetter(rect);
    EXPECT_LT(letter->GetPixelIndex(halo.right - 1, halo.Centro().y), 255);
    EXPECT_EQ(letter->GetPixelIndex(halo.right, halo.Centro().y), 255);
    EXPECT_EQ(letter->GetPixelIndex(rect.left, rect.Centro().y), 255);  // an I keeps away from its neighbour

    FontRender.image_folder = "/pictures";
    FontRender.load_image = [](const TStringNomFitx& file) -> TDibIG* {
        // The loader gets the image folder and the name joined by a slash; when it returns null,
        // so does GetImage.
        EXPECT_EQ(file, "/pictures/page/star.png");
        return nullptr;
    };
    EXPECT_EQ(l.Manager().GetImage("page/star.png"), nullptr);
    FontRender.load_image = nullptr;

    // Without the engine, drawing and measuring must still be callable: the width is 0 and a new
    // font is named arial.
    FontRender.Delete();
    l.dc.TextOut(200, 10, "Nothing");
    EXPECT_EQ(l.dc.GetTextExtent("Nothing").cx, 0);
    EXPECT_EQ(TPDAUIEngineFont().name, "arial");

    // A font that was chosen without the engine.
    l.dc.SetFont("Tahoma", 20);
    FontRender.Init();
    l.dc.ClearLabels();
    l.dc.TextOut(200, 10, "Something");
    EXPECT_NE(l.Ink({200, 10, 400, 35}), TRectIG());
}

TEST(TextEngine, LoadsFamilies) {
    const TFontFolder folder{"Foo-Regular.ttf", "Foo-Bold.ttf", "LiberationSans-Regular.ttf",
                             "base/Hidden.ttf", "second/Second.otf"};
    // The lambda holds a reference to folder, so the settings are reset below, before folder is
    // destroyed.
    TextEngineSettings.dir_fonts_extended = [&] { return folder / "second"; };
    TPDAUIEngineFontManager manager;
    TRectIG rect;
    int n = 0;
    EXPECT_EQ(manager.GetFontCharBitmap("arial", L'a', 12, rect, n, n), nullptr);
    EXPECT_FALSE(manager.LoadFont(folder / "Foo.vfont", "", ""));
    EXPECT_FALSE(manager.LoadFont(folder / "Bar.ttf", "", ""));
    EXPECT_TRUE(manager.LoadFont(folder / "Foo-Regular.ttf", "", "Mine"));
    EXPECT_TRUE(manager.LoadFont(folder / "LiberationSans-Regular.ttf", "", ""));
    // No fonts/Hidden.ttf exists here; the load succeeds with the copy in base, the folder beside
    // it. Second.otf is likewise found in the extended folder.
    EXPECT_TRUE(manager.LoadFont(folder / "fonts/Hidden.ttf", "", ""));
    EXPECT_TRUE(manager.LoadFont(folder / "Second.otf", "", ""));
    TextEngineSettings = {};
    // The copies all hold arial, yet they are found by file name or by the name given on loading,
    // in any case. The number is the order of loading; -1 means not found.
    EXPECT_EQ(manager.SearchFont("foo-regular"), 0);
    EXPECT_EQ(manager.SearchFont("MINE"), 0);
    EXPECT_EQ(manager.SearchFont("Liberation Sans"), 1);
    EXPECT_EQ(manager.SearchFont("Hidden"), 2);
    EXPECT_EQ(manager.SearchFont("Arial"), -1);
    // Foo-Bold.ttf wasn't asked for: loading the regular file brought in the bold one of its
    // family.
    EXPECT_TRUE(manager.IsFileLoaded("foo-bold.ttf"));
    EXPECT_EQ(TPDAUIEngineFont().name, "Foo-Regular");
    EXPECT_EQ(manager.Measure(TPDAUIEngineFont("Arial", 12), "text").cx, 0);

    auto& font = static_cast<TPDAUIEngineFontRendererTTF&>(manager.renderers[1]);
    // This family has just its regular file, so the two flags lead to the same cached size.
    EXPECT_EQ(&font.GetOrCreateCachedSize(12, true, true), &font.GetOrCreateCachedSize(12, false, false));
    // Sizes are held between 9 and 300 pixels.
    EXPECT_EQ(font.GetOrCreateCachedSize(5, false, false).pixel_size, 9);
    EXPECT_EQ(font.GetOrCreateCachedSize(900, false, false).pixel_size, 300);
    EXPECT_EQ(font.GetOrCreateCachedSize(28, false, false).pixel_size, 24);  // lines of 24 * 1.164
    manager.UnloadFonts();
    EXPECT_EQ(TPDAUIEngineFont().name, "arial");
}

TEST(TextEngine, RecordsOfFonts) {
    TPDAUIEngineFont font("Times", 300);
    font.SetProperty("Bold", "true");
    font.SetProperty("Bordered", "true");
    font.SetProperty("PaddingEllipsis", "-7");
    font.SetProperty("Orientation", "90");
    font.SetProperty("Name", "Courier");
    const TStringNomFitx name(
        (fs::temp_directory_path() / ("varno-font-" + std::to_string(getpid()))).c_str());
    TFicheroZKV file;
    ASSERT_TRUE(file.Abre(name, 18));
    font.OnSave(file);
    ASSERT_TRUE(file.CierraEx());
    EXPECT_EQ(fs::file_size(name.c_str()), 2u + 5 + 1 + 1 + 6 + 2 + 3 + 2);
    ASSERT_TRUE(file.Abre(name, 17));
    TPDAUIEngineFont read;
    read.OnLoad(file);
    file.CierraEx();
    fs::remove(name.c_str());
    EXPECT_EQ(read.name, "arial");
    // The size is stored in one byte, so 300 comes back as 300 - 256 = 44. The name comes back as
    // arial, so both are set by hand before the fonts can be equal.
    EXPECT_EQ(read.size, 300 - 256);
    read.name = "Times";
    EXPECT_FALSE(read.equals(font));
    read.size = 300;
    EXPECT_TRUE(read.equals(font));
    // Only the lower-case "true" switches a property on, so "TRUE" turns bold off again. A size
    // that isn't a number becomes 0.
    font.SetProperty("Bold", "TRUE");
    font.SetProperty("Size", "big");
    EXPECT_FALSE(font.bold);
    EXPECT_EQ(font.size, 0);
}
