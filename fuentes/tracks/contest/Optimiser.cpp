/*
 * Runs the search for one kind of contest route over a track and writes the winner into a route.
 * The positions of the track's fixes go as pointers to one of two searches, for closed figures or
 * for open chains, which answers with indexes into that list. These are then turned back into
 * points of the track, so that each waypoint also gets its height. The table of kinds is indexed
 * by ETrackRutaOLC and decides which search runs and with how many points, so its rows must keep
 * the order of that enum.
 */
#include "tracks/contest/Optimiser.h"

#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "tracks/contest/Searches.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr size_t kLeastPoints = 10;

struct Kind {
    LanguageText text;
    int turn_points, chain_points;
};
constexpr auto kTexts = TIdiomaDefGPS::OLC;
// By ETrackRutaOLC.
// "Flat triangle", "FAI triangle", "Free distance", "Free distance with four turn points",
// "Straight distance", "Free distance with one turn point", "Free distance with two turn points",
// "Out and return", "Quadrilateral"
constexpr Kind kKinds[] = {{kTexts(11), 3, 0}, {kTexts(12), 3, 0}, {kTexts(13), 0, 5},
                           {kTexts(43), 0, 6}, {kTexts(38), 0, 2}, {kTexts(39), 0, 3},
                           {kTexts(40), 0, 4}, {kTexts(41), 2, 0}, {kTexts(42), 4, 0}};

bool IsKnown(ETrackRutaOLC kind) { return kind >= 0 && kind < std::ssize(kKinds); }

DString NameInPolygon(size_t i, size_t count) {
    if (i == 0 || i == count - 1) return i == 0 ? "Start" : "Finish";
    return DString("Point ") << i;
}

}  // namespace

TCoordSinCos::TCoordSinCos(const TPuntoCoord& position)
    : lon(position.Lon() * M_PI / 180),
      lat(position.Lat() * M_PI / 180),
      cos_lat(std::cos(lat)),
      sinLat(std::sin(lat)) {}

// Element k is fix k * step, which the search for start and finish relies on to get back to the
// fix. With a step of 0 the loop would never end.
TVolCoordsSinCos::TVolCoordsSinCos(Fixes fixes, int step) {
    for (size_t i = 0; i < fixes.size(); i += size_t(step)) emplace_back(*fixes[i]);
}

double Calcula_Distancia(Fixes fixes, const Way& way) {
    double metres = 0;
    for (size_t k = 1; k < way.size(); k++) metres += Straight(fixes, way[k - 1], way[k]);
    return metres;
}

void BeginStage(TMonitorProc& monitor, const char* text, int steps) {
    monitor.Detail = text;
    monitor.Numero = steps;
    monitor.Position = 0;
}

// An unknown kind gives 0, just like a free distance, so Calcula_Ruta_Track has to ask IsKnown()
// as well.
int TurnPointsOf(ETrackRutaOLC kind) { return IsKnown(kind) ? kKinds[kind].turn_points : 0; }

DString Nombre_Ruta_Optimizada(ETrackRutaOLC kind) {
    return IsKnown(kind) ? kKinds[kind].text.c_str() : "_!!!!!!";
}

void Calcula_Ruta_Track(const TVolGPS& track, TRuta& route, ETrackRutaOLC kind, TMonitorProc& monitor,
                        ContestPoints& points) {
    points.fill(-1);
    std::vector<const TPuntoCoord*> fixes;
    // Points that are no fix are left out, so an index into fixes is not one into the track; this
    // list, filled in step with it, translates.
    std::vector<int> point_of_fix;
    for (int i = 0; i < track.NumeroPuntos(); i++)
        if (const TPuntVol& point = track.puntos[i]; track.puntos.IsFix(point))
            fixes.push_back(&point.Coord), point_of_fix.push_back(i);
    if (fixes.size() < kLeastPoints || !IsKnown(kind)) return;

    const bool closed = TurnPointsOf(kind) > 0;
    const Way way =
        closed ? BestPolygon(fixes, kind, monitor) : BestChain(fixes, kKinds[kind].chain_points, monitor);
    if (monitor.HayStop()) return;
    for (size_t k = 0; k < way.size(); k++) {
        points[k] = point_of_fix[size_t(way[k])];
        TPuntoCoord place = track.puntos[points[k]].Coord;
        place.alt = track.puntos[points[k]].Altura();
        route.Anyade_coord(place, closed ? NameInPolygon(k, way.size()) : DString());
    }
}
