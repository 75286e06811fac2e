#pragma once
#include "geo/math/Vector2D.h"

#include <atomic>

class DString;
class TFicheroZKV;

// A point in decimal degrees: x is the longitude (east positive), y the latitude
// (north positive). All conversions between stored points, UTM, datums and
// projections pass through it.
//
// Texts of angles come in five modes; a negative mode means the user's choice:
//   0  41.500000ºN      1  41º30.000'N     2  41º30'00.0"N
//   3  46.1111111gr N (grads, longitudes from the meridian of Paris)
//   4  41.5000000, signed
// Readers answer false and leave the point as it was when a text isn't understood.
struct TPuntoGrados : vector2D {
    float alt = 0;  // metres

    TPuntoGrados() = default;
    TPuntoGrados(double longitude, double latitude, float height = 0) : alt(height) {
        x = longitude;
        y = latitude;
    }

    char NorteSur() const { return y >= 0 ? 'N' : 'S'; }
    char EsteOeste() const { return x >= 0 ? 'E' : 'W'; }
    int GradosY() const;  // whole degrees, without sign
    int GradosX() const;
    double MinutosY_fl() const;  // what is left, in minutes
    double MinutosX_fl() const;
    bool Verifica_NoAberrante() const;  // |longitude| <= 200 and |latitude| <= 92

    // Latitude, a tab or a blank, longitude. A_Str, A_Str_Y and A_Str_X replace the text.
    void A_Str(DString& text, bool tab, int mode = -1) const;
    void A_Str_Y(DString& text, int mode = -1) const;
    void A_Str_X(DString& text, int mode = -1) const;
    void A_Str_Y_GGMMSS(DString& degrees, DString& minutes, DString& seconds) const;
    void A_Str_X_GGMMSS(DString& degrees, DString& minutes, DString& seconds) const;

    // One coordinate without its sign. Modes 0 to 2 append to the text.
    static void A_Str_Coord(bool isLatitude, DString& text, double value, char letter, int mode = -1);
    static void A_Str_Coord_GGMMSS(bool isLatitude, double value, DString& degrees, DString& minutes,
                                   DString& seconds, int mode = -1);
    // "07.250": two digits at least, rounded; a value that reaches the limit starts at 0 again, with
    // acarreo 1.
    static void A_Str2Format(DString& text, double value, int decimals, int limit, int& carry);

    // The degree sign in the program's code page, chosen at its first use.
    static const char* CharGrados();
    static inline std::atomic<const char*> pCharGrados{nullptr};

    // Two coordinates in either order, each with its hemisphere letter.
    bool Lee_X_Y(const char* a, const char* b, DString& error);
    static bool Lee_Coord(const char* text, bool& isLatitude, double& value, DString& error);
    // The fields of a dialog, in the user's mode; signo < 0 means south or west.
    static bool Lee_GGMMSS(bool isLatitude, double& value, const char* degrees, const char* minutes,
                           const char* seconds, double sign, DString& error, bool comma);
    bool Lee_X_Y_GGMMSS(const char* lonDegrees, const char* lonMinutes, const char* lonSeconds,
                        double lonSign, const char* latDegrees, const char* latMinutes,
                        const char* latSeconds, double latSign, DString& error);

    void A_Str_IGC(DString& text) const;  // 4130000N00215000W
    bool Lee_IGC(const char* text, DString& error);
    bool Lee_X_Y_APRS(const char* text);              // 41.30.15N,2.10.30E
    bool LeeEx(const DString& text, DString& error);  // whatever people paste

    void Lee(TFicheroZKV& file);
    void Graba(TFicheroZKV& file) const;
};

constexpr double grados_latitud_paris = 2.337229166666667;  // the meridian of Paris, east of Greenwich

bool Verifica_Valor60(double value, DString& error);  // minutes or seconds: 0 to 60
int StrTokenType(char c);  // 1 part of a number, 2 a hemisphere letter, 3 anything else
