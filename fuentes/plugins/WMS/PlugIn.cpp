// Maps from a Web Map Service: each zone is one GetMap request.
#include <chrono>
#include <cstdio>
#include <mutex>
#include <numbers>

#include "files/markup/TGestorXML.h"
#include "plugins/common/Files.h"
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"
#include "plugins/web/OwnClient.h"
#include "plugins/web/WebMap.h"

namespace {

// What one service wants with each request, in exchange for the user's access key. All maps share it.
class ServiceToken {
public:
    // The lock is held through the download, so that zones asked for at once by several threads
    // wait for one token instead of each fetching its own. `token` is a copy made under the lock.
    bool Get(const std::string& accessKey, const TInternetEnPlugIn& internet, TMonitorProcessPlugIn2* monitor,
             std::string& token, std::string& error) {
        const std::lock_guard lock(mutex_);
        const Clock::time_point now = Clock::now();
        const bool expired = !stamp_ || now - *stamp_ > kLifetime;
        if (expired) stamp_ = now;
        // While no token has been had, each call tries again, whatever the stamp says.
        if ((expired || token_.empty()) && !Renew(accessKey, internet, monitor, error)) return false;
        token = token_;
        return true;
    }

private:
    using Clock = std::chrono::system_clock;  // goes on while the machine sleeps
    // Nine minutes, compared with ">", so a token of exactly 540 seconds is still given out.
    static constexpr std::chrono::seconds kLifetime{540};

    bool Renew(const std::string& accessKey, const TInternetEnPlugIn& internet,
               TMonitorProcessPlugIn2* monitor, std::string& error) {
        const std::string url = text::WithFinalSlash(kTokenServer.Value()) + "getToken?key=" + accessKey;
        const std::string file = TemporaryFile("prova_ign", "temp");
        if (!internet.DescargaHTTP_ZKV_File(url, file, error, monitor)) return false;
        TItemXML root("Token IGN");
        DString ignored;
        const bool read = TGestorXML().Lee(TStringNomFitx(file.c_str()), root, ignored);
        // Removed as soon as it is parsed, so that an answer without a token leaves no file
        // either. token_ changes only once the item is found.
        std::remove(file.c_str());
        const TItemXML* item = read ? root.Busca_Item("token") : nullptr;
        if (!item) return Fail(error, "Error reading xml jeton file");
        token_ = item->Value.c_str();
        return true;
    }

    std::mutex mutex_;
    std::string token_;
    std::optional<Clock::time_point> stamp_;
};

ServiceToken serviceToken;

// The key goes to the service's own host only, whatever else the address holds.
std::string AccessKeyFor(const std::string& server) {
    const auto withoutScheme = [](std::string_view url) {
        return url.find("://") == url.npos ? url : text::After(url, "://");
    };
    // Named, since `service` below is a view into it.
    const std::string setting = kTokenMapServer.Value();
    const std::string_view address = withoutScheme(server), service = withoutScheme(setting);
    // Both tests are needed. With the service "abc" the address "abcd/x" starts alike but has the
    // host "abcd"; with "abc/maps" the address "abc/other" has the same host but another path.
    const bool same =
        address.starts_with(service) && text::Before(address, '/') == text::Before(service, '/');
    return same ? kTokenAccessKey.Value() : "";
}

// One map, described by its file. Read must succeed first: it sets the corners and the pixel size,
// from which Zone computes the box of each request and Calibration the map's position.
class TDatosWebMaps : public WebMap {
public:
    bool Read(const std::string& path, std::string& error) override {
        if (!definition.Read(path, "", error)) return false;
        if (definition.Lacks("WEB") || definition.Lacks("PARAMS")) return Fail(error, "Error in onmp file.");
        server_ = definition.Text("WEB");
        parameters_ = definition.Text("PARAMS");
        format = definition.Text("FORMAT", "jpg");
        west_ = definition.Decimal("LON1", -180);
        south_ = definition.Decimal("LAT1", -70);
        east_ = definition.Decimal("LON2", 180);
        north_ = definition.Decimal("LAT2", 70);
        coordinates_ = definition.Integer("COORDS", kInDegrees);
        // SCALE is in metres a pixel. For a map in degrees the default 15 becomes 15 / 111319.49 =
        // 0.000134747, so that 360 degrees are about 2671668 pixels across.
        pixelSize_ = definition.Decimal("SCALE", 15) / (coordinates_ == kInDegrees ? kMetresPerDegree : 1);
        // Only a map whose MAPID is 0 can get the key. An empty key means requests without a
        // token.
        if (definition.Integer("MAPID") == 0) accessKey_ = AccessKeyFor(server_);
        return SetSize((east_ - west_) / pixelSize_, (north_ - south_) / pixelSize_, kCellSize, error);
    }

    std::string CacheOptions() const override {
        return "cache_it=1\r\n" + CellOptions() +
               "cache_quality=0.5\r\ncache_multithread=1\r\nconstant_palete=0\r\ncache_disk=1\r\nnum_"
               "levels=" +
               std::to_string(definition.Integer("NUMLEVELS")) + "\r\n";
    }

    int Zone(const ZoneRequest& request) override {
        const std::string file = TemporaryFile("varno_wms_temp", format);
        std::string url, error;
        if (!Calcula_Url_Zona(request, url, error) ||
            !internet.DescargaHTTP_ZKV_File(url, file, error, request.monitor))
            return request.Failure(error);
        return DeliverPicture(file, url, request);
    }

    std::string Calibration(const std::string& path) const {
        const auto pair = [](double a, double b) { return text::Fixed(a, 8) + "," + text::Fixed(b, 8); };
        const auto point = [&](int x, int y, double east, double north) {
            return pair(x, y) + "," + definition.Text("ZONE", "30T") + "," + pair(east, north) + "\r\n";
        };
        std::string t = "VarnoGPS MAP File\r\n<Header>\r\nVersion=2\r\n";
        t += "Projection=" + definition.Text("PROJECTION", "1,Lat/Long,") + "\r\n";
        t += "Coordinates=" + std::to_string(coordinates_) + "\r\n";
        t += "Datum=" + definition.Text("DATUM", "WGS84") + "\r\n";
        t += "MaxZoomLevel=" + text::Fixed(definition.Decimal("MAXZOOMLEVEL"), 1) + "\r\n</Header>\r\n";
        t += "<Map>\r\nBitmap=" + path + "\r\n";
        t += "BitmapWidth=" + std::to_string(width) + "\r\nBitmapHeight=" + std::to_string(height) + "\r\n";
        t += "BitsPerPixel=0\r\nMemoryUse=0\r\nRemote=1\r\n</Map>\r\n<Calibration>\r\n";
        // These are the outer corners, not pixel centres: P1 lies at x = width, one past the last
        // column, where the coordinate is exactly that of the east edge. The fourth corner follows
        // from these three.
        t += "P0=" + point(0, 0, west_, north_);
        t += "P1=" + point(width, 0, east_, north_);
        t += "P2=" + point(0, height, west_, south_);
        return t + "Offset=" + pair(definition.Decimal("DXM"), definition.Decimal("DYM")) +
               "\r\n</Calibration>\r\n";
    }

private:
    static constexpr int kInDegrees = 1, kCellSize = 512;
    // Length of a degree of the equator on a sphere of radius 6378137 m, about 111319.49 m. It
    // serves both axes, so pixels are square in degrees.
    static constexpr double kMetresPerDegree = std::numbers::pi / 180 * 6378137;

    // "x,y" in the units of the corners.
    std::string Pixels_A_Coords(int64_t x, int64_t y) const {
        // Rows count down from the top but coordinates up from the south, hence height - y. With a
        // height of 1000, a south edge of 40 and 0.01 a pixel, row 1000 gives 40 and row 0 gives
        // 50.
        return text::Fixed(west_ + double(x) * pixelSize_, 9) + "," +
               text::Fixed(south_ + double(height - y) * pixelSize_, 9);
    }

    bool Calcula_Url_Zona(const ZoneRequest& request, std::string& url, std::string& error) const {
        // The box is west, south, east, north, so the bottom left corner goes before the top right
        // one. server_ must already contain its "?", since the first field added here starts with
        // "&".
        url = server_ + "&width=" + std::to_string(request.width) +
              "&height=" + std::to_string(request.height) + parameters_ +
              "&bbox=" + Pixels_A_Coords(request.left, request.bottom) + "," +
              Pixels_A_Coords(request.right, request.top);
        if (accessKey_.empty()) return true;
        std::string token;
        // May itself download, under the same monitor as the zone.
        if (!serviceToken.Get(accessKey_, internet, request.monitor, token, error)) return false;
        url += "&gppkey=" + token;
        return true;
    }

    std::string server_, parameters_, accessKey_;
    double west_ = 0, south_ = 0, east_ = 0, north_ = 0, pixelSize_ = 0;
    int coordinates_ = kInDegrees;
};

}  // namespace

std::unique_ptr<WebMap> NewWebMap() { return std::make_unique<TDatosWebMaps>(); }

int VarnoPlugIn_VersionPriv() { return 5; }
const char* VarnoPlugIn_VersionStr() { return "VarnoGPS Open Design Web Maps plug-in, version 1.00"; }
const char* VarnoPlugIn_GetTipoArchivos() { return "1|WMS Remote maps|vwms|2|WMS Remote maps|vwms|"; }

// No request carries the login, so it isn't kept.
int VarnoPlugIn_InitLogin(const char*, const char*) { return true; }

// Needs no open map: a local one reads the definition and gives the calibration without asking for
// a zone.
bool VarnoPlugIn_Lee_Calibracion(const char* path, TStringPlugIn* calibration, TStringPlugIn* err) {
    TDatosWebMaps map;
    if (std::string error; !map.Read(path, error)) return Fail(err, error);
    SetText(calibration, map.Calibration(path));
    return true;
}

// The rectangle and the monitor are not used; the name and the folder alone are passed on.
bool VarnoPlugIn_Download_Map(const char* name, TGeoRectPlugInData*, const char* folder,
                              TStringPlugIn* result, TStringPlugIn* err, TMonitorProcessPlugIn2*,
                              TStringPlugIn*) {
    return DownloadFromPlugInServer(name, folder, result, err);
}
