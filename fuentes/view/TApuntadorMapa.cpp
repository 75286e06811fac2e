/*
 * Turns a pixel into a place on the earth and paints a cross there, so the cross stays with the
 * place when the map moves.
 */
#include "view/TApuntadorMapa.h"

#include "canvas/IDCcoord.h"

bool TApuntadorMapa::Posicionate(const TPointIG& pixel, const IDCcoord& dc) {
    return shown_ = dc.cvar_inv(pixel, place_);
}

void TApuntadorMapa::Pinta(IDCcoord& dc) const {
    constexpr int kArm = 10;
    TPointIG p;
    if (!shown_ || !dc.cvar(place_, p)) return;
    dc.SetPen(TColoresIG::Black);
    dc.Line(p.x - kArm, p.y, p.x + kArm, p.y);
    dc.Line(p.x, p.y - kArm, p.x, p.y + kArm);
}
