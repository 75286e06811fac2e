#include <algorithm>
#include <numeric>

#include "geo/math/TMatrizNM.h"

// One-sided Jacobi rotations: the columns of a are turned in pairs until all are at right angles. Their
// lengths are then the singular values.

namespace {

using Column = std::vector<double>;

double Product(const Column& a, const Column& b) {
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

void Rotate(Column& a, Column& b, double c, double s) {
    for (size_t i = 0; i < a.size(); i++) {
        const double x = a[i], y = b[i];
        a[i] = c * x - s * y;
        b[i] = s * x + c * y;
    }
}

// Unit vectors at right angles to those before `primera`, until there are as many as dimensions.
void Complete(std::vector<Column>& u, size_t primera) {
    for (size_t i = primera; i < u.size(); i++) {
        double mejor = 0;
        for (size_t eje = 0; eje < u.size(); eje++) {
            Column v(u.size());
            v[eje] = 1;
            for (int vez = 0; vez < 2; vez++)  // twice, for the last digits
                for (size_t j = 0; j < i; j++) {
                    const double p = Product(v, u[j]);
                    for (size_t k = 0; k < v.size(); k++) v[k] -= p * u[j][k];
                }
            const double largo = std::sqrt(Product(v, v));
            if (largo <= mejor) continue;
            mejor = largo;
            for (double& x : v) x /= largo;
            u[i] = v;
        }
    }
}

}  // namespace

bool dluav(double* a, int m, int n, double* u, double* v, double eps) {
    const size_t filas = static_cast<size_t>(m), columnas = static_cast<size_t>(n);
    std::vector<Column> w(columnas, Column(filas)), giro(columnas, Column(columnas));
    double total = 0;
    for (size_t j = 0; j < columnas; j++) {
        giro[j][j] = 1;
        for (size_t i = 0; i < filas; i++) w[j][i] = a[i * columnas + j];
        total += Product(w[j], w[j]);
    }

    bool settled = false;
    for (int vuelta = 0; vuelta < 60 && !settled; vuelta++) {
        settled = true;
        for (size_t i = 0; i < columnas; i++)
            for (size_t j = i + 1; j < columnas; j++) {
                const double aa = Product(w[i], w[i]), bb = Product(w[j], w[j]), ab = Product(w[i], w[j]);
                if (std::fabs(ab) <= eps * std::sqrt(aa * bb) || std::fabs(ab) <= 1e-30 * total) continue;
                settled = false;
                const double z = (bb - aa) / (2 * ab);
                const double t = std::copysign(1, z) / (std::fabs(z) + std::sqrt(1 + z * z));
                const double c = 1 / std::sqrt(1 + t * t);
                Rotate(w[i], w[j], c, c * t);
                Rotate(giro[i], giro[j], c, c * t);
            }
    }

    std::vector<double> valores(columnas);
    std::vector<size_t> orden(columnas);
    std::iota(orden.begin(), orden.end(), size_t{0});
    for (size_t j = 0; j < columnas; j++) valores[j] = std::sqrt(Product(w[j], w[j]));
    std::stable_sort(orden.begin(), orden.end(), [&](size_t i, size_t j) { return valores[i] > valores[j]; });

    std::vector<Column> izquierda(filas, Column(filas));
    size_t rango = 0;
    std::fill_n(a, filas * columnas, 0.0);
    for (size_t k = 0; k < columnas; k++) {
        const size_t j = orden[k];
        std::copy(giro[j].begin(), giro[j].end(), v + k * columnas);
        if (k >= filas) continue;
        a[k * columnas + k] = valores[j];
        if (rango < k || valores[j] <= 1e-14 * std::sqrt(total)) continue;
        for (size_t i = 0; i < filas; i++) izquierda[k][i] = w[j][i] / valores[j];
        rango = k + 1;
    }
    Complete(izquierda, rango);
    for (size_t i = 0; i < filas; i++)
        for (size_t k = 0; k < filas; k++) u[i * filas + k] = izquierda[k][i];
    return settled;
}
