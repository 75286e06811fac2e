#include "files/codecs/Compression.h"

#include <zlib.h>

#include <algorithm>
#include <climits>
#include <new>

FileBuffer Enzipa_MEM_MEM(const void* data, int n, int& n_out) {
    if (n < 0 || (!data && n > 0)) return nullptr;
    uLongf length = std::max<uLongf>(compressBound(n), n + n / 10 + 20);
    FileBuffer out(new (std::nothrow) unsigned char[length]);
    if (!out || compress(out.get(), &length, static_cast<const Bytef*>(data), n) != Z_OK || length > INT_MAX)
        return nullptr;
    n_out = static_cast<int>(length);
    return out;
}

FileBuffer Enzipa_MEM_MEM_Adv(int, const void* data, int n, int& n_out) {
    return Enzipa_MEM_MEM(data, n, n_out);
}

bool Desenzipa_MEM_MEM(const void* data, int n, void* target, int& targetSize) {
    if (!data || n < 0 || targetSize < 0) return false;
    Bytef one;  // zlib calls it a success when the only byte finds no room
    uLongf length = std::max(targetSize, 1);
    Bytef* const place = targetSize > 0 ? static_cast<Bytef*>(target) : &one;
    if (!place || uncompress(place, &length, static_cast<const Bytef*>(data), n) != Z_OK) return false;
    if (length > static_cast<uLongf>(targetSize)) return false;
    targetSize = static_cast<int>(length);
    return true;
}

bool Desenzipa_MEM_MEM_Adv(int, const void* data, int n, void* target, int& targetSize) {
    return Desenzipa_MEM_MEM(data, n, target, targetSize);
}
