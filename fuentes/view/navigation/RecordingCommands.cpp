// The commands that record a trip, mark places on it, and count it.
#include "base/TRegistra.h"
#include "base/TUnidades.h"
#include "canvas/IDC_VarnoGPS.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "maps/mapset/TCjtoCharts.h"
#include "polylines/convert/Conversions.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/Messages.h"
#include "view/PendingDialogs.h"
#include "view/StatusTexts.h"
#include "view/commands/FileCommands.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveInput.h"
#include "view/navigation/LiveParts.h"
#include "view/navigation/ProximityAlarms.h"
#include "view/navigation/TripLog.h"
#include "waypoints/TBalizas.h"

namespace {

using Call = const CommandCall&;

// The extra-line command and the point command share this through the view's Tool.
// Click_Command_MovingMap_Grabar_Tramo_Extra sets it, and Click_Command_MovingMap_Grabar_Puntual
// reads it to choose between a post on the running line and a point of its own in the map.
struct ExtraLine {
    bool grabando_pks = false;  // it takes kilometre posts
};

// The commands that put something at the current place ask for both: an active mobile may have no
// valid position yet.
bool IsThere(Mobile& mobile) { return mobile.EsActivo() && mobile.Posicion_Ok(); }
// Rows with this condition may use Track_Grabacion without testing it, as SectionRow and the lap
// commands do. A row that drops the condition has to test the pointer itself.
bool HasRecording(Mobile& mobile) { return mobile.Track_Grabacion; }

// ---- On and off

CommandRow RecordRow(TComandasVarnoGPS id, RecordingOrder order, std::function<CommandState(Call)> state) {
    // The order is copied into the closure, since the row is run long after this function has
    // returned.
    const auto run = [order](CommandCall& call) {
        // Only the toggle listens to its parameter: with "1" it passes RecordingOrder(1), with an
        // empty one RECORD_Toggle. Start, stop and pause keep their own order whatever the
        // parameter says.
        const bool asked = order == RECORD_Toggle && *call.param;
        Click_Command_MovingMap_Activar_Ploteo(call.view,
                                               asked ? RecordingOrder(std::atoi(call.param)) : order, true);
    };
    // This row isn't made by MobileRow, so the command gets no mobile and can run before there is
    // one.
    return {id, TABLE_Global, run, std::move(state)};
}

// For states that depend on the recording mode alone. The mode is read at each query, not when the
// table is built. Which overload a row takes follows from the parameter of its lambda: an int
// leads here, a Call to the one above.
CommandRow RecordRow(TComandasVarnoGPS id, RecordingOrder order, CommandState (*state)(int now)) {
    return RecordRow(id, order, [state](Call) { return state(Config->Estado_Ploteo); });
}

// Stops what is being recorded before it starts again, so that the new points don't go on in the
// old recording. Positions have to be on their way before the start order is given.
void NewRecording(TVisor_VarnoGPS& view) {
    Click_Command_MovingMap_Activar_Ploteo(view, RECORD_OnlyStop, false);
    if (!Fleet(view).EsActivo()) StartLivePositions(view);
    Click_Command_MovingMap_Activar_Ploteo(view, RECORD_Start, false);
    // The start order can come to nothing; then the user isn't told that a recording has begun.
    if (!IsRecording()) return;
    // The mobile is looked up only now, because StartLivePositions may have just brought it.
    // Without a mobile or a fix the text says that the recording waits for the first position.
    const Mobile* const mobile = SelectedMobile(view);
    // "A new recording has begun.", "The recording begins with the first position from the GPS."
    view.Datos().AlertPopup(PtrIdiomaDef->Menu[mobile && mobile->HasFix() ? 1208 : 22613], "", "", 0);
}

// ---- Sections and marks

void Announce(CommandCall& call, TElementoGPS* made, bool withProperties) {
    // The assignment is meant: call.made is set even when nothing was made, so whoever gave the
    // command finds null there and no old element. In that case nothing is redrawn or marked as
    // modified.
    if (!(call.made = made)) return;
    call.view.Invalidate(nullptr);
    call.view.Datos_Modificados(made);
    if (withProperties) call.view.Muestra_Propiedades(made, true);
}

// Serves two commands, which differ in whether the properties open afterwards.
// Click_Command_MovingMap_Lap_Change comes here as well, with its own id, and so opens no
// properties.
void Click_Command_MovingMap_Cambiar_Tramo(CommandCall& call, Mobile& mobile) {
    Announce(call, mobile.Cambia_Ploteo(), call.id == CMD_NewSectionWithProperties);
}

// Works like the section command above: the id decides about the properties, and a null result
// ends quietly in Announce.
void Click_Command_MovingMap_Crear_PtoRoadbook_Pos_GPS(CommandCall& call, Mobile& mobile) {
    Announce(call, mobile.Crea_PtuRoadbook_Fin(), call.id == CMD_RoadbookPointWithProperties);
}

// Makes a row from a plain method of Mobile, so that a further command on the current section
// needs no function of its own.
CommandRow SectionRow(TComandasVarnoGPS id, void (Mobile::*change)()) {
    const auto run = [change](CommandCall& call, Mobile& mobile) {
        (mobile.*change)();
        // The change itself announces nothing to the view, so the recording is refreshed here.
        // HasRecording, the condition of the row, is what makes the pointer usable.
        call.view.RefrescaElementoGPS(mobile.Track_Grabacion);
    };
    return MobileRow(id, run, HasRecording);
}

// Laps, thermals and glides follow from the points: to delete one would take the whole recording along.
bool HasOwnSections(Mobile& mobile) {
    // Tested twice: as the condition of the row, and again by DeleteLastSection once the question
    // is answered.
    return HasRecording(mobile) && Config->Tracks.TrackLegMode == TVolGPS::kUserSections;
}

// No undo brings back what the receiver has recorded.
void DeleteLastSection(CommandCall& call, Mobile&) {
    // "Delete the last section of the recording, with its points? This cannot be undone."
    if (!IsForced(call.param) && !AskCarefully(PtrIdiomaDef->Menu[40060])) return;
    // The mobile that the command was given is left unnamed on purpose: it was looked up before
    // the question, and must not be used after it.
    Mobile* const mobile = SelectedMobile(call.view);  // the receiver may have gone meanwhile
    // While the question was open the recording may have ended, or the kind of sections may have
    // been changed in the settings. Either would make the deletion hit something that the user
    // didn't agree to.
    if (!mobile || !HasOwnSections(*mobile)) return;
    mobile->Elimina_Ultimo_Tramo();
    call.view.RefrescaElementoGPS(mobile->Track_Grabacion);
}

// The parameter is a file to attach; of a quick one, its name.
void Click_Command_MovingMap_Crear_Wpt_Pos_GPS(CommandCall& call, Mobile& mobile) {
    const bool quick = call.id == CMD_QuickWaypointAtMyPosition;
    // The quick waypoint takes the latest position without snapping it to anything; the two others
    // take what CoordParadoMedio gives.
    const TPuntoCoord place = quick ? mobile.Ultimo(true, Mobile::SNAP_None) : mobile.CoordParadoMedio();
    TBalizas* const file = call.view.Datos().BalizasUserA();
    // Without a file for the user's waypoints none is made, and the command ends without a
    // message.
    TBaliza* const waypoint = file ? file->NuevaBalizaDefault(call.view.idc, place) : nullptr;
    if (!waypoint) return;
    // The same parameter has two meanings: a quick waypoint gets it as its name, the others get it
    // as the path of an attached file. Empty, it leaves the waypoint as NuevaBalizaDefault made
    // it.
    if (*call.param && quick) {
        waypoint->SetSubString(TBaliza::Name, call.param);
    } else if (*call.param) {
        waypoint->CreateContenedor()->Anyade_Archivo(call.param, nullptr, TipoCont_Default);
        // The attachment is marked as already run, because the user has only just made it, as with
        // a voice note.
        waypoint->GetContenedor()->ya_ejecutado = true;
    }
    // The waypoint lies where the user is, so the next fix would find it in range and warn of it
    // at once. It has to be known to the alarms before that fix is handled.
    call.view.Tool<ProximityAlarms>().Knows(*waypoint);
    waypoint->TeModifique();
    Announce(call, waypoint, false);
    // A quick waypoint ends here: it is announced like the others, but its file is neither named
    // nor saved by this command.
    if (quick) return;
    // The file needs a name before SaveFile. The flags are set first too, so that the file is no
    // longer new, shows on the map and is saved automatically from now on.
    if (!file->nombre.strlen()) file->Set_Default_New_Name();
    file->bits.nuevo = false;
    file->bits.autoguardar = file->bits.visible = true;
    call.view.SaveFile(*file);
}

// ---- Into the edited vector map

TMapaVectorial* EditedMap(TVisor_VarnoGPS& view) {
    // Tells the user itself when no map is being edited, so callers just return on null and add no
    // message of their own.
    TMapa* const map = view.Datos().Mapas().GetVectorialEditable();
    // "No vector map is being edited...."
    if (!map) ShowMessage(PtrIdiomaDef->Menu[5702], MB_Error);
    return map ? map->GetMapaVectorialEd() : nullptr;
}

// Takes the feature over. Once the map has accepted it, release() gives up the ownership, or the
// element would be deleted while the map holds it. If the map refuses, the unique_ptr deletes it
// on return.
void AddFeature(CommandCall& call, TMapaVectorial& map, std::unique_ptr<TPolilineaCoords> feature) {
    TParamsInsertaHijo where;
    DString error;
    // The rectangles are computed from the vertices, so these must be complete before the call,
    // and the call comes before the insertion.
    feature->Crea_Rects();
    if (map.Inserta_Hijo(*feature, where, error)) return Announce(call, feature.release(), true);
    // "The line could not be added to the vector map."
    ShowMessage(error.strlen() ? error.c_str() : PtrIdiomaDef->Menu[5703], MB_Error);
}

// One command both starts and ends the line. The mobile returns nothing when a line begins, and
// the recorded points when it ends; these are then converted and put into the edited map.
void Click_Command_MovingMap_Grabar_Tramo_Extra(CommandCall& call, Mobile& mobile) {
    // Asked for before the mobile is touched: otherwise ending a line without an edited map would
    // take the points from the mobile with nowhere to put them.
    TMapaVectorial* const map = EditedMap(call.view);
    if (!map) return;
    const std::unique_ptr<TVolGPS> recorded = mobile.Click_Command_MovingMap_Grabar_Tramo_Extra();
    // True only while a line with posts is running. The first call returns no points and has the
    // id for posts, so it sets the flag; the second returns the line and clears it. Starting a
    // line without posts clears it too.
    call.view.Tool<ExtraLine>().grabando_pks = !recorded && call.id == CMD_RecordLineWithKilometrePosts;
    if (!recorded) return;
    auto line = std::make_unique<TPolilineaCoords>();
    Convierte_Track_Polilinea(*recorded, *line, -1, -1);
    AddFeature(call, *map, std::move(line));
}

// Puts a kilometre post on the running extra line if that line takes them, or else a point with a
// symbol into the edited map.
void Click_Command_MovingMap_Grabar_Puntual(CommandCall& call, Mobile& mobile) {
    const TPuntoCoord place = mobile.Ultimo(false);
    TMapaVectorial* const map = EditedMap(call.view);
    if (!map) return;
    // An edited map is required for a post as well, since the line will go there when it ends.
    if (call.view.Tool<ExtraLine>().grabando_pks) {
        TVolGPS* const line = mobile.Track_Extra.get();
        // Without a line or without points last is -1 and no post is made. The post stands at the
        // newest point, with its value rounded to one decimal: 12.34 gives 123.4, then 123, then
        // 12.3. A negative value becomes 0.
        if (const int last = line ? line->NumeroPuntos() - 1 : -1; last >= 0)
            line->Crea_Pk_Punt(last, std::round(std::max(line->Calcula_Pk_Punt(last), 0.0) * 10) / 10);
        // A post changes the running line and makes no element, so call.made isn't set and a
        // repaint is enough.
        return call.view.Repaint();
    }
    auto point = std::make_unique<TPolilineaCoords>();
    point->tipo = POLIL__PUNTO;
    // A point is a polyline with a single vertex, which lets AddFeature treat it like a line.
    point->SetVertices({&place, 1});
    // If the bitmap can't be loaded the point is still added, just without a symbol.
    if (const TDibIGyMask* symbol = CacheBMP->Carga_DIB_searching("waypoint.bmp", false))
        point->Asocia_Icono(*symbol, -1, place);
    AddFeature(call, *map, std::move(point));
}

// ---- Laps and trainings

void TellLap(TVisor_VarnoGPS& view, Mobile& mobile) {
    // Three steps: the recording names its previous section as an object, that section gives its
    // shown name, and then the one figure that the settings choose. The section that has just
    // begun plays no part.
    TValCampo previous, name, figure;
    TParamsRetValCampo plain;
    mobile.Retorna_Val_Campo_Global2(CAMPO_PreviousSection, previous, plain);
    auto* const lap = static_cast<TElementoGPS*>(previous.objeto);
    // Before a first section has ended there is no previous one, and nothing is told.
    if (!lap) return;
    // An empty setting or one that isn't a number reads as 0, and like a negative one it falls
    // back to the average pace.
    const int chosen = Config->Tracks.Campos_Resumen_TrackLegChangeAlarm.d_str().atoi();
    const TEnumCampo field = chosen > 0 ? TEnumCampo(chosen) : CAMPO_CurrentSectionAveragePace;
    if (!lap->Retorna_Val_Campo_Global2(CAMPO_ShownName, name, plain) || !name.texto.strlen()) return;
    lap->Retorna_Val_Campo_Global2(field, figure, plain);
    // The unit that came with the value goes first, as it fits the number shown; the usual unit of
    // the field stands in when the value brings none.
    const char* const unit =
        figure.unidad > 0 ? Unidades.Nombre_Unidad(TEnumUnidades(figure.unidad)) : Str_Unidad_Campo(field);
    view.Datos().AlertPopup(name.texto, figure.texto, unit, 0);
    RegistraComun(DString().Dsprintf("=> Autolap (%s) %s %s Track dist %f", name.texto.c_str(),
                                     figure.texto.c_str(), unit, mobile.Track_Grabacion->Distancia_Total()));
}

// The parameter is the field whose alarm has gone off; without one the user ends the lap.
void Click_Command_MovingMap_Lap_Change(CommandCall& call, Mobile& mobile) {
    // A lap that the user ends is simply a new section, without the popup and the counter resets
    // below.
    if (!*call.param) return Click_Command_MovingMap_Cambiar_Tramo(call, mobile);
    // An alarm on another field only has the sections computed anew; whatever follows belongs to a
    // change of the section name.
    if (std::atoi(call.param) != CAMPO_CurrentSectionName)
        return mobile.Track_Grabacion->Calcula_Tramos(true);

    if (Config->Tracks.TrackLegChangeAlarm) TellLap(call.view, mobile);
    // These counters measure the current section, so they start again with it. The counters of the
    // trip stay as they are.
    for (const ETiposOdometro kind : {ODO_Section, ODO_SectionClimb, ODO_SectionDescent})
        mobile.Odometros[kind].Reset();
    const TListaTramosVol& laps = *mobile.Track_Grabacion->tramos;
    // Laps by distance or time end at a computed mark, and the new one may already have some
    // length when the alarm comes. With 12 m recorded beyond the mark, the counter goes on from 12
    // m and not from 0, and so agrees with the section.
    if (const int mode = Config->Tracks.TrackLegMode;
        laps.Numero() && (mode == TVolGPS::kDistanceLegs || mode == TVolGPS::kTimeLegs)) {
        const SectionFigures begun = laps[laps.Numero() - 1].Figures();
        mobile.Odometros[ODO_Section].Show(
            {.metres = begun.length, .seconds = begun.duration, .moving = begun.duration});
    }
    call.view.Invalidate(nullptr);
}

// The order matters: the old navigation is cancelled first, so that it can't end the new training,
// and positions are started before the mobile is fetched. Without a mobile nothing is armed,
// though the trip log is still checked.
void StartTraining(TVisor_VarnoGPS& view, const std::function<void(Mobile&)>& arm) {
    Click_Command_MovingMap_Cancel_Navigation(view, true, true);
    if (!Fleet(view).EsActivo()) StartLivePositions(view);
    if (Mobile* mobile = Fleet(view).MovilSeleccionado(true)) arm(*mobile);
    CheckStartTripLog(view, true, true);
}

void Click_Command_MovingMap_Training_Free(CommandCall& call) {
    // Only "0" ends the training; an empty parameter or any other text starts one.
    if (std::strcmp(call.param, "0")) return StartTraining(call.view, &Mobile::Ini_Training_Free);
    Click_Command_MovingMap_Cancel_Navigation(call.view);
    Fleet(call.view).End_Training();
}

void Click_Command_MovingMap_Training_ByTime(TVisor_VarnoGPS& view) {
    // Called when the dialog is answered, which may be after this function has returned. It
    // therefore holds on to the view and to no local variable.
    const auto start = [&view](const DString& text) {
        // A text that can't be read and a time of zero, such as "00:00", are both refused. The
        // inner lambda may refer to the local time, because StartTraining calls it before
        // returning.
        if (TDifTemps time; time.Lee_Hora(text) && time.segs > 0)
            StartTraining(view, [&](Mobile& mobile) { mobile.Ini_Training_ByTime(time); });
        else
            TellNotUnderstood(text);
    };
    // "Time of the training (hours:minutes)"
    view.Tool<PendingDialogs>().AskText(PtrIdiomaDef->Menu[1115], "01:00", start, true);
}

// The goal is asked for in the user's unit.
CommandRow GoalRow(TComandasVarnoGPS id, LanguageText prompt, TEnumTipoMagnitudes magnitude,
                   void (Mobile::*arm)(double)) {
    // The magnitude and the method are copied into both lambdas, as they are used long after the
    // table has been built.
    return ViewRow(id, [=](TVisor_VarnoGPS& view) {
        const auto start = [=, &view](DString text) {
            // atof expects a point, so "5,5" is turned into "5.5"; with the comma it would be read
            // as 5.
            text.Sustituye(',', '.');
            const double goal = Unidades.Convierte_a_Metrico(std::atof(text), magnitude);
            // Text without a number reads as 0 and is refused here, like negative goals. The
            // second test keeps out "inf", which atof accepts.
            if (goal > 0 && std::isfinite(goal))
                StartTraining(view, [=](Mobile& mobile) { (mobile.*arm)(goal); });
            else
                TellNotUnderstood(text);
        };
        // The unit in the prompt comes from the same magnitude that the conversion uses, so the
        // user sees in which unit his number will be taken.
        view.Tool<PendingDialogs>().AskText(
            DString(prompt.c_str()) << " (" << Unidades.Nombre_Unidad_Mag(magnitude) << ")", "", start);
    });
}

// Gives the resets one common ending, the status text, so the functions passed in shouldn't tell
// anything themselves.
CommandRow ResetRow(TComandasVarnoGPS id, std::function<void(TVisor_VarnoGPS&)> reset) {
    return ViewRow(id, [reset = std::move(reset)](TVisor_VarnoGPS& view) {
        reset(view);
        view.Tool<StatusTexts>().Tell(PtrIdiomaDef->Menu[1209], true);  // "Set to zero."
    });
}

CommandRow FleetRow(TComandasVarnoGPS id, void (TControlFlota::*reset)()) {
    return ResetRow(id, [reset](TVisor_VarnoGPS& view) { (Fleet(view).*reset)(); });
}

// Two commands may share a counter, as CMD_ResetCounter10 and CMD_ResetDayCounter do with
// ODO_Times. Each entry becomes a row at the end of RecordingCommands.
constexpr std::pair<TComandasVarnoGPS, ETiposOdometro> kOdometerResets[] = {
    {CMD_ResetTripOdometer, ODO_Trip},     {CMD_ResetTotalOdometer, ODO_Total},
    {CMD_ResetCounter2, ODO_TotalB},       {CMD_ResetCounter3, ODO_Climb},
    {CMD_ResetCounter4, ODO_Descent},      {CMD_ResetCounter5, ODO_Navigation},
    {CMD_ResetCounter6, ODO_AverageSpeed}, {CMD_ResetCounter7, ODO_Energy},
    {CMD_ResetCounter8, ODO_EnergyB},      {CMD_ResetCounter9, ODO_AveragePower},
    {CMD_ResetCounter10, ODO_Times},       {CMD_ResetDayCounter, ODO_Times},
    {CMD_ResetCounter11, ODO_Co2},         {CMD_ResetCounter12, ODO_Co2B},
};

// The total distance grows from trip to trip: a slip of the mouse mustn't end it.
CommandRow OdometerRow(TComandasVarnoGPS id, ETiposOdometro kind) {
    CommandRow row = ResetRow(id, [kind](TVisor_VarnoGPS& view) { Fleet(view).Reset_Odometro(kind); });
    // The finished run function is moved into a new one that asks first. If the user declines, the
    // inner one isn't called, so neither the reset nor its status text happens. A forced call
    // skips the question.
    if (kind == ODO_Total || kind == ODO_TotalB)
        row.run = [reset = std::move(row.run)](CommandCall& call) {
            // "Set the total distance to zero? This cannot be undone."
            if (IsForced(call.param) || AskCarefully(PtrIdiomaDef->Menu[40061])) reset(call);
        };
    return row;
}

}  // namespace

// Pairs each command with what it runs and the condition under which it is offered. The functions
// above rely on these conditions: those that use the recording stand with HasRecording or
// HasOwnSections, those that need a place with a test of the position.
CommandRows RecordingCommands() {
    CommandRows rows = {
        RecordRow(CMD_RecordTrip, RECORD_Toggle,
                  [](Call call) {
                      return CommandState{true, IsTripRecorded(call.view)};
                  }),
        RecordRow(CMD_StartRecording, RECORD_Start,
                  [](int now) { return CommandState{now != RECORDING_On}; }),
        RecordRow(CMD_StopRecording, RECORD_Stop, [](int now) { return CommandState{now != RECORDING_Off}; }),
        RecordRow(CMD_PauseRecording, RECORD_Pause,
                  [](int now) {
                      // Pausing is possible in any mode but off, and the second value marks the
                      // command while the recording is paused.
                      return CommandState{now != RECORDING_Off, now == RECORDING_Paused};
                  }),
        ViewRow(CMD_NewRecording, NewRecording),
        MobileRow(
            CMD_StopSaveAndCloseTrack,
            [](CommandCall& call, Mobile&) { Click_Command_MovingMap_StopTrackSaveClose(call.view, true); },
            [](Mobile& mobile) { return HasRecording(mobile) || Config->Estado_Ploteo != RECORDING_Off; }),
        MobileRow(
            CMD_ReviewTrip,
            [](CommandCall& call, Mobile& mobile) {
                // The recording becomes the selected object before its properties open.
                call.view.SetObjetoSeleccionado(mobile.Track_Grabacion, -1, true);
                call.view.Muestra_Propiedades(mobile.Track_Grabacion);
            },
            HasRecording),

        MobileRow(CMD_NewSection, Click_Command_MovingMap_Cambiar_Tramo, HasRecording),
        MobileRow(CMD_NewSectionWithProperties, Click_Command_MovingMap_Cambiar_Tramo, HasRecording),
        MobileRow(CMD_DeleteLastSection, DeleteLastSection, HasOwnSections),
        SectionRow(CMD_NextColourOfSection, &Mobile::Incre_Color_Tramo),
        SectionRow(CMD_NextWidthOfSection, &Mobile::Incre_Grosor_Tramo),
        MobileRow(CMD_NewLap, Click_Command_MovingMap_Lap_Change, HasRecording),

        MobileRow(CMD_NewWaypointAtMyPosition, Click_Command_MovingMap_Crear_Wpt_Pos_GPS, IsThere),
        MobileRow(CMD_NewWaypointWithVoiceNote, Click_Command_MovingMap_Crear_Wpt_Pos_GPS, IsThere),
        MobileRow(CMD_QuickWaypointAtMyPosition, Click_Command_MovingMap_Crear_Wpt_Pos_GPS, IsThere),
        MobileRow(CMD_RoadbookPointAtMyPosition, Click_Command_MovingMap_Crear_PtoRoadbook_Pos_GPS,
                  HasRecording),
        MobileRow(CMD_RoadbookPointWithProperties, Click_Command_MovingMap_Crear_PtoRoadbook_Pos_GPS,
                  HasRecording),
        MobileRow(CMD_RecordExtraLine, Click_Command_MovingMap_Grabar_Tramo_Extra, &Mobile::Posicion_Ok),
        MobileRow(CMD_RecordLineWithKilometrePosts, Click_Command_MovingMap_Grabar_Tramo_Extra,
                  &Mobile::Posicion_Ok),
        MobileRow(CMD_RecordPointOrKilometrePost, Click_Command_MovingMap_Grabar_Puntual, IsThere),

        {CMD_FreeTraining, TABLE_Global, Click_Command_MovingMap_Training_Free},
        ViewRow(CMD_TrainingByTime, Click_Command_MovingMap_Training_ByTime),
        // "Distance of the training"
        GoalRow(CMD_TrainingByDistance, TIdiomaDefGPS::Menu(1116), MAG_Distance,
                &Mobile::Ini_Training_ByDist),
        GoalRow(CMD_TrainingByCalories, TIdiomaDefGPS::Menu(1117), MAG_Energy,  // "Energy of the training"
                &Mobile::Ini_Training_ByCalories),

        ResetRow(CMD_ResetAllCounters, Click_Command_MovingMap_Resetear_Todos),
        FleetRow(CMD_ResetStopwatch, &TControlFlota::Reset_Cronometro),
        FleetRow(CMD_ResetHighestAltitude, &TControlFlota::Reset_Altura_Maxima),
        FleetRow(CMD_ResetHighestSpeed, &TControlFlota::Reset_Velocidad_Maxima),
        FleetRow(CMD_ResetHighestPower, &TControlFlota::Reset_Potencia_Maxima),
    };
    for (const auto& [id, kind] : kOdometerResets) rows.push_back(OdometerRow(id, kind));
    return rows;
}
