#pragma once
#include <vector>

#include "base/TStringNomFitx.h"

class TCapasPolilineas;
struct TRectCoord;

// How a fast vector map is to be written: its levels, the finest first, and what goes into its header.
// Scales are metres per pixel.

struct TParamsCreateVectLevel {
    static constexpr double kAllCoarser = 1000000;

    double lowestScale = 0, highestScale = kAllCoarser;
    int across = 1, down = 1;
    int bits = 12;  // see CellFormat
};

class TParamsCreateVect {
public:
    static constexpr double kLeastBaseScale = 5;  // a layer's finer limit has no level of its own

    // Lines such as "Level0=0,15.3,0,120,80,12" replace the levels. False: there is none.
    bool Lee_Str(const char* text);
    // Those of the file "mpvf_params" beside the source, else levels that suit it. `finestScale`: the
    // smallest far limit of its layers from `kLeastBaseScale` on, or -1.
    void CalculaParams(const TStringNomFitx& source, const TRectCoord& rect, long long pointCount,
                       double finestScale, const TCapasPolilineas& definitions);
    TParamsCreateVectLevel& Anyade(double lowestScale, double highestScale, int across, int down,
                                   int bits = 12);

    std::vector<TParamsCreateVectLevel> levels;
    bool computed = false;  // nobody asked for just these grids: they may be made finer
    int codingMode = 1;     // see CellFormat
    int version = 0;        // of the file; 0: the usual one
    int flags = 0;
    bool allLayersVisible = false;  // hidden layers are written, too
    DString description;
    TStringNomFitx iconFile;       // is embedded
    TStringNomFitx textureFolder;  // of the pictures that the names of buildings tell; empty: none are stored
};
