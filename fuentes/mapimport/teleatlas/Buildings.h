#pragma once
#include "mapimport/JobWork.h"

// The job of a ".ta_creatorE" file: gives the walls of TeleAtlas buildings the heights of the outlines that
// they stand on, adds those as roofs, and saves an MPV map beside the walls, unless no wall has an outline.
void Crea_Mapa_Edificios_Teleatlas(const TStringNomFitx& jobFile, TMonitorProc& monitor);
