/*
 * Solves linear systems with more equations than unknowns through the normal equations, and finds
 * with them the speeds at points from what is known of the steps between.
 */
#include "tracks/editing/LeastSquares.h"

#include "geo/math/TMatrizNM.h"

bool Resuelve_Equacion_Sobredimensionada(const TMatrizNM& a, const double* b, double* x) {
    if (a.Columns() >= a.Rows()) return false;
    TMatrizNM transposed(a.Columns(), a.Rows());
    a.Transpuesta(transposed);
    vectorN right(a.Rows()), solution(a.Columns());
    for (int i = 0; i < a.Rows(); i++) right[i] = b[i];
    if (!Resuelve_Sistema_Equaciones(transposed * a, transposed * right, solution)) return false;
    for (int i = 0; i < a.Columns(); i++) x[i] = solution[i];
    return true;
}

void Calculate_Real_Speed(int count, const double* mean, const double* change, double* speeds) {
    if (count <= 1) return;
    TMatrizNM a(2 * count - 2, count);
    a.SetTodos(0);
    std::vector<double> b;
    for (int i = 0; i < count - 1; i++) {
        // Two rows for each step: mean 10 and change 2 ask for speeds 9 and 11. Three points give
        // four rows.
        a[2 * i][i] = 1, a[2 * i][i + 1] = -1;
        a[2 * i + 1][i] = a[2 * i + 1][i + 1] = 0.5;
        b.insert(b.end(), {-change[i], mean[i]});
    }
    Resuelve_Equacion_Sobredimensionada(a, b.data(), speeds);
}
