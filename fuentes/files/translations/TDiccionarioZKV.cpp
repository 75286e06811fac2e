#include "files/translations/TDiccionarioZKV.h"

#include "files/TFicheroZKV.h"

bool TDiccionarioZKV::LeeFitx(const TStringNomFitx& nombre, DString& error) {
    pairs_.clear();
    TFicheroZKV f;
    if (!f.Abre(nombre, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error)) return false;
    DString texto;
    f.Lee_Todo_Str(texto);
    if (f.Codepage) texto.ChangeCodepage(0);
    return Lee_Lineas(texto);
}

bool TDiccionarioZKV::Lee_Lineas(const DString& texto, const char* separadores) {
    pairs_.clear();
    // Quotes mean nothing here: one in a value must not swallow the lines after it.
    for (const char* t = texto.c_str(); *t;) {
        const int n = static_cast<int>(std::strcspn(t, separadores ? separadores : "\r\n"));
        DString linea(t, n, texto.GetCodepage());
        t += t[n] ? n + 1 : n;
        Par par;
        if (!linea.Separa_Por_Asignacion(par.clave, par.valor)) continue;
        par.clave.Saca_EspaciosTabs_AntesDespues();
        if (par.clave.strlen() > 0) pairs_.push_back(std::move(par));
    }
    return true;
}

const TDiccionarioZKV::Par* TDiccionarioZKV::Busca(const char* clave) const {
    for (const Par& par : pairs_)
        if (par.clave == clave) return &par;
    return nullptr;
}

DString TDiccionarioZKV::operator[](const char* clave) const {
    const Par* par = Busca(clave);
    return par ? par->valor : DString();
}

bool TDiccionarioZKV::SetItem(const char* clave, const char* valor) {
    if (const Par* par = Busca(clave)) {
        const_cast<Par*>(par)->valor = valor;
        return true;
    }
    if (!valor || !*valor) return false;
    pairs_.push_back({clave, valor});
    return true;
}

void TDiccionarioZKV::Saca_EspaciosTabs_AntesDespues() {
    for (Par& par : pairs_) par.valor.Saca_EspaciosTabs_AntesDespues();
}

void TDiccionarioZKV::ListFolders(DString& base, DString& prefijo, VectorS<DString>& out, int de, int a) {
    for (int n = de; n <= a; ++n) {
        const DString valor = (*this)[(DString(prefijo) << n).c_str()];
        if (valor.strlen() == 0) return;
        out.Anyade(TStringNomFitx(valor).Path_Absoluto() ? valor : DString(base) << valor);
    }
}
