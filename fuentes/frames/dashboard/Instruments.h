#pragma once
#include "base/DString.h"
#include "geo/colours/TColorIG.h"
#include "geo/plane/TRectIG.h"

class IDC;

// What the painters of the dashboard's tiles share.

struct TileColours {
    TColorIG background, foreground;
    TColorIG Ink(float share) const;  // between the two
};

// In the desktop's letters, which are of size 15, and in the context's text colour; smaller when it wouldn't
// fit. `format`: of TextFormat.
void PaintFittedText(IDC& dc, const DString& text, TRectIG room, int size, bool bold, int format);
void PaintLabel(IDC& dc, const DString& text, const vector2D& centre, int size, bool bold = false);
// of symbols/internal; read once
void PaintInstrumentPicture(IDC& dc, const char* file, const TRectIG& room);
// `angle`: radians, counter-clockwise from the right.
vector2D AngToPoint(const vector2D& centre, double angle, double distance);
