/*
 * Keeps what is derived from a feature's vertices: projected points, boxes over runs of them, the
 * bounding rectangle and altitudes on the ground. Calcula_Puntos_Proy and Project reuse the
 * projected points while handle and count match, and otherwise go to ProjectNow, which repairs
 * vertices, renews the rectangle, projects and then builds the boxes. The handle and the error
 * flag record the last attempt, so a failed projection isn't repeated for the same handle while
 * the flag stands. The exports build on these points.
 */
#include "canvas/TAltServer.h"
#include "elements/GroundHeights.h"
#include "geo/positions/Distances.h"
#include "geo/positions/TRectCoordProy.h"
#include "geo/projections/DateLine.h"
#include "polylines/feature/TPolilinea3D.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/set/FeatureList.h"

namespace {

constexpr int kFewestChunks = 4;  // shorter lines have none

// A vertex that is no place takes that of its neighbour. -> how many did, or -1 when one is left.
int RepairVertices(std::span<TPuntoCoord> vertices) {
    // Going forward, each bad vertex copies a predecessor that has already passed, so A, bad, bad,
    // B becomes A, A, A, B and gives 2. The first one has to look ahead to the second.
    int repaired = 0;
    for (size_t i = 0; i < vertices.size(); i++) {
        if (vertices[i].Verifica_NoAberrante()) continue;
        if (vertices.size() > 1) vertices[i] = vertices[i ? i - 1 : 1];
        // This can fail for the first vertex alone: it has no neighbour, or its neighbour is no
        // place either.
        if (!vertices[i].Verifica_NoAberrante()) return -1;
        repaired++;
    }
    return repaired;
}

std::vector<IndexBox> ChunkBoxes(std::span<const vector2D> points) {
    constexpr size_t kSize = TPolilineaCoords::kChunkSize;
    std::vector<IndexBox> boxes;
    // A box covers kSize segments, so kSize + 1 points, and shares its last point with the next
    // box; otherwise the segment between them would be in neither. Points that don't fill a chunk
    // get no box: with chunks of 10 and 25 points there are boxes for 0 to 10 and 10 to 20, and
    // users must look at the rest themselves.
    for (size_t first = 0; first + kSize < points.size(); first += kSize) {
        IndexBox box = IndexBox::Around(points[first].x, points[first].y);
        for (const vector2D& p : points.subspan(first + 1, kSize))
            box = {std::min(box.minX, p.x), std::min(box.minY, p.y), std::max(box.maxX, p.x),
                   std::max(box.maxY, p.y)};
        boxes.push_back(box);
    }
    return boxes;
}

}  // namespace

bool TPolilineaCoords::Calcula_Puntos_Proy(unsigned short projection, bool force) {
    if (!puntos.Numero() || !projection) return false;
    if (projection == proy_puntos) {
        // Even force doesn't get past a recorded error; UseProjection with another handle clears
        // it.
        if (proy_error) return false;
        if (!force && puntos_proy.Numero() == puntos.Numero()) return true;
    }
    return ProjectNow(TProyeccionStock(projection), projection, force);
}

bool TPolilineaCoords::Project(const TProyeccion& projection) {
    const auto handle = static_cast<unsigned short>(projection.GetHandle());
    if (!puntos.Numero() || !handle) return false;
    if (handle == proy_puntos && (proy_error || puntos_proy.Numero() == puntos.Numero())) return !proy_error;
    return ProjectNow(projection, handle, false);
}

bool TPolilineaCoords::ProjectNow(const TProyeccion& projection, unsigned short handle, bool force) {
    const std::span<TPuntoCoord> vertices = Vertices();
    // With force the vertices are taken as they are. A result of -1 also counts as true below, so
    // the rectangle is renewed then too.
    const int repaired = force ? 0 : RepairVertices(vertices);
    if (repaired || !rect.Lleno()) Crea_Rects();

    // The boxes describe the former points, so they go before anything can fail.
    chunks_.reset();
    // The projection writes into existing elements, so there must be one for each vertex; a block
    // of the right size is used again.
    if (puntos_proy.Block().size() != vertices.size()) {
        puntos_proy.Vacia();
        puntos_proy.Num_Maximo(int(vertices.size()), true);
        for (size_t i = 0; i < vertices.size(); i++) puntos_proy.Anyade();
    }
    // Set before the attempt, so that a failure is remembered for this handle.
    proy_puntos = handle;
    // Near the 180th meridian a moved copy is projected, and the stored vertices keep their
    // values. An empty copy means that they are projected themselves.
    const std::vector<TPuntoCoord> moved =
        GoesRoundTheWorld(rect) ? TogetherOnDateLine(vertices) : std::vector<TPuntoCoord>();
    // Unusable vertices or an empty rectangle end this before the projection is asked.
    proy_error = repaired < 0 || !rect.Lleno() ||
                 !projection.Coords_a_Proyeccion(
                     moved.empty() ? std::span<const TPuntoCoord>(vertices) : moved, puntos_proy.Block(), -1);
    if (proy_error) {
        puntos_proy.Vacia();
        return false;
    }
    if (vertices.size() > kFewestChunks * kChunkSize)
        chunks_ = std::make_unique<std::vector<IndexBox>>(ChunkBoxes(puntos_proy.Block()));
    if (longitudes) MeasureSegments();
    return true;
}

// Projects nothing: it drops the points of another projection and lets the next request try this
// one.
void TPolilineaCoords::UseProjection(unsigned short projection) {
    if (projection == proy_puntos) return;
    puntos_proy.Vacia();
    proy_puntos = projection;
    proy_error = false;
}

std::span<const IndexBox> TPolilineaCoords::Chunks() const {
    // Emptying puntos_proy, as UseProjection does, leaves chunks_ in place; this test keeps
    // outdated boxes from being given out.
    return chunks_ && puntos_proy.Numero() ? std::span<const IndexBox>(*chunks_)
                                           : std::span<const IndexBox>();
}

void TPolilineaCoords::Crea_Rects() {
    // Starting from an empty rectangle lets it shrink as well as grow. The list is told the former
    // one along with the change.
    const TRectCoordi former = std::exchange(rect, {});
    for (const TPuntoCoord& p : Vertices())
        if (p.Rellenado()) rect.Incrementa(p);
    // What holds together on both sides of the 180th meridian reaches up to it from either.
    if (GoesRoundTheWorld(rect) && !TogetherOnDateLine(Vertices()).empty())
        rect.w = -TPuntoCoord::Limit, rect.e = TPuntoCoord::Limit - 1;
    if (list_) list_->RectChanged(*this, former);
}

bool TPolilineaCoords::Incre_Extremos(TRectCoord& r) {
    if (!rect.Lleno()) Crea_Rects();
    return r.Incrementa(rect);
}

bool TPolilineaCoords::Incre_Extremos2(TRectCoordProy& r) {
    if (!Incre_Extremos(r.rect)) return false;
    // The plain rectangle starts anew at the first vertex that can be projected, while r.rect
    // grows from what it held.
    bool first = true;
    for (const TPuntoCoord& vertex : Vertices()) {
        vector2D p;
        if (!r.proyeccion.Coords_a_Proyeccion(vertex, p, -1)) continue;
        if (std::exchange(first, false)) r.plain = TRectIGd(p, p);
        r.plain.Crece_Incluyendo(p.x, p.y);
    }
    return true;
}

double TPolilineaCoords::Calcula_Escala() const {
    constexpr double kPixelsApart = 15, kShortest = 0.1;
    const std::span<const TPuntoCoord> vertices = Vertices();
    double length = 0;
    for (size_t i = 1; i < vertices.size(); i++) length += Distancia(vertices[i - 1], vertices[i]);
    // Vertices per unit of length, times 15: 100 vertices over a length of 1000 give 1.5. Very
    // short features give 0, which also avoids a division by zero.
    return length < kShortest ? 0 : double(vertices.size()) / length * kPixelsApart;
}

// With `projected`, puntos_proy must be filled already; nothing is projected here.
void TPolilineaCoords::GetPointXY(int i, vector2D& p, bool projected) const {
    if (projected)
        p = puntos_proy[i];
    else
        puntos[i].Get_xy(p);
}

void TPolilineaCoords::ShowOnGround(TAltServer& heights, bool all, float lift) {
    if (!heights.FillAltsHayDems()) return ground_.reset();
    const std::span<const TPuntoCoord> vertices = Vertices();
    const unsigned models = GroundHeights::Changes();
    // The altitudes stay valid while neither the count of model changes nor the number of vertices
    // differs.
    if (ground_ && ground_->models == models && ground_->altitudes.size() == vertices.size()) return;
    bool complete = true;
    std::vector<float> altitudes;
    altitudes.reserve(vertices.size());
    // The vertex is a copy, so the altitudes found here never reach the stored ones. Those with an
    // altitude of their own keep it unless `all` is set.
    for (TPuntoCoord vertex : vertices) {
        int pending = 0;
        if ((all || vertex.alt == 0 || !TAttrLines::IsAltitude(vertex.alt)) &&
            heights.FillAltsCoord(vertex, pending))
            vertex.alt += lift;
        complete &= pending <= 0;
        altitudes.push_back(vertex.alt);
    }
    // Altitudes with some still pending are stored under 0, so that a later call with another
    // count asks for them again.
    ground_ = std::make_unique<Ground>(complete ? models : 0, std::move(altitudes));
}

TPuntoCoord TPolilineaCoords::ShownVertex(int i) const {
    TPuntoCoord vertex = puntos[i];
    vertex.alt = ShownAltitude(i);
    return vertex;
}

void TPolilineaCoords::GetPointXYZ(int i, vector3D& p, bool projected) const {
    vector2D flat;
    GetPointXY(i, flat, projected);
    p = {flat, puntos[i].alt};
}

void TPolilineaCoords::Exporta_vector3d(TPolilinea3Drel& target, const TProyeccion& projection,
                                        double leastStep) {
    target.points.Vacia();
    if (!Project(projection)) return;
    const auto add = [&](int i) { target.points.Anyade(new vector3D(puntos_proy[i], puntos[i].alt)); };
    const auto apart = [&](int a, int b) { return distancia(puntos_proy[a], puntos_proy[b]) > leastStep; };
    const int count = puntos_proy.Numero();
    // The step is measured from the direct predecessor, whether or not that one was added.
    for (int i = 0; i < count; i++)
        if (i == 0 || apart(i - 1, i)) add(i);
    // A closed kind gets its first point again at the end, unless the last one already lies within
    // the step.
    if (IsClosedKind() && apart(0, count - 1)) add(0);
    target.changed = true;
    target.tipo = tipo;
}

int TPolilineaCoords::Importa_vector3d(const TPolilinea3D& source, const TProyeccion& projection) {
    SetVertices({});
    for (const vector3D& point : source.points)
        if (TPuntoCoord p; projection.Proyeccion_a_Coords(point, p, -1)) AddVertex(p);
    VerticesChanged();
    return source.points.Numero();
}
