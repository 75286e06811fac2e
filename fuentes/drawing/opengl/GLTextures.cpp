// Bitmaps as textures: loaded at their first use and kept with the bitmap.
#include <GL/gl.h>

#include "base/TRegistra.h"
#include "drawing/DrawingHooks.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/opengl/TTexturasCondenadas.h"

namespace {

constexpr int kMaxSide = 2048;

// An unset hook counts as yes, so palette pictures expand to 24 bits unless the program refuses
// it.
bool Usar_Texturas_24() { return !DrawingHooks.Usar_Texturas_24 || DrawingHooks.Usar_Texturas_24(); }

// Whether a bitmap is loaded as it is, without a copy.
bool Ready(const TDibIG& dib, bool keep_alpha) {
    // A row length other than the one ScanBytes gives leads to a copy. A 32-bit picture passes
    // only if its alpha is wanted and not yet multiplied into the colours. While
    // wFORCE_TEXTURES_2N2M is on, everything goes through Prepare.
    const int bits = dib.Bits_Per_Pixel();
    if (wFORCE_TEXTURES_2N2M || dib.LineSizeBytes() != TDibIG::ScanBytes(dib.Width(), bits)) return false;
    if (dib.is_mask) return bits == 8;
    return bits == 24 || (bits == 32 && keep_alpha && !dib.premultiplied);
}

// What is loaded of a bitmap, which stays as it is.
bool Prepare(const TDibIG& dib, bool keep_alpha, bool fine_colours, TDibIG& copy) {
    const int bits = dib.Bits_Per_Pixel();
    if (dib.is_mask) return copy.Asigna(dib);
    if (bits < 16) {
        dib.ConvierteDIB_Pal_24o16(copy, fine_colours ? 24 : 16, fine_colours ? -1 : 565);
    } else if (bits == 16 && dib.transparency) {
        dib.ConvertDIB_16_32b(copy);
        if (!copy.GetBits()) return false;
        const uint8_t* plane = dib.transparency.get();
        for (int y = 0; y < copy.mem->Rows(); y++, plane += dib.AlphaLineBytes()) {
            uint8_t* alpha = copy.mem->Row(y) + 3;
            // The plane holds transparency, not opacity: 0 becomes alpha 255, and 200 becomes 55.
            // Starting at byte 3 and stepping by 4 leaves the colours alone.
            for (int x = 0; x < dib.Width(); x++, alpha += 4) *alpha = uint8_t(255 - plane[x]);
        }
        copy.premultiplied = dib.premultiplied;
    } else if (!copy.Asigna(dib)) {
        return false;
    }
    if (bits == 48) copy.ConvertDIB_48_24();
    // Unwanted alpha is resolved against white. Premultiplied colours are restored first, or the
    // alpha would count twice.
    if (copy.Bits_Per_Pixel() == 32 && !keep_alpha) {
        copy.Cancel_PreMultiplied();
        copy.ConvertDIB_32_24(&TColoresIG::White);
    }
    return copy.GetBits();
}

}  // namespace

bool IDCOpenGL::BindTexture(TDibIG& dib, bool release, bool use_alpha) {
    TDibIG::DibTexture& texture = dib.texture;
    // Only the number is dropped. Deleting it could hit a texture of the new context that happens
    // to have the same name.
    if (texture.name && texture.generation != generation_) texture.name = 0;  // its context is gone
    // A bitmap whose pixels were released cannot be loaded again, so it keeps its texture whatever
    // alpha is asked for. Masks load the same way in both cases.
    const bool other_alpha =
        texture.name && !dib.is_mask && dib.GetBits() && texture.alpha != (use_alpha && dib.Tiene_Alphas());
    if (!texture.name || other_alpha) {
        if (dib.Width() > kMaxSide || std::abs(dib.Height()) > kMaxSide) return false;
        if (!Convert_Texture_GL(dib, release, use_alpha)) return false;
    }
    // This shortcut also skips blending and the white colour below. Code that needs them set again
    // puts -1 into bound_texture first, as UseBrush does.
    if (bound_texture > 0 && bound_texture == texture.name) return true;

    glEnable(GL_TEXTURE_2D);
    glBindTexture(GL_TEXTURE_2D, GLuint(texture.name));
    bound_texture = texture.name;
    // Texels are multiplied by the current colour, so white shows the picture unchanged. A caller
    // that wants a tinted mask sets its colour after this call.
    if (use_alpha && texture.alpha) {
        SetBlend(true);
        SetDepthTest(false);
        glColor4f(1, 1, 1, 1);
        if (dib.is_mask) glSetHalftone(false);
    }
    return true;
}

// Undoes the blending of BindTexture but not its depth setting, and leaves the colour white, so
// pens and brushes have to set theirs again.
void IDCOpenGL::UnBindTexture() {
    bound_texture = -1;
    hatch_bound = false;
    glDisable(GL_TEXTURE_2D);
    glDisable(GL_BLEND);
    glColor4f(1, 1, 1, 1);
}

// Loading may change what is bound, so the remembered name is dropped even if it fails. The static
// part has no context of its own; the generation that BindTexture compares is therefore stamped
// here.
bool IDCOpenGL::Convert_Texture_GL(TDibIG& dib, bool release, bool keep_alpha) {
    bound_texture = -1;
    if (!Convert_Texture_GL_S(dib, release, keep_alpha)) return false;
    dib.texture.generation = generation_;
    return true;
}

bool IDCOpenGL::Convert_Texture_GL_S(TDibIG& dib, bool release, bool keep_alpha) {
    if (!dib.GetBits()) return false;
    const int w = dib.Width(), h = std::abs(dib.Height()), bits = dib.Bits_Per_Pixel();
    const bool fine_colours = Usar_Texturas_24();
    TDibIG copy;
    TDibIG* picture = &dib;
    if (!Ready(dib, keep_alpha)) {
        if (!Prepare(dib, keep_alpha, fine_colours, copy)) return false;
        picture = &copy;
    }

    TTexturaIG texture;
    texture.flip_bitmap = false;
    texture.width = w;
    texture.height = h;
    // The old name moves into the local object. If loading fails, the bitmap is left with name 0,
    // and the next BindTexture tries again.
    texture.name = unsigned(std::exchange(dib.texture.name, 0));
    texture.CreaID2();
    int error = texture.CreateOpenGL(*picture);

    static bool oddSizeSeen = false;
    // Only the first picture whose sides fail this test gets here, once per run of the program; it
    // decides for all later ones.
    if (!oddSizeSeen && !Es2n2m({0, 0, w, h}, 2 * max_i(w, h), 1)) {
        oddSizeSeen = true;
        DString line;
        line.Dsprintf("IDCOpenGL primera textura NOPOT2: %d x %d", w, h);
        RegistraComun(line, true);
        // The driver has refused the size. The flag is set before the second attempt, and from
        // then on Ready turns down every bitmap.
        if (error == GL_INVALID_VALUE && !wFORCE_TEXTURES_2N2M) {
            wFORCE_TEXTURES_2N2M = true;
            RegistraComun("errT=1281 => Activando wFORCE_TEXTURES_2N2M");
            TDibIG padded;
            if (!Prepare(dib, keep_alpha, fine_colours, padded)) return false;
            error = texture.CreateOpenGL(padded);
        }
    }
    if (error || !texture.name) return false;

    const bool coarse = dib.is_mask || (!fine_colours && bits <= 16 && !dib.transparency);
    // Used for the byte count only: 256 x 256 counted at 16 bits gives 131072 bytes. The product
    // is formed in 64 bits and divided before it is narrowed.
    const int counted = coarse ? 16 : texture.bits;
    // Mask flag and signed height are read before Deletea, which may reset them.
    const bool mask = dib.is_mask;
    const int signed_height = dib.Height();
    if (release) dib.Deletea();
    // Taking the name out of the local object passes the texture to the bitmap. The listener is
    // told afterwards, when the record is complete.
    dib.texture = {
        int(std::exchange(texture.name, 0)), auto_idgl, int(int64_t{w} * counted * h / 8), w, signed_height,
        mask || texture.bits == 32};
    if (dib.listener) dib.listener->DibIGModified(dib);
    return true;
}

// Creates nothing and leaves its texture argument untouched; only the colour depth decides.
bool IDCOpenGL::CreaTextura(TDibIG&, TRectIG*, TTexturaIG&, int, DString& error) {
    if (color_bits > 15) return true;
    error = "Error: Textures need 16 color bits or more!";
    return false;
}

void IDCOpenGL::Enable_Textura(TTexturaIG& texture) {
    bound_texture = -1;
    const GLenum target = texture.kind == 2 ? GL_TEXTURE_2D : GL_TEXTURE_1D;
    glEnable(target);
    glBindTexture(target, texture.name);
    if (texture.kind != 2 || !texture.blend) return;
    SetBlend(true);
    SetDepthTest(false);
    glColor4ub(255, 255, 255, 255);
}

// Must get the texture in the state that Enable_Textura saw: another kind or blend flag would
// switch off the wrong target or leave blending on.
void IDCOpenGL::Disable_Textura(TTexturaIG& texture) {
    bound_texture = -1;
    glDisable(texture.kind == 2 ? GL_TEXTURE_2D : GL_TEXTURE_1D);
    if (texture.kind != 2 || !texture.blend) return;
    SetBlend(false);
    SetDepthTest(true);
}

int IDCOpenGL::Maximo_Tamanyo_Textura() const {
    if (max_texture > 0 && maxima_textura_ok > 0) return min_i(max_texture, maxima_textura_ok);
    // With just one limit set, the other is 0 or negative, so the larger is the valid one: 0 and
    // 1024 give 1024.
    if (max_texture > 0 || maxima_textura_ok > 0) return max_i(max_texture, maxima_textura_ok);
    int side = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &side);
    return side > 0 ? side : 512;
}
