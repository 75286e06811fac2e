#pragma once

// The Julian day, from which the sun's position is computed.
struct TAstronomicalMaths {
    static float calcJD(int year, int month, int day);  // at 0:00 UTC of a day of the Gregorian calendar
};
