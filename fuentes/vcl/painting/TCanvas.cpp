/*
 * Lets a drawing context paint into a picture in memory and then puts that picture on a window
 * through cairo. A start sizes the picture, clears it where needed and begins the context; the
 * matching end finishes the context and copies the pixels, so the window passed to the start has
 * to live until then. IDC_wx keeps one picture, while TCanvas keeps two and, for large sizes on
 * X11, places them in surfaces that the display can read directly.
 */
#include "vcl/painting/TCanvas.h"

#include <cairo.h>
#include <wx/dc.h>

#include <chrono>

#include "vcl/toolkit/DesktopTheme.h"

namespace {

// Whole screen pixels per toolkit unit, at least 1: a factor of 1.25 gives 1, and 1.5 gives 2.
int Density(const wxDC& window) { return std::max(1, int(std::lround(window.GetContentScaleFactor()))); }

// In the screen's pixels; the width is a multiple of 4.
wxSize PictureSize(const wxDC& window, const wxRect* area) {
    const int density = Density(window);
    const wxSize size = area ? wxSize(area->x + area->width, area->y + area->height) : window.GetSize();
    // Rounding up keeps the whole width covered: 101 units at density 2 need 202 pixels and get
    // 204.
    return size.x < 1 || size.y < 1 ? wxSize(0, 0) : wxSize((size.x * density + 3) / 4 * 4, size.y * density);
}

// Worth a picture that the display reads where it lies.
bool IsLarge(const wxSize& size) {
    constexpr int64_t kLarge = 1'000'000;  // pixels
    return int64_t{size.x} * size.y >= kLarge;
}

// The window's surface takes the picture's pixels as they are. `shared`: where they lie, if the display reads
// them there.
void CopyFrom(wxDC& window, TDibIGrasterizable& dib, const wxRect* area, cairo_surface_t* shared) {
    auto* surface = static_cast<cairo_t*>(window.GetHandle());
    if (!surface) return;
    // Either way this function holds one reference, which the destroy below gives back; a shared
    // surface lives on with its owner.
    cairo_surface_t* picture =
        shared ? cairo_surface_reference(shared)
               : cairo_image_surface_create_for_data(dib.GetBits(), CAIRO_FORMAT_RGB24, dib.Width(),
                                                     std::abs(dib.Height()), dib.LineSizeBytes());
    cairo_surface_mark_dirty(picture);
    // Makes one unit of the window cover `Density` pixels of the picture, so that they are copied
    // one to one.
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

void EndPaint(IDC& dc, wxDC& window, TDibIGrasterizable& dib, const wxRect* area, bool show_time,
              cairo_surface_t* shared) {
    dc.EndPaint();
    // There are no pixels to copy if the picture couldn't be made.
    if (!dib.GetBits()) return;
    const auto start = std::chrono::steady_clock::now();
    CopyFrom(window, dib, area, shared);
    if (!show_time) return;
    const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
    window.DrawText(wxString::Format("%d", int(took.count())), 10, 40);
}

}  // namespace

bool StartPaintWX(IDC& dc, bool, bool, wxDC& window, TDibIGrasterizable* dib, const wxRect* area,
                  bool screenPixels) {
    // With density 2 and a window 300 units wide, the context is 600 wide and has density 1 in
    // screen pixels, else it is 300 wide with density 2.
    const int density = Density(window), unit = screenPixels ? density : 1;
    const wxSize size = area ? wxSize(area->x + area->width, area->y + area->height) : window.GetSize();
    const wxSize pixels = PictureSize(window, area);
    dc.width = float(size.x * unit);
    dc.height = float(size.y * unit);
    if (!pixels.x || !dib->Crea(pixels.x, pixels.y)) {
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
    EndPaint(dc, window, *dib, area, show_time, nullptr);
}

bool IDC_wx::Start(wxDC& window, bool flag, const wxRect* area) {
    window_ = &window;
    flag_ = flag;
    return StartPaintWX(*this, true, flag, window, &dib_, area);
}

void IDC_wx::End() {
    if (window_) EndPaintWX(*this, true, flag_, *window_, &dib_, nullptr, false);
}

// ---- The canvas of a control

TCanvas::Picture::~Picture() { Unshare(); }

void TCanvas::Picture::Unshare() {
    if (!shared) return;
    dib.SetPtrNULLs();  // they go with the surface
    cairo_surface_destroy(std::exchange(shared, nullptr));
}

// A large picture is painted where the display can read it, which spares a copy.
void TCanvas::Picture::Share(const wxDC& window, const wxSize& size) {
    if (shared && size == wxSize(dib.Width(), std::abs(dib.Height())))
        return cairo_surface_flush(shared);  // waits until it has been read
    Unshare();
    auto* const surface = static_cast<cairo_t*>(window.GetHandle());
    if (!IsLarge(size) || !surface) return;
    cairo_surface_t* const target = cairo_get_target(surface);
    if (cairo_surface_get_type(target) != CAIRO_SURFACE_TYPE_XLIB) return;
    shared = cairo_surface_create_similar_image(target, CAIRO_FORMAT_RGB24, size.x, size.y);
    // The dib is told that rows take exactly four bytes a pixel; a surface that failed or has
    // padded rows is given up, and `shared` goes back to null.
    uint8_t* const pixels = cairo_image_surface_get_data(shared);
    if (pixels && cairo_image_surface_get_stride(shared) == size.x * 4)
        dib.Crea3(size.x, -size.y, 32, 321, nullptr, pixels, size.x * 4);
    else
        cairo_surface_destroy(std::exchange(shared, nullptr));
}

bool TCanvas::Start(wxDC& window, bool keep_opengl, const wxRect* area) {
    window_ = &window;
    keep_opengl_ = keep_opengl;
    // A copy, since End needs the area when the caller's rectangle may be gone.
    area_ = area ? std::optional(*area) : std::nullopt;
    const wxSize size = PictureSize(window, area);
    if (!IsLarge(size)) pictures_[1].Unshare();
    // The condition serves as the index: large pictures go from 0 to 1 and back to 0, small ones
    // use 0 every time.
    picture_ = &pictures_[IsLarge(size) && picture_ == &pictures_[0]];
    picture_->Share(window, size);
    return StartPaintWX(*dc, true, keep_opengl, window, &picture_->dib, area, screen_pixels);
}

void TCanvas::End() {
    if (window_)
        EndPaint(*dc, *window_, picture_->dib, area_ ? &*area_ : nullptr, show_paint_time, picture_->shared);
}

void TCanvas::ShowAgain(wxDC& window) {
    // `picture_` changes only in Start, so until the next one it is still the picture painted
    // last.
    if (picture_->dib.GetBits()) CopyFrom(window, picture_->dib, nullptr, picture_->shared);
}

void IDC::SetCanvas(TCanvas* canvas, bool) {
    // A context that already paints the canvas has nothing to take over from itself.
    if (canvas && canvas->dc != this) SetDuplicate(*canvas->dc);
}
