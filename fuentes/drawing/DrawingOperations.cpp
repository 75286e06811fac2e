/*
 * Carries out the drawing calls of IDC on one of two back ends. OpenGL comes first where
 * InOpenGL() gives it, and gets shapes as polygons, polylines or triangle strips built here; else
 * the software rasterizer gets coordinates passed through Dense and widths multiplied by density.
 * Some calls have a third way for when both are missing, through device or through simpler calls,
 * while others then draw nothing. Pen, brush, position and extended line style are state that the
 * calls share, so PolylineExt, LineAlpha and LineTrapezoid put back the pen they change on the
 * way.
 */
#include <GL/gl.h>

#include <numbers>

#include "drawing/opengl/GLWideLine.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/software/TRasterizerZKV.h"
#include "geo/clipping/PolygonClip.h"

namespace {

using TVerticesGL = std::vector<short>;  // x, y, 0 each

// Coordinates far outside are held at the limits of a short. Without that 40000 would wrap round
// to -25536 and land on the other side; here it becomes 32767.
void Add(TVerticesGL& vertices, int x, int y) {
    auto cut = [](int v) { return short(std::clamp(v, -32768, 32767)); };
    vertices.insert(vertices.end(), {cut(x), cut(y), 0});
}

// The corners go round the rectangle with the two upper ones first. A triangle fan needs them in
// that order, and RectangleGradient lists its colours to match.
TVerticesGL Corners(const TRectIG& r) {
    TVerticesGL vertices;
    Add(vertices, r.left, r.top);
    Add(vertices, r.right, r.top);
    Add(vertices, r.right, r.bottom);
    Add(vertices, r.left, r.bottom);
    return vertices;
}

// Draws with the brush of OpenGL, opaque where alpha isn't between 1 and 254.
template <class F>
void Filled(IDCOpenGL& gl, TColorIG brush, int alpha, F draw) {
    gl.UseBrush();
    if (alpha <= 0 || alpha > 254) return draw();
    brush.SetAlpha(alpha);
    gl.SetBlend(true);
    gl.SetColor(brush);
    draw();
    // Blending is left off, whatever it was before the call.
    gl.SetBlend(false);
}

void Fill(IDCOpenGL& gl, const TRectIG& r) {
    const TPointIG corners[] = {{r.left, r.top}, {r.right, r.top}, {r.right, r.bottom}, {r.left, r.bottom}};
    gl.Polygon_Adv(corners, 4, nullptr, 0, nullptr, false);
}

// A closed ring: a rectangle whose corners are quarters of an ellipse.
std::vector<TPointIG> Rounded(const TRectIG& r, int rx, int ry) {
    constexpr int kSteps = 12;
    std::vector<TPointIG> ring;
    // Four corners of 13 points each: i runs from 0 to 51, and i / 13 tells the corner. The
    // straight sides come from joining the last point of one corner to the first of the next.
    for (int i = 0; i <= 4 * kSteps + 3; i++) {
        const int corner = i / (kSteps + 1) % 4;
        const double angle = std::numbers::pi / 2 * (corner + double(i % (kSteps + 1)) / kSteps);
        // With y going down, the angles start at the lower right: corner 0 is right and bottom, 1
        // left and bottom, 2 left and top, 3 right and top.
        const bool left = corner == 1 || corner == 2, top = corner > 1;
        ring.emplace_back(RoundIntI((left ? r.left + rx : r.right - rx) + rx * std::cos(angle)),
                          RoundIntI((top ? r.top + ry : r.bottom - ry) + ry * std::sin(angle)));
    }
    // The first point is repeated so that a polyline through the ring draws its last side too.
    ring.push_back(ring[0]);
    return ring;
}

std::vector<TPointIG> Rounded(const TRectIG& r, int diameter) {
    // The diameter is limited to the shorter side, and a negative one gives square corners. A
    // rectangle of 100 x 20 with 30 gets a radius of 10, so its short sides become half circles.
    const int radius = max_i(0, min_i(diameter, min_i(r.Ancho(), r.Alto())) / 2);
    return Rounded(r, radius, radius);
}

// OpenGL knows no holes: it gets strips of triangles between them.
void DrawStrips(IDCOpenGL& gl, const TPointIG* points, const int* counts, int parts) {
    gpc_polygon polygon;
    // The rings lie one behind the other in points, and the step moves on by the length of the
    // ring just done. A negative count adds an empty ring and moves nothing.
    for (int i = 0; i < parts; points += max_i(counts[i++], 0)) {
        gpc_contour ring;
        for (int k = 0; k < counts[i]; k++) ring.vertex.push_back(points[k].vec2D());
        polygon.push_back(std::move(ring));
    }
    gpc_tristrip strips;
    gpc_polygon_to_tristrip(polygon, strips);
    for (const std::vector<vector2D>& strip : strips) {
        // The hatch gets the points' own coordinates, so it runs on from one strip to the next
        // instead of starting anew. A vertex takes three floats, its hatch two.
        std::vector<float> vertices, hatch;
        for (const vector2D& v : strip) {
            vertices.insert(vertices.end(), {float(v.x), float(v.y), 0});
            hatch.insert(hatch.end(), {float(v.x), float(v.y)});
        }
        gl.DrawElementsV_t(vertices.data(), GL_FLOAT, hatch.data(), GL_FLOAT, int(strip.size()),
                           GL_TRIANGLE_STRIP, 0);
    }
}

}  // namespace

// ---- Pixels ----

void IDC::SetPixel(const TPointIG& p, const TColorIG& color) {
    // In the rasterizer a pixel becomes a block of density x density: with a density of 2, the
    // pixel (3, 4) covers x 6 to 7 and y 8 to 9.
    if (IDCOpenGL* gl = InOpenGL())
        gl->SetPixel(p.x, p.y, color);
    else if (rasterizer)
        for (int y = 0; y < density; y++)
            for (int x = 0; x < density; x++)
                rasterizer->SetPixel({p.x * density + x, p.y * density + y}, PixelOf(color));
}

void IDC::SetPixels(std::span<const TDot> dots) {
    if (IDCOpenGL* gl = InOpenGL()) return gl->SetPixels(dots);
    // At a density of 1 a dot is a single pixel of the rasterizer and goes straight there.
    // Otherwise SetPixel makes the block, or does nothing where there is no rasterizer.
    const bool plain = rasterizer && density == 1;
    for (const auto& [at, color] : dots)
        plain ? rasterizer->SetPixel(at, PixelOf(color)) : SetPixel(at, color);
}

void IDC::SetPixel(int x, int y, const TColorIG& color, int alpha) {
    if (IDCOpenGL* gl = InOpenGL())
        gl->SetPixelA(x, y, color, alpha);
    else if (rasterizer)
        rasterizer->SetPixelAlpha(Dense(TPointIG(x, y)), PixelOf(color), uint8_t(std::clamp(alpha, 0, 255)));
}

TColorIG IDC::GetPixel(const TPointIG& p) const {
    // Without a rasterizer the answer is a default TColorIG, as nothing is read back from OpenGL
    // here.
    return rasterizer ? rasterizer->GetPixel(Dense(p)) : TColorIG();
}

// ---- Lines ----

void IDC::Line(const TPointIG& a, const TPointIG& b, int round_start) {
    if (IDCOpenGL* gl = InOpenGL()) {
        const TPointIG ends[] = {a, b};
        gl->Polyline_Adv(ends, 2, nullptr, false);
    } else if (rasterizer) {
        rasterizer->Line(Dense(a), Dense(b), round_start);
    } else {
        // This way leaves pos as it was; LineTo sets it afterwards through MoveTo.
        if (device) device->DoDrawLine(a, b);
        return;
    }
    pos = b;
}

// OpenGL gets the coordinates with their fractions, while the rasterizer gets whole points through
// the other Line. A plain device draws nothing here.
void IDC::Line(const vector2D& a, const vector2D& b) {
    if (IDCOpenGL* gl = InOpenGL()) {
        gl->UsePen();
        gl->Line({a.x, a.y, 0}, {b.x, b.y, 0});
        pos = TPointIG(b);
    } else if (rasterizer) {
        Line(TPointIG(a), TPointIG(b));
    }
}

void IDC::LineAlpha(int x1, int y1, int x2, int y2, int alpha) {
    if (IDCOpenGL* gl = InOpenGL()) {
        const TColorIG opaque = pen_color;
        TColorIG faint = opaque;
        faint.SetAlpha(std::clamp(alpha, 0, 255));
        // Leaves before the pen is touched, so there is nothing to put back.
        if (!faint.Alpha()) return;
        // In OpenGL the transparency travels in the pen's colour, so the pen is swapped for this
        // one line and then set again with the opaque colour.
        gl->SetPen(faint, pen_width, pen_style, pen_pattern, brush_color);
        Line(x1, y1, x2, y2);
        gl->SetPen(opaque, pen_width, pen_style, pen_pattern, brush_color);
    } else if (rasterizer) {
        rasterizer->LineAlpha(Dense(TPointIG(x1, y1)), Dense(TPointIG(x2, y2)), alpha);
    }
}

void IDC::Cruz(const TPointIG& c, int half) {
    Line(c.x - half, c.y, c.x + half, c.y);
    Line(c.x, c.y - half, c.x, c.y + half);
}

void IDC::MoveTo(const TPointIG& p) {
    if (FastCliping() || device) pos = p;
}

void IDC::LineTo(const TPointIG& p) {
    Line(pos, p);
    MoveTo(p);
}

// The start is the end of the last call as it was given, with its fraction, so rounding doesn't
// add up along a chain of short lines.
void IDC::LineTo16(const vector2D& p) { Line(std::exchange(pos16, p), p); }

void IDC::Polyline(const TPointIG* points, int n, const TColorIG* colours, int line_width, bool smooth) {
    if (n < 2) return;
    // Styles 9 and 11 and kInnerStyle take the extended way at any width. The others need more
    // than 2, as there is no room for an inner line below that, and are drawn as plain lines.
    const bool marks_only = ext_style == 9 || ext_style == 11;
    if (ext_style && (marks_only || ext_style == kInnerStyle || line_width > 2))
        return PolylineExt(points, n, colours, line_width, smooth);
    if (FastCliping()) return PolylineDIR(points, n, colours, smooth);
    MoveTo(points[0]);
    for (int i = 1; i < n; i++) {
        // The colour at i is for the segment that ends at point i, so the first one isn't used
        // here. The pen keeps the last colour afterwards.
        if (colours) SetPen(colours[i], line_width);
        LineTo(points[i]);
    }
}

void IDC::PolylineExt(const TPointIG* points, int n, const TColorIG* colours, int w, bool smooth) {
    // Copied before the first SetPen, which overwrites the pen these are taken from. The end of
    // the method sets pen and ext_style from the copies.
    const int style = ext_style, old_width = pen_width;
    const TColorIG outer = pen_color, inner = brush_color;
    TDibIG* const pattern = pen_pattern;
    auto line = [&](const TColorIG& color, int line_width, const TColorIG* each) {
        SetPen(color, line_width);
        // PolylineDIR and not Polyline, which looks at ext_style and could lead back into this
        // method.
        PolylineDIR(points, n, each, smooth);
    };
    auto marks = [&](int mark_width) { Pinta_Traves(style, *this, points, n, w, outer, mark_width); };

    switch (style) {
        case kInnerStyle:
            // Draws the inner band alone. A width of 10 gives max(5, 6) = 6, a width of 6 gives
            // max(3, 2) = 3.
            line(inner, max_i(w / 2, w - 4), nullptr);
            break;
        case 9:
        case 11:
            line(outer, w / 3, colours);
            marks(w / 4);
            break;
        default: {
            // The inner line goes over the middle of the outer one and leaves its edges to be
            // seen. For a width of 12 it is 9 in style 6, 3 in style 7 and 6 in the others.
            const int between = style == 6 ? max_i(w / 2, w - 3) : style == 7 ? w / 4 : w / 2;
            if (inner == kNoColour && rasterizer && !InOpenGL()) {
                // With no inner colour the middle must stay as it was, so the rasterizer leaves it
                // out while drawing. hollow has to go back to 0, or later lines would lose their
                // middle too.
                rasterizer->hollow = between * density;
                line(outer, w, colours);
                rasterizer->hollow = 0;
            } else {
                line(outer, w, colours);
                line(inner, between, nullptr);
            }
            if (style == 8) marks(int(w / 1.5));
            if (style == 10) marks(w / 4);
        }
    }
    SetPen(outer, old_width, 0, pattern);
    ext_style = style;
}

void Pinta_Traves(int style, IDC& dc, const TPointIG* points, int n, int width, const TColorIG& color,
                  int mark_width) {
    // Distance between marks: at least 20, and more for lines wider than that so that the marks
    // stay apart.
    const int spacing = max_i(20, width);
    for (int i = 1; i < n; i++) {
        const vector2D d = points[i].vec2D() - points[i - 1].vec2D();
        // Segments short in both directions get no marks. Past this line the length is above
        // spacing, so marks is at least 1 and neither division below is by zero.
        if (std::fabs(d.x) <= spacing && std::fabs(d.y) <= spacing) continue;
        const int marks = int(std::min(d.norma() / spacing, 100.0));
        // A segment of 90 along x with a width of 8 has a spacing of 20, so 4 marks with steps of
        // 22.5. side is 8 long, so a mark across reaches 8 to both sides. Very long segments stop
        // at 100 marks, spread over their whole length.
        const vector2D step = d / marks, side = d.perpendicular() * (width / d.norma());
        dc.SetPen(color, mark_width);
        vector2D p = points[i - 1].vec2D();
        // Style 8 draws along the line, at odd k, back over the step before: dashes from 0 to 1,
        // from 2 to 3 and so on. Style 11 draws from the line to one side, the others right
        // across.
        for (int k = 0; k < marks; k++, p = p + step) {
            if (style != 8)
                dc.Line(TPointIG(style == 11 ? p : p + side), TPointIG(p - side));
            else if (k & 1)
                dc.Line(TPointIG(p - step), TPointIG(p));
        }
    }
}

void IDC::PolyPolyline(const TPointIG* points, const int* counts, int parts) {
    for (int i = 0; i < parts; points += max_i(counts[i++], 0)) Polyline(points, counts[i]);
}

void IDC::PolylineDIR(const TPointIG* points, int n, const TColorIG* colours, bool smooth) {
    if (IDCOpenGL* gl = InOpenGL()) {
        TPenIG pen;
        pen.Create(pen_color, pen_width, pen_style, pen_pattern);
        // PaintStroke is tried first for lines of one colour; where it returns false, Polyline_Adv
        // draws the line instead.
        if (n > 1 && !colours && PaintStroke(*gl, GetClientRect(), pen, points, n, smooth)) return;
        return gl->Polyline_Adv(points, n, colours, smooth);
    }
    if (!rasterizer || n < 1) return;
    points = Dense(points, n);
    // The line starts with the first colour, before the rasterizer takes the rest from the list.
    if (colours) rasterizer->SetPenColor(colours[0]);
    smooth ? rasterizer->PolylineAA(points, n, false, colours)
           : rasterizer->Polyline(points, n, false, colours);
    // The colours along the line went into the rasterizer's own pen, so its colour and style are
    // set again from the ones kept here.
    if (!colours || pen_width < 0) return;
    rasterizer->SetPenColor(pen_color);
    rasterizer->SetLineStyle(pen_style);
}

void IDC::PolylineTrapz(const TPointIG* points, const int* widths, int n, bool smooth, int scale) {
    if (!InOpenGL() && rasterizer) {
        // The caller's widths are const, so they are scaled in a copy. A negative n counts as 0.
        std::vector<int> dense(widths, widths + max_i(n, 0));
        for (int& width : dense) width *= density;
        return rasterizer->PolylineTrapz(Dense(points, n), dense.data(), n, scale, smooth);
    }
    for (int i = 1; i < n; i++) LineTrapezoid(points[i - 1], widths[i - 1], points[i], widths[i], smooth);
    IDCOpenGL* const gl = InOpenGL();
    if (!gl) return;
    for (int i = 0; i < n; i++) {  // round joints and ends
        // scale is a fraction of 65536: 0x10000 gives round joints, 0x8000 joints half as high.
        // The product is taken in 64 bits because an int would overflow from an rx of 32768.
        const int rx = widths[i] / 2, ry = int(int64_t{rx} * scale >> 16);
        // Widths below 6 get no joint.
        if (rx < 3) continue;
        const TPointIG p = points[i];
        const std::vector<TPointIG> joint = Rounded({p.x - rx, p.y - ry, p.x + rx, p.y + ry}, rx, ry);
        gl->UsePen();
        gl->Polygon_Adv(joint.data(), int(joint.size()), nullptr, 0, nullptr, false);
    }
}

void IDC::LineTrapezoid(const TPointIG& a, int width_a, const TPointIG& b, int width_b, bool smooth) {
    if (!InOpenGL() && rasterizer)
        return rasterizer->LineaTrapz(Dense(a), width_a * density, Dense(b), width_b * density, 0x10000,
                                      smooth);
    vector2D side = (b - a).vec2D().perpendicular();
    // Two equal points have no direction and so no side: nothing is drawn.
    if (!side.Normalizate()) return;
    if (IDCOpenGL* gl = InOpenGL()) {
        // Gives the point half of w away from the line, on the other side for a negative w.
        auto beside = [&](const TPointIG& p, double w) {
            const vector2D at = p.vec2D() + side * (w / 2);
            return TPointIG(RoundIntI(at.x), RoundIntI(at.y));
        };
        // One side from a to b, then the other side back, so that the outline doesn't cross
        // itself.
        const TPointIG corners[] = {beside(a, width_a), beside(b, width_b), beside(b, -width_b),
                                    beside(a, -width_a)};
        gl->UsePen();
        gl->Polygon_Adv(corners, 4, nullptr, 0, nullptr, false);
        return;
    }
    // Without a back end that fills shapes, three lines of width_a spread out from a. For widths 4
    // and 10 half is 3: at b the outer lines reach 3 + 2 = 5 from the middle, which is half of 10.
    const int old_width = pen_width, half = (width_b - width_a) / 2;
    SetPen(pen_color, width_a, pen_style, pen_pattern);
    Line(a, b);
    Line(a, TPointIG(b.vec2D() + side * half), smooth);
    Line(a, TPointIG(b.vec2D() - side * half), smooth);
    SetPen(pen_color, old_width, pen_style, pen_pattern);
}

// ---- Polygons and round shapes ----

bool IDC::Polygon(const TPointIG* points, int n, bool smooth) {
    if (IDCOpenGL* gl = InOpenGL()) {
        Filled(*gl, brush_color, 255, [&] { gl->Polygon_Adv(points, n, nullptr, 0, nullptr, false); });
    } else if (rasterizer && usar_poligonos_zkv) {
        if (smooth)
            rasterizer->PolygonAA(Dense(points, n), n, rasterizer->brush_pixel);
        else
            rasterizer->PolygonY(Dense(points, n), n, rasterizer->brush_pixel, false, 0);
    }
    return true;
}

void IDC::PolyPolygon(const TPointIG* points, const int* counts, int parts) {
    if (IDCOpenGL* gl = InOpenGL())
        Filled(*gl, brush_color, 255, [&] { DrawStrips(*gl, points, counts, parts); });
    else if (rasterizer && usar_poligonos_zkv)
        rasterizer->PolyPolygonY(Dense(points, counts, parts), counts, parts, rasterizer->brush_pixel, 255);
}

bool IDC::AlphaBlend_Polygon_i(const TPointIG* points, int n, int alpha, unsigned char* shape, bool flag) {
    if (IDCOpenGL* gl = InOpenGL()) {
        Filled(*gl, brush_color, alpha, [&] { gl->Polygon_Adv(points, n, nullptr, 0, shape, flag); });
        return true;
    }
    // False tells the caller that nothing has been drawn.
    if (!rasterizer || !usar_poligonos_zkv) return false;
    // Steps of 8, but never down to 0: that is opaque.
    const int opacity = alpha == 255 ? 0 : alpha < 8 ? max_i(alpha, 0) : alpha & ~7;
    // An alpha of 100 goes on as 96 and 5 stays 5, while 255 goes on as 0, the rasterizer's sign
    // for opaque.
    return rasterizer->PolygonY(Dense(points, n), n, rasterizer->brush_pixel, false, opacity);
}

bool IDC::AlphaBlend_PolyPolygon_i(const TPointIG* points, const int* counts, int parts, int alpha) {
    if (IDCOpenGL* gl = InOpenGL()) {
        Filled(*gl, brush_color, alpha, [&] { DrawStrips(*gl, points, counts, parts); });
        return true;
    }
    return rasterizer && usar_poligonos_zkv &&
           rasterizer->PolyPolygonY(Dense(points, counts, parts), counts, parts, rasterizer->brush_pixel,
                                    alpha);
}

// Fills the shared point buffer and returns the number of points in it, with the first one
// repeated at the end to close the ring. A radius of 10 gives 16 segments and so 17 points. The
// next use of SetBufferPoints may replace them.
int IDC::SetBufferPointsCircle(const TPointIG& c, int r) {
    const int segments = r <= 7 ? 8 : r <= 15 ? 16 : r <= 300 ? 32 : r <= 600 ? 128 : 256;
    TPointIG* points = SetBufferPoints(segments + 1);
    for (int k = 0; k < segments; k++) {
        const double angle = 2 * std::numbers::pi * k / segments;
        points[k] = c + TPointIG(int(std::cos(angle) * r), int(std::sin(angle) * r));
    }
    points[segments] = points[0];
    return segments + 1;
}

void IDC::CircleSolid(const TPointIG& centre, float radius, bool smooth) {
    // Written this way round so that NaN leaves here too: radius > 1 is false for it.
    if (!(radius > 1)) return;
    const int r = TruncInt(radius);
    if (InOpenGL()) {
        const int n = SetBufferPointsCircle(centre, r);
        Polygon(point_buffer.data(), n);
    } else if (rasterizer) {
        smooth ? rasterizer->CircleSolidAA(Dense(centre), r * density)
               : rasterizer->CircleSolid(Dense(centre), r * density);
    }
}

void IDC::Circle(const TPointIG& centre, float radius) {
    const int r = TruncInt(radius);
    if (InOpenGL()) {
        const int n = SetBufferPointsCircle(centre, r);
        Polyline(point_buffer.data(), n);
    } else if (rasterizer) {
        rasterizer->Circle(Dense(centre), r * density);
    }
}

void IDC::Elipse(const TRectIG& r, bool solid) {
    if (InOpenGL()) {
        // With radii of half the sides the four rounded corners meet, and the ring becomes an
        // ellipse.
        const std::vector<TPointIG> ring = Rounded(r, r.Ancho() / 2, r.Alto() / 2);
        solid ? void(Polygon(ring.data(), int(ring.size()))) : Polyline(ring.data(), int(ring.size()));
    } else if (rasterizer) {
        // Multiplied before it is halved, which keeps half pixels: a width of 5 at a density of 2
        // gives 5, not 4.
        rasterizer->EllipseSolid(Dense(r).Centro(), r.Ancho() * density / 2, r.Alto() * density / 2, solid);
    }
}

// ---- Rectangles ----

void IDC::Rectangle(const TRectIG& rect) {
    if (IDCOpenGL* gl = InOpenGL())
        Filled(*gl, brush_color, 255, [&] { Fill(*gl, rect); });
    else if (rasterizer)
        rasterizer->Rectangle(Dense(rect));
    else if (device)
        device->DoDrawRectangle(rect);
}

void IDC::RectangleA(const TRectIG& rect, int alpha) {
    if (IDCOpenGL* gl = InOpenGL())
        Filled(*gl, brush_color, alpha, [&] { Fill(*gl, rect); });
    else if (rasterizer)
        rasterizer->RectangleA(Dense(rect), alpha);
}

void IDC::Rectangle_Vacio(const TRectIG& r) {
    MoveTo(r.left, r.top);
    LineTo(r.right, r.top);
    LineTo(r.right, r.bottom);
    LineTo(r.left, r.bottom);
    LineTo(r.left, r.top);
}

// In OpenGL the alpha of 255 ends in Filled, which takes it as opaque and leaves blending alone.
void IDC::Rectangle_Arrodonit(const TRectIG& rect, int corners) {
    if (InOpenGL())
        Rectangle_Arrodonit_Alpha(rect, corners, 255);
    else if (rasterizer)
        rasterizer->Rectangle_Arrodonit(Dense(rect), corners * density);
}

void IDC::Rectangle_Arrodonit_Alpha(const TRectIG& rect, int corners, int alpha) {
    if (InOpenGL()) {
        const std::vector<TPointIG> ring = Rounded(rect, corners);
        AlphaBlend_Polygon_i(ring.data(), int(ring.size()), alpha);
    } else if (rasterizer) {
        rasterizer->Rectangle_Arrodonit_Alpha(Dense(rect), corners * density, alpha);
    }
}

void IDC::Rectangle_Arrodonit_Vacio(const TRectIG& rect, int corners) {
    if (InOpenGL()) {
        const std::vector<TPointIG> ring = Rounded(rect, corners);
        Polyline(ring.data(), int(ring.size()));
    } else if (rasterizer) {
        rasterizer->Rectangle_Arrodonit_Vacio(Dense(rect), corners * density);
    }
}

void IDC::RectangleGradient(const TRectIG& rect, bool flag, const TColorIG& top, const TColorIG& bottom) {
    if (IDCOpenGL* gl = InOpenGL()) {
        gl->UsePen();  // no hatch
        // Two upper corners, then two lower ones, in the order Corners lists them.
        int colours[] = {int(top.color), int(top.color), int(bottom.color), int(bottom.color)};
        return gl->DrawElementsV_c(Corners(rect).data(), GL_SHORT, colours, 4, GL_TRIANGLE_FAN);
    }
    if (rasterizer) return rasterizer->RectangleGradient(Dense(rect), flag, top, bottom);
    // Without a back end the gradient is made of one line a row. For a height of 4 the weights
    // passed are 1, 0.75, 0.5 and 0.25. An empty rectangle skips the loop, and with it the
    // division by height.
    const int height = rect.Alto();
    for (int i = 0; i < height; i++) {
        TColorIG color;
        Media_Colores(top, bottom, color, 1 - float(i) / float(height));
        SetPen(color);
        Line(rect.left, rect.top + i, rect.right, rect.top + i);
    }
}

void IDC::Clear(const TColorIG& color) {
    if (IDCOpenGL* gl = InOpenGL()) {
        if (gl->view_flag != 2) gl->SetClearColor(color);
    } else if (rasterizer) {
        rasterizer->Clear(color);
    } else {
        Borra_Fondo(color);
    }
}

void IDC::Borra_Fondo(const TColorIG& color) {
    // A background is never changed to be seen on itself.
    const TColorIG avoided = std::exchange(avoid_color, kNoColour);
    SetBrush(color);
    SetPen(color);
    // Put back as soon as pen and brush are set. Those two keep the background's colour after the
    // call, so later drawing has to choose its own.
    avoid_color = avoided;
    Rectangle(GetClientRect());
}

// ---- Arrows ----

void IDC::Flecha(const TPointIG& a, const TPointIG& b, int head, int, bool filled, int mode, int tail,
                 float half_angle) {
    // In mode 0 the shaft is drawn here, in the others just the head and its tail. It comes before
    // the test for equal points, which have no direction to point a head in.
    if (mode == 0) Line(a, b);
    if (IDCOpenGL* gl = InOpenGL()) head = int(head * gl->view_scale);
    if (a == b) return;

    const vector2D d = (b - a).vec2D();
    const double angle = d.Angulo(), length = d.norma();
    // The point at a distance behind p, looking against the given direction; a negative distance
    // lies ahead of p.
    auto behind = [](const vector2D& p, double distance, float direction) {
        return vector2D(float(p.x) - float(distance * std::cos(direction)),
                        float(p.y) - float(distance * std::sin(direction)));
    };
    vector2D tip = b.vec2D();
    if (mode) {
        // Mode 1 puts the head round the middle: for a length of 100 and a head of 10 the tip lies
        // 45 before b, at 55 from a. Other modes move the tip half a head past b, so that the head
        // sits on b.
        const double back = mode == 1 ? (length - head) * 0.5 : -(head / 2);
        tip = behind(tip, back, float(angle));
        // The tail is measured from the tip, so the head's length is added to it. In mode 1 it is
        // also limited to back: with the lengths above and a tail of 20 it reaches min(30, 45) =
        // 30.
        const double reach = mode == 1 ? std::min<double>(tail + head, back) : tail + head;
        if (tail >= 1) Line(TPointIG(tip), TPointIG(behind(tip, reach, float(angle))));
    }

    // Both wings are head long and turned from the shaft by half_angle, in radians, one to each
    // side.
    const TPointIG corners[] = {TPointIG(tip), TPointIG(behind(tip, head, float(angle + half_angle))),
                                TPointIG(behind(tip, head, float(angle - half_angle)))};
    if (filled) {
        Polygon(corners, 3);
        return;
    }
    for (const TPointIG& wing : {corners[1], corners[2]}) {
        MoveTo(corners[0]);
        LineTo(wing);
    }
}

void IDC::DobleFlecha(const TPointIG& a, const TPointIG& b, int head, int head_width, bool filled) {
    Flecha(a, b, head, head_width, filled);
    Flecha(b, a, head, head_width, filled);
}

// ---- Modes ----

bool IDC::SetHalftoneMode(bool smooth) {
    if (IDCOpenGL* gl = InOpenGL()) return gl->SetHalftoneMode(smooth);
    if (rasterizer) rasterizer->smooth_scaling = smooth;
    // Tells whether there was a rasterizer to take the setting.
    return rasterizer != nullptr;
}

// The chain of && gives 0 or 1, and OpenGL gives 0 without passing the mode on.
int IDC::SetStencilMode(int mode) { return !InOpenGL() && rasterizer && rasterizer->SetStencilMode(mode); }
int IDC::GetStencilMode() const { return rasterizer ? rasterizer->stencil_mode : 0; }
