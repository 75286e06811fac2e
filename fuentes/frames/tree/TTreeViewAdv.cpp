/*
 * Paints a tree of nodes in a paint box beside a plain tree control and turns mouse, keys and
 * drags into selection, scrolling, renaming and ticks. Init must come first, since nearly all else
 * uses the plain tree and the box it makes. Input finds its row with RowAt or FindRow, PlacesOf
 * says which part was hit, the state changes, Invalidate asks for a paint, and TellAbout or
 * OnPlainMouse passes the event to the plain tree's handlers. Pinta draws the rows from the same
 * PlacesOf, so clicks and pixels agree. Handlers may change the tree while they run, so rows are
 * looked up anew after such calls.
 */
#include "frames/tree/TTreeViewAdv.h"

#include <algorithm>

#include "base/Platform.h"
#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDCPaintBox.h"
#include "vcl/controls/Panels.h"
#include "vcl/toolkit/DesktopTheme.h"

// Nodes and rows stand in TTreeNodeAdv.cpp.

namespace {

// In pixels. A row on level 2 with check box and small icon: arrow 36 to 52, box 52 to 68, icon 72
// to 92, text from 96.
constexpr int kIndent = 16, kGap = 4, kIconSide = 20;
constexpr double kPictureShape = 4.0 / 3;  // width by height, as most photos have it
constexpr double kDuration = 140;          // of an animation, in milliseconds
constexpr int kEditDelay = 500;            // a double click comes sooner
// Windows virtual key codes. Those after KeySpace count on from 32, so their order matters:
// KeyPageUp is 33, Left 37, KeyDown 40.
enum {
    KeyEnter = 13,
    KeyEscape = 27,
    KeySpace = 32,
    KeyPageUp,
    KeyPageDown,
    Fin,
    Home,
    Left,
    Up,
    Right,
    KeyDown,
    KeyF2 = 113
};

// The right and bottom edges lie outside, so a point on the border of two rows belongs to the
// lower one. A part that a row lacks has no width and is never hit.
bool Inside(const TRectIG& r, const TPointIG& p) {
    return r.Ancho() > 0 && p.x >= r.left && p.x < r.right && p.y >= r.top && p.y < r.bottom;
}

void Fill(IDC& dc, const TRectIG& r, const TColorIG& color) {
    dc.SetPen(color);
    dc.SetBrush(color);
    dc.Rectangle(r);
}

// Shrinks to fit and keeps the shape, but never enlarges: 400 by 300 in a place of 80 by 64 gives
// k = 0.2, thus 80 by 60 in the middle.
void PaintAt(IDC& dc, const TRectIG& r, const TDibIG& dib, const TRectIG& part) {
    if (part.Alto() <= 0) return;
    TRectIG place = r;
    const double k = std::min({1.0, double(r.Ancho()) / part.Ancho(), double(r.Alto()) / part.Alto()});
    place.Resize_Center(int(part.Ancho() * k), int(part.Alto() * k));
    dc.StretchDIBits_Transparent(place, part, dib);
}

}  // namespace

TTreeViewAdv::TTreeViewAdv() : root_(new TTreeNodeAdv(*this, nullptr)) {
    titleFont.Create("Tahoma", 15, 1, true);
    textFont.Create("Tahoma", 15, 1, false);
    // Each tick only asks for a paint; Pinta works out how far the slide is from the clock. At the
    // end the rows must be arranged anew, because Abierto counted a closing node as open until
    // animated_ was cleared.
    timer_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        if (!animated_ || Progress() >= 1) {
            timer_.Stop();
            animated_ = nullptr;
            arranged_ = false;
        }
        Invalidate();
    });
    // toEdit_ is emptied as it is taken, so one wait starts one edit at most; EditInPlace ignores
    // null.
    editTimer_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { EditInPlace(std::exchange(toEdit_, nullptr)); });
}

// The references are weak: a window that its parent has already destroyed reads as null here, and
// deleting null does nothing.
TTreeViewAdv::~TTreeViewAdv() {
    delete edit_.get();
    delete box_.get();
    delete bar_.get();
}

// `plain` is kept by pointer and has to outlive this tree. The bar and the box become its
// siblings, so the parent's layout places all three.
void TTreeViewAdv::Init(TTreeView& plain) {
    plain_ = &plain;
    TControl* parent = plain.Parent;
    auto* bar = new TScrollBar;
    bar_ = bar;
    bar->Kind = 1;
    bar->DfmData.Width = 12;
    bar->DfmData.Align = 4;
    bar->Visible = false;
    bar->Parent = parent;
    bar->OnChange.AddEvent_RunTime(UEventFuncts(&TTreeViewAdv::OnBar, this));
    auto* box = new TPaintBox;
    box_ = box;
    box->DfmData.Width = box->DfmData.Height = 100;
    box->DfmData.Align = 5;
    box->Parent = parent;
    using T = TTreeViewAdv;
    box->OnPaint.AddEvent_RunTime(UEventFuncts(&T::Pinta, this));
    box->OnMouseDown.AddEvent_RunTime(UEventFuncts(&T::OnMouseDown, this));
    box->OnMouseMove.AddEvent_RunTime(UEventFuncts(&T::OnMouseMove, this));
    box->OnMouseUp.AddEvent_RunTime(UEventFuncts(&T::OnMouseUp, this));
    box->OnMouseLeave.AddEvent_RunTime(UEventFuncts(&T::OnMouseLeave, this));
    box->OnDblClick.AddEvent_RunTime(UEventFuncts(&T::OnDblClick, this));
    box->OnContextPopup.AddEvent_RunTime(UEventFuncts(&T::OnContextPopup, this));
    box->OnDragOver.AddEvent_RunTime(UEventFuncts(&T::OnDragOver, this));
    box->OnDragDrop.AddEvent_RunTime(UEventFuncts(&T::OnDragDrop, this));
    box->AddEvent_RunTime(this, UEventFuncts(&T::OnEndDrag), eOnEndDrag);
    // The focus mark is drawn only while the box has the focus, so both changes repaint. A press
    // after the focus was lost counts as a first one again and doesn't start a rename.
    for (const auto& type : {wxEVT_SET_FOCUS, wxEVT_KILL_FOCUS})
        box->Bind(type, [this](wxFocusEvent& e) {
            if (e.GetEventType() == wxEVT_KILL_FOCUS) clicked_ = nullptr;
            Invalidate(), e.Skip();
        });
}

// One of the two controls shows at a time, and GetVControl tells which by the plain tree's
// Visible.
void TTreeViewAdv::ActivaAdv(bool painted) {
    plain_->Visible = !painted;
    box_->Visible = painted;
    plain_->Parent->RelayoutVCL();
}

TControl* TTreeViewAdv::GetVControl() const {
    return plain_->Visible ? static_cast<TControl*>(plain_) : box_.get();
}

// toPaint_ lets one request through until Pinta clears it; the others before that return at once.
void TTreeViewAdv::Invalidate() {
    if (box_ && !std::exchange(toPaint_, true)) box_->Invalidate();  // for very many nodes it would cost
}

void TTreeViewAdv::SetFocus() {
    if (box_) box_->SetFocus();
}

// ---- To the handlers of the plain tree

bool TTreeViewAdv::TellAbout(eTipoEventos type, TTreeNodeAdv* n, const DString& text) {
    TwxvclEventParams p;
    p.Node = n ? &n->Plain() : nullptr;
    p.Text = text;
    plain_->DoEvent(type, static_cast<TControl*>(plain_), &p);
    return p.Accept;
}

void TTreeViewAdv::OnPlainMouse(eTipoEventos type, TShiftState keys, int x, int y) {
    TwxvclEventParams p;
    p.X = x, p.Y = y;
    p.Shift = keys;
    plain_->DoEvent(type, static_cast<TControl*>(plain_), &p);
}

// ---- Selection

bool TTreeViewAdv::Selected(const TTreeNodeAdv* n) const { return std::ranges::count(selection_, n) > 0; }

// Without multipleSelection, `add` replaces the selection like a plain click. A silent change
// doesn't scroll while a ticked row is held, as that would move it from under the mouse. The
// handlers are told last, when selection and focus already agree.
void TTreeViewAdv::iSetSelected(TTreeNodeAdv* n, bool tell, bool add) {
    if (!add || !multipleSelection) selection_.clear();
    if (n && !Selected(n)) selection_.push_back(n);
    focused_ = anchor_ = n;
    if (tell || !held_) Reveal(n);
    Invalidate();
    if (tell) TellAbout(eOnChange, n);
}

void TTreeViewAdv::Focus(TTreeNodeAdv& n) {
    focused_ = anchor_ = &n;
    Invalidate();
}

// The caller's order is kept, and the first node gets the focus. Nodes have to be free of
// duplicates: Unselect and the count take the list as it is.
void TTreeViewAdv::SelectAll(std::vector<TTreeNodeAdv*> nodes) {
    selection_ = std::move(nodes);
    focused_ = anchor_ = selection_.empty() ? nullptr : selection_.front();
    if (!held_) Reveal(focused_);
    Invalidate();
}

// Decides what a left press means; Shift with arrow keys comes here too. With A, B and C selected,
// a plain press on B changes nothing yet, so that all three can be dragged; OnMouseUp then leaves
// only B.
void TTreeViewAdv::PressAt(TTreeNodeAdv& n, TShiftState keys) {
    const bool ctrl = keys & TShiftState::Ctrl && multipleSelection;
    const bool stretch = keys & TShiftState::Shift && multipleSelection && anchor_;
    // anchor_ stays where it was, so the next Shift click stretches from the same row. From row 7
    // to row 3 it selects 3 to 7. An anchor that isn't listed gives -1, and the stretch begins at
    // the top row.
    if (stretch) {
        const int a = FindRow(anchor_), b = FindRow(&n);
        selection_.clear();
        for (int i = std::max(std::min(a, b), 0); i <= std::max(a, b); i++)
            if (!rows_[size_t(i)].more) selection_.push_back(rows_[size_t(i)].node);
        focused_ = &n;
    } else if (Selected(&n) && (ctrl || selection_.size() > 1)) {
        onRelease_ = &n;  // all of them may be dragged
        return;
    } else if (ctrl) {
        return iSetSelected(&n, true, true);
    } else if (Selected(&n) && (!IsChosen || IsChosen())) {
        toEdit_ = &n;
        return;
    } else {
        return iSetSelected(&n, true);
    }
    Invalidate();
    TellAbout(eOnChange, focused_);
}

// The node selected last among the rest takes the focus; with none left the handlers get null.
void TTreeViewAdv::Unselect(TTreeNodeAdv& n) {
    std::erase(selection_, &n);
    focused_ = anchor_ = selection_.empty() ? nullptr : selection_.back();
    Invalidate();
    TellAbout(eOnChange, focused_);
}

// ---- Mouse

void TTreeViewAdv::OnMouseDown(TvclObject*, TMouseButton button, TShiftState keys, int x, int y) {
    const TTreeNodeAdv* const before = std::exchange(clicked_, nullptr);
    // That ends what is being typed, which may sort the rows anew: the one that he sees is meant.
    if (const int seen = box_->HasFocus() ? -1 : RowAt(y); seen >= 0 && !rows_[size_t(seen)].more) {
        held_ = rows_[size_t(seen)].node->iGetData();
        heldAt_ = PlacesOf(rows_[size_t(seen)]).fila.top;
    }
    SetFocus();
    editTimer_.Stop();
    onRelease_ = toEdit_ = pressedButton_ = nullptr;
    // Looked up again, because `seen` may be out of date once SetFocus has run.
    const int i = RowAt(y);
    held_ = nullptr;  // only a tick goes on holding it
    rightOnEmpty_ = button == MouseRight && i < 0;
    if (i >= 0) {
        // A copy, not a reference: the calls below reach handlers that may rebuild rows_.
        const TreeRow f = rows_[size_t(i)];
        const RowPlaces places = PlacesOf(f);
        const TPointIG p(x, y);
        if (f.more) {
            f.node->shown_ += page;
            return Changed();
        }
        if (button == MouseLeft && Inside(places.arrow, p)) return f.node->Expand(!f.node->IsExpanded());
        // The row is held before OnChecked runs, since that callback may already add or remove
        // rows above it. The plain tree gets no mouse event for a tick.
        if (button == MouseLeft && Inside(places.check, p)) {
            held_ = f.node->iGetData();
            heldAt_ = places.fila.top;
            if (OnChecked) OnChecked(*f.node, keys & TShiftState::Ctrl);
            return;
        }
        // The press only arms the button; OnMouseUp runs the tool if the mouse is still on it.
        if (button == MouseLeft && Inside(places.button, p)) {
            pressedButton_ = f.node;
            if (!Selected(f.node)) iSetSelected(f.node, true);
            return Invalidate();
        }
        if (button == MouseLeft) {
            clicked_ = f.node;
            PressAt(*f.node, keys);
            if (f.node != before) toEdit_ = nullptr;  // the press may only come back to the tree
        } else if (!Selected(f.node)) {
            iSetSelected(f.node, true);
        }
    }
    // Told after the selection has changed, so handlers see the new one. Arrows, ticks, tool
    // buttons and the line for more children have returned before this.
    OnPlainMouse(eOnMouseDown, keys, x, y);
}

// mouse_ is kept because a double click brings no point of its own, and PaintRow needs it for the
// tool button. Repainting and measuring happen only when the node under the mouse changes.
void TTreeViewAdv::OnMouseMove(TvclObject*, TShiftState keys, int x, int y) {
    mouse_ = {x, y};
    if (TTreeNodeAdv* n = GetNodeAt(x, y); std::exchange(above_, n) != n) {
        Invalidate();
        RevealWhole(n);
    }
    OnPlainMouse(eOnMouseMove, keys, x, y);
}

// A text that is cut off stands in a tip.
void TTreeViewAdv::RevealWhole(TTreeNodeAdv* n) {
    DString tip = n && OnGetTip ? OnGetTip(*n) : DString();
    const wxString text = n ? wxString(n->iGetText()) : wxString();
    const TRectIG place = n ? n->DisplayRect(TTreeNodeAdv::Texto) : TRectIG();
    const wxFont plain = box_->GetFont(), font = place.Alto() > ScaledForText(24) ? plain.Bold() : plain;
    int width = 0, height = 0;
    box_->GetTextExtent(text, &width, &height, nullptr, nullptr, &font);
    if (width > place.Ancho()) tip = DString(n->iGetText()) << (tip.strlen() ? "\n" : "") << tip;
    if (tip.strlen())
        box_->SetToolTip(wxString(tip));
    else
        box_->UnsetToolTip();
}

void TTreeViewAdv::OnMouseUp(TvclObject*, TMouseButton button, TShiftState keys, int x, int y) {
    // The release belongs to the button, even if it ends elsewhere: then nothing is run, and the
    // plain tree isn't told. FindRow is asked because the node may no longer be listed.
    if (TTreeNodeAdv* n = std::exchange(pressedButton_, nullptr)) {
        Invalidate();
        const int i = FindRow(n);
        if (i >= 0 && Inside(PlacesOf(rows_[size_t(i)]).button, {x, y}) && OnToolClick) OnToolClick(*n, 0);
        return;
    }
    // The press that PressAt put off takes effect here; a drag has cleared onRelease_ in
    // BeginDrag, so the dragged selection stays whole.
    if (TTreeNodeAdv* n = std::exchange(onRelease_, nullptr); n && button == MouseLeft)
        keys& TShiftState::Ctrl&& multipleSelection ? Unselect(*n) : iSetSelected(n, true);
    // A second press or a double click stops the timer before it runs out, so only a single slow
    // click on the text opens the editor.
    if (toEdit_ && Inside(toEdit_->DisplayRect(TTreeNodeAdv::Texto), {x, y}))
        editTimer_.StartOnce(kEditDelay);
    OnPlainMouse(eOnMouseUp, keys, x, y);
}

// Scrolling to the present place looks idle, but Desplaza lets go of the held row and brings
// scroll_ back into range: a scroll of -40 becomes 0.
void TTreeViewAdv::OnMouseLeave(TvclObject*) {
    clicked_ = nullptr;
    // A wait window that opens over it is no reason.
    if (held_ && !box_->GetScreenRect().Contains(wxGetMousePosition())) Desplaza(scroll_);
    if (!std::exchange(above_, nullptr)) return;
    Invalidate();
    RevealWhole(nullptr);
}

// The first click of the pair may have started the wait for a rename, so that is dropped first.
// Double clicks on arrow, check box or tool button aren't passed on.
void TTreeViewAdv::OnDblClick(TvclObject*) {
    editTimer_.Stop();
    toEdit_ = nullptr;
    const int i = RowAt(mouse_.y);
    if (i < 0 || rows_[size_t(i)].more) return;
    const RowPlaces places = PlacesOf(rows_[size_t(i)]);
    if (Inside(places.texto, mouse_) || Inside(places.icono, mouse_)) OnPlainMouse(eOnDblClick, {}, 0, 0);
}

// A right press below the last row sets rightOnEmpty_; saying `done` then keeps the menu from
// opening for a selected node that wasn't meant. The flag is used up by one call.
void TTreeViewAdv::OnContextPopup(TvclObject*, const TPointIG& p, bool& done) {
    if (std::exchange(rightOnEmpty_, false)) return void(done = true);
    TwxvclEventParams params;
    params.MousePos = p;
    // A point outside the focused row is replaced by the row's lower left corner, kept inside the
    // box: a row whose bottom is at 500 in a view 400 high gives 400.
    if (const TRectIG row = focused_ ? focused_->DisplayRect(TTreeNodeAdv::Texto) : TRectIG();
        row.Alto() > 0 && (p.y < row.top || p.y >= row.bottom))  // asked for with the keyboard
        params.MousePos = {row.left, std::clamp(row.bottom, 0, box_->GetClientSize().y)};
    plain_->DoEvent(eOnContextPopup, static_cast<TControl*>(plain_), &params);
    done = params.Handled;
}

// ---- Dragging

void TTreeViewAdv::BeginDrag(const DString& text) {
    onRelease_ = toEdit_ = nullptr;
    held_ = nullptr;  // the mouse has gone elsewhere
    if (box_) box_->BeginDrag(false, -1, text);
}

void TTreeViewAdv::OnDragOver(TvclObject*, TvclObject* source, int x, int y, TDragState state,
                              bool& accepts) {
    TwxvclEventParams p;
    p.Source = source;
    p.X = x, p.Y = y;
    p.State = state;
    plain_->DoEvent(eOnDragOver, static_cast<TControl*>(plain_), &p);
    accepts = p.Accept;
}

void TTreeViewAdv::OnDragDrop(TvclObject*, TvclObject* source, int x, int y) {
    TwxvclEventParams p;
    p.Source = source;
    p.X = x, p.Y = y;
    plain_->DoEvent(eOnDragDrop, static_cast<TControl*>(plain_), &p);
}

// The event has no field of its own here for the target, so handlers find it in Source.
void TTreeViewAdv::OnEndDrag(TvclObject*, TvclObject* target, int x, int y) {
    TwxvclEventParams p;
    p.Source = target;
    p.X = x, p.Y = y;
    plain_->DoEvent(eOnEndDrag, static_cast<TControl*>(plain_), &p);
}

// ---- Keys

bool TTreeViewAdv::OnTreeKey(int key, TShiftState keys) {
    PlaceParts();
    if (rows_.empty() || edit_) return false;
    // Without a focused node `i` is -1, so Down goes to row 0, and Up is clamped to row 0 as well.
    const int i = FindRow(focused_), last = int(rows_.size()) - 1;
    // A line for more children can't take the focus; the search goes up to the nearest real row.
    // Staying on the same node tells nobody.
    const auto go = [&](int a) {
        a = std::clamp(a, 0, last);
        while (a > 0 && rows_[size_t(a)].more) a--;
        TTreeNodeAdv* n = rows_[size_t(a)].node;
        if (n == focused_) return;
        if (keys & TShiftState::Shift)
            PressAt(*n, keys), Reveal(n);
        else
            iSetSelected(n, true);
    };
    // One row less than fits, so that a row of the old page stays in sight: 480 / 24 - 1 = 19. A
    // very low box still moves by 1.
    const int perPage = std::max(box_->GetClientSize().y / rows_[0].alto - 1, 1);
    switch (key) {
        case Up:
            go(i - 1);
            break;
        case KeyDown:
            go(i + 1);
            break;
        case KeyPageUp:
            go(i - perPage);
            break;
        case KeyPageDown:
            go(i + perPage);
            break;
        case Home:
            go(0);
            break;
        case Fin:
            go(last);
            break;
        // The first Left closes, the next goes to the parent. A node marked open but without
        // children has nothing to close and goes to the parent at once.
        case Left:
            if (focused_ && focused_->IsExpanded() && !focused_->ChildNodes().empty())
                focused_->Expand(false);
            else if (focused_ && focused_->iGetParent())
                iSetSelected(focused_->iGetParent(), true);
            break;
        // An open node's first child is the row right after it, hence i + 1.
        case Right:
            if (focused_ && !focused_->IsExpanded())
                focused_->Expand();
            else if (focused_ && !focused_->ChildNodes().empty())
                go(i + 1);
            break;
        // NoCheck is 0, so nodes without a check box ignore the key.
        case KeySpace:
            if (focused_ && focused_->Check() && OnChecked) OnChecked(*focused_, false);
            break;
        case KeyEnter:
            if (focused_) OnPlainMouse(eOnDblClick, {}, 0, 0);
            break;
        case KeyF2:
            EditInPlace(focused_);
            break;
        default:
            return false;
    }
    return true;
}

// ---- Editing a name

void TTreeViewAdv::EditInPlace(TTreeNodeAdv* n) {
    // The handlers are asked last, only when an edit could really start.
    if (!n || solo_lectura || edit_ || !TellAbout(eOnEditing, n)) return;
    // Has to come before edit_ is set: scrolling ends an edit in progress, and the place of the
    // text is only right after it.
    Reveal(n);
    edited_ = n;
    auto* edit = new TEdit;
    edit_ = edit;
    edit->Parent = box_.get();
    TRectIG r = n->DisplayRect(TTreeNodeAdv::Texto);
    // In a high row the text's place spans the whole height; the editor keeps to its own best
    // height.
    r.bottom = std::min(r.bottom, r.top + edit->GetBestSize().y);
    edit->SetSize(r.left - 2, r.top, r.Ancho(), r.Alto());
    edit->Text = n->iGetText();
    edit->OnKeyDown.AddEvent_RunTime(UEventFuncts(&TTreeViewAdv::OnEditKey, this));
    edit->OnExit.AddEvent_RunTime(UEventFuncts(&TTreeViewAdv::OnEditExit, this));
    // Who has typed nothing may not have meant to rename it: the row's menu comes all the same.
    edit->Bind(wxEVT_RIGHT_DOWN, [this, edit](wxMouseEvent& e) {
        if (edit != edit_ || !edited_ || !(DString(edit->Text) == edited_->iGetText())) return e.Skip();
        // From the editor's coordinates to those of the box, which OnContextPopup expects.
        const wxPoint place = edit->GetPosition() + e.GetPosition();
        EndEdit(false);
        SetFocus();
        box_->CallAfter([this, place] {  // the menu waits, and meanwhile `edit` is deleted
            bool done = false;
            OnContextPopup(nullptr, {place.x, place.y}, done);
        });
    });
    edit->wxTextCtrl::SetFocus();
    edit->SelectAll();
}

// EndEdit comes before SetFocus: moving the focus first would fire OnEditExit, which keeps the
// text, and Escape would then save it.
void TTreeViewAdv::OnEditKey(TvclObject*, unsigned short& key, TShiftState) {
    if (key != KeyEnter && key != KeyEscape) return;
    const bool keep = key == KeyEnter;
    key = 0;
    EndEdit(keep);
    SetFocus();
}

// Can be called again from within itself, as hiding the editor may make it lose the focus; edit_
// is already null by then, and the second call returns. The node's text isn't set here: the
// handlers of eOnEdited get the new one. Empty or unchanged text is dropped.
void TTreeViewAdv::EndEdit(bool keep) {
    TEdit* edit = edit_;
    if (!edit) return;
    edit_ = nullptr;
    const DString text = edit->Text;
    edit->Hide();
    edit->CallAfter([edit] { delete edit; });  // it may be in one of its events
    TTreeNodeAdv* n = std::exchange(edited_, nullptr);
    if (n && keep && text.strlen() && !(text == n->iGetText())) TellAbout(eOnEdited, n, text);
}

// ---- Scrolling and animations

void TTreeViewAdv::Desplaza(int y) {
    PlaceParts();
    held_ = nullptr;
    const int viewHeight = box_ ? box_->GetClientSize().y : 0;
    EndEdit(true);
    const int before = std::exchange(scroll_, std::clamp(y, 0, std::max(height_ - viewHeight, 0)));
    if (scroll_ != before && std::exchange(above_, nullptr))
        RevealWhole(nullptr);  // another row lies there now
    Invalidate();
}

// Finds the row by its element, so it still works if the nodes were made anew. A row at 300 with
// scroll 200 stands at 100; when 120 pixels of rows come above it, scroll becomes 420 - 100 = 320.
// The result may be negative or past the end, which is allowed while held.
void TTreeViewAdv::KeepHeldRow() {
    const TElementoGPS* const element = held_;
    if (!element) return;
    const auto row = std::ranges::find_if(
        rows_, [&](const TreeRow& f) { return !f.more && f.node->iGetData() == element; });
    if (row != rows_.end()) scroll_ = row->y - heldAt_;
}

void TTreeViewAdv::OnBar(TvclObject*) {
    // The bar also reports the positions that UpdateScroll gives it. Without this test such an
    // echo would call Desplaza and let go of the held row.
    if (bar_->Position != std::max(scroll_, 0)) Desplaza(bar_->Position);
}

void TTreeViewAdv::UpdateScroll() {
    const int viewHeight = box_->GetClientSize().y;
    const int max = std::max(height_ - viewHeight, 0);
    // A held row may keep scroll_ out of range; else a tree that has shrunk is pulled back here.
    if (!held_ && (scroll_ > max || scroll_ < 0)) Desplaza(scroll_);
    const bool needed = height_ > viewHeight;
    // Makes room on the bar for a held scroll past the end: height 1000, view 400 and scroll 650
    // give 1050. A negative scroll shows as 0.
    const int whole = std::max(height_, scroll_ + viewHeight), position = std::max(scroll_, 0);
    if (needed &&
        (bar_->Max != whole || bar_->PageSize != viewHeight || bar_->GetThumbPosition() != position)) {
        bar_->Max = whole;
        bar_->PageSize = viewHeight;
        bar_->PostExecuteF(UEventFuncts(&TScrollBar::pe_iSetPosition),
                           reinterpret_cast<void*>(intptr_t(position)));
    }
    if (bar_->Visible == needed) return;
    bar_->Visible = needed;
    // The new layout waits, because this runs within Pinta and would resize the box in the middle
    // of its paint event.
    box_->CallAfter([box = box_.get()] { box->Parent->RelayoutVCL(); });
}

// Clears the running animation first, so an early return simply shows the final state, and a
// second node ends the slide of the first.
void TTreeViewAdv::StartAnimation(TTreeNodeAdv& n, bool close) {
    animated_ = nullptr;
    if (!animations || !box_ || !box_->IsShownOnScreen() || n.children_.empty()) return;
    animated_ = &n;
    closing_ = close;
    start_ = GetTickCountAdvD();
    timer_.Start(15);
}

// After 70 ms 0.5, from 140 ms on 1, however late the timer comes.
double TTreeViewAdv::Progress() const {
    return std::clamp((GetTickCountAdvD() - start_) / kDuration, 0.0, 1.0);
}

// ---- Painting

TTreeViewAdv::RowPlaces TTreeViewAdv::PlacesOf(const TreeRow& f) const {
    RowPlaces s;
    const int whole = box_->GetClientSize().x, y = f.y - scroll_, line = std::min(f.alto, ScaledForText(24));
    s.fila = {0, y, whole, y + f.alto};
    int x = kGap + f.nivel * kIndent;
    const auto take = [&](int width) {
        const TRectIG r(x, y, x + width, y + line);
        x += width;
        return r;
    };
    // The arrow's room is taken even for a node that can't be opened, so texts on a level line up.
    const TRectIG arrow = take(kIndent);
    if (f.more) {
        s.texto = {x, y, whole, y + f.alto};
        return s;
    }
    enum { Icons = 1, CheckBoxes = 2 };
    const int mode = OnGetDrawItemMode ? OnGetDrawItemMode(*f.node) : Icons;
    if (f.node->hasChildren || !f.node->children_.empty()) s.arrow = arrow;
    if (mode & CheckBoxes && f.node->check_) s.check = take(kIndent), x += kGap;
    int icon = -1;
    const bool bareRoot =
        !f.nivel && OnGetNodeIcon && !OnGetNodeIcon(*f.node, icon) && icon < 0;  // nothing to line up with
    if (mode & Icons && !bareRoot) {  // a large picture fills a high row
        const TDibIG* const dib = f.alto > line && OnGetNodeIcon ? OnGetNodeIcon(*f.node, icon) : nullptr;
        // Height may be negative in a DIB stored from the top down, hence abs. Only a picture that
        // fills the row gets the wide place: a row 64 high gives 60 * 4 / 3 = 80.
        const bool height = dib && ScaledForText(std::abs(dib->Height())) >= f.alto;
        s.icono = take(height ? int((f.alto - kGap) * kPictureShape) : kIconSide), x += kGap;
        if (height) s.icono.bottom = s.fila.bottom;
    }
    s.texto = {x, y, whole, y + f.alto};
    // The button shows only under the mouse or on selected rows, and the text gives up that room.
    // An unselected row so loses its button when the mouse leaves.
    if (f.node->tool && (f.node == above_ || Selected(f.node))) {
        s.button = {whole - kIconSide, y, whole, y + line};
        s.texto.right = s.button.left;
    }
    return s;
}

void TTreeViewAdv::Pinta(TvclObject*) {
    // Cleared before anything else, so that an Invalidate made while painting, as from
    // UpdateScroll, still asks for another paint.
    toPaint_ = false;
    SkinVarnoGPS.InitPropiedades();
    PlaceParts();
    {
        IDCPaintBox dc(box_);
        const TRectIG area = dc.GetClientRect();
        Fill(dc, area, SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin]);
        dc.SetBkMode(4);

        // While children slide in or out, they and all below stand higher.
        size_t first = rows_.size(), after = rows_.size();
        int up = 0;
        // `first` to `after` are the rows below the animated node, found by their deeper level. If
        // they are 200 high and the slide is half open, `up` is 100: they and all that follows are
        // drawn 100 higher.
        if (const int i = animated_ ? FindRow(animated_) : -1; i >= 0) {
            first = after = size_t(i) + 1;
            while (after < rows_.size() && rows_[after].nivel > rows_[size_t(i)].nivel) after++;
            const int end = after < rows_.size() ? rows_[after].y : height_;
            const double open = closing_ ? 1 - Progress() : Progress();
            if (first < rows_.size()) up = int((1 - open) * (end - rows_[first].y));
        }
        for (size_t i = size_t(std::max(RowAt(0), 0)); i < rows_.size(); i++) {
            const TreeRow& f = rows_[i];
            const int dy = i < first ? 0 : -up;
            if (f.y + dy - scroll_ > area.bottom) break;
            if (i < first || i >= after) {
                PaintRow(dc, f, dy);
                continue;
            }
            // Cuts the sliding rows off at the top of the first child's final place, so they seem
            // to come out from under their parent instead of covering it.
            dc.PushClipRect({0, std::max(rows_[first].y - scroll_, 0), area.right, area.bottom});
            PaintRow(dc, f, dy);
            dc.PopClipRect();
        }
        if (OnPostDraw) OnPostDraw(dc, area);
    }
    // Runs once the dc is gone, since it may scroll or show the bar.
    UpdateScroll();
}

void TTreeViewAdv::PaintRow(IDC& dc, const TreeRow& f, int dy) {
    using S = TSkinVarnoGPS;
    RowPlaces s = PlacesOf(f);
    for (TRectIG* r : {&s.fila, &s.arrow, &s.check, &s.icono, &s.texto, &s.button}) r->Desplaza(0, dy);
    const TColorIG ink = SkinVarnoGPS[S::TextWin];
    dc.SetFont(textFont);
    dc.SetTextColor(ink);
    if (f.more) {
        DString text;
        // With 1200 children and 500 listed this says 700; a click on the line lists 500 more.
        text.Dsprintf(moreText, int(f.node->children_.size()) - f.node->shown_);
        dc.SetTextColor(SkinVarnoGPS[S::TextFaint]);
        return dc.DrawTextA(text, s.texto, 4);
    }

    TTreeNodeAdv& n = *f.node;
    const bool chosen = Selected(&n), above = &n == above_;
    // Selection wins over the mouse, mixed in by opacidad: 128 is about half. Plain rows aren't
    // filled, as Pinta has already done the whole area.
    TColorIG background = SkinVarnoGPS[S::BackgroundWin];
    if (chosen)
        Media_Colores(SkinVarnoGPS[S::MenuSelectedBackground], background, background, float(opacidad) / 255);
    else if (above)
        background = SkinVarnoGPS[S::BackgroundOver];
    if (chosen || above) Fill(dc, s.fila, background);

    if (s.arrow.Ancho()) {
        const TDibIG& arrow = Abierto(n) ? SkinVarnoGPS.openArrow : SkinVarnoGPS.closedArrow;
        PaintAt(dc, s.arrow, arrow, S::Cell(arrow, 0));
    }
    if (s.check.Ancho()) PaintAt(dc, s.check, SkinVarnoGPS.checks, S::Cell(SkinVarnoGPS.checks, n.check_));
    // A picture from the callback goes first; else `icon` picks a cell of the skin. A negative
    // number, or one past the end of the strip, leaves the place empty.
    if (s.icono.Ancho()) {
        int icon = -1;
        if (const TDibIG* dib = OnGetNodeIcon ? OnGetNodeIcon(n, icon) : nullptr; dib && dib->Height())
            PaintAt(dc, s.icono, *dib, {0, 0, dib->Width(), std::abs(dib->Height())});
        else if (const TRectIG cell = S::Cell(SkinVarnoGPS.elements, icon);
                 icon >= 0 && cell.right <= SkinVarnoGPS.elements.Width())
            PaintAt(dc, s.icono, SkinVarnoGPS.elements, cell);
    }
    if (s.button.Ancho()) {
        const int flags = (Inside(s.button, mouse_) && above ? 4 : 0) | (&n == pressedButton_ ? 0x10 : 0);
        TRectIG r = s.button;
        SkinVarnoGPS.Pinta_BotonCerrarX(dc, r, flags);
    }
    dc.SetPen(background);
    dc.SetBrush(background);
    // Font and colour are set again below, because a callback that answers false may have changed
    // them.
    if (!OnDrawItemAdv ||
        !OnDrawItemAdv(dc, n, (chosen ? 1 : 0) | (above ? 2 : 0), s.fila, s.texto, background)) {
        dc.SetFont(textFont);
        dc.SetTextColor(ink);
        dc.DrawTextA(n.text_, s.texto, 4);
    }
    // With no focused node the mark goes to the first row, where the arrow keys would begin.
    if (&n == (focused_ ? focused_ : rows_.front().node) && box_->HasFocus())
        SkinVarnoGPS.PaintFocus(dc, s.fila, S::MenuSelectedBackground);
}
