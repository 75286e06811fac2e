#pragma once
#include <cstdint>
#include <cstring>
#include <string_view>

// Whether bytes are UTF-8.
struct UTF8 {
    // How many of the leading bytes are whole, valid characters.
    static size_t ValidPart(std::string_view t) {
        const auto* p = reinterpret_cast<const unsigned char*>(t.data());
        size_t i = 0;
        const size_t n = t.size();
        while (i < n) {
            for (uint64_t eight; i + 8 <= n; i += 8) {
                std::memcpy(&eight, p + i, 8);
                if (eight & 0x8080808080808080u) break;
            }
            while (i < n && p[i] < 0x80) ++i;
            while (i < n && p[i] >= 0x80) {
                const int length = Length(p + i, n - i);
                if (length == 0) return i;
                i += length;
            }
        }
        return n;
    }

private:
    // Bytes of the character at p, which is no ASCII one; 0 when it isn't valid.
    static int Length(const unsigned char* p, size_t n) {
        const unsigned c = p[0];
        const int length = c < 0xC2 ? 0 : c < 0xE0 ? 2 : c < 0xF0 ? 3 : c < 0xF5 ? 4 : 0;
        if (length == 0 || static_cast<size_t>(length) > n) return 0;
        for (int i = 1; i < length; ++i)
            if ((p[i] & 0xC0) != 0x80) return 0;
        const unsigned second = p[1];
        if ((c == 0xE0 && second < 0xA0) || (c == 0xED && second >= 0xA0) ||  // too long a form; half a pair
            (c == 0xF0 && second < 0x90) || (c == 0xF4 && second >= 0x90))
            return 0;
        return length;
    }
};
