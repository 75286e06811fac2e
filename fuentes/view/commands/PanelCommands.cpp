// The commands that show a panel of the window. Each is grey while the window has none such.
#include "document/TDatos_VarnoGPS.h"
#include "view/WindowCallbacks.h"
#include "view/commands/CommandRow.h"

namespace {

void Click_Command_Popup_Vistas_Ver_Propiedades(CommandCall& call) {
    call.view.Muestra_Propiedades(call.element);
}

// Looks upwards for a map, so that something inside a map leads to the map's properties. Without
// one above it, the element shows its own.
void PropertiesOfMap(CommandCall& call) {
    TElementoGPS* map = call.element->GetPadreTipo(OBJ_Map);
    call.view.Muestra_Propiedades(map ? map : call.element);
}

// While a route is being drawn, its list chooses the waypoint as a part of it.
void PropertiesOfWaypoint(CommandCall& call) {
    const long long part = call.view.selectedPart;
    // The range is checked because the number is kept by the view, apart from the route. In a
    // route of 5 waypoints, 0 to 4 choose one, while -1 or 5 shows the route itself. It also makes
    // the cast to int lossless.
    const bool isPart = call.element->Tipo() == OBJ_Route && part >= 0 && part < call.element->Numero();
    call.view.Muestra_Propiedades(isPart ? call.element->ElemN(int(part)) : call.element);
}

CommandState CanList(const CommandCall& call) { return {call.element && call.view.Window().onMuestraLista}; }

void ListElement(CommandCall& call) {
    // Tested here as well as in CanList, so running the row without an element does nothing.
    if (call.element) call.view.Muestra_Lista(call.element);
}

// Both functions keep the collection's kind by value, as they outlive this call, and look the
// collection up anew each time. The row is available only while the window has a list and the
// document has that collection.
CommandRow ListRow(TComandasVarnoGPS id, TTipoObjetoGPS collection) {
    const auto run = [collection](CommandCall& call) {
        if (TElementoGPS* node = call.view.Datos().Collection(collection)) call.view.Muestra_Lista(node);
    };
    return {id, TABLE_Desktop, run, [collection](const CommandCall& call) {
                return CommandState{call.view.Window().onMuestraLista &&
                                    call.view.Datos().Collection(collection)};
            }};
}

// With the command's element, for callbacks that take one.
template <class... Element>
CommandRow PanelRow(TComandasVarnoGPS id, CommandTable table,
                    std::function<void(Element...)> WindowCallbacks::*show) {
    // Element stands for no type or for one. With none, the cast expands to nothing and the
    // callback is called without arguments, which leaves e unused. With one, the callback gets the
    // command's element in TABLE_AnyElement and null in another table. That is how the two rows
    // for graphs share onMuestraGraficas.
    const auto run = [table, show](CommandCall& call) {
        [[maybe_unused]] TElementoGPS* const e = table == TABLE_AnyElement ? call.element : nullptr;
        // The callback is read from the window at each call, so one that is set or cleared after
        // the rows were made is still respected.
        if (const auto& callback = call.view.Window().*show) callback(static_cast<Element>(e)...);
    };
    return {id, table, run, [show](const CommandCall& call) {
                return CommandState{bool(call.view.Window().*show), call.view.isFrameOn(call.id)};
            }};
}

}  // namespace

CommandRows PanelCommands() {
    CommandRows rows = {
        {CMD_PropertiesOfThisMap, TABLE_Element, PropertiesOfMap},
        {CMD_PropertiesOfWaypoint, TABLE_Element, PropertiesOfWaypoint},
        {CMD_ListOfPoints, TABLE_AnyElement, ListElement, CanList},
        {CMD_ListOfRouteWaypoints, TABLE_AnyElement, ListElement, CanList},
        ListRow(CMD_ListOfMobiles, OBJ_Fleet),
        ListRow(CMD_ListOfMaps, OBJ_MapSet),
        ListRow(CMD_ListOfElevationModels, OBJ_ElevationModelSet),
        ListRow(CMD_ListOfTracks, OBJ_TrackSet),
        ListRow(CMD_ListOfRoutes, OBJ_RouteSet),
        PanelRow(CMD_GraphsOfTrack, TABLE_AnyElement, &WindowCallbacks::onMuestraGraficas),
        PanelRow(CMD_Graphs, TABLE_Desktop, &WindowCallbacks::onMuestraGraficas),
        PanelRow(CMD_Photos, TABLE_AnyElement, &WindowCallbacks::onMuestraFrFotos),
        PanelRow(CMD_TransparencyOfMaps, TABLE_Desktop, &WindowCallbacks::onMuestraFrTransp),
        PanelRow(CMD_IconLibrary, TABLE_Desktop, &WindowCallbacks::onMuestraImgLib),
        PanelRow(CMD_RouteSimulator, TABLE_Desktop, &WindowCallbacks::onMuestraSimOnRoad),
        PanelRow(CMD_AddButton, TABLE_Desktop, &WindowCallbacks::onAddButtonClick),
    };
    // These differ in their id alone, so they are added in a loop; the handler shows the element
    // as it is.
    for (const TComandasVarnoGPS id : {CMD_Properties, CMD_PropertiesOfMobile, CMD_PropertiesOfElevationModel,
                                       CMD_PropertiesOfTrack, CMD_PropertiesOfRoute, CMD_PropertiesOfFlight})
        rows.push_back({id, TABLE_Element, Click_Command_Popup_Vistas_Ver_Propiedades});
    return rows;
}
