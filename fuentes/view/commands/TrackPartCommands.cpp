// The commands on parts of a track: its points, its sections, and the stretch that is marked.
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/PointWaypoints.h"
#include "tracks/editing/TrackTools.h"
#include "tracks/sections/TTramoTrack.h"
#include "view/Messages.h"
#include "view/WindowCallbacks.h"
#include "view/commands/Edits.h"
#include "view/commands/FileCommands.h"
#include "view/commands/PointDeletion.h"
#include "view/editors/TEditTrack.h"
#include "view/tools/ViewMouse.h"

bool MayDeletePoints(const TVolGPS& track, const std::function<bool(int)>& goes, const DString& question) {
    // At most one question is asked. If waypoints would be lost, their warning replaces the
    // caller's question, which may be empty; with neither, the answer is yes straight away. `goes`
    // must name exactly the points that the caller then deletes.
    const DString lost = WaypointsThatGo(track, goes);
    // "This also deletes waypoints, as no free point of the track is near them: %s. Go on?"
    if (lost.strlen()) return AskYesNo(WithName(PtrIdiomaDef->Vuelos[21950], lost));
    return !question.strlen() || AskYesNo(question);
}

namespace {

using Call = const CommandCall&;

constexpr int kListOfSections = 2;  // Muestra_Lista's kind

// ---- Points

// The selected ones of the track, or of each of those that are selected together; without any, the one that
// was clicked.
void Click_Command_Popup_Vuelos_Subtrak_Borrar_Punto(CommandCall& call) {
    // Held as references and looked up one by one in the loop, because questions and edits happen
    // between one track and the next. For CMD_DeleteThisPoint the list stays empty, and the code
    // goes on to the clicked point.
    std::vector<RefElemento> tracks;
    if (call.id == CMD_DeleteSelectedPoints) {
        tracks.emplace_back(TrackOf(call));
        if (call.element == &call.view.Datos().selection)
            for (TElementoGPS& e : call.view.Datos().selection.elems) tracks.emplace_back(&e);
    }
    // `anySelected` is set even if the user then says no, so that a refusal doesn't lead to
    // deleting the clicked point instead. `changed` is also the last argument of ChangeElement:
    // false until a track has changed, then true, so the later ones join that edit.
    bool anySelected = false, changed = false;
    for (TElementoGPS* const e : tracks) {
        TVolGPS* const track = call.view.Datos().Busca_Vuelo(e);
        if (!track ||
            std::ranges::none_of(track->puntos, [](const TPuntVol& p) { return p.Estado.selected; }))
            continue;
        anySelected = true;
        if (!MayDeletePoints(*track, [&](int i) { return track->puntos[i].Estado.selected; })) continue;
        changed |= ChangeElement(
            call.view, *track, [&] { return track->DeleteSelectedPoints() > 0; }, changed);
    }
    // -1 if the click names no point. The line that takes the track relies on this, as it uses the
    // result of TrackOf without a test.
    const int point = PointOf(call);
    if (anySelected || point < 0) return;
    TVolGPS& track = *TrackOf(call);
    if (!MayDeletePoints(track, [=](int i) { return i == point; })) return;
    call.view.SetObjetoSeleccionado(&track, point, false);
    // One point goes and none comes in its place. Afterwards the one before it is selected:
    // deleting 7 selects 6, and deleting 0 passes -1, which stands for no point.
    if (call.view.Tool<TEditTrack>().ChangePoints(track, point, 1, 0,
                                                  [&] { track.Elimina_SubObjeto(point); }))
        call.view.SetObjetoSeleccionado(&track, point - 1, true);
}

void Click_Command_Popup_Vuelos_Empezar_Aqui(CommandCall& call, TVolGPS& track, int point) {
    ChangeElement(call.view, track, [&] {
        // The index may change for a click between two points, so it is settled inside the edit.
        // Point 0 is the start already and counts as no change.
        point = PointAtClick(call, track, point);
        return point > 0 && (track.Cambiar_Punto_Inicio(point), true);
    });
}

void Click_Command_Popup_Vuelos_Crear_PuntoRoadbook(CommandCall& call, TVolGPS& track, int point) {
    const int selected = point;
    // A click between two points asks for a new place, even if the nearest point has a waypoint.
    // Otherwise an existing one is reused, and the command just shows its properties without an
    // edit.
    const bool isThere = call.view.Tool<ViewMouse>().betweenPoints < 0 && track.RetoraBalizaPunto(point);
    const auto make = [&] {
        point = PointAtClick(call, track, point);
        return track.Crea_PuntoRoadbook(point) != nullptr;
    };
    if (!isThere && !ChangeElement(call.view, track, make)) return;
    // PointAtClick may have given another index; the selection follows it, so that it agrees with
    // the properties shown next.
    if (point != selected) call.view.SetObjetoSeleccionado(&track, point, true);
    call.view.Muestra_Propiedades(track.RetoraBalizaPunto(point));
}

// ---- Sections

struct Section {
    TVolGPS* track = nullptr;  // null: the call names none
    int first = -1, last = -1;
};

Section GetTrackTramo(Call call) {
    // Starts with the track and no range, so a call with neither a section nor a point fails the
    // test at the end.
    Section found{TrackOf(call)};
    if (const auto* section = dynamic_cast<TTramoTrack*>(call.element))
        found = {section->track, section->first, section->last};
    else if (const int point = PointOf(call); point >= 0)
        found = {found.track, found.track->Punto_Inicio_Tramo(point), found.track->Punto_Final_Tramo(point)};
    // A section needs two points or more: 5 to 9 passes, 5 to 5 doesn't. What fails is returned
    // with a null track, so callers need to test just that.
    return found.first >= 0 && found.last > found.first ? found : Section();
}

CommandRow SectionRow(TComandasVarnoGPS id, std::function<void(CommandCall&, const Section&)> run) {
    const auto withSection = [run](CommandCall& call) {
        // The section is worked out again when the command runs, since the track may have changed
        // after the state was asked.
        if (const Section section = GetTrackTramo(call); section.track) run(call, section);
    };
    return {id, TABLE_Element, withSection,
            [](Call call) { return CommandState{GetTrackTramo(call).track != nullptr}; }};
}

// `change` gets the selected point too, or -1.
CommandRow SectionChangeRow(TComandasVarnoGPS id, bool (*change)(const Section&, int point)) {
    return SectionRow(id, [change](CommandCall& call, const Section& section) {
        // The clicked point is read before the edit begins. The changes that need one test for -1
        // themselves; those that join sections ignore it.
        const int point = PointOf(call);
        ChangeElement(call.view, *section.track, [&] { return change(section, point); });
    });
}

void Click_Command_Popup_Tramos_Eliminar(CommandCall& call, const Section& section) {
    // Has to match what Elimina_Tramo removes, as the warning about waypoints is based on it. A
    // forced call skips that warning along with the question.
    const auto goes = [&](int i) {
        return i >= section.first && i <= section.track->SectionEnd(section.first);
    };
    // "Delete this section?"
    if (IsForced(call.param) || MayDeletePoints(*section.track, goes, PtrIdiomaDef->Vuelos[215]))
        ChangeElement(call.view, *section.track,
                      [&] { return section.track->Elimina_Tramo(section.first), true; });
}

void SavePart(const TVolGPS& whole, TVolGPS& part) {
    // Set before the dialog opens, so that it can propose a name derived from the whole track.
    part.nombre = NameOfPart(whole);
    ElemsIO.Guarda_Elemento_Como(part);
}

void Click_Command_Popup_Tramos_Guardar(CommandCall&, const Section& section) {
    // A temporary copy of the points from first to last. It isn't added to the document, and the
    // track stays as it is.
    TVolGPS part;
    part.Asigna_Vuelo(*section.track, section.first, section.last);
    SavePart(*section.track, part);
}

void Click_Command_Popup_Tramos_Propiedades(CommandCall& call, const Section& section) {
    // Looked up by its first point, because a section found from a clicked point comes as two
    // indices, without its object. If there is no such object, nothing is shown.
    if (TTramoTrack* shown = section.track->Busca_Tramo_Punt(section.first))
        call.view.Muestra_Propiedades(shown);
}

void Set_Cambio_Tramo_Aqui(CommandCall& call, TVolGPS& track, int point) {
    // A null result means that no section was begun there, and it is passed on as no change.
    ChangeElement(call.view, track,
                  [&] { return track.Crea_Nuevo_Tramo(PointAtClick(call, track, point)) != nullptr; });
}

CommandRow AllSectionsRow(TComandasVarnoGPS id, bool (*change)(TVolGPS&)) {
    return TrackRow(id, [change](CommandCall& call, TVolGPS& track) {
        // `change` reports whether it found something to do; without a change the user is told, as
        // nothing on the map would show it.
        if (!ChangeElement(call.view, track, [&] { return change(track); }))
            ShowMessage(PtrIdiomaDef->Vuelos[22615], MB_Information);  // "Its sections need no such change."
    });
}

// ---- The marked stretch

CommandRow MarkRow(TComandasVarnoGPS id, bool isStart) {
    return PointRow(id, [isStart](CommandCall& call, TVolGPS& track, int point) {
        TIntervalSubtrack& stretch = call.view.Tool<TIntervalSubtrack>();
        // The track decides which measure is compared, but both time and distance are stored, so
        // the other pair doesn't keep old values.
        const bool byDistance = track.IsMarkedByDistance();
        const auto time = track.Temps_Punt_UTC(point);
        const double distance = track.Distancia_Total_Hasta(point);
        // A start behind the end begins another stretch, and so does an end before the start. But who marks
        // against the track's direction has set no end yet: that is still the track's own.
        const bool isBehind = byDistance ? distance > stretch.end_distance : time > stretch.time.fin;
        const bool isBefore = byDistance ? distance < stretch.start_distance : time < stretch.time.ini;
        // The end counts as unset while it equals the track's own. Take a track of length 9000:
        // with 2000 to 5000 marked, an end at 1000 begins anew and gives 0 to 1000. With just a
        // start at 4000, the end is still 9000, so an end at 1000 is accepted and the two are put
        // in order as 1000 to 4000.
        const bool hasEnd = byDistance ? stretch.end_distance != track.Distancia_Total()
                                       : stretch.time.fin != track.Hora__Llegada();
        const bool isNext = isStart ? isBehind : isBefore && hasEnd;
        if (stretch.Es_NULL() || stretch.by_distance != byDistance || isNext) {
            // Begins with the whole track, so that the end not being set now has a valid value: a
            // start at 6000 of 9000 gives 6000 to 9000.
            stretch = {{}, byDistance, 0, track.Distancia_Total()};
            stretch.time.ini = track.Hora__Salida();
            stretch.time.fin = track.Hora__Llegada();
        }
        (isStart ? stretch.time.ini : stretch.time.fin) = time;
        (isStart ? stretch.start_distance : stretch.end_distance) = distance;
        // Needed for the end let through above although it lies before the start. The callback
        // comes after it, so listeners get the pair in order.
        stretch.Normalizate();
        if (call.view.Window().onSubtrackChanged) call.view.Window().onSubtrackChanged();
        call.view.InvalidateAll();
    });
}

CommandRow StretchRow(TComandasVarnoGPS id, void (*run)(CommandCall&, TVolGPS&, const TIntervalSubtrack&)) {
    // The stretch is passed as a reference to the view's own, not as a copy: `run` must be done
    // with it before clearing the marking.
    CommandRow row = TrackRow(id, [run](CommandCall& call, TVolGPS& track) {
        if (const auto& stretch = call.view.Tool<TIntervalSubtrack>(); !stretch.Es_NULL())
            run(call, track, stretch);
    });
    // The marking belongs to the view and not to one track, so it can serve another track as well,
    // provided that one crosses it.
    row.state = [](Call call) {
        const TVolGPS* const track = TrackOf(call);
        const auto& stretch = call.view.Tool<TIntervalSubtrack>();
        return CommandState{track && !stretch.Es_NULL() && track->Crosses(stretch)};
    };
    return row;
}

void Click_Command_Popup_Vuelos_Subtrak_Borrar(CommandCall& call, TVolGPS& track,
                                               const TIntervalSubtrack& stretch) {
    // "Delete the marked stretch of %s?"
    const DString question = WithName(PtrIdiomaDef->Vuelos[95], track.FileOrName());
    // Used just for the warning about waypoints; Elimina_Subtrack works from the same stretch. The
    // marking is cleared last, after a deletion that was carried out, so a refusal leaves it in
    // place.
    const auto goes = [&](int i) { return track.InInterval(stretch, i); };
    if (MayDeletePoints(track, goes, question) &&
        ChangeElement(call.view, track, [&] { return track.Elimina_Subtrack(stretch), true; }))
        call.view.Ejecuta_Comanda_Obj(CMD_ClearSelection, &track);
}

void Click_Command_Popup_Vuelos_Subtrak_Guardar(CommandCall&, TVolGPS& track,
                                                const TIntervalSubtrack& stretch) {
    // If no part can be made from the stretch, no dialog opens. The part is temporary and doesn't
    // enter the document.
    if (TVolGPS part; track.Crea_Subvuelo(part, stretch)) ElemsIO.Guarda_Elemento_Como(part);
}

}  // namespace

CommandRows TrackPartCommands() {
    using Part = const Section&;
    // The two deleting commands share one function, which tells them apart by call.id; the row for
    // a single point therefore drops the track and the index it is given.
    return {
        PointRow(CMD_DeleteThisPoint, [](CommandCall& call, TVolGPS&,
                                         int) { Click_Command_Popup_Vuelos_Subtrak_Borrar_Punto(call); }),
        {CMD_DeleteSelectedPoints, TABLE_Element, Click_Command_Popup_Vuelos_Subtrak_Borrar_Punto},
        PointRow(CMD_EditPoint, [](CommandCall& call, TVolGPS& track,
                                   int point) { call.view.Muestra_Propiedades(&track.puntos[point]); }),
        PointRow(CMD_TrackBeginsHere, Click_Command_Popup_Vuelos_Empezar_Aqui),
        PointRow(CMD_RoadbookPointHere, Click_Command_Popup_Vuelos_Crear_PuntoRoadbook),

        TrackRow(CMD_ListOfSections,
                 [](CommandCall& call, TVolGPS& track) {
                     // "Sections"
                     call.view.Muestra_Lista(&track, nullptr, PtrIdiomaDef->Menu[578], kListOfSections);
                 }),
        PointRow(CMD_BeginSectionHere, Set_Cambio_Tramo_Aqui),
        SectionRow(CMD_DeleteSection, Click_Command_Popup_Tramos_Eliminar),
        SectionRow(CMD_SaveSectionAs, Click_Command_Popup_Tramos_Guardar),
        SectionRow(CMD_PropertiesOfSection, Click_Command_Popup_Tramos_Propiedades),
        SectionChangeRow(
            CMD_SectionBeginsHere,
            [](Part s, int point) { return point >= 0 && s.track->Cambia_Inicio_Tramo(s.first, point); }),
        SectionChangeRow(
            CMD_SectionEndsHere,
            [](Part s, int point) { return point >= 0 && s.track->Cambia_Inicio_Tramo(s.last + 1, point); }),
        SectionChangeRow(CMD_JoinWithPreviousSection,
                         [](Part s, int) { return s.track->CancelaCambioTramoTrackEn(s.first); }),
        SectionChangeRow(CMD_JoinWithNextSection,
                         [](Part s, int) {
                             // The border to the next section lies at its first point. With
                             // sections 0 to 40 and 41 to 90, joining the first with the next
                             // cancels the change at 41; for the second, point 91 doesn't exist,
                             // and nothing changes.
                             return s.track->PuntoExiste(s.last + 1) &&
                                    s.track->CancelaCambioTramoTrackEn(s.last + 1);
                         }),
        AllSectionsRow(CMD_RemoveSectionBorders, [](TVolGPS& track) { return track.Cancela_Tramos(false); }),
        AllSectionsRow(CMD_MergeNeighbouringSections,
                       [](TVolGPS& track) { return track.Cancela_Tramos(true); }),
        AllSectionsRow(CMD_CloseTinyGaps, [](TVolGPS& track) { return track.Tramos_Cancelar_Microcortes(); }),
        TrackRow(CMD_SectionsOfStopsAndMovement,
                 [](CommandCall& call, TVolGPS& track) {
                     // Counts as a change whatever the calculation finds, because of the comma.
                     ChangeElement(call.view, track,
                                   [&] { return call.view.Datos().Calcula_Paradas_Track(track), true; });
                 }),

        MarkRow(CMD_SelectionBeginsHere, true),
        MarkRow(CMD_SelectionEndsHere, false),
        StretchRow(CMD_DeleteSelection, Click_Command_Popup_Vuelos_Subtrak_Borrar),
        StretchRow(CMD_SaveSelectionAs, Click_Command_Popup_Vuelos_Subtrak_Guardar),
    };
}
