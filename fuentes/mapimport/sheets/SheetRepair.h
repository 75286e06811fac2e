#pragma once

class TCjtoPolilineasCoords;

// Mends what the drawing of topographic sheets leaves in pieces. Features are known by their layers, which
// are styled in data/mapfactory/sheets.txt.

enum SheetLayer : int {
    SHEET_HalfHundredContour = 60,
    SHEET_DepressionContour,
    SHEET_OtherHalfHundredContour = 63,
    SHEET_Depth = 278,
    SHEET_DepthContour,
    SHEET_HiddenRiver,
    SHEET_TreeRow = 318,
    SHEET_AnyScaleContour = 1050,
    SHEET_NearMainContour,
    SHEET_FarMainContour,
    SHEET_HundredContour = 1061,
    SHEET_HundredContourLabel,
};

bool IsSheetRiver(int layer);

// Joins each river to the only line that goes on from its end, and closes those that come back to their
// start.
void CNIG_Unir_Rios(TCjtoPolilineasCoords& features);
void CNIG_Separa_Alineacion_Arboles(TCjtoPolilineasCoords& features);  // adds a point for each tree of a row
