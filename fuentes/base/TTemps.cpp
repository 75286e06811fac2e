/*
 * Converts between calendar fields and seconds since 1970, shifts times between UTC and local
 * time, and measures elapsed time. Segs1970 and SetSegs1970 are the hub: adding a span, carrying
 * overflowing fields and the Pascal day count all pass through them. Differences are UTC minus
 * local, so they are subtracted on the way to local time and added on the way to UTC. Dated times
 * ask the system for the offset at their own moment, while undated ones share hora_local_global,
 * which Calcula_Hora_Local refreshes.
 */
#include "base/TTemps.h"

#include <time.h>

#include <chrono>
#include <cmath>
#include <tuple>

namespace {

constexpr double kSecondsPerDay = 86400;
constexpr double kSecondsWithoutDate = 268435455;  // between an empty time and a real one
constexpr double kPascalDays1970 = 25569;          // from 30 December 1899 to 1 January 1970

// Days from 1 January 1970. Months and days may lie beyond their range.
int DaysSince1970(int fullYear, int month, int day) {
    using namespace std::chrono;
    // Whole months are added to 1 January and the day comes last, so 2024, month 14, day 31 is 1
    // February 2025 plus 30 days: 3 March 2025.
    const auto first = year{fullYear} / January / 1 + months{month - 1};
    return sys_days{first}.time_since_epoch().count() + day - 1;
}

double NowSince1970() {
    timespec t;
    clock_gettime(CLOCK_REALTIME, &t);
    return t.tv_sec + t.tv_nsec * 1e-9;
}

// Setting the computer's clock doesn't move this one; its readings mean something only when
// subtracted from each other.
double Clock() {
    timespec t;
    clock_gettime(CLOCK_MONOTONIC, &t);
    return t.tv_sec + t.tv_nsec * 1e-9;
}

double OffsetAt(double utc) {
    const auto t = time_t(utc);
    tm local;
    return localtime_r(&t, &local) ? double(-local.tm_gmtoff) : 0;
}

double LocalOffset() {
    tzset();  // else the zone stays the one that the program started with
    return OffsetAt(double(time(nullptr)));
}

// Today's for a time of day without a date.
TDifTemps DifferenceAt(double utc) {
    // With all date fields zero the seconds fall near the year -1, far below this limit. Times
    // within 1970 count as undated too.
    constexpr double kFirstDate = 365 * kSecondsPerDay;
    return utc >= kFirstDate ? TDifTemps(OffsetAt(utc)) : hora_local_global;
}

}  // namespace

// Elements compute local times while the program's other globals are built.
__attribute__((init_priority(200))) TDifTemps hora_local_global = LocalOffset();

void Calcula_Hora_Local() { hora_local_global = LocalOffset(); }
void Get_HoraLocal_Data(TDifTemps& difference, bool&) { difference = hora_local_global; }
void Set_HoraLocal_Dif(const TDifTemps&) {}
void Set_HoraLocal_Verano() {}

TTemps64_UTC::TTemps64_UTC(const TTemps& utc) : segs(utc.Segs1970()) {}
void TTemps64_UTC::Set_Ahora() { segs = NowSince1970(); }

TTemps::TTemps(int fullYear, int month, int day, int h, int m, float s)
    : Dia(day), Mes(month), Anyo(fullYear), Hora(h), Minuto(m), Segundo(s) {
    // With year, month and day all 0 the year stays 0, which keeps a bare time of day undated;
    // year 0 with a month becomes 2000.
    if (fullYear >= 0 && fullYear < 100 && (fullYear || month || day)) Anyo += fullYear >= 50 ? 1900 : 2000;
}

TTemps::TTemps(double segs1970) { SetSegs1970(segs1970); }

TTemps::TTemps(const TTemps64_UTC& t) {
    // 0 seconds stands for the empty time here, whereas SetSegs1970(0) would fill in 1 January
    // 1970.
    if (t.segs != 0) SetSegs1970(t.segs);
}

std::partial_ordering TTemps::operator<=>(const TTemps& t) const {
    return std::tie(Anyo, Mes, Dia, Hora, Minuto, Segundo) <=>
           std::tie(t.Anyo, t.Mes, t.Dia, t.Hora, t.Minuto, t.Segundo);
}

TTemps& TTemps::operator+=(const TDifTemps& d) {
    if (!Es_NULL()) SetSegs1970(Segs1970() + d.segs);
    return *this;
}

TTemps& TTemps::operator-=(const TDifTemps& d) { return *this += TDifTemps(-d.segs); }

bool TTemps::Es_NULL() const { return *this == TTemps(); }

bool TTemps::Es_Valido() const {
    return Hora >= 0 && Hora <= 23 && Minuto >= 0 && Minuto <= 59 && Segundo >= 0 && Segundo <= 60 &&
           Dia >= 1 && Dia <= 31 && Mes >= 1 && Mes <= 12 && Anyo >= 1971 && Anyo <= 9998;
}

double TTemps::Segs1970() const {
    if (Es_NULL()) return 0;
    return DaysSince1970(Anyo, Mes, Dia) * kSecondsPerDay + Hora * 3600.0 + Minuto * 60.0 + Segundo;
}

double TTemps::SegsTot() const { return Segs1970(); }

void TTemps::SetSegs1970(double segs) {
    constexpr double kLimit = 20000 * 366 * kSecondsPerDay;
    // Written as a negated "less than" so that NaN also ends up as the empty time. The limit keeps
    // the day count within an int and the year within what chrono can hold.
    if (!(std::abs(segs) < kLimit)) {
        *this = TTemps();
        return;
    }
    using namespace std::chrono;
    // Rounding down, not towards zero, keeps times before 1970 right: -1.5 gives whole second -2,
    // day -1 and rest 86398, which is 31 December 1969 23:59:58.5.
    const double wholeSeconds = std::floor(segs);
    const double dayCount = std::floor(wholeSeconds / kSecondsPerDay);
    const int rest = static_cast<int>(wholeSeconds - dayCount * kSecondsPerDay);
    const year_month_day date{sys_days{days{static_cast<int>(dayCount)}}};
    Dia = static_cast<int>(static_cast<unsigned>(date.day()));
    Mes = static_cast<int>(static_cast<unsigned>(date.month()));
    Anyo = static_cast<int>(date.year());
    Hora = rest / 3600;
    Minuto = rest / 60 % 60;
    Segundo = static_cast<float>(rest % 60 + (segs - wholeSeconds));
    if (Segundo >= 60) Segundo = std::nextafter(60.0f, 0.0f);  // 59.9999999 as a float
}

bool TTemps::Get_Temps_Pascal(double& dayCount) const {
    if (Es_NULL()) return false;
    // Noon on 5 March 2024 is day 19787.5 since 1970, so 45356.5 here.
    dayCount = Segs1970() / kSecondsPerDay + kPascalDays1970;
    return true;
}

void TTemps::Set_Temps_Pascal(double dayCount) {
    // Such a number holds a time to some microseconds: 08:05:09 must not come back as 08:05:08.9999994.
    SetSegs1970(std::round((dayCount - kPascalDays1970) * kSecondsPerDay * 1e4) / 1e4);
}

void TTemps::Set_Ahora() {
    const time_t t = time(nullptr);
    tm local;
    if (!localtime_r(&t, &local)) return SetSegs1970(double(t));
    *this = TTemps(local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min,
                   static_cast<float>(local.tm_sec));
}

void TTemps::Set_Fecha(const TTemps& date) {
    Dia = date.Dia;
    Mes = date.Mes;
    Anyo = date.Anyo;
}

void TTemps::Set_Hora(const TTemps& hour) {
    Hora = hour.Hora;
    Minuto = hour.Minuto;
    Segundo = hour.Segundo;
}

void TTemps::Normalizate() {
    // An empty time counts as 0 seconds, so without this test it would turn into 1 January 1970.
    if (!Es_NULL()) SetSegs1970(Segs1970());
}

int TTemps::Dia_Semana() const {
    const int dayCount = DaysSince1970(Anyo, Mes, Dia);  // day 0 was a Thursday
    // Day 0 gives 3 + 1 = 4, Thursday. The second remainder is for days before 1970, where the
    // first may be negative: day -4 gives -1, then 6, then 7, Sunday.
    return ((dayCount + 3) % 7 + 7) % 7 + 1;
}

int TTemps::Dias_del_Mes(int month, int fullYear) {
    static constexpr int kDays[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    if (month < 1 || month > 12) return -1;
    return month == 2 && fullYear % 4 == 0 ? 29 : kDays[month - 1];
}

void TTemps::SetInicioIntervalo(EIntervalosTemps i) {
    const int passedDays = i == IT_Week ? Dia_Semana() - 1 : 0;
    if (i == IT_Year) Mes = 1;
    if (i == IT_Year || i == IT_Month) Dia = 1;
    Set_Hora(TTemps());
    // Going through seconds lets the week start in the month before: Friday 1 March 2024 goes back
    // 4 days to 26 February.
    if (passedDays) *this -= passedDays * kSecondsPerDay;
}

void TTemps::IncreIntervalo(EIntervalosTemps i) {
    switch (i) {
        case IT_Day:
            *this += kSecondsPerDay;
            return;
        case IT_Week:
            *this += 7 * kSecondsPerDay;
            return;
        case IT_Month:
            if (++Mes > 12) {
                Mes = 1;
                ++Anyo;
            }
            break;
        case IT_Year:
            ++Anyo;
            break;
    }
    // Only months and years get here; days and weeks have already carried over. 31 January 2024
    // becomes 29 February, and the next step gives 29 March, not the 31st.
    Dia = std::min(Dia, Dias_del_Mes(Mes, Anyo));
}

TDifTemps TimeDifference(const TTemps& a, const TTemps& b) {
    if (a.Es_NULL() && b.Es_NULL()) return 0;
    if (a.Es_NULL()) return -kSecondsWithoutDate;
    if (b.Es_NULL()) return kSecondsWithoutDate;
    return a.Segs1970() - b.Segs1970();
}

void TTempsUTC::Set_Ahora() { SetSegs1970(NowSince1970()); }

bool TTempsUTC::Set_Hora_PC() {
    // The year is at least 1971 from here on, so the seconds are positive and the cast below cuts
    // just as floor does.
    if (!Es_Valido()) return false;
    const double segs = Segs1970();
    timespec t;
    t.tv_sec = static_cast<time_t>(segs);
    t.tv_nsec = static_cast<long>((segs - std::floor(segs)) * 1e9);
    return clock_settime(CLOCK_REALTIME, &t) == 0;
}

TTempsLocal::TTempsLocal(const TTempsUTC& utc, const TDifTemps& difference) : TTemps(utc) {
    *this -= difference;
}
TTempsLocal::TTempsLocal(const TTempsUTC& utc) : TTempsLocal(utc, DifferenceAt(utc.Segs1970())) {}
TTempsLocal::TTempsLocal(const TTemps64_UTC& utc, const TDifTemps& difference) : TTemps(utc) {
    *this -= difference;
}
TTempsLocal::TTempsLocal(const TTemps64_UTC& utc) : TTempsLocal(utc, DifferenceAt(utc.segs)) {}

bool TTempsLocal::Es_Hoy() const {
    TTemps now;
    // A plain TTemps takes the local clock; the Set_Ahora of TTempsUTC would give UTC fields.
    now.Set_Ahora();
    return Mismo_Dia(*this, now);
}

void Pasa_a_Local(const TTemps& utc, TTemps& local, const TDifTemps& difference) { local = utc - difference; }
void Pasa_a_Local(const TTemps& utc, TTemps& local) {
    Pasa_a_Local(utc, local, DifferenceAt(utc.Segs1970()));
}
void Pasa_a_UTC(const TTemps& local, TTemps& utc, const TDifTemps& difference) { utc = local + difference; }
void Pasa_a_UTC(const TTemps& local, TTemps& utc) {
    const double seconds = local.Segs1970();
    // The offset depends on the UTC moment, which isn't known yet, so a first guess finds it.
    // Where summer time moves the offset from one to two hours east at 01:00 UTC, local 01:30 that
    // day is first guessed as 23:30 UTC; the offset there is one hour, giving the right 00:30.
    Pasa_a_UTC(local, utc, DifferenceAt(seconds + OffsetAt(seconds)));
}
bool Mismo_Dia(const TTemps& a, const TTemps& b) {
    return a.Dia == b.Dia && a.Mes == b.Mes && a.Anyo == b.Anyo;
}

void TIntervalTemps::Incrementa(const TTemps& t) {
    if (ini.Es_NULL() || t < ini) ini = t;
    if (fin.Es_NULL() || t > fin) fin = t;
}

void TIntervalTempsUTC::ModificaIntervalo(const TTemps64_UTC& t) {
    // Tested once, before ini changes: for a first time of -5, a second test would no longer see a
    // blank interval and would leave fin at 0.
    const bool blank = ini == 0 && fin == 0;
    if (blank || t < ini) ini = t;
    if (blank || t > fin) fin = t;
}

// Holds nothing while ini lies after fin; Normalizate puts them in order.
bool TIntervalTempsUTC::Pertenece(const TTemps64_UTC& t) const { return ini <= t && t <= fin; }

TIntervalTempsUTC& TIntervalTempsUTC::Normalizate() {
    if (fin < ini) std::swap(ini, fin);
    return *this;
}

TCronometro::TCronometro(bool start, bool restart) : restart_(restart) {
    if (start) Start();
}

void TCronometro::Start() {
    if (start_ < 0 || restart_) start_ = Clock();
}

void TCronometro::Stop() {
    // The total must be taken before start_ is cleared, since TiempoPasado reads it. A second Stop
    // adds nothing.
    total_ = TiempoPasado();
    start_ = -1;
}

void TCronometro::Reset() {
    total_ = 0;
    start_ = -1;
}

double TCronometro::TiempoPasado() const { return total_ + (start_ < 0 ? 0 : Clock() - start_); }
float TCronometro::TiempoPasadoMs() const { return static_cast<float>(TiempoPasado() * 1000); }
