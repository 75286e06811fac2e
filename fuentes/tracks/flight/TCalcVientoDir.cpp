/*
 * Gathers velocities over the ground while an aircraft keeps turning, fits a circle to them after
 * each full turn and joins the centres into one wind. Recalcula takes each fix: GoesOnTurning
 * updates the turning and tells whether it lasts, BeginCircle drops what was gathered when it
 * doesn't, and JoinCircle adds a completed circle to the running sums. These sums outlive the
 * single circles. A fix older than the one before breaks the circle off.
 */
#include "tracks/flight/TCalcVientoDir.h"

#include "drawing/IDC.h"
#include "geo/positions/Distances.h"

namespace {

constexpr double kFullCircle = 2 * M_PI;
constexpr float kFastestCircling = 100;                       // m/s; beyond it the receiver has jumped
constexpr double kLongestPause = 10;                          // seconds
constexpr double kStep = kFullCircle / 8, kLongestStep = 10;  // in seconds; who takes longer flies on
constexpr double kCorrection = 40 * M_PI / 180;               // turned back within a circle
// JoinCircle divides by the count less three, so this must stay above 3.
constexpr int kLeastSamples = 7;
constexpr double kGusts = 1.5;       // m/s, in the velocities of any circle
constexpr double kMemory = 1800;     // seconds, after which a circle counts e times less
constexpr double kLargestError = 1;  // m/s

void AddSquare(TMatriz2& sum, const vector2D& v) {
    for (const int i : {0, 1})
        for (const int j : {0, 1}) sum.m[i][j] += v[i] * v[j];
}

}  // namespace

void TCalcVientoDir::Recalcula(float speed, float heading, float& wind_speed, float& wind_direction,
                               const TTemps64_UTC& time) {
    if (!std::isfinite(speed + heading) || speed > kFastestCircling) return;
    if (!GoesOnTurning(heading, time)) BeginCircle(time);
    if (!std::exchange(begun_, true)) return;  // a receiver's first velocity may be anything
    const int sector = int(Normaliza_AnguloRad(heading) * kSectors / kFullCircle) % kSectors;
    const TDatoPuntVel sample{{speed * std::cos(heading), speed * std::sin(heading)}, true};
    // Counts sectors, not fixes: a newer velocity in a known sector replaces the old one and adds
    // 0.
    count_ += !std::exchange(samples_[sector], sample).known;
    if (std::abs(turned_) < kFullCircle || count_ < kLeastSamples) return;

    // JoinCircle needs the samples that BeginCircle clears. The closing velocity then opens the
    // next circle.
    JoinCircle(time);
    BeginCircle(time);
    samples_[sector] = sample, count_ = 1;
    TMatriz2 covariance;
    if (!weights_.Inversa(covariance)) return;
    // Sixteen even velocities on an exact circle weigh 8 / 2.25 on each axis, so the error is
    // sqrt(2 * 2.25 / 8) = 0.75 m/s and one such circle is enough.
    const double error = std::sqrt(covariance.m[0][0] + covariance.m[1][1]);
    if (error > kLargestError) return;
    const vector2D wind = covariance * weighted_winds_;
    const bool calm = wind.norma() <= error;
    wind_speed = calm ? 0 : float(wind.norma());
    wind_direction = calm ? 0 : float(wind.Angulo() + M_PI);
}

bool TCalcVientoDir::GoesOnTurning(float heading, const TTemps64_UTC& time) {
    turned_ += Diferencia_Rumbos(heading, std::exchange(heading_, heading));
    const double pause = time - std::exchange(time_, time);
    if (turned_ * furthest_turned_ < 0 || std::abs(turned_) > std::abs(furthest_turned_))
        furthest_turned_ = turned_;
    // Each eighth of a turn restarts the clock, so circles slower than about 80 s are given up.
    if (std::abs(turned_ - step_turned_) >= kStep) step_turned_ = turned_, step_start_ = time;
    return pause >= 0 && pause <= kLongestPause && time - step_start_ <= kLongestStep &&
           std::abs(furthest_turned_ - turned_) <= kCorrection;
}

void TCalcVientoDir::BeginCircle(const TTemps64_UTC& time) {
    step_start_ = time;
    turned_ = furthest_turned_ = step_turned_ = 0;
    if (std::exchange(count_, 0)) samples_ = {};
}

// Its wind is the centre of the velocities' circle, taken from their mean for its accuracy.
void TCalcVientoDir::JoinCircle(const TTemps64_UTC& time) {
    vector2D mean(0, 0);
    for (const TDatoPuntVel& s : samples_) mean = mean + s.velocity * (s.known / double(count_));
    const auto each = [&](auto visit) {
        for (const TDatoPuntVel& s : samples_)
            if (s.known) visit(s.velocity - mean);
    };
    TMatriz2 squares{{{0, 0}, {0, 0}}}, inverse;
    vector2D cubes(0, 0);
    // On a circle, v.norma2() - 2 * centre * v is the same for every v; as the v sum to zero,
    // squares * centre = cubes follows.
    each([&](const vector2D& v) { AddSquare(squares, v), cubes = cubes + v * (v.norma2() / 2); });
    if (!squares.Inversa(inverse)) return;
    const vector2D centre = inverse * cubes;
    const double spread = (squares.m[0][0] + squares.m[1][1]) / count_;
    const double radius_square = spread + centre.norma2();
    double misfit = 0;
    // The residual is about twice the radius times the distance from the circle, hence 4 *
    // radius_square below. The 3 stands for the fitted centre and radius.
    each([&](const vector2D& v) { misfit += std::pow(v.norma2() - spread - centre * v * 2, 2); });
    const double variance = misfit / (4 * radius_square * (count_ - 3)) + kGusts * kGusts;

    const TMatriz2 weight = squares * (1 / (radius_square * variance));
    // Both sums fade alike, so age changes the weight of a wind and not the wind itself; after
    // 1800 s 0.37 of it is left. A time before the last one fades nothing.
    const double faded = std::exp(-std::max(time - std::exchange(joined_, time), 0.0) / kMemory);
    for (const int i : {0, 1})
        for (const int j : {0, 1}) weights_.m[i][j] = weights_.m[i][j] * faded + weight.m[i][j];
    weighted_winds_ = weighted_winds_ * faded + weight * (mean + centre);
}

void TCalcVientoDir::Pinta(IDC& dc, const TPointIG& centre) const {
    constexpr int kPixelsPerSpeed = 10, kWidth = 3, kHead = 8;
    dc.SetPen(TColoresIG::LtRed, kWidth);
    for (const TDatoPuntVel& sample : samples_) {
        if (!sample.known) continue;
        // The velocity holds north first, so it takes a quarter turn before its parts serve as x
        // and y.
        const vector2D arrow = sample.velocity.perpendicular() * kPixelsPerSpeed;
        dc.Flecha(centre, {centre.x + RoundIntI(arrow.x), centre.y + RoundIntI(arrow.y)}, kHead, kHead,
                  false);
    }
}
