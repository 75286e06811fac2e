#pragma once
#include <cstdlib>
#include <span>
#include <utility>
#include <vector>

#include "geo/math/Vector2D.h"
#include "geo/positions/TRectCoordf.h"

class TProyeccion;

// The 180th meridian. Most planes end there: what crosses it leaves the map at one side, and comes back at
// the other.

// What lies on both sides of it, within so many stored units, is taken to hold together. Wider things go
// round the world, as the frame of a world map does.
constexpr int32_t kWidestOnDateLine = TPuntoCoord::Limit / 9;  // 20 degrees

// The short way from one place to the other leads over it.
inline bool CrossesDateLine(const TPuntoCoord& a, const TPuntoCoord& b) {
    return std::abs(int64_t{a.lon} - b.lon) > TPuntoCoord::Limit;
}

// Where the line between two such places leaves the map, and where it comes back.
std::pair<TPuntoCoord, TPuntoCoord> DateLineCrossing(const TPuntoCoord& a, const TPuntoCoord& b);

// visit(from, to): the line from one place to the other, or else its two parts.
template <class Visit>
void ForEachSideOfDateLine(const TPuntoCoord& a, const TPuntoCoord& b, Visit visit) {
    if (!CrossesDateLine(a, b)) return visit(a, b);
    const auto [end, start] = DateLineCrossing(a, b);
    visit(a, end);
    visit(start, b);
}

// The same place, with its longitude counted eastwards from 0 to 360 degrees.
inline TPuntoCoord CountedEastwards(TPuntoCoord p) {
    if (p.lon < 0) p.lon = int32_t(int64_t{p.lon} + 2 * int64_t{TPuntoCoord::Limit});
    return p;
}

inline bool GoesRoundTheWorld(const TRectCoordi& box) { return int64_t{box.e} - box.w > TPuntoCoord::Limit; }
// What only seems to do so is counted eastwards, in one piece; empty: it really does.
std::vector<TPuntoCoord> TogetherOnDateLine(std::span<const TPuntoCoord> places);

// The same place, within 180 degrees. Views go on beyond them.
inline TPuntoCoord WithinHalfTurn(TPuntoCoord p) {
    constexpr int64_t kLimit = TPuntoCoord::Limit;
    if (std::abs(int64_t{p.lon}) > kLimit) p.lon = int32_t(p.lon + (p.lon < 0 ? 2 : -2) * kLimit);
    return p;
}

// The same place, on the turn round the world that has `middle` in its middle.
inline TPuntoCoord CountedFrom(TPuntoCoord p, int64_t middle) {
    constexpr int64_t kLimit = TPuntoCoord::Limit;
    if (std::abs(p.lon - middle) > kLimit) p.lon = int32_t(p.lon + (p.lon < middle ? 2 : -2) * kLimit);
    return p;
}

// How far apart the meridian's two sides are on a plane, there; 0: it goes on.
double GapAtDateLine(const TProyeccion& projection, const TPuntoCoord& near);
// From one place on such a plane to another, the short way round the world.
vector2D WayAcrossGap(const vector2D& from, const vector2D& to, double gap);
