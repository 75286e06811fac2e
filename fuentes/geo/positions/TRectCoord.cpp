/*
 * Holds an extent as two corners, and grows, trims, measures and splits it or tests points and
 * other extents against it. Growth by points or by other extents ends in Incrementa(TPuntoCoord),
 * which brings the point and both corners to one system before comparing them. ToSameBase does the
 * same for northings counted from different origins. InUtm decides whether centre and width are
 * taken on the plane or from degrees, while Alto uses northings in both cases. The constructor
 * doesn't sort the corners; Normalizate does.
 */
#include "geo/positions/TRectCoord.h"

#include <algorithm>

#include "base/Vectors.h"
#include "geo/plane/TRectIGd.h"
#include "geo/positions/Distances.h"
#include "geo/positions/TRectCoordf.h"

namespace {

// About 0.0000091, so 1000 m become 0.0091 degrees. It is the length of a degree along a meridian,
// and longitudes use it too.
constexpr double kDegreesPerMetre = 180 / 3.141592653589793 / 6300000;
constexpr int kMaxBoxes = 4096;

// Brings UTM points to one way of counting northings, so that they can be compared.
void ToSameBase(std::initializer_list<TPuntoCoordE*> points) {
    const bool south = (*points.begin())->zona.Es_Sur();
    // Points that agree stay as they are. Otherwise a southern y of 9,999,000 becomes -1000, which
    // can be compared with a northern 500.
    if (std::all_of(points.begin(), points.end(), [south](auto* p) { return p->zona.Es_Sur() == south; }))
        return;
    for (TPuntoCoordE* p : points) {
        TPuntoUTM u(p->x, p->y, p->zona, p->alt);
        u.SetBaseNorte();
        *p = u;
    }
}

TPuntoCoordE WithYOf(TPuntoCoordE a, TPuntoCoordE b) {
    if (a.tipo == PROY_UTM && b.tipo == PROY_UTM) ToSameBase({&a, &b});
    a.y = b.y;
    return a;
}

TPuntoCoord Point(double lon, double lat) {
    TPuntoCoord p;
    p.Set_xy(vector2D(lon, lat));
    return p;
}

}  // namespace

TRectCoord::TRectCoord(const TPuntoCoord& sw, const TPuntoCoord& ne) : SW(sw), NE(ne), filled(true) {
    Asegura_Limites();
}

void TRectCoord::Asegura_Limites() {
    SW.Asegura_LimitesY();
    NE.Asegura_LimitesY();
}

void TRectCoord::SetAllWorld() {
    SW = TPuntoGrados(-180, -90, SW.alt);
    NE = TPuntoGrados(180, 90, NE.alt);
    filled = true;
}

void TRectCoord::Convierte_Datum(int from, int to) {
    if (!filled) return;
    SW.Convierte_Datum(from, to);
    NE.Convierte_Datum(from, to);
}

bool TRectCoord::Enorme() const {
    return SW.tipo == PROY_LatLon || std::abs(SW.zona.numero - NE.zona.numero) > 2;
}

bool TRectCoord::InUtm() const {
    // Zones 30 and 32 are still measured on the plane, 30 and 33 aren't. Zones 60 and 1 are
    // neighbours on the ground but differ by 59, so they go by degrees.
    return SW.tipo == PROY_UTM && std::abs(SW.zona.numero - NE.zona.numero) <= 2;
}
bool TRectCoord::Degrees(TPuntoGrados& sw, TPuntoGrados& ne) const {
    return SW.A_Grados(sw) && NE.A_Grados(ne);
}

// Both corners in the zone of the south-western one, northings counted in one way.
bool TRectCoord::UTM(TPuntoUTM& sw, TPuntoUTM& ne) const {
    DString error;
    if (!SW.A_UTM(sw) || !NE.A_UTM(ne) || !Convierte_Zona__UTM(ne, sw.zona, error)) return false;
    if (sw.zona.Es_Sur() != ne.zona.Es_Sur()) {
        sw.SetBaseNorte();
        ne.SetBaseNorte();
    }
    return true;
}

void TRectCoord::Normalizate() {
    if (InUtm()) {
        TPuntoUTM sw, ne;
        SW.A_UTM(sw), NE.A_UTM(ne);
        // Whole corners change places, since an easting means nothing without its zone. This may
        // leave the y values crossed; they are put right below, once both count from one origin.
        if (Compara_UTMX(sw, ne) > 0) std::swap(SW, NE);
        ToSameBase({&SW, &NE});
    } else if (SW.x > NE.x) {
        std::swap(SW.x, NE.x);
    }
    if (SW.y > NE.y) std::swap(SW.y, NE.y);
    Asegura_Limites();
}

void TRectCoord::Cambia_USO(const TZona& zone) {
    if (SW.tipo != PROY_UTM) return;
    for (TPuntoCoordE* p : {&SW, &NE}) {
        TPuntoUTM u;
        DString error;
        // The work is done on u, so a corner that can't be converted stays as it was.
        if (p->zona != zone && p->A_UTM(u) && Convierte_Zona__UTM(u, zone, error)) *p = u;
    }
}

void TRectCoord::Exporta_LatLon84(double& west, double& south, double& east, double& north) const {
    west = south = east = north = 0;
    if (!filled) return;
    TPuntoCoord a = ExtremoSW(), b = ExtremoNE();
    a.Convierte_Datum(-1, 0);
    b.Convierte_Datum(-1, 0);
    west = a.Lon(), south = a.Lat(), east = b.Lon(), north = b.Lat();
}

void TRectCoord::Exporta_LatLon84(TRectIGd& r) const { Exporta_LatLon84(r.left, r.bottom, r.right, r.top); }

void TRectCoord::Importa_LatLon84(double west, double south, double east, double north) {
    TPuntoCoord a(TPuntoGrados(west, south)), b(TPuntoGrados(east, north));
    a.Convierte_Datum(0, -1);
    b.Convierte_Datum(0, -1);
    SW = a, NE = b;
    filled = true;
}

void TRectCoord::Exporta_Rect_Dir(TRectIGd& r) const {
    r = TRectIGd(SW.x, NE.x, NE.y, SW.y);
    r.Normalizate();
}

void TRectCoord::Exporta_Perimetro(TPuntoCoord corners[4]) const {
    const TPuntoCoord sw = ExtremoSW(), ne = ExtremoNE();
    // Corner 1 starts as SW and takes the eastern longitude, corner 3 starts as NE and takes the
    // western one. The sides thus follow meridians and parallels, also for an extent in UTM.
    corners[0] = corners[1] = sw;
    corners[2] = corners[3] = ne;
    corners[1].lon = ne.lon;
    corners[3].lon = sw.lon;
}

TPuntoCoord TRectCoord::ExtremoNW() const { return WithYOf(SW, NE).coord(); }
TPuntoCoord TRectCoord::ExtremoSE() const { return WithYOf(NE, SW).coord(); }

TPuntoCoord TRectCoord::Centro() const {
    const TPuntoCoord a = ExtremoNW(), b = ExtremoSE();
    return Point((a.Lon() + b.Lon()) / 2, (a.Lat() + b.Lat()) / 2);
}

bool TRectCoord::PuntoCentral(TPuntoCoord& p) const {
    if (!filled) return false;
    if (!InUtm()) {
        TPuntoGrados a, b;
        if (!Degrees(a, b)) return false;
        p = TPuntoGrados((a.x + b.x) / 2, (a.y + b.y) / 2);
        return true;
    }
    TPuntoUTM a, b;
    if (!UTM(a, b)) return false;
    p = TPuntoUTM((a.x + b.x) / 2, (a.y + b.y) / 2, a.zona, 0);
    return true;
}

double TRectCoord::Ancho() const {
    if (!InUtm()) {
        TPuntoGrados a, b;
        return Degrees(a, b) ? WidthInDegrees(a, b) : -1;
    }
    TPuntoUTM a, b;
    return UTM(a, b) ? std::fabs(a.x - b.x) : -1;
}

double TRectCoord::Alto() const {
    if (!filled) return 0;
    TPuntoUTM a, b;
    SW.A_UTM(a), NE.A_UTM(b);
    // From 1000 m south of the equator to 500 m north the height is |-1000 - 500| = 1500. With the
    // southern 10,000,000 left in, it would come out at 9,998,500.
    a.SetBaseNorte();
    b.SetBaseNorte();
    return std::fabs(a.y - b.y);
}

double TRectCoord::Tamanyo() const { return filled ? std::max(Ancho(), Alto()) : 0; }
double TRectCoord::Tamanyo_Vertical() const { return std::fabs(SW.alt - NE.alt); }
bool TRectCoord::Solo_1_Punto() const { return filled && Ancho() < 50 && Alto() < 50; }

double TRectCoord::Distancia(const TPuntoCoord& p) const {
    TPuntoCoord centre;
    // -1 also stands for an empty extent or one whose centre can't be found.
    if (Punto_Interior(p) || !PuntoCentral(centre)) return -1;
    return static_cast<float>(::Distancia(p, centre));
}

void TRectCoord::Incrementa(const TPuntoCoord& p, double margin, bool verify) {
    if (verify && !p.Verifica_NoAberrante()) return;
    if (!filled) {
        // The first point makes both corners and then runs through the rest, so that its margin
        // counts too: 10 m around a single point give a box of 20 by 20 m.
        SW = p, NE = p;
        filled = true;
    }
    TPuntoCoordE q(p);
    // A margin in metres needs the plane, so from 0.1 m up the extent turns to UTM, and later
    // points without a margin keep it there. Smaller margins are dropped.
    const EProyeccion type = margin >= 0.1 ? PROY_UTM : SW.Tipo();
    if (margin < 0.1) margin = 0;
    if (!q.Set_Tipo_Coords(type, true) || !SW.Set_Tipo_Coords(type, true) || !NE.Set_Tipo_Coords(type, true))
        return;
    if (type == PROY_UTM) ToSameBase({&q, &SW, &NE});

    // x goes with its zone, y and the altitude are each corner's own
    TPuntoCoordE sw = q, ne = q;
    sw.x -= margin, ne.x += margin;
    sw = minimo_CoordX(sw, SW), ne = maximo_CoordX(ne, NE);
    // The margin goes outwards from the point, not from the old side: with SW.y at 100, a point at
    // 95 and a margin of 10, the side moves to 85.
    sw.y = std::min(q.y - margin, SW.y), ne.y = std::max(q.y + margin, NE.y);
    sw.alt = std::min(p.alt, SW.alt), ne.alt = std::max(p.alt, NE.alt);
    SW = sw, NE = ne;
    if (verify) Asegura_Limites();
}

void TRectCoord::Incrementa(const TPuntoCoordE& p, double margin, bool verify) {
    Incrementa(p.coord(), margin, verify);
}

void TRectCoord::Incrementa(const TPuntoUTM& p) { Incrementa(TPuntoCoord(p)); }

bool TRectCoord::Incrementa(const TRectCoord& r) {
    if (!r.filled) return false;
    const TPuntoCoord sw = r.ExtremoSW(), ne = r.ExtremoNE();
    Incrementa(sw);
    Incrementa(ne);
    return true;
}

bool TRectCoord::Incrementa(const TRectCoordf& r) {
    if (!r.Lleno()) return false;
    Incrementa(r.ExtremoSW());
    Incrementa(r.ExtremoNE());
    return true;
}

bool TRectCoord::Incrementa(const TRectCoordi& r) {
    if (!r.Lleno()) return false;
    Incrementa(r.ExtremoSW());
    Incrementa(r.ExtremoNE());
    return true;
}

void TRectCoord::Expandete(float metres) {
    // SW decides the unit for both corners, so the two must be in one system.
    const double m = SW.tipo == PROY_UTM ? metres : metres * kDegreesPerMetre;
    SW.x -= m, SW.y -= m;
    NE.x += m, NE.y += m;
    Asegura_Limites();
}

void TRectCoord::Despazate(float dx, float dy) {
    const double k = SW.tipo == PROY_UTM ? 1 : kDegreesPerMetre;
    SW.x += dx * k, SW.y += dy * k;
    NE.x += dx * k, NE.y += dy * k;
    Asegura_Limites();
}

// Replaces a corner by the point, at the corner's own y.
void TRectCoord::ChangeX(TPuntoCoordE& corner, const TPuntoCoord& p) {
    TPuntoCoordE q(p);
    if (!q.Set_Tipo_Coords(corner.Tipo(), true)) return;
    if (q.tipo == PROY_UTM) ToSameBase({&q, &corner});
    // The new x is valid only with its own zone, so the whole point replaces the corner and just y
    // is carried over. Nothing keeps west before east: a side moved past the other leaves the
    // corners crossed until Normalizate.
    q.y = corner.y;
    corner = q;
}

void TRectCoord::ChangeY(TPuntoCoordE& corner, const TPuntoCoord& p) {
    TPuntoCoordE q(p);
    if (!q.Set_Tipo_Coords(corner.Tipo(), true)) return;
    if (q.tipo == PROY_UTM) ToSameBase({&q, &corner});
    corner.y = q.y;
}

void TRectCoord::SetExtremoW(const TPuntoCoord& p) { ChangeX(SW, p); }
void TRectCoord::SetExtremoE(const TPuntoCoord& p) { ChangeX(NE, p); }
void TRectCoord::SetExtremoN(const TPuntoCoord& p) { ChangeY(NE, p); }
void TRectCoord::SetExtremoS(const TPuntoCoord& p) { ChangeY(SW, p); }

void TRectCoord::Limit(double lon0, double lon1, double lat0, double lat1) {
    TPuntoGrados a, b;
    if (!Degrees(a, b)) return;
    for (TPuntoGrados* g : {&a, &b}) {
        // A side outside the range lands on its edge, so an extent wholly outside it becomes flat:
        // latitudes 85 to 89, limited to -80 and 80, end as 80 and 80.
        g->x = std::max(lon0, std::min(g->x, lon1));
        g->y = std::max(lat0, std::min(g->y, lat1));
    }
    // The corners end in degrees, even if they were in UTM.
    SW = a, NE = b;
}

void TRectCoord::Excluye_Polos(double degrees) { Excluye_Lats(degrees - 90, 90 - degrees); }
void TRectCoord::Excluye_Lats(double from, double end) { Limit(-HUGE_VAL, HUGE_VAL, from, end); }
void TRectCoord::Excluye_Longs(double from, double end) { Limit(from, end, -HUGE_VAL, HUGE_VAL); }

bool TRectCoord::Punto_Interior(const TPuntoCoord& p) const {
    if (SW.tipo == PROY_UTM && NE.tipo == PROY_UTM && SW.zona == NE.zona) {
        TPuntoUTM u, sw, ne;
        p.A_UTM(u), SW.A_UTM(sw), NE.A_UTM(ne);
        // Compara_UTMX looks at the zone first, so the point must be in the corners' zone for the
        // eastings to decide.
        u.Set_Zona_UTM(sw.zona);
        return Compara_UTMX(u, sw) >= 0 && Compara_UTMX(u, ne) <= 0 && Compara_UTMY(u, sw) >= 0 &&
               Compara_UTMY(u, ne) <= 0;
    }
    const TPuntoCoordE q(p);
    return Compara_CoordX(q, SW) >= 0 && Compara_CoordX(q, NE) <= 0 && Compara_CoordY(q, SW) >= 0 &&
           Compara_CoordY(q, NE) <= 0;
}

bool TRectCoord::Rect_Interior(const TRectCoord& r) const {
    return r.SW.x > SW.x && NE.x > r.NE.x && r.SW.y > SW.y && NE.y > r.NE.y;
}

bool TRectCoord::Rect_Contacto(const TRectCoord& r) const {
    TPuntoCoordE sw = r.SW, ne = r.NE;
    sw.Set_Tipo_Coords(SW.Tipo(), true);
    ne.Set_Tipo_Coords(SW.Tipo(), true);
    // Two spans meet unless one ends before the other begins: 0 to 10 and 10 to 20 touch, as 10 >=
    // 10.
    return Compara_CoordX(ne, SW) >= 0 && Compara_CoordX(NE, sw) >= 0 && Compara_CoordY(ne, SW) >= 0 &&
           Compara_CoordY(NE, sw) >= 0;
}

bool TRectCoord::Rect_Contacto(const TRectCoordf& r) const {
    TRectCoord c;
    return c.Incrementa(r) && Rect_Contacto(c);
}

bool TRectCoord::Rect_Contacto(const TRectCoordi& r) const {
    TRectCoord c;
    return c.Incrementa(r) && Rect_Contacto(c);
}

void TRectCoord::Divide_en_Cajas(VectorS<TRectCoord>& boxes, int n) const {
    if (!filled) return;
    const double width = Ancho(), height = Alto();
    int columns = 1, rows = std::clamp(n, 1, kMaxBoxes);  // without width: one column
    if (width > 0) {
        const double g = height / width, s = std::sqrt(std::max(n, 0) * g);
        columns = std::clamp(TruncInt(g * s + 1), 1, kMaxBoxes);
        // The limit for rows depends on the columns, so that their product stays within 4096: 100
        // columns leave room for 40 rows.
        rows = std::clamp(TruncInt(s + 1), 1, kMaxBoxes / columns);
    } else if (!(height > 0)) {
        rows = 1;
    }
    const TPuntoCoord sw = ExtremoSW(), ne = ExtremoNE();
    const double x0 = sw.Lon(), y0 = sw.Lat(), dx = (ne.Lon() - x0) / columns, dy = (ne.Lat() - y0) / rows;
    for (int j = 0; j < rows; j++)
        for (int i = 0; i < columns; i++) {
            TRectCoord box;
            // Borders are computed from the index, not added up, so neighbours share the same edge
            // and no rounding error builds up.
            box.Incrementa(Point(x0 + dx * i, y0 + dy * j));
            box.Incrementa(Point(x0 + dx * (i + 1), y0 + dy * (j + 1)));
            boxes.Anyade(box);
        }
}

void TRectCoord::Divide_Mitad(TRectCoord& other) {
    // The sides are compared in metres. The corners turn to degrees before the copy is made, so
    // both halves are in one system and the midpoint needs no zone.
    const bool isWide = Ancho() > Alto();
    SW.Set_Tipo_Coords(PROY_LatLon, true);
    NE.Set_Tipo_Coords(PROY_LatLon, true);
    other = *this;
    // The midpoint is worked out before NE changes: from 0 to 10 it is 5, this keeps 0 to 5 and
    // other gets 5 to 10. With equal sides the cut halves the height.
    if (isWide)
        NE.x = other.SW.x = (SW.x + NE.x) / 2;
    else
        NE.y = other.SW.y = (SW.y + NE.y) / 2;
}
