#pragma once
#include <vector>

#include "drawing/text/TPDAUIEngineFontRendererTTF.h"

// Paints letters into a drawing context, in pixels of their own frame: for texts that are turned by a
// quarter, the frame is turned about a point. Nothing is painted outside of `clip`, which lies in the
// context's pixels.
class TGlyphPainter {
public:
    TGlyphPainter(IDC& dc, TGlyphAtlas& atlas, const TRectIG& clip, int orientation, const TPointIG& centre);
    ~TGlyphPainter() { Flush(); }

    // x and y: the picture's top left corner.
    void Ink(TPDAUIEngineFontRendererTTF::TCachedChar& g, int x, int y, const TColorIG& color);
    void Halo(TPDAUIEngineFontRendererTTF::TCachedChar& g, int x, int y, const TColorIG& color);
    void Rectangle(const TRectIG& rect, const TColorIG& color);

private:
    void Mask(const std::vector<uint8_t>& mask, int width, int rows, int x, int y, uint32_t pixel);
    TRectIG Turned(const TRectIG& r) const;  // into the context
    void Quad(TGlyphAtlas::TPlace& place, const std::vector<uint8_t>& mask, int width, int rows, int x, int y,
              TColorIG color);
    void Flush();

    IDC& dc_;
    TGlyphAtlas& atlas_;
    TRectIG clip_;  // in the letters' frame
    const int turn_;
    const TPointIG centre_;
    uint32_t *pixels_ = nullptr, *pixels_end_ = nullptr;  // null: not in software
    ptrdiff_t offset_ = 0, step_x_ = 1, step_y_ = 0;      // from one pixel of the frame to the next

    // What OpenGL is to draw from one page.
    struct TVertices {
        std::vector<float> points;
        std::vector<int> texture, colours;
    };
    static TVertices vertices_;  // kept for its memory
    TDibIG* page_ = nullptr;
};
