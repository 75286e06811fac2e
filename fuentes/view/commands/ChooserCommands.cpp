// The commands that search, that choose fields or waypoints, and that compare stretches of tracks.
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/choosers/TForm_Propiedades_Subtrack.h"
#include "dialogs/choosers/TForm_Seleccion_Baliza.h"
#include "dialogs/choosers/TForm_Seleccion_Campos.h"
#include "dialogs/search/TForm_Buscar_Prox.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/gpx/XmlNames.h"
#include "frames/lists/ListKinds.h"
#include "frames/map/TFrame_2D.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "vcl/painting/TPaintBox.h"
#include "view/Messages.h"
#include "view/commands/Edits.h"
#include "view/tools/FoundPlace.h"
#include "view/tools/RoadRouteDraft.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

using Call = const CommandCall&;

// ---- Searching

// Around the last click, or else the middle of the view. The parameter is the name to look for.
void Click_Comand_Popup_Vistas_Buscar(CommandCall& call) {
    constexpr float kSmallestShown = 100;  // metres
    TVisor_VarnoGPS& view = call.view;
    // On an empty view the point keeps its default and the radius stays 0, as there is neither a
    // middle nor a width to go by.
    TPuntoCoord point;
    float radius = 0;
    if (!view.Visor2DVacio()) {
        float scale = 0;
        const bool clicked = view.Tool<ViewMouse>().click != TPointIG();
        // CMD_Search uses the middle even after a click. The other command tries the click first
        // and falls back to the middle when there is none or when it has no coordinates. The scale
        // is only fetched because the call delivers both.
        if (call.id == CMD_Search || !clicked || !view.GetClickCoord(point))
            view.idc.Get_Centro_y_Escala(point, scale);
        // Half the width of the view on the ground: 800 pixels at 5 metres each give 2000 metres.
        radius = float(view.idc.width * 0.5 * view.idc.EscalaMpix());
    }
    VectorS<TStringNomFitx> files;
    TRectCoord area;
    DString place;
    if (!TForm_Buscar_Prox().Ejecuta2(view, point, files, radius, call.param, area, place)) return;
    if (TFrame_2D* map = TFrame_2D::Of(view)) map->PaintBoxGPS->SetFocus();  // not the toolbar's search box

    // After the loop this is the element of the last file, or null if that one isn't open.
    // `allOpen` uses &= and not &&, so the lookup runs for each file and `open` doesn't stop at an
    // earlier one.
    TElementoGPS* open = nullptr;
    bool allOpen = true;
    for (const TStringNomFitx& file : files)
        allOpen &= bool(open = view.Datos().Busca_Elemento_GPS_nom(file));
    // Files are handed over for opening unless all are open already and an area was found as well.
    // With an area the view is kept, since the zoom at the end sets it; without one the opened
    // files are made visible.
    if (files.Numero() && !(allOpen && area.filled))
        call.made = view.Abre_Archivos(files, nullptr, area.filled ? OPEN_KeepView : OPEN_MakeVisible);
    else if (open && open->Tipo() == OBJ_Track)
        view.SetObjetoSeleccionado(open, -1, true);
    // The rest moves the camera, for which an area is needed.
    if (!area.filled) return;
    view.Empila_Vista_Previa();
    if (place.strlen()) view.Tool<FoundPlace>().Show(area.Centro(), place);
    view.ZoomRect(area, kSmallestShown, true);
}

// ---- Fields

// The window tells which fields are chosen in it.
void NameAfter(TForm_Seleccion_Campos& form, DString entry) {
    // Menu texts end in dots, which a window title shouldn't. `entry` is a copy, so the menu's
    // text stays as it is.
    entry.Elimina_Frase("...");
    form.SetCaption(entry);
}

// The parameter is the key of a setting of the section "Campos".
void Click_Command_Options_Edit_Campos(CommandCall& call) {
    using Form = TForm_Seleccion_Campos;
    auto& lists = Config->Campos;
    struct Editor {
        const char* title;
        std::function<bool(Form&)> edit;
    };
    const auto& texts = PtrIdiomaDef->Menu;
    // Built at each call, so that the titles are those of the language in use. The keys are
    // literals, which makes it sound to hold them as string_view.
    const std::map<std::string_view, Editor> editors = {
        {"BarraStatus", {texts[21607], &Form::Ejecuta_Barra_Status1}},      // "Status bar..."
        {"Campos_Hint_Track", {texts[21608], &Form::Ejecuta_Hint_Vuelos}},  // "Hint of a track..."
        {"Campos_Hint_Mapa", {texts[21609], &Form::Ejecuta_Hint_Mapas}},    // "Hint of a map..."
        {"Campos_Resumen_Waypoint",
         {texts[21610],  // "Summary of a waypoint..."
          [&](Form& form) {
              return form.Ejecuta_Generico(lists.Fields_List_Waypoint, lists.Campos_Resumen_Waypoint);
          }}},
        {"Campos_Resumen_Track_",
         {texts[21611],  // "Summary of a track..."
          [&](Form& form) {
              return form.Ejecuta_Generico(lists.Fields_List_Track, lists.Campos_Resumen_Track_);
          }}},
        {"Campos_Resumen_Tramo",
         {texts[21612],  // "Summary of a section..."
          [&](Form& form) {
              // A section is offered the fields of a track but keeps a choice of its own.
              return form.Ejecuta_Generico(lists.Fields_List_Track, lists.Campos_Resumen_Tramo);
          }}},
    };
    const auto editor = editors.find(call.param);
    // An unknown key does nothing, before a window is made.
    if (editor == editors.end()) return;
    Form form;
    NameAfter(form, editor->second.title);
    // The document's listeners are told only if the window reports a change; a cancelled one costs
    // no refresh.
    if (editor->second.edit(form)) call.view.Datos_Modificados(nullptr);
}

// The graphs hear of it as all panels do.
void Click_Command_Options_Graficas_Eix_Y_Fields(CommandCall& call) {
    TCampos offered;
    offered.Set_Campos_Disponibles_Grafica();
    TForm_Seleccion_Campos form;
    DString name;
    // The title is the command's own name, so menu and window agree.
    NomComanda(CMD_FieldsOfGraphs, name);
    NameAfter(form, name);
    if (!form.EditSetting(Config->Campos.Graficas, offered, false)) return;
    call.view.Datos_Modificados(nullptr);
    call.view.InvalidateAll();
}

// ---- Routes and stretches

TRuta* RouteOf(Call call) {
    // The element may be the route itself or something inside it. Null if there is no element or
    // it belongs to no route.
    return call.element ? dynamic_cast<TRuta*>(call.element->GetPadreTipo(OBJ_Route)) : nullptr;
}

// The parameter "add", of a route's list: they go to its end.
void Click_Command_Rutas_New_Waypoints_List(CommandCall& call) {
    // Held as a RefElemento while the dialog is open, and tested again afterwards, instead of
    // trusting a bare pointer from before.
    const RefElemento existing = std::string_view(call.param) == "add" ? RouteOf(call) : nullptr;
    auto chosen = std::make_unique<TRuta>(&call.view.Datos().Rutas());
    TBalizas copies;
    // Cancelling and choosing nothing are treated alike: no route is changed or created, and
    // `chosen` is freed on return.
    if (!TForm_Seleccion_Baliza().Ejecuta(copies, WaypointsFor(call), true) || !copies.Numero()) return;

    // The inner cast gets the plain pointer out of the reference. The outer one needs no check,
    // since RouteOf yields nothing but routes.
    if (auto* route = static_cast<TRuta*>(static_cast<TElementoGPS*>(existing))) {
        // Asked before the route is altered; the answer is needed after the change, when the draft
        // is told of the new stops.
        const bool isPlanned = call.view.Tool<RoadRouteDraft>().Plans(*route);
        ChangeElement(call.view, *route, [&] {
            // The path was made for the old stops, so it is dropped together with the change. Both
            // happen inside ChangeElement, which gets the whole edit as one function.
            route->roadPath.reset();
            route->Anyade(copies);
            route->TeModifique();
            return true;
        });
        if (isPlanned) call.view.Tool<RoadRouteDraft>().StopsAdded(*route);
        return;
    }
    chosen->Set_Default_New_Name();
    chosen->Anyade(copies);
    // Ownership passes to AddNewFile. Its answer goes to scripts through `made`, and the list is
    // shown only if there is a new element.
    if ((call.made = AddNewFile(call.view, std::move(chosen)))) call.view.Muestra_Lista(call.made);
}

void Click_Command_Popup_Vuelos_Subtrak_Analisis(CommandCall& call) {
    TForm_Propiedades_Subtrack::Of(call.view, true)->Activa(call.view);
}

void Click_Command_Popup_Rutas_Subtrak_Tracks_Pant(CommandCall& call) {
    TRuta* const route = RouteOf(call);
    if (!route) return;
    VectorP<TVolGPS> stretches(20, 20, true);
    for (TVolGPS& track : call.view.Datos().Tracks()) {
        // A fresh stretch for each track: one that doesn't fit the route is freed at the
        // `continue`, and the others are released into the list.
        auto stretch = std::make_unique<TVolGPS>();
        if (!call.view.Datos().Extrae_Subtrack_por_Ruta(track, *route, *stretch)) continue;
        // Named after the track it was cut from, so that the stretches can be told apart when
        // compared.
        stretch->nombre = NameFromFile(track.FileOrName());
        stretches.Anyade(stretch.release());
    }
    // "None of the open tracks has a point near each..."
    if (!stretches.Numero()) return void(ShowMessage(PtrIdiomaDef->Rutas[22303], MB_Information));
    TForm_Propiedades_Subtrack().Ejecuta(stretches);
}

void Click_Command_Popup_Vuelos_Editar_Roadbook(CommandCall& call, TVolGPS& track) {
    DString title = PtrIdiomaDef->Menu[21604];  // "Roadbook"
    call.view.Muestra_Lista(&track, nullptr, title, LIST_Roadbook);
}

void Click_Command_Popup_Archivo_SecondLine(CommandCall& call) {
    const TTipoObjetoGPS kind = call.element->Tipo();
    // Picks a key and then behaves as CMD_DataFields with that parameter, so these texts must
    // match the keys of the table there. A track set shares the key of a track, and kinds not
    // named here get that of a waypoint.
    call.param = kind == OBJ_Track || kind == OBJ_TrackSet ? "Campos_Resumen_Track_"
                 : kind == OBJ_TrackSection                ? "Campos_Resumen_Tramo"
                                                           : "Campos_Resumen_Waypoint";
    Click_Command_Options_Edit_Campos(call);
}

}  // namespace

CommandRows ChooserCommands() {
    // The two search commands share a handler, which tells them apart by the id in the call. A new
    // route can be made without an element, hence TABLE_AnyElement; with the parameter "add" the
    // handler looks for the element's route.
    return {
        {CMD_Search, TABLE_Desktop, Click_Comand_Popup_Vistas_Buscar},
        {CMD_SearchHere, TABLE_Desktop, Click_Comand_Popup_Vistas_Buscar},
        {CMD_SecondLineOfNames, TABLE_Element, Click_Command_Popup_Archivo_SecondLine},
        {CMD_DataFields, TABLE_Desktop, Click_Command_Options_Edit_Campos},
        {CMD_FieldsOfGraphs, TABLE_Desktop, Click_Command_Options_Graficas_Eix_Y_Fields},
        {CMD_NewRouteFromListOfWaypoints, TABLE_AnyElement, Click_Command_Rutas_New_Waypoints_List},
        {CMD_AnalyseSelection, TABLE_AnyElement, Click_Command_Popup_Vuelos_Subtrak_Analisis,
         [](Call call) { return CommandState{!call.view.Tool<TIntervalSubtrack>().Es_NULL()}; }},
        {CMD_RouteThroughTracksInView, TABLE_Element, Click_Command_Popup_Rutas_Subtrak_Tracks_Pant,
         [](Call call) { return CommandState{RouteOf(call) && call.view.Datos().Tracks().Numero()}; }},
        TrackRow(CMD_EditRoadbook, Click_Command_Popup_Vuelos_Editar_Roadbook),
    };
}
