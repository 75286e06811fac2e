/*
 * Draws the marks that belong to roads: names with a halo, house numbers in balls, and red signs
 * for forbidden turns. Ink and halo follow NightColours, which is asked again at each use. The two
 * methods of TPolilineaCoords at the end take pixels that are already traced, look up the routing
 * data and hand both to the free functions above them. Pens, brushes, fonts and text colours stay
 * changed in the context afterwards.
 */
#include "polylines/paint/RoadMarks.h"

#include "canvas/IDCcoord.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "settings/NightColours.h"

namespace {

constexpr int kTransparentText = 4, kOpaqueText = 5;

TPointIG Between(const TPointIG& a, const TPointIG& b, double share) {
    return TPointIG(a.vec2D() + (b - a).vec2D() * share);
}

// `direction` is a copy, since Normalizate changes it in place. Two equal points have no direction
// and give a zero offset.
TPointIG Scaled(vector2D direction, double length) {
    return direction.Normalizate() ? TPointIG(direction * length) : TPointIG();
}

}  // namespace

TColorIG NameInk() { return NightColours() ? TColorIG(230, 230, 230) : TColorIG(34, 34, 34); }
TColorIG NameHalo() { return NightColours() ? TColorIG(24, 26, 30) : TColoresIG::White; }

TColorIG Legible(TColorIG colour) {
    constexpr float kLightestByDay = 85, kDarkestByNight = 190, kWhite = 255;
    const float grey = float(colour.MediaGrisQuick());
    if (!NightColours()) {
        // Mixes in enough black to bring the grey down to 85: a grey of 170 keeps a share of 85 /
        // 170, one half. The test also rules out a division by zero.
        if (grey > kLightestByDay) Media_Colores(colour, TColoresIG::Black, colour, kLightestByDay / grey);
    } else if (grey < kDarkestByNight) {
        // The same towards white: a grey of 60 keeps 65 / 195, a third, and 255 * 2/3 + 60 / 3
        // gives 190.
        Media_Colores(colour, TColoresIG::White, colour, (kWhite - kDarkestByNight) / (kWhite - grey));
    }
    return colour;
}

void PaintPlaceName(IDC& dc, const DString& name, const TRectIG& box, TColorIG colour, int format,
                    int codepage) {
    constexpr int kMidGrey = 128;
    const auto write = [&](TColorIG ink, int dx, int dy) {
        // A copy is moved, so that the shifts of the five passes don't add up.
        TRectIG place = box;
        place.Desplaza(dx, dy);
        dc.SetTextColor(ink);
        dc.DrawTextA(name, -1, place, format, codepage);
    };
    dc.SetBkMode(kTransparentText);
    // Copies to the left, top, right and bottom make the halo. Transparent mode keeps the
    // background of one copy from covering another, and the ink has to come last.
    for (const int side : {-1, 1}) write(NameHalo(), side, 0), write(NameHalo(), 0, side);
    const bool light = colour.MediaGrisQuick() > kMidGrey;
    // Light colours stay by night and dark ones by day. A grey of 60 is kept by day, but gives way
    // to NameInk at night.
    write(light == NightColours() ? colour : NameInk(), 0, 0);
}

void Pinta_Bola_NumStreet(IDC& dc, const TPointIG& centre, int, int number, const TColorIG& colour) {
    constexpr TColorIG kBall = 0xEAEAEA;
    dc.ClearLabels();
    DString text;
    text << number;
    const TSizeIG size = dc.GetTextExtent(text);
    const TPointIG half(size.cx / 2, size.cy / 2);
    // Half the text's diagonal and two pixels more: a text of 24 by 10 has the half (12, 5),
    // length 13, and gets a radius of 15.
    const float radius = float(TruncInt(half.Modulo()) + 2);
    dc.SetBrush(kBall);
    dc.CircleSolid(centre, radius);
    dc.SetPen(colour);
    dc.Circle(centre, radius);
    dc.SetTextColor(TColoresIG::Black);
    dc.SetTextAlign(0);
    dc.SetBkColor(kBall);
    dc.SetBkMode(kOpaqueText);
    dc.TextOut(centre - half, text);
    dc.SetBkMode(kTransparentText);
}

void Pinta_Bolas_NumStreet(IDC& dc, const TPointIG& end, const TPointIG& anchor, const TPointIG& direction,
                           int left, int right, int width) {
    constexpr TColorIG kGrey = 0x6F6E6F;
    constexpr int kSmallFont = 2;
    const TPointIG leftwards = Scaled(direction.vec2D().perpendicular(), 3 * width);
    for (const auto& [number, centre] :
         {std::pair(left, anchor + leftwards), std::pair(right, anchor - leftwards)}) {
        // Both values stand for a side without a number.
        if (number == 0 || number == -1) continue;
        dc.SetFontStock(kSmallFont);
        dc.SetPen(kGrey);
        dc.Line(centre, end);
        // Numbers above 32767 may arrive negative from 16 bits; the cast turns -25536 back into
        // 40000. The ball comes after its line, to cover the line's end.
        Pinta_Bola_NumStreet(dc, centre, 0, uint16_t(number), kGrey);
    }
}

void Pinta_Info_ExtRouting2(IDCcoord& dc, const TPointIG* points, int n, int width,
                            const TExtRoutingInfo* road) {
    constexpr int kTooShortSquared = 50;
    // The limit is a squared distance, so ends less than about 7 pixels apart get no numbers.
    // Neither does a closed ring, whose ends coincide.
    if (n < 2 || !road || !road->TieneStreetNums() || Distancia2(points[0], points[n - 1]) < kTooShortSquared)
        return;
    // A single segment holds both anchors: from 0 to 100 they stand at 25 and 75, where halves
    // would put both at 50.
    const double inwards = n == 2 ? 0.25 : 0.5;
    const TPointIG &first = points[0], &second = points[1], &lastButOne = points[n - 2],
                   &last = points[n - 1];
    Pinta_Bolas_NumStreet(dc, first, Between(first, second, inwards), second - first, road->left_start_adress,
                          road->right_start_adress, width);
    // The direction still follows the order of the points, so left and right mean the same sides
    // as at the start.
    Pinta_Bolas_NumStreet(dc, last, Between(last, lastButOne, inwards), last - lastButOne,
                          road->left_end_adress, road->right_end_adress, width);
}

void Pinta_Restriccion2(IDCcoord& dc, int width, const TPointIG& junction, const TPointIG& before,
                        const TPointIG& start, const TPointIG& next) {
    dc.SetPen(TColoresIG::DarkRed, width / 4);
    dc.SetBrush(TColoresIG::DarkRed);
    // The approach is four widths long, however long the real segment is.
    dc.Line(junction - Scaled((junction - before).vec2D(), 4 * width), junction);
    dc.Flecha(junction, junction + Scaled((next - start).vec2D(), 4 * width), 2 * width, 2 * width, true);
    dc.SetPen(TColoresIG::LtRed, width / 4);
    dc.Circle(junction, float(3 * width));
}

void TPolilineaCoords::Pinta_Info_ExtRouting(IDCcoord& dc, const TPointIG* points, int n, int width) {
    if (!ext_routing) return;
    Pinta_Info_ExtRouting2(dc, points, n, width, ext_routing.get());
    if (!ext_routing->id) return;
    for (const int id : {ext_routing->start_restrict_1, ext_routing->start_restrict_2})
        Pinta_Restriccion(dc, true, points, n, width, id);
    for (const int id : {ext_routing->end_restrict_1, ext_routing->end_restrict_2})
        Pinta_Restriccion(dc, false, points, n, width, id);
}

void TPolilineaCoords::Pinta_Restriccion(IDCcoord& dc, bool atStart, const TPointIG* points, int n, int width,
                                         int id) {
    constexpr int kTouchingSquared = 2;
    const TCjtoPolilineasCoords* set = OwnerSet();
    // Id 0 means no restriction. The test of `n` also protects the reads of the second and last
    // but one points below.
    const int position = id && set && n >= 2 ? set->Busca_Polilinea_Id(id) : -1;
    if (position < 0) return;
    const std::span<const TPuntoCoord> other = (*set)[position].Vertices();
    TPointIG first, last, next;
    if (other.size() < 2 || !dc.cvar(other.front(), first) || !dc.cvar(other.back(), last)) return;

    const TPointIG &junction = points[atStart ? 0 : n - 1], &before = points[atStart ? 1 : n - 2];
    const int toFirst = Distancia2(junction, first), toLast = Distancia2(junction, last);
    // The other road must end within a pixel of the junction, diagonals included: (1, 1) gives 2
    // and passes, (2, 0) gives 4. If both its ends are equally near, the side to turn into can't
    // be told.
    if (toFirst == toLast || std::min(toFirst, toLast) > kTouchingSquared) return;
    if (dc.cvar(other[toFirst < toLast ? 1 : other.size() - 2], next))
        Pinta_Restriccion2(dc, width, junction, before, toFirst < toLast ? first : last, next);
}
