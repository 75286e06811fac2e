#include "elements/SortElements.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>
#include <vector>

#include "elements/TElementoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "geo/positions/Distances.h"

namespace {

// All that one comparison needs, side by side.
struct TextKey {
    uint64_t inicio = 0;  // the first 8 bytes as a number, which decides most comparisons
    std::string_view texto;
    int i;

    TextKey(std::string_view t, int i) : texto(t), i(i) {
        std::memcpy(&inicio, t.data(), std::min<size_t>(t.size(), 8));
        inicio = __builtin_bswap64(inicio);
    }
    int Compare(const TextKey& b) const {
        if (inicio != b.inicio) return inicio < b.inicio ? -1 : 1;
        return texto.compare(b.texto);
    }
};

struct NumberKey {
    double valor;
    int i;
    int Compare(const NumberKey& b) const { return (valor > b.valor) - (valor < b.valor); }
};

template <class Key>
void Sort(std::vector<Key>& keys, std::vector<TElementoGPS*>& elems, int sentido) {
    std::sort(keys.begin(), keys.end(), [sentido](const Key& a, const Key& b) {
        const int c = a.Compare(b);
        return c ? c * sentido < 0 : a.i < b.i;
    });
    std::vector<TElementoGPS*> orden;
    orden.reserve(elems.size());
    for (const Key& c : keys) orden.push_back(elems[size_t(c.i)]);
    elems.swap(orden);
}

bool IsSortedByText(TEnumTipoMagnitudes m) {
    return Unidades.IsMagnitudeString(m) || m == MAG_Coordinate || m == MAG_Icon;
}

double DistanceTo(TElementoGPS& e, const TPuntoCoord& centro) {
    const TPuntoCoord* p = e.CoordPtr(-1);
    const double d = p ? Distancia(centro, *p, DIST_Normal) : -1;
    return d < -0.5 ? 40000000 : d;
}

}  // namespace

void Sort_VectorP_ElementosGPS(VectorP<TElementoGPS>& lista, TEnumCampo campo, int sentido,
                               const TPuntoCoord* centro) {
    std::vector<TElementoGPS*> elems;
    elems.reserve(size_t(lista.Numero()));
    for (TElementoGPS& e : lista) elems.push_back(&e);
    const int n = int(elems.size());
    const bool byDistance = centro && campo == CAMPO_WaypointDistance;

    if (!byDistance && IsSortedByText(Magnitud_Campo(campo))) {
        std::vector<DString> texts(elems.size());
        std::vector<TextKey> keys;
        keys.reserve(elems.size());
        for (int i = 0; i < n; i++) {
            TValCampo val;
            elems[size_t(i)]->Retorna_Val_Campo_Global1(campo, val, true, false);
            DString& t = texts[size_t(i)] = std::move(val.texto);
            t.A_Mayusculas();
            keys.emplace_back(t.View(), i);
        }
        Sort(keys, elems, sentido);
    } else {
        std::vector<NumberKey> keys;
        keys.reserve(elems.size());
        for (int i = 0; i < n; i++) {
            TValCampo val;
            if (byDistance)
                val.valor = DistanceTo(*elems[size_t(i)], *centro);
            else
                elems[size_t(i)]->Retorna_Val_Campo_Global1(campo, val, true, false);
            keys.push_back({std::isnan(val.valor) ? sentido * INFINITY : val.valor, i});
        }
        Sort(keys, elems, sentido);
    }

    lista.Vacia(false);
    for (TElementoGPS* e : elems) lista.Anyade(e);
}
