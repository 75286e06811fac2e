/*
 * Does the arithmetic of vectors and matrices whose size is chosen at run time. The elements lie
 * row by row in one std::vector, so operator[] can hand out a pointer to a row, and damul, lu and
 * resol work directly on that storage. To solve a system, Resuelve_Sistema_Equaciones gives its
 * own copies to sistema, where lu splits the matrix in place and resol then needs both the split
 * rows and the pivots.
 */
#include "geo/math/TMatrizNM.h"

#include <algorithm>

double vectorN::operator*(const vectorN& b) const {
    if (Numero() != b.Numero()) throw "Error en prod. escalar";
    double sum = 0;
    for (int i = 0; i < Numero(); i++) sum += (*this)[i] * b[i];
    return sum;
}

void vectorN::Asigna_A(vector3D& out) const {
    if (Numero() < 3) throw "Error en vectorN::Asigna_A (vector3D)";
    out = {v_[0], v_[1], v_[2]};
}

void vectorN::Asigna_A(vector2D& out) const {
    if (Numero() < 2) throw "Error en vectorN::Asigna_A (vector2D)";
    out = {v_[0], v_[1]};
}

void vectorN::Fill3Dmas(const vector3D& p, double w) {
    if (Numero() != 4) throw "Error en vectorN::Fill3Dmas (vector3D)";
    v_ = {p.x, p.y, p.z, w};
}

// Drops the old contents: the elements are 0 afterwards. A negative size counts as 0.
void TMatrizNM::Init(int rows, int columns) {
    rows_ = std::max(rows, 0);
    columns_ = std::max(columns, 0);
    v_.assign(static_cast<size_t>(rows_) * static_cast<size_t>(columns_), 0);
}

// Checks the row but not the column, which the caller has to keep below Columns(); Elem checks
// both.
const double* TMatrizNM::operator[](int row) const {
    if (row < 0 || row >= rows_) throw "Error en TMatrizNM::Elem";
    return v_.data() + static_cast<size_t>(row) * static_cast<size_t>(columns_);
}

// std::as_const selects the overload above, without which this would call itself. Casting const
// away is allowed because the object isn't const here.
double* TMatrizNM::operator[](int row) { return const_cast<double*>(std::as_const(*this)[row]); }

double TMatrizNM::Elem(int row, int column) const {
    if (column < 0 || column >= columns_) throw "Error en TMatrizNM::Elem";
    return (*this)[row][column];
}

double& TMatrizNM::Elem(int row, int column) {
    if (column < 0 || column >= columns_) throw "Error en TMatrizNM::Elem";
    return (*this)[row][column];
}

void TMatrizNM::SetTodos(double value) { std::fill(v_.begin(), v_.end(), value); }

void TMatrizNM::SetFila(int row, const double* values) {
    if (row >= 0 && row < rows_) std::copy_n(values, columns_, (*this)[row]);
}

void TMatrizNM::Set_Fila_2D(int row, const vector2D& v, double rest) {
    if (row < 0 || row >= rows_ || columns_ < 2) return;
    double* f = (*this)[row];
    f[0] = v.x, f[1] = v.y;
    std::fill(f + 2, f + columns_, rest);
}

void TMatrizNM::GetFila(int row, vectorN& out) const {
    if (out.Numero() != columns_) throw "Error en TMatrizNM::GetFila";
    for (int j = 0; j < columns_; j++) out[j] = (*this)[row][j];
}

void TMatrizNM::GetColm(int column, vectorN& out) const {
    if (out.Numero() != rows_) throw "Error en TMatrizNM::GetColm";
    for (int i = 0; i < rows_; i++) out[i] = Elem(i, column);
}

// out has to be another matrix, as elements are written while others are still to be read.
bool TMatrizNM::Transpuesta(TMatrizNM& out) const {
    if (out.rows_ != columns_ || out.columns_ != rows_) return false;
    for (int i = 0; i < rows_; i++)
        for (int j = 0; j < columns_; j++) out[j][i] = (*this)[i][j];
    return true;
}

bool TMatrizNM::Asigna_A(TMatriz3& out) const {
    if (rows_ != 3 || columns_ != 3) return false;
    for (int i = 0; i < 3; i++) std::copy_n((*this)[i], 3, out.m[i]);
    return true;
}

bool TMatrizNM::Fill(const TMatriz3& m) {
    if (rows_ != 3 || columns_ != 3) return false;
    for (int i = 0; i < 3; i++) SetFila(i, m.m[i]);
    return true;
}

bool TMatrizNM::Inversa(TMatrizNM& out) const {
    if (rows_ != 2 || columns_ != 2 || out.rows_ != 2 || out.columns_ != 2) return false;
    const double determinant = Determinante();
    // An absolute limit: a diagonal of 1e-7 twice has determinant 1e-14 and is refused. Written
    // with ! so that NaN is refused too.
    if (!(std::fabs(determinant) >= 1e-12)) return false;
    // The four values are worked out before the assignment, so out may be this very matrix.
    out.v_ = {v_[3] / determinant, -v_[1] / determinant, -v_[2] / determinant, v_[0] / determinant};
    return true;
}

TMatrizNM TMatrizNM::operator*(const TMatrizNM& b) const {
    if (columns_ != b.rows_) throw "Error en TMatrizNM::operator * (const TMatrizNM &";
    TMatrizNM c(rows_, b.columns_);
    damul(v_.data(), b.v_.data(), rows_, columns_, b.columns_, c.v_.data());
    return c;
}

vectorN TMatrizNM::operator*(const vectorN& v) const {
    if (columns_ != v.Numero()) throw "Error en TMatrizNM::operator * (const vectorN&";
    vectorN r(rows_);
    for (int i = 0; i < rows_; i++) {
        r[i] = 0;
        for (int j = 0; j < columns_; j++) r[i] += (*this)[i][j] * v[j];
    }
    return r;
}

double TMatrizNM::Determinante() const {
    if (rows_ != columns_ || !rows_) return 0;
    if (rows_ == 1) return v_[0];
    if (rows_ == 2) return v_[0] * v_[3] - v_[1] * v_[2];
    double determinant = 0;
    TMatrizNM smallest(rows_ - 1, columns_ - 1);
    // Expands along the first row with alternating signs. Each size calls for as many determinants
    // of the next smaller one, so the work grows like the factorial of the size.
    for (int j = 0; j < columns_; j++) {
        Asigna_Submatriz1(smallest, 0, j);
        determinant += (j % 2 ? -1 : 1) * v_[static_cast<size_t>(j)] * smallest.Determinante();
    }
    return determinant;
}

void TMatrizNM::Asigna_Submatriz1(TMatrizNM& out, int row, int column) const {
    // From the omitted row or column on, the source index is one ahead: without row 1 of three, i
    // = 0, 1 reads rows 0, 2.
    for (int i = 0; i < rows_ - 1; i++)
        for (int j = 0; j < columns_ - 1; j++) out.Elem(i, j) = Elem(i + (i >= row), j + (j >= column));
}

// A and b come by value because lu and resol overwrite them.
bool Resuelve_Sistema_Equaciones(TMatrizNM A, vectorN b, vectorN& x) {
    const int n = A.Rows();
    if (n != A.Columns() || n != b.Numero() || n != x.Numero()) return false;
    // Without unknowns there is no first element whose address could be taken below.
    if (!n) return true;
    std::vector<double*> rows;
    for (int i = 0; i < n; i++) rows.push_back(A[i]);
    return sistema(rows.data(), &b[0], &x[0], n);
}

bool sistema(double** rows, double* b, double* x, int n) {
    std::vector<int> pivots(static_cast<size_t>(n));
    if (!lu(rows, n, pivots.data())) return false;
    resol(rows, x, b, n, pivots.data());
    // Pivots that pass lu may still be small enough for the quotients to overflow; such a result
    // counts as a failure, though x has been written.
    return std::all_of(x, x + n, [](double v) { return std::isfinite(v); });
}

// Each pivot is the largest in proportion to its row. What is left of a row against its size at the start
// tells whether it hangs on the others.
bool lu(double** rows, int n, int* pivots) {
    const auto largest = [rows, n](int row, int from) {
        double v = 0;
        for (int k = from; k < n; k++) v = std::max(v, std::fabs(rows[row][k]));
        return v;
    };
    std::vector<double> initial;
    for (int i = 0; i < n; i++) initial.push_back(largest(i, 0));
    for (int i = 0; i < n; i++) {
        double best = 0;
        pivots[i] = i;
        for (int j = i; j < n; j++) {
            // For rows (1, 1000) and (1, 1) the ratios are 0.001 and 1, so the second becomes the
            // pivot. A row of zeros gives NaN, which loses the comparison.
            const double ratio = std::fabs(rows[j][i]) / largest(j, i);
            if (ratio > best) best = ratio, pivots[i] = j;
        }
        if (const int p = pivots[i]; p != i) {
            // Exchanges whole rows, including the factors already stored at the left, and the
            // starting sizes go along so that they still belong to their rows.
            std::swap_ranges(rows[i], rows[i] + n, rows[p]);
            std::swap(initial[static_cast<size_t>(i)], initial[static_cast<size_t>(p)]);
        }
        // Rows (1, 2) and (2, 4) leave 4 - 2 * 2 = 0 in the second, which is not above 1e-15 * 4:
        // singular.
        if (!(std::fabs(rows[i][i]) > 1e-15 * initial[static_cast<size_t>(i)])) return false;
        for (int k = i + 1; k < n; k++) {
            // The factor takes the place of the element it eliminates; resol reads it from there.
            const double f = rows[k][i] /= rows[i][i];
            for (int l = i + 1; l < n; l++) rows[k][l] -= f * rows[i][l];
        }
    }
    return true;
}

void resol(const double* const* rows, double* x, double* b, int n, const int* pivots) {
    // The exchanges have to be repeated in the order in which lu made them, before anything is
    // subtracted.
    for (int i = 0; i < n; i++) std::swap(b[i], b[pivots[i]]);
    for (int i = 0; i < n; i++)
        for (int k = 0; k < i; k++) b[i] -= rows[i][k] * b[k];
    // Backwards, since each unknown needs those after it. The forward step above has no division
    // because the diagonal of the lower triangle is an implied 1.
    for (int i = n - 1; i >= 0; i--) {
        x[i] = b[i];
        for (int j = i + 1; j < n; j++) x[i] -= rows[i][j] * x[j];
        x[i] /= rows[i][i];
    }
}

// c must not overlap a or b, which are still being read while it is written.
void damul(const double* a, const double* b, int m, int n, int k, double* c) {
    for (int i = 0; i < m; i++)
        for (int j = 0; j < k; j++) {
            double sum = 0;
            for (int l = 0; l < n; l++) sum += a[i * n + l] * b[l * k + j];
            c[i * k + j] = sum;
        }
}
