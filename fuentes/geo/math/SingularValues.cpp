/*
 * Splits a matrix into singular values and two orthogonal factors. dluav copies the columns of a
 * into w and turns them in pairs with Rotate, giving rotation the same turns, so that w stays
 * equal to the given a times rotation. When no pair needs turning, the lengths are sorted, the
 * columns scaled to length 1 go into u, and Complete fills in the columns of u that no clear
 * singular value defines.
 */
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

// Unit vectors at right angles to those before `first`, until there are as many as dimensions.
void Complete(std::vector<Column>& u, size_t first) {
    for (size_t i = first; i < u.size(); i++) {
        double best = 0;
        for (size_t axis = 0; axis < u.size(); axis++) {
            // What is left of an axis without its share along the earlier vectors. The longest
            // remainder wins, since dividing by a tiny one would magnify rounding errors.
            Column v(u.size());
            v[axis] = 1;
            for (int round = 0; round < 2; round++)  // twice, for the last digits
                for (size_t j = 0; j < i; j++) {
                    const double p = Product(v, u[j]);
                    for (size_t k = 0; k < v.size(); k++) v[k] -= p * u[j][k];
                }
            const double length = std::sqrt(Product(v, v));
            if (length <= best) continue;
            best = length;
            for (double& x : v) x /= length;
            u[i] = v;
        }
    }
}

}  // namespace

bool dluav(double* a, int m, int n, double* u, double* v, double eps) {
    const size_t rows = static_cast<size_t>(m), columns = static_cast<size_t>(n);
    std::vector<Column> w(columns, Column(rows)), rotation(columns, Column(columns));
    double total = 0;
    for (size_t j = 0; j < columns; j++) {
        rotation[j][j] = 1;
        for (size_t i = 0; i < rows; i++) w[j][i] = a[i * columns + j];
        total += Product(w[j], w[j]);
    }

    bool settled = false;
    for (int turn = 0; turn < 60 && !settled; turn++) {
        settled = true;
        for (size_t i = 0; i < columns; i++)
            for (size_t j = i + 1; j < columns; j++) {
                const double aa = Product(w[i], w[i]), bb = Product(w[j], w[j]), ab = Product(w[i], w[j]);
                // The first test is on the cosine between the columns, the second on columns so
                // short that their product is mere noise. Both let ab = 0 through, so the division
                // below has a divisor.
                if (std::fabs(ab) <= eps * std::sqrt(aa * bb) || std::fabs(ab) <= 1e-30 * total) continue;
                settled = false;
                const double z = (bb - aa) / (2 * ab);
                // The smaller of two possible tangents, at most 45 degrees. Columns (1, 0) and (1,
                // 1) give z = 0.5 and t = 0.618.
                const double t = std::copysign(1, z) / (std::fabs(z) + std::sqrt(1 + z * z));
                const double c = 1 / std::sqrt(1 + t * t);
                Rotate(w[i], w[j], c, c * t);
                Rotate(rotation[i], rotation[j], c, c * t);
            }
    }

    std::vector<double> values(columns);
    std::vector<size_t> order(columns);
    std::iota(order.begin(), order.end(), size_t{0});
    for (size_t j = 0; j < columns; j++) values[j] = std::sqrt(Product(w[j], w[j]));
    std::stable_sort(order.begin(), order.end(), [&](size_t i, size_t j) { return values[i] > values[j]; });

    std::vector<Column> left(rows, Column(rows));
    size_t range = 0;
    std::fill_n(a, rows * columns, 0.0);
    for (size_t k = 0; k < columns; k++) {
        const size_t j = order[k];
        std::copy(rotation[j].begin(), rotation[j].end(), v + k * columns);
        // With more columns than rows the surplus has no place on the diagonal, yet its row of v
        // counts: for 8 x 9 the ninth is a solution of a x = 0.
        if (k >= rows) continue;
        a[k * columns + k] = values[j];
        if (range < k || values[j] <= 1e-14 * std::sqrt(total)) continue;
        for (size_t i = 0; i < rows; i++) left[k][i] = w[j][i] / values[j];
        range = k + 1;
    }
    Complete(left, range);
    for (size_t i = 0; i < rows; i++)
        for (size_t k = 0; k < rows; k++) u[i * rows + k] = left[k][i];
    return settled;
}
