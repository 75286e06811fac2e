#pragma once
#include "geo/colours/TColorIG.h"
#include "geo/math/Vector3D.h"

// The simple light that shades surfaces by their normals. A new one stands 45 degrees
// above the horizon towards negative y.
struct TLuzNormals {
    TLuzNormals();
    TLuzNormals(double ambient, double diffuse, const vector3D& direction);

    // Shades a surface of that colour; a two-sided one is lit from behind too.
    void Modifica_Color_Luz(TColorIG& color, const vector3D& normal, bool twoSided) const;

    double ambient, diffuse;
    vector3D direction;  // of length 1
};

// The light of the 3D objects.
extern const TLuzNormals luz2;
