#pragma once
#include <cstddef>

// Raw memory for blocks that may grow to hundreds of megabytes. A large one grows without being copied, has
// large pages where the system offers them, and goes back to the system at once. Who holds a block remembers
// its size.

// Keeps the contents, as far as they fit. Null for a `block` of 0 bytes. Answers null when there is no
// memory; the old block then stays.
void* ResizeBlock(void* block, size_t bytes, size_t newBytes);
void FreeBlock(void* block, size_t bytes);
