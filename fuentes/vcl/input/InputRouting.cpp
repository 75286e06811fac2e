/*
 * Turns the toolkit's mouse, key, focus, size and menu events into the events that a control's
 * handlers get. CreaEvento_WX connects a kind on first demand; from then on a method of TVCLEvtH
 * finds the control and calls DoEvent, directly or through a DoOn method that fills the
 * parameters. The press is remembered in last_shift_, press_ and menu_asked_, and the release
 * reads them to tell a click or a context menu. Since a handler may delete its control, code that
 * needs the control after DoEvent first checks a weak reference to the window.
 */
#include "vcl/input/InputRouting.h"

#include <gtk/gtk.h>
#include <wx/textctrl.h>

#include "vcl/controls/PopupMenus.h"
#include "vcl/forms/Forms.h"

namespace {

TControl* captured = nullptr;

// Compared with the square of the distance: a move by 10 and 12 gives 244 and is a click, one by
// 12 and 12 gives 288 and is not.
constexpr int kClickDistance2 = 255;  // a click may move by less than 16 pixels
constexpr int kWheelStep = 120;

// The keys that handlers know by other numbers than the toolkit's.
int KeyCode(int key) {
    switch (key) {
        case WXK_PAGEUP:
        case WXK_NUMPAD_PAGEUP:
            return 33;
        case WXK_PAGEDOWN:
        case WXK_NUMPAD_PAGEDOWN:
            return 34;
        case WXK_END:
        case WXK_NUMPAD_END:
            return 35;
        case WXK_HOME:
        case WXK_NUMPAD_HOME:
            return 36;
        case WXK_LEFT:
        case WXK_NUMPAD_LEFT:
            return 37;
        case WXK_UP:
        case WXK_NUMPAD_UP:
            return 38;
        case WXK_RIGHT:
        case WXK_NUMPAD_RIGHT:
            return 39;
        case WXK_DOWN:
        case WXK_NUMPAD_DOWN:
            return 40;
        case WXK_NUMPAD_ENTER:
            return WXK_RETURN;
        default:  // signs with the number of one of these, or of Delete, are none of them
            // For example '%' has the number 37, which handlers take for the left arrow, and '.'
            // has 46, which is Delete to them.
            return (key >= '!' && key <= '(') || key == '.' ? 0 : key;
    }
}

// Whose event it is: it may come from a part of the control, such as the cells of a grid.
TControl* ControlOf(const wxEvent& e) {
    auto* window = dynamic_cast<wxWindow*>(e.GetEventObject());
    while (window && !dynamic_cast<TControl*>(window)) window = window->GetParent();
    return dynamic_cast<TControl*>(window);
}

unsigned Modifiers(const wxKeyboardState& e) {
    return (e.ControlDown() || e.MetaDown() ? TShiftState::Ctrl : 0u) |
           (e.AltDown() ? TShiftState::Alt : 0u) | (e.ShiftDown() ? TShiftState::Shift : 0u);
}

}  // namespace

void TShiftState::LeeMouseEvent(const wxMouseEvent& e) {
    // LeftDown and its like ask what the event is, not whether the button is held, so only a press
    // sets a button bit; a release or a move gives just the modifiers.
    flags = Modifiers(e) | (e.LeftDown() ? Left : 0u) | (e.RightDown() ? Right : 0u) |
            (e.MiddleDown() ? Middle : 0u);
}

void TShiftState::LeeKeyEvent(const wxKeyEvent& e) { flags = Modifiers(e); }

TMouseButton TShiftState::Get_TMouseButton() const {
    return flags & Left ? MouseLeft : flags & Right ? MouseRight : flags & Middle ? MouseMiddle : MouseLeft;
}

void SetCaptureControl(TControl* control) {
    if (control && (!control->Window() || control == captured)) return;
    // The old capture goes before the new one is taken. ReleaseMouse may only be called on a
    // window that has the capture, which the toolkit can have ended by itself.
    if (wxWindow* w = captured ? captured->Window() : nullptr; w && w->HasCapture()) w->ReleaseMouse();
    captured = control;
    if (control) control->Window()->CaptureMouse();
}

TControl* GetCaptureControl() { return captured; }

bool CtrlHeld() {
    GdkModifierType held;
    return gtk_get_current_event_state(&held) && held & GDK_CONTROL_MASK;
}

// Connecting.

wxWindow* TControl::cevh() {
    if (!handler_) handler_ = std::make_unique<TVCLEvtH>();
    return Window();
}

bool TControl::IsBound(eTipoEventos kind) {
    // Not a plain question: it marks the kind as bound, so a caller that gets false has to bind it
    // at once.
    const bool was = bound_[kind];
    bound_.set(kind);
    return was;
}

bool TControl::CreaEvento_WX(eTipoEventos kind) {
    wxWindow* w = cevh();
    switch (kind) {
        case eOnStartDrag:
        case eOnEndDrag:
        case eOnPostExecute:
            // These have no toolkit event to bind; BeginDrag, for one, raises the end of a drag
            // itself.
            return true;
        case eOnDragOver:
        case eOnDragDrop:
            return w && CreateDropTarget();
        default:
            break;
    }
    if (!w) return false;
    // A click is told by where and how the button was pressed.
    if (kind == eOnMouseUp && !IsBound(eOnMouseDown)) handler_->BindEvent(*w, eOnMouseDown);
    // A second binding of a kind would call the handlers twice for each event. The bit is set only
    // after success.
    if (!bound_[kind]) {
        if (!handler_->BindEvent(*w, kind)) return false;
        bound_.set(kind);
    }
    return kind != eOnMoved;
}

bool TControl::TVCLEvtH::BindEvent(wxWindow& w, eTipoEventos kind) {
    switch (kind) {
        case eOnDblClick:
            w.Bind(wxEVT_LEFT_DCLICK, &TVCLEvtH::OnDblClick, this);
            return true;
        case eOnEnter:
            w.Bind(wxEVT_SET_FOCUS, &TVCLEvtH::OnEnter, this);
            return true;
        case eOnExit:
            w.Bind(wxEVT_KILL_FOCUS, &TVCLEvtH::OnExit, this);
            return true;
        case eOnResize:
            w.Bind(wxEVT_SIZE, &TVCLEvtH::OnResize, this);
            return true;
        case eOnContextPopup:
            w.Bind(wxEVT_CONTEXT_MENU, &TVCLEvtH::OnContextMenu, this);
            return true;
        case eOnMouseEnter:
            w.Bind(wxEVT_ENTER_WINDOW, &TVCLEvtH::OnMouseEnter, this);
            return true;
        case eOnMouseLeave:
            w.Bind(wxEVT_LEAVE_WINDOW, &TVCLEvtH::OnMouseLeave, this);
            return true;
        case eOnMouseMove:
            w.Bind(wxEVT_MOTION, &TVCLEvtH::OnMouseMove, this);
            return true;
        case eOnMouseDown:
            for (const auto& type : {wxEVT_LEFT_DOWN, wxEVT_RIGHT_DOWN, wxEVT_MIDDLE_DOWN})
                w.Bind(type, &TVCLEvtH::OnMouseDown, this);
            // The toolkit demands that a window which captures the mouse handles the loss of it.
            w.Bind(wxEVT_MOUSE_CAPTURE_LOST, &TVCLEvtH::OnMouseCaptureLost, this);
            return true;
        case eOnMouseUp:
            for (const auto& type : {wxEVT_LEFT_UP, wxEVT_RIGHT_UP, wxEVT_MIDDLE_UP})
                w.Bind(type, &TVCLEvtH::OnMouseUp, this);
            return true;
        case eOnMouseWheel:
            w.Bind(wxEVT_MOUSEWHEEL, &TVCLEvtH::OnMouseWheel, this);
            return true;
        case eOnKeyDown:
            w.Bind(wxEVT_KEY_DOWN, &TVCLEvtH::OnKeyDown, this);
            return true;
        case eOnKeyUp:
            w.Bind(wxEVT_KEY_UP, &TVCLEvtH::OnKeyUp, this);
            return true;
        case eOnMoved:
            w.Bind(wxEVT_MOVE, &TVCLEvtH::OnMoveW, this);
            return true;
        // A click ends here too: no event is bound for it, DoOnMouseUp makes it out of press and
        // release.
        default:
            return false;
    }
}

// The toolkit's events. A handler may delete its control: then the toolkit must not go on with the event.

template <class Event>
void TControl::TVCLEvtH::PassOn(Event& e, eTipoEventos kind, void (*action)(TControl&, Event&)) {
    TControl* control = ControlOf(e);
    if (!control) return e.Skip();
    // Asked before the action, because afterwards the control may be gone.
    const bool goes_on = control->PassesToToolkit(kind);
    const wxWeakRef<wxWindow> window = control->window_;
    action(*control, e);
    // Skip lets the toolkit go on with its own handling, which needs the window alive.
    e.Skip(goes_on && window);
}

void TControl::TVCLEvtH::OnMouseDown(wxMouseEvent& e) {
    clicks_ = Pressed;
    PassOn<wxMouseEvent>(e, eOnMouseDown, [](TControl& c, wxMouseEvent& e) { c.DoOnMouseDown(e); });
}

void TControl::TVCLEvtH::OnMouseUp(wxMouseEvent& e) {
    // After a double click the release runs an empty action, so it gives neither eOnMouseUp nor a
    // second click, and the state is Idle again.
    const bool click = std::exchange(clicks_, Idle) != DoubleClicked;
    PassOn<wxMouseEvent>(
        e, eOnMouseUp,
        click ? [](TControl& c, wxMouseEvent& e) { c.DoOnMouseUp(e); } : [](TControl&, wxMouseEvent&) {});
}

void TControl::TVCLEvtH::OnDblClick(wxMouseEvent& e) {
    clicks_ = DoubleClicked;
    PassOn<wxMouseEvent>(e, eOnDblClick, [](TControl& c, wxMouseEvent&) { c.DoEvent(eOnDblClick); });
}

void TControl::TVCLEvtH::OnMouseMove(wxMouseEvent& e) {
    PassOn<wxMouseEvent>(e, eOnMouseMove, [](TControl& c, wxMouseEvent& e) { c.DoOnMouseMove(e); });
}

void TControl::TVCLEvtH::OnMouseWheel(wxMouseEvent& e) {
    PassOn<wxMouseEvent>(e, eOnMouseWheel, [](TControl& c, wxMouseEvent& e) { c.DoOnMouseWheel(e); });
}

void TControl::TVCLEvtH::OnMouseEnter(wxMouseEvent& e) {
    PassOn<wxMouseEvent>(e, eOnMouseEnter, [](TControl& c, wxMouseEvent&) { c.DoEvent(eOnMouseEnter); });
}

void TControl::TVCLEvtH::OnMouseLeave(wxMouseEvent& e) {
    PassOn<wxMouseEvent>(e, eOnMouseLeave, [](TControl& c, wxMouseEvent&) { c.DoEvent(eOnMouseLeave); });
}

// The capture is gone already, so it is only forgotten, not released.
void TControl::TVCLEvtH::OnMouseCaptureLost(wxMouseCaptureLostEvent&) { captured = nullptr; }

void TControl::TVCLEvtH::OnEnter(wxFocusEvent& e) {
    PassOn<wxFocusEvent>(e, eOnEnter, [](TControl& c, wxFocusEvent&) { c.DoEvent(eOnEnter); });
}

void TControl::TVCLEvtH::OnExit(wxFocusEvent& e) {
    PassOn<wxFocusEvent>(e, eOnExit, [](TControl& c, wxFocusEvent& e) { c.DoOnExit(e); });
}

void TControl::TVCLEvtH::OnResize(wxSizeEvent& e) {
    PassOn<wxSizeEvent>(e, eOnResize, [](TControl& c, wxSizeEvent& e) { c.DoOnResize(e); });
}

void TControl::TVCLEvtH::OnMoveW(wxMoveEvent& e) {
    PassOn<wxMoveEvent>(e, eOnMoved, [](TControl& c, wxMoveEvent& e) { c.DoOnMove(e); });
}

void TControl::TVCLEvtH::OnContextMenu(wxContextMenuEvent& e) {
    // Without Skip the event doesn't climb to the parent, whose menu could open as well.
    if (TControl* control = ControlOf(e))
        control->DoOnContextMenu(e);
    else
        e.Skip();
}

void TControl::TVCLEvtH::OnKeyDown(wxKeyEvent& e) {
    if (TControl* control = ControlOf(e))
        control->DoOnKeyDown(e);
    else
        e.Skip();
}

void TControl::TVCLEvtH::OnKeyUp(wxKeyEvent& e) {
    PassOn<wxKeyEvent>(e, eOnKeyUp, [](TControl& c, wxKeyEvent& e) { c.DoOnKeyUp(e); });
}

// What the control makes of them.

void TControl::DoOnMouseDown(wxMouseEvent& e) {
    last_shift_.LeeMouseEvent(e);
    press_ = {e.GetX(), e.GetY()};
    // Cleared before the handler runs; a context menu asked for during this press sets it again.
    menu_asked_ = false;
    TwxvclEventParams p;
    p.X = e.GetX() * PointsPerUnit(), p.Y = e.GetY() * PointsPerUnit();
    p.Shift = last_shift_;
    DoEvent(eOnMouseDown, nullptr, &p);
}

void TControl::DoOnMouseMove(wxMouseEvent& e) {
    TwxvclEventParams p;
    p.X = e.GetX() * PointsPerUnit(), p.Y = e.GetY() * PointsPerUnit();
    // The state of the last press, as the move event itself sets no button bit; so a handler sees
    // the button while dragging.
    p.Shift = last_shift_;
    DoEvent(eOnMouseMove, nullptr, &p);
}

void TControl::DoOnMouseUp(wxMouseEvent& e) {
    // Saved first, since the release overwrites last_shift_ with a state that has no button in it.
    const TShiftState pressed = last_shift_;
    const TPointIG point(e.GetX(), e.GetY());
    last_shift_.LeeMouseEvent(e);
    TwxvclEventParams p;
    p.X = point.x * PointsPerUnit(), p.Y = point.y * PointsPerUnit();
    p.Shift = pressed;
    const wxWeakRef<wxWindow> window = window_;
    DoEvent(eOnMouseUp, nullptr, &p);
    if (!window || Distancia2(point, press_) > kClickDistance2) return;
    if (pressed & TShiftState::Right) {
        if (menu_asked_) return;  // the toolkit did when the button went down
        wxContextMenuEvent menu(wxEVT_CONTEXT_MENU, window->GetId(), window->ClientToScreen(e.GetPosition()));
        menu.SetEventObject(window.get());
        DoOnContextMenu(menu);
    } else if (!bound_[eOnClick]) {  // else the toolkit's control tells its clicks
        DoEvent(eOnClick);
    }
}

void TControl::DoOnMouseWheel(wxMouseEvent& e) {
    TwxvclEventParams p;
    const wxPoint screen = window_->ClientToScreen(e.GetPosition());
    p.X = screen.x, p.Y = screen.y;
    const int turn = e.GetWheelRotation();
    // Fine wheels turn by less than a step: 30 counts as 120 and -30 as -120, while 240 stays.
    p.WheelRotation = std::abs(turn) >= kWheelStep ? turn : turn > 0 ? kWheelStep : -kWheelStep;
    DoEvent(eOnMouseWheel, nullptr, &p);
}

void TControl::DoOnKeyDown(wxKeyEvent& e) {
    TwxvclEventParams p;
    // Handlers can change p.Key, and zero means that they took the key; the copy tells that from a
    // key that had no code to begin with.
    const unsigned short pressed = p.Key = static_cast<unsigned short>(KeyCode(e.GetKeyCode()));
    p.Shift.LeeKeyEvent(e);
    const wxWeakRef<wxWindow> window = window_;
    const bool handled = DoEvent(eOnKeyDown, nullptr, &p);
    if (!window) return;
    const bool taken = pressed && !p.Key;  // Cyrillic and Greek letters have no code
    // Where a handler waits for Enter, it must not press the dialog's OK button too.
    const auto* line = dynamic_cast<wxTextCtrl*>(window.get());
    const bool enter = p.Key == WXK_RETURN && handled && line && line->IsSingleLine();
    // If a handler sets the Down arrow's 40 to 0, there is no Skip and the caret stays where it
    // is.
    e.Skip(!taken && !enter);
}

void TControl::DoOnKeyUp(wxKeyEvent& e) {
    TwxvclEventParams p;
    // The raw code doesn't go through KeyCode, so it need not equal the number that the press
    // gave.
    p.Key = static_cast<unsigned short>(e.GetRawKeyCode());
    p.Shift.LeeKeyEvent(e);
    DoEvent(eOnKeyUp, nullptr, &p);
}

void TControl::DoOnContextMenu(wxContextMenuEvent& e) {
    // Set before anything can return, so that the release of the button doesn't open the menu
    // again.
    menu_asked_ = true;
    const wxSize size = window_->GetClientSize();
    const wxPoint at = e.GetPosition() == wxDefaultPosition  // asked for with the keyboard
                           ? wxPoint(size.x / 2, size.y / 2)
                           : window_->ScreenToClient(e.GetPosition());
    TwxvclEventParams p;
    p.MousePos = {at.x * PointsPerUnit(), at.y * PointsPerUnit()};
    const wxWeakRef<wxWindow> window = window_;
    if (DoEvent(eOnContextPopup, nullptr, &p) && p.Handled) return;
    if (!window) return;
    TPopupMenu* menu = PopupMenu;
    // The menu set on the control comes first; the name from the description is looked up only if
    // there is none.
    if (!menu && FormVCL && DfmData.PopupMenu.strlen()) menu = FormVCL->BuscaPopupMenu(DfmData.PopupMenu);
    if (!menu) return;
    // Otherwise later moves would go on reporting the right button as pressed.
    last_shift_ = {};  // the menu gets the release
    menu->SetOverWindow(window.get());
    menu->Popup(at.x, at.y);
}

void TControl::DoOnExit(wxFocusEvent&) { DoEvent(eOnExit); }
// RelayoutVCL calls this directly as well, after placing a child.
void TControl::DoOnResize(wxSizeEvent&) { DoEvent(eOnResize); }
void TControl::DoOnMove(wxMoveEvent&) { DoEvent(eOnMoved); }
