// Where lines meet: cuts, ends, and the junctions that they make.
#include "geo/positions/Distances.h"
#include "routing/creation/CreationSteps.h"
#include "routing/network/TRedMapa.h"

namespace {

// A vertex of a piece.
struct TPuntAuxLnk {
    int row = 0;  // of buckets as high as the tolerance
    TPointIG place;
    int piece = 0, vertex = 0;
};

// The test for equality comes first because a tolerance of 0 makes the distance test fail even for
// identical points.
bool AreNear(TPointIG a, TPointIG b, double tolerance) {
    return a == b || Distancia2(a.vec2D(), b.vec2D()) < tolerance * tolerance;
}

// Sorts the points into rows, from west to east in each, and visits each pair of near ones, the earlier one
// first. A partner lies just ahead in the same row, or in the next.
template <class Visit>
void ForEachNearPair(std::vector<TPuntAuxLnk>& points, double tolerance, CreationStep& step, Visit visit) {
    // At least 1, so that rows have a height. As it is no less than the tolerance, near points are
    // at most one row apart.
    const auto reach = int64_t(std::max(std::ceil(tolerance), 1.0));
    for (TPuntAuxLnk& point : points) point.row = int((int64_t{point.place.y} + TPuntoCoord::Limit) / reach);
    // The row fills the high 32 bits and x is added to it. A negative x still sorts properly: row
    // 2 with x -5 comes just before row 2 with x 0, and after the points of row 1.
    const auto key = [](int64_t row, int64_t x) { return (row << 32) + x; };
    const auto keyOf = [&](const TPuntAuxLnk& point) { return key(point.row, point.place.x); };
    std::ranges::stable_sort(points, {}, keyOf);
    // Keys rise with i, so nextRow only moves forward, and the points are swept once instead of
    // searched for each i.
    for (size_t i = 0, nextRow = 0; i < points.size(); i++, step.Next()) {
        const TPuntAuxLnk& point = points[i];
        const auto scan = [&](size_t j, int row) {
            for (; j < points.size() && keyOf(points[j]) <= key(row, point.place.x + reach); j++)
                if (AreNear(point.place, points[j].place, tolerance)) visit(i, j);
        };
        scan(i + 1, point.row);
        // Skips what lies too far west in the next row. With a tolerance of 2.5, reach is 3: a
        // point in row 4 at x 100 is compared with x up to 103 in its own row, and with 97 to 103
        // in row 5.
        while (nextRow < points.size() && keyOf(points[nextRow]) < key(point.row + 1, point.place.x - reach))
            nextRow++;
        scan(nextRow, point.row + 1);
    }
}

// The vertices at which one piece is cut.
struct Cuts {
    // May hold duplicates; the set in AddParts removes them.
    std::vector<int> vertices;
    std::vector<std::pair<int, int>> loops;  // where it touches itself
};

bool IsFastFerry(const TCarretera3& piece) { return piece.levels[0] < 0 && piece.levels[1] < 0; }

// Only vertices are compared, so lines that cross between vertices aren't cut there. The indices
// that the visitor gets are those of the sorted points.
void MarkMeetings(const RoadPieces& pieces, double tolerance, TMonitorProc& monitor,
                  std::vector<Cuts>& cuts) {
    CreationStep collecting(monitor, "Step 2. Intersections: Making a tree of points (", pieces.size());
    std::vector<TPuntAuxLnk> points;
    for (int piece = 0; piece < std::ssize(pieces); piece++, collecting.Next())
        for (int vertex = 0; const TPointIG place : pieces[piece].geometry)
            points.push_back({0, place, piece, vertex++});
    CreationStep marking(monitor, "Step 3. Intersections: Marking vectors to cut.", points.size());
    ForEachNearPair(points, tolerance, marking, [&](size_t i, size_t j) {
        const TPuntAuxLnk &a = points[i], &b = points[j];
        if (a.piece == b.piece) {
            // Neighbouring vertices may lie within the tolerance without a loop: 3 and 4 are
            // ignored, 3 and 7 give the loop (3, 7).
            if (std::abs(a.vertex - b.vertex) > 1)
                cuts[a.piece].loops.push_back(std::minmax(a.vertex, b.vertex));
        } else if (!IsFastFerry(pieces[a.piece]) || !IsFastFerry(pieces[b.piece])) {
            cuts[a.piece].vertices.push_back(a.vertex), cuts[b.piece].vertices.push_back(b.vertex);
        }
    });
}

// `along`: the metres to each vertex.
void HalveLongParts(std::set<int>& cuts, std::pair<int, int> loop, const std::vector<double>& along) {
    // Two parts of at most 45% can't cover a loop, so it ends up in three or more wherever it has
    // vertices enough. Otherwise both halves would join the same two nodes. Both ends of the loop
    // must already be among the cuts.
    constexpr double kLargestShare = 0.45;
    const double longest = (along[loop.second] - along[loop.first]) * kLargestShare;
    for (auto part = cuts.find(loop.first); *part != loop.second;) {
        const int from = *part, to = *std::next(part);
        if (to - from < 2 || along[to] - along[from] <= longest) {
            ++part;
            continue;
        }
        // The search stops at to - 1, so the new cut lies strictly inside the part and the loop
        // ends. `part` stays where it is, to test the first half again. With vertices at 0, 100,
        // 200, 300 and 400 m the limit is 180 m: the cuts are 2, then 1, then 3.
        const auto middle = std::lower_bound(&along[from + 1], &along[to - 1], (along[from] + along[to]) / 2);
        cuts.insert(int(middle - along.data()));
    }
}

// The geometry is taken out first, so that the copies of the piece don't carry it. A line with
// fewer than two vertices gives no parts.
void AddParts(TCarretera3 piece, Cuts cuts, RoadPieces& parts) {
    const std::vector<TPointIG> line = std::exchange(piece.geometry, {});
    const int last = int(line.size()) - 1;
    std::vector<double> along(line.size());
    for (int i = 1; i <= last; i++)
        along[i] = along[i - 1] + Distancia(PlaceAt(line[i - 1]), PlaceAt(line[i]));
    std::set<int> vertices(cuts.vertices.begin(), cuts.vertices.end());
    vertices.insert({0, last});
    for (const auto& [first, second] : cuts.loops) vertices.insert({first, second});
    for (const auto& loop : cuts.loops) HalveLongParts(vertices, loop, along);
    for (auto cut = vertices.begin(); *cut != last; ++cut) {
        const int from = *cut, to = *std::next(cut);
        TCarretera3& part = parts.emplace_back(piece);
        // The two ends are enough for JoinEnds; the length still follows the vertices between
        // them.
        part.geometry = {line[from], line[to]};
        part.length = float(along[to] - along[from]);
        // Levels and banned turns belong to the ends of the line. With cuts at 0, 3 and 7 of eight
        // vertices, part 0-3 keeps those of the start and part 3-7 those of the end. Level 0 on
        // both sides of a cut lets JoinEnds join them again.
        if (from != 0) part.levels[0] = 0, part.bannedTurns[0] = {}, part.firstOfLine = false;
        if (to != last) part.levels[1] = 0, part.bannedTurns[1] = {};
    }
}

}  // namespace

void Efectua_Cortes(RoadPieces& pieces, double tolerance, bool everywhere, TMonitorProc& monitor) {
    std::vector<Cuts> cuts(pieces.size());
    if (everywhere) MarkMeetings(pieces, tolerance, monitor, cuts);
    CreationStep step(monitor, "Step 4. Intersections: Cutting the vectors", pieces.size());
    RoadPieces parts;
    parts.reserve(std::transform_reduce(cuts.begin(), cuts.end(), pieces.size(), std::plus(),
                                        [](const Cuts& ofPiece) { return ofPiece.vertices.size(); }));
    for (size_t i = 0; i < pieces.size(); i++, step.Next()) {
        const std::vector<TPointIG>& line = pieces[i].geometry;
        // MarkMeetings may have found this loop too. Twice does no harm, as the second round finds
        // nothing more to halve.
        if (line.size() > 2 && AreNear(line.front(), line.back(), tolerance))
            cuts[i].loops.emplace_back(0, line.size() - 1);
        AddParts(std::move(pieces[i]), std::move(cuts[i]), parts);
    }
    pieces = std::move(parts);
}

// An end takes in those near it that no earlier one has; they meet at their mean.
LineEnds JoinEnds(RoadPieces& pieces, double tolerance, TMonitorProc& monitor) {
    CreationStep collecting(monitor, "Step 5. Making a three with all the joints (", pieces.size());
    std::vector<TPuntAuxLnk> points;
    points.reserve(2 * pieces.size());
    for (int piece = 0; piece < std::ssize(pieces); piece++, collecting.Next()) {
        // Needs at least one vertex in the piece. From here on `vertex` is 0 for the start and 1
        // for the end, which also selects the level.
        const std::vector<TPointIG> line = std::exchange(pieces[piece].geometry, {});
        points.push_back({0, line.front(), piece, 0}), points.push_back({0, line.back(), piece, 1});
    }
    CreationStep joining(monitor, "Step 6. Joining near points", points.size());
    std::vector<int> takenBy(points.size(), -1);
    const auto level = [&](size_t i) { return pieces[points[i].piece].levels[points[i].vertex]; };
    ForEachNearPair(points, tolerance, joining, [&](size_t i, size_t j) {
        // An end that was taken can't take others, so joints don't grow into chains. With ends at
        // x 0, 3 and 6 and a tolerance of 4, the first takes the second, and the third stays a
        // node of its own.
        if (takenBy[i] < 0 && takenBy[j] < 0 && level(i) == level(j)) takenBy[j] = int(i);
    });

    CreationStep numbering(monitor, "Step 7. Deleting repeated joints", points.size());
    std::vector<vector3D> sums;  // z counts them
    std::vector<int> nodeOf(points.size());
    for (size_t i = 0; i < points.size(); i++, numbering.Next()) {
        // The taker comes earlier in the sorted order, so its node is already known.
        nodeOf[i] = takenBy[i] < 0 ? int(sums.size()) : nodeOf[takenBy[i]];
        vector3D& sum = takenBy[i] < 0 ? sums.emplace_back(0, 0, 0) : sums[nodeOf[i]];
        sum.x += points[i].place.x, sum.y += points[i].place.y, sum.z++;
        (points[i].vertex ? pieces[points[i].piece].end : pieces[points[i].piece].start) = nodeOf[i];
    }
    LineEnds ends(sums.size());
    for (size_t i = 0; i < ends.size(); i++) {
        ends[i].exactPosition = TPointIG(vector2D(sums[i].x, sums[i].y) / sums[i].z);
        const vector2D degrees = DegreesOf(ends[i].exactPosition);
        ends[i].position = {float(degrees.x), float(degrees.y)};
        ends[i].pieces.reserve(size_t(sums[i].z));
    }

    // Pieces with both ends in one node go before the indices are handed out, since erasing later
    // would shift them. An end that loses its pieces this way stays, with an empty list.
    CreationStep attaching(monitor, "Step 8. Creating the unions between joints. (", pieces.size());
    // within the tolerance
    std::erase_if(pieces, [](const TCarretera3& piece) { return piece.start == piece.end; });
    for (int i = 0; i < std::ssize(pieces); i++, attaching.Next())
        for (const int node : {pieces[i].start, pieces[i].end}) ends[node].pieces.push_back(i);
    return ends;
}

void MarkBorderEnds(LineEnds& ends, const RoadPieces& pieces, const TRedMapa& reference) {
    constexpr double kSamePlaceDegrees = 1e-6;
    BoxIndex borders;
    for (const TNodoMapaEx& border : reference.borderNodes)
        borders.Insert(IndexBox::Around(border.position.x, border.position.y, kSamePlaceDegrees), 0);
    // Marks are added, not cleared. A ferry that ends alone counts as a border too; ConectaFerrys
    // may undo that.
    for (TExtremoLinea& end : ends)
        end.international |=
            !borders.TouchingSorted(IndexBox::Around(end.position.x, end.position.y)).empty() ||
            (end.pieces.size() == 1 && pieces[end.pieces[0]].category == ROAD_Ferry);
}

// Its twin at the same place takes the other roads. They are one junction for the instructions.
void Separa_Nodos_8(LineEnds& ends, RoadPieces& pieces) {
    // The size is read anew each time, so a twin that still has too many roads is split in its
    // turn.
    for (int node = 0; node < std::ssize(ends); node++) {
        // A border node needs one entry for its crossing, which AddNode appends.
        const size_t most = kMostEntries - ends[node].international;
        if (ends[node].pieces.size() <= most) continue;
        TExtremoLinea twin = ends[node];
        TCarretera3 connector;
        connector.start = node, connector.end = int(ends.size());
        connector.speed = connector.pj = 1;
        connector.layerClass = pieces[twin.pieces[0]].layerClass;
        for (const int piece : twin.pieces) {
            connector.layerClass = std::min(connector.layerClass, pieces[piece].layerClass);
            connector.levelUp |= pieces[piece].levelUp;
        }
        twin.international = false;
        // If `most` were 8, a node with ten roads would keep seven and the connector, and the twin
        // would get the connector and the other three.
        twin.pieces.erase(twin.pieces.begin(), twin.pieces.begin() + most - 1);
        for (const int piece : twin.pieces)
            (pieces[piece].start == node ? pieces[piece].start : pieces[piece].end) = connector.end;
        // Both new numbers are the sizes before the push_backs below, so the lists must not grow
        // earlier.
        twin.pieces.insert(twin.pieces.begin(), int(pieces.size()));
        ends[node].pieces.resize(most);
        ends[node].pieces.back() = int(pieces.size());
        pieces.push_back(connector);
        ends.push_back(twin);
    }
}
