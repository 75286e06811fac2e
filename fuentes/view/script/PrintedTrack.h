#pragma once
#include "base/DString.h"
#include "elements/lifetime/RefElemento.h"

// The track whose sheet to print was made last.
struct PrintedTrack {
    DString page;
    RefElemento track;
    unsigned long long version = 0;

    bool HasChanged() const;  // not while it is recorded: the sheet shows the way so far
};
