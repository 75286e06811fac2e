/*
 * Moves the view smoothly from its present centre to a place or to an element that may itself be
 * moving. Init asks the element where it will be and passes that to Init2, which fixes the path,
 * the duration and the kind of zoom. EvTimer then calls Step, which updates the camera place and
 * scale; the view fetches them through GetCoordsView. The path is eased at both ends, while the
 * eye distance changes evenly with time.
 */
#include "dem3d/scene/TTransicionador3D.h"

#include <algorithm>

#include "base/Platform.h"
#include "canvas/IDCcoord.h"

namespace {

constexpr int kForTransition = 2;  // the mode in which elements are asked
// Both lie outside what an element can give in earnest, so a value left as it was shows that there
// is none.
constexpr float kNoHeading = -10, kUnset = -1;

// From 0 to 1, slow at both ends.
double Eased(double time) { return time < 0.5 ? 2 * time * time : 1 - 2 * (1 - time) * (1 - time); }

}  // namespace

bool TTransicionador3D::Init(IDCcoord& view, TElementoGPS& target, int durationMs) {
    constexpr int kLeastLookAhead = 100, kUsualLookAhead = 1500;
    TPuntoCoord place;
    float heading = kNoHeading, size = kUnset, scale = kUnset;
    bool withoutTurning = false, limited = false;
    onScreen = POSV_Centre;
    // The look ahead equals the duration, so the path aims at where the element will be on
    // arrival. Short durations, or none, ask for 1500 instead.
    if (!target.GetCoordsView(kForTransition, place, heading, withoutTurning, size, onScreen,
                              durationMs >= kLeastLookAhead ? durationMs : kUsualLookAhead, scale))
        return false;
    if (size > -0.5 && scale < 0)
        scale = float(view.GetPixelsMetro_AutoZoom(size, limited, kUnset, kUnset, kUnset, kUnset));
    return Init2(view, &target, place, durationMs, scale, heading);
}

bool TTransicionador3D::Init2(IDCcoord& view, TElementoGPS* target, const TPuntoCoord& place, int durationMs,
                              float scale, float heading) {
    constexpr double kPixelsPerMs = 0.3, kOffScreenPixels = 10000, kShortestMs = 10, kLongestMs = 7000,
                     kLeastScale = 0.000001;
    const TPuntoCoord centre = view.GetCoordCenter();
    vector3D from, to;
    if (!centre.Verifica_NoAberrante() || !view.Coord_a_Proy(centre, from) || !view.Coord_a_Proy(place, to) ||
        distancia2D(from, to) < 1)
        return false;
    vector2D a, b;
    // The time follows the way on the screen: 600 pixels take 2000 ms. Under 3 pixels there is no
    // transition, even with a given duration. Up to here no member has changed, so a refusal in
    // this method leaves a running transition alone.
    const double naturalMs =
        (view.cvar(centre, a) && view.cvar(place, b) ? distancia(a, b) : kOffScreenPixels) / kPixelsPerMs;
    if (!(naturalMs >= kShortestMs)) return false;

    duration_ = durationMs > 0 ? durationMs : int(std::min(naturalMs, kLongestMs));
    startTick_ = GetTickCountAdv();
    from_ = from, to_ = to;
    camera_ = centre, destination_ = place;
    heading_ = heading;
    startEye_ = view.eye_distance;
    endEye_ = scale >= kLeastScale ? view.Pixelsmetro_to_DistOjo(scale) : startEye_;
    peakEye_ = distancia2D(from, to) / 2;
    // A long way is seen from higher up: with eyes at 1000 and 2000 and a way of 10000, the peak
    // of 5000 exceeds their mean of 1500, so the eye rises.
    zoom_ = peakEye_ > (startEye_ + endEye_) / 2 ? Rises : scale >= kLeastScale ? ChangesScale : KeepsScale;
    scale_ = float(view.DistOjo_to_Pixelsmetro(startEye_));
    view.last_transition = int(startTick_);
    element = target;
    return active = true;
}

TTransicionador3D::Progress TTransicionador3D::EvTimer(IDCcoord& view) {
    return Step(view, int(GetTickCountAdv() - startTick_));
}

TTransicionador3D::Progress TTransicionador3D::Step(IDCcoord& view, int elapsedMs) {
    if (!active || !view.Proyeccion()) return Idle;
    elapsedMs = std::clamp(elapsedMs, 0, duration_);
    // The element is asked again with the time that is left, so the path bends towards where it is
    // going. The last step skips this and ends at the destination already known.
    if (elapsedMs < duration_ && element && !AskElement(view, duration_ - elapsedMs)) return Idle;
    scale_ = float(view.DistOjo_to_Pixelsmetro(EyeDistance(elapsedMs)));
    if (elapsedMs == duration_) {
        camera_ = destination_;
        active = false;
        return Arrived;
    }
    view.Proyeccion()->Proyeccion_a_Coords(from_ + (to_ - from_) * Eased(double(elapsedMs) / duration_),
                                           camera_, -1);
    return Moving;
}

bool TTransicionador3D::AskElement(const IDCcoord& view, int remainingMs) {
    TPuntoCoord place;
    float heading = kNoHeading, size = kUnset, scale = kUnset;
    bool withoutTurning = false;
    if (!element->GetCoordsView(kForTransition, place, heading, withoutTurning, size, onScreen, remainingMs,
                                scale) ||
        !view.Coord_a_Proy(place, to_))
        return false;
    destination_ = place;
    // Without a new heading the last one stays.
    if (heading > kNoHeading) heading_ = heading;
    return true;
}

double TTransicionador3D::EyeDistance(int elapsedMs) const {
    const double time = double(elapsedMs) / duration_;
    if (zoom_ != Rises) return std::lerp(startEye_, endEye_, time);
    // The first half of the time leads to the peak, the second down to the end. From 1000 to a
    // peak of 5000, a quarter of the time gives 3000.
    return time < 0.5 ? std::lerp(startEye_, peakEye_, 2 * time) : std::lerp(peakEye_, endEye_, 2 * time - 1);
}

bool TTransicionador3D::GetCoordsView(int, TPuntoCoord& place, float& heading, bool& withoutTurning,
                                      float& size, EPreferedPosView& preferred, int, float& scale) {
    place = camera_;
    heading = heading_;
    withoutTurning = false;
    size = kUnset;
    preferred = onScreen;
    // Otherwise the caller's own scale is left in place.
    if (zoom_ != KeepsScale) scale = scale_;
    return active;
}
