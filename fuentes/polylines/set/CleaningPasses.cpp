/*
 * Simplifies a set of map features in passes: it joins lines, shrinks roundabouts and short
 * sections to a point, marks road ends at borders and unites touching polygons. A pass covers the
 * whole set, or one cell when Divide_y_Venceras calls it box by box. The passes work through
 * PassRun, which walks the positions and keeps the index of line ends in step with each moved or
 * removed line. Positions must hold while a pass or further cells still use them, so removals
 * leave gaps that are closed at the very end.
 */
#include <numeric>

#include "base/TMonitorProc.h"
#include "polylines/set/LineEndIndex.h"
#include "polylines/set/ShownFilter.h"
#include "polylines/set/TExtremoLinea.h"
#include "polylines/set/TFuncDivisibleParams.h"

namespace {

using Set = TCjtoPolilineasCoords;
using Params = TFuncDivisibleParams;
using Place = LineEndIndex::Place;

constexpr int kUntouchedLayer = 26;  // its lines are neither merged nor shortened
// Used for the indexed boxes and again for the final test; a smaller box in the index would lose
// ends that the test accepts.
constexpr double kBorderMetres = 10;

// One run of a pass, over a cell or the whole set. The gaps that it leaves are closed at its end, or after
// the last cell.
class PassRun {
public:
    // Without `indices` the run takes every position of the set. A cell's positions are copied, so
    // the walk doesn't depend on the caller's array.
    PassRun(Set& features, TMonitorProc& monitor, Params& params)
        : set(features), monitor_(monitor), params_(params) {
        if (params.indices) {
            cell_.assign(params.indices, params.indices + params.num_indices);
        } else {
            cell_.resize(set.Numero());
            std::iota(cell_.begin(), cell_.end(), 0);
            set.lineas.DropIndex();
        }
    }

    // Closing the gaps renumbers the features, which would spoil the positions in the shared index
    // and in later cells. While dividing, this is therefore left to Divide_y_Venceras; otherwise
    // the index is dropped first.
    ~PassRun() {
        if (params_.dividing) return;
        params_.lineEnds.reset();
        set.CloseGaps();
        set.Crea_Rects();
    }

    Set& set;

    // visit(position), until a cancel
    template <class Visit>
    void ForEachInCell(Visit visit) {
        if (monitor_.HayStop()) return;
        constexpr size_t kStride = 256;
        monitor_.Start(int(cell_.size() / kStride) + 1);
        for (size_t i = 0; i < cell_.size(); i++) {
            // Progress and cancel are handled once in 256 positions. A cell of 600 announces 600 /
            // 256 + 1 = 3 steps and takes them at 0, 256 and 512.
            if (i % kStride == 0 && !monitor_.Incre()) return;
            // A visit may remove features further on in the cell, so existence is tested only when
            // the turn comes.
            if (set.lineas.Existe(cell_[i])) visit(cell_[i]);
        }
    }

    // Built at the first call, over the whole set and not just the cell, so that lines meeting
    // across a cell's edge are found. Later cells reuse it through the parameters.
    LineEndIndex& Ends() {
        if (!params_.lineEnds) params_.lineEnds = std::make_shared<LineEndIndex>(set.lineas);
        return *params_.lineEnds;
    }

    // In a cell, neighbours from layers that the pass doesn't take may turn up at a line's end;
    // they must stay. A run over the whole set may change any line.
    bool MayChange(const TPolilineaCoords& feature) const {
        return !params_.indices || params_.TakesLayer(feature.capa_id);
    }

    // The index forgets the line as well, or later lookups would return an empty position. Passes
    // that never asked for the index have none to update.
    void Remove(int position) {
        if (params_.lineEnds) params_.lineEnds->Remove(position);
        set.RemoveLeavingGap(position);
    }

    // Vertex and index change together: if they differed, the next search at this place would miss
    // the line. A line with both ends there needs two calls.
    void MoveEnd(int line, bool last, const TPuntoCoord& to) {
        const std::span<TPuntoCoord> vertices = set[line].Vertices();
        (last ? vertices.back() : vertices.front()).Set_xy_i({to.lon, to.lat});
        set[line].VerticesChanged();
        Ends().Move(line, last, LineEndIndex::PlaceOf(to));
    }

private:
    TMonitorProc& monitor_;
    Params& params_;
    std::vector<int> cell_;
};

// ---- Lines that follow one another

// Lets a line take in the later ones that continue it, as far as they go.
class LineMerger {
public:
    explicit LineMerger(PassRun& run) : run_(run), set_(run.set), ends_(run.Ends()) {}

    bool Extend(int line) {  // whether anything changed
        if (!ends_.Has(line) || set_[line].capa_id == kUntouchedLayer) return false;
        changed_ = false;
        longest_ = -1;
        // Pieces are only collected here and inserted once after the loop, so a long chain doesn't
        // shift the vertices at each step. Meanwhile the index already holds the new ends, but the
        // line still has its old vertices.
        for (bool again = true; again;) again = Continue(line, false) || Continue(line, true);
        if (before_.empty() && after_.empty()) return changed_;
        // Collected from the line outwards: C-D that takes in B-C and then A-B has gathered B, A,
        // and needs A, B in front of C.
        std::ranges::reverse(before_);
        TPolilineaCoords& own = set_[line];
        own.puntos.Num_Maximo(own.puntos.Numero() + int(before_.size() + after_.size()), true);
        own.InsertVertices(0, before_);
        own.InsertVertices(own.puntos.Numero(), after_);
        own.VerticesChanged();
        before_.clear();
        after_.clear();
        return true;
    }

private:
    // The only other line at that end, or -1. Lines that double this one are removed on the way.
    int OnlyNeighbour(int line, bool last) {
        const Place here = ends_.End(line, last), there = ends_.End(line, !last);
        ends_.LinesAt(here, meeting_);
        int count = 0, neighbour = -1;
        for (const int other : meeting_) {
            if (other == line || set_[other].capa_id == kUntouchedLayer) continue;
            // The end of the other line that is not here; for a closed line it is the same place.
            const Place far = ends_.End(other, ends_.End(other, false) == here);
            // A double is known by its two ends alone, whatever its course between them. It goes
            // only if its capa_id is equal or higher, so the lower one survives.
            if (far == there && set_[other].capa_id >= set_[line].capa_id && run_.MayChange(set_[other])) {
                run_.Remove(other);
                changed_ = true;
                continue;
            }
            // Lines that can't be joined count too, because they make the place a junction: with
            // two others there, the result is -1.
            count++;
            // A line that leads back to either end of this one would close a ring, so it counts
            // but isn't offered for joining.
            neighbour = far == there || far == here ? -1 : other;
        }
        return count == 1 && here != there ? neighbour : -1;
    }

    bool Continue(int line, bool last) {
        const int other = OnlyNeighbour(line, last);
        // This also catches -1. Of two joinable lines the one at the lower position takes in the
        // other, so a pair is never handled from both sides.
        if (other < line || !Set::FuncPolyUnibles(set_[line], set_[other])) return false;
        const bool forwards = ends_.End(other, false) == ends_.End(line, last);
        const std::span<const TPuntoCoord> vertices = set_[other].Vertices();
        std::vector<TPuntoCoord>& outwards = last ? after_ : before_;
        // The vertex at the meeting point is left out, since the line has it already. A line that
        // ends here is read backwards.
        if (forwards)
            outwards.insert(outwards.end(), vertices.begin() + 1, vertices.end());
        else
            outwards.insert(outwards.end(), vertices.rbegin() + 1, vertices.rend());
        if (set_[line].ext_routing && set_[other].ext_routing)
            set_[line].ext_routing->Unifica_Con(*set_[other].ext_routing);
        if (set_[line].nombre != set_[other].nombre) TakeNameOfLonger(set_[line], set_[other]);
        // The far end becomes the line's new end, from which the next search starts. It must be
        // read before the removal takes it out of the index.
        ends_.Move(line, last, ends_.End(other, forwards));
        run_.Remove(other);
        return true;
    }

    void TakeNameOfLonger(TPolilineaCoords& line, TPolilineaCoords& other) {
        if (longest_ < 0) longest_ = line.Calcula_Longitud();  // still without what it takes in
        const float length = other.Calcula_Longitud();
        // Single pieces compete, not sums: a line of 300 m keeps its name against 200 m, loses it
        // to 400 m, and 350 m then changes nothing.
        if (length > longest_) line.nombre = other.nombre, longest_ = length;
    }

    PassRun& run_;
    Set& set_;
    LineEndIndex& ends_;
    float longest_ = -1;  // of the pieces whose names differ, metres; negative: there is none yet
    std::vector<int> meeting_;
    std::vector<TPuntoCoord> before_, after_;  // from the line outwards
    bool changed_ = false;
};

// ---- Roundabouts and short sections

struct RoadEnd {
    int line;
    bool last;
    auto operator<=>(const RoadEnd&) const = default;
};

// The ends at a place of the lines that `counts` takes.
template <class Counts>
void AddEndsAt(const LineEndIndex& ends, Place place, std::vector<RoadEnd>& found, Counts counts) {
    std::vector<int> lines;
    ends.LinesAt(place, lines);
    // Both ends are tested, as a closed line can have both at this place and then gives two
    // entries.
    for (const int line : lines)
        for (const bool last : {false, true})
            if (ends.End(line, last) == place && counts(line)) found.push_back({line, last});
}

bool IsRoundabout(const TPolilineaCoords& line) {
    return line.ext_routing && line.ext_routing->flags & TExtRoutingInfo::Roundabout;
}

void CollapseRoundabout(PassRun& run, int first) {
    Set& set = run.set;
    const LineEndIndex& ends = run.Ends();
    std::vector<int> ring{first};
    std::unordered_set<int> inRing{first};
    std::unordered_set<Place> places;
    std::vector<RoadEnd> roads;
    TRectCoord extent;
    // The list grows while it is walked: the filter below adds further roundabout pieces to the
    // ring and lets only the other lines through as roads. Each place is searched once, so no road
    // end is gathered twice.
    for (size_t i = 0; i < ring.size(); i++) {
        set[ring[i]].Incre_Extremos(extent);
        for (const bool last : {false, true}) {
            const Place place = ends.End(ring[i], last);
            if (!places.insert(place).second) continue;
            AddEndsAt(ends, place, roads, [&](int line) {
                if (IsRoundabout(set[line]) && inRing.insert(line).second) ring.push_back(line);
                return !IsRoundabout(set[line]);
            });
        }
    }
    // A lone piece with roads at it is left as it is. One without roads goes on and is removed.
    if (ring.size() == 1 && !roads.empty()) return;

    // Fixes the order, so that among roads to the same far place the one at the lowest position is
    // met first and stays.
    std::ranges::sort(roads);
    std::unordered_set<Place> reached;
    for (const auto [line, last] : roads) {
        // A road with both ends on the ring has two entries and may be gone after the first.
        if (!ends.Has(line)) continue;
        run.MoveEnd(line, last, extent.Centro());
        // Two carriageways from the ring to the same crossing now both join the centre with that
        // crossing; the second is removed, unless its capa_id is lower than the first piece's.
        const bool doubled = !reached.insert(ends.End(line, !last)).second;
        if (doubled && set[line].capa_id >= set[first].capa_id) run.Remove(line);
    }
    // Last, because the loop above still reads the layer of the first piece.
    for (const int piece : ring) run.Remove(piece);
}

void CollapseShortSection(PassRun& run, int section, double longestLoop) {
    Set& set = run.set;
    const LineEndIndex& ends = run.Ends();
    std::vector<RoadEnd> roads;
    const auto counts = [&](int line) { return line != section && set[line].capa_id != kUntouchedLayer; };
    AddEndsAt(ends, ends.End(section, false), roads, counts);
    // A closed section has one place for both ends, which must not be gathered twice.
    if (ends.End(section, false) != ends.End(section, true))
        AddEndsAt(ends, ends.End(section, true), roads, counts);
    // Counts the lines whose last end lies here. If two end here and one starts, the section
    // collapses; if all three end here, or there are none, it stays.
    const auto arriving = std::ranges::count(roads, true, &RoadEnd::last);
    if (arriving == 0 || arriving == std::ssize(roads)) return;  // no way leads through it

    TPuntoCoord middle;
    middle.InterpolaCoord(set[section].Vertices().front(), 0.5f, set[section].Vertices().back());
    for (const auto [line, last] : roads) run.MoveEnd(line, last, middle);
    // A line that ran beside the section now has both ends in the middle. Short loops of this kind
    // go, longer ones stay. The index is asked first, since such a line is listed once for each
    // end.
    for (const auto [line, last] : roads)
        if (ends.Has(line) && ends.End(line, false) == ends.End(line, true) &&
            set[line].Calcula_Longitud() < longestLoop)
            run.Remove(line);
    run.Remove(section);
}

// ---- Polygons

// The positions of the polygons like this one that can be reached from it by touching, itself first.
std::vector<int> TouchingGroup(Set& set, int first) {
    const auto projection = static_cast<unsigned short>(set.proyeccion.GetHandle());
    std::vector<int> group{first};
    std::unordered_set<const TPolilineaCoords*> taken{&set[first]};
    // Members found are searched in their turn, so the group spreads over chains of touching
    // polygons and isn't confined to the cell.
    for (size_t i = 0; i < group.size(); i++) {
        TPolilineaCoords& own = set[group[i]];
        own.UseProjection(projection);
        for (TPolilineaCoords* other : set.lineas.Touching(own.rect)) {
            if (other->tipo != own.tipo || other->capa_id != own.capa_id || other->nivel != own.nivel ||
                taken.contains(other))
                continue;
            other->UseProjection(projection);
            // Asked from both sides; one yes is enough.
            if (!own.Contact(*other) && !other->Contact(own)) continue;
            taken.insert(other);
            group.push_back(set.lineas.Busca_Numero(other));
        }
    }
    return group;
}

// In pairs, round after round: adding them one by one to a growing polygon would take quadratic time.
void Unite(PassRun& run, const std::vector<int>& group) {
    // Five members: 0 takes 1 and 2 takes 3, then 0 takes 2, then 0 takes 4. Where a union fails,
    // both polygons stay.
    for (size_t step = 1; step < group.size(); step *= 2)
        for (size_t i = 0; i + step < group.size(); i += 2 * step)
            if (run.set[group[i]].Unifica_Poligonos(run.set[group[i + step]], POLY_Union))
                run.Remove(group[i + step]);
}

// ---- Cells

TPuntoCoord PlaceOf(const TExtremoLinea& end) {
    TPuntoCoord place;
    place.Set_xy(end.position);
    return place;
}

IndexBox BoxOf(const TRectCoordi& r) { return {double(r.w), double(r.s), double(r.e), double(r.n)}; }

// Each with the box in which a border counts.
BoxIndex IndexRoadEnds(const VectorI<TExtremoLinea>& ends, std::span<const int> positions) {
    std::vector<BoxIndex::Entry> entries;
    // The ids are positions in `ends`, so what a search returns can be handed on as a cell's list
    // of ends.
    for (const int i : positions)
        if (ends.Existe(i))
            entries.push_back({BoxOf(BoxAround(PlaceOf(ends[i]), kBorderMetres)), BoxIndex::Id(i)});
    BoxIndex index;
    index.Build(entries);
    return index;
}

std::vector<int> AllOf(const VectorI<TExtremoLinea>& ends) {
    std::vector<int> all(ends.Numero());
    std::iota(all.begin(), all.end(), 0);
    return all;
}

std::pair<TRectCoordi, TRectCoordi> Halves(const TRectCoordi& box) {
    TRectCoordi a = box, b = box;
    // The longer side is cut: 100 by 40 gives two of 50 by 40. The difference is taken in 64 bits,
    // as it can exceed an int. Both halves keep the cutting line, so a feature on it belongs to
    // both.
    if (int64_t(box.e) - box.w > int64_t(box.n) - box.s)
        a.e = b.w = std::midpoint(box.w, box.e);
    else
        a.n = b.s = std::midpoint(box.s, box.n);
    return {a, b};
}

std::vector<TRectCoordi> FirstBoxes(const TRectCoordi& extent, int64_t count) {
    std::deque<TRectCoordi> boxes{extent};
    // The front box is the largest left. For 5 boxes the result is three quarters and two eighths
    // of the extent.
    while (std::ssize(boxes) < count) {
        const auto [a, b] = Halves(boxes.front());
        boxes.pop_front();
        boxes.insert(boxes.end(), {a, b});
    }
    return {boxes.begin(), boxes.end()};
}

std::vector<int> FeaturesIn(Set& set, const TRectCoordi& box, const Params& params) {
    std::vector<int> positions;
    for (const TPolilineaCoords* feature : set.lineas.Touching(box))
        if (params.TakesLayer(feature->capa_id)) positions.push_back(set.lineas.Busca_Numero(feature));
    return positions;
}

// The features of a box, which is halved while it is crowded and that helps. The other halves are appended.
std::vector<int> NarrowBox(Set& set, std::vector<TRectCoordi>& boxes, size_t i, const Params& params) {
    constexpr int kSmallestSide = 64;  // about a metre
    std::vector<int> cell = FeaturesIn(set, boxes[i], params);
    while (std::ssize(cell) > params.max_por_caja &&
           std::max(int64_t(boxes[i].e) - boxes[i].w, int64_t(boxes[i].n) - boxes[i].s) > kSmallestSide) {
        const auto [kept, other] = Halves(boxes[i]);
        std::vector<int> half = FeaturesIn(set, kept, params);
        // most lie in both
        if (2 * (half.size() + FeaturesIn(set, other, params).size()) > 3 * cell.size()) break;
        boxes[i] = kept;
        // The caller's loop reaches the appended half later. This may move the vector's storage,
        // so boxes are addressed by number.
        boxes.push_back(other);
        cell = std::move(half);
    }
    return cell;
}

}  // namespace

bool TFuncDivisibleParams::TakesLayer(int id) const {
    // With layers 10 to 20 and capa_unica 30, 15 and 30 are taken but not 25.
    if (capa_min >= 0 && capa_max >= 0)
        return (id >= capa_min && id <= capa_max) || (capa_unica >= 0 && id == capa_unica);
    // With neither bound set, only capa_unica is taken, or everything if that is negative too. A
    // single bound takes every layer.
    return capa_unica < 0 || capa_min >= 0 || capa_max >= 0 || id == capa_unica;
}

void Set::Divide_y_Venceras(Pass pass, Params& params, TMonitorProc& monitor, DString text) {
    int64_t count = 0;
    for (const TPolilineaCoords& feature : lineas) count += params.TakesLayer(feature.capa_id);
    const TRectCoordi extent = lineas.Extent();
    if (count <= 1 || !extent.Lleno()) return;
    const BoxIndex roadEnds =
        params.extremos_red ? IndexRoadEnds(*params.extremos_red, AllOf(*params.extremos_red)) : BoxIndex();

    // The caller's parameters stay unchanged, while the index of line ends that a cell builds
    // stays in this copy for the next ones.
    Params run = params;
    run.dividing = true;
    // Aims at a third of the permitted number: 1000 features at 100 a box give 30 boxes. The
    // minimum of 3 avoids a division by zero and more boxes than features.
    std::vector<TRectCoordi> boxes = FirstBoxes(extent, count * 3 / std::max(params.max_por_caja, 3));
    for (size_t i = 0; i < boxes.size() && !monitor.HayStop(); i++) {
        const std::vector<int> cell = NarrowBox(*this, boxes, i, params);
        // After NarrowBox, which may have shrunk the box.
        const std::vector<BoxIndex::Id> near = roadEnds.TouchingSorted(BoxOf(boxes[i]));
        const std::vector<int> ends(near.begin(), near.end());
        if (cell.empty() || (params.extremos_red && ends.empty())) continue;
        monitor.Detail = DString(text) << " Caja " << i << " de " << boxes.size() << " (" << cell.size()
                                       << ") numvects=" << Numero();
        // Pointers into vectors of this round, valid only until the pass returns.
        run.indices = cell.data();
        run.num_indices = int(cell.size());
        run.idx_extremos = ends.data();
        run.num_extremos = int(ends.size());
        pass(this, monitor, run);
    }
    // Also after a cancel, as the cells already done have left gaps.
    CloseGaps();
    Crea_Rects();
}

void Set::Fusiona_Lineas_Seguidas(TMonitorProc& monitor, Params& params) {
    PassRun run(*this, monitor, params);
    LineMerger merger(run);
    // Repeats until a round changes nothing, because a removal can make a junction passable for a
    // line already visited. It ends, since each change removes a line.
    for (bool changed = true; std::exchange(changed, false);)
        run.ForEachInCell([&](int line) { changed |= merger.Extend(line); });
}

void Set::Elimina_Rotondas(TMonitorProc& monitor, Params& params) {
    PassRun run(*this, monitor, params);
    run.ForEachInCell([&](int line) {
        // The other pieces of a collapsed ring are gone afterwards, so the walk skips them.
        if (IsRoundabout(lineas[line]) && run.Ends().Has(line)) CollapseRoundabout(run, line);
    });
}

void Set::Elimina_Tramos_Cortos(TMonitorProc& monitor, Params& params) {
    constexpr double kLoopFactor = 10;
    PassRun run(*this, monitor, params);
    std::unordered_set<int> shortSections;  // as they are before any end moves
    run.ForEachInCell([&](int line) {
        if (lineas[line].capa_id != kUntouchedLayer && run.Ends().Has(line) &&
            lineas[line].Calcula_Longitud() < float(params.long_min))
            shortSections.insert(line);
    });
    // Needs its own walk: with a limit of 50 m, a neighbour of 60 m that a collapse shortens to 45
    // m must not collapse as well.
    run.ForEachInCell([&](int line) {
        if (shortSections.contains(line)) CollapseShortSection(run, line, kLoopFactor * params.long_min);
    });
}

void Set::Calcula_Extremos_Frontera(TMonitorProc& monitor, Params& params) {
    if (!params.extremos_red) return;
    VectorI<TExtremoLinea>& ends = *params.extremos_red;
    // A cell brings the ends near its box; otherwise all are indexed.
    const BoxIndex index = params.indices
                               ? IndexRoadEnds(ends, {params.idx_extremos, size_t(params.num_extremos)})
                               : IndexRoadEnds(ends, AllOf(ends));
    IndexBox all;
    if (!index.Bounds(all)) return;
    PassRun(*this, monitor, params).ForEachInCell([&](int border) {
        // From coarse to exact: the bounds of all ends dismiss most far vertices, the index finds
        // candidates, and the box round the end decides.
        for (const TPuntoCoord& p : lineas[border].Vertices())
            if (const IndexBox place = IndexBox::Around(p.lon, p.lat); all.Touches(place))
                for (const BoxIndex::Id i : index.TouchingSorted(place))
                    if (BoxAround(PlaceOf(ends[int(i)]), kBorderMetres).Punto_Interior(p))
                        ends[int(i)].international = true;
    });
}

void Set::Unifica_Poligonos(TMonitorProc& monitor, Params& params) {
    PassRun run(*this, monitor, params);
    run.ForEachInCell([&](int polygon) {
        if (lineas[polygon].tipo != POLIL__POLIGONO) return;
        // The search for touching polygons starts from this one's rect.
        lineas[polygon].Crea_Rects();
        Unite(run, TouchingGroup(*this, polygon));
    });
}

// The static forms have the signature that Divide_y_Venceras calls for each cell; the untyped
// pointer must be the set itself.
void Set::Fusiona_Lineas_Seguidas(void* set, TMonitorProc& m, Params& p) {
    static_cast<Set*>(set)->Fusiona_Lineas_Seguidas(m, p);
}
void Set::Elimina_Rotondas(void* set, TMonitorProc& m, Params& p) {
    static_cast<Set*>(set)->Elimina_Rotondas(m, p);
}
void Set::Elimina_Tramos_Cortos(void* set, TMonitorProc& m, Params& p) {
    static_cast<Set*>(set)->Elimina_Tramos_Cortos(m, p);
}
void Set::Calcula_Extremos_Frontera(void* set, TMonitorProc& m, Params& p) {
    static_cast<Set*>(set)->Calcula_Extremos_Frontera(m, p);
}
void Set::Unifica_Poligonos(void* set, TMonitorProc& m, Params& p) {
    static_cast<Set*>(set)->Unifica_Poligonos(m, p);
}
