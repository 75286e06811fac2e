#pragma once
#include <cstdint>

class TElementoGPS;

// Which state the content of an element is in, so that undo knows when it is back at the one last saved.
//
// States are numbers that are never given twice. A change gives the element a new one, and so does saving;
// only undo brings a former one back. Main thread, but for ContentTouched.
using ContentState = uint64_t;

void ContentTouched(const TElementoGPS& e);  // it was changed or saved
ContentState StateOf(TElementoGPS& e);
// For a copy that takes the place of its original: its state, and the one last saved.
struct ContentStates {
    ContentState now = 0, saved = 0;  // 0: not known
};
ContentStates StatesOf(TElementoGPS& e);
void Inherit(TElementoGPS& e, const ContentStates& states);
void BackTo(TElementoGPS& e, ContentState state);  // if it is the one last saved, it isn't marked as changed
