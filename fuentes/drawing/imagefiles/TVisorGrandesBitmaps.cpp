#include "drawing/imagefiles/TVisorGrandesBitmaps.h"

#include <cstdlib>

#include "drawing/imagefiles/TDibIGformat.h"

namespace {
constexpr int BAND_PIXELS = 128000;
constexpr int SMALL = 2000;
}  // namespace

TVisorGrandesBitmaps::TVisorGrandesBitmaps() = default;

TVisorGrandesBitmaps::~TVisorGrandesBitmaps() = default;

bool TVisorGrandesBitmaps::Lee_Zona_Ex(const TRectIG&, const TRectIG&, TParamsSubTDib& params) {
    params.texto_error = "TVisorGrandesBitmaps::Lee_Zona_Ex not implemented!";
    return false;
}

bool TVisorGrandesBitmaps::RecomendableLeerloTodo() const {
    return width < SMALL && std::abs(height) < SMALL;
}

TColorIG TVisorGrandesBitmaps::GetPixel(int x, int y, int) {
    TParamsSubTDib params;
    return GetPixelL(x, y, params);
}

// Makes the band hold row y; false outside the image.
bool TVisorGrandesBitmaps::Lee_Banda(int y, TParamsSubTDib& params) {
    int rows = std::abs(height);
    if (width <= 0 || y < 0 || y >= rows) return false;
    if (banda_ && y >= rect_banda_.top && y < rect_banda_.bottom) return true;
    banda_ = std::make_unique<TDibIGformat>();
    rect_banda_ = {0, y, width, std::min(y + std::max(BAND_PIXELS / width, 1), rows)};
    params.dib = banda_.get();
    params.idc = nullptr;
    Lee_Zona_Ex(rect_banda_, {0, 0, width, rect_banda_.Alto()}, params);
    return true;
}

TColorIG TVisorGrandesBitmaps::GetPixel_Ex(int x, int y, TParamsSubTDib& params) {
    return Lee_Banda(y, params) ? banda_->GetPixel(x, y - rect_banda_.top) : TColorIG();
}

int TVisorGrandesBitmaps::GetPixelIndex(int x, int y, int, int*, TBlockerCeldaCelda*, TMonitorProc*) {
    TParamsSubTDib params;
    return Lee_Banda(y, params) ? banda_->GetPixelIndex(x, y - rect_banda_.top) : 0;
}

long long TVisorGrandesBitmaps::MemoriaUsada() const {
    return static_cast<long long>(sizeof *this) + (banda_ ? banda_->MemoriaUsada() : 0);
}

bool TVisorGrandesBitmaps::Lee_Todo(TDibIGformat& target) {
    TParamsSubTDib params;
    params.dib = &target;
    TRectIG all(0, 0, width, std::abs(height));
    return Lee_Zona_Ex(all, all, params);
}

int TVisorGrandesBitmaps::CalculaLevelView(const TRectIG& source, const TRectIG& screen) {
    int level = 0;
    if (screen.Ancho() < 2) return 0;
    for (int q = source.Ancho() / screen.Ancho(); q >= 2; q /= 2) level++;
    return level;
}
