/*
 * Keeps a table of the memory blocks on offer, guarded by a mutex, and makes the names that lead
 * back to them. The constructor writes address and size into a name and adds the block, the
 * destructor takes it out, and Busca gives a pointer only for a name that matches an entry.
 */
#include "drawing/imagefiles/OfferedMemory.h"

#include <algorithm>
#include <cstdint>
#include <mutex>
#include <vector>

namespace {
constexpr char kPrefix[] = "rmap:";

struct Offer {
    const void* bytes;
    size_t size;
};

// What is on offer; a handful at a time.
struct OfferTable {
    std::mutex mutex;
    std::vector<Offer> list;
};
OfferTable& Offers() {
    static OfferTable offers;
    return offers;
}
}  // namespace

OfferedMemory::OfferedMemory(const void* bytes, size_t size, const char* extension) : bytes_(bytes) {
    // A block of 10 bytes at address 4096 with the extension png becomes rmap:4096,10.png.
    name_.Texto() << kPrefix << static_cast<unsigned long long>(reinterpret_cast<uintptr_t>(bytes)) << ","
                  << static_cast<unsigned long long>(size) << "." << extension;
    std::lock_guard lock(Offers().mutex);
    Offers().list.push_back({bytes, size});
}

OfferedMemory::~OfferedMemory() {
    auto& [mutex, list] = Offers();
    std::lock_guard lock(mutex);
    list.erase(std::find_if(list.begin(), list.end(), [this](const Offer& o) { return o.bytes == bytes_; }));
}

bool OfferedMemory::IsName(const TStringNomFitx& name) { return name.strncmp(kPrefix) == 0; }

const void* OfferedMemory::Busca(const TStringNomFitx& name, size_t& size) {
    unsigned long long address, bytes;
    // sizeof counts the closing null too, hence 6 - 1 = 5 characters to skip.
    if (!IsName(name) || std::sscanf(name.c_str() + sizeof kPrefix - 1, "%llu,%llu", &address, &bytes) != 2)
        return nullptr;
    auto& [mutex, list] = Offers();
    // Guards the search alone: the OfferedMemory has to outlive any use of the returned bytes.
    std::lock_guard lock(mutex);
    for (const Offer& o : list) {
        if (reinterpret_cast<uintptr_t>(o.bytes) != address || o.size != bytes) continue;
        size = o.size;
        return o.bytes;
    }
    return nullptr;
}
