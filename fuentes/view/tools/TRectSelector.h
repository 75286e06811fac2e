#pragma once
#include <array>

#include "base/DString.h"
#include "geo/plane/TPointIG.h"
#include "geo/plane/TRectIGd.h"
#include "geo/projections/TProyeccion.h"

class IDCcoord;

// A rectangle in a projection, whose corners and edges the user drags within limits. Its label tells its
// area, and what that costs. Until Init it is neither seen nor hit.
class TRectSelector {
public:
    // `factor` times the square kilometres is shown, with `unit` behind it.
    void Init(const TRectIGd& limits, const TRectIGd& rectangle, const TProyeccion& projection, double factor,
              const char* unit);
    void End() { shown_ = false; }
    bool Shown() const { return shown_; }
    const TRectIGd& Rectangle() const { return rectangle_; }

    // 1 to 4: the corners, clockwise from the top left; 5 to 8: the edges, from the top one; -1: none.
    int PuntoEnBorde(IDCcoord& dc, const TPointIG& mouse) const;
    // True: the event was the selector's.
    bool LButtonDown(IDCcoord& dc, const TPointIG& mouse);
    bool MouseMove(IDCcoord& dc, const TPointIG& mouse, bool held);
    bool LButtonUp();

    void Pinta(IDCcoord& dc) const;
    DString Label() const;

private:
    std::array<TPointIG, 4> Corners(IDCcoord& dc) const;

    bool shown_ = false;
    TProyeccion projection_;
    TRectIGd limits_, rectangle_;
    double factor_ = 0;
    DString unit_;
    int dragged_ = -1;
};
