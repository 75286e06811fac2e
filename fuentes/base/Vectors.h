// Precompiled: after a change of comments the compiler cache would defeat "#pragma once".
#ifndef BASE_VECTORS_H
#define BASE_VECTORS_H
#include <algorithm>
#include <bit>
#include <concepts>
#include <iterator>
#include <memory>
#include <new>
#include <set>
#include <span>
#include <stdexcept>
#include <type_traits>
#include <utility>
#include <vector>

// Lists of objects that keep their place in memory while the list grows.
//
//   VectorP   the caller's own heap objects; the list deletes them when it owns them
//   VectorPO  the same, kept in order by operator<
//   VectorS   copies; VectorO: copies in order; TPila: a stack
//   VectorQ   objects side by side in one block, or one by one
//   VectorF   an array of fixed size
//
// Positions count from 0, -1 means "at the end", and an absent object has index -1.
// A slot may be empty: Existe tells, operator[] throws, and a range-for passes over it.
// VectorS, VectorO, VectorQ and VectorF can be copied, the others only moved or swapped.
// No list has a lock.

// codigo: 6 the list is full and its growth step is 0; 7 bad index, 8 empty slot (9, 10 through
// const access); 11 no memory; 12, 13, 14 position below -1 for a new object, a copy, the caller's
// object; 16 null object.
struct TXErrorVectoresDG {
    int codigo;
};

[[noreturn]] void Error_Vectores_DG_i(int kind, int code);  // kind: the kind of list

inline void Verifica_Ptr(const void* p, int code = 16) {
    if (!p) Error_Vectores_DG_i(0, code);
}

// Sorts the slots from first to last, ascending, not stable. compare(a, b) answers negative, 0 or
// positive; an inconsistent answer spoils the order, never the memory.
template <class T, class Compare>
void SortObjects(T** table, int first, int last, const Compare& compare) {
    while (first < last) {
        const T& pivot = *table[first + (last - first) / 2];
        int i = first, j = last;
        while (i <= j) {
            while (i < last && compare(*table[i], pivot) < 0) i++;
            while (j > first && compare(*table[j], pivot) > 0) j--;
            if (i <= j) std::swap(table[i++], table[j--]);
        }
        if (j - first < last - i) {
            SortObjects(table, first, j, compare);
            first = i;
        } else {
            SortObjects(table, i, last, compare);
            last = j;
        }
    }
}

// Walks over the objects of a list, passing over empty slots. The list may grow or shrink meanwhile.
template <class Lista>
class VectorIterator {
public:
    explicit VectorIterator(Lista* list) : list_(list) { Busca_Objeto(); }
    decltype(auto) operator*() const { return (*list_)[i_]; }
    VectorIterator& operator++() {
        i_++;
        Busca_Objeto();
        return *this;
    }
    bool operator==(std::default_sentinel_t) const { return !list_->Existe(i_) && i_ >= list_->Numero(); }

private:
    // Every step asks Existe first, so that the compiler makes one test of them all.
    void Busca_Objeto() {
        if (list_->Existe(i_)) [[likely]]
            return;
        while (!list_->Existe(i_) && i_ < list_->Numero()) i_++;
    }
    Lista* list_;
    int i_ = 0;
};

// Room taken with the first object, least number of slots to grow by, ownership.
struct VectorSettings {
    VectorSettings(int capacity, int increment, bool isOwner)
        : capacity(unsigned(std::max(capacity, 0))),
          increment(unsigned(std::clamp(increment, 0, 1 << 28))),
          isOwner(isOwner) {}
    unsigned capacity;
    unsigned increment : 29;
    unsigned isOwner : 1;
    unsigned bloque : 1 = false;     // of a VectorQ: one block is wanted
    unsigned separated : 1 = false;  // of a VectorQ: it holds separate objects now
};

template <class T>
class VectorQ;

// What all lists of separate objects share.
template <class T>
class VectorI {
public:
    VectorI() : VectorI(10) {}
    explicit VectorI(int capacity, int increment = 10, bool isOwner = true)
        : settings_(capacity, increment, isOwner) {}
    VectorI(VectorI&& other) noexcept : VectorI() { Swap(other); }
    VectorI& operator=(VectorI&& other) noexcept {
        if (this != &other) {
            Vacia();
            Swap(other);
        }
        return *this;
    }
    ~VectorI() { Vacia(); }

    int Numero() const { return int(table_.size()); }  // inner empty slots included
    bool Existe(int i) const { return std::size_t(i) < table_.size() && table_[std::size_t(i)]; }
    T& operator_clave(int i) { return Object(i, 7); }
    const T& operator_claveC(int i) const { return Object(i, 9); }
    T& operator[](int i) { return Object(i, 7); }
    const T& operator[](int i) const { return Object(i, 9); }
    auto begin() { return VectorIterator<VectorI>(this); }
    auto begin() const { return VectorIterator<const VectorI>(this); }
    std::default_sentinel_t end() const { return {}; }

    void Num_Maximo(int n) {  // reserves; the count stays
        if (n > 0) Reserve(std::size_t(n));
    }
    void Vacia() { Vacia(settings_.isOwner); }
    void Vacia(bool erase) {  // false: the objects live on and are the caller's
        const auto old = std::exchange(table_, {});
        if (erase)
            for (T* o : old) delete o;
    }

    // Elimina: closes the gap. Both do nothing past the end.
    void Elimina(int i) { DeleteObject(Eliminado_Objeto(i)); }
    void EliminaUltim() { Elimina(Numero() - 1); }
    // These leave the slot empty; empty slots at the end leave the count.
    void Elimina_sinDesp(int i) { DeleteObject(LetGo(i)); }
    void Elimina_sinDesp_sinDelete(int i) { LetGo(i); }
    // Takes the object out for the caller to keep, and closes the gap; null when there is none.
    T* Eliminado_Objeto(int i) {
        if (!Dentro(i)) return nullptr;
        T* o = table_[std::size_t(i)];
        table_.erase(table_.begin() + i);
        return o;
    }
    // The first slot that holds this very object; false when absent.
    bool EliminaP(const T* o) {
        const int i = Busca_Numero(o);
        if (i >= 0) Elimina(i);
        return i >= 0;
    }
    bool EliminaP_sinDelete(const T* o) {
        const int i = Busca_Numero(o);
        if (i >= 0) Eliminado_Objeto(i);
        return i >= 0;
    }

    // Drops the empty slots and the spare room. Without force the room stays when there is none to spare.
    void Compacta(bool force = true) {
        std::erase(table_, nullptr);
        if (force || table_.size() < table_.capacity()) table_.shrink_to_fit();
    }
    void Desplaza(int from, int to) {  // moves one, shifting those between
        CheckIndex(from);
        CheckIndex(to);
        const auto t = table_.begin();
        if (from < to)
            std::rotate(t + from, t + from + 1, t + to + 1);
        else
            std::rotate(t + to, t + from, t + from + 1);
    }
    void Invierte() { std::reverse(table_.begin(), table_.end()); }
    void Swap(int i, int j) {
        CheckIndex(i);
        CheckIndex(j);
        std::swap(table_[std::size_t(i)], table_[std::size_t(j)]);
    }
    void Swap(VectorI& other) noexcept {  // contents and settings
        std::swap(table_, other.table_);
        std::swap(settings_, other.settings_);
    }

    int Busca_Numero(const T* o) const {
        const auto place = o ? std::find(table_.begin(), table_.end(), o) : table_.end();
        return place == table_.end() ? -1 : int(place - table_.begin());
    }
    void QuickSortF(int first, int last, int (*cmp)(const T&, const T&, void*), void* data = nullptr) {
        Sort(first, last, [=](const T& a, const T& b) { return cmp(a, b, data); });
    }

protected:
    template <class Compare>
    void Sort(int first, int last, const Compare& compare) {
        if (first >= last) return;
        for (int i = first; i <= last; i++) Object(i, 7);
        SortObjects(table_.data(), first, last, compare);
    }

    // Stores at pos: an empty slot is filled, an occupied one and those after it move up, past the end
    // the slots between stay empty. code is thrown below -1.
    int Set(T* o, int pos, int code) {
        const int n = Numero();
        if (pos != -1 && pos != n) return Inserta(o, pos, code);
        MakeRoom(std::size_t(n) + 1);
        table_.push_back(o);
        return n;
    }

    void CopyFrom(const VectorI& other) {  // into an empty list
        Reserve(other.table_.size());
        for (const T* o : other.table_) table_.push_back(o ? new T(*o) : nullptr);
    }

private:
    friend VectorQ<T>;

    bool Dentro(int i) const { return std::size_t(i) < table_.size(); }
    void CheckIndex(int i) const {
        if (!Dentro(i)) Error_Vectores_DG_i(1, 7);
    }
    T& Object(int i, int code) const {
        if (!Dentro(i)) [[unlikely]]
            Error_Vectores_DG_i(1, code);
        T* o = table_[std::size_t(i)];
        if (!o) [[unlikely]]
            Error_Vectores_DG_i(1, code + 1);
        return *o;
    }
    T* LetGo(int i) {
        if (!Dentro(i)) return nullptr;
        T* o = std::exchange(table_[std::size_t(i)], nullptr);
        while (!table_.empty() && !table_.back()) table_.pop_back();
        return o;
    }
    void DeleteObject(T* o) {
        if (settings_.isOwner) delete o;
    }
    int Inserta(T* o, int pos, int code) {
        const int n = Numero();
        if (pos < 0) Error_Vectores_DG_i(1, code);
        if (pos > n) {
            MakeRoom(std::size_t(pos) + 1);
            table_.resize(std::size_t(pos));
            table_.push_back(o);
        } else if (!table_[std::size_t(pos)]) {
            table_[std::size_t(pos)] = o;
        } else {
            MakeRoom(std::size_t(n) + 1);
            table_.insert(table_.begin() + pos, o);
        }
        return pos;
    }
    void MakeRoom(std::size_t n) {
        if (n > table_.capacity()) [[unlikely]]
            GrowRoom(n);
    }
    [[gnu::noinline]] void GrowRoom(std::size_t n) {
        const std::size_t has = table_.capacity();
        if (has == 0 && n <= settings_.capacity) return Reserve(settings_.capacity);
        if (!settings_.increment) Error_Vectores_DG_i(1, 6);
        Reserve(std::bit_ceil(std::max(n, has + settings_.increment)));  // at least doubles in the long run
    }
    void Reserve(std::size_t n) {
        try {
            table_.reserve(n);
        } catch (const std::exception&) {
            Error_Vectores_DG_i(1, 11);
        }
    }

    std::vector<T*> table_;
    VectorSettings settings_;
};

// The caller's own heap objects. Anyade answers the index.
template <class T>
class VectorP : public VectorI<T> {
public:
    using VectorI<T>::VectorI;

    int Anyade(T* o, int pos = -1) {
        Verifica_Ptr(o);
        return this->Set(o, pos, 14);
    }
    int Anyade(T& o, int pos = -1) { return Anyade(&o, pos); }
};

// Copies, which the list always owns.
template <class T>
class VectorS : public VectorI<T> {
public:
    VectorS() = default;
    explicit VectorS(int capacity, int increment = 10, bool = true) : VectorI<T>(capacity, increment) {}
    VectorS(const VectorS& other) : VectorS() { this->CopyFrom(other); }
    VectorS(VectorS&&) noexcept = default;
    VectorS& operator=(const VectorS& other) {
        VectorS copy(other);
        this->Swap(copy);
        return *this;
    }
    VectorS& operator=(VectorS&&) noexcept = default;

    int Anyade(const T& v, int pos = -1) { return Guarda(std::make_unique<T>(v), pos, 13); }
    int Anyade(T&& v, int pos = -1) { return Guarda(std::make_unique<T>(std::move(v)), pos, 13); }
    // A new default element at pos. In lists of numbers a lone argument is the value instead.
    T& Anyade(std::same_as<int> auto pos) requires(!std::is_arithmetic_v<T>) {
        auto o = std::make_unique<T>();
        T& fresh = *o;
        Guarda(std::move(o), pos, 12);
        return fresh;
    }

private:
    int Guarda(std::unique_ptr<T> o, int pos, int code) {
        pos = this->Set(o.get(), pos, code);
        o.release();
        return pos;
    }
};

// The caller's own heap objects in ascending order; equal ones are kept, the newest last.
template <class T>
class VectorPO : public VectorP<T> {
public:
    using VectorP<T>::VectorP;

    int Anyade(T* o, int pos = -1) {  // -1: at its place in the order
        Verifica_Ptr(o);
        return VectorP<T>::Anyade(o, pos == -1 ? Busca_Posicion(*o) : pos);
    }
    int Anyade(T& o, int pos = -1) { return Anyade(&o, pos); }

    int Busca_Posicion(const T& o) const {
        int lo = 0, hi = this->Numero();
        while (lo < hi) {
            const int half = lo + (hi - lo) / 2;
            if (o < (*this)[half])
                hi = half;
            else
                lo = half + 1;
        }
        return lo;
    }
    // The index of an object equal to k, or -1. k is an object or its key: the objects need == and < with it.
    template <class K>
    int Busca_Numero_Dico(const K& k) const {
        int lo = 0, hi = this->Numero() - 1;
        if (hi < 0) return -1;
        while (lo + 1 < hi) {
            const int half = (lo + hi) / 2;
            if ((*this)[half] == k) return half;
            ((*this)[half] < k ? lo : hi) = half;
        }
        if ((*this)[lo] == k) return lo;
        return (*this)[hi] == k ? hi : -1;
    }

    void QuickSort() { QuickSort(0, this->Numero() - 1); }
    void QuickSort(int first, int last) {
        this->Sort(first, last, [](const T& a, const T& b) { return a < b ? -1 : b < a ? 1 : 0; });
    }
};

// Copies in ascending order. A number is stored once; equal objects are all kept.
template <class T>
class VectorO : public VectorS<T> {
public:
    using VectorS<T>::VectorS;

    int Anyade(const T& v, int = -1) {
        const int i = FirstNotLess(v);
        if (std::is_arithmetic_v<T> && IsEqualAt(i, v)) return i;
        return VectorS<T>::Anyade(v, i);
    }
    int Busca_o_Anyade(const T& v) {
        const int i = FirstNotLess(v);
        return IsEqualAt(i, v) ? i : VectorS<T>::Anyade(v, i);
    }
    int Busca(const T& v) const {
        const int i = FirstNotLess(v);
        return IsEqualAt(i, v) ? i : -1;
    }
    int Busca_Numero(const T& v) const { return Busca(v); }

private:
    int FirstNotLess(const T& v) const {
        int lo = 0, hi = this->Numero();
        while (lo < hi) {
            const int half = lo + (hi - lo) / 2;
            if ((*this)[half] < v)
                lo = half + 1;
            else
                hi = half;
        }
        return lo;
    }
    bool IsEqualAt(int i, const T& v) const { return i < this->Numero() && !(v < (*this)[i]); }
};

// An array of fixed size. Crea drops the old contents.
template <class T>
class VectorF {
public:
    VectorF(int n = 0) { Crea(n); }
    void Crea(int n) { data_ = std::vector<T>(std::size_t(std::max(n, 0))); }
    int Numero() const { return int(data_.size()); }
    T& operator[](long i) {
        if (std::size_t(i) >= data_.size()) Error_Vectores_DG_i(3, 7);
        return data_[std::size_t(i)];
    }
    const T& operator[](long i) const {
        if (std::size_t(i) >= data_.size()) Error_Vectores_DG_i(3, 9);
        return data_[std::size_t(i)];
    }

private:
    std::vector<T> data_;
};

// A stack. Desempila and Tope of an empty one throw code 7.
template <class T>
class TPila : public VectorS<T> {
public:
    using VectorS<T>::VectorS;

    void Empila(const T& v) { this->Anyade(v, -1); }
    T& Top() { return (*this)[this->Numero() - 1]; }
    T Desempila() {
        T v = std::move(Top());
        this->EliminaUltim();
        return v;
    }
};

// Objects side by side in one block (tracks, coordinates), or one by one.
//
// A list made for blocks, by its constructor, Num_Maximo(n, true) or Compacta(true), keeps its block
// while elements are only added by Anyade() and taken from the end. Anything else turns it into separate
// objects, until it is emptied or compacted. Elements of a block move when it grows: each that has a
// public VectorQ_ReAllocked() is then told. Give large elements a noexcept move constructor.
// A list that doesn't own its objects leaves the separate ones to the caller, also those it made itself.
template <class T>
class VectorQ {
public:
    VectorQ() : VectorQ(10) {}
    explicit VectorQ(int capacity, int increment = 10, bool isOwner = true, bool block = false)
        : looseObjects_(capacity, increment, isOwner) {
        Settings().bloque = block;
    }
    VectorQ(const VectorQ& other) {
        Settings() = other.looseObjects_.settings_;
        Settings().isOwner = true;
        if (IsSeparated()) {
            looseObjects_.Reserve(other.RoomDue());
            looseObjects_.CopyFrom(other.looseObjects_);
        } else {
            block_.reserve(other.RoomDue());
            for (const T& o : other.block_) block_.push_back(o);
        }
    }
    VectorQ(VectorQ&& other) noexcept {  // which is left empty, with its settings
        Settings() = other.Settings();
        Settings().separated = false;
        Swap(other);
    }
    VectorQ& operator=(VectorQ other) noexcept {
        Swap(other);
        return *this;
    }

    int Numero() const { return int(block_.size()) + looseObjects_.Numero(); }
    bool Existe(int i) const {
        if (IsInBlock(i)) [[likely]]
            return true;
        return looseObjects_.Existe(i);
    }
    T& operator_clave(int i) { return const_cast<T&>(Object(i, 7)); }
    const T& operator_claveC(int i) const { return Object(i, 9); }
    T& operator[](int i) { return const_cast<T&>(Object(i, 7)); }
    const T& operator[](int i) const { return Object(i, 9); }
    auto begin() { return VectorIterator<VectorQ>(this); }
    auto begin() const { return VectorIterator<const VectorQ>(this); }
    std::default_sentinel_t end() const { return {}; }
    // The elements for a hot loop; empty while they are separate objects.
    std::span<T> Block() { return block_; }
    std::span<const T> Block() const { return block_; }

    // Reserves. block: in one block, unless it would be too large or the list has empty slots.
    void Num_Maximo(int n, bool block = false) {
        if (n <= 0) return;
        if (block) {
            Settings().bloque = true;
            if (IsSeparated() && !HasGaps()) Compacta(true);
        }
        if (IsSeparated() || !Settings().bloque || !Fits(std::size_t(n)))
            Separate().Num_Maximo(n);
        else
            Reserve(std::size_t(n));
    }

    T& Anyade() {                                           // a new default element at the end
        if (block_.size() != block_.capacity()) [[likely]]  // only a block has room of its own
            return block_.emplace_back();
        return AddGrowing();
    }
    int Anyade(T* o, int pos = -1) {  // a heap object, as in VectorP: none of a block
        Verifica_Ptr(o);
        return Separate().Anyade(o, pos);
    }
    int Anyade(T& o, int pos = -1) { return Anyade(&o, pos); }

    void Vacia() { Vacia(Settings().isOwner); }
    void Vacia(bool erase) {  // false: separate objects live on and are the caller's
        Settings().separated = false;
        looseObjects_.Vacia(erase);
        std::vector<T>().swap(block_);
    }
    void Elimina(int i) { EliminaEx(i); }
    void EliminaUltim() { EliminaEx(Numero() - 1); }
    bool EliminaP(const T* o) {
        const int i = Busca_Numero(o);
        if (i >= 0) EliminaEx(i);
        return i >= 0;
    }
    // desplaza false: leaves an empty slot. destroy false: a separate object lives on and is the caller's;
    // call Expande before taking its address, for an element of a block always ends here.
    void EliminaEx(int i, bool closeGap = true, bool destroy = true) {
        if (!Existe(i) && !(closeGap && IsSeparated())) return;
        const bool ofBlock = !IsSeparated();
        if (ofBlock && i == Numero() - 1) return block_.pop_back();
        VectorP<T>& list = Separate();
        T* o = closeGap ? list.Eliminado_Objeto(i) : list.LetGo(i);
        if (ofBlock || (destroy && Settings().isOwner)) delete o;
    }
    T* Elimina_sinDelete(int i) {  // takes it out for the caller to keep; null when there is none
        return i >= 0 && i < Numero() ? Separate().Eliminado_Objeto(i) : nullptr;
    }
    void ReduceElementosA(int n) {
        while (Numero() > std::max(n, 0)) EliminaUltim();
    }

    void Expande() { Separate(); }
    // Drops the empty slots; block: brings the elements into one block without spare room.
    void Compacta(bool block) {
        looseObjects_.Compacta();
        if (!block) return;
        Settings().bloque = true;
        if (!IsSeparated()) {
            if (block_.size() == block_.capacity()) return;
            block_.shrink_to_fit();
        } else {
            if (!Settings().isOwner || !Fits(std::size_t(Numero()))) return;
            std::vector<T> fresh;
            fresh.reserve(std::size_t(Numero()));
            for (T& o : looseObjects_) fresh.push_back(std::move(o));
            Vacia();
            block_ = std::move(fresh);
        }
        TellAllMoved();
    }

    void Invierte() {
        if (IsSeparated()) return looseObjects_.Invierte();
        std::reverse(block_.begin(), block_.end());
        TellAllMoved();
    }
    void Swap(int i, int j) {
        if (IsSeparated()) return looseObjects_.Swap(i, j);
        T &a = operator_clave(i), &b = operator_clave(j);
        std::swap(a, b);
        TellMoved(a);
        TellMoved(b);
    }
    void Swap(VectorQ& other) noexcept {  // contents and settings
        std::swap(block_, other.block_);
        looseObjects_.Swap(other.looseObjects_);
    }
    void Reordena(int (*cmp)(const T&, const T&, void*), void* data = nullptr) {
        if (IsSeparated()) return looseObjects_.QuickSortF(0, Numero() - 1, cmp, data);
        std::vector<T*> order;
        order.reserve(block_.size());
        for (T& o : block_) order.push_back(&o);
        SortObjects(order.data(), 0, Numero() - 1, [=](const T& a, const T& b) { return cmp(a, b, data); });
        std::vector<T> fresh;
        fresh.reserve(block_.size());
        for (T* o : order) fresh.push_back(std::move(*o));
        block_ = std::move(fresh);
        TellAllMoved();
    }
    int Busca_Numero(const T* o) const {
        if (IsSeparated()) return looseObjects_.Busca_Numero(o);
        const std::less<const T*> before;
        const T* first = block_.data();
        return !o || before(o, first) || !before(o, first + block_.size()) ? -1 : int(o - first);
    }

private:
    static constexpr std::size_t kMaxBlock = 300000003;  // bytes

    static bool Fits(std::size_t n) { return n <= kMaxBlock / sizeof(T); }
    VectorSettings& Settings() { return looseObjects_.settings_; }
    bool IsSeparated() const { return looseObjects_.settings_.separated; }
    // The room that another form or a copy needs: a list that can't grow keeps all it has.
    std::size_t RoomDue() const {
        if (looseObjects_.settings_.increment) return std::size_t(Numero());
        return block_.capacity() + looseObjects_.table_.capacity();
    }
    bool HasGaps() const {
        for (int i = 0; i < Numero(); i++)
            if (!Existe(i)) return true;
        return false;
    }
    bool IsInBlock(int i) const { return std::size_t(i) < block_.size(); }
    const T& Object(int i, int code) const {
        if (IsInBlock(i)) [[likely]]
            return block_[std::size_t(i)];
        return looseObjects_.Object(i, code);
    }
    // The list of separate objects, into which a block turns here.
    VectorP<T>& Separate() {
        if (IsSeparated()) return looseObjects_;
        try {
            looseObjects_.Reserve(RoomDue());
            for (T& o : block_) looseObjects_.Anyade(new T(std::move(o)));
        } catch (...) {  // the block stays as it was
            for (int i = 0; i < looseObjects_.Numero(); i++)
                block_[std::size_t(i)] = std::move(looseObjects_[i]);
            looseObjects_.Vacia(true);
            TellAllMoved();
            throw;
        }
        std::vector<T>().swap(block_);
        Settings().separated = true;
        TellAllMoved();
        return looseObjects_;
    }
    [[gnu::noinline]] T& AddGrowing() {
        if (!IsSeparated() && Settings().bloque && GrowRoom()) return block_.emplace_back();
        auto o = std::make_unique<T>();
        Separate().Anyade(o.get());
        return *o.release();
    }
    // More room in a full block; false when it would get too large.
    bool GrowRoom() {
        const std::size_t has = block_.capacity(), n = has + 1;
        if (!Fits(n)) return false;
        if (has == 0 && Settings().capacity > 0) {
            Reserve(Fits(Settings().capacity) ? Settings().capacity : n);
            return true;
        }
        if (!Settings().increment) Error_Vectores_DG_i(2, 6);
        const std::size_t fresh = std::bit_ceil(has + Settings().increment);
        Reserve(std::min(fresh, kMaxBlock / sizeof(T)));
        return true;
    }
    void Reserve(std::size_t n) {
        const T* before = block_.data();
        try {
            block_.reserve(n);
        } catch (const std::bad_alloc&) {
            Error_Vectores_DG_i(2, 11);
        }
        if (block_.data() != before) TellAllMoved();
    }
    static void TellMoved(T& o) {
        if constexpr (requires { o.VectorQ_ReAllocked(); }) o.VectorQ_ReAllocked();
    }
    void TellAllMoved() {
        if constexpr (requires(T & t) { t.VectorQ_ReAllocked(); })
            for (T& o : *this) TellMoved(o);
    }

    // Only one of the two has elements or room. Both stand here, so that counting needs no test and
    // the compiler takes it out of loops.
    std::vector<T> block_;
    VectorP<T> looseObjects_;  // its settings are those of the whole list
};

// Owned objects in order, found by an equal key. Equal ones keep the order of their arrival.
// root only exists to be handed back to Busca and Transfiere_a_VectorP.
template <class T>
class TArbolBinarioBusquedaP {
public:
    struct Nodo {};
    Nodo* raiz = nullptr;
    int Numero = 0;

    void Anyade(T* o) {
        Verifica_Ptr(o);
        objects_.insert(std::unique_ptr<T>(o));
        Numero++;
    }
    T* Busca(Nodo*, const T& key) {  // null when absent
        const auto place = objects_.lower_bound(key);
        return place == objects_.end() || key < **place ? nullptr : place->get();
    }
    void Transfiere_a_VectorP(Nodo*, VectorP<T>& v) {  // all, in order; the tree is then empty
        while (!objects_.empty()) {
            auto node = objects_.extract(objects_.begin());
            v.Anyade(node.value().get());
            node.value().release();
        }
        Numero = 0;
    }
    void Vacia() {
        objects_.clear();
        Numero = 0;
    }

private:
    struct Orden {
        using is_transparent = void;
        bool operator()(const std::unique_ptr<T>& a, const std::unique_ptr<T>& b) const { return *a < *b; }
        bool operator()(const std::unique_ptr<T>& a, const T& b) const { return *a < b; }
        bool operator()(const T& a, const std::unique_ptr<T>& b) const { return a < *b; }
    };
    std::multiset<std::unique_ptr<T>, Orden> objects_;
};

#endif
