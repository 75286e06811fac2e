// Closed figures: out and return, triangles and quadrilaterals, with the start and finish that close them
// best.
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Vector3D.h"
#include "tracks/contest/Searches.h"

namespace {

constexpr int kMostCorners = 4;

// The fixes that each corner may take, and the sides between them, each measured once.
class Candidates {
public:
    struct Range {
        int first, last;
    };

    // `bounds` rise. With four corners, sides are measured on the ellipsoid and have a bearing.
    Candidates(Fixes fixes, const std::vector<Range>& bounds, int step) : corners_(int(bounds.size())) {
        // Ranges may overlap. A fix is taken only if it lies beyond the last sample, so samples_
        // stays sorted and free of duplicates, as the binary searches below need.
        for (const Range& bound : bounds)
            for (int i = bound.first; i <= bound.last; i += step)
                if (samples_.empty() || i > samples_.back()) samples_.push_back(i);
        // Bounds {2, 5} and {4, 8} with step 1 give the samples 2 to 8, and the ranges {0, 3} and
        // {2, 6} as indexes into them.
        for (const Range& bound : bounds)
            ranges_.push_back({int(std::ranges::lower_bound(samples_, bound.first) - samples_.begin()),
                               int(std::ranges::upper_bound(samples_, bound.last) - samples_.begin()) - 1});
        // NAN marks a pair that is not measured yet. The table grows with the square of the
        // samples, so wider bounds or a smaller step soon cost much memory.
        lengths_.resize(samples_.size() * samples_.size(), NAN);
        bearings_.resize(corners_ == kMostCorners ? lengths_.size() : 0);
        for (int corner = 1; corner < corners_; corner++)
            ForEachPair(corner - 1, corner, [&](int a, int b) { Measure(fixes, a, b); });
        // The closing side is stored from the last corner to the first, the direction in which the
        // figure is flown and in which Length() and TurnsLeft() ask for it. Two corners have no
        // such side.
        if (corners_ > 2) ForEachPair(0, corners_ - 1, [&](int a, int b) { Measure(fixes, b, a); });
    }

    int Corners() const { return corners_; }
    // Passing the previous corner as `after` keeps the corners in strictly rising order, even
    // where their ranges overlap.
    int First(int corner, int after = -1) const { return std::max(ranges_[size_t(corner)].first, after + 1); }
    int Last(int corner) const { return ranges_[size_t(corner)].last; }
    int Fix(int sample) const { return samples_[size_t(sample)]; }
    double Length(int from, int to) const { return lengths_[Cell(from, to)]; }
    // Works only with four corners, as otherwise there are no bearings. The caller just compares
    // the answers with each other.
    bool TurnsLeft(int from, int at, int to) const {
        return Diferencia_Rumbos(bearings_[Cell(from, at)], bearings_[Cell(at, to)]) > 0;
    }

private:
    size_t Cell(int from, int to) const { return size_t(from) * samples_.size() + size_t(to); }

    template <class Visit>
    void ForEachPair(int corner, int later_corner, Visit visit) const {
        for (int a = First(corner); a <= Last(corner); a++)
            for (int b = First(later_corner, a); b <= Last(later_corner); b++) visit(a, b);
    }

    void Measure(Fixes fixes, int from, int to) {
        double& length = lengths_[Cell(from, to)];
        if (!std::isnan(length)) return;
        const TPuntoCoord &a = *fixes[size_t(Fix(from))], &b = *fixes[size_t(Fix(to))];
        if (bearings_.empty())
            length = Distancia(a, b);
        else
            Demora_Dist_Grados({a.Lon(), a.Lat()}, {b.Lon(), b.Lat()}, length, bearings_[Cell(from, to)]);
    }

    int corners_;
    std::vector<int> samples_;
    std::vector<Range> ranges_;  // of the samples, for each corner
    std::vector<double> lengths_, bearings_;
};

// A figure gives way only to a longer one, so of equal ones the first found stays. For out and
// return the perimeter is the single distance between both corners, which ranks them just as well.
struct Figure {
    double perimeter = 0;
    Way corners;
};

// These three look for a longer figure whose first corner is sample i.
void Optimiza_Triangulo_2bucl(const Candidates& c, int i, Figure& best) {
    for (int j = c.First(1, i); j <= c.Last(1); j++)
        if (c.Length(i, j) > best.perimeter) best = {c.Length(i, j), {i, j}};
}

void Optimiza_Triangulo_3bucl(const Candidates& c, int i, double least_side, Figure& best) {
    for (int j = c.First(1, i); j <= c.Last(1); j++) {
        for (int k = c.First(2, j); k <= c.Last(2); k++) {
            const double out = c.Length(i, j), across = c.Length(j, k), back = c.Length(k, i);
            const double perimeter = out + across + back;
            // The limit depends on the perimeter of the same triangle: with 0.28, sides of 30, 30
            // and 40 km pass, but 25, 35 and 40 km don't, as 25 is less than 28. A limit of 0 lets
            // every shape pass.
            if (perimeter > best.perimeter && std::min({out, across, back}) >= least_side * perimeter)
                best = {perimeter, {i, j, k}};
        }
    }
}

void Optimiza_Quatrilatero_4bucl(const Candidates& c, int i, Figure& best) {
    constexpr double kLeastSide = 0.15;
    for (int j = c.First(1, i); j <= c.Last(1); j++) {
        for (int k = c.First(2, j); k <= c.Last(2); k++) {
            const double first = c.Length(i, j), second = c.Length(j, k);
            // A longer figure needs sides of at least 15 % of its own, larger perimeter. With a
            // best of 200 km, a side under 30 km can't belong to one, which saves the whole
            // innermost loop.
            if (std::min(first, second) < kLeastSide * best.perimeter) continue;
            // The figure is convex if all four corners turn the same way, whichever way that is.
            const bool left = c.TurnsLeft(i, j, k);
            for (int l = c.First(3, k); l <= c.Last(3); l++) {
                const double third = c.Length(k, l), fourth = c.Length(l, i);
                const double perimeter = first + second + third + fourth;
                if (perimeter > best.perimeter &&
                    std::min({first, second, third, fourth}) >= kLeastSide * perimeter &&
                    c.TurnsLeft(j, k, l) == left && c.TurnsLeft(k, l, i) == left &&
                    c.TurnsLeft(l, i, j) == left)
                    best = {perimeter, {i, j, k, l}};
            }
        }
    }
}

Way Optimiza_Triangulo_NBucl(const Candidates& c, ETrackRutaOLC kind, const char* stage,
                             TMonitorProc& monitor) {
    const char* format = PtrIdiomaDef->Menu[928];  // "Computing, step %s"
    BeginStage(monitor, DString().Dsprintf(format, stage), c.Last(0) - c.First(0) + 1);
    Figure best;
    for (int i = c.First(0); i <= c.Last(0); i++) {
        if (!monitor.Incre()) return {};
        if (c.Corners() == 2)
            Optimiza_Triangulo_2bucl(c, i, best);
        else if (c.Corners() == 3)
            Optimiza_Triangulo_3bucl(c, i, kind == OLC_FaiTriangle ? kLeastFaiSide : 0, best);
        else
            Optimiza_Quatrilatero_4bucl(c, i, best);
    }
    // Up to here corners are indexes of samples; callers expect fixes.
    for (int& corner : best.corners) corner = c.Fix(corner);
    return best.corners;
}

// The turn points: among evenly spread fixes, then among all near those.
Way Optimiza_Triangulo(Fixes fixes, ETrackRutaOLC kind, TMonitorProc& monitor) {
    constexpr double kShareOfGap = 0.2;
    const int count = int(fixes.size()), corners = TurnPointsOf(kind);
    const auto [samples, widest] = corners < kMostCorners ? std::pair(100, 50) : std::pair(50, 20);
    // A triangle search over 2500 fixes takes each 25th, which makes 100 samples. The division
    // rounds down, so there may be nearly twice as many: 199 fixes still have step 1.
    const int step = std::max(count / samples, 1);
    std::vector<Candidates::Range> bounds(size_t(corners), {0, count - 1});
    const Way coarse = Optimiza_Triangulo_NBucl({fixes, bounds, step}, kind, "1", monitor);
    // With step 1 the first pass has already seen every fix, so a second one could find nothing
    // better.
    if (coarse.empty() || step == 1) return coarse;

    // A fifth of the gap on either side keeps neighbouring ranges apart and rising, and within the
    // flight. For turn points 400, 1000 and 1100 of 2500 fixes, the middle one may move from 950
    // (the cap of 50) to 1020 (a fifth of 100).
    const auto margin = [&, widest = widest](int gap) { return std::min(widest, int(kShareOfGap * gap)); };
    for (size_t k = 0; k < coarse.size(); k++) {
        const int before = k > 0 ? coarse[k - 1] : 0, after = k + 1 < coarse.size() ? coarse[k + 1] : count;
        bounds[k] = {coarse[k] - margin(coarse[k] - before), coarse[k] + margin(after - coarse[k])};
    }
    return Optimiza_Triangulo_NBucl({fixes, bounds, 1}, kind, "2", monitor);
}

// ---- Start and finish

struct Closure {
    int start, finish;
    double gap;  // metres
};

struct Polygon {
    Way way;
    double gap = 0;
    std::optional<Closure> cut;  // a part of the flight that closes far better
};

vector3D InSpace(const TCoordSinCos& p) {
    constexpr double kEarthRadius = 6371000;
    return vector3D(p.cos_lat * std::cos(p.lon), p.cos_lat * std::sin(p.lon), p.sinLat) * kEarthRadius;
}

// Calls visit(i, j, metres) for a fix before the first turn point and one from the last on, unless they are
// further apart than reach().
template <class Reach, class Visit>
bool ForClosePairs(Fixes fixes, const Way& turns, TMonitorProc& monitor, Reach reach, Visit visit) {
    constexpr int kSamples = 500;
    constexpr double kRoundingError = 1;           // metres
    // Without the 1 the loop would not run at all for a first turn point at fix 0, and no finish
    // would be tried.
    const int first = std::max(turns.front(), 1);  // a flight may begin at its first turn point
    const int last = turns.back();
    const int start_step = std::max(first / kSamples, 1),
              end_step = std::max((int(fixes.size()) - last) / kSamples, 1);
    std::vector<vector3D> ends;
    for (const TCoordSinCos& end : TVolCoordsSinCos(fixes.subspan(size_t(last)), end_step))
        ends.push_back(InSpace(end));
    BeginStage(monitor, "Calculating GAP distance", first);
    for (int i = 0; i < first; i += start_step) {
        if (!monitor.Incre(start_step)) return false;
        const vector3D start = InSpace(TCoordSinCos(*fixes[size_t(i)]));
        // Asked again for each start, since visit() lowers the limit as it finds closer pairs.
        // Within one start it may be out of date, so visit() has to compare the gap itself.
        const double longest_chord2 = std::pow(reach() + kRoundingError, 2);
        // The chord through the globe is never longer than the arc above it, so this cheap test on
        // squares sorts out distant pairs before Straight() is called.
        for (int k = 0, j = last; k < std::ssize(ends); k++, j += end_step)
            if ((ends[size_t(k)] - start).norma2() < longest_chord2) visit(i, j, Straight(fixes, i, j));
    }
    return true;
}

Polygon Calcula_Ruta_Triangulo(Fixes fixes, ETrackRutaOLC kind, TMonitorProc& monitor) {
    constexpr double kCloseEnough = 500, kLeastGapToCut = 1000;  // metres
    Way way = Optimiza_Triangulo(fixes, kind, monitor);
    if (way.empty()) return {};
    // For a triangle this is the last turn point, so a better finish must come after it. For two
    // or four turn points the test `j > third` always holds.
    const int third = way.size() > 2 ? way[2] : -1;
    Closure best{way.front(), way.back(), Straight(fixes, way.front(), way.back())}, cut = best;
    // `best` looks for the smallest gap, while `cut` is content with the first one up to 500 m. If
    // gaps of 900, 450 and 120 m come in this order, cut stays at 450 and best ends at 120. The
    // limit must cover whichever still needs the wider reach.
    const auto reach = [&] { return std::max(best.gap, cut.gap > kCloseEnough ? cut.gap : 0); };
    const auto visit = [&](int i, int j, double gap) {
        if (gap < best.gap && j > third) best = {i, j, gap};
        if (gap < cut.gap && cut.gap > kCloseEnough) cut = {i, j, gap};
    };
    if (!ForClosePairs(fixes, way, monitor, reach, visit)) return {};
    way.insert(way.begin(), best.start);
    way.push_back(best.finish);
    // Gaps of 3000 m for best and 400 m for cut are worth a second search; 900 and 400 m are not,
    // as 900 is below the least gap.
    const bool worth_cutting = best.gap / 2 > cut.gap && best.gap > kLeastGapToCut;
    return {way, best.gap, worth_cutting ? std::optional(cut) : std::nullopt};
}

// The way must be indexes into these same fixes. The gap equals the straight distance from start
// to finish, so what remains is the length from the start over the turn points to the finish.
double Worth(Fixes fixes, const Polygon& polygon) {
    const Way& way = polygon.way;
    return float(Calcula_Distancia(fixes, way)) + Straight(fixes, way.front(), way.back()) - polygon.gap;
}

}  // namespace

Way BestPolygon(Fixes fixes, ETrackRutaOLC kind, TMonitorProc& monitor) {
    const Polygon whole = Calcula_Ruta_Triangulo(fixes, kind, monitor);
    if (!whole.cut) return whole.way;
    // The part begins at the start of the cut and ends just before its finish: a cut from 300 to
    // 1800 holds fixes 300 to 1799. A further cut found within the part is not followed.
    const Fixes part = fixes.subspan(size_t(whole.cut->start), size_t(whole.cut->finish - whole.cut->start));
    Polygon second = Calcula_Ruta_Triangulo(part, kind, monitor);
    if (second.way.empty() || Worth(part, second) <= Worth(fixes, whole)) return whole.way;
    // Only now may the indexes be moved to the whole flight, since Worth() above needs them
    // relative to the part. With a part from fix 300 on, 20 becomes 320.
    for (int& fix : second.way) fix += whole.cut->start;
    return second.way;
}
