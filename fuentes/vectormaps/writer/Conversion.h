#pragma once
#include "geo/positions/TRectCoord.h"
#include "vectormaps/writer/TParamsCreateVect.h"

class TMonitorProc;
class TProyeccion;
class TZonaMapa;

// Makes a fast map of one that is held in memory, which stays as it is.

// Without levels in `params`, they are chosen for the map. `part`: empty for all of it. After a cancel the
// answer is false, without a text.
bool Crea_Vectorial_Fast(TZonaMapa& source, const TStringNomFitx& target, const TProyeccion& projection,
                         TParamsCreateVect params, TRectCoord part, DString& error, TMonitorProc* monitor);
