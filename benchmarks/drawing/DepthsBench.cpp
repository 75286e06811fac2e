/*
 * Measures how fast TDibIG changes the colour depth of a picture. One pair of benchmarks takes a
 * screen to a second depth and back, once with TDibIG and once with pixman composites between
 * freshly made images. The other pair reduces a tile to a palette, with one conversion call and
 * with a loop over its pixels. Sources are filled by the same formula before the timing starts.
 */
#include <benchmark/benchmark.h>
#include <pixman.h>

#include <cstdlib>
#include <memory>

#include "drawing/bitmaps/TDibIG.h"

// A screen's pixels to another depth and back, beside pixman. Both make a new block each time.
namespace {
constexpr int kWidth = 1920, kHeight = 1080;

pixman_format_code_t Format(int bits) {
    return bits == 16 ? PIXMAN_r5g6b5 : bits == 24 ? PIXMAN_r8g8b8 : PIXMAN_x8r8g8b8;
}

void Fill(uint8_t* bytes, int n) {
    // The product is taken before the shift and only the low byte is kept: for i = 10 it is 370 >>
    // 3 = 46.
    for (int i = 0; i < n; i++) bytes[i] = uint8_t(i * 37 >> 3);
}

void ThereAndBack(benchmark::State& state) {
    int from = int(state.range(0)), to = int(state.range(1));
    TDibIG dib;
    dib.Crea(kWidth, -kHeight, from, 321);
    Fill(dib.GetBits(), dib.BitsSize());
    for (auto _ : state) {
        dib.ConvertDIB_Bits(to);
        // Going back to the first depth lets the next pass start from the same format.
        dib.ConvertDIB_Bits(from);
        benchmark::DoNotOptimize(dib.GetBits());
    }
}
BENCHMARK(ThereAndBack)->Args({24, 32})->Args({16, 24})->Args({16, 32})->Unit(benchmark::kMillisecond);

void ThereAndBack_pixman(benchmark::State& state) {
    int from = int(state.range(0)), to = int(state.range(1));
    auto create = [](int bits) {
        return pixman_image_create_bits(Format(bits), kWidth, kHeight, nullptr, 0);
    };
    pixman_image_t* image = create(from);
    Fill(reinterpret_cast<uint8_t*>(pixman_image_get_data(image)), pixman_image_get_stride(image) * kHeight);
    for (auto _ : state)
        for (int bits : {to, from}) {
            pixman_image_t* next = create(bits);
            pixman_image_composite32(PIXMAN_OP_SRC, image, nullptr, next, 0, 0, 0, 0, 0, 0, kWidth, kHeight);
            pixman_image_unref(image);
            // The source is released once it has been copied and the new image takes its place, so
            // one reference is left for the unref after the loop.
            image = next;
        }
    pixman_image_unref(image);
}
BENCHMARK(ThereAndBack_pixman)->Args({24, 32})->Args({16, 24})->Args({16, 32})->Unit(benchmark::kMillisecond);

// A noisy tile to 64 colours, beside the search of the nearest one for every pixel.
struct TTile {
    TDibIG dib;
    uint32_t palette[64];

    TTile() {
        dib.Crea(256, -256, 24, 321);
        Fill(dib.GetBits(), dib.BitsSize());
        // Two bits of i choose each channel's level out of 0, 0x55, 0xAA and 0xFF: i = 27 gives
        // 0x55AAFF.
        for (uint32_t i = 0; i < 64; i++)
            palette[i] = (i & 3) * 0x55 | (i >> 2 & 3) * 0x5500 | (i >> 4) * 0x550000;
    }
};

void ToPalette(benchmark::State& state) {
    TTile tile;
    for (auto _ : state) {
        TDibIG copy;
        // The conversion changes the picture itself, so each pass needs a new copy of the tile,
        // and the copying counts in the time.
        copy.Asigna(tile.dib);
        copy.ConvertDIB_a_Paleta(8, 64, tile.palette, nullptr);
        benchmark::DoNotOptimize(copy.GetBits());
    }
}
BENCHMARK(ToPalette)->Unit(benchmark::kMillisecond);

void ToPalette_plain(benchmark::State& state) {
    TTile tile;
    for (auto _ : state) {
        TDibIG result;
        result.Crea(256, -256, 8, 64, tile.palette);
        for (int y = 0; y < 256; y++)
            for (int x = 0; x < 256; x++) {
                TColorIG c = tile.dib.GetPixel(x, y);
                // Blue and red change places before the search.
                result.SetPixel(x, y,
                                result.IndexColorPal(TColorIG(c.Blue(), c.Green(), c.Red()).color, true));
            }
        benchmark::DoNotOptimize(result.GetBits());
    }
}
BENCHMARK(ToPalette_plain)->Unit(benchmark::kMillisecond);
}  // namespace
