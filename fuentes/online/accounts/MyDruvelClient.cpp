#include "online/accounts/MyDruvelClient.h"

#include "base/ErrorTexts.h"
#include "base/TRegistroUsuario.h"
#include "base/threads/MainThread.h"
#include "base/threads/TProcesosLentos.h"
#include "files/codecs/TCryptZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "net/TInternetZKV.h"
#include "net/TThreadFileDownload.h"
#include "online/JsonReading.h"
#include "settings/HostSettings.h"
#include "settings/TConfig.h"

namespace {

constexpr std::string_view kRefusal = "ERROR=";

TCryptZKV Cipher() {
    TCryptZKV cipher("TwoFish");
    cipher.Carga_Llave(HostValue(HOST_ServiceKey));
    return cipher;
}

// The service need not decode values; only what would end one is written in another way.
DString InQuery(DString value) {
    value.Sustituye("&", "%26");
    return value;
}

DString LoginQuery(const DString& user, const DString& password) {
    return DString("func=LOGINCHECK&usr=") << InQuery(user) << "&pwd=" << InQuery(password);
}

// `reply` is the text that came, `refusal` its reason if there is one.
bool Decipher(const DString& text, CJSON& reply, DString& error) {
    if (text.View().starts_with(kRefusal)) return Fail(error, text.SubString(int(kRefusal.size())));
    DString plain;
    if (Cipher().Desencripta(text, plain) && reply.Parse(plain)) return true;
    // "The reply of the service can't be read. Check its key in the settings."
    error = PtrIdiomaDef->Menu[40001];
    return false;
}

}  // namespace

// The request's callback runs on the download thread; what it makes of the reply is taken on the main one.
struct MyDruvelClient::Waiting {
    MyDruvelClient& client;
    Done done;
    std::shared_ptr<int> alive = std::make_shared<int>();

    ~Waiting() { TThreadFileDownload::GetInst()->Cancel(this); }

    static void Answered(void* owner, TDownloadData& request, DString& failure, bool done) {
        Waiting& self = *static_cast<Waiting*>(owner);
        auto reply = std::make_shared<CJSON>();
        DString error = failure;
        const bool read = done && Decipher(request.reply, *reply, error);
        RunOnMainThread([&self, watch = std::weak_ptr(self.alive), reply, error, read]() mutable {
            if (watch.expired()) return;
            const bool accepted = read && self.client.ClientAuthCheck(*reply, error);
            const std::unique_ptr<Waiting> ended = std::move(self.client.waiting_);
            ended->done(accepted, error);
        });
    }
};

MyDruvelClient::MyDruvelClient() = default;
MyDruvelClient::~MyDruvelClient() = default;

void MyDruvelClient::Logout() {
    waiting_.reset();
    user_ = password_ = sessionId_ = token_ = "";
}

bool MyDruvelClient::HasNoServer(DString* reason) {
    return IsMissing(HOST_Web, reason) || IsMissing(HOST_ServiceKey, reason);
}

bool MyDruvelClient::Prepare(TDownloadData& request, const DString& query, DString& error) const {
    if (HasNoServer(&error)) return false;
    const DString whole = DString(query)
                          << "&version=" << Version_Programa_100()
                          << "&Device_product=VarnoGPS&lang=" << int(Config->General.num_idioma);
    DString enciphered;
    if (!Cipher().Encripta(whole, enciphered)) return false;
    request.url = HostAddress(HOST_Web) << "/login?par=" << enciphered;
    return true;
}

bool MyDruvelClient::GetResponse(const DString& query, const char* doing, CJSON& reply,
                                 DString& error) const {
    TDownloadData request;
    return Prepare(request, query, error) &&
           Ejecuta_Proceso_Lento(TInternetZKV::FuncDownloadData, &request, error, doing,
                                 PtrIdiomaDef->ProgramName()) &&
           Decipher(request.reply, reply, error);
}

// ---- Signing in

bool MyDruvelClient::ClientAuthCheck(const CJSON& reply, DString& error) {
    error = JsonText(reply, "errorMsg");
    sessionId_ = error.strlen() ? DString() : JsonText(reply, "sessionId");
    token_ = JsonText(reply, "Token");
    sessionEnd_ =
        std::chrono::steady_clock::now() + std::chrono::milliseconds(reply.GetObjectValueInt64("timeout"));
    return IsLogIn();
}

bool MyDruvelClient::ClientAuth(const DString& user, const DString& password, DString& error) {
    if (!user.strlen() || !password.strlen()) return false;
    waiting_.reset();
    user_ = user, password_ = password;
    CJSON reply;
    return GetResponse(LoginQuery(user, password), PtrIdiomaDef->Menu[986], reply,
                       error) &&  // "Signing in..."
           ClientAuthCheck(reply, error);
}

void MyDruvelClient::ClientAuthLater(const DString& user, const DString& password, Done done) {
    TDownloadData request;
    DString error;
    if (!user.strlen() || !password.strlen() || !Prepare(request, LoginQuery(user, password), error))
        return done(false, error);
    user_ = user, password_ = password;
    waiting_.reset(new Waiting{*this, std::move(done)});
    TThreadFileDownload::GetInst()->DownLoadFile({}, request.url, {}, Waiting::Answered, waiting_.get());
}

bool MyDruvelClient::ReloginIfTimout(DString& error) {
    return std::chrono::steady_clock::now() < sessionEnd_ ||
           ClientAuth(DString(user_), DString(password_), error);
}

// ---- Registering

bool MyDruvelClient::RegisterNewUser(const NewUser& user, DString& message, DString& error) {
    const DString query = DString("func=NEWUSER&usr=")
                          << InQuery(user.login) << "&pwd=" << InQuery(user.password)
                          << "&nombre=" << InQuery(user.name) << "&apellidos=" << InQuery(user.surname)
                          << "&aceptar=1&newsletter=" << user.newsletter;
    CJSON reply;
    // "Creating the account..."
    if (!GetResponse(query, PtrIdiomaDef->Menu[987], reply, error)) return false;
    message = JsonText(reply, "Msg");
    return !(error = JsonText(reply, "errorMsg")).strlen();
}

bool MyDruvelClient::ForgotNotification(const DString& user, DString& message, DString& error) {
    CJSON reply;
    const DString query = DString("func=REMEMBERPASSWORD&usr=") << InQuery(user);
    // "Asking for the password..."
    if (!GetResponse(query, PtrIdiomaDef->Menu[988], reply, error)) return false;
    message = JsonText(reply, "msg");
    return !(error = JsonText(reply, "errorMsg")).strlen();
}
