/*
 * Repairs the features of a sheet in place: broken river lines are joined into longer ones, and
 * the vertices of tree rows become features of their own. For the rivers, a RiverJoiner indexes
 * the ends of the candidate lines, then grows one river at a time from both ends, removing each
 * line it takes in. The joiner works by index, so removed lines leave gaps that are closed only
 * after the last river.
 */
#include "mapimport/sheets/SheetRepair.h"

#include "geo/positions/Distances.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

constexpr double kTouchingMetres = 1, kNearMetres = 50;
constexpr int kNoContinuation = -1;

// How well a line of that layer continues a river: the lower, the better.
int RankOf(int layer) {
    // A lack of rank would sort before the best one, so the constructor keeps such lines out of
    // the index.
    constexpr int kCrossings[] = {16, 17, 20, 211};
    return IsSheetRiver(layer)                     ? 0
           : layer == SHEET_HiddenRiver            ? 1
           : std::ranges::count(kCrossings, layer) ? 2
                                                   : kNoContinuation;
}

double EndsApart(const TPolilineaCoords& line) {
    return Distancia(line.Vertices().front(), line.Vertices().back());
}

class RiverJoiner {
public:
    explicit RiverJoiner(TCjtoPolilineasCoords& set) : set_(set) {
        for (int i = 0; i < set.Numero(); i++)
            if (RankOf(set[i].capa_id) != kNoContinuation && set[i].puntos.Numero() > 1) NoteEnds(i);
    }

    void Extend(int river) {
        TPolilineaCoords& line = set_[river];
        // A closed ring isn't extended. Both neighbours are sought before either is absorbed, so a
        // line that fits both ends is taken once, at the front. Each further round removes a line,
        // so the loop ends.
        for (bool grows = EndsApart(line) > 0; grows;) {
            const int before = LocalizaOtraPolilineaAgua(river, line.Vertices().front()),
                      after = LocalizaOtraPolilineaAgua(river, line.Vertices().back());
            if (before >= 0) Absorb(line, before, false);
            if (after >= 0 && after != before) Absorb(line, after, true);
            grows = (before >= 0 || after >= 0) && EndsApart(line) >= kTouchingMetres;
        }
        // Lets rivers that are extended later find this one at its new ends.
        NoteEnds(river);
        if (EndsApart(line) < kNearMetres) line.tipo = POLIL__POLIGONO;
    }

private:
    // An end that has moved is looked at in vain.
    void NoteEnds(int i) {
        for (const TPuntoCoord& end : {set_[i].Vertices().front(), set_[i].Vertices().back()})
            ends_.Insert(IndexBox::Around(end.Lon(), end.Lat()), i);
    }

    // The only one of the best kind among those that touch the point, or else among those near it; -1: none.
    int LocalizaOtraPolilineaAgua(int river, const TPuntoCoord& point) const {
        constexpr double kMetresPerDegree = 110000;
        // A degree of longitude shrinks with latitude, so the box widens: about 0.0006 degrees at
        // latitude 40. The distance in metres decides below.
        const double reach = kNearMetres / kMetresPerDegree / std::cos(point.Lat() * std::numbers::pi / 180);
        // Touching sorts before near, then comes the rank: a crossing at 0.5 m beats a river at 20
        // m. Two touching rivers are a tie, and neither is taken.
        std::map<std::pair<bool, int>, std::set<int>> found;
        for (const BoxIndex::Id id :
             ends_.TouchingSorted(IndexBox::Around(point.Lon(), point.Lat(), reach))) {
            const int i = int(id);
            if (i == river || !set_.lineas.Existe(i)) continue;
            const double metres = std::min(Distancia(point, set_[i].Vertices().front()),
                                           Distancia(point, set_[i].Vertices().back()));
            if (metres < kNearMetres) found[{metres >= kTouchingMetres, RankOf(set_[i].capa_id)}].insert(i);
        }
        return found.empty() || found.begin()->second.size() > 1 ? -1 : *found.begin()->second.begin();
    }

    void Absorb(TPolilineaCoords& river, int other, bool atEnd) {
        TPolilineaCoords& line = set_[other];
        const TPuntoCoord end = atEnd ? river.Vertices().back() : river.Vertices().front();
        // The line is turned so that its nearer end meets the river: its front if added at the
        // end, its back if added at the start.
        if ((Distancia(end, line.Vertices().front()) > Distancia(end, line.Vertices().back())) == atEnd)
            line.Invertir();
        atEnd ? river.Anyade_Puntos_Final(line) : river.Anyade_Puntos_Inicio(line);
        set_.RemoveLeavingGap(other);
    }

    TCjtoPolilineasCoords& set_;
    BoxIndex ends_;
};

}  // namespace

bool IsSheetRiver(int layer) {
    constexpr int kRivers[] = {271, 282, 287};
    return std::ranges::count(kRivers, layer);
}

void CNIG_Unir_Rios(TCjtoPolilineasCoords& set) {
    constexpr int kFewestPoints = 4;
    set.lineas.DropIndex();
    RiverJoiner joiner(set);
    // Existence is tested first, as an earlier river may have absorbed this line. Lines with fewer
    // points start no river but can still be absorbed.
    for (int i = 0; i < set.Numero(); i++)
        if (set.lineas.Existe(i) && IsSheetRiver(set[i].capa_id) && set[i].tipo == POLIL__LINEA &&
            set[i].puntos.Numero() >= kFewestPoints)
            joiner.Extend(i);
    set.CloseGaps();
    set.Crea_Rects();
}

void CNIG_Separa_Alineacion_Arboles(TCjtoPolilineasCoords& set) {
    // The count is taken beforehand because the loop appends trees. The row itself stays.
    for (int i = 0, count = set.Numero(); i < count; i++) {
        const TPolilineaCoords& row = set[i];
        if (row.capa_id != SHEET_TreeRow || row.puntos.Numero() < 2) continue;
        for (const TPuntoCoord& place : row.Vertices()) {
            TPolilineaCoords& tree = set.NewFeature();
            tree.Asigna_Atributos(row);
            tree.AddVertex(place);
        }
    }
    set.Crea_Rects();
}
