/*
 * Fills, measures, inflates and cuts polygons that may carry triangle strips beside their
 * contours. Operations that replace the contours drop the strips first, as strips would otherwise
 * go on answering for the old shape. Elimina_Holes uses the clipping itself: it halves a polygon
 * through a hole, puts the halves at the end of the list and meets them again later, until no
 * holes are left to cut.
 */
#include "geo/clipping/Tgpc_polygon.h"

#include <algorithm>
#include <stdexcept>

#include "geo/plane/TPoligono2D.h"

void Tgpc_polygon::Swap(Tgpc_polygon& other) {
    polygon.swap(other.polygon);
    tristrip.swap(other.tristrip);
}

int Tgpc_polygon::Crea(int contours, const int* counts) {
    Free_TT();
    polygon.assign(contours, {});
    for (int i = 0; i < contours; i++) polygon[i].vertex.resize(counts[i]);
    return contours;
}

void Tgpc_polygon::CreaRect(const TRectIGd& r) {
    int four = 4;
    Crea(1, &four);
    // Writes through a bare pointer, so Crea must have made the four vertices before.
    r.Exporta_Perimetro(polygon[0].vertex.data());
}

void Tgpc_polygon::GetRectExterior(TRectIGd& r) const {
    bool first = true;
    for (int i = 0; i < Num_Contours(); i++)
        for (const vector2D& v : Vertices(i)) {
            if (std::exchange(first, false)) r = {v, v};
            r.Crece_Incluyendo(v.x, v.y);
        }
}

void Tgpc_polygon::ConvertToTristrip() { gpc_polygon_to_tristrip(polygon, tristrip); }

// Bisectors come from a copy of the contour, since a vertex already moved would bend those of its
// neighbours. Only contours change; strips have to be made anew afterwards.
void Tgpc_polygon::Inflate(double d) {
    for (gpc_contour& contour : polygon) {
        TPoligono2D before;
        for (const vector2D& v : contour.vertex) before.Anyade(v);
        for (int i = 0; i < before.Numero(); i++) {
            vector2D outwards;
            before.CalculaBisectrizOut(i, outwards);
            contour.vertex[i] = before[i] + outwards * d;
        }
    }
}

bool gpc_polygon_clip(gpc_op op, const Tgpc_polygon& subject, const Tgpc_polygon& clip,
                      Tgpc_polygon& result) {
    result.Free_TT();
    return gpc_polygon_clip(op, subject.polygon, clip.polygon, result.polygon);
}

namespace {
auto Num_Holes(const Tgpc_polygon& p) {
    return std::count_if(p.polygon.begin(), p.polygon.end(), [](const gpc_contour& c) { return c.hole; });
}
}  // namespace

void Elimina_Holes(VectorP<Tgpc_polygon>& polygons) {
    for (int i = 0; i < polygons.Numero();) {
        Tgpc_polygon& whole = polygons[i];
        auto& contours = whole.polygon;
        auto hole =
            std::find_if(contours.begin(), contours.end(), [](const gpc_contour& c) { return c.hole; });
        if (hole == contours.end() || !whole.tristrip.empty()) {
            i++;
            continue;
        }

        // A horizontal cut through the hole opens it into the outline of both pieces.
        double middle = 0;
        // The mean height lies between the hole's lowest and highest vertex, so the cut meets the
        // hole: heights 2, 2, 6, 6 give 4.
        for (const vector2D& v : hole->vertex) middle += v.y / double(hole->vertex.size());
        TRectIGd around;
        whole.GetRectExterior(around);
        around.Inflate(1, 1);
        if (!(middle > around.bottom && middle < around.top)) throw std::runtime_error("Error !!!!");

        auto lower = std::make_unique<Tgpc_polygon>(), upper = std::make_unique<Tgpc_polygon>();
        Tgpc_polygon half;
        half.CreaRect({around.left, around.right, middle, around.bottom});
        bool cut = gpc_polygon_clip(GPC_INT, whole, half, *lower);
        half.CreaRect({around.left, around.right, around.top, middle});
        cut = gpc_polygon_clip(GPC_INT, whole, half, *upper) && cut;
        // Each round has to lower the number of holes, or the loop wouldn't end. Without an i++
        // the same place is looked at again.
        if (!cut || Num_Holes(*lower) + Num_Holes(*upper) >= Num_Holes(whole)) {
            contours.erase(hole);  // too flat to be cut, so it has no area either
            continue;
        }
        // The list takes over both pieces. whole and contours refer to the element that Elimina
        // removes, so nothing may use them after it.
        polygons.Anyade(lower.release());
        polygons.Anyade(upper.release());
        polygons.Elimina(i);
    }
}
