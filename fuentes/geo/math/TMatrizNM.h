#pragma once
#include <memory>
#include <vector>

#include "geo/math/Matrices.h"

// Vectors and matrices of any size, and what solves equations with them.
//
// Values are not set at the start. Sizes that don't fit together throw a text (const char*).
class vectorN {
public:
    explicit vectorN(int n) : v_(static_cast<size_t>(n > 0 ? n : 0)) {}

    int Numero() const { return static_cast<int>(v_.size()); }
    double& operator[](int i) { return v_[static_cast<size_t>(i)]; }
    double operator[](int i) const { return v_[static_cast<size_t>(i)]; }
    double operator*(const vectorN& b) const;

    void Asigna_A(vector3D& out) const;  // the first three
    void Asigna_A(vector2D& out) const;
    void Fill3Dmas(const vector3D& p, double w);  // of four values

private:
    std::vector<double> v_;
};

class TMatrizNM {
public:
    TMatrizNM() = default;
    TMatrizNM(int rows, int columns) { Init(rows, columns); }
    void Init(int rows, int columns);

    int Rows() const { return rows_; }
    int Columns() const { return columns_; }
    double& Elem(int row, int column);
    double Elem(int row, int column) const;
    double* operator[](int row);
    const double* operator[](int row) const;

    void SetTodos(double value);
    void SetFila(int row, const double* values);                // nothing outside the matrix
    void Set_Fila_2D(int row, const vector2D& v, double rest);  // v.x, v.y, then `rest` up to the end
    void GetFila(int row, vectorN& out) const;
    void GetColm(int column, vectorN& out) const;

    // False, with out untouched, when its size is not the right one.
    bool Transpuesta(TMatrizNM& out) const;
    bool Asigna_A(TMatriz3& out) const;
    bool Fill(const TMatriz3& m);
    bool Inversa(TMatrizNM& out) const;  // of 2 x 2 matrices

    TMatrizNM operator*(const TMatrizNM& b) const;
    vectorN operator*(const vectorN& v) const;
    double Determinante() const;
    void Asigna_Submatriz1(TMatrizNM& out, int row, int column) const;  // all but that row and column

private:
    int rows_ = 0, columns_ = 0;
    std::vector<double> v_;  // row by row
};

// Solves A x = b. False when A isn't square or has no inverse.
bool Resuelve_Sistema_Equaciones(TMatrizNM A, vectorN b, vectorN& x);

// The same on plain arrays. rows: n rows of n values.
//
// lu leaves both triangles of the decomposition in the rows and what it exchanged in pivotes, of n entries;
// false for a singular matrix. resol then solves for any b, which it spoils.
bool lu(double** rows, int n, int* pivots);
void resol(const double* const* rows, double* x, double* b, int n, const int* pivots);
bool sistema(double** rows, double* b, double* x, int n);

// c (m x k) = a (m x n) b (n x k)
void damul(const double* a, const double* b, int m, int n, int k, double* c);

// Singular values: a (m x n) = u (m x m) a' v (n x n), all row by row. a' takes the place of a: the values on
// its diagonal in decreasing order, else zeros. The last row of v is thus what a takes nearest to zero.
// False when it doesn't settle to eps.
bool dluav(double* a, int m, int n, double* u, double* v, double eps);
