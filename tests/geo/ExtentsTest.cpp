/*
 * Checks rectangles of coordinates as they grow, are measured, cut up and converted, together with
 * the keys of web map tiles. A rectangle starts empty and takes in points or other rectangles.
 * With a margin in metres its corners turn into UTM, so later questions in degrees have to cross
 * between systems, hemispheres and zones. The compact variants answer the same kinds of question,
 * and the last test goes from plane metres to a key and back to a rectangle.
 */
#include "base/Vectors.h"
#include "geo/index/QuadKeys.h"
#include "geo/plane/TRectIGd.h"
#include "geo/positions/TRectCoord.h"
#include "geo/positions/TRectCoordf.h"
#include "support/Near.h"
#include "support/WithDatums.h"

class Extensions : public WithDatums {
protected:
    static TPuntoCoord Point(double lon, double lat, float alt = 0) {
        return TPuntoCoord(TPuntoGrados(lon, lat, alt));
    }
    static TRectCoord Rect(double w, double s, double e, double n) {
        return TRectCoord(Point(w, s), Point(e, n));
    }
};

TEST_F(Extensions, GrowPointByPoint) {
    TRectCoord r;
    EXPECT_EQ(r.Alto(), 0);
    EXPECT_FALSE(r.Solo_1_Punto());
    r.Incrementa(Point(2, 41, 100));
    EXPECT_TRUE(r.Solo_1_Punto());
    r.Incrementa(Point(3, 42, 700));
    r.Incrementa(Point(2.5, 95));  // passed over
    EXPECT_TRUE(Near(r.SW, 2, 41, 2e-7));
    EXPECT_TRUE(Near(r.NE, 3, 42, 2e-7));
    EXPECT_EQ(r.Tamanyo_Vertical(), 600);
    EXPECT_TRUE(r.Enorme());
    // The width is taken along the southern edge, at latitude 41, where this rectangle is widest.
    EXPECT_NEAR(r.Ancho(), 111319.49 * std::cos(41 * M_PI / 180), 1);
    EXPECT_EQ(r.Distancia(Point(2.5, 41.5)), -1);
    // From inside the answer is -1. From outside it counts from the centre: 43.5 is 2 degrees from
    // 41.5, though only 1.5 from the edge.
    EXPECT_NEAR(r.Distancia(Point(2.5, 43.5)), 2 * 111194.93, 1);
    r.Expandete(1000);
    EXPECT_TRUE(Near(r.SW, 2 - 0.009094568, 41 - 0.009094568, 3e-7));

    TRectCoord other;
    // An empty rectangle adds nothing and the call says so.
    EXPECT_FALSE(r.Incrementa(other));
    EXPECT_TRUE(other.Incrementa(r));
    EXPECT_TRUE(other.Rect_Contacto(r));
    EXPECT_FALSE(other.Rect_Contacto(Rect(4, 41, 5, 42)));
    EXPECT_TRUE(Rect(0, 0, 9, 50).Rect_Interior(r));
}

TEST_F(Extensions, MarginInMetres) {
    // 0.0004 degrees is some 44 m north of the equator, so the margin of 100 m reaches into the
    // other hemisphere.
    for (double lat : {41.0, -41.0, 0.0004}) {
        TRectCoord r;
        const TPuntoCoord p = Point(3, lat);
        TPuntoUTM u, sw, ne;
        p.A_UTM(u);
        r.Incrementa(p, 100);
        ASSERT_EQ(r.SW.Tipo(), PROY_UTM);
        EXPECT_TRUE(Near(r.SW, u.x - 100, u.y - 100, 0.02));
        EXPECT_TRUE(Near(r.NE, u.x + 100, u.y + 100, 0.02));
        r.Incrementa(Point(3, lat - 0.001), 100);  // the last one lies across the equator
        // The 0.001 degrees between the points make 110.6 m, plus 100 m of margin at each end.
        EXPECT_NEAR(r.Alto(), 310.6, 0.5);
        EXPECT_NEAR(r.Ancho(), 200, 0.1);
        TPuntoCoord centre;
        ASSERT_TRUE(r.PuntoCentral(centre));
        EXPECT_TRUE(Near(TPuntoGrados(centre.Lon(), centre.Lat()), 3, lat - 0.0005, 1e-6));
        // This lies about 55 m south of the last point, within the margin; the next one is some
        // 220 m north of the first, beyond it.
        EXPECT_TRUE(r.Punto_Interior(Point(3, lat - 0.0015)));
        EXPECT_FALSE(r.Punto_Interior(Point(3, lat + 0.002)));
    }
    TRectCoord wide;
    // Longitudes -5 and 17 belong to UTM zones 30 and 33, so their eastings can't be subtracted;
    // the width has to come from the 22 degrees between them.
    wide.Incrementa(Point(-5, 41), 100);
    wide.Incrementa(Point(17, 41), 100);
    EXPECT_TRUE(wide.Enorme());
    EXPECT_NEAR(wide.Ancho(), 22 * 111319.49 * std::cos(41 * M_PI / 180), 400);
}

TEST_F(Extensions, CutIntoBoxes) {
    // n is a wish, not a promise: 4 may give 9 boxes. A line is cut along its length only, a
    // single point gives one box, and 4096 is the most that a million gets.
    const struct {
        TRectCoord r;
        int n, boxes;
    } cases[] = {{Rect(2, -0.505, 3, 0.505), 4, 9},
                 {Rect(2, 0, 2, 1), 5, 5},
                 {Rect(2, 1, 2, 1), 5, 1},
                 {Rect(2, 0, 2.0001, 60), 1000000, 4096}};
    for (const auto& c : cases) {
        VectorS<TRectCoord> boxes;
        c.r.Divide_en_Cajas(boxes, c.n);
        ASSERT_EQ(boxes.Numero(), c.boxes);
        TRectCoord all;
        for (const TRectCoord& b : boxes) all.Incrementa(b);
        EXPECT_TRUE(Near(all.NE, c.r.NE.x, c.r.NE.y, 1e-6));
    }
    TRectCoord west, east;
    west.Incrementa(Point(2, 41), 100);  // corners in UTM
    west.Incrementa(Point(4, 42), 100);
    // West keeps the western half and the other goes to east; both meet at longitude 3, the middle
    // of 2 and 4.
    west.Divide_Mitad(east);
    EXPECT_NEAR(west.ExtremoNE().Lon(), 3, 0.001);
    EXPECT_NEAR(east.ExtremoSW().Lon(), 3, 0.001);
    west.SetAllWorld();
    EXPECT_TRUE(west.Punto_Interior(Point(-179, 89)));
    west.Excluye_Polos(5);
    EXPECT_NEAR(west.ExtremoSW().Lat(), -85, 1e-6);
}

TEST_F(Extensions, OnWgs84) {
    GeoHooks.Datum = Datum("European 1950");
    TRectCoord r;
    // Takes WGS 84 degrees and stores them in the datum of the settings, so the corner is no
    // longer at exactly 2. Exporting undoes the shift.
    r.Importa_LatLon84(2, 41, 3, 42);
    EXPECT_GT(std::fabs(r.SW.x - 2), 0.001);
    double w, s, e, n;
    r.Exporta_LatLon84(w, s, e, n);
    EXPECT_TRUE(Near(vector2D(w, s), 2, 41, 1e-6));
    EXPECT_TRUE(Near(vector2D(e, n), 3, 42, 1e-6));
    r.Vacia();
    r.Exporta_LatLon84(w, s, e, n);
    EXPECT_EQ(e, 0);
}

TEST_F(Extensions, SmallOnes) {
    TRectCoordf f;
    EXPECT_FALSE(f.Lleno());
    f.Incrementa(Point(2, 41));
    f.Incrementa(Point(3, 42));
    EXPECT_TRUE(f.Punto_Interior(Point(2.5, 41.5)));
    EXPECT_FALSE(f.Punto_Interior(Point(3.1, 41.5)));
    EXPECT_TRUE(f.Punto_Interior(Point(3.1, 41.5), 0.2));
    // Neither end lies inside, but the line crosses the rectangle.
    EXPECT_TRUE(f.Linea_Contacto(Point(1, 41.5), Point(4, 41.6)));
    EXPECT_FALSE(f.Linea_Contacto(Point(1, 41.5), Point(1.9, 50)));
    TRectCoord r;
    f.Exporta_RectCoord(r);
    EXPECT_TRUE(r.filled);
    EXPECT_NEAR(f.Alto(), 111319.49, 1);

    TRectCoordi i(100, 200, 301, 401);
    TPuntoCoord p;
    EXPECT_TRUE(i.PuntoCentral(p));
    // The centre is in whole units: (100 + 301) / 2 is 200.5 and becomes 200.
    EXPECT_EQ(p.lon, 200);
    EXPECT_EQ(p.lat, 300);
    EXPECT_FALSE(TRectCoordi().Lleno());
    // The two share a single corner, and that is already contact.
    EXPECT_TRUE(i.Rect_Contacto(TRectCoordi(301, 401, 500, 500)));
    f = TRectCoordi();
    EXPECT_FALSE(f.Lleno());
}

TEST_F(Extensions, KeysOfWebMapTiles) {
    DString key;
    TRectIGd r;
    const struct {
        int depth;
        vector2D p;
        const char* key;
    } cases[] = {{2, {1000, 1000}, "12"}, {1, {0, 0}, "2"}, {1, {20037508, 20037508}, "2"}, {0, {5, 5}, ""}};
    for (const auto& c : cases) {
        EXPECT_TRUE(CoordM_to_QuadTreeStr(c.depth, c.p, key));
        EXPECT_STREQ(key, c.key);
    }
    EXPECT_TRUE(QuadTreeStr_to_Rect("12", r));
    // Digit 1 is the north-eastern quarter of the world and 2 the south-western quarter of that,
    // so the tile starts at the origin and is half of 20037508 m wide. The order is left, top,
    // right, bottom.
    EXPECT_EQ(r, TRectIGd(0, 10018754, 10018754, 0));
    // The last argument is the letter used for 0, so "rs" counts from q and reads as "12".
    EXPECT_TRUE(QuadTreeStr_to_Rect("rs", r, 'q'));
    // Quarters go from 0 to 3, so a 4 can't be part of a key.
    EXPECT_FALSE(QuadTreeStr_to_Rect("14", r));
}
