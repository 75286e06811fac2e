/*
 * Joins the user to the friends service, connects and disconnects it, and offers this as commands.
 * Click_Command_Friends_Activate is the centre: it turns a running service off, or else goes
 * through the server, the terms and the login until it can start the port. Registering ends by
 * calling it again, once the settings hold an accepted login. The port is shared with live
 * channels, so an open one is closed before connecting, and the protocol name stored with it tells
 * which of the two is on.
 */
#include "view/online/FriendsService.h"

#include "base/threads/TProcesosLentos.h"
#include "dialogs/TForm_InputDialog.h"
#include "dialogs/TForm_Pregunta_Radios.h"
#include "online/friends/TFriends.h"
#include "online/friends/TProtocolo_cPosServer.h"
#include "view/Messages.h"
#include "view/navigation/LiveInput.h"
#include "view/navigation/LiveParts.h"

namespace {

constexpr const char* kTermsAccepted = "ghnzlb";  // what the page of the terms hands over
constexpr const char* kTermsPage = "$(VarnoGPSData)/web/friends.hvgs";
constexpr const char* kRetry = "FriendsRetry";

auto& Settings() { return Config->GPRS; }
TFriends& Friends(TVisor_VarnoGPS& view) { return TFriends::Of(view.Datos()); }
TProtocolo_cPosServer& Service() { return TProtocolo_cPosServer::Get(); }

bool HasServer(TVisor_VarnoGPS& view) {
    DString missing;
    if (TCPosClient::HasServer(missing)) return true;
    view.ShowError(missing);
    return false;
}

// ---- Joining

void Joined(TVisor_VarnoGPS& view, const DString& login) {
    // Both settings are written before Activate is called, which reads them through HasJoined.
    // Otherwise it would ask for the login again.
    Settings().GPRS_Sending_Email = login;
    Settings().GPRS_Sending_Config_Ok = true;
    view.Cierra_Frame_Web();  // the page of the terms
    // Activate is a switch, so it is called only while the port is closed; with the service on it
    // would disconnect.
    if (!Fleet(view).Port(PORT_Friends)) Click_Command_Friends_Activate(view, true);
}

void Refused(TVisor_VarnoGPS& view, const DString& error) {
    // Without this mark the next activation can't go straight to connecting. The stored login
    // isn't touched, and is proposed again.
    Settings().GPRS_Sending_Config_Ok = false;
    view.ShowError(error);
}

// Once for each login.
bool ConfirmaCambioDeviceIDAmigos(const DString& login) {
    // Remembers one login, the last that was confirmed. A refusal empties it, so the question
    // returns next time.
    static DString confirmed;
    if (login == confirmed) return true;
    // "%s is registered on another computer. Move..."
    const bool moves = AskYesNo(WithName(PtrIdiomaDef->Menu[801], login));
    confirmed = moves ? login : DString();
    return moves;
}

void Click_Command_Friends_Register(TVisor_VarnoGPS& view) {
    if (!HasServer(view)) return;
    const char* const title = PtrIdiomaDef->ProgramName();
    DString login = Settings().GPRS_Sending_Email.d_str(), error;
    if (!Execute_Dialog_Input(PtrIdiomaDef->Menu[780], title, login)) return;  // "Your telephone number, ..."
    if (!TProtocolo_cPosServer::ValidateLoginString(login, error)) return Refused(view, error);

    // A login that fails without changing the number skips both branches below and ends in
    // Refused.
    int number = FRIENDS_Ok;
    // The old session is closed before the new login is tried, even if that is then refused.
    Click_Command_Friends_Disconnect(view);
    Service().Desconectado();
    bool done = Service().wLogin(login, error, number);
    // Both cases need the user's consent before wRegister. It sets `number` anew, and may then ask
    // for the code.
    if (number == FRIENDS_OtherDevice || number == FRIENDS_UserUnknown) {
        // "The friends service doesn't know %s...."
        const bool goesOn = number == FRIENDS_OtherDevice
                                ? ConfirmaCambioDeviceIDAmigos(login)
                                : AskYesNo(WithName(PtrIdiomaDef->Menu[781], login));
        // Saying no is no error: the mark is cleared and nothing is shown.
        if (!goesOn) return void(Settings().GPRS_Sending_Config_Ok = false);
        done = Service().wRegister(login, error, number, nullptr);
    }
    if (number == FRIENDS_CodeNeeded) {
        DString code;
        // Cancelling here leaves the login and the mark in the settings as they were.
        if (!Execute_Dialog_Input(PtrIdiomaDef->Menu[782], title, code)) return;  // "The code that ..."
        done = Service().wRegister(login, error, number, &code);
    }
    done ? Joined(view, login) : Refused(view, error);
}

// ---- Connecting

bool HasJoined() {
    return Settings().GPRS_Sending_Email.d_str().strlen() && Settings().GPRS_Sending_Config_Ok;
}

void StartFriendsPort(TVisor_VarnoGPS& view) {
    Click_Command_Friends_Disconnect(view);  // a live channel has the same port
    // The port is stored as one of the friends service before it is opened. IsFriendsServiceOn
    // compares this name, so with another one the service would count as off.
    TConfigPuerto& port = Config->puertos[PORT_Friends];
    port.protocolName = TProtocolo_cPosServer::kName;
    port.puerto = TProtocolo_cPosServer::kPortNumber;
    Config->puertos.Guarda();
    Friends(view).Set_vFriend_MessageLoadingFriends();
    Inicia_Moving_Map(view, PORT_Friends, true);
    Service().UpdateFriendsPtr();
    view.Datos_Modificados(nullptr);
}

// ---- Leaving

void Click_Command_Friends_Unregister(TVisor_VarnoGPS& view) {
    enum { HereOnly, FromService };
    const DString login = Settings().GPRS_Sending_Email.d_str();
    VectorS<DString> choices;
    choices.Anyade(WithName(PtrIdiomaDef->Menu[819], login));  // "Take %s off this computer only"
    // "Delete %s and all its data from the service"
    choices.Anyade(WithName(PtrIdiomaDef->Menu[820], login));
    // The index follows the order in which the choices were added, which must match the enum.
    int chosen = HereOnly;
    if (!TForm_Pregunta_Radios().Ejecuta(choices, chosen, PtrIdiomaDef->ProgramName(), "")) return;
    // "Delete %s from the friends service, with..."
    if (chosen == FromService && !AskCarefully(WithName(PtrIdiomaDef->Menu[821], login))) return;
    Click_Command_Friends_Disconnect(view);
    // Unregister counts from 1: taking the login off this computer passes 1, deleting it from the
    // service 2. The port is closed by then.
    if (DString error; !Friends(view).Unregister(chosen + 1, error)) view.ShowError(error);
    view.Datos_Modificados(nullptr);
}

}  // namespace

bool IsFriendsServiceOn(TVisor_VarnoGPS& view) {
    // An open port isn't enough, since a live channel uses the same one.
    return Fleet(view).Port(PORT_Friends) &&
           Config->puertos[PORT_Friends].protocolName == TProtocolo_cPosServer::kName;
}

void Click_Command_Friends_Activate(TVisor_VarnoGPS& view, bool accepted) {
    if (IsFriendsServiceOn(view)) return Click_Command_Friends_Disconnect(view);
    if (!HasServer(view)) return;
    // The page of the terms sends the command back with `accepted`, which passes this line
    // although the mark isn't set yet.
    if (!accepted && !Settings().GPRS_Sending_Config_Ok) return view.Start_Web_Navigator(kTermsPage);
    HasJoined() ? StartFriendsPort(view) : Click_Command_Friends_Register(view);
}

void Click_Command_Friends_Disconnect(TVisor_VarnoGPS& view) {
    // Lets callers disconnect without asking first whether anything is open.
    if (!Fleet(view).Port(PORT_Friends)) return;
    const TRelojTierra busy;
    Cierra_Moving_Map(view, PORT_Friends);
    CloseLivePanels(view);
    // Run at once, without waiting for the next second, so that the settings changed for a live
    // channel come back as soon as the port is closed.
    BeatBroadcast(view);
    Settings().GPRS_Sending_Enabled = false;
    Friends(view).Desconectado();
    view.Datos_Modificados(nullptr);
}

void ShowFriends(TVisor_VarnoGPS& view) {
    if (!IsFriendsServiceOn(view)) return Click_Command_Friends_Activate(view, false);
    view.Muestra_Lista(&Friends(view));
}

void RetryFriends(TVisor_VarnoGPS& view, const DString& detail) {
    if (!detail.View().starts_with(kRetry)) return;
    Service().TakeReplies();
    // Posted, so that the port which is just ending is done with before another is opened. The
    // terms count as accepted and aren't shown again.
    view.Post([&view] { Click_Command_Friends_Activate(view, true); });
}

CommandRows FriendsServiceCommands() {
    const auto isOn = [](const CommandCall& call) {
        // The command is always enabled; the second value marks it while the service is on.
        return CommandState{true, IsFriendsServiceOn(call.view)};
    };
    const auto whileOn = [](const CommandCall& call) { return CommandState{IsFriendsServiceOn(call.view)}; };
    const auto whenJoined = [](const CommandCall&) { return CommandState{HasJoined()}; };
    return {
        ViewRow(CMD_JoinFriendsService, Click_Command_Friends_Register),
        {CMD_ConnectWithFriends, TABLE_Global,
         [](CommandCall& call) {
             // Any other parameter counts as not accepted, and leads to the terms if the user
             // hasn't joined.
             Click_Command_Friends_Activate(call.view, !std::strcmp(call.param, kTermsAccepted));
         },
         isOn},
        ViewRow(CMD_DisconnectFromFriends, Click_Command_Friends_Disconnect, whileOn),
        ViewRow(CMD_LeaveFriendsService, Click_Command_Friends_Unregister, whenJoined),
        ViewRow(CMD_OptionsOfFriendsService,
                [](TVisor_VarnoGPS& view) { view.Muestra_Propiedades(&Friends(view), true); }),
        ViewRow(CMD_Friends, ShowFriends),
    };
}
