#pragma once
#include <array>
#include <atomic>
#include <cstdint>

#include "geo/colours/TColorIG.h"
#include "geo/math/Vector3D.h"

class TProyeccion;
class Tdem;

// Four flags in the low bits of a byte.
struct TExtremosFin {
    uint8_t bits = 0;
    int Set(bool a, bool b, bool c, bool d);  // bits 0 to 3, which it answers; the others stay
};

void SetAlphaColor(TColorIG& colour, int alpha);  // adds these bits to its alpha

// The normalised sum of four of the normals.
vector3D Calcula_Normal(const vector3D* normals, int a, int b, int c, int d);

// A face of four corners in the projected metres of a 3D view: a piece of a thermal's wall, or a cell of an
// elevation model.
//
// Of a cell, corner 0 lies at the node (x1, y1), 1 at (x0, y1), 2 at (x0, y0) and 3 at (x1, y0).
class TQuadProy {
public:
    struct Corner {
        vector3D position, normal;
        bool height_valid = true;
        TColorIG colour;
    };

    std::array<Corner, 4> corners;
    vector3D normal, centre;
    TExtremosFin ends;
    Tdem* dem = nullptr;  // not owned
    TColorIG colour = TColoresIG::White;
    int x0 = 0, x1 = 0, y0 = 0, y1 = 0;  // columns and rows
    double area = 1;

    void Calcula_Normal_Central();  // and the area

    // Places the cell on `dem`; false: a corner has no data. `smooth`: the normals follow from the cells
    // around it.
    bool Calculate(const TProyeccion& projection, bool smooth);
    // From four neighbours among `points`: a and d lie opposite, and so do b and c.
    void Set_Normal(int corner, const vector3D* points, int a, int b, int c, int d, const bool* valid);

    // At a node within the cell, between the corners.
    double Altura_Provisional(int column, int row) const;
    vector3D Normal_Provisional(int column, int row) const;  // not normalised
    // Of the corner at that node. Another node only counts as a miss.
    void Set_Altura_Punt(int column, int row, double height, bool valid, const vector3D* normal);
    static inline std::atomic<int> misses = 0;
};
