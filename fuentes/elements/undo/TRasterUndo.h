#pragma once
#include <memory>
#include <vector>

#include "elements/undo/TUndoVirtual.h"

class TElementoGPS;

// The cells of a raster as they were before a brush stroke. A cell painted several times keeps its first
// value.
class TRasterUndo {
public:
    TElementoGPS* elemento;
    int ancho = 0, alto = 0;  // the raster's columns and rows: set them before the first point
    int vacio = 0;            // marks a cell that wasn't touched: a value that no cell has

    explicit TRasterUndo(TElementoGPS* e) : elemento(e) {}
    virtual ~TRasterUndo() = default;

    void AddPoint(int column, int row, int value);            // the value that the cell is about to lose
    const std::vector<int>& Cells() const { return cells_; }  // row by row; empty before the first point
    virtual bool Undo() { return false; }  // writes the touched cells back; whether there were any

private:
    std::vector<int> cells_;
    int bufWidth_ = 0, bufHeight_ = 0;
};

// One brush stroke, over one or several rasters.
class TRasterUndoGroup : public TUndoVirtual {
public:
    TRasterUndo* Busca(const TElementoGPS& e) const;  // of that raster, or null
    void Anyade(std::unique_ptr<TRasterUndo> u) { rasters_.push_back(std::move(u)); }
    bool Compacta() const { return !rasters_.empty(); }  // holds anything to undo
    bool Undo() override;

private:
    std::vector<std::unique_ptr<TRasterUndo>> rasters_;
};
