#pragma once
#include "base/DString.h"

#include <array>
#include <vector>

// Enciphers texts with a key that both ends know; the online services read the same form.
//
// "TwoFish" writes hexadecimal text, "TwoFishBase64" Base64; with any other name every
// call fails. The cipher text is 16 random bytes, then Twofish (256 bits) in CBC mode with
// these as initial vector over the text, filled with zero bytes to whole blocks of 16.
// Nothing proves that a cipher text is unchanged.
class TCryptZKV {
public:
    explicit TCryptZKV(const char* name);

    void Carga_Llave(const char* key);  // filled with zeros or cut to 32 bytes
    bool Encripta(const DString& plain, DString& encrypted);

    // False: no hexadecimal or Base64 text, or no whole number of blocks. Fewer than 17
    // bytes answer true and leave the output as it was. A text ends at its first zero byte.
    bool Desencripta(const DString& encrypted, DString& plain);
    bool Desencripta(const DString& encrypted, std::vector<unsigned char>& bytes);  // with the filling

    // Hexadecimal text of at least two whole blocks. Ask this first where a clear
    // text is allowed too: "cafe" would pass as a short cipher text.
    static bool LooksEncrypted(const DString&);

private:
    enum class Form { None, Hexadecimal, Base64 } form_;
    std::array<unsigned char, 32> key_{};
};
