#pragma once
#include "base/Vectors.h"

class TElementoGPS;
struct TPuntoCoord;
enum TEnumCampo : int;

// Sorts elements by a field; direction 1 is ascending, -1 descending. Equal ones keep their order, and what
// has no number goes last. Field 713 (distance) is measured from `centre` when there is one; elements without
// a position then count as very far.
void Sort_VectorP_ElementosGPS(VectorP<TElementoGPS>& list, TEnumCampo field, int direction,
                               const TPuntoCoord* centre = nullptr);
