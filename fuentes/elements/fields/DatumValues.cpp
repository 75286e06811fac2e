#include "elements/fields/TValCampo.h"
#include "geo/datums/TListaDatums.h"

void TListaDatums::Get_Lista(VectorP<TValCampo>& lista) const {
    std::vector<Opcion> opciones;
    Opciones(opciones);
    for (const Opcion& o : opciones) lista.Anyade(new TValCampo(o.datum, o.texto, nullptr));
}
