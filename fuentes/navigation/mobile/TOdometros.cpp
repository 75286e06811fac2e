/*
 * Counts distance, climb, energy and CO2 for a mobile, with a clock for the whole time and one for
 * the time in motion beside each sum. `StartCronos` opens a fix and settles its time, then `Incre`
 * hands the step to the counters. A step refused because the speed was too low is held back, and a
 * further `StartCronos` with `Way::Known` can still count it, so `Incre` has to come between the
 * two. Kept counters are read from the settings by `Init` and written back by `Guarda`.
 */
#include "navigation/mobile/TOdometros.h"

#include "navigation/LiveModes.h"
#include "settings/TConfig.h"

namespace {

constexpr double kSaveEvery = 5000, kSaveCo2Every = 1;
constexpr double kLeastRunForSpeed = 10;

// Null for the other kinds, whose values are stored only in the joined list.
TfloatConfig* TotalOf(ETiposOdometro kind) {
    auto& live = Config->TiempoReal;
    return kind == ODO_Total    ? &live.Total_Odometer
           : kind == ODO_TotalB ? &live.Total_Odometro_B
           : kind == ODO_Co2    ? &live.Counter_CO2
                                : nullptr;
}

bool IsMoving(float speed) { return speed >= Config->TiempoReal.MinSpeed_Moving2; }

// In kilograms: 5000 m at 120 g/km give 5000 * 120 / 1e6 = 0.6.
double Co2Of(double metres) {
    const auto& live = Config->TiempoReal;
    return live.Vehicle_Type < VEHICLE_Car ? 0 : metres * live.Comsumo_CO2_g_per_km / 1e6;
}

// A stored value that isn't finite would stay in every later sum, so it is read as 0.
double Finite(const char* text) {
    const double number = Datof(text);
    return std::isfinite(number) ? number : 0;
}

}  // namespace

void TOdometro::Init(ETiposOdometro kind, bool kept, const char* entry) {
    *this = {};
    kind_ = kind, kept_ = kept;
    // Value, total and moving time in milliseconds: "1500,60000,45000" gives 1500, 60 s and 45 s.
    // With fewer parts everything stays at zero.
    if (const TPalabrasStr parts(static_cast<const DString&>(entry), ","); parts.Numero >= 3) {
        value = run = Finite(parts[0]);
        total.before = Finite(parts[1]) / 1000;
        moving.before = Finite(parts[2]) / 1000;
    }
    // The setting overrides the list's value, but `run` keeps the one from the list.
    if (const TfloatConfig* setting = kept ? TotalOf(kind) : nullptr) value = *setting;
    saved_ = value;
}

void TOdometro::Guarda() {
    saved_ = value;
    if (TfloatConfig* setting = kept_ ? TotalOf(kind_) : nullptr) *setting = float(value);
}

bool TOdometro::CountsClimb() const {
    return kind_ == ODO_Climb || kind_ == ODO_Descent || kind_ == ODO_SectionClimb ||
           kind_ == ODO_SectionDescent;
}

// What is counted of a step upwards; for a descent the caller turns it round. A climb counts once it can be
// told from noise, as in the figures of a track.
double TOdometro::SettledClimb(double climb, double seconds, double distance) {
    const double noise = Config->Tracks.Minumum_Altitude_Acumulation;
    climbs_.Step(climb, seconds, distance, noise);
    const double total = climbs_.Total(noise), before = counted_;
    // The highest total so far, so that a step is never negative: totals of 10, 8 and 12 return
    // 10, 0 and 2.
    counted_ = std::max(counted_, total);
    pending_ = std::max(total + climbs_.Pending(noise) - counted_, 0.0);
    return counted_ - before;
}

void TOdometro::Incre(double distance, double climb, double seconds, float speed, double energy) {
    total.watch.Start();
    IsMoving(speed) ? moving.watch.Start() : moving.watch.Stop();
    // Climb counters go on at low speed, so their filter sees each change of height.
    if (!CountsClimb() && !IsMoving(speed)) return;

    const bool co2 = kind_ == ODO_Co2 || kind_ == ODO_Co2B;
    double step = distance;
    if (CountsClimb())
        step = SettledClimb(kind_ == ODO_Descent || kind_ == ODO_SectionDescent ? -climb : climb, seconds,
                            distance);
    if (kind_ == ODO_Energy || kind_ == ODO_EnergyB || kind_ == ODO_AveragePower) step = energy;
    if (co2) step = Co2Of(distance);
    if (!std::isfinite(step)) return;

    run += step;
    value += countingDown ? -step : step;
    // By absolute difference, because `value` falls while counting down.
    if (std::abs(saved_ - value) > (co2 ? kSaveCo2Every : kSaveEvery)) Guarda();
}

void TOdometro::Show(const JourneyTotals& journey) {
    switch (kind_) {
        case ODO_Climb:
        case ODO_SectionClimb:
            run = journey.climb;
            break;
        case ODO_Descent:
        case ODO_SectionDescent:
            run = journey.descent;
            break;
        case ODO_Energy:
        case ODO_EnergyB:
        case ODO_AveragePower:
            run = journey.joules;
            break;
        case ODO_Co2:
        case ODO_Co2B:
            run = Co2Of(journey.metres);
            break;
        default:
            run = journey.metres;
    }
    value = run;
    total = {.watch = TCronometro(), .before = journey.seconds};
    moving = {.watch = TCronometro(), .before = journey.moving};
}

void TOdometro::Reset(double unit, int timeUnitMs) {
    // With a unit of 1000, a run of 2300 keeps 300, and `value` is moved back by 2000.
    if (unit > 0) {
        const double whole = std::floor(std::abs(run) / unit) * unit;
        value += countingDown ? whole : -whole;
        run -= whole;
    } else {
        value = run = 0;
    }
    climbs_ = {}, counted_ = pending_ = 0;
    // 75 s with a time unit of 60000 ms leave 15 s. The moving time begins at zero in either case.
    total = {.watch = TCronometro(),
             .before = timeUnitMs > 0 ? std::fmod(total.Seconds(), timeUnitMs / 1000.0) : 0};
    moving = Clock();
    countingDown = false;
    Guarda();
}

// Includes the climb that is still pending, which `run`, and so `Speed`, leaves out.
double TOdometro::GetValue() const {
    if (!CountsClimb()) return value;
    return countingDown ? value + pending_ : std::max(value + pending_, 0.0);
}

double TOdometro::Speed(bool whileMoving) const {
    const double seconds = whileMoving ? moving.Seconds() : KnownSeconds();
    return run < kLeastRunForSpeed || seconds < 1 ? 0 : run / seconds;
}

void TOdometros::Init(bool readStored) {
    const DString list = kept_ && readStored ? Config->TiempoReal.Append_Odometros.d_str() : DString();
    // Entries are matched by position, in the order of the enum that `Guarda` writes.
    const TPalabrasStr entries(list, ";", -1, true);
    for (int kind = 0; kind < ODO_Count; kind++) all_[kind].Init(ETiposOdometro(kind), kept_, entries[kind]);
}

void TOdometros::Guarda() {
    if (!kept_) return;
    DString list;
    for (TOdometro& odometer : all_) {
        odometer.Guarda();
        list << odometer.GetValue() << "," << odometer.total.Seconds() * 1000 << ","
             << odometer.moving.Seconds() * 1000 << ";";
    }
    Config->TiempoReal.Append_Odometros = list;
}

void TOdometros::Incre(double distance, double climb, double seconds, float speed, double energy) {
    for (TOdometro& odometer : all_) odometer.Incre(distance, climb, seconds, speed, energy);
    // Only the latest refused step is held, not a sum of them.
    if (!IsMoving(speed)) uncountedMetres_ = distance, uncountedJoules_ = energy;
}

void TOdometros::Show(const JourneyTotals& journey, const JourneyTotals& section) {
    for (int kind = 0; kind < ODO_Count; kind++) all_[kind].Show(kind < ODO_Section ? journey : section);
}

// Many receivers tell the place first, and then the speed there.
void TOdometros::StartCronos(float speed, Way way) {
    constexpr double kLongestSilence = 3;  // then nobody knows whether he still moves
    if (way != Way::Known) {
        seconds_ = way == Way::Rested ? 0 : sinceLastFix_.TiempoPasado();
        sinceLastFix_ = TCronometro(true);
        counted_ = false, uncountedMetres_ = uncountedJoules_ = 0;
    }
    const bool moving = IsMoving(speed);
    // `counted_` and the exchange let a fix count once, however many sentences it has. If the
    // place comes 2 s after the last fix with speed 0 and a step of 30 m, a following speed of 5
    // m/s, if that counts as moving, adds those 2 s and 30 m.
    const double seconds = moving && !counted_ ? seconds_ : 0,
                 metres = moving ? std::exchange(uncountedMetres_, 0) : 0;
    counted_ |= moving;
    const TCronometro fromNowOn(moving);
    for (TOdometro& odometer : all_) {
        odometer.total.watch.Start();
        // What the old watch ran since the last fix is dropped, as it was only provisional and
        // `seconds` replaces it. The moving time can't exceed the total.
        odometer.moving = {.watch = fromNowOn,
                           .before = std::min(odometer.moving.before + seconds, odometer.total.Seconds()),
                           .longest = kLongestSilence};
        odometer.sinceFix = sinceLastFix_;
        // Climb counters took their step in `Incre` already, even at low speed.
        if (metres > 0 && !odometer.CountsClimb()) odometer.Incre(metres, 0, 0, speed, uncountedJoules_);
    }
}

// A silence at the end belongs to no journey.
void TOdometros::StopCronos() {
    for (TOdometro& odometer : all_) {
        // `KnownSeconds` needs the old `moving.longest` and `sinceFix`, so this comes before they
        // are replaced. With the last fix 10 s ago and a limit of 3 s, 7 s come off the total.
        odometer.total = {.watch = TCronometro(), .before = odometer.KnownSeconds()};
        odometer.moving = {.watch = TCronometro(), .before = odometer.moving.Seconds()};
        odometer.sinceFix = TCronometro();
    }
    sinceLastFix_ = TCronometro();
    counted_ = false, seconds_ = 0;
}
