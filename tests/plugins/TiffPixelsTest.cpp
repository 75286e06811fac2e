#include "PlugInTest.h"
#include "support/KillWriter.h"

namespace {

class TiffPixels : public testing::Test {
protected:
    // Source relies on these sizes to keep each colour in a byte: red reaches 149, green 2 * 99 =
    // 198, and blue falls from 255 to 106. The header written in the constructor repeats them as
    // text and must change with them.
    static constexpr int kWidth = 150, kHeight = 100;

    // Smooth enough for JPEG, and unlike in its three colours.
    static uint32_t Source(int x, int y) { return 0xFF000000 | x << 16 | 2 * y << 8 | (255 - x); }

    TiffPixels() {
        std::string picture = "P6 150 100 255\n";
        // A binary PPM has its rows from the top and red, green, blue in each pixel, hence the
        // shifts 16, 8, 0.
        for (int i = 0; i < kWidth * kHeight; i++)
            for (const int shift : {16, 8, 0}) picture += char(Source(i % kWidth, i / kWidth) >> shift);
        folder.Set("source.ppm", picture);
    }

    // The largest difference in one channel, opacity included: 0x102030 and 0x122130 differ by 2.
    // The bytes are subtracted as ints, so the order of a and b doesn't matter.
    static int Difference(uint32_t a, uint32_t b) {
        int largest = 0;
        for (const int shift : {0, 8, 16, 24})
            largest = std::max(largest, std::abs(uint8_t(a >> shift) - uint8_t(b >> shift)));
        return largest;
    }

    PlugIn plugIn{"TIFF"};
    TestFolder folder;
};

TEST_F(TiffPixels, EveryLayoutShowsAnyRectangleAtAnySize) {
    using Expected = uint32_t (*)(uint32_t);
    const Expected same = [](uint32_t c) { return c; };
    // The grey files hold only band 1, the red: 0x21 * 0x010101 = 0x212121.
    const Expected grey = [](uint32_t c) { return 0xFF000000 | uint8_t(c >> 16) * 0x010101; };
    // That file repeats band 3 as its alpha, so opacity equals blue.
    const Expected clear = [](uint32_t c) { return (c & 0xFFFFFF) | uint32_t(uint8_t(c)) << 24; };
    // Scaling 0..149 to 0..1 rounds 75 / 149 = 0.503 up to white and 74 / 149 = 0.497 down to
    // black.
    const Expected twoColours = [](uint32_t c) { return uint8_t(c >> 16) >= 75 ? 0xFFFFFFFF : 0xFF000000; };
    const std::string gdal = "gdal_translate -q source.ppm a.tif ",
                      tiles = " -co TILED=YES -co BLOCKXSIZE=32 -co BLOCKYSIZE=48";
    const struct {
        std::string command;
        int depth;
        Expected expected;
        // The error allowed in a channel; 0 for files that keep the values exactly. With NBITS=4
        // the greys are 255 / 15 = 17 apart, so rounding can miss by 8.5 and 9 is allowed.
        int tolerance = 0;
    } cases[] = {
        {gdal, 24, same},
        {gdal + "-co COMPRESS=LZW -co PREDICTOR=2 -co BLOCKYSIZE=100", 24, same},
        {gdal + "-co COMPRESS=DEFLATE -co INTERLEAVE=BAND -co BLOCKYSIZE=7 -co BIGTIFF=YES", 24, same},
        {gdal + "-co INTERLEAVE=BAND" + tiles, 24, same},
        {gdal + "-co COMPRESS=JPEG -co PHOTOMETRIC=YCBCR", 24, same, 6},
        {gdal + "-co COMPRESS=JPEG -co JPEG_QUALITY=100" + tiles, 24, same, 3},
        {gdal + "-ot UInt16 -scale 0 255 0 65535 -co PHOTOMETRIC=RGB -co ENDIANNESS=BIG", 24, same},
        {gdal + "-b 1 -b 2 -b 3 -b 3 -colorinterp_4 alpha", 32, clear},
        {gdal + "-b 1", 8, grey},
        {gdal + "-b 1 -ot UInt16 -scale 0 255 0 4095 -co NBITS=12", 8, grey, 1},
        {gdal + "-b 1 -scale 0 255 0 15 -co NBITS=4" + tiles, 8, grey, 9},
        {gdal + "-b 1 -scale 0 149 0 1 -co NBITS=1 -co COMPRESS=CCITTFAX4", 1, twoColours},
        {"convert source.ppm +dither -colors 256 -type Palette a.tif", 8, same, 16},
        {"convert source.ppm +dither -colors 16 -type Palette -depth 4 a.tif", 4, same, 50},
        {"convert source.ppm -colorspace CMYK -define tiff:tile-geometry=64x64 a.tif", 24, same, 2}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.command);
        Shell(folder.Ruta(), c.command);
        OpenRaster image(plugIn, folder / "a.tif");
        ASSERT_TRUE(image.open) << image.err.text;
        // The plug-in gives the height as negative, for rows that run from the top down.
        EXPECT_THAT((std::vector{image.width, image.height, image.bitsPerPixel}),
                    ElementsAre(kWidth, -kHeight, c.depth));
        for (const int step : {1, 3}) {
            // 33 + 117 = 150 and 19 + 81 = 100, so the zone ends at the picture's far corner,
            // while its start is off the 32 by 48 tile grid. Both 117 and 81 divide by 3, which
            // keeps the scale exact at step 3.
            const int left = 33, top = 19, wide = 117 / step, high = 81 / step;
            const Zone zone = image.Read(left, top, kWidth, kHeight, wide, high);
            ASSERT_EQ(zone.answer, 1) << zone.err.text;
            int worst = 0;
            for (int y = 0; y < high; y++)
                for (int x = 0; x < wide; x++)
                    worst = std::max(
                        worst, Difference(zone.Colour(x, y), c.expected(Source(left + x * step + step / 2,
                                                                               top + y * step + step / 2))));
            EXPECT_LE(worst, c.tolerance) << "step " << step;
        }
    }
}

TEST_F(TiffPixels, SmallZonesComeFromOverviews) {
    Shell(folder.Ruta(),
          "gdal_translate -q source.ppm a.tif -co TILED=YES && gdaladdo -q -r nearest a.tif 2");
    OpenRaster image(plugIn, folder / "a.tif");
    EXPECT_FALSE(image.readWhole);
    EXPECT_THAT(image.lines.text, EndsWith("cache_dx=256\r\ncache_dy=256\r\n"));
    // The zone reaches beyond the 150 by 100 picture and is halved, which the overview fits
    // exactly. Nearest resampling kept the even columns and rows, so the colour tells which of the
    // two was read.
    const Zone zone = image.Read(0, 0, 256, 256, 128, 128);
    EXPECT_EQ(zone.Colour(10, 20), Source(20, 40));  // the full picture would give 21, 41
    // Zone column 100 is picture column 200, past the right edge, and comes out black.
    EXPECT_EQ(zone.Colour(100, 20), 0xFF000000);
    CancellingMonitor cancel;
    EXPECT_EQ(image.Read(0, 0, 99, 99, 99, 99, &cancel).answer, 0);
}

TEST_F(TiffPixels, ThinLinesStayWhenSeenFromFar) {
    std::string picture = "P6 90 50 255\n";
    // One column in four is black: 1, 5, 9 and so on. The string constructor is needed for the
    // zeros, as a literal of them would be taken as empty.
    for (int i = 0; i < 90 * 50; i++) picture += i % 90 % 4 == 1 ? std::string(3, '\0') : "\xFF\xFF\xFF";
    folder.Set("lines.ppm", picture);
    const std::string tiles = " -define tiff:tile-geometry=32x16 a.tif", strips = " a.tif";
    for (const std::string& kind : {"-type TrueColor" + tiles, "-type Bilevel" + tiles,
                                    "-type TrueColorAlpha" + tiles, "-type Palette" + strips}) {
        SCOPED_TRACE(kind);
        Shell(folder.Ruta(), "convert lines.ppm " + kind);
        OpenRaster image(plugIn, folder / "a.tif");
        // Four to one, so each pixel covers one black column and three white: 3 * 255 / 4 = 191,
        // which is 0xBF. Pixels 7 and 8 lie on either side of the tile edge at column 32.
        const Zone zone = image.Read(0, 0, 128, 64, 32, 16);
        for (const int x : {0, 7, 8, 21}) EXPECT_EQ(zone.Colour(x, 12), 0xFFBFBFBF) << x;  // 3 of 4 are white
        // Covers columns 88 to 91, of which 88 is white, 89 black and the rest outside. Only what
        // is inside counts: 255 / 2 rounds to 0x80, where outside pixels counted as black would
        // give 0x40.
        EXPECT_EQ(zone.Colour(22, 0), 0xFF808080);  // half of it lies outside
        EXPECT_EQ(image.Read(0, 0, 32, 16, 32, 16).Colour(1, 0), 0xFF000000);
        image.unmixed = true;
        // These four columns include a black one, yet the pixel must be a plain colour of the
        // picture and not their mean.
        EXPECT_EQ(image.Read(0, 0, 128, 64, 32, 16).Colour(7, 11), 0xFFFFFFFF);
    }
}

TEST_F(TiffPixels, SavesWhatOthersRead) {
    const uint32_t palette[] = {0x102030, 0xFF8000};
    // Serves both depths. At 8 bits the two pixels are palette indices 1 and 0; at 24 bits they
    // take 6 bytes, padded to 8, and the leading 1 is blue, so GDAL prints 0, 0, 1.
    uint8_t row[8] = {1, 0, 0, 0, 0, 0};
    const auto save = [&](int bits, bool failed) {
        TDatosSaveDibPlugIn file{
            .width = 2, .height = 1, .bitsPerPixel = bits, .colours = 2, .palette = palette};
        TLinesPlugIn lines{.width = 2, .rows = -1, .bitsPerPixel = bits, .pixels = row};
        // The lines and the closing run only if the file was created. The comma drops the answer
        // of AddLines, so an error in writing has to show in that of Close.
        return ENTRY(plugIn, Save_Raster_Create)(folder / "a.tif", &file, nullptr) &&
               (ENTRY(plugIn, Save_Raster_AddLines)(&file, &lines, nullptr, nullptr),
                ENTRY(plugIn, Save_Raster_Close)(&file, failed, nullptr, nullptr));
    };
    ASSERT_TRUE(save(8, false));
    EXPECT_THAT(Shell(folder.Ruta(), "convert a.tif -depth 8 txt:"),
                testing::ContainsRegex("#FF8000.*#102030"));
    EXPECT_THAT(OpenRaster(plugIn, folder / "a.tif", nullptr, "/nobits").lines.text,
                EndsWith("numcolors=3\r\npalette=102030,FF8000,000000,\r\n"));
    ASSERT_TRUE(save(24, false));
    EXPECT_EQ(Shell(folder.Ruta(), "gdallocationinfo -valonly a.tif 0 0"), "0\n0\n1\n");

    const std::string old = folder.Lee("a.tif");
    // A save closed as failed, and then one on a full disk, must both leave the earlier 24-bit
    // file as it was.
    save(8, true);
    {
        const FullDisk full(20);
        EXPECT_FALSE(save(8, false));
    }
    EXPECT_EQ(folder.Lee("a.tif"), old);
    // source.ppm and a.tif; a third would be a leftover of the unfinished saves.
    EXPECT_EQ(folder.HowMany(), 2);
}

TEST_F(TiffPixels, DamageIsReported) {
    // Small, so that the many damaged copies are quick to read, and georeferenced, so that
    // CalibrationOf has tags to parse in them.
    Shell(folder.Ruta(),
          "gdal_translate -q source.ppm a.tif -outsize 40 30 -co COMPRESS=LZW -a_srs EPSG:4326 -a_ullr 1 2 3 "
          "1");
    const std::string valid = folder.Lee("a.tif");
    OpenRaster cut(plugIn, folder.Set("cut.tif", valid.substr(0, valid.size() - 500)));
    EXPECT_THAT(cut.Read(0, 0, 40, 30, 20, 15).err.text, HasSubstr("cut.tif"));
    // The answers aren't looked at: a damaged file may open or not, as long as the plug-in
    // survives opening, reading and calibration.
    ForEachMutatedFile("m.tif", valid, 100, [&](const TStringNomFitx& file) {
        OpenRaster image(plugIn, file);
        if (image.open) image.Read(0, 0, 40, 30, 20, 15);
        CalibrationOf(plugIn, file);
    });
}

}  // namespace
