#pragma once
#include "base/Vectors.h"

// The scales that are offered wherever the user picks a zoom level. Their numbers are metres per pixel.

class IDC_VarnoGPS;
class IDCcoord;
class TValCampo;
class TVisor_VarnoGPS;

// "No limit", then `requested` unless that is 0, then the scale of `view` if there is one, then round scales.
// Each tells whether it would, as a limit, leave the thing visible in that view; `finest`: as the finest
// limit and not the coarsest.
void Crea_Lista_Escalas_Norm(const IDCcoord* view, VectorP<TValCampo>& list, double requested, bool finest);

// In pixels per unit of the view's plane: that at which a pixel of the primary map is one of the window. 0:
// no map.
double OwnScale(TVisor_VarnoGPS& view);

double PixelsPerMetre(const IDC_VarnoGPS& dc, int row);  // on the ground, in that row of the window
