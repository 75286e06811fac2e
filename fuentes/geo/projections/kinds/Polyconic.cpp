#include "geo/projections/kinds/Polyconic.h"

#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoGrados.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

TProyeccionPolyconic::TProyeccionPolyconic() : TProyeccionVirtual(PROY_Polyconic) {
    nombre_id = "Polyconic";
    otros_nombres = "Polyconic (American)";
}

bool TProyeccionPolyconic::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const double a = Datums->Ver(datum).a, fi = g.y * rad_proy, la = Dif_Longitud(g.x, lon_origen);
    v.x = la, v.y = pi_proy;
    if (std::fabs(fi) > 1e-10) {
        const double E = la * std::sin(fi), t = std::tan(fi);
        v.x = std::sin(E) / t;
        v.y += (1 - std::cos(E)) / t + fi;
    }
    v.x *= a, v.y *= a;
    return true;
}

bool TProyeccionPolyconic::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const double a = Datums->Ver(datum).a, A = v.y / a - pi_proy, B = v.x / a;
    double fi = A, la = B;
    if (std::fabs(A) <= 1e-10) {
        fi = 0;
    } else {
        double cambio = 1;
        for (int i = 0; i < 10 && std::fabs(cambio) > 1e-10; i++) {
            const double t = std::tan(fi);
            cambio = (A * (fi * t + 1) - fi - 0.5 * (B * B + A * A + fi * fi) * t) / ((fi - A) / t - 1);
            fi -= cambio;
        }
        if (!(std::fabs(cambio) <= 1e-10 && std::fabs(fi) < pi_proy / 2 + 1e-10)) return false;
        la = std::asin(B * std::tan(fi)) / std::sin(fi);
    }
    g.x = lon_origen + la / rad_proy, g.y = fi / rad_proy;
    return std::isfinite(la);
}

void TProyeccionPolyconic::Guarda_IMP(DString& texto) const { GuardaValores(texto, {lon_origen}); }

bool TProyeccionPolyconic::Lee_IMP(const TPalabrasStr& palabras) {
    return LeeValores(palabras, {&lon_origen});
}

bool TProyeccionPolyconic::Lee_OZI(const TPalabrasStr& palabras) {
    if (palabras.Numero < 3) return false;
    lon_origen = Datof(palabras[2]);
    return true;
}

void TProyeccionPolyconic::GetParams(TParamsProy& p, bool) {
    p.Anyade_Coord(lon_origen, "Lon Origin", false);
}

bool TProyeccionPolyconic::LeeDatosStandard(const TDatosProyeccion& datos, EProyeccion nuevo_codigo,
                                            DString& error) {
    lon_origen = datos.lon_origen;
    datum_preferido = datos.datum_preferido;
    return TProyeccionVirtual::LeeDatosStandard(datos, nuevo_codigo, error);
}

bool TProyeccionPolyconic::Corta_Rect_Rejilla(TRectCoord& r) const {
    r.Excluye_Longs(lon_origen - 90.5, lon_origen + 90.5);
    return true;
}
