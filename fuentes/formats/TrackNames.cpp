/*
 * Makes the names of new track files from the settings, the start time and the recorder's name.
 * Set_Nuevo_Nombre_Nuevo_IGC_Largo looks in a folder for a free dated name, or for the recording
 * to continue. TVolGPS::Set_Nombre_Nuevo names a track that has no file yet: it starts from a
 * descriptive name, which a short or long IGC name and then the name in nombre_en_gps may replace.
 * The settings are read from Config at each call, so a change applies to the next name.
 */
#include "formats/TrackNames.h"

#include <atomic>

#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"

namespace {

// These are values of the setting Default_Naming_Track; any other leaves the descriptive name.
enum Naming { ShortIgcName = 2, LongIgcName = 3 };
constexpr int kShortNameLength = 8, kMostFlightsADay = 98;
constexpr const char* kUnnamedLog = "ACTIVE LOG";

std::atomic<int> nvol = 0;  // names made in this run

// From 10 on letters are used, so December is 'C'. Values out of range end at '0' or 'Z'.
char IgcDigit(int value) {
    return char(value < 10 ? '0' + std::max(value, 0) : 'A' + std::min(value - 10, 25));
}

const char* DefaultExtension(const char* otherwise) {
    constexpr const char* kExtensions[] = {".TRK", ".IGC", ".GPX"};
    const int format = Config->Tracks.DefaultTrackFormat;
    // The setting counts from 1. Outside the table the caller's choice holds: ".IGC" for a new
    // recording, no extension in Set_Nombre_Nuevo.
    return format >= 1 && format <= std::ssize(kExtensions) ? kExtensions[format - 1] : otherwise;
}

DString RecorderName() {
    DString name;
    name = Config->Tracks.Default_IGC_Name;
    return name;
}

// As many whole letters as there are, but no more than `most`.
DString FirstLetters(const DString& text, int most, int& count) {
    DString first;
    // The length in bytes is where the next letter begins, while `count` counts letters; so one of
    // several bytes is never cut.
    for (count = 0; count < most && first.strlen() < text.strlen(); count++)
        first << text.GetNextChar(first.strlen());
    return first;
}

DString LongName(const TTemps& day, int flight) {
    return DString().Dsprintf("%04d-%02d-%02d-VGP-%s-%02d", day.Anyo, day.Mes, day.Dia,
                              RecorderName().c_str(), flight);
}

bool HasDate(const TVolGPS& track) { return track.Hora__Salida().Segs1970() >= kYear1990; }

// A part that isn't known stays empty, and the spaces left at the ends are trimmed. The number
// goes up at each call, even if the caller then takes another name.
DString DescriptiveName(const TVolGPS& track) {
    DString time, date;
    const TTempsLocal start(track.Hora__Salida());
    if (track.Hora__Salida().Segs1970() >= 1) start.A_str_Hora(time, true, true, true, false);
    if (HasDate(track)) start.A_str_dd_mm_aaaa(date);
    // "Track %d %s %s"
    const DString name = DString().Dsprintf(PtrIdiomaDef->Vuelos[34], ++nvol, time.c_str(), date.c_str());
    return ToText(Trimmed(name.View()));
}

bool EndedShortlyBefore(const TStringNomFitx& file, const TTempsLocal& start, double seconds) {
    TVolGPS previous;
    // The file is read for its last point. One that can't be read, or has no points, can't be
    // continued; a start before its end counts as shortly after.
    DString ignored;
    return previous.LeeEx(file, ignored, nullptr, false, "/noRecalc") && previous.NumeroPuntos() > 0 &&
           start - TTempsLocal(previous.puntos.Last().Temps) < seconds;
}

}  // namespace

int charIGC_to_int(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    const char small = char(c | ' ');
    return small >= 'a' && small <= 'z' ? small - 'a' + 10 : -1;
}

bool Set_Nuevo_Nombre_Nuevo_IGC_Largo(TStringNomFitx& name, const char* folder, const TTempsLocal& start,
                                      const std::function<bool(const TStringNomFitx&)>& isTaken) {
    TStringNomFitx previous;
    for (int flight = 1; flight <= kMostFlightsADay; flight++) {
        name = PlainFileName((LongName(start, flight) << DefaultExtension(".IGC")).View());
        name.Set_Path(folder);
        // `previous` becomes the last file found before the free name. A name that is taken by a
        // track without a file is skipped, but there is nothing in it to continue.
        if (TFitxUtils::Verifica_Existencia_Archivo(name))
            previous = name;
        else if (!isTaken || !isTaken(name))
            break;
    }
    const double pause = Config->Tracks.AppendPreviousTrackTime;
    // Read and set in one step, and before the tests, so a false flag prevents continuing for one
    // call only, whatever that call returns.
    const bool mayContinue = Config->MayContinueTrack.exchange(true);
    // The cheap tests come first, because the last one reads a whole track.
    if (!mayContinue || pause <= 0 || !previous.strlen() || !EndedShortlyBefore(previous, start, pause))
        return true;
    name = previous;
    return false;
}

void TVolGPS::Set_Nombre_Nuevo(int flight, const char* suffix) {
    if (TFitxUtils::Verifica_Existencia_Archivo(nombre)) return;
    DString name = nombre.nom_fitx_ext();
    name.AddCommaSical(" ");
    name << DescriptiveName(*this);
    // Both IGC forms begin with the date, so a track without one keeps the descriptive name.
    const int naming = HasDate(*this) ? int(Config->Tracks.Default_Naming_Track) : 0;
    if (naming == ShortIgcName) Set_Nombre_Nuevo_IGC_Reducido(name, flight);
    if (naming == LongIgcName) Set_Nombre_Nuevo_IGC_Largo(name, flight);
    if (nombre_en_gps.strlen() && nombre_en_gps != kUnnamedLog) name = nombre_en_gps;
    if (suffix) name << "-" << suffix;
    // A name may come from a device or hold a time such as "12:30"; a slash or colon in it would
    // not do in a file name.
    name.Sustituye('/', '-');
    name.Sustituye(':', '-');
    // Signed text must stay in an IGC file, whatever format the settings prefer.
    nombre.Set_nom_fitx_ext(PlainFileName(name.View())
                            << (texto_firmado.strlen() ? ".IGC" : DefaultExtension("")));
    bits.nuevo = true;
}

void TVolGPS::Set_Nombre_Nuevo_IGC_Reducido(DString& name, int flight) const {
    const TTempsUTC start = Hora__Salida();
    const DString recorder = RecorderName();
    name = "";
    name << IgcDigit(start.Anyo % 10) << IgcDigit(start.Mes) << IgcDigit(start.Dia);
    int letters = 0;
    FirstLetters(recorder, kShortNameLength, letters);
    // For 5 December 2024, recorder "ABC" and flight 1: "4C5", then "x" as the name has just three
    // letters, then "ABC" and "1" make "4C5xABC1". With "ABCDE" it is "4C5ABCD1". If there are
    // fewer than seven letters before it, the flight is left out.
    name << (letters <= 3 ? "x" : "") << recorder;
    name = FirstLetters(name, kShortNameLength - 1, letters);
    if (letters == kShortNameLength - 1) name << IgcDigit(flight);
}

void TVolGPS::Set_Nombre_Nuevo_IGC_Largo(DString& name, int flight) const {
    name = LongName(Hora__Salida_Local(), flight);
}

bool TVolGPS::Verifica_Nombre_IGC_reducido() const {
    const DString name = nombre.nom_fitx_sinext();
    const TTempsLocal start = Hora__Salida_Local();
    // The length is tested first, so the three digits of the date are there to be read. The other
    // five characters are not looked at.
    return name.strlen() == kShortNameLength && charIGC_to_int(name[0]) == start.Anyo % 10 &&
           charIGC_to_int(name[1]) == start.Mes && charIGC_to_int(name[2]) == start.Dia;
}
