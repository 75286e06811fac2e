/*
 * Turns calls to the cloud storage into signed web requests and their JSON replies into structs.
 * Each call fills a TDownloadData for Request, which sends it through GetResponse, notes a refusal
 * and may try once more. The login steps share the signer's token: ClientAuth puts a request token
 * there, GetAuthorizeUrl uses it for the page's address, and GetAccessToken exchanges it for the
 * lasting one, so they must run in that order on one object.
 */
#include "online/cloud/DropBoxClient.h"

#include "base/threads/TProcesosLentos.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "net/TDownloadData.h"
#include "net/TInternetZKV.h"
#include "online/JsonReading.h"
#include "settings/HostSettings.h"

namespace {

constexpr int kBadRequest = 400, kUnauthorised = 401, kForbidden = 403;

DString Encoded(DString text) {
    text.Codifica_String_url(true, true);
    return text;
}

// The callers' paths end in "?" or "&", ready for what CompleteRequest adds to the address.
DString Address(HostSetting host, const char* path) { return HostAddress(host) << "/1" << path; }

void GetMetadata(DropBoxFileInfo& info, const CJSON& json) {
    info.thumbExists = json.GetObjectValueTrue("thumb_exists");
    info.isDir = json.GetObjectValueTrue("is_dir");
    info.bytes = json.GetObjectValueInt64("bytes");
    info.path = JsonText(json, "path");
    info.size = JsonText(json, "size");
    info.root = JsonText(json, "root");
    info.modified = JsonText(json, "modified");
    info.hash = JsonText(json, "hash");
    info.icon = JsonText(json, "icon");
    info.mimeType = JsonText(json, "mime_type");
    info.contents.clear();
    // Entries without fields are skipped. The recursion adds only to the new element's own list,
    // so the reference from emplace_back stays valid.
    for (const CJSON* entry : JsonItems(json.GetObjectItem("contents")))
        if (entry->GetArraySize()) GetMetadata(info.contents.emplace_back(), *entry);
}

}  // namespace

DropBoxClient::DropBoxClient(const DString& token, const DString& tokenSecret)
    : signer_(HostValue(HOST_CloudKey), HostValue(HOST_CloudSecret)),
      unauthorised_(!token.strlen() || !tokenSecret.strlen()) {
    signer_.SetToken(token, tokenSecret);
}

bool DropBoxClient::GetResponse(TDownloadData& request, CJSON& reply, DString& error,
                                TMonitorProc* monitor) const {
    error = "";
    signer_.CompleteRequest(request.url, request.get ? "GET" : "POST", true);
    const char* doing = request.get ? PtrIdiomaDef->DudazUZI[221]    // "Downloading..."
                                    : PtrIdiomaDef->TrackServer[4];  // "Sending..."
    // A worker passes its monitor and transfers on its own thread; otherwise the same function
    // runs behind the wait window.
    const bool done = monitor ? TInternetZKV::FuncDownloadData(&request, error, monitor)
                              : Ejecuta_Proceso_Lento(TInternetZKV::FuncDownloadData, &request, error, doing,
                                                      PtrIdiomaDef->ProgramName());
    // A reply that isn't JSON counts as no refusal. RequestToken depends on that, as its reply is
    // a list of URL parameters.
    const DString refusal = reply.Parse(request.reply) ? JsonText(reply, "error") : DString();
    if (refusal.strlen()) error << " " << refusal;
    return done && !refusal.strlen();
}

// Each try is signed anew.
bool DropBoxClient::Request(TDownloadData& request, CJSON& reply, DString& error, bool retry,
                            TMonitorProc* monitor) {
    // Signing changes request.url, so a second try has to start from the address as it was before.
    const TDownloadData asked = request;
    if (GetResponse(request, reply, error, monitor)) return true;
    if (request.status == kBadRequest || request.status == kUnauthorised) unauthorised_ = true;
    // Passing `retry` as false limits this to two tries. The copy goes back into the same object,
    // so that the caller finds the last try's reply in its own request.
    return retry && request.status == kForbidden && Request(request = asked, reply, error, false, monitor);
}

bool DropBoxClient::Authorised(DString& error) const {
    if (unauthorised_) error = PtrIdiomaDef->DudazUZI[21000];  // "The cloud account isn't authorised."
    return !unauthorised_;
}

// Doesn't ask Authorised, since a client without a token must be able to get one here.
bool DropBoxClient::RequestToken(const char* path, DString& token, DString& tokenSecret, DString& error,
                                 bool retry) {
    TDownloadData request;
    request.url = Address(HOST_CloudApi, path);
    request.get = false;
    CJSON reply;
    if (!Request(request, reply, error, retry)) return false;
    token = request.reply.GetUrlParam("oauth_token=");
    tokenSecret = request.reply.GetUrlParam("oauth_token_secret=");
    // Half a pair is a failure: the signer keeps its former token, though the caller's texts are
    // already overwritten.
    if (!token.strlen() || !tokenSecret.strlen()) return false;
    signer_.SetToken(token, tokenSecret);
    unauthorised_ = false;
    return true;
}

bool DropBoxClient::ClientAuth(DString& token, DString& tokenSecret, DString& error, bool retry) {
    // No user token exists at this step, so an old one must leave the signer: the request is
    // signed with the program's key and secret alone.
    signer_.SetToken(nullptr, nullptr);
    return RequestToken("/oauth/request_token?", token, tokenSecret, error, retry);
}

void DropBoxClient::GetAuthorizeUrl(DString& address) const {
    signer_.SetToken(address = Address(HOST_CloudWeb, "/oauth/authorize?"));
}

bool DropBoxClient::GetAccessToken(DString& token, DString& tokenSecret, DString& error) {
    return RequestToken("/oauth/access_token?", token, tokenSecret, error, false);
}

bool DropBoxClient::GetAccountInfo(DropBoxAccountInfo& info, DString& error, bool retry) {
    TDownloadData request;
    request.url = Address(HOST_CloudApi, "/account/info?");
    CJSON reply;
    if (!Authorised(error) || !Request(request, reply, error, retry)) return false;
    info.referralLink = JsonText(reply, "referral_link");
    info.displayName = JsonText(reply, "display_name");
    info.country = JsonText(reply, "country");
    info.email = JsonText(reply, "email");
    info.uid = reply.GetObjectValueInt64("uid");
    const CJSON* quota = reply.GetObjectItem("quota_info");
    // Without "quota_info" the figures become 0 and the call still succeeds, so a struct that is
    // used again keeps no old ones.
    info.shared = quota ? quota->GetObjectValueInt64("shared") : 0;
    info.quota = quota ? quota->GetObjectValueInt64("quota") : 0;
    info.normal = quota ? quota->GetObjectValueInt64("normal") : 0;
    return true;
}

bool DropBoxClient::GetMedadata(const char* path, DropBoxFileInfo& info, DString& error, bool retry,
                                TMonitorProc* monitor) {
    TDownloadData request;
    request.url = Address(HOST_CloudApi, "/metadata/dropbox") << Encoded(path) << "?";
    CJSON reply;
    if (!Authorised(error) || !Request(request, reply, error, retry, monitor)) return false;
    GetMetadata(info, reply);
    return true;
}

bool DropBoxClient::GetFile(const char* path, const char* file, DString& error, bool retry) {
    TDownloadData request;
    request.url = Address(HOST_CloudContent, "/files/dropbox") << Encoded(path) << "?";
    // The same field names the destination here and the source in SendFile, where `get` is false.
    request.file = file;
    CJSON reply;
    return Request(request, reply, error, retry);
}

bool DropBoxClient::SendFile(const char* name, const char* file, DString& error, bool retry) {
    // Comes before the look at the file, so that CloudAccount::SendFile learns of a missing login
    // first and can offer one.
    if (!Authorised(error)) return false;
    if (TFitxUtils::Tamanyo_Archivo_b(file) <= 0) {
        error = "Empty file";
        return false;
    }
    TDownloadData request;
    // The name is part of the address and so goes through the signer; the file's content doesn't.
    request.url = Address(HOST_CloudContent, "/files/dropbox?file=") << Encoded(name) << "&";
    request.get = false;
    request.file = file;
    request.fileField = "file";
    CJSON reply;
    return Request(request, reply, error, retry);
}

bool DropBoxClient::SendFile(const TStringNomFitx& file, DString& error) {
    return SendFile(file.nom_fitx_ext(), file, error, true);
}
