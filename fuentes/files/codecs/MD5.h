#pragma once

// The MD5 digest of a block of memory: 16 bytes and a zero.
// With n < 0 the block goes up to its terminating zero, which doesn't count.
void MD5_String(const void* data, int n, char digest[17]);
