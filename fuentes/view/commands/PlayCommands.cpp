#include "view/commands/PlayCommands.h"

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "tracks/TDatosPuntoTrack.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/ViewAnimator.h"
#include "view/commands/Edits.h"

namespace {

using Call = const CommandCall&;

bool IsPlaying(Call call) { return call.view.Datos().GetAnimationTrack(); }
CommandState WhilePlaying(Call call) { return {IsPlaying(call)}; }
bool CanPlay(Call call) { return IsPlaying(call) || call.view.Datos().Tracks().TrackMasAntiguo(); }

void ClearFlags(TAnimador09& play) { play.pausado = play.rebobinando = play.avanzando = false; }

void ShowChange(TVisor_VarnoGPS& view) {
    view.StartTimerPlay(true);
    view.Invalidate(nullptr);
    view.Actu_Checks_Global();
}

void StartPlay(TVisor_VarnoGPS& view) {
    ClearFlags(view.Datos().animador);
    // TODO(navigation): Ini_Simulador, whose mobiles replace PaintPlayedPositions; the virtual partner
    ShowChange(view);
}

void Click_Command_Vuelos_Play(CommandCall& call) {
    if (call.view.Tool<ViewAnimator>().Play()) StartPlay(call.view);
}

void Click_Command_Popup_Vuelos_PlayAqui(CommandCall& call, TVolGPS& track, int point) {
    if (track.NumeroPuntos() < 2) return;
    if (track.Track_sin_Fecha())
        return void(ShowMessage(PtrIdiomaDef->MovingMap[233], MB_Error));  // "No times"
    TAnimador09& play = call.view.Datos().animador;
    play.track = &track;
    play.tiempo = track.Temps_Punt_UTC(point);
    StartPlay(call.view);
}

void Click_Command_Vuelos_Stop(TVisor_VarnoGPS& view) {
    ClearFlags(view.Datos().animador);
    view.Datos().animador.track = nullptr;
    ShowChange(view);
}

// Pausing, rewinding and winding forward exclude each other. The last two start the playing too.
CommandRow FlagRow(TComandasVarnoGPS id, bool TAnimador09::*flag) {
    const bool starts = id != CMD_Pause;
    const auto run = [=](CommandCall& call) {
        TAnimador09& play = call.view.Datos().animador;
        const bool wasOn = IsPlaying(call) && play.*flag;
        if (!IsPlaying(call) && !(starts && call.view.Tool<ViewAnimator>().Play())) return;
        ClearFlags(play);
        play.*flag = !wasOn;
        ShowChange(call.view);
    };
    return {id, TABLE_Global, run, [=](Call call) {
                return CommandState{starts ? CanPlay(call) : IsPlaying(call),
                                    IsPlaying(call) && call.view.Datos().animador.*flag};
            }};
}

CommandRow JumpRow(TComandasVarnoGPS id, void (TTrackRutaBase::*jump)(TTempsUTC&)) {
    const auto run = [jump](CommandCall& call) {
        if (TTrackRutaBase* played = call.view.Datos().GetAnimationTrack())
            (played->*jump)(call.view.Datos().animador.tiempo);
        call.view.Invalidate(nullptr);
    };
    return {id, TABLE_Global, run, WhilePlaying};
}

}  // namespace

bool AdvancePlay(TVisor_VarnoGPS& view, double elapsedMs) {
    TAnimador09& play = view.Datos().animador;
    const TTrackRutaBase* const played = view.Datos().GetAnimationTrack();
    if (!played || play.pausado) return false;
    play.Advance(int(std::lround(elapsedMs)));
    const bool ended = play.tiempo > played->Hora__Llegada();
    if (ended && !Config->Play.Restart_when_Finish) return Click_Command_Vuelos_Stop(view), false;
    if (ended || played->Hora__Salida() > play.tiempo) {
        play.tiempo = played->Hora__Salida();
        ClearFlags(play);
        view.Actu_Checks_Global();
    }
    if (Config->Play.Modo_Animacion)
        view.Invalidate(nullptr);  // how much of the tracks is shown follows the time
    else
        view.Repaint();
    return true;
}

void PaintPlayedPositions(TVisor_VarnoGPS& view) {
    constexpr float kRadius = 7, kRim = 2;  // pixels
    if (!view.Datos().GetAnimationTrack()) return;
    const TTempsUTC& now = view.Datos().animador.tiempo;
    for (TVolGPS& track : view.Datos().Tracks()) {
        if (!IsShown(track) || track.Hora__Salida() > now || now > track.Hora__Llegada()) continue;
        TDatosPuntoTrack there;
        TPointIG p;
        if (!track.Datos_Por_Tiempo(now, there) || !view.idc.cvar(there.position, p)) continue;
        for (const bool rim : {true, false}) {
            const TColorIG colour = rim ? TColoresIG::White : TColoresIG::Black;
            view.idc.SetPen(colour);
            view.idc.SetBrush(colour);
            view.idc.CircleSolid(p, (rim ? kRadius + kRim : kRadius) * view.idc.screen_scale, true);
        }
    }
}

CommandRows PlayCommands() {
    return {
        {CMD_Play, TABLE_Global, Click_Command_Vuelos_Play,
         [](Call call) { return CommandState{CanPlay(call)}; }},
        TrackRow(CMD_PlayTrack, [](CommandCall& call,
                                   TVolGPS& track) { Click_Command_Popup_Vuelos_PlayAqui(call, track, 0); }),
        PointRow(CMD_PlayFromHere, Click_Command_Popup_Vuelos_PlayAqui),
        {CMD_Stop, TABLE_Global, [](CommandCall& call) { Click_Command_Vuelos_Stop(call.view); },
         WhilePlaying},
        FlagRow(CMD_Pause, &TAnimador09::pausado),
        FlagRow(CMD_Rewind, &TAnimador09::rebobinando),
        FlagRow(CMD_FastForward, &TAnimador09::avanzando),
        JumpRow(CMD_NextPartOfFlight, &TTrackRutaBase::FF_Next),
        JumpRow(CMD_PreviousPartOfFlight, &TTrackRutaBase::Rew_Previus),
        SettingSwitch(CMD_PlayInLoop, TABLE_Global, [] { return &Config->Play.Restart_when_Finish; }),
    };
}
