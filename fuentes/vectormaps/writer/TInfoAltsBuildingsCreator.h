#pragma once
#include <optional>
#include <string>
#include <vector>

#include "base/TStringNomFitx.h"
#include "vectormaps/cell/TDibVect.h"

class TCapaPolilineas;
class TPolilineaCoords;

// What a feature tells of a building, on its way into the cells.
//
// Buildings are polygons with a height of their own. With textures, their names may say which part of a
// picture covers the roof, "roof.jpg||(0,0)|(1,0)|(1,1)|(0,1)": a corner for each vertex. Lines with such a
// name are walls.
struct TInfoAltsBuildingsCreator {
    CellBuilding record;
    std::string picture;            // below the folder of textures; empty: none
    std::vector<vector2D> corners;  // of its part in use, as fractions from its top left
    std::vector<uint16_t> heights;  // of the vertices, centimetres; empty: all are at the top

    // False: these aren't corners, so the name is a plain one. "all" and "uelo" stand for none.
    bool LeeDeString(std::string_view name, std::string_view cornerText);
};

std::optional<TInfoAltsBuildingsCreator> Trata_Extras_y_Buildings(const TPolilineaCoords& feature,
                                                                  const TCapaPolilineas& layer,
                                                                  bool textures);

// Gives a finished cell the texture of its buildings: their parts of the pictures, straightened and made
// smaller until nearly all fit. Those that don't, or are of one colour, are painted in their mean colour.
// `sources`: one for each of the cell's buildings; null: it has no texture. Any thread may call.
void Comprime_Texturas(TDibVect& cell, const std::vector<const TInfoAltsBuildingsCreator*>& sources,
                       const TStringNomFitx& folder);
