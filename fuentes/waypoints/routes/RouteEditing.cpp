// Changes of a route's waypoints and legs.
#include "canvas/IDCcoord.h"
#include "formats/RelativeLinks.h"
#include "geo/positions/Distances.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Ends of a triangle within 0.1 m count as the same place; a path that starts more than 1 m from
// its waypoint gets a vertex there.
constexpr double kSamePlaceMetres = 0.1, kPathGapMetres = 1;
constexpr int kFaiWaypoints = 4;

// Leg i runs from waypoint i to the next one, and waypoint i holds its polyline. Indexes outside
// the route are ignored, so callers may pass the leg before the first waypoint.
void DropPath(TRuta& route, int i) {
    if (route.Existe(i)) route[i].Elimina_Polilinea();
}

void Measure(TPolilineaCoords& path) {
    path.VerticesChanged();
    path.Calcula_Longitud();
}

// Once the order is reversed, a leg starts at its other end, so its polyline has to change owner
// as well as direction. If there is none, the receiver loses its own and the leg is straight.
void MovePathReversed(TBaliza& from, TBaliza& to) {
    to.Polilinea = std::move(from.Polilinea);
    if (!to.Polilinea) return;
    to.Polilinea->SetPadre(nullptr);  // it has nobody to tell of the change
    to.Polilinea->Invertir();
    Measure(*to.Polilinea);
    to.Polilinea->SetPadre(&to);
}

}  // namespace

// ---- Legs

void TRuta::StyleLeg(TPolilineaCoords& path) const {
    TAttrLines& style = path.Act_AttrLines();
    style.color = color;
    style.ancho_pix = width;
    style.ancho_metros = widthMetres;
}

void TRuta::StyleLegs() {
    for (TBaliza& waypoint : *this)
        if (waypoint.Polilinea) StyleLeg(*waypoint.Polilinea);
}

void TRuta::MeasureLegs() {
    for (TBaliza& waypoint : *this)
        if (waypoint.Polilinea) Measure(*waypoint.Polilinea);
    ForgetDistances();
}

void TRuta::SetColor(TColorIG colour) {
    color = colour;
    StyleLegs();
}

void TRuta::Inserta_Polilinea(TPolilineaCoords* path, int i, bool snap) {
    // The path is owned from here on, so it is freed even when there is no waypoint i. A null path
    // makes the leg straight.
    std::unique_ptr<TPolilineaCoords> owned(path);
    if (!Existe(i)) return;
    TBaliza& from = (*this)[i];
    from.Polilinea = std::move(owned);
    ForgetDistances();
    if (!path) return;
    const bool line = path->puntos.Numero() > 1;
    if (line && Distancia(from.Coord, path->puntos[0]) > kPathGapMetres) {
        TPuntoCoord start = from.Coord;
        // A waypoint without altitude borrows that of the first vertex, so that the added piece
        // has a height too.
        if (!from.HasAltitude()) start.alt = path->puntos[0].alt;
        path->InsertVertices(0, {&start, 1});
    }
    path->tipo = POLIL__LINEA;
    path->SetPadre(&from);
    StyleLeg(*path);
    Measure(*path);
    // Snapping moves the waypoints at both ends onto the path. It comes after the gap was closed,
    // so a distant start isn't pulled away from its place.
    if (!snap || !line) return;
    from.Coord = path->Vertices().front();
    if (Existe(i + 1)) (*this)[i + 1].Coord = path->Vertices().back();
    ForgetDerived();
}

TPolilineaCoords* TRuta::GetPolilineaCoords() {
    if (!measuringLine_) measuringLine_ = std::make_unique<TPolilineaCoords>(this);
    return measuringLine_.get();
}

// ---- New waypoints

void TRuta::Anyade_coord(const TPuntoCoord& position, const char* name) {
    auto* waypoint = new TBaliza;
    waypoint->nombre = name;
    waypoint->Coord = position;
    Anyade(*waypoint);
}

void TRuta::Anyade_utm(const TPuntoUTM& position, const char* name) {
    Anyade_coord(TPuntoCoord(position), name);
}

void TRuta::PrepararNuevoWpt(TBaliza& waypoint) {
    if (!waypoint.nombre.strlen()) Set_Nombre_porDefecto(waypoint, kRoutePointName);
    if (!*waypoint.GetSubString(TBaliza::Symbol))
        waypoint.SetSubString(TBaliza::Symbol, SymbolOfNewRoutePoints());
}

// The leg that it cuts into becomes straight.
void TRuta::InsertByHand(TBaliza& waypoint, int position) {
    PrepararNuevoWpt(waypoint);
    // A copied waypoint may bring along a polyline that led to its old neighbour.
    waypoint.Elimina_Polilinea();
    roadPath.reset();
    // Inserted at place 3, the waypoint cuts leg 2, whose path still leads to the old neighbour.
    // At place 0 there is no leg before it and nothing is dropped.
    DropPath(*this, Anyade(waypoint, position, false) - 1);
    MarkChanged();
}

bool TRuta::Inserta_Waypoint_Coord(const TPuntoCoord& position) {
    int leg, vertex, next;
    if (!Localiza_Punto_Ruta(position, leg, vertex, next)) return false;
    // The path is taken out before InsertByHand, which would drop it with the leg.
    const std::unique_ptr<TPolilineaCoords> path = std::move((*this)[leg].Polilinea);
    auto* waypoint = new TBaliza;
    waypoint->Coord = path ? path->puntos[vertex] : position;
    InsertByHand(*waypoint, leg + 1);
    if (!path) return true;
    const std::span<const TPuntoCoord> vertices = path->Vertices();
    // Both halves share the vertex where the waypoint stands: 10 vertices cut at vertex 4 give 5
    // and 6. A cut at an end leaves a piece of one vertex, which is skipped, and that leg stays
    // straight.
    for (const auto& [i, piece] :
         {std::pair{leg, vertices.first(vertex + 1)}, {leg + 1, vertices.subspan(vertex)}}) {
        if (piece.size() < 2) continue;
        auto* half = new TPolilineaCoords;
        half->SetVertices(piece);
        Inserta_Polilinea(half, i, false);
    }
    return true;
}

void TRuta::Click_Crecer_Ruta(IDCcoord& dc, long long& index, const TPuntoCoord& position,
                              const TBaliza* from, bool move) {
    // Growing from the first of several waypoints means growing at the front: index 0 becomes -1
    // and the new one goes to place 0. With a single waypoint the new one is appended instead.
    if (index < 0 || index >= Numero() || (!index && Numero() > 1 && !move)) index = -1;
    dc.Borra_Over1();
    if (move) {
        if (index < 0) return;
        TBaliza& moved = (*this)[int(index)];
        moved.Coord = from ? from->Coord : position;
        // Both legs that meet at the moved waypoint lose their paths, which led to its old place.
        for (const long long leg : {index - 1, index}) DropPath(*this, int(leg));
        roadPath.reset();
        return moved.TeModifique();
    }
    auto* waypoint = from ? CopyFor(*this, *from).release() : new TBaliza;
    if (!from) waypoint->Coord = position;
    InsertByHand(*waypoint, Numero() > 1 ? int(index) + 1 : -1);
    // The next click goes on from the new waypoint, at whichever end the route is growing.
    index = Busca(waypoint);
}

int TRuta::Click_Edit(TPuntoCoord& position, long long& index, TElementoGPS* model, DString&,
                      unsigned short) {
    const bool copied = model && model->Tipo() == OBJ_Waypoint, atCount = index == Numero();
    auto* waypoint = copied ? CopyFor(*this, *static_cast<TBaliza*>(model)).release() : new TBaliza;
    if (!copied) waypoint->Coord = position;
    // The new waypoint goes after the given one, and index then points to it. In a route of 5,
    // index 2 becomes 3, while 5 or more becomes 5, the end.
    index = std::clamp<long long>(index, -1, Numero() - 1) + 1;
    InsertByHand(*waypoint, int(index));
    return index > 0 && !atCount;
}

bool TRuta::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    // A route can't take itself in: further down the child is deleted once its waypoints have been
    // added.
    if (p.copia || &child == this) return false;
    if (child.Tipo() != OBJ_AttachedFile) roadPath.reset();
    if (child.Tipo() != OBJ_Route) return TBalizasBase::Inserta_Hijo(child, p, error);
    Anyade(static_cast<const TRuta&>(child));
    StyleLegs();
    // After a true result for a route the child no longer exists, and callers mustn't touch it.
    delete &child;
    return true;
}

// ---- Fewer waypoints

void TRuta::Elimina_Baliza(int i) {
    if (!Existe(i)) return;
    Elimina(i);
    // The removed waypoint took its own leg with it. The one before still led to it and has to
    // become straight towards the new neighbour.
    DropPath(*this, i - 1);
    roadPath.reset();
}

bool TRuta::Elimina_SubObjeto(int i) {
    if (!Existe(i)) return false;
    // Only when both legs follow a path are they joined into one. Otherwise, and at the ends of
    // the route, the waypoint is simply removed.
    const bool onTheWay = HayPolilinea_Tras_wpt(i - 1) && HayPolilinea_Tras_wpt(i);
    if (!onTheWay || !Elimina_Baliza_Fusionando(i)) Elimina_Baliza(i);
    MarkChanged();
    return true;
}

// The leg before it keeps its polyline: undo may put the waypoint back. The way stays if it didn't lead there
// yet: undo takes back what was just added.
bool TRuta::Saca_Hijo(TElementoGPS& child) {
    if (const int i = Indice_Subobjeto(&child); i >= 0 && roadPath && roadPath->Existe(i)) roadPath.reset();
    return TBalizasBase::Saca_Hijo(child);
}

bool TRuta::Elimina_Baliza_Fusionando(int i) {
    if (i <= 0 || i >= Numero() - 1) return false;
    if (TPolilineaCoords* path = (*this)[i - 1].Polilinea.get(); path && (*this)[i].Polilinea) {
        // The second path has to be copied before Elimina, which takes away the waypoint that
        // holds it.
        path->InsertVertices(path->puntos.Numero(), (*this)[i].Polilinea->Vertices());
        Measure(*path);
    }
    Elimina(i);
    // The road path is merged here rather than discarded, because the way itself hasn't changed.
    if (roadPath) roadPath->Fusiona(i - 1, i);
    return true;
}

// ---- Order and place

void TRuta::Inversion_Total() {
    // The last waypoint has no leg after it, and its place is needed for the path of the leg
    // before.
    DropPath(*this, Numero() - 1);
    // Going backwards, each receiver has already handed on its own path. With 3 waypoints, the
    // path of 1 goes to 2 and then that of 0 to 1, all before the order is reversed.
    for (int i = Numero() - 2; i >= 0; i--) MovePathReversed((*this)[i], (*this)[i + 1]);
    Invierte();
    roadPath.reset();
    MarkChanged();
}

void TRuta::Invierte_Balizas(int a, int b) {
    const auto [low, high] = std::minmax(a, b);
    if (a == b || !Existe(low) || !Existe(high)) return;
    // Swapping 2 and 5 drops legs 1 and 5 here and 2 and 4 below. For neighbours 2 and 3, legs 1
    // and 3 go, but the path between them is kept, reversed.
    for (const int leg : {low - 1, high}) DropPath(*this, leg);
    if (high == low + 1)
        MovePathReversed((*this)[low], (*this)[high]);
    else
        for (const int leg : {low, high - 1}) DropPath(*this, leg);
    roadPath.reset();
    Exchange(low, high);
}

bool TRuta::Desplaza_Orden_hijo(TElementoGPS* child, int steps) {
    if (!TBalizasBase::Desplaza_Orden_hijo(child, steps)) return false;
    if (steps) roadPath.reset();
    return true;
}

void TRuta::Restrasa_Punto_Ruta(int i, double metres, int) {
    if (!Existe(i) || !Existe(i - 1)) return;
    // Only before is a reference; here is a copy, which the assignment on the next line can't
    // change.
    const TPuntoCoord &before = (*this)[i - 1].Coord, here = (*this)[i].Coord;
    TPuntoCoord& moved = (*this)[i].Coord = before;
    // The waypoint moves back towards the one before it: 200 m on a leg of 500 leaves it 300 m
    // away. With 500 or more it stays on the previous waypoint, where it has just been put.
    if (metres < Distancia(before, here))
        Calcula_Punto_con_Rumbo_y_Dist(here, moved, Demora_Coords(here, before, false), metres);
    moved.alt = here.alt;
    ForgetDerived();
}

// The end that stayed follows the one that was moved.
void TRuta::CloseFaiTriangle() {
    if (!Numero()) return;
    if (faiMode != NoFai && Numero() == kFaiWaypoints && rememberedStart_.Rellenado()) {
        TPuntoCoord &start = (*this)[0].Coord, &end = (*this)[kFaiWaypoints - 1].Coord;
        if (Distancia(start, end) <= kSamePlaceMetres) return;
        // The end nearer to the remembered start is the one that stayed. If the start was dragged
        // 2 km, the last waypoint is still 0 m from it and takes the new position.
        Distancia(end, rememberedStart_) <= Distancia(start, rememberedStart_) ? end = start : start = end;
        ForgetDerived();
    }
    // This is remembered even when there is no triangle, so that a later call can tell which end
    // has moved.
    rememberedStart_ = (*this)[0].Coord;
}
