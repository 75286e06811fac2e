#pragma once
#include "geo/plane/TPointIG.h"
#include "geo/positions/TPuntoCoord.h"

class IDCcoord;
class TVisor_VarnoGPS;

enum ArrowKey : int { ARROW_Left = 37, ARROW_Up, ARROW_Right, ARROW_Down };

// The cross hair that the arrow keys move over the map, and that selects what lies under it.
class TCursorFlechas {
public:
    bool Start(IDCcoord& dc);  // in the middle of the view
    void Pinta(IDCcoord& dc) const;
    bool KeyUp(IDCcoord& dc, int key);  // false: no arrow

    bool active = false;
    TPointIG pixel;
    TPuntoCoord place;
};

// An arrow key for the view: it moves the cross hair, or else the map. `ms` since the last one, -1: a fixed
// step. False: the key wasn't used.
bool CursorFlechas_KeyUp(TVisor_VarnoGPS& view, int key, int ms);
