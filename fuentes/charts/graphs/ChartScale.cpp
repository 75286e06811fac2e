/*
 * Converts between the values of an axis and the pixels of the plot, moves and zooms the view, and
 * chooses round distances for the ticks. Everything rests on `zoom` and `start`, which are
 * relative to the whole range, so conversions make sense only while the scale is usable. For
 * ticks, a step is first chosen from the pixels per unit, and TicksOn then lists those that fall
 * within the plot.
 */
#include "charts/graphs/ChartScale.h"

#include <algorithm>
#include <cmath>

#include "base/DecimalMark.h"
#include "base/TTemps.h"
#include "elements/fields/FieldFormat.h"

namespace {
constexpr double kLeastZoom = 1e-3, kMostZoom = 1e7;
constexpr double kFarthestPixel = 16000;
}  // namespace

DString ChartQuantity::WithUnit(double value) const {
    DString text;
    int decimals = std::max(Unidades.Decimales_Display(magnitude), 1);
    if (magnitude == MAG_Distance) decimals = DecimalsOfWay(value, unit, decimals);
    WriteFigure(text, value, decimals, DecimalMark(), magnitude);
    return text << " " << Unidades.Nombre_Unidad(unit);
}

// Rounding down rather than towards zero makes times before 1970 work too: -1 becomes 86399, the
// last second of a day.
DString TimeOfDayText(double seconds) {
    constexpr double kDay = 86400;
    DString text;
    TTemps(kDay + std::floor(seconds - std::floor(seconds / kDay) * kDay))
        .A_str_Hora(text, true, true, true, false);
    return text;
}

bool ChartScale::Usable() const { return std::isnormal(Range()); }

double ChartScale::PixelsPerUnit() const { return std::abs(length) * zoom / Range(); }

// The clamp comes before the conversion, as a double too large for an int has no defined result.
int ChartScale::WholePixel(double value) const {
    const double pixel = Pixel(value);
    return std::isnan(pixel) ? 0 : int(std::floor(std::clamp(pixel, -kFarthestPixel, kFarthestPixel) + 0.5));
}

// The value under `pixel` stays put. With 100 pixels from 0, doubling about pixel 50 moves `start`
// from 0 to 0.25, and the middle is still at 50. The zoom is clamped first, so this holds at its
// limits too.
void ChartScale::ZoomAbout(double pixel, double factor) {
    const double share = (pixel - from) / length, under = start + share / zoom;
    zoom = std::clamp(zoom * factor, kLeastZoom, kMostZoom);
    start = under - share / zoom;
}

// The pixels may come in either order. `start` has to be moved first, while `zoom` is still the
// one that the pixels refer to.
void ChartScale::Show(double pixelA, double pixelB) {
    start += std::min((pixelA - from) / length, (pixelB - from) / length) / zoom;
    zoom = std::clamp(zoom * std::abs(length / (pixelB - pixelA)), kLeastZoom, kMostZoom);
}

void ChartScale::ShowValues(double lowest, double highest) {
    if (!Usable() || !(lowest < highest)) return;
    start = (lowest - min) / Range();
    zoom = std::clamp(Range() / (highest - lowest), kLeastZoom, kMostZoom);
}

// At 10 pixels per unit and a spacing of 20, it starts from 10 and halves to 5 and 2.5; 1.25 would
// take only 12.5 pixels. Every fourth tick is then major, again at multiples of 10.
TickStep TickStep::ForNumbers(double pixelsPerUnit, double spacing) {
    constexpr int kMostHalvings = 3, kMostMinor = 4;
    TickStep step{std::pow(10.0, std::floor(std::log10(spacing / pixelsPerUnit)) + 1)};
    for (int i = 0; i < kMostHalvings && step.size / 2 * pixelsPerUnit > spacing; i++)
        step = {step.size / 2, std::min(step.majorEvery * 2, kMostMinor)};
    return step;
}

// At 0.1 pixels per second, a spacing of 50 needs 500 seconds and gets 10 minutes. Beyond a day
// the days double, so 3 become 4.
TickStep TickStep::ForTimes(double pixelsPerSecond, double spacing, double shortest) {
    constexpr double kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour;
    constexpr double kRound[] = {
        1,       2,           5,           10,           15,           30,            // seconds
        kMinute, 2 * kMinute, 5 * kMinute, 10 * kMinute, 15 * kMinute, 30 * kMinute,  // minutes
        kHour,   2 * kHour,   3 * kHour,   6 * kHour,    12 * kHour,   kDay};
    const double least = std::max(spacing / pixelsPerSecond, shortest);
    const auto* round = std::ranges::lower_bound(kRound, least);
    return {round != std::end(kRound) ? *round : kDay * std::exp2(std::ceil(std::log2(least / kDay)))};
}

std::vector<TickStep::Tick> TickStep::TicksOn(const ChartScale& scale) const {
    // Half a pixel more at both ends lets in ticks that round onto the border. The sign follows
    // the length, so it points outwards on an upward axis too.
    const double edge = std::copysign(0.5, scale.length);
    const double first = std::ceil(scale.Value(scale.from - edge) / size);
    const double count = std::floor(scale.Value(scale.from + scale.length + edge) / size) - first + 1;
    std::vector<Tick> ticks;
    // More ticks than pixels also give none, which bounds the loop.
    if (!(count <= std::abs(scale.length))) return ticks;  // also when it is no number
    for (int i = 0; i < count; i++) {
        // Multiplied afresh each time, so that no rounding error builds up along the axis.
        const double value = (first + i) * size + 0.0;  // never -0
        ticks.push_back({value, first + i, scale.WholePixel(value)});
    }
    return ticks;
}
