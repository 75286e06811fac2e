/*
 * Builds, multiplies and inverts small transform matrices, and maps points and rectangles in fixed
 * point. A product applies its right factor first; the constructors that turn about a centre or a
 * line rely on this to move it to the origin, turn there and move it on. TMatriz3int is filled
 * from a TMatriz3 or from two rectangles, then maps with integer products and a shift.
 */
#include "geo/math/Matrices.h"

#include <utility>

void TMatriz2::Set_Fila(int i, const vector2D& v) {
    m[i][0] = v.x;
    m[i][1] = v.y;
}

bool TMatriz2::Inversa(TMatriz2& out) const {
    double determinant = Determinante();
    // Written as a negated >= so that a NaN determinant counts as singular too.
    if (!(std::fabs(determinant) >= 1e-12)) return false;
    out = TMatriz2{
        {{m[1][1] / determinant, -m[0][1] / determinant}, {-m[1][0] / determinant, m[0][0] / determinant}}};
    return true;
}

vector2D operator*(const TMatriz2& a, const vector2D& v) {
    return {a.m[0][0] * v.x + a.m[0][1] * v.y, a.m[1][0] * v.x + a.m[1][1] * v.y};
}

TMatriz2 operator*(const TMatriz2& a, double k) {
    return TMatriz2{{{a.m[0][0] * k, a.m[0][1] * k}, {a.m[1][0] * k, a.m[1][1] * k}}};
}

void TMatriz3::Set_Fila(int i, const vector3D& v) {
    for (int j = 0; j < 3; j++) m[i][j] = v[j];
}

void TMatriz3::Set_Columna(int i, const vector3D& v) {
    for (int j = 0; j < 3; j++) m[j][i] = v[j];
}

void TMatriz3::llena2D(const vector2D& a, const vector2D& b) {
    m[0][0] = a.x;
    m[1][0] = a.y;
    m[0][1] = b.x;
    m[1][1] = b.y;
}

TMatriz3 TMatriz3::operator*(const TMatriz3& b) const {
    TMatriz3 product;
    for (int i = 0; i < 3; i++)
        for (int j = 0; j < 3; j++) product.m[i][j] = fila(i) * b.columna(j);
    product.projective = projective || b.projective;
    return product;
}

TMatriz3 TMatriz3::operator-(const TMatriz3& b) const {
    TMatriz3 difference;
    for (int i = 0; i < 3; i++)
        for (int j = 0; j < 3; j++) difference.m[i][j] = m[i][j] - b.m[i][j];
    return difference;
}

TMatriz3 TMatriz3::operator*(double k) const {
    TMatriz3 scaled = *this;
    for (auto& row : scaled.m)
        for (double& v : row) v *= k;
    return scaled;
}

TMatriz2 TMatriz3::Submatriz(int i, int j) const {
    TMatriz2 minor;
    // The comparisons skip the row and column left out: with i = 1, r = 0 and 1 read rows 0 and 2.
    for (int r = 0; r < 2; r++)
        for (int c = 0; c < 2; c++) minor.m[r][c] = m[r + (r >= i)][c + (c >= j)];
    return minor;
}

TMatriz3 TMatriz3::Transpuesta() const {
    TMatriz3 turned = *this;
    for (int i = 0; i < 3; i++) turned.Set_Fila(i, columna(i));
    return turned;
}

double TMatriz3::Determinante() const {
    using Wide = long double;  // large projected coordinates would cancel out in doubles
    return static_cast<double>(Wide{m[0][0]} * m[1][1] * m[2][2] + Wide{m[0][1]} * m[1][2] * m[2][0] +
                               Wide{m[0][2]} * m[1][0] * m[2][1] - Wide{m[0][2]} * m[1][1] * m[2][0] -
                               Wide{m[0][0]} * m[1][2] * m[2][1] - Wide{m[0][1]} * m[1][0] * m[2][2]);
}

bool TMatriz3::Inversa(TMatriz3& out) const {
    double determinant = Determinante();
    if (!(std::fabs(determinant) >= 1e-12)) return false;
    TMatriz3 inverse;
    for (int i = 0; i < 3; i++)
        for (int j = 0; j < 3; j++) {
            // The swapped indices transpose the cofactors. For a shift by 5 in x, inverse.m[0][2]
            // takes rows 0, 1 and columns 1, 2, which are {0, 5} and {1, 0}: determinant -5, the
            // shift back.
            double minor = Submatriz(j, i).Determinante();
            inverse.m[i][j] = ((i + j) % 2 ? -minor : minor) / determinant;
        }
    inverse.projective = out.projective;
    out = inverse;
    return true;
}

// Cramer's rule: x[i] is the determinant of m with column i replaced by b, over that of m. The
// limit is stricter than in Inversa: a determinant of 1e-8 can be inverted but gives false here. x
// is assigned last, so it may be b itself.
bool Resuelve_Sistema(const TMatriz3& m, const vector3D& b, vector3D& x) {
    double determinant = m.Determinante();
    if (!(std::fabs(determinant) >= 1e-6)) return false;
    vector3D solution;
    for (int i = 0; i < 3; i++) {
        TMatriz3 replaced = m;
        replaced.Set_Columna(i, b);
        solution[i] = replaced.Determinante() / determinant;
    }
    x = solution;
    return true;
}

void TMatriz4::Set_Fila(int i, const vector4D& v) {
    m[i][0] = v.x;
    m[i][1] = v.y;
    m[i][2] = v.z;
    m[i][3] = v.w;
}

TMatriz4 TMatriz4::operator*(const TMatriz4& b) const {
    TMatriz4 product;
    for (int i = 0; i < 4; i++)
        for (int j = 0; j < 4; j++) product.m[i][j] = fila(i) * b.columna(j);
    return product;
}

TMatriz4 TMatriz4::operator*(double k) const {
    TMatriz4 scaled = *this;
    for (auto& row : scaled.m)
        for (double& v : row) v *= k;
    return scaled;
}

// Finds all 16 signed cofactors, expands the determinant along row 0 with them, and writes their
// transpose divided by it. By then this matrix is no longer read, so out may be the matrix itself.
bool TMatriz4::Inversa(TMatriz4& out) const {
    auto minor = [this](int i, int j) {
        TMatriz3 rest;
        for (int r = 0; r < 3; r++)
            for (int c = 0; c < 3; c++) rest.m[r][c] = m[r + (r >= i)][c + (c >= j)];
        return rest.Determinante() * ((i + j) % 2 ? -1 : 1);
    };
    TMatriz4 cofactors;
    for (int i = 0; i < 4; i++)
        for (int j = 0; j < 4; j++) cofactors.m[i][j] = minor(i, j);
    double determinant = fila(0) * cofactors.fila(0);
    if (!(std::fabs(determinant) >= 1e-11)) return false;
    for (int i = 0; i < 4; i++)
        for (int j = 0; j < 4; j++) out.m[i][j] = cofactors.m[j][i] / determinant;
    return true;
}

// k % 4 is the row and k / 4 the column, so the translation lands in out[12] to out[14]; llena16h
// puts it in 3, 7 and 11.
void TMatriz4::llena16(double* out) const {
    for (int k = 0; k < 16; k++) out[k] = m[k % 4][k / 4];
}

void TMatriz4::llena16f(float* out) const {
    for (int k = 0; k < 16; k++) out[k] = static_cast<float>(m[k % 4][k / 4]);
}

void TMatriz4::llena16h(double* out) const {
    for (int k = 0; k < 16; k++) out[k] = m[k / 4][k % 4];
}

void TMatriz4::Lee16(const double* in) {
    for (int k = 0; k < 16; k++) m[k % 4][k / 4] = in[k];
}

namespace {
// Skipping index 2 drops z but keeps the translation: m[0][3] becomes out.m[0][2].
constexpr int kPlane[3] = {0, 1, 3};
}

void TMatriz4::SubMatrix3x3_xyt(TMatriz3& out) const {
    for (int i = 0; i < 3; i++)
        for (int j = 0; j < 3; j++) out.m[i][j] = m[kPlane[i]][kPlane[j]];
}

void TMatriz4::Lee_SubMatrix3(const TMatriz3& in, int, int) {
    for (int i = 0; i < 3; i++)
        for (int j = 0; j < 3; j++) m[kPlane[i]][kPlane[j]] = in.m[i][j];
}

TMatriz5 TMatriz5::operator*(const TMatriz5& b) const {
    TMatriz5 product;
    for (int i = 0; i < 5; i++)
        for (int j = 0; j < 5; j++) product.m[i][j] = fila(i) * b.columna(j);
    return product;
}

vector5D TMatriz5::operator*(const vector5D& v) const {
    return {fila(0) * v, fila(1) * v, fila(2) * v, fila(3) * v, fila(4) * v};
}

vector3D TMatriz5::operator*(const vector4D& p) const {
    vector5D v{p.x, p.y, p.z, p.w, 1};
    return {fila(0) * v, fila(1) * v, fila(2) * v};
}

// The translation of a stays in column 3 and so multiplies the fourth coordinate, while
// TMatriz5Desp puts its own in column 4.
void TMatriz5::Importa(const TMatriz4& a) {
    for (int i = 0; i < 4; i++)
        for (int j = 0; j < 4; j++) m[i][j] = a.m[i][j];
}

namespace {
// Turns axis i towards axis j.
template <class Matrix>
void SetRotation(Matrix& a, int i, int j, double angle) {
    // Sets four elements only, so the matrix must still be the identity. With i = 0, j = 1 and a
    // quarter turn, c is 0 and s is 1, which takes (1, 0) to (0, 1).
    double c = std::cos(angle), s = std::sin(angle);
    a.m[i][i] = a.m[j][j] = c;
    a.m[i][j] = -s;
    a.m[j][i] = s;
}

vector2D CentreOf(const TRectIG& r) { return r.Centro().vec2D(); }
}  // namespace

TMatriz3Desp::TMatriz3Desp(const vector2D& v) {
    m[0][2] = v.x;
    m[1][2] = v.y;
}

TMatriz3Giro::TMatriz3Giro(double angle) { SetRotation(*this, 0, 1, angle); }

TMatrizEscala::TMatrizEscala(double k) { m[0][0] = m[1][1] = k; }

// The zoom comes from the widths alone. From a width of 100 to 200 without a turn, a point 10
// right of the centre of src lands 20 right of that of dst. A src narrower than 1 leaves the
// identity.
TMatriz3RodAdv::TMatriz3RodAdv(const TRectIG& dst, const TRectIG& src, float angle) {
    if (src.Ancho() < 1) return;
    float k = float(dst.Ancho()) / float(src.Ancho());
    TMatriz3::operator=(TMatriz3Desp(CentreOf(dst)) * TMatrizEscala(k) * TMatriz3Giro(angle) *
                        TMatriz3Desp(-CentreOf(src)));
}

TMatriz3RodAvd2::TMatriz3RodAvd2(const TPointIG& p, const TRectIG& src, float angle, float k, TRectIG& out) {
    TRectIG turned(p, p);
    // The half sizes become whole numbers, and TMatriz3RodAdv takes the zoom from the resulting
    // width, so it may differ slightly from k.
    turned.Inflate(TruncInt(float(src.Ancho() >> 1) * k), TruncInt(float(src.Alto() >> 1) * k));
    TMatriz3::operator=(TMatriz3RodAdv(turned, src, angle));
    out = turned;
}

TMatriz4Desp::TMatriz4Desp(const vector3D& v) {
    m[0][3] = v.x;
    m[1][3] = v.y;
    m[2][3] = v.z;
}

// About y this turns the opposite way to the constructor with a unit axis: here m[0][2] is -sin,
// there the axis (0, 1, 0) gives +sin.
TMatriz4Giro::TMatriz4Giro(int axis, double angle) {
    SetRotation(*this, axis == 0 ? 1 : 0, axis == 0 || axis == 1 ? 2 : 1, angle);
}

// Rodrigues' formula. It holds only for a u of length 1; another length would distort as well as
// turn.
TMatriz4Giro::TMatriz4Giro(const vector3D& u, double angle) {
    double c = std::cos(angle), s = std::sin(angle), t = 1 - c;
    Set_Fila(0, {u.x * u.x * t + c, u.x * u.y * t - u.z * s, u.x * u.z * t + u.y * s, 0});
    Set_Fila(1, {u.x * u.y * t + u.z * s, u.y * u.y * t + c, u.y * u.z * t - u.x * s, 0});
    Set_Fila(2, {u.x * u.z * t - u.y * s, u.y * u.z * t + u.x * s, u.z * u.z * t + c, 0});
}

// The points must differ, or there is no axis. Swapping them reverses the turn.
TMatriz4Giro::TMatriz4Giro(const vector3D& p1, const vector3D& p2, double angle) {
    vector3D axis = p2 - p1;
    axis.Normalizate();
    TMatriz4::operator=(TMatriz4Desp(p1) * TMatriz4Giro(axis, angle) * TMatriz4Desp(-p1));
}

TMatriz4Escala::TMatriz4Escala(double k) { m[0][0] = m[1][1] = m[2][2] = k; }

TMatriz5Desp::TMatriz5Desp(const vector3D& v) {
    m[0][4] = v.x;
    m[1][4] = v.y;
    m[2][4] = v.z;
}

TMatriz5Giro::TMatriz5Giro(int plane, double angle) {
    constexpr int kAxes[4][2] = {{1, 2}, {0, 2}, {1, 3}, {0, 3}};
    const int* axes = kAxes[plane >= 0 && plane <= 2 ? plane : 3];
    SetRotation(*this, axes[0], axes[1], angle);
}

TMatriz5Escala::TMatriz5Escala(double k) { m[0][0] = m[1][1] = m[2][2] = m[3][3] = k; }

void TMatriz3int::SetIdentidad() {
    for (int i = 0; i < 9; i++) m[i] = i % 4 == 0 ? one : 0;
}

// one has to equal 2^shift, since cvar undoes this factor by shifting. With 16 bits, 2.5 becomes
// 163840.
void TMatriz3int::LeeMatriz3(const TMatriz3& a) {
    for (int i = 0; i < 9; i++) m[i] = TruncInt(one * a.m[i / 3][i % 3]);
}

bool TMatriz3int::CalcMatrixRectToRect(const TRectIG& dst, const TRectIG& src) {
    if (dst.Ancho() <= 0 || dst.Alto() <= 0 || src.left == src.right || src.top == src.bottom) return false;
    SetIdentidad();
    if (dst.Ancho() == src.Ancho() && dst.Alto() == src.Alto()) {
        m[2] = SaturateInt((int64_t{dst.left} - src.left) * (int64_t{1} << shift));
        m[5] = SaturateInt((int64_t{dst.top} - src.top) * (int64_t{1} << shift));
        return true;
    }
    int64_t unit = int64_t{1} << shift;
    m[0] = SaturateInt(dst.Ancho() * unit / src.Ancho());
    m[4] = SaturateInt(dst.Alto() * unit / src.Alto());
    // Uses the rounded m[0], not the true ratio, so that src.left lands exactly on dst.left. From
    // 3..6 onto 10..20, m[0] is 218453 and m[2] is 655360 - 655359 = 1; x = 3 then gives 655360 >>
    // 16 = 10.
    m[2] = SaturateInt(dst.left * unit - int64_t{m[0]} * src.left);
    m[5] = SaturateInt(dst.top * unit - int64_t{m[4]} * src.top);
    return true;
}

TPointIG TMatriz3int::cvar(const TPointIG& p) const {
    int64_t x = AddSaturated(int64_t{m[0]} * p.x, int64_t{m[1]} * p.y);
    int64_t y = AddSaturated(int64_t{m[3]} * p.x, int64_t{m[4]} * p.y);
    // The shift rounds towards minus infinity: -0.5 is held as -32768 with 16 bits and gives -1.
    return {SaturateInt(AddSaturated(x, m[2]) >> shift), SaturateInt(AddSaturated(y, m[5]) >> shift)};
}

void TMatriz3int::cvar(const TRectIG& r, TRectIG& out) const {
    // After a turn any corner may be the outermost, so all four are mapped. out is written last
    // and may be r itself.
    TPointIG corner = cvar(TPointIG{r.left, r.top});
    TRectIG around(corner, corner);
    around.Crece_Incluyendo(cvar(TPointIG{r.right, r.top}), false);
    around.Crece_Incluyendo(cvar(TPointIG{r.right, r.bottom}), false);
    around.Crece_Incluyendo(cvar(TPointIG{r.left, r.bottom}), false);
    out = around;
}
