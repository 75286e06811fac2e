#include "elements/lifetime/TThreadBlockElem.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>

#include "base/TRegistra.h"
#include "elements/TElementoGPS.h"
#include "files/Warning_VarnoGPS.h"

namespace {

struct TListBlockedElems {
    std::mutex critBC;  // guards the list and the counts of every element
    std::condition_variable libre;
    TThreadBlockElem* ultimo = nullptr;
    int esperan = 0;
};

// Never destroyed: elements are deleted until the very end.
TListBlockedElems& ListBlockedElems = *new TListBlockedElems;

TElementoGPS::TBits& Bits(const TElementoGPS* e) { return const_cast<TElementoGPS*>(e)->bits; }

}  // namespace

bool TThreadBlockElem::Estorba(const TThreadBlockElem& otro) const {
    return otro.elemento_ == elemento_ && otro.hilo_ != hilo_ && (escritura_ || otro.escritura_);
}

// Into the list, and out of it. The counts only tell whether the list need be looked at.
void TThreadBlockElem::Entra() {
    anterior_ = ListBlockedElems.ultimo;
    if (anterior_) anterior_->siguiente_ = this;
    ListBlockedElems.ultimo = this;
    auto& b = Bits(elemento_);
    if (escritura_)
        b.nblw = std::min(b.nblw + 1, 15);
    else
        b.nblr = std::min(b.nblr + 1, 15);
}

void TThreadBlockElem::Sale() {
    (siguiente_ ? siguiente_->anterior_ : ListBlockedElems.ultimo) = anterior_;
    if (anterior_) anterior_->siguiente_ = siguiente_;
    const TElementoGPS* e = std::exchange(elemento_, nullptr);
    int w = 0, r = 0;
    for (const TThreadBlockElem* b = ListBlockedElems.ultimo; b; b = b->anterior_)
        if (b->elemento_ == e) (b->escritura_ ? w : r)++;
    Bits(e).nblw = std::min(w, 15);
    Bits(e).nblr = std::min(r, 15);
}

TThreadBlockElem::TThreadBlockElem(const TElementoGPS* e, bool escritura, const char* deb)
    : elemento_(e), escritura_(escritura) {
    if (!e) return;
    auto& lista = ListBlockedElems;
    std::unique_lock cierre(lista.critBC);
    const auto libre = [&] {
        if (!Bits(e).nblw && !(escritura && Bits(e).nblr)) return true;
        for (const TThreadBlockElem* b = lista.ultimo; b; b = b->anterior_)
            if (Estorba(*b)) return false;
        return true;
    };
    DString aviso;
    if (!libre()) {
        lista.esperan++;
        const bool ok = lista.libre.wait_for(cierre, std::chrono::milliseconds(Espera_ms), libre);
        lista.esperan--;
        if (!ok) {
            const DString cuentas = DString()
                                    << " nblw=" << int(Bits(e).nblw) << " nblr=" << int(Bits(e).nblr);
            if (escritura)
                aviso << "Block error W in TThreadBlockElem" << cuentas;
            else
                aviso << "Block R error in TThreadBlockElem" << cuentas << "\r\n";
            aviso << " typ=" << int(e->bits.tipo) << " deb=" << deb;
            for (TThreadBlockElem* b = lista.ultimo; b;) {
                TThreadBlockElem* otro = b;
                b = b->anterior_;
                if (Estorba(*otro)) otro->Sale();
            }
        }
    }
    Entra();
    cierre.unlock();
    if (aviso.strlen()) {
        Warning_VarnoGPS(escritura ? 13001 : 13002, aviso, 1);
        RegistraComun(aviso);
    }
}

TThreadBlockElem::~TThreadBlockElem() {
    const std::lock_guard cierre(ListBlockedElems.critBC);
    if (!elemento_) return;
    Sale();
    if (ListBlockedElems.esperan) ListBlockedElems.libre.notify_all();
}

bool TThreadBlockElem::Bloqueado(const TElementoGPS& e) {
    const std::lock_guard cierre(ListBlockedElems.critBC);
    return e.bits.nblw || e.bits.nblr;
}

void TThreadBlockElem::Suelta(const TElementoGPS& e) {
    const std::lock_guard cierre(ListBlockedElems.critBC);
    for (TThreadBlockElem* b = ListBlockedElems.ultimo; b;) {
        TThreadBlockElem* otro = b;
        b = b->anterior_;
        if (otro->elemento_ == &e) otro->Sale();
    }
    ListBlockedElems.libre.notify_all();
}
