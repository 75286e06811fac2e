#pragma once
#include <memory>

#include <wx/glcanvas.h>

#include "vcl/TControl.h"
#include "vcl/painting/TCanvas.h"

class TStatusPanel;

// A window that the program paints by itself, in its OnPaint handler:
//
//     void TFrame_X::PaintBoxPaint(TvclObject*) {
//         IDCPaintBox dc(PaintBox, true);
//         dc.Line(0, 0, 10, 10);
//     }
//
// It is painted with OpenGL whenever the canvas's drawing context asks for that (IsOpenGLRequired) and the
// display can do it, else in software; that may change from one paint to the next. All paint boxes share
// their textures. A mouse button doesn't bring the focus here: handlers call SetFocus. Tab stops only at
// those that hear keys.
class TPaintBox : public wxGLCanvas, public TControl {
public:
    explicit TPaintBox(TControl* = nullptr);
    ~TPaintBox() override;
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    bool PassesToToolkit(eTipoEventos kind) const override;

    void Invalidate(bool = true) { Refresh(); }  // it will be painted soon
    void SetFocus() override;
    bool AcceptsFocusFromKeyboard() const override;
    // For maps. From now on the context and the mouse count in the screen's own pixels, and the context's
    // `screen_scale` says how many of them make one unit of the toolkit.
    void UseScreenPixels();
    int PointsPerUnit() const override;

    // Makes its OpenGL current, for drawing outside of a paint. False: there is none.
    bool ShowGLwindow(bool opengl);
    // From now on the canvas's drawing context draws outside of paints, too, at once: lines and rectangles.
    void Prepare_wxClientDC();

    TCanvas* const Canvas = &canvas_;
    bool paint_enabled = true;      // false: an empty panel
    bool tab_stop = false;          // hears keys by itself
    TStatusPanel* panel = nullptr;  // that it lies over, in a status bar

    TOnEventMng OnPaint{this, eOnPaint}, OnMouseDown{this, eOnMouseDown}, OnMouseUp{this, eOnMouseUp},
        OnMouseMove{this, eOnMouseMove}, OnMouseLeave{this, eOnMouseLeave}, OnMouseWheel{this, eOnMouseWheel},
        OnDblClick{this, eOnDblClick}, OnKeyDown{this, eOnKeyDown}, OnKeyUp{this, eOnKeyUp},
        OnDragOver{this, eOnDragOver}, OnDragDrop{this, eOnDragDrop}, OnContextPopup{this, eOnContextPopup},
        OnEnter{this, eOnEnter}, OnExit{this, eOnExit};

protected:
    // Without asking the display, as the toolkit does at each move of the mouse: it would first have to show
    // the last picture.
    void DoClientToScreen(int* x, int* y) const override;

private:
    void OnPaintW(wxPaintEvent&);
    void OnSizeW(wxSizeEvent& e);
    void OnPost3Dinit();
    void PaintOpenGL();
    void SizeContext();

    TCanvas canvas_;
    std::unique_ptr<wxGLContext> opengl_;  // made when first needed
    bool made_ = false;
    bool opengl_posted_ = false;  // its start
    std::unique_ptr<TDeviceIDC> device_;
};

class TImage : public TPaintBox {  // the same under another name
public:
    using TPaintBox::TPaintBox;
};

// Changes the main window's width by a pixel, and back at the next call: only so the toolkit places and
// paints OpenGL windows anew when the windows around them come and go.
void ResizeAppBugOpenGL();
