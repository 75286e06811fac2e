/*
 * Turns the camera's target, scale and angles into an eye position, the matrices between ground
 * and screen, and what follows from them, such as the horizon's row and the scale by row. A change
 * runs in a fixed order, scale, eye distance, eye, matrices, because each step reads the result of
 * the one before. The matrices take the eye as they find it, so Calcula_Ojo must run first when
 * the target or an angle has moved. OpenGL drawing is bracketed by a pair of calls, and
 * transformations go to different stacks inside and outside that bracket.
 */
#include "base/Platform.h"
#include "base/TRegistra.h"
#include "canvas/IDC_VarnoGPS.h"
#include "canvas/TAltServer.h"
#include "canvas/ViewModes.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/opengl/TTexturasCondenadas.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"

namespace {

constexpr float kMaxTilt = 1.39f;

TMatriz4 PlaneInSpace(const TMatriz3& plane) {
    TMatriz4 m;
    m.Lee_SubMatrix3(plane);
    return m;
}

// From the cube that OpenGL draws to pixels, y growing downwards.
TMatriz4 CubeToScreen(const TRectIG& r) {
    // For a window of 800 by 600 at the origin, x from -1 to 1 becomes 0 to 800, and y from 1 to
    // -1 becomes 0 to 600.
    const double cx = (r.left + r.right) * 0.5, cy = (r.top + r.bottom) * 0.5;
    TMatriz4 s;
    s.m[0][0] = s.m[0][3] = s.m[2][2] = cx;
    s.m[1][1] = -cy;
    s.m[1][3] = cy;
    return s;
}

}  // namespace

// ---- Angles and scale ----

void IDC_VarnoGPS::SetRumboVista(float angle) { heading = float(Normaliza_AnguloRad(angle)); }

// Changes the angle alone; the eye and the matrices follow when the caller recomputes them.
void IDC_VarnoGPS::IncreAngloVista3Dx(float angle) { tilt = std::clamp(tilt + angle, 0.0f, kMaxTilt); }

void IDC_VarnoGPS::Modifica_Escala(float factor, const TTipoInvalidate* kind) {
    const float before = scale;
    scale *= factor;
    zoom_in_blocked = zoom_out_blocked = false;
    if (zoom_limits) {
        // A view of all data may lie beyond the limit already. One comes back as far as that.
        const float usual = Config->Vistas.Max_Zoom_Out, most = Config->Vistas.Max_Zoom_In;
        const float least = farthest > 0 ? std::min(usual, farthest) : usual;
        zoom_out_blocked = scale < least;
        // With a limit of 0.01, going from 0.02 by a factor of 0.25 stops at 0.01. From 0.004,
        // already beyond it, a factor of 0.5 leaves 0.004 instead of jumping in to 0.01.
        scale = std::max(scale, before > 0 ? std::min(before, least) : least);
        zoom_in_blocked = scale > most;
        scale = std::min(scale, most);
    }
    // The minimum eye distance may still correct the scale here, so ActuEscala has to wait until
    // the end.
    Calcula_Dist_Ojo();
    Calcula_Ojo();
    Calcula_Matrices();
    base_image_old = true;
    Invalidate(kind);
    ActuEscala(scale);
}

void IDC_VarnoGPS::ZoomAbout(vector3D ground, float factor, const TTipoInvalidate* kind) {
    if (modo != VIEW_3D) ground.z = 0;
    const vector3D from = eye;
    const double before = scale;
    Modifica_Escala(factor, kind);
    if (scale <= 0) return;
    // The line from the ground point to the old eye keeps its direction and shrinks with the scale
    // that was really reached, so a zoom stopped by a limit doesn't drift. When the scale doubles,
    // an eye 1000 m away ends 500 m away, and the target is placed back from there.
    target = ground + (from - ground) * (before / scale) - FromTargetToEye();
    Calcula_Ojo();
    Calcula_Matrices();
}

void IDC_VarnoGPS::Calcula_Dist_Ojo() {
    if (scale < 1e-8) return;
    if (zoom_in_blocked && modo == VIEW_3D) {
        eye_distance = 0;
        return Calcula_Ojo();
    }
    const double d = Pixelsmetro_to_DistOjo(scale);
    if (d < 1e-7) return;
    eye_distance = float(d);
    if (eye_distance >= minimum_eye_distance) return;
    // Too near: the distance is raised and the scale recomputed from it, so that the two keep
    // describing the same view.
    eye_distance = minimum_eye_distance;
    if (minimum_eye_distance > 0.1) scale = float(DistOjo_to_Pixelsmetro(minimum_eye_distance));
}

void IDC_VarnoGPS::Calcula_Escala_de_Dist_Ojo() {
    if (eye_distance > 0.1) scale = float(DistOjo_to_Pixelsmetro(eye_distance));
}

// ---- Eye and matrices ----

bool IDC_VarnoGPS::HasRelief() const { return alt_server && alt_server->FillAltsHayDems(); }

// With rotation 0, tilt 0.5 and distance 1000, the eye lies 479 m behind the target in y and 878 m
// above it. That height is divided by Z_Proportion because the model view matrix multiplies
// heights by it. `rotation` must be up to date.
vector3D IDC_VarnoGPS::FromTargetToEye() const {
    const float back = eye_distance * std::sin(tilt);
    return {back * std::sin(rotation), -back * std::cos(rotation),
            eye_distance * std::cos(tilt) / Config->_3D.Z_Proportion};
}

void IDC_VarnoGPS::Calcula_Ojo() {
    rotation = heading - map_angle;
    eye = target + FromTargetToEye();
    ground_under_eye = 0;
    if (modo != VIEW_3D) return;
    vector3D below(eye.x, eye.y, 0);
    int resolution = 0;
    if (HasRelief() && alt_server->FillAltsProys(&below, 1, resolution)) ground_under_eye = float(below.z);
    // The eye keeps 5 m above the terrain, or above height 0 where no altitude is found. Its real
    // distance to the target may then differ from eye_distance.
    eye.z = std::max(eye.z, ground_under_eye + 5.0);
}

bool IDC_VarnoGPS::Calcula_Matrices() {
    CalculaWH_Window();
    return Calcula_Matrices_new_3D();
}

bool IDC_VarnoGPS::Calcula_Matrices_new_3D() {
    const TRectIG r = IDC::GetClientRect();
    if (r.right <= r.left || r.bottom <= r.top) return false;
    if (modo == 0) tilt = 0;
    if (modo != VIEW_3D) roll = ground_under_eye = 0, target.z = 0;
    rotation = heading - map_angle;

    vector3D from = eye;
    if (const int side = InOpenGL() ? InOpenGL()->view_flag : 0; side == 1 || side == 2) {
        const double apart = eye_distance * 0.01;
        from = from + vector3D(TMatriz3Giro(-rotation) * vector2D(side == 1 ? -apart : apart, 0), 0);
    }
    TMatriz4 higher;
    higher.m[2][2] = Config->_3D.Z_Proportion;
    // Read from right to left: the eye goes to the origin, heights are stretched, then come
    // heading and tilt. Roll is multiplied on the left afterwards, so it turns the finished view
    // about the line of sight.
    model_view4 =
        TMatriz4Giro(0, -tilt) * PlaneInSpace(TMatriz3Giro(-rotation)) * higher * TMatriz4Desp(-from);
    if (std::fabs(roll) > 0.01) model_view4 = TMatriz4Giro(2, roll) * model_view4;
    model4 = model_view4;

    // In 3D the near and far distances are those that CalculaZonaRectProfundidades derived from
    // the visible zone, so they count from the next call here.
    if (modo != VIEW_3D) near_distance = 1;
    const double n = near_distance, f = far_distance;
    if (n >= 1e-6) {
        const double top = n * std::tan(FieldOfView() * M_PI / 360);
        const double right = r.bottom < 2 ? top : top * r.right / r.bottom;
        TMatriz4 p;
        p.m[0][0] = n / right;
        p.m[1][1] = n / top;
        p.m[2][2] = -(n + f) / (f - n);
        p.m[2][3] = -2 * f * n / (f - n);
        p.m[3][2] = -1;
        p.m[3][3] = 0;
        // The target appears at the centre pixel.
        projection4 = TMatriz4Desp({(centre_pixel.x - (r.left + r.right) * 0.5) * 2 / r.Ancho(),
                                    -(centre_pixel.y - (r.top + r.bottom) * 0.5) * 2 / r.Alto(), 0}) *
                      p;
    }

    projection_model4 = projection4 * model_view4;
    world_to_screen4 = CubeToScreen(r) * projection_model4;
    const double w = (projection_model4 * vector4D{target.x, target.y, target.z, 1}).w;
    // Dividing the whole matrix by the target's w moves no pixel; it makes w equal 1 at the target
    // and keeps the numbers moderate for the inversion.
    if (w > 1e-8) world_to_screen4 = world_to_screen4 * (1 / w);
    world_to_screen4.Inversa(screen_to_world4);

    TMatriz3 plane;
    world_to_screen4.SubMatrix3x3_xyt(plane);
    if (modo == 0 && plane.m[2][2] > 1e-8) plane = plane * (1 / plane.m[2][2]);
    world_to_screen = plane;
    world_to_screen.Inversa(screen_to_world);

    ComputeHorizon();
    Calcula_Params_EscalaVariable();
    return true;
}

void IDC_VarnoGPS::ComputeHorizon() {
    horizon = -100;
    horizon_row = 0;
    if (modo == 0 || tilt <= 0.1) return;
    const auto ahead = [&](double metres) {
        const vector2D p = target.vec2D() + TMatriz3Giro(rotation) * vector2D(0, metres);
        return world_to_screen * vector3D(p, 1);
    };
    const double farthest = std::max(10000.0, 1000.0 * eye_distance);
    horizon_point = ahead(farthest);
    // `horizon` may stay negative, while horizon_row is raised to 0 at the end. A horizon at pixel
    // row -50 gives -40 in the first and 0 in the second.
    horizon = horizon_row = SaturateInt(int64_t{TruncInt(horizon_point.y / horizon_point.z)} + 10);
    const vector3D far = ahead(TruncInt(modo == VIEW_Projective ? farthest : far_distance));
    far_row = TruncInt(far.y / far.z);
    stratosphere_row = eye.z > 9000 ? TruncInt((eye.z - 9000) / 200) : 0;
    if (stratosphere_row > horizon_row) stratosphere_row = horizon_row + 10;
    space_row = eye.z > 50000 ? TruncInt((eye.z - 50000) / 200) : 0;
    if (space_row > horizon_row) space_row = horizon_row;
    horizon_row = std::max(horizon_row, 0);
}

void IDC_VarnoGPS::Calcula_Params_EscalaVariable() {
    const TRectIG r = GetClientRect();
    const double half_view = std::tan(FieldOfView() * M_PI / 360);
    // Negative because depths ahead of the eye are negative too, so that EscalaPunt3Di divides one
    // by the other and gets a positive scale.
    if (modo != 0) focal_length = float(r.Alto() / (-2 * half_view));
    const int top = modo != 0 ? horizon_row : 0, bottom = (r.top + r.bottom) / 2 * 2;
    const int middle = (r.left + r.right) / 2;
    // Pixels per metre on the ground that a row shows.
    const auto row_scale = [&](int row) {
        TPuntoCoord a, b;
        if (!cvar_inv(TPointIG(middle, row), a) || !cvar_inv(TPointIG(middle + 100, row), b)) return 0.0;
        const double d = Distancia(a, b);
        return d > 1e-6 ? 100 / d : 0.0;
    };
    double at_bottom = row_scale(bottom), at_top = row_scale(top);
    if (at_bottom <= 0 || at_top <= 0) at_bottom = at_top = scale;
    // The scale is taken as a straight line over the rows. With 0.2 at row 100 and 0.7 at row 600
    // the slope is 0.001 and the value at row 0 is 0.1.
    scale_slope = bottom > top ? float((at_bottom - at_top) / (bottom - top)) : 0;
    scale_row0 = float(at_top - double(top) * scale_slope);
    scale_shift = scale_slope < 0.001 ? 24 : 20;
    scale_slope_i = TruncInt(std::ldexp(scale_slope, scale_shift));
    scale_row0_i = TruncInt(std::ldexp(scale_row0, scale_shift));
}

// ---- 3D ----

void IDC_VarnoGPS::Set_Vista_3D(int mode, const TPuntoCoord& from, const TPuntoCoord& to, float angle,
                                float tilt_angle) {
    const TProyeccion* p = Proyeccion();
    if (!p || !p->Coords_a_Proyeccion(from, eye, -1) || !p->Coords_a_Proyeccion(to, target, -1)) return;
    modo = mode;
    tilt = tilt_angle;
    SetRumboVista(angle);
    eye_distance = float(distancia(eye, target));
    Calcula_Escala_de_Dist_Ojo();
    // This places the eye again from target, distance and angles, so the position passed in counts
    // through its distance to the target.
    Calcula_Ojo();
    Calcula_Matrices();
    Actualiza_Scrolls();
    Invalidate(nullptr);
    ActuEscala(scale);
}

void IDC_VarnoGPS::Cancela_Vista_3D(bool flat) {
    RegistraGPS("---> Salimos del modo 3D");
    modo = flat ? 0 : 1;
    Config->Vistas.Preferred_3Dmode = modo;
    if (target.z > 0) {
        eye.z -= target.z;
        target.z = 0;
    }
    // A zoom stopped at its limit in 3D leaves the distance at 0, which the other modes can't use.
    eye_distance = std::max(eye_distance, minimum_eye_distance);
    eye.z = std::max<double>(eye.z, minimum_eye_distance);
    Calcula_Matrices();
    TexturasCondenadas().Borra_Texturas_Condenadas();
}

void IDC_VarnoGPS::Pinta_Horizonte_3Dm() {
    SetBrush(Config->ColorFondoMapa());
    if (IDCOpenGL* gl = InOpenGL())
        gl->Pinta_Placa_Base_Fog(eye, far_distance, far_distance * 0.5f, rotation);
}

double IDC_VarnoGPS::Cancula_ZpGl(float distance) const {
    const vector4D p = projection4 * vector4D{0, 0, -double(distance), 1};
    return std::fabs(p.w) < 1e-8 ? 0 : p.z / p.w;
}

bool IDC_VarnoGPS::Activa_Matrix4x4_OpenGL(float offset, bool fog) {
    if (!opengl) {
        depth_offset = offset;
        return false;
    }
    if (matrices_pushed) {
        if (depth_offset == offset) return true;
        // The former matrices go first, so that a change of offset keeps a single level pushed,
        // the one that Desactiva_Matrix4x4_OpenGL pops.
        opengl->Pop2Matrix();
    }
    matrices_pushed = true;
    depth_offset = offset;
    TMatriz4 projection = projection4;
    // The term is multiplied by the depth and later divided by it, so the offset shifts the final
    // depth by the same amount at any distance. Level 1 gives -0.03, which is nearer to the
    // viewer.
    projection.m[2][2] -= offset;

    opengl->Push2Matrix();
    opengl->perspective = true;
    opengl->field_of_view = FieldOfView();
    opengl->near_plane = near_distance;
    opengl->far_plane = far_distance;
    opengl->SetMatrizOpenGL(model_view4, projection, false, false);
    // The near plane lies halfway to the ground. Flights above the terrain come closer.
    opengl->SetNearClipping(offset == 0);
    modo3D = opengl_active = true;
    TFogOpenGL haze;
    haze.color = fog_color;
    haze.start = far_distance * 0.5;
    haze.end = far_distance;
    opengl->SetFog(fog && Config->_3D.Use_3D_Fog && horizon > -10, haze);

    world_to_screen4 = CubeToScreen(IDC::GetClientRect()) * projection * model_view4;
    world_to_screen4.Inversa(screen_to_world4);
    return true;
}

void IDC_VarnoGPS::Desactiva_Matrix4x4_OpenGL() {
    if (!opengl || !matrices_pushed) return;
    opengl->CancelClipRectXY();
    opengl->SetNearClipping(true);
    opengl->Pop2Matrix();
    opengl->Flush();
    opengl->perspective = false;
    matrices_pushed = modo3D = false;
    if (modo_idc_opengl != 1) {
        opengl_active = false;
        if (modo_idc_opengl == 3) SwapOpenGL_To_Rasterizer();
        return;
    }
    opengl->SetMatrix_IdentityPant(false);
    opengl->SetDepthTest(false);
}

bool IDC_VarnoGPS::Empila_Transformacion(const TMatriz3& t, bool first, bool compose, float z) {
    // The bracket's state chooses the stack here and in Desempila_Transformacion, so a
    // transformation must be popped on the same side of Activa_Matrix4x4_OpenGL as it was pushed.
    if (!matrices_pushed) {
        bool ok = TInterfaceGraficoCVAR::Empila_Transformacion(t, first, compose, 1);
        if (modo == VIEW_3D) ok &= Empila_Transformacion4(t, first, compose);
        return ok;
    }
    TMatriz4 local = PlaneInSpace(t);
    local.m[2][2] = z;
    opengl->Push2MatrixMult(local);
    stack4.Empila(world_to_screen4);
    world_to_screen4 *= local;
    Empila_Transformacion4_m(t, first, compose, model4, stack4_model);
    // The transformation has been pushed even when the inversion fails, so a false result still
    // needs its pop.
    return world_to_screen4.Inversa(screen_to_world4);
}

void IDC_VarnoGPS::Desempila_Transformacion() {
    if (!matrices_pushed) {
        TInterfaceGraficoCVAR::Desempila_Transformacion();
        if (modo == VIEW_3D) Desempila_Transformacion4();
        return;
    }
    world_to_screen4 = stack4.Desempila();
    world_to_screen4.Inversa(screen_to_world4);
    opengl->Pop2Matrix();
    model4 = stack4_model.Desempila();
}
