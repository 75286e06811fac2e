#pragma once
#include <memory>

#include "base/Vectors.h"

class LineEndIndex;
class TExtremoLinea;

// What a cleaning pass of a feature set works on. The caller chooses layers and sizes; Divide_y_Venceras
// fills in each cell. Without a cell a pass takes the whole set.
struct TFuncDivisibleParams {
    const int* indices = nullptr;  // the positions of the cell's features
    int num_indices = 0;
    int max_por_caja = 3000;

    // A layer, a range of layers, or both; -1 in all: every layer.
    int capa_unica = -1, capa_min = -1, capa_max = -1;
    int long_min = 100;  // metres; shorter sections go

    VectorI<TExtremoLinea>* extremos_red = nullptr;  // the road ends to be marked
    const int* idx_extremos = nullptr;               // those in the cell
    int num_extremos = 0;

    bool dividing = false;                   // more cells follow: positions must not shift
    std::shared_ptr<LineEndIndex> lineEnds;  // of the whole set, kept from cell to cell

    bool TakesLayer(int id) const;
};
