#pragma once
#include <memory>

#include "base/Vectors.h"

class TPolilineaCoords;
class TValCampo;
struct TParamsRetValCampo;
enum TEnumCampo : int;

// The leg of a road route that starts at one of its waypoints. Metres, m/s and seconds.
struct TPuntRutaOnRoad {
    static constexpr uint8_t kArrowMerged = 99;

    TPuntRutaOnRoad();
    TPuntRutaOnRoad(TPuntRutaOnRoad&&) noexcept;
    TPuntRutaOnRoad& operator=(TPuntRutaOnRoad&&) noexcept;
    ~TPuntRutaOnRoad();

    struct Leg {
        int link = -1;  // of the road network
        float distance = 0, speed = 1, duration = 0;
        int8_t roadClass = 0;
        int value = -1;     // the routing's own
        bool fast = false;  // above 20 m/s
    };

    int node = -1, previousNode = -1;
    Leg leg;
    std::unique_ptr<TPolilineaCoords> geometry;  // of the arrow at the turn; may be null
    uint8_t arrows = 1;                          // 0: a plain line
};

// How long the search for a route took, in seconds, and what it did.
struct RoutingStatistics {
    float timeTotal = 0, timeNetwork1 = 0, timeNetwork0 = 0;
    float timeSearch = 0, timeIntersections = 0, timeBack = 0, timeWaypoints = 0, timePolylines = 0;
    int retriesTotal = 0, retriesPartial = 0, maxBranches = 0, visitedNodes = 0;
    float reloads = 0;
};

// What a route that was computed on the roads knows of its legs: one entry for each waypoint. The last one
// describes no leg.
class TRutaOnRoad {
public:
    VectorQ<TPuntRutaOnRoad> entries{10, 10, true, true};
    int detailedLegs = 0;     // the index after the last waypoint whose leg has its polyline
    int lastVisibleLeg = -1;  // one past the last leg that the last painting showed
    RoutingStatistics statistics;

    int Numero() const { return entries.Numero(); }
    bool Existe(int i) const { return entries.Existe(i); }
    TPuntRutaOnRoad& operator[](int i) { return entries[i]; }
    const TPuntRutaOnRoad& operator[](int i) const { return entries[i]; }

    TPuntRutaOnRoad& Anyade(int node, int link, float distance, float speed, char roadClass, int value);
    void Vacia();
    void Invierte();  // of a path built from its end, whose entries hold the leg that leads to them
    void Fusiona(int a, int b);  // b, which follows a, becomes a part of it
    void Devora(TRutaOnRoad& other);
    void CompactaQ() { entries.Compacta(true); }
    std::unique_ptr<TRutaOnRoad> Clone() const;

    double DistanciaTotal() const;
    double DuracionTotal() const;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) const;
    size_t MemoriaUsada() const;
};
