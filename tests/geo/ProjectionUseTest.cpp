/*
 * Checks projections as maps and views use them: found by name or number, given units and shifts,
 * stored as small handle numbers, and used to convert points, rectangles and zone references.
 * Conversions are run forward and back, or along two routes that must agree, and input without a
 * place in the projection has to be refused. The thread test matters for changes to shared state,
 * since handles and datum shifts are asked for there from four threads at once.
 */
#include <thread>

#include "files/TFicheroZKV.h"
#include "geo/math/Matrices.h"
#include "geo/plane/TRectIGd.h"
#include "geo/positions/TPuntoCoordE.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TGestorProyecciones.h"
#include "geo/projections/kinds/ECEF.h"
#include "geo/projections/kinds/UTM.h"
#include "support/Near.h"
#include "support/WithProjections.h"

// Projections as maps, views and dialogs use them.
using Proyeccion = WithProjections;

// The altitude of 100 m lets the tests of units follow z as well.
static const TPuntoCoord barcelona(TPuntoGrados(2.1, 41.4, 100));

static std::string Imp(const TProyeccion& p) {
    DString t;
    p.Guarda_IMP(t);
    return t.c_str();
}

TEST_F(Proyeccion, AnswerToTheNamesOfFiles) {
    // A letter after the zone may be a hemisphere or a band: T gives north and H gives south, but
    // S is taken as south, although band S lies north of the equator. A UTM name without a number
    // is accepted with zone 0.
    const struct {
        const char *name, *imp;
    } cases[] = {
        {"UTM 31N", "0,UTM,31,N,"},
        {"UTM zone 23 s", "0,UTM,23,S,"},
        {"UTM31T", "0,UTM,31,N,"},
        {"UTM 31", "0,UTM,31,N,"},
        {"UTM 33 H", "0,UTM,33,S,"},
        {"NUTM31", "0,UTM,31,N,"},
        {"SUTM33", "0,UTM,33,S,"},
        {"MGA56", "0,UTM,56,S,"},
        {"(UTM) whatever", "0,UTM,0,N,"},
        {"Universal Transverse Mercator", "0,UTM,0,N,"},
        {"lat/long", "1,Lat/Long,"},
        {"GEODETIC", "1,Lat/Long,"},
        {"MERCATOR", "2,Mercator,"},
        {"Lambert Conformal Conic",
         "4,Lambert 2SP,10.00000000,20.00000000,15.00000000,0.00000000,0.00000000,0.00000000,"},
        {"(A)Lambert Azimuthual Equal Area",
         "26,Lambert AzimuthalEqualArea,0.00000000,0.00000000,0.00000000,0.00000000,"},
        {"France Lambert II etendu", "12,Lambert II étendu,"},
    };
    for (const auto& c : cases) EXPECT_EQ(Imp(Named(c.name)), c.imp) << c.name;
    for (const char* unknown : {"", "UTM", "UTM 0", "UTM 61", "UTM x", "SUTM", "NUTM99", "Atlantis"}) {
        TProyeccion p;
        // Bare "UTM" is the one accepted name in this list; zones have to lie in 1 to 60.
        EXPECT_EQ(p.Set_Proyeccion(unknown), std::string(unknown) == "UTM") << unknown;
    }
    EXPECT_STREQ(Named("UTM 33 S").Descripcion(), "UTM Zone 33 South");
}

TEST_F(Proyeccion, ComeByNumber) {
    TProyeccion p;
    EXPECT_EQ(p.Get_Proyeccion(), PROY_None);
    EXPECT_TRUE(p.GetUsaMetros());
    vector3D v;
    // Without a projection there is nothing to convert to, so the point is refused.
    EXPECT_FALSE(p.Coords_a_Proyeccion(barcelona, v, -1));
    for (const auto& [code, becomes] : {std::pair{PROY_UTM, PROY_UTM},
                                        {PROY_LatLonDegrees, PROY_LatLon},
                                        {PROY_Automatic, PROY_Automatic},
                                        {PROY_Swiss, PROY_Swiss}}) {
        EXPECT_TRUE(p.Set_Proyeccion(code));
        EXPECT_EQ(p.Get_Proyeccion(), becomes);
    }
    // An unknown code also empties the projection; the Swiss one set before isn't kept.
    EXPECT_FALSE(p.Set_Proyeccion(static_cast<EProyeccion>(99)));
    EXPECT_TRUE(p.Es_NULL());
    p.Set_Proyeccion(PROY_UTM);
    // UTM chosen by number starts in the zone of the global default until a place or a zone is
    // given.
    EXPECT_EQ(p.Get_Zona_UTM().numero, GeoHooks.Default_UTM_Zone);
    // Zones count from 180 W in steps of 6 degrees, so -180 itself belongs to zone 1.
    p.SetZonaOptima(TPuntoCoord(TPuntoGrados(-180, -20)));
    EXPECT_EQ(Imp(p), "0,UTM,1,S,");
}

// A transverse Mercator that is a UTM zone becomes it, with the units and the shift of its map.
TEST_F(Proyeccion, KnowUtmByItsNumbers) {
    // Zone n has its central meridian at 6n - 183, so 9 gives 32, and a false northing of 10000000
    // means south. A meridian of 10 fits no zone, and the projection stays as it is.
    const struct {
        const char *from, *to;
    } cases[] = {
        {"3,Transversal Mercator,9,0,10000000,500000,0.9996,", "0,UTM,32,S,"},
        {"3,Transversal Mercator,9,0,0,500000,0.9996,|ft,m,1,10,20",
         "0,UTM,32,N,|ft,m,1.00000000,10.00000000,20.00000000"},
        {"3,Transversal Mercator,10,0,0,500000,0.9996,",
         "3,Transversal Mercator,10.00000000,0.00000000,0.00000000,500000.00000000,0.99960000,"},
    };
    for (const auto& c : cases) {
        TProyeccion p;
        DString error;
        EXPECT_TRUE(p.Lee_IMP(c.from, error)) << error.c_str();
        EXPECT_EQ(Imp(p), c.to);
    }
}

TEST_F(Proyeccion, CountInTheUnitsOfTheMap) {
    TProyeccion metres = Named("UTM 31N"), feet = metres;
    feet.Set_unidad_xy(UNI_Foot);
    feet.Set_unidad_z(UNI_Foot);
    feet.Set_offsets({1000, 2000, 50});
    feet.Set_propz(2);
    EXPECT_FALSE(metres.TieneOffsets());
    EXPECT_FALSE(feet == metres);
    vector3D m, f;
    ASSERT_TRUE(metres.Coords_a_Proyeccion(barcelona, m, -1));
    ASSERT_TRUE(feet.Coords_a_Proyeccion(barcelona, f, -1));
    // Metres are turned into feet first, then the shift is subtracted. For z the factor comes in
    // too: 100 * 2 / 0.3048 - 50 is about 606.17.
    EXPECT_TRUE(Near(f, m.x / 0.3048 - 1000, m.y / 0.3048 - 2000, 1e-6));
    EXPECT_NEAR(f.z, 200 / 0.3048 - 50, 1e-6);
    EXPECT_NEAR(feet.AltitudeInMetres(f.z), 100, 1e-6);
    TPuntoCoord back;
    ASSERT_TRUE(feet.Proyeccion_a_Coords(f, back, -1));
    EXPECT_EQ(back, barcelona);
    EXPECT_EQ(back.alt, 100);
    // A point without z gets altitude 0 and not one worked out from the z shift.
    ASSERT_TRUE(feet.Proyeccion_a_Coords(f.vec2D(), back, -1));
    EXPECT_EQ(back.alt, 0);
    feet.Set_propz(1);
    // The mark for a missing altitude passes unchanged; converted like a height it would become
    // (-9999 + 50) * 0.3048, about -3032.5.
    ASSERT_TRUE(feet.Proyeccion_a_Coords({f.x, f.y, -9999}, back, -1));
    EXPECT_EQ(back.alt, -9999);  // none
    vector2D one;
    // The version for many points must agree with the one for a single point.
    feet.Coords_a_Proyeccion(std::span(&barcelona, 1), std::span(&one, 1), -1);
    EXPECT_TRUE(Near(one, f.x, f.y, 1e-6));
}

// The numbers under which lines and map cells store their projection.
TEST_F(Proyeccion, ShareANumberWhenEqual) {
    const TProyeccion a = Named("UTM 31N"), b = Named("UTM 31N"), c = Named("UTM 32N");
    // Handle 0 is kept for an empty projection.
    EXPECT_EQ(TProyeccion().GetHandle(), 0);
    EXPECT_GT(a.GetHandle(), 0);
    EXPECT_EQ(a.GetHandle(), b.GetHandle());
    EXPECT_NE(a.GetHandle(), c.GetHandle());
    TProyeccion metres = Named("Lat/Long");
    metres.SetUnidadMetros(true);
    EXPECT_EQ(metres.GetHandle(), 1);
    // The last argument decides whether a difference in units counts.
    EXPECT_TRUE(Misma_Proy(metres, Named("Lat/Long"), false));
    EXPECT_FALSE(Misma_Proy(metres, Named("Lat/Long"), true));

    TProyeccionStock stock(static_cast<unsigned short>(a.GetHandle()));
    EXPECT_TRUE(stock == a);
    stock.Set_Zona_UTM(TZona("33T"));  // its own now
    EXPECT_EQ(Imp(stock), "0,UTM,33,N,");
    // The handle still gives zone 31, so changing the zone of one holder didn't touch the stored
    // projection.
    EXPECT_EQ(Imp(TProyeccionStock(static_cast<unsigned short>(a.GetHandle()))), "0,UTM,31,N,");
    EXPECT_NE(stock.GetHandle(), a.GetHandle());
    // A number that was never given out yields an empty projection and not a failure.
    EXPECT_TRUE(TProyeccionStock(65535).Es_NULL());
}

TEST_F(Proyeccion, ServeSeveralThreads) {
    // One Lambert object serves all threads with alternating datums. Results must equal those
    // computed beforehand exactly, so a value kept for one datum and used for the other would be
    // noticed.
    const TProyeccion lambert = Named("Lambert 93");
    vector2D expected[2];
    for (int datum : {0, 1}) lambert.Coords_a_Proyeccion(barcelona, expected[datum], datum);
    std::atomic<int> wrong = 0;
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; t++)
        threads.emplace_back([&, t] {
            TProyeccion utm;
            for (int i = 0; i < 300; i++) {
                utm.Set_Proyeccion(PROY_UTM);
                // The zone runs through 1 to 60, shifted by one for each thread, so that the
                // threads ask for new and known handles in a mixed order.
                utm.Set_Zona_UTM({1 + (i + t) % 60, 'T'});
                const TProyeccionStock same(static_cast<unsigned short>(utm.GetHandle()));
                wrong += same.Get_Zona_UTM().numero != 1 + (i + t) % 60;
                vector2D v;
                wrong +=
                    !lambert.Coords_a_Proyeccion(barcelona, v, i % 2) || distancia(v, expected[i % 2]) > 0;
            }
        });
    // The count is read only after every thread has ended.
    for (std::thread& t : threads) t.join();
    EXPECT_EQ(wrong, 0);
}

TEST_F(Proyeccion, CarryRectangles) {
    const TProyeccion utm = Named("UTM 31N");
    TRectCoord r, back;
    r.Incrementa(barcelona);
    r.Incrementa(TPuntoCoord(TPuntoGrados(2.5, 41.8)));
    TRectIGd v;
    ASSERT_TRUE(utm.Coords_a_Proyeccion(r, v, -1));
    ASSERT_TRUE(utm.Proyeccion_a_Coords(v, back, -1));
    // Going there and back may widen the rectangle but must not lose its centre.
    EXPECT_TRUE(back.Punto_Interior(r.Centro()));
    EXPECT_LT(back.SW.x, 2.1);  // meridians lean: the rectangle around the rectangle is larger
    EXPECT_NEAR(back.SW.y, 41.4, 0.003);

    TRectCoord world;
    world.Importa_LatLon84(-180, -90, 180, 90);
    // The poles lie at infinity in Mercator, so the rectangle has to be cut. Equal height and
    // width mean it was cut near 85.05 degrees, where the Mercator world is square.
    ASSERT_TRUE(Named("Mercator").Coords_a_Proyeccion(world, v, -1));
    EXPECT_NEAR(v.Alto() / v.Ancho(), 1, 0.001);

    const TProyeccion degrees = Named("Lat/Long");
    TRectCoord imported;
    // The four numbers are left, right, top and bottom.
    imported.Importa_Rect({2, 4, 43, 41}, degrees, 0);
    ASSERT_TRUE(imported.Exporta_Rect(v, degrees));
    EXPECT_TRUE(Near(vector2D(v.left, v.bottom), 2, 41, 1e-6));
    EXPECT_TRUE(Near(vector2D(v.right, v.top), 4, 43, 1e-6));

    const TPuntoCoord inside(TPuntoGrados(3, 42)), outside(TPuntoGrados(5, 42));
    TPuntoCoord crossing;
    // The segment leaves through the eastern edge, at longitude 4. With both ends inside there is
    // no crossing, and the result is false.
    ASSERT_TRUE(imported.Interseccion(inside, outside, crossing, degrees));
    EXPECT_NEAR(crossing.Lon(), 4, 1e-6);
    EXPECT_FALSE(imported.Interseccion(inside, inside, crossing, degrees));

    // The second rectangle lies wholly within the first, so the common part is the second one.
    const TRectCoord common = Interseccion_Rect_Coord(imported, r, degrees);
    ASSERT_TRUE(common.filled);
    EXPECT_TRUE(Near(common.SW, 2.1, 41.4, 1e-6));
    EXPECT_TRUE(Near(common.NE, 2.5, 41.8, 1e-6));
    TRectCoord far;
    far.Incrementa(TPuntoCoord(TPuntoGrados(50, 10)));
    // Rectangles that don't meet give one that isn't filled.
    EXPECT_FALSE(Interseccion_Rect_Coord(imported, far, degrees).filled);
}

TEST_F(Proyeccion, FitAMatrixBetweenTwo) {
    const TProyeccion utm = Named("UTM 31N"), french = Named("Lambert 93");
    const TRectIGd r(450000, 460000, 4710000, 4700000);
    TMatriz3 m;
    // With the same projection and datum on both sides the matrix is the identity.
    ASSERT_TRUE(Crea_Matriz_Transf_Proys(r, utm, 0, utm, 0, m, false));
    EXPECT_EQ(m.m[0][0], 1);
    const TPuntoCoord p(TPuntoUTM(453000, 4702000, TZona("31T")));
    vector2D v;
    french.Coords_a_Proyeccion(p, v, 0);
    // The plain matrix and the projective one must both come within 1 m at a point inside the 10
    // km square, not just at its corners.
    for (const bool trapezoid : {false, true}) {
        ASSERT_TRUE(Crea_Matriz_Transf_Proys(r, utm, 0, french, 0, m, trapezoid));
        EXPECT_EQ(m.projective, trapezoid);
        EXPECT_TRUE(Near(m * vector2D(453000, 4702000), v.x, v.y, 1));
    }
}

TEST_F(Proyeccion, NameTheSquaresOfNationalGrids) {
    // Squares are 100 km wide: 651409, 313177 lies in column 6 and row 3, which leaves 51409 and
    // 13177. Outside the grid the square is "--" and the coordinates stay whole. The case of -5
    // matters because integer division would put it in column 0.
    const struct {
        const char* grid;
        double x, y;
        const char* square;
        double rest_x, rest_y;
    } cases[] = {
        {"BGN (British National Grid)", 651409, 313177, "TG", 51409, 13177},
        {"BGN (British National Grid)", 1600000, 100000, "--", 1600000, 100000},
        {"BGN (British National Grid)", 400000, 2100000, "--", 400000, 2100000},
        {"BGN (British National Grid)", -5, 100000, "--", -5, 100000},
        {"Irish Grid", 315904, 234671, "O", 15904, 34671},
        {"Irish Grid", 415904, 234671, "--", 415904, 234671},
    };
    for (const auto& c : cases) {
        const TProyeccion p = Named(c.grid);
        TPuntoProyZona z;
        vector3D v;
        ASSERT_TRUE(p.Definition()->Proyeccion_a_ProyZona({c.x, c.y, 7}, z));
        EXPECT_STREQ(z.zona, c.square);
        EXPECT_TRUE(Near(z, c.rest_x, c.rest_y));
        // The way back adds the corner of the square again, and adds nothing for "--".
        ASSERT_TRUE(p.Definition()->ProyZona_a_Proyeccion(z, v));
        EXPECT_TRUE(Near(v, c.x, c.y));
    }
}

TEST_F(Proyeccion, ReadMilitaryReferences) {
    const struct {
        const char* text;
        const char* zone;  // null: refused
        double x, y;
    } cases[] = {
        {"31UDQ4825111932", "31U", 448251, 5411932},
        {" 31u dq 48251 11932 ", "31U", 448251, 5411932},
        {"31UDQ48251193", "31U", 448250, 5411930},
        {"4QFJ12", "04Q", 610000, 2320000},
        {"56HLH3355047600", "56H", 333550, 6247600},
        {"33XVG7459943593", "33X", 474599, 8643593},
        {"61UDQ4825111932", nullptr, 0, 0},
        {"31IDQ4825111932", nullptr, 0, 0},
        {"31UIQ4825111932", nullptr, 0, 0},
        {"31USQ4825111932", nullptr, 0, 0},  // no such column in this zone
        {"31UDQ482511193", nullptr, 0, 0},
        {"31UDQ", nullptr, 0, 0},
        {"31UDQ48a5111932", nullptr, 0, 0},
        {"31", nullptr, 0, 0},
        {"", nullptr, 0, 0},
    };
    const TProyeccion mgrs = Named("MGRS");
    for (const auto& c : cases) {
        TPuntoProyZona p;
        ASSERT_EQ(mgrs.Str_a_Proy(c.text, p), c.zone != nullptr) << c.text;
        if (!c.zone) continue;
        EXPECT_STREQ(p.zona, c.zone);
        EXPECT_TRUE(Near(p, c.x, c.y)) << c.text;
        TPuntoCoord place;
        // The reference also has to lead to the same UTM point by way of geographic coordinates.
        ASSERT_TRUE(mgrs.ProyZona_a_Coords(p, place, -1));
        TPuntoUTM u;
        place.A_UTM(u);
        EXPECT_TRUE(Near(u, c.x, c.y, 0.1)) << c.text;
    }
    TPuntoProyZona p;
    p.x = 448251.9, p.y = 6777217.9, p.zona = "31U";
    DString t;
    EXPECT_TRUE(mgrs.Proy_a_Str(p, t));
    EXPECT_EQ(std::string(t).substr(10), "77217");  // cut, not rounded
    // The zone text may include the square; x and y then count from its corner, and 48251 in DQ
    // becomes 448251.
    p.x = 48251, p.y = 11932, p.zona = "31UDQ";
    TPuntoCoord place;
    TPuntoUTM u;
    ASSERT_TRUE(mgrs.ProyZona_a_Coords(p, place, -1));
    place.A_UTM(u);
    EXPECT_TRUE(Near(u, 448251, 5411932, 0.1));
}

// A point given in another zone, or on the other side of the equator, keeps its place.
TEST_F(Proyeccion, BringUtmPointsIntoTheirZone) {
    const TProyeccion p = Named("UTM 31N");
    vector3D v, w;
    // The same place is given once directly as a UTM point of zone 30 and once by way of
    // TPuntoCoord; the two routes must agree within 3 cm.
    ASSERT_TRUE(p.Coords_a_Proyeccion(TPuntoCoordE(TPuntoUTM(700000, 4600000, TZona("30T"))), v, -1));
    TPuntoCoord place(TPuntoUTM(700000, 4600000, TZona("30T")));
    ASSERT_TRUE(p.Coords_a_Proyeccion(place, w, -1));
    EXPECT_TRUE(Near(v, w.x, w.y, 0.03));
    ASSERT_TRUE(p.Coords_a_Proyeccion(TPuntoCoordE(TPuntoUTM(400000, 9990000, TZona("31M"))), v, -1));
    // Southern northings start at 10000000, so 9990000 is -10000 when counted from the equator in
    // the northern zone.
    EXPECT_TRUE(Near(v, 400000, -10000));
    TPuntoProyZona z;
    // The zone text has no letter here, so the hemisphere comes from norte.
    z.x = 400000, z.y = 9990000, z.zona = "31", z.norte = false;
    ASSERT_TRUE(p.Definition()->ProyZona_a_Proyeccion(z, v));
    EXPECT_TRUE(Near(v, 400000, -10000));
}

TEST_F(Proyeccion, LeavePointsThatHaveNoPlaceInThem) {
    TPuntoCoordE pole(TPuntoGrados(2, -90));
    // The south pole has no finite place in Mercator. After a refusal the point must keep both its
    // old type and its old coordinates.
    EXPECT_FALSE(pole.Set_Tipo_Coords(PROY_Mercator, true));
    EXPECT_EQ(pole.Tipo(), PROY_LatLon);
    EXPECT_TRUE(Near(pole, 2, -90));
}

TEST_F(Proyeccion, MeasureFromTheCentreOfTheEarth) {
    const TProyeccionECEF ecef, sphere(PROY_ECEF_Sphere);
    vector3D v;
    TPuntoGrados g;
    // Published for Paris, 48.8562 N 2.3508 E, 67.4 m
    ASSERT_TRUE(ecef.Grados_a_Proyeccion({2.3508, 48.8562, 67.4f}, v, -1));
    EXPECT_TRUE(Near(v, 4200952.55, 172458.61, 60));
    EXPECT_NEAR(v.z, 4780066.2, 60);
    ASSERT_TRUE(ecef.Proyeccion_a_Grados(v, g, -1));
    EXPECT_TRUE(Near(g, 2.3508, 48.8562, 1e-9));
    EXPECT_NEAR(g.alt, 67.4, 1e-3);
    // The y axis leaves the Earth on the equator at 90 E.
    ASSERT_TRUE(ecef.Proyeccion_a_Grados({0, 6378137, 0}, g, -1));
    EXPECT_TRUE(Near(g, 90, 0));
    // On the polar axis x and y are both 0, which leaves the longitude undefined, so the point is
    // refused.
    EXPECT_FALSE(ecef.Proyeccion_a_Grados({0, 0, 6356752}, g, -1));
    // On the sphere the pole is as far from the centre as the equator, 6378137 m; on the ellipsoid
    // it would be about 6356752 m.
    ASSERT_TRUE(sphere.Grados_a_Proyeccion({0, 90, 0}, v, -1));
    EXPECT_NEAR(v.z, 6378137, 1e-3);
}
