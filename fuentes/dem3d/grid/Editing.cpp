// Changing the heights or the place of a grid, and making new ones.
#include <algorithm>

#include "base/TMonitorProc.h"
#include "dem3d/grid/FormerHeights.h"
#include "dem3d/grid/Tdem.h"
#include "elements/undo/TRasterUndo.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/TMapa.h"

namespace {

// Fills holes row by row. Each row and column remembers its nearest nodes with data, so no node is searched
// twice. A filled node serves the later ones; the first row and column never serve.
class HoleFiller {
public:
    HoleFiller(Tdem& grid, double threshold, const TRectIG& range, FormerHeights* former)
        : grid_(grid),
          threshold_(threshold),
          range_(range),
          former_(former),
          columns_(size_t(grid.columns)) {}

    // Rows must come in rising order, as columns_ carries what was learnt from the rows above. The
    // row and the column of a hole both add to the same weighted mean; either is enough by itself.
    void FillRow(int row) {
        Line alongRow;
        for (int column = range_.left; column < range_.right; column++) {
            const float before = grid_.Obten_Altura(column, row);
            if (!IsHole(before)) continue;
            double weights = 0, total = 0;
            Add(
                columns_[size_t(column)], row, grid_.rows,
                [&](int i) { return grid_.Obten_Altura(column, i); }, weights, total);
            Add(
                alongRow, column, grid_.columns, [&](int i) { return grid_.Obten_Altura(i, row); }, weights,
                total);
            constexpr double kLeastWeight = 0.0001;
            // With no usable neighbours the weights stay 0 and the hole remains. The old height is
            // only recorded once the new one is really stored.
            if (!(weights > kLeastWeight && total > 0) || !grid_.Set_Altura(column, row, total / weights))
                continue;
            changed = true;
            if (former_) former_->Add(column, row, before);
        }
    }

    bool changed = false;

private:
    // The nodes with data before and after the last hole of a row or column; 0 and the count: none.
    struct Line {
        // Since 0 means none for `before`, node 0 can't serve. For `after`, 0 is never beyond the
        // current node, which forces the first search.
        int before = 0, after = 0;
        int searched = 1;  // nodes below this one have been looked at for `before`
    };

    bool IsHole(float height) const { return height < threshold_ || grid_.IsHole(height); }

    // Adds the nearest data on both sides, each weighted by one over its distance. For a hole at 5
    // with 100 at node 4 and 200 at node 8, the weights are 1 + 1/3 and the total 100 + 66.7,
    // which gives 125.
    void Add(Line& line, int at, int count, const auto& heightOf, double& weights, double& total) const {
        for (int i = at - 1; i >= line.searched && line.before < i; i--)
            if (!IsHole(heightOf(i))) line.before = i;
        // Not `at + 1`: the node at `at` is still a hole now, but may be filled before the next
        // call, which then finds it as its `before`.
        line.searched = std::max(at, 1);
        // The node found stays right until it is reached, because all those before it are holes.
        if (line.after <= at)
            for (line.after = at + 1; line.after < count && IsHole(heightOf(line.after));) line.after++;
        // Data is needed on both sides, so heights are never carried on to the edge of the grid.
        if (line.before == 0 || line.after == count) return;

        const double first = heightOf(line.before), second = heightOf(line.after);
        if (first <= 0 || second <= 0) return;
        weights += 1.0 / (at - line.before) + 1.0 / (line.after - at);
        total += first / (at - line.before) + second / (line.after - at);
    }

    Tdem& grid_;
    const double threshold_;
    const TRectIG range_;
    FormerHeights* const former_;
    std::vector<Line> columns_;
};

}  // namespace

// Only works on heights in memory. False also means cancelled: the rows filled until then stay
// filled and are announced like a finished run, and `former` holds what they had.
bool Tdem::Elimina_Agujeros_de_3DR(TMonitorProc* monitor, double threshold, DString& error,
                                   const TRectCoordi* rect, FormerHeights* former) {
    if (!heights_) {
        // "This function can not be used in VDEM files"
        error = PtrIdiomaDef->DudazUZI[24245];
        return false;
    }
    TRectIG range(0, 0, columns, rows);  // without its ends
    if (rect && !Retorna_Params_Gradilla(*rect, range.left, range.right, range.top, range.bottom, false))
        return false;
    // FillRow uses the column as an index into columns_, so the range has to lie within the grid.
    // The search for neighbours is not bound by it and may use data outside `rect`.
    range.left = std::max(range.left, 0), range.right = std::min(range.right, columns);
    range.top = std::max(range.top, 0), range.bottom = std::min(range.bottom, rows);
    TMonitorProc::Start(monitor, range.Alto());
    // "Fixing DEM holes "
    if (monitor) monitor->Process = DString(PtrIdiomaDef->DudazUZI[24289]) << nombre.nom_fitx_ext();

    HoleFiller filler(*this, threshold, range, former);
    bool going = true;
    for (int row = range.top; going && row < range.bottom; row++) {
        filler.FillRow(row);
        going = !monitor || monitor->Incre();
    }
    if (!filler.changed) return going;
    HeightsChanged();
    TeModifique();
    return going;
}

void Tdem::PutBack(const FormerHeights& former) {
    // Set_Altura adds the grid's offsets just as it did during the edit, so these must be the same
    // as then.
    for (const FormerHeights::Run& run : former.Runs())
        for (int column = run.column; const float height : run.heights) Set_Altura(column++, run.row, height);
    HeightsChanged();
    TeModifique();
}

// Sets the nodes inside the ellipse that fits the brush rectangle to one height. Nothing happens
// if a corner can't be projected or the box has no area.
void Tdem::ManchaPincel(const TRectCoord& brush, double height, TRasterUndo* undo) {
    vector2D a, b;
    if (!ToProjected(brush.ExtremoSW(), a) || !ToProjected(brush.ExtremoNE(), b)) return;
    const TRectIGd box(GridPosition(a), GridPosition(b));
    if (!(box.Ancho() > 0 && box.Alto() > 0)) return;
    if (undo) undo->ancho = columns, undo->alto = rows, undo->vacio = INT_MIN;

    // `bottom` is the lower row number here. Truncating may start just outside the box; the
    // ellipse test drops those nodes.
    for (int row = std::max(TruncInt(box.bottom), 0); row <= box.top && row < rows; row++) {
        for (int column = std::max(TruncInt(box.left), 0); column <= box.right && column < columns;
             column++) {
            const vector2D fromCentre = vector2D(column, row) - box.Centro();
            // Offsets are measured in half widths and half heights. In a box 10 wide and 4 high, a
            // node 3 across and 1 down gives (0.6, 0.5) and is painted; 4 across and 2 down gives
            // (0.8, 1) and is not.
            if (vector2D(2 * fromCentre.x / box.Ancho(), 2 * fromCentre.y / box.Alto()).norma2() > 1)
                continue;
            const float before = Obten_Altura(column, row);
            // The old height has to be taken before Set_Altura overwrites it.
            if (undo) undo->AddPoint(column, row, IsHole(before) ? kHole : TruncInt(before));
            Set_Altura(column, row, height);
        }
    }
    HeightsChanged();
}

// The cells keep their size, so the whole grid moves as its middle does.
void Tdem::Efectua_Offset(const vector3D& offset) {
    vector2D move = offset.vec2D();
    // Without metres in the projection, the offset is applied to the coordinates of the middle,
    // and the difference it makes in the projection becomes the move. If a conversion fails, the
    // grid stays where it is.
    if (!projection.GetUsaMetros()) {
        TPuntoCoord middle;
        vector2D before, after;
        if (!ToCoord(plane.Centro(), middle) || !ToProjected(middle, before) ||
            !middle.Efectua_Offset({move, 0}) || !ToProjected(middle, after))
            return;
        move = after - before;
    }
    PlaceFirstNode(NodePlace(0, 0) + move);
    // Called for what follows from the place: the projection and the map's calibration are worked
    // out again.
    MoveTo(plane);
}

void Tdem::MoveTo(const TRectIGd& place) {
    plane = place;
    Calcula_Proyeccion();
    if (map_) Crea_Chart_Calibrado(*map_);
}

bool Tdem::Exporta_subDEM(const TRectCoordi& rect, Tdem& target, int budget, TMonitorProc* monitor,
                          DString& error) const {
    TRectIG range;  // both ends included
    if (!extent.Rect_Contacto(rect) ||
        !Retorna_Params_Gradilla(rect, range.left, range.right, range.top, range.bottom, true)) {
        error = PtrIdiomaDef->Relieves[21301];  // "The elevation model doesn't cover this area."
        return false;
    }
    // The added 1.0 counts both ends and keeps the product out of int, where a large grid could
    // overflow.
    const double nodes = (range.Ancho() + 1.0) * (range.Alto() + 1.0);
    // The same step serves both directions. For 1000 by 1000 nodes and a budget of 300000, the
    // root of 3.33 is 1.8, so the step is 2 and 500 by 500 nodes remain. A budget of 0 or less
    // takes every node.
    const int step = budget > 0 && budget < nodes ? int(std::sqrt(nodes / budget)) + 1 : 1;
    target.SetLattice(*this, NodePlace(range.left, range.top), range.Ancho() / step + 1,
                      range.Alto() / step + 1, cellWidth * step, cellHeight * step);
    // Settled before the memory is created, and it also picks the type of the copy below, which
    // must match the target's samples.
    if (bytesPerSample == sizeof(float)) target.bytesPerSample = sizeof(float);
    if (!target.Crea_new_mem(error)) return false;

    TMonitorProc::Start(monitor, target.rows);
    const auto copy = [&]<class Height>(std::vector<Height> source) {
        for (int row = 0; row < target.rows; row++) {
            // The source row is read at full width and every step-th node is taken as it is,
            // without averaging. The last one taken, (columns - 1) * step, can't pass the end of
            // the buffer.
            ReadHeights<Height>(range.top + row * step, range.left, source);
            for (size_t at = 0; Height & height : target.RowInMemory<Height>(row))
                height = source[at], at += size_t(step);
            // Cancelling returns false without setting `error`, and leaves the target's later rows
            // uncopied.
            if (monitor && !monitor->Incre()) return false;
        }
        return true;
    };
    const size_t width = size_t(range.Ancho() + 1);
    return target.bytesPerSample == sizeof(float) ? copy(std::vector<float>(width))
                                                  : copy(std::vector<int16_t>(width));
}

bool Tdem::Create_Vacio(const TProyeccion& wanted, double xMin, double yMin, double xMax, double yMax,
                        double width, double height) {
    // A temporary grid that only hands the wanted projection to SetLattice.
    Tdem model;
    model.projection = wanted;
    // The first node lies at the lowest x and highest y. A remainder smaller than a cell is
    // dropped: 1050 at a width of 100 makes 10 columns.
    SetLattice(model, {xMin, yMax}, TruncInt((xMax - xMin) / width), TruncInt((yMax - yMin) / height), width,
               height);
    if (DString ignored; columns < 1 || !Crea_new_mem(ignored)) return false;
    std::fill_n(heights_.get(), Tamanyo_Memoria(), 0);
    return true;
}
