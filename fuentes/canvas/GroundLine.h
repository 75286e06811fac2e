#pragma once
#include <vector>

#include "geo/math/Vector3D.h"
#include "geo/plane/TRectIGd.h"

class IDCcoord;
class TAltServer;
struct TColorIG;

// Lays the long sides of lines on the hills of a 3D view, by points between their ends.
//
// Points are projected metres. A side whose ends lie on the ground follows it; one that runs above it climbs
// over what stands in its way; one with an end under the ground stays straight. Far from the eye the points
// lie farther apart, so their number follows what is seen.
class GroundLine {
public:
    explicit GroundLine(const IDCcoord& dc);  // as it sees the ground now

    // `colours`: none, or one for each point of the line.
    void Follow(std::vector<vector3D>& line, std::vector<TColorIG>* colours = nullptr) const;

private:
    void Divide(const vector3D& from, const vector3D& to, double first, double last,
                std::vector<double>& shares) const;
    double Above(const vector3D& point) const;

    TAltServer* heights_;  // null: no models, so all lines stay as they are
    vector3D eye_;
    TRectIGd area_;  // outside of it they do as well
};
