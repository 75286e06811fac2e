/*
 * Keeps two relations outside the elements themselves: a number for those that were asked for one,
 * and the pairs that are linked. Numbers stand in two maps that mirror each other, and a pair is
 * entered under both partners, so each change must touch both sides. The bit vinculado marks
 * elements that may have entries here. Vinculos_Muda carries the entries over to another object;
 * Vinculos_Olvida drops them and tells the partners.
 */
#include "elements/VinculosElementoGPS.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "elements/TElementoGPS.h"
#include "elements/TTablaLinksElemGPS.h"

namespace {

struct TVinculos {
    std::unordered_map<const TElementoGPS*, TNumeroElem> numeros;
    std::unordered_map<TNumeroElem, TElementoGPS*> elementos;
    TNumeroElem ultimo = 0;
    // The partners of each element, in the order in which they were linked.
    std::unordered_map<const TElementoGPS*, std::vector<TElementoGPS*>> parejas;
};

// Never destroyed: elements are deleted until the very end.
TVinculos& Vinculos = *new TVinculos;

void Actualiza(TElementoGPS& e) {
    e.bits.vinculado = Vinculos.numeros.contains(&e) || Vinculos.parejas.contains(&e);
}

void Quita_Numero(const TElementoGPS& e) {
    const auto n = Vinculos.numeros.find(&e);
    if (n == Vinculos.numeros.end()) return;
    Vinculos.elementos.erase(n->second);
    Vinculos.numeros.erase(n);
}

}  // namespace

TNumeroElem Numero_Elemento(TElementoGPS* e) {
    if (!e) return 0;
    // The lookup creates an entry of 0, which means no number yet; real ones start at 1 and aren't
    // given out again.
    TNumeroElem& n = Vinculos.numeros[e];
    if (!n) {
        n = ++Vinculos.ultimo;
        Vinculos.elementos[n] = e;
        e->bits.vinculado = true;
    }
    return n;
}

TElementoGPS* Elemento_Numerado(TNumeroElem n) {
    const auto e = Vinculos.elementos.find(n);
    return e == Vinculos.elementos.end() ? nullptr : e->second;
}

// If a holds 3 and e holds 5, passing 3 to e leaves a without a number and 5 without an element.
// Passing 0 does nothing.
void Pasa_Numero(TNumeroElem n, TElementoGPS& e) {
    TElementoGPS* viejo = Elemento_Numerado(n);
    if (!n || viejo == &e) return;
    Quita_Numero(e);
    if (viejo) {
        Vinculos.numeros.erase(viejo);
        Actualiza(*viejo);
    }
    Vinculos.numeros[&e] = n;
    Vinculos.elementos[n] = &e;
    e.bits.vinculado = true;
}

void Vinculos_Muda(TElementoGPS& de, TElementoGPS& a) noexcept {
    // Changing the key of the extracted node keeps the number itself. The new object should have
    // no number of its own, as insert doesn't replace an entry.
    if (auto n = Vinculos.numeros.extract(&de)) {
        n.key() = &a;
        Vinculos.elementos[n.mapped()] = &a;
        Vinculos.numeros.insert(std::move(n));
    }
    if (auto p = Vinculos.parejas.extract(&de)) {
        for (TElementoGPS* otro : p.mapped()) {
            auto& suyas = Vinculos.parejas[otro == &de ? &a : otro];
            std::replace(suyas.begin(), suyas.end(), &de, &a);
        }
        p.key() = &a;
        Vinculos.parejas.insert(std::move(p));
    }
    de.bits.vinculado = false;
    a.bits.vinculado = true;
}

void Vinculos_Olvida(TElementoGPS& e) {
    // The number goes first, so a partner told of the unlinking can no longer find the element by
    // it.
    Quita_Numero(e);
    TTablaLinksElemGPS::Deleted(&e);
    e.bits.vinculado = false;
}

// ---- Links

void TTablaLinksElemGPS::Linka(TElementoGPS* a, TElementoGPS* b) {
    if (!a || !b) return;
    auto& suyas = Vinculos.parejas[a];
    // Linking a pair again changes nothing, not even its place in the order, on which GetOtro
    // depends.
    if (std::find(suyas.begin(), suyas.end(), b) != suyas.end()) return;
    suyas.push_back(b);
    if (a != b) Vinculos.parejas[b].push_back(a);
    a->bits.vinculado = b->bits.vinculado = true;
}

void TTablaLinksElemGPS::Deleted(TElementoGPS* e) {
    // The newest pair first. Each pair goes before its partner is told, who may unload, die or link others.
    for (;;) {
        // Searched anew on each turn, because DesvinculaLink may change the map and make an older
        // iterator invalid.
        const auto suyas = Vinculos.parejas.find(e);
        if (suyas == Vinculos.parejas.end()) break;
        TElementoGPS* otro = suyas->second.back();
        suyas->second.pop_back();
        // An empty list is removed at once: back() here and front() in GetOtro need at least one
        // partner.
        if (suyas->second.empty()) Vinculos.parejas.erase(suyas);
        if (otro == e) continue;
        const auto del_otro = Vinculos.parejas.find(otro);
        std::erase(del_otro->second, e);
        if (del_otro->second.empty()) Vinculos.parejas.erase(del_otro);
        Actualiza(*otro);
        otro->DesvinculaLink(e);
    }
    if (e) Actualiza(*e);
}

TElementoGPS* TTablaLinksElemGPS::GetOtro(const TElementoGPS* e) {
    const auto suyas = Vinculos.parejas.find(e);
    return suyas == Vinculos.parejas.end() ? nullptr : suyas->second.front();
}
