/*
 * Maps the pixels of one zoom level to cells and back, and answers for single pixels. Zones become
 * ranges of columns and rows by dividing by the viewer's block size; painting goes on to PaintZone
 * unless a flat picture would need too many cells. Pixel questions find their cell in the viewer's
 * cache, or in a memo of the last one, and read the cell's image. A level uses its viewer even
 * while it is destroyed, so the viewer must outlive it.
 */
#include "maps/raster/TLevelRaster_BASE.h"

#include "files/translations/TIdiomaDef.h"
#include "maps/raster/CellPixels.h"
#include "maps/raster/TCacheCeldas_BASE.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "maps/raster/ZonePainter.h"

namespace {

// Counted up before use, so the first level gets 1 and the 0 of an empty memo matches none.
std::atomic<unsigned> lastLevelId = 0;

int CellsAlong(int pixels, int block) { return (std::abs(pixels) - 1) / block + 1; }

}  // namespace

TLevelRaster_BASE::TLevelRaster_BASE(TVisorVarnoGPSFormat_BASE& viewer, int number, int width, int height)
    : visor(&viewer),
      id_level(++lastLevelId),
      num_level(number),
      escala(std::ldexp(1.0, number)),
      width(width),
      height(height),
      ncells_x(CellsAlong(width, viewer.block_ancho)),
      ncells_y(CellsAlong(height, viewer.block_alto)) {}

TLevelRaster_BASE::~TLevelRaster_BASE() {
    if (visor->CacheCeldas) visor->CacheCeldas->VaciaCapa(*this);
}

TRectIG TLevelRaster_BASE::CellRange(const TRectIGd& zone) const {
    const auto first = [](double pixel, int block) { return std::max(TruncInt(pixel / block), 0); };
    // The far edge isn't part of the zone: with blocks of 64, one that ends at 128 ends in cell 1.
    // For a zone past the image the first cell exceeds the last, and the range is empty.
    const auto last = [](double pixel, int block, int count) {
        return std::clamp(TruncInt(std::ceil(pixel / block)), 0, count) - 1;
    };
    return {first(zone.left, visor->block_ancho), first(zone.bottom, visor->block_alto),
            last(zone.right, visor->block_ancho, ncells_x), last(zone.top, visor->block_alto, ncells_y)};
}

// Measured from the full image and rounded up, as the level's own size loses the odd pixel when
// halved. A width of 1001 at level 2 is 251 pixels, so column 3 with blocks and tiles of 64 keeps
// 251 - 192 = 59.
TSizeIG TLevelRaster_BASE::SizeInside(int column, int row) const {
    const auto inside = [&](int whole, int index, int block, int tile) {
        return int(
            std::clamp(std::ceil(std::abs(whole) / escala) - double(index) * block, 1.0, double(tile)));
    };
    return {inside(visor->width, column, visor->block_ancho, visor->tile_ancho),
            inside(visor->height, row, visor->block_alto, visor->tile_alto)};
}

TMatriz3 TLevelRaster_BASE::CalculaSubmatrizCelda(int column, int row, const vector2D& pixelSize) const {
    TMatriz3 matrix;
    matrix.Set_Fila(0, {escala * pixelSize.x, 0, escala * column * visor->block_ancho});
    matrix.Set_Fila(1, {0, escala * pixelSize.y, escala * row * visor->block_alto});
    return matrix;
}

bool TLevelRaster_BASE::TooManyCells(const TRectIGd& zone, const TParamsSubTDib& params) const {
    const bool forced = params.nivel_forzado && *params.nivel_forzado >= 0;
    // A picture that waits for its cells is held to the limit just when its level is forced.
    if (!params.idc || params.modo_3d || (!params.multithread && !forced)) return false;
    const TRectIG range = CellRange(zone);
    // Counted in floating point, since the product for a huge range could overflow an int. 32 by
    // 32 cells still pass.
    return range.Ancho() >= 0 && (range.Ancho() + 1.0) * (range.Alto() + 1.0) > kMaxCellsPainted;
}

bool TLevelRaster_BASE::Lee_Zona_Ex(const TRectIGd& zone, const TRectIG& dest, TParamsSubTDib& params) {
    if (TooManyCells(zone, params)) {
        params.texto_error = PtrIdiomaDef->Mapas[22506];  // "This area is too large for so much detail."
        return false;
    }
    return PaintZone(*this, zone, dest, params);
}

TColorIG TLevelRaster_BASE::GetPixel(int x, int y) {
    if (x < 0 || y < 0) return {};
    TParamsSubTDib params;
    params.multithread = false;
    TBlockerCelda blocker;
    TCeldaRaster_BASE* cell = visor->CacheCeldas->Busca_o_Crea(*this, y / visor->block_alto,
                                                               x / visor->block_ancho, params, blocker);
    const TDibIG* image = cell ? cell->GetDibFiltered(nullptr, TCeldaRaster_BASE::kFiltered) : nullptr;
    if (!image) return {};
    const TPointIG pixel = cell->ImagePixel(x, y);
    return ColourAt(*image, pixel.x, pixel.y);
}

int TLevelRaster_BASE::GetPixelIndex(int x, int y, Missing missing, TBlockerCeldaCelda* memo,
                                     TMonitorProc* monitor) {
    constexpr int kNoSample = TVisorVarnoGPSFormat_Cache::kNoSample;
    if (x < 0 || y < 0) return kNoSample;
    const int column = visor->exp_ancho ? x >> visor->exp_ancho : x / visor->block_ancho;
    const int row = visor->exp_alto ? y >> visor->exp_alto : y / visor->block_alto;

    TBlockerCelda blocker;
    // The memo may come from another level, so its level is compared before its column and row.
    TCeldaRaster_BASE* cell = memo && memo->id_level == id_level ? memo->celda : nullptr;
    if (!cell || cell->cx != column || cell->cy != row) {
        if (missing == Missing::Ignore) {
            cell = visor->CacheCeldas->Busca(*this, row, column, blocker, false);
        } else {
            TParamsSubTDib params;
            params.multithread = missing == Missing::Request;
            params.monitor = monitor;
            cell = visor->CacheCeldas->Busca_o_Crea(*this, row, column, params, blocker);
        }
        if (!cell || !cell->leida) return kNoSample;
        if (memo && memo->guardar) {
            // The memo takes over the blocker of the new cell; the former one passes to the local
            // blocker, which ends with this call.
            std::swap(memo->blocker.celda, blocker.celda);
            memo->celda = cell;
            memo->id_level = id_level;
        }
    }

    if (cell->textura_directa) {
        // Row times block width plus column, by shifts and masks, so both sides must be powers of
        // two. With blocks of 256, pixel (300, 2) is at 2 * 256 + 44 = 556.
        const int index = (y & (visor->block_alto - 1)) << visor->exp_ancho | (x & (visor->block_ancho - 1));
        return reinterpret_cast<const int16_t*>(cell->dib.GetBits())[index];
    }
    const TPointIG pixel = cell->ImagePixel(x, y);
    if (pixel.x >= cell->dib.Width() || pixel.y >= std::abs(cell->dib.Height())) return kNoSample;
    const int sample = cell->dib.GetPixelIndex(pixel.x, pixel.y);
    // 16-bit samples are signed: 65535 is returned as -1.
    return cell->dib.Bits_Per_Pixel() == 16 ? int16_t(sample) : sample;
}
