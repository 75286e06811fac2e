#pragma once
#include "mapimport/JobWork.h"

class TCjtoPolilineasCoords;
class TProyeccion;

// Appends the lines, shapes, chains and texts of a drawing in the DGN format of version 7, whose master units
// are those of the projection on that datum. It throws as a job's steps do.
//
// An element takes the set's layer named "level-colour-weight-style", or else the layer whose id is its
// level. In a drawing with heights, that of its first vertex is its altitude.
void ReadDgn(const TStringNomFitx& file, const TProyeccion& projection, int datum,
             TCjtoPolilineasCoords& target, TMonitorProc& monitor);
