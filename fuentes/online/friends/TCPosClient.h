#pragma once
#include <functional>
#include <mutex>

#include "files/markup/TItemXML.h"
#include "online/friends/FriendsData.h"

class TMonitorProc;

// Talks with the friends service: one XML document each way over HTTP, within a session.
//
// It only talks and parses: what a reply brings goes to `deliver`, on the thread that asked, and from there
// to the main one. Any thread may ask, several at once. A request tries up to four times, a second apart,
// unless its monitor is cancelled; an expired session is renewed once. The answer tells whether the service
// has accepted; `error` then says why not.
class TCPosClient {
public:
    explicit TCPosClient(std::function<void(FriendsNews)> deliver) : deliver_(std::move(deliver)) {}

    static bool HasServer(DString& error);  // false: nobody runs the service at the host of the settings
    bool IsLoggedIn() const;
    DString Login() const;           // the telephone or e-mail of the last login
    bool HasUnreadMessages() const;  // that tGetMessages hasn't fetched yet
    void Desconectado();             // forgets the session

    bool tLogin(const DString& login, DString& error, int& errorNumber, TMonitorProc* monitor);
    // `code` null: the service is to send one.
    bool tRegister(const DString& login, const DString* code, DString& error, int& errorNumber,
                   TMonitorProc* monitor);
    bool tUnregister(int ownId, int mode, DString& error);

    // The regular exchange. `position` may be null; `continuing`: only what is new since the last one.
    bool Update(const OwnPosition* position, DString& error, TMonitorProc* monitor, bool continuing);

    struct Sharing {
        DString telephone;
        EFriendMode mode;
        double end;
        int notices;
    };
    bool tCommitFriendsChanges(const std::vector<Sharing>& changed, DString& error, TMonitorProc* monitor);
    bool tCreateNewFriends(VectorS<TNewFriend>& wanted, DString& error, TMonitorProc* monitor);
    bool tRemoveFriend(const DString& telephone, DString& error, TMonitorProc* monitor);
    bool tCreateInvitation(const DString& address, DString& text, DString& title, int& delivery,
                           DString& error, TMonitorProc* monitor);

    bool tCommitMyData(const OwnData& own, DString& error, TMonitorProc* monitor);
    bool tCommitMyIcon(const TStringNomFitx& picture, DString& error, TMonitorProc* monitor);

    bool tSendMessage(const OutgoingMessage& message, int& serverId, DString& error, TMonitorProc* monitor);
    // 0: of all; no limit
    bool tGetMessages(int friendId, int maximum, DString& error, TMonitorProc* monitor);
    bool tSetMessageStatus(const std::vector<int>& messages, int status, DString& error,
                           TMonitorProc* monitor);
    bool tDeleteMessages(int friendId, DString& error);

    enum ShareType : int { SHARE_File = 1, SHARE_OwnIcon = 2 };
    bool tGetSharedFilesList(int friendId, TItemXML& list, DString& error, TMonitorProc* monitor);
    bool tShareFile(const TStringNomFitx& file, ShareType type, DString& error, TMonitorProc* monitor);
    // by its address
    bool tShareFileDelete(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);

private:
    struct State {
        DString login;
        int session = 0;         // 0: none
        int messageCounter = 0;  // changes with every message
        int messagesRead = 0;    // the counter when they were last fetched
        int positionCounter = kFirstPositionCounter;
    };
    static constexpr int kFirstPositionCounter = 1;

    // The exchange itself; once more after a failure that may pass; within the session.
    bool TransRec(const DString& request, DString& reply, DString& error, TMonitorProc* monitor,
                  const TStringNomFitx& file);
    bool TransRecX(const TItemXML& request, TItemXML& reply, DString& error, TMonitorProc* monitor,
                   const TStringNomFitx& file = "");
    bool TransRecXs(TItemXML& request, TItemXML& reply, DString& error, TMonitorProc* monitor,
                    const TStringNomFitx& file = "");
    // ... and the service has accepted.
    bool Ask(TItemXML& request, TItemXML& reply, DString& error, TMonitorProc* monitor,
             const TStringNomFitx& file = "");

    bool Enter(TItemXML& request, const DString& login, DString& error, int& errorNumber,
               TMonitorProc* monitor);
    bool TrataRes_Login(const TItemXML& reply, const DString& login, DString& error, int& errorNumber);
    bool ReadFriendsAndMessages(const TItemXML& reply, DString& error, bool continuing = false);
    bool ShareAs(const char* name, const TStringNomFitx& file, ShareType type, DString& error,
                 TMonitorProc* monitor);

    State Now() const;
    void Change(const std::function<void(State&)>& change);

    const std::function<void(FriendsNews)> deliver_;
    mutable std::mutex mutex_;  // for the state
    std::mutex renewing_;       // held while an expired session is renewed
    State state_;
};

// "2.5,41.7" or with an altitude in metres; longitude first, on WGS 84. False: it isn't a place on earth, and
// the position stays as it was.
bool LeeCoordcPos(const DString& text, TPuntoCoord& position);
