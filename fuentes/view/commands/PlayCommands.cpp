/*
 * Plays tracks back by a clock, `tiempo`, that the animator keeps beside the track it belongs to.
 * A command sets both, StartPlay prepares mobiles and camera, and AdvancePlay then moves the clock
 * on and lets PlacePlayers put each active player where its track was at that time. In a race
 * against a virtual partner AdvancePlay leaves the clock alone, and AdvanceVirtualPartner moves it
 * by the time between the user's fixes. Track and time must be set before StartPlay, which does
 * nothing without a track. Stopping clears the track and brings back the flat heading that
 * StartPlay had noted.
 */
#include "view/commands/PlayCommands.h"

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "elements/EachOf.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/TrackTools.h"
#include "view/CameraFollow.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/ViewAnimator.h"
#include "view/commands/Edits.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveInput.h"
#include "view/navigation/LiveParts.h"
#include "view/navigation/ProximityAlarms.h"
#include "view/terrain/CameraGlide.h"

namespace {

using Call = const CommandCall&;

// Paused counts as playing too: the track is tested, not the flags.
bool IsPlaying(Call call) { return call.view.Datos().GetAnimationTrack(); }
CommandState WhilePlaying(Call call) { return {IsPlaying(call)}; }

void ClearFlags(TAnimador09& play) { play.paused = play.rewinding = play.advancing = false; }

void ShowChange(TVisor_VarnoGPS& view) {
    view.StartTimerPlay(true);
    view.Invalidate(nullptr);
    view.Actu_Checks_Global();
}

// Kept as a tool of the view, so that it lasts from one fix to the next. StartPlay resets it, and
// `started` turns true only once the partner could be placed.
struct Race {
    bool started = false;  // the partner has been put beside the user
    TTempsUTC lastFix;
};

// What follows a fix may remove mobiles.
void PlacePlayers(TVisor_VarnoGPS& view) {
    TControlFlota& fleet = Fleet(view);
    // Counted by index, with Numero() asked anew each round, because the list may shrink within
    // the loop.
    for (int i = 0; i < fleet.Numero(); i++) {
        TDatosGPSActual fix;
        bool isNew = false;
        if (fleet[i].Tipo_Movil == MOBILE_Player && fleet[i].EsActivo())
            view.Datos().Ev_Timer_Animador(fleet[i], fix, isNew);
        if (isNew) Nuevo_Punto_Moving_Map(view, &fleet[i], fix);
    }
}

// A track that is played takes the virtual partner's place. False: the user would rather go on with the race.
bool MayEndRace(TVisor_VarnoGPS& view) {
    if (!Fleet(view).MovilVirtualPartner()) return true;
    // "You are racing against a track. Do you want to end the race, and play?"
    if (!AskYesNo(PtrIdiomaDef->MovingMap[234])) return false;
    Click_Command_MovingMap_Cancel_Navigation(view);
    return true;
}

void Click_Command_Popup_Vuelos_PlayAqui(CommandCall& call, TVolGPS& track, int point) {
    if (track.NumeroPuntos() < 2) return;
    // "A track without times cannot be played. ..."
    if (!IsRecorded(track)) return void(ShowMessage(PtrIdiomaDef->MovingMap[233], MB_Error));
    // Asked after the checks above, so that nobody gives up a race for a track that can't be
    // played.
    if (!MayEndRace(call.view)) return;
    TAnimador09& play = call.view.Datos().animator;
    play.track = &track;
    play.tiempo = track.Temps_Punt_UTC(point);
    StartPlay(call.view);
    constexpr int kLeastForRoadbook = 3;  // waypoints, with its start and its end
    if (track.Numero() >= kLeastForRoadbook && !IsOnRoad() && !Fleet(call.view).MovilVirtualPartner())
        Fleet(call.view).Ini_Navegacion(&track, 0, false);
}

// Of several the first to start. Null: none is selected.
TVolGPS* SelectedTrack(Call call) {
    if (!call.element) return nullptr;
    // Tracks with times come before those without, as false sorts before true, and among them the
    // earliest start wins. One recorded at 9:00 beats one recorded at 11:00, and both beat any
    // without times, which is returned only if there is nothing better.
    const auto start = [](const TVolGPS& track) {
        return std::pair(!IsRecorded(track), track.Hora__Salida().Segs1970());
    };
    TVolGPS* first = nullptr;
    for (const TElementoGPS* e : OneByOne(*call.element)) {
        TVolGPS* const track = call.view.Datos().Busca_Vuelo(e);
        if (track && !track->en_vivo && track->NumeroPuntos() > 1 &&
            (!first || start(*track) < start(*first)))
            first = track;
    }
    return first;
}

// A selected track without times enables the command as well; playing it then answers with the
// message that tells why it can't be done.
bool CanPlay(Call call) {
    return IsPlaying(call) || call.view.Datos().Tracks().TrackMasAntiguo() || SelectedTrack(call);
}

// The selected track; without one the oldest.
void Click_Command_Vuelos_Play(CommandCall& call) {
    const TAnimador09& play = call.view.Datos().animator;
    // With a flag set, this command means going on: the selection is ignored and the clock isn't
    // put back to the first point. StartPlay then clears the flag.
    const bool goesOn = play.paused || play.rewinding || play.advancing;
    if (TVolGPS* const selected = goesOn ? nullptr : SelectedTrack(call))
        return Click_Command_Popup_Vuelos_PlayAqui(call, *selected, 0);
    if (!goesOn && !MayEndRace(call.view)) return;
    if (call.view.Tool<ViewAnimator>().Play()) StartPlay(call.view);
}

// Pausing, rewinding and winding forward exclude each other. The last two start the playing too.
CommandRow FlagRow(TComandasVarnoGPS id, bool TAnimador09::*flag) {
    const bool starts = id != CMD_Pause;
    const auto run = [=](CommandCall& call) {
        TAnimador09& play = call.view.Datos().animator;
        // Read before playing may start below, since StartPlay clears the flags. If nothing was
        // playing, the flag counts as off and so gets switched on.
        const bool wasOn = IsPlaying(call) && play.*flag;
        if (starts && !IsPlaying(call)) Click_Command_Vuelos_Play(call);
        // Still not playing: there was nothing to play, or the user kept his race.
        if (!IsPlaying(call)) return;
        ClearFlags(play);
        // A second press switches the flag off again. Rewind pressed during a pause ends the pause
        // and rewinds; pressed once more, neither is set.
        play.*flag = !wasOn;
        ShowChange(call.view);
    };
    return {id, TABLE_Global, run, [=](Call call) {
                return CommandState{starts ? CanPlay(call) : IsPlaying(call),
                                    IsPlaying(call) && call.view.Datos().animator.*flag};
            }};
}

// The jump gets the clock itself by reference, so it can move the time directly.
CommandRow JumpRow(TComandasVarnoGPS id, void (TTrackRutaBase::*jump)(TTempsUTC&)) {
    const auto run = [jump](CommandCall& call) {
        if (TTrackRutaBase* played = call.view.Datos().GetAnimationTrack())
            (played->*jump)(call.view.Datos().animator.tiempo);
        call.view.Invalidate(nullptr);
    };
    return {id, TABLE_Global, run, WhilePlaying};
}

}  // namespace

void StartPlay(TVisor_VarnoGPS& view) {
    TDatos_VarnoGPS& document = view.Datos();
    TTrackRutaBase* const played = document.GetAnimationTrack();
    if (!played) return;
    ClearFlags(document.animator);
    view.Tool<ViewAnimator>().NoteFlatHeading();
    Mobile* const own = Fleet(view).MovilPropio();
    // It is a race when the user's own receiver navigates along the very track that is played.
    const bool races = own && own->IsOwnReceiver() && own->Ruta_Nav == played;
    if (!races) view.Tool<ProximityAlarms>().ShowAgain();
    Mobile* const player = document.Ini_Simulador(played->EsTrack() && !races && !IsPortSimulated());
    // Not started yet: the next fix will put the partner beside the user.
    view.Tool<Race>() = {};
    if (races) Fleet(view).Cambia_Seleccionado(own);
    // Done before PlacePlayers, which may remove mobiles and so leave `player` dangling.
    view.Datos_Modificados(player);

    PlacePlayers(view);
    view.idc.follow_suspended = 0;
    view.Tool<CameraFollow>().SetCamaraEx_a_MovingMap(true);
    ShowChange(view);
}

// Sets the state given instead of switching it, and ends rewinding or winding forward in both
// cases.
void PausePlay(TVisor_VarnoGPS& view, bool paused) {
    if (!view.Datos().GetAnimationTrack()) return;
    ClearFlags(view.Datos().animator);
    view.Datos().animator.paused = paused;
    ShowChange(view);
}

// The user's own navigation goes on.
void Click_Command_Vuelos_Stop(TVisor_VarnoGPS& view) {
    TControlFlota& fleet = Fleet(view);
    ClearFlags(view.Datos().animator);
    // The track is cleared in any case. Without one the rest still runs if the fleet is
    // simulating, which AdvancePlay relies on when the track has gone meanwhile.
    if (!std::exchange(view.Datos().animator.track, nullptr) && !fleet.EsActivoSim()) return;
    view.Tool<CameraGlide>().Finish();  // else it would go on to turn the map
    fleet.Fin_Simulador();
    if (const Mobile* own = fleet.MovilPropio(); !own || !own->IsOwnReceiver() || !own->Navegacion_Activada())
        Click_Command_MovingMap_Cancel_Navigation(view);
    view.Tool<CameraFollow>().Verifica_Camara_Exclava();
    view.Tool<ViewAnimator>().RestoreFlatHeading();
    view.Datos_Modificados(nullptr);
    view.Tool<StatusTexts>().Actu_Barra_Status_MovingMap();
    ShowChange(view);
}

bool AdvancePlay(TVisor_VarnoGPS& view, double elapsedMs) {
    TAnimador09& play = view.Datos().animator;
    const TTrackRutaBase* const played = view.Datos().GetAnimationTrack();
    if (!played && Fleet(view).EsActivoSim()) Click_Command_Vuelos_Stop(view);
    // In a race the fixes drive the clock; moving it here too would count the time twice.
    if (!played || play.paused || Fleet(view).MovilVirtualPartner()) return false;
    play.Advance(int(std::lround(elapsedMs)));
    // The last moment itself still belongs to the track; only a later time ends it.
    const bool ended = play.tiempo > played->Hora__Llegada();
    if (ended && (played->EsRuta() || !Config->Play.Restart_when_Finish))
        return Click_Command_Vuelos_Stop(view), false;
    // Also reached by rewinding past the start: the clock stops at the departure, and with the
    // flags cleared rewinding doesn't run into it again.
    if (ended || played->Hora__Salida() > play.tiempo) {
        play.tiempo = played->Hora__Salida();
        ClearFlags(play);
        view.Tool<ProximityAlarms>().ShowAgain();
        for (Mobile& mobile : Fleet(view))
            if (mobile.Tipo_Movil == MOBILE_Player && mobile.Ruta_Nav == played)
                mobile.Ini_Navegacion(nullptr, 0), mobile.Ini_Navegacion(play.track, 0);
        view.Actu_Checks_Global();
    }
    PlacePlayers(view);
    // how much of the tracks is shown follows the time
    if (Config->Play.Modo_Animacion)
        view.Invalidate(nullptr);
    else
        view.Repaint();
    return true;
}

void AdvanceVirtualPartner(TVisor_VarnoGPS& view) {
    Mobile* const partner = Fleet(view).MovilVirtualPartner();
    if (!partner) return;
    Race& race = view.Tool<Race>();
    TAnimador09& play = view.Datos().animator;
    const Mobile& own = *Fleet(view).MovilPropio();
    // Noted even while paused, so that the time of a pause isn't added in one leap afterwards.
    const TTempsUTC before = std::exchange(race.lastFix, own.Ultimo_Fix.Hora),
                    end = partner->GetAnimationTrack()->Hora__Llegada();
    // Tried again at each fix until the user has a place on the route.
    if (!race.started) return Click_Command_MovingMap_Restart_Virtual_Partner(view);
    // Fixes at 10:00:00 and 10:00:05 move the clock on by 5 seconds. A fix that isn't later than
    // the one before moves nothing.
    if (!play.paused && race.lastFix > before) play.tiempo += race.lastFix - before;
    // The partner waits at the finish; a race doesn't start over by itself.
    if (play.tiempo > end) play.tiempo = end;
    PlacePlayers(view);
}

void Click_Command_MovingMap_Restart_Virtual_Partner(TVisor_VarnoGPS& view) {
    Mobile *const partner = Fleet(view).MovilVirtualPartner(), *const own = Fleet(view).MovilPropio();
    // Below zero the user has no distance along the route, so there is nowhere to put the partner.
    if (!partner || own->Dist_Ruta < 0) return;
    // Counting begins at the present fix, so the next one adds just the time since then.
    view.Tool<Race>() = {true, own->Ultimo_Fix.Hora};
    // The clock is set to when the track had come as far as the user is now. If it left at 9:00
    // and took 20 minutes to get there, the clock shows 9:20. If he follows something other than a
    // track, the clock stays as it is.
    if (const auto* track = dynamic_cast<TVolGPS*>(static_cast<TElementoGPS*>(own->Ruta_Nav)))
        view.Datos().animator.tiempo =
            track->Hora__Salida() + track->Duracion_Entre_Posiciones(0, own->Dist_Ruta);
    partner->Tiene_Posicion = false;  // it jumps
    PlacePlayers(view);
    view.Repaint();
}

// Stop, Pause and the jumps are enabled only while something plays; Rewind and FastForward also
// when something could be, as they start it themselves.
CommandRows PlayCommands() {
    return {
        {CMD_Play, TABLE_Global, Click_Command_Vuelos_Play,
         [](Call call) { return CommandState{CanPlay(call)}; }},
        TrackRow(CMD_PlayTrack, [](CommandCall& call,
                                   TVolGPS& track) { Click_Command_Popup_Vuelos_PlayAqui(call, track, 0); }),
        PointRow(CMD_PlayFromHere, Click_Command_Popup_Vuelos_PlayAqui),
        {CMD_Stop, TABLE_Global, [](CommandCall& call) { Click_Command_Vuelos_Stop(call.view); },
         WhilePlaying},
        FlagRow(CMD_Pause, &TAnimador09::paused),
        FlagRow(CMD_Rewind, &TAnimador09::rewinding),
        FlagRow(CMD_FastForward, &TAnimador09::advancing),
        JumpRow(CMD_NextPartOfFlight, &TTrackRutaBase::FF_Next),
        JumpRow(CMD_PreviousPartOfFlight, &TTrackRutaBase::Rew_Previus),
        SettingSwitch(CMD_PlayInLoop, TABLE_Global, [] { return &Config->Play.Restart_when_Finish; }),
    };
}
