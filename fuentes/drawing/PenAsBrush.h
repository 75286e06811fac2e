#pragma once
#include "drawing/software/TRasterizerZKV.h"

// While it lives, fills are solid and in the colour of the pen: the round joins and caps of lines.
class PenAsBrush {
public:
    explicit PenAsBrush(TRasterizerZKV16s& raster)
        : raster_(raster), pixel_(raster.brush_pixel), hatch_(raster.hatch) {
        raster.brush_pixel = raster.pen_pixel;
        raster.hatch = nullptr;
    }
    ~PenAsBrush() {
        raster_.brush_pixel = pixel_;
        raster_.hatch = hatch_;
    }
    PenAsBrush(const PenAsBrush&) = delete;
    PenAsBrush& operator=(const PenAsBrush&) = delete;

private:
    TRasterizerZKV16s& raster_;
    uint32_t pixel_;
    const uint8_t* hatch_;
};
