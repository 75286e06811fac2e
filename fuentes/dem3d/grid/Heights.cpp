// The height of a node, and of a place between nodes.
#include <algorithm>

#include "dem3d/grid/TFiltroDibDem.h"
#include "dem3d/grid/Tdem.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "maps/raster/TLevelRaster_BASE.h"

namespace {

// Higher values become holes when float heights are read as int16_t, and are left out of the
// extremes.
constexpr int kHighestHeight = 9999;

// The four nodes around a place, clockwise from the first; `across` and `down` run from 0 to 1.
struct Cell {
    // Top left, top right, bottom right, bottom left, in the order of kRight and kBelow below.
    float corner[4];
    bool valid[4];
    float across, down;

    // A missing corner leaves its edge to the other corner, and a missing edge leaves the cell to
    // the other edge. With 100 and a hole on top, 120 and 140 below, the middle is between 100 and
    // 130, so 115. Only four holes give `unknown`.
    float Bilinear(float unknown) const {
        const auto mix = [](float a, bool hasA, float b, bool hasB, float share) {
            return hasA && hasB ? a + (b - a) * share : hasA ? a : b;
        };
        const bool hasTop = valid[0] || valid[1], hasBottom = valid[2] || valid[3];
        if (!hasTop && !hasBottom) return unknown;
        return mix(mix(corner[0], valid[0], corner[1], valid[1], across), hasTop,
                   mix(corner[3], valid[3], corner[2], valid[2], across), hasBottom, down);
    }

    // Splits the cell into two flat triangles, `first` along the diagonal from corner 0 to 2,
    // `second` from 1 to 3. Each plane is the sum of two edge heights less their shared corner.
    // With corners 10, 20, 30, 40, across 0.25 and down 0.5, `first` is 37.5 - 40 + 25 = 22.5 and
    // `second` 25 + 12.5 - 10 = 27.5; the remaining mode takes the higher.
    float Triangles(EAlgoritmoAlt algorithm) const {
        const float top = std::lerp(corner[0], corner[1], across),
                    bottom = std::lerp(corner[3], corner[2], across);
        const float left = std::lerp(corner[0], corner[3], down),
                    right = std::lerp(corner[1], corner[2], down);
        const float first = down > across ? bottom - corner[3] + left : top - corner[1] + right;
        const float second = 1 - across > down ? left + top - corner[0] : right + bottom - corner[2];
        return algorithm == ALT_Triangles        ? first
               : algorithm == ALT_OtherTriangles ? second
                                                 : std::max(first, second);
    }

    float Height(EAlgoritmoAlt algorithm, float unknown) const {
        const bool triangles = algorithm >= ALT_Triangles && algorithm <= ALT_HigherTriangles;
        // A plane needs all its corners, so a single hole sends the whole cell to Bilinear.
        return triangles && valid[0] && valid[1] && valid[2] && valid[3] ? Triangles(algorithm)
                                                                         : Bilinear(unknown);
    }
};

}  // namespace

// The caller's memory of the last tile; else the grid's, when no other thread uses it; else one of its own.
class Tdem::HeldTile {
public:
    HeldTile(const Tdem& grid, TBlockerCeldaCelda* given) : memo(given) {
        if (given || !grid.raster_) return;
        // Doesn't wait: whoever finds the grid's tile taken, even further up the same thread,
        // works with a tile of its own.
        if (grid.lastTileInUse_.test_and_set(std::memory_order_acquire)) {
            own_ = std::make_unique<TBlockerCeldaCelda>();
            memo = own_.get();
            return;
        }
        taken_ = &grid.lastTileInUse_;
        if (!grid.lastTile_) grid.lastTile_ = std::make_unique<TBlockerCeldaCelda>();
        memo = grid.lastTile_.get();
    }
    ~HeldTile() {
        // Pairs with the acquire above, so that the next holder sees the tile as this one left it.
        if (taken_) taken_->clear(std::memory_order_release);
    }

    // Valid only as long as this HeldTile lives.
    TBlockerCeldaCelda* memo;

private:
    std::atomic_flag* taken_ = nullptr;
    std::unique_ptr<TBlockerCeldaCelda> own_;
};

inline float Tdem::NodeInMemory(int column, int row) const {
    // Nodes outside repeat the nearest edge node, which lets callers ask for column + 1 at the
    // last column. The index is 64 bits wide because rows times columns may exceed an int.
    // heights_ must be there.
    const int64_t index = int64_t{std::clamp(row + rowOffset, 0, rows - 1)} * columns +
                          std::clamp(column + columnOffset, 0, columns - 1);
    return bytesPerSample == sizeof(float) ? reinterpret_cast<const float*>(heights_.get())[index]
                                           : reinterpret_cast<const int16_t*>(heights_.get())[index];
}

// Raises `status`, and never lowers it.
float Tdem::PagedNode(int column, int row, int level, int* status, TBlockerCeldaCelda* memo,
                      TMonitorProc* monitor) const {
    int passedOver = 0;
    const int sample = raster_->largeImage->GetPixelIndex(
        std::clamp(column, 0, columns - 1), std::clamp(row, 0, rows - 1),
        level > 0 ? TruncInt(level / meanCell) : 0, status ? &passedOver : nullptr, memo, monitor);
    if (status) *status = std::max(*status, passedOver);
    // Without `status` passedOver stays 0, so a sample that is not there yet reads as noData and
    // the caller can't tell it from a hole.
    if (sample == kNotYet) return float(passedOver ? kNotYet : noData);
    // Only the low 16 bits count, and the cast brings back the sign: 0xFF38 is -200. In the other
    // byte order 0x2C01 becomes 0x012C, which is 300.
    return int16_t(littleEndian_ ? uint16_t(sample) : __builtin_bswap16(uint16_t(sample)));
}

float Tdem::Obten_Altura(int column, int row, int level, int* status, TBlockerCeldaCelda* memo,
                         TMonitorProc* monitor) const {
    // Reset here because PagedNode only raises it.
    if (status) *status = 0;
    if (heights_) return NodeInMemory(column, row);
    // The temporary HeldTile lasts until the call has returned, so its memo holds throughout.
    return raster_ ? PagedNode(column, row, level, status, HeldTile(*this, memo).memo, monitor) : 0;
}

float Tdem::Calcula_Altura_Proy(const vector2D& projected, EAlgoritmoAlt algorithm, float unknown, int level,
                                int* status, TBlockerCeldaCelda* memo, TMonitorProc* monitor) const {
    if (status) *status = 0;
    const vector2D at = GridPosition(projected);
    // Places up to one node outside are accepted and moved to the edge. Written as a negation so
    // that NaN is refused too.
    if (!(at.x >= -1 && at.y >= -1 && at.x <= columns && at.y <= rows) || !(heights_ || raster_))
        return unknown;
    const double x = std::clamp(at.x, 0.0, columns - 1.0), y = std::clamp(at.y, 0.0, rows - 1.0);

    // At a level this coarse, the nearest node will do. With a meanCell of 30, level 60 still
    // interpolates and 62 does not.
    if (algorithm == ALT_Node || float(level >> 1) > meanCell) {
        const float height =
            Obten_Altura(int(std::round(x)), int(std::round(y)), level, status, memo, monitor);
        return !IsHole(height) ? height : status && *status > 0 ? kNotYet : unknown;
    }

    const int column = int(x), row = int(y);
    static constexpr int kRight[] = {0, 1, 1, 0}, kBelow[] = {0, 0, 1, 1};
    Cell cell{{}, {}, float(x - column), float(y - row)};
    if (heights_) {
        for (int i = 0; i < 4; i++) cell.corner[i] = NodeInMemory(column + kRight[i], row + kBelow[i]);
    } else {
        // Held once for the four corners, which mostly share a tile.
        const HeldTile tile(*this, memo);
        for (int i = 0; i < 4; i++) {
            cell.corner[i] = PagedNode(column + kRight[i], row + kBelow[i], 0, status, tile.memo, monitor);
            // A corner still to come must not pass for a hole, or the others would give a height
            // that changes later.
            if (cell.corner[i] == kNotYet && status && *status > 0) return kNotYet;
        }
    }
    for (int i = 0; i < 4; i++) cell.valid[i] = !IsHole(cell.corner[i]);
    return cell.Height(algorithm, unknown);
}

// Looks along the row and the column for the first data on either side, up to kReach nodes away,
// and weights it by one over the distance. With 100 two nodes to the left and 130 four to the
// right, the result is 82.5 / 0.75 = 110. Nothing is written to the grid.
float Tdem::HeightAcrossHole(const vector2D& projected, float unknown) const {
    constexpr int kReach = 64;  // nodes
    const vector2D at = GridPosition(projected);
    if (!(at.x >= 0 && at.y >= 0 && at.x < columns && at.y < rows)) return unknown;

    double weights = 0, total = 0;
    for (const auto& [right, down] : {std::pair(1, 0), std::pair(0, 1)}) {
        double ownWeights = 0, ownTotal = 0;
        int sides = 0;
        for (const int way : {-1, 1})
            for (int steps = 1; steps <= kReach; steps++) {
                const int column = int(at.x) + way * steps * right, row = int(at.y) + way * steps * down;
                if (column < 0 || row < 0 || column >= columns || row >= rows) break;
                int status = 0;
                const float height = Obten_Altura(column, row, 0, &status);
                if (IsHole(height)) continue;
                ownWeights += 1.0 / steps, ownTotal += height / steps, sides++;
                break;
            }
        // A direction with data on one side only is dropped, as it would extend a slope instead of
        // bridging the hole.
        if (sides == 2) weights += ownWeights, total += ownTotal;
    }
    return weights > 0 ? float(total / weights) : unknown;
}

float Tdem::Calcula_Altura_Punto(const TPuntoCoord& point, EAlgoritmoAlt algorithm, float unknown,
                                 int* status, TMonitorProc* monitor) const {
    if (status) *status = 0;
    vector2D projected;
    if (!ToProjected(point, projected)) return unknown;
    return Calcula_Altura_Proy(projected, algorithm, unknown, 0, status, nullptr, monitor);
}

// ---- Runs of nodes

void Tdem::ReadRow(int row, int firstColumn, std::span<float> out) const {
    // Passed on to each Obten_Altura, which would otherwise find the grid's tile taken by this
    // very row and make a new one per node.
    const HeldTile tile(*this, nullptr);
    for (int column = firstColumn; float& height : out) {
        height = heights_ ? NodeInMemory(column, row) : Obten_Altura(column, row, 0, nullptr, tile.memo);
        if (IsHole(height)) height = NAN;
        column++;
    }
}

void Tdem::ReadRow(int row, int firstColumn, std::span<int16_t> out) const {
    // A straight copy needs samples of the same type, no offsets and a run wholly inside the grid,
    // since it does without the clamping of NodeInMemory.
    const bool plain = heights_ && bytesPerSample == sizeof(int16_t) && !columnOffset && !rowOffset &&
                       row >= 0 && row < rows && firstColumn >= 0 && firstColumn + std::ssize(out) <= columns;
    if (plain) {
        // A noData that doesn't fit int16_t can't occur among the samples, so kHole takes its
        // place in the comparison.
        const int16_t hole = noData >= INT16_MIN && noData <= INT16_MAX ? int16_t(noData) : int16_t(kHole);
        const int16_t* from =
            reinterpret_cast<const int16_t*>(heights_.get()) + int64_t{row} * columns + firstColumn;
        for (size_t i = 0; i < out.size(); i++)
            out[i] = from[i] == hole || from[i] < kLowestHeight ? int16_t(kHole) : from[i];
        return;
    }
    std::vector<float> exact(out.size());
    ReadRow(row, firstColumn, exact);
    const float most = bytesPerSample == sizeof(float) ? kHighestHeight : INT16_MAX;
    std::ranges::transform(exact, out.begin(), [most](float height) {
        // Adding a half away from zero before the cast truncates makes 12.6 into 13 and -3.5 into
        // -4. Holes arrive as NaN, fail the comparison and become kHole.
        return int16_t(height <= most ? height + std::copysign(0.5F, height) : kHole);  // the nearest
    });
}

// Unlike reading, writing outside the grid is refused, not moved to the edge. Callers announce the
// change themselves with HeightsChanged, once after all their nodes.
bool Tdem::Set_Altura(int column, int row, double height) {
    column += columnOffset, row += rowOffset;
    if (!heights_ || column < 0 || column >= columns || row < 0 || row >= rows) return false;
    const int64_t index = int64_t{row} * columns + column;
    if (bytesPerSample == sizeof(float))
        reinterpret_cast<float*>(heights_.get())[index] = float(height);
    else
        reinterpret_cast<int16_t*>(heights_.get())[index] =
            int16_t(std::clamp(TruncInt(std::round(height)), INT16_MIN, INT16_MAX));
    return true;
}

// ---- Extremes

void Tdem::Verifica_Alturas_MaxMin() {
    constexpr int kLowestLand = -499;
    // A highest above 0 means the work is done; a grid with nothing above 0 is scanned on each
    // call.
    if (!heights_ || highest > 0) return;
    // Reversed on purpose, so that the first height counted replaces both. If none counts, they
    // are stored like this.
    int low = kHighestHeight, high = kHole;
    std::vector<int16_t> line(static_cast<size_t>(columns));
    for (int row = 0; row < rows; row++) {
        ReadRow(row, 0, line);
        for (const int height : line)
            if (height >= kLowestLand && height <= kHighestHeight)
                low = std::min(low, height), high = std::max(high, height);
    }
    lowest = low, highest = high;
}

bool Tdem::Obten_Extremos_Alturas_Rect(float& low, float& high, const TRectCoordi& rect) const {
    const TDibIGformat* cells = raster_ ? raster_.get() : memoryRaster_.get();
    TRectIG range;
    int least = INT16_MAX, most = 0;
    // The order matters: `range` is only filled in by the second call and used by the third. On
    // failure `low` and `high` stay untouched.
    if (!cells || !extent.Rect_Contacto(rect) ||
        !Retorna_Params_Gradilla(rect, range.left, range.right, range.top, range.bottom, true) ||
        !cells->largeImage->GetExtremIndexes(range, least, most))
        return false;
    // Indexes of a paged raster convert with the default unit, those of the memory raster with its
    // filter's unit.
    const HeightUnit unit = raster_ ? HeightUnit() : filter_->unit;
    low = float(unit.Metres(least)), high = float(unit.Metres(most));
    return true;
}
