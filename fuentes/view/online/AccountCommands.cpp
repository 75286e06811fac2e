// The commands that sign the user in to online services, and out of them.
#include "dialogs/TForm_LoginPasswordInputBox.h"
#include "document/TDatos_VarnoGPS.h"
#include "online/accounts/Credentials.h"
#include "online/remote/TRemoteData.h"
#include "view/commands/CommandRow.h"
#include "view/online/OnlineParts.h"

namespace {

// The answer comes back as a command: how it goes on is that one's business.
void Click_Command_Archivo_LoginPasswordInputBox(CommandCall& call) {
    // Without a parameter there is no box to describe, so the sign-in of the default service is
    // posted instead.
    if (!*call.param) return void(call.view.Post_Ejecuta_Comanda_ObjD(CMD_SignInToMyDruvel));
    int command = 0;
    DString answer;
    // A cancelled box posts nothing, so the command waiting for the answer isn't run.
    if (TForm_LoginPasswordInputBox(call.param).Ejecuta(command, answer))
        call.view.Post_Ejecuta_Comanda_ObjD(command, answer);
}

void Click_Command_Vistas_Login_MyDruvel(CommandCall& call) {
    Credentials account(Credentials::kMyDruvel, RemoteData(call.view).client);
    const DString param = call.param;
    // strstr gives a position, or a negative number if the text isn't found. A parameter with
    // "/pwd=" thus counts as typed by the user, and ServiceAuth gets false as its last argument.
    const bool typed = param.strstr("/pwd=") >= 0;
    // After a cancelled sign-in no authentication is tried, but the views are still renewed below.
    if (param.strstr("/userCancelled") < 0) account.ServiceAuth(CMD_SignInToMyDruvel, param, !typed);
    call.view.Datos_Modificados(nullptr);
}

void Click_Command_CallBack_MyDruvel_Register(CommandCall& call) {
    Credentials(Credentials::kMyDruvel, RemoteData(call.view).client).Register(call.param);
    call.view.Datos_Modificados(nullptr);
}

void Click_Command_CallBack_MyDruvel_RememberPassword(CommandCall& call) {
    Credentials(Credentials::kMyDruvel, RemoteData(call.view).client).Forgot();
}

void Click_Command_Credentials_Logout(CommandCall& call) {
    const bool left = Credentials(call.param, RemoteData(call.view).client).Logout();
    // The provider is logged out only if the account's own logout succeeded. The cast gives null
    // for other elements and for none, and then the account alone is left.
    if (auto* provider = dynamic_cast<TRemoteProvider*>(call.element); left && provider) provider->Logout();
    call.view.Datos_Modificados(nullptr);
}

CommandState IsSignedIn(const CommandCall& call) {
    const auto isIn = [&](const char* service) {
        return Credentials(service, RemoteData(call.view).client).IsLogIn();
    };
    // With a service named, that one decides; without, being signed in to one of the known
    // services is enough.
    return {*call.param ? isIn(call.param) : std::ranges::any_of(Credentials::kServices, isIn)};
}

void Click_Command_CallBack_DownloadProvider_Login_Info(CommandCall& call) {
    TRemoteData& remote = RemoteData(call.view);
    // The views are told only when the check returns true, and with the remote data as the changed
    // element.
    if (remote.CheckProviderCredentials(call.param)) call.view.Datos_Modificados(&remote);
}

}  // namespace

CommandRows AccountCommands() {
    // The state of the sign-in row is constantly true in its first field and carries the login in
    // its second, while IsSignedIn puts the login into the first field for signing out.
    return {
        {CMD_SignIn, TABLE_AnyElement, Click_Command_Archivo_LoginPasswordInputBox},
        {CMD_SignInToMyDruvel, TABLE_Global, Click_Command_Vistas_Login_MyDruvel,
         [](const CommandCall& call) {
             return CommandState{true,
                                 Credentials(Credentials::kMyDruvel, RemoteData(call.view).client).IsLogIn()};
         }},
        {CMD_RegisterInMyDruvel, TABLE_Global, Click_Command_CallBack_MyDruvel_Register},
        {CMD_ForgottenPassword, TABLE_Global, Click_Command_CallBack_MyDruvel_RememberPassword},
        {CMD_SignOut, TABLE_AnyElement, Click_Command_Credentials_Logout, IsSignedIn},
        {CMD_CheckAccount, TABLE_Global, Click_Command_CallBack_DownloadProvider_Login_Info},
    };
}
