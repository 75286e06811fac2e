#pragma once
#include <array>
#include <cstdint>
#include <span>

#include "drawing/bitmaps/TDibIG.h"

// Where the light on the relief comes from, in the setting of that name.
enum LightFrom { LIGHT_None = 0, LIGHT_North = 1, LIGHT_South = 2, LIGHT_West = 3, LIGHT_East = 4 };

// What a sample of 16 bits stands for: metres, or parts of a metre above `lowest`.
struct HeightUnit {
    int lowest = 0, fractionBits = 0;
    // Rounded down, but land stays land.
    int Metres(int sample) const {
        if (!fractionBits) return sample;
        const int metres = lowest + (sample >> fractionBits), rest = sample & ((1 << fractionBits) - 1);
        return metres == 0 && rest ? 1 : metres;
    }
};

// Filters that turn tiles of 16-bit heights into pictures. They read the settings of the section "DEM" for
// each tile, keep nothing between calls, and may work on several tiles at once.
class TFiltroDibDemBase : public TFiltroDib {
public:
    // `twiceCell`: the metres between two samples that lie two pixels apart at scale 1.
    explicit TFiltroDibDemBase(int twiceCell = 0) : twiceCell(twiceCell) {}

    int Bits_Per_Pixel_Salida(const TDibIG&) const override { return 16; }
    bool PuedePintarNoFiltrados() const override { return false; }

    int16_t GetAlt(uint16_t raw) const { return int16_t(littleEndian ? raw : __builtin_bswap16(raw)); }
    int16_t ReduceVal(int height, int step) const;  // in steps, for colours and contour lines

    static constexpr int kLeastContourStep = 6;  // metres; closer lines would cover the map

    bool littleEndian = true;
    int twiceCell;
    int noData = -9999;
    HeightUnit unit;

protected:
    bool Shade(const TDibIG& source, TDibIG& result, TDibIG** neighbours, double scale) const;  // 8-bit greys
    bool Colour(const TDibIG& source, TDibIG& result, TDibIG** neighbours, double scale) const;

private:
    int16_t Height(const TDibIG& tile, int x, int y) const;  // in its unit
    int16_t Step(int16_t height, int step) const;
    std::vector<int16_t> Heights(const TDibIG& tile) const;
    std::array<std::vector<int16_t>, 4> Borders(const TDibIG& tile, TDibIG** neighbours) const;
    void DrawContours(std::span<const int16_t> steps, TDibIG** neighbours, int step, TDibIG& result) const;
};

// The colours of heights, with shading and contour lines; as relief shading of a map, the greys.
class TFiltroDibDem : public TFiltroDibDemBase {
public:
    using TFiltroDibDemBase::TFiltroDibDemBase;
    bool Requiere_Vecinos(int mode) const override;
    bool Aplica_Filtro(const TDibIG& source, TDibIG& result, TDibIG** neighbours, double scale, TMonitorProc*,
                       int mode, const TMatriz3*) override;
};

// Always the greys. Neighbours may be given, so that they go on without a seam.
class TFiltroDibDemSombras : public TFiltroDibDemBase {
public:
    using TFiltroDibDemBase::TFiltroDibDemBase;
    bool Aplica_Filtro(const TDibIG& source, TDibIG& result, TDibIG** neighbours, double scale, TMonitorProc*,
                       int, const TMatriz3*) override {
        return Shade(source, result, neighbours, scale);
    }
};
