// Precompiled: after a change of comments the compiler cache would defeat "#pragma once".
#ifndef BASE_VECTORES_H
#define BASE_VECTORES_H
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

[[noreturn]] void Error_Vectores_DG_i(int clase, int codigo);  // clase: the kind of list

inline void Verifica_Ptr(const void* p, int codigo = 16) {
    if (!p) Error_Vectores_DG_i(0, codigo);
}

// Sorts the slots from primero to ultimo, ascending, not stable. compara(a, b) answers negative, 0 or
// positive; an inconsistent answer spoils the order, never the memory.
template <class T, class Compara>
void Ordena_Objetos(T** tabla, int primero, int ultimo, const Compara& compara) {
    while (primero < ultimo) {
        const T& pivote = *tabla[primero + (ultimo - primero) / 2];
        int i = primero, j = ultimo;
        while (i <= j) {
            while (i < ultimo && compara(*tabla[i], pivote) < 0) i++;
            while (j > primero && compara(*tabla[j], pivote) > 0) j--;
            if (i <= j) std::swap(tabla[i++], tabla[j--]);
        }
        if (j - primero < ultimo - i) {
            Ordena_Objetos(tabla, primero, j, compara);
            primero = i;
        } else {
            Ordena_Objetos(tabla, i, ultimo, compara);
            ultimo = j;
        }
    }
}

// Walks over the objects of a list, passing over empty slots. The list may grow or shrink meanwhile.
template <class Lista>
class TIteradorVector {
public:
    explicit TIteradorVector(Lista* lista) : lista_(lista) { Busca_Objeto(); }
    decltype(auto) operator*() const { return (*lista_)[i_]; }
    TIteradorVector& operator++() {
        i_++;
        Busca_Objeto();
        return *this;
    }
    bool operator==(std::default_sentinel_t) const { return !lista_->Existe(i_) && i_ >= lista_->Numero(); }

private:
    // Every step asks Existe first, so that the compiler makes one test of them all.
    void Busca_Objeto() {
        if (lista_->Existe(i_)) [[likely]]
            return;
        while (!lista_->Existe(i_) && i_ < lista_->Numero()) i_++;
    }
    Lista* lista_;
    int i_ = 0;
};

// Room taken with the first object, least number of slots to grow by, ownership.
struct TAjustesVector {
    TAjustesVector(int capacidad, int incremento, bool propietaria)
        : capacidad(unsigned(std::max(capacidad, 0))),
          incremento(unsigned(std::clamp(incremento, 0, 1 << 28))),
          propietaria(propietaria) {}
    unsigned capacidad;
    unsigned incremento : 29;
    unsigned propietaria : 1;
    unsigned bloque : 1 = false;    // of a VectorQ: one block is wanted
    unsigned separada : 1 = false;  // of a VectorQ: it holds separate objects now
};

template <class T>
class VectorQ;

// What all lists of separate objects share.
template <class T>
class VectorI {
public:
    VectorI() : VectorI(10) {}
    explicit VectorI(int capacidad, int incremento = 10, bool propietaria = true)
        : ajustes_(capacidad, incremento, propietaria) {}
    VectorI(VectorI&& otra) noexcept : VectorI() { Swap(otra); }
    VectorI& operator=(VectorI&& otra) noexcept {
        if (this != &otra) {
            Vacia();
            Swap(otra);
        }
        return *this;
    }
    ~VectorI() { Vacia(); }

    int Numero() const { return int(tabla_.size()); }  // inner empty slots included
    bool Existe(int i) const { return std::size_t(i) < tabla_.size() && tabla_[std::size_t(i)]; }
    T& operator_clave(int i) { return Objeto(i, 7); }
    const T& operator_claveC(int i) const { return Objeto(i, 9); }
    T& operator[](int i) { return Objeto(i, 7); }
    const T& operator[](int i) const { return Objeto(i, 9); }
    auto begin() { return TIteradorVector<VectorI>(this); }
    auto begin() const { return TIteradorVector<const VectorI>(this); }
    std::default_sentinel_t end() const { return {}; }

    void Num_Maximo(int n) {  // reserves; the count stays
        if (n > 0) Reserva(std::size_t(n));
    }
    void Vacia() { Vacia(ajustes_.propietaria); }
    void Vacia(bool borrar) {  // false: the objects live on and are the caller's
        const auto vieja = std::exchange(tabla_, {});
        if (borrar)
            for (T* o : vieja) delete o;
    }

    // Elimina: closes the gap. Both do nothing past the end.
    void Elimina(int i) { Borra(Eliminado_Objeto(i)); }
    void EliminaUltim() { Elimina(Numero() - 1); }
    // These leave the slot empty; empty slots at the end leave the count.
    void Elimina_sinDesp(int i) { Borra(Suelta(i)); }
    void Elimina_sinDesp_sinDelete(int i) { Suelta(i); }
    // Takes the object out for the caller to keep, and closes the gap; null when there is none.
    T* Eliminado_Objeto(int i) {
        if (!Dentro(i)) return nullptr;
        T* o = tabla_[std::size_t(i)];
        tabla_.erase(tabla_.begin() + i);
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

    // Drops the empty slots and the spare room. Without forzar the room stays when there is none to spare.
    void Compacta(bool forzar = true) {
        std::erase(tabla_, nullptr);
        if (forzar || tabla_.size() < tabla_.capacity()) tabla_.shrink_to_fit();
    }
    void Desplaza(int de, int a) {  // moves one, shifting those between
        Comprueba(de);
        Comprueba(a);
        const auto t = tabla_.begin();
        if (de < a)
            std::rotate(t + de, t + de + 1, t + a + 1);
        else
            std::rotate(t + a, t + de, t + de + 1);
    }
    void Invierte() { std::reverse(tabla_.begin(), tabla_.end()); }
    void Swap(int i, int j) {
        Comprueba(i);
        Comprueba(j);
        std::swap(tabla_[std::size_t(i)], tabla_[std::size_t(j)]);
    }
    void Swap(VectorI& otra) noexcept {  // contents and settings
        std::swap(tabla_, otra.tabla_);
        std::swap(ajustes_, otra.ajustes_);
    }

    int Busca_Numero(const T* o) const {
        const auto sitio = o ? std::find(tabla_.begin(), tabla_.end(), o) : tabla_.end();
        return sitio == tabla_.end() ? -1 : int(sitio - tabla_.begin());
    }
    void QuickSortF(int primero, int ultimo, int (*cmp)(const T&, const T&, void*), void* datos = nullptr) {
        Ordena(primero, ultimo, [=](const T& a, const T& b) { return cmp(a, b, datos); });
    }

protected:
    template <class Compara>
    void Ordena(int primero, int ultimo, const Compara& compara) {
        if (primero >= ultimo) return;
        for (int i = primero; i <= ultimo; i++) Objeto(i, 7);
        Ordena_Objetos(tabla_.data(), primero, ultimo, compara);
    }

    // Stores at pos: an empty slot is filled, an occupied one and those after it move up, past the end
    // the slots between stay empty. codigo is thrown below -1.
    int Pon(T* o, int pos, int codigo) {
        const int n = Numero();
        if (pos != -1 && pos != n) return Inserta(o, pos, codigo);
        Haz_Sitio(std::size_t(n) + 1);
        tabla_.push_back(o);
        return n;
    }

    void Copia(const VectorI& otra) {  // into an empty list
        Reserva(otra.tabla_.size());
        for (const T* o : otra.tabla_) tabla_.push_back(o ? new T(*o) : nullptr);
    }

private:
    friend VectorQ<T>;

    bool Dentro(int i) const { return std::size_t(i) < tabla_.size(); }
    void Comprueba(int i) const {
        if (!Dentro(i)) Error_Vectores_DG_i(1, 7);
    }
    T& Objeto(int i, int codigo) const {
        if (!Dentro(i)) [[unlikely]]
            Error_Vectores_DG_i(1, codigo);
        T* o = tabla_[std::size_t(i)];
        if (!o) [[unlikely]]
            Error_Vectores_DG_i(1, codigo + 1);
        return *o;
    }
    T* Suelta(int i) {
        if (!Dentro(i)) return nullptr;
        T* o = std::exchange(tabla_[std::size_t(i)], nullptr);
        while (!tabla_.empty() && !tabla_.back()) tabla_.pop_back();
        return o;
    }
    void Borra(T* o) {
        if (ajustes_.propietaria) delete o;
    }
    int Inserta(T* o, int pos, int codigo) {
        const int n = Numero();
        if (pos < 0) Error_Vectores_DG_i(1, codigo);
        if (pos > n) {
            Haz_Sitio(std::size_t(pos) + 1);
            tabla_.resize(std::size_t(pos));
            tabla_.push_back(o);
        } else if (!tabla_[std::size_t(pos)]) {
            tabla_[std::size_t(pos)] = o;
        } else {
            Haz_Sitio(std::size_t(n) + 1);
            tabla_.insert(tabla_.begin() + pos, o);
        }
        return pos;
    }
    void Haz_Sitio(std::size_t n) {
        if (n > tabla_.capacity()) [[unlikely]]
            Crece(n);
    }
    [[gnu::noinline]] void Crece(std::size_t n) {
        const std::size_t hay = tabla_.capacity();
        if (hay == 0 && n <= ajustes_.capacidad) return Reserva(ajustes_.capacidad);
        if (!ajustes_.incremento) Error_Vectores_DG_i(1, 6);
        Reserva(std::bit_ceil(std::max(n, hay + ajustes_.incremento)));  // at least doubles in the long run
    }
    void Reserva(std::size_t n) {
        try {
            tabla_.reserve(n);
        } catch (const std::exception&) {
            Error_Vectores_DG_i(1, 11);
        }
    }

    std::vector<T*> tabla_;
    TAjustesVector ajustes_;
};

// The caller's own heap objects. Anyade answers the index.
template <class T>
class VectorP : public VectorI<T> {
public:
    using VectorI<T>::VectorI;

    int Anyade(T* o, int pos = -1) {
        Verifica_Ptr(o);
        return this->Pon(o, pos, 14);
    }
    int Anyade(T& o, int pos = -1) { return Anyade(&o, pos); }
};

// Copies, which the list always owns.
template <class T>
class VectorS : public VectorI<T> {
public:
    VectorS() = default;
    explicit VectorS(int capacidad, int incremento = 10, bool = true) : VectorI<T>(capacidad, incremento) {}
    VectorS(const VectorS& otra) : VectorS() { this->Copia(otra); }
    VectorS(VectorS&&) noexcept = default;
    VectorS& operator=(const VectorS& otra) {
        VectorS copia(otra);
        this->Swap(copia);
        return *this;
    }
    VectorS& operator=(VectorS&&) noexcept = default;

    int Anyade(const T& v, int pos = -1) { return Guarda(std::make_unique<T>(v), pos, 13); }
    int Anyade(T&& v, int pos = -1) { return Guarda(std::make_unique<T>(std::move(v)), pos, 13); }
    // A new default element at pos. In lists of numbers a lone argument is the value instead.
    T& Anyade(std::same_as<int> auto pos) requires(!std::is_arithmetic_v<T>) {
        auto o = std::make_unique<T>();
        T& nuevo = *o;
        Guarda(std::move(o), pos, 12);
        return nuevo;
    }

private:
    int Guarda(std::unique_ptr<T> o, int pos, int codigo) {
        pos = this->Pon(o.get(), pos, codigo);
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
            const int mitad = lo + (hi - lo) / 2;
            if (o < (*this)[mitad])
                hi = mitad;
            else
                lo = mitad + 1;
        }
        return lo;
    }
    // The index of an object equal to k, or -1. k is an object or its key: the objects need == and < with it.
    template <class K>
    int Busca_Numero_Dico(const K& k) const {
        int lo = 0, hi = this->Numero() - 1;
        if (hi < 0) return -1;
        while (lo + 1 < hi) {
            const int mitad = (lo + hi) / 2;
            if ((*this)[mitad] == k) return mitad;
            ((*this)[mitad] < k ? lo : hi) = mitad;
        }
        if ((*this)[lo] == k) return lo;
        return (*this)[hi] == k ? hi : -1;
    }

    void QuickSort() { QuickSort(0, this->Numero() - 1); }
    void QuickSort(int primero, int ultimo) {
        this->Ordena(primero, ultimo, [](const T& a, const T& b) { return a < b ? -1 : b < a ? 1 : 0; });
    }
};

// Copies in ascending order. A number is stored once; equal objects are all kept.
template <class T>
class VectorO : public VectorS<T> {
public:
    using VectorS<T>::VectorS;

    int Anyade(const T& v, int = -1) {
        const int i = Primero_No_Menor(v);
        if (std::is_arithmetic_v<T> && Es_Igual(i, v)) return i;
        return VectorS<T>::Anyade(v, i);
    }
    int Busca_o_Anyade(const T& v) {
        const int i = Primero_No_Menor(v);
        return Es_Igual(i, v) ? i : VectorS<T>::Anyade(v, i);
    }
    int Busca(const T& v) const {
        const int i = Primero_No_Menor(v);
        return Es_Igual(i, v) ? i : -1;
    }
    int Busca_Numero(const T& v) const { return Busca(v); }

private:
    int Primero_No_Menor(const T& v) const {
        int lo = 0, hi = this->Numero();
        while (lo < hi) {
            const int mitad = lo + (hi - lo) / 2;
            if ((*this)[mitad] < v)
                lo = mitad + 1;
            else
                hi = mitad;
        }
        return lo;
    }
    bool Es_Igual(int i, const T& v) const { return i < this->Numero() && !(v < (*this)[i]); }
};

// An array of fixed size. Crea drops the old contents.
template <class T>
class VectorF {
public:
    VectorF(int n = 0) { Crea(n); }
    void Crea(int n) { datos_ = std::vector<T>(std::size_t(std::max(n, 0))); }
    int Numero() const { return int(datos_.size()); }
    T& operator[](long i) {
        if (std::size_t(i) >= datos_.size()) Error_Vectores_DG_i(3, 7);
        return datos_[std::size_t(i)];
    }
    const T& operator[](long i) const {
        if (std::size_t(i) >= datos_.size()) Error_Vectores_DG_i(3, 9);
        return datos_[std::size_t(i)];
    }

private:
    std::vector<T> datos_;
};

// A stack. Desempila and Tope of an empty one throw code 7.
template <class T>
class TPila : public VectorS<T> {
public:
    using VectorS<T>::VectorS;

    void Empila(const T& v) { this->Anyade(v, -1); }
    T& Tope() { return (*this)[this->Numero() - 1]; }
    T Desempila() {
        T v = std::move(Tope());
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
    explicit VectorQ(int capacidad, int incremento = 10, bool propietaria = true, bool bloque = false)
        : sueltos_(capacidad, incremento, propietaria) {
        Ajustes().bloque = bloque;
    }
    VectorQ(const VectorQ& otra) {
        Ajustes() = otra.sueltos_.ajustes_;
        Ajustes().propietaria = true;
        if (Separada()) {
            sueltos_.Reserva(otra.Sitio_Debido());
            sueltos_.Copia(otra.sueltos_);
        } else {
            bloque_.reserve(otra.Sitio_Debido());
            for (const T& o : otra.bloque_) bloque_.push_back(o);
        }
    }
    VectorQ(VectorQ&& otra) noexcept {  // which is left empty, with its settings
        Ajustes() = otra.Ajustes();
        Ajustes().separada = false;
        Swap(otra);
    }
    VectorQ& operator=(VectorQ otra) noexcept {
        Swap(otra);
        return *this;
    }

    int Numero() const { return int(bloque_.size()) + sueltos_.Numero(); }
    bool Existe(int i) const {
        if (En_Bloque(i)) [[likely]]
            return true;
        return sueltos_.Existe(i);
    }
    T& operator_clave(int i) { return const_cast<T&>(Objeto(i, 7)); }
    const T& operator_claveC(int i) const { return Objeto(i, 9); }
    T& operator[](int i) { return const_cast<T&>(Objeto(i, 7)); }
    const T& operator[](int i) const { return Objeto(i, 9); }
    auto begin() { return TIteradorVector<VectorQ>(this); }
    auto begin() const { return TIteradorVector<const VectorQ>(this); }
    std::default_sentinel_t end() const { return {}; }
    // The elements for a hot loop; empty while they are separate objects.
    std::span<T> Bloque() { return bloque_; }
    std::span<const T> Bloque() const { return bloque_; }

    // Reserves. bloque: in one block, unless it would be too large or the list has empty slots.
    void Num_Maximo(int n, bool bloque = false) {
        if (n <= 0) return;
        if (bloque) {
            Ajustes().bloque = true;
            if (Separada() && !Hay_Huecos()) Compacta(true);
        }
        if (Separada() || !Ajustes().bloque || !Cabe(std::size_t(n)))
            Separa().Num_Maximo(n);
        else
            Reserva(std::size_t(n));
    }

    T& Anyade() {                                             // a new default element at the end
        if (bloque_.size() != bloque_.capacity()) [[likely]]  // only a block has room of its own
            return bloque_.emplace_back();
        return Anyade_Creciendo();
    }
    int Anyade(T* o, int pos = -1) {  // a heap object, as in VectorP: none of a block
        Verifica_Ptr(o);
        return Separa().Anyade(o, pos);
    }
    int Anyade(T& o, int pos = -1) { return Anyade(&o, pos); }

    void Vacia() { Vacia(Ajustes().propietaria); }
    void Vacia(bool borrar) {  // false: separate objects live on and are the caller's
        Ajustes().separada = false;
        sueltos_.Vacia(borrar);
        std::vector<T>().swap(bloque_);
    }
    void Elimina(int i) { EliminaEx(i); }
    void EliminaUltim() { EliminaEx(Numero() - 1); }
    bool EliminaP(const T* o) {
        const int i = Busca_Numero(o);
        if (i >= 0) EliminaEx(i);
        return i >= 0;
    }
    // desplaza false: leaves an empty slot. borra false: a separate object lives on and is the caller's;
    // call Expande before taking its address, for an element of a block always ends here.
    void EliminaEx(int i, bool desplaza = true, bool borra = true) {
        if (!Existe(i) && !(desplaza && Separada())) return;
        const bool del_bloque = !Separada();
        if (del_bloque && i == Numero() - 1) return bloque_.pop_back();
        VectorP<T>& lista = Separa();
        T* o = desplaza ? lista.Eliminado_Objeto(i) : lista.Suelta(i);
        if (del_bloque || (borra && Ajustes().propietaria)) delete o;
    }
    T* Elimina_sinDelete(int i) {  // takes it out for the caller to keep; null when there is none
        return i >= 0 && i < Numero() ? Separa().Eliminado_Objeto(i) : nullptr;
    }
    void ReduceElementosA(int n) {
        while (Numero() > std::max(n, 0)) EliminaUltim();
    }

    void Expande() { Separa(); }
    // Drops the empty slots; bloque: brings the elements into one block without spare room.
    void Compacta(bool bloque) {
        sueltos_.Compacta();
        if (!bloque) return;
        Ajustes().bloque = true;
        if (!Separada()) {
            if (bloque_.size() == bloque_.capacity()) return;
            bloque_.shrink_to_fit();
        } else {
            if (!Ajustes().propietaria || !Cabe(std::size_t(Numero()))) return;
            std::vector<T> nuevo;
            nuevo.reserve(std::size_t(Numero()));
            for (T& o : sueltos_) nuevo.push_back(std::move(o));
            Vacia();
            bloque_ = std::move(nuevo);
        }
        Avisa_Movidos();
    }

    void Invierte() {
        if (Separada()) return sueltos_.Invierte();
        std::reverse(bloque_.begin(), bloque_.end());
        Avisa_Movidos();
    }
    void Swap(int i, int j) {
        if (Separada()) return sueltos_.Swap(i, j);
        T &a = operator_clave(i), &b = operator_clave(j);
        std::swap(a, b);
        Avisa_Movido(a);
        Avisa_Movido(b);
    }
    void Swap(VectorQ& otra) noexcept {  // contents and settings
        std::swap(bloque_, otra.bloque_);
        sueltos_.Swap(otra.sueltos_);
    }
    void Reordena(int (*cmp)(const T&, const T&, void*), void* datos = nullptr) {
        if (Separada()) return sueltos_.QuickSortF(0, Numero() - 1, cmp, datos);
        std::vector<T*> orden;
        orden.reserve(bloque_.size());
        for (T& o : bloque_) orden.push_back(&o);
        Ordena_Objetos(orden.data(), 0, Numero() - 1,
                       [=](const T& a, const T& b) { return cmp(a, b, datos); });
        std::vector<T> nuevo;
        nuevo.reserve(bloque_.size());
        for (T* o : orden) nuevo.push_back(std::move(*o));
        bloque_ = std::move(nuevo);
        Avisa_Movidos();
    }
    int Busca_Numero(const T* o) const {
        if (Separada()) return sueltos_.Busca_Numero(o);
        const std::less<const T*> antes;
        const T* primero = bloque_.data();
        return !o || antes(o, primero) || !antes(o, primero + bloque_.size()) ? -1 : int(o - primero);
    }

private:
    static constexpr std::size_t maximo_bloque = 300000003;  // bytes

    static bool Cabe(std::size_t n) { return n <= maximo_bloque / sizeof(T); }
    TAjustesVector& Ajustes() { return sueltos_.ajustes_; }
    bool Separada() const { return sueltos_.ajustes_.separada; }
    // The room that another form or a copy needs: a list that can't grow keeps all it has.
    std::size_t Sitio_Debido() const {
        if (sueltos_.ajustes_.incremento) return std::size_t(Numero());
        return bloque_.capacity() + sueltos_.tabla_.capacity();
    }
    bool Hay_Huecos() const {
        for (int i = 0; i < Numero(); i++)
            if (!Existe(i)) return true;
        return false;
    }
    bool En_Bloque(int i) const { return std::size_t(i) < bloque_.size(); }
    const T& Objeto(int i, int codigo) const {
        if (En_Bloque(i)) [[likely]]
            return bloque_[std::size_t(i)];
        return sueltos_.Objeto(i, codigo);
    }
    // The list of separate objects, into which a block turns here.
    VectorP<T>& Separa() {
        if (Separada()) return sueltos_;
        try {
            sueltos_.Reserva(Sitio_Debido());
            for (T& o : bloque_) sueltos_.Anyade(new T(std::move(o)));
        } catch (...) {  // the block stays as it was
            for (int i = 0; i < sueltos_.Numero(); i++) bloque_[std::size_t(i)] = std::move(sueltos_[i]);
            sueltos_.Vacia(true);
            Avisa_Movidos();
            throw;
        }
        std::vector<T>().swap(bloque_);
        Ajustes().separada = true;
        Avisa_Movidos();
        return sueltos_;
    }
    [[gnu::noinline]] T& Anyade_Creciendo() {
        if (!Separada() && Ajustes().bloque && Crece()) return bloque_.emplace_back();
        auto o = std::make_unique<T>();
        Separa().Anyade(o.get());
        return *o.release();
    }
    // More room in a full block; false when it would get too large.
    bool Crece() {
        const std::size_t hay = bloque_.capacity(), n = hay + 1;
        if (!Cabe(n)) return false;
        if (hay == 0 && Ajustes().capacidad > 0) {
            Reserva(Cabe(Ajustes().capacidad) ? Ajustes().capacidad : n);
            return true;
        }
        if (!Ajustes().incremento) Error_Vectores_DG_i(2, 6);
        const std::size_t nuevo = std::bit_ceil(hay + Ajustes().incremento);
        Reserva(std::min(nuevo, maximo_bloque / sizeof(T)));
        return true;
    }
    void Reserva(std::size_t n) {
        const T* antes = bloque_.data();
        try {
            bloque_.reserve(n);
        } catch (const std::bad_alloc&) {
            Error_Vectores_DG_i(2, 11);
        }
        if (bloque_.data() != antes) Avisa_Movidos();
    }
    static void Avisa_Movido(T& o) {
        if constexpr (requires { o.VectorQ_ReAllocked(); }) o.VectorQ_ReAllocked();
    }
    void Avisa_Movidos() {
        if constexpr (requires(T & t) { t.VectorQ_ReAllocked(); })
            for (T& o : *this) Avisa_Movido(o);
    }

    // Only one of the two has elements or room. Both stand here, so that counting needs no test and
    // the compiler takes it out of loops.
    std::vector<T> bloque_;
    VectorP<T> sueltos_;  // its settings are those of the whole list
};

// Owned objects in order, found by an equal key. Equal ones keep the order of their arrival.
// raiz only exists to be handed back to Busca and Transfiere_a_VectorP.
template <class T>
class TArbolBinarioBusquedaP {
public:
    struct Nodo {};
    Nodo* raiz = nullptr;
    int Numero = 0;

    void Anyade(T* o) {
        Verifica_Ptr(o);
        objetos_.insert(std::unique_ptr<T>(o));
        Numero++;
    }
    T* Busca(Nodo*, const T& clave) {  // null when absent
        const auto sitio = objetos_.lower_bound(clave);
        return sitio == objetos_.end() || clave < **sitio ? nullptr : sitio->get();
    }
    void Transfiere_a_VectorP(Nodo*, VectorP<T>& v) {  // all, in order; the tree is then empty
        while (!objetos_.empty()) {
            auto nodo = objetos_.extract(objetos_.begin());
            v.Anyade(nodo.value().get());
            nodo.value().release();
        }
        Numero = 0;
    }
    void Vacia() {
        objetos_.clear();
        Numero = 0;
    }

private:
    struct Orden {
        using is_transparent = void;
        bool operator()(const std::unique_ptr<T>& a, const std::unique_ptr<T>& b) const { return *a < *b; }
        bool operator()(const std::unique_ptr<T>& a, const T& b) const { return *a < b; }
        bool operator()(const T& a, const std::unique_ptr<T>& b) const { return a < *b; }
    };
    std::multiset<std::unique_ptr<T>, Orden> objetos_;
};

#endif
