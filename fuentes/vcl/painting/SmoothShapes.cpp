/*
 * Draws antialiased shapes with cairo straight into the pixels of an IDC's software raster. The
 * constructor sets up one context with clip and scale, and each shape lays a path that Stroke or
 * Fill then uses up, so nothing is left over for the next. The pixels stay the raster's and must
 * outlive the object. Without a raster the context has an empty surface, and drawing has no
 * effect.
 */
#include "vcl/painting/SmoothShapes.h"

#include <cairo.h>

#include <numbers>

#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/software/TRasterizerZKV.h"

namespace {

constexpr double kQuarterTurn = std::numbers::pi / 2;

void SetColour(cairo_t* cairo, TColorIG colour) {
    constexpr double kFull = 255;
    cairo_set_source_rgb(cairo, colour.Red() / kFull, colour.Green() / kFull, colour.Blue() / kFull);
}

}  // namespace

SmoothShapes::SmoothShapes(IDC& dc) {
    const TRasterizerZKV16s* raster = dc.rasterizer;
    // The stride is counted in pixels of four bytes, while cairo wants bytes: 100 becomes 400.
    cairo_surface_t* surface =
        raster ? cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(raster->pixels),
                                                     CAIRO_FORMAT_RGB24, raster->width, raster->height,
                                                     raster->stride * int(sizeof(uint32_t)))
               : cairo_image_surface_create(CAIRO_FORMAT_RGB24, 0, 0);
    cairo_ = cairo_create(surface);
    cairo_surface_destroy(surface);
    if (!raster) return;
    // Clipped before scaling, as clip is in raster pixels; from then on, at density 2, x 10 lands
    // on pixel 20.
    cairo_rectangle(cairo_, raster->clip.left, raster->clip.top, raster->clip.Ancho(), raster->clip.Alto());
    cairo_clip(cairo_);
    cairo_scale(cairo_, dc.density, dc.density);
    cairo_set_line_cap(cairo_, CAIRO_LINE_CAP_ROUND);
}

SmoothShapes::~SmoothShapes() { cairo_destroy(cairo_); }

void SmoothShapes::Stroke(TColorIG colour, double width) {
    SetColour(cairo_, colour);
    cairo_set_line_width(cairo_, width);
    cairo_stroke(cairo_);
}

void SmoothShapes::Fill(TColorIG colour) {
    SetColour(cairo_, colour);
    cairo_fill(cairo_);
}

void SmoothShapes::Line(const vector2D& from, const vector2D& to, TColorIG colour, double width) {
    cairo_move_to(cairo_, from.x, from.y);
    cairo_line_to(cairo_, to.x, to.y);
    Stroke(colour, width);
}

void SmoothShapes::Ring(const vector2D& centre, double radius, TColorIG colour, double width) {
    cairo_arc(cairo_, centre.x, centre.y, radius, 0, 4 * kQuarterTurn);
    Stroke(colour, width);
}

void SmoothShapes::Disc(const vector2D& centre, double radius, TColorIG colour) {
    cairo_arc(cairo_, centre.x, centre.y, radius, 0, 4 * kQuarterTurn);
    Fill(colour);
}

void SmoothShapes::Polygon(std::initializer_list<vector2D> corners, TColorIG colour) {
    // With no current point, cairo_line_to starts the path, and filling closes it.
    for (const vector2D& corner : corners) cairo_line_to(cairo_, corner.x, corner.y);
    Fill(colour);
}

void SmoothShapes::RoundedBox(const TRectIG& box, double radius, TColorIG fill, TColorIG border) {
    // In a box from 0 to 20 with radius 4, inset is 4.5 and the right centre 15.5, so the arc
    // reaches 19.5.
    const double inset = radius + 0.5;  // the border runs through the middle of the outer pixels
    const vector2D centres[] = {{box.right - inset, box.bottom - inset},
                                {box.left + inset, box.bottom - inset},
                                {box.left + inset, box.top + inset},
                                {box.right - inset, box.top + inset}};
    // Angles grow clockwise, y pointing down, so the centres start at the bottom right; cairo
    // joins the arcs with straight sides.
    for (int i = 0; i < 4; i++)
        cairo_arc(cairo_, centres[i].x, centres[i].y, radius, i * kQuarterTurn, (i + 1) * kQuarterTurn);
    cairo_close_path(cairo_);
    SetColour(cairo_, fill);
    cairo_fill_preserve(cairo_);
    Stroke(border, 1);
}

void SmoothShapes::Picture(TDibIGrasterizable& picture, const TRectIG& box, bool smooth) {
    // A scale of zero would put the context into an error state that stops all later drawing.
    if (!picture.GetBits() || box.Ancho() <= 0 || box.Alto() <= 0) return;
    const int width = picture.Width(), height = std::abs(picture.Height());
    cairo_surface_t* surface = cairo_image_surface_create_for_data(picture.GetBits(), CAIRO_FORMAT_RGB24,
                                                                   width, height, picture.LineSizeBytes());
    cairo_save(cairo_);
    cairo_translate(cairo_, box.left, box.top);
    // A picture 16 wide in a box of 32 is stretched by 2; the rectangle below is then in the
    // picture's own pixels.
    cairo_scale(cairo_, double(box.Ancho()) / width, double(box.Alto()) / height);
    cairo_set_source_surface(cairo_, surface, 0, 0);
    cairo_pattern_set_filter(cairo_get_source(cairo_), smooth ? CAIRO_FILTER_BILINEAR : CAIRO_FILTER_NEAREST);
    // Repeats the rim, or smoothing would mix in the emptiness outside and fade the edges.
    cairo_pattern_set_extend(cairo_get_source(cairo_), CAIRO_EXTEND_PAD);
    cairo_rectangle(cairo_, 0, 0, width, height);
    cairo_fill(cairo_);
    cairo_restore(cairo_);
    cairo_surface_destroy(surface);
}

TColorIG Blend(TColorIG ground, TColorIG ink, float shareOfInk) {
    TColorIG blend;
    Media_Colores(ink, ground, blend, shareOfInk);
    return blend;
}
