#include "navigation/TThreadTiempoReal.h"

#include <filesystem>

#include "base/Platform.h"
#include "base/SerialDevices.h"
#include "base/TRegistra.h"
#include "base/threads/MainThread.h"
#include "devices/Autodetection.h"
#include "devices/TListaProtocolos.h"
#include "devices/TProtocoloGlobal.h"
#include "devices/ports/TListaPuertosCOMM.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "navigation/LiveModes.h"
#include "settings/PassingPort.h"
#include "settings/TConfig.h"

namespace {

constexpr int kUsualTries = 20, kTriesOfNetwork = 200;
constexpr int kPauseOfNetworkMs = 2000, kPauseOfSearchMs = 500, kSleepSliceMs = 20;
constexpr double kLongWait = 20;

TErrorPr ErrorOf(const char* message) {
    TErrorPr error;
    error.message = message;
    error.serious = true;
    return error;
}

bool IsThere(const std::string& path) {
    std::error_code ignored;
    return std::filesystem::exists(path, ignored);
}

// The numbers of all ports that are set up, but for that of this GPS.
std::vector<int> NumbersOfOthers(int own) {
    std::vector<int> numbers;
    for (int i = 0; i < Config->puertos.Numero(); i++) {
        if (!Config->puertos.Existe(i)) continue;
        const TConfigPuerto& port = Config->puertos[i];
        numbers.insert(numbers.end(), {port.auxPort, port.auxPort2});
        if (i != own) numbers.push_back(port.puerto);
    }
    std::erase_if(numbers, [](int number) { return number < 0; });
    return numbers;
}

// An old receiver counts the weeks in ten bits, and after the last one tells a date of long ago.
void MendWeek(TTempsUTC& time) {
    constexpr double kDay = 24 * 3600, kCycle = 1024 * 7 * kDay;
    TTempsUTC now;
    now.Set_Ahora();
    if (std::abs((now - time).segs - kCycle) < kDay) time += kCycle;
}

}  // namespace

TThreadTiempoReal::TThreadTiempoReal(int port) : TThreadZKV("TThreadTiempoReal"), Num_Puerto(port) {}

bool TThreadTiempoReal::Inicia(TEventoGPS* sink) {
    Parate();
    RegistraComun("Orden MovingMap thread Inicia");
    settings_ = Config->puertos[Num_Puerto];
    heardOn_ = "";
    besideSince_ = -INFINITY;
    knownPort_ = settings_.puerto, moved_ = false;
    othersNumbers_ = NumbersOfOthers(Num_Puerto);
    others_.clear();
    for (const int number : othersNumbers_) others_.push_back(SerialDeviceName(number));
    // A unit that shows as a disk tells no positions. Another one may.
    if (settings_.puerto == PORT_USB)
        settings_.puerto = PORT_Automatic, settings_.protocolName = "Auto-Detect";
    Protocolo = &LProtocolos->Of(settings_);
    // Until the user has chosen a port, the GPS may be on any.
    if (Searches() && !TConfigPuerto(settings_).Lee(Num_Puerto)) settings_.puerto = PORT_Automatic;
    // Without its port it may have come back on another one, before the program was started.
    if (const std::string port = SerialDeviceName(settings_.puerto);
        settings_.puerto >= 0 && Protocolo->UsarPuertoSerie() && !IsThere(port))
        heardOn_ = port.c_str();
    Sink = sink;
    Parar = false;
    stop_.Reset();
    return Start();
}

void TThreadTiempoReal::Parate() {
    Parar = true;
    stop_.Cancelar();
    WaitForEnd();
}

bool TThreadTiempoReal::GetStaticNavigation() { return Config->TiempoReal.UseStaticNavigation_p > 0; }

// ---- What waits for the main thread

std::deque<PortReading> TThreadTiempoReal::TakeReadings() {
    const std::scoped_lock lock(mutex_);
    return std::exchange(readings_, {});
}

std::optional<TErrorPr> TThreadTiempoReal::TakeError() {
    const std::scoped_lock lock(mutex_);
    return std::exchange(error_, {});
}

DString TThreadTiempoReal::TakeFound() {
    const std::scoped_lock lock(mutex_);
    return std::exchange(found_, {});
}

bool TThreadTiempoReal::Get_Status_Downloads(DString& text) {
    TTempsUTC now;
    now.Set_Ahora();
    const std::scoped_lock lock(mutex_);
    if (!lookingSince_.Es_NULL()) {
        if (refusal_.strlen()) return text = refusal_, true;
        // "No GPS is heard. Is it plugged in and switched on?", "Looking for the GPS."
        text = PtrIdiomaDef->MovingMap[now - lookingSince_ > kLongWait ? 22216 : 22215];
        text << "  " << stop_.Texto_Proceso(true);
        return true;
    }
    // Of a cable the errors that are borne only say, in the words of a protocol, that nothing useful comes.
    if (Texto_Error.strlen() && !Protocolo->UsarPuertoSerie()) return text = Texto_Error, true;
    if (!Texto_Error.strlen() && (Inicio_Pregunta.Es_NULL() || now - Inicio_Pregunta <= kLongWait))
        return false;
    return text = PtrIdiomaDef->MovingMap[95], true;  // "Waiting for data"
}

void TThreadTiempoReal::Queue(PortReading reading) {
    std::unique_lock lock(mutex_);
    readings_.push_back(std::move(reading));
    const bool first = readings_.size() == 1;
    lock.unlock();
    if (first && Sink) Sink->Post_MessageNew(kLiveMessage, LIVE_Position, unsigned(Num_Puerto));
}

void TThreadTiempoReal::PostState(TDatosGPSActual record, int state) {
    record.Estado = state;
    record.Valido = false;
    Queue({std::move(record)});
}

void TThreadTiempoReal::PostMessagePunt(TVecDatosGPSActual& fixes) {
    for (TDatosGPSActual& fix : fixes) {
        fix.Estado = TDatosGPSActual::kDataReceived;
        MendWeek(fix.Hora);
        if (const bool last = &fix == &fixes.Ultimo(); last || fix.Valido) Queue({fix, last});
    }
}

void TThreadTiempoReal::PostMessageErrorGrave(const TErrorPr& error) {
    if (Parar || Searches()) return;
    RegistraComun(error.message);
    Locked([&] { error_ = error; });
    if (Sink) Sink->Post_MessageNew(kLiveMessage, LIVE_Error, unsigned(Num_Puerto));
}

// ---- The thread

bool TThreadTiempoReal::Searches() const {
    return dynamic_cast<const TProtocoloGlobal*>(Protocolo) || heardOn_.strlen();
}

void TThreadTiempoReal::NoteHeard(const TPuertoCom& port) {
    constexpr double kListEveryMs = 10000;
    if (!heardOn_.strlen()) heardOn_ = ListaPuertosCOM->NameOf(port.NumPuerto);
    const double now = GetTickCountAdvD();
    if (now - besideSince_ < kListEveryMs) return;
    besideSince_ = now;
    beside_ = SerialDevices();
    if (const auto own = std::ranges::find(beside_, heardOn_.View()); moved_ && own != beside_.end())
        TellPort(int(own - beside_.begin()));
    std::erase_if(beside_, [](const std::string& path) { return !IsThere(path); });
}

// Jobs and the next start find it there, until the program ends: then it mostly has its old port again.
void TThreadTiempoReal::TellPort(int number) {
    if (number == knownPort_ || std::ranges::count(othersNumbers_, number)) return;
    RunOnMainThread([index = Num_Puerto, before = std::exchange(knownPort_, number), number] {
        TConfigPuerto& port = Config->puertos[index];
        if (port.puerto == before) UsePortMeanwhile(port, index, number);  // else the user has chosen one
    });
}

// While a device is unplugged, the number of its port may stand for another one. After a sleep, or in another
// socket, it may have another port.
bool TThreadTiempoReal::IsPortBack(TEventoGPSMonitor& monitor) {
    if (!heardOn_.strlen() || settings_.puerto < 0) return true;
    ListaPuertosCOM->Recalcula();
    const auto ports = ListaPuertosCOM->Ports();
    const auto port = std::ranges::find(ports, heardOn_, &TDescPuertoSerie::descripcion);
    if (port != ports.end()) settings_.puerto = port->numero;
    if (IsThere(heardOn_.c_str())) return ListaPuertosCOM->NameOf(settings_.puerto) == heardOn_;

    for (const auto& [number, path] : ports) {
        const auto isAmong = [&](const std::vector<std::string>& paths) {
            return std::ranges::count(paths, path.View()) > 0;
        };
        TConfigPuerto moved = settings_;
        moved.puerto = number;
        if (number < 0 || isAmong(beside_) || isAmong(others_) ||
            std::ranges::count(othersNumbers_, number) || !IsThere(path.c_str()) ||
            !LProtocolos->Answers(monitor, moved))
            continue;
        settings_ = moved, heardOn_ = path, besideSince_ = -INFINITY, moved_ = true;
        return true;
    }
    return false;
}

void TThreadTiempoReal::Run() {
    RegistraComun("MovingMap thread starts");
    do ReadOnce();
    while (Searches() && stop_.Sleep(kPauseOfSearchMs, kSleepSliceMs));
    RegistraComun("EndThread3");
}

void TThreadTiempoReal::ReadOnce() {
    TPuertoCom port;
    try {
        Read(port);
    } catch (const TErrorPr& error) {
        PostMessageErrorGrave(error);
    } catch (const TXErrorRScom& error) {
        DString text;
        error.GetString(text);
        PostMessageErrorGrave(ErrorOf(text));
    } catch (...) {
        PostMessageErrorGrave(ErrorOf("Undefined error 2 in TThreadTiempoReal::Run"));
    }
    Protocolo->Fin_Pregunta_Datos_Actual();
    Protocolo->Desconecta(port);
}

void TThreadTiempoReal::NoteFound(const TPuertoCom& port, const char* protocol) {
    settings_.firstPort = port.NumPuerto, settings_.velocidad = port.Baud();  // where it will come back
    Locked([&] { found_ = FoundText(protocol, port.NumPuerto), refusal_ = "", lookingSince_ = {}; });
    if (Sink) Sink->Post_MessageNew(kLiveMessage, LIVE_Found, unsigned(Num_Puerto));
}

void TThreadTiempoReal::Read(TPuertoCom& port) {
    TMonitorProcHijo progress(&stop_, 0);  // each of its phases takes back its own cancel, never its parent's
    TEventoGPSMonitor monitor{.Proc = &progress};
    TVecDatosGPSActual fixes;
    fixes.Ultimo().Protocolo = Protocolo->Nom3();
    PostState(fixes.Ultimo(), TDatosGPSActual::kNotKnownYet);
    Locked([&] {
        Inicio_Pregunta.Set_Ahora();
        if (Searches() && lookingSince_.Es_NULL()) lookingSince_.Set_Ahora();
    });

    TDatosVersionGPS version;
    if (TErrorPr error;
        !IsPortBack(monitor) ||
        !LProtocolos->ConectaL(monitor, version, ORDER_Live, Num_Puerto, port, true, error, &settings_)) {
        Locked([&] { refusal_ = port.refused ? error.message : DString(); });
        return PostMessageErrorGrave(error);
    }
    if (Searches()) NoteFound(port, version.protocol);
    RegistraComun(DString("Thread Connected nport=") << Num_Puerto);

    while (!Parar && Pregunta_Datos_Actual(fixes, port, monitor)) {
        PostMessagePunt(fixes);
        fixes.Vacia();
        if (Protocolo->UsarPuertoSerie()) NoteHeard(port);
    }
}

// One poll, which is tried again after light errors.
bool TThreadTiempoReal::Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port,
                                              TEventoGPSMonitor& monitor) {
    const bool serial = Protocolo->UsarPuertoSerie();
    const int own = Protocolo->GetNumMaxErroresAntesDeCancelar();
    TErrorPr error;
    for (int tries = own >= 0 ? own : serial ? kUsualTries : kTriesOfNetwork; tries > 0 && !Parar; tries--) {
        Locked([&] { Inicio_Pregunta.Set_Ahora(); });
        bool read = false;
        try {
            read = Protocolo->Pregunta_Datos_Actual(fixes, port, false, error, monitor);
        } catch (const TErrorPr& thrown) {
            error = thrown;
        }
        if (!read && error.message == kUnsupportedMessage)
            // "The GPS that is set up (%s) gives no positions this way. Unplug it, ..."
            error.message.Dsprintf(PtrIdiomaDef->Comunicaciones[22118], Protocolo->NomProtocolo.c_str());
        Locked([&] { Texto_Error = read ? DString() : error.message; });
        if (read) return true;
        if (Parar) return false;
        PostState(fixes.Ultimo(), TDatosGPSActual::kNoData);
        if (!error.serious) break;  // only those are worth another try
        if (!serial) stop_.Sleep(kPauseOfNetworkMs, kSleepSliceMs);
    }
    PostMessageErrorGrave(error);
    return false;
}
