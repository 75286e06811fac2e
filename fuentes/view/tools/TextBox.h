#pragma once
#include "geo/colours/TColorIG.h"
#include "geo/plane/TRectIG.h"

class DString;
class IDC;

TSizeIG SizeOfTextBox(IDC& dc, const DString& text);

// Lines of text on a framed box around a point of the map: white, at night black. Answers where the text
// stands.
TRectIG PaintTextBox(IDC& dc, const TPointIG& centre, const DString& text, const TColorIG& inkByDay);
