/*
 * Packs letter masks into 8-bit pages, from left to right in rows as high as their tallest letter.
 * Add fills the last page only; a letter that doesn't fit there opens a new one.
 */
#include "drawing/text/GlyphAtlas.h"

#include <bit>

TGlyphAtlas::TPlace TGlyphAtlas::Add(const std::vector<uint8_t>& mask, int row, int width, int rows) {
    const int across = width + 1, down = rows + 1;  // with a free pixel between neighbours
    if (!pages_.empty() && x_ + across > pages_.back()->Width()) {
        x_ = 0;
        y_ += height_;
        height_ = 0;
    }
    if (pages_.empty() || x_ + across > pages_.back()->Width() || y_ + down > -pages_.back()->Height()) {
        auto page = std::make_unique<TDibIG>();
        // A side is 512 unless the letter needs more: 600 pixels and the free one give 1024.
        const int side = int(std::bit_ceil(unsigned(std::max({across, down, kSide}))));
        if (!page->Crea(side, -side, 8)) return {};
        page->SetAllBytes8(255);
        page->is_mask = true;
        pages_.push_back(std::move(page));
        x_ = y_ = height_ = 0;
    }
    TDibIG& page = *pages_.back();
    for (int y = 0; y < rows; y++) {
        uint8_t* out = page.GetBits() + int64_t{y_ + y} * page.LineSizeBytes() + x_;
        // Pages hold ink inverted, 0 for full ink, so the 255 they were filled with means none.
        for (int x = 0; x < width; x++) out[x] = uint8_t(255 - mask[size_t(y) * row + x]);
    }
    page.Deletea_Textura();
    const TPlace place{&page, x_, y_};
    x_ += across;
    height_ = max_i(height_, down);
    return place;
}
