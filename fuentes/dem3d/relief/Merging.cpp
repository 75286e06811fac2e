// All open grids as one: each row of the new lattice takes the nodes of the grids that it crosses.
#include <algorithm>

#include "base/TMonitorProc.h"
#include "dem3d/gridfiles/GridText.h"
#include "dem3d/relief/TRelieves.h"

using gridtext::Fail;

namespace {

constexpr double kNodeReach = 0.501;  // cells: half of one, and no gap between two grids

// `at`: within the reach of a node.
int NearestNode(double at, int count) { return std::min(int(at + 0.5), count - 1); }

struct TDemsXproy {
    Tdem* grid;
    bool opened = false;  // by the merge, which is to close it again
};

// The sources from west to east. Where they overlap the first one with data counts. Heights that weren't in
// memory are there only while rows cross them.
class TListaDemsXproy {
public:
    TListaDemsXproy(std::span<TRelieve* const> reliefs, const Tdem& output, DString& error,
                    TMonitorProc* monitor)
        : output_(output), error_(error), monitor_(monitor) {
        for (const TRelieve* relief : reliefs) sources_.push_back({relief->grid.get()});
        std::ranges::stable_sort(sources_, {},
                                 [](const TDemsXproy& source) { return source.grid->plane.left; });
    }
    ~TListaDemsXproy() {
        for (TDemsXproy& source : sources_) Release(source);
    }

    bool ReadRow(int row, std::span<int16_t> heights) {
        std::ranges::fill(heights, int16_t(Tdem::kHole));
        for (TDemsXproy& source : sources_)
            if (SharesPlane(*source.grid) && !Crosses(*source.grid, row)) Release(source);
        return std::ranges::all_of(sources_, [&](TDemsXproy& source) {
            if (!SharesPlane(*source.grid)) return TakePoints(source, row, heights);
            return !Crosses(*source.grid, row) || TakeRun(source, row, heights);
        });
    }

private:
    bool SharesPlane(const Tdem& grid) const {
        return grid.datum == output_.datum && grid.projection == output_.projection;
    }

    bool Crosses(const Tdem& grid, int row) const {
        const double at = grid.GridPosition(output_.NodePlace(0, row)).y;
        return at >= -kNodeReach && at <= grid.rows - 1 + kNodeReach;
    }

    bool Open(TDemsXproy& source) {
        if (source.grid->BitsLoaded()) return true;
        if (monitor_) monitor_->Detail = DString("OpenBits ") << source.grid->nombre.nom_fitx_ext();
        return source.opened = source.grid->OpenBits(error_, nullptr, "/nofilter");
    }

    static void Release(TDemsXproy& source) {
        if (std::exchange(source.opened, false)) source.grid->CloseBits();
    }

    bool TakeRun(TDemsXproy& source, int row, std::span<int16_t> heights) {
        const Tdem& grid = *source.grid;
        const vector2D start = grid.GridPosition(output_.NodePlace(0, row));
        const double step = output_.cellWidth / grid.cellWidth;
        const int first = std::max(TruncInt(std::ceil((-kNodeReach - start.x) / step)), 0);
        const int last = std::min(TruncInt(std::floor((grid.columns - 1 + kNodeReach - start.x) / step)),
                                  output_.columns - 1);
        if (first > last) return true;
        if (!Open(source)) return false;

        const auto nodeOf = [&](int column) { return NearestNode(start.x + column * step, grid.columns); };
        const int firstNode = nodeOf(first);
        run_.resize(size_t(nodeOf(last) - firstNode + 1));
        grid.ReadRow(NearestNode(start.y, grid.rows), firstNode, run_);
        int16_t* const out = heights.data() + first;
        const int16_t* const run = run_.data();
        const int count = last - first + 1;
        constexpr double kLeastDrift = 0.01;
        if (std::abs(step - 1) * count < kLeastDrift && std::ssize(run_) == count) {
            for (int i = 0; i < count; i++) out[i] = out[i] == Tdem::kHole ? run[i] : out[i];
        } else {
            for (int i = 0; i < count; i++)
                if (out[i] == Tdem::kHole) out[i] = run[nodeOf(first + i) - firstNode];
        }
        return true;
    }

    // Of a grid on another datum or in another projection.
    bool TakePoints(TDemsXproy& source, int row, std::span<int16_t> heights) {
        for (int column = 0; column < output_.columns; column++) {
            int16_t& height = heights[size_t(column)];
            TPuntoCoord place;
            if (height != Tdem::kHole || !output_.Obten_Coord(column, row, place) ||
                !source.grid->Punto_Pertenece(place, false, false))
                continue;
            if (!Open(source)) return false;
            height = int16_t(
                std::min<float>(source.grid->Calcula_Altura_Punto(place, ALT_Node, Tdem::kHole), INT16_MAX));
        }
        return true;
    }

    const Tdem& output_;
    DString& error_;
    TMonitorProc* monitor_;
    std::vector<TDemsXproy> sources_;
    std::vector<int16_t> run_;
};

bool CanBeMerged(std::span<TRelieve* const> reliefs, DString& error) {
    constexpr double kGreatestDifference = 5;
    const Tdem& first = *reliefs.front()->grid;
    for (const TRelieve* relief : reliefs)
        if (!(relief->grid->projection == first.projection))
            return Fail(error, "These DEMs are in a different projection. VarnoGPS cannot join them");
    for (const TRelieve* relief : reliefs)
        if (std::abs(relief->grid->cellWidth - first.cellWidth) > kGreatestDifference ||
            std::abs(relief->grid->cellHeight - first.cellHeight) > kGreatestDifference)
            return Fail(error, "These DEMs have not the same resolution");
    return true;
}

bool PlanLattice(std::span<TRelieve* const> reliefs, const TRectCoord* area, int level, Tdem& output,
                 DString& error) {
    constexpr double kLongestSide = 1 << 28;
    const Tdem& first = *reliefs.front()->grid;
    TRectIGd box = first.plane;
    for (const TRelieve* relief : reliefs) box.Crece_Incluyendo(relief->grid->plane);
    if (area) {
        TRectCoord onDatum = *area;
        onDatum.Convierte_Datum(-1, first.datum);
        if (!first.projection.Coords_a_Proyeccion(onDatum, box, first.datum))
            return Fail(error, "Er Une_DEMS 1");
    }
    const double width = std::ldexp(first.cellWidth, level), height = std::ldexp(first.cellHeight, level);
    // The box goes through the outermost nodes.
    const double columns = std::floor(box.Ancho() / width + kNodeReach) + 1,
                 rows = std::floor(box.Alto() / std::abs(height) + kNodeReach) + 1;
    // "The elevation model doesn't cover this area."
    if (!(columns > 1 && rows > 1)) return Fail(error, PtrIdiomaDef->Relieves[21301]);
    if (std::max(columns, rows) > kLongestSide) return Fail(error, "Out of memory");
    output.SetLattice(first, {box.left, height > 0 ? box.top : box.bottom}, int(columns), int(rows), width,
                      height);
    return true;
}

}  // namespace

bool TRelieves::Une_DEMS(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                         const TRectCoord* area, int level) {
    if (own_.size() < 2 && !area) return Fail(error, "Need 2 or more dems loaded to merge.");
    if (!Son_Todos_DEMS()) return Fail(error, "Cannot merge dems if 3DR files are loaded");
    std::vector<TRelieve*> leading;  // they give the lattice
    for (const auto& relief : own_) leading.push_back(relief.get());
    if (leading.empty()) leading.push_back(all_.front());
    Tdem output;
    if (!CanBeMerged(leading, error) || !PlanLattice(leading, area, level, output, error)) return false;

    TListaDemsXproy sources(all_, output, error, monitor);
    if (target.es_extension("VDEM")) {
        const auto readRow = [&](int row, std::span<int16_t> heights) {
            return sources.ReadRow(row, heights);
        };
        return output.Guarda_RasterDEM_vdem(target, readRow, nullptr, error, monitor);
    }
    if (!output.Crea_new_mem(error)) return false;
    TMonitorProc::Start(monitor, output.rows);
    for (int row = 0; row < output.rows; row++)
        if (!sources.ReadRow(row, output.RowInMemory(row)) || (monitor && !monitor->Incre())) return false;
    return output.GravateComo(target, error, nullptr, nullptr);
}
