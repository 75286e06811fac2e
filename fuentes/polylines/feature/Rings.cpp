/*
 * Keeps a feature's vertices and the lengths of its rings in step. The rings lie one after another
 * in `puntos`, and `poly_counts` holds how many vertices belong to each. InsertVertices and
 * RemoveVertices first work out the new lengths from the old positions, then move the vertices,
 * then hand the lengths to SetRings. They empty `puntos_proy` but leave other derived data, such
 * as lengths and rectangles, to TeModifique.
 */
#include "polylines/feature/ClosedAreas.h"

namespace {

constexpr int kFewestOfClosedRing = 4;

std::vector<int> RingCounts(const TPolilineaCoords& feature) {
    std::vector<int> counts;
    feature.ForEachRing([&](int, int count) { counts.push_back(count); });
    return counts;
}

// A ring ends where its first vertex comes again.
std::vector<int> DetectRings(std::span<const TPuntoCoord> vertices) {
    const int total = int(vertices.size());
    std::vector<int> counts;
    int start = 0;
    for (int i = 1; i < total - 1; i++) {
        // At least four vertices make a closed ring. A B C A D E F D gives {4, 4}: the first ring
        // is found at index 3, and the second is the remainder added after the loop.
        if (i - start + 1 < kFewestOfClosedRing || !(vertices[i] == vertices[start])) continue;
        counts.push_back(i - start + 1);
        start = i + 1;
    }
    // One or two vertices left over after a single ring don't count as a second one. After several
    // rings any remainder is added, so that the counts still sum to the total.
    if (!counts.empty() && (total - start > 2 || counts.size() > 1)) counts.push_back(total - start);
    return counts;
}

}  // namespace

int TPolyCounts::SumaHasta(int) const {
    int total = 0;
    for (int i = 0; i < counts.Numero(); i++) total += counts[i];
    return total;
}

void TPolyCounts::Incre(int n) {
    VectorF<int> longer(counts.Numero() + std::max(n, 0));
    for (int i = 0; i < counts.Numero(); i++) longer[i] = counts[i];
    counts = std::move(longer);
}

std::span<TPuntoCoord> TPolilineaCoords::Vertices() {
    // A span needs the points in one block, so they are compacted first. Even the const form may
    // therefore move them: take spans anew after adding points.
    if (puntos.Block().empty() && puntos.Numero()) puntos.Compacta(true);
    return puntos.Block();
}

std::span<const TPuntoCoord> TPolilineaCoords::Vertices() const {
    return const_cast<TPolilineaCoords*>(this)->Vertices();
}

void TPolilineaCoords::SetVertices(std::span<const TPuntoCoord> vertices) {
    // `vertices` must not be a view of this feature's own points, which are emptied before it is
    // read.
    puntos.Vacia();
    puntos.Num_Maximo(int(vertices.size()), true);
    for (const TPuntoCoord& p : vertices) puntos.Anyade() = p;
    puntos_proy.Vacia();
    poly_counts.reset();
}

void TPolilineaCoords::InsertVertices(int at, std::span<const TPuntoCoord> vertices) {
    const int former = int(Vertices().size());
    at = std::clamp(at, 0, former);
    std::vector<int> counts;
    if (poly_counts)
        ForEachRing([&](int first, int count) {
            // On a border between rings the earlier one takes the new vertices; position 0 belongs
            // to the first ring. With rings {4, 4}, two vertices inserted at 4 give {6, 4}.
            const bool takes = at <= first + count && (at > first || first == 0);
            counts.push_back(takes ? count + int(vertices.size()) : count);
        });

    for (const TPuntoCoord& p : vertices) puntos.Anyade() = p;
    const std::span<TPuntoCoord> all = Vertices();
    // The new vertices were appended at the end; the rotation brings them to `at` and keeps the
    // order of the rest.
    if (int(all.size()) > former) std::rotate(all.begin() + at, all.begin() + former, all.end());
    SetRings(counts);
    puntos_proy.Vacia();
}

void TPolilineaCoords::RemoveVertices(int first, int count) {
    const std::span<TPuntoCoord> all = Vertices();
    const int begin = std::clamp(first, 0, int(all.size()));
    const int end = begin + std::clamp(count, 0, int(all.size()) - begin);
    std::vector<int> counts;
    if (poly_counts)
        ForEachRing([&](int from, int n) {
            // A ring loses its overlap with the removed range. With rings {4, 5}, removing four
            // vertices from index 2 leaves {2, 3}.
            counts.push_back(n - std::max(0, std::min(from + n, end) - std::max(from, begin)));
        });

    if (end > begin) std::copy(all.begin() + end, all.end(), all.begin() + begin);
    puntos.ReduceElementosA(int(all.size()) - (end - begin));
    SetRings(counts);
    puntos_proy.Vacia();
}

void TPolilineaCoords::SetRings(std::span<const int> counts) {
    const int rings = int(std::ranges::count_if(counts, [](int n) { return n > 0; }));
    // A single ring is expressed by having no record, and empty rings are left out.
    if (rings < 2) return poly_counts.reset();
    poly_counts = std::make_unique<TPolyCounts>(TPolyCounts{rings, 1});
    int ring = 0;
    for (const int n : counts)
        if (n > 0) poly_counts->counts[ring++] = n;
}

std::vector<TPuntoCoord> TPolilineaCoords::ClosedRings() const {
    const std::span<const TPuntoCoord> all = Vertices();
    if (!poly_counts || tipo != POLIL__POLIGONO) return {all.begin(), all.end()};
    std::vector<TPuntoCoord> closed;
    ForEachRing([&](int first, int count) {
        // `count` is the lambda's own copy, so the loop below may raise it. A B C becomes A B C A,
        // and A B becomes A B A A.
        closed.insert(closed.end(), all.begin() + first, all.begin() + first + count);
        // What is left of a ring must still be long enough to be found again.
        for (; count < kFewestOfClosedRing || !(closed.back() == all[first]); count++)
            closed.push_back(all[first]);
    });
    return closed;
}

void TPolilineaCoords::CalculaPolyCounts(bool) {
    if (poly_counts && poly_counts->explicitas) return PolyCounts_NewIsland();
    if (tipo != POLIL__POLIGONO) return;
    SetRings(DetectRings(Vertices()));
    // With the mark at 0 the next call detects the rings again instead of appending an island.
    if (poly_counts) poly_counts->explicitas = 0;
}

void TPolilineaCoords::PolyCounts_NewIsland() {
    if (!poly_counts) poly_counts = std::make_unique<TPolyCounts>(TPolyCounts{0, 1});
    // Vertices not yet counted become a new ring. With counts {4} and seven points, 3 is appended;
    // a feature without counts gets one ring of all its points.
    const int rest = puntos.Numero() - poly_counts->SumaHasta();
    if (rest < 0) return SetRings(RingCounts(*this));
    if (rest == 0) return;
    poly_counts->Incre(1);
    poly_counts->counts[poly_counts->counts.Numero() - 1] = rest;
}

void TPolilineaCoords::Elimina_Islas() {
    int longestFirst = 0, longest = 0;
    ForEachRing([&](int first, int count) {
        // Among rings of equal length the first one stays.
        if (count > longest) longestFirst = first, longest = count;
    });
    poly_counts.reset();
    RemoveVertices(0, longestFirst);
    puntos.ReduceElementosA(longest);
    TeModifique();
    // Comes after TeModifique, which empties the projected points.
    Calcula_Puntos_Proy(proy_puntos);
}

bool TPolilineaCoords::Complex_Segmento_Singular(int i, bool withStart) const {
    if (!poly_counts || !poly_counts->counts.Numero()) return false;
    bool ends = withStart && i == 0;
    // The segment after a ring's last vertex would lead into the next ring. With rings {4, 4} that
    // holds for 3 and 7.
    ForEachRing([&](int first, int count) { ends |= i == first + count - 1; });
    return ends;
}

bool TPolilineaCoords::Complex_Punto_Doble(int i, int& twin) const {
    twin = -1;
    if (!poly_counts || !poly_counts->counts.Numero()) return false;
    bool found = false;
    ForEachRing([&](int first, int count) {
        // Only a ring's first vertex gets a twin. With rings {4, 4}, 4 gives 7, while 7 returns
        // true with `twin` at -1.
        if (i == first) twin = first + count - 1;
        found |= i == first || i == first + count - 1;
    });
    return found;
}

bool IsClosedArea(const TPolilineaCoords& feature) {
    const std::span<const TPuntoCoord> all = feature.Vertices();
    return feature.tipo == POLIL__POLIGONO && !feature.poly_counts && all.size() > 2 &&
           all.front() == all.back();
}

void RemoveCorners(TPolilineaCoords& feature, int first, int count) {
    struct Ring {
        int left;
        bool reopened, atStart;
    };
    std::vector<Ring> rings;
    const std::span<const TPuntoCoord> all = feature.Vertices();
    // Must be read before the removal, which may drop `poly_counts`.
    const bool closes = feature.poly_counts || IsClosedArea(feature);
    feature.ForEachRing([&](int from, int n) {
        const int lost = std::max(std::min(first + count, from + n) - std::max(first, from), 0);
        // A ring that loses just one of its two equal end vertices is open afterwards; one that
        // loses both, or neither, needs no closing.
        const bool start = lost && first <= from, end = lost && first + count >= from + n;
        rings.push_back({n - lost, closes && start != end && n > 2 && all[from] == all[from + n - 1], start});
    });
    feature.RemoveVertices(first, count);
    std::span<TPuntoCoord> rest = feature.Vertices();
    for (const Ring& ring : rings) {
        const std::span<TPuntoCoord> own = rest.first(ring.left);
        // The surviving copy of the removed corner is overwritten by the vertex at the other end.
        // A B C D A without its first vertex becomes B C D B; without its last, D B C D.
        if (ring.reopened && ring.left > 1)
            (ring.atStart ? own.back() : own.front()) = ring.atStart ? own.front() : own.back();
        rest = rest.subspan(ring.left);
    }
}
