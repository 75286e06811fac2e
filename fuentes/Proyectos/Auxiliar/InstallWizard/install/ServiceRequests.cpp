// What the installation service is asked, and what its replies mean.
#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "files/codecs/TCryptZKV.h"
#include "files/markup/CJSON.h"
#include "install/BuildRecord.h"
#include "install/Replies.h"
#include "install/SharedSettings.h"
#include "install/TManagerComm.h"
#include "install/Texts.h"
#include "net/TInternetZKV.h"
#include "net/http/HttpTransfer.h"

namespace downloader {

namespace {

constexpr int kTries = 3, kPauseMs = 1000, kRandomLetters = 6;
constexpr char kNothingNewer[] = "ERROR 2526", kPlatform[] = "linux";

// As a value of a request. Only "&" would be misread there: all of it is enciphered.
DString Value(const DString& text) {
    DString value = text;
    value.Sustituye("&", "%26");
    return value;
}

TCryptZKV Cipher() {
    TCryptZKV cipher("TwoFish");
    cipher.Carga_Llave(SharedValue(keys::appkey));
    return cipher;
}

DString GetDownloadDataUrl(const DString& request) {
    DString host = SharedValue(keys::SERVIDOR_WWW_COM), random, enciphered;
    host.Saca_EspaciosTabs_AntesDespues();
    if (IsWebAddress(host.View())) host = host.SubString(host.strstr("//") + 2);
    while (host.View().ends_with('/')) host = host.SubString(0, host.strlen() - 1);
    random.RandomText(kRandomLetters);
    Cipher().Encripta(DString(request) << "&version=" << varnogpsdownloader_version << "&" << random,
                      enciphered);
    return DString("https://") << host << "/installwizard/index.php?par=" << enciphered;
}

// The service's own words in a reply that holds no data; false: it has said nothing of an error.
bool CheckErrorResp(const DString& reply, DString& error) {
    const int start = reply.strstr("ERROR");
    if (!reply.strlen()) error = Text("Txt.MgrComm.Err.DownloadData.NoAnswer");
    if (start >= 0) error = reply.SubString(start, std::min<unsigned>(reply.strchrs(start, "}\""), INT_MAX));
    return !reply.strlen() || start >= 0;
}

enum class Reply { Data, Garbled, None };

// Asks until there is data: an object with one of these members. None: with the reason of the last failure.
Reply FuncDownloadData(const DString& request, std::initializer_list<const char*> members, CJSON& data,
                       DString& error, TMonitorProc* monitor) {
    const DString url = GetDownloadDataUrl(request);
    if (LeadsNowhere(HostOf(url), &error)) return Reply::None;
    for (int tries = 1;; tries++) {
        DString raw, reply;
        error = "";
        if (TInternetZKV().DescargaHTTP_ZKV_Str(url, raw, error, monitor)) {
            raw.Saca_Returns_AntesDespues();
            if (!Cipher().Desencripta(raw, reply)) reply = raw;
            if (ParseReply(reply, data) &&
                std::ranges::any_of(members, [&](const char* name) { return data.GetObjectItem(name); }))
                return Reply::Data;
            if (!CheckErrorResp(reply, error)) return Reply::Garbled;
        }
        if (TMonitorProc::HayStop(monitor) || tries == kTries || error.strstr(kNothingNewer) >= 0)
            return Reply::None;
        RegistraComun(DString("TManagerComm::FuncDownloadData . Retry Internet.DescargaHTTP_ZKV_Str . retry=")
                      << tries << " . " << error);
        TMonitorProc::Sleep(monitor, kPauseMs);
    }
}

std::string OrBlank(const DString& detail) { return detail.strlen() ? detail.c_str() : " "; }

TProductLink ReadLink(const CJSON& item) {
    TProductLink link;
    link.fileName = item.GetObjectValueString("File");
    link.installPath = item.GetObjectValueString("Path");
    link.url = item.GetObjectValueString("Url");
    link.name = item.GetObjectValueString("Name");
    link.size = item.GetObjectValueInt64("Size");
    link.optional = item.GetObjectValueTrue("Optional") && !link.fileName.es_extension("imp");
    RegistraComun(DString("   - files to download . Name=")
                  << link.name << " .     File=" << link.fileName << " .     installPath=" << link.installPath
                  << " .   Size=" << link.size << " .   Optional=" << link.optional);
    return link;
}

void GetProductList(const CJSON& items, std::vector<TProduct>& products) {
    for (int i = 0; i < items.GetArraySize(); i++) {
        const CJSON& item = *items.GetArrayItem(i);
        TProduct product;
        product.id = item.GetObjectValueInt("Id");
        product.name = item.GetObjectValueString("Name");
        product.description = item.GetObjectValueString("Description");
        RegistraComun(DString("* product name =") << product.name << " . Id=" << product.id);
        const CJSON* const links = item.GetObjectItem("Links");
        for (int n = 0; links && n < links->GetArraySize(); n++) {
            TProductLink link = ReadLink(*links->GetArrayItem(n));
            if (link.fileName.strlen() && link.installPath.strlen() && link.url.strlen())
                product.links.push_back(std::move(link));
        }
        if (product.links.empty()) RegistraComun("   - no files to download");
        if (product.name.strlen() && product.id) products.push_back(std::move(product));
    }
}

}  // namespace

bool ParseReply(const DString& text, CJSON& json) {
    if (json.Parse(text)) return true;
    DString plain = text;
    return plain.Sustituye("\\\"", "\"") && json.Parse(plain);
}

bool TManagerComm::Server_Login_Check(const DString& user, const DString& password, DString& token,
                                      DString& session, const DString& language, DString& error,
                                      TMonitorProc* monitor) {
    const DString request = DString("func=LOGINCHECK&Token=")
                            << Value(token) << "&sessionId=" << Value(session) << "&usr=" << Value(user)
                            << "&pwd=" << Value(password) << "&lang=" << Value(language);
    CJSON data;
    const Reply reply = FuncDownloadData(request, {"loginOK", "errorMsg"}, data, error, monitor);
    if (reply == Reply::None)
        error = Text("Txt.MgrComm.Err.DownloadData.BadResponse", {OrBlank(error)});
    else
        error = reply == Reply::Data ? data.GetObjectValueString("errorMsg")
                                     : Text("Txt.MgrComm.Err.Login.BadResponse").c_str();
    RegistraComun(DString("func=LOGINCHECK . ok=") << (reply == Reply::Data) << " . " << error);
    if (error.strlen()) return false;
    if (!data.GetObjectValueTrue("loginOK")) return Fail(error, Text("Txt.MgrComm.Err.Login.KO"));
    session = data.GetObjectValueString("SessionId");
    token = data.GetObjectValueString("Token");
    if (!session.strlen()) error = Text("Txt.MgrComm.Err.Login.BadResponse");
    return session.strlen() > 0;
}

bool TManagerComm::Server_User_Products(const DString& session, const DString& token, TUserInfo& user,
                                        std::vector<TProduct>& products, const DString& language,
                                        DString& error, TMonitorProc* monitor) {
    const DString request = DString("func=PRODUCTSTOINSTALL&sessionId=")
                            << Value(session) << "&Token=" << Value(token) << "&lang=" << Value(language);
    CJSON data;
    const Reply reply = FuncDownloadData(request, {"sessionOK"}, data, error, monitor);
    if (reply != Reply::Data) {
        error = Text("Txt.MgrComm.Err.Products.BadResponse", {reply == Reply::None ? OrBlank(error) : " "});
        RegistraComun(DString("func=PRODUCTSTOINSTALL . ") << error);
        return false;
    }
    if (!data.GetObjectValueTrue("sessionOK")) return Fail(error, Text("Txt.MgrComm.Err.Products.KO"));
    user = {data.GetObjectValueString("UserName"), data.GetObjectValueString("Email")};
    const CJSON* const items = data.GetObjectItem("Products");
    if (!items) return true;
    GetProductList(*items, products);
    if (products.empty()) error = Text("Txt.MgrComm.Err.Login.NoProducts");
    return !products.empty();
}

bool TManagerComm::Version_Check(TUpdateOffer& offer, DString& error, TMonitorProc* monitor) {
    CJSON data;
    const Reply reply = FuncDownloadData(DString("func=VERSIONUPDATE&ptf=") << kPlatform, {"Url", "version"},
                                         data, error, monitor);
    RegistraComun(DString("func=VERSIONUPDATE . ok=") << (reply == Reply::Data) << " . " << error);
    if (reply == Reply::Garbled) error = Text("Txt.MgrComm.Err.Login.BadResponse");
    if (reply == Reply::None)
        error = error.strstr(kNothingNewer) >= 0
                    ? DString()
                    : Text("Txt.MgrComm.Err.DownloadData.BadResponse", {OrBlank(error)});
    if (reply != Reply::Data) return false;
    offer.url = data.GetObjectValueString("Url");
    offer.size = data.GetObjectValueInt64("Size");
    offer.version = std::to_string(data.GetObjectValueInt64("version")).c_str();
    offer.digest = data.GetObjectValueString("hash_md5");
    return offer.url.strlen() && offer.version.atoi64() > varnogpsdownloader_version.atoi64() &&
           offer.digest.strlen();
}

}  // namespace downloader
