// Painting all open maps, and how far their loading has come.
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "canvas/IDCcoord.h"
#include "dem3d/grid/TFiltroDibDem.h"
#include "drawing/MapNames.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/raster/RequestModes.h"
#include "maps/raster/TCacheCeldas_GENERAL.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "maps/tilesets/TManagerTileList.h"
#include "maps/tilesets/TRasterFileTilesMultLayer.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

// Milliseconds: a painting that takes longer than the first is logged, and a map last painted
// longer ago than the second counts as loaded in EstadoProcesos.
constexpr unsigned kSlowPaintMs = 3000, kLatelyPaintedMs = 10000;
constexpr double kVagueness = 500, kBackdropVagueness = 5000;  // metres between a place on two maps
constexpr int kMostSlowPaintLines = 10, kPaletteSize = 256;

// Flattens the tree of maps, keeping the order front first. A map with layers is replaced by them,
// and a hidden one takes its whole branch out.
void AddShown(TMapa& map, std::vector<TMapa*>& shown) {
    if (!map.IsVisible()) return;
    if (!map.HasSubMaps()) return shown.push_back(&map);
    for (TMapa& layer : map.subMaps->maps) AddShown(layer, shown);
}

// The tracks, waypoints and photos in maps lie over all maps, and their names over those of the maps.
void PaintDataOf(TMapa& map, IDCcoord& idc) {
    // A map with layers is judged by its visibility alone, since scale and rotation are tested for
    // its layers further down the recursion.
    const bool inSight = map.HasSubMaps() ? map.IsVisible() : map.Visible(idc.EscalaMpix(), idc.Rumbo());
    if (!map.subMaps || !inSight) return;
    // Backwards, so that the first element is painted last and ends on top.
    for (int i = map.subMaps->others.Numero(); i-- > 0;)
        map.subMaps->others[i].Pinta_Elemento(idc, nullptr, nullptr);
    for (TMapa& layer : map.subMaps->maps) PaintDataOf(layer, idc);
}

// The counter is shared by all maps for the whole run. It moves only when the painting was slow
// and the mode is on, so quick paintings don't use up the ten lines.
void LogSlowPaint(const TMapa& map, unsigned ms) {
    static std::atomic<int> logged = 0;
    if (EsModoProto() && ms > kSlowPaintMs && logged++ < kMostSlowPaintLines)
        RegistraGPS(DString("SlowRepaint Pinta_Mapa_Raster_pda : ")
                        << ms << " " << map.nombre.nom_fitx_ext() << "\n",
                    true);
}

// One painting of the maps, from the rearmost one that can be seen to the front.
class MapsPainter {
public:
    // An elevation model that isn't vectorial counts in others_ too, and in elevations_ only while
    // its setting is on. Two raster maps and one such model give others_ 3 and elevations_ 1, so
    // others_ > elevations_ tells that there is more than models.
    MapsPainter(std::vector<TMapa*> maps, IDCcoord& idc, TParamsPintarCharts& params, TParamsSubTDib* request)
        : maps_(std::move(maps)), idc_(idc), params_(params), request_(request) {
        for (const TMapa* map : maps_) {
            others_ += !map->placeholder && !map->Es_Vectorial();
            elevations_ += map->Es_Dem() && Config->DEM.Pintar_Grid_Todo__DEM;
        }
    }

    // The list must not be empty, as RearmostSeen starts from size() - 1. Shading comes after the
    // maps because it multiplies what is already there, and names come last so that nothing of the
    // maps covers them. The underlay left at the end tells later painters on this canvas what lies
    // below.
    void Paint() {
        idc_.underlay = idc_.underlay_mode = 0;
        MapNames names(idc_);
        // Counts down without an unsigned index going below zero: with the rearmost at 2 it paints
        // 2, 1 and 0.
        for (size_t i = RearmostSeen() + 1; i-- > 0;) {
            names.BeginMap((maps_[i]->backdrop ? kBackdropVagueness : kVagueness) * idc_.Escala());
            Pinta_Mapa_Raster_pda(*maps_[i]);
        }
        if (idc_.modo == VIEW_Flat && Config->Mapa.DrawMapsShadingRelief &&
            Config->DEM.Sombreado_Todo_DEM != LIGHT_None && paintedAny_ && elevations_)
            PaintShading();
        names.Write();
        idc_.underlay = Underlay();
    }

private:
    size_t RearmostSeen() const {
        size_t start = maps_.size() - 1;
        // In the 3D scene the models at the rear end of the list aren't painted as maps, provided
        // that something other than the counted models is there.
        if (Config->_3D.ForceDrawDEM_3D == 0 && idc_.modo == VIEW_Scene && others_ > elevations_)
            while (start > 0 && maps_[start]->Es_Dem()) start--;
        // Finds the frontmost map that fills the screen; setting start to i also ends the loop.
        // With five maps and the second filling the screen, start becomes 1 and maps 2 to 4 are
        // skipped.
        for (size_t i = 0; i < start; i++)  // where a web map lacks a tile, those behind it show
            if (!maps_[i]->Es_Vectorial() && !maps_[i]->remote && maps_[i]->Pintaria_Toda_Pantalla(idc_))
                start = i;
        // Skipped maps are marked as complete, or EstadoProcesos could go on waiting for maps that
        // aren't painted.
        for (size_t hidden = start + 1; hidden < maps_.size(); hidden++) maps_[hidden]->completion = 1;
        return start;
    }

    int Underlay() const {
        return (paintedRasters_ ? IDCcoord::UNDERLAY_Rasters : 0) |
               (elevations_ ? IDCcoord::UNDERLAY_Elevations : 0);
    }

    // A copy of the caller's request with its counters at zero, so that Account adds the work of
    // one painting. Were they kept, 3 pending after one map and 2 more from the next would add up
    // to 8 instead of 5.
    TParamsSubTDib NewRequest() const {
        TParamsSubTDib request = request_ ? *request_ : TParamsSubTDib();
        request.pending = request.dem_refresco_min = 0;
        if (idc_.miniature) request.multithread = false;
        return request;
    }

    // Sums the pending work, keeps the lowest proportion and the latest error that has a text. A
    // model waiting for a refresh adds one to pendingWork, even when the caller gave no request.
    void Account(const TParamsSubTDib& request) {
        params_.pendingWork += request.pending + (request.dem_refresco_min != 0);
        if (!request_) return;
        request_->pending += request.pending;
        request_->proporcion = std::min(request_->proporcion, request.proporcion);
        if (request.texto_error.strlen()) request_->texto_error = request.texto_error;
    }

    void Pinta_Mapa_Raster_pda(TMapa& map) {
        // In the tilted view a model is painted as a map only when it is the sole one.
        if (map.Es_Dem() && idc_.modo == VIEW_Tilted && maps_.size() > 1) return;
        // Vector maps are told what lies below them once a raster or a model has been painted. One
        // with its own alpha channel gets 0, and a forced mode of 0 or more replaces the usual
        // one.
        if (map.Es_Vectorial() && paintedAny_) {
            const bool ownAlpha = map.GetTransparencia().alphaChannel;
            idc_.underlay = ownAlpha ? 0 : Underlay();
            idc_.underlay_mode = ownAlpha                          ? 0
                                 : params_.forcedUnderlayMode >= 0 ? params_.forcedUnderlayMode
                                                                   : IDCcoord::kVectorsOverRasters;
        }
        TParamsSubTDib request = NewRequest();
        const unsigned start = GetTickCount();
        const bool painted = map.Pinta(idc_, params_.halftone, params_.monitor, &request, params_.what);
        // The unsigned difference stays right when the tick counter wraps round to zero.
        LogSlowPaint(map, GetTickCount() - start);
        Account(request);
        // Models count in paintedAny_, which lets the shading start, but not in paintedRasters_,
        // which feeds the underlay.
        paintedAny_ |= painted && !map.Es_Vectorial();
        paintedRasters_ |= painted && !map.Es_Vectorial() && !map.Es_Dem();
    }

    // Of the part that is in sight; empty: they can't be told.
    std::vector<TPuntoCoord> CornersOf(const TMapa& model) const {
        std::vector<TPuntoCoord> corners;
        TRectIGd extent;
        if (!model.Incre_Extremos(extent, idc_, true)) return corners;
        const TRectIG view = idc_.GetClientRect();
        // Corners outside the window are moved to its edge: an extent from -300 to 900 in a window
        // from 0 to 800 is tested at 0 and 800. A single corner that can't be converted empties
        // the result.
        for (const double x : {extent.left, extent.right})
            for (const double y : {extent.top, extent.bottom})
                if (!idc_.cvar_inv(vector2D(std::clamp<double>(x, view.left, view.right),
                                            std::clamp<double>(y, view.top, view.bottom)),
                                   corners.emplace_back()))
                    return {};
        return corners;
    }

    // Paints the models a second time, front first, with the shading filter. A model is skipped
    // when one already shaded holds all four of its corners; two that hold them between them don't
    // count.
    void PaintShading() {
        constexpr float kEdgeOfCells = 200;  // metres
        std::vector<TMapa*> shaded;
        for (TMapa* map : maps_) {
            if (!map->Es_Dem()) continue;
            // Where another one has shaded the map, it would only darken it again.
            const std::vector<TPuntoCoord> corners = CornersOf(*map);
            const auto holdsAll = [&](TMapa* other) {
                return std::ranges::all_of(
                    corners, [&](const TPuntoCoord& p) { return other->Punto_Interior(p, kEdgeOfCells); });
            };
            // The test for empty is needed because all_of is true for an empty list: a model with
            // unknown corners would be skipped as soon as another had been shaded.
            if (!corners.empty() && std::ranges::any_of(shaded, holdsAll)) continue;
            TParamsSubTDib request = NewRequest();
            request.tipo_filtro = TCeldaRaster_BASE::kReliefShading;
            request.usar_madre = false;
            // The map's opacity is borrowed for this one painting, so nothing may leave the loop
            // before it is put back.
            const int opacity = std::exchange(map->opacity, TMapa::kMultiply);
            if (map->Pinta(idc_, params_.halftone, nullptr, &request)) shaded.push_back(map);
            map->opacity = opacity;
            Account(request);
        }
    }

    const std::vector<TMapa*> maps_;  // the front one first
    IDCcoord& idc_;
    TParamsPintarCharts& params_;
    TParamsSubTDib* const request_;
    int others_ = 0, elevations_ = 0;
    bool paintedAny_ = false, paintedRasters_ = false;
};

// A running average; Value returns the given substitute when nothing was added, which avoids
// dividing by zero.
struct Mean {
    double sum = 0;
    int count = 0;
    void Add(double value) { sum += value, count++; }
    double Value(double without) const { return count ? sum / count : without; }
};

}  // namespace

std::vector<TMapa*> TCjtoCharts::GetChartsPintar() const {
    std::vector<TMapa*> shown;
    for (TMapa* map : displayOrder_) AddShown(*map, shown);
    return shown;
}

void TCjtoCharts::Pinta(IDCcoord& idc, TParamsPintarCharts& params, TParamsSubTDib* request) {
    TColorIG background = Config->ColorFondoMapa();
    // Set before the early return, so that the caller reads 0 when there is nothing to paint.
    params.pendingWork = 0;
    if (params.clearBackground) idc.Borra_Fondo(background);
    std::vector<TMapa*> shown = GetChartsPintar();
    if (!IsVisible() || shown.empty()) return;
    // The canvas has been cleared with the colour as configured; alpha 0 applies just to the copy
    // that goes to avoid_color.
    background.SetAlpha(0);
    idc.avoid_color = background;
    MapsPainter(std::move(shown), idc, params, request).Paint();

    idc.ClearLabels();
    // Walks the open tree and not the flattened list, because tracks and photos hang on the maps
    // with layers, which AddShown leaves out.
    for (TMapa* map : displayOrder_) PaintDataOf(*map, idc);
}

// Returns true while something is still loading. Two finished maps and one at 0.4 give (100 + 100
// + 40) / 3 = 80 percent; download is -1 when no map has a figure for it.
bool TCjtoCharts::EstadoProcesos(double& progress, DString& names, double& download, bool& reloading) {
    constexpr double kComplete = 99.9999, kNearlyComplete = 99;
    Mean loaded, downloaded;
    names = "";
    reloading = false;
    for (TMapa* map : GetChartsPintar()) {
        reloading |= map->reloadPeriod > 0;
        // Asking for the state also drives the timed reloading, so this method is more than a
        // query.
        map->ReloadWhenDue();
        // Maps without a dynamic image, or not painted lately, count as finished; their old
        // completion would otherwise hold the progress back.
        if (!map->image || !map->image->EsDinamico() ||
            GetTickCount() - map->lastPaintTick >= kLatelyPaintedMs) {
            loaded.Add(100);
            continue;
        }
        const double percent = 100.0 * map->completion;
        loaded.Add(percent);
        if (percent < kNearlyComplete) names << map->nombre.nom_fitx_ext() << " ";
        if (map->sourceNumber < 0) continue;
        downloaded.Add(100.0 * map->sourceNumber);
        if (!names.strlen()) names = map->nombre.nom_fitx_ext();
    }
    progress = loaded.Value(0);
    download = downloaded.Value(-1);
    // The limit lies just under 100 to absorb rounding in the average. With no maps shown the
    // answer is false.
    return loaded.count && progress <= kComplete;
}

void TCjtoCharts::ActuVisNocturna() {
    TMapa::PlugIn_Init_Params("_INITPARAMS_.NV2", Config->Windows.Vision_Nocturna ? "/nightMode" : "");
    // After the new parameter is set, so that cells drawn in the former mode aren't used again.
    TVisorVarnoGPSFormat_Cache::ClearCache();
}

void TCjtoCharts::CancelaFiltros() {
    for (TMapa* map : displayOrder_) {
        if (map->image) map->image->ResetFiltro();
        for (int i = 0; map->subMaps && i < map->subMaps->maps.Numero(); i++)
            if (const auto& image = map->subMaps->maps[i].image) image->ResetFiltro();
    }
}

void TCjtoCharts::ReloadMapTiles() {
    for (TMapa& map : maps_) {
        if (!map.GetManagerTiles()) continue;
        // The tiles are looked up afresh first; then the cells that ended in an error are purged,
        // so that they can be asked for again.
        map.GetDib_tiles()->Reset_trovat();
        map.tileManager->Rescan();
        _CacheCeldas_GENERAL.Purge_Error_Cells();
    }
}

std::vector<TMapa*> TCjtoCharts::GetChartsRemote() const {
    std::vector<TMapa*> remote = displayOrder_;
    std::erase_if(remote, [](const TMapa* map) { return map->ModoChartRemoto() != REMOTE_Zones; });
    return remote;
}

// ---- For one image of all maps

bool TCjtoCharts::EsSoloGrises() const {
    for (const TMapa& map : maps_)
        if (!map.EsSoloGrises()) return false;
    return true;
}

// Looks for one palette of at most 256 colours that serves the whole set. A vector map, a map with
// layers or an image without a palette leads to 24 bits, a colour count of 0 and false.
bool TCjtoCharts::GetBitsPaletas(int& bitsPerPixel, int& colourCount, uint32_t (&palette)[256]) const {
    std::vector<uint32_t> colours;
    if (EsSoloGrises()) {
        // Repeats the grey in the three channels: 0x80 becomes 0x808080.
        for (uint32_t grey = 0; grey < kPaletteSize; grey++) colours.push_back(grey * 0x010101);
    } else {
        for (const TMapa& map : maps_) {
            const uint32_t* own = map.image ? map.image->GetPallete() : nullptr;
            if (map.vectorMap || map.subMaps || (map.image && !own)) {
                colours.clear();
                break;
            }
            // The first palette is taken whole, duplicates included, so its colours keep their
            // positions. Later ones add just what is new: 4 colours, then 3 with one in common,
            // make 6.
            const bool first = colours.empty();
            for (uint32_t colour : std::span(own, own ? size_t(map.image->GetNumColorsPallete()) : 0))
                if (colours.size() < kPaletteSize &&
                    (first || std::ranges::find(colours, colour) == colours.end()))
                    colours.push_back(colour);
        }
    }
    colourCount = int(colours.size());
    bitsPerPixel = colourCount ? 8 : 24;
    // Pads with zeros to exactly the size of the caller's array, so no entry is left unset.
    colours.resize(kPaletteSize);
    std::ranges::copy(colours, palette);
    return colourCount > 0;
}

bool TCjtoCharts::GetRectIGd_Mapas(TRectIGd& rect, IDCcoord& idc, bool onScreen) const {
    bool any = false;
    for (TMapa* map : displayOrder_) {
        TRectIGd own;
        if (!map->IsVisible() || map->placeholder) continue;
        // One visible map of unknown extent makes the whole result fail, since the rectangle would
        // be too small; rect may hold a partial result by then.
        if (!map->Incre_Extremos(own, idc, onScreen)) return false;
        // The first map replaces whatever the caller had in rect, and later ones extend it.
        if (!std::exchange(any, true)) rect = own;
        rect.Crece_Incluyendo(own);
    }
    return any;
}
