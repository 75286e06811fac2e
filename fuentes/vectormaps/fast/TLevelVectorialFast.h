#pragma once
#include <atomic>
#include <unordered_set>

#include "vectormaps/fast/TCacheCeldas_MPVF.h"

class TFicheroThreaded;

// One level of an open fast map: a grid of cells over the whole map, read as they are asked for.
//
// Cell `row * ncx + column` counts from the south-west. After Lee any number of threads may ask for cells. A
// damaged cell is reported once, and is empty from then on.
class TLevelVectorialFast {
public:
    TLevelVectorialFast(TFicheroThreaded& file, const TRectIGd& mapRect, const CellFormat& format)
        : rect(mapRect), file_(file), format_(format) {}
    ~TLevelVectorialFast();

    bool Lee(long long position, int fileVersion);  // its header; false: damaged

    long long CountCells(const TRectIGd& box) const;  // that it touches
    std::vector<int> CellsTouching(const TRectIGd& box) const;
    int CellAt(const vector2D& p) const;  // -1: outside
    vector2D CentreOf(int cell) const;

    HeldCell Busca(int cell) const;                                  // null: not in memory
    HeldCell Busca_o_Crea(int cell);                                 // null: there is no such cell
    std::vector<HeldCell> Busca_o_Crea(std::span<const int> cells);  // unpacked on all cores
    TDibVect Lee_Celda_Disk(int cell);                               // past the cache

    const TRectIGd rect;
    int ncx = 0, ncy = 0;
    float scale = 0;                         // it serves up to so many metres per pixel; 0: all
    std::atomic<bool> hasBuildings = false;  // in a cell that was read

private:
    struct Range {
        int firstColumn = 0, lastColumn = -1, firstRow = 0, lastRow = -1;
    };
    Range RangeOf(const TRectIGd& box) const;
    bool ReadBytes(int cell, std::vector<uint8_t>& bytes);
    void ReportDamage(int cell);

    TFicheroThreaded& file_;
    CellFormat format_;
    long long table_ = 0, fileSize_ = 0;
    std::unordered_set<int> damaged_;  // under the file's lock
};
