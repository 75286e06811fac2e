#pragma once
#include <cstdint>

class TElementoGPS;

// Numbers for elements, for who has to find one again later without keeping its pointer.
//
// A number dies with its element and is never given twice; it may pass on to a copy that takes the element's
// place. Main thread only.
using ElementNumber = uint64_t;  // 0: none

ElementNumber NumberOfElement(TElementoGPS* e);     // the same each time; null gives 0
TElementoGPS* NumberedElement(ElementNumber n);     // null when it is gone
bool HasNumber(const TElementoGPS* e);              // so it lives; the pointer may be a stale one
void PassNumber(ElementNumber n, TElementoGPS& e);  // e is that element from now on

// For TElementoGPS itself, of elements with `bits.isLinked`.
void MoveLinks(TElementoGPS& from, TElementoGPS& to) noexcept;
void ForgetLinks(TElementoGPS& e);
