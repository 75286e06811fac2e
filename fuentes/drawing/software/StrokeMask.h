#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "geo/plane/TRectIG.h"

// A picture that is repeated along a line, and as high as the line is wide.
struct LinePicture {
    int width = 0, height = 0;
    bool tinted = true;            // in the colour of the pen, not in its own
    std::vector<uint32_t> pixels;  // the top byte is the ink, 255 being full
};

// What one stroke of a pen covers: a line of many pieces, which is then painted at once.
//
// Pieces overlap at joints and where the line crosses itself; a pixel holds what they cover together. Ends
// and joints are round by themselves. Between two strokes a mask is empty: one serves all that a thread
// draws.
class StrokeMask {
public:
    // The middle of the pixel in column 3 and row 5 is at (3, 5).
    struct Piece {
        double ax, ay, bx, by;
        float half_a, half_b;                 // half the width at both ends
        bool flat_a = false, flat_b = false;  // cut off at that end
        uint32_t colour = 0;
    };

    StrokeMask();
    ~StrokeMask();

    // A picture with so many pixels in a row, outside of whose area nothing is drawn. `fading` above 0: the
    // line covers so much of 255 in its middle, and nothing at its edge. In many colours, later pieces lie on
    // top.
    void Begin(uint32_t* pixels, int64_t stride, const TRectIG& area, int fading, bool many_colours);
    void Add(const Piece& piece);
    // From pixel to pixel. Lines of an even width run above and to the left of the pixels' middles.
    void Add(const TPointIG& a, const TPointIG& b, int width, uint32_t colour = 0);
    // The same, in the picture. `before`: where the line comes from, or null; `along`: how long it is until
    // a.
    void Add(const TPointIG* before, const TPointIG& a, const TPointIG& b, int width,
             const LinePicture& picture, double along, uint32_t colour);
    // Takes away what such a piece covers.
    void Cut(const TPointIG& a, const TPointIG& b, int width);
    // Which part of a line comes so near to the area; false: none.
    bool Seen(double ax, double ay, double bx, double by, double margin, double& from, double& to) const;
    // Into the picture; empties the mask. `opacity`: up to 255.
    void Paint(uint32_t colour, int opacity);

    static StrokeMask& OfThread();

private:
    static constexpr int kWidestStamp = 24;
    struct Placed;
    struct Stamps;

    void Touch(int row, int64_t first, int64_t last);
    enum class Mix { Join, Larger, Cut };  // of a new piece with what is there
    bool PutStamp(TPointIG a, TPointIG b, int width, uint32_t colour);
    // Before they are put, `change` may change the words of each row: change(x, y, words, count).
    template <class Change>
    void PutPiece(const Piece& piece, Mix mix, uint32_t* colours, Change change);
    static void PutRow(uint16_t* cover, uint32_t* colours, const uint16_t* words, int steps, Mix mix,
                       uint32_t colour);

    TRectIG area_;
    uint32_t* pixels_ = nullptr;  // the area's first one
    int64_t pixel_stride_ = 0;
    int width_ = 0, height_ = 0, stride_ = 0;
    int fading_ = 0;
    bool many_colours_ = false;
    std::vector<uint16_t> cover_;  // of each pixel; see StrokeMask.cpp
    // What is to be painted: groups of pixels, each of which has a flag that it is there.
    struct Group {
        uint32_t index;
        int32_t pixel;  // of the picture, from the area's first one
    };
    std::vector<Group> groups_;
    size_t group_count_ = 0;
    std::vector<uint8_t> touched_;
    std::vector<uint32_t> colours_;  // of each pixel, while there are many
    std::array<std::unique_ptr<Stamps>, 2 * (kWidestStamp + 1)> stamps_;
};
