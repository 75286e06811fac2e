#pragma once
#include "base/TMonitorProc.h"
#include "base/threads/TProcesosLentos.h"
#include "view/export/Sheet.h"

class TDibIGrasterizable;
class TVisor_VarnoGPS;

enum class SheetContent {
    Maps,
    MapsAndData,
    WholeView,  // with grid, compass, scale and credits, which stand at the edges of what is painted at once
};

// Paints sheets of what a map view holds, and waits for all their tiles. Main thread only.
//
// While it lives the view itself stays as it is. A job that takes long, as with a slow web map, has a wait
// window, where it can be cancelled.
class SheetPainter {
public:
    SheetPainter(TVisor_VarnoGPS& view, SheetContent content, int steps, const char* doing);
    ~SheetPainter();

    // one step; false: cancelled too
    bool Paint(const Sheet& sheet, TDibIGrasterizable& picture, DString& error);

    TMonitorProc monitor;
    bool tilesMissing = false;  // a web map lacked some, where the maps behind it show

private:
    TVisor_VarnoGPS& view_;
    const SheetContent content_;
    const bool wasBlank_, withWindow_;
    TProcesosLentos window_;
    const TRelojTierra busy_;
};

// A web map's last painting or reading met a tile that couldn't be fetched.
bool LacksTiles(const DString& message);
void TellTilesMissing();
