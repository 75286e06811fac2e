// Solids, lights, fog and recorded lists of 3D scenes. Solids are shaded by the context's own light, vertex
// by vertex.
#include <GL/gl.h>
#include <GL/glext.h>

#include <cstring>
#include <numbers>

#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/opengl/TTexturasCondenadas.h"

namespace {

constexpr double kPi = std::numbers::pi;

// The model matrix moved to a point, for as long as the scope lasts.
struct MatrixIn {
    // Sets the model matrix mode and leaves it set. The pop at the end of the scope acts on
    // whichever matrix is current then, so code inside must not leave another mode behind.
    explicit MatrixIn(const vector3D& p) {
        glMatrixMode(GL_MODELVIEW);
        glPushMatrix();
        glTranslated(p.x, p.y, p.z);
    }
    ~MatrixIn() { glPopMatrix(); }
};

// OpenGL's usual fog takes a corner behind the camera for one as far ahead. The ground in front of the
// camera, which reaches to such corners, would vanish in it.
bool TellsAheadFromBehind() {
    static const bool yes =
        std::strstr(reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS)), "GL_NV_fog_distance");
    return yes;
}

}  // namespace

// ---- Solids ----

void IDCOpenGL::Cilindro(const vector3D& a, const vector3D& b, double radius_a, double radius_b,
                         const TColorIG& color, int, TTexturaIG* texture) {
    constexpr int kSides = 16;
    const vector3D saved = light.direction;
    const MatrixIn matrix(a);
    if (texture) Enable_Textura(*texture);

    // The local z axis is turned to point from a to b, and the light the other way.
    vector3D along = b - a, axis = Producto_Vectorial({0, 0, 1}, along);
    // The product's length is the horizontal reach of the vector, so atan2 gives its angle from
    // the z axis; it must be read before the axis is normalised. For along = (3, 0, 4) the axis is
    // (0, 3, 0), the angle atan2(3, 4), about 36.9 degrees, and the length 5.
    const double length = along.norma(), angle = std::atan2(axis.norma(), along.z);
    // When a and b differ only in z the product is zero and has no direction. The x axis serves
    // then, since the angle is 0, or pi with b below a.
    if (!axis.Normalizate()) axis = {1, 0, 0};
    glRotated(angle * 180 / kPi, axis.x, axis.y, axis.z);
    // The normals in the loop are given in the turned axes, so the light has to be expressed in
    // them too.
    light.direction = TMatriz4Giro(axis, -angle) * light.direction;

    for (int i = 0; i < kSides; i++) {
        vector3D corners[4];
        vector2D st[4];
        TColorIG colours[4];
        TColorF colours_f[4];
        for (int k = 0; k < 4; k++) {
            const bool far = k > 1;
            const int side = i + (k == 1 || k == 2);
            const double turn = side * 2 * kPi / kSides, radius = far ? radius_b : radius_a;
            const vector3D normal(std::cos(turn), std::sin(turn), 0);
            corners[k] = {normal.x * radius, normal.y * radius, far ? length : 0};
            st[k] = {double(side) / kSides, double(far)};
            colours[k] = color;
            light.Modifica_Color_Luz(colours[k], normal, false);
            colours_f[k] = colours[k];
        }
        if (texture)
            Quad_Textura_Fst(corners, st, *texture, 0, colours_f);
        else
            Polygon(corners, 4, colours, 0, false);
    }
    if (texture) Disable_Textura(*texture);
    light.direction = saved;
}

void IDCOpenGL::Esfericas_a_XYZ3(double lat, double lon, double rx, double ry, double rz, vector3D& out) {
    out = {rx * std::cos(lat) * std::cos(lon), rx * std::cos(lat) * std::sin(lon), rx * std::sin(lat)};
    if (std::fabs(rx) <= 0.00001) return;
    // y was computed with rx, and the ratio gives it its own radius: with lat 0, lon pi / 2, rx 2
    // and ry 3 it goes from 2 to 3.
    out.y *= ry / rx;
    out.z *= rz / rx;
}

void IDCOpenGL::Esfera(const vector3D& centre, double radius, const TColorIG& color, int mode, int n) {
    Esfera3(centre, {}, radius, {}, radius, radius, color, mode, nullptr, true, n, nullptr);
}

void IDCOpenGL::Esfera3(const vector3D& centre, const vector3D&, double rx, const vector3D&, double ry,
                        double rz, const TColorIG& color, int, TTexturaIG* texture, bool lit, int n,
                        const TRectIGd* range) {
    const MatrixIn matrix(centre);
    if (texture) Enable_Textura(*texture);
    // n counts the steps in a quarter turn and is taken as at least 1. With n = 4 a step is 22.5
    // degrees, and the whole globe takes 8 bands of 16 faces.
    const double step = kPi / 2 / max_i(n, 1);
    const TRectIGd all = range ? *range : TRectIGd(-kPi, kPi, kPi / 2, -kPi / 2);
    // The half step of slack keeps rounding errors from adding one more band. A range that is no
    // multiple of the step is therefore overrun or cut short by up to half a step.
    for (double lat = all.bottom; lat < all.top - step / 2; lat += step)
        for (double lon = all.left; lon < all.right - step / 2; lon += step) {
            vector3D corners[4];
            vector2D st[4];
            TColorIG colours[4];
            TColorF colours_f[4];
            for (int k = 0; k < 4; k++) {
                const double corner_lat = lat + (k > 1) * step, corner_lon = lon + (k == 1 || k == 2) * step;
                Esfericas_a_XYZ3(corner_lat, corner_lon, rx, ry, rz, corners[k]);
                st[k] = {(corner_lon - all.left) / all.Ancho(), (corner_lat - all.bottom) / all.Alto()};
                // The direction from the centre serves as the normal, which is exact for a sphere
                // and approximate when the radii differ.
                vector3D normal = corners[k];
                normal.Normalizate();
                colours[k] = color;
                if (lit) light.Modifica_Color_Luz(colours[k], normal, false);
                colours_f[k] = colours[k];
            }
            if (texture)
                Quad_Textura_Fst(corners, st, *texture, 0, colours_f);
            else
                Polygon(corners, 4, colours, 0, false);
        }
    if (texture) Disable_Textura(*texture);
}

void IDCOpenGL::Circle(const vector3D& centre, const vector3D&, double radius, int n) {
    n = max_i(n, 16);
    const MatrixIn matrix(centre);
    std::vector<vector3D> points;
    for (int i = 0; i <= n; i++) {
        // i % n brings the last point back to angle 0, so it equals the first exactly and the line
        // closes without a rounding gap: 17 points for n = 16.
        const double angle = 2 * kPi * (i % n) / n;
        points.emplace_back(radius * std::cos(angle), radius * std::sin(angle), 0);
    }
    Polyline(points.data(), n + 1);
}

void IDCOpenGL::SemiDisco(const vector3D& centre, const vector3D&, double r1, double r2, TColorIG inner,
                          TColorIG outer, int n) {
    n = max_i(n, 16);
    const MatrixIn matrix(centre);
    glBegin(GL_QUAD_STRIP);
    for (int i = 0; i <= n; i++) {
        const double angle = 2 * kPi * (i % n) / n, x = std::cos(angle), y = std::sin(angle);
        SetColor(inner);
        glVertex2d(r1 * x, r1 * y);
        SetColor(outer);
        glVertex2d(r2 * x, r2 * y);
    }
    glEnd();
}

void IDCOpenGL::PintaEjes(const vector3D& origin, double length) {
    const vector3D axes[] = {{length, 0, 0}, {0, length, 0}, {0, 0, length}};
    const TColorIG colours[] = {TColoresIG::LtRed, TColoresIG::LtGreen, TColoresIG::LtBlue};
    for (const vector3D& axis : axes) Line(origin, origin + axis);
    // Each arrow head is a cone over the last fifth of its axis: with length 10 it runs from 8 to
    // 10, with radius 1 at its base and 0 at the tip.
    for (int i = 0; i < 3; i++)
        Cilindro(origin + axes[i] * 0.8, origin + axes[i], 0.1 * length, 0, colours[i], 0, nullptr);
    SetColor(TColoresIG::Black);
    const char* const names[] = {"X", "Y", "Z"};
    for (int i = 0; i < 3; i++) Pinta_Texto_3D(origin + axes[i], names[i], false);
}

void IDCOpenGL::Pinta_Placa_Base_Fog(const vector3D& centre, float a, float b, float angle) {
    TRectIGd r;
    r.Inflate(2 * far_plane, 3 * double(a - b));
    const double middle = (double(a) + b) / 2;
    const MatrixIn matrix({centre.x, centre.y, 0});
    // The angle comes in radians and glRotated takes degrees. The turn is around the vertical
    // through centre, whose height was dropped above: the plate lies at z = 0.
    glRotated(double(angle) * 180 / kPi, 0, 0, 1);
    auto quad = [&](double y_left, double y_next) {
        float v[] = {float(r.left),  float(y_left), 0, float(r.left),  float(y_next), 0,
                     float(r.right), float(y_next), 0, float(r.right), float(y_left), 0};
        DrawElements_f(v, 4, GL_POLYGON);
    };
    quad(r.bottom + middle, r.top + 2 * middle);
    quad(r.bottom + middle, 0);
}

// ---- Lights and fog ----

TLuzOpenGL::TLuzOpenGL(int parameter, int target, const float* four_values)
    : parameter(parameter), target(target) {
    std::copy_n(four_values, 4, values);
}

TLucesOpenGL::TLucesOpenGL() : VectorS(5, 5) {
    Anyade(GL_AMBIENT, GL_LIGHT0, 0.2, 0.2, 0.2, 0.2);
    Anyade(GL_DIFFUSE, GL_LIGHT0, 1, 1, 1, 0);
    Anyade(GL_SPECULAR, GL_LIGHT0, 1, 1, 1, 0);
    Anyade(GL_POSITION, GL_LIGHT0, 316000, 4654000, 1000, 1);
    Anyade(GL_DIFFUSE, GL_FRONT_AND_BACK, 0.5, 0.5, 0.5, 0);
    Anyade(GL_SPECULAR, GL_FRONT_AND_BACK, 0.5, 0.5, 0.5, 0);
}

void TLucesOpenGL::Anyade(int parameter, int target, double a, double b, double c, double d) {
    const float values[] = {float(a), float(b), float(c), float(d)};
    VectorS::Anyade(TLuzOpenGL(parameter, target, values));
}

void IDCOpenGL::Situa_Luz(const TLucesOpenGL& lights) {
    glEnable(GL_LIGHTING);
    // Lights left on by an earlier set, or by Situa_Luz_En, would otherwise go on shining; only
    // those named in the new set are lit again.
    for (unsigned i = 0; i < 6; i++) glDisable(GL_LIGHT0 + i);
    glEnable(GL_COLOR_MATERIAL);
    for (const TLuzOpenGL& light : lights) {
        const GLenum target = GLenum(light.target), parameter = GLenum(light.parameter);
        if (target == GL_FRONT || target == GL_FRONT_AND_BACK) {
            glMaterialfv(target, parameter, light.values);
            continue;
        }
        glEnable(target);
        if (parameter == GL_SPOT_EXPONENT || parameter == GL_SPOT_CUTOFF)
            glLightf(target, parameter, light.values[0]);
        else
            glLightfv(target, parameter, light.values);
    }
    // With colour material enabled, the specular reflection of both faces follows the current
    // colour from here on, in place of the value sent in the loop.
    glColorMaterial(GL_FRONT_AND_BACK, GL_SPECULAR);
}

void IDCOpenGL::Situa_Luz_En(const vector3D& p) {
    const float ambient[] = {0.5f, 0.5f, 0.5f, 1}, diffuse[] = {1, 1, 1, 1}, specular[] = {1, 1, 1, 0},
                position[] = {float(p.x), float(p.y), float(p.z), 1};
    glEnable(GL_LIGHTING);
    glLightfv(GL_LIGHT1, GL_AMBIENT, ambient);
    glLightfv(GL_LIGHT1, GL_DIFFUSE, diffuse);
    glLightfv(GL_LIGHT1, GL_SPECULAR, specular);
    // OpenGL transforms the position by the model matrix current at this call, so p is read in the
    // axes set at that moment and later matrix changes do not move the light.
    glLightfv(GL_LIGHT1, GL_POSITION, position);
    glEnable(GL_LIGHT1);
}

void IDCOpenGL::Cancela_Luces() { glDisable(GL_LIGHTING); }

void IDCOpenGL::SetNormal(const vector3D& n) {
    glNormal3f(float(n.x) * 100, float(n.y) * 100, float(n.z) * 100);
}

void IDCOpenGL::SetFog(bool on, const TFogOpenGL& fog) {
    if (!on) return glDisable(GL_FOG);
    // Linear fog divides by end - start, so an empty or very thin range is refused and the fog
    // stays as it was, on or off. With end 10000 the start must be below 9999.
    if (fog.start >= fog.end * 0.9999) return;
    static constexpr int kModes[] = {GL_EXP, GL_EXP2, GL_LINEAR};
    const float color[] = {float(fog.color.Red()) / 256, float(fog.color.Green()) / 256,
                           float(fog.color.Blue()) / 256, 1};
    glClearColor(color[0], color[1], color[2], 0);
    glFogi(GL_FOG_MODE, kModes[std::clamp(fog.mode, 0, 2)]);
    glFogfv(GL_FOG_COLOR, color);
    glFogf(GL_FOG_DENSITY, float(fog.density));
    glHint(GL_FOG_HINT, GL_DONT_CARE);
    const bool bySide = fog.mode == 2 && TellsAheadFromBehind();
    if (TellsAheadFromBehind())
        glFogi(GL_FOG_DISTANCE_MODE_NV, bySide ? GL_EYE_PLANE : GL_EYE_PLANE_ABSOLUTE_NV);
    // The eye looks along negative z, so signed distances ahead are negative and both limits
    // change sign. Start 100 and end 500 become -100 and -500: a corner at z = -300 gets (-500 +
    // 300) / (-500 + 100) = 0.5 of its own colour, while one behind the camera, at z = 50, gets
    // 1.375, clamped to 1, and so no fog.
    const float ahead = bySide ? -1 : 1;  // as z has it
    glFogf(GL_FOG_START, ahead * float(fog.start));
    glFogf(GL_FOG_END, ahead * float(fog.end));
    glEnable(GL_FOG);
}

// ---- Recorded lists and coloured lines ----

void TListaIG::Vacia() {
    // A list of another context is only forgotten, because its number may by now name a different
    // list in the current one.
    if (Has()) glDeleteLists(GLuint(name), 1);
    name = -1;
}

void TListaIG::CreaID2() {
    if (Has()) return;
    name = int(glGenLists(1));
    generation = auto_idgl;
    // glGenLists returns 0 on failure, a number that Has would accept.
    if (!name) name = -1;
}

bool TListaIG::Has() const { return name >= 0 && generation == auto_idgl; }

void IDCOpenGL::StartRecLista(TListaIG& list, bool execute) {
    list.CreaID2();
    // If no list could be made, nothing is recorded: the calls that follow draw at once, whatever
    // `execute` says, and EndRecLista does nothing.
    if (list.Has()) glNewList(GLuint(list.name), execute ? GL_COMPILE_AND_EXECUTE : GL_COMPILE);
}

void IDCOpenGL::EndRecLista(TListaIG& list) {
    if (list.Has()) glEndList();
}

void IDCOpenGL::PlayLista(TListaIG& list) {
    if (list.Has()) glCallList(GLuint(list.name));
}

bool TPolilinea3DEx::Interpola(int i, double x, vector3Dex& out) const {
    const vector3Dex &a = (*this)[i], &b = (*this)[i + 1];
    const double d = b.parameter - a.parameter;
    // Written this way round, the test also refuses a NaN. `out` is left untouched when it fails.
    if (!(d >= 0.000001)) return false;
    // f is not clamped, so an x outside the two parameters extrapolates. With parameters 10 and
    // 20, x = 12.5 gives 0.25, and a red going from 100 to 200 becomes 125. Point i + 1 must
    // exist.
    const double f = (x - a.parameter) / d;
    auto mix = [f](int from, int to) { return TruncInt(from + (to - from) * f); };
    static_cast<vector3D&>(out) = a + (b - a) * f;
    out.color = TColorIG(mix(a.color.Red(), b.color.Red()), mix(a.color.Green(), b.color.Green()),
                         mix(a.color.Blue(), b.color.Blue()));
    return true;
}
