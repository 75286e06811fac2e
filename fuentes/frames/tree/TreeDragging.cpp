// Dragging elements in the data tree: into each other, and into another order.
#include "base/ErrorTexts.h"
#include "base/threads/TProcesosLentos.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/EachOf.h"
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
#include "view/files/MovedWaypoints.h"
#include "view/files/Saving.h"
#include "view/tools/Insertion.h"
#include "view/tools/Removals.h"
#include "view/tools/RoadRouteDraft.h"
#include "waypoints/TBaliza.h"

namespace {

constexpr int kThreshold = 3;  // pixels that a press moves before it is a drag

// A null result means that the target refused it, with the reason in error. The element returned
// need not be e, so Inserta compares the two before it treats a move as reversible.
TElementoGPS* Insert(TElementoGPS& target, TElementoGPS& e, bool join, DString& error) {
    return InsertWithUndo(MainView(), target, -1, e, join, error);
}

// Several are taken where each of them would be, or what it holds.
bool Takes(TElementoGPS& target, TElementoGPS& e, bool copy) {
    if (target.Aceptas_Drag(e, copy)) return true;
    // A selection that the target doesn't take as a whole is taken only if each of its elements
    // would be. One that is the target itself, or is held by it already, makes the whole selection
    // refused.
    return e.Tipo() == OBJ_Multiple &&
           std::ranges::all_of(copy ? OneByOne(e) : EachOf(e), [&](TElementoGPS* one) {
               return one != &target && one->GetPadre() != &target && target.Aceptas_Drag(*one, copy);
           });
}

}  // namespace

// ---- Beginning

void TFrame_Arbol_Datos::TreeViewDatosOldMouseDown(TvclObject*, TMouseButton button, TShiftState keys, int x,
                                                   int y) {
    // Each press starts from nothing, so that what an earlier press left behind can't be dragged
    // by the next move.
    pressedAt_ = {x, y};
    armed_ = false;
    panel_.fuente = {};
    panel_.sourceNode = nullptr;
    TTreeNodeAdv* n = tree.GetNodeAt(x, y);
    const bool ctrl = keys & TShiftState::Ctrl;
    TDatos_VarnoGPS* data = OpenData();
    // With two or more selected, the selection itself is dragged, and the row under the mouse only
    // serves as sourceNode. Leaving here early keeps fuente empty, which stops
    // TreeViewDatosOldMouseMove.
    if (data && tree.iGetSelectionCount() >= 2) {
        if (!n || !data->selection.Dragable(2, -1)) return;
        panel_.copia = ctrl;
        panel_.fuente = &data->selection;
        panel_.sourceNode = n;
        armed_ = true;
    } else if (button == MouseLeft && n) {
        armed_ = panel_.StartDrag(*n, ctrl);
    }
}

void TFrame_Arbol_Datos::TreeViewDatosOldMouseMove(TvclObject*, TShiftState keys, int x, int y) {
    if (!(keys & TShiftState::Left) || !panel_.fuente || !armed_) return;
    // Pressed at (10, 10) and moved to (12, 10), the distance is 2 and it is still a click; at
    // (13, 10) it is 3 and the drag begins.
    if (DistanciaTx(pressedAt_, {x, y}) < kThreshold) return;
    // Cleared before BeginDrag, so that further moves don't begin a second drag, and the release
    // of the button doesn't take this for a mere click.
    armed_ = false;
    // Ctrl may also be pressed after the mouse button. It only turns copying on: letting go of it
    // before the drag begins leaves what the press has set.
    if (keys & TShiftState::Ctrl) panel_.copia = true;
    const TTreeNodeAdv* n = tree.GetNodeAt(x, y);
    if (!n) n = panel_.sourceNode;
    const TElementoGPS* e = n->iGetData();
    const TTreeNodeAdv* above = panel_.sourceNode ? panel_.sourceNode->iGetParent() : nullptr;
    // Kept as references before the drag, because a drop or TreeViewDatosOldEndDrag empties
    // panel_.fuente and may do away with the element. They are tested again afterwards.
    const RefElemento moved = panel_.fuente, list = above ? above->iGetData() : nullptr;
    // Accepts and the drop read this global when the panel itself has no source, which is how an
    // element gets from one panel to another. It is only set while BeginDrag runs.
    DraggedElement = panel_.fuente;
    dropped_ = false;
    tree.BeginDrag(e && e->IsFile() ? DString(e->nombre) : n->iGetText());
    DraggedElement = {};
    // BeginDrag has to return only when the drag is over: dropped_ is then true if
    // TreeViewDatosOldDragDrop accepted the place. Only a refused drag is explained.
    if (!dropped_ && moved && list) TellWhyNotMoved(*moved, *list);
}

// Who lets go of something over its neighbour wants another order.
void TFrame_Arbol_Datos::TellWhyNotMoved(TElementoGPS& moved, TElementoGPS& list) {
    // BeginDrag doesn't tell where the button was let go, so the place is read from the mouse and
    // turned from screen to tree coordinates.
    const wxPoint mouse = wxGetMousePosition();
    const TPointIG p = tree.Box()->ScreenToClientV({mouse.x, mouse.y});
    const TTreeNodeAdv* n = tree.GetNodeAt(p.x, p.y);
    const TTreeNodeAdv* above = n ? n->iGetParent() : nullptr;
    // Told only if the row is another element of the same list and the list can't be reordered. A
    // move by 0 steps serves as the question, as in Accepts: it shifts nothing, and false means
    // that the list keeps its own order.
    if (above && above->iGetData() == &list && n->iGetData() != &moved &&
        !list.Desplaza_Orden_hijo(&moved, 0))
        TellOfOrder(list);
}

void TFrame_Arbol_Datos::TreeViewDatosOldMouseUp(TvclObject*, TMouseButton, TShiftState, int, int) {
    // Still armed means that the press never became a drag, so the source is forgotten. After a
    // drag armed_ is false, and the drop and the end of the drag do the clearing.
    if (std::exchange(armed_, false)) {
        panel_.fuente = {};
        panel_.sourceNode = nullptr;
    }
    if (MainWindow) MainWindow->InvalidateAll(nullptr);
}

// Whether dropped or given up, the drag leaves no node pointer in panel_, and the row marked with
// "+" gets its name back.
void TFrame_Arbol_Datos::TreeViewDatosOldEndDrag(TvclObject*, TvclObject*, int, int) {
    panel_.reorders = panel_.destino = panel_.sourceNode = nullptr;
    panel_.fuente = {};
    MarkInside(nullptr);
    tree.Invalidate();
}

// ---- Over the tree

void TFrame_Arbol_Datos::TreeViewDatosDragOver2(TvclObject*, TvclObject*, int x, int y, TDragState,
                                                bool& accepts) {
    // Accepts empties both marks and sets them again at each mouse move. Comparing them with the
    // former pair repaints the tree only when the mark has really changed.
    const auto before = std::pair(panel_.reorders, panel_.destino);
    accepts = Accepts(x, y);
    if (before != std::pair(panel_.reorders, panel_.destino)) tree.Invalidate();
}

// Besides the answer, it leaves in panel_ what a drop here would do: reorders is the row whose
// place the source takes, destino the row that it goes into. If both are set, the drop reorders.
// It runs at each move and once more at the drop, so it must not change the elements.
bool TFrame_Arbol_Datos::Accepts(int x, int y) {
    panel_.reorders = panel_.destino = nullptr;
    MarkInside(nullptr);
    TTreeNodeAdv* n = tree.GetNodeAt(x, y);
    TElementoGPS* e = n ? n->iGetData() : nullptr;
    if (!e) return false;
    // A drag begun in this tree has both a source and its node. If either is missing, the element
    // comes from another panel, through DraggedElement.
    const bool fromOtherPanel = !panel_.fuente || !panel_.sourceNode;
    TElementoGPS* source = fromOtherPanel ? DraggedElement : panel_.fuente;
    if (!source || e == source) return false;
    // Who holds it has it already, unless a copy is wanted.
    if (e == source->GetPadre() && !wxGetKeyState(WXK_CONTROL)) return false;
    // From elsewhere there is no place in a list to change, and only a copy is asked for.
    if (fromOtherPanel) {
        if (!Takes(*e, *source, true)) return false;
        panel_.destino = n;
        return true;
    }

    const TTreeNodeAdv* above = n->iGetParent();
    // A row with no element above it has no list of its own, so the source's holder stands in for
    // it.
    TElementoGPS* parent = above && above->iGetData() ? above->iGetData() : source->GetPadre();
    bool accepts = false;
    if (parent) {
        // Reordering is for a single element, without alt, in a list that answers yes to a move by
        // 0 steps. The row must also be a sibling of the source, which comparing the parent nodes
        // shows.
        if (source->Tipo() != OBJ_Multiple && !panel_.alt && parent->Desplaza_Orden_hijo(source, 0)) {
            if (above == panel_.sourceNode->iGetParent()) {
                panel_.reorders = n;
                accepts = true;
            } else if (e == parent) {
                return false;
            }
        }
        // Where parent stands for the source's holder, these tests catch a drop on the elements
        // one and two levels above it. On the first only a reordering found before still counts;
        // the second is refused.
        TElementoGPS* grandparent = parent->GetPadre();
        if (grandparent && e == grandparent) return accepts;
        if (grandparent && grandparent->GetPadre() && e == grandparent->GetPadre()) return false;
    }
    // What can't be moved there may still be copied.
    const bool inside = Takes(*e, *source, panel_.copia) || (!panel_.copia && Takes(*e, *source, true));
    if (!inside) return accepts;
    panel_.destino = n;
    // Both are possible here, so the height of the mouse within the row decides.
    if (panel_.reorders) ChoosePlace(*n, y);
    return true;
}

// Into the element over the middle of its row, beside it over the edges.
void TFrame_Arbol_Datos::ChoosePlace(TTreeNodeAdv& n, int y) {
    const TRectIG r = n.DisplayRect(TTreeNodeAdv::Row);
    // With top 100, bottom 118 and a height of 18, a third is 6: y from 106 to 112 means into the
    // element, while 105 or 113 keeps reorders and so the place beside it.
    const int third = r.Alto() / 3;
    if (y < r.top + third || y > r.bottom - third) return;
    // Without reorders the drop falls through to destino. The "+" shows the user which of the two
    // it will be.
    panel_.reorders = nullptr;
    MarkInside(&n);
}

void TFrame_Arbol_Datos::MarkInside(TTreeNodeAdv* n) {
    // The element is remembered, not its node, and the node is looked up anew, as the tree may
    // have been rebuilt since. The old name comes back before the new mark is set; otherwise
    // marking the same row twice would give "++".
    if (TTreeNodeAdv* before = panel_.Busca_Nodo(marked_)) {
        DString name;
        TCFrame_Arbol_Datos::Get_Nom__Elemento(*marked_, name);
        before->iSetText(name);
    }
    marked_ = n ? n->iGetData() : nullptr;
    if (n) n->iSetText(DString(n->iGetText()) << "+");
}

bool TFrame_Arbol_Datos::iDragOver(TDragDropDataZKV& data) {
    data.accept = false;
    // The data carries screen coordinates, while GetNodeAt and the handlers below want those of
    // the tree.
    const TPointIG p = tree.Box()->ScreenToClientV({data.X, data.Y});
    if (data.source) {
        TreeViewDatosDragOver2(nullptr, data.source, p.x, p.y, TDragState::Over, data.accept);
        return true;
    }
    const TTreeNodeAdv* n = tree.GetNodeAt(p.x, p.y);
    return data.files.Numero() && n && n->iGetData();  // files are opened by the window, not by elements
}

bool TFrame_Arbol_Datos::DropFiles(TDragDropDataZKV& data) {
    // Without a source these are files, and false leaves them to the caller.
    if (!data.source) return false;
    const TPointIG p = tree.Box()->ScreenToClientV({data.X, data.Y});
    TreeViewDatosOldDragDrop(nullptr, data.source, p.x, p.y);
    return true;
}

// ---- Dropping

void TFrame_Arbol_Datos::TreeViewDatosOldDragDrop(TvclObject*, TvclObject*, int x, int y) {
    TTreeNodeAdv* n = tree.GetNodeAt(x, y);
    // Held as a reference, since the changes below may do away with the element while it is still
    // needed.
    const RefElemento target = n ? n->iGetData() : nullptr;
    if (!target) {
        panel_.fuente = {};
        return;
    }
    TElementoGPS* dragged = DraggedElement;
    // An icon from the library isn't put into the target: the target takes its image. The cast
    // gives null for another kind of image, and then nothing is changed.
    if (dragged && dragged->Tipo() == OBJ_LibraryIcon) {
        int icon;
        TStringNomFitx file;
        const auto* dib = dynamic_cast<TDibIGyMask*>(dragged->GetIcon(icon, file));
        if (dib && MainView())
            ChangeElement(*MainView(), *target, [&] { return target->Asocia_Icono(*dib, -1, {}); });
        if (MainWindow) MainWindow->InvalidateAll(nullptr);
        return;
    }
    if (!Accepts(x, y)) return;  // the toolkit has told that the drag left the tree
    // Set only once the place is accepted; TreeViewDatosOldMouseMove reads it to know whether a
    // refusal is to be explained.
    dropped_ = true;
    if (!panel_.fuente && dragged) {  // from another panel
        // An element from another panel was never pressed in this tree, so whether it is copied is
        // settled only now: by Ctrl, or because it can't be moved at all.
        constexpr int kOnlyCopied = 1;
        panel_.fuente = dragged;
        panel_.copia = wxGetKeyState(WXK_CONTROL) || dragged->Dragable(2, -1) == kOnlyCopied;
    }
    panel_.alt = false;
    // Taken out of panel_ before anything changes, so that the mark doesn't outlive the drop.
    TTreeNodeAdv *source = panel_.sourceNode, *place = std::exchange(panel_.reorders, nullptr);
    if (source && place && source != place) {
        Reordena(*source, *place);
        tree.Invalidate();
        return;
    }
    // The insertion rebuilds the tree, after which this node may no longer exist.
    panel_.sourceNode = nullptr;
    TElementoGPS* e = panel_.fuente;
    if (!e) return;
    DString error;
    const auto drop = [&] {
        e->Tipo() == OBJ_Multiple ? DropSeveral(*target, error)
                                  : void(TreeViewDatosDragDrop2(*target, *e, false, error));
    };
    // ChangeStops gets both lists that may change. The holder of the source is read before drop
    // runs, as a move gives the source another one. Without a view the drop runs by itself.
    MainView() ? ChangeStops(*MainView(), {target, e->GetPadre()}, drop) : drop();
    panel_.fuente = {};
    ShowError(error);
}

void TFrame_Arbol_Datos::Reordena(TTreeNodeAdv& source, TTreeNodeAdv& place) {
    // Only siblings change places. The distance is counted in rows: from index 4 onto index 1 it
    // is -3, from 1 onto 4 it is 3.
    TTreeNodeAdv* parent = source.iGetParent();
    TElementoGPS *e = parent ? parent->iGetData() : nullptr, *moved = panel_.fuente;
    if (parent != place.iGetParent() || !e || !moved) return;
    // The move may replace the element by a new one. If the reference is empty afterwards, the
    // list is selected in its stead.
    const RefElemento alive = moved;
    if (!Desplaza_Orden_hijo2(*e, *moved, place.Indice() - source.Indice())) return;
    // This makes the rows of the list anew, so source and place must not be used from here on.
    panel_.Anyade_Hijos_Nodo(*parent);
    Modificado_Objetos(e);
    panel_.Selecciona_Elemento(alive ? *alive : *e);  // a road route is planned anew
}

bool TFrame_Arbol_Datos::Desplaza_Orden_hijo2(TElementoGPS& parent, TElementoGPS& child, int steps) {
    TDatos_VarnoGPS* const data = OpenData();
    // With an open document the move goes through MoveInList, which gets its undo list; without
    // one the list is changed directly.
    return data ? MoveInList(MainView(), data->undo, parent, child, steps)
                : parent.Desplaza_Orden_hijo(&child, steps);
}

void TFrame_Arbol_Datos::DropSeveral(TElementoGPS& target, DString& error) {
    if (target.GetPadreTipo(OBJ_Device)) {  // it takes them all at once, and asks once
        // This branch leaves before the loop, so neither the undo group nor the texts for each
        // element apply to it; the device's own text is passed on in error.
        TParamsInsertaHijo how;
        how.copia = true;
        target.Inserta_Hijo(OpenData()->selection, how, error);
        return;
    }
    // References, as moving one element may do away with another of the list; those are skipped by
    // the test in the loop. The list is complete before the first change, since moves can alter
    // the selection.
    std::vector<RefElemento> all;
    const std::vector<TElementoGPS*> each = EachOf(OpenData()->selection);
    const std::unordered_set<const TElementoGPS*> selected(each.begin(), each.end());
    for (TElementoGPS* e : OneByOne(OpenData()->selection))
        if (e != &target) all.emplace_back(e);  // nothing is put into itself
    // As long as this lives, the changes count as one, so a single undo takes back the whole drop.
    const TUndoEditElementoGPS::OneAction together(OpenData()->undo);
    bool any = false;
    // What the user asked for. TreeViewDatosDragDrop2 may turn panel_.copia on for one element, so
    // the loop sets it again from here for each.
    const bool copy = panel_.copia;
    RefElemento parent;
    DString refusals;
    for (const RefElemento& e : all)
        if (e) {
            // The name is read before the drop, after which the element may be gone.
            DString name, text;
            e->Nom__Elemento(name);
            // That one can only be copied says nothing of the next. A file keeps what it holds.
            panel_.copia = copy || ComesWithOther(*e, selected);
            // With |= the call is made even when any is already true; || would stop after the
            // first success. The true tells it not to rebuild the tree each time.
            any |= TreeViewDatosDragDrop2(target, *e, true, text);
            parent = e ? e->GetPadre() : nullptr;
            // A note only informs and the last one stays; a refusal is collected as a line "name:
            // text", so that the user sees which elements it concerns.
            if (IsNote(text))
                error = text;
            else if (text.strlen())
                refusals << name << ": " << text << "\r\n";
        }
    if (refusals.strlen()) error = refusals;  // what was taken is to be seen
    if (!any || !parent) return;
    // Once for all of them, with the holder of the last one selected.
    panel_.Regenera_Todo();
    panel_.Selecciona_Elemento(*parent);
}

bool TFrame_Arbol_Datos::TreeViewDatosDragDrop2(TElementoGPS& target, TElementoGPS& source, bool several,
                                                DString& error) {
    // Kept from before the move: it is what gets selected if nothing new has come into being.
    TElementoGPS* parent = source.GetPadre();
    if (source.Tipo() == OBJ_Multiple || !parent) return false;
    // Accepts also lets through what can only be copied. Inserta reads panel_.copia, so the switch
    // has to come before it.
    if (!panel_.copia && !target.Aceptas_Drag(source, false)) panel_.copia = true;
    // A section is put there by a change that asks itself.
    if (source.Tipo() != OBJ_TrackSection && !MayBePutInto(target, source)) return false;
    // A hyper map's file only names those of its layers.
    if (!panel_.copia && target.Tipo() == OBJ_Map && source.IsFile() && !SavedOrGivenUp(source)) return false;
    const TRelojTierra clock;
    // A track dropped on a track, or a route on a route, may end as points added to the target.
    // This is worked out now because the source may no longer exist when show runs.
    const bool joinsLines =
        source.Tipo() == target.Tipo() && (source.Tipo() == OBJ_Track || source.Tipo() == OBJ_Route);
    TElementoGPS* done = nullptr;
    // Both ways of inserting end here. It reads done by reference, so it sees the value at the
    // time of the call. DropSeveral rebuilds and selects by itself.
    const auto show = [&](TElementoGPS* e) {
        if (joinsLines && done && MainView())  // perhaps it was only to stand elsewhere in the list
            // "The points were added to %s..."
            MainView()->Tool<StatusTexts>().Tell(
                WithName(PtrIdiomaDef->Vuelos[22614], target.nombre.nom_fitx_ext()), true);
        panel_.fuente = {};
        if (!several) panel_.Regenera_Todo();
        if (!several && e) panel_.Selecciona_Elemento(*e);
    };

    // The conversion is tried first: the source may become the kind of object that the target
    // holds.
    const TTipoObjetoGPS type = target.Tipo_Obj_Hijo();
    if (MainView() && MainView()->Convierte_Objeto(&source, &target, type, &done)) {
        // The converted object belongs to made until the target has it. If Insert refuses, it is
        // deleted on return; after a success release() keeps it from being deleted twice.
        std::unique_ptr<TElementoGPS> made(done);
        if (made && !(done = Insert(target, *made, false, error))) return false;
        static_cast<void>(made.release());
        Modificado_Objetos(&target);
        show(done);
        return true;
    }
    // True doesn't mean that it was taken: a refusal by the target also comes back as true, with a
    // text in error, and the tree is still rebuilt.
    if (!Inserta(target, source, done, error)) return false;
    Modificado_Objetos(&target);
    show(done ? done : parent);
    return true;
}

// What was in front of other maps stays so within a hyper map, which comes there.
class InFront {
public:
    // Has to be made before the layer leaves its list, as both places are counted with the layer
    // and the target in it. -1 stands for a list without a display order, or one that doesn't show
    // the map.
    InFront(TElementoGPS& list, TElementoGPS& layer, TElementoGPS& target)
        : list_(&list), target_(&target), place_(PlaceOf(layer)), formerPlace_(PlaceOf(target)) {}

    // For a layer at 1 and a target at 3, the target slides to 2 when the layer leaves and is then
    // put at 1. A target at 0 was in front already and stays.
    void Keep() {
        if (place_ >= 0 && PlaceOf(*target_) > place_) Put(*target_, place_);
    }
    // For undo, which has no copy of a map.
    void Return(TVisor_VarnoGPS& view, TElementoGPS& layer) {
        // Here map owns the layer until someone takes it. Its old list is tried first, then the
        // document, then the hyper map that it came from.
        std::unique_ptr<TElementoGPS> map = view.Tool<Removals>().TakeOut(layer);
        DString ignored;
        const auto isTakenBy = [&](TElementoGPS* holder) {
            TParamsInsertaHijo last;
            return holder && holder->Inserta_Hijo(*map, last, ignored);
        };
        if (!map ||
            !(isTakenBy(list_) || view.Datos().Anyade_Objeto(map.get(), ignored) || isTakenBy(target_)))
            return;
        static_cast<void>(map.release());
        // The layer goes first: formerPlace_ was counted with the layer in the list, so it is only
        // right again once that is back.
        if (place_ >= 0) Put(layer, place_);
        if (target_ && formerPlace_ >= 0) Put(*target_, formerPlace_);
    }

private:
    // Null when the list is of another type or no longer exists; PlaceOf and Put then do nothing.
    TCjtoCharts* Maps() const { return dynamic_cast<TCjtoCharts*>(static_cast<TElementoGPS*>(list_)); }
    ptrdiff_t PlaceOf(const TElementoGPS& map) const {
        if (!Maps()) return -1;
        const auto& order = Maps()->DisplayOrder();
        const auto found = std::ranges::find(order, &map);
        return found == order.end() ? -1 : found - order.begin();
    }
    void Put(TElementoGPS& map, ptrdiff_t place) {
        // The list moves by steps: from place 3 to place 1 it is -2.
        if (Maps()) Maps()->Desplaza_Orden_hijo(&map, int(place - PlaceOf(map)));
    }

    const RefElemento list_, target_;
    const ptrdiff_t place_, formerPlace_;
};

// Copies or moves it. False only when its parent doesn't let it go; other failures leave a text.
bool TFrame_Arbol_Datos::Inserta(TElementoGPS& target, TElementoGPS& source, TElementoGPS*& done,
                                 DString& error) {
    if (panel_.copia) return InsertCopy(target, source, done, error);
    TDatos_VarnoGPS* data = OpenData();
    TElementoGPS& parent = *source.GetPadre();
    std::optional<CompleteEdit> complete;
    if (data) complete.emplace(data->undo, parent);
    // Stored while the source still stands in its list. False when there is no document or undo
    // doesn't take the element, as with maps; the move is then remembered in another way below.
    const bool pushed = data && data->undo.Empila(source, TUndoEditElementoGPS::DELETES, false);
    const auto cancel = [&] {
        if (pushed) data->undo.UndoCancel(source);
    };
    TParamsInsertaHijo turn;
    // The index before removal, so that a failed move puts it back where it was.
    turn.pos = parent.Indice_Subobjeto(&source);
    InFront order(parent, source, target);
    // Made before Saca_Hijo, like order, as afterwards the former holder can no longer be read
    // from the source.
    const MovedWaypoints::Leaving leaving(source);
    // One's own list saves itself, whatever becomes of the file that it goes into.
    if (source.bits.autoguardar && MainView()) MainView()->Guarda_Elementos_autoguardar();
    std::optional<CompleteEdit> ofMap, ofHyperMap;
    if (data && !pushed) ofMap.emplace(data->undo, source), ofHyperMap.emplace(data->undo, target);
    // Nothing has changed yet, so withdrawing the undo entry is enough. This is the only false.
    if (!parent.Saca_Hijo(source)) {
        cancel();
        return false;
    }
    // Joining is allowed only when undo holds the source.
    if ((done = Insert(target, source, pushed, error))) {
        order.Keep();
        // Without an undo entry, undoing runs order.Return instead. That needs the very same
        // element in the target, hence the comparison. The function keeps its own copy of order
        // and a reference to the map, since it runs much later.
        if (!pushed && done == &source && MainView())
            RememberHow(*MainView(), source,
                        [order, view = MainView(), map = RefElemento(&source)]() mutable {
                            order.Return(*view, *map);
                        });
        if (MainView()) MainView()->Tool<MovedWaypoints>().Arrived(leaving, *done);
        return true;
    }
    // Refused by the target: done is null and error tells why. Once the source is back at its old
    // index, the undo entry would be wrong and is withdrawn.
    if (parent.Inserta_Hijo(source, turn, error)) cancel();  // else undoing brings it back
    return true;
}

bool TFrame_Arbol_Datos::InsertCopy(TElementoGPS& target, TElementoGPS& source, TElementoGPS*& done,
                                    DString& error) {
    // The target is first asked to make the copy itself, and then reports it in copied.
    TParamsInsertaHijo p;
    p.copia = 1;
    if (target.Inserta_Hijo(source, p, error)) {
        done = p.copied;
        return true;
    }
    if (target.GetPadreTipo(OBJ_Device)) return true;  // devices make their own copies
    error = "";                                        // a copy made here may do
    std::unique_ptr<TElementoGPS> copy = CopyOf(source);
    if (!copy) copy.reset(source.CreaElementoToCopy(nullptr));
    // Asked before Insert, while the copy is still as it was made. If the target only takes over
    // what the copy holds, the copy stays ours and is deleted at the end; otherwise it must be
    // released.
    const bool taken = copy && TakesOver(target, *copy);
    if (!copy || !(done = Insert(target, *copy, false, error))) return true;
    if (taken) static_cast<void>(copy.release());
    // When done is the target itself, the content was joined to it and there is no new element to
    // mark.
    if (done != &target) MarkAsUnsaved(*done);
    return true;
}
