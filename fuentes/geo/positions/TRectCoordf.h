#pragma once
#include "geo/positions/TPuntoCoord.h"

struct TRectCoord;
struct TRectCoordi;

// Extents for indexes and caches, which keep them by the million: 16 bytes each, and
// tests that are plain comparisons.

// In degrees, single precision.
struct TRectCoordf {
    float w = -1000, s = -1000, e = -1000, n = -1000;

    TRectCoordf() = default;
    TRectCoordf(float west, float south, float east, float north) : w(west), s(south), e(east), n(north) {}
    TRectCoordf& operator=(const TRectCoordi& r);

    void Vacia() { *this = TRectCoordf(); }
    bool Lleno() const { return s >= -200 && s <= 200; }
    void SetAllWorld() { *this = TRectCoordf(-180, -90, 180, 90); }
    void Exporta_RectCoord(TRectCoord& r) const;
    void Importa_RectCoord(const TRectCoord& r);

    void Incrementa(const TPuntoCoord& p, double = 0);
    void Incrementa(const TRectCoordf& r);

    bool Punto_Interior(const TPuntoCoord& p, double margin = 0) const;  // degrees; the border is outside
    bool Rect_Contacto(const TRectCoordf& r) const { return !(w > r.e || r.w > e || s > r.n || r.s > n); }
    // False when the line surely misses it: both ends lie beyond one side.
    bool Linea_Contacto(const TPuntoCoord& a, const TPuntoCoord& b) const;

    TPuntoCoord ExtremoSW() const;
    TPuntoCoord ExtremoNE() const;
    TPuntoCoord Centro() const;
    bool PuntoCentral(TPuntoCoord& p) const;  // false: empty
    double Ancho() const;                     // metres
    double Alto() const;
    double Tamanyo() const;  // the larger of both
};

// In the units of stored points.
struct TRectCoordi {
    int32_t w = 0, s = INT_MAX, e = 0, n = INT_MAX;

    TRectCoordi() = default;
    TRectCoordi(int32_t west, int32_t south, int32_t east, int32_t north)
        : w(west), s(south), e(east), n(north) {}
    explicit TRectCoordi(const TRectCoordf& r);

    void Vacia() { *this = TRectCoordi(); }
    bool Lleno() const { return s > -TPuntoCoord::Limit && s < TPuntoCoord::Limit; }
    void Exporta_RectCoord(TRectCoord& r) const;
    void Importa_RectCoord(const TRectCoord& r);

    void Incrementa(const TPuntoCoord& p, double = 0);

    bool Punto_Interior(const TPuntoCoord& p) const {
        return w < p.lon && p.lon < e && s < p.lat && p.lat < n;
    }
    bool Punto_Interior(const TPuntoCoord& p, int margin) const;
    bool Rect_Contacto(const TRectCoordi& r) const { return r.e >= w && e >= r.w && r.n >= s && n >= r.s; }

    TPuntoCoord ExtremoSW() const;
    TPuntoCoord ExtremoNE() const;
    bool PuntoCentral(TPuntoCoord& p) const;  // false: empty
};

// Metres from west to east where the extent is widest.
double WidthInDegrees(const TPuntoGrados& sw, const TPuntoGrados& ne);
