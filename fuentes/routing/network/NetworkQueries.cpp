// What a road network knows of places and roads.
#include "geo/positions/Distances.h"
#include "routing/network/TRedMapa.h"
#include "routing/network/TTablaTMCGlobal.h"
#include "routing/search/TAlternativasRuta.h"

namespace {

// A quarter of a meridian is about 10,000 km, so a metre of latitude is 0.000009 degrees.
constexpr double kDegreesPerMetre = 90 / 1e7;
constexpr double kAtNodeDistance2 = 1e-10;  // about a metre
constexpr double kGapMetres = 1;            // an end of a shape that lies farther from its node is led to it

void FillLine(TPolilineaCoords& line, std::span<const TPuntoCoord> vertices) {
    line.SetVertices(vertices);
    line.VerticesChanged();
    line.Calcula_Longitud();
}

// Gives the first link of the cell that follows the line. The pointer leads into the cell, so the
// caller must hold the cell as long as it uses the link.
const TUnion2* LinkOfSegment(const TDataCeldaNodos& cell, int segment) {
    const auto found =
        std::ranges::find_if(cell.links, [&](const TUnion2& link) { return link.segment == segment; });
    return found == cell.links.end() ? nullptr : &*found;
}

}  // namespace

// Looks through the cells around a point, the nearest first.
//
// A long link may pass the point far from both its nodes. So the map is asked how near its nearest road
// comes, and the search goes on until a link comes as near.
class NearestSearch {
public:
    NearestSearch(TRedMapa& network, const TPuntoCoord& point, double distance2, bool onlyNodes,
                  const TRedMapa::RoadTest& wanted)
        : distance2(distance2),
          network_(network),
          point_(point),
          p_(DegreesOf(point)),
          onlyNodes_(onlyNodes),
          wanted_(wanted) {}

    void Run() {
        constexpr double kSlack = 2 * kDegreesPerMetre, kLongestLinkDegrees = 0.2, kUsualLinkDegrees = 0.01;
        // When the map finds no road within the limit, `promised` stays infinite, and the search
        // ends at the first cell that lies beyond Best().
        double promised = HUGE_VAL, farthest = kLongestLinkDegrees;
        // With a test, 0 is promised, which a real find hardly reaches. So the cells out to 0.01
        // degrees are read even when something nearer is known, as a wanted link may come in from
        // a neighbouring cell.
        if (TPuntoCoord place; wanted_)  // the map can't tell where those are
            promised = 0, farthest = kUsualLinkDegrees;
        else if (!onlyNodes_ && network_.NearestRoadPlace(point_, Best() / kDegreesPerMetre, place))
            promised = distancia(p_, DegreesOf(place)) + kSlack;
        network_.cellIndex_.ForEachByDistance(p_.x, p_.y, [&](BoxIndex::Id cell, double distance) {
            // A cell beyond Best() can hold no nearer node, but a link of its nodes may still
            // reach back to the point. Say a road is promised at 0.001 and the best so far is
            // 0.004: a cell at 0.005 is still read, and the search ends once Best() falls to 0.001
            // or the cells lie beyond `farthest`.
            if (distance > Best() && (Best() <= promised || distance > farthest)) return false;
            LookInto(*network_.Carga(int(cell)));
            return true;
        });
        if (node == kNoNode && onRoad.Found()) PreferNode();
    }

    double distance2;
    int node = kNoNode;
    TCarretPunt onRoad;

private:
    double Best() const { return std::sqrt(distance2); }

    // Nodes come first, because they cost no shapes and lower the limit that the links must then
    // beat.
    void LookInto(const TDataCeldaNodos& cell) {
        std::vector<std::pair<double, int>> nodes;  // with their distances
        for (int i = 0; i < cell.NodeCount(); i++) {
            // A node without entries is passed over too, since none_of holds for an empty range.
            if (std::ranges::none_of(cell.Entries(i),
                                     [&](const auto& entry) { return IsWanted(cell, i, entry); }))
                continue;
            const double own = Distancia2(p_, DegreesOf(cell.places[i]));
            // Of `node` and `onRoad` at most one is set: whichever is found nearer clears the
            // other.
            if (own < distance2) distance2 = own, node = cell.firstNode + i, onRoad = {};
            nodes.emplace_back(std::sqrt(own), i);
        }
        if (onlyNodes_ || (node != kNoNode && distance2 < kAtNodeDistance2)) return;
        // This runs after the loop, when Best() has taken in all nodes of the cell, so it leaves
        // out more than a test inside the loop could.
        std::erase_if(nodes, [&](const auto& near) {
            return std::ranges::none_of(cell.Entries(near.second), [&](const auto& entry) {
                return MayPass(cell, near.second, entry, near.first);
            });
        });
        // The nearest nodes are measured first. Their links are likely to lower Best(), and
        // MayPass, asked again for each entry below, then spares the shapes of the others.
        std::ranges::sort(nodes);
        for (const auto& [distance, i] : nodes)
            for (const TVecinoCarrEx& entry : cell.Entries(i))
                if (MayPass(cell, i, entry, distance)) Measure(cell, i, entry);
    }

    bool IsWanted(const TDataCeldaNodos& cell, int i, const TVecinoCarrEx& entry) const {
        return !wanted_ || wanted_(cell.firstNode + i, entry, cell.links[entry.link]);
    }

    // Each half of a link is looked for from its own node.
    bool MayPass(const TDataCeldaNodos& cell, int i, const TVecinoCarrEx& entry, double nodeDistance) const {
        // A point on the node's half of the link is at most half its length away from the node,
        // with 2 m added for rounding. At the equator a link of 1000 m reaches 502 m, or 0.0045
        // degrees, so from a node at 0.005 it may come within 0.0005 and is measured if Best() is
        // larger.
        return !entry.otherMap &&
               nodeDistance - (cell.links[entry.link].Metres() / 2 + 2) * widestMetre_ < Best() &&
               IsWanted(cell, i, entry);
    }

    void Measure(const TDataCeldaNodos& cell, int i, const TVecinoCarrEx& entry) {
        const int segment = cell.links[entry.link].segment;
        TCarretPunt found{segment, -1, {}, cell.firstNode + i, entry.node};
        // The other end may lie in another cell, and then the network has to be asked for it.
        const TPuntoCoord far = cell.Holds(entry.node) ? PlaceAt(cell.places[entry.node - cell.firstNode])
                                                       : network_.GetNodoCoords(entry.node);
        // `distance2` is lowered only when the road is strictly nearer than the best so far.
        // Otherwise nothing is changed and `found` is dropped.
        if (network_.LocalizaPuntoPolilinea(found.segment, PlaceAt(cell.places[i]), far, point_, distance2,
                                            found.position, found.point))
            onRoad = found, node = kNoNode;
    }

    // Vertices and nodes are rounded differently, so a road's end may seem a little nearer than
    // the node it belongs to. A find within a metre of an end becomes that node; if both ends are
    // so near, `to` wins. `distance2` stays that of the point on the road.
    void PreferNode() {
        for (const int end : {onRoad.from, onRoad.to})
            if (Distancia(onRoad.point, network_.GetNodoCoords(end)) <= kGapMetres) node = end;
        if (node != kNoNode) onRoad = {};
    }

    TRedMapa& network_;
    const TPuntoCoord point_;
    const vector2D p_;
    const bool onlyNodes_;
    const TRedMapa::RoadTest& wanted_;
    // Degrees of longitude in a metre, the larger measure, so that MayPass rather measures too
    // many links than too few. At 60 degrees of latitude it is twice kDegreesPerMetre, and the
    // floor of 0.01 keeps it finite at the poles. It is computed from `p_`, which must stay
    // declared before it.
    const double widestMetre_ = kDegreesPerMetre / std::max(std::cos(p_.y * std::numbers::pi / 180), 0.01);
};

// Neighbouring cells may both touch the point; then the first of the sorted ids is taken. Callers
// must test for -1 before they load the cell.
int TRedMapa::BuscaCeldaCoords(const TPuntoCoord& point) const {
    const std::vector<BoxIndex::Id> cells =
        cellIndex_.TouchingSorted(IndexBox::Around(point.Lon(), point.Lat()));
    return cells.empty() ? -1 : int(cells.front());
}

bool TRedMapa::Localiza_Nodo_o_Carretera(const TPuntoCoord& point, double& distance2, bool onlyNodes,
                                         int& node, TCarretPunt& onRoad, const RoadTest& wanted) {
    constexpr double kVeryNearShare = 0.001;
    if (!EsOk() || !point.Rellenado()) return false;
    if (node >= 0 && node < NodeCount()) {
        const double own = Distancia2(DegreesOf(point), DegreesOf(GetNodoCoords(node)));
        // `node` comes in as a guess, such as the last answer. The share is of squared distances:
        // with a limit of 0.01 degrees, `distance2` is 0.0001 and the guess is kept within some
        // 0.0003 degrees, about 35 m of latitude, without a search.
        if (own < kVeryNearShare * distance2) return distance2 = own, onRoad = {}, true;
    }
    NearestSearch search(*this, point, distance2, onlyNodes, wanted);
    search.Run();
    distance2 = search.distance2, node = search.node, onRoad = search.onRoad;
    return node != kNoNode || onRoad.Found();
}

// ---- Shapes

bool TRedMapa::GetPolilineaMapa(int segment, const TPuntoCoord& a, const TPuntoCoord& b,
                                TPolilineaCoords& line, int mode) {
    // With WholeRoadAtA only `a` tells where the road is, and `b` isn't used.
    const HeldRoad road = segment == kNoSegment ? nullptr : Road(segment, a, mode == WholeRoadAtA ? a : b);
    if (!road) return false;
    std::vector<TPuntoCoord> vertices = mode == StretchBetween ? road->Stretch(a, b) : road->vertices;
    if (vertices.empty()) return false;
    if (mode == StretchBetween) {
        // The nodes themselves are added where the shape stops short of them, so that the lines of
        // links that meet at a node join up.
        if (Distancia(a, vertices.front()) > kGapMetres) vertices.insert(vertices.begin(), a);
        if (Distancia(b, vertices.back()) > kGapMetres) vertices.push_back(b);
    }
    line.nombre = road->name;
    line.capa_id = road->layer;
    line.id_origen = segment;
    if (road->tunnel) line.RoutingInfo().flags |= TExtRoutingInfo::Tunnel;
    FillLine(line, vertices);
    return true;
}

bool TRedMapa::LocalizaPuntoPolilinea(int segment, const TPuntoCoord& a, const TPuntoCoord& b,
                                      const TPuntoCoord& p, double& distance2, float& position,
                                      TPuntoCoord& nearest) {
    const HeldRoad road = segment == kNoSegment ? nullptr : Road(segment, a, b);
    return road && DistanciaPolyGr(road->Stretch(a, b), p, distance2, nearest, position);
}

// Both lines start at the point: `back` runs to at.from against the link's direction, `ahead` to
// at.to.
void TRedMapa::SplitLink(const TCarretPunt& at, TPolilineaCoords& back, TPolilineaCoords& ahead) {
    const TPuntoCoord from = GetNodoCoords(at.from), to = GetNodoCoords(at.to);
    if (!GetPolilineaMapa(at.segment, from, to, back)) FillLine(back, std::array{from, to});
    // Copied before the vertices are replaced, so that both parts carry the name and layer of the
    // road.
    ahead.CopyExactly(back);
    const std::vector<TPuntoCoord> whole(back.Vertices().begin(), back.Vertices().end());
    // The position is measured anew because GetPolilineaMapa may have put a node before the first
    // vertex, which shifts the count that at.position refers to.
    double distance2 = HUGE_VAL;
    TPuntoCoord nearest;
    float position = 0;
    DistanciaPolyGr(whole, at.point, distance2, nearest, position);
    // The first vertex ahead of the point. Position 2.5 lies between vertices 1 and 2, so `back`
    // gets 1 and 0, and `ahead` 2 and onwards. Position 0 is raised to 1 so that `back` still gets
    // vertex 0.
    const auto next = whole.begin() + std::max(int(position), 1);
    std::vector<TPuntoCoord> before{at.point}, after{at.point};
    before.insert(before.end(), std::make_reverse_iterator(next), whole.rend());
    // A vertex equal to the point is left out, unless it is the last one, as the line needs two.
    after.insert(after.end(), next + (*next == at.point && next + 1 != whole.end()), whole.end());
    FillLine(back, before);
    FillLine(ahead, after);
}

void TRedMapa::GetAlternativasUnion(const TCarretPunt& at, TAlternativasRuta& ways) {
    ways.Vacia();
    ways.Nodo = at.point;
    for (const int node : {at.from, at.to}) {
        auto way = std::make_unique<TAlternativaRuta>();
        way->Id_Nodo = node;
        way->Nodo_Fin = GetNodoCoords(node);
        ways.Alternativas.Anyade(way.release());
    }
    // The order must be that of the loop above: the first way leads to at.from, the second to
    // at.to. The texts come afterwards, since they take the name from these lines.
    SplitLink(at, ways.Alternativas[0].Polilinea, ways.Alternativas[1].Polilinea);
    for (TAlternativaRuta& way : ways.Alternativas)
        way.Texto << ++ways.Num_Vias << ": (" << way.Kilometres() << " km) " << way.Polilinea.nombre;
}

// ---- Links

int TRedMapa::Busca_Tramo_entre_Nodos(int a, int b) {
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, a)}) {
        TNodoMapa3 view;
        GetNodo3(from, view);
        int best = -1;
        // The smaller rank wins: an entry that may be driven goes before one that may not, then
        // the shorter one. So 900 m that are allowed beat 200 m that aren't.
        const auto rank = [&](int i) { return std::pair(!view.entries[i].allowed, view.vecinos_dist(i)); };
        for (int i = 0; i < view.Numero(); i++)
            if (view.vecinos_node(i) == (to & kNodeMask) && (best < 0 || rank(i) < rank(best))) best = i;
        if (best >= 0) return view.Link(best).segment;
    }
    return -1;
}

// Code 18 gives 25 m/s, which is 90 km/h. When the cell has no link of that line, the outputs stay
// as they were.
bool TRedMapa::BuscaVelocidadTramo(int node, int segment, float& speed, int& layerCategory) {
    const HeldNodes cell = Carga(BuscaCeldaNodo(node));
    const TUnion2* link = LinkOfSegment(*cell, segment);
    if (link) speed = float(link->speed * kSpeedStep), layerCategory = link->layerCategory;
    return link;
}

bool TRedMapa::GetNetCategory(int segment, const TPuntoCoord& point, int& layerCategory) {
    const int index = BuscaCeldaCoords(point);
    const HeldNodes cell = index < 0 ? nullptr : Carga(index);
    const TUnion2* link = cell ? LinkOfSegment(*cell, segment) : nullptr;
    if (link) layerCategory = link->layerCategory;
    return link;
}

bool TRedMapa::GetIdTMC(const TPuntoCoord& point, int segment, DString& code) {
    const int index = BuscaCeldaCoords(point);
    const HeldNodes cell = index < 0 ? nullptr : Carga(index);
    const TUnion2* link = cell ? LinkOfSegment(*cell, segment) : nullptr;
    // The link holds a place in its cell's short list, and that list holds the place in the
    // network's table.
    return link && tmc && link->tmc && link->tmc < cell->tmc.size() &&
           tmc->GetString(cell->tmc[link->tmc], code);
}

DString TRedMapa::vecinos_signpost(int node, int entry) {
    const HeldNodes cell = Carga(BuscaCeldaNodo(node));
    for (const TDataCeldaNodos::Signpost& signpost : cell->signposts)
        if (signpost.node == (node & kNodeMask) - cell->firstNode && signpost.departure == entry)
            return signpost.text;
    return "";
}
