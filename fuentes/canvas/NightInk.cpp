#include "canvas/NightInk.h"

#include "drawing/IDC.h"
#include "settings/NightColours.h"

TColorIG NightInk(const IDC& dc, const TColorIG& colour) {
    constexpr int kReadable = 160, kWhite = 255;
    const int brightness = colour.MediaGrisQuick();
    if (!NightColours() || dc.IsPrinter() || brightness >= kReadable) return colour;
    TColorIG lighter;
    Media_Colores(TColoresIG::White, colour, lighter,
                  float(kReadable - brightness) / float(kWhite - brightness));
    lighter.SetAlpha(colour.Alpha());
    return lighter;
}
