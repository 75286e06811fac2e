/*
 * Checks how bitmaps become OpenGL textures: the colours, opacity and masks they show, and when a
 * texture is made, reused, condemned and deleted. Tests draw through IDC or bind a bitmap directly
 * and read pixels back, or compare texture names, sizes and the list of condemned textures. Two
 * settings outlive a test, DrawingHooks.Usar_Texturas_24 and wFORCE_TEXTURES_2N2M, so the tests
 * that change them put them back at the end.
 */
#include <gtest/gtest.h>

#include "drawing/DrawingHooks.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/opengl/TTexturasCondenadas.h"
#include "support/GLContext.h"
#include "support/Looks.h"

namespace {

const TColorIG kWhite = TColoresIG::White, kRed(255, 0, 0), kBlue(0, 0, 255);

// Up to 8 bits the pixels hold index 1 and the colour goes into the palette; deeper bitmaps hold
// the colour itself. A failed ASSERT leaves only this function, and the test that called it goes
// on.
void Fill(TDibIG& dib, int width, int height, int bits, const TColorIG& color) {
    ASSERT_TRUE(dib.Crea(width, -height, bits, bits > 16 ? 321 : 0));
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            if (bits <= 8)
                dib.SetPixelIndex(x, y, 1);
            else
                dib.SetPixel(x, y, color, 255);
        }
    if (bits <= 8) dib.SetColorIndex(1, color);
}

}  // namespace

TEST(OpenGLTextures, ShowPicturesOfAllDepthsAndLeaveThemAlone) {
    GLContext context;
    ASSERT_TRUE(context.ok);
    for (bool fine : {true, false})
        for (int bits : {1, 4, 8, 16, 24, 32, 48}) {
            DrawingHooks.Usar_Texturas_24 = [fine] { return fine; };
            TDibIG dib;
            if (bits == 48) {
                ASSERT_TRUE(dib.Crea(7, -5, 48));
                // Each pixel is three 16-bit channels, of which only the first is set. The check
                // below wants red, so red comes first at this depth.
                for (int i = 0; i < 35; i++)
                    reinterpret_cast<uint16_t*>(dib.mem->Row(i / 7))[i % 7 * 3] = 0xFFFF;
            } else {
                Fill(dib, 7, 5, bits, kRed);
            }
            context.dc.Clear(kWhite);
            EXPECT_TRUE(context.dc.StretchDIBits({10, 10, 24, 20}, {0, 0, 7, 5}, dib)) << bits;
            for (int x : {10, 23}) EXPECT_TRUE(Looks(context.At(x, 19), kRed, 7)) << bits << ' ' << x;
            EXPECT_TRUE(Looks(context.At(24, 19), kWhite)) << bits;
            EXPECT_EQ(dib.Bits_Per_Pixel(), bits);
            // Without fine textures, depths up to 16 bits take 2 bytes a pixel: 70 instead of 105
            // for these 35 pixels. 32 bits take 4 either way.
            EXPECT_EQ(dib.texture.bytes, 7 * 5 * (bits == 32 ? 4 : fine || bits > 16 ? 3 : 2)) << bits;
        }
    DrawingHooks.Usar_Texturas_24 = nullptr;
}

TEST(OpenGLTextures, HeedAlphaOnlyWhenAsked) {
    GLContext context;
    ASSERT_TRUE(context.ok);
    IDCOpenGL& gl = context.gl();
    for (int bits : {16, 32}) {
        TDibIGyMask dib;
        ASSERT_TRUE(dib.Crea(4, -4, bits, true));
        for (int i = 0; i < 16; i++) dib.SetPixel(i % 4, i / 4, kRed, 128);
        // Red at opacity 128 becomes about (128, 0, 0) and lets 127 of the ground through: (128,
        // 0, 127) over blue, (255, 127, 127) over white.
        dib.Set_PreMultiplied();
        auto drawn = [&](bool use_alpha) {
            context.dc.Clear(kBlue);
            EXPECT_TRUE(gl.BindTexture(dib, false, use_alpha));
            gl.SetMatrixTextureInts(4, 4);
            short v[] = {0, 0, 0, 50, 0, 0, 50, 50, 0, 0, 50, 0}, st[] = {0, 0, 4, 0, 4, 4, 0, 4};
            gl.DrawElementsV_t(v, GL_SHORT, st, GL_SHORT, 4, GL_TRIANGLE_FAN, 0);
            gl.UnBindTexture();
            return context.At(20, 20);
        };
        EXPECT_TRUE(Looks(drawn(false), {255, 127, 127}, 9)) << bits;  // over white
        EXPECT_TRUE(Looks(drawn(true), {128, 0, 127}, 9)) << bits;
        // Asked without alpha again after a turn with it: the bitmap must not stay tied to the
        // choice of the last call.
        EXPECT_TRUE(Looks(drawn(false), {255, 127, 127}, 9)) << bits;
    }
}

TEST(OpenGLTextures, MasksAreInk) {
    GLContext context;
    ASSERT_TRUE(context.ok);
    for (int bits : {1, 8, 24, 32}) {
        TDibIG mask;
        Fill(mask, 9, 4, bits, TColoresIG::Black);
        for (int y = 0; y < 4; y++) {
            if (bits <= 8)
                mask.SetPixelIndex(0, y, bits == 8 ? 255 : 0), mask.SetPixelIndex(8, y, bits == 8 ? 0 : 1);
            else
                mask.SetPixel(0, y, kWhite, 255);
        }
        if (bits == 1) mask.SetColorIndex(0, kWhite);
        // Replaces what the loop put in. In 8 bits a mask goes by the value itself, 0 for ink, so
        // only (0, 2) stays free, the pixel read at (11, 15).
        if (bits == 8) mask.SetAllBytes8(0), mask.SetPixelIndex(0, 2, 255);
        mask.is_mask = true;
        for (int alpha : {255, 64}) {
            context.dc.Clear(kWhite);
            TAdvStetchDIBitsData options;
            options.flags = TAdvStetchDIBitsData::Colour | TAdvStetchDIBitsData::Alpha;
            options.color = kRed;
            options.alpha = alpha;
            // Doubling and then moving by 10 covers the same 18 by 8 pixels as the target
            // rectangle, so both ways must give the same picture.
            const TMatriz3 moved = TMatriz3Desp({10, 10}) * TMatrizEscala(2);
            for (const TMatriz3* matrix : {static_cast<const TMatriz3*>(nullptr), &moved}) {
                options.matriz = matrix;
                context.dc.Clear(kWhite);
                EXPECT_TRUE(context.dc.StretchDIBits_Adv({10, 10, 28, 18}, {0, 0, 9, 4}, mask, &options));
                EXPECT_TRUE(Looks(context.At(11, 15), kWhite)) << bits << ' ' << alpha;
                EXPECT_TRUE(Looks(context.At(21, 15), {255, 255 - alpha, 255 - alpha}))
                    << bits << ' ' << alpha;
            }
        }
    }
}

TEST(OpenGLTextures, OpacityOfPictures) {
    GLContext context;
    ASSERT_TRUE(context.ok);
    TDibIG dib;
    Fill(dib, 8, 8, 24, {255, 128, 0});
    const struct {
        // 257 is not an opacity but asks for multiplication: 255 * 128 / 255 = 128, 128 * 128 /
        // 255 = 64 and 0.
        int alpha;
        TColorIG expected;  // over (128, 128, 255)
    } cases[] = {{255, {255, 128, 0}}, {128, {191, 128, 127}}, {257, {128, 64, 0}}};
    const TMatriz3 same;
    TAdvStetchDIBitsData options;
    options.flags = TAdvStetchDIBitsData::Alpha;
    for (const auto& c : cases)
        for (const TMatriz3* matrix : {&same, static_cast<const TMatriz3*>(nullptr)}) {
            options.alpha = c.alpha;
            options.matriz = matrix;
            context.dc.Clear({128, 128, 255});
            context.dc.StretchDIBits_Adv({0, 0, 8, 8}, {0, 0, 8, 8}, dib, &options);
            EXPECT_TRUE(Looks(context.At(4, 4), c.expected)) << c.alpha << ' ' << (matrix != nullptr);
        }
}

TEST(OpenGLTextures, LiveAsLongAsTheirBitmapAndItsContext) {
    GLContext context;
    ASSERT_TRUE(context.ok);
    IDCOpenGL& gl = context.gl();
    TDibIG a, b, large;
    Fill(a, 8, 8, 24, kRed);
    Fill(b, 8, 8, 24, kBlue);
    ASSERT_TRUE(large.Crea(2049, -1, 24));
    EXPECT_FALSE(gl.BindTexture(large, false, false));

    ASSERT_TRUE(gl.BindTexture(a, false, false));
    const int first = a.texture.name;
    // The second argument gives up the pixels once the texture is made. Width and height remain,
    // but this texture can no longer be made anew.
    ASSERT_TRUE(gl.BindTexture(b, true, false));
    EXPECT_EQ(b.GetBits(), nullptr);  // released
    EXPECT_EQ(b.Width(), 8);
    EXPECT_EQ(b.Height(), -8);
    ASSERT_TRUE(gl.BindTexture(a, false, false));
    EXPECT_EQ(a.texture.name, first);
    int bound = 0;
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &bound);
    EXPECT_EQ(bound, first);

    gl.FinPaint();
    // After FinPaint the name is only put on the list; the texture itself is deleted by the next
    // IniPaint.
    a.Deletea_Textura();
    EXPECT_EQ(TexturasCondenadas().Numero(), 1);
    EXPECT_TRUE(glIsTexture(unsigned(first)));
    gl.IniPaint();
    EXPECT_FALSE(glIsTexture(unsigned(first)));

    // Names of another rendering context mean nothing in this one.
    ASSERT_TRUE(gl.BindTexture(a, false, false));
    // From here the texture of a counts as belonging to another context. Binding makes a new one
    // and leaves the old name alone, since in a different context that number may stand for
    // something else. For the same reason the texture of b is not condemned at the end.
    IDCOpenGL::Incrementa_idgl();
    int bits = 0;
    DString error;
    gl.SetWindow(&context, bits, {}, gl.rect, 0, error, "");
    const int old = a.texture.name;
    gl.FinPaint();
    ASSERT_TRUE(gl.BindTexture(a, false, false));
    EXPECT_NE(a.texture.name, old);
    EXPECT_TRUE(glIsTexture(unsigned(old)));
    EXPECT_FALSE(gl.BindTexture(b, false, false));  // its pixels went with the old one
    b.Deletea();
    EXPECT_EQ(TexturasCondenadas().Numero(), 0);
}

TEST(OpenGLTextures, SidesOfPowersOfTwo) {
    GLContext context;
    ASSERT_TRUE(context.ok);
    EXPECT_TRUE(Es2n2m({0, 0, 1, 64}, 128, 1));
    EXPECT_FALSE(Es2n2m({0, 0, 48, 64}, 128, 1));
    EXPECT_FALSE(Es2n2m({0, 0, 256, 64}, 128, 1));
    EXPECT_TRUE(Es2n2n({0, 0, 64, 64}, 128, 1));
    EXPECT_FALSE(Es2n2n({0, 0, 1, 1}, 128, 1));

    // Drivers that want nothing else get padded textures.
    wFORCE_TEXTURES_2N2M = true;
    float matrix[16];
    context.gl().SetMatrixTextureInts(200, 100);
    glGetFloatv(GL_TEXTURE_MATRIX, matrix);
    // 200 and 100 are raised to 256 and 128, and one is added. Elements 0 and 5 are the scales of
    // x and y.
    EXPECT_FLOAT_EQ(matrix[0], 1 / 257.f);
    EXPECT_FLOAT_EQ(matrix[5], 1 / 129.f);
    TDibIG dib;
    Fill(dib, 33, 20, 24, kRed);
    context.dc.Clear(kWhite);
    EXPECT_TRUE(context.dc.StretchDIBits({0, 0, 66, 40}, {0, 0, 33, 20}, dib));
    int width = 0;
    glBindTexture(GL_TEXTURE_2D, unsigned(dib.texture.name));
    glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, GL_TEXTURE_WIDTH, &width);
    EXPECT_EQ(width, 64);
    EXPECT_EQ(dib.Width(), 33);
    // Source pixel (31, 18), near the far corner. If the padding were stretched along with the
    // picture, red would end near x = 66 * 33 / 64 = 34.
    EXPECT_TRUE(Looks(context.At(63, 37), kRed));
    wFORCE_TEXTURES_2N2M = false;
}

TEST(OpenGLTextures, PointsOfThePicture) {
    TTexturaIG texture;
    double s = 0, t = 0;
    EXPECT_FALSE(texture.cvar({5, 5}, s, t));  // not loaded
    texture.size = 64;
    texture.width = 40;
    texture.height = 20;
    texture.origin_x = 10;
    // The fraction is dropped before the division: (20 - 10) / 40 = 0.25. t is counted from the
    // other side: 1 - 5 / 20 = 0.75.
    EXPECT_TRUE(texture.cvar({20.7, 5}, s, t));
    EXPECT_DOUBLE_EQ(s, 0.25);
    EXPECT_DOUBLE_EQ(t, 0.75);
    // 41 past the origin lies outside a width of 40, which only matters while clamp is set.
    EXPECT_FALSE(texture.cvar({51, 5}, s, t));
    texture.clamp = false;
    EXPECT_TRUE(texture.cvar({51, 5}, s, t));
    texture.bits = 24;
    EXPECT_EQ(texture.Memoria_Usada(), 2400);
}
