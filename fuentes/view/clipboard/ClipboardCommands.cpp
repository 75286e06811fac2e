// Copy, cut and paste: which element is copied, and where a pasted one goes.
#include <filesystem>

#include "base/System.h"
#include "base/threads/TProcesosLentos.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/EachOf.h"
#include "elements/fields/Fields.h"
#include "elements/lifetime/RefElemento.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TParserDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "formats/gpx/KeptGpx.h"
#include "online/friends/TFrMessage.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/clipboard/TClipboardObjsVarno.h"
#include "view/commands/Edits.h"
#include "view/editors/TEditTrack.h"
#include "view/files/MovedWaypoints.h"
#include "view/tools/Insertion.h"
#include "view/tools/LineEditor.h"
#include "view/tools/Removals.h"
#include "view/tools/RoadRouteDraft.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBalizas.h"

namespace {

using Owned = std::unique_ptr<TElementoGPS>;
enum Allowed { AllowsCopy = 1, AllowsCut = 2 };  // PuedeCopiarCortarPegarBorrar

// The marked stretch of the selected track, or the marked points of the edited line. Null: there are none.
Owned MarkedPart(TVisor_VarnoGPS& view, TElementoGPS& selected) {
    if (const auto* const track = dynamic_cast<TVolGPS*>(&selected)) {
        const TIntervalSubtrack& stretch = view.Tool<TIntervalSubtrack>();
        const TEditTrack& editor = view.Tool<TEditTrack>();
        auto part = std::make_unique<TVolGPS>();
        if (!stretch.Es_NULL())
            track->Crea_Subvuelo(*part, stretch);
        else if (editor.Track() == track && editor.LastMarkedPoint() > editor.SelectedPoint())
            part->Asigna_Vuelo(*track, editor.SelectedPoint(), editor.LastMarkedPoint());
        return part->NumeroPuntos() >= 2 && part->NumeroPuntos() < track->NumeroPuntos() ? std::move(part)
                                                                                         : nullptr;
    }
    const LineEditor& editor = view.Tool<LineEditor>();
    if (!editor.HasSelectionOf(&selected)) return nullptr;
    const TCjtoPolilineasCoords* const lines = editor.lines;
    if (lines->punto_fin_sel < 0 || lines->punto_fin_sel == lines->punto_ini_sel) return nullptr;
    auto part = std::make_unique<TPolilineaCoords>();
    const TPolilineaCoords& line = (*lines)[lines->linea_sel];
    part->Asigna(line, lines->punto_ini_sel, lines->punto_fin_sel);
    if (line.datos_dbf) part->datos_dbf = line.datos_dbf->Detached(part.get());
    return part;
}

// What the command is meant for; null when there is nothing, or it refuses, which the user is told.
TElementoGPS* ElementToCopy(const CommandCall& call) {
    TElementoGPSMultipleProps& several = call.view.Datos().selection;
    TElementoGPS* const meant = SelectedInEditor(call);
    const bool single = meant && meant != &several;
    bool free = !single || meant->FreeToCopy();
    if (!single)
        for (TElementoGPS& e : several.elems) free &= e.FreeToCopy();
    // "Cannot copy this element"
    if (!free) return ShowMessage(PtrIdiomaDef->DudazUZI[20890], MB_Error), nullptr;
    return single ? meant : several.Numero() ? &several : nullptr;
}

// Answers whether it can be pasted, else the user is told. `part`: what is marked of the element, which is
// copied alone. Of a file with several tracks, routes and waypoints, what it holds is copied.
bool CopyElementOrPart(TVisor_VarnoGPS& view, TElementoGPS& e, Owned& part) {
    const TRelojTierra busy;
    const bool selected = &e == view.GetObjetoSeleccionado() && e.Tipo() != OBJ_Multiple;
    part = selected ? MarkedPart(view, e) : nullptr;
    TElementoGPSMultipleProps members;
    for (TElementoGPS* one : OneByOne(e)) members.elems.Anyade(one);
    TElementoGPS& whole = members.elems.Existe(0) && &members.elems[0] == &e ? e : members;
    const bool placed =
        view.Tool<TClipboardObjsVarno>().Copy(part ? *part : whole, "", &e) & TClipboardObjsVarno::PlacedData;
    // "Cannot copy this element"
    if (!placed) ShowMessage(PtrIdiomaDef->DudazUZI[20890], MB_Error);
    return placed;
}

void Click_Command_Edit_Copy(CommandCall& call) {
    TElementoGPS* const e = ElementToCopy(call);
    if (!e) return;
    if (const auto* message = dynamic_cast<TFrMessage*>(e)) return Clipboard_SetTextBuf(message->Readable());
    Owned part;
    CopyElementOrPart(call.view, *e, part);
    call.view.Tool<MovedWaypoints>().Copied();
    call.view.Actu_Checks_Global();
}

void RemoveMarkedPart(TVisor_VarnoGPS& view, TElementoGPS& e) {
    const TIntervalSubtrack stretch = view.Tool<TIntervalSubtrack>();
    if (e.Tipo() != OBJ_Track || stretch.Es_NULL()) return void(view.Ejecuta_Comanda(CMD_DeletePoint));
    auto& track = static_cast<TVolGPS&>(e);
    if (ChangeElement(view, track, [&] { return track.Elimina_Subtrack(stretch), true; }))
        view.Ejecuta_Comanda_Obj(CMD_ClearSelection, &track);
}

void Click_Command_Edit_Cut(CommandCall& call) {
    TElementoGPS* const e = ElementToCopy(call);
    Owned part;
    if (!e || !CopyElementOrPart(call.view, *e, part)) return;
    if (part) {
        call.view.Tool<MovedWaypoints>().Copied();
        return RemoveMarkedPart(call.view, *e);
    }
    if (e->bits.autoguardar) call.view.Guarda_Elementos_autoguardar();  // it may be pasted into another file
    call.view.Tool<MovedWaypoints>().Cut(*e);
    call.view.Elimina_Objeto(*e);
}

// A pasted file gets a name of its own, so that saving it doesn't overwrite the one it was copied from, and a
// device can tell them apart. What came from a set has none, and keeps the name that it has there.
void NameAsCopy(TElementoGPS& e) {
    std::filesystem::path path = static_cast<const char*>(e.nombre);
    if (!e.IsFile() || !path.is_absolute()) return;
    if (auto* const line = dynamic_cast<TBalizasBase*>(&e); line && IsNamedAsFile(*line))
        ForgetGpxName(*line);
    path.replace_filename(path.stem().string() + " (%d)" + path.extension().string());
    e.SetNewNameAutoNumeric(TStringNomFitx(path.c_str()));
}

bool CanHoldName(const TShapesDBFParser& table, const DString& name) {
    if (!table.table) return true;
    const bool hasColumn = table.NameField() != CAMPO_None || table.table->GetNumCampo("NAME") >= 0;
    return hasColumn && table.table->HasLettersOf(name);
}

// Of a shape from a shapefile, whose columns or letters the map lacks, or of another one, whose name has no
// place there.
DString ValuesWithoutPlace(TElementoGPS& target, const TElementoGPS& e) {
    const auto* const shape = dynamic_cast<const TPolilineaCoords*>(&e);
    const TCjtoPolilineasCoords* const set = FeaturesOf(&target);
    if (!shape || !set) return {};
    if (!shape->datos_dbf)
        return !set->dbf || CanHoldName(*set->dbf, shape->nombre) ? DString() : shape->nombre;
    return shape->datos_dbf->WithoutColumnIn(set->dbf.get(), shape->nombre);
}

// The new child, or the target that merged it. Null: it was refused, and is still the caller's.
TElementoGPS* Insert(TVisor_VarnoGPS& view, TElementoGPS& target, int position, Owned& e, bool join,
                     DString* refusal = nullptr) {
    if (target.EsSoloLectura()) return nullptr;
    DString error;
    const DString lost = ValuesWithoutPlace(target, *e);
    const bool taken = TakesOver(target, *e);
    const bool joinsLines =
        e->Tipo() == target.Tipo() && (target.Tipo() == OBJ_Track || target.Tipo() == OBJ_Route);
    TElementoGPS* const child = InsertWithUndo(&view, target, position, *e, join, error);
    if (!child && refusal) *refusal = error;
    if (!child) return nullptr;
    if (taken) static_cast<void>(e.release());
    if (child != &target) MarkAsUnsaved(*child);
    // What lies too far from a track for it is a set of its own.
    if (const auto* rest = dynamic_cast<TBalizas*>(e.get()); rest && rest->Numero())
        Insert(view, view, -1, e, true);
    // "The points were added to %s..."
    if (joinsLines)
        view.Tool<StatusTexts>().Tell(WithName(PtrIdiomaDef->Vuelos[22614], target.nombre.nom_fitx_ext()),
                                      true);
    // "That map has no place for these values..."
    if (lost.strlen()) view.Tool<StatusTexts>().Tell(WithName(PtrIdiomaDef->Mapas[22401], lost), true);
    return child;
}

// The target would take its own copy in, and hold all twice: what was just pasted is selected then. A shape
// takes no other in.
bool GoesBeside(TVisor_VarnoGPS& view, TElementoGPS& target, const TElementoGPS& e) {
    const auto& clipboard = view.Tool<TClipboardObjsVarno>();
    TElementoGPS* const source = clipboard.SourceOfPasted();
    if (source == &target && target.Tipo() == OBJ_ElementSet) return true;
    const bool isOfSource = source && (source == &target || source->GetPadreTipo(target.Tipo()) == &target);
    return MergesInto(target, e) && e.Tipo() == target.Tipo() &&
           (target.Tipo() == OBJ_Polyline || isOfSource || clipboard.lastMade == &target);
}

// Into the target, converted for it, or else into the open data. Answers what was inserted, or null: it was
// refused, and is still the caller's.
TElementoGPS* Click_Command_Edit_Paste_2(TVisor_VarnoGPS& view, TElementoGPS& target, int position, Owned& e,
                                         bool join, DString& refusal) {
    NameAsCopy(*e);
    if (GoesBeside(view, target, *e))
        return Insert(view, e->IsFile() || !target.GetPadre() ? view : *target.GetPadre(), -1, e, join);
    if (!MayBePutInto(target, *e)) return nullptr;
    // A waypoint that lies too far from the track would be lost in another file. A track may be one there.
    const bool isPlace = e->Tipo() == OBJ_Waypoint, isTrack = e->Tipo() == OBJ_Track;
    const bool tells = target.Tipo() == OBJ_Track && (isPlace || isTrack);
    if (TElementoGPS* child = Insert(view, target, position, e, join, tells ? &refusal : nullptr))
        return child;
    if (tells && refusal.strlen()) return isTrack ? Insert(view, view, -1, e, join) : nullptr;
    TElementoGPS* made = nullptr;
    if (!view.Convierte_Objeto(e.get(), &target, target.Tipo_Obj_Hijo(), &made))
        return Insert(view, view, -1, e, join);
    if (!made) return &target;  // which has taken it in
    Owned converted(made);
    return Insert(view, target, -1, converted, join);
}

void Click_Command_Edit_Paste(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    const TRelojTierra busy;
    TElementoGPS* const selected = view.GetObjetoSeleccionado();
    TElementoGPS* meant = call.element ? call.element : selected;
    TElementoGPS* const route = view.Estado() == VIEW_EditingRoute ? view.GetObjetoEditando() : nullptr;
    const bool goesOn = route && (!meant || meant == route || meant->GetPadre() == route);
    if (goesOn) meant = route;
    if (!meant && view.Estado() == VIEW_EditingVectorMap)
        meant = view.Tool<LineEditor>().lines->GetPadreTipo(OBJ_Map);
    const RefElemento target = meant && meant->Tipo() != OBJ_Multiple ? meant : &view;
    std::vector<Owned> pasted = view.Tool<TClipboardObjsVarno>().Paste();
    if (pasted.empty()) return;
    view.Tool<Removals>().Finish();  // what was just cut is in no list any more
    const int place = goesOn              ? view.Tool<ViewMouse>().WaypointToGoOnFrom() + 1
                      : meant == selected ? int(view.selectedPart)
                                          : -1;
    int position = goesOn || pasted.size() == 1 ? place : -1;
    TElementoGPS* last = nullptr;
    DString refusals;
    bool isLater = false;  // it is undone with what was pasted before it
    const auto insert = [&] {
        const QuietChanges quiet(view);
        const bool isOwn = view.Tool<TClipboardObjsVarno>().PastedIsOwn();
        for (size_t i = 0; i < pasted.size() && target; i++) {
            const bool isList = dynamic_cast<TBalizasBase*>(pasted[i].get());  // it comes at the end
            const RefElemento itself = pasted[i].get();
            DString name, refusal;
            pasted[i]->Nom__Elemento(name);
            TElementoGPS* const child =
                Click_Command_Edit_Paste_2(view, *target, position, pasted[i], isLater, refusal);
            if (child) isLater = true, pasted[i].reset();  // what was converted or merged
            if (refusal.strlen()) refusals << name << ": " << refusal << "\r\n";
            TElementoGPS* const former = child || !isOwn ? nullptr : view.Tool<MovedWaypoints>().Refused(i);
            TElementoGPS* const back = former ? Insert(view, *former, -1, pasted[i], isLater) : nullptr;
            isLater |= back != nullptr;
            if (isOwn && (child || back))
                view.Tool<MovedWaypoints>().Pasted(i, itself ? *itself : child ? *child : *back);
            if (!child) continue;
            last = child, position = !goesOn ? position : isList ? target->Numero() : position + 1;
        }
    };
    goesOn ? insert() : ChangeStops(view, {target}, insert);
    view.Modificado_Objetos(false, nullptr);
    view.ShowError(refusals);
    if (!last || !view.Verifica_Objeto(last)) return;
    if (!(target == last)) view.Tool<TClipboardObjsVarno>().lastMade = last;
    if (!(target == last) && last->IsFile()) LeaveTrackOrRoute(view);
    view.SetObjetoSeleccionado(call.made = last, last == route ? position - 1 : -1, true);
}

StateOfCommand WhenAllowed(Allowed what) {
    return [what](const CommandCall& call) {
        TElementoGPS* const e = call.element;
        return CommandState{e && e->PuedeCopiarCortarPegarBorrar() & what &&
                            (what == AllowsCopy || !e->EsSoloLectura())};
    };
}

CommandState CanCopy(const CommandCall& call) {
    return call.element && call.element->Tipo() == OBJ_FriendMessage ? CommandState{}
                                                                     : WhenAllowed(AllowsCopy)(call);
}

// A track doesn't go from under its editor when one of its points is meant.
CommandState CanCut(const CommandCall& call) {
    const TEditTrack& editor = call.view.Tool<TEditTrack>();
    const bool onlyPoint = editor.Track() && editor.Track() == call.element &&
                           editor.LastMarkedPoint() == editor.SelectedPoint() &&
                           call.view.Tool<TIntervalSubtrack>().Es_NULL();
    return onlyPoint ? CommandState{.enabled = false} : WhenAllowed(AllowsCut)(call);
}

CommandState CanPaste(const CommandCall& call) {
    return {call.view.Tool<TClipboardObjsVarno>().Paste_Enabled()};
}

}  // namespace

CommandRows ClipboardCommands() {
    return {
        {CMD_Copy, TABLE_AnyElement, Click_Command_Edit_Copy, CanCopy},
        {CMD_CopySection, TABLE_AnyElement,
         [](CommandCall& call) {
             if (OnKind(OBJ_TrackSection)(call).enabled) Click_Command_Edit_Copy(call);
         },
         OnKind(OBJ_TrackSection)},
        {CMD_Cut, TABLE_AnyElement, Click_Command_Edit_Cut, CanCut},
        {CMD_Paste, TABLE_AnyElement, Click_Command_Edit_Paste, CanPaste},
    };
}
