#pragma once
#include <wx/odcombo.h>

#include <memory>

#include "vcl/TControl.h"
#include "vcl/ValueMng.h"
#include "vcl/controls/TextControls.h"
#include "vcl/lists/ItemLists.h"
#include "vcl/lists/PaintableList.h"

class TCanvas;

// The combo box and the list box. A form's OnDrawItem handler may paint their items, on the control's Canvas.

enum TDBLookupComboStyle {
    csDropDown = 0,       // its text can be edited
    csDropDownList = 1,   // a choice only
    csOwnerDrawFixed = 2  // ... whose items, and the chosen one, OnDrawItem paints
};

class TComboBox : public wxOwnerDrawnComboBox, public TControl {
public:
    class TStyleMng {  // counts when the window is made
    public:
        TStyleMng& operator=(TDBLookupComboStyle style) {
            style_ = style;
            return *this;
        }
        operator TDBLookupComboStyle() const { return style_; }
        long wxSyle() const;  // as the toolkit has it

    private:
        TDBLookupComboStyle style_ = csDropDownList;
    };

    // One that form code makes is 10 by 10 until it gets a size.
    explicit TComboBox(TControl* = nullptr);
    ~TComboBox() override;
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    void ShowPopup() override;
    using TControl::Visible;  // the toolkit's class has that name too

    TwxvclItemsA* const Items = &items_;
    TStyleMng Style;
    TTextMng Text{*this, *this};
    // -1: none
    ValueMng<int> ItemIndex{[this] { return GetSelection(); }, [this](int i) { SetSelection(i); }};
    ValueMng<bool> DroppedDown{[this] { return IsPopupShown(); },
                               [this](bool down) { down ? Popup() : Dismiss(); }};
    int ItemHeight = 0;      // in pixels; 0: as the font needs
    int DropDownCount = 20;  // how many items are seen at once
    TCanvas* Canvas = nullptr;
    TOnEventMng OnExit{this, eOnExit}, OnKeyDown{this, eOnKeyDown}, OnChange{this, eOnChange},
        OnDraw{this, eOnDrawItem};

protected:
    void OnDrawItem(wxDC& dc, const wxRect& rect, int item, int flags) const override;
    wxCoord OnMeasureItem(size_t item) const override;
    wxCoord OnMeasureItemWidth(size_t item) const override;

private:
    void OnSelected(wxCommandEvent&) { DoEvent(eOnChange); }
    void PaintAsChoice(wxPaintEvent&);

    TwxvclItemsC items_{*this};
    std::unique_ptr<TCanvas> canvas_;
};

class TListBox : public PaintableList, public TControl {
public:
    class TSelectedMng {
    public:
        explicit TSelectedMng(TListBox& list) : list_(list) {}
        ValueMng<bool> operator[](int i) const;

    private:
        TListBox& list_;
    };

    explicit TListBox(TControl* = nullptr);
    ~TListBox() override;
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    bool PassesToToolkit(eTipoEventos kind) const override;

    TwxvclItemsA* const Items = &items_;
    // -1: none
    ValueMng<int> ItemIndex{[this] { return GetSelection(); }, [this](int i) { SetSelection(i); }};
    TSelectedMng Selected{*this};  // `list->Selected[2] = true;`
    TCanvas* Canvas = nullptr;     // when owner-drawn
    TOnEventMng OnClick{this, eOnClick}, OnDblClick{this, eOnDblClick}, OnDraw{this, eOnDrawItem};

protected:
    void OnDrawItem(wxDC& dc, const wxRect& rect, size_t item) const override;

private:
    void OnSelected(wxCommandEvent&) { DoEvent(eOnClick); }
    void OnActivated(wxCommandEvent&) { DoEvent(eOnDblClick); }

    TwxvclItemsL items_{*this};
    bool owner_drawn_ = false;
    std::unique_ptr<TCanvas> canvas_;
};
