/*
 * Keeps the series of a chart and the ranges of its scales. After points have changed,
 * ReCalculateData must index the values before extremes or divisors can be asked for. The X range
 * covers only the axis that is shown. Traced lines depend on values and scales, so whatever
 * changes these here also empties the lines.
 */
#include "charts/graphs/TVarnoCharts.h"

#include <cmath>
#include <numeric>

#include "drawing/symbols/TCacheBMP.h"

namespace {

constexpr int kListOfSeries = 1, kBadIndex = 7;  // of TXErrorVectoresDG

void Widen(ChartScale& scale, const GraphValues& values) {
    if (values.Known().empty()) return;
    const auto [lowest, highest] = values.ExtremesOf(0, values.Size());
    scale.min = std::min(scale.min, values[lowest]);
    scale.max = std::max(scale.max, values[highest]);
}

bool Vary(const GraphValues& values) {
    if (values.Known().empty()) return false;
    const auto [lowest, highest] = values.ExtremesOf(0, values.Size());
    return values[lowest] != values[highest];
}

// What never changes is a line half way up. But zeros are written for what wasn't measured.
void MakeRoomForConstant(ChartScale& scale) {
    // A constant 500 gets 450 to 550, and a constant 3 gets 2 to 4, as the room is at least 1. A
    // constant 0 keeps an empty range.
    if (scale.min != scale.max || scale.max == 0) return;
    const double room = std::max(std::abs(scale.min) / 10, 1.0);
    scale.min -= room, scale.max += room;
}

}  // namespace

TVarnoCharts::TVarnoCharts()
    : selectedDot_(CacheBMP->Carga_DIB_symbols_internal("p_selected.png")),
      pointedDot_(CacheBMP->Carga_DIB_symbols_internal("p_over.png")),
      plate_(CacheBMP->Carga_DIB_symbols_internal("w_repose.png")),
      pinPlate_(CacheBMP->Carga_DIB_symbols_internal("wf_repose.png")) {}

void TVarnoCharts::clean() {
    Vacia(kAllSeries);
    state_ = {};
    layout_ = {};
    x_ = y_ = y2_ = {};
    axisX1 = axisX2 = axisY1 = axisY2 = {};
}

// One emptied series stays in the list, so the numbers of the others hold. For kAllSeries the
// second test fails, since -1 is no series.
void TVarnoCharts::Vacia(int series) {
    if (series == kAllSeries) series_.clear();
    if (Has(series)) Series(series).Vacia();
    ReCalculateData();
}

const Grafica& TVarnoCharts::operator[](int series) const {
    if (!Has(series)) Error_Vectores_DG_i(kListOfSeries, kBadIndex);
    return series_[size_t(series)];
}

// The lines go at once because the caller may change what they were traced from. Adding a series
// can move them all, so don't keep the reference beyond that.
Grafica& TVarnoCharts::Series(int series) {
    lines_.clear();
    return const_cast<Grafica&>((*this)[series]);
}

int TVarnoCharts::addGrafica(TColorIG colour, TColorIG colour2, const DString& name, int type,
                             TElementoGPS* element) {
    series_.emplace_back(colour, colour == TColoresIG::Black ? colour : colour2, name, type, element);
    lines_.clear();
    return Numero() - 1;
}

bool TVarnoCharts::addPoint(int series, const TPuntoGraf& point) {
    if (Has(series)) Series(series).addPoint(point);
    return Has(series);
}

void TVarnoCharts::ReCalculateData() {
    // Inside out, so that the first value sets both ends. A scale that no series widened is
    // recognised by this below and becomes 0 to 0.
    for (ChartScale* scale : {&x_, &y_, &y2_}) scale->min = INFINITY, scale->max = -INFINITY;
    for (Grafica& series : series_) {
        series.Index();
        if (Vary(XOf(series))) Widen(x_, XOf(series));  // a drawn track has only the hour of drawing
        Widen(y_, series.y);
        Widen(y_, series.ground);
        Widen(y2_, series.y2);
    }
    for (ChartScale* scale : {&x_, &y_, &y2_})
        if (scale->min > scale->max) scale->min = scale->max = 0;
    MakeRoomForConstant(y_);
    MakeRoomForConstant(y2_);
    lines_.clear();
}

// Values, axes and scales change places together, so nothing has to be calculated again but the
// lines.
void TVarnoCharts::ExchangeY() {
    std::swap(axisY1, axisY2);
    std::swap(y_, y2_);
    for (Grafica& series : series_) std::swap(series.y, series.y2);
    lines_.clear();
}

void TVarnoCharts::getPointValues(int series, int i, double& x, double& y, double& x2, double& y2) const {
    // An unknown series counts 0 points, so this also catches a wrong series number.
    if (i < 0 || i >= getNumPoints(series)) Error_Vectores_DG_i(kListOfSeries, kBadIndex);
    const Grafica& values = (*this)[series];
    x = values.x[i], y = values.y[i], x2 = values.x2[i], y2 = values.y2[i];
}

void TVarnoCharts::getVuelos(VectorS<TElementoGPS*>& elements) const {
    for (const Grafica& series : series_) elements.Anyade(series.element);
}

int64_t TVarnoCharts::getXGlobalMCD() const {
    if (std::ranges::none_of(series_, &Grafica::getNumPuntos)) return -1;
    int64_t divisor = 0;
    // The divisor of 0 and n is n, so 0 is a neutral start: 60 and 90 give 30. If all are 0, the
    // answer is 1.
    for (const Grafica& series : series_) divisor = std::gcd(divisor, XOf(series).CommonDivisor());
    return std::max<int64_t>(divisor, 1);
}

TColorIG TVarnoCharts::AxisColour(bool second) const {
    // A selection that no longer exists falls back on the first series; there must be at least
    // one.
    const Grafica& series = (*this)[Has(state_.selectedSeries) ? state_.selectedSeries : 0];
    return second ? series.colour2 : series.colour;
}
