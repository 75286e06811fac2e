// The index as a node of the data tree.
#include "base/TUnidades.h"
#include "commands/Commands.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TDemIndex.h"
#include "mapindex/index/TIndiceMapas.h"
#include "settings/TConfig.h"

namespace {

// Retorna_Val_Campo_Global2 finds the field again by this registered name, so both places must
// spell it alike.
TEnumCampo CountriesField() {
    return RegistraCampo("MapIndex::NumPaises", "{K436}", MAG_Counter, -1, -1, 1);  // "Number of countries"
}
// Its name, too, is repeated in Retorna_Val_Campo_Global2.
TEnumCampo ScanField() {
    // "Search again at the next start"
    return RegistraCampo("MapIndex::ScanNextTime", "{K437}", MAG_Boolean, -1, -1, 1);
}

enum Group { GROUP_Vector, GROUP_Raster, GROUP_Web };
Group GroupOf(const TMapa& map) {
    // Being remote is tested first, so a web map that also has a vector file stays with the web
    // maps.
    return map.remote ? GROUP_Web : map.vectorFile.strlen() ? GROUP_Vector : GROUP_Raster;
}

}  // namespace

void TIndiceMapas::Nom__Elemento(DString& text) { text = PtrIdiomaDef->Mapas[24101]; }  // "Map index"

TDibIG* TIndiceMapas::GetIcon(int& icon, TStringNomFitx& file) {
    constexpr int kOpenFolder = 63, kClosedFolder = 9;
    // The number alone chooses the icon; the file name is emptied and no bitmap is returned.
    icon = bits.expandido ? kOpenFolder : kClosedFolder;
    file = "";
    return nullptr;
}

void TIndiceMapas::AppendInGroups(const VectorP<TMapa>& maps, VectorP<TElementoGPS>& children) {
    // One pass for each group puts the groups in this order, whatever the order of the maps.
    for (const Group group : {GROUP_Vector, GROUP_Raster, GROUP_Web}) {
        const int first = children.Numero();
        for (const TMapa& map : maps)
            if (GroupOf(map) == group) children.Anyade(const_cast<TMapa&>(map));
        // Sorts just what this pass added, as the list may already hold other groups or elements.
        // With 3 there before and 2 added, the range is 3 to 4, both included; a single one needs
        // no sorting.
        if (children.Numero() > first + 1) Ordena_Por_Nombre(children, first, children.Numero() - 1);
    }
}

void TIndiceMapas::AppendByName(const std::vector<TDemIndex*>& models, VectorP<TElementoGPS>& children) {
    // Again only the part from here on is sorted, so the models stay behind the maps.
    const int first = children.Numero();
    for (TDemIndex* model : models) children.Anyade(model);
    if (models.size() > 1) Ordena_Por_Nombre(children, first, children.Numero() - 1);
}

int TIndiceMapas::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* params) {
    // Opening the node may build the index. This has to come before the maps are counted and
    // collected, or the list would show the contents from before.
    if (CanBeBuilt()) Crea_Indice(params ? params->monitor : nullptr, true);
    VectorP<TMapa> maps(MapCount(), 10, false);
    for (const auto& map : contents_.maps) maps.Anyade(map.get());
    AppendInGroups(maps, children);
    // An empty point together with the flag for anywhere, and no filter, gives all models.
    AppendByName(Busca_Lista_Dems_En({}, nullptr, true), children);
    return children.Numero();
}

bool TIndiceMapas::Busca_Elemento_GPS(const TElementoGPS& element) const {
    // Compares addresses only and reads nothing of the element.
    return &element == this || entries_.contains(&element);
}

bool TIndiceMapas::Aceptas_Drag(TElementoGPS& element, bool drop) {
    // Without folders of its own the index has no place for a file, so it refuses. Inserta_Hijo
    // checks the folders again.
    return drop && folders.strlen() && (element.Tipo() == OBJ_Map || element.Tipo() == OBJ_ElevationModel);
}

// The folder above copies the file in.
bool TIndiceMapas::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& params, DString& error) {
    if (!folders.strlen() || !padre) return false;
    // Cleared before the file is handed on, and it stays so even if the folder above refuses it.
    built = false;
    return padre->Inserta_Hijo(child, params, error);
}

int TIndiceMapas::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    for (const TComandasVarnoGPS id : {CMD_Properties, CMD_ScanMapIndex, CMD_ShowInFileBrowser})
        menu.Anyade_Comanda(id);
    return false;
}

void TIndiceMapas::Obten_Campos_Props(TCampos& fields) {
    fields.Anyade(CAMPO_ElementNumberOfEntities);
    // The number of countries is offered only if it isn't 0.
    if (GetCountryListCount()) fields.Anyade(CountriesField());
    fields.Anyade(ScanField());
}

bool TIndiceMapas::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
    // Each branch that goes on sets this; an unknown field returns before it is read and leaves
    // the value untouched.
    long long number;
    if (field == CAMPO_MapListMemory || field == CAMPO_ElementMemoryInUse)
        number = Memoria_Total_Lista_Mapas();
    else if (field == CAMPO_ElementNumberOfEntities)
        number = MapCount() + ModelCount();
    else if (field == BuscaCampoRegistrado("MapIndex::NumPaises"))
        number = GetCountryListCount();
    else if (field == BuscaCampoRegistrado("MapIndex::ScanNextTime"))
        number = bool(Config->Mapa.Scan_forMaps_NextTime);
    else
        return false;
    // The number and its text come from the same integer; the setting for the next scan thus reads
    // 0 or 1.
    value.valor = double(number);
    value.texto = DString() << number;
    return true;
}
