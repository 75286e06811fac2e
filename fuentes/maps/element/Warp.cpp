/*
 * Replaces a curved mapping between the screen and a map's image by rectangles that have one
 * matrix each. CutIntoPieces starts a Cutter on the whole screen. Its Cut fits a matrix to sample
 * points with FitAffine, then drops the rectangle, keeps it as a piece, or halves it and calls
 * itself on both halves. PixelsSeen turns a matrix round to find the pixels that a rectangle
 * shows, which is how Cut recognises rectangles outside the image.
 */
#include "maps/element/Warp.h"

namespace {

constexpr int kSmallestPiece = 4;     // on the edge of what a projection can show
constexpr int kLargestHopeless = 64;  // no larger piece is given up because its samples have no pixel
constexpr double kWorstSmallPiece = 4;

class Cutter {
public:
    Cutter(const TSizeIG& imageSize, double tolerance, const ToImage& toImage)
        : imageSize_(imageSize), tolerance_(tolerance), toImage_(toImage) {}

    void Cut(const TRectIG& rect) {
        const TRectIGd area(vector2D(rect.left, rect.top), vector2D(rect.right, rect.bottom));
        const int longest = std::max(rect.Ancho(), rect.Alto());
        const std::optional<AffineFit> fit = FitAffine(area, toImage_);
        if (fit && !MayShowImage(rect, *fit)) return;
        // At 4 pixels or less a miss of up to 4 is accepted, because cutting stops there. A small
        // piece that misses by more is left out altogether.
        if (fit && fit->error <= (longest > kSmallestPiece ? tolerance_ : kWorstSmallPiece))
            return pieces.push_back({rect, fit->fromImage});
        // Without a fit, a rectangle longer than 64 is halved even if no corner has a pixel, since
        // the image may lie in its middle.
        if (longest <= kSmallestPiece || (!fit && longest <= kLargestHopeless && !AnyCornerHasPixel(area)))
            return;

        // A side of 4 or less isn't cut while the other is longer: 100 by 4 is halved in width
        // whatever the bend.
        const bool across =
            rect.Alto() <= kSmallestPiece ||
            (rect.Ancho() > kSmallestPiece && (fit ? fit->bentAcross : rect.Ancho() == longest));
        TRectIG first = rect, second = rect;
        if (across)
            first.right = second.left = rect.Centro().x;
        else
            first.bottom = second.top = rect.Centro().y;
        Cut(first);
        Cut(second);
    }

    std::vector<WarpPiece> pieces;

private:
    bool MayShowImage(TRectIG rect, const AffineFit& fit) const {
        // The matrix may miss by its error, so the rectangle grows before it is judged: an error
        // of 3.4 adds 6 on each side. The cap keeps the conversion to int in range.
        const int margin = TruncInt(std::min(2 * fit.error, 1e6));
        rect.Inflate(margin, margin);
        TRect4d area;
        area.Importa(rect);
        TRectIG pixels;
        return PixelsSeen(area, fit.fromImage, imageSize_, pixels);
    }

    bool AnyCornerHasPixel(const TRectIGd& area) const {
        vector2D corners[4];
        area.Exporta_Perimetro(corners);
        return std::ranges::any_of(corners,
                                   [&](const vector2D& corner) { return toImage_(corner).has_value(); });
    }

    const TSizeIG imageSize_;
    const double tolerance_;
    const ToImage& toImage_;
};

}  // namespace

std::optional<AffineFit> FitAffine(const TRectIGd& rect, const ToImage& toImage) {
    const vector2D centre = rect.Centro(), half(rect.Ancho() / 2, rect.Alto() / 2);
    const auto point = [&](int i, int j) { return centre + vector2D((i - 1) * half.x, (j - 1) * half.y); };
    vector2D pixels[3][3], mean(0, 0), across(0, 0), down(0, 0);
    for (int i = 0; i < 3; i++) {
        for (int j = 0; j < 3; j++) {
            const std::optional<vector2D> pixel = toImage(point(i, j));
            if (!pixel) return {};
            pixels[i][j] = *pixel;
            mean = mean + *pixel / 9;
            // Slope of the least squares: six of the nine samples lie off the middle column. With
            // half.x = 5 and two pixels for each unit, the three rows give 20 each, and 60 / 30 =
            // 2.
            across = across + *pixel * (i - 1) / (6 * half.x);
            down = down + *pixel * (j - 1) / (6 * half.y);
        }
    }

    // The least squares of a symmetric grid, inverted.
    const double determinant = Producto_Vectorial(across, down);
    // Also refuses infinities and NaN, as a rectangle without width yields.
    if (!std::isnormal(determinant)) return {};
    const vector2D first = vector2D(down.y, -down.x) / determinant,
                   second = vector2D(-across.y, across.x) / determinant;
    AffineFit fit;
    fit.fromImage.Set_Fila_2D(0, first, centre.x - first * mean);
    fit.fromImage.Set_Fila_2D(1, second, centre.y - second * mean);

    vector2D misses[3][3];
    for (int i = 0; i < 3; i++) {
        for (int j = 0; j < 3; j++) {
            misses[i][j] = fit.fromImage * pixels[i][j] - point(i, j);
            fit.error = std::max(fit.error, misses[i][j].norma());
        }
    }
    // Second differences along the middle lines: zero where the mapping is straight, however
    // steep.
    const double bendAcross = (misses[0][1] + misses[2][1] - misses[1][1] * 2).norma();
    const double bendDown = (misses[1][0] + misses[1][2] - misses[1][1] * 2).norma();
    const bool twisted = std::max(bendAcross, bendDown) < fit.error;
    // When neither bend explains the largest miss, the longer side is cut.
    fit.bentAcross = twisted ? half.x >= half.y : bendAcross >= bendDown;
    // A bend that changes its sign in the middle, as Mercator's at the equator, hides from the nine points.
    if (const std::optional<vector2D> pixel = toImage(centre + half / 2)) {
        const vector2D miss = fit.fromImage * *pixel - (centre + half / 2);
        if (miss.norma() > fit.error)
            fit.error = miss.norma(), fit.bentAcross = std::abs(miss.x) > std::abs(miss.y);
    }
    return fit;
}

std::vector<WarpPiece> CutIntoPieces(const TRectIG& screen, const TSizeIG& imageSize, double tolerance,
                                     const ToImage& toImage) {
    Cutter cutter(imageSize, tolerance, toImage);
    if (screen.Ancho() > 0 && screen.Alto() > 0) cutter.Cut(screen);
    return std::move(cutter.pieces);
}

bool PixelsSeen(const TRect4d& area, const TMatriz3& fromImage, const TSizeIG& imageSize, TRectIG& pixels) {
    TMatriz3 toImage;
    if (!fromImage.Inversa(toImage)) return false;
    TRectIGd box(toImage * area.corner[0], toImage * area.corner[1]);
    box.Crece_Incluyendo(TRectIGd(toImage * area.corner[2], toImage * area.corner[3]));
    // In this box `bottom` is the smaller y. From 10.3 to 20.6 the range becomes 9 to 22, the end
    // excluded, and is then clipped to the image.
    pixels = {std::max(TruncInt(box.left - 1), 0), std::max(TruncInt(box.bottom - 1), 0),
              std::min(TruncInt(box.right + 2), imageSize.cx), std::min(TruncInt(box.top + 2), imageSize.cy)};
    return pixels.Ancho() > 0 && pixels.Alto() > 0;
}
