/*
 * Tests the list templates: lists of separate objects, lists that can keep their elements in one
 * block, sorted lists, lists of values, and a stack, an array and a tree. Thing counts its living
 * objects, which reveals leaks and double deletion, while Point knows its own address, which
 * reveals elements moved without notice. ContentOf and Codigo turn a list's slots and its errors
 * into plain numbers that the tests can compare.
 */
#include "base/Vectors.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <climits>
#include <numeric>
#include <random>
#include <string>

using testing::ElementsAre;

namespace {

// Constructors, including the copying one, raise the count and the destructor lowers it;
// assignment creates no object and leaves it alone. The comparisons with int let a sorted list be
// searched by a bare key, since the explicit constructor prevents a silent conversion.
struct Thing {
    static inline int vivas = 0;
    int n;
    explicit Thing(int n = 0) : n(n) { vivas++; }
    Thing(const Thing& o) : n(o.n) { vivas++; }
    Thing& operator=(const Thing&) = default;
    ~Thing() { vivas--; }
    bool operator<(const Thing& o) const { return n < o.n; }
    bool operator==(const Thing& o) const { return n == o.n; }
    bool operator<(int k) const { return n < k; }
    bool operator==(int k) const { return n == k; }
};

// The numbers in the slots, -1 for an empty one.
template <class Lista>
std::vector<int> ContentOf(const Lista& v) {
    std::vector<int> t;
    // Existe has to be asked first, because indexing an empty slot throws.
    for (int i = 0; i < v.Numero(); i++) t.push_back(v.Existe(i) ? v[i].n : -1);
    return t;
}

template <class Lista>
void Fill(Lista& v, std::initializer_list<int> numbers) {
    // The list takes over the new objects and deletes them.
    for (int n : numbers) v.Anyade(new Thing(n));
}

int Compare(const Thing& a, const Thing& b, void*) { return a.n - b.n; }

// Gives the code of the list error that f throws, or 0 if it throws nothing. Exceptions of other
// types pass through.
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
class ObjectLists : public testing::Test {
    // The test's own lists are gone by now, so any other count means a leak or a double deletion.
    void TearDown() override { EXPECT_EQ(Thing::vivas, 0); }
};
using Kinds = testing::Types<VectorP<Thing>, VectorQ<Thing>>;
TYPED_TEST_SUITE(ObjectLists, Kinds);

TYPED_TEST(ObjectLists, PutsObjectsWhereTold) {
    TypeParam v;
    EXPECT_EQ(v.Anyade(new Thing(1)), 0);
    EXPECT_EQ(v.Anyade(new Thing(2), 0), 0);
    // A position past the end leaves empty slots in between.
    EXPECT_EQ(v.Anyade(new Thing(3), 4), 4);
    EXPECT_THAT(ContentOf(v), ElementsAre(2, 1, -1, -1, 3));
    // An empty slot is filled in place, whereas the next call hits an occupied one and shifts the
    // rest up.
    EXPECT_EQ(v.Anyade(new Thing(4), 2), 2);
    EXPECT_EQ(v.Anyade(new Thing(5), 1), 1);
    EXPECT_THAT(ContentOf(v), ElementsAre(2, 5, 1, 4, -1, 3));

    std::vector<int> seen;
    // Iteration skips the gap: five objects from six slots.
    for (const Thing& c : v) seen.push_back(c.n);
    EXPECT_THAT(seen, ElementsAre(2, 5, 1, 4, 3));
    v.Invierte();
    v.Swap(0, 2);
    EXPECT_THAT(ContentOf(v), ElementsAre(4, -1, 3, 1, 5, 2));
}

TYPED_TEST(ObjectLists, DeletesOnlyWhatItOwns) {
    TypeParam v;
    Fill(v, {0, 1, 2, 3});
    v.Elimina(1);
    // A position out of range is ignored.
    v.Elimina(7);
    EXPECT_TRUE(v.EliminaP(&v[2]));
    EXPECT_FALSE(v.EliminaP(nullptr));
    EXPECT_THAT(ContentOf(v), ElementsAre(0, 2));
    EXPECT_EQ(Thing::vivas, 2);

    Thing* primero = &v[0];
    Thing* second = &v[1];
    // The false empties the list without deleting, so both objects now belong to the test.
    v.Vacia(false);
    EXPECT_EQ(Thing::vivas, 2);
    // The third argument makes a list that does not own its objects, so neither removing nor
    // emptying may delete them.
    TypeParam foreign(10, 10, false);
    foreign.Anyade(primero);
    foreign.Anyade(*second);
    foreign.EliminaUltim();
    foreign.Vacia();
    EXPECT_EQ(Thing::vivas, 2);
    delete primero;
    delete second;
}

TYPED_TEST(ObjectLists, TellsWhatIsWrong) {
    TypeParam v;
    Fill(v, {1});
    // Leaves slot 1 empty, which has a different error code from a position out of range. Constant
    // access has its own pair of codes.
    v.Anyade(new Thing(2), 2);
    const TypeParam& c = v;
    Thing isLoose;
    // Room for one and a growth of 0 make the second object fail with code 6.
    TypeParam full(1, 0, false);
    full.Anyade(isLoose);
    EXPECT_EQ(Codigo([&] { v[3]; }), 7);
    EXPECT_EQ(Codigo([&] { v.operator_clave(-1); }), 7);
    EXPECT_EQ(Codigo([&] { v[1]; }), 8);
    EXPECT_EQ(Codigo([&] { c[3]; }), 9);
    EXPECT_EQ(Codigo([&] { c.operator_claveC(1); }), 10);
    EXPECT_EQ(Codigo([&] { v.Anyade(isLoose, -2); }), 14);
    EXPECT_EQ(Codigo([&] { v.Anyade(static_cast<Thing*>(nullptr)); }), 16);
    EXPECT_EQ(Codigo([&] { full.Anyade(isLoose); }), 6);
}

TEST(VectorP, LeavesAndClosesGaps) {
    VectorP<Thing> v;
    Fill(v, {0, 1, 2, 3, 4});
    v.Elimina_sinDesp(1);
    v.Elimina_sinDesp(3);
    // Removing the last object also drops the gap left before it, so the count falls from 5 to 3.
    v.Elimina_sinDesp(4);
    EXPECT_THAT(ContentOf(v), ElementsAre(0, -1, 2));
    // The object leaves the list undeleted, and the caller has to delete it.
    delete v.Eliminado_Objeto(0);
    v.Compacta(false);
    Fill(v, {5, 6, 7});
    // Moves the object at 0 to position 2 and closes up behind it: 2, 5, 6, 7 becomes 5, 6, 2, 7.
    v.Desplaza(0, 2);
    EXPECT_THAT(ContentOf(v), ElementsAre(5, 6, 2, 7));
    v.Desplaza(3, 1);
    EXPECT_THAT(ContentOf(v), ElementsAre(5, 7, 6, 2));

    VectorP<Thing> otra = std::move(v);
    EXPECT_EQ(v.Numero(), 0);
    v.Swap(otra);
    EXPECT_EQ(v.Numero(), 4);
}

TEST(VectorP, SortsAndSurvivesASenselessOrder) {
    // The fixed seed repeats the same numbers in each run. With 500 values for 3000 objects there
    // are many duplicates.
    std::mt19937 random(7);
    VectorP<Thing> v;
    std::vector<int> expected;
    for (int i = 0; i < 3000; i++) {
        expected.push_back(int(random() % 500));
        v.Anyade(new Thing(expected.back()));
    }
    std::sort(expected.begin() + 10, expected.end() - 10);
    // Both limits are included, and the ten objects at either end must stay where they are.
    v.QuickSortF(10, v.Numero() - 11, Compare);
    EXPECT_EQ(ContentOf(v), expected);

    // A comparison that always gives the same answer defines no order. The sort must still end and
    // keep every object, so only the sorted contents are compared.
    for (int answer : {-1, 1, 0}) {
        v.QuickSortF(
            0, v.Numero() - 1, [](const Thing&, const Thing&, void* r) { return *static_cast<int*>(r); },
            &answer);
        auto numbers = ContentOf(v);
        std::sort(numbers.begin(), numbers.end());
        std::sort(expected.begin(), expected.end());
        EXPECT_EQ(numbers, expected);
    }
}

TEST(VectorPO, KeepsOrderAndFindsByKey) {
    VectorPO<Thing> v;
    Fill(v, {5, 1, 9, 5, 3});
    EXPECT_THAT(ContentOf(v), ElementsAre(1, 3, 5, 5, 9));
    // The place for a new 5 lies behind the equal ones.
    EXPECT_EQ(v.Busca_Posicion(Thing(5)), 4);
    for (int k : {1, 3, 9}) EXPECT_EQ(v[v.Busca_Numero_Dico(k)].n, k);
    for (int k : {0, 4, 10}) EXPECT_EQ(v.Busca_Numero_Dico(Thing(k)), -1);
    EXPECT_EQ(VectorPO<Thing>().Busca_Numero_Dico(1), -1);

    // An explicit position bypasses the order until QuickSort restores it.
    v.Anyade(new Thing(7), 0);
    v.QuickSort();
    EXPECT_THAT(ContentOf(v), ElementsAre(1, 3, 5, 5, 7, 9));
}

TEST(VectorO, StoresNumbersOnceAndAllObjects) {
    VectorO<int> numbers;
    for (int n : {4, 2, 4, 1}) numbers.Anyade(n);
    EXPECT_EQ(numbers.Numero(), 3);
    // 3 is new and goes in at position 2, which pushes 4 to position 3, where the next call finds
    // it.
    EXPECT_EQ(numbers.Busca_o_Anyade(3), 2);
    EXPECT_EQ(numbers.Busca_o_Anyade(4), 3);
    EXPECT_EQ(numbers.Busca_Numero(2), 1);
    EXPECT_EQ(numbers.Busca(9), -1);

    VectorO<Thing> things;
    // Unlike numbers, equal objects are all kept.
    for (int n : {4, 2, 4}) things.Anyade(Thing(n));
    EXPECT_THAT(ContentOf(things), ElementsAre(2, 4, 4));
    EXPECT_EQ(things.Busca_o_Anyade(Thing(4)), 1);
}

TEST(VectorS, CopiesAndKeepsAddresses) {
    VectorS<std::string> v(2, 1);
    v.Anyade("uno");
    const std::string* place = &v[0];
    // Adds a string that lies in the list itself, so the source must stay valid while the list
    // grows.
    for (int i = 0; i < 100; i++) v.Anyade(v[0]);
    EXPECT_EQ(place, &v[0]);
    // For strings the number is a position, with -1 for the end. In the list of int below, -1 is
    // the value stored.
    v.Anyade(-1) = "fin";
    v.Anyade(0) = "cero";
    EXPECT_EQ(v[0] + v[1] + v[v.Numero() - 1], "cerounofin");

    v.Elimina_sinDesp(1);
    VectorS<std::string> copia = v;
    // The right assignment runs first, and the left one then assigns the result to copia again.
    copia = copia = v;
    v.Vacia();
    EXPECT_EQ(copia.Numero(), 103);
    EXPECT_FALSE(copia.Existe(1));
    EXPECT_EQ(copia[0], "cero");

    VectorS<int> numbers;
    numbers.Anyade(-1);
    EXPECT_EQ(numbers[0], -1);
    VectorS<double> reales(10, 10, false);
    reales.Anyade(3);
    EXPECT_EQ(reales[0], 3);
}

// Knows where it lies, as elements with children do.
struct Point {
    int n = 0;
    Point* self = this;
    Point() = default;
    // Copies leave self alone, so it points to the new object and not to the source.
    Point(const Point& o) : n(o.n) {}
    Point& operator=(const Point& o) {
        n = o.n;
        return *this;
    }
    // Repairs self after the list has moved the element in memory without running a constructor.
    void VectorQ_ReAllocked() { self = this; }
};

void CheckPlaces(const VectorQ<Point>& v) {
    for (const Point& p : v) EXPECT_EQ(p.self, &p);
}

TEST(VectorQ, KeepsItsBlockWhileItGrows) {
    // Starts as one block with room for 10, so a thousand elements force it to grow many times.
    VectorQ<Point> v(10, 10, true, true);
    for (int i = 0; i < 1000; i++) v.Anyade().n = i;
    CheckPlaces(v);
    ASSERT_EQ(v.Block().size(), 1000u);
    v.EliminaUltim();
    v.ReduceElementosA(500);
    EXPECT_EQ(v.Block().size(), 500u);
    v.Swap(7, 8);
    EXPECT_EQ(v[8].n, 7);
    v.Invierte();
    // In 500 elements, position 8 is mirrored to 499 - 8 = 491.
    EXPECT_EQ(v[491].n, 7);
    v.Invierte();
    v.Swap(7, 8);
    CheckPlaces(v);
    EXPECT_EQ(v.Busca_Numero(&v[7]), 7);
    const Point foreign;
    EXPECT_EQ(v.Busca_Numero(&foreign), -1);

    // The caller owns the element taken out and must be able to delete it alone.
    const std::unique_ptr<Point> fuera(v.Elimina_sinDelete(499));
    EXPECT_EQ(fuera->n, 499);
    v.EliminaEx(3);
    // The false leaves a gap at 5, and a list with a gap offers no block.
    v.EliminaEx(5, false);
    EXPECT_TRUE(v.Block().empty());
    EXPECT_EQ(v.Numero(), 498);
    EXPECT_FALSE(v.Existe(5));
    CheckPlaces(v);

    v.Compacta(true);
    EXPECT_EQ(v.Block().size(), 497u);
    // The numbers 3 and 6 are gone, so positions 3 and 5 hold 4 and 7.
    EXPECT_EQ(v[3].n + v[5].n, 4 + 7);
    CheckPlaces(v);
    const VectorQ<Point> copia = v;
    EXPECT_EQ(copia[496].n, 498);
}

TEST(VectorQ, LosesNothingWhenAnUnusedBlockIsGivenUp) {
    VectorQ<Point> v;
    v.Num_Maximo(10, true);
    // This object was allocated outside the block that was asked for, and the list must keep it
    // all the same.
    v.Anyade(new Point);
    v.Anyade().n = 7;
    ASSERT_EQ(v.Numero(), 2);
    EXPECT_EQ(v[0].n, 0);
    EXPECT_EQ(v[1].n, 7);
}

TEST(VectorQ, ChecksIndexesInBothForms) {
    for (bool bloque : {true, false}) {
        VectorQ<Point> v(10, 10, true, bloque);
        v.Anyade();
        EXPECT_TRUE(v.Existe(0));
        // The extreme values catch checks that overflow or test one side only.
        for (int i : {-1, 1, INT_MIN, INT_MAX}) {
            EXPECT_FALSE(v.Existe(i));
            EXPECT_EQ(Codigo([&] { v[i]; }), 7);
            EXPECT_EQ(Codigo([&] { std::as_const(v)[i]; }), 9);
        }
    }
}

TEST(VectorQ, KeepsItsBlockWhenMemoryRunsOut) {
    struct Scarce {
        std::string texto;
        static void* operator new(std::size_t n) {
            static int askedFor = 0;
            // Every third request fails. Expande needs a separate object for each of the four
            // elements, so it breaks off halfway and must leave the block intact.
            if (++askedFor % 3 == 0) throw std::bad_alloc();
            return ::operator new(n);
        }
        static void operator delete(void* p) { ::operator delete(p); }
    };
    VectorQ<Scarce> v(10, 10, true, true);
    for (const char* t : {"a", "b", "c", "d"}) v.Anyade().texto = t;
    EXPECT_THROW(v.Expande(), std::bad_alloc);
    std::string all;
    for (const Scarce& e : v) all += e.texto;
    EXPECT_EQ(all, "abcd");
}

TEST(VectorQ, KeepsAFixedRoomInCopiesAndBothForms) {
    for (bool separates : {false, true}) {
        VectorQ<Point> v(3, 0, true, true);
        v.Anyade();
        // Switches to separate objects; the limit of three has to hold there and in copies too.
        if (separates) v.Expande();
        VectorQ<Point> copia = v;
        for (VectorQ<Point>* lista : {&v, &copia}) {
            lista->Anyade();
            lista->Anyade();
            EXPECT_EQ(Codigo([&] { lista->Anyade(); }), 6);
        }
    }
}

TEST(VectorQ, SortsBothForms) {
    for (bool bloque : {true, false}) {
        VectorQ<Point> v(10, 10, true, bloque);
        for (int n : {3, 1, 2}) v.Anyade().n = n;
        v.Reordena([](const Point& a, const Point& b, void*) { return a.n - b.n; });
        EXPECT_EQ(v[0].n * 100 + v[1].n * 10 + v[2].n, 123);
        // Sorting must not change the form of the list.
        EXPECT_EQ(v.Block().size(), bloque ? 3u : 0u);
        CheckPlaces(v);
    }
}

TEST(VectorQ, RefusesTooLargeABlock) {
    struct Large {
        char c[1000000];
    };
    VectorQ<Large> v;
    // 300 elements of a million bytes still get a block. 301 do not, and the element already
    // present moves to separate storage.
    v.Num_Maximo(300, true);
    v.Anyade();
    EXPECT_EQ(v.Block().size(), 1u);
    v.Num_Maximo(301, true);
    EXPECT_TRUE(v.Block().empty());
    EXPECT_EQ(v.Numero(), 1);
}

TEST(OtherLists, StackArrayAndTree) {
    TPila<int> stack;
    stack.Empila(1);
    stack.Empila(2);
    stack.Top() += 10;
    EXPECT_EQ(stack.Desempila(), 12);
    EXPECT_EQ(stack.Desempila(), 1);
    EXPECT_EQ(Codigo([&] { stack.Desempila(); }), 7);

    VectorF<int> fijo(3);
    fijo[2] = 5;
    // Creating the array anew discards the old content and size, so position 2 becomes invalid.
    fijo.Crea(2);
    EXPECT_EQ(fijo[1], 0);
    EXPECT_EQ(Codigo([&] { fijo[2]; }), 7);

    TArbolBinarioBusquedaP<Thing> tree;
    for (int n : {5, 2, 8, 2}) tree.Anyade(new Thing(n));
    EXPECT_EQ(tree.Busca(tree.raiz, Thing(8))->n, 8);
    EXPECT_EQ(tree.Busca(tree.raiz, Thing(3)), nullptr);
    VectorP<Thing> v;
    // The objects arrive in ascending order and now belong to v, which leaves the tree empty and
    // each object with one owner.
    tree.Transfiere_a_VectorP(tree.raiz, v);
    EXPECT_THAT(ContentOf(v), ElementsAre(2, 2, 5, 8));
    EXPECT_EQ(tree.Numero, 0);
}

}  // namespace
