#pragma once
#include <functional>

// Samples the ground below a straight segment, from its start on and without its end.
struct DrapedSegment {
    double metres = 0;          // its length
    double spacing = 0;         // metres between samples; there are at least two
    double fromZ = 0, toZ = 0;  // of the line itself
    bool aboveLine = false;     // no sample lies below the line

    // `share` runs from 0 at the start to 1 at the end. `ground` answers Tdem::Hole where it knows nothing.
    void Sample(const std::function<float(double share)>& ground,
                const std::function<void(double share, float height)>& add) const;
};
