/*
 * Paints into canvases and reads the pixels back, from a bitmap in memory or from a form on the
 * screen. The form draws a square of 60 by 60 in its current colour whenever its paint box asks,
 * through OpenGL if the canvas's IDC requires that and in software otherwise. Tests change the
 * colour or the IDC, ask for a repaint and wait until the new colour shows, since painting happens
 * later in the event loop.
 */
#include "vcl/painting/TPaintBox.h"

#include <wx/dcmemory.h>

#include "drawing/IDCPaintBox.h"
#include "support/WithWindows.h"

class TForm_Canvas : public TForm {
public:
    TForm_Canvas() { Create_wx(); }
    void DeclareControls() override {
        Box = GetVCL_control<TPaintBox>("PaintBoxGPS");
        DeclareEventVCL(&TForm_Canvas::Paint, "TForm_Canvas::Paint");
    }
    void Paint(TvclObject*) {
        paints++;
        // Asked at each paint, so a view can change between the two ways while the form is open.
        // The OpenGL way draws on the canvas's own IDC, between BeginPaintDBuffer and
        // EndPaintDBuffer; the other makes an IDCPaintBox for this one paint.
        if (Box->Canvas->dc->IsOpenGLRequired()) {
            DString error;
            IDC& dc = *Box->Canvas->dc;
            dc.BeginPaintDBuffer(0, Box, 3, false);
            ASSERT_TRUE(dc.BeginOpenGL("", error)) << error.c_str();
            dc.opengl_active = true;
            Square(dc);
            dc.EndPaintDBuffer();
        } else {
            IDCPaintBox dc(Box);
            width = dc.GetClientRect().Ancho();
            Square(dc);
        }
    }
    void Square(IDC& dc) {
        dc.SetPen(color);
        dc.SetBrush(color);
        dc.Rectangle({0, 0, 60, 60});
    }
    TPaintBox* Box = nullptr;
    TColorIG color = TColoresIG::LtRed;
    int paints = 0, width = 0;
};

namespace {

constexpr auto kDescription = R"(object Form_Canvas: TForm_Canvas
  ClientWidth = 200
  ClientHeight = 120
  object PaintBoxGPS: TPaintBox
    Align = alClient
    OnPaint = Paint
  end
end
)";

// Allows a small difference, as colours read back from the screen need not be exact.
bool Near(TColorIG a, TColorIG b) { return Compara_Colores(a, b, 1); }

class Canvases : public WithWindows {};

TEST_F(Canvases, ArePaintedInPart) {
    wxBitmap bitmap(200, 100);
    wxMemoryDC window(bitmap);
    window.SetBackground(*wxWHITE_BRUSH);
    window.Clear();
    TCanvas canvas;
    wxRect area(100, 50, 30, 20);
    ASSERT_TRUE(canvas.Start(window, true, &area));
    // The size runs from the picture's origin to the far corner of the area, 100 + 30 and 50 + 20,
    // so coordinates stay those of the whole picture.
    EXPECT_EQ(canvas.dc->width, 130);  // what is seen of the picture
    EXPECT_EQ(canvas.dc->height, 70);
    canvas.dc->Clear(TColoresIG::LtRed);
    canvas.End();
    // An area without width leaves nothing to paint, and Start says so. End is called all the
    // same.
    area = {0, 0, 0, 10};
    EXPECT_FALSE(canvas.Start(window, true, &area));
    canvas.End();
    // The bitmap has to be out of the device context before it is read.
    window.SelectObject(wxNullBitmap);
    const wxImage image = bitmap.ConvertToImage();
    const auto red = [&](int x, int y) { return image.GetRed(x, y) == 255 && image.GetGreen(x, y) == 0; };
    // The area covers x from 100 to 129 and y from 50 to 69. The points just outside must still be
    // white, although Clear was called for the whole canvas.
    EXPECT_TRUE(red(100, 50) && red(129, 69));
    EXPECT_FALSE(red(99, 50) || red(130, 60) || red(110, 49) || red(110, 70));
}

// A menu closes over a map that has changed since its last paint.
TEST_F(Canvases, OfMapsShowNoOldPictureBesideANewOne) {
    Describe({{"Unit_Form_Canvas.dfm", kDescription}});
    TForm_Canvas form;
    form.Box->UseScreenPixels();
    form.Show();
    EXPECT_TRUE(WaitUntil([&] { return Near(Color(*form.Box, 50, 50), TColoresIG::LtRed); }));
    form.color = TColoresIG::LtGreen;
    // Only a corner of 10 by 10 is declared stale, yet the point at 50, 50 must turn green as
    // well.
    form.Box->RefreshRect({0, 0, 10, 10});
    EXPECT_TRUE(WaitUntil([&] { return Near(Color(*form.Box, 5, 5), TColoresIG::LtGreen); }));
    EXPECT_TRUE(WaitUntil([&] { return Near(Color(*form.Box, 50, 50), TColoresIG::LtGreen); }));
}

// A map that goes to 3D and back.
TEST_F(Canvases, ArePaintedInSoftwareInOpenGLAndInSoftwareAgain) {
    // Stands in for a map view: it decides by a flag whether the next paint goes through OpenGL.
    struct : IDC {
        bool IsOpenGLRequired() override { return opengl_wanted; }
        bool opengl_wanted = false;
    } view;
    Describe({{"Unit_Form_Canvas.dfm", kDescription}});
    TForm_Canvas form;
    form.Box->Canvas->SetIDC(&view);
    form.Show();
    const auto shows = [&](TColorIG color) {
        form.color = color;
        form.Box->Invalidate();
        return WaitUntil([&] { return Near(Color(*form.Box, 30, 30), color); });
    };
    EXPECT_TRUE(shows(TColoresIG::LtRed));
    // 70 lies outside the square of 60, so this is the background.
    EXPECT_TRUE(Near(Color(*form.Box, 70, 70), TColoresIG::Black));
    EXPECT_EQ(form.Box->ClientToScreen(wxPoint()), form.ClientToScreen(form.Box->GetPosition()));
    view.opengl_wanted = true;
    // The colour alone wouldn't tell that Paint ran again after the change, so the paints are
    // counted, too.
    const int before = form.paints;
    EXPECT_TRUE(shows(TColoresIG::LtGreen));
    EXPECT_GT(form.paints, before);
    view.opengl_wanted = false;
    EXPECT_TRUE(shows(TColoresIG::LtBlue));
    view.opengl_wanted = true;
    EXPECT_TRUE(shows(TColoresIG::LtCyan));

    view.opengl_wanted = false;
    EXPECT_TRUE(shows(TColoresIG::LtRed));
    form.Box->Prepare_wxClientDC();  // rubber bands are drawn between paints
    view.SetPen(TColoresIG::Yellow, 3);
    // Drawn on view directly, without a call to Paint. At y = 80 the line is clear of the square.
    view.Line(0, 80, 100, 80);
    EXPECT_TRUE(WaitUntil([&] { return Near(Color(*form.Box, 50, 80), TColoresIG::Yellow); }));
    // The canvas lets go of the local view before both go out of scope.
    form.Box->Canvas->SetIDC(nullptr);
}

}  // namespace
