#pragma once
#include <string_view>
#include <vector>

// Bytes from hexadecimal text, two digits each, in any case. False when it is something else.
inline bool ReadHexadecimal(std::string_view text, std::vector<unsigned char>& bytes) {
    auto digit = [](char c) {
        if (c >= '0' && c <= '9') return c - '0';
        c |= 32;
        return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
    };
    if (text.size() % 2) return false;
    bytes.clear();
    bytes.reserve(text.size() / 2);
    for (size_t i = 0; i < text.size(); i += 2) {
        const int high = digit(text[i]), low = digit(text[i + 1]);
        if (high < 0 || low < 0) return false;
        bytes.push_back(static_cast<unsigned char>(high * 16 + low));
    }
    return true;
}
