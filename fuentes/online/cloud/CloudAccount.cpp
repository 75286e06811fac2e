/*
 * Keeps one shared client for the saved token pair and drops it whenever the pair changes. A login
 * runs on a temporary client and reaches the settings only after its last step, so one that is
 * broken off leaves pair and client as they were. The mutex isn't held during questions or
 * transfers.
 */
#include "online/cloud/CloudAccount.h"

#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "online/OnlineHost.h"
#include "settings/TConfig.h"

static bool Confirmed(const char* question) {
    return ElemsIO.MessageBoxIO(question, PtrIdiomaDef->ProgramName(), MB_YesNo | MB_Question) == ANSWER_Yes;
}

bool CloudAccount::ConfirmedLogout(const char* service) {
    return Confirmed(DString(service) << "\n\n" << PtrIdiomaDef->Menu[981]);  // "Do you want to sign out?"
}

bool CloudAccount::IsLogIn() {
    return Config->General.DropBoxToken.d_str().strlen() &&
           Config->General.DropBoxSecretToken.d_str().strlen();
}

std::shared_ptr<DropBoxClient> CloudAccount::Client() {
    const std::lock_guard lock(mutex_);
    if (!client_)
        client_ = std::make_shared<DropBoxClient>(Config->General.DropBoxToken.d_str(),
                                                  Config->General.DropBoxSecretToken.d_str());
    return client_;
}

void CloudAccount::SaveLoginData(const DString& token, const DString& tokenSecret) {
    const std::lock_guard lock(mutex_);
    Config->General.DropBoxToken = token;
    Config->General.DropBoxSecretToken = tokenSecret;
    // Drops only this object's share: a transfer that still holds the old client ends with the old
    // token, and the next Client() builds one from the new pair.
    client_.reset();
}

// With a client of its own: a request token that the user doesn't confirm is no login.
bool CloudAccount::ServiceAuth(OnlineHost& host, DString& error) {
    DropBoxClient applicant("", "");
    DString token, secret, page;
    if (!applicant.ClientAuth(token, secret, error)) return false;
    applicant.GetAuthorizeUrl(page);
    host.ShowWebPage(page);
    if (!Confirmed(PtrIdiomaDef->Menu[1206])) return false;  // "Have you authorised the program?"
    // The applicant signs this with the request token from ClientAuth, so one object must take all
    // the steps.
    if (!applicant.GetAccessToken(token, secret, error)) return false;
    SaveLoginData(token, secret);
    return true;
}

bool CloudAccount::Logout() {
    if (!ConfirmedLogout(kService)) return false;
    SaveLoginData("", "");
    return true;
}

bool CloudAccount::SendFile(OnlineHost& host, const TStringNomFitx& file, DString& error) {
    const auto client = Client();
    if (client->SendFile(file, error)) return true;
    // Only a missing or refused authorisation leads to a login and a second try. Client() is asked
    // again, as ServiceAuth has dropped the one held here.
    return client->Unauthorised() && ServiceAuth(host, error) && Client()->SendFile(file, error);
}
