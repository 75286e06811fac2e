/*
 * Reads lines from the modem until one yields a position, which goes into the last fix of the
 * list. ConectaP doesn't wait for bytes, so a silent modem is first met in Pregunta_Datos_Actual,
 * which bears the silence until it is interrupted.
 */
#include "devices/nmea/TProtocolo_APRS.h"

#include "formats/sentences/AprsPackets.h"
#include "formats/sentences/TDatosGPSActual.h"

namespace {

constexpr int kTimeOut = 500, kCharacterTimeOut = 300, kLongestIgnoredLine = 6;

}  // namespace

TProtocolo_APRS::TProtocolo_APRS() : TProtocolo_Terminal("APRS", 0, kTimeOut, nullptr, kLive | kServer) {
    SetSpeeds({1200, 2400, 4800, 9600}, kUsualBaud);
}

bool TProtocolo_APRS::ConectaP(TEventoGPSMonitor&, TPuertoCom& port, TDatosVersionGPS&, DeviceOrder, bool,
                               TErrorPr&) {
    port.SetTimeOutCaracteres(kCharacterTimeOut);
    return true;
}

bool TProtocolo_APRS::Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool,
                                            TErrorPr& error, TEventoGPSMonitor& monitor) {
    // Makes port.Interrupted() heed this monitor, which is what ends the loop below.
    const TPuertoCom::Watch watch(port, monitor);
    for (DString line; !port.Interrupted();) {
        if (!Obten__rx(port, line, kPatient) || line.strlen() <= kLongestIgnoredLine) continue;
        MensajesRx = line;
        TErrorPr problem;
        if (Lee_Posicion_ID(line, fixes.Ultimo(), port.Config_Puerto, problem)) return true;
        // A line with neither a position nor a problem is only noted as erroneous, and reading
        // goes on.
        if (problem.message.strlen()) return error.Fail(problem);
        MensajesRxErroneos = line;
    }
    return error.Fail(CancelledError());
}
