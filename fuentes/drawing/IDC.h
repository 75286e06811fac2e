#pragma once
#include <memory>
#include <span>
#include <vector>

#include "drawing/PlacedLabels.h"
#include "drawing/TFontIG.h"
#include "drawing/TPenIG.h"
#include "drawing/TStandardIDCStyles.h"
#include "geo/math/Matrices.h"
#include "geo/math/Vector3D.h"
#include "geo/plane/TRectIG.h"

class IDC;
class IDCOpenGL;
class MapNames;
class TCanvas;
class TDibIG;
class TDibIGrasterizable;
class TDibIGyMask;
class TRasterizerZKV;
class TRasterizerZKV16s;
struct TImagenIG;

// How StretchDIBits_Adv draws a picture.
struct TAdvStetchDIBitsData {
    enum {
        Transparent = 1,    // alone: like StretchDIBits_Transparent
        Alpha = 2,          // heed `alpha`
        Colour = 0x40,      // draw a mask in `color`
        Orient = 0x80,      // as the photo's EXIF block says, unless there is a matrix
        Projective = 0x100  // `matriz` is projective; for OpenGL
    };
    int flags = 0;
    TColorIG color;
    int alpha = 255;
    // At most one, from source to target pixels; the target rectangle then only bounds the drawing.
    const TMatriz3* matriz = nullptr;
    const TMatriz3int* matriz_gl = nullptr;  // OpenGL
    const TMatriz3int* intMatrix = nullptr;  // in software, and from target to source
};

// A window's own surface, for drawing at once outside of paint events. Only pens, lines and rectangles go
// there.
class TDeviceIDC {
public:
    virtual ~TDeviceIDC() = default;
    virtual void SetPen(const TColorIG& color, int width, int style) = 0;
    virtual void DoDrawLine(const TPointIG& a, const TPointIG& b) = 0;
    virtual void DoDrawRectangle(const TRectIG& rect) = 0;
};

// The text engine: four functions and what they get as their first argument. Sizes are pixels, orientations
// degrees, -90 being upwards. Texts know their code page.
using TFontsDraw = bool (*)(void* engine, IDC& dc, const TColorIG& color, const TColorIG* bk_color,
                            const DString& text, TRectIG& rect, int format, int size, int orientation,
                            int length, const char* face, bool bold);  // false: not drawn
using TFontsGetTextExtent = TSizeIG (*)(void* engine, const DString& text, int length, int size,
                                        int orientation, bool bold);
using TFontsSetFont = int (*)(void* engine, int, const char* face, int size, bool bold, int orientation,
                              bool underline);
using TFontsGetCharBitmap = TDibIGyMask* (*)(void* engine, const char* face, wchar_t c, int size,
                                             TRectIG& rect, int& advance, int& offset);
inline TFontsDraw f1_fonts = nullptr;
inline TFontsGetTextExtent f2_fonts_GetTextExtent = nullptr;
inline TFontsSetFont f3_fonts_SetFont = nullptr;
inline TFontsGetCharBitmap f4_fonts_GetCharBitmap = nullptr;
inline void* data_fonts = nullptr;

// The desktop's own letters, which panels get when they ask for the face `kPanelFace`. A size of
// `kPanelFontSize` is that of the desktop. Rectangles are the context's.
inline constexpr char kPanelFace[] = "Tahoma";
inline constexpr int kPanelFontSize = 15;
class DesktopText {
public:
    virtual ~DesktopText() = default;
    virtual TSizeIG Measure(const IDC& dc, const DString& text, int wrapWidth) = 0;  // -1: only at line ends
    virtual void Draw(IDC& dc, const DString& text, const TRectIG& rect, int format) = 0;
};

inline int modo_idc_opengl = 2;         // 1: draws into a window; 3: its picture is copied back to a bitmap
inline bool usar_poligonos_zkv = true;  // false: no polygons in software

// What a context forgets when it is closed.
struct DcState {
    float screen_scale = 1;  // above 1 on dense screens; scales fonts
    float width = -1, height = -1;
    // A panel is painted in the toolkit's units, each of which is so many pixels of the software rasterizer.
    int density = 1;
    DesktopText* desktop_text = nullptr;  // of panels
    int flags = 0;                        // 1: for a printer, 2: for a bitmap file, 4: for a screenshot
    int shared_rows =
        0;  // at the top and at the bottom, of a band of a larger picture: the next has them too

    bool continued = false;  // a page of several that join: what sticks out of its neighbours goes on here

    // What was last set, as it was given to the back end.
    TColorIG pen_color = kNoColour;
    int pen_style = -1, pen_width = -1;
    TDibIG* pen_pattern = nullptr;
    int ext_style = 0;  // the style, while it is drawn as several lines
    TColorIG brush_color = kNoColour;
    TColorIG avoid_color = kNoColour;  // a background; pens and brushes of this colour are changed a little

    TColorIG text_color, text_bk_color = 0xFFFFFF;
    bool opaque_text = false;
    int text_align = 0;
    bool fonts_enabled = true;  // the text engine draws
    int font_size = 16, font_orientation = 0;
    bool font_bold = false, font_underline = false;

    TRectIG clip_rect;  // all 0: none, or all is hidden
    std::vector<char> overlay;

    int opengl_config = -1;
    void* opengl_window = nullptr;
    std::shared_ptr<IDCOpenGL> opengl;
    bool opengl_active = false;  // the owner of the context switches it around each painting
    std::shared_ptr<TImagenIG> image;
    TDeviceIDC* device = nullptr;                                         // of the window; its owner's
    TRasterizerZKV16s *rasterizer = nullptr, *last_rasterizer = nullptr;  // of the pictures painted into
    IDC* duplicate_of = nullptr;

    std::vector<TPointIG> point_buffer;
    std::vector<char> aux_buffer;
    std::vector<vector3D> point_buffer_w;
};

// The drawing context: everything that the user sees is drawn through one.
//
// One sets pen, brush, font and colours, and then draws in pixels, y growing downwards. Each call goes to
// OpenGL while `opengl_active`, else to the software rasterizer between BeginPaint and EndPaint, else lines
// and rectangles to the window's own surface, else nowhere. Nothing reports that.
//
// One thread uses a context at a time. Derived contexts change the coordinates and then call these functions.
class IDC : public DcState {
public:
    static constexpr int kInnerStyle = 1234;  // a pen style: only the inner line of a double line

    IDC() = default;
    virtual ~IDC();
    virtual TRectIG GetClientRectV() const { return GetClientRect(); }
    virtual bool IsOpenGLRequired() { return false; }
    IDC(const IDC&) = delete;
    IDC& operator=(const IDC&) = delete;

    // ---- Where it is drawn (IDC.cpp) ----

    bool BeginPaint(TDibIGrasterizable& dib);
    bool BeginPaintRasterizer(TRasterizerZKV16s* raster);
    bool BeginPaint_iPhone(TRasterizerZKV16s* raster, void* context);
    void EndPaint();

    // Into a picture of its own, which EndPaintDib hands over or drops.
    bool BeginPaintDib(const TRectIG& rect, void* = nullptr, int = 0, int = 0, unsigned = 0);
    bool EndPaintDib(TDibIG& result, bool = false);
    int EndPaintDib(IDC&, const TRectIG&);

    // Get ready for BeginOpenGL. `config`: 3 draws into the window, 4 into a bitmap, 2 into a device.
    bool BeginPaintDBuffer(unsigned, void* window, int config, bool with_image);
    void BeginPaintDBuffer() {}
    void EndPaintDBuffer(TRectIG* = nullptr);
    // What was painted last, top row first.
    bool SavePaintDBuffer(TDibIG& result, bool to_24_bits, int = -1);

    // The caller sets `opengl_active` after success, and draws in 2D after failure.
    bool BeginOpenGL(const char* name, DString& error);
    bool Crea_OpenGl_Driver(int kind, void* window, const char* name, DString& error);
    static int GetOpenGL_Mode() { return modo_idc_opengl; }
    void SwapOpenGL_To_Rasterizer();
    void Flush();
    void DebugTestOpenGL();
    bool IsStereo3DDouble() const { return InOpenGL() && stereo_on; }
    void Stereo3DPrepareLeft();
    void Stereo3DPrepareRight();

    void Cerrar();  // as new

    void SetCanvas(TCanvas* canvas, bool = true);  // in vcl/: a duplicate of the canvas's context
    void SetDuplicate(IDC& other);                 // draws where the other one does
    void ReleaseDuplicate(IDC& other);
    void Swap(IDC& other, bool take_size, bool with_opengl);

    IDCOpenGL* InOpenGL() const { return opengl_active ? opengl.get() : nullptr; }  // null: not in use
    bool FastCliping() const { return InOpenGL() || rasterizer; }  // long lists of points needn't be clipped
    bool AdvRenderizer_Enabled() const { return FastCliping(); }
    bool AlphaBlend_Enabled() const { return false; }
    bool Gradient_Fill_Enabled() const { return false; }
    int PushDBufferAlpha() { return 0; }
    void PopDBufferAlpha(int) {}

    TRectIG GetClientRect() const;
    bool Punto_Visible(const TPointIG& p, float margin) const;
    bool IsPrinter() const { return flags & 1; }
    bool IsExportBMP() const { return flags & 2; }
    bool IsScreenshot() const { return flags & 4; }
    double Get_PPMM() const { return 1; }
    int Get_PPI() const { return 96; }
    void* Obten_hdc() const { return nullptr; }

    // Clips lie within each other. Where two have nothing in common, nothing is drawn until the inner one
    // is popped.
    void PushClipRect(const TRectIG& rect);
    void PopClipRect();
    void ClearClipRect();
    void SetClipRect();

    // Room for n elements, until the next call of the same function. Drawing calls use them, too.
    TPointIG* SetBufferPoints(int n);
    char* SetBufferAuxW(int n);
    vector3D* SetBufferPointsW(int n);

    static void DeleteGlobals();
    static int DebugNumberStockFonts();
    static void GetIDCResourcesS(DString& text);

    // ---- Pens, brushes, fonts and text (PensBrushesText.cpp) ----

    // A style from 1 on has a least width. `extended`: double lines are two lines under OpenGL, too.
    void SetPen(const TColorIG& color, int width = 1, int style = 0, TDibIG* pattern = nullptr,
                bool extended = false);
    void SetPen(const TPenIG& pen, int = -1);
    void SetBrush(const TColorIG& color, int = 0);
    void SetBrush(const TBrushIG& brush, int = 0);
    void SetHatchBrush(const TColorIG& color, int style);
    void SetBrushOrg(const TPointIG& origin);
    TColorIG GetValidColor(const TColorIG& color, bool adjust) const;  // visible on `avoid_color`
    bool es_estiloEx(int style, bool extended) const;                  // drawn as several lines

    void RestoreAll();
    void RestorePen();
    void RestoreBrush();
    void RestoreFont() {}
    void ClearLabels() { labels.Vacia(); }

    void SetTextColor(const TColorIG& color);
    void SetBkColor(const TColorIG& color);
    int SetBkMode(int mode);  // 4: text without background, 5: with it
    void SetBkColor_from_Brush();
    void SetTextAlign(int align);  // 0: from the point on, 2: up to it, 6: centred

    static void SetFontFunctionCallbacks(TFontsDraw draw, TFontsGetTextExtent extent, TFontsSetFont set_font,
                                         TFontsGetCharBitmap char_bitmap, void* engine);
    void SetFont(const char* face, int size, int = 0, int = 0, int = 0, int weight = 0, bool = false,
                 bool underline = false, float orientation = 0);  // weight 33: bold
    void SetFont(const LOGFONTW& font, bool);
    void SetFont(const TFontIG& font);  // scaled for the screen
    void SetFontOrientation(float degrees) { font_orientation = int(degrees); }
    void SetFontStock(int id);
    static int CreateStockFont(const char* face, int size, int scale, bool bold, float factor);  // its id
    static TFontIGStock* GetStockFont(int id);
    float GetFontScreenScale() const { return GetFontScreenScale(screen_scale); }
    static float GetFontScreenScale(float scale) { return (scale - 1) * 0.75f + 1; }

    TSizeIG GetTextExtent(const char* text, int length = -1, int codepage = 0);
    // Nothing where another text stands.
    void TextOut(int x, int y, const char* text, int codepage = 0);
    void TextOut(const TPointIG& p, const char* text, int codepage = 0) { TextOut(p.x, p.y, text, codepage); }
    bool InsertLabel(const TRectIG& rect) { return labels.Inserta(rect); }
    // `format`: 1 centred, 2 right, 4 centred vertically, 8 bottom, 0x10 word wrap, 0x40 tabs, 0x400 only
    // measures: the rectangle becomes that of the text, 0x800 "&" is a letter like others.
    void DrawTextA(const char* text, int length, TRectIG& rect, int format, int codepage = 0);
    void DrawTextA(const DString& text, TRectIG& rect, int format) { DrawTextA(text, -1, rect, format); }
    void DrawTextW(const wchar_t* text, int length, TRectIG& rect, int format);
    // A mask, which also holds the letter's halo.
    TDibIGyMask* GetFontCharBitmap(wchar_t c, TRectIG& rect, int& advance, int& offset);
    static TRectIG HaloOfLetter(const TRectIG& rect) {  // a pixel wider on all sides
        return {rect.right + 2, rect.top, 2 * rect.right - rect.left + 4, rect.bottom + 2};
    }

    // ---- Pixels, lines and shapes (DrawingOperations.cpp) ----

    void SetPixel(const TPointIG& p, const TColorIG& color);
    struct TDot {
        TPointIG at;
        TColorIG color;
    };
    void SetPixels(std::span<const TDot> dots);  // the same for many, in their order
    void SetPixel(int x, int y, const TColorIG& color) { SetPixel(TPointIG(x, y), color); }
    void SetPixel(int x, int y, const TColorIG& color, int alpha);
    TColorIG GetPixel(const TPointIG& p) const;

    // `round_start`: as inside a polyline.
    void Line(const TPointIG& a, const TPointIG& b, int round_start = 0);
    void Line(int x1, int y1, int x2, int y2) { Line(TPointIG(x1, y1), TPointIG(x2, y2)); }
    void Line(const vector2D& a, const vector2D& b);
    void LineAlpha(int x1, int y1, int x2, int y2, int alpha);
    void Cruz(const TPointIG& centre, int half);
    void MoveTo(const TPointIG& p);
    void MoveTo(int x, int y) { MoveTo(TPointIG(x, y)); }
    void MoveTo(const vector2D& p) { MoveTo(TPointIG(p)); }
    void LineTo(const TPointIG& p);
    void LineTo(int x, int y) { LineTo(TPointIG(x, y)); }
    void LineTo(const vector2D& p) { LineTo(TPointIG(p)); }
    void MoveTo16(const vector2D& p) { pos16 = p; }
    void MoveTo16(const TPointIG& p) { pos16 = p.vec2D(); }
    void MoveTo16(int x, int y) { pos16 = {double(x), double(y)}; }
    void LineTo16(const vector2D& p);
    void LineTo16(const TPointIG& p) { LineTo16(p.vec2D()); }
    void LineTo16(int x, int y) { LineTo16(vector2D(x, y)); }

    // `colours`: one for each point, or null. `width` counts for double lines and rails.
    void Polyline(const TPointIG* points, int n, const TColorIG* colours = nullptr, int width = 1,
                  bool smooth = false);
    void Polyline16(const TPointIG* points, int n, bool smooth = false) {
        Polyline(points, n, nullptr, 1, smooth);
    }
    void PolyPolyline(const TPointIG* points, const int* counts, int parts);
    void PolylineDIR(const TPointIG* points, int n, const TColorIG* colours, bool smooth);  // one plain line
    // As wide as wanted at each point. `scale` squashes what is vertical: 0x10000 leaves it.
    void PolylineTrapz(const TPointIG* points, const int* widths, int n, bool smooth, int scale = 0x10000);
    void LineTrapezoid(const TPointIG& a, int width_a, const TPointIG& b, int width_b, bool smooth);

    // Polygons are even-odd and take the brush.
    bool Polygon(const TPointIG* points, int n, bool smooth = false);
    void PolyPolygon(const TPointIG* points, const int* counts, int parts);
    // `shape`: what OpenGL found out about the polygon, kept by the caller; null: unknown.
    bool AlphaBlend_Polygon_i(const TPointIG* points, int n, int alpha, unsigned char* shape = nullptr,
                              bool = false);
    bool AlphaBlend_PolyPolygon_i(const TPointIG* points, const int* counts, int parts, int alpha);

    void CircleSolid(const TPointIG& centre, float radius, bool smooth = false);
    void Circle(const TPointIG& centre, float radius);
    void Circle(int x, int y, float radius) { Circle(TPointIG(x, y), radius); }
    int SetBufferPointsCircle(const TPointIG& centre, int radius);  // closed; how many points
    void Elipse(const TRectIG& rect, bool solid);

    // Right and bottom are excluded, but not of outlines.
    void Rectangle(const TRectIG& rect);
    void Rectangle(const TPointIG& a, const TPointIG& b) { Rectangle(TRectIG(a, b)); }
    void RectangleA(const TRectIG& rect, int alpha);
    void Rectangle_Vacio(const TRectIG& rect);
    void Rectangle_Arrodonit(const TRectIG& rect, int radius);
    void Rectangle_Arrodonit_Alpha(const TRectIG& rect, int radius, int alpha);
    void Rectangle_Arrodonit_Vacio(const TRectIG& rect, int radius);
    void RectangleGradient(const TRectIG& rect, bool, const TColorIG& top, const TColorIG& bottom);

    // `mode`: 0 a line with its head at b; 1 only a head, at the middle; else a head around b, with a tail
    // when `tail` isn't below 1. `half_angle` in radians.
    void Flecha(const TPointIG& a, const TPointIG& b, int head, int, bool filled, int mode = 0, int tail = -1,
                float half_angle = 0.25f);
    void DobleFlecha(const TPointIG& a, const TPointIG& b, int head, int, bool filled);

    void Clear(const TColorIG& color);
    void Borra_Fondo(const TColorIG& color);
    bool SetHalftoneMode(bool smooth);  // of pictures that are scaled
    int SetStencilMode(int mode);
    int GetStencilMode() const;

    // ---- Pictures (DrawingPictures.cpp) ----

    // From `source` in the picture's pixels to `dest`. Pictures that can't be drawn as they are, are
    // converted for good.
    bool StretchDIBits(const TRectIG& dest, const TRectIG& source, const TDibIG& dib, int = 0);
    bool StretchDIBits_Transparent(const TRectIG& dest, const TRectIG& source, const TDibIG& dib,
                                   const TColorIG* = nullptr);
    bool StretchDIBits_Mask(const TRectIG& dest, const TRectIG& source, const TDibIGyMask& dib);
    bool StretchDIBits_Adv(const TRectIG& dest, const TRectIG& source, const TDibIG& dib,
                           const TAdvStetchDIBitsData* options);
    // A horizontal line between two points, drawn from a picture or from that of the style.
    void LineHorizBmp(const TPointIG* points, int style, TDibIG* dib);

    // ---- The overlay, for rubber bands ----
    void Init_Over1() {}
    void Fin_Over1() {}
    void Borra_Over1() { overlay.clear(); }
    void Deletea_Over1() { overlay.clear(); }

    static inline bool stereo_on = false;  // two pictures side by side under OpenGL

    // These stay when the context is closed.
    DcLabels labels;
    MapNames* map_names = nullptr;  // while a set of maps is painted
    TPointIG pos;                   // of MoveTo and LineTo
    vector2D pos16;
    std::vector<TRectIG> clip_stack;
    DString font_name;

private:
    std::vector<TPointIG> dense_points_;

    void ForgetPen() { pen_width = -1; }  // the next SetPen applies everything
    void DropImage();

    // In the rasterizer's pixels. Points stay valid until the next call.
    TPointIG Dense(const TPointIG& p) const {
        return {p.x * density + density / 2, p.y * density + density / 2};
    }
    TRectIG Dense(const TRectIG& r) const {
        return {r.left * density, r.top * density, r.right * density, r.bottom * density};
    }
    const TPointIG* Dense(const TPointIG* points, int n);
    const TPointIG* Dense(const TPointIG* points, const int* counts, int parts);
    bool WithDesktopText() const;
    void PolylineExt(const TPointIG* points, int n, const TColorIG* colours, int line_width, bool smooth);
    void ApplyBrush(const TColorIG& color, int style);
    void SelectFont(const char* face, int size, int weight, bool bold, bool underline);
    bool DrawWithEngine(const DString& text, TRectIG& rect, int format, int length);
    bool BltDib(const TRectIG& dest, const TRectIG& source, TDibIG& dib, const TAdvStetchDIBitsData& options);
};

// The marks of rails, walls and alternating lines.
void Pinta_Traves(int style, IDC& dc, const TPointIG* points, int n, int width, const TColorIG& color,
                  int mark_width);
