/*
 * Hashes both ends of each line into chained buckets, so that the lines meeting at a place are
 * found without walking the set; an end that moves gets a new entry, and LinesAt passes over the
 * old one by comparing with the present ends.
 */
#include "polylines/set/LineEndIndex.h"

#include "polylines/set/FeatureList.h"

LineEndIndex::LineEndIndex(const FeatureList& features)
    : ends_(features.Numero(), {kNowhere, kNowhere}),
      buckets_(std::bit_ceil(2 * ends_.size() + 2), -1),
      shift_(64 - std::countr_zero(buckets_.size())) {
    entries_.reserve(3 * ends_.size());
    for (int i = 0; i < features.Numero(); i++) {
        if (!features.Existe(i) || features[i].IsArea() || features[i].puntos.Numero() < 2) continue;
        Move(i, false, PlaceOf(features[i].Vertices().front()));
        Move(i, true, PlaceOf(features[i].Vertices().back()));
    }
}

void LineEndIndex::Move(int line, bool last, Place place) {
    ends_[line][last] = place;
    entries_.push_back({line, std::exchange(buckets_[Bucket(place)], int(entries_.size()))});
}

void LineEndIndex::LinesAt(Place place, std::vector<int>& lines) const {
    lines.clear();
    if (place == kNowhere) return;
    for (int i = buckets_[Bucket(place)]; i >= 0; i = entries_[i].next) {
        const int line = entries_[i].line;
        if (ends_[line][0] == place || ends_[line][1] == place) lines.push_back(line);
    }
    // A line is met twice when both its ends lie here, or when an end left and came back.
    std::ranges::sort(lines);
    lines.erase(std::unique(lines.begin(), lines.end()), lines.end());
}
