// What a chart does for the mouse: hit tests, zoom, pan and the choice of axes.
#include <cmath>

#include "charts/graphs/ChartInk.h"
#include "charts/graphs/TVarnoCharts.h"
#include "settings/TConfig.h"

using chart_ink::Inside;

namespace {

constexpr int kReachY = 5;
constexpr int kLongestWalk = 32;  // points; longer ranges are asked for their extremes

// A point of the range whose value lies between the two; -1: none.
int PointBetween(const GraphValues& values, int first, int end, double low, double high) {
    if (end - first <= kLongestWalk) {
        for (int i = first; i < end; i++)
            if (values[i] > low && values[i] < high) return i;
        return -1;
    }
    const auto [lowest, highest] = values.ExtremesOf(first, end);
    if (values[lowest] >= high || values[highest] <= low) return -1;
    const int middle = first + (end - first) / 2, found = PointBetween(values, first, middle, low, high);
    return found >= 0 ? found : PointBetween(values, middle, end, low, high);
}

// Of a plot that loses so many pixels at each side.
double ZoomFactor(const ChartScale& scale, double pixels) {
    constexpr double kLargestStep = 10;
    const double size = std::abs(scale.length);
    return size / std::max(size - 2 * pixels, size / kLargestStep);
}

}  // namespace

void TVarnoCharts::setSelectedObj(TElementoGPS* element, int point) {
    state_.selected = {element, point};
    for (int i = 0; i < Numero(); i++)
        if ((*this)[i].element == element) state_.selectedSeries = i;
}

// The point nearest to the column, within reach; with a row, one whose Y1 or Y2 lies within reach of that
// too.
int TVarnoCharts::NearestPoint(const Grafica& series, int x, std::optional<int> y) const {
    const GraphAbscissas& xs = XOf(series);
    const auto search = [&](int first, int end) {
        if (!y) return first < end ? first : -1;
        const int found = PointBetween(series.y, first, end, y_.Value(*y + kReachY), y_.Value(*y - kReachY));
        if (found >= 0 || !HasY2()) return found;
        return PointBetween(series.y2, first, end, y2_.Value(*y + kReachY), y2_.Value(*y - kReachY));
    };
    for (int reach = 0; reach <= kReach; reach++) {
        for (const auto [first, end] : xs.Runs()) {
            const int from = xs.FirstAtLeast(first, end, x_.Value(x - reach - 0.5));
            const int found = search(from, xs.FirstAtLeast(from, end, x_.Value(x + reach + 0.5)));
            if (found >= 0) return found;
        }
    }
    return -1;
}

TPuntoGraf TVarnoCharts::findPuntoCoords(int x, int y, bool byXAndY) const {
    if (Check() != Painted || !InPlotColumns(x) || y < layout_.plot.top || y > layout_.plot.bottom) return {};
    for (int i = 0; i < Numero(); i++) {
        if (!byXAndY && Numero() > 1 && i != state_.selectedSeries) continue;
        const int point = NearestPoint((*this)[i], x, byXAndY ? std::optional(y) : std::nullopt);
        if (point >= 0) return (*this)[i].Point(point);
    }
    return {};
}

TVarnoCharts::Area TVarnoCharts::getObjectOnCoords(int x, int y) const {
    if (Inside(layout_.xTitle, x, y)) return XTitle;
    if (Inside(layout_.y1Title, x, y)) return Y1Title;
    if (Inside(layout_.y2Title, x, y)) return Y2Title;
    if (x > layout_.y1Title.right && x < layout_.plot.left) return Y1Labels;
    if (x > layout_.y2Title.right && x < layout_.y1Title.left) return Y2Labels;
    return Inside(layout_.clip, x, y) ? Plot : Outside;
}

void TVarnoCharts::zoomToSelection() {
    const TRectIG band(state_.bandStart, state_.bandEnd);
    if (!band.Ancho() || !band.Alto()) return void(resetZoom());
    x_.Show(band.left, band.right);
    y_.Show(band.top, band.bottom);
    y2_.Show(band.top, band.bottom);
    lines_.clear();
}

void TVarnoCharts::setZoom(float dx, float dy, bool atPoint, int px, int py) {
    if (!std::isfinite(dx) || !std::isfinite(dy)) return;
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
    if (series.getNumPuntos() < 2) return true;
    const auto [first, last] = series.x2.ExtremesOf(0, series.x2.Size());
    return series.x2[first] < series.x2[last];
}

bool TVarnoCharts::AllHaveTimes() const { return std::ranges::all_of(series_, HasTimes); }

bool TVarnoCharts::changeAxisX() {
    if (!state_.showTime && state_.x1Shown) return true;
    state_.x1Shown = !state_.x1Shown;
    if (state_.showTime) Config->Graficas.ParamX_Graficas = int(state_.x1Shown);
    ReCalculateData();
    return resetZoom();
}
