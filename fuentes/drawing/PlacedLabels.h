#pragma once
#include <vector>

#include "geo/plane/TRectIG.h"

// The rectangles of the texts that a painting has placed so far. A text that touches one of them is left out.
class DcLabels {
public:
    static constexpr int kMaxLabels = 5001;  // then no text is placed any more

    bool Inserta(const TRectIG& rect);  // false: there is no room for it
    void Vacia();
    int Numero() const { return int(rects_.size()); }
    const TRectIG& operator[](int i) const { return rects_[size_t(i)]; }

private:
    struct Entry {
        int rect, next;
    };

    std::vector<TRectIG> rects_;
    // The screen in coarse squares: each has a list of what touches it, shared with squares far away.
    std::vector<int> first_;
    std::vector<Entry> entries_;
    std::vector<int> large_;  // in no list: they would be in too many
};
