// Files of what devices say: NMEA logs, Magellan's track logs and APRS reports.
#include <cmath>

#include "base/TRegistroUsuario.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "formats/sentences/AprsPackets.h"
#include "formats/sentences/TComandaNMEA.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "formats/sentences/TErrorPr.h"
#include "formats/text/TextTracks.h"
#include "settings/TConfig.h"
#include "tracks/TDatosPuntoTrack.h"
#include "tracks/TVolGPS.h"

namespace {

constexpr const char* kMagellanPoint = "PMGNTRK";

// Rounds the time to milliseconds, so 12.3456 becomes 12.346. ShiftLastPoint allows for this when
// it compares a point's time with that of a fix.
TPuntVol PointOf(const TDatosGPSActual& fix) {
    TPuntVol point;
    point.Coord = fix.Coord;
    point.AlturaGPS = fix.Coord.alt;
    point.Temps = std::round(fix.Hora.Segs1970() * 1000) / 1000;
    point.Estado.satellites = int8_t(fix.NumSatelites);
    return point;
}

// Turns the parser's exception into false, so that one bad sentence is counted as skipped and
// doesn't end the file. The point is added after parsing, so a failure leaves the track as it was.
bool AddMagellanPoint(TVolGPS& track, const TComandaNMEA& sentence) {
    try {
        TPuntVol point;
        sentence.Lee_Punt_Track_Mag(point);
        track.puntos.Anyade(std::move(point));
        return true;
    } catch (const TErrorPr&) {
        return false;
    }
}

// Hands over the sound sentences; those that aren't, or that `use` refuses, are counted and told.
template <class Use>
bool ReadSentences(TFicheroZKV& file, DString& error, TMonitorProc* monitor, Use use) {
    const bool checked = Config->TiempoReal.Use_Checksum_NMEA;
    LineReader lines(file, monitor);
    TComandaNMEA sentence;
    TErrorPr problem;
    int skipped = 0;
    while (lines.Next()) {
        const std::string_view line = lines.Line();
        // Comments and lines without a dollar sign are no sentences and don't count as skipped.
        if (line[0] == '#' || line.find('$') == line.npos) continue;
        const bool framed = sentence.Lee(line.data(), problem);
        // A matching checksum is enough. A wrong one passes only while checking is switched off,
        // and a sentence without any passes unless its line is unfinished and so may be cut.
        const bool sound = sentence.checksumValid || (sentence.hasChecksum ? !checked : !lines.Unfinished());
        // The order matters: the callback gets to see only sentences that are framed and sound.
        if (!framed || !sound || !use(sentence, checked)) skipped++;
    }
    if (lines.Cancelled()) return FailAsCancelled(error);
    NoteSkippedLines(error, file.Nombre(), skipped);
    return true;
}

// Makes points of a receiver's sentences. Only some of them tell the date: the points before the first such
// one get it afterwards.
class FixCollector {
public:
    explicit FixCollector(TVolGPS& track) : track_(track), firstPoint_(track.NumeroPuntos()) {
        constexpr int kYearOfNoDate = 1989, kDayOfEveryMonth = 28;
        fix_.Hora.Set_Ahora();
        fix_.Hora.Anyo = kYearOfNoDate;
        fix_.Hora.Dia = std::min(fix_.Hora.Dia, kDayOfEveryMonth);
    }

    // Works a sentence into the running fix, sets its date right and adds a point if the fix is
    // usable. The steps build on each other: the date has to be settled before the time is
    // compared with the receiver's last one or goes into a point.
    void Take(const TComandaNMEA& sentence) {
        const double before = fix_.Hora.Segs1970();
        // GLL serves only while no sentence of another reading has given a position; the first
        // that does switches it off for the rest of the file.
        if (sentence.Lee_Posicion_NMEA(fix_, port_, ""))
            useGll_ = false;
        else if (!(useGll_ && sentence.kind == "GLL" && sentence.Lee_Punt_Tiempo_Real_GLL(fix_, port_)))
            return;

        // The whole days between the former time and the new one. From 23:59:58 to 00:00:03 under
        // the same date it is -86395 seconds, which rounds to -1 day; taking that away below moves
        // the fix on to the next day.
        const double days = std::round((fix_.Hora.Segs1970() - before) / kSecondsPerDay) * kSecondsPerDay;
        // Words 1 and 9 of an RMC sentence are its time and its date. A receiver without a fix may
        // leave them empty, and then the sentence tells no date.
        const bool withDate = sentence.kind == "RMC" && *sentence.words[1] && *sentence.words[9];
        if (!withDate && days != 0) fix_.Hora -= days;  // the computer's date stood in
        if (withDate && days != 0) dated_ ? ShiftLastPoint(days, before) : ShiftPoints(days);
        dated_ |= withDate && fix_.Valido;
        // Comes after the dates are corrected, as it compares times. An invalid fix is kept out of
        // it, so it can't pass for a sign of life from the receiver.
        if (fix_.Valido && IsRepeated(sentence)) return;
        if (fix_.Valido || (EsModoProto() && fix_.Coord.Rellenado())) Add(PointOf(fix_));
    }

private:
    // Instruments only stand in for a receiver that is silent.
    bool IsRepeated(const TComandaNMEA& sentence) {
        constexpr double kSilence = 5;
        const double time = fix_.Hora.Segs1970();
        // An instrument's position is dropped when the receiver gave one less than 5 seconds
        // before or after it.
        if (!sentence.IsOfReceiver()) return std::abs(time - lastOfReceiver_) < kSilence;
        // Remembers the time and then answers false: a receiver's own sentence is no repetition.
        return lastOfReceiver_ = time, false;
    }

    void ShiftPoints(double seconds) {
        // Moves along with the points, as it is compared with fixes that now bear the right date.
        // Points that were in the track before this file keep their times.
        lastOfReceiver_ += seconds;
        for (TPuntVol& point : track_.puntos.Block().subspan(size_t(firstPoint_))) point.Temps += seconds;
    }

    // The first sentence after a pause of days has told it without a date.
    void ShiftLastPoint(double seconds, double time) {
        constexpr double kSameMoment = 0.002;
        if (track_.NumeroPuntos() <= firstPoint_) return;
        TPuntVol& last = track_.puntos.Last();
        // The last point is moved only if it stems from the moment just before the date was told.
        // For example, an undated sentence at 10:00:00 after a pause of two days was put on the
        // old day, and the dated one of the same second moves it by 172800 seconds.
        if (std::abs(last.Temps - time) < kSameMoment) last.Temps += seconds, lastOfReceiver_ += seconds;
    }

    void Add(TPuntVol&& point) {
        // Data that the track can merge into its last point makes no new one, so several sentences
        // of one moment don't add up to several points.
        if (!track_.Anyade_Datos_Ultimo_Punto(point)) track_.puntos.Anyade(std::move(point));
    }

    TVolGPS& track_;
    const int firstPoint_;
    const TConfigPuerto port_;
    // Kept from sentence to sentence, as each one tells only a part; its time is also what the
    // next one is measured against.
    TDatosGPSActual fix_;
    bool useGll_ = true;
    double lastOfReceiver_ = 0;  // a time
    bool dated_ = false;         // by a valid fix: a receiver without one may tell any date
};

bool WriteSentence(const TComandaNMEA& sentence, TFicheroZKV& file) {
    DString line;
    sentence.Forma_Str_Enviar(line);
    return file.PonTokenBin(line.c_str(), line.strlen());
}

// Writes one GGA sentence. The position is taken by value, because it is converted here from the
// internal datum to WGS 84.
bool WriteFix(TFicheroZKV& file, TPuntoCoord position, double time, int satellites) {
    // A step of 0.00001 minute of latitude is about 2 cm.
    constexpr int kMinuteDecimals = 5;
    TDatosGPSActual fix;
    position.Convierte_Datum(kInternalDatum, kWgs84);
    fix.Coord = position;
    fix.Hora = TTemps(time);
    fix.NumSatelites = satellites;
    TComandaNMEA sentence;
    sentence.Pon_Punt_Tiempo_Real("GGA", fix, kMinuteDecimals);
    return WriteSentence(sentence, file);
}

// And at the end, which may lie between two seconds.
bool WriteEverySecond(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    // Written as the number of satellites, since a position found for a time between points has no
    // count of its own.
    constexpr int kSatellites = 4;
    constexpr double kMillisecond = 0.001;  // sentences tell no less
    const ExportedPositions positions;
    const double start = track.puntos[0].Temps, end = track.puntos.Last().Temps;
    // A track of 10.4 seconds gives 11: the loop writes the seconds 0 to 10 and then the end. One
    // of 10.0005 gives 10, so that the last full second and the end don't become two sentences
    // with the same time.
    const int seconds = int(std::ceil(end - start - kMillisecond));
    StepCounter progress(monitor, seconds + 1);
    for (int i = 0; i <= seconds; i++) {
        const double time = i < seconds ? start + i : end;
        TDatosPuntoTrack data;
        // Seconds for which the track has no data, or no position that can be exported, are left
        // out.
        const bool placed = track.Datos_Por_Tiempo(TTemps(time), data) && positions.Has(data.position);
        if (placed && !WriteFix(file, data.position, time, kSatellites)) return false;
        if (!progress.Step()) return FailAsCancelled(error);
    }
    return true;
}

// Calls the writer for each point with a position. An answer of false means that writing failed
// and stops the walk.
template <class Write>
bool WriteEveryPoint(TVolGPS& track, DString& error, TMonitorProc* monitor, Write write) {
    const ExportedPositions positions;
    StepCounter progress(monitor, track.NumeroPuntos());
    for (const TPuntVol& point : track.puntos) {
        if (positions.Has(point.Coord) && !write(point)) return false;
        if (!progress.Step()) return FailAsCancelled(error);
    }
    return true;
}

// A receiver's binary packets instead of sentences, perhaps after some lines of text.
bool HoldsSirfPackets(TFicheroZKV& file) {
    constexpr std::string_view kPacketEnd = "\xB0\xB3\xA0\xA2";  // and the next one's start
    // Only the first 64 KiB are searched, which leaves room for lines of text before the packets.
    constexpr int kSearched = 1 << 16;
    std::string start(kSearched, 0);
    // The file was read as sentences before, so it has to be set back to its start.
    if (!file.Posicionate(0)) return false;
    // Cuts the buffer to what was read; a negative result counts as nothing.
    start.resize(size_t(std::max(file.ReadUpTo(start.data(), kSearched), 0LL)));
    return start.find(kPacketEnd) != start.npos;
}

}  // namespace

bool Lee_LOG_Magellan(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    const auto use = [&](const TComandaNMEA& sentence, bool) {
        // Sentences of other kinds are accepted unread, so they don't count as skipped when the
        // file turns out to be a Magellan log after all.
        return sentence.firstField != kMagellanPoint || AddMagellanPoint(track, sentence);
    };
    if (!ReadSentences(file, error, monitor, use)) return false;
    if (track.NumeroPuntos() > 0) return true;

    // Receivers' own logs often bear this extension too.
    error = "";
    track.bits.nuevo = true;
    // The first pass has consumed the file, so the second one starts again from the beginning,
    // with the notes of the first discarded.
    return file.Posicionate(0) && Lee_NMEA(track, file, error, monitor);
}

bool Guarda_LOG_Magellan(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    const auto write = [&](const TPuntVol& point) {
        TComandaNMEA sentence;
        sentence.toSend.push_back(kMagellanPoint);
        sentence.Pon_Punt_Track_Mag(point, true);
        return WriteSentence(sentence, file);
    };
    return WriteEveryPoint(track, error, monitor, write) &&
           (RecordText() << "$PMGNCMD,END*3D\r\n").WriteTo(file);
}

bool Lee_NMEA(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    FixCollector fixes(track);
    const auto use = [&](const TComandaNMEA& sentence, bool checked) {
        // Magellan's own points come first, and so don't need the checksum that the next line asks
        // for.
        if (sentence.firstField == kMagellanPoint) return AddMagellanPoint(track, sentence);
        // While checking is on, a sentence without a checksum is refused here, although
        // ReadSentences lets it through.
        if (checked && !sentence.checksumValid) return false;
        fixes.Take(sentence);
        return true;
    };
    if (!ReadSentences(file, error, monitor, use)) return false;
    // Reading went through without a single point. The start of the file then decides between two
    // messages: binary packets, or no positions at all.
    if (track.NumeroPuntos() > 0) return true;
    // "%s was recorded in a receiver's binary..."
    const char* const reason = HoldsSirfPackets(file)
                                   ? PtrIdiomaDef->Vuelos[20505]
                                   : PtrIdiomaDef->Vuelos[20502];  // "%s holds no positions."
    error.Dsprintf(reason, file.Nombre().nom_fitx_ext().c_str());
    return false;
}

// Judges a file by its first 20 lines: more than half must hold a sentence. An empty file isn't
// one, as 0 is not more than 0.
bool IsSentenceLog(const TStringNomFitx& name) {
    constexpr int kLinesTried = 20;
    constexpr size_t kShortestName = 5;  // "GPGGA"
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text)) return false;
    LineReader lines(file, nullptr);
    int tried = 0, sentences = 0;
    for (; tried < kLinesTried && lines.Next(); tried++) {
        const std::string_view line = lines.Line();
        // Takes what follows the dollar sign. Without one, find gives npos and the minimum turns
        // it into the last index, so the rest is empty and not counted.
        const std::string_view sentence = line.substr(std::min(line.find('$'), line.size() - 1) + 1);
        const size_t comma = sentence.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ");
        // A name is at least five capitals right before a comma: GPGGA, counts, GPS, doesn't.
        sentences += comma != sentence.npos && comma >= kShortestName && sentence[comma] == ',';
    }
    return sentences * 2 > tried;  // a text may quote some
}

bool Guarda_NMEA(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    const double duration =
        track.NumeroPuntos() ? std::round(track.puntos.Last().Temps - track.puntos[0].Temps) : 0;
    // A track with a sensible duration is written second by second. One without times, or of two
    // days and more, goes point by point, which keeps long pauses from filling the file.
    if (duration > 0 && duration < 2 * kSecondsPerDay) return WriteEverySecond(track, file, error, monitor);
    double time = 0;
    return WriteEveryPoint(track, error, monitor, [&](const TPuntVol& point) {
        TPuntoCoord position = point.Coord;
        position.alt = StoredAltitude(point);
        // A point without a time gets the former one plus a second: three such points get 1, 2 and
        // 3.
        time = HasTime(point) ? double(point.Temps) : time + 1;  // sentences of one second are one point
        return WriteFix(file, position, time, point.Estado.satellites);
    });
}

bool Lee_APRS(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    const TConfigPuerto port;
    LineReader lines(file, monitor);
    int skipped = 0;
    while (lines.Next()) {
        // Made anew for each line, as reports of different senders must not complete each other.
        TDatosGPSActual fix;
        TErrorPr problem;
        if (Lee_Posicion_ID(lines.Line().data(), fix, port, problem) && fix.Valido)
            track.puntos.Anyade(PointOf(fix));
        // A line counts as skipped when the parser left a message. One that merely tells no valid
        // position passes without a note.
        skipped += problem.message.strlen() > 0;
    }
    NoteSkippedLines(error, file.Nombre(), skipped);
    return !lines.Cancelled() || FailAsCancelled(error);
}
