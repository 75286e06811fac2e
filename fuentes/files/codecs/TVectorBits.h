#pragma once
#include "base/DString.h"

#include <vector>

// A row of bits read from hexadecimal text: 8 bits a byte, the lowest first.
class TVectorBits {
public:
    bool ImportaStrHex(const DString&);  // false, and nothing changed, when it isn't hexadecimal
    bool operator[](int i) const;        // false outside the row
    int Numero() const { return static_cast<int>(bytes_.size()) * 8; }

private:
    std::vector<unsigned char> bytes_;
};
