#include "geo/projections/kinds/ProjectionFormulas.h"

double Calcula_t(double fi, double e) {
    const double s = e * std::sin(fi);
    return std::tan(pi_proy / 4 - fi / 2) / std::pow((1 - s) / (1 + s), e / 2);
}

bool Latitud_de_t(double t, double e, double& fi) {
    if (!(t >= 0)) return false;
    fi = pi_proy / 2 - 2 * std::atan(t);
    for (int i = 0; i < 30; i++) {
        const double s = e * std::sin(fi);
        const double nuevo = pi_proy / 2 - 2 * std::atan(t * std::pow((1 - s) / (1 + s), e / 2));
        const double cambio = std::fabs(nuevo - fi);  // each step leaves less than a hundredth of it
        fi = nuevo;
        if (cambio < 1e-11) return true;
    }
    return false;
}

double qsfnz(double e, double seno) {
    if (e < 1e-7) return 2 * seno;
    const double t = e * seno;
    return (1 - e * e) * (seno / (1 - t * t) - 0.5 / e * std::log((1 - t) / (1 + t)));
}

bool phi1z(double e, double q, double& fi) {
    const double polo = qsfnz(e, 1);
    if (std::fabs(q) >= polo * (1 - 1e-15)) {
        fi = std::copysign(pi_proy / 2, q);
        return std::fabs(q) < polo * (1 + 1e-9);
    }
    fi = std::asin(q / polo);
    if (e < 1e-7) return true;
    for (int i = 0; i < 25; i++) {
        const double s = std::sin(fi), c = std::cos(fi), u = 1 - e * e * s * s;
        const double cambio = u * u / (2 * c * (1 - e * e)) * (q - qsfnz(e, s));
        fi += cambio;
        if (std::fabs(cambio) <= 1e-10) return true;
    }
    return false;
}
