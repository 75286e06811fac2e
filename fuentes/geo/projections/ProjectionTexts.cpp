#include <algorithm>
#include <array>

#include "base/ErrorTexts.h"
#include "files/TFicheroZKV.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TGestorWKT.h"
#include "geo/projections/TProyeccion.h"
#include "geo/projections/WellKnownText.h"
#include "geo/projections/kinds/UTM.h"

// Projections in map, header and shape files.

namespace {

TEnumUnidades Unit(const char* nombre) { return *nombre ? Unidades.Busca_Unidad(nombre) : UNI_Metre; }

DString Digits(double v) {
    DString t;
    t.Print_Float_NoZeros(v);
    return t;
}

}  // namespace

// "0,UTM,31,N,|m,m,1,500,0"

void TProyeccion::Guarda_IMP(DString& texto) const {
    if (!def_) return;
    DString t;
    t.SetPrecision_Floats(8);
    t << static_cast<int>(Get_Proyeccion()) << "," << Nombre_ID() << ",";
    def_->Guarda_IMP(t);
    if (TieneOffsets()) {
        const TOffsetsProyeccion& o = Offsets();
        t << "|" << Unidades.Nombre_Unidad(o.xyUnit) << "," << Unidades.Nombre_Unidad(o.zUnit) << ","
          << o.factor_z << "," << o.offsets.x << "," << o.offsets.y;
        if (o.offsets.z != 0) t << "," << o.offsets.z;
    }
    texto << t;
}

bool TProyeccion::Lee_IMP(const char* texto, DString& error) {
    DString t = texto, rest;
    if (const int bar = t.strchr('|'); bar > 0) {
        rest = t.SubString(bar + 1);
        t = t.SubString(0, bar);
    }
    if (!t.strlen()) return Fail(error, "Projection not found");
    if (Disdigit(t[0])) {
        const int comma = t.strchr(',');
        if (comma < 0 || comma == t.strlen() - 1)
            return Set_Proyeccion(static_cast<EProyeccion>(t.atoi())) ||
                   Fail(error, "Error reading IMP file, projection not accepted: ", t);
        t = t.SubString(comma + 1);  // the name tells, numbers may differ
    }
    const TPalabrasStr words(t, ",");
    if (!Set_Proyeccion(words[0]))
        return Fail(error, "Error reading IMP file, projection not accepted: ", words[0]);
    bool ok = Own()->Lee_IMP(words);

    const TPalabrasStr o(rest, ",", -1, true);
    if (ok && o.Numero >= 5) {
        const TEnumUnidades xy = Unit(o[0]), z = Unit(o[1]);
        const double factor_z = Datof(o[2]);
        ok = xy != UNI_None && z != UNI_None && factor_z != 0;
        if (ok)
            ChangeOffsets([&](TOffsetsProyeccion& news) {
                const double up = o.Numero > 5 ? Datof(o[5]) : 0;
                news = {xy, z, {Datof(o[3]), Datof(o[4]), up}, static_cast<float>(factor_z)};
            });
    }
    Verifica_TM_a_UTM();
    return ok || Fail(error, "Error reading IMP file: ", words[0]);
}

bool TProyeccion::Guarda_Ozi(DString& nombre, DString& parametros, DString& error) const {
    parametros = ",,,,,,,,,";
    if (Get_Proyeccion() == PROY_LatLon)
        nombre = "Latitude/Longitude";
    else if (Get_Proyeccion() == PROY_UTM)
        nombre = "(UTM) Universal Transverse Mercator";
    else
        // "This VarnoGPS version does not accept saving this projection for Ozi"
        return Fail(error, PtrIdiomaDef->DudazUZI[24261]);
    return true;
}

bool TProyeccion::Lee_OZI(const char* proyeccion, const char* parametros, DString& error) {
    const DString linea = proyeccion, values = parametros;
    const TPalabrasStr p(linea, ",");
    if (p.Numero < 2) return Fail(error, "Error reading MAP file.");
    if (!Set_Proyeccion(p[1]))
        return Fail(error, "Error reading MAP file: projection not compatible with Varno-GPS: ", p[1]);
    ChangeOffsets([](TOffsetsProyeccion& o) { o = {}; });
    if (def_->publicSystem) return true;  // a national grid: its parameters are known, the file has none
    return Own()->Lee_OZI(TPalabrasStr(values, ",", -1, true)) || Fail(error, "Error reading MAP file.");
}

void TProyeccion::Guarda_ZNA(TFicheroZKV& fichero) const { fichero << static_cast<int>(Get_Proyeccion()); }

void TProyeccion::Lee_ZNA(TFicheroZKV& fichero) {
    int codigo;
    fichero >> codigo;
    if (codigo > 9 || !Set_Proyeccion(static_cast<EProyeccion>(codigo))) Set_Proyeccion(PROY_LatLon);
}

// ".prj" files

bool TProyeccion::Grava_PRJ(const TStringNomFitx& nombre, DString& error, int datum) const {
    TStringNomFitx prj = nombre;
    prj.Cambia_Ext("PRJ");
    TFicheroZKV f;
    const int modo = TFicheroZKV::MF_Write | TFicheroZKV::MF_Text | TFicheroZKV::MF_WithoutBom;
    if (!f.Abre(prj, modo, &error)) return false;
    return Grava_PRJ(f, error, datum) && f.CierraEx(true, &error);
}

bool TProyeccion::Grava_PRJ(TFicheroZKV& f, DString&, int datum) const {
    const auto linea = [&f](const char* clave, const char* valor) {
        DString t;
        t.Dsprintf("%-14s%s\r\n", clave, valor);
        f.PonTokenBin(t.c_str(), t.strlen());
    };
    const bool degrees = Get_Proyeccion() == PROY_LatLon;
    DString imp, datumName;
    Guarda_IMP(imp);
    if (degrees) {
        linea("Projection", "GEOGRAPHIC");
    } else if (Get_Proyeccion() == PROY_UTM && Offsets().xyUnit == UNI_Metre) {
        const TZona zona = Get_Zona_UTM();
        DString t;
        linea("Projection", "UTM");
        linea("Zone", t.Dsprintf("%d%c", zona.numero, zona.Es_Sur() ? 'S' : 'N'));
    } else {
        linea("Projection", imp);
    }
    Datums->Obten_Str(datumName, datum);
    linea("Datum", datumName);
    linea("Zunits", "METERS");
    linea("Units", degrees ? "DD" : "METERS");
    const vector3D& v = Offsets().offsets;
    if (v.norma() > 1e-6) {
        linea("Xshift", Digits(v.x));
        linea("Yshift", Digits(v.y));
    }
    return true;
}

bool TProyeccion::Lee_PRJ(const TStringNomFitx& nombre, DString& error, int& datum) {
    TFicheroZKV f;
    return f.Abre(nombre, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error) && Lee_PRJ(f, error, datum);
}

bool TProyeccion::Lee_PRJ(TFicheroZKV& f, DString& error, int& datum) {
    const long long inicio = f.PosActual64();
    DString linea;
    while (f.get_linea_CR(linea) && !linea.strlen()) {
    }
    f.Posicionate64(inicio);
    return linea.strchr('[') > 0 ? Lee_PRJ_SHP(f, error, datum) : Lee_PRJ_DEM(f, error, datum);
}

bool TProyeccion::Lee_PRJ_DEM(TFicheroZKV& f, DString& error, int& datum) {
    bool hasProjection = false, hasDatum = false;
    TProyeccionUTM zona;
    vector3D displacement(0, 0, 0);
    for (DString linea; f.get_linea_CR(linea);) {
        DString clave, valor;
        if (!linea.Separa_en_Dos_Por(clave, valor, '\t') && !linea.Separa_en_Dos_Por(clave, valor, ' '))
            continue;
        clave.Saca_EspaciosTabs_AntesDespues();
        valor.Saca_EspaciosTabs_AntesDespues();
        if (clave == "Projection") {
            hasProjection = Lee_DEM_HDR(valor, error) || (valor.strchr(',') >= 0 && Lee_IMP(valor, error));
            if (!hasProjection) return false;
        } else if (clave == "Datum") {
            datum = Datums->Obten_Datum_Str(valor);
            hasDatum = datum >= 0;
            if (!hasDatum) return Fail(error, PtrIdiomaDef->DudazUZI[56], valor);  // "Unknown datum: "
        } else if (clave == "Zone") {
            zona.Lee_TXT(valor);
        } else if (clave == "Xshift") {
            displacement.x = valor.atof();
        } else if (clave == "Yshift") {
            displacement.y = valor.atof();
        }
    }
    if (!hasProjection || !hasDatum) return Fail(error, "Data not found in PRJ file.");
    if (zona.zona.numero) Set_Zona_UTM(zona.zona);
    if (displacement.norma() > 0) Set_offsets(displacement);
    Verifica_TM_a_UTM();
    return true;
}

namespace {

constexpr double kFoot = 0.3048;

// The number of a child such as UNIT["Meter",1]; `none` when it has none.
double Numero(const TItemXML& node, const char* nombre, double none) {
    for (int i = 0; i < node.Numero(); i++)
        if (node[i].Nombre == nombre && node[i]["float"][0]) return Datof(node[i]["float"]);
    return none;
}

// The unit of the projected coordinates, in metres: 1, or a foot of one kind or another.
bool ReadUnit(const TItemXML& proyeccion, double& metros, DString& error) {
    metros = Numero(proyeccion, "UNIT", 1);
    return std::fabs(metros - 1) < 1e-6 || std::fabs(metros - kFoot) < 1e-6 ||
           Fail(error, "Unknown length unit in WKT prj file: ", proyeccion["UNIT"]);
}

constexpr double kDegree = 0.017453292519943295;

// Latitudes and longitudes in other angles than degrees from Greenwich would put everything elsewhere.
bool AreDegrees(const TItemXML& geographicItem, DString& error) {
    if (std::fabs(Numero(geographicItem, "UNIT", kDegree) - kDegree) > 1e-6)
        return Fail(error, "Unknown angle unit in WKT prj file: ", geographicItem["UNIT"]);
    return std::fabs(Numero(geographicItem, "PRIMEM", 0)) < 1e-6 ||
           Fail(error, "Unknown prime meridian in WKT prj file: ", geographicItem["PRIMEM"]);
}

// Brings a projection's own angles to degrees from Greenwich: France counted in grads from Paris.
void ConvertAngles(TItemXML& proyeccion) {
    const TItemXML* const geographicItem = std::as_const(proyeccion).Busca_Item("GEOGCS");
    if (!geographicItem) return;
    const double unit = Numero(*geographicItem, "UNIT", kDegree) / kDegree;
    const double meridian = Numero(*geographicItem, "PRIMEM", 0);
    if (std::fabs(unit - 1) < 1e-6 && std::fabs(meridian) < 1e-6) return;
    for (int i = 0; i < proyeccion.Numero(); i++) {
        TItemXML& p = proyeccion[i];
        if (p.Nombre != "PARAMETER" || p.Numero() != 1) continue;
        DString nombre = p.Value;
        nombre.A_Minusculas();
        const bool isLongitude = nombre == "central_meridian" || nombre.strncmp("longitude_of_") == 0;
        if (isLongitude || nombre.strncmp("latitude_of_") == 0 || nombre.strncmp("standard_parallel_") == 0)
            p[0].Value.Dsprintf("%.12f", p[0].Value.atof() * unit + (isLongitude ? meridian : 0));
    }
}

// TOWGS84: three shifts, and what else it may have.
std::array<double, 7> ShiftOf(const TItemXML& geographicItem) {
    std::array<double, 7> numbers{};
    const TItemXML* const shift = geographicItem.Busca_Item("TOWGS84");
    if (!shift) return numbers;
    numbers[0] = Datof(shift->Value);
    for (int i = 0; i < std::min(shift->Numero(), 6); i++) numbers[size_t(i) + 1] = Datof((*shift)[i].Value);
    return numbers;
}

// Others tell that which was published for the place.
bool HasShiftOfList(const TItemXML& geographicItem, int datum) {
    const TDatum& d = Datums->See(datum);
    const std::array<double, 7> own{d.dx, d.dy, d.dz}, told = ShiftOf(geographicItem);
    return std::ranges::equal(own, told, [](double a, double b) { return std::fabs(a - b) < 0.01; });
}

// Of today's national systems there are more than the list has. They share their ellipsoid, and lie within
// two metres of WGS 84. The others that share it are in the list, but for two.
bool IsGeocentric(const TItemXML& geographicItem) {
    for (const char* elsewhere : {"GCS_VN_2000", "GCS_KUDAMS"})
        if (geographicItem.Value == elsewhere) return false;
    const TItemXML* const ellipsoid = geographicItem.Busca_Item("SPHEROID");
    if (!ellipsoid || ellipsoid->Numero() < 2 || ShiftOf(geographicItem) != std::array<double, 7>{})
        return false;
    const TDatum& wgs84 = Datums->See(0);
    return std::fabs(Datof((*ellipsoid)[0].Value) - wgs84.a) < 0.5 &&
           std::fabs(Datof((*ellipsoid)[1].Value) - wgs84.inv_f) < 1e-5;
}

// Of one without a name that is known.
int DatumOfFigures(const TItemXML& geographicItem) {
    const TItemXML* const ellipsoid = geographicItem.Busca_Item("SPHEROID");
    const std::array<double, 7> shift = ShiftOf(geographicItem);
    const bool turned = std::any_of(shift.begin() + 3, shift.end(), [](double part) { return part != 0; });
    if (!ellipsoid || ellipsoid->Numero() < 2 || turned || shift == std::array<double, 7>{}) return -1;
    return Datums->OfFigures(
        {Datof((*ellipsoid)[0].Value), Datof((*ellipsoid)[1].Value), shift[0], shift[1], shift[2]});
}

// Brings the parameters from feet to metres. Those of surveyors are longer by some millionths, which goes
// into the scale.
void ConvertFeet(TItemXML& proyeccion, double metros) {
    for (int i = 0; i < proyeccion.Numero(); i++) {
        TItemXML& p = proyeccion[i];
        if (p.Nombre != "PARAMETER" || p.Numero() != 1) continue;
        const bool escala = Dstrcmpi(p.Value, "scale_factor") == 0;
        if (!escala && Dstrcmpi(p.Value, "false_easting") && Dstrcmpi(p.Value, "false_northing")) continue;
        const double v = p[0].Value.atof() * (escala ? kFoot / metros : kFoot);
        p[0].Value.Dsprintf("%.12f", v);
    }
}

}  // namespace

bool TProyeccion::Lee_PRJ_SHP(TFicheroZKV& f, DString& error, int& datum) {
    TItemXML raiz;
    if (!TGestorWKT().Lee(f, raiz, error)) return false;
    TItemXML* proyeccion = raiz.Busca_Item("PROJCS");
    if (proyeccion) {
        DString nombre = (*proyeccion)["PROJECTION"];
        if (!nombre.strlen()) return Fail(error, "PROJECTION tag not found");
        nombre.Sustituye('_', ' ');
        if (!Set_Proyeccion(ProjectionOfMethod(nombre, *proyeccion)))
            return Fail(error, "WKT Projection not found ", nombre);
        double metros;
        if (!ReadUnit(*proyeccion, metros, error)) return false;
        const bool inFeet = metros < 0.5;
        if (inFeet) ConvertFeet(*proyeccion, metros);
        ConvertAngles(*proyeccion);
        error = "";
        if (!Own()->Lee_Params_WKT(*proyeccion, error) &&
            (error.strlen() || !ReadParameters(*Own(), *proyeccion, error)))
            return error.strlen() ? false : Fail(error, "Cannot read this proyection params.");
        Set_unidad_xy(inFeet ? UNI_Foot : UNI_Metre);
        Set_offsets(Offsets().offsets * (inFeet ? 1 / kFoot : 1));
        Verifica_TM_a_UTM();
    } else {
        Set_Proyeccion(PROY_LatLon);
    }

    const TItemXML* geographicItem = raiz.Busca_Item("GEOGCS");
    if (!geographicItem) return Fail(error, "Datum info not found in WKT prj file");
    if (!proyeccion && !AreDegrees(*geographicItem, error)) return false;
    datum = Datums->Obten_Datum_Geotiff(geographicItem->Value);
    if (datum < 0 && proyeccion) datum = Datums->Obten_Datum_Geotiff((*proyeccion)["DATUM"]);
    if (datum < 0) datum = Datums->Obten_Datum_Geotiff((*geographicItem)["DATUM"]);
    if (datum < 0 && IsGeocentric(*geographicItem)) datum = 0;
    if (datum < 0) datum = DatumOfFigures(*geographicItem);
    // With the shift of the list this program has written it.
    if (datum >= 0 && !HasShiftOfList(*geographicItem, datum)) datum = Datums->ByRegion(datum);
    return datum >= 0 || Fail(error, "Unknown Datum in WKT prj file:", geographicItem->Value);
}

// Other headers

bool TProyeccion::Lee_ECW(const char* nombre, DString& error) {
    if (!Set_Proyeccion(std::strcmp(nombre, "MERCATOR") ? nombre : "Elliptical Mercator"))
        return Fail(error, "Error reading ECW, projection not accepted: ", nombre);
    error = "";
    return true;
}

bool TProyeccion::Lee_DEM_HDR(const char* nombre, DString& error) {
    return Set_Proyeccion(nombre) || Fail(error, "Error reading DEM, projection not accepted: ", nombre);
}

bool TProyeccion::Lee_DEM_AUX(const char* texto, DString& error) {
    const DString t = texto;
    const TPalabrasStr p(t, " ", 3);
    if (!Set_Proyeccion(p[0])) return Fail(error, "Error reading DEM, projection not accepted: ", texto);
    if (std::strcmp(p[0], "UTM")) return true;
    TProyeccionUTM zona;
    if (!zona.Lee_TXT(p[1])) return Fail(error, "Error reading DEM, projection 1");
    Set_Zona_UTM(zona.zona);
    return true;
}
