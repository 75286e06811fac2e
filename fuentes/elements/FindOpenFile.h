#pragma once
#include "elements/TElementoGPS.h"

// The open element of that file. `from` and the elements above it are asked in turn; it may be null.
TElementoGPS* FindOpenFile(TElementoGPS* from, const TStringNomFitx& file);
