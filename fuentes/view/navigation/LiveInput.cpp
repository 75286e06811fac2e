/*
 * Carries what the receivers' threads have read into the mobiles, the calculations, the figures
 * and the picture, and opens, closes and retries the ports. A message enters at MsgTiempoReal,
 * TakeFixes has the fleet hand over the waiting fixes, and those of the selected mobile go on to
 * Calculos_Nuevo_Punto_MovingMap. Figures and painting are put off, so that a burst of fixes costs
 * one refresh; flags in LiveState keep the same work from being posted twice. Inicia_Moving_Map
 * toggles a port, so callers look first whether it is open. ConnectMovingMap sets hooks that refer
 * to the view, and DisconnectMovingMap must clear them before it goes.
 */
#include "view/navigation/LiveInput.h"

#include <algorithm>
#include <limits>

#include "base/Meanwhile.h"
#include "base/Platform.h"
#include "base/SerialDevices.h"
#include "base/System.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "devices/TProtocolos.h"
#include "files/folders/TFitxUtils.h"
#include "formats/sentences/TComandaNMEA.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/TThreadTiempoReal.h"
#include "navigation/services/TKelmLogger.h"
#include "navigation/services/TThreadPitidos.h"
#include "online/friends/TFriends.h"
#include "online/friends/TProtocolo_cPosServer.h"
#include "routing/search/TThreadRouting.h"
#include "tracks/sections/TListaTramosVol.h"
#include "view/CameraFollow.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/ViewPainter.h"
#include "view/WindowCallbacks.h"
#include "view/attachments/Attachments.h"
#include "view/commands/PlayCommands.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveParts.h"
#include "view/navigation/MapChange.h"
#include "view/navigation/ProximityAlarms.h"
#include "view/navigation/RoadRequests.h"
#include "view/navigation/TripLog.h"
#include "view/online/FriendsService.h"
#include "view/options/TCampoConfigRaro.h"
#include "view/tools/LineEditor.h"

namespace {

constexpr int kRetryMs = 100;     // for fixes that a job keeps waiting
constexpr double kTakingMs = 40;  // at a time, so that the window answers while many come in
// The pause after a paint, as a multiple of its length. A paint of 200 ms is followed by 300 ms
// without one, so slow maps leave the window time to answer.
constexpr double kPaintsBetweenPaints = 1.5;
constexpr double kReadableMs = 400;       // for which figures stand
constexpr double kSilenceMs = 1500;       // after which they are shown again without a fix
constexpr double kPlayerRefreshMs = 200;  // of panels and maps, while a track is played
constexpr int kMostPointsOnTop = 300;     // of a recording; then they join the base image
constexpr double kCoarsestUsefulScale = 1 / 100.0, kFirstScale = 1 / 4.0;  // pixels a metre
constexpr double kStandingBeforeOff = 180;
constexpr int kSavesBatteries = 10;  // "Modo_Precision_GPS", and above
constexpr int kWithoutFleetList = -2;

struct LiveState {
    std::array<bool, PORT_Count> retrying{};
    // `calculating` keeps a calculation from starting inside another. The two `posted` flags are
    // true while a delayed call waits, and that call clears them.
    bool calculating = false, paintPosted = false, figuresPosted = false;
    double figuresShownAt = 0;  // tick count
    // Set when a port opens, used up by the first fix of a receiver in PrepareView.
    bool awaitsFirstFix = false;
    int beats = 0;
    const void* rememberedRecording = nullptr;          // the track; only compared
    double refreshedAt = 0;                             // tick count
    // 0 means that this part of the cycle has not begun.
    unsigned Tick_Inicio_GPS = 0, Tick_Parada_GPS = 0;  // of the cycle that saves the batteries

    // Kept between calls, since one fix is put together from several sentences.
    TDatosGPSActual foreignFix;  // of LeeNuevoPunto_NMEA
    DString foreignKind;
};

// A port that is listed but whose settings can't be read counts as not set.
bool IsReceiverSet(int port) {
    return Config->puertos.Existe(port) && TConfigPuerto(Config->puertos[port]).Lee(port);
}

// Most likely a receiver.
bool IsSerialDevicePlugged() { return !std::ranges::all_of(SerialDevices(), IsBuiltInPort); }

bool RunsOnBattery() {
    // The charge begins at -1, so a machine that reports none counts as not running on battery,
    // and so does one whose status can't be read.
    bool onMains = false;
    int charge = -1, state = 0;
    return TBaterias::GetStatus(onMains, charge, state) && charge >= 0 && !onMains;
}

// Panels and status bar tell of the same moment.
void ShowFigures(TVisor_VarnoGPS& view) {
    // ShowFiguresSoon counts its pause from this moment, and BeatMovingMap the silence after which
    // it shows the figures again.
    view.Tool<LiveState>().figuresShownAt = GetTickCountAdvD();
    if (view.Window().onNewPosition) view.Window().onNewPosition();
    view.Tool<StatusTexts>().Actu_Barra_Status_MovingMap();
}

// A fix comes in several sentences.
void ShowFiguresSoon(TVisor_VarnoGPS& view) {
    constexpr double kAllSentencesMs = 100;
    LiveState& state = view.Tool<LiveState>();
    if (std::exchange(state.figuresPosted, true)) return;
    // Figures shown 150 ms ago wait another 250 ms. Shown 350 ms ago they would wait 50, which is
    // raised to 100 so that the remaining sentences of the fix can arrive. Calls made meanwhile
    // join the one that is posted.
    const double wait = std::max(state.figuresShownAt + kReadableMs - GetTickCountAdvD(), kAllSentencesMs);
    view.Post(
        [&view] {
            view.Tool<LiveState>().figuresPosted = false;
            ShowFigures(view);
        },
        int(wait));
}

// For ports and mobiles that come or go. The camera is checked first, so that figures and picture
// are renewed after it has settled on what it follows.
void ShowChange(TVisor_VarnoGPS& view) {
    view.Tool<CameraFollow>().Verifica_Camara_Exclava();
    view.Datos_Modificados(&Fleet(view));
    ShowFigures(view);
    view.Actu_Checks_Global();
    view.Invalidate(nullptr);
}

void SwitchPort(TVisor_VarnoGPS& view, int port, bool withoutRealTime) {
    view.Anula_ZoomPan();
    // Read before the call below, which turns the port over and so changes the answer.
    const bool starts = !Fleet(view).Port(port);
    // False only if the port was closed and could not be opened. Then the panels stay as they are.
    if (!Inicia_Moving_Map(view, port, withoutRealTime)) return;
    if (starts) {
        Config->TiempoReal.Animacion_Retardada = TDifTemps(0);
        view.Activa_Frame_Campos(true, kWithoutFleetList);
        Carga_Track_Movingmap(view);
    } else {
        if (port == PORT_Gps) TProtocolo_cPosServer::Get().ForgetMyPosition();
        CloseLivePanels(view);
    }
    view.Actu_Checks_Global();
}

// ---- After fixes

// Mobiles lie over the base image, and so do the newest points of a recording.
bool OutgrowsBaseImage(const Mobile& mobile) {
    constexpr int kWholeTrack = 0;  // "Modo_Pintar_Track_MovingMap"; the tails shrink behind
    const TVolGPS* const track = mobile.Track_Grabacion;
    // When the whole track is drawn, the base image is renewed only after more than 300 new
    // points: with 1000 painted, 1300 can still lie on top and 1301 can't. In the other modes
    // every fix makes it old, since points also have to vanish at the far end.
    return track && track->bits.visible && IsRecording() &&
           (Config->TiempoReal.Modo_Pintar_Track_MovingMap != kWholeTrack ||
            track->NumeroPuntos() - track->indice_pintado > kMostPointsOnTop);
}

void RepaintWhenDue(TVisor_VarnoGPS& view) {
    const ViewPainter& painter = view.Tool<ViewPainter>();
    // After a paint of 200 ms that ended 100 ms ago, 200 ms are left. The posted time is rounded
    // up by 1 ms, so that the call doesn't come before the pause is over.
    const double wait =
        painter.lastPaintEnd + kPaintsBetweenPaints * painter.lastPaintMs - GetTickCountAdvD();
    if (wait <= 0) return view.Repaint();
    if (std::exchange(view.Tool<LiveState>().paintPosted, true)) return;
    view.Post(
        [&view] {
            // Cleared before painting, so that a fix taken during the paint can post the next one.
            view.Tool<LiveState>().paintPosted = false;
            view.Repaint();
        },
        int(wait) + 1);
}

// Closer up a scanned chart would only be blurred. In pixels a metre.
double FinestScaleOfImage(TVisor_VarnoGPS& view, const TPuntoCoord& place) {
    TCjtoCharts& maps = view.Datos().Mapas();
    TMapa* const front = maps.HayChart() ? maps.MapaDelantero() : nullptr;
    // Only an ordinary scan that contains the place sets a limit. Vector maps, backdrops,
    // placeholders, remote charts and an empty view give the largest double, which callers can
    // pass to std::min without a special case.
    const bool isScan = front && view.idc.Proyeccion() && !front->vectorMap && !front->backdrop &&
                        !front->placeholder && front->ModoChartRemoto() == REMOTE_None &&
                        front->Punto_Interior(place, 0);
    const double scale = isScan ? front->Escala_pixM(&place) : 0;
    // Written this way round so that a scale that is not a number also counts as no limit.
    if (!(scale > 0)) return std::numeric_limits<double>::max();
    double across = 1, down = 1;  // of the view's plane against the ground
    view.idc.Proyeccion()->Calcula_K(place, across, down);
    return scale * (across + down) / 2;
}

// There is something to see the position on, and at a scale at which it can be seen to move.
void PrepareView(TVisor_VarnoGPS& view, const TPuntoCoord& place, bool isReceiver) {
    // Read before a chart is loaded, since the view may no longer be empty afterwards and would
    // then not be placed.
    const bool empty = view.Visor2DVacio();
    if (empty && !view.Datos().Mapas().HayChart()) view.Recarga_Chart_Vacia({place, place}, nullptr);
    // A played track or a friend doesn't use up the flag, so the receiver's first fix still finds
    // it.
    const bool first = isReceiver && std::exchange(view.Tool<LiveState>().awaitsFirstFix, false);
    const double finest = FinestScaleOfImage(view, place);
    // An empty view is always placed. On a receiver's first fix this happens only if a pixel
    // covers more than 100 m, or more than the scan allows, and the position is to be followed.
    // The new scale is 0.25 pixels a metre, or 0.1 over a scan that gives no more than 0.1.
    if (empty || (first && view.idc.Escala() < std::min(kCoarsestUsefulScale, finest) &&
                  Config->TiempoReal.CenterMode_MovingMap != FOLLOW_Never))
        view.idc.Posiciona_Centro_y_Escala(place, float(std::min(kFirstScale, finest)));
}

// Stops the receiver of the first mobile once it has stood long enough on battery. The stop is
// posted and not done here, because this runs while the fleet is still going through its fixes.
void Verifica_Parado(TVisor_VarnoGPS& view, const Mobile& mobile) {
    if (Config->TiempoReal.DisconectGPSwhenStop && mobile.number == 0 && mobile.Parado &&
        mobile.Ultimo_Fix.Valido && !mobile.Hora_Movimiento.Es_NULL() &&
        UtcNow() - mobile.Hora_Movimiento > kStandingBeforeOff && RunsOnBattery())
        PostMessage_StopGPS(view);
}

void StartStopMovingMap_Save_Batteries(TVisor_VarnoGPS& view) {
    const auto& com = Config->Com;
    if (com.Modo_Precision_GPS < kSavesBatteries) return;
    LiveState& state = view.Tool<LiveState>();
    const unsigned now = GetTickCountAdv();
    if (Fleet(view).GetEstadoGPS() == GPS_Position) {
        if (!state.Tick_Inicio_GPS) state.Tick_Inicio_GPS = now;
        // The ticks are unsigned, so the difference stays right when the counter wraps round to 0.
        // With a StopGPS_After_Start of 30, the port closes at the first beat after more than
        // 30000 ms with a position.
        if (now - state.Tick_Inicio_GPS <= unsigned(com.StopGPS_After_Start) * 1000) return;
        StartMovingMap_Silent(view, false);
        // Must follow the call above, since Inicia_Moving_Map sets both ticks to 0. The other way
        // round the start of the pause would be lost and the port would not open again by itself.
        state.Tick_Parada_GPS = now;
    } else if (state.Tick_Parada_GPS &&
               now - state.Tick_Parada_GPS > unsigned(com.StartGPS_After_Stop) * 1000) {
        StartMovingMap_Silent(view);
    }
}

// False: some wait for a job to end, and will be taken then.
bool TakeFixes(TVisor_VarnoGPS& view, int port) {
    TControlFlota& fleet = Fleet(view);
    const GpsState before = fleet.GetEstadoGPS();
    bool dataChanged = false, selectedMoved = false;
    // Any moved mobile can make the base image old and the own one pulls the virtual partner
    // along, but only the selected one goes through the calculations.
    const auto each = [&](Mobile& mobile) {
        if (OutgrowsBaseImage(mobile)) view.idc.base_image_old = true;
        if (&mobile == fleet.MovilPropio()) AdvanceVirtualPartner(view);
        if (&mobile != fleet.MovilSeleccionado()) return;
        selectedMoved = true;
        Verifica_Parado(view, mobile);
        Calculos_Nuevo_Punto_MovingMap(view, mobile);
    };
    // At most 40 ms are spent here. If fixes remain, one further call is posted for this port:
    // after 1 ms when the time ran out, after 100 ms when a job holds them up.
    const auto taken = fleet.TakeFixes(port, dataChanged, each, kTakingMs);
    if (taken != TControlFlota::Taken::All && !std::exchange(view.Tool<LiveState>().retrying[port], true))
        view.Post(
            [&view, port] {
                // Cleared first, or the call below could not post another if fixes remain once
                // more.
                view.Tool<LiveState>().retrying[port] = false;
                TakeFixes(view, port);
            },
            taken == TControlFlota::Taken::Held ? kRetryMs : 1);

    // Only the change to connecting counts, so recordings are saved once for each loss and not
    // with every message while the signal is away.
    const bool lost = before != GPS_Connecting && fleet.GetEstadoGPS() == GPS_Connecting;
    if (lost) fleet.SaveRecordings(false);  // nobody knows when it comes back
    if (dataChanged) view.Datos_Modificados(nullptr);
    if (dataChanged || fleet.GetEstadoGPS() != before) view.Actu_Checks_Global();
    if (selectedMoved && IsOnRoad() && Config->TiempoReal.Animate_Extrapolating) view.StartTimerPlay(true);
    ShowFiguresSoon(view);
    RepaintWhenDue(view);
    return taken != TControlFlota::Taken::Held;
}

void PortHasFailed(TVisor_VarnoGPS& view, int port) {
    const std::optional<TErrorPr> error =
        Fleet(view).Port(port) ? Fleet(view).Port(port)->TakeError() : std::nullopt;
    // Nothing to do if the port has been closed meanwhile or its error was already taken by an
    // earlier message.
    if (!error) return;
    // The error was copied out above, because the reader that held it goes with the port.
    Cierra_Moving_Map(view, port);
    if (port != PORT_Friends) CloseLivePanels(view);  // which may be tried again
    ThreadPitidos->AvisoVoz(NOTICE_Error);
    if (error->message.strlen())
        PostNotice(
            view,
            port == PORT_SecondGps ? DString("GPS #") << port + 1 << " " << error->message : error->message,
            MB_Error);
    // Comes after the port is closed, so that the new attempt begins from a closed one.
    if (port == PORT_Friends) RetryFriends(view, error->detail);
}

}  // namespace

void PostNotice(TVisor_VarnoGPS& view, const DString& text, int flags) {
    // Posted with its own copy of the text, so the caller can finish, and its text vanish, before
    // the message box waits for an answer.
    view.Post([text, flags] { ShowMessage(text, flags); });
}

void ConnectMovingMap(TVisor_VarnoGPS& view) {
    TControlFlota& fleet = Fleet(view);
    fleet.onCommand = [&view](int command, const char* param) {
        // The parameter is copied, since the pointer may not outlive this call, and the command
        // runs later, when the fleet has finished what it was doing.
        view.Post([&view, command, text = DString(param)] { view.Ejecuta_Comanda(command, false, text); });
    };
    fleet.onPlayedAttachments = [&view](TContenedor& attached, double, float) {
        DString untold;
        Ejecuta_Contenedor(view, attached, RUN_Animation, untold);
    };
    OptionHooks.RestartGps = [&view] {
        // Reopens only what was open: without a running receiver Cancela_Movingmap_Comm returns
        // false and changed options start nothing.
        if (Cancela_Movingmap_Comm(view)) Reactiva_Movingmap_Comm(view);
    };
    // What follows is set up in this mode only, so hooks needed in every mode belong above this
    // line.
    if (!Registro.EsModoProto()) return;
    KelmLogger->InitLogger();
    TIdiomaDef::TextFunction = [](char section, int number) { KelmLogger->SetWarningCode(section, number); };
}

void DisconnectMovingMap(TVisor_VarnoGPS& view) {
    // The hooks go before the ports are closed, so that closing can't call back into a view that
    // is being taken down.
    OptionHooks.RestartGps = nullptr;
    TControlFlota& fleet = Fleet(view);
    fleet.onCommand = nullptr;
    fleet.onPlayedAttachments = nullptr;
    if (fleet.EsActivo()) fleet.Desactivate(PORT_All);
}

// ---- Ports

void CloseLivePanels(TVisor_VarnoGPS& view) {
    constexpr int kNoMode = 0;
    // The panels stay while anything in the fleet is still active, such as a second receiver.
    if (!Fleet(view).EsActivo()) view.Activa_Frame_Campos(false, kNoMode);
}

bool Inicia_Moving_Map(TVisor_VarnoGPS& view, int port, bool withoutRealTime) {
    view.Tool<LineEditor>().Finaliza_Edit_Track();
    // The call below opens a closed port and closes an open one. Both states are noted, so the
    // result is true for a port that was closed on purpose and false only for one that failed to
    // open.
    const bool stops = Fleet(view).Port(port);
    view.Datos().Inicia_Moving_Map(true, withoutRealTime, port);
    const bool open = Fleet(view).Port(port);
    LiveState& state = view.Tool<LiveState>();
    // Every change of the port starts the battery cycle afresh. StartStopMovingMap_Save_Batteries
    // marks its pause after this.
    state.Tick_Inicio_GPS = state.Tick_Parada_GPS = 0;
    if (open) {
        state.awaitsFirstFix = true;
        view.idc.follow_suspended = 0;
        view.Datos().cameraAnchor = nullptr;  // the camera takes the mobile once it is active
    }
    ShowChange(view);
    return stops || open;
}

void Cierra_Moving_Map(TVisor_VarnoGPS& view, int port) {
    Fleet(view).Desactivate(port);
    ShowChange(view);
}

void Activa_Moving_Map(TVisor_VarnoGPS& view) {
    // With a simulated port the command plays or stops the track. A receiver that is still open is
    // closed by the other branch, even if the port has been set to simulated since.
    if (IsPortSimulated() && !Fleet(view).Port(PORT_Gps))
        view.Ejecuta_Comanda(Fleet(view).EsActivoSim() ? CMD_Stop : CMD_Play);
    else
        SwitchPort(view, PORT_Gps, true);
}

void Click_Command_MovingMap_Activar_GPS_2(TVisor_VarnoGPS& view) {
    // An open port can be closed even when its settings have been removed; only opening needs
    // them.
    if (Fleet(view).Port(PORT_SecondGps) || IsReceiverSet(PORT_SecondGps))
        return SwitchPort(view, PORT_SecondGps, false);
    // "Choose the port of the second GPS in the..."
    ShowMessage(PtrIdiomaDef->Comunicaciones[22113], MB_Error);
}

void StartMovingMap_Silent(TVisor_VarnoGPS& view, bool on) {
    const bool open = Fleet(view).Port(PORT_Gps);
    // Does nothing if the port is already as wanted. Closing needs no more, but opening needs a
    // configured receiver or a plugged serial device, and no simulation, so that a start nobody
    // asked for doesn't run into a failure it could foresee.
    if (open != on && (open || ((IsReceiverSet(PORT_Gps) || IsSerialDevicePlugged()) && !IsPortSimulated())))
        Inicia_Moving_Map(view, PORT_Gps, true);
}

void StartLivePositions(TVisor_VarnoGPS& view) {
    if (Fleet(view).Port(PORT_Gps)) return;
    StartMovingMap_Silent(view);
    // Asked again because the silent start may have opened nothing, and then no empty panels
    // should appear.
    if (Fleet(view).Port(PORT_Gps)) view.Activa_Frame_Campos(true, kWithoutFleetList);
}

void PostMessage_StopGPS(TVisor_VarnoGPS& view) {
    // Callers may be in the middle of the fleet's fixes, so the port is closed only after they
    // return. If it has been closed by then, StartMovingMap_Silent leaves it so.
    view.Post([&view] {
        StartMovingMap_Silent(view, false);
        TProtocolo_cPosServer::Get().ForgetMyPosition();
    });
}

// Tells whether the port was open, so the caller knows whether to reopen it. Without `refresh` the
// port closes but the view isn't updated, which is then up to the caller.
bool Cancela_Movingmap_Comm(TVisor_VarnoGPS& view, bool refresh) {
    if (!Fleet(view).Port(PORT_Gps)) return false;
    refresh ? Cierra_Moving_Map(view, PORT_Gps) : Fleet(view).Desactivate(PORT_Gps);
    return true;
}

void Reactiva_Movingmap_Comm(TVisor_VarnoGPS& view) { StartMovingMap_Silent(view); }

// ---- Mobiles

void SetSelectedMovile(TVisor_VarnoGPS& view, Mobile& mobile) {
    // Compared before the selection changes. Selecting the same mobile again thus doesn't move a
    // view that the user has shifted.
    const bool changes = SelectedMobile(view) != &mobile;
    Fleet(view).Cambia_Seleccionado(&mobile);
    view.SetObjetoSeleccionado(&mobile, -1, true);
    if (changes && mobile.Posicion_Ok())
        view.idc.Posiciona_Centro_y_Escala(mobile.Ultimo(), TVisor_VarnoGPS::kKeepScale);
    view.Tool<CameraFollow>().Set_Elemento_Camara_Exclava(&mobile, true);
    view.Invalidate(nullptr);
}

void Cierra_Movil(TVisor_VarnoGPS& view, Mobile* mobile) {
    // A mobile that the fleet no longer has is left alone, so a late second close does no harm.
    if (!Fleet(view).Find(mobile)) return;
    // References go while the mobile still exists; afterwards they would point to nothing.
    view.Cancela_Referencias_A(mobile, true);
    Fleet(view).Desactivate(mobile);
    ShowChange(view);
}

bool Cierra_Movil(TVisor_VarnoGPS& view, const char* id) {
    Mobile* const mobile = Fleet(view).Busca_Movil_Id(id);
    if (!mobile) return false;
    // Taken before the mobile is closed, since it can't be asked afterwards. The track is removed
    // last, when no mobile records into it any more.
    TVolGPS* const track = mobile->Track_Grabacion;
    Cierra_Movil(view, mobile);
    if (track) view.Elimina_Objeto(*track);
    return true;
}

// ---- Fixes

void MsgTiempoReal(TVisor_VarnoGPS& view, unsigned code, unsigned port) {
    // The port is unsigned, so a negative number becomes a very large one and is turned away here
    // too.
    if (port >= PORT_Count) return;
    try {
        // An error also takes the waiting fixes first, so that the last positions before a failure
        // reach the recording. If a job holds them, the same message is posted again every 100 ms
        // until they are in.
        const bool held = (code == LIVE_Position || code == LIVE_Error) && !TakeFixes(view, int(port));
        if (code == LIVE_Error && held)  // closing the port would lose them
            return view.Post([&view, code, port] { MsgTiempoReal(view, code, port); }, kRetryMs);
        if (code == LIVE_Error) PortHasFailed(view, int(port));
        if (TThreadTiempoReal* reader = code == LIVE_Found ? Fleet(view).Port(int(port)) : nullptr)
            if (const DString found = reader->TakeFound(); found.strlen())
                view.Tool<StatusTexts>().Tell(found, true);
        if (code == LIVE_DataChanged) view.Datos_Modificados(nullptr);
        if (code == LIVE_SaveFailed)  // "The recording can't be saved. ..."
            PostNotice(view,
                       DString(PtrIdiomaDef->MovingMap[22201]) << "\n"
                                                               << Fleet(view).TakeSaveFailure(),
                       MB_Error);
    } catch (...) {
        RegistraComun(DString("catch(...) en  TVisor_VarnoGPSPocket::MsgTiempoReal ") << code << " " << port);
    }
}

bool Nuevo_Punto_Moving_Map(TVisor_VarnoGPS& view, Mobile* mobile, const TDatosGPSActual& fix, bool process) {
    if (!mobile) return false;
    // The fix joins the mobile even if it isn't processed. The result is then false, which doesn't
    // mean that the fix was refused.
    const bool moved = mobile->Anyade(true, fix);
    if (!process) return false;
    Fleet(view).CheckAlarms(*mobile);
    Calculos_Nuevo_Punto_MovingMap(view, *mobile);
    return moved;
}

void LeeNuevoPunto_NMEA(TVisor_VarnoGPS& view, const DString& sentence) {
    LiveState& state = view.Tool<LiveState>();
    TDatosGPSActual& fix = state.foreignFix;
    fix.Protocolo = "NMEA", fix.Id_Movil = "";
    TComandaNMEA read;
    // A sentence without a checksum is accepted, one with a wrong checksum is dropped.
    if (TErrorPr error; !read.Lee(sentence, error) || (read.hasChecksum && !read.checksumValid)) return;
    // The kind of the sentence before is handed over, and this one's is stored for the next call
    // even if no position could be read.
    if (!read.Lee_Posicion_NMEA(fix, Config->puertos[PORT_Gps], std::exchange(state.foreignKind, read.kind)))
        return;

    fix.Estado = TDatosGPSActual::kDataReceived;
    bool dataChanged = false;
    Mobile& mobile = Fleet(view)[Fleet(view).NumMovil_APRS(PORT_Gps, fix, dataChanged)];
    // An invalid fix only becomes the mobile's last one, so its state can be shown; it adds no
    // point and sets off no alarms.
    if (fix.Valido)
        Nuevo_Punto_Moving_Map(view, &mobile, fix);
    else
        mobile.Ultimo_Fix = fix;
    dataChanged ? ShowChange(view) : RepaintWhenDue(view);
}

void Calculos_Nuevo_Punto_MovingMap(TVisor_VarnoGPS& view, Mobile& mobile) {
    LiveState& state = view.Tool<LiveState>();
    // Opening a map further down may let other messages in, and those must not begin a second
    // calculation. This test comes before the fix is marked as processed, so one turned away here
    // is not taken for done.
    if (&mobile != SelectedMobile(view) || !mobile.Posicion_Ok() || state.calculating) return;
    if (std::exchange(mobile.Fix_Procesado, true)) return;
    // Holds the flag until the method is left, by whichever return.
    const Meanwhile noOther(state.calculating, true);
    const TPuntoCoord place = mobile.Ultimo();

    // Friends get no legs, proximity alarms or rerouting; they only refresh the figures and the
    // map.
    if (mobile.Tipo_Movil != MOBILE_Friend) {
        const int legs = Config->Tracks.TrackLegMode;
        if (TVolGPS* track = mobile.Track_Grabacion;
            track && (legs == TVolGPS::kDistanceLegs || legs == TVolGPS::kTimeLegs) &&
            track->NumeroPuntos() > 1 && !track->tramos->Numero())
            track->Calcula_Tramos(false);

        ProximityAlarms& alarms = view.Tool<ProximityAlarms>();
        if (Config->TiempoReal.InfoCurrentMultiple && !IsOnRoad())
            alarms.Verifica_Proximidad_Moving_Map_Ex(place, mobile);
        else
            alarms.Verifica_Proximidad_Moving_Map(place, mobile);
        // Left out during a slow job; the next fix tries again.
        if (!Procesos_Lentos_On()) Actu_Thread_Routing(view, mobile);
        Actu_POIS_enRuta(view);
    }

    const double now = GetTickCountAdvD();
    // A played track can deliver fixes far faster than time passes. Its alarms and route have been
    // dealt with above for each one, and only the costly rest is limited to once in 200 ms. A
    // receiver's fixes are not held back.
    if (mobile.Tipo_Movil == MOBILE_Player && now - state.refreshedAt < kPlayerRefreshMs) return;
    state.refreshedAt = now;
    if (!Procesos_Lentos_On()) {
        mobile.Recalcula_Corte_DEM_Sical();
        if (mobile.Corte_DEM.route) mobile.Calcula_Planeos_DEM();
        PrepareView(view, place, mobile.Tipo_Movil == MOBILE_Receiver);
    }
    ShowFiguresSoon(view);
    Moving_Map_Cambio_de_Plano(view, place, mobile);  // last: the mobile may go while a map opens
}

// Should the program be killed, its next start opens the recording with the rest.
static void RememberRecording(TVisor_VarnoGPS& view) {
    const Mobile* const own = Fleet(view).MovilPropio();
    const TVolGPS* const track = own ? own->Track_Grabacion.get() : nullptr;
    const void*& remembered = view.Tool<LiveState>().rememberedRecording;
    // While the file doesn't exist yet, nothing is remembered, so later beats try again until the
    // recording has first been saved. After that a track costs one workspace save and not one at
    // every beat.
    if (!track || track == remembered || !view.Tool<AutomaticSaving>().started ||
        !TFitxUtils::Verifica_Existencia_Archivo(track->nombre))
        return;
    remembered = track;
    SaveAutomaticWorkspace(view);
}

void BeatMovingMap(TVisor_VarnoGPS& view) {
    // Comes first, so the rest of the beat already sees whether the receiver has just been paused.
    StartStopMovingMap_Save_Batteries(view);
    if (Fleet(view).EsActivo() && GetTickCountAdvD() - view.Tool<LiveState>().figuresShownAt > kSilenceMs)
        ShowFigures(view);
    // A pause of the battery cycle looks like a lost position, but the alarms must outlast it.
    const bool pauses = view.Tool<LiveState>().Tick_Parada_GPS;  // it saves the battery, and goes on
    if (!pauses) view.Tool<ProximityAlarms>().EndWithPosition();
    Fleet(view).SaveRecordings(true);  // also one that has ended while its disk was full
    RememberRecording(view);

    constexpr int kBeatsBetweenRefreshes = 10;  // the panels show how long the recording is
    const Mobile* const own = Fleet(view).MovilPropio();
    // The counter stands last, so it advances only while a moving mobile is being recorded, and
    // every tenth of those beats refreshes the panels.
    if (IsRecording() && own && own->EsActivo() && !own->Parado &&
        ++view.Tool<LiveState>().beats % kBeatsBetweenRefreshes == 0)
        view.InvalidateAll();
}

bool ExtrapolatePosition(TVisor_VarnoGPS& view) {
    TControlFlota& fleet = Fleet(view);
    if (!IsOnRoad() || !Config->TiempoReal.Animate_Extrapolating || fleet.EsActivoSim()) return false;
    Mobile* const mobile = fleet.MovilSeleccionado();
    // The assignment is meant: the new estimated position is kept in the mobile, and an empty one
    // ends the method without a repaint.
    if (!mobile || !mobile->EsActivo() || !(mobile->Extrapolado_Timer = mobile->TimerPlay_Extrapola()))
        return false;
    RepaintWhenDue(view);
    return true;
}

bool IsOkToRepaint(TVisor_VarnoGPS& view) {
    constexpr double kLeastPauseMs = 1500;
    const ViewPainter& painter = view.Tool<ViewPainter>();
    // Without an active fleet there is no need to wait. Otherwise the pause is at least 1500 ms: a
    // paint of 200 ms gives 1500, one of 2000 ms gives 3000.
    return !Fleet(view).EsActivo() || GetTickCountAdvD() - painter.lastPaintEnd >
                                          std::max(kLeastPauseMs, kPaintsBetweenPaints * painter.lastPaintMs);
}

double Tiempo_Repintados_Recomendado(TVisor_VarnoGPS& view) {
    // In seconds, while the painter counts in milliseconds. A paint of 500 ms gives 1 + 0.2 = 1.2
    // s, one of 1500 ms gives 3 + 1 = 4 s.
    const double twice = 2 * view.Tool<ViewPainter>().lastPaintMs / 1000;
    return twice + (twice < 2 ? 0.2 : 1);
}

bool Puedo_Repintar_Ahora(TVisor_VarnoGPS& view) {
    return GetTickCountAdvD() - view.Tool<ViewPainter>().lastPaintEnd >
           1000 * Tiempo_Repintados_Recomendado(view);
}

// ---- For the developer

namespace {

void Pinta_Monitor(IDC& dc, const char* title, const RoutingWorker& worker, const TPointIG& at, int width) {
    constexpr int kBarHeight = 6;
    DString text = title;
    worker.GetStringState(text);
    dc.SetTextColor(TColoresIG::Black);
    dc.TextOut(at, text);
    const int top = at.y + dc.GetTextExtent(text).cy;
    dc.SetPen(TColoresIG::Black);
    dc.SetBrush(TColoresIG::Black);
    // The share is capped at 100, so the bar can't leave its frame: at 50 percent and a width of
    // 100 it is 50 pixels long.
    dc.Rectangle(
        TRectIG(at.x, top, at.x + int(width * std::min(worker.Porcentaje(), 100.0) / 100), top + kBarHeight));
    dc.SetPen(TColoresIG::LtRed);
    dc.Rectangle_Vacio(TRectIG(at.x, top, at.x + width, top + kBarHeight));
}

void Pinta_TiemposDesplazarMovingMap(IDC_VarnoGPS& dc, const TPointIG& at) {
    dc.SetTextColor(TColoresIG::LtRed);
    // The cast drops the fraction, so the countdown vanishes once less than 1 is left.
    if (const int left = dc.follow_suspended ? int(dc.recentre_time - UtcNow()) : 0; left > 0)
        dc.TextOut(at, DString() << left);
}

}  // namespace

void PaintMovingMapState(TVisor_VarnoGPS& view, IDC_VarnoGPS& dc) {
    constexpr int kBarWidth = 100;
    const TPointIG kBar(5, 50), kCountdown(5, 80);
    const TRectIG kPorts(5, 100, 65, 148);
    if (const TThreadRouting* thread = view.Datos().Mapas().routingThread.get(); thread && thread->Busy())
        Pinta_Monitor(dc, "Recalc... ", *thread, kBar, kBarWidth);
    if (view.Datos().cameraAnchor) Pinta_TiemposDesplazarMovingMap(dc, kCountdown);
    Fleet(view).Pinta_Icono_Estado(dc, kPorts);
}

// ---- The document's life

void ForgetInMovingMap(TVisor_VarnoGPS& view, TElementoGPS* e) {
    constexpr TTipoObjetoGPS kLeading[] = {OBJ_Route, OBJ_Track, OBJ_Waypoint, OBJ_WaypointFile,
                                           OBJ_ElementSet};
    // Only these kinds can lead a navigation. For others the state isn't asked for, and no end of
    // guidance is told.
    const bool mayLead = std::ranges::count(kLeading, e->Tipo());
    const auto isGuided = [&view] {
        const Mobile* const mobile = SelectedMobile(view);
        return mobile && mobile->Navegacion_Activada();
    };
    // Must be read before the references are cancelled. Comparing it with the state afterwards
    // tells the end only when the removal of this element caused it.
    const bool wasGuided = mayLead && isGuided();
    Fleet(view).Cancela_Referencias_A(e);
    ForgetInGuidance(view, e);
    if (wasGuided && !isGuided()) TellGuidanceHasEnded(view);
}

void StopMovingMap(TVisor_VarnoGPS& view) {
    TControlFlota& fleet = Fleet(view);
    Click_Command_Vuelos_Stop(view);
    Click_Command_MovingMap_Cancel_Navigation(view, true);
    // Noted before anything closes, since EsActivo changes with it. If live positions are to begin
    // with the program, the ports stay open here.
    const bool ends = !Config->Com.ActivateMovingMap_at_Start && fleet.EsActivo();
    if (ends) {
        Cierra_Moving_Map(view, PORT_All);
        Config->Estado_Ploteo = RECORDING_Off;
        TFriends::Of(view.Datos()).Desconectado();
    }
    // After the ports are closed, so that no more fixes arrive, and before the mobiles that own
    // the recordings are dropped.
    fleet.SaveRecordings(false);
    if (ends) fleet.Desactiva_Todos();
}

bool AskToStopMovingMap(TVisor_VarnoGPS& view, bool leaving) {
    TControlFlota& fleet = Fleet(view);
    const Mobile* const own = fleet.MovilPropio();
    const TVolGPS* const trip = own ? own->Track_Grabacion.get() : nullptr;
    // A recording that is switched off but has unsaved points still counts as a trip, so the
    // question mentions saving it.
    const bool hasTrip = trip && (IsRecording() || trip->Modificado());
    // "The GPS is running. Stop it, save the trip and leave?", "The GPS is running. Stop it and leave?"
    const char* question = PtrIdiomaDef->Vuelos[hasTrip ? 35 : 22612];
    // "The GPS is running. Stop it, save the trip...", "The GPS is running. Stop it and close the open data?"
    if (!leaving) question = PtrIdiomaDef->Vuelos[hasTrip ? 21909 : 22613];
    // Asks only when the first receiver is open and active. A refusal returns before anything is
    // saved or stopped; in the other cases the recordings are saved without a question.
    if (fleet.Port(PORT_Gps) && fleet.EsActivoGPS() && !AskYesNo(question)) return false;
    fleet.SaveRecordings(false);
    return true;
}

void StopMovingMapUnasked(TVisor_VarnoGPS& view) {
    // Set first, so that it already holds while StopMovingMap closes and saves.
    Fleet(view).goesOnLater = true;
    StopMovingMap(view);
    // Needed because StopMovingMap leaves the ports open when live positions are set to begin with
    // the program.
    Fleet(view).Desactivate(PORT_All);
}

void EmptyMovingMap(TVisor_VarnoGPS& view, bool closing) {
    // Ports close before the fleet is emptied, so no reader delivers into it afterwards. When only
    // the data are closed, the ports stay open.
    if (closing) Fleet(view).Desactivate(PORT_All);
    Fleet(view).Vacia();
}
