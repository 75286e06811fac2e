/*
 * Measures how far a place is from an area or an element on a flat plane with the place at its
 * origin. East-west differences are multiplied by the cosine of its latitude, so that both axes
 * share one scale. Points, legs and areas all end in Take, which keeps the candidate with the
 * least squared length. Distance then turns that single candidate back into coordinates and has
 * the metres computed from them, so it is called last.
 */
#include "dialogs/search/NearestPlace.h"

#include <cmath>
#include <numbers>

#include "document/collections/TConjuntoElemsGPS.h"
#include "geo/plane/Segments.h"
#include "geo/positions/Distances.h"
#include "geo/positions/TRectCoord.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizasBase.h"

namespace {

// A full circle of longitude. Differences are reduced by it to half a turn at most, so that a leg
// across the 180th meridian stays short.
constexpr double kTurn = 2.0 * TPuntoCoord::Limit;  // in stored units

// Finds the nearest place on a plane around the one that it is asked about.
class Search {
public:
    explicit Search(const TPuntoCoord& place)
        : place_(place), shrink_(std::cos(place.Lat() / 180 * std::numbers::pi)) {}

    void Point(const TPuntoCoord& p) { Line(p, p); }
    // Drops a perpendicular from the origin onto the leg and clamps it to the two ends. From (-2,
    // 3) along (4, 0): along = 8 / 16 = 0.5, so (0, 3) is taken. A leg without length, as Point
    // passes it, yields its start instead of a division by zero.
    void Line(const TPuntoCoord& a, const TPuntoCoord& b) {
        if (!a.Rellenado() || !b.Rellenado()) return;
        const vector2D from = Seen(a);
        const vector2D way(std::remainder(double(b.lon) - a.lon, kTurn) * shrink_, double(b.lat) - a.lat);
        const double length2 = way * way, along = length2 > 0 ? -(from * way) / length2 : 0;
        Take(from + way * std::clamp(along, 0.0, 1.0));
    }
    // Clamping 0 into the area's span gives 0 where the place lies inside. The three shifts find
    // it across the 180th meridian: for an area from 170 to -170 degrees and a place at -175, west
    // is 345 and width 20; shifted by a turn the span is -15 to 5, which holds 0.
    void Area(const TRectCoord& area) {
        const TPuntoCoord sw = area.ExtremoSW(), ne = area.ExtremoNE();
        const double width = ne.lon >= sw.lon ? double(ne.lon) - sw.lon : double(ne.lon) - sw.lon + kTurn,
                     west = double(sw.lon) - place_.lon, south = double(sw.lat) - place_.lat;
        for (const double shift : {-kTurn, 0.0, kTurn})
            Take({std::clamp(0.0, west + shift, west + shift + width) * shrink_,
                  std::clamp(0.0, south, std::max(south, double(ne.lat) - place_.lat))});
    }
    void Element(TElementoGPS& e) {
        if (auto* const set = dynamic_cast<TConjuntoElemsGPS*>(&e)) {
            for (int i = 0; i < set->Numero(); i++)
                if (TElementoGPS* const member = set->ElemN(i)) Element(*member);
        } else if (auto* const track = dynamic_cast<TVolGPS*>(&e)) {
            // The last point that had coordinates. Where the track is not joined, a point is
            // measured alone, so that the gap does not count as a leg.
            const TPuntVol* before = nullptr;
            for (const TPuntVol& point : track->puntos) {
                if (!point.Coord.Rellenado()) continue;
                Line(before && point.Estado.joined ? before->Coord : point.Coord, point.Coord);
                before = &point;
            }
        } else if (auto* const waypoints = dynamic_cast<TBalizasBase*>(&e)) {
            for (int i = 0; i < waypoints->Numero(); i++) {
                const TBaliza& waypoint = (*waypoints)[i];
                Point(waypoint.Coord);
                // Only a route has legs, and its last waypoint starts none. A leg's own polyline
                // replaces the straight line.
                if (e.Tipo() != OBJ_Route || !waypoints->Existe(i + 1)) continue;
                if (const TPolilineaCoords* const way = waypoint.Polilinea.get())
                    for (int k = 1; k < way->puntos.Numero(); k++) Line(way->puntos[k - 1], way->puntos[k]);
                else
                    Line(waypoint.Coord, (*waypoints)[i + 1].Coord);
            }
        } else if (TRectCoord area; e.Incre_Extremos(area)) {
            Area(area);
        }
    }
    // Negative if nothing was taken. The floor under shrink_ keeps the division finite at the
    // poles.
    double Distance() const {
        if (!std::isfinite(least2_)) return -1;
        TPuntoCoord found = place_;
        found.lon = int32_t(std::remainder(place_.lon + nearest_.x / std::max(shrink_, 1e-9), kTurn));
        found.lat = int32_t(place_.lat + nearest_.y);
        return ::Distancia(place_, found);
    }

private:
    vector2D Seen(const TPuntoCoord& p) const {
        return {std::remainder(double(p.lon) - place_.lon, kTurn) * shrink_, double(p.lat) - place_.lat};
    }
    void Take(const vector2D& p) {
        if (const double away2 = p * p; away2 < least2_) least2_ = away2, nearest_ = p;
    }

    const TPuntoCoord place_;
    const double shrink_;  // of a degree of longitude there
    double least2_ = HUGE_VAL;
    vector2D nearest_;
};

}  // namespace

double DistanceToArea(const TRectCoord& area, const TPuntoCoord& place) {
    if (!area.filled || !place.Rellenado()) return -1;
    Search search(place);
    search.Area(area);
    return search.Distance();
}

double DistanceToElement(TElementoGPS& element, const TPuntoCoord& place) {
    if (!place.Rellenado()) return -1;
    Search search(place);
    search.Element(element);
    return search.Distance();
}
