#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "geo/math/Matrices.h"
#include "geo/plane/TRectIGd.h"

// A curved mapping from a plane to a map's image, as matrices that can be drawn with.

// The pixel of the image at a point of the plane, if it has one.
using ToImage = std::function<std::optional<vector2D>(const vector2D& point)>;

struct AffineFit {
    TMatriz3 fromImage;       // to the plane
    double error = 0;         // the largest one, in units of the plane
    bool bentAcross = false;  // more along x than along y
};

// Through nine points of the rectangle; none unless all of them have a pixel.
std::optional<AffineFit> FitAffine(const TRectIGd& rect, const ToImage& toImage);

struct WarpPiece {
    TRectIG screen;  // right and bottom excluded
    TMatriz3 fromImage;
};

// Cuts a part of the screen into rectangles that neither overlap nor leave gaps, each with a matrix that is
// right to within `tolerance` pixels. Those that show nothing of the image are left out.
std::vector<WarpPiece> CutIntoPieces(const TRectIG& screen, const TSizeIG& imageSize, double tolerance,
                                     const ToImage& toImage);

// The pixels of the image that the matrix brings into the rectangle, with a margin; false: none.
bool PixelsSeen(const TRect4d& area, const TMatriz3& fromImage, const TSizeIG& imageSize, TRectIG& pixels);
