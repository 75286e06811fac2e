#pragma once
#include "base/TStringNomFitx.h"

class TMapa;

DString LostInMapFile(TMapa& map, const TStringNomFitx& file);  // see elements/filetypes/Losses.h
