/*
 * Holds elements for a while before deleting them. Push stamps each with the clock, and TimerBeat
 * later deletes those that are old enough and not blocked.
 */
#include "elements/lifetime/TGarbage_TElementoGPS.h"

#include <algorithm>

#include "base/Platform.h"
#include "base/threads/MainThread.h"
#include "elements/TElementoGPS.h"
#include "elements/lifetime/TThreadBlockElem.h"

TGarbage_TElementoGPS::TGarbage_TElementoGPS() : Clock(GetTickCountAdvD) {}
TGarbage_TElementoGPS::~TGarbage_TElementoGPS() = default;

void TGarbage_TElementoGPS::Push(TElementoGPS& e) {
    MainThreadOnly();
    const auto equal = [&](const TElemToDelete& t) { return t.elemento.get() == &e; };
    // A second entry would delete the element twice. The first time stamp stays.
    if (std::none_of(elems_.begin(), elems_.end(), equal))
        elems_.push_back({std::unique_ptr<TElementoGPS>(&e), Clock()});
}

void TGarbage_TElementoGPS::TimerBeat() {
    MainThreadOnly();
    if (elems_.empty()) return;
    const double limit = Clock() - 30000;
    std::vector<TElemToDelete> outside;  // a destructor may push others
    // Ticks ascend, so the first one too young ends the search; a blocked one is passed over until
    // a later beat. Pushed at 100000, an element stays at 130000 and can go at 130001.
    for (auto i = elems_.begin(); i != elems_.end() && i->tick < limit;) {
        if (TThreadBlockElem::IsBlocked(*i->elemento)) {
            ++i;
            continue;
        }
        outside.push_back(std::move(*i));
        i = elems_.erase(i);
    }
}
