#pragma once

class TMonitorProc;
class TPolilineaCoords;
struct TPuntoCoord;

// What the document asks of the open elevation models. Heights are metres. A slow job's worker may ask while
// the main thread waits for it.
class GroundHeights {
public:
    virtual ~GroundHeights() = default;

    virtual bool HasModels() const = 0;
    virtual bool Son_Todos_DEMS() const = 0;  // all are grids
    virtual float HeightAt(const TPuntoCoord& p, float unknown, TMonitorProc* monitor) = 0;
    // Without waiting for what is still being read.
    virtual float HeightNow(const TPuntoCoord& p, float unknown) { return HeightAt(p, unknown, nullptr); }
    // Appends the points of the ground between two places.
    virtual void AppendProfile(const TPuntoCoord& from, const TPuntoCoord& to, TPolilineaCoords& line) = 0;
};
