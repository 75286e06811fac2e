#include "geo/projections/kinds/TransverseMercator.h"

#include "files/TFicheroZKV.h"
#include "files/markup/TItemXML.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TDatosProyeccion.h"

TProyeccionTransversalMercator::TProyeccionTransversalMercator(EProyeccion codigo)
    : TProyeccionVirtual(codigo), datos{3, 0, 0, 500000, 0.9996} {
    nombre_id = "Transversal Mercator";
    otros_nombres = "Transverse Mercator;Gauss Kruger";
}

bool TProyeccionTransversalMercator::Calculos() {
    planos_.Vacia();
    return true;
}

const TPlanoTransversalMercator* TProyeccionTransversalMercator::Plano(int datum) const {
    const auto* plano = planos_.Ver(datum, [this](const TDatum& d, auto& nuevo) {
        nuevo.emplace(d, datos);
        return datos.escala != 0;
    });
    return plano ? &**plano : nullptr;
}

bool TProyeccionTransversalMercator::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v,
                                                         int datum) const {
    const TPlanoTransversalMercator* plano = Plano(datum);
    v.z = g.alt;
    return plano && plano->A_Plano(g.x, g.y, v.x, v.y);
}

bool TProyeccionTransversalMercator::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g,
                                                         int datum) const {
    const TPlanoTransversalMercator* plano = Plano(datum);
    g.alt = static_cast<float>(v.z);
    return plano && plano->A_Grados(v.x, v.y, g.x, g.y);
}

bool TProyeccionTransversalMercator::Proyecta(std::span<const TPuntoCoord> puntos, std::span<vector2D> xy,
                                              int datum) const {
    const TPlanoTransversalMercator* plano = Plano(datum);
    return plano && plano->A_Plano(puntos, xy) ? Marca_Vacios(puntos, xy)
                                               : TProyeccionVirtual::Proyecta(puntos, xy, datum);
}

void TProyeccionTransversalMercator::Guarda_IMP(DString& texto) const {
    texto.SetPrecision_Floats(8);
    GuardaValores(texto,
                  {datos.lon_origen, datos.lat_origen, datos.falso_norte, datos.falso_este, datos.escala});
}

bool TProyeccionTransversalMercator::Lee_IMP(const TPalabrasStr& palabras) {
    return LeeValores(palabras, {&datos.lon_origen, &datos.lat_origen, &datos.falso_norte, &datos.falso_este,
                                 &datos.escala});
}

bool TProyeccionTransversalMercator::Lee_OZI(const TPalabrasStr& palabras) {
    return LeeValores(palabras, {&datos.lat_origen, &datos.lon_origen, &datos.escala, &datos.falso_este,
                                 &datos.falso_norte});
}

bool TProyeccionTransversalMercator::Lee_Params_WKT(TItemXML& nodo, DString& error) {
    const struct {
        const char* nombre;
        double* valor;
    } parametros[] = {{"latitude_of_origin", &datos.lat_origen},
                      {"central_meridian", &datos.lon_origen},
                      {"scale_factor", &datos.escala},
                      {"false_easting", &datos.falso_este},
                      {"false_northing", &datos.falso_norte}};
    unsigned leidos = 0;
    for (int i = 0; i < nodo.Numero(); i++) {
        TItemXML& hijo = nodo[i];
        if (hijo.Nombre != "PARAMETER" || hijo.Numero() != 1) continue;
        DString nombre = hijo.Valor;
        nombre.A_Minusculas();
        for (unsigned k = 0; k < std::size(parametros); k++) {
            if (nombre != parametros[k].nombre) continue;
            *parametros[k].valor = hijo[0].Valor.atof();
            leidos |= 1u << k;
        }
    }
    if (leidos == 31) return Calculos();
    error = "WKT parameters needed for projection TM";
    return false;
}

void TProyeccionTransversalMercator::GetParams(TParamsProy& p, bool publica) {
    if (publica && sistema_publico) return;
    p.Anyade_Coord(datos.lon_origen, "Lon Origin", false);
    p.Anyade_Coord(datos.lat_origen, "Lat Origin", true);
    p.Anyade_Double(datos.falso_norte, "False Northing");
    p.Anyade_Double(datos.falso_este, "False Easting");
    p.Anyade_Double(datos.escala, "Scale Factor");
}

bool TProyeccionTransversalMercator::LeeDatosStandard(const TDatosProyeccion& d, EProyeccion nuevo_codigo,
                                                      DString& error) {
    if (!LeeComun(d, nuevo_codigo, TDatosProyeccion::CL_Sin_Paralelos, error)) return false;
    datos = {d.lon_origen, d.lat_origen, d.falso_norte, d.falso_este, d.escala};
    return Calculos();
}

bool TProyeccionTransversalMercator::Corta_Rect_Rejilla(TRectCoord& r) const {
    r.Excluye_Longs(datos.lon_origen - 40.1, datos.lon_origen + 40.1);
    return true;
}

TProyeccion_TM_File::TProyeccion_TM_File(EProyeccion codigo) : TProyeccionTM_Fija(codigo) {
    otros_nombres = "";
    datos = {5.38763, 0, -5316592, 155000, 0.9999079};
}

bool TProyeccion_TM_File::Lee(const TStringNomFitx& nombre, DString& error) {
    TFicheroZKV f;
    if (!f.Abre(nombre, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Texto, &error)) return false;
    fichero = nombre.nom_fitx_ext();
    int claves = 0;
    for (DString linea; f.get_linea_CR(linea);)
        if (linea.strlen() && !LeeLinea(linea, claves, error)) return false;
    if (claves) return Calculos();
    error = "Error, some fields missing";
    return false;
}

bool TProyeccion_TM_File::LeeLinea(const DString& linea, int& claves, DString& error) {
    DString clave, valor;
    const auto falla = [&error](const char* motivo, const char* texto = "") {
        error = motivo;
        error << texto;
        return false;
    };
    if (!linea.Separa_Por_Asignacion(clave, valor)) return falla("Error in ", linea);
    clave.A_Mayusculas();
    const struct {
        const char* clave;
        double* valor;
    } numeros[] = {{"LON_ORIGIN", &datos.lon_origen},
                   {"LAT_ORIGIN", &datos.lat_origen},
                   {"SCALE_FACTOR", &datos.escala},
                   {"FN", &datos.falso_norte},
                   {"FE", &datos.falso_este}};
    for (const auto& n : numeros) {
        if (clave != n.clave) continue;
        *n.valor = valor.atof(true);
        claves++;
        return true;
    }
    if (clave == "PREFERED_DATUM") {
        datum_preferido = Datums->Obten_Datum_Str(valor);
        return true;
    }
    if (clave == "OTHER_NAMES") {
        otros_nombres << valor << ";";
        return true;
    }
    if (clave == "VERSION") {
        if (valor.atoi() != 1) return falla("Error in 'VERSION'");
    } else if (clave == "PROJECTION") {
        if (valor != "Transversal Mercator" && valor != "Transveral Mercator")
            return falla("Error in 'PROJECTION'");
    } else if (clave == "NAME") {
        nombre_id = valor;
    } else {
        return false;
    }
    claves++;
    return true;
}
