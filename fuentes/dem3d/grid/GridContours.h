#pragma once

class DString;
class Tdem;
class TMapaVectorial;
class TMonitorProc;

// Adds the contour lines of a grid, one every `interval` metres, to a vector map. False: cancelled, or
// refused with a reason.
bool Crea_Curvas_Nivel_Vectorial(Tdem& grid, TMapaVectorial& map, double interval, DString& error,
                                 TMonitorProc& monitor);
