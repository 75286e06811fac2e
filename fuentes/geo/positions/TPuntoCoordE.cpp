/*
 * Holds a point as the numbers of its own system and converts it on request, with degrees as the
 * hub: A_Grados reads x, y and zona according to tipo, and Set_Tipo_Coords goes on from there to
 * UTM or a listed projection. Set_Tipo_Coords and Convierte_Datum change the point only once the
 * whole conversion has succeeded. Comparisons of mixed systems first bring both points to one, and
 * between UTM points the zone counts as well as the numbers.
 */
#include "geo/positions/TPuntoCoordE.h"

#include <algorithm>

#include "geo/datums/DatumShift.h"
#include "geo/projections/TListaProyecciones.h"

namespace {

constexpr double kMaxNorthing = 9886785;  // from the equator
constexpr double kFalseNorthingSouth = 10000000;

// The northing of p as the zone of z counts it.
double NorthingAs(const TPuntoCoordE& p, const TPuntoCoordE& z) {
    // The difference is 1, 0 or -1: a northern 500 seen from a southern zone is 10000500, a
    // southern 9999000 seen from a northern one is -1000.
    return p.y + (z.zona.Es_Sur() - p.zona.Es_Sur()) * kFalseNorthingSouth;
}

// b in a's system; false when it can't be brought there.
bool As(const TPuntoCoordE& a, const TPuntoCoordE& b, TPuntoCoordE& r) {
    r = b;
    return r.Set_Tipo_Coords(a.Tipo(), true);
}

int Sign(double a, double b) { return (a > b) - (a < b); }

}  // namespace

TPuntoCoordE& TPuntoCoordE::operator=(const TPuntoCoord& p) {
    // An empty point arrives with latitude -360, since the unit added on reading wraps INT_MAX
    // round to -2^31; Rellenado() rejects it.
    x = p.Lon(), y = p.Lat(), alt = p.alt, tipo = PROY_LatLon;
    return *this;
}

TPuntoCoordE& TPuntoCoordE::operator=(const TPuntoGrados& g) {
    x = g.x, y = g.y, alt = g.alt, tipo = PROY_LatLon;
    return *this;
}

TPuntoCoordE& TPuntoCoordE::operator=(const TPuntoUTM& u) {
    x = u.x, y = u.y, alt = u.alt, zona = u.zona, tipo = PROY_UTM;
    return *this;
}

bool TPuntoCoordE::operator==(const TPuntoCoordE& p) const {
    return tipo == p.tipo && std::fabs(static_cast<float>(x - p.x)) <= 1e-7 &&
           std::fabs(static_cast<float>(y - p.y)) <= 1e-7;
}

bool TPuntoCoordE::Rellenado() const {
    if (tipo == PROY_LatLon) return std::fabs(x) < 190 && std::fabs(y) < 100;
    // Both axes must be within 0.001 of zero to count as not filled, so a point on one axis of a
    // projection is still a point.
    return std::fabs(x) > 0.001 || std::fabs(y) > 0.001;
}

// The system has to change as well: in any other, -300 and -200 would count as filled.
void TPuntoCoordE::Vacia() { x = -300, y = -200, tipo = PROY_LatLon; }

bool TPuntoCoordE::A_Grados(TPuntoGrados& g, int datum) const {
    if (tipo == PROY_LatLon) {
        g = TPuntoGrados(x, y, alt);
        return true;
    }
    if (tipo == PROY_UTM) {
        DString error;
        // The same datum is given as source and target: the system changes here, not the datum.
        return UTM_a_Grados(TPuntoUTM(x, y, zona, alt), g, datum, datum, error);
    }
    const TProyeccionVirtual* projection = ListaProyecciones->Proyeccion_Tipo(Tipo());
    if (!projection || !projection->Proyeccion_a_Grados({x, y, -1}, g, datum)) return false;
    g.alt = alt;
    return true;
}

bool TPuntoCoordE::A_UTM(TPuntoUTM& u, int datum) const {
    if (tipo == PROY_UTM) {
        u = TPuntoUTM(x, y, zona, alt);
        return true;
    }
    TPuntoGrados g;
    DString error;
    return A_Grados(g, datum) && Grados_a_UTM(g, u, datum, datum, error);
}

bool TPuntoCoordE::Set_Tipo_Coords(EProyeccion code, bool convert, int datum) {
    if (convert && code != Tipo()) {
        TPuntoGrados g;
        if (!A_Grados(g, datum)) return false;
        if (code == PROY_UTM) {
            TPuntoUTM u;
            DString error;
            if (!Grados_a_UTM(g, u, datum, datum, error)) return false;
            x = u.x, y = u.y, zona = u.zona;
        } else if (code == PROY_LatLon) {
            x = g.x, y = g.y;
        } else {
            vector3D v(0, 0, 0);  // where nobody knows the projection
            const TProyeccionVirtual* projection = ListaProyecciones->Proyeccion_Tipo(code);
            if (projection && !projection->Grados_a_Proyeccion(g, v, datum)) return false;
            x = v.x, y = v.y;
        }
    }
    // Set last, because A_Grados reads the old value. Codes from 128 to 255 turn negative here and
    // Tipo() restores them: 200 is kept as -56.
    tipo = static_cast<int8_t>(code);
    return true;
}

void TPuntoCoordE::Set_Zona_UTM(const TZona& z, bool convert) {
    if (!convert) {
        zona = z;
        return;
    }
    TPuntoUTM u;
    if (!A_UTM(u)) return;
    u.Set_Zona_UTM(z);
    *this = u;
}

TPuntoCoord TPuntoCoordE::coord(int datum) const {
    TPuntoCoord p;
    TPuntoCoordE g = *this;
    if (g.Set_Tipo_Coords(PROY_LatLon, true, datum)) {
        p.Set_xy(g);
        p.alt = alt;
    }
    return p;
}

bool TPuntoCoordE::A_PuntoCoord(TPuntoCoord& p, int datum) const {
    p = coord(datum);
    return true;
}

void TPuntoCoordE::Convierte_Datum(int from, int to) {
    const DatumShift change(from, to);
    TPuntoGrados g;
    // A null change returns before the trip through degrees, which could alter the last digits.
    if (change.Null() || !A_Grados(g, from) || std::fabs(g.y) > 89.9 || !change(g.x, g.y)) return;
    TPuntoCoordE fresh = *this;
    fresh = g;
    if (fresh.Set_Tipo_Coords(Tipo(), true, to)) *this = fresh;
}

void TPuntoCoordE::Asegura_LimitesY() {
    if (tipo == PROY_LatLon) {
        y = std::clamp(y, -90.0, 90.0);
    } else if (tipo == PROY_UTM) {
        const double equator = zona.Es_Sur() ? kFalseNorthingSouth : 0;
        // A southern y of 50000 lies 9950000 from the equator and becomes 10000000 - 9886784 =
        // 113216; a northern 9900000 becomes 9886784.
        if (std::fabs(y - equator) > kMaxNorthing) y = equator + std::copysign(kMaxNorthing - 1, y - equator);
    }
}

void TPuntoCoordE::Asegura_LimitesX() {
    if (tipo == PROY_LatLon) {
        x = std::clamp(x, -180.0, 180.0);
    } else if (tipo == PROY_UTM) {
        if (zona.numero < 0) zona.numero = 1, x = 250000;
        if (zona.numero > 60) zona.numero = 60, x = 750000;
    }
}

TPuntoCoordE minimo_CoordX(const TPuntoCoordE& a, const TPuntoCoordE& b) {
    TPuntoCoordE c;
    // The second call sees equal systems, so it goes no deeper, and its result is in a's system.
    // If b can't be converted, a wins.
    if (a.tipo != b.tipo) return As(a, b, c) ? minimo_CoordX(a, c) : a;
    if (a.tipo != PROY_UTM) return b.x > a.x ? a : b;
    TPuntoUTM ua, ub;
    a.A_UTM(ua), b.A_UTM(ub);
    return TPuntoCoordE(minimo_UTMX(ua, ub));
}

TPuntoCoordE maximo_CoordX(const TPuntoCoordE& a, const TPuntoCoordE& b) {
    TPuntoCoordE c;
    if (a.tipo != b.tipo) return As(a, b, c) ? maximo_CoordX(a, c) : a;
    if (a.tipo != PROY_UTM) return a.x > b.x ? a : b;
    TPuntoUTM ua, ub;
    a.A_UTM(ua), b.A_UTM(ub);
    return TPuntoCoordE(maximo_UTMX(ua, ub));
}

double minimo_CoordY(const TPuntoCoordE& a, const TPuntoCoordE& b) {
    TPuntoCoordE c;
    if (a.tipo != b.tipo) return As(a, b, c) ? minimo_CoordY(a, c) : a.y;
    // With a at 9999000 in a southern zone and b at 500 in a northern one, b counts as 10000500
    // and a's northing is the minimum.
    return std::min(a.y, a.tipo == PROY_UTM ? NorthingAs(b, a) : b.y);
}

double maximo_CoordY(const TPuntoCoordE& a, const TPuntoCoordE& b) {
    TPuntoCoordE c;
    if (a.tipo != b.tipo) return As(a, b, c) ? maximo_CoordY(a, c) : a.y;
    return std::max(a.y, a.tipo == PROY_UTM ? NorthingAs(b, a) : b.y);
}

int Compara_CoordX(const TPuntoCoordE& a, const TPuntoCoordE& b) {
    TPuntoCoordE c;
    // The roles in As are swapped to bring a into b's degrees, but Sign still takes a's value
    // first, so 1 keeps meaning that a lies further east.
    if (b.tipo == PROY_LatLon && a.tipo != PROY_LatLon && As(b, a, c)) return Sign(c.x, b.x);
    if (a.tipo == b.tipo && a.tipo != PROY_UTM) return Sign(a.x, b.x);
    TPuntoUTM ua, ub;
    a.A_UTM(ua), b.A_UTM(ub);
    return Compara_UTMX(ua, ub);
}

int Compara_CoordY(const TPuntoCoordE& a, const TPuntoCoordE& b) {
    if (a.tipo == b.tipo && a.tipo != PROY_UTM) return Sign(a.y, b.y);
    TPuntoUTM ua, ub;
    a.A_UTM(ua), b.A_UTM(ub);
    return Compara_UTMY(ua, ub);
}
