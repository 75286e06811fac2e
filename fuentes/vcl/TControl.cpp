/*
 * Ties a control to its toolkit window, which is usually made later than the control. Until
 * Created finds a handle, assigned values are kept in the property or in DfmData; afterwards they
 * act on the window. Assigning Parent leads from one state to the other: it enters the control in
 * the parent's list, calls Creat, then ApplyEarlier for the kept values, then sees to the layout.
 * A parent deletes the children in its list, so a control may be in one list at most.
 */
#include "vcl/TControl.h"

#include <wx/app.h>
#include <wx/cursor.h>
#include <wx/tooltip.h>

#include "base/Platform.h"
#include "files/Warning_VarnoGPS.h"
#include "vcl/forms/AutoLayout.h"
#include "vcl/forms/Forms.h"
#include "vcl/forms/Layout.h"
#include "vcl/input/InputRouting.h"
#include "vcl/toolkit/TopWindows.h"

namespace {

constexpr int kWarningNumber = 31001;

// The window, once the toolkit has made it.
wxWindow* Created(const TControl& control) {
    wxWindow* w = control.Window();
    return w && w->GetHandle() ? w : nullptr;
}

wxStockCursor Cursor_Toolkit(TCursor cursor) {
    switch (cursor) {
        case -3:
            return wxCURSOR_CROSS;
        case -4:
            return wxCURSOR_SIZEWE;
        case -5:
        case -11:
            return wxCURSOR_SIZENS;
        case -7:
            return wxCURSOR_HAND;
        case -19:
            return wxCURSOR_ARROWWAIT;
        default:
            return wxCURSOR_ARROW;
    }
}

}  // namespace

TScreen* Screen = new TScreen;
TScreen::TScreen() = default;
TScreen::~TScreen() = default;

// A window that has no handle yet is taken for the object itself; one that exists already is only
// wrapped, and the destructor leaves its event handling on.
TControl::TControl(wxWindow* window) : window_(window), own_window_(window && !window->GetHandle()) {}

TControl::~TControl() {
    if (GetCaptureControl() == this) SetCaptureControl(nullptr);
    // Otherwise the parent would later delete this control a second time.
    if (parent_) parent_->items_Saca(*this);
    // The class's own handlers are gone already; the toolkit's part still has its end before it.
    if (own_window_ && window_) window_->SetEvtHandlerEnabled(false);
    handler_.reset();
    Vacia_items_Del();
}

void TControl::items_Anyade(TControl& child) {
    if (children_.Busca_Numero(&child) < 0) children_.Anyade(child);
}

void TControl::Adopt(TControl& child) {
    // Leaves the old list first, or both parents would delete the child.
    if (child.parent_) child.parent_->items_Saca(child);
    child.parent_ = this;
    // A form stays its own FormVCL. Only the child itself is changed here, not the controls inside
    // it.
    if (FormVCL && child.FormVCL != &child) child.FormVCL = FormVCL;
    items_Anyade(child);
}

bool TControl::items_Saca(TControl& child) { return children_.EliminaP_sinDelete(&child); }

// Takes each child out of the list, last one first, before deleting it; the items_Saca in the
// child's destructor then finds nothing. An empty list is asked for index -1, and the null it
// answers ends the loop.
void TControl::Vacia_items_Del() {
    while (TControl* child = children_.Eliminado_Objeto(children_.Numero() - 1)) delete child;
}

TwxVCLform* TControl::GetForm() const { return FormVCL ? FormVCL->GetTopForm() : nullptr; }

TvclObject* TControl::Creat(TControl*) { return this; }

// The toolkit takes no identifier above 32766, and gives a meaning to those from 4999 to 5999 ("OK",
// "Cancel").
int TControl::GetID() {
    static int last = 1;
    // The first answer is 2. After 4998 comes 6000, and after 32766 again 6000, so identifiers can
    // repeat in a long run.
    if (++last == wxID_LOWEST) last = wxID_HIGHEST + 1;
    if (last > 32766) last = wxID_HIGHEST + 1;
    return last;
}

void TControl::PostCreate() {
    wxWindow* w = Created(*this);
    if (!w) return;
    if (DfmData.FontColor != -1) w->SetForegroundColour(TColorIG(static_cast<uint32_t>(DfmData.FontColor)));
    if (DfmData.FontStyle == 4) w->SetFont(w->GetFont().Underlined());
    if (DfmData.FontStyle == 1) w->SetFont(w->GetFont().Bold());
    // A hint in the description replaces one that was assigned before the window existed.
    if (DfmData.Hint.strlen()) Hint = DfmData.Hint;
    // Also applies a cursor assigned earlier, since TCursorMng put it into DfmData. 0 leaves the
    // window's cursor alone.
    if (DfmData.Cursor != 0) Cursor = DfmData.Cursor;
}

void TControl::SetCaption(const char* text) {
    DfmData.Caption = text;
    wxWindow* w = Created(*this);
    if (!w) return;
    w->SetLabel(DfmData.Caption);
    // The toolkit caches the best size; without this the layout could still measure the old text.
    w->InvalidateBestSize();
    RequestLayout(*this);
}

void TControl::iSetVisible(bool visible) {
    wxWindow* w = Created(*this);
    // IsShown is the window's own flag, so this also works while a parent is hidden.
    if (!w || w->IsShown() == visible) return;
    // the toolkit may paint it before the layout
    if (visible && HasLayout(*this) && parent_ && HasLayout(*parent_)) {
        w->SetSize(LeastSize(*this));
        Arrange(*this);
    }
    w->Show(visible);
    if (parent_ && HasLayout(*parent_))
        RequestLayout(*this);
    else if (parent_)
        parent_->RelayoutVCL();
}

TPointIG TControl::ClientToScreenV(const TPointIG& p) const {
    if (!window_) return p;
    // Screen points are in toolkit units. With 2 points to a unit, client x 100 is 50 units from
    // the window's left edge; ScreenToClientV multiplies after converting instead.
    const wxPoint q = window_->ClientToScreen(wxPoint(p.x, p.y) / PointsPerUnit());
    return {q.x, q.y};
}

TPointIG TControl::ScreenToClientV(const TPointIG& p) const {
    if (!window_) return p;
    const wxPoint q = window_->ScreenToClient(wxPoint(p.x, p.y)) * PointsPerUnit();
    return {q.x, q.y};
}

void TControl::ErrorWXVCL(const char*) { DebugBreak(); }

void TControl::WarningWXVCL(const char* text) { Warning_VarnoGPS(kWarningNumber, text, 1); }

// Unlike other controls it makes its window at once. TControl still sees no handle at this point,
// so the object counts as its own window.
TwxControl::TwxControl(wxWindow* container) : TControl(this) {
    wxControl::Create(container, 33, wxDefaultPosition, wxDefaultSize, wxBORDER_NONE, wxDefaultValidator,
                      "control");
}

// The properties.

TCaptionMng& TCaptionMng::operator=(const char* text) {
    owner_.SetCaption(text);
    return *this;
}

TCaptionMng::operator DString() const {
    const wxWindow* w = Created(owner_);
    // For a word-wrapped control the answer is the text as assigned, not the window's label.
    return w && !owner_.DfmData.WordWrap ? DString(w->GetLabel()) : owner_.DfmData.Caption;
}

TVisibleMng& TVisibleMng::operator=(bool visible) {
    // Kept because iSetVisible does nothing without a window; the Parent assignment hands it to
    // ApplyEarlier.
    visible_ = visible;
    owner_.iSetVisible(visible);
    return *this;
}

TVisibleMng::operator bool() const {
    const wxWindow* w = Created(owner_);
    return w ? w->IsShown() : visible_;
}

TEnableMng& TEnableMng::operator=(bool enabled) {
    enabled_ = enabled;
    if (wxWindow* w = Created(owner_)) {
        if (!enabled) PassKeysOn(*w);  // else no key, not even Escape, would reach its form
        w->Enable(enabled);
    }
    return *this;
}

TEnableMng::operator bool() const {
    const wxWindow* w = Created(owner_);
    // The control's own state: IsEnabled would also answer false when only a parent is disabled.
    return w ? w->IsThisEnabled() : enabled_;
}

TColorMng& TColorMng::operator=(const TColorIG& colour) {
    if (wxWindow* w = Created(owner_)) {
        w->SetBackgroundColour(colour);
        w->Refresh();
    } else {
        // ApplyEarlier sets it once the window is made.
        owner_.DfmData.Color = static_cast<int>(colour.color);
    }
    return *this;
}

TColorMng::operator TColorIG() const {
    TColorIG colour;
    if (const wxWindow* w = Created(owner_)) colour.Set(w->GetBackgroundColour());
    return colour;
}

TAlignMng& TAlignMng::operator=(int align) {
    owner_.DfmData.Align = align;
    return *this;
}

TAlignMng::operator int() const { return owner_.DfmData.Align; }

TControl::THintMng& TControl::THintMng::operator=(const char* text) {
    text_ = text;
    if (wxWindow* w = Created(owner_)) w->SetToolTip(text_);
    return *this;
}

TControl::TCursorMng& TControl::TCursorMng::operator=(TCursor cursor) {
    cursor_ = cursor;
    wxWindow* w = Created(owner_);
    if (!w) {
        owner_.DfmData.Cursor = cursor;
        return *this;
    }
    const wxCursor* own =
        cursor >= 1 && cursor < TScreen::kNumCursors && Screen ? (*Screen)[cursor].get() : nullptr;
    // An empty slot, say 7, matches no case in Cursor_Toolkit and so gives the arrow.
    w->SetCursor(own ? *own : wxCursor(Cursor_Toolkit(cursor)));
    return *this;
}

TControl::TParentMng::operator TControl*() const { return owner_.parent_; }

// Three cases: a window without a toolkit parent is created under the new one, the same parent
// changes nothing, and any other moves the existing window.
TControl::TParentMng& TControl::TParentMng::operator=(TControl* parent) {
    wxWindow* w = owner_.Window();
    if (!w || (parent && !parent->Window())) return *this;
    const bool is_form = owner_.FormVCL == &owner_;
    if (!w->GetParent()) {
        if (!parent) return *this;
        if (!is_form) owner_.FormVCL = parent->FormVCL;
        owner_.parent_ = parent;
        parent->items_Anyade(owner_);
        // Read before Creat: once the window has a handle, both properties answer from it and the
        // earlier values would be missed.
        const bool visible = owner_.Visible, enabled = owner_.Enabled;
        owner_.Creat(parent);
        owner_.ApplyEarlier(visible, enabled);
        HasLayout(*parent) ? RequestLayout(owner_) : parent->RelayoutVCL();
        return *this;
    }
    if (parent && w->GetParent() == parent->Window()) return *this;
    if (owner_.parent_) owner_.parent_->items_Saca(owner_);
    owner_.parent_ = parent;
    if (parent) {
        w->Reparent(parent->Window());
        parent->items_Anyade(owner_);
        if (!is_form) owner_.FormVCL = parent->FormVCL;
    } else if (wxWindow* top = wxTheApp->GetTopWindow(); top && top != w) {
        // A child window needs some parent, so it waits under the top window. It is in no
        // control's list then, and nobody deletes it through one.
        w->Reparent(top);
    }
    return *this;
}

// What form code has assigned before there was a window.
void TControl::ApplyEarlier(bool visible, bool enabled) {
    wxWindow* w = Created(*this);
    if (!w) return;
    PostCreate();
    if (DfmData.Color != -1) Color = TColorIG(static_cast<uint32_t>(DfmData.Color));
    Hint.Apply();
    // A side that was never assigned keeps what the window has: with only Width set to 80, x, y
    // and height stay.
    wxRect r = w->GetRect();
    Left.Apply(r.x);
    Top.Apply(r.y);
    Width.Apply(r.width);
    Height.Apply(r.height);
    if (r != w->GetRect()) SetRectVCL(*w, r);
    if (DfmData.BuscaEvento(eOnDragOver) || DfmData.BuscaEvento(eOnDragDrop)) CreateDropTarget();
    // Acts on the window directly, since iSetVisible would start a layout of the parent too early.
    if (!visible) w->Hide();
    if (!enabled) w->Disable();
}

TControl::TwxvclRectV::operator int() const {
    const wxWindow* w = Created(owner_);
    if (!w) return before_.value_or(0);
    const wxRect r = w->GetRect();
    return which_ == 0 ? r.x : which_ == 1 ? r.y : which_ == 2 ? r.width : r.height;
}

TControl::TwxvclRectV& TControl::TwxvclRectV::operator=(int value) {
    wxWindow* w = Created(owner_);
    if (!w) {
        before_ = value;
        return *this;
    }
    wxRect r = w->GetRect();
    // Taken before the change, to see how far the right and bottom edges move.
    const wxPoint corner = r.GetBottomRight();
    (which_ == 0 ? r.x : which_ == 1 ? r.y : which_ == 2 ? r.width : r.height) = value;
    SetRectVCL(*w, r);
    auto& anchored = owner_.DfmData.AnchorDistance;  // from the new place on
    // With Left 10, raising Width from 100 to 130 moves the right edge from 109 to 139 and takes
    // 30 off the distance. Without this the layout below would work with the old distance.
    anchored.right -= r.GetRight() - corner.x;
    anchored.bottom -= r.GetBottom() - corner.y;
    if (owner_.parent_) owner_.parent_->RelayoutVCL();
    return *this;
}
