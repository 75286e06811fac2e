// The commands of the line editor, on a vector map's features or on the track that is edited.
#include <cstdlib>

#include "base/TUnidades.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/relief/TRelieves.h"
#include "dialogs/TForm_InputDialog.h"
#include "dialogs/TForm_Pregunta_Radios.h"
#include "dialogs/coordinates/TForm_Dialog_Coords.h"
#include "dialogs/tracks/TForm_Offset_Track.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecVuelos.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "polylines/convert/Conversions.h"
#include "polylines/feature/ClosedAreas.h"
#include "polylines/layers/LayerOfNewFeatures.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "polylines/set/TUndoEditLineas.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/Messages.h"
#include "view/commands/Edits.h"
#include "view/editors/TEditTrack.h"
#include "view/terrain/SlowJob.h"
#include "view/tools/LineEditor.h"
#include "view/tools/NewDrawing.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBalizas.h"

namespace {

using Call = const CommandCall&;

// The set that is edited, with the ways to keep a change for undo.
struct Editing {
    TVisor_VarnoGPS& view;
    LineEditor& editor;
    // LineRow's run has checked that the editor has a set before it fills this in, so the commands
    // below use it without a test.
    TCjtoPolilineasCoords& lines;

    // Has to be called while the line still is as undo should bring it back. With `chained` the
    // change joins the step before it, and one undo takes back both.
    void WillChange(TPolilineaCoords& line, bool chained = false) {
        editor.Remember(lines, line, false, false, chained);
    }
    // For a line that is about to be taken out, called while it still is in the set. The view lets
    // go of it first, so that nothing there refers to a removed line.
    void WillGo(TPolilineaCoords& line, bool chained) {
        view.Cancela_Referencias_A(&line, false);
        editor.Remember(lines, line, true, false, chained);
    }
    // The other way round from the two above: called when the line already is in the set, since
    // undo has to know what to take out again.
    void WasAdded(TPolilineaCoords& line, bool chained) {
        editor.Remember(lines, line, false, true, chained);
    }
    // True: it was made for it, and WasAdded has to be chained.
    bool PutIntoLayer(TPolilineaCoords& line) {
        // LayerOfNewFeatures may add a layer to the set, so it runs inside ChangeLayers, which
        // watches for that. The line gets its layer before it is added, and the result goes on to
        // WasAdded, so that one undo removes line and layer together.
        return editor.ChangeLayers(lines, [&] { line.capa_id = LayerOfNewFeatures(lines.capas); });
    }

    // Positions: of the multiple selection, else of the current line.
    std::vector<int> Chosen() const {
        // Selected elements that aren't features of this set have no position here and are passed
        // over.
        std::vector<int> chosen;
        for (const TElementoGPS& e : view.Datos().selection.elems)
            if (const int position = lines.Busca_Polilinea(&e); position >= 0) chosen.push_back(position);
        // One feature in the multiple selection doesn't count as a choice: with feature 7 selected
        // there and linea_sel at 3 the result is {3}. Without a current line it is empty, and
        // callers have to cope with that.
        if (chosen.size() < 2) chosen.assign(lines.Selected() ? 1 : 0, lines.linea_sel);
        return chosen;
    }
};

// What must be there for a command to be available: AnySet asks for a set in the editor,
// CurrentLine also for a selected feature or at least two elements in the multiple selection.
enum Needs { AnySet, CurrentLine };

// While a track is edited `ofTrack` runs on it instead; without one the command is grey then.
CommandRow LineRow(TComandasVarnoGPS id, Needs needs, std::function<void(Editing&, CommandCall&)> change,
                   TComandasVarnoGPS ofTrack = CMD_Separator) {
    // CMD_Separator stands for "nothing to run on a track". The track is asked about first, so
    // while one is edited the line editor's own selection doesn't matter.
    const auto state = [=](Call call) {
        if (call.view.Tool<TEditTrack>().Track()) return CommandState{ofTrack != CMD_Separator};
        const LineEditor& editor = call.view.Tool<LineEditor>();
        return CommandState{editor.lines && (needs == AnySet || editor.HasSelection() ||
                                             call.view.Datos().selection.Numero() >= 2)};
    };
    // The state is tested again here, because what follows dereferences editor.lines, and `change`
    // relies on the selection that `needs` asks for.
    const auto run = [=](CommandCall& call) {
        if (!state(call).enabled) return;
        LineEditor& editor = call.view.Tool<LineEditor>();
        if (TVolGPS* track = call.view.Tool<TEditTrack>().Track()) {
            // The track's command gets the track as its element; the point to work on reaches it
            // through the view's selection, which therefore has to be set first.
            call.view.SetObjetoSeleccionado(track, call.view.Tool<TEditTrack>().SelectedPoint(), false);
            call.view.Ejecuta_Comanda_Obj(ofTrack, track);
            return;
        }
        // Made before `change` runs and destroyed at the very end, after the view was told, so it
        // spans the whole command.
        const CompleteEdit complete(call.view.Datos().undo, *editor.lines);
        Editing editing{call.view, editor, *editor.lines};
        {
            // The inner block ends this before Modificado_Objetos, so the writing is over when the
            // view hears of the change.
            const OneWrite together(editing.lines);
            change(editing, call);
        }
        call.view.Modificado_Objetos(false, nullptr);
        call.view.Actu_Checks_Global();
    };
    return {id, TABLE_Desktop, run, state};
}

// Changes each chosen line, as one step.
void ChangeChosen(Editing& e, const std::function<void(TPolilineaCoords&)>& change) {
    // The first line starts a step of undo and the others are chained to it: for three lines the
    // flags are false, true, true. The positions were gathered beforehand, so `change` must not
    // add, remove or reorder lines.
    bool chained = false;
    for (const int position : e.Chosen()) {
        e.WillChange(e.lines[position], std::exchange(chained, true));
        change(e.lines[position]);
        e.lines[position].TeModifique();
    }
}

void ChangePlace(Editing& e, void (TCjtoPolilineasCoords::*send)()) {
    // Moves the current line within the drawing order. Its place is kept before `send` changes it;
    // the line itself stays as it is, so RememberPlace is enough.
    TPolilineaCoords* const line = e.lines.Selected();
    if (!line) return;
    e.editor.RememberPlace(e.lines, *line);
    (e.lines.*send)();
}

// Makes an empty feature, or one with its first vertex where the user clicked, and leaves the
// editor appending to it. The set holds the line after Anyade; the returned reference lets a
// caller fill in more.
TPolilineaCoords& StartLine(Editing& e, CommandCall& call, ETipoPolil kind) {
    e.view.Anula_ZoomPan();
    auto* const line = new TPolilineaCoords(&e.lines);
    line->tipo = kind;
    const bool newLayer = e.PutIntoLayer(*line);
    // `flag` asks for a vertex at the click. If the click doesn't hit the ground the line still
    // starts, but empty, so callers can't count on a first vertex.
    if (TPuntoCoord place; call.flag && e.view.Tool<ViewMouse>().GroundAtClick(place)) line->AddVertex(place);
    line->Crea_Rects();
    const int position = e.lines.Anyade(*line);
    line->TeModifique();
    // Chained if a layer was made a moment ago, since that is already a step of its own which this
    // one has to join.
    e.WasAdded(*line, newLayer);
    e.view.Tool<NewDrawing>().Begin(*line);
    e.editor.Edita_Polilinea(position, 0);
    // Set after Edita_Polilinea has chosen the new line, so that the next points are appended to
    // this one.
    e.editor.mode = LineEditor::Appending;
    return *line;
}

CommandRow NewLineRow(TComandasVarnoGPS id, ETipoPolil kind, bool (TCjtoPolilineasCoords::*allowed)() const) {
    // `allowed` is asked when the command runs and not in the state, so in a set that refuses this
    // kind the command is available but adds nothing.
    CommandRow row = LineRow(id, AnySet, [=](Editing& e, CommandCall& call) {
        if ((e.lines.*allowed)()) StartLine(e, call, kind);
    });
    // A drawing that is still going on is ended before the set's undo and writing are opened for
    // the new one, which is why this wraps the whole run instead of standing in the change.
    row.run = [start = row.run](CommandCall& call) {
        call.view.Tool<NewDrawing>().End();
        start(call);
    };
    return row;
}

// ---- Lines that describe a terrain

// Only while exactly one elevation model is open.
CommandRow ReliefRow(TComandasVarnoGPS id, void (*change)(Editing&, CommandCall&)) {
    // Tested twice: the run made by LineRow holds its own copy of the state, so replacing
    // row.state further down changes what the menu shows but not what run checks.
    const auto oneModel = [](Call call) { return call.view.Datos().Relieves().Numero() == 1; };
    CommandRow row = LineRow(id, AnySet, [=](Editing& e, CommandCall& call) {
        if (oneModel(call)) change(e, call);
    });
    row.state = [=, edited = row.state](Call call) {
        return CommandState{edited(call).enabled && oneModel(call)};
    };
    return row;
}

void Click_Command_EditPol_Nueva_LineaRelieve(Editing& e, CommandCall& call) {
    DString question = PtrIdiomaDef->Relieves[36], answer = call.param;  // "Height of the line"
    question << "\r\n[" << Unidades.Nombre_Unidad_Mag(MAG_Altitude) << "]";
    // A height handed over as the parameter is taken without asking. Cancelling the dialog ends
    // here, before any line was made.
    if (!answer.strlen() && !Execute_Dialog_Input(question, PtrIdiomaDef->ProgramName(), answer)) return;
    // The number is read in the user's unit of altitude and then converted, since the line keeps
    // metric heights: with feet chosen, 1000 becomes about 304.8.
    const double typed = TypedNumber(answer, CAMPO_LineAltitude, MAG_Altitude).valor;
    const float height = float(Unidades.Convierte_a_Metrico(typed, MAG_Altitude));
    TPolilineaCoords& line = StartLine(e, call, POLIL__NIVEL);
    line.Act_AttrLines().altura = height;
    // The first vertex was made by StartLine before the height was known, so it gets it now;
    // without a click on the ground there is none yet.
    if (line.puntos.Numero()) line.puntos[0].alt = height;
}

void Click_Command_EditPol_Modificar_Dem_Poligono(Editing& e, CommandCall&) {
    TPolilineaCoords* const polygon = e.lines.Selected();
    // The heights inside the polygon are changed in the elevation models themselves, and the
    // polygon stays as it is. It is captured by reference, so it has to outlive the job.
    const auto changeHeights = [&](DString&, TMonitorProc* monitor) {
        for (TRelieve* relief : e.view.Datos().Relieves().All())
            relief->Modifica_Alturas_Zona(*polygon, monitor);
        return true;
    };
    // "Changing the elevation model"
    if (polygon) RunSlowJob(PtrIdiomaDef->Relieves[22613], changeHeights);
}

// An open line grows at its end, or at its start if that is selected.
void SelectEnd(TVisor_VarnoGPS& view) {
    // Counts on the caller having seen HasSelection, as editor.lines is dereferenced without a
    // test.
    LineEditor& editor = view.Tool<LineEditor>();
    TEditTrack& edited = view.Tool<TEditTrack>();
    TCjtoPolilineasCoords& lines = *editor.lines;
    const TPolilineaCoords* const line = lines.Selected();
    // A closed feature has no end to go to, so the selected vertex stays where it is.
    if (!line || line->IsClosedKind()) return;
    // Vertex 0 is the one case in which the line grows at its start. No vertex at all, a negative
    // index, goes on to the end, as does one in the middle.
    if ((edited.Track() ? edited.SelectedPoint() : lines.punto_ini_sel) == 0) return;
    if (edited.Track()) edited.ReachEnd();
    editor.Edita_Polilinea(lines.linea_sel, line->puntos.Numero() - 1);
}

void Click_Command_EditPol_CrearPolilinea_Anyadir(CommandCall& call) {
    LineEditor& editor = call.view.Tool<LineEditor>();
    // A parameter sets the mode, "0" off and "1" on; without one the command toggles it. Switching
    // it on without a selected line leaves the mode as it was.
    const bool on = *call.param ? std::atoi(call.param) != 0 : editor.mode != LineEditor::Appending;
    call.view.Anula_ZoomPan();
    if (!on)
        editor.mode = LineEditor::Plain;
    else if (editor.HasSelection())
        SelectEnd(call.view), editor.mode = LineEditor::Appending;
    call.view.Repaint();
    call.view.Actu_Checks_Global();
}

void Elimina_Linea_Editando(Editing& e, CommandCall&) {
    std::vector<int> chosen = e.Chosen();
    if (chosen.empty() || !AskYesNo(PtrIdiomaDef->Relieves[39])) return;  // "Delete the selected lines?"
    std::ranges::sort(chosen, std::greater());
    for (const int position : chosen) {
        // The first one removed starts the step of undo, the others are chained to it.
        e.WillGo(e.lines[position], position != chosen.front());
        e.lines.Elimina(position);
    }
    // The current line and vertex may have been among those removed, so the editing starts afresh
    // before the change is announced.
    e.lines.ResetEditing();
    e.lines.FeatureChanged();
}

// Whether more than one place is left of a line or area, or the place of a point.
bool IsStillAFeature(const TPolilineaCoords& feature) {
    const std::span<const TPuntoCoord> all = feature.Vertices();
    if (feature.tipo == POLIL__PUNTO) return !all.empty();
    // Places are compared, not counted: a line of three vertices that all lie on one spot is no
    // longer a feature. For an empty one any_of is false and front() isn't reached.
    return std::ranges::any_of(all, [&](const TPuntoCoord& place) { return !(place == all.front()); });
}

// Without a chosen vertex, and with the last but one, the whole feature goes. Outside the editor: the
// selected point of a track.
void Click_Command_EditPol_Borra_Punto(CommandCall& call) {
    // Has its own row, not one of LineRow, since it also works outside the editor. So it has to
    // open the undo step and tell the view by itself.
    LineEditor& editor = call.view.Tool<LineEditor>();
    if (TEditTrack& tracks = call.view.Tool<TEditTrack>(); tracks.Track()) return tracks.DeleteMarkedPoints();
    if (!editor.lines) return void(call.view.Ejecuta_Comanda_Obj(CMD_DeleteThisPoint, call.element));
    TCjtoPolilineasCoords& lines = *editor.lines;
    TPolilineaCoords* const line = lines.Selected();
    const int first = lines.punto_ini_sel;
    if (!line) return;
    // Existe also rules out an index that is past the end, so from here on `first` is a vertex of
    // the line.
    if (!line->puntos.Existe(first)) return void(call.view.Ejecuta_Comanda(CMD_DeleteLine));
    // The removal is tried on a copy, so the line is untouched until it is clear that something
    // worth keeping is left.
    TPolilineaCoords rest(*line);
    // The count of vertices from first to last. Of ten vertices, 3 to 5 gives 3; an end of -1 is
    // raised to `first` and gives 1, and an end beyond the line is cut to its last vertex.
    RemoveCorners(rest, first, std::clamp(lines.punto_fin_sel, first, line->puntos.Numero() - 1) - first + 1);
    if (!IsStillAFeature(rest)) return void(editor.RemoveLine(*line, false));
    const CompleteEdit complete(call.view.Datos().undo, lines);
    // Kept before CopyExactly overwrites the line. The line object stays the same one, so pointers
    // to it hold.
    editor.Remember(lines, *line, false, false, false);
    line->CopyExactly(rest);
    line->TeModifique();
    // The vertex before the removed ones becomes the selected one: after deleting 4 it is 3. At
    // the start of the line or of one of its rings the one before belongs elsewhere or doesn't
    // exist, so the index stays and means the vertex that moved up.
    const bool startsRing = first == 0 || line->Complex_Segmento_Singular(first - 1, false);
    editor.Edita_Polilinea(lines.linea_sel, startsRing ? first : first - 1);
    call.view.Modificado_Objetos(false, nullptr);
}

// Its place, altitude and kilometre post.
void Click_Command_EditPol_Edit_Punto___Mapa(Editing& e, CommandCall& call) {
    TPolilineaCoords* const line = e.lines.Selected();
    const int node = e.lines.punto_ini_sel;
    if (!line || !line->puntos.Existe(node)) return;
    // The dialog works on a copy, so cancelling it leaves the vertex alone and no step of undo
    // behind.
    TPuntoCoord place = line->puntos[node];
    DString label, kilometre;
    // Whether this vertex can have a kilometre post. If not, the dialog gets null for the label
    // and the text, and nothing is written back.
    const bool withPost = line->GetEditStringParam(node, label, kilometre);
    if (!Ejecuta_TDialogUTM(place, TitleOf(call), false, false, false, -1, withPost ? label.c_str() : nullptr,
                            withPost ? &kilometre : nullptr, &e.view.Datos()))
        return;
    e.WillChange(*line);
    if (withPost) line->SetEditStringParam(node, kilometre);
    line->Desplaza_a(place, node, DESPL_Normal);
}

CommandRow PointValuesRow() {
    CommandRow row =
        LineRow(CMD_EditPointValues, CurrentLine, Click_Command_EditPol_Edit_Punto___Mapa, CMD_EditPoint);
    // Adds to the usual state that a vertex must be selected. While a track is edited that isn't
    // asked here, as the track's own command runs then.
    row.state = [edited = row.state](Call call) {
        const TCjtoPolilineasCoords* lines = call.view.Tool<LineEditor>().lines;
        const bool onTrack = call.view.Tool<TEditTrack>().Track() != nullptr;
        return CommandState{edited(call).enabled && (onTrack || (lines && lines->punto_ini_sel >= 0))};
    };
    return row;
}

void Cortar_Aqui(Editing& e, CommandCall&) {
    TPolilineaCoords* const line = e.lines.Selected();
    if (!line) return;
    const int position = e.lines.linea_sel, node = e.lines.punto_ini_sel, second = e.lines.punto_fin_sel;
    const bool isPolygon = line->tipo == POLIL__POLIGONO;
    // A polygon is cut between two vertices with at least one more between them: 3 and 5 will do,
    // 3 and 4 won't. A line is cut at an inner vertex: of five, 1 to 3, since at an end nothing
    // would be split off.
    if (isPolygon ? node < 0 || second < node + 2 : node <= 0 || node >= line->puntos.Numero() - 1) return;
    e.WillChange(*line);
    const int piece =
        isPolygon ? e.lines.Parte_Poligono(position, node, second) : e.lines.Parte_Linea(position, node);
    // A negative result means that no piece was made. Otherwise the piece is chained to the change
    // of the line, and one undo joins them again.
    if (piece >= 0) e.WasAdded(e.lines[piece], true);
    // The position is looked up anew by the line's address, since adding the piece may have moved
    // it.
    e.editor.Edita_Polilinea(e.lines.Busca_Polilinea(line), node);
}

// Joins the current line to one that touches it at the node. With `repeat` it goes on from the
// grown line until nothing touches it any more; all joins together are one step of undo.
void JoinAtNode(Editing& e, bool repeat) {
    const bool atStart = e.lines.punto_ini_sel < 0;
    int position = e.lines.linea_sel, node = std::max(e.lines.punto_ini_sel, 0);
    for (bool chained = false; repeat || !chained; chained = true) {
        // This call just looks for a partner and returns its position. The join itself is the
        // second call, so both lines can be kept for undo in between.
        const int other = e.lines.Une_Lineas(position, node, true, false, -1);
        if (other < 0) break;
        e.WillChange(e.lines[position], chained);
        e.WillGo(e.lines[other], true);
        // The other line leaves the set, which can move this one, so its position is taken from
        // the result for the next round.
        if ((position = e.lines.Une_Lineas(position, node, false, false, other)) < 0) return;
        // Joined at its end, the line has a new end further on, and the next partner is sought
        // there. At the start the node stays 0.
        if (!atStart && node > 0) node = e.lines[position].puntos.Numero() - 1;
    }
    e.editor.Edita_Polilinea(position, node);
}

// False if the user cancels. For CMD_UnitePolygons `operation` is left as the caller set it, which
// has to be POLY_Union.
bool AskOperation(TComandasVarnoGPS id, int& operation) {
    if (id == CMD_UnitePolygons) return true;
    if (id == CMD_CutOutPolygon || id == CMD_IntersectPolygons) {
        operation = id == CMD_IntersectPolygons ? POLY_Intersection : POLY_Difference;
        return true;
    }
    // The chosen radio button is used directly as the operation, so the order of the texts has to
    // follow the enumeration.
    VectorS<DString> operations;  // as PolygonOperation
    const auto& texts = PtrIdiomaDef->Mapas;
    // "Add it to the polygon", "Cut it out of the polygon", "Keep what both share"
    for (const char* text : {texts[20808], texts[20809], texts[20810]}) operations.Anyade(text);
    // "What do you want to do with the drawn area?"
    return TForm_Pregunta_Radios().Ejecuta(operations, operation, PtrIdiomaDef->ProgramName(),
                                           PtrIdiomaDef->Mapas[20811]);
}

void Unir_Aqui(Editing& e, CommandCall& call) {
    // A single line is joined to what touches it. Several are merged into the first one chosen, if
    // they are all polygons or all lines; a mixture is left alone.
    const std::vector<int> chosen = e.Chosen();
    if (chosen.size() == 1) JoinAtNode(e, call.id == CMD_JoinAllThatTouch);
    if (chosen.size() < 2) return;
    TPolilineaCoords& first = e.lines[chosen[0]];
    const bool polygons = first.tipo == POLIL__POLIGONO;
    if ((!polygons && first.tipo != POLIL__LINEA) ||
        std::ranges::any_of(chosen, [&](int i) { return e.lines[i].tipo != first.tipo; }))
        return;
    int operation = POLY_Union;
    if (polygons && chosen.size() == 2 && !AskOperation(call.id, operation)) return;
    e.WillChange(first);
    // Pointers instead of positions, because the merge may take lines out and shift the rest.
    std::vector<TPolilineaCoords*> others;
    for (size_t i = 1; i < chosen.size(); i++) e.WillGo(*others.emplace_back(&e.lines[chosen[i]]), true);
    e.lines.Unifica_Poligonos(chosen.data(), int(chosen.size()), operation);
    // Some may have left the set during the merge. Such a pointer is just compared by the search
    // and not followed; those still found are removed here.
    for (TPolilineaCoords* other : others)
        if (e.lines.Busca_Polilinea(other) >= 0) e.lines.EliminaP(other);
    // The selection still names lines that are gone now, so it is emptied before anything reads
    // it.
    e.view.Datos().selection.elems.Vacia();
    // No vertex is selected, as the old index means nothing on the merged outline.
    e.editor.Edita_Polilinea(e.lines.Busca_Polilinea(&first), -1);
}

void ShiftLines(Editing& e, CommandCall& call) {
    // One offset in metres, altitude and time is asked for and applied to every chosen line, so
    // they keep their places relative to each other. Cancelling changes nothing.
    vector2D metres(0, 0);
    double up = 0, unused = 0;
    TDifTemps time;
    if (TForm_Offset_Track().Ejecuta(metres, up, unused, time, TitleOf(call), true, false, false, false))
        ChangeChosen(e, [&](TPolilineaCoords& line) { line.Desplaza_Todo(metres, float(up), 0, time); });
}

void Click_Command_EditPol_Popup_Cambia_a_CapaActiva(Editing& e, CommandCall&) {
    // The result is negative if no active layer can take the lines; then nothing is changed or
    // kept for undo.
    if (const int layer = e.lines.capas.GetNumCapaActiva(true, true); layer >= 0)
        ChangeChosen(e, [&](TPolilineaCoords& line) { e.lines.MoveToLayer(line, layer); });
}

void Click_Command_EditPol_Popup_Editar_Capa(Editing& e, CommandCall&) {
    if (TPolilineaCoords* line = e.lines.Selected()) e.view.Muestra_Propiedades(e.lines.LayerOf(*line));
}

void Click_Command_EditPol_Recentrar(CommandCall& call) {
    // A reference, so toggling it changes the setting itself. Switched on, the view also moves at
    // once to the selected vertex, at the scale and heading it has.
    auto& recentres = Config->Tracks.Recenter_Screen_Adding_WPT;
    recentres = !recentres;
    call.view.Actu_Checks_Global();
    TCjtoPolilineasCoords* const lines = call.view.Tool<LineEditor>().lines;
    if (recentres && lines && lines->Selected() && lines->Selected()->puntos.Existe(lines->punto_ini_sel))
        call.view.StartTransicionadorCoord(lines->Selected()->puntos[lines->punto_ini_sel],
                                           TVisor_VarnoGPS::kKeepScale, TVisor_VarnoGPS::kKeepHeading);
}

// The chosen features become the sections of a new track.
void Click_Command_EditPol_Popup_Exportar_a_Track(Editing& e, CommandCall& call) {
    const std::vector<int> chosen = e.Chosen();
    auto track = std::make_unique<TVolGPS>(&e.view.Datos().Tracks());
    for (const int i : chosen)
        Exportar_Polilinea_a_Track(e.lines[i], e.lines.LayerOf(e.lines[i]), *track, chosen.size() > 1, false);
    // Lines without vertices give no points; the empty track is then dropped with its pointer and
    // no file appears.
    if (!track->NumeroPuntos()) return;
    track->SetNewNameEditing();
    call.made = AddNewFile(e.view, std::move(track));
}

void ExportToWaypoints(Editing& e, CommandCall& call) {
    auto file = std::make_unique<TBalizas>(&e.view.Datos().Balizas());
    // A line without vertices is skipped before Anyade, which would otherwise leave an empty
    // waypoint in the file.
    for (const int i : e.Chosen())
        if (e.lines[i].puntos.Numero())
            Exportar_Polilinea_a_WPT(e.lines[i], e.lines.LayerOf(e.lines[i]), file->Anyade());
    if (!file->Numero()) return;
    file->Set_Default_New_Name();
    call.made = AddNewFile(e.view, std::move(file));
}

// With its row of attributes, when the edited map has a table too.
bool CopyPolygonAt(Editing& e, const TPuntoCoord& place, const TStringNomFitx& mapFile) {
    // The map lives as long as this call. What is to stay in the edited set has to be copied or
    // moved out of it before the return.
    TMapa map;
    DString error;
    if (!map.Lee(mapFile, error, nullptr) || !map.vectorFile.es_extension("shp") || !map.vectorMap)
        return false;
    TCjtoPolilineasCoords* const features = map.vectorMap->GetPolilineas();
    if (!features) return false;
    for (TPolilineaCoords& polygon : features->lineas) {
        if (!polygon.IsArea() || !polygon.Punto_Interior(place)) continue;
        auto* const copy = new TPolilineaCoords(polygon);
        // The copy brings the layer number of the other map, which has no meaning here, so it gets
        // a layer of this set before it is added.
        const bool newLayer = e.PutIntoLayer(*copy);
        // The row is moved, not copied, as the polygon it comes from goes away with the map.
        if (e.lines.dbf) copy->datos_dbf = std::move(polygon.datos_dbf);
        const int position = e.lines.Anyade(*copy);
        copy->TeModifique();
        e.WasAdded(*copy, newLayer);
        e.editor.Edita_Polilinea(position, 0);
        return true;
    }
    return false;
}

// Out of the indexed shapefiles that aren't open.
void Click_Command_EditPol_Popup_Buscar_Poligono_Charts(Editing& e, CommandCall&) {
    constexpr unsigned kAnyKind = 0xFFFF;
    TPuntoCoord place;
    // The place is where the mouse was clicked on the ground; without one, or in a set that takes
    // no new polygons, there is nothing to search for.
    if (!e.lines.Puede_Nuevos_Poligonos() || !e.view.Tool<ViewMouse>().GroundAtClick(place)) return;
    const TRelojTierra busy;
    TCjtoCharts& maps = e.view.Datos().Mapas();
    VectorP<TMapa> indexed(10, 10, false);
    // The index finds maps whose area may cover the place, so CopyPolygonAt still has to open each
    // one and test its polygons. The first that yields a polygon ends the search.
    maps.mapIndex->Busca_Lista_Mapas_En(place, indexed, false, nullptr, false, kAnyKind);
    for (const TMapa& entry : indexed)
        if (!maps.Busca_Mapa(entry.nombre) && CopyPolygonAt(e, place, entry.nombre)) return;
}

}  // namespace

// Commands that act on the edited set go through LineRow, which does the checks, the undo and the
// refresh. Appending, deleting a point and recentring have plain rows and do those things
// themselves, as far as they need them.
CommandRows LineCommands() {
    using Set = TCjtoPolilineasCoords;
    const auto showLine = [](Editing& e, CommandCall& call) { e.view.Muestra_Propiedades(call.element); };
    CommandRows rows = {
        NewLineRow(CMD_NewPolygon, POLIL__POLIGONO, &Set::Puede_Nuevos_Poligonos),
        NewLineRow(CMD_NewLine, POLIL__LINEA, &Set::Puede_Nuevas_Lineas),
        NewLineRow(CMD_NewPoint, POLIL__PUNTO, &Set::Puede_Nuevos_Puntos),
        {CMD_AppendPoints, TABLE_Desktop, Click_Command_EditPol_CrearPolilinea_Anyadir,
         [](Call call) {
             // Ticked while points are appended, so that the command shows as the switch it is.
             const LineEditor& editor = call.view.Tool<LineEditor>();
             return CommandState{editor.HasSelection(), editor.mode == LineEditor::Appending};
         }},
        {CMD_DeletePoint, TABLE_Desktop, Click_Command_EditPol_Borra_Punto,
         [](Call call) {
             // Also available outside the editor, when the command's element has a selected point.
             return CommandState{call.view.Tool<LineEditor>().HasSelection() || PointOf(call) >= 0};
         }},
        {CMD_CentreLine, TABLE_Desktop, Click_Command_EditPol_Recentrar,
         [](Call) {
             return CommandState{true, Config->Tracks.Recenter_Screen_Adding_WPT};
         }},
        LineRow(CMD_DeleteLine, CurrentLine, Elimina_Linea_Editando),
        LineRow(CMD_EditLine, CurrentLine, showLine, CMD_PropertiesOfTrack),
        PointValuesRow(),
        LineRow(CMD_CutLineHere, CurrentLine, Cortar_Aqui, CMD_CutTracksHere),
        LineRow(
            CMD_ReverseLine, CurrentLine,
            [](Editing& e, CommandCall&) { ChangeChosen(e, &TPolilineaCoords::Invertir); }, CMD_ReverseTrack),
        LineRow(CMD_ShiftLine, CurrentLine, ShiftLines, CMD_ShiftTrack),
        LineRow(CMD_DeleteIsland, CurrentLine,
                [](Editing& e, CommandCall&) { ChangeChosen(e, &TPolilineaCoords::Elimina_Islas); }),
        LineRow(CMD_SendLineToBack, CurrentLine,
                [](Editing& e, CommandCall&) { ChangePlace(e, &Set::Enviar_Select_Atras); }),
        LineRow(CMD_BringLineToFront, CurrentLine,
                [](Editing& e, CommandCall&) { ChangePlace(e, &Set::Enviar_Select_Delante); }),
        LineRow(CMD_MoveToActiveLayer, CurrentLine, Click_Command_EditPol_Popup_Cambia_a_CapaActiva),
        LineRow(CMD_ExportToTrack, CurrentLine, Click_Command_EditPol_Popup_Exportar_a_Track),
        LineRow(CMD_ExportToWaypoints, CurrentLine, ExportToWaypoints),
        LineRow(CMD_FindPolygonInMaps, AnySet, Click_Command_EditPol_Popup_Buscar_Poligono_Charts),
        LineRow(CMD_EditLineLayer, CurrentLine, Click_Command_EditPol_Popup_Editar_Capa),
        ReliefRow(CMD_NewReliefLine, Click_Command_EditPol_Nueva_LineaRelieve),
        ReliefRow(CMD_NewEdge, [](Editing& e, CommandCall& call) { StartLine(e, call, POLIL__ARISTA); }),
        LineRow(CMD_NewRiver, AnySet, [](Editing& e, CommandCall& call) { StartLine(e, call, POLIL__RIO); }),
        LineRow(CMD_ChangeElevationsInPolygon, CurrentLine, Click_Command_EditPol_Modificar_Dem_Poligono),
    };
    // These share one function, which tells them apart by call.id: with one line chosen by whether
    // the joining repeats, with two polygons by the operation.
    for (const auto id : {CMD_JoinLineHere, CMD_JoinAllThatTouch, CMD_UnitePolygons, CMD_CutOutPolygon,
                          CMD_IntersectPolygons})
        rows.push_back(LineRow(id, CurrentLine, Unir_Aqui));
    return rows;
}
