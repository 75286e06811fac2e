#pragma once
#include "elements/TElementoGPS.h"

// An element that stands for something outside the document, for panels that only know elements. There is one
// of its kind, made with `new` at its first use; the program deletes them all at its end. Its parent is the
// element that it was last shown for, which isn't told when it goes.
class TElementoGPS_Singleton : public TElementoGPS {
public:
    TElementoGPS_Singleton();
    ~TElementoGPS_Singleton() override;
};

void Singletons_DeleteAll();
bool Singletons_Verifica_Objeto(const TElementoGPS* e);  // it is one, or lies inside one
