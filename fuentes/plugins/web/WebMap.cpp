/*
 * Holds what web maps of different kinds share: opening a definition, answering requests for zones
 * and closing. Opening leaves a WebMap in the host's handle; a zone request turns that handle back
 * into the map and calls its Zone, and closing deletes it. The helpers serve the kinds of map:
 * they find the tile for a zone, download it to a temporary file and hand that file to the host,
 * or remove it when it turns out to be an error page.
 */
#include "plugins/web/WebMap.h"

#include <cstdio>
#include <random>

#include "files/folders/SafePaths.h"
#include "files/markup/ErrorPage.h"
#include "plugins/common/Files.h"
#include "plugins/common/Host.h"
#include "plugins/common/Text.h"

namespace {

// Read without a lock by requests on several threads, so it has to be set before the first zone is
// asked for.
std::string temporaryFolder;

}  // namespace

int ZoneRequest::Failure(const std::string& reason) const {
    SetText(err, reason);
    return PLUGIN_ZONE_Failed;
}

// The name has to fit with its final zero, hence >=. One that doesn't fit never reaches the host,
// so the file is removed here.
int ZoneRequest::Deliver(const std::string& file) const {
    if (file.size() >= sizeof zone.file) {
        std::remove(file.c_str());
        return Failure("Error opening file " + file);
    }
    std::memcpy(zone.file, file.c_str(), file.size() + 1);
    return PLUGIN_ZONE_Delivered;
}

// The step is the number of finest pixels for each pixel of the picture. With left 1024, right
// 2048 and width 256 it is 4, so the level is 2 and the column 1024 / 4 / 256 = 1. The width and
// height must not be 0.
std::optional<Tile> TileOf(const ZoneRequest& request) {
    const int64_t step = (request.right - request.left) / request.width;
    if (step < 1) return {};
    return Tile{int(std::lround(std::log2(step))), request.left / step / request.width,
                request.top / step / request.height};
}

// The counter tells apart the requests of this process, and the random number tells apart the
// processes that share the folder.
std::string TemporaryFile(const std::string& prefix, const std::string& extension) {
    static const std::string kThisRun = text::Padded(std::random_device()(), 8, 16);
    static std::atomic<uint64_t> requests;
    return temporaryFolder + prefix + std::to_string(++requests) + "_" + kThisRun + "." +
           PlainFileName(extension).c_str();
}

bool GiveEmbeddedCalibration(const std::string& path, TStringPlugIn* calibration, TStringPlugIn* err) {
    const std::optional<std::string> section = EmbeddedCalibration(path, kImpSection);
    if (!section) return Fail(err, "Error reading calibration on file " + path);
    SetText(calibration, text::Replaced(*section, "FILE_NAME", path));
    return true;
}

bool WebMap::SetSize(double pixelsWide, double pixelsHigh, int standardCell, std::string& error) {
    constexpr int kLargestCell = 8192;
    cellWidth = definition.Integer("CACHEDX", standardCell);
    cellHeight = definition.Integer("CACHEDY", standardCell);
    // Written as a negated range so that NaN is refused too. It has to come before the conversions
    // to int, which are undefined for values out of range.
    if (!(pixelsWide >= 0 && pixelsWide <= INT32_MAX && pixelsHigh >= 0 && pixelsHigh <= INT32_MAX))
        return Fail(error, "The size of this web map is negative, or beyond 2147483647 pixels.");
    if (std::min(cellWidth, cellHeight) < 1 || std::max(cellWidth, cellHeight) > kLargestCell)
        return Fail(error,
                    "CACHEDX and CACHEDY must lie between 1 and " + std::to_string(kLargestCell) + ".");
    width = int(pixelsWide);
    height = int(pixelsHigh);
    return true;
}

// The sign of PIXHEIGHT is dropped: -4096 and 4096 both give 4096 rows.
bool WebMap::ReadSize(int standardCell, std::string& error) {
    return SetSize(definition.Decimal("PIXWIDTH"), std::abs(definition.Decimal("PIXHEIGHT")), standardCell,
                   error);
}

std::string WebMap::CellOptions() const {
    return "cache_dx=" + std::to_string(cellWidth) + "\r\ncache_dy=" + std::to_string(cellHeight) + "\r\n";
}

std::string WebMap::CacheOptions() const {
    return "cache_it=1\r\n" + CellOptions() +
           "cache_quality=0.5\r\ncache_multithread=1\r\nconstant_palete=0\r\ncache_disk=1\r\n"
           "concurrent=10\r\nbarritas=0\r\n";
}

int WebMap::DownloadTile(const std::string& url, const char* filePrefix, const ZoneRequest& request) const {
    const std::string file = TemporaryFile(filePrefix, format);
    std::string error;
    if (!internet.DescargaHTTP_ZKV_File(url, file, error, request.monitor))
        return request.Failure(error.empty() ? url : error + " " + url);
    return DeliverPicture(file, url, request);
}

// A server may answer with a page where a picture was expected. The page's text is in memory by
// the time its file is removed, so the reason can still be taken from it.
int WebMap::DeliverPicture(const std::string& file, const std::string& url, const ZoneRequest& request) {
    constexpr long long kLongestPage = 1 << 16;
    const std::optional<std::string> start = ReadWholeFile(file, kLongestPage);
    if (!start) return request.Failure("Error opening file " + file);
    if (!LooksLikeErrorPage(*start)) return request.Deliver(file);
    std::remove(file.c_str());
    const std::string reason = SentenceOfErrorPage(*start);
    return request.Failure(reason.empty() ? "still unavailable " + url : reason);
}

void VarnoPlugIn_SetTempFolder(const char* folder) { temporaryFolder = text::WithFinalSlash(folder); }

bool VarnoPlugIn_Abre_Raster(const char* path, TDatosDibPlugIn* map, TStringPlugIn* err) {
    std::unique_ptr<WebMap> web = NewWebMap();
    if (std::string error; !web->Read(path, error)) return Fail(err, error);
    // Set after Read, so a kind's Read can't download through it.
    web->internet = TInternetEnPlugIn(*map);

    map->width = web->width;
    // Given as negative: 4096 rows become -4096. VarnoPlugIn_Abre_Zona drops the sign of the
    // heights it receives.
    map->height = -web->height;
    map->readWhole = false;
    map->bitsPerPixel = web->bitsPerPixel;
    const std::string credit = web->definition.Text("COPYRIGHT");
    SetText(map->optionLines,
            web->CacheOptions() + (credit.empty() ? "" : "copyrightdata=" + credit + "\r\n"));
    // Until here a failure deletes the map; from now on the handle owns it, until
    // VarnoPlugIn_Cierra_Raster.
    map->handle = web.release();
    return true;
}

int VarnoPlugIn_Abre_Zona(TDatosDibPlugIn* map, int left, int right, int top, int bottom, int* width,
                          int* height, TDatosZonaPlugIn* zone, TStringPlugIn* err,
                          TMonitorProcessPlugIn2* monitor) {
    const ZoneRequest request{left, right, top, bottom, *width, std::abs(*height), *map, *zone, err, monitor};
    if (!map->handle) return request.Failure("Err, datos = NULL");
    // Deliver writes the name into this member, so a host without it is refused before anything is
    // downloaded.
    if (!VARNO_HAS(zone, TDatosZonaPlugIn, file))
        return request.Failure("This plugin can only work with VarnoGPS 6.3 or higher");
    // TileOf divides by both.
    if (request.width < 1 || request.height < 1) return PLUGIN_ZONE_Failed;
    return static_cast<WebMap*>(map->handle)->Zone(request);
}

// The cleared handle makes a second call harmless, and a later request for a zone is refused with
// a reason.
void VarnoPlugIn_Cierra_Raster(TDatosDibPlugIn* map) {
    delete static_cast<WebMap*>(map->handle);
    map->handle = nullptr;
}
