#include <gtest/gtest.h>

#include "drawing/bitmaps/TDibIG.h"
#include "elements/ElementFactory.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/undo/TRasterUndo.h"
#include "elements/undo/TUndoEditElementoGPS.h"
#include "support/TestElement.h"
#include "support/WithSettings.h"

namespace {

class Undo : public testing::Test, public TVisorUndo {
protected:
    TestElement raiz{"root"};
    TUndoEditElementoGPS undo;
    TElementoGPS* sel = nullptr;
    int punto = -1;

    void SetUp() override {
        undo.visor = this;
        ElementFactory = [](TTipoObjetoGPS tipo, TElementoGPS* padre) -> TElementoGPS* {
            return new TestElement("", padre, tipo);
        };
    }
    void TearDown() override { ElementFactory = nullptr; }

    bool Conoce(const TElementoGPS* e) override { return e == &raiz || raiz.Busca_Elemento_GPS(*e); }
    void Elimina(TElementoGPS* e) override {
        e->padre->Saca_Hijo(*e);
        e->padre = nullptr;
        delete e;
    }
    TElementoGPS* Seleccionado(int& p) override { return p = punto, sel; }
    void Selecciona(TElementoGPS* e, int p) override { sel = e, punto = p; }

    static std::string Nombres(TestElement& e) {
        std::string t;
        for (TElementoGPS& h : e.hijos) t += h.nombre.c_str();
        return t;
    }
    void Borra(TestElement& e, bool agrupado = false) {
        ASSERT_TRUE(undo.Empila(e, TUndoEditElementoGPS::BORRA, agrupado));
        Elimina(&e);
    }
};

TEST_F(Undo, GoesBackThroughADeletion) {
    TestElement& p = raiz.Anyade("p", OBJ_Balizas);
    p.Anyade("a", OBJ_Baliza);
    TestElement& b = p.Anyade("b", OBJ_Baliza);
    p.Anyade("c", OBJ_Baliza);
    b.valor = 1;
    ASSERT_TRUE(undo.Empila_Propiedad(b, TEnumCampo(22)));
    b.valor = 2;
    ASSERT_TRUE(undo.Empila(b, TUndoEditElementoGPS::MODIFICA, false));
    b.valor = 3;
    Borra(b);
    EXPECT_EQ(Nombres(p), "ac");

    EXPECT_TRUE(undo.Undo());
    EXPECT_EQ(Nombres(p), "abc");
    auto& vuelto = static_cast<TestElement&>(p.hijos[1]);
    EXPECT_EQ(sel, &vuelto);
    EXPECT_EQ(vuelto.valor, 3);
    p.TeGuarde();
    EXPECT_TRUE(undo.Undo());  // the older steps find the restored one
    EXPECT_EQ(vuelto.valor, 2);
    EXPECT_TRUE(p.Modificado());
    EXPECT_TRUE(undo.Undo());
    EXPECT_EQ(vuelto.valor, 1);
    EXPECT_FALSE(undo.Undo());
}

TEST_F(Undo, AMovedElementGoesBackAsOne) {
    TestElement &p = raiz.Anyade("p"), &q = raiz.Anyade("q");
    TestElement& a = p.Anyade("a", OBJ_Baliza);
    p.Anyade("b", OBJ_Baliza);
    const auto mueve = [&](TestElement& e) {
        ASSERT_TRUE(undo.Empila(e, TUndoEditElementoGPS::BORRA, false));
        ASSERT_TRUE(e.ChangeParent(q));
        ASSERT_TRUE(undo.Empila(e, TUndoEditElementoGPS::CREA, true));
    };
    mueve(a);
    EXPECT_TRUE(undo.Undo());
    EXPECT_EQ(Nombres(p) + "-" + Nombres(q), "ab-");
    EXPECT_EQ(undo.Numero(), 0);

    // With the old parent gone the element stays where it is.
    mueve(static_cast<TestElement&>(p.hijos[0]));
    Elimina(&p);
    EXPECT_FALSE(undo.Undo());
    EXPECT_EQ(Nombres(q), "a");
    EXPECT_EQ(undo.Numero(), 0);
}

TEST_F(Undo, PushesOnlyWhatCanComeBack) {
    TestElement& mapa = raiz.Anyade("m", OBJ_Mapa);
    EXPECT_FALSE(undo.Empila(mapa, TUndoEditElementoGPS::BORRA, false));
    TestElement suelto("s", nullptr, OBJ_Baliza);
    EXPECT_FALSE(undo.Empila(suelto, TUndoEditElementoGPS::MODIFICA, false));
    EXPECT_FALSE(undo.UndoCancel(suelto));
    TestElement& a = raiz.Anyade("a", OBJ_Baliza);
    EXPECT_FALSE(undo.IsRecent());
    EXPECT_TRUE(undo.Empila(a, TUndoEditElementoGPS::MODIFICA, false));
    EXPECT_TRUE(undo.IsRecent());
    EXPECT_TRUE(undo.GetHint().Vista().ends_with(" a"));
    EXPECT_TRUE(undo.UndoCancel(a));
    EXPECT_EQ(undo.Numero(), 0);
}

struct Trazo : TUndoVirtual {
    int& cuenta;
    explicit Trazo(int& c) : cuenta(c) {}
    bool Undo() override { return ++cuenta; }
};

TEST_F(Undo, ForgetsWholeActions) {
    TestElement& a = raiz.Anyade("a", OBJ_Baliza);
    ASSERT_TRUE(undo.Empila(a, TUndoEditElementoGPS::BORRA, false));
    ASSERT_TRUE(undo.Empila(a, TUndoEditElementoGPS::CREA, true));
    int trazos = 0;
    for (int i = 0; i < 19; i++) ASSERT_TRUE(undo.Empila_UndoV(new Trazo(trazos)));
    EXPECT_EQ(undo.Numero(), 19);
    while (undo.Undo()) {
    }
    EXPECT_EQ(trazos, 19);
    EXPECT_EQ(Nombres(raiz), "a");

    undo.Memoria_Max = 2500;  // of copies of 1000
    for (int i = 0; i < 5; i++) undo.Empila(a, TUndoEditElementoGPS::MODIFICA, i == 4);
    EXPECT_EQ(undo.Numero(), 2);
    undo.Memoria_Max = 10;
    undo.Empila(a, TUndoEditElementoGPS::MODIFICA, false);
    EXPECT_EQ(undo.Numero(), 1);
}

class BotonUndo : public WithSettings {};

TEST_F(BotonUndo, HasAnotherColourAfterAChange) {
    std::filesystem::create_directories(datos / "symbols");
    std::filesystem::copy(BUILD_DATA "/symbols/skins", datos / "symbols/skins",
                          std::filesystem::copy_options::recursive);
    struct Nada : TUndoVirtual {
        bool Undo() override { return true; }
    };
    TUndoEditElementoGPS undo;
    const TDibIG* reposo = undo.GetBotIcon();
    ASSERT_TRUE(reposo);
    EXPECT_EQ(reposo->Width(), 24);
    ASSERT_TRUE(undo.Empila_UndoV(new Nada));
    EXPECT_NE(undo.GetBotIcon(), reposo);
    EXPECT_TRUE(undo.GetBotIcon());
    undo.Undo();
    EXPECT_EQ(undo.GetBotIcon(), reposo);
}

TEST(RasterUndo, KeepsTheFirstValueOfEachCell) {
    struct Deshace : TRasterUndo {
        using TRasterUndo::TRasterUndo;
        bool Undo() override { return !Celdas().empty(); }
    };
    TestElement dem("d"), otro("o");
    TRasterUndoGroup grupo;
    EXPECT_FALSE(grupo.Compacta());
    auto r = std::make_unique<Deshace>(&dem);
    r->ancho = 3;
    r->alto = 2;
    r->vacio = 32767;
    r->AddPoint(1, 1, 10);
    r->AddPoint(1, 1, 20);
    r->AddPoint(3, 0, 1);
    r->AddPoint(0, 2, 1);
    r->AddPoint(-1, 1, 1);
    EXPECT_EQ(r->Celdas(), (std::vector<int>{32767, 32767, 32767, 32767, 10, 32767}));
    grupo.Anyade(std::move(r));
    grupo.Anyade(std::make_unique<TRasterUndo>(&otro));
    EXPECT_NE(grupo.Busca(otro), nullptr);
    EXPECT_EQ(grupo.Busca(TestElement()), nullptr);
    EXPECT_TRUE(grupo.Undo());
}

}  // namespace
