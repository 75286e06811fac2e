/*
 * Gives tests a small pixel buffer to draw into through r, with four guard rows before and after
 * it to reveal writes outside. The helpers read the pixels back as values, as text or as a count,
 * and treat 0 as not drawn.
 */
#pragma once
#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "drawing/software/TRasterizerZKV.h"

// A rasterizer with pixels of its own, and a margin around them that nobody may touch.
struct Sheet {
    // Must not be resized once r points into it.
    std::vector<uint32_t> block;
    TRasterizerZKV16s r;

    // For 10 by 5 the block has 10 * 13 = 130 pixels: 40 of margin, 50 to draw on from index 40,
    // and 40 of margin.
    Sheet(int width, int height, uint32_t pixel = 0) : block(size_t(width * (height + 8)), kGuard) {
        std::fill_n(block.begin() + 4 * width, width * height, pixel);
        r.Init16(width, height, 321, &block[size_t(4 * width)]);
    }
    uint32_t At(int x, int y) const { return r.pixels[y * r.stride + x]; }
    // Copies one run of width * height, so it relies on rows without gaps.
    std::vector<uint32_t> Pixels() const { return {r.pixels, r.pixels + r.width * r.height}; }
    void Randomise(std::mt19937& random) {
        for (int i = 0; i < r.width * r.height; i++) r.pixels[i] = random();
    }
    bool MarginIntact() const {
        const size_t margin = size_t(4 * r.width);
        return std::all_of(block.begin(), block.begin() + margin, [](uint32_t p) { return p == kGuard; }) &&
               std::all_of(block.end() - margin, block.end(), [](uint32_t p) { return p == kGuard; });
    }
    // '#' for drawn pixels, '.' for those still 0; rows end with '/'.
    std::string Drawn(const TRectIG& part) const {
        std::string text;
        for (int y = part.top; y < part.bottom; y++) {
            for (int x = part.left; x < part.right; x++) text += At(x, y) ? '#' : '.';
            text += '/';
        }
        return text;
    }
    std::string Drawn() const { return Drawn({0, 0, r.width, r.height}); }
    int Count() const {
        const int all = r.width * r.height;
        return all - int(std::count(r.pixels, r.pixels + all, 0u));
    }

    static constexpr uint32_t kGuard = 0xdeadbeef;
};
