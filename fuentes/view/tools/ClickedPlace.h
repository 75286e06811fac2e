#pragma once
#include "geo/positions/TPuntoCoord.h"

// The place that the user has chosen last, by a click on the ground or by selecting a waypoint, wherever the
// view has moved since; empty: none yet. `GetClickCoord` tells instead what lies under that pixel now.
struct ClickedPlace {
    TPuntoCoord place;
    DString waypoint;  // its name
};
