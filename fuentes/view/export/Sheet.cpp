/*
 * Makes sheets from a view, a scale or a size, and converts between their pixels and the plane.
 * PlaneAt is the common ground: Part uses it to find the centre of a piece, and Aim to place a
 * drawing context. GroundScale stands apart and tells how far a plane's metres are from real ones.
 */
#include "view/export/Sheet.h"

#include "canvas/IDC_VarnoGPS.h"
#include "geo/positions/Distances.h"

namespace {

TProyeccion InMetres(TProyeccion projection) {
    projection.SetUnidadMetros(true);
    return projection;
}

// The slack keeps rounding noise from adding a pixel: 100.005 gives 100, 100.4 gives 101. The
// result is at least 1 and stays within int.
int PixelsFor(double metres, double scale) {
    constexpr double kSlack = 0.01, kMost = 1e9;  // pixels
    return int(std::clamp(std::ceil(metres * scale - kSlack), 1.0, kMost));
}

}  // namespace

Sheet Sheet::OfView(const IDC_VarnoGPS& view) {
    const TRectIG client = view.GetClientRect();
    Sheet sheet;
    if (view.Proyeccion()) sheet.projection = *view.Proyeccion();
    // The target stands in when modo is not zero or the middle of the window meets no ground.
    if (view.modo || !view.PixelToGround({client.Ancho() / 2.0, client.Alto() / 2.0}, sheet.centre))
        sheet.centre = view.target.vec2D();
    sheet.scale = view.Escala();
    sheet.heading = float(view.Rumbo());
    sheet.mapAngle = view.map_angle;
    sheet.width = client.Ancho(), sheet.height = client.Alto();
    sheet.symbolScale = view.screen_scale;
    return sheet;
}

Sheet Sheet::Covering(const TProyeccion& projection, const TRectIGd& box, double scale) {
    Sheet sheet;
    sheet.projection = InMetres(projection);
    sheet.scale = scale;
    sheet.width = PixelsFor(box.Ancho(), scale), sheet.height = PixelsFor(box.Alto(), scale);
    // Reckoned from the rounded size, so the top left corner stays on the box's and the surplus
    // falls to the right and below. A box 100.4 m wide at 1 pixel a metre gets 101 pixels and a
    // centre 50.5 m from its left.
    sheet.centre = {box.left + sheet.width / scale / 2, box.top - sheet.height / scale / 2};
    sheet.shownAt = 0.5;  // other programs place it by its pixels' middles
    return sheet;
}

Sheet Sheet::Fitting(const TProyeccion& projection, const TRectIGd& box, int width, int height) {
    Sheet sheet;
    sheet.projection = InMetres(projection);
    sheet.centre = box.Centro();
    // The smaller ratio lets both sides fit: 2000 by 1000 m in 800 by 600 pixels gives 0.4. Sides
    // under 1 m count as 1, so a single point doesn't divide by zero.
    sheet.scale = std::min(width / std::max(box.Ancho(), 1.0), height / std::max(box.Alto(), 1.0));
    sheet.width = width, sheet.height = height;
    return sheet;
}

vector2D Sheet::PlaneAt(const vector2D& pixel) const {
    // Pixels count downwards and the plane upwards, hence the swapped order for y. The turn comes
    // after, about the centre.
    const vector2D upright((pixel.x - width / 2.0) / scale, (height / 2.0 - pixel.y) / scale);
    return centre + TMatriz3Giro(heading - mapAngle) * upright;
}

Sheet Sheet::Part(const TRectIG& pixels) const {
    Sheet part = *this;
    part.centre = PlaneAt({pixels.left + pixels.Ancho() / 2.0, pixels.top + pixels.Alto() / 2.0});
    part.width = pixels.Ancho(), part.height = pixels.Alto();
    return part;
}

void Sheet::Aim(IDC_VarnoGPS& dc) const {
    constexpr TTipoInvalidate kQuietly{.quietly = true};
    dc.width = float(width), dc.height = float(height);
    dc.screen_scale = symbolScale;
    dc.shared_rows = sharedRows;
    dc.continued = continued;
    dc.zoom_limits = false;
    dc.minimum_eye_distance = 0;
    dc.Set_Proyeccion(projection);
    dc.map_angle = mapAngle;
    dc.SetRumboVista(heading);
    // Whole pixels: of a width of 101 this is 50, half a pixel off the centre. Asking PlaneAt for
    // that same pixel keeps odd sizes from shifting.
    const TPointIG middle(width / 2, height / 2);
    dc.PosicionaP(vector3D(PlaneAt(middle.vec2D() + vector2D(shownAt, shownAt)), 0), &middle, float(scale),
                  &kQuietly);
    dc.CalculaZonaRect0();
}

vector2D GroundScale(const TProyeccion& projection, const vector2D& place) {
    constexpr double kStep = 1000, kNearlyTrue = 0.005;
    // Measures a line of 1000 plane metres centred on the place. If an end has no coordinates the
    // scale counts as 1; the floor of 1 m keeps the result above zero for those who divide by it.
    const auto along = [&](const vector2D& half) {
        TPuntoCoord a, b;
        if (!projection.Proyeccion_a_Coords(place - half, a, -1) ||
            !projection.Proyeccion_a_Coords(place + half, b, -1))
            return 1.0;
        return std::max(double(Distancia(a, b)), 1.0) / kStep;
    };
    const vector2D scale(along({kStep / 2, 0}), along({0, kStep / 2}));
    return std::max(std::abs(scale.x - 1), std::abs(scale.y - 1)) < kNearlyTrue ? vector2D(1, 1) : scale;
}
