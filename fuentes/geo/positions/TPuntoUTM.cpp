/*
 * Reads, writes and compares UTM points and moves them between zones and datums. A change of zone
 * or datum goes by way of degrees: UTM_a_Grados leaves the plane, Transforma_Grados_Datum shifts
 * the datum if it differs, and Grados_a_UTM projects the point again. Northings of southern zones
 * carry 10,000,000, which TrueNorthing takes off before points are compared.
 */
#include "geo/positions/TPuntoUTM.h"

#include "base/DString.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/GeoHooks.h"
#include "geo/datums/TListaDatums.h"
#include "geo/math/Rounding.h"
#include "geo/math/Vector3D.h"
#include "geo/projections/kinds/TransverseMercatorPlane.h"

namespace {

constexpr double kMaxNorthing = 9886785;  // beyond the pole
constexpr double kFalseNorthingSouth = 10000000;

void MetresText(DString& text, double v) {
    text = "";
    if (const int decimals = GeoHooks.Precision_Display; decimals > 0) {
        text.SetPrecision_Floats(decimals);
        text << v;
    } else {
        text << RoundIntI(v);
    }
}

// Northing from the equator, whichever side the zone counts from.
double TrueNorthing(const TPuntoUTM& u) { return u.zona.Es_Sur() ? u.y - kFalseNorthingSouth : u.y; }

// a, moved to b's easting and zone.
TPuntoUTM WithXOf(const TPuntoUTM& a, const TPuntoUTM& b) {
    // The northing is counted as b's zone does: a point 500 m north of the equator, moved to a
    // southern b, gets 10,000,500.
    return {b.x, TrueNorthing(a) + (b.zona.Es_Sur() ? kFalseNorthingSouth : 0), b.zona, a.alt};
}

}  // namespace

TPuntoUTM& TPuntoUTM::operator=(const vector2D& v) {
    x = v.x, y = v.y, alt = 0;
    return *this;
}

void TPuntoUTM::Str_X(DString& text) const { MetresText(text, x); }
void TPuntoUTM::Str_Y(DString& text) const { MetresText(text, y); }

bool TPuntoUTM::Lee_X_Y(const char* tx, const char* ty, int number, char hemisphere, DString&) {
    x = Datof(tx), y = Datof(ty);
    zona.numero = static_cast<int8_t>(number);
    zona.Set_Letra_NS(hemisphere);
    return true;
}

bool TPuntoUTM::Lee_X_Y(const char* tx, const char* ty, const char* zoneText, DString& error) {
    x = Datof(tx), y = Datof(ty);
    zona = zoneText;
    // x, y and zona are already overwritten when a check fails, so the point is of no use after
    // false. The zone comes first because the limit for y depends on its hemisphere.
    if (!zona.Ok() || zona.numero < 0 || zona.numero > 61) {
        // "Error in the UTM zone. It must be a value between 1 and 60"
        error = PtrIdiomaDef->DudazUZI[24240];
        return false;
    }
    if (std::fabs(y) > (zona.Es_Sur() ? kFalseNorthingSouth : kMaxNorthing)) {
        // "Error in the Y Coordinate"
        error = PtrIdiomaDef->DudazUZI[24241];
        error << "(" << y << ")";
        return false;
    }
    if (x < 50000 || x > 950000) {
        // "Error in the X Coordinate: In UTM, the x value must be between 100 000 and 900 000"
        error = PtrIdiomaDef->DudazUZI[24242];
        return false;
    }
    return true;
}

void TPuntoUTM::Lee(TFicheroZKV& file) { file >> x >> y >> alt >> zona.numero >> zona.letter; }
void TPuntoUTM::Graba(TFicheroZKV& file) const { file << x << y << alt << zona.numero << zona.letter; }

void TPuntoUTM::Efectua_Offset(const vector3D& d) {
    x += d.x, y += d.y;
    alt += static_cast<float>(d.z);
}

void TPuntoUTM::Set_Zona_UTM(const TZona& z) {
    DString error;
    Convierte_Zona__UTM(*this, z, error);
}

void TPuntoUTM::SetBaseNorte() {
    if (!zona.Es_Sur()) return;
    y -= kFalseNorthingSouth;
    // T is a northern band, so the zone no longer counts as southern and a second call takes
    // nothing off. A northing of 9,999,000 has become -1000.
    zona.letter = 'T';
}

int Compara_UTMX(const TPuntoUTM& a, const TPuntoUTM& b) {
    // Eastings start afresh in each zone, so they decide only within one. Nothing wraps at 180
    // degrees: zone 1 counts as west of zone 60.
    if (a.zona.numero != b.zona.numero) return a.zona.numero < b.zona.numero ? -1 : 1;
    return (a.x > b.x) - (a.x < b.x);
}

int Compara_UTMY(const TPuntoUTM& a, const TPuntoUTM& b) {
    const double ya = TrueNorthing(a), yb = TrueNorthing(b);
    return (ya > yb) - (ya < yb);
}

TPuntoUTM minimo_UTMX(const TPuntoUTM& a, const TPuntoUTM& b) {
    return Compara_UTMX(a, b) > 0 ? WithXOf(a, b) : a;
}
TPuntoUTM maximo_UTMX(const TPuntoUTM& a, const TPuntoUTM& b) {
    return Compara_UTMX(a, b) < 0 ? WithXOf(a, b) : a;
}

bool Grados_a_UTM(const TPuntoGrados& degrees, TPuntoUTM& utm, int from, int to, DString& error,
                  const TZona* zone) {
    TPuntoGrados g = degrees;
    if (from != to && !Transforma_Grados_Datum(g, from, to, error)) return false;
    utm.alt = g.alt;
    if (zone) {
        utm.zona = *zone;
    } else {
        // Truncation goes towards zero, so western longitudes need one less: 2.5 gives 0 + 31 =
        // 31, and -2.5 gives 0 + 31 - 1 = 30. The ends, -180 and 180, give 0 and 61.
        utm.zona.numero = static_cast<int8_t>(TruncInt(g.x / 6) + 31 - (g.x < 0));
        utm.zona.Set_Letra_Grados(g.y);
    }
    TDatosProyTransversalMercator data;
    data.Set_UTM(utm.zona);
    return Grados_a_TM(g, utm, to, data);
}

bool UTM_a_Grados(const TPuntoUTM& utm, TPuntoGrados& degrees, int from, int to, DString& error) {
    // Southern northings include the 10,000,000, hence the doubled limit of 19,773,570.
    if (std::fabs(utm.y) > (utm.zona.Es_Sur() ? 2 : 1) * kMaxNorthing) {
        error = "utm.y superior a 9886785";
        return false;
    }
    if (std::fabs(utm.x) > 40000000) {
        error = "utm.x big out of domain value";
        return false;
    }
    degrees.alt = utm.alt;
    TDatosProyTransversalMercator data;
    data.Set_UTM(utm.zona);
    if (!TM_a_Grados(utm, degrees, from, data)) {
        error = "error in TM_a_Grados";
        return false;
    }
    return from == to || Transforma_Grados_Datum(degrees, from, to, error);
}

bool Convierte_UTM_Datums(TPuntoUTM& utm, int from, int to, DString& error) {
    if (!Datums->Existe(-1)) GeoHooks.Set_Datum(0);
    // -1 gives way to the current datum's number, so that both ways of naming it compare equal
    // below and nothing is converted.
    if (from == -1) from = GeoHooks.Datum;
    if (to == -1) to = GeoHooks.Datum;
    if (from == to) return true;
    TPuntoGrados g;
    TPuntoUTM fresh;
    // The first call already ends on the target datum, so the second gets it twice and shifts
    // nothing. It picks the zone anew, and fresh keeps utm intact if either call fails.
    if (!UTM_a_Grados(utm, g, from, to, error) || !Grados_a_UTM(g, fresh, to, to, error)) return false;
    utm = fresh;
    return true;
}

bool Convierte_Zona__UTM(TPuntoUTM& utm, const TZona& zone, DString& error) {
    if (utm.zona == zone) return true;
    TPuntoGrados g;
    return UTM_a_Grados(utm, g, -1, -1, error) && Grados_a_UTM(g, utm, -1, -1, error, &zone);
}
