#pragma once
#include "base/TStringNomFitx.h"

class TElementoGPS;

// Of any kind of element: see elements/filetypes/Losses.h.
DString LossesOf(TElementoGPS& e, const TStringNomFitx& file, const char* options);
