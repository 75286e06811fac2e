#include "geo/projections/TDatosProyeccion.h"

#include "files/TFicheroZKV.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoGrados.h"

namespace {

double Angulo(const char* texto) {
    bool isLatitude;
    double v;
    DString error;
    return TPuntoGrados::Lee_Coord(texto, isLatitude, v, error) ? v : Datof(texto);
}

}  // namespace

bool TDatosProyeccion::Lee(const TStringNomFitx& fileName, DString& error) {
    TFicheroZKV fichero;
    if (!fichero.Abre(fileName, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    *this = TDatosProyeccion();
    bool vacio = true;
    for (DString linea; fichero.get_linea_CR(linea);) {
        if (!linea.strlen()) continue;
        if (!ReadLine(linea, error)) return false;
        vacio = false;
    }
    if (vacio) error = "TDatosProyeccion Err 1";
    return !vacio;
}

bool TDatosProyeccion::ReadLine(const DString& linea, DString& error) {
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
        keys |= CL_Version;
    } else if (clave == "PROJECTION") {
        proyeccion = valor, keys |= CL_Projection;
    } else if (clave == "NAME") {
        nombre = valor, keys |= CL_Name;
    } else if (clave == "LON_ORIGIN") {
        originLon = Angulo(valor), keys |= CL_OriginLon;
    } else if (clave == "LAT_ORIGIN") {
        originLat = Angulo(valor), keys |= CL_OriginLat;
    } else if (clave == "SCALE_FACTOR") {
        escala = valor.atof(), keys |= CL_Scale;
    } else if (clave == "FN") {
        falseNorthing = valor.atof(), keys |= CL_FalseNorthing;
    } else if (clave == "FE") {
        falseEasting = valor.atof(), keys |= CL_FalseEasting;
    } else if (clave == "LAT1") {
        lat1 = Angulo(valor), keys |= CL_Lat1;
    } else if (clave == "LAT2") {
        lat2 = Angulo(valor), keys |= CL_Lat2;
    } else if (clave == "PREFERED_DATUM") {
        preferredDatum = Datums->Obten_Datum_Str(valor);
    } else if (clave == "OTHER_NAMES") {
        otherNames << valor << ";";
    } else if (clave == "VERIF_POINT") {
        checkPoints << valor << ";";
    } else if (clave == "UNIT") {
        xyUnit = valor.Strcmpi("FEET") == 0 ? UNI_Foot : UNI_Metre;
    } else {
        error = "TDatosProyeccion Err 4";
        return false;
    }
    return true;
}
