#pragma once
#include <atomic>

#include "geo/datums/TListaDatums.h"

// What a projection works out from its parameters for the ellipsoid of a datum, kept for every datum that
// it was asked for.
//
// Any number of threads may ask. After a change of the parameters call Vacia(), while nobody asks. A copy
// starts anew.
template <class Constantes>
class PerDatum {
public:
    PerDatum() = default;
    PerDatum(const PerDatum&) {}
    PerDatum& operator=(const PerDatum&) {
        Vacia();
        return *this;
    }
    ~PerDatum() { Vacia(); }

    // compute(datum, constants) -> bool. Null when it answered false, or when the datum makes no sense.
    template <class Calcula>
    const Constantes* See(int datum, const Calcula& compute) const {
        const TDatum& d = Datums->See(datum);
        const Nodo* n = last_.load(std::memory_order_acquire);
        while (n && !(n->datum == &d && n->a == d.a && n->e2 == d.e2)) n = n->anterior;
        if (!n) n = Nuevo(d, compute);
        return n->valid ? &n->constants : nullptr;
    }

    void Vacia() {
        for (const Nodo* n = last_.exchange(nullptr); n;) delete std::exchange(n, n->anterior);
    }

private:
    struct Nodo {
        const TDatum* datum;
        double a, e2;  // as they were: the user may edit a datum
        bool valid = false;
        Constantes constants{};
        const Nodo* anterior = nullptr;
    };

    template <class Calcula>
    const Nodo* Nuevo(const TDatum& d, const Calcula& compute) const {
        Nodo* n = new Nodo{&d, d.a, d.e2};
        n->valid = d.Valido() && compute(d, n->constants);
        n->anterior = last_.load(std::memory_order_relaxed);
        while (!last_.compare_exchange_weak(n->anterior, n, std::memory_order_release)) {
        }
        return n;
    }

    mutable std::atomic<const Nodo*> last_{nullptr};
};
