/*
 * Turns places on the earth into pixels for one view, and tells from a box alone whether its
 * points can be seen, how large they appear and how near a pixel they may come. MeasureArea
 * samples a flat view once, after which boxes are compared with it by longitude and latitude.
 * Where that fails, and in other views, Project sends the corners of a square around each box
 * through the projection. Of keeps one snapshot per thread and makes another when Shows finds that
 * the context has changed.
 */
#include "tracks/painting/ScreenTransform.h"

#include "canvas/PlainGround.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/fields/FieldTexts.h"

namespace {

constexpr double kHalfTurn = TPuntoCoord::Limit, kTurn = 2 * kHalfTurn, kDegree = kHalfTurn / 180;
constexpr double kLargestBox = 20 * kDegree;  // that its corners can stand for
constexpr double kLowestGround = -450, kHighestGround = 8900;
constexpr int kGrid = 5;  // samples across the area

// Zero inside the interval, otherwise the distance to its nearer end.
double Gap(double low, double high, double value) { return std::max({low - value, value - high, 0.0}); }

double LongitudeGap(double west, double east, double lon) {
    if (east - west > kHalfTurn) return 0;  // a step across the 180th meridian lies outside of its ends
    const double gap = Gap(west, east, lon);
    // A gap below a quarter turn can't be shorter the other way round. Otherwise both ways are
    // tried: from a box between 170° and 175° to -175° it is 345° directly, but 10° when the
    // longitude is taken as 185°.
    return gap < kHalfTurn / 2 ? gap
                               : std::min({gap, Gap(west, east, lon - kTurn), Gap(west, east, lon + kTurn)});
}

// Compares bytes, so a matrix with a NaN still equals itself. A difference without effect, such as
// the sign of a zero, costs no more than a new snapshot.
template <class Matrix>
bool Same(const Matrix& a, const Matrix& b) {
    return std::memcmp(a.m, b.m, sizeof a.m) == 0;
}

}  // namespace

bool StandsAtAltitudes(TVolGPS& track) {
    const int mode = Config->_3D.Modo_Pintar_Track_Suelo_3D;
    if (mode == kAltitudesOrGround || mode == kAltitudesWithShadow) return track.Vuelo_con_Alturas();
    return mode != kOnGround;
}

// An allowance, in stored units, for how far the projection may bend a line within the box. It
// grows with the square of the size and towards the poles: a box of 2° that stays 45° from the
// pole gets 4 / 180, about 0.02°. Close to the pole the size takes over as divisor, which avoids a
// division by zero and keeps the result below a quarter of the size.
double Bend(const TrackBox& box) {
    const double size = box.Size();
    const double to_pole = kHalfTurn / 2 - std::max(std::abs(double(box.south)), std::abs(double(box.north)));
    return size * size / (4 * std::max(to_pole, size + 1));
}

ScreenTransform::ScreenTransform(const IDCcoord& dc, bool overLand)
    : mode_(dc.modo),
      handle_(dc.hProyeccion()),
      ground_mode_(Config->_3D.Modo_Pintar_Track_Suelo_3D),
      over_land_(overLand),
      on_plain_(overLand && HasPlainGround(dc)),
      projection_(uint16_t(handle_)),
      to_screen_(dc.world_to_screen),
      to_world_(dc.screen_to_world),
      to_screen4_(dc.world_to_screen4),
      area_(dc.GetClientRectV()),
      eye_(dc.eye),
      ground_under_eye_(dc.ground_under_eye),
      focal_length_(Solid() ? dc.DistOjo_to_Pixelsmetro(1) : 0) {
    // Comes last because it works through the projection, the matrix and the area set above.
    MeasureArea();
}

bool ScreenTransform::Shows(const IDCcoord& dc) const {
    return mode_ == dc.modo && handle_ == dc.hProyeccion() && area_ == dc.GetClientRectV() &&
           Same(to_screen_, dc.world_to_screen) && Same(to_screen4_, dc.world_to_screen4) &&
           ground_mode_ == Config->_3D.Modo_Pintar_Track_Suelo_3D &&
           on_plain_ == (over_land_ && HasPlainGround(dc));
}

std::shared_ptr<const ScreenTransform> ScreenTransform::Of(const IDCcoord& dc, const TVolGPS& track) {
    return Of(dc, dc.modo == kSolid && StaysOnGround(track));
}

std::shared_ptr<const ScreenTransform> ScreenTransform::Of(const IDCcoord& dc, bool overLand) {
    thread_local std::shared_ptr<const ScreenTransform> last;  // all tracks of a picture share it
    if (!dc.hProyeccion()) return nullptr;
    // A new object replaces the old one, which is never altered, so whoever still holds the old
    // one can go on using it.
    if (!last || last->over_land_ != overLand || !last->Shows(dc))
        last = std::make_shared<const ScreenTransform>(ScreenTransform(dc, overLand));
    return last;
}

ScreenTransform ScreenTransform::Shifted(const TPointIG& shift, const TRectIG& area) const {
    ScreenTransform other = *this;
    for (int row = 0; row < 2; row++) {
        other.to_screen_.m[row][2] += row ? shift.y : shift.x;
        // The inverse has to take the shift off again: after a shift by 10 pixels, pixel 110 gives
        // the place that pixel 100 gave before.
        other.to_world_.m[row][2] -= to_world_.m[row][0] * shift.x + to_world_.m[row][1] * shift.y;
    }
    other.area_ = area;
    other.MeasureArea();
    // Takes the original's scale instead of the one measured in the new area, so a strip gets the
    // same detail as the whole picture. An area that couldn't be measured stays at 0.
    other.per_unit_ = other.per_unit_ > 0 ? per_unit_ : 0;
    return other;
}

// How far the picture has moved in pixels since an earlier view, or nothing if more than a move
// has happened, such as a zoom, a turn or another projection.
std::optional<vector2D> ScreenTransform::MoveSince(const ScreenTransform& earlier) const {
    if (!Flat() || !earlier.Flat() || handle_ != earlier.handle_ || area_ != earlier.area_) return {};
    const auto &now = to_screen_.m, &then = earlier.to_screen_.m;
    const double scale = std::hypot(now[0][0], now[0][1]);
    for (int row = 0; row < 2; row++)
        for (int column = 0; column < 2; column++)
            if (std::abs(now[row][column] - then[row][column]) > scale * 1e-6) return {};
    const vector2D centre = area_.Centro().vec2D();
    // Takes the place now at the centre and looks where it was: if that was 20 pixels further
    // left, the move is 20 to the right.
    return centre - earlier.to_screen_ * (to_world_ * centre);
}

bool ScreenTransform::Place(const vector2D& pixel, TPuntoCoord& place) const {
    return projection_.Proyeccion_a_Coords(to_world_ * pixel, place, -1) && place.Verifica_NoAberrante();
}

// From a grid of samples. An area that holds a pole or the edge of the world stays unknown.
void ScreenTransform::MeasureArea() {
    // Zero means unknown, and each early return below leaves it so. Look and Probe then fall back
    // on Project.
    per_unit_ = 0;
    if (!Flat()) return;
    constexpr double kRim = 16;  // pixels; also gives a thin strip some width
    const vector2D corner(area_.left - kRim, area_.top - kRim);
    const vector2D cell = vector2D(area_.Ancho() + 2 * kRim, area_.Alto() + 2 * kRim) / (kGrid - 1);
    vector2D grid[kGrid][kGrid];
    west_ = south_ = INFINITY, east_ = north_ = -INFINITY;
    for (int row = 0; row < kGrid; row++) {
        for (int column = 0; column < kGrid; column++) {
            TPuntoCoord place;
            if (!Place(corner + vector2D(cell.x * column, cell.y * row), place)) return;
            // Longitudes are counted on from the first sample, so an area across the 180th
            // meridian stays in one piece: after 179°, a sample at -179° becomes 181°.
            const double origin = row || column ? grid[0][0].x : place.lon;
            const vector2D p =
                grid[row][column] = {origin + std::remainder(place.lon - origin, kTurn), double(place.lat)};
            west_ = std::min(west_, p.x), east_ = std::max(east_, p.x);
            south_ = std::min(south_, p.y), north_ = std::max(north_, p.y);
        }
    }
    // Wider than a quarter turn, the samples lie too far apart to stand for what is between them.
    if (east_ - west_ > kHalfTurn / 2) return;

    double per_unit = 0;
    units_per_pixel_ = {0, 0};
    for (int row = 1; row < kGrid; row++) {
        for (int column = 1; column < kGrid; column++) {
            // How longitude and latitude change for one pixel across and one down. Inverting that
            // gives the pixels per unit: with 4 units per pixel on both axes, the area is 16 and
            // the scale 4 / 16 = 0.25. The greatest scale of all cells is kept, so that detail is
            // not underrated anywhere.
            const vector2D across = (grid[row][column] - grid[row][column - 1]) / cell.x;
            const vector2D down = (grid[row][column] - grid[row - 1][column]) / cell.y;
            const vector2D units(std::hypot(across.x, down.x), std::hypot(across.y, down.y));
            const double area = std::abs(Producto_Vectorial(across, down));
            if (area < 1e-3) return;  // zoomed in beyond what stored units can tell
            per_unit = std::max(per_unit, std::max(units.x, units.y) / area);
            units_per_pixel_ = {std::max(units_per_pixel_.x, units.x), std::max(units_per_pixel_.y, units.y)};
        }
    }
    // Widens the bounds for what may bulge out between samples. An area 18° wide is a tenth of a
    // half turn and gets 18 * 0.1 / 8 = 0.225° on each side.
    const double span = (east_ - west_) / kHalfTurn, curve = (east_ - west_) * span / 8;  // between samples
    west_ -= curve, east_ += curve, south_ -= curve, north_ += curve;
    // Raised a little, so that a distance in pixels derived from it errs on the short side.
    units_per_pixel_ = units_per_pixel_ * (1.05 + span);
    // in steps: panning mustn't change the detail
    per_unit_ = std::exp2(std::ceil(4 * std::log2(per_unit)) / 4);
}

// The third component is the divisor, left undivided so that Project can still compare corners
// that lie behind the eye. Flat views always have 1.
vector3D ScreenTransform::Homogeneous(const vector2D& p, double height) const {
    if (Solid()) {
        const vector4D v = to_screen4_ * vector4D{p.x, p.y, height, 1};
        return {v.x, v.y, v.w};
    }
    const vector3D v = to_screen_ * vector3D(p, 1);
    return {v.x, v.y, Flat() ? 1 : v.z};
}

std::optional<vector2D> ScreenTransform::Pixel(const TPuntoCoord& place, double height) const {
    vector2D projected;
    if (!place.Rellenado() || !projection_.Coords_a_Proyeccion(place, projected, -1)) return {};
    const vector3D v = Homogeneous(projected, height);
    // Written this way round so that NaN is refused along with what lies at or behind the eye.
    if (!(v.z > 0)) return {};
    return v.vec2D() / v.z;
}

// In a solid view, the height at which a point is drawn. The cases go from the plain or
// unobtainable ground, through tracks laid on the ground, to the point's own altitude and at last
// one from other sources. Ground heights of -1 and -2 stand for no known height.
double ScreenTransform::Height(const TPuntVol& point) const {
    constexpr double kAboveRoads = 1;
    if (!Solid()) return 0;
    const bool in_vain = point.AlturaSuelo == -2, ground_known = point.AlturaSuelo != -1 && !in_vain;
    if (on_plain_ || (over_land_ && in_vain)) return kAboveRoads;
    if (ground_mode_ == kOnGround) return point.AlturaSuelo;
    const AltitudeSource source = ChosenAltitudeSource();
    const float own = point.Altura(source);
    // A 0 may be a real altitude or a missing one, so only then is the source asked. The ground is
    // the lower limit: an own altitude of 300 over ground at 320 gives 320.
    if (own > -999 && (own != 0 || !IsAltitudeUnknown(point, source)))
        return std::max(point.AlturaSuelo, own);
    return std::max(point.AlturaSuelo, AltitudeFromOthers(point, !ground_known).value_or(point.AlturaSuelo));
}

// Halves go up for negative values too, so a shift by whole pixels never changes how a point is
// rounded.
TPointIG ScreenTransform::Round(const vector2D& pixel) {
    return {TruncInt(std::floor(pixel.x + 0.5)), TruncInt(std::floor(pixel.y + 0.5))};
}

// By the distance from the eye. The ground is taken to rise no steeper than 45° from below the eye.
double ScreenTransform::PixelsPerMetre(const TrackBox& box, const vector2D (&corners)[4]) const {
    const vector2D centre = (corners[0] + corners[2]) / 2;
    const double away = distancia(centre, eye_.vec2D()), radius = distancia(centre, corners[0]);
    const double top =
        std::max<double>(box.high, std::min(ground_under_eye_ + away + radius, kHighestGround));
    // Takes the nearest that anything in the box can be, which gives the largest scale. With the
    // centre 5000 away, a radius of 1000 and a possible top above the eye, that is 4000. The
    // minimum of 1 avoids a division by zero.
    return focal_length_ /
           std::max(std::hypot(std::max(away - radius, 0.0), std::max(eye_.z - top, 0.0)), 1.0);
}

// By the corners of a square around the box, from the lowest ground to above the highest.
ScreenTransform::Footprint ScreenTransform::Project(const TrackBox& box, int margin) const {
    Footprint print;
    if (box.Size() > kLargestBox) return print;
    // The extra 16 units give even a single point a square with some width, which the divisions by
    // it below need.
    const double half = box.Size() / 2 + Bend(box) + 16;
    const vector2D centre((double(box.west) + box.east) / 2, (double(box.south) + box.north) / 2);
    vector2D corners[4];
    int placed = 0;
    // The corners go round the square from the south-west, so consecutive ones share an edge, and
    // 0 and 2 are opposite; the lengths below count on that.
    for (int k = 0; k < 4; k++) {
        TPuntoCoord place;
        place.lon =
            TruncInt(std::clamp(centre.x + (k == 1 || k == 2 ? half : -half), 1 - kHalfTurn, kHalfTurn - 2));
        place.lat =
            TruncInt(std::clamp(centre.y + (k >= 2 ? half : -half), 1 - kHalfTurn / 2, kHalfTurn / 2 - 2));
        placed += projection_.Coords_a_Proyeccion(place, corners[k], -1);
    }
    // If no corner has a projection, a small square counts as out of sight. A larger one may still
    // show something in its middle, so it isn't ruled out.
    print.hidden = placed == 0 && half < kDegree;
    if (placed < 4) return print;

    const double heights[] = {std::min<double>(box.low, kLowestGround),
                              std::max<double>(box.high, kHighestGround)};
    // A bit survives only if every corner at every height lies beyond that same side. Two corners
    // to the left and two above leave none, so the box still counts as visible.
    unsigned beyond_all = ~0u;  // a bit for each side
    double longest_edge = 0;
    print.bounded = true;
    print.pixels.left = print.pixels.top = INFINITY, print.pixels.right = print.pixels.bottom = -INFINITY;
    for (double height : std::span(heights, Solid() ? 2 : 1)) {
        vector2D pixels[4];
        for (int k = 0; k < 4; k++) {
            const vector3D v = Homogeneous(corners[k], height);
            // Multiplies the limits by the divisor instead of dividing the corner, which keeps the
            // comparison usable where the divisor is zero or negative.
            beyond_all &= (v.x < (area_.left - margin) * v.z) | (v.x > (area_.right + margin) * v.z) << 1 |
                          (v.y < (area_.top - margin) * v.z) << 2 |
                          (v.y > (area_.bottom + margin) * v.z) << 3 | (v.z <= 0) << 4;
            // One corner at or behind the eye makes the pixel bounds meaningless.
            print.bounded &= v.z > 0;
            const vector2D p = pixels[k] = v.vec2D() / v.z;
            print.pixels.left = std::min(print.pixels.left, p.x),
            print.pixels.right = std::max(print.pixels.right, p.x);
            print.pixels.top = std::min(print.pixels.top, p.y),
            print.pixels.bottom = std::max(print.pixels.bottom, p.y);
        }
        for (int k = 0; k < 4; k++)
            longest_edge = std::max(longest_edge, distancia(pixels[k], pixels[(k + 1) % 4]));
    }
    print.hidden = beyond_all != 0;
    // A solid view goes through metres: pixels per metre at the nearest distance, times the metres
    // that a stored unit spans on the longer edge.
    if (Solid()) {
        print.per_metre = PixelsPerMetre(box, corners);
        print.per_unit = print.per_metre *
                         std::max(distancia(corners[0], corners[1]), distancia(corners[1], corners[2])) /
                         (2 * half);
    } else if (print.bounded) {
        print.per_unit = longest_edge / (2 * half);
    }
    return print;
}

// Both ways lean towards visible, since a box wrongly hidden would leave a hole in the track. In a
// measured view the box is compared with the middle of the area in longitude, so that the turn of
// the globe is dealt with in one place.
ScreenTransform::Sight ScreenTransform::Look(const TrackBox& box, int margin) const {
    if (per_unit_ == 0) {
        const Footprint print = Project(box, margin);
        return {!print.hidden, print.per_unit, print.per_metre};
    }
    const double bend = Bend(box);
    const double reach = (east_ - west_) / 2 + margin * units_per_pixel_.x + bend;
    const double rim = margin * units_per_pixel_.y + bend;
    return {box.north >= south_ - rim && box.south <= north_ + rim &&
                LongitudeGap(box.west, box.east, (west_ + east_) / 2) <= reach,
            per_unit_, 0};
}

ScreenTransform::Probe::Probe(const ScreenTransform& view, const vector2D& pixel, Metric metric)
    : view_(view), pixel_(pixel), metric_(metric) {
    // Without a measured area or a place under the pixel, place_ is left unfilled, which the
    // bounds below take as the sign not to use it.
    if (view.per_unit_ == 0 || !view.Place(pixel, place_)) place_ = TPuntoCoord();
}

// A lower bound of the distance in pixels, negative where the place is well inside the box. The
// slack is taken off and the largest units per pixel divide, so it doesn't exceed the true
// distance; the greater of the two axes holds for both metrics.
double ScreenTransform::Probe::Roughly(const TrackBox& box) const {
    const double slack = Bend(box) + 2;
    return std::max((LongitudeGap(box.west, box.east, place_.lon) - slack) / view_.units_per_pixel_.x,
                    (Gap(box.south, box.north, place_.lat) - slack) / view_.units_per_pixel_.y);
}

// The rough bound is enough if it is small or already rules the box out. Only in between, or
// without a place, is the costlier projection of the corners worth it.
double ScreenTransform::Probe::To(const TrackBox& box, double limit) const {
    constexpr double kNear = 4;  // pixels: the rough bound falls short by a share, which counts farther off
    if (place_.Rellenado())
        if (const double rough = Roughly(box); rough < kNear || rough > limit) return rough;
    constexpr int kFarOutside = 100000;
    const Footprint print = view_.Project(box, kFarOutside);
    if (print.hidden) return kFarOutside;
    // Without usable bounds the box has to stay in the search.
    if (!print.bounded) return 0;
    const double dx = Gap(print.pixels.left, print.pixels.right, pixel_.x);
    const double dy = Gap(print.pixels.top, print.pixels.bottom, pixel_.y);
    return metric_ == kTaxicab ? dx + dy : std::hypot(dx, dy);
}

// Without a place it gives 0, so the caller measures exactly. A leg across the 180th meridian
// makes a box wider than a half turn, for which LongitudeGap gives 0, so its longitude never rules
// it out.
double ScreenTransform::Probe::To(const TPuntoCoord& a, const TPuntoCoord& b) const {
    if (!place_.Rellenado()) return 0;
    TrackBox box;
    std::tie(box.west, box.east) = std::minmax(a.lon, b.lon);
    std::tie(box.south, box.north) = std::minmax(a.lat, b.lat);
    return Roughly(box);
}
