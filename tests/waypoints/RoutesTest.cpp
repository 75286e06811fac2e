// Routes: measures, editing, copies and files.
#include "document/WithDocument.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "geo/positions/Distances.h"
#include "support/Mutations.h"

// Checks route measuring, editing, cloning and file round trips against a small square whose
// length, area and bearings can be worked out by hand. SetUp rebuilds the open route A-B-C-D
// before each test, so tests may edit it freely. Near the equator a tenth of a degree is almost
// equally long both ways, which lets one side length serve as the yardstick within one percent.
// The last test builds its own degenerate route instead.
class Routes : public WithDocument {
protected:
    TRuta route;

    void SetUp() override {
        WithDocument::SetUp();
        // Clockwise around a tenth of a degree, across the edge of a UTM zone.
        route.Anyade_coord(Place(5.95, 0), "A");
        route.Anyade_coord(Place(5.95, 0.1), "B");
        route.Anyade_coord(Place(6.05, 0.1), "C");
        route.Anyade_coord(Place(6.05, 0), "D");
    }

    // Joins the names in route order, so one string comparison checks both count and order; this
    // stays unambiguous while names are single letters.
    static std::string Names(const TRuta& some) {
        std::string names;
        for (const TBaliza& waypoint : some) names += waypoint.nombre.c_str();
        return names;
    }
    const double side = Distancia(Place(5.95, 0), Place(5.95, 0.1));
};

TEST_F(Routes, AreMeasured) {
    const float altitudes[] = {100, TBaliza::kNoAltitude, 400, 300};
    for (int i = 0; i < route.Numero(); i++) route[i].Coord.alt = altitudes[i];
    // Three legs, not four: the way back from D to A is not part of the length, though the area
    // below is that of the closed square, positive for clockwise.
    EXPECT_NEAR(route.Distancia_Total(), 3 * side, side * 0.01);
    EXPECT_NEAR(route.Area_Signed(), side * side, side * side * 0.01);
    // Legs count from 1, so leg 2 is B to C, due east.
    EXPECT_NEAR(route.Rumbo_Tramo(2), std::numbers::pi / 2, 0.01);
    EXPECT_EQ(route.Altura_Min(), 100);
    // The unknown altitude is skipped: 100 to 400 adds 300, and the descent to 300 adds nothing.
    // The displayed field is stricter and shows a dash.
    EXPECT_EQ(route.Ascension_Acumulada(), 300);
    const auto shown = [&](TEnumCampo field) {
        TValCampo value;
        route.Retorna_Val_Campo_Global1(field, value, false, true);
        return std::string(value.texto.View());
    };
    EXPECT_EQ(shown(CAMPO_TrackTotalClimb), "-");  // nobody knows how high the second one lies
    EXPECT_EQ(shown(CAMPO_TrackHighestAltitude), "400 m");
    EXPECT_EQ(shown(CAMPO_TrackAltitudeFromStartToEnd), "200 m");
    route[3].Coord.alt = TBaliza::kNoAltitude;
    EXPECT_EQ(shown(CAMPO_TrackAltitudeFromStartToEnd), "-");
    EXPECT_EQ(shown(CAMPO_TrackAltitudeRange), "300 m");
    route[2].Coord.alt = TBaliza::kNoAltitude;  // only one is left
    EXPECT_EQ(shown(CAMPO_TrackAltitudeRange), "-");
    EXPECT_EQ(shown(CAMPO_TrackHighestAltitude), "100 m");
    for (TBaliza& waypoint : route) waypoint.Coord.alt = TBaliza::kNoAltitude;
    EXPECT_EQ(shown(CAMPO_TrackHighestAltitude), "-");
}

TEST_F(Routes, ALegToTheNorthIsToldAs000) {
    // The slightly western leg bears about 359.94°, which would round to 360 and must still be
    // shown as 000.
    for (const double west : {0.0, 0.0001}) {
        DString hint;
        String_Distancia_Rumbo_S(Place(5.95, 0), Place(5.95 - west, 0.1), hint);
        EXPECT_GE(hint.strstr("= 000°"), 0) << hint.c_str();
    }
}

TEST_F(Routes, DistancesFollowEdits) {
    const double before = route.Distancia_Total();
    // The point lies just north of the middle of B-C, so it lands at index 2 and the detour adds
    // roughly 220 m.
    ASSERT_TRUE(route.Inserta_Waypoint_Coord(Place(6, 0.11)));
    EXPECT_LT(Distancia(route[2].Coord, Place(6, 0.11)), 1);
    EXPECT_GT(route.Distancia_Total(), before + 100);
    route.Elimina_Baliza(2);
    route.Inversion_Total();
    EXPECT_EQ(Names(route), "DCBA");
    EXPECT_NEAR(route.Distancia_Total(), before, 0.1);
    TPuntoCoord further = Place(6.05, -0.1);
    // After the reversal the first waypoint is D, next to C. Moving it a further 0.1° south
    // doubles that leg, so the total grows by one side.
    route[0].Desplaza_a(further);
    EXPECT_NEAR(route.Distancia_Total(), before + side, 1);
}

TEST_F(Routes, ACloneIsEqualInEverything) {
    route.SetColor(TColorIG(1, 2, 3));
    route.width = 7, route.widthMetres = 40, route.faiMode = TRuta::FaiTriangle;
    TRuta copy;
    TElementoGPS::TParamsClonate into{OBJ_Route, &copy};
    ASSERT_TRUE(route.Clonate(into));
    EXPECT_EQ(Names(copy), Names(route));
    EXPECT_EQ(std::tie(copy.color, copy.width, copy.widthMetres, copy.faiMode),
              std::tie(route.color, route.width, route.widthMetres, route.faiMode));
    // Copied waypoints must point to their new route, not to the source.
    EXPECT_EQ(copy[0].padre, &copy);
}

TEST_F(Routes, AreSavedAndReadBack) {
    route.SetColor(TColorIG(10, 20, 30));
    for (const std::string_view name : {"Up, and down.rte", "Up, and down.gpx"}) {
        ASSERT_TRUE(route.GravateComo((raiz / name).c_str(), error)) << error.c_str();
        TRuta back;
        ASSERT_TRUE(back.Lee((raiz / name).c_str(), error)) << error.c_str();
        EXPECT_EQ(Names(back), "ABCD");
        EXPECT_NEAR(back.Distancia_Total(), route.Distancia_Total(), 0.1);
        // Colour has to survive only in the rte file; for gpx a difference is accepted.
        EXPECT_TRUE(back.color == route.color || name.ends_with("gpx"));
        // Results of reading damaged contents are not checked; the reader just has to come back
        // from each one.
        ForEachMutatedFile(name.data(), Lee(raiz / name), 150,
                           [&](const TStringNomFitx& file) { TRuta().Lee(file, error); });
    }
}

TEST_F(Routes, InAMagellanFileFindTheirWaypointsByPlainNames) {
    const char* const names[] = {"山", "Ñ1", "É1", "Hut, old "};
    for (int i = 0; i < 4; i++) route[i].nombre = names[i];
    const DString magellan = DString("/subtipo=") << int(ST_RTE_Magellan);
    ASSERT_TRUE(route.GravateComo((raiz / "m.rte").c_str(), error, nullptr, magellan)) << error.c_str();
    // Names become 1, 12, 13 and HUT  OLD: clashing ones get a distinguishing digit, and the
    // comma, which separates fields here, turns into a blank.
    EXPECT_THAT(Lee(raiz / "m.rte"), testing::HasSubstr("$PMGNRTE,1,1,c,1,m,1,ai,12,ai,13,ai,HUT  OLD,ai*"));
    TRuta back;
    ASSERT_TRUE(back.Lee((raiz / "m.rte").c_str(), error)) << error.c_str();
    ASSERT_EQ(back.Numero(), 4);
    // Names have changed on the way, so positions show whether each route entry found its own
    // waypoint.
    for (int i = 0; i < 4; i++) EXPECT_LT(Distancia(back[i].Coord, route[i].Coord), 2) << i;
}

TEST_F(Routes, OddOnesAnswerEveryField) {
    TRuta odd;
    // Fields are queried before each addition, hence with 0 to 3 waypoints. The repeated first
    // point gives a leg of zero length, and the next leg crosses the 180° meridian.
    for (const double lon : {179.9, 179.9, -179.9, -179.8}) {
        TCampos fields;
        odd.Obten_Campos_Props(fields);
        for (int i = 0; i < fields.Numero(); i++) {
            TValCampo value;
            odd.Retorna_Val_Campo_Global1(fields[i].campo, value, false, true);
            EXPECT_THAT(value.texto.c_str(), testing::Not(testing::HasSubstr("nan"))) << fields[i].campo;
        }
        odd.Anyade_coord(Place(lon, 10), "x");
    }
    // The short way across is 0.3° in all, about 33 km; going round the globe would far exceed the
    // limit.
    EXPECT_LT(odd.Distancia_Total(), 40000);
}
