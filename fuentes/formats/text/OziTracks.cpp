// PLT, the track file of OziExplorer.
#include <algorithm>
#include <cmath>

#include "base/ErrorTexts.h"
#include "base/TCodePageHelper.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "formats/text/TextTracks.h"
#include "geo/datums/TListaDatums.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackWidth.h"

namespace {

constexpr std::string_view kTitle = "OziExplorer Track Point File Version ";
// A day count of 25569.5 is thus noon on 1 January 1970, or 43200 seconds.
constexpr double kDaysBefore1970 = 25569;  // it counts from 30 December 1899
// Stands for an unknown altitude. It is about -237 m, which the reading limit would let through,
// so the reader tests for it by name.
constexpr int kNoFeet = -777;
// Altitudes below -200 m, about -656 feet, are written as unknown, so a real one can't come out as
// -777.
constexpr float kLowestWritten = -200, kLowestRead = -300;  // metres
constexpr int kShortestLine = 8;

enum HeaderLine { Title, DatumName, Unit, Reserved, Style, PointCount, HeaderLines };
// Places in ozi_atributos. They follow words 5, 6 and 7 of the style line, hence the offset of 5
// in ReadStyle.
enum Attribute { TrackType, FillStyle, FillColour };
enum Word : size_t { Latitude, Longitude, Break, Feet, Days, Date, Time, WordCount };

void ReadStyle(TVolGPS& track, DString line) {
    // Has to come before the line is split and its description turned into text, as the bytes are
    // in an old code page.
    line.SetCodepage(TCodePageHelper::OldTexts, 0);
    std::string_view words[8];
    const size_t count = SplitFields(line.View(), ',', words);
    // A negative width leaves the track's own, and one that is too wide is cut to the widest.
    if (count > 1 && ParseInt(words[1]) >= 0) track.ancho = std::min(ParseInt(words[1]), kWidestTrack);
    if (count > 2) track.color = uint32_t(ParseInt(words[2]));
    if (count > 3) track.comentarios = ToText(Trimmed(words[3]));
    for (size_t i = 5; i < count; i++) track.ozi_atributos[i - 5] = ParseInt(words[i]);
}

// Fills a point from the words of one line and answers false when there is no usable position.
// Missing words at the end are no error: what they would have told keeps its default.
bool Lee_de_OZI(std::span<const std::string_view> words, const DatumShift& shift, bool onlyPositions,
                TPuntVol& point) {
    if (words.size() <= Longitude ||
        !ImportPosition(shift, ParseReal(words[Longitude]), ParseReal(words[Latitude]), point.Coord))
        return false;
    // Set first, so that a line with no altitude, with -777 or with one below -300 m ends up
    // without any.
    point.SetAltura(kMissingAltitude);
    if (onlyPositions) return true;
    if (words.size() > Break) point.Estado.joined = ParseInt(words[Break]) == 0;
    if (words.size() > Feet && !Trimmed(words[Feet]).empty()) {
        const double feet = ParseReal(words[Feet]), metres = feet * kMetresPerFoot;
        if (feet != kNoFeet && metres >= kLowestRead) point.SetAltura(float(metres));
    }
    // Six decimals of a day are good to a tenth of a second.
    if (const double days = words.size() > Days ? ParseReal(words[Days]) : 0; days > 0)
        point.Temps = std::round((days - kDaysBefore1970) * kSecondsPerDay * 10) / 10;
    return true;
}

void AddHeader(RecordText& text, const TVolGPS& track, int points) {
    DString description = track.comentarios;
    // A comma in the description would shift the fields behind it when the line is read again.
    description.Sustituye(',', ' ');
    const int fill = track.ozi_atributos[FillColour];
    text << kTitle << "2.1\r\n"
         << Datums->Actual()->nombre.View() << "\r\nAltitude is in Feet\r\nReserved 3\r\n";
    (text << "0," << track.ancho << ',' << (track.color.color & 0xFFFFFF) << ',').OneLine(description.View());
    text << ",1,0,0," << fill << ",0,0," << fill << kLineEnd << points << kLineEnd;
}

void AddPoint(RecordText& text, const TPuntVol& point, bool joined, float altitude) {
    // For example 1000 feet is 304.8 m, which a float holds as 304.79999; dividing gives
    // 999.99996, and without the slack it would be cut to 999. The slack takes the altitude's
    // sign, as cutting goes towards zero.
    constexpr double kSlack = 0.001;  // whole feet stay so on their way through a float
    const int feet = TruncInt(altitude / kMetresPerFoot + std::copysign(kSlack, altitude));
    const CivilTime time(point.Temps);
    (text.Fixed(point.Coord.Lat(), 6) << ",  ").Fixed(point.Coord.Lon(), 6);
    text << (joined ? ",0,   " : ",1,   ") << (altitude < kLowestWritten ? kNoFeet : feet) << ',';
    (text.Fixed(point.Temps / kSecondsPerDay + kDaysBefore1970, 6) << ", ").Date(time);
    (text << ", ").Clock(time) << kLineEnd;
}

}  // namespace

bool Lee_OZI(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool headerOnly) {
    track.hora_local_fijada = false;
    DString header[HeaderLines];
    for (DString& line : header) file.get_linea_CR(line);
    // Without a known datum no position could be converted, so the whole file is refused.
    const int datum = Datums->Obten_Datum_Str(header[DatumName]);
    if (datum < 0) return FailWithUnknownDatum(error, header[DatumName].View());
    ReadStyle(track, header[Style]);
    // What follows the fixed title is the version. In 1.0 only the positions of the lines are
    // used.
    const bool onlyPositions = From(header[Title].View(), kTitle.size()) == "1.0";
    const DatumShift shift(datum, kInternalDatum);

    LineReader lines(file, monitor);
    // The count comes from the file and may be wrong, so it is weighed against the shortest
    // possible line before room is reserved.
    if (!headerOnly) track.puntos.Num_Maximo(lines.Plausible(header[PointCount].atoi(), kShortestLine));
    int skipped = 0;
    for (size_t countBefore = 0; lines.Next();) {
        std::string_view words[WordCount];
        const size_t count = SplitFields(lines.Line(), ',', words);
        // A line with fewer fields than the one before, say 4 after 7, in an unfinished state is
        // where the file broke off. It is noted as such and not read, since its last number may be
        // cut.
        if (count < std::exchange(countBefore, count) && lines.Unfinished()) {
            NoteEarlyEnd(error, file.Nombre());
        } else if (!Lee_de_OZI({words, count}, shift, onlyPositions, track.puntos.Anyade())) {
            // The point was added before its line was read, so a refused line has to take it back.
            track.puntos.EliminaUltim();
            skipped++;
        }
        if (headerOnly && track.NumeroPuntos()) break;
    }
    if (lines.Cancelled()) return FailAsCancelled(error);
    // Fails only if lines were refused and the track holds no point. A file with a header and no
    // lines after it gives an empty track.
    if (skipped && !track.NumeroPuntos()) return Fail(error, "Error reading coordinates");
    if (!headerOnly) NoteSkippedLines(error, file.Nombre(), skipped);
    return true;
}

bool Guarda_PLT(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    const ExportedPositions positions;
    const auto placed = [&](const TPuntVol& point) { return positions.Has(point.Coord); };
    RecordText text;
    // The header tells the number of points before they come, so it must count by the same test
    // that the loop below writes by.
    AddHeader(text, track, int(std::ranges::count_if(track.puntos, placed)));

    const AltitudeSource source = ChosenAltitudeSource();
    StepCounter progress(monitor, track.NumeroPuntos());
    bool joined = true;
    for (const TPuntVol& point : track.puntos) {
        // A break at a point that is left out passes to the next one written: if B starts a new
        // piece but has no position, C is written as the start. The exchange below then sets it
        // back to joined.
        joined &= point.Estado.joined;
        if (placed(point)) AddPoint(text, point, std::exchange(joined, true), StoredAltitude(point, source));
        if (!text.WriteWhenFull(file)) return false;
        if (!progress.Step()) return FailAsCancelled(error);
    }
    return text.WriteTo(file);
}
