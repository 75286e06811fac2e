/*
 * Opens the main serial port with its auxiliary ones, closes them together, and tells long reads
 * when to stop. ConectaM stores the settings even when there is nothing to open. Cierra also drops
 * the protocols' states, so their memory ends with the connection. Watches form a chain on the
 * port, which Interrupted() walks.
 */
#include "devices/ports/TPuertoCom.h"

#include "devices/TEventoGPSMonitor.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "formats/sentences/TErrorPr.h"
#include "settings/TConfig.h"

namespace {

using Clock = std::chrono::steady_clock;

std::unique_ptr<TRscombase> OpenAuxiliary(int number, int baud) {
    auto port = std::make_unique<TRscombase>();
    return port->Init(number, unsigned(baud), false) ? std::move(port) : nullptr;
}

}  // namespace

bool TPuertoCom::ConectaM(int baud, int port, int configuredBaud, TErrorPr& error,
                          const TConfigPuerto& settings) {
    NumPuerto = port;
    Config_Puerto = settings;
    if (port == PORT_USB) return true;
    Velocidad_Config = configuredBaud;
    // A port that is already open takes the new settings, but its speed and auxiliary ports stay
    // as they were.
    if (IsOpen()) return true;
    if (!Init(port, unsigned(baud), false)) {
        error = TErrorPr(true, openFailure, "");
        return false;
    }
    SetTimeOutCaracteres(Config->Com.Comm_Timeout_Chars2);
    if (settings.auxPort >= 0) {
        PuertoAuxIn = OpenAuxiliary(settings.auxPort, settings.auxSpeed > 0 ? settings.auxSpeed : baud);
        if (!PuertoAuxIn) throw_TErrorPr(true, "Error opening auxiliary IN COM port", "");
    }
    // Unlike the input above, an output that can't be opened is no error; it stays empty.
    if (settings.auxPort2 >= 0) PuertoAuxOut = OpenAuxiliary(settings.auxPort2, baud);
    return true;
}

void TPuertoCom::Cierra() {
    states_.clear();
    TRscombase::Cierra();
    PuertoAuxIn = nullptr;
    PuertoAuxOut = nullptr;
    detected = nullptr;
}

bool TPuertoCom::Cambia_Velocidad(int baud, bool) {
    return NumPuerto == PORT_USB || (IsOpen() && (baud == Baud() || SetParametros(baud)));
}

void TPuertoCom::MarkSilent(TEventoGPSMonitor& monitor) {
    if (!Ptr_Estado) return;
    *Ptr_Estado = TDatosGPSActual::kNoData;
    monitor.Post(DEVICE_LiveState, DEVICE_StateChanged);
}

TPuertoCom::Watch::Watch(TPuertoCom& port, const TEventoGPSMonitor& monitor, int limit)
    : port_(port),
      monitor_(monitor),
      outer_(std::exchange(port.watch_, this)),
      end_(limit > 0 ? Clock::now() + std::chrono::milliseconds(limit) : Clock::time_point::max()) {}

bool TPuertoCom::Interrupted() const {
    // Outer watches count too: within one of 2 s, an inner limit of 5 s still ends after 2 s.
    for (const Watch* watch = watch_; watch; watch = watch->outer_)
        if (watch->monitor_.Cancelled() ||
            (watch->end_ != Clock::time_point::max() && Clock::now() >= watch->end_))
            return true;
    return false;
}
