#pragma once
#include <deque>
#include <optional>

#include "geo/positions/TPuntoCoord.h"

// The views that "previous view" comes back to; the oldest are forgotten.
class TPilaZoomsPrevios {
public:
    struct TVistaZoomPrevio {
        TPuntoCoord centre;
        float scale;    // pixels per metre
        float heading;  // radians
        int mode;       // a ViewMode
    };

    void Empila(const TVistaZoomPrevio& view) {
        if (views_.size() >= kMost) views_.pop_front();
        views_.push_back(view);
    }
    std::optional<TVistaZoomPrevio> Desenpila() {
        if (views_.empty()) return std::nullopt;
        const TVistaZoomPrevio last = views_.back();
        views_.pop_back();
        return last;
    }
    int Numero() const { return int(views_.size()); }

private:
    static constexpr size_t kMost = 101;
    std::deque<TVistaZoomPrevio> views_;
};
