/*
 * Tests the tree of elements: each knows its parent and its children, and names, marks and notices
 * of destruction travel along those links. Small trees are built by hand, something is changed at
 * one level, and the effect is looked for at the others. The later tests cover sorting, selection
 * and file commands, and the numbers by which an element can be found again after it has moved in
 * memory.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "elements/lifetime/ElementLinks.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/positions/TRectCoord.h"
#include "support/TestElement.h"

namespace {

std::string Texto(const CDString& t) { return t.c_str(); }

std::string Nombre(TElementoGPS& e) {
    DString t;
    e.Nom__Elemento(t);
    return Texto(t);
}

TEST(Elemento, ShowsNamesAndPaths) {
    TestElement raiz("root");
    TestElement& fichero = raiz.Anyade("/maps/spain.gpx");
    fichero.fichero = true;
    TestElement& a = fichero.Anyade("A");
    TestElement& b = a.Anyade("B");
    TestElement& web = raiz.Anyade("http://host/x/y.gpx");
    EXPECT_EQ(Nombre(fichero), "spain.gpx");
    EXPECT_EQ(Nombre(web), "http://host/x/y.gpx");
    web.fichero = true;
    EXPECT_EQ(Nombre(web), "y.gpx");

    EXPECT_EQ(Texto(fichero.GetFullPath()), "/maps/spain.gpx");
    // The path begins at the nearest ancestor that is a file and adds the names below it after a
    // #. The root lies above that file and is left out.
    EXPECT_EQ(Texto(b.GetFullPath()), "/maps/spain.gpx#A#B");
    EXPECT_EQ(Texto(raiz.GetFullPath()), "");
    EXPECT_EQ(b.GetPersistentElem(), &fichero);
    // An element that is its own parent must not make the search upwards run forever. The link is
    // mended before the tree is destroyed, because an element that goes tells its ancestors.
    b.padre = &b;
    EXPECT_EQ(b.GetPadreTipo(OBJ_Track), nullptr);
    b.padre = &a;
}

TEST(Elemento, ChangesReachAncestorsUpToAReadOnlyOne) {
    TestElement raiz("root");
    TestElement& middle = raiz.Anyade("m");
    TestElement& hijo = middle.Anyade("h");
    hijo.TeModifique();
    EXPECT_TRUE(raiz.Modificado() && middle.Modificado() && hijo.Modificado());
    for (TElementoGPS* e : {(TElementoGPS*)&raiz, (TElementoGPS*)&middle, (TElementoGPS*)&hijo})
        e->TeGuarde();
    // The change stops below the read-only element: it marks the child, but neither the middle nor
    // the root. The child counts as read-only through its parent.
    middle.bits.solo_lectura = true;
    hijo.TeModifique();
    EXPECT_TRUE(hijo.Modificado());
    EXPECT_FALSE(middle.Modificado() || raiz.Modificado());
    EXPECT_TRUE(hijo.EsSoloLectura());
    EXPECT_TRUE(hijo.FreeToCopy());
    raiz.bits.save_prohibido = true;
    EXPECT_FALSE(hijo.FreeToCopy());
}

TEST(Elemento, SiblingsGoRound) {
    TestElement raiz("root");
    TestElement& a = raiz.Anyade("a");
    DString texto;
    bool before = false, after = false;
    EXPECT_FALSE(a.Siguientes_Info(texto, before, after));
    EXPECT_EQ(texto.strlen(), 0);
    TestElement& b = raiz.Anyade("b");
    TestElement& c = raiz.Anyade("c");
    EXPECT_TRUE(c.Siguientes_Info(texto, before, after));
    EXPECT_EQ(Texto(texto), "3/3");
    // The flags describe the place in the list, without going round: nothing comes after the last,
    // although the next line steps from it to the first.
    EXPECT_TRUE(before && !after);
    EXPECT_EQ(c.Siguiente_Elem(1), &a);
    EXPECT_EQ(a.Siguiente_Elem(-1), &c);
    EXPECT_EQ(a.Siguiente_Elem(1), &b);
    // Steps of one in either direction are answered; two gives null even though there is a third
    // sibling.
    EXPECT_EQ(a.Siguiente_Elem(2), nullptr);
    EXPECT_EQ(raiz.Siguiente_Elem(1), nullptr);
}

TEST(Elemento, StaysWhereItIsWhenTheNewParentRefuses) {
    TestElement one("1"), two("2");
    TestElement& a = one.Anyade("a");
    one.Anyade("b");
    EXPECT_TRUE(a.ChangeParent(two));
    EXPECT_EQ(a.padre, &two);
    // Puts an element behind a. Had the refused move taken a out and appended it again, it would
    // now be at 1 and not 0.
    two.Anyade("c");
    one.bits.solo_lectura = true;
    EXPECT_FALSE(a.ChangeParent(one));
    EXPECT_EQ(two.hijos.Busca_Numero(&a), 0);
    EXPECT_EQ(one.hijos.Numero(), 1);
}

TEST(Elemento, NumberedNamesNeverMeetAFile) {
    // The folder name contains %d by design: only the one in the file name may be replaced by a
    // number. The process id keeps runs at the same time apart.
    const auto dir = std::filesystem::temp_directory_path() / ("50%done " + std::to_string(getpid()));
    std::filesystem::create_directories(dir);
    TestElement e;
    EXPECT_FALSE(e.SetNewNameAutoNumeric("/x/track.trk"));
    EXPECT_EQ(Texto(e.nombre), "");
    const std::string patron = dir.string() + "/t%d.trk";
    ASSERT_TRUE(e.SetNewNameAutoNumeric(patron.c_str()));
    int n = 0;
    // The first number isn't known beforehand, so it is read back. Reading starts after the
    // folder, whose own %d would confuse sscanf.
    ASSERT_EQ(std::sscanf(Texto(e.nombre).c_str() + dir.string().size(), "/t%d.trk", &n), 1);
    // Takes the numbers n to n + 149, so the next free one is n + 150.
    for (int i = n; i < n + 150; i++) std::ofstream(dir / ("t" + std::to_string(i) + ".trk"));
    ASSERT_TRUE(e.SetNewNameAutoNumeric(patron.c_str()));
    EXPECT_EQ(Texto(e.nombre), dir.string() + "/t" + std::to_string(n + 150) + ".trk");
    TestElement open;
    TestElement& made = open.Anyade("");
    // The sibling lies in another folder, where no file would clash, but its number is passed over
    // all the same.
    open.Anyade(("/elsewhere/t" + std::to_string(n + 150) + ".trk").c_str());
    ASSERT_TRUE(made.SetNewNameAutoNumeric(patron.c_str()));
    EXPECT_EQ(Texto(made.nombre), dir.string() + "/t" + std::to_string(n + 151) + ".trk");
    std::filesystem::remove_all(dir);
}

TEST(Elemento, DeepestElementAtAPointWins) {
    struct Zone : TestElement {
        using TestElement::TestElement;
        // Any point is inside a zone that has a name, and none is inside one without, so a test
        // moves the hit by changing names.
        bool Punto_Interior(const TPuntoCoord&, float) override { return nombre.strlen() > 0; }
    };
    Zone raiz("root");
    auto* dentro = new Zone("in");
    auto* fuera = new Zone("");
    for (Zone* z : {dentro, fuera}) {
        z->padre = &raiz;
        raiz.hijos.Anyade(z);
    }
    VectorP<TElementoGPS> lista(10, 10, false);
    EXPECT_TRUE(raiz.Busca_Objetos_en(TPuntoCoord(), 1, lista));
    ASSERT_EQ(lista.Numero(), 1);
    EXPECT_EQ(&lista[0], dentro);
    // With no child under the point any more, the parent itself is the answer.
    dentro->nombre = "";
    lista.Vacia();
    EXPECT_TRUE(raiz.Busca_Objetos_en(TPuntoCoord(), 1, lista));
    EXPECT_EQ(&lista[0], &raiz);
}

TEST(Elemento, SortsByNameWhateverTheCase) {
    TestElement raiz("root");
    for (const char* n : {"delta", "Alpha", "charlie", "Bravo"}) raiz.Anyade(n);
    const auto names = [&] {
        std::string t;
        for (TElementoGPS& e : raiz.hijos) t += Texto(e.nombre)[0];
        return t;
    };
    // Sorts from index 1 to the end, so delta keeps its place in front.
    TElementoGPS::Ordena_Por_Nombre(raiz.hijos, 1, -1);
    EXPECT_EQ(names(), "dABc");
    TElementoGPS::Ordena_Por_Nombre(raiz.hijos);
    EXPECT_EQ(names(), "ABcd");
    // Index 0 is Alpha after the sort. Once hidden it goes behind the visible ones, whatever its
    // name.
    raiz.hijos[0].bits.visible = false;
    TElementoGPS::Ordena_Por_Visible_Nombre(raiz.hijos);
    EXPECT_EQ(names(), "BcdA");
}

TEST(Elemento, SelectionMask) {
    TestElement path("route");
    TestElement &p = path.Anyade("p"), &q = path.Anyade("q");
    VectorP<TElementoGPS> multi(10, 10, false);
    multi.Anyade(&q);
    TTElementoGPS_Sels s;
    s.sel = &path;
    s.sel2 = &q;
    s.multi = &multi;
    s.indice_sub = 3;
    EXPECT_EQ(s.GetSelMask(&path, -1), 1);
    // The mask adds up 1 for the selected, 2 for the second selection and 4 for the marked. A
    // child counts as selected if its parent is and the index equals indice_sub, 3 here.
    EXPECT_EQ(s.GetSelMask(&p, 3), 1);
    EXPECT_EQ(s.GetSelMask(&p, 2), 0);
    EXPECT_EQ(s.GetSelMask(&q, -1), 2);  // a selection of one is none
    multi.Anyade(&p);
    EXPECT_EQ(s.GetSelMask(&q, -1), 3);
    s.marcados = &multi;
    EXPECT_EQ(s.GetSelMask(&p, -1), 5);
}

TEST(Elemento, FileCommandsDependOnItsMarks) {
    TestElement e("/a/b.trk");
    int estado = -1, aux = -1;
    bool activo = true, marcado = true;
    // The return value tells whether the command is known, not whether it can be used; that is in
    // activo.
    EXPECT_TRUE(e.Obten_Estado_Boton(598, estado, aux, activo, marcado));
    EXPECT_FALSE(activo);
    e.fichero = true;
    e.Obten_Estado_Boton(598, estado, aux, activo, marcado);
    EXPECT_TRUE(activo);
    e.bits.protegido = true;
    e.Obten_Estado_Boton(599, estado, aux, activo, marcado);
    EXPECT_FALSE(activo);
    EXPECT_FALSE(e.Obten_Estado_Boton(1, estado, aux, activo, marcado));
    EXPECT_EQ(aux, -1);
}

TEST(Elemento, TellsItsAncestorsWhenItGoes) {
    TestElement raiz("root");
    TestElement& middle = raiz.Anyade("m");
    TestElement* h = &middle.Anyade("h");
    middle.hijos.EliminaP_sinDelete(h);
    // Tells the ancestors while the element is still whole, and cuts the link to the parent. The
    // delete below then finds nobody to tell, so the root hears of it once.
    h->PreDelete();
    EXPECT_EQ(raiz.destroyed, std::vector<const TElementoGPS*>{h});
    EXPECT_EQ(h->padre, nullptr);
    delete h;
    EXPECT_EQ(raiz.destroyed.size(), 1u);
}

struct Point : TElementoGPS {
    explicit Point(TElementoGPS* p = nullptr) : TElementoGPS(OBJ_TrackPoint, p) {}
    // Declaring the moves takes the copies away, so a vector that grows has to move its points.
    Point(Point&&) noexcept = default;
    Point& operator=(Point&&) noexcept = default;
};

TEST(Elemento, MovesWithinAGrowingList) {
    // Outlives the block below, because the points report to it as they are destroyed.
    TestElement track("t");
    {
        std::vector<Point> puntos;
        for (int i = 0; i < 100; i++) puntos.emplace_back(&track);
        const ElementNumber n = NumberOfElement(&puntos[7]);
        // Moves all points to new memory. The number must follow its point there, and what is left
        // behind must not be reported as destroyed.
        puntos.reserve(1000);
        EXPECT_TRUE(track.destroyed.empty());
        EXPECT_EQ(NumberedElement(n), &puntos[7]);
        EXPECT_EQ(puntos[99].padre, &track);
        std::swap(puntos[7], puntos[8]);
        EXPECT_EQ(NumberedElement(n), &puntos[8]);
        // The point that had the number is overwritten, and its successor doesn't inherit it, so
        // the lookup gives null.
        puntos[8] = Point(&track);
        EXPECT_EQ(NumberedElement(n), nullptr);
    }
    EXPECT_EQ(track.destroyed.size(), 100u);
}

}  // namespace
