#pragma once
#include <deque>

#include "geo/positions/TPuntoCoord.h"

// The views that "previous view" comes back to; the oldest are forgotten. Scales are pixels per metre.
class TPilaZoomsPrevios {
public:
    void Empila(const TPuntoCoord& centre, float scale) {
        if (views_.size() >= kMost) views_.pop_front();
        views_.push_back({centre, scale});
    }
    bool Desenpila(TPuntoCoord& centre, float& scale) {  // false: there is none
        if (views_.empty()) return false;
        centre = views_.back().centre;
        scale = views_.back().scale;
        views_.pop_back();
        return true;
    }
    int Numero() const { return int(views_.size()); }

private:
    static constexpr size_t kMost = 101;
    struct TVistaZoomPrevio {
        TPuntoCoord centre;
        float scale;
    };
    std::deque<TVistaZoomPrevio> views_;
};
