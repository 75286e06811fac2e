#include "tracks/flight/TCalcVientoDir.h"

#include "drawing/IDC.h"
#include "geo/positions/Distances.h"

namespace {

constexpr double kLongestKept = 18000;  // seconds
constexpr size_t kLeastSamples = 13;
constexpr double kCalm = 0.00001;
constexpr float kFastestCircling = 100;          // m/s; beyond it the receiver has jumped
constexpr double kSlowestTurn = 5 * M_PI / 180;  // in a second
constexpr double kLeastTurned = 1.5 * M_PI;

}  // namespace

void TCalcVientoDir::Recalcula(float speed, float heading, float& wind_speed, float& wind_direction,
                               const TTemps64_UTC& time) {
    if (!std::isfinite(speed + heading) || speed > kFastestCircling) return;
    const vector2D velocity(speed * std::cos(heading), speed * std::sin(heading));
    const bool turns = Turns(heading, time);
    if (!std::exchange(begun_, true) || !turns) return;  // a receiver's first velocity may be anything
    const int sector = int(Normaliza_AnguloRad(heading) * kSectors / (2 * M_PI)) % kSectors;
    Keep({velocity, sector, time});
    const std::optional<vector2D> wind = std::abs(turned_) >= kLeastTurned ? Centre() : std::nullopt;
    if (!wind) return;
    wind_speed = float(wind->norma());
    wind_direction = wind_speed > kCalm ? float(wind->Angulo() + M_PI) : 0;
}

bool TCalcVientoDir::Turns(float heading, const TTemps64_UTC& time) {
    const double turn = Diferencia_Rumbos(std::exchange(heading_, heading), heading);
    const double seconds = time - std::exchange(time_, time);
    const bool turns = std::abs(turn) > kSlowestTurn * std::max(seconds, 0.0);
    turned_ = !turns ? 0 : turn * turned_ < 0 ? turn : turned_ + turn;
    return turns;
}

void TCalcVientoDir::Keep(const TDatoPuntVel& sample) {
    const auto kept =
        std::remove_if(samples_.begin(), samples_.begin() + count_, [&](const TDatoPuntVel& old) {
            return old.sector == sample.sector || sample.time - old.time > kLongestKept;
        });
    *kept = sample;
    count_ = size_t(kept - samples_.begin()) + 1;
}

// Of the circle that fits the velocities best, if it lies among them.
std::optional<vector2D> TCalcVientoDir::Centre() const {
    if (count_ < kLeastSamples) return {};
    // The sums are taken from one of the velocities, for their accuracy.
    const vector2D origin = samples_[0].velocity;
    double x = 0, y = 0, xx = 0, xy = 0, yy = 0, xq = 0, yq = 0;
    for (const TDatoPuntVel& s : Samples()) {
        const vector2D v = s.velocity - origin;
        const double vxx = v.x * v.x, vyy = v.y * v.y, square = vxx + vyy;
        x += v.x, y += v.y, xx += vxx, xy += v.x * v.y, yy += vyy;
        xq += v.x * square, yq += v.y * square;
    }
    const double share = 1.0 / double(count_), q = xx + yy;
    xx -= x * x * share, xy -= x * y * share, yy -= y * y * share;
    xq -= x * q * share, yq -= y * q * share;
    constexpr double kSingular = 1e-12;
    const double determinant = xx * yy - xy * xy;
    if (determinant <= kSingular * xx * yy) return {};
    const vector2D centre = origin + vector2D(yy * xq - xy * yq, xx * yq - xy * xq) / (2 * determinant);
    const auto any = [&](auto where) {
        return std::ranges::any_of(Samples(), where, &TDatoPuntVel::velocity);
    };
    const bool among = any([&](const vector2D& v) { return v.x < centre.x; }) &&
                       any([&](const vector2D& v) { return v.x > centre.x; }) &&
                       any([&](const vector2D& v) { return v.y < centre.y; }) &&
                       any([&](const vector2D& v) { return v.y > centre.y; });
    return among ? std::optional(centre) : std::nullopt;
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
