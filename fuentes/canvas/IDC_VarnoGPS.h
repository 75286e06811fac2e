#pragma once
#include "base/TTemps.h"
#include "canvas/IDCcoord.h"
#include "geo/views/TZoomScrolls.h"

// A saved view of the map, to come back to.
struct TVistaIDRudu : TVistaIDC {
    TRectCoord image_extent;
    double scale = 0, eye_distance = 0, heading = 0, rotation = 0, map_angle = 0;
    int modo = 0;
    float tilt = 0;
    vector3D target;
    std::unique_ptr<TProyeccion> projection;
    TRectIG image_rect;
    vector2D pan_offset, screen_offset, view_center;
    TRectIG viewport, zoom_rect;
};

// The drawing context of a map view, and its camera.
//
// The camera looks at `target`, which appears at the centre pixel, from a distance that the scale gives.
// Heading, tilt and roll are radians; a heading h shows the bearing -h upwards. Every change brings the
// matrices up to date and asks for a repaint (Invalidate), unless its kind says `quietly`.
class IDC_VarnoGPS : public IDCcoord, public TZoomScrolls {
public:
    IDC_VarnoGPS();

    double Escala() const override { return scale; }
    double Rumbo() const override { return heading; }
    double AnguloX() const override { return tilt; }
    TRectIG GetClientRect() const { return fixed_client ? fixed_client_rect : IDC::GetClientRect(); }
    TRectIG GetClientRectV() const override { return GetClientRect(); }
    bool Is_Zoom_In_Enabled() const { return !zoom_in_blocked; }
    bool Is_Zoom_Out_Enabled() const { return !zoom_out_blocked; }
    bool Get_Centro_y_Escala(TPuntoCoord& centre, float& scale) const;
    bool EvTimer_IsOn() const { return zoom_direction || gliding; }
    bool IsPanning() override;

    // ---- Camera (IDC_VarnoGPSCamera.cpp) ----

    void SetRumboVista(float angle);
    void IncreAngloVista(float angle) { SetRumboVista(heading + angle); }
    void IncreAngloVista3Dx(float angle);  // the tilt
    void Revisa_Topes_angulo_X() { IncreAngloVista3Dx(0); }
    void IncreAngloVista3Dz(float angle) { roll += angle; }
    void SetCenterPixel(const TPointIG& p) { centre_pixel = p; }
    virtual void ActuEscala(double scale) { reported_scale = scale; }  // the scale has changed
    void SetPanning(bool on);

    void Modifica_Escala(float factor, const TTipoInvalidate* kind) override;
    void Calcula_Dist_Ojo();
    void Calcula_Ojo();
    void Calcula_Escala_de_Dist_Ojo();
    // In perspective: `ground` stays where it appears, and the eye goes towards it or away.
    void ZoomAbout(vector3D ground, float factor, const TTipoInvalidate* kind);
    virtual void CalculaWH_Window() {}
    bool Calcula_Matrices();  // false: the window has no area; the former ones stay
    bool Calcula_Matrices_new_3D();
    void Calcula_Params_EscalaVariable();

    // ---- Positioning. A scale that isn't positive stays as it is ----

    void PosicionaP(const vector3D& p, const TPointIG* pixel, float scale,
                    const TTipoInvalidate* kind) override;  // pixel null: the middle
    void Posiciona(const TPuntoCoord& p, const TPointIG& pixel, float scale, const TTipoInvalidate* kind);
    virtual void Posiciona_Centro_y_Escala(const TPuntoCoord& p, float scale);
    void Set_Rect_Vista(const TRectCoord& r, bool margin);
    void Posiciona_Coord_Visible(const TPuntoCoord& p);  // only when it isn't in sight
    // `flags`: 1 the point glides to the pixel, 2 the scale changes bit by bit.
    void Posiciona_Anim(const TPuntoCoord& p, TPointIG pixel, float scale, const TTipoInvalidate* kind,
                        int flags);
    bool EvTimer_Posiciona_Anim();  // one step; true: there was one to be made

    // ---- Gestures ----

    void Realizando_Panning3(const vector3D& d, bool dragging, const TTipoInvalidate* kind) override;
    void Realizado_Panning(bool repaint) override;
    void Realizando_GirosA(const vector2D& d, bool radians) override;
    void Realizando_Multitouch(float zoom, const vector2D& move, const vector2D& turn) override;
    // The moving map lets the user have his way for a while: 1 pan, 2 zoom, 3 both, 4 heading, 8 tilt and
    // roll, 12 turned with the mouse.
    void DesactivaTemp_ModoDesplaza_MovingMap(int kind);
    void Obten_Tamanyo_Viewport() override;
    void Obten_Extension_Imagen() override;
    void zooms_cvar_inv(const TPointIG& pixel, vector2D& out) override { PixelToGround(pixel.vec2D(), out); }
    void zooms_cvar(const vector2D& p, TPointIG& out) override { cvar_matrix(p, out); }
    void zooms_cvar(const vector2D& p, vector2D& out) override { cvar_matrix(p, out); }
    void PaintRubberBand(const TRectIG& r, TColorIG color, int width, bool veil) override;
    void EraseRubberBand() override { Borra_Over1(); }

    // ---- 3D ----

    void Set_Vista_3D(int mode, const TPuntoCoord& eye, const TPuntoCoord& target, float heading, float tilt);
    void Cancela_Vista_3D(bool flat);  // else tilted
    void Pinta_Horizonte_3Dm();
    double Calcula_DZ(float distance) const { return Cancula_ZpGl(distance + 1) - Cancula_ZpGl(distance); }
    double Cancula_ZpGl(float distance) const;  // the depth that OpenGL gives it

    // Between these two, what is drawn with OpenGL is given in projected metres.
    bool Activa_Matrix4x4_OpenGL(float depth_offset, bool fog) override;
    void Desactiva_Matrix4x4_OpenGL() override;
    void Set_Z_Level_OpenGL(int level, int) override { Activa_Matrix4x4_OpenGL(level * -0.03f, true); }
    bool Empila_Transformacion(const TMatriz3& t, bool first, bool compose, float z) override;
    void Desempila_Transformacion() override;

    void Guarda_Vista(TVistaIDC& view) override;
    void Restaura_Vista(TVistaIDC& view) override;

    int follow_suspended = 0;  // what DesactivaTemp_ModoDesplaza_MovingMap was told
    TTempsUTC recentre_time;   // when the moving map may follow again
    float map_angle = 0;       // of the map's picture against the projection
    float roll = 0;
    vector2D screen_offset{0, 0};
    float minimum_eye_distance = 10;
    bool base_image_old = true;  // what is kept of the last painting no longer holds
    bool zoom_limits = true;
    TRectCoord image_extent_coord;  // what the scroll bars offer
    bool fixed_client = false;      // `fixed_client_rect` stands for the window
    TRectIG fixed_client_rect;
    double reported_scale = 1;
    int horizon = -100;  // its screen row and 10 more; -100: none in sight
    vector3D horizon_point;

protected:
    float scale = 1, heading = 0, rotation = 0, tilt = 0;  // rotation: the heading less the map's angle
    TPointIG centre_pixel;

private:
    bool HasRelief() const;
    void ComputeHorizon();
    vector3D FromTargetToEye() const;

    bool zoom_out_blocked = false, zoom_in_blocked = false;
    float farthest = 0;  // the scale at which it was put last
    bool panning = false;
    int panning_start = 0;
    bool matrices_pushed = false;
    float depth_offset = 0;

    // The animations of Posiciona_Anim, in milliseconds and pixels.
    bool gliding = false;
    int glide_start = 0, glide_last = 0;
    vector2D glide_velocity, glide_pixel;
    TPointIG glide_end;
    int zoom_direction = 0, zoom_last = 0;
    float zoom_end = 0, zoom_now = 0;
};
