// Where the points of a track are on the screen, and which of them lie at a pixel.
#include "elements/lifetime/TThreadBlockElem.h"
#include "geo/plane/Segments.h"
#include "geo/projections/DateLine.h"
#include "tracks/TrackCache.h"
#include "tracks/painting/ScreenTransform.h"

namespace {

using Probe = ScreenTransform::Probe;

// Finds the least measure(probe, limit, i), the earliest of equal ones. It is negative for no answer.
template <class Measure>
bool PickNearest(const TVolGPS& track, const IDCcoord& dc, const TPointIG& pixel, float& distance, int& index,
                 Probe::Metric metric, Measure measure) {
    // PickPoint measures to rounded pixels while the bounds use exact ones. Half a pixel on each
    // axis makes up to 1 in taxicab distance, so a bound may exceed the best by that much and
    // still hide a better or equal point.
    constexpr double kRounding = 1;  // pixels
    const auto view = ScreenTransform::Of(dc, track);
    // The caller's distance and index stay untouched whenever there is no answer.
    if (!view || track.Cache().in_job) return false;
    const Probe probe(*view, pixel.vec2D(), metric);
    TThreadBlockElem block(track, false, "TVolGPS::Pick");
    // A negative distance on entry means no limit. Otherwise only something strictly nearer is
    // found, since a tie counts only against a point found in this search.
    double best = distance < 0 ? INFINITY : distance, limit = best + kRounding;
    int found = -1;
    // Nothing can be nearer than 0.
    if (best == 0) return false;
    // The limit shrinks during the search, and both callbacks read it by reference: once a point 5
    // pixels away is found, it stands at 6 for the boxes and points that follow.
    track.Boxes().Nearest(
        0, track.NumeroPuntos() - 1, limit, [&](const TrackBox& box) { return probe.To(box, limit); },
        [&](const TrackBox&, int first, int last) {
            for (int i = first; i <= last; i++) {
                const double d = measure(*view, probe, limit, i);
                if (d >= 0 && (d < best || (d == best && i < found)))
                    best = d, found = i, limit = d + kRounding;
            }
        });
    if (found >= 0) distance = float(best), index = found;
    return found >= 0;
}

}  // namespace

bool TVolGPS::PickPoint(const IDCcoord& dc, const TPointIG& pixel, float& distance, int& point) const {
    return PickNearest(*this, dc, pixel, distance, point, Probe::kTaxicab,
                       [&](auto& view, auto& probe, double limit, int i) {
                           const TPuntVol& candidate = puntos[i];
                           // The cheap bound in stored units spares most far points the
                           // projection.
                           if (probe.To(candidate.Coord, candidate.Coord) > limit) return -1.0;
                           const auto p = view.Pixel(candidate);
                           return p ? double(Distancia2_64(ScreenTransform::Round(*p), pixel)) : -1.0;
                       });
}

// A segment goes by the index of the point where it ends, so point 0 has none, and neither has a
// point that isn't joined to the one before.
bool TVolGPS::PickSegment(const IDCcoord& dc, const TPointIG& pixel, float& distance, int& segment) const {
    return PickNearest(*this, dc, pixel, distance, segment, Probe::kStraight,
                       [&](auto& view, auto& probe, double limit, int i) {
                           if (i == 0 || !puntos[i].Estado.joined) return -1.0;
                           const TPuntVol &from = puntos[i - 1], &to = puntos[i];
                           if (probe.To(from.Coord, to.Coord) > limit) return -1.0;
                           double nearest = -1;
                           // A step across the 180th meridian comes as two pieces at opposite
                           // edges of the map, and the nearer one counts. A piece with an end that
                           // has no pixel is passed over without giving up the other.
                           ForEachSideOfDateLine(from.Coord, to.Coord, [&](const auto& p, const auto& q) {
                               const auto a = view.Pixel(p, view.Height(from)),
                                          b = view.Pixel(q, view.Height(to));
                               if (!a || !b) return;
                               const double away = Distancia_Punto_Segmento(pixel.vec2D(), *a, *b, nullptr);
                               if (nearest < 0 || (away >= 0 && away < nearest)) nearest = away;
                           });
                           return nearest;
                       });
}

// Refines a picked point to a position along the two legs that meet there. For point 7 these end
// at 7 and 8, and a quarter of the way along the second gives 7.25. The result is -1 if neither
// comes nearer than the given distance.
double TVolGPS::PickBeside(const IDCcoord& dc, const TPointIG& pixel, double distance, int point) const {
    constexpr double kPrecise = 1e-7;  // of the leg
    const auto view = ScreenTransform::Of(dc, *this);
    double found = -1;
    for (const int i : {point, point + 1}) {
        if (!view || i < 1 || !puntos.Existe(i) || !puntos[i].Estado.joined) continue;
        const TPuntVol &from = puntos[i - 1], &to = puntos[i];
        const double start = view->Height(from), end = view->Height(to);
        // Interpolates on the ground and projects afterwards, so the answer follows the leg as the
        // projection bends it. A place without a pixel counts as infinitely far.
        const auto away = [&](double part) {
            const auto p = view->Pixel(Between(from.Coord, to.Coord, part), std::lerp(start, end, part));
            return p ? (*p - pixel.vec2D()).norma() : INFINITY;
        };
        double low = 0, high = 1;
        // Each turn drops the outer third next to the farther probe, which takes about 40 turns to
        // reach the precision. It relies on the distance having a single minimum along the leg.
        while (high - low > kPrecise) {
            const double third = (high - low) / 3;
            away(low + third) < away(high - third) ? high -= third : low += third;
        }
        // A bound that never moved is returned exactly, so the end of a leg gives a whole position
        // and not one just beside it.
        const double part = high == 1 ? 1 : low;
        // The second leg has to beat the first, so at their common point the first one stays.
        if (const double d = away(part); d < distance) distance = d, found = i - 1 + part;
    }
    return found;
}

// Zero keeps the earlier projection. Nothing is projected here: PosProy does it for each point
// when asked.
void TVolGPS::Calcula_Puntos_Proy(unsigned short projection) {
    if (projection) proy_puntos = projection;
}

// Gives the origin if no projection is set, the point doesn't exist or it can't be projected.
vector2D TVolGPS::PosProy(int i) const {
    vector2D projected;
    const bool known = proy_puntos && puntos.Existe(i) &&
                       TProyeccionStock(proy_puntos).Coords_a_Proyeccion(puntos[i].Coord, projected, -1);
    return known ? projected : vector2D(0, 0);
}

// Has to come before PuntoPantalla and Selecciona_Puntos_Rect, which work with this view until the
// next call. Without a projection it leaves none, and then they find nothing on the screen.
void TVolGPS::Calcula_pant(const IDCcoord& dc) { screen_ = ScreenTransform::Of(dc, *this); }

TPointIG TVolGPS::PuntoPantalla(int i) const {
    const auto pixel = screen_ && puntos.Existe(i) ? screen_->Pixel(puntos[i]) : std::nullopt;
    return pixel ? ScreenTransform::Round(*pixel) : TPointIG(kOffScreen, kOffScreen);
}

// Adds to the selection; points selected earlier stay so. The right and bottom edges are
// exclusive: from 10 to 20, pixels 10 to 19 count.
bool TVolGPS::Selecciona_Puntos_Rect(const TRectIG& r) {
    if (!screen_) return false;
    // The same view with the rectangle as its area, so that boxes outside the rectangle are passed
    // over and not just those outside the window.
    const ScreenTransform view = screen_->Shifted({0, 0}, r);
    bool any = false;
    Boxes().Walk(
        0, puntos.Numero() - 1,
        [&](const TrackBox& box, int, int) { return !box.Empty() && view.Look(box, 1).visible; },
        [&](const TrackBox&, int first, int last) {
            for (int i = first; i <= last; i++) {
                const TPointIG p = PuntoPantalla(i);
                if (p.x >= r.left && p.x < r.right && p.y >= r.top && p.y < r.bottom)
                    puntos[i].Estado.selected = any = true;
            }
        });
    return any;
}

void TVolGPS::Deselecciona() {
    for (TPuntVol& point : puntos) point.Estado.selected = false;
}
