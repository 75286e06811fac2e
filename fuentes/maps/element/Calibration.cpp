// The calibrated base of maps: the fit, the conversions that it gives, and the usable zone.
#include "canvas/IDCcoord.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "maps/RasterHooks.h"
#include "maps/element/TVecSubMapas.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {

// A straight edge of the image is curved on the ground: long ones get vertices in between.
constexpr double kLongestPlainEdgeMetres = 400000, kEdgeStepMetres = 200000;

// Pixels count y downwards, the plane of the fit upwards: pixel (10, 20) is (10, -20) there.
// Applying it twice gives the first point back.
vector2D FlipY(const vector2D& p) { return {p.x, -p.y}; }

TMatriz3 FlippingY() {
    TMatriz3 matrix;
    matrix.m[1][1] = -1;
    return matrix;
}

// Adds points between the last vertex of `outline`, which must not be empty, and `end`, which the
// caller adds itself.
void InsertaIntermedios(const TChartBase& map, std::vector<TPuntoCoord>& outline, const TPuntoCoord& end,
                        const vector2D& fromPixel, const vector2D& toPixel) {
    // By way of the middle: the two ends of a world map's edge are one place.
    TPuntoCoord middle;
    if (!map.bitmap_a_Coord((fromPixel + toPixel) / 2, middle)) return;
    const double length = Distancia(outline.back(), middle) + Distancia(middle, end);
    // An edge of 1,000,000 metres gives 5 steps and so 4 points in between; one of 400,000 or less
    // gets none.
    const int steps = length > kLongestPlainEdgeMetres ? int(length / kEdgeStepMetres) : 0;
    for (int i = 1; i < steps; i++) {
        TPuntoCoord point;
        // The points are evenly spaced on the image, not on the ground; one without a place is
        // left out.
        if (map.bitmap_a_Coord(fromPixel + (toPixel - fromPixel) * i / steps, point))
            outline.push_back(point);
    }
}

// Empty when a vertex has no place on the ground.
std::vector<TPuntoCoord> OutlineOnGround(const TChartBase& map) {
    const VectorS<vector2D>& pixels = map.zonePixels;
    const int count = pixels.Numero();
    std::vector<TPuntoCoord> outline;
    for (int i = 0; i < count; i++) {
        TPuntoCoord vertex;
        if (!map.bitmap_a_Coord(pixels[i], vertex)) return {};
        if (i > 0) InsertaIntermedios(map, outline, vertex, pixels[i - 1], pixels[i]);
        outline.push_back(vertex);
    }
    // The first vertex is passed as a copy, because push_back may move the storage that a
    // reference to it would point into.
    if (count > 2)
        InsertaIntermedios(map, outline, TPuntoCoord(outline.front()), pixels[count - 1], pixels[0]);
    for (TPuntoCoord& vertex : outline) vertex.alt = -1;
    return outline;
}

// One for each point. Where the image goes on across the 180th meridian, so that what is further right on it
// lies nearly a turn to the west, they are counted eastwards.
std::vector<TPuntoCoordE> PlacesOf(const TChartBase& map) {
    constexpr double kFullTurn = 360;
    std::vector<TPuntoCoordE> places;
    std::vector<std::pair<vector2D, TPuntoGrados>> known;
    for (const TPuntoUnion& point : map.points) {
        // Points that aren't correct get a place too, so that positions here match those in
        // `map.points`.
        places.push_back(point.coord);
        if (TPuntoGrados degrees; point.Correcto() && point.coord.A_Grados(degrees, map.datum))
            known.emplace_back(point.pixel, degrees);
    }
    if (known.empty()) return places;
    const auto [left, right] = std::ranges::minmax_element(known, {}, [](auto& k) { return k.first.x; });
    const auto [top, bottom] = std::ranges::minmax_element(known, {}, [](auto& k) { return k.first.y; });
    // The leftmost point must lie more than half a turn east of the rightmost: 170 on the left and
    // -170 on the right differ by 340, so -170 becomes 190. With the south at the top, left and
    // right say nothing about this, and the places stay as they are.
    if (left->second.x - right->second.x <= kFullTurn / 2 || top->second.y < bottom->second.y) return places;
    for (TPuntoCoordE& place : places)
        if (TPuntoGrados degrees; place.A_Grados(degrees, map.datum) && degrees.x < 0)
            degrees.x += kFullTurn, place = degrees;
    return places;
}

void ChooseUtmZone(TChartBase& map) {
    const std::vector<TPuntoCoordE> places = PlacesOf(map);
    vector2D sum(0, 0);
    int count = 0;
    for (int i = 0; i < map.points.Numero(); i++) {
        TPuntoGrados degrees;
        if (map.points[i].Correcto() && places[i].A_Grados(degrees)) sum = sum + degrees, count++;
    }
    // Takes the zone at the mean of the places. Counted eastwards, 170 and 190 give 180, where 170
    // and -170 would give 0, on the other side of the earth. The mean may pass 180, hence
    // WithinHalfTurn. With fewer than two usable points the zone stays unset.
    if (count >= 2)
        map.projection.SetZonaOptima(WithinHalfTurn(TPuntoCoord(TPuntoGrados(sum.x / count, sum.y / count))));
}

}  // namespace

TVecSubMapas::~TVecSubMapas() {
    // A child that is still held elsewhere must not keep a pointer to a parent that is gone.
    for (TMapa& map : maps) map.padre = nullptr;
    for (TElementoGPS& other : others) other.padre = nullptr;
}

TChartBase::TChartBase(TTipoObjetoGPS type, TElementoGPS* parent)
    : TElementoGPS(type, parent), zoneCoords(std::make_unique<TPolilineaCoords>()) {
    InstallRasterHooks();
    bits.visible = true;
    zoneCoords->tipo = POLIL__LINEA_CERRADA;
}

TChartBase::~TChartBase() = default;

bool TChartBase::operator<(const TChartBase& other) const {
    // The bare name decides first and the whole path breaks ties, so files of one name in
    // different folders still have a fixed order.
    const int order = nombre.nom_fitx_ext().Strcmp(other.nombre.nom_fitx_ext());
    return order ? order < 0 : nombre.Strcmp(other.nombre) < 0;
}

bool TChartBase::HasSubMaps() const { return subMaps && subMaps->maps.Numero() > 0; }

// ---- The fit

bool TChartBase::Calcula_Proyecciones_Calibracion(DString& error) {
    // One point can't give a fit; this failure leaves `error` as it was.
    if (points.Numero() <= 1) return false;
    const EProyeccion code = projection.Get_Proyeccion();
    // A zone number under 1 means that none is chosen. It has to be found before the points are
    // projected, since their plane coordinates depend on it.
    if ((code == PROY_UTM || code == PROY_Automatic) && projection.Get_Zona_UTM().numero < 1)
        ChooseUtmZone(*this);
    int correct = 0;
    for (const TPuntoUnion& point : points) correct += point.Correcto();
    if (code == PROY_LatLon) {
        if (correct == 2) fitMode = MT_Axes;
        // Clearing the flag makes the loop below compute the plane coordinates from the places, in
        // place of those that the points came with.
        if (projection.GetUsaMetros()) projectedPoints = false;
    }

    const std::vector<TPuntoCoordE> places = PlacesOf(*this);
    // Skipped when the points already have plane coordinates. Otherwise the first correct point
    // that can't be projected ends the fit, with an error that names it.
    for (int i = 0; i < points.Numero() && !projectedPoints; i++) {
        if (!points.Existe(i) || !points[i].Correcto()) continue;
        vector3D projected;
        if (!projection.Coords_a_Proyeccion(places[i], projected, datum)) {
            DString projectionText, pointText;
            projection.Guarda_IMP(projectionText);
            points[i].coord.coord().Coord_a_String_Debug(pointText);
            error = DString("Error calculating projection point: ")
                    << i << "  Projection: " << projectionText << "  Point: " << pointText;
            return false;
        }
        points[i].projected = {projected.x, projected.y};
    }
    // "Map with wrong calibration points"
    if (correct < 2) error = PtrIdiomaDef->DudazUZI[24257];
    return correct >= 2;
}

// Fits the plane to the flipped pixels over the correct points, whose `projected` must be set by
// then. The members change only after the fit and its inverse have both succeeded, so a failure
// leaves the former matrices in use.
bool TChartBase::Crea_Matriz() {
    std::vector<vector2D> from, to;
    for (const TPuntoUnion& point : points) {
        if (!point.Correcto()) continue;
        from.push_back(point.projected + offset);
        to.push_back(FlipY(point.pixel));
    }
    TMatriz3 forward, backward;
    if (!Crea_Matriz_Transf(int(from.size()), from.data(), to.data(), fitMode, forward) ||
        !std::isfinite(forward.Determinante()) || !forward.Inversa(backward))
        return false;
    backward.projective = forward.projective;
    projToPixel = forward;
    pixelToProj = backward;
    // A scale kept from before belongs to the former matrix.
    cachedScale_ = -1;
    return true;
}

// ---- Conversions

TPuntoCoord TChartBase::CountedFromMiddle(const TPuntoCoord& place) const {
    // Without vertices there is no middle to count from, and the place is returned unchanged.
    if (worldMap || calibrationMode || zoneCoords->Vertices().empty()) return place;
    const TRectCoordi& box = zoneCoords->rect;
    // `box` is a reference into the zone, so it shows what is computed here.
    if (!box.Lleno()) zoneCoords->Crea_Rects();
    // The edges are added in 64 bits, because the sum of two large ones need not fit their own
    // type.
    if (!GoesRoundTheWorld(box)) return CountedFrom(place, (int64_t{box.w} + box.e) / 2);
    // A box round the whole world has no middle that tells the sides apart, so the vertices
    // decide.
    return TogetherOnDateLine(zoneCoords->Vertices()).empty() ? place : CountedEastwards(place);
}

bool TChartBase::Proy_a_bitmap(const vector2D& projected, vector2D& pixel) const {
    pixel = FlipY(projToPixel * projected);
    return true;
}

bool TChartBase::Proy_a_bitmap(const TRectIGd& projected, TRectIGd& pixels) const {
    // A projected rectangle keeps its larger y in `bottom`, and that edge becomes the top of the
    // pixels.
    pixels = {FlipY(projToPixel * vector2D(projected.left, projected.bottom)),
              FlipY(projToPixel * vector2D(projected.right, projected.top))};
    return true;
}

bool TChartBase::bitmap_a_Proy(const vector2D& pixel, vector3D& projected) const {
    projected = {pixelToProj * FlipY(pixel), 0};
    return true;
}

// Does in one matrix what Proy_a_bitmap does in two steps: the flip comes last.
void TChartBase::GetMatrix_Proy_a_bitmap(TMatriz3& matrix) const { matrix = FlippingY() * projToPixel; }

// The way back flips first, so the factors stand in the opposite order.
TMatriz3 TChartBase::PixelsToProjected() const { return pixelToProj * FlippingY(); }

bool TChartBase::Coords_a_Proyeccion(const TPuntoCoordE& coord, vector3D& projected, int pointDatum) const {
    return projection.Coords_a_Proyeccion(coord, projected, pointDatum);
}

bool TChartBase::Proyeccion_a_Coords(const vector3D& projected, TPuntoCoord& coord, int pointDatum) const {
    if (!projection.Proyeccion_a_Coords(projected, coord, datum)) return false;
    // During calibration the result stays on the map's own datum, whatever `pointDatum` asks for.
    if (!calibrationMode && datum != pointDatum) coord.Convierte_Datum(datum, pointDatum);
    return true;
}

bool TChartBase::Coord_a_bitmap(const TPuntoCoord& coord, vector2D& pixel, int pointDatum) const {
    TPuntoCoord onMapDatum = coord;
    // The datum is changed first, because the projection below takes the place on the map's datum.
    if (datum != pointDatum) onMapDatum.Convierte_Datum(pointDatum, datum);
    vector2D projected;
    return projection.Coords_a_Proyeccion(CountedFromMiddle(onMapDatum), projected, datum) &&
           Proy_a_bitmap(projected, pixel);
}

bool TChartBase::bitmap_a_Coord(const vector2D& pixel, TPuntoCoord& coord, int pointDatum) const {
    vector3D projected;
    return bitmap_a_Proy(pixel, projected) && Proyeccion_a_Coords(projected, coord, pointDatum);
}

bool TChartBase::bitmap_a_Coord(const TRectIGd& pixels, TRectCoord& coords, int pointDatum) const {
    // Negating y swaps the edges: with top 0 and bottom 100 the first corner has y -100 and the
    // second 0, so the smaller y stays first.
    const TRectIGd projected(pixelToProj * vector2D(pixels.left, -pixels.bottom),
                             pixelToProj * vector2D(pixels.right, -pixels.top));
    if (!projection.Proyeccion_a_Coords(projected, coords, datum)) return false;
    if (datum != pointDatum) coords.Convierte_Datum(datum, pointDatum);
    return true;
}

// While a map is calibrated the view's plane is that of the map itself.
bool TChartBase::CVar_BMP_a_WIN(const IDCcoord& idc, const vector2D& pixel, vector2D& window) const {
    if (calibrationMode) return idc.cvar_matrix(PixelsToProjected() * pixel, window);
    TPuntoCoord coord;
    // Fails when the view has no projection or the pixel has no place on the ground.
    return idc.Proyeccion() && bitmap_a_Coord(pixel, coord) && idc.cvar(coord, window);
}

bool TChartBase::CVar_WIN_a_BMP(const IDCcoord& idc, const vector2D& window, vector2D& pixel) const {
    if (vector2D plane; calibrationMode)
        return idc.cvar_inv_matrix(window, plane) && Proy_a_bitmap(plane, pixel);
    TPuntoCoord coord;
    return idc.cvar_inv(window, coord) && Coord_a_bitmap(coord, pixel);
}

// ---- The usable zone

void TChartBase::CreaPoligonoZonaUtil() {
    // Asked before the corners are added, since they would make the zone look as if it had been
    // given.
    explicitZone = zonePixels.Numero() > 0;
    if (!explicitZone && imageWidth >= 0 && imageHeight >= 0) {
        double right = imageWidth, bottom = imageHeight;
        // Vectors reach to their calibration points, within a pixel; on a small scale that is far.
        for (int i = 0; vectorFile.strlen() && !imageFile.strlen() && i < points.Numero(); i++)
            right = std::max(right, points[i].pixel.x), bottom = std::max(bottom, points[i].pixel.y);
        for (const vector2D& corner : {vector2D(0, 0), {right, 0}, {right, bottom}, {0, bottom}})
            zonePixels.Anyade(corner);
    }
    ZonaUtil_a_Coords();
}

void TChartBase::ZonaUtil_a_Coords() {
    if (!zonePixels.Numero()) return;
    zoneCoords->tipo = POLIL__LINEA_CERRADA;
    // The outline comes back empty if one vertex has no place on the ground; the zone then has no
    // vertices, and CountedFromMiddle leaves places unchanged.
    zoneCoords->SetVertices(OutlineOnGround(*this));
    zoneCoords->VerticesChanged();
}

void TChartBase::ZonaUtil_a_BMP() {
    if (zoneCoords->Vertices().empty()) return;
    zonePixels.Vacia();
    // Points that InsertaIntermedios put into long edges become vertices as well, so a zone of
    // four corners may come back with more. Those that can't be converted are dropped.
    for (const TPuntoCoord& vertex : zoneCoords->Vertices())
        if (vector2D pixel; Coord_a_bitmap(vertex, pixel)) zonePixels.Anyade(pixel);
    // From here on the zone counts as given, not as the image's plain edges.
    explicitZone = true;
}
