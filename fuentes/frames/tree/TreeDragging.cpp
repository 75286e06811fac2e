// Dragging elements in the data tree: into each other, and into another order.
#include "base/threads/TProcesosLentos.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/EachOf.h"
#include "elements/ElementFactory.h"
#include "frames/properties/ElementEditing.h"
#include "frames/shell/MainWindow.h"
#include "frames/tree/TCFrame_Arbol_Datos.h"
#include "frames/tree/TFrame_Arbol_Datos.h"
#include "geo/positions/TPuntoCoord.h"
#include "maps/element/TMapa.h"
#include "maps/mapset/TCjtoCharts.h"
#include "vcl/input/DragAndDrop.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/Edits.h"
#include "view/commands/ListOrder.h"
#include "view/files/Saving.h"
#include "view/tools/Insertion.h"

namespace {

constexpr int kThreshold = 3;  // pixels that a press moves before it is a drag

TElementoGPS* Insert(TElementoGPS& target, TElementoGPS& e, bool join, DString& error) {
    return InsertWithUndo(MainView(), target, -1, e, join, error);
}

// Several are taken where each of them would be.
bool Takes(TElementoGPS& target, TElementoGPS& e, bool copy) {
    if (target.Aceptas_Drag(e, copy)) return true;
    return e.Tipo() == OBJ_Multiple && std::ranges::all_of(EachOf(e), [&](TElementoGPS* one) {
               return one != &target && one->GetPadre() != &target && target.Aceptas_Drag(*one, copy);
           });
}

}  // namespace

// ---- Beginning

void TFrame_Arbol_Datos::TreeViewDatosOldMouseDown(TvclObject*, TMouseButton button, TShiftState keys, int x,
                                                   int y) {
    pressedAt_ = {x, y};
    armed_ = false;
    panel_.fuente = {};
    panel_.sourceNode = nullptr;
    TTreeNodeAdv* n = tree.GetNodeAt(x, y);
    const bool ctrl = keys & TShiftState::Ctrl;
    TDatos_VarnoGPS* datos = OpenData();
    if (datos && tree.iGetSelectionCount() >= 2) {
        if (!n || !datos->selection.Dragable(2, -1)) return;
        panel_.copia = ctrl;
        panel_.fuente = &datos->selection;
        panel_.sourceNode = n;
        armed_ = true;
    } else if (button == MouseLeft && n) {
        armed_ = panel_.StartDrag(*n, ctrl);
    }
}

void TFrame_Arbol_Datos::TreeViewDatosOldMouseMove(TvclObject*, TShiftState keys, int x, int y) {
    if (!(keys & TShiftState::Left) || !panel_.fuente || !armed_) return;
    if (DistanciaTx(pressedAt_, {x, y}) < kThreshold) return;
    armed_ = false;
    if (keys & TShiftState::Ctrl) panel_.copia = true;
    const TTreeNodeAdv* n = tree.GetNodeAt(x, y);
    if (!n) n = panel_.sourceNode;
    const TElementoGPS* e = n->iGetData();
    const TTreeNodeAdv* above = panel_.sourceNode ? panel_.sourceNode->iGetParent() : nullptr;
    const RefElemento moved = panel_.fuente, list = above ? above->iGetData() : nullptr;
    DraggedElement = panel_.fuente;
    dropped_ = false;
    tree.BeginDrag(e && e->IsFile() ? DString(e->nombre) : n->iGetText());
    DraggedElement = {};
    if (!dropped_ && moved && list) TellWhyNotMoved(*moved, *list);
}

// Who lets go of something over its neighbour wants another order.
void TFrame_Arbol_Datos::TellWhyNotMoved(TElementoGPS& moved, TElementoGPS& list) {
    const wxPoint mouse = wxGetMousePosition();
    const TPointIG p = tree.Box()->ScreenToClientV({mouse.x, mouse.y});
    const TTreeNodeAdv* n = tree.GetNodeAt(p.x, p.y);
    const TTreeNodeAdv* above = n ? n->iGetParent() : nullptr;
    if (above && above->iGetData() == &list && n->iGetData() != &moved &&
        !list.Desplaza_Orden_hijo(&moved, 0))
        TellOfOrder(list);
}

void TFrame_Arbol_Datos::TreeViewDatosOldMouseUp(TvclObject*, TMouseButton, TShiftState, int, int) {
    if (std::exchange(armed_, false)) {
        panel_.fuente = {};
        panel_.sourceNode = nullptr;
    }
    if (MainWindow) MainWindow->InvalidateAll(nullptr);
}

void TFrame_Arbol_Datos::TreeViewDatosOldEndDrag(TvclObject*, TvclObject*, int, int) {
    panel_.reorders = panel_.destino = panel_.sourceNode = nullptr;
    panel_.fuente = {};
    MarkInside(nullptr);
    tree.Invalidate();
}

// ---- Over the tree

void TFrame_Arbol_Datos::TreeViewDatosDragOver2(TvclObject*, TvclObject*, int x, int y, TDragState,
                                                bool& accepts) {
    const auto before = std::pair(panel_.reorders, panel_.destino);
    accepts = Accepts(x, y);
    if (before != std::pair(panel_.reorders, panel_.destino)) tree.Invalidate();
}

bool TFrame_Arbol_Datos::Accepts(int x, int y) {
    panel_.reorders = panel_.destino = nullptr;
    MarkInside(nullptr);
    TTreeNodeAdv* n = tree.GetNodeAt(x, y);
    TElementoGPS* e = n ? n->iGetData() : nullptr;
    if (!e) return false;
    TElementoGPS* fuente = panel_.fuente;
    if (!fuente || !panel_.sourceNode) {  // from another panel
        fuente = DraggedElement;
        if (!fuente || !Takes(*e, *fuente, true)) return false;
        panel_.destino = n;
        return true;
    }
    if (e == fuente) return false;

    const TTreeNodeAdv* above = n->iGetParent();
    TElementoGPS* padre = above && above->iGetData() ? above->iGetData() : fuente->GetPadre();
    bool accepts = false;
    if (padre) {
        if (fuente->Tipo() != OBJ_Multiple && !panel_.alt && padre->Desplaza_Orden_hijo(fuente, 0)) {
            if (above == panel_.sourceNode->iGetParent()) {
                panel_.reorders = n;
                accepts = true;
            } else if (e == padre) {
                return false;
            }
        }
        TElementoGPS* grandparent = padre->GetPadre();
        if (grandparent && e == grandparent) return accepts;
        if (grandparent && grandparent->GetPadre() && e == grandparent->GetPadre()) return false;
    }
    // What can't be moved there may still be copied.
    const bool dentro = Takes(*e, *fuente, panel_.copia) || (!panel_.copia && Takes(*e, *fuente, true));
    if (!dentro) return accepts;
    panel_.destino = n;
    if (panel_.reorders) ChoosePlace(*n, y);
    return true;
}

// Into the element over the middle of its row, beside it over the edges.
void TFrame_Arbol_Datos::ChoosePlace(TTreeNodeAdv& n, int y) {
    const TRectIG r = n.DisplayRect(TTreeNodeAdv::Row);
    const int third = r.Alto() / 3;
    if (y < r.top + third || y > r.bottom - third) return;
    panel_.reorders = nullptr;
    MarkInside(&n);
}

void TFrame_Arbol_Datos::MarkInside(TTreeNodeAdv* n) {
    if (TTreeNodeAdv* before = panel_.Busca_Nodo(marked_)) {
        DString nombre;
        TCFrame_Arbol_Datos::Get_Nom__Elemento(*marked_, nombre);
        before->iSetText(nombre);
    }
    marked_ = n ? n->iGetData() : nullptr;
    if (n) n->iSetText(DString(n->iGetText()) << "+");
}

bool TFrame_Arbol_Datos::iDragOver(TDragDropDataZKV& datos) {
    datos.accept = false;
    const TPointIG p = tree.Box()->ScreenToClientV({datos.X, datos.Y});
    if (datos.source) {
        TreeViewDatosDragOver2(nullptr, datos.source, p.x, p.y, TDragState::Over, datos.accept);
        return true;
    }
    const TTreeNodeAdv* n = tree.GetNodeAt(p.x, p.y);
    return datos.files.Numero() && n && n->iGetData();  // files are opened by the window, not by elements
}

bool TFrame_Arbol_Datos::DropFiles(TDragDropDataZKV& datos) {
    if (!datos.source) return false;
    const TPointIG p = tree.Box()->ScreenToClientV({datos.X, datos.Y});
    TreeViewDatosOldDragDrop(nullptr, datos.source, p.x, p.y);
    return true;
}

// ---- Dropping

void TFrame_Arbol_Datos::TreeViewDatosOldDragDrop(TvclObject*, TvclObject*, int x, int y) {
    TTreeNodeAdv* n = tree.GetNodeAt(x, y);
    const RefElemento destino = n ? n->iGetData() : nullptr;
    if (!destino) {
        panel_.fuente = {};
        return;
    }
    TElementoGPS* dragged = DraggedElement;
    if (dragged && dragged->Tipo() == OBJ_LibraryIcon) {
        int icono;
        TStringNomFitx fichero;
        const auto* dib = dynamic_cast<TDibIGyMask*>(dragged->GetIcon(icono, fichero));
        if (dib && MainView())
            ChangeElement(*MainView(), *destino, [&] { return destino->Asocia_Icono(*dib, -1, {}); });
        if (MainWindow) MainWindow->InvalidateAll(nullptr);
        return;
    }
    if (!Accepts(x, y)) return;  // the toolkit has told that the drag left the tree
    dropped_ = true;
    if (!panel_.fuente) panel_.fuente = dragged;
    panel_.alt = false;
    TTreeNodeAdv *fuente = panel_.sourceNode, *place = std::exchange(panel_.reorders, nullptr);
    if (fuente && place && fuente != place) {
        Reordena(*fuente, *place);
        tree.Invalidate();
        return;
    }
    panel_.sourceNode = nullptr;
    TElementoGPS* e = panel_.fuente;
    if (!e) return;
    DString error;
    if (e->Tipo() == OBJ_Multiple)
        DropSeveral(*destino, error);
    else
        TreeViewDatosDragDrop2(*destino, *e, false, error);
    panel_.fuente = {};
    ShowError(error);
}

void TFrame_Arbol_Datos::Reordena(TTreeNodeAdv& fuente, TTreeNodeAdv& place) {
    TTreeNodeAdv* padre = fuente.iGetParent();
    TElementoGPS *e = padre ? padre->iGetData() : nullptr, *moved = panel_.fuente;
    if (padre != place.iGetParent() || !e || !moved) return;
    if (!Desplaza_Orden_hijo2(*e, *moved, place.Indice() - fuente.Indice())) return;
    panel_.Anyade_Hijos_Nodo(*padre);
    Modificado_Objetos(e);
    panel_.Selecciona_Elemento(*moved);
}

bool TFrame_Arbol_Datos::Desplaza_Orden_hijo2(TElementoGPS& padre, TElementoGPS& hijo, int pasos) {
    TDatos_VarnoGPS* datos = OpenData();
    std::optional<CompleteEdit> complete;
    if (datos) complete.emplace(datos->undo, padre);
    const bool pushed = datos && datos->undo.Empila(padre, TUndoEditElementoGPS::MODIFIES, false);
    const bool done = padre.Desplaza_Orden_hijo(&hijo, pasos);
    if (pushed && !done) datos->undo.UndoCancel(padre);
    return done;
}

void TFrame_Arbol_Datos::DropSeveral(TElementoGPS& destino, DString& error) {
    if (destino.GetPadreTipo(OBJ_Device)) {  // it takes them all at once, and asks once
        TParamsInsertaHijo how;
        how.copia = true;
        destino.Inserta_Hijo(OpenData()->selection, how, error);
        return;
    }
    std::vector<RefElemento> all;
    for (TElementoGPS& e : OpenData()->selection.elems) all.emplace_back(&e);
    const TUndoEditElementoGPS::OneAction together(OpenData()->undo);
    bool any = false;
    const bool copia = panel_.copia;
    RefElemento padre;
    for (const RefElemento& e : all)
        if (e) {
            panel_.copia = copia;  // that one can only be copied says nothing of the next
            any |= TreeViewDatosDragDrop2(destino, *e, true, error);
            padre = e ? e->GetPadre() : nullptr;
        }
    if (!any || !padre) return;
    panel_.Regenera_Todo();
    panel_.Selecciona_Elemento(*padre);
}

bool TFrame_Arbol_Datos::TreeViewDatosDragDrop2(TElementoGPS& destino, TElementoGPS& fuente, bool several,
                                                DString& error) {
    TElementoGPS* padre = fuente.GetPadre();
    if (fuente.Tipo() == OBJ_Multiple || !padre) return false;
    if (!panel_.copia && !destino.Aceptas_Drag(fuente, false)) panel_.copia = true;
    // A section is put there by a change that asks itself.
    if (fuente.Tipo() != OBJ_TrackSection && !MayBePutInto(destino, fuente)) return false;
    // A hyper map's file only names those of its layers.
    if (!panel_.copia && destino.Tipo() == OBJ_Map && fuente.IsFile() && !SavedOrGivenUp(fuente))
        return false;
    const TRelojTierra clock;
    const bool joinsTracks = fuente.Tipo() == OBJ_Track && destino.Tipo() == OBJ_Track;
    const auto show = [&](TElementoGPS* e) {
        if (joinsTracks && MainView())  // perhaps it was only to stand elsewhere in the list
            // "The points were added to %s..."
            MainView()->Tool<StatusTexts>().Tell(
                WithName(PtrIdiomaDef->Vuelos[22614], destino.nombre.nom_fitx_ext()), true);
        panel_.fuente = {};
        if (!several) panel_.Regenera_Todo();
        if (!several && e) panel_.Selecciona_Elemento(*e);
    };

    TElementoGPS* done = nullptr;
    const TTipoObjetoGPS tipo = destino.Tipo_Obj_Hijo();
    if (MainView() && MainView()->Convierte_Objeto(&fuente, &destino, tipo, &done)) {
        std::unique_ptr<TElementoGPS> made(done);
        if (made && !(done = Insert(destino, *made, false, error))) return false;
        static_cast<void>(made.release());
        Modificado_Objetos(&destino);
        show(done);
        return true;
    }
    if (!Inserta(destino, fuente, done, error)) return false;
    Modificado_Objetos(&destino);
    show(done ? done : padre);
    return true;
}

// What was in front of other maps stays so within a hyper map, which comes there.
class InFront {
public:
    InFront(TElementoGPS& list, TElementoGPS& layer, TElementoGPS& target)
        : maps_(dynamic_cast<TCjtoCharts*>(&list)), target_(&target), place_(PlaceOf(layer)) {}

    void Keep() {
        const ptrdiff_t now = PlaceOf(*target_);
        if (place_ >= 0 && now > place_) maps_->Desplaza_Orden_hijo(target_, int(place_ - now));
    }

private:
    ptrdiff_t PlaceOf(const TElementoGPS& map) const {
        if (!maps_) return -1;
        const auto& order = maps_->DisplayOrder();
        const auto found = std::ranges::find(order, &map);
        return found == order.end() ? -1 : found - order.begin();
    }

    TCjtoCharts* const maps_;
    TElementoGPS* const target_;
    const ptrdiff_t place_;
};

// Copies or moves it. False only when its parent doesn't let it go; other failures leave a text.
bool TFrame_Arbol_Datos::Inserta(TElementoGPS& destino, TElementoGPS& fuente, TElementoGPS*& done,
                                 DString& error) {
    if (panel_.copia) return InsertCopy(destino, fuente, done, error);
    TDatos_VarnoGPS* datos = OpenData();
    TElementoGPS& padre = *fuente.GetPadre();
    std::optional<CompleteEdit> complete;
    if (datos) complete.emplace(datos->undo, padre);
    const bool pushed = datos && datos->undo.Empila(fuente, TUndoEditElementoGPS::DELETES, false);
    const auto cancel = [&] {
        if (pushed) datos->undo.UndoCancel(fuente);
    };
    TParamsInsertaHijo turn;
    turn.pos = padre.Indice_Subobjeto(&fuente);
    InFront order(padre, fuente, destino);
    if (!padre.Saca_Hijo(fuente)) {
        cancel();
        return false;
    }
    if ((done = Insert(destino, fuente, pushed, error))) {
        order.Keep();
        return true;
    }
    if (padre.Inserta_Hijo(fuente, turn, error)) cancel();  // else undoing brings it back
    return true;
}

bool TFrame_Arbol_Datos::InsertCopy(TElementoGPS& destino, TElementoGPS& fuente, TElementoGPS*& done,
                                    DString& error) {
    TParamsInsertaHijo p;
    p.copia = 1;
    if (destino.Inserta_Hijo(fuente, p, error)) {
        done = p.copied;
        return true;
    }
    if (destino.GetPadreTipo(OBJ_Device)) return true;  // devices make their own copies
    error = "";                                         // a copy made here may do
    std::unique_ptr<TElementoGPS> copia(ElementFactory ? ElementFactory(fuente.Tipo(), &destino) : nullptr);
    if (copia) {
        TElementoGPS::TParamsClonate clone{fuente.Tipo(), copia.get()};
        if (!fuente.Clonate(clone)) copia.reset();
    } else {
        copia.reset(fuente.CreaElementoToCopy(nullptr));
    }
    if (copia && (done = Insert(destino, *copia, false, error))) static_cast<void>(copia.release());
    return true;
}
