/*
 * Finds a cell's roof picture by using the cell's level, column and row as those of a tile in the
 * raster's own cache.
 */
#include "vectormaps/paint/RoofPictures.h"

#include "drawing/bitmaps/TParamsSubTDib.h"
#include "maps/raster/TCacheCeldas_BASE.h"
#include "maps/raster/TCeldaRaster_BASE.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"

bool RoofPictures::Open(const TStringNomFitx& file, DString& error) {
    return raster_.Lee(file, error, nullptr, "/forcetiles");
}

TDibIG* RoofPictures::OfCell(int level, int column, int row, TBlockerCelda& holder) {
    auto* viewer = dynamic_cast<TVisorVarnoGPSFormat_Cache*>(raster_.largeImage);
    // A raster without such a cache, or with fewer levels, has no picture.
    if (!viewer || level >= viewer->GetNumLevels()) return nullptr;
    TParamsSubTDib params;
    params.multithread = true;
    TCeldaRaster_BASE* tile =
        viewer->CacheCeldas->Busca_o_Crea(*viewer->Level(level), row, column, params, holder);
    // A tile still being read gives null, so callers must ask again.
    return tile && tile->leida ? tile->GetDibFiltered(nullptr, TCeldaRaster_BASE::kFiltered) : nullptr;
}
