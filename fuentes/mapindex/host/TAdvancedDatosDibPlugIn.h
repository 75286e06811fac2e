#pragma once
#include <vector>

#include "base/DString.h"

// How a plug-in wants one of its raster maps to be kept and shown: what its "key=value" lines said.
struct TAdvancedDatosDibPlugIn {
    static constexpr int kMostParallelZones = 10;

    void Lee(const DString& lines);  // keys that aren't there keep their values

    bool constantPalette = true, cache = false, canRecell = false, multithread = false, reload = false;
    bool progressBars = true, cutsBorder = false, diskCache = false, copyright = false;
    int cellWidth = 0, cellHeight = 0, pixelFormat = 0, levels = 0, colours = 0;
    int parallelZones = 0;  // asked for at once; 0: they take turns
    double quality = 0.5;
    DString copyrightText;
    std::vector<uint32_t> palette;
    std::vector<double> layerScales;
};
