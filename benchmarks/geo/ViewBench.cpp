/*
 * Takes a million random map points to pixels in two ways, with the view's own matrix and with a
 * cairo matrix given the same coefficients. Both ways go to Compare as sides. Each side fills a
 * vector of its own that outlives the runs, for the last closure reads both to find the largest
 * difference on either axis.
 */
#include <cairo.h>

#include <random>

#include "Table.h"
#include "geo/views/ViewTransform.h"

// Points of a map on their way to the screen, beside cairo.

namespace {

struct View : TInterfaceGraficoCVAR {
    View() {
        world_to_screen = TMatriz3Desp({500, 400}) * TMatriz3Giro(0.3) * TMatrizEscala(0.02);
        world_to_screen.m[1][1] *= -1;
    }
    double Escala() const override { return 0.02; }
};

}  // namespace

void CompareViews() {
    constexpr size_t kCount = 1000000;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> metres(4, 50000);
    std::vector<vector2D> points(kCount);
    for (vector2D& p : points) p = {metres(random), metres(random)};
    const View view;
    const auto& m = view.world_to_screen.m;
    cairo_matrix_t matrix;
    // cairo wants the coefficients column by column: xx, yx, xy, yy, x0, y0.
    cairo_matrix_init(&matrix, m[0][0], m[1][0], m[0][1], m[1][1], m[0][2], m[1][2]);

    std::vector<TPointIG> own(kCount), other(kCount);
    Compare(
        "map point to pixel", kCount,
        {{"VarnoGPS", [&] { view.cvar_matrix(points, own); }},
         {"cairo_matrix_transform_point",
          [&] {
              for (size_t i = 0; i < kCount; i++) {
                  double x = points[i].x, y = points[i].y;
                  cairo_matrix_transform_point(&matrix, &x, &y);
                  // The added half turns cutting into rounding: 12.6 becomes 13.1 and then 13.
                  other[i] = {TruncInt(x + 0.5), TruncInt(y + 0.5)};
              }
          }}},
        [&] {
            int apart = 0;
            for (size_t i = 0; i < kCount; i++)
                apart = std::max({apart, std::abs(own[i].x - other[i].x), std::abs(own[i].y - other[i].y)});
            return Apart(apart, "pixels");
        });
}
