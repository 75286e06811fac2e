/*
 * Keeps the list of protocols and connects to devices through them. ConectaL settles the settings,
 * finds their protocol with Of and gives both to a Connection, which tries one port or searches
 * them in turn; what a search or a live reading learns then goes back into the settings on the
 * main thread. The list only grows, and its mutex is held for single accesses, so a protocol once
 * obtained may be used without the lock. The direct mode has no lock and belongs to the main
 * thread.
 */
#include "devices/TListaProtocolos.h"

#include "base/threads/MainThread.h"
#include "base/threads/TProcesosLentos.h"
#include "devices/TProtocoloGlobal.h"
#include "devices/TProtocolo_Externo.h"
#include "devices/garmin/TProtocoloGarmin.h"
#include "devices/instruments/TProtocoloGalileo.h"
#include "devices/instruments/TProtocoloTOP.h"
#include "devices/magellan/TProtocoloMagellan.h"
#include "devices/mlr/Loggers.h"
#include "devices/nmea/TProtocolo_APRS.h"
#include "devices/ports/TListaPuertosCOMM.h"
#include "devices/sirf/TProtocolo_Sirf.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "online/friends/TProtocolo_cPosServer.h"
#include "online/tracking/TProtocolo_VTR_Broadcast.h"
#include "settings/TConfig.h"

TListaProtocolos* const LProtocolos = new TListaProtocolos;  // outlives every thread

namespace {

// The fold over the comma adds them from left to right, so the order of the arguments is the order
// in the list.
template <class... Protocols>
void AddAll(TListaProtocolos& list) {
    (list.Anyade(std::make_unique<Protocols>()), ...);
}

// The protocol's own, else the user's, else the one that the options show him.
int SpeedOf(TProtocolo& protocol, DeviceOrder order, const TConfigPuerto& settings) {
    if (const int own = protocol.Baudios(nullptr, order); own > 0) return own;
    if (settings.velocidad > 0) return settings.velocidad;
    // Reached only when neither the protocol nor the user names a speed.
    VectorS<int> speeds;
    int usual = 0;
    DString text;
    protocol.Obten_Velocidades(speeds, usual, text);
    return usual > 0 ? usual : TProtocolo::kUsualBaud;
}

// One call of ConectaL.
struct Connection {
    // Holds references alone, so it must not outlive the call that makes it.
    TProtocolo& protocol;
    TEventoGPSMonitor& monitor;
    TDatosVersionGPS& version;
    DeviceOrder order;
    TPuertoCom& port;
    TErrorPr& error;
    const TConfigPuerto& settings;

    bool Open(int number) {
        if (number == PORT_USB && !protocol.Acepta_USB())
            return error.Fail(
                {false, "This protocol does not admit USB connections. Try a serial COM port connection.",
                 ""});
        if (protocol.UsarPuertoSerie())
            return TListaProtocolos::Conecta_S(SpeedOf(protocol, order, settings), number, port,
                                               settings.velocidad, error, settings);
        // A protocol without a serial port opens nothing here: the port object just learns where
        // the device is, and `number` isn't used.
        port.NumPuerto = settings.puerto;
        port.Config_Puerto = settings;
        return true;
    }

    void Close() {
        protocol.Desconecta(port);
        port.Cierra();
    }

    // Leaves the port open after a success and closed after a failure or an exception. Without
    // `wait`, a greeting that succeeds isn't enough: the device must also have told a version, or
    // the search would stop at a port where nobody has named himself.
    bool Try(int number, bool handshake, bool wait) {
        try {
            // Emptied first, since a version left from the port before would pass for an answer of
            // this one.
            version = {};
            if (Open(number) &&
                (!handshake || (protocol.ConectaP(monitor, port, version, order, wait, error) &&
                                (wait || version.version.strlen()))))
                return true;
        } catch (...) {
            Close();
            throw;
        }
        Close();
        return false;
    }

    // Turns the two kinds of device errors into false, so that a search can go on; other
    // exceptions pass through. The port is already closed by then, as Try does it before it throws
    // on.
    bool TryQuietly(int number, bool wait) {
        try {
            return Try(number, true, wait);
        } catch (const TErrorPr& thrown) {
            error = thrown;
        } catch (const TXErrorRScom&) {  // the next port may do
        }
        return false;
    }

    // From the port that answered last, once round.
    bool Search() {
        ListaPuertosCOM->Recalcula();
        const int first = ListaPuertosCOM->Puerto_Inicial(settings.firstPort);
        // With no serial port to start from, USB is the only chance, and so it gets the patient
        // try. Otherwise it gets a quick one before the serial ports.
        if (first < 0 && protocol.Acepta_USB()) return TryQuietly(PORT_USB, true);
        if (protocol.Acepta_USB() && TryQuietly(PORT_USB, false)) return true;
        // The last entry of the list is left out of the round. With four entries and a start at 2,
        // the ports tried are 2, 0 and 1. A count of 0 skips the loop, and with it the division.
        const int count = int(ListaPuertosCOM->Ports().size()) - 1;
        std::optional<TErrorPr> refusal;
        for (int i = 0; i < count && !monitor.Cancelled(); i++) {
            const int number = (first + i) % count;
            const char* trying = PtrIdiomaDef->Comunicaciones[12];  // "Trying %s..."
            monitor.Mensaje_Usuario(DString().Dsprintf(trying, ListaPuertosCOM->NameOf(number).c_str()));
            if (TryQuietly(number, false)) return true;
            // Later ports overwrite `error`, so the first refusal is set aside: a port that could
            // not be opened tells the user more than the silence of the others.
            if (port.refused && !port.unlikely && !refusal) refusal = error;
        }
        if (monitor.Cancelled()) return error.Fail(CancelledError());
        // Made to speak for the whole round, whichever port was tried last.
        port.refused = refusal.has_value();
        if (refusal) return error.Fail(*refusal);
        // "No device answers on any serial port"
        return error.Fail({false, PtrIdiomaDef->Comunicaciones[63], ""});
    }
};

}  // namespace

// ---- The list

TListaProtocolos::TListaProtocolos() {
    // TProtocoloGlobal must stay first: index 0 is what operator[] falls back on, and what
    // ConectaL takes for the automatic protocol.
    AddAll<TProtocoloGlobal, TProtocoloGarmin, TProtocoloMLR, TProtocoloMagellan, TProtocoloNMEA,
           TProtocolo_Sirf, TProtocoloTOP, TProtocoloTOP_Rapido, TProtocoloAircotec_XC_MXP, TProtocolo_Log_It,
           TProtocolo_Renschler, TProtocoloGalileo, TProtocoloFlytech5030, TProtocolo_MuzzyLogger,
           TProtocolo_Tracklogger, TProtocolo_APRS, TProtocolo_MLR_Nmea, TProtocolo_Kenwood_Nmea>(*this);
}

// Runs after the constructor has added the built-in protocols, so a plug-in that offers one of
// their names doesn't replace it. The pointers that ProtocolName hands out stay good because no
// protocol is removed.
void TListaProtocolos::Init() {
    TConfigPuerto::FindProtocol = [](const char* name) { return LProtocolos->BuscaNom(name); };
    TConfigPuerto::ProtocolName = [](int i) { return (*LProtocolos)[i].NomProtocolo.c_str(); };
    Aynade_Protocolos_PlugIns();
    AddAll<TProtocolo_VTR, TProtocolo_VTR_Broadcast>(*this);
    TProtocolo_cPosServer::Get();
}

void TListaProtocolos::Aynade_Protocolos_PlugIns() {
    VectorS<DString> offered;
    ListaMapasPlugIn->GetListaProtocolos(offered);
    for (const DString& text : offered) Anyade(std::make_unique<TProtocolo_Externo>(text));
}

TProtocolo& TListaProtocolos::Anyade(std::unique_ptr<TProtocolo> protocol) {
    // One lock covers the search and the insertion; otherwise two threads could both add the same
    // name. References given out earlier survive the growth of the vector, which holds only
    // pointers.
    const std::lock_guard lock(mutex_);
    for (const auto& listed : protocols_)
        if (listed->NomProtocolo == protocol->NomProtocolo) return *listed;
    return *protocols_.emplace_back(std::move(protocol));
}

int TListaProtocolos::Numero() const {
    const std::lock_guard lock(mutex_);
    return int(protocols_.size());
}

TProtocolo& TListaProtocolos::operator[](int i) const {
    const std::lock_guard lock(mutex_);
    // A negative index becomes a huge size_t and so leads to entry 0 as well. Callers rely on it:
    // the -1 of BuscaNom ends at the automatic protocol.
    return *protocols_[size_t(i) < protocols_.size() ? size_t(i) : 0];
}

// Must not be called with mutex_ held: Numero and operator[] lock it themselves, and it isn't
// recursive. Locking anew at each step does no harm, as entries neither move nor vanish.
int TListaProtocolos::BuscaNom(const char* name) const {
    for (int i = 0; i < Numero(); i++)
        if (!(*this)[i].NomProtocolo.Strcmpi(name)) return i;
    return -1;
}

TProtocolo* TListaProtocolos::Busca_Protocolo(int unitCode) const {
    return unitCode == UNIT_Garmin ? &(*this)[BuscaNom(TProtocoloGarmin::kName)] : nullptr;
}

TProtocolo& TListaProtocolos::Of(const TConfigPuerto& settings) const {
    // A name counts before the stored number. One that is no longer listed, such as that of a
    // plug-in not loaded, gives the automatic protocol.
    return (*this)[settings.protocolName.strlen() ? BuscaNom(settings.protocolName) : settings.protocol];
}

TProtocolo* TListaProtocolos::Actual_Num_Puerto(int portIndex) const {
    return Config->puertos.Existe(portIndex) ? &Of(Config->puertos[portIndex]) : &(*this)[0];
}

void TListaProtocolos::GetInfoStrDlg(const TConfigPuerto& settings, DeviceOrder order, DString& text) const {
    text = settings.Descripcion();
    TProtocolo& protocol = Of(settings);
    VectorS<int> speeds;
    int usual = 0;
    DString remark;
    protocol.Obten_Velocidades(speeds, usual, remark);
    const int baud = settings.velocidad > 0 ? settings.velocidad : protocol.Baudios(nullptr, order);
    // The speed is shown only where the protocol offers a choice.
    if (speeds.Numero() > 1 && baud > 0) text << " " << baud;
}

UnitCode TListaProtocolos::SmellDriveGPS(const char* volume, TStringNomFitx& file) const {
    // The first protocol that recognises the volume decides, so the order of the list counts.
    for (int i = 0; i < Numero(); i++)
        if (const UnitCode code = (*this)[i].SmellDriveGPS(volume, file)) return code;
    return UNIT_None;
}

// ---- Mounted units

TListaProtocolos::DirectUnit::DirectUnit(UnitCode code, const char* volume)
    : formerCode_(std::exchange(LProtocolos->directCode_, code)),
      formerVolume_(std::exchange(LProtocolos->directVolume_, volume)) {}

// Puts back what was there before, not UNIT_None, so these objects may be nested as long as they
// end in reverse order.
TListaProtocolos::DirectUnit::~DirectUnit() {
    LProtocolos->directCode_ = formerCode_;
    LProtocolos->directVolume_ = formerVolume_;
}

TConfigPuerto TListaProtocolos::SettingsForJob(int portIndex) const {
    // Outside the direct mode the index must exist, as it isn't checked here.
    if (!dispositivo_directo()) return Config->puertos[portIndex];
    TConfigPuerto unit;
    unit.puerto = PORT_USB;
    unit.protocolName = directCode_ == UNIT_Garmin ? TProtocoloGarmin::kName : TProtocoloMagellan::kName;
    unit.texto = directVolume_;
    return unit;
}

// ---- Connecting

bool TListaProtocolos::Conecta_S(int baud, int portNumber, TPuertoCom& port, int configuredBaud,
                                 TErrorPr& error, const TConfigPuerto& settings) {
    // Builds the user's message from the port's. The name is cut from the reason so that it isn't
    // said twice: "COM3: Access denied" becomes "The port COM3 cannot be opened (Access denied)".
    const auto explained = [&](const TErrorPr& reason) {
        const DString name = ListaPuertosCOM->NameOf(portNumber);
        DString text = PtrIdiomaDef->Comunicaciones[5];  // "The port %s cannot be opened"
        DString why = reason.message;
        text.Sustituye("%s", name);
        why.Sustituye(DString(name) << ": ", "");
        if (why.strlen()) text << " (" << why << ")";
        return TErrorPr(true, text, "");
    };
    // A refusal may come as false or as an exception; both get the same wording and reach the
    // caller in the form they came.
    try {
        return port.ConectaM(baud, portNumber, configuredBaud, error, settings) ||
               error.Fail(explained(error));
    } catch (const TErrorPr& thrown) {
        throw explained(thrown);
    }
}

bool TListaProtocolos::Answers(TEventoGPSMonitor& monitor, const TConfigPuerto& settings) const {
    constexpr int kLongestMs = 3000;
    TConfigPuerto alone = settings;
    // Works on a copy, so that the auxiliary ports are left out without touching the caller's
    // settings.
    alone.auxPort = alone.auxPort2 = -1;
    TDatosVersionGPS version;
    TErrorPr error;
    TPuertoCom port;
    const TPuertoCom::Watch watch(port, monitor, kLongestMs);
    Connection connection{Of(alone), monitor, version, ORDER_Live, port, error, alone};
    const bool found = connection.TryQuietly(alone.puerto, false);
    // Only a success leaves the port open; after a failure Try has closed it.
    if (found) connection.Close();
    return found;
}

bool TListaProtocolos::ConectaL(TEventoGPSMonitor& monitor, TDatosVersionGPS& version, DeviceOrder order,
                                int portIndex, TPuertoCom& port, bool handshake, TErrorPr& error,
                                const TConfigPuerto* given) {
    // A copy, so that a change of the record during the talk doesn't reach the connection. What
    // the caller gives comes first, then the record, then the defaults.
    const TConfigPuerto settings = given                               ? *given
                                   : Config->puertos.Existe(portIndex) ? Config->puertos[portIndex]
                                                                       : TConfigPuerto();
    const TPuertoCom::Watch watch(port, monitor);
    Connection connection{Of(settings), monitor, version, order, port, error, settings};
    const bool search = settings.puerto == PORT_Automatic && connection.protocol.UsarPuertoSerie();
    // `handshake` counts only for a single port. A search always greets, since an open port alone
    // proves no device.
    if (!(search ? connection.Search() : connection.Try(settings.puerto, handshake, true))) {
        const bool anyProtocol = &connection.protocol == &(*this)[0];
        // Applies to a single port with the automatic protocol, when nothing is stored for this
        // index. Lee is called on a temporary, so `settings` stays as it is.
        if (port.unlikely && !search && anyProtocol && settings.store &&
            !TConfigPuerto(settings).Lee(portIndex))
            // Who has chosen nothing knows no port. "No device answers yet. Is it turned on, and connected?"
            error = TErrorPr(false, PtrIdiomaDef->Comunicaciones[22119], "");
        return false;
    }

    const int heardAt = order == ORDER_Live && port.detected ? port.Baud() : TProtocolo::kAnyBaud;
    if (search || heardAt > 0)
        RunOnMainThread([portIndex, search, found = port.NumPuerto, heardAt] {
            TConfigPuerto& kept = Config->puertos[portIndex];
            if (search && !TConfigPuerto(kept).Lee(portIndex)) kept.puerto = PORT_Automatic;
            // The next search starts here, through Puerto_Inicial, and so usually meets the device
            // at its first serial port.
            if (search) kept.firstPort = found;
            if (heardAt > 0) kept.velocidad = heardAt;
            Config->puertos.Guarda();
        });
    port.Version_Dispositivo = version.version;
    version.protocol = connection.protocol.GetNomProtocolo(&port);
    version.port = settings.puerto;
    return true;
}
