/*
 * Cuts features along the borders of a level's grid and later builds finished cells from the
 * pieces. AddLine and AddPolygon append the feature to `features_`; CutLine or CutPolygon then
 * narrow the range of cells, clip, and halve it until one cell is left, where Store files the
 * shape in `cells_`. Pieces name their feature by its index, so a feature with pieces must stay
 * until Release has emptied `cells_`. BuildCell only reads both, so nothing may be added while it
 * runs.
 */
#include "vectormaps/writer/TLevelVectorialFastCreator.h"

#include <map>
#include <set>

#include "geo/clipping/WindowClip.h"
#include "vectormaps/writer/GridPolygons.h"

namespace {

bool Holds(const TRectIGd& outer, const TRectIGd& inner) {
    return outer.Contains(vector2D(inner.left, inner.bottom)) &&
           outer.Contains(vector2D(inner.right, inner.top));
}

// Cells store their corners as floats, so that is where they are cut. Out of line: no optimiser may skip the
// rounding.
[[gnu::noinline]] double Edge(double low, double high, int index, int count) {
    // As a float, a third of 0 to 10 is 3.33333325, not 3.33333333. Neighbouring cells ask with
    // the same index and so share exactly that border.
    return float(low + (high - low) * index / count);
}

// Guesses by division, then steps on while the value lies beyond a rounded edge. With three cells
// over 0 to 10, 3.3333333 divides to cell 0 but lies above the edge at 3.33333325, so it belongs
// to cell 1. Values outside go to the first or last cell; `high` must be above `low`.
int IndexBetweenEdges(double value, double low, double high, int count) {
    int index = int(std::clamp((value - low) / (high - low) * count, 0.0, count - 1.0));
    while (index > 0 && value < Edge(low, high, index, count)) index--;
    while (index < count - 1 && value > Edge(low, high, index + 1, count)) index++;
    return index;
}

}  // namespace

// ---- The grid

auto TLevelVectorialFastCreator::CellRange::Halves() const -> std::array<CellRange, 2> {
    // Splits the longer side, rows on a tie: columns 0 to 4 with rows 0 to 2 become columns 0 to 2
    // and 3 to 4. A single cell must not come here, as its second half would have no rows.
    CellRange low = *this, high = *this;
    if (lastColumn - firstColumn > lastRow - firstRow)
        low.lastColumn = (firstColumn + lastColumn) / 2, high.firstColumn = low.lastColumn + 1;
    else
        low.lastRow = (firstRow + lastRow) / 2, high.firstRow = low.lastRow + 1;
    return {low, high};
}

auto TLevelVectorialFastCreator::Rows(int first, int last) const -> CellRange {
    // With 8 rows, Rows(-1, -1) gives 0 to 7 and Rows(6, 20) gives 6 to 7.
    const int top = grid.down - 1;
    return {0, grid.across - 1, std::clamp(first, 0, top), last < 0 ? top : std::min(last, top)};
}

// A box wholly beside `within` still gets the nearest cells of that range, so callers must clip to
// the window afterwards.
auto TLevelVectorialFastCreator::Obten_Celdas_Rect(const TRectIGd& box, const CellRange& within) const
    -> CellRange {
    const auto column = [&](double x) {
        return std::clamp(IndexBetweenEdges(x, rect_.left, rect_.right, grid.across), within.firstColumn,
                          within.lastColumn);
    };
    const auto row = [&](double y) {
        return std::clamp(IndexBetweenEdges(y, rect_.bottom, rect_.top, grid.down), within.firstRow,
                          within.lastRow);
    };
    return {column(box.left), column(box.right), row(box.bottom), row(box.top)};
}

TRectIGd TLevelVectorialFastCreator::RectOf(const CellRange& range) const {
    return {Edge(rect_.left, rect_.right, range.firstColumn, grid.across),
            Edge(rect_.left, rect_.right, range.lastColumn + 1, grid.across),
            Edge(rect_.bottom, rect_.top, range.lastRow + 1, grid.down),
            Edge(rect_.bottom, rect_.top, range.firstRow, grid.down)};
}

TDibVect TLevelVectorialFastCreator::EmptyCell(int column, int row) const {
    TDibVect cell;
    cell.SetBitsCodif(grid.bits);
    cell.rect = RectOf({column, column, row, row});
    return cell;
}

// ---- Cutting

void TLevelVectorialFastCreator::AddLine(const TDatosF2& feature, std::span<const vector2D> line,
                                         const CellRange& cells) {
    if (line.empty()) return;
    // The feature goes in before the cutting, because Store counts pieces on the last feature and
    // takes its index.
    features_.push_back(feature);
    CutLine(line, cells);
    DropFeatureIfUnused();
}

void TLevelVectorialFastCreator::AddPolygon(const TDatosF2& feature, const gpc_polygon& rings,
                                            const CellRange& cells) {
    if (rings.empty()) return;
    features_.push_back(feature);
    CutPolygon(rings, cells);
    DropFeatureIfUnused();
}

// Store sets the flag. A feature that missed the cells asked for can be taken back, since no piece
// refers to its index.
void TLevelVectorialFastCreator::DropFeatureIfUnused() {
    if (!std::exchange(lastFeatureUsed_, false)) features_.pop_back();
}

void TLevelVectorialFastCreator::Release(const CellRange& rows) {
    std::erase_if(cells_, [&](const auto& cell) {
        const int row = cell.first / grid.across;
        return row >= rows.firstRow && row <= rows.lastRow;
    });
    // Pieces of other rows may still point into `features_`, so it is emptied only when no cell is
    // left.
    if (cells_.empty()) features_.clear();
}

// Each call first narrows the range to the box of its own stretch, which skips untouched cells
// early, then clips and passes the stretches to both halves.
void TLevelVectorialFastCreator::CutLine(std::span<const vector2D> line, CellRange range) {
    const TRectIGd box = BoxOf(line);
    range = Obten_Celdas_Rect(box, range);
    const TRectIGd window = RectOf(range);
    // Cells can be so narrow that both edges round to the same float.
    if (!(window.Ancho() > 0 && window.Alto() > 0)) return;

    ClippedStretches pieces;
    if (Holds(window, box))
        pieces = {{line.begin(), line.end()}, {line.size()}};
    else if (line.size() > 1)
        ClipToWindow(line, window, pieces);
    size_t start = 0;
    for (const size_t end : pieces.finales) {
        const std::span<const vector2D> piece(pieces.puntos.data() + start, end - start);
        start = end;
        // A lone point left of a longer line is dropped. A line that was one point from the start
        // passes, as the minimum is then 1.
        if (piece.size() < std::min<size_t>(line.size(), 2)) continue;
        if (!range.IsOneCell()) {
            for (const CellRange& half : range.Halves()) CutLine(piece, half);
            continue;
        }
        const TDibVect cell = EmptyCell(range.firstColumn, range.firstRow);
        std::vector<GridPoint> shape;
        for (const vector2D& p : piece) {
            const GridPoint at = cell.ToGrid(p);
            if (!shape.empty() && shape.back() == at) continue;
            // A full shape is stored and the next begins with its last point, so that the two
            // still join.
            if (shape.size() == TPolilineaFast::kMostPoints)
                Store(range, std::exchange(shape, {shape.back()}));
            shape.push_back(at);
        }
        // A stretch that shrank to one grid point is dropped, but a feature that is a point is
        // kept.
        if (shape.size() > 1 || line.size() == 1) Store(range, std::move(shape));
    }
}

// Goes down like CutLine, passing on the clipped rings, so that the halves work on ever smaller
// outlines. A single ring inside the window needs no clipping.
void TLevelVectorialFastCreator::CutPolygon(const gpc_polygon& rings, CellRange range) {
    const TRectIGd box = BoxOf(rings);
    range = Obten_Celdas_Rect(box, range);
    const TRectIGd window = RectOf(range);
    if (!(window.Ancho() > 0 && window.Alto() > 0)) return;
    // Clipping also tells which of several rings are holes.
    const gpc_polygon inside = rings.size() == 1 && Holds(window, box) ? rings : PartInside(rings, window);
    if (inside.empty()) return;
    if (!range.IsOneCell()) {
        for (const CellRange& half : range.Halves()) CutPolygon(inside, half);
        return;
    }
    for (std::vector<GridPoint>& ring : GridPolygons(inside, EmptyCell(range.firstColumn, range.firstRow)))
        Store(range, std::move(ring));
}

void TLevelVectorialFastCreator::Store(const CellRange& cell, std::vector<GridPoint> shape) {
    lastFeatureUsed_ = true;
    features_.back().pieces++;
    // With 10 cells across, row 3 and column 4 give 34, which BuildCell and Release divide back.
    cells_[cell.firstRow * grid.across + cell.firstColumn].push_back(
        {int(features_.size()) - 1, std::move(shape)});
}

// ---- A finished cell

// Chains begin with the pieces that no other leads to; rings are left for the second round.
void TLevelVectorialFastCreator::Reordena_Por_Proximidad(std::span<const Piece*> street) const {
    const auto key = [](GridPoint p) { return p.x << 16 | p.y; };
    std::multimap<int, const Piece*> byStart;
    std::set<int> ends;
    for (const Piece* piece : street)
        byStart.emplace(key(piece->shape.front()), piece), ends.insert(key(piece->shape.back()));
    std::vector<const Piece*> chained;
    // Given B to C, then A to B: the first round skips B to C because a piece ends at B, starts at
    // A and follows on to C. Taken pieces leave `byStart`, so each is chained once and the copy
    // back fills the street exactly.
    for (const bool onlyHeads : {true, false})
        for (const Piece* piece : street) {
            const int start = key(piece->shape.front());
            if (onlyHeads && ends.contains(start)) continue;
            for (auto next = byStart.find(start); next != byStart.end();
                 next = byStart.find(key(chained.back()->shape.back()))) {
                chained.push_back(next->second);
                byStart.erase(next);
            }
        }
    std::ranges::copy(chained, street.begin());
}

TDibVect TLevelVectorialFastCreator::BuildCell(int index, std::span<const int> rankOfLayer,
                                               const TStringNomFitx& textures) const {
    TDibVect cell = EmptyCell(index % grid.across, index / grid.across);
    const auto found = cells_.find(index);
    if (found == cells_.end()) return cell;

    // Polygons of a layer keep their order: one may lie on another.
    const auto place = [&](const Piece* piece) {
        // False sorts before true, so a layer's polygons and points come before its lines. Names
        // count only for lines.
        const TDatosF2& feature = features_[piece->feature];
        const bool line = feature.header.Tipo == TPolilineaFast::Line;
        return std::tuple(rankOfLayer[feature.header.TipoCapa], line,
                          line ? std::string_view(feature.name) : "");
    };
    std::vector<const Piece*> order;
    for (const Piece& piece : found->second) order.push_back(&piece);
    std::ranges::stable_sort(order, {}, place);
    for (auto first = order.begin(); first != order.end();) {
        const auto end = std::find_if(first, order.end(),
                                      [&](const Piece* piece) { return place(piece) != place(*first); });
        if (end - first > 1 && std::get<bool>(place(*first))) Reordena_Por_Proximidad({first, end});
        first = end;
    }

    std::vector<const TInfoAltsBuildingsCreator*> textured;  // by the cell's buildings
    for (const Piece* piece : order) {
        const TDatosF2& feature = features_[piece->feature];
        TPolilineaFast header = feature.header;
        // Taken before the words are appended, as that is where they will begin. Each piece of a
        // cut road brings its own copy.
        if (!feature.laneWords.empty()) header.firstLane = int(cell.laneWords.size());
        cell.laneWords.insert(cell.laneWords.end(), feature.laneWords.begin(), feature.laneWords.end());
        if (const auto& building = feature.building) {
            header.building = int(cell.buildings.size());
            CellBuilding& record = cell.buildings.emplace_back(building->record);
            // A piece of it has other corners.
            const bool whole = feature.pieces == 1 && piece->shape.size() == feature.vertexCount;
            // The null keeps this list in step with `cell.buildings`. Heights and picture corners
            // belong to vertices one by one: a building of four corners, two of them on the same
            // grid point, keeps three points and loses both.
            textured.push_back(whole && !building->picture.empty() ? &*building : nullptr);
            if (whole && !building->heights.empty()) {
                record.firstHeight = int(cell.heights.size());
                cell.heights.insert(cell.heights.end(), building->heights.begin(), building->heights.end());
            }
        }
        cell.Add(header, piece->shape, feature.name);
    }
    if (textures.strlen()) Comprime_Texturas(cell, textured, textures);
    return cell;
}
