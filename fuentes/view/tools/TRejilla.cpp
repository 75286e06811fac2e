/*
 * Draws coordinate grids as polylines through sampled points, since a line that is straight in one
 * projection is often curved in another. Each grid works out which coordinates the window shows,
 * chooses a step, and walks the multiples of it. Every numbered line goes through GridLine, which
 * projects its points, paints them and hands the same pixels with a text to the tag manager.
 * Labels are painted after the lines they belong to, so that they lie on top. The kilometric grid
 * goes zone by zone, or uses the configured projection when the coordinate system is another one.
 */
#include "view/tools/TRejilla.h"

#include "canvas/TGestorTags.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/plane/TPoliLinea2D.h"
#include "geo/positions/Distances.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"

namespace {

constexpr double kPole = 89.9999;  // many projections don't have the pole itself
constexpr int kMostLines = 1000;   // of one direction: beyond that they would only be a grey area

// A line through places on earth. Those that the view can't show are left out.
class GridLine {
public:
    GridLine(IDCcoord& dc, int datum) : dc_(dc), datum_(datum) {}

    void Add(TPuntoCoord p) {
        // The canvas is given places in the internal datum, so those counted in another are
        // converted first.
        if (datum_ != -1) p.Convierte_Datum(datum_, -1);
        vector2D pixel;
        // floor(x + 0.5) also rounds properly left of or above the window: -3.7 gives -4, where
        // cutting off the decimals of -3.2 would give -3.
        if (dc_.cvar(p, pixel))
            points_.emplace_back(TruncInt(std::floor(pixel.x + 0.5)), TruncInt(std::floor(pixel.y + 0.5)));
    }
    void AddUtm(const vector2D& p, const TZona& zone) {
        TPuntoGrados g;
        DString error;
        if (UTM_a_Grados(TPuntoUTM(p.x, p.y, zone), g, datum_, datum_, error)) Add(TPuntoCoord(g));
    }
    void Paint(TGestorTags& tags, const char* text) const {
        Paint();
        tags.Anyade(points_.data(), int(points_.size()), text);
    }
    void Paint() const { dc_.Polyline(points_.data(), int(points_.size())); }

private:
    IDCcoord& dc_;
    int datum_;
    std::vector<TPointIG> points_;
};

// Calls f(line) for the grid lines from one before `from` up to `to`; not when there are too many.
template <class F>
void ForEachLine(double from, double to, double step, F f) {
    // From 1250 to 3100 with a step of 1000, first is 0 and count 3, so f gets 0, 1000, 2000 and
    // 3000. The small addition keeps a line that falls exactly on `to` from being lost to
    // rounding.
    const double first = std::trunc(from / step) - 1, count = std::floor(to / step + 1e-6) - first;
    // Negated so that a count that is not a number also returns.
    if (!(count < kMostLines)) return;
    for (int i = 0; i <= count; i++) f((first + i) * step);
}

// Calls f(t) from one end to the other.
template <class F>
void ForEachSample(double from, double to, int pieces, F f) {
    for (int i = 0; i <= pieces; i++) f(from + (to - from) * i / pieces);
}

// The first of them that leaves room between its lines, and for their labels round a large view.
double StepInSight(std::span<const double> steps, double pixelsOfOne, IDCcoord& dc, bool labelled) {
    constexpr double kRoom = 100;  // pixels of a common screen
    const TRectIG view = dc.GetClientRectV();
    const double room = std::max(kRoom * dc.screen_scale, labelled ? TGestorTags::LeastRoom(view) : 0);
    // The steps must be in ascending order. At 0.03 pixels per metre and a room of 100, 2000 m
    // gives 60 pixels and 5000 m gives 150, so 5000 is taken. When none is wide enough the last
    // one serves.
    const auto found = std::ranges::find_if(steps, [=](double step) { return step * pixelsOfOne >= room; });
    return found == steps.end() ? steps.back() : *found;
}

double MetresBetweenLines(IDCcoord& dc) {
    constexpr double kSteps[] = {100, 200, 500, 1000, 2000, 5000, 10000, 20000, 50000, 100000};
    // The setting is in kilometres; zero or less leaves the choice to the scale.
    const double kilometres = Config->Mapa.Escala_Rejilla_UTM;
    return kilometres > 0 ? kilometres * 1000
                          : StepInSight(kSteps, dc.Escala(), dc, Config->Mapa.Pinta_Labels_Rejilla_Proy);
}

double DegreesBetweenLines(IDCcoord& dc) {
    constexpr double kMinute = 1 / 60., kMetresOfDegree = 111000, kClosest = 20;  // pixels: else a grey area
    constexpr double kSteps[] = {kMinute, 2 * kMinute, 5 * kMinute, 10 * kMinute, 30 * kMinute, 1, 2, 5,
                                 10,      15,          30};
    const double pixels = kMetresOfDegree * dc.Escala();
    double step = Config->Mapa.Escala_Rejilla_Grados;
    if (step <= 0) return StepInSight(kSteps, pixels, dc, Config->Mapa.Pinta_Labels_Rejilla_Grad);
    // Widens a step from the settings until its lines are 20 pixels apart, or up to 30 degrees.
    // With 3 pixels to a degree, a step of 1 becomes 2, then 5, then 10, and stays there with 30
    // pixels. One pass is enough because the list ascends.
    for (const double wider : {2, 5, 10, 15, 30})
        if (step < wider && step * pixels < kClosest) step = wider;
    return step;
}

DString NumberText(double v) { return DString(std::to_string(TruncInt64(v)).c_str()); }

// 41°N on whole degrees, else the minutes: 30'.
DString Label(double value, bool latitude) {
    const double v = std::fabs(value), whole = std::floor(v + 0.5);
    DString text;
    if (std::fabs(v - whole) >= 0.01) {
        // 41.5 gives 2490 minutes and so 30'. The 0.01 keeps a product just below a whole minute
        // from showing the one before.
        text << TruncInt(std::floor(v * 60 + 0.01)) % 60 << "'";
        return text;
    }
    text << int(whole) << PtrIdiomaDef->DudazUZI[97];  // "°"
    // The equator and the zero meridian get no letter.
    if (whole > 0) text << (latitude ? (value > 0 ? "N" : "S") : (value > 0 ? "E" : "W"));
    return text;
}

// What the window shows, in degrees.
TRectIGd DegreesInView(IDCcoord& dc) {
    const TRectIG client = dc.GetClientRectV();
    TRectIG r = client;
    r.Inflate(10, 10);
    const TRectIGd world(-180, 180, 90, -90);
    // Inside out at first, so that the first place included sets all four sides.
    TRectIGd seen(180, -180, -90, 90);
    const auto include = [&](double lon, double lat) {
        lon = std::clamp(lon, -180.0, 180.0);
        lat = std::clamp(lat, -90.0, 90.0);
        seen = {std::min(seen.left, lon), std::max(seen.right, lon), std::max(seen.top, lat),
                std::min(seen.bottom, lat)};
    };
    const int xs[] = {r.left, r.Centro().x, r.right}, ys[] = {r.top, r.Centro().y, r.bottom};
    for (int x : xs) {
        for (int y : ys) {
            TPuntoCoord p;
            if (!dc.cvar_inv(TPointIG(x, y), p)) return world;  // the edge of the world is in sight
            include(p.Lon(), p.Lat());
        }
    }
    // All meridians meet at a pole, so with one in the window the nine places don't tell the range
    // of longitudes: it becomes the full circle, and the latitudes reach up to the pole.
    for (double lat : {kPole, -kPole}) {
        TPointIG pole;
        if (dc.cvar(TPuntoGrados(0, lat), pole) && client.Touches(TRectIG(pole, pole)))
            include(-180, lat < 0 ? -90 : 90), include(180, lat);
    }
    return seen;
}

}  // namespace

void TRejilla::Pinta(IDCcoord& dc, int datum) {
    const auto& map = Config->Mapa;
    if (map.Pinta_Rejilla_UTM) Pinta_Rejilla_UTM(dc, datum);
    if (map.Pinta_Rejilla_Grados) Pinta_Rejilla_Grados(dc, datum);
}

// ---- Kilometric lines ----

void TRejilla::Pinta_Rejilla_UTM(IDCcoord& dc, int datum) {
    const TRectIG client = dc.GetClientRectV();
    TRectCoord area;
    TPuntoGrados corners[4];
    int n = 0;
    for (int x : {client.left, client.right}) {
        for (int y : {client.bottom, client.top}) {
            TPuntoCoord p;
            // All four corners must be places on earth, as each zone's extent is later computed
            // from them; otherwise there is no grid.
            if (!dc.cvar_inv(TPointIG(x, y), p) || !p.A_Grados(corners[n++])) return;
            area.Incrementa(p);
        }
    }
    if (Distancia(area.ExtremoSW(), area.ExtremoNE()) > 700000) return;
    if (MetresBetweenLines(dc) * dc.Escala() < 20) return;
    const int system = Config->Coordenadas.Sistema;
    if (system != PROY_UTM && system != PROY_MGRS && system != PROY_LatLon)
        return Pinta_Rejilla_Grid(dc, area, datum);

    TPuntoUTM sw, ne;
    if (!area.SW.A_UTM(sw) || !area.NE.A_UTM(ne)) return;
    const int first = sw.zona.numero, last = ne.zona.numero;
    for (int number = first; number <= last; number++) {
        // What the window shows, seen from this zone: a turned rectangle.
        const TZona zone(number, 'T');
        TRectIGd seen;
        for (int i = 0; i < 4; i++) {
            TPuntoUTM p;
            DString error;
            // Each corner is counted in this zone even if it lies in a neighbouring one, so that
            // the four are comparable.
            if (!Grados_a_UTM(corners[i], p, -1, datum, error, &zone)) return;
            // Starts at the first corner, lest the rectangle take in an origin that isn't in view.
            if (i == 0) seen = {p, p};
            seen.Crece_Incluyendo(p.x, p.y);
        }
        Pinta_Malla_Uso(dc, number, seen.bottom, seen.top, seen.left, seen.right, datum);
    }
}

void TRejilla::Pinta_Malla_Uso(IDCcoord& dc, int number, double north1, double north2, double east1,
                               double east2, int datum) {
    const TZona zone(number, 'T');  // northings south of the equator are negative
    const double step = MetresBetweenLines(dc);
    dc.SetPen(Config->Colores.Color_Malla_UTM.GetValor());

    // Both borders run from north to south in the zone's own coordinates. They are painted as
    // lines, and also serve to cut the grid off where the next zone begins.
    TPoliLinea2D west, east;
    for (auto [border, lon] : {std::pair(&west, zone.MeridianoW()), std::pair(&east, zone.MerifianoE())}) {
        GridLine line(dc, datum);
        for (int lat = 84; lat >= -80; lat--) {
            const TPuntoGrados g(lon, lat);
            TPuntoUTM utm;
            DString error;
            if (!Grados_a_UTM(g, utm, datum, datum, error, &zone)) return;
            border->Anyade(utm);
            line.Add(TPuntoCoord(g));
        }
        line.Paint();
    }
    if (TruncInt((east2 - east1) / step) > 50) return;

    TGestorTags tags(dc.GetClientRectV(), "4524000", dc);
    // These widen to the stretch that the northing lines really cover within the zone, and then
    // bound the eastings. So the northings must be drawn first.
    double least = std::max(east1, 500000.0), most = std::min(east2, 500000.0);
    bool whole = true;
    ForEachLine(north1, north2 + step, step, [&](double v) {
        // A start and a vector: it runs from easting 100000 to 900000, wider than a zone.
        const segmento2D across({100000, v}, {800000, 0});
        vector2D a, b;
        // A northing that misses a border stops the rest of them, and the eastings and labels of
        // this zone are then left out too.
        if (!whole || !Interseccion(west, across, a) || !Interseccion(east, across, b)) {
            whole = false;
            return;
        }
        if (a.x > b.x) std::swap(a, b);
        a.x = std::max(a.x, east1);
        b.x = std::min(b.x, east2);
        least = std::min(least, a.x);
        most = std::max(most, b.x);
        if (a.x >= b.x) return;
        GridLine line(dc, datum);
        ForEachSample(a.x, b.x, 8, [&](double x) { line.AddUtm({x, v}, zone); });
        // South of the equator the usual false northing is added for the label: -4000 reads
        // 9996000.
        line.Paint(tags, NumberText(v < 0 ? v + 10000000 : v));
    });
    if (!whole) return;

    // Down the west border and back up the east one, which makes a closed outline of the zone.
    TPoliLinea2D outline;
    outline << west;
    for (int i = east.Numero() - 1; i >= 0; i--) outline.Anyade(east[i]);
    outline.Cierrate();
    ForEachLine(least, most, step, [&](double u) {
        vector2D a, b;
        // A zone narrows towards the poles, so an easting far from 500000 lies inside it only
        // between two northings. Those are the two crossings; with any other number the line is
        // skipped.
        if (outline.Interseccion2({{u, -10000000}, {0, 20000000}}, a, b) != 2) return;
        const double south = std::max(std::min(a.y, b.y), north1 - 2 * step);
        const double north = std::min(std::max(a.y, b.y), north2 + 2 * step);
        if (south >= north) return;
        GridLine line(dc, datum);
        line.AddUtm({u, south}, zone);
        // Bends at each northing line between the ends: from 4523400 with a step of 1000 the first
        // is 4524000. The exact ends are added apart, so that the line stops at the border.
        for (double v = (std::floor(south / step) + 1) * step; v < north; v += step)
            line.AddUtm({u, v}, zone);
        line.AddUtm({u, north}, zone);
        line.Paint(tags, NumberText(u));
    });
    if (Config->Mapa.Pinta_Labels_Rejilla_Proy) tags.Pinta(dc);
}

void TRejilla::Pinta_Rejilla_Grid(IDCcoord& dc, const TRectCoord& area, int datum) {
    const TProyeccionVirtual* grid = ListaProyecciones->Proyeccion_Config();
    if (!grid) return;
    TRectIGd seen;
    bool first = true;
    for (TPuntoCoord corner : {area.ExtremoSW(), area.ExtremoNW(), area.ExtremoNE(), area.ExtremoSE()}) {
        vector3D v;
        // The corners come in the internal datum, while the projection is asked in the grid's.
        corner.Convierte_Datum(-1, datum);
        if (!grid->Coords_a_Proyeccion(TPuntoCoordE(corner), v, datum)) return;
        if (std::exchange(first, false)) seen = {v.vec2D(), v.vec2D()};
        seen.Crece_Incluyendo(v.x, v.y);
    }
    const double step = MetresBetweenLines(dc);
    dc.SetPen(Config->Colores.Color_Malla_UTM.GetValor());
    TGestorTags tags(dc.GetClientRectV(), "4231000", dc);
    // `constant` is the y of a parallel line and the x of the others; `from` and `to` bound the
    // other coordinate. Callers go one step beyond the view on both sides, so that lines don't end
    // within it.
    const auto draw = [&](double constant, bool parallel, double from, double to) {
        GridLine line(dc, datum);
        ForEachSample(from, to, 10, [&](double t) {
            TPuntoCoordE p;
            const vector3D v = parallel ? vector3D(t, constant, 0) : vector3D(constant, t, 0);
            if (grid->Proyeccion_a_Coords(v, p, datum)) line.Add(p.coord(datum));
        });
        line.Paint(tags, NumberText(constant));
    };
    ForEachLine(seen.bottom, seen.top, step,
                [&](double y) { draw(y, true, seen.left - step, seen.right + step); });
    ForEachLine(seen.left, seen.right, step,
                [&](double x) { draw(x, false, seen.bottom - step, seen.top + step); });
    if (Config->Mapa.Pinta_Labels_Rejilla_Proy) tags.Pinta(dc);
}

// ---- Meridians and parallels ----

void TRejilla::Pinta_Rejilla_Grados(IDCcoord& dc, int datum) {
    const TProyeccion* projection = dc.Proyeccion();
    if (!projection) return;
    const TRectIGd seen = DegreesInView(dc);
    TRectCoord area(TPuntoCoord(TPuntoGrados(seen.left, seen.bottom)),
                    TPuntoCoord(TPuntoGrados(seen.right, seen.top)));
    // Must come before the corners are read, since it may cut the area down to what the projection
    // shows, and `filled` is checked afterwards.
    projection->Corta_Rect_Rejilla(area);
    TPuntoGrados sw, ne;
    if (!area.filled || !area.SW.A_Grados(sw) || !area.NE.A_Grados(ne)) return;

    double step = DegreesBetweenLines(dc);
    // With more than 5 degrees in view, minutes are dropped: a step of 30' becomes a whole degree.
    if (std::max(ne.x - sw.x, ne.y - sw.y) > 5 && step < 1) step = 1;
    // Mercator stretches without bound towards the poles, so its grid ends at 85 degrees.
    const double limit = projection->Get_Proyeccion() == PROY_Mercator ? 85 : 90;
    TGestorTags tags(dc.GetClientRectV(), Label(-90, true), dc);  // the widest at the sides
    const auto pen = [&](double v) {
        const auto& colours = Config->Colores;
        dc.SetPen((EsInt(v, 0.001) ? colours.Color_Malla_Grados : colours.Color_Malla_Minutos).GetValor());
    };
    const double north = std::min(ne.y, limit);
    ForEachLine(sw.y, north, step, [&](double lat) {
        // ForEachLine begins one line early, which may lie beyond the limit; the same goes for the
        // longitudes below.
        if (lat < -limit - 0.00001) return;
        pen(lat);
        Pinta_Paralelo(dc, lat, std::max(-180.0, sw.x - step), ne.x, tags, datum);
    });
    ForEachLine(sw.x, ne.x, step, [&](double lon) {
        if (lon < -180.00001) return;
        pen(lon);
        // Stops just short of the poles, where a projection may have no point.
        Pinta_Meridiano(dc, lon, std::max({-limit, -kPole, sw.y - step}), std::min(north, kPole), tags,
                        datum);
    });
    if (Config->Mapa.Pinta_Labels_Rejilla_Grad) tags.Pinta(dc);
}

void TRejilla::Pinta_Paralelo(IDCcoord& dc, double lat, double from, double to, TGestorTags& tags,
                              int datum) {
    GridLine line(dc, datum);
    // A piece for every 4 degrees, but at least 20: the full circle gets 90, and 40 degrees get
    // 20.
    const int pieces = std::max(20, TruncInt((to - from) / 4));  // round also round a pole
    ForEachSample(from, to, pieces, [&](double lon) { line.Add(TPuntoCoord(TPuntoGrados(lon, lat))); });
    line.Paint(tags, Label(lat, true));
}

void TRejilla::Pinta_Meridiano(IDCcoord& dc, double lon, double from, double to, TGestorTags& tags,
                               int datum) {
    if (to - from < 0.00001) return;
    GridLine line(dc, datum);
    ForEachSample(from, to, 10, [&](double lat) { line.Add(TPuntoCoord(TPuntoGrados(lon, lat))); });
    line.Paint(tags, Label(lon, false));
}
