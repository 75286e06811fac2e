/*
 * Draws one 16-bit bitmap through a matrix onto another by way of a 32-bit canvas, which goes back
 * to 565 before it replaces the destination's pixels.
 */
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/software/TRasterizerZKV.h"

bool TDibIG::StretchDIBitsMatrix16(const TRectIG& dest_rect, const TRectIG& source_rect, TDibIG& dest,
                                   const TMatriz3& matrix) {
    if (!GetBits() || !dest.GetBits() || mem->bits != 16 || dest.mem->bits != 16) return false;
    TRasterizerZKV source;
    if (!source.InitEx(mem->width, mem->Rows(), 565, GetBits(), 16, nullptr, 0)) return false;
    TDibIG canvas;  // rasterizers draw 32 bits
    dest.ConvertDIB_16_32b(canvas);
    if (!canvas.GetBits()) return false;
    TRasterizerZKV16s raster;
    raster.Init16(canvas.mem->width, canvas.mem->Rows(), 321, canvas.GetBits());
    if (!raster.BltMatrix(dest_rect, source_rect, source, matrix, nullptr, 255)) return false;
    canvas.ConvertDIB_32_16(565);
    if (canvas.mem->bits != 16) return false;
    // Swapping last keeps dest's own block when drawing fails; canvas then frees the old one as it
    // goes out of scope.
    std::swap(dest.mem, canvas.mem);
    dest.Deletea_Textura();
    return true;
}
