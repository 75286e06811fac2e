#pragma once
#include "files/TFicheroZKV.h"

// A file in memory, with all that a file can do. No byte-order mark is ever written.
class TFicheroZKVdatos : public TFicheroZKV {
public:
    // Reads (9, 17) the caller's bytes, which must outlive it; n < 0: up to their zero.
    TFicheroZKVdatos(int modo, const void* datos, int n);
    TFicheroZKVdatos(int modo, const CDString& texto);  // the same for a text, which must outlive it too
    TFicheroZKVdatos(int modo, DString&& texto);        // keeps the text
    // Writes (10, 18) into memory that grows; `paso` is what it begins with.
    explicit TFicheroZKVdatos(int modo, int paso = 1000);

    // Closes it and hands over every byte written, and a zero that `n` doesn't count. Null after a failed
    // write.
    FileBuffer Cierra_Retornando_Ptr(int& n);

private:
    DString text_;
};
