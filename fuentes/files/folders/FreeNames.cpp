#include "files/folders/FreeNames.h"

#include "files/folders/TFitxUtils.h"

TStringNomFitx FreeNameBeside(const TStringNomFitx& file, const char* suffix) {
    for (int n = 1;; n++) {
        TStringNomFitx name = file;
        name.StrcatNom(n > 1 ? DString(" ") << suffix << " " << n : DString(" ") << suffix);
        if (!TFitxUtils::Verifica_Existencia_Archivo(name)) return name;
    }
}
