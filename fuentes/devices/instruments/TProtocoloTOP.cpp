#include "devices/instruments/TProtocoloTOP.h"

#include "files/translations/TIdiomaDef.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kTimeOut = 600, kMessageTimeOut = 4 * kTimeOut;
constexpr double kUnitsPerDegree = 6000;  // hundredths of a minute

// A message: "@@", two letters, its data, the XOR of letters and data, CR LF.
constexpr std::string_view kWaypoint = "@@WP", kRoute = "@@RT", kOk = "@@OK";
constexpr size_t kTrailerSize = 3, kNameWidth = 11;
enum WaypointField : size_t {
    kAltitudeAt = 5,
    kNameAt = 7,
    kLatitudeAt = 22,
    kLongitudeAt = 25,
    kWaypointSize = 28
};
constexpr size_t kRouteSize = 5;

std::string Message(std::string_view kind, const std::string& data) {
    std::string message = std::string(kind) + data;
    return message + char(TComandaNMEA::Calcula_Checksum(message.data() + 2, int(message.size()) - 2)) +
           "\r\n";
}

DString Dump(std::string_view bytes) { return DString::Hexadecimal(bytes.data(), int(bytes.size())); }

// Without its trailer; empty when none begins for a while. What stands before it goes.
std::string ReceiveMessage(TPuertoCom& port, std::string_view kind, size_t size, const char* shortText) {
    while (port.Await(kind.size(), kMessageTimeOut) && !port.Pending().starts_with(kind)) port.Consume(1);
    if (!port.Pending().starts_with(kind)) return {};
    const std::string message = port.Take(size, kMessageTimeOut);
    if (port.Interrupted()) return {};
    if (message.size() < size) throw WrongAnswerError(shortText, Dump(message));
    port.Take(kTrailerSize, kTimeOut);
    return message;
}

double Degrees(std::string_view message, size_t at) {
    return (uint8_t(message[at]) + uint8_t(message[at + 1]) * 256 + int8_t(message[at + 2]) * 65536) /
           kUnitsPerDegree;
}

std::string Units(double degrees) {
    const int units = TruncInt(degrees * kUnitsPerDegree);
    return {char(units), char(units >> 8), char(units >> 16)};
}

// Null: none has come.
std::unique_ptr<TBaliza> Bajar_Baliza(TPuertoCom& port) {
    const std::string message = ReceiveMessage(port, kWaypoint, kWaypointSize, "Mensaje de balizas corto");
    if (message.empty()) return nullptr;
    const double latitude = Degrees(message, kLatitudeAt), longitude = Degrees(message, kLongitudeAt);
    if (std::abs(latitude) > 90 || std::abs(longitude) > 180)
        throw WrongAnswerError("Wrong coordinates received. y>90 ! ", Dump(message));
    auto waypoint = std::make_unique<TBaliza>();
    DString name = message.substr(kNameAt, kNameWidth).c_str();
    name.Saca_Espacios_AntesDespues();
    waypoint->SetSubString(TBaliza::Name, name);
    waypoint->Coord.SetDegrees(longitude, latitude);
    waypoint->Coord.alt = float(uint8_t(message[kAltitudeAt]) * 256 + uint8_t(message[kAltitudeAt + 1]));
    port.Send(Message(kOk, ""));
    return waypoint;
}

void Keep(TEventoGPSMonitor& monitor, TBalizasBase& list, std::unique_ptr<TBaliza> waypoint) {
    list.Anyade(*waypoint.release(), -1, false);
    monitor.Progress2(STEP_Record, list.Numero());
    monitor.Post(DEVICE_ElementReceived);
}

// Again and again, until the instrument listens.
void SendUntilAnswered(TEventoGPSMonitor& monitor, TPuertoCom& port, const std::string& message,
                       const char* refusedText) {
    constexpr int kReplyTimeOut = 1000, kSilencesBeforeAdvice = 5;
    std::string reply;
    for (int silences = 0; reply.empty(); silences++) {
        // "The instrument does not answer. Press the..."
        if (silences == kSilencesBeforeAdvice) monitor.Mensaje_Error(PtrIdiomaDef->Comunicaciones[39]);
        port.Vacia_Buffers();
        port.Send(message);
        reply = port.Take(kOk.size() + kTrailerSize, kReplyTimeOut);
        monitor.ThrowIfCancelled();
    }
    if (!reply.starts_with(kOk)) throw WrongAnswerError(refusedText, Dump(reply));
}

std::string WaypointMessage(const TBaliza& waypoint) {
    constexpr std::string_view kFixedBytes{"DE\4\0", 4};
    if (!waypoint.Coord.Rellenado()) throw_TErrorPr(true, "errutm", "");
    DString name = waypoint.GetSubString(TBaliza::Name);
    name.Elimina_Caracteres_128();
    std::string data = {'\xC1'}, field = name.c_str();
    field.resize(kNameWidth, ' ');
    const int altitude = std::clamp(TruncInt(waypoint.Coord.alt), 0, UINT16_MAX);
    data.append({char(altitude >> 8), char(altitude)}).append(field).append(kFixedBytes);
    return Message(kWaypoint, data + Units(waypoint.Coord.Lat()) + Units(waypoint.Coord.Lon()));
}

}  // namespace

TProtocoloTOP::TProtocoloTOP(const char* name)
    : TProtocolo_Terminal(name, 0, kTimeOut, "ATN", kAllTransfers & ~kSendTracks) {
    SetSpeeds({9600, 57600}, 9600);
}

TProtocoloTOP_Rapido::TProtocoloTOP_Rapido(const char* name) : TProtocoloTOP(name) {
    SetSpeeds({19200, 57600, 115200}, 19200);
}

TProtocoloAircotec_XC_MXP::TProtocoloAircotec_XC_MXP() : TProtocoloTOP_Rapido("Aircotec XC Trainer MXP") {
    Version_Larga = true;
    SetSpeeds({19200, 57600}, 19200);
}

// What to press on the instrument.
bool TProtocoloTOP::Mensaje_Comanda(TPuertoCom*, DeviceOrder order, DString& text) {
    // "On the instrument, open the waypoint menu..."
    if (order == ORDER_SendWaypoints) text = PtrIdiomaDef->Comunicaciones[38];
    // "On the instrument, choose each waypoint..."
    else if (order == ORDER_DownloadWaypoints)
        text = PtrIdiomaDef->Comunicaciones[37];
    // "On the instrument, open the list of...", "Then press the key that sends it to the PC."
    else if (DownloadsTracks(order))
        (text = PtrIdiomaDef->Comunicaciones[34]) << PtrIdiomaDef->Comunicaciones[35];
    else
        return false;
    return true;
}

bool TProtocoloTOP_Rapido::Mensaje_Comanda(TPuertoCom* port, DeviceOrder order, DString& text) {
    if (!DownloadsTracks(order)) return TProtocoloTOP::Mensaje_Comanda(port, order, text);
    // "On the instrument, open the list of...", "Then press the key for the fast (PWC)..."
    (text = PtrIdiomaDef->Comunicaciones[34]) << PtrIdiomaDef->Comunicaciones[40];
    return true;
}

void TProtocoloTOP::Enviar_Tracks(TEventoGPSMonitor&, const VectorP<TVolGPS>&, TPuertoCom&) {
    throw_TErrorPr(false, PtrIdiomaDef->Comunicaciones[30], "");  // "Tracks cannot be sent"
}

void TProtocoloTOP::Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) {
    monitor.Start(TEventoGPSMonitor::kUnknownTotal);
    while (!monitor.Cancelled())
        if (auto waypoint = Bajar_Baliza(port); waypoint && !file.Contiene(*waypoint))
            Keep(monitor, file, std::move(waypoint));
    if (!file.Numero()) throw CancelledError();
}

void TProtocoloTOP::Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints,
                                   TPuertoCom& port) {
    monitor.Start(waypoints.Numero());
    for (const TBaliza& waypoint : waypoints) {
        SendUntilAnswered(monitor, port, WaypointMessage(waypoint),
                          "Error en la recepción 0x1B al enviar balizas.");
        monitor.Progress2(STEP_Record);
    }
}

void TProtocoloTOP::Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) {
    constexpr int kPauseBeforeOk = 50, kPauseAfterOk = 100;
    std::string header;
    while ((header = ReceiveMessage(port, kRoute, kRouteSize, "Short route message")).empty())
        monitor.ThrowIfCancelled();
    const int count = int8_t(header.back());
    monitor.Start(count);
    port.Pause(kPauseBeforeOk);
    port.Send(Message(kOk, ""));
    port.Pause(kPauseAfterOk);
    auto route = std::make_unique<TRuta>();
    for (int i = 0; i < count; i++) {
        auto waypoint = Bajar_Baliza(port);
        monitor.ThrowIfCancelled();
        if (waypoint)
            Keep(monitor, *route, std::move(waypoint));
        else
            port.lostSentences++;
    }
    if (route->Numero()) routes.Anyade(route.release());
}

void TProtocoloTOP::Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) {
    SendUntilAnswered(monitor, port, Message(kRoute, {char(route.Numero())}),
                      "Error en la recepción de OK al enviar ruta.");
    Enviar_Balizas(monitor, route, port);
}
