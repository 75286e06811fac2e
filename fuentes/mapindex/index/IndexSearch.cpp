// What the index knows of a place, and the frames of its maps.
#include "base/System.h"
#include "canvas/IDCcoord.h"
#include "geo/plane/Segments.h"
#include "mapindex/index/TDemIndex.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/raster/RequestModes.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "vectormaps/fast/TMapaVectorialFast.h"

namespace {

// Busca_Lista_Mapas_En takes only maps that share a bit with its mask, so "any kind" needs all the
// bits set there. Busca_Mejor_Mapa_En reads a mask of 0 as no restriction.
constexpr unsigned kAnyKind = 0xFFFF;

// Lower is better; nothing: not eligible.
std::optional<double> Cost(TMapa& map, const TPuntoCoord& point, float target, int mode) {
    // Scales grow with detail, so a negated scale makes the finest map the cheapest.
    constexpr double kFinerMargin = 0.0001, kCoarserMargin = 0.06001, kUnchartedShare = 0.1;
    constexpr double kCoarserShare = 0.1;  // a margin that also overview maps leave
    const double scale = map.Escala_pixM(&point);
    const auto ifPositive = [](double value, double cost) {
        return value > 0 ? std::optional(cost) : std::nullopt;
    };
    switch (mode) {
        case BEST_Finest:
        case BEST_FinestAnywhere:
            return ifPositive(scale, -scale);
        case BEST_FinestCharted:
            // An uncharted map counts with a tenth of its scale: one of scale 2 costs -0.2 and
            // loses to a charted one of scale 0.3, at -0.3. It still wins where nothing charted is
            // fine enough.
            return ifPositive(scale, -scale * (map.check_Navionics(point) ? 1 : kUnchartedShare));
        case BEST_Closest:
            // No test for a positive scale here: a map of scale 0 stays eligible, at the cost of
            // the target itself.
            return std::abs(target - scale);
        case BEST_NextFiner:
            // The margin keeps out a map of the target scale itself. Among the finer ones the cost
            // is the plain scale, so the next step up wins and not the finest.
            return ifPositive(scale - target - kFinerMargin, scale);
        case BEST_NextCoarser:
            // The margin is a tenth of the target but at most 0.06001. A target of 1 needs a scale
            // below 0.93999, one of 0.2 a scale below 0.18. The negated scale then picks the
            // finest of those that are coarser.
            return ifPositive(target - scale - std::min(kCoarserMargin, kCoarserShare * target), -scale);
        default:
            return {};
    }
}

bool CoverTheSame(const IndexBox& a, const IndexBox& b) {
    constexpr double kMostShare = 0.1;
    // The tolerance comes from the first box alone: if it is 2 degrees wide, its west and east
    // edges may each be up to 0.2 degrees off those of the other.
    const double width = (a.maxX - a.minX) * kMostShare, height = (a.maxY - a.minY) * kMostShare;
    return std::abs(a.minX - b.minX) <= width && std::abs(a.maxX - b.maxX) <= width &&
           std::abs(a.minY - b.minY) <= height && std::abs(a.maxY - b.maxY) <= height;
}

// Of two that are as fine. Frames of neighbours overlap, and say little of where their roads end: the nearer
// roads count. Editions of a map have about the same frame and roads: there it is the newer one.
bool IsBetter(const TChartIndex& map, const TChartIndex& than, const TPuntoCoord& place) {
    constexpr double kBuiltMeanwhile = 0.0005;  // degrees: some 50 m
    const bool coverTheSame = CoverTheSame(map.box, than.box), isNewer = map.fileDate > than.fileDate;
    // Roads are compared only if both maps share a routable bit and there is a place to measure
    // from. Otherwise a map can replace another only as its newer edition.
    if (!(map.kind & than.kind & MAPKIND_Routable) || !place.Rellenado()) return coverTheSame && isNewer;
    const double distance = TMapaVectorialFast::DistanceToJunction(map.vectorFile, place);
    const double other = TMapaVectorialFast::DistanceToJunction(than.vectorFile, place);
    // Equality is tested first because two infinite distances would subtract to NaN, which is not
    // below any limit.
    const bool areEditions =
        coverTheSame && (distance == other || std::abs(distance - other) < kBuiltMeanwhile);
    return areEditions ? isNewer : distance < other;
}

// Walks the candidates once and keeps the one of least rank; on a tie the earlier one stays unless
// IsBetter prefers the later. Returns its position in the index, or -1 if none is eligible.
template <class CostOf>
int Best(const TIndiceMapas& index, const std::vector<int>& candidates, bool skipIgnored,
         const TPuntoCoord& place, CostOf costOf) {
    int best = -1;
    std::pair<bool, double> least;  // any of the user's own maps beats a web map, and the shipped world
    for (const int position : candidates) {
        TChartIndex& map = index.Map(position);
        // Maps that failed to open are passed over only on request, but web maps whenever their
        // automatic loading is off.
        if ((skipIgnored && map.failedToOpen) || (map.remote && !Config->Mapa.AutoLoad_RemoteMaps)) continue;
        const bool lastResort = map.remote || map.backdrop;
        const std::optional<double> cost = costOf(map);
        // Pairs compare the flag first, so a user's map of any cost ranks before a last resort of
        // the best cost. The 0 for a missing cost is only a filler: the next test drops that map.
        const std::pair rank(lastResort, cost.value_or(0));
        // The memory test stands last so that it runs only for a map that would win or tie. One
        // that doesn't fit is skipped without becoming the best, which leaves the way open for a
        // coarser map that does fit.
        if (!cost || (best >= 0 && rank > least) || !index.MapaCabeRam(position)) continue;
        // On an exact tie only; this may have to measure roads in both vector files, so it comes
        // after the cheaper tests.
        if (best >= 0 && rank == least && !IsBetter(map, index.Map(best), place)) continue;
        best = position;
        least = rank;
    }
    return best;
}

// Those whose names are searched for.
std::vector<DString> UserFolders(const DString& ofIndex) {
    // An index with folders of its own uses just those, so "a;b" gives two. One without takes the
    // folders for maps, tracks, waypoints and routes from the settings.
    std::vector<DString> folders;
    VectorS<DString> own;
    ofIndex.Separa_En_Palabras_SinEspacios(",;", own);
    for (const DString& folder : own) folders.push_back(folder);
    const auto& settings = Config->Directorios;
    if (folders.empty())
        for (const TConfigDirs* kind :
             {&settings.Maps2, &settings.Vuelos, &settings.Balizas, &settings.Rutas})
            for (const DString& folder : *kind) folders.push_back(folder);
    return folders;
}

// Of equally fine ones the newer.
void AppendFinestFirst(std::vector<std::pair<float, TMapa*>> maps, VectorP<TMapa>& found) {
    // The sort is stable: maps with the same scale and date keep the order in which the caller
    // found them.
    std::ranges::stable_sort(maps, [](const auto& a, const auto& b) {
        return a.first != b.first ? a.first > b.first : a.second->fileDate > b.second->fileDate;
    });
    for (const auto& [scale, map] : maps) found.Anyade(map);
}

IndexBox BoxOf(const TRectCoord& rect) {
    IndexBox box;
    rect.Exporta_LatLon84(box.minX, box.minY, box.maxX, box.maxY);
    return box;
}

bool ShowsFrames(const IDCcoord& idc) {
    return Config->Mapa.Pintar_RecuadrosMapas && !idc.calibrating && idc.modo == VIEW_Flat;
}

// What was opened from elsewhere leaves with its map.
bool LiesInMapFolders(const TStringNomFitx& file) {
    // Resta_Path cuts the folder off the name it is called on, so it gets a copy.
    for (const DString& folder : Config->Directorios.Maps2)
        if (TStringNomFitx(file).Resta_Path(folder)) return true;
    return false;
}

// The setting may keep the frames to the maps of one folder.
bool HasFrame(const TMapa& entry, TCjtoCharts& open) {
    const DString folder = Config->Directorios.Dir_Mapas_Marcos.d_str();
    // The backdrop has no frame, whatever the settings. An empty folder setting lets all other
    // maps through.
    if (entry.backdrop || (folder.strlen() && !TStringNomFitx(entry.nombre).Resta_Path(folder))) return false;
    const TMapa* map = open.Busca_Mapa(entry.nombre);
    // For an open map its own visibility decides, wherever the file lies; the folders count only
    // for one that isn't open.
    return map ? map->bits.visible : LiesInMapFolders(entry.nombre);
}

// In pixels.
double DistanceToFrame(const TMapa& map, const TPointIG& pixel, const IDCcoord& idc) {
    const auto corners = map.zoneCoords->Vertices();
    double least = HUGE_VAL;
    // A world map skips the loop and keeps the infinite distance, so it can't be picked by its
    // frame. The remainder below closes the outline: of four corners, the last is joined to the
    // first.
    for (size_t i = 0; !map.worldMap && i < corners.size(); i++) {
        vector2D from, to;
        // An edge with an end that can't be projected is left out; the others still count.
        if (!idc.cvar(corners[i], from) || !idc.cvar(corners[(i + 1) % corners.size()], to)) continue;
        if (const double distance = Distancia_Punto_Segmento(pixel.vec2D(), from, to, nullptr); distance >= 0)
            least = std::min(least, distance);
    }
    return least;
}

}  // namespace

SoughtName TIndiceMapas::Sought(const char* typed) const {
    // Without typed text the folders aren't gathered, as SoughtName then matches before it looks
    // at them.
    return {typed, typed && *typed ? UserFolders(folders) : std::vector<DString>()};
}

std::vector<int> TIndiceMapas::Near(const IndexBox& degrees) const {
    // A hit only says that the boxes touch. Searches that need the true borders test each map
    // again.
    const std::vector<BoxIndex::Id> hits = boxes_.TouchingSorted(degrees);
    return {hits.begin(), hits.end()};
}

std::vector<int> TIndiceMapas::Candidates(const TPuntoCoord& point, bool anywhere) const {
    // Starts with all positions for a search anywhere, and with none otherwise. An empty point
    // without that flag therefore finds nothing, and not everything.
    std::vector<int> positions(anywhere ? contents_.maps.size() : 0);
    std::iota(positions.begin(), positions.end(), 0);
    if (anywhere || !point.Rellenado()) return positions;
    positions = Near(IndexBox::Around(point.Lon(), point.Lat()));
    // The boxes are wider than the maps, so the exact outline has the last word.
    std::erase_if(positions, [&](int i) { return !Map(i).Punto_Interior(point, 0); });
    return positions;
}

bool TIndiceMapas::MapaCabeRam(int position) const {
    return TGestorRAM::HayMemoriaTotal(double(Map(position).Memoria_Estimada()));
}

int TIndiceMapas::Busca_Mejor_Mapa_En(const TPuntoCoord& point, bool skipIgnored, float target, int mode,
                                      unsigned kinds) const {
    // Only BEST_FinestAnywhere looks beyond the maps that contain the point. The kind is checked
    // before the cost, so a map of another kind is never measured.
    return Best(*this, Candidates(point, mode == BEST_FinestAnywhere), skipIgnored, point, [&](TMapa& map) {
        return kinds && !(unsigned(map.kind) & kinds) ? std::nullopt : Cost(map, point, target, mode);
    });
}

int TIndiceMapas::Busca_Mejor_Mapa_En(const TPuntoCoord& a, const TPuntoCoord& b, bool skipIgnored) const {
    // The candidates contain the first point, and the cost exists only if the second lies inside
    // too. Ties are judged from the centre between both, so neither end is favoured.
    return Best(*this, Candidates(a, false), skipIgnored, TRectCoord(a, b).Centro(), [&](TMapa& map) {
        return map.Punto_Interior(b, 0) ? std::optional<double>(-map.Escala_pixM()) : std::nullopt;
    });
}

void TIndiceMapas::Busca_Lista_Mapas_En(const TPuntoCoord& point, VectorP<TMapa>& found, bool withRemote,
                                        const char* filter, bool anywhere, unsigned kinds) const {
    const SoughtName sought = Sought(filter);
    std::vector<std::pair<float, TMapa*>> maps;
    // Here a mask of 0 finds nothing. In a search anywhere the chart coverage isn't asked, and the
    // point may be empty: the scale is then taken without a place.
    for (const int position : Candidates(point, anywhere))
        if (TMapa& map = Map(position); unsigned(map.kind) & kinds && (withRemote || !map.remote) &&
                                        sought.InFile(map.nombre, {}) &&
                                        (anywhere || map.check_Navionics(point)))
            maps.emplace_back(map.Escala_pixM(point.Rellenado() ? &point : nullptr), &map);
    AppendFinestFirst(std::move(maps), found);
}

void TIndiceMapas::Busca_Lista_Mapas_En2(const TPuntoCoord& a, const TPuntoCoord& b,
                                         VectorP<TMapa>& found) const {
    std::vector<std::pair<float, TMapa*>> maps;
    // Web maps are left out, and both points must lie inside the same map.
    for (const int position : Candidates(a, false))
        if (TMapa& map = Map(position); !map.remote && map.Punto_Interior(b, 0))
            maps.emplace_back(map.Escala_pixM(), &map);
    AppendFinestFirst(std::move(maps), found);
}

void TIndiceMapas::Busca_Lista_Mapas_Rect(const TRectCoord& rect, VectorP<TMapa>& found) const {
    // The boxes give a first choice; then the real extent must touch the rectangle. The result
    // keeps the order of the index and isn't sorted by scale.
    for (const int position : Near(BoxOf(rect))) {
        TMapa& map = Map(position);
        if (TRectCoord extent; !map.remote && map.Incre_Extremos(extent) && extent.Rect_Contacto(rect))
            found.Anyade(map);
    }
}

std::vector<TDemIndex*> TIndiceMapas::Busca_Lista_Dems_En(const TPuntoCoord& point, const char* filter,
                                                          bool anywhere) const {
    const SoughtName sought = Sought(filter);
    std::vector<TDemIndex*> found;
    for (const auto& model : contents_.models)
        if ((anywhere || model->Punto_Pertenece(point, false, false)) && sought.InFile(model->nombre, {}))
            found.push_back(model.get());
    // Greatest scale first; equal ones keep the order of the index.
    std::ranges::stable_sort(found, std::greater(), &Tdem::Escala);
    return found;
}

std::vector<const TIndexElemRect*> TIndiceMapas::Busca_Lista_Objetos_EnK(const TPuntoCoord& point,
                                                                         const char* filter,
                                                                         float radius) const {
    // A radius below this drops the place, so entries without an extent are found as well. From
    // here up to 0 the rectangle remains the bare point, and a positive radius widens it.
    constexpr float kAnywhere = -0.5f;
    const SoughtName sought = Sought(filter);
    TRectCoord around;
    around.Incrementa(point);
    if (radius > 0) around.Expandete(radius);
    std::vector<const TIndexElemRect*> found;
    for (const TIndexElemRect& entry : contents_.objects)
        if ((radius < kAnywhere || (entry.extent.filled && entry.extent.Rect_Contacto(around))) &&
            sought.InFile(entry.file, entry.title))
            found.push_back(&entry);
    return found;
}

std::vector<TItemElemRectRet> TIndiceMapas::Busca_Lista_Objetos_En(const TPuntoCoord& point,
                                                                   const char* filter, float radius) const {
    constexpr float kLeastRadius = 0.5f;
    // Maps and models have no radius: below 0.5 they are listed from anywhere. The objects use the
    // radius itself, so with 0 they still have to touch the point.
    const bool anywhere = radius < kLeastRadius;
    VectorP<TMapa> maps(10, 10, false);
    Busca_Lista_Mapas_En(point, maps, true, filter, anywhere, kAnyKind);
    std::vector<TItemElemRectRet> items;
    for (TMapa& map : maps) {
        TItemElemRectRet& item = items.emplace_back();
        item.file = map.nombre;
        item.kind = map.Tipo();
        item.date = map.fileDate;
        item.scale = map.Escala_pixM(&point);
        item.remote = map.remote;
        map.Incre_Extremos(item.extent);
    }
    // Items made from models, like those from maps, get no title, so only their file and folder
    // names can match below.
    for (const TDemIndex* model : Busca_Lista_Dems_En(point, filter, anywhere)) {
        TItemElemRectRet& item = items.emplace_back();
        item.file = model->nombre;
        item.kind = OBJ_Dem;
        item.extent = model->extent;
        item.scale = model->Escala();
    }
    // Only the part shared with the index entry is copied over; the fields that the item adds keep
    // their initial values.
    for (const TIndexElemRect* entry : Busca_Lista_Objetos_EnK(point, filter, radius))
        static_cast<TIndexElemRect&>(items.emplace_back()) = *entry;
    // The searches above tell only that something matched. Matching again separates hits on the
    // phrase as typed from those by single words; without a filter all items count as typed.
    const SoughtName sought = Sought(filter);
    for (TItemElemRectRet& item : items)
        item.asTyped = sought.InFile(item.file, item.title) == SoughtName::AsTyped;
    return items;
}

// ---- Frames

void TIndiceMapas::Pintar_Marcos_Charts(IDCcoord& idc, TCjtoCharts& open) const {
    if (!ShowsFrames(idc) || !MapCount()) return;
    TRectCoord seen;
    // If the window can't be turned back into coordinates, as a whole or in part, all maps are
    // gone through instead of none.
    const bool bounded = idc.cvar_inv(idc.GetClientRectV(), seen) && seen.filled;
    for (const int position : bounded ? Near(BoxOf(seen)) : Candidates({}, true)) {
        if (TChartIndex& entry = Map(position); HasFrame(entry, open)) entry.Pinta_Marcos(idc, 0);
    }
}

TChartIndex* TIndiceMapas::Localiza_Extremo_Chart_Proximo(const TPointIG& pixel, IDCcoord& idc,
                                                          TCjtoCharts& open) const {
    constexpr int kReach = 4;  // pixels
    TRectCoord around;
    // The square around the pixel only narrows down the maps; the distance to each edge decides.
    if (!ShowsFrames(idc) ||
        !idc.cvar_inv(TRectIG(pixel.x - kReach, pixel.y - kReach, pixel.x + kReach, pixel.y + kReach),
                      around))
        return nullptr;
    TChartIndex* nearest = nullptr;
    // Starting at the reach itself means that a frame 4 pixels away is no longer hit, but one at
    // 3.9 is. At equal distances the first found stays.
    double least = kReach;
    for (const int position : Near(BoxOf(around)))
        if (const double distance = DistanceToFrame(Map(position), pixel, idc);
            distance < least && HasFrame(Map(position), open))
            nearest = &Map(position), least = distance;
    // The entry still belongs to the index, and is null if no frame was near enough.
    return nearest;
}
