/*
 * Tests how TCacheBMP finds, loads, remembers and compiles symbols, and how TDibIGstretch9
 * stretches a frame. The fixture points the program's global folders at a temporary one and counts
 * warnings; its helpers put PNG files and zips there. A test then asks the cache and compares
 * colours, which tell from which file a picture came, or pointers, which tell whether it was
 * loaded again. Since folders, settings and the warning callback are global, the fixture resets
 * them at its end.
 */
#include <gtest/gtest.h>
#include <png.h>

#include <thread>

#include "drawing/IDC.h"
#include "drawing/TStandardIDCStyles.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/symbols/SymbolSettings.h"
#include "drawing/symbols/TCacheBMP.h"
#include "drawing/symbols/TDibIGstretch9.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/archives/TZipWrite.h"
#include "files/folders/TFitxUtils.h"
#include "support/TestFolder.h"

namespace {

// A program with a folder of symbols of its own, and its warnings.
class Symbols : public testing::Test {
protected:
    Symbols() {
        TStringNomFitx::SetFolders("/nowhere", folder_ / "", "/nowhere", "/nowhere", "/nowhere",
                                   folder_ / "");
        TFitxUtils::Crea_Carpeta(folder_ / "symbols/");
        // Counts the warnings and also checks each one, so a warning of another code or type fails
        // the running test at once.
        CallbackWarningsVarnoGPS.Func = [this](int code, const char*, int type) {
            EXPECT_EQ(code, 40001);
            EXPECT_EQ(type, 1);
            warnings++;
        };
    }
    // The callback holds a pointer to this fixture and must be gone before it dies. The settings
    // go back as well, or the pack chosen by one test would be searched first in the next.
    ~Symbols() override {
        CallbackWarningsVarnoGPS.Func = nullptr;
        SymbolSettings.IconosBalizas_Combo_2 = nullptr;
        SymbolSettings.changes++;
        TStringNomFitx::SetFolders("", "", "", "", "", "");
    }

    TStringNomFitx Symbol(const char* name) { return folder_ / (std::string("symbols/") + name); }

    // A PNG of one colour, half transparent in its first column.
    static std::string Png(uint32_t color, int width = 8, int height = 4) {
        std::string pixels;
        for (int i = 0; i < width * height; i++) {
            // The lowest byte is red and the highest alpha, as PNG_FORMAT_RGBA reads them from
            // memory on a little-endian machine. Where i % width is 0 the alpha is 0x80, elsewhere
            // 0xFF.
            const uint32_t pixel = color | (i % width ? 0xFF000000 : 0x80000000);
            pixels.append(reinterpret_cast<const char*>(&pixel), 4);
        }
        png_image png{};
        png.version = PNG_IMAGE_VERSION;
        png.width = png_uint_32(width);
        png.height = png_uint_32(height);
        png.format = PNG_FORMAT_RGBA;
        std::string file(PNG_IMAGE_PNG_SIZE_MAX(png), '\0');
        // Goes in as the room available and comes back as the bytes written; the rest of the
        // buffer is cut off below.
        png_alloc_size_t n = file.size();
        EXPECT_TRUE(png_image_write_to_memory(&png, file.data(), &n, 0, pixels.data(), 0, nullptr));
        return file.substr(0, n);
    }
    void Write(const char* name, const std::string& bytes) {
        folder_.Set(std::string("symbols/") + name, bytes);
    }
    // A failed ASSERT leaves only this helper, and the test that called it goes on.
    void Zip(const char* name, const std::vector<std::pair<const char*, std::string>>& entries) {
        TZipWrite zip;
        DString error;
        ASSERT_TRUE(zip.Create(Symbol(name), error));
        for (const auto& [entry, bytes] : entries) zip.AddFile(entry, bytes.data(), int(bytes.size()), error);
        ASSERT_TRUE(zip.CloseCreate(&error)) << error.c_str();
    }
    // Reads a pixel outside the half transparent first column and drops the top byte. A missing
    // picture gives 0xDEAD, which equals none of the colours used here, so the comparison fails
    // without touching a null pointer.
    static uint32_t Color(const TDibIG* dib) { return dib ? dib->GetPixel(4, 2).color & 0xFFFFFF : 0xDEAD; }

    TestFolder folder_;
    TCacheBMP cache_;
    int warnings = 0;
};

constexpr uint32_t kRed = 0x0000FF, kGreen = 0x00FF00, kBlue = 0xFF0000;

// Follows one cache through hits, misses and replacements. The steps build on each other: the
// single warning counted early must still be the only one after b.png has appeared.
TEST_F(Symbols, FilesByName) {
    Write("a.png", Png(kRed));
    TDibIGyMask* a = cache_.Carga_DIB_nomfitx(Symbol("a"), false, true);
    EXPECT_EQ(Color(a), kRed);
    // The same pointer shows that neither the case of the name nor a given extension makes a
    // second copy.
    EXPECT_EQ(cache_.Carga_DIB_nomfitx(Symbol("A.PNG"), false, true), a);
    EXPECT_EQ(cache_.Carga_DIB_short("a"), a);
    EXPECT_EQ(cache_.Carga_DIB_nomfitx("", false, true), nullptr);
    EXPECT_EQ(cache_.Carga_DIB_nomfitx(Symbol("b"), true, true), nullptr);

    // Without a warning nothing is remembered.
    EXPECT_EQ(cache_.Carga_DIB_nomfitx(Symbol("b.png"), false, false), nullptr);
    // Three misses with warnings allowed yield one warning, as the first is remembered.
    for (int i = 0; i < 3; i++) EXPECT_EQ(cache_.Carga_DIB_nomfitx(Symbol("b.bmp"), false, true), nullptr);
    EXPECT_EQ(warnings, 1);
    // A remembered miss is an empty picture of width 0, not a null pointer.
    EXPECT_EQ(cache_.Carga_DIB_short("b")->Width(), 0);
    // That there is no b.bmp says nothing about b.png.
    Write("b.png", Png(kBlue));
    EXPECT_EQ(Color(cache_.Carga_DIB_nomfitx(Symbol("b"), false, true)), kBlue);
    EXPECT_EQ(warnings, 1);

    // Any form of a symbol is the same, but not two pictures that are both there.
    Write("green.png", Png(kGreen));
    // Stores green pixels under the name a.bmp beside the red a.png. From then on a.bmp is green,
    // a.png still the first picture, and a.jpg, which is not there, falls back to that one too.
    ASSERT_TRUE(cache_.Carga_DIB_nomfitx(Symbol("green"), false, true)->SaveFile_BMP(Symbol("a.bmp")));
    EXPECT_EQ(Color(cache_.Carga_DIB_nomfitx(Symbol("a.bmp"), false, true)), kGreen);
    EXPECT_EQ(cache_.Carga_DIB_nomfitx(Symbol("a.png"), false, true), a);
    EXPECT_EQ(cache_.Carga_DIB_nomfitx(Symbol("a.jpg"), false, true), a);

    TDibIGyMask made = *a;
    TDibIGyMask* kept = cache_.Carga_DIB_TDibIG("made.png", made);
    // The first picture under a name stays: the second one offered is ignored and the kept pointer
    // comes back.
    EXPECT_EQ(cache_.Carga_DIB_TDibIG("made.png", *cache_.Carga_DIB_short("b")), kept);
    EXPECT_EQ(Color(kept), kRed);
    cache_.SetDIB("strip", a);
    // A null picture does not remove the entry, which is still red afterwards.
    cache_.SetDIB("strip", nullptr);
    EXPECT_EQ(Color(cache_.Carga_DIB_short("strip")), kRed);
    // The bound is four pictures of 8 by 4 pixels at 4 bytes each, 512 bytes.
    EXPECT_GT(cache_.Memoria_Usada(), 4 * 8 * 4 * 4);
}

// The same names lie in several packs in different colours, so the colour found gives away the
// order of the search.
TEST_F(Symbols, SearchedInPacks) {
    Zip("A.zip", {{"Inn.png", Png(kRed)},
                  {"Sub/Deep.png", Png(kBlue)},
                  {"No. 5.png", Png(kBlue)},
                  {"notes.txt", "text"}});
    Zip("varnogps.zip", {{"inn.png", Png(kGreen)}, {"bad.png", "no picture"}});
    Zip("z.zip", {{"Bad.png", Png(kBlue)}, {"inn.png", Png(kBlue)}});
    // A folder whose name ends in .zip counts as a pack too, but only with the files directly in
    // it: Tree is found, hidden is not.
    Write("Folder.zip/Tree.png", Png(kGreen));
    Write("Folder.zip/below/hidden.png", Png(kGreen));

    TDibIGyMask* inn = cache_.Carga_DIB_searching("Inn");
    // Green means varnogps.zip was asked before A.zip, though the alphabet would put it later.
    EXPECT_EQ(Color(inn), kGreen);
    EXPECT_EQ(cache_.Carga_DIB_searching("INN.bmp"), inn);
    EXPECT_EQ(Color(cache_.Carga_DIB_searching("/elsewhere/inn.png", false)), kGreen);
    EXPECT_EQ(Color(cache_.Carga_DIB_searching("deep")), kBlue);
    EXPECT_EQ(Color(cache_.Carga_DIB_searching("tree")), kGreen);
    // The dot inside the name must not be taken for the start of an extension.
    EXPECT_EQ(Color(cache_.Carga_DIB_searching("no. 5")), kBlue);
    EXPECT_EQ(warnings, 0);
    // The broken bad.png in varnogps.zip costs one warning, and the search goes on to the blue one
    // in z.zip.
    EXPECT_EQ(Color(cache_.Carga_DIB_searching("bad")), kBlue);
    EXPECT_EQ(warnings, 1);
    for (const char* name : {"notes", "hidden", "nobody", ""})
        EXPECT_EQ(cache_.Carga_DIB_searching(name), nullptr) << name;

    SymbolSettings.IconosBalizas_Combo_2 = [] { return DString("Z.zip"); };
    // Raising the count makes the cache notice the new choice; Inn then comes from z.zip, although
    // this cache had already answered green.
    SymbolSettings.changes++;
    EXPECT_EQ(Color(cache_.Carga_DIB_searching("Inn")), kBlue);
}

// Compiles a zip into a .vbmp, reads that back directly and through the cache, then checks which
// of the two serves single pictures.
TEST_F(Symbols, CompiledPacks) {
    Zip("Icons.zip", {{"One.png", Png(kRed)}, {"index.csv", "x"}, {"Two.png", Png(kGreen)}});
    DString error;
    ASSERT_TRUE(cache_.CompilaZIP(Symbol("Icons.zip"), error)) << error.c_str();
    TDibIG pack;
    DString text;
    TFicheroZKV f;
    ASSERT_TRUE(f.Abre(Symbol("Icons.vbmp"), 17) && pack.Lee_VBMP(f, error, &text));
    // After the leading 1 come the number of pictures, the width and height of each, and their
    // names. Two pictures of 4 rows stacked make the height of 8 checked below; index.csv is left
    // out.
    EXPECT_STREQ(text, "1|2|8|4|One|Two|");
    EXPECT_EQ(pack.Width(), 8);
    EXPECT_EQ(std::abs(pack.Height()), 8);
    EXPECT_EQ(pack.Bits_Per_Pixel(), 16);

    cache_.CargaTodoZip(Symbol("Icons.vbmp"));
    const TDibIGyMask* two = cache_.Carga_DIB_searching("two");
    ASSERT_TRUE(two && two->transparency);
    // Of 255 the upper 6 bits remain: 255 / 4 = 63, and 63 * 4 = 252 = 0xFC.
    EXPECT_EQ(Color(two), 0x00FC00u);  // 6 bits of green
    // Transparency is the opposite of alpha: 255 - 128 = 127 in the first column and 0 beside it.
    // It outlives the step to 16 bits.
    EXPECT_NEAR(two->transparency[0], 127, 1);
    EXPECT_EQ(two->transparency[1], 0);
    const int memory = cache_.Memoria_Usada();
    cache_.CargaTodoZip(Symbol("ICONS.vbmp"));
    // Unchanged memory shows that a pack already loaded is not loaded again, whatever the case of
    // its name.
    EXPECT_EQ(cache_.Memoria_Usada(), memory);
    EXPECT_EQ(warnings, 0);

    // Single pictures come from the zip, as long as there is one.
    SymbolSettings.IconosBalizas_Combo_2 = [] { return DString("icons.zip"); };
    Zip("a.zip", {{"one.png", Png(kBlue)}});
    TCacheBMP other;
    EXPECT_EQ(Color(other.Carga_DIB_searching("one")), kRed);
    EXPECT_EQ(warnings, 0);
    remove(Symbol("a.zip"));
    remove(Symbol("Icons.zip"));
    // Only Icons.vbmp is left now. A single search does not read from it, and the two misses give
    // one warning together.
    TCacheBMP alone;
    EXPECT_EQ(alone.Carga_DIB_searching("one"), nullptr);
    EXPECT_EQ(alone.Carga_DIB_searching("one"), nullptr);
    EXPECT_EQ(warnings, 1);
}

TEST_F(Symbols, PacksThatCannotBeCompiled) {
    const struct {
        std::vector<std::pair<const char*, std::string>> entries;
        const char* error;
    } cases[] = {
        {{{"a.png", Png(kRed)}, {"b.png", Png(kRed, 6)}}, "Error: Not all images are same size and bpp"},
        {{{"a.png", Png(kRed, 7)}}, "Error: The width of the images must be even"},
        {{{"a.txt", "text"}}, "Error opening zip file"},
    };
    for (const auto& c : cases) {
        // Each case writes over the same p.zip, and no failure may leave a p.vbmp behind.
        Zip("p.zip", c.entries);
        DString error;
        EXPECT_FALSE(cache_.CompilaZIP(Symbol("p.zip"), error));
        EXPECT_STREQ(error, c.error);
        EXPECT_FALSE(TFitxUtils::Verifica_Existencia_Archivo(Symbol("p.vbmp")));
    }
    // What its text says must fit the picture.
    for (const char* text : {"1|2|8|4|a|b|c|", "1|1|80|4|a|", "1|1|8|-4|a|", "2|1|8|4|a|", "1|1|8", ""}) {
        TDibIG dib;
        dib.Crea(8, -8, 16);
        TFicheroZKV f;
        DString error;
        ASSERT_TRUE(f.Abre(Symbol("q.vbmp"), 18));
        const DString t = text;
        // The file has to be closed before the cache opens it.
        ASSERT_TRUE(dib.Guarda_VBMP(f, error, &t) && f.CierraEx());
        TCacheBMP cache;
        // Asked for q.zip while only q.vbmp exists, so it is the compiled pack that gets tried.
        cache.CargaTodoZip(Symbol("q.zip"));
        EXPECT_EQ(cache.Carga_DIB_short("a"), nullptr) << text;
        EXPECT_EQ(cache.Carga_DIB_searching("a"), nullptr) << text;
    }
    // The zip beside a damaged one is as good as ever.
    Zip("q.zip", {{"a.png", Png(kRed)}});
    TCacheBMP cache;
    EXPECT_EQ(Color(cache.Carga_DIB_searching("a")), kRed);
    // Here the .vbmp is the one still damaged by the loop above, and the zip of the same name
    // stands in for it.
    cache.CargaTodoZip(Symbol("q.vbmp"));
    EXPECT_EQ(Color(cache.Carga_DIB_short("a")), kRed);
    EXPECT_EQ(warnings, 0);
}

TEST_F(Symbols, WholePacksAndTheirNames) {
    // Loading a pack that does not exist must neither warn nor keep the later call from loading
    // it.
    cache_.CargaTodoZip(Symbol("Pois.zip"));  // not there yet
    Zip("Pois.zip",
        {{"pub.png", Png(kRed)},
         {"inn.png", Png(kBlue)},
         {"mill.png", Png(kBlue)},
         {"damaged.png", "no picture"},
         {"pub.png.ini", "turnable=0\n"},
         {"index.csv", "File,,Name\r\n-,,-\r\npub,x, \"The Pub\" ,x\r\ninn.png,x,Inn,x\r\nmill,x\r\n"}});
    // One picture is read on its own first, so the whole pack must load around a symbol already in
    // the cache.
    cache_.Carga_DIB_searching("inn");
    cache_.CargaTodoZip(Symbol("Pois.zip"));
    const TDibIGyMask* pub = cache_.Carga_DIB_nomfitx(Symbol("pois.zip/pub.png"), true, true);
    EXPECT_EQ(Color(pub), kRed);
    EXPECT_FALSE(pub->turnable);
    EXPECT_STREQ(pub->nom_fitx, Symbol("Pois.zip/pub.png"));
    EXPECT_STREQ(cache_.GetFriendlyName(Symbol("Pois.zip/pub.png")), "The Pub");
    EXPECT_STREQ(cache_.GetFriendlyName(Symbol("Pois.zip/inn.png")), "inn");
    EXPECT_STREQ(cache_.GetFriendlyName(Symbol("Pois.zip/mill.png")), "mill");
    EXPECT_EQ(cache_.GetFriendlyName(Symbol("Pois.zip/nobody.png")), nullptr);
    EXPECT_EQ(warnings, 0);
}

TEST_F(Symbols, ArchivesThatBecomePacks) {
    Write("tarred/Oak.png", Png(kGreen));
    const std::string folder = std::string(Symbol("tarred").c_str());
    // The option -C makes the archive hold plain Oak.png without its folder, and the quotes keep a
    // path with spaces together.
    ASSERT_EQ(system(("tar -czf '" + folder + ".zip.tar.gz' -C '" + folder + "' Oak.png").c_str()), 0);
    EXPECT_TRUE(cache_.Explode_Tar_Gz(Symbol("tarred.zip.tar.gz")));
    EXPECT_EQ(Color(cache_.Carga_DIB_searching("oak")), kGreen);
    // A second run on the same archive reports false. The archive itself stays on disk, as the
    // rename needs it, and a copy of the pack under another name is turned down too.
    EXPECT_FALSE(cache_.Explode_Tar_Gz(Symbol("tarred.zip.tar.gz")));
    ASSERT_EQ(rename((folder + ".zip.tar.gz").c_str(), (folder + "2.zip.tar.gz").c_str()), 0);
    EXPECT_FALSE(cache_.Explode_Tar_Gz(Symbol("tarred2.zip.tar.gz")));
}

TEST_F(Symbols, ManyThreadsAsk) {
    std::vector<std::pair<std::string, std::string>> names;
    std::vector<std::pair<const char*, std::string>> entries;
    for (int i = 0; i < 100; i++) names.emplace_back("s" + std::to_string(i) + ".png", Png(uint32_t(i)));
    // The names must be complete before this loop takes pointers to their characters, as a growing
    // vector moves its strings.
    for (const auto& [name, bytes] : names) entries.emplace_back(name.c_str(), bytes);
    Zip("varnogps.zip", entries);
    // Each thread fills a list of its own, so the lists need no lock; the cache is all they share.
    // They are compared only after every thread has been joined.
    std::vector<std::vector<TDibIGyMask*>> found(4);
    std::vector<std::thread> threads;
    for (auto& mine : found)
        threads.emplace_back([&] {
            for (const auto& [name, bytes] : names) mine.push_back(cache_.Carga_DIB_searching(name.c_str()));
        });
    for (std::thread& t : threads) t.join();
    for (int i = 0; i < 100; i++) EXPECT_EQ(Color(found[0][size_t(i)]), uint32_t(i));
    // Equal pointers in all four lists mean that no symbol was handed out in two copies.
    for (const auto& mine : found) EXPECT_EQ(mine, found[0]);
}

TEST_F(Symbols, TheProgramsOwn) {
    // Replaces the fixture's folders, so that the symbols now come from BUILD_DATA.
    TStringNomFitx::SetFolders("/nowhere", BUILD_DATA, "/nowhere", "/nowhere", "/nowhere", folder_ / "");
    TCacheBMP& c = cache_;
    for (const TDibIGyMask* dib : {c.Carga_DIB_shortcut(), c.Carga_DIB_Tunnel(), c.Carga_DIB_PuntTrack(),
                                   c.Carga_DIB_StreetArrow(false), c.Carga_DIB_punt_track_signaled(false),
                                   c.Carga_DIB_punt_track_selected(false)})
        ASSERT_TRUE(dib && dib->Es_Ok());
    // The pins hold a symbol of 24 pixels in their round head.
    for (int sel = 0; sel < 4; sel++) {
        const TDibIGyMask *plain = c.Carga_DIB_BkWpt(sel, false, true),
                          *pin = c.Carga_DIB_BkWpt(sel, true, true);
        ASSERT_TRUE(plain && pin);
        EXPECT_EQ(plain->Width(), std::abs(plain->Height()));
        EXPECT_LT(pin->Width(), std::abs(pin->Height()));
        EXPECT_GT(pin->Width(), 24);
    }
    EXPECT_EQ(c.Carga_DIB_BkWpt(0, false, false), nullptr);
    // The same pointers: these backgrounds are the pictures for selected and signaled points, not
    // copies.
    EXPECT_EQ(c.Carga_DIB_BkWpt(1, false, false), c.Carga_DIB_punt_track_selected(true));
    EXPECT_EQ(c.Carga_DIB_BkWpt(2, false, false), c.Carga_DIB_punt_track_signaled(true));

    const TDibIG *arrow = c.Carga_DIB_StreetArrow(false), *back = c.Carga_DIB_StreetArrow(true);
    int different = 0;
    for (int x = 0; x < arrow->Width(); x++) {
        // The second arrow is the first one mirrored, so column 0 of one equals the last column of
        // the other.
        EXPECT_EQ(arrow->GetPixel(x, 4).color, back->GetPixel(arrow->Width() - 1 - x, 4).color);
        different += arrow->GetPixel(x, 4).color != back->GetPixel(x, 4).color;
    }
    // Without this a symmetric row would pass the mirror check even if nothing had been turned.
    EXPECT_GT(different, 0);

    for (const char* name : {"Waypoint", "Flag_green", "Flag_red", "Marina", "Summit", "A1_red", "A2_green"})
        EXPECT_TRUE(c.Carga_DIB_searching(name)) << name;
    DString error;
    // The pack is copied first because compiling writes its result beside the zip.
    TFitxUtils::Copy_File(TCacheBMP::GetFitxZipSymbols("varnogps"), folder_ / "v.zip");
    EXPECT_TRUE(c.CompilaZIP(folder_ / "v.zip", error)) << error.c_str();

    TCacheBMP::LeeTexturasIDC();
    for (const int id : {1, 2, 3, 4, 5, 12}) {
        const TDibIG* dib = StandardIDCStyles.GetDibLineStyleId(id, 1);
        ASSERT_TRUE(dib && dib->is_mask) << id;
        EXPECT_EQ(dib->GetPixelIndex(0, 0), 255);  // they begin with a gap
        // In these masks 255 is a gap and 0 is drawn. Styles 1 to 4 are looked at 4 pixels past
        // the middle, 5 and 12 at the middle itself.
        EXPECT_EQ(dib->GetPixelIndex(dib->Width() / 2 + (id < 5 ? 4 : 0), 0), 0) << id;
    }
    for (int id = 1; id < 14; id++) EXPECT_EQ(StandardIDCStyles.GetMinSize(id), 1) << id;
    EXPECT_STREQ(StandardIDCStyles.PenName(16), "RAILWAY");
    // The line styles are global and not released by the fixture.
    StandardIDCStyles.Deletea();
    EXPECT_EQ(warnings, 0);
}

TEST(NinePatch, CornersKeepTheirSize) {
    TDibIGyMask frame;  // each of its nine parts has a colour
    frame.Crea(6, -6, 32);
    const uint32_t colours[3][3] = {{0x10, 0x20, 0x30}, {0x40, 0x50, 0x60}, {0x70, 0x80, 0x90}};
    for (int y = 0; y < 6; y++)
        for (int x = 0; x < 6; x++) frame.SetPixel(x, y, TColorIG(colours[y / 2][x / 2]), 255);
    TDibIGstretch9 nine;
    EXPECT_FALSE(nine.Es_Ok());
    nine.dib = &frame;
    // The border is 2 pixels, so the 6 by 6 frame splits into nine parts of 2 by 2. Both the
    // picture and this call are needed before Es_Ok holds.
    nine.Init(2);
    ASSERT_TRUE(nine.Es_Ok());

    // Paints on a fresh white bitmap and lets check read it only after EndPaint.
    const auto paint = [&](const TRectIG& rect, bool without_centre, auto check) {
        TDibIGrasterizable dib;
        IDC dc;
        dib.Crea(30, 20);
        dc.BeginPaint(dib);
        dc.Clear(TColoresIG::White);
        nine.Pinta(dc, rect, without_centre);
        dc.EndPaint();
        check([&](int x, int y) { return dib.GetPixel(x, y).color & 0xFFFFFF; });
    };
    // The target is 20 by 12, so the corners keep columns 3, 4 and 21, 22 and rows 4, 5 and 14,
    // 15, and the middle stretches. Column 23 already lies outside, as right and bottom are
    // exclusive.
    paint({3, 4, 23, 16}, false, [&](auto at) {
        for (const int y : {4, 5, 9, 14, 15})
            for (const int x : {3, 4, 12, 21, 22})
                EXPECT_EQ(at(x, y), colours[y < 6    ? 0
                                            : y < 14 ? 1
                                                     : 2][x < 5    ? 0
                                                          : x < 21 ? 1
                                                                   : 2])
                    << x << " " << y;
        EXPECT_EQ(at(2, 4), 0xFFFFFFu);
        EXPECT_EQ(at(23, 15), 0xFFFFFFu);
    });
    paint({3, 4, 23, 16}, true, [&](auto at) {
        EXPECT_EQ(at(12, 10), 0xFFFFFFu);
        EXPECT_EQ(at(12, 5), 0x20u);
    });
    // Too small for its borders: the corners overlap.
    paint({3, 4, 6, 7}, false, [&](auto at) {
        EXPECT_EQ(at(3, 4), 0x10u);
        EXPECT_EQ(at(5, 6), 0x90u);
    });
}

}  // namespace
