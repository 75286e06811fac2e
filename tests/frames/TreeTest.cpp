#include "frames/WithPanels.h"

#include "frames/properties/ElementEditing.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "frames/tree/TFrame_Arbol_Datos.h"
#include "settings/TConfig.h"
#include "support/MouseDrag.h"
#include "vcl/input/DragAndDrop.h"

class Arbol : public WithPanels {
protected:
    TCFrame_Arbol_Datos* panel = nullptr;

    void SetUp() override {
        WithPanels::SetUp();
        for (const char* nom : {"a.trk", "b.trk", "c.trk"}) todo->Nuevo(nom).fichero = true;
        ElementoCampos& hijo = static_cast<ElementoCampos&>(todo->hijos[1]).Nuevo("inside");
        hijo.filas = 2;
        hijo.descripcion = "what it is";
        Config->Vistas.Animations_Tree = 0;
        panel = new TCFrame_Arbol_Datos;
        panel->Init(nullptr, todo);
        ASSERT_TRUE(frames->Muestra_Frame(panel, 164));
        Espera(200);
    }
    TTreeViewAdv& Vista() { return panel->frame->arbol; }
    ElementoCampos& Hijo(int i) { return static_cast<ElementoCampos&>(todo->hijos[i]); }
    TTreeNodeAdv& Nodo(const TElementoGPS& e) {
        TTreeNodeAdv* n = panel->Busca_Nodo(&e);
        if (!n) throw std::runtime_error("not listed");
        return *n;
    }
    std::string Filas() {  // what is listed, one letter a row
        std::string t;
        for (const TTreeNodeAdv* n = Vista().Raices()[0].get(); n; n = n->GetNextVisible())
            t += n->iGetText().SubString(0, 1).c_str();
        return t;
    }
    void Pincha_En(const TElementoGPS& e, int boton = wxMOUSE_BTN_LEFT) {
        const TRectIG r = Nodo(e).DisplayRect(TTreeNodeAdv::Texto);
        Pincha(*Vista().Caja(), r.left + 10, r.Centro().y, boton);
    }
    // As if what is dragged from one element's row were over that place of another one's.
    bool Sobre(const TElementoGPS& de, const TElementoGPS& a, double donde, bool suelta) {
        panel->StartDrag(Nodo(de), false);
        const TRectIG r = Nodo(a).DisplayRect(TTreeNodeAdv::Fila);
        const TPointIG p = Vista().Caja()->ClientToScreenV({60, r.top + int(donde * (r.Alto() - 1))});
        TDragDropDataZKV datos_arrastre;
        datos_arrastre.X = p.x, datos_arrastre.Y = p.y;
        datos_arrastre.source = Vista().Caja();
        panel->DragOver(datos_arrastre);
        if (suelta && datos_arrastre.accept) panel->DropFiles(datos_arrastre);
        return datos_arrastre.accept;
    }
};

TEST_F(Arbol, ListsWhatIsOpenAndFollowsIt) {
    EXPECT_EQ(Filas(), "Aabc");
    Nodo(Hijo(1)).Expand();
    EXPECT_EQ(Filas(), "Aabic");
    EXPECT_EQ(Nodo(Hijo(1).hijos[0]).DisplayRect(TTreeNodeAdv::Fila).Alto(), 32);
    Foto("tree");
    todo->Nuevo("d.trk");
    todo->hijos.Elimina(0);
    datos->Modificado_Objetos(false, nullptr);
    EXPECT_EQ(Filas(), "Abicd");  // still open
    Nodo(Hijo(0)).Expand(false);
    EXPECT_EQ(Filas(), "Abcd");
    for (int i = 0; i < 600; i++) Hijo(0).Nuevo("x");
    Nodo(Hijo(0)).Expand();
    datos->Modificado_Objetos(false, nullptr);
    EXPECT_EQ(Filas().size(), 504u);  // 500 of them, and a line that stands for the others
}

TEST_F(Arbol, WhatChangesWhileItListsIsShownAfterwards) {
    struct Receiver : ElementoCampos {
        using ElementoCampos::ElementoCampos;
        int ObtenHijos_Adv(VectorP<TElementoGPS>& list, TObtenHijosParams* p) override {
            if (meanwhile) std::exchange(meanwhile, nullptr)();
            if (!hijos.Numero()) bits.expandido = false;
            return ElementoCampos::ObtenHijos_Adv(list, p);
        }
        std::function<void()> meanwhile;
    };
    auto* receiver = new Receiver("receiver", todo);
    todo->hijos.Anyade(receiver);
    receiver->Nuevo("track");
    datos->Modificado_Objetos(false, nullptr);
    receiver->meanwhile = [&] {
        todo->Nuevo("news");
        datos->Modificado_Objetos(false, nullptr);
    };
    Nodo(*receiver).Expand();
    EXPECT_EQ(Filas(), "Aabcrt");
    Espera(100);
    EXPECT_EQ(Filas(), "Aabcrtn");

    receiver->hijos.Vacia();
    datos->Modificado_Objetos(false, nullptr);
    EXPECT_FALSE(Nodo(*receiver).Expandido());  // it has closed itself
}

TEST_F(Arbol, SelectsShowsAndHides) {
    Pincha_En(Hijo(2));
    EXPECT_EQ(datos->seleccionado, &Hijo(2));
    wxUIActionSimulator teclado;
    teclado.Char(WXK_UP, wxMOD_SHIFT);
    Espera();
    EXPECT_EQ(datos->seleccionado, &datos->seleccion);
    EXPECT_EQ(datos->seleccion.elems.Numero(), 2);
    Foto("tree-two");
    panel->Set_Seleccionado(Hijo(0), -1);
    EXPECT_TRUE(Vista().Seleccionado(&Nodo(Hijo(0))));

    const auto visibles = [&] {
        std::string t;
        for (int i = 0; i < 3; i++) {
            t += Hijo(i).bits.visible ? '1' : '0';
            EXPECT_EQ(Nodo(Hijo(i)).Check(), Hijo(i).bits.visible ? 1 : 2);
        }
        return t;
    };
    EXPECT_EQ(visibles(), "111");
    Vista().OnChecked(Nodo(Hijo(1)), false);
    EXPECT_EQ(visibles(), "101");
    Vista().OnChecked(Nodo(Hijo(1)), true);  // only that one
    EXPECT_EQ(visibles(), "010");
    Vista().OnChecked(Nodo(Hijo(1)), true);  // all
    EXPECT_EQ(visibles(), "111");
}

TEST_F(Arbol, RenamesInPlace) {
    Hijo(0).fichero = false;
    Pincha_En(Hijo(0));
    wxUIActionSimulator teclado;
    teclado.Char(WXK_F2);
    Espera();
    Foto("tree-rename");
    Teclas("zoo\n");
    EXPECT_EQ(Hijo(0).nombre, "zoo");
    EXPECT_EQ(Filas(), "Azbc");
}

TEST_F(Arbol, ReordersByKeysAndDrags) {
    Pincha_En(Hijo(0));
    wxUIActionSimulator teclado;
    teclado.Char(WXK_DOWN, wxMOD_ALT);
    Espera();
    EXPECT_EQ(Filas(), "Abac");
    EXPECT_EQ(datos->undo.Numero(), 1);
    EXPECT_TRUE(Sobre(Hijo(0), Hijo(2), 0.1, false));
    EXPECT_EQ(panel->reordena, &Nodo(Hijo(2)));
    Foto("tree-reorder");
    EXPECT_TRUE(Sobre(Hijo(0), Hijo(2), 0.1, true));
    EXPECT_EQ(Filas(), "Aacb");
    EXPECT_EQ(panel->reordena, nullptr);
}

TEST_F(Arbol, MovesElementsIntoOthers) {
    Hijo(2).acepta = true;
    EXPECT_FALSE(Sobre(Hijo(2), Hijo(2), 0.5, false));
    TElementoGPS* a = &Hijo(0);
    EXPECT_TRUE(Sobre(*a, Hijo(2), 0.5, false));
    EXPECT_EQ(panel->destino, &Nodo(Hijo(2)));
    EXPECT_STREQ(Nodo(Hijo(2)).iGetText(), "c.trk+");
    EXPECT_TRUE(Sobre(*a, Hijo(2), 0.9, false));  // beside it
    EXPECT_STREQ(Nodo(Hijo(2)).iGetText(), "c.trk");
    Sobre(*a, Hijo(2), 0.5, false);
    Sobre(*a, Hijo(1), 0.5, false);  // the name is as it was, also for who renames it next
    EXPECT_STREQ(Nodo(Hijo(2)).iGetText(), "c.trk");
    EXPECT_TRUE(Sobre(*a, Hijo(2), 0.5, true));
    EXPECT_EQ(a->GetPadre(), &Hijo(1));  // the third one before
    EXPECT_EQ(todo->hijos.Numero(), 2);

    // One that accepts but can't take it: it stays where it was.
    Hijo(1).bits.solo_lectura = true;
    TElementoGPS* b = &Hijo(0);
    EXPECT_TRUE(Sobre(*b, Hijo(1), 0.5, true));
    EXPECT_EQ(b->GetPadre(), todo);
    EXPECT_EQ(&Hijo(0), b);

    TDragDropDataZKV ficheros;  // from outside: the window opens them
    ficheros.files.Anyade(TStringNomFitx("/tmp/x.trk"));
    EXPECT_FALSE(panel->DropFiles(ficheros));
}

TEST_F(Arbol, CopiesOnlyThoseOfSeveralThatCantBeMoved) {
    TElementoGPS *a = &Hijo(0), *b = &Hijo(1), *c = &Hijo(2);
    Hijo(0).solo_copia = Hijo(2).acepta = true;
    datos->seleccion.elems.Anyade(a);
    datos->seleccion.elems.Anyade(b);
    const TRectIG r = Nodo(*c).DisplayRect(TTreeNodeAdv::Fila);
    const TPointIG p = Vista().Caja()->ClientToScreenV({60, r.Centro().y});
    panel->fuente = &datos->seleccion;
    panel->nodo_fuente = &Nodo(*a);
    panel->copia = false;
    TDragDropDataZKV arrastre;
    arrastre.X = p.x, arrastre.Y = p.y;
    arrastre.source = Vista().Caja();
    EXPECT_TRUE(panel->DropFiles(arrastre));
    EXPECT_EQ(a->GetPadre(), todo);
    EXPECT_EQ(b->GetPadre(), c);
    EXPECT_EQ(static_cast<ElementoCampos*>(c)->hijos.Numero(), 2);
}

TEST_F(Arbol, IsDraggedInWithTheMouse) {
    wxPoint sobre;
    Application->OnDragOver = [&](TDragDropDataZKV& d) {
        panel->DragOver(d);
        sobre = {d.X, d.Y};
    };
    Application->OnDrop = [&](TDragDropDataZKV& d) { panel->DropFiles(d); };
    const auto fila = [&](int i, double donde) {
        const TRectIG r = Nodo(Hijo(i)).DisplayRect(TTreeNodeAdv::Texto);
        return Vista().Caja()->ClientToScreen(wxPoint(r.left + 10, r.top + int(donde * r.Alto())));
    };
    const wxPoint de = fila(0, 0.5), a = fila(2, 0.9);
    wxUIActionSimulator raton;
    raton.MouseMove(de);
    Espera(100);
    constexpr int pasos = 8;
    std::vector<wxPoint> camino;
    for (int i = 1; i <= pasos; i++) camino.push_back(de + (a - de) * i / pasos);
    Despues([&] { DragMouse(camino, [&] { return sobre == a; }); });
    raton.MouseDown();
    EXPECT_TRUE(Espera_Hasta([&] { return Filas() == "Abca"; }));
    Espera(700);
    EXPECT_EQ(panel->nodo_fuente, nullptr);
    Application->OnDragOver = Application->OnDrop = nullptr;
}

TEST_F(Arbol, ShowsATreeOfOtherElements) {
    ElementoCampos paginas("Options");
    paginas.Nuevo("Map").Nuevo("Grid");
    TElementoGPS* elegido = nullptr;
    panel->onCambiaSelect = [&](TElementoGPS* e) { elegido = e; };
    panel->frame->SetExpandedDefault(1);
    panel->Init(nullptr, &paginas);
    EXPECT_EQ(Filas(), "OMG");
    panel->Selecciona_Elemento(static_cast<ElementoCampos&>(paginas.hijos[0]).hijos[0]);
    ASSERT_TRUE(elegido);
    EXPECT_EQ(elegido->nombre, "Grid");
    EXPECT_EQ(datos->seleccionado, nullptr);
}
