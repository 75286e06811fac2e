/*
 * Resizes and frees memory blocks: small ones come from the heap, large ones are mapped pages that
 * can grow without copying. Nothing in a block records its kind, so callers must pass its exact
 * current size, which decides how it is freed.
 */
#include "base/LargeBlocks.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace {

constexpr size_t kLarge = 4 << 20;  // from here on a block has pages of its own

void* NewPages(size_t bytes) {
    void* const pages =
        mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    return pages == MAP_FAILED ? nullptr : pages;
}

}  // namespace

void* ResizeBlock(void* block, size_t bytes, size_t newBytes) {
    void* resized = nullptr;
    if (bytes < kLarge && newBytes < kLarge) return std::realloc(block, newBytes);
    if (bytes >= kLarge && newBytes >= kLarge) {
        resized = mremap(block, bytes, newBytes, MREMAP_MAYMOVE);
        if (resized == MAP_FAILED) return nullptr;
    } else {
        resized = newBytes >= kLarge ? NewPages(newBytes) : std::malloc(newBytes);
        // On failure the old block is untouched and still belongs to the caller.
        if (!resized) return nullptr;
        if (block) std::memcpy(resized, block, std::min(bytes, newBytes));
        FreeBlock(block, bytes);
    }
    if (newBytes >= kLarge) madvise(resized, newBytes, MADV_HUGEPAGE);  // a mere wish
    return resized;
}

void FreeBlock(void* block, size_t bytes) {
    if (bytes < kLarge)
        std::free(block);
    else
        munmap(block, bytes);
}
