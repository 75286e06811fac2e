#pragma once
#include "geo/math/Matrices.h"

class TMatrizNM;

// Transformations of the plane that take control points to their counterparts: calibrated charts,
// map cells, drawings, and one projection seen from another.
enum TModiTransf : int {
    MT_Turning = 0,    // two pairs: turned, with one scale
    MT_Axes = 1,       // two pairs: a scale for each axis, not turned
    MT_Projective = 2  // four pairs: through all of them, in perspective
};

// The richest transformation that n pairs allow: from four on an affine one by least squares, three fix an
// affine one, two a simpler one; points in a line count as fewer. False for less than two.
bool Crea_Matriz_Transf(int n, const vector2D* source, const vector2D* target, TModiTransf mode, TMatriz3& m);

// The same for three points of space: takes (x, y, z, 1) to (x', y', 1).
bool Crea_Matriz_Transf3_3D_2D(const vector3D* source, const vector2D* target, TMatrizNM& m);

bool Crea_Matriz_Transf2_Girando(const vector2D* source, const vector2D* target, TMatriz3& m);
bool Verifica_No_Linealidad_3(const vector2D* p);  // three points make a triangle one can measure by
// two points lie side by side, one above the other, or together
bool Puntos_Horiz_o_Vert_2(const vector2D* p);
