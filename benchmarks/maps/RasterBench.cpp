// Panning over cells, reading them, and writing an rmap; beside pixman, the JPEG library and GDAL.
#include <benchmark/benchmark.h>
#include <pixman.h>
#include <unistd.h>

#include <filesystem>
#include <thread>

#include "base/threads/Parallel.h"
#include "drawing/DrawingHooks.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/imagefiles/PngJpeg.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "maps/RasterHooks.h"
#include "maps/raster/TLevelRaster_BASE.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "maps/rmap/TVisorVarnoGPSFormat.h"
#include "settings/TConfig.h"

namespace {

constexpr int kScreenWidth = 1920, kScreenHeight = 1080, kCell = 256, kSide = 8192;
// Both directions shrink by the same factor: 2400 / 1920 and 1350 / 1080 are 1.25.
constexpr int kSeenWidth = 2400, kSeenHeight = 1350;  // of the image, on that screen

void Paint(TDibIG& photo, int side) {
    photo.Crea(side, -side, 24, 321);
    unsigned noise = 1;
    for (int y = 0; y < side; y++) {
        uint8_t* row = photo.mem->Row(y);
        for (int x = 0; x < 3 * side; x++)
            row[x] = uint8_t(40 + (x / 29 + y / 7) % 160 + ((noise = noise * 1103515245 + 12345) >> 28));
    }
}

// A photo as BMP and as rmap, for the whole run.
struct Files {
    const std::string folder = "/tmp/varno-bench-maps-" + std::to_string(getpid());
    const TStringNomFitx bmp = (folder + "/a.bmp").c_str(), rmap = (folder + "/a.rmap").c_str();

    // Without these files there is nothing to measure, so a failure ends the program. The photo
    // takes 8192 * 8192 * 3 bytes, about 200 MB, and is freed when the constructor is done.
    Files() {
        InstallRasterHooks();
        std::filesystem::create_directory(folder);
        TDibIG photo;
        DString error;
        Paint(photo, kSide);
        if (!photo.SaveFile_BMP(bmp) || !TVisorVarnoGPSFormat().Crea(photo, rmap, error)) std::abort();
    }
    ~Files() { std::filesystem::remove_all(folder); }
};

// Made at the first call, so benchmarks that do not need the files do not pay for them, and
// removed when the program ends.
const Files& TheFiles() {
    static const Files files;
    return files;
}

// The rmap on a screen.
struct Screen {
    TDibIGformat image;
    TDibIGrasterizable picture;
    IDC idc;

    Screen() {
        DString error;
        if (!image.Lee(TheFiles().rmap, error) || !picture.Crea(kScreenWidth, kScreenHeight) ||
            !idc.BeginPaint(picture))
            std::abort();
        idc.SetHalftoneMode(true);
    }
    // Runs before the members are destroyed, so the picture still exists when painting on it ends.
    ~Screen() { idc.EndPaint(); }

    // Draws the part of the image that starts at left over the whole screen. True means that no
    // cell was still pending in this pass.
    bool ShowSharp(int left) {
        TParamsSubTDib params;
        params.idc = &idc;
        image.largeImage->Lee_Zona_Ex({left, 0, left + kSeenWidth, kSeenHeight},
                                      {0, 0, kScreenWidth, kScreenHeight}, params);
        return params.pending == 0;
    }
    // Draws to ask for the cells, waits while the cache is at work, and draws again until a pass
    // has nothing pending.
    void WaitUntilSharp(int left) {
        while (!ShowSharp(left))
            while (TVisorVarnoGPSFormat_Cache::isBusy())
                std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
};

// Tiny cells, to fill the cache with.
struct Filler : TVisorGrandesBitmaps {
    // At 8 by 1 pixels a cell, this one row gives 131072 cells, more than the 20000 that Pan asks
    // for.
    Filler() { width = 1 << 20, height = -1; }
    void Deletea() override {}
    bool Abre(const TStringNomFitx&, DString&, bool, const char*, TMonitorProc*) override { return true; }
    int Bits_Per_Pixel() const override { return 24; }
    bool Lee_Zona_Ex(const TRectIG&, const TRectIG&, TParamsSubTDib& params) override {
        return params.dib->Crea(8, -1, 24);
    }
};

void Pan(benchmark::State& state) {
    TVisorVarnoGPSFormat_Cache others(std::make_unique<Filler>(), {.celda_ancho = 8, .celda_alto = 1});
    DString error;
    others.Abre("others", error, true, "/forcetiles", nullptr);
    // One pixel out of each cell is enough to bring that cell into the cache.
    for (int i = 0; i < state.range(0); i++) others.Level(0)->GetPixel(8 * i, 0);
    Screen screen;
    // The two positions together cover the columns 0 to 2655, which is all that the panning below
    // can show. So its cells have been read before the time starts.
    screen.WaitUntilSharp(0), screen.WaitUntilSharp(kCell);
    int left = 0;
    // 7 and 256 have no common factor, so left takes each value from 0 to 255 before it repeats.
    for (auto _ : state) screen.ShowSharp(left = (left + 7) % kCell);
    // Paint writes nothing below 40, so a green of 0 near the far corner means that the drawing
    // did not get there.
    if (!screen.picture.GetPixel(kScreenWidth - 9, kScreenHeight - 9).Green())
        state.SkipWithError("Nothing was painted");
}

void PanPixman(benchmark::State& state) {
    TDibIG cell;
    Paint(cell, kCell);
    // The pixels that a cell takes on the screen: 256 * 1920 / 2400 is 204.8, cut to 204, plus 1
    // gives 205. That makes 10 columns and 6 rows, the last ones clipped by the target.
    constexpr int kShown = kCell * kScreenWidth / kSeenWidth + 1;
    pixman_image_t* target =
        pixman_image_create_bits(PIXMAN_x8r8g8b8, kScreenWidth, kScreenHeight, nullptr, 0);
    // pixman uses the cell's own memory, so the cell must outlive this image. Its rows are 768
    // bytes, a multiple of four as pixman demands.
    pixman_image_t* source = pixman_image_create_bits(PIXMAN_r8g8b8, kCell, kCell,
                                                      reinterpret_cast<uint32_t*>(cell.GetBits()), 3 * kCell);
    pixman_transform_t scale;
    // The transform leads from the target to the source, so shrinking needs a factor above 1.
    const pixman_fixed_t factor = pixman_double_to_fixed(double(kSeenWidth) / kScreenWidth);
    pixman_transform_init_scale(&scale, factor, factor);
    pixman_image_set_transform(source, &scale);
    pixman_image_set_filter(source, PIXMAN_FILTER_NEAREST, nullptr, 0);
    for (auto _ : state)
        for (int y = 0; y < kScreenHeight; y += kShown)
            for (int x = 0; x < kScreenWidth; x += kShown)
                pixman_image_composite32(PIXMAN_OP_SRC, source, nullptr, target, 0, 0, 0, 0, x, y, kShown,
                                         kShown);
    pixman_image_unref(source), pixman_image_unref(target);
}

// Reading alone: the cells are asked for, and not painted.
void ColdView(benchmark::State& state) {
    Screen screen;
    // With a single pixel left to paint, the full view still asks for its cells but drawing them
    // costs next to nothing.
    screen.idc.PushClipRect({0, 0, 1, 1});
    for (auto _ : state) {
        TVisorVarnoGPSFormat_Cache::ClearCache();
        screen.WaitUntilSharp(0);
    }
    screen.idc.PopClipRect();
}

void ColdViewJpeg(benchmark::State& state) {
    TVisorVarnoGPSFormat rmap;
    TCeldaRaster cell;
    DString error;
    if (!rmap.Abre(TheFiles().rmap, error) || !rmap.CargaCeldaDirecta(0, 0, 0, true, cell, error))
        std::abort();
    for (auto _ : state) {
        // (9 + 1) * (5 + 1) = 60 cells, as many as the view at 0 touches. It is one cell decoded
        // 60 times; each task has a bitmap and an error text of its own and shares only the bytes
        // it reads.
        ParallelFor((kSeenWidth / kCell + 1) * (kSeenHeight / kCell + 1), [&](size_t) {
            TDibIG dib;
            DString ignored;
            // The JPEG begins after the first 8 bytes of the raw cell.
            DecodeJpeg(std::span(cell.datos_crudos).subspan(8), dib, ignored);
        });
    }
}

void WriteRmap(benchmark::State& state) {
    const Files& files = TheFiles();
    for (auto _ : state) {
        TDibIGformat photo;
        DString error;
        // Reading the BMP is part of the time, as it is for gdal_translate.
        if (!photo.Lee(files.bmp, error) ||
            !TVisorVarnoGPSFormat().Crea(photo, (files.folder + "/b.rmap").c_str(), error))
            std::abort();
    }
}

void WriteGdal(benchmark::State& state) {
    const std::string command =
        "cd " + TheFiles().folder +
        " && gdal_translate -q -co TILED=YES -co COMPRESS=JPEG -co PHOTOMETRIC=YCBCR a.bmp a.tif"
        " && gdaladdo -q -r average a.tif";
    for (auto _ : state)
        if (std::system(command.c_str())) state.SkipWithError("GDAL failed");
}

}  // namespace

BENCHMARK(Pan)->Arg(40)->Arg(20000)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(PanPixman)->Unit(benchmark::kMillisecond);
BENCHMARK(ColdView)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(ColdViewJpeg)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
BENCHMARK(WriteRmap)->Iterations(1)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();
// No CPU time of the process here, for the work is done by the GDAL programs.
BENCHMARK(WriteGdal)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
