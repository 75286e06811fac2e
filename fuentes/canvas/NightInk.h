#pragma once
#include "geo/colours/TColorIG.h"

class IDC;

// The colour for what is drawn straight on the map: at night a lighter shade of those that would be lost on
// its dark ground. Paper is white at night too.
TColorIG NightInk(const IDC& dc, const TColorIG& colour);
TColorIG NightTextInk(const IDC& dc, const TColorIG& colour);  // letters are thin, and need still more light
