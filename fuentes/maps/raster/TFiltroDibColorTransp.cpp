/*
 * Edits a 32-bit copy of a cell: one colour loses its alpha, and what lies outside a polygon has
 * its alpha capped. The polygon is first brought to cell pixels by the matrix and turned into runs
 * of columns per row; the colour is cleared before the runs are applied. With neither a colour nor
 * outside pixels nothing is converted and the result is false.
 */
#include "maps/raster/TFiltroDibColorTransp.h"

#include "geo/math/Matrices.h"
#include "maps/raster/CellPixels.h"

namespace {

constexpr uint32_t kColourBits = 0xFFFFFF;

struct Run {
    int y, from, to;  // without the last column
};

// The runs of pixels whose centres lie outside the polygon.
std::vector<Run> OutsideRuns(const std::vector<vector2D>& polygon, int width, int height) {
    std::vector<std::vector<int>> crossings(static_cast<size_t>(height));
    const auto firstPixelFrom = [](double v, int size) {
        // The first pixel whose centre lies at v or after it: 2.3 gives 2, with its centre at 2.5,
        // and 2.6 gives 3.
        return int(std::clamp(std::ceil(v - 0.5), 0.0, double(size)));
    };
    for (size_t i = 0; i < polygon.size(); i++) {
        vector2D a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        if (!std::isfinite(a.x + a.y + b.x + b.y)) return {};
        if (a.y > b.y) std::swap(a, b);
        // A horizontal edge has no rows here, so the slope is never divided by zero.
        for (int y = firstPixelFrom(a.y, height), end = firstPixelFrom(b.y, height); y < end; y++)
            crossings[size_t(y)].push_back(
                firstPixelFrom(a.x + (b.x - a.x) * (y + 0.5 - a.y) / (b.y - a.y), width));
    }

    std::vector<Run> runs;
    for (int y = 0; y < height; y++) {
        std::vector<int>& row = crossings[size_t(y)];
        // With the row's ends added, even places start a stretch outside and odd ones end it:
        // crossings 3 and 7 in 10 columns give 0-3 and 7-10.
        row.insert(row.end(), {0, width});
        std::ranges::sort(row);
        for (size_t i = 0; i + 1 < row.size(); i += 2)
            if (row[i] < row[i + 1]) runs.push_back({y, row[i], row[i + 1]});
    }
    return runs;
}

uint32_t* Pixels(TDibIG& dib, int y) { return reinterpret_cast<uint32_t*>(dib.mem->Row(y)); }

void ClearColour(TDibIG& dib, TColorIG colour, uint8_t tolerance) {
    colour.Invierte_Rojo_Azul();  // as it stands in memory
    for (int y = 0; y < dib.mem->Rows(); y++)
        for (uint32_t& pixel : std::span(Pixels(dib, y), size_t(dib.Width())))
            if (Compara_Colores(pixel & kColourBits, colour, tolerance)) pixel &= kColourBits;
}

}  // namespace

bool TFiltroDibColorTransp::Aplica_Filtro(const TDibIG& source, TDibIG& result, TDibIG**, double,
                                          TMonitorProc*, int, const TMatriz3* matrix) {
    std::vector<Run> outside;
    if (matrix && poligono.size() > 2) {
        std::vector<vector2D> inCell;
        for (const vector2D& p : poligono) inCell.push_back(*matrix * p);
        outside = OutsideRuns(inCell, source.Width(), std::abs(source.Height()));
    }
    if ((color == -1 && outside.empty()) || !ConvertPixels(source, {.bits = 32}, result)) return false;

    if (color != -1) ClearColour(result, uint32_t(color), tolerancia);
    // The minimum never raises an alpha, so pixels cleared by colour stay clear.
    for (const Run& run : outside)
        for (uint32_t& pixel : std::span(Pixels(result, run.y) + run.from, size_t(run.to - run.from)))
            pixel = (pixel & kColourBits) | std::min(pixel >> 24, uint32_t(alpha_fuera)) << 24;
    return true;
}
