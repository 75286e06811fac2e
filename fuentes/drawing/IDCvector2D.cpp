/*
 * Draws shapes given in world coordinates by mapping their points to pixels with `cvar` and
 * passing those to the pixel methods of the context. Subclasses supply the mapping; IDCmatrix
 * takes it from the context's 2D matrices, which SetWindow and the transformation stack change.
 */
#include "drawing/IDCvector2D.h"

TPointIG IDCvector2D::Pixel(const vector2D& world) const {
    TPointIG pixel;
    cvar(world, pixel);
    return pixel;
}

std::vector<TPointIG> IDCvector2D::Pixels(const vector2D* points, int count) const {
    std::vector<TPointIG> pixels(count + 1);
    for (int i = 0; i < count; i++) cvar(points[i], pixels[i]);
    if (count > 0) pixels[count] = pixels[count - 1];  // the rasterizer looks one ahead
    return pixels;
}

void IDCvector2D::SetPixelD(double x, double y, const TColorIG& color) { SetPixel(Pixel({x, y}), color); }
void IDCvector2D::LineD(const vector2D& a, const vector2D& b) { Line(Pixel(a), Pixel(b), 0); }
void IDCvector2D::MoveToD(double x, double y) { MoveTo(Pixel({x, y})); }
void IDCvector2D::LineToD(double x, double y) { LineTo(Pixel({x, y})); }

void IDCvector2D::PolygonD(const vector2D* points, int count) {
    // The temporary vector lives until the end of the full expression, so its data stays valid
    // during the call.
    if (count > 0) Polygon(Pixels(points, count).data(), count, false);
}

void IDCvector2D::PolylineD(const vector2D* points, int count, const TColorIG* colors, int width) {
    if (count > 0) Polyline(Pixels(points, count).data(), count, colors, width, false);
}

void IDCvector2D::CircleD(const vector2D& centre, double radius) {
    Circle(Pixel(centre), float(Escala() * radius));
}

void IDCvector2D::CircleSolidD(const vector2D& centre, double radius) {
    CircleSolid(Pixel(centre), float(Escala() * radius), false);
}

void IDCvector2D::RectangleD(const TRectIGd& r) {
    Rectangle(Pixel({r.left, r.top}), Pixel({r.right, r.bottom}));
}

void IDCvector2D::SetWindow(const TRectIGd& window) {
    double worldWidth = std::fabs(window.Ancho()), worldHeight = std::fabs(window.Alto());
    if (worldWidth == 0 || worldHeight == 0) return;
    // The smaller ratio lets the whole window fit: a world of 200 by 100 in 400 by 300 pixels
    // gives min(2, 3) = 2.
    double scale = min_i(width / worldWidth, height / worldHeight);
    TMatriz3 flipped;
    flipped.m[0][0] = scale;
    flipped.m[1][1] = -scale;
    // The shift applies first, so the window's left top lands on pixel (0, 0); then y is flipped,
    // because world y grows upwards.
    world_to_screen = flipped * TMatriz3Desp({-window.left, -window.top});
}

double IDCmatrix::Escala() const {
    // Measures how long a world segment of 10000 units becomes on the screen: 500 pixels give
    // 0.05. A distance, unlike a difference in y, isn't changed by a rotation.
    vector2D origin, far;
    cvar(vector2D(0, 0), origin);
    cvar(vector2D(0, 10000), far);
    return distancia(origin, far) / 10000;
}

void IDCmatrix::Empila_Transformacion_Ref_angulo(const vector2D& origin, double angle) {
    Empila_Transformacion(TMatriz3Desp(origin) * TMatriz3Giro(angle), false, true, 1);
}
