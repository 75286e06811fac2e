#include "tracks/flight/TCalcVientoDir.h"

#include "drawing/IDC.h"
#include "geo/positions/Distances.h"

namespace {

constexpr double kLongestKept = 18000;  // seconds
constexpr size_t kLeastSamples = 13;
constexpr double kCalm = 0.00001;
constexpr float kFastestCircling = 100;  // m/s; beyond it the receiver has jumped

}  // namespace

void TCalcVientoDir::Recalcula(float speed, float heading, float& wind_speed, float& wind_direction,
                               const TTemps64_UTC& time) {
    if (!std::isfinite(speed + heading) || speed > kFastestCircling) return;
    const vector2D velocity(speed * std::cos(heading), speed * std::sin(heading));
    const std::optional<vector2D> before = std::exchange(previous_, velocity);
    if (!before) return;
    const vector2D chord = velocity - *before, middle = (velocity + *before) / 2;
    const int sector = int(Normaliza_AnguloRad(heading) * kSectors / (2 * M_PI)) % kSectors;
    Keep({velocity, chord.x, chord.y, chord * middle, sector, time});
    const std::optional<vector2D> wind = Centre();
    if (!wind) return;
    wind_speed = float(wind->norma());
    wind_direction = wind_speed > kCalm ? float(wind->Angulo() + M_PI) : 0;
}

void TCalcVientoDir::Keep(const TDatoPuntVel& sample) {
    const auto kept =
        std::remove_if(samples_.begin(), samples_.begin() + count_, [&](const TDatoPuntVel& old) {
            return old.sector == sample.sector || sample.time - old.time > kLongestKept;
        });
    *kept = sample;
    count_ = size_t(kept - samples_.begin()) + 1;
}

// The point nearest to all bisectors, if it lies among the samples.
std::optional<vector2D> TCalcVientoDir::Centre() const {
    if (count_ < kLeastSamples) return {};
    double aa = 0, ab = 0, bb = 0, ac = 0, bc = 0;
    vector2D low = samples_[0].velocity, high = low;
    for (const TDatoPuntVel& s : Samples()) {
        aa += s.a * s.a, ab += s.a * s.b, bb += s.b * s.b, ac += s.a * s.c, bc += s.b * s.c;
        low = {std::min(low.x, s.velocity.x), std::min(low.y, s.velocity.y)};
        high = {std::max(high.x, s.velocity.x), std::max(high.y, s.velocity.y)};
    }
    constexpr double kSingular = 1e-12;
    const double determinant = aa * bb - ab * ab;
    if (determinant <= kSingular * aa * bb) return {};
    const vector2D centre = vector2D(bb * ac - ab * bc, aa * bc - ab * ac) / determinant;
    if (centre.x <= low.x || centre.x >= high.x || centre.y <= low.y || centre.y >= high.y) return {};
    return centre;
}

void TCalcVientoDir::Pinta(IDC& dc, const TPointIG& centre) const {
    constexpr int kPixelsPerSpeed = 10, kWidth = 3, kHead = 8;
    dc.SetPen(TColoresIG::LtRed, kWidth);
    for (const TDatoPuntVel& sample : Samples()) {
        const vector2D arrow = sample.velocity.perpendicular() * kPixelsPerSpeed;
        dc.Flecha(centre, {centre.x + RoundIntI(arrow.x), centre.y + RoundIntI(arrow.y)}, kHead, kHead,
                  false);
    }
}
