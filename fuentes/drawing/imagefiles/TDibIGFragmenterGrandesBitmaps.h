/*
 * Lets code that asks for zones of a big image work on a bitmap already in memory. There is
 * nothing to open or close, so Abre just succeeds and Deletea keeps the pixels. One class takes
 * the pixels over and the other only refers to them, but both fill the bitmap in the request from
 * their own.
 */
#pragma once
#include "drawing/imagefiles/TVisorGrandesBitmaps.h"

// Serves a picture in memory piece by piece, as if it were a big image.
class TDibIGFragmenterGrandesBitmaps : public TVisorGrandesBitmaps {
public:
    // Swaps the pixels, name and Exif data out of the caller's bitmap, so that one no longer holds
    // the picture afterwards.
    explicit TDibIGFragmenterGrandesBitmaps(TDibIG& dib);  // takes its pixels

    void Deletea() override {}
    bool Abre(const TStringNomFitx&, DString&, bool, const char*, TMonitorProc*) override { return true; }
    bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& target, TParamsSubTDib& params) override;
    bool RecomendableLeerloTodo() const override { return false; }
    bool ReadsInParallel() const override { return true; }
    int Bits_Per_Pixel() const override { return dib_.Bits_Per_Pixel(); }
    TColorIG GetPixelL(int x, int y, TParamsSubTDib&) override { return dib_.GetPixel(x, y); }
    const uint32_t* GetPallete() const override { return dib_.GetPallete(); }
    int GetNumColorsPallete() const override { return dib_.GetNumColorsPallete(); }
    long long MemoriaUsada() const override {
        return TVisorGrandesBitmaps::MemoriaUsada() + dib_.MemoriaUsada();
    }

private:
    TDibIG dib_;
};

// The same for a picture that stays its owner's, in pieces of 512 x 512 pixels.
class TVisorTrozosTDibIG : public TVisorGrandesBitmaps {
public:
    explicit TVisorTrozosTDibIG(const TDibIG& dib);

    void Deletea() override {}
    bool Abre(const TStringNomFitx&, DString&, bool, const char*, TMonitorProc*) override { return true; }
    bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& target, TParamsSubTDib& params) override;
    bool RecomendableLeerloTodo() const override { return false; }
    bool ReadsInParallel() const override { return true; }
    int Bits_Per_Pixel() const override { return dib_.Bits_Per_Pixel(); }
    TColorIG GetPixelL(int x, int y, TParamsSubTDib&) override { return dib_.GetPixel(x, y); }

private:
    // The owner has to keep this bitmap alive and its size unchanged, because width and height are
    // copied once, in the constructor.
    const TDibIG& dib_;
};
