/*
 * Serves single pixels of an image from a full-width band of rows, which the derived reader fills
 * through Lee_Zona_Ex and which stays in memory until a row outside it is asked for. Lee_Todo
 * sends the whole image through that same call, so a reader that doesn't override it gets just the
 * error text. Row counts drop the sign of the height.
 */
#include "drawing/imagefiles/TVisorGrandesBitmaps.h"

#include <cstdlib>

#include "drawing/imagefiles/TDibIGformat.h"

namespace {
constexpr int kBandPixels = 128000;
constexpr int kSmall = 2000;
}  // namespace

TVisorGrandesBitmaps::TVisorGrandesBitmaps() = default;

TVisorGrandesBitmaps::~TVisorGrandesBitmaps() = default;

bool TVisorGrandesBitmaps::Lee_Zona_Ex(const TRectIG&, const TRectIG&, TParamsSubTDib& params) {
    params.texto_error = "TVisorGrandesBitmaps::Lee_Zona_Ex not implemented!";
    return false;
}

bool TVisorGrandesBitmaps::RecomendableLeerloTodo() const {
    return width < kSmall && std::abs(height) < kSmall;
}

TColorIG TVisorGrandesBitmaps::GetPixel(int x, int y, int) {
    TParamsSubTDib params;
    return GetPixelL(x, y, params);
}

// Makes the band hold row y; false outside the image.
bool TVisorGrandesBitmaps::ReadBand(int y, TParamsSubTDib& params) {
    int rows = std::abs(height);
    if (width <= 0 || y < 0 || y >= rows) return false;
    if (band_ && y >= bandRect_.top && y < bandRect_.bottom) return true;
    band_ = std::make_unique<TDibIGformat>();
    // The band begins at the wanted row, so going down the image reuses it and going up reloads
    // it. A width of 10000 gives 12 rows: asking for row 25 loads 25 to 36. Very wide images still
    // get one row.
    bandRect_ = {0, y, width, std::min(y + std::max(kBandPixels / width, 1), rows)};
    params.dib = band_.get();
    params.idc = nullptr;
    Lee_Zona_Ex(bandRect_, {0, 0, width, bandRect_.Alto()}, params);
    return true;
}

TColorIG TVisorGrandesBitmaps::GetPixel_Ex(int x, int y, TParamsSubTDib& params) {
    return ReadBand(y, params) ? band_->GetPixel(x, y - bandRect_.top) : TColorIG();
}

int TVisorGrandesBitmaps::GetPixelIndex(int x, int y, int, int*, TBlockerCeldaCelda*, TMonitorProc*) {
    TParamsSubTDib params;
    return ReadBand(y, params) ? band_->GetPixelIndex(x, y - bandRect_.top) : 0;
}

long long TVisorGrandesBitmaps::MemoriaUsada() const {
    return static_cast<long long>(sizeof *this) + (band_ ? band_->MemoriaUsada() : 0);
}

bool TVisorGrandesBitmaps::Lee_Todo(TDibIGformat& target) {
    TParamsSubTDib params;
    params.dib = &target;
    TRectIG all(0, 0, width, std::abs(height));
    return Lee_Zona_Ex(all, all, params);
}

// Widths alone decide: 1000 shown in 100 gives 10, 5, 2, so level 3.
int TVisorGrandesBitmaps::CalculaLevelView(const TRectIG& source, const TRectIG& screen) {
    int level = 0;
    if (screen.Ancho() < 2) return 0;
    for (int q = source.Ancho() / screen.Ancho(); q >= 2; q /= 2) level++;
    return level;
}
