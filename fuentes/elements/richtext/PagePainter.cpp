/*
 * Cuts a page into blocks of markup and draws just the blocks that meet the visible area. The
 * constructor makes the blocks; Paint guesses their heights when the width changes, then goes
 * through them from the top, measuring each the first time it comes into view. While it draws, the
 * shared FontRender gets its pictures from this painter's cache.
 */
#include "elements/richtext/PagePainter.h"

#include "drawing/IDC.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "drawing/text/TFontRender.h"
#include "elements/richtext/RichTextCodes.h"

namespace {

constexpr size_t kBlockBytes = 1500, kLongestLine = 20000;
constexpr int kWrapWords = 0x10, kMeasureOnly = 0x400, kPlainAmpersand = 0x800;

// Where a text is cut so that a piece has about that length: behind a blank, or at least between characters.
size_t CutAt(std::string_view text, size_t length) {
    if (text.size() <= length) return text.size();
    // With length 8, "hello world" is cut behind the blank at 5, giving 6. A blank in the first
    // half would make too short a piece; then the cut steps back over UTF-8 continuation bytes,
    // but never to 0, or the caller's loop would not end.
    if (const size_t blank = text.rfind(' ', length); blank != text.npos && blank > length / 2)
        return blank + 1;
    while (length > 1 && (text[length] & 0xC0) == 0x80) length--;
    return length;
}

}  // namespace

PagePainter::PagePainter(const RichPage& page, const TStringNomFitx& pictureFolder) : folder_(pictureFolder) {
    std::vector<RichPage::Line> lines;
    size_t bytes = 0;  // since the block's start, or its last picture that text flows around
    for (const RichPage::Line& line : page.lines) {
        lines.push_back({line.alignment, {}});
        for (const RichPage::Run& run : line.runs) {
            if (run.picture) lines.back().runs.push_back(run);
            // Counting starts again, so that the text flowing beside the picture tends to stay in
            // its block.
            if (run.picture && run.picture->left) bytes = 0;
            for (std::string_view rest = run.text; !rest.empty();) {
                // A line of 50000 bytes without blanks, starting a block, is spread over three:
                // 20000, 20000 and 10000.
                if (bytes >= kLongestLine) {
                    AddBlock(lines);
                    lines.push_back({line.alignment, {}});
                    bytes = 0;
                }
                const size_t piece = CutAt(rest, kLongestLine);
                lines.back().Add(run.style, rest.substr(0, piece));
                rest.remove_prefix(piece);
                bytes += piece;
            }
        }
        // The line end counts as one byte, so empty lines fill a block too.
        if (++bytes < kBlockBytes) continue;
        AddBlock(lines);
        bytes = 0;
    }
    if (!lines.empty()) AddBlock(lines);
}

PagePainter::~PagePainter() = default;

// Needs at least one line, and leaves `lines` empty for the next block.
void PagePainter::AddBlock(std::vector<RichPage::Line>& lines) {
    if (lines.back().runs.empty()) lines.back().Add({}, " ");  // or it would have no height
    blocks_.push_back({RichPage::Markup(lines), static_cast<int>(lines.size())});
    lines.clear();
}

void PagePainter::GuessHeights(int width) {
    constexpr int kLetterWidth = RichPage::kBaseSize / 2;
    width_ = width;
    for (Block& block : blocks_) {
        // At width 800, one line of 400 bytes is guessed as 400 * 8 / 800 = 4 rows, so 64 pixels.
        block.height = std::max(block.lines, block.markup.strlen() * kLetterWidth / std::max(width, 1)) *
                       RichPage::kBaseSize;
        block.measured = false;
    }
}

TDibIG* PagePainter::Picture(const TStringNomFitx& file) {
    // A picture that fails keeps its null entry, so its file isn't read again at each painting.
    const auto [place, isNew] = pictures_.try_emplace(file.c_str());
    if (isNew) {
        auto picture = std::make_unique<TDibIGformat>();
        DString error;
        if (picture->Lee(file, error) && !picture->EsDinamico()) {
            picture->ReduceImageSizeMax(richtext::kLargestPicture, false);
            place->second = std::move(picture);
        }
    }
    return place->second.get();
}

int PagePainter::Paint(IDC& dc, const TRectIG& area, int offset) {
    if (area.Ancho() != width_) GuessHeights(area.Ancho());
    // Both settings are shared with other texts and the loader holds `this`, so they must be put
    // back before Paint returns.
    const auto folderBefore = std::exchange(FontRender.image_folder, folder_);
    auto loaderBefore =
        std::exchange(FontRender.load_image, [this](const TStringNomFitx& file) { return Picture(file); });
    dc.SetFont("Arial", RichPage::kBaseSize);
    dc.SetTextColor(ink);
    constexpr int kNoBackground = 4;
    dc.SetBkMode(kNoBackground);

    int top = area.top - offset;
    for (Block& block : blocks_) {
        if (top < area.bottom && top + block.height > 0) {
            TRectIG place(area.left, top, area.right, top + block.height);
            // The exact height moves the blocks below within this same pass.
            if (!std::exchange(block.measured, true)) {
                TRectIG needed = place;
                dc.DrawTextA(block.markup, needed, kWrapWords | kPlainAmpersand | kMeasureOnly);
                block.height = std::max(needed.Alto(), 1);
                place.bottom = top + block.height;
            }
            dc.DrawTextA(block.markup, place, kWrapWords | kPlainAmpersand);
        }
        top += block.height;
    }
    FontRender.image_folder = folderBefore;
    FontRender.load_image = std::move(loaderBefore);
    return top - (area.top - offset);
}
