#pragma once
#include "elements/lifetime/ElementLinks.h"

// An element that somebody shows but doesn't own: null as soon as it is deleted. Main thread only.
class RefElemento {
public:
    RefElemento() = default;
    RefElemento(TElementoGPS* e) : number_(NumberOfElement(e)) {}
    operator TElementoGPS*() const { return NumberedElement(number_); }
    TElementoGPS* operator->() const { return *this; }

private:
    ElementNumber number_ = 0;
};
