/*
 * Writes projections to the headers of several map formats and reads them back. Each reader first
 * chooses the projection by name or code, then has it read its own parameters, and last sets zone,
 * unit and shift, because these belong to the projection chosen. Most readers return false with a
 * text in the error argument. For ".prj" files the first line that isn't empty decides between
 * plain keys with values and well-known text; the latter is converted to metres and to degrees
 * from Greenwich before its parameters are read, and its datum is searched for in several steps.
 */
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

// An empty name means metres; an unknown one is left for the caller to refuse.
TEnumUnidades Unit(const char* name) { return *name ? Unidades.Busca_Unidad(name) : UNI_Metre; }

bool IsUtm(const TProyeccionVirtual* p) {  // also in a zone that the program has chosen
    return dynamic_cast<const TProyeccionUTM*>(p);
}

DString Digits(double v) {
    DString t;
    t.Print_Float_NoZeros(v);
    return t;
}

}  // namespace

// "0,UTM,31,N,|m,m,1,500,0"

void TProyeccion::Guarda_IMP(DString& text) const {
    if (!def_) return;
    DString t;
    t.SetPrecision_Floats(8);
    t << static_cast<int>(Get_Proyeccion()) << "," << Nombre_ID() << ",";
    def_->Guarda_IMP(t);
    if (TieneOffsets()) {
        const TOffsetsProyeccion& o = Offsets();
        t << "|" << Unidades.Nombre_Unidad(o.xyUnit) << "," << Unidades.Nombre_Unidad(o.zUnit) << ","
          << o.factor_z << "," << o.offsets.x << "," << o.offsets.y;
        // The vertical shift is written only when there is one, so the list after the bar has five
        // values or six; Lee_IMP takes both.
        if (o.offsets.z != 0) t << "," << o.offsets.z;
    }
    text << t;
}

bool TProyeccion::Lee_IMP(const char* text, DString& error) {
    DString t = text, rest;
    // What follows the bar is unit and shift: "0,UTM,31,N,|m,m,1,500,0" splits into "0,UTM,31,N,"
    // and "m,m,1,500,0".
    if (const int bar = t.strchr('|'); bar > 0) {
        rest = t.SubString(bar + 1);
        t = t.SubString(0, bar);
    }
    if (!t.strlen()) return Fail(error, "Projection not found");
    if (Disdigit(t[0])) {
        const int comma = t.strchr(',');
        // A code alone, "2" or "2,", has no name after it, so here the number has to tell.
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
    // With fewer than five values nothing is changed and nothing is refused: the part after the
    // bar may be absent.
    if (ok && o.Numero >= 5) {
        const TEnumUnidades xy = Unit(o[0]), z = Unit(o[1]);
        const double factor_z = Datof(o[2]);
        // A factor of 0 is refused because altitudes are divided by it on the way back from the
        // plane.
        ok = xy != UNI_None && z != UNI_None && factor_z != 0;
        if (ok)
            ChangeOffsets([&](TOffsetsProyeccion& news) {
                const double up = o.Numero > 5 ? Datof(o[5]) : 0;
                news = {xy, z, {Datof(o[3]), Datof(o[4]), up}, static_cast<float>(factor_z)};
            });
    }
    // Has to come after the parameters, which it looks at.
    Verifica_TM_a_UTM();
    return ok || Fail(error, "Error reading IMP file: ", words[0]);
}

bool TProyeccion::Guarda_Ozi(DString& name, DString& parameters, DString& error) const {
    parameters = ",,,,,,,,,";
    if (Get_Proyeccion() == PROY_LatLon)
        name = "Latitude/Longitude";
    else if (IsUtm(def_))
        name = "(UTM) Universal Transverse Mercator";
    else
        // "This VarnoGPS version does not accept saving this projection for Ozi"
        return Fail(error, PtrIdiomaDef->DudazUZI[24261]);
    return true;
}

bool TProyeccion::Lee_OZI(const char* projection, const char* parameters, DString& error) {
    const DString line = projection, values = parameters;
    const TPalabrasStr p(line, ",");
    // The projection's name is the second field, so a line without a comma can't be used.
    if (p.Numero < 2) return Fail(error, "Error reading MAP file.");
    if (!Set_Proyeccion(p[1]))
        return Fail(error, "Error reading MAP file: projection not compatible with Varno-GPS: ", p[1]);
    // The format states no shift, so one left from an earlier projection must go.
    ChangeOffsets([](TOffsetsProyeccion& o) { o = {}; });
    if (def_->publicSystem) return true;  // a national grid: its parameters are known, the file has none
    return Own()->Lee_OZI(TPalabrasStr(values, ",", -1, true)) || Fail(error, "Error reading MAP file.");
}

void TProyeccion::Guarda_ZNA(TFicheroZKV& file) const { file << static_cast<int>(Get_Proyeccion()); }

void TProyeccion::Lee_ZNA(TFicheroZKV& file) {
    int code;
    file >> code;
    // Codes above 9 and those not accepted become latitude and longitude, so the reader leaves a
    // usable projection without reporting an error.
    if (code > 9 || !Set_Proyeccion(static_cast<EProyeccion>(code))) Set_Proyeccion(PROY_LatLon);
}

// ".prj" files

bool TProyeccion::Grava_PRJ(const TStringNomFitx& name, DString& error, int datum) const {
    TStringNomFitx prj = name;
    prj.Cambia_Ext("PRJ");
    TFicheroZKV f;
    const int mode = TFicheroZKV::MF_Write | TFicheroZKV::MF_Text | TFicheroZKV::MF_WithoutBom;
    if (!f.Abre(prj, mode, &error)) return false;
    // Closing counts as part of writing: an error there makes the result false too.
    return Grava_PRJ(f, error, datum) && f.CierraEx(true, &error);
}

bool TProyeccion::Grava_PRJ(TFicheroZKV& f, DString&, int datum) const {
    const auto line = [&f](const char* key, const char* value) {
        DString t;
        // Keys are padded to 14 columns, so "Units" is followed by nine spaces. Lee_PRJ_DEM splits
        // at a space and trims the rest.
        t.Dsprintf("%-14s%s\r\n", key, value);
        f.PonTokenBin(t.c_str(), t.strlen());
    };
    const bool degrees = Get_Proyeccion() == PROY_LatLon;
    DString imp, datumName;
    Guarda_IMP(imp);
    if (degrees) {
        // UTM has its own two lines only in metres. In other units the whole IMP text is written
        // instead, as it also carries the unit.
        line("Projection", "GEOGRAPHIC");
    } else if (IsUtm(def_) && Offsets().xyUnit == UNI_Metre) {
        const TZona zone = Get_Zona_UTM();
        DString t;
        line("Projection", "UTM");
        // The file wants the hemisphere, not the band: 31T is written as "31N", 5H as "5S".
        line("Zone", t.Dsprintf("%d%c", zone.numero, zone.Es_Sur() ? 'S' : 'N'));
    } else {
        line("Projection", imp);
    }
    Datums->Obten_Str(datumName, datum);
    line("Datum", datumName);
    line("Zunits", "METERS");
    line("Units", degrees ? "DD" : "METERS");
    const vector3D& v = Offsets().offsets;
    // A shift below a thousandth of a millimetre in metres counts as none, and its lines are left
    // out.
    if (v.norma() > 1e-6) {
        line("Xshift", Digits(v.x));
        line("Yshift", Digits(v.y));
    }
    return true;
}

bool TProyeccion::Lee_PRJ(const TStringNomFitx& name, DString& error, int& datum) {
    TFicheroZKV f;
    return f.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error) && Lee_PRJ(f, error, datum);
}

bool TProyeccion::Lee_PRJ(TFicheroZKV& f, DString& error, int& datum) {
    const long long start = f.PosActual64();
    DString line;
    while (f.get_linea_CR(line) && !line.strlen()) {
    }
    // Both readers need the file from where it began, so the lines used for the test are given
    // back. A bracket after at least one character, as in PROJCS["..., means well-known text.
    f.Posicionate64(start);
    return line.strchr('[') > 0 ? Lee_PRJ_SHP(f, error, datum) : Lee_PRJ_DEM(f, error, datum);
}

bool TProyeccion::Lee_PRJ_DEM(TFicheroZKV& f, DString& error, int& datum) {
    bool hasProjection = false, hasDatum = false;
    TProyeccionUTM zone;
    vector3D displacement(0, 0, 0);
    for (DString line; f.get_linea_CR(line);) {
        DString key, value;
        // The tab is tried first, so that a key set off by one may contain spaces. A line with
        // neither is skipped.
        if (!line.Separa_en_Dos_Por(key, value, '\t') && !line.Separa_en_Dos_Por(key, value, ' ')) continue;
        key.Saca_EspaciosTabs_AntesDespues();
        value.Saca_EspaciosTabs_AntesDespues();
        if (key == "Projection") {
            // First a plain name such as "UTM"; if that isn't accepted and there is a comma, the
            // value is tried as an IMP text, which Grava_PRJ writes for other projections.
            hasProjection = Lee_DEM_HDR(value, error) || (value.strchr(',') >= 0 && Lee_IMP(value, error));
            if (!hasProjection) return false;
        } else if (key == "Datum") {
            datum = Datums->Obten_Datum_Str(value);
            hasDatum = datum >= 0;
            if (!hasDatum) return Fail(error, PtrIdiomaDef->DudazUZI[56], value);  // "Unknown datum: "
        } else if (key == "Zone") {
            zone.Lee_TXT(value);
        } else if (key == "Xshift") {
            displacement.x = value.atof();
        } else if (key == "Yshift") {
            displacement.y = value.atof();
        }
    }
    if (!hasProjection || !hasDatum) return Fail(error, "Data not found in PRJ file.");
    // Zone and shift are applied after the last line, since they may stand before the projection
    // in the file. A zone that wasn't given, or a shift of zero, leaves what the projection
    // already has.
    if (zone.zona.numero) Set_Zona_UTM(zone.zona);
    if (displacement.norma() > 0) Set_offsets(displacement);
    Verifica_TM_a_UTM();
    return true;
}

namespace {

constexpr double kFoot = 0.3048;

// The number of a child such as UNIT["Meter",1]; `none` when it has none.
double NumberIn(const TItemXML& node, const char* name, double none) {
    for (int i = 0; i < node.Numero(); i++)
        if (node[i].Nombre == name && node[i]["float"][0]) return Datof(node[i]["float"]);
    return none;
}

// The unit of the projected coordinates, in metres: 1, or a foot of one kind or another.
bool ReadUnit(const TItemXML& projection, double& metres, DString& error) {
    // No unit means metres. The tolerance lets the surveyors' foot of 0.3048006 pass as a foot,
    // but the caller gets the exact value, which ConvertFeet needs.
    metres = NumberIn(projection, "UNIT", 1);
    return std::fabs(metres - 1) < 1e-6 || std::fabs(metres - kFoot) < 1e-6 ||
           Fail(error, "Unknown length unit in WKT prj file: ", projection["UNIT"]);
}

constexpr double kDegree = 0.017453292519943295;

// Latitudes and longitudes in other angles than degrees from Greenwich would put everything elsewhere.
bool AreDegrees(const TItemXML& geographicItem, DString& error) {
    if (std::fabs(NumberIn(geographicItem, "UNIT", kDegree) - kDegree) > 1e-6)
        return Fail(error, "Unknown angle unit in WKT prj file: ", geographicItem["UNIT"]);
    return std::fabs(NumberIn(geographicItem, "PRIMEM", 0)) < 1e-6 ||
           Fail(error, "Unknown prime meridian in WKT prj file: ", geographicItem["PRIMEM"]);
}

// Brings a projection's own angles to degrees from Greenwich: France counted in grads from Paris.
void ConvertAngles(TItemXML& projection) {
    const TItemXML* const geographicItem = std::as_const(projection).Busca_Item("GEOGCS");
    if (!geographicItem) return;
    // The unit as a share of a degree: a grad gives 0.9, so a latitude of 52 grads becomes 46.8
    // degrees.
    const double unit = NumberIn(*geographicItem, "UNIT", kDegree) / kDegree;
    const double meridian = NumberIn(*geographicItem, "PRIMEM", 0);
    // Nothing to convert: returning here keeps the numbers as written, without rounding them to 12
    // decimals.
    if (std::fabs(unit - 1) < 1e-6 && std::fabs(meridian) < 1e-6) return;
    for (int i = 0; i < projection.Numero(); i++) {
        TItemXML& p = projection[i];
        if (p.Nombre != "PARAMETER" || p.Numero() != 1) continue;
        DString name = p.Value;
        name.A_Minusculas();
        const bool isLongitude = name == "central_meridian" || name.strncmp("longitude_of_") == 0;
        // Only longitudes depend on the prime meridian. From Paris, 2.337229 degrees east, a
        // central meridian of 0 becomes 2.337229.
        if (isLongitude || name.strncmp("latitude_of_") == 0 || name.strncmp("standard_parallel_") == 0)
            p[0].Value.Dsprintf("%.12f", p[0].Value.atof() * unit + (isLongitude ? meridian : 0));
    }
}

// TOWGS84: three shifts, and what else it may have.
std::array<double, 7> ShiftOf(const TItemXML& geographicItem) {
    std::array<double, 7> numbers{};
    const TItemXML* const shift = geographicItem.Busca_Item("TOWGS84");
    if (!shift) return numbers;
    numbers[0] = Datof(shift->Value);
    // The first number is the node's own value and the others are its children, six at most, so
    // that the last lands in index 6. Without TOWGS84 all seven are 0.
    for (int i = 0; i < std::min(shift->Numero(), 6); i++) numbers[size_t(i) + 1] = Datof((*shift)[i].Value);
    return numbers;
}

// Others tell that which was published for the place.
bool HasShiftOfList(const TItemXML& geographicItem, int datum) {
    const TDatum& d = Datums->See(datum);
    // The last four of the list's own numbers stay 0, so a text with turns or a scale doesn't
    // match. One without TOWGS84 matches just a datum whose shifts are zero too.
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
    // The tolerance admits the ellipsoid GRS 80: its 298.257222 differs from 298.257224 of WGS 84
    // by less than two millionths.
    return std::fabs(Datof((*ellipsoid)[0].Value) - wgs84.a) < 0.5 &&
           std::fabs(Datof((*ellipsoid)[1].Value) - wgs84.inv_f) < 1e-5;
}

// Of one without a name that is known.
int DatumOfFigures(const TItemXML& geographicItem) {
    const TItemXML* const ellipsoid = geographicItem.Busca_Item("SPHEROID");
    const std::array<double, 7> shift = ShiftOf(geographicItem);
    const bool turned = std::any_of(shift.begin() + 3, shift.end(), [](double part) { return part != 0; });
    // OfFigures compares three shifts, so one with turns or a scale can't be looked up, and a
    // shift of zero tells nothing. Both give -1, as does an ellipsoid without its two numbers.
    if (!ellipsoid || ellipsoid->Numero() < 2 || turned || shift == std::array<double, 7>{}) return -1;
    return Datums->OfFigures(
        {Datof((*ellipsoid)[0].Value), Datof((*ellipsoid)[1].Value), shift[0], shift[1], shift[2]});
}

// Brings the parameters from feet to metres. Those of surveyors are longer by some millionths, which goes
// into the scale.
void ConvertFeet(TItemXML& projection, double metres) {
    for (int i = 0; i < projection.Numero(); i++) {
        TItemXML& p = projection[i];
        if (p.Nombre != "PARAMETER" || p.Numero() != 1) continue;
        const bool scale = Dstrcmpi(p.Value, "scale_factor") == 0;
        if (!scale && Dstrcmpi(p.Value, "false_easting") && Dstrcmpi(p.Value, "false_northing")) continue;
        // The coordinates are later read as feet of 0.3048 m, so with surveyors' feet the scale
        // shrinks by 0.3048 / 0.3048006. A false easting of 2,000,000 feet becomes 609,600 m in
        // either case.
        const double v = p[0].Value.atof() * (scale ? kFoot / metres : kFoot);
        p[0].Value.Dsprintf("%.12f", v);
    }
}

}  // namespace

bool TProyeccion::Lee_PRJ_SHP(TFicheroZKV& f, DString& error, int& datum) {
    TItemXML root;
    if (!TGestorWKT().Lee(f, root, error)) return false;
    TItemXML* projection = root.Busca_Item("PROJCS");
    if (projection) {
        DString name = (*projection)["PROJECTION"];
        if (!name.strlen()) return Fail(error, "PROJECTION tag not found");
        name.Sustituye('_', ' ');
        if (!Set_Proyeccion(ProjectionOfMethod(name, *projection)))
            return Fail(error, "WKT Projection not found ", name);
        double metres;
        if (!ReadUnit(*projection, metres, error)) return false;
        const bool inFeet = metres < 0.5;
        // Feet and angles must be converted before the parameters are read below, since the
        // projection takes metres and degrees.
        if (inFeet) ConvertFeet(*projection, metres);
        ConvertAngles(*projection);
        // Emptied because the text is a signal below: if the projection's own reader fails and
        // leaves it empty, ReadParameters gets a try; if it gives a reason, that stands.
        error = "";
        if (!Own()->Lee_Params_WKT(*projection, error) &&
            (error.strlen() || !ReadParameters(*Own(), *projection, error)))
            return error.strlen() ? false : Fail(error, "Cannot read this proyection params.");
        Set_unidad_xy(inFeet ? UNI_Foot : UNI_Metre);
        // The shift is kept in map units, so one found in metres has to grow with the change to
        // feet: 3,048 m becomes 10,000.
        Set_offsets(Offsets().offsets * (inFeet ? 1 / kFoot : 1));
        Verifica_TM_a_UTM();
    } else {
        Set_Proyeccion(PROY_LatLon);
    }

    const TItemXML* geographicItem = root.Busca_Item("GEOGCS");
    if (!geographicItem) return Fail(error, "Datum info not found in WKT prj file");
    if (!projection && !AreDegrees(*geographicItem, error)) return false;
    // From the surest hint to the weakest, each tried only while nothing is found: the name of the
    // system, the datum's name in either place, an ellipsoid like that of WGS 84 without a shift,
    // and last the figures themselves.
    datum = Datums->Obten_Datum_Geotiff(geographicItem->Value);
    if (datum < 0 && projection) datum = Datums->Obten_Datum_Geotiff((*projection)["DATUM"]);
    if (datum < 0) datum = Datums->Obten_Datum_Geotiff((*geographicItem)["DATUM"]);
    if (datum < 0 && IsGeocentric(*geographicItem)) datum = 0;
    if (datum < 0) datum = DatumOfFigures(*geographicItem);
    // With the shift of the list this program has written it.
    if (datum >= 0 && !HasShiftOfList(*geographicItem, datum)) datum = Datums->ByRegion(datum);
    return datum >= 0 || Fail(error, "Unknown Datum in WKT prj file:", geographicItem->Value);
}

// Other headers

bool TProyeccion::Lee_ECW(const char* name, DString& error) {
    // In this format "MERCATOR" stands for the elliptical kind, so it is renamed before the
    // search; other names are looked up as they are.
    if (!Set_Proyeccion(std::strcmp(name, "MERCATOR") ? name : "Elliptical Mercator"))
        return Fail(error, "Error reading ECW, projection not accepted: ", name);
    error = "";
    return true;
}

bool TProyeccion::Lee_DEM_HDR(const char* name, DString& error) {
    return Set_Proyeccion(name) || Fail(error, "Error reading DEM, projection not accepted: ", name);
}

bool TProyeccion::Lee_DEM_AUX(const char* text, DString& error) {
    const DString t = text;
    const TPalabrasStr p(t, " ", 3);
    if (!Set_Proyeccion(p[0])) return Fail(error, "Error reading DEM, projection not accepted: ", text);
    // Only UTM needs more than its name: the second word must then be a zone, or the reading fails
    // with the projection already set.
    if (std::strcmp(p[0], "UTM")) return true;
    TProyeccionUTM zone;
    if (!zone.Lee_TXT(p[1])) return Fail(error, "Error reading DEM, projection 1");
    Set_Zona_UTM(zone.zona);
    return true;
}
