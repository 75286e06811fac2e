/*
 * Shows stored points in the user's coordinate system and datum, and writes and reads them in a
 * fixed text form. For display a copy is shifted from the internal datum to GeoHooks.DatumDisplay
 * and then formatted in the system of GeoHooks.Sistema. The fixed form has no datum shift:
 * Graba_Str takes its values from A_ProyStandard, and the Lee_Str overloads go through ReadWords
 * to Lee_ProyStandard, so a change in one direction needs its mirror in the other.
 */
#include "base/DString.h"
#include "base/Vectors.h"
#include "geo/GeoHooks.h"
#include "geo/math/Rounding.h"
#include "geo/positions/TPuntoCoordE.h"
#include "geo/projections/TListaProyecciones.h"

// Stored points as the user sees them, and the standard form of text files and the clipboard.

namespace {

constexpr double kFalseNorthingSouth = 10000000;

// Latitude and longitude may come in either order.
bool ReadWords(TPuntoCoord& p, const char* zone, const char* a, const char* b, EProyeccion form) {
    double x = Lee_Angulo(a), y = Lee_Angulo(b);
    // An N or S in the first word marks it as the latitude: "41.5ºN" and "2.1ºE" arrive as x 41.5,
    // y 2.1 and are exchanged. UTM words carry no letters and keep their order. The test of *a
    // keeps a + 1 inside an empty word.
    if (*a && std::strpbrk(a + 1, "NS")) std::swap(x, y);
    return p.Lee_ProyStandard(form, zone, x, y);
}

TPuntoCoord OnShownDatum(TPuntoCoord p) {
    if (p.Rellenado()) p.Convierte_Datum(-1, GeoHooks.DatumDisplay);
    return p;
}

}  // namespace

void TPuntoCoord::Coord_a_String(DString& text, bool compact, int datum) const {
    const TPuntoCoord shown = datum < 0 ? OnShownDatum(*this) : *this;
    // A datum of 0 or more names the one the point is already on: nothing is shifted, and the
    // number only steers the projection.
    shown.Coord_a_String(static_cast<EProyeccion>(GeoHooks.Sistema.load()), text, compact,
                         datum < 0 ? GeoHooks.DatumDisplay.load() : datum);
}

void TPuntoCoord::Coord_a_String(EProyeccion system, DString& text, bool compact, int datum) const {
    text = "";
    // An empty point gives an empty text; "---" further down means that the conversion failed.
    if (!Rellenado()) return;
    if (system == PROY_LatLon) {
        TPuntoGrados(Lon(), Lat()).A_Str(text, compact);
        return;
    }
    const TProyeccionVirtual* projection = ListaProyecciones->Proyeccion_Tipo(system);
    TPuntoProyZona p;
    if (system == PROY_UTM || system == PROY_MGRS) {
        TPuntoUTM u;
        DString x, y;
        A_UTM(u, datum);
        if (system == PROY_UTM) {
            u.Str_X(x);
            u.Str_Y(y);
            text << u.zona.Str() << (compact ? "\t" : "  x=") << x << (compact ? "\t" : "  y=") << y;
        } else if (projection) {
            p.x = u.x, p.y = u.y, p.zona = u.zona.Str(), p.norte = !u.zona.Es_Sur();
            projection->Proy_a_Str(p, text);
        }
        return;
    }

    TPuntoCoordE e(*this);
    if (!e.Set_Tipo_Coords(system, true, datum)) {
        text = "---";
        return;
    }
    p.x = e.x, p.y = e.y;
    if (projection) {
        p.zona = "31T";
        if (projection->Proy_a_Str(p, text)) return;
        // Without this reset 31T would be printed as the zone when the next call fills in none.
        p.zona = "";
        if (!projection->Proyeccion_a_ProyZona({e.x, e.y, -1}, p)) {
            text = "---";
            return;
        }
    }
    text = "";
    if (p.zona.strlen())
        text << p.zona << (compact ? "\t" : "  ") << "x=";
    else if (!compact)
        text << "x=";
    // Floor makes negative values round to the nearest whole too: -2.7 becomes floor(-2.2) = -3,
    // where cutting -2.2 would give -2.
    text << TruncInt(std::floor(p.x + 0.5)) << (compact ? "\t" : "  y=") << TruncInt(std::floor(p.y + 0.5));
}

void TPuntoCoord::Coord_a_String_Debug(DString& text) const { text << " x=" << Lon() << " y=" << Lat(); }

void TPuntoCoord::Coord_a_String_X(DString& text) const {
    const TPuntoCoord shown = OnShownDatum(*this);
    if (GeoHooks.Sistema != PROY_UTM) {
        TPuntoGrados(shown.Lon(), shown.Lat()).A_Str_X(text);
        return;
    }
    TPuntoUTM u;
    DString t;
    shown.A_UTM(u, GeoHooks.DatumDisplay);
    text << t.Dsprintf("%02d  %06d", u.zona.numero, TruncInt(u.x));
}

void TPuntoCoord::Coord_a_String_Y(DString& text) const {
    const TPuntoCoord shown = OnShownDatum(*this);
    if (GeoHooks.Sistema != PROY_UTM) {
        TPuntoGrados(shown.Lon(), shown.Lat()).A_Str_Y(text);
        return;
    }
    TPuntoUTM u;
    shown.A_UTM(u, GeoHooks.DatumDisplay);
    text.Dsprintf("%07d", TruncInt(u.y));
}

bool TPuntoCoord::A_ProyStandard(EProyeccion form, DString& zone, double& x, double& y, int) const {
    if (form == PROY_LatLon) {
        zone = "A";
        x = Lon(), y = Lat();
        return true;
    }
    if (form != PROY_UTM) return false;
    TPuntoUTM u;
    A_UTM(u);
    zone = u.zona.Str();
    x = u.x;
    y = u.y + (u.zona.Es_Sur() ? kFalseNorthingSouth : 0);
    return true;
}

void TPuntoCoord::Graba_Str(DString& text, const char* separators, EProyeccion form) const {
    const char sep = *separators;
    DString zone;
    double x = 0, y = 0;
    A_ProyStandard(form, zone, x, y);
    text << zone << sep;
    // Eight decimals are finer than a stored unit of 1.7e-7 degrees, so reading back finds the
    // same unit; a tenth of a metre is coarser than the unit's 1.9 cm.
    text.SetPrecision_Floats(form == PROY_LatLon ? 8 : 1);
    if (form == PROY_LatLon) {
        const char* sign = TPuntoGrados::CharGrados();
        text << std::fabs(y) << sign << (y >= 0 ? 'N' : 'S') << sep;
        text << std::fabs(x) << sign << (x >= 0 ? 'E' : 'W');
    } else {
        text << x << sep << y;
    }
}

double Lee_Angulo(const char* text) {
    const double v = Datof(text);
    // S or W negates the number, so UTM words, which have no letters, pass unchanged.
    return *text && std::strpbrk(text + 1, "SW") ? -v : v;
}

bool TPuntoCoord::Lee_Str(const char* line, const char* separators, EProyeccion form) {
    VectorS<DString> words;
    // Three words are needed; room for a fourth keeps the rest of the line out of the third.
    DString(line).Separa_En_Palabras(separators, words, 4);  // the last takes what follows
    return Lee_Str(words, 0, form);
}

bool TPuntoCoord::Lee_Str(const VectorS<DString>& p, int i, EProyeccion form) {
    return p.Numero() >= i + 3 && ReadWords(*this, p[i], p[i + 1], p[i + 2], form);
}

bool TPuntoCoord::Lee_Str(const TPalabrasStr& p, int i, EProyeccion form) {
    return p.Numero >= i + 3 && ReadWords(*this, p[i], p[i + 1], p[i + 2], form);
}

bool TPuntoCoord::Lee_ProyStandard(EProyeccion form, const char* zone, double x, double y, int) {
    if (form == PROY_LatLon) {
        *this = TPuntoGrados(x, y);
        // True even when degrees beyond 360 have left the point empty: Rellenado() tells.
        return true;
    }
    if (form != PROY_UTM) return false;
    const TZona z(zone);
    *this = TPuntoUTM(x, z.Es_Sur() ? y - kFalseNorthingSouth : y, z);
    return true;
}
