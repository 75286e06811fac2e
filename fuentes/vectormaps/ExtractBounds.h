#pragma once
#include <optional>

#include "geo/positions/TRectCoord.h"

class TStringNomFitx;

// The area for which an extract of OpenStreetMap was made, if the file begins with it. What it holds may
// reach far beyond, as rivers and borders come whole.
std::optional<TRectCoord> ExtractBounds(const TStringNomFitx& file);
