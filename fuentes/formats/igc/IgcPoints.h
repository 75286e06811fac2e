#pragma once

#include <string_view>

#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "tracks/TCamposPuntVol.h"
#include "tracks/TPuntVol.h"

// The lines of a point in an IGC file: its B record with the declared columns, and the program's own L
// records for breaks, sections and attachments. See docs/track-files.md.

void AddIgcDate(RecordText& text, double time);  // the line "HFDTE"

class IgcPointWriter {
public:
    // `previous` is the time that the file has come to.
    IgcPointWriter(const TStringNomFitx& file, const TCamposPuntVol& fields, double previous)
        : file_(file), fields_(fields.Declarable(true)), previous_(previous) {}

    const TCamposPuntVol& Fields() const { return fields_; }
    void Guarda_IGC(RecordText& text, TPuntVol& point);  // appends whole lines

private:
    void AddFix(RecordText& text, const TPuntVol& point) const;
    void AddSection(RecordText& text, const TPuntVol& point) const;

    const TStringNomFitx& file_;
    const TCamposPuntVol fields_;
    const ExportedPositions positions_;
    double previous_;
};

class IgcPointReader {
public:
    bool HasDate() const { return dated_; }
    void ReadDate(std::string_view line);  // "HFDTE150723" or "HFDTEDATE:150723,01"
    void SetDay(double midnight) { previous_ = day_ = midnight, dated_ = true; }
    bool Lee_de_IGC(std::string_view line, TPuntVol& point, const TCamposPuntVol& fields);
    static void Lee_de_IGC_Extra(std::string_view values, TPuntVol& point);  // what follows "TRX"

private:
    const TCambioDatum shift_{kWgs84, kInternalDatum};
    bool dated_ = false;
    double day_ = 0, previous_ = 0;
};
