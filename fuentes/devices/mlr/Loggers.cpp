/*
 * Asks MLR track loggers what they hold and gives them orders, in "PMLR" sentences at NMEA speed.
 * TProtocoloMLR::Bajar_Track calls Total_Paquetes to learn how many points to expect before it
 * starts the binary transfer. The list of tracks and the count for one track both go through
 * AskTrackInfo. Replies are picked apart by word position, so their length is tested before a
 * later word is used.
 */
#include "devices/mlr/Loggers.h"

#include "devices/TTracksDisp.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RecordText.h"

namespace {

constexpr int kPauseAfterOrder = 50, kPauseBeforeErasing = 200;
enum ReplyWord { kKindWord = 1, kCountWord = 2, kPointsWord = 3, kStartWord = 4 };

// Numero counts words from index 0, so word 4 exists when there are at least 5.
bool IsReply(const TComandaNMEA& reply, std::string_view kind, int lastWord) {
    return reply.words[kKindWord] == kind && reply.words.Numero > lastWord;
}

// From "yymmddhhmmss" in UTC. Lists of tracks have the local time, as the names of their files.
DString StartText(std::string_view digits) {
    // Pair i starts at digit 2i: in "240131235958", pair(2) is "31", the day. The year is passed
    // on with its two digits.
    const auto pair = [&](size_t i) { return ParseInt(From(digits, 2 * i, 2)); };
    DString text;
    const TTempsUTC start(pair(0), pair(1), pair(2), pair(3), pair(4), float(pair(5)));
    TTempsLocal(start).A_str_aaaa_mm_dd_hora(text);
    return text;
}

}  // namespace

TProtocolo_Log_It::TProtocolo_Log_It(const char* name, bool withTrackInfo)
    : MlrRecorder(name, kEraseTracks | kUserName), Con_Info_Tracks(withTrackInfo) {
    // A speed offered here needs a kTracks row in kSwitches, or the download ends with MLR-13.
    SetSpeeds({4800, 19200, 38400, 57600}, 57600);
}

TProtocolo_Tracklogger::TProtocolo_Tracklogger() : TProtocolo_Log_It("GPS Tracklogger", true) {
    SetSpeeds({4800, 19200, 38400, 57600, 115200}, 57600);
}

void TProtocolo_Log_It::Set_Nombre_Usuario(const char* name, TPuertoCom& port) {
    DString plain = name;
    plain.SimplificaAcentosEnyesEtc();
    plain.Elimina_Caracteres_128();
    // These characters would split or end the sentence. The name then fills exactly nine places,
    // cut or padded with spaces: "Ana" gets six.
    plain.Elimina_Caracteres_Todos(",*$\r\n");
    Restaura_NMEA(port);
    port.Send(DString().Dsprintf("$PMLR,IDGPS,01,%-9.9s,-------,*00\r\n", plain.c_str()).View());
    port.Pause(kPauseAfterOrder);
}

void TProtocolo_Log_It::Borra_Track(TPuertoCom& port) {
    Restaura_NMEA(port);
    port.Pause(kPauseBeforeErasing);
    // The last chance to cancel: the next command erases, and no reply is awaited.
    if (port.Interrupted()) throw CancelledError();
    SendCommand(port, "99,00,");
    port.Pause(kPauseAfterOrder);
}

void TProtocolo_Log_It::AskTrackInfo(TPuertoCom& port, int track, TComandaNMEA& reply) const {
    SendCommand(port, DString().Dsprintf("58,02,%04d,", track));
    RequireReply(port, reply);
}

int TProtocolo_Log_It::Total_Paquetes(TPuertoCom& port, int track) {
    constexpr int kCapacity = 32000;
    // Without track information nothing is asked, and the monitor gets a fixed total.
    if (!Con_Info_Tracks) return kCapacity;
    TComandaNMEA reply;
    if (track > 0) {
        AskTrackInfo(port, track, reply);
        if (reply.words.Numero <= kStartWord) throw_TErrorPr(true, "Error MLR-79", reply.text);
        return ParseInt(reply.words[kPointsWord]);
    }
    SendCommand(port, "58,00,");
    RequireReply(port, reply);
    // Another kind of reply gives MLR-76; the right kind without its count gives MLR-78.
    if (!IsReply(reply, "NUMTRACKPOINTS", kKindWord)) throw_TErrorPr(true, "Error MLR-76", reply.text);
    if (reply.words.Numero <= kCountWord)
        throw_TErrorPr(true, DString("Error MLR-78 > ") << reply.words.Numero, reply.text);
    Restaura_NMEA(port);
    return ParseInt(reply.words[kCountWord]);
}

void TProtocolo_MuzzyLogger::Obten_Lista_Tracks_Disponibles(TPuertoCom& port, TVectorTracksDisp& list) {
    constexpr int kMostTracks = 9999;
    list.Permite_Todos = true;
    TComandaNMEA reply;
    SendCommand(port, "58,01,0000,");
    RequireReply(port, reply);
    const int count = IsReply(reply, "NUMTRACKS", kCountWord) ? ParseInt(reply.words[kCountWord]) : 0;
    for (int track = 1; count > 1 && track <= std::min(count, kMostTracks); track++) {
        AskTrackInfo(port, track, reply);
        const bool dated = IsReply(reply, "TRACKINFO", kStartWord);
        list.Anyade(new TTracksDisp{dated ? StartText(reply.words[kStartWord]) : DString("?????"), track});
    }
}

bool TProtocolo_Renschler::Mensaje_Comanda(TPuertoCom*, DeviceOrder order, DString& text) {
    // "On the instrument, choose the flight and..."
    if (DownloadsTracks(order)) text << PtrIdiomaDef->Comunicaciones[18];
    return DownloadsTracks(order);
}
