/*
 * Packs tiles of whole cells into a grid without overlap. `PackTiles` tries each number of rows
 * with a fresh `Grid`, first in the given order and then with the largest first, and adds a row
 * when both fail.
 */
#include "frames/dashboard/TileGrid.h"

#include <algorithm>
#include <numeric>

namespace {

class Grid {
public:
    Grid(int columns, int rows) : columns_(columns), rows_(rows), taken_(size_t(columns) * rows) {}

    bool Place(const TSizeIG& tile, TPointIG& at) {
        // Each search begins at the top left, so a later small tile can fill a gap before a larger
        // one.
        for (at.y = 0; at.y + tile.cy <= rows_; at.y++)
            for (at.x = 0; at.x + tile.cx <= columns_; at.x++) {
                if (!IsFree(tile, at)) continue;
                for (int y = 0; y < tile.cy; y++) std::fill_n(Cell(at.x, at.y + y), tile.cx, true);
                return true;
            }
        return false;
    }

private:
    char* Cell(int x, int y) { return &taken_[size_t(y) * columns_ + x]; }
    bool IsFree(const TSizeIG& tile, const TPointIG& at) {
        for (int y = 0; y < tile.cy; y++)
            if (const char* row = Cell(at.x, at.y + y); std::count(row, row + tile.cx, true)) return false;
        return true;
    }

    const int columns_, rows_;
    std::vector<char> taken_;
};

}  // namespace

std::vector<TPointIG> PackTiles(std::span<const TSizeIG> tiles, const TSizeIG& cell, const TSizeIG& room) {
    int columns = std::max(room.cx / cell.cx, 1), rows = std::max(room.cy / cell.cy, 1);
    // The grid must hold the largest tile, or adding rows might never end.
    for (const TSizeIG& tile : tiles) {
        columns = std::max(columns, tile.cx);
        rows = std::max(rows, tile.cy);
    }
    std::vector<size_t> inOrder(tiles.size());
    std::iota(inOrder.begin(), inOrder.end(), 0);
    std::vector<size_t> largestFirst = inOrder;
    std::ranges::stable_sort(largestFirst, std::greater(),
                             [&](size_t i) { return std::pair(tiles[i].cy, tiles[i].cx); });
    std::vector<TPointIG> places(tiles.size());
    for (;; rows++)
        for (const auto* order : {&inOrder, &largestFirst}) {
            Grid grid(columns, rows);
            // In 3 columns and 2 rows, two single cells block a tile of 2 by 2 unless it goes
            // first. Places are stored by tile index, whichever order succeeds.
            if (std::ranges::all_of(*order, [&](size_t i) { return grid.Place(tiles[i], places[i]); }))
                return places;
        }
}
