/*
 * Keeps the OpenGL state for drawing in a window: frames, matrices, pens, brushes, clipping and
 * simple text. SetWindow comes first and needs a current rendering context; it records the context
 * number by which BindTexture recognises stale textures. IniPaint then starts each frame. Pen and
 * brush share the current colour and texture, so UsePen and UseBrush restore their own state after
 * other drawing. Apart from SetClipDoble's plane and the modes set by callers, matrix functions
 * end with the model matrix selected, and later calls count on that.
 */
#include "drawing/opengl/IDCOpenGL.h"

#include <GL/gl.h>
#include <GL/glu.h>

#include <cstring>

#include "drawing/opengl/TTexturasCondenadas.h"

namespace {

// Bytes of colours become fractions of 256.
constexpr float kByte = 1 / 256.f;

void Load(const TMatriz4& matrix) {
    double m[16];
    matrix.llena16(m);
    glLoadMatrixd(m);
}

void Multiply(const TMatriz4& matrix) {
    double m[16];
    matrix.llena16(m);
    glMultMatrixd(m);
}

void Enable(int what, bool on) { on ? glEnable(GLenum(what)) : glDisable(GLenum(what)); }

// The matrices of now; the viewport of the window, or one that gives coordinates from -1 to 1.
struct GLProjection {
    // The default view makes gluProject return -1 to 1 instead of pixels. The real viewport is
    // kept beside it, because depth is read by pixel.
    explicit GLProjection(bool in_window) {
        glGetDoublev(GL_MODELVIEW_MATRIX, model);
        glGetDoublev(GL_PROJECTION_MATRIX, projection);
        glGetIntegerv(GL_VIEWPORT, window);
        if (in_window) std::copy(window, window + 4, view);
    }
    double model[16], projection[16];
    int window[4] = {}, view[4] = {-1, -1, 2, 2};
};

}  // namespace

// ---- The window and its frames ----

IDCOpenGL::~IDCOpenGL() { Cerrar(); }

void IDCOpenGL::Cerrar() {
    TexturasCondenadas().Forget();
    window = nullptr;
    device_context = 0;
}

bool IDCOpenGL::SetWindow(void* new_window, int& bits, const TColorIG&, TRectIG& area, int, DString& error,
                          const char*) {
    // Without a current context this returns null. Nothing in the object has been changed by then.
    if (!glGetString(GL_VERSION)) {
        error = "The display has no OpenGL";
        return false;
    }
    window = new_window;
    rect = area;
    SetViewport({0, 0, area.Ancho(), area.Alto()});  // the window may have had another size so far
    color_bits = bits = 32;
    generation_ = auto_idgl;
    return true;
}

bool IDCOpenGL::SetDC(unsigned, int&, const TColorIG&, TRectIG&, int, DString& error, int, int, const char*) {
    error = "OpenGL draws only into windows";
    return false;
}

// The new number makes textures of the old context stale. This object adopts it only at the next
// SetWindow.
void IDCOpenGL::Incrementa_idgl() {
    auto_idgl++;
    TexturasCondenadas().Forget();
}

void IDCOpenGL::Cierra_OpenGL() { TexturasCondenadas().Borra_Texturas_Condenadas(); }
void IDCOpenGL::DeleteGlobals() { TexturasCondenadas().Abandon(); }

void IDCOpenGL::IniPaint() {
    if (clear_frame) IniPaintClear();
    // Filled faces are pushed back slightly, so lines drawn in the same plane stay visible.
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(1, 1);
    bound_texture = -1;  // it may be one of those that go now
    TexturasCondenadas().Borra_Texturas_Condenadas();
}

void IDCOpenGL::IniPaintClear() {
    glClear(clear_mode == 1 ? GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT : GL_DEPTH_BUFFER_BIT);
}

void IDCOpenGL::Flush() {
    glFlush();
    glFinish();
}

void IDCOpenGL::SetClearColor(const TColorIG& c) {
    glClearColor(float(c.Red()) * kByte, float(c.Green()) * kByte, float(c.Blue()) * kByte, 0);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

void IDCOpenGL::SetViewport(const TRectIG& r) { glViewport(r.left, r.top, r.Ancho(), r.Alto()); }

// Only the viewport follows at once. Matrices derived from rect have to be set again.
void IDCOpenGL::Cambia_Tamanyo(int width, int height) {
    rect.right = width;
    rect.bottom = height;
    glViewport(0, 0, width, height);
}

void IDCOpenGL::DebugTestOpenGL() {
    static constexpr float kColours[][3] = {{1, 1, 0},    {0, 0, 0},          {0.5f, 0.5f, 1},
                                            {0.5f, 1, 1}, {0.5f, 0.5f, 0.5f}, {0.5f, 1, 0.5f}};
    static unsigned repaint = 0;
    // The colours take turns, so a repaint shows as a change of background.
    const auto& c = kColours[repaint++ % std::size(kColours)];
    glClearColor(c[0], c[1], c[2], 0);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glColor3f(1, 0, 0);
    glBegin(GL_LINES);
    glVertex2i(0, 0);
    glVertex2i(100, 100);
    glVertex2i(0, 100);
    glVertex2i(100, 0);
    glEnd();
}

bool IDCOpenGL::Exporta_Dib(TDibIG& dib) {
    if (!dib.Crea(rect.Ancho(), rect.Alto(), 24, 321)) return false;
    // Rows are padded to 4 bytes: 5 pixels of 3 bytes take 16 bytes, not 15.
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(0, 0, rect.Ancho(), rect.Alto(), GL_BGR, GL_UNSIGNED_BYTE, dib.GetBits());
    // OpenGL delivers the lowest row first, so the bitmap's direction is set after reading.
    dib.SetYDirection(false);
    return true;
}

// ---- Matrices ----

void IDCOpenGL::SetMatrix_IdentityPant(bool y_up) {
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    const double w = rect.Ancho(), h = rect.Alto();
    if (y_up)
        glOrtho(0, w, 0, h, -1, 1);
    else
        glOrtho(0, w, h, 0, -1, 1);
    view_scale = 1;
}

void IDCOpenGL::SetMatrizOpenGL(const TMatriz4& new_model, const TMatriz4& projection, bool multiply,
                                bool camera) {
    model = new_model;
    if (perspective) {
        glMatrixMode(GL_PROJECTION);
        Load(projection);
        // Multiplies onto the projection just loaded rather than replacing it. The height is at
        // least 1, so a flat window does not divide by zero.
        if (camera)
            gluPerspective(field_of_view, float(rect.right) / float(max_i(rect.bottom, 1)), near_plane,
                           far_plane);
        glMatrixMode(GL_MODELVIEW);
        Load(model);
        return;
    }
    // For a plane, both matrices are merged into the model matrix, and `model` keeps the product.
    // With `multiply`, what is already loaded stays underneath.
    model = projection * new_model;
    if (!multiply) {
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
    }
    glMatrixMode(GL_MODELVIEW);
    if (!multiply) glLoadIdentity();
    Multiply(model);
}

void IDCOpenGL::GetMatrizOpenGL(TMatriz4& model_view, TMatriz4& projection) const {
    const GLProjection now(true);
    model_view.Lee16(now.model);
    projection.Lee16(now.projection);
}

// Needs a matching Pop2Matrix. OpenGL guarantees only two levels on the projection stack, so
// nesting has to stay shallow.
void IDCOpenGL::Push2Matrix() {
    glMatrixMode(GL_PROJECTION);
    glPushMatrix();
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
}

void IDCOpenGL::Push2Matrix_Identity1() {
    glMatrixMode(GL_PROJECTION);
    glPushMatrix();
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    glLoadIdentity();
}

void IDCOpenGL::Push2Matrix_IdentityPant(bool y_up) {
    Push2Matrix_Identity1();
    SetMatrix_IdentityPant(y_up);
}

void IDCOpenGL::Push2MatrixMult(const TMatriz4& matrix) {
    Push2Matrix();
    // Affects the model matrix only, which Push2Matrix leaves selected.
    Multiply(matrix);
}

void IDCOpenGL::Pop2Matrix() {
    glMatrixMode(GL_PROJECTION);
    glPopMatrix();
    glMatrixMode(GL_MODELVIEW);
    glPopMatrix();
}

void IDCOpenGL::SetMatrixTextureIntsD(float width, float height) {
    // Written as a negation so that NaN is refused, too.
    if (!(width >= 0.01f && height >= 0.01f)) return;
    glMatrixMode(GL_TEXTURE);
    glLoadIdentity();
    glScalef(1 / width, 1 / height, 1);
    glMatrixMode(GL_MODELVIEW);
}

void IDCOpenGL::SetMatrixTextureInts(int width, int height) {
    if (wFORCE_TEXTURES_2N2M && !Es2n2m({0, 0, width, height}, 2 * max_i(width, height), 2)) {
        width = max_i(PowerOfTwoSide(width), 2) | 1;
        height = max_i(PowerOfTwoSide(height), 2) | 1;
    }
    SetMatrixTextureIntsD(float(width), float(height));
}

bool IDCOpenGL::SetMatrixTextureCyCx(int levels, int size, int cy, int cx) {
    if (levels == 0 || levels >= 21) return false;
    glMatrixMode(GL_TEXTURE);
    glLoadIdentity();
    // The last matrix call acts first on a coordinate. For 2 levels, cx 5 and size 256, pixel 128
    // becomes 0.5, moves to 1.5 because 5 & 3 is 1, and ends at 0.375 of the ancestor. Negative
    // levels leave only the division by size.
    if (levels > 0) {
        const int tiles = 1 << levels;
        glScaled(1.0 / tiles, 1.0 / tiles, 1);
        glTranslated(cx & (tiles - 1), cy & (tiles - 1), 0);
    }
    if (size) glScaled(1.0 / size, 1.0 / size, 1);
    glMatrixMode(GL_MODELVIEW);
    return true;
}

void IDCOpenGL::PushMatrixTexture() {
    glMatrixMode(GL_TEXTURE);
    glPushMatrix();
    glMatrixMode(GL_MODELVIEW);
}

void IDCOpenGL::PopMatrixTexture() {
    glMatrixMode(GL_TEXTURE);
    glPopMatrix();
    glMatrixMode(GL_MODELVIEW);
}

void IDCOpenGL::cvar_a2D(const vector3D& p, vector3D& out, bool& visible, bool in_window) const {
    visible = false;
    const GLProjection now(in_window);
    double x = 0, y = 0, z = 0;
    if (!gluProject(p.x, p.y, p.z, now.model, now.projection, now.view, &x, &y, &z)) return;
    // OpenGL counts y from the bottom, hence the flip for windows. Without perspective, the depth
    // of 0 to 1 is centred on 0.
    out = in_window ? vector3D(x, rect.bottom - y, z) : vector3D(x, y, perspective ? z : z - 0.5);
    // Refuses NaN and far negative positions before they are converted to whole pixels.
    if (!(x >= -1e6 && y >= -1e6)) return;

    // The depth lies in the window in any case.
    const double pixel_x = in_window ? x : now.window[0] + (x + 1) / 2 * now.window[2];
    const double pixel_y = in_window ? y : now.window[1] + (y + 1) / 2 * now.window[3];
    // A point at exactly the stored depth counts as hidden. Outside the window the depth reads 33,
    // which any point would beat, so the next test rules those out for window coordinates.
    visible = z < ReadDepthComponent(TruncInt(std::floor(pixel_x)), TruncInt(std::floor(pixel_y)));
    if (in_window && (x < 0 || y < 0 || x > rect.right || y > rect.bottom)) visible = false;
    if (perspective && z > 1) visible = false;
}

void IDCOpenGL::cvar_a2D(const vector3D& p, vector2D& out, bool& visible, bool in_window) const {
    // Starts from the caller's value, so a failed projection leaves it unchanged.
    vector3D all(out, 0);
    cvar_a2D(p, all, visible, in_window);
    out = all.vec2D();
}

bool IDCOpenGL::cvar_inv(const vector3D& win, vector3D& out, bool in_window) const {
    const GLProjection now(in_window);
    vector3D p;
    if (!gluUnProject(win.x, rect.Alto() - win.y, win.z, now.model, now.projection, now.view, &p.x, &p.y,
                      &p.z))
        return false;
    out = p;
    return true;
}

float IDCOpenGL::ReadDepthComponent(int x, int y) const {
    // glReadPixels writes nothing for a pixel outside the window, so this value survives as the
    // sign of it.
    float depth = 33;
    glReadPixels(x, y, 1, 1, GL_DEPTH_COMPONENT, GL_FLOAT, &depth);
    return depth;
}

// ---- Pens, brushes and modes ----

void IDCOpenGL::SetColor(const TColorIG& c) {
    glColor4f(float(c.Red()) * kByte, float(c.Green()) * kByte, float(c.Blue()) * kByte,
              float(c.Alpha()) * kByte);
}

void IDCOpenGL::SetColor3(float red, float green, float blue) { glColor3f(red, green, blue); }

void IDCOpenGL::SetPen(const TColorIG& color, int width, int style, TDibIG* pattern,
                       const TColorIG& background) {
    pen_style = style;
    pen_color = color;
    pen_pattern = pattern;
    if (background != kNoColour && style && pattern && pattern->Bits_Per_Pixel() == 32 &&
        pattern->EsSoloGrises()) {
        // The copy is reused while the pattern's address and both colours stay the same; changed
        // pixels are not compared.
        if (two_colours_of_ != pattern || two_colours_pen_ != color || two_colours_back_ != background) {
            two_colours_.Asigna(*pattern);
            two_colours_.SustituyeColoresBN(background, color);
            two_colours_.nom_fitx = "dibStyle_ST2";
            // As a mask it would be tinted with the pen colour instead of showing its own two.
            two_colours_.is_mask = false;
            two_colours_of_ = pattern;
            two_colours_pen_ = color;
            two_colours_back_ = background;
        }
        pen_pattern = &two_colours_;
    }
    // Width 8 becomes 5 and width 20 becomes 15; for style 1237 they become 4 and 5. The result is
    // at least 1.
    if (style == 1236) width = width < 10 ? max_i(width - 3, 1) : int(width * 0.75);
    if (style == 1237) width = width < 10 ? max_i(width - 4, 1) : int(width * 0.25);
    UsePen();
    LineWidth(float(width));
}

void IDCOpenGL::UsePen() {
    if (hatch_bound) UnBindTexture();
    SetColor(pen_color);
}

void IDCOpenGL::SetBrush(const TColorIG& color, const unsigned char* hatch, int index) {
    brush_color = color;
    hatch_index = hatch && index >= 0 && index < int(std::size(hatches_)) ? index : -1;
    // Built once for an index and then kept, so an index must stand for the same hatch throughout.
    if (hatch_index >= 0 && !hatches_[index].Es_Ok()) {
        TDibIG& dib = hatches_[index];
        if (!dib.Crea(32, -32, 8)) return;
        for (int y = 0; y < 32; y++)
            for (int x = 0; x < 32; x++) dib.SetPixelIndex(x, y, hatch[y % 8] >> x % 8 & 1 ? 255 : 0);
        dib.is_mask = true;
    }
    UseBrush();
}

void IDCOpenGL::UseBrush() {
    if (hatch_bound) UnBindTexture();
    // Stays in force for a plain brush, and also if the hatch cannot be bound.
    SetColor(brush_color);
    if (hatch_index < 0) return;
    SetMatrixTextureInts(32, 32);
    bound_texture = -1;  // blending has to be set again
    if (!BindTexture(hatches_[hatch_index], false, true)) return;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_REPEAT);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_REPEAT);
    // BindTexture has made the colour white. The brush colour returns without its alpha, so the
    // hatch alone decides what is covered.
    TColorIG opaque = brush_color;
    opaque.SetAlpha(255);
    SetColor(opaque);
    hatch_bound = true;
}

void IDCOpenGL::LineWidth(float width) {
    line_width = TruncInt(width);
    glLineWidth(width);
}

void IDCOpenGL::Init_Colors() {
    glDisable(GL_TEXTURE_2D);
    bound_texture = -1;
}

void IDCOpenGL::SetDepthTest(bool on) { Enable(GL_DEPTH_TEST, on); }
void IDCOpenGL::SetDepthFuncEqual(bool on) { glDepthFunc(on ? GL_LEQUAL : GL_LESS); }
// Clamping replaces clipping, hence the inversion. It lifts the far plane as well as the near one.
void IDCOpenGL::SetNearClipping(bool on) { Enable(GL_DEPTH_CLAMP, !on); }
void IDCOpenGL::ResetZBuffer() { glClear(GL_DEPTH_BUFFER_BIT); }

void IDCOpenGL::SetBlend(bool on) {
    Enable(GL_BLEND, on);
    if (on) glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
}

void IDCOpenGL::SetAntiAliasLines(bool on) {
    Enable(GL_LINE_SMOOTH, on);
    glDepthMask(!on);  // a faint edge must not hide the next short piece of its line
    SetBlend(on);
    // With blending on, a pen colour of alpha 0 would leave no trace, so it is drawn opaque.
    if (on && !pen_color.Alpha()) SetColor(pen_color.color | 0xFF000000);
}

void IDCOpenGL::SetAntiAliasPolygons(bool on) {
    Enable(GL_POLYGON_SMOOTH, on);
    SetBlend(on);
    if (on && !pen_color.Alpha()) SetColor(pen_color.color | 0xFF000000);
}

void IDCOpenGL::CullFace(int mode) {
    Enable(GL_CULL_FACE, mode != 0);
    if (mode) glCullFace(mode > 0 ? GL_FRONT : GL_BACK);
}

void IDCOpenGL::ColorMask(bool red, bool green, bool blue, bool alpha) {
    glColorMask(red, green, blue, alpha);
}
void IDCOpenGL::glShadeModel_Smooth(bool on) { glShadeModel(on ? GL_SMOOTH : GL_FLAT); }

// Stored in the bound texture itself, so it lasts when that one is bound again. The right texture
// must be bound before the call.
void IDCOpenGL::glSetHalftone(bool smooth) {
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, smooth ? GL_LINEAR : GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, smooth ? GL_LINEAR : GL_NEAREST);
}

void IDCOpenGL::SetClipRectXY(const TRectIGd& r) {
    // A plane keeps the points where its sum is not negative: with right = 100, -x + 100 keeps x
    // up to 100. Here top is the larger y. OpenGL fixes the planes with the model matrix of this
    // moment, so set that first.
    const double planes[][4] = {
        {0, -1, 0, r.top}, {0, 1, 0, -r.bottom}, {-1, 0, 0, r.right}, {1, 0, 0, -r.left}};
    for (unsigned i = 0; i < 4; i++) {
        glEnable(GL_CLIP_PLANE0 + i);
        glClipPlane(GL_CLIP_PLANE0 + i, planes[i]);
    }
}

void IDCOpenGL::CancelClipRectXY() {
    // Plane 1 is among them, so this ends SetClipDoble as well.
    for (unsigned i = 0; i < 4; i++) glDisable(GL_CLIP_PLANE0 + i);
}

void IDCOpenGL::SetClipDoble(int) {
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    // Under the identity, x >= 0 is the right half. Both matrices stay the identity, so the caller
    // loads its own afterwards.
    const double right_half[] = {1, 0, 0, 0};
    glClipPlane(GL_CLIP_PLANE1, right_half);
    glEnable(GL_CLIP_PLANE1);
}

// ---- Text ----

void IDCOpenGL::Pinta_Texto_3D(const vector3D& p, const char* text, bool) {
    if (text_off || font_base < 0 || !text || !*text) return;
    vector3D seen;
    bool visible = false;
    cvar_a2D(p, seen, visible, false);
    // Text starting outside the view is skipped, as its raster position would be invalid.
    // `visible` is not consulted, so covered text is still sent.
    if (!(std::fabs(seen.x) < 1 && std::fabs(seen.y) < 1 && std::fabs(seen.z) < 1)) return;
    glRasterPos3d(p.x, p.y, p.z);
    glPushAttrib(GL_LIST_BIT);
    // Character codes are added to the base: code 65 calls list font_base + 65. The attribute
    // stack gives other lists their old base back.
    glListBase(GLuint(font_base));
    glCallLists(GLsizei(std::strlen(text)), GL_UNSIGNED_BYTE, text);
    glPopAttrib();
}
