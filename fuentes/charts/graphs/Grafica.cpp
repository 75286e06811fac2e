/*
 * Stores a series as parallel columns of numbers, with what neighbouring points share kept in
 * stretches and the rare extras in a map, both keyed by point index. Point puts a whole point
 * together again from these three. Points are only added or cut off at the end, which keeps the
 * stretches sorted for searching. After such changes Index has to run before extremes or runs are
 * asked for.
 */
#include "charts/graphs/Grafica.h"

Grafica::Grafica(TColorIG colour, TColorIG colour2, const DString& name, int type, TElementoGPS* element)
    : colour(colour), colour2(colour2), name(name), type(type), element(element) {}

void Grafica::addPoint(const TPuntoGraf& point) {
    const int i = getNumPuntos();
    const Stretch* const last = stretches_.empty() ? nullptr : &stretches_.back();
    // The offset stays equal while positions count up by one: index 5 at position 8 and index 6 at
    // position 9 both give 3. A jump in position opens a new stretch.
    if (!last || last->colour != point.colour || last->section != point.section ||
        last->parent != point.parent || last->positionOffset != point.position - i)
        stretches_.push_back({i, point.colour, point.section, point.parent, point.position - i});
    // The new index is larger than any key so far, so the end is the right hint.
    if (point.icon || point.highlight || point.legend.strlen())
        marks_.emplace_hint(marks_.end(), i, Mark{point.icon, point.legend, point.highlight});
    x.Append(point.x);
    x2.Append(point.x2);
    y.Append(point.y);
    y2.Append(point.y2);
}

void Grafica::Reserve(int points) {
    for (GraphValues* values : std::initializer_list<GraphValues*>{&x, &x2, &y, &y2}) values->Reserve(points);
}

void Grafica::Truncate(int points) {
    for (GraphValues* values : std::initializer_list<GraphValues*>{&x, &x2, &y, &y2, &ground})
        values->Truncate(points);
    while (!stretches_.empty() && stretches_.back().first >= points) stretches_.pop_back();
    // A stretch that began earlier needs no trimming, as it records no end, but marks are dropped
    // one by one from the cut onwards.
    marks_.erase(marks_.lower_bound(points), marks_.end());
}

std::vector<GraphValues::Run> Grafica::Measured(const GraphValues& values, double bridged) const {
    std::vector<GraphValues::Run> stretches;
    for (const GraphValues::Run& run : values.Known()) {
        // -1 stands for no stretch yet. The later test for last >= 0 is needed because a first run
        // at index 1 would otherwise pass for a single missing point.
        const int last = stretches.empty() ? -1 : stretches.back().end - 1;
        const double seconds = last < 0 ? 0 : x2[run.first] - x2[last];
        // After last point 4, a run from 6 lacks only point 5 and is joined however long that
        // took. Wider gaps are judged by x2, and joined only if it has advanced by no more than
        // `bridged`.
        const bool single = run.first - last == 2, brief = seconds > 0 && seconds <= bridged;
        if (last >= 0 && (single || brief))
            stretches.back().end = run.end;
        else
            stretches.push_back(run);
    }
    return stretches;
}

void Grafica::Index() {
    x.Index();
    x2.Index();
    y.Index();
    y2.Index();
    ground.Index();
}

// Finds the last stretch that starts at or before `i`. The first one starts at 0, so any index of
// an existing point finds one; an empty series has none to return.
const Grafica::Stretch& Grafica::StretchOf(int i) const {
    return *std::prev(std::ranges::upper_bound(stretches_, i, {}, &Stretch::first));
}

TPuntoGraf Grafica::Point(int i) const {
    const Stretch& stretch = StretchOf(i);
    TPuntoGraf point{.x = x[i],
                     .x2 = x2[i],
                     .y = y[i],
                     .y2 = y2[i],
                     .colour = stretch.colour,
                     .section = stretch.section,
                     .position = i + stretch.positionOffset,
                     .parent = stretch.parent};
    if (const auto mark = marks_.find(i); mark != marks_.end()) {
        point.icon = mark->second.icon;
        point.legend = mark->second.legend;
        point.highlight = mark->second.highlight;
    }
    if (!point.legend.strlen()) point.legend << "Point number: " << point.position;
    return point;
}

// A new colour, parent or jump in position also opens a stretch, so only those whose section
// differs from the one before count.
std::vector<int> Grafica::getTramos() const {
    std::vector<int> firsts;
    for (size_t i = 0; i < stretches_.size(); i++)
        if (i == 0 || stretches_[i].section != stretches_[i - 1].section)
            firsts.push_back(stretches_[i].first);
    return firsts;
}
