// The commands for what lies around the map: overview, magnifier, and the user's own menus and keys.
#include <wx/app.h>
#include <wx/utils.h>

#include "base/TRegistroUsuario.h"
#include "canvas/TSkinVarnoGPS.h"
#include "dialogs/commands/TFrame_Opciones_Teclas.h"
#include "elements/fields/FieldCatalogue.h"
#include "frames/dashboard/TForm_Alarmas_Campos.h"
#include "frames/map/TForm_Lupa.h"
#include "frames/map/TForm_Vista_Total.h"
#include "frames/map/TFrame_2D.h"
#include "frames/map/TFrame_Simulador_Routing.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/Menus.h"
#include "navigation/fleet/TAlarmaCampo.h"
#include "settings/TConfig.h"
#include "view/ViewPainter.h"
#include "view/commands/CommandRow.h"

namespace {

// Grey for a view without a frame.
CommandRow FrameRow(TComandasVarnoGPS id, void (*run)(TFrame_2D&, const char* param),
                    bool (*isOn)(TFrame_2D&, const char* param)) {
    // Both functions keep nothing but the pointers they were given and look the frame up afresh at
    // each call, so a row stays usable while frames come and go.
    return {id, TABLE_Desktop,
            [run](CommandCall& call) {
                // Tested here as well as in the state, so that running the command on a view
                // without a frame does nothing.
                if (TFrame_2D* frame = TFrame_2D::Of(call.view)) run(*frame, call.param);
            },
            [isOn](const CommandCall& call) {
                TFrame_2D* frame = TFrame_2D::Of(call.view);
                // The order matters: isOn takes a reference, so it may be called only once the
                // frame is known to exist.
                return CommandState{frame != nullptr, frame && isOn(*frame, call.param)};
            }};
}

// One command serves two switches. With a freeze parameter the tick tells whether the picture is
// frozen, otherwise whether the magnifier is active; while there is no magnifier both are off.
bool MagnifierIsOn(TFrame_2D& frame, const char* param) {
    const TForm_Lupa* magnifier = frame.Magnifier();
    return magnifier && (TFrame_2D::IsFreezeCommand(param) ? magnifier->Frozen() : magnifier->Active());
}

// The parameter is the kind of a set; without one the user chooses.
void Click_Command_Options_Edit_Commands(CommandCall& call) {
    // The parameter is dereferenced, so it may be empty but not null. Text that is no number
    // becomes 0 through atoi and must then pass the next test as a kind.
    const int kind = *call.param ? std::atoi(call.param) : TFrame_Opciones_Teclas::kAllKinds;
    // Only a kind that was given is looked up. One without a set of commands ends here, before the
    // dialogue opens.
    if (*call.param && !GetVectorComandas_porTipo(kind)) return;
    if (TFrame_Opciones_Teclas::Ejecuta(kind)) call.view.Actu_Botones_Configurables();
}

// Works on the field by which tracks are coloured at present. Its row is disabled under the same
// condition, but the test for kNoField is needed here too, as LeeConfig and the dialogue want a
// real field.
void Show_DialogFixVColor(CommandCall& call) {
    const auto field = TEnumCampo(int(Config->Campos.Colorear));
    if (field == kNoField) return;
    TAlarmaCampo limits("Colorv");
    limits.LeeConfig(field);
    TForm_Alarmas_Campos().Ejecuta(limits, field, false);
    call.view.Tool<ViewPainter>().Set_ColorVariable(field);
}

// At the waypoint, or else at the place that was clicked.
void Click_Command_Popup_Waypoints_StartEndSimulator(CommandCall& call) {
    // The place may end up pointing at this local element, which lives only until the function
    // returns.
    TGeoCode clicked;
    clicked.kind = TGeoCode::MapPosition;
    TElementoGPS* place = call.element;
    // An element of another kind counts as none, and the clicked position is tried instead. If the
    // view has no such position either, the place is null and no simulator is shown.
    if (!place || place->Tipo() != OBJ_Waypoint)
        place = call.view.GetClickCoord(clicked.position) ? &clicked : nullptr;
    // Start and end share this function; the id decides. CMD_StartSimulatorHere passes true,
    // CMD_EndSimulatorHere false.
    if (place)
        TCFrame_Simulador::Muestra_Simulador_OnRoad(call.view, place, call.id == CMD_StartSimulatorHere);
}

// Tells only about the mode, not whether there is a place to start or end at. The function that
// runs has to find that out itself.
CommandState InPrototypeMode(const CommandCall&) { return {Registro.EsModoProto()}; }

// Under the mouse: all ways to begin a navigation.
void PopUpNavigation(CommandCall& call) {
    TVectorComandas menu;
    for (const int id : {CMD_NavigateToWaypoint, CMD_GoToAddress, CMD_TakeMeHome, CMD_NavigateRoute,
                         CMD_Separator, CMD_FreeTraining, CMD_TrainingByTime, CMD_TrainingByDistance,
                         CMD_TrainingByCalories, CMD_RaceAgainstTrack, CMD_Separator, CMD_EndNavigation})
        menu.Anyade_Comanda(id);
    // The menu needs a window as its parent, so without a main window nothing pops up.
    wxWindow* const window = MainWindow ? wxTheApp->GetTopWindow() : nullptr;
    if (!window) return;
    // The mouse is given in screen coordinates, the menu wants those of the window. With the
    // client area beginning at (100, 50), a mouse at (340, 200) becomes (240, 150).
    const wxPoint mouse = window->ScreenToClient(wxGetMousePosition());
    ExecContextMenu(window, window, menu, TPointIG(mouse.x, mouse.y), &call.view);
}

// The skin has to come first, as the buttons and the view are renewed after it and would otherwise
// still show the former look.
void RebuildSkin(CommandCall& call) {
    SkinVarnoGPS.Init(true);
    call.view.Actu_Botones_Configurables();
    call.view.InvalidateAll();
}

}  // namespace

// Of the three frame rows only the magnifier's passes its parameter on, because that command can
// also freeze; the two for the overview ignore it.
CommandRows FrameCommands() {
    return {
        FrameRow(
            CMD_MagnifyingGlass,
            [](TFrame_2D& frame, const char* param) { frame.Click_Command_Vistas_Ver_Lupa(param); },
            MagnifierIsOn),
        FrameRow(
            CMD_OverviewMap,
            [](TFrame_2D& frame, const char*) { frame.Click_Command_Vistas_Ver_MapaTotal(); },
            [](TFrame_2D& frame, const char*) { return frame.Overview() && frame.Overview()->Active(); }),
        FrameRow(
            CMD_OverviewInCorner,
            [](TFrame_2D& frame, const char*) { frame.Click_Command_Vistas_Ver_MapaTotal_Docked(); },
            [](TFrame_2D& frame, const char*) { return frame.OverviewIsDocked(); }),
        {CMD_LimitsOfColourScale, TABLE_Desktop, Show_DialogFixVColor,
         [](const CommandCall&) { return CommandState{Config->Campos.Colorear != kNoField}; }},
        {CMD_StartSimulatorHere, TABLE_AnyElement, Click_Command_Popup_Waypoints_StartEndSimulator,
         InPrototypeMode},
        {CMD_EndSimulatorHere, TABLE_AnyElement, Click_Command_Popup_Waypoints_StartEndSimulator,
         InPrototypeMode},
        {CMD_Navigation, TABLE_Global, PopUpNavigation},
        {CMD_LookOfWindow, TABLE_Global, RebuildSkin},
        {CMD_MenusToolbarsAndKeys, TABLE_Desktop, Click_Command_Options_Edit_Commands},
    };
}
