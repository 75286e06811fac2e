/*
 * Scales a colour by the angle between a surface's normal and the light's direction, which the
 * constructor brings to length 1.
 */
#include "geo/colours/TLuzNormals.h"

#include <algorithm>

TLuzNormals::TLuzNormals() : TLuzNormals(0.2, 1.2, {0, -1, 1}) {}

TLuzNormals::TLuzNormals(double ambient, double diffuse, const vector3D& direction)
    : ambient(ambient), diffuse(diffuse), direction(direction) {
    this->direction.Normalizate();
}

void TLuzNormals::Modifica_Color_Luz(TColorIG& color, const vector3D& normal, bool twoSided) const {
    double lit = normal * direction * diffuse;
    if (twoSided) lit = std::fabs(lit);
    // With luz2 a unit normal along the light gives 0.7 + 0.3 * 0.7 = 0.91.
    color.MultiplicaPor(float(std::max(0.0, ambient + (1 - ambient) * lit)));
}

const TLuzNormals luz2(0.7, 0.7, {0.9362933635841992, 0.28962947762551555, 0.19866933079506122});
