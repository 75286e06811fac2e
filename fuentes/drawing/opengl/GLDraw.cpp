// Lines, pixels, pictures and arrays of vertices in OpenGL.
#include <GL/gl.h>

#include "drawing/opengl/IDCOpenGL.h"

namespace {

constexpr uint8_t kTriangles[] = {0, 1, 2, 0, 2, 3};  // of a quad
constexpr uint16_t BlitIndices[] = {0, 1, 2, 3};

// OpenGL keeps just the pointer: the array must live until the draw call. The stride of 0 means
// vertices without gaps.
void Vertices(const void* v, int type, int components) {
    glEnableClientState(GL_VERTEX_ARRAY);
    glVertexPointer(components, GLenum(type), 0, v);
}

void Disable_Arrays() {
    glDisableClientState(GL_VERTEX_ARRAY);
    glDisableClientState(GL_COLOR_ARRAY);
    glDisableClientState(GL_TEXTURE_COORD_ARRAY);
}

// Vertices alone: other arrays may still point to what is gone.
void OnlyVertices(const void* v, int type, int components) {
    Disable_Arrays();
    Vertices(v, type, components);
}

// An array that is used when there is one, and else off.
void Colours(const void* colours) {
    if (!colours) return glDisableClientState(GL_COLOR_ARRAY);
    glEnableClientState(GL_COLOR_ARRAY);
    // The four bytes of each colour are read in memory order as red, green, blue and alpha.
    glColorPointer(4, GL_UNSIGNED_BYTE, 0, colours);
}

void TexCoords(const void* texcoords, int type) {
    if (!texcoords) return glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    glEnableClientState(GL_TEXTURE_COORD_ARRAY);
    glTexCoordPointer(2, GLenum(type), 0, texcoords);
}

// Packed x, y, z as Vertices expects them. A negative n gives an empty list.
std::vector<float> Floats(const vector3D* points, int n) {
    std::vector<float> xyz;
    xyz.reserve(size_t(max_i(n, 0)) * 3);
    for (int i = 0; i < n; i++)
        xyz.insert(xyz.end(), {float(points[i].x), float(points[i].y), float(points[i].z)});
    return xyz;
}

// The colour of a picture that is drawn as it is, or of a mask.
void Picture_Colour(IDCOpenGL& gl, const TColorIG* color, int alpha) {
    TColorIG c = color ? *color : TColoresIG::White;
    c.SetAlpha(std::clamp(alpha, 0, 255));
    if (color)
        gl.SetColor(c);
    else
        glColor4f(1, 1, 1, float(c.Alpha()) / 255);
}

// Mixes what is drawn next with what is there; the alpha that its colour needs.
int Mix(IDCOpenGL& gl, int alpha) {
    gl.SetBlend(true);
    // 257 isn't an alpha but asks for multiplying: 0.5 drawn over 0.8 leaves 0.4, and white
    // changes nothing. The colour then gets 255, since alpha has no part in this.
    if (alpha != 257) return alpha;
    glBlendFunc(GL_DST_COLOR, GL_ZERO);  // darkens it
    return 255;
}

}  // namespace

// ---- Lines ----

void IDCOpenGL::Polyline_Adv(const TPointIG* points, int n, const TColorIG* colours, bool smooth) {
    if (n < 2) return;
    UsePen();
    const bool fading = pen_style >= 1240 && pen_style <= 1242;
    // These styles are drawn wider, cut to whole pixels: 4 becomes 5, while 1 stays 1.
    const int width = fading ? int(line_width * 1.3) : line_width;
    // The pen's own pattern goes before the one that belongs to its style.
    TDibIG* pattern = pen_pattern ? pen_pattern : StandardIDCStyles.GetDibLineStyleId(pen_style, line_width);
    // An alpha of 0 in the pen means that none was given, so the line is opaque.
    const int alpha = pen_color.Alpha() ? pen_color.Alpha() : 255;

    // Below, the pattern is read along the line with one coordinate. A pattern with several rows,
    // or with a single column, can't be shown that way and goes to Polyline_Adv_Gorda, as do thick
    // lines and fading ones without a pattern.
    const bool high = pattern && (std::abs(pattern->Height()) > 1 || pattern->Width() == 1);
    if (line_width > 6 || (!pattern && fading) || high) {
        Polyline_Adv_Gorda(points, n, colours, smooth && !pattern, pattern, alpha, width);
        return;
    }

    std::vector<float> xy, along;
    std::vector<uint32_t> inks;  // colours without an alpha would vanish where it counts
    double distance = 0;
    for (int i = 0; i < n; i++) {
        // The running length becomes the texture coordinate, so the pattern goes on through the
        // corners instead of starting again at each. If DistanciaTx gives 50 and then 10, three
        // points get 0, 50 and 60.
        if (i) distance += DistanciaTx(points[i - 1], points[i]);
        // The middle of the pixel, or rounding may choose its neighbour.
        xy.insert(xy.end(), {float(points[i].x) + 0.5f, float(points[i].y) + 0.5f});
        along.push_back(float(distance));
        // The alpha is put in with OR, so it adds to bits that the colour already has there. With
        // a pattern the vertices are opaque and the pen's alpha isn't used.
        if (colours) inks.push_back(colours[i].color | uint32_t(pattern ? 255 : alpha) << 24);
    }
    if (pattern && BindTexture(*pattern, false, true)) {
        // The lengths run far beyond one pattern; repeating starts it again each time.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_REPEAT);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_REPEAT);
        glSetHalftone(false);
        // The pattern grows with the line: 8 pixels at a width of 3 repeat every 24.
        SetMatrixTextureIntsD(float(pattern->Width()) * float(width), 1);
        glEnableClientState(GL_TEXTURE_COORD_ARRAY);
        glTexCoordPointer(1, GL_FLOAT, 0, along.data());
        TColorIG opaque = pen_color;
        opaque.SetAlpha(255);
        SetColor(opaque);
    }
    SetBlend(pattern || alpha != 255);
    if (smooth && !pattern) SetAntiAliasLines(true);
    // Without colours the array is switched off and the current colour holds for the whole line.
    Colours(colours ? inks.data() : nullptr);
    Vertices(xy.data(), GL_FLOAT, 2);
    glDrawArrays(GL_LINE_STRIP, 0, n);
    // The arrays point into vectors that end with this call, so they are switched off before it
    // returns.
    Disable_Arrays();
    if (smooth && !pattern) SetAntiAliasLines(false);
    if (pattern) UnBindTexture();
    SetBlend(false);
}

void IDCOpenGL::Line(const vector3D& a, const vector3D& b) {
    // A local array is enough, because glDrawArrays has read the vertices when it returns.
    const float ends[] = {float(a.x), float(a.y), float(a.z), float(b.x), float(b.y), float(b.z)};
    OnlyVertices(ends, GL_FLOAT, 3);
    glDrawArrays(GL_LINES, 0, 2);
}

void IDCOpenGL::Polyline(const vector3D* points, int n) {
    const std::vector<float> xyz = Floats(points, n);
    OnlyVertices(xyz.data(), GL_FLOAT, 3);
    // A negative count is an error in OpenGL; 0 draws nothing.
    glDrawArrays(GL_LINE_STRIP, 0, max_i(n, 0));
    glDisableClientState(GL_VERTEX_ARRAY);
}

// These three belong together: start, the vertices, end. Between glBegin and glEnd OpenGL accepts
// little more than vertices and their attributes, so other drawing has to wait for PolylineEnd.
void IDCOpenGL::PolylineStart() { glBegin(GL_LINE_STRIP); }
void IDCOpenGL::AddVertex(const vector3D& p) { ::glVertex3f(float(p.x), float(p.y), float(p.z)); }
void IDCOpenGL::PolylineEnd() { glEnd(); }

// ---- Pixels and faces ----

void IDCOpenGL::SetPixel(int x, int y, const TColorIG& c) {
    const IDC::TDot dot{{x, y}, c};
    SetPixels({&dot, 1});
}

// All dots go out in one draw call, each with its own colour, which is far cheaper than a SetPixel
// for each.
void IDCOpenGL::SetPixels(std::span<const IDC::TDot> dots) {
    std::vector<float> middles;
    std::vector<TColorIG> colours;
    for (const auto& [at, color] : dots) {
        // Pixel 7 is drawn at 7.5, its middle, so that rounding can't move it to a neighbour.
        middles.insert(middles.end(), {float(at.x) + 0.5f, float(at.y) + 0.5f});
        colours.push_back(color);
    }
    // With a texture still bound, the points would be drawn through it instead of in their plain
    // colours.
    if (hatch_bound) UnBindTexture();
    OnlyVertices(middles.data(), GL_FLOAT, 2);
    Colours(colours.data());
    glDrawArrays(GL_POINTS, 0, int(dots.size()));
    glDisableClientState(GL_COLOR_ARRAY);
}

void IDCOpenGL::SetPixelA(int x, int y, const TColorIG& c, int alpha) {
    SetBlend(true);
    // The alpha is cut to a byte before the shift: 300 gives 255 and -5 gives 0. It is joined with
    // OR, so the colour should come with its own alpha bits at zero.
    SetPixel(x, y, c.color | uint32_t(std::clamp(alpha, 0, 255)) << 24);
    SetBlend(false);
}

// GL_POLYGON is dependable for convex outlines alone. Without colours the current one fills it;
// the last two arguments have no effect.
void IDCOpenGL::Polygon(const vector3D* points, int n, const TColorIG* colours, int, bool) {
    const std::vector<float> xyz = Floats(points, n);
    OnlyVertices(xyz.data(), GL_FLOAT, 3);
    Colours(colours);
    glDrawArrays(GL_POLYGON, 0, max_i(n, 0));
    glDisableClientState(GL_COLOR_ARRAY);
}

// The corners must follow each other round the edge; crosswise they would give a bow tie.
void IDCOpenGL::Rectangle(const vector3D& a, const vector3D& b, const vector3D& c, const vector3D& d) {
    glBegin(GL_QUADS);
    for (const vector3D* p : {&a, &b, &c, &d}) AddVertex(*p);
    glEnd();
}

// ---- Pictures ----

bool IDCOpenGL::StretchDIBits(const TRectIG& dst, const TRectIG& src, const TDibIG& picture,
                              const TColorIG* color, int alpha) {
    TDibIG& dib = const_cast<TDibIG&>(picture);  // it keeps its texture
    const int width = dib.Width(), height = std::abs(dib.Height());
    if (!width || !height || !BindTexture(dib, false, true)) return false;
    // A negative alpha and 255 both draw opaque and leave the blending as it is. Other values
    // switch it on, with 257 as the darkening case of Mix.
    if (alpha >= 0 && alpha != 255) alpha = Mix(*this, alpha);
    Picture_Colour(*this, color, alpha < 0 ? 255 : alpha);

    // A strip needs its corners in zigzag: right bottom, right top, left bottom, left top. The
    // texture coordinates below follow the same order, or the picture would be twisted.
    const float corners[] = {float(dst.right), float(dst.bottom), float(dst.right), float(dst.top),
                             float(dst.left),  float(dst.bottom), float(dst.left),  float(dst.top)};
    const int texcoords[] = {src.right, src.bottom, src.right, src.top,
                             src.left,  src.bottom, src.left,  src.top};
    // The texture coordinates are pixels of the picture; this matrix brings them to the 0 to 1
    // that OpenGL looks up.
    SetMatrixTextureInts(width, height);
    Colours(nullptr);
    TexCoords(texcoords, GL_INT);
    Vertices(corners, GL_FLOAT, 2);
    glDrawElements(GL_TRIANGLE_STRIP, 4, GL_UNSIGNED_SHORT, BlitIndices);
    Disable_Arrays();
    UnBindTexture();
    return true;
}

// The target rectangle isn't used: the place on the screen comes from a matrix in the options,
// applied to the corners of the source.
bool IDCOpenGL::StretchDIBits_Adv(const TRectIG&, const TRectIG& src, const TDibIG& picture,
                                  const TAdvStetchDIBitsData* options, const TColorIG* color) {
    using TData = TAdvStetchDIBitsData;
    TDibIG& dib = const_cast<TDibIG&>(picture);
    const int width = dib.Width(), height = std::abs(dib.Height());
    if (width <= 1 || !height || !options || !BindTexture(dib, false, true)) return false;

    // Neighbouring tiles overlap by a pixel.
    TRectIG grown = src;
    // Sides that already lie on the picture's edge don't grow: in a picture 512 wide, 0 to 256
    // becomes 0 to 257. The growth moves the corners on the screen, while the texture coordinates
    // below stay those of src.
    if (width > 32) {
        grown.left -= grown.left > 0;
        grown.top -= grown.top > 0;
        grown.right += grown.right < width;
        grown.bottom += grown.bottom < height;
    }
    const TPointIG from[] = {{grown.left, grown.top},
                             {grown.left, grown.bottom},
                             {grown.right, grown.bottom},
                             {grown.right, grown.top}};
    std::vector<float> corners;  // x, y, z, w
    for (const TPointIG& p : from) {
        // With no matrix at all the four corners coincide here, and nothing shows.
        vector3D at(-1, -1, 1);
        if (options->matriz) {
            at = *options->matriz * vector3D(p.x, p.y, 1);
            // The third value becomes w, by which OpenGL divides x and y and corrects the texture
            // for perspective. Unless the matrix is marked as projective it has to be 1, or the
            // picture would be scaled by it.
            if (!(options->flags & TData::Projective)) at.z = 1;
        } else if (const TMatriz3int* matrix = options->matriz_gl ? options->matriz_gl : options->intMatrix) {
            at = vector3D(matrix->cvar(p).vec2D(), 1);
        }
        corners.insert(corners.end(), {float(at.x), float(at.y), 0, float(at.z)});
    }
    // Each corner takes four floats, so y of the first is at 1 and y of the fourth at 3 * 4 + 1 =
    // 13. Different heights mean that the upper edge is slanted.
    constexpr int kFirstY = 1, kLastY = 13;                                       // of both upper corners
    if (dib.is_mask && corners[kFirstY] != corners[kLastY]) glSetHalftone(true);  // or letters are ragged

    // The alpha in the options counts just when its flag is set; else the picture is opaque.
    Picture_Colour(*this, color, options->flags & TData::Alpha ? Mix(*this, options->alpha) : 255);
    const int texcoords[] = {src.left,  src.top,    src.left,  src.bottom,
                             src.right, src.bottom, src.right, src.top};
    SetMatrixTextureInts(width, height);
    Colours(nullptr);
    TexCoords(texcoords, GL_INT);
    Vertices(corners.data(), GL_FLOAT, 4);
    // The corners go round the quad, and the two triangles share the diagonal from corner 0 to
    // corner 2.
    glDrawElements(GL_TRIANGLES, 6, GL_UNSIGNED_BYTE, kTriangles);
    Disable_Arrays();
    UnBindTexture();
    return true;
}

// ---- Arrays ----

int IDCOpenGL::DrawElements_sh(short* v, int n, int mode, int components) {
    OnlyVertices(v, GL_SHORT, components);
    return DrawElementsDir(n, mode);
}

void IDCOpenGL::DrawTriangles_sh(short* v, int n, int mode, int components) {
    OnlyVertices(v, GL_SHORT, components);
    // Each three vertices are a primitive of their own, so a mode such as GL_LINE_LOOP outlines
    // every triangle separately. Vertices left over at the end are skipped: 7 give two triangles.
    for (int i = 0; i + 3 <= n; i += 3) glDrawArrays(GLenum(mode), i, 3);
}

void IDCOpenGL::DrawElements_f(float* v, int n, int mode) {
    OnlyVertices(v, GL_FLOAT, 3);
    DrawElementsDir(n, mode);
}

// Takes four vertices of three shorts, in order round the edge, as kTriangles splits them along
// the diagonal 0 to 2.
void IDCOpenGL::Quad_sh(short* v) {
    OnlyVertices(v, GL_SHORT, 3);
    glDrawElements(GL_TRIANGLES, 6, GL_UNSIGNED_BYTE, kTriangles);
}

void IDCOpenGL::Quadf(vector3Df* v) {
    OnlyVertices(v, GL_FLOAT, 3);
    glDrawElements(GL_TRIANGLES, 6, GL_UNSIGNED_BYTE, kTriangles);
}

void IDCOpenGL::DrawElementsV_t(void* v, int type, void* texcoords, int tex_type, int n, int mode, int) {
    InitDrawElementsV_ptr(v, type, texcoords, tex_type, nullptr);
    DrawElementsDir(n, mode);
    Disable_Arrays();
}

void IDCOpenGL::DrawElementsV_c(void* v, int type, int* colours, int n, int mode) {
    InitDrawElementsV_ptr(v, type, nullptr, 0, colours);
    DrawElementsDir(n, mode);
    Disable_Arrays();
}

void IDCOpenGL::DrawElementsV_t_c(void* v, int type, void* texcoords, int tex_type, int* colours, int n,
                                  int mode) {
    InitDrawElementsV_ptr(v, type, texcoords, tex_type, colours);
    DrawElementsDir(n, mode);
    Disable_Arrays();
}

// Leaves the arrays switched on, so the caller draws, once or several times, and then calls
// Disable_Arrays. A null for colours or texture coordinates switches that array off. The memory
// must stay until the last draw.
void IDCOpenGL::InitDrawElementsV_ptr(void* v, int type, void* texcoords, int tex_type, int* colours) {
    Colours(colours);
    TexCoords(texcoords, tex_type);
    Vertices(v, type, 3);
}

// Draws the first n vertices in their order, without indices, from the arrays set before; the
// result is always 0.
int IDCOpenGL::DrawElementsDir(int n, int mode) {
    glDrawArrays(GLenum(mode), 0, max_i(n, 0));
    return 0;
}
