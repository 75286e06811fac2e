// Maps from tile servers whose addresses end in ZOOM/COLUMN/ROW.png.
#include "plugins/common/Host.h"
#include "plugins/web/WebMap.h"

namespace {

// Builds the address of a tile from the definition's WEB text and downloads it. Read must succeed
// before Zone, which uses the server and finest zoom that it sets.
class TDatosWebMapsO : public WebMap {
public:
    bool Read(const std::string& path, std::string& error) override {
        if (!definition.Read(path, kImpSection, error)) return false;
        if (definition.Lacks("WEB")) return Fail(error, "error reading file: " + path);
        server_ = definition.Text("WEB");
        // Zone counts down from this: with 18, level 0 asks for zoom 18 and level 3 for zoom 15.
        finestZoom_ = definition.Integer("MAXZOOMLEVEL");
        format = definition.Text("FORMAT", "png");
        bitsPerPixel = 8;
        return ReadSize(kTileSize, error);
    }

    int Zone(const ZoneRequest& request) override {
        const std::optional<Tile> tile = TileOf(request);
        if (!tile) return PLUGIN_ZONE_NoImage;
        // Nothing is put between WEB and the zoom, so WEB must bring its own final slash. For zoom
        // 15, column 3 and row 7 the address ends in 15/3/7.png.
        const std::string url = server_ + std::to_string(finestZoom_ - tile->level) + "/" +
                                std::to_string(tile->column) + "/" + std::to_string(tile->row) + ".png";
        return DownloadTile(url, "varno_osm_temp", request);
    }

private:
    static constexpr int kTileSize = 256;

    std::string server_;
    int64_t finestZoom_ = 0;
};

}  // namespace

std::unique_ptr<WebMap> NewWebMap() { return std::make_unique<TDatosWebMapsO>(); }

const char* VarnoPlugIn_VersionStr() { return "VarnoGPS OSM plug-in, version 0.1"; }
const char* VarnoPlugIn_GetTipoArchivos() { return "1|Open Street Maps|vosm|2|Open Street Maps|vosm|"; }

bool VarnoPlugIn_Lee_Calibracion(const char* path, TStringPlugIn* calibration, TStringPlugIn* err) {
    return GiveEmbeddedCalibration(path, calibration, err);
}
