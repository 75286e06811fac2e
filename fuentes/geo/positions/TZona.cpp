/*
 * Reads, writes and derives the number and band letter of a UTM zone. The Set_Letra methods change
 * the letter alone; the number stays as it was.
 */
#include "geo/positions/TZona.h"

#include "base/DString.h"

TZona& TZona::operator=(const char* text) {
    if (!text || std::strlen(text) < 2) return *this;
    const char* p = text;
    while (*p == ' ') p++;
    int n = 0;
    // Two digits at most, so the number stays within 99 and fits int8_t.
    for (int i = 0; i < 2 && Disdigit(*p); i++) n = n * 10 + (*p++ - '0');
    while (*p == ' ') p++;
    numero = static_cast<int8_t>(n);
    letter = !*p ? 'T' : *p >= 'a' && *p <= 'z' ? static_cast<char>(*p - 32) : *p;
    return *this;
}

DString TZona::Str() const {
    DString t;
    if (numero || letter) {
        t.Dsprintf("%02d", numero);
        if (letter) t << letter;
    }
    return t;
}

void TZona::Set_Letra_NS(char c) { letter = c == 'N' || c == 'n' ? 'T' : 'G'; }

// A limit belongs to the band below it, hence the ceil: 41 gives 121 / 8 = 15.1, so index 16, "T",
// while 40 gives 15, "S". C stands twice because -80 itself gives index 0.
void TZona::Set_Letra_Grados(double latitude) {
    // Bands of 8 degrees from 80 south, each with its upper limit; X reaches up to 84.
    if (latitude > 84)
        letter = 'Z';
    else if (latitude > 72)
        letter = 'X';
    else if (latitude < -80)
        letter = 'A';
    else if (latitude <= 72)
        letter = "CCDEFGHJKLMNPQRSTUVW"[static_cast<int>(std::ceil((latitude + 80) / 8))];
}

void TZona::Set_Letra_UTMs(double y, bool north) {
    static constexpr double kLimits[] = {884308,  1768957, 2654263, 3540490, 4427834,
                                         5316405, 6206218, 7097190, 7989151};
    int band = 0;
    if (north) {
        if (!(y > 0)) return;
        while (band < 9 && y > kLimits[band]) band++;
        letter = y > 9328381 ? 'Z' : "NPQRSTUVWX"[band];
        return;
    }
    // Southern bands count from the equator down: y 6,250,000 is 3,750,000 away, past four limits,
    // so "H".
    double d = 10000000 - y;
    if (y < 0)
        letter = 'T';
    else if (d > 8881849)
        letter = 'A';
    else if (d >= 0 && d < 8881849) {
        while (band < 9 && d >= kLimits[band]) band++;
        letter = "MLKJHGFEDC"[band];
    }
}
