/*
 * Runs fast binary downloads of tracks and waypoints, and reads routes from NMEA sentences. A
 * download restores NMEA, asks or selects what it needs at the usual speed, then lets
 * DownloadRecords switch device and port together, read packets up to the end and return to NMEA.
 * DownloadRecords hands over one record at a time, and the caller's function decodes it into a
 * track or a waypoint file. Uploads go through the base class and are read back where the model
 * allows it.
 */
#include "devices/mlr/TProtocoloMLR.h"

#include "base/TRegistra.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kPauseAfterCommand = 200, kPauseAfterSwitch = 100;

struct Switch {
    TPaqueteMLR::Kind kind;
    int baud;
    const char* command;
};
// The last field is the sum of the character codes before it, as Anyade_CS_mlr4 computes it:
// "$PMLR,24,02,0103," adds up to 923, which is 039B. The 4800 row departs from this, so the
// commands are written out whole instead of being built.
constexpr Switch kSwitches[] = {
    {TPaqueteMLR::kTracks, 115200, "$PMLR,24,02,0103,039B\r\n"},
    {TPaqueteMLR::kTracks, 57600, "$PMLR,24,02,0102,039A\r\n"},
    {TPaqueteMLR::kTracks, 38400, "$PMLR,24,02,0101,0399\r\n"},
    {TPaqueteMLR::kTracks, 19200, "$PMLR,24,02,0100,0398\r\n"},
    {TPaqueteMLR::kTracks, 4800, "$PMLR,24,02,0110,0388\r\n"},  // loggers expect this sum
    {TPaqueteMLR::kWaypoints, 19200, "$PMLR,24,02,0300,039A\r\n"},
    {TPaqueteMLR::kWaypoints, 38400, "$PMLR,24,02,0301,039B\r\n"},
};

// The command goes out at the old speed, and the port follows after a pause. In the other order
// the device would get the command at a speed it isn't using yet. A pair of kind and speed without
// a row fails before anything is sent.
void Aumenta_Velocidad(TPuertoCom& port, TPaqueteMLR::Kind kind, int baud) {
    const Switch* found =
        std::ranges::find_if(kSwitches, [&](const Switch& s) { return s.kind == kind && s.baud == baud; });
    if (found == std::end(kSwitches)) throw_TErrorPr(true, "Error MLR-13", "");
    port.Send(found->command);
    port.Pause(kPauseAfterSwitch);
    if (!port.Cambia_Velocidad(baud)) throw_TErrorPr(true, "Error MLR-13", "");
}

}  // namespace

TProtocoloMLR::TProtocoloMLR(const char* name, unsigned abilities)
    : TProtocolo_MLR_Nmea(name, abilities | kServer) {
    // Both speeds have a row for tracks and one for waypoints in kSwitches.
    SetSpeeds({19200, 38400}, 38400);
}

// Without a port the answer depends on the declared abilities alone; with one, the version text
// must also contain the model's name.
bool TProtocoloMLR::Admites_Bajar_Balizas(TPuertoCom* port) {
    return TProtocolo::Admites_Bajar_Balizas(port) &&
           (!port || port->Version_Dispositivo.strstr("SP24XC") >= 0);
}

void TProtocoloMLR::DownloadRecords(TEventoGPSMonitor& monitor, TPuertoCom& port, TPaqueteMLR::Kind kind,
                                    const std::function<void(const TDatoMLR&)>& take) const {
    const bool ofTracks = kind == TPaqueteMLR::kTracks;
    Aumenta_Velocidad(port, kind, UsableSpeed(port.Velocidad_Config));
    monitor.Mensaje_Usuario(DString(PtrIdiomaDef->Comunicaciones[41])  // "Switched to the fast transfer"
                            << (ofTracks ? " (trk) " : " (wpt) ") << port.Baud());
    TPaqueteMLR packet;
    packet.Lee_Inicio(port, kind, monitor);
    // The comma reads a packet before each test, so an end packet stops the loop without being
    // counted. A second start, or a packet of another kind, is an error here.
    for (int count = 0; packet.Lee(port, monitor), packet.type != TPaqueteMLR::kEnd;) {
        if (packet.type != TPaqueteMLR::kData || packet.kind != kind)
            throw_TErrorPr(true, ofTracks ? "Error MLR-12" : "Error MLR-15", packet.StrInfo());
        // The record is valid during this call; the next Lee clears the vector that holds it.
        for (const TDatoMLR& record : packet.records) take(record);
        monitor.Progress2(ofTracks ? STEP_TrackPoint : STEP_Record, count += int(packet.records.size()));
    }
    Restaura_NMEA(port);
}

void TProtocoloMLR::Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port, bool,
                                int number) {
    constexpr const char* kModelWithGpsTime = "MLR  SP24XC 2.70  VL1  21/01/02   VOL LIBRE";
    TVolGPS& track = tracks[0];
    Restaura_NMEA(port);
    port.Pause(kPauseAfterCommand);
    // Total_Paquetes may exchange sentences with the device, so it must run before the switch to
    // binary.
    monitor.Start(Total_Paquetes(port, number));
    // Below 1 no track is selected, and the device sends what it gives by default.
    if (number >= 1) {
        SendCommand(port, DString("58,03,") << number << ",");
        port.Pause(kPauseAfterCommand);
    }
    DownloadRecords(monitor, port, TPaqueteMLR::kTracks, [&](const TDatoMLR& record) {
        record.Lee_Punto_Track(track.puntos.Anyade(), Altura_Barometrica);
    });
    // An empty track is logged and still returned, not treated as an error.
    if (!track.NumeroPuntos()) RegistraComun("Reading Track from MLR with 0 points");
    // This one model text marks times that still need converting from GPS time to UTC. It must
    // come before RecalculateTodo, so that the recalculation sees the corrected times.
    if (track.modelo_gps == kModelWithGpsTime) track.Pasa_GPS_a_UTC();
    track.RecalculateTodo();
}

void TProtocoloMLR::Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) {
    Restaura_NMEA(port);
    monitor.Start(TEventoGPSMonitor::kUnknownTotal);
    DownloadRecords(monitor, port, TPaqueteMLR::kWaypoints,
                    [&](const TDatoMLR& record) { record.Lee_Baliza(file.Anyade()); });
}

void TProtocoloMLR::Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints,
                                   TPuertoCom& port) {
    TProtocolo_MLR_Nmea::Enviar_Balizas(monitor, waypoints, port);
    if (!Admites_Bajar_Balizas(&port)) return;
    // The check works on a copy with the names shortened as the device holds them, six characters
    // at most for this class; the caller's waypoints keep theirs.
    TBalizas sent;
    sent.Anyade(waypoints);
    GiveDeviceNames(sent, LongestName());
    Verifica_Balizas(monitor, sent, port);
}

// The device sends all its waypoints, then the routes, and begins again.
void TProtocoloMLR::Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) {
    TBalizas known;
    TRuta* last = nullptr;
    monitor.Start(TEventoGPSMonitor::kUnknownTotal);
    monitor.Post(DEVICE_RoutesBegin);
    for (TComandaNMEA sentence; !monitor.Cancelled();) {
        // Silence isn't an error here: the wait goes on until the user cancels.
        if (!Obten_rx_NMEA(port, sentence, kPatient)) continue;
        if (sentence.kind == "WPL") {
            auto waypoint = std::make_unique<TBaliza>();
            sentence.Lee_Baliza_MLR(*waypoint);
            const std::string_view name = waypoint->GetSubString(TBaliza::Name);
            // "TR" followed by digits alone, as in "TR0012", is a packed track point, a sign of
            // the wrong output mode. "TR" by itself or "TRES" passes as a waypoint.
            if (name.size() > 2 && name.starts_with("TR") &&
                name.find_first_not_of("0123456789", 2) == name.npos)
                throw_TErrorPr(true, "Data not received. Put GPS in mode modo 'WPT+RUTAS'", sentence.text);
            // A waypoint seen before means that the cycle has begun again, after the routes.
            if (known.Contiene(*waypoint)) break;
            known.Anyade(*waypoint.release(), -1, false);
            monitor.Progress2(STEP_Record);
        } else if (sentence.kind == "RTE") {
            auto part = std::make_unique<TRuta>();
            int total = 0, index = 0;
            sentence.Lee_Ruta_MLR(*part, known, total, index);
            // Index 1 with waypoints opens a route, and later parts are added to it. Parts that
            // come before a first opening are dropped.
            if (index == 1 && part->Numero())
                routes.Anyade(last = part.release());
            else if (last)
                last->Anyade(*part);
        }
    }
    // The device is restored before a cancellation is thrown, so both ways out of the loop do it.
    Restaura_NMEA(port);
    monitor.ThrowIfCancelled();
}
