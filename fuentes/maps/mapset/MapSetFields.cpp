// The set of open maps in the data tree.
#include "base/DecimalMark.h"
#include "base/TRegistroUsuario.h"
#include "dem3d/relief/TRelieves.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TDemIndex.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/element/MapConstants.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "routing/network/TCacheCeldasRedMapa.h"
#include "settings/TConfig.h"
#include "vectormaps/fast/TCacheCeldas_MPVF.h"

namespace {

// Sets the number and the text together and returns true, so that a case can end with it. The text
// is appended, so the caller must have emptied value.texto first.
bool Amount(TValCampo& value, long long number, const char* unit) {
    value.valor = double(number);
    value.texto << number << unit;
    return true;
}

DString ProjectionOf(const TMapa* map) { return map ? map->projection.Descripcion() : DString(); }

}  // namespace

// Adds the maps in display order, front first, to what the vector already holds. The result is the
// vector's whole length, not the number added.
int TCjtoCharts::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (TMapa* map : displayOrder_)
        if (!map->placeholder) children.Anyade(map);
    return children.Numero();
}

// The open maps go in first, then the closed maps found at the point, then the elevation models
// there. Without an index the open maps are the whole answer.
void TCjtoCharts::ObtenHijos_y_Index(VectorP<TElementoGPS>& children, const TPuntoCoord& point) {
    ObtenHijos_Adv(children, nullptr);
    if (!mapIndex) return;
    VectorP<TMapa> there(10, 10, false), closed(10, 10, false);
    mapIndex->Busca_Lista_Mapas_En(point, there, true, nullptr, !point.Rellenado(), ~0u);
    // The open maps are in the list already, so a map found again under the name of an open one is
    // left out.
    for (TMapa& map : there)
        if (!Busca_Mapa(map.nombre)) closed.Anyade(map);
    TIndiceMapas::AppendInGroups(closed, children);
    std::vector<TDemIndex*> models = mapIndex->Busca_Lista_Dems_En(point, nullptr, !point.Rellenado());
    // Models that reliefs already knows by name are dropped; when there are no reliefs, the whole
    // list stays.
    std::erase_if(models,
                  [&](const TDemIndex* model) { return reliefs && reliefs->Busca_Relieve(model->nombre); });
    TIndiceMapas::AppendByName(models, children);
}

// Must keep the same test as ObtenHijos_Adv: a set that holds nothing but a placeholder has no
// children to show.
bool TCjtoCharts::TieneHijos() const {
    return std::ranges::any_of(displayOrder_, [](const TMapa* map) { return !map->placeholder; });
}

TDibIG* TCjtoCharts::GetIcon(int& icon, TStringNomFitx& file) {
    icon = ICON_Maps;
    file = "";
    return nullptr;
}

int TCjtoCharts::PuedeCopiarCortarPegarBorrar() { return kMayPaste; }

// A field added here needs a case in Retorna_Val_Campo_Global2, which otherwise returns false for
// it.
void TCjtoCharts::Obten_Campos_Props(TCampos& fields) {
    for (TEnumCampo field : {CAMPO_OpenMaps, CAMPO_MapProjection, CAMPO_MapMemoryInUse, CAMPO_MapListMemory,
                             CAMPO_MapCacheMemory, CAMPO_MapVectorCacheMemory})
        fields.Anyade(field);
    if (EsModoProto())
        for (TEnumCampo field : {CAMPO_MapNetworkMemory, CAMPO_MapTimeLastCell, CAMPO_MapCacheMapsStatus})
            fields.Anyade(field);
    fields.Anyade(CAMPO_MapDriverMemory);
    fields.Anyade(CAMPO_MapMemoryForMaps);
}

bool TCjtoCharts::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) {
    using Cache = TVisorVarnoGPSFormat_Cache;
    // Emptied first because Amount appends to the text, and because a case such as
    // CAMPO_MapDriverMemory returns true without setting either of the two.
    value.texto = "";
    value.valor = 0;
    switch (int(field)) {
        case CAMPO_OpenMaps:
            return Amount(value, Numero(), "");
        case CAMPO_MapProjection:
            value.texto = ProjectionOf(Primario());
            return true;
        case CAMPO_MapsPrimaryMap:
            value.objeto = Primario();
            if (Primario()) value.texto = Primario()->nombre;
            return true;
        case CAMPO_MapMemoryInUse:
            // Megabytes of 1e6 bytes, unlike the kB of 1024 bytes used for the caches below:
            // 2500000 bytes give 2.5.
            value.valor = double(Memoria_Total_Usada()) / 1e6;
            value.texto = WithDecimalMark(DString() << value.valor << " MB");
            return true;
        case CAMPO_ElementMemoryInUse:
            return Amount(value, Memoria_Total_Usada(), "");
        case CAMPO_MapMemoryUsedForRmapAndVdem:  // their cells are in the common cache
            return Amount(value, 0, " MB");
        case CAMPO_MapCacheMemory:
            // The fraction is lost on the way to a whole number: 2047 bytes show as 1 kB.
            return Amount(value, Cache::Memoria_Usada_Cache() / 1024, " kB");
        case CAMPO_MapVectorCacheMemory:
            return Amount(value, CacheCeldasMPVF().Memoria_Usada_Cache() / 1024, " kB");
        case CAMPO_MapNetworkMemory:
            return Amount(value, static_cast<long long>(CacheCeldasRed().MemoriaUsada()) / 1024, " kB");
        case CAMPO_MapMemoryForMaps:
            return Amount(value, Config->Mapa.Maximum_MegaRAM_Cache_Maps_v25, " MB");
        case CAMPO_MapTimeLastCell:
            return Amount(value, Cache::Tiempo_Carga_Celda(), "ms");
        case CAMPO_MapCacheMapsStatus:
            Cache::Get_Debug_Status(value.texto);
            return true;
        case CAMPO_MapDriverMemory:
            return true;
        case CAMPO_MapListMemory:
            // The parent answers this one; without a parent the field counts as unknown.
            return padre && padre->Retorna_Val_Campo_Global2(field, value, params);
        default:
            return false;
    }
}

bool TCjtoCharts::Campo_Global_Editable(TEnumCampo field) const {
    return field == CAMPO_MapDriverMemory || field == CAMPO_MapMemoryForMaps;
}

bool TCjtoCharts::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString&) {
    // Text goes before the number: value.AsInteger() is asked when the text is empty.
    if (field == CAMPO_MapMemoryForMaps)
        Config->Mapa.Maximum_MegaRAM_Cache_Maps_v25 =
            value.texto.strlen() ? value.texto.atoi() : value.AsInteger();
    return Campo_Global_Editable(field);
}

void TCjtoCharts::Propiedades_Charts(DString& text) {
    // The translated format has to take an int, a double and a string in this order, whatever the
    // language.
    text.Dsprintf(PtrIdiomaDef->Mapas[77], Numero(),
                  double(Memoria_Total_Usada()) / 1e6,  // "Open maps: %d ..."
                  ProjectionOf(Primario()).c_str());
}

int TCjtoCharts::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    // The menu of the map list gets this single command and none of those below.
    if (flags & kMenuOfMapList) {
        menu.Anyade_Comanda(kCommandOpenListedMap);
        return true;
    }
    for (TComandasVarnoGPS command : {CMD_Properties, CMD_OpenMap, CMD_CloseAllMaps, CMD_OpenIndexMap,
                                      CMD_ListOfMaps, CMD_MapCache, CMD_NewHyperMap, CMD_Separator})
        menu.Anyade_Comanda(command);
    // The recent files go into a submenu, which is filled first and then attached under its
    // translated title.
    TVectorComandas recent;
    recent.Anyade_Comanda(CMD_RecentFiles, false, nullptr, "M");
    menu.Anyade_Popup(PtrIdiomaDef->Windows[29], recent);  // "Recent files"
    return true;
}
