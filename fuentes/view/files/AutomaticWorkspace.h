#pragma once
#include "base/DString.h"

class TVisor_VarnoGPS;

// The workspace that takes the user back to where he left off: "default.cjt" among his settings. Without it
// the factory's, "default0.cjt", shows the world.

struct AutomaticSaving {
    bool started = false;  // before that it would replace the last run's workspace
    int beats = 0;
};

// It is put aside once it is read, so that a file that crashes the program isn't opened at every start.
void OpenAutomaticWorkspace(TVisor_VarnoGPS& view);
void OpenFactoryWorkspace(TVisor_VarnoGPS& view);
// If the settings ask for it. A failure is a warning, and its reason the answer; the former one then stays.
DString SaveAutomaticWorkspace(TVisor_VarnoGPS& view);
