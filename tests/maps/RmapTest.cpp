/*
 * Checks how rmap files are read and written: from bytes laid out by hand, from pictures written
 * with four kinds of cell, and from maps saved through TMapa. The fixture's Write and Read share
 * one path, file; Read leaves its result in pixels and its reason in error, where the tests look
 * afterwards. Some tests break a write halfway, by a cancel, a full disk or a killed writer, and
 * expect to find a whole older or newer content.
 */
#include <zlib.h>

#include "WithMaps.h"
#include "maps/rmap/TVisorVarnoGPSFormat.h"
#include "support/KillWriter.h"
#include "support/Mutations.h"

namespace {

// The type of the numbers sets the width of each field: plain literals give 4 bytes and an int64_t
// gives 8. A literal put where a 64-bit offset belongs would shift what follows it.
template <class T>
std::string Bytes(std::initializer_list<T> numbers) {
    return {reinterpret_cast<const char*>(numbers.begin()), numbers.size() * sizeof(T)};
}

std::string ZlibCell(int width, int height, const std::string& rows) {
    // 100 bytes are ample for the 8 bytes of pixels that the callers pass. compress takes the room
    // available in size and puts the packed length there, which goes into the cell's header and
    // cuts off the unused rest.
    std::string packed(100, '\0');
    uLongf size = packed.size();
    compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(rows.data()),
             rows.size());
    return Bytes({2, width, height, int(size)}) + packed.substr(0, size);
}

// 6 x 2 pixels with a palette of red and blue, in tiles of 4 x 2.
std::string HandMadeFile(int tileWidth = 4, int coding = 0, int version = 10, int cellHeight = -2) {
    // Each byte is an index into the palette, and the explicit length of 8 keeps the zeros that
    // would otherwise end the string. The right cell is 2 pixels wide, but its rows are filled up
    // to 4 bytes.
    const std::string left = ZlibCell(4, cellHeight, std::string("\0\1\0\0\0\0\0\1", 8));
    const std::string right = ZlibCell(2, -2, std::string("\1\0\0\0\0\1\0\0", 8));
    // Offsets from the start of the file. The name takes 19 bytes, nine ints 36, the text's offset
    // 8, four ints 16 and the level's offset 8, which makes 87. The level's own header is four
    // ints and two offsets, 32 bytes, so the first cell starts at 119. A field added before them
    // has to be counted here too.
    const int64_t level = 87, first = level + 32, second = first + std::ssize(left),
                  text = second + std::ssize(right);
    return "VarnoGPSRasterImage" + Bytes({version, 2, coding, 6, -2, 8, 1, tileWidth, 2}) + Bytes({text}) +
           Bytes({2, 0xFF0000, 0x0000FF, 1}) + Bytes({level}) + Bytes({6, -2, 2, 1}) +
           Bytes({first, second}) + left + right + Bytes({1, 6}) + std::string("Hello\0", 6);
}

class Rmap : public WithMaps {
protected:
    // A failed assertion here returns from Write alone, so the test goes on with whatever the file
    // holds.
    void Write(const Sheet& sheet, int kind, const char* options = nullptr) {
        TDibIG dib;
        sheet.Fill(dib);
        ASSERT_WORKS(TVisorVarnoGPSFormat().Crea(dib, file, error, &monitor, options, kind));
    }
    // The whole image, so many times smaller.
    bool Read(const TStringNomFitx& name, int reduction = 1) {
        TDibIGformat image;
        if (!image.Lee(name, error)) return false;
        // At most 2000 pixels a side are asked for, so a damaged header that claims a huge image
        // doesn't lead to a huge target. The height may be negative, hence the abs. The divisions
        // round down: 513 pixels at a reduction of 2 give a target of 256.
        TRectIG source(0, 0, std::min(image.Width(), 2000), std::min(std::abs(image.Height()), 2000));
        TRectIG target(0, 0, source.right / reduction, source.bottom / reduction);
        TParamsSubTDib params;
        params.dib = &pixels;
        params.multithread = params.usar_madre = false;
        const bool read = image.Genera_SubTdib2(target, source, params);
        error = params.texto_error;
        return read;
    }

    const TStringNomFitx file = files / "sheet.rmap";
    TDibIGformat pixels;
};

TEST_F(Rmap, AFileMadeByHandIsRead) {
    ASSERT_WORKS(Read(files.Set("sheet.rmap", HandMadeFile())));
    std::string seen;
    for (int i = 0; i < 12; i++) seen += ColourAt(pixels, i % 6, i / 6).Red() ? 'r' : 'b';
    // The top row joins 0 1 0 0 of the left cell to 1 0 of the right one, which is rbrrbr; the
    // second joins 0 0 0 1 to 0 1.
    EXPECT_EQ(seen, "rbrrbrrrrbrb");

    TVisorVarnoGPSFormat rmap;
    DString text;
    ASSERT_WORKS(rmap.Abre(file, error) && rmap.Lee_Extra_Texto(text, error));
    EXPECT_STREQ(text.c_str(), "Hello");
}

TEST_F(Rmap, BadFilesAreRefusedWithAReason) {
    // The first five depart from the good file in one value: no tile width, a coding of 1, a
    // version above or below, a cell 3 rows high where the tile has 2. The last isn't this format
    // at all.
    const std::pair<std::string, const char*> cases[] = {
        {HandMadeFile(0), "corrupted"},
        {HandMadeFile(4, 1), "Encrypted"},
        {HandMadeFile(4, 0, 11), "newer version"},
        {HandMadeFile(4, 0, 3), "not supported"},
        {HandMadeFile(4, 0, 10, -3), "RMAP"},
        {"GIF89a", "Wrong File Header"},
    };
    for (const auto& [bytes, reason] : cases) {
        EXPECT_FALSE(Read(files.Set("sheet.rmap", bytes)));
        EXPECT_THAT(error.c_str(), HasSubstr(reason));
    }
    // The result of Read is ignored, because a mutated file may still be a valid one; what counts
    // is that reading it comes to an end.
    ForEachMutatedFile("sheet.rmap", HandMadeFile(), 300, [&](const TStringNomFitx& name) { Read(name); });
}

TEST_F(Rmap, EveryKindOfCellComesBackAtEveryLevel) {
    const Sheet sheet{513, 301};
    for (const int kind : {CELL_Bmp, CELL_Zlib, CELL_ZlibShuffled, CELL_Jpeg}) {
        Write(sheet, kind);
        for (const int reduction : {1, 2, 4}) {
            ASSERT_WORKS(Read(file, reduction));
            // Jpeg loses colour, so 5 is granted to it. A reduced pixel stands for several of the
            // gradient, which adds 2 at half size and 6 at a quarter. The other kinds must be
            // exact at full size.
            const int tolerance = (kind == CELL_Jpeg ? 5 : 0) + 2 * (reduction - 1);
            // The last spot is in the final column of what was read: at a reduction of 4 the 513
            // pixels give 128 columns, so x is 511 and lands in column 127.
            for (const auto& [x, y] : {std::pair{0, 0}, {260, 100}, {pixels.Width() * reduction - 1, 296}})
                EXPECT_TRUE(Shows(ColourAt(pixels, x / reduction, y / reduction), sheet.At(x, y), tolerance))
                    << kind << " " << reduction << " " << x;
        }
    }
}

TEST_F(Rmap, AnOddSideRoundsUp) {
    Write({513, 300}, CELL_Zlib);
    TVisorVarnoGPSFormat rmap;
    TCeldaRaster last;
    // Half of 513 rounded up is 257, one column more than 256, and that column is the cell loaded
    // here. Its colour comes from x = 512, where red is 512 * 255 / 513 = 254.
    ASSERT_WORKS(rmap.Abre(file, error) && rmap.CargaCeldaDirecta(1, 0, 1, false, last, error));
    EXPECT_EQ(last.dib.Width(), 1);
    EXPECT_TRUE(Shows(ColourAt(last.dib, 0, 0), TColorIG(254, 0, 40), 1));
}

TEST_F(Rmap, ACancelLeavesTheOlderFile) {
    files.Set("sheet.rmap", "older");
    // The callback captures nothing, so it reaches the monitor through a static pointer.
    // OnProgress is static too and has to be cleared before the test ends, or later tests could
    // still run it.
    static TMonitorProc* running;
    running = &monitor;
    TMonitorProc::OnProgress = [] { running->Cancelado = true; };
    TDibIG dib;
    Sheet().Fill(dib);
    EXPECT_FALSE(TVisorVarnoGPSFormat().Crea(dib, file, error, &monitor));
    TMonitorProc::OnProgress = nullptr;
    EXPECT_EQ(files.Lee("sheet.rmap"), "older");
    // Nothing half-written may stay beside the older file.
    EXPECT_EQ(files.HowMany(), 1);

    // A regular file stands where this path needs a folder, so nothing can be created there.
    EXPECT_FALSE(TVisorVarnoGPSFormat().Crea(dib, files / "sheet.rmap/below.rmap", error));
    EXPECT_GT(error.strlen(), 0);
}

TEST_F(Rmap, AMapKeepsItsPlaceAsRmapAndAtHalfItsSize) {
    TMapa& map = Open(UsualMap("scan"));
    const vector2D corner = Degrees(map, 600, 400);
    ASSERT_WORKS(map.GravateComo(file, error, &monitor, nullptr));
    // Once the bitmap is gone from the folder, the two saves that follow can't open it again for
    // their pixels.
    std::filesystem::remove((files / "scan.bmp").c_str());
    ASSERT_WORKS(map.GravateComo(files / "copy.rmap", error, &monitor, nullptr));
    ASSERT_WORKS(map.GravateComo(files / "half.rmap", error, &monitor, "/zoom50"));

    for (const auto& [name, width] : {std::pair{"sheet.rmap", 600}, {"copy.rmap", 600}, {"half.rmap", 300}}) {
        maps.Vacia();
        const TMapa& saved = Open(files / name);
        ASSERT_EQ(saved.image->Width(), width);
        // The corner is pixel (600, 400) in the full copies and (300, 200) in the half one, so
        // width * 2 / 3 gives the row in both cases. It must lie at the same degrees.
        EXPECT_TRUE(Near(Degrees(saved, width, width * 2 / 3), corner.x, corner.y, 1e-6));
        EXPECT_TRUE(Shows(saved.GetColor(Ground(4500, 1000), nullptr), Sheet().At(450, 100))) << name;
    }
}

TEST_F(Rmap, AMapWhoseFileWasReplacedIsSavedWithItsOwnPicture) {
    TMapa &first = Open(UsualMap("first", 40)), &second = Open(UsualMap("second", 200));
    ASSERT_WORKS(first.GravateComo(file, error, nullptr, nullptr));
    // Overwrites the file that the first map was just saved to, while that map is still open. Its
    // next save must still give its own blue of 40, not 200.
    ASSERT_WORKS(second.GravateComo(file, error, nullptr, nullptr));
    ASSERT_WORKS(first.GravateComo(files / "own.rmap", error, nullptr, nullptr));
    for (const auto& [name, blue] : {std::pair{"sheet.rmap", 200}, {"own.rmap", 40}}) {
        ASSERT_WORKS(Read(files / name));
        EXPECT_TRUE(Shows(pixels.GetPixel(450, 100), Sheet{.blue = blue}.At(450, 100))) << name;
    }
}

TEST_F(Rmap, ItsTextIsReplacedWholeOrNotAtAll) {
    TDibIG dib;
    Sheet().Fill(dib);
    ASSERT_WORKS(TVisorVarnoGPSFormat().Crea(dib, file, error));
    const std::string texts[] = {std::string(300'000, 'a'), std::string(20, 'b'), std::string(90'000, 'c')};
    // This and stored open the file with a new object at each call, so the text has to come from
    // the disk and not from memory.
    const auto write = [&](const std::string& text) {
        TVisorVarnoGPSFormat map;
        return map.Abre(file, error) && map.Guarda_Extra_Texto(text.c_str(), error);
    };
    const auto stored = [&] {
        DString text;
        TVisorVarnoGPSFormat map;
        EXPECT_TRUE(map.Abre(file, error) && map.Lee_Extra_Texto(text, error)) << error.c_str();
        return std::string(text.c_str());
    };
    ASSERT_WORKS(write(texts[1]));
    const auto size = std::filesystem::file_size(file.c_str());
    {
        // The limit is 100,000 bytes above the present size, less than the text of 300,000 needs.
        // The block ends it before the next writes.
        const FullDisk full(size + 100'000);
        EXPECT_FALSE(write(texts[0]));
    }
    EXPECT_EQ(stored(), texts[1]);
    ASSERT_WORKS(write(texts[2]) && write(texts[1]));
    EXPECT_EQ(std::filesystem::file_size(file.c_str()), size) << "it doesn't grow with each change";

    int turn = 0;
    // Wherever the writer is stopped, the file must hold one of the three texts whole: count gives
    // 0 for a piece or a mixture.
    KillWriterAtRandom(
        30, [&] { write(texts[turn++ % 3]); }, [&] { EXPECT_TRUE(std::ranges::count(texts, stored())); });
}

TEST_F(Rmap, ABadCellLeavesTheRestOfTheMap) {
    ASSERT_WORKS(Open(UsualMap("scan")).GravateComo(file, error, &monitor, nullptr));
    maps.Vacia();
    std::string bytes = files.Lee("sheet.rmap");
    // FF D8 FF starts a JPEG stream, so this spoils the first such cell. If there were none, find
    // would give npos and replace would throw, which fails the test.
    bytes.replace(bytes.find("\xFF\xD8\xFF"), 3, "bad");
    Open(files.Set("sheet.rmap", bytes));
    Look(utm, Ground(3000, 2000), 0.1f);
    Paint();
    EXPECT_TRUE(Shows(Seen(Ground(4500, 1000)), Sheet().At(450, 100)));
}

}  // namespace
