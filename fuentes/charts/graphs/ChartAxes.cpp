// The layout of a chart, and its axes with their ticks, labels, titles and grid.
#include <cmath>

#include "base/DecimalMark.h"
#include "base/TTemps.h"
#include "charts/graphs/ChartInk.h"
#include "charts/graphs/TVarnoCharts.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

using namespace chart_ink;

namespace {

// Works out where the parts of a chart stand, and paints its axes. LayOut measures the fonts,
// shares out the room between titles, labels and plot, and sets the pixel ranges of x_, y_ and
// y2_. pintaEjes then reads layout_ and those scales, so it needs a layout made beforehand.
// Measuring and painting both take their Y ticks from RowStep, which ties the room kept for labels
// to the labels painted.
constexpr int kGap = 3, kLowestPlot = 100, kBareMargin = 5, kWidestWithMultiplier = 300;
constexpr int kIconRoom = 32, kPinRoom = 8, kPinBackground = 2;
constexpr int kUpwards = -90, kMinorSmaller = 2, kBold = 33;
constexpr double kRowSpacing = 1.5;  // heights of a label

// Ten significant digits hide the rounding noise of computed ticks: 0.1 + 0.2 is written as 0.3,
// and 1500 stays 1500 without trailing zeros.
DString NumberText(double value) {
    DString text;
    text.Dsprintf("%.10g", value);
    return WithDecimalMark(text);
}

// Empty for those that have no name in the user's language.
const char* MagnitudeName(TEnumTipoMagnitudes magnitude) {
    if (magnitude == MAG_Distance) return PtrIdiomaDef->Vuelos[17];    // "Distance"
    if (magnitude == MAG_Altitude) return PtrIdiomaDef->DudazUZI[20];  // "Altitude"
    return magnitude == MAG_Speed ? PtrIdiomaDef->DudazUZI[5] : "";    // "Speed"
}

// A time further from zero than kLatestTime is written as a plain number instead of a date.
DString YLabel(const ChartQuantity& axis, double value) {
    constexpr double kLatestTime = 2e11;
    if (!axis.IsTime() || std::abs(value) > kLatestTime) return NumberText(value);
    DString text;
    TTemps(value).A_str_dd_mmm_aa__hora_mseg(text);
    return text;
}

// One repeated letter gives an estimate for texts of that length, so that the labels needn't be
// measured one by one.
TSizeIG SampleSize(IDC& dc, char letter, int count) {
    DString sample;
    sample.rellena(letter, count);
    return dc.GetTextExtent(sample);
}

// A label 12 pixels high asks for 18 pixels between ticks. The lower bound of 1 keeps the spacing
// above zero when the font measures nothing.
TickStep RowStep(const ChartScale& scale, int labelHeight) {
    return TickStep::ForNumbers(scale.PixelsPerUnit(), kRowSpacing * std::max(labelHeight, 1));
}

// Counts characters; LayOut turns the count into pixels through SampleSize. Where the scale isn't
// usable, only its maximum counts.
int LongestLabel(const ChartQuantity& axis, const ChartScale& scale, int labelHeight) {
    int letters = YLabel(axis, std::trunc(scale.max)).strlen();
    if (scale.Usable())
        for (const TickStep::Tick& tick : RowStep(scale, labelHeight).TicksOn(scale))
            letters = std::max(letters, YLabel(axis, tick.value).strlen());
    return letters;
}

// The power of ten that divides a whole step.
double MultiplierOf(double step) {
    double multiplier = 1;
    // A step of 5000 gives 1000, since 10000 is already more than the step. 2500 gives 100,
    // because 1000 leaves a remainder, and a step below 10 gives 1.
    while (std::isfinite(step) && step >= multiplier * 10 && std::fmod(step, multiplier * 10) == 0)
        multiplier *= 10;
    return multiplier;
}

}  // namespace

// Changes a copy, so the font in layout_ keeps its size and weight. It reads layout_, which is why
// LayOut sets the fonts of the next layout directly.
void TVarnoCharts::UseLabelFont(IDC& dc, int smaller, bool bold) const {
    TFontIG font = layout_.fonts.labels;
    font.lfHeight = layout_.LabelSize() - smaller;
    if (bold) font.lfWeight = kBold;
    dc.SetFont(font);
}

// A magnitude without a name falls back to the name of the field. A null unit means the axis's
// own.
DString TVarnoCharts::Title(const ChartQuantity& axis, const char* unit, bool brief) const {
    DString title = state_.magnitudeTitles || brief ? MagnitudeName(axis.magnitude) : "";
    if (!title.strlen()) Nombre_Campo(axis.field, title);
    return title << " [" << (unit ? unit : Unidades.Nombre_Unidad(axis.unit)) << "]";
}

// From left to right: the title of Y2, its labels, the title of Y1, its labels, the plot.
void TVarnoCharts::LayOut(IDC& dc, const TRectIG& rect) {
    // Built apart from layout_, because the old layout is still compared with below. The scales
    // change in place, so the order of the steps matters.
    Layout next;
    next.whole = rect;
    // A chart 300 pixels high gets titles of 20 and labels of 15; one of 120 stops at the lower
    // bounds, 13 and 9.
    next.fonts.titles.Create("Arial", std::max(13, std::abs(rect.Alto()) / 15), 1, true);
    next.fonts.labels.Create("Arial", std::max(9, std::abs(rect.Alto()) / 20), 1, false);
    if (state_.fonts) next.fonts = *state_.fonts;
    dc.SetFontOrientation(0);
    dc.SetFont(next.fonts.labels);
    const int labelHeight = dc.GetTextExtent("0").cy;
    dc.SetFont(next.fonts.titles);
    const int h = dc.GetTextExtent(Title(axisY1)).cy;

    TRectIG& plot = next.plot;
    plot.top = rect.top + h;
    // The extra h is for the legend of a raised icon. With h = 20 the plot starts 72 pixels below
    // the top, or 80 with pins.
    if (state_.hasWaypoints)
        plot.top += h + kIconRoom + (Config->Balizas.WptBackgroundMode == kPinBackground ? kPinRoom : 0);
    plot.bottom = rect.bottom - h * 7 / 2;
    // Too low a plot first gives up the X title, keeping ticks and labels. If that isn't enough,
    // Bare leaves just a margin above and below.
    if (plot.Alto() < kLowestPlot) {
        next.labels = Compact;
        plot.bottom = rect.bottom - std::max(next.LabelSize(), labelHeight) - kTickLength - kGap;
    }
    if (plot.Alto() < kLowestPlot) {
        next.labels = Bare;
        plot.top = rect.top + kBareMargin;
        plot.bottom = rect.bottom - kBareMargin;
    }
    // At least one pixel of height, or the Y scales would get a length of zero.
    plot.bottom = std::max(plot.bottom, plot.top + 1);
    y_.from = y2_.from = plot.bottom;
    // Negative, as values grow upwards while rows grow downwards. It has to be set before
    // LongestLabel asks these scales for their ticks.
    y_.length = y2_.length = -plot.Alto();

    next.y1Title = {rect.left, rect.top, rect.left + 2 * h, rect.bottom};
    if (HasY2()) {
        next.y2Title = next.y1Title;
        const int labels = SampleSize(dc, '0', LongestLabel(axisY2, y2_, labelHeight)).cx;
        // Y2 takes the place at the left edge, and the title of Y1 moves right by the width of the
        // title, labels and ticks of Y2.
        next.y1Title.Desplaza(kTickLength + 2 * h + labels + kGap, 0);
    }
    const int labels = SampleSize(dc, '0', LongestLabel(axisY1, y_, labelHeight)).cx;
    const DString lastLabel = state_.x1Shown ? TimeOfDayText(0) : axisX1.WithUnit(x_.max);
    // The title fills only the left half of its area of 2 * h, so h is taken off again and the
    // labels reach into the other half.
    plot.left = next.y1Title.right + labels + kTickLength - h + kGap + kAxisWidth / 2;
    plot.right = std::max(rect.right - dc.GetTextExtent(lastLabel).cx / 2 - kGap, plot.left + 1);
    // Zooming can change the length of the Y labels and so the left edge, with the window
    // unchanged. Show has to run before x_.from and x_.length change, as it reads the new edges on
    // the old scale.
    const bool labelsMovedIt = rect == layout_.whole && plot.left != layout_.plot.left;
    // what is zoomed to stays in its place
    if (labelsMovedIt && x_.zoom != 1) x_.Show(plot.left, plot.right);
    x_.from = plot.left;
    x_.length = plot.Ancho();

    next.clip = {plot.left, plot.top - kLineWidth, plot.right, plot.bottom};
    if (next.labels == WithTitle) {
        next.xTitle = {plot.left, rect.bottom - h, plot.right, rect.bottom};
        dc.SetFont(next.fonts.titles);
        // Needs x_ in its final place, since it looks up the pixels of the end points.
        AvoidEndLabels(next.xTitle, dc.GetTextExtent(XTitleText() << "  " << lastLabel).cx / 2);
    }
    // lines_ belongs to the old plot rectangle, so a moved or resized plot drops it.
    if (next.plot != layout_.plot) lines_.clear();
    layout_ = next;
}

DString TVarnoCharts::XTitleText() const { return Title(ShownX(), state_.x1Shown ? nullptr : "HH:MM:SS"); }

// The title steps aside where it would take the place of what stands at an end of the selected series.
void TVarnoCharts::AvoidEndLabels(TRectIG& title, int room) const {
    if (!Has(state_.selectedSeries)) return;
    const GraphAbscissas& xs = XOf((*this)[state_.selectedSeries]);
    if (xs.Size() < 2) return;
    for (const int point : {0, xs.Size() - 1}) {
        // With a room of 60 and a title from 100 to 500, an end at 280 gives aside = -20. The left
        // edge moves by 2 * 40 to 180, and the new centre, 340, is exactly 60 from that end.
        const int aside = x_.WholePixel(xs[point]) - title.Centro().x;
        TRectIG rest = title;
        if (aside <= 0) rest.left += 2 * std::max(room + aside, 0);
        if (aside > 0) rest.right -= 2 * std::max(room - aside, 0);
        // A title that would no longer fit beside the end stays where it was.
        if (rest.Ancho() >= 2 * room) title = rest;
    }
}

void TVarnoCharts::pintaEjes(IDC& dc) const {
    const TRectIG& plot = layout_.plot;
    dc.SetTextColor(colours.ink);
    // The bands of Y1 are filled areas, so they go before the grid lines of X, which they would
    // cover.
    pintaEjeVertical(dc, false);
    if (HasY2()) pintaEjeVertical(dc, true);
    pintaEjeHorizontal(dc);
    PaintTitles(dc);
    dc.SetPen(colours.ink, kAxisWidth);
    // Half a line width further out at both ends, so that the corner with the Y axis is filled.
    dc.Line(plot.left - kAxisWidth / 2, plot.bottom, plot.right + kAxisWidth / 2, plot.bottom);
    dc.Line(plot.left, plot.top - kAxisWidth / 2, plot.left, plot.bottom);
}

// That of its series, with as much ink as it takes to be read on the paper.
TColorIG TVarnoCharts::TitleColour(const TColorIG& series) const {
    constexpr int kLeastContrast = 120;
    TColorIG title;
    // Adds a tenth more ink per turn until the grey levels differ by 120: on paper of grey 255 the
    // title must come down to 135. If no mixture gets there, the last one stands.
    for (float ink = colours.inkInTitles; ink <= 1; ink += 0.1f) {
        Media_Colores(colours.ink, series, title, ink);
        if (std::abs(title.MediaGris() - colours.paper.MediaGris()) >= kLeastContrast) break;
    }
    return title;
}

void TVarnoCharts::PaintTitles(IDC& dc) const {
    dc.SetFont(layout_.fonts.titles);
    if (layout_.labels == WithTitle)
        Write(dc, XTitleText(), layout_.xTitle, TextFormat::kCenter | TextFormat::kBottom);
    for (const bool second : {false, true}) {
        if (second && !HasY2()) break;
        const ChartQuantity& axis = second ? axisY2 : axisY1;
        DString text = Title(axis);
        // The text is painted upwards, so its length has to fit the height of the chart. If it
        // doesn't, the short magnitude name is tried.
        if (dc.GetTextExtent(text).cx > layout_.whole.Alto()) text = Title(axis, nullptr, true);
        TRectIG area = second ? layout_.y2Title : layout_.y1Title;
        area.left += kGap;
        area.right = area.left + area.Ancho() / 2 + kGap;  // the labels reach into the other half
        dc.SetTextColor(TitleColour(AxisColour(second)));
        dc.SetFontOrientation(kUpwards);
        Write(dc, text, area, kCentred);
        dc.SetFontOrientation(0);
    }
    dc.SetTextColor(colours.ink);
}

// On an axis of several days a midnight tells which one begins: by its number, where series of different
// dates lie over each other.
DString TVarnoCharts::XLabel(double value) const {
    constexpr double kDay = 86400;
    if (!ShownX().IsTime()) return NumberText(value);
    // Values count seconds from the first midnight, so 172800 is the start of "Day 3". Within a
    // single day, midnight is written as a time too.
    if (x_.Range() <= kDay || std::fmod(value, kDay) != 0) return TimeOfDayText(value);
    DString date;
    // "Day %d"
    if (!firstMidnight) return date.Dsprintf(PtrIdiomaDef->Vuelos[22632], int(value / kDay) + 1);
    TTemps(*firstMidnight + value).A_Str_dd_mmm_aa(date);
    return date;
}

void TVarnoCharts::pintaEjeHorizontal(IDC& dc) const {
    const TRectIG& plot = layout_.plot;
    const bool times = ShownX().IsTime();
    DString sample = XLabel(std::trunc(x_.max));
    // The sample has no decimals after the cut, so room for one is added where the unit shows
    // them.
    if (!times && Unidades.Decimales_Display(ShownX().magnitude) > 0) sample << ".0";
    UseLabelFont(dc);
    const TSizeIG size = SampleSize(dc, 'W', sample.strlen());
    const int spacing = std::max(size.cx, 1);
    const TickStep step = times ? TickStep::ForTimes(x_.PixelsPerUnit(), spacing, double(getXGlobalMCD()))
                                : TickStep::ForNumbers(x_.PixelsPerUnit(), spacing);
    for (const TickStep::Tick& tick : step.TicksOn(x_)) {
        dc.SetPen(colours.grid);
        if (state_.grid) dc.Line(tick.pixel, plot.bottom - 1, tick.pixel, plot.top - 1);
        if (layout_.labels == Bare) continue;
        // With majorEvery = 5, ordinals 0, 5 and 10 get long, thick ticks and full-size labels,
        // the others half of that length and width.
        const bool major = std::fmod(tick.ordinal, step.majorEvery) == 0;
        const int end = plot.bottom + (major ? kTickLength : kTickLength / 2);
        dc.SetPen(colours.ink, major ? kAxisWidth : kAxisWidth / 2);
        dc.Line(tick.pixel, plot.bottom, tick.pixel, end);
        UseLabelFont(dc, major ? 0 : kMinorSmaller);
        Write(dc, XLabel(tick.value),
              {tick.pixel - size.cx, end + kGap, tick.pixel + size.cx, end + kGap + size.cy},
              TextFormat::kCenter);
    }
}

// From the colour at the highest value to the paper at the lowest.
void TVarnoCharts::PaintColourBar(IDC& dc, const ChartScale& scale, int right, TColorIG colour) const {
    const TRectIG& plot = layout_.plot;
    const auto shadeAt = [&](int row) {
        TColorIG shade;
        Media_Colores(colour, colours.paper, shade,
                      float(std::clamp((scale.Value(row) - scale.min) / scale.Range(), 0.0, 1.0)));
        return shade;
    };
    // The rows of the extremes can lie outside the plot after a zoom. The shades are then worked
    // out for the edge rows, so the bar shows just the visible part of the gradient.
    const int top = std::clamp(scale.WholePixel(scale.max), plot.top, plot.bottom);
    const int bottom = std::clamp(scale.WholePixel(scale.min), plot.top, plot.bottom);
    UseColour(dc, colour);
    if (top > plot.top) dc.Rectangle({right - kTickLength, plot.top, right, top});
    if (bottom > top)
        dc.RectangleGradient({right - kTickLength, top, right, bottom}, true, shadeAt(top), shadeAt(bottom));
}

void TVarnoCharts::PaintBands(IDC& dc, const TickStep& step) const {
    const TRectIG& plot = layout_.plot;
    const std::vector<TickStep::Tick> ticks = step.TicksOn(y_);
    for (const TickStep::Tick& tick : ticks) {
        // Even ticks fill the band above them. With ordinals 3, 4 and 5, tick 4 fills up to 5,
        // while 3, as the first, fills downwards, because the even tick below it is out of sight.
        const bool above = std::fmod(tick.ordinal, 2) == 0;
        const int other =
            std::clamp(y_.WholePixel(tick.value + (above ? step.size : -step.size)), plot.top, plot.bottom);
        UseColour(dc, colours.band);
        if (above || &tick == &ticks.front())
            dc.Rectangle(TPointIG(plot.left + 1, tick.pixel), TPointIG(plot.right, other));
        dc.SetPen(colours.grid);
        dc.Line(plot.left + 1, tick.pixel, plot.right, tick.pixel);
    }
}

void TVarnoCharts::pintaEjeVertical(IDC& dc, bool second) const {
    const ChartScale& scale = second ? y2_ : y_;
    const ChartQuantity& axis = second ? axisY2 : axisY1;
    const TRectIG& whole = layout_.whole;
    const int right = second ? layout_.y1Title.left : layout_.plot.left;
    UseLabelFont(dc);
    const int height = dc.GetTextExtent("0").cy;
    const TickStep step = RowStep(scale, height);
    // Only a narrow plot shortens its Y1 labels: with a step of 2000, 4000 is written as "4" and
    // "x1000" stands in the corner.
    const bool narrow = !second && !axis.IsTime() && layout_.plot.Ancho() <= kWidestWithMultiplier;
    const double multiplier = narrow ? MultiplierOf(step.size) : 1;

    if (state_.grid && !second) PaintBands(dc, step);
    PaintColourBar(dc, scale, right, AxisColour(second));
    for (const TickStep::Tick& tick : step.TicksOn(scale)) {
        // The ticks grow from one pixel at the lowest value to kAxisWidth at the highest.
        const double share = std::clamp((tick.value - scale.min) / scale.Range(), 0.0, 1.0);
        dc.SetPen(colours.ink, std::min(int(kAxisWidth * share) + 1, kAxisWidth));
        dc.Line(right, tick.pixel, right - kTickLength, tick.pixel);
        const TRectIG box(whole.left, tick.pixel - height / 2, right - kTickLength - kGap,
                          tick.pixel + (height + 1) / 2);
        // A label that would stick out of the chart is left out, not cut; its tick stays.
        if (box.top >= whole.top && box.bottom <= whole.bottom)
            Write(dc, YLabel(axis, tick.value / multiplier), box,
                  TextFormat::kRight | TextFormat::kMiddleVertical);
    }
    if (multiplier > 1)
        Write(dc, DString("x") << NumberText(multiplier),
              {whole.left, whole.top + 2, whole.right, whole.bottom}, 0);
}
