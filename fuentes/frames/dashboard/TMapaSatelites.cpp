/*
 * Turns a receiver's text into a list of satellites and the state of the fix, and paints both.
 * `Lee_Satelites` starts from an empty state and takes one of two ways: the program's own text, or
 * GSV sentences for the list and then GSA sentences for the fix. Every satellite enters through
 * `Add`, which keeps the numbers in range for the painting. `Pinta` changes nothing; it divides
 * its rectangle among the state, the signal bars and the sky.
 */
#include "frames/dashboard/TMapaSatelites.h"

#include <algorithm>
#include <charconv>
#include <numbers>

#include "base/DecimalMark.h"
#include "drawing/IDC.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/painting/SmoothShapes.h"

namespace {

constexpr std::string_view kOwnText = "$ZKVSIRFGSV";
constexpr double kFullSignal = 100, kZenith = 90, kFullTurn = 360, kHighestNumber = 999;
constexpr int kSatellitesFor2D = 3;
constexpr TColorIG kUsed(0x2E, 0xA0, 0x43), kUnused(0x3A, 0x6E, 0xC8);
constexpr int kTextHeight = 34, kSmallLetters = 10;

// Empty fields are kept, as their position counts: "a,,b" gives three parts. The parts point into
// the text, which must outlive them.
std::vector<std::string_view> Split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1))
        parts.push_back(text.substr(0, end));
    parts.push_back(text);
    return parts;
}

std::vector<std::string_view> FieldsOf(std::string_view sentence) {
    return Split(sentence.substr(0, sentence.find_first_of("\r\n")), ',');
}

// Reading stops at the first character that doesn't belong, so a last field with its checksum,
// "45*7A", gives 45. An empty field gives 0, and so do "inf" and "nan", which `from_chars` would
// accept.
double Number(std::string_view field) {
    double value = 0;
    std::from_chars(field.data(), field.data() + field.size(), value, std::chars_format::fixed);
    return std::isfinite(value) ? value : 0;
}

bool IsSentence(std::string_view sentence, std::string_view kind) {
    return (sentence.starts_with("GP") || sentence.starts_with("GN") || sentence.starts_with("GL")) &&
           sentence.substr(2).starts_with(kind);
}

DString TwoDigits(int number) { return DString(number < 10 ? "0" : "") << number; }

}  // namespace

// ---- Reading

void TMapaSatelites::Lee_Satelites(std::string_view text, double dilution) {
    *this = {};
    hasData = !text.empty();
    // The program's own text wins wherever it stands, and any other sentences are then ignored.
    if (const size_t own = text.find(kOwnText); own != text.npos)
        return Lee_Satelites_Sirf_ZKV(FieldsOf(text.substr(own)), dilution);
    // Two passes, because `ReadInUse` can only mark satellites that are already in the list, and a
    // GSA sentence may stand before the GSV ones.
    const Fields sentences = Split(text, '$');
    for (const std::string_view sentence : sentences)
        if (IsSentence(sentence, "GSV")) ReadInView(FieldsOf(sentence));
    Elimina_Repetidos();
    for (const std::string_view sentence : sentences)
        if (IsSentence(sentence, "GSA")) ReadInUse(FieldsOf(sentence));
}

void TMapaSatelites::Add(double number, double elevation, double azimuth, double signal, bool used) {
    // Drops the empty groups, whose number reads 0. It must precede the conversion to int, which
    // is undefined for a double that is too large.
    if (number < 1 || number > kHighestNumber) return;
    // An elevation of 95 becomes 90 and an azimuth of 365 becomes 5.
    satellites.push_back({int(number), float(std::clamp(elevation, 0.0, kZenith)),
                          float(std::fmod(azimuth, kFullTurn)), float(std::clamp(signal, 0.0, kFullSignal)),
                          used});
}

void TMapaSatelites::ReadInView(const Fields& fields) {
    constexpr size_t kFirstGroup = 4, kGroup = 4;
    // The groups are number, elevation, azimuth and signal. An incomplete one at the end is left
    // out. The signal is doubled to fill the scale: 35 becomes 70, and 50 or more counts as full.
    for (size_t i = kFirstGroup; i + kGroup <= fields.size(); i += kGroup)
        Add(Number(fields[i]), Number(fields[i + 1]), Number(fields[i + 2]), 2 * Number(fields[i + 3]),
            false);
}

void TMapaSatelites::Elimina_Repetidos() {
    // Being stable, the sort keeps equal numbers in the order of reading, so the first report of a
    // satellite stays. `unique` only finds neighbours and needs the sort, which also sets the
    // order of the bars.
    std::ranges::stable_sort(satellites, {}, &TInfoSatelite::number);
    satellites.erase(std::ranges::unique(satellites, {}, &TInfoSatelite::number).begin(), satellites.end());
}

void TMapaSatelites::ReadInUse(const Fields& fields) {
    enum { kFixKind = 2, kFirstSatellite, kPdop = 15, kHdop, kVdop };
    // The last index used is 17, so a sentence with fewer than 18 fields is ignored as a whole.
    if (fields.size() <= kVdop) return;
    hasFix = Number(fields[kFixKind]) > 1;
    fix3D = Number(fields[kFixKind]) == 3;
    pdop = Number(fields[kPdop]);
    hdop = Number(fields[kHdop]);
    vdop = Number(fields[kVdop]);
    for (int i = kFirstSatellite; i < kPdop; i++) {
        const double number = Number(fields[i]);
        // Marks add up over several GSA sentences, while the fix and the dilutions are those of
        // the last one. An empty field reads 0 and matches nothing, since `Add` lets no number
        // below 1 in.
        for (TInfoSatelite& satellite : satellites) satellite.used |= satellite.number == number;
    }
}

void TMapaSatelites::Lee_Satelites_Sirf_ZKV(const Fields& fields, double dilution) {
    constexpr size_t kCount = 2, kFirstGroup = 3, kGroup = 5;
    double left = fields.size() > kCount ? Number(fields[kCount]) : 0;
    // Stops at the stated count or at the last complete group, whichever comes first. The count
    // stays a double, so that an absurdly large one can't overflow.
    for (size_t i = kFirstGroup; left-- >= 1 && i + kGroup <= fields.size(); i += kGroup)
        Add(Number(fields[i]), Number(fields[i + 1]), Number(fields[i + 2]), Number(fields[i + 3]),
            Number(fields[i + 4]) != 0);
    pdop = hdop = dilution;
    const auto used = std::ranges::count(satellites, true, &TInfoSatelite::used);
    // This text doesn't state the kind of fix, so it follows from the satellites in use: 3 give
    // 2D, 4 or more give 3D.
    hasFix = used >= kSatellitesFor2D;
    fix3D = used > kSatellitesFor2D;
}

// ---- Painting

void TMapaSatelites::Pinta(IDC& dc, const TRectIG& rect, const TileColours& colours) const {
    constexpr int kSkyExtra = 10;
    TRectIG sky = rect, rest = rect;
    // A wide rectangle is divided side by side, with the sky on the right and 10 pixels past the
    // middle: of 300 it gets 160. Otherwise the sky takes the lower half.
    if (rect.Alto() < rect.Ancho())
        rest.right = sky.left = rect.Centro().x - kSkyExtra;
    else
        rest.top = sky.bottom = rect.Centro().y;
    Pintar_Visor_Valores(dc, {rest.left, rest.top, rest.right, rest.top + kTextHeight}, colours);
    Pinta_Barras_Intensidad(dc, {rest.left, rest.top + kTextHeight, rest.right, rest.bottom}, colours);
    Pinta_Cielo_Satelites(dc, sky, colours);
}

DString TMapaSatelites::StateText() const {
    if (!hasData) return PtrIdiomaDef->Menu[21509];                        // "No satellite data"
    if (!hasFix) return PtrIdiomaDef->Menu[21510];                         // "No position"
    return DString(PtrIdiomaDef->Menu[21511]) << (fix3D ? " 3D" : " 2D");  // "Position"
}

void TMapaSatelites::Pintar_Visor_Valores(IDC& dc, const TRectIG& rect, const TileColours& colours) const {
    const int middle = rect.Centro().y + 2;
    dc.SetTextColor(colours.foreground);
    PaintFittedText(dc, StateText(), {rect.left, rect.top, rect.right, middle}, kPanelFontSize, true, 0);
    DString dilution;
    dc.SetTextColor(colours.Ink(0.7f));
    if (hasData)
        PaintFittedText(dc, WithDecimalMark(dilution.Dsprintf("PDOP=%.1f", pdop)),
                        {rect.left, middle, rect.right, rect.bottom}, kPanelFontSize, false, 0);
}

void TMapaSatelites::Pinta_Barras_Intensidad(IDC& dc, const TRectIG& rect, const TileColours& colours) const {
    constexpr int kRows = 2, kColumns = 6, kLabelHeight = 12, kGap = 3, kCorner = 1;
    const int width = rect.Ancho() / kColumns, height = rect.Alto() / kRows;
    SmoothShapes shapes(dc);
    dc.SetTextColor(colours.foreground);
    for (int i = 0; i < kRows * kColumns; i++) {
        // Satellite 7, counted from 0, goes to column 1 of row 1. Those beyond the twelfth have no
        // bar.
        const TPointIG corner(rect.left + i % kColumns * width, rect.top + i / kColumns * height + kGap);
        TRectIG bar(corner, TSizeIG{width - 2 * kGap, height - kLabelHeight - kGap});
        shapes.RoundedBox(bar, kCorner, colours.Ink(0.08f), colours.Ink(0.08f));
        if (i >= int(satellites.size())) continue;
        const TInfoSatelite& satellite = satellites[i];
        PaintLabel(dc, TwoDigits(satellite.number),
                   vector2D(bar.Centro().x, bar.bottom + kLabelHeight / 2 + 1), kSmallLetters);
        // Only the top moves, so the bar grows from its foot: a signal of 75 in a box 40 high
        // fills 30. One no higher than its two rounded corners isn't painted.
        bar.top = bar.bottom - int(bar.Alto() * satellite.signal / kFullSignal);
        const TColorIG colour = satellite.used ? kUsed : kUnused;
        if (bar.Alto() > 2 * kCorner) shapes.RoundedBox(bar, kCorner, colour, colour);
    }
}

void TMapaSatelites::Pinta_Cielo_Satelites(IDC& dc, const TRectIG& rect, const TileColours& colours) const {
    constexpr int kLetterRoom = 13;
    constexpr double kQuarter = std::numbers::pi / 2, kSatellite = 8;
    const int radius = std::min(rect.Ancho(), rect.Alto()) / 2 - kLetterRoom;
    if (radius <= 0) return;
    TRectIG square(rect.Centro(), rect.Centro());
    square.Inflate(radius, radius);
    PaintInstrumentPicture(dc, "satelites.bmp", square);

    const vector2D centre = rect.Centro().vec2D();
    SmoothShapes shapes(dc);
    shapes.Ring(centre, radius, colours.Ink(0.5f));
    shapes.Ring(centre, radius / 2, colours.Ink(0.3f));
    dc.SetTextColor(colours.Ink(0.8f));
    // The letters follow the angles, which run counter-clockwise from the right in quarter turns.
    for (int quarter = 0; const char* letter : {"E", "N", "W", "S"}) {
        const double angle = quarter++ * kQuarter;
        shapes.Line(centre, AngToPoint(centre, angle, radius), colours.Ink(0.3f));
        PaintLabel(dc, letter, AngToPoint(centre, angle, radius + kLetterRoom / 2 + 1), kSmallLetters + 1);
    }
    for (const TInfoSatelite& satellite : satellites) {
        // Turns the clockwise azimuth into such an angle: north (0) gives a quarter turn, east
        // (90) gives 0. The elevation sets the distance: 90 is the centre, 45 lies on the inner
        // ring and 0 on the rim.
        const vector2D place = AngToPoint(centre, kQuarter * (1 - satellite.azimuth / kZenith),
                                          radius * (1 - satellite.elevation / kZenith));
        const bool heard = satellite.signal > 0;
        // A satellite without a signal is pale even when it is marked as used.
        shapes.Disc(place, kSatellite, !heard ? colours.Ink(0.2f) : satellite.used ? kUsed : kUnused);
        dc.SetTextColor(heard ? TColoresIG::White : colours.foreground);
        PaintLabel(dc, TwoDigits(satellite.number), place, kSmallLetters);
    }
}
