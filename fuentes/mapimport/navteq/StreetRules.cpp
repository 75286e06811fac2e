/*
 * Derives the layer and the driving speed of a street from its columns, and collects closed links,
 * toll links and turn bans from the conditions table. Both street methods take the functional
 * class from capa_id, and the layer step overwrites it, so the speed has to be adjusted first.
 */
#include "mapimport/navteq/StreetRules.h"

#include "mapimport/MapLayers.h"
#include "mapimport/SourceReader.h"

bool NavteqStreet::Is(const char* column, const char* value) const {
    return table.Has(column) && table.Text(row, column) == value;
}

void NavteqStreet::Ajusta_Velocidad_Routing() const {
    constexpr int kSlowest = 10, kStep = 10, kNeutralClass = 3, kLeastClass = 5;
    TExtRoutingInfo* road = line.ext_routing.get();
    if (!road || !road->speed) return;
    const int roadClass = line.capa_id >= 1 && line.capa_id < kLeastClass ? line.capa_id : kLeastClass;
    // Each class away from 3 shifts the speed by 10: 100 in class 1 becomes 120, 50 in class 5
    // becomes 30, and a ramp loses 10 more. The clamp keeps the result within 10 and 255, so it
    // fits the byte.
    int speed = Is("POIACCESS") ? kSlowest : road->speed + (kNeutralClass - roadClass) * kStep;
    if (Is("RAMP") || road->flags & road->Roundabout) speed -= kStep;
    road->speed = uint8_t(std::clamp<int>(speed, kSlowest, UINT8_MAX));
}

bool NavteqStreet::Calcula_Capa_Navteq() const {
    constexpr int kLeastTollClass = 3;
    // By the functional class; 0 stands for any other.
    constexpr int kInTowns[] = {LAYER_MinorStreet,    LAYER_MajorRoad,     LAYER_MajorRoad,
                                LAYER_OtherMajorRoad, LAYER_SecondaryRoad, LAYER_Street};
    constexpr int kElsewhere[] = {LAYER_ConnectingRoad, LAYER_MajorRoad,     LAYER_MajorRoad,
                                  LAYER_OtherMajorRoad, LAYER_SecondaryRoad, LAYER_ConnectingRoad};
    // Kept aside because the branches below overwrite capa_id. The first match wins, so an unpaved
    // toll road stays unpaved.
    const int roadClass = line.capa_id;
    const bool walkers = Is("AR_PEDEST"), traffic = Is("AR_TRAFF");
    if (Is("FERRY_TYPE", "B"))
        line.capa_id = LAYER_Ferry;
    else if (Is("FOURWHLDR"))
        line.capa_id = LAYER_FourWheelTrack;
    else if (walkers && (!traffic || !Is("AR_AUTO")))
        line.capa_id = LAYER_Pedestrian;
    else if (!traffic)
        return false;
    else if (Is("PAVED", "N"))
        line.capa_id = LAYER_Unpaved;
    else if (line.ext_routing && line.ext_routing->flags & TExtRoutingInfo::Toll &&
             roadClass <= kLeastTollClass)
        line.capa_id = LAYER_Motorway;
    else if (Is("CONTRACC"))
        line.capa_id = roadClass == 1 ? LAYER_Motorway : LAYER_MajorRoad;
    else
        line.capa_id =
            (Is("URBAN") ? kInTowns : kElsewhere)[size_t(roadClass) < std::size(kInTowns) ? roadClass : 0];
    return true;
}

NavteqConditions::NavteqConditions(SourceTable& table, TMonitorProc& monitor) {
    enum Type { Closed = 3, TurnBan = 7, Toll = 12 };
    ForEachRow(table, monitor, [&](int row) {
        const long long type = table.Number(row, "COND_TYPE");
        if (type == Closed || type == Toll)
            (type == Closed ? closedLinks : tollLinks).insert(table.Number(row, "LINK_ID"));
        // Bans are kept by condition, not by link, because the manoeuvre table refers to them by
        // COND_ID.
        if (type == TurnBan) turnBans.insert(table.Number(row, "COND_ID"));
    });
}
