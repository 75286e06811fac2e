#pragma once
#include <span>
#include <vector>

#include "geo/plane/TPointIG.h"

// Packs tiles into a grid, each at the first free place from the top left, row by row. Where the small ones
// leave no place for a large one, those come first.
//
// Tiles and their places count in cells; `cell` and `room` in pixels. A grid that the room makes too small
// grows downwards, until all have a place: a wheel reaches them there.
std::vector<TPointIG> PackTiles(std::span<const TSizeIG> tiles, const TSizeIG& cell, const TSizeIG& room);
