/*
 * Fills a piece with what its map line says and thins out its vertices. AddParts copies the piece
 * for its parts, so they inherit what is set before the cut.
 */
#include "routing/creation/RoadPieces.h"

#include "polylines/feature/TPolilineaCoords.h"

void TCarretera3::Rellena_cx(const TPolilineaCoords& source) {
    constexpr int kLeastClass = 3;
    // Only the address is kept, so the source must outlive the piece.
    line = &source;
    direction = source.sentido > 0 ? Forward : source.sentido < 0 ? Backward : BothWays;
    layerClass = uint8_t(std::min<unsigned>(source.capa_id, kLeastClass));
    const TExtRoutingInfo* road = source.ext_routing.get();
    if (!road) return;
    if (road->speed) speed = uint8_t(std::min(road->speed / kKmhPerSpeedCode, kHighestSpeedCode));
    if (road->flags & road->Roundabout) category = ROAD_Roundabout;
    if (road->flags & road->Ramp) category = ROAD_Ramp;
    toll |= (road->flags & road->Toll) != 0;
    levelUp = road->flags & kInFastNetwork;
    // The lower of the two classes wins.
    layerClass = std::min(layerClass, uint8_t(road->net_category));
    restrictionId = road->id;
    if (road->id)
        bannedTurns = {
            {{road->start_restrict_1, road->start_restrict_2}, {road->end_restrict_1, road->end_restrict_2}}};
}

// Both ends stay.
void TCarretera3::Elimina_Puntos_Repetidos(double tolerance) {
    const auto near = [&](TPointIG a, TPointIG b) {
        return a == b || Distancia2(a.vec2D(), b.vec2D()) < tolerance * tolerance;
    };
    // Needs two or more vertices. With x at 0, 1, 5, 9 and 10 and a tolerance of 2, 1 goes for
    // being near 0, then 9 for being near the last: 0, 5 and 10 stay.
    size_t kept = 1;
    for (size_t i = 1; i + 1 < geometry.size(); i++)
        if (!near(geometry[i], geometry[kept - 1])) geometry[kept++] = geometry[i];
    if (kept > 1 && near(geometry.back(), geometry[kept - 1])) kept--;
    geometry[kept] = geometry.back();
    geometry.resize(kept + 1);
}
