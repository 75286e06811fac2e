#pragma once
#include "base/TStringNomFitx.h"

class TMapa;

bool HasNewLimits(const TMapa& map);                            // of scale, that its file doesn't have
bool HasNewLook(const TMapa& map);                              // of the layers, which a shapefile can't hold
DString LostInMapFile(TMapa& map, const TStringNomFitx& file);  // see elements/filetypes/Losses.h
