#pragma once
#include <functional>

#include "geo/colours/TColorIG.h"
#include "geo/math/Vector3D.h"
#include "geo/plane/TRectIG.h"
#include "geo/views/TTipoInvalidate.h"

// Turns mouse, fingers, keys and scroll bars into zooming, panning, rotating and selecting.
//
// A view derives from it, tells where its picture and its window lie, and gets the pans, zooms and
// turns through virtual operations. Pixels everywhere; times are milliseconds of GetTickCountAdvD().
// Main thread only.
class TZoomScrolls {
public:
    using TModoScrolls = int;  // what the mouse does
    enum : int { NONE = 0, ZOOM = 1, PAN = 2, SELECT = 3, TURN = 5, PAN_3D = 6, TWO_FINGERS = 7 };

    virtual ~TZoomScrolls() = default;

    // Of a gesture. button 1 is a second finger. A mode of 0 means default_mode. With inertial, the
    // animation timer moves the view, and it glides on after a fast drag.
    void LButtonDown(int button, const TPointIG& p, double time, TModoScrolls mode);
    // True when the view changed.
    bool MouseMove(int button, const TPointIG& p, bool held, TModoScrolls mode, bool inertial,
                   double time = 0);
    // A drag that stayed within the tolerance is a click. False for a click, a selection, and a glide
    // that goes on; else whether the view panned or zoomed.
    bool LButtonUp(int button, const TPointIG& p, int tolerance, bool inertial);
    void GetMouseStateNOW(bool& held, TPointIG& p, double& time) const;

    void ActivaPanningInercial(int, double, const vector2D&);  // starts or goes on gliding at velocity
    void TimerPanningInercia(double now, double minInterval);  // one step of the glide

    // Zooms until r fills the window; r grows to the window's aspect. False when r is too small.
    bool ZoomWindow(TRectIG& r, bool demandMinimum, bool animate, const TTipoInvalidate* kind, bool saveView);
    // k below 1 zooms in. The point stays where it is; null is the middle.
    void ZoomProp(float k, const TPointIG* p, bool saveView);
    void ZoomDins(const TPointIG* p) { ZoomProp(0.8f, p, true); }
    void ZoomFora(const TPointIG* p) { ZoomProp(1.25f, p, true); }

    void Desplaza(const TPointIG& d);
    // By a fraction of the window; a quarter when negative.
    void Tecla_Up(double fraction);
    void Tecla_Down(double fraction);
    void Tecla_Left(double fraction);
    void Tecla_Right(double fraction);
    void Panning_a_Punt_Central(const TPointIG& p);  // brings p to the middle

    void MovidoScrollH(double position);  // a scroll bar was moved: 0 to 1
    void MovidoScrollV(double position);
    void Actualiza_Scrolls();
    void DisableScrolls(int which);  // 1 the vertical bar, 2 the horizontal one
    void Recalcula_Topleft();

    // Fits the whole picture into a thumbnail box; view is the part of it that the window shows.
    void Calcula_Rect_Minatura(const TRectIG& box, TRectIG& fitted, TRectIG& view, const TRectIG&) const;
    void Pinta_Elementos_ZoomScrooll(TColorIG color);  // the rubber band of a zoom window

    // What the view answers or gets to know. A kind of invalidation may be null.
    virtual void Empila_Vista_Previa() {}
    virtual void Realizando_Zoom_Window(const TRectIG&, bool /*large enough*/) {}
    virtual void Realizado_Zoom_Ventana(bool /*zoomed*/) {}
    virtual void Realizando_Panning2(const vector2D& d, bool dragging, const TTipoInvalidate* kind) {
        Realizando_Panning3({d, 0}, dragging, kind);
    }
    virtual void Realizando_Panning3(const vector3D&, bool /*dragging*/, const TTipoInvalidate*) {}
    virtual void Realizando_GirosA(const vector2D&, bool /*radians, else pixels*/) {}
    virtual void Realizado_Panning(bool /*moved*/) {}
    virtual void Realizando_Multitouch(float /*zoom*/, const vector2D& /*move*/, const vector2D& /*turn*/) {}
    virtual void Obten_Tamanyo_Viewport() {}  // fills viewport
    virtual void Obten_Extension_Imagen() {}  // fills image_extent
    virtual void Realizando_Select() {}
    virtual void Realizado_Select(const TRectIG&, const TPointIG&) {}
    virtual void Modifica_Escala(float /*factor*/, const TTipoInvalidate*) {}
    // Position 0 to 1 and visible fraction of a scroll bar; a fraction of -1 disables it.
    virtual void ActuScrollV(double, double) {}
    virtual void ActuScrollH(double, double) {}
    virtual void zooms_cvar_inv(const TPointIG&, vector2D&) = 0;  // screen to world
    virtual void zooms_cvar(const vector2D&, TPointIG&) = 0;      // world to screen
    virtual void zooms_cvar(const vector2D&, vector2D&) = 0;
    virtual void Anima_ZoomWindow(const TRectIG&) {}
    virtual void PosicionaP(const vector3D&, const TPointIG*, float /*scale*/, const TTipoInvalidate*) {}
    // Draw a rubber band over the picture, with a light blue veil (alpha 51) inside where the context
    // can, and take it away (IDC::Borra_Over1).
    virtual void PaintRubberBand(const TRectIG&, TColorIG, int /*width*/, bool /*veil*/) = 0;
    virtual void EraseRubberBand() = 0;

    TRectIG image_extent;  // where the whole picture lies
    TRectIG viewport;      // the part of the window that shows it
    vector2D view_center{0, 0};
    TRectIG selection_rect, zoom_rect;
    vector2D pan_offset{0, 0};  // less each pan
    TModoScrolls default_mode = NONE, mode = NONE;
    bool show_zoom_rect = false;
    bool button_down = false;
    bool inertia_active = false;
    vector2D drag_start{-10000, -1};  // x -10000: no pan in progress
    vector2D last_mouse;
    // Told of every change of the bars: horizontal position and fraction, vertical ones.
    std::function<void(float, float, float, float)> scroll_callback;

private:
    void StartTwoFingers(const TPointIG& p);
    bool MoveTwoFingers(int button, const TPointIG& p);
    void StartInertia(double now);
    void EndInertia();
    void MeasureSpeed(double minInterval);
    void Calcula_Deceleracion();
    void Pan(const vector2D& step);
    void MovePicture(const vector2D& step);

    vector2D touch_a, touch_b;  // the two fingers
    TPointIG anchor;            // where a zoom window or a selection began
    bool updating_scrolls = false;

    vector2D velocity{0, 0}, decel{0, 0};  // pixels per millisecond, and per square of it
    double speed = 0;
    double step_time = 0, move_time = 0;
    bool braked = false;  // the user turned the drag round: no glide until the next one
    TPointIG sample_point;
    double sample_time = 0;
    bool sampling = false;
};
