#pragma once
#include "base/DString.h"
#include "geo/math/Vector3D.h"
#include "geo/positions/TPuntoCoord.h"

class IDCcoord;

// A text at a place, as files of zones and drawings keep it. A feature set makes a point of it.
struct TLabelCoord : TPuntoCoord {
    vector3D pos_proy;  // the owner's
    DString texto;
    int capa_id = 0;

    void Pinta(IDCcoord& dc) const;
    void Lee(TFicheroZKV& file, EProyeccion form);  // position and text
    void Guarda(TFicheroZKV& file, EProyeccion form) const;
    int Memoria_Usada() const;
};
