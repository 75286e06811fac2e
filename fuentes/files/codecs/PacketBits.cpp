#include "files/codecs/PacketBits.h"

#include <endian.h>

#include <algorithm>
#include <array>
#include <bit>
#include <climits>
#include <cstring>
#include <stdexcept>

namespace {

constexpr int kMethodBits = 3, kWidthBits = 6, kRunBits = 5, kIndexBits = 4;
constexpr size_t kMaxDistinct = 4096;

enum Method { AllEqual, Plain, Steps, AlmostSmall, Runs, FewValues };

// How many bits a value needs, in two's complement when signed; none for 0.
int WidthOf(uint32_t v, bool sign) {
    if (!sign || v == 0) return std::bit_width(v);
    return std::bit_width(static_cast<int32_t>(v) < 0 ? ~v : v) + 1;
}

int WithSign(uint32_t v, int bits) {
    if (bits == 0 || bits == 32) return static_cast<int>(v);
    uint32_t height = 1u << (bits - 1);
    return static_cast<int>((v ^ height) - height);
}

// The distinct values of a series, up to MAX_DISTINTOS of them.
class DistinctValues {
public:
    explicit DistinctValues(size_t n)
        : table_(std::bit_ceil(2 * std::min(n, kMaxDistinct) + 1)), full_(table_.size()) {}

    void Add(uint32_t v) {
        if (tooMany_) return;
        size_t i = (v * 2654435761u >> 7) & (table_.size() - 1);
        for (; full_[i]; i = (i + 1) & (table_.size() - 1))
            if (table_[i] == v) return;
        if (values.size() == kMaxDistinct) {
            tooMany_ = true;
            return;
        }
        full_[i] = true;
        table_[i] = v;
        values.push_back(v);
    }
    bool Fit() const { return !tooMany_; }

    std::vector<uint32_t> values;

private:
    std::vector<uint32_t> table_;
    std::vector<char> full_;
    bool tooMany_ = false;
};

// What one pass over a series tells: enough for the exact size of every method.
struct Measures {
    int width = 0, firstWidth = 0, stepWidth = 0, smallWidth = 0, runWidth = 0, indexWidth = 0;
    std::vector<uint32_t> distinct;
    std::array<long long, 6> bits;
    Method best;

    Measures(const std::vector<int>& values, bool sign) {
        const long long n = static_cast<long long>(values.size());
        std::array<long long, 33> withWidth{};
        DistinctValues seen(values.size());
        long long runs = 0, run = 0, longest = 0;
        uint32_t previous = 0;
        for (int value : values) {
            uint32_t v = static_cast<uint32_t>(value);
            ++withWidth[WidthOf(v, sign)];
            if (runs == 0 || v != previous) {
                if (runs > 0) stepWidth = std::max(stepWidth, WidthOf(v - previous, true));
                ++runs;
                run = 0;
                seen.Add(v);
            }
            longest = std::max(longest, ++run);
            previous = v;
        }
        firstWidth = WidthOf(static_cast<uint32_t>(values[0]), sign);
        for (int a = 0; a <= 32; ++a)
            if (withWidth[a]) width = a;

        bits.fill(LLONG_MAX);
        if (runs == 1) bits[AllEqual] = kWidthBits + width;
        bits[Plain] = kWidthBits + n * width;
        bits[Steps] = 2 * kWidthBits + firstWidth + (n - 1) * stepWidth;
        long long smallOnes = 0;
        for (int s = 0; s < width; ++s) {
            smallOnes += withWidth[s];
            long long total = 2 * kWidthBits + n + smallOnes * s + (n - smallOnes) * width;
            if (total < bits[AlmostSmall]) bits[AlmostSmall] = total, smallWidth = s;
        }
        runWidth = std::bit_width(static_cast<uint64_t>(longest - 1));
        bits[Runs] = kWidthBits + kRunBits + runs * (width + runWidth);
        if (seen.Fit()) {
            distinct = std::move(seen.values);
            std::sort(distinct.begin(), distinct.end(), [sign](uint32_t a, uint32_t b) {
                return sign ? static_cast<int32_t>(a) < static_cast<int32_t>(b) : a < b;
            });
            const long long d = static_cast<long long>(distinct.size());
            indexWidth = std::bit_width(static_cast<uint64_t>(d - 1));
            bits[FewValues] = kWidthBits + kIndexBits + indexWidth + d * width + n * indexWidth;
        }
        best = static_cast<Method>(std::min_element(bits.begin(), bits.end()) - bits.begin());
    }
};

}  // namespace

void TEncoderPacketBits::InitDynamic(int step) {
    bytes_.assign(std::max(step, 64), 0);
    bits_ = 0;
}

void TEncoderPacketBits::Alloc(int n) { InitDynamic(n + 8); }

void TEncoderPacketBits::Set(uint32_t value, int bits) {
    if (bits <= 0) return;
    size_t byte = static_cast<size_t>(bits_ >> 3);
    if (bytes_.size() < byte + 16) bytes_.resize(std::max(byte + 64, bytes_.size() * 2));
    uint64_t field = value & (~0ull >> (64 - bits)), word;
    std::memcpy(&word, &bytes_[byte], 8);
    word |= htole64(field << (bits_ & 7));
    std::memcpy(&bytes_[byte], &word, 8);
    bits_ += bits;
}

void TEncoderPacketBits::CodificaBits2(int value, int bits, bool) {
    if (bits < 0 || bits > 32) throw std::runtime_error("Error writing packet bits: bad width");
    Set(static_cast<uint32_t>(value), bits);
}

void TEncoderPacketBits::CodificaShort4o20(int value) {
    if (value >= 0 && value <= 7) return Set(value, 4);
    const int width = std::max<int>(8, std::bit_width(static_cast<uint32_t>(value)));
    if (width > 15) throw std::runtime_error("Error writing packet bits: value beyond 15 bits");
    Set(width, 4);
    Set(value, width);
}

void TEncoderPacketBits::Codifica2o24dif(int value, int previous) {
    const long long difference = static_cast<long long>(value) - previous;
    if (difference == 1) return Set(0, 2);
    if (difference == -1) return Set(1, 2);
    if (difference >= -2047 && difference <= 2047) {
        Set(2, 2);
        return Set(static_cast<uint32_t>(difference), 12);
    }
    Set(3, 2);
    Set(value, 24);
}

int TEncoderPacketBits::CalcBitsDelta(int value, bool sign) {
    if (value == 0) return 0;
    uint32_t v = static_cast<uint32_t>(value);
    return std::bit_width(value < 0 ? 0u - v : v) + (sign ? 1 : 0);
}

TEncoderPacketBits& TEncoderPacketBits::operator<<(TSerie& series) {
    const std::vector<int>& values = series.values_;
    const bool sign = series.sign_;
    const int n = static_cast<int>(values.size());
    const long long start = bits_;
    if (n > 0) {
        if (!sign && series.width_ != 32 &&
            std::any_of(values.begin(), values.end(), [](int v) { return v < 0; }))
            throw std::runtime_error("Error, negative value for not signed serie");
        const Measures m(values, sign);
        if (bits_ + m.bits[m.best] + kMethodBits > INT_MAX)
            throw std::runtime_error("Error writing packet bits serial. No algorithm found");

        Set(m.best, kMethodBits);
        switch (m.best) {
            case AllEqual:
                Set(m.width, kWidthBits);
                Set(values[0], m.width);
                break;
            case Plain:
                Set(m.width, kWidthBits);
                for (int v : values) Set(v, m.width);
                break;
            case Steps:
                Set(m.firstWidth, kWidthBits);
                Set(m.stepWidth, kWidthBits);
                Set(values[0], m.firstWidth);
                for (int i = 1; i < n; ++i)
                    Set(static_cast<uint32_t>(values[i]) - static_cast<uint32_t>(values[i - 1]), m.stepWidth);
                break;
            case AlmostSmall:
                Set(m.smallWidth, kWidthBits);
                Set(m.width, kWidthBits);
                for (int v : values) {
                    bool large = WidthOf(v, sign) > m.smallWidth;
                    Set(large, 1);
                    Set(v, large ? m.width : m.smallWidth);
                }
                break;
            case Runs:
                Set(m.width, kWidthBits);
                Set(m.runWidth, kRunBits);
                for (int i = 0, j; i < n; i = j) {
                    for (j = i + 1; j < n && values[j] == values[i];) ++j;
                    Set(values[i], m.width);
                    Set(j - i - 1, m.runWidth);
                }
                break;
            case FewValues:
                Set(m.width, kWidthBits);
                Set(m.indexWidth, kIndexBits);
                Set(static_cast<uint32_t>(m.distinct.size() - 1), m.indexWidth);
                for (uint32_t v : m.distinct) Set(v, m.width);
                for (int value : values) {
                    auto smallest = [sign](uint32_t a, uint32_t b) {
                        return sign ? static_cast<int32_t>(a) < static_cast<int32_t>(b) : a < b;
                    };
                    auto i = std::lower_bound(m.distinct.begin(), m.distinct.end(),
                                              static_cast<uint32_t>(value), smallest);
                    Set(static_cast<uint32_t>(i - m.distinct.begin()), m.indexWidth);
                }
                break;
        }

        TDecoderPacketBits reader(bytes_.data(), TotalSizeBytes());
        reader.pos_ = start;
        TDecoderPacketBits::TSerieRead read{n, sign, {}};
        reader >> read;
        if (reader.Failed() || reader.pos_ != bits_ || read.values != values)
            throw std::runtime_error("Error writing packet bits serial");
    }
    if (series.stats_)
        series.stats_(series.name_.c_str(), series.width_, n, static_cast<int>((bits_ - start + 7) / 8));
    return *this;
}

FileBuffer TEncoderPacketBits::EndDynamic(int& n) {
    n = TotalSizeBytes();
    FileBuffer out(new unsigned char[n + 1]);
    std::copy_n(bytes_.data(), n, out.get());
    out[n] = 0;
    bytes_.clear();
    bits_ = 0;
    return out;
}

TEncoderPacketBits::TSerie::TSerie(int n, int width, bool sign) : width_(width), sign_(sign) {
    values_.reserve(std::clamp(n, 0, 1 << 20));
}

void TEncoderPacketBits::TSerie::SetStats(FuncStats stats, const char* name) {
    stats_ = std::move(stats);
    name_ = name ? name : "";
}

TDecoderPacketBits::TDecoderPacketBits(const void* data, int n)
    : data_(static_cast<const unsigned char*>(data)), total_(data && n > 0 ? n * 8LL : 0) {}

uint32_t TDecoderPacketBits::FetchValue(int bits) {
    if (bits <= 0) return 0;
    if (bits > 32 || bits > total_ - pos_) {
        failed_ = true;
        pos_ = total_;
        return 0;
    }
    const long long byte = pos_ >> 3;
    uint64_t word = 0;
    if (byte + 8 <= total_ >> 3)
        std::memcpy(&word, data_ + byte, 8);
    else
        std::memcpy(&word, data_ + byte, (total_ >> 3) - byte);
    uint64_t field = le64toh(word) >> (pos_ & 7);
    pos_ += bits;
    return static_cast<uint32_t>(field & (~0ull >> (64 - bits)));
}

int TDecoderPacketBits::DecodificaBits(int bits, bool sign) {
    uint32_t v = FetchValue(bits);
    return sign && bits <= 32 ? WithSign(v, std::max(bits, 0)) : static_cast<int>(v);
}

int TDecoderPacketBits::DecodificaShort4o20() {
    uint32_t v = FetchValue(4);
    return static_cast<int>(v <= 7 ? v : FetchValue(v));
}

int TDecoderPacketBits::Decodifica2o24dif(int previous) {
    uint32_t v = static_cast<uint32_t>(previous);
    switch (FetchValue(2)) {
        case 0:
            ++v;
            break;
        case 1:
            --v;
            break;
        case 2:
            v += static_cast<uint32_t>(WithSign(FetchValue(12), 12));
            break;
        default:
            v = FetchValue(24);
    }
    return failed_ ? 0 : static_cast<int>(v);
}

TDecoderPacketBits& TDecoderPacketBits::operator>>(TSerieRead& series) {
    const int n = series.n;
    std::vector<int>& values = series.values;
    values.clear();
    if (n <= 0) return *this;

    // What the bits that are left cannot hold is refused before memory is taken for it.
    auto width = [&] {
        int w = FetchValue(kWidthBits);
        if (w > 32) failed_ = true;
        return w;
    };
    auto room = [&](long long bits) {
        if (bits > total_ - pos_) failed_ = true;
        return !failed_;
    };
    const uint32_t method = FetchValue(kMethodBits);
    const int w = width();
    switch (method) {
        case AllEqual:
            if (room(w)) values.assign(n, DecodificaBits(w, series.sign));
            break;
        case Plain:
            if (!room(static_cast<long long>(n) * w)) break;
            values.resize(n);
            for (int& v : values) v = DecodificaBits(w, series.sign);
            break;
        case Steps: {
            const int d = width();
            if (!room(w + (n - 1LL) * d)) break;
            values.resize(n);
            uint32_t v = static_cast<uint32_t>(DecodificaBits(w, series.sign));
            values[0] = static_cast<int>(v);
            for (int i = 1; i < n; ++i)
                values[i] = static_cast<int>(v += static_cast<uint32_t>(DecodificaBits(d, true)));
            break;
        }
        case AlmostSmall: {
            const int large = width();
            if (!room(n)) break;
            values.resize(n);
            for (int& v : values) v = DecodificaBits(FetchValue(1) ? large : w, series.sign);
            break;
        }
        case Runs: {
            const int r = FetchValue(kRunBits);
            while (!failed_ && values.size() < static_cast<size_t>(n)) {
                const int v = DecodificaBits(w, series.sign);
                const uint32_t more = FetchValue(r);
                if (more >= n - values.size())
                    failed_ = true;
                else
                    values.insert(values.end(), more + 1LL, v);
            }
            break;
        }
        case FewValues: {
            const int k = FetchValue(kIndexBits);
            const uint32_t distinct = FetchValue(k) + 1;
            if (!room(static_cast<long long>(distinct) * w + static_cast<long long>(n) * k)) break;
            std::vector<int> table(distinct);
            for (int& v : table) v = DecodificaBits(w, series.sign);
            values.resize(n);
            for (int& v : values) {
                const uint32_t i = FetchValue(k);
                if (i < distinct)
                    v = table[i];
                else
                    failed_ = true;
            }
            break;
        }
        default:
            failed_ = true;
    }
    if (failed_) {
        values.assign(n, 0);
        pos_ = total_;
    }
    return *this;
}
