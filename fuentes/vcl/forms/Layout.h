#pragma once

class wxRect;
class wxWindow;

// Moves and sizes a window, below its minimum size too.
void SetRectVCL(wxWindow& window, const wxRect& r);
