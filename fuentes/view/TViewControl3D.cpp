/*
 * Draws a picture of buttons over the 3D view and finds the command under the mouse by looking up
 * a colour in a key picture of the same size. Pinta loads the pictures once, records where and how
 * large it drew them, and lays the area of the pressed or else the highlighted command on top.
 * GetCommandAt works from that record, so nothing can be hit before the first painting. The mouse
 * methods only change the state and draw nothing.
 */
#include "view/TViewControl3D.h"

#include "base/Platform.h"
#include "commands/Commands.h"
#include "drawing/IDC.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "settings/NightColours.h"

namespace {

// These must equal the colours of the key picture exactly, as they are compared without tolerance.
// Black is a key too, so the space between the buttons needs a colour that isn't listed.
constexpr struct Area {
    TColorIG key;
    int command;
} kAreas[] = {
    {{255, 242, 92}, CMD_ZoomIn},          {{125, 255, 111}, CMD_ZoomOut},     {{0, 0, 255}, CMD_CursorUp},
    {{252, 0, 255}, CMD_CursorDown},       {{0, 255, 0}, CMD_CursorLeft},      {{255, 0, 0}, CMD_CursorRight},
    {{117, 255, 117}, CMD_Turn3DViewLeft}, {{137, 0, 0}, CMD_Turn3DViewRight}, {{145, 0, 147}, CMD_TiltLess},
    {{103, 103, 255}, CMD_TiltMore},       {{0, 0, 0}, CMD_RaiseEye},          {{0, 255, 223}, CMD_LowerEye}};

// Without its alpha, a pixel is compared by its colour alone.
TColorIG KeyAt(const TDibIG& keys, int x, int y) {
    TColorIG key = keys.GetPixel(x, y);
    key.SetAlpha(0);
    return key;
}

}  // namespace

// The four quarters of the picture, top row first. Drawing would lower their depth, and so would the cache of
// symbols, which spoils the key colours.
struct TViewControl3D::Pictures {
    TDibIG normal, pressed, highlighted, keys;
    TDibIG atNight;  // the normal one, which would dazzle then

    TRectIG Whole() const { return {0, 0, keys.Width(), std::abs(keys.Height())}; }

    static std::shared_ptr<const Pictures> Load() {
        TStringNomFitx file("ViewControl3D.png");
        file.Set_Path_ExeD("symbols/skins");
        TDibIGformat whole;
        DString error;
        if (!whole.Lee(file, error)) return nullptr;
        // Dim and PonAlphasPorColor step through the bits by four bytes a pixel.
        whole.ConvertDIB_Bits(32);
        whole.SetYDirection(false);
        auto pictures = std::make_shared<Pictures>();
        // A picture 400 wide gives quarters from 0, 100, 200 and 300; of one 402 wide the last two
        // columns are left out.
        TRectIG quarter(0, 0, whole.Width() / 4, std::abs(whole.Height()));
        for (TDibIG* part :
             {&pictures->normal, &pictures->pressed, &pictures->highlighted, &pictures->keys}) {
            if (!whole.Copia_Trozo(*part, quarter)) return nullptr;
            quarter.Desplaza(quarter.Ancho(), 0);
        }
        pictures->atNight.Asigna(pictures->normal);
        Dim(pictures->atNight);
        return pictures;
    }

    static void Dim(TDibIG& image) {
        // 255 becomes 102. The fourth byte, the alpha, is kept, so the shape stays the same.
        constexpr int kPixelBytes = 4, kColours = 3, kShare = 40;  // percent
        for (int y = 0; y < std::abs(image.Height()); y++) {
            uint8_t* pixel = image.GetBits() + y * image.LineSizeBytes();
            for (int x = 0; x < image.Width(); x++, pixel += kPixelBytes)
                for (int i = 0; i < kColours; i++) pixel[i] = uint8_t(pixel[i] * kShare / 100);
        }
    }
};

void TViewControl3D::Pinta(IDC& dc) {
    // Set even when loading fails, so that a missing picture isn't looked for at each painting.
    if (!std::exchange(loaded_, true)) pictures_ = Pictures::Load();
    if (!pictures_) return;
    scale_ = std::max(dc.screen_scale, 1.f);
    const auto scaled = [&](int pixels) { return int(pixels * scale_); };
    const TRectIG whole = pictures_->Whole();
    // At a scale of 1.5 the position 20 becomes 30, and a picture 100 wide takes 150 pixels.
    drawn_ = TRectIG(TPointIG(scaled(position.x), scaled(position.y)),
                     TSizeIG{scaled(whole.right), scaled(whole.bottom)});
    dc.StretchDIBits(drawn_, whole, NightColours() ? pictures_->atNight : pictures_->normal);
    if (pressed_ != kNoCommand)
        Paint(dc, pressedOverlay_, pictures_->pressed, pressed_);
    else if (highlighted_ != kNoCommand)
        Paint(dc, highlightOverlay_, pictures_->highlighted, highlighted_);
}

void TViewControl3D::Paint(IDC& dc, Overlay& overlay, const TDibIG& look, int command) {
    // The overlay is made anew only when its command changes; otherwise the one from the last
    // painting is used again.
    if (std::exchange(overlay.command, command) != command) {
        overlay.dib.Deletea();
        overlay.dib.Asigna(look);
        // The search can't miss: the command came from GetCommandAt, which takes it from kAreas.
        PonAlphasPorColor(overlay.dib, std::ranges::find(kAreas, command, &Area::command)->key);
    }
    dc.StretchDIBits(drawn_, pictures_->Whole(), overlay.dib);
}

void TViewControl3D::PonAlphasPorColor(TDibIG& image, const TColorIG& key) const {
    constexpr int kPixelBytes = 4, kAlphaByte = 3;
    for (int y = 0; y < std::abs(image.Height()); y++) {
        uint8_t* row = image.GetBits() + y * image.LineSizeBytes();
        for (int x = 0; x < image.Width(); x++)
            if (KeyAt(pictures_->keys, x, y) != key) row[x * kPixelBytes + kAlphaByte] = 0;
    }
    image.transparency.reset();
    image.Deletea_Textura();
}

bool TViewControl3D::GetCommandAt(const TPointIG& point, int& command, TColorIG& key) const {
    command = kNoCommand;
    if (!pictures_ || point.x < drawn_.left || point.x >= drawn_.right || point.y < drawn_.top ||
        point.y >= drawn_.bottom)
        return false;
    // Back to the picture's own pixels: with the left edge at 30 and a scale of 1.5, x = 45 is
    // column 10.
    key = KeyAt(pictures_->keys, int((point.x - drawn_.left) / scale_), int((point.y - drawn_.top) / scale_));
    const auto area = std::ranges::find(kAreas, key, &Area::key);
    if (area != std::end(kAreas)) command = area->command;
    return command != kNoCommand;
}

bool TViewControl3D::MouseDown(const TPointIG& point) {
    TColorIG key;
    // The first Get_milisegs_rep then counts from this press.
    lastRepetition_ = GetTickCountAdv();
    return GetCommandAt(point, pressed_, key);
}

bool TViewControl3D::MouseMove(const TPointIG& point) {
    const int before = highlighted_;
    TColorIG key;
    // Beside the buttons this sets kNoCommand, which ends the highlight.
    GetCommandAt(point, highlighted_, key);
    return highlighted_ != before;
}

bool TViewControl3D::MouseUp(const TPointIG&) { return std::exchange(pressed_, kNoCommand) != kNoCommand; }

int TViewControl3D::Get_milisegs_rep() {
    const unsigned now = GetTickCountAdv();
    // Unsigned subtraction stays right when the counter wraps: from 0xFFFFFFF0 to 0x10 is 32.
    return static_cast<int>(now - std::exchange(lastRepetition_, now));
}
