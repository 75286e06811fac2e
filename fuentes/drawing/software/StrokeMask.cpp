/*
 * Collects how much a line covers each pixel of an area, and then blends its colour into the
 * picture in one pass. Begin sets the area, Add and Cut change the mask, and Paint draws and
 * empties it; they have to come in this order. Short pieces are copied from stamps that are kept
 * for each width, while others are worked out row by row by Placed. Touch lists the groups of
 * pixels that got ink, so Paint visits only those and leaves the mask at zero for the next line.
 */
#include "drawing/software/StrokeMask.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>

// A pixel's word holds how much of it is covered in the upper byte, 255 being all, and in the lower one the
// direction from it to the middle of the line. Where two pieces cover a pixel, this tells whether they do so
// from the same side, as at a joint, or from two, as where a walker comes back along the street: then the
// one adds to the other.

namespace {

constexpr int kStep = 8;    // pixels that are covered at a time
constexpr int kGroup = 4;   // pixels that are painted together
constexpr int kAhead = 12;  // groups between asking for a pixel and painting it
typedef uint16_t Lanes __attribute__((vector_size(2 * kStep)));
typedef uint64_t Halves __attribute__((vector_size(2 * kStep)));
typedef int32_t Ints __attribute__((vector_size(16)));
typedef uint16_t Shorts __attribute__((vector_size(8)));

constexpr int kFull = 255;
constexpr int kHalfTurn = 128;  // of directions

// What a processor works out at a time: four pixels, or eight.
template <int pixels>
struct Wide {
    typedef float Floats __attribute__((vector_size(4 * pixels)));
    typedef int32_t Ints __attribute__((vector_size(4 * pixels)));
    typedef uint16_t Shorts __attribute__((vector_size(2 * pixels)));
};
#ifdef __x86_64__
// Asked once at the start, so that the program also runs on processors that work on four at a
// time.
const bool kEightAtOnce = __builtin_cpu_supports("avx2");
#endif

template <class V>
[[gnu::always_inline]] inline V Load(const void* from) {
    V v;
    // Copying works at any address, where reading through a vector pointer would need an aligned
    // one. Steps begin at any pixel.
    std::memcpy(&v, from, sizeof v);
    return v;
}
[[gnu::always_inline]] inline bool Any(Lanes v) {
    const Halves h = (Halves)v;
    return (h[0] | h[1]) != 0;
}

// What two pieces cover together: the larger part, and more of the other one the more their directions
// differ.
[[gnu::always_inline]] inline Lanes Join(Lanes a, Lanes b) {
    // The cover is in the upper byte, so comparing whole words compares cover first. The exclusive
    // or then leaves whichever word was not taken.
    const Lanes more = a > b ? a : b, less = a ^ b ^ more;
    Lanes turn = (a - b) & 255;
    // Directions go round at 256, so a difference of 200 is really a turn of 56.
    turn = turn > kHalfTurn ? 2 * kHalfTurn - turn : turn;
    // A smooth curve from 0 to 128: no turn adds nothing, a quarter turn of 64 adds half of the
    // smaller cover and a half turn adds all of it. Covers of 200 and 100 give 200, 250 and 255,
    // the last being limited. No product here exceeds 16 bits.
    const Lanes share = (turn * turn >> 7) * (3 * kHalfTurn - 2 * turn) >> 7;
    const Lanes sum = (more >> 8) + ((less >> 8) * share >> 7);
    return (sum < kFull ? sum : kFull) << 8 | (more & 255);
}

// Rounded down and up, for numbers that lie near the picture: the library's functions are slow.
constexpr int kNear = 1 << 14;
// Converting to int cuts towards zero, which rounds down only for positive numbers, so the value
// is moved up first: -2.5 becomes 16381.5, then 16381, then -3. Up mirrors this and gives -2.
int Down(float v) { return int(v + kNear) - kNear; }
int Up(float v) { return kNear - int(kNear - v); }

}  // namespace

// As the loops over pixels need it.
struct StrokeMask::Placed {
    Placed(const Piece& p, float peak) : Placed(p, peak, p.bx - p.ax, p.by - p.ay) {}
    Placed(const Piece& p, float peak, double dx, double dy)
        : x(float(p.ax)),
          y(float(p.ay)),
          length(float(std::sqrt(dx * dx + dy * dy))),
          ux(length > 0 ? float(dx) / length : 1),
          uy(length > 0 ? float(dy) / length : 0),
          half(p.half_a),
          widening(length > 0 ? (p.half_b - p.half_a) / length : 0),
          reach(std::max(p.half_a, p.half_b) + 0.5f),
          flat_a(p.flat_a),
          flat_b(p.flat_b),
          fading(peak) {}

    template <class Put>
    void EachRow(int width, int height, Put put) const;
    // The first pixel lies so far from the start.
    template <int pixels>
    typename Wide<pixels>::Shorts Words(float from_x, float from_y) const;
    template <int pixels>
    void RowBy(int row, int left, int count, uint16_t* words) const;
    // So many, filled up with zeros to whole steps.
    void Row(int row, int left, int count, uint16_t* words) const;
#ifdef __x86_64__
    [[gnu::target("avx2")]] void RowByEight(int row, int left, int count, uint16_t* words) const;
#endif

    float x, y, length, ux, uy;
    float half, widening, reach;
    bool flat_a, flat_b;
    float fading;
};

// Calls put(row, left, right) for the rows that it reaches.
template <class Put>
void StrokeMask::Placed::EachRow(int width, int height, Put put) const {
    const float end_x = x + ux * length, end_y = y + uy * length;
    const bool slants = std::abs(uy) > 1e-3f;  // only the band along the piece counts
    // `slope` is how far the middle moves sideways for each row, and `aside` half the band's
    // extent in a row. For nearly level pieces the division would blow up, so the huge value
    // leaves the limits to the box.
    const float slope = slants ? ux / uy : 0, aside = slants ? reach / std::abs(uy) : 1e6f;
    const float low = std::min(x, end_x) - reach, high = std::max(x, end_x) + reach;
    const int top = std::max(0, Up(std::min(y, end_y) - reach));
    const int bottom = std::min(height - 1, Down(std::max(y, end_y) + reach));
    for (int row = top; row <= bottom; row++) {
        const float middle = x + (float(row) - y) * slope;
        const int left = std::max(0, Up(std::max(low, middle - aside)));
        const int right = std::min(width - 1, Down(std::min(high, middle + aside)));
        if (left <= right) put(row, left, right);
    }
}

template <int pixels>
[[gnu::always_inline]] inline typename Wide<pixels>::Shorts StrokeMask::Placed::Words(float from_x,
                                                                                      float from_y) const {
    using Floats = typename Wide<pixels>::Floats;
    using Ints = typename Wide<pixels>::Ints;
    constexpr Floats kNone = {};
    Floats px;
    for (int i = 0; i < pixels; i++) px[i] = from_x + float(i);
    const Floats along = px * ux + from_y * uy, aside = from_y * ux - px * uy;
    // How far a pixel lies before the start, as a negative number, or past the end; 0 alongside
    // the piece. Taking it off `along` gives the nearest point of the middle line, which makes the
    // ends round.
    const Floats beyond = along < 0 ? along : along > length ? along - length : kNone;
    // To the middle of the line.
    const Floats to_x = aside * uy - beyond * ux, to_y = -aside * ux - beyond * uy;
    Floats away;
    for (int i = 0; i < pixels; i++) away[i] = std::sqrt(to_x[i] * to_x[i] + to_y[i] * to_y[i]);
    const Floats wide = half + widening * (along - beyond);
    Floats cover;
    if (fading > 0) {
        // Falls evenly from the peak in the middle to 0 at the edge: with a peak of 240 and a half
        // width of 4, a pixel 1 away gets 180.
        cover = (1 - away / wide) * fading;
    } else {
        // Past a flat end only the distance across counts, or the round end would show before the
        // cut below makes it straight.
        if (flat_a) away = along < 0 ? (aside < 0 ? -aside : aside) : away;
        if (flat_b) away = along > length ? (aside < 0 ? -aside : aside) : away;
        // An edge passing through a pixel covers it in part: with a half width of 1.5, a distance
        // of 1 is full, 1.75 is a quarter and 2 is nothing.
        cover = wide + 0.5f - away;
        cover = cover < 1 ? cover : 1;
        auto cut = [&](const Floats& inside) { cover *= inside < 0 ? kNone : inside < 1 ? inside : 1; };
        if (flat_a) cut(along + 0.5f);
        if (flat_b) cut(length - along + 0.5f);
        cover *= kFull;
    }
    cover = cover > 0 ? cover : kNone;
    // Of the four quarters of a turn, each has 64 directions.
    const Floats sum = (to_x < 0 ? -to_x : to_x) + (to_y < 0 ? -to_y : to_y) + 1e-6f;
    // Stands in for an angle without trigonometry. A pixel left of the middle gets 0, one above it
    // about 64 and one to the right 128; negative values wrap round at 256. The tiny amount in the
    // sum avoids 0 / 0 on the middle line itself.
    const Floats turn = to_y / sum * 64, whole = to_x < 0 ? 128 - turn : turn;
    const Ints ink = __builtin_convertvector(cover + 0.5f, Ints),
               direction = __builtin_convertvector(whole, Ints);
    // Fading lines carry no direction, so comparing their words compares cover alone.
    const Ints words = ink << 8 | (fading > 0 ? Ints{} : direction & 255);
    // A pixel without ink must be a zero word, direction included, because PutRow takes any other
    // word for ink.
    return __builtin_convertvector(ink > 0 ? words : Ints{}, typename Wide<pixels>::Shorts);
}

template <int pixels>
[[gnu::always_inline]] inline void StrokeMask::Placed::RowBy(int row, int left, int count,
                                                             uint16_t* words) const {
    constexpr Lanes kOrder = {0, 1, 2, 3, 4, 5, 6, 7};
    const Placed own = *this;  // which no word changes
    for (int i = 0; i < count; i += kStep) {
        const float x = float(left + i) - own.x, y = float(row) - own.y;
        Lanes all;
        if constexpr (pixels == kStep)
            all = own.Words<pixels>(x, y);
        else
            all = __builtin_shufflevector(own.Words<pixels>(x, y),
                                          own.Words<pixels>(float(left + i + pixels) - own.x, y), 0, 1, 2, 3,
                                          4, 5, 6, 7);
        // Clears what lies past the count: with 10 pixels, the second step keeps two. The buffer
        // still has to hold whole steps.
        all &= (Lanes)(kOrder < uint16_t(count - i));
        std::memcpy(words + i, &all, sizeof all);
    }
}

#ifdef __x86_64__
// May only be called where kEightAtOnce is true, as Row sees to.
void StrokeMask::Placed::RowByEight(int row, int left, int count, uint16_t* words) const {
    RowBy<8>(row, left, count, words);
}
#endif

void StrokeMask::Placed::Row(int row, int left, int count, uint16_t* words) const {
#ifdef __x86_64__
    if (kEightAtOnce) return RowByEight(row, left, count, words);
#endif
    RowBy<4>(row, left, count, words);
}

// The short pieces of which most lines consist, drawn once for each width.
struct StrokeMask::Stamps {
    static constexpr int kLongest = 16;  // pixels down, and to each side
    static constexpr int kColumns = 2 * kLongest + 1;
    struct Row {
        int x, y, steps;  // from the piece's start
        // An offset and not a pointer, because `words` moves when it grows.
        size_t words;
        int first = 0, last = 0;  // with ink
    };
    struct Stamp {
        std::vector<Row> rows;
        int left = 0, right = 0;  // what it may write
    };

    Stamps(int width, int peak) : half(float(width) / 2), shift(width % 2 ? 0 : -0.5), fading(peak) {}
    const Stamp& Of(int dx, int dy) {
        // There are 33 columns to a row of the table: (-16, 0) is entry 0 and (16, 16) is entry
        // 560, the last.
        Stamp& stamp = stamps[size_t(dy * kColumns + dx + kLongest)];
        if (!stamp.rows.empty()) return stamp;
        // The piece is drawn well inside a square, away from its edges, and the start is taken off
        // again so that the rows are relative to it.
        constexpr int kStart = 2 * kWidestStamp;
        const double at = kStart + shift;
        const Placed piece({at, at, at + dx, at + dy, half, half}, float(fading));
        piece.EachRow(2 * kStart, 2 * kStart, [&](int row, int left, int right) {
            const int steps = (right - left) / kStep + 1;
            stamp.rows.push_back({left - kStart, row - kStart, steps, words.size()});
            words.resize(words.size() + size_t(steps * kStep));
            Row& made = stamp.rows.back();
            piece.Row(row, left, steps * kStep, &words[made.words]);
            // A row without ink keeps `first` past `last`, so Touch marks nothing for it.
            made.first = steps * kStep;
            for (int i = 0; i < steps * kStep; i++)
                if (words[made.words + size_t(i)]) made.first = std::min(made.first, i), made.last = i;
            stamp.left = std::min(stamp.left, left - kStart);
            stamp.right = std::max(stamp.right, left - kStart + steps * kStep);
        });
        return stamp;
    }

    float half;
    double shift;
    int fading;
    std::array<Stamp, (kLongest + 1) * kColumns> stamps;
    std::vector<uint16_t> words;
};

namespace {

// Lines of an even width run between the pixels.
double Shift(int width) { return width % 2 ? 0 : -0.5; }

StrokeMask::Piece Between(const TPointIG& a, const TPointIG& b, int width, uint32_t colour = 0) {
    const double shift = Shift(width);
    const float half = float(width) / 2;
    return {a.x + shift, a.y + shift, b.x + shift, b.y + shift, half, half, false, false, colour};
}

}  // namespace

// Defined here, where Stamps is complete, as the pointers to it need that to delete it.
StrokeMask::StrokeMask() = default;
StrokeMask::~StrokeMask() = default;

StrokeMask& StrokeMask::OfThread() {
    // Each thread has its own mask, so no locking is needed, and its buffers and stamps serve one
    // line after another. A line has to be painted before the same thread begins the next.
    static thread_local StrokeMask mask;
    return mask;
}

// Nothing is cleared here. New room comes zeroed, and Paint zeroes what was used, so the mask is
// empty even if the area has another shape than the last one.
void StrokeMask::Begin(uint32_t* pixels, int64_t stride, const TRectIG& area, int fading, bool many_colours) {
    area_ = area;
    pixels_ = pixels + area.top * stride + area.left, pixel_stride_ = stride;
    fading_ = fading, many_colours_ = many_colours;
    width_ = std::max(area.Ancho(), 0), height_ = std::max(area.Alto(), 0);
    // A step that begins at the last pixel must stay within its row: a width of 10 gives 24, and a
    // step from 9 ends before 17. As a multiple of 4 it also keeps groups from spanning two rows.
    stride_ = (width_ / kStep + 2) * kStep;  // steps may begin at any pixel
    const size_t room = size_t(stride_) * size_t(height_);
    if (cover_.size() < room)
        cover_.resize(room), touched_.resize(room / kGroup), groups_.resize(room / kGroup + kAhead + 1);
    if (many_colours && colours_.size() < room) colours_.resize(room);
    group_count_ = 0;
}

// Adds a piece's words to a row from this pixel on. `colours`: of the pixels, or null.
[[gnu::always_inline]] inline void StrokeMask::PutRow(uint16_t* cover, uint32_t* colours,
                                                      const uint16_t* words, int steps, Mix mix,
                                                      uint32_t colour) {
    for (; steps > 0; steps--, cover += kStep, words += kStep) {
        const Lanes own = Load<Lanes>(words), old = Load<Lanes>(cover);
        const Lanes both = (Lanes)((own != 0) & (old != 0));
        // Right wherever only one of the two has ink; the pixels where both have some are settled
        // below.
        Lanes all = own | old;
        if (mix == Mix::Cut) {
            // Cutting leaves at most what the cut doesn't cover: a full pixel under a cut of 100
            // keeps 155. The old direction stays.
            const Lanes rest = kFull - (own >> 8), there = old >> 8;
            all = (there < rest ? there : rest) << 8 | (old & 255);
        } else if (Any(both)) {
            all = both ? (mix == Mix::Larger ? (own > old ? own : old) : Join(own, old)) : all;
        }
        std::memcpy(cover, &all, sizeof all);
        if (!colours) continue;
        for (int k = 0; k < kStep; k++)
            if (own[k] > old[k] || own[k] >= 0x8000) colours[k] = colour;
        colours += kStep;
    }
}

// Remembers the groups of pixels from here to there, in the mask.
inline void StrokeMask::Touch(int row, int64_t first, int64_t last) {
    uint8_t* const touched = touched_.data();
    Group* const groups = groups_.data();
    // Turns a place in the mask into one in the picture. With strides of 24 and 100, row 2 and
    // column 8 are 56 in the mask, and adding 2 * 76 gives 208.
    const int64_t shift = row * (pixel_stride_ - stride_);
    size_t count = group_count_;
    const size_t end = size_t(last) / kGroup;
    for (size_t i = size_t(first) / kGroup; i <= end; i++) {
        groups[count] = {uint32_t(i), int32_t(int64_t(i) * kGroup + shift)};
        // The entry is written in any case and counted only if it is new, which saves a branch;
        // the next one overwrites it otherwise.
        count += !touched[i];
        touched[i] = 1;
    }
    group_count_ = count;
}

// False: it is too long for a stamp, or reaches over the edge.
bool StrokeMask::PutStamp(TPointIG a, TPointIG b, int width, uint32_t colour) {
    constexpr int kLongest = Stamps::kLongest;
    if (width > kWidestStamp || a.x < 0 || a.y < 0 || a.x >= width_ || a.y >= height_) return false;
    // The ends may be exchanged because the width is the same at both.
    if (b.y < a.y) std::swap(a, b);
    const int64_t dx = int64_t{b.x} - a.x, dy = int64_t{b.y} - a.y;
    if (dy > kLongest || std::abs(dx) > kLongest) return false;
    // Solid and fading lines of one width have separate places, so that they don't displace each
    // other. Another peak does replace the fading stamps.
    std::unique_ptr<Stamps>& stamps = stamps_[size_t(2 * width + (fading_ > 0))];
    if (!stamps || stamps->fading != fading_) stamps = std::make_unique<Stamps>(width, fading_);
    const Stamps::Stamp& stamp = stamps->Of(int(dx), int(dy));
    const int top = a.y + stamp.rows.front().y, bottom = a.y + stamp.rows.back().y;
    // Stamps are copied in whole steps without clipping, so all they may write has to lie inside.
    // Otherwise Add works the piece out, which clips.
    if (a.x + stamp.left < 0 || a.x + stamp.right > width_ || top < 0 || bottom >= height_) return false;
    uint16_t* const cover = cover_.data();
    uint32_t* const colours = many_colours_ ? colours_.data() : nullptr;
    const uint16_t* const words = stamps->words.data();
    const Mix mix = fading_ > 0 ? Mix::Larger : Mix::Join;
    const int64_t start = int64_t{a.y} * stride_ + a.x, stride = stride_;
    for (const Stamps::Row& row : stamp.rows) {
        const int64_t at = start + row.y * stride + row.x;
        Touch(a.y + row.y, at + row.first, at + row.last);
        PutRow(cover + at, colours ? colours + at : nullptr, words + row.words, row.steps, mix, colour);
    }
    return true;
}

// Points are in the picture's coordinates; stamps want them relative to the area.
void StrokeMask::Add(const TPointIG& a, const TPointIG& b, int width, uint32_t colour) {
    const TPointIG corner(area_.left, area_.top);
    if (PutStamp(a - corner, b - corner, width, colour)) return;
    Add(Between(a, b, width, colour));
}

// Finds which part of a line lies in the area widened by the margin, as shares of its length. From
// x = 0 to 100, with an area from 20 to 60 and a margin of 5, `from` is 0.15 and `to` 0.65. When
// it gives false, the two are of no use.
bool StrokeMask::Seen(double ax, double ay, double bx, double by, double margin, double& from,
                      double& to) const {
    from = 0, to = 1;
    auto cut = [&](double start, double change, double least, double most) {
        // A line parallel to these borders lies between them wholly or not at all, and would
        // divide by 0.
        if (change == 0) return start >= least && start <= most;
        const double a = (least - start) / change, b = (most - start) / change;
        from = std::max(from, std::min(a, b)), to = std::min(to, std::max(a, b));
        return from <= to;
    };
    return cut(ax, bx - ax, area_.left - margin, area_.right + margin) &&
           cut(ay, by - ay, area_.top - margin, area_.bottom + margin);
}

template <class Change>
void StrokeMask::PutPiece(const Piece& piece, Mix mix, uint32_t* colours, Change change) {
    constexpr double kRim = 2;  // its ends stay out of sight, too
    double from, to;
    if (!Seen(piece.ax, piece.ay, piece.bx, piece.by, std::max(piece.half_a, piece.half_b) + kRim, from, to))
        return;
    const double dx = piece.bx - piece.ax, dy = piece.by - piece.ay;
    auto half = [&](double at) { return float(piece.half_a + (piece.half_b - piece.half_a) * at); };
    // Only the visible part is passed on, which keeps the numbers small enough for floats. The
    // half widths are taken at the new ends, and an end that was cut off is never flat.
    const Piece p{piece.ax + dx * from - area_.left,
                  piece.ay + dy * from - area_.top,
                  piece.ax + dx * to - area_.left,
                  piece.ay + dy * to - area_.top,
                  half(from),
                  half(to),
                  piece.flat_a && from == 0,
                  piece.flat_b && to == 1};
    const Placed placed(p, float(fading_));
    placed.EachRow(width_, height_, [&](int row, int left, int right) {
        constexpr int kSome = 16 * kStep;
        uint16_t words[kSome];
        for (; left <= right; left += kSome) {
            const int count = std::min(right - left + 1, kSome);
            placed.Row(row, left, count, words);
            // The words can still be altered here, before they reach the mask; pictures put their
            // ink in this way.
            change(left, row, words, count);
            const size_t at = size_t(row) * size_t(stride_) + size_t(left);
            Touch(row, int64_t(at), int64_t(at) + count - 1);
            PutRow(&cover_[at], colours ? colours + at : nullptr, words, (count - 1) / kStep + 1, mix,
                   piece.colour);
        }
    });
}

void StrokeMask::Add(const Piece& piece) {
    // Fading pieces keep the larger cover, as without directions Join could not tell a joint from
    // a crossing.
    PutPiece(piece, fading_ > 0 ? Mix::Larger : Mix::Join, many_colours_ ? colours_.data() : nullptr,
             [](int, int, uint16_t*, int) {});
}

void StrokeMask::Cut(const TPointIG& a, const TPointIG& b, int width) {
    PutPiece(Between(a, b, width), Mix::Cut, nullptr, [](int, int, uint16_t*, int) {});
}

void StrokeMask::Add(const TPointIG* before, const TPointIG& a, const TPointIG& b, int width,
                     const LinePicture& picture, double start, uint32_t colour) {
    constexpr int kSamples = 3;  // across a pixel, in both directions
    const double ax = a.x + Shift(width), ay = a.y + Shift(width);
    const double dx = double(b.x) - a.x, dy = double(b.y) - a.y, length = std::sqrt(dx * dx + dy * dy);
    if (!(length > 0)) return;
    // The picture's height is fitted to the line's width: 16 rows on a width of 8 give 2 picture
    // pixels for each pixel.
    const double ux = dx / length, uy = dy / length, scale = double(picture.height) / width;
    const double from_x = before ? double(a.x) - before->x : 0, from_y = before ? double(a.y) - before->y : 0;
    auto ink = [&](double along, double aside, uint32_t& tint) {
        uint32_t sum = 0, channels[3] = {};
        for (int i = 0; i < kSamples * kSamples; i++) {
            const double x = double(i % kSamples + 0.5) / kSamples - 0.5,
                         y = double(i / kSamples + 0.5) / kSamples - 0.5;
            // The picture repeats along the line. A sample just before the start can come out
            // negative, which the clamp below catches.
            const double u = std::fmod((start + along + x * ux + y * uy) * scale, picture.width);
            const double v = (aside + y * ux - x * uy + width / 2.0) * scale;
            const int column = std::clamp(int(u), 0, picture.width - 1),
                      row = std::clamp(int(v), 0, picture.height - 1);
            const uint32_t pixel = picture.pixels[size_t(row) * size_t(picture.width) + size_t(column)];
            sum += pixel >> 24;
            // Colours are weighted by their alpha, so that clear parts of the picture don't tint
            // the edges.
            for (int k = 0; k < 3; k++) channels[k] += (pixel >> 8 * k & 255) * (pixel >> 24);
        }
        if (!picture.tinted && sum)
            tint = channels[2] / sum << 16 | channels[1] / sum << 8 | channels[0] / sum;
        return sum / (kSamples * kSamples);
    };
    PutPiece(Between(a, b, width), Mix::Larger, nullptr, [&](int left, int row, uint16_t* words, int count) {
        const double y = row + area_.top - ay;
        for (int i = 0; i < count; i++) {
            if (!words[i]) continue;
            const double x = left + i + area_.left - ax, along = x * ux + y * uy;
            // Each pixel belongs to one piece. What lies outside a bend is the later one's.
            const bool own = along < 0 ? before && x * from_x + y * from_y > 0 : along <= length;
            uint32_t tint = colour;
            const uint32_t cover =
                own ? (words[i] >> 8) * ink(std::max(along, 0.0), y * ux - x * uy, tint) / kFull : 0;
            words[i] = uint16_t(cover << 8 | (cover ? words[i] & 255 : 0));
            const size_t at = size_t(row) * size_t(stride_) + size_t(left + i);
            // Has to compare with the mask before PutRow changes it. PutRow gets no colours here,
            // since they differ from pixel to pixel.
            if (many_colours_ && words[i] > cover_[at]) colours_[at] = tint;
        }
    });
}

// Four pixels, in the share that the mask has of them.
[[gnu::always_inline]] static inline void Blend(uint32_t* pixels, Shorts cover, const Ints& ink,
                                                uint16_t strength) {
    typedef uint16_t Channels __attribute__((vector_size(16)));
    const Ints share = __builtin_convertvector(cover >> 8, Ints);
    // Each share is doubled into two 16-bit halves, as two channels of a pixel are worked out
    // together.
    Channels part = (Channels)(share | share << 16);
    // Turns 255 into 256, so that full cover gives exactly the ink and no cover leaves the pixel
    // exactly as it was.
    part += part >> 7;
    // A strength of 256 is skipped not just for speed: 256 * 256 would overflow 16 bits to 0.
    if (strength < 256) part = part * strength >> 8;
    const Ints old = Load<Ints>(pixels);
    const Channels rest = 256 - part;
    // The two weights add up to 256, so the sum is at most 255 * 256 and fits.
    const Channels even = ((Channels)(old & 0xff00ff) * rest + (Channels)(ink & 0xff00ff) * part) >> 8;
    const Channels odd =
        ((Channels)(old >> 8 & 0xff00ff) * rest + (Channels)(ink >> 8 & 0xff00ff) * part) >> 8;
    const Ints all = (Ints)even | (Ints)odd << 8;
    std::memcpy(pixels, &all, sizeof all);
}

void StrokeMask::Paint(uint32_t colour, int opacity) {
    const Ints plain = Ints{} + int(colour);
    // From 0 to 256, so that an opacity of 255 becomes 256 and Blend leaves the cover as it is.
    const auto strength = uint16_t(opacity + (opacity > 128));
    const int64_t end = (height_ - 1) * pixel_stride_ + width_;  // of the pixels
    uint16_t* const covers = cover_.data();
    uint8_t* const touched = touched_.data();
    const uint32_t* const inks = many_colours_ ? colours_.data() : nullptr;
    for (const Group& group : std::span(groups_.data(), group_count_)) {
        __builtin_prefetch(pixels_ + (&group)[kAhead].pixel, 1);
        const size_t at = size_t(group.index) * kGroup;
        const Shorts cover = Load<Shorts>(covers + at);
        // Emptied while it is painted, together with the touched mark; Begin relies on this.
        std::memset(covers + at, 0, sizeof cover);
        touched[group.index] = 0;
        const Ints ink = inks ? Load<Ints>(inks + at) : plain;
        uint32_t* const out = pixels_ + group.pixel;
        // In other rows a group may run past the right edge, where it has no cover and writes the
        // same pixels back. In the last row that could be past the end of the picture.
        if (group.pixel + kGroup <= end) {
            Blend(out, cover, ink, strength);
            continue;
        }
        uint32_t last[kGroup] = {};
        // Only the pixels before the end are copied in and out: with a width of 10, the last group
        // begins at 8 and takes two.
        std::copy(out, pixels_ + end, last);
        Blend(last, cover, ink, strength);
        std::copy(last, last + (end - group.pixel), out);
    }
    group_count_ = 0;
}
