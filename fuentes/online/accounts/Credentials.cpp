#include "online/accounts/Credentials.h"

#include "commands/Commands.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "online/OnlineHost.h"
#include "online/accounts/MyDruvelClient.h"
#include "online/accounts/SlashText.h"
#include "online/cloud/CloudAccount.h"
#include "settings/TConfig.h"

static DString Message(const DString& text) { return DString(" /msg=") << SlashValue(text) << kSlashEnd; }

DString Credentials::GetLogin(const DString& service) {
    if (service == kDropbox) return Config->General.DropBoxUser.d_str();
    if (service == kMyDruvel) return Config->General.MyDruvelUser.d_str();
    if (service == kFriends) return Config->GPRS.GPRS_Sending_Email.d_str();
    return {};
}

bool Credentials::SetLogin(const DString& service, const DString& login) {
    if (service == kDropbox) return Config->General.DropBoxUser = login, true;
    if (service == kMyDruvel) return Config->General.MyDruvelUser = login, true;
    return false;
}

bool Credentials::IsLogIn() const {
    if (service_ == kDropbox) return CloudAccount::IsLogIn();
    if (service_ == kMyDruvel) return clients_.Account().IsLogIn();
    return service_ == kFriends && GetLogin(service_).strlen() && Config->GPRS.GPRS_Sending_Config_Ok;
}

// ---- Signing in

bool Credentials::IsSetUp() const {
    DString missing;
    if (!MyDruvelClient::HasNoServer(&missing)) return true;
    ElemsIO.MessageBoxIO(missing, PtrIdiomaDef->ProgramName(), MB_Error);
    return false;
}

void Credentials::SaveLoginData(const DString& password, bool remember) const {
    auto& settings = Config->General;
    settings.MyDruvelRemember = remember;
    if (!remember) return;
    settings.MyDruvelPass = password;
    settings.MyDruvelToken = clients_.Account().GetToken();
}

void Credentials::OpenDialog(const DString& options) const {
    if (service_ == kMyDruvel) Config->General.MyDruvelPass = "";
    if (OnlineHost* host = clients_.Host())
        host->PostCommand(CMD_SignIn, DString(options) << " /service=" << service_ << " ");
}

void Credentials::Refused(int command, const DString& options, const DString& error, bool retry) const {
    DString all = options;
    all << " /command=" << command << " /showNewRegister:" << CMD_RegisterInMyDruvel
        << " /showRememberPassword:" << CMD_ForgottenPassword;
    // "The login or the password is wrong."
    if (retry || error.strlen()) all << Message(error.strlen() ? error : "{H548}") << " /retryUserLogin=1";
    OpenDialog(all);
}

bool Credentials::ServiceAuth(int command, const DString& answer, bool later) {
    if (service_ != kMyDruvel || !IsSetUp()) return false;
    const DString typed = SlashParam(answer, "/pwd=");
    const bool remember =
        typed.strlen() ? answer.GetParam("/remember=", " ").atoi() : Config->General.MyDruvelRemember;
    const DString password = typed.strlen() ? typed : Config->General.MyDruvelPass.d_str();
    MyDruvelClient& client = clients_.Account();
    const auto answered = [self = *this, command, password, remember, retry = typed.strlen() > 0](
                              bool accepted, const DString& error) {
        accepted ? self.SaveLoginData(password, remember) : self.Refused(command, "", error, retry);
    };
    if (later && password.strlen())
        return client.ClientAuthLater(GetLogin(service_), password, answered), true;
    DString error;
    const bool accepted = client.ClientAuth(GetLogin(service_), password, error);
    answered(accepted, error);
    return accepted;
}

// ---- Registering

void Credentials::Register(const DString& answer) {
    if (!IsSetUp()) return;
    const MyDruvelClient::NewUser user{
        GetLogin(service_), SlashParam(answer, "/pwd="), SlashParam(answer, "/name=", kSlashEnd),
        SlashParam(answer, "/surname=", kSlashEnd), answer.GetParam("/newsletter=", " ").atoi() != 0};
    MyDruvelClient& client = clients_.Account();
    DString message, error;
    if (client.RegisterNewUser(user, message, error) && client.ClientAuth(user.login, user.password, error)) {
        SaveLoginData(user.password, answer.GetParam("/remember=", " ").atoi());
        // "Your account has been created, and you are signed in."
        ElemsIO.MessageBoxIO(message.strlen() ? message.c_str() : PtrIdiomaDef->Menu[941],
                             PtrIdiomaDef->ProgramName(), MB_Information);
        return;
    }
    DString options;
    options << " /name=" << SlashValue(user.name) << kSlashEnd << " /surname=" << SlashValue(user.surname)
            << kSlashEnd << " /newsletter=" << user.newsletter << " /retryNewRegister=1";
    Refused(CMD_SignInToMyDruvel, options, error, true);
}

void Credentials::Forgot() {
    if (!IsSetUp()) return;
    DString message, error;
    const bool sent = clients_.Account().ForgotNotification(GetLogin(service_), message, error);
    const DString text = sent ? message : error;
    // "The password has been sent to your e-mail...", "The password can't be sent."
    Refused(CMD_SignInToMyDruvel, "", text.strlen() ? text : sent ? "{H942}" : "{H943}", true);
}

// ---- Signing out

bool Credentials::Logout() {
    if (!service_.strlen()) {
        bool any = false;
        for (const char* service : kServices)
            if (Credentials each(service, clients_); each.IsLogIn()) any |= each.Logout();
        return any;
    }
    if (service_ == kDropbox) return clients_.Cloud().Logout();
    if (service_ == kFriends) {
        if (OnlineHost* host = clients_.Host()) host->PostCommand(CMD_LeaveFriendsService, "");
        return true;
    }
    if (service_ != kMyDruvel || !CloudAccount::ConfirmedLogout(kMyDruvel)) return false;
    for (TCryptStringConfig* secret : {&Config->General.MyDruvelToken, &Config->General.MyDruvelSecretToken,
                                       &Config->General.MyDruvelPass})
        *secret = "";
    clients_.Account().Logout();
    return true;
}
