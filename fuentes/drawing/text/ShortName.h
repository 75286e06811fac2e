#pragma once
#include "base/DString.h"

class IDC;

// The name, without its middle if it is wider than that in the font in use: "2026-12…-02.trk". Names of one
// day, or of one folder, differ at their ends.
DString ShortName(IDC& dc, const DString& name, int width);
