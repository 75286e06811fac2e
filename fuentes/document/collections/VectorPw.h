#pragma once
#include <unordered_map>

#include "base/Vectors.h"
#include "elements/TElementoGPS.h"

// The children of a collection, in the order that the user sees. It owns each of them, or only shows it.
//
// Slots may be empty, as in VectorP. Whether it holds an element is told by hash, without touching the
// element: the pointer may be one that has outlived it.
class OwnedOrShownList {
public:
    OwnedOrShownList() = default;
    OwnedOrShownList(const OwnedOrShownList&) = delete;
    OwnedOrShownList& operator=(const OwnedOrShownList&) = delete;
    ~OwnedOrShownList() { Vacia(); }

    int Numero() const { return shown_.Numero(); }
    bool Existe(int i) const { return shown_.Existe(i); }
    TElementoGPS& At(int i) const { return const_cast<TElementoGPS&>(shown_[i]); }
    bool Contains(const TElementoGPS* e) const { return owned_.contains(e); }
    bool Owns(const TElementoGPS* e) const;
    int Busca_Numero(const TElementoGPS* e) const { return Contains(e) ? shown_.Busca_Numero(e) : -1; }

    int Add(TElementoGPS& e, int position, bool own);  // one that it holds already stays where it is
    void Swap(int i, int j) { shown_.Swap(i, j); }
    void Elimina(int i);  // deletes it if it is owned
    void Elimina_sinDelete(int i);
    bool EliminaP_sinDelete(const TElementoGPS* e);  // false: absent
    void Vacia();
    void DeleteOwned();  // those that are only shown stay

private:
    VectorP<TElementoGPS> shown_{10, 10, false};
    std::unordered_map<const TElementoGPS*, bool> owned_;
};

// The same for elements of one class.
template <class T>
class VectorPw : public OwnedOrShownList {
public:
    int Anyade(T& e, int position, bool own) { return Add(e, position, own); }  // -1: at the end
    T& operator[](int i) const { return static_cast<T&>(At(i)); }
    T* Find(const TElementoGPS* e) const {  // null when absent
        return Contains(e) ? static_cast<T*>(const_cast<TElementoGPS*>(e)) : nullptr;
    }
    auto begin() const { return VectorIterator<const VectorPw>(this); }
    std::default_sentinel_t end() const { return {}; }
};
