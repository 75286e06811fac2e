#pragma once
#include "base/DString.h"
#include "base/Vectors.h"

// The tracks that a device offers for download.

struct TTracksDisp {
    DString Nombre;
    int Numero = 0;  // by which the protocol asks for it
};

struct TVectorTracksDisp : VectorP<TTracksDisp> {
    TVectorTracksDisp() : VectorP(30, 30) {}
    bool Permite_Todos = false;  // all can be downloaded in one go
};
