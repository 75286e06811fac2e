// Palettes and greys.
#include <array>
#include <cstdlib>
#include <cstring>

#include "drawing/bitmaps/TDibIG.h"

namespace {
// f(x, y) for every pixel, row by row.
template <class F>
void Each_Pixel(const TDibIG& dib, F f) {
    for (int y = 0; y < dib.mem->Rows(); y++)
        for (int x = 0; x < dib.mem->width; x++) f(x, y);
}

// Multiplying by 0x010101 copies the level into three bytes, so 0x80 gives 0x808080. The level
// must lie in 0..255, or it would carry into the next byte.
uint32_t Grey(int level, uint32_t alpha) { return uint32_t(level) * 0x010101 | (alpha & 0xFF000000); }

// Puts a colour from GetPixel back into the byte order of palette entries, undoing the exchange
// GetPixel makes when it reads a palette.
uint32_t Blue_Lowest(TColorIG color) {
    color.Invierte_Rojo_Azul();
    return color.color;
}
}  // namespace

// One short for each 24-bit colour takes 32 MB, so it pays to pass the same table to many
// conversions.
TMatrizDibPaleta::TMatrizDibPaleta() : table_(static_cast<short*>(Memory::NewZeros(sizeof(short) << 24))) {
    if (!table_) throw std::bad_alloc();
}

// On a wrong depth, a missing palette or a failed Crea it returns silently, so the caller has to
// look at result to know whether it worked.
void TDibIG::ConvierteDIB_Pal_24o16(TDibIG& result, int bits, int code) const {
    if (!GetBits() || !GetPallete() || (bits != 16 && bits != 24)) return;
    if (!result.Crea(mem->width, mem->height, bits, code)) return;
    std::array<uint16_t, 256> words;
    for (int i = 0; i < 256; i++) {
        TColorIG color = mem->palette[i];
        color.Invierte_Rojo_Azul();
        words[size_t(i)] = color.Col16bits(code);
    }
    for (int y = 0; y < mem->Rows(); y++) {
        const uint8_t* from = mem->Row(y);
        uint8_t* to = result.mem->Row(y);
        for (int x = 0; x < mem->width; x++) {
            // The index stays below 256 because a palette is present only up to 8 bits, and
            // SetPalette allots 256 entries even when fewer colours are in use.
            size_t index = size_t(GetColorIndexLine(from, x, mem->bits));
            if (bits == 16)
                std::memcpy(to + 2 * x, &words[index], 2);
            else
                std::memcpy(to + 3 * x, &mem->palette[index], 3);
        }
    }
}

void TDibIG::ConvierteDIB_Pal_32(int alpha) {
    TDibIG result;
    if (!GetBits() || !GetPallete() || !result.Crea(mem->width, mem->height, 32, 321)) return;
    std::array<uint32_t, 256> words;
    // The palette's own top byte is masked off before alpha goes in: 0x102030 with alpha 255
    // becomes 0xFF102030.
    for (size_t i = 0; i < 256; i++) words[i] = (mem->palette[i] & 0xFFFFFF) | uint32_t(alpha) << 24;
    for (int y = 0; y < mem->Rows(); y++) {
        const uint8_t* from = mem->Row(y);
        auto* to = reinterpret_cast<uint32_t*>(result.mem->Row(y));
        for (int x = 0; x < mem->width; x++) to[x] = words[size_t(GetColorIndexLine(from, x, mem->bits))];
    }
    TakePixels(result);
}

// ---- Greys

void TDibIG::Crea_Paleta_Grises() {
    if (!GetPallete()) return;
    int n = mem->num_colors;
    if (n == 2) {
        mem->palette[0] = 0, mem->palette[1] = 0xFFFFFF;
    } else if (n >= 4) {
        // With 16 colours the step is 16 and the last entry is 240; with 256 the step is 1 and the
        // last is 255.
        for (int i = 0; i < n; i++) mem->palette[i] = Grey(i * (256 / n) & 255, 0);
    }
}

// Pixels of 32 bits are changed in place and keep their alpha byte. Other depths go through the
// overload below and may come back with another depth, 24 bits as 8 for instance.
void TDibIG::ConvertDIB_Grises() {
    if (Bits_Per_Pixel() != 32) {
        TDibIG result;
        if (ConvertDIB_Grises(result)) TakePixels(result);
        return;
    }
    if (!GetBits()) return;
    Deletea_Textura();
    for (int y = 0; y < mem->Rows(); y++) {
        auto* p = reinterpret_cast<uint32_t*>(mem->Row(y));
        for (int x = 0; x < mem->width; x++) p[x] = Grey(TColorIG(p[x]).MediaGris(), p[x]);
    }
}

// The depth of the result follows the source: 32 bits stay 32, 16 bits with an alpha plane stay 16
// so that the plane still applies, and the rest become 8 bits with 256 greys.
bool TDibIG::ConvertDIB_Grises(TDibIG& result) const {
    if (!GetBits()) return false;
    bool words = mem->bits == 16 && transparency;
    int bits = mem->bits == 32 ? 32 : words ? 16 : 8;
    int code = bits == 32 ? GetNumColorsPallete() : words ? 565 : 0;
    if (!result.Crea(mem->width, mem->height, bits, code)) return false;
    if (bits == 32) {
        for (int y = 0; y < mem->Rows(); y++) {
            auto* from = reinterpret_cast<const uint32_t*>(mem->Row(y));
            auto* to = reinterpret_cast<uint32_t*>(result.mem->Row(y));
            for (int x = 0; x < mem->width; x++) to[x] = Grey(TColorIG(from[x]).MediaGrisQuick(), from[x]);
        }
        return true;
    }
    if (bits == 8) {
        // Crea returns early when result already has this size and depth, keeping its old palette,
        // so the greys are set again here; pixel values can then serve directly as indexes.
        result.mem->SetPalette(nullptr, 256);
        result.Crea_Paleta_Grises();
    }
    Each_Pixel(*this, [&](int x, int y) {
        int grey = TDibIG::GetPixel(x, y).MediaGrisQuick();
        result.SetPixel(x, y, words ? TColorIG(grey, grey, grey).Col16bits(565) : grey);
    });
    if (!words) return true;
    result.CreaAlphaBuffer();
    if (!result.transparency) return false;
    std::memcpy(result.transparency.get(), transparency.get(),
                size_t(AlphaLineBytes()) * size_t(mem->Rows()));
    result.premultiplied = premultiplied;
    return true;
}

bool TDibIG::EsSoloGrises() const {
    if (!GetBits()) return false;
    // Shifting by 8 lines each byte up with its neighbour, so the low 16 bits are zero just when
    // the three colour bytes agree. 0xFF404040 passes whatever its top byte, 0x404140 does not.
    auto grey = [](uint32_t c) { return ((c ^ c >> 8) & 0xFFFF) == 0; };
    // This judges the palette and not the pixels: a colour entry that no pixel uses still makes
    // the answer false.
    if (mem->bits <= 8) return std::all_of(&mem->palette[0], &mem->palette[size_t(mem->num_colors)], grey);
    if (mem->bits != 32) return false;
    for (int y = 0; y < mem->Rows(); y++) {
        auto* row = reinterpret_cast<const uint32_t*>(mem->Row(y));
        if (!std::all_of(row, row + mem->width, grey)) return false;
    }
    return true;
}

// ---- Reducing to a palette

int TDibIG::IndexColorPal(uint32_t color, bool nearest) const {
    // An exact match compares all 32 bits and yields the first of equal entries. Without one, the
    // answer is 0 unless nearest is set, so 0 can also mean "not found".
    const uint32_t* palette = GetPallete();
    if (!palette) return color != 0;
    const uint32_t* end = palette + mem->num_colors;
    if (const uint32_t* equal = std::find(palette, end, color); equal != end) return int(equal - palette);
    if (!nearest) return 0;
    // Distance is the sum of the differences of the three colour bytes, ignoring the top one:
    // 0x102030 and 0x122031 are 3 apart. On a tie the earlier entry wins.
    auto distance = [color](uint32_t c) {
        auto byte = [&](int shift) { return std::abs(int(c >> shift & 255) - int(color >> shift & 255)); };
        return byte(0) + byte(8) + byte(16);
    };
    int best = 0, least = INT32_MAX;
    for (const uint32_t* c = palette; c != end; c++) {
        int d = distance(*c);
        if (d < least) least = d, best = int(c - palette);
    }
    return best;
}

bool TDibIG::ConvertDIB_a_Paleta(int bits, int count, const uint32_t* palette, TMatrizDibPaleta* table) {
    TDibIG result;
    if (!GetBits() || bits > 8 || !result.Crea(mem->width, mem->height, bits, count, palette)) return false;

    // Colours found before; the key of an unused place is no colour.
    struct Known {
        uint32_t color = ~0u;
        int index = 0;
    };
    std::vector<Known> known(4096);
    Each_Pixel(*this, [&](int x, int y) {
        uint32_t color = Blue_Lowest(TDibIG::GetPixel(x, y));
        // The top 12 bits of the product pick one of the 4096 places, so the shift and the size of
        // the vector must change together. A colour that lands on a taken place simply replaces
        // it.
        Known& k = known[(color * 0x9E3779B1u) >> 20];
        if (k.color != color) {
            // A negative answer means the table has no index yet. Indexes stored here belong to
            // this palette, so a table must not be shared between different palettes.
            int index = table ? table->IndexColorPal(color) : -1;
            if (index < 0) {
                index = result.IndexColorPal(color, true);
                if (table) table->SetIndexColorPal(color, index);
            }
            k = {color, index};
        }
        result.SetPixel(x, y, k.index);
    });
    TakePixels(result);
    return true;
}

uint32_t Mix4Colors(const uint32_t (&c)[4]) {
    uint32_t even = 0, odd = 0;
    // Taking alternate bytes leaves 8 free bits above each, enough for the sum of four, at most
    // 1020. Bytes 10, 20, 30 and 41 add up to 101 and give 25, rounded down.
    for (uint32_t v : c) even += v & 0xFF00FF, odd += v >> 8 & 0xFF00FF;
    return (even >> 2 & 0xFF00FF) | (odd >> 2 & 0xFF00FF) << 8;
}

// Averages blocks of 2 by 2 pixels at 24 or 32 bits, then returns to the former palette or 16-bit
// depth. An odd last row or column is dropped: 5 by 5 becomes 2 by 2.
void TDibIG::ReduceHalfSize(TMatrizDibPaleta* table) {
    if (!GetBits()) return;
    int bits = mem->bits, count = mem->num_colors;
    bool plane = bits == 16 && transparency, multiplied = premultiplied;
    std::unique_ptr<uint32_t[]> palette;
    if (bits <= 8) {
        // The palette is copied now because the conversion to 32 bits replaces the block that owns
        // it.
        palette = std::make_unique<uint32_t[]>(256);
        std::copy_n(mem->palette.get(), 256, palette.get());
    }
    if (bits == 48) ConvertDIB_48_24();
    if (mem->bits != 24) ConvertDIB_Bits(32);
    int size = mem->bits / 8;
    TDibIG half;
    if ((size != 3 && size != 4) ||
        !half.Crea(mem->width / 2, mem->height / 2, mem->bits, GetNumColorsPallete()))
        return;
    for (int y = 0; y < half.mem->Rows(); y++) {
        const uint8_t *upper = mem->Row(2 * y), *lower = mem->Row(2 * y + 1);
        uint8_t* to = half.mem->Row(y);
        for (int x = 0; x < half.mem->width; x++, upper += 2 * size, lower += 2 * size, to += size) {
            // Zeroed words let 3-byte pixels be averaged as 32-bit values without reading past the
            // end of a row.
            uint32_t c[4] = {};
            std::memcpy(&c[0], upper, size_t(size));
            std::memcpy(&c[1], upper + size, size_t(size));
            std::memcpy(&c[2], lower, size_t(size));
            std::memcpy(&c[3], lower + size, size_t(size));
            uint32_t mean = Mix4Colors(c);
            std::memcpy(to, &mean, size_t(size));
        }
    }
    TakePixels(half);
    if (bits <= 8)
        ConvertDIB_a_Paleta(bits, count, palette.get(), table);
    else if (plane)
        ConvertDIB_16xAlpha(multiplied);
    else if (bits == 16)
        ConvertDIB_Bits(16, -1);
}
