/*
 * Edits the features of a set of lines with the mouse, and the points of a track in the same way.
 * A press selects or starts a freehand stroke, a move looks for something to snap to, and a
 * release makes the change that the mode asks for. What a change alters is remembered before it,
 * and Changed reports it afterwards, to TEditTrack for a track and to the view otherwise. A set
 * has an undo of its own that holds the copies; the document's undo gets a small step that points
 * to an edit in there.
 */
#include "view/tools/LineEditor.h"

#include <optional>

#include "canvas/IDC_VarnoGPS.h"
#include "canvas/NightInk.h"
#include "commands/Commands.h"
#include "dialogs/TForm_Pregunta_Radios.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/MapNames.h"
#include "elements/undo/MeasuredUndo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "maps/element/TMapa.h"
#include "polylines/set/ShownFilter.h"
#include "polylines/set/TUndoEditLineas.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/editors/TEditTrack.h"
#include "view/terrain/CameraGlide.h"
#include "view/tools/RoadFollower.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBaliza.h"
#include "waypoints/WaypointTools.h"

namespace {

// Freehand points lie more than 30 pixels apart. A mouse that moved 10 pixels or less between
// press and release has clicked, not dragged.
constexpr int kFreehandStep = 30, kShortestDrag = 10;  // pixels
constexpr float kSearchMetres = 100, kUsersTolerance = -1;
// Stands for a height that isn't known: it is what Altura_Suelo is given to answer then, and it
// must be compared with before a height is used.
constexpr float kNoGround = -9999;
constexpr int kCancelled = -1;

TDatosBuscarPunto SearchIn(IDCcoord& dc) {
    TDatosBuscarPunto search;
    search.proyeccion = static_cast<unsigned short>(dc.hProyeccion());
    // A segment counts only where no vertex was caught, so a hit with a negative point number lies
    // between two points.
    search.flags = TDatosBuscarPunto::Vertices | TDatosBuscarPunto::SegmentsIfNoVertex;
    search.dist_max = kSearchMetres;
    return search;
}

// The step of the document's undo for one edit of features. Their set's own undo keeps the copies, and sees
// to it that they don't become too many.
class FeatureUndo : public MeasuredUndo {
public:
    // The number of the edit is read here, so the set's own undo must have made its edit before
    // this step is constructed.
    FeatureUndo(LineEditor& editor, TCjtoPolilineasCoords& set)
        : editor_(editor), set_(&set), edit_(editor.UndoOf(set).LastEdit()) {}

    TCjtoPolilineasCoords* Set() const {
        // The reference is null once the set is deleted, and the casts keep it null; callers test
        // for that.
        return static_cast<TCjtoPolilineasCoords*>(static_cast<TElementoGPS*>(set_));
    }
    bool IsLastOf(TCjtoPolilineasCoords& set) const {
        return Set() == &set && editor_.UndoOf(set).LastEdit() == edit_;
    }
    size_t Bytes() override { return sizeof *this; }
    TElementoGPS* Element() const override { return set_; }
    // The step is worthless when its set was deleted, or when the set's own undo has dropped this
    // edit to save room.
    bool IsGone() const override { return !Set() || !editor_.UndoOf(*Set()).Holds(edit_); }
    bool Undo() override {
        if (IsGone()) return false;
        TUndoEditLineas& own = editor_.UndoOf(*Set());
        // Whatever lies behind this edit is cancelled first, so that the Undo that follows meets
        // this very edit and not a later one.
        own.CancelBehind(edit_);
        return own.Undo(*Set());
    }

private:
    LineEditor& editor_;
    RefElemento set_;
    int edit_;
};

bool HasRange(const TCjtoPolilineasCoords& set) {
    // The end is negative while no range is marked, and equal to the start when the range has
    // shrunk to a single point.
    return set.punto_fin_sel >= 0 && set.punto_fin_sel != set.punto_ini_sel;
}

}  // namespace

long long LocateLineOfMap(TMapa& map, const TPuntoCoord& place, IDCcoord& dc) {
    TDatosBuscarPunto search = SearchIn(dc);
    map.vectorMap->Localiza_Polilinea(place, search, kUsersTolerance, float(dc.EscalaMpix()));
    if (search.idx_poli < 0 || search.idx_poli2 < 0) return search.idx_poli;
    return static_cast<long long>(search.idx_poli2) << 32 | search.idx_poli;
}

// ---- Entering and leaving

LineEditor::LineEditor(TVisor_VarnoGPS& view) : view_(view) {}
LineEditor::~LineEditor() = default;

// After this `lines` is null, so whoever has called something that may end the editing has to test
// it again.
void LineEditor::Set_Estado_Normal() {
    lines = nullptr;
    pointGrabbed = drawing_ = false;
    view_.SetEstado(VIEW_Normal);
}

void LineEditor::Finaliza_Edit_Track() { view_.Tool<TEditTrack>().Aborta(); }

// ---- Undo

TUndoEditLineas& LineEditor::UndoOf(TCjtoPolilineasCoords& set) {
    // Sets are known by their element number and not by their address, so a new set at the address
    // of a deleted one doesn't inherit its undo.
    std::unique_ptr<TUndoEditLineas>& own = undo_[NumberOfElement(&set)];
    if (!own) {
        own = std::make_unique<TUndoEditLineas>();
        // Making a new entry is the occasion to drop those whose element is gone. The one just
        // made stays, since its set exists.
        std::erase_if(undo_, [](const auto& known) { return !NumberedElement(known.first); });
    }
    return *own;
}

void LineEditor::ForgetUndo() { undo_.clear(); }

void LineEditor::Keep(TCjtoPolilineasCoords& set, bool chained,
                      const std::function<void(TUndoEditLineas&, bool)>& keep) {
    TUndoEditElementoGPS& all = view_.Datos().undo;
    TUndoEditLineas& own = UndoOf(set);
    const auto* last = dynamic_cast<const FeatureUndo*>(all.LastVirtual());
    // A chained change goes into the same edit only if the newest step of the document is this
    // set's newest edit; a step of another element in between forces a new edit.
    const bool sameEdit = chained && last && last->IsLastOf(set);
    const int former = own.LastEdit();
    keep(own, sameEdit);
    // The number stays the same if nothing was kept or if it went into the edit before, whose step
    // is already in the document's undo. Going from 4 to 5, say, calls for a new step.
    if (own.LastEdit() == former) return;
    auto step = std::make_unique<FeatureUndo>(*this, set);
    // The undo owns the step only if it accepts it; otherwise the unique_ptr still holds it and
    // deletes it.
    if (all.Empila_UndoV(step.get(), chained)) static_cast<void>(step.release());
}

void LineEditor::Remember(TCjtoPolilineasCoords& set, TPolilineaCoords& feature, bool deleted, bool added,
                          bool chained) {
    Keep(set, chained, [&](TUndoEditLineas& own, bool sameEdit) {
        own.Empila_Linea(set, feature, deleted, added, sameEdit);
    });
}

void LineEditor::Change(TCjtoPolilineasCoords& set, const std::function<void()>& change) {
    // The change may remove any feature, so a selected part of the document is let go first. The
    // set's own list of layers and whole files stay selected.
    if (const TElementoGPS* const selected = view_.GetObjetoSeleccionado();
        selected != &set.capas && view_.Verifica_Objeto(selected) && !selected->IsFile())
        view_.SetObjetoSeleccionado(nullptr, -1, true);
    view_.SetObjetoSenyalado(nullptr, -1);
    set.ResetEditing();
    const CompleteEdit complete(view_.Datos().undo, set);
    const int former = UndoOf(set).LastEdit();
    // KeepChanges runs `change` itself, so that it can compare or copy around it; calling it here
    // as well would make the change twice.
    Keep(set, false, [&](TUndoEditLineas& own, bool) { own.KeepChanges(set, change); });
    if (UndoOf(set).LastEdit() != former) set.TeModifique();
    view_.Modificado_Objetos(false, nullptr);
}

bool LineEditor::ChangeLayers(TCjtoPolilineasCoords& set, const std::function<void()>& change, bool chained) {
    const int former = UndoOf(set).LastEdit();
    Keep(set, chained, [&](TUndoEditLineas& own, bool) { own.KeepLayers(set, change); });
    // True if a step was pushed for the layers. AddFeatures then chains its features to that step,
    // so that one undo takes back both.
    return UndoOf(set).LastEdit() != former;
}

void LineEditor::RememberPlace(TCjtoPolilineasCoords& set, TPolilineaCoords& feature) {
    Keep(set, false, [&](TUndoEditLineas& own, bool) { own.KeepPlace(set, feature); });
}

bool LineEditor::CanRedo() {
    return EditsTrack() ? view_.Tool<TEditTrack>().CanRedo() : UndoOf(*lines).CanRedo();
}

void LineEditor::RedoStep() {
    if (EditsTrack()) return view_.Tool<TEditTrack>().Redo();
    const CompleteEdit complete(view_.Datos().undo, *lines);
    if (!UndoOf(*lines).Redo(*lines)) return;
    // What was redone must be undoable again, so it gets a new step. It is made after Redo,
    // because its constructor reads the number of the last edit.
    auto step = std::make_unique<FeatureUndo>(*this, *lines);
    if (view_.Datos().undo.Empila_UndoV(step.get())) static_cast<void>(step.release());
    Changed();
}

void LineEditor::RememberCurrentLine() {
    // A track isn't kept here: its changes are handed to TEditTrack by Changed.
    if (TPolilineaCoords* line = lines->Selected(); line && !EditsTrack())
        Remember(*lines, *line, false, false, false);
}

bool LineEditor::EditsTrack() const { return view_.Estado() == VIEW_EditingTrack; }

void LineEditor::Changed() {
    if (EditsTrack()) return view_.Tool<TEditTrack>().Commit();
    view_.Modificado_Objetos(false, nullptr);
}

void LineEditor::SelectCurrent() {
    if (EditsTrack())
        view_.SetObjetoSeleccionado(view_.Tool<TEditTrack>().Track(),
                                    view_.Tool<TEditTrack>().SelectedPoint(), true);
    else
        view_.SetObjetoSeleccionado(lines->Selected(), -1, true);
}

// ---- What lies under the mouse

bool LineEditor::GroundAt(const TPointIG& p, TPuntoCoord& place) {
    if (!view_.GetCoordsPantallaSuperf(p, place)) return false;
    // An unknown height is no failure: the place is still good, with kNoGround as its altitude.
    // False means only that the pixel shows no place.
    place.alt = view_.Datos().Altura_Suelo(place, true, kNoGround);
    return true;
}

// Instead of the ground that its symbol hides.
void LineEditor::TakeWaypointAt(const TPointIG& p, TPuntoCoord& place) {
    float distance = -1;
    TBaliza* const waypoint = view_.Datos().Localiza_Baliza(p, place, distance, view_.idc);
    // The place stays as it was unless the waypoint's symbol really covers the pixel; being the
    // nearest isn't enough.
    if (!waypoint || !SymbolCovers(view_.idc, *waypoint, p)) return;
    place = waypoint->Coord;
    place.alt = view_.Datos().Altura_Suelo(place, true, kNoGround);
}

bool LineEditor::LiesOnSelectedPoint(const TPointIG& p) const {
    constexpr int kMark = 4;  // pixels; half of what is painted there
    TPointIG mark;
    const TPolilineaCoords* const line = lines ? lines->Selected() : nullptr;
    // With the mark at (100, 50), pixels from 96 to 104 across and 46 to 54 down count as a hit.
    // The point is tested to exist, since the selection may be empty.
    return line && line->puntos.Existe(lines->punto_ini_sel) &&
           view_.idc.cvar(line->ShownVertex(lines->punto_ini_sel), mark) && std::abs(p.x - mark.x) <= kMark &&
           std::abs(p.y - mark.y) <= kMark;
}

// Another point of the line may lie below the mark of the selected one, as on the way back.
LineEditor::Located LineEditor::Localiza_Polilinea_Edits(const TPointIG& p, bool orAreaAround) {
    TPuntoCoord place;
    if (!lines || !view_.GetCoordsPantallaSuperf(p, place)) return {};
    if (LiesOnSelectedPoint(p)) return {lines->linea_sel, lines->punto_ini_sel};
    TDatosBuscarPunto search = SearchIn(view_.idc);
    // The area around counts only in Plain mode; in the others a click there has to reach the
    // ground, to add a point for example.
    search.marca1 = orAreaAround && mode == Plain;
    lines->Localiza_Polilinea(place, search, kUsersTolerance, float(view_.idc.EscalaMpix()));
    return {search.idx_poli, search.idx_punto, search.idx_segmento};
}

// The nearest one, for a line of a map. Between its points it is caught only by a click right on it: a path
// may run beside it.
LineEditor::Located LineEditor::RoadAt(const TPointIG& p) {
    constexpr float kShareBetweenPoints = 0.33f;
    const TPolilineaCoords* const line = lines->Selected();
    TPuntoCoord place;
    if (EditsTrack() || !line || line->tipo != POLIL__LINEA || !view_.GetCoordsPantallaSuperf(p, place))
        return {};
    const float scale = float(view_.idc.EscalaMpix());
    // With a tolerance of 10 pixels and a scale of 2 metres per pixel, roads are caught up to 20
    // metres away, but between their points only up to 0.33 * 10 * 2 = 6.6 metres.
    float reach = Config->PickTolerancePixels * scale;
    Located nearest;
    ShownFilter filter(*lines, scale);
    for (TPolilineaCoords* road : lines->lineas.Touching(BoxAround(place, reach))) {
        TDatosBuscarPunto search = SearchIn(view_.idc);
        search.flags |= TDatosBuscarPunto::WantPosition;
        search.dist_max = reach;
        // Passed over are the current line itself, areas and points, what the map doesn't show at
        // this scale, and layers without a road class.
        if (road == line || road->tipo != POLIL__LINEA || !filter.Shows(*road) || !road->capa ||
            !road->capa->clase_ruta || !road->Localiza_Punto_Polilinea(place, search))
            continue;
        const float distance = float(Distancia(place, search.punto));
        if (search.idx_punto < 0 && distance > kShareBetweenPoints * Config->PickTolerancePixels * scale)
            continue;
        // The reach shrinks to the best hit so far, so a later road is caught only if it is no
        // farther. This must come after the test above, or a rejected road would shut out a good
        // one.
        reach = distance;
        nearest = {lines->lineas.Busca_Numero(road), search.idx_punto, search.idx_segmento, search.punto};
    }
    return nearest;
}

// Roads are joined only where both have a point, so a road that was caught between its points gets one there.
int LineEditor::CaughtPoint(const Located& caught) {
    // Without a line, or with a point already caught, nothing has to be changed and the number is
    // passed on.
    if (caught.line < 0 || caught.point >= 0) return caught.point;
    TPolilineaCoords& road = (*lines)[caught.line];
    // Chained, because callers have remembered the current line just before; one undo then takes
    // back the new point of the road together with the line's change. It has to precede the
    // insertion, to keep the road as it was.
    Remember(*lines, road, false, false, true);
    road.InsertVertices(caught.segment + 1, {&caught.place, 1});
    road.TeModifique();
    // A hit on segment 3, between points 3 and 4, puts the new point at number 4.
    return caught.segment + 1;
}

// What the current line may be snapped to.
LineEditor::Located LineEditor::Magnet(const TPointIG& p) {
    if (!Config->Polilines.Magnet_EditPoliline) return {};
    // Roads come first and may be caught anywhere along them; other lines count only at one of
    // their points and if the set allows the two to meet.
    if (const Located road = RoadAt(p); road.line >= 0) return road;
    const Located found = Localiza_Polilinea_Edits(p);
    const TPolilineaCoords* const line = lines->Selected();
    const bool fits = found.line >= 0 && found.point >= 0 && line &&
                      lines->Lineas_Interseccionables(lines->linea_sel, found.line);
    // The point from which the line goes on, or which is dragged.
    const bool isOwn = fits && found.line == lines->linea_sel &&
                       found.point == std::min(lines->punto_ini_sel, line->puntos.Numero() - 1);
    return fits && !isOwn ? found : Located();
}

// ---- Selecting

bool LineEditor::Selecciona_Polilinea_Click(const TPointIG& p, bool deselect, bool add) {
    const Located found = Localiza_Polilinea_Edits(p, add);
    if (found.line < 0) {
        // A track goes on where it was.
        if (deselect && (!EditsTrack() || mode == Freehand)) Relieve_Deselecciona();
        return false;
    }
    if (add && !EditsTrack()) {
        view_.ToggleSelected((*lines)[found.line], -1);
        return true;
    }
    const bool onMarkedRange = found.line == lines->linea_sel && lines->punto_fin_sel > 0;
    // Selecting anew would destroy the marked range.
    if (deselect && mode != Freehand && onMarkedRange) return true;  // the context menu acts on it
    Edita_Polilinea(found.line, found.point);
    // Only a point can be dragged; a hit between two points selects the line and grabs nothing.
    pointGrabbed = found.point >= 0;
    // The selection has gone through the view in the meantime, so `lines` is tested once more.
    if (lines) lines->punto_arrastre = found.point;
    return true;
}

void LineEditor::Edita_Polilinea(int line, int point) {
    if (!lines) return;
    lines->Set_Modo_Edit_Polilinea(line, point, view_.idc);
    SelectCurrent();
    view_.Repaint();
}

void LineEditor::SelectInRectangle(const TRectIG& pixels) {
    if (EditsTrack()) view_.Tool<TEditTrack>().ReachAll();
    lines->Set_Modo_Edit_Polilinea_Rect(pixels, view_.idc);
    if (lines->Selected()) SelectCurrent();
    view_.Repaint();
}

void LineEditor::Relieve_Deselecciona() {
    if (!lines) return;
    if (HasSelection()) view_.Invalidate(nullptr);
    lines->DeseleccionaLinea(view_.idc);
    // Only the set's own selection is cleared for a track; the track stays selected in the view.
    if (EditsTrack()) return;
    view_.Datos().selection.elems.Vacia();
    view_.SetObjetoSeleccionado(nullptr, -1, true);
}

void LineEditor::MakeCurrent(const TElementoGPS& line) {
    // The set is told directly and not through SelectCurrent, so the view's selection isn't
    // changed again. Nothing happens if the line is already current, which spares its selected
    // point.
    if (const int index = lines->Busca_Polilinea(&line); index >= 0 && index != lines->linea_sel)
        lines->Set_Modo_Edit_Polilinea(index, -1, view_.idc);
}

bool LineEditor::Holds(const TElementoGPS& e) const { return &e == lines || lines->Busca_Elemento_GPS(e); }
bool LineEditor::HasSelection() const { return lines && lines->linea_sel >= 0; }
bool LineEditor::HasSelectionOf(const TElementoGPS* e) const {
    if (!e || !HasSelection()) return false;
    return EditsTrack() ? e == view_.Tool<TEditTrack>().Track() : e == lines->Selected();
}
const TElementoGPS* LineEditor::AsElement() const { return lines; }

bool LineEditor::RemoveLine(TElementoGPS& line, bool join) {
    // The caller must pass a feature; the cast doesn't check it.
    auto& feature = static_cast<TPolilineaCoords&>(line);
    TCjtoPolilineasCoords* const set = feature.OwnerSet();
    if (!set) return false;
    RemoveLines(*set, std::array{&feature}, join);
    return true;
}

// An open file is written once, and its table put in order once.
void LineEditor::RemoveLines(TCjtoPolilineasCoords& set, std::span<TPolilineaCoords* const> features,
                             bool join) {
    const CompleteEdit complete(view_.Datos().undo, set);
    {
        const OneWrite together(set);
        std::vector<int> places;
        for (TPolilineaCoords* feature : features) {
            // Three things must happen before any feature is removed: references to it are
            // cancelled, undo gets its copy, and its number is noted. The first copy is chained
            // only if the caller wants it, the others always.
            view_.Cancela_Referencias_A(feature, true);
            Remember(set, *feature, true, false, std::exchange(join, true));
            places.push_back(set.lineas.Busca_Numero(feature));
        }
        // Gaps keep the noted numbers valid: if 2 were removed at once, the feature noted as 5
        // would have moved to 4. CloseGaps puts the table in order when all are out.
        for (const int place : places) set.RemoveLeavingGap(place);
        set.CloseGaps();
    }
    set.FeatureChanged();
    view_.Modificado_Objetos(false, nullptr);
}

// ---- Presses and moves

bool LineEditor::Press(const TPointIG& p) {
    IDC_VarnoGPS& camera = view_.idc;
    if (EditsTrack()) view_.Tool<TEditTrack>().Refresh();
    if (!lines) return false;
    const TPolilineaCoords* const current = lines->Selected();
    if (camera.default_mode != TZoomScrolls::NONE && camera.default_mode != TZoomScrolls::PAN) return false;
    // The modes left out here, such as Appending and Erasing, do their work when the button is
    // released.
    if (current && mode != Plain && mode != Inserting && mode != Freehand) return false;
    if (EditsTrack()) view_.Tool<TEditTrack>().Reach(p, mode == Freehand);

    // A stroke that changes a polygon may begin anywhere, also away from its edge, so a miss must
    // neither deselect the polygon nor stop the drawing.
    const bool patches = mode == Freehand && current && current->tipo == POLIL__POLIGONO;
    bool consumed = Selecciona_Polilinea_Click(p, mode == Freehand && !patches, false);
    // A set whose single line has no points yet can't be hit, so that line is taken without a hit.
    if (!consumed && lines->Numero() == 1 && !(*lines)[0].puntos.Numero()) {
        lines->linea_sel = 0;
        consumed = true;
    }
    if (consumed || patches) view_.Anula_ZoomPan();
    if (mode == Freehand && (consumed || patches)) {
        drawing_ = true;
        drawn_.clear();
        AddDrawnPoint(p);
    }
    return consumed || patches;
}

void LineEditor::ShiftPress(const TPointIG& p) {
    if (EditsTrack()) view_.Tool<TEditTrack>().Reach(p, true);
    if (mode != Plain && mode != Inserting && mode != Freehand) return;
    // On the current line Shift marks a range of points, when it is released.
    if (Localiza_Polilinea_Edits(p, true).line != lines->linea_sel)
        Selecciona_Polilinea_Click(p, false, true);
}

bool LineEditor::ForbidsPanning() const {
    return drawing_ || pointGrabbed || (HasSelection() && (mode == Appending || mode == Inserting));
}

void LineEditor::AddDrawnPoint(const TPointIG& p) {
    TPuntoCoord place;
    // Across and down are pixels and only the third value is a height, so a stroke is valid only
    // while the camera stands still; ForbidsPanning sees to that as long as `drawing_` is set.
    drawn_.emplace_back(p.x, p.y, GroundAt(p, place) ? place.alt : kNoGround);
    view_.Repaint();
}

void LineEditor::Move(const TPointIG& p, bool held) {
    if (drawing_) {
        // Press has put in the first point, so there is always a last one to measure from. At 30
        // pixels nothing is added yet, at 31 it is.
        if (DistanciaTx(p, TPointIG(int(drawn_.back().x), int(drawn_.back().y))) > kFreehandStep)
            AddDrawnPoint(p);
        return;
    }
    // The button may have been released where no release was noticed.
    if (!held) pointGrabbed = false;
    if (mode == AlongRoads) view_.Tool<RoadFollower>().MouseOver(p);
    if (!FollowsMouse()) return;
    // Kept for PintaMouseMove, which paints the snapping without searching again.
    located_ = Magnet(p);
    if (TPuntoCoord place; mode == Inserting && !pointGrabbed && view_.GetCoordsPantallaSuperf(p, place)) {
        int segment = -1, vertex = -1;
        const bool found = lines->Selected()->Localiza_Segmento_Polilinea(
            place, segment, vertex, 0, static_cast<unsigned short>(view_.idc.hProyeccion()));
        // A segment is preferred: segment 3 gives 3. Without one, vertex 7 gives 7, while vertex 0
        // gives -1, as no segment leads up to it.
        lines->segmento_ins = found && segment >= 0 ? segment : found && vertex > 0 ? vertex : -1;
    }
    view_.Repaint();
}

bool LineEditor::FollowsMouse() {
    // `lines` must be set; only the selected line may be missing.
    return lines->Selected() &&
           (mode == Appending || mode == Inserting || pointGrabbed || view_.Tool<ViewMouse>().ctrlHeld);
}

// ---- Releases

int LineEditor::PreguntaModoUnionPoligonos() {
    VectorS<DString> operations;  // as PolygonOperation
    const auto& texts = PtrIdiomaDef->Mapas;
    // "Add it to the polygon", "Cut it out of the polygon", "Keep what both share"
    for (const char* text : {texts[20808], texts[20809], texts[20810]}) operations.Anyade(text);
    // The number of the chosen text is used as the operation, so the texts must stay in the order
    // of the enumeration. Cancelling answers -1, which is no such number.
    int chosen = POLY_Union;
    // "What do you want to do with the drawn area?"
    return TForm_Pregunta_Radios().Ejecuta(operations, chosen, PtrIdiomaDef->ProgramName(),
                                           PtrIdiomaDef->Mapas[20811])
               ? chosen
               : kCancelled;
}

bool LineEditor::Release(const TPointIG& p) {
    // A short click is offered to the road follower before anything else; if it takes it, the
    // stroke isn't looked at.
    if (DistanciaTx(p, view_.Tool<ViewMouse>().press) <= kShortestDrag &&
        view_.Tool<RoadFollower>().Click(p)) {
        view_.Anula_ZoomPan();
        return true;
    }
    if (!drawing_) return false;
    // A stroke of a single point is dropped without a question, but the release still counts as
    // used.
    if (const TPolilineaCoords* line = lines->Selected(); line && drawn_.size() > 1) {
        // "Make the drawn stroke part of the line?"
        const int operation = line->tipo == POLIL__POLIGONO        ? PreguntaModoUnionPoligonos()
                              : AskYesNo(PtrIdiomaDef->Mapas[133]) ? int(POLY_Union)
                                                                   : kCancelled;
        // The editing may have ended while the question was open, which leaves `lines` null.
        if (operation == kCancelled || !lines) {
            mode = Plain;
            view_.Actu_Checks_Global();
        } else {
            VectorP<vector3D> stroke(10, 100, false);
            // The addresses of the points in `drawn_` are handed over, so that must not be changed
            // or cleared before the stroke is taken in.
            for (vector3D& point : drawn_) stroke.Anyade(&point);
            const CompleteEdit complete(view_.Datos().undo, *lines);
            RememberCurrentLine();
            if (EditsTrack() && lines->punto_ini_sel >= 0) view_.Tool<TEditTrack>().Reach(p, true);
            lines->Incluye_Polilinea_Dragada(stroke, view_.idc, p, operation);
            Changed();
        }
    }
    drawing_ = false;
    drawn_.clear();
    view_.Repaint();
    return true;
}

void LineEditor::MoveGrabbed(const TPointIG& p, const Located& target) {
    const CompleteEdit complete(view_.Datos().undo, *lines);
    // Must come before CaughtPoint, which chains its own copy to this one.
    RememberCurrentLine();
    if (!lines->Click_Mover_Linea(p, target.line, CaughtPoint(target), view_.idc,
                                  view_.Estado() != VIEW_EditingTrack))
        return;
    if (TPolilineaCoords* line = lines->Selected()) {
        // The moved points get the height of the ground. With start 3 and no end that is point 3
        // alone; with start 3 and end 6 it is 3 to 6, cut off at the last point of the line.
        const int last =
            std::min(std::max(lines->punto_ini_sel, lines->punto_fin_sel), line->puntos.Numero() - 1);
        for (int i = std::max(lines->punto_ini_sel, 0); i <= last; i++)
            if (const float ground = view_.Datos().Altura_Suelo(line->puntos[i], true, kNoGround);
                ground > kNoGround)
                line->puntos[i].alt = ground;
    }
    Changed();
}

void LineEditor::Click(const TPointIG& p, bool grabbed, int tool) {
    TPuntoCoord place;
    if (!GroundAt(p, place)) return;
    // More than 10 pixels from the press make it a move of the grabbed point; anything less goes
    // on below as a click.
    if (grabbed && DistanciaTx(p, view_.Tool<ViewMouse>().press) > kShortestDrag)
        return MoveGrabbed(p, Magnet(p));
    const Located found = Localiza_Polilinea_Edits(p, true);
    if (found.line >= 0 && mode == Plain) return Edita_Polilinea(found.line, found.point);

    if (mode == Erasing && found.line >= 0) {
        Edita_Polilinea(found.line, found.point);
        // The command deletes the selected point, so the point is selected first. A click between
        // two points only selects the line.
        if (found.point >= 0) view_.Ejecuta_Comanda(CMD_DeletePoint);
    } else if (HasRange(*lines) || (mode == Plain && !EditsTrack())) {
        if (tool != TZoomScrolls::SELECT) Relieve_Deselecciona();
    } else if (mode == Appending) {
        CtrlRelease(p);
    } else if (mode == Inserting && lines->Selected() && !grabbed) {
        const Located snap = Magnet(p);
        const CompleteEdit complete(view_.Datos().undo, *lines);
        RememberCurrentLine();
        // CaughtPoint may first have to insert the point in the road; the place is then read from
        // the road, so both lines meet exactly.
        if (snap.line >= 0) place = (*lines)[snap.line].puntos[CaughtPoint(snap)];
        if (lines->Click_Crecer_Linea_Insert(place, lines->linea_sel, view_.idc, true)) Changed();
    }
}

void LineEditor::CtrlRelease(const TPointIG& p) {
    if (EditsTrack()) view_.Tool<TEditTrack>().Refresh();
    if (!lines) return;
    TPolilineaCoords* const line = lines->Selected();
    TPuntoCoord place;
    if (!line || !GroundAt(p, place)) return;
    const CompleteEdit complete(view_.Datos().undo, *lines);
    // A point feature can't grow, so a click makes another one with the same properties.
    if (line->tipo == POLIL__PUNTO && line->puntos.Numero() == 1) return AddPointLike(*line, place);
    RememberCurrentLine();
    if (mode == AlongRoads) {
        // The route then ends at the waypoint itself and not at the ground behind its symbol.
        TakeWaypointAt(p, place);
        return view_.Tool<RoadFollower>().Navega_TrackEdit_Hasta(place);
    }
    const Located snap = Magnet(p);
    const bool isPoint = line->tipo == POLIL__PUNTO;
    if (!lines->Click_Crecer_Linea(place, snap.line, CaughtPoint(snap), view_.idc, true)) return;
    view_.Tool<CameraGlide>().KeepInView(place);
    // It had no single point before, or it would have been copied above. Now that it has its
    // place, no more clicks are to be added to it.
    if (isPoint) {
        mode = Plain;
        view_.Anula_ZoomPan();
    }
    Changed();
}

void LineEditor::AddPointLike(const TPolilineaCoords& model, const TPuntoCoord& place) {
    auto* const added = new TPolilineaCoords(model);
    added->SetVertices({&place, 1});
    added->Crea_Rects();
    lines->Anyade(*added);
    added->TeModifique();
    // Marked as added, so that undo takes the feature out again; it is remembered only once it
    // lies in the set.
    Remember(*lines, *added, false, true, false);
    view_.SetObjetoSeleccionado(added, -1, true);
    Changed();
}

void LineEditor::ShiftRelease(const TPointIG& p) {
    const Located found = Localiza_Polilinea_Edits(p, true);
    if (found.line < 0) return Relieve_Deselecciona();
    // A range runs from point to point, so a hit between two points leaves it as it is.
    if (found.point < 0) return;
    lines->Set_Modo_Edit_Polilinea_Shift(found.line, found.point, view_.idc);
    view_.Repaint();
}

// ---- Painting

void LineEditor::PaintSelections() {
    if (EditsTrack()) view_.Tool<TEditTrack>().Refresh();
    if (!lines) return;
    const bool ofMap = view_.Estado() == VIEW_EditingVectorMap, ofFrames = !EditsTrack() && !ofMap;
    std::optional<MapNames> none;  // tracks and frames lie over the names of the maps
    // It has to last until the selections are painted, which is why it is declared outside the
    // condition.
    if (!ofMap) none.emplace(view_.idc);
    lines->Pinta__Sels(view_.idc, ofFrames ? PAINT_Editing3D : PAINT_Editing);
}

void LineEditor::PintaMouseMove(const TPointIG& mouse) {
    IDC_VarnoGPS& dc = view_.idc;
    if (!drawing_) {
        if (FollowsMouse() && view_.Tool<ViewMouse>().inside)
            lines->Pinta_Nivel_Over(dc, mouse, true, located_.line, located_.point, pointGrabbed);
        return;
    }
    const TPolilineaCoords* const line = lines->Selected();
    std::vector<TPointIG> stroke;
    for (const vector3D& point : drawn_) stroke.emplace_back(int(point.x), int(point.y));
    // A polygon is shown closed from three points on: a stroke of 3 is painted with 4, the last
    // being the first again.
    if (line && line->tipo == POLIL__POLIGONO && stroke.size() > 2) stroke.push_back(stroke.front());
    const bool coloured = line && line->attr_lines && TAttrLines::IsSet(line->attr_lines->color);
    dc.SetPen(NightInk(dc, coloured ? line->attr_lines->color : TColoresIG::Black), 2);
    dc.Polyline(stroke.data(), int(stroke.size()));
}

bool LineEditor::Hint(DString& text) {
    const Located found = Localiza_Polilinea_Edits(view_.Tool<ViewMouse>().mouse);
    return found.line >= 0 && (*lines)[found.line].Str_Hint(text);
}
