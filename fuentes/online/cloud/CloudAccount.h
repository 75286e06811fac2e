#pragma once
#include <memory>
#include <mutex>

#include "online/cloud/DropBoxClient.h"

class OnlineHost;

// The user's account at the cloud storage: its client, and the token that the settings keep between runs.
// The document has one (TRemoteData). Any thread may take the client; the rest asks the user.
class CloudAccount {
public:
    static constexpr char kService[] = "Dropbox";

    static bool IsLogIn();
    static bool ConfirmedLogout(const char* service);  // asks the user
    std::shared_ptr<DropBoxClient> Client();  // never null; a log-out doesn't take it from who uses it

    // Shows the service's page, and asks whether the user has agreed there. False without a text: he hasn't.
    bool ServiceAuth(OnlineHost& host, DString& error);
    bool Logout();  // after a question
    // Logs in when that is needed.
    bool SendFile(OnlineHost& host, const TStringNomFitx& file, DString& error);

private:
    void SaveLoginData(const DString& token, const DString& tokenSecret);

    std::mutex mutex_;
    std::shared_ptr<DropBoxClient> client_;
};
