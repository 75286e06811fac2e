#pragma once
#include <memory>
#include <vector>

#include "drawing/bitmaps/TDibIG.h"

// Masks of letters side by side on a few pictures, so that OpenGL draws a whole text from one texture.
class TGlyphAtlas {
public:
    struct TPlace {
        TDibIG* page = nullptr;  // null: not there yet
        int x = 0, y = 0;
    };
    // The mask's rows lie `row` bytes apart; 255 is full ink.
    TPlace Add(const std::vector<uint8_t>& mask, int row, int width, int rows);

private:
    static constexpr int kSide = 512;

    std::vector<std::unique_ptr<TDibIG>> pages_;
    int x_ = 0, y_ = 0, height_ = 0;  // the row of letters that is being filled on the last page
};
