// Depths of bitmaps and their alpha.
#include <cstring>

#include "base/CpuClones.h"
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/software/PixelRows.h"

// Row loops come in a version for newer processors too; the program picks one when it starts.
namespace {
CPU_CLONES("avx2") void Row_16_24(const uint16_t* from, uint8_t* to, int n) {
    for (int i = 0; i < n; i++, to += 3) {
        int v = from[i];
        // The fields move to the top of their bytes and the low bits stay 0, so full white becomes
        // 248, 252, 248.
        to[0] = uint8_t(v << 3), to[1] = uint8_t(v >> 3 & 0xFC), to[2] = uint8_t(v >> 8 & 0xF8);
    }
}

CPU_CLONES("avx2") void Row_555_24(const uint16_t* from, uint8_t* to, int n) {
    for (int i = 0; i < n; i++, to += 3) {
        int v = from[i];
        // Green has five bits here and red starts at bit 10; the top bit is ignored.
        to[0] = uint8_t(v << 3), to[1] = uint8_t(v >> 2 & 0xF8), to[2] = uint8_t(v >> 7 & 0xF8);
    }
}

// From pixels of 3 or 4 bytes.
template <int BYTES>
inline void Row_To_16(const uint8_t* from, uint16_t* to, int n) {
    for (int i = 0; i < n; i++, from += BYTES)
        to[i] = uint16_t((from[2] << 8 & 0xF800) | from[1] >> 2 << 5 | from[0] >> 3);
}

template <int BYTES>
inline void Row_To_555(const uint8_t* from, uint16_t* to, int n) {
    for (int i = 0; i < n; i++, from += BYTES)
        to[i] = uint16_t((from[2] << 7 & 0x7C00) | from[1] >> 3 << 5 | from[0] >> 3);
}

// The loops sit in inline templates so that each version of these wrappers can be built with its
// own instructions.
CPU_CLONES("avx2") void Row_24_16(const uint8_t* from, uint16_t* to, int n) { Row_To_16<3>(from, to, n); }
CPU_CLONES("avx2") void Row_32_16(const uint8_t* from, uint16_t* to, int n) { Row_To_16<4>(from, to, n); }

CPU_CLONES("avx2") void Row_32_24(const uint32_t* from, uint8_t* to, int n) {
    for (int i = 0; i < n; i++, to += 3)
        to[0] = uint8_t(from[i]), to[1] = uint8_t(from[i] >> 8), to[2] = uint8_t(from[i] >> 16);
}

CPU_CLONES("avx2") void Row_32_24_Over(const uint8_t* from, uint8_t* to, int n, int b, int g, int r) {
    for (int i = 0; i < n; i++, from += 4, to += 3) {
        // The weights add up to 256, so the results fit a byte. Alpha 0 gives exactly the
        // background, while alpha 255 still lets 1/256 of it in: 200 over 0 becomes 199.
        int a = from[3], rest = 256 - a;
        to[0] = uint8_t((from[0] * a + rest * b) >> 8);
        to[1] = uint8_t((from[1] * a + rest * g) >> 8);
        to[2] = uint8_t((from[2] * a + rest * r) >> 8);
    }
}

// Multiplies by alpha / 256, but leaves opaque pixels alone.
CPU_CLONES("avx2") void Row_Premultiply(uint32_t* p, int n) {
    for (int i = 0; i < n; i++) {
        uint32_t v = p[i], a = v >> 24;
        // 255 counts as 256, which makes the multiplication and the shift cancel out for opaque
        // pixels.
        a += a == 255;
        // Red and blue share one multiplication: they are 16 bits apart and 255 * 256 still fits
        // in 16 bits, so neither disturbs the other. Alpha itself is put back unchanged.
        p[i] = ((v & 0xFF00FF) * a >> 8 & 0xFF00FF) | ((v & 0xFF00) * a >> 8 & 0xFF00) | (v & 0xFF000000);
    }
}

CPU_CLONES("avx2") void Row_Swap_32(uint32_t* p, int n) {
    for (int i = 0; i < n; i++) p[i] = (p[i] & 0xFF00FF00) | (p[i] >> 16 & 0xFF) | (p[i] & 0xFF) << 16;
}

// Fields of 5 and 6 bits that were multiplied by alpha / 256, widened to what they were before.
struct Undone565 {
    // The first index is alpha, the second the field as stored in the pixel.
    uint8_t five[256][32] = {}, six[256][64] = {};

    Undone565() {
        auto byte = [](int v) { return uint8_t(std::min(v, 255)); };
        for (int a = 1; a < 256; a++) {
            // This is the field widened to a byte, v * 8, times 256 / a. A field of 10 with alpha
            // 128 gives 80 * 2 = 160. Fields too large for their alpha are held at 255.
            for (int v = 0; v < 32; v++) five[a][v] = byte((v << 11) / a);
            for (int v = 0; v < 64; v++) six[a][v] = byte((v << 10) / a);
        }
        // Alpha 0 can't be divided by, so those fields are only widened. The second half of the
        // loop writes the same values to `five` again, since the byte drops the extra bit.
        for (int v = 0; v < 64; v++) five[0][v & 31] = uint8_t(v << 3), six[0][v] = uint8_t(v << 2);
    }
    uint32_t operator()(uint32_t v, int alpha) const {
        // The topmost field is used as an index without a mask, so v must not exceed 16 bits, nor
        // alpha 255.
        return five[alpha][v & 31] | uint32_t(six[alpha][v >> 5 & 63]) << 8 |
               uint32_t(five[alpha][v >> 11]) << 16 | uint32_t(alpha) << 24;
    }
};

// Calls f(from, to, width) for each row of two bitmaps of the same size.
template <class From, class To, class F>
void Each_Row(const TDibIG& from, TDibIG& to, F f) {
    // Rows and width are taken from `from`; `to` must have at least as many.
    for (int y = 0; y < from.mem->Rows(); y++)
        f(reinterpret_cast<const From*>(from.mem->Row(y)), reinterpret_cast<To*>(to.mem->Row(y)),
          from.mem->width);
}

template <class Pixel, class F>
void Each_Row(TDibIG& dib, F f) {
    for (int y = 0; y < dib.mem->Rows(); y++) f(reinterpret_cast<Pixel*>(dib.mem->Row(y)), dib.mem->width);
}

// The converters below begin with this test, so they do nothing at another depth or without
// pixels.
bool Has(const TDibIG& dib, int bits) { return dib.GetBits() && dib.mem->bits == bits; }

bool Create_Like(TDibIG& result, const TDibIG& dib, int bits, int code) {
    // The height keeps its sign, so both bitmaps store their rows in the same direction and can be
    // walked together.
    return result.Crea(dib.mem->width, dib.mem->height, bits, code);
}

// Passed to Crea as its code, to carry the order of red and blue over to the new bitmap.
int Order(const TDibIG& dib) { return dib.blue_first ? 321 : 123; }
}  // namespace

void TDibIG::ConvertDIB_Bits(int bits, int code) {
    // ConvertDIB_16xAlpha calls this method with the same lock held, so the lock must let one
    // thread enter twice.
    TCriticalSectionZKVEntra lock(crit_dib);
    int now = Bits_Per_Pixel();
    if (!GetBits() || (bits != 16 && bits != 24 && bits != 32)) return;
    if (now <= 8) {
        // Colours from a palette become opaque, as do those of 24 bits further down.
        if (bits == 32) return ConvierteDIB_Pal_32(255);
        TDibIG result;
        ConvierteDIB_Pal_24o16(result, bits, code);
        if (result.GetBits()) TakePixels(result);
    } else if (now == 16 && bits == 16 && code == 555) {
        Each_Row<uint16_t>(*this, [](uint16_t* p, int n) {
            // From 565 to 555 in place: the shift drops the lowest bit of green and blue stays
            // where it is. The pixels are taken to be 565, so this must not be run twice on one
            // picture.
            for (int i = 0; i < n; i++) p[i] = uint16_t((p[i] >> 1 & 0x7FE0) | (p[i] & 0x1F));
        });
    } else if (now == 16 && bits != 16) {
        bits == 24 ? ConvertDIB_16_24(code) : ConvertDIB_16_32();
    } else if (now == 24 && bits != 24) {
        bits == 16 ? ConvertDIB_24_16(code) : ConvertDIB_24_32(255);
    } else if (now == 32 && bits != 32) {
        bits == 16 ? ConvertDIB_32_16(code) : ConvertDIB_32_24();
    }
}

void TDibIG::ConvertDIB_16_24(int code) {
    TDibIG result;
    // The new pixels are built apart and taken only when complete; if Crea fails, the picture
    // stays as it was. The other conversions work the same way.
    if (!Has(*this, 16) || !Create_Like(result, *this, 24, 0)) return;
    Each_Row<uint16_t, uint8_t>(*this, result, code == 555 ? Row_555_24 : Row_16_24);
    TakePixels(result);
}

void TDibIG::ConvertDIB_24_16(int code) {
    TDibIG result;
    // Without a code the result is 565.
    if (!Has(*this, 24) || !Create_Like(result, *this, 16, code == -1 ? 565 : code)) return;
    Each_Row<uint8_t, uint16_t>(*this, result, code == 555 ? Row_To_555<3> : Row_24_16);
    TakePixels(result);
}

void TDibIG::ConvertDIB_32_16(int code, const TColorIG*) {
    TDibIG result;
    if (!Has(*this, 32) || !Create_Like(result, *this, 16, 0)) return;
    // Alpha is left behind here. ConvertDIB_16xAlpha saves it in a plane before it calls this.
    Each_Row<uint8_t, uint16_t>(*this, result, code == 555 ? Row_To_555<4> : Row_32_16);
    TakePixels(result);
}

void TDibIG::ConvertDIB_24_32(int alpha) {
    TDibIG result;
    if (!Has(*this, 24) || !Create_Like(result, *this, 32, Order(*this))) return;
    Each_Row<uint8_t, uint32_t>(*this, result,
                                [a = uint32_t(alpha & 255) << 24](const uint8_t* from, uint32_t* to, int n) {
                                    Row_24_32(from, to, n, a);
                                });
    TakePixels(result);
}

void TDibIG::ConvertDIB_32_24(const TColorIG* background) {
    TDibIG result;
    if (!Has(*this, 32) || !Create_Like(result, *this, 24, Order(*this))) return;
    // With a background the pixels are blended over it by their alpha; without one the alpha byte
    // is just cut off.
    if (background)
        Each_Row<uint8_t, uint8_t>(*this, result, [c = *background](const uint8_t* from, uint8_t* to, int n) {
            Row_32_24_Over(from, to, n, c.Blue(), c.Green(), c.Red());
        });
    else
        Each_Row<uint32_t, uint8_t>(*this, result, Row_32_24);
    TakePixels(result);
}

void TDibIG::ConvertDIB_16_32() {
    // Built at the first call and shared by all pictures from then on.
    static const Undone565 undone;
    TDibIG result;
    if (!Has(*this, 16) || !Create_Like(result, *this, 32, 0)) return;
    const uint8_t* plane = transparency.get();
    Each_Row<uint16_t, uint32_t>(*this, result, [&](const uint16_t* from, uint32_t* to, int n) {
        // Without a plane every pixel is opaque.
        if (!plane) return Row_16_32(from, to, n, 0xFF000000);
        if (premultiplied) {
            // The plane holds transparency, so alpha is 255 minus it. Widening and dividing happen
            // in one look-up, before the lower bits are lost.
            for (int i = 0; i < n; i++) to[i] = undone(from[i], 255 - plane[i]);
        } else {
            Row_16_32(from, to, n, 0);
            for (int i = 0; i < n; i++) to[i] |= uint32_t(255 - plane[i]) << 24;
        }
        // Rows of the plane can be longer than the picture is wide, so the step is their full
        // length. This relies on Each_Row going through the rows in order.
        plane += AlphaLineBytes();
    });
    TakePixels(result);
    // The division above has undone the multiplication, so the flag must go too, or
    // Cancel_PreMultiplied would divide again.
    premultiplied = false;
}

void TDibIG::ConvertDIB_16_32b_c(int count, const uint16_t* from, uint32_t* to) {
    Row_16_32(from, to, count, 0);
}

void TDibIG::ConvertDIB_16_32b(TDibIG& result) const {
    if (!Has(*this, 16)) return;
    if (!result.GetBits() && !Create_Like(result, *this, 32, 0)) return;
    // A result that already has pixels is reused, but only with 32 bits and the same size;
    // otherwise it is left alone. Its alpha becomes 0.
    if (!Has(result, 32) || result.mem->width != mem->width || result.mem->Rows() != mem->Rows()) return;
    Each_Row<uint16_t, uint32_t>(
        *this, result, [](const uint16_t* from, uint32_t* to, int n) { Row_16_32(from, to, n, 0); });
}

void TDibIG::ConvertDIB_48_24() {
    TDibIG result;
    if (!Has(*this, 48) || !Create_Like(result, *this, 24, Order(*this))) return;
    Each_Row<uint8_t, uint8_t>(*this, result, [](const uint8_t* from, uint8_t* to, int n) {
        // Each colour is a word of 16 bits, low byte first, so bytes 1, 3 and 5 are the high
        // halves. Reading them from the end also turns the order of the colours round.
        for (int i = 0; i < n; i++, from += 6, to += 3) to[0] = from[5], to[1] = from[3], to[2] = from[1];
    });
    TakePixels(result);
}

// ---- Alpha

void TDibIG::CreaAlphaBuffer() {
    transparency = nullptr;
    if (!mem) return;
    transparency.reset(
        static_cast<uint8_t*>(Memory::NewZeros(size_t(AlphaLineBytes()) * size_t(mem->Rows()))));
    // The zeros of a new plane mean opaque; only 32 bits have alphas to fill in. If there was no
    // memory, the plane stays null, which callers check.
    if (transparency && mem->bits == 32) Rellena_alphas(transparency.get(), true);
}

void TDibIG::Rellena_alphas(uint8_t* buffer, bool transparency) const {
    if (!Has(*this, 32)) return;
    // XOR with 255 turns alpha into transparency, 64 into 191; with 0 it copies. The buffer needs
    // AlphaLineBytes() for each row.
    int flip = transparency ? 255 : 0;
    for (int y = 0; y < mem->Rows(); y++, buffer += AlphaLineBytes()) {
        const uint8_t* row = mem->Row(y);
        for (int x = 0; x < mem->width; x++) buffer[x] = uint8_t(row[4 * x + 3] ^ flip);
    }
}

void TDibIG::Set_PreMultiplied(bool) {
    // Multiplying twice would darken the colours, so the flag guards against it. It is set at
    // every depth, also where there is no alpha to multiply by.
    if (premultiplied) return;
    premultiplied = true;
    if (Has(*this, 32)) return Each_Row<uint32_t>(*this, Row_Premultiply);
    if (!Has(*this, 16) || !transparency) return;
    const uint8_t* plane = transparency.get();
    Each_Row<TColorIG16>(*this, [&](TColorIG16* p, int n) {
        for (int i = 0; i < n; i++) p[i].MultiplicaPor8(255 - plane[i]);
        plane += AlphaLineBytes();
    });
}

void TDibIG::Cancel_PreMultiplied() {
    if (!premultiplied) return;
    premultiplied = false;
    if (Has(*this, 32)) {
        Each_Row<uint32_t>(*this, [](uint32_t* p, int n) {
            for (int i = 0; i < n; i++) {
                // Alpha 0 can't be divided by, and opaque pixels were never changed.
                if (p[i] < 1u << 24 || p[i] >= 255u << 24) continue;
                TColorIG color = p[i];
                color.Cancel_Premultiplied();
                p[i] = color.color;
            }
        });
    } else if (Has(*this, 16) && transparency) {
        const uint8_t* plane = transparency.get();
        Each_Row<TColorIG16>(*this, [&](TColorIG16* p, int n) {
            for (int i = 0; i < n; i++) p[i].DividePor8(255 - plane[i]);
            plane += AlphaLineBytes();
        });
    }
}

void TDibIG::ConvertDIB_16xAlpha(bool premultiply) {
    TCriticalSectionZKVEntra lock(crit_dib);
    // Without any alpha to keep, this is a plain conversion to 565.
    if (!Has(*this, 32) && !(Has(*this, 16) && transparency)) return ConvertDIB_Bits(16, 565);
    premultiply ? Set_PreMultiplied() : Cancel_PreMultiplied();
    if (mem->bits == 16) return;
    CreaAlphaBuffer();
    // The plane is filled from the words of 32 bits, so it must be made before they are converted.
    // It waits in a local variable while the pixels are replaced.
    TBytesDib plane = std::move(transparency);
    if (!plane) return;
    ConvertDIB_32_16(565);
    // Put back only if the conversion worked; otherwise the picture still has its alpha in the
    // words.
    if (mem->bits == 16) transparency = std::move(plane);
}

void TDibIG::Invierte_Rojo_Azul() {
    for (TDibIG& strip : strips) strip.Invierte_Rojo_Azul();
    // A picture in strips is done after its strips. Below 24 bits there are no separate bytes to
    // swap.
    if (strips.Numero() || !GetBits() || mem->bits < 24) return;
    if (mem->bits == 32) return Each_Row<uint32_t>(*this, Row_Swap_32);
    if (mem->bits == 48)
        return Each_Row<uint16_t>(*this, [](uint16_t* p, int n) {
            for (uint16_t* end = p + 3 * n; p < end; p += 3) std::swap(p[0], p[2]);
        });
    Each_Row<uint8_t>(*this, [](uint8_t* p, int n) {
        for (uint8_t* end = p + 3 * n; p < end; p += 3) std::swap(p[0], p[2]);
    });
}
