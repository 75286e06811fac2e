#pragma once

#include <string>
#include <string_view>

#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "tracks/TPuntVol.h"

// The lines of a point in a TRK file: "T" for itself, "t" for the section that it starts, "A" and "a" for
// attachments. See docs/track-files.md.

EProyeccion TrkCoordinateForm();  // UTM or degrees, by the settings

class TrkPointWriter {
public:
    static constexpr int kDecimals = 6, kLiveDecimals = 1;

    TrkPointWriter(const TStringNomFitx& file, EProyeccion form, int decimals)
        : file_(file), form_(form), decimals_(decimals) {}

    // These append whole lines.
    void Crea_Str_TRK(RecordText& text, const TPuntVol& point) const;
    void AddSection(RecordText& text, const TPuntVol& point) const;  // that begins there

private:
    void AddPosition(RecordText& text, const TPuntoCoord& position) const;
    void AddValues(RecordText& text, const TPuntVol& point) const;

    const TStringNomFitx& file_;
    EProyeccion form_;
    int decimals_;
    AltitudeSource source_ = ChosenAltitudeSource();
    std::string_view degreeSign_ = TPuntoGrados::CharGrados();
};

class TrkPointReader {
public:
    EProyeccion form = PROY_UTM;
    DatumShift shift{kInternalDatum, kInternalDatum};

    bool Lee_de_TRK(std::string_view line, TPuntVol& point);
    bool WasShort() const { return words_ < wordsBefore_; }  // the last line, beside the one before it
    static void Lee_de_TRK_Extra(std::string_view line, TPuntVol& point);

private:
    bool ReadPosition(std::string_view zone, std::string_view first, std::string_view second,
                      TPuntoCoord& position) const;
    double DayOf(std::string_view date);

    std::string date_;  // the last one met
    double day_ = 0;
    size_t words_ = 0, wordsBefore_ = 0;
};
