/*
 * Notes for each loaded track the waypoints that BalizaAsociable ties to it, with the index of the
 * track point. Recalculate, which needs `document`, builds the table anew; GetWptsTrack only reads
 * it, so later tracks and waypoints are missing until the next run.
 */
#include "document/collections/TTablaProximidades.h"

#include <cmath>
#include <numbers>

#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecVuelos.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"

void TTablaProximidades::Recalculate() {
    entries_.clear();
    if (!document) return;
    for (TVolGPS& track : document->Tracks()) {
        if (!track.extremos.filled) continue;
        // A summit may lie beyond the last point.
        TRectCoord around = track.extremos;
        // Degrees of longitude narrow towards the poles: at 60° the cosine is 0.5, so the margin
        // doubles. In latitude this is wider than needed, but only adds candidates.
        const double shrink = std::cos(track.extremos.Centro().Lat() * std::numbers::pi / 180);
        around.Expandete(float(Config->Balizas.Wpt_Distance_Atach_ToTrack / shrink));
        const TPuntoCoord low = around.ExtremoSW(), high = around.ExtremoNE();
        std::vector<TWptsPorTrack::Passed> passed;
        for (TBalizas& file : document->Balizas()) {
            for (TBaliza* waypoint : file.WaypointsIn(low.Lon(), low.Lat(), high.Lon(), high.Lat())) {
                float radius;
                // Negative means not near; 0 is the first point and counts.
                if (const int point = track.BalizaAsociable(*waypoint, radius); point >= 0)
                    passed.push_back({waypoint, point});
            }
        }
        if (!passed.empty()) entries_.push_back({&track, std::move(passed)});
    }
}

void TTablaProximidades::GetWptsTrack(const TVolGPS& track, VectorP<TBaliza>& waypoints,
                                      VectorS<int>& points) const {
    for (const TWptsPorTrack& entry : entries_) {
        if (entry.track != &track) continue;
        for (const auto& [waypoint, point] : entry.waypoints) {
            TElementoGPS* const element = waypoint;
            // The waypoint may have been deleted or left the document since Recalculate.
            if (!element || !document->Verifica_Objeto(element)) continue;
            waypoints.Anyade(static_cast<TBaliza*>(element));
            points.Anyade(point);
        }
    }
}
