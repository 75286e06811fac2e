/*
 * Keeps pairs of key and value in the order they were read, and finds them by a linear search.
 * LeeFitx reads a whole file and hands its text to Lee_Lineas, which replaces the pairs; lookups,
 * SetItem and ListFolders go through Busca.
 */
#include "files/translations/TDiccionarioZKV.h"

#include "files/TFicheroZKV.h"

bool TDiccionarioZKV::LeeFitx(const TStringNomFitx& name, DString& error) {
    // Cleared before opening, so a file that can't be opened leaves no old pairs.
    pairs_.clear();
    TFicheroZKV f;
    if (!f.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    DString text;
    f.Lee_Todo_Str(text);
    if (f.Codepage) text.ChangeCodepage(0);
    return Lee_Lineas(text);
}

bool TDiccionarioZKV::Lee_Lineas(const DString& text, const char* separators) {
    pairs_.clear();
    // Quotes mean nothing here: one in a value must not swallow the lines after it.
    for (const char* t = text.c_str(); *t;) {
        const int n = static_cast<int>(std::strcspn(t, separators ? separators : "\r\n"));
        DString line(t, n, text.GetCodepage());
        // Steps over one separator, but not past the closing zero. The empty line inside "\r\n" is
        // left out below.
        t += t[n] ? n + 1 : n;
        Par pair;
        if (!line.Separa_Por_Asignacion(pair.clave, pair.valor)) continue;
        pair.clave.Saca_EspaciosTabs_AntesDespues();
        if (pair.clave.strlen() > 0) pairs_.push_back(std::move(pair));
    }
    return true;
}

const TDiccionarioZKV::Par* TDiccionarioZKV::Busca(const char* key) const {
    for (const Par& pair : pairs_)
        if (pair.clave == key) return &pair;
    return nullptr;
}

DString TDiccionarioZKV::operator[](const char* key) const {
    const Par* pair = Busca(key);
    return pair ? pair->valor : DString();
}

bool TDiccionarioZKV::SetItem(const char* key, const char* value) {
    if (const Par* pair = Busca(key)) {
        // The cast is allowed because this object isn't const. A key that exists may get an empty
        // value.
        const_cast<Par*>(pair)->valor = value;
        return true;
    }
    if (!value || !*value) return false;
    pairs_.push_back({key, value});
    return true;
}

void TDiccionarioZKV::Saca_EspaciosTabs_AntesDespues() {
    for (Par& pair : pairs_) pair.valor.Saca_EspaciosTabs_AntesDespues();
}

void TDiccionarioZKV::ListFolders(DString& base, DString& prefix, VectorS<DString>& out, int from, int to) {
    for (int n = from; n <= to; ++n) {
        // The number goes onto a copy, which keeps the prefix for the next one. With "Dir1" and
        // "Dir3" but no "Dir2", counting from 1 lists only the first.
        const DString value = (*this)[(DString(prefix) << n).c_str()];
        if (value.strlen() == 0) return;
        out.Anyade(TStringNomFitx(value).Path_Absoluto() ? value : DString(base) << value);
    }
}
