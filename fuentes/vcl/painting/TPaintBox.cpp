#include "vcl/painting/TPaintBox.h"

#include <GL/gl.h>
#include <gtk/gtk.h>
#include <wx/app.h>
#include <wx/dcclient.h>
#include <wx/toplevel.h>

#include "drawing/IDCPaintBox.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "vcl/controls/Panels.h"
#include "vcl/forms/Forms.h"
#include "vcl/painting/OpenGLDriver.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

// Those that have OpenGL. Their textures live until the last one goes.
std::vector<TPaintBox*> PBshared;
// OpenGL has started in some paint box.
bool aaa = false;

// No assertion of the toolkit is told meanwhile.
struct WithoutAssertions {
    wxAssertHandler_t handler = wxSetAssertHandler(nullptr);
    ~WithoutAssertions() { wxSetAssertHandler(handler); }

    // The toolkit's class only has constructors that make the window, too. With an attribute that it doesn't
    // know it makes none, after an assertion.
    static constexpr int kNoWindow[] = {-1, 0};
};

// The toolkit ends the program at an error that the display reports at any other time.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"  // the newer calls' header clashes with ours
struct WithoutDisplayErrors {
    WithoutDisplayErrors() { gdk_error_trap_push(); }
    ~WithoutDisplayErrors() { gdk_error_trap_pop_ignored(); }
};
#pragma GCC diagnostic pop

wxGLAttributes Attributes() {
    wxGLAttributes a;
    a.PlatformDefaults().RGBA().DoubleBuffer().Depth(24).EndList();
    return a;
}

bool HasOpenGL() {
    const WithoutAssertions quiet;  // a display without it
    return wxGLCanvas::IsDisplaySupported(Attributes());
}

void ChangeWidth(int pixels) {
    wxWindow* top = wxTheApp->GetTopWindow();
    if (!top) return;
    auto* main = dynamic_cast<wxTopLevelWindow*>(top);
    if (main && !main->IsMaximized() && !main->IsFullScreen())
        main->SetSize(main->GetSize() + wxSize(pixels, 0));
    top->Layout();
    top->Refresh();
}

// The window's surface. A toolkit context only lives while it draws: it would keep the window's former size.
class TDeviceWx : public TDeviceIDC {
public:
    explicit TDeviceWx(TPaintBox& window) : window_(window) {}
    void SetPen(const TColorIG& color, int width, int) override { pen_ = wxPen(color, width); }
    void DoDrawLine(const TPointIG& a, const TPointIG& b) override {
        Draw([&](wxDC& dc) { dc.DrawLine(a.x, a.y, b.x, b.y); });
    }
    void DoDrawRectangle(const TRectIG& r) override {
        Draw([&](wxDC& dc) { dc.DrawRectangle(r.left, r.top, r.Ancho(), r.Alto()); });
    }

private:
    void Draw(const std::function<void(wxDC&)>& draw) {
        if (!window_.IsShownOnScreen()) return;
        wxClientDC dc(&window_);
        dc.SetUserScale(1.0 / window_.PointsPerUnit(), 1.0 / window_.PointsPerUnit());
        dc.SetPen(pen_);
        dc.SetBrush(*wxTRANSPARENT_BRUSH);
        draw(dc);
    }
    TPaintBox& window_;
    wxPen pen_ = *wxBLACK_PEN;
};

enum class SecondPaint { No, OfPart, OfAll };

// The toolkit paints a canvas twice: with all that lies in its top window, cut to what has to be painted; and
// then once more for itself, uncut, as only OpenGL needs it.
SecondPaint IsSecondPaint(GdkWindow* own) {
    const std::unique_ptr<GdkEvent, decltype(&gdk_event_free)> event(gtk_get_current_event(), gdk_event_free);
    if (!own || !event || event->type != GDK_EXPOSE || event->expose.window != own ||
        gdk_window_has_native(own) || gdk_window_get_toplevel(own) == own)
        return SecondPaint::No;
    const cairo_rectangle_int_t all{0, 0, gdk_window_get_width(own), gdk_window_get_height(own)};
    const cairo_region_overlap_t painted = cairo_region_contains_rectangle(event->expose.region, &all);
    return painted == CAIRO_REGION_OVERLAP_IN ? SecondPaint::OfAll : SecondPaint::OfPart;
}

}  // namespace

TPaintBox::TPaintBox(TControl*)
    : wxGLCanvas(nullptr, wxID_ANY, WithoutAssertions().kNoWindow), TControl(this) {}

TPaintBox::~TPaintBox() {
    std::erase(PBshared, this);
    if (Canvas->dc->device == device_.get()) Canvas->dc->device = nullptr;
}

TvclObject* TPaintBox::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    // A display without OpenGL has plain windows all the same.
    if (!HasOpenGL() ||
        !wxGLCanvas::Create(parent->Window(), Attributes(), GetID(), r.Pos(), r.Size(), wxWANTS_CHARS))
        wxWindow::Create(parent->Window(), GetID(), r.Pos(), r.Size(), wxWANTS_CHARS, "GLCanvas");
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    made_ = true;
    return this;
}

// While it is made the toolkit asks whether it can ever have the focus.
bool TPaintBox::AcceptsFocusFromKeyboard() const {
    return wxGLCanvas::AcceptsFocusFromKeyboard() && (!made_ || tab_stop || DfmData.BuscaEvento(eOnKeyDown));
}

bool TPaintBox::CreaEvento_WX(eTipoEventos kind) {
    if (kind != eOnPaint) return TControl::CreaEvento_WX(kind);
    if (IsBound(kind)) return true;
    Bind(wxEVT_PAINT, &TPaintBox::OnPaintW, this);
    Bind(wxEVT_SIZE, &TPaintBox::OnSizeW, this);
    return true;
}

bool TPaintBox::PassesToToolkit(eTipoEventos kind) const {
    return kind != eOnMouseDown && kind != eOnMouseUp && kind != eOnDblClick && kind != eOnMouseMove &&
           TControl::PassesToToolkit(kind);
}

void TPaintBox::SetFocus() {
    if (GetHandle()) wxGLCanvas::SetFocus();
}

bool OpenGLDriverLoads(wxGLCanvas& window) {
    if (!window.GetXVisualInfo()) return false;
    // Else the display refuses, which would end the program.
    static const bool loads = [&] {
        const WithoutAssertions quiet;
        const WithoutDisplayErrors refusal;
        return wxGLContext(&window).IsOK();
    }();
    return loads;
}

bool TPaintBox::ShowGLwindow(bool opengl) {
    if (!opengl) return true;
    if (!IsShownOnScreen() || !OpenGLDriverLoads(*this)) return false;
    if (!opengl_) {
        const wxGLContext* shared = PBshared.empty() ? nullptr : PBshared.front()->opengl_.get();
        opengl_ = std::make_unique<wxGLContext>(this, shared);
        if (opengl_->IsOK()) {
            if (!shared) IDCOpenGL::Incrementa_idgl();
            PBshared.push_back(this);
        }
    }
    return opengl_->IsOK() && SetCurrent(*opengl_);
}

void TPaintBox::OnPaintW(wxPaintEvent&) {
    wxPaintDC window(this);
    if (!IsShown()) return;
    const bool opengl = Canvas->dc->IsOpenGLRequired() && ShowGLwindow(true);
    if (!paint_enabled || (opengl && !aaa)) {  // else it stays black, while a first file is being opened
        window.SetBackground(wxBrush(wxColour(CurrentTheme.panel)));
        window.Clear();
    }
    if (!paint_enabled) return;
    if (opengl) return PaintOpenGL();
    // Maps are slow to paint. Some panels arrange themselves in the first paint, and show it in the second.
    const SecondPaint second = Canvas->screen_pixels ? IsSecondPaint(GTKGetDrawingWindow()) : SecondPaint::No;
    if (second == SecondPaint::OfPart) Canvas->ShowAgain(window);  // or old and new would stand side by side
    if (second != SecondPaint::No) return;
    Canvas->dc->opengl_active = false;
    const wxWeakRef<wxWindow> alive = this;
    if (!Canvas->Start(window, true)) return;
    DoEvent(eOnPaint);
    if (alive) Canvas->End();
}

// The first time nothing is painted: the windows around must settle before.
void TPaintBox::PaintOpenGL() {
    if (!std::exchange(opengl_posted_, true)) {
        CallAfter(&TPaintBox::OnPost3Dinit);
        return;
    }
    if (!aaa) return;
    const wxWeakRef<wxWindow> alive = this;
    DoEvent(eOnPaint);
    if (!alive) return;
    glFlush();
    SwapBuffers();
}

void TPaintBox::OnPost3Dinit() {
    aaa = true;
    if (auto* top = wxTheApp->GetTopWindow()) top->SendSizeEvent();  // lays it out anew; its size stays
    Refresh();
}

void TPaintBox::DoClientToScreen(int* x, int* y) const {
    GdkWindow* window = GTKGetDrawingWindow();
    if (!window) return wxGLCanvas::DoClientToScreen(x, y);
    for (; window && gdk_window_get_window_type(window) != GDK_WINDOW_ROOT;
         window = gdk_window_get_parent(window)) {
        int left = 0, top = 0;
        gdk_window_get_position(window, &left, &top);
        if (x) *x += left;
        if (y) *y += top;
    }
}

void TPaintBox::UseScreenPixels() {
    Canvas->screen_pixels = true;
    SizeContext();
}

int TPaintBox::PointsPerUnit() const {
    return Canvas->screen_pixels ? std::max(1, int(std::lround(GetContentScaleFactor()))) : 1;
}

void TPaintBox::SizeContext() {
    const wxSize size = GetClientSize() * PointsPerUnit();
    Canvas->dc->width = float(size.x);
    Canvas->dc->height = float(size.y);
    if (Canvas->screen_pixels) Canvas->dc->screen_scale = float(PointsPerUnit());
}

void TPaintBox::OnSizeW(wxSizeEvent& e) {
    SizeContext();
    Refresh();
    e.Skip();
}

void TPaintBox::Prepare_wxClientDC() {
    if (!device_) device_ = std::make_unique<TDeviceWx>(*this);
    Canvas->dc->device = device_.get();
}

void ResizeAppBugOpenGL() {
    static int pixels = 1;
    ChangeWidth(pixels = -pixels);
}

IDCPaintBox::IDCPaintBox(TPaintBox* box, bool) {
    SetCanvas(box->Canvas);
    desktop_text = ToolkitText();
    width = float(static_cast<int>(box->Width));
    height = float(static_cast<int>(box->Height));
}

void IDCPaintBox::ActuScrollPostPaint(TScrollBar* bar, int content_height, int& position) {
    const int seen = static_cast<int>(height);
    if (position > 0 && seen >= content_height) position = 0;
    bar->Visible = seen < content_height;
    if (seen >= content_height) return;
    bar->PageSize = seen;
    bar->Max = content_height;
    bar->iSetPosition(position);
}
