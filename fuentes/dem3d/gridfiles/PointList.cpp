/*
 * Turns a numbered list of points into a grid by reading the file several times, each time through
 * EachPoint. Measure finds the bounds and the cell, and Fill then puts each point on its nearest
 * node. Both clear `isLattice_` when the points don't suit the system being tried, which is no
 * error: Read goes on to degrees, to UTM, and at last to FillBetween, which interpolates between
 * the rows. Measure has to come before Read, since Read starts from the grid's plane and from
 * `isLattice_`.
 */
#include "dem3d/gridfiles/PointList.h"

#include <algorithm>
#include <optional>

#include "base/TMonitorProc.h"
#include "dem3d/gridfiles/NumberStream.h"

using namespace gridtext;

namespace {

// The distance of neighbours, from those of points that follow each other. Some of these are several cells.
class Spacing {
public:
    // Keeps the mean of the shortest distances. After 30, a 60 is over 37.5 and is ignored as
    // several cells; a 10 is under 22.5, so the count starts again from it. Distances within a
    // quarter of the mean are averaged, which evens out rounding.
    void Take(double distance) {
        constexpr double kSame = 0.25;
        if (count_ && distance > Mean() * (1 + kSame)) return;
        if (count_ && distance < Mean() * (1 - kSame)) sum_ = 0, count_ = 0;
        sum_ += distance, count_++;
    }
    double Mean() const { return count_ ? sum_ / double(count_) : 0; }

private:
    double sum_ = 0;
    long long count_ = 0;
};

// A row runs eastwards.
bool FollowsInRow(const vector2D& step) {
    // A step west, straight down or to the same place fails too, as `step.x` must be above zero to
    // pass.
    constexpr double kSteepest = 0.25;
    return std::abs(step.y) < step.x * kSteepest;
}

// Nodes are one more than cells: a length of 90 with cells of 30 gives 4. An unknown cell gives 1,
// which Measure refuses.
double CountOf(double length, double cell) { return cell > 0 ? std::round(length / cell) + 1 : 1; }

// Heights at the nodes of a lattice, between the points of rows that bend in it.
class BentRows {
public:
    // `row_` copies `above_`, so `above_` has to stay declared first. The grid needs its columns
    // by now.
    explicit BentRows(Tdem& grid) : grid_(grid), above_(size_t(grid.columns)), row_(above_) {}

    // Stores where the line from the last point to this one crosses each whole column, with y and
    // height interpolated.
    void Take(const vector2D& place, double height) {
        constexpr double kNeighbour = 1.5;  // cells
        const vector3D point(grid_.GridPosition(place), height);
        const vector3D step = point - last_;
        if (any_ && !FollowsInRow({step.x, step.y})) EndRow();
        // A gap of 1.5 cells or more is a hole and isn't bridged. A joined step has x above zero,
        // so the division below holds.
        const bool joined = any_ && FollowsInRow({step.x, step.y}) && step.x < kNeighbour;
        const int end = std::min(int(point.x), grid_.columns - 1);
        // From x = 3.4 to 4.3 column 4 alone is crossed, at (4 - 3.4) / 0.9, two thirds of the
        // step. Without a join the loop starts past its end.
        for (int column = joined ? int(std::ceil(last_.x)) : end + 1; column <= end; column++)
            row_[size_t(column)] = last_ + step * ((column - last_.x) / step.x);
        last_ = point;
        any_ = true;
    }

    // Fills the nodes between this row and the one before, column by column. A column that either
    // row doesn't cross, or where they lie over 6 cells apart, is left as it was.
    void EndRow() {
        constexpr double kNextRow = 6;  // cells, which may be flat
        for (size_t column = 0; column < row_.size(); column++) {
            const std::optional<vector3D>&a = above_[column], &b = row_[column];
            if (!a || !b || std::abs(b->y - a->y) > kNextRow) continue;
            // Rows may be listed from the north or from the south, so the two are put in order
            // first.
            const auto& [upper, lower] = std::minmax(*a, *b, [](auto& p, auto& q) { return p.y < q.y; });
            // Between y = 2.3 and 4.1 the rows 3 and 4 are set. Where both rows have the same y,
            // `part` is 0 to avoid dividing by zero.
            for (int row = int(std::ceil(upper.y)); row <= lower.y; row++) {
                const double part = lower.y > upper.y ? (row - upper.y) / (lower.y - upper.y) : 0;
                grid_.Set_Altura(int(column), row, upper.z + (lower.z - upper.z) * part);
            }
        }
        above_.swap(row_);
        std::ranges::fill(row_, std::nullopt);
    }

private:
    Tdem& grid_;
    std::vector<std::optional<vector3D>> above_, row_;  // for each column; x and y in cells
    // Means nothing until `any_` is set.
    vector3D last_{0, 0, 0};
    bool any_ = false;
};

}  // namespace

// Measure comes first because IsInDegrees judges by the plane and the cell width that it finds.
bool PointList::Open(bool withHeights, DString& error) {
    if (!Measure(error)) return false;
    // "The file's projection and datum aren't known. Choose..."
    if (!grid_.IsInDegrees()) return Fail(error, PtrIdiomaDef->Mapas[88]);
    grid_.projection.Set_Proyeccion(PROY_LatLon);
    grid_.datum = kWgs84;
    grid_.Calcula_Proyeccion();
    return !withHeights || Read(error);
}

// Calls `take` for each point, and returns true as well when `take` stops it early; callers learn
// the reason from `isLattice_`. After a full pass `count_` is the number of points.
bool PointList::EachPoint(DString& error, const Take& take) {
    constexpr int kPointsOfStep = 1 << 16, kBytesOfPoint = 40;
    TFicheroZKV file;
    if (!file.Abre(grid_.nombre, kReadingBytes, &error)) return false;
    TMonitorProc::Start(monitor_, int(file.FileSize64() / kBytesOfPoint / kPointsOfStep) + 1);
    NumberStream numbers(file);
    for (count_ = 0; !numbers.AtEnd(); count_++) {
        double number, height, zero;
        vector2D place;
        bool whole;
        // A point is five numbers: its place in the list counted from 1, x, y, height and a zero,
        // as in "3 500 4000 120.5 0". One sum is enough to find a NaN or an infinity in any of the
        // three.
        if (!numbers.Next(number, whole) || number != double(count_ + 1) || !numbers.Next(place.x, whole) ||
            !numbers.Next(place.y, whole) || !numbers.Next(height, whole) || !numbers.Next(zero, whole) ||
            zero != 0 || !std::isfinite(place.x + place.y + height))
            return Short(error, grid_.nombre, int(count_));
        if (!take(place, height)) return true;
        if (count_ % kPointsOfStep == 0 && monitor_ && !monitor_->Incre()) return Cancelled(error);
    }
    return true;
}

// `written`: in which system the list is, where that isn't the grid's.
bool PointList::Measure(const Tdem* written, DString& error) {
    constexpr double kMostNodes = 1 << 24, kMostNodesOfPoint = 100;
    Spacing across, down;
    std::optional<TRectIGd> box;
    vector2D last, rowStart;
    bool allWhole = true;
    isLattice_ = true;
    const bool read = EachPoint(error, [&](vector2D place, double height) {
        // A point that has no place in the grid's system ends the pass. Measure then returns true
        // with `isLattice_` false, so that Read tries the next system.
        if (written && !Convert(*written, place)) return isLattice_ = false;
        // -32768 counts as not fitting, and makes the grid one of floats.
        allWhole &= height == std::trunc(height) && std::abs(height) <= INT16_MAX;
        if (!box) {
            box.emplace(place, place);
            rowStart = place;
        } else if (FollowsInRow(place - last)) {
            across.Take(place.x - last.x);
        } else {
            if (place.y != rowStart.y) down.Take(std::abs(place.y - rowStart.y));
            rowStart = place;
        }
        box->Crece_Incluyendo(place.x, place.y);
        last = place;
        return true;
    });
    if (!read || !isLattice_) return read;

    // Where the rows tell no height of a cell, as they bend, cells are square.
    double columns = 0, rows = 0;
    // Leaves its counts in `columns` and `rows` for the code below, so the last call decides. The
    // limit grows with the list, so a few scattered points can't ask for a huge grid: a million
    // points allow 16777216 + 100000000 nodes.
    const auto fits = [&](double height) {
        columns = CountOf(box->Ancho(), across.Mean()), rows = CountOf(box->Alto(), height);
        return columns > 1 && rows > 1 && columns * rows <= kMostNodes + kMostNodesOfPoint * double(count_);
    };
    isLattice_ = box && fits(down.Mean());
    if (!isLattice_ && !(box && fits(across.Mean()))) return Short(error, grid_.nombre, 0);
    grid_.noData = Tdem::kHole;
    grid_.plane = *box;
    grid_.columns = int(columns), grid_.rows = int(rows);
    // The cell comes from the bounds, not from the mean distance, so that the last node falls on
    // the edge: a width of 100 with a mean of 9.9 gives 11 columns and cells of exactly 10.
    grid_.cellWidth = box->Ancho() / (columns - 1), grid_.cellHeight = box->Alto() / (rows - 1);
    grid_.bytesPerSample = allWhole ? sizeof(int16_t) : sizeof(float);
    return true;
}

bool PointList::Convert(const Tdem& written, vector2D& place) const {
    TPuntoCoord coord;
    return written.ToCoord(place, coord) && grid_.ToProjected(coord, place);
}

// `written` keeps the system of the list, since the grid's own changes with each try.
bool PointList::Read(DString& error) {
    Tdem written;
    written.projection = grid_.projection, written.datum = grid_.datum;
    written.plane = grid_.plane;
    written.Calcula_Proyeccion();
    TPuntoCoord middle;
    written.ToCoord(written.plane.Centro(), middle);

    if (isLattice_ && !Fill(nullptr, error)) return false;
    for (const EProyeccion usual : {PROY_LatLon, PROY_UTM}) {
        if (isLattice_) return true;
        grid_.projection.Set_Proyeccion(usual);
        grid_.projection.SetZonaOptima(middle);
        grid_.datum = kWgs84;
        grid_.Calcula_Proyeccion();
        if (!Measure(&written, error) || (isLattice_ && !Fill(&written, error))) return false;
    }
    if (isLattice_) return true;
    // The tries left the grid in UTM, with its plane and cells, so the list's own system is put
    // back and measured again.
    grid_.projection = written.projection, grid_.datum = written.datum;
    return Measure(nullptr, error) && FillBetween(error);
}

bool PointList::MakeHeights(DString& error) {
    if (!grid_.Crea_new_mem(error)) return false;
    for (int row = 0; row < grid_.rows; row++)
        for (int column = 0; column < grid_.columns; column++) grid_.Set_Altura(column, row, Tdem::kHole);
    return true;
}

bool PointList::Fill(const Tdem* written, DString& error) {
    constexpr double kTolerance = 0.1, kMostMetres = 4;  // of a cell
    grid_.Calcula_Proyeccion();
    // A tenth of a cell, or less where cells are large: with a `meanCell` of 100 it is 0.04.
    const double tolerance = std::min(kTolerance, kMostMetres / double(grid_.meanCell));
    return MakeHeights(error) && EachPoint(error, [&](vector2D place, double height) {
               // The result needs no check, as Measure has already converted these same points.
               if (written) Convert(*written, place);
               const vector2D at = grid_.GridPosition(place), node(std::round(at.x), std::round(at.y));
               isLattice_ = std::max(std::abs(at.x - node.x), std::abs(at.y - node.y)) < tolerance;
               return isLattice_ && grid_.Set_Altura(int(node.x), int(node.y), height);
           });
}

bool PointList::FillBetween(DString& error) {
    // Heights found between points are seldom whole, so this overrides what Measure chose, and has
    // to come before the memory is made.
    grid_.bytesPerSample = sizeof(float);
    grid_.Calcula_Proyeccion();
    BentRows rows(grid_);
    const bool read = MakeHeights(error) && EachPoint(error, [&](vector2D place, double height) {
                          rows.Take(place, height);
                          return true;
                      });
    // No later point ends the last row, so it is ended here. If no memory was made, the rows are
    // empty and nothing is written.
    rows.EndRow();
    return read;
}
