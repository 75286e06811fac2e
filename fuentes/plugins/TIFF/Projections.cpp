/*
 * Translates the projection of a GeoTIFF file into the program's own: a text with a number, a name
 * and parameters, plus the scales and offsets that take the file's coordinates to it.
 * TProyeccion_Lee_Geotif chooses the way, by the keys or by a name, and leaves described systems
 * to OfSystem. That looks for a projection with the same parameters first, and then for one that
 * fits after moving and scaling. The datum is passed by reference, because some choices replace
 * it. An empty text means that nothing fitted.
 */
#include <numbers>

#include "plugins/TIFF/GeoTiff.h"
#include "plugins/common/Text.h"

namespace {

constexpr double kDegree = std::numbers::pi / 180, kWgs84Radius = 6378137;
// These are the keys of CoordinateSystem::parameters. A misspelt one would go unnoticed, since
// absent parameters read as 0.
constexpr const char *kLatitude = "latitude_of_origin", *kLongitude = "central_meridian",
                     *kScale = "scale_factor", *kEasting = "false_easting", *kNorthing = "false_northing",
                     *kParallel1 = "standard_parallel_1", *kParallel2 = "standard_parallel_2";

// A projection that the program has with all its parameters.
struct Match {
    // It ends in a comma, as the values follow directly.
    const char* start;
    // The order is that of the values in the text, and it differs: Transverse Mercator takes the
    // longitude first, and the northing before the easting.
    std::vector<const char*> parameters;
};

// The key must equal the method's name exactly. The false origin and scale go into the text here,
// so the coordinates only need turning into metres.
const std::map<std::string_view, Match> kMatches = {
    {"Transverse_Mercator",
     {"3,Transversal Mercator,", {kLongitude, kLatitude, kNorthing, kEasting, kScale}}},
    {"Lambert_Conformal_Conic_1SP", {"9,Lambert 1SP,", {kLatitude, kLongitude, kEasting, kNorthing, kScale}}},
    {"Lambert_Conformal_Conic_2SP",
     {"9,Lambert 2SP,", {kParallel1, kParallel2, kLatitude, kLongitude, kEasting, kNorthing}}},
    {"France Lambert II étendu",
     {"13,France Lambert II étendu,", {kLatitude, kLongitude, kEasting, kNorthing, kScale}}},
    {"Albers_Conic_Equal_Area",
     {"25,Albers,", {kParallel1, kParallel2, kLatitude, kLongitude, kEasting, kNorthing}}},
    {"Lambert_Azimuthal_Equal_Area",
     {"26,Lambert AzimuthalEqualArea,", {kLatitude, kLongitude, kEasting, kNorthing}}},
    {"Oblique_Stereographic",
     {"31,Oblique Stereographic,", {kLatitude, kLongitude, kEasting, kNorthing, kScale}}}};

// Datums by the start of their names, where the program's list knows them by another. Those of WGS 84 lie
// within a metre or two of it.
constexpr std::pair<std::string_view, const char*> kDatumNames[] = {
    {"World Geodetic System 1984", "WGS 84"},
    {"European Terrestrial Reference System 1989", "WGS 84"},
    {"ETRS89", "WGS 84"},
    {"ETRF", "WGS 84"},
    {"ITRF", "WGS 84"},
    {"RGF93", "WGS 84"},
    {"SWEREF99", "WGS 84"},
    {"IRENET95", "WGS 84"},
    {"RDN2008", "WGS 84"},
    {"IGM95", "WGS 84"},
    {"REGCAN95", "WGS 84"},
    {"EST97", "WGS 84"},
    {"LKS9", "WGS 84"},
    {"HTRS96", "WGS 84"},
    {"Slovenia 1996", "WGS 84"},
    {"GDA2020", "WGS 84"},
    {"SIRGAS", "WGS 84"},
    {"MAGNA-SIRGAS", "WGS 84"},
    {"POSGAR", "WGS 84"},
    {"JGD20", "WGS 84"},
    {"Korea 2000", "WGS 84"},
    {"TWD97", "WGS 84"},
    {"China Geodetic Coordinate System 2000", "WGS 84"},
    {"Mexico ITRF", "WGS 84"},
    {"NAD83", "NAD83"},
    {"CH1903", "CH-1903"},
    {"NTF", "NTF France"},
    {"Nouvelle Triangulation", "NTF France"},
    {"Monte Mario", "Rome 1940"},
    {"MGI (Ferro)", "Austria MGI"},
    {"Lisbon (Lisbon)", "Lisboa"},
    {"Belge 1972", "Belgium 1972"}};

std::string WithValues(std::string text, const CoordinateSystem& system,
                       const std::vector<const char*>& parameters) {
    // A comma follows the last value too, so more fields can be added straight after it, as
    // OnSphere does.
    for (const char* parameter : parameters) text += text::Fixed(system[parameter], 8) + ",";
    return text;
}

// An unknown ellipsoid, with an axis of 0, doesn't count as a sphere. The axes may differ by less
// than a centimetre; those of WGS 84 differ by some 21 km.
bool IsSphere(const CoordinateSystem& s) {
    return s.semiMajor > 0 && std::abs(s.semiMajor - s.semiMinor) < 0.01;
}

// Takes off the false origin, scales, and puts the origin at (x, y).
ProgramProjection Moved(std::string text, const CoordinateSystem& s, double scaleX, double scaleY, double x,
                        double y) {
    // The false origin is in metres, so it is multiplied by the scale but not by the unit. With a
    // false easting of 500000, a scale of 1 and x = 0, the offset is -500000, and 500000 m in the
    // file becomes 0.
    return {std::move(text), s.metresPerUnit * scaleX, s.metresPerUnit * scaleY, x - s[kEasting] * scaleX,
            y - s[kNorthing] * scaleY};
}

// The program's Mercators have no parameters. Its spheres have the radius of WGS 84.
ProgramProjection Mercator(const CoordinateSystem& s) {
    // Without an ellipsoid, a radius of WGS 84 and no eccentricity are assumed.
    const double radius = s.semiMajor > 0 ? s.semiMajor : kWgs84Radius;
    const double eccentricity2 = s.semiMajor > 0 ? 1 - std::pow(s.semiMinor / s.semiMajor, 2) : 0;
    const double trueAt = s[kParallel1] * kDegree;
    // A scale factor counts only without a standard parallel. Otherwise the scale at the equator
    // follows from the latitude of true scale: 1 for latitude 0, and 0.5 for 60 degrees on a
    // sphere, which doubles the coordinates.
    const double k = s[kScale] > 0 && trueAt == 0
                         ? s[kScale]
                         : std::cos(trueAt) / std::sqrt(1 - eccentricity2 * std::pow(std::sin(trueAt), 2));
    // The factor undoes the file's scale and changes to the program's radius. A sphere of 6371000
    // m with k = 1 gives about 1.00112.
    const double own = IsSphere(s) ? kWgs84Radius : radius, factor = own / (radius * k);
    // With no parameter for the central meridian, its distance from Greenwich along the equator
    // becomes the offset of x.
    return Moved(IsSphere(s) ? "2,Mercator," : "30,Elliptical Mercator,", s, factor, factor,
                 own * s[kLongitude] * kDegree, 0);
}

// It is latitude and longitude, at another scale.
ProgramProjection Equirectangular(const CoordinateSystem& s) {
    // One degree is about 111319 m for a radius of 6378137 m. East-west degrees shrink with the
    // cosine of the standard parallel, so at 60 degrees a metre in x spans twice as many. The
    // caller makes sure that the radius isn't 0.
    const double degreesPerMetre = 1 / (s.semiMajor * kDegree);
    ProgramProjection projection = Moved("1,Lat/Long", s, degreesPerMetre / std::cos(s[kParallel1] * kDegree),
                                         degreesPerMetre, s[kLongitude], s[kLatitude]);
    projection.degrees = true;
    return projection;
}

ProgramProjection OnSphere(CoordinateSystem s) {
    // Only spheres come here, so the division is by a positive radius. A scale factor that is
    // absent, and so 0, counts as 1.
    const double factor = kWgs84Radius / s.semiMajor / (s[kScale] > 0 ? s[kScale] : 1);
    // The northing's offset is half the circumference plus the arc up to the latitude of origin:
    // 20037508.34 m for latitude 0.
    if (s.method == "Polyconic")
        return Moved(WithValues("18,Polyconic,", s, {kLongitude}), s, factor, factor, 0,
                     kWgs84Radius * (std::numbers::pi + s[kLatitude] * kDegree));
    return Moved(WithValues("28,Stereographic,", s, {kLatitude, kLongitude}) + "0,0,", s, factor, factor, 0,
                 0);
}

// The Swiss grid is an oblique Mercator centred on Bern, told by that centre to 0.00001 degrees,
// about a metre.
bool IsSwissGrid(const CoordinateSystem& s) {
    constexpr double kBernLatitude = 46.9524055556, kBernLongitude = 7.4395833333;
    return s.method == "Hotine_Oblique_Mercator_Azimuth_Center" &&
           std::hypot(s[kLatitude] - kBernLatitude, s[kLongitude] - kBernLongitude) < 1e-5;
}

ProgramProjection OfSystem(const CoordinateSystem& s, std::string& datum) {
    constexpr double kBernEasting = 600000, kBernNorthing = 200000;
    if (const auto match = kMatches.find(s.method); match != kMatches.end())
        return {WithValues(match->second.start, s, match->second.parameters), s.metresPerUnit,
                s.metresPerUnit};
    // Whatever the file's false origin, Bern ends at 600000, 200000. With a false easting of
    // 2600000 the offset of x is -2000000.
    if (IsSwissGrid(s)) return Moved("14,Swiss Grid,", s, 1, 1, kBernEasting, kBernNorthing);

    ProgramProjection projection;
    if (s.method == "Mercator_1SP" || s.method == "Mercator_2SP")
        projection = Mercator(s);
    else if (s.method == "Equirectangular" && s.semiMajor > 0)
        projection = Equirectangular(s);
    else if ((s.method == "Stereographic" || s.method == "Polyconic") && IsSphere(s))
        projection = OnSphere(s);
    // The sphere has just been replaced by one with the radius of WGS 84, so the datum follows.
    // Projections returned above keep theirs.
    if (!projection.text.empty() && IsSphere(s)) datum = "WGS 84";
    return projection;
}

// "Proj_UTM_zone_31N", "UTM Zone 31 N with WGS84"
std::string UtmOfName(std::string_view name, std::string& datum) {
    // This form tells no datum, so the caller's stays: "Proj_UTM_zone_31N" gives "0,UTM,31,N,".
    if (const std::string_view zone = text::After(name, "Proj_UTM_zone_"); !zone.empty())
        return "0,UTM," + std::to_string(text::Integer(zone)) + "," + zone.back() + ",";
    // The words are the zone, the hemisphere, "with" and the datum. The datum is replaced only
    // after all the checks pass.
    const std::vector<std::string_view> words = text::Split(text::After(name, "UTM Zone"), ' ');
    if (!name.starts_with("UTM Zone") || words.size() < 4 || words[2] != "with") return {};
    datum = Obten_Datum_Geotiff(std::string(words[3]));
    return "0,UTM," + std::to_string(text::Integer(words[0])) + "," + std::string(words[1]) + ",";
}

// A name of its own goes before the citation. In a citation, what follows the "Projection = " mark
// is preferred to the start, and only up to the end of its line.
std::string NameOf(const TDatosGeoTiffDLL& keys) {
    if (!keys.projectionName.empty()) return keys.projectionName;
    const std::string_view citation = text::Before(keys.citation, '|');
    const std::string_view marked = text::After(citation, "$\nProjection = ");
    const std::string_view name = text::Before(text::Before(marked.empty() ? citation : marked, '\n'), '\r');
    return name == "Albers Equal Area North American 1927" ? "Albers" : std::string(name);
}

}  // namespace

double CoordinateSystem::operator[](const char* parameter) const {
    const auto found = parameters.find(parameter);
    // Callers can't tell an absent parameter from a zero, which is why scale factors are tested
    // for being above 0.
    return found == parameters.end() ? 0 : found->second;
}

// The name is cleaned before the search, since the table has spaces and no prefixes:
// "GCS_Monte_Mario" becomes "Monte Mario" and then "Rome 1940". A name that isn't in the table
// returns cleaned.
std::string Obten_Datum_Geotiff(std::string name) {
    for (const std::string_view prefix : {"GCS_", "Datum_"})
        if (name.starts_with(prefix)) name.erase(0, prefix.size());
    std::ranges::replace(name, '_', ' ');
    if (name.starts_with('(') && name.ends_with(')')) name = name.substr(1, name.size() - 2);
    for (const auto& [start, known] : kDatumNames)
        if (name.starts_with(start)) return known;
    return name;
}

ProgramProjection TProyeccion_Lee_Geotif(const TDatosGeoTiffDLL& keys, const CoordinateSystem& system,
                                         std::string& datum) {
    constexpr int kSphericalMercator = 6;
    // Longitudes may count from another meridian than Greenwich, so its longitude is the offset of
    // x.
    if (keys.geographic)
        return {"1,Lat/Long", keys.degreesPerUnit, keys.degreesPerUnit, keys.primeMeridian, 0, true};
    if (keys.projectedCode) return OfSystem(system, datum);

    const std::string name = NameOf(keys);
    const double unit = system.metresPerUnit;
    // A UTM name tells the whole projection, so it goes before the transformation code.
    if (const std::string utm = UtmOfName(name, datum); !utm.empty()) return {utm, unit, unit};
    if (keys.transformationCode == kSphericalMercator) return {"2,Mercator,", unit, unit};
    // Once a transformation or method is given, OfSystem has the last word: if it finds nothing,
    // the name isn't tried.
    if (keys.transformationCode || !system.method.empty() || name.empty()) return OfSystem(system, datum);
    // Only a name: the program may know it.
    return {WithValues("99," + name + ",", system,
                       {kParallel1, kParallel2, kLatitude, kLongitude, kEasting, kNorthing}),
            unit, unit};
}
