#pragma once
#include "geo/positions/TPuntoCoord.h"

// The place on the ground that the user has clicked last, wherever the view has moved since; empty: none yet.
// `GetClickCoord` tells instead what lies under that pixel now.
struct ClickedPlace {
    TPuntoCoord place;
};
