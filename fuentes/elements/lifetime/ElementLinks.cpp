/*
 * Keeps, outside the elements themselves, their numbers and the pairs they form. One table leads
 * from an element to its record, the other from a number back to its element, and both must change
 * together. A pair stands in the records of both partners. A record exists only while it holds a
 * number or a partner, and `bits.isLinked` tells whether there is one.
 */
#include "elements/lifetime/ElementLinks.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/threads/MainThread.h"
#include "elements/TElementoGPS.h"
#include "elements/lifetime/TTablaLinksElemGPS.h"

namespace {

// What is known of an element to which somebody keeps a pointer.
struct LinkRecord {
    ElementNumber number = 0;
    TElementoGPS* partner = nullptr;    // the first one it was linked with
    std::vector<TElementoGPS*> others;  // the later ones, in that order

    bool Has(const TElementoGPS* e) const {
        return partner == e || std::find(others.begin(), others.end(), e) != others.end();
    }
    void Add(TElementoGPS* e) {
        if (partner)
            others.push_back(e);
        else
            partner = e;
    }
    // Keeps `partner` the oldest that is left: with partner A and others B, C, removing A gives
    // partner B and others C.
    void Remove(const TElementoGPS* e) {
        if (partner != e)
            std::erase(others, e);
        else if (others.empty())
            partner = nullptr;
        else {
            partner = others.front();
            others.erase(others.begin());
        }
    }
};

struct ElementLinks {
    std::unordered_map<const TElementoGPS*, LinkRecord> records;
    std::unordered_map<ElementNumber, TElementoGPS*> elements;
    ElementNumber last = 0;
};

// Never destroyed: elements are deleted until the very end.
ElementLinks& Links = *new ElementLinks;

// Creates the record if there is none, so the caller must put a number or a partner in it at once.
LinkRecord& RecordOf(TElementoGPS* e) {
    e->bits.isLinked = true;
    return Links.records[e];
}

using RecordPlace = decltype(Links.records)::iterator;

// Call it after taking anything out of a record. The iterator is invalid afterwards if the record
// went.
void DropIfEmpty(RecordPlace f, TElementoGPS& e) {
    if (f->second.number || f->second.partner) return;
    Links.records.erase(f);
    e.bits.isLinked = false;
}

}  // namespace

ElementNumber NumberOfElement(TElementoGPS* e) {
    if (!e) return 0;
    MainThreadOnly();
    ElementNumber& n = RecordOf(e).number;
    if (!n) {
        // Counts up before use, so the first number is 1 and 0 stays free for "none".
        n = ++Links.last;
        Links.elements[n] = e;
    }
    return n;
}

TElementoGPS* NumberedElement(ElementNumber n) {
    if (!n) return nullptr;
    MainThreadOnly();
    const auto e = Links.elements.find(n);
    return e == Links.elements.end() ? nullptr : e->second;
}

bool HasNumber(const TElementoGPS* e) {
    MainThreadOnly();
    // The pointer serves only as a key and is never followed, which is why a stale one does no
    // harm here.
    const auto known = Links.records.find(e);
    return known != Links.records.end() && known->second.number;
}

// The old holder keeps its pairs and loses only the number. If e had number 7 and gets 3, 7 finds
// nothing from then on and 3 finds e.
void PassNumber(ElementNumber n, TElementoGPS& e) {
    TElementoGPS* old = NumberedElement(n);
    if (!n || old == &e) return;
    if (old) {
        const auto f = Links.records.find(old);
        f->second.number = 0;
        DropIfEmpty(f, *old);
    }
    ElementNumber& itsOwn = RecordOf(&e).number;
    if (itsOwn) Links.elements.erase(itsOwn);
    itsOwn = n;
    Links.elements[n] = &e;
}

// Moves the record itself to the new key, then corrects every place that names the old address.
// `to` must not have a record yet, because insert would leave that one in place and drop the moved
// one.
void MoveLinks(TElementoGPS& from, TElementoGPS& to) noexcept {
    MainThreadOnly();
    auto f = Links.records.extract(&from);
    from.bits.isLinked = false;
    if (!f) return;
    LinkRecord& record = f.mapped();
    if (record.number) Links.elements[record.number] = &to;
    const auto change = [&](TElementoGPS*& e) {
        if (e == &from) e = &to;
    };
    const auto tell = [&](TElementoGPS*& other) {
        change(other);
        // An element paired with itself: its record is out of the table just now, and the lookup
        // below would create an empty one.
        if (other == &to) return;
        LinkRecord& theirs = Links.records[other];
        change(theirs.partner);
        for (TElementoGPS*& e : theirs.others) change(e);
    };
    if (record.partner) tell(record.partner);
    for (TElementoGPS*& e : record.others) tell(e);
    f.key() = &to;
    Links.records.insert(std::move(f));
    to.bits.isLinked = true;
}

void ForgetLinks(TElementoGPS& e) {
    MainThreadOnly();
    const auto f = Links.records.find(&e);
    if (f == Links.records.end()) return;
    // The number goes first, so partners that are told below can no longer find the element by it.
    if (f->second.number) Links.elements.erase(std::exchange(f->second.number, 0));
    DropIfEmpty(f, e);
    TTablaLinksElemGPS::Deleted(&e);
}

// ---- Links

void TTablaLinksElemGPS::Linka(TElementoGPS* a, TElementoGPS* b) {
    if (!a || !b) return;
    MainThreadOnly();
    LinkRecord& theirs = RecordOf(a);
    // Looking on one side is enough, as pairs are entered on both. The reference stays good while
    // RecordOf(b) inserts, since an unordered_map doesn't move its entries.
    if (theirs.Has(b)) return;
    theirs.Add(b);
    if (a != b) RecordOf(b).Add(a);
}

void TTablaLinksElemGPS::Deleted(TElementoGPS* e) {
    if (!e->bits.isLinked) return;  // other threads have elements of their own
    MainThreadOnly();
    // The newest pair first. Each pair goes before its partner is told, who may unload, die or link others.
    for (;;) {
        // Looked up afresh in each round, because DesvinculaLink may have changed the table.
        const auto f = Links.records.find(e);
        if (f == Links.records.end() || !f->second.partner) return;
        LinkRecord& record = f->second;
        TElementoGPS* other = record.others.empty() ? record.partner : record.others.back();
        record.Remove(other);
        DropIfEmpty(f, *e);
        // A pair with itself was entered once and is already gone; there is nobody to tell.
        if (other == e) continue;
        const auto g = Links.records.find(other);
        g->second.Remove(e);
        DropIfEmpty(g, *other);
        other->DesvinculaLink(e);
    }
}

// After links with B and then C this gives B, and C once B is gone.
TElementoGPS* TTablaLinksElemGPS::GetOtro(const TElementoGPS* e) {
    MainThreadOnly();
    const auto f = Links.records.find(e);
    return f == Links.records.end() ? nullptr : f->second.partner;
}
