#include <wx/dnd.h>

#include "vcl/TControl.h"

// What a drag over a control tells the control.

namespace {
constexpr int nowhere = -1000;
TControl* Source_DnD = nullptr;  // whose drag is running; null: one from outside
}  // namespace

int TControl::OnDragOverW(int x, int y, int) {
    TwxvclEventParams p;
    p.Source = Source_DnD;
    p.X = x, p.Y = y;
    p.State = TDragState::Over;
    DoEvent(eOnDragOver, nullptr, &p);
    return p.Accept ? wxDragCopy : wxDragNone;
}

void TControl::OnDragLeaveW() {
    TwxvclEventParams p;
    p.Source = Source_DnD;
    p.X = p.Y = nowhere;
    p.State = TDragState::Leaves;
    DoEvent(eOnDragOver, nullptr, &p);
}

int TControl::OnDragDropW(int x, int y) {
    TwxvclEventParams p;
    p.Source = Source_DnD;
    p.X = x, p.Y = y;
    DoEvent(eOnDragDrop, nullptr, &p);
    return 0;
}

// TODO: the toolkit's drop target.
bool TControl::CreaDropTarget() { return true; }
