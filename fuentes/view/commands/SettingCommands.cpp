// The commands that change settings.
#include <optional>
#include <ranges>

#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/TForm_Opciones_New.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecRutas.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/PendingDialogs.h"
#include "view/WindowCallbacks.h"
#include "view/commands/CommandRow.h"
#include "view/commands/FileCommands.h"
#include "view/commands/PlayCommands.h"

namespace {

using Call = const CommandCall&;

// For commands that make sense in the 3D view alone: the flat mode disables them, while the check
// mark still shows the setting.
CommandState In3D(Call call, bool on) { return {call.view.idc.modo != MODE_Flat, on}; }

// Wraps the state that the row had: its check mark is kept, its enabling gives way to that of
// In3D. The row must already have a state function, since this one calls it.
CommandRow Only3D(CommandRow row) {
    row.state = [state = row.state](Call call) { return In3D(call, state(call).checked); };
    return row;
}

// `again`: the value that the same command gives it a second time.
CommandRow ModeRow(TComandasVarnoGPS id, CommandTable table, TintConfig* (*setting)(), int value, int again) {
    // With again equal to value the row chooses one of several modes and a second call changes
    // nothing, as for the play modes. With again 0 it switches: for value 2, a setting of 0 or 1
    // becomes 2, and 2 becomes 0.
    const auto run = [=](CommandCall& call) {
        *setting() = *setting() == value ? again : value;
        call.view.Invalidate(nullptr);
    };
    return {id, table, run, [=](Call) { return CommandState{true, *setting() == value}; }};
}

// The setting is changed first, because the routes and maps are then told to adapt to it, and the
// redrawing comes after both.
void SetNightVision(TVisor_VarnoGPS& view, int night) {
    const TRelojTierra hourglass;
    Config->Windows.Vision_Nocturna = night;
    view.Datos().Rutas().ActuVisNocturna();
    view.Datos().Mapas().ActuVisNocturna();
    view.Invalidate(&InvTodo);
    view.Actu_Checks_Global();
}

void Click_Command_Vistas_Vision_Nocturna(CommandCall& call) {
    // A parameter sets the value, so "0" turns it off even if it is off already. Without one it
    // switches: 0 becomes 1, and anything else 0.
    SetNightVision(call.view, *call.param ? std::atoi(call.param) : Config->Windows.Vision_Nocturna == 0);
}

// Sets the present value again, as 0 or 1, for the updating that comes with it. The reset of the
// settings uses it after it has changed them without telling routes and maps.
void Click_Command_Vistas_Refresh_Vision_Nocturna(CommandCall& call) {
    SetNightVision(call.view, Config->Windows.Vision_Nocturna != 0);
}

void Click_Command_Vistas3D_Luces(CommandCall& call) {
    Config->_3D.Shading = int(Config->_3D.Shading == 0);
    call.view.Invalidate(&InvTodo);
}

void Click_Command_Vistas3D_Combo_Tipo_Textura(CommandCall& call) {
    // Indexed by the present value, it gives the next one: 0 and 1 lead to 2, then 3, 4, 5 and
    // back to 0. Value 1 is thus not reached by stepping, but a parameter can set it.
    constexpr int kNext[] = {2, 2, 3, 4, 5, 0};
    auto& surface = Config->_3D._3DRenderMode;
    // As an unsigned number a negative value becomes a huge one, so the single comparison with the
    // size of the table catches both ends and falls back to 0.
    const size_t now = size_t(int(surface));
    surface = *call.param ? std::atoi(call.param) : now < std::size(kNext) ? kNext[now] : 0;
    call.view.Invalidate(&InvTodo);
}

void Click_Command_Vistas3D_Barra_EscalaZ(CommandCall& call) {
    // Text that isn't a number reads as 0 and is refused, like negative and infinite factors; the
    // former proportion then stays. "2.5" is taken as it is.
    if (const double factor = std::atof(call.param); factor > 0 && std::isfinite(factor))
        Config->_3D.Z_Proportion = float(factor);
    call.view.idc.Modifica_Escala(1, nullptr);
}

// "section|key" switches it, "section|key|a" sets it, "section|key|a|b" goes from one to the other.
struct SettingChange {
    // The parts of the parameter in order: section, key and up to two values. The present value is
    // read once, in Of, so On and Next speak of the moment before the change.
    std::vector<std::string> words;
    int now = 0;

    // Gives nothing if there is no key or if Config doesn't know the setting. The other methods
    // may therefore count on two words at least.
    static std::optional<SettingChange> Of(std::string_view param) {
        SettingChange change;
        for (const auto word : std::views::split(param, '|'))
            change.words.emplace_back(word.begin(), word.end());
        DString value;
        if (change.words.size() < 2 ||
            !Config->GetValorStr(change.words[0].c_str(), change.words[1].c_str(), value))
            return {};
        // Settings are compared as whole numbers, whatever their text is.
        change.now = value.atoi();
        return change;
    }
    // The index must be below the number of words; On and Next look at the size before they ask.
    int Value(size_t i) const { return std::atoi(words[i].c_str()); }
    // With a value given, on means being exactly at that value; without one, being anything but 0.
    // For "s|k|3" a setting of 5 is off, for "s|k" it is on.
    bool On() const { return words.size() > 2 ? now == Value(2) : now != 0; }
    // "s|k" takes 5 to 0 and 0 to 1. "s|k|3" gives 3 from anywhere. "s|k|3|7" takes 3 to 7, and 7
    // or any other value to 3.
    int Next() const { return words.size() == 2 ? !On() : Value(words.size() > 3 && On() ? 3 : 2); }
};

// The parameter can name any setting that Config knows, so the refreshing below doesn't depend on
// which one it was. A parameter that can't be read changes nothing.
void Click_Command_Archivo_ModifConfig(CommandCall& call) {
    const auto change = SettingChange::Of(call.param);
    if (!change) return;
    Config->SetValorStr(change->words[0].c_str(), change->words[1].c_str(), DString() << change->Next());
    call.view.Datos().ShowUnlistedKinds();
    call.view.Actu_Checks_Global();
    call.view.Modificado_Objetos(false, nullptr);
}

void Click_Command_Archivo_ResetDefault_Config(CommandCall& call) {
    // "Put all settings back to their defaults? Your menus, toolbars, keys,..."
    if (!AskCarefully(PtrIdiomaDef->DudazUZI[243])) return;
    // Read before SetByDefault overwrites it, to find out below whether the datum changes for what
    // is open.
    const int datum = Config->Coordenadas.Datum;
    DString seed, error;
    Config->SetByDefault(seed);
    call.view.Datos().ShowUnlistedKinds();
    if (const int usual = Config->Coordenadas.Datum; usual != datum) {  // what is open lies on the former one
        // The former datum is put back for a moment so that Cambia_Datum_Interno starts from the
        // one that the open elements are in and itself makes the change to the usual one.
        Config->Coordenadas.Datum = datum;
        call.view.Cambia_Datum_Interno(usual);
    }
    // Routes and maps haven't heard of the new night setting yet; this tells them, and redraws.
    Click_Command_Vistas_Refresh_Vision_Nocturna(call);
    // The buttons, keys, menus and panels are sets of commands apart from Config, so each is
    // loaded anew. The buttons are rebuilt after the loop, when all sets have their default
    // contents.
    for (TVectorComandas* set : {&CjtoComandas_Botones, &CjtoComandas_Botones2D, &CjtoComandas_Botones3D,
                                 &CjtoComandas_Teclas, &CjtoComandas_MovingMap, &CjtoComandas_MenuPpal,
                                 &CjtoComandas_PanelIzq, &CjtoComandas_EditPolilineas})
        set->LoadDefault(error);
    call.view.Actu_Botones_Configurables();
    call.view.ShowError(error);
}

void ForgetRecentFiles(CommandCall& call) {
    // "Forget all recent files, places and symbols, and your favourites too?"
    if (IsForced(call.param) || AskCarefully(PtrIdiomaDef->Menu[40063])) Config->ClearRecents();
}

void DeleteDiskCache(CommandCall& call) {
    // "Delete all kept tiles of web maps from this computer? Without a connection..."
    if (IsForced(call.param) || AskCarefully(PtrIdiomaDef->Menu[40062]))
        TVisorVarnoGPSFormat_Cache::Vacia_Disk_Cache();
}

void Click_Command_Archivo_Opciones(CommandCall& call) {
    // An empty parameter is passed on as null and not as an empty text.
    TForm_Opciones_New::Abre(call.view, *call.param ? call.param : nullptr);
}

void ShowCommunicationOptions(CommandCall& call) {
    // The change stays in the copy of the call that Run made. The literal lives as long as the
    // program, so the pointer can't dangle.
    if (!*call.param) call.param = "port0";  // the page of the GPS
    Click_Command_Archivo_Opciones(call);
}

void ShowReliefOptions(CommandCall& call) {
    if (!*call.param) call.param = "relief";
    Click_Command_Archivo_Opciones(call);
}

void Click_Command_Ayuda_Show_Message(CommandCall& call) { ShowMessage(call.param, MB_Ok); }

// The text typed is written to the log; it is not run as a command. The answer arrives through the
// function given, so it must not hold on to this call, and it captures nothing.
void DebugCommand(CommandCall& call) {
    call.view.Tool<PendingDialogs>().AskText(
        "Debug Command", "", [](const DString& text) { RegistraComun(DString("Debug Input: ") << text); });
}

void SwitchNmeaLog(CommandCall&) {
    // The setting is switched and its new value kept in one go, so that the log line tells the
    // state after the switch.
    const bool on = Config->Log_NMEA = !Config->Log_NMEA;
    RegistraComun(on ? "Log NMEA on" : "Log NMEA off");
}

void SwitchStereo(CommandCall& call) {
    // The flag belongs to the class and not to one canvas, so it holds for all views.
    IDC::stereo_on = !IDC::stereo_on;
    call.view.Invalidate(&InvTodo);
}

}  // namespace

CommandRows SettingCommands() {
    // The three play modes share this setting, so choosing one takes the check mark from the
    // others.
    const auto playMode = [] { return &Config->Play.Modo_Animacion; };
    return {
        SettingSwitch(CMD_UtmGrid, TABLE_AnyElement, [] { return &Config->Mapa.Pinta_Rejilla_UTM; }),
        SettingSwitch(CMD_GridOfDegrees, TABLE_AnyElement, [] { return &Config->Mapa.Pinta_Rejilla_Grados; }),
        SettingSwitch(CMD_ShowHintsOnMap, TABLE_Global, [] { return &Config->Windows.Ver_Hints_Mapa; }),
        SettingSwitch(CMD_SmoothMaps, TABLE_Global, [] { return &Config->Mapa.Pintar_mapas_halftone; }),
        SettingSwitch(CMD_FramesOfIndexedMaps, TABLE_Global,
                      [] { return &Config->Mapa.Pintar_RecuadrosMapas; }),
        SettingSwitch(CMD_ShowAllPointsOfGrid, TABLE_Global,
                      [] { return &Config->DEM.Pintar_Grid_Todo__DEM; }),
        SettingSwitch(CMD_HideFaultyPoints, TABLE_Desktop,
                      [] { return &Config->Tracks.Ignore_Error_Points2; }),
        SettingSwitch(CMD_SnapToLines, TABLE_Desktop, [] { return &Config->Polilines.Magnet_EditPoliline; }),
        Only3D(SettingSwitch(CMD_ThermalsIn3D, TABLE_Desktop, [] { return &Config->_3D.See_3d_Thermals; })),
        Only3D(SettingSwitch(CMD_DistancesIn3D, TABLE_Desktop, [] { return &Config->_3D.See_3d_Distances; })),
        ModeRow(CMD_PlayShowsWholeTracks, TABLE_Global, playMode, PLAY_WholeTracks, PLAY_WholeTracks),
        ModeRow(CMD_PlayShowsPartPlayed, TABLE_Global, playMode, PLAY_WhatWasPlayed, PLAY_WhatWasPlayed),
        ModeRow(CMD_PlayShowsPartToCome, TABLE_Global, playMode, PLAY_WhatIsToCome, PLAY_WhatIsToCome),
        ModeRow(
            CMD_SendPlayedPositionToGpsPort, TABLE_Desktop, [] { return &Config->Play.Enviar_Pos_Animacion; },
            1, 0),
        ModeRow(
            CMD_SendPlayedPositionToNetwork, TABLE_Desktop, [] { return &Config->Play.Enviar_Pos_Animacion; },
            2, 0),
        ModeRow(
            CMD_SendPlayedPositionToDevice, TABLE_Desktop,
            [] { return &Config->Play.Enviar_Pos_AnimacionPDA; }, 1, 0),
        {CMD_NightColours, TABLE_Global, Click_Command_Vistas_Vision_Nocturna,
         [](Call) {
             return CommandState{true, Config->Windows.Vision_Nocturna != 0};
         }},
        {CMD_RefreshNightColours, TABLE_Global, Click_Command_Vistas_Refresh_Vision_Nocturna},
        {CMD_LightOf3DView, TABLE_Global, Click_Command_Vistas3D_Luces,
         [](Call call) { return In3D(call, Config->_3D.Shading != 0); }},
        {CMD_SurfaceOf3DView, TABLE_Global, Click_Command_Vistas3D_Combo_Tipo_Textura,
         [](Call call) { return In3D(call, false); }},
        {CMD_HeightScale, TABLE_Global, Click_Command_Vistas3D_Barra_EscalaZ,
         [](Call call) { return In3D(call, false); }},
        {CMD_StereoView, TABLE_Global, SwitchStereo, [](Call call) { return In3D(call, IDC::stereo_on); }},
        {CMD_ChangeSetting, TABLE_Global, Click_Command_Archivo_ModifConfig,
         [](Call call) {
             // The state reads the same parameter as the handler. One that names no known setting
             // disables the button, and the && keeps On from being asked of an empty result.
             const auto change = SettingChange::Of(call.param);
             return CommandState{change.has_value(), change && change->On()};
         }},
        {CMD_ResetAllSettings, TABLE_Global, Click_Command_Archivo_ResetDefault_Config},
        {CMD_Options, TABLE_Desktop, Click_Command_Archivo_Opciones},
        {CMD_OptionsOfElevationModel, TABLE_AnyElement, ShowReliefOptions},
        {CMD_CommunicationOptions, TABLE_AnyElement, ShowCommunicationOptions},
        {CMD_ForgetRecentFiles, TABLE_Global, ForgetRecentFiles},
        {CMD_DeleteDiskRasterCache, TABLE_Global, DeleteDiskCache},
        {CMD_LogNmeaSentences, TABLE_Global, SwitchNmeaLog,
         [](Call) {
             return CommandState{true, Config->Log_NMEA};
         }},
        {CMD_ShowMessage, TABLE_Global, Click_Command_Ayuda_Show_Message},
        {CMD_DebugCommand, TABLE_Global, DebugCommand},
    };
}
