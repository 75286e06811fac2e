#include "elements/undo/TRasterUndo.h"

#include <algorithm>

void TRasterUndo::AddPoint(int columna, int fila, int valor) {
    if (celdas_.empty() && ancho > 0 && alto > 0) {
        ancho_buf_ = ancho;
        alto_buf_ = alto;
        celdas_.assign(size_t(ancho) * size_t(alto), vacio);
    }
    if (columna < 0 || fila < 0 || columna >= ancho_buf_ || fila >= alto_buf_) return;
    int& celda = celdas_[size_t(columna) + size_t(fila) * size_t(ancho_buf_)];
    if (celda == vacio) celda = valor;
}

TRasterUndo* TRasterUndoGroup::Busca(const TElementoGPS& e) const {
    const auto i = std::find_if(rasters_.begin(), rasters_.end(), [&](auto& r) { return r->elemento == &e; });
    return i == rasters_.end() ? nullptr : i->get();
}

bool TRasterUndoGroup::Undo() {
    bool alguno = false;
    for (auto& r : rasters_) alguno |= r->Undo();
    return alguno;
}
