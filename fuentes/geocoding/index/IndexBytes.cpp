/*
 * Reads a stretch of an index, from a file or from a string in memory, with the same absolute
 * positions for both. Read copies any amount, while Peek gives a view and takes file data through
 * a cache of pages. The cursor moves through these bytes and decodes counts, texts and compressed
 * blocks. Bounds are checked before bytes are fetched, and a failure ends in Require.
 */
#include "geocoding/index/IndexBytes.h"

#include "files/codecs/DeflateLimit.h"
#include "files/io/TFicheroThreaded.h"

using addressindex::Require;

namespace {
constexpr long long kPageSize = 4096, kCachedPages = 512;
}  // namespace

IndexBytes::IndexBytes(TFicheroThreaded& file, long long begin, long long size)
    : file_(&file), begin_(begin), end_(begin + size) {}

IndexBytes::IndexBytes(std::string bytes, long long begin)
    : begin_(begin), end_(begin + std::ssize(bytes)), memory_(std::move(bytes)) {}

std::string IndexBytes::Read(long long position, long long size) {
    // Comparing with what is left, not adding position and size, avoids an overflow with huge
    // sizes.
    Require(position >= begin_ && size >= 0 && size <= end_ - position, "size");
    if (!file_) return memory_.substr(position - begin_, size);
    std::string bytes(size, '\0');
    const TCriticalSectionZKVEntra lock(file_->Lock);
    Require(!size || file_->LeeBytesPos(position, bytes.data(), size), "unreadable");
    return bytes;
}

std::string_view IndexBytes::PageAt(long long number) {
    pages_.resize(kCachedPages);
    // Each page has one possible slot, so pages 3 and 515 displace each other. A view of a page
    // lasts until its slot is filled again.
    Page& page = pages_[number % kCachedPages];
    const long long start = begin_ + number * kPageSize;
    if (page.number != number) page = {number, Read(start, std::min(kPageSize, end_ - start))};
    return page.bytes;
}

// Near the end the view may be shorter than `size`. It should be used before the next Peek, which
// may overwrite the page or joined_.
std::string_view IndexBytes::Peek(long long position, size_t size) {
    Require(position >= begin_ && position < end_, "position");
    const long long offset = position - begin_;
    if (!file_) return std::string_view(memory_).substr(offset, size);
    size = std::min<size_t>(size, end_ - position);
    const std::string_view first = PageAt(offset / kPageSize).substr(offset % kPageSize, size);
    if (first.size() == size) return first;
    // Copied before the next page is loaded. Ten bytes at offset 4090 take 6 from page 0 and 4
    // from page 1.
    joined_ = first;
    for (long long page = offset / kPageSize + 1; joined_.size() < size; page++)
        joined_ += PageAt(page).substr(0, size - joined_.size());
    return joined_;
}

size_t IndexBytes::MemoryUsed() const {
    size_t used = memory_.size();
    for (const Page& page : pages_) used += page.bytes.size();
    return used;
}

int IndexCursor::Count() {
    const int count = Read<int32_t>();
    Require(count >= 0, "count");
    return count;
}

void IndexCursor::Skip(long long size) {
    Require(size >= 0 && size <= bytes_.End() - position, "size");
    position += size;
}

std::string IndexCursor::Bytes(long long size) {
    Skip(size);
    // Peek refuses a position at the very end, where an empty text may lie, so size 0 goes to
    // Read. Large blocks go there too and leave the cached pages alone.
    return size && size < kPageSize ? std::string(bytes_.Peek(position - size, size))
                                    : bytes_.Read(position - size, size);
}

std::string IndexCursor::Text() {
    // A 16-bit length comes first, and one more byte after the text is passed over.
    const std::string text = Bytes(Read<uint16_t>());
    Skip(1);
    return text;
}

std::string IndexCursor::Inflated(long long storedSize, long long size) {
    const std::string stored = Bytes(storedSize);
    // Tested before the allocation, so a damaged size can't ask for memory that the stored bytes
    // could never fill.
    Require(size <= INT_MAX && CanUnzipTo(storedSize, size), "err6");
    std::string bytes(size, '\0');
    int length = int(size);
    Require(
        !size || (Desenzipa_MEM_MEM(stored.data(), int(storedSize), bytes.data(), length) && length == size),
        "err6");
    return bytes;
}
