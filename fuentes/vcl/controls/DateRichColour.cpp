#include "vcl/controls/DateRichColour.h"

#include <wx/colordlg.h>
#include <wx/valtext.h>

#include "vcl/forms/Forms.h"

TvclObject* TDatePickerPriv::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    wxDatePickerCtrl::Create(parent->Window(), GetID(), wxDefaultDateTime, r.Pos(), r.Size());
    combo_ = dynamic_cast<wxComboCtrl*>(GetChildren().front());
    if (!combo_) return this;
    wxTextValidator characters(wxFILTER_INCLUDE_CHAR_LIST);
    characters.SetCharIncludes("0123456789-/.");
    combo_->SetValidator(characters);
    // Before the toolkit's own handlers, which would read and write the date in another order.
    combo_->Bind(wxEVT_TEXT, &TDatePickerPriv::OnTyped, this);
    combo_->GetTextCtrl()->Bind(wxEVT_KILL_FOCUS, [this](wxFocusEvent&) { ShowDate(); });
    const auto showDate = [this](wxEvent& e) {
        ShowDate();
        e.Skip();
    };
    Bind(wxEVT_CALENDAR_SEL_CHANGED, showDate);
    combo_->Bind(wxEVT_COMBOBOX_CLOSEUP, showDate);
    ShowDate();
    return this;
}

void TDatePickerPriv::ShowDate() {
    if (combo_) combo_->SetText(GetValue().Format("%d-%m-%Y"));
}

void TDatePickerPriv::SetValue(const wxDateTime& date) {
    wxDatePickerCtrl::SetValue(date);
    ShowDate();
}

// A date counts once its year is there. It may stand first, or have only its last two digits.
void TDatePickerPriv::OnTyped(wxCommandEvent&) {
    wxString text = combo_->GetValue();
    // A calendar that closes writes its date in the order of the toolkit's language.
    const wxWindow* const calendar = combo_->GetPopupWindow();
    if (calendar && calendar->IsShown() && text == combo_->GetPopupControl()->GetStringValue()) return;
    text.Replace("/", "-");
    text.Replace(".", "-");
    const bool yearFirst = text.BeforeFirst('-').length() == 4;
    if (!yearFirst && text.AfterLast('-').length() == 2) text.insert(text.length() - 2, "20");
    wxDateTime typed;
    wxString::const_iterator end;
    if ((!yearFirst && text.AfterLast('-').length() != 4) ||
        !typed.ParseFormat(text, yearFirst ? "%Y-%m-%d" : "%d-%m-%Y", &end) || end != text.end() ||
        typed.IsSameDate(GetValue()))
        return;
    GetCalendar()->SetDate(typed);
    wxDateEvent changed(this, typed, wxEVT_DATE_CHANGED);
    HandleWindowEvent(changed);
}

bool TDatePickerPriv::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnChange) return BindEvent(kind, &TDatePickerPriv::OnDateChanged, wxEVT_DATE_CHANGED);
    return TControl::CreaEvento_WX(kind);
}

TvclObject* TDateTimePicker::Creat(TControl* parent) {
    constexpr int kClient = 5;
    DfmData.BevelOuter = bvNone;
    TPanel::Creat(parent);
    time_ = new TEdit;
    date_ = new TDatePickerPriv;
    for (TControl* part : {static_cast<TControl*>(time_), static_cast<TControl*>(date_)}) {
        part->Align = kClient;
        part->Parent = this;
    }
    SetKind(static_cast<TDateTimeKind>(DfmData.DateKind));
    return this;
}

bool TDateTimePicker::CreaEvento_WX(eTipoEventos kind) {
    if (kind != eOnChange) return TControl::CreaEvento_WX(kind);
    if (!IsBound(kind)) TDateTimePicker::AddEvent_RunTime(this, &TDateTimePicker::OnChildChange, kind);
    return true;
}

bool TDateTimePicker::AddEvent_RunTime(TvclObject* target, const UEventFuncts& method, eTipoEventos kind) {
    time_->AddEvent_RunTime(target, method, kind);
    return date_->AddEvent_RunTime(target, method, kind);
}

void TDateTimePicker::SetKind(TDateTimeKind kind) {
    DfmData.DateKind = kind;
    time_->Visible = kind == dtkTime;
    date_->Visible = kind == dtkDate;
}

void TDateTimePicker::SetTemps(const TTemps& value) {
    value_ = value;
    if (DfmData.DateKind == dtkTime) {
        DString text;
        value.A_str_Hora(text, true, true, true, false);
        time_->Text = text;
    } else if (value.Es_Valido()) {
        date_->SetValue(wxDateTime(static_cast<wxDateTime::wxDateTime_t>(value.Dia),
                                   static_cast<wxDateTime::Month>(value.Mes - 1), value.Anyo));
    }
}

void TDateTimePicker::GetTemps(TTemps& value) const {
    value = value_;
    if (DfmData.DateKind == dtkTime) {
        value.Lee_Hora(DString(time_->Text));
        return;
    }
    const wxDateTime date = date_->GetValue();
    constexpr int kHour = 3;
    if (date.IsValid()) value = TTemps(date.GetYear(), date.GetMonth() + 1, date.GetDay(), kHour, 0, 0);
}

TDateTimePicker::TDateTimeMng::operator TTemps() const {
    TTemps value;
    picker_.GetTemps(value);
    return value;
}

TDateTimePicker::TDateTimeMng::operator TTempsLocal() const {
    TTempsLocal value;
    picker_.GetTemps(value);
    return value;
}

bool TColorDialog::Execute() {
    Data.SetColour(Color);
    Data.SetChooseFull(true);
    wxColourDialog dialog(nullptr, &Data);
    if (dialog.ShowModal() != wxID_OK) return false;
    Data = dialog.GetColourData();
    Color.Set(Data.GetColour());
    return true;
}
