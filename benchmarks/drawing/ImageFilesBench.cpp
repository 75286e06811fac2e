/*
 * Times the decoding of a JPEG photo and a PNG tile through TDibIGformat and through plain libjpeg
 * and libpng loops. Each benchmark first has TFile write a synthetic picture to disk, outside the
 * timed loop, and TFile deletes it when the benchmark function returns. Within the loop a pass
 * opens, decodes and frees everything anew, so nothing decoded is carried over to the next pass.
 */
#include <benchmark/benchmark.h>
#include <png.h>
#include <unistd.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>

#include <jpeglib.h>  // needs cstdio

#include "drawing/imagefiles/TDibIGformat.h"

// Photos and map tiles from files, beside the shortest loops that the libraries allow.
namespace {
struct TFile {
    TStringNomFitx name;

    TFile(const char* extension, int width, int height) {
        // The process number keeps two runs at the same time from writing to or deleting each
        // other's file.
        name.Texto() << "/tmp/varno-bench-" << int(getpid()) << "." << extension;
        TDibIGformat dib;
        dib.Crea(width, -height, 24, 321);
        unsigned noise = 1;
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++) {
                noise = noise * 1103515245 + 12345;
                // The waves give 40 to 160 and the top four bits of the noise add 0 to 15. So
                // light stays within 40 to 175, light + 20 reaches at most 195 and 255 - light is
                // at least 80: no channel leaves its byte.
                int light = int(100 + 60 * std::sin(x * 0.02) * std::cos(y * 0.013)) + int(noise >> 28);
                dib.SetPixel(x, y, TColorIG(light, light + 20, 255 - light), -1);
            }
        DString error;
        if (!dib.Guarda(name, error)) std::abort();
    }
    ~TFile() { std::remove(name.c_str()); }
};

void Read(benchmark::State& state, const char* extension, int width, int height) {
    TFile file(extension, width, height);
    for (auto _ : state) {
        TDibIGformat dib;
        DString error;
        if (!dib.Lee(file.name, error)) std::abort();
        benchmark::DoNotOptimize(dib.GetBits());
    }
}

void Photo(benchmark::State& state) { Read(state, "jpg", 4000, 3000); }
BENCHMARK(Photo)->Unit(benchmark::kMillisecond);

void Photo_libjpeg(benchmark::State& state) {
    TFile file("jpg", 4000, 3000);
    for (auto _ : state) {
        std::FILE* in = std::fopen(file.name.c_str(), "rb");
        jpeg_decompress_struct info;
        jpeg_error_mgr errors;
        info.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&info);
        jpeg_stdio_src(&info, in);
        jpeg_read_header(&info, TRUE);
        // This has to stand between reading the header, which sets the default colour space, and
        // the start of decompression. It asks for three bytes per pixel with blue first, hence the
        // row of width * 3, 12000 bytes here.
        info.out_color_space = JCS_EXT_BGR;
        jpeg_start_decompress(&info);
        size_t row = info.output_width * 3;
        auto* pixels = static_cast<JSAMPLE*>(std::malloc(row * info.output_height));
        while (info.output_scanline < info.output_height) {
            // The library advances output_scanline as it delivers rows, so the target address and
            // the loop's end both follow from it.
            JSAMPROW to = pixels + row * info.output_scanline;
            jpeg_read_scanlines(&info, &to, 1);
        }
        jpeg_finish_decompress(&info);
        jpeg_destroy_decompress(&info);
        benchmark::DoNotOptimize(pixels);
        std::free(pixels);
        std::fclose(in);
    }
}
BENCHMARK(Photo_libjpeg)->Unit(benchmark::kMillisecond);

void PhotoPreview(benchmark::State& state) {
    TFile file("jpg", 4000, 3000);
    for (auto _ : state) {
        TDibIGformat dib;
        DString error;
        // The file is as large as in Photo; only the size asked for in the options differs.
        if (!dib.Lee(file.name, error, nullptr, "/x=400 /y=300")) std::abort();
        benchmark::DoNotOptimize(dib.GetBits());
    }
}
BENCHMARK(PhotoPreview)->Unit(benchmark::kMillisecond);

void Tile(benchmark::State& state) { Read(state, "png", 256, 256); }
BENCHMARK(Tile)->Unit(benchmark::kMicrosecond);

void Tile_libpng(benchmark::State& state) {
    TFile file("png", 256, 256);
    for (auto _ : state) {
        std::FILE* in = std::fopen(file.name.c_str(), "rb");
        png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
        png_infop info = png_create_info_struct(png);
        png_init_io(png, in);
        png_read_info(png, info);
        png_set_bgr(png);
        // The row size is right only after this call, which brings info up to date with the
        // transformations asked for above.
        png_read_update_info(png, info);
        size_t row = png_get_rowbytes(png, info), rows = png_get_image_height(png, info);
        auto* pixels = static_cast<png_bytep>(std::malloc(row * rows));
        for (size_t y = 0; y < rows; y++) png_read_row(png, pixels + y * row, nullptr);
        png_read_end(png, nullptr);
        png_destroy_read_struct(&png, &info, nullptr);
        benchmark::DoNotOptimize(pixels);
        std::free(pixels);
        std::fclose(in);
    }
}
BENCHMARK(Tile_libpng)->Unit(benchmark::kMicrosecond);
}  // namespace
