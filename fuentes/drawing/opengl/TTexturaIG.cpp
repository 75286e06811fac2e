/*
 * Prepares a picture for OpenGL, loads it into a texture and turns points of the picture into
 * texture coordinates. CreaID2 must run before CreateOpenGL, which binds `name` as it finds it.
 * CreateOpenGL records only `bits`: size, width, height, origin and scale are left to the caller,
 * and cvar answers false until size is above 0.
 */
#include "drawing/opengl/TTexturaIG.h"

#include <GL/gl.h>

#include <bit>

#include "base/TRegistra.h"
#include "drawing/bitmaps/TDibIG.h"
#include "files/Warning_VarnoGPS.h"

// 300 gives 512 and 256 stays 256; 0 and negative sides give 1.
int PowerOfTwoSide(int side) { return int(std::bit_ceil(unsigned(max_i(side, 1)))); }

bool Es2n2m(const TRectIG& rect, int max, int min) {
    auto fits = [=](int n) { return n >= min && n <= max && n > 0 && std::has_single_bit(unsigned(n)); };
    return fits(rect.Ancho()) && fits(rect.Alto());
}

bool Es2n2n(const TRectIG& rect, int max, int min) {
    return rect.Ancho() == rect.Alto() && Es2n2m(rect, max, max_i(min, 2));
}

namespace {

// A mask of any depth as bytes: 255 no ink, 0 full ink.
void Only_Ink(TDibIG& dib) {
    // If Crea fails, the picture keeps its depth and CreateOpenGL turns it away with
    // GL_INVALID_OPERATION.
    TDibIG ink;
    if (!ink.Crea(dib.Width(), dib.Height(), 8)) return;
    const uint8_t* plane = dib.transparency.get();
    for (int y = 0; y < ink.mem->Rows(); y++)
        for (int x = 0; x < dib.Width(); x++)
            ink.mem->Row(y)[x] = plane ? plane[int64_t{y} * dib.AlphaLineBytes() + x]
                                       : uint8_t(dib.GetPixel(x, y).MediaGrisQuick());
    ink.is_mask = true;
    dib.Swap(ink);
}

}  // namespace

// `name` is 0 afterwards, so a second call, such as the destructor's, deletes nothing.
void TTexturaIG::Vacia() {
    if (size >= 0 && name) glDeleteTextures(1, &name);
    size = -1;
    name = 0;
    kind = 0;
}

void TTexturaIG::CreaID2() {
    if (name) return;
    glGenTextures(1, &name);
    // Counted over all textures: only the first 20 failures are logged.
    static int failures = 0;
    if (name || ++failures > 20) return;
    DString line;
    line.Dsprintf("Error, glGenTextures=0 errorGL %d, error %d", int(glGetError()), 1234);
    RegistraComun(line);
}

int TTexturaIG::CreateOpenGL(TDibIG& dib, int) {
    if (dib.is_mask && dib.Bits_Per_Pixel() != 8) Only_Ink(dib);
    if (!dib.is_mask && dib.Bits_Per_Pixel() != 32) dib.ConvertDIB_Bits(24);
    if (dib.Height() < 0 && flip_bitmap) dib.SetYDirection(true);
    // Read after the conversions, so that one that failed is caught by the next check.
    bits = dib.Bits_Per_Pixel();
    if (!dib.GetBits() || (dib.is_mask ? bits != 8 : bits != 24 && bits != 32)) return GL_INVALID_OPERATION;

    int w = dib.Width(), h = std::abs(dib.Height());
    // The upper limit is above both sides, so only the powers of two decide: 300 x 200 becomes 512
    // x 256.
    if (wFORCE_TEXTURES_2N2M && !Es2n2m({0, 0, w, h}, 2 * max_i(w, h), 1)) {
        w = PowerOfTwoSide(w), h = PowerOfTwoSide(h);
        DString error;
        if (!dib.Resize(w, h, error, false)) return GL_OUT_OF_MEMORY;
    }
    dib.Cancel_PreMultiplied();
    // OpenGL is told the alignment but no row length, so it derives the stride from w and the
    // format: 5 pixels of 24 bits take 15 bytes, padded to 16.
    if (dib.LineSizeBytes() != TDibIG::ScanBytes(w, bits)) dib.SetLineSizeBytes(TDibIG::ScanBytes(w, bits));

    glEnable(GL_TEXTURE_2D);
    glBindTexture(GL_TEXTURE_2D, name);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    const int wrap = clamp ? GL_CLAMP_TO_EDGE : GL_REPEAT;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
    // The default filter expects mipmaps; with only level 0 loaded, the texture would be
    // incomplete.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    // Drops errors left by earlier calls, so that the one read after loading belongs to
    // glTexImage2D. The limit ends the loop if glGetError keeps failing, as it may without a
    // context.
    for (int i = 0; i < 100 && glGetError(); i++) {
    }
    if (dib.is_mask) {  // black is ink, white is free
        // Alpha becomes 1 - value: 0 gives 1, 255 gives 0. Scale and bias belong to the context,
        // so they are put back for later loads.
        glPixelTransferf(GL_ALPHA_SCALE, -1);
        glPixelTransferf(GL_ALPHA_BIAS, 1);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_ALPHA, w, h, 0, GL_ALPHA, GL_UNSIGNED_BYTE, dib.GetBits());
        glPixelTransferf(GL_ALPHA_SCALE, 1);
        glPixelTransferf(GL_ALPHA_BIAS, 0);
    } else {
        glTexImage2D(GL_TEXTURE_2D, 0, bits == 32 ? GL_RGBA : GL_RGB, w, h, 0, bits == 32 ? GL_BGRA : GL_BGR,
                     GL_UNSIGNED_BYTE, dib.GetBits());
    }
    const int error = int(glGetError());
    glDisable(GL_TEXTURE_2D);

    static int errors = 0;
    if (error && errors++ < 10) {
        DString text;
        text.Dsprintf("glTexImage2D err=%d id=%u%s", error, name,
                      wFORCE_TEXTURES_2N2M ? " wFORCE_TEXTURES_2N2M" : "");
        RegistraComun(text);
        Warning_VarnoGPS(20001, text, 1);
    }
    return error;
}

bool TTexturaIG::cvar(const vector2D& p, double& s, double& t) const {
    if (size <= 0 || !width || !height) return false;
    // With origin_x 100, scale 0.5 and width 256, p.x = 228 gives x = 128 and s = 0.25. Outside a
    // clamped texture s and t are still written, but with nothing loaded they stay untouched.
    const int x = TruncInt(p.x - origin_x), y = TruncInt(p.y - origin_y);
    s = x * scale / width;
    t = (flip_y ? height - y : y) * scale / height;
    return !clamp || (s >= 0 && s <= 1 && t >= 0 && t <= 1);
}

void TTexturaIG::Obten_Rect_Extremos(vector2D (&corners)[4]) const {
    // From texels to picture units: 256 texels at scale 0.5 cover 512.
    const double side = size / scale, x = origin_x, y = origin_y;
    corners[0] = {x, height - y};
    corners[1] = {x + side, height - y};
    corners[2] = {x + side, height + y - side};
    corners[3] = {x, height + y - side};
}

// Widened first, since 16384 x 16384 x 32 bits is 2^33 and overflows an int.
double TTexturaIG::Memoria_Usada() const { return double(int64_t{width} * height * bits / 8); }

bool TTexturaIG::EsResidente() const {
    GLboolean resident = GL_FALSE;
    // The return value is the answer; OpenGL fills `resident` only when a texture is not resident.
    return name && glAreTexturesResident(1, &name, &resident);
}

void TTexturaIG::IncreInfoEstado(TEstadoTexturas& state) const {
    if (size <= 0) return;
    state.loaded++;
    state.resident += EsResidente();
    state.bytes += Memoria_Usada();
}
