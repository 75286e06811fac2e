#pragma once

#include <functional>
#include <string_view>

#include "files/TFicheroZKV.h"

// What the readers and writers of all formats do alike: open, save safely, show progress, and tell of damage.

inline constexpr int kReadText = TFicheroZKV::MF_Read | TFicheroZKV::MF_Text;
inline constexpr int kWriteText = TFicheroZKV::MF_Write | TFicheroZKV::MF_Text | TFicheroZKV::MF_Safe;
inline constexpr int kWritePlainText = kWriteText | TFicheroZKV::MF_WithoutBom;
inline constexpr int kChangeInPlace = kReadText | TFicheroZKV::MF_InPlace | TFicheroZKV::MF_WithoutBom;

// The old file stays unless `write` answers true and all reached the disk.
bool SaveFile(const TStringNomFitx& name, int mode, DString& error,
              const std::function<bool(TFicheroZKV&)>& write);

bool FailAsCancelled(DString& error);  // these two answer false
bool FailWithUnknownDatum(DString& error, std::string_view name);

// These add a note (base/ErrorTexts.h).
void NoteEarlyEnd(DString& error, const TStringNomFitx& file);
// if any
void NoteSkippedLines(DString& error, const TStringNomFitx& file, int count, const char* reason = nullptr);
void NoteUnplacedWaypoints(DString& error, const TStringNomFitx& file, int count);

inline DString ToText(std::string_view text) { return DString(text.data(), int(text.size())); }

// Tells a monitor, which may be null, of every few thousand steps.
class StepCounter {
public:
    StepCounter(TMonitorProc* monitor, int steps);

    bool Step() { return ++done_ % kStride != 0 || Report(); }  // false: cancelled

private:
    static constexpr int kStride = 4096;

    bool Report();

    TMonitorProc* monitor_;
    int done_ = 0;
};

// The lines of an open file that aren't blank, trimmed, with progress.
class LineReader {
public:
    LineReader(TFicheroZKV& file, TMonitorProc* monitor);

    bool Next();  // false at the end, and once it is cancelled
    std::string_view Line() const { return line_.View(); }
    const DString& Text();  // the same in the program's code page, for a line that may hold names
    bool Cancelled() const { return cancelled_; }
    bool Unfinished();                         // this is the last line, and it has no line end: it may be cut
    int Plausible(int count, int leastBytes);  // a count of records from the file, as far as it can hold them

private:
    TFicheroZKV& file_;
    TMonitorProc* monitor_;
    DString line_;
    int lines_ = 0;
    bool cancelled_;
};
