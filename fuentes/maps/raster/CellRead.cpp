/*
 * Fetches the image of one raster cell. The constructor copies what is needed out of the cell, its
 * level and its viewer, and Run touches none of the three again. Run tries the disk cache, asks
 * the source when that gives nothing, and then cuts the image to the part that lies inside the
 * map. The outcome stays in the public fields, to be taken once Run has returned.
 */
#include "maps/raster/CellRead.h"

#include "base/TRegistra.h"
#include "maps/raster/CellPixels.h"
#include "maps/raster/TCeldaRaster_BASE.h"
#include "maps/raster/TDiskCacheRaster.h"
#include "maps/raster/TLevelRaster_BASE.h"
#include "maps/raster/TVisorVarnoGPSFormat_BASE.h"

namespace {

constexpr unsigned kSlowReadMs = 10000;

// How many pixels of the level a side of an image stands for.
int Covered(int image, int tile, int inside, bool cutBorders) {
    // Take a tile of 256 with 100 inside: an image of 256, or of 99 to 101, counts one to one. One
    // of 128 stands for 100 when borders are cut, else for the whole 256.
    if (image == tile || std::abs(image - inside) <= 1) return image;
    return cutBorders ? inside : tile;
}

}  // namespace

CellRead::CellRead(const TCeldaRaster_BASE& cell, char colourMode)
    : source(cell.visor->fuente),
      viewerName_(cell.visor->nombre),
      sourceMark_(cell.visor->sourceMark),
      level_(cell.level->num_level),
      column_(cell.cx),
      row_(cell.cy),
      viewerHeight_(cell.visor->height),
      diskCache_(cell.visor->usa_cache_disco),
      cutBorders_(cell.visor->BordesRecortados()),
      unmixed_(cell.visor->HasTransparentColour()),
      colourMode_(colourMode),
      tile_{cell.visor->tile_ancho, cell.visor->tile_alto},
      inside_(cell.level->SizeInside(cell.cx, cell.cy)) {
    const double across = cell.visor->block_ancho * cell.level->escala;
    const double down = cell.visor->block_alto * cell.level->escala;
    // The right edge of column 1 and the left edge of column 2 come from the same product, so
    // rounding leaves neither gap nor overlap between cells.
    rect_origen = {TruncInt(column_ * across), TruncInt(row_ * down), TruncInt((column_ + 1) * across),
                   TruncInt((row_ + 1) * down)};
}

bool CellRead::Run(TMonitorProc& monitor) {
    const unsigned start = GetTickCount();
    bool read = false;
    try {
        TStringNomFitx cacheName;
        read = diskCache_ &&
               DiskCacheRaster.ReadFile(viewerName_, sourceMark_, level_, column_, row_, image, cacheName,
                                        viewerHeight_) &&
               image.GetBits();
        read = read || ReadSource(monitor, diskCache_ ? &cacheName : nullptr);
        if (read) FitToCell();
    } catch (...) {
        read = false;
    }
    if (!read && !error.strlen()) error = "Error Reading Tile Image";
    // The unsigned difference stays right when the tick count wraps around to 0.
    if (const unsigned took = GetTickCount() - start; took > kSlowReadMs)
        RegistraComun(DString("::Lee_Raster_2  End dt=") << took, true);
    return read;
}

bool CellRead::ReadSource(TMonitorProc& monitor, TStringNomFitx* cacheName) {
    // Drops what an unsuccessful read from the cache may have left.
    image.Deletea();
    TParamsSubTDib params;
    params.dib = &image;
    params.monitor = &monitor;
    params.multithread = false;
    params.modo_color = colourMode_;
    params.fitx_cache = cacheName;
    params.zone_flag = unmixed_;
    if (!source->Lee_Zona_Ex(rect_origen, TRectIG({0, 0}, tile_), params) || !image.GetBits() ||
        !image.Width() || !image.Height()) {
        error = params.texto_error;
        return false;
    }
    image.SetYDirection(viewerHeight_ > 0);
    fromSource = true;
    sourceNumber = params.dato_fuente;
    if (params.guardado_cache && cacheName) DiskCacheRaster.NewFile(*cacheName, sourceMark_, &monitor);
    return true;
}

// Cuts off what lies beyond the image.
void CellRead::FitToCell() {
    // `{}` is the default format, 24 bits. When the conversion fails the deeper image is kept.
    if (image.Bits_Per_Pixel() > 32) {
        TDibIG plain;
        if (ConvertPixels(image, {}, plain)) image.Swap(plain);
    }
    const int width = image.Width(), height = std::abs(image.Height());
    // Level pixels per image pixel: 128 pixels for a tile of 256 give 2, and with 100 inside,
    // ceil(100 / 2) = 50 columns are kept. The clamp leaves at least one.
    pixelSize = {double(Covered(width, tile_.cx, inside_.cx, cutBorders_)) / width,
                 double(Covered(height, tile_.cy, inside_.cy, cutBorders_)) / height};
    const TRectIG kept(0, 0, std::clamp(int(std::ceil(inside_.cx / pixelSize.x)), 1, width),
                       std::clamp(int(std::ceil(inside_.cy / pixelSize.y)), 1, height));
    if (kept.right == width && kept.bottom == height) return;
    TDibIG part;
    if (image.Genera_SubTdib_dir(kept, kept, part)) image.Swap(part);
}
