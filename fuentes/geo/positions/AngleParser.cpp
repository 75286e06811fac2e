/*
 * Turns texts into signed degrees, south and west negative. Free text first passes through
 * PlainSigns; LeeEx then collects the numbers of each coordinate and lets Sum add them up, while
 * Lee_Coord reads a single coordinate that must carry its quadrant letter. Lee_GGMMSS takes
 * degrees, minutes and seconds from separate fields and reads them according to the global mode in
 * GeoHooks. The IGC and APRS readers rely on a fixed layout instead.
 */
#include <algorithm>
#include <optional>
#include <vector>

#include "base/DString.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/GeoHooks.h"
#include "geo/math/Rounding.h"
#include "geo/positions/TPuntoGrados.h"

// Reads the angle texts that people type and paste, and those of IGC and APRS files.

namespace {

// Points may part degrees, minutes and seconds, as in 42.35.10, or the minutes from their fraction,
// too: 42.35.166.
void PartByBlanks(DString& t) {
    const auto isOfNumber = [](char c) { return Disdigit(c) || c == '.'; };
    for (int i = 0; i < t.strlen(); i++) {
        const int from = i;
        std::vector<int> points;
        for (; isOfNumber(t[i]); i++)
            if (t[i] == '.') points.push_back(i);
        // Just two points, the first behind a digit, mark such a group; 41.5 has one point and
        // stays as it is.
        if (points.size() != 2 || points[0] == from) continue;
        const int minutes = points[1] - points[0] - 1, rest = i - points[1] - 1;
        if (minutes < 1 || minutes > 2 || rest < 2 || rest > 3) continue;
        t[points[0]] = ' ';
        // Two digits at the end are seconds, so 42.35.10 becomes 42 35 10. Three are a fraction of
        // the minutes, so 42.35.166 becomes 42 35.166.
        if (rest == 2) t[points[1]] = ' ';
    }
}

// Every way to write the signs, in UTF-8 and in the 8-bit page, becomes 0xB0, ' or ", and the blanks and the
// minus of typesetters and web pages plain ones.
DString PlainSigns(const char* text) {
    DString t(text);
    // The order counts. Two-byte forms come before their single last byte, or a stray \xC2 would
    // stay behind, and '' comes after the forms that turn into ', so that two single primes also
    // end as ".
    static constexpr const char* kForms[][2] = {
        {"\xC2\xBA", "\xB0"},  {"\xC2\xB0", "\xB0"},   {"\xE2\x80\xB2", "'"}, {"\xE2\x80\xB3", "\""},
        {"\xC2\xB4", "'"},     {"\xBA", "\xB0"},       {"\xB4", "'"},         {"`", "'"},
        {"\xE2\x80\x99", "'"}, {"\xE2\x80\x9D", "\""}, {"''", "\""},          {"\u00A0", " "},
        {"\u202F", " "},       {"\u2009", " "},        {"\u2212", "-"},
    };
    for (auto& [form, sign] : kForms) t.Sustituye(form, sign);
    PartByBlanks(t);
    return t;
}

double DegreesMinSec(const char* degrees, double minutes, double seconds, bool comma) {
    // Minutes and seconds are added to the size of the degrees and the sign is put back last: -5
    // and 30 give -5.5, not -4.5. A fraction in the degrees is dropped.
    double g = Datof(degrees, comma), whole = TruncInt(std::fabs(g));
    return std::copysign(whole + minutes / 60 + seconds / 3600, g);
}

// A number of a free text and what stands behind it: 0 degrees, 1 minutes, 2 seconds.
struct Numero {
    double value;
    // Empty if no sign followed; Sum then goes by the position of the number.
    std::optional<int> unit;
};

// One coordinate without its sign. A number that has no unit is the next smaller one after
// the number before it, degrees at first. `isLast`: an altitude may stand behind it.
std::optional<double> Sum(const std::vector<Numero>& numbers, bool isLast) {
    constexpr int kSixty = 60;
    double sum = 0;
    int next = 0;
    bool whole = true;
    for (const Numero& n : numbers) {
        int unit = n.unit.value_or(next);
        // Nothing smaller may follow a number with a fraction, and minutes or seconds stay below
        // 60.
        if (!whole || (unit > 0 && std::fabs(n.value) >= kSixty)) {
            // In N41.5 E2.1 350 the 350 comes after a fraction and has no unit, so it is taken for
            // the altitude and the longitude stays 2.1.
            if (isLast && !n.unit) break;
            return std::nullopt;
        }
        whole = n.value == std::trunc(n.value);
        // Refuses a fourth number, units that repeat or go back up, and a coordinate that starts
        // with minutes or seconds. Degrees followed directly by seconds pass.
        if (unit > 2 || unit < next || (next == 0 && unit > 0)) return std::nullopt;
        sum += std::fabs(n.value) / (unit == 0 ? 1 : unit == 1 ? 60 : 3600);
        next = unit + 1;
    }
    return numbers.empty() ? std::nullopt : std::optional(sum);
}

bool IsLetter(char c) {
    // Bytes from 0x80 up count as letters so that accented words hold together. The degree sign is
    // left out because LeeEx must see it as a unit.
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') ||
           (static_cast<unsigned char>(c) >= 0x80 && c != '\xB0');
}

}  // namespace

bool Verifica_Valor60(double value, DString& error) {
    // 60 itself passes, unlike in Sum.
    if (value >= 0 && value <= 60) return true;
    error = PtrIdiomaDef->DudazUZI[115];  // "Minutes and seconds must lie between 0 and 60"
    return false;
}

int StrTokenType(char c) {
    if (Disdigit(c) || c == ',' || c == '.') return 1;
    // The test of c comes first because strchr also finds the closing zero, which would then count
    // as a quadrant letter.
    return c && std::strchr("NSEWnsew", c) ? 2 : 3;
}

bool TPuntoGrados::Lee_X_Y(const char* a, const char* b, DString& error) {
    for (const char* text : {a, b}) {
        bool isLatitude;
        double value;
        // The quadrant letter decides which field a text fills, so longitude and latitude may come
        // in either order.
        if (!Lee_Coord(text, isLatitude, value, error)) return false;
        (isLatitude ? y : x) = value;
    }
    return true;
}

bool TPuntoGrados::Lee_Coord(const char* text, bool& isLatitude, double& value, DString& error) {
    DString t = PlainSigns(text);
    t.Saca_Espacios_AntesDespues();
    // Only ASCII letters change; clearing bit 0x20 makes them capitals for the searches below.
    for (int i = 0; t[i]; i++)
        if (t[i] >= 'a' && t[i] <= 'z') t[i] &= ~0x20;
    if (t.strchrs(0, "WENS") < 0) {
        // "NO quadrant letter found: (N,S,E,W)"
        error = PtrIdiomaDef->DudazUZI[24243];
        return false;
    }
    if (t.strchrs(0, "0123456789") < 0) {
        // "No number found in the coordinate"
        error = PtrIdiomaDef->DudazUZI[24244];
        return false;
    }
    bool latitude = t.strchrs(0, "NS") >= 0, isNegative = t.strchrs(0, "SW") >= 0,
         grads = t.strstr("GR") >= 0;
    double v;
    if (grads) {
        // Takes the text as it came, letters included, and the mode in GeoHooks decides how it is
        // read.
        if (!Lee_GGMMSS(latitude, v, text, "", "", isNegative ? -1 : 1, error, false)) return false;
    } else {
        // The letters go first, so that a minus behind one, as in W-2.1, comes to the front for
        // the test below.
        for (char letter : {'W', 'E', 'N', 'S'}) t.Elimina_Caracter(letter);
        t.Saca_Espacios_AntesDespues();
        // A minus and a letter S or W cancel out: -2.1 W is 2.1 east.
        if (t[0] == '-') isNegative = !isNegative;
        const TPalabrasStr p(t, " \xB0'\t\":-", 3);
        v = Datof(p[0]) + Datof(p[1]) / 60 + Datof(p[2]) / 3600;
        if (isNegative) v = -v;
    }
    isLatitude = latitude;
    value = v;
    return true;
}

bool TPuntoGrados::Lee_GGMMSS(bool isLatitude, double& value, const char* degrees, const char* minutes,
                              const char* seconds, double sign, DString& error, bool comma) {
    double v;
    switch (GeoHooks.Modo_Grados_Min_Seg) {
        case 1: {
            double m = Datof(minutes, comma);
            if (!Verifica_Valor60(m, error)) return false;
            v = DegreesMinSec(degrees, m, 0, comma);
            break;
        }
        case 2: {
            // Seconds hold the fraction here, so minutes of 23.9 count as 23.
            double m = TruncInt(Datof(minutes, comma)), s = Datof(seconds, comma);
            if (!Verifica_Valor60(m, error) || !Verifica_Valor60(s, error)) return false;
            v = DegreesMinSec(degrees, m, s, comma);
            break;
        }
        case 3:
            // 100 grads are 90 degrees, hence 0.9. A longitude also gets the offset of its own
            // zero meridian.
            v = Datof(degrees, comma) * 0.9 + (isLatitude ? 0 : grados_latitud_paris);
            break;
        default:
            v = Datof(degrees, comma);
    }
    value = sign < 0 ? -v : v;
    return true;
}

bool TPuntoGrados::Lee_X_Y_GGMMSS(const char* lonDegrees, const char* lonMinutes, const char* lonSeconds,
                                  double lonSign, const char* latDegrees, const char* latMinutes,
                                  const char* latSeconds, double latSign, DString& error) {
    // Read into locals first, so the point changes only if both coordinates are good.
    double lon, lat;
    if (!Lee_GGMMSS(false, lon, lonDegrees, lonMinutes, lonSeconds, lonSign, error, false) ||
        !Lee_GGMMSS(true, lat, latDegrees, latMinutes, latSeconds, latSign, error, false))
        return false;
    x = lon, y = lat;
    return true;
}

bool TPuntoGrados::Lee_IGC(const char* text, DString&) {
    DString t(text);
    if (t.strlen() < 17) return false;
    auto read = [&t](int pos, int digits, char positive) {
        // The five digits behind the degrees are thousandths of a minute, and 60000 of them make a
        // degree. In 4123456N00210123E the latitude is 41 + 23456 / 60000 = 41.39093 and the
        // longitude, from position 8, 2.16872.
        double v = t.Mid(pos, digits).atoi() + t.Mid(pos + digits, 5).atoi() / 60000.0;
        return t[pos + digits + 5] == positive ? v : -v;
    };
    y = read(0, 2, 'N');
    x = read(8, 3, 'E');
    return true;
}

bool TPuntoGrados::Lee_X_Y_APRS(const char* text) {
    DString t(text);
    TPalabrasStr halves(t, ",", 2);
    if (halves.Numero != 2) return false;
    DString lon(halves[0]), lat(halves[1]);
    auto endsWith = [](DString& s, char a, char b) {
        char c = s.Ultimo_Caracter();
        return c == a || c == b;
    };
    // Latitude may come first; the closing letters tell.
    if (endsWith(lon, 'N', 'S') && endsWith(lat, 'E', 'W')) std::swap(lon, lat);
    if (!endsWith(lon, 'E', 'W') || !endsWith(lat, 'N', 'S')) return false;
    auto read = [](DString& s, char negative, double& v) {
        bool isNegative = s.Ultimo_Caracter() == negative;
        TPalabrasStr p(s, ".", 3);
        // Points part degrees, minutes and seconds: 41.23.45N is 41 + 23/60 + 45/3600 = 41.3958.
        v = DString(p[0]).atoi() + DString(p[1]).atoi() / 60.0 + DString(p[2]).atoi() / 3600.0;
        if (isNegative) v = -v;
        return p.Numero == 3;
    };
    double vx, vy;
    if (!read(lon, 'W', vx) || !read(lat, 'S', vy)) return false;
    x = vx, y = vy;
    return true;
}

// Forms that people paste: 41.5N 2.1E, N41.5 E2.1, 41°23'45"N 2°10'5"E, 41 23 45 N 2 10 5 E,
// and plain numbers, latitude first: 41.5, 2.1 or 41 23.75 2 10.083.
bool TPuntoGrados::LeeEx(const DString& text, DString&) {
    const DString t = PlainSigns(text);
    std::vector<Numero> groups[3];  // the numbers of each coordinate, then what follows them
    char letters[2] = {};
    int group = 0, numLetters = 0;
    bool words = false, afterNumber = false;

    for (int i = 0, n = t.strlen(); i < n;) {
        const int from = i;
        const char c = t[i++];
        auto& numbers = groups[std::min(group, 2)];
        if (StrTokenType(c) == 1) {
            while (i < n && StrTokenType(t[i]) == 1) i++;
            const DString digits = t.SubString(from, i);
            // A run without a point stays one piece, comma and all, as in 41,5.
            bool point = digits.strchr('.') >= 0;  // then commas separate: "41.5,2.1"
            TPalabrasStr parts(digits, point ? "," : " ");
            for (int k = 0; k < parts.Numero; k++) {
                const char* p = parts[k];
                while (*p == ',') p++;
                if (!std::strpbrk(p, "0123456789")) continue;
                double v = Datof(p, true);
                // Only the first piece of a run can have the minus right before it. In 41-23-45
                // the later numbers become negative too, which does not matter because Sum takes
                // their size.
                numbers.push_back({k == 0 && from > 0 && t[from - 1] == '-' ? -v : v, {}});
                afterNumber = true;
            }
        } else if (IsLetter(c)) {
            while (i < n && IsLetter(t[i])) i++;
            // Whole words and letters other than the quadrants are skipped, but they rule out the
            // form of plain numbers below.
            if (i > from + 1 || StrTokenType(c) != 2) {
                words = true;
                continue;
            }
            // A letter closes a coordinate only if a number came before it. So N41.5 E2.1 and
            // 41.5N 2.1E both put 41.5 into group 0 and 2.1 into group 1, matching the order of
            // letters.
            if (afterNumber) group++;
            afterNumber = false;
            if (numLetters < 2) letters[numLetters++] = static_cast<char>(c & ~0x20);
        } else if ((c == '\xB0' || c == '\'' || c == '"') && !numbers.empty() && !numbers.back().unit) {
            numbers.back().unit = c == '\xB0' ? 0 : c == '\'' ? 1 : 2;
        }
    }

    double lat, lon;
    if (numLetters == 2) {
        // If group is still 1, the letters stood in front and an altitude would be among the
        // numbers of the second coordinate. With letters behind, it falls into groups[2], which is
        // not read.
        auto a = Sum(groups[0], false), b = Sum(groups[1], group == 1);
        bool a_lat = letters[0] == 'N' || letters[0] == 'S', b_lat = letters[1] == 'N' || letters[1] == 'S';
        if (!a || !b || a_lat == b_lat) return false;
        if (letters[0] == 'S' || letters[0] == 'W') a = -*a;
        if (letters[1] == 'S' || letters[1] == 'W') b = -*b;
        lat = a_lat ? *a : *b, lon = a_lat ? *b : *a;
    } else {
        const auto& g = groups[0];
        const auto middle = g.begin() + std::ptrdiff_t(g.size() / 2);
        const auto a = Sum({g.begin(), middle}, false), b = Sum({middle, g.end()}, false);
        // Must come before the next line, which reads the first number of each half: with no
        // numbers Sum gives nothing and the method ends here.
        if (numLetters || words || g.size() % 2 || !a || !b) return false;
        // copysign also sees the sign of a zero, so -0 30 2 10 gives a latitude of -0.5.
        lat = std::copysign(*a, g[0].value), lon = std::copysign(*b, middle->value);
    }
    if (!TPuntoGrados(lon, lat).Verifica_NoAberrante()) return false;
    x = lon, y = lat;
    return true;
}
