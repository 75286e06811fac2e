/*
 * Represents a friend in the data tree: it ranks and describes him by distance and silence, offers
 * his menus and children, and hands his messages and changes to the service. The root is found
 * through `padre` and his mobile through the fleet, both looked up at each use, since either may
 * be missing. The chat and the node of shared files are made on first need and live until Vacia or
 * the end of the friend. The user himself and the line shown while loading are variants with their
 * own menu or description.
 */
#include "online/friends/TFriend.h"

#include "base/TAppIcon.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "online/friends/TFriendChat.h"
#include "online/friends/TFriends.h"
#include "online/friends/TManagerFilesFriend.h"
#include "online/friends/TProtocolo_cPosServer.h"

namespace {

constexpr double kConnectedSeconds = 300, kHour = 3600;
// 400 days; the next limit, in seconds, is 100 days.
constexpr double kOldestPositionHours = 9600;
constexpr double kForgottenSeconds = 100 * 24 * kHour;
constexpr int kFirstMessages = 10;  // of a talk

// Places of context menus.
constexpr auto MENU_Page = EFlagsContextMenuElemGPS(0x40), MENU_Map = EFlagsContextMenuElemGPS(0x200);

double UtcNow() {
    TTemps64_UTC now;
    now.Set_Ahora();
    return now;
}

}  // namespace

TFriend::TFriend(TFriends* root, int id, Kind kind) : TElementoGPS(OBJ_Friend, root), id(id), kind(kind) {
    nombre = "aFriend";
    bits.visible = true;
}

// Defined here because deleting the chat and the files node needs their complete types.
TFriend::~TFriend() = default;

void TFriend::Vacia() {
    // The mobile stays with the fleet and is only deactivated. Pointers obtained from GetChat or
    // ObtenHijos_Adv to the chat and the files node are invalid after this.
    if (TDatosMovilMovingMap* mobile = Mobile()) mobile->fleet.Desactivate(mobile);
    chat.reset();
    files_.reset();
    ResetDib();
    treeIcon_.reset();
    icon = "";
}

// Null while the friend hangs under no TFriends.
TFriends* TFriend::GetFriends() const { return dynamic_cast<TFriends*>(padre); }

DString TFriend::GetName() {
    DString name;
    Nom__Elemento(name);
    return name;
}

void TFriend::Nom__Elemento(DString& name) {
    if (id == kAllFriends)
        name = PtrIdiomaDef->Menu[800];  // "Message to all friends"
    else
        name = nombre.strlen() ? DString(nombre) : telephone;
}

// ---- When and where

double TFriend::LastTime() const {
    constexpr double kUnknown = 1;  // or below
    // A connection time of 1 or less counts as none, and the position's time stands alone. With
    // 6000 and 5000 the answer is 6000.
    return connectionTime > kUnknown ? std::max(connectionTime, positionTime) : positionTime;
}

bool TFriend::EstaConectado() const { return UtcNow() - LastTime() < kConnectedSeconds; }

bool TFriend::ZoomToEnabled() const {
    // Whole hours count: a position 9599.9 hours old still passes, one of 9600 doesn't.
    return hisMode >= SHARE_On &&
           std::floor(std::round(UtcNow() - positionTime) / kHour) < kOldestPositionHours;
}

float TFriend::GetDistance() {
    TPuntoCoord centre;
    // The order matters: `centre` is filled by the second condition and tested by the third.
    // Without both places the service's own figure serves, where a negative one means unknown.
    const bool known = position.Rellenado() && GetCoordProximityCenter(centre) && centre.Rellenado();
    return known ? float(Distancia(centre, position, DIST_Normal)) : float(serverDistance);
}

// Requests and unread messages come first, then who was heard of last.
float TFriend::GetValorSortDefault() const {
    constexpr double kSilence0 = 1000, kLast = 999, kForRequest = 600, kForMessages = 300;
    // Lower comes first. After 50 seconds of silence a friend has 1050, with unread messages 750,
    // with a request 450, with both 150. The cap of 999 keeps even a long silent one ahead of all
    // without either, who start at 1000.
    double value = std::max(0.0, UtcNow() - LastTime()) + kSilence0;
    if (myMode == SHARE_Asked) value = std::min(value - kForRequest, kLast);
    if (unread) value = std::min(value - kForMessages, kLast);
    return float(value);
}

bool TFriend::GetElemTime(TTempsUTC& t) {
    t = TTempsUTC(connectionTime);
    return t.Es_Valido();
}

bool TFriend::GetCoordsView(int, TPuntoCoord& p, float&, bool&, float&, EPreferedPosView& place, int,
                            float&) {
    if (!ZoomToEnabled()) return false;
    p = position;
    place = POSV_Centre;
    return true;
}

TDatosMovilMovingMapFriend* TFriend::Mobile() const {
    const TFriends* const friends = GetFriends();
    TControlFlota* const fleet = friends ? friends->Fleet() : nullptr;
    // The telephone is the key in the fleet, so only a real friend who has one can be found; a
    // mobile of another class counts as none.
    return fleet && kind == KIND_Friend && telephone.strlen()
               ? dynamic_cast<TDatosMovilMovingMapFriend*>(fleet->Busca_Movil_Id(telephone))
               : nullptr;
}

bool TFriend::AppendTrackLog(const DString& log) {
    TDatosMovilMovingMapFriend* const mobile = Mobile();
    return mobile && mobile->AppendTrackLog(log);
}

// ---- The service

void TFriend::TeModifique(TeModifiqueParam*) { bits.modificado = true; }

bool TFriend::CommitToServer(DString& error) {
    // Marked before sending, so the change stays marked if the service refuses. Without a root
    // there is nothing to send to, and the answer is true.
    TeModifique();
    TFriends* const friends = GetFriends();
    return !friends || friends->CommitToServer(error);
}

TFriendChat* TFriend::GetChat(DString& error) {
    TFriends* const friends = GetFriends();
    // Only the first call asks the service. The flag goes up before the request, so that a call
    // arriving meanwhile doesn't ask again, and comes down on failure so that the next one
    // retries.
    const bool first = friends && !std::exchange(messagesAsked, true);
    if (first && !friends->LeeMensajes(id, kFirstMessages, error, false)) {
        messagesAsked = false;
        return nullptr;
    }
    if (!chat) chat = std::make_unique<TFriendChat>(*this);
    if (friends) friends->SyncMsgChat(*this);
    // After the sync, so that the placeholder joins a chat that already has its known messages.
    if (first) chat->PutLoadingMsg();
    return chat.get();
}

TFrMessage* TFriend::wSendMessage(const DString& text, ETypeMsgFr type, const TStringNomFitx& file,
                                  DString& error) {
    TFriends* const friends = GetFriends();
    if (!friends) return nullptr;
    auto& service = TProtocolo_cPosServer::Get();
    // The message exists in TFriends before it is sent, under a local number and with server id 0.
    // A null answer therefore reports the failure, but nothing here removes the message.
    TFrMessage& message = friends->CreaMensajeEnviandoID0(service.NextMessageId(), text, type, id);
    message.status = MSG_Sending;
    message.time.Set_Ahora();
    message.attachment.local = file;
    message.attachment.name = file.nom_fitx_ext();
    const bool now = id == kAllFriends || file.strlen();
    return service.wSendMessage(message, now, error) ? &message : nullptr;
}

void TFriend::ResetPendingMessages() {
    // Without an open chat nothing has been seen, so the messages stay unread.
    if (chat && unread > 0) TProtocolo_cPosServer::Get().wSetMessagesStatusB(*this, MSG_Read);
}

// ---- In the data tree

bool TFriend::Retorna_Descripcion_Listas(DString& text) {
    text = "";
    // Zero is a distance worth showing; the margin only keeps out the negative values that mean
    // unknown.
    if (const float distance = GetDistance(); distance > -0.1f) {
        TValCampo value(distance, "", nullptr);
        TParamsRetValCampo how{.con_unidad = true, .lists = true};
        Prepara_String_Campo(CAMPO_WaypointDistance, value, how);
        text << value.texto << "   ";
    }
    // At least one second, even if his time is ahead of this clock. After 100 days the span is
    // dropped.
    if (const double silence = std::max(1.0, UtcNow() - LastTime()); silence < kForgottenSeconds) {
        DString span;
        TDifTemps(silence).A_str_Simple(span);
        if (text.strlen()) text << " ";
        text << span << "   ";
    }
    text << description;
    return true;
}

// Looks for the same things as ObtenHijos_Adv, without creating the files node.
bool TFriend::TieneHijos() const {
    const TDatosMovilMovingMapFriend* const mobile = Mobile();
    return sharedFiles || (mobile && mobile->Track_Grabacion);
}

int TFriend::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    // The list may already hold other elements, so the answer counts just those added. The friend
    // keeps ownership of the files node.
    const int before = children.Numero();
    if (TDatosMovilMovingMapFriend* mobile = Mobile(); mobile && mobile->Track_Grabacion)
        children.Anyade(static_cast<TVolGPS*>(mobile->Track_Grabacion));
    if (sharedFiles > 0) {
        if (!files_) files_ = std::make_unique<TManagerFilesFriend>(*this);
        children.Anyade(files_.get());
    }
    return children.Numero() - before;
}

// Searches only what has already been made; it creates neither chat nor files node.
bool TFriend::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == this || (chat && chat->Busca_Elemento_GPS(e)) || (files_ && files_->Busca_Elemento_GPS(e));
}

bool TFriend::Aceptas_Drag(TElementoGPS& e, bool) {
    return kind == KIND_Friend && e.Tipo() != OBJ_ElevationModel && e.Tipo() != OBJ_Map;
}

// ---- Menus

static void Add(TVectorComandas& menu, std::initializer_list<TComandasVarnoGPS> commands) {
    for (const TComandasVarnoGPS command : commands) menu.Anyade_Comanda(command);
}

int TFriend::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    // Decides on the commands that need a recent, shared position. Below, the first flag that
    // matches wins, so the order of the tests counts.
    const bool onMap = ZoomToEnabled();
    if (flags & CME_OnlyElement2) {
        menu.Anyade_Comanda(unread > 0 ? CMD_Chat : CMD_Properties, true);
    } else if (flags & MENU_Map) {
        Add(menu, {CMD_ZoomToThisPoint, CMD_Properties});
    } else if (flags & CME_OnlyElement) {
        Add(menu, {CMD_RemoveFriend, CMD_Chat});
    } else if (flags & MENU_Page) {
        menu.Anyade_Comanda(CMD_ConnectWithFriends, false, nullptr, "0");
        Add(menu, {CMD_AddFriend, CMD_Properties, CMD_Chat});
        if (onMap) menu.Anyade_Comanda(CMD_ZoomToElement);
    } else {
        if (onMap) menu.Anyade_Comanda(CMD_ZoomToElement);
        Add(menu, {CMD_Properties, CMD_RemoveFriend, CMD_Chat, CMD_DeleteAllMessages, CMD_SendMessage,
                   CMD_SendAppointment});
        if (onMap) Add(menu, {CMD_AnchorHere, CMD_NavigateToFriend});
    }
    return true;
}

void TFriend::Anyade_Submenu_OrderBy(TVectorComandas& menu) {
    TCampos fields;
    for (const TEnumCampo field :
         {CAMPO_WaypointDistance, CAMPO_FleetTimeSinceLastPosition, CAMPO_ShownName, CAMPO_EmptyCell})
        fields.Anyade(field);
    menu.Anyade_Submenu_Sort(fields);
}

int TFriendMyself::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    if (flags & CME_OnlyElement2) return menu.Anyade_Comanda(CMD_Properties, true), true;
    // No menu of his own on the map or as a single element.
    if (flags & (MENU_Map | CME_OnlyElement)) return false;
    if (flags & MENU_Page) {
        menu.Anyade_Comanda(CMD_ConnectWithFriends, false, nullptr, "0");
        Add(menu, {CMD_AddFriend, CMD_Properties});
    } else {
        Add(menu,
            {CMD_Properties, CMD_LeaveFriendsService, CMD_DisconnectFromFriends, CMD_MessageToAllFriends});
    }
    return true;
}

void TFriendMyself::DidStopShareFile(const TStringNomFitx& file) {
    // Needs a TFriends above, which holds the current count. The list changes only if it has been
    // opened.
    sharedFiles = GetFriends()->own.sharedFiles;
    if (files_) files_->Elimina(file);
}

// ---- The placeholder

TFriendLoading::TFriendLoading(TFriends* root) : TFriend(root, 0, KIND_Loading) {
    // Its kind keeps Mobile from searching the fleet for it.
    nombre = PtrIdiomaDef->Menu[784];  // "Loading..."
}

bool TFriendLoading::Retorna_Descripcion_Listas(DString& text) {
    // Takes the place of distance and silence: the error once there is one, until then the
    // progress of the login.
    text = isError() ? errorText : TFriends::LoginProgress();
    return true;
}
