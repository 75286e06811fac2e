#pragma once
#include "mapimport/JobWork.h"

// The job of a ".cnig_creator" file: one fast map of the Spanish topographic sheets, over a base map that
// gives the coarse levels (docs/making-maps.md). It leaves a log beside the map, and keeps each sheet as an
// MPV file for later runs.
void Importa_CNIG(const TStringNomFitx& jobFile, TMonitorProc& monitor);
