/*
 * Changes the vertices of a feature as the user clicks, drags and draws on a canvas. Pixels become
 * places through the canvas, and FindPart tells which vertex or segment lies under one. A drawn
 * stroke goes through Incluye_Polilinea_Dragada: with a polygon it is combined as an area, while a
 * line gets vertices where the stroke begins and ends, between which the stroke takes the place of
 * the old ones. As insertions shift the vertex numbers behind them, the order of the steps matters
 * throughout.
 */
#include "base/DecimalMark.h"
#include "base/TRegistroUsuario.h"
#include "canvas/IDCcoord.h"
#include "commands/Commands.h"
#include "geo/plane/Segments.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "polylines/feature/ClosedAreas.h"
#include "settings/TConfig.h"

namespace {

// The vertex under a pixel, or else the segment.
bool FindPart(TPolilineaCoords& feature, const TPointIG& pixel, IDCcoord& dc, TDatosBuscarPunto& search) {
    TPuntoCoord place;
    search.proyeccion = static_cast<unsigned short>(dc.hProyeccion());
    search.flags =
        TDatosBuscarPunto::Vertices | TDatosBuscarPunto::SegmentsIfNoVertex | TDatosBuscarPunto::WantPosition;
    // The tolerance is set in pixels and the search wants a distance, so it grows as the map is
    // zoomed out.
    search.dist_max = float(Config->PickTolerancePixels * dc.EscalaMpix());
    return dc.cvar_inv_superf(pixel, place) && feature.Localiza_Punto_Polilinea(place, search);
}

// The vertex under a pixel; between two the line gets one there. -1: it doesn't pass.
int MakeVertexAt(TPolilineaCoords& feature, const TPointIG& pixel, IDCcoord& dc) {
    TDatosBuscarPunto found;
    if (!FindPart(feature, pixel, dc, found)) return -1;
    if (found.idx_punto >= 0) return found.idx_punto;
    // This shifts the numbers of the vertices behind by one, and callers must correct those they
    // hold. On segment 3 the new vertex gets number 4.
    feature.InsertVertices(found.idx_segmento + 1, {&found.punto, 1});
    return found.idx_segmento + 1;
}

template <class Visit>
void ForEachVertexInside(TPolilineaCoords& feature, const TRectIG& r, IDCcoord& dc, Visit visit) {
    // The visitor must not change the vertices, as the loop runs over their projected copies. The
    // right and bottom borders don't belong to the rectangle. Vertices that the canvas can't show
    // are passed over.
    if (!feature.Calcula_Puntos_Proy(static_cast<unsigned short>(dc.hProyeccion()))) return;
    for (int i = 0; i < feature.puntos_proy.Numero(); i++) {
        TPointIG p;
        if (dc.cvar_matrix(feature.puntos_proy[i], p) && p.x >= r.left && p.x < r.right && p.y >= r.top &&
            p.y < r.bottom)
            visit(i, p);
    }
}

// The stroke's places, without those within `spacing` pixels of the one before, which is `former` at first,
// or of `next`, to which the line goes on.
std::vector<TPuntoCoord> PlacesOf(const VectorP<vector3D>& stroke, IDCcoord& dc, int spacing,
                                  std::optional<TPointIG> former, std::optional<TPointIG> next) {
    std::vector<TPuntoCoord> places;
    const auto isNear = [spacing](const TPointIG& pixel, const std::optional<TPointIG>& other) {
        return other && DistanciaTx(pixel, *other) <= spacing;
    };
    // A stroke's points hold pixels in x and y, and an altitude in z.
    for (const vector3D& point : stroke) {
        const TPointIG pixel(point.vec2D());
        TPuntoCoord place;
        // `former` moves on just when a place is kept, so small steps add up: with spacing 10,
        // after 0 the pixels 4 and 8 are dropped, 12 is kept and 16 is dropped again. Spacing 0
        // drops repeated pixels.
        if (isNear(pixel, former) || isNear(pixel, next) || !dc.cvar_inv_superf(pixel, place)) continue;
        place.alt = float(point.z);
        places.push_back(WithinHalfTurn(place));
        former = pixel;
    }
    return places;
}

// Judged in pixels, so it depends on the zoom whether a line with a small gap counts as round.
bool IsRound(const TPolilineaCoords& line, IDCcoord& dc, int pixels) {
    const int last = line.puntos.Numero() - 1;
    TPointIG start, finish;
    return last > 0 && dc.cvar(line.puntos[0], start) && dc.cvar(line.puntos[last], finish) &&
           DistanciaTx(start, finish) <= pixels;
}

double LengthOf(const VectorP<vector3D>& stroke, IDCcoord& dc) {
    double length = 0;
    // Pieces with an end that has no place on the map don't count, and neither does a negative
    // distance.
    TPuntoCoord from, to;
    for (int i = 1; i < stroke.Numero(); i++)
        if (dc.cvar_inv_superf(TPointIG(stroke[i - 1].vec2D()), from) &&
            dc.cvar_inv_superf(TPointIG(stroke[i].vec2D()), to))
            length += std::max(Distancia(from, to), 0.0);
    return length;
}

// Where a line comes by a place.
struct Passing {
    // With a share of 0 the place is this vertex itself.
    int vertex;
    double share, length;  // of the way to the next vertex; along the line, in pixels
};

// Once for each time that the line has been further off than `away`; for its own, the place `picked` itself.
std::vector<Passing> PassingsBy(const std::vector<vector2D>& line, int picked, double near, double away) {
    // Two limits keep a line that wavers around `near` from counting twice: a passing begins below
    // `near`, and another one can't begin before a vertex lies beyond `away`.
    std::vector<Passing> passings;
    double length = 0, nearest = -1;  // below 0: it has been away
    for (int i = 0; i < int(line.size()); i++) {
        const vector2D &place = line[picked], &from = line[i],
                       &to = line[std::min(i + 1, int(line.size()) - 1)];
        // At the last vertex both ends are the same, so the step is 0 and the share below must not
        // be divided by it.
        const double step = distancia(from, to);
        if (distancia(place, from) > away) nearest = -1;
        vector2D foot;
        if (i == picked || Distancia_Punto_Segmento(place, from, to, &foot) < 0) foot = from;
        const double off = distancia(place, foot);
        // The picked vertex is taken even if a nearer stretch came before. Its distance of 0 can't
        // be beaten, so it stays for the rest of this passing.
        if (i == picked || (off < near && (nearest < 0 || off < nearest))) {
            if (nearest < 0) passings.emplace_back();
            // There is one to overwrite: `nearest` is 0 or more just after a passing was added.
            passings.back() = {i, step > 0 ? distancia(from, foot) / step : 0,
                               length + distancia(from, foot)};
            nearest = off;
        }
        length += step;
    }
    return passings;
}

// Whether a line sets out from its vertex `from` in the direction opposite to `to`.
bool LeadsAway(const std::vector<vector2D>& line, int from, int to) {
    constexpr double kShare = 0.5, kBackwards = 0.05;  // of the distance between both
    const vector2D way = line[to] - line[from];
    const double apart = way.norma();
    const int step = to < from ? -1 : 1;
    double gone = 0;
    // Looks at the beginning of the way alone, up to half the distance between both. With 100
    // pixels between them it walks about 50, and a vertex more than 5 pixels behind the start
    // makes it true.
    for (int i = from; i != to && gone < kShare * apart; i += step) {
        gone += distancia(line[i], line[i + step]);
        if ((line[i + step] - line[from]) * way < -kBackwards * apart * apart) return true;
    }
    return false;
}

// On a way there and back a stroke may begin on one pass and end on the other, and would take all that lies
// between: the line leads away from one of its ends to come back to the other. If it comes by one of them
// nearer to the other, there it is meant to be.
void MeanSamePass(TPolilineaCoords& line, const VectorP<vector3D>& stroke, IDCcoord& dc, int& vertex,
                  int& reached) {
    constexpr double kAsLong = 1.2;
    constexpr double kBeside = 0.2, kAway = 0.5;  // of the distance between the stroke's ends
    std::vector<vector2D> pixels;
    // One entry for each vertex, so that vertex numbers serve for `pixels` too.
    for (const TPuntoCoord& place : line.Vertices()) {
        TPointIG p;
        dc.cvar(place, p);
        pixels.push_back(p.vec2D());
    }
    if (!LeadsAway(pixels, vertex, reached) && !LeadsAway(pixels, reached, vertex)) return;
    const double apart = distancia(pixels[vertex], pixels[reached]);
    double picked = 0, drawn = 0;
    for (int i = std::min(vertex, reached); i < std::max(vertex, reached); i++)
        picked += distancia(pixels[i], pixels[i + 1]);
    vector2D before = pixels[vertex];
    // Measured from vertex to vertex by way of the stroke, so that it compares with the stretch of
    // line picked.
    for (const vector3D& point : stroke)
        drawn += distancia(std::exchange(before, point.vec2D()), point.vec2D());
    drawn += distancia(before, pixels[reached]);
    // For a stroke of 100 pixels, a stretch of 110 is left as it is and one of 500 is looked into.
    if (picked < kAsLong * drawn) return;  // round a corner the stroke itself leads there and back
    double least = picked;
    std::optional<std::pair<Passing, Passing>> meant;
    // Tries the passings at both ends in pairs and takes the one with the shortest stretch
    // between. One end has to stay as picked, so at most the other moves to another pass.
    for (const Passing& start : PassingsBy(pixels, vertex, kBeside * apart, kAway * apart))
        for (const Passing& end : PassingsBy(pixels, reached, kBeside * apart, kAway * apart))
            if (const double between = std::abs(start.length - end.length);
                between < least && (start.vertex == vertex || end.vertex == reached))
                least = between, meant.emplace(start, end);
    if (!meant) return;
    const auto placeOf = [&](const Passing& passing) {
        TPuntoCoord place = line.puntos[passing.vertex];
        if (passing.share <= 0) return place;
        const TPuntoCoord& next = line.puntos[passing.vertex + 1];
        // Begun afresh so that nothing else of the vertex is carried over. The altitude is the
        // mean of both neighbours, whatever the share: between 100 and 200 it is 150.
        place = TPuntoCoord();
        place.InterpolaCoord(next, float(passing.share), line.puntos[passing.vertex]);
        place.alt = (line.puntos[passing.vertex].alt + next.alt) / 2;
        return place;
    };
    const bool forwards = meant->first.length <= meant->second.length;
    const auto [first, last] = forwards ? *meant : std::pair(meant->second, meant->first);
    // Both are worked out before the insertions, which would shift the numbers they are read by.
    const TPuntoCoord places[] = {placeOf(first), placeOf(last)};
    int begin = first.vertex, end = last.vertex;
    // The later place goes in first, as that leaves the number of the earlier one valid; the
    // second insertion then pushes `end` on by one. Between 2 and 3, and between 5 and 6: end
    // becomes 6, begin 3, and end 7.
    if (last.share > 0) line.InsertVertices(++end, {&places[1], 1});
    if (first.share > 0) line.InsertVertices(++begin, {&places[0], 1}), end++;
    // Back from the order along the line to the direction of the stroke.
    vertex = forwards ? begin : end, reached = forwards ? end : begin;
}

// Both ends of a round line lie at one place: the one that is nearer along the line is meant. False: the
// stroke leads past the start, and would take the place of all the rest.
bool MeanNearerEnds(TPolilineaCoords& line, const VectorP<vector3D>& stroke, IDCcoord& dc, int& vertex,
                    int& reached) {
    const int last = line.puntos.Numero() - 1;
    // Vertices may just have been inserted, so lengths kept from before don't fit any more.
    line.longitudes.reset();
    line.Calcula_Longitud_Tramos();
    const auto meant = [&line, last](int place, int other) {
        // An inner vertex is beyond doubt. For an end, the length along the line decides: with
        // last 10 and the other at 8, the short way is to 10.
        if (place > 0 && place < last) return place;
        return line.Longitud_Tramo(0, other) > line.Longitud_Tramo(other, last) ? last : 0;
    };
    // `reached` is settled first, and `vertex` is then judged by the settled one.
    reached = meant(reached, vertex);
    vertex = meant(vertex, reached);
    const double whole = line.Longitud_Tramo(0, last),
                 between = line.Longitud_Tramo(std::min(vertex, reached), std::max(vertex, reached)),
                 drawn = LengthOf(stroke, dc);
    line.longitudes.reset();  // they will differ
    // The stroke replaces the stretch whose length is closer to its own. Of 100 with 30 between, a
    // stroke of 35 fits the 30 and is accepted; one of 75 fits the remaining 70 and is refused.
    return std::abs(whole - between - drawn) >= std::abs(between - drawn);
}

}  // namespace

// The new vertex goes behind the one that `index` names, or, with kFindPlace, where the line
// passes the point; `index` returns as its number. False also comes back when the vertex was put
// in before the first of an existing line.
int TPolilineaCoords::Click_Edit(TPuntoCoord& p, long long& index, TElementoGPS*, DString&,
                                 unsigned short projection) {
    const int count = puntos.Numero();
    if (count && tipo == POLIL__PUNTO) return false;
    if (count && index == kFindPlace) {
        int segment, vertex;
        if (!Localiza_Segmento_Polilinea(p, segment, vertex, 0, projection)) return false;
        index = segment >= 0 ? segment : vertex;
    }
    // An index of -1 inserts at the front, and one too large at the end.
    index = std::clamp<long long>(index + 1, 0, count);
    const TPuntoCoord added = p;
    InsertVertices(int(index), {&added, 1});
    // The second vertex is the moment to close the ring: A and B become A, B, A, and later
    // vertices go in between.
    if (tipo == POLIL__POLIGONO && count == 1) AddVertex(puntos[0]);
    TeModifique();
    Calcula_Puntos_Proy(projection);
    return !count || index > 0;
}

void TPolilineaCoords::Pinta_Drag(IDCcoord& dc, const TPointIG& cursor, int vertex, int) {
    if (!puntos.Existe(vertex)) return;
    dc.SetPen(TColoresIG::Black);
    const auto lineFrom = [&](int i) {
        if (TPointIG p; puntos.Existe(i) && dc.cvar(ShownVertex(i), p)) dc.Line(p, cursor);
    };
    lineFrom(vertex - 1);
    // A single vertex has no neighbours, so the line is drawn from itself. Otherwise a neighbour
    // that doesn't exist draws nothing.
    lineFrom(puntos.Numero() == 1 ? vertex : vertex + 1);
}

bool TPolilineaCoords::Desplaza_a(TPuntoCoord& p, int vertex, EMoveFlags flags) {
    if (!puntos.Existe(vertex)) return false;
    // With this flag the call just asks whether the vertex could move.
    if (flags & DESPL_Try) return true;
    const TPuntoCoord place = p;
    const auto move = [&](TPuntoCoord& own) {
        // Other data of the vertex stay with it.
        own.lon = place.lon, own.lat = place.lat, own.alt = place.alt;
    };
    // a closed ring stays closed
    if (poly_counts || IsClosedArea(*this))
        ForEachRing([&](int first, int count) {
            const int last = first + count - 1;
            // The sum gives the opposite end: in a ring from 4 to 9, vertex 4 leads to 13 - 4 = 9.
            if ((vertex == first || vertex == last) && puntos[first] == puntos[last])
                move(puntos[first + last - vertex]);
        });
    // Comes after the rings, whose ends are recognised by being equal; moved earlier, this one
    // would no longer match its twin.
    move(puntos[vertex]);
    TeModifique();
    Calcula_Puntos_Proy(proy_puntos);
    return true;
}

bool TPolilineaCoords::Localiza_SubObjeto(const TPointIG& pixel, IDCcoord& dc, int& index) {
    TDatosBuscarPunto found;
    if (!FindPart(*this, pixel, dc, found)) return false;
    // The number is that of a vertex or of a segment, and the caller isn't told which.
    index = found.idx_punto >= 0 ? found.idx_punto : found.idx_segmento;
    return true;
}

bool TPolilineaCoords::Elimina_SubObjeto(int vertex) {
    // A vertex that has a twin is refused, like one that doesn't exist.
    if (int twin; !puntos.Existe(vertex) || Complex_Punto_Doble(vertex, twin)) return false;
    RemoveCorners(*this, vertex, 1);
    TeModifique();
    return true;
}

bool TPolilineaCoords::Selecciona_Puntos_Rect(const TRectIG& r, IDCcoord& dc) {
    dc.SetPen(TColoresIG::Black);
    dc.SetBrush(TColoresIG::Black);
    int marked = 0;
    ForEachVertexInside(*this, r, dc, [&](int, const TPointIG& p) {
        dc.Rectangle(TRectIG(p.x - 2, p.y - 2, p.x + 2, p.y + 2));
        marked++;
    });
    // True when all vertices lie inside, not when just some were marked.
    return marked == puntos.Numero();
}

void TPolilineaCoords::Busca_Estremos_Puntos_Rect(const TRectIG& r, int& first, int& last, IDCcoord& dc) {
    // Both stay -1 when no vertex lies inside. Vertices between the two found may still lie
    // outside.
    first = last = -1;
    ForEachVertexInside(*this, r, dc, [&](int i, const TPointIG&) {
        if (first < 0) first = i;
        last = i;
    });
}

void TPolilineaCoords::Incluye_Polilinea_Dragada(VectorP<vector3D>& stroke, IDCcoord& dc, int vertex,
                                                 const TPointIG& end, int operation) {
    constexpr int kStrokeSpacing = 10;
    if (tipo == POLIL__POLIGONO) {
        TPolilineaCoords drawn;
        drawn.tipo = POLIL__POLIGONO;
        drawn.SetVertices(PlacesOf(stroke, dc, 0, {}, {}));
        // Unifica_Poligonos refuses to work on a feature without a projection.
        UseProjection(static_cast<unsigned short>(dc.hProyeccion()));
        Unifica_Poligonos(drawn, operation);
        return;
    }
    // Looking for the ends may insert vertices, which have to go again if the stroke is refused
    // further down.
    const std::vector<TPuntoCoord> before(Vertices().begin(), Vertices().end());
    if (puntos.Numero() && vertex < 0 && stroke.Numero())
        vertex = MakeVertexAt(*this, TPointIG(stroke[0].vec2D()), dc);
    // A line with vertices needs a valid one to start from; an empty line takes nothing but -1.
    if (puntos.Numero() ? !puntos.Existe(vertex) : vertex != -1) return;

    const int count = puntos.Numero();
    int reached = MakeVertexAt(*this, end, dc);
    // A vertex inserted at or before the starting one pushes that on: with 5 as start and a new
    // vertex 3, the start is now 6.
    if (puntos.Numero() > count && reached <= vertex) vertex++;
    if (reached >= 0) MeanSamePass(*this, stroke, dc, vertex, reached);
    if (reached >= 0 && IsRound(*this, dc, kStrokeSpacing) &&
        !MeanNearerEnds(*this, stroke, dc, vertex, reached))
        return SetVertices(before);
    if (reached >= 0 && reached == vertex) {  // a loop comes back to where it began
        // Copied first, because the insertion may move the vertices in memory. The copy then
        // serves as the far end, with nothing in between to remove.
        const TPuntoCoord begin = puntos[vertex];
        InsertVertices(++reached, {&begin, 1});
    }
    if (reached < 0 && vertex == 0) {  // the line grows at its start
        // The stroke leads away from the start, so it is turned round and put in before vertex 0.
        stroke.Invierte();
        vertex = -1;
    } else if (reached >= 0) {  // the stroke replaces what lies between
        // Drawn against the direction of the line, the stroke has to be turned to fit between its
        // neighbours.
        if (reached < vertex) stroke.Invierte(), std::swap(reached, vertex);
        // Both ends stay: with 3 and 8, the four vertices from 4 to 7 go.
        RemoveVertices(vertex + 1, reached - vertex - 1);
    }
    const auto pixelOf = [&](int i) {
        TPointIG p;
        return puntos.Existe(i) && dc.cvar(puntos[i], p) ? std::optional(p) : std::nullopt;
    };
    // By now `vertex` and `vertex + 1` are the neighbours of the gap. Stroke points within 10
    // pixels of them are left out, which avoids tiny segments at the joints.
    InsertVertices(vertex + 1, PlacesOf(stroke, dc, kStrokeSpacing, pixelOf(vertex), pixelOf(vertex + 1)));
    TeModifique();
    Calcula_Puntos_Proy(proy_puntos);
}

bool TPolilineaCoords::GetEditStringParam(int vertex, DString& label, DString& value) {
    if (tipo_dato_aux != kKilometreValues || !puntos.Existe(vertex)) return false;
    const double kilometre = puntos[vertex].GetDatoAux(kKilometreValues);
    label = "Pk";
    const bool known = !std::isnan(kilometre);  // not of a vertex that was added later
    // An unknown kilometre is shown as -1.
    value = WithDecimalMark(DString() << (known ? kilometre : -1.0));
    return true;
}

void TPolilineaCoords::SetEditStringParam(int vertex, const DString& value) {
    if (puntos.Existe(vertex)) puntos[vertex].SetDatoAux(tipo_dato_aux, value.atof(true));
}

bool TPolilineaCoords::Asocia_Icono(const TDibIGyMask& icon, long long, const TPuntoCoord&) {
    Act_AttrLines().icono = const_cast<TDibIGyMask*>(&icon);
    TeModifique();
    return true;
}

int TPolilineaCoords::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    menu.Anyade_Comanda(CMD_ZoomToThisPoint);
    return true;
}

int TPolilineaCoords::PuedeCopiarCortarPegarBorrar() {
    constexpr int kCopy = 1, kCut = 2, kPaste = 4;
    // Bits that add up: 3 for copy and cut, 7 when pasting is possible as well.
    return kCopy | kCut | (EsModoProto() ? kPaste : 0);
}
