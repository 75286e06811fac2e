#pragma once
#include "elements/TElementoGPS.h"

class TUndoEditElementoGPS;

// Puts an element that has no parent into a target, as a step of undo; `join` adds it to the step before.
//
// Some targets merge what they are given and delete it, so the caller goes on with the answer: the new child,
// or the target that merged it. Null: it was refused, and is still the caller's.
TElementoGPS* InsertWithUndo(TUndoEditElementoGPS& undo, TElementoGPS& target, int position, TElementoGPS& e,
                             bool join, DString& error);

// False where only the content of such an element is taken: whoever has made it keeps it.
bool TakesOver(const TElementoGPS& target, const TElementoGPS& e);
