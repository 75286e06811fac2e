/*
 * Accepts the calls that a drawing context makes on an OpenGL target and answers them with
 * constants, keeping nothing of what it is told. The two setup calls fail with an error text,
 * state setters do nothing, and drawing calls with a result return false or 0. IDC reaches it
 * through the pointer from InOpenGL, as in IDC::SetPen, so these signatures must go on fitting
 * those calls.
 */
#pragma once
#include "drawing/IDC.h"
#include "geo/RectIGd.h"

// The OpenGL half of the drawing context: what IDC hands over while `opengl_active`.
//
// There is none in this program yet: SetWindow refuses, so that everything is painted in software.
class IDCOpenGL {
public:
    virtual ~IDCOpenGL() = default;

    // Only `error` is written. The int and the rectangle passed by reference keep the caller's
    // values, so the result has to be checked before they are used.
    bool SetWindow(void*, int&, const TColorIG&, TRectIG&, int, DString& error, const char*) {
        error = "OpenGL is not available";
        return false;
    }
    bool SetDC(unsigned, int&, const TColorIG&, TRectIG&, int, DString& error, int, int, const char*) {
        error = "OpenGL is not available";
        return false;
    }
    void IniPaint() {}
    void FinPaint() {}
    void Flush() {}
    void Detach() {}
    void Cambia_Tamanyo(int, int) {}
    void SetViewport(const TRectIG&) {}
    void SetMatrix_IdentityPant(bool) {}
    static void Pop2Matrix() {}
    static void DebugTestOpenGL() {}
    // The bitmap stays as it was; false tells the caller that nothing was exported into it.
    bool Exporta_Dib(TDibIG&) { return false; }
    void Exporta_hBitmap(int) {}

    void SetPen(const TColorIG&, int, int, TDibIG*, const TColorIG&) {}
    void SetBrush(const TColorIG&, const unsigned char*, int) {}
    void SetColor(const TColorIG&) {}
    void SetClearColor(const TColorIG&) {}
    void SetBlend(bool) {}
    void SetDepthTest(bool) {}
    bool SetHalftoneMode(bool) { return true; }
    int SetTextAlign(int) { return 0; }
    void SetClipRectXY(TRectIGd&) {}
    static void CancelClipRectXY() {}
    // The same size for every text, even an empty one. IDC::GetTextExtent comes here when the font
    // callbacks give no size.
    TSizeIG GetTextExtent(const char*, int) { return {100, 16}; }
    void Pinta_Texto_3D(vector3D&, const char*, bool) {}

    void SetPixel(int, int, const TColorIG&) {}
    void SetPixelA(int, int, const TColorIG&, int) {}
    void Line(const vector3D&, const vector3D&) {}
    void Polyline_Adv(const TPointIG*, int, const TColorIG*, bool) {}
    void Polygon(const vector3D*, int, const TColorIG*, int, bool) {}
    bool Polygon_Adv(const TPointIG*, int, void*, int, unsigned char*, bool) { return false; }
    int DrawElements_sh(short*, int, int, int) { return 0; }
    void DrawElementsV_c(void*, int, int*, int, int) {}
    bool StretchDIBits(const TRectIG&, const TRectIG&, const TDibIG&, const TColorIG*, int) { return false; }
    bool StretchDIBits_Adv(const TRectIG&, const TRectIG&, const TDibIG&, TAdvStetchDIBitsData*,
                           const TColorIG*) {
        return false;
    }

    TRectIG rect;       // the drawing area
    int view_flag = 0;  // 1 and 2: the left and the right picture in stereo
    double view_scale = 100;
    void* window = nullptr;
    int device_context = 0;
};
