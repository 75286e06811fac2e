/*
 * Checks TDibIG against exact pixel values, from creation and changes of depth to stretching,
 * turning, transparency and mean colours. Fill and Words copy raw pixels into and out of the rows,
 * so their numbers show the layout in memory, while Indexes and GetPixel go through the bitmap's
 * own accessors. A 24 or 32 bit bitmap made with 321 has blue in its first byte, so on a
 * little-endian machine its words read 0xRRGGBB or 0xAARRGGBB. Heights are often negative, and
 * Height() returns them with their sign.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <numbers>

#include "drawing/DrawingHooks.h"
#include "drawing/FakeExif.h"
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/opengl/TTexturasCondenadas.h"
#include "geo/math/Matrices.h"

namespace {
// Rows of hexadecimal pixels, as they stand in memory.
void Fill(TDibIG& dib, std::initializer_list<uint32_t> words) {
    int i = 0, width = dib.Width();
    for (uint32_t w : words) {
        // Works for depths of whole bytes. At 24 bits and width 3, word 5 goes to row 1 at byte 2
        // * 24 / 8 = 6, and only its three low bytes are copied.
        std::memcpy(dib.mem->Row(i / width) + i % width * dib.mem->bits / 8, &w, size_t(dib.mem->bits / 8));
        i++;
    }
}

std::vector<uint32_t> Words(const TDibIG& dib) {
    std::vector<uint32_t> words;
    for (int i = 0; i < dib.Width() * std::abs(dib.Height()); i++) {
        // Starts at zero because memcpy fills only the pixel's own bytes: at 16 bits the upper
        // half of the word stays 0.
        words.push_back(0);
        std::memcpy(&words.back(), dib.mem->Row(i / dib.Width()) + i % dib.Width() * dib.mem->bits / 8,
                    size_t(dib.mem->bits / 8));
    }
    return words;
}

std::vector<int> Indexes(const TDibIG& dib) {
    std::vector<int> out;
    for (int y = 0; y < std::abs(dib.Height()); y++)
        for (int x = 0; x < dib.Width(); x++) out.push_back(dib.GetPixelIndex(x, y));
    return out;
}

using W = std::vector<uint32_t>;
using I = std::vector<int>;
}  // namespace

TEST(Bitmap, CreateLaysOutRowsAndPalette) {
    TDibIG dib;
    ASSERT_TRUE(dib.Crea(10, -5, 24));
    // Ten pixels of 3 bytes are 30, padded to 32; five such rows make 160, the sign of the height
    // left aside.
    EXPECT_EQ(dib.LineSizeBytes(), 32);
    EXPECT_EQ(dib.BitsSize(), 160);
    EXPECT_FALSE(dib.blue_first);
    EXPECT_EQ(dib.Height(), -5);
    ASSERT_TRUE(dib.Crea(10, 5, 24, 321));
    EXPECT_TRUE(dib.blue_first);
    ASSERT_TRUE(dib.Crea(16, 16, 8));
    EXPECT_EQ(dib.GetNumColorsPallete(), 256);
    // Without colours of its own, an 8 bit bitmap gets a ramp of greys: entry 200 is 0xC8 three
    // times.
    EXPECT_EQ(dib.GetPallete()[200], 0xC8C8C8u);
    dib.SetPixel(3, 4, 77);
    ASSERT_TRUE(dib.Crea(16, 16, 8));  // again: nothing changes
    EXPECT_EQ(dib.GetPixelIndex(3, 4), 77);
    ASSERT_TRUE(dib.Crea(2, 2, 1));
    EXPECT_EQ(dib.GetPallete()[1], 0xFFFFFFu);
}

TEST(Bitmap, CreateRefusesWhatFilesMayClaim) {
    // Sizes that are negative or overflow 32 bits: 65536 x 65536 x 4 bytes is 2^34 and 2^30 x 4 is
    // 2^32, both 0 when cut to 32 bits, and INT32_MIN has no positive counterpart. The last two
    // have depths that don't exist.
    struct {
        int width, height, bits;
    } const cases[] = {{-1, 10, 24},      {70000, 70000, 8}, {65536, 65536, 32}, {1 << 30, 1, 32},
                       {1, INT32_MIN, 8}, {10, 10, 0},       {10, 10, 1000}};
    for (auto& c : cases) {
        TDibIG dib;
        EXPECT_FALSE(dib.Crea(c.width, c.height, c.bits)) << c.width << " x " << c.height << " x " << c.bits;
        EXPECT_FALSE(dib.Es_Ok());
    }
    // Fewer and more colours than pixels can name: none is read past the palette.
    uint32_t two[2] = {1, 2};
    TDibIG dib;
    ASSERT_TRUE(dib.Crea(2, 2, 8, 2, two));
    // Index 255 has no entry in a palette of two and reads as black.
    dib.SetPixel(0, 0, 255);
    EXPECT_EQ(dib.GetPixel(0, 0), TColorIG(0));
    // At 8 bits the fourth argument counts colours, so 565 is cut down to the 256 that a byte can
    // name.
    ASSERT_TRUE(dib.Crea(2, 3, 8, 565));
    EXPECT_EQ(dib.GetNumColorsPallete(), 256);
}

TEST(Bitmap, PixelsOfEveryDepth) {
    TDibIG dib;
    for (int bits : {1, 4, 8, 16}) {
        ASSERT_TRUE(dib.Crea(9, -3, bits));
        // At 1 bit a pixel, column 8 is the first of the second byte. The two writes after it lie
        // outside the picture and must leave its pixels alone.
        dib.SetPixel(8, 2, 1);
        dib.SetPixel(9, 2, 1);
        dib.SetPixel(8, -1, 1);
        EXPECT_EQ(dib.GetPixelIndex(8, 2), 1) << bits;
        EXPECT_EQ(dib.GetPixelIndex(7, 2), 0) << bits;
    }
    dib.SetPixel(0, 0, 0xFFFF);
    // The low bits are filled with zeros: 31 * 8 = 248 for red and blue, 63 * 4 = 252 for green.
    EXPECT_EQ(dib.GetPixel(0, 0), TColorIG(248, 252, 248));
    for (auto [x, y] : {std::pair(-1, 0), {9, 0}, {0, 3}}) EXPECT_EQ(dib.GetPixel(x, y), TColorIG(0));

    TColorIG color(1, 2, 3);
    ASSERT_TRUE(dib.Crea(3, 1, 24, 321));
    dib.SetPixel(1, 0, color, -1);
    EXPECT_EQ(Words(dib), (W{0, 0x010203, 0}));
    EXPECT_EQ(dib.GetPixel(1, 0), color);
    // Only the flag changes, not the bytes, so the same pixel now reads with red and blue swapped.
    dib.blue_first = false;
    EXPECT_EQ(dib.GetPixel(1, 0), TColorIG(3, 2, 1));
}

TEST(Bitmap, StripsFormOnePicture) {
    TDibIG dib;
    // Two strips of two rows each: rows 0 and 1 come from the first, 2 and 3 from the second, and
    // row 4 is outside. dib itself never gets pixels by Crea.
    for (int level : {5, 9}) {
        auto* strip = new TDibIG;
        strip->Crea(2, -2, 8);
        strip->SetAllBytes8(level);
        dib.strips.Anyade(strip);
    }
    EXPECT_EQ(dib.GetPixelIndex(1, 1), 5);
    EXPECT_EQ(dib.GetPixelIndex(1, 2), 9);
    EXPECT_EQ(dib.GetPixel(1, 3), TColorIG(9, 9, 9));
    EXPECT_EQ(dib.GetPixel(1, 4), TColorIG(0));
    TDibIG cut;
    // Column 1 of rows 1 and 2, so the cut runs across the seam between the strips.
    ASSERT_TRUE(dib.Genera_SubTdib_dir({0, 0, 1, 2}, {1, 1, 2, 3}, cut));
    EXPECT_EQ(Indexes(cut), (I{5, 9}));
}

TEST(Bitmap, CopiesTakePaletteAndTransparency) {
    TDibIG a, b;
    uint32_t palette[2] = {0x112233, 0x445566};
    a.Crea(3, 3, 8, 2, palette);
    b.Crea(3, 3, 8);
    a.nom_fitx = "a.bmp";
    ASSERT_TRUE(b.Asigna(a));
    EXPECT_EQ(b.GetPallete()[1], 0x445566u);
    EXPECT_EQ(b.GetNumColorsPallete(), 2);
    EXPECT_TRUE(b.nom_fitx == "a.bmp");

    for (int bits : {16, 24, 32}) {  // the plane has a byte a pixel at any depth
        a.Crea(5, -3, bits);
        a.CreaAlphaBuffer();
        std::memset(a.transparency.get(), 7, 18);
        ASSERT_TRUE(b.Asigna(a));
        // Index 17 lies past the 5 x 3 = 15 pixels, so the copy must take in the bytes beyond them
        // too.
        EXPECT_EQ(b.transparency[17], 7) << bits;
    }
    // Copying an empty bitmap fails and also empties the target, which held a picture until here.
    EXPECT_FALSE(b.Asigna(TDibIG()));
    EXPECT_FALSE(b.Es_Ok());
}

TEST(Bitmap, RowsInTheWantedOrder) {
    TDibIG dib;
    dib.Crea(1, 3, 8);
    Fill(dib, {1, 2, 3});
    dib.nom_fitx = "name";
    // Turns the sign of the height and swaps the rows in memory. The second call finds the wanted
    // order and changes nothing.
    dib.SetYDirection(false);
    EXPECT_EQ(dib.Height(), -3);
    EXPECT_EQ(Indexes(dib), (I{3, 2, 1}));
    dib.SetYDirection(false);
    EXPECT_EQ(Indexes(dib), (I{3, 2, 1}));
    EXPECT_EQ(dib.GetNumColorsPallete(), 256);
    EXPECT_TRUE(dib.nom_fitx == "name");
    // Drops the padding: three rows of one byte each, with the pixels as before.
    dib.SetLineSizeBytes(1);
    EXPECT_EQ(dib.BitsSize(), 3);
    EXPECT_EQ(Indexes(dib), (I{3, 2, 1}));
}

TEST(Bitmap, TexturesOutliveTheirPixels) {
    int before = TexturasCondenadas().Numero();
    {
        TDibIG dib;
        // There are no pixels here, so Width and Height answer with the texture's 64 and -32.
        dib.texture = {5, auto_idgl, 100, 64, -32, false};
        EXPECT_TRUE(dib.Es_Ok(15));
        EXPECT_FALSE(dib.Es_Ok(1));
        EXPECT_EQ(dib.Width(), 64);
        EXPECT_EQ(dib.Height(), -32);
    }
    // The destructor of dib put its texture on this list, which is why the count is taken before
    // the block.
    EXPECT_EQ(TexturasCondenadas().Numero(), before + 1);
}

// ---- Depths

TEST(BitmapDepths, PixelByPixel) {
    // A code of -1 asks for the default layout. To 16 bits the low bits fall away: 0xFF8008
    // becomes 31, 32 and 1, which is 0xFC01 as 5, 6 and 5 bits, or 31, 16 and 1, which is 0x7E01
    // as 5, 5 and 5.
    struct {
        int from, code_made, to, code;
        uint32_t pixel, expected;
    } const cases[] = {
        {16, 565, 24, -1, 0xF800, 0xF80000},  // the third byte is red
        {16, 565, 24, -1, 0x07FF, 0x00FCF8},
        {16, 565, 24, 555, 0x7C00, 0xF80000},
        {16, 565, 32, -1, 0xFFFF, 0xFFF8FCF8},  // opaque
        {16, 565, 16, 555, 0xFFFF, 0x7FFF},
        {24, 321, 16, -1, 0xFF8008, 0xFC01},
        {24, 321, 16, 555, 0xFF8008, 0x7E01},
        {24, 321, 32, -1, 0x123456, 0xFF123456},
        {32, 321, 24, -1, 0x80123456, 0x123456},
        {32, 321, 16, -1, 0x80FF8008, 0xFC01},
        {24, 321, 8, -1, 0x123456, 0x123456},  // no such conversion: unchanged
        {8, 0, 24, -1, 0x20, 0x202020},
        {8, 0, 32, -1, 0x20, 0xFF202020},
        {8, 0, 16, -1, 0xFF, 0xFFFF},
    };
    for (auto& c : cases) {
        TDibIG dib;
        dib.Crea(3, -2, c.from, c.code_made);  // an odd width: rows are padded
        // The pixel under test is the last of the second row, so a wrong step from row to row
        // would miss it.
        Fill(dib, {0, 0, 0, 0, 0, c.pixel});
        dib.ConvertDIB_Bits(c.to, c.code);
        EXPECT_EQ(Words(dib).back(), c.expected) << c.from << " to " << c.to << " " << std::hex << c.pixel;
    }
}

TEST(BitmapDepths, WideRowsEqualSinglePixels) {  // the fast loops against pixels one by one
    for (int bits : {16, 24, 32}) {
        for (int to : {16, 24, 32}) {
            TDibIG wide;
            wide.Crea(101, 3, bits, 321);
            // Spreads varied bytes over the whole buffer, row padding included: 0, 9, 18, 27 and
            // so on.
            for (int i = 0; i < wide.BitsSize(); i++) wide.GetBits()[i] = uint8_t(i * 37 >> 2);
            W before = Words(wide);
            wide.ConvertDIB_Bits(to);
            W after = Words(wide);
            // Steps of 7 share no factor with blocks of 2, 4, 8 or 16 pixels, so the samples fall
            // on each place within such a block.
            for (size_t i = 0; i < before.size(); i += 7) {
                TDibIG one;
                one.Crea(1, 1, bits, 321);
                Fill(one, {before[i]});
                one.ConvertDIB_Bits(to);
                ASSERT_EQ(Words(one)[0], after[i]) << bits << " to " << to << " at " << i;
            }
        }
    }
}

TEST(BitmapDepths, ColouredIconsAlikeAtAllDepths) {
    for (int bits : {1, 4, 8}) {
        uint32_t palette[2] = {0x0000FF, 0xFF0000};  // blue, red
        TDibIG dib;
        dib.Crea(2, 1, bits, 2, palette);
        dib.SetPixel(1, 0, 1);
        dib.ConvertDIB_Bits(32);
        // Palette colours have no alpha of their own and come out opaque, with 0xFF on top.
        EXPECT_EQ(Words(dib), (W{0xFF0000FF, 0xFFFF0000})) << bits;
        EXPECT_EQ(dib.GetPixel(1, 0), TColoresIG::LtRed) << bits;
    }
}

TEST(BitmapDepths, AlphaOverABackground) {
    TDibIG dib;
    dib.Crea(2, 1, 32, 321);
    Fill(dib, {0x00000000, 0xFF204060});
    // The pixel with alpha 0 takes the background's white, the one with alpha 0xFF keeps its
    // colour.
    dib.ConvertDIB_32_24(&TColoresIG::White);
    EXPECT_EQ(Words(dib), (W{0xFFFFFF, 0x204060}));
}

TEST(BitmapDepths, SixteenBitsKeepTheAlphaInAPlane) {
    TDibIG dib;
    dib.Crea(3, 1, 32, 321);
    Fill(dib, {0x80F8FCF8, 0x00F8FCF8, 0xFFF8FCF8});
    dib.ConvertDIB_16xAlpha(true);
    ASSERT_EQ(dib.Bits_Per_Pixel(), 16);
    // The plane holds transparency, the opposite of alpha: 255 - 0x80 = 127, and alpha 0 gives
    // 255.
    EXPECT_EQ(dib.transparency[0], 127);
    EXPECT_EQ(dib.transparency[1], 255);
    EXPECT_TRUE(dib.premultiplied);
    W half = Words(dib);
    dib.Set_PreMultiplied();
    EXPECT_EQ(Words(dib), half);  // only once
    dib.ConvertDIB_Bits(32);
    EXPECT_FALSE(dib.premultiplied);
    EXPECT_EQ(Words(dib)[0] >> 24, 0x80u);
    // Multiplied by its alpha, 0xF8 becomes about half and is cut to five bits, 15 * 8 = 120.
    // Dividing by the alpha again gives nearly 0xF0, hence the tolerance.
    EXPECT_NEAR(double(Words(dib)[0] & 255), 0xF0, 8);
    EXPECT_EQ(Words(dib)[2], 0xFFF8FCF8);

    // Colours that aren't multiplied by it come back as they are.
    dib.Crea(3, 1, 16);
    dib.CreaAlphaBuffer();
    // The last argument is the transparency, so 127 comes back as alpha 0x80. The colour's parts
    // are multiples of 8 and lose nothing at 16 bits.
    dib.SetPixel(0, 0, TColorIG(160, 80, 40), 127);
    dib.ConvertDIB_16_32();
    EXPECT_EQ(Words(dib)[0], 0x80A05028);
}

TEST(BitmapDepths, Palettes) {
    // 0x18 is 8 away from both 0x10 and 0x20, and the lower index wins. Asked with false, the
    // search finds no such colour and gives 0.
    uint32_t palette[3] = {0x000000, 0x000010, 0x000020};
    TDibIG dib;
    dib.Crea(4, 1, 8, 3, palette);
    EXPECT_EQ(dib.IndexColorPal(0x000018, true), 1);  // as near as the next one
    EXPECT_EQ(dib.IndexColorPal(0x000018, false), 0);
    dib.Crea_Paleta_Grises();
    EXPECT_EQ(dib.GetPallete()[1], 0x10u);  // three colours stay

    // To the same depth, with the colours that were found before.
    TMatrizDibPaleta table;
    // Black was index 0 and is 1 here, while 0x20 goes from 2 to 0; so the indexes 0, 2, 0, 0 must
    // become 1, 0, 1, 1. The second round starts with a table already filled by the first and must
    // give the same.
    uint32_t other[2] = {0x000020, 0x000000};
    for (int i = 0; i < 2; i++) {
        TDibIG again;
        again.Asigna(dib);
        again.SetPixel(1, 0, 2);
        ASSERT_TRUE(again.ConvertDIB_a_Paleta(8, 2, other, &table));
        EXPECT_EQ(again.GetPallete()[0], 0x20u);
        EXPECT_EQ(Indexes(again), (I{1, 0, 1, 1}));
    }
    EXPECT_EQ(table.IndexColorPal(0x000020), 0);
    // The table knows only colours that were looked up before, and answers -1 for others.
    EXPECT_EQ(table.IndexColorPal(0x000021), -1);
}

TEST(BitmapDepths, Halving) {
    for (int bits : {1, 4, 8, 16, 24, 32}) {
        TDibIG dib;
        dib.Crea(5, -3, bits);
        dib.ReduceHalfSize();
        // Odd sizes are rounded down, 5 to 2 and 3 to 1, and the height keeps its sign.
        EXPECT_EQ(dib.Width(), 2) << bits;
        EXPECT_EQ(dib.Height(), -1) << bits;
        EXPECT_EQ(dib.Bits_Per_Pixel(), bits);
    }
    TDibIG dib;
    dib.Crea(2, 2, 32, 321);
    Fill(dib, {0xFF000004, 0xFF000804, 0xFF000003, 0x00FF0000});
    dib.ReduceHalfSize();
    // Each byte is the mean of the four, rounded down: alpha 3 * 255 / 4 = 191 (0xBF), red 255 / 4
    // = 63 (0x3F), green 8 / 4 = 2, blue 11 / 4 = 2.
    EXPECT_EQ(Words(dib), (W{0xBF3F0202}));
}

TEST(BitmapDepths, Greys) {
    TDibIG dib;
    dib.Crea(1, 1, 24, 321);
    Fill(dib, {0x808080});
    // The pixel is grey, but at 24 bits that doesn't count; the answer turns true once the bitmap
    // has 8 bits.
    EXPECT_FALSE(dib.EsSoloGrises());
    dib.ConvertDIB_Grises();
    EXPECT_EQ(dib.Bits_Per_Pixel(), 8);
    EXPECT_EQ(Indexes(dib), (I{128}));
    EXPECT_TRUE(dib.EsSoloGrises());
    dib.Crea(1, 1, 32, 321);
    Fill(dib, {0x400000FF});  // 0.3 of the first byte
    dib.ConvertDIB_Grises();
    // 0.3 * 255 is 76 (0x4C). Unlike 24 bits, 32 bits stay 32, as the alpha has to be kept.
    EXPECT_EQ(Words(dib), (W{0x404C4C4C}));
}

// ---- Geometry

TEST(BitmapGeometry, StretchRepeatsPixels) {
    for (int bits : {4, 8, 16, 24, 32}) {
        TDibIG small, large;
        small.Crea(2, -2, bits, 321);
        large.Crea(4, -4, bits, 321);
        for (int i = 0; i < 4; i++) {
            small.SetPixel(i % 2, i / 2, i + 1);
            // The reds 8, 16, 24 and 32 are multiples of 8, so the four pixels stay distinct at 16
            // bits too.
            small.SetPixel(i % 2, i / 2, TColorIG(i * 8 + 8, 0, 0), -1);
        }
        ASSERT_TRUE(large.StretchDIBits({0, 0, 4, 4}, {0, 0, 2, 2}, small));
        for (int y = 0; y < 4; y++)
            for (int x = 0; x < 4; x++) {
                EXPECT_EQ(large.GetPixel(x, y), small.GetPixel(x / 2, y / 2)) << bits;
                EXPECT_EQ(large.GetPixelIndex(x, y), small.GetPixelIndex(x / 2, y / 2)) << bits;
            }
    }
}

TEST(BitmapGeometry, StretchRefusesWhatSticksOut) {
    TDibIG a, b;
    a.Crea(4, 4, 24);
    b.Crea(4, 4, 24);
    // Nothing is clipped: a rectangle that leaves its bitmap on one side is enough for a refusal,
    // and so is the empty source in the last case.
    struct {
        TRectIG dest, source;
    } const cases[] = {{{1, 0, 5, 4}, {0, 0, 4, 4}},  {{0, -1, 4, 3}, {0, 0, 4, 4}},
                       {{0, 0, 4, 4}, {-1, 0, 3, 4}}, {{0, 0, 4, 4}, {0, -1, 4, 3}},
                       {{0, 0, 4, 4}, {0, 0, 5, 4}},  {{0, 0, 4, 4}, {0, 1, 4, 5}},
                       {{0, 0, 4, 4}, {0, 0, 0, 4}}};
    for (auto& c : cases) EXPECT_FALSE(a.StretchDIBits(c.dest, c.source, b));
    EXPECT_TRUE(a.StretchDIBits({0, 0, 4, 4}, {0, 4, 4, 0}, b));  // corners the other way round
}

TEST(BitmapGeometry, EachPartKeepsItsTransparency) {
    TDibIG part, all;
    all.Crea(4, 2, 16);
    part.Crea(2, 2, 16);
    part.CreaAlphaBuffer();
    for (int x : {0, 2}) {
        std::memset(part.transparency.get(), 100 + x, 4);
        // The first call gives the target its plane; the second must fill only its own half, so
        // index 0 is still 100 afterwards.
        ASSERT_TRUE(all.StretchDIBits({x, 0, x + 2, 2}, {0, 0, 2, 2}, part));
    }
    EXPECT_EQ(all.transparency[0], 100);
    EXPECT_EQ(all.transparency[7], 102);
}

TEST(BitmapGeometry, CutsAndSizes) {
    TDibIG dib, cut;
    dib.Crea(500, -300, 24, 321);
    dib.SetPixel(20, 10, TColoresIG::LtRed, -1);
    // The first rectangle is only an upper limit: a piece of 200 x 100 isn't enlarged to 400 x
    // 400.
    ASSERT_TRUE(dib.Genera_SubTdib_dir({0, 0, 400, 400}, {20, 10, 220, 110}, cut));
    EXPECT_EQ(cut.Width(), 200);
    EXPECT_EQ(cut.Height(), -100);
    EXPECT_EQ(cut.GetPixel(0, 0), TColoresIG::LtRed);
    // Twenty pixels shrink to ten, so pixel 4 comes from column 498 and row 298, still inside, and
    // pixel 5 from 500 and 300, just outside.
    ASSERT_TRUE(dib.Genera_SubTdib_dir({0, 0, 10, 10}, {490, 290, 510, 310}, cut));
    EXPECT_EQ(cut.GetPixel(4, 4), TColoresIG::Black);
    EXPECT_EQ(cut.GetPixel(5, 5), TColoresIG::White);  // beyond the picture
    ASSERT_TRUE(dib.Copia_Trozo(cut, {19, 9, 21, 11}));
    EXPECT_EQ(cut.GetPixel(1, 1), TColoresIG::LtRed);

    // By halves, 500 goes to 250, 125 and 62, and 300 to 150, 75 and 37. Otherwise the longer side
    // becomes exactly 100 and the other follows in proportion.
    for (auto [halves, width, height] : {std::tuple(true, 62, 37), {false, 100, 60}}) {
        cut.Asigna(dib);
        cut.ReduceImageSizeMax(100, halves);
        EXPECT_EQ(cut.Width(), width);
        EXPECT_EQ(cut.Height(), -height);
    }
    // The right edge is cut back to the picture's own: 500 - 20 = 480 columns remain.
    ASSERT_TRUE(dib.CropToRect({20, 10, 9999, 20}));
    EXPECT_EQ(dib.Width(), 480);
    EXPECT_EQ(dib.GetPixel(0, 0), TColoresIG::LtRed);
    DString error;
    // With false the pixels aren't stretched: the picture stays at the corner, and the added
    // column and row are black.
    ASSERT_TRUE(dib.Resize(481, 11, error, false));
    EXPECT_EQ(dib.GetPixel(0, 0), TColoresIG::LtRed);
    EXPECT_EQ(dib.GetPixel(480, 10), TColoresIG::Black);
    EXPECT_FALSE(dib.Resize(-3, 11, error, true));
    EXPECT_TRUE(error == "dib.Crea");
}

TEST(BitmapGeometry, MirrorsRows) {
    for (int bits : {8, 16, 24, 32}) {
        TDibIG dib;
        dib.Crea(3, 1, bits);
        Fill(dib, {1, 2, 3});
        dib.FlipX();
        EXPECT_EQ(Words(dib), (W{3, 2, 1})) << bits;
    }
}

TEST(BitmapGeometry, Turning) {
    TDibIG dib, turned;
    dib.Crea(4, 2, 8);
    Fill(dib, {1, 2, 3, 4, 5, 6, 7, 8});
    ASSERT_TRUE(turned.Copia_Girando(dib, 0, 0, false, 0));
    EXPECT_EQ(Indexes(turned), Indexes(dib));
    ASSERT_TRUE(turned.Copia_Girando(dib, std::numbers::pi / 2, 0, false, 0));
    EXPECT_EQ(turned.Width(), 3);  // rounding leaves one column more
    EXPECT_EQ(turned.Height(), 4);
    // This bitmap, with its positive height, is refused; the one below, with a negative height, is
    // turned.
    EXPECT_FALSE(turned.Copia_Girando_NSEW(dib, 'N', 0, false, 0));

    dib.Crea(2, -2, 8);
    Fill(dib, {1, 2, 3, 4});
    // E is a quarter turn clockwise: the left column 1, 3 becomes the top row, read as 3, 1. W
    // turns the other way and S by half.
    for (auto [direction, expected] :
         {std::pair('N', I{1, 2, 3, 4}), {'E', I{3, 1, 4, 2}}, {'W', I{2, 4, 1, 3}}, {'S', I{4, 3, 2, 1}}}) {
        ASSERT_TRUE(turned.Copia_Girando_NSEW(dib, direction, 0, false, 0));
        EXPECT_EQ(Indexes(turned), expected) << direction;
    }
}

TEST(BitmapGeometry, ThroughAMatrix) {
    TDibIG dib, dest;
    dib.Crea(8, -8, 16);
    dib.SetAllPixels(TColoresIG::LtRed);
    dest.Crea(32, -32, 16);
    TMatriz3 matrix;
    // Doubles and moves by 10, so the 8 x 8 square covers 10 to 26 in the target. Pixel 17 lies
    // inside; 5 and 29 lie on either side of it.
    matrix.m[0][0] = matrix.m[1][1] = 2;
    matrix.m[0][2] = matrix.m[1][2] = 10;
    ASSERT_TRUE(dib.StretchDIBitsMatrix16({0, 0, 32, 32}, {0, 0, 8, 8}, dest, matrix));
    EXPECT_EQ(dest.Bits_Per_Pixel(), 16);
    EXPECT_EQ(dest.GetPixel(17, 17), dib.GetPixel(0, 0));
    EXPECT_EQ(dest.GetPixel(5, 17), TColoresIG::Black);
    EXPECT_EQ(dest.GetPixel(29, 29), TColoresIG::Black);
}

TEST(BitmapGeometry, PhotosTurnedUpright) {
    // corner tells where the photo's first pixel must end up: top right for 6, bottom left for 8,
    // bottom right for 3.
    for (auto [code, width, height, corner] : {std::tuple(6, 30, 40, TPointIG(29, 0)),
                                               {8, 30, 40, TPointIG(0, 39)},
                                               {3, 40, 30, TPointIG(39, 29)},
                                               {1, 40, 30, TPointIG(0, 0)}}) {
        TDibIG photo;
        photo.Crea(40, -30, 24, 321);
        photo.SetPixel(0, 0, TColoresIG::LtRed, -1);
        auto* exif = new TFakeExif;
        photo.UseThisExif(exif, true);
        photo.SetOrientation(code);
        // Asked before the pixels are turned: for 6 and 8 the rectangle already has its sides
        // exchanged.
        EXPECT_EQ(photo.RectRot(), code < 6 ? TRectIG(0, 0, 40, 30) : TRectIG(0, 0, 30, 40));
        photo.DesOrienta();
        EXPECT_EQ(photo.Width(), width) << code;
        EXPECT_EQ(photo.Height(), -height) << code;
        EXPECT_EQ(photo.GetPixel(corner.x, corner.y), TColoresIG::LtRed) << code;
        // Once turned, the photo no longer carries its old code, or a second call would turn it
        // again. With 1 there was nothing to do and it stays.
        EXPECT_EQ(photo.GetOrientation(), code == 1 ? 1 : 0);
        photo.SetMarkPoint_Exif({10, 10});
        DString error;
        // The mark moves with the picture: twice the width takes x from 10 to 20.
        photo.Resize(photo.Width() * 2, 10, error, true);
        EXPECT_EQ(exif->mark.x, 20);
    }
}

// ---- Alpha and statistics

TEST(BitmapAlpha, KeyColours) {
    TDibIG dib;
    // One pixel too wide: 65 is refused where 64 is accepted.
    dib.Crea(65, 1, 8);
    EXPECT_FALSE(dib.Crea_Alphas_RightBottom(-1));
    dib.Crea(64, 1, 8);
    dib.SetPixel(0, 0, 10);
    ASSERT_TRUE(dib.Crea_Alphas_RightBottom(-1));
    EXPECT_EQ(Words(dib)[0], 0xFF0A0A0A);
    // The last pixel has colour 0 and becomes wholly transparent, while pixel 0 with its own
    // colour stays opaque.
    EXPECT_EQ(Words(dib)[63], 0u);

    // The tolerance includes its limit: blue 0x0A is 10 away from black and goes with a tolerance
    // of 10. Pixels that match turn white with alpha 0.
    for (auto [tolerance, second] : {std::pair(0, 0xFF00000Au), {10, 0x00FFFFFFu}}) {
        dib.Crea(2, 1, 24, 321);
        Fill(dib, {0x000000, 0x00000A});
        dib.SetTransparentColor({TColoresIG::Black, uint8_t(tolerance)});
        EXPECT_EQ(Words(dib), (W{0x00FFFFFF, second}));
        dib.Deletea();
    }
}

TEST(BitmapAlpha, Changes) {
    // Doubled alphas keep their low eight bits: 200 * 2 = 400 gives 144 (0x90). A colour passed as
    // a number has red in its low byte, but the words have it in the third, so background 0xFF
    // shows up as red: 255 * (255 - 128) / 256 = 126 (0x7E).
    struct {
        W before;
        void (*change)(TDibIG&);
        W after;
    } const cases[] = {
        {{0xC8000001, 0x02000001}, [](TDibIG& d) { d.Tranform_Alphas(0, 2); }, {0x90000001, 0x04000001}},
        {{0xFF000001, 0x02000001}, [](TDibIG& d) { d.AlphaNegative(); }, {0x00000001, 0xFD000001}},
        {{0xFF000001, 0x02FFFFFF}, [](TDibIG& d) { d.Negative(); }, {0xFFFFFFFE, 0x02000000}},
        {{0xFF000001, 0x00000001}, [](TDibIG& d) { d.ArreglaAlphaSiTodoZeros(); }, {0xFF000001, 0x00000001}},
        {{0xFF000001, 0xFF000002}, [](TDibIG& d) { d.ArreglaAlphaSiTodoZeros(); }, {0x000001, 0x000002}},
        {{0x80FF0000, 0x00FF0000}, [](TDibIG& d) { d.SetBkColorAlpha(0); }, {0x807F0000, 0x00000000}},
        {{0x80000000, 0x000000FF}, [](TDibIG& d) { d.SetBkColorAlpha(0xFF); }, {0x807E0000, 0x00FE0000}},
        {{0x05FFFFFF, 0xFF000000},
         [](TDibIG& d) { d.SustituyeColoresBN(0x0000FF, 0xFF0000); },
         {0x05FF0000, 0xFF0000FF}},
    };
    for (auto& c : cases) {
        TDibIG dib;
        dib.Crea(2, 1, 32, 321);
        Fill(dib, {c.before[0], c.before[1]});
        c.change(dib);
        // The difference of the pointers is the row of the table, to tell which case failed.
        EXPECT_EQ(Words(dib), c.after) << &c - cases;
    }
}

TEST(BitmapAlpha, Symbols) {
    TDibIGyMask below, above;
    // The qualified name picks the base class's Crea.
    below.TDibIG::Crea(2, 1, 32, 321);
    above.TDibIG::Crea(2, 1, 32, 321);
    Fill(below, {0x00123456, 0xFF123456});
    Fill(above, {0xFFFF00FF, 0x00FFFFFF});
    below.BitBltAlpha(above);
    // Blending multiplies by up to 255 and divides by 256, so even an opaque or an untouched
    // colour loses a little: 0xFF gives 0xFE, and 0x12 gives 0x11.
    EXPECT_EQ(Words(below), (W{0xFFFE00FE, 0xFF113355}));

    TDibIG mask;
    mask.Crea(2, 1, 1);
    // A set bit in the mask means transparent: pixel 1 gets alpha 0 and pixel 0 has 0xFF.
    mask.SetPixel(1, 0, 1);
    ASSERT_TRUE(above.Crea_Alphas_desde_Mask(mask));
    EXPECT_EQ(Words(above), (W{0xFFFF00FF, 0x00FFFFFF}));
}

TEST(BitmapAlpha, ReddishPixelsFadeOut) {
    TDibIG dib;
    dib.Crea(3, 1, 16);
    // Pure red, pure blue and white. White has as much red as the first, but only a surplus of red
    // over the other colours makes a pixel transparent and black.
    Fill(dib, {0xF800, 0x001F, 0xFFFF});
    dib.CreaAlphaCanalRojo(0, nullptr);
    EXPECT_EQ(dib.transparency[0], 255);
    EXPECT_EQ(dib.transparency[1], 0);
    EXPECT_EQ(dib.transparency[2], 0);
    EXPECT_EQ(Words(dib), (W{0, 0x001F, 0xFFFF}));
}

TEST(BitmapStatistics, Means) {
    TDibIG dib;
    dib.Crea(4, -4, 24, 321);
    dib.SetAllPixels(TColorIG(10, 20, 30));
    TColorIG mean;
    int variance;
    EXPECT_TRUE(dib.GetAllPixelsColor(mean));
    dib.SetPixel(0, 0, TColorIG(16, 26, 36), -1);
    EXPECT_FALSE(dib.GetAllPixelsColor(mean));
    // The right and bottom edges aren't included, so these are two pixels: 10 and 16 have the mean
    // 13, and each is 3 away from it, which makes 9. The three channels aren't added up.
    dib.Calcula_Color_Medio_Rect({0, 0, 2, 1}, mean, variance);
    EXPECT_EQ(mean, TColorIG(13, 23, 33));
    EXPECT_EQ(variance, 9);
    // As wide as nothing: with no pixels to divide by, both results are 0.
    dib.Calcula_Color_Medio_Rect({2, 2, 2, 3}, mean, variance);
    EXPECT_EQ(mean, TColorIG(0));
    EXPECT_EQ(variance, 0);
    // Keeps clear of the odd pixel at 0, 0, so the mean is exactly the colour of the rest.
    vector2D triangle[3] = {{3, 3}, {1, 3}, {3, 1}};
    EXPECT_EQ(dib.Calcula_Color_Triangulo(triangle), TColorIG(10, 20, 30));
}
