#pragma once
#include "files/TFicheroZKV.h"

// A file in memory, with all that a file can do. No byte-order mark is ever written.
class TFicheroZKVdatos : public TFicheroZKV {
public:
    // Reads (9, 17) the caller's bytes, which must outlive it; n < 0: up to their zero.
    TFicheroZKVdatos(int mode, const void* data, int n);
    TFicheroZKVdatos(int mode, const CDString& text);  // the same for a text, which must outlive it too
    TFicheroZKVdatos(int mode, DString&& text);        // keeps the text
    // Writes (10, 18) into memory that grows; `step` is what it begins with.
    explicit TFicheroZKVdatos(int mode, int step = 1000);

    // Closes it and hands over every byte written, and a zero that `n` doesn't count. Null after a failed
    // write.
    FileBuffer Cierra_Retornando_Ptr(int& n);

private:
    DString text_;
};
