// What a chart does for the mouse: hit tests, zoom, pan and the choice of axes.
#include <cmath>
#include <unordered_set>

#include "charts/graphs/ChartInk.h"
#include "charts/graphs/TVarnoCharts.h"
#include "settings/TConfig.h"

using chart_ink::Inside;

namespace {

// Answers what lies under the mouse, and changes which part of the data is shown. Hit tests turn
// pixels into values through x_, y_ and y2_ and search the series there, with NearestPoint doing
// the work for findPuntoCoords. Zoom and pan change the same three scales and then empty lines_,
// which would otherwise still fit the old scales. Both Y scales get the same rows, so Y1 and Y2
// stay aligned.
constexpr int kReachY = 5;
constexpr int kLongestWalk = 32;  // points; longer ranges are asked for their extremes

// A point of the range whose value lies between the two; -1: none.
int PointBetween(const GraphValues& values, int first, int end, double low, double high) {
    // Both bounds are exclusive, and an empty range gives -1.
    if (end - first <= kLongestWalk) {
        for (int i = first; i < end; i++)
            if (values[i] > low && values[i] < high) return i;
        return -1;
    }
    const auto [lowest, highest] = values.ExtremesOf(first, end);
    // The extremes can rule a range out but not confirm a hit: values that jump between 10 and 90
    // pass for a band of 40 to 60 without a point in it. So the range is halved, left half first,
    // which makes the result the leftmost point.
    if (values[lowest] >= high || values[highest] <= low) return -1;
    const int middle = first + (end - first) / 2, found = PointBetween(values, first, middle, low, high);
    return found >= 0 ? found : PointBetween(values, middle, end, low, high);
}

// A run of points and the line between them.
struct LinePiece {
    // Just a reference, so the abscissas must outlive the piece. The run holds at least one point,
    // end is excluded, and the values in it ascend.
    const GraphAbscissas& xs;
    int first, end;

    int NearestTo(double x) const {
        // Beyond the last point that point is taken. Between 10 and 20, x = 14 gives the point at
        // 10, and a tie at 15 goes to the right.
        const int i = std::min(xs.FirstAtLeast(first, end, x), end - 1);
        return i > first && x - xs[i - 1] < xs[i] - x ? i - 1 : i;
    }

    double ValueAt(const GraphValues& values, double x) const {
        const int i = std::min(xs.FirstAtLeast(first, end, x), end - 1);
        // Outside the run the value of its end point holds. Past this test x lies between two
        // points: at 14, between 10 and 20 with values 100 and 200, the result is 140.
        if (i == first || xs[i] < x) return values[i];
        return std::lerp(values[i - 1], values[i], (x - xs[i - 1]) / (xs[i] - xs[i - 1]));
    }

    // Whether it comes between the two values on its way from left to right.
    bool Passes(const GraphValues& values, double left, double right, double low, double high) const {
        // The line is straight between points, so its extremes over a stretch are at the two edges
        // or at points inside. It runs through what lies between them, so overlapping the band is
        // enough.
        auto [lowest, highest] = std::minmax({ValueAt(values, left), ValueAt(values, right)});
        const int from = xs.FirstAtLeast(first, end, left), to = xs.FirstAtLeast(from, end, right);
        if (from < to) {
            const auto extremes = values.ExtremesOf(from, to);
            lowest = std::min(lowest, values[extremes.lowest]);
            highest = std::max(highest, values[extremes.highest]);
        }
        return lowest < high && highest > low;
    }
};

// Of a plot that loses so many pixels at each side.
double ZoomFactor(const ChartScale& scale, double pixels) {
    // Of 400 pixels, losing 40 at each side gives 400 / 320 = 1.25, and -40 zooms out to 0.83.
    // Losing 190 would leave 20 pixels, but the limit makes it 10.
    constexpr double kLargestStep = 10;
    const double size = std::abs(scale.length);
    return size / std::max(size - 2 * pixels, size / kLargestStep);
}

}  // namespace

void TVarnoCharts::setSelectedObj(TElementoGPS* element, int point) {
    state_.selected = {element, point};
    // The last series of the element wins; without one, the selected series stays as it was.
    for (int i = 0; i < Numero(); i++)
        if ((*this)[i].element == element) state_.selectedSeries = i;
}

// The point of the line nearest to the column; with a row, where the line passes within reach of that too.
int TVarnoCharts::NearestPoint(const Grafica& series, int x, std::optional<int> y) const {
    const GraphAbscissas& xs = XOf(series);
    const auto search = [&](int first, int end) {
        // Rows grow downwards, so the row below the mouse gives the lower value. Y2 is searched
        // only where Y1 has no hit.
        const int found = PointBetween(series.y, first, end, y_.Value(*y + kReachY), y_.Value(*y - kReachY));
        if (found >= 0 || !HasY2()) return found;
        return PointBetween(series.y2, first, end, y2_.Value(*y + kReachY), y2_.Value(*y - kReachY));
    };
    // Widens by one column at a time, so the closest column wins. The half pixel covers the whole
    // column: at x = 100 the first turn searches 99.5 to 100.5.
    for (int reach = 0; y && reach <= kReach; reach++) {
        for (const auto [first, end] : xs.Runs()) {
            const int from = xs.FirstAtLeast(first, end, x_.Value(x - reach - 0.5));
            const int found = search(from, xs.FirstAtLeast(from, end, x_.Value(x + reach + 0.5)));
            if (found >= 0) return found;
        }
    }
    // No point is near, or no row was given, so the line itself is tested. The point returned may
    // then be far from the mouse, at one end of a long stretch.
    const double left = x_.Value(x - kReach - 0.5), right = x_.Value(x + kReach + 0.5);
    for (const auto [first, end] : xs.Runs()) {
        const LinePiece line{xs, first, end};
        const auto passes = [&](const GraphValues& values, const ChartScale& scale) {
            return line.Passes(values, left, right, scale.Value(*y + kReachY), scale.Value(*y - kReachY));
        };
        if (xs[end - 1] >= left && xs[first] < right &&
            (!y || passes(series.y, y_) || (HasY2() && passes(series.y2, y2_))))
            return line.NearestTo(x_.Value(x));
    }
    return -1;
}

// By X alone: of the series that the line under the mouse tells about, which goes on below the plot.
TPuntoGraf TVarnoCharts::findPuntoCoords(int x, int y, bool byXAndY) const {
    TPuntoGraf found;
    const bool inRows = y >= layout_.plot.top && y <= layout_.plot.bottom;
    if (Check() != Painted || !InPlotColumns(x) || (byXAndY && !inRows)) return found;
    for (int i = 0; i < Numero(); i++) {
        const int point = NearestPoint((*this)[i], x, byXAndY ? std::optional(y) : std::nullopt);
        if (point < 0) continue;
        found = (*this)[i].Point(point);
        if (i == state_.selectedSeries) break;  // else the last one, which is painted above the others
    }
    return found;
}

TVarnoCharts::Area TVarnoCharts::getObjectOnCoords(int x, int y) const {
    if (Inside(layout_.xTitle, x, y)) return XTitle;
    if (Inside(layout_.y1Title, x, y)) return Y1Title;
    if (Inside(layout_.y2Title, x, y)) return Y2Title;
    // The label columns count over the full height of the chart, as y isn't looked at.
    if (x > layout_.y1Title.right && x < layout_.plot.left) return Y1Labels;
    if (x > layout_.y2Title.right && x < layout_.y1Title.left) return Y2Labels;
    return Inside(layout_.clip, x, y) ? Plot : Outside;
}

void TVarnoCharts::zoomToSelection() {
    const TRectIG band(state_.bandStart, state_.bandEnd);
    // A band without width or height, as after a click without a drag, goes back to the full view.
    if (!band.Ancho() || !band.Alto()) return void(resetZoom());
    x_.Show(band.left, band.right);
    y_.Show(band.top, band.bottom);
    y2_.Show(band.top, band.bottom);
    lines_.clear();
}

void TVarnoCharts::ZoomToSeriesOf(const std::vector<const TElementoGPS*>& elements) {
    const std::unordered_set<const TElementoGPS*> wanted(elements.begin(), elements.end());
    std::vector<const GraphValues*> x, y, y2;
    for (const Grafica& series : series_) {
        if (!wanted.contains(series.element) || !series.getNumPuntos()) continue;
        x.push_back(&XOf(series));
        // The ground shares the Y1 scale, so it has to fit in the view too.
        y.insert(y.end(), {&series.y, &series.ground});
        y2.push_back(&series.y2);
    }
    if (x.empty()) return;
    constexpr double kRoomAbove = 0.05, kRoomOfConstant = 0.1;
    const auto show = [](ChartScale& scale, const std::vector<const GraphValues*>& all, double margin) {
        // The bounds start the wrong way round so that the first value replaces both.
        double least = scale.max, most = scale.min;
        for (const GraphValues* values : all) {
            if (!values->Size()) continue;
            const auto [lowest, highest] = values->ExtremesOf(0, values->Size());
            least = std::min(least, (*values)[lowest]), most = std::max(most, (*values)[highest]);
        }
        // Values from 200 to 1200 get 50 more at each end, and a constant 500 is shown from 450 to
        // 550, as far as the scale reaches.
        const double room = most > least ? (most - least) * margin : std::abs(most) * kRoomOfConstant;
        scale.ShowValues(std::max(least - room, scale.min), std::min(most + room, scale.max));
    };
    show(x_, x, 0);
    show(y_, y, kRoomAbove);
    show(y2_, y2, kRoomAbove);
    lines_.clear();
}

void TVarnoCharts::setZoom(float dx, float dy, bool atPoint, int px, int py) {
    if (!std::isfinite(dx) || !std::isfinite(dy)) return;
    // The pixel that keeps its value: the one given, or else the centre of the plot.
    const TPointIG fixed = atPoint ? TPointIG(px, py) : layout_.plot.Centro();
    x_.ZoomAbout(fixed.x, ZoomFactor(x_, dx));
    y_.ZoomAbout(fixed.y, ZoomFactor(y_, dy));
    y2_.ZoomAbout(fixed.y, ZoomFactor(y2_, dy));
    state_.showBand = false;
    lines_.clear();
}

void TVarnoCharts::setMove(int dx, int dy) {
    x_.Move(dx);
    y_.Move(dy);
    y2_.Move(dy);
    lines_.clear();
}

bool TVarnoCharts::resetZoom(bool) {
    for (ChartScale* scale : {&x_, &y_, &y2_}) scale->Reset();
    lines_.clear();
    return Check() == Painted;
}

bool TVarnoCharts::HasTimes(const Grafica& series) {
    // Fewer than two points can't tell, so they don't count against having times. Otherwise times
    // that are all equal count as none.
    if (series.getNumPuntos() < 2) return true;
    const auto [first, last] = series.x2.ExtremesOf(0, series.x2.Size());
    return series.x2[first] < series.x2[last];
}

bool TVarnoCharts::AllHaveTimes() const { return std::ranges::all_of(series_, HasTimes); }

bool TVarnoCharts::changeAxisX() {
    // Distance is already shown and there are no times to change to, which isn't a failure.
    if (!state_.showTime && state_.x1Shown) return true;
    state_.x1Shown = !state_.x1Shown;
    // Remembered only where both axes were on offer; being sent back to distance for lack of times
    // leaves the setting alone.
    if (state_.showTime) Config->Graficas.ParamX_Graficas = int(state_.x1Shown);
    ReCalculateData();
    return resetZoom();
}
