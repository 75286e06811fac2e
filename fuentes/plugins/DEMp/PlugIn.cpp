// An elevation model on a server: DEM9 tiles of 128 x 128 samples, the finest 3 seconds of arc apart.
#include <bit>
#include <cstdio>
#include <fstream>
#include <mutex>

#include "plugins/common/Files.h"
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"
#include "plugins/web/WebMap.h"

namespace {

constexpr int kTileSize = 128;

// Tiles lie in square blocks, a folder each, counted from 180 W and 80 N.
struct TileName {
    std::string folder, file;  // on the server
    std::string localPrefix;
};

TileName NameOf(int64_t left, int64_t top, int64_t step) {
    constexpr int kTilesPerBlock = 75, kDegreesPerFinestBlock = 8, kWest = -180, kNorth = 80;
    const int64_t column = left / (kTileSize * step), row = top / (kTileSize * step);
    const int64_t blockDegrees = kDegreesPerFinestBlock * step;
    const std::string zoom = std::to_string(std::bit_width(uint64_t(step)) - 1);
    const std::string blockWest = std::to_string(kWest + column / kTilesPerBlock * blockDegrees);
    const std::string blockNorth = std::to_string(kNorth - row / kTilesPerBlock * blockDegrees);
    const std::string place =
        std::to_string(column % kTilesPerBlock) + "-" + std::to_string(row % kTilesPerBlock);
    return {zoom + "/" + blockWest + "/" + blockNorth + "/", "DEM-" + place + ".dem9",
            "DEM-" + zoom + "-" + blockWest + "-" + blockNorth + "-" + place + "_"};
}

int DeliverEmptyTile(const ZoneRequest& request) {
    constexpr char kEmpty[4] = {};
    const std::string file = TemporaryFile("DEM-empty", "dem9");
    if (!std::ofstream(file, std::ios::binary).write(kEmpty, sizeof kEmpty).flush())
        return request.Failure("Error opening temporary file");
    return request.Deliver(file);
}

class TDatosDEMpMaps : public WebMap {
public:
    bool Read(const std::string& path, std::string& error) override {
        if (!definition.Read(path, kDemSection, error)) return false;
        if (definition.Lacks("WEB")) return Fail(error, "Error in demp file.");
        bitsPerPixel = definition.Integer("BPP", 16);
        return ReadSize(kTileSize, error);
    }

    std::string CacheOptions() const override {
        return CellOptions() + "cache_multithread=1\r\ncache_it=1\r\ncache_disk=1\r\n";
    }

    int Zone(const ZoneRequest& request) override {
        const TInternetEnPlugIn bridge(request.map);
        TMonitorProcessPlugIn2* monitor = request.monitor;
        if (!monitor && VARNO_HAS(&request.map, TDatosDibPlugIn, monitor)) monitor = request.map.monitor;
        std::string server, error;
        if (!FindServer(bridge, monitor, server, error)) return request.Failure(error);

        const int64_t step = (request.right - request.left) / kTileSize;
        if (request.width != kTileSize || request.height != kTileSize || step < 1) return PLUGIN_ZONE_Failed;
        if (!CreateBitmap(request)) return request.Failure("Err dib.CallbackCreateDIB");

        const TileName name = NameOf(request.left, request.top, step);
        const std::string file = TemporaryFile(name.localPrefix, "dem9");
        if (!bridge.DescargaHTTP_ZKV_File(server + name.folder + name.file, file, error, monitor))
            return error.find("HTTP 404") != error.npos ? DeliverEmptyTile(request) : request.Failure(error);

        constexpr std::string_view kPageStart = "<html";
        const std::optional<std::string> start = ReadWholeFile(file, kPageStart.size());
        if (!start) return request.Failure("Error opening temporary file");
        if (*start != kPageStart) return request.Deliver(file);
        std::remove(file.c_str());
        return DeliverEmptyTile(request);
    }

private:
    static bool CreateBitmap(const ZoneRequest& request) {
        request.zone.width = kTileSize;
        request.zone.height = -kTileSize;
        request.zone.bitsPerPixel = request.map.bitsPerPixel;
        request.zone.CallbackCreateDIB(&request.zone);
        return request.zone.pixels;
    }

    // The definition names a locator, which answers with the tile server's address.
    bool FindServer(const TInternetEnPlugIn& bridge, TMonitorProcessPlugIn2* monitor, std::string& server,
                    std::string& error) {
        constexpr int kLongest = 1000;
        const std::lock_guard lock(mutex_);
        if (server_.empty()) {
            std::string reply;
            if (!bridge.DescargaHTTP_ZKV_Str(definition.Text("WEB"), reply, kLongest, error, monitor))
                return false;
            const std::vector<std::string_view> lines = text::Lines(reply);
            if (lines.empty() || lines[0].starts_with('<')) return Fail(error, "DEM server out of service");
            server_ = lines[0];
        }
        server = server_;
        return true;
    }

    std::mutex mutex_;
    std::string server_;
};

}  // namespace

std::unique_ptr<WebMap> NewWebMap() { return std::make_unique<TDatosDEMpMaps>(); }

const char* VarnoPlugIn_VersionStr() {
    return "VarnoGPS remote digital elevation models plug-in, version 1.0";
}
const char* VarnoPlugIn_GetTipoArchivos() {
    return "1|VarnoGPS remote digital elevation models. |VWDEM|"
           "12|VarnoGPS remote digital elevation models. |VWDEM|";
}

bool VarnoPlugIn_Lee_Calibracion(const char* path, TStringPlugIn* calibration, TStringPlugIn* err) {
    const std::optional<std::string> section = EmbeddedCalibration(path, kDemSection);
    if (!section) return Fail(err, "Error reading calibration");
    SetText(calibration, *section);
    return true;
}
