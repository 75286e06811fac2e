#pragma once
#include <functional>

class TElementoGPS;
class TVisor_VarnoGPS;
struct TPuntoCoord;
struct TRectCoordf;

// The mode of the map view, and the 3D simulator in it.

int Get3DMode(TVisor_VarnoGPS& view);  // a ViewMode; flat already while it is on its way there

// How high the 3D view looks at an area: at the ground in its middle, or at the data there, which may be far
// above it. That of `first` counts, if there is any.
float AltitudeToLookAt(TVisor_VarnoGPS& view, const TPuntoCoord& middle, const TRectCoordf& area,
                       TElementoGPS* first);

// The frame of the map says whether the display can show it. Without a frame it can.
struct Scene3D {
    std::function<bool()> isPossible = [] { return true; };
};

void StartSimulator3D(TVisor_VarnoGPS& view);    // in the middle of the view; the camera follows it
bool AdvanceSimulator3D(TVisor_VarnoGPS& view);  // to the present; false: it doesn't run
void StopSimulator3D(TVisor_VarnoGPS& view);
