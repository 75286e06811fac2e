/*
 * Saves, loads and cuts up pictures and compares their pixels, sizes and error texts. The fixture
 * gives each test a folder of its own and clears the hooks that some tests put in the place of
 * downloads, plug-ins and caches. Lee loads a file, with options in a separate text; a picture
 * kept in pieces hands out parts through Genera_SubTdib2; and CreateBig, SaveNextLines and
 * CloseSaving, in this order, write a picture in stripes. TPainted supplies pictures whose colours
 * tell the column and the row.
 */
#include <gtest/gtest.h>
#include <stdlib.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "base/TMonitorProc.h"
#include "drawing/DrawingHooks.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/imagefiles/OfferedMemory.h"
#include "drawing/imagefiles/TDibIGFragmenterGrandesBitmaps.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/TFicheroZKV.h"
#include "files/archives/Zip.h"

namespace {
constexpr TColorIG kRed = 0x0000FF, kGreen = 0x00FF00, kBlue = 0xFF0000, kWhite = 0xFFFFFF,
                   kYellow = 0x00FFFF;

class ImageFiles : public testing::Test {
protected:
    ImageFiles() {
        // mkdtemp writes the final name over the X's, so this has to be an array that can be
        // changed.
        char name[] = "/tmp/varno-images-XXXXXX";
        folder = mkdtemp(name);
        TStringNomFitx::SetFolders("", "", "", "", "", folder.c_str());
    }
    ~ImageFiles() override {
        std::filesystem::remove_all(folder);
        // The hooks are global and some hold references to variables of a test, so they must not
        // outlast it.
        DrawingHooks = {};
    }
    TStringNomFitx At(const char* name) const { return (folder + "/" + name).c_str(); }
    static TStringNomFitx Fixture(const char* name) {
        return (std::string(TEST_FIXTURES "/images/") + name).c_str();
    }

    std::string folder;
    DString error;
};

// A TColorIG has red in its lowest byte, a 32 bit pixel in memory has blue there. Works on a copy,
// so the constants can be passed.
TColorIG Exchanged(TColorIG c) {
    c.Invierte_Rojo_Azul();
    return c;
}

struct TPainted : TDibIGformat {  // 40 x 30, a colour for each column and row
    explicit TPainted(int bits, int code = 321) {
        Crea(40, -30, bits, code);
        for (int y = 0; y < 30; y++)
            for (int x = 0; x < 40; x++) {
                // The first call gives an index, as pictures with a palette need it, the second a
                // colour with the column as its alpha. 39 * 6 = 234 and 29 * 8 = 232 still fit
                // into a byte.
                SetPixel(x, y, x * 6 & (bits == 16 ? 0xFFFF : 255));
                SetPixel(x, y, TColorIG(x * 6, y * 8, 255), x);
            }
    }
};
}  // namespace

TEST_F(ImageFiles, PicturesOfOtherPrograms) {
    struct {
        const char* name;
        int bits;
    } const cases[] = {{"rgb.png", 24},    {"interlaced.png", 24}, {"deep.png", 24},   {"palette.png", 8},
                       {"alpha.png", 32},  {"rgb.bmp", 24},        {"palette.bmp", 4}, {"words565.bmp", 16},
                       {"palette.ras", 8}, {"transparent.png", 32}};
    for (auto& c : cases) {
        TDibIGformat dib;
        TStringNomFitx name = Fixture(c.name);
        ASSERT_TRUE(name.es_extension("ras") ? dib.Lee_RAS(name, error, nullptr) : dib.Lee(name, error))
            << c.name << " " << error.c_str();
        EXPECT_EQ(dib.Bits_Per_Pixel(), c.bits) << c.name;
        EXPECT_EQ(dib.Width(), 3);
        EXPECT_EQ(dib.Height(), -2);
        // Brings the different depths to one layout, so that the loop below can compare whole
        // words.
        dib.ConvertDIB_Bits(32);
        const TColorIG expected[] = {kRed, kGreen, kBlue, kWhite, 0, kYellow};
        for (int i = 0; i < 6; i++) {
            // Pixels are counted through both rows of 3: number 4 is row 1, column 1.
            uint32_t word = reinterpret_cast<uint32_t*>(dib.mem->Row(i / 3))[i % 3];
            bool clear = !strcmp(c.name, "transparent.png") && i == 1,
                 half = !strcmp(c.name, "alpha.png") && i == 0;
            // The top byte is the alpha. Files without transparency must come out as opaque, not
            // as 0.
            EXPECT_EQ(word >> 24, clear ? 0u : half ? 128u : 255u) << c.name << " " << i;
            // The colour below a fully clear pixel is left open.
            if (!clear) {
                // 16 bit pictures keep at least five bits a channel, so just the upper five are
                // compared.
                EXPECT_EQ(word & (c.bits == 16 ? 0xF8F8F8 : 0xFFFFFF),
                          Exchanged(expected[i]).color & (c.bits == 16 ? 0xF8F8F8 : 0xFFFFFF))
                    << c.name << " " << i;
            }
        }
    }
}

TEST_F(ImageFiles, GreysAndPhotos) {
    TDibIGformat dib;
    ASSERT_TRUE(dib.Lee(Fixture("grey.png"), error));
    EXPECT_EQ(dib.GetPixel(1, 0), TColorIG(64, 64, 64));
    ASSERT_TRUE(dib.Lee(Fixture("bits.png"), error));
    EXPECT_EQ(dib.GetPixel(0, 0), TColorIG(0));
    EXPECT_EQ(dib.GetPixel(1, 0), kWhite);
    for (const char* name : {"plain.jpg", "progressive.jpg", "printer.jpg"}) {
        ASSERT_TRUE(dib.Lee(Fixture(name), error)) << name << error.c_str();
        EXPECT_EQ(dib.Width(), 16);
        // JPEG loses a little, hence a tolerance instead of equality. The same dib is used again
        // for each file; Lee replaces what it held.
        EXPECT_TRUE(Compara_Colores(dib.GetPixel(9, 9), TColorIG(200, 100, 50), 3)) << name;
    }
    ASSERT_TRUE(dib.Lee(Fixture("grey.jpg"), error));
    EXPECT_EQ(dib.Bits_Per_Pixel(), 8);
    EXPECT_TRUE(Compara_Colores(dib.GetPixel(9, 9), TColorIG(120, 120, 120), 2));
}

TEST_F(ImageFiles, WrittenAndReadAgain) {
    for (const char* name : {"a.bmp", "a.png", "a.vbmp", "a.jpg"}) {
        for (int bits : {4, 8, 16, 24, 32}) {
            TPainted dib(bits);
            TDibIGformat back;
            bool own = !strcmp(name, "a.vbmp");
            ASSERT_TRUE(dib.Guarda(At(name), error)) << name << bits << error.c_str();
            // Saving may change the picture itself: except for .vbmp, 16 and 32 bits become 24 in
            // dib, too, and the bits compared below are those after this change.
            EXPECT_EQ(dib.Bits_Per_Pixel(), own || bits < 16 ? bits : 24);
            ASSERT_TRUE(back.Lee(At(name), error)) << name << bits << error.c_str();
            // A JPEG has no palette, so pictures of 4 and 8 bits come back with 8.
            EXPECT_EQ(back.Bits_Per_Pixel(), !strcmp(name, "a.jpg") && bits < 16 ? 8 : dib.Bits_Per_Pixel());
            EXPECT_EQ(back.Height(), -30);
            if (!strcmp(name, "a.jpg")) continue;
            ASSERT_EQ(back.BitsSize(), dib.BitsSize());
            // At 40 pixels a row takes 20, 40, 80, 120 or 160 bytes. These are multiples of four,
            // so there is no padding that could differ.
            EXPECT_EQ(memcmp(back.GetBits(), dib.GetBits(), size_t(dib.BitsSize())), 0) << name << bits;
        }
    }
}

TEST_F(ImageFiles, BMPLayout) {
    TPainted dib(8, 0);
    uint32_t palette[3] = {1, 2, 3};
    dib.mem->SetPalette(palette, 3);
    ASSERT_TRUE(dib.SaveFile_BMP(At("a.bmp")));
    std::ifstream file(folder + "/a.bmp", std::ios::binary);
    std::string bytes(std::istreambuf_iterator<char>(file), {});
    // 54 bytes of headers, 3 palette entries of 4 bytes and 1200 pixels. Just the colours in use
    // are written, not 256, and the offset of the pixels in byte 10 has to allow for that.
    EXPECT_EQ(bytes.size(), 54u + 12 + 40 * 30);
    EXPECT_EQ(bytes.substr(0, 2), "BM");
    EXPECT_EQ(bytes[10], 54 + 12);

    // Each entry changes one byte of a good file, except for the last two: these begin with B
    // anyway and are refused for what they hold. Byte 20 belongs to the width, where 99 makes 99 *
    // 65536 + 3 = 6488067 pixels out of 3, far more than the file has.
    struct {
        const char* name;
        int at;
        uint8_t value;
        const char* message;  // "_???_": a translated text, which this test lacks
    } const damages[] = {{"rgb.bmp", 0, 'X', " 1"},
                         {"rgb.bmp", 14, 12, " 3"},
                         {"rgb.bmp", 26, 2, "Invalid number of planes in DIB"},
                         {"rgb.bmp", 28, 7, "Invalid number of bits in DIB"},
                         {"rgb.bmp", 20, 99, "Could not read DIB bits"},
                         {"packed.bmp", 0, 'B', " Compressed DIBs are not supported"},
                         {"new.bmp", 0, 'B', " _???_"}};
    for (auto& d : damages) {
        std::filesystem::copy_file(Fixture(d.name).c_str(), folder + "/b.bmp",
                                   std::filesystem::copy_options::overwrite_existing);
        std::fstream out(folder + "/b.bmp", std::ios::in | std::ios::out | std::ios::binary);
        out.seekp(d.at).put(char(d.value));
        // Closed first, so that the changed byte is in the file when it is read.
        out.close();
        EXPECT_FALSE(dib.Lee(At("b.bmp"), error));
        // The message ends with a separator and the file name; both are cut off before comparing.
        EXPECT_EQ(error.SubString(0, error.strlen() - At("b.bmp").strlen() - 1),
                  DString("Error reading the BMP file.") << d.message);
        // A failed read must not leave the picture from before in dib.
        EXPECT_FALSE(dib.Es_Ok());
    }
}

TEST_F(ImageFiles, OwnFormatKeepsTransparencyAndText) {
    for (int bits : {16, 24, 32}) {
        for (bool transparent : {false, true}) {
            TPainted dib(bits);
            dib.CreaAlphaBuffer();
            memset(dib.transparency.get(), transparent ? 9 : 0, 40 * 30);
            dib.premultiplied = true;
            DString text = "a map", read;
            TFicheroZKV file;
            ASSERT_TRUE(file.Abre(At("a.vbmp"), 146));
            ASSERT_TRUE(dib.TDibIG::Guarda_VBMP(file, error, &text));
            // A number right behind the picture shows whether reading stops exactly at the end of
            // the picture.
            file << 77;
            file.Posicionate(0);
            TDibIG back;
            ASSERT_TRUE(back.Lee_VBMP(file, error, &read)) << bits;
            int next;
            file >> next;
            EXPECT_EQ(next, 77);
            EXPECT_TRUE(read == text);
            // With 16 bits and no transparency the mark is not kept; in the other cases it comes
            // back.
            EXPECT_EQ(back.premultiplied, transparent || bits != 16);
            // A buffer of nothing but zeros counts as no transparency and comes back as null.
            ASSERT_EQ(back.transparency != nullptr, transparent);
            if (transparent) {
                EXPECT_EQ(back.transparency[40 * 30 - 1], 9);
            }
        }
    }
    // Versions: 1 has no text length, 3 has one of 0.
    for (auto [bits, version, length_size] : {std::tuple(16, 1, 0), {32, 3, 5}}) {
        TPainted dib(bits);
        ASSERT_TRUE(dib.Guarda(At("b.vbmp"), error));
        std::ifstream file(folder + "/b.vbmp", std::ios::binary);
        std::string bytes(std::istreambuf_iterator<char>(file), {});
        EXPECT_EQ(bytes.substr(0, 20), "VarnoGPS Bitmap file");
        EXPECT_EQ(bytes[20], version);
        int size;
        // The size of the bits lies behind the text length, at 42 in version 1 and at 47 in
        // version 3.
        memcpy(&size, &bytes[size_t(42 + length_size)], 4);
        EXPECT_EQ(size, dib.BitsSize());
    }
    int width, height, depth;
    // b.vbmp is still the file from the last round, so the depth is 32.
    ASSERT_TRUE(TDibIGformat::Lee_Cabecera_File(At("b.vbmp"), width, height, depth));
    EXPECT_EQ(std::tuple(width, height, depth), std::tuple(40, -30, 32));
}

TEST_F(ImageFiles, Refusals) {
    TPainted dib(24);
    EXPECT_FALSE(dib.Guarda(At("x.xyz"), error));
    EXPECT_TRUE(error == "Error saving image: Extension not recognized: x.xyz");
    error = "";
    // Refused without a message, unlike an unknown extension; error is emptied first to show that.
    EXPECT_FALSE(dib.Guarda(At("x.dem9"), error));
    EXPECT_EQ(error.strlen(), 0);
    dib.Set_PreMultiplied();
    EXPECT_FALSE(dib.Guarda(At("x.bmp"), error));
    EXPECT_TRUE(error == "Cannot save PreMultiplied Images");
    // The own format can store the mark, so it accepts what BMP refuses.
    EXPECT_TRUE(dib.Guarda(At("x.vbmp"), error));
    error = "";
    // An ordinary BMP is not read in pages. That counts as not wanted rather than as an error, so
    // there is no text.
    EXPECT_FALSE(dib.Lee(Fixture("rgb.bmp"), error, nullptr, "/onlyPaged"));
    EXPECT_EQ(error.strlen(), 0);
    EXPECT_FALSE(dib.Lee(At("none.png"), error));
    EXPECT_GE(error.strstr("none.png"), 0);
    EXPECT_FALSE(dib.Lee("rmap:4096,4096.png", error));  // memory that nobody offers
}

TEST_F(ImageFiles, ChosenByOptionFromArchivesAndMemory) {
    TDibIGformat dib;
    std::filesystem::copy_file(Fixture("plain.jpg").c_str(), folder + "/photo.dat");
    // The extension decides on the format, and .dat says nothing; with /ftype the same file can be
    // read.
    EXPECT_FALSE(dib.Lee(At("photo.dat"), error));
    EXPECT_TRUE(dib.Lee(At("photo.dat"), error, nullptr, "/ftype=jpg;other")) << error.c_str();
    EXPECT_TRUE(dib.nom_fitx == At("photo.dat"));

    ASSERT_TRUE(Enzipa(At("a.zip"), Fixture("rgb.png"), "in/rgb.png"));
    // The way into an archive may be written with ! or like a folder.
    for (const char* name : {"a.zip!in/rgb.png", "a.zip/in/rgb.png"}) {
        EXPECT_TRUE(dib.Lee(At(name), error)) << name << error.c_str();
        EXPECT_EQ(dib.GetPixel(0, 0), kRed);
    }
    // A folder that was packed as a whole is unpacked where the settings say.
    DrawingHooks.TemporaryFolder = [&] { return At("unpacked"); };
    // There is no folder icons, only icons.zip beside it, and the name below leads into that.
    ASSERT_TRUE(Enzipa(At("icons.zip"), Fixture("rgb.png"), "rgb.png"));
    EXPECT_TRUE(dib.Lee(At("icons/rgb.png"), error)) << error.c_str();
    // The unpacked file must be gone again after reading.
    EXPECT_TRUE(std::filesystem::is_empty(folder + "/unpacked"));
    std::vector<uint8_t> bytes;
    {
        std::ifstream file(Fixture("rgb.png").c_str(), std::ios::binary);
        bytes.assign(std::istreambuf_iterator<char>(file), {});
    }
    TStringNomFitx name;
    {
        // The name is valid only as long as this object lives, and bytes must live as long, too.
        // After the block the same name can't be read.
        OfferedMemory memory(bytes.data(), bytes.size(), "png");
        name = memory.Nombre();
        EXPECT_TRUE(dib.Lee(name, error)) << error.c_str();
    }
    EXPECT_FALSE(dib.Lee(name, error));
}

TEST_F(ImageFiles, DownloadsOnce) {
    int downloads = 0;
    DrawingHooks.DownloadsFolder = [&] { return TStringNomFitx(folder.c_str()); };
    // Takes the place of the network and counts. copy_file throws if the target exists, so
    // fetching the same picture twice would show here as well.
    DrawingHooks.HttpDownload = [&](const char*, const TStringNomFitx& file, DString&, TMonitorProc*) {
        downloads++;
        return std::filesystem::copy_file(Fixture("rgb.png").c_str(), file.c_str());
    };
    for (int i = 0; i < 2; i++) {
        TDibIGformat dib;
        ASSERT_TRUE(dib.Lee("http://example.com/maps/a.png?size=3", error)) << error.c_str();
        EXPECT_EQ(dib.GetPixel(0, 0), kRed);
    }
    EXPECT_EQ(downloads, 1);
    EXPECT_FALSE(
        TDibIGyMask().Lee("http://example.com/maps/a.png?size=3", error));  // no symbol comes from there
    TDibIGformat dib;
    // The same file name from another folder of the server is another picture and must not be
    // taken from the first download.
    ASSERT_TRUE(dib.Lee("http://example.com/others/a.png", error));
    EXPECT_EQ(downloads, 2);
    // The address has no extension; the type has to come from the format in the query.
    ASSERT_TRUE(dib.Lee("http://example.com/wms?layers=a&format=image/png", error)) << error.c_str();
    DrawingHooks.HttpDownload = [](const char*, const TStringNomFitx&, DString& e, TMonitorProc*) {
        return e = "no way", false;
    };
    // The text of the failed download is passed on unchanged.
    EXPECT_FALSE(dib.Lee("http://example.com/b.png", error));
    EXPECT_TRUE(error == "no way");
}

TEST_F(ImageFiles, Symbols) {
    std::filesystem::copy_file(Fixture("rgb.bmp").c_str(), folder + "/arrow.bmp");
    TDibIGyMask symbol;
    ASSERT_TRUE(symbol.Lee(At("arrow.bmp"), error));
    EXPECT_TRUE(symbol.turnable);
    EXPECT_EQ(symbol.Bits_Per_Pixel(), 32);
    int min, max;
    ASSERT_TRUE(symbol.GetIntervalAlphas(min, max));
    EXPECT_EQ(max, 0);  // the colour of the last pixel
    // A file named like the picture with .ini behind it overrides the default and is looked up at
    // the next Lee.
    std::ofstream(folder + "/arrow.bmp.ini") << "turnable=0\n";
    ASSERT_TRUE(symbol.Lee(At("arrow.bmp"), error));
    EXPECT_FALSE(symbol.turnable);
    ASSERT_TRUE(symbol.Save_BMP(At("b.bmp"), kRed, error)) << error.c_str();
    EXPECT_FALSE(symbol.Lee(At("none.bmp"), error));
}

// ---- In pieces

TEST_F(ImageFiles, PartsOfPictures) {
    TPainted dib(24);
    TColorIG colour = dib.GetPixel(20, 10);
    TParamsSubTDib params;
    TDibIG part;
    params.dib = &part;
    TRectIG target(0, 0, 99, 99), source(20, 10, 30, 15);
    // A picture held whole has no reader for parts yet; FragmentaEnCeldas provides one and fails
    // if called a second time.
    EXPECT_FALSE(dib.Genera_SubTdib2(target, source, params));
    EXPECT_TRUE(params.texto_error == "Genera_SubTdib2-err1");
    ASSERT_TRUE(dib.FragmentaEnCeldas());
    EXPECT_FALSE(dib.FragmentaEnCeldas());
    EXPECT_TRUE(dib.EsDinamico());
    EXPECT_EQ(dib.Width(), 40);
    EXPECT_EQ(dib.GetPixel(20, 10), colour);
    ASSERT_TRUE(dib.Genera_SubTdib2(target, source, params));
    // source is changed by the call and then tells where the wanted piece lies within part, so it
    // must be set again before the next call. The part stays at 10 x 5 and is not enlarged to the
    // target.
    EXPECT_EQ(source, TRectIG(0, 0, 10, 5));
    EXPECT_EQ(part.Width(), 10);
    EXPECT_EQ(part.GetPixel(0, 0), colour);
    // Left and right are equal, so nothing is asked for.
    source = {5, 5, 5, 9};
    EXPECT_FALSE(dib.Genera_SubTdib2(target, source, params));
    EXPECT_TRUE(params.texto_error == "Genera_SubTdib2-err2");

    // Shown small, a thin line on a sheet of two colours fades, unless only those colours are wanted.
    constexpr uint32_t kBlackAndWhite[] = {0, 0xFFFFFF};
    for (const bool mixed : {true, false}) {
        TDibIGformat sheet;
        sheet.Crea(64, -64, 1, 2, kBlackAndWhite);
        sheet.SetAllBytes8(0xFF);
        for (int y = 0; y < 64; y++) sheet.SetPixel(13, y, 0);
        ASSERT_TRUE(sheet.FragmentaEnCeldas());
        params.zone_flag = !mixed;
        source = {0, 0, 64, 64}, target = {0, 0, 16, 16};
        ASSERT_TRUE(sheet.Genera_SubTdib2(target, source, params));
        // From 64 to 16, target pixel 3 covers the columns 12 to 15. One of the four is black, so
        // mixing gives 255 * 3 / 4 = 191; with zone_flag the pixel stays white.
        const int light = mixed ? 191 : 255;
        EXPECT_EQ(part.GetPixel(3, 5), TColorIG(light, light, light));
    }

    // A file kept in pieces, whole and reduced.
    for (const char* name : {"a.png", "a.jpg"}) {
        TDibIGformat large;
        large.Crea(800, -600, 24, 321);
        large.SetAllPixels(kRed);
        ASSERT_TRUE(large.Guarda(At(name), error));
        ASSERT_TRUE(large.Lee(At(name), error, nullptr, "/forcetiles")) << error.c_str();
        ASSERT_TRUE(large.EsDinamico());
        // Once reduced from the whole, once from a corner of 100 x 100 that is nearly as large as
        // the target.
        for (auto [from, width] :
             {std::pair(TRectIG(0, 0, 800, 600), 90), {TRectIG(700, 500, 800, 600), 90}}) {
            source = from, target = {0, 0, 90, 70};
            ASSERT_TRUE(large.Genera_SubTdib2(target, source, params)) << params.texto_error.c_str();
            EXPECT_EQ(part.Width(), width);
            EXPECT_EQ(part.Height(), -70);
            EXPECT_TRUE(Compara_Colores(part.GetPixel(50, 50), kRed, 2));
        }
        EXPECT_TRUE(Compara_Colores(large.GetPixel(799, 599), kRed, 2));
        ASSERT_TRUE(large.Lee(At(name), error, nullptr, "/x=190 /y=140"));
        // A JPEG can be read reduced: a quarter, 200 x 150, still covers the wanted 190 x 140, an
        // eighth would not. The PNG comes in full size.
        EXPECT_EQ(large.Width(), name[2] == 'j' ? 200 : 800);
    }
}

TEST_F(ImageFiles, WrittenInStripes) {
    for (bool cancel : {false, true}) {
        TDibIGformat big;
        // The stripe has 32 bits and the file 24, so SaveNextLines has to convert.
        TPainted stripe(32);
        int bits = 24, a = 5, b = 5, c = 5;
        bool flag = true;
        ASSERT_TRUE(big.CreateBig(At("x.bmp"), 40, -30, bits, 0, nullptr, 1, "", flag, a, b, c, error,
                                  nullptr, nullptr, 0));
        // CreateBig changes some of its arguments: the flag, b and c are reset, a stays.
        EXPECT_EQ(std::tuple(flag, a, b, c), std::tuple(false, 5, -1, -1));
        TDibIG wrong;
        wrong.Crea(40, -29, 24);
        // One row is missing. The refusal must leave the file open for the right stripe that
        // follows.
        EXPECT_FALSE(big.SaveNextLines(wrong, error, nullptr));
        EXPECT_TRUE(error == "Error in stripe size");
        ASSERT_TRUE(big.SaveNextLines(stripe, error, nullptr));
        // Cancelling returns false with the text STOP and takes the unfinished file away.
        EXPECT_EQ(big.CloseSaving(cancel, error, nullptr), !cancel);
        EXPECT_EQ(std::filesystem::exists(folder + "/x.bmp"), !cancel);
        EXPECT_EQ(error == "STOP", cancel);
        std::filesystem::remove(folder + "/x.bmp");
    }
}

TEST_F(ImageFiles, SinglePixelsComeFromBands) {
    // Counts how often pixels are fetched from the source, and copies them straight from dib.
    struct TReader : TVisorTrozosTDibIG {
        using TVisorTrozosTDibIG::TVisorTrozosTDibIG;
        int reads = 0;
        const TDibIG* dib = nullptr;
        bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& target, TParamsSubTDib& params) override {
            reads++;
            return dib->Genera_SubTdib_dir(target, source, *params.dib);
        }
    };
    TDibIG dib;
    dib.Crea(1000, -300, 8);
    // An index has 8 bits, so rows from 256 on start again: 299 becomes 43. The colour expected
    // below is the grey of that index.
    for (int y = 0; y < 300; y++) dib.SetPixel(7, y, y);
    TReader reader(dib);
    reader.dib = &dib;
    TParamsSubTDib params;
    for (int y : {0, 1, 127, 128, 299, 298}) {
        EXPECT_EQ(reader.GetPixelIndex(7, y, 0, nullptr, nullptr, nullptr), y & 255) << y;
        EXPECT_EQ(reader.GetPixel_Ex(7, y, params), TColorIG(y & 255, y & 255, y & 255)) << y;
    }
    // Twelve questions, two for each row, take four reads, because neighbouring rows come from a
    // band already fetched.
    EXPECT_EQ(reader.reads, 4);
    // Row 300 is just outside and gives 0.
    EXPECT_EQ(reader.GetPixel_Ex(7, 300, params), TColorIG(0));
    // Level 3 reduces to an eighth, 1024 / 8 = 128, which still covers 100; level 4 would give 64.
    EXPECT_EQ(TVisorGrandesBitmaps::CalculaLevelView({0, 0, 1024, 1}, {0, 0, 100, 1}), 3);
}

TEST_F(ImageFiles, WhatIsNotAskedForIsNoError) {
    // Fails without giving a reason, so a text in params can only come from the caller.
    struct TSilent : TDibIGFragmenterGrandesBitmaps {
        using TDibIGFragmenterGrandesBitmaps::TDibIGFragmenterGrandesBitmaps;
        bool Lee_Zona_Ex(const TRectIG&, const TRectIG&, TParamsSubTDib&) override { return false; }
    };
    DrawingHooks.NewRmapReader = [] {
        // Gives the reader its size and ends with the lambda, so the reader can't go on using it.
        TPainted dib(24);
        return std::make_unique<TSilent>(dib);
    };
    // Hands the reader back as it is, so there is no cache in between.
    DrawingHooks.NewCellCache = [](TDrawingHooks::ReaderPtr source, const CellCacheParams&) {
        return source;
    };
    TDibIGformat picture;
    ASSERT_TRUE(picture.Lee(At("a.rmap"), error, nullptr, "/forcetiles")) << error.c_str();
    for (const bool asked : {true, false}) {
        TParamsSubTDib params;
        // With solo_buscar a missing part is an expected answer and leaves no text.
        params.solo_buscar = !asked;
        TRectIG target(0, 0, 9, 9), source = target;
        EXPECT_FALSE(picture.Genera_SubTdib2(target, source, params));
        EXPECT_EQ(params.texto_error.strlen() > 0, asked);
    }
}

TEST_F(ImageFiles, BigImagesOfOtherRooms) {
    // small stands for a picture that is better read whole; the tile width of 64 is what the cells
    // should take over.
    struct TReader : TDibIGFragmenterGrandesBitmaps {
        using TDibIGFragmenterGrandesBitmaps::TDibIGFragmenterGrandesBitmaps;
        bool small = false;
        bool RecomendableLeerloTodo() const override { return small; }
        TSizeIG GetTileSize(bool) const override { return {64, 32}; }
    };
    bool small = false, wants_cache = false;
    CellCacheParams cache;
    // Reads small at the time of the call, so a case sets it before Lee and the hooks need not be
    // replaced.
    auto make = [&]() -> TDrawingHooks::ReaderPtr {
        TPainted dib(24);
        auto reader = std::make_unique<TReader>(dib);
        reader->small = small;
        return reader;
    };
    DrawingHooks.NewRmapReader = DrawingHooks.NewPlugInReader = make;
    DrawingHooks.OpenTiles = [&](const TStringNomFitx&, TItemXML*, DString&) { return make(); };
    DrawingHooks.EsFicheroRaster = [](const TStringNomFitx& name, bool write) {
        return !write && name.es_extension("tif");
    };
    DrawingHooks.Usar_Cache_Params = [&](TVisorGrandesBitmaps&, CellCacheParams&) { return wants_cache; };
    DrawingHooks.NewCellCache = [&](TDrawingHooks::ReaderPtr source, const CellCacheParams& params) {
        cache = params;
        return source;
    };
    // A real file, in contrast to the .rmap and .rtile names, for which nothing is on the disk.
    std::ofstream(folder + "/a.tif") << "any";

    // Cells take the tile width of 64 for .rmap and .rtile, and 256 for .tif. A cache doesn't mean
    // pieces: with /nocache the cell is still 64, but the picture is read whole. /forcetiles
    // prevails over small and /nocache. With /onlyPaged a .tif that wants no cache is refused.
    struct {
        const char *name, *options;
        bool small, wants_cache;
        bool read, in_pieces;
        int cell;  // 0: without a cache
    } const cases[] = {
        {"a.rmap", "", false, false, true, true, 64},
        {"a.rmap", "", true, false, true, false, 64},
        {"a.rmap", "/nocache", false, false, true, false, 64},
        {"a.rmap", "/nocache /forcetiles", true, false, true, true, 64},
        {"a.rtile", "", false, false, true, true, 64},
        {"a.rtile", "/OnlyHeader", false, false, true, true, 0},
        {"a.tif", "", false, true, true, true, 256},
        {"a.tif", "", true, false, true, false, 0},
        {"a.tif", "/forcetiles", true, false, true, true, 256},
        {"a.tif", "/notiles", false, true, true, false, 0},
        {"a.tif", "/onlyPaged", false, false, false, false, 0},
        {"a.tif", "/onlyPaged", false, true, true, true, 256},
        {"a.tif", "/nobits", false, false, true, false, 0},
    };
    for (auto& c : cases) {
        small = c.small, wants_cache = c.wants_cache;
        // Emptied for each case, so that a width of 0 afterwards tells that no cache was asked
        // for.
        cache = {};
        TDibIGformat dib;
        EXPECT_EQ(dib.Lee(At(c.name), error, nullptr, c.options), c.read) << c.name << c.options;
        EXPECT_EQ(dib.EsDinamico(), c.in_pieces) << c.name << c.options;
        EXPECT_EQ(cache.celda_ancho, c.cell) << c.name << c.options;
        // /nobits succeeds but leaves the picture without a size, just as a refusal does.
        bool empty = !c.read || !strcmp(c.options, "/nobits");
        EXPECT_EQ(dib.Width(), empty ? 0 : 40) << c.name << c.options;
    }
}
