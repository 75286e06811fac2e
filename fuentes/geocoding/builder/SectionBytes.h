#pragma once
#include <span>
#include <string>

// Bytes for a file, put together in memory. Numbers and records go in as they are.
struct SectionBytes {
    template <class T>
    requires std::is_trivially_copyable_v<T> SectionBytes& operator<<(const T& value) {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
        return *this;
    }
    SectionBytes& operator<<(const std::string& more) { return bytes += more, *this; }
    template <class T>
    SectionBytes& operator<<(const std::vector<T>& records) {
        for (const T& record : records) *this << record;
        return *this;
    }
    int32_t Size() const { return int32_t(bytes.size()); }

    std::string bytes;
};
