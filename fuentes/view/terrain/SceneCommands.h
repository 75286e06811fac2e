#pragma once

class TVisor_VarnoGPS;

// The mode of the map view, and the 3D simulator in it.

int Get3DMode(TVisor_VarnoGPS& view);  // a ViewMode; flat already while it is on its way there

void StartSimulator3D(TVisor_VarnoGPS& view);    // in the middle of the view; the camera follows it
bool AdvanceSimulator3D(TVisor_VarnoGPS& view);  // to the present; false: it doesn't run
void StopSimulator3D(TVisor_VarnoGPS& view);
