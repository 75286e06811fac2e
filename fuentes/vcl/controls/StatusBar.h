#pragma once
#include <wx/statusbr.h>

#include "vcl/TControl.h"

class TCanvas;
class TPaintBox;
class TStatusBar;

enum class TStatusPanelStyle { Text = 0, OwnerDraw = 1 };

// A field of a status bar: a text, or painted by the bar's OnDrawPanel handler.
class TStatusPanel : public TvclObject {
public:
    class TTextMng {
    public:
        explicit TTextMng(TStatusPanel& panel) : panel_(panel) {}
        TTextMng& operator=(const DString& text);
        TTextMng& operator=(const TTextMng& o) { return *this = static_cast<DString>(o); }
        operator DString() const { return panel_.text_; }

    private:
        TStatusPanel& panel_;
    };
    class TStatusPanelStyleMng {
    public:
        explicit TStatusPanelStyleMng(TStatusPanel& panel) : panel_(panel) {}
        TStatusPanelStyleMng& operator=(TStatusPanelStyle style) {
            panel_.SetStyle(style);
            return *this;
        }
        TStatusPanelStyleMng& operator=(const TStatusPanelStyleMng&) = delete;

    private:
        TStatusPanel& panel_;
    };

    TStatusPanel(TStatusBar& bar, int index) : Index(index), bar_(bar) {}
    void SetStyle(TStatusPanelStyle style);
    void DoOnResize();  // puts what is painted over the field

    TTextMng Text{*this};
    TStatusPanelStyleMng Style{*this};
    const int Index;
    TPaintBox* Box() const { return box_; }  // null for a text

private:
    TStatusBar& bar_;
    DString text_;
    TPaintBox* box_ = nullptr;  // a control of the bar
};

// The bar along a window's bottom edge: `bar->Panels.Items[1].Text = "ready";`
class TStatusBar : public wxStatusBar, public TControl {
public:
    class TPanelsMng {
    public:
        class TItemsMng {
        public:
            explicit TItemsMng(TStatusBar& bar) : bar_(bar) {}
            TStatusPanel& operator[](int i);  // made when missing, with those before it

        private:
            TStatusBar& bar_;
        };
        explicit TPanelsMng(TStatusBar& bar) : Items(bar) {}
        TItemsMng Items;
        int Count = 0;  // for the owner's use
    };
    class TSimpleTextMng {  // the first field's
    public:
        explicit TSimpleTextMng(TStatusBar& bar) : bar_(bar) {}
        TSimpleTextMng& operator=(const DString& text);
        TSimpleTextMng& operator=(const TSimpleTextMng&) = delete;

    private:
        TStatusBar& bar_;
    };

    explicit TStatusBar(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;

    TSimpleTextMng SimpleText{*this};
    TPanelsMng Panels{*this};
    TCanvas* Canvas = nullptr;  // of the panel being drawn, during OnDrawPanel
    TOnEventMng OnDblClick{this, eOnDblClick}, OnContextPopup{this, eOnContextPopup},
        OnDrawPanel{this, eOnDrawPanel};

    bool CreaEvento_WX(eTipoEventos kind) override;
    void OnResizePanels(TvclObject*);
    void OnPaintUnPanel(TvclObject* sender);

private:
    VectorP<TStatusPanel> panels_{5, 5};
};
