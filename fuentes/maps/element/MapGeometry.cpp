// What follows from a map's calibration: its corners, extent and scale.
#include <numbers>

#include "canvas/IDCcoord.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/Distances.h"
#include "maps/element/TVecSubMapas.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

// Pixels per metre under which a raster scale counts as unknown; it also keeps the reciprocals
// taken below from running off to huge values.
constexpr float kLeastScale = 1e-7f;
constexpr double kEquatorRadiusMetres = 6378137;

// Stops at the first pixel that cannot be converted, so after a false result the later entries of
// coords are still as the caller left them. During calibration the latitudes stay unlimited.
bool ToCoords(const TMapa& map, const vector2D (&pixels)[4], TPuntoCoord (&coords)[4]) {
    for (int i = 0; i < 4; i++) {
        if (!map.bitmap_a_Coord(pixels[i], coords[i])) return false;
        if (!map.calibrationMode) coords[i].Asegura_LimitesY();
    }
    return true;
}

// The order matters: the matrix is built from the projected points, and the check then measures
// the error through that matrix. The first step that fails ends the chain.
bool Refit(TMapa& map, DString& error) {
    return map.Calcula_Proyecciones_Calibracion(error) && map.Crea_Matriz() &&
           map.Verifica_Proyeccion_Multipunto(error);
}

// Takes a neighbour of the present UTM zone if the points agree clearly better there: those that were set by
// hand agree a little better in any of them.
bool ChooseBestZone(TMapa& map, DString& error) {
    // Both are compared with the residual, a fraction of the image's longer side: 1e-6 is a
    // hundredth of a pixel on 10000 pixels. A neighbour must bring the error below half of the
    // least so far.
    constexpr double kGoodEnough = 1e-6, kClearlyBetter = 0.5;
    constexpr int kZones = 60;
    DString ignored;
    // A failed fit is no error here: the zone simply stays as it was.
    if (!Refit(map, ignored) || map.residual <= kGoodEnough) return true;
    const TZona first = map.projection.Get_Zona_UTM();
    TZona best = first;
    double least = map.residual;
    for (int step : {-1, 1}) {
        // Zones run from 1 to 60 and wrap: from 60 a step of 1 gives (59 + 1 + 60) % 60 + 1 = 1,
        // and from 1 a step of -1 gives 60. Adding kZones keeps the remainder from going negative.
        const TZona zone((first.numero - 1 + step + kZones) % kZones + 1, first.letter);
        map.projection.Set_Zona_UTM(zone);
        if (Refit(map, ignored) && map.residual < kClearlyBetter * least) best = zone, least = map.residual;
    }
    // The trials leave the projection in the last zone tried and the residual of that trial, so
    // both are put back to the winner's before the points are projected again.
    map.projection.Set_Zona_UTM(best);
    map.residual = least;
    return map.Calcula_Proyecciones_Calibracion(error);
}

// Pixels per metre along the equator, from two points half the globe apart, which is pi times the
// radius or about 20037.5 km. If they lie 1800 pixels apart, a pixel covers some 11 km. Zero tells
// the caller that a point could not be placed.
float WorldMapScale(const TMapa& map) {
    vector2D east, west;
    if (!map.Coord_a_bitmap(TPuntoCoord(TPuntoGrados(90, 0)), east) ||
        !map.Coord_a_bitmap(TPuntoCoord(TPuntoGrados(-90, 0)), west))
        return 0;
    return float(distancia(east, west) / (kEquatorRadiusMetres * std::numbers::pi));
}

// Divides the pixel distance of points 0 and 1 by their projected distance, corrected with the
// mean of the two local factors. For 1000 pixels, 5000 units and factors of 1 it gives 0.2. The
// divisor is at least 1, so coinciding points cannot cause a division by zero.
float ScaleOfFirstPoints(const TMapa& map) {
    if (!map.points.Existe(0) || !map.points.Existe(1)) return 0;
    const TPuntoUnion &a = map.points[0], &b = map.points[1];
    double across = 1, down = 1;
    if (!map.worldMap) map.projection.Calcula_K(a.coord.coord(map.datum), across, down);
    return float(distancia(a.pixel, b.pixel) /
                 std::max(1.0, distancia(a.projected, b.projected) * (across + down) / 2));
}

}  // namespace

// ---- Calibration

bool TMapa::Calcula_Coordenadas_Calibracion(DString& error) {
    if (subMaps) {
        // Vector and elevation children are passed over; the first other one that fails ends the
        // work, and its error text is kept.
        for (TMapa& map : subMaps->maps)
            if (!map.vectorMap && !map.Es_Dem() && !map.Calcula_Coordenadas_Calibracion(error)) return false;
        return true;
    }
    // When the points were given on the projected plane, their coordinates are derived first,
    // because the projection step below starts from coordinates. Points that are not correct are
    // skipped and do not fail the map.
    for (int i = 0; projectedPoints && i < points.Numero(); i++) {
        TPuntoUnion& point = points[i];
        if (!point.Correcto() ||
            projection.Proyeccion_a_Coords(vector3D(point.projected, 0), point.coord, datum))
            continue;
        error = DString("Error calculating coordinate point: ")
                << i << " (" << point.projected.x << "," << point.projected.y << ")";
        return false;
    }
    if (!Calcula_Proyecciones_Calibracion(error)) return false;
    // Only an automatic projection may change its zone; a projection that was named is kept even
    // if the points fit it badly.
    return projection.Get_Proyeccion() != PROY_Automatic || ChooseBestZone(*this, error);
}

// Sends the pixel of each point from the third on through the fitted matrix and compares the
// result with the coordinate given for it. The matrix must therefore be up to date.
bool TMapa::Verifica_Proyeccion_Multipunto(DString& error) {
    double sum = 0;
    int count = 0;
    for (int i = 2; i < points.Numero(); i++) {
        if (!points[i].Correcto()) continue;
        TPuntoCoord fitted;
        if (!bitmap_a_Coord(points[i].pixel, fitted, datum)) {
            error = "Error in the projection calculations. (proy=>coords)";
            return false;
        }
        sum += Distancia(fitted, points[i].coord.coord(datum));
        count++;
    }
    // Mean error in metres, turned into pixels and then into a fraction of the longer side: errors
    // of 10 and 30 m at 0.5 pixels per metre on 2000 pixels give 20 * 0.5 / 2000 = 0.005. With no
    // point to measure, the former residual stays.
    if (count) residual = sum / count * Escala_pixM() / std::max({imageWidth, imageHeight, 1});
    return true;
}

// Replaces the points by three made from the six coefficients, which come in the line order of a
// world file: a, d, b, e, c, f. Three corners not on one line are enough to fix such a transform
// again.
void TMapa::Crea_Puntos_De_Matrix(double a, double d, double b, double e, double c, double f, int width,
                                  int height) {
    constexpr int kUnknownSide = 100;
    // Without a usable size any side will do, since the points only carry the transform. A
    // negative height is accepted and loses its sign.
    imageWidth = width > 0 && height ? width : kUnknownSide;
    imageHeight = width > 0 && height ? std::abs(height) : kUnknownSide;
    points.Vacia();
    for (const vector2D& pixel :
         {vector2D(0, 0), vector2D(imageWidth, imageHeight), vector2D(imageWidth, 0)}) {
        TPuntoUnion& point = points.At(points.Numero());
        point.pixel = pixel;
        // With a = 2, e = -2, b = d = 0, c = 500000 and f = 4600000, pixel (100, 100) lands on
        // (500200, 4599800).
        point.projected = {a * pixel.x + b * pixel.y + c, d * pixel.x + e * pixel.y + f};
    }
    fitMode = MT_Turning;
    // Makes Calcula_Coordenadas_Calibracion derive the coordinates from these projected values.
    projectedPoints = true;
}

// Calibrates from one known centre and a pixel size, by working out where the top left corner must
// lie. The picture is opened only to learn its size; datum and projection are already changed if
// that fails.
bool TMapa::Crea_Calibracion_Centro(const TPuntoCoord& centre, const TProyeccion& wanted,
                                    double metresPerPixel, int pointDatum, DString& error) {
    datum = pointDatum;
    projection = TProyeccion(wanted);
    TDibIGformat picture;
    if (!picture.Lee(Pon_Path_Archivo_Mapa(imageFile), error)) return false;
    imageWidth = picture.Width(), imageHeight = std::abs(picture.Height());

    const vector2D middle(imageWidth / 2, imageHeight / 2);
    TProyeccion local;
    // A transverse Mercator centred on this very longitude has little distortion here, so offsets
    // in metres can be added directly, whatever projection the map itself uses.
    local.Set_Proyeccion_TM_en(centre.Lon());
    vector2D projected;
    TPuntoCoord corner;
    // Pixel rows grow downwards and northings upwards, hence the signs: an image of 1000 by 800 at
    // 2 m per pixel has its corner 1000 m west and 800 m north of the centre.
    if (!local.Coords_a_Proyeccion(centre, projected, datum) ||
        !local.Proyeccion_a_Coords(projected + vector2D(-middle.x, middle.y) * metresPerPixel, corner,
                                   datum)) {
        error = "Error in the projection calculations. (proy=>coords)";
        return false;
    }
    points.At(0).pixel = middle, points[0].coord = centre;
    points.At(1).pixel = {0, 0}, points[1].coord = corner;
    fitMode = MT_Axes;
    projectedPoints = false;
    return true;
}

// While calibrating, the pixel plane is the projected plane shifted by the false origin, without
// scaling or turning; the two matrices undo each other. This agrees with the scale functions,
// which answer 1 in that mode.
void TMapa::Actu_Proyeccion_Calibrando() {
    projection.SetUnidadMetros(true);
    if (!calibrationMode) return;
    vector2D falseOrigin(0, 0);
    projection.GetFalseNE(falseOrigin);
    projToPixel = TMatriz3Desp(-falseOrigin);
    pixelToProj = TMatriz3Desp(falseOrigin);
}

// Sets worldMap, on which the scale and the hit test depend, so it has to run again when the
// calibration changes. All four limits must be passed: a map ending at 60 degrees south does not
// count.
void TMapa::Calculos_Mundiales() {
    constexpr double kFarLatitude = 70, kFarLongitude = 175;
    worldMap = false;
    const EProyeccion code = projection.Get_Proyeccion();
    TPuntoCoord corners[4];
    if ((code != PROY_LatLon && code != PROY_Mercator) || !Calcula_extremos(corners)) return;
    const auto [south, north] = std::ranges::minmax(corners, {}, &TPuntoCoord::lat);
    const auto [west, east] = std::ranges::minmax(corners, {}, &TPuntoCoord::lon);
    worldMap = north.Lat() > kFarLatitude && south.Lat() < -kFarLatitude && east.Lon() > kFarLongitude &&
               west.Lon() < -kFarLongitude;
}

// ---- Extents

bool TMapa::Calcula_extremos(TPuntoCoord (&corners)[4]) const {
    if (vectorFile.strlen() && imageWidth < 0) return false;  // an imported map has its frame once it is read
    const double right = imageWidth, bottom = imageHeight;
    // Corners go clockwise from the top left and lie on the outer border of the image, at the full
    // width and height.
    return ToCoords(*this, {{0, 0}, {right, 0}, {right, bottom}, {0, bottom}}, corners);
}

// Middles of the four sides. On a projection with curved parallels a side can reach further than
// its corners, so the extent needs these as well.
bool TMapa::Calcula_extremos_centro(TPuntoCoord (&middles)[4]) const {
    const double right = imageWidth, bottom = imageHeight, x = imageWidth / 2, y = imageHeight / 2;
    return ToCoords(*this, {{x, 0}, {right, y}, {x, bottom}, {0, y}}, middles);
}

// Grows rect by the best frame at hand: the children, then an explicit zone, then the vectors,
// then the image border. An empty map outside calibration reports success and leaves rect as it
// is.
bool TMapa::Incre_Extremos(TRectCoord& rect) {
    if (Es_Vacio() && !calibrationMode) return true;
    if (subMaps) {
        bool grown = false;
        // The |= evaluates every child; a short-circuiting || would stop at the first that grew
        // the rectangle.
        for (TMapa& map : subMaps->maps) grown |= map.Incre_Extremos(rect);
        return grown;
    }
    if (explicitZone && !zoneCoords->Vertices().empty() && !calibrationMode)
        return zoneCoords->Incre_Extremos(rect);
    // Vectors are measured into a rectangle of their own, and if that yields nothing the image
    // border below is used.
    if (TRectCoord own; vectorMap && vectorMap->Incre_Extremos(own) && rect.Incrementa(own)) return true;

    bool grown = false;
    TPuntoCoord edge[4];
    const bool anyLongitude =
        projection.Get_Proyeccion() == PROY_LatLon;  // it may begin at 0° and end at 360°
    const auto add = [&] {
        for (const TPuntoCoord& point : edge) {
            if (!point.Rellenado() && !calibrationMode) continue;
            rect.Incrementa(point, 0, !calibrationMode && !anyLongitude);
            grown = true;
        }
    };
    if (Calcula_extremos(edge)) add();
    if (grown && Calcula_extremos_centro(edge)) add();
    if (grown && !calibrationMode) rect.Asegura_Limites();
    return grown;
}

// Bounds the four corners, in screen positions or on the projection of idc. One corner that cannot
// be converted fails the call, and rect may by then be partly filled.
bool TMapa::Incre_Extremos(TRectIGd& rect, IDCcoord& idc, bool onScreen) const {
    TPuntoCoord corners[4];
    if ((Es_Vacio() && !calibrationMode) || !idc.Proyeccion() || !Calcula_extremos(corners)) return false;
    for (int i = 0; i < 4; i++) {
        vector2D p;
        if (!(onScreen ? idc.cvar(corners[i], p) : idc.Proyeccion()->Coords_a_Proyeccion(corners[i], p, -1)))
            return false;
        // Starting from the first corner discards whatever the caller had in rect.
        if (i == 0) rect = {p, p};
        rect.Crece_Incluyendo(p.x, p.y);
    }
    return true;
}

bool TMapa::Incre_Extremos(TRectIG& screen, IDCcoord& idc) const {
    TRectIGd exact;
    if (!Incre_Extremos(exact, idc, true)) return false;
    // Bottom goes into the first corner and top into the second, so the vertical sides change
    // places on the way to the integer rectangle.
    screen = {TPointIG(vector2D(exact.left, exact.bottom)), TPointIG(vector2D(exact.right, exact.top))};
    return true;
}

void TMapa::Get_Extension_Proy(TRectIGd& extent, const TRectIG* pixels) {
    if (projection.Es_NULL()) {  // degrees stand in for a plane
        for (TPuntoUnion& point : points)
            if (TPuntoGrados degrees; !projectedPoints && point.coord.A_Grados(degrees))
                point.projected = degrees;
        Crea_Matriz();
    }
    // All four corners are transformed because a turned map is no upright rectangle on the plane;
    // the result is the upright one around them.
    TRect4d corners;
    corners.Importa(pixels ? *pixels : TRectIG(0, 0, imageWidth, imageHeight));
    for (vector2D& corner : corners.corner) corner = PixelsToProjected() * corner;
    corners.Rect_Excrito(extent);
}

bool TMapa::Punto_Interior(const TPuntoCoord& point, float tolerance) {
    if (subMaps) {
        for (TMapa& map : subMaps->maps)
            if (map.Punto_Interior(point, tolerance)) return true;
        return false;
    }
    if (vectorMap && vectorMap->Punto_Interior(point, tolerance)) return true;
    // The polygon is built on first need, from the user's zone if there is one and otherwise by
    // CreaPoligonoZonaUtil, which is why this test cannot be const.
    if (zoneCoords->Vertices().size() < 3) explicitZone ? ZonaUtil_a_Coords() : CreaPoligonoZonaUtil();
    // A world map without an explicit zone is tested by pixel instead, and there the tolerance
    // plays no part.
    if (zoneCoords->Vertices().size() >= 3 && (explicitZone || !worldMap))
        return zoneCoords->Punto_Interior(CountedFromMiddle(point), tolerance);
    vector2D pixel;
    return Coord_a_bitmap(point, pixel) && TRectIGd(0, imageWidth, imageHeight, 0).Contains(pixel);
}

TPolilineaCoords* TMapa::GetZonaUtil(bool force) const {
    const size_t count = zoneCoords->Vertices().size();
    // Four vertices without an explicit zone are withheld unless forced. The map keeps ownership
    // of the polygon returned.
    return count > 2 && (count != 4 || force || explicitZone) ? zoneCoords.get() : nullptr;
}

// ---- Scales

float TMapa::Escala_Dib_pixM(int mode) const {
    // Sources are tried in order: vectors, children, the world formula, the cached value, the
    // first two points. An answer of 1 stands for a scale that could not be found.
    constexpr int kFor3D = 1, kCoarseRasterization = 1;
    constexpr double kFinestMetresIn3D = 5;
    if (vectorMap) {
        double metres = vectorMap->Escala_Mpix();
        // Caps the detail in this mode: vectors of 1 m per pixel are taken as 5 m, giving 0.2
        // pixels per metre.
        if (mode == kFor3D && Config->_3D.RasterizationMode == kCoarseRasterization)
            metres = std::max(metres, kFinestMetresIn3D);
        return metres > kLeastScale ? float(1 / metres) : 1;
    }
    if (calibrationMode) return 1;
    if (HasSubMaps()) {
        float finest = 0;
        for (const TMapa& map : subMaps->maps) finest = std::max(finest, map.Escala_Dib_pixM(mode));
        return finest;
    }
    if (const float scale = worldMap ? WorldMapScale(*this) : 0; scale > 0) return scale;
    if (cachedScale_ > 0) return cachedScale_;
    const float scale = ScaleOfFirstPoints(*this);
    // Only a real scale is cached, so the fallback of 1 is worked out again at the next call.
    return scale >= kLeastScale ? cachedScale_ = scale : 1;
}

// Scale at a place. For a map with a described image this may load the image first; a failure is
// ignored and the plain scale is returned.
float TMapa::Escala_Dib_pixM_C(int mode, const TPuntoCoord* at) {
    DString ignored;
    if (at && !image && (imageXml || imageXmlText.strlen()))
        Crea__TDib(ignored, false, nullptr, Tipo() == OBJ_IndexedMap ? "/nocache" : nullptr);
    vector2D pixel;
    const bool byLevels = at && image && image->EsDinamico() && Coord_a_bitmap(*at, pixel);
    // Each level halves the scale: 0.8 at level 3 becomes 0.1.
    return std::ldexp(Escala_Dib_pixM(mode),
                      byLevels ? -image->largeImage->GetPixel_Level(TPointIG(pixel)) : 0);
}

float TMapa::Escala_pixM(const TPuntoCoord* at) { return calibrationMode ? 1 : Escala_Dib_pixM_C(0, at); }

float TMapa::Escala_Mpix() const {
    if (calibrationMode) return 1;
    if (vectorMap && !vectorMap->EsVacia()) return float(vectorMap->Escala_Mpix());
    const float scale = Escala_Dib_pixM(0);
    // A scale too small to invert is returned unchanged, so 0 stays 0.
    return scale > kLeastScale ? 1 / scale : scale;
}

// Such a photo of a map is seen with north about up, not as it lies in its file.
static bool IsStoredTurned(const TDibIGformat* image) {
    const int orientation = image ? image->GetOrientation() : 0;
    return orientation == 3 || orientation == 6 || orientation == 8;
}

float TMapa::Get_Angulo_Proy_BMP() const {
    // Subtracting the image of the origin removes the shift and leaves only direction and length.
    vector2D east = projToPixel * vector2D(1, 0) - projToPixel * vector2D(0, 0);
    // Folds the angle to the nearest quarter turn, so a sheet lying at 92 degrees is reported as
    // turned by 2.
    if (!calibrationMode && IsStoredTurned(image.get()))
        return float(std::remainder(std::atan2(east.y, east.x), M_PI / 2));
    // The arcsine tells only angles within a quarter turn either way; a vector with no length or
    // exactly upright gives 0.
    return east.Normalizate() && std::abs(east.y) < 1 ? float(std::asin(east.y)) : 0;
}

double TMapa::Calc_Angulo_Proyeccion() const {
    constexpr double kLeastLength = 0.0001;
    const vector2D edge =
        PixelsToProjected() * vector2D(imageWidth, 0) - PixelsToProjected() * vector2D(0, 0);
    // The top edge of a map without size or usable matrix has next to no length and thus no
    // direction.
    return std::max(std::abs(edge.x), std::abs(edge.y)) > kLeastLength ? edge.Angulo() : 0;
}
