/*
 * Compares areas, inside tests, cuts, simplification and searches along lines with the GEOS
 * library or with figures that can be worked out by hand. The main subject is a country with lakes
 * and islands, built once as a polygon of the set and once as a GEOS shape; both go through the
 * same operation and must then agree in area and over a grid of places. Smaller features cover
 * single methods, and a last test sends features without any extent through nearly everything.
 * GEOS works on a flat plane, while the areas here are those on the ground, so comparisons allow
 * for the scale of the projection.
 */
#include <geos_c.h>

#include <random>

#include "WithFeatures.h"
#include "polylines/feature/Pieces.h"
#include "polylines/feature/TPolilinea3D.h"

class Geometry : public WithFeatures {
protected:
    using Shape = std::unique_ptr<GEOSGeometry, decltype(&GEOSGeom_destroy)>;
    // Takes over a shape made by GEOS and frees it when it goes out of scope. Shapes must be gone
    // before finishGEOS, which holds for locals of a test, as the fixture is destroyed after them.
    static Shape Own(GEOSGeometry* shape) { return {shape, GEOSGeom_destroy}; }
    Geometry() { initGEOS(nullptr, nullptr); }
    ~Geometry() override { finishGEOS(); }

    // Land with two lakes, an island in one of them and another off the coast; one lake runs the other way.
    TPolilineaCoords& Country() {
        // Reversing this lake gives the two lakes opposite directions, so a ring can't be taken
        // for a hole by its direction alone.
        Spots lake = Square(600, 100, 300);
        std::ranges::reverse(lake);
        return Polygon(
            {Square(0, 0, 1000), Square(100, 500, 400), lake, Square(200, 600, 100), Square(1200, 0, 200)});
    }
    // The same country for GEOS, which wants each lake listed under its land, and the island in
    // the lake as a polygon of its own.
    static Shape CountryShape() {
        return Own(GEOSGeomFromWKT(
            "MULTIPOLYGON(((0 0,0 1000,1000 1000,1000 0,0 0),(100 500,100 900,500 900,500 500,100 500),"
            "(600 100,600 400,900 400,900 100,600 100)),((200 600,200 700,300 700,300 600,200 600)),"
            "((1200 0,1200 200,1400 200,1400 0,1200 0)))"));
    }
    void ExpectSame(TPolilineaCoords& polygon, const Shape& shape) {
        // The sign of the area only tells the direction of the rings, so it is dropped. The
        // squared scale turns the area on the ground into that on the plane: 1000000 less 160000
        // and 90000 for the lakes, plus 10000 and 40000 for the islands, makes 800000 for the
        // untouched country.
        double area;
        GEOSArea(shape.get(), &area);
        EXPECT_NEAR(std::abs(polygon.Area()) * 0.9996 * 0.9996, area, 60);  // UTM's scale
        // The grid starts at -25 in steps of 50, while all edges lie at multiples of 100. No place
        // comes nearer than 25 metres to an edge, where the two libraries could rightly differ.
        for (int east = -25; east < 1500; east += 50)
            for (int north = -25; north < 1100; north += 50)
                ASSERT_EQ(polygon.Punto_Interior(At(east, north)),
                          GEOSContains(shape.get(), Own(GEOSGeom_createPointFromXY(east, north)).get()) == 1)
                    << east << ' ' << north;
    }
};

TEST_F(Geometry, AreaAndInsideGoRingByRing) {
    TPolilineaCoords& country = Country();
    ExpectSame(country, CountryShape());
    EXPECT_GT(country.Area(), 0);
    // Reversing changes the sign of the area, but not its size or what lies inside.
    country.Invertir();
    EXPECT_LT(country.Area(), 0);
    ExpectSame(country, CountryShape());
    // A click on land finds the country, and one in the reversed lake does not.
    EXPECT_EQ(Pick(50, 300, 1, true), 0);
    EXPECT_EQ(Pick(750, 250, 1, true), -1);
}

TEST_F(Geometry, AnEighthOfTheEarthHasItsArea) {
    TPolilineaCoords octant;
    // The corners are pairs of longitude and latitude. The two at latitude 90 are the same place,
    // the pole, so the shape is a triangle bounded by the equator and two meridians.
    ASSERT_TRUE(octant.CreatePolygonDegreesStr("0,0,0,90,90,90,90,0"));
    EXPECT_NEAR(octant.Area() / (510065621.724e6 / 8), 1, 1e-6);
}

TEST_F(Geometry, AnAreaAcrossThe180thMeridianReachesUpToItFromEitherSide) {
    TPolilineaCoords area;
    // The area is 0.2 degrees wide, not 359.8: the short way across the meridian counts, though
    // the longitudes change their sign there.
    ASSERT_TRUE(area.CreatePolygonDegreesStr("179.9,-17,-179.9,-17,-179.9,-16.8,179.9,-16.8"));
    for (const auto& [longitude, inside] :
         {std::pair(179.95, true), {-179.95, true}, {179.8, false}, {0, false}}) {
        TPuntoCoord place;
        place.SetDegrees(longitude, -16.9);
        EXPECT_EQ(area.Punto_Interior(place), inside) << longitude;
        EXPECT_TRUE(!inside || area.rect.Punto_Interior(place))
            << longitude << ": found in a view of this place";
        for (const int projection : {0, Named("Mercator").GetHandle()}) {
            TDatosBuscarPunto edge{.proyeccion = uint16_t(projection),
                                   .flags = TDatosBuscarPunto::Segments,
                                   .dist_max = 1000,
                                   .punto = {}};
            // This is 0.005 degrees, about 550 metres, north of the southern edge and so within
            // reach of it. The place at 179.8 is some ten kilometres from the nearest corner and
            // must find nothing.
            place.SetDegrees(longitude, -16.995);
            EXPECT_EQ(area.Localiza_Punto_Polilinea(place, edge), inside) << longitude << " " << projection;
        }
    }
}

TEST_F(Geometry, PolygonsAreJoinedAndCut) {
    // The same square as the one given to the set below, from (400, 300) to (1300, 1200). It cuts
    // through land, a lake and the coastal island.
    const Shape window = Own(GEOSGeomFromWKT("POLYGON((400 300,400 1200,1300 1200,1300 300,400 300))"));
    for (const auto& [operation, reference] : {std::pair(POLY_Union, &GEOSUnion),
                                               {POLY_Difference, &GEOSDifference},
                                               {POLY_Intersection, &GEOSIntersection}}) {
        TPolilineaCoords& country = Country();
        // The country itself becomes the result, so each operation starts with a new one.
        ASSERT_TRUE(country.Unifica_Poligonos(Polygon({Square(400, 300, 900)}), operation));
        ExpectSame(country, Own(reference(CountryShape().get(), window.get())));
    }
}

TEST_F(Geometry, RingsAreFoundAndFollowEdits) {
    TPolilineaCoords& polygon =
        Polygon({{{0, 0}, {0, 90}, {90, 90}, {90, 0}, {0, 0}, {10, 10}, {10, 20}, {20, 20}, {10, 10}}});
    // The corners come as one list. A ring ends where its first corner appears again, which splits
    // the nine entries into 5 and 4.
    polygon.CalculaPolyCounts();
    EXPECT_THAT(Rings(polygon), ElementsAre(5, 4));
    TPuntoCoord added = At(45, 95);
    // Asks Click_Edit to find the side for the new corner and to return its index. The place is
    // nearest to the side between corners 1 and 2, so it becomes number 2.
    long long index = TPolilineaCoords::kFindPlace;
    ASSERT_TRUE(polygon.Click_Edit(added, index, nullptr, error, plane));
    EXPECT_EQ(index, 2);
    EXPECT_FALSE(polygon.Elimina_SubObjeto(6));
    EXPECT_TRUE(polygon.Elimina_SubObjeto(7));
    polygon.Invertir();
    // The outer ring has gained a corner and the hole has lost one. Reversing turns each ring
    // within its own range, so the counts keep their order.
    EXPECT_THAT(Rings(polygon), ElementsAre(6, 3));
    polygon.Elimina_Islas();
    EXPECT_THAT(Rings(polygon), ElementsAre(6));
}

TEST_F(Geometry, ReversingARoadKeepsBansAtTheirJunctions) {
    TPolilineaCoords& road = Line({{0, 0}, {100, 0}});
    road.sentido = 1;
    TExtRoutingInfo& info = road.RoutingInfo();
    info.start_restrict_1 = 7, info.left_start_adress = 3, info.left_postcode = "08001";
    // The start becomes the end and left becomes right. A ban belongs to the junction, so the 7
    // moves from start to end, and the house number changes both side and end.
    road.Invertir();
    EXPECT_EQ(std::tuple(road.sentido, info.start_restrict_2, info.end_restrict_1, info.right_end_adress),
              std::tuple(-1, 0, 7, 3));
    EXPECT_STREQ(info.right_postcode, "08001");
}

TEST_F(Geometry, TheNearestPartOfALongLineIsFound) {
    Spots zigzag;
    // Corners alternate between 0 and 100 metres north, so each of the 1999 segments is 141.42
    // metres long.
    for (int i = 0; i < 2000; i++) zigzag.emplace_back(i * 100, i % 2 * 100);
    TPolilineaCoords& line = Line(zigzag);
    // Takes the first and last segments and several next to multiples of 64.
    for (const int i : {0, 63, 64, 65, 1279, 1983, 1998}) {
        TDatosBuscarPunto search;
        search.proyeccion = plane;
        search.flags =
            TDatosBuscarPunto::Vertices | TDatosBuscarPunto::Segments | TDatosBuscarPunto::WantDistance;
        // Three metres above the middle of segment i, which is i and a half segments from the
        // start. The tolerance grows with i, because the error of the scale adds up along the
        // line.
        ASSERT_TRUE(line.Localiza_Punto_Polilinea(At(i * 100 + 50, 53), search));
        EXPECT_EQ(search.idx_segmento, i);
        EXPECT_NEAR(search.dist_origen, (i + 0.5) * 141.42, 3 + i * 0.4);
        // Five metres beyond the corner itself, above the upper ones and below the lower ones.
        ASSERT_TRUE(line.Localiza_Punto_Polilinea(At(i * 100, i % 2 ? 105 : -5), search));
        EXPECT_EQ(search.idx_punto, i);
        EXPECT_FALSE(line.Localiza_Punto_Polilinea(At(i * 100, 120), search));
    }
}

TEST_F(Geometry, PlacesAlongALine) {
    TPolilineaCoords& line = Line({{0, 0}, {0, 100}, {100, 100}, {200, 100}});
    TPolilineaCoords across, within;
    // The line is 300 metres long. The part from 50 to 150 metres includes the corner at 100,
    // while the one from 20 to 40 has no corner between its new ends.
    line.CopiaTramoA(across, 50, 150);
    line.CopiaTramoA(within, 20, 40);
    EXPECT_EQ(SpotsOf(across), (Spots{{0, 50}, {0, 100}, {50, 100}}));
    EXPECT_EQ(SpotsOf(within), (Spots{{0, 20}, {0, 40}}));

    TPuntoCoord place;
    float heading;
    ASSERT_TRUE(line.Extrapola_Posicion(100, place, heading, {}, {}));
    // At 100 metres the line turns from north to east, and exactly on the corner the heading is
    // halfway between the two.
    EXPECT_NEAR(heading, M_PI / 4, 0.01);
    EXPECT_FALSE(line.Extrapola_Posicion(301, place, heading, {}, {}));
    ASSERT_TRUE(line.Get_Coords_Prop_Geocoding(0.5, false, place));
    // Half of the 300 metres is 150, which is 50 metres past the first turn.
    EXPECT_EQ(SpotOf(place), Spot(50, 100));
    line.SetTipoDatoAux(TPolilineaCoords::kKilometreValues);
    // Kilometre 12 is at vertex 2, (100, 100), so 12.03 is 30 metres further along.
    line.SetEditStringParam(2, "12");
    ASSERT_TRUE(line.Get_Coords_Pk(12.03, place));
    EXPECT_EQ(SpotOf(place), Spot(130, 100));
}

TEST_F(Geometry, SimplifyingKeepsWhatGeosKeeps) {
    std::mt19937 random(1);
    Spots walk{{0, 0}};
    std::string text = "LINESTRING(0 0";
    // Builds the same line for both libraries; the two must stay in step for the number of corners
    // to be comparable.
    for (int i = 1; i < 300; i++) {
        walk.emplace_back(i * 1000 + int(random() % 500), walk.back().second + int(random() % 2001) - 1000);
        text += "," + std::to_string(walk.back().first) + " " + std::to_string(walk.back().second);
    }
    TPolilineaCoords& line = Line(walk);
    line.Reduccion_Douglas_Peucker(utm, 700, 0);
    EXPECT_EQ(line.puntos.Numero(),
              GEOSGetNumCoordinates(
                  Own(GEOSSimplify(Own(GEOSGeomFromWKT((text + ")").c_str())).get(), 700)).get()));

    TPolilineaCoords& land = Polygon({Square(0, 0, 1000), Square(10, 10, 5), Square(500, 500, 100)});
    // The hole of 25 square metres is below the limit of 400 and goes; the one of 10000 stays.
    // False means that the polygon is still worth keeping, and true below that nothing of it is.
    EXPECT_FALSE(land.Reduccion_Douglas_Peucker(utm, 20, 400));
    EXPECT_THAT(Rings(land), ElementsAre(5, 5));
    TPolilineaCoords& county = Polygon({Square(-50, 0, 5), Square(0, 0, 1000)});  // an islet comes first
    EXPECT_FALSE(county.Reduccion_Douglas_Peucker(utm, 20, 400));
    EXPECT_NEAR(std::abs(county.Area()), 1e6, 1e4);
    EXPECT_TRUE(Polygon({Square(0, 0, 7)}).Reduccion_Douglas_Peucker(utm, 1, 100));
}

TEST_F(Geometry, ARectangleCutsLinesAndPolygons) {
    const TRectCoord box(At(0, 0), At(100, 100));
    VectorP<TPolilineaCoords> pieces;
    // The line leaves the box at (100, 20) and comes back at (100, 80), so it makes two pieces,
    // each with the name of the road. Pieces are added to those already there, and the last
    // polygon, which is wholly outside, adds none.
    Recorta_Poligono(Line({{-50, 20}, {150, 20}, {150, 80}, {50, 80}, {50, 150}}, 1, "road"), box, pieces);
    Recorta_Poligono(Polygon({Square(50, 50, 100)}), box, pieces);
    Recorta_Poligono(Polygon({Square(500, 50, 100)}), box, pieces);
    ASSERT_EQ(pieces.Numero(), 3);
    EXPECT_EQ(SpotsOf(pieces[0]), (Spots{{0, 20}, {100, 20}}));
    EXPECT_EQ(SpotsOf(pieces[1]), (Spots{{100, 80}, {50, 80}, {50, 100}}));
    EXPECT_STREQ(pieces[1].nombre, "road");
    EXPECT_NEAR(std::abs(pieces[2].Area()), 2500, 10);

    // Only lines are to be joined, so the polygon is taken off first. The pieces don't touch, and
    // the join bridges the gap along the edge of the box.
    pieces.EliminaUltim();
    Une_Polilineas(pieces);
    EXPECT_EQ(SpotsOf(pieces[0]), (Spots{{0, 20}, {100, 20}, {100, 80}, {50, 80}, {50, 100}}));
}

TEST_F(Geometry, DegenerateFeaturesPassThroughEverything) {
    // No corners, one, two and six equal ones, each as four kinds of feature: 16 in all, which
    // stay in the set for the calls at the end.
    for (const Spots& spots : {Spots{}, Spots{{0, 0}}, Spots(2, {0, 0}), Spots(6, {0, 0})})
        for (const ETipoPolil kind : {POLIL__LINEA, POLIL__POLIGONO, POLIL__POLIGTRANGS, POLIL__PUNTO}) {
            TPolilineaCoords& f = Line(spots);
            f.tipo = kind;
            TPolilineaCoords other;
            TPuntoCoord p = At(0, 0);
            TPolilinea3Drel lifted;
            VectorP<TPolilineaCoords> pieces;
            float heading;
            int a, b;
            // Only here are results expected: nothing has an area, a length or an inside. The
            // calls that follow just have to return.
            EXPECT_EQ(f.Area(), 0);
            EXPECT_EQ(f.Calcula_Longitud(), 0);
            EXPECT_FALSE(f.Punto_Interior(p));
            f.Pinta(view, PAINT_Editing, 0, -1, nullptr, true),
                f.Pinta(view, PAINT_Arrow, -1, -1, nullptr, true);
            f.Localiza_Segmento_Polilinea(p, a, b, 0, plane), f.Contact(f), f.RumboPunto(1, -1);
            f.Extrapola_Posicion(0, p, heading, p, p), f.Get_Coords_Prop_Geocoding(0.5, false, p),
                f.Get_Coords_Pk(0, p);
            f.CopiaTramoA(other, 0, 1), f.Exporta_vector3d(lifted, utm, 0), f.CalculaPolyCounts(),
                f.Invertir();
            Recorta_Poligono(f, {At(-9, -9), At(9, 9)}, pieces);
            // From here on the feature itself is changed, so these calls come after the
            // measurements.
            f.DetallaRectasInsertando(1), f.Reduccion_Douglas_Peucker(utm, 1, 1), f.Elimina_Islas();
            f.Anyade_Puntos_Final(other), f.Separate_Por(0, other, -1), f.Quitar_Puntos_Repetidos();
            f.Unifica_Poligonos(f, POLY_Union);
        }
    // Paints and simplifies the whole set, with every feature in the state the loop left it in.
    set.Pinta(view);
    set.Simplifica_Mapa(1, monitor, plane);
}
