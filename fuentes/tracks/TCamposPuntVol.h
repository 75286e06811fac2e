#pragma once
#include "base/Vectors.h"
#include "elements/fields/Fields.h"

// One value that the points of a track carry beside position and time, and its columns in the point lines of
// an IGC file, counted from 1.
struct TCampoPuntVol {
    TEnumCampo Campo = CAMPO_Ninguno;
    int ColIni = -1, ColFin = -1;

    // ---- In files (formats/) ----
};

// All such values of a track, in the order of their columns.
class TCamposPuntVol : public VectorS<TCampoPuntVol> {
public:
    using VectorS::Anyade;
    // Behind the last one, unless it is there. A negative width adds only the distance from the start.
    void Anyade(TEnumCampo field, int width);
    int Busca(TEnumCampo field) const;  // -1: absent
    void Elimina(int i);                // the later ones close the gap in the columns

    // ---- In files (formats/) ----
};
