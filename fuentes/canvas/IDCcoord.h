#pragma once
#include <memory>

#include "drawing/IDCvar.h"
#include "geo/plane/TRectIGd.h"
#include "geo/positions/TRectCoord.h"
#include "geo/positions/TRectCoordf.h"
#include "geo/projections/TProyeccion.h"
#include "geo/views/TTipoInvalidate.h"

class TAltServer;

// A drawing context that knows where places on earth lie on the screen. All that a map view shows is painted
// through one.
//
// Points go from geographic (TPuntoCoord) through projected (metres of the view's projection: x east, y
// north, z altitude) to pixels, and back to the ground, which is the plane z = 0. Conversions answer false
// without a result, and then leave a pixel far outside the screen or an empty point. Scales are pixels per
// metre. `modo` 0 is the flat map, 1 the same tilted, 2 the 3D view. Main thread only.
class IDCcoord : public IDCvar {
public:
    IDCcoord();
    ~IDCcoord() override;

    // ---- Projection ----

    const TProyeccion* Proyeccion() const;  // null: none. Always in metres
    int hProyeccion() const;                // its number (TProyeccion::GetHandle), 0: none
    // Takes a copy. The former one stays alive for the next ten changes: who paints may still hold it.
    void Set_Proyeccion(const TProyeccion& p);
    void CondenaProeccion(std::unique_ptr<TProyeccion> p);
    void Proyeccion_NULL();

    // ---- Points and rectangles ----

    bool Coord_a_Proy(const TPuntoCoord& p, vector3D& out) const;
    bool cvar(const TPuntoCoord& p, vector2D& out, bool = false) const;
    bool cvar(const TPuntoCoord& p, TPointIG& out, bool = false) const;  // written only on success
    bool cvar(const TPuntoCoordE& p, vector2D& out) const;
    bool cvar(const TPuntoGrados& p, TPointIG& out) const;
    bool cvarw(const TPuntoCoord& p, vector3D& out) const;  // not yet divided: (x, y, w)
    bool cvar2(const vector2D& projected, TPointIG& out) const;

    bool cvar_inv(const vector2D& pixel, TPuntoCoord& out) const;
    bool cvar_inv(const TPointIG& pixel, TPuntoCoord& out) const { return cvar_inv(pixel.vec2D(), out); }
    bool cvar_inv(const vector2D& pixel, TPuntoCoordE& out) const;
    bool cvar_inv_superf(const TPointIG& pixel, TPuntoCoord& out) const;  // on the hills of a 3D view
    bool PixelToGround(const vector2D& pixel, vector2D& ground) const;    // projected metres

    bool cvar_inv(const TRectIG& pixels, TRectCoord& out) const;
    bool cvar(const TRectCoord& r, TRectIG& out) const;
    bool cvar(const TRectCoord& r, TRect4d& out) const;  // NW, NE, SE, SW
    bool cvar(const TRectCoord& r, TRectIGd& out) const;
    bool Rect_Visible(const TRectCoord& r) const;

    TPuntoCoord GetCoordEye() const { return A_Coord(eye); }
    TPuntoCoord GetCoordCenter() const { return A_Coord(target); }

    // ---- Scales ----

    double EscalaMpix() const;  // metres per pixel, 0 when there is no scale
    double EscalaPuntY(int row) const override;
    int EscalaPuntY16(int row) const override;  // with GetCoefPuntY16() fractional bits
    int64_t EscalaPuntY16_64(int row) const override;
    int GetCoefPuntY16() const override { return scale_shift; }
    double EscalaPunt(const TPuntoCoord& p) const;                // -1: not on the screen
    int EscalaPuntYi8(int row) const;                             // metres per pixel, in 256ths
    double EscalaPunt3Di(int x, int y, int z, int row) override;  // at a projected point
    int EscalaPunt3Dii_mpix(int x, int y, int z, int row, int& shift) override;
    double DistOjo_to_Pixelsmetro(double distance) const;
    double Pixelsmetro_to_DistOjo(double scale) const;
    static int FieldOfView();  // from top to bottom, whole degrees
    // The scale that suits the speed in m/s; -1: it isn't to change. The distances belong to modes 2, 3 and 4
    // of the setting, `fixed` to mode 6. `limited`: it was chosen by distance.
    double GetPixelsMetro_AutoZoom(float speed, bool& limited, float distance3, float distance2,
                                   float distance4, float fixed) const;

    // ---- What the screen shows of the ground ----

    // These fill the members below; false: no ground in sight, or no projection.
    bool CalculaZonaRect0();
    bool CalculaZonaRectA(int far_height, int near_height);  // with the heights of the terrain
    void CalculaZonaRectProfundidades(double height);

    // ---- Painting ----

    void PintaSenyal3D(const vector3D& position, TDibIG& picture, int flags);  // only with OpenGL
    // Centred on the point; answers the width. `limit`: at most 32 x 32.
    int Pinta_Icono_2D(const TPointIG& centre, const TDibIGyMask& icon, bool limit, int minimum = -1);

    bool IsOpenGLRequired() override;
    virtual double AnguloX() const { return 0; }  // the tilt, 0 looking straight down
    virtual void Invalidate(const TTipoInvalidate*) {}
    virtual void InvalidateAll(const TTipoInvalidate*) {}

    // While a map is being calibrated, Proyeccion() and hProyeccion() answer latitude and longitude.
    bool calibrating = false;
    TAltServer* alt_server = nullptr;  // of the 3D view; not owned

    vector3D eye, target{0, 0, 0};  // the camera, and the point that it looks at
    float ground_under_eye = 0;     // metres
    float eye_distance = 300;       // from the target
    float far_distance = 1000, near_distance = 1;
    TColorIG fog_color;

    // Top left, top right, bottom right, bottom left; `limited`: only as far as one sees.
    TRect4d visible_zone, limited_zone;
    TRectIGd visible_box, limited_box;
    TRectCoordf visible_rect, limited_rect;
    vector2D bottom_centre;   // below the middle of the bottom edge
    vector3D bottom_centre3;  // ... at its height
    int far_zone_height = 0, near_zone_height = 0;

    // What lies under a vector map, for its painter; the set of open maps tells.
    enum Underlay : int { UNDERLAY_Rasters = 1, UNDERLAY_Elevations = 2 };
    static constexpr int kVectorsOverRasters = 2;
    int underlay = 0;
    int underlay_mode = 0;  // 0, or kVectorsOverRasters

    bool anti_aliasing = false;
    bool miniature = false;   // an overview is being painted
    int last_transition = 0;  // tick count of the last move by the camera itself

protected:
    double ScreenHeight() const { return GetClientRectV().Alto(); }

    // The scale at screen row y is scale_row0 + y * scale_slope; also as whole numbers.
    float scale_row0 = 0, scale_slope = 0;
    int scale_row0_i = 0, scale_slope_i = 0, scale_shift = 16;
    float focal_length = 0;  // pixels, negative
    std::unique_ptr<TProyeccion> projection;

private:
    TPuntoCoord A_Coord(const vector3D& p) const;
    void A_Rect(const TRectIGd& box, TRectCoordf& out) const;

    VectorP<TProyeccion> condemned_{10, 10};
};
