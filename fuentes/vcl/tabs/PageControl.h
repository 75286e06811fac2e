#pragma once
#include <wx/notebook.h>
#include <wx/panel.h>

#include "vcl/TControl.h"

// Pages that are reached by tabs. The sheets are the page control's children, in a form description and by
// code:
//
//     auto* sheet = new TTabSheet;
//     sheet->Set_PageControl(pages);
//     sheet->Caption = "Third";

class TTabSheet;

class TPageControl : public wxNotebook, public TControl {
public:
    class TPagesMng {
    public:
        explicit TPagesMng(TPageControl& pages) : pages_(pages) {}
        TTabSheet* operator[](int i) const;

    private:
        TPageControl& pages_;
    };

    explicit TPageControl(TControl* = nullptr) : TControl(this) {}
    ~TPageControl() override;
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;

    TPagesMng Pages{*this};
    TTabSheet* GetActivePage() const;  // null: none
    int GetActivePageIndex() const { return GetSelection(); }
    void SetActivePageIndex(int i);
    int GetPageIndex(const TTabSheet* sheet) const;  // -1: it is no page here
    using wxNotebook::RemovePage;
    void RemovePage(TTabSheet* sheet);  // doesn't delete it

    TOnEventMng OnChange{this, eOnChange}, OnChanging{this, eOnChanging};

private:
    void OnChanged(wxBookCtrlEvent& e);
    void OnAsked(wxBookCtrlEvent& e);
};

class TTabSheet : public wxPanel, public TwxVCLsize {
public:
    explicit TTabSheet(TControl* = nullptr);
    ~TTabSheet() override;
    TvclObject* Creat(TControl* parent) override;  // under a page control; its tab shows its name
    void Set_PageControl(TPageControl* pages);
    TPageControl* Get_PageControl() const;
    void SetCaption(const char* text) override;  // of the tab
    void SetFocus() override {}                  // only what is on it takes the focus
    using TwxVCLsize::RelayoutVCL;
    void RelayoutVCL(const wxRect& area) override;  // not before the page control is shown

    TOnEventMng OnEnter{this, eOnEnter};

private:
    void CreatePageWindow(TPageControl& pages, const wxPoint& pos, const wxSize& size, const wxString& text);
    void OnSize(wxSizeEvent& e);
    void MeasureAnchors();
    bool sized_ = false;
};
