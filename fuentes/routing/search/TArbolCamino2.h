#pragma once
#include "routing/network/TRedMapaRedes.h"
#include "routing/search/TArbolCandidatos.h"

class TPolilineaCoordsCajas;
class TRedMapaBitsGuia;
class TRutaOnRoad;

// What the user wants of a route, as the settings say now.
struct RoutingRules {
    RoutingRules();

    bool ByCar() const;  // not on foot, and not by bicycle, which can be pushed
    // A road for walkers, which others avoid. Where one may go faster, as on cycleways, it is a street to
    // cyclists.
    bool IsFootpath(const TUnion2& link) const;
    bool IsTooFast(int category) const;  // a motorway, for walkers and cyclists

    int options = 0;  // RoutingOption
    bool fastest = true;
    int vehicle = 0;
    int topSpeedKmh = 0;
};

// One search for the cheapest path between two nodes: it settles one arrival after the other, the cheapest
// first.
//
// On a detailed network a node is reached once by each of its links, so that forbidden turns can be driven
// round. What keeps the search small is pruning: an ellipse around far ends, or the corridor of a guide.
class TArbolCamino2 {
public:
    struct Pass {
        float heading = -1;         // radians; negative: none
        float factor = 1.39f;       // how much longer than the straight line a path may be
        bool relaxed = false;       // no road is avoided
        bool restricted = true;     // minor roads only near the ends
        bool thorough = false;      // roads that are avoided stay in the search, dear as they are
        bool byTimeAlone = false;   // main roads aren't favoured
        bool offFootpaths = false;  // but for those that the ends lie on
        const TPolilineaCoordsCajas* corridor = nullptr;  // both or none
        const TRedMapaBitsGuia* guide = nullptr;
    };

    TArbolCamino2(TRedMapaRedes& networks, const RoutingRules& rules) : networks_(networks), rules_(rules) {}

    void SetOrigen(int start, int end, const Pass& pass);
    int Obten_Siguiente_Nodo();  // kNoNode: none is left
    // The path to the end, once that is settled. Below 0: near the end it uses roads that are avoided.
    int Retorna_Camino_A(TRutaOnRoad& path, bool& onFootpaths) const;

    bool DroppedRoads() const { return dropped_; }  // as they are avoided; one may have been the direct way

    // Estimates in metres: from start to end, and from the nearest node so far.
    int Distance() const { return distance_; }
    int Remaining() const { return remaining_; }

private:
    // Positive permissions are ranks, 4 for the most important roads.
    enum Permission : int { Avoided = -3, AvoidedToll, Unsuitable, Forbidden };

    // An arrival at a node. A search makes millions of them, so what the road out of the parent's node tells
    // isn't kept here.
    struct TElemArbolCamino2 {
        float* cheapest = nullptr;  // of all arrivals like this one; may be null
        int parent = -1, node = kNoNode, segment = -1;
        int8_t children = 0, pending = 0;  // that were settled and kept; that wait
        uint8_t entry : 4 = 0;             // of the parent's node
        uint8_t layerCategory : 4 = 0;
        int8_t permissionCode = 0;
    };

    // A way out of a node, as the search takes it.
    struct Road {
        Road(const TNodoMapa3& view, int entry);

        TUnion2 link;
        int speedCode;
        bool crossing;  // into another map
    };

    // Where a neighbour lies, by the pruning rules.
    struct Standing {
        bool usable = true, main = false, nearEnds = true, nearEnd = false;
    };

    struct Box {
        TPointIG centre;
        int64_t reach = 0;

        bool Holds(TPointIG p) const;
    };

    void SetBoxes(const TPuntoCoord& start, const TPuntoCoord& end);
    int Anyade_Candidatos_Vecinos(int element, float cost, const TNodoMapa3& view, float heading);
    bool AddCandidate(int element, float cost, const TNodoMapa3& view, int entry, int neighbour,
                      float* cheapest);
    bool LeadsOn(int node, int previous, float cost);
    float* CheapestOf(int id, bool ofEntries);
    Standing WithinEllipse(const TElemArbolCamino2& from, int neighbour, const TUnion2& link);
    Standing WithinCorridor(int neighbour, const TUnion2& link, bool crossing);
    int Permiso_Via_Actual_Config(int& speedCode, int category, int layerCategory, bool toll) const;
    float Distancia_Via_Actual_Config(float metres, int speedCode, int permission, bool nearEnd) const;
    bool NodoUsado(int id);
    Standing Close(int id);
    void Purga_Elemento(int element);

    TRedMapaRedes& networks_;
    const RoutingRules rules_;
    Pass pass_;
    TArbolCandidatos candidates_;
    std::vector<TElemArbolCamino2> elements_;  // the start is the first
    std::vector<int> free_;                    // those that are no longer needed

    int end_ = kNoNode, last_ = 0;
    TPointIG startPlace_, endPlace_;
    int distance_ = 0, remaining_ = 0, farLimit_ = 0, ellipseLimit_ = 0;  // the last one 0: none
    bool narrow_ = true, anyClosed_ = false, dropped_ = false;
    Box startBox_, endBox_, wideStartBox_, wideEndBox_;
    int live_ = 0, mostLive_ = 0, branches_ = 1, mainRoads_ = 0;
};
