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
    int waiting = 0;
};

// Never destroyed: elements are deleted until the very end.
TListBlockedElems& ListBlockedElems = *new TListBlockedElems;

TElementoGPS::TBits& Bits(const TElementoGPS* e) { return const_cast<TElementoGPS*>(e)->bits; }

}  // namespace

bool TThreadBlockElem::Hinders(const TThreadBlockElem& otro) const {
    return otro.element_ == element_ && otro.thread_ != thread_ && (writing_ || otro.writing_);
}

// Into the list, and out of it. The counts only tell whether the list need be looked at.
void TThreadBlockElem::Entra() {
    previous_ = ListBlockedElems.ultimo;
    if (previous_) previous_->next_ = this;
    ListBlockedElems.ultimo = this;
    auto& b = Bits(element_);
    if (writing_)
        b.nblw = std::min(b.nblw + 1, 15);
    else
        b.nblr = std::min(b.nblr + 1, 15);
}

void TThreadBlockElem::Sale() {
    (next_ ? next_->previous_ : ListBlockedElems.ultimo) = previous_;
    if (previous_) previous_->next_ = next_;
    const TElementoGPS* e = std::exchange(element_, nullptr);
    int w = 0, r = 0;
    for (const TThreadBlockElem* b = ListBlockedElems.ultimo; b; b = b->previous_)
        if (b->element_ == e) (b->writing_ ? w : r)++;
    Bits(e).nblw = std::min(w, 15);
    Bits(e).nblr = std::min(r, 15);
}

TThreadBlockElem::TThreadBlockElem(const TElementoGPS* e, bool escritura, const char* deb)
    : element_(e), writing_(escritura) {
    if (!e) return;
    auto& lista = ListBlockedElems;
    std::unique_lock cierre(lista.critBC);
    const auto libre = [&] {
        if (!Bits(e).nblw && !(escritura && Bits(e).nblr)) return true;
        for (const TThreadBlockElem* b = lista.ultimo; b; b = b->previous_)
            if (Hinders(*b)) return false;
        return true;
    };
    DString aviso;
    if (!libre()) {
        lista.waiting++;
        const bool ok = lista.libre.wait_for(cierre, std::chrono::milliseconds(WaitMs), libre);
        lista.waiting--;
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
                b = b->previous_;
                if (Hinders(*otro)) otro->Sale();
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
    if (!element_) return;
    Sale();
    if (ListBlockedElems.waiting) ListBlockedElems.libre.notify_all();
}

bool TThreadBlockElem::IsBlocked(const TElementoGPS& e) {
    const std::lock_guard cierre(ListBlockedElems.critBC);
    return e.bits.nblw || e.bits.nblr;
}

void TThreadBlockElem::LetGo(const TElementoGPS& e) {
    const std::lock_guard cierre(ListBlockedElems.critBC);
    for (TThreadBlockElem* b = ListBlockedElems.ultimo; b;) {
        TThreadBlockElem* otro = b;
        b = b->previous_;
        if (otro->element_ == &e) otro->Sale();
    }
    ListBlockedElems.libre.notify_all();
}
