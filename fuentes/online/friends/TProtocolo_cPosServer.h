#pragma once
#include <atomic>
#include <deque>
#include <mutex>

#include "base/threads/TThreadZKV.h"
#include "devices/TProtocolo.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "online/friends/TCPosClient.h"

class TFrMessage;
class TFriend;
class TFriends;
class TPuntVol;

// The friends service as the receiver of the third port, and the one way to it for the rest of the program.
//
// The port's thread polls: it logs in, carries out what is queued, tells where the user is and hears where
// his friends are. The "w" operations are the main thread's; they wait behind a wait window unless they are
// queued. What replies bring waits for TakeReplies, so that friends and messages change on the main thread
// only.
class TProtocolo_cPosServer : public TProtocolo {
public:
    static constexpr char kName[] = "Varno-Friends-cPosServer";
    static constexpr int kPortNumber = -103;  // in the port's settings
    enum Status : int { STATUS_Off = 1, STATUS_Connecting = 2, STATUS_Waiting = 3, STATUS_Error = 4 };

    TProtocolo_cPosServer();

    static TProtocolo_cPosServer& Get();  // that of the list of protocols

    Status GetStatus() const { return status_; }
    // appends "waiting 5 20": seconds since the change, and the success
    void GetStrStatus(DString& text) const;
    void Desconectado();  // the port has been closed; what was still to come is dropped
    void UpdateFriendsPtr() { TakeReplies(); }
    void TakeReplies();  // into the document's friends; the main thread's
    // the newest goes out with the next exchange, if there is any
    void Post_MyPosition(const TPuntVol& point);
    void ForgetMyPosition();  // the user has switched his GPS off: what hasn't gone stays here

    // A telephone number with a leading "00" gets its "+". The answer is a LoginKind.
    static int ValidateLoginString(DString& login, DString& error);

    bool wLogin(const DString& login, DString& error, int& errorNumber);
    bool wRegister(const DString& login, DString& error, int& errorNumber, const DString* code);
    bool wUnregister(int mode, DString& error);
    bool wRemoveFriend(const TFriend& person, DString& error);
    bool wCreateNewFriends(VectorS<TNewFriend>& wanted, DString& error);
    bool wCommitFriendsChanges(DString& error);
    bool wCreateInvitation(const DString& address, DString& text, DString& title, int& delivery,
                           DString& error);
    bool wCommitMyData(const OwnData& own, DString& error);
    bool wCommitMyIcon(const TStringNomFitx& picture, DString& error);
    int NextMessageId() { return nextMessageId_++; }
    int wSendMessage(const TFrMessage& message, bool now, DString& error);  // its local id; 0: it has failed
    bool wGetMessages(int friendId, int maximum, DString& error, bool now);
    void wSetMessagesStatusB(TFriend& person, int status);         // of all that he has sent; queued
    void SetMessageStatus(std::vector<int> messages, int status);  // the same for these
    bool wDeleteMessages(int friendId, DString& error);
    bool wShareFile(const TStringNomFitx& file, DString& error);
    bool wShareFileDelete(const TStringNomFitx& file, DString& error);
    bool wGetSharedFilesList(int friendId, TItemXML& list, DString& error);

    // ---- As a protocol ----
    bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool wait, TErrorPr& error,
                               TEventoGPSMonitor& monitor) override;
    void Fin_Pregunta_Datos_Actual() override;
    bool UsarPuertoSerie() override { return false; }
    bool Publico() override { return false; }
    bool Admites_MovingMap() override { return true; }
    bool Es_Protocolo_Servidor() override { return true; }

private:
    using Command = std::function<bool(TCPosClient& client, DString& error, TMonitorProc* monitor)>;

    // Now, behind the wait window. What the command finds out goes to `result` once it has ended.
    template <class Result>
    bool Run(const char* what, std::function<bool(TCPosClient&, Result&, DString&, TMonitorProc*)> command,
             Result& result, DString& error);
    bool Run(const char* what, Command command, DString& error);
    void Queue(Command command, bool wake);
    void Deliver(std::function<void(TFriends&)> change);  // to the main thread
    void Announce(FriendsNews news);
    bool Enter(const char* what, DString& error, int& errorNumber,
               std::function<bool(TCPosClient&, int&, DString&, TMonitorProc*)> command);

    // Of the port's thread
    bool LogIn(TErrorPr& error, TMonitorProc* monitor);
    bool Ejecuta_Comanda_Asincrona();
    void Exchange(TVecDatosGPSActual& fixes, TMonitorProc* monitor);
    void Lee_xFriends_datosGPS(TVecDatosGPSActual& fixes);
    void Wait(TMonitorProc* monitor);
    void SetStatus(Status status);

    TCPosClient client_;
    std::atomic<Status> status_ = STATUS_Off;
    std::atomic<unsigned> statusTick_, successTick_ = 0;
    std::atomic<bool> continuing_ = false;  // the last exchange belongs to this connection
    std::atomic<bool> polling_ = false;     // a port asks
    double lastUpdate_ = 0;                 // of the port's thread, as the next one
    int nextMessageId_ = 1;                 // of the main thread
    TEventZKV wake_;                        // ends the wait of a poll

    mutable std::mutex mutex_;  // for all that follows
    std::deque<Command> commands_;
    std::deque<std::function<void(TFriends&)>> replies_;
    std::optional<OwnPosition> position_;  // not sent yet
    std::vector<TDatosGPSActual> fixes_;   // where the friends are
};
