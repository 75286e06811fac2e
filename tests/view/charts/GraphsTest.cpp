/*
 * Checks the graphs of tracks by drawing them into a picture and reading back pixels, axis bounds
 * and the points found under the mouse. Fill or addVuelo puts series into the chart,
 * ReCalculateData, Reload or Follow takes in later changes, and Draw paints and tells how it went.
 * A Draw may mend the axes and report that instead of painting, so some tests draw twice. The last
 * tests go through the view instead: legend, colour limits and playback.
 */
#include <random>

#include "charts/graphs/TGadgetEscalaColorVariable.h"
#include "charts/graphs/TGraficas_2011B.h"
#include "dem3d/Terrains.h"
#include "dem3d/relief/TRelieves.h"
#include "elements/fields/Fields.h"
#include "navigation/fleet/TAlarmaCampo.h"
#include "view/ViewPainter.h"
#include "view/WithController.h"
#include "view/export/ViewImages.h"

namespace {

using Chart = TVarnoCharts;

class Graphs : public WithController {
protected:
    void Fill(const std::vector<TPuntoGraf>& points) {
        chart.Vacia();
        chart.addGrafica(TColoresIG::LtBlue, TColoresIG::LtGreen, "", Grafica::kLine, nullptr);
        for (const TPuntoGraf& point : points) chart.addPoint(0, point);
        chart.ReCalculateData();
    }

    Chart::PaintResult Draw() {
        IDC dc;
        picture.Crea(kWidth, kHeight);
        dc.BeginPaint(picture);
        dc.Clear(TColoresIG::White);
        const Chart::PaintResult result = chart.Pinta(dc, dc.GetClientRect());
        dc.EndPaint();
        return result;
    }

    // The result follows the current scales, so it has to be asked again after a zoom or a change
    // of axis.
    TPointIG At(double x, double y) const {
        return {chart.ScaleX().WholePixel(x), chart.ScaleY().WholePixel(y)};
    }
    // The mask drops the top byte, so colours are compared by red, green and blue alone.
    uint32_t ColourAt(const TPointIG& p) const { return picture.GetPixel(p.x, p.y).color & 0xFFFFFF; }

    TGraficas_2011B chart;
};

TEST(GraphValues, ExtremesAreThoseOfAWalkAlsoAfterCutsAndAdditions) {
    std::mt19937 random(1);
    GraphValues values;
    std::vector<double> plain;
    // Each round cuts the list to this length and refills it to 5000, so what Index built for the
    // values cut off must not be used again.
    for (const int kept : {0, 4000, 511, 512, 0}) {
        values.Truncate(kept);
        plain.resize(size_t(kept));
        while (values.Size() < 5000) values.Append(plain.emplace_back(double(random())));
        values.Index();
        for (int i = 0; i < 200; i++) {
            // The range holds at least one value and ends at 5000 at most: from 4999 the remainder
            // by 1 is 0, and the end is 5000.
            const int first = int(random() % 5000), end = first + 1 + int(random() % unsigned(5000 - first));
            const auto [low, high] = std::minmax_element(plain.begin() + first, plain.begin() + end);
            EXPECT_EQ(values[values.ExtremesOf(first, end).lowest], *low);
            EXPECT_EQ(values[values.ExtremesOf(first, end).highest], *high);
        }
    }
}

TEST(TickStep, ItIsTheShortestRoundOneThatALabelFits) {
    // At 100 pixels a unit a step of 0.5 has 50, enough for a label of 40; one of 60 takes the
    // whole unit.
    EXPECT_EQ(TickStep::ForNumbers(100, 40).size, 0.5);
    EXPECT_EQ(TickStep::ForNumbers(100, 40).majorEvery, 2);
    EXPECT_EQ(TickStep::ForNumbers(100, 60).size, 1);
    // 100 pixels at 0.1 a second are 1000 s, and the next round time is half an hour.
    EXPECT_EQ(TickStep::ForTimes(0.1, 100, 1).size, 30 * 60);
    EXPECT_EQ(TickStep::ForTimes(100, 10, 8).size, 10);
    EXPECT_EQ(TickStep::ForTimes(0.001, 200, 1).size, 4 * 86400);
    // A step of 0 would never reach the end of the axis, so it has to give no ticks.
    EXPECT_TRUE(TickStep{0}.TicksOn({.max = 1}).empty());
}

TEST_F(Graphs, WhatCanNotBeDrawnIsToldOrMended) {
    EXPECT_EQ(Draw(), Chart::NoSeries);
    // Points are given as x, x2, y, y2. Where the chart can help itself, by leaving out the second
    // curve or taking the other x axis, the first Draw reports that and the second paints; where
    // it can't, both give the same reason. In the sixth case x is 0 throughout, but x2 goes from 0
    // to 9.
    const struct {
        std::vector<TPuntoGraf> points;
        Chart::PaintResult first, second;
    } cases[] = {
        {{{0, 0, 1, 1}}, Chart::TooFewPoints, Chart::TooFewPoints},
        {{{0, 0, NAN, NAN}, {1, 1, NAN, NAN}}, Chart::NoY1Range, Chart::NoY1Range},
        {{{0, 0, NAN, 1}, {1, 1, NAN, 2}}, Chart::DroppedY2, Chart::Painted},
        {{{0, 0, 5, 1}, {1, 1, 5, 1}}, Chart::Painted, Chart::Painted},
        {{{0, 0, 1, 0}, {1, 1, 2, 0}}, Chart::DroppedY2, Chart::Painted},
        {{{0, 0, 1, 1}, {0, 9, 2, 2}}, Chart::SwitchedToX2, Chart::Painted},
        {{{0, 0, 1, 1}, {0, 0, 2, 2}}, Chart::NoXRange, Chart::NoXRange},
        {{{0, 0, 0, 1}, {1, 1, -30, 2}}, Chart::Painted, Chart::Painted},  // a dive
        {{{0, 0, NAN, 1}, {1, 1, 2, INFINITY}, {2, 2, 1e300, 3}}, Chart::Painted, Chart::Painted},
    };
    for (const auto& [points, first, second] : cases) {
        Fill(points);
        chart.axisY2.magnitude = MAG_Speed;
        EXPECT_EQ(Draw(), first);
        EXPECT_EQ(Draw(), second);
    }
    EXPECT_EQ(chart.getMinBound().y, 2);
}

TEST_F(Graphs, ASeriesWithoutValuesLeavesTheOthersTheirAxes) {
    Fill({{0, 0, 900, 1}, {1, 1, 1200, 2}});
    chart.addGrafica(TColoresIG::LtRed, TColoresIG::LtGreen, "", Grafica::kLine, nullptr);
    // Had these points counted, the x axis would reach to 5 instead of 1.
    for (int i = 0; i < 2; i++) chart.addPoint(1, {5, 5, NAN, 1});
    chart.ReCalculateData();
    EXPECT_EQ(Draw(), Chart::Painted);
    EXPECT_EQ(chart.ScaleX().max, 1);
    EXPECT_EQ(chart.ScaleY().min, 900);
}

TEST_F(Graphs, OnlyTheSelectedSeriesSaysWhereItBeginsAndEnds) {
    constexpr uint32_t kTag = 0x777777;
    Fill({{.x = 0, .x2 = 0, .y = 1}, {.x = 1000, .x2 = 3600, .y = 2}});
    chart.addGrafica(TColoresIG::LtRed, TColoresIG::LtRed, "", Grafica::kLine, nullptr);
    for (const double hour : {1.0, 2.0}) chart.addPoint(1, {.x = hour * 1000, .x2 = hour * 3600, .y = hour});
    chart.ReCalculateData();
    chart.changeAxisX(false);
    chart.setSelectedGraph(1);
    TFontIG small;
    small.Create("Arial", 13, 1, true);
    chart.setFont(small, small);
    ASSERT_EQ(Draw(), Chart::Painted);
    // Series 1 runs from 3600 to 7200 and is selected; at 0, where series 0 begins, no tag may
    // stand.
    for (const auto& [time, told] : {std::pair(0, false), {3600, true}, {7200, true}})
        EXPECT_EQ(ColourAt({chart.ScaleX().WholePixel(time), kHeight - 4}) == kTag, told) << time;

    // The cursor's tag stands alone where both would overlap.
    const int end = chart.ScaleX().WholePixel(7200);
    // Looks a little beside the end of the series, within the tag for 7200. With the cursor
    // halfway that tag is there; with the cursor 20 pixels away it has to give way.
    const auto atEnd = [&](int cursor) {
        chart.setActualCoords(cursor, kHeight / 2);
        chart.setPintaBolita(true);
        EXPECT_EQ(Draw(), Chart::Painted);
        return ColourAt({end + 14, kHeight - 6});
    };
    EXPECT_EQ(atEnd((chart.ScaleX().WholePixel(3600) + end) / 2), kTag);
    EXPECT_NE(atEnd(end - 20), kTag);
}

TEST_F(Graphs, WhatOthersPassedStandsBesideTheSelectedSeries) {
    TDibIG icon;
    icon.Crea(8, 8, 24);
    Fill({{.x = 0, .y = 1}, {.x = 1000, .y = 2}});
    chart.addGrafica(TColoresIG::LtRed, TColoresIG::LtRed, "", Grafica::kLine, nullptr);
    // Series 0 ends at 1000, so one icon lies beside it and one beyond. With series 0 selected the
    // line at 500 is missing and that at 1500 is drawn; with series 1 both are.
    for (const double x : {0, 500, 1500, 2000})
        chart.addPoint(1, {.x = x, .y = 1, .icon = x == 500 || x == 1500 ? &icon : nullptr});
    chart.setHayWP(true);
    chart.ReCalculateData();
    for (const int selected : {0, 1}) {
        chart.setSelectedGraph(selected);
        ASSERT_EQ(Draw(), Chart::Painted);
        for (const double x : {500, 1500})
            EXPECT_EQ(ColourAt({At(x, 0).x, chart.PlotArea().top - 2}) ==
                          (chart.colours.waypointLine.color & 0xFFFFFF),
                      selected || x > 1000)
                << x;
    }
}

TEST_F(Graphs, ThoseThatAreChosenFillTheView) {
    TBaliza element;
    Fill({{.x = 0, .y = 1}, {.x = 100000, .y = 3000}});
    chart.addGrafica(TColoresIG::LtRed, TColoresIG::LtRed, "", Grafica::kLine, &element);
    for (const double x : {5000, 5500}) chart.addPoint(1, {.x = x, .y = x / 10});
    TBaliza second;
    chart.addGrafica(TColoresIG::LtRed, TColoresIG::LtRed, "", Grafica::kLine, &second);
    for (const double x : {5200, 6000}) chart.addPoint(2, {.x = x, .y = x / 10});
    chart.ReCalculateData();
    // Together the two series span x from 5000 to 6000 and y from 500 to 600. Series 0, which
    // reaches 100000, must not count.
    chart.ZoomToSeriesOf({&element, &second});
    ASSERT_EQ(Draw(), Chart::Painted);
    const TRectIG plot = chart.PlotArea();
    EXPECT_NEAR(At(5000, 0).x, plot.left, 2);
    EXPECT_NEAR(At(6000, 0).x, plot.right, 2);
    EXPECT_NEAR(At(0, 600).y, plot.top, plot.Alto() / 10);
    EXPECT_NEAR(At(0, 500).y, plot.bottom, plot.Alto() / 10);
}

TEST_F(Graphs, ALineIsHitBetweenItsPointsAndWhereItIsSteep) {
    Fill({{.x = 0, .x2 = 0, .y = 0, .position = 0},
          {.x = 100, .x2 = 1, .y = 0, .position = 1},
          {.x = 101, .x2 = 2, .y = 100, .position = 2}});
    chart.addGrafica(TColoresIG::LtRed, TColoresIG::LtRed, "", Grafica::kLine, nullptr);
    for (const int x : {100, 200}) chart.addPoint(1, {.x = double(x), .x2 = 1, .y = 0, .position = x});
    chart.ReCalculateData();
    chart.setSelectedGraph(0);
    ASSERT_EQ(Draw(), Chart::Painted);
    // The last two numbers are the positions expected for a click and for mere pointing. Halfway
    // up at x 70 a click misses the flat line and gives -1, while pointing still finds the nearest
    // point by x. From x 100 the line climbs 100 within one unit, so a click at y 50 hits it.
    const struct {
        double x, y;
        int clicked, pointed;
    } cases[] = {
        {30, 0, 0, 0},   {70, 0, 1, 1},      {70, 50, -1, 1},
        {100, 50, 1, 1}, {180, 0, 200, 200},  // of the other one, which alone reaches so far
    };
    for (const auto& c : cases) {
        const TPointIG p = At(c.x, c.y);
        EXPECT_EQ(chart.findPuntoCoords(p.x, p.y, true).position, c.clicked) << c.x << " " << c.y;
        EXPECT_EQ(chart.findPuntoCoords(p.x, p.y, false).position, c.pointed) << c.x << " " << c.y;
    }
    // A place is a fractional index: 30 of the 100 between points 0 and 1 is 0.3.
    EXPECT_NEAR(chart.PlaceAt(At(30, 0).x, nullptr, 0), 0.3, 0.01);
    EXPECT_EQ(chart.PlaceAt(At(100, 0).x - 3, nullptr, 1), 1);
}

TEST_F(Graphs, APeakAmongManyPointsIsDrawnFoundAndZoomedTo) {
    constexpr int kPeak = 123457;
    // Times of this size need doubles: a float near 1.7e9 has steps of 128 seconds.
    constexpr double kNow = 1.7e9;
    std::vector<TPuntoGraf> points;
    for (int i = 0; i < 200000; i++)
        points.push_back(
            {.x = kNow + i, .y = i == kPeak ? 100. : i % 7, .colour = TColoresIG::LtBlue, .position = i});
    Fill(points);
    ASSERT_EQ(Draw(), Chart::Painted);
    // At least 200 points fall on a column of pixels, so the peak must not get lost among its
    // neighbours: its stroke is looked for 10 units below the top.
    const TPointIG peak = At(kNow + kPeak, 100), below = At(kNow + kPeak, 90);
    EXPECT_EQ(ColourAt(below), TColoresIG::LtBlue.color);
    EXPECT_STREQ(chart.findPuntoCoords(peak.x + 3, peak.y + 2, true).legend, "Point number: 123457");
    EXPECT_EQ(chart.findPuntoCoords(peak.x + 30, peak.y, true).position, -1);

    const double under = chart.ScaleX().Value(peak.x);
    chart.setZoom(10, 0, true, peak.x, peak.y);
    // A zoom by 10 takes 10 pixels off both sides, so the factor is the width over the width less
    // 20.
    EXPECT_DOUBLE_EQ(chart.ScaleX().zoom, chart.PlotArea().Ancho() / (chart.PlotArea().Ancho() - 20.0));
    for (int i = 0; i < 200; i++) chart.setZoom(12, 0, true, peak.x, peak.y);
    EXPECT_NEAR(chart.ScaleX().Value(peak.x), under, 0.01);

    // The selection is drawn from right to left and upwards, yet its left edge has to become that
    // of the plot.
    chart.setSelIniPos(At(kNow + kPeak + 50, 0).x, chart.PlotArea().bottom);
    chart.setSelFinPos(At(kNow + kPeak - 50, 0).x, chart.PlotArea().top);
    chart.zoomToSelection();
    EXPECT_NEAR(chart.ScaleX().Value(chart.PlotArea().left), kNow + kPeak - 50, 2);
    EXPECT_EQ(chart.findPuntoCoords(At(kNow + kPeak + 3, 0).x, below.y, false).position, kPeak + 3);
}

TEST_F(Graphs, ATrackIsGraphedWholeInTheUsersUnitsAndFollowed) {
    // With a point every 10 s, the 200 points go from 1000 s before local midnight to 990 s after
    // it. There x2 must run on past 86400 and not fall back to 0.
    const double midnight = noon + 12 * 3600 + hora_local_global;
    TVolGPS& track = Open(NewTrack("night.trk", 200, midnight - 1000));
    Config->Campos.Graficas = "";
    EXPECT_EQ(chart.addVuelo(track), -1);
    Config->Campos.Graficas = "6,3,";
    ASSERT_EQ(chart.addVuelo(track), 0);
    const TPuntoGraf last = chart[0].Point(199);
    EXPECT_NEAR(last.x, 22.1, 0.1);
    EXPECT_EQ(last.x2, 24 * 3600 + 990);
    EXPECT_EQ(last.y, 1095);
    EXPECT_NEAR(last.y2, 40, 0.2);
    EXPECT_EQ(chart[0].x2.Runs().size(), 1u);

    TPuntVol next(track.puntos.Last());
    next.Temps += 10, next.Coord = Place(2, 41.3), next.SetAltura(3000);
    track.Anyade_Punto_cp(next);
    // The first call takes in the new point and says so; the one below finds nothing new.
    EXPECT_TRUE(chart.Follow());
    EXPECT_EQ(chart.getNumPoints(0), 201);
    EXPECT_EQ(chart.getMaxBound().y, 3000);
    EXPECT_EQ(chart[0].x2[200], 24 * 3600 + 1000);
    EXPECT_FALSE(chart.Follow());

    chart.ShowPlayed(&track, track.Temps_Punt_UTC(150));
    ASSERT_EQ(Draw(), Chart::Painted);
    EXPECT_EQ(ColourAt(At(chart[0].x[150], 2500)), TColoresIG::LtRed.color);

    const TPointIG pointed = At(chart[0].x[100], 2500);
    chart.setPintaBolita(true);
    chart.setActualCoords(pointed.x + 3, pointed.y);
    // The call names point 100, so the line stands at that point and not at the cursor, 3 pixels
    // beside it.
    chart.pintaMosca(&track, 100);
    ASSERT_EQ(Draw(), Chart::Painted);
    EXPECT_EQ(ColourAt(pointed), TColoresIG::LtRed.color) << "the status bar tells of that point";

    // With this set, x2 holds the full local time, not seconds from the first midnight. Point 100
    // comes 1000 s after the start, at midnight itself.
    Config->Graficas.IgnorarDia = 1;
    chart.Reload();
    EXPECT_EQ(chart[0].x2[100], noon + 12 * 3600);
}

TEST_F(Graphs, ASecondFieldStandsInForAFirstOneUntilThatIsMeasured) {
    TVolGPS& track = Open(NewTrack("beltless.trk", 100));
    Config->Campos.Graficas = (std::to_string(CAMPO_HeartRate) + ",6,").c_str();
    chart.addVuelo(track);
    chart.changeAxisX(true);
    // The track has no pulse yet, so altitude takes the first axis; that a curve was dropped is
    // reported once before the chart is painted.
    ASSERT_EQ(Draw(), Chart::DroppedY2);
    ASSERT_EQ(Draw(), Chart::Painted);
    EXPECT_EQ(ColourAt(At(chart[0].x[50], chart[0].y[50])), track.color.color & 0xFFFFFF);
    EXPECT_EQ(chart.axisY1.field, 6);

    for (int i = 90; i < 100; i++) track.puntos[i].SetHRMPulso(100 + i);
    track.TeModifique();
    // Now the pulses, 190 to 199 at the last ten points, appear on the second axis and altitude
    // stays on the first.
    ASSERT_TRUE(chart.Follow());
    ASSERT_EQ(Draw(), Chart::Painted);
    EXPECT_EQ(chart.getMaxBound().y2, 199);
    EXPECT_EQ(chart[0].y[50], track.puntos[50].Altura());
}

TEST_F(Graphs, WhereNoAltitudeWasMeasuredTheLineIsOpen) {
    Config->Campos.Graficas = "6,";
    TVolGPS& track = Open(NewTrack("sounder.trk", 100));
    const auto lose = [&](int first, int end) {
        for (int i = first; i < end; i++) track.puntos[i].SetAltura(TPuntVol::kNoAltitude);
        track.TeModifique();
    };
    // One altitude missing, 20 missing together, and a single point, 60, measured between two
    // silences.
    lose(20, 21), lose(40, 60), lose(61, 70);
    chart.addVuelo(track);
    chart.changeAxisX(true);
    const auto isDrawn = [&](int i) {
        return ColourAt(At(chart[0].x[i], chart[0].y[i])) == (track.color.color & 0xFFFFFF);
    };
    // Cut 100 loses nothing more: point 20 is bridged, 45 and 65 lie in gaps, and 60 shows
    // although it has no neighbours to be joined to. Cut 50 silences all the rest, so 60 and 80 go
    // too.
    for (const int cut : {100, 50}) {  // a silence may also be the last that is known
        lose(cut, 100);
        chart.Reload();
        ASSERT_EQ(Draw(), Chart::Painted);
        for (const auto& [point, drawn] :
             {std::pair(10, true), {20, true}, {45, false}, {60, cut > 60}, {65, false}, {80, cut > 80}})
            EXPECT_EQ(isDrawn(point), drawn) << point << " " << cut;
    }
    for (int i = 0; i < 30; i++) track.puntos[i].SetHRMPulso(100 + i);  // then the strap slipped
    Config->Campos.Graficas = std::to_string(CAMPO_HeartRate).c_str();
    track.TeModifique();
    chart.Reload();
    ASSERT_EQ(Draw(), Chart::Painted);
    for (const auto& [point, drawn] : {std::pair(20, true), {80, false}})
        EXPECT_EQ(isDrawn(point), drawn) << point;
}

TEST_F(Graphs, TracksOfOneNightLieSideBySideAndAWrongDateCountsForNothing) {
    constexpr int kDay = 86400;
    const double midnight = noon + kDay / 2 + hora_local_global;
    Config->Campos.Graficas = "6,";
    chart.addVuelo(Open(NewTrack("before.trk", 200, midnight - 1000)));
    TVolGPS& after = Open(NewTrack("after.trk", 200, midnight + 100));
    after.Set_Hora_Local(hora_local_global - 7200, true);  // its recorder was set to another time zone
    chart.addVuelo(after);
    // The second track begins 100 s after midnight but counts from the midnight before the first
    // one, hence a day and 100 s, in spite of its own time zone.
    EXPECT_EQ(chart[1].x2[0], kDay + 100);
    EXPECT_EQ(chart.firstMidnight, noon - kDay / 2);  // so that those of a longer axis have their date
    after.puntos[0].Temps -= 9000 * kDay;             // a receiver may find the date later than the place
    after.TeModifique();
    chart.Reload();
    // The first point, now 9000 days too early, takes the time of the next one, so both read 110.
    for (const int i : {0, 1}) EXPECT_EQ(chart[1].x2[i], kDay + 110);
    after.puntos[199].Temps += 100 * kDay;  // a long tour goes on
    after.TeModifique();
    chart.Reload();
    // 100 s, 199 steps of 10 s, the first day and 100 more: a late date is believed, unlike the
    // early one.
    EXPECT_EQ(chart[1].x2[199], 101 * kDay + 2090);
}

TEST_F(Graphs, TheGroundIsShadedWhereAnOpenModelTellsItAndNowhereElse) {
    Config->Tracks.Draw_LandAltitude_Graph = true;
    Config->Campos.Graficas = "6,";
    TVolGPS& track = Open(NewTrack("flight.trk", 150));
    for (TPuntVol& point : track.puntos) point.SetAltura(point.Altura() + 800);
    track.TeModifique();
    Terrain plateau{.west = 1.95, .north = 41.12};
    // Rows 41 to 69 have no height, a hole in ground that is 300 high at row 0 and rises by 5 a
    // row.
    plateau.height = [](int, int row) { return row > 40 && row < 70 ? -9999 : 300 + 5 * row; };
    Show<TRelieve>(plateau.ByGdal(docs / "plateau"));

    chart.addVuelo(track);  // nobody has computed the heights below it
    ASSERT_EQ(Draw(), Chart::Painted);
    EXPECT_EQ(chart.getMinBound().y, 300);
    // At 310 the flight, nowhere below 900, can't be what is seen. Point 10 serves below as the
    // unshaded background to compare with.
    const auto lowDown = [&](int i) { return ColourAt(At(chart[0].x[i], 310)); };
    for (const auto& [point, shaded] :
         {std::pair(16, false), {35, true}, {65, false}, {100, true}, {135, false}})
        EXPECT_EQ(lowDown(point) != lowDown(10), shaded) << point;

    view->Ejecuta_Comanda(CMD_CloseAllElevationModels);
    // Closing the models counts as a change to follow, and the axis begins at the flight's own
    // lowest altitude again.
    EXPECT_TRUE(chart.Follow());
    EXPECT_EQ(chart.getMinBound().y, 900);
}

TEST_F(Graphs, AWaypointGrowsUnderTheMouse) {
    TVolGPS& track = Open(NewTrack("t.trk", 20));
    TBalizas file;
    VectorP<TBaliza> waypoints(1, 1, false);
    waypoints.Anyade(AddWaypoint(file, "Hut", 2, 41.01));
    waypoints[0].SetSubString(TBaliza::Symbol, "Flag");
    VectorS<int> points;
    points.Anyade(10);
    chart.addVuelo(track, waypoints, points);
    EXPECT_STREQ(chart[0].Point(10).legend, "Hut");
    ASSERT_EQ(Draw(), Chart::Painted);
    // The cursor comes within 4 pixels of the waypoint. Five paintings report that the animation
    // goes on, the sixth that it is done.
    chart.setActualCoords(At(chart[0].x[10], 0).x + 4, 300);
    for (int i = 0; i < 5; i++) EXPECT_EQ(Draw(), Chart::Animating);
    EXPECT_EQ(Draw(), Chart::Painted);
}

TEST_F(Graphs, NoSecondCurveLooksLikeATrackNorLikeAnotherSecondOne) {
    constexpr int kLeastDifference = 100;  // of one of the three channels
    std::vector<TColorIG> taken;
    for (const TColorIG colour : {TColoresIG::LtBlue, TColoresIG::LtGreen, TColoresIG::LtRed}) {
        TVolGPS& track = Open(NewTrack("t.trk", 20));
        track.color = colour;
        taken.push_back(colour);
        chart.addVuelo(track);
        // After each new track, the colours of the tracks and of the second curves so far are
        // compared in pairs.
        std::vector<TColorIG> all = taken;
        for (int i = 0; i < chart.Numero(); i++) all.push_back(chart[i].colour2);
        for (size_t i = 0; i < all.size(); i++)
            for (size_t k = 0; k < i; k++)
                EXPECT_FALSE(Compara_Colores(all[i], all[k], kLeastDifference)) << i << " " << k;
    }
}

TEST_F(Graphs, ScriptsGetAPictureAndColouredTracksALegend) {
    TVolGPS& track = Show<TVolGPS>(SavedTrack("t.trk"));
    EXPECT_TRUE(CreateGraph(*view, track, (docs / "g.png").c_str(), 340, 160, error)) << error.c_str();
    EXPECT_FALSE(CreateGraph(*view, *view, (docs / "g.png").c_str(), 340, 160, error));
    // Field -1 turns the colouring off, and the legend in the upper right corner has to go with
    // it.
    for (const TEnumCampo field : {CAMPO_GroundSpeed, TEnumCampo(-1)}) {
        view->Tool<ViewPainter>().Set_ColorVariable(field);
        view->Invalidate(nullptr);
        Paint();
        EXPECT_EQ(view->Tool<TGadgetEscalaColorVariable>().Punt_Interior({kWidth - 20, 20}), field >= 0);
    }
}

TEST_F(Graphs, NewLimitsOfTheColourScaleCountAtOnce) {
    Show<TVolGPS>(SavedTrack("t.trk"));
    ViewPainter& painter = view->Tool<ViewPainter>();
    painter.Set_ColorVariable(CAMPO_Altitude);
    TAlarmaCampo limits("Colorv");
    limits.LeeConfig(CAMPO_Altitude);
    limits.maximumOn = true;
    limits.maximum = painter.colours.maximo - 5;
    limits.Guarda();
    // The same field is set again, which must read the saved limits rather than keep the old
    // maximum.
    painter.Set_ColorVariable(CAMPO_Altitude);
    EXPECT_FLOAT_EQ(painter.colours.maximo, limits.maximum);
}

TEST_F(Graphs, TracksArePlayedAsIfTheyHadStartedTogether) {
    TAnimador09 play{.tiempo = TTemps(noon + 20), .track = &Open(NewTrack("a.trk"))};
    const TVolGPS& later = Open(NewTrack("b.trk", 5, noon + 600));
    // At first both tracks share the clock. With the mode set, the 20 s since the start of the
    // first are added to the start of the other: 600 + 20.
    EXPECT_EQ(play.TempsVol(later).Segs1970(), noon + 20);
    Config->Play.Animation_Time_Mode = 1;
    EXPECT_EQ(play.TempsVol(later).Segs1970(), noon + 620);
}

}  // namespace
