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
