/*
 * Scales vectors to length 1, builds them from angles and finds perpendiculars.
 */
#include "geo/math/Vector3D.h"

bool vector3D::Normalizate() {
    double length = norma();
    if (length < 1e-9) return false;
    x /= length;
    y /= length;
    z /= length;
    return true;
}

void vector3D::Set_Polar(double length, double azimuth, double elevation) {
    double flat = length * std::cos(elevation);
    x = flat * std::cos(azimuth);
    y = flat * std::sin(azimuth);
    z = length * std::sin(elevation);
}

vector3D vector3D::Una_Perpendicular() const {
    // Swapping two coordinates and negating one makes the product vanish: (1, 2, 3) gives (2, -1,
    // 0), and 2 - 2 + 0 = 0.
    if (std::fabs(x) > 1e-6 || std::fabs(y) > 1e-5) return {y, -x, 0};
    if (std::fabs(z) > 1e-5) return {z, 0, -x};
    return {0, 0, 0};
}

bool vector4D::Normalizate() {
    double length = norma();
    if (length < 1e-9) return false;
    *this = *this * (1 / length);
    return true;
}
