/*
 * Checks the fitting of plane transformations to pairs of control points, and the matrix and
 * calendar calculations beside it. The fitting tests compare coefficients or send points through
 * the resulting matrix. The matrix tests build their input with Matrix, then check solutions,
 * inverses, determinants, thrown texts and a singular value decomposition by multiplying it back
 * together.
 */
#include "geo/plane/ControlPoints.h"

#include <random>

#include "files/Warning_VarnoGPS.h"
#include "geo/math/TAstronomicalMaths.h"
#include "geo/math/TMatrizNM.h"
#include "support/Near.h"

namespace {

// from[i] corresponds to to[i], so both lists need the same length; the test takes the count from
// the first one.
struct Pairs {
    std::vector<vector2D> from, to;
    TModiTransf mode = MT_Turning;
};

}  // namespace

// Where the pairs can't fix the transformation asked for, a simpler one is expected. Two points
// side by side say nothing about the scale in y, so it takes the 2 found in x. Three in a line
// fall back silently; four or five in a line also give one warning. In "three", the offset -13e6
// cancels 1 * 1e6 + 3 * 4e6, which tests precision far from the origin.
TEST(ControlPointsTest, TheRichestTransformationThatThePairsAllow) {
    const struct {
        const char* what;
        Pairs pairs;
        double row0[3], row1[3];
        int warnings = 0;
    } cases[] = {
        {"two, turned", {{{0, 0}, {1, 0}}, {{10, 10}, {10, 12}}}, {0, -2, 10}, {2, 0, 10}},
        {"two, by axes", {{{0, 0}, {1, 1}}, {{0, 0}, {2, 3}}, MT_Axes}, {2, 0, 0}, {0, 3, 0}},
        {"two side by side", {{{0, 0}, {1, 0}}, {{0, 0}, {2, 0}}, MT_Axes}, {2, 0, 0}, {0, 2, 0}},
        {"three",
         {{{1e6, 4e6}, {1e6 + 1, 4e6}, {1e6, 4e6 + 1}}, {{0, 0}, {2, 1}, {0, 3}}},
         {2, 0, -2e6},
         {1, 3, -13e6}},
        {"three in a line", {{{0, 0}, {1, 0}, {2, 0}}, {{0, 0}, {2, 0}, {4, 0}}}, {2, 0, 0}, {0, 2, 0}},
        {"five",
         {{{0, 0}, {4, 0}, {0, 4}, {4, 4}, {1, 2}}, {{1, 2}, {9, 2}, {1, 14}, {9, 14}, {3, 8}}},
         {2, 0, 1},
         {0, 3, 2}},
        {"five in a line",
         {{{0, 0}, {1, 1}, {2, 2}, {3, 3}, {4, 4}}, {{0, 0}, {2, 2}, {4, 4}, {6, 6}, {8, 8}}},
         {2, 0, 0},
         {0, 2, 0},
         1},
        {"four in perspective, but in a line",
         {{{0, 0}, {1, 1}, {2, 2}, {3, 3}}, {{0, 0}, {2, 2}, {4, 4}, {6, 6}}, MT_Projective},
         {2, 0, 0},
         {0, 2, 0},
         1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        int warnings = 0;
        // Only code 37001 is counted, so other warnings don't upset the totals.
        CallbackWarningsVarnoGPS.Func = [&](int code, const char*, int) { warnings += code == 37001; };
        TMatriz3 m;
        ASSERT_TRUE(Crea_Matriz_Transf(static_cast<int>(c.pairs.from.size()), c.pairs.from.data(),
                                       c.pairs.to.data(), c.pairs.mode, m));
        for (int j = 0; j < 3; j++) {
            // The relative part matters for the large offsets: for 13e6 it allows 1.3e-5, while
            // small coefficients must agree to about 1e-8.
            EXPECT_NEAR(m.m[0][j], c.row0[j], 1e-8 + 1e-12 * std::fabs(c.row0[j]));
            EXPECT_NEAR(m.m[1][j], c.row1[j], 1e-8 + 1e-12 * std::fabs(c.row1[j]));
        }
        EXPECT_EQ(warnings, c.warnings);
    }
    // The callback refers to a counter local to the loop, so it mustn't outlive it.
    CallbackWarningsVarnoGPS.Func = nullptr;
    TMatriz3 m;
    const vector2D one(1, 1), same[] = {one, one};
    EXPECT_FALSE(Crea_Matriz_Transf(1, &one, &one, MT_Turning, m));
    // Two equal points give neither a direction nor a scale.
    EXPECT_FALSE(Crea_Matriz_Transf(2, same, same, MT_Turning, m));
}

TEST(ControlPointsTest, PerspectiveGoesThroughAllFour) {
    const vector2D from[] = {{0, 0}, {1000, 0}, {0, 800}, {1000, 800}};
    const vector2D to[] = {
        {4500000.5, 4600000.25}, {4500990, 4600010}, {4500100.75, 4600700}, {4500900, 4600690.5}};
    TMatriz3 m;
    ASSERT_TRUE(Crea_Matriz_Transf(4, from, to, MT_Projective, m));
    EXPECT_EQ(m.projective, 1);
    // A perspective matrix is defined up to a factor; it is fixed here by making the last element
    // 1.
    EXPECT_EQ(m.m[2][2], 1);
    for (int i = 0; i < 4; i++) EXPECT_TRUE(Near(m * from[i], to[i].x, to[i].y, 1e-5));
}

TEST(ControlPointsTest, FromSpaceToThePlane) {
    // The three points share y = 1, so they span a plane in x and z. Both axes are scaled by 10:
    // (2, 1, 6) lies 1 from the first point in each and lands on (10, 10).
    const vector3D from[] = {{1, 1, 5}, {3, 1, 5}, {1, 1, 9}};
    const vector2D to[] = {{0, 0}, {20, 0}, {0, 40}};
    TMatrizNM m;
    ASSERT_TRUE(Crea_Matriz_Transf3_3D_2D(from, to, m));
    vectorN p(4);
    vector2D q;
    // The fourth component is 1 so that the translation column of the matrix takes effect.
    p.Fill3Dmas({2, 1, 6}, 1);
    (m * p).Asigna_A(q);
    EXPECT_TRUE(Near(q, 10, 10));
}

// Takes the values row by row; there must be rows * columns of them, as SetFila gets a bare
// pointer to each row.
static TMatrizNM Matrix(int rows, int columns, const std::vector<double>& values) {
    TMatrizNM m(rows, columns);
    for (int i = 0; i < rows; i++) m.SetFila(i, values.data() + i * columns);
    return m;
}

TEST(MatrixNM, SolvesEquations) {
    const struct {
        int rows, columns;
        std::vector<double> a;
        // The first system has a zero on the diagonal and the second a tiny 1e-12, so both need
        // rows exchanged to keep their digits. In the third, the second equation is twice the
        // first: it has endless solutions, and that counts as failure too.
        std::vector<double> b, x;  // no x: no solution
    } cases[] = {
        {3, 3, {0, 0, 1, 1, 0, 0, 0, 1, 0}, {3, 1, 2}, {1, 2, 3}},
        {2, 2, {1e-12, 1, 1, 1}, {1, 2}, {1, 1}},
        {2, 2, {1, 2, 2, 4}, {1, 2}, {}},
        {3, 3, {1, 2, 3, 4, 5, 6, 7, 8, 9}, {1, 2, 4}, {}},
        {2, 2, {0, 0, 0, 0}, {0, 0}, {}},
        {2, 2, {NAN, 1, 1, 1}, {1, 2}, {}},
        {2, 3, {1, 2, 3, 4, 5, 6}, {1, 2}, {}},
    };
    for (const auto& c : cases) {
        vectorN b(c.rows), x(c.rows);
        for (int i = 0; i < c.rows; i++) b[i] = c.b[static_cast<size_t>(i)];
        ASSERT_EQ(Resuelve_Sistema_Equaciones(Matrix(c.rows, c.columns, c.a), b, x), !c.x.empty());
        for (size_t i = 0; i < c.x.size(); i++) EXPECT_NEAR(x[static_cast<int>(i)], c.x[i], 1e-10);
    }
}

TEST(MatrixNM, InversesDeterminantsAndSizes) {
    TMatrizNM inverse(2, 2), cube(3, 3);
    const TMatrizNM m = Matrix(2, 2, {1, 2, 3, 4});
    EXPECT_TRUE(m.Inversa(inverse));
    const double expected[] = {-2, 1, 1.5, -0.5};
    for (int i = 0; i < 4; i++) EXPECT_NEAR(inverse[i / 2][i % 2], expected[i], 1e-12);
    cube.Fill(TMatriz3());
    // The result has to have the size of the source: a 3 x 3 matrix can't be inverted into a 2 x 2
    // one.
    EXPECT_FALSE(cube.Inversa(inverse));
    EXPECT_EQ(Matrix(4, 4, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}).Determinante(), 1);
    // The first and third rows are equal, so the determinant has to vanish exactly.
    EXPECT_EQ(Matrix(4, 4, {1, 2, 3, 4, 5, 6, 7, 9, 1, 2, 3, 4, 0, 1, 0, 2}).Determinante(), 0);
    EXPECT_EQ(Matrix(3, 3, {2, 0, 1, 1, 3, 2, 1, 1, 1}).Determinante(), 0 + 2 * (3 - 2) + 1 * (1 - 3));
    // The matrix classes throw plain character pointers, so the text itself is caught and
    // compared; no throw gives an empty string.
    const auto text = [](auto f) -> std::string {
        try {
            f();
        } catch (const char* t) {
            return t;
        }
        return "";
    };
    EXPECT_EQ(text([&] { m.Elem(2, 0); }), "Error en TMatrizNM::Elem");
    EXPECT_EQ(text([&] { m* cube; }), "Error en TMatrizNM::operator * (const TMatrizNM &");
    EXPECT_EQ(text([&] { m* vectorN(3); }), "Error en TMatrizNM::operator * (const vectorN&");
    EXPECT_EQ(text([&] { vectorN(2) * vectorN(3); }), "Error en prod. escalar");
}

// a = u a' v, both u and v turn without stretching.
TEST(MatrixNM, SingularValues) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> value(-1, 1);
    // The product of an m x rank and a rank x n matrix can't exceed that rank, so the last case
    // has singular values that are zero but for rounding. The others cover a wide and a tall
    // matrix.
    for (const auto& [m, n, rank] : {std::tuple{8, 9, 8}, {5, 3, 3}, {4, 4, 2}}) {
        TMatrizNM left(m, rank), right(rank, n), u(m, m), v(n, n), ut(m, m), vt(n, n);
        for (int i = 0; i < m * rank; i++) left[i / rank][i % rank] = value(random);
        for (int i = 0; i < n * rank; i++) right[i / n][i % n] = value(random);
        const TMatrizNM a = left * right;
        TMatrizNM s = a;
        // dluav works in place on s, hence the copy of a kept for comparison. It takes pointers to
        // the first rows and so relies on the rows lying one after another.
        ASSERT_TRUE(dluav(s[0], m, n, u[0], v[0], 1e-14));
        u.Transpuesta(ut);
        v.Transpuesta(vt);
        const TMatrizNM again = u * s * v, unit_u = u * ut, unit_v = v * vt;
        for (int i = 0; i < m; i++)
            for (int j = 0; j < n; j++) {
                EXPECT_NEAR(again.Elem(i, j), a.Elem(i, j), 1e-12);
                EXPECT_TRUE(i == j || s.Elem(i, j) == 0);
                // The singular values have to come in descending order.
                EXPECT_TRUE(i != j || i == 0 || s.Elem(i, i) <= s.Elem(i - 1, i - 1));
            }
        for (int i = 0; i < m * m; i++) EXPECT_NEAR(unit_u[i / m][i % m], i / m == i % m, 1e-12);
        for (int i = 0; i < n * n; i++) EXPECT_NEAR(unit_v[i / n][i % n], i / n == i % n, 1e-12);
    }
}

TEST(AstronomicalMaths, JulianDay) {
    // Julian days begin at noon, so a civil date, which begins at midnight, ends in .5.
    EXPECT_EQ(TAstronomicalMaths::calcJD(2000, 1, 1), 2451544.5);
    EXPECT_EQ(TAstronomicalMaths::calcJD(1999, 3, 1), 2451238.5);
    EXPECT_EQ(TAstronomicalMaths::calcJD(1957, 10, 4), 2436115.5);
}
