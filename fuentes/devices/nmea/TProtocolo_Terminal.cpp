/*
 * Cuts the bytes of a device into lines and sentences, and turns a running stream of them into
 * live fixes. Exchanges read through Obten__rx and, above it, Obten_rx_NMEA, which go line by line
 * and weed out damaged sentences; live reading uses Obten_rx_NMEA_MovingMap, which jumps to the
 * next "$". Pregunta_Datos_Actual feeds those sentences to a NmeaStream kept with the port until a
 * fix is complete, and serves the auxiliary ports after each. Unfinished text stays pending in the
 * port for the next call, unless it grows too long.
 */
#include "devices/nmea/TProtocolo_Terminal.h"

#include "base/Platform.h"
#include "base/TRegistra.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "settings/TConfig.h"

namespace {

constexpr size_t npos = std::string_view::npos;
constexpr size_t kLongestLine = 4096;
constexpr size_t kMostBytesWithoutSentence = 100;

TErrorPr ForeignBytesError(std::string_view bytes) {
    return {false, "Error: Receiving no-nmea bytes. Perhaps the GPS is using another protocol.",
            DString::Hexadecimal(bytes.data(), int(std::min(bytes.size(), kMostBytesWithoutSentence)))};
}

void TakeText(TRscombase& port, size_t count, DString& text) {
    const std::string_view bytes = port.Pending().substr(0, count);
    if (bytes.find('\0') == npos) {
        text.Set(bytes.data(), int(bytes.size()));
    } else {
        // Zero bytes become blanks, since the assignment from a C string would end at the first
        // one.
        std::string blanked(bytes);
        std::ranges::replace(blanked, '\0', ' ');
        text = blanked.c_str();
    }
    port.Consume(count);
}

// What stands before it goes.
bool TakeSentence(TRscombase& port, DString& sentence) {
    const std::string_view bytes = port.Pending();
    // Without a "$" the inner search gives npos, and so does the outer one. A line feed before the
    // first "$" doesn't count.
    const size_t end = bytes.find('\n', bytes.find('$'));
    if (end == npos) return false;
    // The last "$" before the line feed wins, so a sentence that broke off is dropped:
    // "$GPGG$GPRMC,..." gives "$GPRMC,...".
    const size_t start = bytes.rfind('$', end);
    port.Consume(start);
    TakeText(port, end + 1 - start, sentence);
    return true;
}

// Two forms of one sentence: one of them was damaged in its fields, or in its checksum.
bool IsRepetition(const DString& damaged, const DString& good) {
    constexpr int kMostDamagedBytes = 2;
    if (damaged.strlen() != good.strlen()) return false;
    const int star = good.strchr('*');
    int differences = 0;
    for (int i = 0; i < star; i++) differences += damaged[i] != good[i];
    // Equal fields mean that only the checksum was hit. Otherwise one or two bytes may differ
    // before the star, but then the checksums must agree.
    return !differences ||
           (differences <= kMostDamagedBytes && damaged.SubString(star) == good.SubString(star));
}

// Lives in the port's state between calls, so that both streams keep their memory from one fix to
// the next. The sentence is the main port's last one, which ServeAuxiliaryPorts passes on.
struct LiveStreams {
    NmeaStream main, auxiliary;
    DString sentence;

    void ForgetOldValues(TDatosGPSActual& fix) {
        main.ForgetOldValues(fix);
        auxiliary.ForgetOldValues(fix);
    }
};

// A failing auxiliary port doesn't stop the main one.
void ServeAuxiliaryPorts(TPuertoCom& port, LiveStreams& streams, TDatosGPSActual& fix) {
    constexpr int kMostSentences = 100;
    if (port.PuertoAuxOut && !port.PuertoAuxOut->transmit(streams.sentence, -1, false))
        port.PuertoAuxOut = nullptr;
    if (!port.PuertoAuxIn) return;
    // Comes before the reading, so that the auxiliary stream knows of the main receiver's latest
    // position when it judges its own sentences.
    streams.auxiliary.StandBehind(streams.main);
    try {
        DString sentence;
        TErrorPr ignored;
        // Takes only what has already come, and at most 100 sentences, so that a busy auxiliary
        // port can't hold up the main one.
        for (int i = 0, ms = 0; i < kMostSentences; i++) {
            if (!TProtocolo_Terminal::Obten_rx_NMEA_MovingMap(*port.PuertoAuxIn, sentence, false, ms,
                                                              ignored))
                break;
            streams.auxiliary.withoutPosition = 0;
            // The result is dropped: these sentences add to the fix, but only the main stream
            // decides when it is handed out.
            streams.auxiliary.Trata_Sentencia_NMEA(sentence, fix, port.Config_Puerto, ignored);
        }
    } catch (const TXErrorRScom&) {
        port.PuertoAuxIn = nullptr;
    }
}

}  // namespace

TProtocolo_Terminal::TProtocolo_Terminal(const char* name, char start, int timeOut, const char* shortName,
                                         unsigned abilities)
    : TProtocolo(name, shortName, abilities), start_(start), timeOut_(timeOut) {}

bool TProtocolo_Terminal::ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
                                   DeviceOrder order, bool wait, TErrorPr& error) {
    constexpr int kListenMs = 300, kSilencesBeforeNews = 3;
    // These orders need nothing from the device first, and a device that only listens would keep
    // the loop below waiting.
    if (order == ORDER_SendWaypoints || order == ORDER_SendTracks || order == ORDER_SendRoute ||
        order == ORDER_ConnectOnly)
        return true;
    RegistraComun("TerminalProtocol: Waiting for bytes");
    for (int silences = 0;;) {
        // The count equals 3 only once, so the silence is reported a single time, after three
        // empty reads of up to 300 ms each.
        if (!port.ReadMore(kListenMs) && ++silences == kSilencesBeforeNews) port.MarkSilent(monitor);
        if (monitor.Cancelled()) return error.Fail(CancelledError());
        if (start_) port.Consume(port.Pending().find(start_));
        if (!port.Pending().empty() || !wait) break;
    }
    if (Config->Log_NMEA && port.Pending().empty()) RegistraComun("No bytes received!");
    RegistraComun("Terminal Protocol: Bytes received!");
    // Bytes alone don't tell a search that this is the device.
    if (TErrorPr ignored; !wait && start_) Pregunta_Version(monitor, version, port, false, order, ignored);
    return true;
}

// ---- Lines

TErrorPr TProtocolo_Terminal::SilenceError() {
    return TErrorPrNoResponde(" Se han dejado de recibir paquetes");
}

bool TProtocolo_Terminal::Obten__rx(TPuertoCom& port, DString& line, int attempts) const {
    size_t end;
    while ((end = port.Pending().find('\n')) == npos) {
        if (port.Pending().size() > kLongestLine) {
            // The error copies the bytes as hexadecimal, so it must be made before the buffers are
            // emptied. Emptying them lets the next call start afresh.
            const TErrorPr error = ForeignBytesError(port.Pending());
            port.Vacia_Buffers();
            throw error;
        }
        // Only silent reads use up attempts; a slow line that keeps coming doesn't. With 8
        // attempts and a time-out of 500 ms, about 4 s of silence are borne.
        if (!port.ReadMore(timeOut_) && --attempts <= 0) return false;
    }
    TakeText(port, end, line);
    port.Consume(1);
    if (Config->Com.Comm_Register_All) RegistraComun(line);
    return true;
}

DString TProtocolo_Terminal::RequireLine(TPuertoCom& port, int attempts) const {
    DString line;
    if (!Obten__rx(port, line, attempts)) throw SilenceError();
    return line;
}

bool TProtocolo_Terminal::Obten_rx_NMEA(TPuertoCom& port, TComandaNMEA& sentence, int attempts) const {
    constexpr int kMostBadLines = 20;
    DString line, damaged;
    TErrorPr error;
    for (int bad = 0; bad < kMostBadLines; bad++) {
        if (!Obten__rx(port, line, attempts)) {
            if (port.Pending().find('$') != npos && !port.Interrupted())
                port.lostSentences++;  // it broke off
            return false;
        }
        const bool framed = sentence.Lee(line, error);
        // Text without a "$" isn't a lost sentence, but it still uses up one of the 20 lines.
        if (!framed && line.strchr('$') < 0) continue;
        const bool trusted =
            framed && (sentence.checksumValid || !sentence.hasChecksum || sentence.firstField == "PMLR" ||
                       !Config->TiempoReal.Use_Checksum_NMEA);
        if (trusted) {
            // Takes back the loss counted for the damaged form: a damaged sentence makes it 1, and
            // its good repetition makes it 0 again.
            if (damaged.strlen() && IsRepetition(damaged, sentence.text)) port.lostSentences--;
            return true;
        }
        if (framed) error = TErrorPr(true, "Error in NMEA message in checksum section", line);
        // The same damaged text twice in a row counts as one loss.
        if (std::exchange(damaged, sentence.text) != sentence.text) port.lostSentences++;
    }
    throw error;
}

void TProtocolo_Terminal::RequireSentence(TPuertoCom& port, TComandaNMEA& sentence, int attempts) const {
    if (!Obten_rx_NMEA(port, sentence, attempts)) throw SilenceError();
}

void TProtocolo_Terminal::SendSentence(TPuertoCom& port, const TComandaNMEA& sentence) {
    DString line;
    sentence.Forma_Str_Enviar(line);
    port.Send(line.View());
}

// ---- Live positions

bool TProtocolo_Terminal::Obten_rx_NMEA_MovingMap(TRscombase& port, DString& sentence, bool wait, int& ms,
                                                  TErrorPr& error) {
    ms = 0;
    if (TakeSentence(port, sentence)) return true;
    const int timeOut = wait ? int(Config->Com.Comm_NNEA_Timeout) : 0;
    const double start = GetTickCountAdvD();
    double end = start + timeOut;
    while (port.ReadMore(std::max(int(end - GetTickCountAdvD()), 0))) {
        ms = int(GetTickCountAdvD() - start);
        if (TakeSentence(port, sentence)) return true;
        // Each read puts off the deadline only while fewer than 100 bytes are pending. Beyond that
        // it stands, so a device that sends something other than NMEA can't keep the wait alive.
        if (port.Pending().size() < kMostBytesWithoutSentence) end = GetTickCountAdvD() + timeOut;
        if (GetTickCountAdvD() >= end) break;
    }
    // Without wait a long remainder is borne, up to 4096 bytes, since the rest of a sentence may
    // come by a later call.
    const bool foreign = port.Pending().size() > (wait ? kMostBytesWithoutSentence : kLongestLine);
    if (wait)
        error = foreign ? ForeignBytesError(port.Pending())
                        : TErrorPr(true, " Error receiving NMEA, no message received! ", "");
    if (foreign) port.Consume(port.Pending().size());
    return false;
}

bool TProtocolo_Terminal::Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool,
                                                TErrorPr& error, TEventoGPSMonitor& monitor) {
    const TPuertoCom::Watch watch(port, monitor);
    auto& streams = port.State<LiveStreams>();
    NmeaStream& stream = streams.main;
    TDatosGPSActual& fix = fixes.Ultimo();
    fix.Protocolo = NomProtocolo3;
    stream.Usar_WPL = Usar_WPL;
    stream.withoutPosition = 0;
    while (Obten_rx_NMEA_MovingMap(port, streams.sentence, true, fix.Valor_Entero2, error) &&
           !monitor.Cancelled()) {
        streams.ForgetOldValues(fix);
        const bool complete = stream.Trata_Sentencia_NMEA(streams.sentence, fix, port.Config_Puerto, error);
        // Done even when the fix is complete, so that instrument values that have already come are
        // in it.
        ServeAuxiliaryPorts(port, streams, fix);
        if (complete) return true;
        // The fix is handed out as invalid, so that the caller still gets the instruments' values
        // while the receiver has no position.
        if (stream.OnlyInstrumentsTalk()) {
            fix.Valido = false;
            return true;
        }
        if (stream.LacksPosition(Config->TiempoReal.Num_Mensajes_NMEA_Error)) {
            // The better sentences have stopped, so GLL is accepted again.
            stream.Usar_GLL = true;
            fix.Estado = TDatosGPSActual::kNoData;
            return error.Fail({true, "No se reciben mensajes NMEA de posicion", ""});
        }
    }
    streams.ForgetOldValues(fix);
    // After a silence the error is the one that Obten_rx_NMEA_MovingMap wrote; cancelling replaces
    // it.
    return monitor.Cancelled() && error.Fail(CancelledError());
}
