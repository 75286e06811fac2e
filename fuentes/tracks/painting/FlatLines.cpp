// The lines of a track on the flat or tilted map.
#include "base/TRegistroUsuario.h"
#include "canvas/IDCcoord.h"
#include "drawing/symbols/TCacheBMP.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/painting/LinePainter.h"

// What is left of the line between two vertices near the window.
struct LinePainter::Step {
    vector2D from, to;
    int first, last;                 // the vertices' points
    // The shares run from 0 to 1 between the two vertices; 0.25 means that the first quarter was
    // cut away. The arrows need them to find the distance flown at the cut.
    double first_share, last_share;  // of the whole line, where it was cut
};

namespace {

// pixels: lines are cut far outside, so that they don't change with the window
constexpr int kFlatRim = 4000;
// With more vertices than this, plain squares take the place of the icon.
constexpr size_t kMostMarkerIcons = 9999;

// The part of the segment between two homogeneous points that lies within the rectangle.
bool Clip(const vector3D& a, const vector3D& b, const TRectIG& r, double& enter, double& leave) {
    // The tests are done before dividing by z, so a line that runs behind the eye is cut
    // correctly. The values for left and right add up to the width times z, hence a point with a
    // negative z fails at least one of them.
    enter = 0, leave = 1;
    const double sides[4][2] = {{a.x - r.left * a.z, b.x - r.left * b.z},
                                {r.right * a.z - a.x, r.right * b.z - b.x},
                                {a.y - r.top * a.z, b.y - r.top * b.z},
                                {r.bottom * a.z - a.y, r.bottom * b.z - b.y}};
    for (const auto& [at_a, at_b] : sides) {
        if (at_a >= 0 && at_b >= 0) continue;
        // Both ends lie outside the same side, or a coordinate is no number.
        if (!(at_a >= 0 || at_b >= 0) || std::isnan(at_a + at_b)) return false;
        // The signs differ here, so the divisor isn't zero. With -20 at a and 60 at b the cut is
        // at 0.25, and as a is outside, the line enters there.
        const double cut = at_a / (at_a - at_b);
        if (at_a < 0)
            enter = std::max(enter, cut);
        else
            leave = std::min(leave, cut);
    }
    // They cross when the line passes outside a corner of the rectangle.
    return enter <= leave;
}

vector2D PixelAt(const vector3D& a, const vector3D& b, double share) {
    // Interpolates before dividing, which keeps the cut on the line in perspective. Uncut ends are
    // taken as they are, so that neighbouring lines meet in the same pixel.
    const vector3D v = share == 0 ? a : share == 1 ? b : a + (b - a) * share;
    return v.vec2D() / v.z;
}

bool Near(const TRectIG& area, const vector2D& p, int rim) {
    return p.x >= area.left - rim && p.x <= area.right + rim && p.y >= area.top - rim &&
           p.y <= area.bottom + rim;
}

}  // namespace

void LinePainter::DrawFlat(IDCcoord& dc, const Drawn& drawn) const {
    const LineStyle& style = drawn.style;
    dc.SetPen(style.Pen());
    if (style.fill != kNoColour) dc.SetBrush(style.fill);

    std::vector<TPointIG> line;
    std::vector<TColorIG> colours;
    // Ends the polyline being gathered, and starts the next one empty. `colours` has to grow along
    // with `line`, one for each pixel, which is why `add` fills both.
    const auto flush = [&] {
        // On the tilted map a line of one colour goes out with its width in metres; a coloured one
        // keeps its width in pixels there too.
        if (view_.Flat() || coloured_)
            dc.Polyline(line.data(), int(line.size()), coloured_ ? colours.data() : nullptr,
                        style.screen_width, request_.antialias);
        else
            dc.PolylineGvar(line.data(), int(line.size()), style.metres, style.screen_width);
        line.clear(), colours.clear();
    };
    const auto add = [&](const vector2D& pixel, size_t vertex) {
        line.push_back(ScreenTransform::Round(pixel));
        if (coloured_) colours.push_back(drawn.colours[vertex]);
    };

    // Not on the rim that makes a line wider: the line itself comes after it.
    const bool arrows = view_.Flat() && Config->Tracks.DrawTrackArrows && request_.grosor_extra <= 0;
    const bool wind = Config->Tracks.ShowWindArrows && Registro.EsVarnoGPS_Ulsen();
    std::vector<Step> steps;
    TRectIG window = view_.Area();
    // The tilted map gets a rim of one window height instead of the fixed one.
    const int rim = view_.Flat() ? kFlatRim : window.Alto();
    window.Inflate(rim, rim);
    const std::vector<Outline::Vertex>& vertices = drawn.outline.vertices;
    vector3D a, b;
    // `a = b` is in the loop's header so that it also happens after `continue`; otherwise the next
    // line would start from an old vertex.
    for (size_t k = 0; k < vertices.size(); k++, a = b) {
        b = view_.Homogeneous(drawn.projected[k], 0);
        double enter, leave;
        // `starts` is asked first: such a vertex has no line from the one before. The first vertex
        // must have it set, as `a` and vertices[k - 1] aren't valid there.
        if (vertices[k].starts || !Clip(a, b, window, enter, leave)) {
            flush();
            continue;
        }
        const Step step{PixelAt(a, b, enter),
                        PixelAt(a, b, leave),
                        vertices[k - 1].index,
                        vertices[k].index,
                        enter,
                        leave};
        // True after a start or a cut; otherwise the line already ends at this pixel.
        if (line.empty()) add(step.from, k - 1);
        // If longest_piece were 100, a line of 250 pixels would become 3 pieces of about 83. The
        // inner pixels take the colour of the later vertex.
        const int pieces = int(distancia(step.from, step.to) / longest_piece) + 1;
        for (int piece = 1; piece < pieces; piece++)
            add(step.from + (step.to - step.from) * piece / pieces, k);
        add(step.to, k);
        // The line has left the rectangle; what comes back in must not be joined to it.
        if (leave < 1) flush();
        if (arrows || wind) steps.push_back(step);
    }
    flush();

    // The symbols come after the last flush, so that they lie on top of the line.
    if (request_.con_puntos) PintaPuntosPolilinea(dc, drawn);
    if (arrows) PintaFlechasTrack(dc, style, steps);
    if (wind) PintaFlechasViento(dc, steps);
}

void LinePainter::PintaPuntosPolilinea(IDCcoord& dc, const Drawn& drawn) const {
    constexpr int kHalf = 3, kRim = 16;
    const std::vector<Outline::Vertex>& vertices = drawn.outline.vertices;
    const TDibIGyMask* icon = vertices.size() <= kMostMarkerIcons ? CacheBMP->Carga_DIB_PuntTrack() : nullptr;
    for (size_t k = 0; k < vertices.size(); k++) {
        const vector3D v = view_.Homogeneous(drawn.projected[k], 0);
        // The test of z comes first, as it guards the division; written this way it also turns
        // away a z that is no number.
        if (!(v.z > 0) || !Near(view_.Area(), v.vec2D() / v.z, kRim) || !Marked(vertices[k].index)) continue;
        const TPointIG p = ScreenTransform::Round(v.vec2D() / v.z);
        if (icon) {
            dc.Pinta_Icono_2D(p, *icon, false);
            continue;
        }
        // `drawn.colours` is filled only for a coloured track.
        const TColorIG colour = coloured_ ? drawn.colours[k] : TColoresIG::Black;
        dc.SetPen(colour);
        dc.SetBrush(colour);
        dc.Rectangle({p.x - kHalf, p.y - kHalf, p.x + kHalf, p.y + kHalf});
    }
}

// At even distances along the track, so that they stay where they are while the map is panned.
void LinePainter::PintaFlechasTrack(IDCcoord& dc, const LineStyle& style, std::span<const Step> steps) const {
    constexpr int kLeastGap = 200;  // pixels
    const double factor = dc.screen_scale > 2 ? dc.screen_scale * 0.5 : 1;
    const int length = int(std::max(15, 5 * style.width) * factor),
              head = int(std::max(9, 3 * style.width) * factor);
    // Turns pixels into distance on the ground: a width of 3 gives a length of 15, so 200 pixels
    // apply, which at 0.1 pixels per metre are 2000 m.
    const double gap = std::max(kLeastGap, 4 * length) / dc.Escala();
    const float least_speed = Config->TiempoReal.MinSpeed_Moving2;
    const bool timed = !track_.sin_fecha && !track_.duracion_nula;
    dc.SetPen(style.Pen());
    dc.SetBrush(style.colour);
    for (const Step& step : steps) {
        const double first = track_.puntos[step.first].DistAcum, last = track_.puntos[step.last].DistAcum;
        // The distances flown at the cut ends: from 1000 to 1400 m with a first share of 0.25,
        // `from` is 1100.
        const double from = std::lerp(first, last, step.first_share),
                     to = std::lerp(first, last, step.last_share);
        vector2D direction = step.to - step.from;
        // Taken before Normalizate, which makes the length 1.
        const double most = direction.norma() / length + 1;  // a short line may stand for a long stay
        if (!direction.Normalizate()) continue;
        // The next multiple of the gap after `from`: with 1100 and a gap of 200 it is 1200. A
        // `from` of exactly 1200 gives 1400, as the step before has included its own end.
        double at = (std::floor(from / gap) + 1) * gap;
        for (int count = 0; at <= to && count < most; at += gap, count++) {
            // `at` lies past `from` and not past `to`, so the divisor is positive.
            const vector2D middle = step.from + (step.to - step.from) * ((at - from) / (to - from));
            if (!Near(view_.Area(), middle, length)) continue;
            // No arrow where the track hardly moves, since its direction means little there.
            // Without usable times the speed isn't asked for.
            if (timed && track_.Velocidad_Punto_Inst(track_.Posicion_Distancia(at), 2) <= least_speed)
                continue;
            dc.Flecha(ScreenTransform::Round(middle - direction * length),
                      ScreenTransform::Round(middle + direction * length), length, head, true, 1);
        }
    }
}

void LinePainter::PintaFlechasViento(IDCcoord& dc, std::span<const Step> steps) const {
    constexpr double kSpacing = 100, kPixelsPerSpeed = 5, kBarb = 10, kBarbAngle = 0.25;
    // About one arrow for each 100 pixels of the whole track at this scale.
    const int count = TruncInt(track_.distancia * dc.Escala() / kSpacing);
    if (count <= 0) return;
    // The stride is a square, so it changes in fewer steps while zooming: 10000 points and 300
    // arrows give 33, a root of 5 and a stride of 25.
    const int root = int(std::sqrt(std::max(track_.NumeroPuntos() / count, 1))), stride = root * root;
    dc.SetPen(TColoresIG::LtBlue);
    for (const Step& step : steps) {
        // Multiples of the stride, after the first point and up to the last, so neighbouring steps
        // don't draw the same arrow twice. With a stride of 25, points 40 to 90 get arrows at 50
        // and 75.
        for (int i = (step.first / stride + 1) * stride; i <= step.last; i += stride) {
            const TPuntVol& point = track_.puntos[i];
            const std::optional<vector2D> tip = view_.Pixel(point);
            if (!tip || point.VelViento() <= 0.5) continue;
            // From a compass bearing to an angle counted anticlockwise from the right. Wind from
            // the north gives 90 degrees, and as pixels count downwards, the minus before the sine
            // makes the shaft go up from its tip.
            const double angle = (90 - point.DirViento()) * kRadiansPerDegree;
            const auto stroke = [&](double direction, double size) {
                dc.Line(*tip, *tip + vector2D(std::cos(direction), -std::sin(direction)) * size);
            };
            stroke(angle, kPixelsPerSpeed * point.VelViento());
            stroke(angle - kBarbAngle, kBarb);
            stroke(angle + kBarbAngle, kBarb);
        }
    }
}

void LinePainter::FlatSymbol(int point, bool pointed) const {
    const TDibIGyMask* icon = pointed ? CacheBMP->Carga_DIB_punt_track_signaled(false)
                                      : CacheBMP->Carga_DIB_punt_track_selected(false);
    // Goes to the first target alone, unlike the lines, which are drawn to each.
    if (const auto pixel = view_.Pixel(track_.puntos[point]); pixel && icon)
        dc_.Pinta_Icono_2D(ScreenTransform::Round(*pixel), *icon, false);
}
