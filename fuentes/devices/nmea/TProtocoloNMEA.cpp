/*
 * Recognises an NMEA receiver by listening to it, and sends positions, tracks and waypoints as
 * sentences. A track is played point by point through Envia_Punto, the same call that sends a
 * single position. Waypoints go out through the virtual Enviar_Baliza, so a derived protocol can
 * change how one is sent or how long its name may be, while naming, progress and cancelling stay
 * in Enviar_Balizas. Nothing is read back while sending; fixed pauses set the pace instead.
 */
#include "devices/nmea/TProtocoloNMEA.h"

#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"

namespace {

constexpr int kTimeOut = 500, kPauseAfterTrackPoint = 2000, kUsualDecimals = -1;

void Enviar_Punto(TPuertoCom& port, const char* kind, const TDatosGPSActual& fix) {
    TComandaNMEA sentence;
    DString line;
    sentence.Pon_Punt_Tiempo_Real(kind, fix, kUsualDecimals);
    sentence.Forma_Str_Enviar(line);
    port.Send(line.View());
}

}  // namespace

TProtocoloNMEA::TProtocoloNMEA(const char* name, const char* shortName, unsigned abilities)
    : TProtocolo_Terminal(name, '$', kTimeOut, shortName, abilities) {
    SetSpeeds({4800, 9600, 19200, 38400, 57600, 115200}, kUsualBaud);
}

bool TProtocoloNMEA::Admites_Enviar_Track() { return EsModoProto(); }

bool TProtocoloNMEA::Pregunta_Version(TEventoGPSMonitor& monitor, TDatosVersionGPS& version, TPuertoCom& port,
                                      bool trust, DeviceOrder, TErrorPr& error) {
    constexpr int kMostOtherSentences = 5;
    RegistraComun(trust ? "Not Trying NMEA protocol... " : "Trying NMEA protocol...");
    bool heard = trust;
    for (int others = 0; !heard; others++) {
        // Five sentences are read, with others at 0 to 4; if none was a GSV or a position, the
        // sixth round fails here before reading.
        if (others == kMostOtherSentences) return error.Fail({true, "Error in NMEA sentence received", ""});
        if (monitor.Cancelled()) return error.Fail(CancelledError());
        DString line;
        TComandaNMEA sentence;
        TDatosGPSActual fix;
        // Silence, or a line that Lee rejects, ends the attempt at once with the error already
        // filled in. Only readable sentences of other kinds count towards the five.
        if (int ms = 0; !Obten_rx_NMEA_MovingMap(port, line, true, ms, error) || !sentence.Lee(line, error))
            return false;
        heard = sentence.kind == "GSV" || sentence.Lee_Posicion_NMEA(fix, port.Config_Puerto, "");
    }
    if (!trust) RegistraComun("NMEA protocol detected!");
    version.version = "NMEA";
    return true;
}

bool TProtocoloNMEA::Envia_Punto(TPuertoCom& port, const TDatosGPSActual& fix, bool) {
    Enviar_Punto(port, fix.Id_Movil.strlen() ? "GGAM" : "GGA", fix);
    Enviar_Punto(port, "RMC", fix);
    return true;
}

void TProtocoloNMEA::Enviar_Tracks(TEventoGPSMonitor& monitor, const VectorP<TVolGPS>& tracks,
                                   TPuertoCom& port) {
    for (const TVolGPS& track : tracks) {
        monitor.Start(track.NumeroPuntos());
        for (const TPuntVol& point : track.puntos) {
            // Cancelling ends the playback with a plain return, whereas Enviar_Balizas throws.
            if (monitor.Cancelled()) return;
            TDatosGPSActual fix;
            fix.Coord = point.Coord;
            fix.Hora = TTemps(point.Temps);
            fix.Valido = true;
            Envia_Punto(port, fix, false);
            monitor.Progress2(STEP_Record);
            port.Pause(kPauseAfterTrackPoint);
        }
    }
}

void TProtocoloNMEA::Enviar_Baliza(TPuertoCom& port, const TBaliza& waypoint) {
    TComandaNMEA_Tx sentence("WPL");
    sentence.Pon_Baliza_WPL(waypoint);
    SendSentence(port, sentence);
    port.Pause(kPauseAfterSentence);
}

void TProtocoloNMEA::Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints,
                                    TPuertoCom& port) {
    // The caller's list is const, so the names that suit the device are given in a separate one.
    TBalizas named;
    named.Anyade(waypoints);
    GiveDeviceNames(named, LongestName());
    monitor.Start(named.Numero());
    for (const TBaliza& waypoint : named) {
        Enviar_Baliza(port, waypoint);
        monitor.Progress2(STEP_Record);
        monitor.ThrowIfCancelled();
    }
}
