#include "drawing/imagefiles/TDibIGFragmenterGrandesBitmaps.h"

TDibIGFragmenterGrandesBitmaps::TDibIGFragmenterGrandesBitmaps(TDibIG& dib) {
    dib_.Swap(dib);
    std::swap(dib_.nom_fitx, dib.nom_fitx);
    std::swap(dib_.exif, dib.exif);
    std::swap(dib_.owns_exif, dib.owns_exif);
    dib_.premultiplied = dib.premultiplied;
    width = dib_.Width(), height = dib_.Height();
}

bool TDibIGFragmenterGrandesBitmaps::Lee_Zona_Ex(const TRectIG& source, const TRectIG& target,
                                                 TParamsSubTDib& params) {
    // A reduced pixel is the mean of up to 4 x 4, so that thin lines and letters keep their shape. Heights,
    // which have 16 bits, aren't mixed, nor is a picture with a transparent colour.
    constexpr int kMostSamples = 4, kHeightBits = 16, kTrueColour = 24;
    const int bits = dib_.Bits_Per_Pixel();
    int samples = 1;
    while (samples < kMostSamples && bits != kHeightBits && !params.zone_flag &&
           2 * samples * target.Ancho() <= source.Ancho() && 2 * samples * target.Alto() <= source.Alto())
        samples *= 2;
    const TRectIG finer(0, 0, samples * target.Ancho(), samples * target.Alto());
    if (!params.dib || !dib_.Genera_SubTdib_dir(finer, source, *params.dib)) return false;
    if (samples > 1 && bits < kHeightBits) params.dib->ConvertDIB_Bits(kTrueColour);  // for mixed colours
    for (; samples > 1; samples /= 2) params.dib->ReduceHalfSize();
    params.pintado = 1;
    return true;
}

TVisorTrozosTDibIG::TVisorTrozosTDibIG(const TDibIG& dib) : dib_(dib) {
    width = dib.Width(), height = dib.Height();
}

bool TVisorTrozosTDibIG::Lee_Zona_Ex(const TRectIG& source, const TRectIG& target, TParamsSubTDib& params) {
    constexpr int kSide = 512;
    if (!params.dib ||
        !params.dib->Crea(kSide, -kSide, dib_.Bits_Per_Pixel(), dib_.GetNumColorsPallete(),
                          dib_.GetPallete()) ||
        !params.dib->StretchDIBits(target, source, dib_))
        return false;
    params.pintado = 1;
    return true;
}
