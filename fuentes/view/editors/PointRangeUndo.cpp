/*
 * Keeps copies of the points around an edit and swaps them with those in the track, so that one
 * swap undoes the edit and the next redoes it.
 */
#include "view/editors/PointRangeUndo.h"

#include "tracks/analysis/PointsReplaced.h"
#include "tracks/editing/TrackTools.h"
#include "view/editors/TEditTrack.h"

PointRange::PointRange(TVolGPS& track, int first, int removed, int added, bool shifts)
    : track_(&track),
      first_(std::max(first - 1, 0)),
      total_(track.NumeroPuntos() - removed + added),
      after_(first + removed < track.NumeroPuntos()),
      shifts_(shifts) {
    // The range takes in a neighbour on each side: with 10 points, first 4, removed 2 and added 3,
    // it copies points 3 to 6, and count_ becomes 5.
    const int count = std::min(first + removed + 1, track.NumeroPuntos()) - first_;
    count_ = count - removed + added;
    kept_.Insert(0, std::as_const(track.puntos).Block().subspan(first_, count));
    Detach();
}

// They may outlive the track.
void PointRange::Detach() {
    for (TPuntVol& point : kept_) {
        point.padre = nullptr;
        point.VectorQ_ReAllocked();
    }
}

bool PointRange::Swap() {
    auto* const track = static_cast<TVolGPS*>(static_cast<TElementoGPS*>(track_));
    if (!track || track->NumeroPuntos() != total_) return false;
    // Read before the exchange; the difference afterwards shifts all later points.
    const double former = shifts_ && after_ ? track->puntos[first_ + count_ - 1].Temps.segs : 0;
    ExchangePoints(*track, first_, std::exchange(count_, kept_.Numero()), kept_);
    total_ = track->NumeroPuntos();
    if (shifts_ && after_)
        ShiftTimes(*track, first_ + count_, track->puntos[first_ + count_ - 1].Temps - former);
    Detach();
    return true;
}

// Leaves out the neighbour behind: 3 + 5 - 1 - 1 = 6 in that example.
int PointRange::LastChanged() const { return std::max(first_ + count_ - 1 - after_, 0); }

size_t PointRange::Bytes() {
    size_t bytes = sizeof *this;
    for (TPuntVol& point : kept_) bytes += point.MemoriaUsada();
    return bytes;
}

bool PointRangeUndo::Undo() { return editor_.UndoRange(std::move(range_)); }
