/*
 * Times the upload of a 256 by 256 picture as a texture, through BindTexture and through plain
 * glTexImage2D. Each pass creates the texture, deletes it and waits in glFinish, so passes do not
 * pile up work in the driver. Without an OpenGL context both are skipped with an error.
 */
#include <benchmark/benchmark.h>

#include <vector>

#include "support/GLContext.h"

// A map cell becomes a texture, beside the bare OpenGL call. Both end when the driver has it.
namespace {
constexpr int kSide = 256;

void LoadTexture(benchmark::State& state) {
    GLContext context;
    if (!context.ok) return state.SkipWithError("no OpenGL");
    TDibIG dib;
    dib.Crea(kSide, -kSide, int(state.range(0)), state.range(0) > 16 ? 321 : 0);
    // Fills the pixels with a varying pattern, cut to a byte: i = 10 gives 370 >> 3 = 46.
    for (int i = 0; i < dib.BitsSize(); i++) dib.GetBits()[i] = uint8_t(i * 37 >> 3);
    for (auto _ : state) {
        context.gl().BindTexture(dib, false, true);
        dib.Deletea_Textura();
        context.gl().IniPaint();
        glFinish();
    }
}
BENCHMARK(LoadTexture)->Arg(8)->Arg(16)->Arg(24)->Arg(32)->Unit(benchmark::kMicrosecond);

void LoadTextureByGlTexImage2D(benchmark::State& state) {
    GLContext context;
    if (!context.ok) return state.SkipWithError("no OpenGL");
    const bool alpha = state.range(0) == 32;
    // Four bytes a pixel are enough for both formats. At 24 bits only the first three quarters are
    // read, in rows of 768 bytes, which suit OpenGL's default alignment of 4.
    std::vector<uint8_t> pixels(kSide * kSide * 4);
    for (size_t i = 0; i < pixels.size(); i++) pixels[i] = uint8_t(i * 37 >> 3);
    for (auto _ : state) {
        unsigned name = 0;
        glGenTextures(1, &name);
        glBindTexture(GL_TEXTURE_2D, name);
        glTexImage2D(GL_TEXTURE_2D, 0, alpha ? GL_RGBA : GL_RGB, kSide, kSide, 0, alpha ? GL_BGRA : GL_BGR,
                     GL_UNSIGNED_BYTE, pixels.data());
        glDeleteTextures(1, &name);
        glFinish();
    }
}
BENCHMARK(LoadTextureByGlTexImage2D)->Arg(24)->Arg(32)->Unit(benchmark::kMicrosecond);
}  // namespace
