#pragma once
#include <memory>
#include <optional>
#include <string>

#include "plugins/Include_DLL_PlugInMapas.h"
#include "plugins/web/Definition.h"
#include "plugins/web/TInternetEnPlugIn.h"

// One call of VarnoPlugIn_Abre_Zona. Its operations answer a PLUGIN_ZONE_.
struct ZoneRequest {
    int64_t left, right, top, bottom;  // pixels of the finest level
    int width, height;                 // of the picture that is wanted
    TDatosDibPlugIn& map;
    TDatosZonaPlugIn& zone;
    TStringPlugIn* err;
    TMonitorProcessPlugIn2* monitor;

    int Failure(const std::string& reason) const;
    int Deliver(const std::string& file) const;  // the file is the host's from now on
};

// A zone as a tile of a pyramid whose level 0 is the finest.
struct Tile {
    int level;
    int64_t column, row;
};

// Nothing for a zone that is smaller than its picture.
std::optional<Tile> TileOf(const ZoneRequest& request);

// An open web map. This room defines the entry points that open, read and close one; each plug-in derives its
// kind of map, and defines NewWebMap. Zones are asked for by many threads at once.
class WebMap {
public:
    virtual ~WebMap() = default;

    virtual bool Read(const std::string& path, std::string& error) = 0;
    virtual int Zone(const ZoneRequest& request) = 0;
    virtual std::string CacheOptions() const;  // as given, those of a map of tiles

    Definition definition;
    TInternetEnPlugIn internet;
    int width = 0, height = 0, bitsPerPixel = 24;
    int cellWidth = 0, cellHeight = 0;
    std::string format;  // the extension of the pictures

protected:
    bool SetSize(double pixelsWide, double pixelsHigh, int standardCell, std::string& error);
    bool ReadSize(int standardCell, std::string& error);  // from PIXWIDTH and PIXHEIGHT
    std::string CellOptions() const;
    int DownloadTile(const std::string& url, const char* filePrefix, const ZoneRequest& request) const;
    // What came from there; a page instead of a picture is refused with the sentence that it says.
    static int DeliverPicture(const std::string& file, const std::string& url, const ZoneRequest& request);
};

std::unique_ptr<WebMap> NewWebMap();

// A name in the temporary folder that no other request, map or running program has.
std::string TemporaryFile(const std::string& prefix, const std::string& extension);

// Hands over the "[IMP]" section, with the definition's path in place of "FILE_NAME".
bool GiveEmbeddedCalibration(const std::string& path, TStringPlugIn* calibration, TStringPlugIn* err);
