#pragma once
#include <map>

#include "elements/TElementoGPS.h"
#include "elements/lifetime/RefElemento.h"

// An element that stands for something outside the document, for panels that only know elements. It is made
// with `new` at its first use; the program deletes them all at its end. Its parent is the element that it was
// last shown for, which isn't told when it goes.
class TElementoGPS_Singleton : public TElementoGPS {
public:
    TElementoGPS_Singleton();
    ~TElementoGPS_Singleton() override;
};

void Singletons_DeleteAll();
bool Singletons_Verifica_Objeto(const TElementoGPS* e);  // it is one, or lies inside one

// Those that one window shows, one for each of its fields: another window may show a position of its own at
// the same time, and a measured line has two. They go with the window.
class StandIns {
public:
    StandIns() = default;
    StandIns(const StandIns&) = delete;
    ~StandIns();

    TElementoGPS* Of(TElementoGPS& e, TEnumCampo field);  // what e shows in the field; null: a value only

    // For who answers that: the one to show, which it makes if there is none yet. Whoever asks outside of a
    // window gets the one in `common`.
    static RefElemento& Asked(RefElemento& common) { return asked_ ? *asked_ : common; }

private:
    std::map<TEnumCampo, RefElemento> shown_;
    static inline RefElemento* asked_ = nullptr;
};
