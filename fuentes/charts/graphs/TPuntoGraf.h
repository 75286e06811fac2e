#pragma once
#include "base/DString.h"
#include "geo/colours/TColorIG.h"

class TDibIG;
class TElementoGPS;

// One point of a chart, as it is added and asked for. The default one stands for none.
struct TPuntoGraf {
    double x = -1, x2 = -1;  // on the two X axes, of which one is shown
    double y = -1, y2 = -1;
    TDibIG* icon = nullptr;  // of a waypoint; not owned
    TColorIG colour = {};    // of the line from here on
    DString legend = {};     // of the icon
    int section = 0;
    int position = -1;               // within its parent
    TElementoGPS* parent = nullptr;  // not owned
    bool highlight = false;
};
