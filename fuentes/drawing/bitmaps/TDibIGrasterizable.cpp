/*
 * Keeps a 32-bit bitmap and the rasterizer that writes into its memory in step. Crea makes or
 * reuses the pixels and ends in Prepare, which must run again once something else has replaced or
 * converted them.
 */
#include "drawing/bitmaps/TDibIGrasterizable.h"

#include "drawing/software/TRasterizerZKV.h"

TDibIGrasterizable::TDibIGrasterizable() = default;
TDibIGrasterizable::~TDibIGrasterizable() = default;

bool TDibIGrasterizable::Crea(int width, int height) {
    height = std::abs(height);
    const bool same = GetBits() && Width() == width && std::abs(Height()) == height && Bits_Per_Pixel() == 32;
    return (same || TDibIG::Crea(width, -height, 32, 321)) && Prepare();
}

bool TDibIGrasterizable::Prepare() {
    if (!GetBits()) return false;
    if (Bits_Per_Pixel() != 32) ConvertDIB_Bits(32);
    SetYDirection(false);
    if (!GetBits() || Bits_Per_Pixel() != 32) return false;
    if (!rasterizer) rasterizer = std::make_unique<TRasterizerZKV16s>();
    // The rasterizer holds the bare address of the pixels, so new memory or another size needs
    // Init16 again.
    if (rasterizer->pixels != reinterpret_cast<uint32_t*>(GetBits()) || rasterizer->width != Width() ||
        rasterizer->height != -Height())
        rasterizer->Init16(Width(), -Height(), 321, GetBits());
    return true;
}
