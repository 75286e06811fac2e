/*
 * Reads a definition file of KEY=VALUE lines into the fields and notes in keys which parameters
 * were given. Lee starts from a blank object and hands the non-empty lines to ReadLine, which ends
 * the whole read at the first line it cannot accept. Values from earlier lines stay in place after
 * such a failure, so the fields count only when Lee returns true.
 */
#include "geo/projections/TDatosProyeccion.h"

#include "files/TFicheroZKV.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoGrados.h"

namespace {

double AngleFrom(const char* text) {
    bool isLatitude;
    double v;
    DString error;
    // Text that Lee_Coord refuses is taken as a plain number, so its error is dropped here.
    return TPuntoGrados::Lee_Coord(text, isLatitude, v, error) ? v : Datof(text);
}

}  // namespace

bool TDatosProyeccion::Lee(const TStringNomFitx& fileName, DString& error) {
    TFicheroZKV file;
    // The reset comes after opening: a file that cannot be opened leaves the old values untouched.
    if (!file.Abre(fileName, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    *this = TDatosProyeccion();
    bool blank = true;
    for (DString line; file.get_linea_CR(line);) {
        if (!line.strlen()) continue;
        if (!ReadLine(line, error)) return false;
        blank = false;
    }
    if (blank) error = "TDatosProyeccion Err 1";
    return !blank;
}

// A repeated key overwrites its earlier value, except OTHER_NAMES and VERIF_POINT, which append:
// "A" and then "B" give "A;B;".
bool TDatosProyeccion::ReadLine(const DString& line, DString& error) {
    DString key, value;
    if (!line.Separa_Por_Asignacion(key, value)) {
        error = "TDatosProyeccion Err 2";
        return false;
    }
    key.A_Mayusculas();
    if (key == "VERSION") {
        if (value.atoi() != 1) {
            error = "TDatosProyeccion Err 3";
            return false;
        }
        // The bits tell a value that was given from a default, which may be equal, such as an
        // origin of 0.
        keys |= CL_Version;
    } else if (key == "PROJECTION") {
        proyeccion = value, keys |= CL_Projection;
    } else if (key == "NAME") {
        nombre = value, keys |= CL_Name;
    } else if (key == "LON_ORIGIN") {
        originLon = AngleFrom(value), keys |= CL_OriginLon;
    } else if (key == "LAT_ORIGIN") {
        originLat = AngleFrom(value), keys |= CL_OriginLat;
    } else if (key == "SCALE_FACTOR") {
        escala = value.atof(), keys |= CL_Scale;
    } else if (key == "FN") {
        falseNorthing = value.atof(), keys |= CL_FalseNorthing;
    } else if (key == "FE") {
        falseEasting = value.atof(), keys |= CL_FalseEasting;
    } else if (key == "LAT1") {
        lat1 = AngleFrom(value), keys |= CL_Lat1;
    } else if (key == "LAT2") {
        lat2 = AngleFrom(value), keys |= CL_Lat2;
    } else if (key == "PREFERED_DATUM") {
        // This key and the next three set no bit, so a test of keys cannot tell that they are
        // absent.
        preferredDatum = Datums->Obten_Datum_Str(value);
    } else if (key == "OTHER_NAMES") {
        otherNames << value << ";";
    } else if (key == "VERIF_POINT") {
        checkPoints << value << ";";
    } else if (key == "UNIT") {
        xyUnit = value.Strcmpi("FEET") == 0 ? UNI_Foot : UNI_Metre;
    } else {
        error = "TDatosProyeccion Err 4";
        return false;
    }
    return true;
}
