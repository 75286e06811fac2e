#include "base/Vectors.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <climits>
#include <numeric>
#include <random>
#include <string>

using testing::ElementsAre;

namespace {

struct Cosa {
    static inline int vivas = 0;
    int n;
    explicit Cosa(int n = 0) : n(n) { vivas++; }
    Cosa(const Cosa& o) : n(o.n) { vivas++; }
    Cosa& operator=(const Cosa&) = default;
    ~Cosa() { vivas--; }
    bool operator<(const Cosa& o) const { return n < o.n; }
    bool operator==(const Cosa& o) const { return n == o.n; }
    bool operator<(int k) const { return n < k; }
    bool operator==(int k) const { return n == k; }
};

// The numbers in the slots, -1 for an empty one.
template <class Lista>
std::vector<int> Contenido(const Lista& v) {
    std::vector<int> t;
    for (int i = 0; i < v.Numero(); i++) t.push_back(v.Existe(i) ? v[i].n : -1);
    return t;
}

template <class Lista>
void Llena(Lista& v, std::initializer_list<int> numeros) {
    for (int n : numeros) v.Anyade(new Cosa(n));
}

int Compara(const Cosa& a, const Cosa& b, void*) { return a.n - b.n; }

template <class F>
int Codigo(F f) {
    try {
        f();
    } catch (const TXErrorVectoresDG& e) {
        return e.codigo;
    }
    return 0;
}

// Lists of both kinds that hold the caller's objects behave alike.
template <class T>
class ListasDeObjetos : public testing::Test {
    void TearDown() override { EXPECT_EQ(Cosa::vivas, 0); }
};
using Clases = testing::Types<VectorP<Cosa>, VectorQ<Cosa>>;
TYPED_TEST_SUITE(ListasDeObjetos, Clases);

TYPED_TEST(ListasDeObjetos, PutsObjectsWhereTold) {
    TypeParam v;
    EXPECT_EQ(v.Anyade(new Cosa(1)), 0);
    EXPECT_EQ(v.Anyade(new Cosa(2), 0), 0);
    EXPECT_EQ(v.Anyade(new Cosa(3), 4), 4);
    EXPECT_THAT(Contenido(v), ElementsAre(2, 1, -1, -1, 3));
    EXPECT_EQ(v.Anyade(new Cosa(4), 2), 2);
    EXPECT_EQ(v.Anyade(new Cosa(5), 1), 1);
    EXPECT_THAT(Contenido(v), ElementsAre(2, 5, 1, 4, -1, 3));

    std::vector<int> vistos;
    for (const Cosa& c : v) vistos.push_back(c.n);
    EXPECT_THAT(vistos, ElementsAre(2, 5, 1, 4, 3));
    v.Invierte();
    v.Swap(0, 2);
    EXPECT_THAT(Contenido(v), ElementsAre(4, -1, 3, 1, 5, 2));
}

TYPED_TEST(ListasDeObjetos, DeletesOnlyWhatItOwns) {
    TypeParam v;
    Llena(v, {0, 1, 2, 3});
    v.Elimina(1);
    v.Elimina(7);
    EXPECT_TRUE(v.EliminaP(&v[2]));
    EXPECT_FALSE(v.EliminaP(nullptr));
    EXPECT_THAT(Contenido(v), ElementsAre(0, 2));
    EXPECT_EQ(Cosa::vivas, 2);

    Cosa* primero = &v[0];
    Cosa* segundo = &v[1];
    v.Vacia(false);
    EXPECT_EQ(Cosa::vivas, 2);
    TypeParam ajena(10, 10, false);
    ajena.Anyade(primero);
    ajena.Anyade(*segundo);
    ajena.EliminaUltim();
    ajena.Vacia();
    EXPECT_EQ(Cosa::vivas, 2);
    delete primero;
    delete segundo;
}

TYPED_TEST(ListasDeObjetos, TellsWhatIsWrong) {
    TypeParam v;
    Llena(v, {1});
    v.Anyade(new Cosa(2), 2);
    const TypeParam& c = v;
    Cosa suelta;
    TypeParam llena(1, 0, false);
    llena.Anyade(suelta);
    EXPECT_EQ(Codigo([&] { v[3]; }), 7);
    EXPECT_EQ(Codigo([&] { v.operator_clave(-1); }), 7);
    EXPECT_EQ(Codigo([&] { v[1]; }), 8);
    EXPECT_EQ(Codigo([&] { c[3]; }), 9);
    EXPECT_EQ(Codigo([&] { c.operator_claveC(1); }), 10);
    EXPECT_EQ(Codigo([&] { v.Anyade(suelta, -2); }), 14);
    EXPECT_EQ(Codigo([&] { v.Anyade(static_cast<Cosa*>(nullptr)); }), 16);
    EXPECT_EQ(Codigo([&] { llena.Anyade(suelta); }), 6);
}

TEST(VectorP, LeavesAndClosesGaps) {
    VectorP<Cosa> v;
    Llena(v, {0, 1, 2, 3, 4});
    v.Elimina_sinDesp(1);
    v.Elimina_sinDesp(3);
    v.Elimina_sinDesp(4);
    EXPECT_THAT(Contenido(v), ElementsAre(0, -1, 2));
    delete v.Eliminado_Objeto(0);
    v.Compacta(false);
    Llena(v, {5, 6, 7});
    v.Desplaza(0, 2);
    EXPECT_THAT(Contenido(v), ElementsAre(5, 6, 2, 7));
    v.Desplaza(3, 1);
    EXPECT_THAT(Contenido(v), ElementsAre(5, 7, 6, 2));

    VectorP<Cosa> otra = std::move(v);
    EXPECT_EQ(v.Numero(), 0);
    v.Swap(otra);
    EXPECT_EQ(v.Numero(), 4);
}

TEST(VectorP, SortsAndSurvivesASenselessOrder) {
    std::mt19937 azar(7);
    VectorP<Cosa> v;
    std::vector<int> esperado;
    for (int i = 0; i < 3000; i++) {
        esperado.push_back(int(azar() % 500));
        v.Anyade(new Cosa(esperado.back()));
    }
    std::sort(esperado.begin() + 10, esperado.end() - 10);
    v.QuickSortF(10, v.Numero() - 11, Compara);
    EXPECT_EQ(Contenido(v), esperado);

    for (int respuesta : {-1, 1, 0}) {
        v.QuickSortF(
            0, v.Numero() - 1, [](const Cosa&, const Cosa&, void* r) { return *static_cast<int*>(r); },
            &respuesta);
        auto numeros = Contenido(v);
        std::sort(numeros.begin(), numeros.end());
        std::sort(esperado.begin(), esperado.end());
        EXPECT_EQ(numeros, esperado);
    }
}

TEST(VectorPO, KeepsOrderAndFindsByKey) {
    VectorPO<Cosa> v;
    Llena(v, {5, 1, 9, 5, 3});
    EXPECT_THAT(Contenido(v), ElementsAre(1, 3, 5, 5, 9));
    EXPECT_EQ(v.Busca_Posicion(Cosa(5)), 4);
    for (int k : {1, 3, 9}) EXPECT_EQ(v[v.Busca_Numero_Dico(k)].n, k);
    for (int k : {0, 4, 10}) EXPECT_EQ(v.Busca_Numero_Dico(Cosa(k)), -1);
    EXPECT_EQ(VectorPO<Cosa>().Busca_Numero_Dico(1), -1);

    v.Anyade(new Cosa(7), 0);
    v.QuickSort();
    EXPECT_THAT(Contenido(v), ElementsAre(1, 3, 5, 5, 7, 9));
}

TEST(VectorO, StoresNumbersOnceAndAllObjects) {
    VectorO<int> numeros;
    for (int n : {4, 2, 4, 1}) numeros.Anyade(n);
    EXPECT_EQ(numeros.Numero(), 3);
    EXPECT_EQ(numeros.Busca_o_Anyade(3), 2);
    EXPECT_EQ(numeros.Busca_o_Anyade(4), 3);
    EXPECT_EQ(numeros.Busca_Numero(2), 1);
    EXPECT_EQ(numeros.Busca(9), -1);

    VectorO<Cosa> cosas;
    for (int n : {4, 2, 4}) cosas.Anyade(Cosa(n));
    EXPECT_THAT(Contenido(cosas), ElementsAre(2, 4, 4));
    EXPECT_EQ(cosas.Busca_o_Anyade(Cosa(4)), 1);
}

TEST(VectorS, CopiesAndKeepsAddresses) {
    VectorS<std::string> v(2, 1);
    v.Anyade("uno");
    const std::string* sitio = &v[0];
    for (int i = 0; i < 100; i++) v.Anyade(v[0]);
    EXPECT_EQ(sitio, &v[0]);
    v.Anyade(-1) = "fin";
    v.Anyade(0) = "cero";
    EXPECT_EQ(v[0] + v[1] + v[v.Numero() - 1], "cerounofin");

    v.Elimina_sinDesp(1);
    VectorS<std::string> copia = v;
    copia = copia = v;
    v.Vacia();
    EXPECT_EQ(copia.Numero(), 103);
    EXPECT_FALSE(copia.Existe(1));
    EXPECT_EQ(copia[0], "cero");

    VectorS<int> numeros;
    numeros.Anyade(-1);
    EXPECT_EQ(numeros[0], -1);
    VectorS<double> reales(10, 10, false);
    reales.Anyade(3);
    EXPECT_EQ(reales[0], 3);
}

// Knows where it lies, as elements with children do.
struct Punto {
    int n = 0;
    Punto* yo = this;
    Punto() = default;
    Punto(const Punto& o) : n(o.n) {}
    Punto& operator=(const Punto& o) {
        n = o.n;
        return *this;
    }
    void VectorQ_ReAllocked() { yo = this; }
};

void Comprueba_Sitios(const VectorQ<Punto>& v) {
    for (const Punto& p : v) EXPECT_EQ(p.yo, &p);
}

TEST(VectorQ, KeepsItsBlockWhileItGrows) {
    VectorQ<Punto> v(10, 10, true, true);
    for (int i = 0; i < 1000; i++) v.Anyade().n = i;
    Comprueba_Sitios(v);
    ASSERT_EQ(v.Bloque().size(), 1000u);
    v.EliminaUltim();
    v.ReduceElementosA(500);
    EXPECT_EQ(v.Bloque().size(), 500u);
    v.Swap(7, 8);
    EXPECT_EQ(v[8].n, 7);
    v.Invierte();
    EXPECT_EQ(v[491].n, 7);
    v.Invierte();
    v.Swap(7, 8);
    Comprueba_Sitios(v);
    EXPECT_EQ(v.Busca_Numero(&v[7]), 7);
    const Punto ajeno;
    EXPECT_EQ(v.Busca_Numero(&ajeno), -1);

    const std::unique_ptr<Punto> fuera(v.Elimina_sinDelete(499));
    EXPECT_EQ(fuera->n, 499);
    v.EliminaEx(3);
    v.EliminaEx(5, false);
    EXPECT_TRUE(v.Bloque().empty());
    EXPECT_EQ(v.Numero(), 498);
    EXPECT_FALSE(v.Existe(5));
    Comprueba_Sitios(v);

    v.Compacta(true);
    EXPECT_EQ(v.Bloque().size(), 497u);
    EXPECT_EQ(v[3].n + v[5].n, 4 + 7);
    Comprueba_Sitios(v);
    const VectorQ<Punto> copia = v;
    EXPECT_EQ(copia[496].n, 498);
}

TEST(VectorQ, LosesNothingWhenAnUnusedBlockIsGivenUp) {
    VectorQ<Punto> v;
    v.Num_Maximo(10, true);
    v.Anyade(new Punto);
    v.Anyade().n = 7;
    ASSERT_EQ(v.Numero(), 2);
    EXPECT_EQ(v[0].n, 0);
    EXPECT_EQ(v[1].n, 7);
}

TEST(VectorQ, ChecksIndexesInBothForms) {
    for (bool bloque : {true, false}) {
        VectorQ<Punto> v(10, 10, true, bloque);
        v.Anyade();
        EXPECT_TRUE(v.Existe(0));
        for (int i : {-1, 1, INT_MIN, INT_MAX}) {
            EXPECT_FALSE(v.Existe(i));
            EXPECT_EQ(Codigo([&] { v[i]; }), 7);
            EXPECT_EQ(Codigo([&] { std::as_const(v)[i]; }), 9);
        }
    }
}

TEST(VectorQ, KeepsItsBlockWhenMemoryRunsOut) {
    struct Escaso {
        std::string texto;
        static void* operator new(std::size_t n) {
            static int pedidos = 0;
            if (++pedidos % 3 == 0) throw std::bad_alloc();
            return ::operator new(n);
        }
        static void operator delete(void* p) { ::operator delete(p); }
    };
    VectorQ<Escaso> v(10, 10, true, true);
    for (const char* t : {"a", "b", "c", "d"}) v.Anyade().texto = t;
    EXPECT_THROW(v.Expande(), std::bad_alloc);
    std::string todo;
    for (const Escaso& e : v) todo += e.texto;
    EXPECT_EQ(todo, "abcd");
}

TEST(VectorQ, KeepsAFixedRoomInCopiesAndBothForms) {
    for (bool separa : {false, true}) {
        VectorQ<Punto> v(3, 0, true, true);
        v.Anyade();
        if (separa) v.Expande();
        VectorQ<Punto> copia = v;
        for (VectorQ<Punto>* lista : {&v, &copia}) {
            lista->Anyade();
            lista->Anyade();
            EXPECT_EQ(Codigo([&] { lista->Anyade(); }), 6);
        }
    }
}

TEST(VectorQ, SortsBothForms) {
    for (bool bloque : {true, false}) {
        VectorQ<Punto> v(10, 10, true, bloque);
        for (int n : {3, 1, 2}) v.Anyade().n = n;
        v.Reordena([](const Punto& a, const Punto& b, void*) { return a.n - b.n; });
        EXPECT_EQ(v[0].n * 100 + v[1].n * 10 + v[2].n, 123);
        EXPECT_EQ(v.Bloque().size(), bloque ? 3u : 0u);
        Comprueba_Sitios(v);
    }
}

TEST(VectorQ, RefusesTooLargeABlock) {
    struct Grande {
        char c[1000000];
    };
    VectorQ<Grande> v;
    v.Num_Maximo(300, true);
    v.Anyade();
    EXPECT_EQ(v.Bloque().size(), 1u);
    v.Num_Maximo(301, true);
    EXPECT_TRUE(v.Bloque().empty());
    EXPECT_EQ(v.Numero(), 1);
}

TEST(OtherLists, StackArrayAndTree) {
    TPila<int> pila;
    pila.Empila(1);
    pila.Empila(2);
    pila.Tope() += 10;
    EXPECT_EQ(pila.Desempila(), 12);
    EXPECT_EQ(pila.Desempila(), 1);
    EXPECT_EQ(Codigo([&] { pila.Desempila(); }), 7);

    VectorF<int> fijo(3);
    fijo[2] = 5;
    fijo.Crea(2);
    EXPECT_EQ(fijo[1], 0);
    EXPECT_EQ(Codigo([&] { fijo[2]; }), 7);

    TArbolBinarioBusquedaP<Cosa> arbol;
    for (int n : {5, 2, 8, 2}) arbol.Anyade(new Cosa(n));
    EXPECT_EQ(arbol.Busca(arbol.raiz, Cosa(8))->n, 8);
    EXPECT_EQ(arbol.Busca(arbol.raiz, Cosa(3)), nullptr);
    VectorP<Cosa> v;
    arbol.Transfiere_a_VectorP(arbol.raiz, v);
    EXPECT_THAT(Contenido(v), ElementsAre(2, 2, 5, 8));
    EXPECT_EQ(arbol.Numero, 0);
}

}  // namespace
