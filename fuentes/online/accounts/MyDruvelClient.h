#pragma once
#include <chrono>
#include <functional>
#include <memory>

#include "base/DString.h"

class CJSON;
struct TDownloadData;

// The client of the account service "MyDruvel", and the session of who is signed in.
//
// Requests are enciphered with the key that the service has issued; docs/services.md has them. They show the
// wait window, and fail at once while host or key are missing. Main thread only.
class MyDruvelClient {
public:
    MyDruvelClient();
    ~MyDruvelClient();

    static bool HasNoServer(DString* reason);  // its host or key is still to be entered

    struct NewUser {
        DString login, password, name, surname;
        bool newsletter = false;
    };

    bool ClientAuth(const DString& user, const DString& password, DString& error);
    // The same in the background. `done` is called on the main thread, unless the client is gone by then.
    using Done = std::function<void(bool accepted, const DString& error)>;
    void ClientAuthLater(const DString& user, const DString& password, Done done);
    bool ReloginIfTimout(DString& error);  // asks nothing while the session lasts

    // `message`: what the service says to the user; may be empty.
    bool RegisterNewUser(const NewUser& user, DString& message, DString& error);
    bool ForgotNotification(const DString& user, DString& message, DString& error);

    bool IsLogIn() const { return sessionId_.strlen() > 0; }
    const DString& GetSessionId() const { return sessionId_; }
    const DString& GetToken() const { return token_; }
    void Logout();

private:
    struct Waiting;
    bool Prepare(TDownloadData& request, const DString& query, DString& error) const;
    bool GetResponse(const DString& query, const char* doing, CJSON& reply, DString& error) const;
    bool ClientAuthCheck(const CJSON& reply, DString& error);

    DString user_, password_;  // of the last login, for the next one
    DString sessionId_, token_;
    std::chrono::steady_clock::time_point sessionEnd_{};
    std::unique_ptr<Waiting> waiting_;  // the login in the background
};
