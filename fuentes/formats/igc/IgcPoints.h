#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "elements/fields/FieldCatalogue.h"
#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "tracks/TCamposPuntVol.h"
#include "tracks/TPuntVol.h"

// The lines of a point in an IGC file: its B record with the declared columns, and the program's own L
// records for breaks, sections and attachments. See docs/track-files.md.
//
// Columns and records that the program doesn't understand are kept as the point's text, and written again: an
// "I", each column's code and digits ("ENL063,"), then the records, each behind a line break.

// A column behind the fix, as the I record declares it.
struct IgcColumn {
    std::string code;
    TEnumCampo field = kNoField;  // none: the program doesn't know it
    int first = 0, width = 0;     // from 1
};
std::vector<IgcColumn> ColumnsOf(const DString& record);  // but those of registered fields

void KeepIgcRecord(TPuntVol& point, std::string_view line);

void AddIgcDate(RecordText& text, double time);  // the line "HFDTE"

class IgcPointWriter {
public:
    // `previous` is the time that the file has come to, `declared` the I record that the points came with.
    IgcPointWriter(const TStringNomFitx& file, const TCamposPuntVol& fields, double previous,
                   const DString& declared = {});

    // the I record, with a line end before it; nothing without columns
    void AddDeclaration(DString& text) const;
    void Guarda_IGC(RecordText& text, TPuntVol& point);  // appends whole lines

private:
    void AddFix(RecordText& text, const TPuntVol& point) const;
    float Filled(const TPuntVol& point, float own, float TPuntVol::*column) const;
    void AddSection(RecordText& text, const TPuntVol& point) const;

    // `place`: latitude and longitude as the line has them
    void AddColumn(RecordText& text, TPuntVol& point, const IgcColumn& column, std::string_view place) const;

    const TStringNomFitx& file_;
    std::vector<IgcColumn> kept_;  // as they were; the others follow
    TCamposPuntVol fields_;
    const ExportedPositions positions_;
    mutable std::optional<bool> with_gps_, with_baro_;  // whether the track has such altitudes
    double previous_;
};

class IgcPointReader {
public:
    bool HasDate() const { return dated_; }
    void ReadDate(std::string_view line);  // "HFDTE150723" or "HFDTEDATE:150723,01"
    void SetDay(double midnight) { previous_ = day_ = midnight, dated_ = true; }
    void KeepColumns(std::vector<IgcColumn> columns) { kept_ = std::move(columns); }
    bool Lee_de_IGC(std::string_view line, TPuntVol& point, const TCamposPuntVol& fields);
    static void Lee_de_IGC_Extra(std::string_view values, TPuntVol& point);  // what follows "TRX"

private:
    const DatumShift shift_{kWgs84, kInternalDatum};
    std::vector<IgcColumn> kept_;
    bool dated_ = false;
    double day_ = 0, previous_ = 0;
};
