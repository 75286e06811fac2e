#pragma once
#include <wx/gauge.h>
#include <wx/imaglist.h>
#include <wx/panel.h>
#include <wx/scrolbar.h>
#include <wx/slider.h>
#include <wx/stattext.h>
#include <wx/toolbar.h>

#include "vcl/TControl.h"
#include "vcl/ValueMng.h"

// The containers that frame and lay out what is in them, and the bars.

enum TBevelCut { bvNone = 0, bvRaised = 2 };

class TPanel : public wxPanel, public TwxVCLsize {
public:
    class TBevelMng {
    public:
        explicit TBevelMng(TPanel& panel) : panel_(panel) {}
        TBevelMng& operator=(TBevelCut bevel);
        TBevelMng& operator=(const TBevelMng& o) { return *this = static_cast<TBevelCut>(o); }
        operator TBevelCut() const { return static_cast<TBevelCut>(panel_.DfmData.BevelOuter); }

    private:
        TPanel& panel_;
    };

    explicit TPanel(TControl* = nullptr);
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    void DoOnResize(wxSizeEvent& e) override;
    void AplyPadding(wxRect& area) const override;

    TBevelMng BevelOuter{*this};
    int BorderColor = -1;  // a TColorIG, for a plain outline; -1: the raised border
    TOnEventMng OnEnter{this, eOnEnter}, OnExit{this, eOnExit};

protected:
    void CreateEventPaint();
    virtual void OnPaint(wxPaintEvent&);
    void DrawRectBorder_Raised(wxDC& dc, const wxRect& rect) const;

private:
    bool resizing_ = false, paint_bound_ = false;
    wxSize client_{0, 0};  // at the last resize
};

// A panel without a border that places its controls by what they need: TColumnPanel, TRowPanel, TFieldsPanel
// and TButtonsPanel of form descriptions.
template <TLayoutKind kind>
class TLayoutPanel : public TPanel {
public:
    using TPanel::TPanel;
    TvclObject* Creat(TControl* parent) override {
        DfmData.Layout = kind;
        DfmData.BevelOuter = bvNone;
        return TPanel::Creat(parent);
    }
};

// Controls under a title. With a Layout they are indented below it; else a line runs around them.
class TGroupBox : public TPanel {
public:
    using TPanel::TPanel;
    TvclObject* Creat(TControl* parent) override;
    void AplyPadding(wxRect& area) const override;
    void SetCaption(const char* text) override;
    wxSize TitleSize() const;  // 0 by 0 without a title

protected:
    void OnPaint(wxPaintEvent&) override;

private:
    wxStaticText* title_ = nullptr;  // the panel's window owns it
};

class TTrackBar : public wxSlider, public TControl {
public:
    explicit TTrackBar(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;

    ValueMng<int> Position{[this] { return GetValue(); }, [this](int v) { SetValue(v); }};
    ValueMng<int> Min{[this] { return min_; }, [this](int v) { Limit(v, DfmData.Max); }};
    ValueMng<int> Max{[this] { return DfmData.Max; }, [this](int v) { Limit(min_, v); }};
    TOnEventMng OnChange{this, eOnChange};

private:
    void Limit(int min, int max);
    void OnMoved(wxScrollEvent& e);
    int min_ = 0;
};

class TScrollBar : public wxScrollBar, public TControl {
public:
    explicit TScrollBar(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    bool AcceptsFocus() const override { return false; }

    void iSetPosition(int position);       // with the sizes below; raises OnChange when the thumb moves
    void pe_iSetPosition(void* position);  // for a deferred call, whose data is the number; raises nothing

    ValueMng<int> Position{[this] { return GetThumbPosition(); }, [this](int v) { iSetPosition(v); }};
    // These count at the next iSetPosition.
    int& Max = DfmData.Max;
    int Min = 0;
    int PageSize = 1;  // how much is seen at once: the thumb
    int SmallChange = 10;
    int Kind = 0;  // 1, before there is a window: vertical
    TOnEventMng OnChange{this, eOnChange};

private:
    void PlaceParts(int position);
    void OnMoved(wxScrollEvent& e);
};

class TProgressBar : public wxGauge, public TControl {
public:
    explicit TProgressBar(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;

    ValueMng<int> Max{[this] { return GetRange(); }, [this](int v) { SetMax(v); }};            // 33 at first
    ValueMng<int> Position{[this] { return GetValue(); }, [this](int v) { SetPosition(v); }};  // at most Max

private:
    void SetMax(int max);
    void SetPosition(int position);
};

class TToolBar : public wxToolBar, public TControl {
public:
    explicit TToolBar(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool Enable(bool = true) override { return true; }  // never disabled
};

class TCoolBar : public TToolBar {
public:
    using TToolBar::TToolBar;
};

// It has no window.
class TToolButton : public TControl {
public:
    explicit TToolButton(TControl* = nullptr) : TControl(nullptr) {}
    TvclObject* Creat(TControl* parent) override { return parent; }
};

// Pictures of one size, Width by Height pixels, for list and tree views.
class TImageList : public wxImageList, public TControl {
public:
    explicit TImageList(TControl* = nullptr) : TControl(nullptr) {}
    TvclObject* Creat(TControl* parent) override;
};
