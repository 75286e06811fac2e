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
bool ReadWords(TPuntoCoord& p, const char* zona, const char* a, const char* b, EProyeccion form) {
    double x = Lee_Angulo(a), y = Lee_Angulo(b);
    if (*a && std::strpbrk(a + 1, "NS")) std::swap(x, y);
    return p.Lee_ProyStandard(form, zona, x, y);
}

TPuntoCoord OnShownDatum(TPuntoCoord p) {
    if (p.Rellenado()) p.Convierte_Datum(-1, GeoHooks.DatumDisplay);
    return p;
}

}  // namespace

void TPuntoCoord::Coord_a_String(DString& texto, bool compact, int datum) const {
    const TPuntoCoord shown = datum < 0 ? OnShownDatum(*this) : *this;
    shown.Coord_a_String(static_cast<EProyeccion>(GeoHooks.Sistema.load()), texto, compact,
                         datum < 0 ? GeoHooks.DatumDisplay.load() : datum);
}

void TPuntoCoord::Coord_a_String(EProyeccion sistema, DString& texto, bool compact, int datum) const {
    texto = "";
    if (!Rellenado()) return;
    if (sistema == PROY_LatLon) {
        TPuntoGrados(Lon(), Lat()).A_Str(texto, compact);
        return;
    }
    const TProyeccionVirtual* proyeccion = ListaProyecciones->Proyeccion_Tipo(sistema);
    TPuntoProyZona p;
    if (sistema == PROY_UTM || sistema == PROY_MGRS) {
        TPuntoUTM u;
        DString x, y;
        A_UTM(u, datum);
        if (sistema == PROY_UTM) {
            u.Str_X(x);
            u.Str_Y(y);
            texto << u.zona.Str() << (compact ? "\t" : "  x=") << x << (compact ? "\t" : "  y=") << y;
        } else if (proyeccion) {
            p.x = u.x, p.y = u.y, p.zona = u.zona.Str(), p.norte = !u.zona.Es_Sur();
            proyeccion->Proy_a_Str(p, texto);
        }
        return;
    }

    TPuntoCoordE e(*this);
    if (!e.Set_Tipo_Coords(sistema, true, datum)) {
        texto = "---";
        return;
    }
    p.x = e.x, p.y = e.y;
    if (proyeccion) {
        p.zona = "31T";
        if (proyeccion->Proy_a_Str(p, texto)) return;
        p.zona = "";
        if (!proyeccion->Proyeccion_a_ProyZona({e.x, e.y, -1}, p)) {
            texto = "---";
            return;
        }
    }
    texto = "";
    if (p.zona.strlen())
        texto << p.zona << (compact ? "\t" : "  ") << "x=";
    else if (!compact)
        texto << "x=";
    texto << TruncInt(std::floor(p.x + 0.5)) << (compact ? "\t" : "  y=") << TruncInt(std::floor(p.y + 0.5));
}

void TPuntoCoord::Coord_a_String_Debug(DString& texto) const { texto << " x=" << Lon() << " y=" << Lat(); }

void TPuntoCoord::Coord_a_String_X(DString& texto) const {
    const TPuntoCoord shown = OnShownDatum(*this);
    if (GeoHooks.Sistema != PROY_UTM) {
        TPuntoGrados(shown.Lon(), shown.Lat()).A_Str_X(texto);
        return;
    }
    TPuntoUTM u;
    DString t;
    shown.A_UTM(u, GeoHooks.DatumDisplay);
    texto << t.Dsprintf("%02d  %06d", u.zona.numero, TruncInt(u.x));
}

void TPuntoCoord::Coord_a_String_Y(DString& texto) const {
    const TPuntoCoord shown = OnShownDatum(*this);
    if (GeoHooks.Sistema != PROY_UTM) {
        TPuntoGrados(shown.Lon(), shown.Lat()).A_Str_Y(texto);
        return;
    }
    TPuntoUTM u;
    shown.A_UTM(u, GeoHooks.DatumDisplay);
    texto.Dsprintf("%07d", TruncInt(u.y));
}

bool TPuntoCoord::A_ProyStandard(EProyeccion form, DString& zona, double& x, double& y, int) const {
    if (form == PROY_LatLon) {
        zona = "A";
        x = Lon(), y = Lat();
        return true;
    }
    if (form != PROY_UTM) return false;
    TPuntoUTM u;
    A_UTM(u);
    zona = u.zona.Str();
    x = u.x;
    y = u.y + (u.zona.Es_Sur() ? kFalseNorthingSouth : 0);
    return true;
}

void TPuntoCoord::Graba_Str(DString& texto, const char* separadores, EProyeccion form) const {
    const char sep = *separadores;
    DString zona;
    double x = 0, y = 0;
    A_ProyStandard(form, zona, x, y);
    texto << zona << sep;
    texto.SetPrecision_Floats(form == PROY_LatLon ? 8 : 1);
    if (form == PROY_LatLon) {
        const char* sign = TPuntoGrados::CharGrados();
        texto << std::fabs(y) << sign << (y >= 0 ? 'N' : 'S') << sep;
        texto << std::fabs(x) << sign << (x >= 0 ? 'E' : 'W');
    } else {
        texto << x << sep << y;
    }
}

double Lee_Angulo(const char* texto) {
    const double v = Datof(texto);
    return *texto && std::strpbrk(texto + 1, "SW") ? -v : v;
}

bool TPuntoCoord::Lee_Str(const char* linea, const char* separadores, EProyeccion form) {
    VectorS<DString> words;
    DString(linea).Separa_En_Palabras(separadores, words, 4);  // the last takes what follows
    return Lee_Str(words, 0, form);
}

bool TPuntoCoord::Lee_Str(const VectorS<DString>& p, int i, EProyeccion form) {
    return p.Numero() >= i + 3 && ReadWords(*this, p[i], p[i + 1], p[i + 2], form);
}

bool TPuntoCoord::Lee_Str(const TPalabrasStr& p, int i, EProyeccion form) {
    return p.Numero >= i + 3 && ReadWords(*this, p[i], p[i + 1], p[i + 2], form);
}

bool TPuntoCoord::Lee_ProyStandard(EProyeccion form, const char* zona, double x, double y, int) {
    if (form == PROY_LatLon) {
        *this = TPuntoGrados(x, y);
        return true;
    }
    if (form != PROY_UTM) return false;
    const TZona z(zona);
    *this = TPuntoUTM(x, z.Es_Sur() ? y - kFalseNorthingSouth : y, z);
    return true;
}
