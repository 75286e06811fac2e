#pragma once
#include "drawing/TFontIG.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/symbols/TDibIGstretch9.h"

class IDC;

// The fonts and pictures of a chat. Without its pictures it has plain bubbles, and shows no states.
class ChatLook {
public:
    ChatLook();

    TFontIG textFont, linkFont, smallFont;

    bool HasBubble() const { return bubble_.Es_Ok(); }
    // Its tail is on the left, or on the right when it is mirrored.
    void PaintBubble(IDC& dc, const TRectIG& place, bool mirrored, const TColorIG& plain) const;
    int PaintStatus(IDC& dc, int cell, int middle, int top, float scale) const;  // the height that it takes

private:
    TDibIGyMask picture_, mirroredPicture_;
    TDibIGstretch9 bubble_, mirroredBubble_;
    const TDibIGyMask* states_;
};
