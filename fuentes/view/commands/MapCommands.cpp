// The commands on open maps, and those that make and edit a vector map and its layers.
#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/relief/TRelieve.h"
#include "dialogs/TForm_Pregunta_Radios.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/KeptView.h"
#include "view/Messages.h"
#include "view/NorthUp.h"
#include "view/commands/Edits.h"
#include "view/files/Backdrops.h"
#include "view/files/Saving.h"
#include "view/tools/LineEditor.h"

namespace {

using Call = const CommandCall&;

// Both the value that is set and the one the tick of CMD_HalfTransparent compares with, so the two
// can't drift apart.
constexpr int kHalfOpaque = 128;

TCjtoCharts& Maps(Call call) { return call.view.Datos().Mapas(); }

CommandState WithOpenMap(Call call) { return {Maps(call).MapaDelantero() != nullptr}; }

// `mapOf` picks the map out of the call, and both the run and the state use it: without a map the
// command is grey and does nothing. The default takes maps proper; MapOrModelOf lets elevation
// models in too.
CommandRow MapRow(TComandasVarnoGPS id, void (*run)(CommandCall&, TMapa&), TMapa* (*mapOf)(Call) = MapOf) {
    const auto withMap = [run, mapOf](CommandCall& call) {
        TMapa* const map = mapOf(call);
        if (!map) return;
        run(call, *map);
        // Null and not the map, because `run` may have closed it; after CMD_CloseMap the pointer
        // must not be used again.
        call.view.Modificado_Objetos(false, nullptr);
    };
    return {id, TABLE_Element, withMap, [mapOf](Call call) { return CommandState{mapOf(call) != nullptr}; }};
}

// An elevation model lies among the maps, and has its place in their order.
TMapa* MapOrModelOf(Call call) {
    // A map proper is tried first. The search for a model comes back empty for other elements, so
    // the result can be null.
    if (TMapa* const map = MapOf(call)) return map;
    return call.view.Datos().Busca_Relieve(call.element);
}

// Ticked for the main map. A model before all maps can't be it.
CommandState MainMapState(Call call) {
    // An ordinary map can be made the main one wherever it lies, a model just when it isn't the
    // front one. The same test with null makes the command grey and unticked.
    const TMapa* const map = MapOrModelOf(call);
    TCjtoCharts& maps = Maps(call);
    return {map && (map->Tipo() != OBJ_ElevationModel || map != maps.MapaDelantero()),
            map && map == maps.Primario()};
}

// ---- Open maps

VectorP<TElementoGPS> UsersMaps(Call call) {
    // The maps in display order without the backdrops. CMD_CloseAllMaps uses it for its state as
    // well, so with nothing but backdrops open it is grey.
    VectorP<TElementoGPS> maps(10, 100, false);
    for (TMapa* map : Maps(call).DisplayOrder())
        if (!map->backdrop) maps.Anyade(map);
    return maps;
}

void Click_Command_Mapas_Propiedades(CommandCall& call) {
    call.view.Anula_ZoomPan();
    // The main map is selected first, since the next line shows whatever is selected. If there is
    // no main map, that is what was selected before.
    if (TMapa* primary = Maps(call).Primario()) call.view.SetObjetoSeleccionado(primary, -1, true);
    call.view.Muestra_Propiedades(call.view.GetObjetoSeleccionado());
}

void Click_Command_Mapas_Transparencia_50(CommandCall& call) {
    TMapa* const map = Maps(call).MapaDelantero();
    if (!map) return;
    // A toggle between two values: a map at another opacity, say 200, first goes to 128 and then
    // to fully opaque, not back to 200.
    map->opacity = map->opacity == kHalfOpaque ? int(TMapa::kOpaque) : kHalfOpaque;
    map->RecalcTransparente();
    call.view.Modificado_Objetos(false, map);
}

void Click_Command_Popup_Mapas_SetPrimario(CommandCall& call, TMapa& map) {
    // A new main map can bring another projection, in which the old centre and scale would no
    // longer fit. So the view is noted before the change and restored when the new projection is
    // set.
    KeptView before(call.view.idc);
    Maps(call).Set_Primario(&map);
    call.view.Set_IDC_Projection();
    before.Restore();
    call.view.Tool<NorthUp>().Chosen(map);
}

CommandRow MainMapRow() {
    CommandRow row = MapRow(CMD_MakeMainMap, Click_Command_Popup_Mapas_SetPrimario, MapOrModelOf);
    // MapRow's state asks just for a map; this one also holds back a model in front and gives the
    // tick.
    row.state = MainMapState;
    return row;
}

void Click_Command_Popup_Mapas_Recargar(CommandCall& call, TMapa& map) {
    // The user is asked about unsaved changes first, as loading again would lose them; a refusal
    // or a failed save ends the command.
    if (!call.view.Datos().Guarda_Mapa_Preguntando(map, true)) return;
    // The editor points to the features of a map, and loading replaces them, so editing ends
    // before that. It ends whichever map is being edited.
    if (call.view.Estado() == VIEW_EditingVectorMap) call.view.Aborta2();
    if (DString error; !map.Click_Command_Popup_Mapas_Recargar(error)) call.view.ShowError(error);
}

void Click_Command_Popup_Mapas_Quitar(CommandCall& call) {
    TElementoGPS& e = *call.element;
    TElementoGPS* const map = e.GetPadre();
    // The order matters: Saca_Hijo already takes the element off its map, so it comes last, after
    // the user had the chance to save or to stop. A read-only map keeps its elements.
    if (!map || map->Tipo() != OBJ_Map || map->bits.solo_lectura || !SavedOrGivenUp(e) || !map->Saca_Hijo(e))
        return;
    // The view gives up its references before the element is handed over for deletion.
    call.view.Cancela_Referencias_A(&e, true);
    call.view.PostDeleteElem(e);
    call.view.Modificado_Objetos(true, nullptr);
}

// ---- Vector maps

void Modo_Edicion_MapaVectorial(CommandCall& call, TMapa& map) {
    TVisor_VarnoGPS& view = call.view;
    // Stays null if the map can't be edited, and then an edit that is going on elsewhere isn't
    // disturbed.
    TMapaVectorial* const vectors = map.VectorialEditable() ? map.GetMapaVectorialEd() : nullptr;
    // "This map cannot be edited."
    if (!vectors) return void(ShowMessage(PtrIdiomaDef->Relieves[38], MB_Error));
    // Ends an earlier edit. It has to come before the editor gets its new set, or it would end the
    // new one.
    view.Aborta2();
    view.Anula_ZoomPan();
    LineEditor& editor = view.Tool<LineEditor>();
    editor.lines = vectors->GetPolilineas();
    // The set may still have a line and vertex selected from the last time it was edited.
    editor.lines->ResetEditing();
    editor.mode = LineEditor::Plain;
    view.SetEstado(VIEW_EditingVectorMap);
    view.Actu_Checks_Global();
}

void Click_Command_Mapas_Editar_Vectorial(CommandCall& call) {
    // The command is a switch: used while a map is edited, it leaves the editor.
    if (call.view.Estado() == VIEW_EditingVectorMap) return call.view.Aborta2();
    // Filled in step with `names`, so the index that the dialog returns fits both. With a single
    // map there is no question and index 0 stands.
    std::vector<TMapa*> editable;
    VectorS<DString> names;
    for (TMapa* map : Maps(call).DisplayOrder()) {
        if (map->backdrop || !map->VectorialEditable()) continue;
        editable.push_back(map);
        names.Anyade(map->nombre.nom_fitx_ext());
    }
    // "No map that can be edited is open."
    if (editable.empty()) return void(ShowMessage(PtrIdiomaDef->Mapas[21902], MB_Information));
    int chosen = 0;
    // "Which map do you want to edit?"
    if (editable.size() == 1 ||
        TForm_Pregunta_Radios().Ejecuta(names, chosen, PtrIdiomaDef->ProgramName(), PtrIdiomaDef->Mapas[197]))
        Modo_Edicion_MapaVectorial(call, *editable[chosen]);
}

void Click_Command_Mapas_Crear_Vectorial_Nuevo(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    const char* title = PtrIdiomaDef->Mapas[21901];  // "New vector map"
    // A name given as the parameter makes the command run without questions: no file dialog here,
    // and no switch to editing at the end.
    TStringNomFitx name = *call.param ? call.param : title;
    if (!*call.param && !Get_Nombre_Archivo(TA_NewVectorMap, name, GNA_Guardar, title)) return;
    TRectCoord area;
    TPuntoCoord centre;
    float scale = 0;
    // The area, centre and scale are filled in by the tests themselves, so they mean something
    // only when all three succeed.
    const bool hadView =
        !view.Visor2DVacio() && view.Obten_Rect_Pantalla(area) && view.idc.Get_Centro_y_Escala(centre, scale);
    auto map = std::make_unique<TMapa>(&Maps(call));
    DString error;
    // The document gets the bare pointer, but until it has accepted the map the unique_ptr still
    // owns it and frees it on failure. After success release() gives it up, so it isn't deleted
    // twice.
    if (!map->Crea_Mapa_Vectorial(name, error, hadView ? &area : nullptr, view.idc.Proyeccion()) ||
        !view.Datos().Anyade_Objeto(map.get(), error))
        return view.ShowError(error);
    TMapa& made = *map.release();
    call.made = &made;
    RememberNewMap(view, made);
    view.ShowError(error);
    view.Set_IDC_Projection();
    view.Modificado_Objetos(false, &made);
    view.SetObjetoSeleccionado(&made, -1, true);  // a paste goes there
    // Without an earlier view there is no centre or scale to go back to, and editing isn't started
    // either.
    if (!hadView) return;
    // Goes back to what the user was looking at, after the new map and the projection may have
    // moved the view.
    view.idc.Posiciona_Centro_y_Escala(centre, scale);
    if (!*call.param) Modo_Edicion_MapaVectorial(call, made);
}

// ---- Layers

CommandRow LayerRow(TComandasVarnoGPS id, void (*run)(CommandCall&, TCapaPolilineas&)) {
    // Like MapRow, for a layer: another kind of element does nothing. Null goes to the view
    // afterwards, since CMD_DeleteLayer has removed the layer by then.
    const auto withLayer = [run](CommandCall& call) {
        auto* const layer = dynamic_cast<TCapaPolilineas*>(call.element);
        if (!layer) return;
        run(call, *layer);
        call.view.Modificado_Objetos(false, nullptr);
    };
    return {id, TABLE_Element, withLayer, OnKind(OBJ_Layer)};
}

CommandRow ActiveLayerRow() {
    CommandRow row = LayerRow(CMD_MakeActiveLayer, [](CommandCall&, TCapaPolilineas& layer) {
        // Set through the main list and not on the layer itself, as it is the list that knows
        // which layer was active until now.
        layer.GetCapasMain()->SetCapaActiva(&layer);
    });
    row.state = [](Call call) {
        const auto* const layer = dynamic_cast<TCapaPolilineas*>(call.element);
        return CommandState{layer != nullptr, layer && layer->activa};
    };
    return row;
}

void Click_Command_Popup_Mapas_Crear_Capa(CommandCall& call) {
    auto* list = dynamic_cast<TCapasPolilineas*>(call.element);
    // On a layer the new one becomes its sublayer, on a list it goes directly into that list. For
    // other elements the pointer stays null.
    if (auto* parent = dynamic_cast<TCapaPolilineas*>(call.element)) list = &parent->Sublayers();
    if (!list || list->GetCapasMain()->fija) return;
    TCapaPolilineas& layer = list->AddLayer(list->GetCapasMain()->CreaTipoUser());
    // The name to start with is that of the command in the user's language, without the dots that
    // a menu text ends in.
    NomComanda(CMD_NewLayer, layer.nombre);
    layer.nombre.Elimina_Frase("...");
    // The properties dialog can outlive the layer, for instance if its map is closed meanwhile.
    // This reference turns false then, and neither the layer nor its list may be touched.
    const RefElemento alive = &layer;
    const bool confirmed = call.view.Muestra_Propiedades(&layer, true);
    if (!alive) return;
    // The layer was added before the dialog, so cancelling has to take it out again.
    if (confirmed)
        layer.TeModifique();
    else
        list->EliminaCapa(&layer);
    call.view.Modificado_Objetos(false, nullptr);
}

void Click_Command_Popup_Mapas_Eliminar_Capa(CommandCall& call, TCapaPolilineas& layer) {
    TCjtoPolilineasCoords* const lines = layer.GetPolilineas();
    DString name;
    // The layer's displayed name is fetched for the question, before anything is removed.
    layer.Nom__Elemento(name);
    // "Delete the layer %s with all that lies on it?"
    if (!lines || !AskYesNo(WithName(PtrIdiomaDef->Mapas[21900], name))) return;
    // Runs inside Change, so that the editor can keep the layers and their features for undo. The
    // layer is gone afterwards.
    call.view.Tool<LineEditor>().Change(*lines, [&] { lines->Elimina_Capa(&layer, true); });
}

void Click_Command_Popup_Mapas_Capas_Fusionar_Subcapas(CommandCall& call, TCapaPolilineas& layer) {
    if (TCjtoPolilineasCoords* const lines = layer.GetPolilineas())
        call.view.Tool<LineEditor>().Change(*lines, [&] { lines->Fusiona_Subcapas(layer); });
}

// The feature that was shown last; it may be gone, and is only compared.
struct ShownFeature {
    // Kept as a tool of the view, so that the command for the next element can go on from here.
    // Null until something was shown.
    const TElementoGPS* feature = nullptr;
};

void ShowFeature(TVisor_VarnoGPS& view, TElementoGPS* feature, const TRectCoord& extent) {
    // The extent of a point has no size; without a lower limit the zoom would go in as far as it
    // can.
    constexpr float kSmallestShown = 100;  // metres
    view.Tool<ShownFeature>().feature = feature;
    // The current view is put aside before the zoom, so that the user can go back to it.
    view.Empila_Vista_Previa();
    view.ZoomRect(extent, kSmallestShown, true);
}

void Click_Command_Popup_Mapas_Mostrar_Elemento_de_Capa(CommandCall& call, TCapaPolilineas& layer) {
    TRectCoord extent;
    TElementoGPS* first = nullptr;
    // The map looks for the layer's first element and its extent, which can take long, hence the
    // monitor. If nothing is found the view stays where it is.
    if (layer.GetMapa() && layer.GetMapa()->Busca_Elemento_Capa(layer.idcapa, extent, first, call.monitor))
        ShowFeature(call.view, first, extent);
}

// After the last comes the first again. A fast map only tells its first.
void Click_Command_Popup_Mapas_Mostrar_Elemento_de_Capa_Siguiente(CommandCall& call, TCapaPolilineas& layer) {
    TCjtoPolilineasCoords* const lines = layer.GetPolilineas();
    const TElementoGPS* const last = call.view.Tool<ShownFeature>().feature;
    // Starts just after the feature shown last: at position 4 the search begins with 5. If that
    // one is gone or belongs to another map it isn't found, and -1 + 1 starts at 0.
    for (int i = lines && last ? lines->Busca_Polilinea(last) + 1 : 0; lines && i < lines->Numero(); i++)
        if (TRectCoord extent; (*lines)[i].capa_id == layer.idcapa && (*lines)[i].Incre_Extremos(extent))
            return ShowFeature(call.view, &(*lines)[i], extent);
    // Reached at the end of the set, or without a set: the first element of the layer is shown,
    // which closes the circle.
    Click_Command_Popup_Mapas_Mostrar_Elemento_de_Capa(call, layer);
}

}  // namespace

// Rows built with MapRow and LayerRow check their element and refresh the view by themselves;
// those written out in full have to do both in their own functions.
CommandRows MapCommands() {
    return {
        // "Open map"
        {CMD_OpenMap, TABLE_Global,
         [](CommandCall& call) { call.view.FileOpen(call.param, TA_Mapas, PtrIdiomaDef->Menu[3]); }},
        {CMD_OpenThisMap, TABLE_Element,
         [](CommandCall& call) { call.made = call.view.Abre_Archivo(TStringNomFitx(call.element->nombre)); }},
        {CMD_CloseAllMaps, TABLE_Global, [](CommandCall& call) { call.view.CloseFiles(UsersMaps(call)); },
         [](Call call) { return CommandState{UsersMaps(call).Numero() > 0}; }},
        {CMD_PropertiesOfMap, TABLE_Global, Click_Command_Mapas_Propiedades, WithOpenMap},
        {CMD_HalfTransparent, TABLE_Global, Click_Command_Mapas_Transparencia_50,
         [](Call call) {
             const TMapa* const map = Maps(call).MapaDelantero();
             return CommandState{map != nullptr, map && map->opacity == kHalfOpaque};
         }},
        {CMD_EmptyMapCacheInMemory, TABLE_Global,
         [](CommandCall& call) {
             TVisorVarnoGPSFormat_Cache::Vacia_Debug();
             // Without drawing again the old picture would stay and the effect of the empty cache
             // wouldn't show.
             call.view.Invalidate(nullptr);
         }},
        {CMD_TakeMapOffView, TABLE_Element, Click_Command_Popup_Mapas_Quitar},
        MapRow(
            CMD_CloseMap, [](CommandCall& call, TMapa& map) { call.view.CloseFile(map, true); },
            MapOrModelOf),
        MapRow(CMD_SaveMapAs, [](CommandCall& call, TMapa& map) { call.view.SaveFileAs(map); }),
        MainMapRow(),
        MapRow(
            CMD_SendToBack,
            [](CommandCall& call, TMapa& map) {
                Maps(call).Pon_Detras(&map);
                // The map was put behind everything, the backdrops too, which would then cover it;
                // so they are moved behind it again.
                KeepBackdropsBehind(call.view, call.view.Tool<NorthUp>().MainMap());
            },
            MapOrModelOf),
        MapRow(
            CMD_BringToFront, [](CommandCall& call, TMapa& map) { Maps(call).Pon_Delante(&map); },
            MapOrModelOf),
        MapRow(CMD_LoadMapAgain, Click_Command_Popup_Mapas_Recargar),
        MapRow(CMD_ListOfEntities, [](CommandCall& call, TMapa& map) { call.view.Muestra_Lista(&map); }),

        {CMD_NewVectorMap, TABLE_Desktop, Click_Command_Mapas_Crear_Vectorial_Nuevo},
        {CMD_EditVectorMap, TABLE_Desktop, Click_Command_Mapas_Editar_Vectorial,
         [](Call call) {
             // Available even without a map to edit, as the command then says so itself. The tick
             // shows that using it again ends the editing.
             return CommandState{true, call.view.Estado() == VIEW_EditingVectorMap};
         }},
        MapRow(CMD_EditMap, Modo_Edicion_MapaVectorial),

        {CMD_NewLayer, TABLE_Element, Click_Command_Popup_Mapas_Crear_Capa,
         [](Call call) {
             // The two kinds of element that the command can find a list of layers in.
             return CommandState{call.element->Tipo() == OBJ_Layer || call.element->Tipo() == OBJ_LayerList};
         }},
        LayerRow(CMD_DeleteLayer, Click_Command_Popup_Mapas_Eliminar_Capa),
        ActiveLayerRow(),
        LayerRow(CMD_PassPropertiesOnToSublayers,
                 [](CommandCall& call, TCapaPolilineas& layer) {
                     const auto pass = [&layer] { layer.Imponer_Props_a_Hijos(), layer.TeModifique(); };
                     TCjtoPolilineasCoords* const lines = layer.GetPolilineas();
                     // With a set the change goes through the editor and can be undone; a layer
                     // that has none is changed directly.
                     lines ? call.view.Tool<LineEditor>().Change(*lines, pass) : pass();
                 }),
        LayerRow(CMD_MergeSublayers, Click_Command_Popup_Mapas_Capas_Fusionar_Subcapas),
        LayerRow(CMD_ShowElementOfLayer, Click_Command_Popup_Mapas_Mostrar_Elemento_de_Capa),
        LayerRow(CMD_NextElementOfLayer, Click_Command_Popup_Mapas_Mostrar_Elemento_de_Capa_Siguiente),
    };
}
