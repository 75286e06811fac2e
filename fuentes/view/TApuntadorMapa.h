#pragma once
#include "geo/positions/TPuntoCoord.h"

class IDCcoord;

// A small cross on the map, at the place that a menu or a question is about.
class TApuntadorMapa {
public:
    void Posicionate(const TPuntoCoord& place) { place_ = place, shown_ = true; }
    // false: it is no place, and nothing is shown
    bool Posicionate(const TPointIG& pixel, const IDCcoord& dc);
    void Escondete() { shown_ = false; }
    void Pinta(IDCcoord& dc) const;

private:
    TPuntoCoord place_;
    bool shown_ = false;
};
