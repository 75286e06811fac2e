#pragma once
#include "base/TRegistroUsuario.h"
#include "canvas/IDCcoord.h"
#include "canvas/TAltServer.h"
#include "canvas/ViewModes.h"

// Where no elevation model reaches, the ground of a 3D view is a plain at 0. What belongs to the ground lies
// there, as it would hang high above its roads at its own altitude.
inline bool HasPlainGround(const IDCcoord& dc) {  // everywhere
    return dc.modo == VIEW_3D && dc.alt_server && !dc.alt_server->FillAltsHayDems();
}
inline bool HasPlainGround(const IDCcoord& dc, const TPuntoCoord& place) {
    return dc.modo == VIEW_3D && dc.alt_server && !dc.alt_server->HasGroundAt(place);
}

// Where a waypoint or a photo is shown. Those of pilots keep their altitudes, beside their flights.
inline TPuntoCoord ShownPlace(const IDCcoord& dc, TPuntoCoord place) {
    if (place.alt != 0 && !Registro.EsVarnoGPS_Ulsen() && HasPlainGround(dc, place)) place.alt = 0;
    return place;
}

// Less than this stands for none, too: many programs write 0 where they know no altitude.
inline constexpr float kLowestOwnAltitude = 1;

// The same for one that nobody lays on the ground, as lists of waypoints do with theirs: without an altitude
// it lies there.
inline TPuntoCoord ShownOverGround(const IDCcoord& dc, TPuntoCoord place) {
    int pending = 0;
    const bool laid = dc.modo == VIEW_3D && dc.alt_server && place.alt < kLowestOwnAltitude &&
                      dc.alt_server->FillAltsCoord(place, pending);
    return laid ? place : ShownPlace(dc, place);
}
