/*
 * Moves the camera in small steps, driven by the frame's timer. Methods such as SetRumboVistaAnim
 * and StartTilting only store a target or a speed and start the timer. The parameterless EvTimer
 * then measures the time gone by, has the other EvTimer advance tilt, turn, inertia, glide,
 * following and playing, and adds what goes on without it. The steps share one repaint flag, so a
 * tick invalidates the view at most once here, however many things have moved.
 */
#include "view/ViewAnimator.h"

#include <algorithm>

#include "base/Platform.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "geo/positions/Distances.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/CameraFollow.h"
#include "view/StatusTexts.h"
#include "view/TViewControl3D.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"
#include "view/commands/PlayCommands.h"
#include "view/navigation/LiveInput.h"
#include "view/terrain/CameraGlide.h"
#include "view/terrain/SceneCommands.h"

namespace {
constexpr double kShortestStepMs = 1;
constexpr double kLongestStepMs = 100;  // the timer may have been off for long
// Half a radian a second: half a turn takes about 6.3 s.
constexpr double kTurnPerMs = 0.0005;
constexpr double kSpringStep = 1.01;
}  // namespace

bool ViewAnimator::EvTimer() {
    const double now = GetTickCountAdvD(), elapsed = now - lastTick_;
    // lastTick_ stays as it is here, so the short time isn't lost but counts in the next tick.
    if (elapsed < kShortestStepMs) return true;
    lastTick_ = now;
    bool repaint = false;
    bool active = EvTimer(std::min(elapsed, kLongestStepMs), repaint);
    if (active) view_.Tool<StatusTexts>().Actu_Barras_Status();
    if (turningContinuously) {
        Efectua_Giro_Continuo();
        repaint = active = true;
    }
    if (AdvanceSimulator3D(view_)) repaint = active = true;
    if (TViewControl3D& control = view_.Tool<TViewControl3D>();
        control.Pressed() != TViewControl3D::kNoCommand) {
        view_.Ejecuta_Comanda(control.Pressed(), false, nullptr, std::max(control.Get_milisegs_rep(), 1));
        active = true;
    }
    // Has to come before the test of repaint, which it may set for maps or tracks still being
    // read.
    active |= view_.Tool<ViewPainter>().Unfinished(repaint);
    if (repaint) view_.Invalidate(&InvTodo);
    return active;
}

bool ViewAnimator::EvTimer(double elapsedMs, bool& repaint) {
    IDC_VarnoGPS& camera = view_.idc;
    bool active = false;
    if (tiltSpeed_ != 0 || headingLeft_ != 0) {
        active = Tilt(elapsedMs);
        // A statement of its own, not an || with Tilt: both must advance in the same tick.
        active |= Turn(elapsedMs);
        camera.Modifica_Escala(1, nullptr);
        if (!active) {
            camera.SetPanning(false);
            camera.Actualiza_Scrolls();
            view_.Actu_Checks_Global();
        }
        repaint = true;
    }
    if (camera.inertia_active) {
        camera.TimerPanningInercia(GetTickCountAdvD(), kShortestStepMs);
        active |= camera.inertia_active;
        repaint = true;
    }
    active |= view_.Tool<CameraGlide>().Advance(repaint);
    if (view_.Datos().cameraAnchor) {
        // The timer is kept going only to wait for recentre_time. Once that has passed, the
        // repaint lets the follow step bring the camera back.
        if (!active && camera.follow_suspended && Config->TiempoReal.Time_To_Recenter > 0) {
            TTempsUTC now;
            now.Set_Ahora();
            repaint |= now > camera.recentre_time;
            active = true;
        }
        if (camera.EvTimer_IsOn() || view_.Tool<CameraFollow>().IsTurning()) {
            view_.Repaint();  // its follow step moves the camera
            active = true;
        }
    }
    active |= AdvancePlay(view_, elapsedMs);
    active |= ExtrapolatePosition(view_);
    return active;
}

bool ViewAnimator::Tilt(double elapsedMs) {
    IDC_VarnoGPS& camera = view_.idc;
    if (tiltSpeed_ == 0) return false;
    // What is left has the sign of the speed, so the last step can be cut to end exactly at the
    // default tilt or at 0. At 1 rad/s, 100 ms make a step of 0.1; from 0.90 only 0.05 is left, so
    // 0.05 is added and the tilt has arrived.
    const double left = (tiltSpeed_ > 0 ? kDefaultTilt : 0) - camera.AnguloX(),
                 step = tiltSpeed_ * elapsedMs / 1000;
    const bool arrived = tiltSpeed_ > 0 ? step >= left : step <= left;
    camera.IncreAngloVista3Dx(float(arrived ? left : step));
    // While flattening, the heading goes back in the same proportion as the tilt, so both end
    // together. With 0.4 rad left and a step of 0.1, a quarter of the remaining turn is made. With
    // nothing left the tilt has arrived, so there is no division by zero.
    if (tiltSpeed_ < 0 && !FollowsCourse())
        camera.IncreAngloVista(
            float(Diferencia_Rumbos(double(flatHeading_), camera.Rumbo()) * (arrived ? 1 : step / left)));
    if (!arrived) return true;
    if (std::exchange(tiltSpeed_, 0) < 0) {
        TVisorVarnoGPSFormat_Cache::Cierra_OpenGL();
        camera.Cancela_Vista_3D(true);
    }
    return false;
}

bool ViewAnimator::Turn(double elapsedMs) {
    if (headingLeft_ == 0) return false;
    const double step = kTurnPerMs * elapsedMs;
    // The clamp keeps the sign and makes the last step exactly what is left, so the test for 0
    // does come true. In ticks of 20 ms, 0.025 rad goes down to 0.015, 0.005 and 0.
    headingLeft_ -= std::clamp(headingLeft_, -step, step);
    view_.idc.SetRumboVista(float(headingTarget_ - headingLeft_));
    return headingLeft_ != 0;
}

void ViewAnimator::SetRumboVistaAnim(float heading) {
    headingTarget_ = heading;
    headingLeft_ = Diferencia_Rumbos(headingTarget_, view_.idc.Rumbo());
    if (headingLeft_ == 0) return;
    view_.idc.SetPanning(true);
    view_.StartTimerPlay(true);
}

void ViewAnimator::FaceAtOnce(float heading) {
    // Drops a turn that is under way, or the next tick would go on with it from its old target.
    headingLeft_ = 0;
    view_.idc.SetRumboVista(heading);
    view_.idc.Modifica_Escala(1, nullptr);
}

float ViewAnimator::FinalHeading() const {
    return float(headingLeft_ != 0 ? headingTarget_ : view_.idc.Rumbo());
}

bool ViewAnimator::FollowsCourse() const {
    return view_.Datos().cameraAnchor && Config->TiempoReal.TrackUp_MovingMap;
}

void ViewAnimator::NoteFlatHeading() {
    constexpr double kFlat = 1e-6;
    // Refuses while the map is tilted, tilting or following a course, so that the heading noted
    // before isn't overwritten by a passing one.
    if (tiltSpeed_ == 0 && std::abs(view_.idc.AnguloX()) < kFlat && !FollowsCourse())
        flatHeading_ = float(view_.idc.Rumbo());
}

void ViewAnimator::RestoreFlatHeading() {
    if (view_.idc.modo == MODE_Flat && !FollowsCourse()) FaceAtOnce(flatHeading_);
}

void ViewAnimator::StartTilting(float radiansPerSecond) {
    // Before the speed is set, for NoteFlatHeading does nothing once it isn't 0.
    NoteFlatHeading();
    tiltSpeed_ = radiansPerSecond;
    view_.idc.SetPanning(true);
    view_.StartTimerPlay(true);
}

void ViewAnimator::Orientar_Punt_Rumbo(const TPuntoCoord& place, float bearing) {
    IDC_VarnoGPS& camera = view_.idc;
    TPointIG pixel;
    if (!camera.cvar(place, pixel)) return;
    if (!camera.Punto_Visible(pixel, 0)) {
        // A place out of sight is reached by a transition that takes the bearing along. If none
        // starts, the place is put in the centre of the window and the map turns there.
        if (view_.StartTransicionadorCoord(place, TVisor_VarnoGPS::kKeepScale, bearing)) return;
        pixel = camera.GetClientRect().Centro();
    }
    camera.Posiciona(place, pixel, TVisor_VarnoGPS::kKeepScale, &InvTodo);
    SetRumboVistaAnim(-bearing);
}

// The camera circles, nods, and goes back and forth.
void ViewAnimator::Efectua_Giro_Continuo() {
    IDC_VarnoGPS& camera = view_.idc;
    auto& settings = Config->_3D;
    camera.IncreAngloVista(settings.Continuous_Vert_Turn_Incr);
    const double before = camera.AnguloX();
    camera.IncreAngloVista3Dx(tiltDirection_ * settings.Continuous_Horiz_Turn_Incr);
    // An unchanged angle shows that the camera refused the step, so the next tick tilts the other
    // way.
    if (camera.AnguloX() == before) tiltDirection_ = -tiltDirection_;  // at one of its ends
    if (camera.eye_distance > 1) {
        // A factor rather than a length, so going out and coming back are even: a setting of 2
        // gives 1.01 squared, 1.0201, as multiplier or divisor. Between the two limits the
        // direction stays as it was.
        const double step = std::pow(kSpringStep, double(settings.Incre_Desplazar_Continuo));
        if (camera.eye_distance <= settings.Muelle_Distancia_Min) distanceDirection_ = 1;
        if (camera.eye_distance >= settings.Muelle_Distancia_Max) distanceDirection_ = -1;
        camera.eye_distance *= float(distanceDirection_ > 0 ? step : 1 / step);
        camera.Calcula_Escala_de_Dist_Ojo();
    }
    camera.Calcula_Ojo();
}

bool ViewAnimator::Play() {
    TDatos_VarnoGPS& document = view_.Datos();
    TAnimador09& play = document.animator;
    // A track that is paused, rewinding or advancing keeps its place. Otherwise the oldest track
    // is taken from its start; nothing is set in motion here.
    if (!document.GetAnimationTrack() || !(play.paused || play.rewinding || play.advancing)) {
        TVolGPS* oldest = document.Tracks().TrackMasAntiguo();
        if (!oldest) return false;
        play.track = oldest;
        play.tiempo = oldest->Hora__Salida();
    }
    return true;
}

TTempsUTC ViewAnimator::Hora_Actual_Play() const {
    if (view_.Datos().GetAnimationTrack() && Config->Play.Animation_Time_Mode == 0)
        return view_.Datos().animator.tiempo;
    TTempsUTC now;
    now.Set_Ahora();
    return now;
}
