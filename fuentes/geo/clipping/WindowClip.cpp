#include "geo/clipping/WindowClip.h"

#include <algorithm>
#include <utility>

namespace {

// The sides beyond which a point lies, as bits.
enum { Izquierda = 1, Derecha = 2, Abajo = 4, Arriba = 8 };

int Lados(const vector2D& p, const TRectIGd& r) {
    return (p.x < r.left) * Izquierda | (p.x > r.right) * Derecha | (p.y < r.bottom) * Abajo |
           (p.y > r.top) * Arriba;
}

// The sides beyond which any of the points lies, and those beyond which all of them do.
void Lados(std::span<const vector2D> puntos, const TRectIGd& r, int& alguno, int& todos) {
    alguno = 0, todos = Izquierda;
    if (puntos.empty()) return;
    vector2D menor = puntos[0], mayor = puntos[0];
    for (const vector2D& p : puntos) {
        menor.x = p.x < menor.x ? p.x : menor.x, mayor.x = p.x > mayor.x ? p.x : mayor.x;
        menor.y = p.y < menor.y ? p.y : menor.y, mayor.y = p.y > mayor.y ? p.y : mayor.y;
    }
    alguno = Lados(menor, r) | Lados(mayor, r);
    todos = Lados(menor, r) & Lados(mayor, r);
}

// Shortens a segment to what lies inside (Liang and Barsky); false when nothing does.
bool Acorta(vector2D& a, vector2D& b, const TRectIGd& r) {
    const vector2D d = b - a;
    double desde = 0, hasta = 1;
    for (const auto& [paso, resto] :
         {std::pair{-d.x, a.x - r.left}, {d.x, r.right - a.x}, {-d.y, a.y - r.bottom}, {d.y, r.top - a.y}}) {
        if (paso < 0) desde = std::max(desde, resto / paso);
        if (paso > 0) hasta = std::min(hasta, resto / paso);
        if (paso == 0 && resto < 0) return false;
    }
    if (desde > hasta) return false;
    if (hasta < 1) b = a + d * hasta;
    if (desde > 0) a = a + d * desde;
    return true;
}

// What lies on the inner side of one border (Sutherland and Hodgman). eje: the coordinate that it limits.
void Corta(const std::vector<vector2D>& entra, std::vector<vector2D>& sale, int eje, double limite,
           double signo) {
    sale.clear();
    if (entra.empty()) return;
    vector2D antes = entra.back();
    double d_antes = signo * (antes[eje] - limite);
    for (const vector2D& p : entra) {
        const double d = signo * (p[eje] - limite);
        if ((d < 0) != (d_antes < 0)) {
            vector2D cruce = antes + (p - antes) * (d_antes / (d_antes - d));
            cruce[eje] = limite;
            sale.push_back(cruce);
        }
        if (d >= 0) sale.push_back(p);
        antes = p, d_antes = d;
    }
}

}  // namespace

void Recorta_Linea(std::span<const vector2D> linea, const TRectIGd& ventana, TTramos& tramos) {
    int alguno, todos;
    Lados(linea, ventana, alguno, todos);
    if (todos || linea.size() < 2) return;
    std::vector<vector2D>& puntos = tramos.puntos;
    if (!alguno) {
        puntos.insert(puntos.end(), linea.begin(), linea.end());
        tramos.finales.push_back(puntos.size());
        return;
    }
    size_t inicio = puntos.size();  // of the piece that is being built
    const auto termina = [&] {
        if (puntos.size() > inicio) tramos.finales.push_back(puntos.size());
        inicio = puntos.size();
    };
    int lados = Lados(linea[0], ventana);
    if (!lados) puntos.push_back(linea[0]);
    for (size_t i = 1; i < linea.size(); i++) {
        if (!lados) {  // all that follow inside
            size_t n = i;
            while (n < linea.size() && !(lados = Lados(linea[n], ventana))) n++;
            puntos.insert(puntos.end(), linea.begin() + i, linea.begin() + n);
            if (n == linea.size()) break;
            vector2D a = linea[n - 1], b = linea[n];
            Acorta(a, b, ventana);
            puntos.push_back(b);
            termina();
            i = n;
            continue;
        }
        const int antes = std::exchange(lados, Lados(linea[i], ventana));
        vector2D a = linea[i - 1], b = linea[i];
        if ((lados & antes) || !Acorta(a, b, ventana)) continue;
        puntos.push_back(a);
        puntos.push_back(b);
        if (lados) termina();
    }
    termina();
}

void Recorta_Anillo(std::span<const vector2D> anillo, const TRectIGd& ventana,
                    std::vector<vector2D>& dentro) {
    int alguno, todos;
    Lados(anillo, ventana, alguno, todos);
    dentro.clear();
    if (todos) return;
    dentro.assign(anillo.begin(), anillo.end());
    std::vector<vector2D> otro;
    const struct {
        int lado, eje;
        double limite, signo;
    } bordes[] = {{Izquierda, 0, ventana.left, 1},
                  {Derecha, 0, ventana.right, -1},
                  {Abajo, 1, ventana.bottom, 1},
                  {Arriba, 1, ventana.top, -1}};
    for (const auto& b : bordes) {
        if (!(alguno & b.lado)) continue;
        Corta(dentro, otro, b.eje, b.limite, b.signo);
        dentro.swap(otro);
    }
}
