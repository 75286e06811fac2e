// A waypoint file on the map and on paper.
#include "canvas/IDCcoord.h"
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "waypoints/TBalizas.h"
#include "waypoints/WaypointTexts.h"
#include "waypoints/WaypointTools.h"

namespace {

// In a miniature with more than 20 waypoints in sight, PaintDots is still left out: each one goes
// through Pinta2w with the last argument true.
constexpr size_t kMostInMiniature = 20;

struct Shown {
    TBaliza* waypoint;
    TPointIG at;
    int radius;  // pixels
};

// What may show in the window: its ground, and a margin for symbols and labels.
std::vector<TBaliza*> Candidates(const TBalizas& file, const IDCcoord& dc, double margin) {
    const TRectCoordf& seen = dc.visible_rect;
    // With no visible rectangle to go by, the whole world is asked for, and ShownAmong does the
    // sorting out by pixels.
    if (!seen.Lleno()) return file.WaypointsIn(-180, -90, 180, 90, false);
    const TRectIG window = dc.GetClientRectV();
    // Turns the margin from pixels into a share of the window's shorter side. With a margin of 50
    // in a window of 1000 by 500, the share is 0.1, so ground 2 degrees wide grows by 0.2 on
    // either side. The max keeps an empty window from dividing by zero.
    const double share = margin / std::max(1, std::min(window.Ancho(), window.Alto()));
    const double east = (seen.e - seen.w) * share, north = (seen.n - seen.s) * share;
    // Where e is smaller than w the width comes out negative; abs makes the margin still push both
    // edges outwards.
    return file.WaypointsIn(seen.w - std::abs(east), seen.s - north, seen.e + std::abs(east), seen.n + north,
                            false);
}

// Tests the square around the point, not a circle. The left and top edges belong to the area, the
// right and bottom ones don't.
inline bool Reaches(const TPointIG& at, double radius, const TRectIG& area) {
    if (at.x >= area.left && at.x < area.right && at.y >= area.top && at.y < area.bottom) return true;
    return at.x + radius >= area.left && at.x - radius < area.right && at.y + radius >= area.top &&
           at.y - radius < area.bottom;
}

std::vector<Shown> ShownAmong(const std::vector<TBaliza*>& candidates, const IDCcoord& dc,
                              const TRectIG& area, bool hideFound) {
    std::vector<Shown> shown;
    shown.reserve(candidates.size());
    for (TBaliza* waypoint : candidates) {
        TPointIG at;
        // A waypoint that can't be projected is passed over like a hidden one, so `at` is used
        // only after cvar has succeeded.
        if (!waypoint->bits.visible || !dc.cvar(PlaceShown(dc, *waypoint), at, dc.modo == View3D)) continue;
        // The scale is taken at the waypoint's own row, as it may differ from row to row. The
        // radius stays a double for the test of reach and is cut to whole pixels only when stored.
        const double scale = dc.EscalaPuntY(at.y), radius = scale * waypoint->CalculaRadioPintar();
        if (!Reaches(at, radius, area)) continue;
        if (waypoint->IsShown(scale, hideFound)) shown.push_back({waypoint, at, TruncInt(radius)});
    }
    return shown;
}

// The window grown on all sides, so that a symbol centred just outside still paints the part that
// reaches in.
TRectIG SymbolArea(const IDCcoord& dc) {
    TRectIG area = dc.GetClientRectV();
    area.Inflate(ReachIntoView(dc), ReachIntoView(dc));
    return area;
}

// Those that only reach in from the pages beside this one don't crowd it.
size_t CountInSight(const std::vector<Shown>& shown, const IDCcoord& dc) {
    // Unless the page is continued, those in the margin around the window count too.
    if (!dc.continued) return shown.size();
    const TRectIG page = dc.GetClientRectV();
    return size_t(
        std::ranges::count_if(shown, [&](const Shown& s) { return Reaches(s.at, s.radius, page); }));
}

// In painting order, unless they are only dots.
std::vector<Shown> ShownOf(const TBalizas& file, const IDCcoord& dc) {
    std::vector<Shown> shown =
        ShownAmong(Candidates(file, dc, ReachIntoView(dc)), dc, SymbolArea(dc), file.HidesFoundGeocaches());
    // Sorting looks up the place in the file for both sides of each comparison, which is too much
    // for a crowd; dots stay in the order WaypointsIn gave.
    if (CountInSight(shown, dc) <= kMostWithSymbols)
        std::ranges::sort(shown, {}, [&](const Shown& s) { return file.Busca(s.waypoint); });
    return shown;
}

// Those that are marked show more than a dot.
void PaintDots(const std::vector<Shown>& shown, IDCcoord& dc, TTElementoGPS_Sels* sels) {
    std::vector<IDC::TDot> dots;
    dots.reserve(shown.size());
    for (const auto& [waypoint, at, radius] : shown) {
        const int selection = sels ? sels->GetSelMask(waypoint, -1) : 0;
        if (!selection) {
            dots.push_back({at, waypoint->TextColour()});
            continue;
        }
        // The dots gathered so far go out before the marked waypoint, so that it covers them and
        // is covered by later ones. Without the clear they would be painted again with the next
        // batch.
        dc.SetPixels(dots);
        dots.clear();
        waypoint->Pinta2w(dc, at, radius, false, false, selection, true);
    }
    dc.SetPixels(dots);
}

// The zoom limit of the whole list is judged at this one row; IsShown then judges each waypoint at
// its own.
double ScaleAtBottom(const IDCcoord& dc) { return dc.EscalaPuntY(dc.GetClientRectV().bottom); }

}  // namespace

// What a long list shows where it has only room for dots. It is looked up once and then painted again and
// again while the map is pushed: the waypoints themselves lie scattered in memory, and projecting them takes
// time.
struct TBalizas::Dots {
    struct Dot {
        // Holds for any position of the map, since only world_to_screen changes while it is
        // pushed. The radius, colour and mark are copies from the moment of building and follow no
        // later change in the list.
        vector2D place;  // projected
        float radius;    // pixels
        TColorIG colour;
        TBaliza* marked;  // the waypoint, when it shows more than a dot
    };

    Dots(const TBalizas& file, const IDCcoord& dc, TTElementoGPS_Sels* sels);
    // The window's position is left out on purpose, as Paint applies the current matrix. The scale
    // must match exactly, because the radii and the choice of waypoints were worked out for it.
    bool Fit(const IDCcoord& dc) const { return projection == dc.hProyeccion() && scale == dc.Escala(); }
    bool Paint(IDCcoord& dc, TTElementoGPS_Sels* sels);  // false: there is room for symbols

    int projection;
    double scale;  // pixels per metre
    std::vector<Dot> dots;
    std::vector<IDC::TDot> seen;
    std::vector<std::pair<size_t, const Dot*>> marked;  // each before the dot of that number in `seen`
};

TBalizas::Dots::Dots(const TBalizas& file, const IDCcoord& dc, TTElementoGPS_Sels* sels)
    : projection(dc.hProyeccion()), scale(dc.Escala()) {
    const bool hideFound = file.HidesFoundGeocaches();
    dots.reserve(size_t(file.Numero()));
    // Takes in the whole world and not just the window, since the map can be pushed anywhere
    // before the dots are built again.
    for (TBaliza* waypoint : file.WaypointsIn(-180, -90, 180, 90, false)) {
        vector3D place;
        if (waypoint->IsShown(scale, hideFound) && dc.Coord_a_Proy(waypoint->Coord, place))
            dots.push_back({place.vec2D(), float(scale * waypoint->CalculaRadioPintar()),
                            waypoint->TextColour(),
                            sels && sels->GetSelMask(waypoint, -1) ? waypoint : nullptr});
    }
}

bool TBalizas::Dots::Paint(IDCcoord& dc, TTElementoGPS_Sels* sels) {
    const TRectIG area = SymbolArea(dc);
    const TMatriz3 toScreen = dc.world_to_screen;
    size_t count = 0;
    // The slot beyond the last dot keeps &seen[count] valid below even when every dot is in reach.
    seen.resize(dots.size() + 1);
    marked.clear();
    for (const Dot& dot : dots) {
        const TPointIG pixel(toScreen * dot.place);
        const bool reaches = Reaches(pixel, dot.radius, area);
        if (reaches && dot.marked) marked.emplace_back(count, &dot);
        // Each dot is written before it is known to count, and one that doesn't is overwritten by
        // the next. If the first and third of three plain dots reach the window, the third lands
        // in slot 1 and count ends at 2.
        seen[count] = {pixel, dot.colour};
        count += reaches && !dot.marked;
    }
    // Nothing has been painted up to here, so the caller can start afresh with symbols.
    if (count + marked.size() <= kMostWithSymbols) return false;
    size_t from = 0;
    for (const auto& [next, dot] : marked) {
        // Paints the run of dots that come before this marked one. With marked ones at 3 and 5,
        // the order is dots 0 to 2, the first marked, dots 3 and 4, the second marked, then the
        // rest.
        dc.SetPixels({&seen[from], &seen[next]});
        from = next;
        dot->marked->Pinta2w(dc, TPointIG(toScreen * dot->place), TruncInt(dot->radius), false, false,
                             sels ? sels->GetSelMask(dot->marked, -1) : 0, true);
    }
    dc.SetPixels({&seen[from], &seen[count]});
    return true;
}

bool TBalizas::VisibleNivZoom(double pixelsPerMetre) const {
    return WithinZoomLimit(ZoomLimit(), pixelsPerMetre);
}

void TBalizas::Pinta_(IDCcoord& dc, bool namedOnly, TTElementoGPS_Sels* sels) {
    if (!bits.visible || !Numero() || !VisibleNivZoom(ScaleAtBottom(dc))) return;
    const bool in3D = dc.modo == View3D;
    const bool pushed = dc.modo == kFlatView && !dc.miniature && !namedOnly && dc.IsPanning();
    // The kept dots live only as long as one push of the flat map at one scale; any other painting
    // drops them.
    if (!pushed || (dots_ && !dots_->Fit(dc))) dots_ = nullptr;
    if (dots_ && dots_->Paint(dc, sels)) {
        // unnamed_ can stay as it was, since Pick reads it only when labels were painted.
        paintedLabels_ = false;
        return;
    }
    std::vector<Shown> shown = ShownOf(*this, dc);
    const size_t inSight = CountInSight(shown, dc);
    // Both limits go by the number in sight: few waypoints get symbols and labels, more get
    // symbols alone, and beyond that come dots.
    const bool labels = !dc.miniature && inSight <= kMostWithLabels,
               dots = inSight > (dc.miniature ? kMostInMiniature : kMostWithSymbols);
    paintedLabels_ = labels;
    // Symbols and names are placed by pixel, so the 3D matrix is off until it is switched on again
    // below; a return in between would leave it off.
    if (in3D) dc.Desactiva_Matrix4x4_OpenGL();
    if (dots && !dc.miniature && !namedOnly) {
        PaintDots(shown, dc, sels);
        // Leaves the loop below nothing to do. PaintNames still runs, with an empty list, and so
        // renews unnamed_.
        shown.clear();
    }
    std::vector<NamedWaypoint> named;
    for (const auto& [waypoint, at, radius] : shown) {
        if (namedOnly && !waypoint->nombre.strlen() && !*waypoint->GetSubString(TBaliza::Symbol)) continue;
        const int selection = sels ? sels->GetSelMask(waypoint, -1) : 0;
        const bool onlyName = !waypoint->Modo.Shows(ShowSymbol);
        // A waypoint set to show only its name would leave no trace when labels are off, so it is
        // painted as in a crowd.
        waypoint->Pinta2w(dc, at, radius, false, false, selection, dots || (onlyName && !labels));
        if (labels) named.push_back({waypoint, at, selection});
    }
    unnamed_ = PaintNames(dc, named);
    if (in3D) dc.Activa_Matrix4x4_OpenGL(0, true);
    // Built at the first crowded painting of a push and used from the next one on. Where Paint
    // found room for symbols the dots are still there, so they aren't built twice.
    if (pushed && dots && !dots_) dots_ = std::make_shared<Dots>(*this, dc, sels);
}

// Only waypoints whose name begins with the digit 0 are painted.
void TBalizas::Pinta_MarkEnter(IDCcoord& dc) {
    for (TBaliza& waypoint : *this)
        if (waypoint.nombre.View().starts_with('0')) waypoint.Pinta(dc);
}

void TBalizas::Pinta_Drag(IDCcoord& dc, const TPointIG& to, int i, int mode) {
    constexpr int kMoving = 1;
    if (mode == kMoving && Existe(i)) (*this)[i].Pinta_Drag(dc, to, -1, mode);
}

// On entry `distance` is the farthest that still counts; on return it is that of the waypoint
// found, 0 when the pixel lies on its symbol or label. It is left alone when nothing is found.
TBaliza* TBalizas::Pick(IDCcoord& dc, const TPointIG& pixel, int& distance) {
    if (!bits.visible || !Numero()) return nullptr;
    // Labels stretch far from their waypoint, so the search is wider when the last painting had
    // them.
    const int reach = std::max(std::min(distance, kLabelReach),
                               int((paintedLabels_ ? kLabelReach : kSymbolReach) * dc.screen_scale));
    const TRectIG area(pixel.x - reach, pixel.y - reach, pixel.x + reach, pixel.y + reach);
    TRectCoord ground;
    std::vector<TBaliza*> candidates;
    if (dc.modo != View3D && dc.cvar_inv(area, ground) && ground.filled) {
        TRectCoordf degrees;
        degrees.Importa_RectCoord(ground);
        candidates = WaypointsIn(degrees.w, degrees.s, degrees.e, degrees.n);
    } else {
        // The walk below takes the end of the list as the top of the picture, so the order must be
        // that of the list.
        PutInListOrder(candidates = Candidates(*this, dc, 0));
    }
    const std::vector<Shown> near = ShownAmong(candidates, dc, area, HidesFoundGeocaches());
    TBaliza* best = nullptr;
    // Backwards, because what is painted last lies on top and should be picked first.
    for (const Shown& s : std::views::reverse(near)) {
        TPointIG test = pixel;
        const bool named = paintedLabels_ && !std::ranges::count(unnamed_, s.waypoint);
        // With a pixel to test, Pinta2w answers whether its symbol or label covers it. In a crowd
        // there are only dots, so distance alone decides.
        const bool over = near.size() <= kMostWithSymbols &&
                          s.waypoint->Pinta2w(dc, s.at, 0, named, named, 0, false, &test);
        // Steps across plus steps down: 3 to the right and 4 below makes 7.
        const int away =
            over ? 0 : TruncInt(std::abs(double(s.at.x) - pixel.x) + std::abs(double(s.at.y) - pixel.y));
        // The first may lie exactly at the limit; later ones must be strictly nearer, so the upper
        // one wins a tie.
        if (best ? away >= distance : away > distance) continue;
        best = s.waypoint;
        distance = away;
        if (over) break;
    }
    return best;
}

// Prints one page and returns true while waypoints remain. The caller keeps `next` from page to
// page; 0 also brings the title and the column heads.
bool TBalizas::Imprime_Lista(IDC& dc, const TRectIG& page, int& next) {
    constexpr double kLeading = 1.1, kColumnGap = 1.2;
    // Columns are measured with sample texts in the current font, so they follow its size.
    const TSizeIG name = dc.GetTextExtent("wwwwwwwwwww");
    const int row = std::max(1, int(name.cy * kLeading)), second = int(name.cx * kColumnGap);
    const int third = second + int(dc.GetTextExtent("31T x=432100 y=4654321 XX").cx * kColumnGap);
    int y = page.top + row;
    if (!next) {
        dc.TextOut(page.left, y, nombre.nom_fitx_ext());
        dc.TextOut(page.left, y += 2 * row,
                   DString(WT_Datum.c_str()) << ": " << Datums->Indica_Datum_Usado_Display());
        y += 2 * row;
        for (const auto& [field, x] : {std::pair{CAMPO_WaypointName, 0},
                                       {CAMPO_WaypointCoordinates, second},
                                       {CAMPO_WaypointDescription, third}}) {
            DString title;
            Nombre_Campo(field, title);
            dc.TextOut(page.left + x, y, title);
        }
        y += 2 * row;
    }
    // The first row is printed even if it doesn't fit; otherwise a very low page would never move
    // `next` on.
    for (bool first = true; next < Numero() && (first || y + row < page.bottom); y += row, first = false)
        (*this)[next++].Imprime_Datos(dc, {page.left, y}, second, third);
    return next < Numero();
}
