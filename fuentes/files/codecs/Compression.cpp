#include "files/codecs/Compression.h"

#include <zlib.h>

#include <algorithm>
#include <climits>
#include <new>

FileBuffer Enzipa_MEM_MEM(const void* datos, int n, int& n_out) {
    if (n < 0 || (!datos && n > 0)) return nullptr;
    uLongf largo = std::max<uLongf>(compressBound(n), n + n / 10 + 20);
    FileBuffer salida(new (std::nothrow) unsigned char[largo]);
    if (!salida || compress(salida.get(), &largo, static_cast<const Bytef*>(datos), n) != Z_OK ||
        largo > INT_MAX)
        return nullptr;
    n_out = static_cast<int>(largo);
    return salida;
}

FileBuffer Enzipa_MEM_MEM_Adv(int, const void* datos, int n, int& n_out) {
    return Enzipa_MEM_MEM(datos, n, n_out);
}

bool Desenzipa_MEM_MEM(const void* datos, int n, void* destino, int& targetSize) {
    if (!datos || n < 0 || targetSize < 0) return false;
    Bytef one;  // zlib calls it a success when the only byte finds no room
    uLongf largo = std::max(targetSize, 1);
    Bytef* const place = targetSize > 0 ? static_cast<Bytef*>(destino) : &one;
    if (!place || uncompress(place, &largo, static_cast<const Bytef*>(datos), n) != Z_OK) return false;
    if (largo > static_cast<uLongf>(targetSize)) return false;
    targetSize = static_cast<int>(largo);
    return true;
}

bool Desenzipa_MEM_MEM_Adv(int, const void* datos, int n, void* destino, int& targetSize) {
    return Desenzipa_MEM_MEM(datos, n, destino, targetSize);
}
