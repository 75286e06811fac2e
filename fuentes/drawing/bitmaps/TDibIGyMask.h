#pragma once
#include "drawing/bitmaps/TDibIG.h"

// A symbol: a picture with its transparency.
class TDibIGyMask : public TDibIG {
public:
    TDibIGyMask() = default;
    TDibIGyMask(const TDibIGyMask& other);
    TDibIGyMask& operator=(const TDibIGyMask& other);

    bool Crea(int width, int height, int bits, bool with_plane);
    using TDibIG::Crea;
    // Any image file. Small ones without alpha get it: the colour of their last pixel is transparent.
    bool Lee(const TStringNomFitx& name, DString& error);
    void LeeExtraData();  // from NAME.EXT.ini, when there is one
    bool LeeBMP_Fzkv(TFicheroZKV& file);
    // or by extension
    bool Save_BMP(const TStringNomFitx& name, const TColorIG& background, DString& error) const;
    bool Crea_Alphas_desde_Mask(const TDibIG& mask);  // black is opaque
    TDibIGyMask* Dib_Original_() { return this; }
    void BitBltAlpha(TDibIG& other);  // lays it over this one; nothing unless both have one size

    bool turnable = true;  // may be drawn turned to the direction that it shows
    bool keyed = false;    // had no alpha of its own
};

// The mean of colours, and afterwards how far they lie from it.
struct TMediaColores {
    void Anyade(const TColorIG& color);
    TColorIG Media() const;
    void AnyadeVarianza(const TColorIG& color, const TColorIG& mean);
    int Varianza() const;

    int64_t count = 0, sum[3] = {};
    int64_t count_variance = 0, squares[3] = {};
};
