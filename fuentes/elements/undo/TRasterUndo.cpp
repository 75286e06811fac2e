/*
 * Notes the first value of each painted cell, and undoes the rasters of a stroke together.
 */
#include "elements/undo/TRasterUndo.h"

#include <algorithm>

void TRasterUndo::AddPoint(int column, int row, int value) {
    if (cells_.empty() && ancho > 0 && alto > 0) {
        // Kept apart, so that cells are found by the same width even if ancho changes later.
        bufWidth_ = ancho;
        bufHeight_ = alto;
        cells_.assign(size_t(ancho) * size_t(alto), vacio);
    }
    if (column < 0 || row < 0 || column >= bufWidth_ || row >= bufHeight_) return;
    int& cell = cells_[size_t(column) + size_t(row) * size_t(bufWidth_)];
    if (cell == vacio) cell = value;
}

TRasterUndo* TRasterUndoGroup::Busca(const TElementoGPS& e) const {
    const auto i = std::find_if(rasters_.begin(), rasters_.end(), [&](auto& r) { return r->elemento == &e; });
    return i == rasters_.end() ? nullptr : i->get();
}

bool TRasterUndoGroup::Undo() {
    bool any = false;
    // Unlike ||, this undoes the rest after one has answered true.
    for (auto& r : rasters_) any |= r->Undo();
    return any;
}
