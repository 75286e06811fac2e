#include "vcl/painting/TCanvas.h"

#include <cairo.h>
#include <wx/dc.h>

#include <chrono>

#include "vcl/toolkit/DesktopTheme.h"

namespace {

int Density(const wxDC& window) { return std::max(1, int(std::lround(window.GetContentScaleFactor()))); }

// The window's surface takes the picture's pixels as they are.
void CopyFrom(wxDC& window, TDibIGrasterizable& dib, const wxRect* area) {
    auto* surface = static_cast<cairo_t*>(window.GetHandle());
    if (!surface) return;
    cairo_surface_t* picture = cairo_image_surface_create_for_data(
        dib.GetBits(), CAIRO_FORMAT_RGB24, dib.Width(), std::abs(dib.Height()), dib.LineSizeBytes());
    cairo_surface_set_device_scale(picture, Density(window), Density(window));
    cairo_save(surface);
    if (area) {
        cairo_rectangle(surface, area->x, area->y, area->width, area->height);
        cairo_clip(surface);
    }
    cairo_set_source_surface(surface, picture, 0, 0);
    cairo_paint(surface);
    cairo_restore(surface);
    cairo_surface_destroy(picture);
    cairo_surface_flush(cairo_get_target(surface));  // or an OpenGL window goes on showing its last frame
}

}  // namespace

bool StartPaintWX(IDC& dc, bool, bool, wxDC& window, TDibIGrasterizable* dib, const wxRect* area,
                  bool screenPixels) {
    const int density = Density(window), unit = screenPixels ? density : 1;
    const wxSize size = area ? wxSize(area->x + area->width, area->y + area->height) : window.GetSize();
    dc.width = float(size.x * unit);
    dc.height = float(size.y * unit);
    if (size.x < 1 || size.y < 1 || !dib->Crea((size.x * density + 3) / 4 * 4, size.y * density)) {
        dib->Deletea();
        return false;
    }
    if (!screenPixels) dib->SetAllBytes8(0);  // a map paints every pixel
    dc.ClearClipRect();
    const bool ready = dc.BeginPaint(*dib);
    dc.width = float(size.x * unit);  // the picture is up to three pixels wider
    dc.height = float(size.y * unit);
    dc.density = density / unit;
    dc.desktop_text = screenPixels ? nullptr : ToolkitText();
    return ready;
}

void EndPaintWX(IDC& dc, bool, bool, wxDC& window, TDibIGrasterizable* dib, const wxRect* area,
                bool show_time) {
    dc.EndPaint();
    if (!dib->GetBits()) return;
    const auto start = std::chrono::steady_clock::now();
    CopyFrom(window, *dib, area);
    if (!show_time) return;
    const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
    window.DrawText(wxString::Format("%d", int(took.count())), 10, 40);
}

bool IDC_wx::Start(wxDC& window, bool flag, const wxRect* area) {
    window_ = &window;
    flag_ = flag;
    return StartPaintWX(*this, true, flag, window, &dib_, area);
}

void IDC_wx::End() {
    if (window_) EndPaintWX(*this, true, flag_, *window_, &dib_, nullptr, false);
}

bool TCanvas::Start(wxDC& window, bool keep_opengl, const wxRect* area) {
    window_ = &window;
    keep_opengl_ = keep_opengl;
    area_ = area ? std::optional(*area) : std::nullopt;
    return StartPaintWX(*dc, true, keep_opengl, window, &dib_, area, screen_pixels);
}

void TCanvas::End() {
    if (window_)
        EndPaintWX(*dc, true, keep_opengl_, *window_, &dib_, area_ ? &*area_ : nullptr, show_paint_time);
}

void IDC::SetCanvas(TCanvas* canvas, bool) {
    if (canvas && canvas->dc != this) SetDuplicate(*canvas->dc);
}
