/*
 * Decides what a map counts as (empty, raster, editable, remote), releases its content, and builds
 * empty maps that have a calibration but no image. The Set_Vacia functions share one path: the
 * projection is set first, Calibrate then replaces the calibration points and projects them, and
 * Crea_Matriz fits the matrices last. Es_Vacio later recognises such a map by its placeholder flag
 * or its names.
 */
#include "maps/element/TMapa.h"

#include "commands/Commands.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/fields/TCamposXML.h"
#include "elements/lifetime/TTablaLinksElemGPS.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/ProjectedBox.h"
#include "maps/element/BackgroundReload.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/mapfiles/MapText.h"
#include "maps/tilesets/TManagerTileList.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

// The least extent keeps a rectangle without width or height from dividing by zero in Set_Vacia;
// below the least scale the map is refused.
constexpr double kLeastExtent = 0.0001, kLeastScale = 1e-8;
constexpr int kThreePointImageSide = 299;

bool IsPolar(const TPuntoCoord& point) {
    constexpr double kPolarLatitude = 72.1;  // 8,000 km from the equator
    return std::abs(point.Lat()) > kPolarLatitude;
}

// Makes these the only calibration points, in a projection of the map's own.
bool Calibrate(TMapa& map, std::initializer_list<std::pair<TPuntoCoord, vector2D>> pairs) {
    // `projection` must already be set, since the points are projected with it at the end.
    map.fitMode = MT_Axes;
    map.datum = Config->Coordenadas.Datum;
    map.projectedPoints = false;
    map.points.Vacia();
    for (const auto& [coord, pixel] : pairs) {
        TPuntoUnion& point = map.points.At(map.points.Numero());
        point.coord = coord;
        point.pixel = pixel;
    }
    // CreaPoligonoZonaUtil makes a frame only when there is none in pixels, so an old one would
    // outlive the change of image size. An explicit zone is kept.
    if (!map.explicitZone && map.zonePixels.Numero()) {  // the frame of what it was before
        map.zonePixels.Vacia();
        map.zoneCoords->Vacia();
    }
    DString ignored;
    return map.Calcula_Proyecciones_Calibracion(ignored);
}

void BecomePlaceholder(TMapa& map) {
    map.placeholder = true;
    map.nombre = TMapa::EmptyMapName();
    map.imageFile = "";
}

}  // namespace

TMapa::TMapa(TElementoGPS* parent, TTipoObjetoGPS type) : TChartBase(type, parent) {}

TMapa::~TMapa() {
    Delete_Dib();
    // Released here because `subMaps` belongs to the base class and would otherwise outlive the
    // members of this one.
    vectorMap = nullptr;
    subMaps = nullptr;
}

void TMapa::PreDelete() {
    TTablaLinksElemGPS::Deleted(this);
    TChartBase::PreDelete();
    Delete_Dib();
    vectorMap = nullptr;
}

const char* TMapa::EmptyMapName() { return PtrIdiomaDef->Mapas[143]; }  // "Empty map"

void TMapa::Nom__Elemento(DString& text) {
    text = displayName.strlen() ? displayName : FileOnDisk(nombre).nom_fitx_ext();
}

bool TMapa::Es_Vacio() const {
    // The flag wins over everything else. A hyper map is never empty without it, and a named map
    // only under the name given to placeholders.
    if (placeholder) return true;
    if (subMaps) return false;
    return nombre.strlen() ? nombre == EmptyMapName() : !imageFile.strlen();
}

bool TMapa::Es_Raster() const {
    for (int i = 0; subMaps && i < subMaps->maps.Numero(); i++)
        if (subMaps->maps[i].image) return true;
    return image != nullptr;
}

bool TMapa::VectorialEditable() const {
    return vectorMap && !imageFile.strlen() && nombre.strlen() && vectorMap->VectorialEditable();
}

int TMapa::ModoChartRemoto() const {
    if (image && image->EsDinamico()) {
        // The reader's own answer comes first; zero from it falls through to the tests of the
        // address and of `remote`.
        if (const int mode = image->largeImage->ModoChartRemoto()) return mode;
    }
    if (image && (!imageFile.strncmp("http://") || !imageFile.strncmp("https://"))) return REMOTE_WebImage;
    return remote ? REMOTE_Zones : REMOTE_None;
}

void TMapa::CalcTipoMapa() {
    // Any other bit means that the kind is already computed: 0x201 goes on, 0x202 returns. To
    // compute it anew, `kind` must be cleared first.
    if (kind & ~(MAPKIND_Routable | MAPKIND_RoadNetwork)) return;  // a fast map's file may tell only these
    kind |= MAPKIND_Any;
    if (vectorFile.strlen() || vectorMap) kind |= MAPKIND_Vector;
    if (imageFile.strlen() || image) kind |= MAPKIND_Raster;
    if (remote) kind |= MAPKIND_Remote;
    // Assigns instead of adding, so the raster, vector and remote bits are dropped for a marine
    // chart.
    if (imageFile.es_extension("NV2")) kind = MAPKIND_Marine;
    CalcTipoMapaRouting();
}

void TMapa::CalcTipoMapaRouting() {
    if (vectorMap && vectorMap->HayInfoRed() && !(kind & MAPKIND_Routable)) kind |= MAPKIND_RoadNetwork;
}

// The calibration points stay on the map's own datum: only what is held on the internal one changes.
void TMapa::Cambia_Datums_Todo(int from, int to) {
    if (vectorMap) vectorMap->Cambia_Datums_Todo(from, to);
    if (subMaps) {
        for (TMapa& map : subMaps->maps) map.Cambia_Datums_Todo(from, to);
        for (TElementoGPS& other : subMaps->others) other.Cambia_Datums_Todo(from, to);
    }
    DString ignored;
    if (Calcula_Proyecciones_Calibracion(ignored)) Crea_Matriz();
    zoneCoords->Cambia_Datums_Todo(from, to);
}

void TMapa::TeModifique(TeModifiqueParam* param) {
    // For these two vector formats the change isn't passed on to the base class, but only while
    // the vector map is loaded.
    const bool neverSaved = vectorMap && (vectorFile.es_extension("mpvf") || vectorFile.es_extension("vmap"));
    if (!neverSaved) TChartBase::TeModifique(param);
}

bool TMapa::UnLoad() { return DeleteElement(this, 1); }

bool TMapa::GetProyeccion(TProyeccion& out) {
    out = projection;
    return true;
}

// ---- Empty maps

void TMapa::Nuevo() {
    // Calibration points, projection and image size stay as they are; the Set_Vacia functions
    // replace them.
    nombre = imageFile = vectorFile = "";
    displayName = description = imageXmlText = "";
    Delete_Dib();
    imageXml = nullptr;
    vectorMap = nullptr;
    vectorsLoaded_ = false;
    subMaps = nullptr;
    selectedPoint = -1;
    failedToOpen = remote = false;
    reloadPeriod = 0;
    offset = {0, 0};
    TeGuarde();
}

bool TMapa::Set_Vacia(const TRectCoord& rect, double width, double height, const TProyeccion* wanted) {
    TPuntoCoord southWest = rect.ExtremoSW(), northEast = rect.ExtremoNE();
    // Mercator stretches without limit towards the poles, so one corner at 75 degrees is enough to
    // replace it by PROY_LatLon, even when it was asked for.
    const bool polar = IsPolar(southWest) || IsPolar(northEast);
    if (wanted && !wanted->Es_NULL() && !(polar && wanted->Get_Proyeccion() == PROY_Mercator))
        projection = TProyeccion(*wanted);
    else
        projection.Set_Proyeccion(polar ? PROY_LatLon : PROY_Mercator);
    // Where the sides of `rect` are curved, the frame is wider than its corners.
    TRectIGd corners, box;
    // Separate variables, so that a failure in either conversion leaves both original corners in
    // use.
    TPuntoCoord low, high;
    if (rect.Exporta_Rect(corners, projection) && ProjectedBox(rect, projection, box) && !(box == corners) &&
        projection.Proyeccion_a_Coords({box.left, box.bottom}, low, -1) &&
        projection.Proyeccion_a_Coords({box.right, box.top}, high, -1))
        southWest = low, northEast = high;
    // The pixels are dummies: the scale depends on the projected points, which exist only after
    // this call.
    if (!Calibrate(*this, {{southWest, {0, 0}}, {northEast, {0, 0}}})) return false;

    const vector2D diagonal = points[1].projected - points[0].projected;
    const vector2D extent(std::max(std::abs(diagonal.x), kLeastExtent),
                          std::max(std::abs(diagonal.y), kLeastExtent));
    // The smaller ratio keeps one scale on both axes: 800 x 600 over an extent of 4000 x 2000
    // gives 0.2, not 0.3, and so an image of 800 x 400.
    const double scale = std::min(width / extent.x, height / extent.y);
    if (scale < kLeastScale) return false;
    // Rounding may turn 800 into 799.9999999, which truncation would make 799.
    constexpr double kSlack = 1e-6;
    points[0].pixel = {0, extent.y * scale};
    points[1].pixel = {extent.x * scale, 0};
    imageWidth = TruncInt(points[1].pixel.x + kSlack);
    imageHeight = TruncInt(points[0].pixel.y + kSlack);
    // A hyper map keeps its name and its content, and only gets the new frame.
    if (!subMaps) BecomePlaceholder(*this);
    return Crea_Matriz();
}

bool TMapa::Set_Vacia2(const TRectCoord& rect, int width, int height, const TProyeccion& wanted) {
    nombre = "";
    projection = TProyeccion(wanted);
    // Pixel rows count downwards, so the south-west corner lies at y = height. Each axis gets a
    // scale of its own.
    if (!Calibrate(*this, {{rect.ExtremoSW(), vector2D(0, height)}, {rect.ExtremoNE(), vector2D(width, 0)}}))
        return false;
    imageWidth = width, imageHeight = height;
    BecomePlaceholder(*this);
    Crea_Matriz();
    return true;
}

bool TMapa::Set_Vacia3(const TPuntoCoord& coord1, const vector2D& pixel1, const TPuntoCoord& coord2,
                       const vector2D& pixel2, const TPuntoCoord& coord3, const vector2D& pixel3,
                       const TProyeccion& wanted) {
    nombre = "";
    projection = TProyeccion(wanted);
    if (!Calibrate(*this, {{coord1, pixel1}, {coord2, pixel2}, {coord3, pixel3}})) return false;
    imageWidth = imageHeight = kThreePointImageSide;
    // The placeholder flag isn't set here; with both names blank, Es_Vacio still answers true
    // unless there are sub-maps.
    imageFile = "";
    Crea_Matriz();
    return true;
}
