/*
 * Compares the software rasterizer with pixman and cairo on fills, pictures, polygons and lines.
 * Each benchmark builds a Screen, whose one block of pixels is the target of both sides, prepares
 * equal input for them and hands two closures to InTurn. InTurn runs the closures alternately and
 * reports the medians. Since nothing is cleared between calls, each side paints over what the
 * other has left.
 */
#include <benchmark/benchmark.h>
#include <cairo.h>
#include <pixman.h>
#include <time.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>
#include <vector>

#include "drawing/software/TRasterizerZKV.h"

// What a map view paints all day, on a screen of 1920 x 1080, beside pixman and cairo.
//
// Each round does the same work on both sides, one after the other; the medians and their ratio are shown.
// The libraries draw without antialiasing where we do, and get pictures in the format that they are fastest
// with.
namespace {

constexpr int kWidth = 1920, kHeight = 1080;
constexpr uint32_t kInk = 0x336699;

struct Screen {
    // Declared first, so it is destroyed last: the pixman image and the cairo surface draw
    // straight into this memory. It must not be resized while they exist.
    std::vector<uint32_t> pixels = std::vector<uint32_t>(kWidth * kHeight, 0xffffff);
    TRasterizerZKV16s r;
    pixman_image_t* pixman;
    cairo_surface_t* surface;
    cairo_t* cairo;

    Screen() {
        auto* bytes = reinterpret_cast<unsigned char*>(pixels.data());
        r.Init16(kWidth, kHeight, 321, bytes);
        pixman = pixman_image_create_bits(PIXMAN_x8r8g8b8, kWidth, kHeight, pixels.data(), kWidth * 4);
        surface = cairo_image_surface_create_for_data(bytes, CAIRO_FORMAT_RGB24, kWidth, kHeight, kWidth * 4);
        cairo = cairo_create(surface);
        cairo_set_antialias(cairo, CAIRO_ANTIALIAS_NONE);
        cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_EVEN_ODD);
        // The same colour as kInk: 0x33, 0x66 and 0x99 are 0.2, 0.4 and 0.6 of 255.
        cairo_set_source_rgb(cairo, 0.2, 0.4, 0.6);
    }
    ~Screen() {
        cairo_destroy(cairo);
        cairo_surface_destroy(surface);
        pixman_image_unref(pixman);
    }
    void Composite(pixman_op_t op, pixman_image_t* source) {
        pixman_image_composite32(op, source, nullptr, pixman, 0, 0, 0, 0, 0, 0, kWidth, kHeight);
    }
};

double Time(const std::function<void()>& run) {  // of this thread, in milliseconds
    auto now = [] {
        timespec t;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
        return double(t.tv_sec) * 1e3 + double(t.tv_nsec) * 1e-6;
    };
    const double start = now();
    run();
    return now() - start;
}

// The first call of each side is not timed, so one-time preparations stay out of the medians.
// Taking turns spreads slow moments of the machine over both sides. The state must use manual time
// and run at least once, or there is no median to take.
void InTurn(benchmark::State& state, const std::function<void()>& ours, const std::function<void()>& theirs) {
    ours();
    theirs();
    std::vector<double> own, library;
    for (auto _ : state) {
        own.push_back(Time(ours));
        library.push_back(Time(theirs));
        // The library expects seconds, while Time gives milliseconds. Only our side counts as the
        // iteration's time; the other appears in the counters.
        state.SetIterationTime(own.back() / 1e3);
    }
    auto median = [](std::vector<double>& t) {
        std::nth_element(t.begin(), t.begin() + t.size() / 2, t.end());
        return t[t.size() / 2];
    };
    const double mine = median(own), other = median(library);
    state.counters["ours_ms"] = mine;
    state.counters["library_ms"] = other;
    state.counters["library/ours"] = other / mine;
}

void Opaque(benchmark::State& state) {
    Screen s;
    InTurn(
        state,
        [&] {
            s.r.Rectangle({0, 0, kWidth, kHeight}, kInk);
        },
        [&] { pixman_fill(s.pixels.data(), kWidth, 32, 0, 0, kWidth, kHeight, kInk); });
}

void Translucent(benchmark::State& state) {
    Screen s;
    // Pixman wants 16 bits per channel, already multiplied by alpha. The alpha is 100 of 255, so
    // red 0x33 becomes 51 * 100 / 255 = 20, or 0x14 in the high byte.
    const pixman_color_t colour = {0x1400, 0x2800, 0x3c00, 0x6464};
    pixman_image_t* fill = pixman_image_create_solid_fill(&colour);
    s.r.SetBrushColor(TColorIG(0x33, 0x66, 0x99));
    InTurn(
        state,
        [&] {
            s.r.RectangleA({0, 0, kWidth, kHeight}, 100);
        },
        [&] { s.Composite(PIXMAN_OP_OVER, fill); });
    pixman_image_unref(fill);
}

// A picture with transparent, soft and opaque parts.
std::vector<uint32_t> Picture(int width, int height, bool alpha) {
    std::vector<uint32_t> p(size_t(width * height));
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            // Negative products of the waves are cut to 0 and give the transparent parts, those
            // above 255 give the opaque ones, and the slopes between are soft.
            const int a =
                alpha ? std::clamp(int(300 * std::sin(x * 0.02) * std::sin(y * 0.03)), 0, 255) : 255;
            // Colours are multiplied by alpha, as pixman's OVER expects: at x = 10 with alpha 128,
            // red is 70 * 128 / 255 = 35.
            const int r = (x * 7 & 255) * a / 255, g = (y * 5 & 255) * a / 255, b = ((x ^ y) & 255) * a / 255;
            p[size_t(y * width + x)] = uint32_t(a) << 24 | uint32_t(r) << 16 | uint32_t(g) << 8 | uint32_t(b);
        }
    return p;
}

void PictureWithAlpha(benchmark::State& state) {
    Screen s;
    auto picture = Picture(kWidth, kHeight, true);
    TRasterizerZKV view;
    view.InitEx(kWidth, kHeight, 565, picture.data(), 32, nullptr, 0);
    auto* image = pixman_image_create_bits(PIXMAN_a8r8g8b8, kWidth, kHeight, picture.data(), kWidth * 4);
    const TRectIG all(0, 0, kWidth, kHeight);
    InTurn(
        state, [&] { s.r.Blt(all, all, view, nullptr); }, [&] { s.Composite(PIXMAN_OP_OVER, image); });
    pixman_image_unref(image);
}

// A picture of that width and depth on the whole screen: enlarged, reduced or as it is. With 32 bits it has
// alpha.
void Scaled(benchmark::State& state) {
    // The height keeps the screen's proportions, rounded down: 800 gives 450 and 3000 gives 1687.
    const int width = int(state.range(0)), height = width * kHeight / kWidth, bits = int(state.range(1));
    const bool filtered = state.range(2), alpha = bits == 32;
    Screen s;
    auto picture = Picture(width, height, alpha);
    std::vector<uint8_t> packed;
    for (uint32_t p : picture) {
        // For 16 bits the top 5, 6 and 5 bits of red, green and blue are packed together, so
        // 0x336699 becomes 0x3333. The masks also drop the alpha byte.
        const uint32_t v = bits == 16 ? (p >> 3 & 31) | (p >> 5 & 0x7e0) | (p >> 8 & 0xf800) : p;
        // Writes the low byte first, two to four bytes per pixel. Rows have no padding; at the
        // widths used here each is a multiple of 4 bytes long anyway.
        for (int k = 0; k < bits; k += 8) packed.push_back(uint8_t(v >> k));
    }
    TRasterizerZKV view;
    view.InitEx(width, height, 565, packed.data(), bits, nullptr, 0);
    s.r.smooth_scaling = filtered;
    auto* image = pixman_image_create_bits(alpha ? PIXMAN_a8r8g8b8 : PIXMAN_x8r8g8b8, width, height,
                                           picture.data(), width * 4);
    pixman_transform_t scale;
    // Pixman's transform leads from the target back to the source, so the factor is source by
    // target: 800 / 1920, about 0.42, enlarges.
    pixman_transform_init_scale(&scale, pixman_double_to_fixed(double(width) / kWidth),
                                pixman_double_to_fixed(double(height) / kHeight));
    pixman_image_set_transform(image, &scale);
    // Samples beyond the edge repeat the border pixel; otherwise the filter would blend in
    // transparent black there.
    pixman_image_set_repeat(image, PIXMAN_REPEAT_PAD);
    pixman_image_set_filter(image, filtered ? PIXMAN_FILTER_BILINEAR : PIXMAN_FILTER_NEAREST, nullptr, 0);
    InTurn(
        state,
        [&] {
            s.r.Blt({0, 0, kWidth, kHeight}, {0, 0, width, height}, view, nullptr);
        },
        [&] { s.Composite(alpha ? PIXMAN_OP_OVER : PIXMAN_OP_SRC, image); });
    pixman_image_unref(image);
}

void Path(cairo_t* cairo, const std::vector<TPointIG>& line) {
    cairo_new_path(cairo);
    // Half a pixel is added because whole coordinates are pixel corners in cairo, not centres. The
    // first cairo_line_to on an empty path only sets the starting point.
    for (const TPointIG& p : line) cairo_line_to(cairo, p.x + 0.5, p.y + 0.5);
}

// Ragged islands of that many corners.
std::vector<std::vector<TPointIG>> Islands(int count, int corners, double radius) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> x(0, kWidth), y(0, kHeight);
    std::vector<std::vector<TPointIG>> islands;
    for (int i = 0; i < count; i++) {
        const double cx = count == 1 ? kWidth / 2 : x(random), cy = count == 1 ? kHeight / 2 : y(random);
        islands.emplace_back();
        for (int k = 0; k < corners; k++) {
            const double a = 2 * M_PI * k / corners;
            // The factor stays between 0.7 and 1, so a single island of radius 530 in the middle
            // fits the height of 1080. Adding i shifts the fine ripple, so that the islands
            // differ.
            const double r = radius * (0.85 + std::sin(7 * a) / 10 + std::sin(61 * a + i) / 20);
            islands.back().push_back({int(cx + r * std::cos(a)), int(cy + r * std::sin(a))});
        }
    }
    return islands;
}

void Polygons(benchmark::State& state) {
    Screen s;
    const auto islands = Islands(int(state.range(0)), int(state.range(1)), double(state.range(2)));
    InTurn(
        state,
        [&] {
            for (const auto& p : islands) s.r.PolygonY(p.data(), int(p.size()), kInk, false, 0);
        },
        [&] {
            for (const auto& p : islands) {
                Path(s.cairo, p);
                // Filling closes the outline by itself and empties the path.
                cairo_fill(s.cairo);
            }
        });
}

// Roads and contours: 300 lines of 200 short steps.
void Lines(benchmark::State& state) {
    const int width = int(state.range(0)), style = int(state.range(1));
    const bool smooth = state.range(2);
    std::mt19937 random(1);
    std::vector<std::vector<TPointIG>> lines(300);
    for (auto& line : lines) {
        double x = random() % kWidth, y = random() % kHeight, a = random() % 7;
        for (int i = 0; i < 200; i++) {
            line.push_back({int(x), int(y)});
            // The heading turns by at most 50 / 60 of a radian per step, so the line bends without
            // sharp reversals. Nothing keeps it on the screen, so clipping may be part of the
            // work.
            a += (double(random() % 100) - 50) / 60;
            x += 9 * std::cos(a);
            y += 9 * std::sin(a);
        }
    }
    Screen s;
    s.r.SetPenColor(TColorIG(0x33, 0x66, 0x99));
    s.r.SetLineWidth(width);
    s.r.SetLineStyle(style);
    cairo_set_antialias(s.cairo, smooth ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
    cairo_set_line_width(s.cairo, width);
    cairo_set_line_join(s.cairo, width > 5 ? CAIRO_LINE_JOIN_ROUND : CAIRO_LINE_JOIN_MITER);
    cairo_set_line_cap(s.cairo, width > 5 ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_BUTT);
    const double dash[] = {12, 4};
    // Any style but 0 gives cairo dashes of 12 with gaps of 4.
    if (style) cairo_set_dash(s.cairo, dash, 2, 0);
    InTurn(
        state,
        [&] {
            for (const auto& l : lines)
                smooth ? s.r.PolylineAA(l.data(), int(l.size()), false)
                       : s.r.Polyline(l.data(), int(l.size()), false, nullptr);
        },
        [&] {
            for (const auto& l : lines) {
                Path(s.cairo, l);
                cairo_stroke(s.cairo);
            }
        });
}

void Rounds(benchmark::internal::Benchmark* b) {
    // InTurn sets the time itself, hence manual time. An odd number of iterations leaves one true
    // middle value, at index 15.
    b->Iterations(31)->UseManualTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK(Opaque)->Apply(Rounds);
BENCHMARK(Translucent)->Apply(Rounds);
BENCHMARK(PictureWithAlpha)->Apply(Rounds);
// The two products add up: nine runs without the filter and two with it.
BENCHMARK(Scaled)
    ->ArgNames({"width", "bits", "filtered"})
    ->ArgsProduct({{800, 1920, 3000}, {16, 24, 32}, {0}})
    ->ArgsProduct({{800}, {16, 24}, {1}})
    ->Apply(Rounds);
BENCHMARK(Polygons)
    ->ArgNames({"count", "corners", "radius"})
    ->Args({1, 5000, 530})
    ->Args({2000, 12, 40})
    ->Args({300, 300, 100})
    ->Apply(Rounds);
BENCHMARK(Lines)
    ->ArgNames({"width", "style", "smooth"})
    ->Args({1, 0, 0})
    ->Args({1, 1, 0})
    ->Args({4, 0, 0})
    ->Args({10, 0, 0})
    ->Args({1, 0, 1})
    ->Args({4, 0, 1})
    ->Apply(Rounds);

}  // namespace
