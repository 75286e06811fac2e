// The commands that move the camera.
#include <numbers>

#include "base/DecimalMark.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/coordinates/TForm_Dialog_Coords.h"
#include "dialogs/coordinates/TFrame_Coordenadas.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/FieldFormat.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/TMapa.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/PendingDialogs.h"
#include "view/TPilaZoomsPrevios.h"
#include "view/ViewAnimator.h"
#include "view/ViewPainter.h"
#include "view/commands/CommandRow.h"
#include "view/tools/FoundPlace.h"
#include "view/tools/TCursorFlechas.h"

namespace {

constexpr double kDegree = std::numbers::pi / 180;
constexpr double kHeadingStep = 15 * kDegree, kTiltStep = 5 * kDegree;
// A hold is measured against this: 600 ms count as 2 steps, which is 30 degrees of heading or 10
// of tilt.
constexpr double kHeldMs = 300;  // for one step

// Null while the cursor isn't active. Otherwise it is the address of the tool's own field and not
// of a copy, so use it at once and don't keep it.
const TPointIG* GetCentroZooms(TVisor_VarnoGPS& view) {
    const TCursorFlechas& cursor = view.Tool<TCursorFlechas>();
    return cursor.active ? &cursor.pixel : nullptr;
}

// Builds the rows for both directions. The lambdas capture `in` by value because they outlive this
// call; it selects both the member function that is run and the limit that greys the entry.
CommandRow ZoomRow(TComandasVarnoGPS id, bool in) {
    const auto run = [in](CommandCall& call) {
        (call.view.*(in ? &TVisor_VarnoGPS::ZoomDins : &TVisor_VarnoGPS::ZoomFora))(GetCentroZooms(call.view),
                                                                                    true, -1, call.ms);
    };
    const auto state = [in](const CommandCall& call) {
        const IDC_VarnoGPS& camera = call.view.idc;
        return CommandState{!call.view.Visor2DVacio() &&
                            (in ? camera.Is_Zoom_In_Enabled() : camera.Is_Zoom_Out_Enabled())};
    };
    return {id, TABLE_Global, run, state};
}

// `share` is a fraction, so 0.25 stands for 25 % and 2 for 200 %.
CommandRow ScaleRow(TComandasVarnoGPS id, double share) {
    return {id, TABLE_Global, [share](CommandCall& call) { call.view.SetEscalaPorc(share); }, WithMap};
}

// The handler holds its own copy of the keys, as the caller's list is gone by the time the command
// runs. A diagonal is two keys handled one after the other with the same holding time.
CommandRow ArrowRow(TComandasVarnoGPS id, std::vector<ArrowKey> keys) {
    const auto run = [keys](CommandCall& call) {
        for (const ArrowKey key : keys) CursorFlechas_KeyUp(call.view, key, call.ms);
    };
    return {id, TABLE_Global, run, WithMap};
}

// Height is not a turn, but it shares the row builder and the handler, which gives it a branch of
// its own.
enum class Axis { Heading, Tilt, Roll, Height };

void Click_Command_Vistas_GIROS(IDC_VarnoGPS& camera, Axis axis, int sign, int ms) {
    // A time below 2 ms, including the -1 of a call that tells none, counts as one whole step.
    // From there on it is proportional: 150 ms give half a step, so 7.5 degrees of heading.
    const double steps = sign * (ms >= 2 ? ms / kHeldMs : 1);
    if (axis == Axis::Heading) camera.IncreAngloVista(float(steps * kHeadingStep));
    if (axis == Axis::Tilt) camera.IncreAngloVista3Dx(float(steps * kTiltStep));
    if (axis == Axis::Roll) camera.IncreAngloVista3Dz(float(steps * kTiltStep));
    // Height has its own measure and ignores `steps`: 7.5 without a holding time, else a quarter
    // per millisecond, so 100 ms give 25. The shift is begun and completed within the one command,
    // which is why the three calls belong together in this order.
    if (axis == Axis::Height) {
        camera.Realizando_Panning3({0, 0, sign * (ms < 1 ? 7.5 : ms * 0.25)}, false, nullptr);
        camera.Realizado_Panning(true);
        camera.Actualiza_Scrolls();
    } else {
        // Tilt and roll share one hold; a change of height sets none.
        camera.DesactivaTemp_ModoDesplaza_MovingMap(axis == Axis::Heading ? HOLD_Heading : HOLD_Tilt);
    }
    // Reached for each of the four axes, height included, so it has to stay outside the branches.
    camera.Modifica_Escala(1, nullptr);
}

CommandRow TurnRow(TComandasVarnoGPS id, Axis axis, int sign) {
    // The least mode in which the command makes sense; roll and height need 3D. The state below
    // compares with >=, so it relies on the MODE_ constants ascending from flat over tilted to 3D.
    const int leastMode = axis == Axis::Heading ? MODE_Flat : axis == Axis::Tilt ? MODE_Tilted : MODE_3D;
    return {id, TABLE_Global,
            [=](CommandCall& call) { Click_Command_Vistas_GIROS(call.view.idc, axis, sign, call.ms); },
            [=](const CommandCall& call) {
                return CommandState{!call.view.Visor2DVacio() && call.view.idc.modo >= leastMode};
            }};
}

// The parameter, 1 to 4, names a kind of data that "all" is to include, or no longer.
TboolConfig* KindToCentre(const char* param) {
    auto& wanted = Config->Vistas;
    // The order is the meaning of the parameter: "1" is tracks, "2" waypoints, "3" maps, "4"
    // reliefs. Menus and scripts depend on it.
    TboolConfig* const kinds[] = {&wanted.Centrar_Tracks, &wanted.Centrar_Waypoints, &wanted.Centrar_Mapas,
                                  &wanted.Centrar_Relieves};
    // Text without a number gives 0, and 0 - 1 as a size_t is the largest value there is. So the
    // one comparison below rejects 0 and negative numbers just as it rejects 5.
    const size_t index = size_t(std::atoi(param)) - 1;
    return index < std::size(kinds) ? kinds[index] : nullptr;
}

void Click_Command_Vistas_Centrar(CommandCall& call) {
    // Without a valid parameter no setting changes and the command just shows everything. With
    // one, the setting is flipped first, so that the view is fitted by its new value.
    if (TboolConfig* kind = KindToCentre(call.param)) {
        *kind = !*kind;
        call.view.Tool<ViewPainter>().miniatureOld = true;
    }
    call.view.VerTodo(true, true);
}

void Click_Command_Vistas_Zoom_Previo(CommandCall& call) {
    IDC_VarnoGPS& camera = call.view.idc;
    const auto before = call.view.Tool<TPilaZoomsPrevios>().Desenpila();
    // There is no earlier view to go back to.
    if (!before) return;
    // The heading is restored only if the camera is still in the mode in which the view was saved;
    // centre and scale are restored in either case.
    if (before->mode == camera.modo) camera.SetRumboVista(before->heading);
    camera.Posiciona_Centro_y_Escala(before->centre, before->scale);
}

void Click_Command_Vistas_Girar_paso2(TVisor_VarnoGPS& view, const DString& degrees) {
    if (!StartsNumber(degrees)) return TellNotUnderstood(degrees);
    const double heading = Datof(degrees, true) * kDegree;
    // std::remainder of an infinite value is NaN, which must not reach the camera.
    if (!std::isfinite(heading)) return;
    // Folds the angle into -180 to 180 degrees: 350 becomes -10 and 720 becomes 0.
    view.Tool<ViewAnimator>().SetRumboVistaAnim(float(std::remainder(heading, 360 * kDegree)));
    // The limit is in radians, about 0.57 degrees: an entry of 0.5 leaves the setting as it is,
    // while 1 sets it.
    if (std::fabs(heading) > 0.01) Config->TiempoReal.TrackUp_MovingMap = 1;
    view.Actu_Checks_Global();
}

void Click_Command_Vistas_Girar(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    // Offers tenths of a degree: 45.26 is shown as 45.3. A heading of -0.02 rounds to minus zero,
    // and adding 0.0 below turns that into plain zero, so that the box doesn't say "-0". The
    // answer arrives in a callback, which therefore captures the view and not `call`.
    const double tenths = std::round(view.idc.Rumbo() / kDegree * 10);
    view.Tool<PendingDialogs>().AskText(
        PtrIdiomaDef->Mapas[39],  // "Heading of the map, in degrees"
        WithDecimalMark(DString().Dsprintf("%g", tenths / 10 + 0.0)),
        [&view](const DString& degrees) { Click_Command_Vistas_Girar_paso2(view, degrees); });
}

void Click_Command_Vistas_Zoom_to_Coordenadas(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    TPuntoCoord place;
    view.GetCoordsPantallaSuperf(view.idc.GetClientRect().Centro(), place);
    TForm_Dialog_Coords dialog;
    dialog.Frame_Coordenadas1->SetProposed(true);
    if (!dialog.Ejecuta(place, PtrIdiomaDef->Menu[157])) return;  // "Go to coordinates"
    // Saved once the user has confirmed and before the camera moves, so that a cancelled dialog
    // leaves no entry behind.
    view.Empila_Vista_Previa();
    constexpr double kWithSurroundings = 0.5;  // pixels per metre: else there may be nothing to see
    double scale = view.idc.Escala();
    // Looks for the largest scale among the local maps that contain the place, each capped at 0.5.
    // From a view at 0.1, maps of 0.2 and 2 pixels per metre lead to 0.5. The scale is never
    // lowered: a view at 1 stays at 1.
    for (TMapa* map : view.Datos().Mapas().DisplayOrder())
        if (!map->backdrop && !map->ModoChartRemoto() && map->Punto_Interior(place, 0))
            scale = std::max(scale, std::min<double>(map->Escala_Dib_pixM(0), kWithSurroundings));
    view.idc.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_Position);
    view.idc.Posiciona_Centro_y_Escala(place, float(scale));
    DString name;
    place.Coord_a_String(name);
    view.Tool<FoundPlace>().Show(place, name);
}

void TurnContinuously(CommandCall& call) {
    bool& turning = call.view.Tool<ViewAnimator>().turningContinuously;
    // Switching on also starts the timer; switching off just clears the flag.
    if ((turning = !turning)) call.view.StartTimerPlay(true);
}

CommandState StateOfTurning(const CommandCall& call) {
    const bool turning = call.view.Tool<ViewAnimator>().turningContinuously;
    // Stays enabled while turning even if the view has become flat, as the user could not switch
    // it off otherwise.
    return {turning || call.view.idc.modo != MODE_Flat, turning};
}

}  // namespace

// Several ids share a behaviour, such as the rotate and 3D turn commands. The last argument of
// TurnRow is the direction: left is positive for heading and roll, and raising the eye is the
// negative direction of height.
CommandRows CameraCommands() {
    return {
        ZoomRow(CMD_ZoomIn, true),
        ZoomRow(CMD_ComeCloser, true),
        ZoomRow(CMD_ZoomOut, false),
        ZoomRow(CMD_GoFartherAway, false),
        ScaleRow(CMD_Zoom200, 2),
        ScaleRow(CMD_Zoom100, 1),
        ScaleRow(CMD_Zoom75, 0.75),
        ScaleRow(CMD_Zoom50, 0.5),
        ScaleRow(CMD_Zoom25, 0.25),
        ArrowRow(CMD_CursorUp, {ARROW_Up}),
        ArrowRow(CMD_CursorDown, {ARROW_Down}),
        ArrowRow(CMD_CursorLeft, {ARROW_Left}),
        ArrowRow(CMD_CursorRight, {ARROW_Right}),
        ArrowRow(CMD_CursorUpAndLeft, {ARROW_Up, ARROW_Left}),
        ArrowRow(CMD_CursorDownAndLeft, {ARROW_Down, ARROW_Left}),
        ArrowRow(CMD_CursorUpAndRight, {ARROW_Up, ARROW_Right}),
        ArrowRow(CMD_CursorDownAndRight, {ARROW_Down, ARROW_Right}),
        TurnRow(CMD_RotateViewLeft, Axis::Heading, 1),
        TurnRow(CMD_Turn3DViewLeft, Axis::Heading, 1),
        TurnRow(CMD_RotateViewRight, Axis::Heading, -1),
        TurnRow(CMD_Turn3DViewRight, Axis::Heading, -1),
        TurnRow(CMD_TiltLess, Axis::Tilt, -1),
        TurnRow(CMD_TiltMore, Axis::Tilt, 1),
        TurnRow(CMD_RollToLeft, Axis::Roll, 1),
        TurnRow(CMD_RollToRight, Axis::Roll, -1),
        TurnRow(CMD_RaiseEye, Axis::Height, -1),
        TurnRow(CMD_LowerEye, Axis::Height, 1),
        {CMD_ShowAllData, TABLE_Global, Click_Command_Vistas_Centrar,
         [](const CommandCall& call) {
             // Null for a parameter outside 1 to 4. The entry then has no check mark, and the &&
             // keeps the null from being dereferenced.
             TboolConfig* kind = KindToCentre(call.param);
             return CommandState{!call.view.Visor2DVacio(), kind && *kind};
         }},
        {CMD_PreviousView, TABLE_Global, Click_Command_Vistas_Zoom_Previo,
         [](const CommandCall& call) {
             return CommandState{call.view.Tool<TPilaZoomsPrevios>().Numero() > 0};
         }},
        {CMD_RotateView, TABLE_Global, Click_Command_Vistas_Girar, WithMap},
        {CMD_GoToCoordinates, TABLE_Desktop, Click_Command_Vistas_Zoom_to_Coordenadas, WithMap},
        {CMD_TurnContinuously, TABLE_Desktop, TurnContinuously, StateOfTurning},
    };
}
