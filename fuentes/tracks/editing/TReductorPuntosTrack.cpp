/*
 * Thins out the points of a track or polyline in two independent ways. One aims at a number of
 * points: near duplicates go first, then passes take those that matter least for the shape,
 * sparing breaks and protected points while the target leaves room for them. It works on a list of
 * survivors with their original indices, and the line itself changes only at the end. The other
 * way keeps within a fixed tolerance, whatever number of points that leaves.
 */
#include "tracks/editing/TReductorPuntosTrack.h"

#include "polylines/feature/TPolilineaCoords.h"
#include "tracks/TrackCache.h"

namespace {

constexpr double kNearDuplicate = 0.2;          // metres
constexpr int kDouglasPeuckerTolerance = 1105;  // stored units

// The order counts: what may go is decided by comparing these values.
enum Worth : uint8_t { kOrdinary, kAtBreak, kProtected };

struct Survivor {
    TPuntoCoord place;
    int index;
    Worth worth;
};

// A point that a pass may take; the least `value` goes first.
struct TPuntReduce {
    float value;
    int Indice;  // among the survivors
    // Equal values are taken from the end of the line backwards; without this rule std::sort could
    // leave them in any order.
    bool operator<(const TPuntReduce& other) const {
        return value != other.value ? value < other.value : Indice > other.Indice;
    }
};

Worth WorthOf(const TVolPolilinea& line, int i) {
    if (line.punt_protected(i)) return kProtected;
    if (!line.Vuelo) return kOrdinary;
    const PointBlock& points = line.Vuelo->puntos;
    const bool at_break = !points[i].Estado.joined || (points.Existe(i + 1) && !points[i + 1].Estado.joined);
    return at_break ? kAtBreak : kOrdinary;
}

// Rows without a fix, as of a pulse belt, lie where the last fix was. On a treadmill the points know how far
// it was, and nothing else: they go straight ahead.
TPuntoCoord PlaceOf(const TVolPolilinea& line, int i, const TPuntoCoord& last_fix) {
    constexpr double kMetresPerDegree = 111320;
    const TPuntoCoord& place = line.punts(i);
    if (place.Rellenado() || !line.Vuelo) return place;
    if (last_fix.Rellenado()) return last_fix;
    return TPuntoCoord(TPuntoGrados(line.Vuelo->puntos[i].DistAcum / kMetresPerDegree, 0));
}

std::vector<Survivor> WithoutDuplicates(const TVolPolilinea& line) {
    std::vector<Survivor> survivors;
    survivors.reserve(line.NumeroPuntos());
    TPuntoCoord last_fix;  // since the last break
    for (int i = 0; i < line.NumeroPuntos(); i++) {
        if (line.Vuelo && !line.Vuelo->puntos[i].Estado.joined) last_fix = TPuntoCoord();
        const Survivor point{PlaceOf(line, i, last_fix), i, WorthOf(line, i)};
        // A place made up from the distance isn't remembered, or the rows after it would all stick
        // to it.
        if (line.punts(i).Rellenado()) last_fix = point.place;
        // Compared with the last survivor, not the previous point, so slow creeping adds up: at
        // 0.15 m a step, the second point goes and the third, 0.3 m away, stays.
        const bool differs = i == 0 || point.place.Rellenado() != survivors.back().place.Rellenado() ||
                             MetresBetween(survivors.back().place, point.place).norma() >= kNearDuplicate;
        if (differs || point.worth != kOrdinary) survivors.push_back(point);
    }
    return survivors;
}

// The least worth that can be spared when only `target` points stay.
int SparedWorth(const std::vector<Survivor>& survivors, int target) {
    // The two ends aren't counted, as they never go. With a target of 10, six inner points at
    // breaks or protected give 6 + 2 <= 10, and only ordinary ones may go. With nine, 9 + 2 > 10,
    // and those at breaks may go too. Ten or more protected ones open these to removal as well.
    const auto count = [&](Worth least) {
        return std::count_if(survivors.begin() + 1, survivors.end() - 1,
                             [=](const Survivor& point) { return point.worth >= least; });
    };
    return count(kAtBreak) + 2 <= target ? kAtBreak
           : count(kProtected) < target  ? kProtected
                                         : kProtected + 1;
}

double Direction(const vector2D& step) {
    return std::abs(step.x) > 0.1 || std::abs(step.y) > 0.1 ? step.Angulo() : 0;
}

// A point counts for its turn between its steps; on a straight way they are to be even.
std::vector<TPuntReduce> Rellena_Data(const std::vector<Survivor>& survivors, int spared) {
    constexpr double kStraight = 0.01;  // radians
    std::vector<TPuntReduce> candidates;
    candidates.reserve(survivors.size());
    vector2D before;
    for (int i = 0; i < std::ssize(survivors) - 1; i++) {
        const vector2D after = MetresBetween(survivors[i].place, survivors[i + 1].place);
        // The remainder makes a change from 3.1 to -3.1 radians a turn of about 0.08, not 6.2.
        const double turn = std::abs(std::remainder(Direction(after) - Direction(before), 2 * M_PI));
        // Two steps of 10 m straight on give 10 * 10 * 0.01 = 1, with a right angle between them
        // about 158.
        const double value = before.norma() * after.norma() * (turn + kStraight);
        if (i > 0 && survivors[i].worth < spared) candidates.push_back({float(value), i});
        before = after;
    }
    return candidates;
}

// One pass. It takes at most a quarter of the points, and never two neighbours.
void Elimina_Puntos(std::vector<Survivor>& survivors, int target, int spared) {
    const int count = int(survivors.size());
    // 100 points and a target of 90 give min(25, 10) = 10. The values are worked out anew for each
    // pass, because a point that goes lengthens the steps of its neighbours.
    int quota = std::min(count / 4, count - target);
    if (quota <= 0) return;
    std::vector<TPuntReduce> candidates = Rellena_Data(survivors, spared);
    std::sort(candidates.begin(), candidates.end());

    std::vector<bool> marked(count);
    for (const TPuntReduce& candidate : candidates) {
        // Its value holds only while both neighbours are there. The ends are no candidates, so
        // both indices exist.
        if (marked[candidate.Indice - 1] || marked[candidate.Indice + 1]) continue;
        marked[candidate.Indice] = true;
        if (--quota == 0) break;
    }
    // The index comes from the element's address, so the lambda must take a reference; a copy
    // would lie elsewhere.
    std::erase_if(survivors, [&](const Survivor& point) { return marked[&point - survivors.data()]; });
}

}  // namespace

int TVolPolilinea::NumeroPuntos() const {
    return Vuelo ? Vuelo->puntos.Numero() : Polilinea->puntos.Numero();
}

const TPuntoCoord& TVolPolilinea::punts(int i) const {
    return Vuelo ? Vuelo->puntos[i].Coord : Polilinea->puntos[i];
}

bool TVolPolilinea::punt_protected(int i) const {
    return Vuelo && RespetaProtegidos && Vuelo->puntos[i].EsProtected();
}

void TVolPolilinea::KeepOnly(const std::vector<bool>& kept) {
    if (Vuelo) {
        Vuelo->RemovePoints([&](int i) { return !kept[i]; });
        return;
    }
    int count = 0;
    for (int i = 0; i < NumeroPuntos(); i++)
        if (kept[i]) Polilinea->puntos[count++] = Polilinea->puntos[i];
    Polilinea->puntos.ReduceElementosA(count);
}

void TVolPolilinea::TeModifique() {
    if (!Vuelo) return Polilinea->TeModifique();
    Vuelo->CancelaFirmaIGC_Borrando();
    Vuelo->TeModifique();
}

bool TReductorPuntosTrack::Choose(int target, std::vector<bool>& kept) {
    std::vector<Survivor> survivors = WithoutDuplicates(*Poli);
    const bool possible = target >= 3 && std::ssize(survivors) >= target;
    const int spared = possible ? SparedWorth(survivors, target) : 0;
    // A pass that takes nothing ends the loop even above the target, as when no inner point below
    // the spared worth is left.
    for (size_t before = 0; possible && std::ssize(survivors) > target && survivors.size() != before;) {
        before = survivors.size();
        Elimina_Puntos(survivors, target, spared);
    }
    kept.assign(Poli->NumeroPuntos(), false);
    for (const Survivor& point : survivors) kept[point.index] = true;
    return possible;
}

bool TReductorPuntosTrack::Reduce(int target) {
    std::vector<bool> kept;
    const bool possible = Choose(target, kept);
    if (std::ranges::find(kept, false) != kept.end()) {
        Poli->KeepOnly(kept);
        Poli->TeModifique();
    }
    return possible;
}

int ReductorTrack_DP(TVolGPS& track, int first, int last, int& remain) {
    first = std::max(first, 0);
    if (!track.PuntoExiste(last)) last = track.NumeroPuntos() - 1;
    const auto at = [&](int i) { return TPointIG(track.puntos[i].Coord.lon, track.puntos[i].Coord.lat); };
    std::vector<bool> goes(track.NumeroPuntos());
    // A stack of open spans instead of recursion, so a long track can't use up the call stack. The
    // point farthest from the chord splits its span; when none is far enough, all between go and
    // the two ends stay.
    for (std::vector<std::pair<int, int>> open{{first, last}}; !open.empty();) {
        const auto [a, b] = open.back();
        open.pop_back();
        // One below the tolerance, as only a greater distance counts: 1105 splits, 1104 doesn't.
        int farthest = -1, most = kDouglasPeuckerTolerance - 1;
        for (int i = a + 1; i < b; i++)
            if (const int away = Distancia_Punto_Segmento_X_i(at(i), at(a), at(b)); away > most)
                most = away, farthest = i;
        if (farthest >= 0) open.insert(open.end(), {{a, farthest}, {farthest, b}});
        for (int i = a + 1; farthest < 0 && i < b; i++) goes[i] = true;
    }
    return remain = std::max(last - first + 1, 0) - track.RemovePoints([&](int i) { return goes[i]; });
}
