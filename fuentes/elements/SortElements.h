#pragma once
#include "base/Vectors.h"

class TElementoGPS;
struct TPuntoCoord;
enum TEnumCampo : int;

// Sorts elements by a field; sentido 1 is ascending, -1 descending. Equal ones keep their order, and what has
// no number goes last. Field 713 (distance) is measured from `centro` when there is one; elements without a
// position then count as very far.
void Sort_VectorP_ElementosGPS(VectorP<TElementoGPS>& lista, TEnumCampo campo, int sentido,
                               const TPuntoCoord* centro = nullptr);
