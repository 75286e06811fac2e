#include "view/editors/PointRangeUndo.h"

#include "elements/lifetime/TThreadBlockElem.h"

PointRangeUndo::PointRangeUndo(TVolGPS& track, int first, int removed, int added)
    : track_(&track), first_(std::max(first - 1, 0)), totalAfter_(track.NumeroPuntos() - removed + added) {
    const int count = std::min(first + removed + 1, track.NumeroPuntos()) - first_;
    countAfter_ = count - removed + added;
    before_.Insert(0, std::as_const(track.puntos).Bloque().subspan(first_, count));
}

bool PointRangeUndo::Undo() {
    auto* const track = static_cast<TVolGPS*>(static_cast<TElementoGPS*>(track_));
    if (!track || track->NumeroPuntos() != totalAfter_) return false;
    {
        const TThreadBlockElem block(*track, true, "PointRangeUndo::Undo");
        track->ClearWaypoints();
        track->puntos.Erase(first_, first_ + countAfter_);
        track->puntos.Splice(first_, before_);
    }
    track->TeModifique();
    return true;
}

size_t PointRangeUndo::Bytes() {
    size_t bytes = sizeof *this;
    for (TPuntVol& point : before_) bytes += point.MemoriaUsada();
    return bytes;
}
