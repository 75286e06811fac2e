// All open grids as one: each row of the new lattice takes the heights of the grids that it crosses.
#include <algorithm>
#include <array>

#include "base/TMonitorProc.h"
#include "dem3d/gridfiles/GridText.h"
#include "dem3d/relief/TRelieves.h"
#include "files/translations/TIdiomaDef.h"

namespace {

// In cells. Beyond its border a grid answers for half a cell, where no other one has data: no gap is left
// between two of them.
constexpr double kOnNode = 0.01, kOnBorder = 0.05, kNodeReach = 0.501;

// Nodes go from 0 to count - 1. With 100 nodes and a reach of 0.501 the range is -0.501 to 99.501.
bool IsInReach(double at, int count, double reach) { return at >= -reach && at <= count - 1 + reach; }

// 7.995 counts as node 8, while 7.98 lies between nodes.
bool IsOnNode(double at) { return std::abs(at - std::round(at)) < kOnNode; }

struct TDemsXproy {
    Tdem* grid;
    bool opened = false;  // by the merge, which is to close it again
};

// The sources from west to east. Where they overlap the first one with data counts. Heights that weren't in
// memory are there only while rows cross them.
template <class Height>
class TListaDemsXproy {
public:
    // The order made here decides which grid wins in an overlap; the stable sort keeps the given
    // order for grids with the same left edge. The output and the error are held by reference and
    // must outlive this object.
    TListaDemsXproy(std::span<TRelieve* const> reliefs, const Tdem& output, DString& error,
                    TMonitorProc* monitor)
        : output_(output), error_(error), monitor_(monitor) {
        for (const TRelieve* relief : reliefs) sources_.push_back({relief->grid.get()});
        std::ranges::stable_sort(sources_, {},
                                 [](const TDemsXproy& source) { return source.grid->plane.left; });
    }
    // Closes what is still open on each way out, also after a failure or a cancelled merge.
    ~TListaDemsXproy() {
        for (TDemsXproy& source : sources_) Release(source);
    }

    // Fills one row of the output; a node that no source covers stays a hole. It keeps no state
    // between rows but the open sources, so rows may come in any order, though jumping back can
    // load a grid again. False means that a source couldn't be opened.
    bool ReadRow(int row, std::span<Height> heights) {
        std::ranges::fill(heights, Height(Tdem::kHole));
        // Grids on another plane stay open until the end, since an output row doesn't follow one
        // of their rows.
        for (TDemsXproy& source : sources_)
            if (SharesPlane(*source.grid) && !Crosses(*source.grid, row, kNodeReach)) Release(source);
        // Two passes: the sources first answer within their borders, and only then with their half
        // cell of margin. In a single pass the margin of a western grid would hide the true border
        // heights of its eastern neighbour.
        return std::ranges::all_of(std::array{kOnBorder, kNodeReach}, [&](double reach) {
            return std::ranges::all_of(sources_, [&](TDemsXproy& source) {
                if (!SharesPlane(*source.grid)) return TakePoints(source, row, reach, heights);
                return !Crosses(*source.grid, row, reach) || TakeRun(source, row, reach, heights);
            });
        });
    }

private:
    // On the same plane a row of the output runs along the rows of the grid, so TakeRun needs one
    // start and one step for it. Otherwise TakePoints converts node by node.
    bool SharesPlane(const Tdem& grid) const {
        return grid.datum == output_.datum && grid.projection == output_.projection;
    }

    // Column 0 stands for the whole row, which holds only for grids that pass SharesPlane.
    bool Crosses(const Tdem& grid, int row, double reach) const {
        return IsInReach(grid.GridPosition(output_.NodePlace(0, row)).y, grid.rows, reach);
    }

    bool Open(TDemsXproy& source) {
        // A grid that was in memory before the merge isn't marked as opened, so Release leaves it
        // alone.
        if (source.grid->BitsLoaded()) return true;
        // "Reading: "
        if (monitor_)
            monitor_->Detail = DString(PtrIdiomaDef->Fendrilo[23014]) << source.grid->nombre.nom_fitx_ext();
        return source.opened = source.grid->OpenBits(error_, nullptr, "/nofilter");
    }

    // The exchange clears the mark, so calling it again for each row does no harm.
    static void Release(TDemsXproy& source) {
        if (std::exchange(source.opened, false)) source.grid->CloseBits();
    }

    // Works out which output columns the source covers in this row, and fills those that are still
    // holes.
    bool TakeRun(TDemsXproy& source, int row, double reach, std::span<Height> heights) {
        const Tdem& grid = *source.grid;
        const vector2D start = grid.GridPosition(output_.NodePlace(0, row));
        // Source columns for each output column: an output cell of 10 over a source cell of 5
        // gives 2.
        const double step = output_.cellWidth / grid.cellWidth;
        // With start.x at -100.3 and step 1, the first column is 101 at reach 0.05. At 0.501 it is
        // 100, which lies 0.3 of a cell before the grid.
        const int first = std::max(TruncInt(std::ceil((-reach - start.x) / step)), 0);
        const int last =
            std::min(TruncInt(std::floor((grid.columns - 1 + reach - start.x) / step)), output_.columns - 1);
        const double firstNode = start.x + first * step;
        // The step may differ from a whole number only so far that the drift over the run stays
        // below 0.01 of a cell. A step of 1.00001 passes over 500 columns (0.005) but not over
        // 2000 (0.02).
        const bool sharesNodes = IsOnNode(start.y) && IsOnNode(firstNode) &&
                                 std::abs(step - std::round(step)) * (last - first) < kOnNode;
        // When the nodes coincide, the wider reach finds no further one: the next would lie a
        // whole cell outside. The first pass has done it all.
        if (first > last || (sharesNodes && reach == kNodeReach)) return true;
        const std::span<Height> out = heights.subspan(size_t(first), size_t(last - first + 1));
        // Tested before Open, so that a grid wholly hidden by others in this row isn't loaded for
        // it.
        if (std::ranges::find(out, Tdem::kHole) == out.end()) return true;
        if (!Open(source)) return false;
        sharesNodes ? CopyNodes(grid, TruncInt(std::round(start.y)), TruncInt(std::round(firstNode)),
                                TruncInt(std::round(step)), out)
                    : Interpolate(grid, start.y, firstNode, step, out);
        return true;
    }

    void CopyNodes(const Tdem& grid, int row, int firstNode, int step, std::span<Height> out) {
        // Reads from the first node to the last one used and no further: 5 heights at step 2 need
        // 9 nodes.
        above_.resize((out.size() - 1) * size_t(step) + 1);
        grid.ReadHeights<Height>(row, firstNode, above_);
        const Height* const run = above_.data();
        if (step == 1) {
            for (size_t i = 0; i < out.size(); i++) out[i] = out[i] == Tdem::kHole ? run[i] : out[i];
        } else {
            for (size_t i = 0; i < out.size(); i++)
                if (out[i] == Tdem::kHole) out[i] = run[i * size_t(step)];
        }
    }

    // Between four nodes; beside holes it is the nearest one that counts.
    void Interpolate(const Tdem& grid, double row, double firstNode, double step, std::span<Height> out) {
        // In the margin outside the grid the position is pulled back to the border, so the border
        // height goes on there: -0.3 becomes 0.
        const auto nodeOf = [&](size_t i) {
            return std::clamp(firstNode + double(i) * step, 0.0, grid.columns - 1.0);
        };
        const double y = std::clamp(row, 0.0, grid.rows - 1.0);
        // The source columns that the run touches. Positions 7.4 to 9.2 need columns 7 to 10, and
        // begin becomes index 0 of the buffers.
        const int top = int(y), begin = int(nodeOf(0)), end = int(std::ceil(nodeOf(out.size() - 1)));
        above_.resize(size_t(end - begin + 1));
        below_.resize(above_.size());
        grid.ReadHeights<Height>(top, begin, above_);
        // On the last row there is none below, so it is read twice; down is 0 there.
        grid.ReadHeights<Height>(std::min(top + 1, grid.rows - 1), begin, below_);
        const double down = y - top;
        for (size_t i = 0; i < out.size(); i++) {
            if (out[i] != Tdem::kHole) continue;
            const double x = nodeOf(i) - begin;
            const size_t left = size_t(x), right = std::min(left + 1, above_.size() - 1);
            const double across = x - double(left);
            const Height nodes[] = {above_[left], above_[right], below_[left], below_[right]};
            // With a hole among the four, down 0.7 and across 0.2 choose nodes[2], at the lower
            // left. If that one is the hole, the output stays a hole and a later source may fill
            // it. Without holes, heights 10, 20, 30 and 40 at across 0.25 and down 0.5 give 12.5
            // and 32.5, and so 22.5.
            out[i] = std::ranges::count(nodes, Tdem::kHole)
                         ? nodes[(down < 0.5 ? 0 : 2) + (across < 0.5 ? 0 : 1)]
                         : Nearest(std::lerp(std::lerp(double(nodes[0]), double(nodes[1]), across),
                                             std::lerp(double(nodes[2]), double(nodes[3]), across), down));
        }
    }

    // Whole heights are rounded, since the cast alone would cut 22.5 to 22 instead of giving 23.
    static Height Nearest(double height) {
        return Height(std::is_same_v<Height, float> ? height : std::round(height));
    }

    // Of a grid on another datum or in another projection.
    bool TakePoints(TDemsXproy& source, int row, double reach, std::span<Height> heights) {
        const Tdem& grid = *source.grid;
        for (int column = 0; column < output_.columns; column++) {
            Height& height = heights[size_t(column)];
            TPuntoCoord place;
            vector2D projected;
            // The test for a hole comes first and spares the conversions for nodes that have a
            // height. A node that can't be converted is passed over.
            if (height != Tdem::kHole || !output_.Obten_Coord(column, row, place) ||
                !grid.ToProjected(place, projected))
                continue;
            const vector2D at = grid.GridPosition(projected);
            if (!IsInReach(at.x, grid.columns, reach) || !IsInReach(at.y, grid.rows, reach)) continue;
            if (!Open(source)) return false;
            // A run of one node, for which the step has no effect.
            Interpolate(grid, at.y, at.x, 0, {&height, 1});
        }
        return true;
    }

    const Tdem& output_;
    DString& error_;
    TMonitorProc* monitor_;
    std::vector<TDemsXproy> sources_;
    // Kept as members so that their memory serves again from row to row.
    std::vector<Height> above_, below_;  // rows of a source
};

// Needs at least one relief. Each is compared with the first, not with the others: beside a first
// cell of 25, cells of 20 and 30 both pass, and 30.5 fails. The datum isn't tested, because
// ReadRow converts grids on another one.
bool CanBeMerged(std::span<TRelieve* const> reliefs, DString& error) {
    constexpr double kGreatestDifference = 5;
    const Tdem& first = *reliefs.front()->grid;
    for (const TRelieve* relief : reliefs)
        if (!(relief->grid->projection == first.projection))
            // "These DEMs are in a different projection. VarnoGPS..."
            return Fail(error, PtrIdiomaDef->Relieves[22624]);
    for (const TRelieve* relief : reliefs)
        if (std::abs(relief->grid->cellWidth - first.cellWidth) > kGreatestDifference ||
            std::abs(relief->grid->cellHeight - first.cellHeight) > kGreatestDifference)
            return Fail(error, PtrIdiomaDef->Relieves[22625]);  // "These DEMs have not the same resolution"
    return true;
}

// On another datum it lies elsewhere in the lattice's own coordinates.
void Include(const Tdem& grid, const Tdem& lattice, TRectIGd& box) {
    if (grid.datum == lattice.datum) return box.Crece_Incluyendo(grid.plane);
    TRect4d corners;
    grid.plane.Exporta_Perimetro(corners.corner);
    for (const vector2D& corner : corners.corner) {
        TPuntoCoord place;
        // A corner that can't be converted doesn't widen the box.
        if (vector2D at; grid.ToCoord(corner, place) && lattice.ToProjected(place, at))
            box.Crece_Incluyendo(at.x, at.y);
    }
}

// Sets up the output from the first relief's plane and cell size. The box spans the given reliefs,
// or comes from the area when there is one.
bool PlanLattice(std::span<TRelieve* const> reliefs, const TRectCoord* area, int level, Tdem& output,
                 DString& error) {
    constexpr double kLongestSide = 1 << 28;
    const Tdem& first = *reliefs.front()->grid;
    TRectIGd box = first.plane;
    for (const TRelieve* relief : reliefs) Include(*relief->grid, first, box);
    if (area) {
        TRectCoord onDatum = *area;
        onDatum.Convierte_Datum(-1, first.datum);
        if (!first.projection.Coords_a_Proyeccion(onDatum, box, first.datum))
            return Fail(error, "Er Une_DEMS 1");
    }
    // Each level doubles the cell: 30 at level 2 becomes 120. A box 300 wide with cells of 30 gets
    // floor(10 + 0.501) + 1 = 11 nodes, and one 315 wide gets 12.
    const double width = std::ldexp(first.cellWidth, level), height = std::ldexp(first.cellHeight, level);
    // The box goes through the outermost nodes.
    const double columns = std::floor(box.Ancho() / width + kNodeReach) + 1,
                 rows = std::floor(box.Alto() / std::abs(height) + kNodeReach) + 1;
    // "The elevation model doesn't cover this area."
    if (!(columns > 1 && rows > 1)) return Fail(error, PtrIdiomaDef->Relieves[21301]);
    // Tested while the counts are still doubles, as a larger one might not fit the int that they
    // become below.
    if (std::max(columns, rows) > kLongestSide) return Fail(error, "Out of memory");
    // The cell height has a sign and rows advance by it, so row 0 starts at the top for a positive
    // height and at the bottom for a negative one.
    output.SetLattice(first, {box.left, height > 0 ? box.top : box.bottom}, int(columns), int(rows), width,
                      height);
    return true;
}

// The output must already have its memory, with samples of the size of Height. It also answers
// false when the monitor stops the job, and then writes no error itself.
template <class Height>
bool Fill(Tdem& output, std::span<TRelieve* const> reliefs, DString& error, TMonitorProc* monitor) {
    TListaDemsXproy<Height> sources(reliefs, output, error, monitor);
    TMonitorProc::Start(monitor, output.rows);
    for (int row = 0; row < output.rows; row++)
        if (!sources.ReadRow(row, output.RowInMemory<Height>(row)) || (monitor && !monitor->Incre()))
            return false;
    return true;
}

}  // namespace

// Plans a lattice, then either streams the rows to a VDEM file or builds the whole grid in memory
// and saves it. With an area a single grid is enough.
bool TRelieves::Une_DEMS(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                         const TRectCoord* area, int level) {
    // "Need 2 or more dems loaded to merge."
    if (own_.size() < 2 && !area) return Fail(error, PtrIdiomaDef->Relieves[22622]);
    // "Cannot merge dems if 3DR files are loaded"
    if (!Son_Todos_DEMS()) return Fail(error, PtrIdiomaDef->Relieves[22623]);
    // Only these have to agree in projection and cell size. The heights come from all_, where
    // ReadRow copes with other planes. Without own grids the first of all_ gives the lattice, so
    // there must be one.
    std::vector<TRelieve*> leading;  // they give the lattice
    for (const auto& relief : own_) leading.push_back(relief.get());
    if (leading.empty()) leading.push_back(all_.front());
    Tdem output;
    if (!CanBeMerged(leading, error) || !PlanLattice(leading, area, level, output, error)) return false;

    if (target.es_extension("VDEM")) {
        TListaDemsXproy<int16_t> sources(all_, output, error, monitor);
        // The writer fetches each row through this, so the merged grid is never whole in memory.
        // Heights with decimals are rounded to int16_t.
        const auto readRow = [&](int row, std::span<int16_t> heights) {
            return sources.ReadRow(row, heights);
        };
        return output.Guarda_RasterDEM_vdem(target, readRow, nullptr, error, monitor);
    }
    // One source with decimals is enough to make the whole output float, so that its heights
    // aren't rounded.
    const bool withDecimals = std::ranges::any_of(
        all_, [](const TRelieve* relief) { return relief->grid->bytesPerSample == sizeof(float); });
    // Set before the memory is made, since Fill<float> writes samples of this size.
    if (withDecimals) output.bytesPerSample = sizeof(float);
    return output.Crea_new_mem(error) &&
           (withDecimals ? Fill<float>(output, all_, error, monitor)
                         : Fill<int16_t>(output, all_, error, monitor)) &&
           output.GravateComo(target, error, nullptr, nullptr);
}
