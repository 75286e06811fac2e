// The commands that connect a receiver, and say how its position is shown and heard.
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/coordinates/TForm_Anillo_Fijo.h"
#include "dialogs/coordinates/TForm_Anillo_Variable.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"
#include "navigation/services/TThreadPitidos.h"
#include "routing/guidance/NavigationSymbols.h"
#include "view/CameraFollow.h"
#include "view/StatusTexts.h"
#include "view/ViewAnimator.h"
#include "view/navigation/LiveInput.h"
#include "view/navigation/LiveParts.h"
#include "view/terrain/Elevations.h"

namespace {

using Call = const CommandCall&;
using ProfileSetting = TintConfigRtng* (*)();

// Added or taken away by each press of louder or softer, so 60 becomes 70 or 50.
constexpr int kVolumeStep = 10;
// 0 stands for neither. MapChangeRow compares the setting with these values.
constexpr int kChangeMaps = 1, kChangeToFinerMaps = 2;  // "CambioMapa_MovingMap"

void ShowChange(TVisor_VarnoGPS& view) {
    view.Invalidate(nullptr);
    view.Actu_Checks_Global();
}

// The row stays enabled, and its tick shows whether the port is open. For the first receiver there
// is a second way to be ticked: while its port is simulated it may be closed, and then a running
// simulation counts instead.
StateOfCommand PortState(int port) {
    return [port](Call call) {
        const TControlFlota& fleet = Fleet(call.view);
        return CommandState{
            true, fleet.Port(port) || (port == PORT_Gps && IsPortSimulated() && fleet.EsActivoSim())};
    };
}

// `ask` may refuse to switch it on.
CommandRow SwitchRow(TComandasVarnoGPS id, ProfileSetting setting, bool (*ask)() = nullptr) {
    // Switching off doesn't ask. Switching on stores 1 when there is no `ask`, or else the answer,
    // so a refusal leaves 0. The setting is fetched through a function at each run and each check,
    // not when the table is built.
    const auto run = [=](TVisor_VarnoGPS& view) {
        *setting() = *setting() ? 0 : !ask || ask();
        ShowChange(view);
    };
    return ViewRow(id, run, [=](Call) { return CommandState{true, *setting() != 0}; });
}

// It begins switched on, but without a radius.
bool HasFixedRing() {
    // The flag alone is not enough: with the flag on and a radius of 0 there is no ring. The first
    // click then opens the form instead of switching off something that can't be seen.
    return Config->TiempoReal.Usar_Anillo_Fijo2 && Config->TiempoReal.Radio_Anillo_Fijo2 >= 1;
}

void SwitchFixedRing(TVisor_VarnoGPS& view) {
    // With a ring shown, the left side is false and the form is not opened, so the ring goes
    // without a question. Without one, the answer of the form becomes the flag, and cancelling
    // leaves it off.
    Config->TiempoReal.Usar_Anillo_Fijo2 = !HasFixedRing() && TForm_Anillo_Fijo().Ejecuta();
    ShowChange(view);
}

// Both rows write the same setting, so at most one is ticked. From 1, choosing the finer maps
// gives 2, and choosing them again gives 0.
CommandRow MapChangeRow(TComandasVarnoGPS id, int mode) {
    const auto run = [mode](TVisor_VarnoGPS& view) {
        auto& setting = Config->TiempoReal.CambioMapa_MovingMap;
        setting = setting == mode ? 0 : mode;
        view.Actu_Checks_Global();
    };
    return ViewRow(id, run, [mode](Call) {
        return CommandState{true, Config->TiempoReal.CambioMapa_MovingMap == mode};
    });
}

// Unlike the map change rows, choosing the ticked mode keeps it. That is still of use, for it
// clears every hold in follow_suspended.
CommandRow FollowRow(TComandasVarnoGPS id, FollowMode mode) {
    const auto run = [mode](TVisor_VarnoGPS& view) {
        Config->TiempoReal.CenterMode_MovingMap = mode;
        view.idc.follow_suspended = 0;
        ShowChange(view);
    };
    return ViewRow(id, run, [mode](Call) {
        return CommandState{true, Config->TiempoReal.CenterMode_MovingMap == mode};
    });
}

// North up, course up, north up again. A view that was turned by hand goes north up first.
void Click_Command_MovingMap_GirarMapa(TVisor_VarnoGPS& view) {
    constexpr double kNorthUp = 0.021;
    auto& withCourse = Config->TiempoReal.TrackUp_MovingMap;
    // The map turns with the course only if it did not before and the view is already north up
    // within the tolerance. With the setting off and a heading of 0.5, the first click only
    // animates back to 0, and the second switches it on. Clicked while on, it goes off and back to
    // north.
    withCourse = !withCourse && std::abs(Diferencia_Rumbos(view.idc.Rumbo(), 0)) <= kNorthUp;
    if (!withCourse) view.Tool<ViewAnimator>().SetRumboVistaAnim(0);
    // Only the hold on the heading is lifted. Other bits stay, so a map that was moved away by
    // hand is not pulled back by this command.
    view.idc.follow_suspended &= ~HOLD_Heading;
    ShowChange(view);
}

// The elevation model is loaded before the profile is calculated and before the height is asked
// for below, as both depend on what is open by then.
void Click_Command_MovingMap_Recalcula_Corte_DEM(CommandCall& call, Mobile& mobile) {
    Carga_Mejor_DEM_Aqui(call.view, mobile.Ultimo(), false);
    mobile.Corte_DEM.automatic = true;
    mobile.Recalcula_Corte_DEM();
    call.view.Repaint();

    DString told = PtrIdiomaDef->Menu[1191];  // "No open elevation model covers this place."
    // kNoAltitude is also handed in as the value for a place without data, so only a height above
    // it proves that a model covers the position. Otherwise the text taken above stands and is
    // told as it is.
    if (call.view.Datos().Altura_Suelo(mobile.Ultimo(), false, TDatosGPSActual::kNoAltitude) >
        TDatosGPSActual::kNoAltitude) {
        TValCampo range;
        TParamsRetValCampo how{.con_unidad = true};
        mobile.Retorna_Val_Campo_Global2(CAMPO_GlidingRange, range, how);
        Nombre_Campo(CAMPO_GlidingRange, told);
        told << ": " << range.texto;
    }
    call.view.Tool<StatusTexts>().Tell(told, true);
}

void SwitchEmergencyMode(CommandCall& call) {
    auto& on = Config->TiempoReal.Modo_Emergencia;
    // An empty parameter toggles, "1" switches on and "0" off. Text that doesn't start with a
    // number reads as 0 and switches off. The pointer itself must not be null.
    on = *call.param ? std::atoi(call.param) != 0 : !on;
    ShowChange(call.view);
}

// For commands given on an element of the map. The mobile is looked up again when the command
// runs, since it may have gone after the state was asked for; then nothing happens.
CommandRow OnMobileRow(TComandasVarnoGPS id, void (*run)(TVisor_VarnoGPS&, Mobile&)) {
    return {
        id, TABLE_Element,
        [run](CommandCall& call) {
            if (Mobile* mobile = call.view.Datos().Busca_MovingMap(call.element)) run(call.view, *mobile);
        },
        [](Call call) { return CommandState{call.view.Datos().Busca_MovingMap(call.element) != nullptr}; }};
}

// ---- Sounds

void TellVolume(TVisor_VarnoGPS& view) {
    // While muted the level is left out, even right after it was changed. Otherwise the text reads
    // like "Volume (%): 60".
    DString text = PtrIdiomaDef->Opciones[330];  // "Mute"
    if (!TThreadPitidos::GetSoundMute())
        text = DString(PtrIdiomaDef->Opciones[327])  // "Volume (%)"
               << ": " << TThreadPitidos::GetSoundVolume();
    view.Tool<StatusTexts>().Tell(text, true);
}

void Click_Command_Audio_Click(CommandCall& call) {
    TStringNomFitx voice;
    // The first three cases play their own sound and return. The others end at the click below:
    // louder and softer after their change, so that it is heard at the new volume, and
    // CMD_TestVolume directly, as it has no case here.
    switch (int(call.id)) {
        case CMD_SoundOfClick:
            return void(ThreadPitidos->Ejecuta_WAV("soundClick.wav"));
        case CMD_TestSpeedWarning:
            return void(ThreadPitidos->Ejecuta_WAV("soundMaxVelocityReached.wav", WAV_Alarm));
        case CMD_TestVoice:
            TellVolume(call.view);
            return Set_Voice_Sound_Path("300", voice, false),
                   void(ThreadPitidos->Ejecuta_WAV(voice, WAV_Voice));
        case CMD_Louder:
        case CMD_Softer:
            TThreadPitidos::SetSoundVolume(TThreadPitidos::GetSoundVolume() +
                                           (call.id == CMD_Louder ? kVolumeStep : -kVolumeStep));
            // The volume is read back from the sound thread, so the text tells what was set and
            // not the sum worked out above.
            TellVolume(call.view);
    }
    ThreadPitidos->Ejecuta_WAV("soundClick.wav", WAV_Click);
}

void SwitchSound(TVisor_VarnoGPS& view) {
    TThreadPitidos::SetSoundMute(!TThreadPitidos::GetSoundMute());
    view.Actu_Checks_Global();
}

}  // namespace

// Fits a function that needs only the view into the table. The parameter and the element of the
// call are dropped, so commands that use them need another kind of row.
CommandRow ViewRow(TComandasVarnoGPS id, std::function<void(TVisor_VarnoGPS&)> run, StateOfCommand state) {
    return {id, TABLE_Global, [run](CommandCall& call) { run(call.view); }, state};
}

CommandRow MobileRow(TComandasVarnoGPS id, std::function<void(CommandCall&, Mobile&)> run,
                     std::function<bool(Mobile&)> enabled) {
    // State and run share this test, so a command that arrives although its row is disabled, or
    // after the mobile has gone, does nothing. Without an `enabled` function any selected mobile
    // will do.
    const auto usable = [enabled](TVisor_VarnoGPS& view) {
        Mobile* const mobile = SelectedMobile(view);
        return mobile && (!enabled || enabled(*mobile)) ? mobile : nullptr;
    };
    return {id, TABLE_Global,
            [=](CommandCall& call) {
                if (Mobile* mobile = usable(call.view)) run(call, *mobile);
            },
            [=](Call call) { return CommandState{usable(call.view) != nullptr}; }};
}

CommandRows LiveCommands() {
    constexpr CommandTable kGlobal = TABLE_Global;
    constexpr int kWithoutFleetList = -2;
    CommandRows rows = {
        ViewRow(CMD_LiveGpsPosition, Activa_Moving_Map, PortState(PORT_Gps)),
        ViewRow(CMD_StartLiveGpsQuietly, Activa_Moving_Map, PortState(PORT_Gps)),
        ViewRow(CMD_SecondGps, Click_Command_MovingMap_Activar_GPS_2, PortState(PORT_SecondGps)),
        ViewRow(CMD_PagesOfTrip,
                [](TVisor_VarnoGPS& view) { view.Activa_Frame_Campos(true, kWithoutFleetList); }),

        OnMobileRow(CMD_SelectThisMobile, SetSelectedMovile),
        OnMobileRow(CMD_DeleteThisMobile,
                    [](TVisor_VarnoGPS& view, Mobile& mobile) { Cierra_Movil(view, &mobile); }),
        ViewRow(CMD_DeselectMobile,
                [](TVisor_VarnoGPS& view) { Fleet(view).Cambia_Seleccionado(-1), ShowChange(view); }),
        ViewRow(CMD_ResetAllAlarms, [](TVisor_VarnoGPS& view) { Fleet(view).Reset_Todas_Alarmas(); }),

        FollowRow(CMD_FollowPositionCentred, FOLLOW_Centred),
        FollowRow(CMD_FollowPositionAhead, FOLLOW_Ahead),
        FollowRow(CMD_FollowPosition, FOLLOW_InView),
        FollowRow(CMD_DontFollowPosition, FOLLOW_Never),
        ViewRow(
            CMD_BackToMyPosition,
            [](TVisor_VarnoGPS& view) {
                // The command is enabled while the camera has something to follow or the fleet has
                // an active position, as the state below tells.
                view.Tool<CameraFollow>().Click_Command_MovingMap_CenterGPS_Recenter();
            },
            [](Call call) {
                return CommandState{call.view.Datos().cameraAnchor || Fleet(call.view).EsActivoPos()};
            }),
        ViewRow(CMD_TurnMapWithCourse, Click_Command_MovingMap_GirarMapa,
                [](Call) {
                    return CommandState{true, Config->TiempoReal.TrackUp_MovingMap != 0};
                }),
        SwitchRow(CMD_ZoomAutomatically, [] { return &Config->TiempoReal.Autozoom_MovingMap; }),
        MapChangeRow(CMD_ChangeMapsAutomatically, kChangeMaps),
        MapChangeRow(CMD_AutoMoreDetailedMap, kChangeToFinerMaps),

        SwitchRow(
            CMD_RingOfVariableSize, [] { return &Config->TiempoReal.Usar_Anillo_Variable2; },
            [] { return bool(TForm_Anillo_Variable().Ejecuta()); }),
        ViewRow(CMD_RingOfFixedSize, SwitchFixedRing,
                [](Call) {
                    // Asks for the ring and not for the flag, so a flag that is on without a
                    // radius shows no tick.
                    return CommandState{true, HasFixedRing()};
                }),
        SwitchRow(CMD_ShowTurningRadius, [] { return &Config->TiempoReal.Mostrar_Radio_Giro2; }),
        SwitchRow(CMD_ShowHeadingLine, [] { return &Config->TiempoReal.Usar_Linea_Proa2; }),
        SettingSwitch(CMD_ShowSpeedAndAcceleration, kGlobal,
                      [] { return &Config->TiempoReal.Mostrar_Vectores_Vel_Accel; }),
        SettingSwitch(CMD_ElasticLine, kGlobal, [] { return &Config->TiempoReal.Elastic_Line; }),
        SettingSwitch(CMD_ShowTrafficEvents, kGlobal, [] { return &Config->TiempoReal.Show_TMC_Events; }),
        {CMD_EmergencyMode, kGlobal, SwitchEmergencyMode,
         [](Call) {
             return CommandState{true, Config->TiempoReal.Modo_Emergencia};
         }},
        MobileRow(CMD_UpdateProfileAhead, Click_Command_MovingMap_Recalcula_Corte_DEM, &Mobile::Posicion_Ok),

        ViewRow(CMD_Mute, SwitchSound,
                [](Call) {
                    return CommandState{true, TThreadPitidos::GetSoundMute()};
                }),
        ViewRow(CMD_ApplySoundSetting,
                [](TVisor_VarnoGPS&) { TThreadPitidos::SetSoundMute(TThreadPitidos::GetSoundMute()); }),
    };
    // One function serves these and tells them apart by their id, so a new sound command needs an
    // entry here and, unless the plain click will do, a case there.
    for (const TComandasVarnoGPS id :
         {CMD_SoundOfClick, CMD_TestVoice, CMD_TestSpeedWarning, CMD_TestVolume, CMD_Louder, CMD_Softer})
        rows.push_back({id, kGlobal, Click_Command_Audio_Click});
    return rows;
}
