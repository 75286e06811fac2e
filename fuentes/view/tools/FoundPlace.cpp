#include "view/tools/FoundPlace.h"

#include "canvas/PlainGround.h"
#include "view/tools/TextBox.h"

void FoundPlace::Paint(IDCcoord& dc) const {
    constexpr int kRadius = 7, kRim = 2, kTextAbove = 24;
    TPointIG p;
    if (!Shown() || !dc.cvar(ShownOverGround(dc, place_, true), p)) return;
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
