#pragma once
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/opengl/Scene3D.h"
#include "drawing/opengl/TTexturaIG.h"
#include "geo/colours/TLuzNormals.h"
#include "geo/plane/TRectIGd.h"

// The OpenGL half of the drawing context, and all 3D drawing.
//
// IDC makes one, hands it everything while `opengl_active`, and lends it to 3D code through InOpenGL. It owns
// no rendering context: that of the window must be current on the calling thread. IniPaint begins a frame and
// FinPaint ends it.
//
// Unless a function says otherwise, points are in the coordinates of the current matrices, and the current
// colour counts, which SetPen, SetBrush and SetColor set; binding a texture makes it white. Primitives and
// types of vertices are those of OpenGL: 3 is GL_LINE_STRIP. `modo` arguments, EModoRenderObjs of the 3D
// objects, only count where a comment says so.
class IDCOpenGL {
public:
    IDCOpenGL() = default;
    virtual ~IDCOpenGL();
    IDCOpenGL(const IDCOpenGL&) = delete;
    IDCOpenGL& operator=(const IDCOpenGL&) = delete;

    // ---- The window and its frames (IDCOpenGL.cpp) ----

    bool SetWindow(void* window, int& bits, const TColorIG&, TRectIG& rect, int, DString& error, const char*);
    bool SetDC(unsigned, int&, const TColorIG&, TRectIG&, int, DString& error, int, int, const char*);
    bool Iniciado() const { return window != nullptr; }
    void Cerrar();
    static void Incrementa_idgl();  // the window system has replaced the rendering context
    static void Cierra_OpenGL();    // the 3D view closes
    static void DeleteGlobals();    // the program ends

    void IniPaint();
    void IniPaintClear();
    void FinPaint() { bound_texture = -1; }
    void Flush();                               // waits until all is painted
    void SetClearColor(const TColorIG& color);  // and clears
    void SetViewport(const TRectIG& rect);
    void Cambia_Tamanyo(int width, int height);
    void MakeCurrent() {}
    void Detach() {}
    void WinResize(int, int) {}
    static void DebugTestOpenGL();

    bool Exporta_Dib(TDibIG& dib);  // what was painted, 24 bits
    void Exporta_hBitmap(int) {}

    // ---- Matrices ----

    // One unit is one pixel of the window, y growing downwards or upwards.
    void SetMatrix_IdentityPant(bool y_up);
    // With `perspective` set, for a scene; else a plane seen through projection * model. `multiply`: on top
    // of the present model matrix. `camera`: the field of view and both planes count.
    void SetMatrizOpenGL(const TMatriz4& model, const TMatriz4& projection, bool multiply, bool camera);
    void GetMatrizOpenGL(TMatriz4& model, TMatriz4& projection) const;
    static void Push2Matrix();
    static void Push2Matrix_Identity1();
    void Push2Matrix_IdentityPant(bool y_up);
    void Push2MatrixMult(const TMatriz4& matrix);
    static void Pop2Matrix();

    // Texture coordinates in pixels of a picture of that size. A size below 0.01 changes nothing.
    void SetMatrixTextureIntsD(float width, float height);
    void SetMatrixTextureInts(int width, int height);
    // In pixels of tile (cx, cy), drawn from the texture of its ancestor so many levels up.
    bool SetMatrixTextureCyCx(int levels, int size, int cy, int cx);
    static void PushMatrixTexture();
    static void PopMatrixTexture();

    // `window`: to pixels from the top left, z being the depth; else to -1 ... 1 across the window. Visible:
    // in front of all that has been painted there.
    void cvar_a2D(const vector3D& p, vector3D& out, bool& visible, bool window) const;
    void cvar_a2D(const vector3D& p, vector2D& out, bool& visible, bool window) const;
    bool cvar_inv(const vector3D& win, vector3D& out, bool window) const;
    float ReadDepthComponent(int x, int y) const;  // from the bottom left; 33 outside of the window

    // ---- Pens, brushes and modes ----

    void SetColor(const TColorIG& color);
    void SetColor3(float red, float green, float blue);
    // `pattern`: repeated along the line. `background`: the second colour of grey patterns.
    void SetPen(const TColorIG& color, int width, int style, TDibIG* pattern, const TColorIG& background);
    // hatch: 8 rows; 0 bits paint
    void SetBrush(const TColorIG& color, const unsigned char* hatch, int index);
    void UsePen();  // again as last set, whatever was drawn since
    void UseBrush();
    void LineWidth(float width);
    void Init_Colors();
    void SetDepthTest(bool on);
    void SetDepthFuncEqual(bool on);  // what is equally far is drawn, too
    void SetNearClipping(bool on);    // off: what is too near stays, before all else
    static void ResetZBuffer();
    void SetBlend(bool on);
    void SetAntiAliasLines(bool on);
    void SetAntiAliasPolygons(bool on);
    void CullFace(int mode);  // 0: both faces are drawn; above: only back ones; below: only front ones
    void ColorMask(bool red, bool green, bool blue, bool alpha);
    void glShadeModel_Smooth(bool on);
    void glSetHalftone(bool smooth);  // of the bound texture
    bool SetHalftoneMode(bool smooth) {
        halftone = smooth;
        return true;
    }
    void SetClipRectXY(const TRectIGd& rect);
    static void CancelClipRectXY();
    void SetClipDoble(int);  // keeps the right half of the view

    // ---- Text: the text engine draws it as pictures ----

    void Pinta_Texto_3D(const vector3D& p, const char* text, bool);  // only with a font of display lists
    TSizeIG GetTextExtent(const char*, int) const { return {100, 16}; }
    int SetTextAlign(int) { return 0; }
    void Cierra_Fuente() {}

    // ---- Textures (GLTextures.cpp) ----

    // Makes the picture's texture the current one, and loads it the first time. False: too large, or refused.
    // `use_alpha`: drawn over what is there, else over white. `release`: only the texture stays.
    bool BindTexture(TDibIG& dib, bool release, bool use_alpha);
    void UnBindTexture();
    bool Convert_Texture_GL(TDibIG& dib, bool release, bool keep_alpha);
    static bool Convert_Texture_GL_S(TDibIG& dib, bool release, bool keep_alpha);
    bool CreaTextura(TDibIG&, TRectIG*, TTexturaIG&, int, DString& error);  // whether there could be one
    void Enable_Textura(TTexturaIG& texture);
    void Disable_Textura(TTexturaIG& texture);
    int Maximo_Tamanyo_Textura() const;

    // ---- 2D drawing, with the pen and the brush (GLDraw.cpp, GLWideLine.cpp, GLTessellate.cpp) ----

    void Polyline_Adv(const TPointIG* points, int n, const TColorIG* colours, bool smooth);
    bool Polyline_Adv_Gorda(const TPointIG* points, int n, const TColorIG* colours, bool smooth,
                            TDibIG* pattern, int alpha, int width);
    // Polygons of any shape; true: this one is concave. `shape`: bits 0 and 1 keep what was found (1 convex,
    // 2 concave) for the next time.
    bool Polygon_Adv(const TPointIG* points, int n, void* texcoords, int tex_type, unsigned char* shape,
                     bool);
    bool DrawElements_sh_concavos(short* vertices, int n, void* texcoords, int tex_type, int components);
    void SetPixel(int x, int y, const TColorIG& color);
    void SetPixels(std::span<const IDC::TDot> dots);
    void SetPixelA(int x, int y, const TColorIG& color, int alpha);
    bool StretchDIBits(const TRectIG& dest, const TRectIG& source, const TDibIG& dib, const TColorIG* color,
                       int alpha);
    bool StretchDIBits_Adv(const TRectIG& dest, const TRectIG& source, const TDibIG& dib,
                           const TAdvStetchDIBitsData* options, const TColorIG* color);

    // ---- Lines and faces of any matrices ----

    void Line(const vector3D& a, const vector3D& b);
    void Polyline(const vector3D* points, int n);
    void PolylineStart();
    void AddVertex(const vector3D& p);
    void PolylineEnd();
    void Polygon(const vector3D* points, int n, const TColorIG* colours, int mode, bool);  // convex
    void Rectangle(const vector3D& a, const vector3D& b, const vector3D& c, const vector3D& d);
    void glVertex3d(const vector3D& p) { AddVertex(p); }
    void glVertex3f(const vector3Df& p) { AddVertex({p.x, p.y, p.z}); }

    // Arrays of vertices, of three components unless there is an argument for it.
    int DrawElements_sh(short* vertices, int n, int mode, int components);
    void DrawTriangles_sh(short* vertices, int n, int mode, int components);
    void DrawElements_f(float* vertices, int n, int mode);
    void Quad_sh(short* vertices);
    void Quadf(vector3Df* vertices);
    void DrawElementsV_t(void* vertices, int type, void* texcoords, int tex_type, int n, int mode, int);
    void DrawElementsV_c(void* vertices, int type, int* colours, int n, int mode);
    void DrawElementsV_t_c(void* vertices, int type, void* texcoords, int tex_type, int* colours, int n,
                           int mode);
    void InitDrawElementsV_ptr(void* vertices, int type, void* texcoords, int tex_type, int* colours);
    int DrawElementsDir(int n, int mode);  // those of InitDrawElementsV_ptr

    // ---- Solids, textured faces, light and fog (GLPrimitives.cpp, GLTexturedFaces.cpp) ----

    void Cilindro(const vector3D& a, const vector3D& b, double radius_a, double radius_b,
                  const TColorIG& color, int mode, TTexturaIG* texture);
    void Esfera(const vector3D& centre, double radius, const TColorIG& color, int mode, int n);
    // Part of an ellipsoid: `range` in radians of longitude and latitude, null for all of it.
    void Esfera3(const vector3D& centre, const vector3D&, double rx, const vector3D&, double ry, double rz,
                 const TColorIG& color, int mode, TTexturaIG* texture, bool lit, int n,
                 const TRectIGd* range);
    static void Esfericas_a_XYZ3(double lat, double lon, double rx, double ry, double rz, vector3D& out);
    void Circle(const vector3D& centre, const vector3D&, double radius, int n);
    void SemiDisco(const vector3D& centre, const vector3D&, double r1, double r2, TColorIG inner,
                   TColorIG outer, int n);
    void PintaEjes(const vector3D& origin, double length);

    // Textured when the texture is loaded. `mode` 0: filled; 3: only the outline, untextured.
    void Quad_Textura_Fst(vector3D* v, vector2D* st, TTexturaIG& texture, int mode, TColorF* colours);
    void Quad_Strip_Textura_Fst(int n, const vector3D* v, const vector2D* st, TTexturaIG* texture, int mode,
                                const TColorF* colours);
    void Quad_Textura(int n, vector3D* v, vector3D*, vector2D* picture, TTexturaIG& texture, int mode,
                      TColorIG* colours, bool each, TCalidadQuadText* quality);
    void Triangulo_Textura(const vector3D* v, const vector2D* picture, TTexturaIG& texture,
                           const TColorIG& color, double);
    // `convert`: `picture` holds points of the picture, else texture coordinates.
    void Polygon_Textura(const vector3D* v, const vector2D* picture, int n, TTexturaIG& texture,
                         bool convert);
    void Rectangle_Textura(const vector3D& a, const vector3D& b, const vector3D& c, const vector3D& d,
                           TTexturaIG& texture);
    void SetBitmapFondo(TTexturaIG& texture);  // behind everything; leaves both matrices the identity
    // A picture that stands in the scene. `flags`: 1 never upright, 2 with its alpha and without a post, 4 in
    // its own size. `scale`: pixels to a unit.
    void PintaSenyal3D(const vector3D& position, float scale, float heading, float tilt, float z_scale,
                       TDibIG& dib, int flags);
    // What lies below the horizon, to fade into the fog.
    void Pinta_Placa_Base_Fog(const vector3D& centre, float a, float b, float angle);

    void Situa_Luz(const TLucesOpenGL& lights);
    void Situa_Luz_En(const vector3D& position);
    static void Cancela_Luces();
    void SetNormal(const vector3D& normal);
    void SetFog(bool on, const TFogOpenGL& fog);
    void Modifica_Color_Luz(TColorIG& color, const vector3D& normal, bool two_sided) const {
        light.Modifica_Color_Luz(color, normal, two_sided);
    }
    void StartRecLista(TListaIG& list, bool execute);  // execute: also draws
    void EndRecLista(TListaIG& list);
    void PlayLista(TListaIG& list);

    // ---- What the 3D view sets and reads ----

    TRectIG rect;              // the drawing area
    int view_flag = 0;         // 1 and 2: the left and the right picture in stereo
    TLuzNormals light;         // shades solids
    bool clear_frame = false;  // IniPaint clears
    int clear_mode = 1;        // 1: colours and depth, else only depth
    bool perspective = false;  // the matrices are those of a scene
    int color_bits = 0;        // textures of faces need 16
    bool text_off = false;
    double field_of_view = 60;  // degrees from bottom to top
    double near_plane = 0.01, far_plane = 1000;
    double view_scale = 100;
    void* window = nullptr;
    int device_context = 0;
    TMatriz4 model;      // that SetMatrizOpenGL loaded last
    int font_base = -1;  // the display list of letter 0; -1: no font

    static inline int maxima_textura_ok = -1;  // the largest texture that the program wants; -1: any
    int max_texture = 0;                       // the same for this context

private:
    bool Textured(const TTexturaIG& texture) const { return texture.size > 0 && color_bits >= 16; }

    int generation_ = 0;  // the rendering context that SetWindow found
    int bound_texture = -1;
    bool halftone = true;

    TColorIG pen_color;
    int pen_style = 0, line_width = 1;
    TDibIG* pen_pattern = nullptr;  // not owned
    TColorIG brush_color;
    int hatch_index = -1;      // of the brush; -1: plain
    bool hatch_bound = false;  // polygons get texture coordinates

    TDibIG hatches_[8];
    // A grey pattern in two colours, and what it was made from.
    TDibIG two_colours_;
    const TDibIG* two_colours_of_ = nullptr;
    TColorIG two_colours_pen_, two_colours_back_;
};
