/*
 * Enlarges the area to be shown so that names, symbols and pictures at its edge fit into the
 * window. The constructor walks the elements and stores, for each visible mark, its place and its
 * rectangles in pixels. Around then projects these places, measures what everything takes at a
 * given scale, and searches for the largest scale that fits when the usual one doesn't. The pixel
 * sizes are those of the camera at construction, so an object serves for that view only.
 * ShareOfLegend gives a share of the width that can be passed as `covered`.
 */
#include "view/RoomForMarks.h"

#include "canvas/IDC_VarnoGPS.h"
#include "charts/graphs/TGadgetEscalaColorVariable.h"
#include "charts/photos/TFoto.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecVuelos.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS.h"
#include "waypoints/TBalizasBase.h"
#include "waypoints/WaypointTools.h"

RoomForMarks::RoomForMarks(IDC_VarnoGPS& camera, std::span<TElementoGPS* const> elements) {
    // In other views no marks are stored, and Around then returns its area unchanged.
    if (camera.modo != MODE_Flat || camera.calibrating || !camera.Proyeccion()) return;
    for (TElementoGPS* e : elements) Add(camera, *e);
}

void RoomForMarks::Add(IDC_VarnoGPS& camera, TElementoGPS& e) {
    const auto add = [&](TBaliza& waypoint, bool named) {
        constexpr int kLongest = 4;  // of the window: a whole sentence would leave little room for the map
        const int window = camera.GetClientRect().Ancho();
        // In a window 1200 pixels wide, a waypoint is described only if its mark stays under 300.
        const bool described = waypoint.MarkAround(camera, true).Ancho() < window / kLongest;
        // A name that is wider than the window is cut anyway.
        named = named && waypoint.MarkAround(camera, true, false, described).Ancho() < window;
        // Hidden waypoints and those without coordinates take no room.
        if (waypoint.bits.visible && waypoint.Coord.Rellenado())
            marks_.push_back({waypoint.Coord, waypoint.MarkAround(camera, named, false, described),
                              waypoint.MarkAround(camera, named, true, described)});
    };
    // Waypoints given singly keep their names; the limits on numbers below hold for whole lists.
    if (auto* waypoint = dynamic_cast<TBaliza*>(&e)) return add(*waypoint, true);
    if (auto* set = dynamic_cast<TConjuntoElemsGPS*>(&e)) {
        for (int i = 0; i < set->Numero(); i++) Add(camera, *set->ElemN(i));
        return;
    }
    if (const auto* photo = dynamic_cast<TFoto*>(&e)) {
        const TSizeIG size = photo->SizeOnMap(camera.screen_scale);
        // The picture is centred on its place. It has no name that could give way, so both
        // rectangles are the same.
        const TRectIG picture(TPointIG(-size.cx / 2, -size.cy / 2), size);
        if (photo->Tiene_Coordenadas()) marks_.push_back({photo->position, picture, picture});
        return;
    }
    if (e.Tipo() == OBJ_PhotoSet || e.Tipo() == OBJ_PhotoFolder) {
        // Beyond this number none of the photos counts, rather than just the first ones.
        if (!e.bits.visible || size_t(e.Numero()) > kMostWithSymbols) return;
        for (int i = 0; i < e.Numero(); i++) Add(camera, *e.ElemN(i));
        return;
    }
    auto* list = dynamic_cast<TBalizasBase*>(&e);
    if (!list || !list->bits.visible || size_t(list->Numero()) > kMostWithSymbols) return;
    // A longer list, up to kMostWithSymbols, counts with its symbols only.
    for (TBaliza& waypoint : *list) add(waypoint, size_t(list->Numero()) <= kMostWithLabels);
}

TRectCoord RoomForMarks::Around(const IDC_VarnoGPS& camera, const TRectCoord& area, double share,
                                double covered) const {
    constexpr double kGap = 3, kMostShrunk = 3;  // pixels; a long name may take two thirds of the window
    const TRectIG client = camera.GetClientRect();
    // Only the free part counts: 900 pixels with 0.2 covered leave 720.
    const vector2D window(client.Ancho() * (1 - covered), client.Alto());
    const TProyeccion* projection = camera.Proyeccion();
    TRectIGd box;
    // An area without any extent, such as a single point, gives no scale and comes back as it is.
    // If just one side is zero, its quotient below is infinite and the other side decides.
    if (marks_.empty() || !projection || window.x < 1 || window.y < 1 ||
        !projection->Coords_a_Proyeccion(area, box, -1) || std::max(box.Ancho(), box.Alto()) <= 0)
        return area;
    // Runs parallel to marks_: the same index means the same mark.
    std::vector<vector2D> places;
    for (const Mark& mark : marks_) projection->Coords_a_Proyeccion(mark.place, places.emplace_back(), -1);

    // What all of it takes around the middle of the area, in pixels and with y upwards.
    const vector2D middle = box.Centro(), margin = window * ((1 - share) / 2);
    // Half a pixel of tolerance for rounding.
    const auto within = [](double length, double room) { return length < room + 0.5; };
    // `scale` is in pixels per unit of the projection. The result holds the area with its margin
    // and all the marks, relative to the middle of the area.
    const auto taken = [&](double scale) {
        const vector2D corner = vector2D(box.Ancho(), box.Alto()) * (scale / 2) + margin;
        TRectIGd all(corner * -1, corner);
        const auto boxOf = [&](size_t i, const TRectIG& mark) {
            // Rectangles of marks count y downwards and the projection upwards, hence the minus
            // signs: a top of -20 lies 20 above the place, 23 with the gap.
            const vector2D at = (places[i] - middle) * scale;
            return TRectIGd(at.x + mark.left - kGap, at.x + mark.right + kGap, at.y - mark.top + kGap,
                            at.y - mark.bottom - kGap);
        };
        std::vector<TRectIGd> boxes;
        for (size_t i = 0; i < places.size(); i++)
            all.Crece_Incluyendo(boxes.emplace_back(boxOf(i, marks_[i].around)));
        // Needs a pass of its own, as `all` and `boxes` must be complete. The moved rectangle
        // counts only if it sticks out at the side and the mark touches another one.
        for (size_t i = 0; i < places.size(); i++) {
            const TRectIGd moved = boxOf(i, marks_[i].moved);
            const auto isInItsWay = [&](const TRectIGd& other) {
                return &other != &boxes[i] && other.Touches(boxes[i]);
            };
            if ((moved.left < all.left || moved.right > all.right) && std::ranges::any_of(boxes, isInItsWay))
                all.Crece_Incluyendo(moved);
        }
        return all;
    };
    // For an area of 2000 by 1000, a window of 800 by 600 and a share of 0.8, this is 0.8 *
    // min(0.4, 0.6) = 0.32.
    const double usual = share * std::min(window.x / box.Ancho(), window.y / box.Alto());
    // Each side is held against half the window, because the unchanged area would be centred. The
    // search below may shift the centre, so it compares whole widths and heights.
    if (const TRectIGd all = taken(usual); within(std::max(-all.left, all.right), window.x / 2) &&
                                           within(std::max(-all.bottom, all.top), window.y / 2))
        return area;

    // Halving search between a third of the usual scale and the whole of it. From 0.3 it starts at
    // 0.1 and tries 0.2, then 0.25 or 0.15, keeping each step that fits. The third itself isn't
    // tested: if nothing fits it is used anyway, and marks may be cut.
    double scale = usual / kMostShrunk;
    for (double step = (usual - scale) / 2; step > usual / 1000; step /= 2)
        if (const TRectIGd all = taken(scale + step);
            within(all.Ancho(), window.x) && within(all.Alto(), window.y))
            scale += step;
    // The centre moves to the middle of all that is shown. `half` is chosen so that filling
    // `share` of the window gives this scale: 800 * 0.8 / 2 / 0.2 = 1600 units.
    const vector2D centre = middle + taken(scale).Centro() / scale, half = window * (share / 2 / scale);
    TPuntoCoord southWest, northEast;
    if (!projection->Proyeccion_a_Coords(centre - half, southWest, -1) ||
        !projection->Proyeccion_a_Coords(centre + half, northEast, -1))
        return area;
    southWest.alt = area.SW.alt, northEast.alt = area.NE.alt;
    return {southWest, northEast};
}

double ShareOfLegend(TVisor_VarnoGPS& view, int width) {
    constexpr int kBeforePainting = 70;  // its usual width
    constexpr double kMostOfView = 0.4;
    if (Config->Campos.Colorear < 0 || !view.Datos().Tracks().Numero_Visibles()) return 0;
    const int legend = std::max(view.Tool<TGadgetEscalaColorVariable>().Width(), kBeforePainting);
    // A legend of 90 in a picture 200 wide would be 0.45 and is held to 0.4. A width of zero
    // counts as 1, to avoid dividing by it.
    return std::min(double(legend) / std::max(width, 1), kMostOfView);
}
