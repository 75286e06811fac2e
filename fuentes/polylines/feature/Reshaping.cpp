/*
 * Changes the vertices of features: reverses, joins, splits, moves, thins out and refines them,
 * and adds arcs. Most methods follow one course: alter the vertices, set the ring counts where
 * these have changed, then call VerticesChanged so that derived data is renewed. Removing repeated
 * vertices and simplifying both end in KeepVertices, with different tests. Methods that append
 * with AddVertex alone, such as the arcs, leave VerticesChanged to their caller.
 */
#include <numbers>

#include "canvas/TAltServer.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "geo/projections/TProyeccion.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {

using Line = std::span<const TPuntoCoord>;

constexpr double kRadiansPerDegree = std::numbers::pi / 180;

// Drops the vertices that `keeps` refuses; rings shrink with them.
template <class Keeps>
void KeepVertices(TPolilineaCoords& feature, Keeps keeps) {
    // Works in place: `kept` never runs ahead of `i`, so a vertex is still unchanged when its turn
    // comes. The test gets the last vertex kept in the same ring, or null at the start of a ring.
    const std::span<TPuntoCoord> all = feature.Vertices();
    std::vector<int> counts;
    int kept = 0;
    feature.ForEachRing([&](int first, int count) {
        const int ringStart = kept;
        for (int i = first; i < first + count; i++)
            if (keeps(i, kept > ringStart ? &all[kept - 1] : nullptr)) all[kept++] = all[i];
        counts.push_back(kept - ringStart);
    });
    // With nothing dropped, the derived data still fits and is left alone.
    if (kept == int(all.size())) return;
    feature.puntos.ReduceElementosA(kept);
    feature.puntos.Compacta(true);
    feature.SetRings(counts);
    feature.VerticesChanged();
}

// The point between two others that lies farthest from their segment, when that is beyond the tolerance; or
// -1.
int Farthest(std::span<const vector2D> points, int first, int last, double tolerance) {
    // Distances are to the segment, not to the endless line, and are compared as squares. From
    // (0,0) to (10,0), the point (12,3) has a share of 1.2, held to 1, and a squared distance of 4
    // + 9 = 13, so it is beyond a tolerance of 3. If both ends coincide, as in a closed ring, the
    // share is 0 and the distance to the start counts.
    const vector2D start = points[first], along = points[last] - start;
    const double length2 = along.norma2(), inverse = length2 > 0 ? 1 / length2 : 0;
    // A negative tolerance keeps all points, as even a distance of 0 is more than -1.
    double worst = tolerance < 0 ? -1 : tolerance * tolerance;
    int farthest = -1;
    for (int i = first + 1; i < last; i++) {
        const vector2D to = points[i] - start;
        const double d = (to - along * std::clamp(to * along * inverse, 0.0, 1.0)).norma2();
        if (d > worst) worst = d, farthest = i;
    }
    return farthest;
}

// Marks the points that Douglas and Peucker keep. -> how many.
int MarkNeeded(std::span<const vector2D> points, double tolerance, std::span<char> needed) {
    // Needs at least one point. The stretches still to be split are kept in a list instead of by
    // recursion, so a long line can't exhaust the stack.
    needed.front() = needed.back() = true;
    int count = std::min(int(points.size()), 2);
    std::vector<std::pair<int, int>> stretches{{0, int(points.size()) - 1}};
    while (!stretches.empty()) {
        const auto [first, last] = stretches.back();
        stretches.pop_back();
        const int farthest = Farthest(points, first, last, tolerance);
        if (farthest < 0) continue;
        needed[farthest] = true;
        count++;
        stretches.emplace_back(farthest, last);
        stretches.emplace_back(first, farthest);
    }
    return count;
}

void FillPiece(TPolilineaCoords& piece, const TPolilineaCoords& whole, int first, int last) {
    const Line all = whole.Vertices();
    piece.nombre = whole.nombre;
    // Both ends are included and indices outside the line are cut off, so two pieces called with
    // the same index share that vertex.
    for (int i = std::max(first, 0); i <= last && i < int(all.size()); i++) piece.AddVertex(all[i]);
    piece.VerticesChanged();
    piece.Calcula_Longitud();
}

}  // namespace

void TPolilineaCoords::Invertir() {
    const std::span<TPuntoCoord> all = Vertices();
    if (tipo == POLIL__POLIGONO) {  // the outer ring stays the first
        ForEachRing([&](int first, int count) { std::ranges::reverse(all.subspan(first, count)); });
    } else {
        // The counts turn round with the vertices: rings of 3 and 2 become rings of 2 and 3.
        std::vector<int> counts;
        if (poly_counts) ForEachRing([&](int, int count) { counts.push_back(count); });
        std::ranges::reverse(counts);
        std::ranges::reverse(all);
        SetRings(counts);
    }
    // Reversing doesn't alter the length, so it is carried over the call instead of being measured
    // again.
    const float length = longitud;
    VerticesChanged();
    longitud = length;
    // -128 has no opposite in int8_t, so it becomes 1.
    sentido = int8_t(sentido == INT8_MIN ? 1 : -sentido);
    if (ext_routing) ext_routing->Invierte();
}

void TPolilineaCoords::Quitar_Puntos_Repetidos() {
    const Line all = Vertices();
    // Comparing with the last vertex kept reduces a run of equal ones to its first. Equal vertices
    // in two different rings both stay.
    KeepVertices(*this, [&](int i, const TPuntoCoord* former) { return !former || !(*former == all[i]); });
}

void TPolilineaCoords::Anyade_Puntos_Final(const TPolilineaCoords& other) {
    // Appending a feature to itself goes through a copy, as the vertices to insert would otherwise
    // lie in the very list that grows.
    if (&other == this) return Anyade_Puntos_Final(TPolilineaCoords(other));
    Line added = other.Vertices();
    // A joint that both share is taken once: A, B and B, C give A, B, C.
    if (!added.empty() && puntos.Numero() && added.front() == Vertices().back()) added = added.subspan(1);
    InsertVertices(puntos.Numero(), added);
    VerticesChanged();
    Calcula_Longitud();
}

void TPolilineaCoords::Anyade_Puntos_Inicio(const TPolilineaCoords& other) {
    if (&other == this) return Anyade_Puntos_Inicio(TPolilineaCoords(other));
    InsertVertices(0, other.Vertices());
    VerticesChanged();
}

bool TPolilineaCoords::Anyade_Flecha(const TPolilineaCoords* other, int dropped) {
    // The contact test needs an up-to-date rectangle here; that of the other feature is used as it
    // stands. At least two vertices must remain: of 5, at most 3 can be dropped.
    Crea_Rects();
    if (!other || dropped + 1 >= puntos.Numero() || !rect.Rect_Contacto(other->rect)) return false;
    RemoveVertices(puntos.Numero() - dropped, dropped);
    Anyade_Puntos_Final(*other);
    return true;
}

void TPolilineaCoords::Anyade_Arco(const TPuntoCoord& centre, bool clockwise, double radius,
                                   double fromDegrees, double toDegrees) {
    constexpr double kStepDegrees = 9, kWidestSweep = 720;
    const double sense = clockwise ? 1 : -1;
    double sweep = (toDegrees - fromDegrees) * sense;
    // Clockwise from 350 to 10 degrees gives -340, so 20 after the correction, with vertices at
    // 350, 359, 368 and 10. Equal bearings give a full circle.
    if (sweep <= 0) sweep += 360;
    const auto add = [&](double bearing) {
        TPuntoCoord p;
        Calcula_Punto_con_Rumbo_y_Dist(centre, p, bearing * kRadiansPerDegree, radius);
        AddVertex(p);
    };
    add(fromDegrees);
    // The limit on the sweep bounds the number of vertices. The end is added apart, so it is exact
    // even if the sweep is no multiple of the step.
    for (double done = kStepDegrees; done < std::min(sweep, kWidestSweep); done += kStepDegrees)
        add(fromDegrees + sense * done);
    add(toDegrees);
}

void TPolilineaCoords::Anyade_Arco(const TPuntoCoord& centre, bool clockwise, const TPuntoCoord& from,
                                   const TPuntoCoord& to) {
    // The radius comes from `from`; `to` gives just a bearing, so the arc ends in its direction
    // but not necessarily on it.
    Anyade_Arco(centre, clockwise, Distancia(centre, from),
                Demora_Coords(centre, from, false) / kRadiansPerDegree,
                Demora_Coords(centre, to, false) / kRadiansPerDegree);
}

void TPolilineaCoords::Separate_Por(int from, TPolilineaCoords& other, int to) {
    other.Asigna_Atributos(*this);
    other.tipo_dato_aux = tipo_dato_aux;
    if (to >= 0 && to < from) std::swap(from, to);
    const int count = puntos.Numero();
    if (from < 0 || from >= count || to >= count) return;

    const int end = to < 0 ? count : to;  // the first that stays
    // The vertices at both cuts stay in both features. Of 6 vertices, from 1 to 4, the other gets
    // 1, 2, 3 and 4 and this one keeps 0, 1, 4 and 5. With a negative `to` all from `from` onwards
    // is given away, and this feature ends there.
    other.InsertVertices(other.puntos.Numero(), Vertices().subspan(from, (to < 0 ? count : to + 1) - from));
    RemoveVertices(from + 1, end - from - 1);
    VerticesChanged();
    other.VerticesChanged();
}

void TPolilineaCoords::Crea_Dos_Partidas(TPolilineaCoords& a, TPolilineaCoords& b, int k) const {
    FillPiece(a, *this, 0, k);
    FillPiece(b, *this, k, puntos.Numero() - 1);
}

void TPolilineaCoords::Crea_Tres_Partidas(TPolilineaCoords& a, TPolilineaCoords& b, TPolilineaCoords& c,
                                          int k1, int k2) const {
    FillPiece(a, *this, 0, k1);
    FillPiece(b, *this, k1, k2 - 1);
    FillPiece(c, *this, k2, puntos.Numero() - 1);
}

bool TPolilineaCoords::CreatePolygonDegreesStr(const DString& text) {
    VectorS<DString> values;
    text.Separa_En_Palabras(",", values);
    if (values.Numero() < 2) return false;
    SetVertices({});
    // The values are taken in pairs, x first; an odd one at the end is ignored.
    for (int i = 0; i + 1 < values.Numero(); i += 2)
        puntos.Anyade().Set_xy(vector2D(values[i].atof(), values[i + 1].atof()));
    VerticesChanged();
    return true;
}

bool TPolilineaCoords::Desplaza_Todo(const vector2D& metres, float up, float, const TDifTemps&) {
    Efectua_Offset({metres, up});
    TeModifique();
    return true;
}

void TPolilineaCoords::Efectua_Offset(const vector3D& metres) {
    for (TPuntoCoord& p : Vertices()) {
        // The value is saved and put back, so that the shift can't change it.
        const int64_t value = p.Aux();
        p.Efectua_Offset(metres);
        p.SetAux(value);
    }
    VerticesChanged();
}

void TPolilineaCoords::Cambia_Datums_Todo(int from, int to) {
    for (TPuntoCoord& p : Vertices()) p.Convierte_Datum(from, to);
    VerticesChanged();
}

void TPolilineaCoords::Set_Altura_Todos(double altitude, double top) {
    // An altitude of -1 or less leaves the altitudes alone, while the top is still set if the
    // feature has a style of its own.
    if (altitude > -1) {
        for (TPuntoCoord& p : Vertices()) p.alt = float(altitude);
        ground_.reset();
        if (attr_lines) attr_lines->altura = float(altitude);
    }
    if (attr_lines) attr_lines->altura_techo = float(top);
}

void TPolilineaCoords::ApoyaSuelo(TAltServer& heights, int* pending) {
    // A -1 from the caller is kept and handed on for each vertex; other values start at 0. The
    // largest state met is what the caller gets back.
    if (pending && *pending != -1) *pending = 0;
    for (TPuntoCoord& p : Vertices()) {
        int state = pending ? *pending : 0;
        heights.FillAltsCoord(p, state);
        if (pending) *pending = std::max(*pending, state);
    }
    ground_.reset();
}

bool TPolilineaCoords::Valida(DString& error) {
    constexpr size_t kChecked = 6;
    const Line all = Vertices();
    // Only the first six vertices are looked at. Fewer than three give false without an error
    // text.
    if (std::ranges::all_of(all.first(std::min(all.size(), kChecked)), &TPuntoCoord::Rellenado))
        return all.size() > 2;
    // "Error in Coordinates"
    error = PtrIdiomaDef->DudazUZI[24272];
    return false;
}

// True means that the feature has become too small: all its rings collapse, in which case the
// vertices are left as they were, or its area is below smallArea.
bool TPolilineaCoords::Reduccion_Douglas_Peucker(const TProyeccion& projection, double tolerance,
                                                 double smallArea) {
    constexpr int kCollapsedRing = 3;
    CalculaPolyCounts();
    if (!Project(projection)) return false;

    std::vector<char> needed(puntos.Numero());
    bool collapses = poly_counts && tipo == POLIL__POLIGONO;
    ForEachRing([&](int first, int count) {
        const std::span<char> marks = std::span(needed).subspan(first, count);
        // The count includes both ends of the ring. A polygon's ring with three or fewer is
        // dropped whole, provided that the polygon has ring counts.
        if (MarkNeeded(puntos_proy.Block().subspan(first, count), tolerance, marks) > kCollapsedRing)
            collapses = false;
        else if (poly_counts && tipo == POLIL__POLIGONO)
            std::ranges::fill(marks, false);
    });
    // The points were needed for the marks alone, and they won't fit the vertices once some are
    // gone.
    puntos_proy.Vacia();
    if (collapses) return true;
    KeepVertices(*this, [&](int i, const TPuntoCoord*) { return needed[i]; });

    // A smallArea of up to 0.1 turns the test of the area off.
    if (tipo != POLIL__POLIGONO || smallArea <= 0.1) return false;
    const double area = Area();
    return area > 0.00001 && area < smallArea;
}

void TPolilineaCoords::DetallaRectasInsertando(double longestSegment) {
    // Written as a negation so that NaN is refused too.
    if (!(longestSegment >= 1) || puntos.Numero() < 2) return;
    const Line all = Vertices();
    std::vector<TPuntoCoord> dense;
    std::vector<int> counts;
    ForEachRing([&](int first, int count) {
        const size_t ringStart = dense.size();
        dense.push_back(all[first]);
        for (int i = first + 1; i < first + count; i++) {
            const double length = Distancia(all[i - 1], all[i], DIST_Quick);
            // A length of 250 with a limit of 100 adds 2 vertices, at a third and two thirds,
            // which leaves parts of about 83.
            const int added = length > longestSegment ? TruncInt(length / longestSegment) : 0;
            for (int k = 1; k <= added; k++)
                dense.emplace_back().InterpolaCoord(all[i], float(k) / float(added + 1), all[i - 1]);
            dense.push_back(all[i]);
        }
        counts.push_back(int(dense.size() - ringStart));
    });
    // `all` still looks at the old vertices, so the new list is complete before it replaces them.
    SetVertices(dense);
    SetRings(counts);
    VerticesChanged();
}
