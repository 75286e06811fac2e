#include "files/translations/TFicheroIdioma.h"

bool TFicheroIdioma::AbreRead(const TStringNomFitx& nombre, DString& error) {
    file_.CierraEx();
    if (!file_.Abre(nombre, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    file_.Codepage = 65001;
    return true;
}

TFicheroIdioma& TFicheroIdioma::operator>>(DString& linea) {
    file_.get_linea_CR(linea);
    return *this;
}
