/*
 * Reads the tab pictures from disk once and paints tab bodies of any width from them.
 * InitPestanyas keeps the outcome in state_, so later calls answer from it without touching the
 * files, also after a failure. Pictures of tab bodies go on to TImageTab::Init, which cuts them
 * into three slices for Pinta; the close boxes and the button stay whole.
 */
#include "vcl/tabs/TabSkin.h"

#include "drawing/IDC.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"

namespace {

constexpr int kWarningNumber = 32001;
constexpr int kSlice = 10;  // pixels

// A DIB's height may be negative, which tells the order of its rows, so the rectangle takes the
// size without the sign.
TRectIG WholeRect(const TDibIG& picture) { return {0, 0, picture.Width(), std::abs(picture.Height())}; }

}  // namespace

TSkinPestanyas SkinPestanyas;

void WarnErrorFileSkins(const TStringNomFitx& file, const char* text) {
    DString warning = "Skin error: ";
    Warning_VarnoGPS(kWarningNumber, text ? text : (warning << file).c_str(), 0);
}

bool CargaImagenSkinB(const char* name, TDibIG& picture) {
    TStringNomFitx file(name);
    file.Set_Path_ExeD("symbols/skins");
    TDibIGformat read;
    DString error;
    // Reading into a local leaves the caller's picture as it was when this fails.
    if (!read.Lee(file, error)) {
        WarnErrorFileSkins(file, error);
        return false;
    }
    picture.Deletea();  // a picture that was painted before counts as premultiplied
    picture.Swap(read);
    file.StrcatNom("@2x");
    // The @2x picture is optional: if it is absent or can't be read, there is no warning and the
    // answer is still true.
    if (TDibIGformat large; TFitxUtils::Verifica_Existencia_Archivo(file) && large.Lee(file, error)) {
        picture.twice = std::make_unique<TDibIG>();
        picture.twice->Swap(large);
    }
    return true;
}

bool TSkinPestanyas::InitPestanyas() {
    if (state_ != NotLoaded) return state_ == Loaded;
    state_ = Failed;  // also while it loads: a warning may let a window paint
    bool loaded = true;
    const struct {
        const char* name;
        TImageTab& image;
    } tabs[] = {{"tab_under.png", tab},
                {"tab_normal.png", tab_selected},
                {"tab_active.png", tab_focused},
                {"over_background.png", under_mouse}};
    for (const auto& t : tabs) {
        TDibIG picture;
        // &= goes on after a failure, so the remaining pictures are still loaded, while && keeps
        // Init from cutting a picture that wasn't read.
        loaded &= CargaImagenSkinB(t.name, picture) && t.image.Init(picture);
    }
    const struct {
        const char* name;
        TDibIG& picture;
    } boxes[] = {{"x_repose.png", close},
                 {"x_over.png", closeHover},
                 {"x_pressed.png", closePressed},
                 {"new_window.png", nueva}};
    for (const auto& b : boxes) loaded &= CargaImagenSkinB(b.name, b.picture);
    if (loaded) state_ = Loaded;
    return loaded;
}

bool TImageTab::Init(TDibIG& picture) {
    picture.ConvertDIB_Bits(32);
    picture.SetYDirection(false);
    const int width = picture.Width(), height = std::abs(picture.Height());
    const auto cut = [&](TDibIG& part, int x) {
        return part.Crea(kSlice, -height, 32) &&
               part.StretchDIBits({0, 0, kSlice, height}, {x, 0, x + kSlice, height}, picture);
    };
    // In a picture 64 wide the slices begin at 0, 27 and 54. The single & has all three cut even
    // if one fails.
    return cut(left_, 0) & cut(middle_, width / 2 - kSlice / 2) & cut(right_, width - kSlice);
}

bool TImageTab::Pinta(IDC& dc, const TRectIG& r) const {
    dc.SetHalftoneMode(false);
    // For r from 5 to 105 the ends take 5 to 15 and 95 to 105, and the middle slice is stretched
    // over the 80 pixels between.
    const int from = r.left + left_.Width(), to = r.right - right_.Width();
    dc.StretchDIBits_Transparent({r.left, r.top, from, r.bottom}, WholeRect(left_), left_);
    dc.StretchDIBits_Transparent({to, r.top, r.right, r.bottom}, WholeRect(right_), right_);
    return dc.StretchDIBits_Transparent({from, r.top, to, r.bottom}, WholeRect(middle_), middle_);
}
