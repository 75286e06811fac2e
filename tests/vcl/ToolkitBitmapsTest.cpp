/*
 * Checks how a TDibIG hands its pixels to a wxImage, with alpha or with a mask, and that an empty
 * bitmap gives no image.
 */
#include <gtest/gtest.h>
#include <wx/image.h>

#include "drawing/bitmaps/TDibIG.h"

TEST(BitmapForToolkit, ImageWithAlpha) {
    TDibIG dib;
    dib.Crea(3, 2, 32, 321);  // bottom-up
    dib.SetPixel(1, 1, TColorIG(10, 20, 30), 40);
    wxImage image;
    dib.Exporta_a_WX(image, nullptr);
    ASSERT_TRUE(image.IsOk());
    // The addresses are equal: the image uses the bitmap's memory, not a copy.
    EXPECT_EQ(image.GetData(), dib.GetBits());
    // Row 1 of this bottom-up bitmap is the image's row 0. Alpha 4 is 3 + 1, the pixel below.
    EXPECT_EQ(image.GetRed(1, 0), 10);
    EXPECT_EQ(image.GetBlue(1, 0), 30);
    EXPECT_EQ(image.GetAlpha()[1], 40);
    EXPECT_EQ(image.GetAlpha()[4], 0);

    // Symbols, as they are drawn: their colours are those of the picture file.
    TDibIG symbol;
    symbol.Crea(2, -1, 32, 321);
    symbol.SetPixel(0, 0, TColorIG(160, 80, 40), 128);
    symbol.ConvertDIB_16xAlpha(true);
    symbol.Exporta_a_WX(image, nullptr);
    EXPECT_EQ(image.GetAlpha()[0], 128);
    // The conversion may cost some precision.
    EXPECT_NEAR(image.GetRed(0, 0), 160, 16);
    EXPECT_NEAR(image.GetBlue(0, 0), 40, 16);
}

TEST(BitmapForToolkit, ImageWithMask) {
    TDibIG dib;
    dib.Crea(3, -2, 8);
    dib.SetPixel(2, 1, 200);
    wxImage image;
    TColorIG black = 0;
    dib.Exporta_a_WX(image, &black);
    EXPECT_EQ(image.GetGreen(2, 1), 200);
    EXPECT_TRUE(image.HasMask());
    wxImage none;
    TDibIG().Exporta_a_WX(none, nullptr);
    EXPECT_FALSE(none.IsOk());
}
