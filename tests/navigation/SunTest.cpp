/*
 * Compares sunrise and sunset from three algorithms with almanac values on both hemispheres, and
 * checks the days that have neither. Times count in minutes from midnight UTC of the given date,
 * so they can be negative or exceed 1440 far from Greenwich.
 */
#include <gtest/gtest.h>

#include "navigation/services/TSunPosition.h"

namespace {

TPuntoCoord Place(double lon, double lat) { return TPuntoCoord(TPuntoGrados(lon, lat)); }

TTempsUTC Midnight(int day, int month, int year) { return TTemps(year, month, day, 0, 0, 0); }

TEST(Sun, RisesAndSetsAsAnAlmanacSays) {
    // Minutes from 0:00 UTC of that date, by PyEphem.
    const struct {
        double lon, lat;
        int day, month, year, rise, set;
    } cases[] = {
        {2.17, 41.39, 21, 6, 2020, 258, 1168},     // Barcelona
        {10.75, 59.91, 21, 12, 2020, 498, 852},    // Oslo in winter
        {10.75, 59.91, 21, 6, 2021, 114, 1244},    // Oslo in summer
        {174.76, -36.85, 15, 1, 2022, -402, 462},  // Auckland
        {-157.86, 21.31, 23, 9, 2023, 981, 1707},  // Honolulu
        {-78.5, -0.2, 20, 3, 2024, 678, 1404},     // Quito
        {-68.3, -54.8, 1, 11, 2025, 524, 1431},    // Ushuaia
    };
    for (const SunPositionAlgotithm algorithm : {SUN_Noaa, SUN_NoaaFull, SUN_Serviastro})
        for (const auto& c : cases) {
            TSunPosition sun;
            sun.SetAlgorithm(algorithm);
            sun.calcSun(Place(c.lon, c.lat), c.day, c.month, c.year);
            TTempsUTC rise, set;
            sun.getSunRise(rise), sun.getSunSet(set);
            const double minutes = (rise - Midnight(c.day, c.month, c.year)) / 60;
            // The remainder drops whole days, so a rise put on the neighbouring UTC day passes:
            // 1038 against -402 differs by 1440, which gives 0.
            EXPECT_NEAR(std::remainder(minutes - c.rise, 1440), 0, 4) << algorithm << " at " << c.lon;
            // Whole days do count here, so the set must be the one after that rise: in Auckland
            // 462 + 402 = 864 minutes later.
            EXPECT_NEAR((set - rise) / 60, c.set - c.rise, 6) << algorithm << " at " << c.lon;
        }
}

TEST(Sun, PolarDayAndNightHaveNoTimes) {
    for (const auto& [month, up] : {std::pair(6, true), {12, false}}) {
        // At 78.2 degrees north both dates give null times, so only IsSunOn can tell the polar day
        // from the polar night.
        const TSunPosition sun(Place(15.6, 78.2), 21, month, 2020);
        TTempsUTC rise, set;
        sun.getSunRise(rise), sun.getSunSet(set);
        EXPECT_TRUE(rise.Es_NULL() && set.Es_NULL());
        EXPECT_EQ(sun.IsSunOn(Midnight(21, month, 2020)), up);
    }
}

}  // namespace
