/*
 * Keeps the state of one gesture between a press, its moves and its release, and tells the derived
 * view what comes of it through the virtual hooks. Moves shift the picture at once, except in an
 * inertial pan: there they only note the mouse, and TimerPanningInercia measures its speed and
 * does the moving. A shift in the plane comes off pan_offset, and Actualiza_Scrolls derives the
 * bars from image_extent and viewport. Zooms read world points before the scale changes, since the
 * conversions depend on it.
 */
#include "geo/views/TZoomScrolls.h"

#include <algorithm>

#include "base/Meanwhile.h"
#include "base/Platform.h"
#include "geo/GeoHooks.h"
#include "geo/plane/TTransformacionRects.h"

namespace {
constexpr double kNoPan = -10000;
constexpr int kSmallestZoomWindow = 40;
constexpr double kFastestGlide = 2;     // pixels per millisecond
constexpr double kLongestPause = 1000;  // of the timer, in milliseconds
constexpr double kLongestStep = 300;

bool IsLargeEnough(const TRectIG& r) {
    return r.Ancho() >= kSmallestZoomWindow && r.Alto() >= kSmallestZoomWindow;
}

double Fraction(double part, double whole) { return whole > 0 ? std::clamp(part / whole, 0.0, 1.0) : 0; }
}  // namespace

void TZoomScrolls::LButtonDown(int button, const TPointIG& p, double, TModoScrolls newMode) {
    mode = newMode ? newMode : default_mode;
    inertia_active = braked = sampling = false;
    velocity = {0, 0};
    speed = 0;
    // The second finger leaves here before last_mouse is overwritten, because StartTwoFingers
    // takes that as the place of the first.
    if (button == 1) return StartTwoFingers(p);
    if (mode == PAN || mode == TURN || mode == PAN_3D) {
        last_mouse = drag_start = p.vec2D();
        move_time = sample_time = GetTickCountAdvD();
        sample_point = p;
    } else if (mode == ZOOM || mode == SELECT) {
        anchor = p;
        if (default_mode == SELECT) selection_rect = {p, p};
    }
}

bool TZoomScrolls::MouseMove(int button, const TPointIG& p, bool held, TModoScrolls newMode, bool inertial,
                             double) {
    button_down = held;
    // Comes before mode is set again, or the mode passed with a move would end the pinch halfway.
    if (mode == TWO_FINGERS) return MoveTwoFingers(button, p);
    mode = newMode ? newMode : default_mode;
    if (button == 1) {
        StartTwoFingers(p);
        return true;
    }
    if (!held) return false;

    vector2D d = p.vec2D() - last_mouse;
    switch (mode) {
        case PAN:
            if (drag_start.x == kNoPan) return false;
            last_mouse = p.vec2D();
            move_time = GetTickCountAdvD();
            // MeasureSpeed reads last_mouse and move_time at the next tick. Once braked, the
            // picture follows the mouse directly again.
            if (inertial && !braked) {  // the timer moves the view
                if (!inertia_active) StartInertia(move_time);
                return false;
            }
            MovePicture(d);
            Realizando_Panning2(d, true, nullptr);
            break;
        case TURN:
            last_mouse = p.vec2D();
            Realizando_GirosA(d, false);
            break;
        case PAN_3D:
            last_mouse = p.vec2D();
            Realizando_Panning3({0, 0, -d.y}, true, nullptr);
            break;
        case SELECT:
            selection_rect = {anchor, p};
            Realizando_Select();
            return true;
        case ZOOM:
            zoom_rect = {anchor, p};
            if (show_zoom_rect) {
                EraseRubberBand();
                PaintRubberBand(zoom_rect, TColoresIG::Black, 1, false);
            }
            Realizando_Zoom_Window(zoom_rect, IsLargeEnough(zoom_rect));
            return true;
        default:
            return false;
    }
    Actualiza_Scrolls();
    return true;
}

bool TZoomScrolls::LButtonUp(int, const TPointIG& p, int tolerance, bool inertial) {
    button_down = false;
    switch (mode) {
        case PAN: {
            vector2D start = drag_start, d = p.vec2D() - last_mouse;
            // The glide outlives the button: EndInertia reports its end, and the cleared
            // drag_start makes later moves do nothing.
            if (inertia_active && !braked) {  // the timer ends it
                drag_start.x = kNoPan;
                return false;
            }
            if (start.x == kNoPan) return false;
            if (d.norma2() > 0) {
                pan_offset = pan_offset - d;
                Actualiza_Scrolls();
            }
            // Measured from the press, and on each axis by itself: with a tolerance of 3, a
            // release 3 right and 3 down is a click, 4 right isn't.
            bool click = std::fabs(p.x - start.x) <= tolerance && std::fabs(p.y - start.y) <= tolerance;
            if (!click && inertial && !braked && speed > 0.1) {
                StartInertia(GetTickCountAdvD());
                Calcula_Deceleracion();
            } else {
                Realizado_Panning(!click);
            }
            drag_start.x = kNoPan;
            return !click;
        }
        case TWO_FINGERS:
            mode = NONE;
            Realizado_Panning(true);
            return true;
        case ZOOM: {
            EraseRubberBand();
            TRectIG r(anchor, p);
            bool zoomed = ZoomWindow(r, true, true, nullptr, true);
            Realizado_Zoom_Ventana(zoomed);
            return zoomed;
        }
        case SELECT:
            EraseRubberBand();
            selection_rect = {anchor, p};
            Realizado_Select(selection_rect, p);
            return false;
        default:
            return false;
    }
}

void TZoomScrolls::GetMouseStateNOW(bool& held, TPointIG& p, double& time) const {
    held = button_down;
    p = TPointIG(last_mouse);
    time = move_time;
}

void TZoomScrolls::StartTwoFingers(const TPointIG& p) {
    mode = TWO_FINGERS;
    touch_a = last_mouse;
    touch_b = p.vec2D();
}

// One finger moves per call, so the middle shifts by half its step. The zoom is the ratio of the
// finger distances: 100 to 150 pixels gives 1.5.
bool TZoomScrolls::MoveTwoFingers(int button, const TPointIG& p) {
    vector2D oldArm = touch_b - touch_a, oldMiddle = (touch_a + touch_b) / 2;
    (button == 1 ? touch_b : touch_a) = p.vec2D();
    vector2D arm = touch_b - touch_a, middle = (touch_a + touch_b) / 2;
    // Fingers less than a pixel apart give no usable ratio or angle. The new place is already
    // stored, so the next move starts from it.
    if (oldArm.norma() < 1) return false;
    vector2D turn(arm.Angulo() - oldArm.Angulo(), 0);
    Realizando_Multitouch(float(arm.norma() / oldArm.norma()), middle - oldMiddle, turn);
    Realizando_GirosA(turn, true);
    Actualiza_Scrolls();
    return true;
}

bool TZoomScrolls::ZoomWindow(TRectIG& r, bool demandMinimum, bool animate, const TTipoInvalidate* kind,
                              bool saveView) {
    Obten_Tamanyo_Viewport();
    if (demandMinimum && !IsLargeEnough(r)) return false;
    if (viewport.Ancho() < 1 || viewport.Alto() < 1) return false;
    // From here r has the window's aspect, so the ratio of the widths serves both directions: r
    // 200 pixels wide in an 800 pixel window gives a factor of 4.
    r.Crece_Copiando_Aspecto(viewport);
    if (r.Ancho() <= 1) return false;
    if (saveView) Empila_Vista_Previa();
    if (animate) Anima_ZoomWindow(r);
    // Read before the scale changes, since afterwards the same pixel is another world point.
    zooms_cvar_inv(r.Centro(), view_center);
    TTipoInvalidate silent{false, false, true};
    Modifica_Escala(float(viewport.Ancho()) / float(r.Ancho()), &silent);
    PosicionaP({view_center, 0}, nullptr, -1, kind);
    return true;
}

void TZoomScrolls::ZoomProp(float k, const TPointIG* p, bool saveView) {
    // Written this way, the test refuses NaN along with zero and negatives.
    if (!(k > 0)) return;
    if (saveView) Empila_Vista_Previa();
    if (!p) return Modifica_Escala(1 / k, nullptr);
    // However far the view could zoom: what was under the point comes back there.
    Obten_Tamanyo_Viewport();
    vector2D centre, before, after;
    zooms_cvar_inv(*p, before);
    TTipoInvalidate silent{false, false, true};
    Modifica_Escala(1 / k, &silent);
    zooms_cvar_inv(*p, after);
    zooms_cvar_inv(viewport.Centro(), centre);
    // Shifts the centre by what the point lost: with centre 50 and point 100, a factor of 1.25
    // leaves 90 under the pixel, so the centre becomes 60 and 100 is back there.
    view_center = centre + before - after;
    PosicionaP({view_center, 0}, nullptr, -1, nullptr);
}

void TZoomScrolls::MovePicture(const vector2D& step) {
    pan_offset = pan_offset - step;
    image_extent.Desplaza(TPointIG(step));
}

// A whole pan, begun and finished in one call. It leaves image_extent alone: callers shift it
// themselves or have Actualiza_Scrolls fill it anew.
void TZoomScrolls::Pan(const vector2D& step) {
    Realizando_Panning2(step, true, nullptr);
    Realizado_Panning(true);
    pan_offset = pan_offset - step;
}

void TZoomScrolls::Desplaza(const TPointIG& d) {
    Pan(d.vec2D());
    Actualiza_Scrolls();
}

void TZoomScrolls::Tecla_Up(double fraction) {
    Obten_Tamanyo_Viewport();
    Desplaza({0, TruncInt(viewport.Alto() * (fraction < 0 ? 0.25 : fraction))});
}

void TZoomScrolls::Tecla_Down(double fraction) {
    Obten_Tamanyo_Viewport();
    Desplaza({0, -TruncInt(viewport.Alto() * (fraction < 0 ? 0.25 : fraction))});
}

void TZoomScrolls::Tecla_Left(double fraction) {
    Obten_Tamanyo_Viewport();
    Desplaza({TruncInt(viewport.Ancho() * (fraction < 0 ? 0.25 : fraction)), 0});
}

void TZoomScrolls::Tecla_Right(double fraction) {
    Obten_Tamanyo_Viewport();
    Desplaza({-TruncInt(viewport.Ancho() * (fraction < 0 ? 0.25 : fraction)), 0});
}

void TZoomScrolls::Panning_a_Punt_Central(const TPointIG& p) {
    Obten_Tamanyo_Viewport();
    Pan(vector2D(viewport.Ancho() * 0.5, viewport.Alto() * 0.5) - p.vec2D());
    Actualiza_Scrolls();
}

void TZoomScrolls::MovidoScrollH(double position) {
    // Set while Actualiza_Scrolls moves the bars, whose answer must not pan the view again.
    if (updating_scrolls) return;
    int hidden = TruncInt(std::max(0, image_extent.Ancho() - viewport.Ancho()) * position);
    vector2D step(-double(image_extent.left) - hidden, 0);
    image_extent.Desplaza(TPointIG(step));
    Pan(step);
}

void TZoomScrolls::MovidoScrollV(double position) {
    if (updating_scrolls) return;
    // Only what doesn't fit can be scrolled: a 2000 pixel picture in a 500 pixel window hides
    // 1500, so 0.5 puts its top 750 above the window's. If it is 300 above now, the step is -450.
    int hidden = TruncInt(std::max(0, image_extent.Alto() - viewport.Alto()) * position);
    vector2D step(0, double(viewport.top) - image_extent.top - hidden);
    image_extent.Desplaza(TPointIG(step));
    Pan(step);
}

void TZoomScrolls::Actualiza_Scrolls() {
    Obten_Extension_Imagen();
    Obten_Tamanyo_Viewport();
    double width = image_extent.Ancho(), height = image_extent.Alto();
    if (height <= 0) return;
    // The reverse of MovidoScrollV: a top 750 pixels above the window, with 1500 hidden, gives
    // 0.5. A picture that fits gives 0.
    double v = Fraction(double(viewport.top) - image_extent.top, height - viewport.Alto());
    double h = Fraction(double(viewport.left) - image_extent.left, width - viewport.Ancho());
    double vPage = viewport.Alto() / height, hPage = viewport.Ancho() / std::max(width, 1e-6);
    const Meanwhile notByUser(updating_scrolls, true);
    if (scroll_callback) scroll_callback(float(h), float(hPage), float(v), float(vPage));
    ActuScrollV(v, vPage);
    ActuScrollH(h, hPage);
}

void TZoomScrolls::DisableScrolls(int which) {
    if (which & 1) ActuScrollV(0, -1);
    if (which & 2) ActuScrollH(0, -1);
}

// Uses viewport as last filled. If view_center shows at pixel 390 and the middle is 400,
// pan_offset loses 10.
void TZoomScrolls::Recalcula_Topleft() {
    vector2D screen;
    zooms_cvar(view_center, screen);
    pan_offset = pan_offset - (viewport.Centro().vec2D() - screen);
}

void TZoomScrolls::ActivaPanningInercial(int, double, const vector2D&) {
    inertia_active = true;
    Calcula_Deceleracion();
}

// step_time starts now, or the first tick would count from an older glide and could end this one
// as too long a pause.
void TZoomScrolls::StartInertia(double now) {
    step_time = now;
    inertia_active = true;
}

void TZoomScrolls::EndInertia() {
    inertia_active = false;
    velocity = {0, 0};
    speed = 0;
    Realizado_Panning(true);
}

// Caps the velocity and points decel against it. A friction of 200 gives 0.001, which stops the
// fastest glide after 2 seconds; 0 gives 0.0002 and 10 seconds. Without speed there is no
// direction to divide out.
void TZoomScrolls::Calcula_Deceleracion() {
    if (speed <= 0) return;
    vector2D direction = velocity / speed;
    if (speed > kFastestGlide) {
        velocity = direction * kFastestGlide;
        speed = kFastestGlide;
    }
    decel = direction * (-(4 * GeoHooks.Friction_Inertial_Panning + 200) * 0.000001);
}

// How fast the mouse drags the view, while the button is held and once after.
void TZoomScrolls::MeasureSpeed(double minInterval) {
    vector2D d = (TPointIG(last_mouse) - sample_point).vec2D();
    double interval = std::max(move_time - sample_time, minInterval);
    sample_point = TPointIG(last_mouse);
    sample_time = move_time;
    // Stays true until one tick after the release, so that the last stretch of the drag still
    // counts.
    sampling = button_down;
    if (interval <= 1 || d.norma2() == 0) return;
    vector2D measured = d / interval;
    double measuredSpeed = measured.norma();
    bool turned = false;
    if (speed > 0.001) {
        // The cosine of the angle between the new direction and the present one. Below 0, over 90
        // degrees, the drag turned back and the glide is off; below 0.5, over 60 degrees, the new
        // velocity counts even if slower.
        double cosine = measured * velocity / (measuredSpeed * speed);
        if (cosine < 0) {
            inertia_active = false;
            braked = true;
            return;
        }
        turned = cosine < 0.5;
    }
    if (measuredSpeed > speed || turned) {
        velocity = measured;
        speed = measuredSpeed;
        Calcula_Deceleracion();
    }
}

void TZoomScrolls::TimerPanningInercia(double now, double minInterval) {
    if (!inertia_active) return;
    if (button_down || sampling) MeasureSpeed(minInterval);
    double elapsed = now - step_time;
    if (braked || elapsed < 1) return;
    if (elapsed > kLongestPause) return EndInertia();
    // After a pause of 500 ms the view moves as for 300 and the rest is lost, so a late tick makes
    // no big jump.
    elapsed = std::min(elapsed, kLongestStep);

    vector2D before = velocity;
    velocity = velocity + decel * elapsed;
    speed = velocity.norma();
    if (before * velocity < 0.00001) return EndInertia();  // stands still, or would turn back
    vector2D step = velocity * elapsed;
    MovePicture(step);
    TTipoInvalidate silent{false, false, true};
    Realizando_Panning2(step, false, &silent);
    Actualiza_Scrolls();
    step_time = now;
}

// The smaller scale fits both sides: a 1000 by 1000 picture in a 200 by 100 box has 0.2 and 0.1,
// so fitted becomes 100 by 100. If the picture or the box is empty, fitted is the box and view
// isn't set.
void TZoomScrolls::Calcula_Rect_Minatura(const TRectIG& box, TRectIG& fitted, TRectIG& view,
                                         const TRectIG&) const {
    fitted = box;
    double width = image_extent.Ancho(), height = image_extent.Alto();
    if (width <= 0 || height <= 0 || box.Ancho() <= 0 || box.Alto() <= 0) return;
    double kx = box.Ancho() / width, ky = box.Alto() / height;
    if (kx > ky)
        fitted.right = TruncInt(box.left + width * ky);
    else
        fitted.bottom = TruncInt(box.top + height * kx);
    view = TTransformacionRects(image_extent, fitted).Trans(viewport);
}

// The thick band with its veil marks a rectangle large enough to zoom to, by the same test as in
// ZoomWindow.
void TZoomScrolls::Pinta_Elementos_ZoomScrooll(TColorIG color) {
    if (!button_down || default_mode != ZOOM) return;
    bool large = IsLargeEnough(zoom_rect);
    PaintRubberBand(zoom_rect, color, large ? 2 : 1, large);
}
