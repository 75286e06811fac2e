#include "files/codecs/TCryptZKV.h"

#include "files/codecs/Hexadecimal.h"

#include <gcrypt.h>

#include <string>

namespace {

constexpr size_t BLOQUE = 16;
constexpr std::string_view LETRAS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

void Prepara_Biblioteca() {
    static const bool hecho = [] {
        if (!gcry_control(GCRYCTL_INITIALIZATION_FINISHED_P)) {
            gcry_check_version(nullptr);
            gcry_control(GCRYCTL_DISABLE_SECMEM, 0);
            gcry_control(GCRYCTL_INITIALIZATION_FINISHED, 0);
        }
        return true;
    }();
    (void)hecho;
}

// Twofish in CBC mode, in place: the first block is the initial vector.
bool Cifra(const std::array<unsigned char, 32>& llave, std::vector<unsigned char>& bytes, bool descifra) {
    if (bytes.size() <= BLOQUE) return true;
    Prepara_Biblioteca();
    gcry_cipher_hd_t cifra;
    if (gcry_cipher_open(&cifra, GCRY_CIPHER_TWOFISH, GCRY_CIPHER_MODE_CBC, 0)) return false;
    unsigned char* texto = bytes.data() + BLOQUE;
    const size_t n = bytes.size() - BLOQUE;
    const bool bien = !gcry_cipher_setkey(cifra, llave.data(), llave.size()) &&
                      !gcry_cipher_setiv(cifra, bytes.data(), BLOQUE) &&
                      !(descifra ? gcry_cipher_decrypt(cifra, texto, n, nullptr, 0)
                                 : gcry_cipher_encrypt(cifra, texto, n, nullptr, 0));
    gcry_cipher_close(cifra);
    return bien;
}

std::string Escribe_Base64(const std::vector<unsigned char>& bytes) {
    std::string salida;
    for (size_t i = 0; i < bytes.size(); i += 3) {
        const size_t n = std::min<size_t>(3, bytes.size() - i);
        const unsigned v = bytes[i] << 16 | (n > 1 ? bytes[i + 1] << 8 : 0) | (n > 2 ? bytes[i + 2] : 0);
        for (size_t j = 0; j < 4; ++j) salida += j <= n ? LETRAS[v >> (18 - 6 * j) & 63] : '=';
    }
    return salida;
}

bool Lee_Base64(std::string_view texto, std::vector<unsigned char>& bytes) {
    if (texto.size() % 4) return false;
    for (int i = 0; i < 2 && texto.ends_with('='); ++i) texto.remove_suffix(1);
    unsigned v = 0;
    int bits = 0;
    for (char c : texto) {
        const size_t letra = LETRAS.find(c);
        if (letra == LETRAS.npos) return false;
        v = v << 6 | static_cast<unsigned>(letra);
        bits += 6;
        if (bits < 8) continue;
        bits -= 8;
        bytes.push_back(static_cast<unsigned char>(v >> bits));
    }
    return true;
}

std::string_view Recorta(const DString& texto) {
    std::string_view t(texto.c_str(), texto.strlen());
    const size_t de = std::min(t.find_first_not_of(" \t\r\n"), t.size());
    return t.substr(de, t.find_last_not_of(" \t\r\n") + 1 - de);
}

}  // namespace

TCryptZKV::TCryptZKV(const char* nombre) {
    const std::string_view n = nombre ? nombre : "";
    forma_ = n == "TwoFish" ? Forma::Hexadecimal : n == "TwoFishBase64" ? Forma::Base64 : Forma::Ninguna;
}

void TCryptZKV::Carga_Llave(const char* llave) {
    llave_.fill(0);
    if (llave) std::memcpy(llave_.data(), llave, strnlen(llave, llave_.size()));
}

bool TCryptZKV::Encripta(const DString& claro, DString& cifrado) {
    if (forma_ == Forma::Ninguna) return false;
    const size_t n = claro.strlen();
    std::vector<unsigned char> bytes(BLOQUE + (n + BLOQUE - 1) / BLOQUE * BLOQUE);
    Prepara_Biblioteca();
    gcry_create_nonce(bytes.data(), BLOQUE);
    std::memcpy(bytes.data() + BLOQUE, claro.c_str(), n);
    if (!Cifra(llave_, bytes, false)) return false;
    if (forma_ == Forma::Base64) {
        cifrado = Escribe_Base64(bytes).c_str();
    } else {
        std::string salida;
        for (unsigned char b : bytes)
            salida += "0123456789ABCDEF"[b >> 4], salida += "0123456789ABCDEF"[b & 15];
        cifrado = salida.c_str();
    }
    return true;
}

bool TCryptZKV::Desencripta(const DString& cifrado, std::vector<unsigned char>& bytes) {
    std::vector<unsigned char> todo;
    const std::string_view t = Recorta(cifrado);
    switch (forma_) {
        case Forma::Ninguna:
            return false;
        case Forma::Hexadecimal:
            if (!Lee_Hexadecimal(t, todo)) return false;
            break;
        case Forma::Base64:
            if (!Lee_Base64(t, todo)) return false;
    }
    if (todo.size() <= BLOQUE) return true;
    if (todo.size() % BLOQUE || !Cifra(llave_, todo, true)) return false;
    bytes.assign(todo.begin() + BLOQUE, todo.end());
    return true;
}

bool TCryptZKV::Desencripta(const DString& cifrado, DString& claro) {
    std::vector<unsigned char> bytes;
    if (!Desencripta(cifrado, bytes)) return false;
    if (!bytes.empty()) {
        const char* t = reinterpret_cast<const char*>(bytes.data());
        claro = DString(t, static_cast<int>(strnlen(t, bytes.size())));
    }
    return true;
}

bool TCryptZKV::PareceCifrado(const DString& texto) {
    std::vector<unsigned char> bytes;
    return Lee_Hexadecimal(Recorta(texto), bytes) && bytes.size() >= 2 * BLOQUE && bytes.size() % BLOQUE == 0;
}
