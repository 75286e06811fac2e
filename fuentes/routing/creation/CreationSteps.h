#pragma once
#include "base/TMonitorProc.h"
#include "routing/creation/RoadPieces.h"
#include "routing/network/TDataCeldaNodos.h"

class TRedMapa;

// The steps of TRedCreator that only work on pieces and ends. Tolerances are in the units of stored points.

struct CreationCancelled {};

// Shows one step, and throws CreationCancelled when the user wants it to stop.
class CreationStep {
public:
    // a text that ends in "(" gets the count
    CreationStep(TMonitorProc& monitor, const char* text, size_t count);

    void Next() {
        if (++done_ % kItemsBetweenLooks == 0) Look();
    }

private:
    static constexpr int kItemsBetweenLooks = 256;

    void Look();

    TMonitorProc& monitor_;
    int done_ = 0;
};

// ---- Junctions.cpp ----
// Cuts lines once at each vertex that lies at another vertex, or with `everywhere` false only closed ones. No
// piece is left that makes up half a loop of its line: see RoadShape.
void Efectua_Cortes(RoadPieces& pieces, double tolerance, bool everywhere, TMonitorProc& monitor);
LineEnds JoinEnds(RoadPieces& pieces, double tolerance, TMonitorProc& monitor);  // and drops the geometry
void MarkBorderEnds(LineEnds& ends, const RoadPieces& pieces, const TRedMapa& reference);
void Separa_Nodos_8(LineEnds& ends, RoadPieces& pieces);  // junctions with more roads than a node can have

// ---- Simplification.cpp: for the fast network ----
void ConectaFerrys(LineEnds& ends, RoadPieces& pieces, TMonitorProc& monitor);
void Elimina_Nodos1_Cortos(LineEnds& ends, RoadPieces& pieces);
void Simplifica_Grafo(LineEnds& ends, RoadPieces& pieces, TMonitorProc& monitor);

// ---- NetworkCells.cpp ----
// Numbers the ends anew, cell by cell. The cells that it gives have only their rectangles and first nodes.
std::vector<TDataCeldaNodos> Separa_Por_Celdas(LineEnds& ends, RoadPieces& pieces, int maxNodes,
                                               TMonitorProc& monitor);
// Fills them, and gives the network its border nodes.
void Crea_RedDefinitiva(TRedMapa& network, std::vector<TDataCeldaNodos>& cells, const LineEnds& ends,
                        const RoadPieces& pieces, TMonitorProc& monitor);
