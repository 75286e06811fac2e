#include "elements/undo/TRasterUndo.h"

#include <algorithm>

void TRasterUndo::AddPoint(int columna, int fila, int valor) {
    if (cells_.empty() && ancho > 0 && alto > 0) {
        bufWidth_ = ancho;
        bufHeight_ = alto;
        cells_.assign(size_t(ancho) * size_t(alto), vacio);
    }
    if (columna < 0 || fila < 0 || columna >= bufWidth_ || fila >= bufHeight_) return;
    int& celda = cells_[size_t(columna) + size_t(fila) * size_t(bufWidth_)];
    if (celda == vacio) celda = valor;
}

TRasterUndo* TRasterUndoGroup::Busca(const TElementoGPS& e) const {
    const auto i = std::find_if(rasters_.begin(), rasters_.end(), [&](auto& r) { return r->elemento == &e; });
    return i == rasters_.end() ? nullptr : i->get();
}

bool TRasterUndoGroup::Undo() {
    bool any = false;
    for (auto& r : rasters_) any |= r->Undo();
    return any;
}
