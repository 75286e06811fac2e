#pragma once
#include "base/TTemps.h"
#include "elements/lifetime/RefElemento.h"
#include "geo/colours/TColorIG.h"

class TDibIG;

// What a calendar shows for one day. The calendar gives the day; whoever has data for it fills in the rest.
struct TDatosDiaCalendario {
    struct TObj {
        TDibIG* image = nullptr;  // not owned; without one it is a dot
        RefElemento element;
        TTempsLocal start, end;
        int value = 0;
    };

    TTempsLocal day;
    TColorIG background = TColoresIG::White;
    int tasks = 0;
    DString hint;
    DString label;  // drawn in the cell; "/b" and "/f" in it switch the two marks on
    bool blueMark = false, orangeMark = false;
    VectorS<TObj> objects;
    DString lineText;  // not empty: a line is drawn across the cell
};
