// The commands that act on all selected elements at once.
#include <algorithm>
#include <unordered_set>

#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "view/ExtentInView.h"
#include "view/commands/CommandRow.h"
#include "view/commands/ReceiverCommands.h"

namespace {

constexpr float kSmallestShown = 100;  // metres

// The selection is handed over twice, as one extent and as a list of pointers, because ZoomRect
// takes the area and the elements separately.
void ZoomToAll(TVisor_VarnoGPS& view, TElementoGPSMultipleProps& selection) {
    view.Empila_Vista_Previa();
    std::vector<TElementoGPS*> elements;
    for (TElementoGPS& e : selection.elems) elements.push_back(&e);
    view.ZoomRect(ExtentInView(selection), kSmallestShown, true, elements);
}

// Files are closed with the question for changes, the rest is deleted with them.
void RemoveAll(TVisor_VarnoGPS& view, TElementoGPSMultipleProps& selection) {
    VectorP<TElementoGPS> files(10, 10, false);
    for (TElementoGPS& e : selection.elems)
        if (e.IsFile()) files.Anyade(&e);
    // The number of undo steps is noted before any file is closed, so that the last line can tell
    // whether closing added one. With 4 steps before and 5 after, Elimina_Objeto gets true; with 4
    // and 4 it gets false.
    const int steps = view.Datos().undo.Numero();
    // When CloseFiles answers false, the elements that are no files stay as well. Without a file
    // in the selection it isn't called at all.
    if (files.Numero() && !view.CloseFiles(files)) return;
    view.Elimina_Objeto(selection, view.Datos().undo.Numero() != steps);
}

void CloseTheirFiles(TVisor_VarnoGPS& view, TElementoGPSMultipleProps& selection) {
    view.CloseFile(selection);
}

void CloseOtherTracks(TVisor_VarnoGPS& view, TElementoGPSMultipleProps& selection) {
    // Tracks are compared by address. Selected elements of other kinds do no harm in the set, as
    // they match no track.
    std::unordered_set<const TElementoGPS*> kept;
    for (const TElementoGPS& e : selection.elems) kept.insert(&e);
    TVecVuelos& tracks = view.Datos().Tracks();
    VectorP<TElementoGPS> others(10, 10, false);
    // The tracks are gathered first and closed after the loop, so the index never walks a
    // collection that is shrinking.
    for (int i = 0; i < tracks.Numero(); i++)
        if (TElementoGPS* track = tracks.ElemN(i); track && !kept.contains(track)) others.Anyade(track);
    view.CloseFiles(others);
}

struct RowForSeveral {
    TComandasVarnoGPS id;
    void (*run)(TVisor_VarnoGPS&, TElementoGPSMultipleProps&);
};

// An id belongs in one row only: the search takes the first match, and a second row would never
// run.
constexpr RowForSeveral kRows[] = {
    {CMD_ZoomToElement, ZoomToAll},
    {CMD_CloseMap, RemoveAll},
    {CMD_DeleteWaypoint, RemoveAll},
    {CMD_CloseAllElevationModels, RemoveAll},
    {CMD_CloseTrack, CloseTheirFiles},
    {CMD_CloseRoute, CloseTheirFiles},
    {CMD_CloseAllOtherTracks, CloseOtherTracks},
    {CMD_SendWaypointToGps, SendSelectedWaypointsToGps},
};

}  // namespace

bool IsCommandForSeveral(TComandasVarnoGPS id) { return std::ranges::count(kRows, id, &RowForSeveral::id); }

bool TVisor_VarnoGPS::Ejecuta_Comanda_MultpObj(int id) {
    const auto* row = std::ranges::find(kRows, id, &RowForSeveral::id);
    // False tells the caller that nothing was run, because the id has no row or nothing is
    // selected. True means only that the row ran, even if RemoveAll stopped at the question.
    if (row == std::end(kRows) || !Datos().selection.Numero()) return false;
    row->run(*this, Datos().selection);
    return true;
}
