#pragma once
#include "base/Vectors.h"

class TPolilineaCoords;
struct TRectCoord;

// Features cut into pieces, and put together again.

// Appends what lies inside the rectangle: new features without a parent, with the attributes of this one.
void Recorta_Poligono(TPolilineaCoords& feature, const TRectCoord& rect, VectorP<TPolilineaCoords>& pieces);

// The first piece gets the vertices of all others, each at the nearest end. They stay, perhaps reversed.
int Une_Polilineas(VectorP<TPolilineaCoords>& pieces);
