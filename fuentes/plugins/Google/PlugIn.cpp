// Road, satellite and relief tiles from servers whose address templates the plug-in server hands out.
#include <bit>
#include <cstdio>
#include <mutex>

#include "plugins/common/Files.h"
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"
#include "plugins/web/OwnClient.h"
#include "plugins/web/WebMap.h"

namespace {

// The values are those of TIPO in the map file and also index `kNames` and `templates`, so the
// order matters.
enum MapType { Roads, Satellite, Relief, MapTypeCount };

// Fetched once for all maps; one that didn't come is asked for again.
std::string AddressTemplate(MapType type, const TInternetEnPlugIn& internet,
                            TMonitorProcessPlugIn2* monitor) {
    constexpr const char* kNames[MapTypeCount] = {"url_google_map", "url_google_ortho", "url_google_relief"};
    constexpr int kLongest = 2000;
    static std::mutex mutex;
    static std::string templates[MapTypeCount];

    // Held during the downloads too, so that threads opening zones at the same time wait for the
    // templates and don't fetch them twice.
    const std::lock_guard lock(mutex);
    for (int i = 0; i < MapTypeCount; i++) {
        if (!templates[i].empty()) continue;
        const std::string url = text::WithFinalSlash(kPlugInServer.Value()) + "plugins/" + kNames[i] + ".php";
        std::string ignored;
        internet.DescargaHTTP_ZKV_Str(url, templates[i], kLongest, ignored, monitor);
    }
    // The copy is made before the lock is released, as another thread may fill the array next.
    return templates[type];
}

// The way from the whole world down to a tile, a letter for each quarter; empty beyond the poles.
std::string QuadtreeKey(int level, int64_t column, int64_t row) {
    constexpr int kWholeWorldLevel = 17;
    if (level > kWholeWorldLevel) return {};
    // Tiles along one side of the world at this level: 1 at level 17, 4 at level 15.
    const int64_t span = int64_t(1) << (kWholeWorldLevel - level);
    // The column needs no check: the loop below looks just at its low bits, so it wraps round the
    // globe. With a span of 4, column -1 gives the same key as column 3.
    if (row < 0 || row >= span) return {};
    constexpr char kQuarters[2][2] = {{'q', 'r'}, {'t', 's'}};
    std::string key = "t";
    // Goes from the highest bit to the lowest, one letter each. At level 15, column 2 and row 1
    // give 'r' for half 2 and 't' for half 1, so the key is "trt".
    for (int64_t half = span / 2; half > 0; half /= 2)
        key += kQuarters[(row & half) != 0][(column & half) != 0];
    return key;
}

// Read must succeed before Zone is called, as it sets the server and the map type from which Zone
// builds the tile's address.
class TDatosWebMapsG : public WebMap {
public:
    bool Read(const std::string& path, std::string& error) override {
        if (!definition.Read(path, kImpSection, error)) return false;
        if (definition.Lacks("SERVIDOR_PRINCIPAL") || definition.Lacks("SERVIDOR_SECUNDARI"))
            return Fail(error, "Error in onmp file.");
        server_ = definition.Text("SERVIDOR_SECUNDARI");
        type_ = definition.Integer("TIPO");
        format = definition.Text("FORMAT", "jpg");
        return ReadSize(kCellSize, error);
    }

    int Zone(const ZoneRequest& request) override {
        // Map pixels for each pixel of the tile: a request 1024 wide has step 4, hence level 2 and
        // a span of 1024.
        const int64_t step = (request.right - request.left) / kTileSize;
        // Read takes any TIPO, so an unknown one ends here without an image. A step below 1 would
        // make the span 0 and the divisions below fail.
        if (type_ < 0 || type_ >= MapTypeCount || step < 1) return PLUGIN_ZONE_NoImage;
        const std::string start = server_ + AddressTemplate(MapType(type_), internet, request.monitor);
        const int level = int(std::bit_width(uint64_t(step))) - 1;
        const int64_t span = step * kTileSize;

        // Satellite tiles are named by a quadtree key, the other maps by column, row and zoom.
        if (type_ == Satellite) {
            const std::string key = QuadtreeKey(level, request.left / span, request.top / span);
            return key.empty() ? kBeyondThePoles : Download(start + key, request);
        }
        if (type_ == Relief && level < kFinestReliefLevel) return PLUGIN_ZONE_NoImage;
        // With a span of 1024, a left edge of 3072 gives x=3.
        const auto nearest = [span](int64_t pixel) { return text::Fixed(double(pixel) / double(span), 0); };
        return Download(start + "x=" + nearest(request.left) + "&y=" + nearest(request.top) +
                            "&zoom=" + std::to_string(level),
                        request);
    }

private:
    static constexpr int kTileSize = 256, kCellSize = 512, kFinestReliefLevel = 2;
    static constexpr int kBeyondThePoles = -1;  // a failure without a text

    int Download(const std::string& url, const ZoneRequest& request) const {
        const std::string file = TemporaryFile("varno_wgom_temp", format);
        std::string error, contentType;
        if (!internet.DescargaHTTP_ZKV_File(url, file, error, request.monitor, &contentType))
            return request.Failure(error);
        // An HTML page in place of a picture is taken to mean that there is no tile at this zoom.
        // The test is on the start of the type because a character set may follow it. The page is
        // deleted here, while a picture's file is passed on.
        if (!contentType.starts_with("text/html")) return request.Deliver(file);
        std::remove(file.c_str());
        return request.Failure("Overzoom");
    }

    std::string server_;
    int type_ = Roads;
};

}  // namespace

std::unique_ptr<WebMap> NewWebMap() { return std::make_unique<TDatosWebMapsG>(); }

int VarnoPlugIn_VersionPriv() { return 8; }
const char* VarnoPlugIn_VersionStr() { return "VarnoGPS World Google Maps plug-in, version 1.02"; }
const char* VarnoPlugIn_GetTipoArchivos() { return "1|Remote Maps|wgom|2|Remote Maps|wgom|"; }

// No request carries the login, so it isn't kept.
int VarnoPlugIn_InitLogin(const char*, const char*) { return true; }

bool VarnoPlugIn_Lee_Calibracion(const char* path, TStringPlugIn* calibration, TStringPlugIn* err) {
    // A temporary map object checks the definition and is dropped; the calibration text itself is
    // read separately from the same file.
    if (std::string error; !TDatosWebMapsG().Read(path, error)) return Fail(err, error);
    const std::optional<std::string> section = EmbeddedCalibration(path, kImpSection);
    if (!section) return false;
    if (section->find("Remote=") == section->npos)
        return Fail(err, "Error in " + std::string(path) +
                             " Please download it again from the VarnoGPS internet map index");
    SetText(calibration, *section);
    return true;
}

bool VarnoPlugIn_Download_Map(const char* name, TGeoRectPlugInData*, const char* folder,
                              TStringPlugIn* result, TStringPlugIn* err, TMonitorProcessPlugIn2*,
                              TStringPlugIn*) {
    return DownloadFromPlugInServer(name, folder, result, err);
}
