/*
 * Mixes white into a colour until its grey value reaches a floor, 160 for drawings and 215 for
 * text; by day and on a printer the colour comes back as it was.
 */
#include "canvas/NightInk.h"

#include "drawing/IDC.h"
#include "settings/NightColours.h"

static TColorIG AtLeast(int readable, const IDC& dc, const TColorIG& colour) {
    constexpr int kWhite = 255;
    const int brightness = colour.MediaGrisQuick();
    if (!NightColours() || dc.IsPrinter() || brightness >= readable) return colour;
    TColorIG lighter;
    // Grey 100 under a floor of 160 gets 60/155, about 39 %, of white.
    Media_Colores(TColoresIG::White, colour, lighter,
                  float(readable - brightness) / float(kWhite - brightness));
    lighter.SetAlpha(colour.Alpha());
    return lighter;
}

TColorIG NightInk(const IDC& dc, const TColorIG& colour) {
    constexpr int kReadable = 160;
    return AtLeast(kReadable, dc, colour);
}

TColorIG NightTextInk(const IDC& dc, const TColorIG& colour) {
    constexpr int kReadable = 215;
    return AtLeast(kReadable, dc, colour);
}
