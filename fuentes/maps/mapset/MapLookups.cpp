// Questions that all open maps answer together. The map in front wins.
#include "canvas/IDCcoord.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "geocoding/TGeoCode.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "routing/network/TCacheCeldasRedMapa.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

constexpr char kRoutingMapName[] = "/routingmap";
constexpr int kNearlyInvisible = 32;  // of a map's opacity
constexpr float kLineSearchFactor = 10;

template <class Maps, class Test>
int CountIf(const Maps& maps, Test test) {
    int count = 0;
    for (const TMapa& map : maps) count += test(map);
    return count;
}

template <class Test>
TMapa* FirstOf(const std::vector<TMapa*>& maps, Test test) {
    const auto found = std::ranges::find_if(maps, [&](TMapa* map) { return test(*map); });
    return found == maps.end() ? nullptr : *found;
}

bool Offers(const TMapa& map, int data) {
    if (!map.vectorMap) return false;
    const TMapaVectorialBase& vectors = *map.vectorMap;
    return (data == ROUTING_Roads && vectors.HayInfoRed()) || (data == ROUTING_Pois && vectors.HayPOIs()) ||
           (data == ROUTING_Addresses && vectors.HayInfoGeocoding()) ||
           (data == ROUTING_PoiIndex && vectors.HayPOIsIndex());
}

bool HasRoadsOf(const TMapa& map, const DString& country) {
    if (!Offers(map, ROUTING_Roads)) return false;
    for (const DString& name : map.vectorMap->countries) {
        DString wanted = country;
        wanted.ChangeCodepage(name.GetCodepage());
        if (!name.Strcmpi(wanted)) return true;
    }
    return false;
}

TDatosBuscarPunto NearestLine(TMapaVectorialBase& vectors, const TPuntoCoord& point,
                              unsigned short projection, bool byInside, float tolerance, float scale) {
    TDatosBuscarPunto search;
    search.proyeccion =
        projection ? projection : static_cast<unsigned short>(vectors.Proyeccion_Display().GetHandle());
    search.flags = TDatosBuscarPunto::Vertices | TDatosBuscarPunto::Segments;
    search.marca1 = byInside;
    vectors.Localiza_Polilinea(point, search, tolerance, scale);
    return search;
}

// How far the best answer is from the asked house, in numbers; 0 when none was asked for.
long long HousesAway(const VectorP<TGeoCode>& places, int house) {
    if (house <= 0 || !places.Numero() || places[0].IsMoreMarker()) return 0;
    return places[0].streetnum > 0 ? std::llabs(0LL + places[0].streetnum - house) : INT_MAX;
}

}  // namespace

// ---- About all maps

bool TCjtoCharts::EsVacio() const { return !HayChart() || (maps_.Numero() == 1 && maps_[0].Es_Vacio()); }

int TCjtoCharts::NumeroVectoriales() const {
    return CountIf(maps_, [](const TMapa& map) { return map.Es_Vectorial(); });
}

int TCjtoCharts::NumeroVectorialesEditables() const {
    return CountIf(maps_, [](const TMapa& map) { return map.VectorialEditable(); });
}

TMapa* TCjtoCharts::GetVectorialEditable() {
    for (TMapa& map : maps_)
        if (map.VectorialEditable()) return &map;
    return nullptr;
}

bool TCjtoCharts::HayRasters() const {
    return FirstOf(displayOrder_, [](const TMapa& map) { return map.Es_Raster(); });
}

bool TCjtoCharts::HayMapasPintables3D() const {
    return FirstOf(displayOrder_, [](const TMapa& map) {
        return map.Es_Dem() || map.Es_Raster() || (map.vectorMap && map.vectorMap->Pintable3D(false));
    });
}

bool TCjtoCharts::HayVectorialesPintables3D() const {
    return CountIf(maps_, [](const TMapa& map) { return map.vectorMap && map.vectorMap->Pintable3D(true); });
}

bool TCjtoCharts::Permites_Zonas_Editables() const {
    return !CountIf(maps_, [](const TMapa& map) { return map.noEditableZones; });
}

double TCjtoCharts::Escala_Dib() { return HayChart() ? Primario()->Escala_Dib_pixM(0) : 1; }

double TCjtoCharts::Escala_Dib_Mejor(int mode) const {
    double finest = -1;
    for (const TMapa& map : maps_) finest = std::max<double>(finest, map.Escala_Dib_pixM(mode));
    return finest < 0 ? 1 : finest;
}

long long TCjtoCharts::Memoria_Total_Usada() {
    long long bytes = CacheCeldasRed().MemoriaUsada();
    for (TMapa& map : maps_) bytes += map.Memoria_Total_Usada(false);
    return bytes;
}

bool TCjtoCharts::Incre_Extremos(TRectCoord& rect) {
    bool grown = false;
    for (TMapa& map : maps_)
        if (map.IsVisible()) grown |= map.Incre_Extremos(rect);
    return grown;
}

void TCjtoCharts::Cambia_Datums_Todo(int from, int to) {
    for (TMapa& map : maps_) map.Cambia_Datums_Todo(from, to);
}

void TCjtoCharts::LanguageChanged() {
    for (TMapa& map : maps_)
        if (map.vectorMap) map.vectorMap->SetLanguage();
}

// ---- Finding a map

int TCjtoCharts::Busca_Chart_Tipo(int kind) const {
    for (int i = 0; i < maps_.Numero(); i++)
        if (maps_[i].kind & kind) return i;
    return -1;
}

TMapa* TCjtoCharts::Busca_Mapa(const TStringNomFitx& file) {
    for (TMapa& map : maps_)
        if (map.nombre == file || (map.subMaps && file.es_extension("hmap") && file == map.nombre.npath()))
            return &map;
    return nullptr;
}

TMapa* TCjtoCharts::Busca_Mapa_nomfitx(const char* name) {
    if (DString(name) == kRoutingMapName) return GetDefaultRoutingMapM(ROUTING_Pois);
    for (TMapa& map : maps_)
        if (!map.nombre.nom_fitx_ext().Strcmpi(name)) return &map;
    return nullptr;
}

bool TCjtoCharts::Busca_Elemento_GPS(const TElementoGPS& element) const {
    return &element == this ||
           CountIf(maps_, [&](const TMapa& map) { return map.Busca_Elemento_GPS(element); });
}

TMapa* TCjtoCharts::Busca_Mapa_En(const TPuntoCoord& point, float tolerance, unsigned short projection,
                                  long long* elementId, int flags) {
    const auto takesPart = [&](TMapa& map) {
        return map.IsVisible() && (!(flags & kOnlyTiledMaps) || map.GetManagerTiles());
    };
    TMapa* exact = FirstOf(displayOrder_, [&](TMapa& map) {
        if (!takesPart(map) || map.opacity <= kNearlyInvisible || !map.Punto_Interior(point, 0)) return false;
        if (!elementId || !map.vectorMap) return true;
        const TDatosBuscarPunto found =
            NearestLine(*map.vectorMap, point, projection, false, tolerance * kLineSearchFactor, tolerance);
        if (found.idx_poli == -1 && found.idx_poli2 == -1) return false;
        *elementId =
            static_cast<long long>(uint64_t(uint32_t(found.idx_poli2)) << 32 | uint32_t(found.idx_poli));
        return true;
    });
    return exact ? exact : FirstOf(displayOrder_, [&](TMapa& map) {
        return takesPart(map) && map.Punto_Interior(point, tolerance);
    });
}

TColorIG TCjtoCharts::GetColor(const TPuntoCoord& point, IDCcoord& idc) {
    const TMapa* map = Busca_Mapa_En(point, float(idc.EscalaMpix()), 0, nullptr, 0);
    return map ? map->GetColor(point, nullptr) : TColoresIG::White;
}

TPolilineaCoords* TCjtoCharts::BuscaPolilinea(const TPuntoCoord& point, float tolerance,
                                              unsigned short projection, float scale, bool withPoints) {
    for (TMapa* map : displayOrder_) {
        auto* vectors = dynamic_cast<TMapaVectorial*>(map->vectorMap.get());
        if (!vectors || !map->Visible(scale, -1)) continue;
        const int index = NearestLine(*vectors, point, projection, withPoints, tolerance, scale).idx_poli;
        if (index >= 0) return vectors->features.ElemN(index);
    }
    return nullptr;
}

// ---- Maps for routes and addresses

TMapaVectorialBase* TCjtoCharts::Busca_MapaRed_En(const TPuntoCoord& point, float tolerance) {
    const TMapa* found = FirstOf(displayOrder_, [&](TMapa& map) {
        return Offers(map, ROUTING_Roads) && map.Punto_Interior(point, tolerance);
    });
    return found ? found->vectorMap.get() : nullptr;
}

TMapa* TCjtoCharts::GetRoutingMapM_byCountry(const DString& country) {
    return FirstOf(displayOrder_, [&](const TMapa& map) { return HasRoadsOf(map, country); });
}

TMapa* TCjtoCharts::GetDefaultRoutingMapM(int data) {
    if (TMapa* ofCountry = GetRoutingMapM_byCountry(Config->Mapa.DefaultCountry.d_str())) return ofCountry;
    return FirstOf(displayOrder_, [&](const TMapa& map) { return Offers(map, data); });
}

TMapaVectorialBase* TCjtoCharts::GetDefaultRoutingMap() {
    const TMapa* map = GetDefaultRoutingMapM(ROUTING_Roads);
    return map ? map->vectorMap.get() : nullptr;
}

bool TCjtoCharts::HayMapasParaRouting(int data) const {
    return FirstOf(displayOrder_, [&](const TMapa& map) { return Offers(map, data); });
}

bool TCjtoCharts::Coords_a_Geocode(const TPuntoCoord& point, double radius, TGeoCode& address, int mode,
                                   unsigned short projection, float tolerance, float scale) {
    const TThreadBlockElem block(*this, false, "TCjtoCharts::Coords_a_Geocode");
    const bool found = FirstOf(displayOrder_, [&](TMapa& map) {
        return map.Punto_Interior(point, tolerance) &&
               map.Coords_a_Geocode(point, radius, address, mode, projection, tolerance, scale);
    });
    if (!found) address.Vacia();
    return found;
}

std::shared_ptr<TCjtoCharts::AskedMaps> TCjtoCharts::KeepAskedMaps() {
    std::shared_ptr<AskedMaps> kept = askedMaps_.lock();
    if (!kept) askedMaps_ = kept = std::make_shared<AskedMaps>();
    return kept;
}

TMapa* TCjtoCharts::OpenMapOf(const TGeoCode& address) {
    TStringNomFitx file = address.source;
    if (!file.strlen() || Busca_Mapa_nomfitx(file) || !mapIndex || !mapIndex->Busca_Mapa_ConNombre(file))
        return nullptr;
    return CargaMapa(file);
}

int TCjtoCharts::Geocode_a_Coords(const TGeoCode& asked, VectorP<TGeoCode>& results, int flags, int limit,
                                  DString& error, const TPuntoCoord& near) {
    TGeoCode address = asked;
    if (!address.country.strlen()) address.country = Config->Mapa.DefaultCountry.d_str();
    struct {
        VectorP<TGeoCode> places;
        TStringNomFitx closedMap;
        int count = -1;
        long long away = LLONG_MAX;
    } best;
    std::set<TMapa*> tried{nullptr};
    const auto answers = [&](TMapa* map, const TStringNomFitx& closedMap = {}) {  // as well as any map can
        if (!tried.insert(map).second) return false;
        VectorP<TGeoCode> places;
        const int count = map->Geocode_a_Coords(address, places, flags, limit, error, near);
        const long long away = count > 0 ? HousesAway(places, address.streetnum) : LLONG_MAX;
        if (away < best.away) best = {std::move(places), closedMap, count, away};
        return !away;
    };
    bool known = address.source.strlen() && answers(Busca_Mapa_nomfitx(address.source));
    if (!known && address.country.strlen()) {
        const auto ofCountry = [&](TMapa* map) { return HasRoadsOf(*map, address.country) && answers(map); };
        known = std::ranges::any_of(displayOrder_, ofCountry);
        const std::shared_ptr<AskedMaps> closed = KeepAskedMaps();
        if (!known && mapIndex)
            for (const TStringNomFitx& file : mapIndex->BuscaMapaPais(address.country)) {
                if (Busca_Mapa(file)) continue;  // it is asked with the others
                const auto [entry, isNew] = closed->try_emplace(file.c_str());
                if (isNew) entry->second.LeeTot(file, nullptr);
                if ((known = answers(&entry->second, file))) break;
            }
    }
    known = known || std::ranges::any_of(displayOrder_, [&](TMapa* map) { return answers(map); });
    // The default country is only the first guess.
    if (best.count <= 0 && !asked.country.strlen() && std::exchange(address.country, "").strlen()) {
        tried = {};
        known = std::ranges::any_of(displayOrder_, [&](TMapa* map) { return answers(map); });
    }
    if (flags & SEARCH_Place && best.closedMap.strlen()) CargaMapa(best.closedMap);
    while (best.places.Numero()) results.Anyade(best.places.Eliminado_Objeto(0));
    return best.count;
}

void TCjtoCharts::ClearGeocodeCache() {
    for (TMapa* map : displayOrder_)
        if (map->vectorMap) map->vectorMap->ClearGeocodeCache();
}

void TCjtoCharts::GetCategoriesPOIS(int flags, const TPuntoCoord& point, const DString& mapName,
                                    VectorP<TElementoGPS>& categories) {
    if (const TMapa* named = mapName.strlen() ? Busca_Mapa_nomfitx(mapName) : nullptr;
        named && named->vectorMap)
        return named->vectorMap->GetCategoriesPOIS(flags, categories);
    bool asked = false;
    for (TMapa* map : displayOrder_) {
        if (!map->vectorMap || !point.Rellenado() || !map->Punto_Interior(point, 0)) continue;
        map->vectorMap->GetCategoriesPOIS(flags, categories);
        asked = true;
    }
    if (TMapaVectorialBase* usual = asked ? nullptr : GetDefaultRoutingMap())
        usual->GetCategoriesPOIS(flags, categories);
}

void TCjtoCharts::GetProximityPOIS(const TPuntoCoord& point, int category, const DString& mapName,
                                   VectorP<TGeoCode>& addresses, VectorP<TElementoGPS>& elements,
                                   TMonitorProc* monitor) {
    const bool byName = mapName.strlen() && mapName != kRoutingMapName;
    const TMapa* named = byName ? Busca_Mapa_nomfitx(mapName) : nullptr;
    for (TMapa* map : displayOrder_) {
        if (map->vectorMap &&
            (byName ? map == named : map->vectorMap->HayPOIs() && map->Punto_Interior(point, 0)))
            map->vectorMap->GetProximityPOIS(point, category, mapName, addresses, elements, monitor);
    }
}
