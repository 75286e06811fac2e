#pragma once
#include <functional>
#include <memory>

#include "drawing/bitmaps/TDibIG.h"
#include "drawing/imagefiles/TJpegExifBase.h"

class TItemXML;
class TVisorGrandesBitmaps;

// How a plug-in wants its images kept in the cell cache.
struct CellCacheParams {
    bool useThreads = true;  // cells may be read by reader threads
    double quality = 0;      // added to the choice of the zoom level
    int celda_ancho = 0, celda_alto = 0;
    bool progressBars = true;      // show progress
    bool bordes_cortados = false;  // cells at the edges are cut to the image
    int max_threads = 0;           // 0: one reader for all
    bool usa_cache_disco = false;
    bool muestra_error = true;
};

// What drawing needs of the rooms above it.
//
// They fill these in at start-up, before other threads run. An empty one means "not available": the format is
// then unknown, the picture is read whole, the photo has no EXIF block.
struct TDrawingHooks {
    using ReaderPtr = std::unique_ptr<TVisorGrandesBitmaps>;

    // Raster formats of plug-ins. Without one for it, PNG and JPEG are read and written here.
    std::function<bool(const TStringNomFitx& name, bool write)> EsFicheroRaster;
    std::function<ReaderPtr()> NewPlugInReader;
    // False: the plug-in behind this open reader wants no cache.
    std::function<bool(TVisorGrandesBitmaps& reader, CellCacheParams& params)> Usar_Cache_Params;
    std::function<bool(TDibIG& dib, const TStringNomFitx& name, DString& error, TMonitorProc*)> Guarda_Raster;

    // The program's own big images.
    std::function<ReaderPtr()> NewRmapReader;  // rmap files, reading and writing
    std::function<bool(TDibIG& dib, const TStringNomFitx& name, DString& error, TMonitorProc*)>
        Guarda_Formato_VarnoGPS;
    // A tiled set, open: from the XML item when there is one, else from the file.
    std::function<ReaderPtr(const TStringNomFitx& name, TItemXML* item, DString& error)> OpenTiles;
    std::function<ReaderPtr(ReaderPtr source, const CellCacheParams& params)> NewCellCache;

    // Elevation tiles of 128 x 128 heights, as files.
    std::function<bool(const uint8_t* bytes, int n, TDibIG& dib)> DecodificaDEM9;
    std::function<bool(const TDibIG& dib, std::vector<uint8_t>& bytes)> CompressDem9;

    std::function<std::unique_ptr<TJpegExifBase>()> NewExif;

    // Either the whole file is there afterwards, or none and a text.
    std::function<bool(const char* url, const TStringNomFitx& file, DString& error, TMonitorProc*)>
        HttpDownload;

    // Settings
    std::function<TStringNomFitx()> DownloadsFolder;  // where downloaded pictures stay; "": they don't
    std::function<TStringNomFitx()> TemporaryFolder;  // for what archives hold; "": the system's
    std::function<bool()> Usar_Texturas_24;
};

inline TDrawingHooks DrawingHooks;
