/*
 * Sorts a list of elements in place by one field, or by distance from a centre. The value of each
 * element is fetched once into a key that remembers its old index; the keys are sorted, the
 * pointers put in their order, and the list is refilled. Text keys and number keys share the same
 * sorting template.
 */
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
    uint64_t head = 0;  // the first 8 bytes as a number, which decides most comparisons
    std::string_view text;
    int i;

    TextKey(std::string_view t, int i) : text(t), i(i) {
        std::memcpy(&head, t.data(), std::min<size_t>(t.size(), 8));
        // Puts the first byte highest, so that comparing numbers agrees with comparing bytes.
        // Short texts are filled with zeros: "AB" comes before "ABC".
        head = __builtin_bswap64(head);
    }
    int Compare(const TextKey& b) const {
        if (head != b.head) return head < b.head ? -1 : 1;
        return text.compare(b.text);
    }
};

struct NumberKey {
    double value;
    int i;
    int Compare(const NumberKey& b) const { return (value > b.value) - (value < b.value); }
};

// Equal keys keep their former order in both directions. The direction is 1 or -1; 0 would give no
// valid order.
template <class Key>
void Sort(std::vector<Key>& keys, std::vector<TElementoGPS*>& elems, int direction) {
    std::sort(keys.begin(), keys.end(), [direction](const Key& a, const Key& b) {
        const int c = a.Compare(b);
        return c ? c * direction < 0 : a.i < b.i;
    });
    std::vector<TElementoGPS*> order;
    order.reserve(elems.size());
    for (const Key& c : keys) order.push_back(elems[size_t(c.i)]);
    elems.swap(order);
}

bool IsSortedByText(TEnumTipoMagnitudes m) {
    return Unidades.IsMagnitudeString(m) || m == MAG_Coordinate || m == MAG_Icon;
}

double DistanceTo(TElementoGPS& e, const TPuntoCoord& centre) {
    const TPuntoCoord* p = e.CoordPtr(-1);
    const double d = p ? Distancia(centre, *p, DIST_Normal) : -1;
    // Without a position the element counts as far away; -1 would put it before the nearest.
    return d < -0.5 ? 40000000 : d;
}

}  // namespace

void Sort_VectorP_ElementosGPS(VectorP<TElementoGPS>& list, TEnumCampo field, int direction,
                               const TPuntoCoord* centre) {
    std::vector<TElementoGPS*> elems;
    elems.reserve(size_t(list.Numero()));
    for (TElementoGPS& e : list) elems.push_back(&e);
    const int n = int(elems.size());
    const bool byDistance = centre && field == CAMPO_WaypointDistance;

    if (!byDistance && IsSortedByText(Magnitud_Campo(field))) {
        // Full size from the start: the keys' views point into these strings, which mustn't move
        // or change afterwards.
        std::vector<DString> texts(elems.size());
        std::vector<TextKey> keys;
        keys.reserve(elems.size());
        for (int i = 0; i < n; i++) {
            TValCampo val;
            elems[size_t(i)]->Retorna_Val_Campo_Global1(field, val, true, false);
            DString& t = texts[size_t(i)] = std::move(val.texto);
            t.A_Mayusculas();
            keys.emplace_back(t.View(), i);
        }
        Sort(keys, elems, direction);
    } else {
        std::vector<NumberKey> keys;
        keys.reserve(elems.size());
        for (int i = 0; i < n; i++) {
            TValCampo val;
            if (byDistance)
                val.valor = DistanceTo(*elems[size_t(i)], *centre);
            else
                elems[size_t(i)]->Retorna_Val_Campo_Global1(field, val, true, false);
            // NaN would break the ordering. The infinity follows the direction, so such elements
            // come last either way.
            keys.push_back({std::isnan(val.valor) ? direction * INFINITY : val.valor, i});
        }
        Sort(keys, elems, direction);
    }

    // The elements have to survive this, as the same pointers go back in.
    list.Vacia(false);
    for (TElementoGPS* e : elems) list.Anyade(e);
}
