// A quad as a cell of an elevation model.
#include "dem3d/grid/Tdem.h"
#include "geo/projections/TProyeccion.h"
#include "tracks/flight/TQuadProy.h"

namespace {

// The four corners, then the nodes beside them. "Up" is towards y1, "right" towards x1.
enum Node { C0, C1, C2, C3, Above0, Above1, LeftOf1, LeftOf2, Below2, Below3, RightOf3, RightOf0, kNodes };

// In cells from (x0, y0).
constexpr std::pair<int, int> kOffsets[kNodes] = {{1, 1},  {0, 1},  {0, 0},  {1, 0},  {1, 2}, {0, 2},
                                                  {-1, 1}, {-1, 0}, {0, -1}, {1, -1}, {2, 0}, {2, 1}};
// Of each corner: above, left, right, below.
constexpr Node kNeighbours[][4] = {{Above0, C1, RightOf0, C3},
                                   {Above1, LeftOf1, C0, C2},
                                   {C1, LeftOf2, C3, Below2},
                                   {C0, C2, RightOf3, Below3}};

// False for a hole, or when the node's place cannot be found or projected.
bool ProjectNode(const Tdem& dem, int column, int row, const TProyeccion& projection, vector3D& projected) {
    constexpr float kLowestLand = -200;
    constexpr int kFinestLevel = 1;
    TPuntoCoord place;
    if (!dem.Obten_Punto(column, row, place, kFinestLevel) || dem.IsHole(place.alt)) return false;
    // This must follow the hole test, since kHole is below -200 too and would become ground at
    // height 0. A sample of -500 turns into 0, one of -150 stays.
    if (place.alt < kLowestLand) place.alt = 0;
    return projection.Coords_a_Proyeccion(place, projected, -1);
}

}  // namespace

// On failure `corners`, `centre` and `normal` keep what they held, as nothing is stored before all
// four corners are known.
bool TQuadProy::Calculate(const TProyeccion& projection, bool smooth) {
    if (!dem) return false;
    // Offsets of -1 and 2 reach one quad outside: with x0 = 8 and x1 = 12 the columns are 4, 8, 12
    // and 16.
    const auto column = [&](int node) { return x0 + kOffsets[node].first * (x1 - x0); };
    const auto row = [&](int node) { return y0 + kOffsets[node].second * (y1 - y0); };
    vector3D points[kNodes];
    bool valid[kNodes] = {};
    for (int node = 0; node < (smooth ? kNodes : Above0); node++) {
        valid[node] = ProjectNode(*dem, column(node), row(node), projection, points[node]);
        // A missing outer node does not spoil the quad; `valid` tells Set_Normal about it.
        if (!valid[node] && node <= C3) return false;
    }
    centre = (points[C0] + points[C1] + points[C2] + points[C3]) / 4;
    for (int corner = C0; corner <= C3; corner++) {
        corners[corner].position = points[corner];
        if (const auto& [a, b, c, d] = kNeighbours[corner]; smooth)
            Set_Normal(corner, points, a, b, c, d, valid);
        else
            corners[corner].normal =
                dem->Obten_Normal(column(corner), row(corner), projection, -1, -1, NORMAL_Four, -1);
    }
    Calcula_Normal_Central();
    // Keeps the quad's normal on the positive z side; the corner normals are not turned here.
    if (normal.z < 0) normal = -normal;
    return true;
}
