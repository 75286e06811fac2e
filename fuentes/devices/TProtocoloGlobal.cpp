/*
 * Finds out which of a few protocols the device on an open port speaks. For live positions and the
 * computer clock, ConectaP first listens for a receiver that talks unasked, then questions the
 * remaining candidates; for other orders it questions them straight away. A candidate wins by
 * producing a version text, whatever its ConectaP returned. The winner goes into port.detected,
 * where the forwarding methods of the class look for it, and its index into the settings, where
 * the next search starts.
 */
#include "devices/TProtocoloGlobal.h"

#include "base/threads/MainThread.h"
#include "devices/Autodetection.h"
#include "devices/TListaProtocolos.h"
#include "devices/garmin/TProtocoloGarmin.h"
#include "devices/magellan/TProtocoloMagellan.h"
#include "devices/mlr/TProtocoloMLR.h"
#include "devices/ports/TListaPuertosCOMM.h"
#include "devices/sirf/TProtocolo_Sirf.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

namespace {

constexpr int kTurnMs = 3000, kListenMs = 1500;

// Argument order fixes the indexes, and the settings remember a candidate by index. The fold is
// needed because an initializer list would have to copy the unique_ptrs.
template <class... Protocols>
std::vector<std::unique_ptr<TProtocolo>> Make() {
    std::vector<std::unique_ptr<TProtocolo>> protocols;
    (protocols.push_back(std::make_unique<Protocols>()), ...);
    return protocols;
}

// The speeds that a candidate is listened to at: its own, or else the user's and the usual one.
std::vector<int> SpeedsToTry(TProtocolo& candidate, TPuertoCom& port) {
    if (const int own = candidate.Baudios(&port, ORDER_None); own > 0) return {own};
    // A setting of 9600 gives 9600 and then 4800; an unset one, or 4800 itself, gives 4800 once
    // instead of two equal turns.
    if (port.Velocidad_Config <= 0 || port.Velocidad_Config == TProtocolo::kUsualBaud)
        return {TProtocolo::kUsualBaud};
    return {port.Velocidad_Config, TProtocolo::kUsualBaud};
}

// Expects an empty version on entry, since any text in it counts as an answer.
bool Answers(TProtocolo& candidate, TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
             DeviceOrder order) {
    for (const int baud : SpeedsToTry(candidate, port)) {
        if (monitor.Cancelled() || !port.Cambia_Velocidad(baud)) continue;
        // Made anew for each speed, so a candidate tried at two speeds has 3000 ms for each.
        const TPuertoCom::Watch turn(port, monitor, kTurnMs);
        try {
            TErrorPr ignored;
            // Must not wait: the inherited loop would otherwise stay with a silent device and the
            // next candidate would never get its turn.
            candidate.ConectaP(monitor, port, version, order, false, ignored);
            // Connecting may succeed without telling a version, so it is asked for once more,
            // unless the turn was interrupted.
            if (!version.version.strlen() && !port.Interrupted())
                candidate.Pregunta_Version(monitor, version, port, false, order, ignored);
        } catch (const TErrorPr&) {  // it isn't this one
        }
        if (version.version.strlen()) return true;
    }
    return false;
}

bool SpeaksUnasked(TProtocolo& candidate, TPuertoCom& port) {
    return candidate.Baudios(&port, ORDER_None) == TProtocolo::kAnyBaud;
}

// The place of the receiver that tells its position, at whatever speed; -1: none does.
int Heard(const std::vector<std::unique_ptr<TProtocolo>>& candidates, TEventoGPSMonitor& monitor,
          TPuertoCom& port, TDatosVersionGPS& version) {
    const auto receiver = ListenForReceiver(port, monitor, kListenMs, port.Velocidad_Config);
    if (!receiver) return -1;
    version.version = receiver->protocol;
    // Matched by name, so the names that ListenForReceiver reports and those of the live
    // candidates have to stay equal.
    return int(std::ranges::find(candidates, receiver->protocol,
                                 [](const auto& candidate) { return candidate->NomProtocolo.View(); }) -
               candidates.begin());
}

void ShowTurn(TEventoGPSMonitor& monitor, const TProtocolo& candidate, const TPuertoCom& port, bool searching,
              bool again) {
    DString name, text;
    if (searching) name << ListaPuertosCOM->NameOf(port.NumPuerto) << " ";
    name << candidate.NomProtocolo;
    if (again) text << PtrIdiomaDef->Comunicaciones[22119] << "\n";  // "No device answers yet. Is it..."
    text << DString().Dsprintf(PtrIdiomaDef->Comunicaciones[12], name.c_str());  // "Trying %s"
    monitor.Mensaje_Usuario(text);
}

}  // namespace

TProtocoloGlobal::TProtocoloGlobal()
    : TProtocolo("Auto-Detect", "Auto", kVersion | kLive | kAllTransfers | kServer | kSetClock),
      live_(Make<TProtocoloGarmin, TProtocoloNMEA, TProtocolo_Sirf>()),
      transferring_(Make<TProtocoloGarmin, TProtocoloMLR, TProtocoloMagellan>()) {}

bool TProtocoloGlobal::ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
                                DeviceOrder order, bool wait, TErrorPr& error) {
    const bool needsFixes = order == ORDER_Live || order == ORDER_SetComputerClock;
    const Candidates& candidates = needsFixes ? live_ : transferring_;
    // One setting serves both lists, so index 1 means NMEA in one and MLR in the other. It only
    // picks the starting point, and a value out of range starts at 0.
    const int count = int(candidates.size()), remembered = Config->Com.Last_Autodetect_Protocol;
    const int first = remembered >= 0 && remembered < count ? remembered : 0;
    try {
        for (bool again = false;; again = true) {
            int found = needsFixes ? Heard(candidates, monitor, port, version) : -1;
            for (int turn = 0; turn < count && found < 0 && !monitor.Cancelled(); turn++) {
                // Wraps round: starting at 2 with three candidates, the order is 2, 0, 1.
                const int index = (first + turn) % count;
                TProtocolo& candidate = *candidates[size_t(index)];
                if (needsFixes && SpeaksUnasked(candidate, port)) continue;  // it would have been heard
                ShowTurn(monitor, candidate, port, !wait, again);
                if (Answers(candidate, monitor, port, version, order)) found = index;
            }
            if (monitor.Cancelled()) return error.Fail(CancelledError());
            if (found >= 0) {
                // The port's pointer directs later calls on this connection; lastFound_ serves
                // Nom3, which is given no port. Both point into lists that live as long as this
                // object.
                lastFound_ = port.detected = candidates[size_t(found)].get();
                RunOnMainThread([found] { Config->Com.Last_Autodetect_Protocol = found; });
                return true;
            }
            port.MarkSilent(monitor);
            // With `wait` the rounds go on until an answer or a cancel, and from the second one
            // the user is also told that nothing has answered.
            if (!wait) break;
        }
    } catch (const TXErrorRScom& thrown) {
        DString text;
        thrown.GetString(text);
        return error.Fail({false, text, ""});
    }
    return true;
}

// Goes out as NMEA through a temporary object, whichever protocol was detected.
bool TProtocoloGlobal::Envia_Punto(TPuertoCom& port, const TDatosGPSActual& fix, bool) {
    return TProtocoloNMEA().Envia_Punto(port, fix, false);
}

void TProtocoloGlobal::Obten_Velocidades(VectorS<int>&, int& usual, DString& text) {
    usual = 0;
    text = PtrIdiomaDef->Comunicaciones[13];  // "The speed is chosen with the protocol"
}

DString TProtocoloGlobal::Nom3() { return lastFound_.load()->NomProtocolo3; }
