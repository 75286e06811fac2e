/*
 * Works out one factor for the whole window from the desktop's letters, its resolution and the
 * size of the screen. ReadLook sets `scale` and `points`, which Letters and Scaled then use.
 */
#include "window/Look.h"

#include <gtk/gtk.h>
#include <wx/settings.h>

#include "vcl/toolkit/DesktopTheme.h"
#include "window/TManagerDevices.h"

namespace downloader {

namespace {

constexpr double kUsualPoints = 10, kUsualResolution = 96;
constexpr int kTitleBar = 40;

double scale = 1, points = kUsualPoints;

}  // namespace

void ReadLook(bool dark) {
    ReadDesktopTheme(dark);
    // GDK gives -1 when no resolution is set, which becomes 96 here.
    const double resolution = std::max(gdk_screen_get_resolution(gdk_screen_get_default()), kUsualResolution);
    const double wanted = wxSystemSettings::GetFont(wxSYS_DEFAULT_GUI_FONT).GetFractionalPointSize();
    const wxSize screen = wxGetClientDisplayRect().GetSize();
    const double largest = std::min(double(screen.x) / TManagerDevices::kWidth,
                                    double(screen.y - kTitleBar) / TManagerDevices::kHeight);
    // Letters of 15 points at 96 give 1.5, if the screen has room; it never goes below 1. Points
    // already grow with the resolution, so that is divided out again: 10 points at 192 give a
    // scale of 2 and still 10 points.
    scale = std::max(1.0, std::min(wanted / kUsualPoints * resolution / kUsualResolution, largest));
    points = kUsualPoints * scale * kUsualResolution / resolution;
}

wxFont Letters() {
    wxFont font = wxSystemSettings::GetFont(wxSYS_DEFAULT_GUI_FONT);
    font.SetFractionalPointSize(points);
    return font;
}

int Scaled(int pixels) { return int(std::lround(pixels * scale)); }
wxSize Scaled(const wxSize& size) { return {Scaled(size.x), Scaled(size.y)}; }
wxRect Scaled(const wxRect& place) {
    return {wxPoint(Scaled(place.x), Scaled(place.y)), Scaled(place.GetSize())};
}

}  // namespace downloader
