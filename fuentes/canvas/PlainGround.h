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

// Less than this stands for none, too: many programs write 0 where they know no altitude.
inline constexpr float kLowestOwnAltitude = 1;

// Where a 3D view shows a waypoint or a photo: never below the ground, and on it without an altitude, or when
// it follows the ground, as the places of a route do. Painting needs this, and writes nothing into the data.
// On the plain those of pilots keep their altitudes, beside their flights. `ground`: null where it isn't
// known.
inline TPuntoCoord ShownOver(const float* ground, const IDCcoord& dc, TPuntoCoord place, bool follows) {
    if (ground) {
        if (follows || place.alt < kLowestOwnAltitude || place.alt < *ground) place.alt = *ground;
    } else if (place.alt != 0 && !Registro.EsVarnoGPS_Ulsen() && HasPlainGround(dc, place)) {
        place.alt = 0;
    }
    return place;
}

// The same in any view, for what isn't kept.
inline TPuntoCoord ShownOverGround(const IDCcoord& dc, const TPuntoCoord& place, bool follows = false) {
    if (dc.modo != VIEW_3D || !dc.alt_server) return place;
    TPuntoCoord ground = place;
    int pending = 0;
    const bool known = dc.alt_server->FillAltsCoord(ground, pending);
    return ShownOver(known ? &ground.alt : nullptr, dc, place, follows);
}
