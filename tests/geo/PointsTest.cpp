/*
 * Checks how positions are held, converted, written and read. TPuntoCoord keeps longitude and
 * latitude as whole units, TPuntoUTM metres with a zone, and TPuntoCoordE a point in a system that
 * can be switched; the tests take points from one form to another and back, within tolerances that
 * fit the rounding between. What the user sees depends on the global GeoHooks, which the display
 * tests set before they ask for a text.
 */
#include <random>

#include "files/io/TFicheroZKVdatos.h"
#include "geo/positions/TPuntoCoordE.h"
#include "geo/projections/TListaProyecciones.h"
#include "geo/projections/kinds/TransverseMercatorPlane.h"
#include "support/Near.h"
#include "support/WithProjections.h"

class Points : public WithProjections {
protected:
    static TPuntoCoord Point(double lon, double lat, float alt = 0) {
        return TPuntoCoord(TPuntoGrados(lon, lat, alt));
    }
    DString error;
};

TEST_F(Points, StayWhereTheyAreWhenSavedAgain) {
    // The fixed seed gives the same numbers in each run, so a failure can be repeated.
    std::mt19937 random(1);
    std::uniform_int_distribution<int32_t> units(-TPuntoCoord::Limit, TPuntoCoord::Limit);
    for (int i = 0; i < 200000; i++) {
        const int32_t u = units(random);
        const double degrees = UnitsToDegrees(u);
        ASSERT_EQ(DegreesToUnits(degrees), u);
        // Seven decimals are enough: they are off by at most 5e-8 degrees, which is 0.3 of a unit,
        // and rounding to the nearest unit finds u again.
        ASSERT_EQ(DegreesToUnits(std::round(degrees * 1e7) / 1e7), u);  // in a text
    }
    for (double d : {180.0, 90.0, 45.0, 0.0, -45.0, -180.0}) EXPECT_EQ(UnitsToDegrees(DegreesToUnits(d)), d);
    // 180 degrees are 2^30 units, so one degree is 5965232.36. Negative values round the same way,
    // towards the nearest.
    EXPECT_EQ(DegreesToUnits(1), 5965232);
    EXPECT_EQ(DegreesToUnits(-1), -5965232);
}

TEST_F(Points, EmptyOrOutOfRange) {
    TPuntoCoord p;
    EXPECT_FALSE(p.Rellenado());
    EXPECT_FALSE(p.Verifica_NoAberrante());
    EXPECT_TRUE(std::isnan(p.GetDatoAux(2)));
    EXPECT_EQ(p.GetDatoAux(1), -1);
    EXPECT_EQ(p.Aux(), -1);
    for (TPuntoGrados g : {TPuntoGrados(360, 0), TPuntoGrados(0, -360), TPuntoGrados(NAN, 0)}) {
        // Filled first, to show that an assignment out of range empties the point instead of
        // leaving the old place.
        p = Point(2, 41);
        p = g;
        EXPECT_EQ(p, TPuntoCoord());
    }
    p.Set_xy(vector2D(1e300, NAN));  // no test here, but nothing undefined either
    EXPECT_EQ(p.lon, INT_MAX);
    // A new field that changes the size stops the build here.
    static_assert(sizeof(TPuntoCoord) == 20);
}

TEST_F(Points, UtmZonesAndBands) {
    const struct {
        // A parallel between two bands belongs to the southern one: 40 is S, 0 is M, -8 is L; only
        // -80 stays in C. Meridians on a border go to the zone farther from Greenwich, -6 to 29,
        // and so 180 gives 61 and -180 gives 00. Longitude 0 is in 31.
        double lon, lat;
        const char* zone;
    } cases[] = {{3, 0, "31M"},    {3, 0.0001, "31N"}, {-3, 40, "30S"},   {0, 40.1, "31T"},
                 {-6, 41, "29T"},  {180, 41, "61T"},   {-180, 41, "00T"}, {3, 84, "31X"},
                 {3, 84.5, "31Z"}, {3, -80, "31C"},    {3, -80.5, "31A"}, {3, -8, "31L"}};
    for (const auto& c : cases) {
        TPuntoUTM u;
        ASSERT_TRUE(Grados_a_UTM({c.lon, c.lat}, u, 0, 0, error));
        EXPECT_STREQ(u.zona.Str(), c.zone) << c.lon << " " << c.lat;
        TPuntoGrados g;
        // The way back must also work for the zones 00 and 61 and the polar letters A and Z.
        EXPECT_TRUE(UTM_a_Grados(u, g, 0, 0, error)) << error.c_str();
        EXPECT_TRUE(Near(g, c.lon, c.lat, 1e-8));
    }
    const struct {
        // Zones are filled up to two digits and a capital letter. Without a letter T is taken, but
        // a lone digit gives an empty zone.
        const char *text, *zone;
    } texts[] = {{"31T", "31T"}, {"05h", "05H"}, {"5H", "05H"},  {"5S", "05S"},
                 {"07", "07T"},  {"7", ""},      {"31 t", "31T"}};
    for (const auto& c : texts) EXPECT_STREQ(TZona(c.text).Str(), c.zone) << c.text;

    TZona z;
    // The band comes from the northing alone: N ends between 884308 and 884309 m, about 8 degrees.
    // A negative northing on the southern base lies beyond the range of that base and gets T.
    for (auto [y, north, letter] : {std::tuple(9500000.0, true, 'Z'),
                                    {884308.0, true, 'N'},
                                    {884309.0, true, 'P'},
                                    {-5.0, false, 'T'},
                                    {500000.0, false, 'A'},
                                    {9999999.0, false, 'M'}}) {
        z.Set_Letra_UTMs(y, north);
        EXPECT_EQ(z.letter, letter) << y;
    }
}

TEST_F(Points, UtmSeenFromAnotherZone) {
    TPuntoUTM u;
    ASSERT_TRUE(Grados_a_UTM({-0.5, 40}, u, 0, 0, error));
    EXPECT_TRUE(Near(u, 713411.148, 4430751.020, 0.001));
    // Keeps the place and counts it from the meridian of zone 31, at 3 degrees east. The point
    // lies 3.5 degrees west of that, hence the small x.
    u.Set_Zona_UTM(TZona("31T"));
    EXPECT_TRUE(Near(u, 201208.443, 4433627.340, 0.001));
    TPuntoCoord p(u);
    EXPECT_TRUE(Near(TPuntoGrados(p.Lon(), p.Lat()), -0.5, 40, 2e-7));

    u = TPuntoUTM(500000, 9000000, TZona("31K"));
    u.SetBaseNorte();
    // 10000000 is taken off the southern northing, and the letter changes with it; otherwise y
    // would be read on the wrong base.
    EXPECT_EQ(u.y, -1000000);
    EXPECT_EQ(u.zona.letter, 'T');

    // Across the equator the place counts, not the way its northing is written.
    const TPuntoUTM north(500100, 5, TZona("31N")), south(500000, 9999990, TZona("31M"));
    // South of the equator 9999990 means -10, so the northing 5 is the greater one.
    EXPECT_EQ(Compara_UTMY(north, south), 1);
    // The smaller x is that of south, and the northing 5 of north appears on the southern base as
    // 10000005.
    EXPECT_TRUE(Near(minimo_UTMX(north, south), 500000, 10000005));
}

TEST_F(Points, UtmIsWrittenWithTheDecimalsAskedFor) {
    const TPuntoUTM u(430000.1234, 4590000.5678, TZona("31T"));
    for (const auto& [decimals, x, y] : {std::tuple{0, "430000", "4590001"},
                                         {1, "430000.1", "4590000.6"},
                                         {2, "430000.12", "4590000.57"},
                                         {3, "430000.123", "4590000.568"}}) {
        GeoHooks.Precision_Display = decimals;
        DString text;
        u.Str_X(text);
        EXPECT_STREQ(text.c_str(), x);
        u.Str_Y(text);
        EXPECT_STREQ(text.c_str(), y);
    }
    // The setting is global, and ShownInTheUsersSystem expects whole metres.
    GeoHooks.Precision_Display = 0;
}

TEST_F(Points, ReadsTypedUtm) {
    const struct {
        const char *x, *y, *zone, *error;
    } cases[] = {
        {"430000", "4590000", "31T", ""},
        {"430000", "9950000", "31M", ""},  // half a degree south
        {"430000", "9950000", "31T", "Error in the Y Coordinate(9950000.0)"},
        {"40000", "4590000", "31T",
         "Error in the X Coordinate: In UTM, the x value must be between 100 000 and 900 000"},
        {"430000", "4590000", "31?", "Error in the UTM zone. It must be a value between 1 and 60"},
        {"430000", "4590000", "99T", "Error in the UTM zone. It must be a value between 1 and 60"},
    };
    for (const auto& c : cases) {
        TPuntoUTM u;
        DString e;
        // An empty error text in the table means that the reading must succeed.
        EXPECT_EQ(u.Lee_X_Y(c.x, c.y, c.zone, e), !*c.error);
        EXPECT_STREQ(e, c.error);
    }
    TPuntoGrados g;
    EXPECT_FALSE(UTM_a_Grados({500000, 9900000, TZona("31N")}, g, 0, 0, error));
    EXPECT_STREQ(error, "utm.y superior a 9886785");
    // The same northing that was too large for band N is 100 km south of the equator in band M.
    EXPECT_TRUE(UTM_a_Grados({500000, 9900000, TZona("31M")}, g, 0, 0, error));
    TDatosProyTransversalMercator plane{3, 0, 0, 500000, 0.9996};
    EXPECT_FALSE(TM_a_Grados({500000, 11000000}, g, 0, plane));
    // The conversion fails beyond the pole but still writes the latitude it reached, so callers
    // must look at the result and not at g.
    EXPECT_NEAR(g.y, 98.976, 0.001);
}

TEST_F(Points, WrittenAndReadBack) {
    const TPuntoCoord points[] = {Point(2.1, 41.5, 100), Point(-70.5, -33.25, -9999)};
    // Mode 18 is the one with the fixed byte counts below, mode 10 writes texts. A file is read
    // with its writing mode less 1.
    for (int mode : {10, 18})
        for (EProyeccion form : {PROY_UTM, PROY_LatLon}) {
            TFicheroZKVdatos out(mode);
            for (const TPuntoCoord& p : points) p.Graba(out, form);
            int n;
            const FileBuffer bytes = out.Cierra_Retornando_Ptr(n);
            if (mode == 18) {
                EXPECT_EQ(n, form == PROY_UTM ? 44 : 48);
            }
            TFicheroZKVdatos in(mode - 1, bytes.get(), n);
            for (const TPuntoCoord& p : points) {
                TPuntoCoord q;
                // Nothing in the call tells the form, so points must be read in the order and the
                // form in which they were written.
                q.Lee(in, form);
                EXPECT_NEAR(q.Lon(), p.Lon(), mode == 18 ? 2e-7 : 0.06);  // texts have one decimal
                EXPECT_NEAR(q.Lat(), p.Lat(), mode == 18 ? 2e-7 : 0.06);
                EXPECT_EQ(q.alt, p.alt);
            }
        }
}

TEST_F(Points, StandardTextForm) {
    const struct {
        // 2.8125 and 45 degrees are exactly 2^24 and 2^28 units, so eight decimals show no
        // rounding. In the UTM text a southern northing has another 10000000 added: 5017049.6
        // becomes 15017049.6, and Lee_Str takes it off again.
        EProyeccion form;
        TPuntoCoord p;
        const char* text;
    } cases[] = {
        {PROY_LatLon, Point(2.8125, 45), "A,45.00000000ºN,2.81250000ºE"},
        {PROY_LatLon, Point(-2.8125, -45), "A,45.00000000ºS,2.81250000ºW"},
        {PROY_UTM, Point(3, 45), "31T,500000.0,4982950.4"},
        {PROY_UTM, Point(3, -45), "31G,500000.0,15017049.6"},
    };
    for (const auto& c : cases) {
        DString t;
        c.p.Graba_Str(t, ",;", c.form);
        EXPECT_STREQ(t, c.text);
        t << ",South West";  // what stands behind the point is no part of it
        TPuntoCoord q;
        ASSERT_TRUE(q.Lee_Str(t, ",", c.form));
        EXPECT_NEAR(q.Lat(), c.p.Lat(), 2e-6);
        EXPECT_NEAR(q.Lon(), c.p.Lon(), 2e-6);
    }
    TPuntoCoord q = Point(1, 1), before = q;
    EXPECT_TRUE(q.Lee_Str("A,2.5ºE,45ºN", ",", PROY_LatLon));  // either order
    EXPECT_NEAR(q.Lat(), 45, 1e-6);
    // Both failing reads below must leave q alone: one lacks the longitude, the other asks for a
    // form that this text doesn't have.
    q = before;
    EXPECT_FALSE(q.Lee_Str("A,45ºN", ",", PROY_LatLon));
    EXPECT_FALSE(q.Lee_Str("A,45ºN,2ºE", ",", PROY_Mercator));
    EXPECT_EQ(q, before);
}

TEST_F(Points, ShownInTheUsersSystem) {
    // The old text shows that the function replaces and doesn't append.
    DString t("old");
    const TPuntoCoord p = Point(3, 45);
    GeoHooks.Sistema = PROY_UTM;
    p.Coord_a_String(t);
    EXPECT_STREQ(t, "31T  x=500000  y=4982950");
    p.Coord_a_String(t, true);
    EXPECT_STREQ(t, "31T\t500000\t4982950");
    GeoHooks.Sistema = PROY_LatLon;
    p.Coord_a_String(t);
    EXPECT_STREQ(t, "45º00'00.0\"N 003º00'00.0\"E");
    TPuntoCoord().Coord_a_String(t);
    EXPECT_STREQ(t, "");
}

// The old observatory of Bern, the origin of the Swiss grid: 46°57'08.66" 7°26'22.50" on CH-1903; on WGS 84
// by "Formeln und Konstanten für die Schweizerische Kartenprojektion", swisstopo.
TEST_F(Points, ShownOnTheDatumOfTheUsersChoice) {
    TPuntoCoord bern = Point(7.438632, 46.951083);
    // Holds bern by reference, so a later call sees the point assigned further down.
    const auto numbers = [&bern] {
        DString text;
        bern.Coord_a_String(text, true);
        double x = 0, y = 0;
        EXPECT_EQ(std::sscanf(text.c_str(), "%lf\t%lf", &x, &y), 2) << text.c_str();
        return vector2D(x, y);
    };
    GeoHooks.Sistema = PROY_Swiss;
    GeoHooks.DatumDisplay = Datum("CH-1903");
    // The grid gives its origin the coordinates 600000 and 200000. The 5 m leave room for the
    // datum shift; where none takes place, at the end, 1 m is enough.
    EXPECT_NEAR(numbers().x, 600000, 5);
    EXPECT_NEAR(numbers().y, 200000, 5);

    DString x, y;
    GeoHooks.Sistema = PROY_LatLon;
    constexpr int kDecimalDegrees = 0;
    GeoHooks.Modo_Grados_Min_Seg = kDecimalDegrees;
    bern.Coord_a_String_X(x);
    bern.Coord_a_String_Y(y);
    // 7°26'22.50" is 7.439583 and 46°57'08.66" is 46.952406; 5e-5 degrees are about 5 m.
    EXPECT_NEAR(Datof(x), 7.439583, 5e-5);
    EXPECT_NEAR(Datof(y), 46.952406, 5e-5);

    GeoHooks.Datum = GeoHooks.DatumDisplay.load();  // what is held in that datum isn't shifted again
    bern = Point(7.439583, 46.952406);
    GeoHooks.Sistema = PROY_Swiss;
    EXPECT_NEAR(numbers().x, 600000, 1);
}

TEST_F(Points, InAnySystem) {
    TPuntoCoordE e(Point(2, 41, 50));
    EXPECT_TRUE(e.Set_Tipo_Coords(PROY_UTM, true));
    EXPECT_STREQ(e.zona.Str(), "31T");
    // Equality looks at the place only: Point(2, 41) has altitude 0 and e has 50, which is why the
    // altitude gets its own check.
    EXPECT_EQ(e.coord(), Point(2, 41));
    EXPECT_EQ(e.coord().alt, 50);
    e.Convierte_Datum(0, Datum("European 1950"));
    // The shift goes through another datum and back without leaving the UTM form.
    EXPECT_EQ(e.Tipo(), PROY_UTM);
    e.Convierte_Datum(Datum("European 1950"), 0);
    EXPECT_TRUE(Near(TPuntoGrados(e.coord().Lon(), e.coord().Lat()), 2, 41, 1e-6));

    EXPECT_TRUE(e.Set_Tipo_Coords(static_cast<EProyeccion>(126), true));  // a projection that nobody defines
    // The switch reports success even so; the point becomes (0, 0) and coord() empty.
    EXPECT_TRUE(Near(e, 0, 0));
    EXPECT_FALSE(e.coord().Rellenado());

    TPuntoCoordE a(TPuntoGrados(2.00000005, 41)), b(TPuntoGrados(2, 41));
    // 5e-8 degrees are a third of a unit. Below, the same place in two different systems doesn't
    // compare equal.
    EXPECT_TRUE(a == b);
    b.Set_Tipo_Coords(PROY_UTM, false);
    EXPECT_FALSE(a == b);

    TPuntoCoord m, p = Point(1, 1), q = Point(3, 3);
    // The weight belongs to the first point, so 1 gives p itself.
    m.InterpolaCoord(p, 1, q);
    EXPECT_EQ(m, p);
    m.InterpolaCoord(p, 0.5f, q);
    EXPECT_TRUE(Near(TPuntoGrados(m.Lon(), m.Lat()), 2, 2, 4e-7));
    EXPECT_TRUE(m.Efectua_Offset({0, 1000, 5}));
    // A degree of latitude near 2 degrees north is 110576 m long, so 1000 m add about 0.00904.
    EXPECT_NEAR(m.Lat(), 2 + 1000 / 110576.0, 1e-5);
}
