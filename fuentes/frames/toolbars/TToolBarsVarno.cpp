/*
 * Lays out, paints and hit-tests bars of tool buttons, without running commands. Arrange measures
 * the texts and stores a rectangle in each visible button; drawing and point searches rely on
 * these, so clicks are judged by the latest layout. Bars are stacked across the toolbar in order,
 * and hidden ones take no room. The places under the mouse and of the last press are kept as bar
 * and button indexes, which ButtonAt checks before use.
 */
#include "frames/toolbars/TToolBarsVarno.h"

#include <wx/tokenzr.h>

#include <set>

#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDC.h"
#include "drawing/text/ShortName.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "frames/shell/Menus.h"
#include "vcl/forms/Forms.h"
#include "vcl/painting/SmoothShapes.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

constexpr int kIconSide = 24, kSeparatorSide = 8, kArrowWidth = 8, kMargin = 4, kStart = 2, kMoreWidth = 16;
constexpr int kCaptionStart = 5, kCaptionMargins = 12, kCaptionGap = 3, kSeparatorInset = 6;
constexpr double kCorner = 4;
constexpr TColorIG kHoverFill = 0xEFD3C6, kPressedFill = 0xE4B59E, kBorder = 0xCC764D;
constexpr float kLineInk = 0.18f;
constexpr int kAlpha = 3;

// Greys a pixel, its second channel counting double, and halves its alpha: 200, 100, 40 with alpha
// 255 becomes 110 three times with alpha 127.
void Fade(uint8_t* pixel) {
    std::fill_n(pixel, kAlpha, uint8_t((pixel[0] + 2 * pixel[1] + pixel[2]) / 4));
    pixel[kAlpha] /= 2;
}

// Draws the part at its own size, never scaled: 24 pixels in a room of 28 start 2 in. A picture
// without bits draws nothing.
void PaintCentred(IDC& dc, const TDibIG& picture, const TRectIG& part, const TRectIG& room) {
    const TPointIG corner(room.left + (room.Ancho() - part.Ancho()) / 2,
                          room.top + (room.Alto() - part.Alto()) / 2);
    if (picture.GetBits())
        dc.StretchDIBits_Transparent({corner, TSizeIG{part.Ancho(), part.Alto()}}, part, picture);
}

// Right and bottom edges are outside, so an empty rectangle, such as that of an unused overflow
// square, holds no point.
bool Holds(const TRectIG& r, const TPointIG& point) {
    return point.x >= r.left && point.x < r.right && point.y >= r.top && point.y < r.bottom;
}

void PaintText(IDC& dc, const DString& text, TRectIG room, int place = 0) {
    dc.DrawTextA(text, room, TextFormat::kMiddleVertical | place);
}

}  // namespace

// ---- Buttons

TToolButtonZKV::~TToolButtonZKV() { delete frame; }

// Only a command without an icon name of its own also gets the larger picture, cut from the same
// cell. Lightening for a dark theme comes last, when the pictures are loaded.
void TToolButtonZKV::LoadIcon() {
    const int cell = IDiconComanda(command.id);
    if (command.id == CMD_MapCache) {
        TSkinVarnoGPS::CargaImagenSkin(icon_, "toolbarCommand0341.png");
    } else if (SkinVarnoGPS.GetCommandImage(cell, command.icono, icon_) && !command.icono.strlen()) {
        if (const TDibIG* large = TSkinVarnoGPS::CargaImagenSkin("buttons48.png")) {
            icon_.twice = std::make_unique<TDibIG>();
            large->Copia_Trozo(*icon_.twice, TSkinVarnoGPS::Cell(*large, cell));
        }
    }
    if (CurrentTheme.IsDark()) ChangePixels(icon_, LightenInk);
}

void TToolButtonZKV::CreaDibDisable() {
    disabledIcon_.Asigna(icon_);
    if (icon_.twice) {
        disabledIcon_.twice = std::make_unique<TDibIG>();
        disabledIcon_.twice->Asigna(*icon_.twice);
    }
    ChangePixels(disabledIcon_, Fade);
}

// The faded copy is made when a disabled button is first drawn, and then kept. A substitute icon
// shows only while the button is enabled. The result may have no bits, which callers test.
const TDibIG& TToolButtonZKV::Picture() {
    if (enabled) return otherIcon ? *otherIcon : icon_;
    if (!disabledIcon_.GetBits() && icon_.GetBits()) CreaDibDisable();
    return disabledIcon_;
}

void TToolButtonZKV::GetSize(int& width, int& height) const {
    width = height = kind == Separator ? kSeparatorSide : kIconSide;
    if (frame) frame->GetSize(&width, &height);
    // A picture's size overrides the defaults. Bitmap heights are negative when rows run from the
    // top, hence the abs.
    if (icon_.GetBits()) width = icon_.Width(), height = std::abs(icon_.Height());
}

// ---- One bar

TToolButtonZKV& TToolBarZKV::AddControl(const DString& name, const TItemComanda& command, bool hasSubmenu) {
    // Each button has its own allocation, so this reference stays valid when the vector grows.
    TToolButtonZKV& button =
        *buttons.emplace_back(std::make_unique<TToolButtonZKV>(TToolButtonZKV::Button, command));
    button.LoadIcon();
    button.hint = name;
    button.hasSubmenu = hasSubmenu;
    // Without a picture nothing else would tell what it does.
    if (showCaptions || !button.Picture().GetBits()) button.caption = name;
    return button;
}

// A narrow button shows the first letters of its name. Where another's are the same, a later word says what
// sets the two apart; the shortest name has none.
void TToolBarZKV::ShortenCaptions() {
    constexpr size_t kLetters = 3;
    std::vector<TToolButtonZKV*> named;
    for (const auto& button : buttons)
        if (button->caption.strlen()) named.push_back(button.get());
    // Shortest first, so that the plainest name gets the plain letters; the stable sort keeps the
    // bar's order among equals. "Zoom", "Zoom in" and "Zoom out" become "Zoo", "Zo2" and "Out".
    std::ranges::stable_sort(named, {}, [](const TToolButtonZKV* b) { return b->caption.strlen(); });
    std::set<wxString> taken;
    for (TToolButtonZKV* const button : named) {
        const wxArrayString words = wxStringTokenize(button->caption, " ()");
        wxString all;
        for (const wxString& word : words) all << word;
        wxString letters = all.Left(kLetters);
        // Tries the words from the last back to the second. A short word counts only if it starts
        // with a digit, and then ends the letters: beside "Map", "Map 2" gives "Ma2".
        for (size_t i = words.size(); i > 1 && taken.contains(letters); i--) {
            const wxString& word = words[i - 1];
            if (word.length() >= kLetters)
                letters = word.Left(1).Upper() + word.Mid(1, kLetters - 1);
            else if (wxIsdigit(word[0]))
                letters = all.Left(kLetters - word.length()) + word;
        }
        // When no word helps, two letters and a number from 2 up always end in a free form.
        for (int number = 2; taken.contains(letters); number++) letters = all.Left(kLetters - 1) << number;
        taken.insert(letters);
        button->caption = letters;
    }
}

TToolButtonZKV& TToolBarZKV::AddFrame(TFrame* frame, const TItemComanda& command) {
    TToolButtonZKV& button =
        *buttons.emplace_back(std::make_unique<TToolButtonZKV>(TToolButtonZKV::Frame, command));
    // The button now owns the frame and deletes it in its destructor.
    button.frame = frame;
    // The bar's height must be known by now: one of 28 leaves a frame 24 at most.
    frame->SetSize(frame->GetSize().x, std::min(frame->GetSize().y, height - kMargin));
    return button;
}

void TToolBarZKV::AddSeparator() {
    buttons.push_back(
        std::make_unique<TToolButtonZKV>(TToolButtonZKV::Separator, TItemComanda(CMD_Separator)));
    // Hit tests give no disabled button, so a separator is never hovered or pressed.
    buttons.back()->enabled = false;
}

// Turns a stretch along the bar into a rectangle. With offset and height 28, the stretch 2 to 30
// is (2, 28, 30, 56) on a horizontal bar and (28, 2, 56, 30) on a vertical one.
TRectIG TToolBarZKV::Band(int from, int to) const {
    return owner_.vertical ? TRectIG(offset_, from, offset_ + height, to)
                           : TRectIG(from, offset_, to, offset_ + height);
}

// Along the bar. Buttons are at least square.
int TToolBarZKV::IconRoom(const TToolButtonZKV& button) const {
    int width = 0, tall = 0;
    button.GetSize(width, tall);
    if (button.kind != TToolButtonZKV::Button) return (owner_.vertical ? tall : width) + kMargin;
    // On a horizontal bar that shows no captions, a caption means that there is no picture, so
    // only a small indent is kept before the text.
    const bool onlyCaption = button.caption.strlen() && !showCaptions && !owner_.vertical;
    return onlyCaption ? kCaptionStart : std::max(width + kMargin, height);
}

// Places all visible buttons first and only then looks whether they fit, as the overflow square
// takes room itself.
void TToolBarZKV::Arrange(IDC& dc, int offset, int length) {
    offset_ = offset;
    int position = kStart;
    if (caption.strlen()) {
        position = dc.GetTextExtent(caption).cx + kCaptionMargins;
        captionRect_ = Band(kCaptionStart, position);
    }
    for (const auto& button : buttons) {
        if (!button->visible) continue;
        const bool hasText = button->caption.strlen() && !owner_.vertical;
        const int text = hasText ? dc.GetTextExtent(button->caption).cx + 2 * kCaptionGap : 0;
        const int end =
            position + IconRoom(*button) + text + (button->hasSubmenu && !owner_.vertical ? kArrowWidth : 0);
        button->rect = Band(position, end);
        position = end + 1;
    }
    // Three buttons of 28 end at 30, 59 and 88, with one pixel between them. A length of 88 holds
    // them; at 80 the square takes 64 to 80 and the third button no longer fits.
    const bool tooLong = length > 0 && position - 1 > length;
    const int room = tooLong ? length - kMoreWidth : position;
    more = tooLong ? Band(room, length) : TRectIG();
    for (const auto& button : buttons) {
        button->fits = (owner_.vertical ? button->rect.bottom : button->rect.right) <= room;
        if (!button->frame) continue;
        // Frames are windows and not drawn by Pinta, so they must be shown and hidden here.
        button->frame->Show(visible && button->visible && button->fits);
        const wxPoint corner(button->rect.left + kMargin / 2,
                             button->rect.top + (button->rect.Alto() - button->frame->GetSize().y) / 2);
        // This runs at each painting, so a frame is moved only when its corner has changed.
        if (button->frame->GetPosition() != corner) button->frame->Move(corner);
    }
}

void TToolBarZKV::Pinta(IDC& dc, int hovered, int pressed) {
    dc.SetTextColor(owner_.text);
    PaintText(dc, caption, captionRect_);
    for (int i = 0; i < int(buttons.size()); i++)
        if (buttons[i]->visible && buttons[i]->fits && !buttons[i]->frame)
            Pinta_Tool(dc, *buttons[i], i == hovered, i == pressed);
    if (more.Ancho() > 0)
        PaintCentred(dc, SkinVarnoGPS.buttons_more, SkinVarnoGPS.buttons_more_GetRect(!SkinVarnoGPS.IsDark()),
                     more);
}

void TToolBarZKV::Pinta_Tool(IDC& dc, TToolButtonZKV& button, bool hovered, bool pressed) {
    const TRectIG& rect = button.rect;
    if (button.kind == TToolButtonZKV::Separator) {
        const TPointIG middle = rect.Centro();
        dc.SetBrush(Blend(owner_.background, owner_.text, kLineInk));
        return dc.Rectangle(
            owner_.vertical
                ? TRectIG(rect.left + kSeparatorInset, middle.y, rect.right - kSeparatorInset, middle.y + 1)
                : TRectIG(middle.x, rect.top + kSeparatorInset, middle.x + 1, rect.bottom - kSeparatorInset));
    }
    if (hovered || pressed || button.checked) {
        TRectIG plate = rect;
        plate.Inflate(-1, -1);
        if (button.hasSubmenu) plate.right++;
        // A button that is merely checked has the fill of a hovered one but a fainter border,
        // which tells them apart.
        const TColorIG fill = pressed ? owner_.pressedFill : owner_.hoverFill;
        SmoothShapes(dc).RoundedBox(plate, kCorner, fill,
                                    hovered || pressed ? owner_.border : owner_.pressedFill);
    }
    const int iconEnd = owner_.vertical ? rect.right : rect.left + IconRoom(button);
    const TDibIG& icon = button.Picture();
    PaintCentred(dc, icon, {0, 0, icon.Width(), std::abs(icon.Height())},
                 {rect.left, rect.top, iconEnd, rect.bottom});
    dc.SetTextColor(button.enabled ? owner_.text : SkinVarnoGPS[TSkinVarnoGPS::TextFaint]);
    if (owner_.vertical) {
        const int font = dc.font_size;
        ShrinkLetters(dc, rect.Ancho(), button.caption);
        PaintText(dc, button.caption, rect, TextFormat::kCenter);
        // The buttons share the dc, so the next one would otherwise start from the shrunken size.
        dc.font_size = font;
    } else {
        PaintText(dc, button.caption, {iconEnd, rect.top, rect.right, rect.bottom});
    }
    if (!button.hasSubmenu) return;
    // A disabled button takes the arrow that an enabled one has in the opposite skin, dark or
    // light.
    const TRectIG arrow = SkinVarnoGPS.buttons_more_GetRect(button.enabled != SkinVarnoGPS.IsDark());
    PaintCentred(dc, SkinVarnoGPS.buttons_more, arrow,
                 {rect.right - kArrowWidth - kMargin, rect.top, rect.right, rect.bottom});
}

// The index of the enabled button at the point, or -1 for gaps, disabled buttons and those moved
// to the overflow menu.
int TToolBarZKV::BuscaToolXY(const TPointIG& point) const {
    for (int i = 0; i < int(buttons.size()); i++)
        if (buttons[i]->visible && buttons[i]->fits && Holds(buttons[i]->rect, point))
            return buttons[i]->enabled ? i : -1;
    return -1;
}

// ---- All bars

TToolBarZKV& TToolBarsVarno::Get(int bar) {
    // Adds bars up to the index asked for, which must not be negative. New ones are hidden and so
    // don't change the height.
    while (int(bars.size()) <= bar) {
        bars.push_back(std::make_unique<TToolBarZKV>(*this));
        bars.back()->visible = false;  // until it is filled
    }
    return *bars[bar];
}

TToolButtonZKV* TToolBarsVarno::ButtonAt(const Place& place) const {
    // As size_t, -1 becomes larger than any size, so an empty place gives null, as does one left
    // over from a longer bar.
    if (size_t(place.bar) >= bars.size() || size_t(place.button) >= bars[place.bar]->buttons.size())
        return nullptr;
    return bars[place.bar]->buttons[place.button].get();
}

int TToolBarsVarno::Height() const {
    int sum = 0;
    for (const auto& bar : bars) sum += bar->visible ? bar->height : 0;
    return sum;
}

bool TToolBarsVarno::SetBarVisible(int bar, bool visible) {
    // The exchange is reached only for an existing bar; an unknown index changes nothing and gives
    // false.
    return size_t(bar) < bars.size() && std::exchange(bars[bar]->visible, visible) != visible;
}

void TToolBarsVarno::SetColors(TColorIG ground, TColorIG ink) {
    background = ground;
    text = ink;
    // A background darker than its text gets highlights mixed from its own colour, as the fixed
    // pale fills suit light bars.
    const bool dark = ground.MediaGrisQuick() < ink.MediaGrisQuick();
    hoverFill = dark ? Blend(ground, kBorder, 0.3f) : kHoverFill;
    pressedFill = dark ? Blend(ground, kBorder, 0.55f) : kPressedFill;
    border = kBorder;
}

void TToolBarsVarno::Arrange(IDC& dc, int length) {
    // Before any measuring, as the text widths depend on the font.
    dc.SetFont(PanelFont());
    int offset = 0;
    for (const auto& bar : bars) {
        // Hidden bars are arranged too, because that is what hides their frames; they just don't
        // move the next bar on.
        bar->Arrange(dc, offset, length);
        if (bar->visible) offset += bar->height;
    }
}

void TToolBarsVarno::Pinta(IDC& dc) {
    const TRectIG all = dc.GetClientRect();
    Arrange(dc, vertical ? all.bottom : all.right);
    dc.Clear(background);
    dc.SetBrush(Blend(background, text, kLineInk));
    // The edge line lies one pixel past the bars, outside what Height() counts.
    dc.Rectangle(vertical ? TRectIG(Height(), 0, Height() + 1, all.bottom)
                          : TRectIG(0, Height(), all.right, Height() + 1));
    dc.opaque_text = false;
    for (int i = 0; i < int(bars.size()); i++)
        if (bars[i]->visible)
            bars[i]->Pinta(dc, hovered_.bar == i ? hovered_.button : -1,
                           pressed_.bar == i ? pressed_.button : -1);
}

TToolBarsVarno::Place TToolBarsVarno::BuscaToolBarXY(const TPointIG& point, bool keepBar) const {
    int across = vertical ? point.x : point.y;
    for (int i = 0; across >= 0 && i < int(bars.size()); i++) {
        // Takes off each visible bar's height until the rest is negative: with two bars of 28, 40
        // leaves 12 and then -16, so it is the second.
        if (!bars[i]->visible || (across -= bars[i]->height) >= 0) continue;
        const int button = bars[i]->BuscaToolXY(point);
        if (button >= 0 || keepBar) return {i, button};
    }
    return {};
}

const TToolBarZKV* TToolBarsVarno::BarWithMoreAt(const TPointIG& point) const {
    for (const auto& bar : bars)
        if (bar->visible && Holds(bar->more, point)) return bar.get();
    return nullptr;
}

bool TToolBarsVarno::OnArrow(const TToolButtonZKV& button, const TPointIG& point) {
    // Tests only x, so the point must already be known to lie on the button. With a right edge of
    // 40 the arrow starts at 32.
    return button.hasSubmenu && point.x >= button.rect.right - kArrowWidth;
}

TToolButtonZKV* TToolBarsVarno::MouseDown(const TPointIG& point) {
    return ButtonAt(pressed_ = BuscaToolBarXY(point));
}

TToolButtonZKV* TToolBarsVarno::MouseUp(const TPointIG& point) {
    // The press is forgotten whatever the outcome. It counts only when released on the same
    // button; if both missed, the places are equal but ButtonAt gives null.
    const Place pressed = std::exchange(pressed_, {});
    return pressed == BuscaToolBarXY(point) ? ButtonAt(pressed) : nullptr;
}

bool TToolBarsVarno::MouseMove(const TPointIG& point) {
    const Place now = BuscaToolBarXY(point);
    // True only when the place differs, so moving within one button causes no repaint.
    return std::exchange(hovered_, now) != now;
}

bool TToolBarsVarno::MouseLeave() { return std::exchange(hovered_, {}) != Place(); }
