// The commands that choose what the mouse and the arrow keys do.
#include "canvas/IDC_VarnoGPS.h"
#include "tracks/TIntervalSubtrack.h"
#include "view/WindowCallbacks.h"
#include "view/commands/CommandRow.h"
#include "view/tools/LineEditor.h"
#include "view/tools/TCursorFlechas.h"
#include "view/tools/TLineaMedicionDistancia.h"
#include "view/tools/ViewMouse.h"

namespace {

// The same command puts it away again.
CommandRow ToolRow(TComandasVarnoGPS id, CommandTable table, int tool) {
    // The row keeps this lambda and the state one after ToolRow has returned, so both capture the
    // tool by value.
    const auto run = [tool](CommandCall& call) {
        TVisor_VarnoGPS& view = call.view;
        // Leaves before the lines below: with PAN on, CMD_Pan ends here, while CMD_ZoomToWindow
        // goes on and overwrites the mode with ZOOM.
        if (view.idc.default_mode == tool) return view.Anula_ZoomPan();
        view.idc.default_mode = tool;
        // A mode set by LineModeRow would otherwise stay on beside the new tool. LineModeRow does
        // the reverse by calling Anula_ZoomPan.
        view.Tool<LineEditor>().mode = LineEditor::Plain;
        if (tool == TZoomScrolls::ZOOM) view.idc.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_PositionAndZoom);
        // With nothing under the click, the view itself is passed, so the call gets an object in
        // either case.
        if (tool == TOOL_Identify) view.Muestra_Propiedades(call.element ? call.element : &view);
        view.Actu_Cursor_Arrow();
        view.Actu_Checks_Global();
    };
    return {id, table, run, [tool](const CommandCall& call) {
                // An empty view disables the tool. The check mark comes from the same default_mode
                // that decides in `run` between on and off.
                return CommandState{!call.view.Visor2DVacio(), call.view.idc.default_mode == tool};
            }};
}

CommandRow LineModeRow(TComandasVarnoGPS id, CommandTable table, LineEditor::Mode mode) {
    const auto run = [mode](CommandCall& call) {
        LineEditor& editor = call.view.Tool<LineEditor>();
        call.view.Anula_ZoomPan();
        // One variable holds the mode, so the line modes exclude each other. With Erasing on,
        // choosing Inserting switches straight to it, and choosing Erasing again gives Plain.
        editor.mode = editor.mode == mode ? LineEditor::Plain : mode;
        call.view.Repaint();
        call.view.Actu_Checks_Global();
    };
    return {id, table, run, [mode](const CommandCall& call) {
                const LineEditor& editor = call.view.Tool<LineEditor>();
                // Without lines there is nothing to edit, and the command is disabled.
                return CommandState{editor.lines != nullptr, editor.mode == mode};
            }};
}

bool IsMeasuring(TVisor_VarnoGPS& view) {
    // A finished line is in neither state, so the next command starts a new one instead of
    // removing it.
    const int state = view.Tool<TLineaMedicionDistancia>().state;
    return state == TLineaMedicionDistancia::Armed || state == TLineaMedicionDistancia::Measuring;
}

// A line that is finished stays until the next one, or Escape.
void Click_Command_Vistas_Demora_Distancia(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    TLineaMedicionDistancia& line = view.Tool<TLineaMedicionDistancia>();
    // Done on both paths, so that a tool from ToolRow doesn't stay on beside the measuring.
    view.Anula_ZoomPan();
    if (!IsMeasuring(view)) {
        view.SetEstado(VIEW_MeasuringFirst);
        line.Start();
        view.Muestra_Propiedades(&line);
    } else {
        view.Tool<ViewMouse>().RemoveMeasuringLine();
    }
    view.Repaint();
    view.Actu_Checks_Global();
}

void Click_Command_Vistas_Cursor_Teclas(CommandCall& call) {
    TCursorFlechas& cursor = call.view.Tool<TCursorFlechas>();
    // Switching off comes before the test for an empty view, so it works there too. If Start
    // refuses, nothing has changed and the refresh is skipped.
    if (cursor.active)
        cursor.active = false;
    else if (call.view.Visor2DVacio() || !cursor.Start(call.view.idc))
        return;
    call.view.Actu_Checks_Global();
    call.view.Repaint();
}

void PlaceWaypoints(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    // A state other than these two, such as measuring, is replaced by placing waypoints and isn't
    // restored: the second call leads to VIEW_Normal.
    view.SetEstado(view.Estado() == VIEW_PlacingWaypoints ? VIEW_Normal : VIEW_PlacingWaypoints);
    view.Actu_Cursor_Arrow();
    view.Invalidate(nullptr);
    view.Actu_Checks_Global();
}

void ClearSubtrack(CommandCall& call) {
    // The stretch is emptied before the callback, so whoever listens reads the new state. The
    // callback may be unset and has to be tested.
    call.view.Tool<TIntervalSubtrack>() = {};
    if (call.view.Window().onSubtrackChanged) call.view.Window().onSubtrackChanged();
    call.view.InvalidateAll();
}

}  // namespace

CommandRows ToolCommands() {
    using Call = const CommandCall&;
    return {
        ToolRow(CMD_ZoomToWindow, TABLE_Global, TZoomScrolls::ZOOM),
        ToolRow(CMD_Pan, TABLE_Global, TZoomScrolls::PAN),
        ToolRow(CMD_Turn3DViewByMouse, TABLE_Global, TZoomScrolls::TURN),
        ToolRow(CMD_Select, TABLE_Desktop, TZoomScrolls::SELECT),
        ToolRow(CMD_PickPointForProperty, TABLE_Desktop, TOOL_Identify),
        LineModeRow(CMD_RedrawPiece, TABLE_Desktop, LineEditor::Freehand),
        LineModeRow(CMD_InsertPoints, TABLE_Desktop, LineEditor::Inserting),
        LineModeRow(CMD_DeletePoints, TABLE_AnyElement, LineEditor::Erasing),
        {CMD_Measure, TABLE_Desktop, Click_Command_Vistas_Demora_Distancia,
         [](Call call) {
             return CommandState{!call.view.Visor2DVacio(), IsMeasuring(call.view)};
         }},
        {CMD_KeyboardCursor, TABLE_Global, Click_Command_Vistas_Cursor_Teclas,
         [](Call call) {
             return CommandState{!call.view.Visor2DVacio(), call.view.Tool<TCursorFlechas>().active};
         }},
        {CMD_PlaceWaypoints, TABLE_Desktop, PlaceWaypoints,
         [](Call call) {
             // Placing depends on the single-waypoint command, so the row is disabled where the
             // view doesn't have that one.
             return CommandState{!call.view.Visor2DVacio() && call.view.HasCommand(CMD_NewWaypointHere),
                                 call.view.Estado() == VIEW_PlacingWaypoints};
         }},
        {CMD_ClearSelection, TABLE_AnyElement, ClearSubtrack,
         [](Call call) { return CommandState{!call.view.Tool<TIntervalSubtrack>().Es_NULL()}; }},
        {CMD_EndEditing, TABLE_Desktop, [](CommandCall& call) { call.view.Tool<ViewMouse>().Escape(); }},
    };
}
