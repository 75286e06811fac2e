#pragma once
#include <cstdint>

#include "geo/colours/TColorIG.h"

// How the software rasterizer mixes colours: whole numbers, divided by 256 and cut.
//
// A pixel is 0xAARRGGBB, so red and blue stand the other way round than in a TColorIG. Pens and brushes write
// pixels with a top byte of 0; pixels of pictures with alpha carry it there, and their colours are multiplied
// by it. Opacities run from 1 to 254; 0 and 255 both mean opaque, and 126 to 130 count as one half.

// The same expression turns a pixel back into a colour.
constexpr uint32_t PixelOf(TColorIG c) {
    return (c.color & 0xff) << 16 | (c.color & 0xff00) | (c.color >> 16 & 0xff);
}

// 0 for opaque, else the opacity to blend with.
constexpr int OpacityOf(int alpha) {
    if (alpha <= 0 || alpha >= 255) return 0;
    return alpha >= 126 && alpha <= 130 ? 128 : alpha;
}

// A colour made ready to be blended over many pixels with one opacity.
struct TColor16PMAsh {
    uint32_t red = 0, green = 0, blue = 0;  // in their places, times the opacity
    uint8_t alpha = 0, inverse = 255;
    uint8_t half = 0;  // the opacity is one half: the channels stand unscaled
};

// `src`, multiplied by its alpha, over dst, of which w / 255 are kept.
constexpr uint32_t AlphaFuncPreM2(uint32_t dst, uint32_t src, int w) {
    if (w == 255) return dst;
    uint32_t even = (((dst & 0xff00ff) * w >> 8) & 0xff00ff) + (src & 0xff00ff);
    uint32_t odd = (((dst >> 8 & 0xff00ff) * w >> 8) & 0xff00ff) + (src >> 8 & 0xff00ff);
    return even | odd << 8;
}

// All four bytes of c times a.
constexpr uint32_t PreMultM2(uint32_t c, int a) {
    if (a == 255) return c;
    return ((c & 0xff00ff) * a >> 8 & 0xff00ff) | ((c >> 8 & 0xff00ff) * a & 0xff00ff00);
}

// `src`, not multiplied by its alpha, over dst.
constexpr uint32_t AlphaFuncM2(uint32_t src, uint32_t dst, int a) {
    if (a == 255) return src;
    if (a == 0) return dst;
    uint32_t w = 255 - a;
    uint32_t ends = (src & 0xff00ff) * a + (dst & 0xff00ff) * w,
             green = (src & 0xff00) * a + (dst & 0xff00) * w;
    return (ends >> 8 & 0xff00ff) | (green >> 8 & 0xff00);
}

// The product of two colours, channel by channel: white leaves the other as it is.
constexpr uint32_t MultFuncM2(uint32_t c, uint32_t d) {
    return ((c & 0xff) * ((d & 0xff) + 1) >> 8) | ((c >> 8 & 0xff) * ((d >> 8 & 0xff) + 1) & 0xff00) |
           ((c >> 16 & 0xff) * ((d >> 16 & 0xff) + 1) >> 8) << 16;
}
