/*
 * Ties a grid of heights to the ground and looks after its memory and its properties as an
 * element. A node has a place on the projected plane; from there the projection leads to
 * coordinates on the grid's own datum, and a datum shift to the internal one, while ToProjected
 * goes the same way back. Calcula_Proyeccion prepares the shifts, the extent and the mean cell, so
 * the size, cells, projection, datum and first node must be set before it. Closing takes down the
 * map image, the rasters and the heights in that order, as each reads from the next.
 */
#include "dem3d/grid/Tdem.h"

#include <algorithm>

#include "base/DecimalMark.h"
#include "dem3d/grid/TFiltroDibDem.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/Distances.h"
#include "geo/positions/TRectCoordProy.h"
#include "maps/RasterHooks.h"
#include "maps/element/MapConstants.h"
#include "maps/element/TMapa.h"
#include "maps/raster/TLevelRaster_BASE.h"

namespace {

void Shift(const DatumShift& change, TPuntoCoord& point) {
    if (!change.Null()) change.Convierte({&point, 1});
}

// The corners, and places along the sides, which may bend on the ground.
TRectCoord ExtentOf(const Tdem& grid) {
    // With 101 columns this tries the nodes 0, 25, 50, 75 and 100 of each chosen row. Places that
    // the projection can't convert add nothing to the extent.
    constexpr int kSteps = 4;
    TRectCoord extent;
    for (int i = 0; i <= kSteps; i++) {
        for (int j = 0; j <= kSteps; j++) {
            const vector2D node =
                grid.NodePlace((grid.columns - 1.0) * i / kSteps, (grid.rows - 1.0) * j / kSteps);
            if (TPuntoCoord point; grid.ToCoord(node, point)) extent.Incrementa(point, 0, false);
        }
    }
    extent.Asegura_Limites();
    return extent;
}

// In the middle of the grid; 0: it has no place on the ground.
double MeanCellMetres(const Tdem& grid) {
    const vector2D middle = grid.plane.Centro();
    if (!grid.projection.GetUsaMetros()) {
        constexpr double kMetresOfDegree = 111195, kDegree = M_PI / 180;
        // A degree of longitude shrinks with the cosine of the latitude. At 60 degrees a cell of
        // 0.001 by 0.001 degrees is about 55.6 by 111.2 metres, so the mean is about 83.4.
        return (grid.cellWidth * std::abs(std::cos(middle.y * kDegree)) + std::abs(grid.cellHeight)) *
               kMetresOfDegree / 2;
    }
    // Measured on the ground, as a projected unit need not be a true metre there. Dividing by
    // twice the reach turns both distances into metres for each unit and averages the two sides.
    constexpr double kReach = 100;  // projected units
    TPuntoCoord centre, east, north;
    if (!grid.ToCoord(middle, centre) || !grid.ToCoord(middle + vector2D(kReach, 0), east) ||
        !grid.ToCoord(middle + vector2D(0, kReach), north))
        return 0;
    return (Distancia(centre, east) * grid.cellWidth + Distancia(centre, north) * std::abs(grid.cellHeight)) /
           (2 * kReach);
}

}  // namespace

Tdem::Tdem(TElementoGPS* parent, TMapa* map) : TElementoGPS(OBJ_Dem, parent), map_(map) {
    InstallRasterHooks();
}

Tdem::~Tdem() {
    Tdem::CloseBits();
    // The map was made with this grid as its parent and is destroyed after this body, so it must
    // not find its way back to a grid that is half gone.
    if (ownMap_) ownMap_->padre = nullptr;
}

// The map image goes first, and each raster waits for its readers.
void Tdem::CloseBits() {
    // The image borrows its reader from one of the rasters, and the reader of memoryRaster_ takes
    // its samples from heights_, so the heights go last.
    if (map_) map_->Delete_Dib();
    lastTile_ = nullptr;
    raster_ = nullptr;
    memoryRaster_ = nullptr;
    heights_ = nullptr;
}

// The filter goes after CloseBits, when no map image uses it any more. The projection, the cell
// size, the plane and noData stay as they were, so a caller has to set them anew.
void Tdem::Reset() {
    Tdem::CloseBits();
    filter_ = nullptr;
    columns = rows = bytesPerSample = columnOffset = rowOffset = 0;
    littleEndian_ = paged_ = false;
    samples_ = Samples::Unstated;
    lowest = highest = kHole;
    meanCell = kUnknownCell;
    datum = -1;
}

// Columns, rows and bytesPerSample must be set before. The new heights aren't filled with
// anything.
bool Tdem::Crea_new_mem(DString& error) {
    Tdem::CloseBits();
    paged_ = false;
    // Counted as a double, since 50000 by 50000 samples of 2 bytes make 5e9, more than an int of
    // 32 bits holds. An empty grid fails here too, with the same message.
    const double bytes = double(columns) * rows * bytesPerSample;
    constexpr double kMostBytes = 1e12;
    if (bytes > 0 && bytes < kMostBytes) heights_.reset(new (std::nothrow) char[size_t(Tamanyo_Memoria())]);
    if (!heights_) error = "Out of memory creating the DEM memory buffer";
    return InMemory();
}

// ---- Geometry

void Tdem::PlaceFirstNode(const vector2D& node) {
    // Rows run down from the first node, so y falls by cellHeight for each. The plane reaches from
    // node to node: 101 columns of 25 units are 2500 wide, not 2525.
    plane = TRectIGd(node, node + vector2D((columns - 1.0) * cellWidth, -(rows - 1.0) * cellHeight));
}

void Tdem::PlaceCorners(const vector2D& firstNode, const vector2D& lastNode) {
    // From x = 0 to 2500 with 101 columns there are 100 gaps of 25. A single column or row has no
    // gap to divide by and keeps the cell size it had.
    if (columns > 1) cellWidth = (lastNode.x - firstNode.x) / (columns - 1);
    if (rows > 1) cellHeight = (firstNode.y - lastNode.y) / (rows - 1);
    PlaceFirstNode(firstNode);
}

void Tdem::SetLattice(const Tdem& model, const vector2D& firstNode, int columnCount, int rowCount,
                      double width, double height) {
    // Reset must come first, as it clears the datum and the size set below. Only the lattice is
    // laid out here; Crea_new_mem has to follow for the heights.
    Reset();
    projection = model.projection;
    datum = model.datum;
    columns = columnCount, rows = rowCount;
    cellWidth = width, cellHeight = height;
    bytesPerSample = sizeof(int16_t);
    littleEndian_ = true;
    noData = kHole;
    PlaceFirstNode(firstNode);
    Calcula_Proyeccion();
}

void Tdem::Calcula_Proyeccion() {
    projection.SetUnidadMetros(false);
    // In these shifts -1 stands for the internal datum. They come before the extent and the mean
    // cell, which both go through ToCoord and need them.
    toOwnDatum_ = DatumShift(-1, datum);
    fromOwnDatum_ = DatumShift(datum, -1);
    extent = ExtentOf(*this);
    const double metres = MeanCellMetres(*this);
    meanCell = metres > 0 && std::isfinite(metres) ? float(metres) : kUnknownCell;
}

// The lattice stays on its own datum: only the way to the internal one changes.
void Tdem::Cambia_Datums_Todo(int from, int to) {
    // A grid without a datum is pinned to the one it was read under, or a later change would move
    // it on the ground.
    if (datum < 0) datum = from;
    toOwnDatum_ = DatumShift(to, datum);
    fromOwnDatum_ = DatumShift(datum, to);
    extent = ExtentOf(*this);
    if (map_ && map_->image) Crea_Chart_Calibrado(*map_);
}

// The datum is shifted before projecting, on a copy; ToCoord does the two steps in reverse. Plain
// degrees without offsets skip the projection and take longitude as x and latitude as y.
bool Tdem::ToProjected(const TPuntoCoord& point, vector2D& projected) const {
    TPuntoCoord own = point;
    Shift(toOwnDatum_, own);
    if (projection.Get_Proyeccion() != PROY_LatLon || projection.Definition()->offsets.withOffsets)
        return projection.Coords_a_Proyeccion(own, projected, datum);
    projected = {own.Lon(), own.Lat()};
    return own.Rellenado();
}

bool Tdem::ToCoord(const vector2D& projected, TPuntoCoord& point) const {
    if (!projection.Proyeccion_a_Coords(projected, point, datum)) return false;
    Shift(fromOwnDatum_, point);
    return true;
}

void Tdem::Obten_coord_gradilla(const vector2D& projected, float& column, float& row) const {
    const vector2D position = GridPosition(projected);
    column = float(position.x), row = float(position.y);
}

void Tdem::Obten_Proy(int column, int row, vector3D& projected) const {
    projected = {NodePlace(column, row), Obten_Altura(column, row)};
}

bool Tdem::Obten_Coord(int column, int row, TPuntoCoord& point) const {
    // Just negative indices are refused here; a node past the last column or row is still given a
    // place.
    return column >= 0 && row >= 0 && ToCoord(NodePlace(column, row), point);
}

bool Tdem::Obten_Punto(int column, int row, TPuntoCoord& point, int level) const {
    if (!Obten_Coord(column, row, point)) return false;
    // A negative level asks for the place alone: the altitude becomes -1 and no height is read.
    point.alt = level < 0 ? -1 : Obten_Altura(column, row, level);
    return true;
}

bool Tdem::Retorna_Params_Gradilla(const TRectCoordi& rect, int& firstColumn, int& columnEnd, int& firstRow,
                                   int& rowEnd, bool clamp) const {
    vector2D a, b;
    if (columns < 1 || rows < 1 || !ToProjected(rect.ExtremoSW(), a) || !ToProjected(rect.ExtremoNE(), b))
        return false;
    const TRectIGd box(GridPosition(a), GridPosition(b));
    const auto index = [clamp](double position, int count) {
        return clamp ? std::clamp(TruncInt(position), 0, count - 1) : TruncInt(position);
    };
    // The ends are one past the last index: positions from 3.4 to 7.2 give the first column 3 and
    // the end 8. Without clamp the results may lie outside the grid.
    firstColumn = index(box.left, columns), columnEnd = index(box.right + 1, columns);
    firstRow = index(box.bottom, rows), rowEnd = index(box.top + 1, rows);
    return true;
}

bool Tdem::Punto_Pertenece(const TPuntoCoord& point, bool withMargin, bool excludeHoles, int* status) const {
    vector2D projected;
    return ToProjected(point, projected) && Proy_Pertenece(projected, withMargin, excludeHoles, status);
}

bool Tdem::Proy_Pertenece(const vector2D& projected, bool withMargin, bool excludeHoles, int* status) const {
    const vector2D at = GridPosition(projected);
    const double margin = withMargin ? 1 : 0;
    // Written as a negated test so that a position that isn't a number is refused too. With 101
    // columns x may reach 100, or with the margin run from -1 to 101.
    if (!(at.x >= -margin && at.x <= columns - 1 + margin && at.y >= -margin && at.y <= rows - 1 + margin))
        return false;
    // Asks at the node before the position in both directions. A positive status lets the place
    // pass even if its height reads as a hole.
    return !excludeHoles || !IsHole(Obten_Altura(int(at.x), int(at.y), 0, status)) || (status && *status > 0);
}

double Tdem::Escala() const {
    constexpr float kLeastCell = 0.0001f;
    // Pixels for each metre: a mean cell of 25 metres gives 0.04. A cell too small to divide by
    // gives 0.
    return meanCell > kLeastCell ? 1.0 / meanCell : 0;
}

// ---- As an element

bool Tdem::Incre_Extremos(TRectCoord& rect) { return rect.Incrementa(extent); }

bool Tdem::Incre_Extremos2(TRectCoordProy& rect) {
    Incre_Extremos(rect.rect);
    return false;
}

TDibIG* Tdem::GetIcon(int& icon, TStringNomFitx& file) {
    icon = ICON_Elevation;
    file = "";
    return nullptr;
}

void Tdem::Obten_Campos_Props(TCampos& fields) {
    for (const TEnumCampo field : {CAMPO_GridColumnsXRows, CAMPO_GridCellSize, CAMPO_MapProjection,
                                   CAMPO_MapDatum, CAMPO_GridRows, CAMPO_GridColumns, CAMPO_MapMemoryInUse})
        fields.Anyade(field);
}

bool Tdem::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) {
    const auto count = [&](int number) { value.valor = number, value.texto << number; };
    value.texto = "";
    value.valor = 0;
    switch (field) {
        case CAMPO_MapMemoryInUse:
            value.valor = InMemory() ? double(Tamanyo_Memoria()) / 1e6 : 0;
            value.texto = WithDecimalMark(DString().Dsprintf("%.1f MB", value.valor));
            break;
        case CAMPO_MapProjection:
            value.texto = projection.Descripcion();
            break;
        case CAMPO_MapSizeInPixels:
            value.texto << columns << " x " << rows;
            break;
        case CAMPO_MapBitsPerPixel:
            count(bytesPerSample * 8);
            break;
        // Counts as answered, with an empty text and the value 0.
        case CAMPO_MapSizeOnGround:
            break;
        case CAMPO_MapDatum:
            if (datum >= 0 && Datums->Existe(datum)) Datums->Obten_Str(value.texto, datum);
            break;
        case CAMPO_GridCellSize: {
            double kx, ky;
            projection.Calcula_K(extent.ExtremoSW(), kx, ky);
            // The width is written without its unit and the height with it, so the unit stands
            // once, at the end. The width's text is copied because the second call writes into the
            // same value.
            TParamsRetValCampo bare = params;
            bare.con_unidad = false;
            value.valor = cellWidth * kx;
            Prepara_String_Campo(field, value, bare);
            const DString width = value.texto;
            value.valor = std::abs(cellHeight) * ky;
            Prepara_String_Campo(field, value, params);
            value.texto = DString(width) << " x " << value.texto;
            // The number that goes with the text is the mean cell, replacing the height left there
            // by the formatting.
            value.valor = meanCell;
            break;
        }
        case CAMPO_GridRows:
            count(rows);
            break;
        case CAMPO_GridColumns:
            count(columns);
            break;
        default:
            return false;
    }
    return true;
}
