/*
 * Converts, sorts and merges the values of fields. Merging compares what the value's type calls
 * for and gathers the outcome in `comun` of the first value.
 */
#include "elements/fields/TValCampo.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "elements/fields/FieldCatalogue.h"
#include "geo/math/Rounding.h"

int TValCampo::AsInteger() const { return RoundIntI(valor); }

void TValCampo::Cambia_Unidades_SI(TEnumCampo field) {
    const TEnumTipoMagnitudes m = Magnitud_Campo(field);
    const TEnumUnidades international = Unidades.Unidad_Internacional(m);
    // Without this test a second call would convert the number again.
    if (unidad == international) return;
    valor = Unidades.Convierte_a_Metrico(valor, m);
    unidad = international;
}

void TValCampo::OrdenaValCampo(VectorP<TValCampo>& list) {
    std::vector<TValCampo*> order;
    for (TValCampo& v : list) order.push_back(&v);
    std::stable_sort(order.begin(), order.end(),
                     [](const TValCampo* a, const TValCampo* b) { return a->texto < b->texto; });
    // The values must outlive the emptying, as the same pointers go back in below. Equal texts
    // keep their order.
    list.Vacia(false);
    for (TValCampo* v : order) list.Anyade(v);
}

bool Fusiona_ValCampos(TValCampo& a, const TValCampo& b) {
    enum { Number = 1, SymbolName = 4, Colour = 16 };
    // A difference once found is final: no later element makes the value common again.
    if (!a.comun) return false;
    switch (a.tipo) {
        case Colour:
            a.comun = a.AsInteger() == b.AsInteger();
            break;
        case SymbolName:
            a.comun = a.texto == b.texto;
            if (!a.comun) a.dib = nullptr;
            break;
        case Number:
            // 1.0 and 1.0000005 count as equal, and so does a NaN difference, as the comparison is
            // negated.
            a.comun = !(std::abs(a.valor - b.valor) > 0.000001);
            break;
        default:
            break;
    }
    if (!a.comun && a.tipo != Colour) a.texto = "";
    return a.comun;
}
