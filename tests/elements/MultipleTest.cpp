/*
 * Treats a group of elements as one: TElementoGPSMultipleProps shows the values they share, offers
 * commands that suit them together, sorts them, saves each to its own file and passes them through
 * a stream. The fixture's Anyade makes each element a child of raiz and gives m a pointer to it,
 * so emptying m deletes nothing. A valor of -1 makes a TestElement refuse to be written, which the
 * failure tests use.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "commands/Commands.h"
#include "elements/ElementFactory.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/undo/TUndoEditElementoGPS.h"
#include "files/io/FileStamps.h"
#include "files/io/TFicheroZKVdatos.h"
#include "geo/positions/TRectCoord.h"
#include "support/TestElement.h"

namespace {

class Multiple : public testing::Test {
protected:
    TestElement raiz{"root"};
    TElementoGPSMultipleProps m;

    // The factory is global, so one set by a test must not reach the next.
    void TearDown() override { ElementFactory = nullptr; }
    TestElement& Anyade(const char* nom, TTipoObjetoGPS tipo = OBJ_Waypoint, double valor = 0) {
        TestElement& e = raiz.Anyade(nom, tipo);
        e.valor = valor;
        m.elems.Anyade(&e);
        return e;
    }
    std::string Menu() {
        TVectorComandas menu;
        m.SetMenuPopup(menu, CME_None, -1);
        std::string t;
        for (const TItemComanda& c : menu)
            t += (t.empty() ? "" : " ") + std::to_string(c.id) + (c.defecto ? "*" : "");
        return t;
    }
};

TEST_F(Multiple, ShowsWhatItsElementsShare) {
    TValCampo v;
    TParamsRetValCampo p{};
    // An empty group has no fields and no type, yet IsFile holds, as nothing in it says otherwise.
    EXPECT_FALSE(m.Retorna_Val_Campo_Global2(TEnumCampo(22), v, p));
    EXPECT_FALSE(m.Todos_Mismo_Tipo());
    EXPECT_EQ(m.Tipo_Obj_0(), OBJ_None);
    EXPECT_TRUE(m.IsFile());
    Anyade("a", OBJ_Waypoint, 5);
    Anyade("b", OBJ_Waypoint, 5);
    EXPECT_TRUE(m.Retorna_Val_Campo_Global2(TEnumCampo(22), v, p));
    EXPECT_EQ(v.texto, "5");
    EXPECT_FALSE(m.Retorna_Val_Campo_Global2(TEnumCampo(1), v, p));
    Anyade("c", OBJ_Track, 7);
    EXPECT_FALSE(m.Todos_Mismo_Tipo());
    // The elements have the field but differ, 5 against 7: the call succeeds with an empty text.
    // Changing it then writes 9 to all three, whatever their type.
    EXPECT_TRUE(m.Retorna_Val_Campo_Global2(TEnumCampo(22), v, p));
    EXPECT_EQ(v.texto, "");
    v.valor = 9;
    DString error;
    EXPECT_TRUE(m.Modifica_Campo_Global2(TEnumCampo(22), v, error));
    for (TElementoGPS& e : raiz.hijos) EXPECT_EQ(static_cast<TestElement&>(e).valor, 9);
}

TEST_F(Multiple, MenuFollowsTheKinds) {
    EXPECT_EQ(Menu(), "");
    Anyade("a", OBJ_WaypointFile);
    EXPECT_EQ(Menu(), "123 582 2610");
    Anyade("b", OBJ_Track);
    EXPECT_EQ(Menu(), "123");
    m.Vacia();
    EXPECT_EQ(raiz.hijos.Numero(), 2);
    Anyade("/tmp", OBJ_DataFolder);
    EXPECT_EQ(Menu(), "597* 123 598 2610");
}

TEST_F(Multiple, SortsByArea) {
    struct Zone : TestElement {
        double degrees;
        Zone(const char* n, double g, TElementoGPS* p) : TestElement(n, p), degrees(g) {}
        // A square with sides of the given degrees. Zero means no extent, which sorts first: the
        // sides 2, 0, 0.5 and 3 go in as b-ac and come out as -abc.
        bool Incre_Extremos(TRectCoord& r) override {
            if (degrees == 0) return false;
            TPuntoCoord a, b;
            a.SetDegrees(1, 41);
            b.SetDegrees(1 + degrees, 41 + degrees);
            r.Incrementa(a);
            r.Incrementa(b);
            return true;
        }
    };
    for (const auto& [n, g] : {std::pair{"b", 2.0}, {"-", 0.0}, {"a", 0.5}, {"c", 3.0}}) {
        auto* z = new Zone(n, g, &raiz);
        raiz.hijos.Anyade(z);
        m.elems.Anyade(z);
    }
    m.Ordena_Menor_a_Mayor();
    std::string t;
    for (TElementoGPS& e : m.elems) t += e.nombre.c_str();
    EXPECT_EQ(t, "-abc");
}

TEST_F(Multiple, FilesOfOneNameDontReplaceEachOther) {
    const auto dir = std::filesystem::temp_directory_path() / ("multi" + std::to_string(getpid()));
    std::filesystem::create_directories(dir);
    for (const char* n : {"/x/a.trk", "/y/A.trk", "/z/b.trk", "/w/a.gpx", "17:54"}) Anyade(n, OBJ_Track);
    std::ofstream(dir / "b.igc") << "old";
    const std::string open = dir / "open.igc";
    Anyade(open.c_str(), OBJ_Track);
    std::ofstream(open) << "yesterday's";
    // The file is changed after its stamp was remembered, so it is no longer the one that was
    // opened. Saving has to leave it alone and write to open (2).igc.
    FileStamps::Remember(open.c_str());
    std::ofstream(open) << "today's";
    DString error;
    // Only the folder and the extension of any.igc are used; the names come from the elements.
    EXPECT_TRUE(m.GravateComo((dir / "any.igc").c_str(), error, nullptr, nullptr));
    std::map<std::string, std::string> has;
    for (const auto& f : std::filesystem::directory_iterator(dir))
        std::getline(std::ifstream(f.path()), has[f.path().filename()]);
    // Each file holds the name of the element written to it. Names that differ only in case clash,
    // so the later ones get (2) and (3). b.igc was on the disk before and keeps its text, and a
    // colon becomes an underscore.
    const std::map<std::string, std::string> expected = {{"a.igc", "/x/a.trk"},     {"A (2).igc", "/y/A.trk"},
                                                         {"b.igc", "old"},          {"b (2).igc", "/z/b.trk"},
                                                         {"a (3).igc", "/w/a.gpx"}, {"17_54.igc", "17:54"},
                                                         {"open.igc", "today's"},   {"open (2).igc", open}};
    EXPECT_EQ(has, expected);
    std::filesystem::remove_all(dir);
}

TEST_F(Multiple, OneThatCantBeWrittenIsNamedAndDoesntStopTheOthers) {
    const auto dir = std::filesystem::temp_directory_path() / ("refused" + std::to_string(getpid()));
    std::filesystem::create_directories(dir);
    Anyade("/x/a.trk", OBJ_Track);
    Anyade("/x/refused.trk", OBJ_Track, -1);
    Anyade("/x/b.trk", OBJ_Track);
    DString error;
    EXPECT_FALSE(m.GravateComo((dir / "any.igc").c_str(), error, nullptr, nullptr));
    EXPECT_GE(error.strstr("refused"), 0) << error.c_str();
    EXPECT_TRUE(std::filesystem::exists(dir / "b.igc"));
    std::filesystem::remove_all(dir);
}

TEST_F(Multiple, PassesThroughAStream) {
    ElementFactory = [](TTipoObjetoGPS tipo, TElementoGPS* padre) -> TElementoGPS* {
        return tipo == OBJ_Waypoint ? new TestElement("", padre, tipo) : nullptr;
    };
    Anyade("a", OBJ_Waypoint, 1);
    Anyade("x", OBJ_Track, 2);  // not made by the factory: passed over
    Anyade("b", OBJ_Waypoint, 3);
    const auto record = [&](int formato) {
        TFicheroZKVdatos f(18);
        TFicheroStreamElementoGPS s(f);
        s.formato = formato;
        if (!m.GravaStream(s)) return std::string();
        int n = 0;
        const auto datos = f.Cierra_Retornando_Ptr(n);
        return std::string(reinterpret_cast<const char*>(datos.get()), size_t(n));
    };
    const auto read = [](const std::string& datos, TElementoGPSMultipleProps& a) {
        TFicheroZKVdatos f(17, datos.data(), int(datos.size()));
        TFicheroStreamElementoGPS s(f);
        return a.LeeStream(s);
    };
    EXPECT_EQ(record(3), "");
    const std::string datos = record(1);
    TElementoGPSMultipleProps copia;
    ASSERT_TRUE(read(datos, copia));
    // The reader has to step over the data of x to reach b, so two of the three come back.
    ASSERT_EQ(copia.Numero(), 2);
    EXPECT_EQ(copia.elems[1].nombre, "b");
    EXPECT_EQ(static_cast<TestElement&>(copia.elems[1]).valor, 3);
    // The group only points to the elements it has read. They are deleted here, and the pointers
    // are dropped afterwards.
    for (TElementoGPS& e : copia.elems) delete &e;
    copia.Vacia();

    std::string largo = datos, isNegative = datos;  // the first element's length
    // The name has 25 characters, so the length stands at byte 40. It is replaced by 2147483647
    // and by -1; the other inputs end before the length, lack the first five bytes or are empty.
    // Each must fail and leave nothing in copia.
    const size_t place = 2 + strlen("TElementoGPSMultipleProps") + 1 + 12;
    largo.replace(place, 4, "\xff\xff\xff\x7f", 4);
    isNegative.replace(place, 4, "\xff\xff\xff\xff", 4);
    for (const std::string& bad : {largo, isNegative, datos.substr(0, place), datos.substr(5), std::string()})
        EXPECT_FALSE(read(bad, copia));
    EXPECT_EQ(copia.Numero(), 0);

    // Saving to files goes on after a refusal, but a stream fails as a whole, and record returns
    // an empty string.
    static_cast<TestElement&>(m.elems[0]).valor = -1;  // can't be written
    EXPECT_EQ(record(1), "");
}

}  // namespace
