// Free distance: the longest way over a given number of fixes.
#include "tracks/contest/Searches.h"

namespace {

double CentralAngle(const TCoordSinCos& a, const TCoordSinCos& b) {
    // Rounding could give two equal places a small angle, and thus a length.
    if (a.lon == b.lon && a.lat == b.lat) return 0;
    const double cosine = a.sinLat * b.sinLat + a.cos_lat * b.cos_lat * std::cos(a.lon - b.lon);
    // Rounding may carry the cosine just past 1, where the arc cosine is not a number.
    return std::acos(std::clamp(cosine, -1.0, 1.0));
}

// Among the samples. The best chains of one more leg follow from those of one less.
Way Calcula_Puntos(const TVolCoordsSinCos& samples, int legs, TMonitorProc& monitor) {
    const size_t count = samples.size();
    // Only pairs in the order of flight are filled in.
    std::vector<double> angles(count * count);
    for (size_t from = 0; from < count; from++)
        for (size_t to = from + 1; to < count; to++)
            angles[from * count + to] = CentralAngle(samples[from], samples[to]);

    // With no legs left each length is 0.
    std::vector<double> longest(count);  // from each sample on
    std::vector<std::vector<int>> next;  // ... and where it goes first, for each number of legs
    for (int leg = 0; leg < legs; leg++) {
        std::vector<int>& goes_to = next.emplace_back(count);
        // One array is enough for both numbers of legs: going upwards, `longest[to]` of a later
        // sample still belongs to one leg less.
        for (size_t from = 0; from < count; from++) {
            // Stays so where too few samples follow, which rules out chains through there.
            longest[from] = -INFINITY;
            for (size_t to = from + 1; to < count; to++)
                if (const double length = angles[from * count + to] + longest[to]; length > longest[from])
                    longest[from] = length, goes_to[from] = int(to);
        }
        if (!monitor.Incre()) return {};
    }
    const auto best = std::ranges::max_element(longest);
    if (*best <= 0) return {};
    Way way{int(best - longest.begin())};
    // The tables were filled from the end of the chain, so the last one tells the first leg.
    for (size_t leg = next.size(); leg-- > 0;) way.push_back(next[leg][size_t(way.back())]);
    return way;
}

// Tries the fixes within a step of one point of the way.
void Refine(Fixes fixes, Way& way, size_t k, int step) {
    const bool has_before = k > 0, has_after = k + 1 < way.size();
    int lower = std::max(way[k] - step, 0), upper = std::min(way[k] + step, int(fixes.size()) - 1);
    if (has_before && lower <= way[k - 1]) lower = way[k - 1] + 2;
    if (has_after && upper >= way[k + 1]) upper = way[k + 1] - 2;
    const auto both_legs = [&](int i) {
        return (has_before ? Straight(fixes, way[k - 1], i) : 0) +
               (has_after ? Straight(fixes, i, way[k + 1]) : 0);
    };
    // Beginning with the present length, a point moves only for a gain.
    double longest = both_legs(way[k]);
    for (int i = lower; i < upper; i++)
        if (const double length = both_legs(i); length > longest) longest = length, way[k] = i;
}

}  // namespace

Way BestChain(Fixes fixes, int points, TMonitorProc& monitor) {
    constexpr int kSamples = 50, kSamplesOfLongChain = 25, kLongChain = 6;
    // 1000 fixes give a step of 20 for 4 points, and of 40 for 6 or more.
    const int step = std::max(int(fixes.size()) / (points < kLongChain ? kSamples : kSamplesOfLongChain), 1);
    BeginStage(monitor, "Free Flight first step...", points - 1);
    Way way = Calcula_Puntos({fixes, step}, points - 1, monitor);
    // From sample to fix: with a step of 20, sample 7 is fix 140.
    for (int& sample : way) sample *= step;
    BeginStage(monitor, "Free Flight second step...", points);
    // Each point is tried between neighbours of which the one before has already been moved.
    for (size_t k = 0; k < way.size(); k++) {
        Refine(fixes, way, k, step);
        if (!monitor.Incre()) return {};
    }
    return way;
}
