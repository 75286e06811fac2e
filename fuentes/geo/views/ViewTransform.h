#pragma once
#include <span>

#include "base/Vectors.h"
#include "geo/math/Matrices.h"

// Matrices saved while a drawing applies a transformation of its own.
struct TPilaMatrices : TPila<TMatriz3> {
    TPilaMatrices() : TPila(5, 5) {}
};
struct TPilaMatrices4 : TPila<TMatriz4> {
    TPilaMatrices4() : TPila(5, 5) {}
};

// A saved view; the views of the map add more.
struct TVistaIDC {
    TMatriz3 world_to_screen, screen_to_world;

    virtual ~TVistaIDC() = default;
};

// How a drawing context turns its world into pixels and back.
//
// The context fills the matrices before a paint; during one they only change by pushes and pops,
// which must balance. There are no copies of the matrices to keep up to date.
// World to screen answers false for a point behind the viewer, whose pixel is then meaningless.
class TInterfaceGraficoCVAR {
public:
    virtual ~TInterfaceGraficoCVAR() = default;

    // World to screen. Pixels are rounded, but truncated for points of a 3D view.
    virtual bool cvar_matrix(const vector2Df& p, TPointIG& out) const;
    virtual bool cvar_matrix(const vector2Df& p, vector2D& out) const;
    virtual bool cvar_matrix(const vector3Df& p, TPointIG& out) const;
    virtual bool cvar_matrix(const vector2D& p, TPointIG& out) const;
    virtual bool cvar_matrix(const vector2D& p, vector2D& out) const;
    virtual bool cvar_matrix(const vector3D& p, TPointIG& out) const;
    virtual bool cvar_matrix(const vector3D& p, vector2D& out) const;
    virtual bool cvar_matrix(const vector3D& p, vector3D& out) const;
    // Many points at once, several times as fast. False when one of them lies behind the viewer; `isInFront`,
    // when given, then tells for each whether it doesn't.
    bool cvar_matrix(std::span<const vector2D> p, std::span<TPointIG> out, char* isInFront = nullptr) const;
    // Not yet divided: (x, y, w), for clipping against the viewer.
    bool cvarw_matrix(const vector3D& p, vector3D& out) const;

    // The same for points in whole numbers, such as the grids of map cells, with a height.
    virtual bool cvar_matrixInt(const TPointIG& p, TPointIG& out, int = 0) const;
    bool cvar_matrixInt4(const TPointIG& p, int z, TPointIG& out, int = 0) const;

    // Screen to world. In a 3D view a pixel means the ground (z = 0) that it shows; false when it
    // shows none. A third coordinate is the depth.
    virtual bool cvar_inv_matrix(const TPointIG& p, vector2D& out) const;
    virtual bool cvar_inv_matrix(const TPointIG& p, vector3D& out) const;
    virtual bool cvar_inv_matrix(const vector2D& p, vector2D& out) const;
    virtual bool cvar_inv_matrix(const vector3D& p, vector3D& out) const;
    virtual void cvar2_inv(const TPointIG&, vector2D&) {}

    // Pixels per world unit: anywhere, at a screen row (also in fixed point with 16 bits), at a 3D
    // point; and world units per pixel. Views in perspective answer by row and depth.
    virtual double Escala() const = 0;
    virtual double EscalaPuntY(int) const { return Escala(); }
    virtual int EscalaPuntY16(int) const { return TruncInt(Escala() * 65536); }
    virtual int64_t EscalaPuntY16_64(int) const { return TruncInt64(Escala() * 65536); }
    virtual int GetCoefPuntY16() const { return 16; }
    virtual double EscalaPunt3Di(int, int, int, int) { return Escala(); }
    virtual int EscalaPunt3Dii_mpix(int, int, int, int, int&) { return TruncInt(1 / Escala()); }

    // Applies t to what is drawn next: to world points first (first false), after the current
    // transformation (first true), or in its place (compose false). False when the result has no inverse.
    virtual bool Empila_Transformacion(const TMatriz3& t, bool first, bool compose, float z);
    virtual void Desempila_Transformacion();
    // A local frame at origin, turned by the angle.
    virtual void Empila_Transformacion_Ref_angulo(const vector2D&, double) {}
    // The same for the 4 x 4 matrices.
    virtual bool Empila_Transformacion4(const TMatriz3& t, bool first, bool compose);
    virtual bool Desempila_Transformacion4();  // false when nothing was pushed
    // Saves a model matrix on the given stack and combines t with it.
    static void Empila_Transformacion4_m(const TMatriz3& t, bool first, bool compose, TMatriz4& model,
                                         TPilaMatrices4& stack);

    virtual void Guarda_Vista(TVistaIDC& view);
    virtual void Restaura_Vista(TVistaIDC& view);
    virtual double Rumbo() const { return 0; }  // the heading of the view
    virtual bool IsPanning() { return false; }

    void ResetCountsTimers();

    int modo = 0;  // 0: 2D affine, 1: 2D projective, 2: 3D
    TMatriz4 world_to_screen4, screen_to_world4;
    TMatriz4 projection_model4;  // projection times model-view
    TMatriz4 model_view4, projection4;
    TMatriz4 model4;      // the model-view with the local transformations
    bool modo3D = false;  // the 4 x 4 matrices are in use
    TPilaMatrices4 stack4, stack4_model;

    TMatriz3 world_to_screen, screen_to_world;
    TPilaMatrices stack, stack_inv;
    bool use4_for_3d = false;  // points with a z go through the 4 x 4 matrix whatever mode is

    // Screen rows of the horizon, of the farthest ground, and of the two sky bands above.
    int horizon_row = 0, far_row = 1, stratosphere_row = -1, space_row = -1;
    int paint_count = 0, paint_start = 0;  // of what was painted since ResetCountsTimers, and its tick count
};
