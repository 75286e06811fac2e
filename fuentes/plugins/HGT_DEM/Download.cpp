// Fetches the SRTM tile of a point. An index on the plug-in server names the server that has the tiles.
#include <span>

#include "files/archives/Zip.h"
#include "files/folders/TFitxUtils.h"
#include "net/TZKVSesionFTP.h"
#include "plugins/common/Files.h"
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"
#include "plugins/web/OwnClient.h"

namespace {

// A folder of the tile server.
struct TZonaHGT {
    const char* name;
    double west, south, east, north;
};

// Nothing here catches the rest of the world: longitude -90, latitude 37.5 lies between the zones
// and is refused.
constexpr TZonaHGT kOneSecondZones[] = {{"Region_01", -125, 38, -111, 49}, {"Region_02", -111, 38, -97, 49},
                                        {"Region_03", -97, 38, -83, 49},   {"Region_04", -123, 28, -100, 37},
                                        {"Region_05", -100, 25, -83, 37},  {"Region_06", -83, 17, -64, 37},
                                        {"Region_07", -180, -15, -130, 60}};
// The first match wins, so "Islands", which covers nearly everything, must stay last. Longitude
// 10, latitude 35.5 falls between "Eurasia" and "Africa" and ends there.
constexpr TZonaHGT kThreeSecondZones[] = {
    {"Eurasia", -20, 36, 180, 60},        {"Eurasia", 60, -10, 180, 36}, {"North_America", -180, 15, -40, 60},
    {"South_America", -85, -60, -30, 15}, {"Africa", -30, -36, 60, 35},  {"Australia", 110, -45, 160, -10},
    {"Islands", -179, -80, 179, 80}};

// Edges count as inside, so a point on a shared edge gets the earlier zone: longitude -111,
// latitude 40 is "Region_01". Null means that no zone has the point.
const TZonaHGT* Busca_Zona_Rect(std::span<const TZonaHGT> zones, const TGeoRectPlugInData& point) {
    for (const TZonaHGT& z : zones)
        if (z.west <= point.longitude && point.longitude <= z.east && z.south <= point.latitude &&
            point.latitude <= z.north)
            return &z;
    return nullptr;
}

// A tile is named after its south-west corner, so negative degrees are cut and then raised by one:
// latitude 40.4, longitude -3.5 gives "N40W004.hgt.zip". A longitude of exactly -3 also gives
// W004, whose eastern edge it is.
std::string TileName(const TGeoRectPlugInData& point) {
    const auto side = [](double degrees, char positive, char negative, size_t digits) {
        return (degrees < 0 ? negative : positive) +
               text::Padded(unsigned(std::abs(degrees)) + (degrees < 0), digits);
    };
    return side(point.latitude, 'N', 'S', 2) + side(point.longitude, 'E', 'W', 3) + ".hgt.zip";
}

// The index has two lines: "VOID", or else a notice for the user, and the address.
bool FindTileServer(const char* index, std::string& server, std::string& error) {
    const std::string url = text::WithFinalSlash(kPlugInServer.Value()) + index;
    DString reply, ignored;
    if (!OwnClient().DescargaHTTP_ZKV_Str(url.c_str(), reply, ignored))
        return Fail(error, "Error connecting to Internet.");
    const std::vector<std::string_view> lines = text::Lines(reply.View());
    if (lines.size() < 2) return Fail(error, "Error downloadingmaps 55");
    // A notice in place of "VOID" ends the download and reaches the user as the error text.
    if (lines[0] != "VOID") return Fail(error, std::string(lines[0]));
    // The final slash lets the caller append the zone's folder directly.
    server = text::WithFinalSlash(std::string(lines[1]));
    return true;
}

// `address` is "host[:port]/folder/.../file".
bool DownloadByFtp(std::string_view address, TStringNomFitx& file, DString& error) {
    const std::string_view server = text::Before(address, '/');
    const std::string host(text::Before(server, ':'));
    TInternetZKV client = OwnClient();
    TZKVSesionFTP session;
    if (!session.Init(client, host.c_str(), "", "", error, true, text::Integer(text::After(server, ":"))))
        return false;
    const std::vector<std::string_view> steps = text::Split(text::After(address, "/"), '/');
    // At least one folder and a file are needed: "host/a/b/x.zip" has three steps, while
    // "host/x.zip" has one and is refused.
    if (steps.size() < 2) {
        error = "Error parsing path.";
        return false;
    }
    // The folders are entered one by one from where the session starts; the last step is the
    // file's name.
    for (const std::string_view folder : std::span(steps).first(steps.size() - 1))
        if (!session.ChangeDir(std::string(folder).c_str(), error, false)) return false;
    return session.Descarga_Archivo(std::string(steps.back()).c_str(), file, error, nullptr, nullptr);
}

bool Download(const std::string& url, TStringNomFitx& file, DString& error) {
    constexpr std::string_view kFtp = "ftp://";
    // The scheme is cut off because DownloadByFtp expects the host first. The cut text is a
    // temporary that lives until the call returns, so the view of it stays valid.
    return url.starts_with(kFtp) ? DownloadByFtp(url.substr(kFtp.size()), file, error)
                                 : OwnClient().DescargaHTTP_ZKV_File(url.c_str(), file, error);
}

}  // namespace

bool VarnoPlugIn_Download_Map(const char* name, TGeoRectPlugInData* area, const char* folder,
                              TStringPlugIn* result, TStringPlugIn* err, TMonitorProcessPlugIn2*,
                              TStringPlugIn* secondResult) {
    const bool fine = name && std::string_view(name) == "dem30";
    // Looked up before any request, so a point outside the zones costs no connection.
    const TZonaHGT* zone = Busca_Zona_Rect(fine ? kOneSecondZones : kThreeSecondZones, *area);
    if (!zone) return Fail(err, "Sorry, this area is not available in the SRTM server");
    std::string server;
    if (std::string error; !FindTileServer(fine ? "dir_hgt30.dat?" : "dir_hgt100.dat?", server, error))
        return Fail(err, error);

    const std::string tile = TileName(*area), target = text::WithFinalSlash(folder);
    TStringNomFitx zip = (target + tile).c_str();
    DString error;
    // For longitude 20.5, latitude 10.5 and any name but "dem30", the path after the server is
    // "Africa/N10E020.hgt.zip".
    if (!Download(server + zone->name + "/" + tile, zip, error)) return Fail(err, error.c_str());
    if (!TFitxUtils::Verifica_Existencia_Archivo(zip)) return Fail(err, "Error: zipped file not found");

    // Only the tile is taken: the archive doesn't choose what is written among the user's files.
    const std::string hgt = tile.substr(0, tile.rfind('.'));
    TStringNomFitx entry = hgt.c_str(), unpacked = (target + hgt).c_str();
    const bool unzipped = Desenzipa(zip, entry, unpacked, true);
    // Deleted before the result is tested, so that a failed unpacking doesn't leave the archive in
    // the user's folder.
    TFitxUtils::Delete_File(zip);
    if (!unzipped) return Fail(err, "Error unzipping the downloaded file.");
    SetText(result, unpacked.c_str());
    SetText(secondResult, "CLEANDEMHOLES=1\r\n");
    return true;
}
