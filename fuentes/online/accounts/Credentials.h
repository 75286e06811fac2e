#pragma once
#include "online/remote/DownloadRemoteData.h"

// Signing in to one of the online services, and out of it: where its login is stored, and what to ask the
// user.
//
// Made for one command. Questions and windows are those of the root of the data tree. Main thread only.
class Credentials {
public:
    static constexpr char kDropbox[] = "Dropbox", kMyDruvel[] = "MyDruvel", kFriends[] = "Amigos";
    static constexpr const char* kServices[] = {kDropbox, kMyDruvel, kFriends};

    Credentials(const DString& service, const DownloadRemoteData& clients)
        : service_(service), clients_(clients) {}

    static DString GetLogin(const DString& service);  // as it is stored; "": none
    static bool SetLogin(const DString& service, const DString& login);
    bool IsLogIn() const;

    // Signs in to "MyDruvel" with what `answer`, that of the login window, carries, or with the stored
    // password. When that fails, the window opens and says why; `command` is what it posts then. True: the
    // user is signed in, or, with `later`, will be unless the service refuses.
    bool ServiceAuth(int command, const DString& answer, bool later = false);
    // With these options (TForm_LoginPasswordInputBox.h) beside the service's name.
    void OpenDialog(const DString& options) const;

    // With the answer of the login window. They tell how it went in a box, or in the login window.
    void Register(const DString& answer);
    void Forgot();

    // After a question. Without a service's name: out of each that the user is signed in to. False: he isn't.
    bool Logout();

private:
    bool IsSetUp() const;  // else it says which setting is missing
    void SaveLoginData(const DString& password, bool remember) const;
    void Refused(int command, const DString& options, const DString& error, bool retry) const;

    const DString service_;
    const DownloadRemoteData& clients_;
};
