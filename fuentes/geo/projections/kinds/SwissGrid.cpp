/*
 * Converts degrees to Swiss metres and back with polynomials around Bern, so neither the axis nor
 * the flattening of the datum enters. The polynomial from degrees to metres is the one that
 * counts: the reverse one is only a first guess, corrected by projecting its result again. Places
 * of a zone may have either of two origins, told apart by the size of their numbers, and are
 * brought to the older one.
 */
#include "geo/projections/kinds/SwissGrid.h"

#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoGrados.h"
#include "geo/positions/TRectCoord.h"

TProyeccionSuiza::TProyeccionSuiza() : TProyeccionVirtual(PROY_Swiss) {
    idName = "Swiss Grid";
    otherNames = "(SUI) Swiss Grid";
    preferredDatum = Datums->Obten_Datum_Str("CH-1903");
}

// Bern is the origin; angles in 10000 seconds.
bool TProyeccionSuiza::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int) const {
    // A degree has 3600 seconds, hence 0.36. Latitude 47 gives P = 0.017134, about 5290 m north of
    // Bern, whose own coordinates are 600000 and 200000.
    const double P = g.y * 0.36 - 16.902866, L = g.x * 0.36 - 2.67825;
    const double P2 = P * P, P3 = P2 * P, L2 = L * L, L3 = L2 * L;
    v.y = 200000 + 1e6 * (0.3087707463 * P + 7.5028e-05 * P2 + 0.000120435 * P3 + 7e-08 * P3 * P2 +
                          (0.0037454089 - 0.0001937927 * P + 4.34e-06 * P2 - 3.76e-07 * P3) * L2 +
                          (-7.346e-07 + 1.444e-07 * P) * L2 * L2);
    v.x = 600000 + 1e6 * ((0.2114285339 - 0.010939608 * P - 2.658e-06 * P2 - 8.53e-06 * P3) * L +
                          (-4.42327e-05 + 4.291e-06 * P - 3.09e-07 * P2) * L3 + 1.97e-08 * L3 * L2);
    return true;
}

namespace {

TPuntoGrados A_Grados(const vector3D& p) {
    TPuntoGrados g;
    // In thousands of kilometres from Bern.
    const double u = (p.x - 600000) / 1e6, v = (p.y - 200000) / 1e6;
    const double u2 = u * u, u3 = u2 * u, v2 = v * v, v3 = v2 * v;
    g.x = (2.67825 + 4.72973056 * u + 0.7925714 * u * v + 0.132812 * u * v2 + 0.0255 * u * v3 - 0.04427 * u3 -
           0.0255 * u3 * v - 0.0096 * u3 * v2 - 0.00096 * u3 * u2) *
          100 / 36;
    // The factor 100 / 36 turns units of 10000 seconds into degrees.
    g.y = (16.902866 + 3.23864877 * v - 0.0025486 * v2 - 0.013245 * v3 + 4.8e-05 * v2 * v2 - 0.27135379 * u2 -
           0.0450442 * u2 * v - 0.007553 * u2 * v2 - 0.00146 * u2 * v3 + 0.002442 * u2 * u2 +
           0.00132 * u2 * u2 * v) *
          100 / 36;
    return g;
}

}  // namespace

// The way back alone is up to a third of a metre off: it is mended by what the way there makes of it.
bool TProyeccionSuiza::Proyeccion_a_Grados(const vector3D& p, TPuntoGrados& g, int datum) const {
    const TPuntoGrados meta = A_Grados(p);
    g.x = meta.x, g.y = meta.y;
    // Each round projects the guess, sends it back through the same rough polynomial and adds what
    // is missing from meta. The error of A_Grados is nearly the same for both places and cancels
    // out. Only x and y of g are written.
    for (int i = 0; i < 2; i++) {
        vector3D v;
        Grados_a_Proyeccion(g, v, datum);
        const TPuntoGrados arrival = A_Grados(v);
        g.x += meta.x - arrival.x, g.y += meta.y - arrival.y;
    }
    return true;
}

// LV95 has digits before those of LV03, so that nobody takes one for the other.
vector2D TProyeccionSuiza::NewerOrigin(const vector2D& p) const {
    constexpr double kEast = 2000000, kNorth = 1000000;
    // Each axis is judged by itself: 2600000 and 1200000 lose 2000000 and 1000000 and become
    // Bern's 600000 and 200000, while smaller numbers lose nothing.
    return {p.x >= kEast ? kEast : 0, p.y >= kNorth ? kNorth : 0};
}

bool TProyeccionSuiza::ProyZona_a_Proyeccion(const TPuntoProyZona& p, vector3D& v) const {
    const vector2D place = p.vec2D();
    v = vector3D(place - NewerOrigin(place), p.z);
    return true;
}

bool TProyeccionSuiza::Corta_Rect_Rejilla(TRectCoord& r) const {
    r.Excluye_Longs(-38, 53);
    r.Excluye_Lats(35, 90);
    return true;
}
