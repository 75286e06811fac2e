#pragma once
#include <vector>

#include "base/Vectors.h"
#include "elements/lifetime/RefElemento.h"

class TBaliza;
class TDatos_VarnoGPS;
class TVolGPS;

// The waypoints near one track, each with the point at which it is passed.
struct TWptsPorTrack {
    struct Passed {
        RefElemento waypoint;
        int point;
    };
    RefElemento track;
    std::vector<Passed> waypoints;
};

// Which of the loaded waypoints lie along each loaded track, for its graphs. Main thread only.
class TTablaProximidades {
public:
    TDatos_VarnoGPS* document = nullptr;  // not owned

    void Recalculate();
    // Appends to both lists in step, leaving out waypoints that have gone since.
    void GetWptsTrack(const TVolGPS& track, VectorP<TBaliza>& waypoints, VectorS<int>& points) const;

private:
    std::vector<TWptsPorTrack> entries_;
};
