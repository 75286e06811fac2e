/*
 * Feeds short texts, written out here, to the readers of three zone and map formats and compares
 * the polylines that come out with positions, layers and limits worked out beforehand. The fixture
 * gives each test its own set of polylines and header, which a reader fills from a file made on
 * the spot. For one format the way back is tried as well: the set that was read is written out,
 * and the new file is read into a second set, so the steps of that test depend on their order.
 */
#include "base/TRegistroUsuario.h"
#include "formats/WithFormats.h"
#include "formats/zones/ZoneFiles.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

class Zones : public WithFormats {
protected:
    TCjtoPolilineasCoords features;
    ZoneHeader header;
};

// The limits mix units and references on purpose, and all of them end in metres: 500ft is 152.4,
// FL95 is 9500 feet or 2895.6, and 9000 without a unit is feet too, 2743.2. UNL has no number of
// its own and becomes 20000.
constexpr const char* kAirspaces =
    "* a comment\nAC C\nAN TMA 1\nAL 500ft\nAH FL95\nSB 255,0,0\nDP 41:30:15N 002:05:30E\nDP 41:40.5 S 2:05 "
    "W *moved\n"
    "DP 41:30:15 NE 002:05:30 E\n\n"
    "AC UNC\nAY R\nAL 800 m AGL\nAH UNL\nV X=41:00:00 N 003:00:00 E\nDC 1\n"
    "AC D\nAL FL65\nAH 9000 MSL\nV D=-\nDA 2,90,180\n";

TEST_F(Zones, AirspacesHaveTheirTrueLimits) {
    ASSERT_TRUE(Lee_OpenAir(features, header, files.Set("a.txt", kAirspaces), error, false, nullptr));
    ASSERT_EQ(features.Numero(), 3);
    const struct {
        int layer;
        float floor, ceiling;
    } expected[] = {{10040, 152.4f, 2895.6f}, {10020, 800, 20000}, {10034, 1981.2f, 2743.2f}};
    for (int i = 0; i < 3; i++) {
        EXPECT_EQ(features[i].capa_id, expected[i].layer);
        EXPECT_FLOAT_EQ(features[i].attr_lines->altura, expected[i].floor);
        EXPECT_FLOAT_EQ(features[i].attr_lines->altura_techo, expected[i].ceiling);
    }
    EXPECT_STREQ(features[0].nombre, "Class C TMA 1 AL 500ft AH FL95");
    EXPECT_EQ(features[0].tipo, POLIL__POLIGONO);
    // Minutes may carry decimals: 41:40.5 S is 41 + 40.5 / 60 = 41.675, negative for the south.
    // The third DP, with NE for a hemisphere, gives no vertex and does not spoil the airspace.
    EXPECT_THAT(features[0].Vertices(), ElementsAre(LiesAt(41.504167, 2.091667), LiesAt(-41.675, -2.083333)));
    for (const TPuntoCoord& vertex : features[1].Vertices())
        EXPECT_NEAR(Distancia(vertex, At(0, 0)), 1852, 10);
    // The third airspace names no centre and keeps the one of the circle before it. D=- turns the
    // arc from 90 to 180 anticlockwise, over 270 degrees, so a third of its points on it stands
    // due north, 2 miles or 0.033 degrees above 41. Clockwise it would stay south of the centre.
    const std::span<const TPuntoCoord> arc = features[2].Vertices();
    EXPECT_GT(arc[arc.size() / 3].Lat(), 41.02);  // the long way round, by the north
}

TEST_F(Zones, AnAirspaceIsClosedAndAnAirwayIsNot) {
    const char* const text =
        "AC R\nAH FL95\nDY 41:00:00N 2:00:00E\nDY 42:00:00N 2:00:00E\nDY 42:00:00N 3:00:00E\n"
        "AC R\nAH FL95\nDP 41:00:00N 2:00:00E\nDP 42:00:00N 2:00:00E\nDP 42:00:00N 3:00:00E\n";
    ASSERT_TRUE(Lee_OpenAir(features, header, files.Set("a.txt", text), error, false, nullptr));
    // Points given by DY make an airway, which keeps its three vertices; those given by DP make an
    // area, where the first vertex is repeated at the end.
    EXPECT_EQ(features[0].Vertices().size(), 3u);
    EXPECT_THAT(features[1].Vertices(),
                ElementsAre(LiesAt(41, 2), LiesAt(42, 2), LiesAt(42, 3), LiesAt(41, 2)));
    VectorP<TElementoGPS> above(1, 1, false);
    // TPuntoGrados takes the longitude first. At latitude 41.8 the triangle spans longitudes 2 to
    // 2.8, so 2.2 lies inside, and the airway with the same corners must not be found there.
    EXPECT_TRUE(features.Busca_Objetos_en(TPuntoCoord(TPuntoGrados(2.2, 41.8)), 1, above));
    ASSERT_EQ(above.Numero(), 1);
    EXPECT_EQ(&above[0], &features[1]);
}

// One degree is 11930465 units, a full circle being 2 to the power of 32, so 489149053 is 41
// degrees. The D records hold offsets: the line goes on from 41, 3 by one degree north and one
// west, to 42, 2.
constexpr const char* kDbx =
    "\"[DEF]\"\n\"Max Nord=\",42.0\n\"Max Sued=\",41.0\n\"Max Ost =\",4.0\n\"Max West=\",3.0\n\n"
    "\"[Orte]\"\n1,489149053,35791394,120,0,0,\"Town, old\"\n"
    "\"[Linien]\"\n\"L00001\",489149053,35791394,67,2,\"000274\",\"Road\"\n\"D00002\",11930465,-11930465\n"
    "\"[Flaechen]\"\n\"F00001\",489149053,35791394,75\n\"D00002\",1000,0\n\"D00003\",0,1000\n";

TEST_F(Zones, DbxIsReadAndInPrototypeModeWritten) {
    const TStringNomFitx file = files.Set("a.dbx", kDbx);
    // With true for the fifth argument just the header is read: the outline is there, but no
    // polyline.
    ASSERT_TRUE(Lee_DBX(features, header, file, error, true, nullptr));
    EXPECT_EQ(features.Numero(), 0);
    EXPECT_THAT(header.outline, ElementsAre(LiesAt(42, 3), LiesAt(42, 4), LiesAt(41, 4), LiesAt(41, 3)));

    ASSERT_TRUE(Lee_DBX(features, header, file, error, false, nullptr));
    ASSERT_EQ(features.Numero(), 3);
    EXPECT_STREQ(features[0].nombre, "Town, old");
    EXPECT_EQ(features[2].capa_id, 15000);

    EXPECT_FALSE(Grava_DBX(features, header.bounds, file, error, nullptr));
    // The mode is global, so it is set back right after the one call that needs it.
    Registro.SetPrototypeMode(true);
    EXPECT_TRUE(Grava_DBX(features, header.bounds, file, error, nullptr));
    Registro.SetPrototypeMode(false);
    TCjtoPolilineasCoords lines;
    // The writer was given the name of the source but leaves its result beside it, as a.dbx2. Of
    // the place, the line and the area, the line alone comes back.
    ASSERT_TRUE(Lee_DBX(lines, header, files / "a.dbx2", error, false, nullptr));
    ASSERT_EQ(lines.Numero(), 1);
    EXPECT_EQ(lines[0].capa_id, 3010);
    EXPECT_THAT(lines[0].Vertices(), ElementsAre(LiesAt(41, 3), LiesAt(42, 2)));
}

// Coordinates are longitude, latitude and perhaps an altitude; the lone 7 between the two points
// is no pair and must be passed over.
constexpr const char* kGml =
    "<ResultCollection><gml:featureMember><road><rtn1>N-340</"
    "rtn1><gml:multiLineStringProperty><x><gml:coordinates>"
    "2.1,41.5,100 7 "
    "2.2,41.6</gml:coordinates></x></gml:multiLineStringProperty></road></gml:featureMember></"
    "ResultCollection>";

TEST_F(Zones, Gml) {
    EXPECT_FALSE(Lee_GML(features, header, files.Set("a.gml", "<ResultCollection/>"), error, false, nullptr));
    ASSERT_TRUE(Lee_GML(features, header, files.Set("a.gml", kGml), error, false, nullptr));
    EXPECT_STREQ(features[0].nombre, "N-340");
    EXPECT_THAT(features[0].Vertices(), ElementsAre(LiesAt(41.5, 2.1), LiesAt(41.6, 2.2)));
}

}  // namespace
