#include "vcl/controls/BitmapButton.h"

#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "files/io/TFicheroZKVdatos.h"
#include "vcl/controls/Buttons.h"
#include "vcl/forms/Forms.h"

namespace {

constexpr int kGlyphSizeDigits = 8;  // before the picture's file
constexpr int kReadBytes = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;
constexpr int kTextHeight = 16;

const char* StandardFile(int kind) {
    switch (kind) {
        case bkOK:
            return "bot_ok_vcl.bmp";
        case bkCancel:
        case bkNo:
            return "bot_cancel_vcl.bmp";
        case bkClose:
            return "bot_close_vcl.bmp";
        default:
            return nullptr;
    }
}

TSizeIG Measure(const DString& caption) {
    TSizeIG size{0, kTextHeight};
    if (!caption.strlen()) return size;
    IDC dc;
    if (dc.BeginPaintDib({0, 0, 10, 10})) size = dc.GetTextExtent(caption);
    TDibIG unused;
    dc.EndPaintDib(unused);
    return size.cx < 1 ? TSizeIG{kTextHeight, kTextHeight} : size;
}

}  // namespace

TvclObject* TBitBtn::Creat(TControl* parent) {
    Carga_Dibs_Data();
    const TRectwxDlg r(DfmData, *parent);
    wxBitmapButton::Create(parent->Window(), GetID(), wxNullBitmap, r.Pos(), r.Size(), wxBU_AUTODRAW);
    SetBitmapMargins(4, 4);
    Calcula_ModalResult();
    CreaEvento_WX(eOnClick);  // for the modal result, whoever handles the click
    SetCaption(DString(DfmData.Caption));
    return this;
}

bool TBitBtn::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnClick) return BindEvent(kind, &TBitBtn::OnPressed, wxEVT_BUTTON);
    return TControl::CreaEvento_WX(kind);
}

void TBitBtn::OnPressed(wxCommandEvent&) {
    const wxWeakRef<wxWindow> alive = this;
    DoEvent(eOnClick);
    if (alive) CloseWithModalResult(*this);
}

void TBitBtn::SetCaption(const char* text) {
    TControl::SetCaption(text);
    if (GetHandle()) Render_Dibs();
}

TBitBtn::TKindMng& TBitBtn::TKindMng::operator=(TBitBtnKind kind) {
    button_.DfmData.ButtonKind = kind;
    button_.Carga_Dibs_Data();
    if (button_.GetHandle()) button_.Render_Dibs();
    button_.Calcula_ModalResult();
    return *this;
}

void TBitBtn::Calcula_ModalResult() {
    if (ModalResult != TDataDFM().ModalResult) return;
    const int kind = DfmData.ButtonKind;
    if (kind == bkOK) ModalResult = 1;
    if (kind == bkCancel) ModalResult = 2;
    if (kind == bkClose) ModalResult = 11;
}

// The pictures.

void TBitBtn::Carga_Dibs_Data() {
    auto picture = std::make_unique<TDibIG>();
    picture_.reset();
    disabled_picture_.reset();
    if (!ReadGlyph(*picture) && !ReadStandard(*picture)) return;
    picture->SetYDirection(false);
    picture->Crea_Alphas_RightBottom(-1);
    picture_ = std::move(picture);

    const int width = picture_->Width(), height = std::abs(picture_->Height());
    if (DfmData.NumGlyphs != 2 || height >= width) return;
    disabled_picture_ = std::make_unique<TDibIG>();
    disabled_picture_->Crea(height, -height, picture_->Bits_Per_Pixel());
    disabled_picture_->StretchDIBits({0, 0, height, height}, {height, 0, 2 * height, height}, *picture_);
    DString error;
    picture_->Resize(width / 2, height, error, false);
}

bool TBitBtn::ReadGlyph(TDibIG& picture) const {
    if (DfmData.GlyphData.strlen() <= kGlyphSizeDigits) return false;
    DString bytes = DfmData.GlyphData.c_str() + kGlyphSizeDigits, error;
    int n = 0;
    if (!bytes.SacaHex(n)) return false;
    TFicheroZKVdatos file(kReadBytes, bytes.c_str(), n);
    return picture.Read_BMP_FicheroZKV(file, true, error) && picture.GetBits();
}

bool TBitBtn::ReadStandard(TDibIG& picture) {
    const char* file = StandardFile(DfmData.ButtonKind);
    if (!file) return false;
    DfmData.NumGlyphs = 2;
    TStringNomFitx name(file);
    name.Set_Path_Exe();
    name.cd("dfm.zip!");
    DString error;
    return picture.ReadFile_BMP(name, error) && picture.GetBits();
}

// The button's faces.

wxBitmap TBitBtn::Render_Dib_Text_2(const TDibIG* picture, bool enabled) const {
    const DString& caption = DfmData.Caption;
    const TSizeIG text = Measure(caption);
    const TSizeIG size =
        picture ? TSizeIG{picture->Width(), std::abs(picture->Height())} : TSizeIG{0, text.cy};
    const TRectIG face(0, 0, size.cx + text.cx, size.cy);
    TDibIGrasterizable dib;
    if (face.right < 1 || face.bottom < 1 || !dib.Crea(face.right, face.bottom)) return {};

    IDC dc;
    dc.BeginPaint(dib);
    dc.SetPen(TColoresIG::White);
    dc.SetBrush(TColoresIG::White);
    dc.Rectangle(face);
    if (picture) dc.StretchDIBits({0, 0, size.cx, size.cy}, {0, 0, size.cx, size.cy}, *picture);
    dc.SetTextColor(enabled ? TColoresIG::Black : TColoresIG::Gray);
    dc.SetBkMode(5);
    dc.SetBkColor(TColoresIG::White);
    dc.SetFont("Arial", 14);
    TRectIG place(size.cx, 0, face.right, face.bottom);
    dc.DrawTextA(caption, place, 8);
    dc.EndPaint();

    dib.SetAllAlphas(255);
    const std::unique_ptr<wxBitmap> bitmap(dib.Exporta_a_WX(true, &TColoresIG::White));
    return *bitmap;
}

void TBitBtn::Render_Dibs() {
    SetBitmapLabel(Render_Dib_Text_2(picture_.get(), true));
    SetBitmapDisabled(Render_Dib_Text_2(disabled_picture_.get(), false));
}
