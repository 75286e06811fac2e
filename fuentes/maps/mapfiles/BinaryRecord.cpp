// A map's record in the file of the map index.
#include "base/ErrorTexts.h"
#include "files/TFicheroZKV.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "maps/element/TVecSubMapas.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {

// The version from which each part is there.
enum RecordVersion {
    WithZone = 2,
    WithDepth = 3,
    WithImageName = 4,
    WithVectorName = 5,
    WithRemote = 6,
    WithSubMaps = 7,
    WithKind = 8,
    WithPlainZone = 9,
    WithImageXml = 10,
    WithFirstReserved = 11,
    WithSecondReserved = 12,
    WithWorldFlag = 13,
    // Guarda_IMP_Binario writes this version only, while Lee_IMP_Binario takes 1 up to it. A new
    // part needs a number of its own, this one raised to it, and the same place in the reader and
    // the writer.
    Newest = 13,
};
constexpr int kMostPoints = 1000, kDeepestNesting = 16;

// The record doesn't tell a southern zone from a northern one: such points go in degrees.
int SystemFor(const TChartBase& map) {
    // One system serves all points of a record, so a single point that doesn't fit UTM sends them
    // all in degrees. Points that take no part in the fit have no say.
    for (const TPuntoUnion& point : map.points)
        if (point.Correcto() &&
            (point.coord.Tipo() != PROY_UTM || point.coord.zona.Es_Sur() || point.coord.y <= 0))
            return POINTS_Degrees;
    // Without points the answer is degrees.
    return map.points.Existe(0) && map.points[0].coord.Tipo() == PROY_UTM ? POINTS_Utm : POINTS_Degrees;
}

EProyeccion FormOf(int system) { return system == POINTS_Utm ? PROY_UTM : PROY_LatLon; }

bool ReadZone(TChartBase& map, TFicheroZKV& file, int version, int system) {
    int count;
    file >> count;
    // The count is a flag: 0 means no zone, which is fine, and anything but 0 or 1 fails the
    // record.
    if (count != 1) return count == 0;
    TPolilineaCoords& zone = *map.zoneCoords;
    const bool read = version >= WithPlainZone ? zone.Lee_Fitx(file, FormOf(system))
                                               : zone.Lee_Fitx_Polig(file, FormOf(system), 1);
    zone.tipo = POLIL__LINEA_CERRADA;
    zone.VerticesChanged();
    return read;
}

bool ReadSubMaps(TChartBase& map, TFicheroZKV& file, DString& error, int depth) {
    int count;
    // The limit applies only to a map that has layers: at depth 16 a map with a count of 0 is
    // still read.
    file >> count;
    // "The map file includes itself:"
    if (count > 0 && depth >= kDeepestNesting)
        return Fail(error, DString(PtrIdiomaDef->Mapas[20702]) << " " << file.Nombre());
    for (int i = 0; i < count; i++) {
        auto layer = std::make_unique<TMapa>(&map);
        // Each layer is a whole record with its own version, so this and Lee_IMP_Binario call each
        // other. On failure the unfinished layer is freed, and those already added stay in the
        // map.
        if (!layer->Lee_IMP_Binario(file, error, depth + 1)) return false;
        if (!map.subMaps) map.subMaps = std::make_unique<TVecSubMapas>();
        map.subMaps->maps.Anyade(layer.release());
    }
    return true;
}

}  // namespace

// The order of reading is the layout of the record, and each part missing from an older version
// must be skipped without moving the file. After a failure the map keeps what was read so far.
bool TChartBase::Lee_IMP_Binario(TFicheroZKV& file, DString& error, int depth) {
    int version, system, pointCount;
    DString datumName, projectionText;
    file >> version;
    if (version < 1 || version > Newest) return Fail(error, DString("Version Error ") << version);
    file >> imageWidth >> imageHeight >> datumName >> projectionText >> system >> noEditableZones;
    datum = Datums->Obten_Datum_Str(datumName);
    if (datum < 0) return Fail(error, DString(PtrIdiomaDef->DudazUZI[56]) << datumName);  // "Unknown datum: "
    // An empty text stands for a null projection, as the writer leaves it, and changes nothing
    // here.
    if (projectionText.strlen() && !projection.Lee_IMP(projectionText, error)) return false;
    if (version >= WithZone && !ReadZone(*this, file, version, system))
        return Fail(error, "Error in Lee_IMP_Binario zona_util");
    if (version >= WithDepth) file >> bitsPerPixel;
    if (version >= WithImageName) file >> imageFile;
    if (version >= WithVectorName) file >> vectorFile;
    if (version >= WithRemote) file >> remote;
    // `kind` came a version later than the layers but lies before them in the file.
    if (version >= WithKind) file >> kind;
    if (version >= WithSubMaps && !ReadSubMaps(*this, file, error, depth)) return false;

    if (file.eof()) return Fail(error, DString("The file is cut short: ") << file.Nombre());
    file >> pointCount;
    if (pointCount < 0 || pointCount > kMostPoints) return false;
    projectedPoints = false;
    // Existing points are overwritten and further ones made. Nothing is removed: a count of 1
    // leaves the second point of a new list as it was.
    for (int i = 0; i < pointCount; i++) points.At(i).Lee_IMP_Binario(file, system);
    if (version >= WithImageXml) file >> imageXmlText;
    if (version >= WithFirstReserved) file >> reserved[0];
    if (version >= WithSecondReserved) file >> reserved[1];
    if (version >= WithWorldFlag) file >> worldMap;
    return true;
}

bool TChartBase::Guarda_IMP_Binario(TFicheroZKV& file, DString& error) {
    DString datumName, projectionText, xml = imageXmlText;
    Datums->Obten_Str(datumName, datum);
    if (!projection.Es_NULL()) projection.Guarda_IMP(projectionText);
    // The parsed element, where there is one, takes the place of the text that an earlier read
    // left.
    if (imageXml && !TGestorXML().Guarda_aStr(xml, *imageXml, error)) return false;
    CalcTipoMapa();

    const int system = SystemFor(*this);
    const bool withZone = !zoneCoords->Vertices().empty();
    // The casts matter: the reader takes the version and the zone flag as ints.
    file << int(Newest) << imageWidth << imageHeight << datumName << projectionText << system
         << noEditableZones << int(withZone);
    if (withZone) zoneCoords->Guarda_Fitx(file, FormOf(system));
    file << bitsPerPixel << imageFile << vectorFile << remote << kind
         << (subMaps ? subMaps->maps.Numero() : 0);
    // Only `maps` go into the record; the tracks and other elements in `others` don't.
    for (int i = 0; subMaps && i < subMaps->maps.Numero(); i++)
        if (!subMaps->maps[i].Guarda_IMP_Binario(file, error)) return false;

    file << points.Numero();
    for (const TPuntoUnion& point : points)
        if (!point.Grava_IMP_Binario(file, system, datum))
            // "Map with wrong calibration points"
            return Fail(error, PtrIdiomaDef->DudazUZI[24257]);
    file << xml << reserved[0] << reserved[1] << worldMap;
    return true;
}
