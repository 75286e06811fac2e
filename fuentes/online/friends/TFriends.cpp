/*
 * Holds the friends, their messages and the user's own data, and keeps them in step with the
 * service. Requests go out through Service(); news comes in through Merge, which updates existing
 * objects in place and raises version counters when something has changed. People are reached
 * through a sorted list and through an index by id, which must change together. Whatever leaves
 * the collection passes through Retire, because views may still point to it. Until the first list
 * of friends has been merged, a placeholder stands in the tree and carries any error. The last
 * function is independent of this and sorts login texts into kinds.
 */
#include "online/friends/TFriends.h"

#include <algorithm>

#include "base/MessageBoxCodes.h"
#include "base/System.h"
#include "base/TAppIcon.h"
#include "base/TRegistra.h"
#include "base/threads/MainThread.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/SortElements.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "online/friends/TFriendChat.h"
#include "online/friends/TProtocolo_cPosServer.h"
#include "settings/TConfig.h"

namespace {

constexpr double kSmallestChange = 0.1;                // seconds
constexpr double kLongSilence = 1800, kJustNow = 300;  // ... after which somebody has come back

// The collection made last. The destructor clears it only if it is still its own, so one that is
// destroyed after its successor was made does no harm to it.
TFriends* current = nullptr;

TProtocolo_cPosServer& Service() { return TProtocolo_cPosServer::Get(); }

double UtcNow() {
    TTemps64_UTC now;
    now.Set_Ahora();
    return now;
}

// Tells whether the value differed, so that a caller can gather many fields with `|=`, which,
// unlike `||`, still copies the later ones after a first difference.
template <class T>
bool Change(T& member, const T& value) {
    if (member == value) return false;
    member = value;
    return true;
}

// `returned`: he was silent for long, and was heard of just now.
bool ChangeTime(double& member, const std::optional<double>& value, bool& returned) {
    // A time that wasn't sent, or that differs by a tenth of a second or less, is no news.
    if (!value || std::abs(*value - member) <= kSmallestChange) return false;
    // Must be judged before `member` is overwritten. Last heard of 40 minutes ago and now 2
    // minutes ago: 2400 > 1800 and 120 < 300, so he has returned. A member still at 0 counts as a
    // long silence too.
    returned |= UtcNow() - member > kLongSilence && UtcNow() - *value < kJustNow;
    member = *value;
    return true;
}

}  // namespace

TFriends::TFriends(TElementoGPS* parent, TDatos_VarnoGPS* document)
    : TElementoGPS(OBJ_Friends, parent), myself(this), document_(document), all_(this, kAllFriends) {
    nombre = PtrIdiomaDef->MovingMap[89];  // "Friends"
    bits.visible = bits.expandido = true;
    current = this;
}

TFriends::~TFriends() {
    if (current == this) current = nullptr;
    padre = nullptr;  // nobody is to be told of each of them
    for (TFriend& person : friends_) person.padre = nullptr;
}

// The document must have this collection already, and the cast doesn't check its type.
TFriends& TFriends::Of(TDatos_VarnoGPS& document) {
    return static_cast<TFriends&>(*document.Collection(OBJ_Friends));
}

TFriends* TFriends::Current() { return current; }

TControlFlota* TFriends::Fleet() const { return document_ ? &document_->Flota() : nullptr; }

// ---- In the data tree

int TFriends::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    // `children` may come with elements in it, so only those added here are counted.
    const int before = children.Numero();
    if (!loaded_) {
        if (loading_) children.Anyade(loading_.get());
        return children.Numero() - before;
    }
    // The initializer of a static runs once, so this is recorded at the first listing of a loaded
    // collection and not at later ones.
    static const bool kTold = (RegistraComun("TFriends::ObtenHijos_Adv is_connect"), true);
    (void)kTold;
    children.Anyade(&myself);
    for (TFriend& person : friends_) children.Anyade(person);
    return children.Numero() - before;
}

// Covers more than the tree shows: `all_` and the messages are found here too, though
// ObtenHijos_Adv doesn't list them.
bool TFriends::Busca_Elemento_GPS(const TElementoGPS& e) const {
    if (&e == this || &e == loading_.get() || myself.Busca_Elemento_GPS(e) || all_.Busca_Elemento_GPS(e))
        return true;
    for (const TFriend& person : friends_)
        if (person.Busca_Elemento_GPS(e)) return true;
    return std::ranges::any_of(messages_, [&](const auto& message) { return message.get() == &e; });
}

TDibIG* TFriends::GetIcon(int& index, TStringNomFitx& file) {
    constexpr int kFriendsIcon = 62;
    index = kFriendsIcon;
    file = "";
    return nullptr;
}

// Nothing is offered before the friends are loaded. With `kOfPage` only the message to all is
// added.
int TFriends::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    constexpr unsigned kOfPage = 0x40;
    if (!loaded_) return false;
    if (flags & CME_OnlyElement) return true;
    if (!(flags & kOfPage)) {
        menu.Anyade_Comanda(CMD_Properties);
        menu.Anyade_Comanda(CMD_AddFriend);
        TFriend::Anyade_Submenu_OrderBy(menu);
        menu.Anyade_Comanda(CMD_LeaveFriendsService);
        menu.Anyade_Comanda(CMD_DisconnectFromFriends);
    }
    menu.Anyade_Comanda(CMD_MessageToAllFriends);
    return true;
}

bool TFriends::SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                           bool submenu) const {
    // A negative position means that the text isn't there; such menus are left to the base class.
    if (options.strstr("+sortby") < 0) return TElementoGPS::SetMenuRaro(menu, title, options, submenu);
    TVectorComandas sorting(title, 1);
    TFriend::Anyade_Submenu_OrderBy(sorting);
    menu.Anyade(sorting, submenu);
    return true;
}

// ---- Connecting

static TMonitorProc* loginMonitor = nullptr;  // under the monitors' lock

// The monitor must be withdrawn with null before it is destroyed. LoginProgress uses it under the
// same lock, so it can't be withdrawn in the middle of a reading.
void TFriends::SetLoginMonitor(TMonitorProc* monitor) {
    const TMonitorProcCritSect lock;
    loginMonitor = monitor;
}

DString TFriends::LoginProgress() {
    const TMonitorProcCritSect lock;
    return loginMonitor ? loginMonitor->Texto_Proceso(true) : DString();
}

// An existing placeholder is used again; emptying its text turns it from an error back into one
// that is loading.
void TFriends::Set_vFriend_MessageLoadingFriends() {
    if (!loading_) loading_ = std::make_unique<TFriendLoading>(this);
    loading_->errorText = "";
}

// `loaded_` is set and `loading_` is null before Retire tells the views, so a view that lists the
// children at that moment gets the friends and not the old placeholder.
void TFriends::Finish_Loading() {
    loaded_ = true;
    Retire(std::exchange(loading_, nullptr));
}

// The result is a key made of a fixed word and the error number; empty means that a retry isn't
// offered.
DString TFriends::RetryText(int number) {
    const bool again =
        number == FRIENDS_OtherDevice || number == FRIENDS_CodeNeeded || number == FRIENDS_NotConfigured;
    return again ? DString("FriendsRetry") << number : DString();
}

// Shows the error on the placeholder, if there is one, and returns the key of the retry text. The
// stored login stops counting as valid for the errors that allow a retry and for an unknown user;
// other numbers leave it alone.
DString TFriends::ErrorGrave(const DString& error, int number) {
    if (loading_) {
        loading_->errorText = error;
        Post_DatosModificados(loading_.get());
    }
    const DString retry = RetryText(number);
    if (retry.strlen() || number == FRIENDS_UserUnknown) Config->GPRS.GPRS_Sending_Config_Ok = false;
    return retry;
}

// `loaded_` goes first, so that views told during Vacia don't list friends who are being removed.
// Vacia doesn't touch `own`.
void TFriends::Desconectado() {
    loaded_ = false;
    Vacia();
    Service().Desconectado();
}

// Views may still hold it, and are told.
void TFriends::Retire(std::unique_ptr<TElementoGPS> e) {
    // Without a document there is no garbage to wait in, and the element is destroyed on return.
    // Otherwise `release` hands it over, after PreDelete.
    if (!e || !document_) return;
    e->PreDelete();
    document_->garbage.Push(*e.release());
}

// The indexes hold bare pointers, so each is cleared before the objects it leads to are retired.
// `myself` and `all_` are members and are emptied, never retired.
void TFriends::Vacia() {
    friendById_.clear();
    while (friends_.Numero()) {
        std::unique_ptr<TFriend> person(friends_.Eliminado_Objeto(friends_.Numero() - 1));
        person->Vacia();
        Retire(std::move(person));
    }
    messageById_.clear();
    messageByLocalId_.clear();
    for (auto& message : std::exchange(messages_, {})) Retire(std::move(message));
    myself.Vacia();
    all_.Vacia();
    Retire(std::exchange(loading_, nullptr));
    newMessage_ = readMessage_ = returned_ = 0;
    failedMessages_.clear();
}

// ---- Friends

TFriend* TFriends::BuscaFriendMID(int id) {
    const auto found = friendById_.find(id);
    if (found != friendById_.end()) return found->second;
    return id == kAllFriends ? &all_ : id && id == own.id ? &myself : nullptr;
}

int TFriends::GetNumeroConnected() const {
    int connected = 0;
    for (const TFriend& person : friends_) connected += person.EstaConectado();
    return connected;
}

// Distances are measured from the stored point, or from the user if the settings say so and his
// place is known. If neither is filled in, SortBy gets null as its centre.
void TFriends::SortBy_Config() {
    constexpr int kUnsorted = -1, kAroundUser = 0;
    auto& how = Config->GPRS.SortOrder;
    if (how.Campo == kUnsorted) return;
    TPuntoCoord centre = how.Coords, user;
    if (how.KindPos == kAroundUser && GetCoordProximityCenter(user)) centre = user;
    SortBy(TEnumCampo(int(how.Campo)), how.Direction, centre.Rellenado() ? &centre : nullptr);
}

void TFriends::SortBy(TEnumCampo field, int direction, const TPuntoCoord* centre) {
    VectorP<TElementoGPS> sorted(friends_.Numero(), 10, false);
    for (TFriend& person : friends_) sorted.Anyade(person);
    Sort_VectorP_ElementosGPS(sorted, field, direction, centre);
    // Must let go of the friends without destroying them: the same objects are put back in their
    // new order, and the index by id goes on pointing to them.
    friends_.Vacia(false);
    for (TElementoGPS& person : sorted) friends_.Anyade(static_cast<TFriend&>(person));
}

// MergeFriends only marks those who are gone; they stay listed until this call. It runs from the
// back, so a removal doesn't shift the places still to be visited.
void TFriends::Purge() {
    for (int i = friends_.Numero() - 1; i >= 0; i--) {
        if (!friends_[i].missing) continue;
        std::unique_ptr<TFriend> person(friends_.Eliminado_Objeto(i));
        friendById_.erase(person->id);
        person->Vacia();
        Retire(std::move(person));
    }
}

// Sorting comes last, because MergeFriends puts newcomers at the end of the list.
void TFriends::UpdateWithServer() {
    Service().TakeReplies();
    SortBy_Config();
}

bool TFriends::CommitToServer(DString& error) {
    if (!Service().wCommitFriendsChanges(error)) return false;
    for (TFriend& person : friends_) person.TeGuarde();
    return true;
}

bool TFriends::CreateNewFriends(VectorS<TNewFriend>& wanted, DString& error) {
    const bool done = Service().wCreateNewFriends(wanted, error);
    if (done) UpdateWithServer();
    return done;
}

// The friend isn't taken out directly: the service's new list no longer names him, which marks him
// as missing, and Purge then retires him. After success the caller shouldn't go on using `person`.
bool TFriends::Remove(TFriend& person, DString& error) {
    if (!Service().wRemoveFriend(person, error)) return false;
    UpdateWithServer();
    Purge();
    return true;
}

// On success `text` is filled only if the user has to pass the invitation on himself. When it goes
// by mail, `text` is left as it was and the mail window is opened.
bool TFriends::SendInvitation(const DString& address, DString& error, DString& text) {
    constexpr int kByMail = 2;
    DString invitation, title;
    int delivery = 0;
    if (!Service().wCreateInvitation(address, invitation, title, delivery, error)) return false;
    // "Send this text to your friend:"
    const DString byHand = DString(PtrIdiomaDef->Menu[841]) << "\r\n\r\n" << invitation;
    if (delivery != kByMail) return text = byHand, true;
    // The text is captured by value, since the callback may run after this function has returned;
    // the message box is moved to the main thread.
    Mac_SendMailFull("", address, title, invitation, [byHand] {
        RunOnMainThread(
            [byHand] { ElemsIO.MessageBoxIO(byHand, PtrIdiomaDef->ProgramName(), MB_Information); });
    });
    return true;
}

// With a mode of 0 or less the service isn't asked, and only the data kept here is forgotten.
// Otherwise each failure returns before the settings are erased, so the address is still there for
// another attempt.
bool TFriends::Unregister(int mode, DString& error) {
    if (mode > 0 && !own.id) {  // only a login tells it
        int number = FRIENDS_Ok;
        Service().Desconectado();
        if (!Service().wLogin(Config->GPRS.GPRS_Sending_Email.d_str(), error, number)) return false;
    }
    if (mode > 0 && !Service().wUnregister(mode, error)) return false;
    Config->GPRS.GPRS_Sending_Email = "";
    Config->GPRS.GPRS_Sending_Config_Ok = false;
    own = {};
    TAppIcon::SetBadgeNumber(0);
    return true;
}

// ---- The user's own data

bool TFriends::CommitOwn(OwnData changed, DString& error) {
    if (!Service().wCommitMyData(changed, error)) return false;
    own = std::move(changed);
    return true;
}

bool TFriends::SetMyFaceBookUserName(const DString& name, DString& error) {
    // An unchanged name costs no request, but an empty one is sent even if there was none before.
    if (own.socialName.strlen() && own.socialName == name) return true;
    OwnData changed = own;
    changed.socialName = name;
    return CommitOwn(std::move(changed), error);
}

bool TFriends::SetInternationalTelCode(const DString& code, DString& error) {
    OwnData changed = own;
    changed.internationalCode = code;
    return CommitOwn(std::move(changed), error);
}

// ---- Files

bool TFriends::ShareFile(const TStringNomFitx& file, DString& error) {
    const int before = own.sharedFiles;
    if (!Service().wShareFile(file, error)) return false;
    // With 4 files before, a reply that already told 5 is left alone; if the number is still 4, it
    // is raised here. Without the comparison the file could be counted twice.
    if (own.sharedFiles == before) own.sharedFiles++;  // the service hasn't told the new number
    myself.sharedFiles = own.sharedFiles;
    Post_DatosModificados(&myself);
    return true;
}

bool TFriends::StopShareFile(const TStringNomFitx& file, DString& error) {
    const int before = own.sharedFiles;
    if (!Service().wShareFileDelete(file, error)) return false;
    // The test of `before` keeps the number from falling below 0.
    if (own.sharedFiles == before && before) own.sharedFiles--;
    myself.DidStopShareFile(file);
    Post_DatosModificados(&myself);
    return true;
}

// ---- What the service has told

void TFriends::Merge(FriendsNews news, bool continuing) {
    if (news.own) own = std::move(*news.own);
    myself.id = own.id;
    myself.sharedFiles = own.sharedFiles;
    if (!IsShown()) return;  // the user has disconnected meanwhile
    if (news.friends) MergeFriends(std::move(*news.friends), continuing);
    if (news.messages) {
        MergeMessages(std::move(*news.messages));
        ActuChats(news.messagesWith);
        messagesVersion++;
    }
}

// Everybody is marked as missing, and the list then clears the mark of those it names. If 1, 2 and
// 3 were known and the list names 2, 3 and 4, then 4 is created, 1 stays marked, and
// `friendsVersion` rises by one, however many changes there were. `loaded_` has to be read before
// Finish_Loading sets it.
void TFriends::MergeFriends(std::vector<FriendRecord> list, bool continuing) {
    bool listChanged = !loaded_;  // even an empty one is news
    for (TFriend& person : friends_) person.missing = true;
    for (const FriendRecord& record : list) {
        // An unknown id makes a null entry in the index, which is filled through this reference.
        TFriend*& person = friendById_[record.id];
        if (!person) {
            person = new TFriend(this, record.id);
            friends_.Anyade(person);
            listChanged = true;
        }
        person->missing = false;
        listChanged |= Take(*person, record, continuing);
    }
    for (const TFriend& person : friends_) listChanged |= person.missing;
    friendsVersion += listChanged;
    Finish_Loading();
    DString unimportant;
    // that has failed before
    for (TFriend& person : friends_)
        if (person.chat && !person.messagesAsked) person.GetChat(unimportant);
}

// Returns whether the list would look different. Movement is kept apart: it raises
// `positionsVersion` and isn't part of the result, so a friend who only moves doesn't count as a
// change of the list.
bool TFriends::Take(TFriend& person, const FriendRecord& record, bool continuing) {
    bool changed = Change(person.telephone, record.telephone);
    changed |= Change<DString>(person.nombre, record.name);
    changed |= Change(person.hisMode, record.hisMode);
    changed |= Change(person.myMode, record.myMode);
    changed |= Change(person.myModeEnd, record.myModeEnd);
    changed |= Change(person.socialName, record.socialName);
    changed |= Change(person.description, record.description);
    changed |= Change(person.unread, record.unread);
    changed |= Change(person.sharedFiles, record.sharedFiles);
    changed |= Change(person.notices, record.notices);
    // A negative distance means that none was told, and the former one is kept.
    if (record.distance >= 0) changed |= Change(person.serverDistance, record.distance);
    if (Change(person.icon, record.icon)) person.ResetDib(), changed = true;

    // Taken without a comparison; it is the times below that decide whether he has moved.
    if (record.position) person.position = *record.position;
    bool returned = false, moved = ChangeTime(person.positionTime, record.positionTime, returned);
    moved |= ChangeTime(person.connectionTime, record.connectionTime, returned);
    if (returned) returned_ = person.id;
    // A log is appended only when the news continues what came before.
    if (continuing && record.trackLog.strlen()) moved |= person.AppendTrackLog(record.trackLog);
    positionsVersion += moved;
    return changed;
}

// Reports each return once, as the id is reset on reading. An id is kept and not a pointer,
// because he may have been purged meanwhile; the result is then null.
TFriend* TFriends::TakeReturnedFriend() {
    const int id = std::exchange(returned_, 0);
    return id ? BuscaFriendMID(id) : nullptr;
}

// ---- Pictures

TDibIGyMask* TFriends::GetDibStatus(StatusCell cell) {
    // The first request cuts the whole strip into square cells: at 20 pixels each, cell 3 spans x
    // 60 to 80. If the strip can't be loaded the cells stay empty, and the next call tries again.
    if (!statusCells_[cell]) {
        const TDibIGyMask* const strip = CacheBMP->Carga_DIB_symbols_internal("FriendsStatus.png");
        if (!strip) return nullptr;
        // Converted as a copy, which leaves the cache's picture unchanged.
        TDibIGyMask whole = *strip;
        whole.ConvertDIB_Bits(32);
        const int size = whole.Width() / CELL_Count;
        for (int i = 0; i < CELL_Count; i++) {
            auto& part = statusCells_[size_t(i)] = std::make_unique<TDibIGyMask>();
            whole.Copia_Trozo(*part, {i * size, 0, (i + 1) * size, size});
            part->nom_fitx = DString("dibStatus") << i;
        }
    }
    return statusCells_[cell].get();
}

// ---- Login texts

LoginKind cPos_ValidateSMSemail(const DString& text, DString& error) {
    constexpr size_t kShortest = 5, kLongestOther = 60;
    const std::string_view login = text.View();
    const auto fail = [&](const DString& why) {
        error = why;
        return LOGIN_Wrong;
    };
    if (login.empty()) return fail("Error, null tel/email");
    if (login.starts_with("fb/")) return LOGIN_Social;
    if (login.size() < kShortest) return fail("Error, tel/email too short");
    if (login[0] == '+' && login.find_first_not_of("0123456789", 1) == login.npos) return LOGIN_Telephone;
    const size_t at = login.find('@', 1), dot = login.find('.', std::min(at, login.size()));
    if (at != login.npos && dot != login.npos && dot < login.size() - 2) return LOGIN_Email;
    if (login[0] == '<' || login[0] == 'i' || (login[0] == 'a' && login.size() > kLongestOther))
        return LOGIN_Other;
    return fail(
        DString("Type a phone number or an email. Phone numbers should start with + and the international "
                "code. (")
        << text << ")");
}
