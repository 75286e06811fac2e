// Dragging elements in the data tree: into each other, and into another order.
#include "base/threads/TProcesosLentos.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/ElementFactory.h"
#include "frames/properties/ElementEditing.h"
#include "frames/shell/MainWindow.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "frames/tree/TFrame_Arbol_Datos.h"
#include "geo/positions/TPuntoCoord.h"
#include "vcl/input/DragAndDrop.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/Edits.h"
#include "view/tools/Insertion.h"

namespace {

constexpr int umbral = 3;  // pixels that a press moves before it is a drag

// As InsertWithUndo; a tree may also show elements that belong to no document.
TElementoGPS* Insert(TElementoGPS& target, TElementoGPS& e, bool join, DString& error) {
    TUndoEditElementoGPS unused;
    TDatos_VarnoGPS* document = DatosAbiertos();
    return InsertWithUndo(document ? document->undo : unused, target, -1, e, join, error);
}

}  // namespace

// ---- Beginning

void TFrame_Arbol_Datos::TreeViewDatosOldMouseDown(TvclObject*, TMouseButton boton, TShiftState teclas, int x,
                                                   int y) {
    pulsado_ = {x, y};
    armado_ = false;
    panel_.fuente = {};
    panel_.nodo_fuente = nullptr;
    TTreeNodeAdv* n = arbol.GetNodeAt(x, y);
    const bool ctrl = teclas & TShiftState::Ctrl;
    TDatos_VarnoGPS* datos = DatosAbiertos();
    if (datos && arbol.iGetSelectionCount() >= 2) {
        if (!n || !datos->seleccion.Dragable(2, -1)) return;
        panel_.copia = ctrl;
        panel_.fuente = &datos->seleccion;
        panel_.nodo_fuente = n;
        armado_ = true;
    } else if (boton == MouseLeft && n) {
        armado_ = panel_.StartDrag(*n, ctrl);
    }
}

void TFrame_Arbol_Datos::TreeViewDatosOldMouseMove(TvclObject*, TShiftState teclas, int x, int y) {
    if (!(teclas & TShiftState::Left) || !panel_.fuente || !armado_) return;
    if (DistanciaTx(pulsado_, {x, y}) < umbral) return;
    armado_ = false;
    if (teclas & TShiftState::Ctrl) panel_.copia = true;
    const TTreeNodeAdv* n = arbol.GetNodeAt(x, y);
    if (!n) n = panel_.nodo_fuente;
    const TElementoGPS* e = n->iGetData();
    ElementoArrastrado = panel_.fuente;
    arbol.BeginDrag(e && e->IsFile() ? DString(e->nombre) : n->iGetText());
    ElementoArrastrado = {};
}

void TFrame_Arbol_Datos::TreeViewDatosOldMouseUp(TvclObject*, TMouseButton, TShiftState, int, int) {
    if (std::exchange(armado_, false)) {
        panel_.fuente = {};
        panel_.nodo_fuente = nullptr;
    }
    if (VentanaPrincipal) VentanaPrincipal->InvalidateAll(nullptr);
}

void TFrame_Arbol_Datos::TreeViewDatosOldEndDrag(TvclObject*, TvclObject*, int, int) {
    panel_.reordena = panel_.destino = panel_.nodo_fuente = nullptr;
    panel_.fuente = {};
    Marca_Dentro(nullptr);
    arbol.Invalidate();
}

// ---- Over the tree

void TFrame_Arbol_Datos::TreeViewDatosDragOver2(TvclObject*, TvclObject*, int x, int y, TDragState,
                                                bool& acepta) {
    const auto antes = std::pair(panel_.reordena, panel_.destino);
    acepta = Acepta(x, y);
    if (antes != std::pair(panel_.reordena, panel_.destino)) arbol.Invalidate();
}

bool TFrame_Arbol_Datos::Acepta(int x, int y) {
    panel_.reordena = panel_.destino = nullptr;
    Marca_Dentro(nullptr);
    TTreeNodeAdv* n = arbol.GetNodeAt(x, y);
    TElementoGPS* e = n ? n->iGetData() : nullptr;
    if (!e) return false;
    TElementoGPS* fuente = panel_.fuente;
    if (!fuente || !panel_.nodo_fuente) {  // from another panel
        fuente = ElementoArrastrado;
        if (!fuente || !e->Aceptas_Drag(*fuente, true)) return false;
        panel_.destino = n;
        return true;
    }
    if (e == fuente) return false;

    const TTreeNodeAdv* encima = n->iGetParent();
    TElementoGPS* padre = encima && encima->iGetData() ? encima->iGetData() : fuente->GetPadre();
    bool acepta = false;
    if (padre) {
        if (fuente->Tipo() != OBJ_Multiple && !panel_.alt && padre->Desplaza_Orden_hijo(fuente, 0)) {
            if (encima == panel_.nodo_fuente->iGetParent()) {
                panel_.reordena = n;
                acepta = true;
            } else if (e == padre) {
                return false;
            }
        }
        TElementoGPS* abuelo = padre->GetPadre();
        if (abuelo && e == abuelo) return acepta;
        if (abuelo && abuelo->GetPadre() && e == abuelo->GetPadre()) return false;
    }
    // What can't be moved there may still be copied.
    const bool dentro =
        e->Aceptas_Drag(*fuente, panel_.copia) || (!panel_.copia && e->Aceptas_Drag(*fuente, true));
    if (!dentro) return acepta;
    panel_.destino = n;
    if (panel_.reordena) Elige_Sitio(*n, y);
    return true;
}

// Into the element over the middle of its row, beside it over the edges.
void TFrame_Arbol_Datos::Elige_Sitio(TTreeNodeAdv& n, int y) {
    const TRectIG r = n.DisplayRect(TTreeNodeAdv::Fila);
    const int tercio = r.Alto() / 3;
    if (y < r.top + tercio || y > r.bottom - tercio) return;
    panel_.reordena = nullptr;
    Marca_Dentro(&n);
}

void TFrame_Arbol_Datos::Marca_Dentro(TTreeNodeAdv* n) {
    if (TTreeNodeAdv* antes = panel_.Busca_Nodo(marcado_)) {
        DString nombre;
        TCFrame_Arbol_Datos::Get_Nom__Elemento(*marcado_, nombre);
        antes->iSetText(nombre);
    }
    marcado_ = n ? n->iGetData() : nullptr;
    if (n) n->iSetText(DString(n->iGetText()) << "+");
}

bool TFrame_Arbol_Datos::iDragOver(TDragDropDataZKV& datos) {
    datos.accept = false;
    const TPointIG p = arbol.Caja()->ScreenToClientV({datos.X, datos.Y});
    if (datos.source) {
        TreeViewDatosDragOver2(nullptr, datos.source, p.x, p.y, TDragState::Over, datos.accept);
        return true;
    }
    const TTreeNodeAdv* n = arbol.GetNodeAt(p.x, p.y);
    return datos.files.Numero() && n && n->iGetData();  // files are opened by the window, not by elements
}

bool TFrame_Arbol_Datos::DropFiles(TDragDropDataZKV& datos) {
    if (!datos.source) return false;
    const TPointIG p = arbol.Caja()->ScreenToClientV({datos.X, datos.Y});
    TreeViewDatosOldDragDrop(nullptr, datos.source, p.x, p.y);
    return true;
}

// ---- Dropping

void TFrame_Arbol_Datos::TreeViewDatosOldDragDrop(TvclObject*, TvclObject*, int x, int y) {
    TTreeNodeAdv* n = arbol.GetNodeAt(x, y);
    const RefElemento destino = n ? n->iGetData() : nullptr;
    if (!destino) {
        panel_.fuente = {};
        return;
    }
    TElementoGPS* arrastrado = ElementoArrastrado;
    if (arrastrado && arrastrado->Tipo() == OBJ_Icono_Libreria) {
        int icono;
        TStringNomFitx fichero;
        const auto* dib = dynamic_cast<TDibIGyMask*>(arrastrado->GetIcon(icono, fichero));
        if (dib && MainView())
            ChangeElement(*MainView(), *destino, [&] { return destino->Asocia_Icono(*dib, -1, {}); });
        if (VentanaPrincipal) VentanaPrincipal->InvalidateAll(nullptr);
        return;
    }
    if (!Acepta(x, y)) return;  // the toolkit has told that the drag left the tree
    if (!panel_.fuente) panel_.fuente = arrastrado;
    panel_.alt = false;
    TTreeNodeAdv *fuente = panel_.nodo_fuente, *sitio = std::exchange(panel_.reordena, nullptr);
    if (fuente && sitio && fuente != sitio) {
        Reordena(*fuente, *sitio);
        arbol.Invalidate();
        return;
    }
    panel_.nodo_fuente = nullptr;
    TElementoGPS* e = panel_.fuente;
    if (!e) return;
    DString error;
    if (e->Tipo() == OBJ_Multiple)
        Suelta_Varios(*destino, error);
    else
        TreeViewDatosDragDrop2(*destino, *e, false, error);
    panel_.fuente = {};
    ShowError(error);
}

void TFrame_Arbol_Datos::Reordena(TTreeNodeAdv& fuente, TTreeNodeAdv& sitio) {
    TTreeNodeAdv* padre = fuente.iGetParent();
    TElementoGPS *e = padre ? padre->iGetData() : nullptr, *movido = panel_.fuente;
    if (padre != sitio.iGetParent() || !e || !movido) return;
    if (!Desplaza_Orden_hijo2(*e, *movido, sitio.Indice() - fuente.Indice())) return;
    panel_.Anyade_Hijos_Nodo(*padre);
    Modificado_Objetos(e);
    panel_.Selecciona_Elemento(*movido);
}

bool TFrame_Arbol_Datos::Desplaza_Orden_hijo2(TElementoGPS& padre, TElementoGPS& hijo, int pasos) {
    TDatos_VarnoGPS* datos = DatosAbiertos();
    const bool apilado = datos && datos->undo.Empila(padre, TUndoEditElementoGPS::MODIFICA, false);
    const bool hecho = padre.Desplaza_Orden_hijo(&hijo, pasos);
    if (apilado && !hecho) datos->undo.UndoCancel(padre);
    return hecho;
}

void TFrame_Arbol_Datos::Suelta_Varios(TElementoGPS& destino, DString& error) {
    if (destino.GetPadreTipo(OBJ_Dispositivo)) {  // it takes them all at once, and asks once
        TParamsInsertaHijo how;
        how.copia = true;
        destino.Inserta_Hijo(DatosAbiertos()->seleccion, how, error);
        return;
    }
    std::vector<RefElemento> todos;
    for (TElementoGPS& e : DatosAbiertos()->seleccion.elems) todos.emplace_back(&e);
    bool alguno = false;
    const bool copia = panel_.copia;
    RefElemento padre;
    for (const RefElemento& e : todos)
        if (e) {
            panel_.copia = copia;  // that one can only be copied says nothing of the next
            alguno |= TreeViewDatosDragDrop2(destino, *e, true, error);
            padre = e ? e->GetPadre() : nullptr;
        }
    if (!alguno || !padre) return;
    panel_.Regenera_Todo();
    panel_.Selecciona_Elemento(*padre);
}

bool TFrame_Arbol_Datos::TreeViewDatosDragDrop2(TElementoGPS& destino, TElementoGPS& fuente, bool varios,
                                                DString& error) {
    TElementoGPS* padre = fuente.GetPadre();
    if (fuente.Tipo() == OBJ_Multiple || !padre) return false;
    if (!panel_.copia && !destino.Aceptas_Drag(fuente, false)) panel_.copia = true;
    const TRelojTierra reloj;
    const auto muestra = [&](TElementoGPS* e) {
        panel_.fuente = {};
        if (!varios) panel_.Regenera_Todo();
        if (!varios && e) panel_.Selecciona_Elemento(*e);
    };

    TElementoGPS* hecho = nullptr;
    const TTipoObjetoGPS tipo = destino.Tipo_Obj_Hijo();
    if (MainView() && MainView()->Convierte_Objeto(&fuente, &destino, tipo, &hecho)) {
        std::unique_ptr<TElementoGPS> made(hecho);
        if (made && !(hecho = Insert(destino, *made, false, error))) return false;
        static_cast<void>(made.release());
        Modificado_Objetos(&destino);
        muestra(hecho);
        return true;
    }
    if (!Inserta(destino, fuente, hecho, error)) return false;
    Modificado_Objetos(&destino);
    muestra(hecho ? hecho : padre);
    return true;
}

// Copies or moves it. False only when its parent doesn't let it go; other failures leave a text.
bool TFrame_Arbol_Datos::Inserta(TElementoGPS& destino, TElementoGPS& fuente, TElementoGPS*& hecho,
                                 DString& error) {
    if (panel_.copia) return Inserta_Copia(destino, fuente, hecho, error);
    TDatos_VarnoGPS* datos = DatosAbiertos();
    TElementoGPS& padre = *fuente.GetPadre();
    const bool apilado = datos && datos->undo.Empila(fuente, TUndoEditElementoGPS::BORRA, false);
    const auto anula = [&] {
        if (apilado) datos->undo.UndoCancel(fuente);
    };
    TParamsInsertaHijo vuelta;
    vuelta.pos = padre.Indice_Subobjeto(&fuente);
    if (!padre.Saca_Hijo(fuente)) {
        anula();
        return false;
    }
    if ((hecho = Insert(destino, fuente, apilado, error))) return true;
    if (padre.Inserta_Hijo(fuente, vuelta, error)) anula();  // else undoing brings it back
    return true;
}

bool TFrame_Arbol_Datos::Inserta_Copia(TElementoGPS& destino, TElementoGPS& fuente, TElementoGPS*& hecho,
                                       DString& error) {
    TParamsInsertaHijo p;
    p.copia = 1;
    if (destino.Inserta_Hijo(fuente, p, error)) {
        hecho = p.copiado;
        return true;
    }
    if (destino.GetPadreTipo(OBJ_Dispositivo)) return true;  // devices make their own copies
    error = "";                                              // a copy made here may do
    std::unique_ptr<TElementoGPS> copia(ElementFactory ? ElementFactory(fuente.Tipo(), &destino) : nullptr);
    if (copia) {
        TElementoGPS::TParamsClonate clon{fuente.Tipo(), copia.get()};
        if (!fuente.Clonate(clon)) copia.reset();
    } else {
        copia.reset(fuente.CreaElementoToCopy(nullptr));
    }
    if (copia && (hecho = Insert(destino, *copia, false, error))) static_cast<void>(copia.release());
    return true;
}
