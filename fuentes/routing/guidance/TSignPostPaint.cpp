/*
 * Lays out and paints road signs from a marked-up text: words in lines, some on coloured plates,
 * some as icons, beside an optional background picture. NewSignPost splits and measures the text
 * and keeps the result, so that Pinta can draw it repeatedly; it has to come first, with the same
 * line limit and gap, or the box won't fit the words. Measuring and painting advance by the same
 * widths and heights, so a change to one needs the same change in the other.
 */
#include "routing/guidance/TSignPostPaint.h"

#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/symbols/TCacheBMP.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"

namespace {

constexpr char kExit = '4', kIcon = '6', kFirstPlate = 'B', kLastPlate = 'J';
constexpr int kIconSide = 16, kAfterIcon = 8, kAfterText = 11;
constexpr int kPlainText = 4, kTextWithBackground = 5, kBoxOpacity = 176;

struct Plate {
    TColorIG ground, ink;
};

// Expects a type from 'B' on: 'B' is index 0, white on green, and 'F' is index 4, black on yellow.
// 'G' to 'J' share the last plate, black on white.
Plate PlateOf(char type) {
    const TColorIG white(255, 255, 255), black(0, 0, 0);
    const Plate plates[] = {{{0, 119, 0}, white},   {{0, 0, 255}, white},   {{255, 0, 0}, white},
                            {{255, 165, 0}, black}, {{255, 255, 0}, black}, {white, black}};
    return plates[std::min<size_t>(type - kFirstPlate, std::size(plates) - 1)];
}

// A bitmap's height may be negative, which tells the order of its rows.
TRectIG WholeOf(const TDibIG& picture) { return {0, 0, picture.Width(), std::abs(picture.Height())}; }

TSizeIG IconSize(const IDC& dc, const TDibIG& icon) {
    // Each side is limited on its own and small icons aren't enlarged: at scale 1, 32 by 12
    // becomes 16 by 12.
    const int side = int(kIconSide * dc.screen_scale);
    return {std::min(icon.Width(), side), std::min(std::abs(icon.Height()), side)};
}

}  // namespace

std::vector<TSignPostPaint::Word> TSignPostPaint::WordsOf(const DString& text) {
    DString marked = text;
    // '~' parts words, '@' also starts a line, and '#' starts one while staying as the type of its
    // word. "BA4~CParis@412" gives "A4" and "Paris" on one line and exit 12 on the next.
    marked.Sustituye("#", "@#");
    const std::string_view all = marked.View();
    std::vector<Word> words;
    for (size_t at = all.find_first_not_of("~@"); at != all.npos; at = all.find_first_not_of("~@", at)) {
        const size_t end = std::min(all.find_first_of("~@", at), all.size());
        size_t content = at + 1;
        // the type may be several bytes of UTF-8
        while (content < end && (all[content] & 0xC0) == 0x80) content++;
        // The first word never starts a line, and for later ones only the character right before
        // counts. An icon that isn't found stays null, and its text is shown instead.
        Word word{all[at], !words.empty() && all[at - 1] == '@',
                  DString(all.data() + content, int(end - content)), nullptr};
        if (word.type == kIcon && CacheBMP)
            word.icon = CacheBMP->Carga_DIB_searching(DString("signpost") << word.shown, false);
        if (word.type == kExit) word.shown = DString(PtrIdiomaDef->DudazUZI[320]) << word.shown;  // "Exit "
        words.push_back(word);
        at = end;
    }
    return words;
}

void TSignPostPaint::NewSignPost(IDC& dc, const DString& text, const TDibIG* background, int fontSize,
                                 bool bold, int mostLines, int gap) {
    // Only the text and the address of the background are compared, and the font is made once. One
    // object therefore has to be used with the same font size, weight, line limit and gap
    // throughout.
    if (hasFont_ && text == text_ && background == background_) return;
    if (!std::exchange(hasFont_, true)) font_.Create("Arial", fontSize, int(dc.screen_scale), bold);
    dc.SetFont(font_);
    text_ = text;
    background_ = background;
    words_ = WordsOf(text);
    lineHeight_ = int(fontSize * dc.screen_scale);

    size_ = {0, 0};
    TSizeIG line{0, lineHeight_};
    for (int lines = 1; const Word& word : words_) {
        if (word.startsLine) {
            // A limit of 0 means none. On leaving here `line` is still the last line allowed, and
            // its height is added after the loop: two lines of 12 with a gap of 2 make 26.
            if (mostLines && ++lines > mostLines) break;
            size_.cy += gap + line.cy;
            line = {0, lineHeight_};
        }
        if (word.icon) line.cy = std::max(line.cy, IconSize(dc, *word.icon).cy);
        line.cx += word.icon ? IconSize(dc, *word.icon).cx + kAfterIcon
                             : dc.GetTextExtent(word.shown).cx + kAfterText;
        size_.cx = std::max(size_.cx, line.cx);
    }
    const TRectIG picture = background ? WholeOf(*background) : TRectIG();
    // Drawn at half its pixels times the screen scale: 100 wide becomes 50 at scale 1.
    backgroundSize_ = {int(picture.right * dc.screen_scale / 2), int(picture.bottom * dc.screen_scale / 2)};
    size_ = {size_.cx + backgroundSize_.cx, std::max(size_.cy + line.cy, backgroundSize_.cy)};
}

// Returns how far the next word moves right. Only an icon can raise `lineHeight`, just as in the
// measuring.
int TSignPostPaint::PaintWord(IDC& dc, const Word& word, TRectIG room, TColorIG colour, int& lineHeight) {
    if (word.icon) {
        const TSizeIG size = IconSize(dc, *word.icon);
        dc.StretchDIBits_Mask({TPointIG(room.left, room.top), size}, WholeOf(*word.icon), *word.icon);
        lineHeight = std::max(lineHeight, size.cy);
        return size.cx + kAfterIcon;
    }
    const bool onPlate = word.type >= kFirstPlate && word.type <= kLastPlate;
    const Plate plate = onPlate ? PlateOf(word.type) : Plate{TColoresIG::White, colour};
    dc.SetBkMode(onPlate ? kTextWithBackground : kPlainText);
    dc.SetBkColor(plate.ground);
    dc.SetTextColor(plate.ink);
    const TSizeIG size = dc.GetTextExtent(word.shown);
    room.right = room.left + size.cx;  // the plate fills it
    room.bottom = std::min(room.bottom, room.top + size.cy);
    dc.DrawTextA(word.shown, room, 0);
    return size.cx + kAfterText;
}

void TSignPostPaint::Pinta(IDC& dc, const TPointIG& topLeft, bool translucent, bool box, TColorIG colour,
                           int mostLines, int gap) const {
    if (words_.empty()) return;
    const TRectIG sign(topLeft, size_);
    dc.SetBrush(TColoresIG::White);
    dc.SetPen(TColorIG(153, 153, 153));
    if (box && translucent) dc.RectangleA(sign, kBoxOpacity);
    if (box && !translucent) dc.Rectangle(sign), dc.Rectangle_Vacio(sign);
    if (background_) dc.StretchDIBits({topLeft, backgroundSize_}, WholeOf(*background_), *background_);
    dc.SetFont(font_);
    dc.SetTextAlign(0);

    TRectIG room = sign;
    room.left += backgroundSize_.cx;
    for (int lines = 1, lineHeight = lineHeight_; const Word& word : words_) {
        if (word.startsLine) {
            if (mostLines && ++lines > mostLines) break;
            // Moves down by the height of the line just finished and resets it for the new one:
            // after an icon of 16 in lines of 12, a gap of 2 makes the step 18.
            room.top += std::exchange(lineHeight, lineHeight_) + gap;
            room.left = sign.left + backgroundSize_.cx;
        }
        room.left += PaintWord(dc, word, room, colour, lineHeight);
    }
}

const TDibIGyMask* TSignPostPaint::GetDibLaneInfoChar(char lane) {
    constexpr int kWarningNoIcon = 48001;
    // Shared by all calls: after one missing icon the warning isn't repeated, and every later call
    // returns null, also for other lanes.
    static bool err = false;
    if (err) return nullptr;
    // A capital marks a lane to take: 'B' loads "li-bS.png" and 'b' loads "li-b.png".
    const bool taken = lane >= 'A' && lane <= 'Z';
    TStringNomFitx file = DString("li-")
                          << char(taken ? lane - 'A' + 'a' : lane) << (taken ? "S.png" : ".png");
    file.Set_Path_ExeD("symbols/icons_lanes.zip");
    const TDibIGyMask* const icon = CacheBMP->Carga_DIB_searching(file, false);
    err = !icon;
    if (err) Warning_VarnoGPS(kWarningNoIcon, DString("Icon not found: ") << file << "\n", 1);
    return icon;
}

void Pinta_Signpost(IDC& dc, const TPointIG& topLeft, const DString& text, const TDibIG* background,
                    bool translucent, int fontSize, bool bold, TColorIG colour) {
    constexpr int kGap = 2;
    // A new object each time, so text and font are laid out afresh at every call.
    TSignPostPaint sign;
    sign.NewSignPost(dc, text, background, fontSize, bold, 0, kGap);
    sign.Pinta(dc, topLeft, translucent, true, colour, 0, kGap);
}
