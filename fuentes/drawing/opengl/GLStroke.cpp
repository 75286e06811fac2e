/*
 * Paints a polyline by drawing it in software, antialiased, into a mask that is then sent to
 * OpenGL as one picture in the pen's colour. Because the whole stroke is a single mask, a
 * translucent one does not darken where it crosses itself. False means that the stroke was not
 * painted this way; true also covers one that lies outside the window.
 */
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/opengl/GLWideLine.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/software/TRasterizerZKV.h"

bool PaintStroke(IDCOpenGL& gl, const TRectIG& window, const TPenIG& pen, const TPointIG* points, int n,
                 bool smooth) {
    constexpr int kMany = 50;  // with fewer points, a picture costs more than it gains
    const bool fading = pen.style >= 1240 && pen.style <= 1242;
    // An alpha of 0 in the pen counts as opaque.
    const int alpha = pen.color.Alpha() && !fading ? pen.color.Alpha() : 255;
    if (!fading && (pen.pattern || (alpha == 255 && (!smooth || n < kMany)))) return false;

    const int width = max_i(pen.width, 1);
    TRectIG area(points[0], points[0]);
    for (int i = 1; i < n; i++) area.Crece_Incluyendo(points[i], false);
    area = {max_i(area.left - width, window.left), max_i(area.top - width, window.top),
            min_i(area.right + width, window.right), min_i(area.bottom + width, window.bottom)};
    if (area.left >= area.right || area.top >= area.bottom) return true;

    std::vector<uint32_t> pixels(size_t(area.Ancho()) * size_t(area.Alto()));
    TRasterizerZKV16s raster;
    raster.Init16(area.Ancho(), area.Alto(), 0, pixels.data());
    raster.SetPenColor(TColoresIG::White);
    raster.SetLineWidth(width);
    raster.SetLineStyle(pen.style);
    std::vector<TPointIG> moved(points, points + n);
    for (TPointIG& p : moved) p = p - TPointIG(area.left, area.top);
    raster.PolylineAA(moved.data(), n, false);

    TDibIG mask;
    if (!mask.Crea(area.Ancho(), -area.Alto(), 8)) return false;
    mask.is_mask = true;
    for (int y = 0; y < area.Alto(); y++) {
        uint8_t* const row = mask.GetBits() + int64_t{y} * TDibIG::ScanBytes(area.Ancho(), 8);
        // The pen is white, so the low byte tells how much of a pixel is covered. The mask holds
        // the reverse: 255 becomes 0 and an untouched pixel 255.
        for (int x = 0; x < area.Ancho(); x++)
            row[x] = uint8_t(255 - (pixels[size_t(y) * size_t(area.Ancho()) + size_t(x)] & 255));
    }
    return gl.StretchDIBits(area, {0, 0, area.Ancho(), area.Alto()}, mask, &pen.color, alpha);
}
