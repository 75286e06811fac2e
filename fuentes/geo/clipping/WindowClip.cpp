#include "geo/clipping/WindowClip.h"

#include <algorithm>
#include <utility>

namespace {

// The sides beyond which a point lies, as bits.
enum { Izquierda = 1, Derecha = 2, Abajo = 4, Arriba = 8 };

int SidesOf(const vector2D& p, const TRectIGd& r) {
    return (p.x < r.left) * Izquierda | (p.x > r.right) * Derecha | (p.y < r.bottom) * Abajo |
           (p.y > r.top) * Arriba;
}

// The sides beyond which any of the points lies, and those beyond which all of them do.
void SidesOf(std::span<const vector2D> puntos, const TRectIGd& r, int& any, int& todos) {
    any = 0, todos = Izquierda;
    if (puntos.empty()) return;
    vector2D menor = puntos[0], mayor = puntos[0];
    for (const vector2D& p : puntos) {
        menor.x = p.x < menor.x ? p.x : menor.x, mayor.x = p.x > mayor.x ? p.x : mayor.x;
        menor.y = p.y < menor.y ? p.y : menor.y, mayor.y = p.y > mayor.y ? p.y : mayor.y;
    }
    any = SidesOf(menor, r) | SidesOf(mayor, r);
    todos = SidesOf(menor, r) & SidesOf(mayor, r);
}

// Shortens a segment to what lies inside (Liang and Barsky); false when nothing does.
bool Shorten(vector2D& a, vector2D& b, const TRectIGd& r) {
    const vector2D d = b - a;
    double desde = 0, hasta = 1;
    for (const auto& [paso, rest] :
         {std::pair{-d.x, a.x - r.left}, {d.x, r.right - a.x}, {-d.y, a.y - r.bottom}, {d.y, r.top - a.y}}) {
        if (paso < 0) desde = std::max(desde, rest / paso);
        if (paso > 0) hasta = std::min(hasta, rest / paso);
        if (paso == 0 && rest < 0) return false;
    }
    if (desde > hasta) return false;
    if (hasta < 1) b = a + d * hasta;
    if (desde > 0) a = a + d * desde;
    return true;
}

// What lies on the inner side of one border (Sutherland and Hodgman). eje: the coordinate that it limits.
void Cut(const std::vector<vector2D>& entered, std::vector<vector2D>& out, int eje, double limit,
         double sign) {
    out.clear();
    if (entered.empty()) return;
    vector2D antes = entered.back();
    double distanceBefore = sign * (antes[eje] - limit);
    for (const vector2D& p : entered) {
        const double d = sign * (p[eje] - limit);
        if ((d < 0) != (distanceBefore < 0)) {
            vector2D crossing = antes + (p - antes) * (distanceBefore / (distanceBefore - d));
            crossing[eje] = limit;
            out.push_back(crossing);
        }
        if (d >= 0) out.push_back(p);
        antes = p, distanceBefore = d;
    }
}

}  // namespace

void ClipToWindow(std::span<const vector2D> linea, const TRectIGd& ventana, ClippedStretches& tramos) {
    int any, todos;
    SidesOf(linea, ventana, any, todos);
    if (todos || linea.size() < 2) return;
    std::vector<vector2D>& puntos = tramos.puntos;
    if (!any) {
        puntos.insert(puntos.end(), linea.begin(), linea.end());
        tramos.finales.push_back(puntos.size());
        return;
    }
    size_t inicio = puntos.size();  // of the piece that is being built
    const auto termina = [&] {
        if (puntos.size() > inicio) tramos.finales.push_back(puntos.size());
        inicio = puntos.size();
    };
    int sides = SidesOf(linea[0], ventana);
    if (!sides) puntos.push_back(linea[0]);
    for (size_t i = 1; i < linea.size(); i++) {
        if (!sides) {  // all that follow inside
            size_t n = i;
            while (n < linea.size() && !(sides = SidesOf(linea[n], ventana))) n++;
            puntos.insert(puntos.end(), linea.begin() + i, linea.begin() + n);
            if (n == linea.size()) break;
            vector2D a = linea[n - 1], b = linea[n];
            Shorten(a, b, ventana);
            puntos.push_back(b);
            termina();
            i = n;
            continue;
        }
        const int antes = std::exchange(sides, SidesOf(linea[i], ventana));
        vector2D a = linea[i - 1], b = linea[i];
        if ((sides & antes) || !Shorten(a, b, ventana)) continue;
        puntos.push_back(a);
        puntos.push_back(b);
        if (sides) termina();
    }
    termina();
}

void ClipRing(std::span<const vector2D> anillo, const TRectIGd& ventana, std::vector<vector2D>& dentro) {
    int any, todos;
    SidesOf(anillo, ventana, any, todos);
    dentro.clear();
    if (todos) return;
    dentro.assign(anillo.begin(), anillo.end());
    std::vector<vector2D> otro;
    const struct {
        int lado, eje;
        double limit, sign;
    } bordes[] = {{Izquierda, 0, ventana.left, 1},
                  {Derecha, 0, ventana.right, -1},
                  {Abajo, 1, ventana.bottom, 1},
                  {Arriba, 1, ventana.top, -1}};
    for (const auto& b : bordes) {
        if (!(any & b.lado)) continue;
        Cut(dentro, otro, b.eje, b.limit, b.sign);
        dentro.swap(otro);
    }
}
