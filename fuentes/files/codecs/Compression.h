#pragma once
#include <memory>

// Compression of blocks of memory with zlib: the form in which packed blocks
// stand in the program's own files.
//
// A compressed buffer has room for 1.1 × n + 20 bytes, or for what zlib asks
// when that is more. Lengths are in bytes.

using FileBuffer = std::unique_ptr<unsigned char[]>;

FileBuffer Enzipa_MEM_MEM(const void* datos, int n, int& n_out);                  // null on failure
FileBuffer Enzipa_MEM_MEM_Adv(int codigo, const void* datos, int n, int& n_out);  // codigo has no effect

// targetSize: the room in destino; afterwards the length. On failure it is kept.
bool Desenzipa_MEM_MEM(const void* datos, int n, void* destino, int& targetSize);
bool Desenzipa_MEM_MEM_Adv(int codigo, const void* datos, int n, void* destino, int& targetSize);
