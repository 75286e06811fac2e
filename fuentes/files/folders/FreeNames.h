#pragma once
#include "base/TStringNomFitx.h"

// A name that no file has: "a SUFFIX.wpt", or "a SUFFIX 2.wpt".
TStringNomFitx FreeNameBeside(const TStringNomFitx& file, const char* suffix);
