// A map in the data tree: its menu, its layers and tiles, its files.
#include "base/TRegistroUsuario.h"
#include "elements/filetypes/CompanionFiles.h"
#include "elements/filetypes/FileTypes.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/MapConstants.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "maps/tilesets/TManagerTileList.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

void Add(TVectorComandas& menu, std::initializer_list<TComandasVarnoGPS> commands) {
    for (TComandasVarnoGPS command : commands) menu.Anyade_Comanda(command);
}

// An empty submenu adds no entry, so callers needn't test for one.
void AddSubmenu(TVectorComandas& menu, const char* title, const TVectorComandas& submenu,
                TComandasVarnoGPS id) {
    if (submenu.Numero()) menu.Anyade_Popup(title, submenu, id);
}

// Outside the tree the first entry carries the map's name, as in "Close  (Alps)". MPVF files get
// no saving commands at all, and plain saving also needs Modificado().
TVectorComandas FileCommands(TMapa& map, bool inTree) {
    TVectorComandas menu;
    DString close = PtrIdiomaDef->Menu[52], name;  // "Close"
    map.Nom__Elemento(name);
    if (!inTree) close << "  (" << name << ")";
    menu.Anyade_Comanda(CMD_CloseMap, false, close);
    if (!map.nombre.es_extension("MPVF")) {
        if (map.Modificado()) Add(menu, {CMD_SaveMap});
        Add(menu, {CMD_SaveMapAs});
    }
    Add(menu, {CMD_ShowInFileBrowser, CMD_Synchronise, CMD_CopyName});
    if (map.ModoChartRemoto() == REMOTE_WebImage || EsModoProto()) Add(menu, {CMD_LoadMapAgain});
    return menu;
}

TVectorComandas EditCommands(const TMapa& map) {
    TVectorComandas menu;
    if (map.vectorMap) {
        Add(menu, {CMD_EditMap});
        if (map.VectorialEditable()) Add(menu, {CMD_BuildRoadNetwork});
    } else {
        Add(menu, {CMD_CalibrateAgain, CMD_SaveWithData, CMD_ShiftCalibration});
        if (EsModoProto()) Add(menu, {CMD_SaveAtHalfSize});
    }
    return menu;
}

// Entries appear in the order of these calls. A map without a name of its own gets no File
// submenu, and the map's own contextMenu, if set, comes last.
void AddFullMenu(TMapa& map, TVectorComandas& menu, bool named, bool inTree, bool in3D) {
    if (inTree) Add(menu, {CMD_ZoomToThisPoint, CMD_Separator});
    Add(menu, {CMD_PropertiesOfThisMap});
    if (EsModoProto() && map.GetMapaVectorialEd()) Add(menu, {CMD_EditLine, CMD_ListOfEntities});
    if (named) AddSubmenu(menu, PtrIdiomaDef->Menu[2], FileCommands(map, inTree), SUBMENU_File);  // "File"
    Add(menu, {CMD_Separator});
    if (!inTree && !in3D) Add(menu, {CMD_FramesOfIndexedMaps, CMD_FramesOfMapZones});
    if (map.Es_Raster()) Add(menu, {CMD_TransparencyOfMaps});
    Add(menu, {CMD_Separator});
    if (!in3D) AddSubmenu(menu, PtrIdiomaDef->Mapas[20704], EditCommands(map), SUBMENU_Edit);  // "Edit"
    TElementoGPS::Anyade_Command_Popup_SendTo(menu, &map, map.Tipo());
    map.Anyade_Submenu_AdvMultiMap(menu, in3D, inTree);
    if (EsModoProto() && map.kind & (MAPKIND_Routable | MAPKIND_RoadNetwork))
        Add(menu, {CMD_StartSimulatorHere, CMD_EndSimulatorHere});
    if (map.contextMenu) menu.Anyade_Vector_Copia(*map.contextMenu);
}

// Takes a file only if it has a name, isn't the map's own and exists. The comma keeps both calls
// under the one if; as two statements without braces, AddCompanions would run for missing files
// too.
void AddIfThere(VectorS<TStringNomFitx>& files, const TStringNomFitx& file, const TStringNomFitx& mapFile) {
    if (file.strlen() && !(file == mapFile) && TFitxUtils::Verifica_Existencia_Archivo(file))
        files.Anyade(file), AddCompanions(file, files);
}

}  // namespace

// ---- The menu

int TMapa::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    // A map still called EmptyMapName() counts as unnamed.
    const bool named = nombre.strlen() && !(nombre == EmptyMapName());
    // The first test that holds decides, so the order matters: a map inside another map gets the
    // short menu even if it is unnamed and in the tree, because padre is tested before named. A
    // false return means that nothing was added.
    if (flags & CME_OnlyElement2) {
        Add(menu, {CMD_Properties});
    } else if (flags & kMenuOfSearchResult) {
        Add(menu, {CMD_ZoomToThisPoint, CMD_Properties});
    } else if (flags & CME_OnlyElement) {
        return false;
    } else if (padre && padre->Tipo() == OBJ_Map) {
        Add(menu, {CMD_ZoomToThisPoint, CMD_PropertiesOfThisMap});
        // Matches Saca_Hijo, which refuses to take a child out of a read-only map.
        if (!padre->bits.solo_lectura) Add(menu, {CMD_TakeMapOffView});
    } else if (!named && flags & CME_Tree) {
        return false;
    } else if (flags & kMenuOfMapList) {
        Add(menu, {kCommandOpenListedMap, CMD_ZoomToThisPoint, CMD_PropertiesOfThisMap});
    } else {
        AddFullMenu(*this, menu, named, flags & CME_Tree, flags & CME_3D);
    }
    return true;
}

void TMapa::Anyade_Submenu_AdvMultiMap(TVectorComandas& menu, bool in3D, bool inTree) const {
    if (in3D && !EsModoProto()) return;
    TVectorComandas order;
    Add(order, {CMD_MakeMainMap, CMD_BringToFront, CMD_SendToBack, CMD_Separator});
    if (!inTree) Add(order, {CMD_ListOfMaps});
    menu.Anyade_Popup(PtrIdiomaDef->Mapas[91], order);  // "Several maps"
}

// ---- Children

int TMapa::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* params) {
    // With subMaps set only the parts of the set are children; the map's own vectors and tiles
    // aren't listed. TieneHijos makes the same split, so change both together.
    if (subMaps) {
        for (TMapa& map : subMaps->maps) children.Anyade(map);
        for (TElementoGPS& other : subMaps->others) children.Anyade(other);
    } else {
        if (vectorMap) vectorMap->ObtenHijos_Adv(children, params);
        if (GetManagerTiles()) children.Anyade(*tileManager);
    }
    return children.Numero();
}

bool TMapa::TieneHijos() const {
    if (subMaps) return subMaps->maps.Numero() || subMaps->others.Numero();
    return (vectorMap && vectorMap->TieneHijos()) || TieneTilesPublic();
}

// Only answers whether a drop is allowed; Inserta_Hijo has tests of its own. Away from the
// vectors, maps are taken only by a map that is already a set and isn't packed, and the search in
// element keeps a map from landing in itself or in one of its own parts.
bool TMapa::Aceptas_Drag(TElementoGPS& element, bool ontoVectors) {
    const TTipoObjetoGPS type = element.Tipo();
    if (!ontoVectors) {
        // A map that lies inside an HMAP counts as packed too: there the folder part of nombre has
        // that extension.
        const bool packed =
            nombre.es_extension("HMAP") || TStringNomFitx(nombre.npath()).es_extension("HMAP");
        return type == OBJ_PhotoFolder ||
               (subMaps && !packed && (type == OBJ_Map || type == OBJ_ElevationModel) &&
                !element.Busca_Elemento_GPS(*this));
    }
    if (Es_Vacio()) return false;
    if (!vectorMap) return type == OBJ_PhotoFolder;
    return type == OBJ_Track || type == OBJ_Route || type == OBJ_Waypoint || type == OBJ_WaypointFile ||
           (type == OBJ_TrackSection && !Registro.EsVarnoGPS_Ulsen());
}

bool TMapa::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& params, DString& error) {
    auto* map = dynamic_cast<TMapa*>(&child);
    // A map that is or holds this one is refused: the tree would become a loop, and recursive
    // walks such as Lista_Todos_Archivos would not end.
    if (params.copia || (map && map->Busca_Elemento_GPS(*this))) return false;
    if (!map && child.Tipo() != OBJ_PhotoFolder)
        return vectorMap && vectorMap->Inserta_Hijo(child, params, error);

    if (!subMaps) subMaps = std::make_unique<TVecSubMapas>();
    child.SetPadre(this);
    if (map) {
        subMaps->maps.Anyade(map);
        // Runs after the new map has joined the list, since the frame is to cover the parts when
        // the map has no picture or vectors.
        if (!image && !vectorMap) FrameSubMaps();
    } else {
        subMaps->others.Anyade(child);
    }
    TeModifique();
    return true;
}

// The child must outlive its removal, as its read-only bit is cleared afterwards. An element in
// neither list leaves everything unchanged and gives false.
bool TMapa::Saca_Hijo(TElementoGPS& child) {
    if (bits.solo_lectura || !subMaps) return false;
    if (!subMaps->others.EliminaP_sinDelete(&child) && !subMaps->maps.EliminaP_sinDelete(Busca_Mapa(&child)))
        return false;
    child.bits.solo_lectura = false;
    TeModifique();
    return true;
}

// Compares addresses, which turns an element pointer into a TMapa pointer without a cast. Anything
// but a direct child map gives null.
TMapa* TMapa::Busca_Mapa(const TElementoGPS* element) const {
    for (int i = 0; subMaps && i < subMaps->maps.Numero(); i++)
        if (&subMaps->maps[i] == element) return &subMaps->maps[i];
    return nullptr;
}

// Searches by address, the map itself included, and goes down into each part. Inserta_Hijo relies
// on it to keep loops out, so a new kind of part must be searched here too.
bool TMapa::Busca_Elemento_GPS(const TElementoGPS& element) const {
    const auto holds = [&](const TElementoGPS* part) {
        return part && (part == &element || part->Busca_Elemento_GPS(element));
    };
    if (&element == this || holds(vectorMap.get()) || holds(tileManager.get())) return true;
    if (vectorMap && vectorMap->GetCapas() == &element) return true;
    if (!subMaps) return false;
    for (const TMapa& map : subMaps->maps)
        if (holds(&map)) return true;
    for (const TElementoGPS& other : subMaps->others)
        if (holds(&other)) return true;
    return false;
}

// With steps at 0 nothing moves: the answer says whether there is more than one map to order.
// Otherwise the target must exist: of 3 maps, the one at 1 can move by 1 to 2, but by 2 it would
// reach 3, which gives false. Elements in others can't be moved.
bool TMapa::Desplaza_Orden_hijo(TElementoGPS* child, int steps) {
    if (!subMaps) return false;
    if (steps == 0) return subMaps->maps.Numero() > 1;
    const int position = subMaps->maps.Busca_Numero(Busca_Mapa(child));
    if (position < 0 || !subMaps->maps.Existe(position + steps)) return false;
    subMaps->maps.Desplaza(position, position + steps);
    return true;
}

int TMapa::Numero() const { return vectorMap ? vectorMap->Numero() : 0; }

TElementoGPS* TMapa::ElemN(int i) { return vectorMap ? vectorMap->ElemN(i) : nullptr; }

void TMapa::ApoyaSuelo(TAltServer& heights, int* count) {
    if (vectorMap) vectorMap->ApoyaSuelo(heights, count);
}

bool TMapa::Asocia_Icono(const TDibIGyMask& icon, long long index, const TPuntoCoord& point) {
    return vectorMap && vectorMap->Asocia_Icono(icon, index, point);
}

// ---- Small answers

void TMapa::Lista_Todos_Archivos(VectorS<TStringNomFitx>& files, VectorS<TStringNomFitx>& attached) {
    TElementoGPS::Lista_Todos_Archivos(files, attached);
    // This file, the image and the vector file may each be nombre itself or be missing; AddIfThere
    // drops such cases.
    if (PlugInFormats.EsFicheroMapa(nombre)) AddIfThere(files, MapFileOf(nombre), nombre);
    if (TStringNomFitx path; Obten_Path_Dib(path)) AddIfThere(files, path, nombre);
    AddIfThere(files, Pon_Path_Archivo_Mapa(vectorFile), nombre);
    if (GetManagerTiles()) tileManager->Lista_Todos_Archivos(files, attached);
    if (!subMaps) return;
    for (TMapa& map : subMaps->maps) map.Lista_Todos_Archivos(files, attached);
    for (TElementoGPS& other : subMaps->others) other.Lista_Todos_Archivos(files, attached);
}

// False for foreign formats such as DXF or JPG, and for an MPVF or VMAP whose loaded vectors
// aren't EsFast().
bool TMapa::NombreElemNatural() const {
    const bool fastCopy =
        vectorMap && !vectorMap->EsFast() && (nombre.es_extension("MPVF") || nombre.es_extension("VMAP"));
    if (fastCopy) return false;
    return std::ranges::none_of(std::initializer_list{"DGN", "DXF", "DWG", "SHP", "MP", "JPG", "PNG", "BMP",
                                                      "TFW", "JGW", "PGW", "SDW"},
                                [&](const char* extension) { return nombre.es_extension(extension); });
}

// The limit is in metres per pixel, and 0 or less means none: 0 and 1500 give true, 500 and
// exactly 1000 give false.
bool TMapa::PuedeSerPrimario() const {
    constexpr float kLeastFarLimit = 1000;
    return coarsestScale <= 0 || coarsestScale > kLeastFarLimit;
}

// The value 15 sets all four low bits, kMayPaste (4) among them.
int TMapa::PuedeCopiarCortarPegarBorrar() { return kMayCopyCutPasteDelete; }

void TMapa::Visible_Modificado() {
    if (padre) padre->Visible_Modificado();
}
