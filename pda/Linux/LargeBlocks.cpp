#include "base/LargeBlocks.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>

void FillsSoon(void* block, size_t bytes) {
    constexpr size_t kWorthwhile = 4 << 20;
    if (bytes < kWorthwhile) return;
    const auto page = uintptr_t(getpagesize()), start = (uintptr_t(block) + page - 1) / page * page;
    madvise(reinterpret_cast<void*>(start), uintptr_t(block) + bytes - start, MADV_HUGEPAGE);  // a mere wish
}
