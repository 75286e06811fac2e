// The order of a chart's painting, its lines, and the box that stands in for a chart that can't be drawn.
#include <cmath>

#include "charts/graphs/ChartInk.h"
#include "charts/graphs/TVarnoCharts.h"
#include "files/translations/TIdiomaDef.h"

using namespace chart_ink;

namespace {

constexpr int kFillAlpha = 51, kGroundAlpha = 130;
constexpr TColorIG kGround(150, 115, 75);

// DroppedY2 never gets this far, since paintError returns before it asks for a text.
const char* ErrorText(TVarnoCharts::PaintResult error) {
    switch (error) {
        case TVarnoCharts::NoY1Range:
            return PtrIdiomaDef->Menu[864];  // "There is nothing to show for this field...."
        case TVarnoCharts::NoSeries:
            return PtrIdiomaDef->Menu[865];  // "There is no visible track to graph."
        case TVarnoCharts::NoXRange:
            return PtrIdiomaDef->Menu[866];  // "The track has neither times nor distances."
        case TVarnoCharts::TooFewPoints:
            return PtrIdiomaDef->Menu[868];  // "A graph needs at least two points."
        default:
            return PtrIdiomaDef->Menu[869];  // "The graph can't be drawn."
    }
}

// Compares the extremes of all series with the first value met, so two series that are each
// constant, one at 0 and one at 5, still make a range. Empty series are passed over.
bool HasRange(const std::vector<Grafica>& all, GraphAbscissas Grafica::*axis) {
    std::optional<double> seen;
    for (const Grafica& series : all) {
        const GraphAbscissas& values = series.*axis;
        if (!values.Size()) continue;
        const auto [lowest, highest] = values.ExtremesOf(0, values.Size());
        if (!seen) seen = values[lowest];
        if (values[lowest] != *seen || values[highest] != *seen) return true;
    }
    return false;
}

using Runs = std::span<const GraphValues::Run>;

// Intersects two ascending lists of runs. A boundary in either list stays one: {0,10},{10,20} with
// {5,15} gives {5,10},{10,15}, not {5,15}.
std::vector<GraphValues::Run> Common(Runs a, Runs b) {
    std::vector<GraphValues::Run> common;
    for (size_t i = 0, k = 0; i < a.size() && k < b.size();) {
        const int first = std::max(a[i].first, b[k].first), end = std::min(a[i].end, b[k].end);
        if (first < end) common.push_back({first, end});
        // The run that ends first can't overlap anything further. When both end together, the one
        // left behind gives an empty overlap next time and is passed over.
        a[i].end < b[k].end ? i++ : k++;
    }
    return common;
}

}  // namespace

// The first obstacle found is the one reported, so the X axis is judged only once the Y axes are
// in order.
TVarnoCharts::PaintResult TVarnoCharts::Check() const {
    if (series_.empty()) return NoSeries;
    if (std::ranges::none_of(series_, [](const Grafica& series) { return series.getNumPuntos() > 1; }))
        return TooFewPoints;
    const bool first = y_.Usable(), second = HasY2() && y2_.Usable();
    if (!first && !second) return NoY1Range;
    // Both being useless was dealt with above, so here exactly one of the two axes has failed.
    if (HasY2() && !(first && second)) return DroppedY2;
    return x_.Usable() ? Painted : NoXRange;
}

// What is painted later covers what came before. The layout precedes the check because paintError,
// too, draws within layout_.whole.
TVarnoCharts::PaintResult TVarnoCharts::OnPaint(IDC& dc, const TRectIG& rect) {
    dc.SetBkMode(kTransparentText);
    LayOut(dc, rect);
    // This test relies on Painted being the enumerator with the value 0; any other result diverts
    // to paintError.
    if (const PaintResult error = Check()) return paintError(dc, error);
    pintaEjes(dc);
    pintaGraficas(dc);
    const bool animating = PaintWaypoints(dc);
    PaintSlider(dc);
    if (state_.mouseLine) pintaBolita(dc);
    if (state_.showBand) pintaSeleccion(dc);
    if (state_.showMarker) PaintPointed(dc);
    PaintEndLabels(dc);
    pintaSeleccionado(dc);
    return animating ? Animating : Painted;
}

// Puts back only the three flags it cleared, not the whole state, so that other changes made to
// state_ during the painting, such as a switched X axis, are kept.
TVarnoCharts::PaintResult TVarnoCharts::PaintWithoutCursor(IDC& dc, const TRectIG& rect) {
    const State before = state_;
    state_.mouseLine = state_.showMarker = state_.raiseIcons = false;
    const PaintResult result = OnPaint(dc, rect);
    state_.mouseLine = before.mouseLine, state_.showMarker = before.showMarker,
    state_.raiseIcons = before.raiseIcons;
    return result;
}

// Tries to mend the chart before it gives up: a useless Y2 is dropped, a useless X axis is
// exchanged for the other one. Both cases return without drawing anything here, and the result
// tells the caller what was changed. Otherwise the box with the message is painted.
TVarnoCharts::PaintResult TVarnoCharts::paintError(IDC& dc, PaintResult error) {
    layout_.xTitle = {};
    layout_.y1Title = layout_.whole;  // a click anywhere chooses other fields
    if (error == DroppedY2) {
        // The usable axis has to become Y1, because it is Y2 that is cleared next.
        if (!y_.Usable()) ExchangeY();
        // Only the field is kept; magnitude and unit fall back to their defaults.
        axisY2 = {.field = axisY2.field};
        return error;
    }
    // Looked up in the data beforehand, so that the axis isn't changed in vain. The second
    // abscissas count only if showTime allows them.
    const bool otherAxisServes =
        state_.x1Shown ? state_.showTime && HasRange(series_, &Grafica::x2) : HasRange(series_, &Grafica::x);
    // The order of the conditions matters: changeAxisX acts only after the other axis has proved
    // to have a range, and x_ is then tested as it stands after the change. The result likewise
    // names the axis now shown.
    if (error == NoXRange && otherAxisServes && changeAxisX() && x_.Usable())
        return state_.x1Shown ? SwitchedToX1 : SwitchedToX2;
    const TRectIG box = Inflated(layout_.whole, -kCornerRadius);
    UseColour(dc, colours.paper);
    dc.Rectangle_Arrodonit(box, kCornerRadius);
    dc.SetTextColor(colours.ink);
    const char* const text = ErrorText(error);
    Write(dc, *text ? text : "Fatal error", box, kCentred | TextFormat::kBreakLines);
    return error;
}

// Each column of pixels gives its lowest and its highest point, so no peak is lost however many points it
// holds. What lies between the runs stays empty.
std::vector<TVarnoCharts::Line> TVarnoCharts::Trace(const Grafica& series, const GraphValues& values,
                                                    const ChartScale& scale, Runs runs) const {
    const GraphAbscissas& xs = XOf(series);
    // The window reaches one line width beyond the plot on both sides, so that the cut ends of a
    // line lie outside it.
    const double low = x_.Value(layout_.plot.left - kLineWidth),
                 high = x_.Value(layout_.plot.right + kLineWidth);
    // There is at least one line, though perhaps without points. An empty vector in Lines
    // therefore means that nothing was traced, which pintaGraficaLinear relies on.
    std::vector<Line> lines(1);
    // Points and colours grow together, one colour for each point. A point on the same pixel as
    // the last is dropped along with its colour.
    const auto add = [&](double x, double y, int i) {
        Line& line = lines.back();
        const TPointIG p(x_.WholePixel(x), scale.WholePixel(y));
        if (!line.points.empty() && line.points.back() == p) return;
        line.points.push_back(p);
        line.colours.push_back(series.ColourAt(i));
        line.colours.back().SetAlpha(255);
    };
    // Interpolates along the step: from x 10 to 20 with values 100 to 200, a border at 14 gives
    // 140. Callers pass only steps that straddle the border, so the two abscissas differ and the
    // division holds.
    const auto addCrossing = [&](int i, double x) {  // of the step from point i
        add(x, std::lerp(values[i], values[i + 1], (x - xs[i]) / (xs[i + 1] - xs[i])), i);
    };
    int reached = 0;
    for (const auto [first, end] : runs) {
        // `reached` is the end of the run before. A run that starts elsewhere follows a gap in the
        // values; one that starts right there follows a mere step back in X.
        const bool skips = first != std::exchange(reached, end);
        // A small step back keeps the line together, but a fall of more than half the range starts
        // a new one: with a range of 86400, going from 86390 to 5 would otherwise draw a stroke
        // across the whole plot.
        const bool wraps = first > 0 && xs[first - 1] - xs[first] > x_.Range() / 2;
        // A step between two runs gets no crossings, so if either of its ends is outside the
        // window the line is broken there. An empty last line is used again.
        if ((skips || wraps || xs[first] < low || (first > 0 && xs[first - 1] > high)) &&
            !lines.back().points.empty())
            lines.emplace_back();
        // The binary search needs abscissas that don't fall, which holds within a run. Points
        // before `i` are left of the window.
        int i = xs.FirstAtLeast(first, end, low);
        const int seenEnd = xs.FirstAtLeast(i, end, high);
        // If a single step spans the whole window, seenEnd equals `i`: the loop below does
        // nothing, and this crossing and the one after the loop both come from that step.
        if (i > first && i < end) addCrossing(i - 1, low);
        while (i < seenEnd) {
            // WholePixel rounds, so column 100 ends at pixel 100.5, and `next` is the first point
            // beyond that. Searching from i + 1 makes sure that each pass moves on.
            const int next = xs.FirstAtLeast(i + 1, seenEnd, x_.Value(x_.WholePixel(xs[i]) + 0.5));
            const auto [lowest, highest] = values.ExtremesOf(i, next);
            // Next to a wide step the column's true first or last point is added as well;
            // otherwise the long stroke would start or end at an extreme and have the wrong slope.
            // The tests for `first` and `end` also keep the neighbouring index within the run.
            const bool afterGap = i == first || x_.Pixel(xs[i]) - x_.Pixel(xs[i - 1]) > 1;
            const bool beforeGap = next == end || x_.Pixel(xs[next]) - x_.Pixel(xs[next - 1]) > 1;
            if (afterGap) add(xs[i], values[i], i);
            // In the order of their indices, so that the line enters and leaves the column as the
            // data do.
            for (const int k : {std::min(lowest, highest), std::max(lowest, highest)})
                add(xs[k], values[k], k);
            if (beforeGap) add(xs[next - 1], values[next - 1], next - 1);
            i = next;
        }
        if (seenEnd > first && seenEnd < end) addCrossing(seenEnd - 1, high);
    }
    for (Line& line : lines) {  // a lone value is a dot
        if (line.points.size() != 1) continue;
        line.points.emplace_back(line.points[0].x + kLineWidth, line.points[0].y);
        line.points[0].x -= kLineWidth;
        line.colours.push_back(line.colours[0]);
    }
    return lines;
}

// The selected series lies on top.
void TVarnoCharts::pintaGraficas(IDC& dc) {
    // The traced lines are kept between paintings and made again only when lines_ is empty, so it
    // has to be cleared whenever the series, the scales or the plot change.
    if (lines_.empty()) {
        for (const Grafica& series : series_) {
            // Added before the series is judged: a series that isn't drawn still needs its entry,
            // as lines_ is indexed like series_.
            Lines& lines = lines_.emplace_back();
            if (series.type != Grafica::kLine || series.getNumPuntos() < 2) continue;
            const Runs runs = XOf(series).Runs();
            const auto trace = [&](const GraphValues& values, const ChartQuantity& axis,
                                   const ChartScale& scale) {
                // Between two depths there may be a shoal.
                const double bridged = axis.magnitude == MAG_Altitude ? 10 : 60;
                // Common cuts the measured stretches wherever X falls, since Trace searches each
                // run as an ascending sequence.
                return Trace(series, values, scale, Common(runs, series.Measured(values, bridged)));
            };
            lines.y1 = trace(series.y, axisY1, y_);
            if (HasY2()) lines.y2 = trace(series.y2, axisY2, y2_);
            // The ground shares the indices of the points, hence the comparison of sizes. Its gaps
            // are not bridged.
            if (series.ground.Size() == series.getNumPuntos())
                lines.ground = Trace(series, series.ground, y_, Common(runs, series.ground.Known()));
        }
    }
    for (const bool selected : {false, true})
        for (int i = 0; i < Numero(); i++)
            if ((i == state_.selectedSeries) == selected)
                pintaGraficaLinear((*this)[i], lines_[size_t(i)], dc, selected);
}

// Closes each line into a polygon through two corners on the bottom of the plot, below its last
// and its first point. It works on a copy, as the lines are kept for later paintings.
void TVarnoCharts::FillBelow(IDC& dc, const std::vector<Line>& lines, TColorIG colour, int alpha) const {
    UseColour(dc, colour);
    for (const Line& line : lines) {
        if (line.points.size() < 2) continue;
        std::vector<TPointIG> outline = line.points;
        outline.emplace_back(line.points.back().x, layout_.plot.bottom);
        outline.emplace_back(line.points.front().x, layout_.plot.bottom);
        dc.AlphaBlend_Polygon_i(outline.data(), int(outline.size()), alpha);
    }
}

void TVarnoCharts::pintaGraficaLinear(const Grafica& series, const Lines& lines, IDC& dc,
                                      bool selected) const {
    if (lines.y1.empty()) return;
    // Traced points can lie well outside the plot, above and below when zoomed in, and slightly to
    // either side.
    const Clipped clipped(dc, layout_.clip);
    if (selected) {
        // Only one of the two lines is filled: the one in front, or Y1 if there is no other.
        const bool first = state_.y1InFront || !HasY2();
        FillBelow(dc, first ? lines.y1 : lines.y2, first ? series.colour : series.colour2, kFillAlpha);
        FillBelow(dc, lines.ground, kGround, kGroundAlpha);
    }
    // Dark paper would swallow a dark line, as it would its title.
    TColorIG of, shade = TitleColour(of);
    // Remembers the last colour and its shade, so a stretch of equally coloured points asks for
    // TitleColour just once.
    const auto legible = [&](const TColorIG& colour) {
        if (colours.inkInTitles <= 0) return colour;
        if (!(colour == of)) shade = TitleColour(of = colour);
        shade.SetAlpha(255);
        return shade;
    };
    dc.SetPen(legible(series.colour), kLineWidth);
    for (const Line& line : lines.y1) {
        std::vector<TColorIG> shades(line.colours.size());
        std::ranges::transform(line.colours, shades.begin(), legible);
        dc.Polyline(line.points.data(), int(line.points.size()), shades.data(), kLineWidth);
    }
    dc.SetPen(legible(series.colour2), kLineWidth);
    for (const Line& line : lines.y2)
        dc.Polyline(line.points.data(), int(line.points.size()), nullptr, kLineWidth);
    PaintHighlights(dc, series);
}
