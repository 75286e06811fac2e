#pragma once
#include <list>
#include <map>
#include <mutex>

#include "routing/network/TDataCeldaNodos.h"

class TRedMapa;

// The cells of all road networks that were used last. One that is dropped lives on while somebody holds it.
// Any thread may call; none waits for a file here.
class TCacheCeldasRedMapa {
public:
    HeldNodes Busca(const TRedMapa& network, int cell);  // null: it isn't here
    void Anyade(const TRedMapa& network, int cell, HeldNodes data);
    std::vector<HeldNodes> CellsOf(const TRedMapa& network);
    void Vacia(const TRedMapa& network);
    size_t MemoriaUsada();

    size_t capacity = 128 << 20;  // bytes

private:
    using Key = std::pair<const TRedMapa*, int>;
    struct Entry {
        Key key;
        HeldNodes data;
    };
    using Places = std::map<Key, std::list<Entry>::iterator>;

    Places::iterator Drop(Places::iterator place);
    void Descarga_Celda_Antigua();

    std::mutex lock_;
    std::list<Entry> entries_;  // the one used last stands first
    Places places_;
    size_t bytes_ = 0;
};

TCacheCeldasRedMapa& CacheCeldasRed();
