/*
 * Keeps the cells of all networks in one list ordered by last use, with a map that finds a cell's
 * place in it. Busca moves what it finds to the front, and Anyade drops from the back until the
 * bytes fit the capacity. The public methods take the lock; Drop and Descarga_Celda_Antigua rely
 * on their caller to hold it.
 */
#include "routing/network/TCacheCeldasRedMapa.h"

// Never destroyed: networks that go at the program's end still leave it.
TCacheCeldasRedMapa& CacheCeldasRed() {
    static auto& cache = *new TCacheCeldasRedMapa;
    return cache;
}

HeldNodes TCacheCeldasRedMapa::Busca(const TRedMapa& network, int cell) {
    const std::lock_guard lock(lock_);
    const auto place = places_.find({&network, cell});
    if (place == places_.end()) return nullptr;
    // Splicing leaves the iterators in `places_` valid.
    entries_.splice(entries_.begin(), entries_, place->second);
    return place->second->data;
}

void TCacheCeldasRedMapa::Anyade(const TRedMapa& network, int cell, HeldNodes data) {
    const std::lock_guard lock(lock_);
    const Key key(&network, cell);
    // Two threads may have loaded the same cell; dropping the earlier one keeps its bytes from
    // being counted twice.
    if (const auto known = places_.find(key); known != places_.end()) Drop(known);
    bytes_ += data->MemoriaUsada();
    entries_.push_front({key, std::move(data)});
    // The newest cell stays even if it alone exceeds the capacity.
    places_[key] = entries_.begin();
    while (bytes_ > capacity && entries_.size() > 1) Descarga_Celda_Antigua();
}

auto TCacheCeldasRedMapa::Drop(Places::iterator place) -> Places::iterator {
    bytes_ -= place->second->data->MemoriaUsada();
    entries_.erase(place->second);
    return places_.erase(place);
}

void TCacheCeldasRedMapa::Descarga_Celda_Antigua() { Drop(places_.find(entries_.back().key)); }

std::vector<HeldNodes> TCacheCeldasRedMapa::CellsOf(const TRedMapa& network) {
    const std::lock_guard lock(lock_);
    std::vector<HeldNodes> cells;
    // Keys are sorted by network first, so its cells stand together from number 0 on.
    for (auto place = places_.lower_bound({&network, 0});
         place != places_.end() && place->first.first == &network; ++place)
        cells.push_back(place->second->data);
    return cells;
}

void TCacheCeldasRedMapa::Vacia(const TRedMapa& network) {
    const std::lock_guard lock(lock_);
    auto place = places_.lower_bound({&network, 0});
    while (place != places_.end() && place->first.first == &network) place = Drop(place);
}

size_t TCacheCeldasRedMapa::MemoriaUsada() {
    const std::lock_guard lock(lock_);
    return bytes_;
}
