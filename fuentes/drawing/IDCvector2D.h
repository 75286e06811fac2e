#pragma once
#include "drawing/IDCvar.h"
#include "geo/plane/TRectIGd.h"

// Draws shapes given in world coordinates of the plane: charts, symbols, simple vector drawings.
class IDCvector2D : public IDCvar {
public:
    virtual void cvar(const vector2D& world, TPointIG& screen) const = 0;
    virtual void cvar(const vector2D& world, vector2D& screen) const = 0;
    virtual void cvar_inv(const TPointIG& screen, vector2D& world) const = 0;
    virtual void cvar_inv(const vector2D& screen, vector2D& world) const = 0;

    void SetPixelD(double x, double y, const TColorIG& color);
    void LineD(const vector2D& a, const vector2D& b);
    void LineD(double x1, double y1, double x2, double y2) { LineD({x1, y1}, {x2, y2}); }
    void MoveToD(double x, double y);
    void LineToD(double x, double y);
    void PolygonD(const vector2D* points, int count);
    // colors may be null
    void PolylineD(const vector2D* points, int count, const TColorIG* colors, int width);
    void CircleD(const vector2D& centre, double radius);
    void CircleSolidD(const vector2D& centre, double radius);
    void RectangleD(const TRectIGd& r);

    // Fits a part of the world into the drawing area, from the top left, the same scale both ways.
    // screen_to_world stays as it was.
    void SetWindow(const TRectIGd& window);

private:
    TPointIG Pixel(const vector2D& world) const;
    std::vector<TPointIG> Pixels(const vector2D* points, int count) const;
};

// The same with the 2D matrices of the context.
class IDCmatrix : public IDCvector2D {
public:
    void cvar(const vector2D& world, TPointIG& screen) const override { cvar_matrix(world, screen); }
    void cvar(const vector2D& world, vector2D& screen) const override { cvar_matrix(world, screen); }
    void cvar_inv(const TPointIG& screen, vector2D& world) const override { cvar_inv_matrix(screen, world); }
    void cvar_inv(const vector2D& screen, vector2D& world) const override { cvar_inv_matrix(screen, world); }

    double Escala() const override;
    void Empila_Transformacion_Ref_angulo(const vector2D& origin, double angle) override;
    void SetMatrizTransf3(TMatriz3& m) { world_to_screen = m; }
};
