// What panels drag onto the map.
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "frames/properties/ElementEditing.h"
#include "geo/projections/DateLine.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/Edits.h"
#include "view/tools/Insertion.h"
#include "view/tools/LineEditor.h"
#include "waypoints/TBalizas.h"

// Every panel of the program says what it drags, for as long as the drag lasts.
TElementoGPS* TVisor_VarnoGPS::LeeElementoDrag_VCL(TvclObject* source) {
    // The selected element stands in when no panel has named a dragged one; either is answered
    // only if the drag has a source and Verifica_Objeto accepts it.
    TElementoGPS* e = DraggedElement;
    if (!e) e = GetObjetoSeleccionado();
    return source && Verifica_Objeto(e) ? e : nullptr;
}

bool TVisor_VarnoGPS::DropIconHere(const TPointIG& pixel, const TDibIGyMask& icon) {
    TPuntoCoord place;
    if (!idc.cvar_inv(pixel, place)) return false;
    place = WithinHalfTurn(place);
    long long part = -1;
    TElementoGPS* target = Busca_Objeto_en(pixel, part);
    // A map or tile takes the icon only if it contains the lines that are being edited; otherwise
    // the icon goes to a waypoint file.
    if (target && (target->Tipo() == OBJ_Map || target->Tipo() == OBJ_Tile)) {
        const LineEditor& editor = Tool<LineEditor>();
        if (!editor.lines || !target->Busca_Elemento_GPS(*editor.AsElement())) target = nullptr;
    }
    if (!target) {
        TVecBalizas& files = Datos().Balizas();
        target = files.Active() ? files.Active() : files.BalizasUserC();
        // The number belonged to the former target and means nothing in the file.
        part = -1;
    }
    if (!target) return false;
    bool attached = false;
    const auto attach = [&] {
        attached = ChangeElement(*this, *target, [&] { return target->Asocia_Icono(icon, part, place); });
    };
    TCjtoPolilineasCoords* const features = FeaturesOf(target);  // get a point with the icon
    // AddFeatures counts the set before and after `attach`, so attaching has to run inside it for
    // new features to get into undo.
    features ? AddFeatures(*this, *features, false, attach) : attach();
    if (!attached) return false;
    SetObjetoSeleccionado(target, int(part), true);
    return true;
}
