#include "tools/PackData/PackData.h"

// The fonts that the program draws with, from packages of the system. Arial's name is what texts ask for; its
// letters are those of DejaVu Sans.
static const Packer kPacker("Fonts", {"Fonts"}, [](Packing& p) {
    static constexpr std::pair<const char*, const char*> kFiles[] = {
        {"arial.ttf", "fonts/truetype/dejavu/DejaVuSans.ttf"},
        {"arial_bold.ttf", "fonts/truetype/dejavu/DejaVuSans-Bold.ttf"},
        {"arial_italic.ttf", "fonts/truetype/dejavu/DejaVuSans-Oblique.ttf"},
        {"arial_bold_italic.ttf", "fonts/truetype/dejavu/DejaVuSans-BoldOblique.ttf"},
        {"arial.txt", "doc/fonts-dejavu-core/copyright"},
        {"simhei.ttf", "fonts/truetype/droid/DroidSansFallbackFull.ttf"},  // Chinese
        {"simhei.txt", "doc/fonts-droid-fallback/copyright"},
    };
    for (const auto& [name, source] : kFiles)
        p.Write(Path("Fonts") / name, p.Read(Path("/usr/share") / source));
});
