/*
 * Holds the camera on the element in the document's cameraAnchor. A step, Recenter_CamaraExaclava,
 * checks that this element still counts, works out through Holds which of position, heading and
 * zoom are out of its hands, and asks the element for an Aim. AutoZoom and Turn act on that Aim
 * before Move puts its place under the pixel from PixelFor. Members carry state from step to step:
 * turning_ a half-done turn, turnedTo_ the heading that following gave the map, heldAt_ the last
 * pixel. Where painting is quick enough, a new element is reached by a CameraGlide.
 */
#include "view/CameraFollow.h"

#include "base/Platform.h"
#include "canvas/IDC_VarnoGPS.h"
#include "maps/mapset/TCjtoCharts.h"
#include "view/ViewAnimator.h"
#include "view/ViewPainter.h"
#include "view/commands/ElementCommands.h"
#include "view/navigation/LiveParts.h"
#include "view/terrain/CameraGlide.h"

namespace {

constexpr float kNoCourse = -10, kLeastZoom = 0.0001f;
constexpr double kSlowestPaintForGlideMs = 500;
// In radians, about 1.1 degrees: a smaller difference starts no turn, so the map doesn't tremble
// with the course. A turn already begun goes on to zero.
constexpr double kLeastTurn = 0.02;
constexpr double kMarginShare = 0.15;  // of the window, which FOLLOW_InView keeps free
constexpr double kLongestShift = 10000;
constexpr int kAskedFlat = 1, kAskedIn3D = 3;
constexpr int kGlides = 1, kGlidesAndZooms = 3;
constexpr TTipoInvalidate kQuietly{.imagen = false, .paneles = false, .quietly = true};

bool IsWellInside(const IDC_VarnoGPS& camera, const TPuntoCoord& place) {
    TRectIG inner = camera.GetClientRect();
    inner.Inflate(-int(inner.Ancho() * kMarginShare), -int(inner.Alto() * kMarginShare));
    TPointIG p;
    return camera.cvar(place, p) && p.x >= inner.left && p.x < inner.right && p.y >= inner.top &&
           p.y < inner.bottom;
}

}  // namespace

// Where the followed element wants the camera.
struct CameraFollow::Aim {
    TPuntoCoord place;
    float course = kNoCourse, speed = -1, zoom = -1;
    bool stopped = true, ownZoom = false;
    bool begun = false;  // a turn, which goes on to its end
    EPreferedPosView preferred = POSV_Bottom;
};

// ---- What is followed

bool CameraFollow::Gliding() const { return view_.Tool<CameraGlide>().Flying(); }

// A null element is set at once and ends the following. Another one is set at once if the last
// painting took 500 ms or more, or if the glide doesn't start; when it does start, cameraAnchor
// isn't set here.
void CameraFollow::Set_Elemento_Camara_Exclava(TElementoGPS* e, bool animate, int ms) {
    const bool flies = e && animate && view_.Tool<ViewPainter>().lastPaintMs < kSlowestPaintForGlideMs;
    if (!flies || !view_.Tool<CameraGlide>().Start(*e, ms)) view_.Datos().cameraAnchor = e;
}

void CameraFollow::SetCamaraEx_a_MovingMap(bool animate) {
    Mobile* const mobile = SelectedMobile(view_);
    if (mobile && mobile->EsActivo() && !Gliding()) Set_Elemento_Camara_Exclava(mobile, animate);
}

// North is up again, unless the user has turned the map himself.
void CameraFollow::TurnBack() {
    if (HasTurned()) view_.Tool<ViewAnimator>().FaceAtOnce(0);
    turnedTo_ = kNoCourse;
}

bool CameraFollow::HasTurned() const {
    constexpr double kSame = 1e-3;  // another size of the window rounds it anew
    return turnedTo_ >= 0 && std::abs(Diferencia_Rumbos(double(view_.idc.Rumbo()), turnedTo_)) < kSame;
}

void CameraFollow::Verifica_Camara_Exclava() {
    TElementoGPS*& followed = view_.Datos().cameraAnchor;
    // Read before the tests, since `followed` is a reference to the document's pointer and they
    // may clear it. A mobile that isn't active is kept as long as its port is there.
    const bool wasFollowing = followed;
    if (const Mobile* mobile = Fleet(view_).Find(followed))
        followed = mobile->EsActivo() || Fleet(view_).Port(mobile->Num_Puerto) ? followed : nullptr;
    else if (!view_.Verifica_Objeto(followed))
        followed = nullptr;
    if (wasFollowing && !followed) TurnBack();
}

void CameraFollow::Click_Command_MovingMap_CenterGPS_Recenter() {
    if (auto& mode = Config->TiempoReal.CenterMode_MovingMap; mode == FOLLOW_Never) mode = FOLLOW_Ahead;
    view_.idc.SetPanning(false);
    view_.idc.follow_suspended = 0;
    Verifica_Camara_Exclava();

    TElementoGPS*& followed = view_.Datos().cameraAnchor;
    if (Fleet(view_).EsActivoPos() && (!followed || IsViewAnchor(view_, followed)))
        followed = SelectedMobile(view_);
    if (followed && !Gliding()) Set_Elemento_Camara_Exclava(followed, Config->Vistas.Smooth_Camera_Pannings);
    view_.Invalidate(&InvTodo);
    view_.Actu_Checks_Global();
}

void CameraFollow::Pinta_Objeto_CamaraEx(IDCcoord& dc) {
    if (TElementoGPS* followed = view_.Datos().cameraAnchor; IsViewAnchor(view_, followed))
        followed->Pinta_Elemento(dc, nullptr, nullptr);
}

// ---- Where it is held

void CameraFollow::SetPixelPosMobile(const TPointIG& centre, const TPointIG& lower) {
    centre_ = centre, lower_ = lower;
    if (view_.Datos().cameraAnchor) view_.Repaint();
}

bool CameraFollow::isModoPixelCentroInferior(EPreferedPosView preferred) {
    const auto& live = Config->TiempoReal;
    if (live.CenterMode_MovingMap != FOLLOW_Ahead || !view_.Datos().cameraAnchor) return false;
    // A preference of 0 asks with the last one remembered; a new one is noted only while an
    // element is followed in FOLLOW_Ahead.
    if (preferred) last_prefered_pos = preferred;
    return live.TrackUp_MovingMap && last_prefered_pos != POSV_Centre;
}

TPointIG CameraFollow::PixelFor(EPreferedPosView preferred) {
    const TRectIG client = view_.idc.GetClientRect();
    if (!isModoPixelCentroInferior(preferred)) return centre_.x > 0 ? centre_ : client.Centro();
    if (lower_.x > 0) return lower_;
    // In a window of 800 by 600 the element stands at (400, 450) on a flat map and at (400, 500)
    // otherwise, which leaves more room ahead of it.
    return {client.Ancho() / 2, view_.idc.modo == MODE_Flat ? client.Alto() * 3 / 4 : client.Alto() * 5 / 6};
}

// ---- A step

bool CameraFollow::Recenter_CamaraExaclava() {
    // Cleared first, so that a step that returns early leaves no turn pending; Turn sets it again
    // if the heading isn't reached.
    const bool wasTurning = std::exchange(turning_, false);
    Verifica_Camara_Exclava();
    if (!view_.Datos().cameraAnchor && view_.Estado() == VIEW_Normal) SetCamaraEx_a_MovingMap(true);
    if (!view_.Datos().cameraAnchor) TurnBack();  // others, too, let go of it
    const int holds = view_.Datos().cameraAnchor ? Holds() : 0;
    // Read after Holds, which may recentre and thereby put another element into cameraAnchor.
    TElementoGPS* const followed = view_.Datos().cameraAnchor;
    if (!followed || !view_.idc.Proyeccion() || view_.idc.calibrating || view_.Estado() == VIEW_Calibrating)
        return false;

    Aim aim;
    if (!followed->GetCoordsView(view_.idc.modo == MODE_3D ? kAskedIn3D : kAskedFlat, aim.place, aim.course,
                                 aim.stopped, aim.speed, aim.preferred, 0, aim.zoom))
        return false;
    aim.ownZoom = aim.zoom > kLeastZoom;
    // A scale from AutoZoom overrides the element's own zoom; -1 leaves that zoom as it was.
    // AutoZoom also switches the view's state, and this goes on while the position is held, as the
    // return for that comes later.
    if (const float automatic = holds & HOLD_Zoom ? -1 : AutoZoom(aim.speed); automatic > 0)
        aim.zoom = automatic;
    if (holds & HOLD_Position) return false;

    aim.begun = wasTurning;
    const bool turned = aim.course > kNoCourse && Turn(aim, holds & HOLD_Heading);
    const int mode = Config->TiempoReal.CenterMode_MovingMap;
    // In FOLLOW_InView the element may wander over a flat map until it leaves the inner part of
    // the window; a wanted zoom or another mode of view still moves the camera.
    const bool stays =
        mode == FOLLOW_Never || (mode == FOLLOW_InView && aim.zoom <= 0 && view_.idc.modo == MODE_Flat &&
                                 IsWellInside(view_.idc, aim.place));
    if (!stays) followed->SetViewedPos(aim.place);
    const bool moved = !stays && Move(aim, turned);
    if (turned && !moved) view_.idc.Modifica_Escala(1, &kQuietly);
    if (turning_ || view_.idc.EvTimer_IsOn()) view_.StartTimerPlay(true);
    return moved;
}

void CameraFollow::EndGlide() {
    IDC_VarnoGPS& camera = view_.idc;
    if (!camera.EvTimer_IsOn()) return;
    const TPuntoCoord place = camera.GetCoordCenter();
    camera.Posiciona(place, heldAt_, -1, &kQuietly);
    camera.Posiciona_Anim(place, heldAt_, -1, &InvTodo, kGlides);
}

// FollowHold bits. Who chooses another way to follow, turn or zoom wants to see it at once.
int CameraFollow::Holds() {
    IDC_VarnoGPS& camera = view_.idc;
    const auto& live = Config->TiempoReal;
    // chosen_ starts at -1, so the first step sees the settings as changed and lifts what was
    // suspended.
    const std::array<int, 3> before =
        std::exchange(chosen_, {live.CenterMode_MovingMap, live.TrackUp_MovingMap, live.Autozoom_MovingMap});
    if (before[0] != chosen_[0]) camera.follow_suspended = 0;
    if (before[1] != chosen_[1]) camera.follow_suspended &= ~HOLD_Heading;
    if (before[2] != chosen_[2]) camera.follow_suspended &= ~HOLD_Zoom;
    if (camera.follow_suspended && UtcNow() > camera.recentre_time) {
        if (camera.follow_suspended & HOLD_Position) Click_Command_MovingMap_CenterGPS_Recenter();
        camera.follow_suspended = 0;
    }
    return camera.follow_suspended | (view_.Tool<ViewAnimator>().IsTurning() ? HOLD_Zoom | HOLD_Heading : 0);
}

bool CameraFollow::Turn(const Aim& aim, bool held) {
    constexpr double kCloseUp = 10;  // metres from the eye; there it turns as many times faster
    const auto& live = Config->TiempoReal;
    IDC_VarnoGPS& camera = view_.idc;
    // Noted even if the heading is held, so that the turn after it doesn't make up for the whole
    // wait in one leap.
    const double now = GetTickCountAdvD(), elapsedMs = now - std::exchange(turnedAt_, now);
    const bool glides = Gliding();
    const bool glidesToPlace = glides && !Fleet(view_).Find(view_.Tool<CameraGlide>().transition.element);
    const bool withCourse =
        glidesToPlace || (live.TrackUp_MovingMap && live.CenterMode_MovingMap >= FOLLOW_Ahead);
    if (held) return false;
    // The map turns against the course, so that the course points up; without it the goal is
    // north. The sign of the difference gives the direction.
    const double left = Diferencia_Rumbos(withCourse ? -aim.course : 0.0, camera.Rumbo());
    if (std::abs(left) <= (glides || aim.begun ? 0 : kLeastTurn)) {
        if (!glides) turnedTo_ = camera.Rumbo();
        return false;
    }
    if (withCourse && live.ModeBearing == 1 && aim.stopped && !aim.begun && !glides) return false;
    // At a speed of 1 and a divisor of 1, 50 ms give a step of 0.05 radians. With 0.12 left the
    // map turns by 0.05, again by 0.05, and then by the remaining 0.02, where turning_ becomes
    // false because the step reaches the goal.
    const double step = elapsedMs / 1000 * live.MapRotatingSpeed *
                        (camera.eye_distance < kCloseUp ? kCloseUp : 1) / view_.Datos().animator.speedDivisor;
    const bool atOnce = (glides && withCourse) ||
                        (live.AutoRotate_Acelerometro && camera.modo != MODE_Flat) ||
                        live.MapRotatingSpeed <= 0;
    turning_ = !atOnce && step < std::abs(left);
    camera.SetRumboVista(float(camera.Rumbo() + (turning_ ? std::copysign(step, left) : left)));
    if (!glides) turnedTo_ = camera.Rumbo();
    return true;
}

float CameraFollow::AutoZoom(float speed) {
    bool byDistance = false;
    float scale = -1;
    if (Mobile* mobile = SelectedMobile(view_);
        Config->TiempoReal.Autozoom_MovingMap && Fleet(view_).Find(view_.Datos().cameraAnchor)) {
        const auto* track = dynamic_cast<TVolGPS*>(mobile->Ruta_Nav.get());
        TMapa* const front = view_.Datos().Mapas().MapaDelantero();
        const TPuntoCoord place = mobile->Ultimo();
        scale = float(view_.idc.GetPixelsMetro_AutoZoom(
            speed, byDistance, float(mobile->Dist_Destino), float(mobile->Dist_Siguiente),
            track ? float(track->Distancia_Siguiente_Tramo(mobile->Dist_Ruta)) : -1,
            front ? front->Escala_pixM(&place) : -1));
    }
    // Switches between two states alone: VIEW_Normal to VIEW_AutoZoom if the scale goes by
    // distance, and back if it doesn't or auto zoom is off. Another state stays.
    if (view_.Estado() == (byDistance ? VIEW_Normal : VIEW_AutoZoom))
        view_.SetEstado(byDistance ? VIEW_AutoZoom : VIEW_Normal);
    return scale;
}

bool CameraFollow::Move(const Aim& aim, bool turned) {
    IDC_VarnoGPS& camera = view_.idc;
    const TPointIG pixel = PixelFor(aim.preferred);
    const double scale = camera.Escala();
    const bool zooms = aim.zoom > 0 && std::abs(aim.zoom / scale - 1) > kLeastZoom;
    const bool steady = std::exchange(heldAt_, pixel) == pixel && !turned && !zooms && !camera.EvTimer_IsOn();

    if (vector2D at; steady && camera.cvar(aim.place, at) && (at - pixel.vec2D()).norma() < kLongestShift) {
        const TPointIG shifted(int(std::lround(at.x)), int(std::lround(at.y)));
        if (shifted == pixel && camera.modo != MODE_3D) return false;
        if (vector2D ground; camera.modo == MODE_Flat) {
            // The ground under the whole pixel is moved, not the element's exact place. With the
            // element at (402.6, 450.2) and the pixel at (400, 450), the ground under (403, 450)
            // goes there, a shift of 3 pixels. The next step measures from the exact place again,
            // so the fractions don't add up.
            camera.zooms_cvar_inv(shifted, ground);
            camera.PosicionaP(vector3D(ground, 0), &pixel, -1, &kQuietly);
            return true;
        }
    }
    camera.Posiciona_Anim(aim.place, pixel, aim.zoom, &kQuietly, aim.ownZoom ? kGlides : kGlidesAndZooms);
    if (camera.Escala() != scale) camera.ActuEscala(camera.Escala());
    return true;
}
