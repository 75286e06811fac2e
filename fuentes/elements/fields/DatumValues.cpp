/*
 * Turns each datum option into a new TValCampo, appended to the caller's list.
 */
#include "elements/fields/TValCampo.h"
#include "geo/datums/TListaDatums.h"

void TListaDatums::Get_Lista(VectorP<TValCampo>& list) const {
    std::vector<Opcion> options;
    Opciones(options);
    for (const Opcion& o : options) list.Anyade(new TValCampo(o.datum, o.texto, nullptr));
}
