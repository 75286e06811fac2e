// Faces with a picture on them, in 3D scenes.
#include <GL/gl.h>

#include <numbers>

#include "drawing/opengl/IDCOpenGL.h"

namespace {

constexpr int kOutline = 3;  // a `modo`

void Color(const TColorF& c) { glColor3f(c.red, c.green, c.blue); }
void Vertex(const vector3D& p) { glVertex3d(p.x, p.y, p.z); }

}  // namespace

// Nothing is enabled here: callers do that once around a run of faces, as Cilindro and Esfera3 do.
// Modes other than 0 draw with the colours alone.
void IDCOpenGL::Quad_Textura_Fst(vector3D* v, vector2D* st, TTexturaIG& texture, int mode, TColorF* colours) {
    const bool textured = mode == 0 && Textured(texture);
    glBegin(mode == kOutline ? GL_LINE_STRIP : GL_QUADS);
    for (int i = 0; i < 4; i++) {
        if (textured) glTexCoord2d(st[i].x, st[i].y);
        Color(colours[i]);
        Vertex(v[i]);
    }
    glEnd();
}

void IDCOpenGL::Quad_Strip_Textura_Fst(int n, const vector3D* v, const vector2D* st, TTexturaIG* texture,
                                       int mode, const TColorF* colours) {
    const bool outline = mode == kOutline, textured = mode == 0 && texture && st && Textured(*texture);
    glBegin(outline ? GL_LINE_STRIP : GL_QUAD_STRIP);
    for (int i = 0; i < n; i++) {
        // Strip points come in pairs across the strip, and swapping every second pair turns the
        // line into a path along the edges: 0, 1, 3, 2, 4, 5, 7, 6. Without the swap it would cut
        // through the faces diagonally.
        const int k = outline && i & 2 ? i ^ 1 : i;  // 0, 1, 3, 2, 4 ...
        if (k >= n) continue;
        if (textured) glTexCoord2d(st[k].x, st[k].y);
        if (colours) Color(colours[k]);
        Vertex(v[k]);
    }
    glEnd();
}

void IDCOpenGL::Quad_Textura(int n, vector3D* v, vector3D*, vector2D* picture, TTexturaIG& texture, int mode,
                             TColorIG* colours, bool each, TCalidadQuadText* quality) {
    const bool textured = mode == 0 && picture && Textured(texture);
    if (textured) Enable_Textura(texture);
    if (!each && colours) SetColor(colours[0]);
    // GL_QUADS takes corners in fours and would draw nothing for a triangle.
    glBegin(mode == kOutline ? GL_LINE_STRIP : n == 3 ? GL_POLYGON : GL_QUADS);
    for (int i = 0; i < n; i++) {
        if (textured) {
            vector2D st;
            texture.cvar(picture[i], st);
            glTexCoord2d(st.x, st.y);
        }
        if (each && colours) SetColor(colours[i]);
        Vertex(v[i]);
    }
    glEnd();
    if (textured) Disable_Textura(texture);
    if (!quality) return;

    quality->area = quality->second = 1;
    if (n < 3) return;
    vector2D q[3];
    bool seen[3];
    for (int i = 0; i < 3; i++) cvar_a2D(v[i], q[i], seen[i], true);
    // The area is that of the parallelogram on edges 0-1 and 1-2: projected corners (0, 0), (10,
    // 0) and (10, 5) give 50. It stays 1 when none of the three is seen.
    if (seen[0] || seen[1] || seen[2])
        quality->area = std::fabs(Producto_Vectorial(q[1] - q[0], q[2] - q[1]));
}

void IDCOpenGL::Triangulo_Textura(const vector3D* v, const vector2D* picture, TTexturaIG& texture,
                                  const TColorIG& color, double) {
    const bool textured = color_bits >= 16;
    // The colour counts only below 16 bits, where the triangle is filled without its picture.
    if (!textured) SetColor(color);
    glBegin(GL_POLYGON);
    for (int i = 0; i < 3; i++) {
        vector2D st;
        if (textured && texture.cvar(picture[i], st)) glTexCoord2d(st.x, st.y);
        Vertex(v[i]);
    }
    glEnd();
    if (textured) Disable_Textura(texture);
}

void IDCOpenGL::Polygon_Textura(const vector3D* v, const vector2D* picture, int n, TTexturaIG& texture,
                                bool convert) {
    std::vector<vector2D> st(picture, picture + max_i(n, 0));
    bool textured = Textured(texture);
    // One corner that cannot be converted ends the loop and the whole polygon is drawn without its
    // picture, in the current colour.
    for (int i = 0; i < n && convert && textured; i++) textured = texture.cvar(picture[i], st[size_t(i)]);
    if (textured) {
        SetColor3(1, 1, 1);
        Enable_Textura(texture);
    }
    glBegin(GL_POLYGON);
    for (int i = 0; i < n; i++) {
        if (textured) glTexCoord2d(st[size_t(i)].x, st[size_t(i)].y);
        Vertex(v[i]);
    }
    glEnd();
    if (textured) Disable_Textura(texture);
}

void IDCOpenGL::Rectangle_Textura(const vector3D& a, const vector3D& b, const vector3D& c, const vector3D& d,
                                  TTexturaIG& texture) {
    // The share of the texture's side that the picture fills: height 300 at scale 1 in a texture
    // of size 512 gives about 0.586. Without a size it is 1, which avoids the division.
    const double t = texture.size > 0 ? texture.height * texture.scale / texture.size : 1;
    const vector3D corners[] = {a, b, c, d};
    const vector2D st[] = {{0, t}, {1, t}, {1, 0}, {0, 0}};
    Polygon_Textura(corners, st, 4, texture, false);
}

void IDCOpenGL::SetBitmapFondo(TTexturaIG& texture) {
    if (texture.size <= 0) return;
    // With both matrices at identity, corners at -1 and 1 reach the edges of the viewport. They
    // are not restored, so the scene's own must be set again afterwards.
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    SetColor3(1, 1, 1);
    Enable_Textura(texture);
    const double w = texture.width, h = texture.height;
    const vector2D corners[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}},
                   picture[] = {{0, h}, {w, h}, {w, 0}, {0, 0}};
    glBegin(GL_QUADS);
    for (int i = 0; i < 4; i++) {
        vector2D st;
        texture.cvar(picture[i], st);
        texture.kind == 2 ? glTexCoord2d(st.x, st.y) : glTexCoord1d(st.y);
        // Depth 0.995 lies just before the far limit of 1, so that what is drawn later with a
        // depth test appears in front.
        Vertex({corners[i], 0.995});
    }
    glEnd();
    Disable_Textura(texture);
}

void IDCOpenGL::PintaSenyal3D(const vector3D& position, float scale, float heading, float tilt, float z_scale,
                              TDibIG& dib, int flags) {
    // Refuses a NaN as well as scales too small to divide by.
    if (!(scale >= 0.00001f)) return;
    constexpr double kDegrees = 180 / std::numbers::pi;
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    glTranslated(position.x, position.y, position.z);
    glScalef(1 / scale, 1 / scale, z_scale / scale);
    glRotated(heading * kDegrees, 0, 0, 1);

    const bool upright = !(flags & 1) && tilt >= 0.8f, with_alpha = flags & 2;
    // The sign is built standing in the xz plane. A tilt of 90 degrees leaves it so, and a tilt of
    // 0 lays it flat.
    if (!upright) glRotated(tilt * kDegrees - 90, 1, 0, 0);
    // Half sizes, 6 unless flag 4 takes them from the picture, whose height may be negative.
    // Raised by 16, an upright sign of the fixed size spans 10 to 22 and so rests on the post,
    // drawn from 0 to 10.
    const float w = flags & 4 ? float(dib.Width()) / 2 : 6,
                h = flags & 4 ? float(std::abs(dib.Height())) / 2 : 6, lift = upright ? 16 : 0;
    if (upright && !with_alpha) {
        SetColor(TColoresIG::Black);
        LineWidth(2);
        Line({0, 0, 0}, {0, 0, 10});
    }
    SetColor3(1, 1, 1);
    if (BindTexture(dib, false, with_alpha)) {
        SetMatrixTextureIntsD(1, 1);
        float v[] = {-w, 0, lift + h, w, 0, lift + h, w, 0, lift - h, -w, 0, lift - h};
        short st[] = {0, 0, 1, 0, 1, 1, 0, 1};
        DrawElementsV_t(v, GL_FLOAT, st, GL_SHORT, 4, GL_POLYGON, 0);
    }
    UnBindTexture();
    // The pop must act on the model matrix, whichever mode the texture calls have left.
    glMatrixMode(GL_MODELVIEW);
    glPopMatrix();
}
