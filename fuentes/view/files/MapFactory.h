#pragma once
#include "base/TStringNomFitx.h"

class TVisor_VarnoGPS;

// What opening a job file of the map factory does (docs/making-maps.md). Both show their own errors, and
// close the open maps first, with the usual questions, and open them again at the end.

// Runs the job behind a wait window, checks the road maps that it has made, and opens the one it made.
void RunFendrilo(TVisor_VarnoGPS& view, const TStringNomFitx& jobFile);

// Checks the routes of each ".vmap" beside a ".quality" file, or in a job's output folder, that has no report
// yet. For a file named "international": those across the open maps, which stay open.
void Ejecuta_Control_Calidad(TVisor_VarnoGPS& view, const TStringNomFitx& jobFile);
