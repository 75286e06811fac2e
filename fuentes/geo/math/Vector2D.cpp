/*
 * Handles lengths and directions of plane vectors and brings angles into range. Girate_Desde turns
 * the arm from the centre with Girate, which passes through polar form and so keeps the length.
 * The Normaliza functions change their argument in place.
 */
#include "geo/math/Vector2D.h"

#include <numbers>

using std::numbers::pi;

bool vector2D::Normalizate() {
    double length = norma();
    if (length < 1e-9) return false;
    x /= length;
    y /= length;
    return true;
}

void vector2D::Get_Polar(double& length, double& angle) const {
    bool zero = std::fabs(x) < 1e-5 && std::fabs(y) < 1e-5;
    length = zero ? 0 : norma();
    angle = zero ? 0 : Angulo();
}

void vector2D::Set_Polar(double length, double angle) {
    x = length * std::cos(angle);
    y = length * std::sin(angle);
}

void vector2D::Girate(double angle) {
    double length = norma();
    // A vector this short has no dependable direction and stays as it is.
    if (length >= 1e-7) Set_Polar(length, Angulo() + angle);
}

void vector2D::Girate_Desde(const vector2D& centre, double angle) {
    vector2D arm = *this - centre;
    arm.Girate(angle);
    x = centre.x + arm.x;
    y = centre.y + arm.y;
}

double angulo(const vector2D& a, const vector2D& b) {
    vector2D d = b - a;
    if (std::fabs(d.x) + std::fabs(d.y) < 0.001) return 0;
    return d.Angulo() * 180 / pi;
}

void Normaliza_Angulo_Radianes(float& angle) {
    constexpr float kHalf = std::numbers::pi_v<float>;
    // Infinity and NaN stay too, as no number of whole turns brings them into range.
    if (std::fabs(angle) <= kHalf || !std::isfinite(angle)) return;
    angle = std::remainder(angle, 2 * kHalf);
}

void Normaliza_Angulo_Radianes_0_2PI(double& angle) {
    if ((angle >= 0 && angle <= 2 * pi) || !std::isfinite(angle)) return;
    angle = std::fmod(angle, 2 * pi);
    // fmod keeps the sign: -7 becomes -0.717, then 5.566.
    if (angle < 0) angle += 2 * pi;
}
