/*
 * Takes points, rows of points and rectangles from the ground to a projection's plane and back.
 * The projection itself works in metres; MapUnits then turns these into the unit of the map and
 * subtracts its shift, and on the way back undoes both before the projection is asked. The
 * altitude factor is multiplied in ahead of the projection and divided out after it. Rectangles
 * are built from projected points, so they depend on the point methods and fail when a point they
 * need does.
 */
#include "base/TUnidades.h"
#include "geo/math/Matrices.h"
#include "geo/plane/ControlPoints.h"
#include "geo/plane/TPoliLinea2D.h"
#include "geo/plane/TRectIGd.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/ProjectedBox.h"
#include "geo/projections/TProyeccion.h"

// Points and rectangles through a projection, in its units and with its shift.

namespace {

// Projected metres to what the map file counts in, and back.
struct MapUnits {
    double k = 1, kz = 1, factor_z = 1;
    vector3D shift{0, 0, 0};

    // Without offsets all members keep their neutral values, so Apply and Remove change nothing.
    explicit MapUnits(const TOffsetsProyeccion& o) {
        if (!o.withOffsets) return;
        k = Unidades.Convierte(1, MAG_Distance, UNI_Metre, o.xyUnit);
        kz = Unidades.Convierte(1, MAG_Altitude, UNI_Metre, o.zUnit);
        shift = o.offsets;
        factor_z = o.factor_z;
    }
    // The shift is in map units, so it comes after the scaling: in kilometres with a shift of 400,
    // 430,000 m becomes 430 - 400 = 30.
    void Apply(vector2D& v) const { v = {v.x * k - shift.x, v.y * k - shift.y}; }
    void Apply(vector3D& v) const {
        v = {v.x * k - shift.x, v.y * k - shift.y, IsAltitude(v.z) ? v.z * kz - shift.z : v.z};
    }
    // The exact reverse of Apply: first the shift, then the unit. Both must change together, or a
    // position would not come back to where it was.
    vector3D Remove(const vector3D& v) const {
        return {(v.x + shift.x) / k, (v.y + shift.y) / k, IsAltitude(v.z) ? (v.z + shift.z) / kz : v.z};
    }
    // The mark for "no altitude" passes through unscaled and unshifted, so that it can still be
    // recognised afterwards.
    static bool IsAltitude(double z) {
        constexpr double kNone = -9999;
        return z != kNone;
    }
};

constexpr int kOutOfRange = 2147483631;  // the latitude of an empty point, and beyond

}  // namespace

bool TProyeccion::Coords_a_Proyeccion(const TPuntoCoord& p, vector3D& v, int datum) const {
    if (!def_ || !p.Rellenado()) return false;
    const MapUnits u(def_->offsets);
    v.z = p.alt * u.factor_z;
    if (!def_->Grados_a_Proyeccion({p.Lon(), p.Lat(), static_cast<float>(v.z)}, v, datum)) return false;
    u.Apply(v);
    return true;
}

// v is overwritten even when the projection fails, so it counts only after true.
bool TProyeccion::Coords_a_Proyeccion(const TPuntoCoord& p, vector2D& v, int datum) const {
    vector3D v3;
    const bool ok = Coords_a_Proyeccion(p, v3, datum);
    v = v3.vec2D();
    return ok;
}

bool TProyeccion::Coords_a_Proyeccion(const TPuntoCoordE& point, vector3D& v, int datum) const {
    if (!def_) return false;
    const MapUnits u(def_->offsets);
    TPuntoCoordE p = point;
    p.alt = static_cast<float>(p.alt * u.factor_z);
    v.z = p.alt;
    if (!def_->Coords_a_Proyeccion(p, v, datum)) return false;
    u.Apply(v);
    return true;
}

// Undoes unit and shift first, then the factor: in feet with no shift and factor 2, a stated
// 656.168 is 200 m on the plane and 100 m on the ground.
double TProyeccion::AltitudeInMetres(double stated) const {
    if (!def_) return stated;
    const MapUnits u(def_->offsets);
    return u.Remove({0, 0, stated}).z / u.factor_z;
}

// The row is projected in one call, and MapUnits is built once for all of it. xy must have room
// for at least as many entries as there are points. Unit and shift are applied even when the call
// reports failure, so that the points which did succeed are in map units.
bool TProyeccion::Coords_a_Proyeccion(std::span<const TPuntoCoord> points, std::span<vector2D> xy,
                                      int datum) const {
    if (!def_) return false;
    const bool ok = def_->Project(points, xy, datum);
    if (def_->offsets.withOffsets) {
        const MapUnits u(def_->offsets);
        for (vector2D& v : xy.first(points.size())) u.Apply(v);
    }
    return ok;
}

bool TProyeccion::Coords_a_Proyeccion(const TRectCoord& r, TRectIGd& v, int datum) const {
    constexpr double kAlmostPole = 89.9, kEndOfWorldMaps = 85.0511;  // degrees
    const EProyeccion kind = Get_Proyeccion();
    const bool withoutPoles = kind == PROY_Mercator || kind == PROY_Mercator_Elliptical;
    vector2D p[4];
    TPuntoCoord corners[] = {r.ExtremoNW(), r.ExtremoNE(), r.ExtremoSE(), r.ExtremoSW()};
    for (int i = 0; i < 4; i++) {
        // In Mercator a pole lies infinitely far away. A corner beyond 89.9 degrees is drawn back
        // to 85.0511 in its own hemisphere: -90 becomes -85.0511, while 88 stays as it is.
        if (const double latitude = corners[i].Lat(); withoutPoles && std::abs(latitude) > kAlmostPole)
            corners[i].SetDegrees(corners[i].Lon(), std::copysign(kEndOfWorldMaps, latitude));
        if (!Coords_a_Proyeccion(corners[i], p[i], datum)) return false;
    }
    // All four corners count, since the projected shape may be turned or slanted and two opposite
    // ones would not span it. v is written only once all have succeeded.
    v = TRectIGd(p[0], p[1]);
    v.Crece_Incluyendo(p[2].x, p[2].y);
    v.Crece_Incluyendo(p[3].x, p[3].y);
    return true;
}

bool TProyeccion::Proyeccion_a_Coords(const vector3D& v, TPuntoCoord& p, int datum) const {
    // The negated test also turns away NaN, which would pass a plain "greater than".
    if (!def_ || !(std::fabs(v.x) <= 1e15 && std::fabs(v.y) <= 1e15)) return false;
    const MapUnits u(def_->offsets);
    const vector3D metres = u.Remove(v);
    TPuntoGrados g;
    g.alt = static_cast<float>(metres.z);
    if (!def_->Proyeccion_a_Grados(metres, g, datum)) return false;
    // A position can't hold a full turn, where a world map may end.
    constexpr double kFullTurn = 360, kNearlyFull = kFullTurn - 2e-7, kRounding = 1e-6;
    // An x of 360 at the edge of a world map, give or take a millionth, becomes 359.9999998 with
    // the same sign. Anything farther out is left alone.
    if (const double turn = std::fabs(g.x); turn > kNearlyFull && turn < kFullTurn + kRounding)
        g.x = std::copysign(kNearlyFull, g.x);
    p = g;
    p.alt = static_cast<float>(p.alt / u.factor_z);
    return p.lat <= kOutOfRange;
}

// The height handed on is minus the vertical shift, so that Remove, which adds the shift, arrives
// at 0.
bool TProyeccion::Proyeccion_a_Coords(const vector2D& v, TPuntoCoord& p, int datum) const {
    return Proyeccion_a_Coords(vector3D(v, def_ ? -def_->offsets.offsets.z : 0), p, datum);  // 0 m high
}

bool TProyeccion::Proyeccion_a_Coords(const vector3D& v, TPuntoCoordE& p, int datum) const {
    if (!def_) return false;
    const MapUnits u(def_->offsets);
    if (!def_->Proyeccion_a_Coords(u.Remove(v), p, datum)) return false;
    p.alt = static_cast<float>(p.alt / u.factor_z);
    return true;
}

// The sides of the rectangle may be curves on the ground: their middles count too.
bool TProyeccion::Proyeccion_a_Coords(const TRectIGd& v, TRectCoord& r, int datum) const {
    r.Vacia();
    const vector2D c = v.Centro();
    for (const double x : {v.left, c.x, v.right})
        for (const double y : {v.bottom, c.y, v.top}) {
            TPuntoCoord p;
            // Of the nine points of the grid the centre is left out, as it can't widen the extent.
            // A rectangle with neither width nor height has nothing else, so the result is empty
            // and the answer false.
            if (x == c.x && y == c.y) continue;
            // One point that fails ends it, and r then holds just the points before it.
            if (!Proyeccion_a_Coords(vector2D(x, y), p, datum)) return false;
            r.Incrementa(p);
        }
    return r.filled;
}

// Zone coordinates are made from the projection's own metres: unit and shift of the map are left
// out here, and in the way back below.
bool TProyeccion::Coords_a_ProyZona(const TPuntoCoord& p, TPuntoProyZona& v, int datum) const {
    vector3D xyz;
    return def_ && p.Rellenado() && def_->Coords_a_Proyeccion(TPuntoCoordE(p), xyz, datum) &&
           def_->Proyeccion_a_ProyZona(xyz, v);
}

bool TProyeccion::ProyZona_a_Coords(const TPuntoProyZona& v, TPuntoCoord& p, int datum) const {
    TPuntoCoordE e;
    return def_ && def_->ProyZona_a_Coords(v, e, datum) && e.A_PuntoCoord(p, datum) && p.Rellenado();
}

bool Crea_Matriz_Transf_Proys(const TRectIGd& r, const TProyeccion& from, int fromDatum,
                              const TProyeccion& to, int toDatum, TMatriz3& m, bool fourPoints) {
    // Same plane and same datum: the identity saves projecting, and keeps rounding out of the
    // matrix.
    if (fromDatum == toDatum && from == to) {
        m.SetIdentidad();
        return true;
    }
    // The order matters: without fourPoints the first three are used, bottom left, bottom right
    // and top left, which are enough for a turning matrix. The fourth still has to project.
    const vector2D source[] = {{r.left, r.bottom}, {r.right, r.bottom}, {r.left, r.top}, {r.right, r.top}};
    vector2D target[4];
    for (int i = 0; i < 4; i++) {
        TPuntoCoord p;
        if (!from.Proyeccion_a_Coords(source[i], p, fromDatum)) return false;
        // The two planes may rest on different datums, so the position must be moved to the
        // target's before it is projected there.
        p.Convierte_Datum(fromDatum, toDatum);
        if (!to.Coords_a_Proyeccion(p, target[i], toDatum)) return false;
    }
    return fourPoints ? Crea_Matriz_Transf(4, source, target, MT_Projective, m)
                      : Crea_Matriz_Transf(3, source, target, MT_Turning, m);
}

// Extents

void TRectCoord::Importa_Rect(const TRectIGd& r, const TProyeccion& projection, int datum) {
    TPuntoCoord a, b;
    Vacia();
    // Both corners are found before either is added, so a failure leaves the extent empty and not
    // half filled.
    if (!projection.Proyeccion_a_Coords(vector2D(r.left, r.top), a, datum) ||
        !projection.Proyeccion_a_Coords(vector2D(r.right, r.bottom), b, datum))
        return;
    for (TPuntoCoord* p : {&a, &b}) {
        p->Convierte_Datum(datum, -1);
        Incrementa(*p);
    }
}

// Only two opposite corners are projected, and r stays as it was on failure. Where sides may
// curve, ProjectedBox gives the full reach.
bool TRectCoord::Exporta_Rect(TRectIGd& r, const TProyeccion& projection) const {
    vector2D sw, ne;
    if (!projection.Coords_a_Proyeccion(SW.coord(), sw, -1) ||
        !projection.Coords_a_Proyeccion(NE.coord(), ne, -1))
        return false;
    r = TRectIGd(sw, ne);
    return true;
}

bool ProjectedBox(const TRectCoord& rect, const TProyeccion& projection, TRectIGd& box) {
    constexpr int kParts = 64;  // of each side
    // The two corners must project; the points along the sides may fail.
    if (!rect.Exporta_Rect(box, projection)) return false;
    const TPuntoCoord sw = rect.ExtremoSW(), ne = rect.ExtremoNE();
    const auto add = [&](double lon, double lat) {
        TPuntoCoord place;
        place.lon = int32_t(lon), place.lat = int32_t(lat);
        vector2D at;
        // A place without an image, or with an infinite one, is passed over: one infinite value
        // would make the whole box useless.
        if (projection.Coords_a_Proyeccion(place, at, -1) && std::isfinite(at.x) && std::isfinite(at.y))
            box.Crece_Incluyendo(at.x, at.y);
    };
    for (int i = 0; i <= kParts; i++) {
        // The ends are subtracted as double because a width round the world may exceed int32_t.
        // With 64 parts, step 16 is a quarter: from 0 to 8 degrees it gives 2.
        const double part = double(i) / kParts, lon = sw.lon + (double(ne.lon) - sw.lon) * part,
                     lat = sw.lat + (double(ne.lat) - sw.lat) * part;
        add(lon, sw.lat), add(lon, ne.lat), add(sw.lon, lat), add(ne.lon, lat);
    }
    return true;
}

bool TRectCoord::Interseccion(const TPuntoCoord& a, const TPuntoCoord& b, TPuntoCoord& crossing,
                              const TProyeccion& projection) const {
    TRectIGd r;
    vector2D pa, pb, p;
    if (!filled || !Exporta_Rect(r, projection) || !projection.Coords_a_Proyeccion(a, pa, -1) ||
        !projection.Coords_a_Proyeccion(b, pb, -1))
        return false;
    TPoliLinea2D edge;
    vector2D corners[4];
    r.Exporta_Perimetro(corners);
    for (const vector2D& e : corners) edge.Anyade(e);
    edge.Cierrate();
    // The leading :: is needed, as the member of the same name hides the global function. The
    // segment is given by its start and the way to its end, not by two points.
    return ::Interseccion(edge, segmento2D(pa, pb - pa), p) &&
           projection.Proyeccion_a_Coords(p, crossing, -1);
}

TRectCoord Interseccion_Rect_Coord(const TRectCoord& a, const TRectCoord& b, const TProyeccion& projection) {
    TRectCoord c;
    TRectIGd ra, rb;
    if (!a.filled || !b.filled || !a.Exporta_Rect(ra, projection) || !b.Exporta_Rect(rb, projection))
        return c;
    // The overlap is taken on the plane, not in degrees. Rectangles that just touch still count:
    // with west equal to east the result is filled but has no width.
    const double west = std::max(ra.left, rb.left), east = std::min(ra.right, rb.right);
    const double south = std::max(ra.bottom, rb.bottom), north = std::min(ra.top, rb.top);
    TPuntoCoord sw, ne;
    if (west > east || south > north || !projection.Proyeccion_a_Coords(vector2D(west, south), sw, -1) ||
        !projection.Proyeccion_a_Coords(vector2D(east, north), ne, -1))
        return c;
    c.SW = sw, c.NE = ne;
    c.filled = true;
    return c;
}
