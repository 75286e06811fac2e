// Live channels: positions that an event broadcasts, on the port of the friends.
#include <optional>

#include "base/TRegistroUsuario.h"
#include "devices/TListaProtocolos.h"
#include "dialogs/TForm_Esperar_URL.h"
#include "dialogs/TForm_InputDialog.h"
#include "online/tracking/TProtocolo_VTR_Broadcast.h"
#include "settings/HostSettings.h"
#include "view/attachments/Attachments.h"
#include "view/commands/Web.h"
#include "view/navigation/LiveInput.h"
#include "view/navigation/LiveParts.h"
#include "view/online/FriendsService.h"

namespace {

constexpr const char *kProtocol = "Varno-Broadcast", *kNoChannel = "Admin";
constexpr double kDelaySeconds = 120;  // all senders are shown as they were then, and so move smoothly

// The settings that a channel changes, as they were before.
struct BroadcastSettings {
    struct Former {
        TDifTemps delay;
        int mapChange, headingLine;
    };
    // Holds a value exactly while the settings of a channel are in force.
    std::optional<Former> former;
    bool awaitsSenders = false;  // the view is to go to them

    void Take() {
        auto& live = Config->TiempoReal;
        // Saved only the first time. If a second channel were taken without a Restore between, the
        // delay of 120 seconds would otherwise be kept as the user's own.
        if (!former)
            former = {live.Animacion_Retardada.ReadValT(), live.CambioMapa_MovingMap, live.Usar_Linea_Proa2};
        live.Animacion_Retardada = TDifTemps(kDelaySeconds);
        live.CambioMapa_MovingMap = 0;
        live.Usar_Linea_Proa2 = 0;
    }
    void Restore() {
        if (!former) return;
        auto& live = Config->TiempoReal;
        live.Animacion_Retardada = former->delay;
        live.CambioMapa_MovingMap = former->mapChange;
        live.Usar_Linea_Proa2 = former->headingLine;
        // Emptying it makes further calls do nothing, which matters because BeatBroadcast calls
        // Restore at each beat without an open port.
        former.reset();
        awaitsSenders = false;
    }
    // Gives the user his settings back also when this object ends while a channel is still
    // followed.
    ~BroadcastSettings() { Restore(); }
};

TStringNomFitx SponsorPicture() { return TStringNomFitx(TStringNomFitx::GetCachePath()) << "sponsor.png"; }

bool DownloadSponsor() {
    return TForm_Esperar_URL().Descarga_URL(HostAddress(HOST_Live) << "/sponsor.png", SponsorPicture(),
                                            "Downloading sponsor image.");
}

bool FollowsChannel(TVisor_VarnoGPS& view) {
    // Friends and channels share one port, so an open port means a channel only if the friends
    // service is off.
    return Fleet(view).Port(PORT_Friends) && !IsFriendsServiceOn(view);
}

void Activa_VTR_Amigos(TVisor_VarnoGPS& view, const DString& channel) {
    Click_Command_Friends_Disconnect(view);  // the friends have the same port
    view.Tool<BroadcastSettings>().Take();
    // Set after Take and cleared by BeatBroadcast as soon as there are senders to show, or by
    // Restore.
    view.Tool<BroadcastSettings>().awaitsSenders = true;
    TConfigPuerto& port = Config->puertos[PORT_Friends];
    port.protocolName = kProtocol;
    port.puerto = PORT_Internet;
    Config->puertos.Guarda();
    // The protocol is looked up by port, so the port has to be configured before this. The channel
    // is set before the live positions start below, so that they begin with the right one.
    if (auto* server = dynamic_cast<TProtocolo_VTR_Broadcast*>(LProtocolos->Actual_Num_Puerto(PORT_Friends)))
        server->Set_Canal(channel);
    constexpr int kWithFleetList = 1;
    view.Activa_Frame_Campos(true, kWithFleetList);
    Inicia_Moving_Map(view, PORT_Friends, true);
    view.StartTimerPlay(true);
    view.Actu_Checks_Global();
}

// The page of all channels, whose links come back with "CHANNEL,ADDRESS": the channel, and a page about it.
void ShowChannels(TVisor_VarnoGPS& view) {
    DString address = HostAddress(HOST_Hal)
                      << "/broadcast?lang=" << int(Config->General.num_idioma) << "&varno=1";
    // The input box appears only in the prototype mode, and cancelling it opens the page without
    // the extra parameter.
    if (DString text; EsModoProto() && Execute_Dialog_Input("VarnoGPS", PtrIdiomaDef->ProgramName(), text))
        address << "&ap=" << text;
    view.Start_Web_Navigator(address);
}

void Click_Command_MovingMap_Activar_VTR_Amigos(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    view.Anula_ZoomPan();
    // While a channel is followed the command switches it off, whatever its parameter. The changed
    // settings return with the next BeatBroadcast that finds the port closed.
    if (FollowsChannel(view)) {
        Click_Command_Friends_Disconnect(view);
        return view.Actu_Checks_Global();
    }
    DString missing;
    // Without a parameter the user is to choose a channel first; the page's link then runs this
    // command again with one.
    if (!*call.param) return IsMissing(HOST_Hal, &missing) ? view.ShowError(missing) : ShowChannels(view);
    if (IsMissing(HOST_Live, &missing)) return view.ShowError(missing);
    const DString param = call.param;
    const TPalabrasStr words(param, ",");
    if (!words.Numero) return;
    const bool withSponsor = call.id == CMD_LiveChannelWithSponsor;
    // Fetched before anything is changed: if the download fails, port, settings and web frame stay
    // as they are.
    if (withSponsor && !DownloadSponsor()) return;
    const DString page = words[1];
    page.strlen() ? OpenLink(view, WithWebScheme(page)) : view.Cierra_Frame_Web();
    // The name "Admin" is turned into an empty channel, while other names are passed on as they
    // are.
    Activa_VTR_Amigos(view, words[0] == DString(kNoChannel) ? DString() : DString(words[0]));
    // The channel is running by now, so a picture that can't be shown gives an error message but
    // doesn't end it.
    if (DString error; withSponsor && !Ejecuta_Visor_Fotos_Contenedor(view, nullptr, SponsorPicture(), error))
        view.ShowError(error);
}

CommandState IsOn(const CommandCall& call) { return {true, FollowsChannel(call.view)}; }

}  // namespace

void BeatBroadcast(TVisor_VarnoGPS& view) {
    constexpr float kMargin = 1000, kSmallestView = 2000;  // metres
    BroadcastSettings& settings = view.Tool<BroadcastSettings>();
    if (!Fleet(view).Port(PORT_Friends)) return settings.Restore();
    // The area exists only once the fleet has something to show, so this is tried at each beat
    // until then. It is done once per channel, which leaves the map to the user afterwards. The
    // smallest view keeps a single sender from being zoomed in too closely.
    if (TRectCoord area; settings.awaitsSenders && Fleet(view).Incre_Extremos(area)) {
        settings.awaitsSenders = false;
        area.Expandete(kMargin);
        view.ZoomRect(area, kSmallestView, true);
    }
}

CommandRows BroadcastCommands() {
    // Both channel commands share one handler, which tells them apart by the call's id to decide
    // on the sponsor's picture.
    return {
        {CMD_LiveChannels, TABLE_Global, Click_Command_MovingMap_Activar_VTR_Amigos, IsOn},
        {CMD_LiveChannelWithSponsor, TABLE_Global, Click_Command_MovingMap_Activar_VTR_Amigos, IsOn},
        {CMD_SendMyPosition, TABLE_Global,
         [](CommandCall&) {
             auto& on = Config->GPRS.GPRS_Sending_Enabled;
             on = !on;
         },
         [](const CommandCall&) {
             return CommandState{true, Config->GPRS.GPRS_Sending_Enabled};
         }},
    };
}
