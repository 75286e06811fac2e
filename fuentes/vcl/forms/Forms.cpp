/*
 * Runs dialogs and embedded frames from showing to closing, and ties the control layer to the
 * toolkit at the program's start and end. ShowModal raises the activation event, then enters the
 * toolkit's loop, which calls Show to fit, centre and focus a form with a Layout. Escape ends in
 * Close, and OnClose then asks the form's handlers before the toolkit closes it. A frame is
 * created first and afterwards takes its place, size and handlers from the form through
 * InitWithData. The pointers at the top are shared by all forms, and InitVcl must run before the
 * hooks it sets are needed.
 */
#include "vcl/forms/Forms.h"

#include <wx/app.h>
#include <wx/button.h>
#include <wx/combo.h>
#include <wx/cursor.h>
#include <wx/evtloop.h>
#include <wx/grid.h>
#include <wx/radiobut.h>
#include <wx/textctrl.h>
#include <wx/utils.h>
#include <wx/vlbox.h>

#include "base/Meanwhile.h"
#include "base/threads/TProcesosLentos.h"
#include "vcl/forms/AutoLayout.h"
#include "vcl/input/InputRouting.h"
#include "vcl/toolkit/TopWindows.h"

namespace {

// One pointer and no stack: Push replaces it, and Pop empties it without bringing back an earlier
// form.
TForm* top_form = nullptr;
// Handed from ShowModal to Show, which takes it out at once so that a later Show doesn't change
// the owner again.
wxWindow* opener = nullptr;  // of the modal form that is just being shown
// Each ShowModal keeps the former value in a local variable and puts it back, so nested calls form
// a chain.
TForm* innermost = nullptr;  // of the modal forms

// The focus lies in the cell's editor, a window inside the grid, hence the climb through the
// parents. A null or foreign object gives false.
bool EditsCell(const wxObject* focus) {
    auto* window = dynamic_cast<const wxWindow*>(focus);
    while (window && !dynamic_cast<const wxGrid*>(window)) window = window->GetParent();
    return window && static_cast<const wxGrid*>(window)->IsCellEditControlShown();
}

// Whether Enter means something of its own to the window with the focus.
bool UsesEnter(const wxWindow* focus) {
    // Stops below the form, so a key handler of the form itself doesn't count as a use of Enter.
    for (; focus && !focus->IsTopLevel(); focus = focus->GetParent()) {
        // A one-line wxTextCtrl doesn't claim Enter by itself, but the climb goes on: inside a
        // grid it still counts, because of the grid.
        const auto* text = dynamic_cast<const wxTextAreaBase*>(focus);
        const auto* edit = dynamic_cast<const wxTextCtrl*>(focus);
        const auto* control = dynamic_cast<const TControl*>(focus);
        if ((text && (!edit || edit->IsMultiLine())) || dynamic_cast<const wxAnyButton*>(focus) ||
            dynamic_cast<const wxGrid*>(focus) || (control && control->DfmData.BuscaEvento(eOnKeyDown)))
            return true;
    }
    return false;
}

// The nearest combo around the focus decides; those further out aren't asked.
bool HasOpenList(const wxWindow* focus) {
    for (; focus; focus = focus->GetParent())
        if (const auto* combo = dynamic_cast<const wxComboCtrl*>(focus)) return combo->IsPopupShown();
    return false;
}

// The first control in reading order that takes input; buttons only when there is nothing else.
wxWindow* FirstField(TControl& container, bool buttons) {
    // The order of ChildControls is the reading order, which is why TakePlaceInOrder moves late
    // frames within it. A hidden or disabled container is passed over with all that it holds.
    for (TControl& child : container.ChildControls()) {
        wxWindow* window = child.Window();
        if (!window || !window->GetHandle() || !window->IsShown() || !window->IsThisEnabled()) continue;
        // wxVListBox derives from wxPanel but is a field in its own right. Any other panel is
        // searched, and an empty one is not taken as a field.
        const bool holdsOthers = dynamic_cast<wxPanel*>(window) && !dynamic_cast<wxVListBox*>(window);
        if (child.ChildControls().Numero() || holdsOthers) {
            if (wxWindow* inner = FirstField(child, buttons)) return inner;
        } else if (window->AcceptsFocus() && !child.DfmData.ReadOnly &&
                   (buttons || !dynamic_cast<wxAnyButton*>(window))) {
            // Of a group of radio buttons, the chosen one gets the focus; one that isn't chosen is
            // passed over.
            const auto* radio = dynamic_cast<wxRadioButton*>(window);
            if (!radio || radio->GetValue()) return window;
        }
    }
    return nullptr;
}

}  // namespace

// Dialogs.

TForm::TForm(TControl*) : TwxVCLform(this) {
    Bind(wxEVT_SIZE, &TForm::OnSize, this);
    // The toolkit tries the handler bound last first. In a modal form OnCharHook, bound by
    // ShowModal, therefore sees a key before this one, which gets what that one skips.
    Bind(wxEVT_CHAR_HOOK, &TForm::OnKeyOfLaidOut, this);
}

TForm::~TForm() {
    // Otherwise GetTopHWND and Hide would use a deleted form.
    if (top_form == this) top_form = nullptr;
}

int TForm::ShowModal() {
    if (!GetHandle()) {
        ErrorWXVCL("Form No creado en ShowModal");
        return ModalResult;
    }
    // Set before the activation event, so a handler of that event can still choose another answer.
    if (HasLayout(*this)) ModalResult = ANSWER_Cancel;
    DoEvent(eOnActivate);
    Bind(wxEVT_CHAR_HOOK, &TForm::OnCharHook, this);
    // Other windows, such as that of a wait, may be gone before this one.
    auto* const from = dynamic_cast<wxDialog*>(wxGetTopLevelParent(FindFocus()));
    opener = from && from->IsModal() ? from : nullptr;
    // If form A opens B and is closed while B is up, outer is A and no longer modal once B
    // returns. The active loop is then A's, and the check below makes it end.
    TForm* const outer = std::exchange(innermost, this);
    wxDialog::ShowModal();
    innermost = outer;
    // Show normally has emptied it already; this covers the case in which it wasn't called.
    opener = nullptr;
    // It was closed while this one stood above it, when the toolkit leaves its loop running.
    if (outer && !outer->IsModal()) wxEventLoopBase::GetActive()->ScheduleExit();
    // A form may be shown again, and a handler left bound would then be there twice.
    Unbind(wxEVT_CHAR_HOOK, &TForm::OnCharHook, this);
    return ModalResult;
}

// The result is set before Close so that the closing handlers can read it. If they refuse, the
// form stays open and ModalResult keeps this value.
void TForm::Finish(int result) {
    ModalResult = result;
    Close();
}

bool TForm::Show(bool show) {
    // The toolkit has just given it to the main window, which would get the keys after it.
    if (wxWindow* from = std::exchange(opener, nullptr); from && from != this && from->IsShown())
        BelongTo(*this, *from);
    // What follows is for a form with a Layout that is going from hidden to visible; calls that
    // hide it or find it shown end here.
    if (!show || IsShown() || !HasLayout(*this)) return wxDialog::Show(show);
    // Fitted before it is centred, since the middle depends on the final size.
    FitForm(*this);
    CentreOnParent();
    if (!IsDescendant(FindFocus())) {
        wxWindow* first = FirstField(*this, false);
        if (!first) first = GetDefaultItem();
        if (!first) first = FirstField(*this, true);
        if (first) first->SetFocus();
        // With the text selected, typing replaces it.
        if (auto* edit = dynamic_cast<wxTextCtrl*>(first); edit && edit->IsSingleLine()) edit->SelectAll();
    }
    return wxDialog::Show(true);
}

void TForm::SetCaption(const char* text) {
    DString title = text;
    // An "&" between spaces is part of the wording: "Save & Exit" stays as it is, while "&Open"
    // becomes "Open".
    if (HasLayout(*this) && title.strstr(" & ") < 0) title.Elimina_Umpersand();
    TwxVCLform::SetCaption(title);
}

// Enter presses the default button from any field, and Escape closes a form that isn't modal, too.
void TForm::OnKeyOfLaidOut(wxKeyEvent& e) {
    const auto* focus = dynamic_cast<wxWindow*>(e.GetEventObject());
    if (!HasLayout(*this) || e.HasAnyModifiers() || HasOpenList(focus)) return e.Skip();
    // Forms that aren't modal have no OnCharHook bound, so Escape is passed to it by hand.
    if (e.GetKeyCode() == WXK_ESCAPE) return OnCharHook(e);
    auto* button = dynamic_cast<wxButton*>(GetDefaultItem());
    const bool enter = e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER;
    if (!enter || !button || !button->IsShown() || !button->IsEnabled() || UsesEnter(focus)) return e.Skip();
    // Stands in for a click: the id and the object are what handlers of the button go by. The key
    // isn't skipped afterwards, so the toolkit doesn't act on the same Enter again.
    wxCommandEvent press(wxEVT_BUTTON, button->GetId());
    press.SetEventObject(button);
    button->HandleWindowEvent(press);
}

// Escape closes a dialog, unless what has the focus has a use for it: an open list, the editor of a grid's
// cell, or a control whose handler takes the key.
void TForm::OnCharHook(wxKeyEvent& e) {
    if (e.GetKeyCode() != WXK_ESCAPE || e.HasAnyModifiers() ||
        HasOpenList(dynamic_cast<wxWindow*>(e.GetEventObject())) || EditsCell(e.GetEventObject()))
        return e.Skip();
    auto* control = dynamic_cast<TControl*>(e.GetEventObject());
    if (control && control->DfmData.BuscaEvento(eOnKeyDown)) {
        // The handler may delete the form, after which no member can be touched.
        const wxWeakRef<wxWindow> alive = this;
        wxKeyEvent key(wxEVT_KEY_DOWN, e);
        control->DoOnKeyDown(key);
        // A handler that doesn't skip the key has used Escape itself, and the form stays open.
        if (!alive || !key.GetSkipped()) return;
    }
    Close();
}

bool TForm::CreaEvento_WX(eTipoEventos kind) {
    // Activation and resizing are raised by ShowModal and OnSize, so they need no binding here.
    // OnClose and OnCloseQuery share one, as a single close event runs both.
    switch (kind) {
        case eOnActivate:
        case eOnCreate:
        case eOnResize:
            return true;
        case eOnClose:
        case eOnCloseQuery:
            return BindEvent(eOnClose, &TForm::OnClose, wxEVT_CLOSE_WINDOW);
        default:
            return TwxVCLform::CreaEvento_WX(kind);
    }
}

void TForm::OnClose(wxCloseEvent& e) {
    TwxvclEventParams p;
    // A refusal counts when a handler ran and cleared Accept; eOnClose is then not raised.
    if (DoEvent(eOnCloseQuery, nullptr, &p) && !p.Accept) {
        if (e.CanVeto()) e.Veto();
        return;
    }
    const wxWeakRef<wxWindow> alive = this;
    DoEvent(eOnClose);
    // Skipping lets the dialog's own close handling follow. If the handler deleted the form, the
    // event must stop here.
    e.Skip(alive);
}

void TForm::OnSize(wxSizeEvent&) {
    // The handler or the layout may change the size and bring another size event, which would
    // start the layout again from within.
    if (resizing_) return;
    const Meanwhile noOther(resizing_, true);
    DoEvent(eOnResize);
    RelayoutVCL();
}

TFormM::TFormM(wxWindow* main) {
    window_ = main;
    own_window_ = false;
}

TFormM::~TFormM() {
    // Emptied here, before the base destructors run, so that they find no main window to work on.
    window_ = nullptr;
    handler_.reset();
}

// Frames.

TFrame::TFrame(TControl*) : TwxVCLform(this) { Bind(wxEVT_SIZE, &TFrame::OnSize, this); }

TFrame::~TFrame() = default;

void TFrame::Create_wx(TControl* parent) {
    TwxVCLform::Create_wx(parent ? parent->Window() : nullptr, true, nullptr);
    Raise();
}

TvclObject* TFrame::Creat(TControl* parent) {
    Create_wx(parent);
    return this;
}

void TFrame::DoOnResize(wxSizeEvent&) {
    if (resizing_) return;
    const Meanwhile noOther(resizing_, true);
    client_ = GetClientSize();
    DoEvent(eOnResize);
    RelayoutVCL();
}

bool TFrame::CreaEvento_WX(eTipoEventos kind) { return kind == eOnResize || TwxVCLform::CreaEvento_WX(kind); }

// Calls wxWindow's version on purpose: that of wxPanel would hand the focus to a child. Without a
// window there is nothing to focus.
void TFrame::SetFocus() {
    if (GetHandle()) wxWindow::SetFocus();
}

void TFrame::InitWithData(TwxVCLform& form, int index) {
    auto& places = form.controls_;
    // Taking the data out marks the place as filled. A second call for the same index finds null
    // and reports the error, as does an index that doesn't exist.
    const std::unique_ptr<TDataDFM> data =
        places.Existe(index) ? std::move(places[index].frame_data) : nullptr;
    if (!data) return ErrorWXVCL("!dataFr creating Frane.");
    DfmData << *data;
    if (TControl* parent = Parent; parent && parent->ChildControls().Busca_Numero(this) >= 0)
        TakePlaceInOrder(form, index);
    if (!data->Visible) Hide();
    if (TControl* parent = Parent) {
        const TRectwxDlg r(*data, *parent);
        SetSize(r.x, r.y, r.width, r.height, wxSIZE_AUTO);
    }
    // The objects inside are controls of the frame that the form has handlers for.
    for (int i = index + 1; places.Existe(i) && places[i].level > places[index].level; i++)
        if (const std::unique_ptr<TDataDFM> inherited = std::move(places[i].frame_data))
            SetControlInherited(*inherited);
    // Comes after the loop, when the frame and its controls have the handlers that the form names
    // for them.
    Link_Events();
    if (TControl* parent = Parent) parent->RelayoutVCL();
}

// A frame is made after the other controls, but laid out and reached by Tab where the description has it.
void TFrame::TakePlaceInOrder(TwxVCLform& form, int index) {
    const auto& places = form.controls_;
    // Counts the earlier places on the same level that already have a control. With A, F1, B, F2
    // in the description and F2 made first, F2 gets position 2 behind A and B; F1 then counts A
    // alone and moves to 1, giving A, F1, B, F2.
    int position = 0;
    for (int i = index - 1; i >= 0 && places[i].level >= places[index].level; i--)
        if (places[i].level == places[index].level && !places[i].frame_data) position++;
    VectorP<TControl>& siblings = Parent->ChildControls();
    if (position >= siblings.Numero()) return;
    siblings.Desplaza(siblings.Busca_Numero(this), position);
    // The tab order can be changed among windows of one parent, so siblings without a window or
    // with another parent are passed over.
    for (int i = position + 1; i < siblings.Numero(); i++)
        if (wxWindow* next = siblings[i].Window(); next && next->GetParent() == GetParent())
            return MoveBeforeInTabOrder(next);
}

void TFrame::SetControlInherited(const TDataDFM& data) {
    for (TvclControl& c : controls_)
        if (c.name == data.Name) {
            // Takes over the handlers and nothing else, so the place and size given inside the
            // frame stay. A name that the frame doesn't have is ignored.
            if (c.control) c.control->DfmData.ImportaEventos(data);
            return;
        }
}

// The program.

TApplication* Application = new TApplication;

TApplication::~TApplication() = default;

void TApplication::SetMainFormWX(wxWindow* main) {
    // The first window stays; later calls change nothing.
    if (!main_form_) main_form_ = std::make_unique<TFormM>(main);
}

void InitVcl() {
    IgnoreKeysOfUnseenFields();
    KeepTypingFromAnswering();
    // CallAfter queues the call for the main thread's event loop and returns at once, so it runs
    // later and needs wxTheApp to exist.
    TProcesosLentosCB::Publish = [](std::function<void()> call) { wxTheApp->CallAfter(std::move(call)); };
    TRelojTierra::BusyCursor = [](bool busy) {
        // The cursor belongs to the main thread, so calls from others do nothing. Begin and end
        // are counted by the toolkit and must come in pairs.
        if (!wxIsMainThread()) return;
        if (busy)
            wxBeginBusyCursor();
        else
            wxEndBusyCursor();
    };
}

void Delete_Globals_VCLwx() {
    TProcesosLentosCB::Publish = nullptr;
    TRelojTierra::BusyCursor = nullptr;
    // exchange empties the global before the object is deleted, so code that runs during the
    // destructor and tests the pointer finds null.
    delete std::exchange(Screen, nullptr);
    delete std::exchange(Application, nullptr);
}

void TTopForms::Push(TForm* form) { top_form = form; }
void TTopForms::Pop(TForm*) { top_form = nullptr; }

// Falls back to the main window when no form is pushed, and answers null when there is neither.
void* TTopForms::GetTopHWND(bool) {
    const TControl* form = top_form;
    if (!form && Application) form = Application->MainForm();
    const wxWindow* window = form ? form->Window() : nullptr;
    return window ? window->GetHandle() : nullptr;
}

// Not as a dialog, which would end its modal loop.
void TTopForms::Hide() {
    if (top_form) top_form->wxTopLevelWindow::Show(false);
}

void TTopForms::UnHide() {
    // Goes round TForm::Show as Hide does, so the form comes back without being fitted, centred or
    // given a new focus.
    if (top_form) top_form->wxTopLevelWindow::Show(true);
}
