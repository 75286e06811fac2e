#pragma once
#include <cstddef>

#include "elements/undo/TUndoVirtual.h"

// A step that tells how much memory it holds. It is forgotten as copies of elements are, when they take too
// much together, and not by the number of steps.
class MeasuredUndo : public TUndoVirtual {
public:
    virtual size_t Bytes() = 0;
};
