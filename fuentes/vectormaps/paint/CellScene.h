#pragma once
#include "vectormaps/paint/LayerStyles.h"
#include "vectormaps/paint/TPantCoordsFast.h"

class IDCcoord;
class TDibIG;
class TStringNomFitx;

// A cell in the 3D view: lines on the terrain, and buildings that stand on it, in four calls of OpenGL, and
// its landmarks, whose files lie below the map's folder. `texture`: of its buildings; null: they have none.
//
// The meshes are made again only when a style changes or more of the terrain is known. Buildings are the
// polygons with a record of their own, and those of layers that have a height; of those that don't fit into
// `facesLeft`, which it lowers, none is drawn. All heights are metres.
void PaintCellInScene(IDCcoord& dc, const TDibVect& cell, TPantCoordsFast& shown, const LayerStyles& styles,
                      const TStringNomFitx& mapFolder, TDibIG* texture, int& facesLeft);

TColorIG BuildingColour(const CellBuilding& building);
