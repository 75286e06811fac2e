/*
 * Tests the passes that tidy a set of map features: merging, removing, uniting, marking and
 * sorting. Line and Polygon add features by whole coordinates, a pass runs, and the remaining
 * features are compared by count, index and points, so the order in which they are added matters.
 * The Cleaning tests run each pass twice, directly and through Divide_y_Venceras, and expect the
 * same result from both.
 */
#include "WithFeatures.h"
#include "polylines/set/TExtremoLinea.h"
#include "polylines/set/TFuncDivisibleParams.h"

using Set = TCjtoPolilineasCoords;

// Each pass on the whole set, and in cells of two features.
class Cleaning : public WithFeatures, public testing::WithParamInterface<bool> {
protected:
    void Run(Set::Pass pass) {
        // So low a limit makes even these small sets split, so that features which belong together
        // can fall into different cells.
        params.max_por_caja = 2;
        GetParam() ? set.Divide_y_Venceras(pass, params, monitor, "") : pass(&set, monitor, params);
    }
    TFuncDivisibleParams params;
};
INSTANTIATE_TEST_SUITE_P(WholeAndByCells, Cleaning, testing::Bool());

TEST_P(Cleaning, PiecesMergeUpToJunctionsAndOtherKinds) {
    // The pieces run in differing directions, so merging has to turn some round: they join at 100
    // and 200 into one line from 0 to 300.
    Line({{100, 0}, {200, 0}}), Line({{100, 0}, {0, 0}}), Line({{300, 0}, {250, 5}, {200, 0}});
    // Three ends meet at 300, which stops the merging there.
    Line({{300, 0}, {300, 9000}}), Line({{300, 0}, {400, 0}});
    // Meets just one line at 400, but its speed differs, so both stay.
    Line({{400, 0}, {500, 0}}).RoutingInfo().speed = 90;
    // Differing layers don't prevent a merge; the result is in layer 3.
    Line({{0, 500}, {9, 500}}, 5), Line({{9, 500}, {0, 500}}, 3);
    // 81 long, against 9 for each of its neighbours, so its name is the one that lasts.
    Line({{0, 700}, {9, 700}}, 1, "Mill Lane"), Line({{9, 700}, {90, 700}}, 1, "High Road"),
        Line({{90, 700}, {99, 700}}, 1, "Mill Lane");
    Run(Set::Fusiona_Lineas_Seguidas);
    ASSERT_EQ(set.Numero(), 6);
    EXPECT_EQ(SpotsOf(set[0]), (Spots{{0, 0}, {100, 0}, {200, 0}, {250, 5}, {300, 0}}));
    EXPECT_EQ(set[4].capa_id, 3);
    EXPECT_STREQ(set[5].nombre, "High Road");  // that of the longest piece
}

TEST_P(Cleaning, ARoundaboutOfManyPiecesBecomesOneNode) {
    // Point i of a circle of radius 200, in steps of 6 degrees, rounded to whole coordinates.
    const auto rim = [](int i) {
        return Spot(std::lround(200 * std::cos(i * M_PI / 30)), std::lround(200 * std::sin(i * M_PI / 30)));
    };
    for (int i = 0; i < 60; i++)
        Line({rim(i), rim((i + 1) % 60)}).RoutingInfo().flags = TExtRoutingInfo::Roundabout;
    // Two of these roads leave from neighbouring rim points for the same place. Once the ring
    // shrinks to its centre they coincide, and one goes, which leaves 2 features.
    Line({rim(0), {900, 0}}), Line({{0, 900}, rim(15)}), Line({rim(1), {900, 0}});
    Run(Set::Elimina_Rotondas);
    ASSERT_EQ(set.Numero(), 2);
    EXPECT_EQ(SpotsOf(set[0]), (Spots{{0, 0}, {900, 0}}));
    EXPECT_EQ(SpotsOf(set[1]), (Spots{{0, 900}, {0, 0}}));
}

TEST_P(Cleaning, ShortSectionsGoWhereAWayLeadsThrough) {
    // All three run the same way, so the section of 30 in the middle goes and its neighbours meet
    // halfway, at 15.
    Line({{-500, 0}, {0, 0}}), Line({{0, 0}, {30, 0}}), Line({{30, 0}, {500, 0}});
    // Here the outer lines both run towards the short section, so no way leads through it and all
    // three stay.
    Line({{-500, 900}, {0, 900}}), Line({{0, 900}, {30, 900}}), Line({{500, 900}, {30, 900}});
    Run(Set::Elimina_Tramos_Cortos);
    ASSERT_EQ(set.Numero(), 5);
    EXPECT_EQ(SpotsOf(set[0]).back(), Spot(15, 0));
    EXPECT_EQ(SpotsOf(set[1]).front(), Spot(15, 0));
    EXPECT_EQ(SpotsOf(set[2]).back(), Spot(0, 900));
    EXPECT_EQ(SpotsOf(set[4]).back(), Spot(30, 900));
}

TEST_P(Cleaning, TouchingPolygonsOfOneLayerUnite) {
    // Seven squares in a row make one polygon of about 700 by 100. The square on top touches them
    // but is in layer 2, and the last is in their layer but apart, so 3 remain.
    for (int i = 0; i < 7; i++) Polygon({Square(i * 100, 0, 100)});
    Polygon({Square(0, 100, 100)}, 2), Polygon({Square(0, 500, 100)});
    Run(Set::Unifica_Poligonos);
    ASSERT_EQ(set.Numero(), 3);
    EXPECT_NEAR(std::abs(set[0].Area()), 70056, 50);
}

TEST_P(Cleaning, RoadEndsNearABorderAreMarked) {
    Line({{0, 0}, {1000, 0}}), Line({{0, -1000}, {1000, -1000}});
    VectorP<TExtremoLinea> ends;
    // The two ends lie 8 and 12 north of the first line's end, on either side of the distance that
    // still counts as near.
    for (const int north : {8, 12})
        ends[ends.Anyade(new TExtremoLinea)].position = {float(At(0, north).Lon()),
                                                         float(At(0, north).Lat())};
    // params keeps only the address, so ends must live until the pass is over.
    params.extremos_red = &ends;
    Run(Set::Calcula_Extremos_Frontera);
    EXPECT_TRUE(ends[0].international);
    EXPECT_FALSE(ends[1].international);
}

TEST_P(Cleaning, ACrowdedSpotEndsAndACancelStops) {
    // Twenty lines share one end and twenty features are a single repeated point. There is nothing
    // to merge, and the pass has to finish all the same.
    for (int i = 0; i < 20; i++) Line({{0, 0}, {1000 + i, 1000}}), Line({{5, 5}});
    Run(Set::Fusiona_Lineas_Seguidas);
    EXPECT_EQ(set.Numero(), 40);
    // Continues the first line, which ends at (1000, 1000), so a pass that ran would leave 40; 41
    // shows that the cancel was obeyed.
    Line({{1000, 1000}, {2000, 0}});
    monitor.Cancelar();
    Run(Set::Fusiona_Lineas_Seguidas);
    EXPECT_EQ(set.Numero(), 41);
}

using Tidying = WithFeatures;

TEST_F(Tidying, SortingByLayerIsStable) {
    // The order is that of the layer tree, not of the numbers: 2, its sublayer 3, then 1. Layer 9
    // isn't in the tree and goes last.
    set.capas.AddLayer(2).Sublayers().AddLayer(3);
    set.capas.AddLayer(1);
    Line({}, 1, "a"), Line({}, 3, "b"), Line({}, 9, "c"), Line({}, 1, "d"), Line({}, 2, "e"),
        Line({}, 3, "f");
    set.SortPoligonsByLayer(nullptr);
    EXPECT_THAT(Names(), ElementsAre("e", "b", "f", "a", "d", "c"));
    EXPECT_TRUE(set.ordenado_por_capa);
}

TEST_F(Tidying, LabelsNameTheFirstFeatureNearThem) {
    // "Main" is near both lines and names the first, after which the label itself is gone. "K.12"
    // stays a label although it lies on the second line's end, and "Far" is near nothing.
    Line({{0, 0}, {100, 0}}), Line({{0, 2}, {0, 100}}), Line({{1, 1}}, 2, "Main"),
        Line({{0, 100}}, 2, "K.12"), Line({{500, 0}}, 2, "Far");
    set.Vincular_Etiqutas_Entidades(-1, -1, true, 5);
    EXPECT_THAT(Names(), ElementsAre("Main", "", "K.12", "Far"));
}

TEST_F(Tidying, WhatLiesOnOtherLinesIsToldApart) {
    Line({{100, 0}, {200, 0}, {300, 0}});
    TPolilineaCoords border;
    // The border runs from 0 to 400 and the set's line from 100 to 300, so one part lies along it
    // and two are off it.
    for (const int east : {0, 100, 200, 300, 400}) border.AddVertex(At(east, 0));
    Set off, along;
    set.Recorta_Por_Polilineas_Nuevas(border, off, along, plane);
    ASSERT_TRUE(off.Numero() == 2 && along.Numero() == 1);
    EXPECT_EQ(SpotsOf(off[1]), (Spots{{300, 0}, {400, 0}}));
    EXPECT_EQ(SpotsOf(along[0]), SpotsOf(set[0]));

    // The order sets the indices: the part that repeats the first line becomes set[1], which the
    // pass should move to the layer of covered lines.
    set.Append(along), set.Append(off);
    set.Simplifica_Mapa(10, monitor, plane);
    EXPECT_EQ(set.capas.Busca(LAYER_Covered)->num_entidades, 1);
    EXPECT_EQ(set[1].capa_id, LAYER_Covered);
}
