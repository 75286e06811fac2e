/*
 * Turns a stream of NMEA sentences into one running fix, position first and instruments after.
 * Trata_Sentencia_NMEA parses a sentence, sends it to the gatherers of satellites, to ReadPosition
 * or to ReadInstrument, and returns true when the fix is ready to be used. Times of arrival decide
 * what is still valid: old positions, depths and instrument values give way once IsOld says so.
 * The sentence being handled is kept in sentence_, which the other methods read, so they depend on
 * its having been parsed.
 */
#include "devices/nmea/NmeaStream.h"

#include "base/Platform.h"
#include "base/TRegistra.h"
#include "formats/RecordText.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "settings/TConfig.h"

// A sentence with a bad checksum is still logged when logging is on; the setting then decides
// whether it is dropped. A false result means that no fix is ready, and isn't always an error.
bool NmeaStream::Trata_Sentencia_NMEA(const char* text, TDatosGPSActual& fix, const TConfigPuerto& port,
                                      TErrorPr& error) {
    if (!sentence_.Lee(text, error)) return false;
    if (Config->Log_NMEA) {
        RegistraComun(text);
        if (!sentence_.checksumValid) RegistraComun("ChecksumError!");
    }
    if (!sentence_.checksumValid && Config->TiempoReal.Use_Checksum_NMEA) return false;

    constexpr int kUselessBeforeNoFix = 10;
    const std::string_view kind = sentence_.kind.View();
    bool complete = false;
    lastWasInstrument_ = false;
    if (kind == "GSV") {
        GatherSatellites(fix);
        // Satellites are still reported when no position is found. After 11 sentences without one
        // and a long enough silence, the fix is published as invalid.
        complete = LacksPosition(kUselessBeforeNoFix + 1);
        if (complete) fix.Valido = false;
    } else if (kind == "GSA") {
        GatherActiveSatellites(fix);
    } else if (!ReadPosition(fix, port, complete)) {
        lastWasInstrument_ = ReadInstrument(fix, complete);
        withoutPosition += !lastWasInstrument_;
    }
    if (complete) fix.Estado = TDatosGPSActual::kDataReceived;
    return complete;
}

bool NmeaStream::IsOld(double tick) {
    // With a timeout of 2000 ms, something becomes old after 6000 ms.
    constexpr int kTimeOuts = 3;
    return GetTickCountAdvD() - tick > kTimeOuts * double(Config->Com.Comm_NNEA_Timeout);
}

// A plotter sends ten headings a second between two positions: only the time tells.
bool NmeaStream::LacksPosition(int sentences) const {
    return withoutPosition >= sentences && IsOld(lastPosition_);
}

// Answers true once a second at most, since the time is stored when it does. Both the last
// sentence and the age of the last position must agree.
bool NmeaStream::OnlyInstrumentsTalk() {
    constexpr double kIntervalMs = 1000;
    const double now = GetTickCountAdvD();
    if (!lastWasInstrument_ || !IsOld(lastPosition_) || now - toldAlone_ < kIntervalMs) return false;
    toldAlone_ = now;
    return true;
}

// False: it is no sentence that may give one.
bool NmeaStream::ReadPosition(TDatosGPSActual& fix, const TConfigPuerto& port, bool& complete) {
    const std::string_view kind = sentence_.kind.View();
    if (kind == "WPL" && Usar_WPL) {
        sentence_.Lee_Punt_Tiempo_Real_WPL(fix, port);
        lastPosition_ = GetTickCountAdvD();
        return complete = true;
    }
    const bool places = kind == "GGA" || kind == "RMC" || kind == "GLL", repeats = !sentence_.IsOfReceiver();
    // A position repeated by another device is ignored while the receiver's own valid one is
    // recent. True keeps it from being tried as an instrument and from counting as a sentence
    // without position.
    if (places && repeats && lastOfReceiver_ > 0 && !IsOld(lastOfReceiver_)) return true;
    if (kind == "GGA" && sentence_.SettingsAllow())
        complete = sentence_.Lee_Punt_Tiempo_Real_GGA(fix, port);
    else if (kind == "RMC" && sentence_.SettingsAllow())
        complete = sentence_.Lee_Punt_Tiempo_Real_RMC(fix, port);
    else if (kind == "GLL" && Usar_GLL && sentence_.SettingsAllow())
        complete = sentence_.Lee_Punt_Tiempo_Real_GLL(fix, port);
    else if (kind == "GGAM")
        complete = sentence_.Lee_Punt_Tiempo_Real_GGAM(fix, port);
    else
        return false;
    // GLL serves until a fuller kind of sentence gives a fix; from then on it is left out.
    if (complete && kind != "GLL") Usar_GLL = false;
    if (complete) lastPosition_ = GetTickCountAdvD();
    // An invalid fix from the receiver doesn't count, so repeated positions can still take its
    // place.
    if (complete && fix.Valido && !repeats) lastOfReceiver_ = lastPosition_;
    return true;
}

void NmeaStream::ForgetOldValues(TDatosGPSActual& fix) {
    // A flag whose value came through ReadInstrument is cleared with its time when it gets old.
    // One with time 0 was not heard there, or has already expired, and stays as it is.
    for (size_t i = 0; i < kValues.size(); i++)
        if (heard_[i] > 0 && IsOld(heard_[i])) heard_[i] = fix.*kValues[i] = false;
}

// A value that this sentence lacks stays what it was. False: it is no instrument's sentence.
bool NmeaStream::ReadInstrument(TDatosGPSActual& fix, bool& complete) {
    std::array<bool, kValues.size()> known;
    // Clearing the flags first shows which ones this sentence sets. If depth is known and a wind
    // sentence comes, wind gets a new time, while depth gets its flag back with its old time and
    // so goes on ageing.
    for (size_t i = 0; i < kValues.size(); i++) known[i] = std::exchange(fix.*kValues[i], false);
    const bool read = ReadValues(fix, complete);
    for (size_t i = 0; i < kValues.size(); i++)
        if (fix.*kValues[i])
            heard_[i] = GetTickCountAdvD();
        else
            fix.*kValues[i] = known[i];
    return read;
}

// Of a boat with both, only the depth with the offset is taken, so that it doesn't jump to and fro.
bool NmeaStream::ReadDepth(TDatosGPSActual& fix) {
    if (sentence_.kind.View() == "DBT")
        return (depthWithOffset_ <= 0 || IsOld(depthWithOffset_)) &&
               sentence_.Lee_Punto_Sonda_DBT(fix.Profundidad);
    if (!sentence_.Lee_Profundidad_DPT(fix.Profundidad)) return false;
    depthWithOffset_ = GetTickCountAdvD();
    return true;
}

bool NmeaStream::ReadValues(TDatosGPSActual& fix, bool& complete) {
    using Reader = void (*)(const TComandaNMEA&, TDatosGPSActual&);
    // These readers leave complete alone: they add values to the fix but don't announce it. Those
    // of kFixes decide it themselves. The comma returns true even if the reader found no value, as
    // the sentence was an instrument's.
    static constexpr std::pair<std::string_view, Reader> kInstruments[] = {
        {"VTG",
         [](auto& s, auto& f) { s.Lee_Velocidad_Rumbo_Real_VTG(f.Velocidad, f.Rumbo, f.Rumbo_Magnetico); }},
        {"VWR", [](auto& s,
                   auto& f) { f.Hay_Viento_Rel = s.Lee_Relative_Wind(f.Viento_Rel_Vel, f.Viento_Rel_Ang); }},
        {"VWT", [](auto& s, auto& f) { f.Hay_Viento = s.Lee_Relative_Wind(f.Viento_Vel, f.Viento_Dir); }},
        {"MWV", [](auto& s, auto& f) { s.Lee_Viento_MWV(f); }},
        {"MTW", [](auto& s, auto& f) { f.Hay_Temp_Agua = s.Lee_Water_Temperature(f.Temp_Agua); }},
        {"VHW",
         [](auto& s, auto& f) {
             f.Hay_Vel_Agua = s.Lee_Corredera(f.Vel_Agua);
             // This sentence carries the heading too, so it shares the flag and the value with
             // HDT, and the later of the two wins.
             f.Hay_Rumbo_Proa = s.Lee_Rumbo_Aparente_HDT(f.Rumbo_Proa);
         }},
        {"HDT", [](auto& s, auto& f) { f.Hay_Rumbo_Proa = s.Lee_Rumbo_Aparente_HDT(f.Rumbo_Proa); }},
    };
    static constexpr std::pair<std::string_view, bool (TComandaNMEA::*)(TDatosGPSActual&) const> kFixes[] = {
        {"D", &TComandaNMEA::Lee_Datos_Difigly_D},
        {"d", &TComandaNMEA::Lee_Datos_Difigly_d},
        {"TUA", &TComandaNMEA::Lee_Datos_CATUA},
        {"VABD", &TComandaNMEA::Lee_Datos_VABD},
    };
    const std::string_view kind = sentence_.kind.View();
    for (const auto& [name, read] : kInstruments)
        if (kind == name) return read(sentence_, fix), true;
    for (const auto& [name, read] : kFixes)
        if (kind == name) return complete = (sentence_.*read)(fix), true;
    if (kind != "DBT" && kind != "DPT") return false;
    fix.Hay_Profundidad = ReadDepth(fix);
    return true;
}

// A cycle is split over several sentences, such as 1 of 3 to 3 of 3, and gathered apart for each
// talker. The text in the fix changes when the last one arrives, so a half-gathered cycle doesn't
// replace a full one.
void NmeaStream::GatherSatellites(TDatosGPSActual& fix) {
    constexpr size_t kMostTalkers = 12;
    constexpr int kLongestCycle = 2000;
    if (sentence_.words.Numero < 4) return;
    if (cycles_.size() > kMostTalkers) cycles_.clear();
    Cycle& cycle = cycles_[sentence_.firstField.c_str()];
    const int total = ParseInt(sentence_.words[1]), number = ParseInt(sentence_.words[2]);
    // The limit on length stops a cycle whose first sentence keeps getting lost from growing
    // without end.
    if (number == 1 || cycle.gathering.strlen() > kLongestCycle) cycle.gathering = "";
    cycle.gathering << '$' << sentence_.text;
    if (number != total) return;
    // The swap leaves the previous cycle in gathering, which must be emptied before the next
    // begins.
    std::swap(cycle.complete, cycle.gathering);
    cycle.gathering = fix.Satelites = "";
    for (const auto& [talker, each] : cycles_) fix.Satelites << each.complete;
}

// A receiver of several systems sends one for each, in a burst.
void NmeaStream::GatherActiveSatellites(TDatosGPSActual& fix) {
    constexpr unsigned kBurstMs = 299;
    constexpr int kLongestText = 200, kPdopWord = 15, kVdopWord = 17;
    const unsigned now = GetTickCount();
    // More than 299 ms after the previous one, a sentence opens a new burst. The unsigned
    // subtraction stays right when the tick counter wraps round.
    if (now - std::exchange(activeTick_, now) > kBurstMs || fix.Texto_GSA.strlen() > kLongestText)
        fix.Texto_GSA = "";
    fix.Texto_GSA << '$' << sentence_.text;
    // A short sentence adds its text but leaves both dilutions as they were. Within a burst the
    // last full sentence sets them.
    if (sentence_.words.Numero <= kVdopWord) return;
    fix.PDOP = float(ParseReal(sentence_.words[kPdopWord]));
    fix.VDOP = float(ParseReal(sentence_.words[kVdopWord]));
}
