#pragma once
#include <vector>

#include "geo/math/Vector2D.h"

// What the zoom levels of raster and vector maps share: the choice of cells for a 3D view.
class TCapaDeCeldas_BASE {
public:
    struct TCeldaPorPintar {
        int x = 0, y = 0;
        float dist = 0;  // in cells, from the one below the eye
    };

    // Appends the cells of the range (both ends included) that lie between the view's left and right edge,
    // nearest first and at most `maxCells`, and answers how many. `points`, in cells: the eye, then the far
    // left, far right, near right and near left corner of the ground in sight. `sign` is 1 where those run
    // clockwise with y downwards, else -1. The cost follows the cells chosen, not the range.
    static int DecideCeldasPintar3D(int y0, int y1, int x0, int x1, std::vector<TCeldaPorPintar>& cells,
                                    const vector2D (&points)[5], int sign, int maxCells);

    // 1 when a corner of the unit cell at v lies strictly on the `sign` side of the direction u, else -1.
    static float Producto_Vectorial_4(const vector2D& u, const vector2D& v, int sign);
};
