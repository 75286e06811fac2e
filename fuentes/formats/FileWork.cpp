/*
 * Shared steps for reading and writing text formats: saving through a callback, wording failures
 * and notes, and reporting progress. LineReader and StepCounter pass progress to an optional
 * monitor and turn its refusal into a false answer, at which the caller's loop must stop.
 * LineReader holds one line at a time, so Line() and Text() speak of the last one that Next()
 * found.
 */
#include "formats/FileWork.h"

#include <algorithm>

#include "base/ErrorTexts.h"
#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"

namespace {

constexpr int kBytesPerStep = 1024, kLinesPerReport = 2048;

}  // namespace

bool SaveFile(const TStringNomFitx& name, int mode, DString& error,
              const std::function<bool(TFicheroZKV&)>& write) {
    TFicheroZKV file;
    if (!file.Abre(name, mode, &error)) return false;
    file.Separador = 0;
    const bool written = write(file);
    const bool closed = file.CierraEx(written, &error);
    // An error that `write` has set, such as a cancel, is kept; the general one is composed only
    // when it left none.
    if (!written && !error.strlen()) TFicheroZKV::ComposeStringError(error, mode, name);
    return written && closed;
}

bool FailAsCancelled(DString& error) {
    error = PtrIdiomaDef->DudazUZI[81];  // "Cancelled by the user"
    return false;
}

bool FailWithUnknownDatum(DString& error, std::string_view name) {
    error = PtrIdiomaDef->DudazUZI[56];  // "Unknown datum: "
    error << ToText(name);
    return false;
}

void NoteEarlyEnd(DString& error, const TStringNomFitx& file) {
    // "%s is cut short or damaged..."
    AddNote(error, DString().Dsprintf(PtrIdiomaDef->Vuelos[20500], file.nom_fitx_ext().c_str()));
}

void NoteSkippedLines(DString& error, const TStringNomFitx& file, int count, const char* reason) {
    if (count == 0) return;
    if (reason) AddNote(error, reason);
    const char* format = PtrIdiomaDef->Vuelos[20501];  // "Lines of %s that couldn't be read: %d."
    AddNote(error, DString().Dsprintf(format, file.nom_fitx_ext().c_str(), count));
}

void NoteUnplacedWaypoints(DString& error, const TStringNomFitx& file, int count) {
    if (count == 0) return;
    const char* format = PtrIdiomaDef->Vuelos[20508];  // "Waypoints of %s that have no valid position..."
    AddNote(error, DString().Dsprintf(format, file.nom_fitx_ext().c_str(), count));
}

// Starting a monitor would take a cancel back.
StepCounter::StepCounter(TMonitorProc* monitor, int steps) : monitor_(monitor) {
    // One short of the stride, so the very next Step() reaches 4096 and asks the monitor.
    if (TMonitorProc::HayStop(monitor))
        done_ = kStride - 1;
    else
        TMonitorProc::Start(monitor, steps);
}

bool StepCounter::Report() { return !monitor_ || monitor_->Incre(kStride); }

LineReader::LineReader(TFicheroZKV& file, TMonitorProc* monitor)
    : file_(file), monitor_(monitor), cancelled_(TMonitorProc::HayStop(monitor)) {
    if (!cancelled_) TMonitorProc::Start(monitor, int(file.FileSize64() / kBytesPerStep) + 1);
}

bool LineReader::Next() {
    while (!cancelled_ && file_.get_linea_CR(line_)) {
        // Blank lines count here too, so a long run of them can still be cancelled. The step is
        // the distance from the monitor's Position: at byte 204800 with Position 150 it is 200 -
        // 150 = 50.
        if (monitor_ && ++lines_ % kLinesPerReport == 0)
            cancelled_ = !monitor_->Incre(int(file_.PosActual64() / kBytesPerStep) - monitor_->Position);
        if (line_.strlen()) return true;
    }
    return false;
}

const DString& LineReader::Text() {
    if (file_.Codepage == 0) line_.SetCodepage(TCodePageHelper::OldTexts, 0);
    return line_;
}

bool LineReader::Unfinished() {
    if (!file_.eof()) return false;
    char last[2] = {};  // of UTF-16 too
    const long long size = file_.FileSize64();
    if (size < 2 || !file_.LeeBytesPos(size - 2, last, 2)) return false;
    // Little-endian UTF-16 ends in '\n' and 0, so a zero last byte hands over to the one before
    // it.
    const char end = last[1] ? last[1] : last[0];
    return end != '\n' && end != '\r';
}

int LineReader::Plausible(int count, int leastBytes) {
    // A count of 1000000 in a file of 2000 bytes, with records of at least 20, becomes 100; a
    // negative one becomes 0. `leastBytes` must not be 0.
    return int(std::clamp<long long>(count, 0, file_.FileSize64() / leastBytes));
}
