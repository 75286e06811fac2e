#pragma once
#include <wx/event.h>

#include "vcl/TControl.h"

// Leads the mouse, key, focus, size and context-menu events of a control's window to the control.
// Connected, never pushed: window and handler may go in any order.
class TControl::TVCLEvtH : public wxEvtHandler {
public:
    bool BindEvent(wxWindow& window, eTipoEventos kind);  // false for a kind that isn't of this sort

private:
    template <class Event>
    void PassOn(Event& e, eTipoEventos kind, void (*action)(TControl&, Event&));

    void OnMouseDown(wxMouseEvent& e);
    void OnMouseUp(wxMouseEvent& e);
    void OnDblClick(wxMouseEvent& e);
    void OnMouseMove(wxMouseEvent& e);
    void OnMouseWheel(wxMouseEvent& e);
    void OnMouseEnter(wxMouseEvent& e);
    void OnMouseLeave(wxMouseEvent& e);
    void OnMouseCaptureLost(wxMouseCaptureLostEvent& e);
    void OnEnter(wxFocusEvent& e);
    void OnExit(wxFocusEvent& e);
    void OnResize(wxSizeEvent& e);
    void OnMoveW(wxMoveEvent& e);
    void OnContextMenu(wxContextMenuEvent& e);
    void OnKeyDown(wxKeyEvent& e);
    void OnKeyUp(wxKeyEvent& e);

    // What the last button event was: the release after a double click is no click of its own.
    enum { Idle, Pressed, DoubleClicked } clicks_ = Idle;
};
