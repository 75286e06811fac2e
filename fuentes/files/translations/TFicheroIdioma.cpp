#include "files/translations/TFicheroIdioma.h"

bool TFicheroIdioma::AbreRead(const TStringNomFitx& nombre, DString& error) {
    fichero_.CierraEx();
    if (!fichero_.Abre(nombre, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Texto, &error)) return false;
    fichero_.Codepage = 65001;
    return true;
}

TFicheroIdioma& TFicheroIdioma::operator>>(DString& linea) {
    fichero_.get_linea_CR(linea);
    return *this;
}
