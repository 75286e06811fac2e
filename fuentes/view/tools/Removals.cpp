/*
 * Takes elements out of the document and prepares the steps that bring them back. Remove sorts by
 * kind: waypoints and attachments are marked and wait in actions_, polylines go to the LineEditor,
 * a few kinds to their commands, and the rest to RemoveNow at once. Finish carries out what waits;
 * Remove calls it before a removal that doesn't wait, and Undo before it undoes, so that the steps
 * are stacked in the order of the user's actions. Waiting elements are held as numbers and looked
 * up again when their turn comes, as one may be gone by then.
 */
#include "view/tools/Removals.h"

#include <algorithm>
#include <unordered_set>

#include "base/System.h"
#include "base/TRegistra.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TPerfil.h"
#include "elements/EachOf.h"
#include "elements/lifetime/TTablaLinksElemGPS.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "elements/undo/MeasuredUndo.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/services/TThreadPitidos.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TVolGPS.h"
#include "view/NorthUp.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/Edits.h"
#include "view/commands/PointDeletion.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/Backdrops.h"
#include "view/files/BackgroundListing.h"
#include "view/files/Saving.h"
#include "view/tools/LineEditor.h"
#include "view/tools/RoadRouteDraft.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kWaitMs = 1000;
constexpr int kWarningNoParent = 33002;

// The kinds whose removal can be put off until Finish.
bool StaysInSight(const TElementoGPS& e) { return e.Tipo() == OBJ_Waypoint || e.Tipo() == OBJ_AttachedFile; }

// What its parent hands over whole, and takes back as it is.
bool UndoKeepsItself(const TElementoGPS& e, const TElementoGPS& parent) {
    if (parent.Tipo() == OBJ_PhotoSet || e.Tipo() == OBJ_Photo) return true;
    // A waypoint of a route gives false here, so RemoveNow records it with Empila or, where it
    // joins two ways, records the whole route.
    if (e.Tipo() == OBJ_Waypoint) return parent.Tipo() == OBJ_WaypointFile;
    return e.Tipo() == OBJ_Track || e.Tipo() == OBJ_Route || e.Tipo() == OBJ_WaypointFile ||
           e.Tipo() == OBJ_ElementSet;
}

// A step that can own what was taken out. RemoveNow fills `kept` through its keeper argument, and
// Bytes counts the element with the step, since it now lives on the undo stack's account.
class MapStep : public MeasuredUndo {
public:
    std::unique_ptr<TElementoGPS> kept;
    size_t Bytes() override { return sizeof *this + (kept ? kept->MemoriaUsada() : 0); }
};

// Undo puts the layer back to its place in the hyper map.
class TakenLayer : public MapStep {
public:
    // Has to be made while the layer is still in its hyper map, as its place and flag are read
    // here. The layer must have a parent.
    explicit TakenLayer(const TMapa& layer)
        : hyperMap_(layer.padre), place_(PlaceIn(*layer.padre, layer)), readOnly_(layer.bits.solo_lectura) {}

    bool IsGone() const override { return !hyperMap_; }
    bool Undo() override {
        TElementoGPS* const map = hyperMap_;
        TParamsInsertaHijo last;
        // `kept` still owns the layer during the insertion and lets go after it has succeeded, so
        // a failed undo loses nothing.
        if (DString ignored; !map || !kept || !map->Inserta_Hijo(*kept, last, ignored)) return false;
        TElementoGPS& layer = *kept.release();
        layer.bits.solo_lectura = readOnly_;
        // The move is relative: a layer that was at place 1 and has been inserted at 3 is moved by
        // 1 - 3 = -2.
        map->Desplaza_Orden_hijo(&layer, place_ - PlaceIn(*map, layer));
        return true;
    }

private:
    // Read once before the removal and once after the insertion; the difference of the two places
    // is the move that Undo needs.
    static int PlaceIn(TElementoGPS& map, const TElementoGPS& layer) {
        VectorP<TElementoGPS> layers(10, 10, false);
        map.ObtenHijos_Adv(layers, nullptr);
        return layers.Busca_Numero(&layer);
    }

    const RefElemento hyperMap_;
    const int place_;
    const bool readOnly_;
};

// Undo opens the map or elevation model again, as it was shown. One that was changed is kept, so that
// what wasn't saved comes back, and former steps find it.
class ClosedMap : public MapStep {
public:
    // Must run before the map is closed, since its entry in the profile, its place and its role as
    // main map are all read from the open document.
    ClosedMap(TVisor_VarnoGPS& view, const TMapa& map) : view_(view), name_(map.nombre) {
        const bool isModel = map.Tipo() == OBJ_ElevationModel;
        if (isModel) closed_.elevations.push_back({map.nombre, bool(map.bits.visible)});
        if (!isModel) closed_.maps = OpenMaps(view).maps;
        // OpenMaps lists what is open; all but the entry of this map are dropped, so that Undo
        // doesn't open the others again.
        std::erase_if(closed_.maps, [&](const TFitxPerfil& entry) { return !(entry.name == map.nombre); });
        for (TFitxPerfil& entry : closed_.maps) entry.main = false;
        // A map that isn't in the display order gets the length of the list as its place; PutAt
        // brings that back into range.
        place_ = std::ranges::find(Order(view), &map) - Order(view).begin();
        wasMain_ = view.Tool<NorthUp>().MainMap() == &map;
    }
    bool Undo() override {
        TDatos_VarnoGPS& document = view_.Datos();
        const bool openAgain = document.Busca_Elemento_GPS_nom(name_);  // from its file, meanwhile
        // The kept object is added if no map of its name is open. It is released after success;
        // otherwise the step goes on owning it, and the profile is used to open the map from its
        // file.
        if (DString ignored; kept && !openAgain && document.Anyade_Objeto(kept.get(), ignored)) {
            static_cast<void>(kept.release());
            // The object is back already, so the profile must not open it a second time.
            closed_.maps.clear(), closed_.elevations.clear();
        }
        // Runs later and therefore takes copies of the step's fields: the step itself may be gone
        // by then.
        view_.Post(
            [&view = view_, closed = closed_, name = name_, place = place_, wasMain = wasMain_]() mutable {
                // Opening a map can change which one leads. If the closed map wasn't the main one,
                // the present main map is remembered here and made primary again below, provided
                // that it is still open and no backdrop.
                const RefElemento main = wasMain ? nullptr : view.Tool<NorthUp>().MainMap();
                // Stores the view as it is now in the profile, so that it can be set again after
                // the projection has followed the main map.
                view.Guarda_Vista_Perfil(closed);
                view.Abrir_Perfil(closed, nullptr);
                PutAt(view, name, place);
                if (TMapa* const map = view.Datos().Busca_Mapa(main); map && !map->backdrop) {
                    view.Datos().Mapas().Set_Primario(map);
                    view.Set_IDC_Projection();
                    view.Set_Vista_Perfil(closed);
                }
                view.Modificado_Objetos(false, nullptr);
            });
        return true;
    }

private:
    static const std::vector<TMapa*>& Order(TVisor_VarnoGPS& view) {
        return view.Datos().Mapas().DisplayOrder();
    }
    // Among those that are open now.
    static void PutAt(TVisor_VarnoGPS& view, const TStringNomFitx& name, ptrdiff_t place) {
        const auto map = std::ranges::find_if(Order(view), [&](TMapa* m) { return m->nombre == name; });
        // The map couldn't be opened, or has no place in this order.
        if (map == Order(view).end()) return;
        // Fewer maps may be open than when it was closed: with place 5 and three open maps the
        // target is 2, and a map that now stands at 0 is moved by 2.
        const ptrdiff_t target = std::min(place, std::ssize(Order(view)) - 1);
        view.Datos().Mapas().Desplaza_Orden_hijo(*map, int(target - (map - Order(view).begin())));
    }

    TVisor_VarnoGPS& view_;
    const TStringNomFitx name_;
    TPerfil closed_;
    ptrdiff_t place_ = 0;  // in the order of display
    bool wasMain_ = false;
};

}  // namespace

// The former value is kept rather than assumed false, so that these can be nested: the inner one
// leaves `busy` set when it ends, and the outer one restores it.
QuietChanges::QuietChanges(TVisor_VarnoGPS& view) : view_(view), wasBusy_(std::exchange(view.busy, true)) {}
QuietChanges::~QuietChanges() { view_.busy = wasBusy_; }

bool TVisor_VarnoGPS::Elimina_Objeto(TElementoGPS& e, bool join, bool ignoreMap) {
    return Tool<Removals>().Remove(e, join, ignoreMap);
}

// For an element that is already out of its parent. Links to it are cut before it prepares for its
// end, and the garbage takes it over instead of a delete on the spot.
void TVisor_VarnoGPS::PostDeleteElem(TElementoGPS& e) {
    TTablaLinksElemGPS::Deleted(&e);
    e.PreDelete();
    Datos().garbage.Push(e);
}

// While lines are edited, the key means their points, if that command is available. Otherwise it
// removes the selected element, but not a file, which the key leaves open.
void TVisor_VarnoGPS::Key_Delete() {
    if (Tool<LineEditor>().lines && HasCommand(CMD_DeletePoint)) {
        Ejecuta_Comanda(CMD_DeletePoint);
    } else if (TElementoGPS* e = GetObjetoSeleccionado(); e && !e->IsFile()) {
        Ejecuta_Comanda_Obj(CMD_RemoveFromOpenData, e);
    }
}

// True means that the element is gone or will go, also when the document no longer knew it; a
// blocked one is refused before anything has changed.
bool Removals::Remove(TElementoGPS& e, bool join, bool ignoreMap) {
    if (&e == &view_.Datos().selection) return RemoveSelection(join);
    if (!view_.Verifica_Objeto(&e)) return true;
    if (TThreadBlockElem::IsBlocked(e)) return false;
    if (e.IsFile()) view_.Tool<AbsentFiles>().Forget(e.nombre);
    // A joined removal can wait only if an action is waiting already, because it is appended to
    // the last one. Without one it goes on below, at once, and joins the last step of undo.
    if (StaysInSight(e) && e.GetPadre() && (!join || Waiting())) return Elimina_Objeto_RojoCrash(e, join);
    // What waits was deleted earlier, so its steps have to be on the stack before the one that is
    // made now.
    Finish();
    if (e.Tipo() == OBJ_Polyline) return view_.Tool<LineEditor>().RemoveLine(e, join);
    // These kinds are removed by their own commands and don't reach RemoveNow from here.
    if (const int command = e.Tipo() == OBJ_Device         ? CMD_DisconnectDevice
                            : e.Tipo() == OBJ_TrackSection ? CMD_DeleteSection
                            : e.Tipo() == OBJ_Layer        ? CMD_DeleteLayer
                                                           : 0) {
        view_.Ejecuta_Comanda_Obj(command, &e);
        view_.Modificado_Objetos(false, nullptr);
        return view_.HasCommand(command);
    }
    if (const auto* map = dynamic_cast<TMapa*>(&e); map && ignoreMap && map->openedAutomatically)
        view_.Datos().Mapas().mapIndex->Ignorar_Mapa_en_MovingMap(map->nombre);
    // From here on, all that is needed after the removal is read in advance: RemoveNow may give
    // the element to undo or to the garbage, so `e` isn't used after that call.
    TPerfil shown;
    const bool isMap = e.Tipo() == OBJ_Map, hadView = isMap && view_.Guarda_Vista_Perfil(shown);
    const TMapa* const main = isMap ? view_.Tool<NorthUp>().MainMap() : nullptr;
    TElementoGPS* const parent = e.GetPadre();
    const TStringNomFitx file = e.nombre;
    DString name;
    e.Nom__Elemento(name);
    RegistraComun(DString("---> Elimina Objeto : ") << name);
    const auto* const closed = dynamic_cast<const TMapa*>(&e);
    const bool isLayer = closed && parent && parent->Tipo() == OBJ_Map;
    // The object itself has to be kept if its file can't replace it: a layer, a map with unsaved
    // changes, or one that former steps of undo refer to. An unchanged map is simply opened again.
    const bool keeps = closed && (isLayer || e.Modificado() || view_.Datos().undo.Changes(e));
    std::optional<CompleteEdit> complete;
    std::unique_ptr<MapStep> step;
    if (isLayer) {
        // Declared outside this block so that it lasts until the method returns, over both the
        // removal and the stacking of the step.
        complete.emplace(view_.Datos().undo, *parent);
        step = std::make_unique<TakenLayer>(*closed);
    } else if (closed && (keeps || TFitxUtils::Verifica_Existencia_Archivo(file))) {
        // Without a kept object the step needs the file. A map that is unchanged and whose file is
        // missing gets no step here.
        step = std::make_unique<ClosedMap>(view_, *closed);
    }
    // Without a parent the index is -1, and RemoveNow warns and refuses. The keeper is passed only
    // if the object is to be kept.
    if (!RemoveNow(e, join, parent ? parent->Indice_Subobjeto(&e) : -1,
                   step && keeps ? &step->kept : nullptr))
        return false;
    // Undo owns the step once it has accepted it. If it refuses, the step ends with this method,
    // and an element kept in it goes to the garbage first.
    if (step && view_.Datos().undo.Empila_UndoV(step.get(), join))
        static_cast<void>(step.release());
    else if (step && step->kept)
        view_.PostDeleteElem(*step->kept.release());
    if (isMap) {
        // A map that was made in this run has its frame at once, not only after the next start.
        if (TFitxUtils::Verifica_Existencia_Archivo(file))
            view_.Datos().Mapas().mapIndex->Anyade_Chart_Lista_Marcos(file, true);
        KeepBackdropsFromLeading(view_, main);
        view_.Calcula_Vistas_Chart_Primario(hadView, shown, false);
    }
    view_.Modificado_Objetos(false, parent);
    return true;
}

// Elements that come along with another selected one are left out, so that they aren't removed
// twice. The rest are noted by number, because removing one may take others with it.
bool Removals::RemoveSelection(bool join) {
    TDatos_VarnoGPS& document = view_.Datos();
    std::unordered_set<const TElementoGPS*> present;
    for (const TElementoGPS& e : document.selection.elems)
        if (view_.Verifica_Objeto(&e)) present.insert(&e);
    std::vector<ElementNumber> all;
    for (TElementoGPS& e : document.selection.elems)
        if (present.contains(&e) && !ComesWithOther(e, present)) all.push_back(NumberOfElement(&e));
    // Emptied before the first removal, so that the selection doesn't hold elements that are
    // going.
    document.selection.elems.Vacia();
    view_.SetObjetoSeleccionado(nullptr, -1, true);
    bool any = false;
    {
        const QuietChanges quiet(view_);
        // Lines go first and by set; those that were removed are no longer found by number in the
        // loop below.
        any = RemoveLines(all, join);
        // The first removal that succeeds opens the step and the later ones join it: if the first
        // of three is refused, `any` is still false for the second, which starts the step, and the
        // third joins.
        for (const ElementNumber number : all)
            if (TElementoGPS* e = NumberedElement(number); e && !waiting_.contains(number))
                any |= Remove(*e, join || any, false);
    }
    // If waypoints or attachments wait, Finish gives the notice instead.
    if (!Waiting()) view_.Modificado_Objetos(false, nullptr);
    return any;
}

// Those among the elements, each set's at once.
bool Removals::RemoveLines(std::span<const ElementNumber> elements, bool join) {
    // A list of pairs, in the order in which the sets first turn up; a line that is blocked or has
    // no set is passed over.
    std::vector<std::pair<TCjtoPolilineasCoords*, std::vector<TPolilineaCoords*>>> sets;
    for (const ElementNumber number : elements) {
        TElementoGPS* const e = NumberedElement(number);
        if (!e || e->Tipo() != OBJ_Polyline || TThreadBlockElem::IsBlocked(*e)) continue;
        auto& line = static_cast<TPolilineaCoords&>(*e);
        TCjtoPolilineasCoords* const set = line.OwnerSet();
        if (!set) continue;
        auto known = std::ranges::find(sets, set, [](const auto& lines) { return lines.first; });
        if (known == sets.end()) known = sets.insert(known, {set, {}});
        known->second.push_back(&line);
    }
    if (!sets.empty()) Finish();
    // The first set gets the caller's join, the others true: three sets with join false are passed
    // false, true, true and make one step.
    for (const auto& [set, lines] : sets)
        view_.Tool<LineEditor>().RemoveLines(*set, lines, std::exchange(join, true));
    return !sets.empty();
}

bool Removals::Elimina_Objeto_RojoCrash(TElementoGPS& e, bool join) {
    if (TellIfReadOnly(view_, e)) return false;
    // One that waits already isn't entered twice, but counts as a success.
    if (!waiting_.insert(NumberOfElement(&e)).second) return true;
    view_.Cancela_Referencias_A(&e, true);
    view_.Datos().beingDeleted.Anyade(&e);
    if (!join) {
        const auto* const route = dynamic_cast<const TRuta*>(e.GetPadre());
        const bool plansAgain = route && IsPlannedByRoad(*route);  // and then has other waypoints
        // Only the first waiting action starts the clock, and Waiting is asked before the new
        // action is added, which would make it true. The number of the round makes a late call
        // harmless: if it was posted in round 4 and Undo has called Finish meanwhile, finished_ is
        // 5 and the call does nothing, so it can't cut short the wait of a newer deletion.
        if (!Waiting())
            view_.Post([this, round = finished_] { round == finished_ ? Finish() : void(); },
                       plansAgain ? 0 : kWaitMs);
        actions_.emplace_back();
        view_.InvalidateAll();
        view_.Actu_Checks_Global();
        ThreadPitidos->Ejecuta_WAV("trash.wav");
    }
    // Needs an action to append to: either the one just added or, with join, one that Remove has
    // found waiting.
    actions_.back().push_back(NumberOfElement(&e));
    return true;
}

// Of one road route.
static bool DeletesStops(TVisor_VarnoGPS& view, std::span<const std::pair<int, ElementNumber>> places) {
    std::vector<int> waypoints;
    TRuta* route = nullptr;
    for (const auto& [index, number] : places) {
        auto* const parent = dynamic_cast<TRuta*>(NumberedElement(number)->GetPadre());
        // Elements of other parents, or of two routes, are left to be removed one by one.
        if (!parent || (route && parent != route)) return false;
        route = parent;
        waypoints.push_back(index);
    }
    return route && DeleteStops(view, *route, waypoints);
}

// From the last of a list to the first, so that the places stay true and little has to move up.
void Removals::Finish() {
    if (!Waiting()) return;
    // The round ends before anything is removed, so that the call posted for it finds another
    // number.
    finished_++;
    waiting_.clear();
    // The route's selected waypoint stays so, or else the one before it is selected.
    const RefElemento selected = view_.GetObjetoSeleccionado();
    int part = int(view_.selectedPart);
    view_.Datos().beingDeleted.Vacia();
    // The list is emptied before the removals, so Waiting is false during them and a nested Finish
    // returns at once.
    for (const auto& action : std::exchange(actions_, {})) {
        std::vector<std::pair<int, ElementNumber>> places;
        // Elements that have left the document since they were marked are skipped.
        for (const ElementNumber number : action)
            if (TElementoGPS* e = NumberedElement(number); view_.Verifica_Objeto(e) && e->GetPadre())
                places.emplace_back(e->GetPadre()->Indice_Subobjeto(e), number);
        // With places 2, 5 and 7 the order is 7, 5, 2: taking out 7 doesn't shift the other two.
        std::ranges::sort(places, std::greater());
        // A road route is planned again as a whole, which may also change the selection, so the
        // selected part is read anew.
        if (DeletesStops(view_, places)) {
            part = int(view_.selectedPart);
            continue;
        }
        // Each action makes a step of its own: its first removal that succeeds opens it, the
        // following ones join.
        bool join = false;
        for (const auto& [index, number] : places)
            if (TElementoGPS* e = NumberedElement(number)) {
                // Found out before the removal, after which the element may have no parent. With
                // part 5 and the places 5 and 2 deleted, part becomes 4 and then 3, where the
                // waypoint that was at 4 now stands.
                const bool isBefore = e->GetPadre() == selected && index <= part;
                if (!RemoveNow(*e, join, index)) continue;
                join = true;
                part -= isBefore;
            }
    }
    view_.Modificado_Objetos(false, nullptr);
    // Only if the same element is still selected. When its first waypoint was selected and
    // deleted, part is -1 and becomes 0, the new first one; an emptied element is selected without
    // a part.
    if (selected && part != view_.selectedPart && view_.GetObjetoSeleccionado() == selected)
        view_.SetObjetoSeleccionado(selected, selected->Numero() ? std::max(part, 0) : -1, true);
}

// Who refers to it lets go.
static std::unique_ptr<TElementoGPS> Released(TElementoGPS& e, TElementoGPS& parent) {
    // For an element that Saca_Hijo has already taken out. The parent is told while the element
    // still points to it; then the caller owns it.
    TTablaLinksElemGPS::Deleted(&e);
    parent.Destroying(&e);
    e.padre = nullptr;
    return std::unique_ptr<TElementoGPS>(&e);
}

// Gives null, and leaves the element where it is, if there is no parent or the parent doesn't let
// it go.
std::unique_ptr<TElementoGPS> Removals::TakeOut(TElementoGPS& e) {
    TElementoGPS* const parent = e.GetPadre();
    view_.Cancela_Referencias_A(&e, true);
    view_.Tool<BackgroundListing>().Cancel(e);
    return parent && parent->Saca_Hijo(e) ? Released(e, *parent) : nullptr;
}

// `index` must be the element's present place in its parent. What undo has to copy is recorded
// before the change, and cancelled if the change fails. An element that is taken out whole then
// gets one owner: undo, the keeper or the garbage.
bool Removals::RemoveNow(TElementoGPS& e, bool join, int index, std::unique_ptr<TElementoGPS>* keeper) {
    TUndoEditElementoGPS& undo = view_.Datos().undo;
    TElementoGPS* const parent = e.GetPadre();
    if (!parent) return Warning_VarnoGPS(kWarningNoParent, "::Elimina_Objeto fails, no parent", 1), false;
    const auto* const track = e.Tipo() == OBJ_TrackPoint ? dynamic_cast<TVolGPS*>(parent) : nullptr;
    if (track && !MayDeletePoints(*track, [=](int i) { return i == index; })) return false;
    const CompleteEdit complete(undo, *parent);
    view_.Cancela_Referencias_A(&e, true);
    view_.Tool<BackgroundListing>().Cancel(e);
    const auto* const route = e.Tipo() == OBJ_Waypoint ? dynamic_cast<const TRuta*>(parent) : nullptr;
    // For waypoint 3 this asks for the line after 2 and the one after 3, the two that would have
    // to be joined.
    const bool joinsWays =
        route && (route->HayPolilinea_Tras_wpt(index - 1) || route->HayPolilinea_Tras_wpt(index));
    if (joinsWays || e.Tipo() == OBJ_TrackPoint) {  // can't be taken out of its line as it is
        // The neighbours change too, so the whole parent is remembered as modified.
        const bool remembered = undo.Empila(*parent, TUndoEditElementoGPS::MODIFIES, join);
        const bool removed = parent->Elimina_SubObjeto(index);
        if (remembered && !removed) undo.UndoCancel(*parent);
        return removed;
    }
    const bool itself = UndoKeepsItself(e, *parent);
    // The copy has to be made while the element is still in its place; one that undo keeps itself
    // is handed over after it has been taken out.
    const bool copied = !itself && undo.Empila(e, TUndoEditElementoGPS::DELETES, join);
    if (!parent->Saca_Hijo(e)) {
        if (copied) undo.UndoCancel(e);
        return false;
    }
    if (itself && undo.TakeRemoved(e, *parent, index, join)) {
        TTablaLinksElemGPS::Deleted(&e);
    } else if (keeper) {
        *keeper = Released(e, *parent);
    } else {
        view_.PostDeleteElem(e);
    }
    return true;
}

// ---- Undo

bool Removals::Undo() {
    bool undone = false;
    {
        // Ends with this block, so that the single notice after it gets through.
        const QuietChanges quiet(view_);
        // A deletion that still waits is the user's last action: it becomes a step here, and is
        // then the one that is undone.
        Finish();
        undone = view_.Datos().undo.Undo();
    }
    view_.Modificado_Objetos(false, nullptr);
    return undone;
}

// `line` must be a polyline, as the cast isn't checked. False if it belongs to no set; a kind that
// is neither DELETES nor CREATES passes false for both.
bool Removals::KeepPolyline(TElementoGPS& line, int kind, bool join) {
    auto& feature = static_cast<TPolilineaCoords&>(line);
    TCjtoPolilineasCoords* const set = feature.OwnerSet();
    if (!set) return false;
    view_.Tool<LineEditor>().Remember(*set, feature, kind == TUndoEditElementoGPS::DELETES,
                                      kind == TUndoEditElementoGPS::CREATES, join);
    return true;
}

bool Removals::Knows(const TElementoGPS* e) { return view_.Verifica_Objeto(e); }

// Goes straight to RemoveNow, so nothing waits and Finish isn't called.
void Removals::Elimina(TElementoGPS* e) {
    const TElementoGPS* parent = e->GetPadre();
    RemoveNow(*e, false, parent ? parent->Indice_Subobjeto(e) : -1);
}

// `part` is filled in even if null is returned. The multiple selection counts as no element.
TElementoGPS* Removals::Selected(int& part) {
    part = int(view_.selectedPart);
    TElementoGPS* e = view_.Datos().selected;
    return e != &view_.Datos().selection && view_.Verifica_Objeto(e) ? e : nullptr;
}

void Removals::Select(TElementoGPS* e, int part) { view_.SetObjetoSeleccionado(e, part, true); }
