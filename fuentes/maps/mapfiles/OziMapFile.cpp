// The ".map" calibration files of OziExplorer.
#include "base/ErrorTexts.h"
#include "base/TCodePageHelper.h"
#include "files/codecs/UTF8.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "maps/element/TMapa.h"
#include "maps/mapfiles/MapText.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {

// The first eight lines have their meaning by position: 0 is the signature, 2 the image's path, 4
// the datum and 5 may hold the magnification.
constexpr int kHeaderLines = 8, kWrittenPoints = 30;
constexpr double kWorstResidual = 0.05, kLeastMagnification = 0.01;

// The fields of a "Point" line.
enum PointField : size_t {
    // Counted from zero, with "Point01" as field 0 and "xy" as field 1. `PointFields` writes in
    // this same order, so a change here needs one there.
    PixelX = 2,
    PixelY = 3,
    Latitude = 6,  // degrees, minutes, hemisphere
    Longitude = 9,
    GridZone = 13,
    Easting = 14,
    Northing = 15,
    Hemisphere = 16,
};

bool StartsWith(const DString& line, std::string_view start) { return line.View().starts_with(start); }

double Angle(const std::vector<DString>& fields, size_t first, std::string_view negative) {
    // "41, 30.0, N" gives 41.5 and with "S" it gives -41.5. The caller must have made sure that
    // three fields exist from `first` on.
    const double degrees = fields[first].atof() + fields[first + 1].atof() / 60;
    return StartsWith(fields[first + 2], negative) ? -degrees : degrees;
}

bool HasOwnGrid(EProyeccion code) {
    // The range depends on the order of the enumeration: a projection inserted between these two
    // counts as one with its own grid. For those not listed, eastings and northings are read as
    // UTM.
    return code == PROY_TransverseMercator || (code >= PROY_BNG && code <= PROY_Lambert_IV) ||
           code == PROY_Swiss;
}

bool ReadProjection(TMapa& map, const std::vector<DString>& lines, DString& error) {
    DString name, setup;
    // If a line comes twice, the last one counts; if it is absent, an empty text goes to the
    // projection's reader.
    for (const DString& line : lines) {
        if (StartsWith(line, "Map Projection,")) name = line;
        if (StartsWith(line, "Projection Setup,")) setup = line;
    }
    return map.projection.Lee_OZI(name, setup, error);
}

void ReadPoints(TMapa& map, const std::vector<DString>& lines, double magnification) {
    map.points.Vacia();
    for (const DString& line : lines) {
        TPuntoUnion point;
        // Needs the map's projection and datum already set, as grid values can't be turned into
        // coordinates without them. Points that can't be read are dropped, so the indices need not
        // match the numbers in the file.
        if (StartsWith(line, "Point") && point.Lee_OZI(line, map.projection, map.datum, magnification))
            map.points.At(map.points.Numero()) = point;
    }
}

void ReadSizeAndZone(TMapa& map, const std::vector<DString>& lines, double magnification) {
    std::vector<TPuntoCoord> outline;
    map.imageWidth = map.imageHeight = -1;
    map.zonePixels.Vacia();
    // The size is the largest of what the lines tell, so a zone vertex beyond the stated width
    // widens the image.
    const auto grow = [&](const vector2D& pixel) {
        map.imageWidth = std::max(map.imageWidth, TruncInt(pixel.x));
        map.imageHeight = std::max(map.imageHeight, TruncInt(pixel.y));
    };
    for (const DString& line : lines) {
        const std::vector<DString> fields = CommaFields(line);
        if (fields.size() < 4) continue;
        // The three kinds of line used here all have their pair in fields 2 and 3: width and
        // height, pixel x and y, or longitude and latitude.
        const vector2D value(fields[2].atof(), fields[3].atof());
        // The file counts pixels of the magnified image: with a magnification of 1.5, its 3000 is
        // pixel 2000 here.
        const vector2D pixel(std::trunc(value.x / magnification), std::trunc(value.y / magnification));
        if (fields[0] == "IWH" || fields[0] == "MMPXY") grow(pixel);
        if (fields[0] == "MMPXY") map.zonePixels.Anyade(pixel);
        if (fields[0] == "MMPLL")
            outline.emplace_back(TPuntoGrados(value.x, value.y)).Convierte_Datum(map.datum, -1);
    }
    // With neither a size nor a zone in pixels, the image is taken to reach at least as far as its
    // calibration points.
    if (map.imageWidth < 0)
        for (const TPuntoUnion& point : map.points) grow(point.pixel);
    // Must come after the size is final, because the test compares with it. Vertices at the
    // corners alone leave the flag as it was.
    for (const vector2D& vertex : map.zonePixels) map.explicitZone |= IsInsideImage(map, vertex.x, vertex.y);
    // Three vertices or fewer are not taken as an outline, and the zone in coordinates stays as it
    // was.
    if (outline.size() <= 3) return;
    map.zoneCoords->SetVertices(outline);
    map.zoneCoords->VerticesChanged();
}

bool Fit(TMapa& map, DString& error) {
    // The projected values of the points come first, since the matrix is fitted to them. So the
    // whole function has to run again whenever the projection changes.
    if (!map.Calcula_Proyecciones_Calibracion(error)) return false;
    map.Crea_Matriz();
    map.Calculos_Mundiales();
    return map.Verifica_Proyeccion_Multipunto(error);
}

DString AngleFields(double degrees, char positive, char negative) {
    // Rounded before it is split, so that the minutes never print as 60: 41.9999999999 degrees
    // become 2520000000 millionths, that is 42 and 0.000000, instead of 41 and 60.000000.
    const long long millionths = std::llround(std::abs(degrees) * 60e6);  // of a minute
    return DString().Dsprintf("%lld,%.6f,%c", millionths / 60'000'000, double(millionths % 60'000'000) / 1e6,
                              degrees < 0 ? negative : positive);
}

// Nautical programs shift a datum everywhere alike. False: so does this one.
template <class Point>
bool ToTheirDatum(Point& place, int datum) {
    // The header names the datum by the same call, so that coordinates and name agree.
    const int theirs = Datums->EverywhereAlike(datum);
    if (theirs == datum) return false;
    place.Convierte_Datum(datum, 0);
    place.Convierte_Datum(0, theirs);
    return true;
}

// What follows "PointNN,xy,". The point is moved to a whole pixel, since the file has no others.
DString PointFields(const TMapa& map, const TPuntoUnion* point) {
    // Unused points are written with blank fields. Reading them back, `Lee_OZI` finds no pixel and
    // drops them.
    if (!point) return "     ,     ,in, deg,    ,        ,,    ,        ,, grid,   ,           ,           ,";
    const TPointIG pixel(TruncInt(point->pixel.x), TruncInt(point->pixel.y));
    // How far the place moves with its pixel: at 2 units a pixel, going from 100.6 to 100 shifts x
    // by -1.2. Without it the point would be off by up to a pixel.
    const vector2D shift = map.PixelsToProjected() * pixel.vec2D() - map.PixelsToProjected() * point->pixel;
    vector3D projected(point->projected + map.offset + shift, 0);
    TPuntoCoordE coord = point->coord;
    TPuntoGrados degrees;
    // Coordinates are worked out anew only when the point has moved or the map has an offset;
    // otherwise those of the point are written as they were given.
    if (shift.norma2() > 0 || map.offset.norma2() > 0)
        map.projection.Proyeccion_a_Coords(projected, coord, map.datum);
    // After a change of datum the grid values must follow, or the two halves of the line would
    // name different places.
    if (ToTheirDatum(coord, map.datum)) map.projection.Coords_a_Proyeccion(coord, projected, map.datum);
    coord.A_Grados(degrees, map.datum);

    // Stays blank when the projection has no UTM zone number.
    DString zone = "   ";
    if (const int number = map.projection.Get_Zona_UTM().numero; number > 0) zone = number;
    return DString().Dsprintf("%d,   %d,   in, deg,%s,%s,grid,%s,%.0f,%.0f,%c", pixel.x, pixel.y,
                              AngleFields(degrees.y, 'N', 'S').c_str(),
                              AngleFields(degrees.x, 'E', 'W').c_str(), zone.c_str(), projected.x,
                              projected.y, degrees.NorteSur());
}

void WritePoints(const TMapa& map, TFicheroZKV& file) {
    std::vector<const TPuntoUnion*> points;
    for (const TPuntoUnion& point : map.points)
        if (point.Correcto()) points.push_back(&point);
    // By two points other programs can't tell that a scan lies askew. The third is a corner far beside them.
    TPuntoUnion third;
    if (points.size() == 2) {
        const vector2D way = points[1]->pixel - points[0]->pixel;
        const double width = map.imageWidth, height = map.imageHeight;
        const vector2D corners[] = {{0, 0}, {width, 0}, {0, height}, {width, height}};
        // The cross product grows with the distance from the line through both points. With points
        // at (100,100) and (900,100) on an image of 1000 by 800, the upper corners give 80000 and
        // the lower ones 560000; the first of the largest is (0,800).
        third.pixel = *std::ranges::max_element(corners, {}, [&](const vector2D& corner) {
            const vector2D there = corner - points[0]->pixel;
            return std::abs(way.x * there.y - way.y * there.x);
        });
        // It comes from the map's own matrix, so it repeats the present fit. The offset is taken
        // off because `PointFields` adds it again.
        third.projected = map.PixelsToProjected() * third.pixel - map.offset;
        if (map.projection.Proyeccion_a_Coords(vector3D(third.projected, 0), third.coord, map.datum))
            points.push_back(&third);
    }
    // Fills up with null pointers, which become blank lines, and cuts off what exceeds thirty
    // points.
    points.resize(kWrittenPoints);
    for (int i = 0; i < kWrittenPoints; i++)
        file.fprintf("Point%02d,xy,%s\r\n", i + 1, PointFields(map, points[size_t(i)]).c_str());
}

// One line of each kind for each vertex.
void WriteZone(const TMapa& map, TFicheroZKV& file) {
    const VectorS<vector2D>& zone = map.zonePixels;
    if (!zone.Numero()) return;
    file.fprintf("MMPNUM,%d\r\n", zone.Numero());
    for (int i = 0; i < zone.Numero(); i++)
        file.fprintf("MMPXY,%d,%d,%d\r\n", i + 1, TruncInt(zone[i].x), TruncInt(zone[i].y));
    // A vertex without coordinates is left out here but keeps its number, so the other lines still
    // match their pixels.
    for (int i = 0; i < zone.Numero(); i++)
        if (TPuntoCoord coord; map.bitmap_a_Coord(zone[i], coord, map.datum)) {
            ToTheirDatum(coord, map.datum);
            file.fprintf("MMPLL,%d,%.6f,%.6f\r\n", i + 1, coord.Lon(), coord.Lat());
        }
}

}  // namespace

bool TPuntoUnion::Lee_OZI(const DString& line, const TProyeccion& projection, int datum,
                          double magnification) {
    const std::vector<DString> fields = CommaFields(line);
    // Fields up to the northing must be there; the hemisphere may be missing and then means north.
    if (fields.size() <= Northing || !fields[PixelX].strlen() || !fields[PixelY].strlen()) return false;
    pixel = vector2D(fields[PixelX].atof(), fields[PixelY].atof()) / magnification;
    // Degrees win over grid values when a line has both. Only the latitude's degrees are looked at
    // to decide.
    if (fields[Latitude].strlen()) {
        coord = TPuntoGrados(Angle(fields, Longitude, "W"), Angle(fields, Latitude, "S"));
        return true;
    }

    const bool north = fields.size() <= Hemisphere || !StartsWith(fields[Hemisphere], "S");
    if (!HasOwnGrid(projection.Get_Proyeccion())) {
        TPuntoUTM utm;
        DString ignored;
        const int zone = fields[GridZone].atoi();
        // An easting that is nearly zero is an empty field, and without a zone number a UTM
        // position is ambiguous.
        if (zone <= 0 || !utm.Lee_X_Y(fields[Easting], fields[Northing], zone, north ? 'N' : 'S', ignored) ||
            std::abs(utm.x) < 0.5)
            return false;
        coord = utm;
        return true;
    }
    TPuntoProyZona grid;
    grid.x = fields[Easting].atof(), grid.y = fields[Northing].atof(), grid.z = 0;
    grid.zona = fields[GridZone];
    grid.norte = north;
    TPuntoCoord place;
    if (!fields[Easting].strlen() || !projection.ProyZona_a_Coords(grid, place, datum)) return false;
    coord = place;
    return true;
}

bool TMapa::Lee_Chart_OZI(const TStringNomFitx& name, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(name, kReadText)) {
        imageFile = "";
        // "Map file not found."
        return Fail(error, PtrIdiomaDef->DudazUZI[24258]);
    }
    nombre = name;
    file.Lee_BOM();
    DString header[kHeaderLines];
    for (DString& line : header) file.get_linea_CR(line);
    if (header[0].strstr("OziExplorer") < 0)
        // "This .MAP seems not to be an OziExplorer map file"
        return Fail(error, PtrIdiomaDef->DudazUZI[24259]);
    // A path that isn't valid UTF-8 throughout is taken to be in the code page of old texts.
    if (UTF8::ValidPart(header[2].View()) != header[2].View().size())
        header[2].SetCodepage(TCodePageHelper::OldTexts, 0);
    imageFile = Pon_Path_Archivo_Mapa(header[2]);
    // Element 0 exists even when the line is empty, so a missing datum ends in the error below.
    const DString datumName = CommaFields(header[4])[0];
    datum = Datums->Obten_Datum_Str(datumName);
    if (datum < 0) return Fail(error, DString(PtrIdiomaDef->DudazUZI[56]) << datumName);  // "Unknown datum: "
    const double factor = StartsWith(header[5], "MSF,") ? header[5].SubString(4).atof() : 1;
    // Zero, or a factor that can't be read as a number, would make the pixels infinite, so it
    // counts as 1.
    const double magnification = factor >= kLeastMagnification ? factor : 1;

    // From index 5 on, lines are recognised by how they start, so their order doesn't matter.
    std::vector<DString> lines(header + 5, std::end(header));
    while (!file.eof()) file.get_linea(lines.emplace_back());
    // The order is fixed: points need the projection and datum, and the size may need the points.
    if (!ReadProjection(*this, lines, error)) return false;
    ReadPoints(*this, lines, magnification);
    // "Error: Could not read 2 calibration points."
    if (points.Numero() < 2) return Fail(error, PtrIdiomaDef->DudazUZI[24260]);
    ReadSizeAndZone(*this, lines, magnification);

    const EProyeccion code = projection.Get_Proyeccion();
    fitMode = code == PROY_LatLon || code == PROY_Mercator ? MT_Axes : MT_Turning;
    // The points have brought coordinates; `Fit` derives their projected values.
    projectedPoints = false;
    if (!Fit(*this, error)) return false;
    // Only plain latitude and longitude gets a second try: with a residual of 0.2 it is fitted
    // again as UTM, while a Mercator map keeps its fit. The second result stands, even if it is no
    // better.
    if (residual <= kWorstResidual || code != PROY_LatLon) return true;
    projection.Set_Proyeccion(PROY_UTM);  // such files often name no projection of their own
    return Fit(*this, error);
}

bool TMapa::Gravate_MAP_ozi(const TStringNomFitx& target, DString& error) {
    DString projectionName, setup, datumName;
    TStringNomFitx imagePath;
    TFicheroZKV file;
    // Projection and image are checked before the target is opened, so a map that doesn't suit the
    // format leaves the file there untouched.
    if (!projection.Guarda_Ozi(projectionName, setup, error)) return false;
    // "The map can't be saved in that format"
    if (!Obten_Path_Dib(imagePath)) return Fail(error, PtrIdiomaDef->Mapas[50]);
    // `WritePoints` uses the matrix, so it has to match the present points.
    Crea_Matriz();
    Calculos_Mundiales();
    Datums->Obten_Str(datumName, Datums->EverywhereAlike(datum));
    if (!file.Abre(target, kWriteText | TFicheroZKV::MF_WithoutBom, &error)) return false;

    // The reader goes by the position of these lines: the image's path has to be the third and the
    // datum the fifth. No magnification is written, so pixels are read back unscaled.
    file.fprintf("OziExplorer Map Data File Version 2.2\r\n%s\r\n%s\r\n1 ,Map Code,\r\n",
                 imagePath.nom_fitx_ext().c_str(), RelativeTo(imagePath, target).c_str());
    file.fprintf(
        "%s,WGS 84,   0.0000,   0.0000,WGS 84\r\nReserved 1\r\nReserved 2\r\nMagnetic Variation,,,E\r\n",
        datumName.c_str());
    file.fprintf("Map Projection,%s,PolyCal,No,AutoCalOnly,No,BSBUseWPX,No\r\n", projectionName.c_str());
    WritePoints(*this, file);
    file.fprintf(
        "Projection Setup,%s\r\nMap Feature = MF ; Map Comment = MC     These follow if they exist\r\n"
        "Track File = TF      These follow if they exist\r\n"
        "Moving Map Parameters = MM?    These follow if they exist\r\nMM0,Yes\r\n",
        setup.c_str());
    WriteZone(*this, file);
    file.fprintf("MM1B,%.6f\r\nMOP,Map Open Position,0,0\r\nIWH,Map Image Width/Height,%d,%d\r\n",
                 Escala_Mpix(), imageWidth, imageHeight);
    return file.CierraEx(true, &error);
}
