/*
 * Lets threads share an element for reading or hold it alone for writing, with one mutex and one
 * linked list for the blocks of all elements. The constructor waits until no entry of the list
 * hinders it or WaitMs has passed, then enters; the destructor leaves the list and wakes the
 * waiters. Entra, Sale and the lambda `free` rely on the caller holding critBC.
 */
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
    std::condition_variable free;
    TThreadBlockElem* ultimo = nullptr;
    int waiting = 0;
};

// Never destroyed: elements are deleted until the very end.
TListBlockedElems& ListBlockedElems = *new TListBlockedElems;

// Blocks are taken on const elements, yet their counts must change.
TElementoGPS::TBits& Bits(const TElementoGPS* e) { return const_cast<TElementoGPS*>(e)->bits; }

}  // namespace

bool TThreadBlockElem::Hinders(const TThreadBlockElem& other) const {
    return other.element_ == element_ && other.thread_ != thread_ && (writing_ || other.writing_);
}

// Into the list, and out of it. The counts only tell whether the list need be looked at.
void TThreadBlockElem::Entra() {
    previous_ = ListBlockedElems.ultimo;
    if (previous_) previous_->next_ = this;
    ListBlockedElems.ultimo = this;
    auto& b = Bits(element_);
    // The counts stop at 15: with 20 readers nblr stays 15.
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
    // Counted anew, not lowered by one: from a count that stopped at 15, twenty readers leaving
    // would reach 0 while five still held the element.
    for (const TThreadBlockElem* b = ListBlockedElems.ultimo; b; b = b->previous_)
        if (b->element_ == e) (b->writing_ ? w : r)++;
    Bits(e).nblw = std::min(w, 15);
    Bits(e).nblr = std::min(r, 15);
}

TThreadBlockElem::TThreadBlockElem(const TElementoGPS* e, bool write, const char* deb)
    : element_(e), writing_(write) {
    if (!e) return;
    auto& list = ListBlockedElems;
    std::unique_lock guard(list.critBC);
    const auto free = [&] {
        // A reader passes at once when nblw is 0, whatever nblr says. A writer that finds nblr at
        // 1 must walk the list, as that reader may be its own thread.
        if (!Bits(e).nblw && !(write && Bits(e).nblr)) return true;
        for (const TThreadBlockElem* b = list.ultimo; b; b = b->previous_)
            if (Hinders(*b)) return false;
        return true;
    };
    DString notice;
    if (!free()) {
        list.waiting++;
        const bool ok = list.free.wait_for(guard, std::chrono::milliseconds(WaitMs), free);
        list.waiting--;
        if (!ok) {
            const DString counts = DString()
                                   << " nblw=" << int(Bits(e).nblw) << " nblr=" << int(Bits(e).nblr);
            if (write)
                notice << "Block error W in TThreadBlockElem" << counts;
            else
                notice << "Block R error in TThreadBlockElem" << counts << "\r\n";
            notice << " typ=" << int(e->bits.tipo) << " deb=" << deb;
            for (TThreadBlockElem* b = list.ultimo; b;) {
                TThreadBlockElem* other = b;
                b = b->previous_;
                // A writer puts out every block of other threads on the element, a reader just the
                // writing ones.
                if (Hinders(*other)) other->Sale();
            }
        }
    }
    Entra();
    // Unlocked before the warning, since a block taken on the way there would wait for this same
    // mutex.
    guard.unlock();
    if (notice.strlen()) {
        Warning_VarnoGPS(write ? 13001 : 13002, notice, 1);
        RegistraComun(notice);
    }
}

TThreadBlockElem::~TThreadBlockElem() {
    const std::lock_guard guard(ListBlockedElems.critBC);
    // Null after Sale by a thread that gave up waiting, or after LetGo; hence read under the lock.
    if (!element_) return;
    Sale();
    // All are woken, as waiters for different elements share one condition.
    if (ListBlockedElems.waiting) ListBlockedElems.free.notify_all();
}

bool TThreadBlockElem::IsBlocked(const TElementoGPS& e) {
    const std::lock_guard guard(ListBlockedElems.critBC);
    return e.bits.nblw || e.bits.nblr;
}

// Call it while the element still exists: Sale writes its counts.
void TThreadBlockElem::LetGo(const TElementoGPS& e) {
    const std::lock_guard guard(ListBlockedElems.critBC);
    for (TThreadBlockElem* b = ListBlockedElems.ultimo; b;) {
        TThreadBlockElem* other = b;
        b = b->previous_;
        if (other->element_ == &e) other->Sale();
    }
    ListBlockedElems.free.notify_all();
}
