/*
 * Follows one paint box through changes between software and OpenGL painting and checks the colour
 * on the screen after each. The canvas is given an IDC whose flag decides the way, and the form's
 * Paint asks for that flag every time it runs. A paint comes only after Invalidate and the event
 * loop, so each check waits for the pixel to change.
 */
#include "vcl/TPaintBox.h"

#include <wx/dcmemory.h>

#include "Ventanas.h"
#include "drawing/IDCPaintBox.h"

class TForm_Lienzo : public TForm {
public:
    TForm_Lienzo() { Create_wx(); }
    void DeclareControls() override {
        Box = GetVCL_control<TPaintBox>("PaintBoxGPS");
        DeclareEventVCL(&TForm_Lienzo::Paint, "TForm_Lienzo::Paint");
    }
    void Paint(TvclObject*) {
        paints++;
        // In the OpenGL branch the canvas's own IDC is drawn on, so the SetIDC in the test decides
        // where the square goes. The software branch uses a separate IDCPaintBox.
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

constexpr auto description = R"(object Form_Lienzo: TForm_Lienzo
  ClientWidth = 200
  ClientHeight = 120
  object PaintBoxGPS: TPaintBox
    Align = alClient
    OnPaint = Paint
  end
end
)";

bool Cerca(TColorIG a, TColorIG b) { return Compara_Colores(a, b, 1); }

class Lienzos : public Ventanas {};

// A map that goes to 3D and back.
TEST_F(Lienzos, ArePaintedInSoftwareInOpenGLAndInSoftwareAgain) {
    struct : IDC {
        bool IsOpenGLRequired() override { return opengl_wanted; }
        bool opengl_wanted = false;
    } view;
    Describe({{"Unit_Form_Lienzo.dfm", description}});
    TForm_Lienzo form;
    form.Box->Canvas->SetIDC(&view);
    form.Show();
    // A new colour for each step proves a new paint: with the old one, the picture of the step
    // before would pass. The point 30, 30 is the middle of the square.
    const auto shows = [&](TColorIG color) {
        form.color = color;
        form.Box->Invalidate();
        return Espera_Hasta([&] { return Cerca(Color(*form.Box, 30, 30), color); });
    };
    EXPECT_TRUE(shows(TColoresIG::LtRed));
    // Outside the square, which ends at 60, the background shows.
    EXPECT_TRUE(Cerca(Color(*form.Box, 70, 70), TColoresIG::Black));
    view.opengl_wanted = true;
    const int before = form.paints;
    EXPECT_TRUE(shows(TColoresIG::LtGreen));
    EXPECT_GT(form.paints, before);
    view.opengl_wanted = false;
    EXPECT_TRUE(shows(TColoresIG::LtBlue));
    // A second time in OpenGL, to see that it can be entered again after software painting.
    view.opengl_wanted = true;
    EXPECT_TRUE(shows(TColoresIG::LtCyan));
    // Detaches view while the form still exists.
    form.Box->Canvas->SetIDC(nullptr);
}

}  // namespace
