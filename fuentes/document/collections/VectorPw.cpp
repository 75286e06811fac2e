/*
 * Keeps two records of the same children in step: `shown_` has the order, and `owned_` tells by
 * pointer which are held and which are to be deleted, so whatever removes one must update both.
 */
#include "document/collections/VectorPw.h"

bool OwnedOrShownList::Owns(const TElementoGPS* e) const {
    const auto found = owned_.find(e);
    return found != owned_.end() && found->second;
}

int OwnedOrShownList::Add(TElementoGPS& e, int position, bool own) {
    const auto [entry, isNew] = owned_.try_emplace(&e, own);
    // Adding it again with `own` true takes ownership of an element that was only shown; with
    // false it never gives ownership up.
    entry->second |= own;
    return isNew ? shown_.Anyade(e, position) : shown_.Busca_Numero(&e);
}

void OwnedOrShownList::Elimina(int i) {
    if (!Existe(i)) return;
    // `doomed` deletes the element on return, after both records have dropped it.
    const std::unique_ptr<TElementoGPS> doomed(Owns(&At(i)) ? &At(i) : nullptr);
    Elimina_sinDelete(i);
}

void OwnedOrShownList::Elimina_sinDelete(int i) { owned_.erase(shown_.Eliminado_Objeto(i)); }

bool OwnedOrShownList::EliminaP_sinDelete(const TElementoGPS* e) {
    if (!owned_.erase(e)) return false;
    int i = Numero() - 1;  // lists are emptied from their end
    while (!Existe(i) || &At(i) != e) i--;
    shown_.Eliminado_Objeto(i);
    return true;
}

void OwnedOrShownList::DeleteOwned() {
    // They die when the list is in order again: their ancestors are told, and may look.
    VectorP<TElementoGPS> doomed, before(10, 10, false);
    before.Swap(shown_);
    for (TElementoGPS& e : before) (Owns(&e) ? doomed : shown_).Anyade(e);
    std::erase_if(owned_, [](const auto& entry) { return entry.second; });
}

void OwnedOrShownList::Vacia() {
    DeleteOwned();
    shown_.Vacia();
    owned_.clear();
}
