#pragma once
#include "base/DString.h"
#include "base/TStringNomFitx.h"

// The table of the flight log book, as a database would keep it. This system has none: it never opens, and
// the book works from its files.
class TBasedatosLogbook {
public:
    DString sortColumn = kKeyColumn;
    bool modified = false, mayBeModified = false, sendOnClose = false;

    bool Abre(const TStringNomFitx&, DString&) { return false; }
    void Cierra() {}
    void SetVersion(int) {}
    bool Guarda_Vuelo(int, void*, int, const char*, const char*, DString&) { return false; }
    bool Lee_Vuelo(int, DString&, DString&, DString&, DString*) { return false; }
    void Elimina_Vuelo(int) {}
    bool Posicionate(int) { return false; }
    void Reordena_Tabla() {}
    void Modificado() { modified |= mayBeModified; }

    // Falls back to the key unless the sort column is among these, which are joined by ",".
    void Verifica_Str_Ordenar(const DString& columns) {
        if ((DString(",") << columns << ",").strstr(DString(",") << sortColumn << ",") < 0)
            sortColumn = kKeyColumn;
    }

private:
    static constexpr char kKeyColumn[] = "IdVuelo";
};
