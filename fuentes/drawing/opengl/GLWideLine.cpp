/*
 * Turns a wide line into one strip of triangles and draws it with a single call. Crea thins out
 * the points, then adds a tip, two vertices at gentle bends or six at sharp ones, and a closing
 * tip for open lines. Polyline_Adv_Gorda adds colours or a pattern and hands the arrays to OpenGL.
 * After the tip, odd vertices lie on one edge and even ones on the other, which the texture
 * coordinates rely on.
 */
#include "drawing/opengl/GLWideLine.h"

#include <GL/gl.h>

#include "drawing/opengl/IDCOpenGL.h"
#include "geo/math/IntegerMath.h"

namespace {

vector2D Direction(const TPointIG& from, const TPointIG& to) {
    vector2D d = to.vec2D() - from.vec2D();
    d.Normalizate();
    return d;
}

vector2D Whole(const vector2D& p) { return {std::trunc(p.x), std::trunc(p.y)}; }

// Half a width along the segment.
TPointIG Cap(const TPointIG& d, int width, int64_t length) {
    auto part = [=](int v) {
        const double x = double(v) * width / double(length);
        // Rounds to the nearest whole number, then halves downwards: for width 5 along an axis, 5
        // gives 2 and -5 gives -3.
        return TruncInt(x > 0 ? x + 0.5 : x - 0.5) >> 1;
    };
    return length ? TPointIG(part(d.x), part(d.y)) : TPointIG();
}

}  // namespace

bool GLLineStrip::Crea(const TPointIG* points, int n, const TColorIG* point_colours, int alpha, int width) {
    // Width 20 drops points nearer than 5. Below width 16 the limit is 0, and only repeated points
    // go.
    const int shortest = width / 4 >= 4 ? width / 4 : 0;
    std::vector<int> kept;
    for (int i = 0; i < n; i++) {
        const int step = kept.empty() ? 1 : DistanciaTx(points[kept.back()], points[i]);
        if (kept.empty() || (step && step >= shortest)) kept.push_back(i);
    }
    const int count = int(kept.size());
    if (count < 2) return false;
    auto at = [&](int i) { return points[kept[size_t(i)]]; };
    closed = at(0) == at(count - 1);

    uint32_t color = 0;
    double distance = 0;
    // Takes the present distance and colour, so both must be up to date before a vertex is added.
    auto add = [&](const vector2D& p) {
        xy.insert(xy.end(), {float(p.x), float(p.y)});
        along.push_back(float(distance));
        if (point_colours) colours.push_back(color);
    };
    const int half = width / 2;
    TPointIG cap;
    for (int i = 0; i < count; i++) {
        const TPointIG p = at(i);
        const bool last = i == count - 1;
        // A closed line repeats its first point at the end, so the one before the start is the
        // last but one. An open line is extended straight backwards by mirroring its second point.
        const TPointIG before = i ? at(i - 1) : closed ? at(count - 2) : p + (p - at(1));
        const TPointIG d = p - before;
        const int64_t length = Isqrt64(AddSaturated(int64_t{d.x} * d.x, int64_t{d.y} * d.y));
        cap = Cap(d, width, length);
        if (point_colours) color = point_colours[kept[size_t(i)]].color | uint32_t(alpha) << 24;
        if (i) distance += double(length);
        if (!i) add((closed ? p : p - cap).vec2D());

        // Both directions point away from the corner, so their sum halves the angle. On a straight
        // line they cancel out, and the perpendicular serves instead.
        const vector2D a = Direction(p, before);
        const vector2D b = !last ? Direction(p, at(i + 1)) : closed ? Direction(p, at(1)) : -a;
        vector2D side = a + b;
        if (!side.Normalizate()) side = a.perpendicular();
        const double bend = Producto_Vectorial(a, side);
        const bool mitred = std::fabs(bend) > 0.0001;
        // Dividing by the sine makes the mitre reach both edges: width 10 at a right angle gives 5
        // / 0.707, about 7.07. The sign of the bend keeps the result on the same side of the line.
        // The clamp stops spikes longer than the segment before the corner.
        if (mitred) side = side * std::clamp(half / bend, -double(length), double(length));

        const vector2D centre = p.vec2D();
        // 0.86 is the sine of about 59 degrees, so the line may turn by some 61 degrees before it
        // is cut off.
        if (std::fabs(bend) >= 0.86) {
            add(centre - side);
            add(centre + side);
            continue;
        }
        const vector2D in = a.perpendicular() * half, out = b.perpendicular() * half;
        vector2D middle = side;
        middle.Normalizate();
        middle = middle * half;
        const bool first_case = bend > 0 || !mitred;
        const vector2D inner = Whole(first_case ? centre + side : centre - side);
        // The strip pivots on the inner corner while the outer edge goes round. Both orders have
        // six vertices, an even number, so the edges keep alternating.
        const vector2D corners[] = {inner + in * 2, inner,           centre - middle,
                                    inner,          inner - out * 2, centre + side};
        const vector2D mirrored[] = {inner, inner - in * 2, inner, centre + middle, inner, inner + out * 2};
        for (int k = 0; k < 6; k++) {
            if (k == 2 || k == 4) distance += half;
            add(first_case ? corners[k] : mirrored[k]);
        }
        distance += half;
    }
    if (!closed) {
        distance = along.back();
        add((at(count - 1) + cap).vec2D());
    }
    return true;
}

bool IDCOpenGL::Polyline_Adv_Gorda(const TPointIG* points, int n, const TColorIG* colours, bool smooth,
                                   TDibIG* pattern, int alpha, int width) {
    const bool repeated = pattern && pattern->Width() > 1;
    if (pattern) {
        // Width 1 would give half a width of 0 and a strip without area.
        width = max_i(width, 2);
        alpha = 255;
    }
    GLLineStrip strip;
    if (n < 2 || !strip.Crea(points, n, colours, alpha, width)) return true;

    // OpenGL keeps only the address until glDrawArrays, so this must outlive the block that fills
    // it.
    std::vector<float> texcoords;
    if (pattern) {
        const int height = max_i(std::abs(pattern->Height()), 1), last = strip.Numero() - 1;
        if (!BindTexture(*pattern, false, true)) return true;
        SetBlend(true);
        TColorIG color = pattern->is_mask ? pen_color : TColoresIG::White;
        color.SetAlpha(255);
        SetColor(color);
        if (repeated) {
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_REPEAT);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_REPEAT);
        }
        glSetHalftone(false);
        for (int i = 0; i <= last; i++) {
            const bool tip = i == 0 || (i == last && !strip.closed);
            // Across the line, 0 and 2 are the edges and 1 the middle, where the tips lie.
            texcoords.insert(texcoords.end(), {repeated ? strip.along[size_t(i)] : 0, tip     ? 1.f
                                                                                      : i & 1 ? 2.f
                                                                                              : 0.f});
        }
        // Keeps the pattern's proportions: 16 x 4 pixels on a line of width 8 repeat every 32
        // pixels. The lower limit matters because SetMatrixTextureIntsD ignores smaller sizes.
        SetMatrixTextureIntsD(max_i(float(pattern->Width()) * float(width) / float(height), 0.01f), 2);
        glEnableClientState(GL_TEXTURE_COORD_ARRAY);
        glTexCoordPointer(2, GL_FLOAT, 0, texcoords.data());
    } else {
        SetBlend(alpha < 255);
    }
    if (colours) {
        glEnableClientState(GL_COLOR_ARRAY);
        glColorPointer(4, GL_UNSIGNED_BYTE, 0, strip.colours.data());
    }
    if (smooth) SetAntiAliasPolygons(true);
    glEnableClientState(GL_VERTEX_ARRAY);
    glVertexPointer(2, GL_FLOAT, 0, strip.xy.data());
    glDrawArrays(GL_TRIANGLE_STRIP, 0, strip.Numero());
    if (smooth) SetAntiAliasPolygons(false);
    if (pattern) UnBindTexture();
    SetBlend(false);
    glDisableClientState(GL_VERTEX_ARRAY);
    glDisableClientState(GL_COLOR_ARRAY);
    glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    return true;
}
