#pragma once
#include "base/Vectors.h"
#include "geo/clipping/PolygonClip.h"
#include "geo/plane/TRectIGd.h"

// A polygon to be cut, joined and freed of its holes, and on request its triangle strips.
//
// While strips are held, the questions about contours are answered for the strips.
class Tgpc_polygon {
public:
    void Swap(Tgpc_polygon& other);

    int Crea(int contours, const int* counts);  // -> contours, each with room for its vertices
    void CreaRect(const TRectIGd& r);
    void SetPoint(int contour, int vertex, const vector2D& v) { polygon[contour].vertex[vertex] = v; }
    void Anyade(int contour, int vertex, const vector2D& v) { SetPoint(contour, vertex, v); }

    int Num_Contours() const { return int(tristrip.empty() ? polygon.size() : tristrip.size()); }
    int Num_Points(int contour) const { return int(Vertices(contour).size()); }
    bool EsHole(int contour) const { return tristrip.empty() && polygon[contour].hole; }
    void GetPoint(int contour, int vertex, vector2D& out) const { out = Vertices(contour)[vertex]; }
    void GetRectExterior(TRectIGd& r) const;  // r stays when there are no vertices

    void ConvertToTristrip();
    void Free_TT() { tristrip.clear(); }

    // Moves every vertex outwards by d along its bisector (see TPoligono2D). Even on all sides
    // only where the contours run clockwise with y upwards.
    void Inflate(double d);

    gpc_polygon polygon;
    gpc_tristrip tristrip;

private:
    const std::vector<vector2D>& Vertices(int contour) const {
        return tristrip.empty() ? polygon[contour].vertex : tristrip[contour];
    }
};

bool gpc_polygon_clip(gpc_op op, const Tgpc_polygon& subject, const Tgpc_polygon& clip, Tgpc_polygon& result);

// Replaces every polygon that has holes by pieces without, added at the end of the list.
void Elimina_Holes(VectorP<Tgpc_polygon>& polygons);
