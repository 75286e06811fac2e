#pragma once
#include <memory>

// Compression of blocks of memory with zlib: the form in which packed blocks
// stand in the program's own files.
//
// A compressed buffer has room for 1.1 × n + 20 bytes, or for what zlib asks
// when that is more. Lengths are in bytes.

using FileBuffer = std::unique_ptr<unsigned char[]>;

FileBuffer Enzipa_MEM_MEM(const void* data, int n, int& n_out);                // null on failure
FileBuffer Enzipa_MEM_MEM_Adv(int code, const void* data, int n, int& n_out);  // code has no effect

// targetSize: the room in target; afterwards the length. On failure it is kept.
bool Desenzipa_MEM_MEM(const void* data, int n, void* target, int& targetSize);
bool Desenzipa_MEM_MEM_Adv(int code, const void* data, int n, void* target, int& targetSize);
