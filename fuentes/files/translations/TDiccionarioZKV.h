#pragma once
#include <vector>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

// Values by key, from lines "key=value". Keys are exact; the first of two equal ones counts.
//
// Keys are trimmed, values are as written. Lines shorter than three characters, without "=" or beginning with
// it are left out.
class TDiccionarioZKV {
public:
    bool LeeFitx(const TStringNomFitx& name, DString& error);                // replaces all
    bool Lee_Lineas(const DString& text, const char* separators = nullptr);  // replaces all; null: lines

    DString operator[](const char* key) const;         // "" when absent
    bool SetItem(const char* key, const char* value);  // a new key needs a value
    void Saca_EspaciosTabs_AntesDespues();             // trims every value
    // Appends base + value for the keys prefix + N, N from `from` to `to`, up to the first empty one. An
    // absolute value stands alone.
    void ListFolders(DString& base, DString& prefix, VectorS<DString>& out, int from, int to);

private:
    struct Par {
        DString clave, valor;
    };
    const Par* Busca(const char* key) const;

    std::vector<Par> pairs_;
};
