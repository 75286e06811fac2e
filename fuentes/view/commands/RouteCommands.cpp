// The commands on routes. The mouse of the route editor is ViewMouse's.
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "elements/filetypes/FileTypes.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/WindowCallbacks.h"
#include "view/commands/Edits.h"
#include "view/terrain/Elevations.h"
#include "view/tools/NewDrawing.h"
#include "view/tools/RoadRouteDraft.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/routes/TRuta.h"

namespace {

using Call = const CommandCall&;

// Works for the route itself and for what lies in it, such as one of its waypoints. Null if there
// is no element or no route above it.
TRuta* RouteOf(Call call) {
    return call.element ? dynamic_cast<TRuta*>(call.element->GetPadreTipo(OBJ_Route)) : nullptr;
}

// Makes a row for a command that needs a route. The handler looks the route up again, because
// running a command does not ask for its state first; without a route it does nothing.
CommandRow RouteRow(TComandasVarnoGPS id, void (*run)(CommandCall&, TRuta&)) {
    const auto withRoute = [run](CommandCall& call) {
        if (TRuta* route = RouteOf(call)) run(call, *route);
    };
    return {id, TABLE_Element, withRoute, [](Call call) { return CommandState{RouteOf(call) != nullptr}; }};
}

// Of a route, or of a waypoint file.
void Pon_Frame_EditorRuta(TVisor_VarnoGPS& view, TElementoGPS& list) {
    // What was going on is ended before the list is selected and made the edited one; the state
    // and the list window follow once both are set.
    view.Aborta2();
    view.Anula_ZoomPan();
    // In a route the last point is selected: index 2 in a route of three points, and -1, as for a
    // waypoint file, in an empty one.
    view.SetObjetoSeleccionado(&list, list.Tipo() == OBJ_Route ? list.Numero() - 1 : -1, true);
    view.SetObjetoEditando(&list);
    view.SetEstado(VIEW_EditingRoute);
    view.Muestra_Lista(&list);
    view.Actu_Checks_Global();
    view.Invalidate(nullptr);
}

// The route goes before the waypoint file, for an element that may have both above it. A read-only
// list gives null, which disables the commands and makes their handler do nothing.
TElementoGPS* EditableList(Call call) {
    TElementoGPS* list = RouteOf(call);
    // The element can't be null here: the rows that use this function are in TABLE_Element, and
    // FindRow passes over that table when there is no element.
    if (!list) list = call.element->GetPadreTipo(OBJ_WaypointFile);
    return list && !list->EsSoloLectura() ? list : nullptr;
}

void Click_Command_Popup_Rutas_Editar(CommandCall& call) {
    if (TElementoGPS* list = EditableList(call)) Pon_Frame_EditorRuta(call.view, *list);
}

// It opens the list, which takes its place from the map: users are told only then where to click.
void Crea_Nueva_Ruta(CommandCall& call, std::unique_ptr<TBaliza> first) {
    call.view.Aborta();  // with what was only begun before
    auto route = std::make_unique<TRuta>(&call.view.Datos().Rutas());
    route->Set_Default_New_Name();
    // The point gets its name and its preparation while it is still outside the route, and joins
    // it last. One that came with a name, as a copied waypoint may, keeps it.
    if (first) {
        if (!first->nombre.strlen()) route->Set_Nombre_porDefecto(*first, kRoutePointName);
        route->PrepararNuevoWpt(*first);
        // The pointer lets go of the point as the route takes it, so that it isn't deleted at the
        // end of this function.
        route->Anyade(*first.release());
    }
    Carga_Mejor_DEM_Aqui_I(call.view);
    // The document takes the route over, so the code below goes on with call.made and not with the
    // moved pointer. Run also returns call.made to whoever asked for the command. If it is null,
    // no editor opens, and the callers show no notice.
    if (!(call.made = AddNewFile(call.view, std::move(route)))) return;
    call.view.Tool<NewDrawing>().Begin(*call.made);
    Pon_Frame_EditorRuta(call.view, *call.made);
}

void NewRoute(CommandCall& call) {
    if (!HasMapToDrawOn(call.view)) return;
    Crea_Nueva_Ruta(call, nullptr);
    // "Click on the map, or on waypoints, to add..."
    if (call.made) ShowNotice(PtrIdiomaDef->Rutas[18], Config->Windows.Mostrar_Aviso_Rutas_Cntr);
}

// Kept among the tools of the view, so that the advice is given once and not at each new route.
struct RoadNetworkAdvice {
    bool given = false;
};

// Without a road map it is a route like any other.
void NewRoadRoute(CommandCall& call) {
    if (!call.view.Datos().Mapas().HayMapasParaRouting(ROUTING_Roads)) {
        DString advice = PtrIdiomaDef->Rutas[22301], entry;  // "No map with a road network is open, so..."
        NomComanda(CMD_BuildRoadNetwork, entry);
        // The name of the command may end in dots, as in a menu; they go before it is put into the
        // sentence.
        entry.Elimina_Frase("...");
        advice.Sustituye("%s", entry);
        // The order matters: with an empty view the && stops before the exchange, so the advice
        // isn't used up and can still come once a map is shown.
        if (!call.view.Visor2DVacio() && !std::exchange(call.view.Tool<RoadNetworkAdvice>().given, true))
            ShowMessage(advice, MB_Information);
        return NewRoute(call);
    }
    Crea_Nueva_Ruta(call, nullptr);
    // Set even if no route was made: the draft then holds null and not the route of an earlier
    // call.
    call.view.Tool<RoadRouteDraft>().route = call.made;
    // "Click on the start on the map, then on the..."
    if (call.made) ShowNotice(PtrIdiomaDef->Rutas[22300], Config->Windows.Mostrar_Aviso_Rutas_Cntr);
}

// Starts from the waypoint that was clicked or, if there was none, from the point of the click.
// Without either no route is made.
void Click_Command_Popup_Rutas_Empezar_Nueva_Aqui(CommandCall& call) {
    auto first = std::make_unique<TBaliza>();
    if (const TBaliza* waypoint = call.view.Datos().Busca_Waypoint(call.element)) {
        *first = *waypoint;
        // It is the copy that loses its polyline; the waypoint in its own file keeps it.
        first->Elimina_Polilinea();
    } else if (call.view.GetClickCoord(first->Coord)) {
        // A click brings no height of its own, so the altitude is taken from the ground there.
        first->Coord.alt = call.view.Datos().Altura_Suelo(first->Coord, true, TBaliza::kNoAltitude);
    } else {
        return;
    }
    Crea_Nueva_Ruta(call, std::move(first));
}

void Click_Command_Popup_Rutas_Guardar_Como(CommandCall& call, TRuta& route) { call.view.SaveFileAs(route); }

// The route stays as it is; the track is a new file beside it.
void Click_Command_Popup_Rutas_Convert_a_Track(CommandCall& call, TRuta& route) {
    auto track = std::make_unique<TVolGPS>(&call.view.Datos().Tracks());
    call.view.Datos().Convierte_Ruta_a_Track(route, *track);
    TStringNomFitx shown;
    // The name is written into a file name so that its extension can be cut off: "Alps.rte" gives
    // "Track from Alps.trk".
    route.Nom__Elemento(shown.Texto());
    // "Track from %s"
    track->nombre = WithName(PtrIdiomaDef->Vuelos[20216], shown.nom_fitx_sinext()) << ".trk";
    call.made = AddNewFile(call.view, std::move(track));
}

}  // namespace

CommandRows RouteCommands() {
    // One test for both commands that edit, with the same function that their handler uses, so
    // that a button is enabled just when the handler would find a list.
    const auto editable = [](Call call) { return CommandState{EditableList(call) != nullptr}; };
    return {
        // "Open route"
        {CMD_OpenRoutes, TABLE_Global,
         [](CommandCall& call) { call.view.FileOpen(call.param, TA_Rutas, PtrIdiomaDef->Menu[18]); }},
        {CMD_CloseAllRoutes, TABLE_Global,
         [](CommandCall& call) { CloseAllOf(call.view, call.view.Datos().Rutas()); },
         [](Call call) { return CommandState{call.view.Datos().Rutas().Numero() > 0}; }},
        {CMD_NewRoute, TABLE_Desktop, NewRoute},
        {CMD_NewRoadRoute, TABLE_Desktop, NewRoadRoute},
        {CMD_NewRouteFromHere, TABLE_Desktop, Click_Command_Popup_Rutas_Empezar_Nueva_Aqui, WithMap},
        {CMD_EditRoute, TABLE_Element, Click_Command_Popup_Rutas_Editar, editable},
        {CMD_EditRouteOfWaypoint, TABLE_Element, Click_Command_Popup_Rutas_Editar, editable},
        RouteRow(CMD_ReverseRoute, [](CommandCall& call, TRuta& route) { ReverseRoute(call.view, route); }),
        RouteRow(CMD_SaveRouteAs, Click_Command_Popup_Rutas_Guardar_Como),
        RouteRow(CMD_ConvertIntoTrack, Click_Command_Popup_Rutas_Convert_a_Track),
    };
}
