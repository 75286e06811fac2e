/*
 * Turns latitudes into the quantities t and q and back, without any state. The ways there are
 * closed formulas; the ways back repeat a step until it hardly changes the latitude, and answer
 * false when the steps run out.
 */
#include "geo/projections/kinds/ProjectionFormulas.h"

double Calcula_t(double phi, double e) {
    const double s = e * std::sin(phi);
    return std::tan(kPi / 4 - phi / 2) / std::pow((1 - s) / (1 + s), e / 2);
}

bool LatitudeOfT(double t, double e, double& phi) {
    if (!(t >= 0)) return false;
    phi = kPi / 2 - 2 * std::atan(t);
    for (int i = 0; i < 30; i++) {
        const double s = e * std::sin(phi);
        const double fresh = kPi / 2 - 2 * std::atan(t * std::pow((1 - s) / (1 + s), e / 2));
        const double change = std::fabs(fresh - phi);  // each step leaves less than a hundredth of it
        phi = fresh;
        if (change < 1e-11) return true;
    }
    return false;
}

double qsfnz(double e, double sine) {
    // The sphere's limit, as the formula below divides by e.
    if (e < 1e-7) return 2 * sine;
    const double t = e * sine;
    return (1 - e * e) * (sine / (1 - t * t) - 0.5 / e * std::log((1 - t) / (1 + t)));
}

bool phi1z(double e, double q, double& phi) {
    const double pole = qsfnz(e, 1);
    // At the pole the step below would divide by a cosine of zero. A q just past it counts as
    // rounding; one farther out fails.
    if (std::fabs(q) >= pole * (1 - 1e-15)) {
        phi = std::copysign(kPi / 2, q);
        return std::fabs(q) < pole * (1 + 1e-9);
    }
    phi = std::asin(q / pole);
    if (e < 1e-7) return true;
    for (int i = 0; i < 25; i++) {
        const double s = std::sin(phi), c = std::cos(phi), u = 1 - e * e * s * s;
        const double change = u * u / (2 * c * (1 - e * e)) * (q - qsfnz(e, s));
        phi += change;
        if (std::fabs(change) <= 1e-10) return true;
    }
    return false;
}
