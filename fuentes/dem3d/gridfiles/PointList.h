#pragma once
#include <functional>

#include "dem3d/grid/Tdem.h"

// An elevation model that was exported as a list of its nodes: see IsElevationPoints.
//
// The list names no projection and leaves out holes, and the nodes lie in no lattice when it was written in
// another system than the model's. Then they are put back into degrees, where most models have theirs, or
// else the heights at the nodes of a new lattice are found between them.
class PointList {
public:
    // The file is the one that `grid` is named after.
    PointList(Tdem& grid, TMonitorProc* monitor) : grid_(grid), monitor_(monitor) {}

    // One in degrees. One in metres needs `Importa_DEM`, as a PRJ beside it would be that of the model that
    // was exported.
    bool Open(bool withHeights, DString& error);
    bool Measure(DString& error) { return Measure(nullptr, error); }  // its `plane` and lattice
    bool Read(DString& error);  // the heights, once `grid` has its projection and datum

private:
    using Take = std::function<bool(const vector2D& place, double height)>;  // false: enough

    bool EachPoint(DString& error, const Take& take);
    bool Measure(const Tdem* written, DString& error);
    bool Convert(const Tdem& written, vector2D& place) const;
    bool MakeHeights(DString& error);
    bool Fill(const Tdem* written, DString& error);
    bool FillBetween(DString& error);

    Tdem& grid_;
    TMonitorProc* const monitor_;
    long long count_ = 0;
    bool isLattice_ = true;
};
