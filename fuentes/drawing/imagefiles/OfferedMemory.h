#pragma once
#include <cstddef>

#include "base/TStringNomFitx.h"

// Bytes in memory that a reader may open like a file, for as long as this object lives.
//
// The name is "rmap:" + address + "," + size + "." + extension. Names come from outside too, so whoever opens
// one asks Busca first: it knows only what is on offer now.
class OfferedMemory {
public:
    OfferedMemory(const void* bytes, size_t size, const char* extension);
    ~OfferedMemory();
    OfferedMemory(const OfferedMemory&) = delete;
    OfferedMemory& operator=(const OfferedMemory&) = delete;

    const TStringNomFitx& Nombre() const { return name_; }

    static bool IsName(const TStringNomFitx& name);                      // it has that form
    static const void* Busca(const TStringNomFitx& name, size_t& size);  // null: not on offer

private:
    const void* bytes_;
    TStringNomFitx name_;
};
