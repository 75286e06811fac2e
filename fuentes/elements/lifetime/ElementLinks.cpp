#include "elements/lifetime/ElementLinks.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "elements/TElementoGPS.h"
#include "elements/lifetime/TTablaLinksElemGPS.h"

namespace {

// What is known of an element to which somebody keeps a pointer.
struct TFicha {
    TNumeroElem numero = 0;
    TElementoGPS* pareja = nullptr;    // the first one it was linked with
    std::vector<TElementoGPS*> otras;  // the later ones, in that order

    bool Tiene(const TElementoGPS* e) const {
        return pareja == e || std::find(otras.begin(), otras.end(), e) != otras.end();
    }
    void Anyade(TElementoGPS* e) {
        if (pareja)
            otras.push_back(e);
        else
            pareja = e;
    }
    void Quita(const TElementoGPS* e) {
        if (pareja != e)
            std::erase(otras, e);
        else if (otras.empty())
            pareja = nullptr;
        else {
            pareja = otras.front();
            otras.erase(otras.begin());
        }
    }
};

struct TVinculos {
    std::unordered_map<const TElementoGPS*, TFicha> fichas;
    std::unordered_map<TNumeroElem, TElementoGPS*> elementos;
    TNumeroElem ultimo = 0;
};

// Never destroyed: elements are deleted until the very end.
TVinculos& Vinculos = *new TVinculos;

TFicha& Ficha(TElementoGPS* e) {
    e->bits.vinculado = true;
    return Vinculos.fichas[e];
}

using TSitio = decltype(Vinculos.fichas)::iterator;

void Tira_Vacia(TSitio f, TElementoGPS& e) {
    if (f->second.numero || f->second.pareja) return;
    Vinculos.fichas.erase(f);
    e.bits.vinculado = false;
}

}  // namespace

TNumeroElem Numero_Elemento(TElementoGPS* e) {
    if (!e) return 0;
    TNumeroElem& n = Ficha(e).numero;
    if (!n) {
        n = ++Vinculos.ultimo;
        Vinculos.elementos[n] = e;
    }
    return n;
}

TElementoGPS* Elemento_Numerado(TNumeroElem n) {
    const auto e = Vinculos.elementos.find(n);
    return e == Vinculos.elementos.end() ? nullptr : e->second;
}

bool HasNumber(const TElementoGPS* e) {
    const auto known = Vinculos.fichas.find(e);
    return known != Vinculos.fichas.end() && known->second.numero;
}

void Pasa_Numero(TNumeroElem n, TElementoGPS& e) {
    TElementoGPS* viejo = Elemento_Numerado(n);
    if (!n || viejo == &e) return;
    if (viejo) {
        const auto f = Vinculos.fichas.find(viejo);
        f->second.numero = 0;
        Tira_Vacia(f, *viejo);
    }
    TNumeroElem& suyo = Ficha(&e).numero;
    if (suyo) Vinculos.elementos.erase(suyo);
    suyo = n;
    Vinculos.elementos[n] = &e;
}

void Vinculos_Muda(TElementoGPS& de, TElementoGPS& a) noexcept {
    auto f = Vinculos.fichas.extract(&de);
    de.bits.vinculado = false;
    if (!f) return;
    TFicha& ficha = f.mapped();
    if (ficha.numero) Vinculos.elementos[ficha.numero] = &a;
    const auto cambia = [&](TElementoGPS*& e) {
        if (e == &de) e = &a;
    };
    const auto avisa = [&](TElementoGPS*& otra) {
        cambia(otra);
        if (otra == &a) return;
        TFicha& suya = Vinculos.fichas[otra];
        cambia(suya.pareja);
        for (TElementoGPS*& e : suya.otras) cambia(e);
    };
    if (ficha.pareja) avisa(ficha.pareja);
    for (TElementoGPS*& e : ficha.otras) avisa(e);
    f.key() = &a;
    Vinculos.fichas.insert(std::move(f));
    a.bits.vinculado = true;
}

void Vinculos_Olvida(TElementoGPS& e) {
    const auto f = Vinculos.fichas.find(&e);
    if (f == Vinculos.fichas.end()) return;
    if (f->second.numero) Vinculos.elementos.erase(std::exchange(f->second.numero, 0));
    Tira_Vacia(f, e);
    TTablaLinksElemGPS::Deleted(&e);
}

// ---- Links

void TTablaLinksElemGPS::Linka(TElementoGPS* a, TElementoGPS* b) {
    if (!a || !b) return;
    TFicha& suya = Ficha(a);
    if (suya.Tiene(b)) return;
    suya.Anyade(b);
    if (a != b) Ficha(b).Anyade(a);
}

void TTablaLinksElemGPS::Deleted(TElementoGPS* e) {
    // The newest pair first. Each pair goes before its partner is told, who may unload, die or link others.
    for (;;) {
        const auto f = Vinculos.fichas.find(e);
        if (f == Vinculos.fichas.end() || !f->second.pareja) return;
        TFicha& ficha = f->second;
        TElementoGPS* otro = ficha.otras.empty() ? ficha.pareja : ficha.otras.back();
        ficha.Quita(otro);
        Tira_Vacia(f, *e);
        if (otro == e) continue;
        const auto g = Vinculos.fichas.find(otro);
        g->second.Quita(e);
        Tira_Vacia(g, *otro);
        otro->DesvinculaLink(e);
    }
}

TElementoGPS* TTablaLinksElemGPS::GetOtro(const TElementoGPS* e) {
    const auto f = Vinculos.fichas.find(e);
    return f == Vinculos.fichas.end() ? nullptr : f->second.pareja;
}
