/*
 * Builds the menu for a rubber-band selection and carries out the chosen command. The constructor
 * turns the pixel rectangle into a ground area and copies the document's selection into selected_.
 * Items picks the commands that fit, Popup shows them and calls the chosen one through its member
 * pointer, and PostVaciaObjsSelect then clears up. Commands on tracks, waypoints and lines go
 * through selected_, because several of them empty the document's selection before they start; the
 * map commands need the ground area.
 */
#include "frames/map/SelectionMenu.h"

#include <wx/menu.h>

#include "base/TRegistroUsuario.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/relief/TRelieves.h"
#include "dialogs/choosers/TForm_Propiedades_Subtrack.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RelativeLinks.h"
#include "geo/positions/TRectCoordf.h"
#include "maps/element/TMapa.h"
#include "tracks/TVolGPS.h"
#include "vcl/TControl.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "view/Messages.h"
#include "view/commands/Edits.h"
#include "view/navigation/MapChange.h"
#include "view/terrain/Elevations.h"
#include "waypoints/TBalizas.h"

namespace {

// The order matters: vectorMap may be null and is tested before it is asked whether it can export
// a piece.
bool CanBeCut(TMapa& map) { return !map.Es_Vacio() && map.vectorMap && map.vectorMap->PuedeExportarTrozo(); }
bool IsElevationModel(TMapa& map) { return map.Es_Dem(); }
bool IsSelected(const TPuntVol& point) { return point.Estado.selected; }

}  // namespace

SelectionMenu::SelectionMenu(TVisor_VarnoGPS& view, const TRectIG& pixels) : view_(view) {
    // A failed conversion may leave something in area_, so it is reset; the area commands test
    // area_.filled and then do nothing.
    if (!view.idc.cvar_inv(pixels, area_)) area_ = {};
    for (TElementoGPS& e : view.Datos().selection.elems) selected_.emplace_back(&e);
}

void SelectionMenu::ForEach(TTipoObjetoGPS kind, const std::function<void(TElementoGPS&)>& action) const {
    // Entries that give null are skipped. The kind test is also what makes the static_cast in the
    // callers valid.
    for (TElementoGPS* e : selected_)
        if (e && e->Tipo() == kind) action(*e);
}

int SelectionMenu::Count(TTipoObjetoGPS kind) const {
    return int(std::ranges::count_if(selected_, [kind](TElementoGPS* e) { return e && e->Tipo() == kind; }));
}

// In 3D mode no map command is offered. Elsewhere one map that passes the test is enough, and
// elements of other types drop out at the dynamic_cast.
bool SelectionMenu::HasMap(bool (*fits)(TMapa&)) const {
    return view_.idc.modo != MODE_3D && std::ranges::any_of(selected_, [fits](TElementoGPS* e) {
               auto* map = dynamic_cast<TMapa*>(e);
               return map && fits(*map);
           });
}

// Leaves the caller's rectangle untouched and returns false when there is no ground area; the
// comma expression gives true once the area has been imported.
bool SelectionMenu::Area(TRectCoordi& area) const {
    return area_.filled && (area.Importa_RectCoord(area_), true);
}

std::vector<SelectionMenu::Item> SelectionMenu::Items() const {
    using S = SelectionMenu;
    // The counts shrink to yes or no: three tracks give true, none gives false. Cutting elevations
    // needs more than a selected model: the document must hold exactly one.
    const bool tracks = Count(OBJ_Track), waypoints = Count(OBJ_Waypoint),
               elevations = HasMap(IsElevationModel),
               oneModel = elevations && view_.Datos().Relieves().Numero() == 1;
    // The order here is the order in the menu. The search for a map is offered unconditionally, so
    // the list is never empty, but its action does nothing without a ground area.
    const std::pair<bool, Item> all[] = {
        // "Analyse this part of the track"
        {Count(OBJ_Track) == 1, {PtrIdiomaDef->Menu[126], &S::PupupSelectCrearSubtrackClick}},
        {tracks, {PtrIdiomaDef->Menu[128], &S::PupupSelectEliminarPuntosClick}},  // "Delete the points"
        {tracks, {PtrIdiomaDef->Menu[129], &S::PopupSelectCerrarTracksClick}},    // "Close the tracks"
        // "Delete the waypoints"
        {waypoints, {PtrIdiomaDef->Menu[127], &S::PopupSelectEliminarWaypointsClick}},
        // "Save the waypoints as..."
        {waypoints, {PtrIdiomaDef->Menu[130], &S::PopupSelectGuardarCjtoBalizasClick}},
        // "Delete the lines and polygons"
        {Count(OBJ_Polyline) > 0, {PtrIdiomaDef->Menu[21502], &S::PopupSelectEliminarPoligClick}},
        {true, {PtrIdiomaDef->Menu[46], &S::PopupSelectBuscarMapaRectClick}},  // "Find a map of this area"
        // "Cut out this part of the map..."
        {HasMap(CanBeCut), {PtrIdiomaDef->Mapas[144], &S::PopupSelectCrearSubMapaClick}},
        // "Cut out these elevations..."
        {oneModel, {PtrIdiomaDef->Relieves[136], &S::PopupSelectCreaSubDEMClick}},
        // "Fill the holes of the elevations"
        {elevations && Registro.EsModoProto(), {PtrIdiomaDef->Menu[21503], &S::PopupSelectFixDemHolesClick}},
        {Count(OBJ_Tile) > 0, {PtrIdiomaDef->Menu[695], &S::PopupSelectTilesClick}},  // "Select the tiles"
    };
    std::vector<Item> items;
    for (const auto& [offered, item] : all)
        if (offered) items.push_back(item);
    return items;
}

void SelectionMenu::Popup(TControl& map, const TPointIG& point) {
    constexpr int kFirstId = 1;
    const std::vector<Item> items = Items();
    wxMenu severalMenu;
    // Ids count up from 1 in step with items, so id 3 belongs to items[2]. Popup relies on this
    // when it turns the answer back into an index.
    for (int id = kFirstId; const Item& item : items) severalMenu.Append(id++, DString(item.caption));
    // The point comes in pixels while wx expects its own units: with two pixels per unit, 300
    // becomes 150.
    const int chosen = map.Window()->GetPopupMenuSelectionFromUser(
        severalMenu, wxPoint(point.x, point.y) / map.PointsPerUnit());
    // Leaving the menu without a choice gives wxID_NONE, which is negative, so no action runs. The
    // clearing up below happens all the same.
    if (chosen >= kFirstId) (this->*items[chosen - kFirstId].action)();
    PostVaciaObjsSelect();
}

// Clears the document's list and its current element, then tells the view. selected_ stays as it
// is, so a command can call this first and still reach its elements.
void SelectionMenu::EmptySelection() {
    view_.Datos().selection.elems.Vacia();
    view_.Datos().selection.actual = nullptr;
    view_.Cambia_Objeto_Seleccionado();
}

// Must run after the action, since the track commands still read the marks on the points that
// Deselecciona is called to clear. The elements of kind kept_ are then selected again; that is
// OBJ_Tile after the tiles command and otherwise still OBJ_None.
void SelectionMenu::PostVaciaObjsSelect() {
    EmptySelection();
    ForEach(OBJ_Track, [](TElementoGPS& track) { track.Deselecciona(); });
    VectorP<TElementoGPS> kept(10, 10, false);
    ForEach(kept_, [&](TElementoGPS& e) { kept.Anyade(&e); });
    view_.SetObjetosSeleccionados(kept);
    view_.Invalidate(nullptr);
    view_.Actu_Checks_Global();
}

// ---- Tracks

void SelectionMenu::PupupSelectCrearSubtrackClick() {
    ForEach(OBJ_Track, [this](TElementoGPS& e) {
        auto& track = static_cast<TVolGPS&>(e);
        // Closes in from both ends on the outermost marked points. With 3, 4 and 7 marked the part
        // runs from 3 to 7, unmarked 5 and 6 included. An empty track starts with last at -1, so
        // neither loop reads a point.
        int first = 0, last = track.NumeroPuntos() - 1;
        while (first <= last && !IsSelected(track.puntos[first])) first++;
        while (first <= last && !IsSelected(track.puntos[last])) last--;
        // The ends have crossed: no point is marked, and the view keeps the interval it had.
        if (first > last) return;
        TIntervalSubtrack part;
        part.by_distance = track.IsMarkedByDistance();
        for (const int i : {first, last})
            part.Include(track.Temps_Punt_UTC(i), track.Distancia_Total_Hasta(i));
        view_.Tool<TIntervalSubtrack>() = part;
        // Captures a copy of the view's address instead of this menu object, so the posted call
        // doesn't depend on the menu still existing.
        view_.Post([view = &view_] { TForm_Propiedades_Subtrack::Of(*view, true)->Activa(*view); });
        view_.InvalidateAll();
    });
}

void SelectionMenu::PupupSelectEliminarPuntosClick() {
    EmptySelection();
    bool changed = false, refused = false;
    ForEach(OBJ_Track, [&](TElementoGPS& e) {
        auto& track = static_cast<TVolGPS&>(e);
        // After one refusal the remaining tracks are left alone. Read-only tracks and those
        // without marked points are passed over before ChangeElement is called.
        if (refused || track.EsSoloLectura() || std::ranges::none_of(track.puntos, IsSelected)) return;
        // The last argument tells whether an earlier track has already been changed, so it is
        // false until the first success.
        refused = !ChangeElement(
            view_, track, [&] { return track.DeleteSelectedPoints() > 0; }, changed);
        changed |= !refused;
    });
    view_.InvalidateAll();
}

void SelectionMenu::PopupSelectCerrarTracksClick() {
    EmptySelection();
    VectorP<TElementoGPS> tracks(10, 10, false);
    // Gathered first so that CloseFiles gets all the tracks in a single call.
    ForEach(OBJ_Track, [&](TElementoGPS& track) { tracks.Anyade(&track); });
    view_.CloseFiles(tracks);
}

// ---- Waypoints and lines

// All in one step of undo.
void SelectionMenu::Remove(TTipoObjetoGPS kind) {
    EmptySelection();
    bool removed = false;
    // The flag passed in is the result so far: if the first of three removals succeeds, the calls
    // get false, true, true.
    ForEach(kind, [&](TElementoGPS& e) { removed |= view_.Elimina_Objeto(e, removed); });
}

void SelectionMenu::PopupSelectEliminarWaypointsClick() { Remove(OBJ_Waypoint); }

void SelectionMenu::PopupSelectGuardarCjtoBalizasClick() {
    TBalizas file;
    file.Set_Default_New_Name();
    ForEach(OBJ_Waypoint, [&](TElementoGPS& waypoint) {
        // The file receives copies, and the waypoints in the document stay where they are.
        // release() gives up the smart pointer's ownership as the copy is handed over.
        file.Anyade(*CopyFor(file, static_cast<TBaliza&>(waypoint)).release(), -1, false);
    });
    EmptySelection();
    // With no waypoint copied there is no saving dialog, and the view is told of a change only if
    // the saving succeeded.
    if (file.Numero() && ElemsIO.Guarda_Elemento_Como(file)) view_.Modificado_Objetos(false, nullptr);
}

// ---- Maps

void SelectionMenu::PopupSelectBuscarMapaRectClick() {
    // Without a ground area nothing happens, not even the message, which is kept for a search that
    // fails.
    if (area_.filled && !Cambio_de_Plano2(view_, area_.ExtremoSW(), area_.ExtremoNE()))
        ShowMessage(PtrIdiomaDef->Menu[21515], MB_Ok);  // "There is no other map of this area."
}

void SelectionMenu::PopupSelectCrearSubMapaClick() {
    TMapa part(nullptr);
    if (area_.filled) view_.Datos().CrearSubmapaSelect(nullptr, part, area_, false, nullptr);
}

void SelectionMenu::PopupSelectCreaSubDEMClick() {
    if (TRectCoordi area; Area(area)) view_.Datos().CrearSubDEMSelect(area);
}

void SelectionMenu::PopupSelectFixDemHolesClick() {
    if (TRectCoordi area; Area(area)) FixDemHolesRect(view_, area);
}
