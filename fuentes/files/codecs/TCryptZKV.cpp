#include "files/codecs/TCryptZKV.h"

#include "files/codecs/Hexadecimal.h"

#include <gcrypt.h>

#include <string>

namespace {

constexpr size_t kBlock = 16;
constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

void PrepareLibrary() {
    static const bool kDone = [] {
        if (!gcry_control(GCRYCTL_INITIALIZATION_FINISHED_P)) {
            gcry_check_version(nullptr);
            gcry_control(GCRYCTL_DISABLE_SECMEM, 0);
            gcry_control(GCRYCTL_INITIALIZATION_FINISHED, 0);
        }
        return true;
    }();
    (void)kDone;
}

// Twofish in CBC mode, in place: the first block is the initial vector.
bool Encipher(const std::array<unsigned char, 32>& key, std::vector<unsigned char>& bytes, bool decrypt) {
    if (bytes.size() <= kBlock) return true;
    PrepareLibrary();
    gcry_cipher_hd_t digit;
    if (gcry_cipher_open(&digit, GCRY_CIPHER_TWOFISH, GCRY_CIPHER_MODE_CBC, 0)) return false;
    unsigned char* text = bytes.data() + kBlock;
    const size_t n = bytes.size() - kBlock;
    const bool ok = !gcry_cipher_setkey(digit, key.data(), key.size()) &&
                    !gcry_cipher_setiv(digit, bytes.data(), kBlock) &&
                    !(decrypt ? gcry_cipher_decrypt(digit, text, n, nullptr, 0)
                              : gcry_cipher_encrypt(digit, text, n, nullptr, 0));
    gcry_cipher_close(digit);
    return ok;
}

std::string WriteBase64(const std::vector<unsigned char>& bytes) {
    std::string out;
    for (size_t i = 0; i < bytes.size(); i += 3) {
        const size_t n = std::min<size_t>(3, bytes.size() - i);
        const unsigned v = bytes[i] << 16 | (n > 1 ? bytes[i + 1] << 8 : 0) | (n > 2 ? bytes[i + 2] : 0);
        for (size_t j = 0; j < 4; ++j) out += j <= n ? kLetters[v >> (18 - 6 * j) & 63] : '=';
    }
    return out;
}

bool ReadBase64(std::string_view text, std::vector<unsigned char>& bytes) {
    if (text.size() % 4) return false;
    for (int i = 0; i < 2 && text.ends_with('='); ++i) text.remove_suffix(1);
    unsigned v = 0;
    int bits = 0;
    for (char c : text) {
        const size_t letter = kLetters.find(c);
        if (letter == kLetters.npos) return false;
        v = v << 6 | static_cast<unsigned>(letter);
        bits += 6;
        if (bits < 8) continue;
        bits -= 8;
        bytes.push_back(static_cast<unsigned char>(v >> bits));
    }
    return true;
}

std::string_view Trim(const DString& text) {
    std::string_view t(text.c_str(), text.strlen());
    const size_t from = std::min(t.find_first_not_of(" \t\r\n"), t.size());
    return t.substr(from, t.find_last_not_of(" \t\r\n") + 1 - from);
}

}  // namespace

TCryptZKV::TCryptZKV(const char* name) {
    const std::string_view n = name ? name : "";
    form_ = n == "TwoFish" ? Form::Hexadecimal : n == "TwoFishBase64" ? Form::Base64 : Form::None;
}

void TCryptZKV::Carga_Llave(const char* key) {
    key_.fill(0);
    if (key) std::memcpy(key_.data(), key, strnlen(key, key_.size()));
}

bool TCryptZKV::Encripta(const DString& plain, DString& encrypted) {
    if (form_ == Form::None) return false;
    const size_t n = plain.strlen();
    std::vector<unsigned char> bytes(kBlock + (n + kBlock - 1) / kBlock * kBlock);
    PrepareLibrary();
    gcry_create_nonce(bytes.data(), kBlock);
    std::memcpy(bytes.data() + kBlock, plain.c_str(), n);
    if (!Encipher(key_, bytes, false)) return false;
    if (form_ == Form::Base64) {
        encrypted = WriteBase64(bytes).c_str();
    } else {
        std::string out;
        for (unsigned char b : bytes) out += "0123456789ABCDEF"[b >> 4], out += "0123456789ABCDEF"[b & 15];
        encrypted = out.c_str();
    }
    return true;
}

bool TCryptZKV::Desencripta(const DString& encrypted, std::vector<unsigned char>& bytes) {
    std::vector<unsigned char> all;
    const std::string_view t = Trim(encrypted);
    switch (form_) {
        case Form::None:
            return false;
        case Form::Hexadecimal:
            if (!ReadHexadecimal(t, all)) return false;
            break;
        case Form::Base64:
            if (!ReadBase64(t, all)) return false;
    }
    if (all.size() <= kBlock) return true;
    if (all.size() % kBlock || !Encipher(key_, all, true)) return false;
    bytes.assign(all.begin() + kBlock, all.end());
    return true;
}

bool TCryptZKV::Desencripta(const DString& encrypted, DString& plain) {
    std::vector<unsigned char> bytes;
    if (!Desencripta(encrypted, bytes)) return false;
    if (!bytes.empty()) {
        const char* t = reinterpret_cast<const char*>(bytes.data());
        plain = DString(t, static_cast<int>(strnlen(t, bytes.size())));
    }
    return true;
}

bool TCryptZKV::LooksEncrypted(const DString& text) {
    std::vector<unsigned char> bytes;
    return ReadHexadecimal(Trim(text), bytes) && bytes.size() >= 2 * kBlock && bytes.size() % kBlock == 0;
}
