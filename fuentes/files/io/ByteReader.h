#pragma once
#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>

// Reads numbers and texts from a block of bytes that came from outside, and can't leave the block.
//
// A read that doesn't fit fails the reader for good: it, and all later ones, give zeros and empty texts. So
// read a whole record and ask Ok() once. Check every count with Count or Fits before allocating for it.
// The block belongs to the caller, and must outlive the reader and the views that it hands out.
class ByteReader {
public:
    ByteReader() = default;
    ByteReader(const void* bytes, size_t size, std::endian order = std::endian::little)
        : begin_(static_cast<const uint8_t*>(bytes)), size_(size), order_(order) {}
    explicit ByteReader(std::span<const uint8_t> bytes, std::endian order = std::endian::little)
        : ByteReader(bytes.data(), bytes.size(), order) {}
    explicit ByteReader(std::string_view bytes, std::endian order = std::endian::little)
        : ByteReader(bytes.data(), bytes.size(), order) {}

    bool Ok() const { return ok_; }
    bool Fail() { return ok_ = false; }  // for what the caller finds wrong; the position stays at the place
    size_t Size() const { return size_; }
    size_t Position() const { return position_; }
    size_t Left() const { return ok_ ? size_ - position_ : 0; }
    bool AtEnd() const { return !Left(); }
    void SetOrder(std::endian order) { order_ = order; }

    bool Seek(int64_t position) {
        if (!ok_ || position < 0 || uint64_t(position) > size_) return Fail();
        position_ = size_t(position);
        return true;
    }
    bool Skip(int64_t count) { return Bytes(count), ok_; }

    // Whether `count` items of at least `itemSize` bytes can still follow; fails the reader when not.
    bool Fits(int64_t count, size_t itemSize = 1) {
        return (ok_ && count >= 0 && uint64_t(count) <= Left() / std::max<size_t>(itemSize, 1)) || Fail();
    }
    // Reads a count of type T that Fits; else 0.
    template <class T = int32_t>
    size_t Count(size_t itemSize = 1) {
        const auto count = int64_t(Read<T>());
        return Fits(count, itemSize) ? size_t(count) : 0;
    }

    template <class T>
    requires std::is_arithmetic_v<T> T Read() {
        uint8_t raw[sizeof(T)] = {};
        Copy(raw, sizeof raw);
        if (order_ != std::endian::native) std::ranges::reverse(raw);
        if constexpr (std::is_same_v<T, bool>)
            return raw[0] != 0;
        else
            return std::bit_cast<T>(raw);
    }
    uint8_t U8() { return Read<uint8_t>(); }
    uint16_t U16() { return Read<uint16_t>(); }
    int16_t I16() { return Read<int16_t>(); }
    uint32_t U32() { return Read<uint32_t>(); }
    int32_t I32() { return Read<int32_t>(); }
    int64_t I64() { return Read<int64_t>(); }
    float F32() { return Read<float>(); }
    double F64() { return Read<double>(); }

    std::span<const uint8_t> Bytes(int64_t count) {
        if (!Fits(count)) return {};
        position_ += size_t(count);
        return {begin_ + position_ - count, size_t(count)};
    }
    bool Copy(void* to, size_t count) {  // leaves `to` alone when it fails
        const std::span<const uint8_t> bytes = Bytes(int64_t(count));
        if (!bytes.empty()) std::memcpy(to, bytes.data(), count);
        return ok_;
    }
    // The next bytes as a block of their own.
    ByteReader Block(int64_t count) {
        ByteReader block(Bytes(count), order_);
        block.ok_ = ok_;
        return block;
    }

    std::string_view Text(int64_t count) {
        const std::span<const uint8_t> bytes = Bytes(count);
        return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
    }
    std::string_view PaddedText(int64_t width) {  // a field of fixed width, up to its first zero
        const std::string_view field = Text(width);
        return field.substr(0, field.find('\0'));
    }
    std::string_view ZeroEndedText() {  // fails without the zero
        const uint8_t* from = begin_ + position_;
        const std::string_view text = Text(std::find(from, from + Left(), 0) - from);
        return Skip(1) ? text : std::string_view();
    }

private:
    const uint8_t* begin_ = nullptr;
    size_t size_ = 0, position_ = 0;
    std::endian order_ = std::endian::little;
    bool ok_ = true;
};
