#pragma once
#include "drawing/imagefiles/TDibIGformat.h"
#include "maps/raster/TBlockedCell.h"

// The raster map "NAME.rmapf" beside a fast map. Its tiles are the pictures of the buildings in the map's
// cells, those in the same column and row, and stand in for the ones that the cells have themselves. They are
// read on threads as they come into sight.
class RoofPictures {
public:
    bool Open(const TStringNomFitx& file, DString& error);
    TDibIG* OfCell(int level, int column, int row, TBlockerCelda& holder);  // null: none, or not yet

private:
    TDibIGformat raster_;
};
