#pragma once
#include "base/TStringNomFitx.h"

// The file that tells more of an image or a vector file: "x.imp", or "x.png.imp" where that is another one's.
TStringNomFitx MapFileOf(const TStringNomFitx& file);
