/*
 * Creates labels and edits from DfmData and gives form code properties for their text, selection
 * and password mode. Most properties work on either side of Creat: without a window they use
 * stored values, with one they use the window itself. A labelled edit also carries a separate
 * label that is placed above it and shown and hidden with it.
 */
#include "vcl/controls/TextControls.h"

#include <algorithm>

#include "vcl/forms/Forms.h"

TTextMng& TTextMng::operator=(const DString& text) {
    if (owner_.Window()->GetHandle())
        entry_.SetValue(text);
    else
        owner_.DfmData.Text = text;
    return *this;
}

TTextMng::operator DString() const {
    return owner_.Window()->GetHandle() ? DString(entry_.GetValue()) : owner_.DfmData.Text;
}

TvclObject* TLabel::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    // A label that resized itself to its text would leave no room in which to align it.
    long style = DfmData.Alignment == 1   ? wxALIGN_RIGHT | wxST_NO_AUTORESIZE
                 : DfmData.Alignment == 2 ? wxALIGN_CENTRE_HORIZONTAL | wxST_NO_AUTORESIZE
                                          : 0;
    if (DfmData.WordWrap) style |= wxST_NO_AUTORESIZE;
    wxStaticText::Create(parent->Window(), GetID(), DfmData.Caption, r.Pos(), r.Size(), style);
    return this;
}

// The click comes from how the button is released.
bool TLabel::CreaEvento_WX(eTipoEventos kind) {
    return TControl::CreaEvento_WX(kind == eOnClick ? eOnMouseUp : kind);
}

TLabel::TFont::TColorMng& TLabel::TFont::TColorMng::operator=(const TColorIG& colour) {
    label_.SetForegroundColour(colour);
    return *this;
}

// The edits.

void TEdit::CreateText(TControl& parent, long style) {
    const TRectwxDlg r(DfmData, parent);
    if (DfmData.ReadOnly) style |= wxTE_READONLY;
    wxTextCtrl::Create(parent.Window(), GetID(), DfmData.Text, r.Pos(), r.Size(), style);
}

TvclObject* TEdit::Creat(TControl* parent) {
    CreateText(*parent, DfmData.PasswordChar.strlen() ? wxTE_PASSWORD : 0);
    SetMinSize({10, 10});
    return this;
}

bool TEdit::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnSelectionChange) return true;  // accepted, never raised
    if (kind == eOnChange) return BindEvent(kind, &TEdit::OnTextChanged, wxEVT_TEXT);
    return TControl::CreaEvento_WX(kind);
}

void TEdit::OnTextChanged(wxCommandEvent&) { DoEvent(eOnChange); }

TEdit::TSelMng::operator int() const {
    if (!edit_.GetHandle()) return value_;
    long from, to;
    edit_.GetSelection(&from, &to);
    // One class serves both properties, told apart by length_. With characters 3 to 8 selected,
    // SelStart gives 3 and SelLength 5.
    return static_cast<int>(length_ ? to - from : from);
}

TEdit::TSelMng& TEdit::TSelMng::operator=(int value) {
    value_ = value;
    if (edit_.GetHandle()) {
        // Combines the two values assigned last, not what the user has selected since. SelStart =
        // 3 followed by SelLength = 5 selects from 3 to 8.
        const int from = edit_.SelStart.value_;
        edit_.SetSelection(from, from + edit_.SelLength.value_);
    }
    return *this;
}

TEdit::TPasswordCharMng& TEdit::TPasswordCharMng::operator=(const char* character) {
    edit_.DfmData.PasswordChar = character;
    if (edit_.GetHandle()) {
        const long style = edit_.GetWindowStyle() & ~wxTE_PASSWORD;
        // Only whether the text is empty counts; the toolkit chooses the character that is shown.
        edit_.SetWindowStyle(edit_.DfmData.PasswordChar.strlen() ? style | wxTE_PASSWORD : style);
    }
    return *this;
}

TvclObject* TMemo::Creat(TControl* parent) {
    CreateText(*parent, wxTE_MULTILINE | wxTE_RICH);
    SetMinSize({10, 10});
    return this;
}

// Made here, without a window, so that the label exists before Creat.
TLabeledEdit::TLabeledEdit(TControl*) : label_(new TLabel) {}

// The label's window is a sibling of the edit and not its child, so the edit has to delete it
// itself.
TLabeledEdit::~TLabeledEdit() { delete label_.get(); }

TvclObject* TLabeledEdit::Creat(TControl* parent) {
    CreateText(*parent, 0);
    const TRectwxDlg r(DfmData, *parent);
    // A character height of 16 puts the label 20 pixels higher than the edit, one of 28 puts it 28
    // higher.
    const int above = std::max(20, parent->Window()->GetCharHeight());  // with large letters, more
    // Bypasses TLabel::Creat, which would read the label's own DfmData; caption and place come
    // from the edit's.
    static_cast<wxStaticText*>(label_.get())
        ->Create(parent->Window(), GetID(), DfmData.Caption, r.Pos() - wxPoint(0, above), r.Size());
    return this;
}

void TLabeledEdit::SetCaption(const char* text) {
    TEdit::SetCaption(text);
    if (label_) label_->Caption = text;
}

bool TLabeledEdit::Show(bool show) {
    // Before Creat the label has no window that could be shown.
    if (label_ && label_->GetHandle()) label_->Show(show);
    return TEdit::Show(show);
}
