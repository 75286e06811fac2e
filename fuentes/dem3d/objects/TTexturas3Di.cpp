/*
 * Holds the bitmaps of an object's textures and uploads them to OpenGL when a rendering context
 * doesn't have them yet. ActivaTexturaBMP finds or loads a file and makes it the active texture;
 * CargaTextura sends it later, when the object is recorded. A texture name counts only together
 * with generation_, which tells the context that it was made in.
 */
#include "dem3d/objects/TTexturas3Di.h"

#include <algorithm>

#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/opengl/TTexturasCondenadas.h"
#include "files/folders/SafePaths.h"
#include "files/translations/TIdiomaDef.h"

TTextura3Di::~TTextura3Di() { Release(); }

// A name of a former context means another texture now.
void TTextura3Di::Release() {
    if (texture.name && generation_ == auto_idgl) ZkvOpenGL_DeleteTexture(int(texture.name));
    texture.name = 0;
    texture.size = 0;
}

bool TTextura3Di::Lee(const TStringNomFitx& name, DString& error, bool loadBitmap) {
    constexpr int kSmallestSide = 32, kLargestSide = 1024;
    file = name;
    // Only the name is kept then. Without bits CargaTextura does nothing.
    if (!loadBitmap) return true;
    if (!bitmap_.Lee(name, error, nullptr, "/notiles")) return false;
    // The height of a bitmap is negative when its rows run from the top down, hence the absolute
    // value.
    if (Es2n2m({0, 0, bitmap_.Width(), std::abs(bitmap_.Height())}, kLargestSide, kSmallestSide)) return true;
    // "Texture images must measure 2^n x 2^m:  example 128x128, 256x1024, etc.."
    error = PtrIdiomaDef->DudazUZI[24250];
    return false;
}

void TTextura3Di::CambiaBMP32alpha() {
    if (bitmap_.Bits_Per_Pixel() == 24) bitmap_.ConvertDIB_Bits(32);
}

void TTextura3Di::CargaTextura(IDCOpenGL& gl) {
    constexpr int kTwoDimensions = 2;
    DString ignored;
    if (!bitmap_.GetBits() || (texture.name && generation_ == auto_idgl) ||
        !gl.CreaTextura(bitmap_, nullptr, texture, bitmap_.Bits_Per_Pixel(), ignored))
        return;
    // Must come before generation_ changes: otherwise a name from a former context would pass for
    // one of this context and be deleted here.
    Release();
    generation_ = auto_idgl;
    texture.CreaID2();
    texture.kind = kTwoDimensions;
    texture.width = bitmap_.Width(), texture.height = std::abs(bitmap_.Height());
    // The longer side: 256x1024 gives 1024. If the upload fails, size stays 0 and Size() answers
    // with the bitmap's width.
    if (texture.CreateOpenGL(bitmap_) == 0) texture.size = std::max(texture.width, texture.height);
    gl.UnBindTexture();
}

bool TTexturas3Di::ActivaTexturaBMP(const char* name, const TStringNomFitx& objectFile, bool transparent,
                                    int value, bool clamp, DString& error, bool loadBitmap) {
    TStringNomFitx file = name;
    if (!FindNamedFile(objectFile, name, file)) file.Set_Path_del_Fitx(objectFile);
    const auto known = std::ranges::find_if(all, [&](const auto& texture) { return texture->file == file; });
    active_ = known == all.end() ? nullptr : known->get();
    // A file that is already there keeps the blend, clamp and value of its first use; the
    // arguments of this call don't change them.
    if (active_) return true;

    auto added = std::make_unique<TTextura3Di>();
    if (!added->Lee(file, error, loadBitmap)) return false;
    added->texture.blend = transparent;
    added->texture.clamp = clamp;
    added->value = value;
    if (transparent) added->CambiaBMP32alpha();
    // The pointer stays good when the vector grows, because the textures themselves lie on the
    // heap.
    active_ = all.emplace_back(std::move(added)).get();
    return true;
}
