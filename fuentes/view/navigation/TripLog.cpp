/*
 * Runs the recording of a trip as three states, off, paused and on, kept in
 * `Config->Estado_Ploteo`. Orders from the user or from a navigation that begins enter through one
 * command, which passes them to Start or Stop or pauses by itself; these change the state through
 * SetState, which brings mobiles, clock, track and display into line. Going from off to on first
 * closes the trip before, whereas resuming from the pause keeps its track. Texts about a closed
 * trip travel back as return values, so that the caller can put them into a single notice.
 */
#include "view/navigation/TripLog.h"

#include "document/collections/TVecVuelos.h"
#include "document/folders/TManagerFilesMain.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/FileTypes.h"
#include "files/folders/TFitxUtils.h"
#include "navigation/TDatosNavigationPreview.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/WindowCallbacks.h"
#include "view/commands/PlayCommands.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveInput.h"
#include "view/navigation/LiveParts.h"

namespace {

// Who is under way has no hand for a box.
void Tell(TVisor_VarnoGPS& view, const char* text) { view.Datos().AlertPopup(text, "", "", 0); }

DString CloseLastTrip(TVisor_VarnoGPS& view);  // what to tell about it

// What to tell about the trip before.
DString SetState(TVisor_VarnoGPS& view, RecordingState state) {
    // Read before the state changes: the mobiles are switched over only if the answer differs
    // afterwards.
    const bool was = IsRecording();
    DString lastTrip;
    // Stopping leaves the track open, so the old trip is closed here, while the state is still
    // off.
    if (Config->Estado_Ploteo == RECORDING_Off && state == RECORDING_On) lastTrip = CloseLastTrip(view);
    Config->Estado_Ploteo = state;
    if (was != IsRecording())
        for (Mobile& mobile : Fleet(view)) mobile.Activa_Desactiva_Ploteo();
    Fleet(view).Actualiza_Cronometro();
    // Beginning may ask for a file name, and a cancelled dialog puts the state back to off.
    // Callers therefore have to ask IsRecording() again after this method.
    IsRecording() ? Carga_Track_Movingmap(view) : Moving_Map_Save_TripLog(view);
    view.Datos_Modificados(nullptr);  // the panels show the track's length, and that it is saved
    view.Invalidate(nullptr);
    view.Actu_Checks_Global();
    return lastTrip;
}

void Stop(TVisor_VarnoGPS& view, bool withNavigation, bool interactive) {
    // Comes before the early return, so a training ends even if nothing was being recorded.
    Fleet(view).End_Training();
    // A call that isn't interactive goes on even when the recording is off, because the navigation
    // may still have to be ended.
    if (interactive && Config->Estado_Ploteo == RECORDING_Off) return;
    SetState(view, RECORDING_Off);
    const Mobile* const mobile = SelectedMobile(view);
    // Has to be read before the navigation is cancelled below, as it chooses the text of the
    // notice.
    const bool guided = withNavigation && mobile && mobile->Navegacion_Activada();
    if (withNavigation) {
        Click_Command_Vuelos_Stop(view);
        Click_Command_MovingMap_Cancel_Navigation(view);
    }
    if (!interactive) return;
    // "The recording and the guidance have ended.", "The recording has ended."
    DString notice = PtrIdiomaDef->Menu[guided ? 1127 : 1126];
    const Mobile* const own = Fleet(view).MovilPropio();
    const TVolGPS* const track = own ? own->Track_Grabacion.get() : nullptr;
    // "The recording can't be saved. ..."
    if (track && track->bits.autoguardar && track->Modificado())
        notice << "\n" << PtrIdiomaDef->MovingMap[22201];
    Tell(view, notice);
    if (Config->TiempoReal.ShowTripReviewWhenTriplogStop) view.Ejecuta_Comanda(CMD_ReviewTrip);
}

void Start(TVisor_VarnoGPS& view, bool quietly, bool interactive) {
    const int before = Config->Estado_Ploteo;
    if (before == RECORDING_On) return;
    const bool told = interactive && !quietly;
    // The navigation command takes over here. The start that CheckStartTripLog orders is quiet and
    // passes this branch by, so the two don't call each other in a circle.
    if (told && before == RECORDING_Off && Config->TiempoReal.NavigateWhenTriplogStart)
        return void(view.Ejecuta_Comanda(CMD_Navigation));

    // Noted only when a trip begins from off; resuming from the pause leaves the origin as it was.
    if (before == RECORDING_Off) view.Tool<TripOrigin>().navigation = quietly;
    if (before == RECORDING_Paused) PausePlay(view, false);
    if (told && !Fleet(view).EsActivo()) StartLivePositions(view);
    const DString lastTrip = SetState(view, RECORDING_On);
    DString notice;
    // Asked anew, since the user may have cancelled the file name in SetState. Then only the text
    // about the last trip is left to tell.
    if (told && IsRecording()) {
        const Mobile* const mobile = Fleet(view).MovilSeleccionado(true);
        // "The recording begins with the first position...", "The recording goes on.", "The trip is being..."
        notice = PtrIdiomaDef->Menu[!mobile || !mobile->HasFix() ? 22613
                                    : before == RECORDING_Paused ? 656
                                                                 : 684];
    }
    // In one notice: a second one would take the place of the first.
    if (notice.strlen() && lastTrip.strlen()) notice << "\n";
    notice << lastTrip;
    if (notice.strlen()) Tell(view, notice);
}

// False: the window has refused it.
bool Click_Command_Vistas_Preview_Navigation(TVisor_VarnoGPS& view, Mobile& mobile) {
    if (mobile.HasFix()) mobile.Navegacion_Cambia_Baliza(0);  // else he may have come far since the last one
    auto& preview = static_cast<TDatosNavigationPreview&>(view.Datos().NavigationPreview());
    preview.movil = &mobile;
    // Without the callback no window can refuse, and the preview counts as accepted.
    return !view.Window().onMuestraProps || view.Muestra_Propiedades(&preview);
}

}  // namespace

bool IsTripRecorded(TVisor_VarnoGPS& view) { return IsRecording() && Fleet(view).EsActivo(); }

void Click_Command_MovingMap_Activar_Ploteo(TVisor_VarnoGPS& view, RecordingOrder order, bool interactive) {
    // The recording is switched on but merely stands by. Start does nothing in the state on, so
    // the state is lowered first: to paused if there is a track or a navigation to go on with,
    // else to off, which makes SetState close the last trip.
    if (order == RECORD_Toggle && IsRecording() && !IsTripRecorded(view)) {  // it goes on, or begins
        const Mobile* const own = Fleet(view).MovilPropio();
        const bool goesOn = own && (own->Track_Grabacion || own->Navegacion_Activada());
        Config->Estado_Ploteo = goesOn ? RECORDING_Paused : RECORDING_Off;
    }
    // Both stop orders have to be caught before the lines below, which would take 0 and -2 for a
    // pause while recording.
    if (order == RECORD_Stop || order == RECORD_OnlyStop)
        return Stop(view, order == RECORD_Stop && Config->TiempoReal.NavigateStopWhenTriplogStop,
                    interactive);
    // Toggle and pause are negative, and start too when nothing is being recorded; that is how the
    // pause order also ends a pause.
    if (order > 0 || !IsRecording()) return Start(view, order == RECORD_StartQuietly, interactive);
    PausePlay(view, true);
    SetState(view, RECORDING_Paused);
    if (interactive) Tell(view, PtrIdiomaDef->Menu[22614]);  // "The recording pauses."
}

void Click_Command_MovingMap_StopTrackSaveClose(TVisor_VarnoGPS& view, bool off) {
    if (off && Config->Estado_Ploteo != RECORDING_Off) SetState(view, RECORDING_Off);
    // With what was changed while the recording rested.
    const Mobile* const mobile = Fleet(view).MovilSeleccionado(true);
    if (mobile && mobile->Track_Grabacion && mobile->Track_Grabacion->Modificado())
        view.SaveFile(*mobile->Track_Grabacion);
    // SetState closes a trip only on the way from off to on, so here it is done directly.
    if (const DString lastTrip = CloseLastTrip(view); lastTrip.strlen()) Tell(view, lastTrip);
}

namespace {

DString CloseLastTrip(TVisor_VarnoGPS& view) {
    // The counters are reset even if there is no track to close.
    Click_Command_MovingMap_Resetear_Todos(view);
    Config->MayContinueTrack = false;
    Mobile* const mobile = Fleet(view).MovilSeleccionado(true);
    if (!mobile || !mobile->Track_Grabacion) return {};

    // Taken before the mobile is detached from its track, which is still needed down to the
    // closing of the file.
    TVolGPS& track = *mobile->Track_Grabacion;
    // Saving goes through the mobile and so has to precede the detaching in the next line.
    const bool saved = mobile->SaveRecording();
    mobile->Configura_Vuelo_Moving_Map(nullptr);
    track.en_vivo = false;
    track.RecalculateTodo();  // it gets its start and its end, which count when undo brings it back
    DString notice;
    if (saved) {  // else its points would be lost
        // "Your last trip is saved as %s."
        const char* const where = PtrIdiomaDef->MovingMap[22214];
        // The notice stays empty if no such file exists. The popup gets the bare name, for
        // instance "tour.trk", and the status line the name with its folder in brackets. Both are
        // put together before the track is closed.
        if (TFitxUtils::Verifica_Existencia_Archivo(track.nombre)) {
            DString name = track.nombre.nom_fitx_ext();
            notice = WithName(where, name);  // a folder would be cut off
            name << " (" << track.nombre.npath() << ")";
            view.Tool<StatusTexts>().Tell(WithName(where, name), true);  // stays longer
        }
        view.CloseFile(track);
    }
    view.Datos().Tracks().folder->ClearScan();
    return notice;
}

}  // namespace

void Click_Command_MovingMap_Resetear_Todos(TVisor_VarnoGPS& view) {
    TControlFlota& fleet = Fleet(view);
    // Odometers that aren't listed keep their values, so a new one that counts per trip has to be
    // added here.
    for (const ETiposOdometro kind :
         {ODO_Trip, ODO_Co2, ODO_Co2B, ODO_Climb, ODO_Descent, ODO_AverageSpeed, ODO_Times, ODO_Energy,
          ODO_AveragePower, ODO_Section, ODO_SectionClimb, ODO_SectionDescent})
        fleet.Reset_Odometro(kind);
    fleet.Reset_Cronometro();
    fleet.Reset_Altura_Maxima();
    fleet.Reset_Velocidad_Maxima();
    fleet.Reset_Potencia_Maxima();
}

void CheckStartTripLog(TVisor_VarnoGPS& view, bool navigating, bool restart) {
    Mobile* const mobile = Fleet(view).MovilSeleccionado(true);
    if (!Config->Windows.UIShowPagePreview || !mobile || mobile->Tipo_Movil == MOBILE_Player) return;
    // A refused preview is handled as a stop without notices, which also ends the navigation if
    // the settings couple the two.
    if (navigating && !IsOnRoad() && !Click_Command_Vistas_Preview_Navigation(view, *mobile))
        return CheckStopTripLog(view, false);

    if (Config->TiempoReal.TriplogStartWhenNavigate) {
        // Start ignores a recording that is already on. Going through off makes it begin anew and
        // close the trip before.
        if (restart) SetState(view, RECORDING_Off);
        Click_Command_MovingMap_Activar_Ploteo(view, RECORD_StartQuietly, true);
    }
    if (!navigating || !Fleet(view).Is_Training()) return;
    Config->Windows.UIPagePolivalentDataIndex = -1;
    view.Ejecuta_Comanda(CMD_PagesOfTrip);
}

void CheckStopTripLog(TVisor_VarnoGPS& view, bool show) {
    Click_Command_MovingMap_Activar_Ploteo(view, RECORD_Stop, show);
}

void Moving_Map_Save_TripLog(TVisor_VarnoGPS& view) {
    Fleet(view).SaveRecordings(false);
    Fleet(view).SaveTotals();
    view.Datos().Tracks().folder->ClearScan();
}

void Carga_Track_Movingmap(TVisor_VarnoGPS& view) {
    // Held as a reference that can be tested again: the mobile may be gone by the time the file
    // dialog returns, and that counts like a cancelled dialog.
    const ElementRef<Mobile> own = Fleet(view).MovilPropio();
    if (!Config->TiempoReal.AskMovingMapTrackName || Config->Estado_Ploteo == RECORDING_Off || !own ||
        !own->IsOwnReceiver() || own->Track_Grabacion)
        return;

    TStringNomFitx name;
    // "File for the recorded track"
    if (!Get_Nombre_Archivo(TA_Recordings, name, GNA_Guardar, PtrIdiomaDef->MovingMap[22200], nullptr,
                            Config->Directorios.Recorded_Tracks4.d_str()) ||
        !own) {
        // Set directly and not through SetState, which is itself a caller of this method.
        Config->Estado_Ploteo = RECORDING_Off;
        return;
    }
    const bool canGrow = name.es_extension("TRK") || name.es_extension("IGC") || name.es_extension("GPX");
    // The ending is added, not exchanged: "tour" becomes "tour.trk", and "tour.kml" becomes
    // "tour.kml.trk".
    if (!canGrow) name.Texto() << ".trk";
    bool created = false;
    own->Configura_Vuelo_Moving_Map(view.Datos().Crea_Track_MovingMap(name, created));
    view.Datos_Modificados(nullptr);
}
