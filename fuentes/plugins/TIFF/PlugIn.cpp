// Shows TIFF and GeoTIFF files as maps, and writes plain TIFF.
#include "plugins/TIFF/GeoTiff.h"
#include "plugins/TIFF/TiffImage.h"
#include "plugins/TIFF/TiffWriter.h"
#include "plugins/common/Files.h"
#include "plugins/common/Text.h"

namespace {

// Only untiled pictures can be read whole, and either option forbids it whatever the size.
// Otherwise a picture goes whole up to kMostWholePixels, or at any size if its bitmap has fewer
// than 8 bits per pixel.
bool ReadsWhole(const TiffImage& image, std::string_view options) {
    if (image.Full().tiled || options.find("/nobits") != options.npos ||
        options.find("/forcetiles") != options.npos)
        return false;
    return image.Full().Pixels() <= TiffImage::kMostWholePixels || image.Depth() < 8;
}

// The cells have the size of the file's own tiles, so that a cell needn't straddle them. Strips
// have no useful width and get cells of 512 by 256. If varno_tif.ini can be read, its text
// replaces the whole standard one, cell size included.
std::string CacheOptions(const TiffImage& image) {
    constexpr uint32_t kStripCellWidth = 512, kStripCellHeight = 256;
    const TiffLevel& full = image.Full();
    const std::string standard =
        "constant_palete=1\r\ncache_it=1\r\ncutsborder=1\r\ncache_canRecell=1\r\ncache_multithread="
        "1\r\ncache_dx=" +
        std::to_string(full.tiled ? full.blockWidth : kStripCellWidth) +
        "\r\ncache_dy=" + std::to_string(full.tiled ? full.blockHeight : kStripCellHeight) + "\r\n";
    std::string options;
    const std::string given = ReadWholeFile(DataFile("varno_tif.ini")).value_or(standard);
    // Ending each line anew makes sure that numcolors starts a line of its own, even after a last
    // line without an end.
    for (const std::string_view line : text::Lines(given)) options.append(line) += "\r\n";
    if (image.Palette().empty()) return options;

    options += "numcolors=" + std::to_string(image.Palette().size()) + "\r\npalette=";
    for (const uint32_t colour : image.Palette())
        options += text::Capitals(text::Padded(colour, 6, 16)) + ",";
    return options + "\r\n";
}

}  // namespace

const char* VarnoPlugIn_VersionStr() { return "VarnoGPS TIF plug-in, version 1.04"; }
const char* VarnoPlugIn_GetTipoArchivos() { return "1001|TIF Images|TIF|2|geo TIF maps|TIF|"; }

// The image belongs to this function until release() hands it to map->handle, so a failed opening
// frees it and leaves the handle as it was. VarnoPlugIn_Cierra_Raster deletes it.
bool VarnoPlugIn_Abre_Raster(const char* path, TDatosDibPlugIn* map, TStringPlugIn* err) {
    auto image = std::make_unique<TiffImage>();
    if (std::string error; !image->Open(path, error)) return Fail(err, error);
    const char* options = VARNO_HAS(map, TDatosDibPlugIn, options) && map->options ? map->options : "";
    map->width = int32_t(image->Full().width);
    // A negative height means that the top row comes first: 1000 rows give -1000.
    map->height = -int32_t(image->Full().height);
    map->bitsPerPixel = image->Depth();
    // A caller with no place for the cache options can't be told how to ask for cells, so it has
    // to read the whole.
    map->readWhole = !map->optionLines || ReadsWhole(*image, options);
    if (!map->readWhole) SetText(map->optionLines, CacheOptions(*image));
    map->handle = image.release();
    return true;
}

int VarnoPlugIn_Abre_Zona(TDatosDibPlugIn* map, int left, int right, int top, int bottom, int* width,
                          int* height, TDatosZonaPlugIn* zone, TStringPlugIn* err,
                          TMonitorProcessPlugIn2* monitor) {
    const int rows = std::abs(*height);
    if (!map->handle || *width < 1 || rows < 1) return PLUGIN_ZONE_Failed;
    TiffImage& image = *static_cast<TiffImage*>(map->handle);
    const TiffImage::Rectangle area{left, right, top, bottom};
    zone->width = *width;
    zone->height = -rows;
    // This must precede DepthOf, since mixing can raise the depth to 24 bits. Read uses the same
    // value again, and its pixels have to fit the bitmap made below.
    image.mixes = !zone->callerFlag;
    zone->bitsPerPixel = image.DepthOf(area, *width, rows);
    if (zone->bitsPerPixel <= 8) {
        zone->coloursOrLayout = int32_t(image.Palette().size());
        zone->palette = image.Palette().data();
    }
    // The callback makes the bitmap from the size, depth and palette set above, and fills in
    // pixels and rowBytes.
    zone->CallbackCreateDIB(zone);

    // This text stands only if the callback leaves no pixels; otherwise Read supplies its own.
    std::string error = "Out of memory reading TIF";
    if (zone->pixels) {
        error.clear();
        const TiffImage::Bitmap bitmap{zone->pixels, size_t(zone->rowBytes), *width, rows};
        if (image.Read(area, bitmap, Progress(monitor), error)) return PLUGIN_ZONE_Delivered;
    }
    SetText(err, error);
    return PLUGIN_ZONE_Failed;
}

void VarnoPlugIn_Cierra_Raster(TDatosDibPlugIn* map) {
    delete static_cast<TiffImage*>(map->handle);
    // Later calls for zones test the handle, and deleting null does nothing, so closing twice does
    // no harm.
    map->handle = nullptr;
}

bool VarnoPlugIn_Lee_Calibracion(const char* path, TStringPlugIn* calibration, TStringPlugIn* err) {
    TDatosGeoTiffDLL keys;
    std::string result, error;
    if (!Lee_GeoTIFF(path, keys, error) || !GeoTiff_To_IMP(keys, path, result, error))
        return Fail(err, error);
    SetText(calibration, result);
    return true;
}

bool VarnoPlugIn_Save_Raster_Create(const char* path, TDatosSaveDibPlugIn* file, TStringPlugIn* err) {
    constexpr int kTopRowFirst = -1;
    auto writer = std::make_unique<TiffWriter>();
    // The depth asked of the host further down is known only once Create has succeeded.
    if (!writer->Create(path, *file)) return Fail(err, "Error creating TIF file");
    file->wantedRowOrder = kTopRowFirst;
    file->wantedBitsPerPixel = writer->Depth();
    file->resultFlag = false;
    file->firstValue = file->secondValue = 1;
    file->handle = writer.release();
    return true;
}

bool VarnoPlugIn_Save_Raster_AddLines(TDatosSaveDibPlugIn* file, TLinesPlugIn* lines,
                                      TMonitorProcessPlugIn2* monitor, TStringPlugIn* err) {
    std::string error;
    return (file->handle && static_cast<TiffWriter*>(file->handle)->Add(*lines, Progress(monitor), error)) ||
           Fail(err, error);
}

bool VarnoPlugIn_Save_Raster_Close(TDatosSaveDibPlugIn* file, bool failed, TMonitorProcessPlugIn2*,
                                   TStringPlugIn* err) {
    // Owning the writer here destroys it on every way out. Commit runs only if the host reports no
    // failure; after a failure the function still returns true, as the closing itself went well.
    const std::unique_ptr<TiffWriter> writer(static_cast<TiffWriter*>(file->handle));
    file->handle = nullptr;
    std::string error;
    return !writer || failed || writer->Commit(error) || Fail(err, error);
}
