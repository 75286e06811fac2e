#pragma once
#include <optional>

#include "geo/plane/TRectIG.h"

class IDC;
class TDibIG;

// The point that the user has marked on a photo, in pixels of the upright picture. `screen` is where that is
// drawn.
class TFotoMark {
public:
    // reads its size and its mark, and keeps nothing of it; may be null
    void SetImage(const TDibIG* picture);
    bool Present() const { return mark_.has_value(); }

    // False: the point lies outside.
    bool ImageToScreen(const TRectIG& screen, TPointIG& point) const;
    bool ScreenToImage(const TRectIG& screen, TPointIG& point) const;
    void Pinta_Marca_Foto(IDC& dc, const TRectIG& screen) const;

private:
    TRectIG picture_;
    std::optional<TPointIG> mark_;
};
