// A grid as a map: its heights are the pixels of an image, which a filter colours.
#include <algorithm>

#include "base/TMonitorProc.h"
#include "canvas/IDCcoord.h"
#include "dem3d/grid/TFiltroDibDem.h"
#include "dem3d/grid/Tdem.h"
#include "drawing/DrawingHooks.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/colours/TColorVariableParams.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/colours/TLuzNormals.h"
#include "maps/element/TMapa.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "settings/TConfig.h"

namespace {

// A pixel for each cell; a paged image has one for each node.
TSizeIG ImageSize(const Tdem& grid, bool paged) {
    // A grid of 101 by 51 nodes has 100 by 50 cells and so as many pixels; one that is a single
    // node wide still gets an image one pixel wide.
    return paged ? TSizeIG{grid.columns, grid.rows}
                 : TSizeIG{std::max(grid.columns - 1, 1), std::max(grid.rows - 1, 1)};
}

// The finest one for heights with decimals: in whole metres each slope would be shaded as a staircase.
// Its samples are above 0.
HeightUnit UnitOf(std::span<const float> heights, const Tdem& grid) {
    constexpr int kMostFractionBits = 8;
    float low = HUGE_VALF, high = -HUGE_VALF;
    // Holes stay out of the range, as their mark could stretch it and cost fraction bits. With
    // nothing but holes, low stays above high, which ends the loop below at once.
    for (const float height : heights)
        if (!grid.IsHole(height)) low = std::min(low, height), high = std::max(high, height);
    HeightUnit unit;
    // The 2 is room for the offset: lowest ends up less than 2 below low, so no sample passes
    // INT16_MAX. Heights from 100.4 to 600.9 give 502.5 with it; times 64 that is 32160, which
    // fits, and times 128 it doesn't, so 6 bits are kept. Then lowest is 99, and the two ends
    // become the samples 90 and 32122.
    while (unit.fractionBits < kMostFractionBits &&
           std::ldexp(high - low + 2, unit.fractionBits + 1) <= INT16_MAX && low <= high)
        unit.fractionBits++;
    // Without fraction bits lowest stays 0, so that a sample is the plain height in metres.
    if (unit.fractionBits) unit.lowest = TruncInt(std::floor(low)) - 1;
    return unit;
}

// Serves the heights in memory as a top-down image of 16 bits: a pixel for each cell.
class TDemGrandesBitmaps : public TVisorGrandesBitmaps {
public:
    // The negative height says that rows run from the top down; Crea_Chart_Calibrado turns the
    // pixels round just for a raster with a positive one.
    TDemGrandesBitmaps(const Tdem& grid, HeightUnit unit) : grid_(grid), unit_(unit) {
        const TSizeIG size = ImageSize(grid, false);
        width = size.cx, height = -size.cy;
    }

    void Deletea() override {}
    bool Abre(const TStringNomFitx&, DString&, bool, const char*, TMonitorProc*) override { return true; }
    bool RecomendableLeerloTodo() const override { return false; }
    bool ReadsInParallel() const override { return true; }
    int Bits_Per_Pixel() const override { return 16; }

    // Picks one node for each pixel, without averaging: a source 512 wide read into 128 pixels
    // takes every fourth node. The step found across serves for the rows too. It is at least 1, as
    // a source narrower than the target would give 0 and repeat one node.
    bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& target, TParamsSubTDib& params) override {
        if (!params.dib || target.Ancho() < 1 || target.Alto() < 1 ||
            !params.dib->Crea(target.Ancho(), -target.Alto(), 16))
            return false;
        const int step = std::max(source.Ancho() / target.Ancho(), 1);
        const float parts = float(1 << unit_.fractionBits), lowest = float(unit_.lowest);
        for (int y = 0; y < target.Alto(); y++) {
            auto* out = reinterpret_cast<int16_t*>(params.dib->mem->Row(y));
            for (int x = 0; x < target.Ancho(); x++) {
                const float sample = grid_.Obten_Altura(source.left + x * step, source.top + y * step);
                // The reverse of HeightUnit::Metres. A height too great for 16 bits becomes a
                // hole, as the cast would wrap it into a false one.
                out[x] = int16_t(grid_.IsHole(sample) || sample > INT16_MAX
                                     ? Tdem::kHole
                                     : std::lround((sample - lowest) * parts));
            }
        }
        return true;
    }

private:
    const Tdem& grid_;  // it closes this before its heights go
    const HeightUnit unit_;
};

}  // namespace

// Needs the filter to exist already. The reader writes samples in the unit that the filter reads
// them with, so both must change together; heights that aren't floats keep whole metres.
void Tdem::Crea_vdem_hdr() {
    constexpr int kCellSide = 128;
    memoryRaster_ = nullptr;
    filter_->unit = {};
    if (bytesPerSample == sizeof(float))
        filter_->unit =
            UnitOf({reinterpret_cast<const float*>(heights_.get()), size_t(columns) * size_t(rows)}, *this);
    CellCacheParams params;
    params.useThreads = false;  // copying is quicker than handing over
    params.quality = 0.75;
    params.celda_ancho = params.celda_alto = kCellSide;
    params.progressBars = false;
    auto cache = std::make_unique<TVisorVarnoGPSFormat_Cache>(
        std::make_unique<TDemGrandesBitmaps>(*this, filter_->unit), params);
    DString ignored;
    cache->Abre("", ignored, true, nullptr, nullptr);
    cache->attached = true;
    memoryRaster_ = std::make_unique<TDibIGformat>();
    memoryRaster_->largeImage = cache.release();
}

// Keeps an existing image unless a rebuild is asked for, and does nothing before the heights are
// loaded. The old image must go before Crea_vdem_hdr replaces the reader it borrowed, and the
// filter must be there before its unit is set.
void Tdem::CreaChartDem(bool rebuild, TMonitorProc* monitor) {
    if ((map_ && map_->image && !rebuild) || !BitsLoaded()) return;
    // "Creating hypsometric colors..."
    if (monitor) monitor->Process = PtrIdiomaDef->DudazUZI[24288];
    if (!map_) map_ = (ownMap_ = std::make_unique<TMapa>(this)).get();
    const TThreadBlockElem block(*map_, true, "Tdem::CreaChartDem");
    map_->Delete_Dib();
    if (!filter_) filter_ = std::make_unique<TFiltroDibDem>();
    raster_ ? void(filter_->unit = {}) : Crea_vdem_hdr();
    map_->nombre = nombre;
    map_->image = std::make_unique<TDibIGformat>();
    // With owns_reader off, deleting the map's image leaves the reader to raster_ or
    // memoryRaster_.
    map_->image->largeImage = (raster_ ? raster_ : memoryRaster_)->largeImage;
    map_->image->owns_reader = false;
    Crea_Chart_Calibrado(*map_);

    // Lee_Zona_Ex writes native samples with kHole for a hole; a paged raster brings its own byte
    // order and its own mark.
    filter_->littleEndian = littleEndian_ || !raster_;
    filter_->twiceCell = TruncInt(2 * meanCell);
    filter_->noData = raster_ ? TruncInt(noData) : kHole;
    map_->image->Aplica_Filtro(filter_.get());
    map_->image->ResetFiltro();
}

void Tdem::Crea_Chart_Calibrado(TMapa& map) const {
    map.projection = projection;
    map.datum = datum < 0 ? int(Config->Coordenadas.Datum) : datum;
    map.viewProjection = nullptr;
    if (!projection.GetUsaMetros()) {  // degrees would stretch it
        map.viewProjection = std::make_unique<TProyeccion>();
        map.viewProjection->Set_Proyeccion(PROY_Mercator);
    }
    const TSizeIG size = ImageSize(*this, raster_ != nullptr);
    map.imageWidth = size.cx, map.imageHeight = size.cy;
    map.bitsPerPixel = 16;
    map.fitMode = MT_Axes;
    map.projectedPoints = true;
    map.points.Vacia();
    const bool bottomUp = raster_ && raster_->Height() > 0;
    // Three corners that don't lie on one line fix both axes. They may lie past the last node,
    // since each pixel is paired with the place of the same node. In a bottom-up raster of 50
    // rows, row 0 is at pixel 50 and row 50 at pixel 0.
    for (const vector2D& node : {vector2D(0, 0), vector2D(columns, rows), vector2D(0, rows)}) {
        TPuntoUnion& point = map.points.At(map.points.Numero());
        point.pixel = {node.x, bottomUp ? rows - node.y : node.y};
        point.projected = NodePlace(node.x, node.y);
        projection.Proyeccion_a_Coords(vector3D(point.projected, 0), point.coord, datum);
    }
    map.zonePixels.Vacia();
    if (DString ignored; !map.Calcula_Proyecciones_Calibracion(ignored) || !map.Crea_Matriz()) return;
    map.CreaPoligonoZonaUtil();
    map.Calculos_Mundiales();
}

// The cached tiles and the unit belong to the old heights, so a chart made from memory is built
// again as a whole.
void Tdem::HeightsChanged() {
    lowest = highest = kHole;
    if (memoryRaster_) CreaChartDem(true, nullptr);
}

void Tdem::CancelaFiltros() {
    if (map_ && map_->image) map_->image->ResetFiltro();
}

void Tdem::Pinta_Vect(IDCcoord& idc, const Covers& another) const {
    if (!Config->DEM.Pinter_Recuadros_DEM) return;
    constexpr double kBeyond = 3;  // nodes; neighbours may share a row, or leave one out
    const auto [right, bottom] = ImageSize(*this, raster_ != nullptr);
    const struct {
        vector2D from, to, outwards;
    } edges[] = {{{0, 0}, vector2D(right, 0), {0, -1}},
                 {vector2D(right, 0), vector2D(right, bottom), {1, 0}},
                 {vector2D(right, bottom), vector2D(0, bottom), {0, 1}},
                 {vector2D(0, bottom), {0, 0}, {-1, 0}}};
    idc.SetPen(TColoresIG::Gray, 1);
    for (const auto& edge : edges) {
        // For an image of 100 by 50 pixels the right side asks at (103, 5), (103, 25) and (103,
        // 45). A place that can't be converted counts as uncovered, so its side is drawn.
        const auto goesOnAt = [&](double share) {
            const vector2D beyond = edge.from + (edge.to - edge.from) * share + edge.outwards * kBeyond;
            TPuntoCoord place;
            return ToCoord(NodePlace(beyond.x, beyond.y), place) && another(place);
        };
        TPuntoCoord from, to;
        TPointIG line[2];
        if (!(goesOnAt(0.1) && goesOnAt(0.5) && goesOnAt(0.9)) &&
            ToCoord(NodePlace(edge.from.x, edge.from.y), from) && idc.cvar(from, line[0]) &&
            ToCoord(NodePlace(edge.to.x, edge.to.y), to) && idc.cvar(to, line[1]))
            idc.Polyline(line, 2);
    }
}

std::unique_ptr<TDibIGformat> Tdem::Exporta_a_BMP(TMonitorProc* monitor) {
    constexpr int kLowestLand = 4, kUsualHighest = 2000;
    Verifica_Alturas_MaxMin();
    TColorVariableParams scale;
    scale.SetDegradadoMarMontanya(true);
    highest >= lowest&& highest > kHole ? scale.SetExtremos(highest, lowest)
                                        : scale.SetExtremos(kUsualHighest, 0);
    const TLuzNormals light(0.5, 0.5, vector3D(0, 1, 1) / std::sqrt(2.0));

    auto picture = std::make_unique<TDibIGformat>();
    if (!picture->Crea(columns, rows, 24)) return nullptr;
    TMonitorProc::Start(monitor, rows);
    std::vector<int16_t> heights(static_cast<size_t>(columns));
    for (int row = 0; row < rows; row++) {
        ReadRow(row, 0, heights);
        // The bitmap has a positive height, so its rows run from the bottom up and the grid's
        // first row goes last.
        uint8_t* out = picture->mem->Row(rows - row - 1);
        for (int column = 0; const int height : heights) {
            TColorIG colour = height == kHole ? TColoresIG::LtGray : TColoresIG::LtBlue;
            if (height >= kLowestLand) {
                colour = scale.ColorParam(height);
                light.Modifica_Color_Luz(
                    colour, Obten_Normal(column, row, projection, -1, -1, NORMAL_Four, -1), true);
            }
            for (const int channel : {colour.Blue(), colour.Green(), colour.Red()}) *out++ = uint8_t(channel);
            column++;
        }
        if (monitor && !monitor->Incre()) return nullptr;
    }
    return picture;
}
