#pragma once
#include <cstdint>

class DString;

// A UTM zone: number 1 to 60 and latitude band. Bands "A" to "M" are southern,
// "N" to "Z" northern; 0 and 0 mean that no zone is set.
struct TZona {
    int8_t numero = 0;
    char letter = 0;

    TZona() = default;
    TZona(int n, char l) : numero(static_cast<int8_t>(n)), letter(l) {}
    explicit TZona(const char* text) { *this = text; }

    bool Es_Sur() const { return letter >= 'A' && letter <= 'M'; }
    bool Ok() const { return letter >= 'A' && letter <= 'Z'; }
    bool Es_Este() const { return numero > 30; }
    bool operator==(const TZona& z) const { return numero == z.numero; }  // numbers only

    // "31T", "5h", "31": one or two digits, then the band, "T" when there is none.
    // A text of fewer than two characters changes nothing.
    TZona& operator=(const char* text);
    DString Str() const;  // "05H", empty when not set

    void Set_Letra_NS(char c);  // "N" gives band "T", anything else "G"
    void Set_Letra_Grados(double latitude);
    void Set_Letra_UTMs(double y, bool north);

    int MeridianoW() const { return numero * 6 - 186; }
    int MerifianoE() const { return numero * 6 - 180; }
};
