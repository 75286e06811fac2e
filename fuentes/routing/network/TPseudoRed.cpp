/*
 * Puts temporary nodes into a network for one request. AddPoint cuts the link under a start or end
 * in two and makes a node there, JoinDirectly replaces the start's ways by a single one when both
 * points lie on one link, and Shape gives the lines of these cut ways. Links that lead to the end
 * are changed in copies of the real nodes, so the network's own cells stay as they are.
 */
#include "routing/network/TPseudoRed.h"

#include "routing/network/TRedMapa.h"

void TPseudoRed::Node::Add(TVecinoCarrEx entry, const TUnion2& link) {
    entry.link = uint16_t(links.size());
    entries.push_back(entry);
    links.push_back(link);
}

// The view points into this node's links and holds nothing that keeps them alive, so it is good
// until the node goes or gets another entry.
void TPseudoRed::Node::View(TNodoMapa3& view) const {
    view = {id, place, entries, links.data(), network, nullptr};
}

void TPseudoRed::Reset() {
    nodes_.clear();
    junction = {};
    direct_.Vacia();
    for (Point& point : points_) point.nodes = {kNoNode, kNoNode}, point.at = {};
}

// Entries keep their positions in the copy, so an index found in the real node fits the copy too.
auto TPseudoRed::CopiaNodo(const TNodoMapa3& real) -> Node& {
    const auto known = std::ranges::find(nodes_, real.id, &Node::id);
    if (known != nodes_.end()) return *known;
    Node& copy = nodes_.emplace_back(Node{real.id, real.place, real.network, {}, {}, {}});
    for (int i = 0; i < real.Numero(); i++) copy.Add(real.entries[i], real.Link(i));
    return copy;
}

void TPseudoRed::AddPoint(int id, const TCarretPunt& at, const TNodoMapa3& from, const TNodoMapa3& to) {
    Point& point = points_[id == kEnd];
    point.at = at;
    point.nodes = {from.id, to.id};
    from.network->SplitLink(at, point.ways[0], point.ways[1]);
    const TNodoMapa3* ends[] = {&from, &to};
    const int inward[] = {from.BuscaEnlaceAi_tramo(to.id, at.segment),
                          to.BuscaEnlaceAi_tramo(from.id, at.segment)};
    if (inward[0] < 0 || inward[1] < 0) throw TXErrorRouting();
    Node own{id, {at.point.lon, at.point.lat}, from.network, {}, {}, {}};
    for (const int side : {0, 1}) {
        TUnion2 link = ends[side]->Link(inward[side]);
        link.SetDistance(point.ways[side].longitud);
        link.levelUp = true;
        if (id == kEnd) {
            Node& copy = CopiaNodo(*ends[side]);
            copy.entries[inward[side]].node = kEnd, copy.links[inward[side]] = link;
        }
        // Driving from the point to one end is the direction that the other end's entry describes.
        // On a link A-B that is one-way towards B, the way to B takes A's entry (allowed) and the
        // way to A takes B's (not allowed).
        own.Add({.node = ends[side]->id & kNodeMask, .allowed = ends[!side]->entries[inward[!side]].allowed},
                link);
    }
    nodes_.push_back(std::move(own));
}

bool TPseudoRed::JoinDirectly(bool ignoreOneWay) {
    const auto& [start, end] = points_;
    if (!start.at.Found() || start.at.segment != end.at.segment ||
        !std::ranges::is_permutation(start.nodes, end.nodes))
        return false;
    const auto wayOfEnd = [&](int side) -> const TPolilineaCoords& {
        return end.ways[end.nodes[1] == start.nodes[side]];
    };
    const int side = wayOfEnd(1).longitud <= start.ways[1].longitud;  // the end lies towards this node
    Node& first = *std::ranges::find(nodes_, kStart, &Node::id);
    if (!first.entries[side].allowed && !ignoreOneWay) return false;

    std::vector<TPuntoCoord> vertices(start.ways[side].Vertices().begin(), start.ways[side].Vertices().end());
    // Both ways share their tail up to the node, so the end's part is cut off: with 5 vertices
    // from the start and 3 from the end, 5 - 3 + 1 = 3 stay, and the end's point follows them.
    vertices.resize(std::max<ptrdiff_t>(std::ssize(vertices) - std::ssize(wayOfEnd(side).Vertices()) + 1, 1));
    vertices.push_back(end.at.point);
    direct_.CopyExactly(start.ways[side]);
    direct_.SetVertices(vertices);
    direct_.VerticesChanged();
    TUnion2 link = first.links[side];
    link.SetDistance(direct_.Calcula_Longitud());
    first.entries.clear(), first.links.clear();
    first.Add({.node = kEnd, .allowed = true}, link);
    return true;
}

bool TPseudoRed::Shape(int from, int to, TPolilineaCoords& line) const {
    if (from == kStart && to == kEnd) return line.CopyExactly(direct_), true;
    // Pseudo ids are negative, so the smaller id is the point and the larger one the node beside
    // it.
    const int id = std::min(from, to), node = std::max(from, to);
    const Point& point = points_[id == kEnd];
    const auto side = std::ranges::find(point.nodes, node);
    if (side == point.nodes.end()) return false;
    line.CopyExactly(point.ways[side - point.nodes.begin()]);
    if (from == node) line.Invertir();
    line.Calcula_Longitud();
    return true;
}

int TPseudoRed::BeyondStart(int node) const {
    const auto [first, second] = points_[0].nodes;
    return node == first ? second : node == second ? first : kNoNode;
}
