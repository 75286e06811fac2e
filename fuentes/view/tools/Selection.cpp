// The selected, the pointed and the edited element of the map view.
#include <algorithm>

#include "base/Meanwhile.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TLoadedElements.h"
#include "elements/TElementoGPS_Singleton.h"
#include "files/Warning_VarnoGPS.h"
#include "view/PanelNews.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/WindowCallbacks.h"
#include "view/commands/ElementCommands.h"
#include "view/editors/TEditTrack.h"
#include "view/navigation/LiveInput.h"
#include "view/options/TConfigManager.h"
#include "view/terrain/CameraGlide.h"
#include "view/tools/ClickedPlace.h"
#include "view/tools/LineEditor.h"
#include "view/tools/TLineaMedicionDistancia.h"
#include "waypoints/TBaliza.h"

namespace {

constexpr int kWarningBadPointer = 26001;

// The multiple selection is part of the base image.
void EmptyMultipleSelection(TVisor_VarnoGPS& view) {
    // Only the list is emptied: document.selected stays as it is, so a caller that leaves it at
    // the group has to set it or fill the list again.
    TElementoGPSMultipleProps& several = view.Datos().selection;
    if (!several.Numero()) return;
    several.elems.Vacia();
    several.actual = nullptr;
    view.Invalidate(nullptr);
}

// Climbs the parents from e. An element lies in itself, and null lies in nothing.
bool LiesIn(const TElementoGPS* e, const TElementoGPS* holder) {
    while (e && e != holder) e = e->padre;
    return e;
}

}  // namespace

TElementoGPS* TVisor_VarnoGPS::GetObjetoSeleccionado() {
    TDatos_VarnoGPS& document = Datos();
    // The list goes before document.selected: two or more members give the group itself. A group
    // with a single member gives that member, and an empty one gives null, so callers don't get a
    // group of fewer than two.
    if (document.selection.Numero() >= 2) return &document.selection;
    if (document.selected != &document.selection) return document.selected;
    return document.selection.Numero() ? &document.selection.elems[0] : nullptr;
}

TElementoGPS* TVisor_VarnoGPS::GetObjetoEditando() { return Datos().edited; }
void TVisor_VarnoGPS::SetObjetoEditando(TElementoGPS* e) { Datos().edited = e; }

void TVisor_VarnoGPS::Cambia_Objeto_Seleccionado() {
    if (Tool<PanelNews>().Waits(PanelNews::Selection)) return;
    if (Window().onCambiaObjoSelc) Window().onCambiaObjoSelc();
}

// Gives whether e has been added. With A selected alone, toggling B makes the list {A, B} and
// gives true; toggling B again leaves {A}, which becomes a plain single selection, and gives
// false. A sole selected element that is toggled stays selected.
bool TVisor_VarnoGPS::ToggleSelected(TElementoGPS& e, long long part) {
    TDatos_VarnoGPS& document = Datos();
    VectorP<TElementoGPS> wanted(10, 10, false);
    for (TElementoGPS& member : document.selection.elems) wanted.Anyade(&member);
    TElementoGPS* const single = document.selected == &document.selection ? nullptr : document.selected;
    if (!wanted.Numero() && single == &e) return false;
    if (!wanted.Numero() && single) wanted.Anyade(single);
    const int place = wanted.Busca_Numero(&e);
    if (place >= 0)
        wanted.Elimina(place);
    else
        wanted.Anyade(&e);
    // The part belongs to e, so it is passed on only where e was added to an empty selection; when
    // e was taken out, the one that is left gets -1.
    if (wanted.Numero() < 2)
        SetObjetoSeleccionado(wanted.Numero() ? &wanted[0] : nullptr, place < 0 ? int(part) : -1, true);
    else
        SetObjetosSeleccionados(wanted);
    return place < 0;
}

bool TVisor_VarnoGPS::SetFocus_Objeto_Coords(const TPointIG& pixel, bool add) {
    long long part = -1;
    TElementoGPS* const e = Busca_Objeto_en(pixel, part);
    // With add, a click on bare map keeps the selection.
    if (add) return e && ToggleSelected(*e, part);
    // While a track or a route is edited, a click changes just the pointed element, not the
    // selection.
    const bool editing = Estado() == VIEW_EditingTrack || Estado() == VIEW_EditingRoute;
    const bool changes = !editing && (e != GetObjetoSeleccionado() || int(part) != int(selectedPart));
    if (changes) {
        // SetObjetoSeleccionado leaves the list alone when e is null. Without this, a click on
        // bare map would leave two or more members, and GetObjetoSeleccionado would still give the
        // group.
        EmptyMultipleSelection(*this);
        SetObjetoSeleccionado(e, int(part), true);
        selectedPart = part;
    }
    // Set after the selection, because SetObjetoSeleccionado resets the pointed element to null.
    Objeto_Senyalado = e;
    pointedPart = part;
    return changes;
}

void TVisor_VarnoGPS::SetObjetoSeleccionado(TElementoGPS* e, int part, bool notify) {
    static bool notifying = false;  // panels that hear of it select it too
    TDatos_VarnoGPS& document = Datos();
    // The flag is static, so calls for any view are ignored while the callback and the repaint
    // below run. Selecting the same element and part again does nothing, unless the list still has
    // members.
    if (notifying || (e == document.selected && part == selectedPart && !document.selection.Numero())) return;
    if (const auto* waypoint = dynamic_cast<TBaliza*>(e))
        Tool<ClickedPlace>() = {waypoint->Coord, waypoint->GetSubString(TBaliza::Name)};
    // The group is drawn in the base image, which must be made anew when the selection moves away
    // from it, and below when it moves to it.
    if (std::exchange(document.selected, e) == &document.selection) Invalidate(nullptr);
    selectedPart = part;
    Objeto_Senyalado = nullptr;
    if (LineEditor& editor = Tool<LineEditor>(); editor.lines && e) editor.MakeCurrent(*e);
    Tool<TEditTrack>().MakeCurrent(e, part);
    if (e == &document.selection)
        Invalidate(nullptr);
    else if (e)
        EmptyMultipleSelection(*this);
    // Without notify the state is changed, but there is neither a callback nor a repaint.
    if (!notify) return;
    const Meanwhile noOther(notifying, true);
    Cambia_Objeto_Seleccionado();
    Repaint();
}

void TVisor_VarnoGPS::SetObjetosSeleccionados(const VectorP<TElementoGPS>& elements) {
    std::vector<TElementoGPS*> wanted;  // they may be the multiple selection's own
    // The pointers are copied because the list is emptied before it is filled again, which would
    // also empty the argument if it is that list.
    for (const TElementoGPS& e : elements) wanted.push_back(const_cast<TElementoGPS*>(&e));
    if (wanted.empty()) return;
    if (wanted.size() == 1) return SetObjetoSeleccionado(wanted[0], -1, true);
    TElementoGPSMultipleProps& several = Datos().selection;
    // The order counts too: {B, A} after {A, B} is a new selection.
    bool same = Datos().selected == &several && several.Numero() == int(wanted.size());
    for (size_t i = 0; same && i < wanted.size(); i++) same = &several.elems[int(i)] == wanted[i];
    if (same) return;
    EmptyMultipleSelection(*this);
    // Filled before the call: with the group already selected and part -1, an empty list would
    // make SetObjetoSeleccionado return early.
    for (TElementoGPS* e : wanted) several.elems.Anyade(e);
    SetObjetoSeleccionado(&several, -1, true);
}

void TVisor_VarnoGPS::SetObjetoSenyalado(TElementoGPS* e, long long part) {
    // kSamePart changes the element but keeps the pointed part. Where neither differs, the
    // callback and the repaint are spared.
    if (part == kSamePart) part = pointedPart;
    if (e == Objeto_Senyalado && part == pointedPart) return;
    Objeto_Senyalado = e;
    pointedPart = part;
    if (Window().onCambiaObjoSeny) Window().onCambiaObjoSeny();
    Repaint();
}

bool TVisor_VarnoGPS::Verifica_Objeto(const TElementoGPS* e) {
    if (!e) return false;
    if (e == this) return true;
    // Until DatosC is set, only the view, the camera transition, the options and the singletons
    // can match.
    if (DatosC) {
        TDatos_VarnoGPS& document = Datos();
        if (e == &document.selection || e == &document.Loaded() || document.Verifica_Objeto(e)) return true;
        if (Tool<TLineaMedicionDistancia>().Busca_Elemento_GPS(*e) || IsViewAnchor(*this, e)) return true;
        if (LineEditor& editor = Tool<LineEditor>(); editor.lines && editor.Holds(*e)) return true;
    }
    if (e == &Tool<CameraGlide>().transition) return true;
    const TConfigManagerMain* options = GetConfigManagerMain(false);
    return (options && options->Busca_Elemento_GPS(*e)) || Singletons_Verifica_Objeto(e);
}

bool TVisor_VarnoGPS::Verifica_Objetos_SenySelec() {
    const auto check = [this](TElementoGPS*& e, const char* warning) {
        // The pointer is taken by reference, so the member itself is cleared, without the
        // callbacks of a normal change of selection.
        if (!e || Verifica_Objeto(e)) return;
        e = nullptr;
        Warning_VarnoGPS(kWarningBadPointer, warning, 0);
    };
    check(Datos().selected, "Objeto_Seleccionado : bad pointer ");
    check(Objeto_Senyalado, "Objeto_Senyalado: bad pointer");
    // Tells only whether a pointed element is left, nothing about the selected one.
    return Objeto_Senyalado;
}

// Without `notify` the element is being destroyed, and all below it have told so already.
void TVisor_VarnoGPS::Cancela_Referencias_A(TElementoGPS* e, bool notify) {
    if (!e) return;
    TDatos_VarnoGPS& document = Datos();
    const auto goes = [&](const TElementoGPS* kept) {
        // With notify, whatever lies below e goes too. The pointer is verified before LiesIn,
        // which reads its parents.
        return kept == e || (notify && Verifica_Objeto(kept) && LiesIn(kept, e));
    };
    if (goes(Objeto_Senyalado)) Objeto_Senyalado = nullptr;
    if (goes(document.selected)) {
        SetObjetoSeleccionado(nullptr, -1, notify);
        // SetObjetoSeleccionado returns early while a notification runs, so the pointer is cleared
        // here in any case.
        document.selected = nullptr;
    }
    if (goes(document.edited)) {
        document.edited = nullptr;
        if (Estado() == VIEW_EditingRoute) SetEstado(VIEW_Normal);
    }
    if (goes(document.cameraAnchor)) document.cameraAnchor = nullptr;
    if (goes(document.selection.actual)) document.selection.actual = nullptr;
    // Only an element that is being destroyed is taken out of the list here.
    if (const int place = notify ? -1 : document.selection.elems.Busca_Numero(e); place >= 0)
        document.selection.elems.Elimina(place);
    if (Estado() == VIEW_EditingTrack) Tool<TEditTrack>().CancelaTrackEditando(e);
    if (LineEditor& editor = Tool<LineEditor>(); editor.lines && LiesIn(editor.AsElement(), e))
        editor.Set_Estado_Normal();
    ForgetInMovingMap(*this, e);
}
