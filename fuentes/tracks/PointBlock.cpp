/*
 * Keeps a track's points in one block: the first `count_` slots hold objects, the rest up to
 * `capacity_` is raw memory. Edits open or close gaps with Relocate, which leaves its source slots
 * raw, so `count_` has to be set to match before the block is used again. MakeRoom may move the
 * whole block, after which references to points no longer hold. `layout_` goes up when points that
 * were there change their index or go.
 */
#include "tracks/PointBlock.h"

#include "base/LargeBlocks.h"

// Nothing points to an ordinary point, so it is moved as plain bytes; that lets a huge block grow without
// a copy. The few that have a number or are blocked are moved as objects.
namespace {

constexpr int kLeastCapacity = 16;

bool IsKnownByAddress(const TPuntVol& point) {
    return point.bits.isLinked || point.bits.nblr || point.bits.nblw;
}

}  // namespace

// The target slots must be raw, apart from those that are also source slots. The order keeps an
// overlap from being overwritten: moving 5, 6 and 7 on by two goes 7 to 9, 6 to 8, 5 to 7; moving
// down starts at the low end.
void PointBlock::Relocate(TPuntVol* from, TPuntVol* to, int count) {
    if (from == to) return;
    const int step = std::less()(to, from) ? 1 : -1;
    for (int i = step > 0 ? 0 : count - 1; count-- > 0; i += step) {
        if (IsKnownByAddress(from[i])) [[unlikely]] {
            std::construct_at(to + i, std::move(from[i]));
            std::destroy_at(from + i);
            continue;
        }
        // The source isn't destroyed: its bytes now live on in the target, and destroying both
        // would release the same things twice.
        std::memcpy(static_cast<void*>(to + i), from + i, sizeof(TPuntVol));
        if (to[i].rare_) [[unlikely]]
            to[i].VectorQ_ReAllocked();
    }
}

void PointBlock::Destroy(TPuntVol& point) {
    if (!point.bits.isLinked) point.padre = nullptr;  // its ancestors needn't hear of each of millions
    std::destroy_at(&point);
}

// `capacity` must not be less than `count_`. A single point known by its address rules out moving
// the block as bytes, so a second block is taken and the points are relocated one by one.
void PointBlock::Reallocate(int capacity) {
    const size_t bytes = size_t(capacity) * sizeof(TPuntVol), oldBytes = size_t(capacity_) * sizeof(TPuntVol);
    bool asObjects = false, anyRare = false;
    for (const TPuntVol& point : *this)
        asObjects |= IsKnownByAddress(point), anyRare |= point.rare_ != nullptr;
    void* const room = asObjects ? ResizeBlock(nullptr, 0, bytes) : ResizeBlock(points_, oldBytes, bytes);
    if (!room) Error_Vectores_DG_i(2, 11);
    if (asObjects) {
        Relocate(points_, static_cast<TPuntVol*>(room), count_);
        FreeBlock(points_, oldBytes);
    }
    points_ = static_cast<TPuntVol*>(room);
    capacity_ = capacity;
    if (!anyRare) return;
    for (TPuntVol& point : *this)
        if (point.rare_) point.VectorQ_ReAllocked();
}

void PointBlock::MakeRoom(int more) {
    const int64_t needed = int64_t{count_} + more;
    if (needed <= capacity_) return;
    if (needed > INT_MAX) Error_Vectores_DG_i(2, 11);
    // Slightly more than doubles, from 0 to 16, 48, 112, so that adding points singly seldom
    // reallocates. Counted in 64 bits, as the double may exceed an int.
    Reallocate(int(std::clamp<int64_t>(capacity_ * int64_t{2} + kLeastCapacity, needed, INT_MAX)));
}

void PointBlock::Num_Maximo(int n, bool) {
    if (n > capacity_) Reallocate(n);
}

void PointBlock::Compacta(bool) {
    if (count_ == 0)
        Vacia();
    else if (count_ < capacity_)
        Reallocate(count_);
}

int PointBlock::Busca_Numero(const TElementoGPS* point) const {
    // An address before the block wraps round to a huge offset, so one comparison rejects both
    // sides. The remainder rejects addresses inside a point.
    const uintptr_t offset = uintptr_t(point) - uintptr_t(static_cast<const TElementoGPS*>(points_));
    const bool found = offset < size_t(count_) * sizeof(TPuntVol) && offset % sizeof(TPuntVol) == 0;
    return found ? int(offset / sizeof(TPuntVol)) : -1;
}

// ---- Adding

TPuntVol& PointBlock::Anyade() {
    MakeRoom(1);
    return *std::construct_at(points_ + count_++, owner_);
}

// Leaves raw memory, to be filled at once.
void PointBlock::OpenGap(int at, int size) {
    MakeRoom(size);
    // Appending leaves the other indexes as they are.
    if (at < count_) layout_++;
    Relocate(points_ + at, points_ + at + size, count_ - at);
    count_ += size;
}

// `point` must not lie in this block, since OpenGap may move it before it is read.
int PointBlock::Anyade(TPuntVol&& point, int at) {
    if (!Existe(at)) at = count_;
    OpenGap(at, 1);
    std::construct_at(points_ + at, std::move(point))->padre = owner_;
    return at;
}

void PointBlock::Insert(int at, std::span<const TPuntVol> copies) {
    // The copies are finished in a block of their own first; if one fails, this block is still
    // untouched. `count_` rises after each, so that only finished points get destroyed.
    PointBlock block(owner_);
    block.Num_Maximo(int(copies.size()));
    for (const TPuntVol& point : copies) {
        std::construct_at(block.points_ + block.count_, owner_, point);
        block.count_++;
    }
    Splice(at, block);
}

void PointBlock::Splice(int at, PointBlock& other) {
    for (TPuntVol& point : other) point.padre = owner_;
    // An empty block takes over the other's memory, and no point moves.
    if (count_ == 0) {
        std::swap(points_, other.points_);
        std::swap(count_, other.count_);
        std::swap(capacity_, other.capacity_);
    } else {
        if (!Existe(at)) at = count_;
        OpenGap(at, other.count_);
        Relocate(other.points_, points_ + at, std::exchange(other.count_, 0));
    }
    other.Vacia();
}

// `before` has an index from 0 to `count_` for each point of the other. Working from the back,
// each own point moves once at most, straight to its final slot. Own A B C with x y and `before`
// 1, 3: y goes to 4, B and C to 2 and 3, x to 1, which gives A x B C y.
void PointBlock::Merge(PointBlock& other, std::span<const int> before) {
    MakeRoom(other.count_);
    int unmoved = count_;
    for (int k = other.count_ - 1; k >= 0; k--) {
        Relocate(points_ + before[k], points_ + before[k] + k + 1, unmoved - before[k]);
        unmoved = before[k];
        other.points_[k].padre = owner_;
        Relocate(other.points_ + k, points_ + unmoved + k, 1);
    }
    count_ += std::exchange(other.count_, 0);
    layout_++;
    other.Vacia();
}

// ---- Removing

void PointBlock::Vacia() {
    // The members are reset first, so that the block already counts as empty while its points are
    // destroyed.
    TPuntVol* const old = std::exchange(points_, nullptr);
    for (TPuntVol& point : std::span(old, std::exchange(count_, 0))) Destroy(point);
    FreeBlock(old, size_t(std::exchange(capacity_, 0)) * sizeof(TPuntVol));
    layout_++;
}

void PointBlock::Erase(int first, int end) {
    first = std::max(first, 0), end = std::min(end, count_);
    if (first >= end) return;
    for (int i = end - 1; i >= first; i--) Destroy(points_[i]);
    Relocate(points_ + end, points_ + first, count_ - end);
    count_ -= end - first;
    layout_++;
}

// goes(i) is asked once for each index, ascending, while point i and those after it are still in
// place. Slots from `kept` up to i are raw by then, so it must not look at them.
int PointBlock::EraseIf(const std::function<bool(int)>& goes) {
    int kept = 0;
    for (int i = 0; i < count_; i++) {
        if (goes(i))
            Destroy(points_[i]);
        else
            Relocate(points_ + i, points_ + kept++, 1);
    }
    if (kept < count_) layout_++;
    return std::exchange(count_, kept) - kept;
}

std::unique_ptr<TPuntVol> PointBlock::Elimina_sinDelete(int i) {
    if (!Existe(i)) return nullptr;
    // Elimina then destroys the moved-from point and closes the gap.
    auto point = std::make_unique<TPuntVol>(std::move(points_[i]));
    Elimina(i);
    return point;
}

// ---- Reordering

void PointBlock::Invierte() {
    std::reverse(begin(), end());
    layout_++;
}

void PointBlock::Rotate(int first) {
    if (!Existe(first)) return;
    std::rotate(begin(), begin() + first, end());
    layout_++;
}

// ---- What counts in figures

bool PointBlock::IsSensorRow(const TPuntVol& p) const {
    // `sensor_rows` may be shorter than the block; points beyond its end are no sensor rows.
    const size_t i = IndexOf(p);
    return i < sensor_rows.size() && sensor_rows[i];
}

const TPuntVol& PointBlock::TimedBy(const TPuntVol& p) const {
    const size_t i = IndexOf(p);
    return i < timed_by.size() && Existe(timed_by[i]) ? points_[timed_by[i]] : p;
}

// A sensor row is passed without using up a step: one step on from 3, with 4 a sensor row, gives
// 5. In this loop the walk ends just outside the block, at -1 or `count_`.
int PointBlock::RowBeside(int i, int steps) const {
    if (!passes_some_over) return i + steps;
    const int step = steps < 0 ? -1 : 1;
    for (int left = std::abs(steps); left > 0 && (Existe(i) || Existe(i + step));
         left -= !Existe(i) || !IsSensorRow(points_[i]))
        i += step;
    return i;
}

// `joined` of a point tells of the step that leads to it, so it is checked before going back over
// that step. With too few fixes the farthest one found counts, or `i` itself.
int PointBlock::FixBefore(int i, int steps) const {
    int found = i;
    for (int k = i; steps > 0 && k > 0 && points_[k].Estado.joined;)
        if (IsFix(points_[--k])) found = k, steps--;
    return found;
}

// Here `steps` counts points, not fixes: two steps from 10, with 11 a fix and 12 invalid, give 11
// even if 13 is a fix. Each sensor row lengthens the reach by one.
int PointBlock::FixAfter(int i, int steps) const {
    int found = i;
    for (int k = i + 1; k <= i + steps && Existe(k) && points_[k].Estado.joined; k++) {
        if (IsFix(points_[k])) found = k;
        steps += passes_some_over && IsSensorRow(points_[k]);
    }
    return found;
}

int PointBlock::FirstFix() const {
    const TPuntVol* found = std::find_if(begin(), end(), [this](const TPuntVol& p) { return IsFix(p); });
    return found == end() ? 0 : int(found - begin());
}

// For an empty block this is -1 while FirstFix gives 0, so a loop from first to last does nothing.
int PointBlock::LastFix() const {
    int i = count_ - 1;
    while (i >= 0 && !IsFix(points_[i])) i--;
    return i < 0 ? count_ - 1 : i;
}
