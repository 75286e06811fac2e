/*
 * Prepares tracks for formats that drop points without a position, by moving what hangs on such
 * points to others. The constructor copies only the tracks that need it and works on the copies;
 * the other elements are listed as they are. A writer then goes through `elements`, which keeps
 * the given order.
 */
#include "formats/PlacedTexts.h"

#include <algorithm>

#include "formats/TrackPoints.h"
#include "tracks/TVolGPS.h"

namespace {

void MoveWaypoint(TPuntVol& from, TPuntVol& to) {
    const TPuntoCoord place = from.Baliza()->Coord;
    to.QuitaContenedor();  // the flag of an end
    TPuntVol::MueveContenedor(from, to);
    // A waypoint whose position differed from its old point's gets that position back after the
    // move.
    if (place.Rellenado() && place != from.Coord) to.Baliza()->Coord = place;
}

void PlaceTexts(TVolGPS& track) {
    const ExportedPositions positions;
    PointBlock& points = track.puntos;
    const int count = points.Numero();
    const auto isPlaced = [&](int i) { return positions.Has(points[i].Coord); };
    const auto isFree = [&](int i) { return isPlaced(i) && !StoredWaypoint(points[i]); };
    int next = 0, last = count - 1;
    for (int i = 0; i < count; i++) {
        if (isPlaced(i)) continue;
        if (points[i].DatosTramo()) {
            // With 3 and 4 unplaced and 5 placed, a section that begins at 3 moves to 5, unless 4
            // or 5 begins another.
            int start = i + 1;
            while (start < count && !isPlaced(start) && !points[start].DatosTramo()) start++;
            if (start < count && !points[start].DatosTramo())
                points[start].SetSectionData(points[i].TakeSectionData());
            else  // nothing of it is written: the section before has its notes and files
                track.CancelaCambioTramoTrackEn(i);
        }
        if (!StoredWaypoint(points[i])) continue;
        // Neither index turns back, so the search stays linear. With 0, 1 and 4 placed and
        // waypoints on 2 and 3, the first goes to 4; nothing free follows, so the second goes back
        // to 1. Without a free point it stays where it is.
        for (next = std::max(next, i); next < count && !isFree(next);) next++;
        while (next == count && last >= 0 && !isFree(last)) last--;
        if (const int to = next < count ? next : last; to >= 0) MoveWaypoint(points[i], points[to]);
    }
}

}  // namespace

PlacedTexts::PlacedTexts(VectorP<TElementoGPS>& written) {
    const ExportedPositions positions;
    const auto hangs = [&](const TPuntVol& point) {
        return (point.DatosTramo() || StoredWaypoint(point)) && !positions.Has(point.Coord);
    };
    for (TElementoGPS& element : written) {
        const auto* const track = dynamic_cast<TVolGPS*>(&element);
        const bool copied = track && std::ranges::any_of(track->puntos, hangs);
        if (copied) {
            TElementoGPS::TParamsClonate cloning{OBJ_Track, &copies_.emplace_back()};
            track->Clonate(cloning);
            PlaceTexts(copies_.back());
        }
        elements.Anyade(copied ? copies_.back() : element);
    }
}

// Defined here, where TVolGPS is complete, as destroying the list needs.
PlacedTexts::~PlacedTexts() = default;
