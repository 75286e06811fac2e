/*
 * Adds points to the long sides of a line and sets their heights by the terrain. Divide halves a
 * side into ascending shares; Follow then asks Above for the ground at the ends and at each share,
 * and builds a new line that replaces the old one at the end.
 */
#include "canvas/GroundLine.h"

#include <algorithm>
#include <cmath>

#include "canvas/IDCcoord.h"
#include "canvas/TAltServer.h"
#include "geo/colours/TColorIG.h"

GroundLine::GroundLine(const IDCcoord& dc)
    : heights_(dc.alt_server && dc.alt_server->FillAltsHayDems() ? dc.alt_server : nullptr),
      eye_(dc.eye),
      area_(dc.limited_box) {}

// NaN where no model knows the ground.
double GroundLine::Above(const vector3D& point) const {
    // Needs heights_, which Follow has checked before it comes here.
    vector3D ground = point;
    int pending = 0;
    return heights_->FillAltsProys(&ground, 1, pending) ? point.z - ground.z : NAN;
}

// The shares of the way at which the side needs points, in order.
void GroundLine::Divide(const vector3D& from, const vector3D& to, double first, double last,
                        std::vector<double>& shares) const {
    constexpr double kShortestSide = 20;      // metres
    constexpr double kSeenAsStraight = 0.02;  // a side's length, in its distance from the eye
    const double middle = (first + last) / 2, length = distancia2D(from, to) * (last - first);
    const auto at = [&](double share) { return from + (to - from) * share; };
    // Written as a negation so that a NaN length stops too. A 100 m side whose middle is 6000 m
    // from the eye stays whole, as 0.02 * 5950 = 119; at 3000 m the limit is 59, so it is split
    // into two halves of 50 m, which then stay.
    if (!(length > kShortestSide) || length < kSeenAsStraight * (distancia(at(middle), eye_) - length / 2) ||
        !area_.Touches({at(first).vec2D(), at(last).vec2D()}))
        return;
    Divide(from, to, first, middle, shares);
    shares.push_back(middle);
    Divide(from, to, middle, last, shares);
}

void GroundLine::Follow(std::vector<vector3D>& line, std::vector<TColorIG>* colours) const {
    constexpr double kOnTheGround = 10;  // metres above or below it, as heights are never exact
    if (!heights_ || line.size() < 2) return;
    std::vector<vector3D> laid{line[0]};
    std::vector<TColorIG> tints;
    if (colours) tints.push_back((*colours)[0]);
    std::vector<double> shares;
    for (size_t i = 1; i < line.size(); i++) {
        const vector3D from = line[i - 1], to = line[i];
        shares.clear();
        Divide(from, to, 0, 1, shares);
        // The models are asked about the ends only if the side was divided.
        const double before = shares.empty() ? NAN : Above(from), after = shares.empty() ? NAN : Above(to);
        const bool follows = std::abs(before) <= kOnTheGround && std::abs(after) <= kOnTheGround;
        // NaN fails these comparisons, so a side with an end over unknown ground stays straight as
        // well.
        if (!(before >= -kOnTheGround && after >= -kOnTheGround)) shares.clear();
        for (const double share : shares) {
            vector3D point = from + (to - from) * share;
            const double above = Above(point);
            // With ends 2 and 6 m above the ground, the middle point is put 4 m above it. On other
            // sides a point 5 m under the ground is lifted by 5, and one above it or over unknown
            // ground is left.
            if (follows && !std::isnan(above))
                point.z += std::lerp(before, after, share) - above;
            else if (above < 0)
                point.z -= above;
            laid.push_back(point);
            if (!colours) continue;
            const TColorIG a = (*colours)[i - 1], b = (*colours)[i];
            TColorIG& tint = tints.emplace_back();
            Media_Colores(b, a, tint, float(share));
            tint.SetAlpha(a.Alpha());
        }
        laid.push_back(to);
        if (colours) tints.push_back((*colours)[i]);
    }
    // Replaced only now, as each side reads its ends from the old line. Points and tints were
    // added in pairs, so they still match.
    line = std::move(laid);
    if (colours) *colours = std::move(tints);
}
