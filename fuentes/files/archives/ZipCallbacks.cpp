#include "files/archives/ZipCallbacks.h"

#include "files/TFicheroZKV.h"

static TFicheroZKV& File(void* f) { return *static_cast<TFicheroZKV*>(f); }

zlib_filefunc64_def ZipFunctions(TFicheroZKV& file) {
    zlib_filefunc64_def f;
    f.zopen64_file = [](void* opaque, const void*, int) { return opaque; };
    f.zread_file = [](void*, void* f, void* buf, uLong n) {
        return static_cast<uLong>(File(f).ReadUpTo(buf, static_cast<long long>(n)));
    };
    f.zwrite_file = [](void*, void* f, const void* buf, uLong n) {
        return File(f).PonTokenBin(buf, static_cast<long long>(n)) ? n : 0;
    };
    f.ztell64_file = [](void*, void* f) { return static_cast<ZPOS64_T>(File(f).PosActual64()); };
    f.zseek64_file = [](void*, void* f, ZPOS64_T n, int from) -> long {
        const long long base = from == ZLIB_FILEFUNC_SEEK_CUR   ? File(f).PosActual64()
                               : from == ZLIB_FILEFUNC_SEEK_END ? File(f).FileSize64()
                                                                : 0;
        return File(f).Posicionate64(base + static_cast<long long>(n)) ? 0 : -1;
    };
    f.zclose_file = [](void*, void*) { return 0; };
    f.zerror_file = [](void*, void*) { return 0; };
    f.opaque = &file;
    return f;
}
