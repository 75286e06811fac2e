/*
 * Numbers the states lazily: ContentTouched only sets a flag, and the next look at the element
 * draws a new number from All.last. The other functions go through Look, which brings the record
 * up to date before they read or overwrite it. The table is shared under All.mutex, while
 * Untouched counts the records that a touch would still alter, so that ContentTouched needn't lock
 * when there are none.
 */
#include "elements/undo/ContentStates.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <unordered_map>

#include "base/threads/MainThread.h"
#include "elements/TElementoGPS.h"
#include "elements/lifetime/ElementLinks.h"

namespace {

struct Known {
    ElementNumber number = 0;  // another one's: the element had the place in memory before
    ContentState state = 0, saved = 0;
    bool changed = false, touched = true;  // touched: since it was looked at
};

constexpr size_t kWorthTidying = 1000;

// Never destroyed: elements are changed until the very end.
struct States {
    std::mutex mutex;
    std::unordered_map<const TElementoGPS*, Known> known;
    ContentState last = 0;
    size_t tidyAt = kWorthTidying;
};
States& All = *new States;
constinit std::atomic<int> Untouched = 0;  // of the known; without any there is nothing to note

void Touch(Known& known) {
    if (!std::exchange(known.touched, true)) Untouched--;
}

void Tidy() {
    if (All.known.size() < All.tidyAt) return;
    std::erase_if(All.known, [](const auto& entry) {
        const bool gone = NumberedElement(entry.second.number) != entry.first;
        if (gone && !entry.second.touched) Untouched--;
        return gone;
    });
    // With 1500 records left, the next tidying waits for 3000.
    All.tidyAt = std::max(2 * All.known.size(), kWorthTidying);
}

Known& Look(TElementoGPS& e) {
    MainThreadOnly();
    const ElementNumber number = NumberOfElement(&e);
    Tidy();
    Known& known = All.known[&e];
    const bool changed = e.bits.modificado;
    // Before the record is replaced below, or Untouched would go on counting the old one.
    if (known.number != number || known.changed != changed) Touch(known);
    if (known.number != number) known = {number};
    if (std::exchange(known.touched, false)) Untouched++, known.state = ++All.last;
    known.changed = changed;
    if (!changed) known.saved = known.state;
    return known;
}

}  // namespace

void ContentTouched(const TElementoGPS& e) {
    if (!Untouched) return;
    const std::lock_guard lock(All.mutex);
    if (const auto known = All.known.find(&e); known != All.known.end()) Touch(known->second);
}

ContentState StateOf(TElementoGPS& e) {
    const std::lock_guard lock(All.mutex);
    return Look(e).state;
}

ContentStates StatesOf(TElementoGPS& e) {
    const std::lock_guard lock(All.mutex);
    const Known& known = Look(e);
    return {known.state, known.saved};
}

void Inherit(TElementoGPS& e, const ContentStates& states) {
    const std::lock_guard lock(All.mutex);
    Known& known = Look(e);
    known.state = states.now, known.saved = states.saved;
}

void BackTo(TElementoGPS& e, ContentState state) {
    const std::lock_guard lock(All.mutex);
    Known& known = Look(e);
    if (!known.changed) return;  // it has just been saved as it is
    // Look has used up the touch that undoing caused; otherwise the next look would replace this
    // number by a new one.
    known.state = state;
    if (state == known.saved) e.bits.modificado = known.changed = false;
}
