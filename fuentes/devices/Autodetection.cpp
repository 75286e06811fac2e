// The search for a GPS on all ports.
#include "devices/Autodetection.h"

#include "base/Platform.h"
#include "devices/TListaProtocolos.h"
#include "devices/TThreadComm.h"
#include "devices/ports/TListaPuertosCOMM.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

namespace {

// With two passes, a silent port costs half a second in the first and up to four seconds in the
// second, so a receiver that talks steadily is found before any port gets the long wait.
constexpr int kListenMs[] = {500, 4000};                              // by pass
// The order matters beyond the listening: FindOnPort opens each port at the first entry.
constexpr int kSpeeds[] = {4800, 9600, 38400, 115200, 19200, 57600};  // the rare ones last
constexpr int kUnlistedPort = -1;

// The name of the protocol, or null. Noise from a line at another speed holds every byte, but hardly SiRF's
// two pairs.
const char* Classify(std::string_view bytes) {
    constexpr size_t kShortestText = 40, kShortestBinary = 20;
    constexpr int kMostHighInText = 10, kFewestHighInBinary = 4;
    const auto high = std::ranges::count_if(bytes, [](char c) { return c & 0x80; });
    const auto holds = [&](std::string_view part) { return bytes.find(part) != bytes.npos; };
    // Text is tested first and needs all its marks together. A piece of 40 bytes with 10 high
    // ones, a comma, a dollar and a line end passes; with 11 high ones it can only pass as binary.
    if (bytes.size() >= kShortestText && high <= kMostHighInText && holds(",") && holds("$") &&
        (holds("\r") || holds("\n")))
        return "NMEA";
    if (bytes.size() >= kShortestBinary && high >= kFewestHighInBinary && holds("\xA0\xA2") &&
        holds("\xB0\xB3"))
        return "Sirf";
    return nullptr;
}

// Receivers speak once a second.
const char* ListenOneRound(TPuertoCom& port) {
    constexpr int kRoundMs = 1200;
    constexpr size_t kTelling = 300;  // bytes of any protocol; what holds none by then is noise
    const double end = GetTickCountAdvD() + kRoundMs;
    // Four things end the loop: a known protocol, 300 bytes, the time, or a read that brings
    // nothing. Each read gets only what is left of the round, so after 400 ms the next may take
    // 800. The round is longer than a second, so that one burst falls into it whenever it begins.
    while (!Classify(port.Pending()) && port.Pending().size() < kTelling && GetTickCountAdvD() < end &&
           port.ReadMore(int(end - GetTickCountAdvD()))) {
    }
    return Classify(port.Pending());
}

void Actu_Msg_Autodetect(int baud, int port, TEventoGPSMonitor& monitor) {
    const DString name = ListaPuertosCOM->NameOf(port) << "  " << baud;
    // "Trying %s"
    monitor.Mensaje_Usuario(DString().Dsprintf(PtrIdiomaDef->Comunicaciones[12], name.c_str()));
}

bool FindOnPort(int number, int ms, TAutodetectData& found, TEventoGPSMonitor& monitor, TPuertoCom& port) {
    TErrorPr error;
    try {
        if (!TListaProtocolos::Conecta_S(kSpeeds[0], number, port, TProtocolo::kAnyBaud, error,
                                         TConfigPuerto())) {
            // The reason is kept for the final message of Autodetect_GPS, and a later refusal
            // replaces an earlier one.
            if (port.refused && !port.unlikely) found.Error = error.message;
            return false;
        }
        if (const auto heard = ListenForReceiver(port, monitor, ms))
            found = {number, heard->protocol, heard->baud, true, {}};
    } catch (const TXErrorRScom&) {  // the next port may do
    }
    // Reached after silence, after a find and after a port error alike, so that the port object is
    // free for the next number.
    port.Cierra();
    return found.Encontrado;
}

bool FindGarminDisk(TAutodetectData& found, TEventoGPSMonitor& monitor, TPuertoCom& port) {
    TConfigPuerto usb;
    usb.puerto = PORT_USB;
    usb.protocolName = LProtocolos->Busca_Protocolo(UNIT_Garmin)->NomProtocolo;
    TDatosVersionGPS version;
    TErrorPr error;
    // Unlike the serial ports, which are only listened to, the unit is greeted here. The settings
    // are given, so the port index 0 picks no record.
    if (LProtocolos->ConectaL(monitor, version, ORDER_Search, 0, port, true, error, &usb))
        found = {PORT_USB, usb.protocolName, kSpeeds[0], true, {}};
    return found.Encontrado;
}

// The path that the user chose last comes first, unless it is listed anyway.
std::vector<int> PortsToTry() {
    // The list is made anew in each pass, so a receiver plugged in during the first can still be
    // found in the second.
    ListaPuertosCOM->Recalcula();
    const auto listed = ListaPuertosCOM->Ports();
    const DString chosen = Config->Com.DescripcionPuerto.d_str();
    std::vector<int> numbers;
    if (chosen.strlen() && !std::ranges::count(listed, chosen, &TDescPuertoSerie::descripcion))
        numbers.push_back(kUnlistedPort);
    for (const TDescPuertoSerie& port : listed)
        if (port.numero >= 0) numbers.push_back(port.numero);
    return numbers;
}

}  // namespace

std::optional<HeardReceiver> ListenForReceiver(TPuertoCom& port, TEventoGPSMonitor& monitor, int ms,
                                               int first) {
    std::vector<int> speeds(std::begin(kSpeeds), std::end(kSpeeds));
    // A speed to begin with is moved, not tried twice: 9600 gives 9600, 4800, 38400 and so on. One
    // that isn't in kSpeeds is simply put in front.
    if (first > 0) std::erase(speeds, first), speeds.insert(speeds.begin(), first);
    for (const int baud : speeds) {
        if (monitor.Cancelled() || !port.Cambia_Velocidad(baud)) break;
        Actu_Msg_Autodetect(baud, port.NumPuerto, monitor);
        if (baud == speeds.front() && !port.ReadMore(ms)) break;  // at no speed all would be silence
        if (const char* protocol = ListenOneRound(port)) return HeardReceiver{protocol, baud};
    }
    return {};
}

DString FoundText(const char* protocol, int port) {
    DString text = PtrIdiomaDef->Comunicaciones[61];  // "A GPS has been found:"
    return text << ' ' << protocol << ", " << ListaPuertosCOM->NameOf(port);
}

void Autodetect_GPS(TAutodetectData& found, TEventoGPSMonitor& monitor, TPuertoCom& port) {
    for (const int ms : kListenMs) {
        const std::vector<int> numbers = PortsToTry();
        monitor.Start(int(numbers.size()));
        if (monitor.Cancelled() || FindGarminDisk(found, monitor, port)) break;
        for (const int number : numbers) {
            if (monitor.Cancelled() || FindOnPort(number, ms, found, monitor, port)) break;
            monitor.Progress2(STEP_Plain);
        }
        if (found.Encontrado) break;
    }
    if (found.Encontrado) return;
    // A find wins over a cancel, since it has returned above. A cancel in turn wipes a refusal
    // noted on the way.
    if (monitor.Cancelled()) return void(found.Error = "");  // who breaks it off knows that
    const DString refusal = found.Error.strlen() ? DString("\n") << found.Error : DString();
    found.Error = DString(PtrIdiomaDef->Comunicaciones[62]) << refusal;  // "No GPS has been found"
}
