#pragma once
#include <memory>
#include <optional>

#include <wx/gdicmn.h>

#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"

class wxDC;
struct _cairo_surface;

// How the program's own drawing gets into the toolkit's windows, when it isn't OpenGL: a drawing context
// paints into a picture in memory, which is then copied to the window.
//
// The picture begins black at the window's origin, also when only a part of the window is painted; its width
// is a multiple of 4, and so is that of the drawing context meanwhile.

// The first half: makes the picture and begins. `area`: the part to be painted; null: all. Without an area
// there is nothing to paint, and both halves do nothing. The picture has the screen's own pixels; the context
// counts in those when `screenPixels`, else in the toolkit's units.
bool StartPaintWX(IDC& dc, bool, bool, wxDC& window, TDibIGrasterizable* dib, const wxRect* area,
                  bool screenPixels = false);
// The second half: ends and copies. `show_time` writes how many milliseconds the copy took.
void EndPaintWX(IDC& dc, bool, bool, wxDC& window, TDibIGrasterizable* dib, const wxRect* area,
                bool show_time);

// A drawing context with a picture of its own.
class IDC_wx : public IDC {
public:
    ~IDC_wx() override { Cerrar(); }  // before its picture
    bool Start(wxDC& window, bool flag, const wxRect* area = nullptr);
    void End();  // copies all of the picture

private:
    TDibIGrasterizable dib_;
    wxDC* window_ = nullptr;
    bool flag_ = false;
};

// ... which paints a window for as long as it lives.
class IDCPaint_wx : public IDC_wx {
public:
    explicit IDCPaint_wx(wxDC& window, bool flag = true) { Start(window, flag); }
    ~IDCPaint_wx() override { End(); }
};

// A context for drawing on a canvas while that is being painted: `IDCdir dc; dc.SetCanvas(canvas);`
class IDCdir : public IDC {
public:
    IDCdir() { width = height = 100; }
};

// What a control is painted on. Others draw there through IDC::SetCanvas.
class TCanvas {
public:
    TCanvas() : dc(&own_dc_) {}
    TCanvas(const TCanvas&) = delete;
    TCanvas& operator=(const TCanvas&) = delete;

    // From now on this context paints; null: the canvas's own. It must be taken back before it is destroyed.
    void SetIDC(IDC* other) { dc = other ? other : &own_dc_; }
    bool Start(wxDC& window, bool keep_opengl, const wxRect* area = nullptr);
    void End();
    void ShowAgain(wxDC& window);  // what was painted last

    IDC* dc;  // never null
    bool show_paint_time = false;
    bool screen_pixels = false;  // see StartPaintWX

private:
    struct Picture {
        TDibIGrasterizable dib;
        _cairo_surface* shared = nullptr;  // that its pixels lie in, if it is large

        ~Picture();
        void Share(const wxDC& window, const wxSize& size);
        void Unshare();
    };

    IDC_wx own_dc_;
    // Large ones take turns: the display reads one while the next is painted.
    Picture pictures_[2];
    Picture* picture_ = &pictures_[0];
    wxDC* window_ = nullptr;
    std::optional<wxRect> area_;
    bool keep_opengl_ = false;
};
