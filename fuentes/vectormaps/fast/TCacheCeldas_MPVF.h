#pragma once
#include <list>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "vectormaps/cell/TDibVect.h"

class TLevelVectorialFast;
struct TPantCoordsFast;

// A cell that was read. Who holds it keeps it, even when its map is closed.
struct TCeldaMapaVectFast {
    TDibVect content;
    std::shared_ptr<TPantCoordsFast> inView;  // only for the thread that paints
};
using HeldCell = std::shared_ptr<TCeldaMapaVectFast>;

// The cells of all fast maps that were used last, found by hash. Cells that somebody holds stay, however
// many. Any thread may call.
class TCacheCeldas_MPVF {
public:
    static constexpr size_t kCapacity = 200;

    HeldCell Busca(const TLevelVectorialFast& level, int index);  // null: it isn't here
    // Answers the one that another thread brought meanwhile, when there is one.
    HeldCell Anyade(HeldCell cell, const TLevelVectorialFast& level, int index);
    void VaciaCapa(const TLevelVectorialFast& level);
    long long Memoria_Usada_Cache();

private:
    using Key = std::pair<const TLevelVectorialFast*, int>;
    struct KeyHash {
        size_t operator()(const Key& key) const {
            return std::hash<const void*>()(key.first) * 31 + key.second;
        }
    };
    using Entries = std::list<std::pair<Key, HeldCell>>;

    void Descarga_Antiguo();

    std::mutex lock_;
    Entries entries_;  // the one used last stands first
    std::unordered_map<Key, Entries::iterator, KeyHash> byKey_;
};

TCacheCeldas_MPVF& CacheCeldasMPVF();
