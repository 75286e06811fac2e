/*
 * Drives the data tree panel through real clicks, keys and drags as well as direct calls, and
 * reads back which rows it shows and how the elements behind them changed. The fixture puts three
 * elements under one root, the middle one with a child, and shows them in a panel. Tests change
 * the elements, call Modificado_Objetos so that the rows follow, then compare the rows' first
 * letters with a string such as "Aabic". Drags go either through StartDrag, DragOver and DropFiles
 * with made-up coordinates, or through simulated mouse moves. Elements are mostly reached by
 * position, so an index stands for another element once something has moved.
 */
#include "frames/WithPanels.h"

#include <wx/frame.h>

#include "commands/Commands.h"
#include "frames/properties/ElementEditing.h"
#include "frames/shell/Menus.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "frames/tree/TFrame_Arbol_Datos.h"
#include "geo/positions/TRectCoord.h"
#include "maps/element/TMapa.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "support/MouseDrag.h"
#include "support/TestFolder.h"
#include "vcl/input/DragAndDrop.h"
#include "waypoints/TBalizas.h"

// Holds the panel under test and the helpers that turn elements into rows, screen points and
// drops. The base SetUp has to run first, because the elements, the settings and the frames used
// here come from it.
class DataTree : public WithPanels {
protected:
    TCFrame_Arbol_Datos* panel = nullptr;

    void SetUp() override {
        WithPanels::SetUp();
        for (const char* nom : {"a.trk", "b.trk", "c.trk"}) all->Nuevo(nom).fichero = true;
        // b.trk gets the one nested row; its two text rows and description give the listing test
        // something taller than a single line to measure.
        FieldsElement& hijo = static_cast<FieldsElement&>(all->hijos[1]).Nuevo("inside");
        hijo.rows = 2;
        hijo.descripcion = "what it is";
        Config->Vistas.Animations_Tree = 0;
        panel = new TCFrame_Arbol_Datos;
        panel->Init(nullptr, all);
        // A fatal failure inside SetUp keeps the test body from running, so the tests can use
        // panel->frame without checking it.
        ASSERT_TRUE(frames->Muestra_Frame(panel, 164));
        Wait(200);
    }
    TTreeViewAdv& Tree() { return panel->frame->tree; }
    // Looks up the position at the moment of the call. After a.trk is removed, Child(0) is b.trk,
    // so a test that follows one element through a move has to keep its address instead. The cast
    // relies on the child being a FieldsElement.
    FieldsElement& Child(int i) { return static_cast<FieldsElement&>(all->hijos[i]); }
    // Throws rather than returning null, so an element without a row ends the test as a failure
    // instead of crashing in the caller. Nodes are looked up afresh because a change to the
    // elements may rebuild the list.
    TTreeNodeAdv& Nodo(const TElementoGPS& e) {
        TTreeNodeAdv* n = panel->Busca_Nodo(&e);
        if (!n) throw std::runtime_error("not listed");
        return *n;
    }
    std::string Rows() {  // what is listed, one letter a row
        std::string t;
        // Goes from the first root down the visible rows, so what lies in a closed node adds no
        // letter: the fixture reads "Aabc" with b.trk closed and "Aabic" with it open.
        for (const TTreeNodeAdv* n = Tree().Roots()[0].get(); n; n = n->GetNextVisible())
            t += n->iGetText().SubString(0, 1).c_str();
        return t;
    }
    void ClickOn(const TElementoGPS& e, int button = wxMOUSE_BTN_LEFT) {
        const TRectIG r = Nodo(e).DisplayRect(TTreeNodeAdv::Texto);
        Click(*Tree().Box(), r.left + 10, r.Centro().y, button);
    }
    // As if what is dragged from one element's row were over that place of another one's.
    bool Over(const TElementoGPS& de, const TElementoGPS& a, double where, bool isLoose) {
        panel->StartDrag(Nodo(de), false);
        const TRectIG r = Nodo(a).DisplayRect(TTreeNodeAdv::Row);
        // The fraction is taken of the height less one, so that 1.0 still falls inside the row. In
        // a row 32 high, 0.1 gives 3, 0.5 gives 15 and 0.9 gives 27 pixels from its top.
        const TPointIG p = Tree().Box()->ClientToScreenV({60, r.top + int(where * (r.Alto() - 1))});
        TDragDropDataZKV dragData;
        dragData.X = p.x, dragData.Y = p.y;
        dragData.source = Tree().Box();
        panel->DragOver(dragData);
        if (isLoose && dragData.accept) panel->DropFiles(dragData);
        return dragData.accept;
    }
    // Sets the drag state of the panel by hand, with the shared selection as source and copia off
    // to ask for a move, then drops in the middle of the target without a DragOver before it. The
    // list must not be empty, and its first element needs a row.
    void DropSeveral(std::initializer_list<TElementoGPS*> several, const TElementoGPS& target) {
        for (TElementoGPS* e : several) datos->selection.elems.Anyade(e);
        const TRectIG r = Nodo(target).DisplayRect(TTreeNodeAdv::Row);
        const TPointIG p = Tree().Box()->ClientToScreenV({60, r.Centro().y});
        panel->fuente = &datos->selection;
        panel->sourceNode = &Nodo(**several.begin());
        panel->copia = false;
        TDragDropDataZKV drag;
        drag.X = p.x, drag.Y = p.y;
        drag.source = Tree().Box();
        EXPECT_TRUE(panel->DropFiles(drag));
    }
};

TEST_F(DataTree, ListsWhatIsOpenAndFollowsIt) {
    EXPECT_EQ(Rows(), "Aabc");
    Nodo(Child(1)).Expand();
    EXPECT_EQ(Rows(), "Aabic");
    EXPECT_EQ(Nodo(Child(1).hijos[0]).DisplayRect(TTreeNodeAdv::Row).Alto(), 32);
    Foto("tree");
    Tree().iSetSelected(&Nodo(Child(1)), false);
    all->Nuevo("d.trk");
    // Removing a.trk shifts b.trk to index 0. Its open state and its selection have to follow the
    // element, not the position.
    all->hijos.Elimina(0);
    datos->Modificado_Objetos(false, nullptr);
    EXPECT_EQ(Rows(), "Abicd");  // still open, and chosen
    EXPECT_TRUE(Tree().Selected(&Nodo(Child(0))));
    Nodo(Child(0)).Expand(false);
    EXPECT_EQ(Rows(), "Abcd");
    // With "inside" that makes 601 children. A, b, c and d account for four of the letters
    // expected below.
    for (int i = 0; i < 600; i++) Child(0).Nuevo("x");
    Nodo(Child(0)).Expand();
    datos->Modificado_Objetos(false, nullptr);
    EXPECT_EQ(Rows().size(), 504u);  // 500 of them, and a line that stands for the others
}

TEST_F(DataTree, KeysGoOnBesideWhatWasRemoved) {
    for (const char* name : {"d.trk", "e.trk"}) all->Nuevo(name).fichero = true;
    datos->Modificado_Objetos(false, nullptr);
    // Removes count elements starting at one position, refreshes the tree, and returns the text of
    // the row that has the focus. The selection must be empty afterwards: the focus marks a place
    // to go on from, without choosing an element.
    const auto remove = [&](int first, int count) {
        for (; count > 0; count--) all->hijos.Elimina(first);
        datos->Modificado_Objetos(false, nullptr);
        EXPECT_TRUE(Tree().Selection().empty());
        return std::string(Tree().Focused() ? Tree().Focused()->iGetText().c_str() : "nowhere");
    };
    ClickOn(Child(1));
    wxUIActionSimulator keyboard;
    keyboard.Char(WXK_DOWN, wxMOD_SHIFT);
    Wait();
    // Shift and Down had marked b and c. With both gone the focus falls on d, the row that
    // followed them, so the next Down reaches e at index 2.
    EXPECT_EQ(remove(1, 2), "d.trk");
    keyboard.Char(WXK_DOWN);
    Wait();
    EXPECT_EQ(datos->selected, &Child(2));
    // e was the last row, so the focus goes back to d. Removing a leaves it there, and when d goes
    // too just the root remains to take it.
    EXPECT_EQ(remove(2, 1), "d.trk");
    EXPECT_EQ(remove(0, 1), "d.trk");  // another one
    EXPECT_EQ(remove(0, 1), all->nombre.c_str());
}

TEST_F(DataTree, AWaypointWithoutANameIsKnownByItsDescriptionOrNumber) {
    TBalizas list;
    for (const char* description : {"Turn left", ""})
        list.Anyade().SetSubString(TBaliza::Description, description);
    DString name;
    TCFrame_Arbol_Datos::Get_Nom__Elemento(list[0], name);
    EXPECT_STREQ(name, "Turn left");
    // Index 1 has an empty description, so its number is used, counted from one.
    TCFrame_Arbol_Datos::Get_Nom__Elemento(list[1], name);
    EXPECT_STREQ(name, "#2");
}

TEST_F(DataTree, WhatWasOpenAtTheLastEndOpensEvenIfItIsFilledLater) {
    Nodo(Child(1)).Expand();
    panel->Closing();
    // Emptying b.trk and clearing its flag leaves nothing in the element itself that says it was
    // open. The new panel has to know it from what was kept at Closing, and apply it once there is
    // a child to show.
    Child(1).hijos.Vacia();
    Child(1).bits.expandido = false;
    panel = new TCFrame_Arbol_Datos;
    panel->Init(nullptr, all);
    ASSERT_TRUE(frames->Muestra_Frame(panel, 165));
    EXPECT_EQ(Rows(), "Aabc");
    Child(1).Nuevo("inside");
    datos->Modificado_Objetos(false, nullptr);
    EXPECT_EQ(Rows(), "Aabic");
}

TEST_F(DataTree, WhatChangesWhileItListsIsShownAfterwards) {
    // An element that changes the tree from inside its own listing, and closes itself when it has
    // no children.
    struct Receiver : FieldsElement {
        using FieldsElement::FieldsElement;
        int ObtenHijos_Adv(VectorP<TElementoGPS>& list, TObtenHijosParams* p) override {
            // The callback is taken out before it runs, so a listing started by the refresh inside
            // it doesn't run it a second time.
            if (meanwhile) std::exchange(meanwhile, nullptr)();
            if (!hijos.Numero()) bits.expandido = false;
            return FieldsElement::ObtenHijos_Adv(list, p);
        }
        std::function<void()> meanwhile;
    };
    auto* receiver = new Receiver("receiver", all);
    all->hijos.Anyade(receiver);
    receiver->Nuevo("track");
    datos->Modificado_Objetos(false, nullptr);
    receiver->meanwhile = [&] {
        all->Nuevo("news");
        datos->Modificado_Objetos(false, nullptr);
    };
    Nodo(*receiver).Expand();
    // The refresh asked for during the listing has not been shown yet: "news" is missing here and
    // appears after the wait.
    EXPECT_EQ(Rows(), "Aabcrt");
    Wait(100);
    EXPECT_EQ(Rows(), "Aabcrtn");

    receiver->hijos.Vacia();
    datos->Modificado_Objetos(false, nullptr);
    EXPECT_FALSE(Nodo(*receiver).IsExpanded());  // it has closed itself
}

TEST_F(DataTree, SelectsShowsAndHides) {
    ClickOn(Child(2));
    EXPECT_EQ(datos->selected, &Child(2));
    wxUIActionSimulator keyboard;
    keyboard.Char(WXK_UP, wxMOD_SHIFT);
    Wait();
    // With two rows marked, the selected element is the shared selection object, which holds the
    // two.
    EXPECT_EQ(datos->selected, &datos->selection);
    EXPECT_EQ(datos->selection.elems.Numero(), 2);
    Foto("tree-two");
    panel->Set_Seleccionado(Child(0), -1);
    EXPECT_THAT(Tree().Selection(), testing::ElementsAre(&Nodo(Child(0))));
    // as a list does it
    datos->selection.elems.Vacia();
    for (const int i : {0, 2}) datos->selection.elems.Anyade(&Child(i));
    panel->Set_Seleccionado(datos->selection, -1);
    EXPECT_THAT(Tree().Selection(), testing::ElementsAre(&Nodo(Child(0)), &Nodo(Child(2))));
    datos->selection.elems.Vacia();

    // Reads the visible flags as one digit an element and checks that the row's box agrees: 1 for
    // shown, 2 for hidden.
    const auto visibleOnes = [&] {
        std::string t;
        for (int i = 0; i < 3; i++) {
            t += Child(i).bits.visible ? '1' : '0';
            EXPECT_EQ(Nodo(Child(i)).Check(), Child(i).bits.visible ? 1 : 2);
        }
        return t;
    };
    EXPECT_EQ(visibleOnes(), "111");
    Tree().OnChecked(Nodo(Child(1)), false);
    EXPECT_EQ(visibleOnes(), "101");
    // The second argument asks for this one alone: "101" becomes "010". Asked again while b is the
    // sole visible one, it brings the others back, giving "111".
    Tree().OnChecked(Nodo(Child(1)), true);  // only that one
    EXPECT_EQ(visibleOnes(), "010");
    Tree().OnChecked(Nodo(Child(1)), true);  // all
    EXPECT_EQ(visibleOnes(), "111");
}

TEST_F(DataTree, TheTickedRowStaysUnderTheMouse) {
    const auto top = [&](int child) { return Nodo(Child(child)).DisplayRect(TTreeNodeAdv::Row).top; };
    const int before = top(2);
    FieldsElement& above = Child(0);
    // Stands in for the usual handler and makes a row appear above the ticked one, which would
    // push that row down from under the pointer.
    Tree().OnChecked = [&](TTreeNodeAdv&, bool) {  // as when a file opens
        above.Nuevo("new");
        above.bits.expandido = true;
        datos->Modificado_Objetos(false, nullptr);
    };
    Click(*Tree().Box(), Nodo(Child(2)).DisplayRect(TTreeNodeAdv::Texto).left - 30, before + 10);
    Wait(100);
    EXPECT_EQ(Rows(), "Aanbc");
    EXPECT_EQ(top(2), before);
    // Once the pointer has left the window there is no row to hold in place, so c.trk may take its
    // real position, lower than before.
    wxUIActionSimulator().MouseMove(ventana->GetScreenRect().GetBottomRight() + wxPoint(20, 20));
    Wait(100);
    EXPECT_GT(top(2), before);
}

TEST_F(DataTree, AClickThatEndsATypingChoosesTheRowThatWasSeen) {
    auto* const typed = new wxTextCtrl(ventana, wxID_ANY, "", {}, {50, 20});
    typed->SetFocus();
    Wait(100);
    ASSERT_TRUE(typed->HasFocus());
    // The click itself takes the focus from the text box, so this reorders the rows between the
    // press and the choice of a row: a, b, c becomes b, c, a. Skip passes the event on, as
    // wxWidgets needs for its own focus handling.
    typed->Bind(wxEVT_KILL_FOCUS, [&](wxFocusEvent& e) {
        all->Desplaza_Orden_hijo(&Child(0), 2);
        datos->Modificado_Objetos(false, nullptr);
        e.Skip();
    });
    // Bound to b.trk before the click. Calling Child(1) afterwards would give c.trk.
    const TElementoGPS& seen = Child(1);
    ClickOn(seen);
    Wait(100);
    EXPECT_EQ(Rows(), "Abca");
    EXPECT_TRUE(Tree().Selected(&Nodo(seen)));
    typed->Destroy();
}

TEST_F(DataTree, ATipGoesWhenAMenuOpensOrTheTreeScrolls) {
    // Names of 300 letters don't fit in the row, so the tip has to show the whole text. They start
    // at index 3, after the fixture's three.
    for (int i = 0; i < 100; i++) all->Nuevo(std::string(300, 'x').c_str());
    datos->Modificado_Objetos(false, nullptr);
    Wait(100);
    const auto tipOf = [&](int child) {
        const TRectIG r = Nodo(Child(child)).DisplayRect(TTreeNodeAdv::Texto);
        wxUIActionSimulator().MouseMove(Tree().Box()->ClientToScreen(wxPoint(r.left + 10, r.Centro().y)));
        Wait(100);
        return Tree().Box()->GetToolTipText();
    };
    EXPECT_EQ(tipOf(4).length(), 300);
    TVectorComandas commands;
    commands.Anyade_Comanda(CMD_Properties);
    // Queued before the menu opens, since the Escape has to arrive while the menu is up to close
    // it.
    Later([] { wxUIActionSimulator().Char(WXK_ESCAPE); });
    ExecContextMenu(Tree().Box(), nullptr, commands, {10, 10}, nullptr);
    EXPECT_EQ(Tree().Box()->GetToolTipText(), "");
    EXPECT_EQ(tipOf(5).length(), 300);
    Tree().iSetTopItemA(&Nodo(Child(50)));
    EXPECT_EQ(Tree().Box()->GetToolTipText(), "");
}

TEST_F(DataTree, RenamesInPlace) {
    Child(0).fichero = false;
    ClickOn(Child(0));
    wxUIActionSimulator keyboard;
    keyboard.Char(WXK_F2);
    Wait();
    Foto("tree-rename");
    Keys("zoo\n");
    EXPECT_EQ(Child(0).nombre, "zoo");
    EXPECT_EQ(Rows(), "Azbc");

    // Clicks the row and waits long enough for a delayed edit to start; an editor shows up as a
    // child window of the tree's box.
    const auto editsAfterAClick = [&] {
        ClickOn(Child(0));
        Wait(700);
        return !Tree().Box()->GetChildren().empty();
    };
    (new wxTextCtrl(ventana, wxID_ANY))->SetFocus();
    // Three clicks on the same row: the first brings the focus back from another control, the
    // second chooses the element again, and just the third, on a row both focused and chosen,
    // starts an edit.
    EXPECT_FALSE(editsAfterAClick());  // it only comes back
    datos->selected = nullptr;         // as after a click on free ground of the map
    EXPECT_FALSE(editsAfterAClick());
    EXPECT_EQ(datos->selected, &Child(0));
    EXPECT_TRUE(editsAfterAClick());
}

TEST_F(DataTree, ReordersByKeysAndDrags) {
    ClickOn(Child(0));
    wxUIActionSimulator keyboard;
    keyboard.Char(WXK_DOWN, wxMOD_ALT);
    Wait();
    EXPECT_EQ(Rows(), "Abac");
    EXPECT_EQ(datos->undo.Numero(), 1);
    // The top tenth of a row that doesn't accept elements means a change of order. b goes from
    // index 0 to the place of c at index 2, so "Abac" becomes "Aacb" once it is dropped.
    EXPECT_TRUE(Over(Child(0), Child(2), 0.1, false));
    EXPECT_EQ(panel->reorders, &Nodo(Child(2)));
    Foto("tree-reorder");
    EXPECT_TRUE(Over(Child(0), Child(2), 0.1, true));
    EXPECT_EQ(Rows(), "Aacb");
    EXPECT_EQ(panel->reorders, nullptr);
}

TEST_F(DataTree, MovesElementsIntoOthers) {
    Child(2).accepts = true;
    EXPECT_FALSE(Over(Child(2), Child(2), 0.5, false));
    // Kept as a pointer because the move below shifts the indices: with a.trk gone from the root,
    // c.trk is Child(1).
    TElementoGPS* a = &Child(0);
    EXPECT_TRUE(Over(*a, Child(2), 0.5, false));
    EXPECT_EQ(panel->destino, &Nodo(Child(2)));
    // The middle of an accepting row means into it, and the plus sign marks that. The mark is part
    // of the node's text, so it must be taken off again when the drag moves to the row's edge or
    // to another row.
    EXPECT_STREQ(Nodo(Child(2)).iGetText(), "c.trk+");
    EXPECT_TRUE(Over(*a, Child(2), 0.9, false));  // beside it
    EXPECT_STREQ(Nodo(Child(2)).iGetText(), "c.trk");
    Over(*a, Child(2), 0.5, false);
    Over(*a, Child(1), 0.5, false);  // the name is as it was, also for who renames it next
    EXPECT_STREQ(Nodo(Child(2)).iGetText(), "c.trk");
    EXPECT_TRUE(Over(*a, Child(2), 0.5, true));
    EXPECT_EQ(a->GetPadre(), &Child(1));  // the third one before
    EXPECT_EQ(all->hijos.Numero(), 2);

    // One that accepts but can't take it: it stays where it was.
    Child(1).bits.solo_lectura = true;
    TElementoGPS* b = &Child(0);
    // Acceptance is decided by the hover; the read-only target then refuses the move itself, and b
    // must keep both its parent and its position.
    EXPECT_TRUE(Over(*b, Child(1), 0.5, true));
    EXPECT_EQ(b->GetPadre(), all);
    EXPECT_EQ(&Child(0), b);

    all->accepts = panel->alt = true;  // no other order; but it has it already
    EXPECT_FALSE(Over(*b, *all, 0.5, false));
    wxUIActionSimulator keyboard;
    keyboard.KeyDown(WXK_CONTROL);
    Wait();
    EXPECT_TRUE(Over(*b, *all, 0.5, false)) << "a copy is wanted";
    // The simulated key stays down until it is released, and would turn later drags into copies.
    keyboard.KeyUp(WXK_CONTROL);

    TDragDropDataZKV files;  // from outside: the window opens them
    files.files.Anyade(TStringNomFitx("/tmp/x.trk"));
    EXPECT_FALSE(panel->DropFiles(files));
}

TEST_F(DataTree, AMapIsSavedBeforeItBecomesALayerOfAHyperMapAndStaysInFront) {
    const TestFolder files;
    TCjtoCharts maps(nullptr);
    TRectCoord extent;
    extent.Importa_LatLon84(1, 41, 2, 42);
    DString error;
    for (const char* name : {"below.mpv", "drawn.mpv"}) {
        auto* map = new TMapa(&maps);
        ASSERT_TRUE(map->Crea_Mapa_Vectorial(files / name, error, &extent, nullptr) &&
                    maps.Anyade_Chart(map, error, nullptr, nullptr))
            << error.c_str();
    }
    // drawn is bound to the front map before the hypermap is created, so it can't turn out to be
    // the hypermap itself.
    TMapa &drawn = *maps.DisplayOrder()[0], &joined = *maps.Crea_Hipermapa();
    drawn.TeModifique();
    panel->copia = false;
    EXPECT_TRUE(panel->frame->TreeViewDatosDragDrop2(joined, drawn, true, error)) << error.c_str();
    // One message is expected for the unsaved change; after it the map counts as unmodified and
    // has the hypermap as parent. The hypermap then takes the front place that the map had.
    EXPECT_EQ(messages.size(), 1);
    EXPECT_FALSE(drawn.Modificado());
    EXPECT_EQ(drawn.GetPadre(), &joined);
    EXPECT_EQ(maps.DisplayOrder()[0], &joined);
}

TEST_F(DataTree, CopiesOnlyThoseOfSeveralThatCantBeMoved) {
    TElementoGPS *a = &Child(0), *b = &Child(1), *c = &Child(2);
    Child(0).onlyCopy = Child(2).accepts = Child(2).takesSeveral = true;
    TElementoGPS& photo = Child(0).Anyade("photo.jpg");
    // Four are marked, but c ends with two children: a copy of a, which can't be moved, and b
    // itself. The photo goes along inside its parent's copy and is not taken separately, and c is
    // not put into itself.
    DropSeveral({a, &photo, b, c}, *c);  // which is marked as well
    EXPECT_EQ(a->GetPadre(), all);
    EXPECT_EQ(photo.GetPadre(), a);  // the copy has its own
    EXPECT_EQ(b->GetPadre(), c);
    EXPECT_EQ(static_cast<FieldsElement*>(c)->hijos.Numero(), 2);
}

TEST_F(DataTree, WhatComesFromAnotherPanelIsMovedWhateverWasDraggedBefore) {
    TElementoGPS& a = Child(0);
    Child(2).accepts = true;
    // A value left from an earlier drag of this panel. The source is now DraggedElement and
    // StartDrag was not called, so the drop must move a and not heed the old flag.
    panel->copia = true;
    const TRectIG r = Nodo(Child(2)).DisplayRect(TTreeNodeAdv::Row);
    const TPointIG p = Tree().Box()->ClientToScreenV({60, r.Centro().y});
    TDragDropDataZKV drag;
    drag.X = p.x, drag.Y = p.y;
    drag.source = Tree().Box();
    DraggedElement = &a;
    EXPECT_TRUE(panel->DropFiles(drag));
    DraggedElement = {};
    EXPECT_EQ(a.GetPadre(), &Child(1));  // the third one before
    EXPECT_EQ(all->hijos.Numero(), 2);
}

TEST_F(DataTree, SeveralThatAreMovedTogetherAreOneStepOfUndo) {
    TElementoGPS &a = all->Anyade("a.rte", OBJ_Route), &b = all->Anyade("b.rte", OBJ_Route);
    // Gives the two routes their rows, which DropSeveral needs to find the source node.
    datos->Modificado_Objetos(false, nullptr);
    Child(2).accepts = true;
    DropSeveral({&a, &b}, Child(2));
    EXPECT_EQ(a.GetPadre(), &Child(2));
    EXPECT_EQ(b.GetPadre(), &Child(2));
    // The moves are recorded as more than one entry, yet a single Undo must take back the whole
    // group and leave none.
    EXPECT_GT(datos->undo.Numero(), 1);
    datos->undo.Undo();
    EXPECT_EQ(datos->undo.Numero(), 0);
}

TEST_F(DataTree, IsDraggedInWithTheMouse) {
    wxPoint over;
    Application->OnDragOver = [&](TDragDropDataZKV& d) {
        panel->DragOver(d);
        over = {d.X, d.Y};
    };
    Application->OnDrop = [&](TDragDropDataZKV& d) { panel->DropFiles(d); };
    const auto fila = [&](int i, double where) {
        const TRectIG r = Nodo(Child(i)).DisplayRect(TTreeNodeAdv::Texto);
        return Tree().Box()->ClientToScreen(wxPoint(r.left + 10, r.top + int(where * r.Alto())));
    };
    const wxPoint de = fila(0, 0.5), a = fila(2, 0.9);
    wxUIActionSimulator raton;
    raton.MouseMove(de);
    Wait(100);
    constexpr int kSteps = 8;
    std::vector<wxPoint> path;
    // Multiplying before dividing makes the last point exactly a, for 8 / 8 leaves no rounding.
    // That matters because the drag waits until over equals a.
    for (int i = 1; i <= kSteps; i++) path.push_back(de + (a - de) * i / kSteps);
    // Queued before the press, so that the moves come while the button is down.
    Later([&] { DragMouse(path, [&] { return over == a; }); });
    raton.MouseDown();
    // A plain expectation, so that a failed drag still reaches the cleanup below.
    EXPECT_TRUE(WaitUntil([&] { return Rows() == "Abca"; }));
    Wait(700);
    EXPECT_EQ(panel->sourceNode, nullptr);
    // The hover handler refers to the local variable over, so it must not outlive this test.
    Application->OnDragOver = Application->OnDrop = nullptr;
}

TEST_F(DataTree, ShowsATreeOfOtherElements) {
    FieldsElement pages("Options");
    pages.Nuevo("Map").Nuevo("Grid");
    TElementoGPS* chosen = nullptr;
    panel->onSelectionChange = [&](TElementoGPS* e) { chosen = e; };
    // Set before Init, which fills the tree: both levels are then listed at once, as "OMG",
    // without a call to Expand.
    panel->frame->SetExpandedDefault(1);
    panel->Init(nullptr, &pages);
    EXPECT_EQ(Rows(), "OMG");
    panel->Selecciona_Elemento(static_cast<FieldsElement&>(pages.hijos[0]).hijos[0]);
    ASSERT_TRUE(chosen);
    EXPECT_EQ(chosen->nombre, "Grid");
    // Choosing a row in a tree of other elements is reported through the callback and leaves the
    // selected element of the data alone.
    EXPECT_EQ(datos->selected, nullptr);
}
