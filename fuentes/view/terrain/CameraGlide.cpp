/*
 * Animates the camera of a map view by moving `transition` and making it the anchor that the
 * view's camera is tied to. Both forms of Start prepare the flight and go through TakeOff; Advance
 * then carries it on with each timer tick, and Finish skips to its end. Either way a flight that
 * is still on closes in Land, which gives the anchor back to an element. The anchor itself tells
 * whether a flight is on, so anything that replaces it also ends the flight.
 */
#include "view/terrain/CameraGlide.h"

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "settings/TConfig.h"
#include "view/CameraFollow.h"
#include "view/FittedView.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"

constexpr int kLongestWaitMs = 1500;  // for who asked to see a place

bool CameraGlide::Flying() const { return view_.DatosC && view_.Datos().cameraAnchor == &transition; }

bool CameraGlide::Start(TPuntoCoord to, float scale, float heading, std::optional<float> altitude) {
    to.alt = altitude ? *altitude : view_.Datos().Altura_Suelo(to, false, 0);
    transition.onScreen = POSV_Centre;
    if (!transition.Init2(view_.idc, nullptr, to, -1, scale, heading)) return false;
    transition.Shorten(kLongestWaitMs);
    // A new flight may begin during another. Then the anchor is `transition` itself, and what was
    // followed before the first flight has to stay remembered.
    if (!Flying()) followedBefore_ = view_.Datos().cameraAnchor;
    return TakeOff();
}

bool CameraGlide::Start(TElementoGPS& to, int ms) {
    if (!transition.Init(view_.idc, to, ms)) return false;
    // With nothing to return to, Land makes the element flown to the new anchor.
    followedBefore_ = nullptr;
    return TakeOff();
}

void CameraGlide::KeepInView(const TPuntoCoord& drawn) {
    constexpr double kEdgeShare = 0.1;  // of the window
    if (!Config->Tracks.Recenter_Screen_Adding_WPT) return;
    TRectIG inner = view_.idc.GetClientRect();
    // The share is taken off at both sides: at 1000 pixels across, int(1000 * 0.1) = 100.
    inner.Inflate(-int(inner.Ancho() * kEdgeShare), -int(inner.Alto() * kEdgeShare));
    TPointIG pixel;
    if (!view_.idc.cvar(drawn, pixel) || !inner.Touches({pixel, pixel}))
        view_.StartTransicionadorCoord(drawn, TVisor_VarnoGPS::kKeepScale, TVisor_VarnoGPS::kKeepHeading);
}

bool CameraGlide::TakeOff() {
    if (!view_.StartTimerPlay(true)) return transition.active = false;
    view_.Tool<FittedView>() = {};
    view_.Datos().cameraAnchor = &transition;
    view_.idc.follow_suspended = 0;
    return true;
}

// It ends early when the user takes the map into his own hands.
bool CameraGlide::Advance(bool& repaint) {
    if (!Flying()) return transition.active = false;
    repaint = true;
    const bool interrupted = view_.idc.follow_suspended & HOLD_PositionAndZoom;
    if (interrupted) view_.Tool<FittedView>() = {};
    if (!interrupted && transition.EvTimer(view_.idc) == TTransicionador3D::Moving) return true;
    Land();
    return false;
}

void CameraGlide::Finish() {
    if (!Flying()) return;
    // A step to the full duration gives the end position without waiting for ticks.
    transition.Step(view_.idc, transition.Duration());
    Land();
}

void CameraGlide::Land() {
    // The two calls below run with the flight still marked active, whatever the last step left
    // there.
    transition.active = true;
    view_.Tool<CameraFollow>().Recenter_CamaraExaclava();
    view_.Tool<CameraFollow>().EndGlide();
    transition.active = false;
    // Both references are emptied, so the next flight inherits neither.
    TElementoGPS* const before = std::exchange(followedBefore_, {});
    TElementoGPS* const reached = std::exchange(transition.element, {});
    view_.Datos().cameraAnchor = before ? before : reached;
    if (before && before != reached) view_.idc.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_PositionAndZoom);
    view_.Tool<ViewPainter>().miniatureOld = true;
    view_.idc.Actualiza_Scrolls();
    view_.idc.ActuEscala(view_.idc.Escala());
    view_.Tool<FittedView>().Arrived(view_.idc);
    view_.Actu_Checks_Global();
}
