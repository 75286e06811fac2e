// A route on the map, and the rubber bands of its editing.
#include "base/Platform.h"
#include "canvas/GroundLine.h"
#include "canvas/IDCcoord.h"
#include "canvas/NightInk.h"
#include "canvas/PlainGround.h"
#include "canvas/TAltServer.h"
#include "drawing/MapNames.h"
#include "geo/projections/DateLine.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Draws a route in layers: Pinta_ makes a RoutePainter for one painting, which draws the legs,
// then the waypoints with their turn arrows, symbols and names over them, and last the contest
// triangle if it is wanted. Two results stay with the route: the last leg in sight of a planned
// way, and the waypoints whose names were moved or left out, which a marked painting reads. The
// editing methods draw lines from the neighbouring waypoints to the pointer. ApoyaSuelo fetches
// ground heights for the points and tries again later while some are missing.
constexpr int kSelectedExtraWidth = 2;
constexpr double kShortestLegPixels = 5;                                 // shorter ones are drawn together
constexpr double kScaleOfVisibleLegs = 0.025, kScaleOfTurnArrows = 0.2;  // pixels a metre
constexpr double kFaiHidesLegsFrom = 2;                                  // metres
constexpr size_t kMostWithLabels = 100, kMostWithSymbols = 5000;
constexpr float kArrowLiftMetres = 2;
constexpr double kLeastReach = 0.125;  // of the view's height

// Turns of a planned way have arrows, and signs that only its list shows; where one wants to stop is a pin.
bool IsChosenStop(const TBaliza& waypoint) {
    const std::string_view symbol = waypoint.GetSubString(TBaliza::Symbol);
    return !symbol.empty() && symbol.find("navigation") == symbol.npos;
}

// One painting of a route.
class RoutePainter {
public:
    RoutePainter(TRuta& route, IDCcoord& dc, TTElementoGPS_Sels* sels)
        : route_(route),
          dc_(dc),
          sels_(sels),
          window_(dc.GetClientRectV()),
          extra_(sels && sels->GetSelMask(&route, -1) ? kSelectedExtraWidth : 0),
          width_(int((route.width + extra_) * dc.screen_scale)) {}

    void Legs(int first, int last) {
        // In FAI mode the straight legs vanish once at least 2 metres remain after the radii are
        // taken off; paths are still drawn.
        const bool straightOnes =
            route_.faiMode == TRuta::NoFai || route_.Distancia_Triangilo_Fai_Restando() < kFaiHidesLegsFrom;
        const double shortest = kShortestLegPixels / std::max(dc_.Escala(), 1e-12);
        if (route_.roadPath) route_.roadPath->lastVisibleLeg = -1;
        for (int from = first, to; from < last; from = to) {
            // Legs are joined while they stay under 5 pixels together. At 0.05 pixels a metre that
            // is 100 metres: waypoints at 0, 40, 80 and 150 give one line from 0 to 80 and one
            // from there to 150. A joined piece ignores the polylines within it.
            for (to = from + 1; to < last && route_.Distancia_entre_wpt(from, to + 1) < shortest;) to++;
            if (to == from + 1 && route_[from].Polilinea)
                Path(*route_[from].Polilinea);
            else if (straightOnes)
                Straight(from, to);
        }
        NameStreetsAgain();
    }

    void Waypoints(int first, int last, bool symbols) {
        const bool turnArrows = route_.roadPath && Config->TiempoReal.DrawOnRoadRouteArrows;
        std::vector<std::pair<int, TPointIG>> shown;
        for (int i = first; i <= last; i++) {
            const TBaliza& w = route_[i];
            TPointIG at;
            // The call to cvar fills `at`, so it has to come before Punto_Visible. NearWindow goes
            // ahead of both and spares far waypoints the projection.
            if ((w.nombre.strlen() || *w.GetSubString(TBaliza::Symbol)) && NearWindow(w.Coord) &&
                dc_.cvar(OnTheMap(w.Coord, w), at, dc_.modo == View3D) &&
                dc_.Punto_Visible(at, float(ReachIntoView(dc_))))
                shown.emplace_back(i, at);
        }
        size_t inSight = shown.size();
        if (dc_.continued)  // those on the pages beside this one don't crowd it
            inSight = size_t(std::ranges::count_if(shown, [&](const auto& s) { return InWindow(s.second); }));
        const bool labels = inSight <= kMostWithLabels, dots = inSight > kMostWithSymbols;
        const bool marked = extra_ > 0;
        std::vector<NamedWaypoint> named;
        for (const auto& [i, at] : shown) {
            TBaliza& w = route_[i];
            // This stands ahead of the test below because a turn whose sign is hidden still gets
            // its arrow.
            if (turnArrows) TurnArrow(i);
            const bool isHidden = !symbols || (route_.roadPath && !IsChosenStop(w));
            if (isHidden && i != route_.Numero() - 1) continue;
            w.Pinta2w(dc_, at, TruncInt(dc_.Escala() * w.CalculaRadioPintar()), false, false, Selection(i),
                      dots);
            // A mark is painted over the route: a name that stands elsewhere would show twice.
            if (labels && !(marked && std::ranges::count(route_.movedNames, &w)))
                named.push_back({&w, at, Selection(i)});
        }
        std::vector<const TBaliza*> moved = PaintNames(dc_, named);
        // Without labels every waypoint shown counts as moved, so a marked painting of fewer of
        // them doesn't add names that the route itself left out. The marked painting only reads
        // the list and must not replace it.
        if (!labels)
            for (const auto& [i, at] : shown) moved.push_back(&route_[i]);
        if (!marked) route_.movedNames = std::move(moved);
    }

    // The corners are the inner waypoints; the outer two are start and finish.
    void ContestTriangle() {
        constexpr TColorIG kGreen = 0x00AA00;
        const int last = route_.Numero() - 1;
        dc_.SetPen(kGreen, width_ + 2);
        // The inner waypoints form a ring: of five, 1 to 2, 2 to 3 and 3 back to 1 are green, and
        // the red line joins 0 and 4.
        for (int i = 1; i < last; i++)
            ForEachPart(i, i + 1 < last ? i + 1 : 1, [&](const Part& part) { PaintArrow(part); });
        dc_.SetPen(TColoresIG::LtRed, width_ + 1);
        ForEachPart(0, last, [&](const Part& part) { dc_.Line(part.a, part.b); });
    }

private:
    // A waypoint, or where the line to it crosses the 180th meridian.
    TPuntoCoord OnTheMap(const TPuntoCoord& p, const TBaliza& w) const {
        TPuntoCoord shown = p == w.Coord ? PlaceShown(dc_, w) : ShownOverGround(dc_, p, true);
        if (!TAttrLines::IsAltitude(shown.alt)) shown.alt = 0;
        return shown;
    }
    bool NearWindow(const TPuntoCoord& p) const {
        const TRectCoordf& seen = dc_.visible_rect;
        // The margin is a share of the view's height, and at least an eighth of it. Reaching 40
        // pixels into a window 800 high gives 0.1, so 0.125 counts; 80 pixels give 0.2.
        const double reach = 2.0 * ReachIntoView(dc_) / std::max(window_.Alto(), 1);  // meridians converge
        return !seen.Lleno() || seen.Punto_Interior(p, (seen.n - seen.s) * std::max(reach, kLeastReach));
    }
    bool InWindow(const TPointIG& p) const {
        return p.x >= window_.left && p.x < window_.right && p.y >= window_.top && p.y < window_.bottom;
    }
    int Selection(int i) const {
        return sels_ ? sels_->GetSelMask(&route_[i], -1) |
                           (sels_->indice_sub == i ? sels_->GetSelMask(&route_, i) : 0)
                     : 0;
    }

    // A straight line between two waypoints, or what it is on one side of the 180th meridian.
    struct Part {
        TPuntoCoord from, to;
        TPointIG a, b;
        bool arrives;  // at the second waypoint
    };

    // Of those in sight.
    template <class Paint>
    void ForEachPart(int from, int to, Paint paint) const {
        const TPuntoCoord& end = route_[to].Coord;
        ForEachSideOfDateLine(route_[from].Coord, end, [&](const TPuntoCoord& p, const TPuntoCoord& q) {
            // Only the part that ends at the second waypoint arrives, so a leg cut at the 180th
            // meridian gets a single arrowhead.
            Part part{OnTheMap(p, route_[from]), OnTheMap(q, route_[to]), {}, {}, q == end};
            vector3D u, v;
            if ((!dc_.visible_rect.Lleno() || dc_.visible_rect.Linea_Contacto(p, q)) &&
                dc_.cvarw(part.from, u) && dc_.cvarw(part.to, v) && dc_.ClipLineW(u, v, part.a, part.b))
                paint(part);
        });
    }

    void PaintArrow(const Part& part) {
        part.arrives ? route_.Pinta_Flecha(dc_, part.a, part.b) : dc_.Line(part.a, part.b);
    }

    // Over the hills of the 3D view.
    void OnTheGround(const Part& part) {
        std::vector<vector3D> leg(2);
        if (!dc_.Coord_a_Proy(part.from, leg[0]) || !dc_.Coord_a_Proy(part.to, leg[1])) return;
        // Follow may add points along the leg, so the loop asks for the size afterwards and clips
        // each piece by itself.
        GroundLine(dc_).Follow(leg);
        for (size_t i = 1; i < leg.size(); i++) {
            vector3D u, v;
            TPointIG a, b;
            if (dc_.cvarw_matrix(leg[i - 1], u) && dc_.cvarw_matrix(leg[i], v) && dc_.ClipLineW(u, v, a, b))
                dc_.Line(a, b);
        }
    }

    void Straight(int from, int to) {
        ForEachPart(from, to, [&](const Part& part) {
            dc_.SetPen(NightInk(dc_, route_.color), width_);
            // Arrows belong to single legs on the flat map of a route without a planned way;
            // joined legs and the 3D view get plain lines.
            if (!route_.roadPath && dc_.modo != View3D && to == from + 1) return PaintArrow(part);
            dc_.modo == View3D ? OnTheGround(part) : dc_.Line(part.a, part.b);
            // Legs come in ascending order, so the last one with an end in the window is what
            // remains in lastVisibleLeg.
            if (route_.roadPath && (InWindow(part.a) || InWindow(part.b)) &&
                dc_.Escala() > kScaleOfVisibleLegs)
                route_.roadPath->lastVisibleLeg = to + 1;
        });
    }

    void Line(TPolilineaCoords& line, TColorIG colour, int pixels, float metres, int mode, float lift = 0) {
        if (dc_.modo == View3D && dc_.alt_server) line.ShowOnGround(*dc_.alt_server, true, lift);
        // The line's own attributes are set aside, a copy of them takes the route's colour and
        // widths, and the originals go back after Pinta, as does the name. Without that last step
        // the line would keep the route's look and stay nameless.
        std::unique_ptr<TAttrLines> own = std::exchange(line.attr_lines, std::make_unique<TAttrLines>());
        TAttrLines& style = *line.attr_lines;
        if (own) style = *own;
        style.color = colour;
        style.ancho_pix = pixels;
        style.ancho_metros = metres;
        // Where the map names its streets, a second name beside theirs would make both unreadable.
        const bool named = MapNames::LinesAreNamed(dc_);
        const TStringNomFitx name = named ? std::exchange(line.nombre, {}) : TStringNomFitx();
        line.Pinta(dc_, mode, -1, -1, nullptr, false);
        if (named) line.nombre = name;
        line.attr_lines = std::move(own);
    }

    void Path(TPolilineaCoords& path) {
        const TRectCoordf& seen = dc_.visible_rect;
        const bool acrossDateLine = seen.w < -180 || seen.e > 180;
        // Across the 180th meridian the view's longitudes go beyond 180, where the path's
        // rectangle may seem to miss them, so the path is painted without the test.
        if (seen.Lleno() && !acrossDateLine && !path.rect.Rect_Contacto(TRectCoordi(seen))) return;
        Line(path, NightInk(dc_, route_.color), route_.width + extra_, route_.widthMetres, PAINT_Normal);
        if (!MapNames::LinesAreNamed(dc_) || dc_.modo == View3D) return;
        MapNames::Path& pixels = named_.emplace_back();
        for (const TPuntoCoord& vertex : path.Vertices())
            if (TPointIG at; dc_.cvar(vertex, at)) pixels.push_back(at);
    }

    // Where the line covers their letters.
    void NameStreetsAgain() {
        constexpr double kHalfLetter = 4;  // lower case
        const double width = std::max(double(width_), route_.widthMetres * dc_.Escala());
        MapNames::WriteOn(dc_, named_, width / 2 + kHalfLetter * dc_.screen_scale,
                          NightInk(dc_, route_.color));
    }

    void TurnArrow(int i) {
        constexpr TColorIG kOutline = 0x0E1B27, kInside = 0x24B4A1;
        constexpr float kInsideShare = 0.7f;
        if (!route_.roadPath->Existe(i)) return;
        TPuntRutaOnRoad& entry = (*route_.roadPath)[i];
        if (!entry.geometry || dc_.EscalaPunt(PlaceShown(dc_, route_[i])) <= kScaleOfTurnArrows) return;
        // The wide dark shape must come first: the inner one covers only 0.7 of its width on the
        // ground, which leaves a rim.
        Line(*entry.geometry, kOutline, route_.width, route_.widthMetres, PAINT_Normal, kArrowLiftMetres);
        Line(*entry.geometry, kInside, route_.width / 2, route_.widthMetres * kInsideShare,
             entry.arrows ? PAINT_Arrow : PAINT_Normal, kArrowLiftMetres);
    }

    TRuta& route_;
    IDCcoord& dc_;
    TTElementoGPS_Sels* sels_;
    TRectIG window_;
    // The value of width_ is worked out from extra_, so extra_ must stay declared before it:
    // members are initialised in the order of their declaration.
    int extra_, width_;
    std::vector<MapNames::Path> named_;  // on the screen, over a map that names its streets
};

void BandTo(const TRuta& route, IDCcoord& dc, int i, const TPointIG& to) {
    // A missing waypoint, or one that can't be projected, draws nothing, so callers may pass index
    // - 1 and index + 1 at the ends of the route.
    if (TPointIG from; route.Existe(i) && dc.cvar(PlaceShown(dc, route[i]), from)) dc.Line(from, to);
}

}  // namespace

void TRuta::Pinta_(IDCcoord& dc, TTElementoGPS_Sels* sels, int first, int last, bool symbols) {
    constexpr int kLeastForTriangle = 4;
    if (!bits.visible || !Numero()) return;
    first = std::max(first, 0);
    // A last waypoint outside the route, such as -1, means up to the end.
    if (!Existe(last)) last = Numero() - 1;
    const bool in3D = dc.modo == View3D;
    // The early return stands above this, so a matrix switched off here is switched on again at
    // the end.
    if (in3D) dc.Desactiva_Matrix4x4_OpenGL();
    RoutePainter painter(*this, dc, sels);
    painter.Legs(first, last);
    painter.Waypoints(first, last, symbols);
    if (contestTriangle && Numero() >= kLeastForTriangle) painter.ContestTriangle();
    if (in3D) dc.Activa_Matrix4x4_OpenGL(0, true);
}

void TRuta::Pinta_Flecha(IDC& dc, const TPointIG& a, const TPointIG& b) const {
    constexpr int kLongHead = 20, kShortHead = 10;
    // Both sides are added up instead of taking the straight distance: 12 across and 5 down make
    // 17, under 20, so the short head of 10 is used at a scale of 1.
    const double length = std::abs(double(a.x) - b.x) + std::abs(double(a.y) - b.y);
    const int head = int((length < kLongHead * dc.screen_scale ? kShortHead : kLongHead) * dc.screen_scale);
    dc.Flecha(a, b, head, head / 2, false);
}

void TRuta::Pinta_Linea_Over1(IDCcoord& dc, int index, const TPointIG& pointer, const TBaliza* target,
                              bool show, bool moving) {
    constexpr double kLeastMove = 20;
    // When nothing is being moved, index 0 of a longer route turns into -1: the band from -1 draws
    // nothing and index + 1 is the first waypoint, so a single band leads there.
    if (!Existe(index) || (!index && Numero() > 1 && !moving)) index = -1;
    // The old band has to go even when no new one follows, so this comes before the returns.
    dc.Borra_Over1();
    if (!show && !moving) return;
    TPointIG at = pointer;
    if (moving && index >= 0 && dc.cvar(PlaceShown(dc, (*this)[index]), at) &&
        std::hypot(at.x - pointer.x, at.y - pointer.y) < kLeastMove)
        return;
    if (!target || !dc.cvar(PlaceShown(dc, *target), at)) at = pointer;
    dc.Init_Over1();
    dc.SetPen(RubberBandColour());
    BandTo(*this, dc, moving ? index - 1 : index, at);
    BandTo(*this, dc, index + 1, at);
    for (int reach = 4; target && reach <= 5; reach++)
        dc.Rectangle_Vacio({at.x - reach, at.y - reach, at.x + reach, at.y + reach});
    dc.Fin_Over1();
}

void TRuta::Pinta_Cursor(IDCcoord& dc, int index, TAlternativasRuta*) {
    constexpr int kLegWidth = 3, kDotted = 2;
    TPointIG at;
    if (!Existe(index) || !dc.cvar(PlaceShown(dc, (*this)[index]), at)) return;
    dc.SetPen(TColoresIG::LtRed);
    for (const int radius : {3, 6, 9}) dc.Circle(at, radius * dc.screen_scale);
    if (!index || (*this)[index].Polilinea) return;
    const TColorIG ink = NightInk(dc, color);
    // The thick line has to come before the dotted one, which is drawn over it.
    dc.SetPen(ink, kLegWidth);
    BandTo(*this, dc, index + 1, at);
    dc.SetBrush(TColoresIG::White);
    dc.SetPen(ink, 1, kDotted);
    BandTo(*this, dc, index + 1, at);
}

void TRuta::Pinta_Drag(IDCcoord& dc, const TPointIG& pointer, int index, int mode) {
    constexpr int kMoving = 1;
    if (!Existe(index)) return;
    dc.SetPen(RubberBandColour());
    // Moving ties the pointer to both neighbours of the waypoint; otherwise it is tied to the
    // waypoint and the next one, as a new point between them would be.
    BandTo(*this, dc, mode == kMoving && Numero() > 1 ? index - 1 : index, pointer);
    BandTo(*this, dc, index + 1, pointer);
}

void TRuta::ApoyaSuelo(TAltServer& heights, int*) {
    // The value of groundDue is 0 when nothing is wanted, 1 after a change, which the tick count
    // has already reached, or the time of the next try. RestartTimer is asked last, so that a
    // successful start is matched by the StopTimer at the end.
    if (!groundDue || GetTickCountAdv() < groundDue || !heights.FillAltsHayDems() || !heights.RestartTimer())
        return;
    int missing = 0;
    const auto lay = [&](TPuntoCoord& point, float lift) {
        int pending = 0;
        if (heights.FillAltsCoord(point, pending)) point.alt += lift;
        missing = std::max(missing, pending);
    };
    const auto layLine = [&](TPolilineaCoords* line, float lift) {
        for (TPuntoCoord& vertex : line ? line->Vertices() : std::span<TPuntoCoord>()) lay(vertex, lift);
    };
    for (int i = 0; i < Numero(); i++) {
        lay((*this)[i].Coord, 0);
        layLine((*this)[i].Polilinea.get(), 0);
        if (roadPath && roadPath->Existe(i)) layLine((*roadPath)[i].geometry.get(), kArrowLiftMetres);
    }
    // Heights still missing are asked for again after the pause; 0 ends the work until the next
    // change.
    groundDue = missing ? GetTickCountAdv() + kGroundRetryMs : 0;
    heights.StopTimer();
}
