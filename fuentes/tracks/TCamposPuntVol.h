#pragma once
#include "base/Vectors.h"

class TCampos;
class TFicheroZKV;
enum TEnumCampo : int;

// One value that the points of a track carry beside position and time, and its columns in the point lines of
// an IGC file, counted from 1.
struct TCampoPuntVol {
    TEnumCampo Campo{-1};  // none
    int ColIni = -1, ColFin = -1;

    int Width() const { return ColFin - ColIni + 1; }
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
    // `declared` holds the registered fields that an I record names by number.
    void Lee_CampoI_IGC(const char* line, const TCampos* declared = nullptr);
    static void Lee_Field_CampoI_IGC(const DString& line, TCampos& declared);
    // appends their declarations and the I record, without its line end
    void Set_CampoI_IGC(DString& text) const;
    // Those that an I record can name, in columns without gaps.
    TCamposPuntVol Declarable(bool with_registered) const;
    void Guarda_BIN(TFicheroZKV& file) const;
    bool Lee_BIN(TFicheroZKV& file);
};
