#pragma once
#include <vector>

#include "geo/RectIG.h"

// The rectangles of the texts that a painting has placed so far. Texts that touch one of them are left out.
class TEtiquetasIDC {
public:
    static constexpr int max_etiquetas = 5000;  // one more is kept, then no text is placed

    bool Inserta(const TRectIG& rect);  // false: there is no room for it
    void Vacia();
    int Numero() const { return int(rects_.size()); }
    const TRectIG& operator[](int i) const { return rects_[size_t(i)]; }

private:
    std::vector<TRectIG> rects_;
};
