// The fonts that are installed for all programs.
#include <fontconfig/fontconfig.h>

#include <memory>

#include "base/System.h"

TStringNomFitx FontFile(const char* family) {
    // A configuration of our own, freed at the end; it doesn't replace the current one of the
    // process.
    const std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> installed(FcInitLoadConfigAndFonts(),
                                                                          FcConfigDestroy);
    const std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)> pattern(
        FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, family, FC_SCALABLE, FcTypeBool, FcTrue, nullptr),
        FcPatternDestroy);
    const std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> properties(
        FcObjectSetBuild(FC_FILE, FC_INDEX, FC_WEIGHT, FC_SLANT, FC_WIDTH, nullptr), FcObjectSetDestroy);
    // Lists just the fonts that have this family. A match would offer a substitute for a missing
    // one; here the list is empty and best stays as constructed.
    const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> fuentes(
        FcFontList(installed.get(), pattern.get(), properties.get()), FcFontSetDestroy);

    TStringNomFitx best;
    int smallest = INT_MAX;  // how far from upright, of normal weight and width
    for (int i = 0; fuentes && i < fuentes->nfont; i++) {
        FcPattern* f = fuentes->fonts[i];
        FcChar8* file = nullptr;
        // These values stand when a font doesn't state the property as a single number.
        int index = 0, weight = FC_WEIGHT_REGULAR, slant = 0, width = FC_WIDTH_NORMAL;
        FcPatternGetString(f, FC_FILE, 0, &file);
        FcPatternGetInteger(f, FC_INDEX, 0, &index);
        FcPatternGetInteger(f, FC_WEIGHT, 0, &weight);
        FcPatternGetInteger(f, FC_SLANT, 0, &slant);
        FcPatternGetInteger(f, FC_WIDTH, 0, &width);
        // Upright bold is 120 away (200 against 80) but regular italic 1000, so an upright face of
        // normal width wins at any weight.
        const int far =
            std::abs(weight - FC_WEIGHT_REGULAR) + slant * 10 + std::abs(width - FC_WIDTH_NORMAL) * 10;
        // The result names a file without an index, so only the first face of a collection can be
        // used. Among equals the first one listed stays.
        if (!file || index != 0 || far >= smallest) continue;
        smallest = far;
        best = reinterpret_cast<const char*>(file);
    }
    return best;
}
