#pragma once
#include <wx/calctrl.h>  // before the date control, which else would take another class for the calendar
#include <wx/colourdata.h>
#include <wx/combo.h>
#include <wx/datectrl.h>
#include <wx/dateevt.h>

#include "base/TTemps.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"

enum TDateTimeKind { dtkDate = 0, dtkTime = 1 };

// Shows and reads dates as the program writes them, 05-03-2024. The toolkit's control knows only the order of
// its own language.
class TDatePickerPriv : public wxDatePickerCtrl, public TControl {
public:
    explicit TDatePickerPriv(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    void SetValue(const wxDateTime& date) override;
    bool IsListOpen() const { return combo_ && combo_->IsPopupShown(); }
    void CloseList() { combo_->Dismiss(); }
    wxString Refused() const;

private:
    void OnDateChanged(wxDateEvent&) { DoEvent(eOnChange); }
    void OnTyped(wxCommandEvent&);
    void ShowDate();

    wxComboCtrl* combo_ = nullptr;  // that the toolkit's control is made of
    wxString refused_;              // stood there when the keys went elsewhere
};

// Takes a date, or a time of day. A date that is read back has the time 03:00:00; a time has the date of the
// value assigned last.
class TDateTimePicker : public TPanel {
public:
    class TDateTimeMng {
    public:
        explicit TDateTimeMng(TDateTimePicker& picker) : picker_(picker) {}
        TDateTimeMng& operator=(const TTemps& value) {
            picker_.SetTemps(value);
            return *this;
        }
        TDateTimeMng& operator=(const TDateTimeMng& o) { return *this = static_cast<TTemps>(o); }
        operator TTemps() const;
        operator TTempsLocal() const;

    private:
        TDateTimePicker& picker_;
    };

    using TPanel::TPanel;
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    // On both the date and the time that it is made of; they are the handler's sender.
    bool AddEvent_RunTime(TvclObject* target, const UEventFuncts& method, eTipoEventos kind) override;

    void SetKind(TDateTimeKind kind);
    void SetTemps(const TTemps& value);
    void GetTemps(TTemps& value) const;
    // What was typed last, if that is no date, or no time; the value is still the one before.
    wxString Refused() const;
    TEdit& TimeEdit() const { return *time_; }
    bool IsListOpen() const { return date_->IsListOpen(); }
    void CloseList() { date_->CloseList(); }

    TDateTimeMng DateTime{*this};
    TOnEventMng OnChange{this, eOnChange};

private:
    void OnChildChange(TvclObject*) { DoEvent(eOnChange); }

    TTemps value_;
    TEdit* time_ = nullptr;  // these two are child controls
    TDatePickerPriv* date_ = nullptr;
};

// The dialog in which one chooses a colour.
class TColorDialog {
public:
    explicit TColorDialog(TControl* = nullptr) {}
    bool Execute();  // false: cancelled, and nothing changes

    TColorIG Color;
    wxColourData Data;  // with the colours that the user keeps
};
