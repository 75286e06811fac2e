#include "vcl/controls/DateRichColour.h"

#include <wx/colordlg.h>
#include <wx/valtext.h>

#include <optional>

#include "vcl/forms/Forms.h"

namespace {

// The year may stand first, or have only its last two digits.
std::optional<wxDateTime> ReadDate(wxString text) {
    constexpr int kFirstOfLastCentury = 70;
    text.Replace("/", "-");
    text.Replace(".", "-");
    const bool yearFirst = text.BeforeFirst('-').length() == 4;
    if (const wxString year = text.AfterLast('-'); !yearFirst && year.length() == 2)
        text.insert(text.length() - 2, wxAtoi(year) < kFirstOfLastCentury ? "20" : "19");
    wxDateTime date;
    wxString::const_iterator end;
    if ((!yearFirst && text.AfterLast('-').length() != 4) ||
        !date.ParseFormat(text, yearFirst ? "%Y-%m-%d" : "%d-%m-%Y", &end) || end != text.end())
        return {};
    return date;
}

// Hours and minutes will do. False: it is no time of day, and `value` may have changed.
bool ReadTime(DString text, TTemps& value) {
    if (text.Cuenta_Caracter(':') == 1) text << ":00";
    return value.Lee_Hora(text) && value.Hora >= 0;
}

}  // namespace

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
    // The calendar writes its day in that order, too, last when it closes: 10 June would become 6 October.
    const auto byCalendar = std::make_shared<bool>(false);
    combo_->Bind(wxEVT_TEXT, [byCalendar](wxCommandEvent& e) { e.Skip(!*byCalendar); });
    combo_->Bind(wxEVT_COMBOBOX_DROPDOWN, [byCalendar](wxCommandEvent& e) {
        *byCalendar = true;
        e.Skip();
    });
    combo_->Bind(wxEVT_COMBOBOX_CLOSEUP, [this, byCalendar](wxCommandEvent& e) {
        CallAfter([this, byCalendar] {
            *byCalendar = false;
            ShowDate();
        });
        e.Skip();
    });
    combo_->GetTextCtrl()->Bind(wxEVT_KILL_FOCUS, [this](wxFocusEvent&) {
        const wxString left = Refused();
        ShowDate();
        refused_ = left;
    });
    const auto showDate = [this](wxEvent& e) {
        refused_.clear();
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
    refused_.clear();
    ShowDate();
}

wxString TDatePickerPriv::Refused() const {
    return combo_ && !ReadDate(combo_->GetValue()) ? combo_->GetValue() : refused_;
}

// A date counts once its year is there.
void TDatePickerPriv::OnTyped(wxCommandEvent&) {
    refused_.clear();
    // A calendar that closes writes its date in the order of the toolkit's language.
    const wxWindow* const calendar = combo_->GetPopupWindow();
    if (calendar && calendar->IsShown() && combo_->GetValue() == combo_->GetPopupControl()->GetStringValue())
        return;
    const std::optional<wxDateTime> typed = ReadDate(combo_->GetValue());
    if (!typed || typed->IsSameDate(GetValue())) return;
    GetCalendar()->SetDate(*typed);
    wxDateEvent changed(this, *typed, wxEVT_DATE_CHANGED);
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
        if (TTemps typed = value; ReadTime(DString(time_->Text), typed)) value = typed;
        return;
    }
    const wxDateTime date = date_->GetValue();
    constexpr int kHour = 3;
    if (date.IsValid()) value = TTemps(date.GetYear(), date.GetMonth() + 1, date.GetDay(), kHour, 0, 0);
}

wxString TDateTimePicker::Refused() const {
    if (DfmData.DateKind != dtkTime) return date_->Refused();
    TTemps typed = value_;
    const wxString text = time_->GetValue();
    return ReadTime(DString(text), typed) ? wxString() : text;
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
