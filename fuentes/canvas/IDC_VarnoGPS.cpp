/*
 * Moves the camera of a map view for jumps, animations, drags and turns, and saves and restores
 * its state. Most moves change target, scale or angles, then recompute the eye and after it the
 * matrices, mark the base image as old and ask for a repaint. Animations only advance numbers by
 * the clock; Posiciona_Anim passes these on to Posiciona, which projects the point for PosicionaP.
 * Gestures by hand also suspend the following of the position for a time.
 */
#include "canvas/IDC_VarnoGPS.h"

#include "base/Platform.h"
#include "base/TRegistra.h"
#include "canvas/TAltServer.h"
#include "canvas/ViewModes.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "settings/TConfig.h"

static constexpr double kNoDrag = -10000;  // drag_start.x while nothing is dragged

namespace {

constexpr int kLongestPan = 20000, kGlide = 3000;  // milliseconds
constexpr int kStartsPan = 6, kIsPan = 21;         // pixels

int Now() { return int(GetTickCount()); }

}  // namespace

IDC_VarnoGPS::IDC_VarnoGPS() { eye = target = {0, 0, 0}; }

bool IDC_VarnoGPS::Get_Centro_y_Escala(TPuntoCoord& centre, float& s) const {
    // Without a projection the scale is 0 and `centre` is left as it was.
    s = Proyeccion() ? scale : 0;
    if (Proyeccion()) centre = GetCoordCenter();
    return Proyeccion() != nullptr;
}

// ---- Positioning ----

void IDC_VarnoGPS::PosicionaP(const vector3D& p, const TPointIG* pixel, float new_scale,
                              const TTipoInvalidate* kind) {
    target = p;
    // With no scale yet, only the target is kept.
    if (scale == 0) return;
    // A scale of 0 or less means keep the present one. A new one lifts the zoom blocks, which
    // belonged to the old scale.
    if (new_scale > 0 && new_scale != scale) {
        scale = farthest = new_scale;
        zoom_in_blocked = zoom_out_blocked = false;
    }
    if (modo != VIEW_3D) target.z = 0;
    Calcula_Dist_Ojo();
    Calcula_Ojo();
    centre_pixel = pixel ? *pixel : GetClientRect().Centro();
    Calcula_Matrices();
    base_image_old = true;
    // A quiet move has its matrices ready and the base image marked as old, but updates no scroll
    // bars, repaints nothing and reports no scale.
    if (kind && kind->quietly) return;
    Actualiza_Scrolls();
    Invalidate(kind);
    ActuEscala(scale);
}

void IDC_VarnoGPS::Posiciona(const TPuntoCoord& p, const TPointIG& pixel, float new_scale,
                             const TTipoInvalidate* kind) {
    vector3D v;
    // A point that cannot be projected leaves the view where it is.
    if (Proyeccion() && Coord_a_Proy(p, v)) PosicionaP(v, &pixel, new_scale, kind);
}

void IDC_VarnoGPS::Posiciona_Centro_y_Escala(const TPuntoCoord& p, float new_scale) {
    Posiciona(p, GetClientRect().Centro(), new_scale, &InvTodo);
}

void IDC_VarnoGPS::Set_Rect_Vista(const TRectCoord& r, bool margin) {
    TPuntoCoord centre;
    double w = 0, h = 0;
    if (projection) {
        TRectIGd box;
        if (!projection->Coords_a_Proyeccion(r, box, -1) ||
            !projection->Proyeccion_a_Coords(box.Centro(), centre, -1))
            return;
        w = box.Ancho();
        h = box.Alto();
    } else {
        if (!r.PuntoCentral(centre)) return;
        w = r.Ancho();
        h = r.Alto();
    }
    // The scale below is worked out from the viewport, so its size is taken anew.
    Obten_Tamanyo_Viewport();
    if (w < 1 && h < 1) return;
    // The tighter side decides: a box of 4000 by 6000 in 800 by 600 pixels gives 0.2 and 0.1, so
    // 0.1, or 0.09 with the margin. A side under 1 has no say, and HUGE_VAL does not remain, as
    // the other side is then at least 1.
    double s = w >= 1 ? std::max(viewport.Ancho(), 1) / w : HUGE_VAL;
    if (h >= 1) s = std::min(s, std::max(viewport.Alto(), 1) / h);
    Posiciona_Centro_y_Escala(centre, float(margin ? s * 0.9 : s));
    Invalidate(nullptr);
}

void IDC_VarnoGPS::Posiciona_Coord_Visible(const TPuntoCoord& p) {
    TPointIG pixel(-1, -1);
    // A point that has no pixel counts as not visible.
    if (!cvar(p, pixel) || !Punto_Visible(pixel, 0)) Posiciona_Centro_y_Escala(p, scale);
}

void IDC_VarnoGPS::Posiciona_Anim(const TPuntoCoord& p, TPointIG pixel, float new_scale,
                                  const TTipoInvalidate* kind, int flags) {
    enum { Glides = 1, Zooms = 2 };
    if (flags & Glides && Config->Vistas.Smooth_Camera_Pannings) {
        if (pixel == centre_pixel) {
            // The point is to be shown where the centre already is, so there is no way to glide.
            gliding = false;
        } else if (!gliding || pixel != glide_end) {
            gliding = true;
            glide_start = glide_last = Now();
            // Pixels per millisecond: a way of 300 pixels gives 0.1, so 50 pixels are done after
            // 500 ms. This first call still draws at the old centre; later ones with the same end
            // move on.
            glide_velocity = (pixel - centre_pixel).vec2D() / kGlide;
            glide_pixel = centre_pixel.vec2D();
            glide_end = pixel;
            pixel = centre_pixel;
        } else {
            EvTimer_Posiciona_Anim();
            pixel = TPointIG(glide_pixel);
        }
    }
    // A negative scale stops a zoom that is under way.
    if (new_scale < 0) zoom_direction = 0;
    if (flags & Zooms && new_scale > 0.01) {
        const double d = Escala() - new_scale;
        if (std::fabs(d) <= 0.0001) {
            zoom_direction = 0;
        } else {
            // Only a fresh zoom starts from the present scale. One under way goes on from
            // zoom_now, even if its end or direction changes.
            if (!zoom_direction) {
                zoom_last = Now();
                zoom_now = scale;
            }
            zoom_direction = d < 0 ? 1 : -1;
            zoom_end = new_scale;
            EvTimer_Posiciona_Anim();
            new_scale = zoom_now;
        }
    }
    Posiciona(p, pixel, new_scale, kind);
}

bool IDC_VarnoGPS::EvTimer_Posiciona_Anim() {
    // Read before the step, so that the call which completes an animation still reports it as
    // active.
    const bool active = EvTimer_IsOn();
    const int now = Now();
    if (const int dt = now - zoom_last; zoom_direction && dt > 0) {
        zoom_last = now;
        // Growth follows the time passed: 100 ms turn a scale of 2 into 2.2, or into 1.82 on the
        // way out.
        const float growth = dt * 0.001f + 1;
        zoom_now = zoom_direction > 0 ? zoom_now * growth : zoom_now / growth;
        // The direction's sign lets one test serve both ways: zooming out to 1, a value of 0.9
        // gives (0.9 - 1) * -1 = 0.1, so it has passed the end and is set to 1.
        if ((zoom_now - zoom_end) * zoom_direction >= 0) {
            zoom_now = zoom_end;
            zoom_direction = 0;
        }
    }
    if (gliding) {
        const vector2D step = glide_velocity * (now - glide_last);
        glide_last = now;
        glide_pixel = glide_pixel + step;
        // The product turns negative once the step has carried the pixel past its end.
        if (now - glide_start >= kGlide || (glide_end.vec2D() - glide_pixel) * step < 0) {
            glide_pixel = glide_end.vec2D();
            gliding = false;
        }
    }
    return active;
}

// ---- Gestures ----

void IDC_VarnoGPS::SetPanning(bool on) {
    // Repeated calls during a drag keep the first time, so the limit in IsPanning counts from the
    // start of the pan.
    if (on && !panning) panning_start = Now();
    panning = on;
}

bool IDC_VarnoGPS::IsPanning() {
    if (panning && Now() - panning_start > kLongestPan) {
        panning = false;
        RegistraGPS("IDC_VarnoGPS::IsPanning > 20 seg, force panning = false");
    }
    return panning || (button_down && mode == PAN && drag_start.x != kNoDrag) || inertia_active;
}

void IDC_VarnoGPS::Realizando_Panning3(const vector3D& d, bool dragging, const TTipoInvalidate* kind) {
    if (std::fabs(scale) < 1e-6) return;
    // Pixels become projected units by dividing by the scale, and y is turned round as it grows
    // downwards on the screen. At 0.5, without rotation, a drag of 10 pixels to the right moves
    // the target 20 units to the left.
    target = target - vector3D(TMatriz3Giro(rotation) * vector2D(d.x / scale, -d.y / scale), d.z / scale);
    Calcula_Ojo();
    Calcula_Matrices();
    SetPanning(dragging);
    base_image_old = true;
    Invalidate(kind);

    const auto far = [](double x) { return std::fabs(x) >= kStartsPan; };
    const vector2D drag = drag_start.x == kNoDrag ? vector2D(0, 0) : last_mouse - drag_start;
    // The whole drag counts beside this step, so a slow drag of many small steps also suspends
    // following once it has gone 6 pixels.
    if (far(d.x) || far(d.y) || far(d.z) || far(drag.x) || far(drag.y))
        DesactivaTemp_ModoDesplaza_MovingMap(1);
}

void IDC_VarnoGPS::Realizado_Panning(bool repaint) {
    panning = false;
    base_image_old = true;
    if (repaint) Invalidate(nullptr);
    const vector2D drag = drag_start.x == kNoDrag ? vector2D(0, 0) : last_mouse - drag_start;
    if (std::fabs(drag.x) >= kIsPan || std::fabs(drag.y) >= kIsPan) DesactivaTemp_ModoDesplaza_MovingMap(1);

    if (modo != VIEW_3D || !HasRelief() || !Proyeccion()) return;
    // From now on the camera looks at the ground that it shows in the middle.
    TPuntoCoord surface;
    vector3D p;
    Calcula_Matrices();
    // If no ground is found in the middle, the old target and distance stay.
    if (alt_server->GetCoordsPantallaSuperf(centre_pixel, surface) && Coord_a_Proy(surface, p)) {
        const double k = Config->_3D.Z_Proportion;
        target = p;
        // Measured from the present eye, with heights stretched by the relief's proportion. Here
        // the scale follows from the distance, the reverse of PosicionaP.
        eye_distance = float(distancia(vector3D(eye.x, eye.y, eye.z * k), vector3D(p.x, p.y, p.z * k)));
        Calcula_Escala_de_Dist_Ojo();
    }
    Calcula_Ojo();
    Calcula_Matrices();
    ActuEscala(scale);
}

void IDC_VarnoGPS::Realizando_GirosA(const vector2D& d, bool radians) {
    if (radians && modo == 0) return;
    // 300 pixels make one radian, so a drag of 150 turns by 0.5.
    const vector2D turn = radians ? d : d / 300;
    IncreAngloVista(float(turn.x));
    if (modo != 0) IncreAngloVista3Dx(float(turn.y));
    Modifica_Escala(1, nullptr);
    DesactivaTemp_ModoDesplaza_MovingMap(12);
}

void IDC_VarnoGPS::Realizando_Multitouch(float zoom, const vector2D&, const vector2D&) {
    Modifica_Escala(zoom, nullptr);
    DesactivaTemp_ModoDesplaza_MovingMap(2);
}

void IDC_VarnoGPS::DesactivaTemp_ModoDesplaza_MovingMap(int kind) {
    // Kinds are bits that add up: a pan (1) also sets the zoom's bit (2), and a turn brings 12, so
    // a pan and a turn together give 15.
    follow_suspended |= kind == 1 ? 3 : kind;
    const int seconds = Config->TiempoReal.Time_To_Recenter;
    recentre_time.TTempsUTC::Set_Ahora();
    // Each gesture starts the time again. A setting below 1 gives 100000 seconds, more than a day.
    recentre_time += seconds < 1 ? 100000 : seconds;
}

void IDC_VarnoGPS::Obten_Tamanyo_Viewport() {
    viewport = GetClientRect();
    zooms_cvar_inv(viewport.Centro(), view_center);
}

void IDC_VarnoGPS::Obten_Extension_Imagen() {
    TRect4d corners;
    // Without a known extent, or if it cannot be projected, the former image_extent stays.
    if (image_extent_coord.filled && cvar(image_extent_coord, corners)) corners.Rect_Excrito(image_extent);
}

void IDC_VarnoGPS::PaintRubberBand(const TRectIG& r, TColorIG color, int width, bool veil) {
    // The veil goes first, so that the outline is drawn over it.
    if (veil && AdvRenderizer_Enabled()) {
        SetBrush(TColoresIG::LtBlue);
        RectangleA(r, 51);
    }
    SetPen(color, width);
    Rectangle_Vacio(r);
}

// ---- Saved views ----

void IDC_VarnoGPS::Guarda_Vista(TVistaIDC& view) {
    TInterfaceGraficoCVAR::Guarda_Vista(view);
    // A view of another type gets only what the base class saves.
    auto* v = dynamic_cast<TVistaIDRudu*>(&view);
    if (!v) return;
    v->image_extent = image_extent_coord;
    v->scale = scale;
    v->eye_distance = eye_distance;
    v->heading = heading;
    v->rotation = rotation;
    v->map_angle = map_angle;
    v->modo = modo;
    v->tilt = tilt;
    v->target = target;
    // A copy, so the saved view does not depend on the projection that this one uses later.
    v->projection = Proyeccion() ? std::make_unique<TProyeccion>(*Proyeccion()) : nullptr;
    v->image_rect = image_extent;
    v->pan_offset = pan_offset;
    v->screen_offset = screen_offset;
    v->view_center = view_center;
    v->viewport = viewport;
    v->zoom_rect = zoom_rect;
}

void IDC_VarnoGPS::Restaura_Vista(TVistaIDC& view) {
    TInterfaceGraficoCVAR::Restaura_Vista(view);
    const auto* v = dynamic_cast<TVistaIDRudu*>(&view);
    if (!v) return;
    image_extent_coord = v->image_extent;
    scale = float(v->scale);
    eye_distance = float(v->eye_distance);
    heading = float(v->heading);
    rotation = float(v->rotation);
    map_angle = float(v->map_angle);
    modo = v->modo;
    tilt = v->tilt;
    target = v->target;
    // A view saved without a projection leaves the present one in place.
    if (v->projection) Set_Proyeccion(*v->projection);
    image_extent = v->image_rect;
    pan_offset = v->pan_offset;
    screen_offset = v->screen_offset;
    view_center = v->view_center;
    viewport = v->viewport;
    zoom_rect = v->zoom_rect;
}
