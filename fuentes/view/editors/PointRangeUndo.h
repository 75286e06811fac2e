#pragma once
#include "elements/lifetime/RefElemento.h"
#include "elements/undo/MeasuredUndo.h"
#include "tracks/TVolGPS.h"

// Takes back a change of some neighbouring points of a track. It keeps copies of those alone, however long
// the track is, and of one more at each end, which may inherit a section or a break.
class PointRangeUndo : public MeasuredUndo {
public:
    // Before `removed` points from `first` on give way to `added` ones.
    PointRangeUndo(TVolGPS& track, int first, int removed, int added);

    bool Undo() override;
    size_t Bytes() override;

private:
    RefElemento track_;
    int first_;
    int countAfter_, totalAfter_;  // of the range and of the track, once it is changed
    PointBlock before_{nullptr};
};
