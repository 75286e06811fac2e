#pragma once
#include "geo/colours/TColorIG.h"
#include "geo/plane/TPointIG.h"

class IDC;
class IDCcoord;
struct TExtRoutingInfo;

// What is drawn along a line whose pixels are known: its direction and name, house numbers, forbidden turns.

// For the name of a line of that colour: pale casings by day and dark ones by night make no letters that one
// could read.
TColorIG Legible(TColorIG colour);

constexpr int kRoomForName = 70;  // pixels; a shorter line goes without its name

// `size`: the line's width. `spacing`: the mean length of its segments. `oneWay`: 0 no arrow, bit 7 against
// the points. The name goes on the longest straight stretch, and is left out where another text stands.
void Pinta_Flechas_y_Labels(IDC& dc, const TPointIG* points, int n, int size, double spacing, TColorIG colour,
                            int oneWay, const char* name, int codepage = 0);

void Pinta_Info_ExtRouting2(IDCcoord& dc, const TPointIG* points, int n, int width,
                            const TExtRoutingInfo* road);
// The numbers of one end, on both sides of `anchor`.
void Pinta_Bolas_NumStreet(IDC& dc, const TPointIG& end, const TPointIG& anchor, const TPointIG& direction,
                           int left, int right, int width);
void Pinta_Bola_NumStreet(IDC& dc, const TPointIG& centre, int, int number, const TColorIG& colour);

// Coming from `before` to `junction`, one may not go on from `start` to `next`.
void Pinta_Restriccion2(IDCcoord& dc, int width, const TPointIG& junction, const TPointIG& before,
                        const TPointIG& start, const TPointIG& next);
