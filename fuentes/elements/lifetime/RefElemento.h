#pragma once
#include "elements/lifetime/ElementLinks.h"

// An element that somebody shows but doesn't own: null as soon as it is deleted. Main thread only.
class RefElemento {
public:
    RefElemento() = default;
    RefElemento(TElementoGPS* e) : numero_(Numero_Elemento(e)) {}
    operator TElementoGPS*() const { return Elemento_Numerado(numero_); }
    TElementoGPS* operator->() const { return *this; }

private:
    TNumeroElem numero_ = 0;
};
