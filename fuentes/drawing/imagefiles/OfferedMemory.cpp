#include "drawing/imagefiles/OfferedMemory.h"

#include <algorithm>
#include <cstdint>
#include <mutex>
#include <vector>

namespace {
constexpr char PREFIX[] = "rmap:";

struct TOferta {
    const void* bytes;
    size_t size;
};

// What is on offer; a handful at a time.
struct TOfertas {
    std::mutex mutex;
    std::vector<TOferta> list;
};
TOfertas& Ofertas() {
    static TOfertas ofertas;
    return ofertas;
}
}  // namespace

TMemoriaOfrecida::TMemoriaOfrecida(const void* bytes, size_t size, const char* extension) : bytes_(bytes) {
    name_.Texto() << PREFIX << static_cast<unsigned long long>(reinterpret_cast<uintptr_t>(bytes)) << ","
                  << static_cast<unsigned long long>(size) << "." << extension;
    std::lock_guard lock(Ofertas().mutex);
    Ofertas().list.push_back({bytes, size});
}

TMemoriaOfrecida::~TMemoriaOfrecida() {
    auto& [mutex, list] = Ofertas();
    std::lock_guard lock(mutex);
    list.erase(
        std::find_if(list.begin(), list.end(), [this](const TOferta& o) { return o.bytes == bytes_; }));
}

bool TMemoriaOfrecida::Es_Nombre(const TStringNomFitx& name) { return name.strncmp(PREFIX) == 0; }

const void* TMemoriaOfrecida::Busca(const TStringNomFitx& name, size_t& size) {
    unsigned long long address, bytes;
    if (!Es_Nombre(name) || std::sscanf(name.c_str() + sizeof PREFIX - 1, "%llu,%llu", &address, &bytes) != 2)
        return nullptr;
    auto& [mutex, list] = Ofertas();
    std::lock_guard lock(mutex);
    for (const TOferta& o : list) {
        if (reinterpret_cast<uintptr_t>(o.bytes) != address || o.size != bytes) continue;
        size = o.size;
        return o.bytes;
    }
    return nullptr;
}
