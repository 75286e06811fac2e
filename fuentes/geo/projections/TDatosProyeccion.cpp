#include "geo/projections/TDatosProyeccion.h"

#include "files/TFicheroZKV.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoGrados.h"

namespace {

double Angulo(const char* texto) {
    bool es_latitud;
    double v;
    DString error;
    return TPuntoGrados::Lee_Coord(texto, es_latitud, v, error) ? v : Datof(texto);
}

}  // namespace

bool TDatosProyeccion::Lee(const TStringNomFitx& nombre_fichero, DString& error) {
    TFicheroZKV fichero;
    if (!fichero.Abre(nombre_fichero, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Texto, &error)) return false;
    *this = TDatosProyeccion();
    bool vacio = true;
    for (DString linea; fichero.get_linea_CR(linea);) {
        if (!linea.strlen()) continue;
        if (!LeeLinea(linea, error)) return false;
        vacio = false;
    }
    if (vacio) error = "TDatosProyeccion Err 1";
    return !vacio;
}

bool TDatosProyeccion::LeeLinea(const DString& linea, DString& error) {
    DString clave, valor;
    if (!linea.Separa_Por_Asignacion(clave, valor)) {
        error = "TDatosProyeccion Err 2";
        return false;
    }
    clave.A_Mayusculas();
    if (clave == "VERSION") {
        if (valor.atoi() != 1) {
            error = "TDatosProyeccion Err 3";
            return false;
        }
        claves |= CL_Version;
    } else if (clave == "PROJECTION") {
        proyeccion = valor, claves |= CL_Proyeccion;
    } else if (clave == "NAME") {
        nombre = valor, claves |= CL_Nombre;
    } else if (clave == "LON_ORIGIN") {
        lon_origen = Angulo(valor), claves |= CL_Lon_Origen;
    } else if (clave == "LAT_ORIGIN") {
        lat_origen = Angulo(valor), claves |= CL_Lat_Origen;
    } else if (clave == "SCALE_FACTOR") {
        escala = valor.atof(), claves |= CL_Escala;
    } else if (clave == "FN") {
        falso_norte = valor.atof(), claves |= CL_Falso_Norte;
    } else if (clave == "FE") {
        falso_este = valor.atof(), claves |= CL_Falso_Este;
    } else if (clave == "LAT1") {
        lat1 = Angulo(valor), claves |= CL_Lat1;
    } else if (clave == "LAT2") {
        lat2 = Angulo(valor), claves |= CL_Lat2;
    } else if (clave == "PREFERED_DATUM") {
        datum_preferido = Datums->Obten_Datum_Str(valor);
    } else if (clave == "OTHER_NAMES") {
        otros_nombres << valor << ";";
    } else if (clave == "VERIF_POINT") {
        puntos_comprobacion << valor << ";";
    } else if (clave == "UNIT") {
        unidad_xy = valor.Strcmpi("FEET") == 0 ? UNI_Pie : UNI_Metro;
    } else {
        error = "TDatosProyeccion Err 4";
        return false;
    }
    return true;
}
