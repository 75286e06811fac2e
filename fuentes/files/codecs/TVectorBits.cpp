#include "files/codecs/TVectorBits.h"

#include "files/codecs/Hexadecimal.h"

bool TVectorBits::ImportaStrHex(const DString& text) {
    std::vector<unsigned char> bytes;
    if (!ReadHexadecimal({text.c_str(), static_cast<size_t>(text.strlen())}, bytes)) return false;
    bytes_ = std::move(bytes);
    return true;
}

bool TVectorBits::operator[](int i) const { return i >= 0 && i < Numero() && (bytes_[i / 8] >> (i % 8) & 1); }
