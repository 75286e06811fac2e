/*
 * Turns degrees into metres and back with a transverse Mercator whose five parameters sit in
 * datos, and fills those from map files, WKT, standard data or a definition file of KEY=VALUE
 * lines. The conversions ask Plain for the plane of their datum, which is worked out from datos
 * and kept in planes_. Whatever changes datos must therefore be followed by Calculos, which
 * empties planes_, or points would go on through the old parameters. The class for definition
 * files reuses all of this and adds its reader.
 */
#include "geo/projections/kinds/TransverseMercator.h"

#include "files/TFicheroZKV.h"
#include "files/markup/TItemXML.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TDatosProyeccion.h"

// In the order of the struct: central meridian 3, origin on the equator, northing 0, easting
// 500000, scale 0.9996. The point at longitude 3 on the equator thus gets x 500000, y 0.
TProyeccionTransversalMercator::TProyeccionTransversalMercator(EProyeccion code)
    : TProyeccionVirtual(code), datos{3, 0, 0, 500000, 0.9996} {
    idName = "Transversal Mercator";
    otherNames = "Transverse Mercator;Gauss Kruger";
}

const char* TProyeccionTransversalMercator::Nombre_Trad() const {
    return idName == "Transversal Mercator" ? "Transverse Mercator" : idName.c_str();
}

bool TProyeccionTransversalMercator::Calculos() {
    planes_.Vacia();
    return true;
}

const TransverseMercatorPlane* TProyeccionTransversalMercator::Plain(int datum) const {
    // Fills the entry of a datum. A scale of 0 is answered with false, since A_Grados divides by a
    // radius that has the scale as a factor.
    const auto* plain = planes_.See(datum, [this](const TDatum& d, auto& fresh) {
        fresh.emplace(d, datos);
        return datos.escala != 0;
    });
    return plain ? &**plain : nullptr;
}

bool TProyeccionTransversalMercator::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v,
                                                         int datum) const {
    const TransverseMercatorPlane* plain = Plain(datum);
    v.z = g.alt;
    return plain && plain->ToPlane(g.x, g.y, v.x, v.y);
}

bool TProyeccionTransversalMercator::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g,
                                                         int datum) const {
    const TransverseMercatorPlane* plain = Plain(datum);
    g.alt = static_cast<float>(v.z);
    return plain && plain->A_Grados(v.x, v.y, g.x, g.y);
}

bool TProyeccionTransversalMercator::Project(std::span<const TPuntoCoord> points, std::span<vector2D> xy,
                                             int datum) const {
    const TransverseMercatorPlane* plain = Plain(datum);
    // Without a plane, or when the plane refuses its datum, the general method of the base class
    // takes over for the whole list.
    return plain && plain->ToPlane(points, xy) ? MarkEmpty(points, xy)
                                               : TProyeccionVirtual::Project(points, xy, datum);
}

void TProyeccionTransversalMercator::Guarda_IMP(DString& text) const {
    text.SetPrecision_Floats(8);
    // Same order as in Lee_IMP; the two must change together or saved values come back swapped.
    SaveValues(text,
               {datos.originLon, datos.originLat, datos.falseNorthing, datos.falseEasting, datos.escala});
}

bool TProyeccionTransversalMercator::Lee_IMP(const TPalabrasStr& words) {
    return ReadValues(words, {&datos.originLon, &datos.originLat, &datos.falseNorthing, &datos.falseEasting,
                              &datos.escala});
}

bool TProyeccionTransversalMercator::Lee_OZI(const TPalabrasStr& words) {
    // Here latitude comes before longitude and the scale stands in the middle, unlike Lee_IMP.
    return ReadValues(words, {&datos.originLat, &datos.originLon, &datos.escala, &datos.falseEasting,
                              &datos.falseNorthing});
}

bool TProyeccionTransversalMercator::Lee_Params_WKT(TItemXML& node, DString& error) {
    const struct {
        const char* name;
        double* value;
    } parameters[] = {{"latitude_of_origin", &datos.originLat},
                      {"central_meridian", &datos.originLon},
                      {"scale_factor", &datos.escala},
                      {"false_easting", &datos.falseEasting},
                      {"false_northing", &datos.falseNorthing}};
    // One bit for each parameter found, so that their order doesn't matter and one given twice
    // can't stand in for a missing one: all five make 1 + 2 + 4 + 8 + 16 = 31.
    unsigned read = 0;
    for (int i = 0; i < node.Numero(); i++) {
        TItemXML& child = node[i];
        if (child.Nombre != "PARAMETER" || child.Numero() != 1) continue;
        DString name = child.Value;
        name.A_Minusculas();
        for (unsigned k = 0; k < std::size(parameters); k++) {
            if (name != parameters[k].name) continue;
            *parameters[k].value = child[0].Value.atof();
            read |= 1u << k;
        }
    }
    if (read == 31) return Calculos();
    error = "WKT parameters needed for projection TM";
    return false;
}

void TProyeccionTransversalMercator::GetParams(TParamsProy& p, bool isPublic) {
    if (isPublic && publicSystem) return;
    p.Anyade_Coord(datos.originLon, "Lon Origin", false);
    p.Anyade_Coord(datos.originLat, "Lat Origin", true);
    p.Anyade_Double(datos.falseNorthing, "False Northing");
    p.Anyade_Double(datos.falseEasting, "False Easting");
    p.Anyade_Double(datos.escala, "Scale Factor");
}

bool TProyeccionTransversalMercator::LeeDatosStandard(const TDatosProyeccion& d, EProyeccion newCode,
                                                      DString& error) {
    if (!ReadShared(d, newCode, TDatosProyeccion::CL_WithoutParallels, error)) return false;
    datos = {d.originLon, d.originLat, d.falseNorthing, d.falseEasting, d.escala};
    return Calculos();
}

bool TProyeccionTransversalMercator::Corta_Rect_Rejilla(TRectCoord& r) const {
    // For central meridian 3 the limits are -37.1 and 43.1, slightly past the 40 degrees within
    // which the plane is exact.
    r.Excluye_Longs(datos.originLon - 40.1, datos.originLon + 40.1);
    return true;
}

TProyeccion_TM_File::TProyeccion_TM_File(EProyeccion code) : FixedTransverseMercator(code) {
    // Drops the names that the base constructor set, because OTHER_NAMES lines append to this
    // text.
    otherNames = "";
    datos = {5.38763, 0, -5316592, 155000, 0.9999079};
}

bool TProyeccion_TM_File::Lee(const TStringNomFitx& name, DString& error) {
    TFicheroZKV f;
    if (!f.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    fichero = name.nom_fitx_ext();
    int keys = 0;
    // Empty lines are skipped; the first line that ReadLine refuses ends the reading, with the
    // values of earlier lines already in place.
    for (DString line; f.get_linea_CR(line);)
        if (line.strlen() && !ReadLine(line, keys, error)) return false;
    // At least one counted key is needed: a file with just OTHER_NAMES or PREFERED_DATUM leaves
    // keys at 0 and is refused.
    if (keys) return Calculos();
    error = "Error, some fields missing";
    return false;
}

bool TProyeccion_TM_File::ReadLine(const DString& line, int& keys, DString& error) {
    DString key, value;
    const auto fail = [&error](const char* reason, const char* text = "") {
        error = reason;
        error << text;
        return false;
    };
    if (!line.Separa_Por_Asignacion(key, value)) return fail("Error in ", line);
    key.A_Mayusculas();
    const struct {
        const char* key;
        double* value;
    } numbers[] = {{"LON_ORIGIN", &datos.originLon},
                   {"LAT_ORIGIN", &datos.originLat},
                   {"SCALE_FACTOR", &datos.escala},
                   {"FN", &datos.falseNorthing},
                   {"FE", &datos.falseEasting}};
    for (const auto& n : numbers) {
        if (key != n.key) continue;
        *n.value = value.atof(true);
        keys++;
        return true;
    }
    if (key == "PREFERED_DATUM") {
        preferredDatum = Datums->Obten_Datum_Str(value);
        return true;
    }
    if (key == "OTHER_NAMES") {
        // Adds to the list and closes with a semicolon: two such lines with A and B give "A;B;".
        otherNames << value << ";";
        return true;
    }
    if (key == "VERSION") {
        if (value.atoi() != 1) return fail("Error in 'VERSION'");
    } else if (key == "PROJECTION") {
        if (value != "Transversal Mercator" && value != "Transveral Mercator")
            return fail("Error in 'PROJECTION'");
    } else if (key == "NAME") {
        idName = value;
    } else {
        return false;
    }
    keys++;
    return true;
}
