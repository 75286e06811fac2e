// The fonts that are installed for all programs.
#include <fontconfig/fontconfig.h>

#include <memory>

#include "base/System.h"

TStringNomFitx FontFile(const char* familia) {
    const std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> installed(FcInitLoadConfigAndFonts(),
                                                                          FcConfigDestroy);
    const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> patron(
        FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, familia, FC_SCALABLE, FcTypeBool, FcTrue, nullptr),
        FcPatternDestroy);
    const std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> datos(
        FcObjectSetBuild(FC_FILE, FC_INDEX, FC_WEIGHT, FC_SLANT, FC_WIDTH, nullptr), FcObjectSetDestroy);
    const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> fuentes(
        FcFontList(installed.get(), patron.get(), datos.get()), FcFontSetDestroy);

    TStringNomFitx best;
    int smallest = INT_MAX;  // how far from upright, of normal weight and width
    for (int i = 0; fuentes && i < fuentes->nfont; i++) {
        FcPattern* f = fuentes->fonts[i];
        FcChar8* fichero = nullptr;
        int indice = 0, peso = FC_WEIGHT_REGULAR, cursiva = 0, ancho = FC_WIDTH_NORMAL;
        FcPatternGetString(f, FC_FILE, 0, &fichero);
        FcPatternGetInteger(f, FC_INDEX, 0, &indice);
        FcPatternGetInteger(f, FC_WEIGHT, 0, &peso);
        FcPatternGetInteger(f, FC_SLANT, 0, &cursiva);
        FcPatternGetInteger(f, FC_WIDTH, 0, &ancho);
        const int far =
            std::abs(peso - FC_WEIGHT_REGULAR) + cursiva * 10 + std::abs(ancho - FC_WIDTH_NORMAL) * 10;
        if (!fichero || indice != 0 || far >= smallest) continue;
        smallest = far;
        best = reinterpret_cast<const char*>(fichero);
    }
    return best;
}
