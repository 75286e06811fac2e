#pragma once
#include "geo/colours/TColorIG.h"
#include "geo/plane/TPointIG.h"

class DString;
class IDC;
class IDCcoord;
struct TExtRoutingInfo;
struct TRectIG;

// What is written on maps: names and their colours, house numbers, forbidden turns.

TColorIG NameInk();   // by day or by night
TColorIG NameHalo();  // around each letter
// For the name of a line of that colour: pale lines by day and dark ones by night make no letters that one
// could read.
TColorIG Legible(TColorIG colour);

// In the context's font, and in `colour` if that can be read. `format`: of IDC::DrawTextA.
void PaintPlaceName(IDC& dc, const DString& name, const TRectIG& box, TColorIG colour, int format,
                    int codepage = 0);

void Pinta_Info_ExtRouting2(IDCcoord& dc, const TPointIG* points, int n, int width,
                            const TExtRoutingInfo* road);
// The numbers of one end, on both sides of `anchor`.
void Pinta_Bolas_NumStreet(IDC& dc, const TPointIG& end, const TPointIG& anchor, const TPointIG& direction,
                           int left, int right, int width);
void Pinta_Bola_NumStreet(IDC& dc, const TPointIG& centre, int, int number, const TColorIG& colour);

// Coming from `before` to `junction`, one may not go on from `start` to `next`.
void Pinta_Restriccion2(IDCcoord& dc, int width, const TPointIG& junction, const TPointIG& before,
                        const TPointIG& start, const TPointIG& next);
