/*
 * Exchanges flights, waypoints and routes with an instrument through short sentences over a serial
 * port. Requests are built by Ask and sent by Transmite, and ReadList hands the matching answers
 * one by one to a function of the caller. A flight is different: it arrives as the plain text of
 * an IGC file and is gathered byte by byte until the line falls silent. The port keeps the
 * firmware and the number of listed flights between calls. The version should be asked before a
 * flight is downloaded, because the firmware decides how flights are numbered.
 */
#include "devices/instruments/TProtocoloGalileo.h"

#include "base/TRegistra.h"
#include "devices/TTracksDisp.h"
#include "files/folders/SafePaths.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kTimeOut = 500, kListAttempts = 2;
// Flow control bytes. They can turn up in the middle of a flight's text and have to be taken out
// of it.
constexpr char kXon = 0x11, kXoff = 0x13;

struct Instrument {
    // While it is 0 the flights' numbers go out unchanged.
    double firmware = 0;
    int listedFlights = -1;  // not asked yet
};

DString TwoDigits(int number) { return DString().Dsprintf("%02d", number); }

// Gives exactly 17 characters, cut or filled with blanks. Commas, asterisks and dollar signs would
// break up the sentence, and they are taken out before the filling, or the field would end up
// short.
DString NameField(DString name) {
    name.Elimina_Caracteres_128();
    name.Elimina_Caracteres_Todos(",*$\r\n");
    return DString().Dsprintf("%-17.17s", name.c_str());
}

// In local time, as the name of its file will be. What isn't understood stays as it came.
DString StartText(const DString& date, const DString& time) {
    // The instrument tells the start in UTC. If the date or the time can't be read, both are shown
    // as they came.
    TTempsUTC start;
    DString text = date;
    if (!start.Lee_Fecha_mm_aa(date) || !start.Lee_Hora(time) || !start.Es_Valido())
        return text << "   " << time;
    DString hour;
    const TTempsLocal local(start);
    local.A_Str_dd_mm_aa(text, ".");
    local.A_str_Hora(hour, true, true, true, false);
    return text << "   " << hour;
}

DString TrimmedText(DString text) {
    text.Saca_Espacios_AntesDespues();
    return text;
}

// For who wants the file as the instrument signed it. The setting's "." is the program's temporary folder.
void KeepCopy(const DString& igc) {
    TStringNomFitx file = "galileo.igc";
    if (const DString folder = Config->Directorios.Temporal.d_str(); folder.strlen() && folder != ".")
        file.Set_Path(folder);
    else
        file.Set_Path_Temp();
    DString error;
    // A copy that can't be written is just logged, so the download goes on without it.
    if (!SaveFile(file, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary, error,
                  [&](TFicheroZKV& copy) { return copy.PonTokenBin(igc.c_str(), igc.strlen()); }))
        RegistraComun(error);
}

}  // namespace

// Sending tracks is left out of the abilities, in agreement with Enviar_Tracks, which refuses.
TProtocoloGalileo::TProtocoloGalileo(const char* name)
    : TProtocolo_Terminal(
          name, '$', kTimeOut, "BRA",
          kVersion | kLive | (kAllTransfers & ~kSendTracks) | kEraseWaypoints | kEraseRoutes | kServer) {
    SetSpeeds({kBaud}, kBaud);
}

bool TProtocoloGalileo::Mensaje_Comanda(TPuertoCom*, DeviceOrder order, DString& text) {
    (text = PtrIdiomaDef->Comunicaciones[10]) << "\r\n";                   // "Switch the instrument on"
    if (DownloadsTracks(order)) text << PtrIdiomaDef->Comunicaciones[11];  // "Choose the flight memory"
    return true;
}

// ---- Asking

// While it works the instrument holds the line with XOFF.
void TProtocoloGalileo::Transmite(TPuertoCom& port, const TComandaNMEA& sentence, bool awaitReply) {
    constexpr int kLongestWork = 5000;
    // What is left of an earlier answer is dropped, so that it isn't taken for the answer to this
    // sentence.
    port.Vacia_Buffers();
    SendSentence(port, sentence);
    // One byte is taken, whatever it is. If it is XOFF, the next byte shows that the work is over,
    // and it is awaited for at most 5 seconds.
    if (awaitReply && port.Take(1, Config->Com.Comm_TimeWait_Galileo).starts_with(kXoff))
        port.Take(1, kLongestWork);
}

void TProtocoloGalileo::Ask(TPuertoCom& port, const char* command, std::initializer_list<const char*> fields,
                            bool awaitReply) {
    TComandaNMEA_Tx_Galileo sentence(command);
    for (const char* field : fields) sentence.toSend.emplace_back(field);
    Transmite(port, sentence, awaitReply);
}

void TProtocoloGalileo::ReadList(TPuertoCom& port, const char* command,
                                 const std::function<void(const TComandaNMEA&)>& take) const {
    constexpr int kMostOthers = 20;  // positions that it goes on sending
    // The answer bears the name of the request: "TL" is answered by "PBRTL".
    const DString reply = DString("PBR") << command;
    Ask(port, command);
    TComandaNMEA sentence;
    // The end of the list is known by what follows it: 20 other sentences in a row, or none at
    // all. Each entry sets the count back to 0, so sentences in between do no harm.
    for (int others = 0; others < kMostOthers && Obten_rx_NMEA(port, sentence, kListAttempts);) {
        others = sentence.firstField == reply ? 0 : others + 1;
        if (!others) take(sentence);
    }
    // A wait that was broken off looks like the end of the list. Without this test a partial list
    // would pass for a whole one.
    if (port.Interrupted()) throw CancelledError();
}

bool TProtocoloGalileo::Pregunta_Version(TEventoGPSMonitor& monitor, TDatosVersionGPS& version,
                                         TPuertoCom& port, bool wait, DeviceOrder, TErrorPr& error) {
    enum { kModel = 1, kPilot, kSerial, kFirmware };
    constexpr int kMostOthers = 20;
    Ask(port, "SNP");
    TComandaNMEA reply;
    // Up to 20 other sentences are passed over before the answer. Failures are handed back through
    // the error, not thrown, and without waiting a single attempt is made for each sentence.
    for (int others = 0; reply.firstField != "PBRSNP"; others++) {
        if (others == kMostOthers || !Obten_rx_NMEA(port, reply, wait ? kPatient : 1))
            return error.Fail(SilenceError());
        monitor.Mensaje_Usuario(PtrIdiomaDef->Comunicaciones[4]);  // "Waiting for the device"
    }
    if (reply.words.Numero <= kFirmware) return error.Fail({true, "Error Galileo-2", reply.text});
    const DString model = reply.words[kModel];
    // A model that isn't known here keeps the name it sent.
    version.name = model == "GALILEO" ? "Brauniger Compeo" : model == "5030" ? "Flytech 5030" : model.c_str();
    version.software = reply.words[kFirmware];
    version.version = DString(version.name) << " " << version.software;
    version.pilot = TrimmedText(reply.words[kPilot]);
    version.serial = reply.words[kSerial];
    // Kept with the port for NumberOnInstrument, which needs it when a flight is downloaded.
    port.State<Instrument>().firmware = ParseReal(reply.words[kFirmware]);
    return true;
}

void TProtocoloGalileo::Erase(TPuertoCom& port, const char* command) const {
    Ask(port, command, {"", ""}, true);
    DString unexamined;
    // The answer is read and dropped, so an erasure that the instrument refuses isn't noticed
    // here.
    Obten__rx(port, unexamined, kListAttempts);
}

// ---- Flights

void TProtocoloGalileo::Obten_Lista_Tracks_Disponibles(TPuertoCom& port, TVectorTracksDisp& list) {
    enum { kNumber = 2, kDate, kStart, kDuration };
    list.Vacia();
    ReadList(port, "TL", [&](const TComandaNMEA& entry) {
        // The date and the start are required, but the duration may be missing.
        if (entry.words.Numero <= kStart) throw_TErrorPr(true, "Error Galileo-5", entry.text);
        DString name = StartText(entry.words[kDate], entry.words[kStart]);
        if (entry.words.Numero > kDuration) name << "   (" << entry.words[kDuration] << ")";
        // The number is the one that the instrument gave, not the place in this list.
        list.Anyade(new TTracksDisp{name, ParseInt(entry.words[kNumber])});
    });
    // Tells NumberOnInstrument how many flights there are, so it needn't ask for the list again.
    port.State<Instrument>().listedFlights = list.Numero();
}

// Firmware 1.14 counts its flights from the other end than it lists them.
int TProtocoloGalileo::NumberOnInstrument(TPuertoCom& port, int number) {
    const auto& instrument = port.State<Instrument>();
    // The open range stands for 1.14 without comparing fractions for equality. The setting must be
    // on too.
    const bool reversed =
        instrument.firmware > 1.13 && instrument.firmware < 1.145 && Config->Com.Fix_Competino_Bug_114;
    // A negative number asks for no flight in particular, so there is nothing to turn round.
    if (number < 0 || !reversed) return number;
    // The list is read just for its length. The reference looks at the port's own state, so it
    // sees the new count at once.
    if (TVectorTracksDisp list; instrument.listedFlights < 0) Obten_Lista_Tracks_Disponibles(port, list);
    // With 10 flights, 0 becomes 9 and 9 becomes 0.
    return instrument.listedFlights - 1 - number;
}

// Gathers the text until a second of silence, a cancellation or 32 MiB.
DString TProtocoloGalileo::ReceiveFlight(TEventoGPSMonitor& monitor, TPuertoCom& port, int number) {
    constexpr int kSilence = 1000, kBytesPerStep = 200;
    constexpr size_t kWorthKeeping = 5000, kLongest = 32 << 20;
    const auto ask = [&] {
        // Without a number the request is "IGC". Otherwise it is "TR" with two digits, such as
        // "07".
        number < 0 ? Ask(port, "IGC") : Ask(port, "TR", {TwoDigits(number)});
        port.Pause(kSilence);
    };
    ask();
    // "No flight has arrived from the instrument yet"
    monitor.Mensaje_Usuario(PtrIdiomaDef->Comunicaciones[9]);
    std::string text;
    while (!monitor.Cancelled() && text.size() < kLongest) {
        if (port.ReadMore(kSilence)) {
            // Zeros are dropped along with the flow control, since the text is handed on as a C
            // string and would end at the first of them.
            for (const char c : port.Take(port.Pending().size(), 0))
                if (c && c != kXon && c != kXoff) text += c;
            monitor.Progress2(STEP_TrackPoint, int(text.size()) / kBytesPerStep);
        } else if (text.empty() && number < 0 && !monitor.Cancelled()) {
            ask();
        } else {
            break;
        }
    }
    // Cancelling after 5000 bytes or more ends the download but keeps what has come. The last line
    // may be cut, so it goes, and the cancellation is withdrawn, or the next call would throw.
    if (monitor.Cancelled() && text.size() >= kWorthKeeping) {
        text.resize(text.rfind('\n') + 1);  // its whole lines
        monitor.TakeBackCancel();
    }
    monitor.ThrowIfCancelled();
    return text.c_str();
}

void TProtocoloGalileo::Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port,
                                    bool, int number) {
    constexpr int kShortestFlight = 5;
    monitor.Start(TEventoGPSMonitor::kUnknownTotal);
    // The number is turned round before the flight is asked for, since that may itself need the
    // list from the same port.
    const DString igc = ReceiveFlight(monitor, port, NumberOnInstrument(port, number));
    monitor.Mensaje_Usuario(PtrIdiomaDef->Comunicaciones[26]);  // "Reading the flight..."
    // The copy is made before the text is examined, so a flight that can't be read is still kept.
    KeepCopy(igc);
    // "No flight has arrived from the instrument yet"
    if (igc.strlen() < kShortestFlight) throw_TErrorPr(false, PtrIdiomaDef->Comunicaciones[9], "");
    TVolGPS& track = tracks[0];
    if (DString error; !track.Set_IGC(igc, error, nullptr)) throw_TErrorPr(true, error, "");
    if (!track.b_longitud_fija)
        throw_TErrorPr(true, PtrIdiomaDef->Comunicaciones[28], "");  // "Parts of the flight have been lost."
    track.RecalculateTodo();
}

void TProtocoloGalileo::Enviar_Tracks(TEventoGPSMonitor&, const VectorP<TVolGPS>&, TPuertoCom&) {
    throw_TErrorPr(true, PtrIdiomaDef->Comunicaciones[30], "");  // "Tracks cannot be sent to this instrument"
}

// ---- Waypoints and routes

void TProtocoloGalileo::Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) {
    monitor.Start(TEventoGPSMonitor::kUnknownTotal);
    ReadList(port, "WPS", [&](const TComandaNMEA& sentence) {
        // The waypoint has an owner while it is read, so an error in the sentence doesn't leak it.
        // The file takes it over at the end.
        auto waypoint = std::make_unique<TBaliza>();
        sentence.Lee_Baliza_Galileo(*waypoint);
        waypoint->SetSubString(TBaliza::Description,
                               TrimmedText(waypoint->GetSubString(TBaliza::Description)));
        file.Anyade(*waypoint.release(), -1, false);
        monitor.Progress2(STEP_Record);
    });
}

void TProtocoloGalileo::Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) {
    enum { kIndex = 3, kName };
    TBalizas known;
    // The route's lines give just the names of their points, so the waypoints have to be known
    // first.
    Bajar_Balizas(monitor, known, port);
    std::unique_ptr<TRuta> route;
    // Closes the route in hand. One without points is dropped, and after a release there is none
    // in hand.
    const auto keep = [&] {
        if (route && route->Numero()) routes.Anyade(route.release());
    };
    ReadList(port, "RTS", [&](const TComandaNMEA& sentence) {
        if (sentence.words.Numero <= kName) throw_TErrorPr(true, "Error Galileo-4", sentence.text);
        // Index 0 is a heading and carries the route's name. It also ends the route before it.
        if (ParseInt(sentence.words[kIndex]) == 0) {
            keep();
            route = std::make_unique<TRuta>();
            route->nombre = PlainFileName(Trimmed(sentence.words[kName]));
        } else if (route) {
            // The names must be the same to the letter. One that isn't found adds no point, and
            // one shared by several waypoints adds them all.
            for (const TBaliza& waypoint : known)
                if (std::string_view(waypoint.GetSubString(TBaliza::Name)) == sentence.words[kName])
                    route->Anyade() = waypoint;
        }
    });
    // No heading follows the last route, so it is closed here.
    keep();
}

void TProtocoloGalileo::Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints,
                                       TPuertoCom& port) {
    monitor.Start(waypoints.Numero());
    for (const TBaliza& waypoint : waypoints) {
        // Cancelling takes effect between waypoints, so those already sent stay in the instrument.
        monitor.ThrowIfCancelled();
        TComandaNMEA_Tx_Galileo sentence("WPR");
        sentence.Pon_Baliza_Galileo(waypoint);
        Transmite(port, sentence, true);
        monitor.Progress2(STEP_Record);
    }
}

void TProtocoloGalileo::Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) {
    constexpr int kPauseAfterPoint = 200;
    // The waypoints go first, because the route refers to them by name.
    Enviar_Balizas(monitor, route, port);
    monitor.Start(route.Numero());
    // The number of lines includes the heading, so a route of 5 points announces "06". A route
    // without a number goes as "01".
    const DString number = TwoDigits(route.number < 0 ? 1 : route.number),
                  lines = TwoDigits(route.Numero() + 1);
    // Line "00" is the heading, with the route's name right after it. The points count from "01"
    // and have an empty field before the name.
    Ask(port, "RTR", {number, lines, "00", NameField(route.nombre.nom_fitx_sinext())}, true);
    for (int i = 0; i < route.Numero(); i++) {
        monitor.ThrowIfCancelled();
        DString name;
        TComandaNMEA::Set_Nom_CurtLlarg(name, route[i]);
        Ask(port, "RTR", {number, lines, TwoDigits(i + 1), "", NameField(name)}, true);
        // The instrument gets a rest after each point, on top of the wait for its answer.
        port.Pause(kPauseAfterPoint);
        monitor.Progress2(STEP_Record);
    }
}
