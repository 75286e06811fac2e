#pragma once
#include <wx/bmpbuttn.h>

#include <memory>

#include "drawing/bitmaps/TDibIG.h"
#include "vcl/TControl.h"

enum TBitBtnKind { bkCustom = 0, bkOK = 1, bkCancel = 2, bkNo = 5, bkClose = 6 };

// A button with a picture and a caption, both drawn by the program. The picture is that of the form
// description, else the standard one of the kind. Where it holds two squares side by side, the right one is
// shown while the button is disabled.
class TBitBtn : public wxBitmapButton, public TControl {
public:
    class TKindMng {  // brings its picture and its modal result
    public:
        explicit TKindMng(TBitBtn& button) : button_(button) {}
        TKindMng& operator=(TBitBtnKind kind);
        TKindMng& operator=(const TKindMng& o) { return *this = static_cast<TBitBtnKind>(o); }
        operator TBitBtnKind() const { return static_cast<TBitBtnKind>(button_.DfmData.ButtonKind); }

    private:
        TBitBtn& button_;
    };

    explicit TBitBtn(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    void SetCaption(const char* text) override;

    TKindMng Kind{*this};
    int& ModalResult = DfmData.ModalResult;  // 0, 333: none
    TOnEventMng OnClick{this, eOnClick}, OnDragOver{this, eOnDragOver};

private:
    void Carga_Dibs_Data();
    bool ReadGlyph(TDibIG& picture) const;
    bool ReadStandard(TDibIG& picture);
    void Calcula_ModalResult();
    wxBitmap Render_Dib_Text_2(const TDibIG* picture, bool enabled) const;
    void Render_Dibs();
    void OnPressed(wxCommandEvent&);

    std::unique_ptr<TDibIG> picture_, disabled_picture_;
};

class TSpeedButton : public TBitBtn {  // the same under another name
public:
    using TBitBtn::TBitBtn;
};
