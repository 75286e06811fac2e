#pragma once
#include <string_view>
#include <vector>

// Bytes from hexadecimal text, two digits each, in any case. False when it is something else.
inline bool ReadHexadecimal(std::string_view texto, std::vector<unsigned char>& bytes) {
    auto digit = [](char c) {
        if (c >= '0' && c <= '9') return c - '0';
        c |= 32;
        return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
    };
    if (texto.size() % 2) return false;
    bytes.clear();
    bytes.reserve(texto.size() / 2);
    for (size_t i = 0; i < texto.size(); i += 2) {
        const int alto = digit(texto[i]), low = digit(texto[i + 1]);
        if (alto < 0 || low < 0) return false;
        bytes.push_back(static_cast<unsigned char>(alto * 16 + low));
    }
    return true;
}
