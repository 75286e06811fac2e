#include "geo/clipping/WindowClip.h"

#include <algorithm>
#include <utility>

namespace {

// The sides beyond which a point lies, as bits.
enum { Left = 1, Right = 2, Bottom = 4, Top = 8 };

int SidesOf(const vector2D& p, const TRectIGd& r) {
    return (p.x < r.left) * Left | (p.x > r.right) * Right | (p.y < r.bottom) * Bottom | (p.y > r.top) * Top;
}

// The sides beyond which any of the points lies, and those beyond which all of them do.
void SidesOf(std::span<const vector2D> puntos, const TRectIGd& r, int& any, int& all) {
    any = 0, all = Left;
    if (puntos.empty()) return;
    vector2D smallest = puntos[0], largest = puntos[0];
    for (const vector2D& p : puntos) {
        smallest.x = p.x < smallest.x ? p.x : smallest.x, largest.x = p.x > largest.x ? p.x : largest.x;
        smallest.y = p.y < smallest.y ? p.y : smallest.y, largest.y = p.y > largest.y ? p.y : largest.y;
    }
    any = SidesOf(smallest, r) | SidesOf(largest, r);
    all = SidesOf(smallest, r) & SidesOf(largest, r);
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

// What lies on the inner side of one border (Sutherland and Hodgman). axis: the coordinate that it limits.
void Cut(const std::vector<vector2D>& entered, std::vector<vector2D>& out, int axis, double limit,
         double sign) {
    out.clear();
    if (entered.empty()) return;
    vector2D before = entered.back();
    double distanceBefore = sign * (before[axis] - limit);
    for (const vector2D& p : entered) {
        const double d = sign * (p[axis] - limit);
        if ((d < 0) != (distanceBefore < 0)) {
            vector2D crossing = before + (p - before) * (distanceBefore / (distanceBefore - d));
            crossing[axis] = limit;
            out.push_back(crossing);
        }
        if (d >= 0) out.push_back(p);
        before = p, distanceBefore = d;
    }
}

}  // namespace

void ClipToWindow(std::span<const vector2D> linea, const TRectIGd& ventana, ClippedStretches& tramos) {
    int any, all;
    SidesOf(linea, ventana, any, all);
    if (all || linea.size() < 2) return;
    std::vector<vector2D>& puntos = tramos.puntos;
    if (!any) {
        puntos.insert(puntos.end(), linea.begin(), linea.end());
        tramos.finales.push_back(puntos.size());
        return;
    }
    size_t inicio = puntos.size();  // of the piece that is being built
    const auto finish = [&] {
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
            finish();
            i = n;
            continue;
        }
        const int before = std::exchange(sides, SidesOf(linea[i], ventana));
        vector2D a = linea[i - 1], b = linea[i];
        if ((sides & before) || !Shorten(a, b, ventana)) continue;
        puntos.push_back(a);
        puntos.push_back(b);
        if (sides) finish();
    }
    finish();
}

void ClipRing(std::span<const vector2D> ring, const TRectIGd& ventana, std::vector<vector2D>& dentro) {
    int any, all;
    SidesOf(ring, ventana, any, all);
    dentro.clear();
    if (all) return;
    dentro.assign(ring.begin(), ring.end());
    std::vector<vector2D> otro;
    const struct {
        int side, axis;
        double limit, sign;
    } borders[] = {{Left, 0, ventana.left, 1},
                   {Right, 0, ventana.right, -1},
                   {Bottom, 1, ventana.bottom, 1},
                   {Top, 1, ventana.top, -1}};
    for (const auto& b : borders) {
        if (!(any & b.side)) continue;
        Cut(dentro, otro, b.axis, b.limit, b.sign);
        dentro.swap(otro);
    }
}
