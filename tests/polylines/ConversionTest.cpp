/*
 * Tests conversions between map features and tracks, waypoints, routes and vector drawings, and
 * the making of contours from a grid of heights. Most tests go one way and back and compare
 * points, names or lengths with the start. Contours are compared with those that GDAL draws from
 * the same heights, and on a slope simple enough to work out by hand. Drawing, grid and set
 * exchange plane coordinates through a projection, while tracks and waypoints keep geographic
 * ones.
 */
#include <sstream>

#include "WithFeatures.h"
#include "polylines/convert/Contours.h"
#include "polylines/convert/Conversions.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

class Conversion : public WithFeatures {
protected:
    // Nodes 30 m apart, the first row in the north.
    static HeightGrid Grid(int side, const std::function<float(int, int)>& height) {
        // The grid asks for heights a row at a time and for positions separately. Both functions
        // hold copies of what they use, so the grid can outlive this call.
        return {side, side,
                [=](int row, std::span<float> heights) {
                    for (int column = 0; column < side; column++) heights[column] = height(column, row);
                },
                [](double column, double row) { return vector2D(kEast + 30 * column, kNorth - 30 * row); }};
    }
};

TEST_F(Conversion, ATrackDroppedOnALayerBecomesLinesAndATrackAgain) {
    auto* track = new TVolGPS;
    track->nombre = "/tracks/Walk.trk";
    track->color = TColoresIG::LtRed;
    for (int i = 0; i < 6; i++) track->puntos.Anyade().Coord = At(i * 100, 0);
    // Point 4 isn't joined to point 3, so a second section begins there: points 0 to 3 become one
    // line, 4 and 5 another.
    track->puntos[4].Estado.joined = false;
    track->puntos[4].CreateSectionData().Nombre = "Back";
    TParamsInsertaHijo how;
    ASSERT_TRUE(set.capas.AddLayer(7).Inserta_Hijo(*track, how, error));
    EXPECT_THAT(Names(), ElementsAre("Walk", "Back"));
    EXPECT_EQ(SpotsOf(set[1]), (Spots{{400, 0}, {500, 0}}));
    EXPECT_EQ(set.capas.Busca(7)->num_entidades, 2);

    set[0].SetTipoDatoAux(TPolilineaCoords::kKilometreValues);
    set[0].SetEditStringParam(1, "12");
    TVolGPS again;
    ASSERT_TRUE(Exportar_CapaPolilineas_a_Track(set, 7, again));
    ASSERT_EQ(again.puntos.Numero(), 6);
    // 300 for the first section and 100 for the second; the gap of 100 between them doesn't count.
    EXPECT_NEAR(again.distancia, 400, 2);
    EXPECT_EQ(again.puntos[4].DatosTramo()->Color, TColoresIG::LtRed);
    TPolilineaCoords whole;
    Convierte_Track_Polilinea(again, whole, -1, -1);
    EXPECT_EQ(whole.puntos[1].GetDatoAux(whole.tipo_dato_aux), 12);
    // A point that was given no value reads as -1.
    EXPECT_EQ(whole.puntos[2].GetDatoAux(whole.tipo_dato_aux), -1);
}

TEST_F(Conversion, APolygonsTrackGoesAllTheWayRoundEachOfItsRings) {
    TVolGPS track;
    Exportar_Polilinea_a_Track(Polygon({Square(0, 0, 100), Square(10, 10, 20)}), nullptr, track, false, true);
    // Each ring has 4 corners and its first point again, so 5 + 5 points. The length is 400 + 80,
    // without the way between the rings.
    EXPECT_EQ(track.puntos.Numero(), 10);
    EXPECT_NEAR(track.distancia, 480, 2);
}

TEST_F(Conversion, WaypointsAndRoutes) {
    TBalizas waypoints, again;
    TBaliza& waypoint = waypoints.Anyade();
    waypoint.Coord = At(5, 5);
    waypoint.SetAllSubStrings("Alto", "", "", nullptr, "Cima");
    Convierte_Balizas_Polilineas(waypoints, set, 3);
    // Empty fields are kept as a blank, so that the later ones hold their places.
    EXPECT_THAT(Names(), ElementsAre("Alto| | |Cima"));
    ASSERT_TRUE(Exportar_CapaPolilineas_a_WPTs(set, 3, again));
    EXPECT_EQ(SpotOf(again[0].Coord), Spot(5, 5));

    TRuta route;
    Exportar_Polilinea_a_Ruta(Line({{0, 0}, {50, 50}, {100, 0}}), route);
    EXPECT_STREQ(route[1].GetSubString(TBaliza::Name), "End");
    TPolilineaCoords path;
    Convierte_Ruta_Polilinea(route, path);
    // Repeated points are dropped first, so that the path can be compared with the line it came
    // from, set[1], as the waypoint is set[0].
    path.Quitar_Puntos_Repetidos();
    EXPECT_EQ(SpotsOf(path), SpotsOf(set[1]));
}

TEST_F(Conversion, ADrawingKeepsIslandsAndGreenwich) {
    set.capas.Anyade("Land", true, 0, &TColoresIG::LtGreen, &TColoresIG::LtGreen, 1, 1);
    Polygon({{{0, 0}, {0, 90}, {90, 90}, {90, 0}}, Square(10, 10, 20)});
    // One point has longitude 0 and another latitude 0. Both are real places and must survive.
    Line({}).CreatePolygonDegreesStr("0.0001,51.4,0,51.5,10,0");
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    degrees.SetUnidadMetros(false);
    TDibujoVectorial drawing;
    ASSERT_TRUE(set.Guarda_Dibujo_Vectorial(drawing, degrees, -1, nullptr, error));
    // With both coordinates 0 the vertex counts as none, so the line comes back with 3 points and
    // not 4. The label makes the third feature.
    drawing.polylines[1].vertices.emplace_back(0, 0, 0);
    drawing.labels.push_back({{3, 41, 0}, "Here"});

    TCjtoPolilineasCoords read;
    ASSERT_TRUE(read.Lee_Dibujo_Vectorial(drawing, degrees, -1, nullptr, -1, error));
    ASSERT_EQ(read.Numero(), 3);
    EXPECT_THAT(Rings(read[0]), ElementsAre(5, 5));
    EXPECT_FALSE(read[0].attr_lines) << "what repeats the layer is dropped";
    EXPECT_EQ(read[1].puntos.Numero(), 3);

    // A point without a position makes the whole save fail, with a reason in error.
    set[1].puntos[0] = TPuntoCoord();
    EXPECT_FALSE(set.Guarda_Dibujo_Vectorial(drawing, utm, -1, nullptr, error));
    EXPECT_GT(error.strlen(), 0);
}

TEST_F(Conversion, ContoursAreThoseOfGdal) {
    constexpr int kSide = 40;
    const auto height = [](int x, int y) {
        // Two hills on a plain at 305, which lies off the multiples of 50, so that no level runs
        // along flat ground. The hole is in the plain, away from the contours.
        const double hills = 300 * std::exp(-(std::pow(x - 13, 2) + std::pow(y - 20, 2)) / 25) +
                             200 * std::exp(-(std::pow(x - 27, 2) + std::pow(y - 18, 2)) / 20);
        return x >= 2 && x < 5 && y >= 2 && y < 4 ? NAN : float(305 + hills);
    };
    std::string text = "ncols 40\nnrows 40\nxllcorner 0\nyllcorner 0\ncellsize 30\nNODATA_value -9999\n";
    for (int i = 0; i < kSide * kSide; i++)
        text +=
            std::to_string(std::isnan(height(i % kSide, i / kSide)) ? -9999 : height(i % kSide, i / kSide)) +
            "\n";
    files.Set("g.asc", text);
    // Gives a line of level, count and total length for each level. The header, quotes and commas
    // are removed so that >> can read plain numbers.
    std::istringstream theirs(
        Output("cd " + files.Ruta() +
               " && gdal_contour -q -a h -i 50 g.asc c.shp && ogr2ogr -f CSV /vsistdout/ c.shp "
               "-dialect sqlite -sql 'select h, count(*), sum(ST_Length(geometry)) from c group by h' | tail "
               "-n +2 | tr -d '\"' | tr , ' '"));

    ASSERT_TRUE(AddContours(Grid(kSide, height), utm, 50, set, error, monitor));
    int total = 0;
    for (double level, count, length; theirs >> level >> count >> length; total += int(count)) {
        double own = 0;
        for (TPolilineaCoords& line : set.lineas) {
            if (line.Altura_Defecto() != level) continue;
            own += line.Calcula_Longitud();
            // The hills stand clear of the grid's edge, so each contour closes.
            EXPECT_TRUE(line.Vertices().front() == line.Vertices().back());
            // Of the levels here, 350 to 600, only 500 is drawn thick; -1 leaves the width unset.
            EXPECT_EQ(line.attr_lines->ancho_pix, level == 500 ? 3 : -1);
        }
        // Half a percent is allowed for differences in how the lines are traced.
        EXPECT_NEAR(own, length, length / 200) << level;
    }
    // Equal totals also rule out contours at levels that GDAL doesn't have.
    EXPECT_EQ(set.Numero(), total);
    EXPECT_EQ(set.capas.Busca(LAYER_Contours)->num_entidades, total);
}

TEST_F(Conversion, ContoursEndAtHolesAndSkipSeaLevel) {
    // Heights rise by 25 a column, so 0 is at column 2 and 100 at column 6, or 6 * 30 = 180 east.
    // The hole in row 4 splits the 100 contour into rows 0 to 3 and 5 to 8, 4 vertices each; the
    // one at 0 is left out.
    const HeightGrid slope =
        Grid(9, [](int x, int y) { return x == 6 && y == 4 ? NAN : float(x * 25 - 50); });
    TDibujoVectorial drawing;
    ASSERT_TRUE(TraceContours(slope, 100, drawing, error, monitor));
    ASSERT_EQ(drawing.polylines.size(), 2u);
    for (const TPolilinea9& line : drawing.polylines) {
        EXPECT_EQ(line.vertices.size(), 4u);
        EXPECT_NEAR(line.vertices[0].x, kEast + 180, 0.01);
    }
    // An interval has to be positive, and not so small that the number of levels gets out of hand.
    for (const double interval : {0.0, -5.0, 1e-12})
        EXPECT_FALSE(AddContours(slope, utm, interval, set, error, monitor));
    // Comes last, as the monitor is used by the calls above. The interval of 10 is valid, so it is
    // the cancel that makes this one fail, and the set must stay empty.
    monitor.Cancelar();
    EXPECT_FALSE(AddContours(slope, utm, 10, set, error, monitor));
    EXPECT_EQ(set.Numero(), 0);
}
