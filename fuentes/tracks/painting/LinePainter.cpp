/*
 * Paints a track's line and symbols, on the flat or tilted map or in the 3D view. The constructor
 * settles what holds for the whole painting: the 3D mode, whether colours vary, and whether points
 * get markers. Lines finds the sections in sight and sends each one through style, outline,
 * projection and colours, then either to the 3D painter or to every flat target. Symbols adds the
 * icons, the selected points and the pointed one, and so belongs after the lines. Both keep to the
 * range of points that the request gives.
 */
#include "tracks/painting/LinePainter.h"

#include "base/Platform.h"
#include "canvas/IDCcoord.h"
#include "canvas/NightInk.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/painting/TrackPins.h"

namespace {

constexpr int kWidestIn3D = 6, kWidestSection = 100;
constexpr double kMarkerSpacing = 7;  // pixels between points, from which on they get markers
constexpr int kMarkersWhereClimbing = 2;
constexpr double kLongestOverHills = 24;  // pixels of a line that may miss the ground

}  // namespace

// Later sources overrule earlier ones: first the track, then the section that starts at
// section_start, then the request.
LineStyle::LineStyle(const TVolGPS& track, int section_start, const IDCcoord& dc,
                     const TDatosPintarTrack& request)
    : colour(track.color),
      fill(track.color2),
      width(track.ancho),
      dashes(track.estilo_linea),
      alpha(request.alfa > 0 && request.alfa < 256 ? request.alfa : 255),
      metres(track.ancho_metros),
      pattern(track.estilo_dib) {
    if (const TDatosTramoTrack* section = track.puntos[section_start].DatosTramo()) {
        if (section->Color != kNoColour) colour = section->Color;
        if (section->AnchoPx > 0) width = section->AnchoPx;
        if (section->AnchoM > 0) metres = section->AnchoM;
        // A line type of its own replaces the track's pattern, which is therefore dropped.
        if (section->TipoLinea >= 0) dashes = section->TipoLinea, pattern = nullptr;
    }
    if (request.color) colour = *request.color;
    colour = NightInk(dc, colour);
    if (request.grosor_metros >= 0) metres = request.grosor_metros;
    if (request.estilo >= 0) dashes = request.estilo, pattern = nullptr;
    // Set after the colour is final, since each source above brings a colour with an alpha of its
    // own.
    colour.SetAlpha(alpha);

    constexpr double kWidest = 4000;
    // The width in pixels before screen scaling, which is applied at the end. 50 m at 0.4 pixels
    // per metre and a screen scale of 2 make 10, and thus 20 on the screen.
    const double on_ground = std::min(metres * dc.Escala() / dc.screen_scale, kWidest);
    if (metres > 2 && on_ground > 2) width = std::max(width, int(on_ground));
    // A requested width also overrules the width on the ground; the extra is added to either. The
    // limit for 3D comes last, so it holds for the sum.
    width = (request.grosor > 0 ? request.grosor : width) + std::max(request.grosor_extra, 0);
    if (dc.modo == 2) width = std::min(width, kWidestIn3D);
    screen_width = TruncInt(width * dc.screen_scale);
}

TPenIG LineStyle::Pen() const {
    TPenIG pen;
    pen.Create(colour, screen_width, dashes, pattern);
    return pen;
}

// Needs at least one target: the first one gives the scale and takes the 3D view and the symbols.
LinePainter::LinePainter(TVolGPS& track, std::span<IDCcoord* const> targets, const ScreenTransform& view,
                         TDatosPintarTrack& request)
    : track_(track),
      targets_(targets),
      dc_(*targets[0]),
      view_(view),
      request_(request),
      boxes_(track.Boxes()),
      colours_(track),
      solid_(view.Solid() && dc_.InOpenGL()),
      coloured_(!request.color && colours_.Vary()),
      marker_mode_(Config->Tracks.Modo_Pintar_Puntos_Track) {
    // Writes into the caller's request. With a mode of 0 the caller's own choice of markers stays.
    if (marker_mode_ > 0) request.con_puntos = track.distancia_media * dc_.Escala() > kMarkerSpacing;
    if (solid_ && dc_.alt_server) track.BeginGroundOfModels();
    // A deadline of 0 means that none is set. The signed difference stays right when the tick
    // counter wraps around.
    if (solid_) ask_again_ = track.plazo_suelo_3d && int(GetTickCount() - track.plazo_suelo_3d) > 0;
}

// Fractions are kept, as a request may begin or end between two points: a start of 12.5 within 0
// to 40 gives 12.5 to 40. A negative end means none. The result may be empty, with the first above
// the second.
std::pair<double, double> LinePainter::Range(int first, int last) const {
    return {std::max<double>(first, request_.inicio),
            request_.fin >= 0 ? std::min<double>(last, request_.fin) : last};
}

Outline::Detail LinePainter::DetailFor(const LineStyle& style) const {
    Outline::Detail detail;
    const bool symbols = request_.con_puntos || Config->Tracks.DrawTrackArrows || !view_.Flat();
    // Symbols reach further than the line: a width of 3 gives a margin of 55 pixels instead of 5.
    detail.margin = symbols ? 5 * style.screen_width + 40 : style.screen_width + 2;
    detail.thinning = 5 * std::sqrt(std::max(track_.ancho, 1)) * (track_.estilo_linea ? 2 : 1);
    detail.skip_invalid = Config->Tracks.Ignore_Error_Points2 && !track_.puntos.all_fixes_count;
    if (solid_) detail.longest_line = kLongestOverHills;
    // Overrules the limit for hills above, so the order matters. Colours and markers go by
    // vertices.
    if (coloured_ || request_.con_puntos) detail.longest_line = 0;
    return detail;
}

bool LinePainter::Marked(int point) const {
    return marker_mode_ != kMarkersWhereClimbing || track_.Vario(point) > 0;
}

void LinePainter::Lines() {
    const auto [from, to] = Range(0, track_.NumeroPuntos() - 1);
    if (from > to) return;
    // Without sections the whole track takes one style and needs no search for their starts.
    if (!(boxes_.Root().flags & TrackBox::kSectionStart)) return Lines(0, 0, track_.NumeroPuntos() - 1);

    // The sections in sight. Each has the step that leads into it.
    const int end = track_.NumeroPuntos() - 1;
    // The last point painted so far. A section is painted to its end, beyond the box that led to
    // it, so later boxes must skip what is done.
    int painted = -1;
    const auto paint = [&](int first, int last) {
        for (first = std::max(first, painted + 1); first <= last; first = painted + 1) {
            // With sections from 0, 30 and 70 and a box of 40 to 50, the start is 30 and the next
            // one 70, so points 29 to 69 are painted. A box of 64 to 80 then goes on at 70.
            const int start =
                std::max(boxes_.Find(track_.puntos, TrackBox::kSectionStart, 0, first, true), 0);
            const int next = boxes_.Find(track_.puntos, TrackBox::kSectionStart, first + 1, end);
            painted = next < 0 ? end : next - 1;
            Lines(start, std::max(start - 1, 0), painted);
        }
    };
    boxes_.Walk(
        int(from), int(std::ceil(to)),
        [&](const TrackBox& box, int, int last) {
            // The wide margin lets in boxes whose line is out of sight but whose width isn't.
            return last > painted && !box.Empty() && view_.Look(box, kWidestSection).visible;
        },
        [&](const TrackBox&, int first, int last) { paint(first, last); });
}

void LinePainter::Lines(int section_start, int first, int last) {
    const LineStyle style(track_, section_start, dc_, request_);
    const auto [from, to] = Range(first, last);
    const Outline outline(track_.puntos, boxes_, view_, DetailFor(style), from, to);
    if (outline.vertices.empty()) return;
    track_.Cache().painted_vertices += std::ssize(outline.vertices);

    // The outline's places are projected once, and each flat target draws from the same result.
    Drawn drawn{outline, style, std::vector<vector2D>(outline.places.size()), {}};
    view_.Projection().Coords_a_Proyeccion(outline.places, drawn.projected, -1);
    if (coloured_) {
        // A vertex between points 12 and 13 takes the colour of 13, the point that its step leads
        // to.
        std::vector<int> points;
        points.reserve(outline.vertices.size());
        for (const Outline::Vertex& vertex : outline.vertices)
            points.push_back(vertex.index + (vertex.fraction > 0));
        drawn.colours = colours_.Of(points);
        for (TColorIG& colour : drawn.colours) colour.SetAlpha(style.alpha);
    }
    if (solid_) return DrawSolid(drawn);
    for (IDCcoord* target : targets_) DrawFlat(*target, drawn);
}

void LinePainter::EachInSight(int flags, int first, int last, const std::function<void(int)>& paint) const {
    boxes_.Walk(
        first, last,
        [&](const TrackBox& box, int, int) {
            // The flags tell that some point of the box has one of them, not which. `paint` is
            // called for every point of a box that passes, with the flag or without.
            return box.flags & flags && !box.Empty() && view_.Look(box, kPinReach).visible;
        },
        [&](const TrackBox&, int begin, int end) {
            for (int i = begin; i <= end; i++) paint(i);
        });
}

void LinePainter::Symbols(int first, int last) {
    const auto [from, to] = Range(first, last);
    const auto symbol = [&](int i, bool pointed) {
        solid_ ? SolidSymbol(i, pointed) : FlatSymbol(i, pointed);
    };
    // Later symbols cover earlier ones: icons first, then the selected points, then the pointed
    // one.
    if (request_.con_iconos || solid_) Pinta_Dibs_Contenedor(int(from), int(to));
    // A last selected point below the first selects just the first: 20 and -1 give 20 to 20.
    if (request_.sel_primero >= 0)
        EachInSight(TrackBox::kValidFix | TrackBox::kInvalidFix, std::max(request_.sel_primero, first),
                    std::min(std::max(request_.sel_ultimo, request_.sel_primero), last),
                    [&](int i) { symbol(i, false); });
    if (request_.punto_senyalado >= from && request_.punto_senyalado <= to)
        symbol(request_.punto_senyalado, true);
}
