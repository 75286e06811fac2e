#include "base/DecimalMark.h"
#include "base/TRegistroUsuario.h"
#include "canvas/IDCcoord.h"
#include "commands/Commands.h"
#include "geo/projections/DateLine.h"
#include "polylines/feature/ClosedAreas.h"
#include "settings/TConfig.h"

namespace {

// The vertex or segment under a pixel; -1: none.
int PartAt(TPolilineaCoords& feature, const TPointIG& pixel, IDCcoord& dc) {
    TPuntoCoord place;
    TDatosBuscarPunto search;
    search.proyeccion = static_cast<unsigned short>(dc.hProyeccion());
    search.flags = TDatosBuscarPunto::Vertices | TDatosBuscarPunto::SegmentsIfNoVertex;
    search.dist_max = float(Config->PickTolerancePixels * dc.EscalaMpix());
    if (!dc.cvar_inv(pixel, place) || !feature.Localiza_Punto_Polilinea(place, search)) return -1;
    return search.idx_punto >= 0 ? search.idx_punto : search.idx_segmento;
}

template <class Visit>
void ForEachVertexInside(TPolilineaCoords& feature, const TRectIG& r, IDCcoord& dc, Visit visit) {
    if (!feature.Calcula_Puntos_Proy(static_cast<unsigned short>(dc.hProyeccion()))) return;
    for (int i = 0; i < feature.puntos_proy.Numero(); i++) {
        TPointIG p;
        if (dc.cvar_matrix(feature.puntos_proy[i], p) && p.x >= r.left && p.x < r.right && p.y >= r.top &&
            p.y < r.bottom)
            visit(i, p);
    }
}

// The stroke's places, without those within `spacing` pixels of the one before, which is `former` at first.
std::vector<TPuntoCoord> PlacesOf(const VectorP<vector3D>& stroke, IDCcoord& dc, int spacing,
                                  std::optional<TPointIG> former) {
    std::vector<TPuntoCoord> places;
    for (const vector3D& point : stroke) {
        const TPointIG pixel(point.vec2D());
        TPuntoCoord place;
        if ((former && DistanciaTx(pixel, *former) <= spacing) || !dc.cvar_inv(pixel, place)) continue;
        place.alt = float(point.z);
        places.push_back(WithinHalfTurn(place));
        former = pixel;
    }
    return places;
}

}  // namespace

int TPolilineaCoords::Click_Edit(TPuntoCoord& p, long long& index, TElementoGPS*, DString&,
                                 unsigned short projection) {
    const int count = puntos.Numero();
    if (count && tipo == POLIL__PUNTO) return false;
    if (count && index == kFindPlace) {
        int segment, vertex;
        if (!Localiza_Segmento_Polilinea(p, segment, vertex, 0, projection)) return false;
        index = segment >= 0 ? segment : vertex;
    }
    index = std::clamp<long long>(index + 1, 0, count);
    const TPuntoCoord added = p;
    InsertVertices(int(index), {&added, 1});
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
    lineFrom(puntos.Numero() == 1 ? vertex : vertex + 1);
}

bool TPolilineaCoords::Desplaza_a(TPuntoCoord& p, int vertex, EMoveFlags flags) {
    if (!puntos.Existe(vertex)) return false;
    if (flags & DESPL_Try) return true;
    const TPuntoCoord place = p;
    const auto move = [&](TPuntoCoord& own) {
        own.lon = place.lon, own.lat = place.lat, own.alt = place.alt;
    };
    // a closed ring stays closed
    if (poly_counts || IsClosedArea(*this))
        ForEachRing([&](int first, int count) {
            const int last = first + count - 1;
            if ((vertex == first || vertex == last) && puntos[first] == puntos[last])
                move(puntos[first + last - vertex]);
        });
    move(puntos[vertex]);
    TeModifique();
    Calcula_Puntos_Proy(proy_puntos);
    return true;
}

bool TPolilineaCoords::Localiza_SubObjeto(const TPointIG& pixel, IDCcoord& dc, int& index) {
    const int part = PartAt(*this, pixel, dc);
    if (part >= 0) index = part;
    return part >= 0;
}

bool TPolilineaCoords::Elimina_SubObjeto(int vertex) {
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
    return marked == puntos.Numero();
}

void TPolilineaCoords::Busca_Estremos_Puntos_Rect(const TRectIG& r, int& first, int& last, IDCcoord& dc) {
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
        drawn.SetVertices(PlacesOf(stroke, dc, 0, std::nullopt));
        UseProjection(static_cast<unsigned short>(dc.hProyeccion()));
        Unifica_Poligonos(drawn, operation);
        return;
    }
    if (puntos.Numero() ? !puntos.Existe(vertex) : vertex != -1) return;

    int reached = PartAt(*this, end, dc);
    if (reached >= 0 && reached == vertex) return;
    // Where both ends of a round line lie at one place, the one that is nearer along the line is meant.
    const int last = puntos.Numero() - 1;
    TPointIG start, finish;
    if (reached >= 0 && last > 0 && dc.cvar(puntos[0], start) && dc.cvar(puntos[last], finish) &&
        DistanciaTx(start, finish) <= kStrokeSpacing) {
        MeasureSegments();
        const auto meant = [this, last](int place, int other) {
            if (place > 0 && place < last) return place;
            return Longitud_Tramo(0, other) > Longitud_Tramo(other, last) ? last : 0;
        };
        reached = meant(reached, vertex);
        vertex = meant(vertex, reached);
        longitudes.reset();  // they will differ
    }
    if (reached < 0 && vertex == 0) {  // the line grows at its start
        stroke.Invierte();
        vertex = -1;
    } else if (reached >= 0) {  // the stroke replaces what lies between
        if (reached < vertex) stroke.Invierte(), std::swap(reached, vertex);
        RemoveVertices(vertex + 1, reached - vertex - 1);
    }
    std::optional<TPointIG> former;
    if (TPointIG p; vertex >= 0 && dc.cvar(puntos[vertex], p)) former = p;
    InsertVertices(vertex + 1, PlacesOf(stroke, dc, kStrokeSpacing, former));
    TeModifique();
    Calcula_Puntos_Proy(proy_puntos);
}

bool TPolilineaCoords::GetEditStringParam(int vertex, DString& label, DString& value) {
    if (tipo_dato_aux != kKilometreValues || !puntos.Existe(vertex)) return false;
    const double kilometre = puntos[vertex].GetDatoAux(kKilometreValues);
    label = "Pk";
    const bool known = !std::isnan(kilometre);  // not of a vertex that was added later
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
    return kCopy | kCut | (EsModoProto() ? kPaste : 0);
}
