/*
 * Stores extra values as records in one list and answers the element's field calls from it.
 * Reading and writing both find the record through Busca, a linear search by field. Numbers and
 * texts are kept as given; formatting works on the copy that is handed out.
 */
#include "elements/fields/TDatosExtraCampos.h"

#include "elements/fields/TCampos.h"

TDatosExtraCampos::TDatosExtraCampos(TElementoGPS* owner) : TElementoGPS(OBJ_Other, owner) {}

TDatosExtraCampos& TDatosExtraCampos::operator=(const TDatosExtraCampos& others) {
    datos = others.datos;
    return *this;
}

int TDatosExtraCampos::Busca(TEnumCampo field) const {
    for (int i = 0; i < datos.Numero(); i++)
        if (datos[i].campo == field) return i;
    return -1;
}

bool TDatosExtraCampos::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p) {
    const int i = Busca(field);
    if (i < 0) return false;
    val.texto = datos[i].texto;
    val.valor = datos[i].valor;
    Prepara_String_Campo(field, val, p);
    return true;
}

bool TDatosExtraCampos::Modifica_Campo_Global2(TEnumCampo field, TValCampo& val, DString&) {
    int i = Busca(field);
    // The result of Anyade serves as the index of the new record, so a first value and a later one
    // are written by the same two lines.
    if (i < 0) i = datos.Anyade(TDatoRegDEC{field, 0, {}});
    datos[i].texto = val.texto;
    datos[i].valor = val.valor;
    return true;
}

void TDatosExtraCampos::Obten_Campos_Props(TCampos& fields) {
    for (const TDatoRegDEC& d : datos) fields.Anyade(d.campo);
}

bool TDatosExtraCampos::Campo_Global_Editable(TEnumCampo) const { return false; }
bool TDatosExtraCampos::Get_Lista_Campo(IDCcoord*, TEnumCampo, VectorP<TValCampo>&) { return false; }

size_t TDatosExtraCampos::MemoriaUsada() {
    // An estimate: two records with texts of 5 and 0 characters count as 48 + 32 + 5 = 85.
    size_t n = 48 + 16 * size_t(datos.Numero());
    for (const TDatoRegDEC& d : datos) n += size_t(d.texto.strlen());
    return n;
}
