/*
 * Pushes one file at a time through the entry points of the plug-in that opens its kind.
 * PlugInReaders pairs a file name with a function made by With, which finds or loads the plug-in
 * by name and hands it, with the path of the input, to one of the Read functions. Those ask for
 * the content and drop it, since surviving the read is the whole point.
 */
#include <map>

#include "fuzz/Readers.h"
#include "plugins/StandInHost.h"

namespace {

// Loaded at its first input, and there until the process ends.
template <class Use>
std::function<void(const Input&)> With(const char* name, Use use) {
    return [=](const Input& in) {
        // The Read functions share one type, so With has a single instantiation and its rows share
        // this map; the name alone keeps their plug-ins apart.
        static std::map<std::string, std::unique_ptr<PlugIn>> loaded;
        std::unique_ptr<PlugIn>& plugIn = loaded[name];
        if (!plugIn) plugIn = std::make_unique<PlugIn>(name);
        use(*plugIn, in.file.c_str());
    };
}

void ReadTrack(const PlugIn& plugIn, const char* file) {
    TextChannel error;
    TDataLoaderPlugIn loader;
    loader.NewPoint = [](TDataLoaderPlugIn*, TDataHeaderPlugIn*, TDataPointPlugIn*) { return 1; };
    ENTRY(plugIn, Read_Track2)(file, &loader, &error);
}

void ReadVectors(const PlugIn& plugIn, const char* file) { OpenVector(plugIn, file).Read(); }

void ReadRaster(const PlugIn& plugIn, const char* file) {
    constexpr int kSide = 64;
    if (OpenRaster image(plugIn, file); image.open) image.Read(0, 0, kSide, kSide, kSide / 2, kSide / 2);
    // Asked for even when the image did not open, so the calibration code meets refused files too.
    CalibrationOf(plugIn, file);
}

void ReadCalibration(const PlugIn& plugIn, const char* file) { CalibrationOf(plugIn, file); }

void ReadHeights(const PlugIn& plugIn, const char* file) {
    TextChannel header, projection, error;
    // The plug-in gets its buffer from this callback, and new[] here must stay paired with the
    // delete[] below. If no buffer was requested, data is null and delete[] does nothing.
    TDemPlugIn dem{&header, &projection, nullptr, [](int bytes) { return new char[size_t(bytes)]; }};
    ENTRY(plugIn, Lee_DEM)(file, &dem, &error, nullptr, true);
    delete[] dem.data;
}

}  // namespace

std::vector<Reader> PlugInReaders() {
    return {
        {"fit", "a.fit", With("FIT", ReadTrack)},
        {"mp", "a.mp", With("MP", ReadVectors)},
        {"osm", "a.osm", With("OSMVect", ReadVectors)},
        {"shp", "a.shp", With("SHP", ReadVectors)},
        {"tif", "a.tif", With("TIFF", ReadRaster)},
        {"vosm", "a.vosm", With("OSM", ReadRaster)},
        {"vwms", "a.vwms", With("WMS", ReadRaster)},
        {"vwmts", "a.vwmts", With("WMTS", ReadRaster)},
        {"google", "a.vgoogle", With("Google", ReadRaster)},
        {"cal", "a.cal", With("TTQV", ReadCalibration)},
        {"demp", "a.demp", With("DEMp", ReadRaster)},
        {"hgt", "N41E002.hgt", With("HGT_DEM", ReadHeights)},
    };
}
