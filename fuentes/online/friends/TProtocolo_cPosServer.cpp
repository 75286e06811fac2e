/*
 * Carries the traffic between the program and the friends service. Each round of the poll logs in
 * if need be, runs one queued command and, when it is due, exchanges positions and news; otherwise
 * it waits briefly. The functions that begin with w wrap a client call into a command, which
 * either runs while the caller waits or joins the queue. What the service tells goes through
 * Deliver into a list of changes, and TakeReplies applies them to TFriends on the main thread. The
 * mutex guards the queued commands, the undelivered changes, the user's latest position and the
 * friends' fixes.
 */
#include "online/friends/TProtocolo_cPosServer.h"

#include "base/Platform.h"
#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "devices/TListaProtocolos.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "online/friends/TFrMessage.h"
#include "online/friends/TFriendChat.h"
#include "online/friends/TFriends.h"
#include "settings/TConfig.h"
#include "tracks/TPuntVol.h"

namespace {

// Also the longest that a round idles: the poll then comes back to see whether the next exchange
// is due.
constexpr int kLongestWaitMs = 1000;
constexpr char kShortName[] = "Friends-c";

enum Warning : int { WARNING_Update = 41001, WARNING_Command = 41002 };

void Warn(Warning code, const DString& text) { Warning_VarnoGPS(code, text, 1); }

// The moving map reads the name from attribute 904, behind seven characters.
DString NameAttribute(DString name) {
    // The asterisk ends the attribute, so one within the name would cut it short: "Ana*B" becomes
    // "vvvvvvX904=Ana B*". A person without a name gets no attribute.
    for (const char reserved : {'*', '\r', '\n'}) name.Sustituye(reserved, ' ');
    return name.strlen() ? DString("vvvvvvX904=") << name << "*" : DString();
}

}  // namespace

TProtocolo_cPosServer::TProtocolo_cPosServer()
    : TProtocolo(kName, kShortName),
      client_([this](FriendsNews news) { Announce(std::move(news)); }),
      statusTick_(GetTickCount()) {}

// Created and entered in the list of protocols at the first call, so LProtocolos must exist by
// then. The list takes ownership; here just a reference is kept.
TProtocolo_cPosServer& TProtocolo_cPosServer::Get() {
    static auto& listed =
        static_cast<TProtocolo_cPosServer&>(LProtocolos->Anyade(std::make_unique<TProtocolo_cPosServer>()));
    return listed;
}

// ---- Status

void TProtocolo_cPosServer::SetStatus(Status status) {
    // Setting the same status again also restarts its clock.
    status_ = status;
    statusTick_ = GetTickCount();
}

// The names must stand in the order of the Status values. Two times may follow, the seconds in
// this status and those since the last success: "ERROR 2 65" failed two seconds ago and last
// succeeded 65 seconds ago. The unsigned difference stays right when the tick count wraps round.
void TProtocolo_cPosServer::GetStrStatus(DString& text) const {
    static constexpr const char* kNames[] = {"", "off", "connecting", "waiting", "ERROR"};
    const auto seconds = [](unsigned since) { return int((GetTickCount() - since) / 1000); };
    text << kNames[status_];
    if (status_ == STATUS_Off) return;
    text << " " << seconds(statusTick_);
    if (successTick_) text << " " << seconds(successTick_);
}

// With continuing_ off, the next round exchanges at once and its news counts as a fresh start. The
// position and the fixes go, so that they don't turn up in the next session. Queued commands stay;
// wUnregister drops those itself.
void TProtocolo_cPosServer::Desconectado() {
    SetStatus(STATUS_Off);
    continuing_ = false;
    client_.Desconectado();
    const std::lock_guard lock(mutex_);
    position_.reset();
    fixes_.clear();
}

// A number that is refused gets a second chance if it consists of digits and begins with 00:
// "0034555" is tried again as "+34555". The caller's login then keeps the new form, and the error
// is that of the second check.
int TProtocolo_cPosServer::ValidateLoginString(DString& login, DString& error) {
    constexpr std::string_view kDigits = "0123456789";
    const LoginKind kind = cPos_ValidateSMSemail(login, error);
    if (kind != LOGIN_Wrong || !login.View().starts_with("00") ||
        login.View().find_first_not_of(kDigits) != std::string_view::npos)
        return kind;
    login = DString("+") << login.SubString(2);
    error = "";
    return cPos_ValidateSMSemail(login, error);
}

// ---- To the main thread

void TProtocolo_cPosServer::Deliver(std::function<void(TFriends&)> change) {
    // The change isn't applied here, because TFriends belongs to the main thread. It waits in
    // line, and the order of arrival is kept.
    const std::lock_guard lock(mutex_);
    replies_.push_back(std::move(change));
}

void TProtocolo_cPosServer::TakeReplies() {
    std::deque<std::function<void(TFriends&)>> replies;
    {
        // The lock is held just for the swap, so a change may itself call Deliver or Queue, which
        // take the same lock. Without a document the changes are dropped.
        const std::lock_guard lock(mutex_);
        replies.swap(replies_);
    }
    TFriends* const friends = TFriends::Current();
    for (const auto& change : replies)
        if (friends) change(*friends);
}

void TProtocolo_cPosServer::Announce(FriendsNews news) {
    if (news.friends) {
        std::vector<TDatosGPSActual> fixes;
        for (const FriendRecord& each : *news.friends) {
            // A friend whose position isn't known gets no fix, but he still reaches TFriends with
            // the rest of the news.
            if (!each.position) continue;
            TDatosGPSActual& fix = fixes.emplace_back();
            fix.Protocolo = kShortName;
            fix.Estado = TDatosGPSActual::kDataReceived;
            fix.Valido = true;
            fix.Coord = *each.position;
            fix.Hora = TTempsUTC(each.positionTime.value_or(0));
            fix.Id_Movil = each.telephone;
            fix.friendId = each.id;
            fix.Atributos = NameAttribute(each.name);
        }
        // The new fixes replace the old ones as a whole, so someone who has left the list, or no
        // longer has a position, disappears from them. News without a list of friends leaves them
        // alone.
        const std::lock_guard lock(mutex_);
        fixes_ = std::move(fixes);
    }
    // A std::function must be copyable, hence the shared pointer; the news can be moved out of it
    // because each change runs once. The value of continuing_ is taken now, as it may have changed
    // by the time of delivery.
    Deliver([news = std::make_shared<FriendsNews>(std::move(news)), continuing = continuing_.load()](
                TFriends& friends) { friends.Merge(std::move(*news), continuing); });
}

// ---- The poll

bool TProtocolo_cPosServer::Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom&, bool,
                                                  TErrorPr& error, TEventoGPSMonitor& monitor) {
    // From here on Post_MyPosition accepts positions.
    polling_ = true;
    fixes.Ultimo().Protocolo = kShortName;
    const bool entering = !client_.IsLoggedIn();
    if (entering && !LogIn(error, monitor.Proc)) return false;

    // One command per round, ahead of the exchange. Having run one makes the exchange due, so its
    // effects are fetched without waiting for the period.
    const bool commanded = Ejecuta_Comanda_Asincrona();
    // From seconds to milliseconds: a setting of 30 gives 30000.
    const double period = Config->GPRS.GPRS_Sending_Timing * 1000.0;
    const bool due = entering || commanded || !continuing_ || client_.HasUnreadMessages() ||
                     GetTickCountAdvD() - lastUpdate_ > period;
    bool wait = !due;
    if (due) {
        Exchange(fixes, monitor.Proc);
        DString why;
        // Right after a login the unread messages are left to the next round, so that the friends
        // appear sooner. If fetching fails, the messages stay unread and would make the next round
        // due at once; the wait keeps the poll from spinning.
        wait = !entering && client_.HasUnreadMessages() && !client_.tGetMessages(0, 0, why, monitor.Proc);
    }
    if (wait) Wait(monitor.Proc);
    continuing_ = true;
    return true;
}

void TProtocolo_cPosServer::Fin_Pregunta_Datos_Actual() {
    // Positions are turned away first, then Desconectado clears the one that is still stored.
    polling_ = false;
    Desconectado();
}

bool TProtocolo_cPosServer::LogIn(TErrorPr& error, TMonitorProc* monitor) {
    const unsigned start = GetTickCount();
    DString why;
    int number = FRIENDS_Ok;
    // The monitor belongs to the caller, so it is registered just for the length of the login and
    // withdrawn on success and failure alike.
    TFriends::SetLoginMonitor(monitor);
    const bool done = client_.tLogin(Config->GPRS.GPRS_Sending_Email.d_str(), why, number, monitor);
    TFriends::SetLoginMonitor(nullptr);
    if (done) {
        const float seconds = float(GetTickCount() - start) / 1000;
        RegistraComun(DString("TProtocolo_cPosServer::Pregunta_Datos_Actual end login ok dt=") << seconds);
        return true;
    }
    // Takes its own copy of the error, so emptying it below doesn't affect what ErrorGrave is
    // told.
    Deliver([why, number](TFriends& friends) { friends.ErrorGrave(why, number); });
    if (number == FRIENDS_OtherDevice || number == FRIENDS_CodeNeeded) why = "";  // the window asks the user
    error = TErrorPr(true, why, TFriends::RetryText(number));
    error.serious = false;
    return false;
}

bool TProtocolo_cPosServer::Ejecuta_Comanda_Asincrona() {
    Command command;
    {
        // The command is taken out under the lock but runs without it: it may take long, and it
        // may call Deliver, which needs the lock.
        const std::lock_guard lock(mutex_);
        if (commands_.empty()) return false;
        command = std::move(commands_.front());
        commands_.pop_front();
    }
    TMonitorProc own;
    if (DString error; !command(client_, error, &own)) Warn(WARNING_Command, error);
    // True means that a command ran, even if it failed; the failure has been announced by the
    // warning.
    return true;
}

void TProtocolo_cPosServer::Exchange(TVecDatosGPSActual& fixes, TMonitorProc* monitor) {
    std::optional<OwnPosition> position;
    {
        const std::lock_guard lock(mutex_);
        // Taking the position out means that it is sent once. If no new one has come since, the
        // client gets null.
        position.swap(position_);
    }
    SetStatus(STATUS_Connecting);
    DString error;
    const bool done = client_.Update(position ? &*position : nullptr, error, monitor, continuing_);
    // Set after a failure as well, so that the period counts from the last attempt and not from
    // the last success.
    lastUpdate_ = GetTickCountAdvD();
    SetStatus(done ? STATUS_Waiting : STATUS_Error);
    if (done)
        successTick_ = GetTickCount();
    else if (!TMonitorProc::HayStop(monitor))
        Warn(WARNING_Update, error);
    // After a failed exchange the caller still gets the fixes known from before.
    Lee_xFriends_datosGPS(fixes);
}

void TProtocolo_cPosServer::Lee_xFriends_datosGPS(TVecDatosGPSActual& fixes) {
    const std::lock_guard lock(mutex_);
    // Hands out copies, as fixes_ has to serve the following rounds too.
    for (const TDatosGPSActual& fix : fixes_) fixes.Anyade(new TDatosGPSActual(fix));
}

// Sleeps until Queue or a cancelled monitor sets the event, or the time is up.
void TProtocolo_cPosServer::Wait(TMonitorProc* monitor) {
    if (!monitor) return void(wake_.WaitForSingleObject(kLongestWaitMs));
    const auto tell = [&](void (*function)(void*)) {
        const TMonitorProcCritSect lock;
        monitor->FuncCancel = function;
        monitor->CancelData = &wake_;
    };
    // The cancel function is installed before the stop is checked. A stop that came earlier is
    // seen by the check, and a later one sets the event; the other way round, one in between would
    // go unnoticed until the wait ran out.
    tell([](void* event) { static_cast<TEventZKV*>(event)->SetEvent(); });
    if (!monitor->HayStop()) wake_.WaitForSingleObject(kLongestWaitMs);
    // Takes the pointer to the event back out of the monitor, which isn't ours.
    tell(nullptr);
}

void TProtocolo_cPosServer::Post_MyPosition(const TPuntVol& point) {
    if (!polling_) return;
    const std::lock_guard lock(mutex_);
    // A newer position overwrites one that hasn't been sent yet.
    position_ = OwnPosition{point.Coord, TTempsUTC(point.Temps)};
    position_->place.alt = point.Altura();
}

void TProtocolo_cPosServer::ForgetMyPosition() {
    const std::lock_guard lock(mutex_);
    position_.reset();
}

// ---- Running commands

namespace {

// A command and what it finds out. A job that no longer responds is left alone with it.
template <class Result>
struct Job {
    std::function<bool(TCPosClient&, Result&, DString&, TMonitorProc*)> command;
    Result result;
    // Set after the command has returned; until then the result may still be written to and Run
    // must not read it.
    std::atomic<bool> ended = false;
};

// Links the plain function and data pointer that TProcesosLentos takes to a std::function that can
// capture things.
struct JobData : DeletableObject {
    std::function<bool(DString&, TMonitorProc*)> run;
    static bool Run(void* data, DString& error, TMonitorProc* monitor) {
        return static_cast<JobData*>(data)->run(error, monitor);
    }
};

}  // namespace

// Runs a command as a slow process while the caller waits for it. Job is shared between this call
// and the command, so if the wait ends first, the command still has somewhere to write and the
// caller's result stays as it was. What the command needs must therefore be captured by value.
template <class Result>
bool TProtocolo_cPosServer::Run(const char* what,
                                std::function<bool(TCPosClient&, Result&, DString&, TMonitorProc*)> command,
                                Result& result, DString& error) {
    const auto job = std::make_shared<Job<Result>>();
    job->command = std::move(command);
    // The result is input as well: the list of wanted friends, for instance, travels to the client
    // this way.
    job->result = result;
    auto data = std::make_unique<JobData>();
    data->run = [this, job](DString& why, TMonitorProc* monitor) {
        const bool done = job->command(client_, job->result, why, monitor);
        job->ended = true;
        return done;
    };
    TProcesosLentos process;
    process.Func = JobData::Run;
    // Both point to the same object: Datos is what the function gets, and Borrar passes on the
    // ownership. Hence get() has to come before release().
    process.Datos = data.get();
    process.Borrar = data.release();
    process.Texto = DString(PtrIdiomaDef->Menu[823]) << what;  // "Friends:"
    process.Titulo = PtrIdiomaDef->ProgramName();              // "VarnoGPS"
    const bool done = process.Ejecuta();
    error = process.Error;
    if (job->ended) result = std::move(job->result);
    // Applies what the command has delivered before the caller goes on, so that he finds TFriends
    // up to date. This ties Run to the main thread.
    TakeReplies();
    return done;
}

bool TProtocolo_cPosServer::Run(const char* what, Command command, DString& error) {
    struct Nothing {
    } nothing;
    return Run<Nothing>(
        what,
        [command = std::move(command)](TCPosClient& client, Nothing&, DString& why, TMonitorProc* monitor) {
            return command(client, why, monitor);
        },
        nothing, error);
}

void TProtocolo_cPosServer::Queue(Command command, bool wake) {
    {
        const std::lock_guard lock(mutex_);
        commands_.push_back(std::move(command));
    }
    // Comes after the command is in the queue, so the poll finds it on waking. Without the wake-up
    // it is found in a later round, once the wait has run out.
    if (wake) wake_.SetEvent();
}

// ---- Logging in

bool TProtocolo_cPosServer::Enter(const char* what, DString& error, int& errorNumber,
                                  std::function<bool(TCPosClient&, int&, DString&, TMonitorProc*)> command) {
    // The number goes into the job as its starting value, so it remains FRIENDS_Ok if the command
    // doesn't get to its end.
    errorNumber = FRIENDS_Ok;
    const bool done = Run<int>(what, std::move(command), errorNumber, error);
    SetStatus(done ? STATUS_Waiting : STATUS_Off);
    // A login that the service doesn't know no longer counts as configured.
    if (errorNumber == FRIENDS_UserUnknown) Config->GPRS.GPRS_Sending_Config_Ok = false;
    return done;
}

bool TProtocolo_cPosServer::wLogin(const DString& login, DString& error, int& errorNumber) {
    errorNumber = FRIENDS_Ok;
    // Connected under this very login already, so there is nothing to ask the service.
    if (status_ != STATUS_Off && client_.Login() == login) return true;
    return Enter(" Login", error, errorNumber,
                 [login](TCPosClient& client, int& number, DString& why, TMonitorProc* monitor) {
                     return client.tLogin(login, why, number, monitor);
                 });
}

bool TProtocolo_cPosServer::wRegister(const DString& login, DString& error, int& errorNumber,
                                      const DString* code) {
    // Copies the code, since the command may outlast the caller's pointer. Null remains distinct
    // from an empty code.
    const std::optional<DString> given = code ? std::optional(*code) : std::nullopt;
    return Enter(" Register", error, errorNumber,
                 [login, given](TCPosClient& client, int& number, DString& why, TMonitorProc* monitor) {
                     return client.tRegister(login, given ? &*given : nullptr, why, number, monitor);
                 });
}

bool TProtocolo_cPosServer::wUnregister(int mode, DString& error) {
    const TFriends* const friends = TFriends::Current();
    const bool done = Run(
        " Unregister",
        [id = friends ? friends->own.id : 0, mode](TCPosClient& client, DString& why, TMonitorProc*) {
            return client.tUnregister(id, mode, why);
        },
        error);
    // Happens whether or not the service agreed. Desconectado takes the lock itself, so the lock
    // below has to wait until it is done.
    Desconectado();
    const std::lock_guard lock(mutex_);
    commands_.clear();  // they were this user's
    return done;
}

// ---- Friends and own data

bool TProtocolo_cPosServer::wRemoveFriend(const TFriend& person, DString& error) {
    return Run(
        " RemoveFriend",
        [telephone = person.telephone](TCPosClient& client, DString& why, TMonitorProc* monitor) {
            return client.tRemoveFriend(telephone, why, monitor);
        },
        error);
}

// The client works on a copy of the list, which replaces the caller's once the command has ended,
// even if it failed.
bool TProtocolo_cPosServer::wCreateNewFriends(VectorS<TNewFriend>& wanted, DString& error) {
    return Run<VectorS<TNewFriend>>(
        " CreateNewFriend",
        [](TCPosClient& client, VectorS<TNewFriend>& list, DString& why, TMonitorProc* monitor) {
            return client.tCreateNewFriends(list, why, monitor);
        },
        wanted, error);
}

bool TProtocolo_cPosServer::wCommitFriendsChanges(DString& error) {
    // The settings of the changed friends are copied here, on the main thread, as the command must
    // not touch TFriends.
    std::vector<TCPosClient::Sharing> changed;
    if (TFriends* const friends = TFriends::Current())
        for (const TFriend& f : friends->Friends())
            if (f.Modificado()) changed.push_back({f.telephone, f.myMode, f.myModeEnd, f.notices});
    return Run(
        " CommitFriendsChanges",
        [changed](TCPosClient& client, DString& why, TMonitorProc* monitor) {
            return client.tCommitFriendsChanges(changed, why, monitor);
        },
        error);
}

bool TProtocolo_cPosServer::wCreateInvitation(const DString& address, DString& text, DString& title,
                                              int& delivery, DString& error) {
    struct Invitation {
        DString text, title;
        int delivery = 0;
    } made;
    const bool done = Run<Invitation>(
        " CreateInvitation",
        [address](TCPosClient& client, Invitation& i, DString& why, TMonitorProc* monitor) {
            return client.tCreateInvitation(address, i.text, i.title, i.delivery, why, monitor);
        },
        made, error);
    // Copied on failure too: if the command didn't end, the texts are empty and the delivery is 0.
    text = made.text, title = made.title, delivery = made.delivery;
    return done;
}

bool TProtocolo_cPosServer::wCommitMyData(const OwnData& own, DString& error) {
    return Run(
        " CommitMyData",
        [own](TCPosClient& client, DString& why, TMonitorProc* monitor) {
            return client.tCommitMyData(own, why, monitor);
        },
        error);
}

bool TProtocolo_cPosServer::wCommitMyIcon(const TStringNomFitx& picture, DString& error) {
    return Run(
        " CommitMyIcon",
        [picture](TCPosClient& client, DString& why, TMonitorProc* monitor) {
            return client.tCommitMyIcon(picture, why, monitor);
        },
        error);
}

// ---- Messages

int TProtocolo_cPosServer::wSendMessage(const TFrMessage& message, bool now, DString& error) {
    // A copy of what is to be sent, so that the command doesn't depend on the message object.
    const OutgoingMessage sent{message.localId, message.receiver, ETypeMsgFr(message.type), message.text,
                               message.attachment.local};
    Command command = [this, sent, now](TCPosClient& client, DString& why, TMonitorProc* monitor) {
        int id = 0;
        const bool done = client.tSendMessage(sent, id, why, monitor);
        // Reported for success and failure alike; the local number tells TFriends which message is
        // meant, and a failure before the service gave a number leaves the id at 0.
        Deliver([local = sent.localId, id, why, now](TFriends& friends) {
            friends.MessageSent(local, id, why, now);
        });
        return done;
    };
    // Whoever waits gets 0 on failure. A queued message returns its local number at once, and its
    // outcome follows through MessageSent.
    if (now) return Run("SendMessage", std::move(command), error) ? sent.localId : 0;
    Queue(std::move(command), true);
    return sent.localId;
}

bool TProtocolo_cPosServer::wGetMessages(int friendId, int maximum, DString& error, bool now) {
    Command command = [this, friendId, maximum](TCPosClient& client, DString& why, TMonitorProc* monitor) {
        const bool done = client.tGetMessages(friendId, maximum, why, monitor);
        if (!done) Deliver([friendId, why](TFriends& friends) { friends.MessagesFailed(friendId, why); });
        return done;
    };
    if (now) return Run(" GetMessages", std::move(command), error);
    Queue(std::move(command), true);
    // True just says that the request is in the queue; a later failure reaches TFriends through
    // MessagesFailed.
    return true;
}

void TProtocolo_cPosServer::SetMessageStatus(std::vector<int> messages, int status) {
    if (messages.empty()) return;
    Queue(
        [this, messages = std::move(messages), status](TCPosClient& client, DString& why,
                                                       TMonitorProc* monitor) {
            const bool done = client.tSetMessageStatus(messages, status, why, monitor);
            // Tells TFriends the outcome either way, so that it can settle what was pending.
            Deliver([messages, status, done](TFriends& friends) {
                friends.StatusConfirmed(messages, status, done);
            });
            return done;
        },
        false);
}

void TProtocolo_cPosServer::wSetMessagesStatusB(TFriend& person, int status) {
    if (!person.chat) return;
    std::vector<int> messages;
    for (int i = 0; i < person.chat->getNumMessages(); i++) {
        TFrMessage& message = person.chat->getMessage(i);
        // Passes over the user's own messages and those that have reached this status or are
        // already waiting for it.
        if (message.sender != person.id || message.status >= status || message.pendingStatus >= status)
            continue;
        // Noted before the service answers, so that another call in the meantime skips the message
        // instead of queueing it again.
        if (message.status >= MSG_Delivered) message.pendingStatus = status;
        if (message.serverId > 0) messages.push_back(message.serverId);
    }
    SetMessageStatus(std::move(messages), status);
}

bool TProtocolo_cPosServer::wDeleteMessages(int friendId, DString& error) {
    return Run(
        " DeleteMessages",
        [friendId](TCPosClient& client, DString& why, TMonitorProc*) {
            return client.tDeleteMessages(friendId, why);
        },
        error);
}

// ---- Files

bool TProtocolo_cPosServer::wShareFile(const TStringNomFitx& file, DString& error) {
    return Run(
        DString(" Sending file for share: ") << file.nom_fitx_ext(),
        [file](TCPosClient& client, DString& why, TMonitorProc* monitor) {
            return client.tShareFile(file, TCPosClient::SHARE_File, why, monitor);
        },
        error);
}

bool TProtocolo_cPosServer::wShareFileDelete(const TStringNomFitx& file, DString& error) {
    return Run(
        " ShareFileDelete",
        [file](TCPosClient& client, DString& why, TMonitorProc* monitor) {
            return client.tShareFileDelete(file, why, monitor);
        },
        error);
}

bool TProtocolo_cPosServer::wGetSharedFilesList(int friendId, TItemXML& list, DString& error) {
    // The command fills a list that it shares, not the caller's, which might be gone if the
    // command is left behind. The caller's list changes just on success, by the swap.
    std::shared_ptr<TItemXML> files = std::make_shared<TItemXML>();
    const bool done = Run(
        " GetSharedFilesList",
        [friendId, files](TCPosClient& client, DString& why, TMonitorProc* monitor) {
            return client.tGetSharedFilesList(friendId, *files, why, monitor);
        },
        error);
    if (done) list.Swap(*files);
    return done;
}
