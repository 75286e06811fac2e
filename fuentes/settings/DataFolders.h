#pragma once
#include "base/TStringNomFitx.h"
#include "files/ini/TvarConfig.h"

// The folders that hold one kind of data, kept in section "Directorios" joined by ";". A name that holds ";"
// stands in double quotes there.
class TConfigDirs : public VectorS<DString> {
public:
    TstringConfig Texto;

    TConfigDirs(TConfiguracion& store, const char* key, const char* fallback);
    void Init(bool force);  // fills the list from the text, when it is empty or `force`
    void Guarda();          // drops empty names and stores the others
};

bool Crea_Carpeta(const TStringNomFitx& folder);  // with its parent; false: there is none afterwards
