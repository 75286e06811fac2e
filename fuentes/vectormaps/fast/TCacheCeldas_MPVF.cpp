/*
 * Keeps cells in a list ordered by last use, with a hash map that points into it; the two change
 * together under one lock. Busca moves a hit to the front, and Anyade puts a new cell there and
 * then drops the oldest free ones beyond kCapacity.
 */
#include "vectormaps/fast/TCacheCeldas_MPVF.h"

TCacheCeldas_MPVF& CacheCeldasMPVF() {
    static auto& cache = *new TCacheCeldas_MPVF;  // maps may be closed after the statics have gone
    return cache;
}

HeldCell TCacheCeldas_MPVF::Busca(const TLevelVectorialFast& level, int index) {
    const std::lock_guard guard(lock_);
    const auto found = byKey_.find({&level, index});
    if (found == byKey_.end()) return nullptr;
    // splice moves the node without copying it, so the iterator in byKey_ stays valid.
    entries_.splice(entries_.begin(), entries_, found->second);
    return found->second->second;
}

HeldCell TCacheCeldas_MPVF::Anyade(HeldCell cell, const TLevelVectorialFast& level, int index) {
    const std::lock_guard guard(lock_);
    const auto [entry, added] = byKey_.try_emplace({&level, index});
    if (!added) return entry->second->second;
    entry->second = entries_.emplace(entries_.begin(), entry->first, cell);
    // The parameter still holds the new cell, so it can't be the one dropped.
    Descarga_Antiguo();
    return cell;
}

void TCacheCeldas_MPVF::Descarga_Antiguo() {
    for (auto entry = entries_.end(); entries_.size() > kCapacity && entry != entries_.begin();) {
        // A count of 1 means that only this list holds the cell.
        if ((--entry)->second.use_count() > 1) continue;
        byKey_.erase(entry->first);
        entry = entries_.erase(entry);
    }
}

void TCacheCeldas_MPVF::VaciaCapa(const TLevelVectorialFast& level) {
    const std::lock_guard guard(lock_);
    // erase answers 1 for a key it removed, so the entry leaves both containers at once.
    entries_.remove_if(
        [&](const auto& entry) { return entry.first.first == &level && byKey_.erase(entry.first); });
}

long long TCacheCeldas_MPVF::Memoria_Usada_Cache() {
    const std::lock_guard guard(lock_);
    long long bytes = 0;
    for (const auto& [key, cell] : entries_) bytes += cell->content.Memory_Used();
    return bytes;
}
