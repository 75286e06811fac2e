#pragma once
#include <array>
#include <deque>

#include "polylines/feature/TPolilineaCoords.h"
#include "routing/network/TNodoMapa3.h"

// Nodes that exist only for one request: a start and an end in the middle of links, and a junction of many
// short links seen as one node. The real nodes beside the end are replaced by copies that lead to it.
// Its ids are joined ones (TRedMapaRedes).
class TPseudoRed {
public:
    static constexpr int kStart = -0x40000, kEnd = -0x40001, kJunction = -0x40002;
    static constexpr int kMostJunctionEntries = 16;

    struct Node {
        int id = kNoNode;
        TPointIG place;
        TRedMapa* network = nullptr;
        std::vector<TVecinoCarrEx> entries;
        std::vector<TUnion2> links;  // one for each entry
        std::vector<int> origins;    // of the junction: the real node that each entry leaves from

        void Add(TVecinoCarrEx entry, const TUnion2& link);
        void View(TNodoMapa3& view) const;
    };

    // `from` and `to` are the nodes of the point's link. The start comes first.
    void AddPoint(int id, const TCarretPunt& at, const TNodoMapa3& from, const TNodoMapa3& to);
    // Leads the start straight to the end, when they lie on one link that may be driven that way.
    bool JoinDirectly(bool ignoreOneWay);
    void Reset();

    bool IsCopy(int id) const { return id >= 0 && std::ranges::count(points_[1].nodes, id); }
    const Node* GetNodo(int id) const {  // null: the network's own counts
        if (id >= 0 && !IsCopy(id)) return nullptr;
        for (const Node& node : nodes_)
            if (node.id == id) return &node;
        return id == kJunction ? &junction : nullptr;
    }
    bool Shape(int from, int to, TPolilineaCoords& line) const;  // of a way to or from start or end

    int BeyondStart(int node) const;  // the other node of the start's link

    Node junction;

private:
    struct Point {
        TCarretPunt at;
        std::array<int, 2> nodes{kNoNode, kNoNode};
        std::array<TPolilineaCoords, 2> ways;  // from the point to each
    };

    Node& CopiaNodo(const TNodoMapa3& real);

    std::deque<Node> nodes_;
    std::array<Point, 2> points_;  // start and end
    TPolilineaCoords direct_;
};
