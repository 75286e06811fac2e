/*
 * Finds the features at a place or in a rectangle on the screen. A box around the place picks
 * candidates from the feature list, ShownFilter leaves out the hidden ones where a search respects
 * visibility, and the exact tests on outline or interior run last. Candidates come in painting
 * order, so the searches for an interior walk them backwards to meet the topmost first. Results
 * are positions in the set, or the features themselves when all hits are wanted.
 */
#include "canvas/IDCcoord.h"
#include "polylines/set/ShownFilter.h"
#include "settings/TConfig.h"

namespace {

using Search = TDatosBuscarPunto;

constexpr float kFallbackMetres = 100;

// A tolerance from 0 up is taken as metres; a negative one means the user's pixels, so 5 pixels at
// a scale of 2 give 10 metres. A result of 0 falls back to 100 metres.
float Reach(float tolerance, float scale) {
    const float metres = tolerance >= 0 ? tolerance : Config->PickTolerancePixels * scale;
    return metres > 0 ? metres : kFallbackMetres;
}

bool Encloses(TPolilineaCoords& feature, const TPuntoCoord& p) {
    return feature.tipo == POLIL__POLIGONO && feature.Punto_Interior(p);
}

// Without a fill, an airspace is a line with a ceiling that leads back to its start.
bool IsAirspaceAbove(TPolilineaCoords& feature, const TPuntoCoord& p) {
    // A closed triangle already has four vertices, as the first is repeated at the end; anything
    // shorter encloses no area.
    const std::span<const TPuntoCoord> outline = feature.Vertices();
    return feature.tipo == POLIL__LINEA && feature.attr_lines &&
           TAttrLines::IsAltitude(feature.attr_lines->altura_techo) && outline.size() > 3 &&
           outline.front() == outline.back() && feature.Punto_Interior(p);
}

}  // namespace

long long TCjtoPolilineasCoords::Localiza_Polilinea(const TPuntoCoord& p, TDatosBuscarPunto& search,
                                                    float tolerance, float scale) {
    // Reset before the first return, so a place that can't be projected leaves no former hit
    // behind.
    search.idx_poli = search.idx_poli2 = -1;
    vector2D place;
    if (!search.proyeccion || !TProyeccionStock(search.proyeccion).Coords_a_Proyeccion(p, place, -1))
        return -1;
    const float metres = search.dist_max = Reach(tolerance, scale);
    search.CalcDistMax();
    search.dist_origen = 0;
    if (!search.flags) search.flags = Search::Vertices | Search::SegmentsIfNoVertex;

    const auto answer = [&](const TPolilineaCoords* feature) {
        search.idx_poli2 = 0;
        return search.idx_poli = lineas.Busca_Numero(feature);
    };
    // The selected feature is tried before the filter exists, so it can be hit even when it is
    // hidden or others lie over it.
    if (Selected() && Selected()->Localiza_Punto_Polilinea(place, search)) return answer(Selected());
    ShownFilter filter(*this, scale);
    const std::vector<TPolilineaCoords*> near = lineas.Touching(BoxAround(p, metres));
    for (TPolilineaCoords* feature : near)
        if (filter.Shows(*feature) && feature->Localiza_Punto_Polilinea(place, search))
            return answer(feature);

    // The outlines gave no hit, so a hit inside a polygon must not name a vertex or segment.
    search.idx_punto = search.idx_segmento = -1;
    for (TPolilineaCoords* feature : near | std::views::reverse)
        if (search.marca1 && filter.Shows(*feature) && Encloses(*feature, p)) return answer(feature);
    return -1;
}

bool TCjtoPolilineasCoords::Localiza_Punto_Polilinea(const TPuntoCoord& p, TDatosBuscarPunto& search) {
    if (!lineas.Existe(search.idx_poli) || !lineas[search.idx_poli].proy_puntos) return false;
    search.dist_max = kFallbackMetres;
    return lineas[search.idx_poli].Localiza_Punto_Polilinea(p, search);
}

bool TCjtoPolilineasCoords::Localiza_Interior_Poligono(const TPuntoCoord& p, long long& index) {
    // A reach of 0 still gives a box of one unit to each side. No filter is applied here, so
    // hidden polygons count too.
    const std::vector<TPolilineaCoords*> near = lineas.Touching(BoxAround(p, 0));
    const auto topmost =
        std::find_if(near.rbegin(), near.rend(), [&](TPolilineaCoords* f) { return Encloses(*f, p); });
    index = topmost == near.rend() ? -1 : lineas.Busca_Numero(*topmost);
    return index >= 0;
}

bool TCjtoPolilineasCoords::Busca_Objetos_en(const TPuntoCoord& p, float scale,
                                             VectorP<TElementoGPS>& found) {
    const float metres = Reach(-1, scale);
    // The list may already hold elements; only those added here decide the result.
    const int former = found.Numero();
    ShownFilter filter(*this, scale);
    for (TPolilineaCoords* feature : lineas.Touching(BoxAround(p, metres))) {
        Search search;
        // The plane that it was painted on saves projecting it twice.
        search.proyeccion = feature->puntos_proy.Numero()
                                ? feature->proy_puntos
                                : static_cast<unsigned short>(proyeccion.GetHandle());
        search.flags = Search::Vertices | Search::Segments;
        search.dist_max = metres;
        if (filter.Shows(*feature) && (feature->Localiza_Punto_Polilinea(p, search) ||
                                       Encloses(*feature, p) || IsAirspaceAbove(*feature, p)))
            found.Anyade(feature);
    }
    return found.Numero() > former;
}

void TCjtoPolilineasCoords::Localiza_Polilinea_Rect(const TRectIG& r, int& line, int& first, int& last,
                                                    IDCcoord& dc) {
    line = first = last = -1;
    TPuntoCoord centre;
    if (!dc.cvar_inv(r.Centro(), centre)) return;
    constexpr double kAnywhere = 2e7;  // in perspective, pixels tell no distance
    // The whole diagonal is used, twice the distance from centre to corner: 30 by 40 pixels at a
    // scale of 2 reach 100 metres.
    const double metres = dc.modo ? kAnywhere : std::hypot(r.Ancho(), r.Alto()) * dc.EscalaMpix();
    ShownFilter filter(*this, float(dc.EscalaMpix()));
    for (TPolilineaCoords* feature : lineas.Touching(BoxAround(centre, metres))) {
        if (filter.Shows(*feature)) feature->Busca_Estremos_Puntos_Rect(r, first, last, dc);
        // The first candidate in painting order with a vertex in the rectangle wins, and only that
        // one vertex is reported.
        if (first < 0) continue;
        line = lineas.Busca_Numero(feature);
        last = first;
        return;
    }
}

bool TCjtoPolilineasCoords::Lineas_Interseccionables(int a, int b) const {
    if (!lineas.Existe(a) || !lineas.Existe(b)) return false;
    // Only two contours can be refused: heights 100 and 120 don't cross, while 100 and 100.5 count
    // as the same height.
    return lineas[a].tipo != POLIL__NIVEL || lineas[b].tipo != POLIL__NIVEL ||
           std::abs(lineas[a].Altura_Defecto() - lineas[b].Altura_Defecto()) < 1;
}
