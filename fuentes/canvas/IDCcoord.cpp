/*
 * Converts between geographic coordinates, projected metres and pixels, and works out from this
 * the scale at a row or point and the stretch of ground in view. Going to the screen, a point
 * passes through the projection and then the matrix; coming back, PixelToGround meets the plane at
 * height 0 before the projection is undone. The matrices and row scales must have been computed by
 * the camera beforehand. In return, the visible zone found here gives the near and far distances
 * for the camera's next 3D projection.
 */
#include "canvas/IDCcoord.h"

#include "canvas/TAltServer.h"
#include "canvas/ViewModes.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "geo/plane/Segments.h"
#include "settings/TConfig.h"

namespace {

constexpr double kOffScreen = -10000;

// Latitude and longitude in metres.
const TProyeccion& CalibrationProjection() {
    // Built at the first call and kept until the program ends, so the pointer that Proyeccion
    // hands out stays valid.
    static const auto kP = [] {
        TProyeccion latlon;
        latlon.Set_Proyeccion(PROY_LatLon);
        latlon.SetUnidadMetros(true);
        return latlon;
    }();
    return kP;
}

}  // namespace

IDCcoord::IDCcoord() = default;
IDCcoord::~IDCcoord() = default;

// ---- Projection ----

const TProyeccion* IDCcoord::Proyeccion() const {
    if (calibrating) return &CalibrationProjection();
    return projection && !projection->Es_NULL() ? projection.get() : nullptr;
}

int IDCcoord::hProyeccion() const {
    const TProyeccion* p = Proyeccion();
    return p ? p->GetHandle() : 0;
}

void IDCcoord::Set_Proyeccion(const TProyeccion& p) {
    auto copy = std::make_unique<TProyeccion>(p);
    copy->SetUnidadMetros(true);
    copy->UseMetresForAltitudes();  // whatever the map's file has
    // Compared after the units are set, as the stored projection had the same treatment. An equal
    // one leaves the old object in place, and pointers to it remain good.
    if (projection && *projection == *copy) return;
    CondenaProeccion(std::move(projection));
    projection = std::move(copy);
}

// A replaced projection is kept for a while, for those who still hold its pointer. The list has
// room for ten: the tenth replacement after its own pushes it out.
void IDCcoord::CondenaProeccion(std::unique_ptr<TProyeccion> p) {
    if (!p) return;
    if (condemned_.Numero() > 9) condemned_.Elimina(0);
    condemned_.Anyade(p.release());
}

// Destroys the projection at once, without passing through condemned_, so pointers got from
// Proyeccion end here.
void IDCcoord::Proyeccion_NULL() { projection = nullptr; }

// ---- Points ----

// What has no altitude lies on the plain.
bool IDCcoord::Coord_a_Proy(const TPuntoCoord& p, vector3D& out) const {
    constexpr float kNoAltitude = -9000;
    // An unfilled point fails before it reaches the projection. After a false result `out` has no
    // meaning.
    if (!projection || !p.Rellenado() || !projection->Coords_a_Proyeccion(p, out, -1)) return false;
    if (p.alt <= kNoAltitude) out.z = 0;
    return true;
}

bool IDCcoord::cvar(const TPuntoCoord& p, vector2D& out, bool) const {
    vector3D v;
    if (Coord_a_Proy(p, v) && cvar_matrix(v, out)) return true;
    out = {kOffScreen, kOffScreen};
    return false;
}

bool IDCcoord::cvar(const TPuntoCoord& p, TPointIG& out, bool) const {
    vector2D pixel;
    // On failure `out` keeps its former value, whereas the vector2D form writes the off-screen
    // position.
    if (!cvar(p, pixel)) return false;
    out = TPointIG(pixel);
    return true;
}

bool IDCcoord::cvar(const TPuntoCoordE& p, vector2D& out) const {
    vector3D v;
    if (projection && projection->Coords_a_Proyeccion(p, v, -1) && cvar_matrix(v, out)) return true;
    out = {kOffScreen, kOffScreen};
    return false;
}

bool IDCcoord::cvar(const TPuntoGrados& p, TPointIG& out) const { return cvar(TPuntoCoord(p), out); }

bool IDCcoord::cvarw(const TPuntoCoord& p, vector3D& out) const {
    vector3D v;
    if (Coord_a_Proy(p, v) && cvarw_matrix(v, out)) return true;
    out = {kOffScreen, kOffScreen, 1};
    return false;
}

bool IDCcoord::cvar2(const vector2D& projected, TPointIG& out) const {
    if (projection) return cvar_matrix(vector3D(projected, -1), out);
    out = {int(kOffScreen), int(kOffScreen)};
    return false;
}

bool IDCcoord::PixelToGround(const vector2D& pixel, vector2D& ground) const {
    if (modo3D) {  // the line of sight also meets the ground behind the viewer
        vector2D p;
        // The point found is projected again: w is positive ahead of the eye and negative behind
        // it. Writing the test as a negated comparison also rejects a NaN.
        if (!cvar_inv_matrix(pixel, p) || !((world_to_screen4 * vector4D{p.x, p.y, 0, 1}).w > 0))
            return false;
        ground = p;
        return true;
    }
    const vector3D p = screen_to_world * vector3D(pixel.x, pixel.y, 1);
    // The third component is the inverse of the point's w. It falls to 0 at the horizon and is
    // negative above it, so the sky gives false. A result of (50, 20, 0.5) is the ground point
    // (100, 40).
    if (!(p.z > 0)) return false;
    ground = {p.x / p.z, p.y / p.z};
    return true;
}

bool IDCcoord::cvar_inv(const vector2D& pixel, TPuntoCoord& out) const {
    vector2D ground;
    if (projection && PixelToGround(pixel, ground) && projection->Proyeccion_a_Coords(ground, out, -1) &&
        out.Verifica_NoAberrante())
        return true;
    out = TPuntoCoord();
    return false;
}

bool IDCcoord::cvar_inv(const vector2D& pixel, TPuntoCoordE& out) const {
    vector2D ground;
    if (projection && PixelToGround(pixel, ground) &&
        projection->Proyeccion_a_Coords(vector3D(ground, 0), out, -1))
        return true;
    out.Vacia();
    return false;
}

bool IDCcoord::cvar_inv_superf(const TPointIG& pixel, TPuntoCoord& out) const {
    // With an altitude server the pixel is matched against the relief; otherwise against the plane
    // at height 0.
    return alt_server ? alt_server->GetCoordsPantallaSuperf(pixel, out) : cvar_inv(pixel, out);
}

TPuntoCoord IDCcoord::A_Coord(const vector3D& p) const {
    TPuntoCoord c;
    if (!projection || !projection->Proyeccion_a_Coords(p, c, -1)) return {};
    return c;
}

// ---- Rectangles ----

bool IDCcoord::cvar_inv(const TRectIG& pixels, TRectCoord& out) const {
    TPuntoCoord a, b;
    out.Vacia();
    cvar_inv(TPointIG(pixels.left, pixels.top), a);
    cvar_inv(TPointIG(pixels.right, pixels.bottom), b);
    // A corner in the sky has come back empty and is left out. With one good corner the rectangle
    // is that single point and still counts as filled.
    if (a.Rellenado()) out.Incrementa(a);
    if (b.Rellenado()) out.Incrementa(b);
    return out.filled;
}

bool IDCcoord::cvar(const TRectCoord& r, TRectIG& out) const {
    if (!r.filled) return false;
    vector2D a, b;
    cvar(r.ExtremoSW(), a);
    cvar(r.ExtremoNE(), b);
    out = {TPointIG(a), TPointIG(b)};
    // True even when a corner couldn't be converted; that corner then lies at kOffScreen. The
    // TRectIGd form reports it.
    return true;
}

bool IDCcoord::cvar(const TRectCoord& r, TRect4d& out) const {
    const TPuntoCoord corners[] = {r.ExtremoNW(), r.ExtremoNE(), r.ExtremoSE(), r.ExtremoSW()};
    bool all = true;
    for (int i = 0; i < 4; i++) all &= cvar(corners[i], out.corner[i]);
    return all;
}

bool IDCcoord::cvar(const TRectCoord& r, TRectIGd& out) const {
    vector2D a, b;
    // The single & makes both conversions run. With && a failure of the first would leave `b`
    // unset.
    const bool both = cvar(r.ExtremoSW(), a) & cvar(r.ExtremoNE(), b);
    out = {a, b};
    return both;
}

bool IDCcoord::Rect_Visible(const TRectCoord& r) const {
    if (!r.filled) return false;
    if (InOpenGL()) return true;
    const TPuntoCoord corners[] = {r.ExtremoNW(), r.ExtremoNE(), r.ExtremoSE(), r.ExtremoSW()};
    vector2D p[4];
    int in_front = 0;
    for (int i = 0; i < 4; i++) in_front += cvar(corners[i], p[i]);
    // In a tilted view one convertible corner is enough. In a flat one the rectangle is out of
    // sight when its four corners lie beyond the same edge, so one that spans the window with its
    // corners outside still counts as visible.
    if (modo != 0) return in_front > 0;
    const TRectIG client = GetClientRectV();
    const auto all = [&](auto beyond) { return std::all_of(p, p + 4, beyond); };
    return !all([&](const vector2D& v) { return v.x >= client.right; }) &&
           !all([&](const vector2D& v) { return v.x <= client.left; }) &&
           !all([&](const vector2D& v) { return v.y <= client.top; }) &&
           !all([&](const vector2D& v) { return v.y >= client.bottom; });
}

// ---- Scales ----

double IDCcoord::EscalaMpix() const { return Escala() > 0 ? 1 / Escala() : 0; }

double IDCcoord::EscalaPuntY(int row) const {
    // Above the horizon the straight line falls to zero and below, hence the floor. With 0.1 at
    // row 0 and a slope of 0.001, row 300 gives 0.4.
    if (modo != 0) return std::max(double(scale_row0) + double(row) * scale_slope, 1e-5);
    return scale_row0 > 1e-4 ? double(scale_row0) : Escala();
}

int64_t IDCcoord::EscalaPuntY16_64(int row) const {
    // The product needs 64 bits: a slope of 0.5 with 20 fraction bits is 524288, and at row 4096
    // it reaches 2^31.
    if (modo != 0) return std::max<int64_t>(int64_t{row} * scale_slope_i + scale_row0_i, 1);
    return scale_row0_i >= 2 ? scale_row0_i : TruncInt64(Escala() * 65536);
}

int IDCcoord::EscalaPuntY16(int row) const { return SaturateInt(EscalaPuntY16_64(row)); }

double IDCcoord::EscalaPunt(const TPuntoCoord& p) const {
    if (modo == 0) return Escala();
    vector2D pixel;
    return cvar(p, pixel) ? scale_row0 + pixel.y * scale_slope : -1;
}

int IDCcoord::EscalaPuntYi8(int row) const {
    const double s = modo == 0 ? Escala() : EscalaPuntY(row);
    // Metres per pixel with 8 fraction bits: a scale of 0.5 gives 512, that is 2 m.
    return s < 1e-5 ? 0 : TruncInt(256 / s);
}

double IDCcoord::EscalaPunt3Di(int x, int y, int z, int row) {
    if (modo != VIEW_3D) return EscalaPuntY(row);
    // The third row of the model view matrix gives the depth, negative ahead of the eye, with the
    // pushed transformations included. A focal length of -520 and a depth of -1000 give 0.52; a
    // depth of -100 would give 5.2 and is cut to 3. Points behind get 1e-6.
    const double depth = model4.fila(2) * vector4D{double(x), double(y), double(z), 1};
    if (std::fabs(depth) < 1e-7) return 1e-6;
    const double s = focal_length / depth;
    return s < 0 ? 1e-6 : std::min(s, 3.0);
}

int IDCcoord::EscalaPunt3Dii_mpix(int x, int y, int z, int row, int& shift) {
    shift = 8;
    return modo == VIEW_3D ? TruncInt(256 / EscalaPunt3Di(x, y, z, row)) : EscalaPuntYi8(row);
}

int IDCcoord::FieldOfView() { return TruncInt(Config->_3D.Fov_Perspective_Angle); }

double IDCcoord::DistOjo_to_Pixelsmetro(double distance) const {
    const double half = std::tan(FieldOfView() * M_PI / 360) * distance;
    // Half the screen's height shows tan(half the angle) times the distance. With 1000 rows, 60
    // degrees and 1000 m, that is 500 pixels for 577 m, or 0.87 pixels per metre.
    return half > 1e-6 ? ScreenHeight() / 2 / half : 0;
}

double IDCcoord::Pixelsmetro_to_DistOjo(double scale) const {
    // The scale must be positive; Calcula_Dist_Ojo turns back before calling with less than 1e-8.
    return ScreenHeight() / 2 / scale / std::tan(FieldOfView() * M_PI / 360);
}

double IDCcoord::GetPixelsMetro_AutoZoom(float speed, bool& limited, float distance3, float distance2,
                                         float distance4, float fixed) const {
    const auto& live = Config->TiempoReal;
    enum { Off = 0, ByDistance2 = 2, ByDistance3 = 3, ByDistance4 = 4, UsersScale = 5, FixedScale = 6 };
    const int mode = live.Autozoom_MovingMap;
    limited = false;
    if (mode == UsersScale) return live.Autozoom_Scale_User.Inverse();
    if (mode == FixedScale) return fixed;
    // -1 tells the caller that there is no automatic scale.
    if (mode == Off || speed <= -0.5) return -1;

    const float distance = mode == ByDistance2   ? distance2
                           : mode == ByDistance3 ? distance3
                           : mode == ByDistance4 ? distance4
                                                 : 0;
    const int near = live.Flight_Mode_Distance2;
    double mpix;
    if (mode >= ByDistance2 && mode <= ByDistance4 && distance > near) {  // it fits into half of the window
        int side = std::min<int>(Config->Windows.UIWindowsWidth, Config->Windows.UIWindowsHeight);
        if (side <= 0) side = std::min(GetClientRectV().Ancho(), GetClientRectV().Alto());  // no fixed size
        // A distance of 5000 m in a window of 1024 pixels gets (1024 - 24) / 2 = 500 of them, so
        // 10 m per pixel, unless the user's scale is coarser.
        mpix = std::max<double>(distance / std::max((side - 24) >> 1, 1), live.Autozoom_Scale_User);
        limited = near > 0;
    } else {
        double still = modo == 0 ? live.Autozoom_Scale_0Kmh_2D : live.Autozoom_Scale_0Kmh_3D;
        double fast = modo == 0 ? live.Autozoom_Scale_100Kmh_2D : live.Autozoom_Scale_100Kmh_3D;
        if (still < 0.001) still = 1;
        if (fast < 0.001) fast = 2.77777;
        // Grows with speed from the value at rest: 50 m/s is 180 km/h, and with 2.77777 at 100
        // km/h this makes 5 m per pixel.
        mpix = std::max(speed * 3.6 * fast / 100, still);
    }
    return 1 / mpix * screen_scale;
}

// ---- What the screen shows of the ground ----

void IDCcoord::A_Rect(const TRectIGd& box, TRectCoordf& out) const {
    // Callers must have checked that Proyeccion isn't null.
    TRectCoord r;
    TPuntoCoord middle;
    const bool known = Proyeccion()->Proyeccion_a_Coords(box, r, -1) &&
                       Proyeccion()->Proyeccion_a_Coords(box.Centro(), middle, -1);
    if (known) out.Importa_RectCoord(r);
    // Corners beyond the edge of the world, which is smaller than the window, may come out anywhere.
    if (!known || !out.Punto_Interior(middle)) out.SetAllWorld();
}

bool IDCcoord::CalculaZonaRect0() {
    if (!Proyeccion()) return false;
    TRectIG r = GetClientRectV();
    if (modo != 0) {
        r.top = horizon_row;
        if (r.bottom < r.top) r.top = r.bottom - 10;
    }
    vector2D* corner = visible_zone.corner;
    const auto ground = [&](double x, int y, vector2D& out) { return PixelToGround({x, double(y)}, out); };
    // The top edge goes down ten rows at a time until both its ends meet the ground. Corners run
    // from top left clockwise, so 0 is above 3 and 1 above 2.
    while (!ground(r.left, r.top, corner[0]) || !ground(r.right, r.top, corner[1])) {
        r.top += 10;  // the sky
        if (r.top >= r.bottom) return false;
    }
    if (!ground(r.right, r.bottom, corner[2]) || !ground(r.left, r.bottom, corner[3])) return false;
    ground((r.left + r.right) / 2.0, r.bottom, bottom_centre);

    visible_zone.Rect_Excrito(visible_box);
    A_Rect(visible_box, visible_rect);
    limited_zone = visible_zone;
    limited_box = visible_box;
    limited_rect = visible_rect;
    // Must be set before the depths, since the near distance is measured from it. The trimmed zone
    // is then copied back, so the visible zone ends up limited as well.
    bottom_centre3 = {bottom_centre, 0};
    CalculaZonaRectProfundidades(0);
    visible_zone = limited_zone;
    visible_box = limited_box;
    visible_rect = limited_rect;
    return true;
}

bool IDCcoord::CalculaZonaRectA(int far_height, int near_height) {
    if (!Proyeccion()) return false;
    far_zone_height = far_height;
    near_zone_height = near_height;
    double near = near_height;
    // Over lower ground the near height is halfway between the two: 400 above ground at 200 gives
    // 300.
    if (ground_under_eye < near) near = (near + ground_under_eye) / 2;
    // Where the line of sight to a point of the ground is at that height; a level one never is.
    const auto at_height = [&](const vector2D& p, double height) {
        vector3D cut(p, 0);
        Interseccion_Plano_Linea({vector3D(0, 0, height), vector3D(0, 0, 1)}, eye, vector3D(p, 0), cut);
        return cut;
    };
    // Starts from the zone that CalculaZonaRect0 left, which must have succeeded before. With the
    // eye at 1000 m, a cut at 200 m moves a ground point a fifth of the way towards the eye.
    for (int i = 0; i < 4; i++)
        limited_zone.corner[i] = at_height(visible_zone.corner[i], i < 2 ? far_height : near).vec2D();
    bottom_centre3 = at_height(bottom_centre, near);
    CalculaZonaRectProfundidades(std::min<double>(ground_under_eye, far_height));
    return true;
}

void IDCcoord::CalculaZonaRectProfundidades(double height) {
    if (modo == 0 || !Proyeccion()) return;
    vector2D* corner = limited_zone.corner;
    double depth = distancia(corner[0], corner[3]);
    // From 500 m up, the zone may reach 10000 m. If it is 40000 m deep, the far corners are drawn
    // in along their sides to that length.
    const double above = std::max(100.0, eye.z - height), limit = 20 * above;
    if (depth > limit) {
        for (int top = 0; top < 2; top++) {
            vector2D side = corner[top] - corner[3 - top];
            if (side.Normalizate()) corner[top] = corner[3 - top] + side * limit;
        }
        depth = limit;
    }
    limited_zone.Rect_Excrito(limited_box);
    A_Rect(limited_box, limited_rect);

    near_distance = 1;
    far_distance = 1000;
    if (modo != VIEW_3D) return;
    far_distance = float(std::max(depth, 2 * std::max<double>(above, eye_distance)));
    // With the bottom of the view 600 m away and the target 300 m away, half of the first is 300,
    // cut to 240 so that the target stays beyond the near plane. The floor of 0.05 keeps the
    // projection computable.
    double near = 0.5 * distancia(bottom_centre3, eye);
    const double to_target = distancia(eye, target);
    if (to_target > 10) near = std::min(near, 0.8 * to_target);
    near_distance = float(std::max(near, 0.05));
}

// ---- Painting ----

void IDCcoord::PintaSenyal3D(const vector3D& position, TDibIG& picture, int flags) {
    IDCOpenGL* gl = InOpenGL();
    if (!gl) return;
    const double s = EscalaPunt3Di(TruncInt(position.x), TruncInt(position.y), TruncInt(position.z), 0);
    gl->PintaSenyal3D(position, float(s), float(Rumbo()), float(AnguloX()),
                      Config->_3D.Z_Proportion.Inverse(), picture, flags);
}

int IDCcoord::Pinta_Icono_2D(const TPointIG& centre, const TDibIGyMask& icon, bool limit, int minimum) {
    // A bitmap stored from the top down has a negative height.
    const TRectIG source(0, 0, icon.Width(), std::abs(icon.Height()));
    int w = source.right, h = source.bottom;
    if (limit && (w > 32 || h > 32)) w = h = 32;
    if (minimum > 0 && w < minimum) w = h = minimum;
    // The scale comes after the limits, so a limited icon can still exceed 32: 64 by 20 becomes 32
    // by 32, and at 1.5 it is drawn 48 wide.
    const double k = double(Config->Balizas.Wpt_Icon_Scale) * screen_scale;
    w = TruncInt(w * k);
    h = TruncInt(h * k);
    const TPointIG corner(centre.x - w / 2, centre.y - h / 2);
    StretchDIBits_Transparent({corner, TSizeIG{w, h}}, source, icon);
    return w;
}

bool IDCcoord::IsOpenGLRequired() { return modo == VIEW_3D || Config->General.View2DOpenGL; }
