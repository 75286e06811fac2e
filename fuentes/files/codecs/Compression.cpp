#include "files/codecs/Compression.h"

#include <zlib.h>

#include <algorithm>
#include <climits>
#include <new>

TBuferFitx Enzipa_MEM_MEM(const void* datos, int n, int& n_out) {
    if (n < 0 || (!datos && n > 0)) return nullptr;
    uLongf largo = std::max<uLongf>(compressBound(n), n + n / 10 + 20);
    TBuferFitx salida(new (std::nothrow) unsigned char[largo]);
    if (!salida || compress(salida.get(), &largo, static_cast<const Bytef*>(datos), n) != Z_OK ||
        largo > INT_MAX)
        return nullptr;
    n_out = static_cast<int>(largo);
    return salida;
}

TBuferFitx Enzipa_MEM_MEM_Adv(int, const void* datos, int n, int& n_out) {
    return Enzipa_MEM_MEM(datos, n, n_out);
}

bool Desenzipa_MEM_MEM(const void* datos, int n, void* destino, int& n_destino) {
    if (!datos || n < 0 || n_destino < 0) return false;
    Bytef uno;  // zlib calls it a success when the only byte finds no room
    uLongf largo = std::max(n_destino, 1);
    Bytef* const sitio = n_destino > 0 ? static_cast<Bytef*>(destino) : &uno;
    if (!sitio || uncompress(sitio, &largo, static_cast<const Bytef*>(datos), n) != Z_OK) return false;
    if (largo > static_cast<uLongf>(n_destino)) return false;
    n_destino = static_cast<int>(largo);
    return true;
}

bool Desenzipa_MEM_MEM_Adv(int, const void* datos, int n, void* destino, int& n_destino) {
    return Desenzipa_MEM_MEM(datos, n, destino, n_destino);
}
