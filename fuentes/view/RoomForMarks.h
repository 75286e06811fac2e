#pragma once
#include <span>
#include <vector>

#include "geo/plane/TRectIG.h"
#include "geo/positions/TRectCoord.h"

class IDC_VarnoGPS;
class TElementoGPS;
class TVisor_VarnoGPS;

// The symbols and names of waypoints, and the pictures of photos, which reach beyond the extent of these when
// it fills the window.
class RoomForMarks {
public:
    RoomForMarks(IDC_VarnoGPS& camera, std::span<TElementoGPS* const> elements);  // flat views only

    // The area that shows them whole, with north up, when it fills `share` of the window; `area` itself when
    // they have room beside it. `covered`: the part of the window's width, at the right, that isn't free.
    TRectCoord Around(const IDC_VarnoGPS& camera, const TRectCoord& area, double share, double covered) const;

private:
    struct Mark {
        TPuntoCoord place;
        TRectIG around, moved;  // pixels; `moved`: when its name gives way to others
    };

    void Add(IDC_VarnoGPS& camera, TElementoGPS& e);

    std::vector<Mark> marks_;
};

// The part that the legend of the tracks' colours takes, at the right, of a picture so many pixels wide.
double ShareOfLegend(TVisor_VarnoGPS& view, int width);
