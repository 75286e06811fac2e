/*
 * Gathers what a GeoTIFF file says about its place and coordinate system. Lee_GeoTIFF takes the
 * size, tie points and scale from the TIFF tags, then codes and citation from the geo keys, and
 * last has libgeotiff work out a full definition, which SystemOf turns into a CoordinateSystem.
 * Only a file that can't be opened or gives no key directory is an error. Other gaps leave zeros,
 * empty texts or defaults, so the reader of the result must judge whether it is enough.
 */
#include <geo_normalize.h>
#include <geovalues.h>
#include <xtiffio.h>

#include <charconv>
#include <cmath>
#include <memory>
#include <span>

#include "plugins/Reasons.h"
#include "plugins/TIFF/GeoTiff.h"
#include "plugins/TIFF/TiffFile.h"
#include "plugins/common/Host.h"

namespace {

// A method that isn't listed here leaves CoordinateSystem::method empty.
const std::map<int, const char*> methodNames = {
    {CT_TransverseMercator, "Transverse_Mercator"},
    {CT_Mercator, "Mercator_1SP"},
    {CT_LambertConfConic_2SP, "Lambert_Conformal_Conic_2SP"},
    {CT_LambertConfConic_1SP, "Lambert_Conformal_Conic_1SP"},
    {CT_LambertAzimEqualArea, "Lambert_Azimuthal_Equal_Area"},
    {CT_AlbersEqualArea, "Albers_Conic_Equal_Area"},
    {CT_Stereographic, "Stereographic"},
    {CT_ObliqueStereographic, "Oblique_Stereographic"},
    {CT_Equirectangular, "Equirectangular"},
    {CT_Polyconic, "Polyconic"},
    {CT_HotineObliqueMercatorAzimuthCenter, "Hotine_Oblique_Mercator_Azimuth_Center"}};

// GeoTIFF tells natural origin, false origin and centre apart, where well-known text has one name,
// so several keys lead to the same one. If a definition holds two of these, the later one in its
// list wins.
const std::map<int, const char*> parameterNames = {{ProjStdParallel1GeoKey, "standard_parallel_1"},
                                                   {ProjStdParallel2GeoKey, "standard_parallel_2"},
                                                   {ProjNatOriginLatGeoKey, "latitude_of_origin"},
                                                   {ProjNatOriginLongGeoKey, "central_meridian"},
                                                   {ProjFalseOriginLatGeoKey, "latitude_of_origin"},
                                                   {ProjFalseOriginLongGeoKey, "central_meridian"},
                                                   {ProjCenterLatGeoKey, "latitude_of_origin"},
                                                   {ProjCenterLongGeoKey, "central_meridian"},
                                                   {ProjFalseEastingGeoKey, "false_easting"},
                                                   {ProjFalseNorthingGeoKey, "false_northing"},
                                                   {ProjFalseOriginEastingGeoKey, "false_easting"},
                                                   {ProjFalseOriginNorthingGeoKey, "false_northing"},
                                                   {ProjCenterEastingGeoKey, "false_easting"},
                                                   {ProjCenterNorthingGeoKey, "false_northing"},
                                                   {ProjScaleAtNatOriginGeoKey, "scale_factor"},
                                                   {ProjScaleAtCenterGeoKey, "scale_factor"},
                                                   {ProjAzimuthAngleGeoKey, "azimuth"}};

constexpr int kWebMercator = 3857;

// Empty when the tag is absent. The values belong to the open file, so the span mustn't outlive
// it.
std::span<const double> Doubles(const TiffFile& file, uint32_t tag) {
    uint16_t count = 0;
    double* values = nullptr;
    return TIFFGetField(file, tag, &count, &values) ? std::span(values, count) : std::span<double>();
}

void ReadTags(const TiffFile& file, TDatosGeoTiffDLL& keys) {
    constexpr size_t kValuesPerPoint = 6, kMostPoints = 4;
    keys.width = int(file.Field<uint32_t>(TIFFTAG_IMAGEWIDTH));
    keys.height = int(file.Field<uint32_t>(TIFFTAG_IMAGELENGTH));
    // A tie point is six numbers, pixel x, y, z and model x, y, z, of which both z are skipped. An
    // incomplete rest is left out: 13 values give two points.
    for (auto v = Doubles(file, TIFFTAG_GEOTIEPOINTS);
         v.size() >= kValuesPerPoint && keys.tiePoints.size() < kMostPoints; v = v.subspan(kValuesPerPoint))
        keys.tiePoints.push_back({v[0], v[1], v[3], v[4]});
    if (const auto scale = Doubles(file, TIFFTAG_GEOPIXELSCALE); scale.size() >= 2)
        keys.pixelScale = {scale[0], scale[1]};
    // Only the presence of the matrix is noted, not its values.
    keys.hasMatrix = !Doubles(file, TIFFTAG_GEOTRANSMATRIX).empty();
}

// Keeps libgeotiff from printing; trouble shows only in what its calls return.
void IgnoreError(GTIF*, int, const char*, ...) {}

// 0 when absent or the user's own.
int Code(GTIF* directory, geokey_t key) {
    // An absent key leaves this value untouched.
    unsigned short code = 0;
    GTIFKeyGetSHORT(directory, key, &code, 0, 1);
    return code == KvUserDefined ? 0 : code;
}

std::string DatumName(const GTIFDefn& d) {
    char* name = nullptr;
    // The name of the geographic system is preferred; that of the datum is asked for only when
    // there is none.
    if (d.GCS != KvUserDefined) GTIFGetGCSInfo(d.GCS, &name, nullptr, nullptr, nullptr);
    if (!name && d.Datum != KvUserDefined) GTIFGetDatumInfo(d.Datum, &name, nullptr);
    // The library allocated the name, so its own function must free it. The return below copies it
    // into a string first.
    const std::unique_ptr<char, decltype(&GTIFFreeMemory)> owned(name, GTIFFreeMemory);
    if (name) return name;
    // A datum without a name is taken for WGS 84 where it has that ellipsoid, and no shift. Another one is
    // told by its figures.
    const auto isShift = [](double shift) { return shift != 0; };
    const std::span shifts(d.TOWGS84);
    // The two differences together must stay below a centimetre. GRS 80, whose minor axis differs
    // by about 0.0001 m, passes as well.
    if (!std::ranges::any_of(shifts, isShift))
        return std::abs(d.SemiMajor - 6378137) + std::abs(d.SemiMinor - 6356752.314) < 0.01 ? "WGS 84" : "";
    // The figures have room for three shifts, so a datum with rotations or a scale as well gets no
    // text. Equal axes would make the next line divide by zero.
    if (std::ranges::any_of(shifts.subspan(3), isShift) || d.SemiMajor <= d.SemiMinor) return "";
    // With 6378137 and 6356752.314 this gives about 298.257.
    const double inverseFlattening = d.SemiMajor / (d.SemiMajor - d.SemiMinor);
    std::string figures;
    for (const double figure : {d.SemiMajor, inverseFlattening, shifts[0], shifts[1], shifts[2]}) {
        char digits[32];
        constexpr int kDigits = 10;
        // to_chars writes a point whatever the locale. Ten significant digits make 298.2572236 of
        // 298.257223563.
        const auto end =
            std::to_chars(digits, std::end(digits), figure, std::chars_format::general, kDigits).ptr;
        figures.append(figures.empty() ? "" : " ").append(digits, end);
    }
    return figures;
}

CoordinateSystem SystemOf(const GTIFDefn& d) {
    CoordinateSystem system{"", {}, d.UOMLengthInMeters, d.SemiMajor, d.SemiMinor, DatumName(d)};
    if (const auto method = methodNames.find(d.CTProjection); method != methodNames.end())
        system.method = method->second;
    // nParms is held to the length of the arrays, and parameters without a known name are passed
    // over.
    for (int i = 0; i < std::min(d.nParms, MAX_GTIF_PROJPARMS); i++)
        if (const auto name = parameterNames.find(d.ProjParmId[i]); name != parameterNames.end())
            system.parameters[name->second] = d.ProjParm[i];
    // The keys count longitudes from their own prime meridian. With that of Paris, about 2.337
    // degrees east, a central meridian of 0 becomes 2.337. The entry is created from 0 if there
    // was none, so it exists from here on.
    system.parameters["central_meridian"] += d.PMLongToGreenwich;
    return system;
}

// Some programs tell two frequent systems only in a text: that of web maps, whose other keys mean a Mercator
// of the ellipsoid, and degrees.
void ReadEsriText(TDatosGeoTiffDLL& keys) {
    const auto says = [&](const char* text) { return keys.citation.find(text) != std::string::npos; };
    if (says("\"Mercator_Auxiliary_Sphere\"") && says("\"Central_Meridian\",0"))
        keys.projectedCode = kWebMercator;
    if (says("ESRI PE String = GEOGCS")) keys.geographic = true;
}

}  // namespace

bool Lee_GeoTIFF(const std::string& path, TDatosGeoTiffDLL& keys, std::string& error) {
    // Nothing of an earlier file stays, even if this one fails.
    keys = {};
    TiffFile file;
    if (!file.OpenForReading(path)) return Fail(error, WithFile("Error opening TIF file", path));
    // Declared after file, so the key directory is freed while the TIFF is still open.
    const std::unique_ptr<GTIF, decltype(&GTIFFree)> owned(
        GTIFNewEx(static_cast<TIFF*>(file), IgnoreError, nullptr), GTIFFree);
    GTIF* directory = owned.get();
    if (!directory) return Fail(error, reason::kNoGeoreference);

    ReadTags(file, keys);
    keys.geographic = Code(directory, GTModelTypeGeoKey) == ModelTypeGeographic;
    keys.pixelIsPoint = Code(directory, GTRasterTypeGeoKey) == RasterPixelIsPoint;
    keys.projectedCode = Code(directory, ProjectedCSTypeGeoKey);
    keys.transformationCode = Code(directory, ProjCoordTransGeoKey);
    if (const int code = Code(directory, ProjectionGeoKey))
        keys.projectionName = GTIFValueNameEx(directory, ProjectionGeoKey, code);
    if (char citation[1000] = {}; GTIFKeyGetASCII(directory, PCSCitationGeoKey, citation, sizeof citation))
        keys.citation = citation;
    // Must follow the citation and the codes, since it searches the one and may overwrite the
    // others.
    ReadEsriText(keys);

    if (GTIFDefn definition; GTIFGetDefn(directory, &definition)) {
        keys.system = SystemOf(definition);
        // Set only when the file has a unit key of its own. The definition also has a unit when
        // that came with a code, and 0 must go on meaning that none was named.
        if (Code(directory, ProjLinearUnitsGeoKey)) keys.metresPerUnit = definition.UOMLengthInMeters;
        // Without a usable angular unit, coordinates count as degrees.
        keys.degreesPerUnit = definition.UOMAngleInDegrees > 0 ? definition.UOMAngleInDegrees : 1;
        keys.primeMeridian = definition.PMLongToGreenwich;
    }
    return true;
}
