#include <benchmark/benchmark.h>
#include <wx/app.h>
#include <wx/dcmemory.h>
#include <wx/image.h>
#include <wx/init.h>

#include "vcl/painting/TCanvas.h"

// A full screen from the drawing context to the window, as at every step while a map is dragged, against the
// toolkit's own way for a picture in memory. Not a tenth of a frame's 16 ms should go here.

namespace {

constexpr int kWidth = 1920, kHeight = 1080;

void Start() {
    if (wxTheApp) return;
    wxApp::SetInstance(new wxApp);
    int argc = 0;
    wxEntryStart(argc, static_cast<char**>(nullptr));
}

void PictureToWindow(benchmark::State& state) {
    Start();
    wxBitmap screen(kWidth, kHeight);
    wxMemoryDC window(screen);
    TCanvas canvas;
    for (auto _ : state) {
        canvas.Start(window, true);
        canvas.End();
    }
}

void SamePictureByTheToolkit(benchmark::State& state) {
    Start();
    wxBitmap screen(kWidth, kHeight);
    wxMemoryDC window(screen);
    for (auto _ : state) {
        wxImage image(kWidth, kHeight);
        window.DrawBitmap(wxBitmap(image), 0, 0);
    }
}

BENCHMARK(SamePictureByTheToolkit)->Unit(benchmark::kMillisecond);
BENCHMARK(PictureToWindow)->Unit(benchmark::kMillisecond);

}  // namespace
