#pragma once
#include <cstdint>
#include <string>

// Activity files of watches, made by hand.

inline std::string Little(uint32_t value, int size) {
    return std::string(reinterpret_cast<char*>(&value), static_cast<size_t>(size));
}

// Messages with the header and the checksum of a file.
inline std::string FitFile(const std::string& messages) {
    const std::string bytes = std::string("\x0C\x10\0\0", 4) +
                              Little(static_cast<uint32_t>(messages.size()), 4) + ".FIT" + messages;
    unsigned crc = 0;
    for (const char c : bytes)
        for (int bit = 0; bit < 8; bit++)
            crc = crc >> 1 ^ ((crc ^ static_cast<uint8_t>(c) >> bit) & 1 ? 0xA001 : 0);
    return bytes + Little(crc, 2);
}
