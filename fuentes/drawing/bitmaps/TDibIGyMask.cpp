/*
 * Loads, copies, saves and overlays pictures whose alpha decides what shows of them. Lee decodes
 * into a temporary bitmap, swaps it in, derives alpha where needed and then reads the settings
 * beside the file. Save_BMP likewise works on a copy, while Crea_Alphas_desde_Mask and BitBltAlpha
 * bring the pixels to 32 bits and change them in place, dropping the texture first.
 */
#include "drawing/bitmaps/TDibIGyMask.h"

#include <cstdlib>

#include "drawing/imagefiles/TDibIGformat.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TDiccionarioZKV.h"

TDibIGyMask::TDibIGyMask(const TDibIGyMask& other) : TDibIG() { *this = other; }

TDibIGyMask& TDibIGyMask::operator=(const TDibIGyMask& other) {
    Asigna(other);
    turnable = other.turnable;
    keyed = other.keyed;
    return *this;
}

bool TDibIGyMask::Crea(int width, int height, int bits, bool with_plane) {
    if (!TDibIG::Crea(width, height, bits)) return false;
    if (with_plane) CreaAlphaBuffer();
    return !with_plane || transparency;
}

bool TDibIGyMask::Lee(const TStringNomFitx& name, DString& error) {
    TStringNomFitx wanted = name;
    nom_fitx = wanted;
    const TStringNomFitx main = wanted.MainFile();
    // Who looks at a symbol fetches nothing from the web: there its file doesn't exist.
    if (!TFitxUtils::Verifica_Existencia_Archivo(main.es_extension("btrk") ? main : wanted)) {
        TFicheroZKV::ComposeStringError(error, TFicheroZKV::MF_Read, wanted);
        return false;
    }
    // Decoding goes into a bitmap of its own, so a failure leaves the old pixels here, though
    // nom_fitx already names the new file.
    TDibIGformat file;
    if (!file.Lee(wanted, error)) return false;
    Deletea();
    Swap(file);
    // Swap leaves the flags of use behind and exchanges the names, so both are set by hand.
    premultiplied = file.premultiplied;
    nom_fitx = wanted;
    keyed = Crea_Alphas_RightBottom(-1);
    LeeExtraData();
    return true;
}

void TDibIGyMask::LeeExtraData() {
    TStringNomFitx name = nom_fitx;
    name.Texto() << ".ini";
    TDiccionarioZKV values;
    DString error;
    if (!TFitxUtils::Verifica_Existencia_Archivo(name) || !values.LeeFitx(name, error)) return;
    DString value = values["turnable"];
    // An empty or absent value keeps turnable as it was.
    if (value.strlen()) turnable = value.atoi() != 0;
}

bool TDibIGyMask::LeeBMP_Fzkv(TFicheroZKV& file) {
    DString error;
    if (!Read_BMP_FicheroZKV(file, true, error)) return false;
    keyed = Crea_Alphas_RightBottom(-1);
    return true;
}

bool TDibIGyMask::Save_BMP(const TStringNomFitx& name, const TColorIG& background, DString& error) const {
    TDibIGformat file;
    if (!file.Asigna(*this)) return false;
    // At 16 bits the transparency is a separate plane; it must become the alpha byte before the
    // last conversion can mix in the background.
    if (file.Bits_Per_Pixel() == 16) file.ConvertDIB_Bits(32);
    file.Cancel_PreMultiplied();
    if (file.Bits_Per_Pixel() == 32) file.ConvertDIB_32_24(&background);
    return file.Guarda(name, error);
}

bool TDibIGyMask::Crea_Alphas_desde_Mask(const TDibIG& mask) {
    if (!mask.Width()) return true;
    ConvertDIB_Bits(32);
    if (Bits_Per_Pixel() != 32) return false;
    Deletea_Textura();
    // Mask and picture are matched row by row in memory order, so the rows may be reversed only
    // afterwards. Where the mask is smaller, GetPixel answers black and the pixel becomes opaque.
    for (int y = 0; y < mem->Rows(); y++)
        for (int x = 0; x < mem->width; x++)
            mem->Row(y)[4 * x + 3] = mask.GetPixel(x, y) == TColoresIG::Black ? 255 : 0;
    SetYDirection(false);
    return true;
}

void TDibIGyMask::BitBltAlpha(TDibIG& other) {
    // Heights are compared with their sign, so that row y in memory is the same row of both
    // pictures.
    if (Width() != other.Width() || Height() != other.Height()) return;
    ConvertDIB_Bits(32);
    other.ConvertDIB_Bits(32);
    if (Bits_Per_Pixel() != 32 || other.Bits_Per_Pixel() != 32 || !GetBits() || !other.GetBits()) return;
    Deletea_Textura();
    for (int y = 0; y < mem->Rows(); y++) {
        uint8_t* to = mem->Row(y);
        const uint8_t* from = other.mem->Row(y);
        for (uint8_t* end = to + 4 * int64_t{mem->width}; to < end; to += 4, from += 4) {
            int a = from[3], rest = 255 - a;
            for (int i = 0; i < 3; i++) to[i] = uint8_t((from[i] * a + to[i] * rest) >> 8);
            // What stays transparent is the product of both transparencies. Alpha 128 over 0 gives
            // 255 - ((127 * 255 + 255) >> 8) = 128; adding 255 before the shift keeps 0 over 0 at
            // 0.
            to[3] = uint8_t(255 - ((rest * (255 - to[3]) + 255) >> 8));
        }
    }
}
