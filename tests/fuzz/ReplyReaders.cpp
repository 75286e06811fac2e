/*
 * Gives each parser of network replies the input as if a server had sent it. The plain parsers get
 * the bytes directly; the clients run in full against a local server from Answering, whose address
 * is put in Config or passed in the request. The input must be stored in Answering before the
 * client asks, which Page and Raw do before they return the address. Results are dropped, as only
 * the reading matters.
 */
#include "base/TMonitorProc.h"
#include "elements/TElementoGPS.h"
#include "files/codecs/TCryptZKV.h"
#include "files/markup/TGestorXML.h"
#include "fuzz/Readers.h"
#include "net/TDownloadData.h"
#include "net/TInternetZKV.h"
#include "net/TZKVSesionFTP.h"
#include "net/ftp/FtpConnection.h"
#include "online/WeatherReport.h"
#include "online/accounts/MyDruvelClient.h"
#include "online/cloud/DropBoxClient.h"
#include "online/friends/FriendsData.h"
#include "online/friends/FriendsReplies.h"
#include "online/friends/TCPosClient.h"
#include "online/remote/DownloadRemoteData.h"
#include "online/tracking/TrackingReply.h"
#include "settings/TConfig.h"
#include "support/TestServer.h"
#include "view/clipboard/TClipboardObjsVarno.h"

namespace {

// A server whose every answer is the present input: a page's text, or all that goes over the wire.
class Answering {
public:
    static std::string Page(const Input& in) {
        // Started at the first call and kept. The handler looks at bytes_ when a request comes, so
        // later calls change the answer while the address stays the same.
        static HttpServer server([](const HttpRequest&) { return HttpReply{bytes_}; });
        bytes_ = in.bytes;
        return server.Url();
    }
    static int Raw(const Input& in) {
        static TcpServer server([](Connection& connection) { connection.Write(bytes_); });
        bytes_ = in.bytes;
        return server.Port();
    }

private:
    // A copy, because the view given to Page or Raw may end before the request arrives. Both
    // servers share it, so one input at a time can be served.
    static inline std::string bytes_;
};

void ReadFriendsReply(const Input& in) {
    TItemXML reply;
    DString error;
    // The view need not end in a zero, so a copy supplies one; it lives until the call returns.
    if (!TGestorXML().Lee_Str(std::string(in.bytes).c_str(), reply, error)) return;
    OwnData own;
    std::vector<FriendRecord> friends;
    std::vector<MessageRecord> messages;
    // Every item goes to all three parsers, whatever its kind, so each also meets items meant for
    // the others.
    for (int i = 0; i < reply.Numero(); i++)
        ReadMyData(reply[i], own), ReadFriends(reply[i], friends), ReadMessages(reply[i], messages);
}

void ReadTracking(const Input& in) { TrackingReply::Read(in.bytes, "Brod", true); }

void ReadListing(const Input& in) { NameInFtpListing(in.bytes); }

void ReadLists(const Input& in) {
    Config->SetValorStr("Hosts", "Web", Answering::Page(in).c_str());
    TMonitorProc monitor;
    DownloadRemoteData client;
    RemoteEntries providers, list;
    DString error;
    client.GetDataProviders(providers, error, &monitor);
    // The same input answers again here: it is read first as the list of providers, then as the
    // data of each provider found in it. An input that yields no provider ends at the first step.
    for (const RemoteEntry& provider : providers)
        client.GetDataFromProvider(provider.id, "", list, error, &monitor);
}

void ReadCloud(const Input& in) {
    const std::string address = Answering::Page(in);
    // The client may turn to any of the three hosts, so all lead to the one server.
    for (const char* host : {"CloudApi", "CloudContent", "CloudWeb"})
        Config->SetValorStr("Hosts", host, address.c_str());
    Config->SetValorStr("Hosts", "CloudKey", "key");
    Config->SetValorStr("Hosts", "CloudSecret", "secret");
    TMonitorProc monitor;
    DropBoxClient client("token", "secret");
    DropBoxFileInfo info;
    DString error;
    client.GetMedadata("/", info, error, false, &monitor);
}

// What the account service says, which is enciphered on its way; and what anybody may answer in its place.
void ReadAccount(const Input& in) {
    constexpr const char* kKey = "key";
    // The client must hold the same key as the cipher below, or it would decipher the reply to
    // noise and the parser behind would hardly see the input.
    Config->SetValorStr("Hosts", "ServiceKey", kKey);
    TCryptZKV cipher("TwoFish");
    cipher.Carga_Llave(kKey);
    DString enciphered, error, message;
    cipher.Encripta(std::string(in.bytes).c_str(), enciphered);
    Config->SetValorStr("Hosts", "Web", Answering::Page({enciphered.c_str(), {}}).c_str());
    MyDruvelClient().ClientAuth("ana", "a", error);
    // Called for its effect alone: the server now gives the input as it is, not enciphered. The
    // address in Config still holds.
    Answering::Page(in);
    MyDruvelClient().ForgotNotification("ana", message, error);
}

void ReadWeatherReply(const Input& in) {
    DString text;
    ReadWeather(std::string(in.bytes).c_str(), text);
}

void PasteRecord(const Input& in) { TClipboardObjsVarno::ReadPasteElementoGPS(in.bytes); }

void ReadHttp(const Input& in) {
    TDownloadData request;
    // The input is the whole reply, status line and headers included, so damage reaches the
    // parsing of those as well.
    request.url.Dsprintf("http://127.0.0.1:%d/", Answering::Raw(in));
    TMonitorProc monitor;
    DString error;
    TInternetZKV::FuncDownloadData(&request, error, &monitor);
}

void ReadFtp(const Input& in) {
    FtpConnection ftp;
    std::string folder;
    long long size;
    // The server writes the input once per connection without reading any command. The greeting
    // and the answers to login, folder and size must therefore stand in it one after another, and
    // the last two are asked for only if the login succeeded.
    if (ftp.FtpConnect("127.0.0.1", Answering::Raw(in)) && ftp.FtpLogin("a", "b"))
        ftp.FtpPwd(folder), ftp.FtpSize("a", size);
}

}  // namespace

std::vector<Reader> ReplyReaders() {
    return {
        {"friends", nullptr, ReadFriendsReply},
        {"tracking", nullptr, ReadTracking},
        {"ftp-listing", nullptr, ReadListing},
        {"remote-lists", nullptr, ReadLists},
        {"cloud-list", nullptr, ReadCloud},
        {"account", nullptr, ReadAccount},
        {"weather", nullptr, ReadWeatherReply},
        {"clipboard", nullptr, PasteRecord},  // from another program
        {"http", nullptr, ReadHttp},
        {"ftp", nullptr, ReadFtp},
    };
}
