#include "online/friends/TCPosClient.h"

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "net/TInternetZKV.h"
#include "net/http/HttpTransfer.h"
#include "online/friends/FriendsReplies.h"
#include "settings/HostSettings.h"
#include "settings/MachineId.h"
#include "settings/TConfig.h"

namespace {

constexpr bool kAttribute = true;
constexpr int kTries = 4, kPauseMs = 1000;
constexpr int kLongestInAddress = 1023;  // characters of a request; longer ones are uploaded
constexpr int kLargestIcon = 400000;     // bytes
constexpr int kReducedIcon = 1000;       // pixels
constexpr char kUnreadable[] = "Format xml error reading response from AMIGOS server";

enum Warning : int {
    WARNING_SessionExpired = 42002,
    WARNING_LoginAgainFailed = 42003,
    WARNING_IconNotReduced = 42005,
    WARNING_UnreadableReply = 42007,
};

void Warn(Warning code, const DString& text) { Warning_VarnoGPS(code, text, 1); }

// Byte for byte, with its transparency, but without texts, times and places. False: it is no PNG file.
bool CopyPngPixels(const TStringNomFitx& source, const TStringNomFitx& target) {
    constexpr std::string_view kSignature = "\x89PNG\r\n\x1a\n";
    constexpr size_t kAround = 12;  // length, kind and checksum of a chunk
    constexpr std::string_view kLook[] = {"IHDR", "PLTE", "IDAT", "IEND", "tRNS",
                                          "gAMA", "cHRM", "sRGB", "iCCP"};
    TFicheroZKV input, output;
    DString text;
    if (!input.Abre(source, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) return false;
    input.Lee_Todo_Str(text);
    const std::string_view bytes = text.View();
    if (!bytes.starts_with(kSignature)) return false;
    std::string kept(kSignature);
    for (size_t at = kSignature.size(); at + kAround <= bytes.size();) {
        size_t length = 0;
        for (const char byte : bytes.substr(at, 4)) length = length << 8 | uint8_t(byte);
        const std::string_view kind = bytes.substr(at + 4, 4);
        if (length > bytes.size() - at - kAround) return false;
        if (std::ranges::count(kLook, kind)) kept += bytes.substr(at, length + kAround);
        at += length + kAround;
    }
    return output.Abre(target, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary) &&
           output.PonTokenBin(kept.data(), int64_t(kept.size())) && output.CierraEx();
}

TTempsUTC UtcNow() {
    TTempsUTC now;
    now.Set_Ahora();
    return now;
}

// Only this user can read it; it goes with this object.
struct TemporaryFile {
    explicit TemporaryFile(const char* extension) : name(GestorArchivosTemporales.Nuevo(extension)) {}
    TemporaryFile(const TemporaryFile&) = delete;
    ~TemporaryFile() { GestorArchivosTemporales.Fin(name); }
    const TStringNomFitx name;
};

// ---- Parts of requests

void AddSoftwareHardareData(TItemXML& parent) {
    DString version, machine;
    GetSWVersion(version, true);
    Obten_ID_Maquina(machine, false, Config->Registro.MachineIDType);
    TItemXML& software = *parent.NewItem("Software");
    software.AddStr("soft", PtrIdiomaDef->ProgramName(), kAttribute);  // "VarnoGPS"
    software.AddStr("ver", version, kAttribute);
    software.AddInt("lang", Config->General.num_idioma, kAttribute);
    TItemXML& hardware = *parent.NewItem("Hardware");
    hardware.AddStr("devid", machine, kAttribute);
    hardware.AddStr("ptf", GetPlatformName(), kAttribute);
    if (const DString token = Config->GPRS.GPRS_iOS_pushToken.d_str(); token.strlen())
        hardware.AddStr("iOStokPush", token, kAttribute);
}

// Asks for the list of friends; positionCounter 0: for all of it.
void AddFriendsUpdate(TItemXML& request, int positionCounter = 0) {
    TItemXML& update = *request.NewItem("FriendsUpdate");
    update.AddTempsX("timeC", UtcNow(), kAttribute);
    update.AddInt("posCounter", positionCounter, kAttribute);
}

// A new element in the request, below `parent`.
TItemXML& Under(TItemXML& request, const char* parent, const char* name) {
    return *request.NewItem(parent)->NewItem(name);
}

bool DescribeFile(TItemXML& item, const TStringNomFitx& file, DString& error) {
    unsigned crc = 0;
    if (!file.FileCrc32(crc)) {
        error.Dsprintf("Error reading the file %s", file.nom_fitx_ext().c_str());
        return false;
    }
    item.AddInt("Size", int(TFitxUtils::Tamanyo_Archivo_b(file)), kAttribute);
    item.AddIntHex("crc", crc, kAttribute);
    return true;
}

// Whether the service has done what it was asked for.
bool Accepted(const TItemXML& reply, DString& error) {
    int number = FRIENDS_Ok;
    error = reply["error"];
    if (!ReadNumber(reply, "nerror", number)) error = kUnreadable;
    if (number == FRIENDS_Ok || error.strlen()) return !error.strlen();
    error << "nerror=" << number;
    if (number == FRIENDS_SessionExpired) error << " => Session not valid";
    if (number == FRIENDS_UserUnknown) error << " => User unknown";
    return false;
}

DString AddressOfService() { return HostAddress(Config->GPRS.GPRS_Friends_Sending_Host__.d_str()); }

DString Silence(const DString& why) {
    const DString host = HostOf(AddressOfService());
    if (why.View().find(host.View()) != std::string_view::npos) return why;  // it tells it all
    DString text = PtrIdiomaDef->DudazUZI[21008];  // "The friends' server %s doesn't answer:"
    text.Sustituye("%s", host);
    return text << " " << why;
}

}  // namespace

bool TCPosClient::HasServer(DString& error) {
    const DString address = AddressOfService();
    if (address.strlen()) return !LeadsNowhere(HostOf(address), &error);
    error = DString(PtrIdiomaDef->DudazUZI[21006])  // "No server is set up for the friends."
            << ' ' << NameServerIn(WithSettingsFile("[GPRS] GPRS_Friends_Sending_Host__"));
    return false;
}

// ---- The state

TCPosClient::State TCPosClient::Now() const {
    const std::lock_guard lock(mutex_);
    return state_;
}

void TCPosClient::Change(const std::function<void(State&)>& change) {
    const std::lock_guard lock(mutex_);
    change(state_);
}

bool TCPosClient::IsLoggedIn() const { return Now().session != 0; }
DString TCPosClient::Login() const { return Now().login; }

bool TCPosClient::HasUnreadMessages() const {
    const State now = Now();
    return now.messageCounter != now.messagesRead;
}

void TCPosClient::Desconectado() {
    Change([](State& s) {
        s.session = s.messagesRead = 0;
        s.positionCounter = kFirstPositionCounter;
    });
}

// ---- Exchanges

bool TCPosClient::TransRec(const DString& request, DString& reply, DString& error, TMonitorProc* monitor,
                           const TStringNomFitx& file) {
    DString coded;
    String_to_Cod5Str(request, coded);
    const DString base = AddressOfService() << "/zizozori?xml=";
    TInternetZKV client;
    if (file.strlen())
        return client.Sube_Fichero_HTTP(DString(base) << coded << "&a=1", file, "", "", reply, error,
                                        monitor);
    if (coded.strlen() <= kLongestInAddress)
        return client.DescargaHTTP_ZKV_Str(DString(base) << coded << "&a=1", reply, error, monitor);

    const TemporaryFile large("txt");
    TFicheroZKV text;
    if (!text.Abre(large.name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary) ||
        !text.PonTokenBin(coded.c_str(), coded.strlen()) || !text.CierraEx()) {
        error = "cPos internal error in large TX command";
        return false;
    }
    return client.Sube_Fichero_HTTP(DString(base) << "POST&a=1", large.name, "", "", reply, error, monitor);
}

bool TCPosClient::TransRecX(const TItemXML& request, TItemXML& reply, DString& error, TMonitorProc* monitor,
                            const TStringNomFitx& file) {
    if (!HasServer(error)) return false;
    TGestorXML xml;
    xml.Header = false;
    DString sent, received;
    if (!xml.Guarda_aStr(sent, request, error)) return false;
    for (int tries = 1; error = "", !TransRec(sent, received, error, monitor, file); tries++) {
        if (TMonitorProc::HayStop(monitor)) return false;
        if (tries == kTries) return Fail(error, Silence(error));
        if (monitor) monitor->Position = tries, monitor->Numero = kTries - 1;
        if (!TMonitorProc::Sleep(monitor, kPauseMs)) return false;
    }
    if (!received.strlen()) {
        error = "No response from TCPosClient::TransRec";
        return false;
    }
    reply.Vacia();
    if (xml.Lee_Str(received, reply, error)) return true;
    reply.Vacia();
    if (received.View().starts_with("error=")) {
        error = received;
    } else {  // without the reply, which may hold a session
        Warn(WARNING_UnreadableReply, DString("Err TCPosClient::TransRecX err=") << error);
        error = kUnreadable;
    }
    return false;
}

bool TCPosClient::TransRecXs(TItemXML& request, TItemXML& reply, DString& error, TMonitorProc* monitor,
                             const TStringNomFitx& file) {
    const State before = Now();
    request.AddInt("sid", before.session, kAttribute, 0);
    if (!TransRecX(request, reply, error, monitor, file)) return false;
    int number = FRIENDS_Ok;
    if (!ReadNumber(reply, "nerror", number) || number != FRIENDS_SessionExpired || !before.login.strlen())
        return true;

    {  // another thread may have found out, too
        const std::lock_guard lock(renewing_);
        if (Now().session == before.session) {
            Warn(WARNING_SessionExpired, "cPos Session caducada.");
            int why = 0;
            if (!tLogin(before.login, error, why, monitor)) {
                Warn(WARNING_LoginAgainFailed, DString("cPos fallo Login tras sesion caducada. ") << error);
                return false;
            }
        }
    }
    const int session = Now().session;
    if (!session) return true;  // disconnected meanwhile
    request[0].Value.itoa(session);
    error = "";
    return TransRecX(request, reply, error, monitor, file);
}

bool TCPosClient::Ask(TItemXML& request, TItemXML& reply, DString& error, TMonitorProc* monitor,
                      const TStringNomFitx& file) {
    return TransRecXs(request, reply, error, monitor, file) && Accepted(reply, error);
}

// ---- Logging in

bool TCPosClient::tLogin(const DString& login, DString& error, int& errorNumber, TMonitorProc* monitor) {
    TItemXML request("tx");
    TItemXML& entry = *request.NewItem("Login");
    entry.AddStr("tel", login, kAttribute);
    AddSoftwareHardareData(entry);
    return Enter(request, login, error, errorNumber, monitor);
}

bool TCPosClient::tRegister(const DString& login, const DString* code, DString& error, int& errorNumber,
                            TMonitorProc* monitor) {
    TItemXML request("tx");
    TItemXML& entry = *request.NewItem("Register");
    entry.AddStr("tel", login, kAttribute);
    if (code)
        entry.AddStr("valCode", *code, kAttribute);
    else
        entry.AddInt("sendValCode", 1, kAttribute);
    AddSoftwareHardareData(entry);
    return Enter(request, login, error, errorNumber, monitor);
}

bool TCPosClient::Enter(TItemXML& request, const DString& login, DString& error, int& errorNumber,
                        TMonitorProc* monitor) {
    errorNumber = FRIENDS_Ok;
    AddFriendsUpdate(request);
    TItemXML reply;
    return TransRecX(request, reply, error, monitor) && TrataRes_Login(reply, login, error, errorNumber);
}

bool TCPosClient::TrataRes_Login(const TItemXML& reply, const DString& login, DString& error,
                                 int& errorNumber) {
    Change([&](State& s) { s.login = login; });
    int session = 0;
    const bool readable = ReadNumber(reply, "nerror", errorNumber) && ReadNumber(reply, "sid", session);
    bool accepted = Accepted(reply, error);
    if (!readable) accepted = false, error = kUnreadable;
    if (accepted && !session) accepted = false, error = "Error in Login response, no sid, no error";
    if (accepted && ReadFriendsAndMessages(reply, error)) {
        Change([&](State& s) { s.session = session; });
        return true;
    }
    RegistraComun("Cancelamos tras casque en LOGIN, hacemos tel=NULL ");
    return false;
}

bool TCPosClient::tUnregister(int ownId, int mode, DString& error) {
    if (ownId < 1) {
        error = "TCPosClient::tUnregister, err mid";
        return false;
    }
    TItemXML request("tx"), reply;
    TItemXML& leaving = *request.NewItem("Unregister");
    leaving.AddInt("mid", ownId, kAttribute);
    leaving.AddInt("mode", mode, kAttribute);
    AddSoftwareHardareData(leaving);
    return TransRecX(request, reply, error, nullptr) && Accepted(reply, error);
}

// ---- What replies bring

bool TCPosClient::ReadFriendsAndMessages(const TItemXML& reply, DString& error, bool continuing) {
    FriendsNews news;
    bool good = true;
    if (const TItemXML* item = reply.Busca_Item("MyData")) good = ReadMyData(*item, news.own.emplace());
    int positionCounter = 0, messageCounter = Now().messageCounter;
    if (const TItemXML* item = reply.Busca_Item("Friends"))
        good = good && ReadNumber(*item, "posCounter", positionCounter) &&
               ReadFriends(*item, news.friends.emplace());
    if (const TItemXML* item = reply.Busca_Item("Messages"))
        good = good && ReadNumber(*item, "msgCounter", messageCounter);
    if (!good) {
        error = kUnreadable;
        return false;
    }
    Change([&](State& s) {
        s.messageCounter = messageCounter;
        if (continuing && news.friends) s.positionCounter = positionCounter;
    });
    if (news.own || news.friends) deliver_(std::move(news));
    return true;
}

bool TCPosClient::Update(const OwnPosition* position, DString& error, TMonitorProc* monitor,
                         bool continuing) {
    constexpr int kWgs84 = 0, kInternalDatum = -1;
    TItemXML request("tx"), reply;
    if (position) {
        TPuntoCoord place = position->place;
        place.Convierte_Datum(kInternalDatum, kWgs84);
        TItemXML& item = *request.NewItem("MyPosition");
        item.AddStr("pos", DString().Dsprintf("%08f,%08f,%01f", place.Lon(), place.Lat(), double(place.alt)),
                    kAttribute);
        item.AddTempsX("time", position->time, kAttribute);
    }
    AddFriendsUpdate(request, continuing ? Now().positionCounter : 0);
    return Ask(request, reply, error, monitor) && ReadFriendsAndMessages(reply, error, continuing);
}

// ---- Friends

bool TCPosClient::tCommitFriendsChanges(const std::vector<Sharing>& changed, DString& error,
                                        TMonitorProc* monitor) {
    TItemXML request("tx"), reply;
    TItemXML& commit = *request.NewItem("FriendsCommit");
    for (const Sharing& each : changed) {
        TItemXML& item = *commit.NewItem("Friend");
        item.AddStr("tel", each.telephone, kAttribute);
        item.AddInt("modeM", each.mode, kAttribute);
        if (each.end >= 1) item.AddTempsX("modeM_timeEnd", TTempsUTC(each.end), kAttribute);
        item.AddInt("maskNotify", each.notices, kAttribute);
    }
    AddFriendsUpdate(request);
    return Ask(request, reply, error, monitor) && ReadFriendsAndMessages(reply, error);
}

bool TCPosClient::tCreateNewFriends(VectorS<TNewFriend>& wanted, DString& error, TMonitorProc* monitor) {
    enum Form : int { FORM_One = 1, FORM_Several = 2 };
    const bool one = wanted.Numero() == 1;
    TItemXML request("tx"), reply;
    TItemXML& commit = *request.NewItem("FriendsCommit");
    for (const TNewFriend& each : wanted) {
        TItemXML& item = *commit.NewItem("NewFriend");
        item.AddStr("tel", each.telephone, kAttribute);
        item.AddInt("v", one ? FORM_One : FORM_Several, kAttribute);
    }
    AddFriendsUpdate(request);
    if (!TransRecXs(request, reply, error, monitor)) return false;

    const auto read = [](const TItemXML& answer, const char* errorName, TNewFriend& of) {
        if (*answer["telModif"]) of.telephone = answer["telModif"];
        of.error = answer[errorName];
        return ReadNumber(answer, "mid", of.id) && ReadNumber(answer, "nerror", of.errorNumber);
    };
    bool good = true;
    if (one) {
        TNewFriend& only = wanted[0];
        only.errorNumber = TNewFriend::Added;
        good = read(reply, "error", only);
        if (good && !Accepted(reply, error)) return false;
        const TItemXML* const added = reply.Busca_Item("NewFriend");
        good = good && added && ReadNumber(*added, "mid", only.id);
    } else {
        if (int number = 0; ReadNumber(reply, "nerror", number) && number == FRIENDS_SessionExpired)
            return Accepted(reply, error);
        for (int i = 0; i < reply.Numero(); i++) {
            if (!(reply[i].Nombre == "NewFriend")) continue;
            for (TNewFriend& each : wanted)
                if (each.telephone == reply[i]["tel"]) {
                    good = good && read(reply[i], "strErr", each);
                    break;
                }
        }
    }
    if (!good) error = kUnreadable;
    return good && ReadFriendsAndMessages(reply, error);
}

bool TCPosClient::tRemoveFriend(const DString& telephone, DString& error, TMonitorProc* monitor) {
    TItemXML request("tx"), reply;
    Under(request, "FriendsCommit", "RemoveFriend").AddStr("tel", telephone, kAttribute);
    AddFriendsUpdate(request);
    return Ask(request, reply, error, monitor) && ReadFriendsAndMessages(reply, error);
}

bool TCPosClient::tCreateInvitation(const DString& address, DString& text, DString& title, int& delivery,
                                    DString& error, TMonitorProc* monitor) {
    TItemXML request("tx"), reply;
    TItemXML& wanted = *request.NewItem("CreateInvitation");
    wanted.AddStr("tel", address, kAttribute);
    wanted.AddInt("lang", Config->General.num_idioma, kAttribute);
    if (!Ask(request, reply, error, monitor)) return false;
    const TItemXML* const invitation = reply.Busca_Item("CreateInvitation");
    if (!invitation || !ReadNumber(*invitation, "type", delivery)) {
        error = invitation ? kUnreadable : "no RxInvitation";
        return false;
    }
    text = (*invitation)["msg"];
    title = (*invitation)["title"];
    return true;
}

// ---- The user's own data

bool TCPosClient::tCommitMyData(const OwnData& own, DString& error, TMonitorProc* monitor) {
    TItemXML request("tx"), reply;
    TItemXML& item = *request.NewItem("CommitMyData");
    item.AddStr("name", own.name, kAttribute);
    item.AddStr("descr", own.description, kAttribute);
    item.AddStr("facebook", own.socialName, kAttribute);
    item.AddStr("icon", own.icon, kAttribute);
    item.AddStr("intTel", own.internationalCode, kAttribute);
    if (own.notices != kAllNotices) item.AddInt("maskNotify", own.notices, kAttribute);
    return Ask(request, reply, error, monitor);
}

// Only the pixels are sent, upright: all friends see them, and a photo also tells where and when it was
// taken.
bool TCPosClient::tCommitMyIcon(const TStringNomFitx& picture, DString& error, TMonitorProc* monitor) {
    TStringNomFitx name = picture.nom_fitx_ext();
    if (!picture.es_extension("jpg") && !picture.es_extension("jpeg")) name.Cambia_Ext("png");
    const TemporaryFile sent(name.extension());
    const bool isLarge = TFitxUtils::Tamanyo_Archivo_b(picture) > kLargestIcon;
    if (isLarge || !CopyPngPixels(picture, sent.name)) {
        TDibIGformat pixels;
        bool ready = pixels.Lee(picture, error, monitor);
        if (ready && isLarge) pixels.ReduceImageSizeMax(kReducedIcon, true);
        if (ready) pixels.DesOrienta(), pixels.UseThisExif(nullptr, true);
        if (!ready || !pixels.Guarda(sent.name, error)) return Warn(WARNING_IconNotReduced, error), false;
    }
    return ShareAs(name, sent.name, SHARE_OwnIcon, error, monitor);
}

// ---- Messages

bool TCPosClient::tSendMessage(const OutgoingMessage& message, int& serverId, DString& error,
                               TMonitorProc* monitor) {
    TItemXML request("tx"), reply;
    TItemXML& item = Under(request, "Messages", "SendMessage");
    item.AddInt("idmsg0", message.localId, kAttribute);
    item.AddInt("to", message.receiver, kAttribute);
    item.AddInt("type", message.type, kAttribute);
    if (message.text.strlen()) item.AddStr("msg", message.text, kAttribute);
    if (message.file.strlen()) {
        const DString name = message.file.nom_fitx_ext();
        TItemXML& file = *item.NewItem("File");
        file.AddStr("local", name, kAttribute);  // the user's folders are nobody's business
        file.AddStr("name", name, kAttribute);
        if (!DescribeFile(file, message.file, error)) return false;
    } else {
        AddFriendsUpdate(request);
    }
    if (!Ask(request, reply, error, monitor, message.file) || !ReadFriendsAndMessages(reply, error))
        return false;

    const TItemXML* const all = reply.Busca_Item("Messages");
    const TItemXML* const sent = all ? all->Busca_Item("SendMessageRx") : nullptr;
    int id = 0, localId = 0;
    if (!sent) {
        error = "Server did not respond with 'SendMessageRx'";
    } else if (!ReadNumber(*sent, "idmsg", id) || !ReadNumber(*sent, "idmsg0", localId)) {
        error = kUnreadable;
    } else if (localId != message.localId) {
        error = "Server responds with a wrong idmsg0 ";
        error << localId << "!=" << message.localId;
    } else {
        serverId = id;
        return true;
    }
    return false;
}

bool TCPosClient::tGetMessages(int friendId, int maximum, DString& error, TMonitorProc* monitor) {
    const int counter = Now().messageCounter;  // what comes meanwhile is fetched the next time
    TItemXML request("tx"), reply;
    TItemXML& wanted = Under(request, "Messages", "GetMessages");
    wanted.AddInt("status", MSG_Delivered, kAttribute);
    wanted.AddInt("status2", friendId ? 0 : MSG_Read, kAttribute);
    wanted.AddInt("mid", friendId, kAttribute);
    wanted.AddInt("nmax", maximum, kAttribute);
    if (!Ask(request, reply, error, monitor)) return false;

    FriendsNews news;
    news.messagesWith = friendId;
    news.messages.emplace();
    if (const TItemXML* item = reply.Busca_Item("Messages"); item && !ReadMessages(*item, *news.messages)) {
        error = kUnreadable;
        return false;
    }
    if (!friendId) Change([&](State& s) { s.messagesRead = counter; });
    deliver_(std::move(news));
    return true;
}

bool TCPosClient::tSetMessageStatus(const std::vector<int>& messages, int status, DString& error,
                                    TMonitorProc* monitor) {
    DString list;
    for (const int id : messages) list << id << ",";
    TItemXML request("tx"), reply;
    TItemXML& item = Under(request, "Messages", "SetMessageStatus");
    item.AddStr("idmsgs", list, kAttribute);
    item.AddInt("status", status, kAttribute);
    return Ask(request, reply, error, monitor);
}

bool TCPosClient::tDeleteMessages(int friendId, DString& error) {
    TItemXML request("tx"), reply;
    Under(request, "Messages", "DeleteMessages").AddInt("mid", friendId, kAttribute);
    return Ask(request, reply, error, nullptr);
}

// ---- Files

bool TCPosClient::tGetSharedFilesList(int friendId, TItemXML& list, DString& error, TMonitorProc* monitor) {
    TItemXML request("tx"), reply;
    Under(request, "SharedFiles", "GetList").AddInt("mid", friendId, kAttribute);
    if (!Ask(request, reply, error, monitor)) return false;
    TItemXML* const shared = reply.Busca_Item("SharedFiles");
    TItemXML* const files = shared ? shared->Busca_Item("List") : nullptr;
    if (files)
        list.Swap(*files);
    else
        error = shared ? "Error in <SharedFiles>, no items" : "Error rx,  <SharedFiles> not found.";
    return files;
}

bool TCPosClient::tShareFile(const TStringNomFitx& file, ShareType type, DString& error,
                             TMonitorProc* monitor) {
    return ShareAs(file.nom_fitx_ext(), file, type, error, monitor);
}

bool TCPosClient::ShareAs(const char* name, const TStringNomFitx& file, ShareType type, DString& error,
                          TMonitorProc* monitor) {
    TItemXML request("tx"), reply;
    TItemXML& item = Under(request, "SharedFiles", "Add");
    item.AddStr("name", name, kAttribute);
    if (!DescribeFile(item, file, error)) return false;
    item.AddInt("type", type, kAttribute);
    if (!Ask(request, reply, error, monitor, file)) return false;
    if (type == SHARE_OwnIcon && !reply.Busca_Item("MyData")) {
        error = "Error: no MyData tag after changing my Icon";
        return false;
    }
    return ReadFriendsAndMessages(reply, error);
}

bool TCPosClient::tShareFileDelete(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    TItemXML request("tx"), reply;
    Under(request, "SharedFiles", "Delete").AddStr("url", file, kAttribute);
    return Ask(request, reply, error, monitor);
}
