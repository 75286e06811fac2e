/*
 * Keeps the open maps, their order on screen and the choice of the primary one. maps_ owns the
 * maps, while displayOrder_ lists them front first, together with elevation models that belong to
 * reliefs. Maps enter through Anyade_Chart or are made by the set itself, and Remove clears the
 * pointers to a map before it is deleted. After such changes Actu_Relieves brings the display
 * order in line with what exists and passes it to the mixer rules. The primary map follows from a
 * position in maps_, unless explicitPrimary_ names a model.
 */
#include "maps/mapset/TCjtoCharts.h"

#include "dem3d/relief/TRelieves.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/RasterHooks.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/mapset/TMapMixerRules.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "routing/network/TRedMapaRedes.h"
#include "routing/search/TThreadDetallado.h"
#include "routing/search/TThreadRouting.h"
#include "settings/TConfig.h"

namespace {

constexpr int kFirstOpenedIsPrimary = 2;  // of the setting "PrimaryMapMode"

// The image's real size counts, whatever the map's file says.
void TakeSizeOfImage(TMapa& map) {
    // The height can be negative, so its sign is dropped before comparing.
    const int width = map.image->Width(), height = std::abs(map.image->Height());
    const bool changed = width != map.imageWidth || height != map.imageHeight;
    map.imageWidth = width, map.imageHeight = height;
    // A zone set explicitly is left alone, and so is an existing one when the size hasn't changed.
    // Otherwise the polygon is rebuilt before the world figures are worked out again.
    if (map.explicitZone || (!changed && map.zonePixels.Numero())) return;
    map.zonePixels.Vacia();
    map.CreaPoligonoZonaUtil();
    map.Calculos_Mundiales();
}

// Collects models at any depth below the map; the map itself isn't tested, and a layer that is a
// model isn't searched further.
void AppendReliefLayers(TMapa& map, std::vector<TRelieve*>& layers) {
    if (!map.subMaps) return;
    for (TMapa& layer : map.subMaps->maps)
        layer.AsRelieve() ? layers.push_back(layer.AsRelieve()) : AppendReliefLayers(layer, layers);
}

// A new one comes behind the user's maps and the web maps, the finest first; only the offline world doesn't
// hide it. Later it stays where the user puts it.
void PlaceRelief(TRelieve& relief, std::vector<TMapa*>& order) {
    if (std::ranges::find(order, &relief) != order.end()) return;
    // With a user map, a web map, a model of 90 and the offline world in the list, a new model of
    // 30 first stops before the world, then moves before the coarser 90. One of equal cell size
    // stays behind the earlier one.
    auto place = order.end();
    while (place != order.begin() && place[-1]->backdrop && !place[-1]->ModoChartRemoto()) --place;
    const auto isCoarser = [&](TMapa* map) {
        return map->AsRelieve() && map->AsRelieve()->MeanCell() > relief.MeanCell();
    };
    while (place != order.begin() && isCoarser(place[-1])) --place;
    order.insert(place, &relief);
}

}  // namespace

TCjtoCharts::TCjtoCharts(TElementoGPS* parent) : TElementoGPS(OBJ_MapSet, parent) {
    InstallRasterHooks();
    nombre = "Charts";
    bits.visible = true;
}

TCjtoCharts::~TCjtoCharts() {
    // The threads are let go before the maps are deleted, and reliefs is cleared so that the
    // Actu_Relieves inside Vacia leaves the models out.
    routingThread = nullptr;
    detailThread = nullptr;
    padre = nullptr;
    reliefs = nullptr;
    TCjtoCharts::Vacia();
}

// ---- Adding and closing

bool TCjtoCharts::Anyade_Chart(TMapa* map, DString& error, TMonitorProc* monitor, const char* options) {
    // On false the map hasn't been added and still belongs to the caller; ownership passes with
    // maps_.Anyade below.
    if (!map->ContentLoaded() && !map->Crea__TDib(error, true, monitor, options)) return false;
    if (map->image) TakeSizeOfImage(*map);
    map->CalcTipoMapa();

    // For a map that is open already, just its size, type and the orders are refreshed. Otherwise
    // empty maps make way first, from the end backwards because Remove shortens the list.
    if (!IsOpen(map)) {
        for (int i = maps_.Numero(); i-- > 0;)
            if (maps_[i].Es_Vacio()) Remove(&maps_[i]);
        if (!Elimina_Mapas_Extra(map->kind)) return false;
        if (!map->GetPadre()) map->SetPadre(this);
        maps_.Anyade(map);
        displayOrder_.insert(displayOrder_.begin(), map);
    }
    Verifica_Primario();
    Actu_Relieves();
    return true;
}

// Makes room for one more map: with a limit of 3 and 3 open, one is closed. Backdrops don't count,
// a limit of 0 or less means none, and maps the set opens itself skip the check. False means that
// a map could not be closed.
bool TCjtoCharts::Elimina_Mapas_Extra(int kind) {
    const int limit = Config->Mapa.MapsMaxNumber;
    while (!openingItself_ && limit > 0) {
        int count = 0;
        TMapa* oldest = nullptr;  // of that kind, if there is one
        for (TMapa& map : maps_) {
            if (map.backdrop) continue;
            count++;
            // Starts with the first map in maps_ and changes to the first one that shares a kind
            // with the newcomer, if there is one.
            if (!oldest || (map.kind & kind && !(oldest->kind & kind))) oldest = &map;
        }
        if (count < limit) break;
        if (!Cierra__Chart(oldest, true)) return false;
    }
    return true;
}

// The pointers are cleared first because EliminaP deletes the map. Actu_Relieves is left to the
// caller, so that closing several maps needs it once.
void TCjtoCharts::Remove(TMapa* map) {
    std::erase(displayOrder_, map);
    if (map == drawingMap_) drawingMap_ = nullptr;
    if (map == explicitPrimary_) explicitPrimary_ = nullptr;
    maps_.EliminaP(map);
}

bool TCjtoCharts::Cierra__Chart(TMapa* map, bool askToSave) {
    if (askToSave && !ElemsIO.Guarda_Elemento_Preguntando(*map, true)) return false;
    Remove(map);
    Actu_Relieves();
    return true;
}

void TCjtoCharts::Vacia() {
    while (maps_.Numero()) Remove(&maps_[maps_.Numero() - 1]);
    Actu_Relieves();
}

// A new map over the same ground stays, so that the view keeps its place and projection.
void TCjtoCharts::Cierra_Todos_Nuevo() {
    if (!HayChart()) return;
    while (maps_.Numero() > 1) Remove(&maps_[0]);
    // The last map in maps_ is emptied and reused as the placeholder; it may have been the drawing
    // map, hence drawingMap_ is cleared as well.
    TMapa& last = maps_[0];
    last.Nuevo();
    last.nombre = TMapa::EmptyMapName();
    last.placeholder = true;
    drawingMap_ = nullptr;
    Actu_Relieves();
}

void TCjtoCharts::Cierra_Todos_NoRutables() {
    for (int i = maps_.Numero(); i-- > 0;)
        if (!(maps_[i].kind & MAPKIND_Routable)) Remove(&maps_[i]);
    Actu_Relieves();
}

void TCjtoCharts::Cierra_Todos_Rutables() {
    // The search is cancelled before the routable maps it may be reading are deleted.
    if (routingThread) routingThread->Cancel();
    for (int i = maps_.Numero(); i-- > 0;)
        if (maps_[i].kind & MAPKIND_Routable) Remove(&maps_[i]);
    Actu_Relieves();
}

// Takes the map out without deleting it, so the caller becomes its owner; the models in reliefs
// are tried first.
bool TCjtoCharts::Saca_Hijo(TElementoGPS& child) {
    auto* map = dynamic_cast<TMapa*>(&child);
    if (!map) return false;
    if (reliefs && reliefs->Saca_Hijo(child)) return true;
    std::erase(displayOrder_, map);
    if (map == drawingMap_) drawingMap_ = nullptr;
    if (map == explicitPrimary_) explicitPrimary_ = nullptr;
    return maps_.EliminaP_sinDelete(map);
}

void TCjtoCharts::Actu_Relieves() {
    // The copy remembers where the models stood, while displayOrder_ is cut down to open maps, so
    // that the search for layers doesn't touch a deleted model.
    std::vector<TMapa*> order = displayOrder_;  // also of models that are gone
    std::erase_if(displayOrder_, [&](const TMapa* map) { return !IsOpen(map); });
    if (reliefs) {
        std::vector<TRelieve*> layers;
        for (TMapa* map : displayOrder_) AppendReliefLayers(*map, layers);
        reliefs->SetMapLayers(std::move(layers));
        const std::span<TRelieve* const> own = reliefs->All().first(size_t(reliefs->OwnCount()));
        // Pointers to models that are gone are just compared here, not followed. Those still
        // present keep their place, and PlaceRelief adds the new ones.
        std::erase_if(order, [&](const TMapa* map) {
            return !IsOpen(map) && std::ranges::find(own, map) == own.end();
        });
        displayOrder_ = std::move(order);
        for (TRelieve* relief : own) PlaceRelief(*relief, displayOrder_);
    }
    if (std::ranges::find(displayOrder_, explicitPrimary_) == displayOrder_.end()) explicitPrimary_ = nullptr;
    DisplayOrderChanged();
}

// Has to follow a change of order or visibility, as the rules work from the list they were last
// given.
void TCjtoCharts::DisplayOrderChanged() {
    static TMapMixerRules rules;
    rules.Update(displayOrder_);
}

void TCjtoCharts::Visible_Modificado() { DisplayOrderChanged(); }

void TCjtoCharts::Anula_MultiMapas() { Config->Mapa.MapsMaxNumber = 1; }

// ---- Maps that the set makes

void TCjtoCharts::CargaTodosMapas() {
    // first: should one of them end the program, the next start leaves them
    Config->Mapa.LoadAllMaps = false;
    Cierra_Todos_Nuevo();
    int opened = 0;
    for (int i = 0; mapIndex && i < mapIndex->MapCount(); i++) {
        const TStringNomFitx file = mapIndex->Map(i).nombre;
        if (Busca_Mapa(file)) continue;
        // CargaMapa switches off the closing of extra maps, so the limit is kept here; files that
        // failed to open don't count.
        opened += CargaMapa(file) != nullptr;
        if (opened >= Config->Mapa.MapsMaxNumber) break;
    }
}

TMapa* TCjtoCharts::CargaMapa(const TStringNomFitx& file) {
    if (!openMap) return nullptr;
    // The former value is put back instead of false, so that a nested call doesn't end the outer
    // one's exemption.
    const bool former = openingItself_.exchange(true);
    TMapa* map = openMap(openMapContext, file, "/norecent");
    openingItself_ = former;
    return map;
}

void TCjtoCharts::Carga_Mapa_Mundial() {
    if (!Config->_3D.Space_3D_Enabled) return;
    TStringNomFitx file = Config->_3D.Globe_3D_Map.d_str();
    if (!file.strlen()) {
        file = "world.jpg";
        file.Set_Path_ExeD("symbols/internal");
    }
    // Dropped before loading, so a failure leaves no world map. The image has to span the whole
    // earth in plain degrees: at 3600 by 1800 pixels, one pixel is 0.1 degrees.
    worldMap_ = nullptr;
    auto world = std::make_unique<TMapa>();
    world->image = std::make_unique<TDibIGformat>();
    TRectCoord earth;
    earth.Importa_LatLon84(-180, -90, 180, 90);
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    DString error;
    if (!world->image->Lee(file, error) ||
        !world->Set_Vacia2(earth, world->image->Width(), std::abs(world->image->Height()), degrees))
        return;
    world->imageFile = file;
    world->Calculos_Mundiales();
    worldMap_ = std::move(world);
}

TMapa* TCjtoCharts::GetMapa_VarnoPortDrawing() {
    // Made on first use and then shared until it is closed. It starts as one degree by one, from 2
    // to 3 east and 41 to 42 north.
    if (drawingMap_) return drawingMap_;
    auto map = std::make_unique<TMapa>(this);
    TRectCoord rect;
    rect.Importa_LatLon84(2, 41, 3, 42);
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    DString error;
    if (!map->Crea_Mapa_Vectorial("DrawingMap.mpv", error, &rect, &mercator)) return nullptr;
    drawingMap_ = map.get();
    maps_.Anyade(map.release());
    displayOrder_.insert(displayOrder_.begin(), drawingMap_);
    Actu_Relieves();
    return drawingMap_;
}

TMapa* TCjtoCharts::Crea_Hipermapa() {
    auto map = std::make_unique<TMapa>(this);
    map->SetNewNameAutoNumeric(DString(PtrIdiomaDef->Menu[2334]) << " %d.imp");  // "New hyper map"
    map->bits.nuevo = true;
    map->subMaps = std::make_unique<TVecSubMapas>();
    // The new map goes to the back, and its pointer is read from the list at the end because
    // release() has emptied the local one.
    displayOrder_.push_back(map.get());
    maps_.Anyade(map.release());
    return displayOrder_.back();
}

// ---- Order

void TCjtoCharts::Pon_Delante(TMapa* map) {
    // A map that isn't in the list is not inserted, since erase then returns 0.
    if (std::erase(displayOrder_, map)) displayOrder_.insert(displayOrder_.begin(), map);
    DisplayOrderChanged();
}

void TCjtoCharts::Pon_Detras(TMapa* map) {
    if (std::erase(displayOrder_, map)) displayOrder_.push_back(map);
    DisplayOrderChanged();
}

void TCjtoCharts::Alternar_Mapas() { Pon_Detras(MapaDelantero()); }

// With 0 steps it just tells whether there is something to move. Moving B by 2 in A B C D gives
// the target 3, and after the removal A C D B; a target outside the list changes nothing and
// returns false.
bool TCjtoCharts::Desplaza_Orden_hijo(TElementoGPS* child, int steps) {
    if (steps == 0) return displayOrder_.size() > 1;
    const auto found = std::ranges::find(displayOrder_, child);
    const ptrdiff_t target = found - displayOrder_.begin() + steps;
    if (found == displayOrder_.end() || target < 0 || target >= std::ssize(displayOrder_)) return false;
    TMapa* map = *found;
    displayOrder_.erase(found);
    displayOrder_.insert(displayOrder_.begin() + target, map);
    DisplayOrderChanged();
    return true;
}

// Gives -1 for an empty set unless the first opened is primary, so Primario checks for maps
// beforehand.
int TCjtoCharts::PrimaryPosition() const {
    return Config->Mapa.PrimaryMapMode == kFirstOpenedIsPrimary ? 0 : maps_.Numero() - 1;
}

TMapa* TCjtoCharts::Primario() {
    if (!HayChart()) return nullptr;
    if (explicitPrimary_) return explicitPrimary_;
    // When a placeholder is all that is open but models are listed, the rearmost entry stands in
    // for it.
    if (maps_.Numero() == 1 && maps_[0].placeholder && displayOrder_.size() > 1) return displayOrder_.back();
    return &maps_[PrimaryPosition()];
}

// An open map is moved within maps_ to the primary position. A model isn't in maps_, so it is
// remembered by pointer, unless it is the front one.
void TCjtoCharts::Set_Primario(TMapa* map) {
    explicitPrimary_ = nullptr;
    if (IsOpen(map))
        maps_.Desplaza(maps_.Busca_Numero(map), PrimaryPosition());
    else if (map != MapaDelantero() && std::ranges::find(displayOrder_, map) != displayOrder_.end())
        explicitPrimary_ = map;
}

// Walks from the primary position towards the other end and moves the first suitable map there:
// with four maps and the last one primary, it tries 3, 2, 1 and 0. If none is suitable, the order
// stays.
void TCjtoCharts::Verifica_Primario() {
    const int primary = PrimaryPosition(), step = primary == 0 ? 1 : -1;
    for (int i = primary; maps_.Existe(i); i += step)
        if (maps_[i].PuedeSerPrimario()) return maps_.Desplaza(i, primary);
}

void TCjtoCharts::Nom_Primario(DString& name) {
    name = "";
    if (TMapa* primary = Primario()) primary->Nom__Elemento(name);
}
