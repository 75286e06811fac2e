/*
 * Paints a round mark with a name at one kept place, and tells whether a clicked position falls on
 * that mark. Both work in pixels and share the radius and rim, so the area that answers a click is
 * the one that is painted.
 */
#include "view/tools/FoundPlace.h"

#include "canvas/PlainGround.h"
#include "view/tools/TextBox.h"

namespace {
constexpr int kRadius = 7, kRim = 2;
}

void FoundPlace::Paint(IDCcoord& dc) const {
    constexpr int kTextAbove = 24;
    TPointIG p;
    if (!Shown() || !dc.cvar(ShownOverGround(dc, place_, true), p)) return;
    // Put aside for the mark only; the name is painted with it restored.
    const TColorIG avoided = std::exchange(dc.avoid_color, kNoColour);
    for (const auto& [colour, radius] :
         {std::pair(TColoresIG::White, kRadius + kRim), {TColoresIG::LtRed, kRadius}}) {
        dc.SetPen(colour);
        dc.SetBrush(colour);
        dc.CircleSolid(p, float(radius) * dc.screen_scale, true);
    }
    dc.avoid_color = avoided;
    if (name_.strlen())
        PaintTextBox(dc, {p.x, p.y - int(kTextAbove * dc.screen_scale)}, name_, TColoresIG::Black);
}

const TPuntoCoord* FoundPlace::Under(const IDCcoord& dc, const TPuntoCoord& clicked) const {
    TPointIG mark, p;
    const bool isSeen = Shown() && dc.cvar(place_, mark) && dc.cvar(clicked, p);
    // The rim counts too: 7 + 2 = 9 pixels at a screen scale of 1, and 18 at 2.
    return isSeen && distancia(mark.vec2D(), p.vec2D()) <= float(kRadius + kRim) * dc.screen_scale ? &place_
                                                                                                   : nullptr;
}
