// The fast network keeps only what a long route needs: near nodes become one, and what leads nowhere goes.
#include "geo/plane/Segments.h"
#include "geo/positions/Distances.h"
#include "routing/creation/CreationSteps.h"

namespace {

// A removed piece has no ends, and a removed end no pieces, until the lists are compacted.
class Graph {
public:
    Graph(LineEnds& ends, RoadPieces& pieces) : ends_(ends), pieces_(pieces) {}

    // The piece keeps its place in the list, so the indices of the others hold. Calling it again
    // for the same piece does nothing.
    void Elimina_Union(int piece) {
        for (int* node : {&pieces_[piece].start, &pieces_[piece].end}) {
            if (*node != kNoNode) std::erase(ends_[*node].pieces, piece);
            *node = kNoNode;
        }
    }

    // Repeats until no short road leads to a higher node; each fusion empties one node, so it
    // ends. The node with the higher mean speed stays, and `node` itself on a tie. If `node` is
    // the one that goes, its empty list ends the loop. Border nodes neither go nor take in others.
    void FuseWithNearNodes(int node) {
        constexpr float kNearMetres = 200;
        while (!ends_[node].international) {
            const auto near = std::ranges::find_if(ends_[node].pieces, [&](int piece) {
                const int other = pieces_[piece].Nodo_Contrario(node);
                return pieces_[piece].length < kNearMetres && other > node && !ends_[other].international;
            });
            if (near == ends_[node].pieces.end()) return;
            // A copy, because Fusiona_Nodos removes this piece.
            const TCarretera2 between = pieces_[*near];
            const int other = between.Nodo_Contrario(node);
            Speed_Node(other) > Speed_Node(node) ? Fusiona_Nodos(other, node, between)
                                                 : Fusiona_Nodos(node, other, between);
        }
    }

    // Works on a copy of the list, since Elimina_Union changes the original; a piece dropped in an
    // earlier pair is known by its missing start. Times are compared, not lengths: 1000 m at speed
    // 10 takes 100, 900 m at speed 6 takes 150, so the longer road stays. On a tie the later one
    // goes.
    void DropSlowerTwins(int node) {
        const std::vector<int> own = ends_[node].pieces;
        for (size_t later = 1; later < own.size(); later++)
            for (size_t earlier = 0; earlier < later; earlier++) {
                const TCarretera2 &a = pieces_[own[earlier]], &b = pieces_[own[later]];
                if (a.start != kNoNode && b.start != kNoNode &&
                    a.Nodo_Contrario(node) == b.Nodo_Contrario(node) && a.category == b.category &&
                    a.toll == b.toll && a.speed && b.speed)
                    Elimina_Union(own[a.length / a.speed > b.length / b.speed ? earlier : later]);
            }
    }

    // Joins the two roads of a node into the first if their speeds are equal. If both lead to the
    // same node it does nothing, as the result would be a loop.
    void DropIfPassedThrough(int node) {
        constexpr double kLongMetres = 500, kOffLineMetres = 300,
                         kMetresPerDegree = 0.017453292519943295 * 6400000;
        if (ends_[node].pieces.size() != 2 || ends_[node].international) return;
        const int kept = ends_[node].pieces[0], gone = ends_[node].pieces[1];
        TCarretera2 &a = pieces_[kept], &b = pieces_[gone];
        const int before = a.Nodo_Contrario(node), after = b.Nodo_Contrario(node);
        if (a.speed != b.speed || before == after) return;
        segmento2D chord;
        chord.SetExtremos(ends_[before].position, ends_[after].position);
        // A real bend stays, so that the network keeps its shape: two roads of 2 km whose node is
        // 350 m off the straight line are left alone. If either is 500 m or shorter, the offset
        // doesn't count.
        if (std::min(a.length, b.length) > kLongMetres &&
            Distancia_Punto_Segmento_X(ToVector2Dd(ends_[node].position), chord) * kMetresPerDegree >=
                kOffLineMetres)
            return;
        a.length += b.length;
        (a.start == node ? a.start : a.end) = after;
        // The far node must now name the piece that stays, before the other one loses its ends.
        std::ranges::replace(ends_[after].pieces, gone, kept);
        b.start = b.end = kNoNode;
        ends_[node].pieces.clear();
    }

    // Pieces go first, then ends without pieces, and the lists of the ends are rebuilt from the
    // new indices. If end 1 of four is empty, ends 2 and 3 become 1 and 2. A piece that still
    // names an empty end means a broken graph, and throws.
    void Compacta_Vectores_Grafo() {
        std::erase_if(pieces_, [](const TCarretera3& piece) { return piece.start == kNoNode; });
        std::vector<int> numbers;
        for (int count = 0; const TExtremoLinea& end : ends_)
            numbers.push_back(end.pieces.empty() ? kNoNode : count++);
        std::erase_if(ends_, [](const TExtremoLinea& end) { return end.pieces.empty(); });
        for (TExtremoLinea& end : ends_) end.pieces.clear();
        for (int i = 0; i < std::ssize(pieces_); i++)
            for (int* node : {&pieces_[i].start, &pieces_[i].end}) {
                if ((*node = numbers[*node]) == kNoNode)
                    throw std::runtime_error(node == &pieces_[i].start ? "Error Grafo 3" : "Error Grafo 4");
                ends_[*node].pieces.push_back(i);
            }
    }

private:
    // A plain mean, not weighted by length. The node must have at least one piece.
    double Speed_Node(int node) const {
        double sum = 0;
        for (const int piece : ends_[node].pieces) sum += pieces_[piece].speed;
        return sum / double(ends_[node].pieces.size());
    }

    // The roads of the node that goes grow by the piece between the two, and take as long as both.
    void Fusiona_Nodos(int kept, int gone, const TCarretera2& between) {
        const int slowest = std::max<int>(between.speed, 1);
        // A copy, as Elimina_Union erases from the list being walked. Parallel roads between the
        // two nodes go as well, or they would become loops.
        for (const int i : std::vector(ends_[gone].pieces)) {
            TCarretera2& piece = pieces_[i];
            if (piece.Nodo_Contrario(gone) == kept) {
                Elimina_Union(i);
                continue;
            }
            const int own = std::max<int>(piece.speed, 1);
            // A road of 900 m at speed 9 that grows by 100 m at speed 1 takes 100 + 100, so it
            // becomes 1000 m at speed 5. With no length at all there is no time to divide by, and
            // it keeps its own speed.
            const double time = piece.length / own + between.length / slowest;
            piece.length += between.length;
            piece.speed = uint8_t(
                std::max(time > 0 ? int(std::lround(piece.length / time)) : own, std::min(own, slowest)));
            (piece.start == gone ? piece.start : piece.end) = kept;
            ends_[kept].pieces.push_back(i);
        }
        ends_[gone].pieces.clear();
    }

    LineEnds& ends_;
    RoadPieces& pieces_;
};

}  // namespace

// Ties ferry ends to the nearest land node within 8 km by a slow ferry connector. The index is
// built before any connector exists, so they lead to ends that had a road from the start.
void ConectaFerrys(LineEnds& ends, RoadPieces& pieces, TMonitorProc& monitor) {
    constexpr double kFarthestMetres = 8000, kMetresPerDegree = 111000;
    constexpr int kFerrySpeed = 2, kLeastClass = 3;
    CreationStep step(monitor, "Conectando ferry huerfanos", ends.size());
    // Also true for an end without pieces, which keeps those out of the land index.
    const auto onlyFerries = [&](const TExtremoLinea& end) {
        return std::ranges::all_of(end.pieces,
                                   [&](int piece) { return pieces[piece].category == ROAD_Ferry; });
    };
    std::vector<BoxIndex::Entry> onLand;
    for (size_t i = 0; i < ends.size(); i++)
        if (!onlyFerries(ends[i]))
            onLand.push_back({IndexBox::Around(ends[i].position.x, ends[i].position.y), i});
    BoxIndex index;
    index.Build(onLand);
    for (int node = int(ends.size()) - 1, orphans = 0; node >= 0; node--, step.Next()) {
        TExtremoLinea& orphan = ends[node];
        // Two ferries that meet make a passage, not an orphan, unless the end is a border.
        if (orphan.pieces.empty() || !onlyFerries(orphan) ||
            (orphan.pieces.size() == 2 && !orphan.international))
            continue;
        monitor.Detail = DString() << ++orphans << " Huerfanos ";
        TCarretera3 connector;
        connector.length = kFarthestMetres;
        // A degree of longitude shrinks with latitude, so the box is widened: 0.072 degrees at the
        // equator, 0.144 at 60. It is only a first selection; the metres decide.
        const double reach =
            kFarthestMetres / kMetresPerDegree / std::cos(orphan.position.y * std::numbers::pi / 180);
        for (const BoxIndex::Id other :
             index.TouchingSorted(IndexBox::Around(orphan.position.x, orphan.position.y, reach)))
            if (const double metres =
                    Distancia(PlaceAt(orphan.exactPosition), PlaceAt(ends[other].exactPosition));
                metres < connector.length)
                connector.length = float(metres), connector.end = int(other);
        if (connector.end == kNoNode) continue;
        // The length started as the limit and holds the best distance so far. At least 1 m is
        // stored, even for ends at the same place.
        connector.start = node, connector.length = std::max(connector.length, 1.f);
        connector.category = ROAD_Ferry, connector.speed = kFerrySpeed, connector.layerClass = kLeastClass,
        connector.levelUp = true;
        // MarkBorderEnds marks a lone ferry end as a border; with a way to land it no longer is
        // one. This must come before the connector is added to its list.
        if (orphan.pieces.size() == 1) orphan.international = false;
        for (const int end : {connector.start, connector.end}) ends[end].pieces.push_back(int(pieces.size()));
        pieces.push_back(connector);
    }
    monitor.Detail = "";
}

// One pass from the last end to the first. A dead-end chain 0-1-2 off junction 0 goes entirely,
// because removing 2 leaves 1 with one road; numbered the other way round, just its outermost
// piece goes.
void Elimina_Nodos1_Cortos(LineEnds& ends, RoadPieces& pieces) {
    constexpr float kShortMetres = 5000;
    Graph graph(ends, pieces);
    for (const TExtremoLinea& end : ends | std::views::reverse)
        if (!end.international && end.pieces.size() == 1 && pieces[end.pieces[0]].length < kShortMetres)
            graph.Elimina_Union(end.pieces[0]);
    graph.Compacta_Vectores_Grafo();
}

// Loops go first, as the later steps expect a piece to have two different nodes. Fusing can make
// two roads join the same nodes, so the twins are dropped right after it. Indices hold through all
// the passes, because the lists are compacted only at the end.
void Simplifica_Grafo(LineEnds& ends, RoadPieces& pieces, TMonitorProc& monitor) {
    Graph graph(ends, pieces);
    CreationStep loops(monitor, "Simplificando Grafo (carreteras bucle simple)", pieces.size());
    for (int i = 0; i < std::ssize(pieces); i++, loops.Next())
        if (pieces[i].start == pieces[i].end) graph.Elimina_Union(i);
    CreationStep nodes(monitor, "Simplificando Grafo (uniendo nodos cercanos)", 2 * ends.size());
    for (int node = 0; node < std::ssize(ends); node++, nodes.Next()) {
        graph.FuseWithNearNodes(node);
        graph.DropSlowerTwins(node);
    }
    for (int node = int(ends.size()) - 1; node >= 0; node--, nodes.Next()) graph.DropIfPassedThrough(node);
    graph.Compacta_Vectores_Grafo();
}
