#pragma once
#include "elements/TTipoObjetoGPS.h"

class TElementoGPS;

// Makes an empty element of a kind, the caller's; null for kinds that can't be made this way.
//
// The kernel knows no kinds: the document hands in its factory when it is made, before any thread runs.
using ElementFactoryFunction = TElementoGPS* (*)(TTipoObjetoGPS kind, TElementoGPS* parent);
inline ElementFactoryFunction ElementFactory = nullptr;

inline TElementoGPS* CreateElement(TTipoObjetoGPS kind, TElementoGPS* parent) {
    return ElementFactory ? ElementFactory(kind, parent) : nullptr;
}
