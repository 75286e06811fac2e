/*
 * The tests push snapshots of a small element tree onto an undo stack, change the tree, and step
 * back while checking names, values, selection and modified marks. The fixture is itself the view
 * that the stack talks to: it says which elements still exist, removes them and holds the
 * selection. Steps that record a change or a deletion are pushed before it happens, because they
 * must capture the old state. A restored element is a new object, so tests look it up again in its
 * parent. The last two tests leave the fixture aside and check the button icon and the group of
 * raster steps.
 */
#include <gtest/gtest.h>

#include "drawing/bitmaps/TDibIG.h"
#include "elements/ElementFactory.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/undo/TRasterUndo.h"
#include "elements/undo/TUndoEditElementoGPS.h"
#include "support/TestElement.h"
#include "support/WithSettings.h"

namespace {

// Member order matters here: `undo` is declared after `raiz`, so it is destroyed first, while the
// tree that its steps speak of still exists.
class Undo : public testing::Test, public UndoView {
protected:
    TestElement raiz{"root"};
    TUndoEditElementoGPS undo;
    TElementoGPS* sel = nullptr;
    int punto = -1;

    void SetUp() override {
        undo.visor = this;
        // The factory is a global that is set for each test and cleared in TearDown, so no later
        // suite gets TestElement objects by accident. Elements made here start with an empty name;
        // names and values seen after an undo come from the saved step.
        ElementFactory = [](TTipoObjetoGPS tipo, TElementoGPS* padre) -> TElementoGPS* {
            return new TestElement("", padre, tipo);
        };
    }
    void TearDown() override { ElementFactory = nullptr; }

    bool Knows(const TElementoGPS* e) override { return e == &raiz || raiz.Busca_Elemento_GPS(*e); }
    void Elimina(TElementoGPS* e) override {
        // The parent is needed to unhook the element, so it is used before the pointer is cleared.
        // After the delete, references that a test still holds to this element are dangling.
        e->padre->Saca_Hijo(*e);
        e->padre = nullptr;
        delete e;
    }
    // The comma operator first writes the stored point into `p` and then returns the selection.
    TElementoGPS* Selected(int& p) override { return p = punto, sel; }
    void Select(TElementoGPS* e, int p) override { sel = e, punto = p; }

    static std::string Names(TestElement& e) {
        std::string t;
        for (TElementoGPS& h : e.hijos) t += h.nombre.c_str();
        return t;
    }
    void DeleteObject(TestElement& e, bool agrupado = false) {
        // The push comes first because it copies a living element. A failed ASSERT here leaves
        // just this helper: the element then stays in the tree and the calling test goes on with
        // the failure noted.
        ASSERT_TRUE(undo.Empila(e, TUndoEditElementoGPS::DELETES, agrupado));
        Elimina(&e);
    }
};

TEST_F(Undo, GoesBackThroughADeletion) {
    TestElement& p = raiz.Anyade("p", OBJ_WaypointFile);
    p.Anyade("a", OBJ_Waypoint);
    TestElement& b = p.Anyade("b", OBJ_Waypoint);
    p.Anyade("c", OBJ_Waypoint);
    b.valor = 1;
    // Three steps are stacked with `valor` at 1, 2 and 3: one property, the whole element, then
    // the deletion. Undoing brings them back in the order 3, 2, 1.
    ASSERT_TRUE(undo.Empila_Propiedad(b, TEnumCampo(22)));
    b.valor = 2;
    ASSERT_TRUE(undo.Empila(b, TUndoEditElementoGPS::MODIFIES, false));
    b.valor = 3;
    b.bits.modificado = true;
    DeleteObject(b);
    EXPECT_EQ(Names(p), "ac");

    EXPECT_TRUE(undo.Undo());
    EXPECT_EQ(Names(p), "abc");
    // `b` was deleted, so the restored element is fetched from its parent, at index 1 between "a"
    // and "c". The two older steps were pushed for the deleted object and must now act on this
    // one.
    auto& returned = static_cast<TestElement&>(p.hijos[1]);
    EXPECT_EQ(sel, &returned);
    EXPECT_EQ(returned.valor, 3);
    EXPECT_TRUE(returned.Modificado());
    // Saving at value 3 clears the modified mark, so the next undo, which returns to 2, has to set
    // it again on the file.
    p.TeGuarde();
    EXPECT_TRUE(undo.Undo());  // the older steps find the restored one
    EXPECT_EQ(returned.valor, 2);
    EXPECT_TRUE(p.Modificado());
    EXPECT_TRUE(undo.Undo());
    EXPECT_EQ(returned.valor, 1);
    EXPECT_FALSE(undo.Undo());
}

// As soon as undo has brought back what was saved, and no sooner.
TEST_F(Undo, TheSavedStateIsKnownAgain) {
    TestElement& file = raiz.Anyade("p", OBJ_WaypointFile);
    TestElement &a = file.Anyade("a", OBJ_Waypoint), &b = file.Anyade("b", OBJ_Waypoint);
    const auto edit = [&] {
        // `complete` lives until the lambda returns, so it spans both the push and the change that
        // follows. It has to be made before the push and end after TeModifique.
        const CompleteEdit complete(undo, a);
        undo.Empila(a, TUndoEditElementoGPS::MODIFIES, false);
        a.valor++;
        a.TeModifique();
    };
    const auto changedAfterUndo = [&] { return undo.Undo(), file.Modificado(); };
    file.TeGuarde();
    // Saved at 0, the two edits lead to 2. The first undo gives 1, which still differs from the
    // saved state; the second gives 0, and the file counts as unchanged.
    edit(), edit();
    EXPECT_TRUE(changedAfterUndo());
    EXPECT_FALSE(changedAfterUndo());

    edit();
    // Now the save happens at 1, between two edits. Undoing from 2 to 1 reaches the saved state,
    // and undoing further to 0 leaves it again.
    file.TeGuarde();
    edit();
    EXPECT_FALSE(changedAfterUndo());
    EXPECT_TRUE(changedAfterUndo()) << "that was before it was saved";

    file.TeGuarde();
    edit();
    b.TeModifique();
    EXPECT_TRUE(changedAfterUndo()) << "what a script has changed is still there";
}

TEST_F(Undo, AFileThatWasAwayKnowsItsSavedStateAgain) {
    TestElement& file = raiz.Anyade("p", OBJ_WaypointFile);
    file.fichero = true;
    {
        const CompleteEdit complete(undo, file);
        undo.Empila(file, TUndoEditElementoGPS::MODIFIES, false);
        file.TeModifique();
    }
    DeleteObject(file);
    EXPECT_TRUE(undo.Undo());
    // `file` no longer exists after the deletion, so the restored file is read through the root.
    // It returns as modified, as it was when deleted, and the older edit can still lead it back to
    // unmodified.
    EXPECT_TRUE(raiz.hijos[0].Modificado());
    EXPECT_TRUE(undo.Undo());
    EXPECT_FALSE(raiz.hijos[0].Modificado());
}

TEST_F(Undo, AMovedElementGoesBackAsOne) {
    TestElement &p = raiz.Anyade("p"), &q = raiz.Anyade("q");
    TestElement& a = p.Anyade("a", OBJ_Waypoint);
    p.Anyade("b", OBJ_Waypoint);
    const auto move = [&](TestElement& e) {
        // A move is two steps: the old place is recorded before ChangeParent and the new place
        // after it. The `true` of the second push ties it to the first, so a single Undo reverses
        // both and leaves the stack empty.
        ASSERT_TRUE(undo.Empila(e, TUndoEditElementoGPS::DELETES, false));
        ASSERT_TRUE(e.ChangeParent(q));
        ASSERT_TRUE(undo.Empila(e, TUndoEditElementoGPS::CREATES, true));
    };
    move(a);
    EXPECT_TRUE(undo.Undo());
    EXPECT_EQ(Names(p) + "-" + Names(q), "ab-");
    EXPECT_EQ(undo.Numero(), 0);

    // With the old parent gone the element stays where it is.
    move(static_cast<TestElement&>(p.hijos[0]));
    // The recorded old parent is deleted here, so the pair can't be reversed. Undo answers false,
    // yet the pair is dropped from the stack and doesn't block what lies below.
    Elimina(&p);
    EXPECT_FALSE(undo.Undo());
    EXPECT_EQ(Names(q), "a");
    EXPECT_EQ(undo.Numero(), 0);
}

TEST_F(Undo, PushesOnlyWhatCanComeBack) {
    TestElement& mapa = raiz.Anyade("m", OBJ_Map);
    EXPECT_FALSE(undo.Empila(mapa, TUndoEditElementoGPS::DELETES, false));
    // This element has no parent, so there is no tree in which a later undo could find it.
    TestElement loose("s", nullptr, OBJ_Waypoint);
    EXPECT_FALSE(undo.Empila(loose, TUndoEditElementoGPS::MODIFIES, false));
    EXPECT_FALSE(undo.UndoCancel(loose));
    TestElement& a = raiz.Anyade("a", OBJ_Waypoint);
    EXPECT_FALSE(undo.IsRecent());
    EXPECT_TRUE(undo.Empila(a, TUndoEditElementoGPS::MODIFIES, false));
    EXPECT_TRUE(undo.IsRecent());
    // Cancelling takes back the step just pushed for this element, for an edit that didn't happen
    // after all.
    EXPECT_TRUE(undo.UndoCancel(a));
    EXPECT_EQ(undo.Numero(), 0);
}

struct Forgotten : TUndoVirtual {
    bool Undo() override { return false; }
    bool IsGone() const override { return true; }
};

TEST_F(Undo, IsOfferedUntilOnlyForgottenStepsAreLeft) {
    TestElement& a = raiz.Anyade("a", OBJ_Waypoint);
    ASSERT_TRUE(undo.Empila_UndoV(new Forgotten));
    EXPECT_FALSE(undo.CanUndo());
    ASSERT_TRUE(undo.Empila(a, TUndoEditElementoGPS::MODIFIES, false));
    // The real edit now lies between two forgotten steps. Undo passes over the upper one and
    // reverses the edit; the lower one alone isn't worth offering.
    ASSERT_TRUE(undo.Empila_UndoV(new Forgotten));
    EXPECT_TRUE(undo.CanUndo());
    EXPECT_TRUE(undo.Undo());
    EXPECT_FALSE(undo.CanUndo());
}

struct Stroke : TUndoVirtual {
    int& count;
    explicit Stroke(int& c) : count(c) {}
    // The count is raised before it is returned, so the result is at least 1 and reads as true.
    bool Undo() override { return ++count; }
};

TEST_F(Undo, ForgetsWholeActions) {
    TestElement& a = raiz.Anyade("a", OBJ_Waypoint);
    ASSERT_TRUE(undo.Empila(a, TUndoEditElementoGPS::DELETES, false));
    ASSERT_TRUE(undo.Empila(a, TUndoEditElementoGPS::CREATES, true));
    int strokes = 0;
    // With the pair above, 21 steps are pushed and 19 remain. The pair is one action, so both
    // halves are dropped together; if CREATES alone had stayed, undoing it would have removed "a".
    for (int i = 0; i < 19; i++) ASSERT_TRUE(undo.Empila_UndoV(new Stroke(strokes)));
    EXPECT_EQ(undo.Numero(), 19);
    while (undo.Undo()) {
    }
    EXPECT_EQ(strokes, 19);
    EXPECT_EQ(Names(raiz), "a");

    undo.MaxMemory = 2500;  // of copies of 1000
    // Two copies of 1000 fit in 2500. The last push is tied to the one before it, so the two that
    // remain form one whole action.
    for (int i = 0; i < 5; i++) undo.Empila(a, TUndoEditElementoGPS::MODIFIES, i == 4);
    EXPECT_EQ(undo.Numero(), 2);
    // Even when one copy is larger than the limit, the newest step is kept.
    undo.MaxMemory = 10;
    undo.Empila(a, TUndoEditElementoGPS::MODIFIES, false);
    EXPECT_EQ(undo.Numero(), 1);
}

class UndoButton : public WithSettings {};

TEST_F(UndoButton, HasAnotherColourAfterAChange) {
    // The parent folder is made first, since a recursive copy creates just the last level of its
    // destination.
    std::filesystem::create_directories(datos / "symbols");
    std::filesystem::copy(BUILD_DATA "/symbols/skins", datos / "symbols/skins",
                          std::filesystem::copy_options::recursive);
    struct Nothing : TUndoVirtual {
        bool Undo() override { return true; }
    };
    TUndoEditElementoGPS undo;
    // Icons are compared by pointer: the same picture must be handed out again once the stack is
    // empty.
    const TDibIG* repose = undo.GetBotIcon();
    ASSERT_TRUE(repose);
    EXPECT_EQ(repose->Width(), 24);
    ASSERT_TRUE(undo.Empila_UndoV(new Nothing));
    EXPECT_NE(undo.GetBotIcon(), repose);
    EXPECT_TRUE(undo.GetBotIcon());
    undo.Undo();
    EXPECT_EQ(undo.GetBotIcon(), repose);
}

TEST(RasterUndo, KeepsTheFirstValueOfEachCell) {
    struct UndoneRaster : TRasterUndo {
        using TRasterUndo::TRasterUndo;
        bool Undo() override { return !Cells().empty(); }
    };
    TestElement dem("d"), otro("o");
    TRasterUndoGroup grupo;
    EXPECT_FALSE(grupo.Compacta());
    auto r = std::make_unique<UndoneRaster>(&dem);
    r->ancho = 3;
    r->alto = 2;
    r->vacio = 32767;
    // Cells are stored row by row, so (1, 1) in a raster 3 wide is index 1 * 3 + 1 = 4. The first
    // value, 10, is the one to restore, so the later 20 is ignored. The next three points lie
    // outside; without a range check (3, 0) would land on index 3, the start of the next row.
    r->AddPoint(1, 1, 10);
    r->AddPoint(1, 1, 20);
    r->AddPoint(3, 0, 1);
    r->AddPoint(0, 2, 1);
    r->AddPoint(-1, 1, 1);
    EXPECT_EQ(r->Cells(), (std::vector<int>{32767, 32767, 32767, 32767, 10, 32767}));
    grupo.Anyade(std::move(r));
    grupo.Anyade(std::make_unique<TRasterUndo>(&otro));
    EXPECT_NE(grupo.Busca(otro), nullptr);
    EXPECT_EQ(grupo.Busca(TestElement()), nullptr);
    EXPECT_TRUE(grupo.Undo());
}

}  // namespace
