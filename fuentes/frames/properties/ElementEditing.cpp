/*
 * Applies the changes that panels make to elements, and passes selections, messages and notices of
 * change to the window's document and view. Modifica_Campo_Global3() is the main path: it notes
 * the waypoint's place and the number of undo steps, changes the field, and lets TakeWayAlong()
 * replay a new step as a move of the route. Document and view are reached through MainWindow and
 * may be null, which the functions check before use.
 */
#include "frames/properties/ElementEditing.h"

#include "base/ErrorTexts.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "view/StatusTexts.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/tools/FieldEdits.h"
#include "view/tools/RoadRouteDraft.h"
#include "waypoints/TBaliza.h"
#include "waypoints/routes/TRuta.h"

namespace {

// A geocache that was found leaves the map and the data tree.
void TellOfHidden(TElementoGPS& e, TEnumCampo field) {
    const auto* const cache = field == CAMPO_WaypointVisit ? dynamic_cast<TBaliza*>(&e) : nullptr;
    if (cache && MainView() && Config->Balizas.Hide_Found_Geocaches && cache->IsGeocacheFound())
        // "Found geocaches are hidden. The options of waypoints..."
        MainView()->Tool<StatusTexts>().Tell(PtrIdiomaDef->Balizas[917], true);
}

}  // namespace

TDatos_VarnoGPS* OpenData() { return MainWindow ? MainWindow->Datos() : nullptr; }

TVisor_VarnoGPS* MainView() { return MainWindow ? MainWindow->View() : nullptr; }

void ShowError(const DString& error) {
    if (IsNote(error)) return void(ElemsIO.MessageBoxIO_Warning(error, PtrIdiomaDef->ProgramName()));
    if (error.strlen()) ElemsIO.MessageBoxIO(error, PtrIdiomaDef->ProgramName(), MB_Error);
}

void Modificado_Objetos(TElementoGPS* e) {
    if (TDatos_VarnoGPS* data = OpenData()) data->Modificado_Objetos(false, e);
}

void SelectObject(TElementoGPS* e) {
    TDatos_VarnoGPS* data = OpenData();
    if (!data || !e) return;
    // With a view, the selection is left to it. The lines below do the work for a document without
    // one.
    if (TVisor_VarnoGPS* view = MainView()) return view->SetObjetoSeleccionado(e, -1, true);
    if (data->selected == e) return;
    // Set before the panels are told, so a panel that selects the same element in reply is stopped
    // by the test above.
    data->selected = e;
    MainWindow->Frames().ForEach([e](TFrameFlotante& p) { p.Set_Seleccionado(*e, -1); });
    MainWindow->Actu_Checks_Global();
}

int RememberElement(TElementoGPS& e) {
    TDatos_VarnoGPS* data = OpenData();
    // Only the document's selection and elements found in it are remembered. For others, such as a
    // page of options, the answer is 0 steps.
    return data && (&e == &data->selection || data->Verifica_Objeto(&e)) ? RememberWhole(data->undo, e) : 0;
}

TPuntoCoord PlaceOfWaypoint(TElementoGPS& e) {
    const auto* const waypoint = dynamic_cast<TBaliza*>(e.GetPadreTipo(OBJ_Waypoint));
    return waypoint ? waypoint->Coord : TPuntoCoord();
}

void TakeWayAlong(TElementoGPS& e, const TPuntoCoord& before) {
    auto* const moved = dynamic_cast<TBaliza*>(e.GetPadreTipo(OBJ_Waypoint));
    auto* const route = moved ? dynamic_cast<TRuta*>(moved->GetPadre()) : nullptr;
    TVisor_VarnoGPS* const view = MainView();
    if (!route || !view || moved->Coord == before) return;
    // Place and index are read before the undo step is taken back, since that returns the waypoint
    // to its old position.
    const TPuntoCoord place = moved->Coord;
    const int index = route->Indice_Subobjeto(moved);
    // The plain change of coordinates is withdrawn so that MoveWaypoint() can make the move in its
    // stead. If it can't be withdrawn, the change stays as it is.
    if (!view->Datos().undo.TakeBack()) return;
    // Watches the route during the move, after which it may be gone or empty.
    const RefElemento alive = route;
    MoveWaypoint(*view, *route, index, place);
    if (!alive || !route->Numero()) return;
    // The moved waypoint is looked for by its place, not by its old pointer or index. Of waypoints
    // 40, 3 and 12 m away the second is selected; of equal ones the first.
    TBaliza* nearest = &(*route)[0];
    for (TBaliza& waypoint : *route)
        if (Distancia(waypoint.Coord, place) < Distancia(nearest->Coord, place)) nearest = &waypoint;
    SelectObject(nearest);
}

bool Modifica_Campo_Global3(TElementoGPS& e, TEnumCampo field, TValCampo& val) {
    const TPuntoCoord before = PlaceOfWaypoint(e);
    TDatos_VarnoGPS* const data = OpenData();
    const int steps = data ? data->undo.Numero() : 0;
    if (!ChangeField(data, e, field, val)) return false;
    TellOfHidden(e, field);
    // Only a change that added a step may go on. Otherwise TakeWayAlong() would take back an
    // earlier step that has nothing to do with this field.
    if (data && data->undo.Numero() > steps) TakeWayAlong(e, before);
    return true;
}
