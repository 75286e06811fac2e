/*
 * Translates projections to and from the well-known text of PRJ files. MethodOf is the hub for
 * both directions: it pairs the parameter names of a method with pointers into a definition,
 * through which WellKnownText reads values and ReadParameters stores them. For reading,
 * ProjectionOfMethod first turns the method's name into one of ours, and the definition made from
 * that is then filled by ReadParameters. ChooseForOthers replaces a projection or datum that other
 * programs would place differently.
 */
#include "geo/projections/WellKnownText.h"

#include <algorithm>
#include <vector>

#include "base/TUnidades.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TProyeccion.h"
#include "geo/projections/kinds/Albers.h"
#include "geo/projections/kinds/LambertAzimuthal.h"
#include "geo/projections/kinds/LambertConic.h"
#include "geo/projections/kinds/Mercator.h"
#include "geo/projections/kinds/Stereographic.h"
#include "geo/projections/kinds/SwissGrid.h"
#include "geo/projections/kinds/TransverseMercator.h"
#include "geo/projections/kinds/UTM.h"

namespace {

// Without a place it always has that value, and may be missing.
struct Parameter {
    const char* name;
    double* value;
    double fixed = 0;

    // False easting and northing are told apart from the rest because the map's units and shift
    // are worked into these two alone.
    bool IsEasting() const { return std::string_view(name) == "False_Easting"; }
    bool IsNorthing() const { return std::string_view(name) == "False_Northing"; }
};

struct Method {
    const char* name = nullptr;  // null: it can't be told so
    std::vector<Parameter> parameters;
};

// Starts with the four parameters that most methods here share and appends the further ones. The
// pointers lead into d, which must therefore live as long as the Method.
template <class Definition>
Method Usual(const char* name, Definition& d, std::vector<Parameter> further) {
    Method method{name,
                  {{"False_Easting", &d.falseEasting},
                   {"False_Northing", &d.falseNorthing},
                   {"Central_Meridian", &d.originLon},
                   {"Latitude_Of_Origin", &d.originLat}}};
    method.parameters.insert(method.parameters.end(), further.begin(), further.end());
    return method;
}

Method MethodOf(TProyeccionVirtual& definition) {
    // These methods have no parameters of their own to store. The entries are written as 0, and a
    // meridian or parallel in a file has to be 0 as well.
    const std::vector<Parameter> atEquator{{"False_Easting", nullptr},
                                           {"False_Northing", nullptr},
                                           {"Central_Meridian", nullptr},
                                           {"Standard_Parallel_1", nullptr}};
    if (auto* d = dynamic_cast<TProyeccionTransversalMercator*>(&definition))
        return Usual("Transverse_Mercator", d->datos, {{"Scale_Factor", &d->datos.escala}});
    if (auto* d = dynamic_cast<TProyeccionLambert_2SP*>(&definition))
        return Usual("Lambert_Conformal_Conic", *d,
                     {{"Standard_Parallel_1", &d->parallel1}, {"Standard_Parallel_2", &d->parallel2}});
    // Standard_Parallel_1 and Latitude_Of_Origin share one place, originLat. Both are written, and
    // a file may give either of them, or both if they agree.
    if (auto* d = dynamic_cast<TProyeccionLambert_1SP*>(&definition))
        return Usual("Lambert_Conformal_Conic", *d,
                     {{"Standard_Parallel_1", &d->originLat}, {"Scale_Factor", &d->escala}});
    if (auto* d = dynamic_cast<TProyeccionLambert_AzimuthalEqualArea*>(&definition))
        return Usual("Lambert_Azimuthal_Equal_Area", *d, {});
    if (auto* d = dynamic_cast<TProyeccionAlbers*>(&definition))
        return Usual("Albers", *d,
                     {{"Standard_Parallel_1", &d->parallel1}, {"Standard_Parallel_2", &d->parallel2}});
    if (auto* d = dynamic_cast<TProyeccionObliqueStereographic*>(&definition))
        return Usual("Double_Stereographic", *d, {{"Scale_Factor", &d->escala}});
    if (dynamic_cast<TProyeccionMercator*>(&definition)) {
        Method method{"Mercator_Auxiliary_Sphere", atEquator};
        method.parameters.push_back({"Auxiliary_Sphere_Type", nullptr});
        return method;
    }
    if (dynamic_cast<TProyeccionMercatorElliptical*>(&definition)) return {"Mercator", atEquator};
    // The Swiss grid is told as an oblique Mercator with constant values. They are written as they
    // stand, and when read they only serve to check the file, except for false easting and
    // northing, which may differ and become a shift.
    if (dynamic_cast<TProyeccionSuiza*>(&definition))
        return {"Hotine_Oblique_Mercator_Azimuth_Center",
                {{"False_Easting", nullptr, 600000},
                 {"False_Northing", nullptr, 200000},
                 {"Scale_Factor", nullptr, 1},
                 {"Azimuth", nullptr, 90},
                 {"Longitude_Of_Center", nullptr, 7.439583333333333},
                 {"Latitude_Of_Center", nullptr, 46.95240555555556}}};
    // A Method without a name makes WellKnownText report an error and ReadParameters answer false.
    return {};
}

DString Number(double value) {
    DString text;
    text.Print_Float_NoZeros(value);
    return text;
}

// Brings its own leading comma, so nodes can be strung together inside an open bracket, as in
// ,UNIT["Meter",1].
DString Node(const char* key, const char* name, double value) {
    return DString() << "," << key << "[\"" << name << "\"," << Number(value) << "]";
}

DString Geographic(const TDatum& datum) {
    DString name = datum.nombre == "WGS 84" ? DString("WGS 1984") : datum.nombre, shift;
    // Removing the mark also tells whether it was there. This comes before spaces turn into
    // underscores, which could keep the mark from being found.
    const bool byRegion = name.Sustituye(TListaDatums::kByRegion, "") > 0;
    name.Sustituye(' ', '_');
    // Not all programs know all datums. Those by region have the names and the shifts that they do know.
    if (!byRegion && (datum.dx || datum.dy || datum.dz))
        shift << ",TOWGS84[" << Number(datum.dx) << "," << Number(datum.dy) << "," << Number(datum.dz)
              << ",0,0,0,0]";
    // One name serves for system, datum and spheroid: "WGS 84" becomes GCS_WGS_1984, D_WGS_1984
    // and WGS_1984. The shift belongs inside the brackets of DATUM, behind the spheroid.
    return DString() << "GEOGCS[\"GCS_" << name << "\",DATUM[\"D_" << name << "\",SPHEROID[\"" << name
                     << "\"," << Number(datum.a) << "," << Number(datum.inv_f) << "]" << shift << "]"
                     << Node("PRIMEM", "Greenwich", 0) << Node("UNIT", "Degree", 0.017453292519943295) << "]";
}

// The number of PARAMETER["Central_Meridian",3]; some programs call it otherwise.
const TItemXML* Find(const TItemXML& parameters, const char* name) {
    constexpr std::pair<const char*, const char*> kSame[] = {{"Central_Meridian", "Longitude_Of_Center"},
                                                             {"Latitude_Of_Origin", "Latitude_Of_Center"}};
    for (int i = 0; i < parameters.Numero(); i++) {
        const TItemXML& p = parameters[i];
        // Only parameters with exactly one item below them count, since that item is the number
        // which is returned.
        if (p.Nombre != "PARAMETER" || p.Numero() != 1) continue;
        if (p.Value.Strcmpi(name) == 0) return &p[0];
        // The other name is accepted just when the usual one is asked for, not the reverse. If a
        // file has both, the one that comes first wins.
        for (const auto& [one, other] : kSame)
            if (std::string_view(name) == one && p.Value.Strcmpi(other) == 0) return &p[0];
    }
    return nullptr;
}

}  // namespace

DString WellKnownText(const TProyeccion& projection, int datum, DString& error) {
    const DString geographic = Geographic(Datums->See(datum));
    // Without a projection, or with latitude and longitude, the geographic system alone is the
    // whole text.
    if (projection.Es_NULL() || projection.Get_Proyeccion() == PROY_LatLon) return geographic;
    DString name = projection.Nombre_ID();
    // Works on a copy because MethodOf needs a definition it may point into for writing, while the
    // one in the projection is constant and may be shared.
    std::unique_ptr<TProyeccionVirtual> definition(projection.Definition()->CreaCopia());
    if (const auto* utm = dynamic_cast<const TProyeccionUTM*>(projection.Definition());
        utm && utm->zona.numero > 0) {
        // A UTM zone is written as the transverse Mercator that it amounts to, so its meridian,
        // scale and false origin are spelled out for the reader of the file.
        auto zone = std::make_unique<TProyeccionTransversalMercator>();
        zone->datos.Set_UTM(utm->zona);
        definition = std::move(zone);
        // West of 6 degrees others take a shift 9 m off in Spain, unless this name tells them the zone.
        const bool european = Datums->See(datum).nombre == DString("European 1950")
                                                               << TListaDatums::kByRegion;
        // Zone 30 north is named ED_1950_UTM_Zone_30N on that datum and UTM 30N on others.
        name = european ? "ED_1950_UTM_Zone_" : "UTM ";
        name << utm->zona.numero << (utm->zona.Es_Sur() ? "S" : "N");
    }
    const Method method = MethodOf(*definition);
    if (!method.name) {
        // "A shapefile can't tell this projection...."
        error = DString(PtrIdiomaDef->DudazUZI[20812]) << projection.Nombre_Trad();
        return {};
    }
    DString text;
    text << "PROJCS[\"" << name << "\"," << geographic << ",PROJECTION[\"" << method.name << "\"]";
    // The shift is part of the false origin, which counts in the units of the map.
    const TOffsetsProyeccion& units = projection.Offsets();
    // The length of one map unit in metres, which is 1 for metres. It converts the false origin
    // here and is stated in the closing UNIT node.
    const double metres = Unidades.Convierte(1, MAG_Distance, units.xyUnit, UNI_Metre);
    for (const Parameter& p : method.parameters) {
        double value = p.value ? *p.value : p.fixed;
        // The definition holds metres and the shift is in map units, so the division comes first.
        // In metres, a false easting of 500000 with a shift of 400000 is written as 100000; with a
        // unit of 0.3048 m and no shift it becomes about 1640419.95.
        if (p.IsEasting()) value = value / metres - units.offsets.x;
        if (p.IsNorthing()) value = value / metres - units.offsets.y;
        text << Node("PARAMETER", p.name, value);
    }
    return text << Node("UNIT", units.xyUnit == UNI_Metre ? "Meter" : "Foot", metres) << "]";
}

bool OthersPlaceElsewhere(const TProyeccion& projection, int datum) {
    // The Swiss grid depends on its datum: it is the same elsewhere only if the datum given
    // amounts to the preferred one.
    if (projection.Get_Proyeccion() == PROY_Swiss)
        return Datums->EverywhereAlike(datum) != projection.Definition()->preferredDatum;
    return DiffersFromUsualMercator(projection.Get_Proyeccion(), datum);
}

// Changes its arguments only where needed, so coordinates have to be converted with what they hold
// afterwards. The Swiss grid keeps its projection and gets its preferred datum; otherwise the
// datum stays and elliptical Mercator takes over.
void ChooseForOthers(TProyeccion& projection, int& datum) {
    if (!OthersPlaceElsewhere(projection, datum)) return;
    if (projection.Get_Proyeccion() == PROY_Swiss) {
        datum = projection.Definition()->preferredDatum;
    } else {
        // Starting again from an empty projection, no units or shift of the old one can carry
        // over.
        projection = {};
        projection.Set_Proyeccion(PROY_Mercator_Elliptical);
    }
}

// Expects the method with spaces between the words: "Lambert_Conformal_Conic" would match nothing
// in the table and come back unchanged.
DString ProjectionOfMethod(const DString& method, const TItemXML& parameters) {
    constexpr std::pair<const char*, const char*> kNames[] = {
        {"Lambert Conformal Conic", "Lambert 2SP"},
        {"Lambert Conformal Conic 2SP", "Lambert 2SP"},
        {"Lambert Conformal Conic 1SP", "Lambert 1SP"},
        {"Lambert Azimuthal Equal Area", "Lambert AzimuthalEqualArea"},
        {"Albers Conic Equal Area", "Albers"},
        {"Double Stereographic", "Oblique Stereographic"},
        {"Mercator Auxiliary Sphere", "Mercator"},
        {"Mercator", "Elliptical Mercator"},
        {"Mercator 1SP", "Elliptical Mercator"},
        {"Hotine Oblique Mercator Azimuth Center", "Swiss Grid"}};
    // Positions of an ellipsoid on a sphere, as online maps have them: only an extension for PROJ tells it.
    const TItemXML* const extension = parameters.Busca_Item("EXTENSION");
    // Has to come before the table, which would turn plain "Mercator" into the elliptical one.
    // Equal +a and +b describe a sphere.
    if (extension && method.strncmp("Mercator") == 0 &&
        DString((*extension)["value"]).View().find("+a=6378137 +b=6378137") != std::string_view::npos)
        return "Mercator";
    const auto* known =
        std::ranges::find_if(kNames, [&](const auto& n) { return method.Strcmpi(n.first) == 0; });
    // A method that isn't listed is passed on under its own name, as "Transverse Mercator" is.
    if (known == std::end(kNames)) return method;
    // Compares with the first entry of the table, which must therefore stay the plain "Lambert
    // Conformal Conic". That name covers both kinds of cone, and only a second parallel tells them
    // apart.
    const bool oneParallel = known == kNames && !Find(parameters, "Standard_Parallel_2");
    return oneParallel ? "Lambert 1SP" : known->second;
}

// Stores all values first and checks them afterwards, so after a false answer the definition may
// be partly changed and shouldn't be used.
bool ReadParameters(TProyeccionVirtual& definition, const TItemXML& parameters, DString& error) {
    constexpr double kEqual = 1e-6;
    const Method method = MethodOf(definition);
    for (const Parameter& p : method.parameters) {
        const TItemXML* number = Find(parameters, p.name);
        const double value = number ? number->Value.atof() : 0;
        if (p.value && number) *p.value = value;
        if (!p.value && number && (p.IsEasting() || p.IsNorthing())) {
            vector3D& shift = definition.offsets.offsets;
            (p.IsEasting() ? shift.x : shift.y) = p.fixed - value;
            continue;
        }
        // A cone's parallel has two names, of which one is enough.
        const auto givesIt = [&](const Parameter& other) {
            return other.value == p.value && Find(parameters, other.name);
        };
        // A stored parameter is satisfied when any name for the same place is in the file. A
        // constant one may be missing, but if given it must have the expected value.
        if (p.value ? std::ranges::any_of(method.parameters, givesIt)
                    : !number || std::fabs(value - p.fixed) < kEqual)
            continue;
        error = DString("WKT parameters needed for projection ") << definition.Nombre_ID();
        return false;
    }
    // Needs the finished values of the loop above, where the later name overwrites the earlier.
    // With a Latitude_Of_Origin of 45 and a Standard_Parallel_1 of 46, a one-parallel cone ends up
    // with 46, and the 45 is reported here.
    for (const Parameter& p : method.parameters) {
        const TItemXML* const number = Find(parameters, p.name);
        if (!p.value || !number || std::fabs(*p.value - number->Value.atof()) < kEqual) continue;
        error = DString("Two values in WKT prj file for ") << p.name;
        return false;
    }
    const TItemXML* const scale = Find(parameters, "Scale_Factor");
    const bool scales = std::ranges::any_of(
        method.parameters, [](const Parameter& p) { return std::string_view(p.name) == "Scale_Factor"; });
    // A scale that the method has no place for would be lost and the map misplaced, so it is
    // accepted only when it is 1 and changes nothing.
    if (scale && !scales && std::fabs(scale->Value.atof() - 1) > kEqual) {
        error = DString("Unknown scale in WKT prj file: ") << scale->Value;
        return false;
    }
    // Calculos comes last because it works from the parameters just stored. A definition that
    // MethodOf doesn't know is refused here.
    return method.name && definition.Calculos();
}
