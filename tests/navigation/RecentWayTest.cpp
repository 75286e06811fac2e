/*
 * Checks the mean speed of the recent part of a track, without its stops.
 */
#include "navigation/mobile/RecentWay.h"

#include "../tracks/WithTracks.h"

namespace {

class TheRecentWay : public WithTracks {};

TEST_F(TheRecentWay, LeavesOutStopsAndWhatIsLongAgo) {
    double north = 0;
    int now = 0;
    const auto go = [&](double speed) {
        for (int i = 0; i < 100; i++, now++)
            track.puntos.Anyade(Point(At(speed ? 0 : 2 * (now % 2), north += speed), now));  // it wanders
    };
    go(5), go(0), go(10);
    track.RecalculateTodo();
    RecentWay way;
    // 500 m and 1000 m in 200 s of moving give 7.5. A third argument of 8 leaves out the stretch
    // at 5 as well.
    EXPECT_NEAR(way.Speed(track, 600, 1), 7.5, 0.3);
    EXPECT_NEAR(way.Speed(track, 150, 1), 10, 0.1);
    EXPECT_NEAR(way.Speed(track, 600, 8), 10, 0.1);
    go(0);
    track.RecalculateTodo();
    // The last 80 s are all stop, so the answer is negative.
    EXPECT_LT(way.Speed(track, 80, 1), 0);
}

TEST_F(TheRecentWay, GoingOnGivesWhatSummingAnewGives) {
    Wanderer wanderer(5);
    RecentWay way;
    for (int i = 0; i < 2000; i++) {
        track.Anyade_Punto_Temps_cp(wanderer.Next(), 60);
        if (i % 300 == 299) track.puntos[i - 20].Coord = track.puntos[i - 40].Coord, track.TeModifique();
        // After a skipped call, way has to catch up with two points at once.
        if (i % 7 == 0) continue;
        ASSERT_NEAR(way.Speed(track, 300, 1), RecentWay().Speed(track, 300, 1), 1e-6) << i;
    }
}

}  // namespace
