#pragma once
#include <cstring>
#include <string>
#include <vector>

#include "geocoding/index/IndexFormat.h"

class TFicheroThreaded;

// The bytes of an address index: a stretch of its map's open file, or a copy in memory.
//
// Positions are those of the file. What lies outside the stretch, or can't be read, throws
// addressindex::Damage. One thread at a time; the file's own lock is taken for each read.
class IndexBytes {
public:
    IndexBytes(TFicheroThreaded& file, long long begin, long long size);
    IndexBytes(std::string bytes, long long begin);

    long long Begin() const { return begin_; }
    long long End() const { return end_; }
    std::string Read(long long position, long long size);
    // For many small reads, through a cache of pages. Fewer bytes only at the end; valid until the next call.
    std::string_view Peek(long long position, size_t size);
    void ClearCache() { pages_ = {}; }
    size_t MemoryUsed() const;

private:
    struct Page {
        long long number = -1;
        std::string bytes;
    };
    std::string_view PageAt(long long number);

    TFicheroThreaded* file_ = nullptr;
    long long begin_, end_;
    std::string memory_, joined_;
    std::vector<Page> pages_;
};

// Reads one field after the other.
class IndexCursor {
public:
    IndexCursor(IndexBytes& bytes, long long position) : position(position), bytes_(bytes) {}

    template <class T>
    T Read() {
        const std::string_view raw = bytes_.Peek(position, sizeof(T));
        Skip(sizeof(T));
        T value;
        std::memcpy(&value, raw.data(), sizeof value);
        return value;
    }
    int Count();  // an int that isn't negative
    void Skip(long long size);
    std::string Bytes(long long size);
    std::string Text();  // its length in 16 bits, its bytes and a zero
    std::string Inflated(long long storedSize, long long size);
    template <class Record>
    std::vector<Record> Records(long long count) {
        const std::string raw = Bytes(count * static_cast<long long>(sizeof(Record)));
        std::vector<Record> records(count);
        if (count) std::memcpy(static_cast<void*>(records.data()), raw.data(), raw.size());
        return records;
    }

    long long position;

private:
    IndexBytes& bytes_;
};
