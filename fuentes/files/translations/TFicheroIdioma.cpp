/*
 * Reads lines from one file handle; AbreRead closes the earlier file first and presets code page
 * 65001, UTF-8.
 */
#include "files/translations/TFicheroIdioma.h"

bool TFicheroIdioma::AbreRead(const TStringNomFitx& name, DString& error) {
    file_.CierraEx();
    if (!file_.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    file_.Codepage = 65001;
    return true;
}

TFicheroIdioma& TFicheroIdioma::operator>>(DString& line) {
    file_.get_linea_CR(line);
    return *this;
}
