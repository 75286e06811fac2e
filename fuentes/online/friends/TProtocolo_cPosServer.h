#pragma once
#include <atomic>
#include <deque>
#include <mutex>

#include "base/threads/TThreadZKV.h"
#include "devices/TProtocolo.h"
#include "online/friends/TCPosClient.h"

class TFrMessage;
class TFriend;

// The friends service as the receiver of the third port, and the one way to it for the rest of the program.
//
// The port's thread polls: it logs in, carries out what is queued, tells where the user is and hears where his
// friends are. The "w" operations are the main thread's; they wait behind a wait window unless they are queued.
// What replies bring waits for TakeReplies, so that friends and messages change on the main thread only.
class TProtocolo_cPosServer : public TProtocolo {
public:
    static constexpr char kName[] = "Varno-Friends-cPosServer";
    static constexpr int kPortNumber = -103;  // in the port's settings
    enum Status : int { STATUS_Off = 1, STATUS_Connecting = 2, STATUS_Waiting = 3, STATUS_Error = 4 };

    TProtocolo_cPosServer();
    ~TProtocolo_cPosServer() override;

    static TProtocolo_cPosServer& Get();  // that of the list of protocols

    Status GetStatus() const { return status_; }
    void GetStrStatus(DString& text) const;  // appends "waiting 5 20": seconds since the change, and the success
    void Desconectado();                     // the port has been closed; what was still to come is dropped
    void UpdateFriendsPtr() { TakeReplies(); }
    void TakeReplies();  // into the document's friends; the main thread's
    void Post_MyPosition(const TPuntVol& point);  // the newest goes out with the next exchange, if there is any

    // A telephone number with a leading "00" gets its "+". The answer is a LoginKind.
    static int ValidateLoginString(DString& login, DString& error);

    bool wLogin(const DString& login, DString& error, int& errorNumber);
    bool wRegister(const DString& login, DString& error, int& errorNumber, const DString* code);
    bool wUnregister(int mode, DString& error);
    bool wRemoveFriend(const TFriend& person, DString& error);
    bool wCreateNewFriends(VectorS<TNewFriend>& wanted, DString& error);
    bool wCommitFriendsChanges(DString& error);
    bool wCreateInvitation(const DString& address, DString& text, DString& title, int& delivery, DString& error);
    bool wCommitMyData(const OwnData& own, DString& error);
    bool wCommitMyIcon(const TStringNomFitx& picture, DString& error);
    int NextMessageId() { return nextMessageId_++; }
    int wSendMessage(const TFrMessage& message, bool now, DString& error);  // its local id; 0: it has failed
    bool wGetMessages(int friendId, int maximum, DString& error, bool now);
    void wSetMessagesStatusB(TFriend& person, int status);        // of all that he has sent; queued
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

    struct Job;
    bool Run(const char* what, Command command, DString& error);  // now, behind the wait window
    void Queue(Command command, bool wake);
    bool Ejecuta_Comanda_Asincrona();
    void Deliver(std::function<void()> change);  // to the main thread
    void SetStatus(Status status);
    void Exchange(TVecDatosGPSActual& fixes, TMonitorProc* monitor);

    TCPosClient client_;
    std::atomic<Status> status_ = STATUS_Off;
    std::atomic<unsigned> statusTick_, successTick_ = 0;
    std::atomic<bool> continuing_ = false, polling_ = false;
    double lastUpdate_ = 0;
    int nextMessageId_ = 1;

    std::mutex mutex_;  // for all that follows
    std::deque<Command> commands_;
    std::deque<std::function<void()>> replies_;
    std::unique_ptr<TPuntVol> position_;  // the user's, not sent yet
    TEventZKV wake_;
};
