/*
 * Works out the normals, the area and the values between the corners of a four-cornered face.
 * Set_Altura_Punt changes a corner and then renews the central normal and area through
 * Calcula_Normal_Central, while the two provisional getters interpolate from whatever the corners
 * hold at that time.
 */
#include "tracks/flight/TQuadProy.h"

namespace {

vector3D Upward(const vector3D& v) { return v.z < 0 ? -v : v; }

vector3D Unit(vector3D v) {
    v.Normalizate();
    return v;
}

// At 3 between 2 and 6 it is 0.25. A cell without extent gives 0 rather than a division by zero.
double Share(int at, int from, int to) { return from == to ? 0 : double(at - from) / (to - from); }

vector3D Interpolated(const TQuadProy& quad, vector3D TQuadProy::Corner::*value, int column, int row) {
    const double across = Share(column, quad.x0, quad.x1), along = Share(row, quad.y0, quad.y1);
    const auto edge = [&](int at_x0, int at_x1) {
        return quad.corners[at_x0].*value * (1 - across) + quad.corners[at_x1].*value * across;
    };
    // Corners 2 and 3 lie on row y0, 1 and 0 on row y1. In the middle of the cell each corner
    // weighs a quarter.
    return edge(2, 3) * (1 - along) + edge(1, 0) * along;
}

}  // namespace

int TExtremosFin::Set(bool a, bool b, bool c, bool d) {
    constexpr int kOtherBits = 0xF0;
    // With `a` and `c` set this is 1 + 4 = 5, which turns bits of 0xF2 into 0xF5.
    const int flags = a | b << 1 | c << 2 | d << 3;
    bits = uint8_t((bits & kOtherBits) | flags);
    return flags;
}

void SetAlphaColor(TColorIG& colour, int alpha) { colour.SetAlpha(colour.Alpha() | alpha); }

vector3D Calcula_Normal(const vector3D* normals, int a, int b, int c, int d) {
    return Unit(normals[a] + normals[b] + normals[c] + normals[d]);
}

void TQuadProy::Calcula_Normal_Central() {
    const vector3D u = corners[0].position - corners[1].position,
                   v = corners[0].position - corners[3].position;
    // The area of the parallelogram on the two edges at corner 0; corner 2 has no part in it. The
    // normal has length 1 only where these edges are at right angles.
    area = Producto_Vectorial(v, u).norma();
    normal = Producto_Vectorial(Unit(v), Unit(u));
}

void TQuadProy::Set_Normal(int corner, const vector3D* points, int a, int b, int c, int d,
                           const bool* valid) {
    const auto towards = [&](int i) { return Unit(points[i] - corners[corner].position); };
    vector3D sum(0, 0, 0);
    // The pairs go round the corner and never join opposite neighbours. If one neighbour is
    // invalid, two of the four triangles remain. Upward keeps the order within a pair from turning
    // a normal over.
    for (const auto& [p, q] : {std::pair(b, a), {d, b}, {c, d}, {a, c}})
        if (valid[p] && valid[q]) sum = sum + Upward(Producto_Vectorial(towards(p), towards(q)));
    corners[corner].normal = Unit(sum);
}

double TQuadProy::Altura_Provisional(int column, int row) const {
    return Interpolated(*this, &Corner::position, column, row).z;
}

vector3D TQuadProy::Normal_Provisional(int column, int row) const {
    return Interpolated(*this, &Corner::normal, column, row);
}

void TQuadProy::Set_Altura_Punt(int column, int row, double height, bool valid, const vector3D* its_normal) {
    // Leaves before anything changes, since only corner nodes can be stored.
    if ((column != x0 && column != x1) || (row != y0 && row != y1)) return void(misses++);
    Corner& corner = corners[row == y1 ? (column == x1 ? 0 : 1) : (column == x0 ? 2 : 3)];
    corner.position.z = height;
    corner.height_valid = valid;
    if (its_normal) corner.normal = *its_normal;
    Calcula_Normal_Central();
}
