/*
 * Packs blocks of 16-bit heights into a compact bit stream and restores them. Each row is stored
 * as its first height, then as segments of differences from a predicted height, all fields of a
 * segment having the same width. Comprime limits the heights, plans a Coding by rows and, for a
 * square block, another by columns, and writes the one with fewer bytes. DecodificaDEM9 reads the
 * fields in the same order and repeats the predictions from heights already restored, so writer
 * and reader must agree on every width, rounding and special case.
 */
#include "dem3d/gridfiles/Dem9.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "drawing/bitmaps/TDibIG.h"

namespace {

// These numbers go into the stream, as do those of Predictor, so changing one makes existing data
// unreadable.
enum Kind { KIND_Zeros = 0, KIND_Rows = 1, KIND_Transposed = 2 };
// The first two need only the row itself, the last two the row above; the limits in BestSegment
// and ReadSegment rely on this order.
enum Predictor { FROM_Left = 0, FROM_Slope = 1, FROM_LeftAndUp = 2, FROM_Up = 3 };

constexpr int kKindBits = 2, kFirstWidthBits = 5, kSplitBits = 3, kPredictorBits = 3, kWidthCodeBits = 4;
constexpr int kPlainBits = 16;  // a field so wide holds the height itself
constexpr int kMostSplit = 3, kLeastSplitWidth = 64, kSegmentCost = 8, kLimit = 9999;

// Fields go from the lowest bit up.
class BitWriter {
public:
    explicit BitWriter(uint8_t* out) : out_(out) {}  // with room for 8 bytes more than are written

    // Takes at most 16 bits here, on top of up to 7 left over. With 5 pending, 16 more make 21:
    // two bytes are finished and 5 bits stay. Eight bytes are stored each time, hence the spare
    // room; the next call overwrites the unfinished part.
    void Put(int value, int bits) {
        pending_ |= uint64_t(uint32_t(value) & ((1u << bits) - 1)) << count_;
        count_ += bits;
        std::memcpy(out_, &pending_, sizeof pending_);
        out_ += count_ >> 3;
        pending_ >>= count_ & ~7;
        count_ &= 7;
    }

private:
    uint8_t* out_;
    uint64_t pending_ = 0;
    int count_ = 0;
};

class BitReader {
public:
    explicit BitReader(std::span<const uint8_t> bytes) : bytes_(bytes) {}

    // Also false for 0 bits once the position has passed the end, which is how a stream cut off
    // within a segment's header is noticed.
    bool Holds(int64_t bits) const { return position_ + uint64_t(bits) <= 8 * bytes_.size(); }
    int Unsigned(int bits) { return int(Next(bits) & ((1u << bits) - 1)); }
    // Moves the field to the top of the word and back to spread its sign: the 4 bits 1011 give -5.
    // Zero is apart because a shift by 32 is undefined.
    int Signed(int bits) { return bits ? int32_t(Next(bits) << (32 - bits)) >> (32 - bits) : 0; }

private:
    uint32_t Next(int bits) {  // zeros behind the end
        const size_t byte = position_ >> 3;
        uint32_t word = 0;
        // After the shift by up to 7 bits, at least 25 of the 32 remain, enough for the widest
        // field of 16.
        if (byte + sizeof word <= bytes_.size()) [[likely]]
            std::memcpy(&word, bytes_.data() + byte, sizeof word);
        else if (byte < bytes_.size())
            std::memcpy(&word, bytes_.data() + byte, bytes_.size() - byte);
        word >>= position_ & 7;
        position_ += uint64_t(bits);
        return word;
    }

    std::span<const uint8_t> bytes_;
    uint64_t position_ = 0;
};

// ---- Packing

int SignedBits(unsigned magnitude) { return magnitude ? int(std::bit_width(magnitude)) + 1 : 0; }

// The magnitudes that each predictor leaves over a stretch, OR-ed: only their highest bit matters.
struct Misses {
    // Indexed by Predictor. An OR has the bit width of its largest member: 5 | 6 is 7, still three
    // bits, or four with the sign.
    unsigned of[4] = {};
};

struct Segment {
    uint8_t predictor = FROM_Left, bits = 0;
};

struct RowPlan {
    // The row has 1 << split segments of equal length.
    int split = 0;
    Segment segments[1 << kMostSplit];
};

// Column 0 is left out, as it is stored apart. Column 1 has no slope yet and is predicted from
// column 0 alone, just as WriteSegment and ReadSegment do.
Misses MissesOf(const int16_t* row, const int16_t* up, int from, int to) {
    unsigned left = 0, slope = 0, both = 0, above = 0;
    if (from == 0) {
        if (to < 2) return {};
        left = slope = unsigned(std::abs(row[1] - row[0]));
        both = unsigned(std::abs(row[1] - ((up[1] + row[0]) >> 1)));
        above = unsigned(std::abs(row[1] - up[1]));
        from = 2;
    }
    for (int c = from; c < to; c++) {
        left |= unsigned(std::abs(row[c] - row[c - 1]));
        slope |= unsigned(std::abs(row[c] + row[c - 2] - 2 * row[c - 1]));
        both |= unsigned(std::abs(row[c] - ((up[c] + row[c - 1]) >> 1)));
        above |= unsigned(std::abs(row[c] - up[c]));
    }
    return {{left, slope, both, above}};
}

// In the first row `up` is the row itself, so FROM_Up would seem to cost nothing; the limit keeps
// out both predictors that use it. On a tie the lower number wins.
Segment BestSegment(const Misses& misses, bool firstRow) {
    Segment best{FROM_Left, uint8_t(SignedBits(misses.of[FROM_Left]))};
    for (int predictor = FROM_Slope; predictor <= (firstRow ? FROM_Slope : FROM_Up); predictor++)
        if (const int bits = SignedBits(misses.of[predictor]); bits < best.bits)
            best = {uint8_t(predictor), uint8_t(bits)};
    return best;
}

// One coding of a rectangle of heights that lie side by side: first planned, then written if it is the
// smaller.
class Coding {
public:
    Coding(const int16_t* heights, int width, int rows)
        : heights_(heights), width_(width), plans_(size_t(rows)) {
        // The first column is coded downwards, with one width for the whole block. Heights 100,
        // 103, 98 give steps 3 and 5, whose OR is 7, so 4 bits each.
        unsigned steps = 0;
        for (int r = 1; r < rows; r++) steps |= unsigned(std::abs(Row(r)[0] - Row(r - 1)[0]));
        firstBits_ = SignedBits(steps);
        // PlanRow adds to this sum, so it must be set before. The first row's 16 bits are counted
        // here, and the other rows' first fields.
        bits = kKindBits + kFirstWidthBits + kPlainBits + int64_t{rows - 1} * firstBits_;
        for (int r = 0; r < rows; r++) PlanRow(r);
    }

    // `bits` is the exact length, so the buffer is sized once, with 8 bytes more for BitWriter,
    // which are cut off at the end.
    void CodificaDEM9(Kind kind, std::vector<uint8_t>& output) const {
        const size_t size = size_t((bits + 7) / 8);
        output.resize(size + sizeof(uint64_t));
        BitWriter out(output.data());
        out.Put(kind, kKindBits);
        out.Put(firstBits_, kFirstWidthBits);
        for (int r = 0; const RowPlan& plan : plans_) {
            const int16_t *row = Row(r), *up = Row(std::max(r - 1, 0));
            out.Put(plan.split, kSplitBits);
            // ReadRow makes the same choice: the first row has nothing above it, and 16 bits hold
            // the height instead of a step.
            const bool plain = r++ == 0 || firstBits_ == kPlainBits;
            plain ? out.Put(row[0], kPlainBits) : out.Put(row[0] - up[0], firstBits_);
            const int length = width_ >> plan.split;
            for (int i = 0; i < 1 << plan.split; i++)
                WriteSegment(out, plan.segments[i], row, up, std::max(i * length, 1), (i + 1) * length);
        }
        output.resize(size);
    }

    int64_t bits;

private:
    const int16_t* Row(int r) const { return heights_ + int64_t{r} * width_; }

    // From the finest split up: a segment's misses are those of its two halves.
    void PlanRow(int r) {
        // Only a power of two from 64 up is split, so that the segments cover the row exactly and
        // have at least 8 columns.
        const int finest =
            width_ >= kLeastSplitWidth && std::has_single_bit(unsigned(width_)) ? kMostSplit : 0;
        Misses misses[1 << kMostSplit];
        for (int i = 0, length = width_ >> finest; i < 1 << finest; i++)
            misses[i] = MissesOf(Row(r), Row(std::max(r - 1, 0)), i * length, (i + 1) * length);

        int64_t leastCost = INT64_MAX, leastBits = 0;
        for (int split = finest; split >= 0; split--) {
            RowPlan plan{split, {}};
            const int length = width_ >> split;
            int64_t cost = 0, used = kSplitBits;
            for (int i = 0; i < 1 << split; i++) {
                // `cost` charges each segment one field and one bit more than `used`, which counts
                // what is really written. So a finer split must save more than its bare headers.
                const int64_t width = (plan.segments[i] = BestSegment(misses[i], r == 0)).bits;
                cost += width * (length + (i > 0)) + kSegmentCost;
                used += width * (length - (i == 0)) + kPredictorBits + kWidthCodeBits;
            }
            // Coarser splits come later, so on equal cost the one with fewer segments stays.
            if (cost <= leastCost) leastCost = cost, leastBits = used, plans_[size_t(r)] = plan;
            // Merging in place works because entry i is written only after its sources 2i and 2i +
            // 1 have been read.
            for (int i = 0; i < (1 << split) / 2; i++)
                for (int p = 0; p < 4; p++) misses[i].of[p] = misses[2 * i].of[p] | misses[2 * i + 1].of[p];
        }
        bits += leastBits;
    }

    static void WriteSegment(BitWriter& out, Segment segment, const int16_t* row, const int16_t* up, int from,
                             int to) {
        const int width = segment.bits;
        out.Put(segment.predictor, kPredictorBits);
        // SignedBits never gives 1, so code 0 is free to mean width 0, and codes 1 to 15 stand for
        // widths 2 to 16.
        out.Put(std::max(width - 1, 0), kWidthCodeBits);
        const auto fields = [&](auto predict) {
            for (int c = from; c < to; c++) out.Put(row[c] - predict(c), width);
        };
        // Every height was predicted exactly, so the 7 header bits are the whole segment.
        if (width == 0) return;
        if (width == kPlainBits) return fields([](int) { return 0; });
        switch (segment.predictor) {
            case FROM_Left:
                return fields([&](int c) { return row[c - 1]; });
            case FROM_Slope:
                return fields([&](int c) { return c < 2 ? row[0] : 2 * row[c - 1] - row[c - 2]; });
            case FROM_LeftAndUp:
                // The shift rounds down, for negative sums too: -3 >> 1 is -2. The reader must
                // round alike, or the errors would add up along the row.
                return fields([&](int c) { return (up[c] + row[c - 1]) >> 1; });
            default:
                return fields([&](int c) { return up[c]; });
        }
    }

    const int16_t* heights_;
    int width_, firstBits_;
    std::vector<RowPlan> plans_;
};

// Visits only the places below the diagonal; going over all would swap each pair back. `stride` is
// in samples.
void Transpose(int16_t* heights, int side, int stride) {
    for (int64_t r = 0; r < side; r++)
        for (int64_t c = 0; c < r; c++) std::swap(heights[r * stride + c], heights[c * stride + r]);
}

// ---- Unpacking

// `up` is null in the first row.
bool ReadSegment(BitReader& in, int16_t* row, const int16_t* up, int from, int to) {
    const int predictor = in.Unsigned(kPredictorBits), code = in.Unsigned(kWidthCodeBits),
              width = code ? code + 1 : 0;
    // Refuses predictors that need a missing row above, and checks the whole segment at once, so
    // the loop below need not check each field.
    if (predictor > (up ? FROM_Up : FROM_Slope) || !in.Holds(int64_t{width} * std::max(to - from, 0)))
        return false;
    if (from >= to) return true;

    int left = row[from - 1], slope = from < 2 ? 0 : left - row[from - 2];
    const auto fields = [&](auto predict) {
        BitReader local = in;
        for (int c = from; c < to; c++) {
            const int height = row[c] = int16_t(predict(c) + local.Signed(width));
            // The slope becomes the new height less the old `left`, which is replaced in the same
            // step: after 10, a height of 13 leaves slope 3 and left 13.
            slope = height - std::exchange(left, height);
        }
        in = local;
        return true;
    };
    // Comprime pairs this width only with FROM_Left, since another predictor must need fewer bits
    // to be chosen; the field is then the height itself.
    if (width == kPlainBits) return fields([&](int) { return predictor == FROM_Slope ? slope : 0; });
    switch (predictor) {
        case FROM_Left:
            return fields([&](int) { return left; });
        case FROM_Slope:
            return fields([&](int) { return left + slope; });
        case FROM_LeftAndUp:
            return fields([&](int c) { return (up[c] + left) >> 1; });
        default:
            return fields([&](int c) { return up[c]; });
    }
}

bool ReadRow(BitReader& in, int16_t* row, const int16_t* up, int width, int firstBits) {
    const int split = in.Unsigned(kSplitBits);
    if (split > kMostSplit) return false;
    row[0] = int16_t(!up || firstBits == kPlainBits ? in.Signed(kPlainBits) : up[0] + in.Signed(firstBits));
    const int length = width >> split;
    for (int i = 0; i < 1 << split; i++)
        if (!ReadSegment(in, row, up, std::max(i * length, 1), (i + 1) * length)) return false;
    return true;
}

bool HoldsHeights(const TDibIG& tile) { return tile.GetBits() && tile.Bits_Per_Pixel() == 16; }

}  // namespace

// Heights beyond 9999 either way are lost: 12000 comes back as 9999. The limit keeps a difference
// within 19998, which fits 16 bits with its sign. Holes of -9999 survive.
bool TDem9Compresor::Comprime(int width, int rows, int stride, const int16_t* heights) {
    std::vector<int16_t> clamped(size_t(width) * size_t(rows));
    for (int64_t r = 0; r < rows; r++)
        std::transform(heights + r * stride, heights + r * stride + width, clamped.data() + r * width,
                       [](int16_t height) { return std::clamp<int16_t>(height, -kLimit, kLimit); });
    // An empty block ends here too, so Coding gets at least one row.
    if (std::ranges::all_of(clamped, [](int height) { return height == 0; })) {
        output = {KIND_Zeros};
        return true;
    }

    const Coding byRows(clamped.data(), width, rows);
    // Only a square can be turned within its own space by the reader. Sizes are compared in whole
    // bytes, and a tie goes to the rows, which need no turning back.
    if (width == rows) {
        std::vector<int16_t> turned = clamped;
        Transpose(turned.data(), width, width);
        if (const Coding byColumns(turned.data(), width, rows);
            (byColumns.bits + 7) / 8 < (byRows.bits + 7) / 8) {
            byColumns.CodificaDEM9(KIND_Transposed, output);
            return true;
        }
    }
    byRows.CodificaDEM9(KIND_Rows, output);
    return true;
}

bool TDem9Compresor::Comprime(const TDibIG& tile) {
    return HoldsHeights(tile) && Comprime(tile.Width(), std::abs(tile.Height()), tile.LineSizeBytes() / 2,
                                          reinterpret_cast<const int16_t*>(tile.GetBits()));
}

// `heights` needs room for rows * stride samples. After DEM9_Damaged it may hold some rows already
// decoded.
int DecodificaDEM9(std::span<const uint8_t> stream, int width, int rows, int stride, int16_t* heights) {
    // The tile overload passes Height() as it is, which may be negative.
    rows = std::abs(rows);
    if (stream.empty() || width < 1 || stride < width) return DEM9_Damaged;
    BitReader in(stream);
    const int kind = in.Unsigned(kKindBits);
    if (kind == KIND_Zeros) {
        // Fills the padding between `width` and `stride` as well.
        std::fill_n(heights, int64_t{rows} * stride, 0);
        return DEM9_Decoded;
    }
    const int firstBits = in.Unsigned(kFirstWidthBits);
    if (firstBits > kPlainBits || (kind == KIND_Transposed && width != rows)) return DEM9_Damaged;
    for (int64_t r = 0; r < rows; r++)
        if (!ReadRow(in, heights + r * stride, r ? heights + (r - 1) * stride : nullptr, width, firstBits))
            return DEM9_Damaged;
    // Only after the last row, since each row is predicted from the one above as it was coded.
    if (kind == KIND_Transposed) Transpose(heights, width, stride);
    return DEM9_Decoded;
}

// The tile must already have its size and 16-bit storage; its dimensions are not in the stream.
int DecodificaDEM9(std::span<const uint8_t> stream, TDibIG& tile) {
    if (!HoldsHeights(tile)) return DEM9_Damaged;
    return DecodificaDEM9(stream, tile.Width(), tile.Height(), tile.LineSizeBytes() / 2,
                          reinterpret_cast<int16_t*>(tile.GetBits()));
}
