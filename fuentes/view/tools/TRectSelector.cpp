/*
 * Keeps a rectangle in projected coordinates and turns its corners into pixels anew for each hit
 * test and painting, so that it follows the view. A press stores the number of the part under the
 * mouse, moves shift the sides that this part stands for, and the release forgets it. Moves do
 * nothing without a press that hit.
 */
#include "view/tools/TRectSelector.h"

#include "canvas/IDCcoord.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/plane/Segments.h"
#include "view/tools/TextBox.h"

namespace {

constexpr int kCornerReach2 = 14, kEdgeReach = 3;  // pixels; the first squared
constexpr int kVeil = 51;

enum Side { SIDE_Left = 1, SIDE_Top = 2, SIDE_Right = 4, SIDE_Bottom = 8 };
// Read with the part number less one, so the order must stay that of PuntoEnBorde: part 3, the
// bottom right corner, finds SIDE_Right | SIDE_Bottom.
constexpr int kSidesOfPart[] = {SIDE_Left | SIDE_Top,
                                SIDE_Right | SIDE_Top,
                                SIDE_Right | SIDE_Bottom,
                                SIDE_Left | SIDE_Bottom,
                                SIDE_Top,
                                SIDE_Right,
                                SIDE_Bottom,
                                SIDE_Left};

}  // namespace

void TRectSelector::Init(const TRectIGd& limits, const TRectIGd& rectangle, const TProyeccion& projection,
                         double factor, const char* unit) {
    limits_ = limits;
    rectangle_ = rectangle;
    projection_ = projection;
    factor_ = factor;
    unit_ = unit;
    dragged_ = -1;
    shown_ = true;
}

std::array<TPointIG, 4> TRectSelector::Corners(IDCcoord& dc) const {
    const TRectIGd& r = rectangle_;
    const vector2D corners[] = {{r.left, r.top}, {r.right, r.top}, {r.right, r.bottom}, {r.left, r.bottom}};
    std::array<TPointIG, 4> pixels{};
    for (size_t i = 0; i < pixels.size(); i++)
        if (TPuntoCoord place; projection_.Proyeccion_a_Coords(corners[i], place, -1))
            dc.cvar(place, pixels[i]);
    return pixels;
}

int TRectSelector::PuntoEnBorde(IDCcoord& dc, const TPointIG& mouse) const {
    if (!shown_) return -1;
    const auto corners = Corners(dc);
    // Corners are tried before edges, because near a corner two edges are within reach as well and
    // would hide it. The cap keeps the square of a far distance within an int.
    for (int i = 0; i < 4; i++)
        if (int(std::min(Distancia2f(corners[i], mouse), 1e6)) <= kCornerReach2) return 1 + i;
    for (int i = 0; i < 4; i++) {
        const double distance = Distancia_Punto_Segmento(mouse.vec2D(), corners[i].vec2D(),
                                                         corners[(i + 1) % 4].vec2D(), nullptr);
        if (distance >= 0 && distance < kEdgeReach) return 5 + i;
    }
    return -1;
}

bool TRectSelector::LButtonDown(IDCcoord& dc, const TPointIG& mouse) {
    return (dragged_ = PuntoEnBorde(dc, mouse)) > 0;
}

bool TRectSelector::MouseMove(IDCcoord& dc, const TPointIG& mouse, bool held) {
    // Without the button held the drag ends here, even if LButtonUp was never called.
    if (!held) dragged_ = -1;
    if (dragged_ < 0) return false;
    TPuntoCoord place;
    vector2D p;
    // Off the earth or outside the limits the rectangle stays as it was, but the drag goes on and
    // the event is still used up.
    if (!dc.cvar_inv(mouse, place) || !projection_.Coords_a_Proyeccion(place, p, -1) || !limits_.Contains(p))
        return true;
    TRectIGd wanted = rectangle_;
    const int sides = kSidesOfPart[dragged_ - 1];
    if (sides & SIDE_Left) wanted.left = p.x;
    if (sides & SIDE_Right) wanted.right = p.x;
    if (sides & SIDE_Top) wanted.top = p.y;
    if (sides & SIDE_Bottom) wanted.bottom = p.y;
    // Here top is the larger y. A side dragged onto or past its opposite is refused: with left at
    // 100 and right at 500, a left of 600 changes nothing.
    if (wanted.left >= wanted.right || wanted.bottom >= wanted.top) return true;
    rectangle_ = wanted;
    dc.Invalidate(nullptr);
    return true;
}

bool TRectSelector::LButtonUp() { return std::exchange(dragged_, -1) > 0; }

DString TRectSelector::Label() const {
    // Projected units count as metres: 2000 by 3000 gives 6 Km2, and with a factor of 2 a price of
    // 12.
    const double squareKm = std::fabs(rectangle_.Ancho() * rectangle_.Alto()) / 1e6;
    return DString() << PtrIdiomaDef->DudazUZI[109] << ": " << squareKm << " Km2\r\n"               // "Area"
                     << PtrIdiomaDef->DudazUZI[139] << ": " << factor_ * squareKm << " " << unit_;  // "Price"
}

void TRectSelector::Pinta(IDCcoord& dc) const {
    if (!shown_) return;
    const auto c = Corners(dc);
    const TPointIG outline[] = {c[0], c[1], c[2], c[3], c[0]};
    dc.SetBrush(TColoresIG::LtRed);
    dc.AlphaBlend_Polygon_i(outline, std::size(outline), kVeil);
    dc.SetPen(TColoresIG::LtRed, 3);
    dc.Polyline(outline, std::size(outline));
    const TPointIG middle((c[0].vec2D() + c[1].vec2D() + c[2].vec2D() + c[3].vec2D()) / 4);
    PaintTextBox(dc, middle, Label(), TColoresIG::LtRed);
}
