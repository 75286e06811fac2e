// The altitude of points that have none, by those that have one.
#include "tracks/TrackCache.h"

namespace {

// The point nearest to `i` in the range that has an altitude; -1: there is none.
int NearestWithAltitude(const TVolGPS& track, int i, int first, int last) {
    const PointBlock& points = track.puntos;
    double limit = last - first;  // steps from `i`, which is one end of the range
    int found = -1;
    // The search takes the distance of a box as a lower bound in steps, so boxes beyond the limit
    // needn't be opened.
    track.Boxes().Nearest(
        first, last, limit,
        [&](const TrackBox& box) -> double {
            if (!box.low && !box.high) return INFINITY;  // none has one
            // For `i` = 12, a box of points 20 to 29 gives max(-17, 8, 0) = 8 steps; a box around
            // `i` gives 0.
            return std::max({i - box.to.index, box.from.index - i, 0});
        },
        [&](const TrackBox&, int begin, int end) {
            for (int k = begin; k <= end; k++) {
                const int steps = std::abs(k - i);
                if (steps > limit || !points[k].Coord.Rellenado() || points.AltitudeOf(points[k]) <= -999)
                    continue;
                // From here on only a strictly nearer point is taken. If `i` has an altitude
                // itself, the limit becomes -1 and nothing can replace it.
                found = k, limit = steps - 1;
            }
        });
    return found;
}

const TVolGPS* TrackOf(const TPuntVol& point) {
    const bool of_track = point.padre && point.padre->Tipo() == OBJ_Track;
    return of_track ? static_cast<const TVolGPS*>(point.padre) : nullptr;
}

}  // namespace

bool IsAltitudeValid(const TPuntVol& point) {
    if (point.Estado.valid_fix && point.Estado.valid_altitude) return true;
    const TVolGPS* track = TrackOf(point);
    // While the track awaits its recalculation its points aren't asked, and the altitude passes as
    // valid. A point without a track does too.
    return !track || track->recalcular || track->puntos.IsAltitudeValid(point);
}

bool IsAltitudeUnknown(const TPuntVol& point, AltitudeSource source) {
    const TVolGPS* track = TrackOf(point);
    return track && !track->recalcular && track->puntos.IsAltitudeUnknown(point, source);
}

std::optional<float> AltitudeFromOthers(const TPuntVol& point, bool over_breaks) {
    const TVolGPS* track = TrackOf(point);
    const int i = track ? track->puntos.Busca_Numero(&point) : -1;
    if (i < 0 || !(track->con_altura_gps || track->con_altura_baro)) return {};
    int first = 0, last = track->NumeroPuntos() - 1;
    if (!over_breaks) {
        // Without a break before the point, the -1 becomes 0 and the stretch begins with the
        // track.
        first = std::max(FindPoint(*track, TrackBox::kBreak, 0, i, true), 0);
        if (const int next = FindPoint(*track, TrackBox::kBreak, i + 1, last); next >= 0) last = next - 1;
    }
    int before = NearestWithAltitude(*track, i, first, i), after = NearestWithAltitude(*track, i, i, last);
    // With an altitude on one side only, both ends become the same point. The way is then 0, and
    // that altitude is returned as it is.
    if (before < 0) before = after;
    if (after < 0) after = before;
    if (before < 0) return {};
    const TPuntVol &from = track->puntos[before], &to = track->puntos[after];
    const double way = to.DistAcum - from.DistAcum;
    // The share goes by distance, not time: between 100 m at 0 m of way and 130 m at 300 m, a
    // point at 100 m of way gets 110 m. The clamp keeps the result between both altitudes.
    const double share = way > 0 ? std::clamp((point.DistAcum - from.DistAcum) / way, 0.0, 1.0) : 0;
    return float(std::lerp(from.Altura(), to.Altura(), share));
}
