// Transparent colours, masks and other changes of alpha.
#include <cstdlib>

#include "drawing/bitmaps/TDibIG.h"

namespace {
// f(word) for every pixel of 32 bits; false, and nothing done, at other depths.
template <class F>
bool Each_Word(TDibIG& dib, F f) {
    if (dib.Bits_Per_Pixel() != 32 || !dib.GetBits()) return false;
    dib.Deletea_Textura();
    for (int y = 0; y < dib.mem->Rows(); y++) {
        auto* row = reinterpret_cast<uint32_t*>(dib.mem->Row(y));
        for (int x = 0; x < dib.mem->width; x++) f(row[x]);
    }
    return true;
}

// As the words of pixels hold it: blue lowest, alpha 0.
uint32_t Word(const TColorIG& c) { return TColorIG(c.Blue(), c.Green(), c.Red()).color; }

// f applied to each of the three colours; alpha stays.
template <class F>
uint32_t Each_Colour(uint32_t v, F f) {
    // The three results are joined without masks, so f must return 0 to 255; anything larger would
    // run into the next colour. Its second argument is the shift of the colour, for looking up the
    // same colour in another word.
    return f(v & 255, 0) | f(v >> 8 & 255, 8) << 8 | f(v >> 16 & 255, 16) << 16 | (v & 0xFF000000);
}
}  // namespace

void TDibIG::SetTransparentColor(const TParansTransparentColor& params) {
    // A picture of 16 bits with a plane keeps the transparency it has.
    if (Bits_Per_Pixel() == 16 && transparency) return;
    ConvertDIB_Bits(32);
    transparency = nullptr;
    Each_Word(*this, [color = TColorIG(Word(params.color)), tol = params.tolerance](uint32_t& v) {
        // Matches become white with alpha 0, the rest fully opaque. Alpha that a picture of 32
        // bits had before is lost.
        v = Compara_Colores(TColorIG(v & 0xFFFFFF), color, tol) ? 0xFFFFFF : v | 0xFF000000;
    });
}

bool TDibIG::ConvertDIB_Alpha_conColTransp(const TColorIG& color, int alpha) {
    // Acts only on 24 bits and gives them alpha 0, so that the OR below sets exactly `alpha`. A
    // picture that already has 32 bits keeps its alpha, and the OR adds bits to it.
    ConvertDIB_24_32(0);
    uint32_t key = blue_first ? Word(color) : color.color;
    return Each_Word(*this, [key, top = uint32_t(alpha) << 24](uint32_t& v) {
        if (v != key) v |= top;
    });
}

bool TDibIG::Crea_Alphas_RightBottom(int max_width) {
    if (!GetBits() || Tiene_Alphas() || mem->width > (max_width < 0 ? 64 : max_width) || !mem->Rows())
        return false;
    // Down to 24 bits first, so that ConvertDIB_Alpha_conColTransp starts from alpha 0 and can
    // compare whole words with the colour of the last pixel.
    ConvertDIB_Bits(24);
    TColorIG last = TDibIG::GetPixel(mem->width - 1, mem->Rows() - 1);
    SetYDirection(false);
    return ConvertDIB_Alpha_conColTransp(last, 255);
}

void TDibIG::SetBkColorAlpha(const TColorIG& color) {
    uint32_t back = Word(color);
    // Black adds nothing to the mix, so the colours only have to be scaled by their alpha.
    if (!color.color) {
        Each_Word(*this, [](uint32_t& v) {
            v = Each_Colour(v, [a = v >> 24](uint32_t c, int) { return c * a >> 8; });
        });
        return;
    }
    Each_Word(*this, [back](uint32_t& v) {
        v = Each_Colour(v, [back, a = v >> 24](uint32_t c, int shift) {
            // The two shares add up to 254 at most, so they fit a byte. Colour 200 with alpha 128
            // over 100 gives 127 * 100 / 256 = 49 plus 200 * 128 / 256 = 100, so 149.
            return (255 - a) * (back >> shift & 255) / 256 + c * a / 256;
        });
    });
}

void TDibIG::Tranform_Alphas(int add, double factor) {
    uint32_t table[256];
    // With factor 0.5 and add 10, alpha 200 becomes 110. Results must stay within 0 to 255, as the
    // shift keeps only the low byte: 300 would become 44.
    for (int a = 0; a < 256; a++) table[a] = uint32_t(TruncInt(a * factor + add)) << 24;
    Each_Word(*this, [&](uint32_t& v) { v = (v & 0xFFFFFF) | table[v >> 24]; });
}

bool TDibIG::GetIntervalAlphas(int& min, int& max) const {
    if (Bits_Per_Pixel() != 32 || !GetBits()) return false;
    min = 127, max = -128;
    for (int y = 0; y < mem->Rows(); y++) {
        const uint8_t* row = mem->Row(y);
        for (int x = 0; x < mem->width; x++) {
            // Alphas are read as signed bytes: 255 counts as -1 and 128 as -128. Callers must
            // compare with that in mind.
            int alpha = int8_t(row[4 * x + 3]);
            min = std::min(min, alpha), max = std::max(max, alpha);
        }
    }
    return true;
}

void TDibIG::ArreglaAlphaSiTodoZeros() {
    int min, max;
    // One alpha of 0 or of 255 (-1 here) for the whole picture says nothing, so it is dropped. A
    // mix of both gives -1 and 0 and stays.
    if (GetIntervalAlphas(min, max) && min == max && (min == 0 || min == -1)) ConvertDIB_32_24();
}

void TDibIG::AlphaNegative() {
    Each_Word(*this, [](uint32_t& v) { v ^= 0xFF000000; });
}

void TDibIG::Negative() {
    Each_Word(*this, [](uint32_t& v) { v ^= 0xFFFFFF; });
}

void TDibIG::SustituyeColoresBN(const TColorIG& white, const TColorIG& black) {
    uint32_t table[256];
    for (int v = 0; v < 256; v++) {
        TColorIG color;
        // Only the blue byte picks the entry, so the picture should be grey. The factor runs from
        // 1 at value 0 through 0.5 at 128; 255 is set to 0 by hand, because 1 - 255 / 256 would
        // leave a trace of the other colour.
        Media_Colores(Word(black), Word(white), color, v == 255 ? 0 : 1 - float(v) / 256);
        table[v] = color.color;
    }
    Each_Word(*this, [&](uint32_t& v) { v = table[v & 255] | (v & 0xFF000000); });
}

void TDibIG::CreaAlphaCanalRojo(int add, const TColorIG* color) {
    if (Bits_Per_Pixel() != 16 || !GetBits()) return;
    Deletea_Textura();
    CreaAlphaBuffer();
    if (!transparency) return;
    for (int y = 0; y < mem->Rows(); y++) {
        uint8_t* alpha = &transparency[size_t(y) * size_t(AlphaLineBytes())];
        auto* row = reinterpret_cast<uint16_t*>(mem->Row(y));
        for (int x = 0; x < AlphaLineBytes(); x++) {
            int red = row[x] >> 11 << 3, blue = (row[x] & 31) << 3;
            // t is transparency: 0 where red doesn't exceed blue by at least 8, else the red
            // itself. Five bits reach only 248, so that value is raised to 255. Red 200 with blue
            // 40 gives 200.
            int t = red - blue < 8 ? 0 : red >= 241 ? 255 : red;
            if (add >= 1) t = std::min(t + add, 255);
            alpha[x] = uint8_t(t);
            TColorIG c = color ? *color : TColorIG(red, row[x] >> 3 & 0xFC, blue);
            // Colours are stored already multiplied by their opacity, which the flag set at the
            // end tells the other methods. With t = 200 about 0.22 of the colour remains.
            c.MultiplicaPor(1 - float(t) / 255);
            row[x] = c.Col16bits(565);
        }
    }
    premultiplied = true;
}

void TDibIG::Crea_Mascara(TDibIG& source, const TColorIG& color) {
    int width = source.Width(), height = source.Height();
    if (!source.GetBits()) return;
    TDibIG mask;
    if (!mask.Crea(width, height, 1)) return;
    source.Deletea_Textura();
    // With a palette SetPixel takes an index, so the one for black is looked up once before the
    // loop.
    int black = source.GetPallete() ? source.IndexColorPal(0, true) : 0;
    for (int y = 0; y < std::abs(height); y++) {
        for (int x = 0; x < width; x++) {
            if (source.GetPixel(x, y) != color) continue;
            mask.SetPixel(x, y, 1);
            if (source.mem->bits <= 8)
                source.SetPixel(x, y, black);
            else
                source.SetPixel(x, y, TColoresIG::Black, -1);
        }
    }
    // The mask replaces the own pixels only now, so a failed Crea leaves them as they were. It
    // holds 1 where the source had the colour, and the source is black there.
    TakePixels(mask);
}
