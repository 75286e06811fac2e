/*
 * Fills the table DrawingHooks with functions that make readers, save the format and code
 * elevation tiles, so that drawing code can call them through the table without naming their
 * classes.
 */
#include "maps/RasterHooks.h"

#include "dem3d/gridfiles/Dem9.h"
#include "drawing/DrawingHooks.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "maps/rmap/TVisorVarnoGPSFormat.h"
#include "maps/tilesets/TRasterFileTilesMultLayer.h"

namespace {

using Reader = TDrawingHooks::ReaderPtr;

Reader OpenTiledSet(const TStringNomFitx& name, TItemXML* description, DString& error) {
    auto set = std::make_unique<TRasterFileTilesMultLayer>();
    // An XML description, if given, is opened in place of the file. On failure the set is freed
    // and `error` tells why.
    if (description ? set->Abre_xml(*description, name, error) : set->Abre(name, error)) return set;
    return nullptr;
}

}  // namespace

void InstallRasterHooks() {
    static std::once_flag installed;
    std::call_once(installed, [] {
        DrawingHooks.NewRmapReader = []() -> Reader { return std::make_unique<TVisorVarnoGPSFormat>(); };
        DrawingHooks.Guarda_Formato_VarnoGPS = Guarda_Formato_VarnoGPS;
        DrawingHooks.OpenTiles = OpenTiledSet;
        DrawingHooks.DecodificaDEM9 = [](const uint8_t* bytes, int count, TDibIG& tile) {
            // A negative count becomes 0; cast to size_t as it is, it would become a huge length.
            return DecodificaDEM9({bytes, size_t(std::max(count, 0))}, tile) == DEM9_Decoded;
        };
        DrawingHooks.CompressDem9 = [](const TDibIG& tile, std::vector<uint8_t>& bytes) {
            TDem9Compresor packer;
            const bool packed = packer.Comprime(tile);
            // The output is handed over even when packing failed, so the caller must go by the
            // result.
            bytes = std::move(packer.output);
            return packed;
        };
        DrawingHooks.NewCellCache = [](Reader source, const CellCacheParams& params) -> Reader {
            return std::make_unique<TVisorVarnoGPSFormat_Cache>(std::move(source), params);
        };
    });
}
