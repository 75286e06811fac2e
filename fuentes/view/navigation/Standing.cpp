/*
 * Judges by distance what of a route or track the selected mobile has already reached. The tests
 * share one helper, which takes the plain position without snapping and answers false if there is
 * no mobile or no position. Two radii from the settings grade the nearness, and the choice of the
 * first stop and the test for the far end are built on them.
 */
#include "view/navigation/Standing.h"

#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/PointWaypoints.h"
#include "view/navigation/LiveParts.h"
#include "waypoints/TBalizas.h"

static bool StandsWithin(TVisor_VarnoGPS& view, double metres, const TPuntoCoord& place) {
    Mobile* const mobile = SelectedMobile(view);
    return mobile && mobile->Posicion_Ok() &&
           Distancia(mobile->Ultimo(false, Mobile::SNAP_None), place) < metres;
}

bool StandsAt(TVisor_VarnoGPS& view, const TPuntoCoord& place) {
    return StandsWithin(view, Config->Rutas.End_Navigation_Dist, place);
}

bool StandsBeside(TVisor_VarnoGPS& view, const TPuntoCoord& stop) {
    // Either radius is enough, so whatever StandsAt accepts is accepted here too, however the two
    // settings compare.
    return StandsWithin(view, Config->Rutas.Radio_Default_Balizas_Ruta, stop) || StandsAt(view, stop);
}

bool StandsOn(TVisor_VarnoGPS& view, const TTrackRutaBase& line) {
    constexpr double kFarthest = 1000, kOfWayToStart = 0.1;
    Mobile* const mobile = SelectedMobile(view);
    const auto* const track = dynamic_cast<const TVolGPS*>(&line);
    if (!track || !mobile || !mobile->Posicion_Ok()) return false;
    const TPuntoCoord place = mobile->Ultimo(false, Mobile::SNAP_None);
    // The tolerance grows with the distance from the start: 3 km away gives 300 m, 20 km away the
    // limit of 1000 m. The default radius is its lower bound.
    double metres =
        std::max<double>(Config->Rutas.Radio_Default_Balizas_Ruta,
                         std::min(kFarthest, kOfWayToStart * Distancia(place, track->puntos[0].Coord)));
    TPuntoCoord passage;
    return NearestLeg(*track, place, metres, passage) >= 0;
}

int FirstStop(TVisor_VarnoGPS& view, TTrackRutaBase& line) {
    Mobile* const mobile = SelectedMobile(view);
    TBalizasBase& stops = *line.waypoint_holder;
    const int last = stops.Numero() - 1;
    if (!mobile || !mobile->Posicion_Ok() || line.EsTrack() || last < 1) return 0;
    // Tested before the last stop, so that on a round route who rests at the common place is led
    // on to the second stop.
    if (mobile->Parado && StandsBeside(view, stops[0].Coord)) return 1;
    if (StandsAt(view, stops[0].Coord) || StandsBeside(view, stops[last].Coord)) return 0;
    return mobile->HasSetOutByRoad(line) ? 1 : 0;
}

bool StandsAtFarEnd(TVisor_VarnoGPS& view, const TVolGPS& track) {
    constexpr double kRound = 0.1;  // of its length
    const TPuntoCoord &start = track.puntos[0].Coord, &end = track.puntos.Last().Coord;
    // A 20 km tour whose ends lie 500 m apart counts as round, since 500 m isn't more than 2000 m.
    return StandsBeside(view, end) && !StandsBeside(view, start) &&
           Distancia(start, end) > kRound * track.Distancia_Total();
}
