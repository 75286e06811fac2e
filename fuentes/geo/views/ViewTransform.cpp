/*
 * Converts points between world and screen with matrices whose inverses are held beside them. modo
 * picks the path: 0 is affine and mostly needs no division, other values divide by the last
 * coordinate, and 2 takes points with a height through the 4x4 matrix. A divisor of 0 or less
 * means that the point isn't in front. Pushing a transformation changes a matrix and its inverse
 * together, so both directions stay in step; the 3x3 and 4x4 matrices have separate stacks and are
 * pushed by separate calls.
 */
#include "geo/views/ViewTransform.h"

#include "base/Platform.h"
#include "geo/plane/Segments.h"

namespace {
// Ignores the third row, so it is exact only for matrices where that row is 0 0 1.
vector2D Affine(const TMatriz3& a, double x, double y) {
    return {a.m[0][0] * x + a.m[0][1] * y + a.m[0][2], a.m[1][0] * x + a.m[1][1] * y + a.m[1][2]};
}

// Divided by the third coordinate, which tells whether the point lies in front.
bool ProjectPoint(const TMatriz3& a, double x, double y, vector2D& out) {
    // A w of 2 turns (300, 200) into pixel (150, 100). A point behind gets a value too, so look at
    // the result before using the pixel.
    double w = a.m[2][0] * x + a.m[2][1] * y + a.m[2][2];
    vector2D p = Affine(a, x, y);
    out = {p.x / w, p.y / w};
    return w > 0;
}

vector4D Homogeneous(const TMatriz4& a, double x, double y, double z) { return a * vector4D{x, y, z, 1}; }

TPointIG Round(const vector2D& p) { return {TruncInt(p.x + 0.5), TruncInt(p.y + 0.5)}; }

// With compose off, t replaces now. Points are columns, so t * now applies t last, in pixels, and
// now * t applies it before, in world units: with now doubling and t adding 10, 5 becomes 20 or
// 30.
template <class Matrix>
Matrix Composed(const Matrix& now, const Matrix& t, bool first, bool compose) {
    if (!compose) return t;
    return first ? t * now : now * t;
}
}  // namespace

bool TInterfaceGraficoCVAR::cvar_matrix(const vector2D& p, vector2D& out) const {
    if (modo != 0) return ProjectPoint(world_to_screen, p.x, p.y, out);
    out = Affine(world_to_screen, p.x, p.y);
    return true;
}

bool TInterfaceGraficoCVAR::cvar_matrix(const vector2D& p, TPointIG& out) const {
    vector2D pixel;
    // The qualified name keeps the call in this class, even if a derived one overrides the
    // function.
    bool inFront = TInterfaceGraficoCVAR::cvar_matrix(p, pixel);
    out = Round(pixel);
    return inFront;
}

// out, and isInFront if given, must be at least as long as p. One point behind makes the result
// false, but the others are still converted.
bool TInterfaceGraficoCVAR::cvar_matrix(std::span<const vector2D> p, std::span<TPointIG> out,
                                        char* isInFront) const {
    if (isInFront) std::fill_n(isInFront, p.size(), 1);
    if (modo == 0) {
        const TMatriz3 a = world_to_screen;
        for (size_t i = 0; i < p.size(); i++) out[i] = Round(Affine(a, p[i].x, p[i].y));
        return true;
    }
    bool all = true;
    for (size_t i = 0; i < p.size(); i++) {
        const bool ok = cvar_matrix(p[i], out[i]);
        if (isInFront) isInFront[i] = ok;
        all &= ok;
    }
    return all;
}

bool TInterfaceGraficoCVAR::cvar_matrix(const vector2Df& p, TPointIG& out) const {
    return TInterfaceGraficoCVAR::cvar_matrix(ToVector2Dd(p), out);
}

bool TInterfaceGraficoCVAR::cvar_matrix(const vector2Df& p, vector2D& out) const {
    TInterfaceGraficoCVAR::cvar_matrix(ToVector2Dd(p), out);
    return true;
}

bool TInterfaceGraficoCVAR::cvar_matrix(const vector3D& p, TPointIG& out) const {
    if (modo != 2) return TInterfaceGraficoCVAR::cvar_matrix(vector2D(p.x, p.y), out);
    vector4D s = Homogeneous(world_to_screen4, p.x, p.y, p.z);
    out = {TruncInt(s.x / s.w), TruncInt(s.y / s.w)};
    return s.w > 0;
}

bool TInterfaceGraficoCVAR::cvar_matrix(const vector3Df& p, TPointIG& out) const {
    return TInterfaceGraficoCVAR::cvar_matrix(vector3D(p.x, p.y, p.z), out);
}

bool TInterfaceGraficoCVAR::cvar_matrix(const vector3D& p, vector2D& out) const {
    if (modo != 2 && !(modo3D && use4_for_3d))
        return TInterfaceGraficoCVAR::cvar_matrix(vector2D(p.x, p.y), out);
    vector4D s = Homogeneous(world_to_screen4, p.x, p.y, p.z);
    // With w this close to 0, out keeps what the caller had in it.
    if (std::fabs(s.w) > 1e-9) out = {s.x / s.w, s.y / s.w};
    return s.w > 0;
}

bool TInterfaceGraficoCVAR::cvar_matrix(const vector3D& p, vector3D& out) const {
    if (modo == 2 || (modo3D && use4_for_3d)) {
        vector4D s = Homogeneous(world_to_screen4, p.x, p.y, p.z);
        out = {s.x / s.w, s.y / s.w, s.z / s.w};
        return s.w > 0;
    }
    if (modo == 0) {
        out = world_to_screen * p;
        return true;
    }
    vector2D pixel;
    bool inFront = ProjectPoint(world_to_screen, p.x, p.y, pixel);
    out = {pixel, 1};
    return inFront;
}

// Leaves the division to the caller: (300, 200, 2) stands for pixel (150, 100). In modo 2, heights
// within 1 of the ground count as ground and take the 3x3 matrix.
bool TInterfaceGraficoCVAR::cvarw_matrix(const vector3D& p, vector3D& out) const {
    if (modo == 0) {
        out = {Affine(world_to_screen, p.x, p.y), 1};
    } else if (modo == 2 && std::fabs(p.z) >= 1) {
        vector4D s = Homogeneous(world_to_screen4, p.x, p.y, p.z);
        out = {s.x, s.y, s.w};
    } else {
        out = world_to_screen * vector3D(p.x, p.y, 1);
    }
    return out.z > 0;
}

bool TInterfaceGraficoCVAR::cvar_matrixInt(const TPointIG& p, TPointIG& out, int) const {
    vector2D pixel;
    bool inFront = true;
    if (modo != 0 || world_to_screen.projective)
        inFront = ProjectPoint(world_to_screen, p.x, p.y, pixel);
    else
        pixel = Affine(world_to_screen, p.x, p.y);
    out = Round(pixel);
    return inFront;
}

bool TInterfaceGraficoCVAR::cvar_matrixInt4(const TPointIG& p, int z, TPointIG& out, int) const {
    // On the ground the 3x3 matrix stands in for the 4x4 one, so the two must agree there.
    if (modo != 2 || z == 0) return cvar_matrixInt(p, out, 0);
    vector4D s = Homogeneous(world_to_screen4, p.x, p.y, z);
    out = Round({s.x / s.w, s.y / s.w});
    return s.w > 0;
}

bool TInterfaceGraficoCVAR::cvar_inv_matrix(const TPointIG& p, vector2D& out) const {
    if (modo3D) {
        if (modo != 0) return cvar_inv_matrix(p.vec2D(), out);
        out = (screen_to_world4 * vector3D(p.x, p.y, 0)).vec2D();
        return true;
    }
    if (modo != 0) return ProjectPoint(screen_to_world, p.x, p.y, out);
    out = Affine(screen_to_world, p.x, p.y);
    return true;
}

bool TInterfaceGraficoCVAR::cvar_inv_matrix(const vector2D& p, vector2D& out) const {
    if (!modo3D) {
        if (modo != 0)
            ProjectPoint(screen_to_world, p.x, p.y, out);
        else
            out = Affine(screen_to_world, p.x, p.y);
        return true;
    }
    // The line of sight through the pixel, cut with the ground.
    vector4D near = Homogeneous(screen_to_world4, p.x, p.y, 0),
             far = Homogeneous(screen_to_world4, p.x, p.y, 1);
    vector3D a(near.x / near.w, near.y / near.w, near.z / near.w),
        b(far.x / far.w, far.y / far.w, far.z / far.w);
    vector3D ground;
    // Depths 0 and 1 gave two points of the line: from (0, 0, 10) and (20, 0, -10), the ground is
    // met at (10, 0, 0). If the cut fails, out is unchanged.
    if (!Interseccion_Plano_Linea({vector3D(0, 0, 0), vector3D(0, 0, 1)}, a, b, ground)) return false;
    out = ground.vec2D();
    return true;
}

bool TInterfaceGraficoCVAR::cvar_inv_matrix(const vector3D& p, vector3D& out) const {
    if (modo == 0) {
        vector3D world = screen_to_world4 * vector3D(p.x, p.y, 0);
        out.x = world.x;
        out.y = world.y;
        return true;
    }
    vector4D world = Homogeneous(screen_to_world4, p.x, p.y, p.z);
    out = {world.x / world.w, world.y / world.w, world.z / world.w};
    return world.w > 0;
}

bool TInterfaceGraficoCVAR::cvar_inv_matrix(const TPointIG& p, vector3D& out) const {
    if (modo == 0) {
        out = {Affine(screen_to_world, p.x, p.y), 0};
        return true;
    }
    // Dividing the input by w divides the result as well, so its third coordinate comes out as 1,
    // where modo 0 gives 0.
    double w = screen_to_world.fila(2) * vector3D(p.x, p.y, 1);
    out = screen_to_world * (vector3D(p.x, p.y, 1) / w);
    return w > 0;
}

// Saves the inverse too, so that Desempila_Transformacion needs no inversion. Both are pushed
// before the result is known, so even a false one needs its pop.
bool TInterfaceGraficoCVAR::Empila_Transformacion(const TMatriz3& t, bool first, bool compose, float) {
    stack.Empila(world_to_screen);
    stack_inv.Empila(screen_to_world);
    world_to_screen = Composed(world_to_screen, t, first, compose);
    return world_to_screen.Inversa(screen_to_world);
}

void TInterfaceGraficoCVAR::Desempila_Transformacion() {
    world_to_screen = stack.Desempila();
    screen_to_world = stack_inv.Desempila();
}

// The parameter stack hides the member of that name; the caller passes the one that belongs to
// model.
void TInterfaceGraficoCVAR::Empila_Transformacion4_m(const TMatriz3& t, bool first, bool compose,
                                                     TMatriz4& model, TPilaMatrices4& stack) {
    TMatriz4 t4;
    t4.Lee_SubMatrix3(t);
    stack.Empila(model);
    model = Composed(model, t4, first, compose);
}

bool TInterfaceGraficoCVAR::Empila_Transformacion4(const TMatriz3& t, bool first, bool compose) {
    Empila_Transformacion4_m(t, first, compose, world_to_screen4, stack4);
    Empila_Transformacion4_m(t, first, compose, model4, stack4_model);
    return world_to_screen4.Inversa(screen_to_world4);
}

// Both 4x4 stacks grow and shrink together, so testing one is enough. The inverse wasn't stacked
// and is worked out again.
bool TInterfaceGraficoCVAR::Desempila_Transformacion4() {
    if (stack4.Numero() == 0) return false;
    world_to_screen4 = stack4.Desempila();
    model4 = stack4_model.Desempila();
    world_to_screen4.Inversa(screen_to_world4);
    return true;
}

// Saves the 3x3 pair alone; the 4x4 matrices and the stacks take no part in this or in
// Restaura_Vista.
void TInterfaceGraficoCVAR::Guarda_Vista(TVistaIDC& view) {
    view.world_to_screen = world_to_screen;
    view.screen_to_world = screen_to_world;
}

void TInterfaceGraficoCVAR::Restaura_Vista(TVistaIDC& view) {
    world_to_screen = view.world_to_screen;
    screen_to_world = view.screen_to_world;
}

void TInterfaceGraficoCVAR::ResetCountsTimers() {
    paint_count = 0;
    paint_start = int(GetTickCount());
}
