#pragma once
#include <memory>

#include "elements/lifetime/RefElemento.h"
#include "elements/undo/MeasuredUndo.h"
#include "tracks/TVolGPS.h"

class TEditTrack;

// Some neighbouring points of a track, as they were before a change. It keeps copies of those alone, however
// long the track is, and of one more at each end, which may inherit a section or a break.
class PointRange {
public:
    // Before `removed` points from `first` on give way to `added` ones. With `shifts` the times of those
    // behind follow.
    PointRange(TVolGPS& track, int first, int removed, int added, bool shifts);

    // Its points go into the track, and it keeps those that stood there: again, and the change is back.
    // False: the track is gone, or has another length by now.
    bool Swap();
    size_t Bytes();
    TElementoGPS* Track() const { return track_; }  // null once it is gone
    int LastChanged() const;  // its last point in the track; the one before it when all are taken out

private:
    void Detach();

    RefElemento track_;
    int first_;
    int count_, total_;  // of the range and of the track, as they are expected there
    int after_;          // points kept behind the changed ones: one, or none at the track's end
    bool shifts_;
    PointBlock kept_{nullptr};
};

// The step of the document's undo for such a change. Once it is undone, the editor can do it again.
class PointRangeUndo : public MeasuredUndo {
public:
    PointRangeUndo(std::unique_ptr<PointRange> range, TEditTrack& editor)
        : range_(std::move(range)), editor_(editor) {}

    bool Undo() override;
    size_t Bytes() override { return range_->Bytes(); }
    TElementoGPS* Element() const override { return range_ ? range_->Track() : nullptr; }

private:
    std::unique_ptr<PointRange> range_;
    TEditTrack& editor_;
};
