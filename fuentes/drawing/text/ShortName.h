#pragma once
#include <functional>

#include "base/DString.h"

class IDC;

// The name, without its middle if it is wider than that in the font in use: "2026-12…-02.trk". Names of one
// day, or of one folder, differ at their ends.
DString ShortName(IDC& dc, const DString& name, int width);

// ... as it is listed below another name. Where room is short, "2021-10-31 Ronda.gpx" below "2021-10-31", or
// "2021", leaves out what both begin with.
DString ShortNameBelow(IDC& dc, const DString& above, const DString& name, int width);

// Makes the letters in use so small that a text finds room, down to seven tenths. `width` measures it in
// them.
void ShrinkLetters(IDC& dc, int room, const std::function<int()>& width);
void ShrinkLetters(IDC& dc, int room, const DString& text);
