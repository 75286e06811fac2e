/*
 * Puts a set of polylines through the edits a user makes with mouse and tables, and compares the
 * resulting coordinates with lists worked out by hand. Tests build features in the fixture's set,
 * then click, drag, cut, join or draw strokes over them in a view. Places are in metres, and
 * strokes are passed as pixels of that view. For undo, a feature must be recorded before it is
 * changed or removed, but after it is created.
 */
#include <random>

#include "WithFeatures.h"
#include "canvas/TAltServer.h"
#include "elements/fields/TCampos.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "polylines/feature/ClosedAreas.h"
#include "polylines/set/TUndoEditLineas.h"

class Editing : public WithFeatures {
protected:
    // Grows the line being drawn by one click. The defaults of -1 stand for a click on no existing
    // feature; otherwise line and vertex name the corner that was hit, which the click then snaps
    // to.
    bool Click(double east, double north, int line = -1, int vertex = -1) {
        return set.Click_Crecer_Linea(At(east, north), line, vertex, view, false);
    }
    // Copies the coordinates of every feature in set order. Two results are therefore equal only
    // if the features, their order and their corners agree; names and attributes are not compared.
    std::vector<Spots> All() const {
        std::vector<Spots> all;
        for (const TPolilineaCoords& feature : set.lineas) all.push_back(SpotsOf(feature));
        return all;
    }
    TUndoEditLineas undo;
};

TEST_F(Editing, ALineIsDrawnDraggedCutAndJoinedAndAllIsUndoneAndRedone) {
    // State 0 is the empty set. Every undoable step adds one state, so states[i] is what the first
    // i steps lead to, and undo and redo can be checked against the same list.
    std::vector<std::vector<Spots>> states{{}};
    const auto edit = [&](const std::function<void()>& change) {
        undo.Empila_Linea(set, set[0], false, false, false);
        change();
        states.push_back(All());
    };
    set.Nueva_Linea(At(0, 0), true, view, 0, POLIL__LINEA);
    // The fourth argument marks a feature that has just been made, so the record comes after
    // Nueva_Linea and undoing it takes the line away again, back to state 0.
    undo.Empila_Linea(set, set[0], false, true, false);
    states.push_back(All());
    edit([&] { Click(100, 0); });
    edit([&] { Click(200, 0); });
    edit([&] { set.Click_Crecer_Linea_Insert(At(150, 10), 0, view, false); });
    edit([&] {
        set.Set_Modo_Edit_Polilinea(0, 1, view);
        set.Pinta_Nivel_Over(view, Pixel(100, 0), true, -1, -1, true);
        EXPECT_TRUE(set.Click_Mover_Linea(Pixel(100, 50), -1, -1, view, false));
    });
    EXPECT_EQ(SpotsOf(set[0]), (Spots{{0, 0}, {100, 50}, {150, 10}, {200, 0}}));
    // Parte_Linea runs first, as part of the argument, and returns the index of the new half,
    // which is then recorded as made. The last argument ties this record to the one pushed by
    // edit, so that a single undo takes back the whole cut. Both halves keep the corner (100, 50).
    edit([&] { undo.Empila_Linea(set, set[set.Parte_Linea(0, 1)], false, true, true); });
    EXPECT_EQ(All(), (std::vector<Spots>{{{0, 0}, {100, 50}}, {{100, 50}, {150, 10}, {200, 0}}}));
    edit([&] {
        undo.Empila_Linea(set, set[1], true, false, true);
        EXPECT_EQ(set.Une_Lineas(0, 1, false, false, -1), 0);
    });
    edit([&] { set[0].Elimina_SubObjeto(2); });

    // Ten records make eight steps, because two of them are tied to their predecessors. The second
    // round shows that redo has filled the undo list again.
    for (int round = 0; round < 2; round++) {
        // The test comes before the decrement, so the unsigned index doesn't wrap below zero. With
        // nine states, i runs from 7 down to 0: each undo leads to the state before.
        for (size_t i = states.size() - 1; i-- > 0;) {
            ASSERT_TRUE(undo.Undo(set));
            ASSERT_EQ(All(), states[i]) << i;
        }
        EXPECT_FALSE(undo.Undo(set));
        for (size_t i = 1; i < states.size(); i++) {
            ASSERT_TRUE(undo.Redo(set));
            ASSERT_EQ(All(), states[i]) << i;
        }
    }
}

TEST_F(Editing, UndoIsExactAndDoesNotDoubleJoinedPolygons) {
    TPolilineaCoords& first = Polygon({Square(0, 0, 100)});
    undo.Empila_Linea(set, first, false, false, false);
    TPolilineaCoords& second = Polygon({Square(50, 0, 100)});
    second.nombre = "Common";
    undo.Empila_Linea(set, second, true, false, true);
    const int both[] = {0, 1};
    // The union ends up in the first polygon, which has no name of its own and takes that of the
    // second.
    set.Unifica_Poligonos(both, 2, POLY_Union);
    EXPECT_STREQ(first.nombre, "Common");
    Change(first, CAMPO_LineColour, 255, "255");
    // The squares overlap by half, which gives 150 by 100 metres in UTM. Divided by the square of
    // the scale 0.9996, the 15000 become about 15012 on the ground.
    EXPECT_NEAR(std::abs(first.Area()), 15012, 10);
    undo.Undo(set);
    EXPECT_EQ(All(), (std::vector{Square(0, 0, 100), Square(50, 0, 100)}));
    // The colour and the name came after the first record, so undo must remove both, and not just
    // restore the corners.
    EXPECT_FALSE(first.attr_lines || first.nombre.strlen());
    undo.Redo(set);
    EXPECT_EQ(set.Numero(), 2);

    // The history holds 20 steps: of 25 records the oldest are dropped, together with what was
    // left from above.
    for (int i = 0; i < 25; i++) undo.Empila_Linea(set, first, false, false, false);
    int undone = 0;
    while (undo.Undo(set)) undone++;
    EXPECT_EQ(undone, 20);
}

TEST_F(Editing, ClicksSnapAndCloseRings) {
    Line({{300, 300}, {400, 300}});
    set.Nueva_Linea(At(0, 0), true, view, 25, POLIL__LINEA);
    Click(100, 0);
    Click(298, 301, 0, 0);
    // Hitting a middle corner of the line itself adds nothing, whereas hitting its first corner
    // closes the ring with an exact copy of that corner.
    EXPECT_FALSE(Click(100, 1, 1, 1));
    EXPECT_TRUE(Click(1, 1, 1, 0));
    EXPECT_EQ(SpotsOf(set[1]), (Spots{{0, 0}, {100, 0}, {300, 300}, {0, 0}}));
    // The snapped corner takes only the position from the other line; its altitude is the 25 given
    // to the new line.
    EXPECT_EQ(set[1].puntos[2].alt, 25);
    set.Nueva_Linea(At(0, 0), true, view, 0, POLIL__PUNTO);
    // A point has a single place, so a further click cannot make it grow.
    EXPECT_FALSE(Click(5, 5));
}

TEST_F(Editing, AClosedAreaStaysClosed) {
    TPolilineaCoords& area = Polygon({Square(0, 0, 100)});
    const Spots corners = SpotsOf(area);
    ASSERT_EQ(corners.front(), corners.back());
    // Checks that the first and last corner still coincide, and also that they have left their old
    // place, since an edit that did nothing would keep the ring closed too.
    const auto expectClosed = [&](size_t count) {
        const Spots now = SpotsOf(area);
        EXPECT_EQ(now.size(), count);
        EXPECT_EQ(now.front(), now.back());
        EXPECT_NE(now.front(), corners.front());
    };
    set.Set_Modo_Edit_Polilinea(0, 0, view);
    set.Pinta_Nivel_Over(view, Pixel(0, 0), true, -1, -1, true);
    EXPECT_TRUE(set.Click_Mover_Linea(Pixel(-50, -20), -1, -1, view, false));
    expectClosed(corners.size());
    TPuntoCoord place = At(-30, -30);
    // This time the closing corner is moved instead of the first one; the other end has to follow
    // from this side as well.
    area.Desplaza_a(place, int(corners.size()) - 1, DESPL_Normal);
    expectClosed(corners.size());
    // Removing the shared corner closes the ring on the next one, so five entries become four.
    EXPECT_TRUE(area.Elimina_SubObjeto(0));
    expectClosed(corners.size() - 1);

    TPolilineaCoords& lake = Polygon({Square(0, 0, 100), Square(20, 20, 20)});
    lake.CalculaPolyCounts();
    // Entries 0 to 4 are the outer ring and 5 to 9 the hole. Without its first corner the hole
    // must close on its own next corner, not on one of the outer ring, which leaves nine entries.
    RemoveCorners(lake, 5, 1);
    const Spots shores = SpotsOf(lake);
    EXPECT_EQ(shores, (Spots{shores[0], shores[1], shores[2], shores[3], shores[0], shores[5], shores[6],
                             shores[7], shores[5]}));
}

TEST_F(Editing, AStrokeReplacesWhatLiesBetweenItsEnds) {
    TPolilineaCoords& line = Line({{0, 0}, {50, 0}, {100, 0}, {150, 0}, {200, 0}});
    VectorP<vector3D> stroke;
    for (const auto& [east, north] : Spots{{130, 60}, {70, 60}, {68, 59}})
        stroke.Anyade(new vector3D(Pixel(east, north).vec2D(), 0));
    // The stroke runs against the line, from vertex 3 back to (50, 0), so its points go in
    // reversed. Vertex (100, 0) is replaced, and (70, 60) is left out, being about two metres from
    // (68, 59).
    line.Incluye_Polilinea_Dragada(stroke, view, 3, Pixel(50, 0), 0);
    EXPECT_EQ(SpotsOf(line), (Spots{{0, 0}, {50, 0}, {68, 59}, {130, 60}, {150, 0}, {200, 0}}));

    // Also between the corners; a loop comes back to where it began.
    const Spots oneSide{{0, 0}, {50, 0}, {60, 60}, {150, 0}, {200, 0}, {200, 200}, {0, 200}};
    // Each case gives the corner where the stroke starts, or -1 for a start between corners, then
    // the stroke and the line it should make. A start or end on a side becomes a new corner, while
    // one on an existing corner is not doubled. Drawn either way, the first two strokes give the
    // same line.
    for (const auto& [corner, drawn, expected] :
         {std::tuple(-1, Spots{{50, 0}, {60, 60}, {150, 0}}, oneSide),
          {-1, {{150, 0}, {60, 60}, {50, 0}}, oneSide},
          {0, {{0, 0}, {60, 60}, {200, 100}}, {{0, 0}, {60, 60}, {200, 100}, {200, 200}, {0, 200}}},
          {-1, {{50, 0}, {60, 60}, {100, 200}}, {{0, 0}, {50, 0}, {60, 60}, {100, 200}, {0, 200}}},
          {-1,
           {{200, 100}, {60, 60}, {200, 0}},
           {{0, 0}, {200, 0}, {60, 60}, {200, 100}, {200, 200}, {0, 200}}},
          {1,
           {{200, 0}, {260, 60}, {200, 0}},
           {{0, 0}, {200, 0}, {260, 60}, {200, 0}, {200, 200}, {0, 200}}}}) {
        TPolilineaCoords& path = Line({{0, 0}, {200, 0}, {200, 200}, {0, 200}});
        VectorP<vector3D> by;
        // The last place drawn is not part of the stroke; it is passed on its own as the pixel
        // where the button is released.
        for (const auto& [east, north] : std::span(drawn).first(drawn.size() - 1))
            by.Anyade(new vector3D(Pixel(east, north).vec2D(), 0));
        path.Incluye_Polilinea_Dragada(by, view, corner, Pixel(drawn.back().first, drawn.back().second), 0);
        EXPECT_EQ(SpotsOf(path), expected);
    }

    // Home another way, to where the round began; and another way out.
    const Spots round{{0, 0}, {200, 0}, {200, 200}, {100, 200}, {0, 200}, {1, 0}};
    // The line ends one metre from where it begins, so an end near (0, 0) could mean either. From
    // vertex 3 the way on to (1, 0) loses just (0, 200), while the way back would lose two
    // corners. From vertex 0 the stroke belongs between the first two corners.
    for (const auto& [from, to, shorter] :
         {std::tuple(3, Spot(0, 0), Spots{{0, 0}, {200, 0}, {200, 200}, {100, 200}, {60, 100}, {1, 0}}),
          {0, Spot(200, 0), Spots{{0, 0}, {60, 100}, {200, 0}, {200, 200}, {100, 200}, {0, 200}, {1, 0}}}}) {
        TPolilineaCoords& tour = Line(round);
        VectorP<vector3D> across;
        across.Anyade(new vector3D(Pixel(60, 100).vec2D(), 0));
        tour.Incluye_Polilinea_Dragada(across, view, from, Pixel(to.first, to.second), 0);
        EXPECT_EQ(SpotsOf(tour), shorter);
    }
    // Round the start: all the rest would go.
    const Spots square{{0, 0}, {200, 0}, {200, 200}, {0, 200}, {0, 0}};
    TPolilineaCoords& walk = Line(square);
    VectorP<vector3D> round_start;
    for (const auto& [east, north] : Spots{{0, 100}, {-60, -60}, {90, -10}})
        round_start.Anyade(new vector3D(Pixel(east, north).vec2D(), 0));
    // The stroke starts on the last side and ends on the first. Between those two places lie all
    // the other corners, so replacing them would destroy the square, and the line stays as it was.
    walk.Incluye_Polilinea_Dragada(round_start, view, -1, Pixel(100, 0), 0);
    EXPECT_EQ(SpotsOf(walk), square);
}

TEST_F(Editing, InA3DViewAStrokeLiesOnTheHillsWhereItWasDrawn) {
    // Stands in for a terrain by lifting every place by 50 pixels on the screen. It registers
    // itself with the view and must unregister before it is gone, or the view would keep a
    // dangling pointer.
    struct Hills : TAltServer {
        explicit Hills(IDCcoord& dc) : dc(dc) { dc.alt_server = this; }
        ~Hills() override { dc.alt_server = nullptr; }
        bool FillAltsHayDems() override { return true; }
        bool FillAltsProys(vector3D*, int, int&) override { return false; }
        bool GetCoordsPantallaSuperf(const TPointIG& pixel, TPuntoCoord& place) override {
            // Pixel rows count downwards, so taking 50 from the row gives a place 50 metres
            // further north: the pixel drawn at (260, 10) lies on the ground at (260, 60).
            return dc.cvar_inv(pixel - TPointIG(0, 50), place);
        }
        IDCcoord& dc;
    } const hills(view);
    TPolilineaCoords& path = Line({{0, 0}, {200, 0}, {200, 200}});
    VectorP<vector3D> stroke;
    stroke.Anyade(new vector3D(Pixel(260, 10).vec2D(), 0));
    // The released pixel (200, 50) means the ground at (200, 100), which falls on the second side
    // and becomes a corner there.
    path.Incluye_Polilinea_Dragada(stroke, view, 1, Pixel(200, 50), 0);
    EXPECT_EQ(SpotsOf(path), (Spots{{0, 0}, {200, 0}, {260, 60}, {200, 100}, {200, 200}}));
}

TEST_F(Editing, AStrokeOnAWayThereAndBackLeavesItsFarEnd) {
    // From one pass to the other, outwards and homewards: side by side, well apart, and with few corners.
    const Spots apart{{0, 0}, {100, 0}, {300, 0}, {900, 0}, {300, 40}, {100, 40}, {0, 40}};
    // Each case draws one point, (200, 50), from a corner to a place that may lie on the other
    // pass. Taken literally, the stroke would cut off everything up to the far end, so it must be
    // fitted into the pass where it began. In the fourth case no corner is near the end, and both
    // passes get one, at (301, 0) and (300, 20).
    for (const auto& [there, from, to, expected] :
         {std::tuple(Spots{{0, 0}, {100, 0}, {300, 0}, {900, 0}, {300, 2}, {100, 2}, {0, 2}}, 1, Spot(300, 2),
                     Spots{{0, 0}, {100, 0}, {200, 50}, {300, 0}, {900, 0}, {300, 2}, {100, 2}, {0, 2}}),
          {apart,
           1,
           {300, 40},
           {{0, 0}, {100, 0}, {200, 50}, {300, 0}, {900, 0}, {300, 40}, {100, 40}, {0, 40}}},
          {apart,
           2,
           {100, 40},
           {{0, 0}, {100, 0}, {200, 50}, {300, 0}, {900, 0}, {300, 40}, {100, 40}, {0, 40}}},
          {{{0, 0}, {100, 0}, {900, 0}, {900, 20}, {0, 20}},
           1,
           {300, 20},
           {{0, 0}, {100, 0}, {200, 50}, {301, 0}, {900, 0}, {900, 20}, {300, 20}, {0, 20}}},
          // Stray points on one pass; the far end is near.
          {{{0, 0}, {300, 0}, {400, 90}, {410, -90}, {420, 0}, {500, 0}, {420, 1}, {300, 1}, {0, 1}},
           1,
           {420, 0},
           {{0, 0}, {300, 0}, {200, 50}, {420, 0}, {500, 0}, {420, 1}, {300, 1}, {0, 1}}},
          // What the line does near an end is no other pass.
          {{{0, 0}, {100, 0}, {105, 9}, {98, 4}, {104, 2}, {99, 8}, {106, 0}, {300, 0}, {900, 0}},
           1,
           {300, 0},
           {{0, 0}, {100, 0}, {200, 50}, {300, 0}, {900, 0}}}}) {
        TPolilineaCoords& walk = Line(there);
        VectorP<vector3D> stroke;
        stroke.Anyade(new vector3D(Pixel(200, 50).vec2D(), 0));
        walk.Incluye_Polilinea_Dragada(stroke, view, from, Pixel(to.first, to.second), 0);
        EXPECT_EQ(SpotsOf(walk), expected);
    }

    // Round a sharp corner the stroke itself leads there and back.
    TPolilineaCoords& corner = Line({{0, 0}, {100, 0}, {300, 2}, {60, 4}, {-200, 4}});
    VectorP<vector3D> round;
    for (const auto& [x, y] : Spots{{100, 0}, {320, 2}}) round.Anyade(new vector3D(Pixel(x, y).vec2D(), 0));
    // Here the stroke goes out to (320, 2) and comes back, so the corner (300, 2) really is
    // replaced, unlike in the cases above.
    corner.Incluye_Polilinea_Dragada(round, view, 1, Pixel(60, 4), 0);
    EXPECT_EQ(SpotsOf(corner), (Spots{{0, 0}, {100, 0}, {320, 2}, {60, 4}, {-200, 4}}));
}

TEST_F(Editing, PickingReachesTheUsersPixelsAtAnyScale) {
    Line({{0, 0}, {10000, 0}});
    // The reach is between 14 and 16 pixels on either side of the line. Multiplied by the scale,
    // 14 pixels are 1.4 metres at 0.1 and 1400 metres at 100.
    for (const float scale : {0.1f, 1.f, 100.f})
        for (const int side : {-1, 1}) {
            EXPECT_EQ(Pick(5000, side * 14 * scale, scale), 0);
            EXPECT_EQ(Pick(5000, side * 16 * scale, scale), -1);
        }
    set.Crea_Rects();
    // A hidden layer takes its features out of reach, even for a click right on the line.
    set.capas.Busca(1)->bits.visible = false;
    EXPECT_EQ(Pick(5000, 0), -1);
}

TEST_F(Editing, IndexExtentAndCountsFollowEveryEdit) {
    // The fixed seed repeats the same sequence in every run, so a failing step can be found again.
    std::mt19937 random(5);
    const auto place = [&] { return Spot(random() % 5000, random() % 5000); };
    const auto add = [&] {
        const auto [east, north] = place();
        Line({{east, north}, {east + 200, north + 100}});
    };
    for (int i = 0; i < 300; i++) add();
    set.Crea_Rects();
    for (int step = 0; step < 400; step++) {
        set.linea_sel = int(random() % set.Numero());
        TPuntoCoord p = At(place().first, place().second);
        // The four edits take turns. Every addition is followed by a removal, so the set holds 300
        // or 301 features and the random selection above never divides by zero.
        const std::function<void()> edits[] = {add, [&] { set.Elimina(set.linea_sel); },
                                               [&] { set.Enviar_Select_Atras(); },
                                               [&] { set.Selected()->Desplaza_a(p, 0, DESPL_Normal); }};
        edits[step % 4]();

        const TRectCoordi box(p.lon, p.lat, p.lon + 20000, p.lat + 20000);
        std::vector<TPolilineaCoords*> touching;
        TRectCoord extent;
        // Goes through all features to find the expected answers the slow way. Matches are
        // collected in set order, so the index has to return them in that order too.
        for (int i = 0; i < set.Numero(); i++) {
            ASSERT_EQ(set.lineas.Busca_Numero(&set[i]), i);
            if (set[i].rect.Rect_Contacto(box)) touching.push_back(&set[i]);
            set[i].Incre_Extremos(extent);
        }
        ASSERT_EQ(set.lineas.Touching(box), touching);
        ASSERT_TRUE(set.extremos.ExtremoSW() == extent.ExtremoSW() &&
                    set.extremos.ExtremoNE() == extent.ExtremoNE());
        ASSERT_EQ(set.capas.Busca(1)->num_entidades, set.Numero());
    }
}

TEST_F(Editing, RowsAndSelectionStayWithTheirFeatures) {
    files.Set("a.csv", "TAG,N\na,1\nb,2\nc,3\nd,4\n");
    Output("cd " + files.Ruta() + " && ogr2ogr -f 'ESRI Shapefile' t.dbf a.csv");
    set.dbf = std::make_unique<TShapesDBFParser>();
    ASSERT_TRUE(set.dbf->Abre(files / "t.dbf", error, nullptr, true));
    // The lines are added in the order of the table's rows, which is what pairs each one with its
    // row. Lines a and b meet at (100, 40), so that they can be joined.
    Line({{0, 40}, {100, 40}}, 1, "a"), Line({{100, 40}, {200, 30}}, 1, "b");
    Line({{0, 20}, {50, 20}, {100, 20}}, 1, "c"), Line({{0, 10}, {100, 10}}, 1, "d");

    set.linea_sel = 2;
    // Sorting from south to north gives d, c, a, b, and the selection has to follow c to its new
    // index. Sending c to the back then makes it c, d, a, b.
    set.Reordena_Poligonos(TCjtoPolilineasCoords::ByLatitude);
    set.Enviar_Select_Atras();
    EXPECT_STREQ(set.Selected()->nombre, "c");
    set.Une_Lineas(2, 1, false, false, 3);
    undo.Empila_Linea(set, set[1], true, false, false);
    set.Elimina(1);
    set.Parte_Linea(0, 1);
    // The cut of c after the removal of d was not recorded, so it stays. Undo puts d back at index
    // 1, between the first half of c and a.
    undo.Undo(set);
    EXPECT_THAT(Names(), ElementsAre("c", "d", "a", "c"));
    // The table must be closed before ogrinfo reads the file, which has to show the rows in the
    // same order as the features.
    ASSERT_TRUE(set.dbf->Cierra());
    EXPECT_EQ(
        Output("ogrinfo -al -q " + files.Ruta() + "/t.dbf | sed -n 's/.*TAG (String) = //p' | tr -d '\\n'"),
        "cdac");
}

TEST_F(Editing, ATableRowNamesAndRoutesItsFeature) {
    files.Set("a.csv", "N,R,T,U,S\nMayor,N2,3-5551234,x.org,50\n");
    // Pairs the columns of the table with the properties of a feature. It has the base name of the
    // table and lies beside it.
    files.Set("t.prt",
              "version = 1\r\n*.name = N\r\n*.routenum = R\r\n*.telnum = T\r\n*.url = U\r\n*.speed = S\r\n");
    Output("cd " + files.Ruta() + " && ogr2ogr -f 'ESRI Shapefile' t.dbf a.csv");
    set.dbf = std::make_unique<TShapesDBFParser>();
    ASSERT_TRUE(set.dbf->Abre(files / "t.dbf", error, nullptr, false));
    TPolilineaCoords& road = Line({{0, 0}, {9, 9}});
    // Reading the row twice must not add the route number or the other parts to the name a second
    // time.
    for (int i = 0; i < 2; i++) road.Lee_Atributos_DBF(&set.capas);
    EXPECT_STREQ(road.nombre, "Mayor N2|03-5551234| |x.org");
    ASSERT_TRUE(road.ext_routing);
    EXPECT_EQ(road.ext_routing->speed, 50);
}

TEST_F(Editing, FieldsShowAndChangeAFeature) {
    TPolilineaCoords &line = Line({{0, 0}, {0, 100}}, 1, "A|B"), &polygon = Polygon({Square(0, 0, 100)});
    TCampos ofLine, ofPolygon;
    line.Obten_Campos_Props(ofLine);
    polygon.Obten_Campos_Props(ofPolygon);
    EXPECT_TRUE(ofLine.Busca(CAMPO_LineLength) >= 0 && ofLine.Busca(CAMPO_LineArea) < 0);
    EXPECT_TRUE(ofPolygon.Busca(CAMPO_LineDirection) < 0 && ofPolygon.Busca(CAMPO_LineArea) >= 0);
    EXPECT_NEAR(Value(polygon, CAMPO_LineArea).valor, 10008, 5);
    TPolilineaCoords& drawn = Polygon({{{0, 0}, {0, 100}, {100, 100}, {100, 0}}, Square(10, 10, 10)});
    // The outer ring is given without its closing corner, yet its fourth side counts: 400 metres,
    // plus 40 for the hole.
    EXPECT_NEAR(Value(drawn, CAMPO_LinePerimeter).valor, 440, 1);  // that of the hole, too

    // Each value must come back as it was set; 40000, for one, wouldn't fit into a signed 16-bit
    // number.
    for (const auto& [field, number] : {std::pair(CAMPO_LineColour, 255),
                                        {CAMPO_LineWidthPixels, 4},
                                        {CAMPO_RoadSpeed, 10},
                                        {CAMPO_RoadToll, 1},
                                        {CAMPO_RoadLeftEndNumber, 40000},
                                        {CAMPO_LineAltitude, 850}}) {
        ASSERT_TRUE(Change(line, field, number));
        EXPECT_NEAR(Value(line, field).valor, number, 1e-6) << field;
    }
    Change(line, CAMPO_LineColour, 0, "Not set");
    EXPECT_STREQ(Value(line, CAMPO_LineColour).texto, "Not set");
    set.capas.Anyade("Paths", true, 0, nullptr, nullptr, 1, 7);
    // The layer is set by its id, 7, but shown by its name.
    Change(line, CAMPO_LineLayer, 7);
    EXPECT_STREQ(Value(line, CAMPO_LineLayer).texto, "Paths");
    THintElementoParams hint;
    line.Hint_Elemento(hint);
    // The parts of the name go on separate lines, and the altitude is the 850 that the loop above
    // set last.
    EXPECT_STREQ(hint.texto, "A\r\nB\r\n  850 m");
}

TEST_F(Editing, OtherProgramsDrawLines) {
    Line({{0, 0}});
    // Commands end with either kind of line break or with the text itself. The first one clears
    // the line that was there, and a line with a single place makes no feature.
    set.Exec_VarnoPort_Draw("c\nl,2,255,2.0,41.5,2.1,41.6\r\np,3,255,2.0,41.5,2.1,41.6\nl,1,0,2,41\nx");
    ASSERT_EQ(set.Numero(), 1);
    EXPECT_NEAR(set[0].puntos[1].Lat(), 41.6, 1e-6);
    EXPECT_EQ(set[0].attr_lines->color, TColoresIG::LtRed);
}
