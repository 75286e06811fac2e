/*
 * Keeps the placed rectangles apart by refusing one that meets an earlier one. Inserta looks only
 * at the lists of the squares under the new rectangle and at the large ones, then records it under
 * its index in rects_.
 */
#include "drawing/PlacedLabels.h"

namespace {

constexpr int kWidthBits = 7, kHeightBits = 5;  // of a square: 128 x 32 pixels
constexpr int64_t kMaxSquares = 64;
constexpr size_t kLists = 1024;

// Calls f with the list of each square that the rectangle touches. False: they are too many.
template <class F>
bool EachList(const TRectIG& r, F f) {
    // The shift rounds down for negative positions, too. Left 100 and right 300 give columns 0 to
    // 2; in row 1 these are lists 37, 38 and 39.
    const int left = r.left >> kWidthBits, right = r.right >> kWidthBits;
    const int top = r.top >> kHeightBits, bottom = r.bottom >> kHeightBits;
    if ((int64_t{right} - left + 1) * (int64_t{bottom} - top + 1) > kMaxSquares) return false;
    for (int y = top; y <= bottom; y++)
        for (int x = left; x <= right; x++) f((uint32_t(y) * 37 + uint32_t(x)) % kLists);
    return true;
}

}  // namespace

bool DcLabels::Inserta(const TRectIG& rect) {
    const int index = Numero();
    if (index >= kMaxLabels) return false;
    if (first_.empty()) first_.assign(kLists, -1);

    auto touches = [&](int i) {
        TRectIG common;
        return Interseccion_Rect(rect, rects_[size_t(i)], common);
    };
    bool taken = false;
    const bool listed = EachList(rect, [&](size_t list) {
        for (int e = first_[list]; e >= 0 && !taken; e = entries_[size_t(e)].next)
            taken = touches(entries_[size_t(e)].rect);
    });
    // Large rectangles are in no list, so a listed one must be tested against them separately, and
    // a large one against everything placed.
    if (listed)
        taken = taken || std::ranges::any_of(large_, touches);
    else
        for (int i = 0; i < index && !taken; i++) taken = touches(i);
    if (taken) return false;

    rects_.push_back(rect);
    if (!listed) large_.push_back(index);
    EachList(rect, [&](size_t list) {
        entries_.push_back({index, first_[list]});
        first_[list] = int(entries_.size()) - 1;
    });
    return true;
}

void DcLabels::Vacia() {
    // Without rectangles there are no entries either, so first_ holds nothing to reset.
    if (rects_.empty()) return;
    rects_.clear();
    entries_.clear();
    large_.clear();
    std::ranges::fill(first_, -1);
}
