#include "online/tracking/TProtocolo_VTR.h"

#include <unordered_map>

#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "devices/TTracksDisp.h"
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "net/TInternetZKV.h"
#include "settings/HostSettings.h"
#include "settings/TConfig.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr const char* kWordEnds = "&\r\n";
constexpr const char *kState = "getstatee", *kPositions = "gete";  // requests, and their names in the log

constexpr int kTries = 3;
constexpr int kSettleMs = 1000;      // the server needs them after a login
constexpr int kSessionSeconds = 60;  // a younger one is used again without asking
constexpr unsigned kLongestPeriod = 3600;
constexpr unsigned kFullStateEvery = 10;  // polls
constexpr int kDaysListed = 7;
constexpr double kDay = 86400;

enum LogCode { LOG_LoginRefused = 1001, LOG_LoginFailed = 1003, LOG_ExchangeFailed = 1004 };

// The server's.
enum ServerError { ERROR_UnknownClient = 405, ERROR_WrongPassword = 406, ERROR_SessionExpired = 420 };

struct ErrorText {
    int code;
    const char* text;
};
constexpr ErrorText kErrors[] = {
    {404, "404 NO SE HA PODIDO INTRODUCIR LA SESSION O ESTA REPETIDO"},
    {ERROR_UnknownClient, "405 EL CLIENTE NO ESTA EN LA BASE DE DATOS"},
    {ERROR_WrongPassword, "406 LA AUTENTICACION NO ES CORRECTA"},
    {407, "407 ERROR NO SE PUDO ACTUALIZAR EL DESLOGUEO"},
    {408, "408 ERROR no se entraron todos los datos de entrada para desloguear"},
    {409, "409 NO SE PUSO SESSION_ID que este abierta"},
    {411, "411 NO SE HA PODIDO ELIMINAR SESIONES ANTERIORES"},
    {ERROR_SessionExpired, "420 SESION FINALIZADA POR FALTA DE PETICIONES"},
    {500, "500 Internal server error"},
};

DString Crea_Str_Error(int code) {
    for (const ErrorText& error : kErrors)
        if (error.code == code) return error.text;
    return DString("Unknown error: ") << code;
}

TErrorPr RefusalOf(int code) {
    return {code != ERROR_UnknownClient && code != ERROR_WrongPassword, Crea_Str_Error(code), ""};
}

TErrorPr StopError() { return {true, "Error orden STOP", ""}; }

// Sessions, and who logs in, are nobody else's business.
DString Masked(const DString& text) {
    std::string masked(text.View());
    for (const std::string_view key : {"sid=", "SESSION_ID=", "register="})
        for (size_t at = 0; (at = masked.find(key, at)) != masked.npos;) {
            at += key.size();
            masked.replace(at, std::min(masked.find_first_of("& \r\n", at), masked.size()) - at, "***");
        }
    return masked.c_str();
}

// What the query of an address can't hold as it is.
DString InQuery(const DString& text) {
    DString encoded;
    for (const char c : text.View())
        if (uint8_t(c) <= ' ' || uint8_t(c) >= 0x7f || std::strchr("\"#%&+<>\\^`{|}", c))
            encoded << "%" << DString::Hexadecimal(&c, 1);
        else
            encoded << c;
    return encoded;
}

void Log_Error(LogCode code, const DString& sent, const DString& received, const DString& description) {
    constexpr int kLongest = 300;
    RegistraGPS(DString("MLPErr:errcode=")
                << int(code) << " tx=" << Masked(sent) << "  rx=" << Masked(received.SubString(0, kLongest))
                << "  descr=" << description);
}

DString UpTo(const char* ends, const DString& text) {
    const std::string_view begin = text.View().substr(0, text.View().find_first_of(ends));
    return DString(begin.data(), int(begin.size()));
}

// What a request was answered with, but not where people are.
void Registra_Log(const char* tag, const DString& url, const DString& reply) {
    static TRegistra log("regInterMLP.log");
    DString time;
    TTempsLocal now;
    now.Set_Ahora();
    now.A_str_aaaa_mm_dd_hora(time);
    log << (DString(tag) << ": tx=" << Masked(url) << "\r\nrx=" << Masked(UpTo(kWordEnds, reply)) << " ("
                         << reply.strlen() << " bytes)\r\n"
                         << time);
}

unsigned SmallestPeriod() { return unsigned(std::max(int(Config->GPRS.GPRS_Sending_Timing), 0)); }

bool Sleep(TMonitorProc* monitor, double seconds) {
    return TMonitorProc::Sleep(monitor, int(seconds * 1000));
}

struct Polling {
    unsigned serverTime = 0;  // up to which all has come, in seconds since 2000; 0: nothing yet
    unsigned period = SmallestPeriod();
    Clock::time_point nextRequest{};
};

}  // namespace

TProtocolo_VTR::TProtocolo_VTR(const char* name, const char* shortName)
    : TProtocolo(name, shortName, kLive | kServer) {}

bool TProtocolo_VTR::Admites_Bajar_Track() { return EsModoProto(); }

bool TProtocolo_VTR::Envia_Punto(TPuertoCom&, const TDatosGPSActual&, bool) {
    throw_TErrorPr(false, " TProtocolo_VTR::Envia_Punto no debug!", "");
}

// ---- The session

DString TProtocolo_VTR::Session() const {
    const std::scoped_lock lock(mutex_);
    return session_;
}

DString TProtocolo_VTR::Channel() const {
    const std::scoped_lock lock(mutex_);
    return channel_;
}

void TProtocolo_VTR::SetChannel(const DString& channel) {
    const std::scoped_lock lock(mutex_);
    channel_ = channel;
}

void TProtocolo_VTR::SetSession(const DString& session) {
    const std::scoped_lock lock(mutex_);
    session_ = session;
    loggedIn_ = Clock::now();
}

DString TProtocolo_VTR::GetStrLoginVTR() const {
    return DString("?login=") << InQuery(Config->GPRS.GPRS_User_Name.d_str());
}

bool TProtocolo_VTR::LogIn(TErrorPr& error, TMonitorProc* monitor) {
    DString reason, reply;
    if (IsMissing(HOST_Live, &reason)) return error.Fail({false, reason, ""});
    const DString url = HostAddress(HOST_Live)
                        << "/login.php" << GetStrLoginVTR() << "&version=" << Version_Programa_100();
    if (!TInternetZKV().DescargaHTTP_ZKV_Str(url, reply, reason, monitor)) {
        if (TMonitorProc::HayStop(monitor)) return error.Fail(StopError());
        Log_Error(LOG_LoginFailed, url, reply, reason);
        return error.Fail({true, PtrIdiomaDef->Mapas[35], reason});  // "The download has failed"
    }
    SetSession("");
    DString session;
    const TPalabrasStr words(reply, "&");
    for (int i = 0; i < words.Numero; i++) {
        DString word = words[i];
        word.Saca_Espacios_AntesDespues();
        word.Saca_Returns_AntesDespues();
        const int equals = word.strchr('=');
        if (equals < 0) return error.Fail({true, "Error parseando respuesta de login", ""});
        const DString key = word.SubString(0, equals), value = word.SubString(equals + 1);
        if (key == "SESSION_ID") session = value;
        if (key == "ERROR") {
            Log_Error(LOG_LoginRefused, url, reply, "");
            return error.Fail(RefusalOf(value.atoi()));
        }
    }
    if (!session.strlen()) return error.Fail({true, "No se ha recibido session_id", ""});
    SetSession(session);
    return true;
}

bool TProtocolo_VTR::ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
                              DeviceOrder, bool, TErrorPr& error) {
    port.State<Polling>() = {};
    version.version = "VarnoGPS VTR";
    {
        const std::scoped_lock lock(mutex_);
        if (session_.strlen() && Clock::now() - loggedIn_ < std::chrono::seconds(kSessionSeconds))
            return true;
    }
    if (!LogIn(error, monitor.Proc)) return false;
    TMonitorProc::Sleep(monitor.Proc, kSettleMs);
    return true;
}

// ---- Requests

DString TProtocolo_VTR::Address(const char* page, const DString& query) const {
    return HostAddress(HOST_Live) << "/" << page << "?sid=" << Session() << query;
}

bool TProtocolo_VTR::CheckStatus(const DString& reply, bool lastTry, bool& expired, TErrorPr& error) const {
    DString word = UpTo(kWordEnds, reply);
    word.Saca_Espacios_AntesDespues();
    const int equals = word.strchr('=');
    const DString key = word.SubString(0, std::max(equals, 0)), value = word.SubString(equals + 1);
    if (key == "ERROR") {
        expired = value.atoi() == ERROR_SessionExpired;
        return error.Fail(RefusalOf(value.atoi()));
    }
    if (key == "STATUS" ? value == "OK" : !lastTry) return true;
    return error.Fail({true, word, ""});
}

// An expired session is renewed, and the request sent again.
bool TProtocolo_VTR::Transrec_Internet(const char* page, const DString& query, DString& reply,
                                       TErrorPr& error, TMonitorProc* monitor) {
    for (int tries = 1;; tries++) {
        const DString url = Address(page, query);
        DString reason;
        bool expired = false;
        if (TInternetZKV().DescargaHTTP_ZKV_Str(url, reply, reason, monitor) && reply.strlen()) {
            if (CheckStatus(reply, tries == kTries, expired, error)) return true;
            if (!expired || tries == kTries) return false;
            if (!LogIn(error, monitor)) return false;
            continue;
        }
        if (TMonitorProc::HayStop(monitor)) return error.Fail(StopError());
        if (!reason.strlen()) reason = "rx vacio";
        if (tries < kTries) continue;
        Log_Error(LOG_ExchangeFailed, url, reply, reason);
        return error.Fail({true, DString("Error de Conexion con VTR: ") << reason, ""});
    }
}

bool TProtocolo_VTR::Request(const char* page, const DString& query, bool names, TrackingReply& reply,
                             TErrorPr& error, TMonitorProc* monitor) {
    const DString channel = Channel();
    const bool isState = !std::strcmp(page, kState);
    const char* file = isState ? (channel.strlen() ? "getstatebroad.php" : "getstatee.php")
                               : (channel.strlen() ? "getbroad.php" : "gete.php");
    const DString whole = DString(query) << "&channel=" << InQuery(channel);
    DString text;
    if (Transrec_Internet(file, whole, text, error, monitor)) {
        Registra_Log(page, Address(file, whole), text);
        reply = TrackingReply::Read(text.View(), NomProtocolo3, names);
        if (reply.users) users_ = *reply.users;
        if (reply.serverTime) return true;
        error = {true, "Error: Mensaje incompleto. Falta F.", ""};
    }
    if (!isState && !TMonitorProc::HayStop(monitor))
        Registra_Error_Internet(Address(file, whole), error.message, text.strlen(), monitor);
    return false;
}

void TProtocolo_VTR::Registra_Error_Internet(const DString& failed, const DString& reason, int received,
                                             TMonitorProc* monitor) {
    const auto report = [&](const DString& url) {
        return Address("regerror.php", DString("&urlerr=") << url.PasaHexL() << "&err=" << reason.PasaHexL()
                                                           << "&rxlen=" << received);
    };
    DString ignored, untold;
    TInternetZKV().DescargaHTTP_ZKV_Str(report(failed), ignored, untold, monitor);
    RegistraGPS << Masked(report(Masked(failed))) << reason;
}

// ---- Live positions

// Asks once, when it is time. The records are empty when there was no news.
bool TProtocolo_VTR::Poll(TPuertoCom& port, Records& records, TErrorPr& error, TMonitorProc* monitor) {
    static std::atomic<unsigned> polls = 0;
    Polling& state = port.State<Polling>();
    if (const std::chrono::duration<double> wait = state.nextRequest - Clock::now(); wait.count() > 0)
        Sleep(monitor, wait.count());
    if (TMonitorProc::HayStop(monitor)) return error.Fail(StopError());
    if (!Session().strlen() && !LogIn(error, monitor)) return false;

    TrackingReply reply;
    const auto take = [&] {
        std::ranges::move(reply.records, std::back_inserter(records));
        if (reply.period) state.period = std::clamp(*reply.period, SmallestPeriod(), kLongestPeriod);
        return *reply.serverTime;
    };
    unsigned from = state.serverTime;
    if (++polls % kFullStateEvery == 0 || !from) {
        if (!Request(kState, "", false, reply, error, monitor)) return false;
        const unsigned now = take();
        // A channel begins as far back as it goes, for its tracks aren't stored.
        const bool goesOn = state.serverTime || !Channel().strlen();
        from =
            std::max(goesOn ? unsigned(Config->GPRS.GPRS_Last_Time) : 0, now - std::min(now, kOldestSeconds));
        if (now > 1) from = std::min(from, now);
    }
    if (!Request(kPositions, DString("&fecha=") << from, false, reply, error, monitor)) return false;
    Config->GPRS.GPRS_Last_Time = int(state.serverTime = take());
    state.nextRequest = Clock::now() + std::chrono::seconds(state.period);
    return true;
}

bool TProtocolo_VTR::Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool markOnly,
                                           TErrorPr& error, TEventoGPSMonitor& monitor) {
    fixes.Ultimo().Protocolo = NomProtocolo3;
    if (markOnly) return fixes.Ultimo().Valido = true;
    Records records;
    while (records.empty())
        if (!Poll(port, records, error, monitor.Proc)) return false;
    if (monitor.Cancelled()) return error.Fail(StopError());
    fixes.Vacia();
    fixes.Ultimo() = *records.front();
    for (size_t i = 1; i < records.size(); i++) fixes.Anyade(records[i].release());
    return true;
}

// The text is made here, and sent by a worker.
void TProtocolo_VTR::Guarda_Props_Movil(TDatosMovilMovingMap& mobile, TPuertoCom&) {
    DString attributes, error;
    mobile.Guarda_Atributos(attributes);
    DString url = Address("putstatee.php", DString("&datos=") << InQuery(attributes));
    const auto send = [](void* address, DString& reason, TMonitorProc* monitor) {
        DString ignored;
        return TInternetZKV().DescargaHTTP_ZKV_Str(*static_cast<DString*>(address), ignored, reason, monitor);
    };
    // "Sending..."
    if (!Ejecuta_Proceso_Lento(send, &url, error, PtrIdiomaDef->TrackServer[4], PtrIdiomaDef->ProgramName()))
        throw_TErrorPr(true, DString("Error en putstatee.php ") << Masked(url), error);
}

// ---- Recorded tracks

bool TProtocolo_VTR::Obtener_Contactos(std::vector<DString>& emails, TErrorPr& error) {
    struct Contact {
        DString name, email;
    };
    TMonitorProc monitor;
    TrackingReply reply;
    if (!LogIn(error, &monitor)) return false;
    monitor.Sleep(kSettleMs);
    const bool read = Request(kState, "", true, reply, error, &monitor);
    SetSession("");
    std::vector<Contact> contacts;
    std::unordered_map<std::string, size_t> byName;
    for (const auto& record : reply.records) {
        if (!record->Id_Movil.strlen()) continue;
        const auto [found, isNew] = byName.try_emplace(record->Id_Movil.c_str(), contacts.size());
        if (isNew) contacts.push_back({record->Id_Movil, ""});
        const TrackingAttribute attribute = Parsea_Atributos_VTR(record->Atributos.View(), true);
        if (attribute.field == CAMPO_MobileEmail) contacts[found->second].email = attribute.value;
    }
    for (const Contact& contact : contacts) emails.push_back(contact.email);
    return read;
}

static std::vector<DString> ContactsOrThrow(TProtocolo_VTR& protocol) {
    std::vector<DString> contacts;
    TErrorPr error;
    if (!protocol.Obtener_Contactos(contacts, error)) throw_TErrorPr(false, error.message, error.detail);
    return contacts;
}

void TProtocolo_VTR::Obten_Lista_Tracks_Disponibles(TPuertoCom&, TVectorTracksDisp& list) {
    const std::vector<DString> contacts = ContactsOrThrow(*this);
    list.Vacia();
    TTempsLocal day;
    day.Set_Ahora();
    for (int i = 0; i < kDaysListed; i++, day -= kDay)
        for (const DString& contact : contacts) {
            auto entry = std::make_unique<TTracksDisp>();
            day.A_Str_aaaa_mm_dd(entry->Nombre);
            entry->Nombre << " -- " << contact;
            entry->Numero = list.Numero();
            list.Anyade(entry.release());
        }
}

void TProtocolo_VTR::Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom&, bool,
                                 int number) {
    if (number < 0) throw_TErrorPr(false, "nvol<0", "");
    const std::vector<DString> contacts = ContactsOrThrow(*this);
    if (contacts.empty())
        throw_TErrorPr(false, PtrIdiomaDef->Comunicaciones[40001], "");  // "The account has no contacts."
    const DString contact = contacts[number % contacts.size()];
    TTempsUTC day;
    day.Set_Ahora();
    day.Set_Hora(TTemps());
    const auto from = unsigned(day.Segs1970() - kTrackingEpoch - kDay * double(number / contacts.size()));

    TErrorPr error;
    TrackingReply reply;
    DString query = DString("&fecha=") << from << "&fechaf=" << from + unsigned(kDay);
    if (const DString id = UpTo(" ", contact); id.strlen()) query << "&imei=" << InQuery(id);
    if (!LogIn(error, monitor.Proc) || !Request(kPositions, query, false, reply, error, monitor.Proc))
        throw_TErrorPr(false, error.message, error.detail);

    std::unordered_map<std::string, TVolGPS*> byName;
    for (const auto& record : reply.records) {
        if (!record->Es_Posicion) continue;
        TVolGPS*& track = byName[record->Id_Movil.c_str()];
        if (!track && byName.size() == 1) track = &tracks[0];
        if (!track) {
            tracks.Anyade(track = std::make_unique<TVolGPS>().release());
            track->Set_Color_Aleatorio();
        }
        track->nombre = record->Id_Movil;
        TPuntVol point;
        record->Exporta_a_PuntVol(point);
        track->Anyade_Punto_cp(point, -1, false);
    }
    for (TVolGPS& track : tracks) track.Recalculate();
}
