/*
 * Works on whole features by where they lie: joins lines at their ends, merges polygons, marks
 * features covered by earlier ones, divides a line into stretches on and off the set, and hands
 * the names of labels to features nearby. Joining, covering and labelling get their candidates
 * from Touching and then look closer. Features that are used up leave an empty slot, so positions
 * stay good while a loop runs, and CloseGaps comes after it.
 */
#include "base/TMonitorProc.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "geo/positions/Distances.h"
#include "polylines/set/ShownFilter.h"

namespace {

using Search = TDatosBuscarPunto;

struct Partner {
    TPolilineaCoords* line = nullptr;
    bool byLastVertex = false;
};

Partner NearestEnd(TCjtoPolilineasCoords& set, const TPolilineaCoords& own, const TPuntoCoord& place) {
    constexpr double kReach = 5;
    Partner best;
    // The next number above the reach lets the strict comparison accept a gap of exactly 5. Of
    // equal gaps the first one found stays.
    double least = std::nextafter(kReach, HUGE_VAL);
    for (TPolilineaCoords* line : set.lineas.Touching(BoxAround(place, kReach))) {
        if (line == &own || line->puntos.Numero() < 2) continue;
        for (const bool last : {false, true})
            if (const double gap =
                    Distancia(last ? line->Vertices().back() : line->Vertices().front(), place);
                gap < least)
                least = gap, best = {line, last};
    }
    return best;
}

Partner NearerEnd(TPolilineaCoords& line, const TPuntoCoord& place) {
    constexpr double kReach = 1;
    if (!line.puntos.Numero()) return {};
    const double toFirst = Distancia(line.Vertices().front(), place),
                 toLast = Distancia(line.Vertices().back(), place);
    // At equal distances the last vertex wins, which is also the answer for a line of a single
    // vertex.
    return std::min(toFirst, toLast) > kReach ? Partner() : Partner{&line, toLast <= toFirst};
}

void TakeMissingName(TPolilineaCoords& whole, const TPolilineaCoords& part) {
    if (whole.nombre.strlen() || !part.nombre.strlen()) return;
    whole.nombre = part.nombre;
    if (whole.datos_dbf) whole.datos_dbf->SetName(part.nombre);
}

void AddStretch(TCjtoPolilineasCoords& set, const TPolilineaCoords& whole, int first, int last) {
    // A single vertex makes no stretch.
    if (last > first) {
        auto* stretch = new TPolilineaCoords;
        stretch->Asigna(whole, first, last);
        set.Anyade(*stretch);
    }
}

}  // namespace

int TCjtoPolilineasCoords::Une_Lineas(int line, int vertex, bool onlyFind, bool keepSlots, int other) {
    if (!lineas.Existe(line) || other == line || (other >= 0 && !lineas.Existe(other))) return -1;
    TPolilineaCoords& own = lineas[line];
    // Lines are joined at an end, so a vertex in between is refused.
    if (!own.puntos.Numero() || (vertex != 0 && vertex != own.puntos.Numero() - 1)) return -1;
    const TPuntoCoord place = own.puntos[vertex];
    const Partner partner = other < 0 ? NearestEnd(*this, own, place) : NearerEnd(lineas[other], place);
    other = lineas.Busca_Numero(partner.line);
    if (other < 0 || onlyFind) return other;

    const std::span<const TPuntoCoord> all = partner.line->Vertices();
    // The partner's vertex at the joint is left out, since `own` has one there. A, B, C joined at
    // C with C, D, E takes D, E and becomes A to E.
    const auto beyondJoint = all.subspan(partner.byLastVertex ? 0 : 1, all.size() - 1);
    std::vector<TPuntoCoord> added(beyondJoint.begin(), beyondJoint.end());
    // The vertices must run away from the joint at the end of `own`, and towards it at the start.
    // Joined at C, the partner E, D, C gives E, D, which is turned into D, E; joined at A, the
    // partner X, Y, A gives X, Y, which goes in front as it is.
    if (partner.byLastVertex == (vertex != 0)) std::ranges::reverse(added);
    own.InsertVertices(vertex == 0 ? 0 : own.puntos.Numero(), added);
    own.VerticesChanged();
    TakeMissingName(own, *partner.line);
    if (own.ext_routing && partner.line->ext_routing)
        own.ext_routing->Unifica_Con(*partner.line->ext_routing);

    if (other == linea_sel) linea_sel = line;
    RemoveLeavingGap(other);
    // The caller goes on using its positions, and has to call CloseGaps and TeModifique itself
    // when done.
    if (keepSlots) return line;
    CloseGaps();
    own.TeModifique();
    return lineas.Busca_Numero(&own);
}

bool TCjtoPolilineasCoords::FuncPolyUnibles(const TPolilineaCoords& a, const TPolilineaCoords& b) {
    const auto kind = [](const TPolilineaCoords& line) {
        // A line without road data counts as one with speed 0 and no toll, so the two can match.
        const TExtRoutingInfo* road = line.ext_routing.get();
        return std::tuple(line.capa_id, road ? road->speed : 0,
                          road ? road->flags & TExtRoutingInfo::Toll : 0);
    };
    return kind(a) == kind(b);
}

void TCjtoPolilineasCoords::Unifica_Poligonos(const int* positions, int count, int operation) {
    if (count < 2 || !lineas.Existe(positions[0])) return;
    const int first = positions[0];
    TPolilineaCoords& whole = lineas[first];
    if (!whole.proy_puntos) whole.UseProjection(static_cast<unsigned short>(proyeccion.GetHandle()));
    for (const int other : std::span(positions + 1, count - 1)) {
        // A line that was joined has left its slot empty, so a position listed twice is passed
        // over the second time.
        if (other == first || !lineas.Existe(other)) continue;
        if (whole.tipo == POLIL__POLIGONO) {
            whole.Unifica_Poligonos(lineas[other], operation);
            if (operation == POLY_Union) TakeMissingName(whole, lineas[other]);
        } else if (Une_Lineas(first, 0, false, true, other) < 0)
            Une_Lineas(first, whole.puntos.Numero() - 1, false, true, other);
    }
    CloseGaps();
    whole.TeModifique();
}

void TCjtoPolilineasCoords::Simplifica_Mapa(double tolerance, TMonitorProc& monitor,
                                            unsigned short projection) {
    Search search;
    search.proyeccion = projection;
    search.flags = Search::Vertices | Search::Segments;
    for (int i = 0; i < Numero() && !monitor.HayStop(); i++) {
        if (!lineas.Existe(i)) continue;
        TPolilineaCoords& feature = lineas[i];
        const auto liesOnEarlier = [&](const TPuntoCoord& p) {
            for (TPolilineaCoords* earlier : lineas.Touching(BoxAround(p, tolerance))) {
                // Touching answers in list order, so reaching the feature itself ends the earlier
                // ones. Of two equal lines the first stays and the second is covered.
                if (earlier == &feature) break;
                search.dist_max = float(tolerance);
                // What is covered already covers nothing else, so a feature is always judged by
                // ones that stay.
                if (earlier->capa_id != LAYER_Covered && earlier->rect.Rect_Contacto(feature.rect) &&
                    earlier->Localiza_Punto_Polilinea(p, search))
                    return true;
            }
            return false;
        };
        if (std::ranges::all_of(feature.Vertices(), liesOnEarlier)) feature.capa_id = LAYER_Covered;
    }
    Crea_Rects();
}

void TCjtoPolilineasCoords::Recorta_Por_Polilineas_Nuevas(const TPolilineaCoords& line,
                                                          TCjtoPolilineasCoords& off,
                                                          TCjtoPolilineasCoords& along,
                                                          unsigned short projection) {
    constexpr float kReach = 1;
    std::vector<char> onSet;
    for (const TPuntoCoord& p : line.Vertices()) {
        Search search;
        search.proyeccion = projection;
        search.flags = Search::Vertices;
        onSet.push_back(Localiza_Polilinea(p, search, kReach, 0) >= 0);
    }
    const int count = int(onSet.size());
    // Each turn takes a run of vertices that are all on the set or all off it. With off, off, on,
    // on, off, vertices 0 to 2 go to `off`, 2 to 3 to `along`, and 3 to 4 to `off`.
    for (int first = 0, end = 0; first < count; first = end) {
        while (end < count && onSet[end] == onSet[first]) end++;
        if (onSet[first])
            AddStretch(along, line, first, end - 1);
        else  // with the segments that lead to the set
            AddStretch(off, line, std::max(first - 1, 0), std::min(end, count - 1));
    }
}

void TCjtoPolilineasCoords::Vincular_Etiqutas_Entidades(int targetLayer, int labelLayer, bool skipKilometres,
                                                        double metres) {
    const auto isLabel = [&](const TPolilineaCoords& f) {
        if (!f.puntos.Numero() || (skipKilometres && f.nombre.View().starts_with("K."))) return false;
        return labelLayer >= 0 ? f.capa_id == labelLayer
                               : (f.tipo == POLIL__PUNTO || f.puntos.Numero() == 1) && f.nombre.strlen();
    };
    for (int i = Numero() - 1; i >= 0; i--) {
        if (!lineas.Existe(i) || !isLabel(lineas[i])) continue;
        const TPolilineaCoords& label = lineas[i];
        const TPuntoCoord place = label.puntos[0];
        const TRectCoordi box = BoxAround(place, std::max(metres, 0.0));
        const auto isNear = [&](const TPuntoCoord& p) {
            // The same place counts as near even when `metres` is 0, where the distance test would
            // refuse it.
            return p == place || (box.Punto_Interior(p) && Distancia(p, place) < metres);
        };
        for (TPolilineaCoords* target : lineas.Touching(box)) {
            // A feature that has a name keeps it, so where several labels are near, the one later
            // in the list, which is tried first, names it.
            if (target == &label || target->nombre.strlen() ||
                (targetLayer >= 0 && target->capa_id != targetLayer) ||
                std::ranges::none_of(target->Vertices(), isNear))
                continue;
            target->nombre = label.nombre;
            // The label is removed after its name was copied, and the loop ends here because
            // `label` is gone. A label that finds no target stays in the set.
            RemoveLeavingGap(i);
            break;
        }
    }
    CloseGaps();
}
