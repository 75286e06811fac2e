/*
 * Writes latitude and longitude as text in five notations, and points to binary files. A_Str_Y and
 * A_Str_X pass an absolute value and a hemisphere letter to A_Str_Coord, which has
 * A_Str_Coord_GGMMSS cut the value into parts and then joins them. A_Str2Format rounds the last
 * part and hands a carry upwards. A negative mode stands for the setting in
 * GeoHooks.Modo_Grados_Min_Seg.
 */
#include "geo/positions/TPuntoGrados.h"

#include "base/DString.h"
#include "base/TCodePageHelper.h"
#include "files/TFicheroZKV.h"
#include "geo/GeoHooks.h"
#include "geo/math/Rounding.h"

// The angle texts that the program writes. Reading them is in AngleParser.cpp.

namespace {

double Grads(bool isLatitude, double degrees) {
    // A right angle is 100 grads, so latitude 45 gives 50; only longitude depends on a prime
    // meridian.
    return (isLatitude ? degrees : degrees - grados_latitud_paris) * 100 / 90;
}

}  // namespace

int TPuntoGrados::GradosY() const { return std::abs(TruncInt(y)); }
int TPuntoGrados::GradosX() const { return std::abs(TruncInt(x)); }
double TPuntoGrados::MinutosY_fl() const { return std::fabs(y) * 60 - GradosY() * 60.0; }
double TPuntoGrados::MinutosX_fl() const { return std::fabs(x) * 60 - GradosX() * 60.0; }

bool TPuntoGrados::Verifica_NoAberrante() const { return !(std::fabs(x) > 200 || std::fabs(y) > 92); }

const char* TPuntoGrados::CharGrados() {
    const char* sign = pCharGrados;
    // Chosen once and kept: a later change of default_codepage has no effect while pCharGrados is
    // set. 65001 is UTF-8, where the sign takes two bytes.
    if (!sign) pCharGrados = sign = DUString::default_codepage == 65001 ? "\xC2\xBA" : "\xBA";
    return sign;
}

void TPuntoGrados::A_Str(DString& text, bool tab, int mode) const {
    DString lon;
    A_Str_Y(text, mode);
    A_Str_X(lon, mode);
    text << (tab ? '\t' : ' ') << lon;
}

void TPuntoGrados::A_Str_Y(DString& text, int mode) const {
    text = "";
    A_Str_Coord(true, text, std::fabs(y), NorteSur(), mode);
}

void TPuntoGrados::A_Str_X(DString& text, int mode) const {
    text = "";
    A_Str_Coord(false, text, std::fabs(x), EsteOeste(), mode);
}

void TPuntoGrados::A_Str_Y_GGMMSS(DString& degrees, DString& minutes, DString& seconds) const {
    A_Str_Coord_GGMMSS(true, std::fabs(y), degrees, minutes, seconds);
}

void TPuntoGrados::A_Str_X_GGMMSS(DString& degrees, DString& minutes, DString& seconds) const {
    A_Str_Coord_GGMMSS(false, std::fabs(x), degrees, minutes, seconds);
}

void TPuntoGrados::A_Str2Format(DString& text, double value, int decimals, int limit, int& carry) {
    int p = 1;
    for (int i = 0; i < decimals; i++) p *= 10;
    int whole = TruncInt(value);
    // Rounded by hand, because printf would show 59.9996 as 60.000. With three decimals the
    // fraction is 999.6 + 0.5, past 1000: whole becomes 60, the limit, so the text is 00.000 and
    // carry is 1. 12.9996 gives 13.000 without a carry.
    double fraction = (value - whole) * p + 0.5;
    carry = 0;
    if (!(fraction < p)) {
        fraction = 0;
        carry = ++whole == limit;
        if (carry) whole = 0;
    }
    text.Dsprintf("%02d.%0*d", whole, decimals, TruncInt(fraction));
}

void TPuntoGrados::A_Str_Coord_GGMMSS(bool isLatitude, double value, DString& degrees, DString& minutes,
                                      DString& seconds, int mode) {
    degrees = minutes = seconds = "";
    if (mode < 0) mode = GeoHooks.Modo_Grados_Min_Seg;
    int g = TruncInt(value), carry = 0;
    double m = (value - g) * 60;
    switch (mode) {
        case 0:
            degrees.Dsprintf("%0.6f", value);
            return;
        case 1:
            A_Str2Format(minutes, m, 3, 60, carry);
            break;
        case 2: {
            int wholeMinutes = TruncInt(m);
            A_Str2Format(seconds, (m - wholeMinutes) * 60, 1, 60, carry);
            // The seconds may push the minutes over too: 41.99999 has 59 minutes and 59.964
            // seconds, which become 00.0, then 00, and the degrees end as 42.
            wholeMinutes += carry;
            carry = wholeMinutes >= 60;
            minutes.Dsprintf("%02d", carry ? 0 : wholeMinutes);
            break;
        }
        case 3:
            degrees.Dsprintf("%.7f", Grads(isLatitude, value));
            return;
        case 4:
            degrees.Dsprintf("%.7f", value);
            return;
        default:
            return;
    }
    degrees.Dsprintf(isLatitude ? "%02d" : "%03d", g + carry);
}

void TPuntoGrados::A_Str_Coord(bool isLatitude, DString& text, double value, char letter, int mode) {
    // Settled here so that both switches work with the same mode.
    if (mode < 0) mode = GeoHooks.Modo_Grados_Min_Seg;
    DString g, m, s;
    A_Str_Coord_GGMMSS(isLatitude, value, g, m, s, mode);
    switch (mode) {
        case 0:
            text << g << CharGrados() << letter;
            break;
        case 1:
            text << g << CharGrados() << m << '\'' << letter;
            break;
        case 2:
            text << g << CharGrados() << m << '\'' << s << '"' << letter;
            break;
        case 3:
            text.Dsprintf("%sgr %c", g.c_str(), letter);
            break;
        case 4:
            // This notation has no letter, so the sign returns to the number: 41.5 S is
            // -41.5000000.
            text.Dsprintf("%.7f", letter == 'S' || letter == 'W' ? -value : value);
            break;
    }
}

void TPuntoGrados::A_Str_IGC(DString& text) const {
    auto parts = [](double v, int& degrees, int& minutes, int& thousandths) {
        // A single count of thousandths of a minute, so no part needs a carry: 41.51 gives
        // 2490600, hence 41, 30 and 600. The 0.001 lifts a product that falls just short of a
        // whole number.
        int total = TruncInt(std::fabs(v) * 60000 + 0.001);
        degrees = total / 60000, minutes = total / 1000 % 60, thousandths = total % 1000;
    };
    int g, m, k, G, M, K;
    parts(y, g, m, k);
    parts(x, G, M, K);
    text.Dsprintf("%02d%02d%03d%c%03d%02d%03d%c", g, m, k, NorteSur(), G, M, K, EsteOeste());
}

void TPuntoGrados::Graba(TFicheroZKV& file) const { file << x << y << double{alt}; }

void TPuntoGrados::Lee(TFicheroZKV& file) {
    double height = 0;
    // The order is that of Graba, and the float altitude goes through height because the file
    // holds it as a double.
    file >> x >> y >> height;
    alt = static_cast<float>(height);
}
