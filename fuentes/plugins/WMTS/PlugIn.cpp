// Maps from a Web Map Tile Service, asked by keys and values.
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"
#include "plugins/web/WebMap.h"

namespace {

// Read puts the part of the address that the tiles share into request_, and Zone adds the matrix,
// row and column. Without a successful Read there is no address to add them to.
class WMTSData : public WebMap {
public:
    bool Read(const std::string& path, std::string& error) override {
        if (!definition.Read(path, kImpSection, error)) return false;
        if (definition.Lacks("WEB")) return Fail(error, "error reading file: " + path);
        format = definition.Text("FORMAT", "png");
        bitsPerPixel = 8;
        const std::string server = definition.Text("WEB");
        // An address that already has a query goes on with "&".
        request_ = server + (server.find('?') == server.npos ? "?" : "&") +
                   "SERVICE=WMTS&REQUEST=GetTile&VERSION=1.0.0&LAYER=" + definition.Text("LAYER") +
                   "&STYLE=" + definition.Text("STYLE", "_none") + "&FORMAT=image/" + format +
                   "&TILEMATRIXSET=" + definition.Text("MATRIXSET");
        // With "GM:%ID%" and a ZEROZOOMLEVEL of 2, zoom 10 asks for "GM:12". By default the number
        // stands alone.
        matrixIds_ = definition.Text("MATRIXIDS", "%ID%");
        finestZoom_ = definition.Integer("MAXZOOMLEVEL");
        coarsestZoom_ = definition.Integer("MINZOOMLEVEL");
        zeroZoomId_ = definition.Integer("ZEROZOOMLEVEL");
        firstRow_ = definition.Integer("TILEROWMIN");
        firstColumn_ = definition.Integer("TILECOLMIN");
        return ReadSize(kTileSize, error);
    }

    int Zone(const ZoneRequest& request) override {
        const std::optional<Tile> tile = TileOf(request);
        if (!tile) return PLUGIN_ZONE_NoImage;
        // Levels count up from the finest: with a MAXZOOMLEVEL of 18, level 3 is zoom 15. Below
        // MINZOOMLEVEL there is no picture, which is not reported as an error.
        const int64_t zoom = finestZoom_ - tile->level;
        if (zoom < coarsestZoom_) return PLUGIN_ZONE_NoImage;
        // Each zoom doubles the tiles in both directions, so a first row of 3 at zoom 0 is 3 * 16
        // = 48 at zoom 4. The clamp keeps the shift within 0 to 31, as a negative one is
        // undefined.
        const int64_t tilesPerFirst = int64_t(1) << std::clamp<int64_t>(zoom, 0, 31);
        const std::string url = request_ + "&TILEMATRIX=" +
                                text::Replaced(matrixIds_, "%ID%", std::to_string(zeroZoomId_ + zoom)) +
                                "&TILEROW=" + std::to_string(tile->row + firstRow_ * tilesPerFirst) +
                                "&TILECOL=" + std::to_string(tile->column + firstColumn_ * tilesPerFirst);
        return DownloadTile(url, "varno_owmst_temp", request);
    }

private:
    static constexpr int kTileSize = 256;

    std::string request_, matrixIds_;
    int64_t finestZoom_ = 0, coarsestZoom_ = 0, zeroZoomId_ = 0;
    int64_t firstRow_ = 0, firstColumn_ = 0;  // of the map's top left tile at zoom 0
};

}  // namespace

std::unique_ptr<WebMap> NewWebMap() { return std::make_unique<WMTSData>(); }

const char* VarnoPlugIn_VersionStr() { return "VarnoGPS wmts plug-in, version 0.1"; }
const char* VarnoPlugIn_GetTipoArchivos() {
    return "1|Web Map Tile Service|vwmts|2|Web Map Tile Service|vwmts|";
}

bool VarnoPlugIn_Lee_Calibracion(const char* path, TStringPlugIn* calibration, TStringPlugIn* err) {
    return GiveEmbeddedCalibration(path, calibration, err);
}
