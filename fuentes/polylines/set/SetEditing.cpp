/*
 * Carries out the editing of one selected feature: choosing its vertices, drawing the preview
 * under the mouse, moving and adding vertices, cutting it in two and changing its place in the
 * painting order. The methods share `linea_sel`, the vertices from `punto_ini_sel` to
 * `punto_fin_sel`, the segment `segmento_ins` and the held vertex `punto_arrastre`; -1 means none.
 * Pinta_Nivel_Over settles the held vertex while nothing is dragged, and Click_Mover_Linea later
 * measures the way of the mouse from it, so the preview has to run before the move.
 */
#include "canvas/IDCcoord.h"
#include "geo/projections/DateLine.h"
#include "polylines/feature/ClosedAreas.h"
#include "polylines/layers/LayerOfNewFeatures.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

void Repaint(IDCcoord& dc) { dc.Invalidate(&InvTodo); }

const TPuntoCoord* VertexOf(const TCjtoPolilineasCoords& set, int line, int vertex) {
    return set.lineas.Existe(line) && set[line].puntos.Existe(vertex) ? &set[line].puntos[vertex] : nullptr;
}

// The vertex after which the next one goes; -1: before the first.
int InsertionPlace(const TCjtoPolilineasCoords& set) {
    // A chosen segment wins over a vertex: segment 2 puts the next vertex between 2 and 3. Vertex
    // 4 gives 4, but vertex 0 gives -1, so that a line can grow backwards from its start.
    return set.segmento_ins >= 0 ? set.segmento_ins : set.punto_ini_sel == 0 ? -1 : set.punto_ini_sel;
}

// From the vertex `before` over the following ones up to `last`, moved by `offset`, to the next that stays.
// `mouse`, when given, lies on the way.
void PaintRubberBand(const TPolilineaCoords& feature, int before, int last, TPointIG offset,
                     const TPointIG* mouse, IDCcoord& dc) {
    const int count = feature.puntos.Numero();
    const bool closed = feature.IsClosedKind() && count > 1;
    std::vector<TPointIG> band;
    const auto add = [&](int vertex, TPointIG moved) {
        if (TPointIG p; feature.puntos.Existe(vertex) && dc.cvar(feature.puntos[vertex], p))
            band.push_back(p + moved);
    };
    // A closed feature has its neighbours round the corner: in a triangle with vertex 2 moving,
    // the band runs from 1 over the moved 2 to 0, and with vertex 0 moving it starts at 2.
    add(before < 0 && closed ? count - 1 : before, {});
    for (int i = before + 1; i <= last; i++) add(i, offset);
    if (mouse) band.push_back(*mouse);
    add(closed && last + 1 == count ? 0 : last + 1, {});
    dc.SetPen(TColoresIG::Black);
    dc.Polyline(band.data(), int(band.size()));
}

}  // namespace

// ---- The selection

TPolilineaCoords* TCjtoPolilineasCoords::Selected() {
    return lineas.Existe(linea_sel) ? &lineas[linea_sel] : nullptr;
}

void TCjtoPolilineasCoords::ResetEditing() {
    linea_sel = segmento_ins = punto_ini_sel = punto_fin_sel = punto_ancla = -1;
}

void TCjtoPolilineasCoords::Nueva_Linea(const TPuntoCoord& p, bool withPoint, IDCcoord& dc, double altitude,
                                        ETipoPolil kind) {
    auto feature = std::make_unique<TPolilineaCoords>();
    feature->tipo = kind;
    feature->capa_id = LayerOfNewFeatures(capas);
    if (withPoint) (feature->puntos.Anyade() = p).alt = float(altitude);
    if (kind == POLIL__NIVEL) feature->Act_AttrLines().altura = float(altitude);
    // This has to come before the new selection, which it would wipe out.
    ResetEditing();
    linea_sel = Anyade(*feature.release());
    // With 0 selected, Click_Crecer_Linea puts the next vertex at 0 in an empty feature and at 1
    // behind a single point.
    punto_ini_sel = 0;
    Selected()->TeModifique();
    Repaint(dc);
}

void TCjtoPolilineasCoords::DeseleccionaLinea(IDCcoord& dc) {
    if (linea_sel >= 0) Repaint(dc);
    ResetEditing();
}

void TCjtoPolilineasCoords::DeseleccionaPunto(IDCcoord& dc) { Set_Modo_Edit_Polilinea(linea_sel, -1, dc); }

void TCjtoPolilineasCoords::Set_Modo_Edit_Polilinea(int line, int vertex, IDCcoord& dc) {
    ResetEditing();
    linea_sel = line;
    punto_ini_sel = punto_ancla = vertex;
    Repaint(dc);
}

void TCjtoPolilineasCoords::Set_Modo_Edit_Polilinea_Shift(int line, int vertex, IDCcoord& dc) {
    if (line != linea_sel || punto_ancla < 0) return Set_Modo_Edit_Polilinea(line, vertex, dc);
    // The anchor stays where the plain click put it: with anchor 5, vertex 2 selects 2 to 5, and
    // vertex 8 after that selects 5 to 8.
    punto_ini_sel = std::min(punto_ancla, vertex);
    punto_fin_sel = std::max(punto_ancla, vertex);
    segmento_ins = -1;
    Repaint(dc);
}

void TCjtoPolilineasCoords::Set_Modo_Edit_Polilinea_Rect(const TRectIG& r, IDCcoord& dc) {
    int line = linea_sel, first, last;
    if (Selected())
        Selected()->Busca_Estremos_Puntos_Rect(r, first, last, dc);
    else
        Localiza_Polilinea_Rect(r, line, first, last, dc);
    if (line < 0) return;
    // This clears the anchor too, so a click with Shift after a rectangle begins a new selection
    // instead of extending this one.
    ResetEditing();
    linea_sel = line;
    punto_ini_sel = first;
    punto_fin_sel = last;
    Repaint(dc);
}

// ---- The mouse

void TCjtoPolilineasCoords::Pinta_Nivel_Over(IDCcoord& dc, const TPointIG& mouse, bool show, int line,
                                             int vertex, bool dragging) {
    dc.Borra_Over1();
    const TPolilineaCoords* feature = Selected();
    if (!feature) return;
    const auto existing = [&](int i) { return feature->puntos.Existe(i) ? i : -1; };
    const bool single = feature->puntos.Numero() == 1;
    // The selection may name a vertex that is no longer there; it becomes -1 before anything is
    // drawn from it.
    punto_ini_sel = existing(punto_ini_sel);
    const int reference = existing(dragging && !single ? punto_ini_sel : InsertionPlace(*this));

    dc.Init_Over1();
    if (feature->puntos.Numero() && (show || single || dragging)) {
        TPointIG held;
        // A vertex that has no place on the screen can't be dragged, and the preview falls back to
        // the one for adding.
        dragging = dragging && !single && existing(punto_arrastre) >= 0 &&
                   dc.cvar(feature->puntos[punto_arrastre], held);
        // While nothing is dragged the held vertex follows the selection, so a drag that begins
        // now starts from there. During a drag it must not change, for the offset is measured from
        // it.
        if (!dragging) punto_arrastre = std::max(reference, 0);
        // Dragging the range 3 to 6 draws 2, the moved 3 to 6, and 7. Without a range the last
        // vertex is the reference itself.
        const int last =
            punto_fin_sel < 1 ? reference : std::min(punto_fin_sel, feature->puntos.Numero() - 1);
        if (dragging)
            PaintRubberBand(*feature, std::max(reference - 1, -1), last, mouse - held, nullptr, dc);
        else
            PaintRubberBand(*feature, reference, last, {}, &mouse, dc);
    }
    if (TPointIG p; VertexOf(*this, line, vertex) && dc.cvar(*VertexOf(*this, line, vertex), p)) {
        dc.SetPen(TColoresIG::Black);
        // Two frames, one pixel apart, make a thicker one.
        for (const int half : {4, 5})
            dc.Rectangle_Vacio(TRectIG(p.x - half, p.y - half, p.x + half, p.y + half));
    }
    dc.Fin_Over1();
}

bool TCjtoPolilineasCoords::Click_Mover_Linea(const TPointIG& mouse, int line, int vertex, IDCcoord& dc,
                                              bool snapToItself) {
    dc.Borra_Over1();
    TPolilineaCoords* feature = Selected();
    if (!feature || !feature->puntos.Existe(punto_ini_sel)) return false;
    const std::span<TPuntoCoord> vertices = feature->Vertices();
    // Without a range `punto_fin_sel` is -1, and the clamp makes it the first vertex: a selected 3
    // moves 3 alone.
    const int first = punto_ini_sel, last = std::clamp(punto_fin_sel, first, int(vertices.size()) - 1);

    // Vertices that Complex_Punto_Doble reports go through Desplaza_a, one at a time and with a
    // twin. The whole range is looked through before anything moves, so a refusal leaves the
    // feature untouched.
    for (int i = first, twin; i <= last; i++) {
        if (!feature->Complex_Punto_Doble(i, twin)) continue;
        TPuntoCoord place;
        if (first != last || twin < 0 || !dc.cvar_inv(mouse, place)) return false;
        place = WithinHalfTurn(place);
        place.alt = vertices[i].alt;
        feature->Desplaza_a(place, i, DESPL_Normal);
        dc.Invalidate(nullptr);
        return true;
    }

    TPointIG held;
    if (!feature->puntos.Existe(punto_arrastre) || !dc.cvar(vertices[punto_arrastre], held)) return false;
    // One vertex can snap to another, but a range can't, since all of it would fall on the same
    // place. Without a target the vertices move by the way of the mouse in pixels.
    const TPuntoCoord* target =
        first == last && (snapToItself || line != linea_sel) ? VertexOf(*this, line, vertex) : nullptr;
    // Asked before the move, which may part the two ends. Afterwards the moved end is copied to
    // the other: vertex 0 to the last, or the last to vertex 0.
    const bool closed = IsClosedArea(*feature);
    for (TPuntoCoord& p : vertices.subspan(first, last - first + 1)) {
        TPointIG pixel;
        if (TPuntoCoord place; target) {
            p.Set_xy_i({target->lon, target->lat});
            p.SetAux(target->Aux());
        } else if (dc.cvar(p, pixel) && dc.cvar_inv_superf(pixel + (mouse - held), place)) {
            place = WithinHalfTurn(place);
            p.Set_xy_i({place.lon, place.lat});
        }
    }
    if (closed && !first)
        vertices.back() = vertices.front();
    else if (closed && last == int(vertices.size()) - 1)
        vertices.front() = vertices.back();
    feature->TeModifique();
    dc.Invalidate(nullptr);
    return true;
}

bool TCjtoPolilineasCoords::Click_Crecer_Linea(const TPuntoCoord& p, int line, int vertex, IDCcoord& dc,
                                               bool snapToItself) {
    constexpr float kNoAltitudeBelow = -999;
    dc.Borra_Over1();
    TPolilineaCoords* feature = Selected();
    if (!feature || InsertionPlace(*this) < -1) return false;
    const int count = feature->puntos.Numero();
    if (count && feature->tipo == POLIL__PUNTO) return false;
    // The new vertex goes behind `after`. Of 5 vertices, a selected 4 gives 4 and the new one
    // becomes number 5; a selected 0 gives -1 and it becomes number 0. A single vertex is always
    // followed, not preceded.
    const int after =
        count == 1 || punto_ini_sel >= count ? count - 1 : std::min(InsertionPlace(*this), count - 1);

    TPuntoCoord added = p;
    if (line == linea_sel) {
        // On its own line a click closes it from one end to the other. From the last vertex, a
        // click that hit no vertex (-1) also goes to vertex 0.
        const bool closesAtStart = after == -1 && vertex == count - 1,
                   closesAtEnd = after == count - 1 && vertex < 1;
        const TPuntoCoord* target = VertexOf(*this, line, closesAtEnd ? 0 : vertex);
        if (!target || !(closesAtStart || closesAtEnd || snapToItself)) return false;
        added = *target;
        added.SetAux(TPuntoCoord().Aux());
    } else {
        if (const TPuntoCoord* target = VertexOf(*this, line, vertex)) added = *target;
        // A vertex that snaps to another feature takes its place but not its altitude. A free one
        // keeps its own unless that is below the limit.
        if (line >= 0 || added.alt < kNoAltitudeBelow) added.alt = float(feature->Altura_Defecto());
    }
    feature->InsertVertices(after + 1, {&added, 1});
    // The new vertex is selected, so the next click goes on from it: behind it, or before it when
    // it became number 0.
    punto_ini_sel = after + 1;
    segmento_ins = -1;
    feature->TeModifique();
    dc.Invalidate(nullptr);
    return true;
}

bool TCjtoPolilineasCoords::Click_Crecer_Linea_Insert(const TPuntoCoord& p, int line, IDCcoord& dc,
                                                      bool snapToItself) {
    int segment, vertex;
    if (!lineas.Existe(line) || !lineas[line].Localiza_Segmento_Polilinea(
                                    p, segment, vertex, 0, static_cast<unsigned short>(dc.hProyeccion())))
        return false;
    ResetEditing();
    linea_sel = line;
    segmento_ins = segment;
    punto_ini_sel = vertex;
    // With -1 for line and vertex the point is taken where it lies, without snapping. The segment
    // set above decides where it goes.
    return Click_Crecer_Linea(p, -1, -1, dc, snapToItself);
}

void TCjtoPolilineasCoords::Incluye_Polilinea_Dragada(VectorP<vector3D>& stroke, IDCcoord& dc,
                                                      const TPointIG& end, int operation) {
    TPolilineaCoords* feature = Selected();
    if (feature)
        feature->Incluye_Polilinea_Dragada(stroke, dc, feature->puntos.Numero() ? punto_ini_sel : -1, end,
                                           operation);
}

// ---- Structure

int TCjtoPolilineasCoords::Split(int line, int from, int to) {
    if (!VertexOf(*this, line, from) || to >= lineas[line].puntos.Numero()) return -1;
    TPolilineaCoords& whole = lineas[line];
    auto* piece = new TPolilineaCoords;
    piece->capa_id = whole.capa_id;
    piece->UseProjection(whole.proy_puntos);
    const int position = Anyade(*piece);  // first, for its row takes the other's values
    whole.Separate_Por(from, *piece, to);
    whole.TeModifique();
    piece->TeModifique();
    return position;
}

int TCjtoPolilineasCoords::Parte_Linea(int line, int vertex) { return Split(line, vertex, -1); }

int TCjtoPolilineasCoords::Parte_Poligono(int line, int vertex1, int vertex2) {
    if (!VertexOf(*this, line, vertex1) || !VertexOf(*this, line, vertex2)) return -1;
    const auto [from, to] = std::minmax(vertex1, vertex2);
    bool oneRing = false;
    // Both vertices must lie in one ring. With rings of 5 and 4 vertices, 1 and 3 can be cut, but
    // 3 and 6 lie in different rings and give -1.
    lineas[line].ForEachRing(
        [&, from = from, to = to](int first, int count) { oneRing |= first <= from && to < first + count; });
    return oneRing ? Split(line, from, to) : -1;
}

void TCjtoPolilineasCoords::MoveFeature(int from, int to) {
    // The selection is held by the feature, since its position changes with the move; with none
    // selected the search gives -1 again.
    const TPolilineaCoords* selected = Selected();
    lineas.Desplaza(from, to);
    linea_sel = lineas.Busca_Numero(selected);
    AlignRows();
    FeatureChanged();
}

void TCjtoPolilineasCoords::SendSelected(int position) {
    if (Selected()) MoveFeature(linea_sel, position);
}

void TCjtoPolilineasCoords::Enviar_Select_Atras() { SendSelected(0); }

void TCjtoPolilineasCoords::Enviar_Select_Delante() { SendSelected(Numero() - 1); }

void TCjtoPolilineasCoords::Invertir_Select() {
    if (!Selected()) return;
    Selected()->Invertir();
    Selected()->TeModifique();
}
