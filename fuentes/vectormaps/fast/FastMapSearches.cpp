// What is asked of the cells of a fast map: what lies under the mouse, roads, and where a layer is used.
#include <numbers>
#include <set>

#include "base/TMonitorProc.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "routing/network/TRedesMapa.h"
#include "settings/TConfig.h"
#include "vectormaps/cell/MapPlane.h"
#include "vectormaps/fast/TMapaVectorialFast.h"

namespace {

using Feature = TPolilineaFast;
using FeatureTest = std::function<bool(const Feature&)>;

// How a feature is packed into one number: the low 32 bits hold the feature above 8 bits of level,
// the high 32 bits the row above 16 bits of column.
constexpr int kLevelBits = 8, kColumnBits = 16, kKeyBits = 32;
constexpr double kLeastRadius = 2;  // metres
constexpr double kBusyFrom = 6;     // metres a second. Service roads and car parks have less

long long IndexOf(const TDatosBuscarPunto& search) {
    // The low half is known not to be negative here; a negative one would spread its sign over the
    // high half when the two are combined.
    return search.idx_poli < 0 ? -1 : static_cast<long long>(search.idx_poli2) << kKeyBits | search.idx_poli;
}

struct Found {
    NearestFeature nearest;
    HeldCell cell;  // null: nothing
    int cellIndex = -1;
};

// `nearest` is handed on from cell to cell with the best cost so far, which starts as the radius.
// The cell of the last improvement is kept with it, since a feature's number means nothing without
// its cell.
Found FindNearest(TLevelVectorialFast& level, const vector2D& p, double radius, double heading,
                  const FeatureTest& wanted) {
    Found found;
    found.nearest.cost = radius;
    const auto search = [&](int index) {
        const HeldCell cell = level.Busca_o_Crea(index);
        if (cell && cell->content.Localiza_Polilinea(p, wanted, heading, found.nearest))
            found.cell = cell, found.cellIndex = index;
    };
    const int own = level.CellAt(p);
    search(own);
    // This has to come after the search in the own cell. If a radius of 100 shrinks to 12 there, a
    // square 24 wide decides which neighbours are loaded instead of one 200 wide.
    const vector2D reach(found.nearest.cost, found.nearest.cost);
    for (const int index : level.CellsTouching({p - reach, p + reach}))
        if (index != own) search(index);
    return found;
}

// A road that leaves a cell comes into the next at the very same place, so the nearest ends belong together.
void JoinPieces(std::vector<std::vector<TPuntoCoord>> pieces, std::vector<TPuntoCoord>& road) {
    const auto gap = [](const TPuntoCoord& a, const TPuntoCoord& b) {
        return std::hypot(double(a.lon) - b.lon, double(a.lat) - b.lat);
    };
    // There must be at least one piece, and none may be empty, since their first and last points
    // are read. Extract_PolylineId sees to both.
    road = std::move(pieces.back());
    for (pieces.pop_back(); !pieces.empty();) {
        const auto next = std::ranges::min_element(pieces, {}, [&](const auto& piece) {
            return std::min(gap(road.back(), piece.front()), gap(piece.back(), road.front()));
        });
        // If the piece fits better before the road, the two change roles and appending will do for
        // both cases. Road B-C and piece A-B swap to A-B and B-C, and become A-B-C. The piece's
        // first point is left out, as the road already ends there.
        if (gap(road.back(), next->front()) > gap(next->back(), road.front())) road.swap(*next);
        road.insert(road.end(), next->begin() + 1, next->end());
        pieces.erase(next);
    }
}

}  // namespace

// ---- Under the mouse

// A point wins over a line, and a line over the outline of a polygon.
void TMapaVectorialFast::Localiza_Polilinea(const TPuntoCoord& point, TDatosBuscarPunto& search,
                                            float tolerance, float scale) {
    vector2D p;
    if (levels_.empty() || !Plane().Project(point, p)) return;
    const int levelIndex = LevelForScale(scale);
    TLevelVectorialFast& level = *levels_[levelIndex];
    // A negative tolerance means the configured number of pixels. The scale is in metres per
    // pixel, so 5 pixels at a scale of 4 make 20 metres.
    const double metres =
        std::max<double>(tolerance < 0 ? Config->PickTolerancePixels * scale : tolerance, kLeastRadius);
    // No more than the width of a cell, which keeps the number of cells to load small when the map
    // is zoomed far out.
    const double radius = std::min(metres * (projection_.GetUsaMetros() ? 1 : Plane().UnitsPerMetre(point)),
                                   level.rect.Ancho() / level.ncx);
    const auto layers = layers_->ById();
    // Each kind gets a search of its own over the whole radius, so a point at its rim still wins
    // over a line right under the mouse. Layers hidden at this scale can't be picked; features of
    // an unknown layer can.
    for (const auto kind : {&Feature::IsPoint, &Feature::IsLine, &Feature::IsPolygon}) {
        const Found found = FindNearest(level, p, radius, -1, [&](const Feature& f) {
            const auto layer = layers.find(f.TipoCapa);
            return (f.*kind)() && (layer == layers.end() || layer->second->EsPintable(scale, 0));
        });
        if (!found.cell) continue;
        // FeatureOf takes this apart again, so both must change together. Feature 3 on level 1
        // gives 769. In a level of 100 columns, cell 1005 is row 10 and column 5, which gives
        // 655365.
        search.idx_poli = found.nearest.feature << kLevelBits | levelIndex;
        search.idx_poli2 = found.cellIndex / level.ncx << kColumnBits | found.cellIndex % level.ncx;
        search.idx_punto = found.nearest.segment;
        return;
    }
}

auto TMapaVectorialFast::FeatureOf(long long index) -> FoundFeature {
    const auto element = uint32_t(index), place = uint32_t(index >> kKeyBits);
    const size_t levelIndex = uint8_t(element), feature = element >> kLevelBits;
    if (index < 0 || levelIndex >= levels_.size()) return {};
    TLevelVectorialFast& level = *levels_[levelIndex];
    const int column = uint16_t(place), row = int(place >> kColumnBits);
    // Level, row, column and feature are each compared with what this map has, so a number that
    // doesn't fit gives an empty result instead of a wrong read.
    const HeldCell cell =
        column < level.ncx && row < level.ncy ? level.Busca_o_Crea(row * level.ncx + column) : nullptr;
    return cell && feature < cell->content.features.size() ? FoundFeature{cell, int(feature)}
                                                           : FoundFeature();
}

void TMapaVectorialFast::Hint_Elemento(THintElementoParams& params) {
    params.texto = "";
    const FoundFeature found = FeatureOf(params.indice);
    if (!found.cell) return;
    const TDibVect& cell = found.cell->content;
    const Feature& f = cell.features[found.feature];
    // A feature without a name is introduced by its layer, if that is known.
    if (cell.NombrePolilinea(f).empty()) {
        if (TCapaPolilineas* layer = layers_->Busca(f.TipoCapa)) params.texto = layer->Nom__Elemento();
        return AddRoadHint(found, params.texto);
    }
    for (const auto part : {TDibVect::Name, TDibVect::Phone, TDibVect::Description, TDibVect::Url}) {
        DString line = ProgramText(cell.NombrePolilinea(f, part));
        line.Saca_Espacios_AntesDespues();
        if (!line.strlen() || (part == TDibVect::Phone && !f.IsPoint())) continue;  // there: how it is spoken
        params.texto.AddCommaSical("\r\n");
        params.texto << line;
    }
    AddRoadHint(found, params.texto);
}

bool TMapaVectorialFast::Busca_Objetos_en(const TPuntoCoord& point, float scale,
                                          VectorP<TElementoGPS>& found) {
    TDatosBuscarPunto search;
    Localiza_Polilinea(point, search, -1, scale);
    const FoundFeature hit = FeatureOf(IndexOf(search));
    const bool onNetwork = networks_->PickIfShown(point, found);
    // The base class is called first so that it adds its objects even when the network has already
    // found some.
    if (!hit.cell) return TMapaVectorialBase::Busca_Objetos_en(point, scale, found) || onNetwork;
    // The line belongs to the map and so outlives this call, until the next hit replaces it.
    picked_ = std::make_unique<TPolilineaCoords>(this);
    PolilineaFast_to_PolilineaCoord(hit.cell->content, hit.feature, *picked_);
    picked_->capa = layers_->Busca(picked_->capa_id);
    picked_->bits.solo_lectura = true;
    found.Anyade(*picked_);
    return true;
}

void TMapaVectorialFast::PolilineaFast_to_PolilineaCoord(const TDibVect& cell, int feature,
                                                         TPolilineaCoords& out) const {
    const Feature& f = cell.features[feature];
    const MapPlane plane = Plane();
    // Emptying it first lets a caller use one object for several features, as Extract_PolylineId
    // does. Vertices that can't be unprojected are left out, so there may be fewer than the
    // feature has.
    out.Vacia();
    for (int i = 0; i < f.NumPunts; i++)
        if (TPuntoCoord place; plane.Unproject(cell.GetPoint(f.firstPoint + i), place)) out.AddVertex(place);
    out.nombre = ProgramText(cell.FullName(f));
    out.capa_id = f.TipoCapa;
    out.tipo = f.IsPoint() ? POLIL__PUNTO : f.IsPolygon() ? POLIL__POLIGONO : POLIL__LINEA;
    out.sentido = int8_t(f.OneWay());
    out.id_origen = f.IdPoly == Feature::kNoId ? -1 : f.IdPoly;
    out.RoutingInfo().flags = f.EsTunel ? TExtRoutingInfo::Tunnel : 0;
    out.RoutingInfo().speed = uint8_t(f.Speed * Feature::kKmhPerSpeed);
    out.Crea_Rects();
}

// ---- Roads

bool TMapaVectorialFast::NearestRoad(const TPuntoCoord& point, double radius, double heading, RoadHit& hit,
                                     WhichRoads which) {
    const MapPlane plane = Plane();
    vector2D p;
    if (levels_.empty() || !plane.Project(point, p)) return false;
    const auto is_busy = [&](const Feature& f) {
        const TCapaPolilineas* const layer = std::as_const(*layers_).Busca(f.TipoCapa);
        // A layer that is unknown, or has no speed, counts as busy; what is left out is known to
        // be for walking or slower than 6 metres a second, about 21.6 km/h.
        return !layer || (layer->clase_ruta != ROAD_Walking &&
                          (layer->velocidad <= 0 || layer->velocidad >= kBusyFrom));
    };
    const Found found = FindNearest(
        *levels_[0], p, std::max(radius, kLeastRadius) * plane.UnitsPerMetre(point),
        heading * 180 / std::numbers::pi, [&](const Feature& f) {
            // Features without an id are no use to the callers, which look the road up by its id
            // afterwards.
            return f.IsLine() && f.IdPoly != Feature::kNoId &&
                   (which != ROADS_WithName || f.nameOffset >= 0) && (which != ROADS_Busy || is_busy(f));
        });
    hit = {found.cell, found.nearest.feature, found.nearest.segment, {}};
    return found.cell && plane.Unproject(found.nearest.place, hit.place);
}

bool TMapaVectorialFast::Extract_PolylineId(int levelIndex, const TPuntoCoord& a, const TPuntoCoord& b,
                                            int id, TPolilineaCoords& road) {
    vector2D from, to;
    if (levelIndex < 0 || levelIndex >= GetNumLevels() || !Plane().Project(a, from) ||
        !Plane().Project(b, to))
        return false;
    TLevelVectorialFast& level = *levels_[levelIndex];
    std::vector<int> waiting = level.CellsTouching({from, to});
    // Holds the cells that have ever been queued, including those already read. Without it two
    // neighbours would send the search back and forth for ever.
    std::set<int> queued(waiting.begin(), waiting.end());
    std::vector<std::vector<TPuntoCoord>> pieces;
    while (!waiting.empty()) {
        const int index = waiting.back(), column = index % level.ncx, row = index / level.ncx;
        waiting.pop_back();
        const HeldCell held = level.Busca_o_Crea(index);
        const TDibVect& cell = held->content;
        for (int i = 0; i < int(cell.features.size()); i++) {
            if (!cell.features[i].IsLine() || cell.features[i].IdPoly != (id & Feature::kNoId)) continue;
            // `road` serves as workspace for each piece. From the last one it keeps name, layer
            // and the like, while its vertices are replaced by the joined ones at the end.
            PolilineaFast_to_PolilineaCoord(cell, i, road);
            if (!road.Vertices().empty()) pieces.emplace_back(road.Vertices().begin(), road.Vertices().end());
            // Through a corner it goes on in the cell across it.
            const int borders = cell.GetContinuidadesPolilinea(cell.features[i]);
            // Each border the piece touches widens the range by one cell, unless the map ends
            // there. East alone adds one neighbour; north and east together add three, the
            // diagonal one among them.
            for (int y = row - (borders & TDibVect::South && row > 0);
                 y <= row + (borders & TDibVect::North && row + 1 < level.ncy); y++)
                for (int x = column - (borders & TDibVect::West && column > 0);
                     x <= column + (borders & TDibVect::East && column + 1 < level.ncx); x++)
                    if (queued.insert(y * level.ncx + x).second) waiting.push_back(y * level.ncx + x);
        }
    }
    if (pieces.empty()) return false;
    std::vector<TPuntoCoord> joined;
    JoinPieces(std::move(pieces), joined);
    road.SetVertices(joined);
    road.VerticesChanged();
    return true;
}

// ---- Layers

bool TMapaVectorialFast::Busca_Elemento_Capa(int layerId, TRectCoord& found, TElementoGPS*& first,
                                             TMonitorProc* monitor) {
    // Stays null: the answer is the rectangle in `found`.
    first = nullptr;
    const auto lookInto = [&](const TDibVect& cell) {
        const int feature = cell.Busca_Elemento_Capa(layerId);
        if (feature < 0) return false;
        TPolilineaCoords line;
        PolilineaFast_to_PolilineaCoord(cell, feature, line);
        found.Vacia();
        return line.Incre_Extremos(found);
    };
    // The cells in sight are at hand already, and a hit there saves going through the whole map on
    // disk.
    if (std::ranges::any_of(inSight_, [&](const HeldCell& cell) { return lookInto(cell->content); }))
        return true;
    for (const auto& level : levels_) {
        TMonitorProc::Start(monitor, level->ncx * level->ncy);
        for (int cell = 0; cell < level->ncx * level->ncy; cell++) {
            if (lookInto(level->Lee_Celda_Disk(cell))) return true;
            // Stopping gives the same false as a layer that isn't used, so the caller has to ask
            // the monitor which it was.
            if (monitor && !monitor->Incre()) return false;
        }
    }
    return false;
}
