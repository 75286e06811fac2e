/*
 * Talks to MLR receivers in NMEA sentences: commands with their own check field, the question for
 * the version, and transfers of waypoints, tracks and routes. A command usually follows
 * Restaura_NMEA, which brings port and device back to a known state and empties the buffers;
 * RequireReply then passes over the positions that the receiver keeps sending. Downloads listen to
 * a repeating list and must recognise where it starts again. Uploads send a sentence at a time
 * with a pause after it.
 */
#include "devices/mlr/TProtocolo_MLR_Nmea.h"

#include "files/translations/TIdiomaDef.h"
#include "polylines/convert/Conversions.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kMostOtherSentences = 200;  // before the one that is waited for

// The model in word 3 is required. The version joins it with the remarks in words 6 and 7, so "A",
// "B" and "C" give "A B C", while the name stays "A".
bool ReadIdentity(const TComandaNMEA& reply, TDatosVersionGPS& version, TErrorPr& error) {
    enum { kKind = 1, kModel = 3, kPilot, kSerial, kFirstRemark, kLastRemark };
    const TPalabrasStr& words = reply.words;
    if (std::string_view(words[kKind]) != "IDGPS") return error.Fail({true, "Error MLR-16", reply.text});
    if (words.Numero <= kModel)
        return error.Fail({true, DString("Error MLR-18 > ") << words.Numero, reply.text});
    version.version = version.name = words[kModel];
    for (int i = kFirstRemark; i <= kLastRemark && i < words.Numero; i++) version.version << " " << words[i];
    if (words.Numero > kFirstRemark) version.software = words[kFirstRemark];
    version.serial = words[kSerial];
    // A pilot field that begins with 0xFF counts as no name.
    version.pilot = *words[kPilot] == '\xFF' ? "" : words[kPilot];
    return true;
}

}  // namespace

TProtocolo_MLR_Nmea::TProtocolo_MLR_Nmea()
    : TProtocolo_MLR_Nmea("MLR nmea mode", kLive | (kAllTransfers & ~kDownloadRoutes)) {
    SetSpeeds({kUsualBaud}, kUsualBaud);
}

// ---- Commands

DString TProtocolo_MLR_Nmea::Anyade_CS_mlr4(DString command) {
    unsigned sum = 0;
    for (const char c : command.View()) sum += unsigned(int8_t(c));
    return command << DString().Dsprintf("%04X\r\n", sum);
}

void TProtocolo_MLR_Nmea::SendCommand(TPuertoCom& port, const char* fields) {
    port.Send(Anyade_CS_mlr4(DString("$PMLR,") << fields).View());
}

// The speed comes first, because the command must reach a device that listens at the usual one.
// Emptying the buffers comes last, so that leftover binary data or old sentences aren't taken for
// the next reply. The command is sent even if the speed was already right.
void TProtocolo_MLR_Nmea::Restaura_NMEA(TPuertoCom& port) {
    constexpr int kPauseAfterSpeed = 100, kPauseAfterCommand = 150;
    if (port.Baud() != kUsualBaud && port.Cambia_Velocidad(kUsualBaud)) port.Pause(kPauseAfterSpeed);
    SendCommand(port, "06,00,");
    port.Pause(kPauseAfterCommand);
    port.Vacia_Buffers();
}

// Positions keep arriving between a command and its reply. After 200 sentences without "PMLR" the
// device counts as silent, although it talks.
void TProtocolo_MLR_Nmea::RequireReply(TPuertoCom& port, TComandaNMEA& reply) const {
    for (int others = 0; others < kMostOtherSentences; others++) {
        RequireSentence(port, reply, 1);
        if (reply.firstField == "PMLR") return;
    }
    throw SilenceError();
}

bool TProtocolo_MLR_Nmea::Pregunta_Version(TEventoGPSMonitor& monitor, TDatosVersionGPS& version,
                                           TPuertoCom& port, bool wait, DeviceOrder, TErrorPr& error) {
    constexpr int kOthersBeforeAdvice = 20;
    Restaura_NMEA(port);
    SendCommand(port, "26,01,01,");
    TComandaNMEA reply;
    for (int others = 0;; others++) {
        // Without wait, the timeout passed is 1 instead of kPatient. Both a timeout and the 200th
        // other sentence end as silence.
        if (others == kMostOtherSentences || !Obten_rx_NMEA(port, reply, wait ? kPatient : 1))
            return error.Fail(SilenceError());
        if (reply.firstField == "PMLR") break;
        // "Waiting for the device to answer...", "The device sends positions but does not..."
        monitor.Mensaje_Usuario(others < kOthersBeforeAdvice ? PtrIdiomaDef->Comunicaciones[4]
                                                             : PtrIdiomaDef->Comunicaciones[17]);
    }
    if (!ReadIdentity(reply, version, error)) return false;
    // Leaves the device in its NMEA state for whatever order follows.
    Restaura_NMEA(port);
    return true;
}

bool TProtocolo_MLR_Nmea::Mensaje_Comanda(TPuertoCom*, DeviceOrder order, DString& text) {
    text = order == ORDER_SendTracks ? PtrIdiomaDef->Comunicaciones[44]  // "Set the input to map drawing"
           : order == ORDER_DownloadRoutes
               ? PtrIdiomaDef->Comunicaciones[36]   // "Set the output to WPT+RUTAS"
               : PtrIdiomaDef->Comunicaciones[47];  // "Choose NMEA"
    return true;
}

bool TProtocolo_MLR_Nmea::Mensaje_Comanda_Previo(TPuertoCom* port, DeviceOrder order, DString& text) {
    // The qualified call keeps this class's text even if a derived class overrides
    // Mensaje_Comanda.
    return order == ORDER_SendTracks && TProtocolo_MLR_Nmea::Mensaje_Comanda(port, order, text);
}

// ---- Downloading

// False: another sentence has come.
bool TProtocolo_MLR_Nmea::NextWaypoint(TEventoGPSMonitor& monitor, TPuertoCom& port,
                                       TComandaNMEA& sentence) const {
    RequireSentence(port, sentence);
    monitor.ThrowIfCancelled();
    return sentence.kind == "WPL";
}

// The numbers inside the points show where the track starts and ends. Joining at point 37, it
// skips up to the next 0, takes 0, 1, 2 and so on, and stops at the following 0. A gap in between
// is an error.
void TProtocolo_MLR_Nmea::Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port,
                                      bool, int) {
    constexpr int kMostOtherNames = 10, kPackedWord = 5;
    Restaura_NMEA(port);
    PointBlock& points = tracks[0].puntos;
    points.Vacia();
    monitor.Start(TEventoGPSMonitor::kUnknownTotal);
    monitor.Mensaje_Usuario("Waiting for paquete TR0000");
    TComandaNMEA sentence;
    for (int others = 0;;) {
        if (!NextWaypoint(monitor, port, sentence)) continue;
        if (!std::string_view(sentence.words[kPackedWord]).starts_with("TR")) {
            // Waypoints with other names count towards the limit; sentences of other kinds don't.
            // The eleventh such waypoint ends the download.
            if (++others > kMostOtherNames) throw_TErrorPr(true, "No TR points received.", sentence.text);
            continue;
        }
        TPuntVol point;
        int number = 0;
        sentence.Lee_Punt_Track_MLR(point, number);
        // This test must come before the one for the order, or the 0 that closes the cycle would
        // be reported as a wrong number.
        if (number == 0 && points.Numero()) break;
        if (number != 0 && !points.Numero()) continue;  // its start is still to come
        if (number != points.Numero())
            throw_TErrorPr(true, "Error en el número de punto del track", sentence.text);
        points.Anyade(std::move(point));
        monitor.Progress2(STEP_Record);
    }
    tracks[0].RecalculateTodo();
}

// The list has no end mark: the first name that comes twice ends it, and that repeated waypoint is
// dropped. Names must therefore be unique within the device's list.
void TProtocolo_MLR_Nmea::Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) {
    file.ClearWaypoints();
    monitor.Start(TEventoGPSMonitor::kUnknownTotal);
    std::set<DString> names;
    for (TComandaNMEA sentence;;) {
        if (!NextWaypoint(monitor, port, sentence)) continue;
        auto waypoint = std::make_unique<TBaliza>();
        sentence.Lee_Baliza_MLR(*waypoint);
        if (!names.emplace(waypoint->GetSubString(TBaliza::Name)).second) return;
        file.Anyade(*waypoint.release(), -1, false);
        monitor.Progress2(STEP_Record);
    }
}

// ---- Uploading

void TProtocolo_MLR_Nmea::Enviar_Baliza(TPuertoCom& port, const TBaliza& waypoint) {
    TComandaNMEA_Tx sentence("WPL");
    sentence.Pon_Baliza_MLR(waypoint);
    SendSentence(port, sentence);
    port.Pause(kPauseAfterSentence);
}

// The waypoints go first, then the sentences that list them. Both come from the same renamed copy,
// so the names in the route match those the device has just received.
void TProtocolo_MLR_Nmea::Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) {
    constexpr int kNamesPerSentence = 5;
    TRuta named;
    named = route;
    GiveDeviceNames(named, LongestName());
    TProtocoloNMEA::Enviar_Balizas(monitor, named, port);
    // Rounds up: 5 waypoints need one sentence, 6 need two and 12 need three. An empty route still
    // gives one.
    const int total = (route.Numero() - 1) / kNamesPerSentence + 1;
    for (int i = 0; i < total; i++) {
        monitor.ThrowIfCancelled();
        TComandaNMEA_Tx sentence("RTE");
        sentence.Pon_Ruta_MLR(named, total, i);
        SendSentence(port, sentence);
        port.Pause(kPauseAfterSentence);
    }
}

void TProtocolo_MLR_Nmea::SendLines(TEventoGPSMonitor& monitor, const TCjtoPolilineasCoords& lines,
                                    TPuertoCom& port) {
    int total = 0;
    for (int i = 0; i < lines.Numero(); i++) total += lines[i].puntos.Numero();
    monitor.Start(total);
    for (int i = 0; i < lines.Numero(); i++) {
        bool first = true;
        for (const TPuntoCoord& point : lines[i].puntos) {
            TComandaNMEA_Tx sentence("WPL");
            // The flag is true for a line's first point alone, so that the next line isn't joined
            // to the previous one.
            sentence.Pon_Punto_MapaMLR(point, std::exchange(first, false));
            SendSentence(port, sentence);
            port.Pause(kPauseAfterSentence);
            monitor.Progress2(STEP_Record);
            monitor.ThrowIfCancelled();
        }
    }
}

void TProtocolo_MLR_Nmea::Enviar_Tracks(TEventoGPSMonitor& monitor, const VectorP<TVolGPS>& tracks,
                                        TPuertoCom& port) {
    for (const TVolGPS& track : tracks) {
        TCjtoPolilineasCoords lines;
        Convierte_Track_Polilineas(track, lines);
        // SendLines starts the monitor with this track's points, so the progress begins anew for
        // each track.
        SendLines(monitor, lines, port);
    }
}
