// The text forms of times and spans, written and read.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "base/DecimalMark.h"
#include "base/TTemps.h"

namespace {

// The index is the month's number. "NUL" stands for a date without a month: MonthText falls back
// on it, and Lee_Fecha_mmm_aa reads it back as month 0.
constexpr const char* kMonths[] = {"NUL", "JAN", "FEB", "MAR", "APR", "MAY", "JUN",
                                   "JUL", "AUG", "SEP", "OCT", "NOV", "DEC"};

const char* MonthText(int month) { return kMonths[month >= 1 && month <= 12 ? month : 0]; }
int TwoDigits(int year) { return std::abs(year % 100); }
// 0 to 50 become 2000 to 2050, and 51 to 99 become 1951 to 1999. Negative years and those from 100
// on stay as they are.
int WholeYear(int year) { return year < 0 || year >= 100 ? year : year + (year <= 50 ? 2000 : 1900); }

// Chosen parts, joined by ":", the milliseconds after ".".
void WriteTime(DString& t, bool isNegative, long long hours, int minutes, int segs, int millis, bool h,
               bool m, bool s, bool ms) {
    DString part;
    t = isNegative ? "-" : "";
    // Empty until the first wanted part is written, so minutes and seconds alone give "05:09"
    // without a leading ":".
    const char* sep = "";
    const auto put = [&](bool wanted, long long n) {
        if (!wanted) return;
        t << part.Dsprintf("%s%02lld", sep, n);
        sep = ":";
    };
    put(h, hours);
    put(m, minutes);
    put(s, segs);
    if (ms) t << part.Dsprintf(".%03d", millis);
}

// The numbers that a text is made of, each ended by one or more of the separators. -> how many were read
int ReadNumbers(const char* t, const char* seps, double* n, int max) {
    int read = 0;
    while (*t && read < max) {
        while (*t && std::strchr(seps, *t)) ++t;
        const std::size_t length = std::strcspn(t, seps);
        const DString part(t, static_cast<int>(length));
        const char* digit = part.c_str();
        while (*digit == ' ') ++digit;
        // A part must start with a digit after its spaces. Reading therefore ends at "xx" in
        // "2024-xx", at a sign that isn't a separator, and at the empty rest after a trailing
        // separator.
        if (!Disdigit(*digit)) break;
        n[read++] = Datof(digit);
        t += length;
    }
    return read;
}

// Works on doubles, so a huge number is refused before any cast to int. Month lengths aren't
// tested: 31 February passes.
bool IsPossibleDate(double year, double month, double day) {
    return year <= 9999 && month >= 1 && month <= 12 && day >= 1 && day <= 31;
}

}  // namespace

void TDifTemps::A_str_Hora(DString& t, bool h, bool m, bool s, bool ms) const {
    // Infinite and NaN spans count as 0. The cap of 1e15 seconds keeps the milliseconds within
    // 1e18, which a long long can hold.
    const double clean = std::isfinite(segs) ? std::min(std::abs(segs), 1e15) : 0;
    // Rounding once, before the split, lets the carry reach every part: 59.9996 s are 60000 ms and
    // come out as "00:01:00".
    const long long millis = std::llround(clean * 1000);
    const long long total = millis / 1000;
    // Hours aren't wrapped into days, so 90000 s are "25:00:00". The "-" is left out when the span
    // rounds to 0 ms.
    WriteTime(t, segs < 0 && millis > 0, total / 3600, total / 60 % 60, total % 60, millis % 1000, h, m, s,
              ms);
}

void TDifTemps::A_str_Simple(DString& t) const {
    static constexpr struct {
        const char* name;
        double inNext;
    } kUnits[] = {{"s", 60}, {"min", 60}, {"h", 24}, {"d", HUGE_VAL}};
    double v = std::isfinite(segs) ? std::abs(segs) : 0;
    const auto* u = kUnits;
    // Tests the value as rounded to the tenth that will be shown, so 59.96 s become "1 min" and
    // not "60 s". 5400 s pass through 90 min to 1.5 h. The infinite limit of the last unit ends
    // the loop at days.
    for (; std::round(v * 10) >= u->inNext * 10; ++u) v /= u->inNext;
    DString number;
    number.Print_Float_NoZeros(std::round(v * 10) / 10);
    t = segs < 0 ? "-" : "";
    t << WithDecimalMark(number) << " " << u->name;
}

bool TDifTemps::Lee_Hora(const char* t) {
    if (!t) return false;
    while (*t == ' ' || *t == '\t') ++t;
    // Taken off first, because ReadNumbers stops at a part that starts with a sign, and applied to
    // the whole sum later: "-0:30" gives -1800 s.
    const bool isNegative = *t == '-';
    if (*t == '-' || *t == '+') ++t;
    double n[3] = {};
    const int read = ReadNumbers(t, ":", n, 3);
    if (read < 2 || n[1] >= 60 || n[2] >= 60) return false;
    segs = std::floor(n[0]) * 3600 + std::floor(n[1]) * 60 + n[2];
    if (isNegative) segs = -segs;
    return true;
}

void TTemps::A_str_Hora(DString& t, bool h, bool m, bool s, bool ms) const {
    const int whole = static_cast<int>(Segundo);
    // Rounding can give 1000, as with 59.9996 s. Nothing is carried into the seconds here, so 999
    // is the most that is written.
    const int millis =
        std::min(999, static_cast<int>(std::lround((Segundo - static_cast<float>(whole)) * 1000)));
    WriteTime(t, false, Hora, Minuto, whole, millis, h, m, s, ms);
}

void TTemps::A_Str_aaaa_mm_dd(DString& t) const { t.Dsprintf("%d-%02d-%02d", Anyo, Mes, Dia); }
void TTemps::A_Str_aaaammdd(DString& t) const { t.Dsprintf("%04d%02d%02d", Anyo, Mes, Dia); }
void TTemps::A_str_dd_mm_aaaa(DString& t) const { t.Dsprintf("%02d-%02d-%d", Dia, Mes, Anyo); }
void TTemps::A_Str_dd_mmm_aaaa(DString& t) const { t.Dsprintf("%02d-%s-%d", Dia, MonthText(Mes), Anyo); }
void TTemps::A_Str_dd_mmm_aa(DString& t) const {
    t.Dsprintf("%02d-%s-%02d", Dia, MonthText(Mes), TwoDigits(Anyo));
}

void TTemps::A_Str_dd_mm_aa(DString& t, const char* sep) const {
    if (!sep) sep = "";
    t.Dsprintf("%02d%s%02d%s%02d", Dia, sep, Mes, sep, TwoDigits(Anyo));
}

void TTemps::A_str_mm_aa(DString& t, const char* sep) const {
    t.Dsprintf("%02d%s%02d", Mes, sep ? sep : "", TwoDigits(Anyo));
}

void TTemps::A_str_aaaa_mm_dd_hora(DString& t, bool segs) const {
    DString hour;
    // The time needs a string of its own: both writers overwrite their target, so the date goes
    // into `t` first and the time is appended.
    A_str_Hora(hour, true, true, segs, false);
    A_Str_aaaa_mm_dd(t);
    t << " " << hour;
}

void TTemps::A_str_dd_mm_aaaa_hora(DString& t) const {
    DString hour;
    A_str_Hora(hour, true, true, true, false);
    A_str_dd_mm_aaaa(t);
    t << "   " << hour;
}

void TTemps::A_str_dd_mmm_aa__hora(DString& t) const {
    DString hour;
    A_str_Hora(hour, true, true, true, false);
    A_Str_dd_mmm_aa(t);
    t << " " << hour;
}

void TTemps::A_str_dd_mmm_aa__hora_mseg(DString& t) const {
    DString hour;
    A_str_Hora(hour, true, true, true, true);
    A_Str_dd_mmm_aa(t);
    t << " " << hour;
}

void TTemps::A_str_dd_mmm_aaaa__hora(DString& t) const {
    DString hour;
    A_str_Hora(hour, true, true, true, false);
    A_Str_dd_mmm_aaaa(t);
    t << " " << hour;
}

void TTemps::A_Str_ddmmaaaa_hora(DString& t) const {
    DString hour;
    A_str_Hora(hour, true, true, true, false);
    t.Dsprintf("%02d%02d%04d %s", Dia, Mes, Anyo, hour.c_str());
}

void TTemps::A_str_GPX(DString& t) const {
    DString hour;
    A_str_Hora(hour, true, true, true, false);
    A_Str_aaaa_mm_dd(t);
    // "Z" states UTC and no shift is made here, so the object must already hold UTC. The fraction
    // of the second is dropped.
    t << "T" << hour << "Z";
}

// Unlike TDifTemps::Lee_Hora, this needs both colons. Fields are set before the limits are tested,
// so after false they may hold refused values; the callers here read into a temporary object.
bool TTemps::Lee_Hora(const char* t) {
    if (!t) return false;
    const auto skip = [&t] {
        while (*t == ' ' || *t == '\t') ++t;
    };
    skip();
    const bool isNegative = *t == '-';
    if (isNegative) ++t;
    skip();
    const char* min = std::strchr(t, ':');
    const char* sec = min ? std::strchr(min + 1, ':') : nullptr;
    if (!sec) return false;
    const auto whole = [](const char* p, const char* end) {
        return DString(p, static_cast<int>(std::min<std::ptrdiff_t>(5, end - p))).atoi();
    };
    Hora = whole(t, min);
    if (isNegative) Hora = -Hora;
    Minuto = whole(min + 1, sec);
    Segundo = static_cast<float>(Datof(DString(sec + 1, 15)));
    return Hora < 24 && Minuto < 60 && Segundo < 60;
}

bool TTemps::Lee_Fecha_aaaa_mm_dd(const char* t) {
    double n[3];
    // The fields change only after all three numbers are read and pass as a date, so a refused
    // text leaves the object as it was.
    if (!t || ReadNumbers(t, "-/.:", n, 3) < 3 || !IsPossibleDate(n[0], n[1], n[2])) return false;
    Anyo = WholeYear(static_cast<int>(n[0]));
    Mes = static_cast<int>(n[1]);
    Dia = static_cast<int>(n[2]);
    return true;
}

bool TTemps::Lee_Fecha_aaaa_mm_dd_hora(const char* t, const char* seps) {
    // The zeros make the time of day optional: "2024-07-13" alone is midnight. The object is
    // cleared next, so a refused text leaves a default time, not the earlier one.
    double n[6] = {};
    *this = TTemps();
    if (!t || ReadNumbers(t, seps, n, 6) < 3 || !IsPossibleDate(n[0], n[1], n[2])) return false;
    if (n[3] >= 24 || n[4] >= 60 || n[5] > 60) return false;
    *this = TTemps(WholeYear(static_cast<int>(n[0])), static_cast<int>(n[1]), static_cast<int>(n[2]),
                   static_cast<int>(n[3]), static_cast<int>(n[4]), static_cast<float>(n[5]));
    return true;
}

bool TTemps::Lee_Fecha_mm_aa(const char* t) {
    double n[3];
    if (!t || ReadNumbers(t, "-/.", n, 3) < 3) return false;
    // Day first is the rule. The two are swapped only when the second can't be a month: "07/13/24"
    // is 13 July, while "07/08/24" stays 7 August.
    if (n[1] > 12 && n[0] <= 12) std::swap(n[0], n[1]);
    if (!IsPossibleDate(n[2], n[1], n[0])) return false;
    Dia = static_cast<int>(n[0]);
    Mes = static_cast<int>(n[1]);
    Anyo = WholeYear(static_cast<int>(n[2]));
    return true;
}

bool TTemps::Lee_Fecha_mmm_aa(const char* t) {
    // The columns are fixed: day from the first, month from the fourth, year from the eighth.
    // Seven characters keep `t + 7` within the text, at worst on its end.
    if (!t || std::strlen(t) < 7) return false;
    for (int month = 0; month <= 12; ++month) {
        if (Dstrncmpi(t + 3, kMonths[month], 3) != 0) continue;
        Dia = DString(t, 2).atoi();
        Mes = month;
        Anyo = DString(t + 7).atoi();
        // A date without day or month, "00-NUL-0", keeps its year 0 instead of turning into 2000.
        if (Dia > 0 && Mes > 0) Anyo = WholeYear(Anyo);
        return true;
    }
    return false;
}

bool TTemps::Lee_Fecha_mmm_Hora(const char* t) {
    TTemps readTime;
    if (!readTime.Lee_Fecha_mmm_aa(t)) return false;
    // The date was read, so `t` has at least seven characters and the search may start there.
    const char* hour = std::strchr(t + 7, ' ');
    if (!hour || !readTime.Lee_Hora(hour)) return false;
    *this = readTime;
    return true;
}

bool TTemps::Lee_Fecha_X(const char* t) {
    if (!t) return false;
    while (*t == ' ' || *t == '\t') ++t;
    // A letter in the fourth place means "13-JUL-2024". Otherwise a first number above 31 can only
    // be a year, so "24-07-13" is read day first, as 24 July 2013.
    if (std::strlen(t) > 3 && std::isalpha(static_cast<unsigned char>(t[3]))) return Lee_Fecha_mmm_aa(t);
    double first;
    if (ReadNumbers(t, "-/.:", &first, 1) == 1 && first > 31) return Lee_Fecha_aaaa_mm_dd(t);
    return Lee_Fecha_mm_aa(t);
}

DString Set_Temps_GPX(const TTemps& t) {
    DString text;
    t.A_str_GPX(text);
    return text;
}

bool Lee_Temps_GPX(const char* t, TTemps& out) {
    const std::string_view text = t ? t : "", date = text.substr(0, text.find_first_of(" T"));
    if (date.find_first_of("./") != date.npos) {  // the form of somebody's desktop: 13.07.2024 06:01:00
        TTemps own;
        const bool isRead = !text.ends_with('M') && own.Lee_Fecha_X(std::string(date).c_str()) &&
                            own.Lee_Hora(t + date.size());
        return out = isRead ? own : TTemps(), isRead;
    }
    // Some programs write local times with their distance from UTC: 10:00:00+02:00, +0200 or +02.
    const char* hour = t ? std::strchr(t, ':') : nullptr;
    // The search starts at the first ":", because the hyphens of the date would be taken for a
    // sign.
    const char* sign = hour ? std::strpbrk(hour, "+-") : nullptr;
    if (!out.Lee_Fecha_aaaa_mm_dd_hora(DString(t, sign ? static_cast<int>(sign - t) : -1), "TZ:- "))
        return false;
    DString zone(sign);
    // "+0200" gets ":" and "+02" gets ":00" after the hours, so both become "+02:00", which
    // Lee_Hora can read.
    if (sign && zone.strchr(':') < 0) zone.Inserta(zone.strlen() > 3 ? ":" : ":00", 3);
    TDifTemps own;
    // Subtracting gives UTC: 10:00 at +02:00 is 08:00. Without a sign, `zone` is empty, Lee_Hora
    // refuses it and the time stays as read.
    if (own.Lee_Hora(zone)) out -= own;
    return true;
}

void Enum_TimeZone_Names(VectorS<TTimeZonesZKV>& zones) {
    static constexpr struct {
        int minutes;
        bool summerTime;
        const char* places;
    } kAll[] = {
        {-720, false, "Baker Island"},
        {-660, false, "Samoa, Midway"},
        {-600, false, "Hawaii"},
        {-540, true, "Alaska"},
        {-480, true, "Los Angeles, Vancouver"},
        {-420, true, "Denver, Edmonton"},
        {-360, true, "Chicago, Mexico City"},
        {-300, true, "New York, Toronto, Lima"},
        {-270, false, "Caracas"},
        {-240, true, "Halifax, Santiago"},
        {-210, true, "Newfoundland"},
        {-180, false, "Buenos Aires, Brasilia"},
        {-120, false, "South Georgia"},
        {-60, true, "Azores"},
        {0, true, "London, Lisbon, Canary Islands"},
        {60, true, "Madrid, Paris, Berlin, Rome"},
        {120, true, "Athens, Helsinki, Cairo"},
        {180, false, "Moscow, Istanbul, Nairobi"},
        {210, false, "Tehran"},
        {240, false, "Dubai, Baku"},
        {270, false, "Kabul"},
        {300, false, "Karachi, Tashkent"},
        {330, false, "New Delhi, Colombo"},
        {345, false, "Kathmandu"},
        {360, false, "Dhaka, Almaty"},
        {390, false, "Yangon"},
        {420, false, "Bangkok, Jakarta"},
        {480, false, "Beijing, Singapore, Perth"},
        {540, false, "Tokyo, Seoul"},
        {570, true, "Adelaide, Darwin"},
        {600, true, "Sydney, Brisbane"},
        {630, true, "Lord Howe Island"},
        {660, false, "Solomon Islands"},
        {720, true, "Auckland, Fiji"},
        {780, false, "Tonga"},
    };
    zones.Vacia();
    for (const auto& z : kAll) {
        // The sign is printed on its own, so the split needs the absolute value: -210 gives 3 and
        // 30, shown as "(UTC-03:30)", while secondsEast is -12600.
        const int m = std::abs(z.minutes);
        TTimeZonesZKV zone;
        zone.nombre.Dsprintf("(UTC%c%02d:%02d) %s", z.minutes < 0 ? '-' : '+', m / 60, m % 60, z.places);
        zone.secondsEast = z.minutes * 60;
        zone.summerTime = z.summerTime;
        zones.Anyade(zone);
    }
}
