#include "vcl/controls/Buttons.h"

#include "files/translations/TIdiomaDef.h"
#include "vcl/controls/BitmapButton.h"
#include "vcl/forms/Forms.h"

void CloseWithModalResult(TControl& button) {
    const int result = button.DfmData.ModalResult;
    if (result == 0 || result == TDataDFM().ModalResult) return;
    TwxVCLform* form = button.GetForm();
    if (!form || !form->Window()) return;
    form->ModalResult = result;
    form->Window()->Close();
}

TvclObject* TButton::Creat(TControl* parent) {
    if (const int kind = DfmData.ButtonKind; kind != bkCustom) {
        const TIdiomaWindows& words = PtrIdiomaDef->Windows;
        if (!DfmData.Caption.strlen())
            DfmData.Caption = (kind == bkOK      ? words.Accept
                               : kind == bkClose ? words.Close
                                                 : words.Cancel)
                                  .c_str();
        if (ModalResult == TDataDFM().ModalResult && !(kind == bkOK && DfmData.BuscaEvento(eOnClick)))
            ModalResult = kind == bkOK ? ANSWER_Ok : ANSWER_Cancel;
    }
    const TRectwxDlg r(DfmData, *parent);
    wxButton::Create(parent->Window(), GetID(), DfmData.Caption, r.Pos(), r.Size());
    CreaEvento_WX(eOnClick);  // for the modal result, whoever handles the click
    return this;
}

bool TButton::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnClick) return BindEvent(kind, &TButton::OnPressed, wxEVT_BUTTON);
    return TControl::CreaEvento_WX(kind);
}

void TButton::OnPressed(wxCommandEvent&) {
    const wxWeakRef<wxWindow> alive = this;
    DoEvent(eOnClick);
    if (alive) CloseWithModalResult(*this);
}

TvclObject* TCheckBox::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    wxCheckBox::Create(parent->Window(), GetID(), DfmData.Caption, r.Pos(), r.Size());
    return this;
}

bool TCheckBox::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnClick) return BindEvent(kind, &TCheckBox::OnClicked, wxEVT_CHECKBOX);
    return TControl::CreaEvento_WX(kind);
}

TvclObject* TRadioButton::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    wxRadioButton::Create(parent->Window(), GetID(), DfmData.Caption, r.Pos(), r.Size());
    return this;
}

bool TRadioButton::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnClick) return BindEvent(kind, &TRadioButton::OnSelected, wxEVT_RADIOBUTTON);
    return TControl::CreaEvento_WX(kind);
}

TvclObject* TRadioGroup::Creat(TControl* parent) {
    if (DfmData.Layout == loPlaced) DfmData.Layout = loColumn;
    TGroupBox::Creat(parent);
    none_ = new wxRadioButton(this, GetID(), "", wxDefaultPosition, wxDefaultSize, wxRB_GROUP);
    none_->Hide();
    return this;
}

bool TRadioGroup::CreaEvento_WX(eTipoEventos kind) {
    return kind == eOnClick || TGroupBox::CreaEvento_WX(kind);
}

void TRadioGroup::OnSelected(TvclObject*) {
    if (std::exchange(told_, items_.Chosen()) != items_.Chosen()) DoEvent(eOnClick);
}

void TRadioGroup::Buttons::Clear() {
    while (!rows_.empty()) Delete(GetCount() - 1);
}

int TRadioGroup::Buttons::InsertObjectV(int, const DString& text, void* data) {
    auto* button = new TRadioButton;  // the group's from now on
    button->Caption = text;
    button->Parent = &group_;
    button->OnClick.AddEvent_RunTime({&TRadioGroup::OnSelected, &group_});
    rows_.push_back({button, data});
    return GetCount() - 1;
}

void TRadioGroup::Buttons::AppendVecString(const wxArrayString& texts) {
    for (const wxString& text : texts) InsertObjectV(-1, text, nullptr);
}

void TRadioGroup::Buttons::Delete(int index) {
    if (index == Chosen()) Choose(-1);
    delete rows_.at(index).button;
    rows_.erase(rows_.begin() + index);
}

int TRadioGroup::Buttons::Chosen() const {
    for (int i = 0; i < GetCount(); i++)
        if (rows_[i].button->Checked) return i;
    return -1;
}

void TRadioGroup::Buttons::Focus() {
    if (!rows_.empty()) rows_[std::max(Chosen(), 0)].button->SetFocus();
}

void TRadioGroup::Buttons::Choose(int index) {
    (index >= 0 && index < GetCount() ? rows_[index].button : group_.none_)->SetValue(true);
    group_.told_ = Chosen();
}

TvclObject* TCheckListBox::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    wxCheckListBox::Create(parent->Window(), GetID(), r.Pos(), r.Size(), 0, nullptr);
    return this;
}

bool TCheckListBox::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnClick) return BindEvent(kind, &TCheckListBox::OnToggled, wxEVT_CHECKLISTBOX);
    return TControl::CreaEvento_WX(kind);
}

ValueMng<bool> TCheckListBox::TCheckedMng::operator[](int i) const {
    const auto n = static_cast<unsigned>(i);
    return {[&list = list_, n] { return list.IsChecked(n); },
            [&list = list_, n](bool on) { list.Check(n, on); }};
}
