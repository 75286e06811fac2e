/*
 * Settles which levels a vector map gets, what scales each covers and into how many cells it is
 * cut. CalculaParams first tries a side file, whose text Lee_Str parses; without levels from there
 * it computes them, starting from the grid that ChooseBaseGrid derives from the extent and the
 * number of points. Both ways append through Anyade, and each computed level begins at the scale
 * where the one before it ends.
 */
#include "vectormaps/writer/TParamsCreateVect.h"

#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"
#include "geo/positions/TRectCoord.h"
#include "polylines/layers/TCapasPolilineas.h"
#include "vectormaps/fast/MpvfFormat.h"

namespace {

constexpr double kCellPixels = 250;  // the width of a cell at its level's highest scale
constexpr int kPointsPerCell = 3000, kLadderStep = 3;
constexpr double kUsualBaseScale = 15;
constexpr long long kMostCellsOfSmallMap = 100000;
constexpr double kAllCoarser = TParamsCreateVectLevel::kAllCoarser;

struct BaseGrid {
    int across, down;
    double scale;  // its highest
};

// The points set the number of cells and the aspect shares it out: 600000 points on 10000 x 5000 m
// want 200 cells, so root is 20 and the grid 21 x 11. The + 1 leaves one cell even when the whole
// division gives 0.
BaseGrid ChooseBaseGrid(double width, double height, long long pointCount, double finestScale) {
    const double aspect = height / width, root = std::sqrt(double(pointCount / kPointsPerCell) / aspect);
    double across = std::floor(root + 1), down = std::floor(aspect * root + 1);
    const double fitting = width / across / kCellPixels;
    double scale =
        finestScale >= TParamsCreateVect::kLeastBaseScale ? finestScale : std::min(fitting, kUsualBaseScale);
    // Cells wider than kCellPixels at this scale call for a finer grid: 100000 m at 15 m per pixel
    // take 26 columns, not 21.
    if (const double wanted = std::floor(width / (kCellPixels * scale)); wanted > across)
        across = wanted, down = std::max(std::floor(aspect * wanted), 1.0);

    const double mostCells = double(std::max(kMostCellsOfSmallMap, pointCount));
    // Dividing both sides by the excess divides the cell count by its square, hence the root. The
    // scale grows alike, so a cell keeps its width in pixels.
    const double excess =
        std::max(std::sqrt(across * down / mostCells), std::max(across, down) / mpvf::kMostCellsAcross);
    if (excess > 1) across /= excess, down /= excess, scale *= excess;
    return {std::max(int(across), 1), std::max(int(down), 1), scale};
}

DString ValueOf(const VectorS<DString>& lines, const DString& wanted) {
    for (const DString& line : lines) {
        DString key, value;
        if (!line.Separa_Por_Asignacion(key, value)) continue;
        key.Saca_EspaciosTabs_AntesDespues();
        if (key == wanted) return value;
    }
    return {};
}

}  // namespace

TParamsCreateVectLevel& TParamsCreateVect::Anyade(double lowestScale, double highestScale, int across,
                                                  int down, int bits) {
    levels.push_back({lowestScale, highestScale, std::max(across, 1), std::max(down, 1), bits});
    return levels.back();
}

bool TParamsCreateVect::Lee_Str(const char* text) {
    enum Field { Lowest, Highest, Unused, Across, Down, Bits, FieldCount };
    VectorS<DString> lines;
    DString(text).Separa_En_Palabras("\r\n", lines);
    levels.clear();
    computed = false;
    // The first number that is missing or has an empty value ends the list; a line with too few
    // fields is only passed over.
    for (int number = 0;; number++) {
        const DString value = ValueOf(lines, DString("Level") << number);
        if (!value.strlen()) return !levels.empty();
        VectorS<DString> fields;
        value.Separa_En_Palabras(",", fields, -1, true);
        if (fields.Numero() < FieldCount) continue;
        Anyade(fields[Lowest].atof(), fields[Highest].atof(), fields[Across].atoi(), fields[Down].atoi(),
               fields[Bits].atoi());
    }
}

void TParamsCreateVect::CalculaParams(const TStringNomFitx& source, const TRectCoord& rect,
                                      long long pointCount, double finestScale,
                                      const TCapasPolilineas& definitions) {
    TStringNomFitx name;
    if (TFicheroZKV file; FindSideFile(source, "mpvf_params", name) &&
                          file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text)) {
        DString text;
        file.Lee_Todo_Str(text);
        if (Lee_Str(text)) return;
    }
    const double width = std::max(rect.Ancho(), 1.0);
    auto [across, down, scale] = ChooseBaseGrid(width, std::max(rect.Alto(), 1.0), pointCount, finestScale);
    levels.clear();
    computed = true;
    if (const int count = definitions.lista.Numero(); count >= 2 && definitions.lista[0].zoom_dist > 0) {
        Anyade(0, definitions.lista[0].zoom_dist, across, down);
        // A limit below 1 means none: that level takes all coarser scales and ends the loop.
        for (int i = 1; i < count && levels.back().highestScale < kAllCoarser; i++) {
            const double limit = definitions.lista[i].zoom_dist;
            Anyade(levels.back().highestScale, limit < 1 ? kAllCoarser : limit, 1, 1);
        }
    } else {
        Anyade(0, scale, across, down);
        // For example 120 x 80, 40 x 26, 13 x 8, 4 x 2, 1 x 1.
        while (across >= 2 && down >= 2) {
            across = std::max(across / kLadderStep, 1), down = std::max(down / kLadderStep, 1);
            const double reached = levels.back().highestScale;
            // A given finestScale can be coarser than what this grid reaches; the max keeps the
            // level from ending below its start.
            Anyade(reached, std::max(width / across / kCellPixels, reached), across, down);
        }
    }
    levels.back().highestScale = kAllCoarser;
}
