/*
 * Turns routes into tracks and waypoints and back, cuts and marks tracks, and fills in heights
 * from a made-up ground model. The tracks run north along one meridian, a point every 0.001° and
 * 10 seconds, each 5 higher than the last, and the expected indexes, times and heights follow from
 * that. The ground model is handed to the document halfway through its test, so the calls before
 * it show what happens without one.
 */
#include "WithDocument.h"
#include "elements/GroundHeights.h"
#include "elements/fields/Fields.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "tracks/editing/TrackTools.h"

using Conversions = WithDocument;

TEST_F(Conversions, RouteToTrackAndBack) {
    TRuta route;
    route.nombre = "/r/plan.rte";
    for (const auto& [name, lat] :
         {std::pair{"Inn", 41.0}, {"Gate", 41.000004}, {"r014", 41.008993}, {"Hut", 41.02}})
        AddWaypoint(route, name, 2 + (lat > 41.01 ? 0.02 : 0), lat);
    TVolGPS track;
    document->Convierte_Ruta_a_Track(route, track);
    ASSERT_EQ(track.NumeroPuntos(), 3);  // the second is half a metre from the first
    EXPECT_STREQ(track.puntos[0].Baliza()->nombre, "Inn");
    EXPECT_FALSE(track.puntos[1].Baliza());
    EXPECT_STREQ(track.puntos[2].Baliza()->nombre, "Hut");
    // 0.008993° of latitude is about 1000 m, so the times are laid out at 10 m/s.
    EXPECT_NEAR(track.puntos[1].Temps - track.puntos[0].Temps, 100, 0.1);
    EXPECT_EQ(track.nombre, "plan.trk");

    document->Convierte_Track_a_Ruta(track, TRACKRUTA_WaypointsOnly, 3);
    ASSERT_EQ(document->Rutas().Numero(), 1);
    // Straight from Inn to Hut is about 2.79 km, but by way of r014 it is 3.08 km. Being within 5
    // m shows that the bend is kept, though its point has no waypoint.
    EXPECT_NEAR(document->Rutas()[0].Distancia_Total(), route.Distancia_Total(), 5);
    TBalizas file;
    document->Convierte_Ruta_a_Waypoints(route, file);
    EXPECT_TRUE(file.Numero() == 4 && file[3].padre == &file && file[3].Coord == route[3].Coord);
}

TEST_F(Conversions, ThePartOfATrackAlongARoute) {
    TVolGPS &track = Open(NewTrack("a.trk", 20)), part;
    TRuta route;
    for (const double lat : {41.003, 41.010}) AddWaypoint(route, "w", 2, lat);
    EXPECT_TRUE(document->Extrae_Subtrack_por_Ruta(track, route, part));
    // Points 3 to 10 of the track, from 41.003 to 41.010 with both ends included.
    EXPECT_EQ(part.NumeroPuntos(), 8);
    // The route now turns back to where the track began, and the track never does, so no part of
    // it fits.
    AddWaypoint(route, "behind", 2, 41);
    EXPECT_FALSE(document->Extrae_Subtrack_por_Ruta(track, route, part));
}

TEST_F(Conversions, StopsAreMarked) {
    // A halt of 151 seconds is too short to mark. Minutes are cut, not rounded (152 s is 2m), and
    // hours appear only beyond 60 minutes.
    const std::pair<int, const char*> cases[] = {
        {151, nullptr}, {152, "  2m "}, {3600, "  60m "}, {3660, "  1h 1m "}};
    for (const auto& [seconds, text] : cases) {
        const std::unique_ptr<TVolGPS> track(NewTrack("a.trk", 12));
        // The points were 10 seconds apart already, so moving all from the fifth on makes the gap
        // between 4 and 5 exactly `seconds`.
        for (int i = 5; i < 12; i++) track->puntos[i].Temps += seconds - 10;
        document->Crea_Parada_Track(*track, 4, 5, false);
        ASSERT_EQ(track->puntos[4].Baliza() && track->puntos[5].Baliza(), text != nullptr) << seconds;
        if (!text) continue;
        const TBaliza& stop = *track->puntos[4].Baliza();
        EXPECT_NE((std::string(stop.GetSubString(TBaliza::Name)) + stop.GetSubString(TBaliza::Description))
                      .find(text),
                  std::string::npos);
        document->Calcula_Paradas_Track(*track);
        EXPECT_TRUE(track->puntos[0].Baliza() && track->puntos[11].Baliza());
    }
}

TEST_F(Conversions, HeightsComeFromTheGroundWhereItIsKnown) {
    struct Slope : GroundHeights {  // ends at 41.0025° N
        float start = 500;
        void OpenAnother(float height) { start = height, changes_++; }
        bool HasModels() const override { return true; }
        bool Son_Todos_DEMS() const override { return true; }
        float HeightAt(const TPuntoCoord& p, float unknown, TMonitorProc*) override {
            return p.Lat() < 41.0025 ? float(start + (p.Lat() - 41) * 1e4) : unknown;
        }
        // Adds the start and a middle point but not the end, which is left to the caller. The odd
        // height of 777 shows later that the point came from here.
        void AppendProfile(const TPuntoCoord& from, const TPuntoCoord& to, TPolilineaCoords& line) override {
            line.AddVertex(from);
            TPuntoCoord middle;
            middle.SetDegrees(from.Lon(), (from.Lat() + to.Lat()) / 2);
            middle.alt = 777;
            line.AddVertex(middle);
        }
    } slope;
    TVolGPS& track = Open(NewTrack("a.trk"));
    TRuta route;
    for (const double lat : {41.0, 41.001, 42.0}) AddWaypoint(route, "w", 2, lat);
    route[1].Coord.alt = 900;
    // Without a ground model both calls must report failure.
    EXPECT_FALSE(document->Calcula_Alturas_Ruta(route) ||
                 document->Calcula_Altura_Suelo(&track, nullptr, error, true, true));

    const auto ground = [&] { return track.PointValue(CAMPO_GroundAltitude, 2).value_or(NAN); };
    const auto above = [&] { return track.PointValue(CAMPO_HeightAboveGround, 2).value_or(NAN); };
    EXPECT_TRUE(std::isnan(ground()) && std::isnan(above()));
    document->ground = &slope;
    for (const float start : {500, 700, 500}) {  // nobody has computed them, but for the last
        slope.OpenAnother(start);
        EXPECT_NEAR(ground(), start + 20, 0.1);
        EXPECT_NEAR(above(), 110 - start - 20, 0.1);
        // Stores heights for this model, 720 at point 2. The last turn goes back to 500 and must
        // read 520, not the stored value.
        if (start == 700) document->Calcula_Altura_Suelo(&track, nullptr, error, false, false);
    }
    EXPECT_FALSE(track.PointValue(CAMPO_GroundAltitude, 4));
    // With both flags false the ground height is kept beside the altitude, which stays at 110;
    // with true it takes its place.
    document->Calcula_Altura_Suelo(&track, nullptr, error, false, false);
    EXPECT_NEAR(track.puntos[2].AlturaSuelo, 520, 0.1);
    EXPECT_EQ(track.puntos[2].Altura(), 110);
    EXPECT_TRUE(document->Calcula_Altura_Suelo(&track, nullptr, error, true, true));
    EXPECT_NEAR(track.puntos[2].Altura(), 520, 0.1);
    // The model ends at 41.0025°, so points 3 and 4 have no ground below them and keep their own
    // altitude, 115 for point 3.
    EXPECT_THAT(error.c_str(), testing::HasSubstr("At 2 of 5 points"));
    EXPECT_EQ(track.puntos[3].Altura(), 115);
    EXPECT_TRUE(document->Calcula_Alturas_Ruta(route));
    EXPECT_NEAR(route[0].Coord.alt, 500, 0.1);
    // A height the waypoint already has is not overwritten, and one beyond the model stays
    // without.
    EXPECT_EQ(route[1].Coord.alt, 900);
    EXPECT_FALSE(route[2].HasAltitude());

    TVolGPS profile;  // follows the ground between the waypoints
    document->Convierte_Ruta_a_Track(route, profile);
    // Three waypoints and a middle point in each of the two legs.
    ASSERT_EQ(profile.NumeroPuntos(), 5);
    EXPECT_EQ(profile.puntos[1].Altura(), 777);
    EXPECT_EQ(profile.puntos[2].Altura(), 900);
}

TEST_F(Conversions, AMeasuredRouteBecomesATrackOverTheTerrain) {
    TRuta route;
    for (const double lat : {41.0, 41.002}) AddWaypoint(route, "w", 2, lat);
    for (const auto& [lat, height] : {std::pair{41.0, 500.f}, {41.001, 900.f}, {41.002, 600.f}})
        route.GetPolilineaCoords()->puntos.Anyade() = TPuntoGrados(2, lat, height);
    TVolGPS track;
    document->Convierte_Ruta_a_Track(route, track);
    // The two waypoints alone would give two points; the measured line has three, and its heights
    // are used.
    ASSERT_EQ(track.NumeroPuntos(), 3);
    EXPECT_EQ(track.puntos[1].Altura(), 900);
}

TEST_F(Conversions, ThePlayClockFollowsItsButtons) {
    TAnimador09& clock = document->animator;
    clock.tiempo = TTemps(noon);
    clock.advancing = true;
    clock.Advance(100);
    EXPECT_NEAR(clock.tiempo.Segs1970(), noon + 20, 0.01);
    clock.paused = true;
    EXPECT_EQ(clock.Get_Velocidad_Anim(), 0);
    clock.track = &Open(NewTrack("a.trk"));
    EXPECT_TRUE(document->GetAnimationTrack());
    // The clock still holds its pointer to the track, so the document has to find out for itself
    // that the track is closed.
    document->Tracks().Vacia();
    EXPECT_FALSE(document->GetAnimationTrack());
}
